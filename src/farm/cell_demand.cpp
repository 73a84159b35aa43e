/*
 * Works out what irrigation each farm cell asks for at a given head, and turns what it gets into
 * recharge, uptake and runoff for the flow equations. A cell's crop data and its CellWater share
 * an index, and the passes hand results on through CellWater. limit_roots has to come before root
 * zones are built, and find_needs before couple_cells, which reuses its use, rooted cell and
 * balance head. In between, delivered, granted and cropped may be lowered for a farm that is
 * short; couple_cells takes them as they stand.
 */
#include "farm/cell_demand.hpp"

#include <algorithm>

#include "farm/cell_water.hpp"
#include "flow/rooted_cell.hpp"
#include "utilities/listing.hpp"

namespace {

// Pressures below zero become suctions, others count as 0. The first two limits lie midway between
// a pair: P1 = -0.1 and P2 = -0.3 give 0.2.
RootLimits root_limits_of(const ZORDATA& zor, const FarmCell& cell, double flux,
                          const SoilUnits& units) {
  const Crop& crop = zor.crop(cell.crop);
  const auto suction = [](double pressure) { return std::max(-pressure, 0.0); };
  return find_root_limits({(suction(crop.P1) + suction(crop.P2)) / 2,
                           (suction(crop.P3) + suction(crop.P4)) / 2, suction(crop.P4)},
                          zor.soils[std::size_t(cell.soil)].coefficients, flux, cell.root_depth,
                          units, {0, cell.row, cell.column});
}

// Gives the zone as heads, not depths. Both limits are capped at the root depth, so none lies
// below the bottom: with the surface at 100, roots of 2 and wilting at 3, the wilting head is 98.
// Without limits or a crop they fall together with surface and bottom.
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

RootedCell rooted_cell(const GRIDDATA& grid, const FarmCell& cell, const CellWater& water) {
  return {grid, grid.cell_number({1, cell.row, cell.column}), water.rooted};
}

// Needs water.cell and water.rooted from find_cells. Only the transpiration terms shrink with
// cropped; evaporation and rain stay those of the whole cell.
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
  // Irrigation that evaporates per unit transpired: shares of 0.1 and 0.8 give 0.125. couple_cells
  // splits the irrigation used with it.
  land.evaporated = crop.transpired > 0 ? crop.irrigation_evaporated / crop.transpired : 0;
  land.is_irrigated = crop.is_irrigated();
  // What can't enter the aquifer runs off.
  const bool is_closed = water.cell == 0 || grid.IBOUND.flat()(water.cell) < 0;
  const bool by_slope = zor.settings.IIESWFL == 0;
  land.rain_runoff = is_closed ? 1 : by_slope ? cell.slope : crop.rain_runoff;
  land.irrigation_runoff = is_closed ? 1 : by_slope ? cell.slope : crop.irrigation_runoff;
  land.film = rooted_cell(grid, cell, water).part;
  return land;
}

/// The number of the highest cell of a column that is not closed; 0 for none.
int highest_cell(const GRIDDATA& grid, int column, int row) {
  for (int layer = 1; layer <= grid.NLAYS; ++layer)
    if (grid.IBOUND(column, row, layer) != 0) return grid.cell_number({layer, row, column});
  return 0;
}

/// Finds the cells that a crop gives water to and drinks from.
void find_cells(const GRIDDATA& grid, const ZORDATA& zor, const FarmCell& cell, CellWater& water) {
  water.cell = highest_cell(grid, cell.column, cell.row);
  // The layer of the last call goes into the new search, so water.rooted must not be cleared
  // before.
  const int last = water.rooted > 0 ? grid.cell_at(water.rooted).layer : 0;
  const RootZone roots = root_zone_of(zor, cell, water);
  const int layer = rooted_layer(grid, grid.cell_number({1, cell.row, cell.column}),
                                 roots.bottom - roots.fringe, last);
  const int rooted = layer > 0 ? grid.cell_number({layer, cell.row, cell.column}) : 0;
  // The balance head was sought for the old cell and means nothing in another one, so the search
  // starts afresh.
  if (rooted != water.rooted) water.balance_head.begin_step();
  water.rooted = rooted;
}

// Cell number 0 stands for no cell and must not be used as an index.
double head_of(const View3<const double>& heads, int cell) {
  return cell == 0 ? NO_WATER_TABLE : heads.flat()(cell);
}

/// What a cell asks for. Where the delivery is kept, the need only changes how much is lost.
Line request(const FarmSettings& settings, const CellWater& water, double efficiency,
             const Line& need, double head) {
  // The whole line is scaled, its slope too: a need of 6 at an efficiency of 0.75 asks for 8. With
  // no efficiency nothing is asked for.
  if (!settings.keeps_delivery()) return (efficiency > 0 ? 1 / efficiency : 0) * need;
  const Line kept(water.kept_delivery * water.cropped);
  // With 8 kept, a need of 6 still asks for 8, and a need of 9 asks for 9, without a surplus for
  // losses.
  return need.at(head) < kept.at_zero ? kept : need;
}

/// What a cell gets. When its need changes, a farm that is short grants only a part of that.
Line delivery(const CellWater& water, const Line& asked, double head) {
  // The line goes through what is delivered at this head. With 5 delivered at head 10, an asked
  // slope of -2 and half of it granted, it is 15 - head.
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
  // By slope a fallow cell has its own runoff share. Otherwise land_of reads it from the crop,
  // which such a cell lacks.
  if (zor.settings.IIESWFL == 0) return;
  for (const FarmCell& cell : zor.cells) {
    if (cell.crop >= 0) continue;
    list_line();
    list_line("FALLOW CELL IN ROW ", integer(cell.row, 6), " AND CELL ", integer(cell.column, 6),
              " REQUIRES FRACTION OF INEFFICIENT LOSSES TO SURFACEWATER RUNOFF "
              "CALCULATED AS RISE-OVER-RUN");
    list_line("SPECIFY IIESWL=0");
    halt_after_telling("fallow land of farms needs runoff by slope");
  }
}

/// Leaves what percolates to the unsaturated zone, as much as the soil can take; the rest runs off.
/// Returns whether the cell has such a zone.
bool feed_soil(UZFDATA* uzf, const FarmCell& cell, double percolation) {
  if (uzf == nullptr || uzf->IUZFAREA(cell.column, cell.row) <= 0) return false;
  // The limit is a rate, so percolation is divided by the area first, and the excess becomes a
  // volume again: 50 on an area of 100 is 0.5; if the soil takes 0.3, the excess is 20.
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
  // One slot for each pair of crop and soil, holding the latest result. Crops count from 1 and
  // soils from 0: with two soils, crop 2 on soil 1 has slot 3. The flux of -1 makes the first cell
  // compute its limits.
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
    // land_of multiplies by this, so a value lowered earlier would make the need too small.
    water.cropped = 1;
    find_cells(grid, zor, cell, water);
    const double head = head_of(grid.HPREV, water.rooted);
    const double efficiency = efficiency_of(zor.farm(f), cell);
    const Line need = crop_use(land_of(zor, cell, water, grid), head).irrigation;
    // Has to precede request, which reads the kept delivery. The test for 0 keeps a cell without
    // need and efficiency from dividing 0 by 0.
    if (zor.open.begins_anew())
      water.kept_delivery = need.at(head) == 0 ? 0 : need.at(head) / efficiency;
    water.first_request = request(zor.settings, water, efficiency, need, head).at(head);
  });
}

void find_needs(const GRIDDATA& grid, ZORDATA& zor) {
  zor.open.lags_behind_heads = false;
  for_each_cell(zor, [&](int f, const FarmCell& cell, CellWater& water) {
    find_cells(grid, zor, cell, water);
    // Cleared before the returns below, so that cells without a crop don't keep an old request.
    water.need = water.delivered = 0;
    water.cropped = 1;
    water.granted = 1;
    if (cell.crop == 0) return;
    const CellLand land = land_of(zor, cell, water, grid);
    // One cell whose balance head can't follow is enough to set the flag. From here on the balance
    // head counts, not HNEW.
    if (!water.balance_head.follow(land, head_of(grid.HNEW, water.rooted)))
      zor.open.lags_behind_heads = true;
    const double head = water.balance_head.get();
    water.use = crop_use(land, head);
    // Fallow land stops only here: it has a use, which couple_cells needs, but asks for no water.
    if (cell.crop < 1) return;
    const Line& need = water.use.irrigation;
    water.need = need.at(head);
    water.delivered =
        request(zor.settings, water, efficiency_of(zor.farm(f), cell), need, head).at(head);
  });
}

void couple_cells(GRIDDATA& grid, UZFDATA* uzf, ZORDATA& zor) {
  // The cells add to these sums, so they must start from nothing in each call.
  for (FarmWater& water : zor.farm_waters) water.land = {};
  for_each_cell(zor, [&](int f, const FarmCell& cell, CellWater& water) {
    water.recharge = {};
    if (cell.crop == 0) return;
    // The same head that find_needs used: the lines in water.use were made for it.
    const double head = water.balance_head.get();
    const CellLand land = land_of(zor, cell, water, grid);
    const CellUse& use = water.use;
    const Line asked =
        request(zor.settings, water, efficiency_of(zor.farm(f), cell), use.irrigation, head);
    const Line delivered = delivery(water, asked, head);
    const CellLosses lost = losses(land, use, delivered, head);
    // Where the crop would use all that it gets, and get all that it asks for
    water.balance_head.set_delivery_bends(
        {meeting(delivered, use.irrigation), meeting(delivered, asked)});
    const bool has_soil = feed_soil(uzf, cell, lost.percolation.at(head));
    // What the soil zone receives must not enter the aquifer directly as well.
    const Line percolation = has_soil ? Line() : lost.percolation;
    // If the roots drink from a deeper cell, percolation still enters the highest one. It is then
    // a fixed flow, since it depends on the head of another cell.
    const bool is_apart = water.rooted != water.cell;
    water.percolation = is_apart ? percolation.at(head) : 0;
    const Line recharge = (is_apart ? Line() : percolation) - use.uptake - use.evaporation;
    // The term's flow is its second number less the first times the head, so the slope changes its
    // sign: 30 - 2 * head becomes {2, 30}.
    water.recharge = {-recharge.by_head, recharge.at_zero};

    LandBudget& sum = zor.water(f).land;
    // With 9 used and a ratio of 0.125, 8 are transpired and 1 evaporates.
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

    // Comes after the sums: closed cells and those with a fixed head count in the farm's budget
    // but get no term in the equations.
    if (water.cell == 0 || grid.IBOUND.flat()(water.cell) < 0) return;
    if (is_apart) add_term(grid, water.cell, {0, water.percolation});
    const RootedCell rooted = rooted_cell(grid, cell, water);
    double drawn = use.drawn(head);
    if (rooted.part < 1) {
      // In a partly effective cell the flow is fixed at its value for this head: {2, 30} at head
      // 10 becomes {0, 10}. The draught is computed anew as if the film were whole.
      water.recharge = {0, water.recharge.flow(head)};
      add_term(grid, water.rooted, water.recharge);
      CellLand over_film = land;
      over_film.film = 1;
      drawn = crop_use(over_film, head).drawn(head);
    } else {
      // Keeps what couple returns, so that the note below and later readers see the term in that
      // form.
      water.recharge =
          water.balance_head.couple(grid, water.rooted, land.roots, drawn, water.recharge);
    }
    rooted.note(drawn, water.recharge);
    // What the soil passes on follows an iteration later. This foresees it, and is 0 at this head.
    const double slope = std::min(lost.percolation.by_head, 0.0);
    // A slope of -2 at head 10 adds {2, 20}: no flow at 10, and -2 at 11, as percolation would
    // fall. It holds only where roots and percolation share a cell, because the head is that of
    // the rooted one.
    if (has_soil && !is_apart) add_term(grid, water.cell, {-slope, -slope * head});
  });
}
