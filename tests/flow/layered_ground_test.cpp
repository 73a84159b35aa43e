// Sand over gravel, as users run it: coarse closure criteria and few outer iterations.

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <vector>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

namespace {

using Row = std::vector<double>;

std::string cells(const Row& values, double more = 0) {
  std::string text = "INTERNAL 1 (FREE) -1\n";
  for (const double value : values) text += std::to_string(value + more) + " ";
  return text;
}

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
