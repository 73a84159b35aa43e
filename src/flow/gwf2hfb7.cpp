/*
 * Reads thin walls between neighbouring cells and lowers the conductance of the faces they cross.
 * GWF2HFB7AR takes barriers given directly and those defined by parameters, turns each into cell
 * offsets within its layer, and at once lowers the faces of layers whose conductances are formed
 * for the whole run. GWF2HFB7FORM does the same for the layers marked rebuilt. Either pass lowers
 * whatever value it finds in CONDROW or CONDCOL, so it must run once after each forming of those
 * conductances, and the flow package must have set up its data first.
 */
#include "flow/gwf2hfb7.hpp"

#include <algorithm>
#include <string>
#include <string_view>

#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/words.hpp"

namespace {

/// A barrier as the file gives it: two cells of a layer, the upper or left one first.
struct Entry {
  Cell cell, next_cell;
  float value;  ///< hydraulic characteristic, or the factor that a parameter multiplies
};

void print_heading(std::string_view value_name) {
  const std::string heading =
      "BARRIER  LAYER  IROW1  ICOL1  IROW2  ICOL2" + std::string(value_name);
  list_line(" ", heading);
  list_line(" ", dashes(heading.size() + 3));
}

void print_barrier(int number, const Entry& entry) {
  list_line(" ", integer(number, 6), integer(entry.cell.layer, 7), integer(entry.cell.row, 8),
            integer(entry.cell.column, 7), integer(entry.next_cell.row, 7),
            integer(entry.next_cell.column, 7), "  ", general(entry.value, 11, 4));
}

/// Puts the cells in order; returns whether they lie beside each other.
bool put_in_order(Entry& entry) {
  Cell &a = entry.cell, &b = entry.next_cell;
  // Rows and columns are sorted separately, which for cells beside each other is the same as
  // swapping the cells, since only one of the two differs. Columns 5 and 4 of row 3 become 4 and
  // 5, and the sum is 1. The same cell twice gives 0 and a diagonal pair 2, so both are refused.
  if (b.row < a.row) std::swap(a.row, b.row);
  if (b.column < a.column) std::swap(a.column, b.column);
  return b.row - a.row + b.column - a.column == 1;
}

std::vector<Entry> read_barriers(int unit, int count, std::string_view value_name, bool print) {
  std::vector<Entry> entries;
  // An empty list has no records at all, so nothing may be read from the unit here, not even a
  // scale factor.
  if (count == 0) return entries;
  ListRecords records(unit, print);
  // Applies to this list only. A value of 0.5 under a factor of 2 is kept as 1; if a parameter
  // owns it, activate_parameters later multiplies that 1 by the parameter's value.
  const float factor = records.scale_factor(6, 6);
  if (print) {
    list_line();
    print_heading(value_name);
  }
  ListedFaults faults;
  OddLines odd;
  for (int number = 1; number <= count; ++number) {
    InputLine line = records.next();
    Entry entry{};
    // A line names the layer once, so the second cell starts as a copy of the first and keeps its
    // layer.
    entry.cell = entry.next_cell = next_cell(line);
    entry.next_cell.row = next_integer(line);
    entry.next_cell.column = next_integer(line);
    if (!more_words(line)) odd.note_missing(line, 6);
    entry.value = next_real(line) * factor;
    odd.note_left(line);
    // Printed before the cells are checked and sorted, so the listing shows them as the file has
    // them, even when the run then stops.
    if (print) print_barrier(number, entry);
    check_cell(entry.cell, line, number);
    check_cell(entry.next_cell, line, number);
    // Misplaced barriers are collected and stop the run only after the loop, so that one run names
    // them all.
    if (!put_in_order(entry))
      faults.note("ERROR DETECTED IN LOCATION DATA OF BARRIER NO. ", integer(number, 6));
    entries.push_back(entry);
  }
  odd.warn();
  faults.stop_if_any("A BARRIER LIES BETWEEN TWO CELLS BESIDE EACH OTHER");
  return entries;
}

/// Reads the barriers of all parameters, in the order of the parameters' rows.
std::vector<Entry> read_parameters(int unit, int parameters, int most_barriers, bool print) {
  std::vector<Entry> defined;
  list_line();
  list_line();
  list_line(" ", integer(parameters, 5), " HFB parameters");
  int next_row = 1;
  for (int n = 1; n <= parameters; ++n) {
    const ListParameter parameter = UPARLSTRP(next_row, most_barriers, unit, "HFB", "HFB");
    if (parameter.instances > 0) bad_input(unit, "INSTANCES ARE NOT SUPPORTED FOR HFB");
    const auto entries = read_barriers(unit, parameter.entries, "     FACTOR", print);
    defined.insert(defined.end(), entries.begin(), entries.end());
  }
  return defined;
}

/// Adds the barriers of the parameters that the file names, scaled by the parameters' values.
void activate_parameters(int unit, const std::vector<Entry>& defined, bool print,
                         std::vector<Entry>& active) {
  UPARCLRACT("HFB");
  const int count = FreeList(unit, "NUMBER OF HFB PARAMETERS TO USE").integer();
  for (int n = 1; n <= count; ++n) {
    list_line();
    const ListParameterRows rows = UPARLSTLOC(unit, "HFB", "HFB");
    if (print) print_heading("     HYDCHR");
    for (int row = rows.first; row <= rows.last; ++row) {
      // Rows count from 1 through the barriers of all parameters together, as read_parameters
      // appended them. The entry is copied, so the definition keeps its unscaled factor.
      Entry entry = defined[std::size_t(row - 1)];
      entry.value *= rows.value;
      active.push_back(entry);
      // Numbers go on from the barriers given directly: after four of those, the first one of a
      // parameter is number 5.
      if (print) print_barrier(int(active.size()), entry);
    }
  }
}

// Relies on the sorted order: the first cell is the left or upper one, whose offset also finds the
// face's conductance. With 10 columns, row 3 and column 4 give offset 23; the neighbour is 24
// across columns, or 33 across rows.
Barrier to_barrier(const Entry& entry, const GRIDDATA& grid) {
  const auto [layer, row, column] = entry.cell;
  const bool between_columns = entry.next_cell.row == row;
  const int cell = (row - 1) * grid.NCOLS + column - 1;
  return {layer,
          between_columns,
          cell,
          cell + (between_columns ? 1 : grid.NCOLS),
          between_columns ? grid.DELC(row) : grid.DELR(column),
          entry.value};
}

/// The barrier and what was there before resist one after the other: 1/C = 1/C_face + 1/C_barrier.
void lower_conductance(GRIDDATA& grid, const FlowLayer& layer, const Barrier& barrier) {
  const int k = barrier.layer;
  Array3<float>& conductances = barrier.between_columns ? grid.CONDROW : grid.CONDCOL;
  float& C = conductances.slice(k).data()[barrier.cell];
  // A closed face stays closed. Going on could divide 0 by 0 if the barrier conducts nothing
  // either.
  if (C == 0) return;
  const Array2<float>& film = layer.tables.film;
  const auto thickness = [&](int cell) {
    const double top = double(grid.top(k).data()[cell]),
                 bottom = double(grid.bottom(k).data()[cell]);
    if (film.empty()) return float(top - bottom);
    const double head = grid.HNEW.slice(k).data()[cell];
    return float(conducting_depth(head - bottom, top - bottom, double(film.data()[cell])));
  };
  const float mean = 0.5F * (thickness(barrier.cell) + thickness(barrier.next_cell));
  // A negative mean would make the barrier's conductance negative, and the sum in the divisor
  // below could reach 0.
  if (mean < 0)
    stop_run("THE CELLS BESIDE A BARRIER HAVE THEIR TOP BELOW THEIR BOTTOM: ",
             cell_text(grid, (k - 1) * grid.NCOLS * grid.NROWS + barrier.cell + 1));
  // A mean thickness of 10, HYDCHR of 0.01 and width of 100 give the barrier a conductance of 10.
  // A face of 40 then falls to 0.1 * 40 * 100 / (10 + 40) = 8. A second barrier on the same face
  // starts from that 8.
  const float per_width = mean * barrier.HYDCHR;
  C = per_width * C * barrier.width / (per_width * barrier.width + C);
}

/// In the layers whose conductances are formed in every iteration, or in the others.
void lower_conductances(GRIDDATA& grid, const HFBDATA& hfb, const FLOWDATA& flow, bool rebuilt) {
  for (const Barrier& barrier : hfb.barriers)
    if (flow.layer(barrier.layer).rebuilt == rebuilt)
      lower_conductance(grid, flow.layer(barrier.layer), barrier);
}

/// Notes what a barrier conducts where levels follow from what flows.
void note_barrier(const GRIDDATA& grid, const Barrier& barrier, FlowLayer& layer) {
  if (!layer.rebuilt) return;
  if (layer.right_barriers.empty()) {
    layer.right_barriers.allocate(grid.NCOLS, grid.NROWS);
    layer.front_barriers.allocate(grid.NCOLS, grid.NROWS);
  }
  float& all =
      (barrier.between_columns ? layer.right_barriers : layer.front_barriers).data()[barrier.cell];
  // Thickness is left out, because it changes with the head in these layers. Barriers on one face
  // combine in series: 6 and then 3 leave 18 / 9 = 2. A 0 in the array stands for a face without a
  // barrier yet.
  const float this_one = barrier.HYDCHR * barrier.width;
  all = all == 0 ? this_one : all * this_one / (all + this_one);
}

}  // namespace

void GWF2HFB7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  HFBDATA& hfb = create<HFBDATA>(GRIDNUM);
  const int unit = grid.unit_of(HFB6);
  list_line();
  list_line(" HFB -- HORIZONTAL-FLOW BARRIER PACKAGE, VERSION 7, 5/2/2005.");
  list_line("   INPUT READ FROM UNIT ", integer(unit, 4));
  if (flow_data() == nullptr)
    stop_run(
        "ERROR: SELECTED FLOW PACKAGE DOES NOT SUPPORT HFB PACKAGE\n"
        " -- STOP EXECUTION (GWF2HFB7AR)");

  InputLine line = USKIPCMT(unit);
  const int parameters = std::max(next_integer(line), 0);
  const int parameter_barriers = std::max(next_integer(line), 0);
  const int other_barriers = std::max(next_integer(line), 0);
  const bool print = next_upper_word(line) != "NOPRINT";
  list_line(" ", integer(parameters, 5), " PARAMETERS DEFINE A MAXIMUM OF ",
            integer(parameter_barriers, 6), " HORIZONTAL FLOW BARRIERS");
  list_line(" ", integer(other_barriers, 6), " HORIZONTAL FLOW BARRIERS NOT DEFINED BY PARAMETERS");
  if (!print) list_line(" LISTS OF HORIZONTAL FLOW BARRIER CELLS WILL NOT BE PRINTED");

  // The calls follow the order of the file: definitions, direct barriers, then the names of the
  // parameters to use, a part that is read only if parameters are defined.
  const std::vector<Entry> defined = read_parameters(unit, parameters, parameter_barriers, print);
  list_line();
  list_line(" ", integer(other_barriers, 6), " BARRIERS NOT DEFINED BY PARAMETERS");
  std::vector<Entry> active = read_barriers(unit, other_barriers, "    HYDCHR", print);
  if (parameters > 0) activate_parameters(unit, defined, print, active);

  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  for (const Entry& entry : active) {
    hfb.barriers.push_back(to_barrier(entry, grid));
    note_barrier(grid, hfb.barriers.back(), flow.layer(entry.cell.layer));
  }
  lower_conductances(grid, hfb, flow, false);
  list_line();
  list_line(" ", integer(int(active.size()), 6), " HFB BARRIERS");
}

void GWF2HFB7FORM(int GRIDNUM) {
  lower_conductances(select<GRIDDATA>(GRIDNUM), select<HFBDATA>(GRIDNUM), select<FLOWDATA>(GRIDNUM),
                     true);
}
