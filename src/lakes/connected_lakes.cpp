/*
 * Groups lakes whose water stands above the sills between them, and levels such lakes by repeated
 * exchange. In each pass, settle works out every sill's spill from the same stages, then moves the
 * volumes and derives new stages from them.
 */
#include "lakes/connected_lakes.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

/// The stage of two lakes that hold this volume together, at most `stage`.
double common_stage(const Basin& one, const Basin& other, double volume, double stage) {
  // Volumes grow ever faster upwards, so that Newton's method comes down without overshooting.
  for (int i = 0; i < 100; ++i) {
    const double excess = one.volume(stage) + other.volume(stage) - volume;
    if (excess <= 1E-15 * volume) break;
    stage -= excess / (one.area(stage) + other.area(stage));
  }
  return stage;
}

/// The volume that has to leave the upper lake.
double spill(const Pond& upper, const Pond& lower, double sill) {
  if (upper.stage <= sill) return 0;
  const double held = upper.basin->volume(upper.stage), below = lower.basin->volume(lower.stage);
  const double surplus = held - upper.basin->volume(sill);
  // Two lakes of area 100 with bottoms at 0, a sill at 5 and the upper stage at 9 have a surplus
  // of 400. A lower stage of 1 takes it all; at 3 they meet at stage 6 and only 300 passes.
  if (below + surplus <= lower.basin->volume(sill)) return surplus;
  return held -
         upper.basin->volume(common_stage(*upper.basin, *lower.basin, held + below, upper.stage));
}

}  // namespace

std::vector<LakeSet> find_sets(const ConnectedLakes& lakes) {
  const auto& [ponds, sills] = lakes;
  std::vector<std::size_t> leader(ponds.size());
  std::iota(leader.begin(), leader.end(), std::size_t(0));
  // Joining relabels a whole set, which links lakes through others. The labels are passed as
  // copies because std::replace takes references, and these would point into the vector it is
  // changing.
  for (const Sill& sill : sills)
    if (std::max(ponds[sill.lake].stage, ponds[sill.other].stage) > sill.elevation)
      std::replace(leader.begin(), leader.end(), std::size_t(leader[sill.other]),
                   std::size_t(leader[sill.lake]));
  std::vector<LakeSet> sets(ponds.size());
  for (std::size_t i = 0; i < leader.size(); ++i) sets[leader[i]].push_back(i);
  sets.erase(
      std::remove_if(sets.begin(), sets.end(), [](const LakeSet& set) { return set.size() < 2; }),
      sets.end());
  return sets;
}

std::vector<double> settle(ConnectedLakes& lakes) {
  constexpr int MOST_PASSES = 5000;
  auto& [ponds, sills] = lakes;
  std::vector<double> start, gained(ponds.size());
  double total = 0;
  for (const Pond& pond : ponds) total += start.emplace_back(pond.basin->volume(pond.stage));
  std::vector<double> flows(sills.size());
  for (int pass = 0; pass < MOST_PASSES; ++pass) {
    double largest = 0;
    std::vector<int> ways(ponds.size());
    for (std::size_t i = 0; i < sills.size(); ++i) {
      const auto& [a, b, elevation] = sills[i];
      flows[i] = ponds[a].stage >= ponds[b].stage ? spill(ponds[a], ponds[b], elevation)
                                                  : -spill(ponds[b], ponds[a], elevation);
      if (flows[i] == 0) continue;
      largest = std::max(largest, std::fabs(flows[i]));
      ++ways[a];
      ++ways[b];
    }
    if (largest <= 1E-13 * total) break;
    for (std::size_t i = 0; i < sills.size(); ++i) {
      const auto& [a, b, elevation] = sills[i];
      // Dividing by the busier end's count keeps a lake from giving its surplus several times
      // over: a flow of 30 from a lake with three active sills moves 10. Both ends use the same
      // part, so no volume is lost.
      const double part = flows[i] / std::max({ways[a], ways[b], 1});
      gained[a] -= part;
      gained[b] += part;
    }
    // Stages come from the starting volume plus the whole gain, so rounding does not build up from
    // pass to pass. Lakes without a spill keep their stage exactly.
    for (std::size_t i = 0; i < ponds.size(); ++i)
      if (ways[i] > 0) ponds[i].stage = ponds[i].basin->stage(start[i] + gained[i]);
  }
  return gained;
}
