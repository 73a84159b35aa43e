#include "farm/river_water.hpp"

#include <algorithm>
#include <utility>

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
