#include "farm/river_water.hpp"

#include <algorithm>
#include <utility>

RiverFlows flows_without_canals(const SFRDATA& sfr, const std::map<int, double>& canals,
                                std::vector<double>& losses) {
  const std::size_t count = sfr.segments.size() + 1;
  RiverFlows flows{std::vector<int>(count), std::vector<double>(count), std::vector<double>(count)};
  std::vector<double> more(count);  // than in the last pass: what flows out of each
  losses.resize(count);
  for (const int n : sfr.network.order) {
    const auto s = std::size_t(n);
    const Segment& segment = sfr.segment(n);
    double inflow = sfr.reach(segment.first_reach).mean.inflow, end = segment.SEGQOUT;
    for (const int d : sfr.network.diversions(n)) end += sfr.segment(d).DIVQ;
    losses[s] = end > 0 ? inflow - end : std::max(losses[s], inflow);

    if (const auto canal = canals.find(n); canal != canals.end())
      inflow -= canal->second;
    else if (segment.input.SEGSRC > 0)
      inflow += flows.town[s] - segment.DIVQ;
    for (const int feeder : sfr.network.feeders(n)) inflow += more[std::size_t(feeder)];
    double& left = flows.left[s] = std::max(inflow - losses[s], 0.0);
    for (const int d : sfr.network.diversions(n)) {
      if (canals.count(d) > 0) continue;
      const Segment& town = sfr.segment(d);
      left -= flows.town[std::size_t(d)] = SGWF2SFR7DIVERT(town.input.IPRIOR, left, town.inflow);
    }
    more[s] = left - segment.SEGQOUT;
    const int below = segment.input.SEGOUT;
    flows.below[s] = below > 0 && below <= sfr.NSS ? below : 0;
  }
  return flows;
}

RiverWater::RiverWater(const StreamNetwork& network, RiverFlows flows)
    : network_(network),
      flows_(std::move(flows)),
      has_right_(flows_.below.size()),
      is_tapped_(flows_.below.size()) {}

template <class Act>
void RiverWater::for_each_town(int river, int canal, Act act) const {
  const View1<const int> diversions = network_.diversions(river);
  for (std::ptrdiff_t i = diversions.size(); i > 0; --i) {
    const int diversion = diversions(i);
    if (diversion <= canal || has_right_[std::size_t(diversion)]) return;
    act(diversion);
  }
}

double RiverWater::free_at(int river, int canal) const {
  double free = flows_.left[std::size_t(river)];
  for_each_town(river, canal, [&](int town) { free += flows_.town[std::size_t(town)]; });
  return free;
}

double RiverWater::most_for(int river, int canal) const {
  double most = free_at(river, canal);
  double missed = flows_.left[std::size_t(river)];  // further down, if the canal took the most
  int s = flows_.below[std::size_t(river)];
  for (std::size_t n = 0; s != 0 && missed > 0 && n < flows_.below.size(); ++n) {
    if (is_tapped_[std::size_t(s)])
      if (const double free = free_at(s, 0); free < missed) most = std::min(most, free);
    missed = std::min(missed, flows_.left[std::size_t(s)]);
    s = flows_.below[std::size_t(s)];
  }
  return most;
}

void RiverWater::divert(int river, int canal, double water) {
  if (water <= 0) return;
  has_right_[std::size_t(canal)] = is_tapped_[std::size_t(river)] = true;
  for (std::size_t n = 0; river != 0 && water > 0 && n < flows_.below.size(); ++n) {
    double& left = flows_.left[std::size_t(river)];
    const double missed = std::min(water, left);
    left -= missed;
    water -= missed;
    for_each_town(river, canal, [&](int town) {
      double& diverted = flows_.town[std::size_t(town)];
      const double lost = std::min(water, diverted);
      diverted -= lost;
      water -= lost;
    });
    water = missed;
    river = flows_.below[std::size_t(river)];
    canal = 0;
  }
}
