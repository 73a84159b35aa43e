/*
 * Gives listed cells flows and heads that are interpolated from a table of times. GWF2FHB7AR reads
 * the times first, then the flow cells with their auxiliary variables, then the head cells with
 * theirs, into one series per group. At each time step GWF2FHB7AD boils the series down to one
 * value per cell and variable, and sets the heads. GWF2FHB7FORM and GWF2FHB7BUDG use the flows
 * among these values, so they depend on GWF2FHB7AD having run for the step.
 */
#include "boundaries/gwf2fhb7.hpp"

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "boundaries/specified_head.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/free_list.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/missing_water.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

// The message in GWF2FHB7AR spells this number out and has to change with it.
constexpr int MOST_AUXILIARY = 5;

// --- Input ---

/// How the listing speaks of flow cells and of head cells.
struct Wording {
  const char *kind, *values, *values_will, *be, *heading;
};
constexpr Wording FLOWS{"SPECIFIED-FLOW", "RATES", "RATES WILL", "BE", "              FLOW RATES"};
constexpr Wording HEADS{"SPECIFIED-HEAD", "VALUES", "HEAD VALUES", "WILL BE",
                        "             HEAD VALUES"};

/// Prints five values on a line; further lines begin with blanks in the place of the heading.
template <class Value>
void print_in_fives(std::string line, int count, Value value) {
  const std::size_t margin = line.size();
  for (int i = 1; i <= count; ++i) {
    line += value(i);
    if (i % 5 != 0 && i != count) continue;
    list_line(line);
    line.assign(margin, ' ');
  }
}

/// Where the values of a block stand, and what becomes of them.
struct Block {
  int unit;
  float multiplier;
  bool print;
};

// Each block opens with a control record: the unit of its data, a multiplier and a print flag.
// They must be taken from the list in this order, and the unit is checked before anything is read
// from it.
Block read_block(int unit) {
  FreeList list(unit, "A CONTROL RECORD OF SPECIFIED FLOWS AND HEADS");
  const int from = list.integer();
  check_unit(list.record(), from, "SPECIFIED FLOWS AND HEADS");
  const float multiplier = list.real();
  return {from, multiplier, list.integer() > 0};
}

// Stores names and weights alone; the values follow later in the input. This has to run before
// allocate_series, which counts the variables stored here.
void read_auxiliary(int unit, const Wording& wording, int count, TimedCells& cells) {
  list_line(" ", integer(count, 2), " AUXILIARY VARIABLES FOR ", wording.kind, " CELLS WILL");
  list_line("  BE DEFINED BY FHB FOR USE BY OTHER PACKAGES.");
  if (count == 0) return;
  list_line("       NAME      WEIGHTING FACTOR");
  list_line(" ", dashes(32));
  for (int k = 0; k < count; ++k) {
    InputLine line = read_record(unit);
    const std::string name = text(next_upper_word(line), 16);
    const float weight = next_real(line);
    list_line(" ", name, fixed(double(weight), 11, 2));
    // The weight is a part of the time step, so a value outside 0 to 1 would ask for a time
    // outside the step.
    if (weight < 0 || weight > 1)
      bad_input(line,
                " Aborting. Weights for Auxiliary variables cannot\n"
                "  be less than 0.0 or greater than 1.0.");
    cells.auxiliary.push_back({name, weight});
  }
}

void print_heading(const Block& block, std::string_view values, int times) {
  if (!block.print) return;
  list_line(" LAYER  ROW  COL IAUX", values);
  // As long as a printed row: 20 characters for the cell and 12 for each time, less the leading
  // blank. Three times give 55 dashes; from five times on it is 79, because rows wrap after five
  // values.
  list_line(" ", dashes(std::size_t(std::min(12 * times + 19, 79))));
}

// One value for each time, all from the same list. Variable 1 is the flow or head, and the
// auxiliary variables follow from 2.
void read_values(FreeList& list, const Block& block, TimedCells& cells, int i, int variable) {
  for (int time = 1; time <= cells.series.extent(2); ++time)
    cells.series(i, time, variable) = list.real() * block.multiplier;
}

void print_values(const TimedCells& cells, int i, int variable) {
  const auto& [cell, IAUX, number] = cells.cells(i);
  std::string line = " " + std::string(integer(cell.layer, 4));
  line.append(integer(cell.row, 5)).append(integer(cell.column, 5)).append(integer(IAUX, 5));
  print_in_fives(line, int(cells.series.extent(2)), [&](int time) {
    return general_unscaled(double(cells.series(i, time, variable)), 12, 4);
  });
}

/// Reads the cells with their flows or heads. A cell that `accept` refuses is left out.
template <class Accept>
void read_cells(int unit, const Wording& wording, TimedCells& cells, Accept accept) {
  const Block block = read_block(unit);
  list_line();
  list_line(" CELL INDICIES AND ", wording.kind, " ", wording.values, " WILL BE READ ON UNIT",
            integer(block.unit, 4), ". ", wording.values_will);
  list_line(" ", wording.be, " MULTIPLIED BY", general_unscaled(double(block.multiplier), 12, 4),
            ".");
  print_heading(block, wording.heading, int(cells.series.extent(2)));
  for (int i = 1; i <= cells.cells.size(); ++i) {
    FreeList list(block.unit, wording.kind);
    // Braces make the calls run from left to right, so the numbers are taken in the order of the
    // record; parentheses would not ensure that.
    const Cell cell{list.integer(), list.integer(), list.integer()};
    check_cell(cell, list.record(), i);
    const int IAUX = list.integer();
    read_values(list, block, cells, i, 1);
    // A refused cell keeps its place with number 0 rather than being dropped. The auxiliary values
    // carry no cell of their own and are matched by position, so removing an entry would shift
    // them to the wrong cells.
    const int number = accept(cell) ? current<GRIDDATA>().cell_number(cell) : 0;
    cells.cells(i) = {cell, IAUX, number};
    if (number != 0 && block.print) print_values(cells, i, 1);
  }
}

// Each variable has its own control record, followed by one list per cell in the order of
// read_cells. Cells that were left out still have their values read, or the next ones would be
// misplaced.
void read_auxiliary_series(int unit, const Wording& wording, TimedCells& cells) {
  int variable = 1;
  for (const auto& [name, weight] : cells.auxiliary) {
    ++variable;
    const Block block = read_block(unit);
    list_line();
    list_line(" ", name, "FOR ", wording.kind, " CELLS WILL BE READ ON UNIT",
              integer(block.unit, 4), ".");
    list_line(" VALUES WILL BE MULTIPLIED BY", general_unscaled(double(block.multiplier), 12, 4),
              ".");
    print_heading(block, "  " + name, int(cells.series.extent(2)));
    for (int i = 1; i <= cells.cells.size(); ++i) {
      FreeList list(block.unit, name);
      read_values(list, block, cells, i, variable);
      if (block.print) print_values(cells, i, variable);
    }
  }
}

void read_times(int unit, View1<float> times) {
  const Block block = read_block(unit);
  list_line(" TIMES FOR SPECIFIED-FLOW AND HEAD VALUES WILL BE READ ON UNIT",
            integer(block.unit, 4), " AND");
  list_line(" MULTIPLIED BY", general_unscaled(double(block.multiplier), 12, 4), ".");
  const int count = int(times.size());
  FreeList list(block.unit, "TIMES FOR SPECIFYING FLOWS AND HEADS");
  for (float& time : times) time = list.real() * block.multiplier;
  if (block.print) {
    list_line(" ", integer(count, 5), " TIMES FOR SPECIFYING FLOWS AND HEADS:");
    print_in_fives(blanks(12), count, [](int i) { return integer(i, 12); });
    list_line(blanks(17), dashes(std::size_t(std::min(12 * count, 60))));
    print_in_fives(blanks(17), count,
                   [&times](int i) { return general_unscaled(double(times(i)), 12, 4); });
  }
  // Equal neighbours count as sorted, so a time may be repeated to make a value jump; place_of
  // handles the interval without length. The first time must be exactly 0, and both complaints can
  // appear in one message.
  const bool starts_late = times(1) != 0, falls = !std::is_sorted(times.begin(), times.end());
  if (starts_late || falls)
    bad_input(
        list.record(),
        starts_late ? "STARTING TIME FOR SPECIFIED FLOWS AND HEADS MUST BE ZERO. ABORTING." : "",
        starts_late && falls ? "\n " : "",
        falls ? "TIMES FOR SPECIFIED FLOWS MUST INCREASE.  ABORTING." : "");
}

// Runs before the times and cells are read, so it may use the sizes of these arrays but not their
// contents.
void print_options(const GRIDDATA& grid, const FHBDATA& fhb) {
  const int times = int(fhb.FHBTIME.size());
  if (times == 1)
    list_line("  SPECIFIED FLOW AND HEAD VALUES WILL REMAIN CONSTANT FOR ENTIRE SIMULATION.");
  else
    list_line(" TOTAL OF", integer(times, 5),
              " TIMES WILL BE USED TO DEFINE VARIATIONS IN FLOW AND HEAD.");
  list_line(" FLOW WILL BE SPECIFIED AT A TOTAL OF", integer(fhb.flows.cells.size(), 5), " CELLS.");
  list_line(" HEAD WILL BE SPECIFIED AT A TOTAL OF", integer(fhb.heads.cells.size(), 5), " CELLS.");
  if (grid.ITRANSIENT != 0) {
    list_line(" FHB STEADY-STATE OPTION FLAG WILL BE IGNORED,");
    list_line(" AT LEAST ONE STRESS PERIOD IS TRANSIENT.");
  } else if (fhb.FHBSSOPT != 0) {
    list_line(" FLOW, HEAD, AND AUX VARIABLES WILL BE INTERPOLATED");
    list_line(" IN SIMULATIONS.");
  } else {
    list_line(" FLOW, HEAD, AND AUX VARIABLES AT TIME=0 WILL BE ");
    list_line(" USED IN STEADY-STATE SIMULATIONS.");
  }
  if (fhb.FHBCBUNIT > 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE RECORDED ON UNIT", integer(fhb.FHBCBUNIT, 3));
  else if (fhb.FHBCBUNIT < 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE PRINTED WHEN ICBCFL NOT 0");
  look_for_flow_file(fhb.FHBCBUNIT, "FHB");
}

void allocate_series(TimedCells& cells, int times) {
  const std::ptrdiff_t count = cells.cells.size();
  const auto variables = 1 + std::ptrdiff_t(cells.auxiliary.size());
  cells.series.allocate(count, times, variables);
  cells.values.allocate(count, variables);
}

/// Whether the values follow time: in steady runs only if they are asked to.
bool follows_time(const GRIDDATA& grid, const FHBDATA& fhb) {
  // A single time is excluded first because place_of needs two times to form a line.
  return fhb.FHBTIME.size() > 1 && (grid.ITRANSIENT != 0 || fhb.FHBSSOPT != 0);
}

/// Behind the last time values go on along the last line: a well that fades out becomes a source.
void warn_of_open_ends(const GRIDDATA& grid, const FHBDATA& fhb) {
  constexpr double SHORT = 0.01;  // of the way between the last two times
  if (!follows_time(grid, fhb)) return;
  const auto last = int(fhb.FHBTIME.size());
  const double end = std::accumulate(grid.PERLEN.begin(), grid.PERLEN.end(), 0.0);
  const auto reached = double(fhb.FHBTIME(last)), before = double(fhb.FHBTIME(last - 1));
  // If the last two times are equal, place_of holds the last value and nothing goes on changing.
  // Otherwise a small overrun is let pass: with last times 90 and 100 the allowance is 0.01 * 10 =
  // 0.1, so a run that ends at 100.05 gives no warning and one that ends at 101 does.
  if (reached == before || end - reached <= SHORT * (reached - before)) return;
  OddCells open(
      "SPECIFIED FLOWS AND HEADS THAT GO ON CHANGING AFTER THEIR LAST TIME (GIVE ONE AT THE "
      "END OF THE RUN)");
  for (const TimedCells* cells : {&fhb.flows, &fhb.heads})
    for (int i = 1; i <= cells->cells.size(); ++i)
      if (cells->cells(i).number != 0 && cells->series(i, last, 1) != cells->series(i, last - 1, 1))
        open.note(cells->cells(i).number);
  open.warn();
}

// --- Values in a time step ---

/// A value of a series as a weighted sum of its values at successive times.
struct Weights {
  int first = 1;  ///< the first of these times
  std::vector<double> of{1.0};
};

/// A time lies between two of the series; beyond their end the last two give the line.
struct Place {
  int before, after;
  double part;  ///< of the way from one to the other
};

// Stops at the first time from the second on that is not before the one sought, or at the last.
// For times 0, 10 and 30, time 15 lies between the second and third with part 0.25; time 40 uses
// the same pair with part 1.5, which extends the line. An interval without length gives part 1,
// the later value.
Place place_of(float time, View1<const float> times) {
  int after = 2;
  while (after < times.size() && times(after) < time) ++after;
  const double start = double(times(after - 1)), length = double(times(after)) - start;
  return {after - 1, after, length > 0 ? (double(time) - start) / length : 1.0};
}

Weights value_at(float time, View1<const float> times) {
  const Place place = place_of(time, times);
  return {place.before, {1 - place.part, place.part}};
}

/// The mean over a time step: trapezoids between its ends and the times inside it.
Weights mean_between(float start, float end, View1<const float> times) {
  Place from = place_of(start, times);
  const Place to = place_of(end, times);
  // Covers every time from the one before the start to the one after the end. It must be made
  // before add_trapezoid moves `from` along, as its first time fixes all later indices.
  Weights weights{from.before, std::vector<double>(std::size_t(to.after - from.before + 1))};
  const auto add = [&weights](const Place& place, double factor) {
    weights.of[std::size_t(place.before - weights.first)] += factor * (1 - place.part);
    weights.of[std::size_t(place.after - weights.first)] += factor * place.part;
  };
  const auto add_trapezoid = [&](const Place& next, float from_time, float to_time) {
    // Each trapezoid counts by its share of the step, so the weights add up to 1. In a step
    // without length there is a single trapezoid, which gets the whole weight.
    const double width = end > start ? double(to_time - from_time) / double(end - start) : 1.0;
    add(from, 0.5 * width);
    add(next, 0.5 * width);
    from = next;
  };
  float reached = start;
  for (int i = from.after; i < to.after; ++i) {
    // Both neighbours are the listed time itself, so with part 0 its whole weight falls on that
    // one value. For times 0, 10 and 30 and a step from 5 to 20, the trapezoids have widths 1/3
    // and 2/3 and the weights become 1/12, 9/12 and 2/12.
    add_trapezoid({i, i, 0}, reached, times(i));
    reached = times(i);
  }
  add_trapezoid(to, reached, end);
  return weights;
}

// The same weights serve all cells, since they share the times. The sum is formed in double and
// rounded once when it is stored.
void set_values(TimedCells& cells, int variable, const Weights& weights) {
  for (int i = 1; i <= cells.cells.size(); ++i) {
    double value = 0;
    for (int k = 0; k < int(weights.of.size()); ++k)
      value += weights.of[std::size_t(k)] * double(cells.series(i, weights.first + k, variable));
    cells.values(i, variable) = float(value);
  }
}

}  // namespace

void GWF2FHB7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  FHBDATA& fhb = create<FHBDATA>(GRIDNUM);
  const int unit = grid.unit_of(FHB);
  list_line();
  list_line(" FHB1 -- SPECIFIED FLOW PACKAGE, VERSION 1,12/3/96 INPUT READ FROM", integer(unit, 3));
  FreeList list(unit, "THE FIRST RECORD OF SPECIFIED FLOWS AND HEADS");
  const int NFHBTIME = list.integer();
  // Negative counts become 0, as the numbers size arrays below.
  const int NFLOWCELL = std::max(list.integer(), 0), NHEADCELL = std::max(list.integer(), 0);
  fhb.FHBSSOPT = list.integer();
  fhb.FHBCBUNIT = list.integer();
  const int NFLOWAUX = std::max(list.integer(), 0), NHEADAUX = std::max(list.integer(), 0);
  // Returns before anything is allocated, so the package has to be switched off here.
  if (NFLOWCELL == 0 && NHEADCELL == 0) {
    list_line(" SPECIFIED FLOW AND HEAD BOUNDARY OPTION CANCELLED.");
    list_line(" NO BOUNDARY CELLS WERE SPECIFIED.");
    switch_off(grid, FHB);
    return;
  }
  if (NFHBTIME < 1)
    bad_input(list.record(), "SIMULATION ABORTING.  NOT ENOUGH TIMES SPECIFIED FOR FHB1 PACKAGE.");
  fhb.FHBTIME.allocate(NFHBTIME);
  fhb.flows.cells.allocate(NFLOWCELL);
  fhb.heads.cells.allocate(NHEADCELL);
  print_options(grid, fhb);
  if (NFLOWAUX > MOST_AUXILIARY || NHEADAUX > MOST_AUXILIARY)
    bad_input(list.record(),
              " ABORTING. A MAXIMUM OF 5 AUXILIARY VARIABLES CAN BE DEFINED BY FHB.");
  read_auxiliary(unit, FLOWS, NFLOWAUX, fhb.flows);
  read_auxiliary(unit, HEADS, NHEADAUX, fhb.heads);
  allocate_series(fhb.flows, NFHBTIME);
  allocate_series(fhb.heads, NFHBTIME);

  read_times(unit, fhb.FHBTIME);
  // Flow cells are all accepted, whatever their state, so each keeps its cell number and
  // for_each_specified_flow can look up IBOUND without a test for 0. Whether a flow applies is
  // decided anew at each use.
  if (NFLOWCELL > 0) read_cells(unit, FLOWS, fhb.flows, [](const Cell&) { return true; });
  read_auxiliary_series(unit, FLOWS, fhb.flows);
  if (NHEADCELL > 0)
    read_cells(unit, HEADS, fhb.heads, [&grid](const Cell& cell) {
      // specify_head decides whether the cell can have its head specified. On a refusal the entry
      // gets number 0, and GWF2FHB7AD passes over it.
      if (specify_head(grid, grid.cell_number(cell))) return true;
      list_line(" SPECIFIED-HEAD VALUE IGNORED AT ROW", integer(cell.row, 5), ", COLUMN",
                integer(cell.column, 5), ", AND LAYER", integer(cell.layer, 5), ".");
      return false;
    });
  read_auxiliary_series(unit, HEADS, fhb.heads);
  warn_of_open_ends(grid, fhb);
}

void GWF2FHB7AD(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BASDATA& bas = select<BASDATA>(GRIDNUM);
  FHBDATA& fhb = select<FHBDATA>(GRIDNUM);
  const View1<const float> times = fhb.FHBTIME;
  const bool changes = follows_time(grid, fhb);
  // The values at this part of the time step, or the first ones all the time.
  const auto at = [&](float part) {
    // Part 1 is the end of the step and 0 its start, so TOTTIME must already include this step.
    // With TOTTIME 30, DELT 10 and a weight of 0.25 the time is 30 - 7.5 = 22.5.
    const double time = bas.TOTTIME - (1 - double(part)) * double(bas.DELT);
    return changes ? value_at(float(time), times) : Weights{};
  };
  const float start = float(bas.TOTTIME - double(bas.DELT)), end = float(bas.TOTTIME);
  // Flows take the mean over the step, so that the volume matches the series even when listed
  // times fall inside the step. Heads take the value at the end of the step.
  set_values(fhb.flows, 1, changes ? mean_between(start, end, times) : Weights{});
  set_values(fhb.heads, 1, at(1));
  for (TimedCells* cells : {&fhb.flows, &fhb.heads})
    for (int k = 0; k < int(cells->auxiliary.size()); ++k)
      set_values(*cells, 2 + k, at(cells->auxiliary[std::size_t(k)].weight));

  for (int i = 1; i <= fhb.heads.cells.size(); ++i)
    if (const int number = fhb.heads.cells(i).number; number != 0)
      set_head(grid, number, double(fhb.heads.values(i, 1)));
}

void GWF2FHB7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for_each_specified_flow(grid, select<FHBDATA>(GRIDNUM), [&grid](int, int cell, double flow) {
    // The flow does not depend on the head, so the first part of the term is 0.
    add_term(grid, cell, {0, flow});
  });
}

void GWF2FHB7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const FHBDATA& fhb = select<FHBDATA>(GRIDNUM);
  const TimedCells& flows = fhb.flows;
  const char* const term = " SPECIFIED FLOWS";
  FlowReport report(term, fhb.FHBCBUNIT, KSTEP, KPERIOD);
  // The list is announced with all flow cells, so each gets an entry below, with flow 0 where the
  // head is not variable. The test for printing comes after the entry is added for that reason.
  report.begin_plain_list(int(flows.cells.size()));
  for_each_specified_flow(grid, fhb, [&](int i, int number, double flow) {
    report.add_entry(number, flow);
    report.add(number, flow);
    if (!report.listed() || grid.IBOUND.flat()(number) <= 0) return;
    const Cell& cell = flows.cells(i).cell;
    list_line("0", term, "   PERIOD", integer(KPERIOD, 3), "   STEP", integer(KSTEP, 3), " SEQ NO",
              integer(i, 4), "   LAYER", integer(cell.layer, 3), "   ROW ", integer(cell.row, 4),
              "   COL", integer(cell.column, 4), "   RATE", general_unscaled(flow, 15, 7));
  });
  if (flows.cells.size() > 0) report.save_array();
  report.book();

  // The loop above sees 0 for cells without a variable head, so the flow that was asked for is
  // taken from the values directly. Cells with IBOUND 0 are noted; those with a negative IBOUND
  // are not.
  MissingWater& idle = missing_water(std::string("SPECIFIED FLOWS") + IDLE);
  for (int i = 1; i <= flows.cells.size(); ++i) {
    const int cell = flows.cells(i).number;
    const auto flow = double(flows.values(i, 1));
    if (grid.IBOUND.flat()(cell) == 0 && flow != 0) idle.note(cell, flow);
  }
}
