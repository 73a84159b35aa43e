/*
 * Compares observed flows at drains, rivers, general heads and specified heads with simulated
 * ones. One set of functions serves all four, and a constant FlowObservationKind tells them where
 * a package differs. Reading fills groups of cells and their observations; each time step then
 * adds its weighted flow to the observations it counts for, and the output functions print the
 * sums. So for each grid the reading must come first, then the steps, then the output. The
 * boundary packages find their cells in the list of the stress period, while specified heads are
 * computed from the flows to neighbouring cells.
 */
#include "observations/flow_observations.hpp"

#include <algorithm>
#include <numeric>
#include <string>

#include "boundaries/gwf2drn7.hpp"
#include "boundaries/gwf2ghb7.hpp"
#include "boundaries/gwf2riv7.hpp"
#include "flow/cell_flows.hpp"
#include "observations/obs2bas7.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"

namespace {

/// What a package has of its own. It sets these by name; what most packages share is there from the
/// start.
struct FlowObservationKind {
  FileType file_type{};
  FileType boundary_type{};        ///< whose list holds the cells
  const char* boundary = nullptr;  ///< the boundary package's type
  // An index into the values of a list entry, where 0 is the level and 1 the conductance. At -1
  // every head counts.
  int lowest_head = -1;            ///< the entry's value below which the head doesn't count, from 0

  // Words and columns of the listing
  const char* name = nullptr;  ///< of the boundary
  const char* title = nullptr;
  const char* saved = nullptr;
  const char* banner = nullptr;   ///< up to the unit
  const char* heading = nullptr;  ///< above the observed flows
  std::size_t colon = 51;         ///< column of the colon in front of counts
  // Widths of numbers in the listing. The defaults suit three of the kinds; SPECIFIED_HEADS has
  // narrower ones.
  int unit_width = 4, count_width = 7, number_width = 6, group_width = 6;
  const char* no_observations = "NUMBER OF OBSERVATIONS LESS THAN OR EQUAL TO 0";
  const char* reader = nullptr;        ///< the stage that finds cells outside the grid
  const char* found_faults = nullptr;  ///< how that stage ends
};

// A lambda called on the spot lets a constant be set field by field, so the defaults stay for what
// it doesn't name.
constexpr FlowObservationKind DRAINS = [] {
  FlowObservationKind kind;
  kind.file_type = DROB;
  kind.boundary_type = DRN;
  kind.boundary = "DRN";
  kind.lowest_head = 0;  // the drain's elevation
  kind.name = kind.saved = "DRAIN";
  kind.title = "DRAIN FLOW OBSERVATIONS";
  kind.banner =
      " OBS2DRN7 -- OBSERVATION PROCESS (DRAIN FLOW OBSERVATIONS)\n VERSION 2, 02/28/2006\n"
      " INPUT READ FROM UNIT ";
  kind.heading = " DRAIN FLOW";
  kind.reader = "OBS2DRN7RP";
  kind.found_faults = "ERROR: SEARCH ABOVE FOR ERROR MESSAGE(S)\n -- STOP EXECUTION (OBS2DRN7RP)";
  return kind;
}();
constexpr FlowObservationKind RIVERS = [] {
  FlowObservationKind kind;
  kind.file_type = RVOB;
  kind.boundary_type = RIV;
  kind.boundary = "RIV";
  kind.lowest_head = 2;  // the river's bottom
  kind.name = kind.saved = "RIVER";
  kind.title = "RIVER FLOW OBSERVATIONS";
  kind.banner =
      " OBS2RIV7 -- OBSERVATION PROCESS (RIVER FLOW OBSERVATIONS)\n VERSION 2, 02/28/2006\n"
      " INPUT READ FROM UNIT ";
  kind.heading = " RIVER FLOW";
  kind.reader = "OBS2RIV7AR";
  kind.found_faults = "ERROR: SEARCH ABOVE FOR ERROR MESSAGE(S)\n -- STOP EXECUTION (OBS2RIV7)";
  return kind;
}();
constexpr FlowObservationKind GENERAL_HEADS = [] {
  // lowest_head stays -1, so the flow follows the head however low it falls.
  FlowObservationKind kind;
  kind.file_type = GBOB;
  kind.boundary_type = GHB;
  kind.boundary = "GHB";
  kind.name = kind.saved = "GHB";
  kind.title = "GHB FLOW OBSERVATIONS";
  kind.banner =
      " OBS2GHB7 -- OBSERVATION PROCESS (GHB FLOW OBSERVATIONS)\n VERSION 2, 02/28/2006\n"
      " INPUT READ FROM UNIT ";
  kind.heading = " GHB FLOW";
  kind.colon = 49;
  kind.reader = "OBS2GHB7AR";
  kind.found_faults = "ERROR: SEARCH ABOVE FOR ERROR MESSAGE(S)\n -- STOP EXECUTION (OBS2GHB7AR)";
  return kind;
}();
/// Cells of specified head stand in no list: IBOUND tells them.
constexpr FlowObservationKind SPECIFIED_HEADS = [] {
  // The names for headings and for the note on saving differ here, unlike in the other kinds.
  FlowObservationKind kind;
  kind.file_type = CHOB;
  kind.boundary_type = CHD;
  kind.boundary = "CHD";
  kind.name = "CONSTANT-HEAD";
  kind.saved = "CH";
  kind.title = "CONSTANT HEAD FLOW OBSERVATIONS";
  kind.banner =
      " OBS2CHD7 -- CONSTANT-HEAD BOUNDARY FLOW OBSERVATIONS\n"
      " VERSION 2.0, 02/28/2006       INPUT READ FROM UNIT ";
  kind.heading = "BOUNDARY FLOW";
  kind.colon = 54;
  kind.unit_width = kind.number_width = 3;
  kind.count_width = kind.group_width = 5;
  kind.no_observations = "NQTCH LESS THAN OR EQUAL TO 0";
  kind.reader = "OBS2CHD7AR";
  kind.found_faults = "ERROR:  SEE ABOVE FOR ERROR MESSAGE AND \"STOP EXECUTION\" (OBS2CHD7AR)";
  return kind;
}();

// --- Input ---

/// What the file announces, and how far it has been read.
struct FlowFile {
  // read_sizes fills these four by position, so their order must stay that of the numbers in the
  // file.
  int unit, NQGROUPS, NQCELLS, NQTOBS;
  float TOFFMULT = 1;
  int cells = 0;          ///< read so far
  ListedFaults faults{};  ///< cells outside the grid
};

/// The run can't tell flows without the package that they come from.
void check_source(const FlowObservationKind& kind, const GRIDDATA& grid) {
  // Specified heads need no package of their own, only one that computes flows between cells.
  if (kind.boundary_type == CHD) {
    if (flow_data() == nullptr)
      stop_run("CONSTANT-HEAD FLOWS CAN NOT BE OBSERVED WITHOUT A FLOW PACKAGE");
  } else if (!grid.active(kind.boundary_type)) {
    stop_run(kind.name, " PACKAGE OF GWF IS NOT OPEN");
  }
}

FlowFile read_sizes(const FlowObservationKind& kind, const GRIDDATA& grid, FLOWOBSDATA& data) {
  const int unit = grid.unit_of(kind.file_type);
  list_line();
  list_line(kind.banner, integer(unit, kind.unit_width));
  // Comes after the banner, so that the listing shows which input a stop belongs to.
  check_source(kind, grid);
  InputLine line = USKIPCMT(unit);
  // Braces evaluate from left to right, so the three calls take the numbers in the order of the
  // line. Parentheses would not promise that.
  const FlowFile file{unit, next_integer(line), next_integer(line), next_integer(line)};
  data.IUOBSSAVE = next_integer(line);
  const auto print_count = [&kind](const std::string& label, int count) {
    list_count(label, kind.colon, count, kind.count_width);
  };
  const std::string cells = std::string(kind.name) + "-CELL";
  list_line();
  print_count(" NUMBER OF FLOW-OBSERVATION " + cells + " GROUPS", file.NQGROUPS);
  print_count("   NUMBER OF CELLS IN " + cells + " GROUPS", file.NQCELLS);
  print_count("   NUMBER OF " + cells + " FLOWS", file.NQTOBS);
  // Checked only after the counts are listed, so that they can be seen when the run stops.
  if (file.NQTOBS < 1) bad_input(line, kind.no_observations);
  // 0 or a negative unit means that nothing is saved, and no file is asked for.
  if (data.IUOBSSAVE > 0) {
    print_count(" " + std::string(kind.saved) + " OBSERVATIONS WILL BE SAVED ON UNIT",
                data.IUOBSSAVE);
    text_output(data.IUOBSSAVE, "OBSERVED FLOWS");
  } else {
    list_line(" ", kind.saved, " OBSERVATIONS WILL NOT BE SAVED IN A FILE");
  }
  return file;
}

/// A boundary list tells whether it has the cell's layer; only specified heads ask for it here.
ObservedCell read_cell(const FlowObservationKind& kind, const GRIDDATA& grid, FlowFile& file,
                       bool with_factor) {
  // Layer, row, column and factor are all read as real numbers; the first three are cut to whole
  // ones below.
  std::array<float, 4> values{};
  FreeList(file.unit, "A CELL OF A GROUP").read(values.data(), 4);
  // Replaces whatever was read in the fourth place.
  if (!with_factor) values[3] = 1;
  list_line("    ", fixed(double(values[0]), 8, 0), fixed(double(values[1]), 6, 0),
            fixed(double(values[2]), 7, 0), fixed(double(values[3]), 9, 2));
  // Counted before the place is checked, so that the numbers of later cells and the limit in
  // read_group hold even after a cell outside the grid.
  ++file.cells;
  const Cell place{truncated(values[0]), truncated(values[1]), truncated(values[2])};
  const bool has_layer = Range(grid.NLAYS).holds(place.layer);
  if (!Range(grid.NROWS).holds(place.row) || !Range(grid.NCOLS).holds(place.column) ||
      (kind.boundary_type == CHD && !has_layer)) {
    list_line();
    // Only noted, so that the reading goes on and all such cells get listed.
    // read_flow_observations stops the run after the last group.
    file.faults.note("ROW OR COLUMN NUMBER INVALID -- STOP EXECUTION (", kind.reader, ")");
    list_line();
    return {};
  }
  // A layer outside the grid gets the number 0, since cell_number is asked only for places within
  // it.
  return {place, values[3], has_layer ? grid.cell_number(place) : 0};
}

void print_group(const FlowObservationKind& kind, int number, int cells, int observations) {
  const int width = kind.group_width;
  list_line();
  // The number of cells is printed as entered, so a minus sign shows that the factors are 1.
  list_line("   GROUP NUMBER: ", integer(number, kind.number_width),
            "   BOUNDARY TYPE: ", kind.boundary,
            "   NUMBER OF CELLS IN GROUP: ", integer(cells, width));
  list_line("   NUMBER OF FLOW OBSERVATIONS: ", integer(observations, width));
  list_line();
  list_line(blanks(40), "OBSERVED");
  list_line(blanks(20), "REFER.", blanks(12), kind.heading);
  list_line("       OBSERVATION  STRESS    TIME     GAIN (-) OR");
  list_line("  OBS#    NAME      PERIOD   OFFSET     LOSS (+)");
}

void read_group(const FlowObservationKind& kind, const GRIDDATA& grid, FlowFile& file,
                FLOWOBSDATA& data) {
  FreeList list(file.unit, "A GROUP OF CELLS");
  // The order of the two declarations is the order in the record: observations first, then cells.
  const int observations = list.integer(), cells = list.integer();
  print_group(kind, int(data.groups.size()) + 1, cells, observations);
  const int count = int(data.observations.size());
  // Must be refused before the group is made, or its end would lie before its first observation.
  if (observations < 0) bad_input(list.record(), "THE NUMBER OF OBSERVATIONS IS NEGATIVE");
  // Compares with what is left rather than adding to the count, which could overflow. With 10
  // announced and 7 read, a group of 3 passes and one of 4 doesn't.
  if (observations > file.NQTOBS - count)
    bad_input(list.record(), "THE GROUPS HAVE MORE OBSERVATIONS THAN THE FILE ANNOUNCES");
  // In double, because the absolute value of the smallest int doesn't fit an int.
  if (std::abs(double(cells)) > double(file.NQCELLS) - file.cells)
    bad_input(list.record(), "THE GROUPS HAVE MORE CELLS THAN THE FILE ANNOUNCES");

  CellGroup& group = data.groups.emplace_back();
  // Cells count from 1 through the whole file, for messages. Observations are indices from 0 with
  // the end excluded: after 5 observations, a group of 3 holds 5 to 7 and ends at 8.
  group.first_cell = file.cells + 1;
  group.first_observation = count;
  group.end_observation = count + observations;
  for (int i = 0; i < observations; ++i) {
    FreeList record(file.unit, "A FLOW OBSERVATION");
    add_observation(data.observations, read_observation(record), record, file.TOFFMULT,
                    ObservationKind::flow);
  }
  list_line();
  list_line("       LAYER  ROW  COLUMN    FACTOR");
  // A negative number of cells stands for factors of 1.
  for (int i = 0; i < std::abs(cells); ++i)
    group.cells.push_back(read_cell(kind, grid, file, cells > 0));
}

// The file holds the sizes, then the factor for time offsets, then the groups, and must be read in
// that order. The factor has to be known before read_group, which passes it on with each
// observation.
void read_flow_observations(const FlowObservationKind& kind, int GRIDNUM, FLOWOBSDATA& data) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  FlowFile file = read_sizes(kind, grid, data);
  file.TOFFMULT = read_time_factor(file.unit);
  list_line();
  list_line(" OBSERVED ", kind.name, "-CELL FLOW DATA");
  list_line(" -- TIME OFFSETS ARE MULTIPLIED BY: ", general_unscaled(double(file.TOFFMULT), 12, 5));
  for (int i = 0; i < file.NQGROUPS; ++i) read_group(kind, grid, file, data);
  file.faults.stop_if_any(kind.found_faults);
  // read_group refuses too many observations and this refuses too few, so after reading there are
  // exactly NQTOBS.
  if (int(data.observations.size()) < file.NQTOBS)
    bad_input(file.unit, "THE GROUPS HAVE FEWER OBSERVATIONS THAN THE FILE ANNOUNCES");
}

// --- Simulated flows ---

/// What a group's cells give together at the end of a time step.
struct GroupFlow {
  // Positive when water enters the boundary's cells, or for specified heads when it leaves for
  // their neighbours.
  double flow = 0;
  std::size_t dry = 0;
  std::vector<int> low;  ///< numbers of the cells whose head is too low to count
};

/// Finds the entries of a group's cells in the boundary list of this stress period. A cell that the
/// list holds twice takes the entry that follows the one of the cell before.
void match_entries(const FlowObservationKind& kind, BoundaryList& list, int number,
                   const Observation& observation, CellGroup& group) {
  // The entries of the last stress period may stand elsewhere in the new list, so none is kept.
  group.entries.clear();
  int entry = 0;
  for (const ObservedCell& cell : group.cells) {
    // The search takes up where the cell before was found, so the order of the group's cells
    // matters. The entries may be sorted only after the loop.
    entry = next_entry(list, cell.number, entry);
    // As many entries are stored as cells were found before this one, which gives the cell's
    // number in the file: with first_cell 11 and 2 entries it is cell 13.
    if (entry == 0)
      stop_run("CELL ", integer(group.first_cell + int(group.entries.size()), 6), " OF ", kind.name,
               " OBSERVATION CELL GROUP", integer(number, 5), "\n NOT FOUND IN CELLS LISTED FOR ",
               kind.name, " PACKAGE\n OBSERVATION NAME:", observation.name,
               "\n CELL LAYER, ROW, AND COLUMN:", integer(cell.place.layer, 8),
               integer(cell.place.row, 8), integer(cell.place.column, 8),
               "\n  -- STOP EXECUTION (OBS2", kind.boundary, "7SE)");
    group.entries.push_back({entry, cell.number, cell.factor});
  }
  // Puts the entries in the order of the list, in which boundary_flow then adds them up.
  std::sort(group.entries.begin(), group.entries.end(),
            [](const ObservedEntry& a, const ObservedEntry& b) { return a.entry < b.entry; });
}

/// The flow from a boundary into its cells, whether their heads vary or not.
GroupFlow boundary_flow(const FlowObservationKind& kind, const GRIDDATA& grid,
                        const BoundaryList& list, const CellGroup& group) {
  // Moved back by one, since cell numbers begin at 1.
  const int* const IBOUND = grid.IBOUND.data() - 1;
  const double* const HNEW = grid.HNEW.data() - 1;
  GroupFlow sum;
  for (const auto& [entry, cell, factor] : group.entries) {
    // A dry cell adds no flow. It is only counted, so that take_flows can tell when the whole
    // group is dry.
    if (IBOUND[cell] == 0) {
      ++sum.dry;
      continue;
    }
    const float* const values = list.values(entry);
    const double level = double(values[0]), conductance = double(values[1]);
    double head = HNEW[cell];
    // At or below this level the flow no longer changes with the head. A river with stage 10,
    // conductance 2 and bottom 8 gives 2 * (10 - 8) = 4 even at head 5. For a drain the level is
    // its own elevation, so the flow becomes 0.
    if (kind.lowest_head >= 0 && head <= double(values[kind.lowest_head])) {
      head = double(values[kind.lowest_head]);
      sum.low.push_back(cell);
    }
    sum.flow += double(factor) * conductance * (level - head);
  }
  return sum;
}

/// The flow from specified heads into their neighbours.
GroupFlow specified_head_flow(const GRIDDATA& grid, const CellGroup& group, int KPERIOD) {
  const FLOWDATA& flow = current<FLOWDATA>();
  const bool between_specified_heads = current<BASDATA>().ICHTOCH != 0;
  GroupFlow sum;
  for (const auto& [place, factor, number] : group.cells) {
    // IBOUND must be negative at each cell of the group. It is checked whenever the flow is
    // needed, not once at input, and the message names the stress period.
    if (grid.IBOUND.flat()(number) >= 0)
      stop_run("*** ERROR: CONSTANT-HEAD FLOW OBSERVATION SPECIFIED FOR CELL (",
               integer(place.layer, 3), ",", integer(place.row, 5), ",", integer(place.column, 5),
               "),\n            BUT THIS CELL IS NOT CONSTANT-HEAD IN STRESS PERIOD ",
               integer(KPERIOD, 4), "\n            -- STOP EXECUTION (OBS2CHD7SE)");
    const auto flows = flows_to_neighbours(place, grid, flow, between_specified_heads);
    // The start value 0.0 makes accumulate add in double; a plain 0 would cut each partial sum to
    // a whole number.
    sum.flow += double(factor) * std::accumulate(flows.begin(), flows.end(), 0.0);
  }
  return sum;
}

// The general explanation. take_flows prints it at most once in a call, above the first list of
// cells.
void warn_of_low_heads(const char* name) {
  list_line();
  list_line(" HEADS AT ", name, " CELLS ARE BELOW THE BOTTOM OF THE ", name,
            " BED AT THE CELLS LISTED");
  list_line(" BELOW.  THESE CONDITIONS DIMINISH THE IMPACT OF THE OBSERVATION ON ESTIMATES OF");
  list_line(" ALL PARAMETERS EXCEPT THOSE THAT CONTROL THE HYDRAULIC CONDUCTIVITY OF THE");
  list_line(" ", name, " BED.  (SEE TEXT FOR MORE INFORMATION).");
}

// number is the observation's place counted from 1. The last lines set the cells that are too low
// against all cells of the group, dry ones included.
void list_low_heads(const CellGroup& group, const GroupFlow& sum, std::size_t number,
                    const std::string& name, int OBSSTEP) {
  list_line();
  list_line(" OBS# ", integer(int(number), 6), ", ID ", name, ", TIME STEP ", integer(OBSSTEP, 5));
  list_line("    LAYER   ROW  COLUMN");
  for (const int low_cell : sum.low) {
    const Cell cell = current<GRIDDATA>().cell_at(low_cell);
    list_line(integer(cell.layer, 7), integer(cell.row, 7), integer(cell.column, 7));
  }
  list_line(integer(int(sum.low.size()), 7), " OF THE", integer(int(group.cells.size()), 7),
            " CELLS USED TO SIMULATE THE GAIN OR LOSS ARE");
  list_line(blanks(22), "AFFECTED.");
}

/// Adds the flows of this step to the observations that it counts for. `flow_of` gives the flow of
/// a group, of which the number and the first such observation serve for messages.
template <class FlowOf>
void take_flows(const FlowObservationKind& kind, FLOWOBSDATA& data, FlowOf flow_of) {
  // The step's number counts through all observations, and each one derives its weight from it.
  const int OBSSTEP = current<OBSDATA>().OBSSTEP;
  bool is_warned = false;
  for (std::size_t g = 0; g < data.groups.size(); ++g) {
    CellGroup& group = data.groups[g];
    // The flow is computed only if one of the group's observations counts in this step, and then
    // just once for all of them. In other steps boundary cells aren't searched for either.
    bool is_summed = false;
    GroupFlow sum;
    for (auto i = std::size_t(group.first_observation); i < std::size_t(group.end_observation);
         ++i) {
      Observation& observation = data.observations[i];
      const double weight = observation.time.weight(OBSSTEP);
      if (weight <= 0) continue;
      if (!is_summed) sum = flow_of(group, int(g) + 1, observation);
      is_summed = true;
      // An observation between two steps gets a part from each. Weights of 0.25 and 0.75 with
      // flows of 4 and 8 give 1 + 6 = 7.
      observation.simulated += weight * sum.flow;
      if (!sum.low.empty()) {
        if (!is_warned) warn_of_low_heads(kind.name);
        is_warned = true;
        list_low_heads(group, sum, i + 1, observation.name, OBSSTEP);
      }
      // specified_head_flow never counts dry cells, so its 0 would match the size of a group
      // without cells.
      if (kind.boundary_type != CHD && sum.dry == group.cells.size())
        list_line(" ALL CELLS INCLUDED IN THIS OBSERVATION ARE DRY");
    }
  }
}

void take_boundary_flows(const FlowObservationKind& kind, int KPERIOD, int GRIDNUM,
                         BoundaryList& list, FLOWOBSDATA& data) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  take_flows(kind, data, [&](CellGroup& group, int number, const Observation& observation) {
    // The entries are matched when a group is first needed in a stress period and serve until the
    // next one. So they rely on the list keeping its order within the period.
    if (group.entries_period != KPERIOD) match_entries(kind, list, number, observation, group);
    group.entries_period = KPERIOD;
    return boundary_flow(kind, grid, list, group);
  });
}

// The simulated values are complete only after the last time step that counts for an observation,
// so calling this earlier would show partial sums.
void finish(const FlowObservationKind& kind, const FLOWOBSDATA& data) {
  print_observations(kind.title, data.observations);
  UOBSWRITE(data.IUOBSSAVE, data.observations, false);
}

}  // namespace

// Each reader creates the data of its grid, which the functions for time steps and output only
// select.
void OBS2DRN7RP(int GRIDNUM) { read_flow_observations(DRAINS, GRIDNUM, create<DROBDATA>(GRIDNUM)); }
void OBS2RIV7AR(int GRIDNUM) { read_flow_observations(RIVERS, GRIDNUM, create<RVOBDATA>(GRIDNUM)); }
void OBS2GHB7AR(int GRIDNUM) {
  read_flow_observations(GENERAL_HEADS, GRIDNUM, create<GBOBDATA>(GRIDNUM));
}
void OBS2CHD7AR(int GRIDNUM) {
  read_flow_observations(SPECIFIED_HEADS, GRIDNUM, create<CHOBDATA>(GRIDNUM));
}

void OBS2DRN7SE(int KPERIOD, int GRIDNUM) {
  take_boundary_flows(DRAINS, KPERIOD, GRIDNUM, select<DRNDATA>(GRIDNUM).DRNLIST,
                      select<DROBDATA>(GRIDNUM));
}
void OBS2RIV7SE(int KPERIOD, int GRIDNUM) {
  take_boundary_flows(RIVERS, KPERIOD, GRIDNUM, select<RIVDATA>(GRIDNUM).RIVLIST,
                      select<RVOBDATA>(GRIDNUM));
}
void OBS2GHB7SE(int KPERIOD, int GRIDNUM) {
  take_boundary_flows(GENERAL_HEADS, KPERIOD, GRIDNUM, select<GHBDATA>(GRIDNUM).GHBLIST,
                      select<GBOBDATA>(GRIDNUM));
}
void OBS2CHD7SE(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  // The group's number and the observation aren't needed here, since specified_head_flow names the
  // cell and the stress period in its message.
  take_flows(SPECIFIED_HEADS, select<CHOBDATA>(GRIDNUM),
             [&](const CellGroup& group, int, const Observation&) {
               return specified_head_flow(grid, group, KPERIOD);
             });
}

void OBS2DRN7OUTP(int GRIDNUM) { finish(DRAINS, select<DROBDATA>(GRIDNUM)); }
void OBS2RIV7OUTP(int GRIDNUM) { finish(RIVERS, select<RVOBDATA>(GRIDNUM)); }
void OBS2GHB7OUTP(int GRIDNUM) { finish(GENERAL_HEADS, select<GBOBDATA>(GRIDNUM)); }
void OBS2CHD7OUTP(int GRIDNUM) { finish(SPECIFIED_HEADS, select<CHOBDATA>(GRIDNUM)); }
