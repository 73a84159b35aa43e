// Sand over gravel, as users run it: coarse closure criteria and few outer iterations.

#include <algorithm>
#include <cmath>
#include <numeric>
#include <sstream>
#include <string>
#include <vector>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

namespace {

using Row = std::vector<double>;

/// Cells of 100 x 100 in a row. Sand lies on gravel, and the joint of both follows the land.
struct Ground {
  Row joint;
  double sand, gravel;  ///< thickness
  bool always_full;     ///< the gravel
  double sand_K, gravel_K;

  Model model(double outlet, const std::vector<std::string>& periods = {"1 1 1 SS"}) const {
    const std::string others = std::to_string(joint.size() - 1) + "*1";
    ModelGrid grid;
    grid.layers = 2;
    grid.periods = periods;
    grid.ibound = {
        "INTERNAL 1 (FREE) -1\n" + std::string(outlet > joint[0] ? "-1 " : "0 ") + others,
        "INTERNAL 1 (FREE) -1\n-1 " + others};
    Row heads = joint;
    for (double& head : heads) head += sand;
    heads[0] = outlet;
    grid.heads = cells(heads);
    Model model(grid);
    std::string dis = "2 1 " + std::to_string(joint.size()) + " " + std::to_string(periods.size()) +
                      " 4 2\n0 0\nCONSTANT 100\nCONSTANT 100\n" + cells(joint, sand) + "\n" +
                      cells(joint) + "\n" + cells(joint, -gravel) + "\n";
    for (const std::string& period : periods) dis += period + "\n";
    model.write("model.dis", dis);
    const bool stores = periods[0].find("TR") != std::string::npos;
    const auto layer = [&](double K, bool has_water_table) {
      return "CONSTANT " + std::to_string(K) + "\nCONSTANT 5\n" +
             (stores ? "CONSTANT 1E-5\n" : "") +
             (stores && has_water_table ? "CONSTANT 0.1\n" : "");
    };
    model.package("LPF", std::string("50 -888 0\n1 ") + (always_full ? "0" : "1") +
                             "\n0 0\n1 1\n0 0\n0 0\n" + layer(sand_K, true) +
                             layer(gravel_K, !always_full));
    return model;
  }

  /// Where water seeps down easily it stands as high in the sand as in the gravel, or not at all.
  /// All that comes in above a face flows through it. So the heads follow one by one, from the
  /// outlet up: a layer with depths a and b of water beside the face conducts 2 K a b / (a + b).
  Row heads(double outlet, const Row& comes_in) const {
    Row heads{outlet};
    for (std::size_t i = 1; i < joint.size(); ++i) {
      double flow = 0;
      for (std::size_t k = i; k < joint.size(); ++k) flow += comes_in[k];
      const auto conducts = [](double K, double a, double b) {
        return a > 0 && b > 0 ? 2 * K * a * b / (a + b) : 0;
      };
      const auto in_sand = [&](std::size_t k, double head) {
        return std::min(head - joint[k], sand);
      };
      const auto in_gravel = [&](std::size_t k, double head) {
        return always_full ? gravel : std::min(head - joint[k] + gravel, gravel);
      };
      const double lower = heads[i - 1];
      double low = lower - 100, high = lower + 100;
      for (int n = 0; n < 60; ++n) {
        const double head = (low + high) / 2;
        const double C = conducts(sand_K, in_sand(i - 1, lower), in_sand(i, head)) +
                         conducts(gravel_K, in_gravel(i - 1, lower), in_gravel(i, head));
        (C * (head - lower) < flow ? low : high) = head;
      }
      heads.push_back(high);
    }
    return heads;
  }
};

std::string pcg(int calls, double closure, double damping = 1) {
  return std::to_string(calls) + " 50 1\n" + std::to_string(closure) + " 0.01 1 2 0 0 " +
         std::to_string(damping) + "\n";
}

}  // namespace

// Rain seeps through the sand at once, and the gravel carries it to the outlet. Heads start at the
// land, so that all other water has to leave first.
TEST(LayeredGround, CarriesItsRainInTheGravel) {
  const struct {
    const char* what;
    Ground ground;
    double outlet;
    Row comes_in;  ///< as rain; less than 0 is pumped from the gravel
    int calls;     ///< of the solver, at most
  } cases[] = {{"steep slope", {{0, 35, 80}, 4, 6, false, 2, 4}, -1, {0, 5, 5}, 10},
               {"confined, far below", {{0, 0, 4}, 15, 60, true, 8, 8}, -40, {0, 0, 12}, 10},
               {"water table far below", {{0, 0, 4}, 15, 60, false, 8, 8}, -40, {0, 0, 12}, 10},
               {"thin sand", {{0, 8, 18, 25, 37, 44}, 0.4, 80, true, 12, 9}, -9, Row(6, 1.5), 10},
               {"wells drain the sand", {Row(9, 0), 20, 40, true, 0.15, 0.3}, 17, Row(9, -9), 20}};
  for (const auto& c : cases)
    for (const double closure : {1E-5, 1E-3}) {
      SCOPED_TRACE(c.what + (" " + std::to_string(closure)));
      Model model = c.ground.model(c.outlet);
      std::string wells;
      Row rain;
      for (std::size_t i = 0; i < c.comes_in.size(); ++i) {
        rain.push_back(std::max(c.comes_in[i], 0.0) / 1E4);
        wells += "2 1 " + std::to_string(i + 1) + " " +
                 std::to_string(std::min(c.comes_in[i], 0.0)) + "\n";
      }
      const std::string count = std::to_string(rain.size());
      model.package("RCH", "1 0\n0\n" + cells(rain) + "\n");
      model.package("WEL", count + " 0\n" + count + "\n" + wells);
      model.package("PCG", pcg(c.calls, closure));
      model.run_well();
      Row gravel = model.heads();
      gravel.erase(gravel.begin(), gravel.begin() + std::ptrdiff_t(rain.size()));
      EXPECT_THAT(gravel, testing::Pointwise(testing::DoubleNear(0.005),
                                             c.ground.heads(c.outlet, c.comes_in)));
    }
}

// Two years by months, each with half a year of rain on a steep slope. All of it comes in, no cell
// is dry at the end of a month, and a coarse criterion moves no head by more than ten times
// itself.
TEST(LayeredGround, HasItsSeasonsWithAnyClosure) {
  constexpr int MONTHS = 24;
  const struct {
    int calls;  ///< at most
    double closure, damping;
  } solvers[] = {{30, 1E-5, 1}, {30, 1E-4, 1}, {30, 1E-3, 1}, {20, 1E-3, 0.6}};
  Ground ground{{}, 5, 7, false, 10, 3};
  for (int i = 0; i < 20; ++i) ground.joint.push_back(12 * i + 5 * std::sin(2.0 * i));
  std::string rain = "1 50\n";
  for (int month = 0; month < MONTHS; ++month)
    rain += month % 12 < 6 ? "0\nCONSTANT 0.002\n" : "0\nCONSTANT 0\n";
  std::vector<SavedRecord> strict;
  for (const auto& [calls, closure, damping] : solvers) {
    SCOPED_TRACE(std::to_string(closure) + " " + std::to_string(damping));
    Model model = ground.model(1, std::vector<std::string>(MONTHS, "30 1 1 TR"));
    model.package("RCH", rain);
    model.package("PCG", pcg(calls, closure, damping));
    model.run_well();
    for (const SavedRecord& flows : model.saved_flows()) {
      if (flows.text != "RECHARGE") continue;
      const double rains = (flows.period - 1) % 12 < 6 ? 19 * 0.002 * 1E4 : 0;
      EXPECT_NEAR(std::accumulate(flows.values.begin(), flows.values.end(), 0.0), rains, 1E-3);
    }
    const std::vector<SavedRecord> saved = model.saved_heads();
    if (strict.empty()) strict = saved;
    ASSERT_EQ(saved.size(), std::size_t(2 * MONTHS));
    for (std::size_t n = 0; n < saved.size(); ++n) {
      EXPECT_THAT(saved[n].values, testing::Each(testing::Ge(-7)));
      EXPECT_THAT(saved[n].values,
                  testing::Pointwise(testing::DoubleNear(10 * closure), strict[n].values));
    }
  }
}

// Rain falls on a terrace, 3 above a pool. 0.2 a day and more could seep down where it falls, so
// that none of it runs off into the pool.
TEST(LayeredGround, TakesTheRainBesideAPool) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.top = 80;
  grid.bottoms = {60, 0};
  grid.layer_heads = {"CONSTANT 78", "CONSTANT 45"};
  Model model(grid);
  model.write("model.dis",
              changed(model.read("model.dis"), "CONSTANT 60\n", cells({66, 60}) + "\n"));
  const std::string properties = "CONSTANT 40\nCONSTANT 0.2\n";
  model.package("LPF", two_layers(properties, properties));
  model.package("GHB", "2 0\n2\n2 1 1 30 4000\n1 1 2 63 1E5\n");
  model.package("RCH", "1 0\n0\nINTERNAL 1 (FREE) -1\n0.0015 0\n");
  model.package("PCG", pcg(20, 1E-4));
  model.run_well();
  EXPECT_NEAR(model.flows("FLOW LOWER FACE")[0], 15, 0.01);
}

// The ground drains through a clay into gravel that is nearly empty, and then gets rain for years.
// A clay of 0.001 a day passes little of it as water thinner than a hair. More has to stand on the
// clay: rain / 0.001 above the gravel in the clay's middle, and as much again in the sand, where
// half the sand's own resistance adds 0.003 x 4 / 2 / 2.
TEST(LayeredGround, LetsRainThroughClayBetweenDryLayers) {
  const struct {
    double rain;
    Row heads;
  } cases[] = {{0.0005, {50, 48, 43, 35.01}}, {0.003, {54.003, 51, 43, 35.06}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rain);
    ModelGrid grid;
    grid.layers = 4;
    grid.delr = grid.delc = 100;
    grid.top = 60;
    grid.bottoms = {50, 48, 43, 30};
    grid.heads = "CONSTANT 58";
    grid.periods = {"100 3 1 TR", "1E5 2 1 TR"};
    Model model(grid);
    const std::string sand = "CONSTANT 10\nCONSTANT 2\nCONSTANT 1E-5\nCONSTANT 0.15\n",
                      clay = "CONSTANT 0.05\nCONSTANT 0.001\nCONSTANT 1E-5\nCONSTANT 0.05\n";
    model.package("LPF", "50 -888 0\n1 1 1 0\n4*0\n4*1\n4*0\n4*0\n" + sand + clay + sand +
                             "CONSTANT 10\nCONSTANT 2\nCONSTANT 1E-5\n");
    model.package("GHB", "1 0\n1\n4 1 1 35 500\n-1\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0\n0\nCONSTANT " + std::to_string(c.rain) + "\n");
    model.package("PCG", pcg(20, 1E-4));
    model.run_well();
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-3), c.heads));
  }
}

// Sand gives its rain to a thin clay. Flows are for a unit area, and half of each layer's water
// lies in their way to the next one.
TEST(LayeredGround, RestsOnClayThatDrains) {
  constexpr double NONE = -999;
  // The first clay gets films, and lets all fall onto a gravel with a water table. Below that one
  // the last gravel is full, and leaves to a head of 60 through 0.7 x 14.
  const double last = 60 + 0.0004 * 2500 / 9.8;
  const double gravel = 58 + (last - 58 + 0.0004 * 7 / 0.2) / (1 - 0.0004 / 2 / 6);
  // The second clay takes the rain of two cells. A half comes from the side, with a depth of b
  // there and next to none above the clay: 2 x b / 2 x b = 0.0005 x 25.
  const double b = std::sqrt(0.0125);
  // The head in the third clay rests at its top, below water that stands in the sand. So it gives
  // 70 - 69 through half the clay, half the gravel, and 60 x 23 to the side. The sand has rain on
  // two cells, and passes on 6 x (a + b) / 2 x (a - b) between depths of a and b.
  const double taken = 1 / ((1 / 0.0015 + 11.5 / 6) / 1E4 + 1 / 1380.0);
  const double a2 = 0.5 * 0.5 + (20 - taken) / 3, b2 = a2 - (taken - 10) / 3;
  const struct {
    const char* what;
    double width;
    Row bottoms;
    std::vector<std::string> ibound;
    Row starts;
    const char* types;  ///< 0 is always full
    std::vector<const char*> K;
    double rain;
    Row heads;
  } cases[] = {{"below films",
                50,
                {77, 73, 72, 58, 44},
                {"1 0", "1 0", "1 0", "1 0", "1 -1"},
                {80, 80, 80, 75, 60},
                "1 1 0 1 1",
                {"1 0.3", "10 1", "2 2", "60 6", "0.7 0.2"},
                0.0004,
                {77, NONE, 73, NONE, 72.0001, NONE, gravel, NONE, last, 60}},
               {"beside a film",
                5,
                {70, 68, 40},
                {"1 1", "1 0", "-1 0"},
                {80, 78, 67},
                "1 0 1",
                {"2 0.5", "0.002 0.002", "60 6"},
                0.0005,
                {70, 70 + b, 68.5, NONE, 67, NONE}},
               {"with its head at the top",
                100,
                {70, 68, 45},
                {"-1 1 1 0", "0 0 1 0", "0 0 1 -1"},
                {70.5, 80, 69},
                "1 1 1",
                {"6 0.5", "0.0015 0.0015", "60 6"},
                0.001,
                {70.5, 70 + std::sqrt(a2), 70 + std::sqrt(b2), NONE, NONE, NONE, 70, NONE, NONE,
                 NONE, 69 + taken / 1380, 69}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::size_t layers = c.bottoms.size();
    const std::string all = std::to_string(layers);
    ModelGrid grid;
    grid.layers = int(layers);
    grid.columns = int(c.heads.size() / layers);
    grid.delr = grid.delc = c.width;
    grid.top = 80;
    grid.bottoms = c.bottoms;
    std::string lpf = std::string("50 -888 0\n") + c.types + "\n" + all + "*2\n" + all + "*1\n" +
                      all + "*0\n" + all + "*0\n";
    for (std::size_t k = 0; k < layers; ++k) {
      grid.ibound.push_back("INTERNAL 1 (FREE) -1\n" + c.ibound[k]);
      grid.layer_heads.push_back("CONSTANT " + std::to_string(c.starts[k]));
      std::istringstream K(c.K[k]);
      for (std::string value; K >> value;) lpf += "CONSTANT " + value + "\n";
    }
    Model model(grid);
    model.package("LPF", lpf);
    model.package("RCH", "3 0\n0\nCONSTANT " + std::to_string(c.rain) + "\n");
    model.package("PCG", pcg(10, 1E-4));
    model.run_well();
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-3), c.heads));
  }
}

// A well begins to pump from the clay between two sands, or a river that has cut into the clay
// falls. What the heads tell of the water in storage makes up for what leaves.
TEST(LayeredGround, KeepsItsBalanceWhileClayDrains) {
  const struct {
    const char* what;
    double width;
    int columns;
    Row tops;  ///< and the bottom
    const char* sand;
    std::pair<const char*, const char*> outlet;
    double (*takes)(double head);
  } cases[] = {{"well",
                200,
                3,
                {35, 30, 10, 0},
                "1 1 1",
                {"WEL", "1 0\n0\n1\n2 1 1 -50\n"},
                [](double) { return 50.0; }},
               {"river",
                50,
                4,
                {65, 60, 20, 0},
                "0 1 1 1",
                {"RIV", "1 0\n1\n2 1 1 58 60 38\n1\n2 1 1 50 60 38\n"},
                [](double head) { return 60 * (head - 50); }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ModelGrid grid;
    grid.layers = 3;
    grid.columns = c.columns;
    grid.delr = grid.delc = c.width;
    grid.top = c.tops[0];
    grid.bottoms = {c.tops[1], c.tops[2], c.tops[3]};
    grid.ibound = {std::string("INTERNAL 1 (FREE) -1\n") + c.sand, "CONSTANT 1", "CONSTANT 1"};
    for (int k = 0; k < 3; ++k)
      grid.layer_heads.push_back("CONSTANT " + std::to_string(c.tops[std::size_t(k)] - 1));
    grid.periods = {"1 1 1 SS", "30 1 1 TR"};
    Model model(grid);
    const std::string stores = "CONSTANT 1E-5\nCONSTANT 0.2\n";
    model.package("LPF", "50 -888 0\n1 1 1\n0 0 0\n1 1 1\n0 0 0\n0 0 0\nCONSTANT 40\nCONSTANT 4\n" +
                             stores + "CONSTANT 0.01\nCONSTANT 0.0003\n" + stores +
                             "CONSTANT 5\nCONSTANT 0.5\n" + stores);
    model.package("RCH", "3 0\n1\nCONSTANT 0.0014\n1\nCONSTANT 0.0007\n");
    model.package("GHB", "1 0\n1\n3 1 1 " + std::to_string(c.tops[2] - 2) + " 60\n-1\n");
    model.package(c.outlet.first, c.outlet.second);
    model.package("PCG", pcg(60, 1E-3));
    model.run_well();
    const std::vector<SavedRecord> saved = model.saved_heads();
    ASSERT_EQ(saved.size(), 6U);
    const double area = c.width * c.width;
    double released = 0;
    for (std::size_t k = 0; k < 3; ++k) {
      const double top = c.tops[k], thickness = top - c.tops[k + 1];
      const auto water = [&](double head) {
        return 0.2 * std::min(head - top, 0.0) + 1E-5 * thickness * std::max(head - top, 0.0);
      };
      for (std::size_t i = 0; i < saved[k].values.size(); ++i)
        if (saved[k].values[i] != -999)
          released += area * (water(saved[k].values[i]) - water(saved[k + 3].values[i])) / 30;
    }
    const double leaves = c.takes(saved[4].values[0]) + 60 * (saved[5].values[0] - (c.tops[2] - 2));
    EXPECT_NEAR(0.0007 * area * c.columns + released, leaves, 0.01);
  }
}
