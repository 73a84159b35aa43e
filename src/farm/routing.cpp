#include "farm/routing.hpp"

#include <algorithm>
#include <iterator>
#include <limits>
#include <tuple>
#include <utility>

#include "farm/cells.hpp"
#include "farm/farm_files.hpp"
#include "farm/river_water.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

/// Reaches in the order of their places.
struct PlacedReach {
  int row, column, reach;

  bool operator<(const PlacedReach& other) const {
    return std::tie(row, column, reach) < std::tie(other.row, other.column, other.reach);
  }
};

/// Finds reaches by the farm or the cell that they lie in. Each list is in the order of the
/// reaches.
class ReachFinder {
 public:
  ReachFinder(const SFRDATA& sfr, const ZORDATA& zor)
      : sfr_(sfr), by_farm_(std::size_t(zor.settings.NFARM) + 1) {
    for (int r = 1; r <= sfr.NSTRM; ++r) {
      const Cell cell = current<GRIDDATA>().cell_at(sfr.reach(r).cell);
      const int farm = zor.FARMID(cell.column, cell.row);
      if (farm > 0) by_farm_[std::size_t(farm)].push_back(r);
      by_place_.push_back({cell.row, cell.column, r});
    }
    std::sort(by_place_.begin(), by_place_.end());
  }

  const std::vector<PlacedReach>& by_place() const { return by_place_; }
  const std::vector<int>& in_farm(int farm) const { return by_farm_[std::size_t(farm)]; }

  /// The reaches that a point names by cell, segment and place in the segment, as far as given.
  std::vector<int> at(const StreamPoint& point) const {
    std::vector<int> found;
    if (point.row > 0 && point.column > 0) {
      const PlacedReach first{point.row, point.column, 0};
      for (auto next = std::lower_bound(by_place_.begin(), by_place_.end(), first);
           next != by_place_.end() && next->row == point.row && next->column == point.column;
           ++next)
        if (names(point, sfr_.reach(next->reach))) found.push_back(next->reach);
    } else if (point.row == 0 && point.column == 0 && point.segment > 0 &&
               point.segment <= sfr_.NSS && point.reach > 0) {
      const Segment& segment = sfr_.segment(point.segment);
      if (point.reach <= segment.reaches) found.push_back(segment.first_reach + point.reach - 1);
    }
    return found;
  }

 private:
  /// Whether the point names this reach of its cell.
  static bool names(const StreamPoint& point, const Reach& reach) {
    if (point.segment == 0) return point.reach == 0;
    return point.segment == reach.segment && (point.reach == 0 || point.reach == reach.number);
  }

  const SFRDATA& sfr_;
  std::vector<std::vector<int>> by_farm_;
  std::vector<PlacedReach> by_place_;
};

double length_of(const SFRDATA& sfr, const std::vector<int>& reaches) {
  double length = 0;
  for (const int r : reaches) length += sfr.reach(r).length;
  return length;
}

/// A point that names no reach is most often a slip, and the farm would go without.
std::vector<int> reaches_at(const ReachFinder& finder, const StreamPoint& point, int farm,
                            const char* purpose) {
  std::vector<int> reaches = finder.at(point);
  if (reaches.empty()) {
    list_line();
    list_warning(" WARNING: NO STREAM REACH LIES WHERE FARM", integer(farm, 6), purpose, ": ROW",
                 integer(point.row, 6), ", COLUMN", integer(point.column, 6), ", SEGMENT",
                 integer(point.segment, 6), ", REACH", integer(point.reach, 6));
  }
  return reaches;
}

/// The first of a run of a farm's reaches, from reach 3 on.
int head_gate_of(const std::vector<int>& canals) {
  int before = -2;
  for (const int r : canals) {
    if (r >= 3 && r - before > 2) return r;
    before = r;
  }
  return 0;
}

void find_deliveries(const ReachFinder& finder, const SFRDATA& sfr, const FarmSettings& settings,
                     int number, Farm& farm) {
  farm.canals.clear();
  farm.CANALLEN = 0;
  if (farm.delivery_point.is_given()) {
    farm.canals = reaches_at(finder, farm.delivery_point, number, " TAKES WATER");
  } else if (settings.IRDFL != 0) {
    for (const int r : finder.in_farm(number))
      if (settings.IRDFL == -1 || sfr.segment(sfr.reach(r).segment).input.SEGSRC > 0)
        farm.canals.push_back(r);
    farm.CANALLEN = length_of(sfr, farm.canals);
  }
  farm.head_gate = head_gate_of(farm.canals);
  if (farm.head_gate != 0 || farm.canals.empty()) return;
  list_line();
  list_warning(
      " WARNING: FARM", integer(number, 6),
      " GETS NO STREAM WATER: ITS CANAL BEGINS AT REACH 1 OR 2 OF ALL, AND THESE ARE NO HEAD "
      "GATES");
}

// --- Return flow ---

/// Finds the reach nearest to a cell among those that may take runoff: where only rivers do,
/// segment 1 is left out. Of several at one distance it is the first.
class NearestReach {
 public:
  NearestReach(const ReachFinder& finder, const SFRDATA& sfr, int IRRFL) {
    const GRIDDATA& grid = current<GRIDDATA>();
    x_ = middles_of(grid.DELR);
    y_ = middles_of(grid.DELC);
    for (const PlacedReach& place : finder.by_place()) {
      const int segment = sfr.reach(place.reach).segment;
      if (IRRFL == -1 || (segment != 1 && sfr.segment(segment).input.SEGSRC == 0))
        reaches_.push_back(place);
    }
  }

  /// 0 when no reach may take runoff. Rows are searched up and down as far as they can be nearer.
  int to(const FarmCell& cell) const {
    Found nearest{std::numeric_limits<double>::infinity(), 0};
    const auto may_be_nearer = [&](int row) {
      return row >= 1 && row < int(y_.size()) && squared(y_, row, cell.row) <= nearest.first;
    };
    for (int row = cell.row; may_be_nearer(row); --row) search_row(row, cell, nearest);
    for (int row = cell.row + 1; may_be_nearer(row); ++row) search_row(row, cell, nearest);
    return nearest.second;
  }

 private:
  using Found = std::pair<double, int>;  ///< squared distance, reach

  static double squared(const std::vector<double>& middles, int a, int b) {
    const double distance = middles[std::size_t(a)] - middles[std::size_t(b)];
    return distance * distance;
  }

  /// Only the next reaches on both sides count.
  void search_row(int row, const FarmCell& cell, Found& nearest) const {
    const auto first_from = [&](int column) {
      return std::lower_bound(reaches_.begin(), reaches_.end(), PlacedReach{row, column, 0});
    };
    const auto compare = [&](const PlacedReach& reach) {
      const double distance = squared(x_, reach.column, cell.column) + squared(y_, row, cell.row);
      nearest = std::min(nearest, Found{distance, reach.reach});
    };
    const auto right = first_from(cell.column);
    if (right != reaches_.end() && right->row == row) compare(*right);
    if (right != reaches_.begin() && std::prev(right)->row == row)
      compare(*first_from(std::prev(right)->column));
  }

  std::vector<double> x_, y_;  ///< of the middles of columns and rows
  std::vector<PlacedReach> reaches_;
};

/// Of several lowest cells the last one.
const FarmCell* lowest_cell(const ZORDATA& zor, const Farm& farm) {
  const FarmCell* lowest = nullptr;
  const auto height = [&](const FarmCell& cell) { return zor.GSURF(cell.column, cell.row); };
  for (const FarmCell& cell : zor.cells_of(farm))
    if (lowest == nullptr || height(cell) <= height(*lowest)) lowest = &cell;
  return lowest;
}

void find_drains(const ReachFinder& finder, const NearestReach& nearest, const SFRDATA& sfr,
                 const ZORDATA& zor, int number, Farm& farm) {
  std::vector<int> reaches;
  farm.DRAINLEN = 0;
  if (farm.return_point.is_given()) {
    reaches = reaches_at(finder, farm.return_point, number, " RETURNS WATER");
  } else {
    for (const int r : finder.in_farm(number))
      if (zor.settings.IRRFL == -1 || sfr.segment(sfr.reach(r).segment).input.SEGSRC == 0)
        reaches.push_back(r);
    farm.DRAINLEN = length_of(sfr, reaches);
    const FarmCell* const lowest = reaches.empty() ? lowest_cell(zor, farm) : nullptr;
    if (lowest != nullptr)
      if (const int reach = nearest.to(*lowest); reach != 0) reaches.push_back(reach);
  }
  const double length = length_of(sfr, reaches);
  farm.drains.clear();
  for (const int r : reaches)
    farm.drains.push_back(
        {r, length > 0 ? sfr.reach(r).length / length : 1.0 / double(reaches.size())});
}

/// Where the report of this period goes; nothing when there is none.
std::optional<int> report_unit(int KPERIOD, ZORDATA& zor) {
  const int IROUTPR = zor.settings.IROUTPR;
  const bool first_period_only = IROUTPR == 2 || IROUTPR == -2;
  if (IROUTPR == 0 || (first_period_only && KPERIOD > 1)) return std::nullopt;
  return IROUTPR < 0 ? listing() : farm_output(zor, "ROUT.OUT");
}

}  // namespace

void find_farm_reaches(int KPERIOD, const SFRDATA& sfr, ZORDATA& zor) {
  const ReachFinder finder(sfr, zor);
  const NearestReach nearest(finder, sfr, zor.settings.IRRFL);
  const std::optional<int> unit = report_unit(KPERIOD, zor);
  zor.head_gates.clear();
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    find_deliveries(finder, sfr, zor.settings, f, zor.farm(f));
    find_drains(finder, nearest, sfr, zor, f, zor.farm(f));
    if (zor.farm(f).head_gate > 0) zor.head_gates.push_back({zor.farm(f).head_gate, f});
    if (unit) report_farm_reaches(*unit, KPERIOD, f, sfr, zor);
  }
  std::sort(zor.head_gates.begin(), zor.head_gates.end());
  std::vector<int> served;
  for (const HeadGate& gate : zor.head_gates) served.push_back(sfr.reach(gate.reach).segment);
  zor.canals = find_canals(sfr, served);
  if (unit)
    for (int i = 0; i < 3; ++i) put_line(*unit);
}
