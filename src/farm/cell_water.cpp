#include "farm/cell_water.hpp"

#include <algorithm>
#include <array>

namespace {

/// A line through the point of this head.
Line tangent(double value, double slope, double head) { return {value - slope * head, slope}; }

struct RootUptake {
  Line ground_water, rest;
};

/// What the roots take from the water table, and what they still need. Their demand is spread
/// evenly over their depth; where they lack air they take nothing and need nothing.
RootUptake uptake_from(const RootZone& roots, double demand, double head) {
  if (head >= roots.air || demand == 0) return {};
  const double by_height = demand / (roots.surface - roots.bottom);
  if (head > roots.wilting) return {{by_height * roots.air, -by_height}, 0.0};
  const double most = by_height * (roots.air - roots.wilting);
  if (head >= roots.bottom) return {most, {by_height * roots.wilting, -by_height}};
  const double all = by_height * (roots.air - roots.bottom);
  if (head <= roots.bottom - roots.fringe) return {0.0, all};
  const Line risen(most * (1 - roots.bottom / roots.fringe), most / roots.fringe);
  return {risen, all - risen};
}

/// Roots that drink under water take the full flux up to one pressure, and less and less up to
/// another: the part that they take at a pressure, and its integral from the water table down.
struct WetRoots {
  double full, none;

  double part(double pressure) const {
    if (pressure <= 0 || pressure >= none) return 0;
    return pressure <= full ? 1 : (none - pressure) / (none - full);
  }
  double integral(double pressure) const {
    const double p = std::clamp(pressure, 0.0, none), left = none - p;
    return p <= full ? p : 0.5 * (none + full) - 0.5 * left * left / (none - full);
  }
};

Line uptake_under_water(const RootZone& roots, double demand, double head) {
  if (roots.drowned_at <= 0 || demand == 0) return {};
  const WetRoots wet{std::clamp(roots.full_up_to, 0.0, roots.drowned_at), roots.drowned_at};
  const double by_height = demand / (roots.surface - roots.bottom);
  const double highest = head - roots.bottom, lowest = head - roots.surface;
  return tangent(by_height * (wet.integral(highest) - wet.integral(lowest)),
                 by_height * (wet.part(highest) - wet.part(lowest)), head);
}

Line evaporation_from(const RootZone& roots, double most, double head) {
  if (head >= roots.surface) return most;
  if (head <= roots.surface - roots.fringe) return {};
  return {most * (1 - roots.surface / roots.fringe), most / roots.fringe};
}

/// The head above which crops need no more than the rain.
double head_for_rain(const CellLand& land) {
  const RootZone& roots = land.roots;
  if (land.transpiration == 0) return roots.surface;
  const double height = land.rain_transpired / land.transpiration * (roots.surface - roots.bottom);
  const double dry = roots.wilting - roots.bottom;  // that ground water at the last root leaves
  if (height <= dry) return roots.wilting - height;
  return roots.bottom - roots.fringe * std::min((height - dry) / (roots.air - roots.wilting), 1.0);
}

}  // namespace

double meeting(const Line& a, const Line& b) {
  const Line between = a - b;
  return between.by_head == 0 ? NO_WATER_TABLE : -between.at_zero / between.by_head;
}

std::array<double, 7> bends_of(const CellLand& land) {
  const RootZone& roots = land.roots;
  return {roots.surface, roots.surface - roots.fringe, roots.air,          roots.wilting,
          roots.bottom,  roots.bottom - roots.fringe,  head_for_rain(land)};
}

CellUse crop_use(const CellLand& land, double head) {
  RootUptake roots = uptake_from(land.roots, land.transpiration, head);
  roots.rest = roots.rest + (1 - land.film) * roots.ground_water;
  const Line under_water = uptake_under_water(land.roots, land.transpiration, head);
  CellUse use;
  use.uptake = land.film * (roots.ground_water + under_water);
  use.evaporation =
      land.film * evaporation_from(land.roots, land.evaporation - land.rain_evaporated, head);
  use.rain_transpired = lower(land.rain_transpired, roots.rest, head);
  constexpr double ROUNDING = 1E-10;  // a part of the use that nobody misses
  if (land.is_irrigated &&
      roots.rest.at(head) - land.rain_transpired > ROUNDING * land.transpiration)
    use.irrigation = (1 + land.evaporated) * (roots.rest - land.rain_transpired);
  return use;
}

CellLosses losses(const CellLand& land, const CellUse& use, const Line& delivered, double head) {
  const Line used = lower(use.irrigation, delivered, head);
  const Line lost = delivered - used;
  const Line unused_rain = land.rain - land.rain_evaporated - use.rain_transpired;
  return {used, (1 - land.irrigation_runoff) * lost + (1 - land.rain_runoff) * unused_rain,
          land.irrigation_runoff * lost + land.rain_runoff * unused_rain};
}
