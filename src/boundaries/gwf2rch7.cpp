/*
 * Adds recharge to the flow equations, with one rate for each vertical column of cells, and
 * reports it in the budget. The rate goes to the top layer, a given layer or the highest active
 * cell, as NRCHOP says; IRCH holds the layer chosen for each column. GWF2RCH7AR creates the data
 * of a grid and must come first, then GWF2RCH7RPLL reads rates for a period. GWF2RCH7FORM and
 * GWF2RCH7BUDG both choose the cells anew before they use the rates.
 */
#include "boundaries/gwf2rch7.hpp"

#include <vector>

#include "boundaries/areal.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"
#include "utilities/missing_water.hpp"
#include "utilities/package_records.hpp"
#include "utilities/parameters.hpp"
#include "utilities/words.hpp"

namespace {

constexpr ArealRates RATES{
    {"RECH", "                RECHARGE"}, "RCH", " Recharge parameters", "GWF2RCH7RPLL"};
constexpr ArealArray LAYERS{"IRCH", "    RECHARGE LAYER INDEX"};

/// Cells may have dried or been wetted since the last iteration.
void choose_cells(const GRIDDATA& grid, RCHDATA& rch) {
  // With the other options IRCH stays as it was set up or read.
  if (rch.NRCHOP == highest_active) find_highest_cells(grid, rch.IRCH);
}

/// Rain on a dry cell is lost, though the highest cell with water beneath could have it.
void note_lost_rain(const GRIDDATA& grid, const RCHDATA& rch) {
  if (rch.NRCHOP == highest_active) return;
  MissingWater& lost = missing_water(
      "PLACES WHERE RAIN IS LOST ON DRY CELLS (OPTION 3 GIVES IT TO THE HIGHEST ACTIVE ONES)");
  const int columns = grid.NCOLS * grid.NROWS;
  for (int column = 1; column <= columns; ++column) {
    // Cells are numbered layer by layer: with 50 places in a layer, place 7 of layer 3 is cell 2 *
    // 50 + 7 = 107.
    const int cell = (rch.IRCH.data()[column - 1] - 1) * columns + column;
    if (!has_run_dry(grid, current<BASDATA>(), cell) || rch.RECH.data()[column - 1] == 0) continue;
    // Goes down from the top layer to the first cell that isn't inactive. Nothing is noted if
    // there is none or if it has a constant head, where IBOUND is negative.
    int highest = column;
    while (highest <= grid.NCELLS && grid.IBOUND.flat()(highest) == 0) highest += columns;
    if (highest <= grid.NCELLS && grid.IBOUND.flat()(highest) > 0)
      lost.note(cell, double(rch.RECH.data()[column - 1]));
  }
}

}  // namespace

void GWF2RCH7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  RCHDATA& rch = create<RCHDATA>(GRIDNUM);
  const int unit = grid.unit_of(RCH);
  list_line();
  list_line(" RCH -- RECHARGE PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ",
            integer(unit, 4));
  InputLine line = USKIPCMT(unit);
  rch.RCHNPAR = UPARARRNP(line);
  rch.NRCHOP = next_package_integer(line);
  rch.RCHCBUNIT = next_package_integer(line);
  if (rch.NRCHOP < top_layer || rch.NRCHOP > highest_active)
    bad_input(line, "ILLEGAL RECHARGE OPTION CODE (NRCHOP = ", integer(rch.NRCHOP, 5),
              ") -- SIMULATION ABORTING");
  print_option(rch.NRCHOP, "RECHARGE TO", rch.RCHCBUNIT);
  look_for_flow_file(rch.RCHCBUNIT, "RCH");
  rch.RECH.allocate(grid.NCOLS, grid.NROWS);
  // The top layers remain in use with the top_layer option, as no layers are read for it.
  rch.IRCH = top_layers(grid);
  read_areal_parameters(RATES, rch.RCHNPAR, unit);
}

void GWF2RCH7RPLL(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(RCH);
  RCHDATA& rch = select<RCHDATA>(GRIDNUM);
  const bool reads_layers = rch.NRCHOP == given_layer;
  // The second flag is in the input only if layers are given, so flags[1] must not be touched
  // otherwise.
  const std::vector<int> flags = read_period_integers(unit, reads_layers ? 2 : 1);
  read_areal_rates(rch.RECH, RATES, flags[0], rch.RCHNPAR, rch.RCHPRTCODE, unit);
  if (reads_layers) read_areal_layers(rch.IRCH, LAYERS, flags[1], 1, unit);
}

void GWF2RCH7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  RCHDATA& rch = select<RCHDATA>(GRIDNUM);
  choose_cells(grid, rch);
  const View1<double> CELLRHS = grid.CELLRHS.flat();
  const View1<float> RECH = rch.RECH.flat();
  // Inflow is subtracted because the right-hand side holds known flows with their sign reversed: a
  // rate of 5 lowers it by 5.
  for_each_active_column(grid, rch.IRCH,
                         [&](int column, int cell) { CELLRHS(cell) -= double(RECH(column)); });
}

void GWF2RCH7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  RCHDATA& rch = select<RCHDATA>(GRIDNUM);
  // The same choice as in GWF2RCH7FORM, so that the budget books the water in the cells that take
  // it.
  choose_cells(grid, rch);
  FlowReport report("        RECHARGE", rch.RCHCBUNIT, KSTEP, KPERIOD, CompactForm::layers);
  const View1<float> RECH = rch.RECH.flat();
  for_each_active_column(grid, rch.IRCH,
                         [&](int column, int cell) { report.add(cell, double(RECH(column))); });
  report.save_layers(rch.IRCH, rch.NRCHOP == top_layer);
  report.book();
  note_lost_rain(grid, rch);
}
