/*
 * Reads the lakes and prepares them for the time steps. The first routine takes the counts and the
 * settings of the stage search, and either sizes the arrays or switches the package off. The
 * second runs in each stress period: it keeps, removes or replaces the map of the lakes, reads
 * their rates, and ties them to aquifer and streams. A new map first gives the old cells back,
 * then takes its own, finds the faces between lakes and aquifer, and builds the basins from those.
 * All of it reads one file from front to back, so the order of the calls is also the order of the
 * records.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "lakes/gwf2lak7.hpp"
#include "lakes/lake_reports.hpp"
#include "streams/gwf2sfr7.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/format_text.hpp"
#include "utilities/free_list.hpp"
#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"
#include "utilities/package_records.hpp"
#include "utilities/warnings.hpp"

namespace {

/// Reads values that stand freely, or in the columns of this format.
template <class T>
void read_values(int unit, T* values, int count, std::string_view title, std::string_view format) {
  if (current<GRIDDATA>().IFREEFMT != 0 && count > 0)
    FreeList(unit, title).read(values, count);
  else
    FormatText<T>(format).read(unit, values, count);  // a record for no values is there, too
}

/// THETA, NSSITR and SSCNCR, as far as the record has them.
void read_solution(int unit, LAKDATA& lak) {
  constexpr std::string_view TITLE = "THETA, NSSITR AND SSCNCR", FORMAT = "(F10.2,F10.0,F10.2)";
  const bool only_transient = current<GRIDDATA>().ITRANSIENT > 0;
  const RecordPlace place = text_input(unit).next_place();
  float values[3] = {};
  read_values(unit, values, only_transient ? 1 : 3, TITLE, FORMAT);
  // The sign of THETA is a flag here: -0.7 means that all three values are on the record, so it is
  // read once more from its start, and THETA becomes 0.7.
  if (only_transient && values[0] < 0) {  // the others follow on the same record
    text_input(unit).go_to(place);
    read_values(unit, values, 3, TITLE, FORMAT);
  }
  // The new stage has at least half the weight: 0.3 becomes 0.5, and 1.5 becomes 1.
  lak.THETA = std::clamp(std::fabs(values[0]), 0.5F, 1.0F);
  lak.NSSITR = int(values[1]);
  lak.SSCNCR = values[2];
  // Without a count of iterations both defaults hold, even if a criterion was read: 0 and 0.01
  // give 100 and 0.0001. This also serves a transient record that has THETA alone.
  if (lak.NSSITR > 0) return;
  lak.NSSITR = 100;
  lak.SSCNCR = 0.0001F;
}

}  // namespace

void GWF2LAK7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  LAKDATA& lak = create<LAKDATA>(GRIDNUM);
  const int unit = grid.unit_of(LAK);
  list_line();
  list_line(" LAK7 -- LAKE PACKAGE, VERSION 7, 6/28/2006 INPUT READ FROM UNIT", integer(unit, 3));
  int counts[2] = {};
  read_values(unit, counts, 2, "NUMBER OF LAKES", "(2I10)");
  lak.NLAKES = std::max(counts[0], 0);
  lak.LKCBCUNIT = counts[1];
  // This record is read before the count is looked at, so it is expected even when there are no
  // lakes.
  read_solution(unit, lak);
  if (lak.NLAKES == 0) {
    list_line(" NUMBER OF LAKES=0,  SO LAKE PACKAGE IS BEING TURNED OFF");
    switch_off(grid, LAK);
    return;
  }
  list_settings(lak);
  look_for_flow_file(lak.LKCBCUNIT, "LAK");
  lak.lakes.resize(std::size_t(lak.NLAKES));
  lak.LKARR.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  lak.LKRUNUZF.allocate(lak.NLAKES);
}

namespace {

void read_initial_stages(int unit, bool steady, LAKDATA& lak) {
  list_line(
      "\n\n LAKE PACKAGE ACTIVE:  CALCULATED LAKE STAGE FOR EACH TIME STEP WILL BE STORED IN "
      "HNEW ARRAY.");
  list_line(steady ? "\n\n\n INITIAL LAKE STAGE:  LAKE    STAGE    SS MIN    SS MAX\n"
                   : "\n INITIAL LAKE STAGE:  LAKE    STAGE\n");
  for (int n = 1; n <= lak.NLAKES; ++n) {
    float values[3] = {};
    // A transient first period gives the stage alone, and the limits are 0 for now. build_basins
    // takes them from the stage table if the grid has more than one layer.
    const int count = steady ? 3 : 1;
    read_values(unit, values, count, "INITIAL LAKE STAGE", "(3F10.4)");
    Lake& lake = lak.lake(n);
    lake.LKSTGINI = values[0];
    lake.LKSSMIN = values[1];
    lake.LKSSMAX = values[2];
    std::string line = blanks(22) + std::string(integer(n, 3));
    for (int i = 0; i < count; ++i) line += fixed(double(values[i]), 10, 3);
    list_line(line);
  }
}

/// Cells that were a lake's may be wetted again.
void return_cells(GRIDDATA& grid, FLOWDATA& flow, LAKDATA& lak) {
  for (const LAKDATA::LakeCell& place : lak.cells) {
    const auto [k, r, c] = grid.cell_at(place.cell);
    // take_cells notes 0 for a layer that has no WETDRY array, so this test also keeps the write
    // away from an empty view.
    if (place.WETDRY != 0) flow.layer(k).WETDRY(c, r) = place.WETDRY;
    // IBOUND stays at the 0 that take_cells gave it, so the cell comes back as a dry one.
    grid.HNEW(c, r, k) = double(current<BASDATA>().HNOFLO);
  }
  lak.cells.clear();
}

/// The cells of the lakes are no part of the aquifer, and must not be wetted from beside.
void take_cells(GRIDDATA& grid, FLOWDATA& flow, LAKDATA& lak) {
  const int* const LKARR = lak.LKARR.data();
  RepeatedWarning active;
  for (int n = 1; n <= grid.NCELLS; ++n) {
    if (LKARR[n - 1] == 0) continue;
    const auto [k, r, c] = grid.cell_at(n);
    int& IBOUND = grid.IBOUND(c, r, k);
    // The warning shows the old IBOUND and so has to come before it is cleared. The lambda takes
    // r, c and k as copies under new names, since C++ before C++20 does not let it capture
    // structured bindings.
    if (IBOUND != 0)
      active.note([&, row = r, column = c, layer = k] {
        list_warning("       *** WARNING: IBOUND = ", integer(IBOUND, 2),
                     " & LKARR = ", integer(LKARR[n - 1], 2), " at CELL I=", integer(column, 3),
                     ", J=", integer(row, 3), ", K=", integer(layer, 3), " ***");
      });
    IBOUND = 0;
    const View2<float> WETDRY = flow.layer(k).WETDRY;
    // The threshold moves into the list and leaves 0 in the array, which stops the wetting.
    // return_cells puts it back once the lake is gone or the map changes.
    lak.cells.push_back({n, WETDRY.empty() ? 0 : std::exchange(WETDRY(c, r), 0.0F)});
  }
  active.finish("CELLS");
}

/// Reads which lake each cell belongs to.
void read_lake_cells(int unit, const GRIDDATA& grid, LAKDATA& lak) {
  for (int k = 1; k <= grid.NLAYS; ++k)
    UREADI2D(lak.LKARR.slice(k), "           LAKE ID ARRAY", k, unit);
  OddCells unknown("CELLS OF LAKES WITH A NUMBER ABOVE THEIR COUNT, WHICH HOLD NO LAKE");
  for (int n = 1; n <= grid.NCELLS; ++n) {
    int& lake = lak.LKARR.flat()(n);
    if (lake > lak.NLAKES) unknown.note(n);
    // With 3 lakes, a 5 is noted above and a -1 is not, but both become aquifer. Later code uses
    // these numbers as indices without a further check.
    if (lake < 1 || lake > lak.NLAKES) lake = 0;
  }
  unknown.warn();
}

/// A lake cell beneath the aquifer has no bed, and no column of water that reaches the surface.
void check_buried_cells(int unit, const GRIDDATA& grid, const LAKDATA& lak) {
  OddCells buried("CELLS OF LAKES BENEATH THE AQUIFER, OF WHICH ONLY THE BANKS COUNT");
  for (const LAKDATA::LakeCell& place : lak.cells) {
    const auto [k, r, c] = grid.cell_at(place.cell);
    // Any lake cell above will do, so of a pile of lake cells beneath the aquifer just the topmost
    // is noted.
    if (k == 1 || lak.LKARR(c, r, k - 1) != 0) continue;
    const int lake = lak.LKARR(c, r, k);
    buried.note(place.cell);
    // An empty basin would leave the lake without a stage to find, so the run ends here. The test
    // needs the basins, and has to follow build_basins.
    if (lak.lake(lake).basin.empty())
      bad_input(unit, "NO CELL OF LAKE ", integer(lake), " REACHES LAYER 1");
  }
  buried.warn();
}

/// The highest stage of a lake's table, but for its last third.
class TableTop {
 public:
  void include(float first_bottom, float second_bottom) {
    highest_ = std::max(highest_, first_bottom);
    // The two maxima may come from different columns: bottoms of 100 and 90 in one and 98 and 80
    // in another give 100 + 18 = 118.
    thickness_ = std::max(thickness_, first_bottom - second_bottom);
  }
  double elevation() const { return double(highest_) + double(thickness_); }

 private:
  float highest_ = std::numeric_limits<float>::lowest(), thickness_ = 0;
};

std::vector<ShelfGround> find_shelves(const GRIDDATA& grid, const LAKDATA& lak, const Lake& lake) {
  std::vector<ShelfGround> shelves;
  for (const int place : lake.faces) {
    const LakeFace& face = lak.faces[std::size_t(place)];
    // The deepest beds are no shelves: with beds at 90, 90 and 95 just the last is one. The basin
    // must therefore be built before this runs.
    if (face.type == lake_above && !face.fills_column && face.bottom > lake.basin.bottom())
      shelves.push_back({face.cell, {{face.bottom, area_of(grid, face)}, 0}});
  }
  return shelves;
}

void build_basins(const GRIDDATA& grid, bool steady, LAKDATA& lak) {
  std::vector<std::vector<Basin::Column>> columns(lak.lakes.size());
  std::vector<TableTop> tops(lak.lakes.size());
  for (Lake& lake : lak.lakes) lake.faces.clear();
  for (std::size_t i = 0; i < lak.faces.size(); ++i) {
    const LakeFace& face = lak.faces[i];
    const std::size_t lake = std::size_t(face.lake - 1);
    // A lake keeps the indices of all its faces, banks included, while its basin is made of the
    // beds alone. The indices hold until lak.faces is replaced, and are then gathered anew.
    lak.lakes[lake].faces.push_back(int(i));
    if (face.type != lake_above) continue;
    const auto [k, r, c] = grid.cell_at(face.cell);
    columns[lake].push_back({face.bottom, area_of(grid, face)});
    if (grid.NLAYS > 1) tops[lake].include(grid.bottom(1)(c, r), grid.bottom(2)(c, r));
  }
  for (std::size_t i = 0; i < lak.lakes.size(); ++i) {
    Lake& lake = lak.lakes[i];
    lake.basin = Basin(std::move(columns[i]));
    lake.shelves = find_shelves(grid, lak, lake);
    // The top of the table needs the bottom of a second layer. With a single layer there is no
    // table, and the limits stay as they were read.
    if (grid.NLAYS == 1) continue;
    const StageRange stages = list_stage_table(int(i) + 1, lake.basin, tops[i].elevation());
    // In a steady period the limits come from the input and must not be overwritten by the ends of
    // the table.
    if (steady) continue;
    lake.LKSSMIN = float(stages.first);
    lake.LKSSMAX = float(stages.last);
  }
}

void check_lake(int unit, const LAKDATA& lak, int lake, std::string_view where) {
  if (lake < 1 || lake > lak.NLAKES)
    bad_input(unit, where, " NAMES LAKE ", integer(lake), ", BUT THE LAKES ARE NUMBERED FROM 1 TO ",
              integer(lak.NLAKES));
}

/// Whether the file has a further record.
bool has_record(int unit) {
  File& file = text_input(unit);
  // The record is read just to see whether it is there; going back to this place leaves it for the
  // next reader.
  const RecordPlace place = file.next_place();
  std::string_view record;
  const bool found = file.next_record(record);
  file.go_to(place);
  return found;
}

/// Reads the lakes of a system and the sills between them. The number of lakes comes first; without
/// any the system is no system.
LakeSystem read_system(int unit, const LAKDATA& lak) {
  constexpr std::string_view TITLE = "A SYSTEM OF CONNECTED LAKES";
  // The count stands on the same record as the lakes. It is read alone first, to learn how many
  // values to expect, and then again together with them.
  const RecordPlace place = text_input(unit).next_place();
  int count = 0;
  read_values(unit, &count, 1, TITLE, "(16I5)");
  if (count < 1) return {};
  if (count > lak.NLAKES)
    bad_input(unit, "A SYSTEM HAS ", integer(count), " LAKES, BUT THERE ARE ONLY ",
              integer(lak.NLAKES));
  LakeSystem system;
  system.LKSYSLAKE.resize(std::size_t(count) + 1);
  text_input(unit).go_to(place);
  read_values(unit, system.LKSYSLAKE.data(), count + 1, TITLE, "(16I5)");
  // Drops the count, so that the centre lake comes first. A record of 3, 1, 2, 4 leaves lakes 1, 2
  // and 4, with two sills to follow: from 1 to 2 and from 1 to 4.
  system.LKSYSLAKE.erase(system.LKSYSLAKE.begin());
  // A 0 after the centre lake ends the list.
  for (std::size_t i = 0; i < system.LKSYSLAKE.size(); ++i)
    if (i == 0 || system.LKSYSLAKE[i] != 0) check_lake(unit, lak, system.LKSYSLAKE[i], TITLE);
  system.LKSILL.resize(std::size_t(count) - 1);
  // A system of one lake has no sills, but read_values still takes a record for them.
  read_values(unit, system.LKSILL.data(), count - 1, "SILL ELEVATIONS", "(100F10.2)");
  return system;
}

void read_systems(int unit, LAKDATA& lak) {
  int count = 0;
  read_values(unit, &count, 1, "NUMBER OF CONNECTED LAKE SYSTEMS", "(I5)");
  list_line("\n NUMBER OF CONNECTED LAKE SYSTEMS IN SIMULATION IS ", integer(count, 3));
  lak.systems.clear();
  if (count < 1) return;
  // The end of the file or a system without lakes ends the loop early. The listing then closes
  // with the number of systems kept, which may be below the count that was read.
  for (int s = 1; s <= count && has_record(unit); ++s) {
    LakeSystem system = read_system(unit, lak);
    if (system.LKSYSLAKE.empty()) break;
    list_system(s, system);
    lak.systems.push_back(std::move(system));
  }
  list_line("\n READ DATA FOR", integer(int(lak.systems.size()), 5), " LAKE SYSTEMS\n");
}

/// Reads a new map of the lakes.
void read_configuration(int unit, GRIDDATA& grid, FLOWDATA& flow, bool steady, LAKDATA& lak) {
  // The old cells must go back first. A cell that stays in a lake would otherwise be noted with
  // the 0 that stands in WETDRY now, and its true threshold would be lost.
  return_cells(grid, flow, lak);
  read_lake_cells(unit, grid, lak);
  list_line();
  take_cells(grid, flow, lak);
  // The leakance is needed just to find the faces, so the array goes when this function ends.
  Array3<float> LKLEAKARR(grid.NCOLS, grid.NROWS, grid.NLAYS);
  list_line();
  for (int k = 1; k <= grid.NLAYS; ++k)
    UREADR2D(LKLEAKARR.slice(k), "  LAKEBED LEAKANCE ARRAY", k, unit);
  lak.faces = find_faces(grid, lak.LKARR, LKLEAKARR);
  list_faces(grid, lak.faces);
  build_basins(grid, steady, lak);
  check_buried_cells(unit, grid, lak);
  read_systems(unit, lak);
}

// Empty faces are the sign by which GWF2LAK7FORM and GWF2LAK7BUDG pass over the lakes. The stages
// stay, and so do the systems, which are not looked at while there are no faces.
void remove_lakes(GRIDDATA& grid, FLOWDATA& flow, LAKDATA& lak) {
  return_cells(grid, flow, lak);
  std::fill(lak.LKARR.begin(), lak.LKARR.end(), 0);
  lak.faces.clear();
  for (Lake& lake : lak.lakes) {
    lake.faces.clear();
    lake.shelves.clear();
    lake.basin = {};
  }
}

/// Steady periods after the first one give limits of the stages, too.
void read_rates(int unit, bool with_limits, LAKDATA& lak) {
  list_rates_heading(with_limits);
  for (int n = 1; n <= lak.NLAKES; ++n) {
    float values[6] = {};
    read_values(unit, values, with_limits ? 6 : 4, "RATES OF A LAKE", "(6F10.4)");
    Lake& lake = lak.lake(n);
    lake.PRECIP = values[0];
    lake.EVAP = values[1];
    lake.RUNOFF = values[2];
    lake.WITHDRAW = values[3];
    // Without limits on the record, those from the initial stages, the stage table or an earlier
    // steady period remain.
    if (with_limits) {
      lake.LKSSMIN = values[4];
      lake.LKSSMAX = values[5];
    }
    list_rates(n, lake, with_limits);
  }
  list_line();
}

/// Finds the segments that end in each lake, and those that it feeds.
void connect_streams(const SFRDATA& sfr, LAKDATA& lak) {
  // This runs in each stress period, so the lists start empty, or segments would be entered twice.
  for (Lake& lake : lak.lakes) {
    lake.LKINSEG.clear();
    lake.LKOUTSEG.clear();
  }
  // The lake numbers come from the stream input, so a wrong one is reported with the unit of that
  // file.
  const int unit = current<GRIDDATA>().unit_of(SFR);
  lak.MXLKINSG = lak.MXLKOUTSG = 0;
  const auto connect = [&](int segment, int lake, std::vector<int> Lake::*segments, int& most) {
    // A negative number names a lake: -3 is lake 3. Zero and positive numbers do not concern the
    // lakes. The pointer to member lets the same steps fill either list.
    if (lake >= 0) return;
    check_lake(unit, lak, -lake, "STREAM SEGMENT " + std::to_string(segment));
    std::vector<int>& list = lak.lake(-lake).*segments;
    list.push_back(segment);
    most = std::max(most, int(list.size()));
  };
  for (int n = 1; n <= sfr.NSS; ++n) {
    const SegmentInput& segment = sfr.segment(n).input;
    connect(n, segment.SEGOUT, &Lake::LKINSEG, lak.MXLKINSG);
    connect(n, segment.SEGSRC, &Lake::LKOUTSEG, lak.MXLKOUTSG);
  }
}

/// No lake can give water to a stream that begins below its bottom.
void check_outlets(const SFRDATA& sfr, const LAKDATA& lak) {
  for (int n = 1; n <= lak.NLAKES; ++n) {
    const Lake& lake = lak.lake(n);
    if (lake.basin.empty()) continue;
    for (const int segment : lake.LKOUTSEG) {
      const double bottom = lake.basin.bottom(), outlet = sfr.segment(segment).outlet;
      // An outlet level with the bottom is allowed: a bottom of 50 passes with an outlet at 50 and
      // stops the run with one at 48.
      if (bottom <= outlet) continue;
      stop_run("BOTTOM ELEVATION OF LAKE ", integer(n, 5), " IS ", fixed(bottom, 10, 2),
               " AND IS ABOVE OUTLET ELEVATION OF ", fixed(outlet, 10, 2), " FOR STREAM SEGMENT ",
               integer(segment, 5),
               "\n THIS WILL CAUSE PROBLEMS IN COMPUTING LAKE STAGE USING THE ",
               "NEWTON METHOD. \n ELEVATION OF STREAM OUTLET MUST BE GREATER THAN OR EQUAL TO THE ",
               "LOWEST ELEVATION OF THE LAKE.\n*****PROGRAM STOPPING\n");
    }
  }
}

}  // namespace

void GWF2LAK7RP(int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  if (flow_data() == nullptr) stop_run("LAK Package requires BCF, LPF, or HUF");
  FLOWDATA& flow = *flow_data();
  const int unit = grid.unit_of(LAK);
  const bool steady = grid.SSFLAG(KPERIOD) != 0, first = KPERIOD == 1;
  if (first) read_initial_stages(unit, steady, lak);
  list_line(
      "\n\n\n If any subsequent steady-state stress periods, min. and max. stages for each "
      "lake will be read in Record 9a.\n\n");
  // The first flag is for the map: negative keeps it, 0 removes the lakes, positive reads a new
  // one. The second keeps the rates if negative, and the third goes to LKNOPRT.
  const std::vector<int> flags = read_period_integers(unit, 3);
  lak.LKNOPRT = flags[2];
  if (flags[0] < 0) {
    list_line("\n REUSING LAKE CONFIGURATION DATA FROM LAST STRESS PERIOD\n");
  } else if (flags[0] == 0) {
    remove_lakes(grid, flow, lak);
  } else {
    read_configuration(unit, grid, flow, steady, lak);
  }
  // After the lakes are removed the second flag has no effect, and no rates are read.
  if (flags[0] != 0 && flags[1] >= 0) read_rates(unit, steady && !first, lak);
  if (flags[0] != 0 && flags[1] < 0)
    list_line("0REUSING RECH,ET,WITHDRAWAL RATES FROM LAST STRESS PERIOD\n");
  // The volume at the start needs the basins, so it has to wait until the first map is read.
  if (first)
    for (Lake& lake : lak.lakes)
      lake.LKVOL = lake.LKVOLINI = lake.basin.volume(double(lake.LKSTGINI));
  // Conductances are found in each period, also for a map that is kept.
  find_conductances(grid, flow, lak.faces);
  if (!grid.active(SFR)) return;
  const SFRDATA& sfr = select<SFRDATA>(GRIDNUM);
  // The segments must hold their input for this period by now. The listing and the check after
  // this use the lists that it fills.
  connect_streams(sfr, lak);
  list_connections(sfr, lak);
  check_outlets(sfr, lak);
}
