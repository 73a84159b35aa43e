// Rights on branching rivers, against a plain reference: it runs the rivers for every request, and
// gives each farm the most that leaves all older ones theirs.

#include "farm/river_water.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

/// Segments of one reach, most of them rivers that run into a later one. Others divert water from
/// them, for farms or for towns, whose water may come back. Farms also stand at the rivers, and
/// where a town's canal follows its river.
class Rivers {
 public:
  explicit Rivers(unsigned seed) : random_(seed), beds_(COUNT + 1), sources_(COUNT + 1) {
    sfr.NSS = COUNT;
    sfr.segments.resize(COUNT);
    sfr.reaches.resize(COUNT);
    std::vector<int> rivers;
    for (int n = 1; n <= COUNT; ++n)
      if (n == COUNT || draw(0, 1) < 0.5) rivers.push_back(n);
    std::vector<StreamLink> tributaries, diversions;
    for (int n = 1; n <= COUNT; ++n) {
      Segment& segment = sfr.segment(n);
      segment.first_reach = n;
      segment.reaches = 1;
      const bool is_river = std::binary_search(rivers.begin(), rivers.end(), n);
      if (is_river && draw(0, 1) < 0.5) sources_[std::size_t(n)] = draw(0, 90);
      if (!is_river) {
        segment.input.SEGSRC = rivers[std::size_t(draw(0, double(rivers.size())))];
        diversions.push_back({segment.input.SEGSRC, n});
      }
      const bool is_town = !is_river && draw(0, 1) < 0.6;
      if (is_town) {
        constexpr int RULES[] = {as_much_as_there_is, fraction_of_flow, keep_minimum};
        segment.input.IPRIOR = RULES[std::size_t(draw(0, 3))];
        segment.input.inflow =
            float(segment.input.IPRIOR == fraction_of_flow ? draw(0.1, 1) : draw(5, 40));
      }
      const bool has_gates = is_river || (is_town && !can_be_asked(sfr, segment));
      if (has_gates ? draw(0, 1) < 0.4 : !is_town) farms.push_back(n);
      if (!is_river && !is_town) continue;
      if (draw(0, 1) < 0.5) beds_[std::size_t(n)] = draw(0, 40);
      const auto later =
          std::upper_bound(rivers.begin(), rivers.end(), std::max(n, segment.input.SEGSRC));
      if (later == rivers.end()) continue;
      segment.input.SEGOUT = later[std::ptrdiff_t(draw(0, double(rivers.end() - later)))];
      tributaries.push_back({n, segment.input.SEGOUT});
    }
    std::shuffle(farms.begin(), farms.end(), random_);
    sfr.network = order_streams(COUNT, tributaries, diversions);
  }

  SFRDATA sfr;
  std::vector<int> farms;  ///< by the age of their rights: each by its canal, or by its river
  std::vector<GateWater> gates;

  double draw(double least, double most) {
    return std::uniform_real_distribution<double>(least, most)(random_);
  }

  /// Sends the water down, and tells whether farms get all that they ask for.
  bool serve(const std::vector<double>& asked) {
    std::vector<double> wanted(COUNT + 1);
    for (std::size_t age = 0; age < asked.size(); ++age)
      wanted[std::size_t(farms[age])] = asked[age];
    gates.clear();
    bool all_served = true;
    for (const int n : sfr.network.order) {
      const auto s = std::size_t(n);
      Segment& segment = sfr.segment(n);
      double flow = sources_[s] + segment.DIVQ;
      for (const int feeder : sfr.network.feeders(n)) flow += sfr.segment(feeder).SEGQOUT;
      sfr.reach(n).mean.inflow = flow;
      flow = std::max(flow - beds_[s], 0.0);
      const double taken = std::min(wanted[s], flow);
      all_served = all_served && taken > wanted[s] - 1E-9;
      if (std::count(farms.begin(), farms.end(), n) > 0) gates.push_back({n, flow, taken});
      flow -= taken;
      for (const int d : sfr.network.diversions(n)) {
        Segment& diversion = sfr.segment(d);
        const bool is_canal =
            can_be_asked(sfr, diversion) && std::count(farms.begin(), farms.end(), d) > 0;
        flow -= diversion.DIVQ =
            SGWF2SFR7DIVERT(diversion.input.IPRIOR, flow,
                            is_canal ? wanted[std::size_t(d)] : double(diversion.input.inflow));
      }
      segment.SEGQOUT = flow;
    }
    std::sort(gates.begin(), gates.end(),
              [](const GateWater& a, const GateWater& b) { return a.reach < b.reach; });
    return all_served;
  }

 private:
  static constexpr int COUNT = 14;

  std::mt19937 random_;
  std::vector<double> beds_, sources_;
};

// Whether the rivers are seen without farms, or when these have taken their water.
TEST(RiverWater, GoesToTheOldestRightFirst) {
  for (unsigned seed = 1; seed <= 300; ++seed) {
    Rivers rivers(seed);
    std::vector<double> wanted, given;
    for (std::size_t age = 0; age < rivers.farms.size(); ++age) {
      wanted.push_back(rivers.draw(1, 80));
      given.push_back(wanted.back());
      double least = 0;
      while (!rivers.serve(given) && given.back() - least > 1E-7) {
        const double most = std::exchange(given.back(), (least + given.back()) / 2);
        if (rivers.serve(given)) least = std::exchange(given.back(), most);
      }
      if (!rivers.serve(given)) given.back() = least;
    }
    const std::vector<int> canals = find_canals(rivers.sfr, rivers.farms);
    std::vector<double> losses;
    for (const bool with_farms : {false, true}) {
      rivers.serve(with_farms ? given : std::vector<double>());
      RiverWater water(rivers.sfr, canals, rivers.gates, losses);
      for (std::size_t age = 0; age < given.size(); ++age) {
        const int farm = rivers.farms[age];
        const double most = std::min(water.most_for(farm), wanted[age]);
        ASSERT_NEAR(most, given[age], 1E-5) << "river " << seed << ", right " << age + 1;
        if (most > 0) water.take(farm, most);
      }
    }
  }
}

}  // namespace
