#include "farm/routing.hpp"

#include <algorithm>
#include <utility>

#include "utilities/listing.hpp"

namespace {

/// Finds reaches by the farm or the cell that they lie in. Each list is in the order of the
/// reaches.
class ReachFinder {
 public:
  ReachFinder(const SFRDATA& sfr, const ZORDATA& zor)
      : sfr_(sfr), by_farm_(std::size_t(zor.settings.NFARM) + 1), by_place_(sfr.reaches.size()) {
    for (int r = 1; r <= sfr.NSTRM; ++r) {
      const Cell cell = cell_of(r);
      const int farm = zor.FARMID(cell.column, cell.row);
      if (farm > 0) by_farm_[std::size_t(farm)].push_back(r);
      by_place_[std::size_t(r - 1)] = {{cell.row, cell.column}, r};
    }
    std::sort(by_place_.begin(), by_place_.end());
  }

  Cell cell_of(int reach) const { return current<GRIDDATA>().cell_at(sfr_.reach(reach).cell); }
  const std::vector<int>& in_farm(int farm) const { return by_farm_[std::size_t(farm)]; }

  /// The reaches that a point names by cell, segment and place in the segment, as far as given.
  std::vector<int> at(const StreamPoint& point) const {
    std::vector<int> found;
    if (point.row > 0 && point.column > 0) {
      const std::pair place{point.row, point.column};
      auto next = std::lower_bound(by_place_.begin(), by_place_.end(), std::pair{place, 0});
      for (; next != by_place_.end() && next->first == place; ++next) {
        const Reach& reach = sfr_.reach(next->second);
        if (point.segment == 0 ? point.reach == 0
                               : point.segment == reach.segment &&
                                     (point.reach == 0 || point.reach == reach.number))
          found.push_back(next->second);
      }
    } else if (point.row == 0 && point.column == 0 && point.segment > 0 &&
               point.segment <= sfr_.NSS && point.reach > 0) {
      const Segment& segment = sfr_.segment(point.segment);
      if (point.reach <= segment.reaches) found.push_back(segment.first_reach + point.reach - 1);
    }
    return found;
  }

 private:
  const SFRDATA& sfr_;
  std::vector<std::vector<int>> by_farm_;
  std::vector<std::pair<std::pair<int, int>, int>> by_place_;  ///< row and column, then the reach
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
    list_line(" WARNING: NO STREAM REACH LIES WHERE FARM", integer(farm, 6), purpose, ": ROW",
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
}

// --- Return flow ---

/// Distances between the middles of cells.
class CellDistance {
 public:
  explicit CellDistance(const GRIDDATA& grid) : x_(middles(grid.DELR)), y_(middles(grid.DELC)) {}

  double squared(const Cell& a, const Cell& b) const {
    const double dx = x_[std::size_t(a.column)] - x_[std::size_t(b.column)];
    const double dy = y_[std::size_t(a.row)] - y_[std::size_t(b.row)];
    return dx * dx + dy * dy;
  }

 private:
  static std::vector<double> middles(View1<const float> widths) {
    std::vector<double> middles{0};
    double edge = 0;
    for (const float width : widths) {
      middles.push_back(edge + 0.5 * double(width));
      edge += double(width);
    }
    return middles;
  }
  std::vector<double> x_, y_;
};

/// Of several lowest cells the last one.
const FarmCell* lowest_cell(const ZORDATA& zor, const Farm& farm) {
  const FarmCell* lowest = nullptr;
  const auto height = [&](const FarmCell& cell) { return zor.GSURF(cell.column, cell.row); };
  for (const FarmCell& cell : zor.cells_of(farm))
    if (lowest == nullptr || height(cell) <= height(*lowest)) lowest = &cell;
  return lowest;
}

/// The reach nearest to the farm's lowest cell; 0 for none. Rivers don't begin with a farm's
/// runoff: segment 1 takes none unless any stream may.
int nearest_reach(const ReachFinder& finder, const CellDistance& distance, const SFRDATA& sfr,
                  const ZORDATA& zor, const Farm& farm) {
  const FarmCell* const lowest = lowest_cell(zor, farm);
  if (lowest == nullptr) return 0;
  const Cell target{1, lowest->row, lowest->column};
  int nearest = 0;
  double least = 0;
  for (int r = 1; r <= sfr.NSTRM; ++r) {
    const int segment = sfr.reach(r).segment;
    if (zor.settings.IRRFL == 1 && (segment == 1 || sfr.segment(segment).input.SEGSRC != 0))
      continue;
    const double squared = distance.squared(target, finder.cell_of(r));
    if (nearest == 0 || squared < least) {
      nearest = r;
      least = squared;
    }
  }
  return nearest;
}

void find_drains(const ReachFinder& finder, const CellDistance& distance, const SFRDATA& sfr,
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
    if (reaches.empty())
      if (const int nearest = nearest_reach(finder, distance, sfr, zor, farm); nearest != 0)
        reaches.push_back(nearest);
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
  if (IROUTPR < 0) return listing();
  if (zor.routing_unit == 0) {
    constexpr int ROUTING_UNIT = 1009;
    zor.routing_unit = free_unit(ROUTING_UNIT);
    const std::string why =
        open_file(zor.routing_unit, "ROUT.OUT", {FileForm::text, FileStatus::replace});
    if (!why.empty()) stop_run("CANNOT WRITE FILE \"ROUT.OUT\": ", why);
  }
  return zor.routing_unit;
}

}  // namespace

void find_farm_reaches(int KPERIOD, const SFRDATA& sfr, ZORDATA& zor) {
  const ReachFinder finder(sfr, zor);
  const CellDistance distance(current<GRIDDATA>());
  const std::optional<int> unit = report_unit(KPERIOD, zor);
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    find_deliveries(finder, sfr, zor.settings, f, zor.farm(f));
    find_drains(finder, distance, sfr, zor, f, zor.farm(f));
    if (unit) report_farm_reaches(*unit, KPERIOD, f, sfr, zor);
  }
  if (unit)
    for (int i = 0; i < 3; ++i) put_line(*unit);
}
