#include "farm/canals.hpp"

#include <algorithm>
#include <cmath>

namespace {

/// Calls for every farm that takes water at this reach.
template <class Act>
void for_each_gate(const ZORDATA& zor, int reach, Act act) {
  auto next = std::lower_bound(zor.head_gates.begin(), zor.head_gates.end(), HeadGate{reach, 0});
  for (; next != zor.head_gates.end() && next->reach == reach; ++next) act(next->farm);
}

/// What farms ask for at a reach, and what others give back there.
struct GateFlows {
  double asked = 0, returned = 0;
};

GateFlows flows_at(const ZORDATA& zor, int reach) {
  GateFlows flows;
  for_each_gate(zor, reach, [&](int farm) {
    const double routed = zor.water(farm).supply.routed;
    (routed > 0 ? flows.asked : flows.returned) += std::fabs(routed);
  });
  return flows;
}

/// What the streams' last pass lacked of that.
double missing_at(const Reach& reach) { return std::max(reach.mean.runoff - reach.runoff, 0.0); }

/// What a farm could take in the streams' last pass, without what others take at its head gate.
double water_left(const SFRDATA& sfr, const ZORDATA& zor, int farm) {
  const int gate = zor.farm(farm).head_gate;
  double flow = water_for_gates(sfr, zor, gate);
  for_each_gate(zor, gate, [&](int other) {
    if (other != farm) flow -= zor.water(other).supply.routed;
  });
  return flow;
}

}  // namespace

void note_diverted_water(ZORDATA& zor) {
  for (FarmWater& water : zor.farm_waters) water.diverted = water.supply.routed;
}

// The sun comes first. What the reach gains on its way only makes up for that, whatever farms take
// or return there.
double water_for_gates(const SFRDATA& sfr, const ZORDATA& zor, int gate) {
  const Reach& reach = sfr.reach(gate);
  const ReachFlows& flows = reach.mean;
  const auto [asked, returned] = flows_at(zor, gate);
  const double runoff = flows.runoff + std::max(asked - missing_at(reach), 0.0) - returned;
  const double gained =
      reach.uzf_runoff + flows.precipitation + std::max(runoff, 0.0) - std::min(flows.leakage, 0.0);
  return reach.least_inflow - std::max(flows.evaporation - gained, 0.0);
}

double allotment(const ZORDATA& zor, const Farm& farm, double period) {
  double area = 0;
  for (const FarmCell& cell : zor.cells_of(farm))
    if (cell.crop > 0) area += cell.area;
  const double volume = zor.ALLOTHT * area;
  return volume == 0 ? 0 : volume / period;
}

void pass_to_streams(SFRDATA& sfr, const ZORDATA& zor) {
  for (const Farm& farm : zor.farms) {
    for (const Drain& drain : farm.drains)
      sfr.reach(drain.reach).runoff = sfr.reach(drain.reach).runoff_share;
    if (farm.head_gate > 0)
      sfr.reach(farm.head_gate).runoff = sfr.reach(farm.head_gate).runoff_share;
  }
  for (std::size_t f = 0; f < zor.farms.size(); ++f) {
    const Farm& farm = zor.farms[f];
    for (const Drain& drain : farm.drains)
      sfr.reach(drain.reach).runoff += drain.share * zor.farm_waters[f].land.runoff;
    if (farm.head_gate > 0) sfr.reach(farm.head_gate).runoff -= zor.farm_waters[f].supply.routed;
  }
}

// What the reach gains on its way may have filled up what farms asked for, but is not theirs.
double delivered_by_canal(const SFRDATA& sfr, const ZORDATA& zor, int farm) {
  const int gate = zor.farm(farm).head_gate;
  const double asked = zor.water(farm).supply.routed;
  if (gate == 0 || asked <= 0) return asked;
  const auto [all, returned] = flows_at(zor, gate);
  const double there =
      std::min(all - missing_at(sfr.reach(gate)), water_for_gates(sfr, zor, gate) + returned);
  return there < all ? asked * std::max(there, 0.0) / all : asked;
}

double negligible_water(const ZORDATA& zor, const Farm& farm) {
  double use = 0;
  for (const FarmCell& cell : zor.cells_of(farm)) use += cell.use;
  return 1E-9 * use;
}

Imbalance change_of_canal_water(const SFRDATA& sfr, const ZORDATA& zor) {
  Imbalance largest;
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    if (zor.farm(f).head_gate == 0) continue;
    const FarmWater& water = zor.water(f);
    const double routed = water.supply.routed;
    const double change = std::max(std::fabs(routed - water.diverted),
                                   std::max(routed, 0.0) - std::max(water_left(sfr, zor, f), 0.0));
    const double all = std::max({water.supply.demand, routed, water.diverted});
    const double negligible =
        std::max(negligible_water(zor, zor.farm(f)), zor.settings.PCLOSE);  // 0 without rights
    if (change > largest.share * all && change > negligible)
      largest = {change / all, "THE CANAL WATER OF FARM " + std::to_string(f)};
  }
  return largest;
}
