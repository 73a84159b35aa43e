/*
 * Keeps the list of cells with wells, drains, rivers and similar boundaries, with a ListKind to
 * say how the packages differ. One array holds everything: the entries of the stress period first,
 * then copies of activated parameters up to NACTIVE, and from IPARBEG on the definitions of the
 * parameters. The sizes are set first, then options are taken and the array allocated, because
 * auxiliary names widen each entry. Each stress period rebuilds the active part and numbers its
 * cells, which the later searches and reports use.
 */
#include "boundaries/boundary_list.hpp"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "flow/flowdata.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/missing_water.hpp"
#include "utilities/package_records.hpp"
#include "utilities/warnings.hpp"

namespace {

EntryFormat format_of(const ListKind& kind, const BoundaryList& list) {
  // NLISTVAL counts the auxiliary values too. A kind with 5 values, one more from the package and
  // two auxiliary ones has 8; this gives 6 again, and the difference from kind.values below gives
  // the 1.
  const int values = list.NLISTVAL - int(list.AUXNAMES.size());
  return {values,
          kind.first_scaled,
          kind.last_scaled,
          list.IPRLIST == 1,
          values - kind.values,
          list.dropped_names};
}

void read_entries(const ListKind& kind, BoundaryList& list, int first, int count,
                  const char* label) {
  ULISTREAD(list.entries, first, count, format_of(kind, list),
            current<GRIDDATA>().unit_of(kind.file_type), label, list.AUXNAMES);
  // A package may work on its new entries at once. Without entries the last number is one less
  // than the first, an empty range.
  if (kind.take_entries != nullptr) kind.take_entries(list, first, first + count - 1);
}

[[noreturn]] void too_many_entries(int unit, const char* message, std::int64_t entries,
                                   const char* limit, int maximum) {
  bad_input(unit, message, integer(entries, 6), limit, integer(maximum, 6), ")");
}

/// Activates the parameter that the next record names: its entries, with the parameter's value
/// multiplied in, follow the active ones.
void UPARLSTSUB(const ListKind& kind, BoundaryList& list) {
  const int unit = current<GRIDDATA>().unit_of(kind.file_type);
  list_line();
  const ListParameterRows rows = UPARLSTLOC(unit, kind.package, kind.parameter_type, "UPARLSTSUB");
  const int first = list.NACTIVE + 1;
  // Summed in 64 bits, so that it can't overflow before the check. With 8 active entries and a
  // parameter in rows 21 to 23 it is 8 + 23 - 21 + 1 = 11, too many if IPARBEG is 11.
  const std::int64_t active = std::int64_t(list.NACTIVE) + rows.last - rows.first + 1;
  if (active > list.IPARBEG - 1)
    too_many_entries(unit, "THE NUMBER OF ACTIVE LIST ENTRIES (", active,
                     ")\n IS GREATER THAN THE MAXIMUM ALLOWED (", list.IPARBEG - 1);
  list.NACTIVE = int(active);

  const EntryFormat format = format_of(kind, list);
  if (format.print) ULISTHEAD(kind.values_label, list.AUXNAMES);
  for (int l = first; l <= list.NACTIVE; ++l) {
    const float* const defined = &list.entries(1, rows.first + l - first);
    float* const entry = &list.entries(1, l);
    // The definition itself stays without the value, so that a later stress period can activate it
    // afresh. The two ranges don't overlap, as the active entries end before IPARBEG.
    std::copy(defined, defined + list.NLISTVAL, entry);
    // The scaled values are numbered from 1: if first and last are both 5, just entry[4] is
    // multiplied.
    for (int i = kind.first_scaled - 1; i < kind.last_scaled; ++i) entry[i] *= rows.value;
    if (format.print) print_entry(l, entry, format, list.AUXNAMES.size());
  }
  if (kind.take_entries != nullptr) kind.take_entries(list, first, list.NACTIVE);
}

void number_cells(BoundaryList& list) {
  const GRIDDATA& grid = current<GRIDDATA>();
  // The sorted index belongs to the old entries. Emptying it makes next_entry build it again.
  list.by_cell.clear();
  for (int l = 1; l <= list.NACTIVE; ++l) {
    const float* const entry = &list.entries(1, l);
    // An entry starts with layer, row and column, stored as floats like its other values.
    list.cells(l) = grid.cell_number({int(entry[0]), int(entry[1]), int(entry[2])});
  }
}

/// Whether a drain or a river lies clearly below its cell, and so dries it: rounded elevations may
/// do so by a little. Where the ground is given by its transmissivity, elevations may stand for
/// nothing.
bool lies_too_low(double level, int number) {
  constexpr double ROUNDING = 0.1;  // of the cell's height
  const GRIDDATA& grid = current<GRIDDATA>();
  const auto [layer, row, column] = grid.cell_at(number);
  // Without a conductivity for the layer there is nothing to judge by, so nothing counts as too
  // low.
  if (flow_data() == nullptr || flow_data()->layer(layer).conductivity.empty()) return false;
  const auto bottom = double(grid.bottom(layer)(column, row));
  // In a cell from 90 to 100 the limit is 90 - 0.1 * 10 = 89: a drain at 89.5 passes, one at 88 is
  // noted.
  return level < bottom - ROUNDING * (double(grid.top(layer)(column, row)) - bottom);
}

/// Looks for values that no boundary has. They stay: some models use them on purpose.
void check_values(const ListKind& kind, BoundaryList& list) {
  if (!kind.has_conductance) return;
  const View1<const int> IBOUND = current<GRIDDATA>().IBOUND.flat();
  OddCells negative(std::string(kind.count) + " WITH A NEGATIVE CONDUCTANCE"),
      above("RIVERBEDS ABOVE THE STAGE OF THEIR RIVER"),
      low(std::string(kind.has_bed ? "RIVER STAGES" : "DRAINS") +
          " BELOW THE BOTTOM OF THEIR CELL (IS IT A DEPTH, NOT AN ELEVATION?)");
  for (int l = 1; l <= list.NACTIVE; ++l) {
    const int cell = list.cells(l);
    const float* const values = list.values(l);  // level, conductance, and a river's bottom
    if (IBOUND(cell) == 0) continue;
    if (values[1] < 0) negative.note(cell);
    if (kind.has_bed && values[2] > values[0]) above.note(cell);
    // General heads are left out, since they can lie below a cell for good reasons; so are entries
    // that conduct nothing.
    if ((kind.only_takes_water || kind.has_bed) && values[1] > 0 &&
        lies_too_low(double(values[0]), cell))
      low.note(cell);
  }
  negative.warn();
  above.warn();
  // The list keeps too_low from one stress period to the next, while the collections of cells
  // above are made anew each time.
  low.warn_of_more(list.too_low);
}

}  // namespace

InputLine open_list_file(const ListKind& kind) {
  const int unit = current<GRIDDATA>().unit_of(kind.file_type);
  list_line();
  list_line(" ", kind.banner, integer(unit, 4));
  return USKIPCMT(unit);
}

void set_list_sizes(const ListKind& kind, BoundaryList& list, int maximum,
                    const ListParameterCounts& parameters, const InputLine& line) {
  list_line(" MAXIMUM OF ", integer(maximum, 6), " ", kind.maximum, " AT ONE TIME");
  if (list.ICBUNIT < 0) list_line(" CELL-BY-CELL FLOWS WILL BE PRINTED WHEN ICBCFL NOT 0");
  if (list.ICBUNIT > 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE SAVED ON UNIT ", integer(list.ICBUNIT, 4));
  // A negative maximum counts as none. With a maximum of 10 and 5 entries in parameters, IPARBEG
  // becomes 11 and MXLIST 15.
  const std::int64_t active = std::max(maximum, 0), entries = active + parameters.entries;
  if (active > 0) look_for_flow_file(list.ICBUNIT, kind.package);
  // The limit itself is refused too, because IPARBEG is one more than the active entries and must
  // still fit an int.
  if (entries >= std::numeric_limits<int>::max()) bad_input(line, "TOO MANY LIST ENTRIES");
  list.NPLIST = parameters.parameters;
  list.IPARBEG = int(active) + 1;
  list.MXLIST = int(entries);
}

bool take_list_option(const ListKind& kind, BoundaryList& list, InputLine& line) {
  // Reads from a copy, so that a word that is no common option is still in the line for the
  // package to try.
  InputLine words = line;
  const std::string option = next_upper_word(words);
  if (option == "AUXILIARY" || option == "AUX") {
    const std::string name = next_upper_word(words).substr(0, 16);
    if (list.AUXNAMES.size() < kind.auxiliary_limit) {
      list.AUXNAMES.push_back(name);
      list_line(" AUXILIARY ", kind.auxiliary, " VARIABLE: ", name);
    } else {
      // A name beyond the limit gets no place in the entries, but it is counted, and format_of
      // hands the count on to the reader of the lists.
      ++list.dropped_names;
    }
  } else if (option == "NOPRINT") {
    list_line(" LISTS OF ", kind.not_printed, " CELLS WILL NOT BE PRINTED");
    list.IPRLIST = 0;
  } else {
    return false;
  }
  line = words;
  return true;
}

void read_list_parameters(const ListKind& kind, BoundaryList& list, int more_values) {
  const int unit = current<GRIDDATA>().unit_of(kind.file_type);
  // This fixes the width of an entry, so all auxiliary names have to be known by now.
  list.NLISTVAL = kind.values + more_values + int(list.AUXNAMES.size());
  list.entries.allocate(list.NLISTVAL, list.MXLIST);
  // Definitions of parameters need no cell numbers; just the entries before IPARBEG can become
  // active.
  list.cells.allocate(list.IPARBEG - 1);
  list_line();
  list_line();
  list_line(" ", integer(list.NPLIST, 5), " ", kind.parameters);
  define_list_parameters(
      list.NPLIST, list.IPARBEG, list.MXLIST, unit, kind.package, kind.parameter_type,
      list.IPRLIST == 1 || kind.always_names_instances,
      [&](int first, int count) { read_entries(kind, list, first, count, kind.factors_label); });
}

void read_list_file(const ListKind& kind, BoundaryList& list) {
  InputLine line = open_list_file(kind);
  const ListParameterCounts parameters = UPARLSTNP(line);
  const int maximum = next_package_integer(line);
  // The file has this number just for kinds with a budget term. It has to be read before
  // set_list_sizes, which reports it.
  if (kind.term != nullptr) list.ICBUNIT = next_package_integer(line);
  set_list_sizes(kind, list, maximum, parameters, line);
  while (take_list_option(kind, list, line)) {
  }
  read_list_parameters(kind, list);
}

void read_list_period(const ListKind& kind, BoundaryList& list) {
  const int unit = current<GRIDDATA>().unit_of(kind.file_type);
  // The second number, how many parameters to activate, is in the file only if parameters are
  // defined.
  const std::vector<int> counts = read_period_integers(unit, list.NPLIST > 0 ? 2 : 1);
  const int activations = list.NPLIST > 0 ? counts[1] : 0;
  // The entries can be reused because activated parameters were put behind them and left them
  // untouched.
  if (counts[0] < 0) {
    list_line();
    list_line(" REUSING NON-PARAMETER ", kind.reused, " FROM LAST STRESS PERIOD");
  } else {
    if (counts[0] > list.IPARBEG - 1)
      too_many_entries(unit, kind.too_many, counts[0], kind.limit, list.IPARBEG - 1);
    list.NNONPAR = counts[0];
    read_entries(kind, list, 1, list.NNONPAR, kind.values_label);
  }
  // Drops the parameters of the last period: with 6 entries of its own and 3 from parameters, the
  // list goes back from 9 to 6 before others are added.
  list.NACTIVE = list.NNONPAR;
  UPARCLRACT(kind.parameter_type);
  for (int i = 0; i < activations; ++i) UPARLSTSUB(kind, list);
  // Needed even when entries are reused, since the parameters behind them may have changed.
  number_cells(list);
  list_line();
  list_line(kind.above_count, " ", integer(list.NACTIVE, 6), " ",
            list.NACTIVE == 1 ? kind.count_of_one : kind.count);
  // A list that was merely reused has been checked before.
  if (counts[0] > 0 || activations > 0) check_values(kind, list);
}

void note_idle_entries(const ListKind& kind, const BoundaryList& list, TermOfEntry term_of) {
  const GRIDDATA& grid = current<GRIDDATA>();
  MissingWater& idle = missing_water(std::string(kind.count) + IDLE);
  for (int l = 1; l <= list.NACTIVE; ++l) {
    const int number = list.cells(l);
    if (grid.IBOUND.flat()(number) != 0) continue;
    // An empty cell has nothing for drains, nor for rivers that lie below it.
    const Cell cell = grid.cell_at(number);
    // An inactive cell has no head of its own, so the flow is worked out as if the water stood at
    // its bottom.
    const auto empty = double(grid.bottom(cell.layer)(cell.column, cell.row));
    // A well that takes 100 is noted with its -100. A river that would supply water is noted with
    // 0, and a boundary with a conductance that would take water isn't noted at all.
    const double flow = term_of(list.values(l), empty).flow(empty);
    // What a river or a general head would give depends on a water table that isn't there.
    if (flow > 0 || (flow < 0 && !kind.has_conductance))
      idle.note(number, kind.has_conductance ? 0 : flow);
  }
}

// Finds the entry of the cell that comes after `behind`, and starts over after the last one. With
// entries 3 and 7 in a cell, 0 gives 3, 3 gives 7 and 7 gives 3 again, so a caller that wants each
// once has to notice the return. The result is 0 if the cell has no entry.
int next_entry(BoundaryList& list, int cell, int behind) {
  auto& by_cell = list.by_cell;
  // The index is built at the first search after number_cells, so periods without a search don't
  // pay for sorting.
  if (by_cell.empty()) {
    for (int l = 1; l <= list.NACTIVE; ++l) by_cell.emplace_back(list.cells(l), l);
    std::sort(by_cell.begin(), by_cell.end());
  }
  // The entries of a cell lie between {cell, 0} and {cell + 1, 0}.
  for (const int before : {behind, 0}) {
    const auto next = std::upper_bound(by_cell.begin(), by_cell.end(), std::pair(cell, before));
    if (next != by_cell.end() && next->first == cell) return next->second;
  }
  return 0;
}

void list_entry_flow(FlowReport& report, const ListKind& kind, int entry, int cell, double flow,
                     const char* layer) {
  // Entries in cells without a variable head are left out of the listing.
  if (!report.listed() || current<GRIDDATA>().IBOUND.flat()(cell) <= 0) return;
  const Cell place = current<GRIDDATA>().cell_at(cell);
  report.list_flow(kind.entry, integer(entry, 6), layer, integer(place.layer, 3), "   ROW ",
                   integer(place.row, 5), "   COL ", integer(place.column, 5), kind.rate,
                   general(float(flow), 15, 6));
}
