// Rights on branching rivers, against a plain reference: it runs the rivers for every request, and
// gives each farm the most that leaves all older ones theirs.

#include "farm/river_water.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

/// Segments, most of them rivers that run into a later one. Some divert water: canals, and towns.
class Rivers {
 public:
  explicit Rivers(unsigned seed) : random_(seed), segments_(std::size_t(COUNT) + 1) {
    std::vector<StreamLink> tributaries, diversions;
    std::vector<int> rivers;
    for (int n = 1; n <= COUNT; ++n) (draw(0, 1) < 0.5 ? rivers : diverting_).push_back(n);
    if (rivers.empty()) std::swap(rivers, diverting_);
    for (std::size_t i = 0; i < rivers.size(); ++i) {
      Segment& river = segments_[std::size_t(rivers[i])];
      river.source = draw(0, 1) < 0.5 ? draw(0, 90) : 0;
      river.bed = draw(0, 1) < 0.5 ? draw(0, 40) : 0;
      if (i + 1 == rivers.size()) continue;
      river.below = rivers[std::size_t(draw(double(i) + 1, double(rivers.size())))];
      tributaries.push_back({rivers[i], river.below});
    }
    for (const int n : diverting_) {
      const int river = rivers[std::size_t(draw(0, double(rivers.size())))];
      segments_[std::size_t(n)].river = river;
      diversions.push_back({river, n});
      if (draw(0, 1) < 0.3)
        segments_[std::size_t(n)].asked = draw(5, 40);
      else
        canals.push_back(n);
    }
    std::shuffle(canals.begin(), canals.end(), random_);
    network = order_streams(COUNT, tributaries, diversions);
  }

  std::vector<int> canals;  ///< by the age of their rights
  StreamNetwork network;

  int river_of(int canal) const { return segments_[std::size_t(canal)].river; }
  double draw(double least, double most) {
    return std::uniform_real_distribution<double>(least, most)(random_);
  }

  /// Sends the water down.
  RiverFlows run() const {
    const std::size_t count = segments_.size();
    RiverFlows flows{std::vector<int>(count), std::vector<double>(count),
                     std::vector<double>(count)};
    for (const int n : network.order) {
      const Segment& segment = segments_[std::size_t(n)];
      double flow = segment.source;
      for (const int feeder : network.feeders(n)) flow += flows.left[std::size_t(feeder)];
      flow = std::max(flow - segment.bed, 0.0);
      for (const int d : network.diversions(n))
        flow -= flows.town[std::size_t(d)] = std::min(segments_[std::size_t(d)].asked, flow);
      flows.left[std::size_t(n)] = flow;
      flows.below[std::size_t(n)] = segment.below;
    }
    return flows;
  }

  /// Lets the next canal divert this much if all older ones still get what they ask for.
  bool try_to_divert(std::size_t age, double water) {
    segments_[std::size_t(canals[age])].asked = water;
    const RiverFlows flows = run();
    return std::all_of(canals.begin(), canals.begin() + std::ptrdiff_t(age) + 1, [&](int canal) {
      const auto c = std::size_t(canal);
      return flows.town[c] > segments_[c].asked - 1E-9;
    });
  }

 private:
  static constexpr int COUNT = 14;
  struct Segment {
    int below = 0, river = 0;
    double source = 0, bed = 0;
    double asked = 0;  ///< of what it diverts
  };

  std::mt19937 random_;
  std::vector<Segment> segments_;
  std::vector<int> diverting_;
};

TEST(RiverWater, GoesToTheOldestRightFirst) {
  for (unsigned seed = 1; seed <= 300; ++seed) {
    Rivers rivers(seed);
    RiverWater water(rivers.network, rivers.run());
    for (std::size_t age = 0; age < rivers.canals.size(); ++age) {
      const double wanted = rivers.draw(1, 80);
      double least = 0, most = wanted;
      while (!rivers.try_to_divert(age, most) && most - least > 1E-7)
        (rivers.try_to_divert(age, (least + most) / 2) ? least : most) = (least + most) / 2;
      const int canal = rivers.canals[age], river = rivers.river_of(canal);
      const double given = std::min(water.most_for(river, canal), wanted);
      ASSERT_NEAR(given, most, 1E-5) << "river " << seed << ", right " << age + 1;
      rivers.try_to_divert(age, given);
      water.divert(river, canal, given);
    }
  }
}

}  // namespace
