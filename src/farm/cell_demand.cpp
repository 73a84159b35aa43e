#include "farm/cell_demand.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "farm/cell_water.hpp"
#include "utilities/listing.hpp"

namespace {

RootLimits root_limits_of(const ZORDATA& zor, const FarmCell& cell, double flux,
                          const SoilUnits& units) {
  const Crop& crop = zor.crop(cell.crop);
  const auto suction = [](double pressure) { return std::max(-pressure, 0.0); };
  return find_root_limits({(suction(crop.P1) + suction(crop.P2)) / 2,
                           (suction(crop.P3) + suction(crop.P4)) / 2, suction(crop.P4)},
                          zor.soils[std::size_t(cell.soil)].coefficients, flux, cell.root_depth,
                          units, {0, cell.row, cell.column});
}

RootZone root_zone_of(const ZORDATA& zor, const FarmCell& cell, const CellWater& water) {
  const double surface = zor.GSURF(cell.column, cell.row);
  // Without a fringe uptake would end at one head, where the water table finds no rest.
  constexpr double LEAST_FRINGE = 0.001;  // of the root depth
  const double fringe =
      std::max(zor.soils[std::size_t(cell.soil)].capillary_fringe, LEAST_FRINGE * cell.root_depth);
  const double bottom = surface - cell.root_depth;
  if (!zor.settings.roots_are_limited() || cell.crop < 1)
    return {surface, surface, bottom, bottom, fringe, 0, 0};
  const Crop& crop = zor.crop(cell.crop);
  const double without_air = (std::max(-crop.P1, 0.0) + std::max(-crop.P2, 0.0)) / 2;
  const double air = std::min({water.limits.air, without_air, cell.root_depth});
  return {surface, surface - air, surface - std::min(water.limits.wilting, cell.root_depth),
          bottom,  fringe,        crop.P1,
          crop.P2};
}

CellLand land_of(const ZORDATA& zor, const FarmCell& cell, const CellWater& water,
                 const GRIDDATA& grid) {
  static const Crop NO_CROP;
  const Crop& crop = cell.crop > 0 ? zor.crop(cell.crop) : NO_CROP;
  CellLand land;
  land.roots = root_zone_of(zor, cell, water);
  land.transpiration = cell.transpiration * water.cropped;
  land.evaporation = cell.evaporation;
  land.rain = cell.rain;
  land.rain_transpired = cell.rain_transpired * water.cropped;
  land.rain_evaporated = cell.rain_evaporated;
  land.evaporated = crop.transpired > 0 ? crop.irrigation_evaporated / crop.transpired : 0;
  land.is_irrigated = crop.is_irrigated();
  // What can't enter the aquifer runs off.
  const bool is_closed = water.cell == 0 || grid.IBOUND.flat()(water.cell) < 0;
  const bool by_slope = zor.settings.IIESWFL == 0;
  land.rain_runoff = is_closed ? 1 : by_slope ? cell.slope : crop.rain_runoff;
  land.irrigation_runoff = is_closed ? 1 : by_slope ? cell.slope : crop.irrigation_runoff;
  return land;
}

/// The number of the highest cell of a column that is not closed; 0 for none.
int highest_cell(const GRIDDATA& grid, int column, int row) {
  for (int layer = 1; layer <= grid.NLAYS; ++layer)
    if (grid.IBOUND(column, row, layer) != 0) return grid.cell_number({layer, row, column});
  return 0;
}

double head_of(const View3<const double>& heads, int cell) {
  return cell == 0 ? NO_WATER_TABLE : heads.flat()(cell);
}

/// Where the cell's equation can't take the whole slope of its recharge, the water table creeps.
/// The changes in the latest iterations tell how far it is still to go.
double way_left(double change, double ratio, CellWater& water) {
  constexpr int MOST_CREEPING = 12;
  constexpr double CREEPING = 0.7, MOST_CHANGES = 10;
  water.creeping = water.lacks_slope && ratio > CREEPING ? water.creeping + 1 : 0;
  if (water.creeping <= MOST_CREEPING) return 0;
  return change * (ratio < 1 ? std::min(ratio / (1 - ratio), MOST_CHANGES) : MOST_CHANGES);
}

/// Moves the head at which the balance of a cell is taken. Returns whether that is the latest one.
bool follow_head(const CellLand& land, double now, CellWater& water) {
  const double last = std::exchange(water.head, now), before = std::exchange(water.level, now);
  if (last == NO_WATER_TABLE || now == NO_WATER_TABLE) {
    water.has_waited = true;
    water.most_held = water.change = 0;
    water.creeping = 0;
    return true;
  }
  const double change = now - before, last_change = std::exchange(water.change, change);
  // A damped solver takes several iterations to come back.
  const bool returns = change * (last - now) > 0 && std::fabs(last - now) < 4 * std::fabs(change);
  if (!returns) {
    // The water table had leapt beyond this head, and its storage was that of another range: only
    // the next solution tells on which side it rests.
    const bool turns_back = (before - last) * (now - last) < 0;
    water.has_waited = turns_back && !water.has_waited;
  }
  const double ratio = last == before && last_change != 0 ? change / last_change : 0;
  const double ahead = way_left(change, ratio, water);
  water.head = returns || water.has_waited ? last : approach(land, water.bends, last, now + ahead);
  return water.head == now;
}

/// What a cell asks for. Where the delivery is kept, the need only changes how much is lost.
Line request(const FarmSettings& settings, const CellWater& water, double efficiency,
             const Line& need, double head) {
  if (!settings.keeps_delivery()) return (efficiency > 0 ? 1 / efficiency : 0) * need;
  const Line kept(water.kept_delivery * water.cropped);
  return need.at(head) < kept.at_zero ? kept : need;
}

/// What a cell gets. When its need changes, a farm that is short grants only a part of that.
Line delivery(const CellWater& water, const Line& asked, double head) {
  const double slope = water.granted * asked.by_head;
  return {water.delivered - slope * head, slope};
}

/// A field that has no crop or lies fallow has no efficiency.
double efficiency_of(const Farm& farm, const FarmCell& cell) {
  return cell.crop > 0 ? farm.efficiency(cell.crop) : 1;
}

/// Calls with the number of every farm, and each of its cells and what is found for it.
template <class Act>
void for_each_cell(ZORDATA& zor, Act act) {
  for (int f = 1; f <= zor.settings.NFARM; ++f)
    for (int i = zor.farm(f).first_cell; i <= zor.farm(f).last_cell; ++i)
      act(f, zor.cells[std::size_t(i - 1)], zor.cell_waters[std::size_t(i - 1)]);
}

void check_fallow_land(const ZORDATA& zor) {
  if (zor.settings.IIESWFL == 0) return;
  for (const FarmCell& cell : zor.cells) {
    if (cell.crop >= 0) continue;
    list_line("FALLOW CELL IN ROW ", integer(cell.row, 6), " AND CELL ", integer(cell.column, 6),
              " REQUIRES FRACTION OF INEFFICIENT LOSSES TO SURFACEWATER RUNOFF "
              "CALCULATED AS RISE-OVER-RUN");
    list_line("SPECIFY IIESWL=0");
    halt_after_telling("fallow land of farms needs runoff by slope");
  }
}

/// What a cell's equation holds against a change of its head: its storage and its boundaries.
double held_by(const GRIDDATA& grid, int cell) { return -double(grid.CELLDIAG.flat()(cell)); }

/// A water table that has leapt out of the cell finds little storage there, and would fall through
/// the whole cell when the balance is taken further down. It is held as firmly as before until the
/// two heads have met. The term is 0 at the latest head.
void hold_water_table(GRIDDATA& grid, CellWater& water) {
  const double held = held_by(grid, water.cell), more = water.most_held - held;
  water.most_held = std::max(water.most_held, held);
  if (water.head != water.level && more > 0) add_term(grid, water.cell, {more, more * water.level});
}

/// Recharge that grows with the head may take no more than a part of what the cell's equation holds
/// against it. The rest of that slope enters as a rate at this head. Where nothing holds the cell,
/// as in steady periods, such a rate could drain it while the heads still leap: there the line ends
/// where ground water no longer reaches the roots.
void limit_slope(const GRIDDATA& grid, const RootZone& roots, CellWater& water) {
  constexpr double MOST = 0.9;
  const double held = std::max(held_by(grid, water.cell), 0.0), head = water.head;
  water.lacks_slope = water.recharge.conductance < -MOST * held;
  if (!water.lacks_slope) return;
  const double reach = head - (roots.bottom - roots.fringe);
  const double drawn = water.use.uptake.at(head) + water.use.evaporation.at(head);
  const bool lags = water.has_waited || (water.level - water.head) * water.change > 0;
  const double conductance = held == 0 && reach > 0 && lags ? drawn / reach : -MOST * held;
  water.recharge = {conductance, water.recharge.flow(head) + conductance * head};
}

/// Leaves what percolates to the unsaturated zone, as much as the soil can take; the rest runs off.
/// Returns whether the cell has such a zone.
bool feed_soil(UZFDATA* uzf, const FarmCell& cell, double percolation) {
  if (uzf == nullptr || uzf->IUZFAREA(cell.column, cell.row) <= 0) return false;
  const double rate = percolation / cell.area, most = double(uzf->VKS(cell.column, cell.row));
  uzf->UZFINFIL(cell.column, cell.row) = float(std::min(rate, most));
  uzf->UZFEXCESS(cell.column, cell.row) = float(std::max(rate - most, 0.0) * cell.area);
  return true;
}

}  // namespace

// Neighbours with the same crop and soil often have them in common.
void limit_roots(const GRIDDATA& grid, ZORDATA& zor) {
  if (!zor.settings.roots_are_limited()) return;
  struct Known {
    double flux = -1, root_depth = 0;
    RootLimits limits;
  };
  const SoilUnits units(grid);
  std::vector<Known> latest(zor.crops.size() * zor.soils.size());
  for (std::size_t i = 0; i < zor.cells.size(); ++i) {
    const FarmCell& cell = zor.cells[i];
    if (cell.crop < 1) continue;
    const double flux = cell.transpiration / cell.area;
    Known& known = latest[std::size_t(cell.crop - 1) * zor.soils.size() + std::size_t(cell.soil)];
    if (known.flux != flux || known.root_depth != cell.root_depth)
      known = {flux, cell.root_depth, root_limits_of(zor, cell, flux, units)};
    zor.cell_waters[i].limits = known.limits;
  }
}

void find_first_needs(const GRIDDATA& grid, ZORDATA& zor) {
  if (zor.open.begins_anew()) check_fallow_land(zor);
  if (!zor.settings.keeps_delivery() && !zor.settings.changes_land()) return;
  for_each_cell(zor, [&](int f, const FarmCell& cell, CellWater& water) {
    water.first_request = 0;
    if (cell.crop < 1) return;
    water.cropped = 1;
    water.cell = highest_cell(grid, cell.column, cell.row);
    const double head = head_of(grid.HPREV, water.cell);
    const double efficiency = efficiency_of(zor.farm(f), cell);
    const Line need = crop_use(land_of(zor, cell, water, grid), head).irrigation;
    if (zor.open.begins_anew())
      water.kept_delivery = need.at(head) == 0 ? 0 : need.at(head) / efficiency;
    water.first_request = request(zor.settings, water, efficiency, need, head).at(head);
  });
}

void find_needs(const GRIDDATA& grid, ZORDATA& zor) {
  zor.open.lags_behind_heads = false;
  for_each_cell(zor, [&](int f, const FarmCell& cell, CellWater& water) {
    water.cell = highest_cell(grid, cell.column, cell.row);
    water.need = water.delivered = 0;
    water.cropped = 1;
    water.granted = 1;
    if (cell.crop == 0) return;
    const CellLand land = land_of(zor, cell, water, grid);
    if (!follow_head(land, head_of(grid.HNEW, water.cell), water))
      zor.open.lags_behind_heads = true;
    const double head = water.head;
    water.use = crop_use(land, head);
    if (cell.crop < 1) return;
    const Line& need = water.use.irrigation;
    water.need = need.at(head);
    water.delivered =
        request(zor.settings, water, efficiency_of(zor.farm(f), cell), need, head).at(head);
  });
}

void couple_cells(GRIDDATA& grid, UZFDATA* uzf, ZORDATA& zor) {
  for (FarmWater& water : zor.farm_waters) water.land = {};
  for_each_cell(zor, [&](int f, const FarmCell& cell, CellWater& water) {
    water.recharge = {};
    if (cell.crop == 0) return;
    const double head = water.head;
    const CellLand land = land_of(zor, cell, water, grid);
    const CellUse& use = water.use;
    const Line asked =
        request(zor.settings, water, efficiency_of(zor.farm(f), cell), use.irrigation, head);
    const Line delivered = delivery(water, asked, head);
    const CellLosses lost = losses(land, use, delivered, head);
    water.bends = {meeting(delivered, use.irrigation), meeting(delivered, asked)};
    const bool has_soil = feed_soil(uzf, cell, lost.percolation.at(head));
    const Line recharge = (has_soil ? Line() : lost.percolation) - use.uptake - use.evaporation;
    water.recharge = {-recharge.by_head, recharge.at_zero};

    LandBudget& sum = zor.water(f).land;
    const double used = lost.irrigation_used.at(head) / (1 + land.evaporated);
    sum.rain += land.rain;
    sum.transpired_irrigation += used;
    sum.transpired_rain += use.rain_transpired.at(head);
    sum.transpired_ground_water += use.uptake.at(head);
    sum.evaporated_irrigation += used * land.evaporated;
    sum.evaporated_rain += land.rain_evaporated;
    sum.evaporated_ground_water += use.evaporation.at(head);
    sum.runoff += lost.runoff.at(head);
    sum.percolation += lost.percolation.at(head);

    if (water.cell == 0 || grid.IBOUND.flat()(water.cell) < 0) return;
    hold_water_table(grid, water);
    limit_slope(grid, land.roots, water);
    add_term(grid, water.cell, water.recharge);
    // What the soil passes on follows an iteration later. This foresees it, and is 0 at this head.
    const double slope = std::min(lost.percolation.by_head, 0.0);
    if (has_soil) add_term(grid, water.cell, {-slope, -slope * head});
  });
}
