/*
 * Chooses for one farm how much of each field to irrigate from wells, canal and water that is not
 * routed. The vector of fields carries the work: list_fields fills in need and gain per unit of
 * area, find_best_acreage solves a linear program over them and writes the irrigated areas back,
 * and keep_best_acreage turns those areas into requests and cuts down the cells' water. They have
 * to run in that order on the same vector, since each reads what the one before has stored. A
 * field's cell number counts from 1, so tables of cells are read at that number less 1.
 */
#include "farm/acreage.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "farm/cells.hpp"
#include "farm/linopt.hpp"
#include "farm/well_rates.hpp"
#include "utilities/listing.hpp"

namespace {

// This order fixes the blocks of variables in the linear program, and the answer is read back by
// the same order.
constexpr std::array<double Sources::*, 3> SOURCES = {&Sources::wells, &Sources::canal,
                                                      &Sources::not_routed};

/// Distances between the middles of cells.
class Distances {
 public:
  explicit Distances(const GRIDDATA& grid) : x_(middles_of(grid.DELR)), y_(middles_of(grid.DELC)) {}
  double between(int column, int row, const Cell& cell) const {
    return std::hypot(x_[std::size_t(column)] - x_[std::size_t(cell.column)],
                      y_[std::size_t(row)] - y_[std::size_t(cell.row)]);
  }

 private:
  std::vector<double> x_, y_;
};

/// What a farm well lifts its water from: the level of a well with several nodes, as soon as there
/// is one, or the head in the cell that it pumps.
double pumped_level(const GRIDDATA& grid, const MNWDATA* mnw, const FarmWell& well, int cell) {
  constexpr double NO_LEVEL = 1E30;
  if (well.cell.layer == 0) {
    const MultiNodeWell& source = mnw->well(well.multi_node_well);
    // A level of 1E30 or more counts as none, and the head in the cell stands in for it.
    if (source.first < source.last && source.level < NO_LEVEL) return source.level;
  }
  return grid.HNEW.flat()(cell);
}

/// The active wells of a farm, and what lifting their water takes.
struct WellField {
  std::vector<const FarmWell*> wells;
  double capacity = 0;
  double lift = 0, surface = 0;  ///< up to land surface, and its elevation: means by capacity

  WellField(const GRIDDATA& grid, const MNWDATA* mnw, const ZORDATA& zor, const Farm& farm) {
    for (const int w : farm.wells) {
      const FarmWell& well = zor.well(w);
      const int cell = pumped_cell(grid, mnw, well);
      // Wells without a cell or capacity must stay out, as the means are weighted by QMAX.
      // Capacities of 100 and 300 with lifts of 10 and 20 give a mean lift of 7000 / 400 = 17.5.
      if (cell == 0 || well.QMAX <= 0) continue;
      const double top = zor.GSURF(well.cell.column, well.cell.row);
      wells.push_back(&well);
      capacity += well.QMAX;
      lift += well.QMAX * (top - pumped_level(grid, mnw, well, cell));
      surface += well.QMAX * top;
    }
    // Without active wells the means stay 0 instead of becoming 0 / 0.
    if (capacity == 0) return;
    lift /= capacity;
    surface /= capacity;
  }

  double distance_to(const FarmCell& cell, const Distances& distances) const {
    double sum = 0;
    for (const FarmWell* const well : wells)
      sum += well->QMAX * distances.between(cell.column, cell.row, well->cell);
    return capacity == 0 ? 0 : sum / capacity;
  }
};

struct CanalPlace {
  double distance = 0, stage = 0;
};

CanalPlace nearest_canal(const GRIDDATA& grid, const SFRDATA* sfr, const Farm& farm,
                         const FarmCell& cell, const Distances& distances) {
  CanalPlace nearest;
  if (sfr == nullptr) return nearest;
  for (const int r : farm.canals) {
    const Reach& reach = sfr->reach(r);
    const double distance = distances.between(cell.column, cell.row, grid.cell_at(reach.cell));
    // The first reach is taken whatever its distance, because the initial distance of 0 could
    // never be undercut.
    if (r == farm.canals.front() || distance < nearest.distance)
      nearest = {distance, reach.mean.stage};
  }
  return nearest;
}

/// Fields that gain alike from their water get the same part of it. Else their order and the last
/// digits would tell which of them bear crops.
void share_among_equals(std::vector<FarmField>& fields) {
  constexpr double ALIKE = 1E-4;  // of the largest gain
  struct Valued {
    double gain;  // from a unit of water
    FarmField* field;
  };
  std::vector<Valued> valued;
  for (FarmField& field : fields)
    if (field.need > 0)
      valued.push_back(
          {std::max({field.gain.wells, field.gain.canal, field.gain.not_routed}) / field.need,
           &field});
  std::stable_sort(valued.begin(), valued.end(),
                   [](const Valued& a, const Valued& b) { return a.gain > b.gain; });
  for (auto first = valued.begin(); first != valued.end();) {
    // The limit is measured from the first of the group, not from neighbour to neighbour, so small
    // steps can't chain unlike fields together. With a largest gain of 2, a group that starts at
    // 1.5 reaches down to 1.4998. The first always belongs to its own group, so the loop moves on.
    const double least = first->gain - ALIKE * std::fabs(valued.front().gain);
    const auto last = std::find_if(first, valued.end(),
                                   [least](const Valued& next) { return next.gain < least; });
    double need = 0;
    Sources water;
    // Pooling water rather than area keeps the total from each source. Take two fields that need 2
    // per area, with areas of 100 and 300, where only the second has 200 irrigated: 400 of 800 is
    // covered, so they get 50 and 150.
    for (auto next = first; next != last; ++next) {
      const FarmField& field = *next->field;
      need += field.need * field.area;
      for (double Sources::*const of : SOURCES) water.*of += field.need * (field.irrigated.*of);
    }
    for (; first != last; ++first)
      for (double Sources::*const of : SOURCES)
        first->field->irrigated.*of = first->field->area * (water.*of) / need;
  }
}

}  // namespace

std::vector<FarmField> list_fields(const GRIDDATA& grid, const SFRDATA* sfr, const MNWDATA* mnw,
                                   const ZORDATA& zor, int number) {
  const Farm& farm = zor.farm(number);
  const WaterPrices& prices = farm.prices;
  const WellField wells(grid, mnw, zor, farm);
  const Distances distances(grid);
  std::vector<FarmField> fields;
  for (int i = farm.first_cell; i <= farm.last_cell; ++i) {
    const FarmCell& cell = zor.cells[std::size_t(i - 1)];
    const CellWater& water = zor.cell_waters[std::size_t(i - 1)];
    if (cell.crop < 1) continue;
    const Crop& crop = zor.crop(cell.crop);
    const double gross =
        (crop.yield_by_use * cell.use / cell.area + crop.yield_without_use) * crop.price;
    const double top = zor.GSURF(cell.column, cell.row);
    const CanalPlace canal = nearest_canal(grid, sfr, farm, cell, distances);
    // The price of a unit of water. The mean lift ends at the land surface of the wells, so only
    // the climb from there to a higher field is added; a lower field earns no credit.
    const double well_price = prices.well + prices.well_by_lift * wells.lift +
                              prices.cell_by_lift * std::max(top - wells.surface, 0.0) +
                              prices.well_by_distance * wells.distance_to(cell, distances);
    const double canal_price = prices.canal +
                               prices.canal_by_lift * std::max(top - canal.stage, 0.0) +
                               prices.canal_by_distance * canal.distance;
    FarmField field;
    field.cell = i;
    field.area = cell.area;
    // This need dates from the first request, while keep_best_acreage works with what is delivered
    // at the time of its call.
    field.need = water.first_request / field.area;
    field.gain = {gross - well_price * field.need, gross - canal_price * field.need,
                  gross - prices.not_routed * field.need};
    fields.push_back(field);
  }
  // Being stable, the sort keeps the order of cells within a crop. It also sets the order of the
  // program's variables and of the report's rows.
  std::stable_sort(fields.begin(), fields.end(), [&](const FarmField& a, const FarmField& b) {
    return zor.cells[std::size_t(a.cell - 1)].crop < zor.cells[std::size_t(b.cell - 1)].crop;
  });
  return fields;
}

// The areas irrigated from each source are the variables: those from wells come first, then those
// from the canal. Water counts as the area that it serves where most is needed, so that the answer
// doesn't depend on units.
Sources find_best_acreage(std::vector<FarmField>& fields, const Sources& most,
                          const std::string& farm) {
  const int count = int(fields.size());
  double most_needed = 0;
  for (const FarmField& field : fields) most_needed = std::max(most_needed, field.need);
  // Keeps the divisions below defined when no field needs water.
  if (most_needed == 0) most_needed = 1;
  LinearProgram program;
  program.gains.resize(3 * fields.size());
  int source = 0;
  for (double Sources::*const of : SOURCES) {
    // Limit and needs are divided by the same number, which leaves the areas unchanged. With 1000
    // available and needs of 5 and 2.5, the limit is 200 and the coefficients are 1 and 0.5.
    LinearConstraint water{most.*of / most_needed, {}};
    for (int i = 0; i < count; ++i) {
      const FarmField& field = fields[std::size_t(i)];
      // Variables count from 1. With 4 fields, the third one's canal area is variable 1 * 4 + 2 +
      // 1 = 7.
      const int variable = source * count + i + 1;
      program.gains[std::size_t(variable - 1)] = field.gain.*of;
      if (field.need != 0) water.terms.push_back({variable, field.need / most_needed});
    }
    program.at_most.push_back(std::move(water));
    ++source;
  }
  // The three areas of a field together can't exceed its own. With 4 fields, the second one ties
  // variables 2, 6 and 10.
  for (int i = 1; i <= count; ++i)
    program.at_most.push_back(
        {fields[std::size_t(i - 1)].area, {{i, 1}, {count + i, 1}, {2 * count + i, 1}}});
  const LinearSolution best = LINOPT(program);
  if (best.result != Optimum::found)
    stop_run("THE BEST ACREAGE OF ", farm, " CANNOT BE FOUND: CHECK ITS BENEFITS AND PRICES");

  Sources used;
  source = 0;
  for (double Sources::*const of : SOURCES) {
    for (int i = 0; i < count; ++i) {
      FarmField& field = fields[std::size_t(i)];
      field.irrigated.*of = best.amounts[std::size_t(source * count + i)];
      used.*of += field.need * (field.irrigated.*of);
    }
    // Rounding in the solution must not report more water than there is. The clamp requires limits
    // that are not negative.
    used.*of = std::clamp(used.*of, 0.0, most.*of);
    ++source;
  }
  // This may follow the sums above because it moves water between fields but leaves each source's
  // total as it was.
  share_among_equals(fields);
  return used;
}

Request keep_best_acreage(const std::vector<FarmField>& fields, ZORDATA& zor) {
  Request request;
  for (const FarmField& field : fields) {
    CellWater& water = zor.cell_waters[std::size_t(field.cell - 1)];
    const double need = water.delivered / field.area, area = field.irrigated.sum();
    // The demand includes the wells' part, which has no entry of its own: it is what remains after
    // canal and not routed water.
    request.demand += need * area;
    request.canal += need * field.irrigated.canal;
    request.not_routed += need * field.irrigated.not_routed;
    // Rounded areas may add up to slightly more than the field, hence the cap. A field of 400 with
    // 100 irrigated keeps 0.25.
    water.keep(std::min(area / field.area, 1.0));
  }
  return request;
}
