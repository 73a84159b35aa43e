/*
 * Turns the records of the hydrograph file into a fixed list of points and writes one value for
 * each of them in every time step. The BAS routine reads and stores all records as text; it and
 * the routines for the other packages then pick out their own, check them and turn them into
 * aquifer points or stream reaches. HYDDATA carries points, labels and first values between the
 * calls. Labels and first values stand in the order in which points were taken, while output goes
 * through the aquifer points, then STR, then SFR, so in the first stress period the packages must
 * be called in that order.
 */
#include "observations/gwf2hyd7.hpp"

#include <algorithm>

#include "flow/flowdata.hpp"
#include "streams/gwf2sfr7.hpp"
#include "streams/gwf2str7.hpp"
#include "subsidence/gwf2ibs7.hpp"
#include "subsidence/gwf2sub7.hpp"
#include "utilities/file_types.hpp"
#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

constexpr int HYDROGRAPH_WIDTH = 80;
constexpr const char* PURPOSE = "HYDROGRAPHS";  // of the file
constexpr const char* IGNORED = " Hydrograph Record will be ignored.";

// --- Records ---

/// What a record asks for.
struct HydrographRequest {
  std::string ARR, INTYP;
  // A layer of the model, or the number of an interbed or of a system of them, depending on the
  // package and on ARR. Stream records don't use it.
  int KLAY;
  // Coordinates of a point in the aquifer; stream records carry the segment and the reach's number
  // here instead.
  float XL, YL;
  std::string HYDLBL;
};

/// Three digits with leading zeros.
std::string three_digits(int number) {
  // Adding 1000 keeps the zeros: 7 becomes 1007, and without its first digit 007. The stars are
  // three characters too, so labels keep their width for numbers out of range.
  return number < 0 || number > 999 ? "***" : std::to_string(1000 + number).substr(1);
}

/// Calls action(request, record) for each record of a package; returns how many there are.
template <class Action>
int for_each_request(const HYDDATA& hyd, std::string_view package, Action action) {
  // Reads the stored text afresh for each package, so a record stays available whichever package
  // comes first. It relies on the grid being the selected one.
  const int unit = current<GRIDDATA>().unit_of(HYD);
  int count = 0;
  for (const HydrographRecord& record : hyd.records) {
    InputLine line{record.text, 0, unit, record.number, record.cut};
    if (next_upper_word(line) != package) continue;
    // Counted before any check, so a record that the action turns down is included in the result.
    ++count;
    HydrographRequest request;
    request.ARR = next_upper_word(line);
    // One letter decides; a missing word gives an empty string, which the checks of the
    // interpolation type turn down.
    request.INTYP = next_upper_word(line).substr(0, 1);
    request.KLAY = next_integer(line);
    request.XL = next_real(line);
    request.YL = next_real(line);
    request.HYDLBL = next_word(line);
    action(request, record);
  }
  return count;
}

// Lists the reason and the record, and the run goes on. Callers return right after it, before they
// add anything to the lists of points.
void reject(const HydrographRecord& record, const std::string& reason) {
  list_line(reason);
  list_line(record.text);
  list_warning(IGNORED);
}

// --- Points in the aquifer ---

/// Where a coordinate lies along a side of the grid: in which cell, behind which centre, and how
/// much of the way to the next centre.
struct SidePlace {
  int cell = 0, centre = 0;
  double part = 0;
};

// Builds the centres and far ends of the cells, then searches both. With three widths of 100,
// coordinate 120 lies in cell 2 (ends 100, 200, 300) and behind centre 1 (centres 50, 150, 250),
// with part (120 - 50) / 100 = 0.7. A coordinate right on a border, such as 100, belongs to the
// cell before it.
SidePlace place_on_side(float coordinate, const std::vector<float>& widths) {
  std::vector<float> centres, ends;
  float end = 0;
  for (const float width : widths) {
    centres.push_back(end + width / 2);
    ends.push_back(end += width);
  }
  // Cell and centre 0 mark a place outside the grid, and place_point returns false for them.
  if (coordinate < 0 || coordinate > end) return {};
  const auto cell = std::lower_bound(ends.begin(), ends.end(), coordinate);
  const auto next = std::upper_bound(centres.begin(), centres.end(), coordinate);
  SidePlace place{int(cell - ends.begin()) + 1, int(next - centres.begin())};
  // In the outer halves of the first and last cells there is a centre on one side only, so part
  // stays 0.
  if (next != centres.begin() && next != centres.end())
    place.part = (double(coordinate) - double(next[-1])) / (double(*next) - double(next[-1]));
  return place;
}

/// Finds a point's cells and their weights; false when it lies outside the grid, or when the
/// centres of four cells don't surround it. XL counts from the west, YL from the south.
bool place_point(const GRIDDATA& grid, const HydrographRequest& request, AquiferPoint& point) {
  const SidePlace x = place_on_side(request.XL, {grid.DELR.begin(), grid.DELR.end()});
  // Rows are numbered from the north but YL counts from the south, so the widths are turned round
  // here and the row numbers are turned back below: with 3 rows, the first cell from the south is
  // row 3.
  std::vector<float> from_south(grid.DELC.begin(), grid.DELC.end());
  std::reverse(from_south.begin(), from_south.end());
  const SidePlace y = place_on_side(request.YL, from_south);
  if (request.INTYP == "C") {
    point.cells = 1;
    point.columns[0] = x.cell;
    point.rows[0] = grid.NROWS + 1 - y.cell;
    point.weights[0] = 1;
    return x.cell > 0 && y.cell > 0;
  }
  // The column to the west and the row to the south of the point. The four cells follow as
  // southwest, southeast, northeast, northwest, and the weights keep that order. With a = 0.7 and
  // b = 0.25 they are 0.225, 0.525, 0.175 and 0.075, which add up to 1.
  const int column = x.centre, row = grid.NROWS + 1 - y.centre;
  const double a = x.part, b = y.part;
  point.cells = 4;
  point.columns = {column, column + 1, column + 1, column};
  point.rows = {row, row, row - 1, row - 1};
  point.weights = {(1 - a) * (1 - b), a * (1 - b), a * b, (1 - a) * b};
  // The neighbours column + 1 and row - 1 exist only under these conditions. When this is false
  // the point already holds numbers outside the grid, and must not be used.
  return x.centre >= 1 && x.centre < grid.NCOLS && y.centre >= 1 && y.centre < grid.NROWS;
}

/// 1 where the point's cells hold water, -1 where an odd number of them has a specified head, and 0
/// where one of them is inactive, or shows no head.
int activity(const GRIDDATA& grid, const AquiferPoint& point) {
  const bool is_head = point.layers.empty();
  // The last plane alone decides, even where the value is a sum over several planes.
  const int layer = is_head ? point.last_plane : point.layers(point.last_plane);
  int sign = 1;
  for (std::size_t i = 0; i < std::size_t(point.cells); ++i) {
    const Cell cell{layer, point.rows[i], point.columns[i]};
    const int IBOUND = grid.IBOUND(cell.column, cell.row, cell.layer);
    // The signs are multiplied, so a single 0 settles the result whatever the other cells are.
    // Whether a cell has a level is asked only for heads and drawdowns, not for interbeds.
    sign *= is_head && !has_level(grid, cell) ? 0 : int(IBOUND > 0) - int(IBOUND < 0);
  }
  return sign;
}

// A template because the start heads are float and the other arrays double; the sum is double for
// both.
template <class T>
double value_in_plane(const AquiferPoint& point, View3<T> values, int plane) {
  double sum = 0;
  for (std::size_t i = 0; i < std::size_t(point.cells); ++i)
    sum += point.weights[i] * double(values(point.columns[i], point.rows[i], plane));
  return sum;
}

// Used for the first values as well as in every time step, so both follow the same rules for dry
// points.
float value_of(const GRIDDATA& grid, const HYDDATA& hyd, const AquiferPoint& point) {
  const int last = point.last_plane;
  if (!point.never_dry) {
    const int active = activity(grid, point);
    if (active == 0 || (active < 0 && point.needs_active_cell)) return hyd.HYDDRYVAL;
  }
  double value = 0;
  // Runs over one plane or a sum of planes; when last_plane is below first_plane, as for a layer
  // with no interbeds down to it, the value is 0. For a drawdown the head is taken from the start
  // head: 50 at the start and 47.5 now give 2.5.
  for (int plane = point.first_plane; plane <= last; ++plane)
    value += value_in_plane(point, point.values, plane);
  return float(point.is_drawdown
                   ? value_in_plane(point, View3<const float>(grid.STRT), last) - value
                   : value);
}

// Must hold before value_of reads the arrays. Only points that are never dry may end at plane 0,
// since the others look up the layer of their last plane.
bool has_planes(const AquiferPoint& point) {
  return point.first_plane >= 1 && point.last_plane <= point.values.extent(3) &&
         (point.last_plane >= 1 || point.never_dry);
}

/// Takes the records of a package. `find_values(request, point)` fills in which planes a record
/// asks for, and returns false when it knows no such quantity.
template <class FindValues>
void take_aquifer_points(const GRIDDATA& grid, HYDDATA& hyd, const std::string& package,
                         FindValues find_values) {
  const std::size_t before = hyd.aquifer.size();
  const auto take = [&](const HydrographRequest& request, const HydrographRecord& record) {
    // 2 + 1 + 3 + 14 characters make the 20 that each point has in PTLABELS.
    const std::string label = text(request.ARR, 2) + text(request.INTYP, 1) +
                              three_digits(request.KLAY) + text(request.HYDLBL, 14);
    // Listed before the checks, so that records that are turned down appear in the table as well.
    list_line(" ", text(request.ARR, 4), " ", text(request.INTYP, 1), integer(request.KLAY, 7),
              exponent(double(request.XL), 14, 5), exponent(double(request.YL), 14, 5), "  ",
              label);
    AquiferPoint point;
    if (!find_values(request, point))
      return reject(record, " Invalid array type was found on the following record:");
    if (request.INTYP != "C" && request.INTYP != "I")
      return reject(record, " Invalid interpolation type was found on the following " +
                                std::string(package == "BAS" ? "" : "hydrograph ") + "record:");
    if (!has_planes(point) || !place_point(grid, request, point))
      return reject(record, " Coordinates of the following record are outside of the model grid:");
    // Point, label and first value are added together; their places must keep matching, as the
    // output has no other link between them.
    hyd.aquifer.push_back(point);
    hyd.PTLABELS += label;
    hyd.initial.push_back(value_of(grid, hyd, point));
  };
  // Appears only when no record names the package, not when all of its records were turned down.
  if (for_each_request(hyd, package, take) == 0)
    list_line(" NO HYDROGRAPHS FOR ", package, " PACKAGE");
  const std::size_t taken = hyd.aquifer.size() - before;
  if (taken == 0) return;
  if (package != "BAS")
    list_line(" A total of ", integer(int(taken), 3),
              " points have been added for the hydrographs of ", package, " arrays.");
  binary_output(hyd.HYDSAVUNIT, PURPOSE);
}

// --- Reaches of streams ---

/// Finds the reaches in a package's list, which may have changed.
template <class Reach>
void find_reaches(const std::vector<Reach>& reaches, std::vector<ReachPoint>& points) {
  // Places in the list hold only until the package changes it, so this has to run again in each
  // stress period. A reach that is gone gets -1 and may be found again later.
  for (ReachPoint& point : points) {
    const auto found = std::find_if(reaches.begin(), reaches.end(), [&point](const Reach& reach) {
      return reach.segment == point.segment && reach.number == point.number;
    });
    point.reach = found == reaches.end() ? -1 : int(found - reaches.begin());
  }
}

// These two give both kinds of reach the same names for stage, inflow, outflow and leakage, so
// that one value_of serves both packages. The second is preferred for StrReach because it is no
// template.
ReachFlows flows_of(const Reach& reach) { return reach.now.at_end(); }
const StrReach& flows_of(const StrReach& reach) { return reach; }

template <class Reach>
float value_of(const GRIDDATA& grid, const HYDDATA& hyd, const std::vector<Reach>& reaches,
               const ReachPoint& point) {
  if (point.reach < 0) return hyd.HYDDRYVAL;
  const Reach& reach = reaches[std::size_t(point.reach)];
  // The reference keeps the temporary that the SFR form returns alive to the end of the function.
  const auto& flows = flows_of(reach);
  if (point.ARR == "ST") return float(flows.stage);
  if (point.ARR == "SO") return float(flows.outflow);
  if (point.ARR == "SI") return float(flows.inflow);
  // Only SA is left here, since other names were turned down when the record was taken. An
  // inactive cell makes the leakage dry, but not the stage or the flows along the stream.
  return grid.IBOUND.flat()(reach.cell) == 0 ? hyd.HYDDRYVAL : float(flows.leakage);
}

/// Takes the records of a stream package in the first stress period.
template <class Reach>
void take_reach_points(const GRIDDATA& grid, HYDDATA& hyd, const std::string& package,
                       const std::vector<Reach>& reaches, std::vector<ReachPoint>& points) {
  // Points are taken in the first stress period only, so without reaches then, the package gets
  // none for the whole run.
  if (reaches.empty()) {
    list_line(" No Active Streams in this Model");
    list_line(" Stream hydrograph records will be ignored.");
    return;
  }
  for_each_request(
      hyd, package, [&](const HydrographRequest& request, const HydrographRecord& record) {
        const std::string& ARR = request.ARR;
        if (ARR != "ST" && ARR != "SO" && ARR != "SI" && ARR != "SA")
          return reject(record, package == "STR"
                                    ? " Invalid streamflow array was found on the following record:"
                                    : " Invalid SFR array was found on the following record:");
        // Segment and number were read as reals. The list of one lets find_reaches do the search.
        std::vector<ReachPoint> point{{ARR, truncated(request.XL), truncated(request.YL)}};
        find_reaches(reaches, point);
        if (point[0].reach < 0) {
          list_line("  Hydrograph specified for non-existent stream reach");
          return list_warning(IGNORED);
        }
        if (request.INTYP != "C")
          return reject(record, " Invalid interpolation type was found on the following record:");
        points.push_back(point[0]);
        // 2 + 3 + 3 + 12 characters, again 20.
        hyd.PTLABELS += ARR + three_digits(point[0].segment) + three_digits(point[0].number) +
                        text(request.HYDLBL, 12);
        hyd.initial.push_back(value_of(grid, hyd, reaches, point[0]));
      });
  list_line(" A total of ", integer(int(points.size()), 3), " hydrographs have been added for ",
            package, " arrays.");
  if (!points.empty()) binary_output(hyd.HYDSAVUNIT, PURPOSE);
}

template <class Reach>
void update_reaches(int KPERIOD, const std::string& package, const std::vector<Reach>& reaches,
                    HYDDATA& hyd, std::vector<ReachPoint>& points) {
  // The file's heading fixes the number of points in the first time step, so later periods only
  // look up the known reaches again and never add any.
  if (KPERIOD == 1)
    take_reach_points(current<GRIDDATA>(), hyd, package, reaches, points);
  else
    find_reaches(reaches, points);
}

}  // namespace

void GWF2HYD7BAS7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  HYDDATA& hyd = create<HYDDATA>(GRIDNUM);
  const int unit = grid.unit_of(HYD);
  list_line(" ");
  list_line(" HYD -- HYDROGRAPH DATA FOR BAS PACKAGE, VERSION 7, 07/14/2006");
  list_line("         INPUT READ FROM UNIT", integer(unit, 3));
  // The words are taken from left to right, so the first number must be read even though it isn't
  // used, to get to the unit and the dry value.
  InputLine line = read_record(unit, HYDROGRAPH_WIDTH);
  next_integer(line);  // the number of points follows from the records
  hyd.HYDSAVUNIT = next_integer(line);
  hyd.HYDDRYVAL = next_real(line);
  list_line(" HYDROGRAPH VALUES WILL BE SAVED ON UNIT:", integer(hyd.HYDSAVUNIT, 4));
  list_line(" HYDROGRAPH VALUES AT DRY CELLS WILL BE:", general(double(hyd.HYDDRYVAL), 14, 5));
  OddLines odd;
  // The records are kept as text because the other packages take theirs in later calls. Blank ones
  // are passed over.
  while (const auto record = read_record_if_any(unit, HYDROGRAPH_WIDTH)) {
    if (!more_words(*record)) continue;
    hyd.records.push_back({std::string(record->text), record->number, record->cut});
    odd.note_comma(*record);
  }
  odd.warn();
  if (!hyd.records.empty()) {
    list_line(" ");
    list_line(" ARR INTYP  KLAY     XL            YL         HYDLBL");
    list_line(" ", dashes(64));
  }
  take_aquifer_points(grid, hyd, "BAS",
                      [&grid](const HydrographRequest& request, AquiferPoint& point) {
                        // Set once and read through again in every time step, so the array has to
                        // stay where it is.
                        point.values = grid.HNEW;
                        point.first_plane = point.last_plane = request.KLAY;
                        point.is_drawdown = request.ARR == "DD";
                        return request.ARR == "HD" || request.ARR == "DD";
                      });
}

void GWF2HYD7IBS7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const IBSDATA& ibs = select<IBSDATA>(GRIDNUM);
  take_aquifer_points(
      grid, select<HYDDATA>(GRIDNUM), "IBS",
      [&](const HydrographRequest& request, AquiferPoint& point) {
        // Two letters decide, so longer names that begin with them are accepted too.
        const std::string ARR = request.ARR.substr(0, 2);
        point.values = ARR == "HC" ? ibs.PRECONH : ibs.IBCOMPACT;
        point.layers = ibs.IBLAYLIST;
        point.first_plane = point.last_plane = request.KLAY;
        if (ARR == "SB") {
          // The subsidence of a layer of the model is the compaction of all interbeds down to it.
          point.never_dry = true;
          // Plane 0 makes has_planes turn the record down when there is no such layer.
          point.first_plane = Range(grid.NLAYS).holds(request.KLAY) ? 1 : 0;
          const auto& layers = ibs.IBLAYLIST;
          // Needs the layers of the interbeds in ascending order. With layers 1, 3, 3, 5 and KLAY
          // 3 it gives 3, so planes 1 to 3 are added up; with KLAY 2 only plane 1 is.
          point.last_plane =
              int(std::upper_bound(layers.begin(), layers.end(), request.KLAY) - layers.begin());
        }
        return ARR == "HC" || ARR == "CP" || ARR == "SB";
      });
}

void GWF2HYD7SUB7AR(int GRIDNUM) {
  const SUBDATA& sub = select<SUBDATA>(GRIDNUM);
  take_aquifer_points(select<GRIDDATA>(GRIDNUM), select<HYDDATA>(GRIDNUM), "SUB",
                      [&sub](const HydrographRequest& request, AquiferPoint& point) {
                        // The first letters C and S stand for one system and for all down to it.
                        const struct {
                          const char* ARR;
                          const Array3<double>& values;
                          bool sum;
                        } quantities[] = {
                            {"HC", sub.NDPRECONH, false},  {"CP", sub.NDCOMPACT, false},
                            {"CE", sub.NDCOMPELAS, false}, {"CV", sub.NDCOMPINEL, false},
                            {"SB", sub.NDCOMPACT, true},   {"SE", sub.NDCOMPELAS, true},
                            {"SV", sub.NDCOMPINEL, true}};
                        for (const auto& quantity : quantities) {
                          if (request.ARR.substr(0, 2) != quantity.ARR) continue;
                          point.values = quantity.values;
                          point.layers = sub.NDLAYER;
                          // KLAY counts systems here, not layers of the model: with KLAY 3, SB
                          // adds up planes 1 to 3 of the compaction, and CP takes plane 3 alone.
                          point.first_plane = quantity.sum ? 1 : request.KLAY;
                          point.last_plane = request.KLAY;
                          point.needs_active_cell = true;
                          return true;
                        }
                        return false;
                      });
}

void GWF2HYD7STR7RP(int KPERIOD, int GRIDNUM) {
  // Selected for its effect: update_reaches and for_each_request ask for the current grid.
  select<GRIDDATA>(GRIDNUM);
  HYDDATA& hyd = select<HYDDATA>(GRIDNUM);
  update_reaches(KPERIOD, "STR", select<STRDATA>(GRIDNUM).reaches, hyd, hyd.str);
}
void GWF2HYD7SFR7RP(int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  HYDDATA& hyd = select<HYDDATA>(GRIDNUM);
  update_reaches(KPERIOD, "SFR", select<SFRDATA>(GRIDNUM).reaches, hyd, hyd.sfr);
}

void GWF2HYD7BAS7OUTP(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const HYDDATA& hyd = select<HYDDATA>(GRIDNUM);
  // The first values cover aquifer and stream points alike, so their number is that of all points.
  // With none, the output unit isn't touched.
  const auto points = int(hyd.initial.size());
  if (points == 0) return;
  File& file = binary_output(hyd.HYDSAVUNIT);
  // A time and one value per point, all as float: 3 points make 16 bytes.
  const auto write = [&file](double time, const std::vector<float>& values) {
    const auto rounded = float(time);
    file.write(&rounded, sizeof rounded);
    file.write(values.data(), values.size() * sizeof(float));
  };
  // The heading comes once, before any values: number of points and time unit, the labels behind
  // TIME, then the first values at time 0.
  if (KSTEP == 1 && KPERIOD == 1) {
    list_line(" A TOTAL OF ", integer(points, 3), " HYDROGRAPH POINTS HAVE BEEN PREPARED.");
    write_binary(hyd.HYDSAVUNIT, points, grid.ITIMEUNIT);
    file.write("TIME" + hyd.PTLABELS);
    write(0, hyd.initial);
  }
  std::vector<float> values;
  // This order must match that of the labels. Reaches that are gone still give a value, the dry
  // one, so each record has the same length.
  for (const AquiferPoint& point : hyd.aquifer) values.push_back(value_of(grid, hyd, point));
  for (const ReachPoint& point : hyd.str)
    values.push_back(value_of(grid, hyd, select<STRDATA>(GRIDNUM).reaches, point));
  for (const ReachPoint& point : hyd.sfr)
    values.push_back(value_of(grid, hyd, select<SFRDATA>(GRIDNUM).reaches, point));
  write(select<BASDATA>(GRIDNUM).TOTTIME, values);
}
