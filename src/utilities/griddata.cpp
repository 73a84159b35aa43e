/*
 * Helpers on the state that packages share: they describe cells and time steps, size the grid's
 * arrays and keep the budget. Cells, rows, columns and budget entries are counted from 1.
 */
#include "utilities/griddata.hpp"

#include <algorithm>
#include <cmath>

#include "utilities/words.hpp"

std::string cell_text(const GRIDDATA& grid, int cell) {
  const auto [layer, row, column] = grid.cell_at(cell);
  return "LAYER " + std::to_string(layer) + ", ROW " + std::to_string(row) + ", COLUMN " +
         std::to_string(column);
}

double first_step_length(const GRIDDATA& grid, int KPERIOD) {
  const double length = double(grid.PERLEN(KPERIOD)), ratio = double(grid.TSMULT(KPERIOD));
  const int steps = grid.NSTEPS(KPERIOD);
  // The steps form a geometric series: a length of 7 in 3 steps with ratio 2 starts with 7 x (1 -
  // 2) / (1 - 8) = 1, then 2 and 4. Ratio 1 would divide zero by zero.
  return ratio == 1 ? length / steps : length * (1 - ratio) / (1 - std::pow(ratio, steps));
}

void switch_off(GRIDDATA& grid, FileType type) {
  // The rest is skipped first, while the unit is still known; the 0 then makes active() false for
  // this type.
  skip_rest(grid.unit_of(type));
  grid.FILEUNITS[std::size_t(type)] = 0;
}

bool follows_head(const GRIDDATA& grid) {
  return std::any_of(grid.LAYTHEAD.begin(), grid.LAYTHEAD.end(),
                     [](int flag) { return flag != 0; });
}

void allocate_cells(GRIDDATA& grid) {
  const int columns = grid.NCOLS, rows = grid.NROWS, layers = grid.NLAYS;
  grid.IBOUND.allocate(columns, rows, layers);
  for (Array3<double>* array : {&grid.HNEW, &grid.HPREV, &grid.CELLDIAG, &grid.CELLRHS})
    array->allocate(columns, rows, layers);
  for (Array3<float>* array :
       {&grid.CONDROW, &grid.CONDCOL, &grid.CONDVERT, &grid.BUFF, &grid.STRT})
    array->allocate(columns, rows, layers);
  for (Array1<int>* flags : {&grid.LAYTHEAD, &grid.LAYSHEAD}) {
    flags->allocate(layers);
    std::fill(flags->begin(), flags->end(), -1);
  }
}

void multiply_by_area(const GRIDDATA& grid, View2<float> values) {
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column)
      values(column, row) = values(column, row) * grid.DELR(column) * grid.DELC(row);
}

void add_budget_term(BASDATA& bas, const char* name, double rate_in, double rate_out) {
  const auto entry = std::size_t(bas.IBUDENTRY++);
  // The list grows when an entry is first reached. Later steps overwrite its rates but add to its
  // volumes, using the rates as rounded to float.
  if (bas.BUDGET.size() < entry) bas.BUDGET.resize(entry);
  BudgetTerm& term = bas.BUDGET[entry - 1];
  term.name = name;
  term.rate_in = float(rate_in);
  term.rate_out = float(rate_out);
  term.volume_in += double(term.rate_in) * double(bas.DELT);
  term.volume_out += double(term.rate_out) * double(bas.DELT);
}

StepTime step_time(const BASDATA& bas, int KSTEP, int KPERIOD) {
  return {KSTEP, KPERIOD, bas.DELT, float(bas.PERTIME), float(bas.TOTTIME)};
}
