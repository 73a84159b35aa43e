// Water that travels through soil, against the exact solution of its equation.

#include "soil/kinematic_waves.hpp"

#include <algorithm>
#include <cmath>
#include <random>

#include "support.hpp"

namespace {

struct Rain {
  double rate, until;
};

/// The volume that has passed a depth: over all earlier times s, the largest sum of what had
/// entered by then and depth x g((time - s) / depth), where g is the Legendre transform of
/// content(flux).
double exact_recharge(const Soil& soil, const std::vector<Rain>& rain, double depth, double time) {
  const double n = soil.exponent;
  double largest = 0, entered = 0, start = 0;
  for (const Rain& shower : rain) {
    const double end = std::min(shower.until, time);
    for (int i = 0; i < 300 && start < end; ++i) {
      const double s = start + (end - start) * i / 300;
      const double slowness = n * soil.conductivity * (time - s) / (depth * soil.capacity);
      const double g = -soil.capacity * std::pow(slowness, -1 / (n - 1)) * (n - 1) / n;
      largest = std::max(largest, entered + shower.rate * (s - start) + depth * g);
    }
    if (start < end) entered += shower.rate * (end - start);
    start = shower.until;
  }
  return largest;
}

// Storms of up to the conductivity with dry spells between them, above a still and a rising table.
// More trailing waves come closer.
TEST(KinematicWaves, DeliverTheExactRecharge) {
  const struct {
    const char* name;
    Soil soil;
    double depth;
    int time_unit, length_unit;
  } cases[] = {{"meters and days", {0.1, 0.2, 3.5}, 4, 4, 2},
               {"meters and seconds", {0.1 / 86400, 0.2, 3.5}, 4, 1, 2},
               {"feet and years", {0.1 * 365 / 0.3048, 0.2, 3.5}, 4 / 0.3048, 5, 1},
               {"centimeters and hours, steep", {10.0 / 24, 0.3, 8}, 400, 3, 3},
               {"seconds without a time unit", {0.1 / 86400, 0.2, 3.5}, 4, 0, 2},
               {"no units, nearly linear", {0.1, 0.2, 1.5}, 4, 0, 0}};
  for (const auto& c : cases)
    for (const double rise : {0.0, 0.5})
      for (const auto& [waves, error] : {std::pair{10, 0.005}, {100, 0.0001}}) {
        std::mt19937 random(1);
        const double period = c.depth * c.soil.capacity / c.soil.conductivity / 4;
        std::vector<Rain> rain;
        Profile profile;
        double recharge = 0, entered = 0;
        for (int i = 1; i <= 40; ++i) {
          const double strength = i % 3 == 0 ? 0 : double(random() % 100) / 100;
          rain.push_back({strength * c.soil.conductivity, i * period});
          const double table = c.depth * (1 - rise * i / 40);
          move_waves(profile, c.soil, {waves, flux_tolerance(c.time_unit, c.length_unit)},
                     rain.back().rate, period);
          recharge += cut(profile, table);
          entered += rain.back().rate * period;
          EXPECT_NEAR(recharge, exact_recharge(c.soil, rain, table, i * period), error * entered)
              << c.name << ", " << waves << " trailing waves, rise " << rise << ", storm " << i;
        }
      }
}

// What falls as rain and is not taken up arrives, once the soil is wet enough. In soil that hardly
// conducts, each piece within the roots' reach dries at their rate, down to what they leave.
TEST(KinematicWaves, FeedRoots) {
  const WaveRules rules{10, 1E-7};
  const Soil loam{0.1, 0.2, 3.5};
  const Roots roots{0.002, 1.5, 0.01};
  Profile profile;
  double water = 0;
  for (int day = 1; day <= 2000; ++day) {
    move_waves(profile, loam, rules, 0.005, 1);
    const double recharge = cut(profile, 4);
    water = take_up(profile, loam, rules, roots, 1);
    if (day < 2000) continue;
    EXPECT_NEAR(water, 0.003, 1E-6);
    EXPECT_NEAR(recharge, 0.002, 1E-6);
    EXPECT_LT(profile.size(), 40U);
  }

  const Soil clay{1E-12, 0.2, 3.5};
  profile = {{4, 0.15, 0, 0}, {1, 0.05, 0, 0}};
  for (const double expected : {0.5 * 0.06 + 1 * 0.04, 0.5 * 0.06, 0.5 * 0.02, 0.0})
    EXPECT_NEAR(take_up(profile, clay, rules, roots, 30), expected, 1E-12);
  EXPECT_NEAR(water_above(profile, 4), 1.5 * 0.01 + 2.5 * 0.15, 1E-12);
}

// Rain runs past roots of a few centimeters within hours. They take their share as it comes, and
// the rest arrives as if so much less had fallen.
TEST(KinematicWaves, FeedShallowRootsInPassing) {
  constexpr double DEMAND = 0.004, DEPTH = 3;
  const WaveRules rules{20, 1E-7};
  for (const Soil& soil : {Soil{0.03, 0.25, 3.5}, {0.4, 0.2, 5}})
    for (const double roots : {0.01, 0.04, 0.08}) {
      Profile profile;
      std::vector<Rain> rest;
      double recharge = 0, passed = 0;
      int day = 0;
      for (const double rain : {0.012, 0.005, 0.015, 0.002, 0.007, 0.011}) {
        for (const int end = day + 25; day < end; ++day) {
          move_waves(profile, soil, rules, rain, 1);
          take_up(profile, soil, rules, {DEMAND / roots, roots, 0}, 1);
          recharge += cut(profile, DEPTH);
        }
        rest.push_back({std::max(rain - DEMAND, 0.0), double(day)});
        passed += 25 * rest.back().rate;
        EXPECT_NEAR(recharge, exact_recharge(soil, rest, DEPTH, day), 0.02 * passed)
            << "roots of " << roots << ", day " << day;
      }
    }
}

TEST(KinematicWaves, LoseNoWater) {
  std::mt19937 random(7);
  const auto number = [&](double from, double to) {
    return from + (to - from) * double(random()) / double(std::mt19937::max());
  };
  for (int column = 0; column < 2000; ++column) {
    const Soil soil{std::pow(10, number(-9, 4)), number(0.01, 0.5), number(1, 12)};
    const WaveRules rules{int(random() % 20) + 1,
                          soil.conductivity * std::pow(10, number(-12, -2))};
    const double day = number(0.01, 10) / soil.conductivity;
    Profile profile;
    if (column % 4 == 0) make_steady(profile, soil, number(0, 1) * soil.conductivity, 10);
    double entered = water_above(profile, 1E30), recharge = 0;
    for (int step = 0; step < 50; ++step) {
      const double rate = random() % 3 == 0 ? 0 : number(0, 1) * soil.conductivity;
      const double table = random() % 10 == 0 ? 0 : number(0, 20);
      const double taken = move_waves(profile, soil, rules, rate, day);
      recharge += cut(profile, table);
      const Roots roots{number(0, 0.1) * soil.capacity / day, std::min(table, number(0, 5)),
                        number(0, 0.3) * soil.capacity};
      const double used = column % 2 == 0 ? take_up(profile, soil, rules, roots, day) : 0;
      entered += taken * day - used;
      const double stored = water_above(profile, 1E30);
      ASSERT_NEAR(taken, rate, rules.tolerance);
      ASSERT_NEAR(entered, recharge + stored, 1E-12 * (1 + entered)) << column << ' ' << step;
      ASSERT_GE(stored, 0);
      ASSERT_TRUE(profile.empty() || profile.front().depth <= table);
    }
  }
}

}  // namespace
