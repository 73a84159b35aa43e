// The formulate stage of the farms: for the latest heads, what crops need, where the water comes
// from, and what that does to the aquifer, the soil, the streams and the wells.

#include <algorithm>
#include <cmath>
#include <limits>

#include "farm/acreage.hpp"
#include "farm/canal_water.hpp"
#include "farm/canals.hpp"
#include "farm/cell_demand.hpp"
#include "farm/deliveries.hpp"
#include "farm/demand_report.hpp"
#include "farm/shortage.hpp"
#include "farm/well_rates.hpp"
#include "farm/zor2.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"

namespace {

/// What the steps of a formulate call work on. Packages that a model lacks are null.
struct FarmCall {
  GRIDDATA& grid;
  ZORDATA& zor;
  SFRDATA* sfr;
  MNWDATA* mnw;
  int PERNUM, STEPNUM;

  bool has_canals() const { return sfr != nullptr && zor.settings.takes_from_streams(); }
};

// --- Farms ---

double efficiency_now(const ZORDATA& zor, const Farm& farm) {
  double used = 0, delivered = 0;
  for (int i = farm.first_cell; i <= farm.last_cell; ++i) {
    const CellWater& water = zor.cell_waters[std::size_t(i - 1)];
    used += std::min(water.need, water.delivered);
    delivered += water.delivered;
  }
  constexpr double NO_DEMAND = -999;
  return delivered < NOTHING ? NO_DEMAND : used / delivered;
}

/// Deliveries come first, then the canal; the wells pump the rest.
Supply supply_farm(const ZORDATA& zor, int f, const Request& request, double canal_water) {
  Supply supply;
  supply.demand = request.demand;
  take_deliveries(zor.water(f).deliveries, request.not_routed, supply);
  // What rounding leaves of a difference would open a canal, or a well.
  const auto without_rounding = [least = NOTHING * std::max(supply.demand, 1.0)](double water) {
    return std::fabs(water) < least ? 0 : water;
  };
  const double missing =
      without_rounding(supply.demand - (supply.non_routed - supply.to_canal - supply.to_wells));
  double taken = 0;
  if (zor.farm(f).head_gate > 0) {
    taken = std::min({request.canal, missing, canal_water + supply.to_canal});
    supply.routed = taken - supply.to_canal;
  }
  supply.pumping = without_rounding(missing - taken - supply.to_wells);
  return supply;
}

/// The most canal water that the period allows a farm.
double allowed_water(const FarmCall& call, const Farm& farm) {
  switch (call.zor.settings.IALLOT) {
    case equal_height:
      return allotment(call.zor, farm, double(call.grid.PERLEN(call.PERNUM)));
    case rights_with_calls:
      return farm.water_call;
    default:
      return std::numeric_limits<double>::infinity();
  }
}

/// What the farm can take from its canal.
double canal_water(const FarmCall& call, int f, const Request& request, CanalWater& canals) {
  const double allowed = allowed_water(call, call.zor.farm(f));
  const double wanted = supply_farm(call.zor, f, request, allowed).routed;
  return std::min(canals.offer(f, wanted), allowed);
}

// --- Measures against a shortage ---

/// What the farm would get if the heads had stayed as they were when the step began. That decides
/// about its land: the heads of the iterations would send it back and forth.
Supply first_supply_of(const FarmCall& call, int f, double canal_water) {
  double demand = 0;
  for (const FarmField& field : call.zor.water(f).fields) demand += field.need * field.area;
  return supply_farm(call.zor, f, {demand}, canal_water);
}

/// Whether the farm is so short that it should give up land. What may be left over when rights are
/// settled is no reason.
bool lacks_water_for_land(const FarmSettings& settings, const Supply& first, double capacity) {
  if (!settings.changes_land()) return false;
  if (settings.IDEFFL >= always_best_acreage && first.demand > 0) return true;
  return first.pumping - capacity > (settings.has_rights() ? settings.PCLOSE : NOTHING);
}

/// Gives up the crops that may lie fallow.
Request leave_fallow(const FarmCall& call, int f, const Supply& first) {
  ZORDATA& zor = call.zor;
  leave_fallow(zor, zor.farm(f));
  const double demand = demand_of(zor, zor.farm(f));
  const double available = first.non_routed + first.routed + zor.water(f).QMAXF;
  list_correction(
      zor, demand < available ? Correction::enough_after_fallow : Correction::short_after_fallow);
  return {demand};
}

/// Keeps the land that is worth its water.
Request choose_acreage(const FarmCall& call, int f, const Supply& first, CanalWater* canals) {
  ZORDATA& zor = call.zor;
  FarmWater& water = zor.water(f);
  const auto at_least_0 = [](double available) { return available < NOTHING ? 0 : available; };
  // Other farms come first at the wells that supply them.
  const double own_wells = water.QMAXF + std::min(first.non_routed, 0.0);
  const Sources most{at_least_0(own_wells), at_least_0(water.water_for_land.follow(first.routed)),
                     at_least_0(first.non_routed)};
  const std::string name = "FARM " + std::to_string(f) + " IN STRESS PERIOD " +
                           std::to_string(call.PERNUM) + ", TIME STEP " +
                           std::to_string(call.STEPNUM);
  if (!water.chosen || !(water.chosen->most == most))
    water.chosen = {most, find_best_acreage(water.fields, most, name)};
  const Sources& used = water.chosen->used;
  report_acreage(zor, {call.PERNUM, call.STEPNUM, f}, water.fields, most, used);
  if (canals && zor.settings.keeps_pool()) canals->leave(f, most, used);
  list_correction(
      zor, most.sum() - used.sum() > NOTHING ? Correction::more_than_pays : Correction::all_used);
  return keep_best_acreage(water.fields, zor);
}

/// What the wells lack comes from deliveries or the canal if these have more. Crops share what is
/// still missing.
Supply share_shortage(const FarmCall& call, int f, Request request, double canal_water) {
  ZORDATA& zor = call.zor;
  const double capacity = zor.water(f).QMAXF;
  Supply supply = supply_farm(zor, f, request, canal_water);
  if (zor.settings.IDEFFL == buy_from_outside) return supply;
  for (double Request::*const source : {&Request::not_routed, &Request::canal}) {
    if (supply.pumping - capacity <= NOTHING) return supply;
    request.*source += supply.pumping - capacity;
    supply = supply_farm(zor, f, request, canal_water);
  }
  if (supply.pumping - capacity <= NOTHING) return supply;
  const double missing = supply.pumping - capacity;
  irrigate_with(supply.non_routed + supply.routed + capacity, zor, zor.farm(f));
  request.demand = demand_of(zor, zor.farm(f));
  supply = supply_farm(zor, f, request, canal_water);
  supply.missing = missing;
  return supply;
}

void supply_farms(const FarmCall& call) {
  ZORDATA& zor = call.zor;
  const FarmSettings& settings = zor.settings;
  std::optional<CanalWater> canals;
  if (call.sfr != nullptr) canals.emplace(*call.sfr, zor);
  for (int f = 1; f <= settings.NFARM; ++f) {
    FarmWater& water = zor.water(f);
    water.decision.reset();
    const Supply before = water.supply;
    Request request{demand_of(zor, zor.farm(f))};
    const double there = canals ? canal_water(call, f, request, *canals) : 0;
    const Supply full = water.supply = supply_farm(zor, f, request, there);
    water.last_efficiency = water.efficiency;
    water.efficiency = efficiency_now(zor, zor.farm(f));
    list_supply(zor, f, full);
    const Supply first = first_supply_of(call, f, there);
    const bool is_short = lacks_water_for_land(settings, first, water.QMAXF);
    const bool less_land = water.land_choice.gives_up_land(is_short);
    if (less_land)
      request = settings.chooses_acreage()
                    ? choose_acreage(call, f, first, canals ? &*canals : nullptr)
                    : leave_fallow(call, f, first);
    water.supply = share_shortage(call, f, request, there);
    if (!less_land && water.supply.demand >= full.demand) {
      water.before_shortage.reset();
    } else {
      // Where land stays given up, this no longer shows the shortage.
      if ((is_short == less_land || !water.before_shortage) && !zor.open.lacks_well_fields())
        water.before_shortage = less_land ? first : full;
      water.efficiency = efficiency_now(zor, zor.farm(f));
      list_supply(zor, f, water.supply);
      if (settings.has_rights() && settings.changes_land()) list_change_of_rights(zor, f, before);
    }
    if (canals) canals->take(f, water.supply.routed);
  }
  if (canals) canals->set_canals(call.PERNUM, call.STEPNUM);
}

/// What farms know when a time step begins decides which land they water.
void begin_step(const FarmCall& call) {
  ZORDATA& zor = call.zor;
  for (FarmWater& water : zor.farm_waters) water.before_shortage.reset();
  find_first_needs(call.grid, zor);
  if (!zor.settings.changes_land()) return;
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    FarmWater& water = zor.water(f);
    water.fields = list_fields(call.grid, call.has_canals() ? call.sfr : nullptr, call.mnw, zor, f);
    water.chosen.reset();
    water.water_for_land = {};
    water.land_choice = {};
  }
}

}  // namespace

void ZOR2FORM(int ITERNUM, int PERNUM, int STEPNUM, int GRIDNUM) {
  ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  UZFDATA* const uzf =
      grid.active(UZF) && zor.settings.feeds_soil() ? &select<UZFDATA>(GRIDNUM) : nullptr;
  const FarmCall call{grid,
                      zor,
                      grid.active(SFR) ? &select<SFRDATA>(GRIDNUM) : nullptr,
                      grid.active(MNW1) ? &select<MNWDATA>(GRIDNUM) : nullptr,
                      PERNUM,
                      STEPNUM};
  zor.open.begin_call(ITERNUM, zor.settings);
  if (ITERNUM == 1) forget_streams(zor);
  list_line(" TIMESTEP FLAG ... =", integer(zor.open.IZORCONV, 12), integer(PERNUM, 12),
            integer(STEPNUM, 12), integer(ITERNUM, 12));
  limit_wells(grid, call.mnw, zor);
  if (zor.open.begins_step()) begin_step(call);
  if (zor.open.is_for_streams()) {
    if (call.has_canals() && zor.settings.has_rights()) close_canals(*call.sfr, zor);
    if (call.sfr != nullptr) pass_to_streams(*call.sfr, zor);
    return;
  }
  find_needs(grid, zor);
  close_idle_wells(grid, call.mnw, zor);
  if (zor.settings.IWELLFLD && zor.open.has_well_fields()) share_well_fields(zor);
  note_diverted_water(zor);
  supply_farms(call);
  couple_cells(grid, uzf, zor);
  if (call.sfr != nullptr) pass_to_streams(*call.sfr, zor);
  pump(grid, call.mnw, zor);
}
