/*
 * Compares heads measured in wells with those a run computes. OBS2BAS7AR reads the observations,
 * turns offsets into four interpolation weights and enters each observation in `due` under the
 * time steps that count for it. OBS2BAS7SE must then run once per time step, because it advances
 * the clock itself, and it blends the heads of those steps into `simulated`. OBS2BAS7OUTP comes
 * last and turns series into changes before printing. They share a grid's OBSDATA, where
 * `observations[i]` and `wells[i]` describe the same measurement; `due` counts from 0, `reference`
 * from 1.
 */
#include "observations/obs2bas7.hpp"

#include <cmath>
#include <string>

#include "flow/flowdata.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"

namespace {

// --- Between the centres of cells ---

/// Weights at a point that is x of the way to the next column's centre and y to the next row's.
/// Without all four cells the head is a plane through three of them, a line through two, or that of
/// the point's own cell.
std::array<double, 4> weights_at(double x, double y, bool column, bool row, bool diagonal) {
  // A plane needs three cells, so the diagonal one helps only beside a row or column neighbour.
  // Without either, x and y both become 0 and the well's own cell gets all the weight.
  const bool across = diagonal && (column || row) && x > 0 && y > 0;
  if (!column && !across) x = 0;
  if (!row && !across) y = 0;
  // On a line between two centres the cells off that line get weight 0, so they may be missing.
  // With four cells, x = 0.25 and y = 0.5 give 0.375, 0.125, 0.375 and 0.125.
  if (x == 0 || y == 0 || (column && row && diagonal))
    return {(1 - x) * (1 - y), x * (1 - y), (1 - x) * y, x * y};
  // Each plane's weights sum to 1, but one may be negative: x = 0.6 and y = 0.2 give 0.8, 0, -0.4
  // and 0.6 here. Tests for an unused cell must therefore compare with exactly 0.
  if (!column) return {1 - y, 0, y - x, x};
  if (!row) return {1 - x, x - y, 0, y};
  return {1 - x - y, x, y, 0};
}

// An offset of 0 counts as the far side, so the result may lie one past the last row or column.
// Such a cell has weight 0 and must not be read.
int next_on_side(int place, float offset) { return offset < 0 ? place - 1 : place + 1; }

/// The cells that the weights belong to.
std::array<Cell, 4> cells_around(const ObservedWell& well, int layer) {
  const int row = next_on_side(well.row, well.ROWOFFSET);
  const int column = next_on_side(well.column, well.COLOFFSET);
  return {{{layer, well.row, well.column},
           {layer, well.row, column},
           {layer, row, well.column},
           {layer, row, column}}};
}

/// How much of the way to the next centre an offset goes.
double part_of_way(View1<const float> widths, int place, float offset) {
  // This return also keeps the lookup below inside the grid, since place_well sets the offset to 0
  // where there is no neighbour.
  if (std::fabs(offset) < 0.001F) return 0;
  const double width = double(widths(place)), next = double(widths(next_on_side(place, offset)));
  // The offset is a part of this cell's width, while the centres lie half of both widths apart.
  // With widths 100 and 300, an offset of 0.5 is 50 of 200, or 0.25.
  return 2 * std::fabs(double(offset)) * width / (width + next);
}

/// Sets a well's weights from the cells that `takes_part` admits.
template <class TakesPart>
void set_weights(const GRIDDATA& grid, ObservedWell& well, int layer, TakesPart takes_part) {
  const double x = part_of_way(grid.DELR, well.column, well.COLOFFSET);
  const double y = part_of_way(grid.DELC, well.row, well.ROWOFFSET);
  const auto cells = cells_around(well, layer);
  well.INTERPWT =
      weights_at(x, y, takes_part(cells[1]), takes_part(cells[2]), takes_part(cells[3]));
}

bool is_in_plane(const GRIDDATA& grid, const Cell& cell) {
  return Range(grid.NROWS).holds(cell.row) && Range(grid.NCOLS).holds(cell.column);
}
bool shows_level(const GRIDDATA& grid, const Cell& cell) {
  return is_in_plane(grid, cell) && has_level(grid, cell);
}

// --- Input ---

/// What the file announces, and how far it has been read.
struct HeadFile {
  int unit, NH, MOBS, MAXM;
  float TOFFMULT = 1;
  int multilayer = 0;  ///< observations in several layers so far
  ListedFaults faults{};
};

HeadFile read_sizes(int unit, OBSDATA& obs) {
  list_line();
  list_line(" OBS2BAS7 -- HEAD OBSERVATIONS, VERSION 2.0, 2/28/2006");
  list_line(" INPUT READ FROM UNIT ", integer(unit, 3));
  InputLine line = USKIPCMT(unit);
  const int NH = next_integer(line), MOBS = next_integer(line), MAXM = next_integer(line);
  obs.HOBSAVUNIT = next_integer(line);
  obs.DRYEQUIV = next_real(line);
  if (MAXM == 1) bad_input(line, "MAXM CAN NOT EQUAL 1 -- STOP EXECUTION");
  constexpr std::size_t colon = 53;
  list_line();
  list_count(" NUMBER OF HEADS", colon, NH, 5);
  list_count("   NUMBER OF MULTILAYER HEADS", colon, MOBS, 5);
  list_count("   MAXIMUM NUMBER OF LAYERS FOR MULTILAYER HEADS", colon, MAXM, 5);
  if (NH < 1) bad_input(line, "NH LESS THAN OR EQUAL TO 0");
  if (obs.HOBSAVUNIT > 0) {
    list_count(" HEAD OBSERVATIONS WILL BE SAVED ON UNIT", colon, obs.HOBSAVUNIT, 5);
    text_output(obs.HOBSAVUNIT, "OBSERVED HEADS");
  } else {
    list_line(" HEAD OBSERVATIONS WILL NOT BE SAVED IN A FILE");
  }
  list_line(" SIMULATED EQUIVALENT HEAD AT DRY CELLS WILL BE:",
            general(double(obs.DRYEQUIV), 15, 6));
  return {unit, NH, MOBS, MAXM};
}

void print_headings(float TOFFMULT) {
  list_line();
  list_line(" OBSERVED HEAD DATA -- TIME OFFSETS ARE MULTIPLIED BY: ",
            general_unscaled(double(TOFFMULT), 12, 5));
  list_line();
  list_line(blanks(20), "REFER.");
  list_line("       OBSERVATION  STRESS    TIME");
  list_line("  OBS#    NAME      PERIOD   OFFSET    OBSERVATION");
}

// Counts observations, not wells: read_screens calls this for a well's first time and read_series
// for each further one, so a multilayer well with 4 times uses up 4 of MOBS.
void count_multilayer(HeadFile& file, const InputLine& record) {
  if (++file.multilayer > file.MOBS)
    bad_input(record,
              "NUMBER OF MULTILAYER OBSERVATIONS EXCEEDS MOBS -- STOP EXECUTION (OBS2BAS7AR)");
}

void read_screens(HeadFile& file, const std::string& label, ObservedWell& well,
                  const InputLine& record) {
  count_multilayer(file, record);
  const long long layers = -static_cast<long long>(well.layer);
  if (layers > file.MAXM)
    bad_input(record,
              "ERROR: VALUE ENTERED FOR MAXM IN HOB FILE IS SMALLER THAN THE MAXIMUM NUMBER\n OF "
              "LAYERS IN A MULTILAYER HEAD OBSERVATION, WHICH IS ",
              integer(layers, 3), " -- INCREASE MAXM.");
  FreeList list(file.unit, "LAYERS AND PROPORTIONS");
  std::string line = "     MULTIPLE LAYERS AND PROPORTIONS :";
  double sum = 0;
  for (int i = 0; i < layers; ++i) {
    const int layer = list.integer();
    const double proportion = double(list.real());
    well.screens.push_back({layer, proportion});
    sum += proportion;
    if (i > 0 && i % 5 == 0) line += "\n";
    line.append(integer(layer, 5)).append(",").append(fixed(proportion, 5, 2)) += "   ";
  }
  list_line(line);
  // Dividing by the sum shares out the whole head: three times 0.33 adds up to 0.99, and each
  // becomes 0.3333. The test below still judges the sum as read, which may miss 1 by 0.02.
  for (WellScreen& screen : well.screens) screen.proportion /= sum;  // a third may stand as 0.33
  if (std::fabs(1 - sum) <= 0.02) return;
  // The fault is only noted, so that the remaining records are still read and listed before
  // OBS2BAS7AR stops.
  file.faults.note(label,
                   " MULTILAYER PROPORTIONS DO NOT SUM TO 1.0 -- STOP EXECUTION (OBS2BAS7AR)");
  list_line();
}

/// Finds the cells whose heads count. Beyond the grid's edge an offset has no neighbour to go to.
void place_well(const GRIDDATA& grid, HeadFile& file, const std::string& label,
                ObservedWell& well) {
  for (const WellScreen& screen : well.screens) {
    if (Range(grid.NLAYS).holds(screen.layer)) continue;
    file.faults.note(label, " LAYER INVALID -- STOP EXECUTION (OBS2BAS7AR)");
    list_line();
  }
  // A well outside the grid gets no weights, because part_of_way would look up widths at its row
  // and column.
  if (!is_in_plane(grid, {1, well.row, well.column})) {
    file.faults.note(label, " ROW OR COLUMN NUMBER INVALID -- STOP EXECUTION (OBS2BAS7HRP)");
    list_line();
    return;
  }
  if (!Range(grid.NROWS).holds(next_on_side(well.row, well.ROWOFFSET))) well.ROWOFFSET = 0;
  if (!Range(grid.NCOLS).holds(next_on_side(well.column, well.COLOFFSET))) well.COLOFFSET = 0;
  // Any layer would do here, as the test looks at row and column only. Dry cells are left to
  // has_head, which meets them during the run.
  set_weights(grid, well, 1, [&grid](const Cell& cell) { return is_in_plane(grid, cell); });
}

/// Reads several times at one well, as heads or as changes since the first of them. Their number is
/// written as a negative one in the place of the reference period.
void read_series(HeadFile& file, OBSDATA& obs, ObservedWell well, int minus_times) {
  const int ITT = FreeList(file.unit, "ITT").integer();
  list_line("  TRANSIENT DATA AT THIS LOCATION, ITT =", integer(ITT, 4));
  const int first = int(obs.observations.size()) + 1;
  if (ITT != 1 && ITT != 2)
    bad_input(file.unit, "FOR OBS", integer(first, 5),
              " ITT MUST = 1 OR 2 -- STOP EXECUTION (OBS2BAS7HRP)");
  // Counts up to 0: with -3 and `first` = 7 it reads observations 7, 8 and 9. Each pass adds one
  // observation and one well, which keeps their indices equal.
  for (int number = first; minus_times < 0; ++minus_times, ++number) {
    FreeList list(file.unit, "AN OBSERVATION TIME");
    ObservationRecord record = read_observation(list);
    if (number > file.NH)
      bad_input(list.record(),
                "ABORTING BECAUSE THERE ARE MORE HEAD OBSERVATIONS THAN SPECIFIED BY NH");
    if (number > first && well.layer < 0) count_multilayer(file, list.record());
    // `well` is a local copy, so the reference holds from the second time on, while the first
    // stays a plain head with reference 0. Heads of 50 and 47 are stored as 50 and -3.
    if (number > first && ITT == 2) {
      record.observed -= obs.observations[std::size_t(first - 1)].observed;
      well.reference = first;
    }
    add_observation(obs.observations, record, list, file.TOFFMULT, ObservationKind::head);
    obs.wells.push_back(well);
  }
  list_line(" ");
}

void read_well(const GRIDDATA& grid, HeadFile& file, OBSDATA& obs) {
  FreeList list(file.unit, "A HEAD OBSERVATION");
  ObservationRecord record;
  ObservedWell well;
  record.name = text(list.word(), 12);
  well.layer = list.integer();
  well.row = list.integer();
  well.column = list.integer();
  record.IREFSP = list.integer();
  record.TOFFSET = list.real();
  well.ROWOFFSET = list.real();
  well.COLOFFSET = list.real();
  record.observed = list.real();

  const int number = int(obs.observations.size()) + 1;
  const bool is_series = record.IREFSP < 0;
  // In a series the negative IREFSP is a count, which UOBSTI would reject as a period. The record
  // is therefore only listed, and read_series adds one observation per time, starting at this same
  // number.
  if (is_series)
    list_observation(number, record);
  else
    add_observation(obs.observations, record, list, file.TOFFMULT, ObservationKind::head);
  const std::string label = "FOR OBS" + std::string(integer(number, 5));
  if (well.layer < 0)
    read_screens(file, label, well, list.record());
  else
    well.screens = {{well.layer, 1}};
  place_well(grid, file, label, well);
  if (is_series)
    read_series(file, obs, well, record.IREFSP);
  else
    obs.wells.push_back(well);
}

void print_wells(const OBSDATA& obs) {
  list_line();
  list_line(blanks(53), "HEAD CHANGE");
  list_line(blanks(54), "REFERENCE");
  list_line("        OBSERVATION", blanks(19), "ROW     COL    OBSERVATION");
  list_line("  OBS#     NAME       LAY  ROW  COL  OFFSET  OFFSET   (IF > 0)");
  for (std::size_t i = 0; i < obs.wells.size(); ++i) {
    const ObservedWell& well = obs.wells[i];
    list_line(integer(int(i) + 1, 6), "  ", obs.observations[i].name, "  ", integer(well.layer, 3),
              integer(well.row, 5), integer(well.column, 5), fixed(double(well.ROWOFFSET), 8, 3),
              fixed(double(well.COLOFFSET), 8, 3), integer(well.reference, 9));
  }
}

// --- Simulated heads ---

/// Whether the model has a head at the well. Beside dry cells the weights are set anew, and stay
/// so.
bool has_head(const GRIDDATA& grid, int number, const Observation& observation,
              ObservedWell& well) {
  const std::string label = std::string(integer(number, 5)) + ", ID " + observation.name;
  for (const WellScreen& screen : well.screens) {
    const auto cells = cells_around(well, screen.layer);
    if (!shows_level(grid, cells[0])) {
      list_line();
      list_line(" HEAD OBS#", label, " IS DRY -- OMIT (OBS2BAS7SE)");
      return false;
    }
    bool complete = true;
    for (std::size_t i = 1; i < cells.size(); ++i)
      complete = complete && (well.INTERPWT[i] == 0 || shows_level(grid, cells[i]));
    if (complete) continue;
    list_line();
    // All screens share one set of weights. The first may change them, but a change for a later
    // screen could break the fit with those already checked, so the observation is omitted
    // instead.
    if (&screen != &well.screens.front()) {
      list_line(" HEAD OBS#", label, " OMITTED BECAUSE IBOUND=0 FOR CELL(S)");
      list_line(" REQUIRED FOR MULTILAYER INTERPOLATION (OBS2BAS7SE)");
      return false;
    }
    list_line(" INTERPOLATION FOR HEAD OBS#", label, " CHANGED BECAUSE AT LEAST ONE");
    list_line(" NEIGHBORING CELL REQUIRED FOR INTERPOLATION IS DRY OR INACTIVE (OBS2BAS7SE)");
    // Starts again from the offsets, not from the present weights, so repeated changes over the
    // run do not build on each other.
    set_weights(grid, well, screen.layer,
                [&grid](const Cell& cell) { return shows_level(grid, cell); });
  }
  return true;
}

// Call this only after has_head has returned true, which ensures that each cell with a nonzero
// weight has a level. Proportions 0.75 and 0.25 with interpolated heads 20 and 12 give 18.
double head_at(const GRIDDATA& grid, const ObservedWell& well) {
  double head = 0;
  for (const WellScreen& screen : well.screens) {
    const auto cells = cells_around(well, screen.layer);
    for (std::size_t i = 0; i < cells.size(); ++i)
      if (well.INTERPWT[i] != 0)
        head += screen.proportion * well.INTERPWT[i] *
                grid.HNEW(cells[i].column, cells[i].row, cells[i].layer);
  }
  return head;
}

/// Turns heads into changes since the first head of their series, whichever was measured earlier.
void subtract_references(OBSDATA& obs) {
  const auto is_reached = [&obs](const Observation& observation) {
    return observation.time.is_reached(obs.OBSSTEP);
  };
  for (std::size_t i = 0; i < obs.wells.size(); ++i) {
    Observation& observation = obs.observations[i];
    if (obs.wells[i].reference == 0 || !is_reached(observation)) continue;
    const Observation& first = obs.observations[std::size_t(obs.wells[i].reference - 1)];
    observation.omitted = observation.omitted || first.omitted;
    // The first head may belong to a later time that the run has not reached. No change can be
    // formed then, and 0 is stored.
    observation.simulated = is_reached(first) ? observation.simulated - first.simulated : 0;
  }
}

}  // namespace

void OBS2BAS7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  // Must exist even when there are no heads to read, since OBS2BAS7SE selects it and advances the
  // clock without testing for HOB.
  OBSDATA& obs = create<OBSDATA>(GRIDNUM);
  if (!grid.active(HOB)) return;
  HeadFile file = read_sizes(grid.unit_of(HOB), obs);
  file.TOFFMULT = read_time_factor(file.unit);
  print_headings(file.TOFFMULT);
  while (int(obs.observations.size()) < file.NH) read_well(grid, file, obs);
  print_wells(obs);
  file.faults.stop_if_any(
      "ERROR: SEARCH ABOVE FOR ERROR MESSAGE(S)\n STOP EXECUTION -- (OBS2BAS7AR)");
  for (std::size_t i = 0; i < obs.observations.size(); ++i) {
    const ObservationTime& time = obs.observations[i].time;
    // In step 5 with a fraction of 0.25 an observation is due at steps 4 and 5. A fraction of 1
    // leaves only step 5, and a fraction of 0 only step 4.
    for (const int step : {time.step - 1, time.step})
      if (time.weight(step) > 0) obs.due.emplace(step, int(i));
  }
}

void OBS2BAS7SE(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  OBSDATA& obs = select<OBSDATA>(GRIDNUM);
  ++obs.OBSSTEP;
  const auto [first, last] = obs.due.equal_range(obs.OBSSTEP);
  for (auto due = first; due != last; ++due) {
    const auto i = std::size_t(due->second);
    Observation& observation = obs.observations[i];
    // Once omitted at the earlier step, an observation stays omitted even if the well has water at
    // the later one.
    if (observation.omitted) continue;
    observation.omitted = !has_head(grid, int(i) + 1, observation, obs.wells[i]);
    if (observation.omitted) continue;
    const double part = obs.OBSSTEP == observation.time.step ? observation.time.fraction : 1;
    // Two visits draw the line between steps, so they must come in rising order. For step 5 and
    // fraction 0.25, step 4 has part 1 and stores its head, say 10; step 5 with head 14 adds 0.25
    // * (14 - 10) and leaves 11.
    observation.simulated += part * (head_at(grid, obs.wells[i]) - observation.simulated);
  }
}

void OBS2BAS7OUTP(int GRIDNUM) {
  OBSDATA& obs = select<OBSDATA>(GRIDNUM);
  // Has to precede the loop below, or changes would be counted from DRYEQUIV. It overwrites the
  // stored heads, so a second call would subtract the references again.
  subtract_references(obs);
  for (Observation& observation : obs.observations)
    if (observation.omitted) observation.simulated = double(obs.DRYEQUIV);
  print_observations("HEAD AND DRAWDOWN OBSERVATIONS", obs.observations);
  UOBSWRITE(obs.HOBSAVUNIT, obs.observations, true);
}
