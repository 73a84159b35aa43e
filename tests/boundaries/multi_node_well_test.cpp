#include <algorithm>
#include <cmath>
#include <sstream>

#include "boundaries/gwf2mnw17.hpp"
#include "support.hpp"

namespace {

constexpr double PI = 3.14159265358979;

TEST(CellToWellConductance, FollowsTheFormula) {
  // Cells of 100 x 100: the head of an isotropic cell is that at a radius of 0.28 x 100 / sqrt(2).
  // In the anisotropic one, 200 wide, it is 0.28 sqrt(400^2 + 50^2) / (2 + 1 / 2).
  const double r0 = 28 / std::sqrt(2.0), anisotropic_r0 = 0.28 * std::hypot(400, 50) / 2.5;
  const struct {
    const char* what;
    double along_rows, along_columns, radius, skin, loss, rate, exponent, resistance;
    double width = 100;
  } CASES[] = {
      {"radius", 50, 50, 0.1, 0, 0, -100, 0, std::log(r0 / 0.1) / (2 * PI * 50)},
      {"skin", 50, 50, 0.1, 3, 0, -100, 0, (std::log(r0 / 0.1) + 3) / (2 * PI * 50)},
      {"anisotropy", 10, 160, 0.1, 0, 0, 0, 0, std::log(anisotropic_r0 / 0.1) / (2 * PI * 40), 200},
      {"well loss", 50, 50, 0.1, 3, 0.001, -100, 2, std::log(r0 / 0.1) / (2 * PI * 50) + 3 + 0.1},
      {"no radius", 50, 50, 0, 3, 0, 0, 0, 1 / 50E3},
      {"radius beyond the cell", 50, 50, 20, 0, 0, 0, 0, 1 / 50E3},
      {"given conductance", 50, 50, -7, 3, 0, 0, 0, 1 / 7.0},
  };
  for (const auto& c : CASES) {
    WellNode node{};
    node.radius = c.radius;
    node.skin = c.skin;
    node.loss = c.loss;
    node.rate = c.rate;
    const double conductance =
        cell_to_well_conductance(node, {c.along_rows, c.along_columns}, c.width, 100, c.exponent);
    EXPECT_NEAR(conductance * c.resistance, 1, 1E-12) << c.what;
  }
  EXPECT_EQ(cell_to_well_conductance({}, {}, 100, 100, 0), 0);
}

/// One active cell in each of two layers, both with a node of the well. Layer 1 lies between heads
/// of 80 and 60, layer 2 beside a head of 80.
class TwoLayers {
 public:
  static constexpr double T1 = 500, T2 = 50, BETWEEN = 0.2;
  double C1, C2;  ///< between the cells and the well

  struct Rates {
    double upper, lower;
  };
  /// The rates at a water level in the well, from the balance of both cells:
  ///   T1 (80 - h1) + T1 (60 - h1) + BETWEEN (h2 - h1) + C1 (level - h1) = 0
  ///   T2 (80 - h2) + BETWEEN (h1 - h2) + C2 (level - h2) = 0
  Rates rates_at(double level) const {
    const double a = 2 * T1 + BETWEEN + C1, b = T2 + BETWEEN + C2;
    const double p = 140 * T1 + C1 * level, q = 80 * T2 + C2 * level;
    const double determinant = a * b - BETWEEN * BETWEEN;
    const double h1 = (p * b + q * BETWEEN) / determinant;
    const double h2 = (q * a + p * BETWEEN) / determinant;
    return {C1 * (level - h1), C2 * (level - h2)};
  }
  /// The total rate grows in proportion to the level.
  double level_for(double rate) const {
    const auto total = [this](double level) {
      const Rates rates = rates_at(level);
      return rates.upper + rates.lower;
    };
    return (rate - total(0)) / (total(1) - total(0));
  }
};

/// The layers as conductivities with this anisotropy, or as transmissivities and the leakance
/// between them.
std::string two_layer_input(const std::string& flow_package, const std::string& CHANI) {
  return flow_package == "LPF"
             ? "0 -888 0\n0 0\n0 0\n" + CHANI +
                   "\n0 0\n0 0\nCONSTANT 10\nCONSTANT 0.001\nCONSTANT 1\nCONSTANT 0.001\n"
             : "0 -888 0 1 1 0\n0 0\nCONSTANT 1\nCONSTANT 500\nCONSTANT 2E-5\nCONSTANT 50\n";
}

/// Three columns, 100 wide, of two layers that are 50 thick.
ModelGrid two_layer_grid() {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 3;
  grid.delr = grid.delc = 100;
  grid.top = 100;
  grid.bottoms = {50, 0};
  return grid;
}

/// A model of these two layers with the input of its wells.
class WellModel : public Model {
 public:
  explicit WellModel(const std::string& wells,
                     const std::vector<std::string>& periods = {"1 1 1 SS"},
                     const std::string& flow_package = "LPF", const std::string& CHANI = "1 1")
      : Model(grid(periods)) {
    package(flow_package, two_layer_input(flow_package, CHANI));
    package("PCG", "50 50 1\n1E-5 1E-2 1 2 0 0 1\n");
    package("MNW1", wells);
  }

  struct NodeLine {
    std::string site;
    double row, cell, time, rate, level, head, quality;
  };
  /// The lines of the file about nodes that hold results.
  std::vector<NodeLine> node_lines() const {
    std::vector<NodeLine> lines;
    std::istringstream file(read("nodes"));
    for (std::string line; std::getline(file, line);) {
      std::istringstream words(line);
      NodeLine node;
      if (words >> node.site >> node.row >> node.cell >> node.time >> node.rate >> node.level >>
          node.head >> node.quality)
        lines.push_back(node);
    }
    return lines;
  }

 private:
  static ModelGrid grid(const std::vector<std::string>& periods) {
    ModelGrid grid = two_layer_grid();
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 -1", "INTERNAL 1 (FREE) -1\n-1 1 0"};
    grid.heads = "INTERNAL 1 (FREE) -1\n80 80 60";
    grid.periods = periods;
    return grid;
  }
};

TEST(MultiNodeWells, ShareTheirRateThroughOneLevel) {
  const double R = 28 / std::sqrt(2.0), R4 = 28 * std::sqrt(5.0) / 3;
  const TwoLayers layers{2 * PI * 500 / std::log(R / 0.1), 2 * PI * 50 / std::log(R / 0.2)};
  // Four times as conductive along columns, and so twice around the well
  const TwoLayers columns{2 * PI * 1000 / std::log(R4 / 0.1), 2 * PI * 100 / std::log(R4 / 0.2)};
  const struct {
    const char *what, *records;
    double level;
    const char* flow_package = "LPF";
    const char* CHANI = "1 1";
    const TwoLayers* aquifer = nullptr;  ///< if other than `layers`
  } CASES[] = {
      {"withdrawal", "1 1 2 -400 -1 0.1\n2 1 2 -600 -1 0.2 MN\n", layers.level_for(-1000)},
      {"the same with given transmissivities", "1 1 2 -400 -1 0.1\n2 1 2 -600 -1 0.2 MN\n",
       layers.level_for(-1000), "BCF6"},
      {"the same in anisotropic layers", "1 1 2 -400 -1 0.1\n2 1 2 -600 -1 0.2 MN\n",
       columns.level_for(-1000), "LPF", "4 4", &columns},
      {"injection", "1 1 2 1000 -1 0.1\n2 1 2 0 -1 0.2 MN\n", layers.level_for(1000)},
      {"flow between the layers", "1 1 2 0 -1 0.1\n2 1 2 0 -1 0.2 MN\n", layers.level_for(0)},
      {"withdrawal down to a limit", "1 1 2 -9000 -1 0.1 0 55\n2 1 2 0 -1 0.2 MN\n", 55},
      {"the same as a drawdown", "1 1 2 0 -1 0.1 0 7 62 DD\n2 1 2 -9000 -1 0.2 MN\n", 55},
      {"injection up to a limit", "1 1 2 9000 -1 0.1 0 90\n2 1 2 0 -1 0.2 MN\n", 90},
      {"limit beyond all heads", "1 1 2 -9000 -1 0.1 0 85\n2 1 2 0 -1 0.2 MN\n",
       layers.level_for(0)},
      {"limit above the level to come, and more flow between the layers than it is asked for",
       "1 1 2 -1 -1 0.1 0 75\n2 1 2 0 -1 0.2 MN\n", layers.level_for(0)},
  };
  for (const auto& c : CASES) {
    SCOPED_TRACE(c.what);
    WellModel model("2 50 0\nSKIN\nFILE:nodes BYNODE 61 ALLTIME\n2\n" + std::string(c.records),
                    {"1 1 1 SS"}, c.flow_package, c.CHANI);
    model.run_well();
    const TwoLayers::Rates rates = (c.aquifer ? *c.aquifer : layers).rates_at(c.level);
    const std::vector<double> flows = model.flows("MNW");
    EXPECT_NEAR(flows[1], rates.upper, 0.01);
    EXPECT_NEAR(flows[4], rates.lower, 0.01);
    EXPECT_NEAR(model.node_lines().at(1).level, c.level, 1E-4);
    EXPECT_NEAR(model.budget("MNW").in - model.budget("MNW").out, rates.upper + rates.lower, 0.01);
    EXPECT_NEAR(model.discrepancy(), 0, 0.01);
  }
}

TEST(MultiNodeWells, StopAndStartWithTheirCutOffs) {
  const double R = 28 / std::sqrt(2.0);
  const TwoLayers layers{2 * PI * 500 / std::log(R / 0.1), 2 * PI * 50 / std::log(R / 0.2)};
  // At a limit of 55 the well has 71 % of its rate, and all of it once the heads have recovered. It
  // stops below 80 %, but not below 60 %. The last period has no wells.
  for (const std::string stops_below : {"80", "60"}) {
    WellModel model("2 50 0\nSKIN\nFILE:nodes BYNODE 61 ALLTIME\n2\n1 1 2 -9000 -1 0.1 0 55 %CUT:" +
                        stops_below + " 95\n2 1 2 0 -1 0.2 MN\n-1\n0\n",
                    {"1 3 1 SS", "1 1 1 SS", "1 1 1 SS"});
    model.run_well();
    EXPECT_EQ(model.budget("MNW").out, 0);
    const auto lines = model.node_lines();
    ASSERT_EQ(lines.size(), 8U);
    const TwoLayers::Rates limited = layers.rates_at(55);
    const TwoLayers::Rates resting = layers.rates_at(layers.level_for(0));
    for (std::size_t step = 0; step < 4; ++step) {
      const TwoLayers::Rates& rates = step % 2 == 1 && stops_below == "80" ? resting : limited;
      EXPECT_NEAR(lines[2 * step].rate, rates.upper, 0.01) << stops_below << ' ' << step;
      EXPECT_NEAR(lines[2 * step + 1].rate, rates.lower, 0.01) << stops_below << ' ' << step;
    }
  }
}

TEST(MultiNodeWells, SettleWithAStrongWellLoss) {
  // At the limit the head's distance from it is (resistance + loss x rate^2) x rate. The second
  // well takes so little that the solver is content with the first heads.
  for (const auto& [desired, loss] : {std::pair(-9000, 1E-8), std::pair(-1, 1E9)}) {
    std::ostringstream wells;
    wells << "1 50 0\nNONLINEAR: 3\nFILE:nodes BYNODE 61 ALLTIME\n1\n"
          << "1 1 2 " << desired << " -1 0.1 0 55 60 CP:" << loss << '\n';
    WellModel model(wells.str());
    model.run_well();
    const auto node = model.node_lines().at(0);
    const double resistance = std::log(28 / std::sqrt(2.0) / 0.1) / (2 * PI * 500);
    EXPECT_NEAR(node.level, 55, 1E-6) << loss;
    EXPECT_NEAR(node.level - node.head, (resistance + loss * node.rate * node.rate) * node.rate,
                1E-3)
        << loss;
  }
}

// Two equal cells of conductivity 0.1 get 10 - h from beside. Their wells stand at -50 and draw
// C h (h + 50): the conductance follows the water table h above the bottom, and each head asks for
// quite another.
TEST(MultiNodeWells, RestAtTheirLimitBesideLittleWater) {
  ModelGrid grid;
  grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.top = 20;
  grid.bottoms = {0};
  grid.heads = "CONSTANT 10";
  Model model(grid);
  model.package("LPF", "0 -888 0\n1\n0\n1\n0\n0\nCONSTANT 0.1\nCONSTANT 1\n");
  model.package("GHB", "2 0\n2\n1 1 1 10 1\n1 1 2 10 1\n");
  model.package("PCG", "50 20 1\n1E-8 1E-8 1 0 0 0 1\n");
  model.package("MNW1", "2 0 0\nSKIN\n2\n1 1 1 -9.5 -1 0.1 0 -50\n1 1 2 -9.5 -1 0.1 0 -50\n");
  model.run_well();
  const double C = 2 * PI * 0.1 / std::log(28 / std::sqrt(2.0) / 0.1), b = 50 * C + 1;
  EXPECT_NEAR(model.heads()[0], (std::sqrt(b * b + 40 * C) - b) / (2 * C), 1E-5);
}

// The upper layer drains, so that its boundary gives 5 x 8. The well takes that and the rain: 40
// from each cell pass on through the transmissivity of 500.
TEST(MultiNodeWells, AtTheirLimitTakeWhatThereIs) {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 7;
  grid.delr = grid.delc = 200;
  grid.bottoms = {-10, -20};
  grid.heads = "CONSTANT -2";
  Model model(grid);
  const std::string properties = "CONSTANT 50\nCONSTANT 0.1\n";
  model.package("LPF", "50 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\n" + properties + properties);
  model.package("GHB", "1 0\n1\n1 1 1 -2 5\n");
  model.package("RCH", "3 0\n1 1\nCONSTANT 0.001\n");
  model.package("PCG", "100 50 1\n1E-6 1E-4 1 0 0 0 1\n");
  model.package("MNW1", "2 0 0\nSKIN\n2\n1 1 2 -420 -1 0.15 0 -15\n2 1 2 0 -1 0.15 0 MN\n");
  model.run_well();
  const double well = -15 + 320 * std::log(56 / std::sqrt(2.0) / 0.15) / (2 * PI * 500);
  const std::vector<double> expected{well + 0.16, well,        well + 0.4, well + 0.72,
                                     well + 0.96, well + 1.12, well + 1.2};
  EXPECT_THAT(model.saved_heads().back().values,
              testing::Pointwise(testing::DoubleNear(1E-4), expected));
}

// Between specified heads, 2 or 3 above the base of the upper layer. Its conductance follows the
// water table, so that a fixed share of the rate would empty the cell. What comes from both sides
// leaves through the well, which has one level.
TEST(MultiNodeWells, DontEmptyCellsThatCanGiveTheirShare) {
  const double K = 10, shape = 2 * PI / std::log(28 / std::sqrt(2.0) / 0.2);
  const struct { double water, lower_K, rate; } CASES[] = {{2, 10, 2000}, {3, 5, 2000}};
  for (const auto& [water, lower_K, rate] : CASES)
    for (const char* solver : {"PCG", "SIP"}) {
      SCOPED_TRACE(std::to_string(water) + " " + solver);
      ModelGrid grid = two_layer_grid();
      grid.ibound.assign(2, "INTERNAL 1 (FREE) -1\n-1 1 -1");
      grid.heads = "CONSTANT " + std::to_string(50 + water);
      Model model(grid);
      model.package("LPF",
                    "50 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\nCONSTANT 10\nCONSTANT 1E-9\nCONSTANT " +
                        std::to_string(lower_K) + "\nCONSTANT 1E-9\n");
      model.package(solver, solver == std::string("PCG") ? "50 50 1\n1E-6 1E-5 1 2 0 0 1\n"
                                                         : "500 5\n1 1E-6 1 0 1\n");
      model.package(
          "MNW1", "2 50\nSKIN\n2\n1 1 2 -" + std::to_string(rate) + " -1 0.2\n2 1 2 0 -1 0.2 MN\n");
      model.run_well();
      const std::vector<double> heads = model.heads(), flows = model.flows("MNW");
      const double left = heads[1] - 50, comes = 2 * K * 2 * left * water / (left + water);
      EXPECT_GT(left, 0.1);
      EXPECT_NEAR(-flows[1], comes * (water - left), 0.01);
      EXPECT_NEAR(flows[1] + flows[4], -rate, 1E-3);
      EXPECT_NEAR(heads[1] + flows[1] / (shape * K * left),
                  heads[4] + flows[4] / (shape * lower_K * 50), 2E-3);
    }
}

// At first the well wants half of its rate from each layer, more than the upper one can give. What
// it gets comes from the next column, through the upper layer's water and the 10 of the lower one.
TEST(MultiNodeWells, KeepThinWaterInASteadyState) {
  const double K = 7, rate = 310;
  ModelGrid grid = two_layer_grid();
  grid.columns = 4;
  grid.delr = grid.delc = 10;
  grid.top = 21;
  grid.bottoms = {10, 0};
  grid.ibound.assign(2, "INTERNAL 1 (FREE) -1\n1 1 1 -1");
  grid.heads = "CONSTANT 20";
  Model model(grid);
  model.package(
      "LPF", "0 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\nCONSTANT 7\nCONSTANT 1\nCONSTANT 7\nCONSTANT 1\n");
  model.package("PCG", "50 50 1\n1E-5 1E-3 1 2 0 0 1\n");
  model.package("MNW1", "2 0\nSKIN\n2\n1 1 1 -310 -1 0.05\n2 1 1 0 -1 0.05 MN\n");
  model.run_well();
  const std::vector<double> h = model.heads();
  const double here = h[0] - 10, beside = h[1] - 10;
  const double upper = 2 * K * here * beside / (here + beside) * (h[1] - h[0]);
  EXPECT_GT(here, 1);
  EXPECT_NEAR(upper + K * 10 * (h[5] - h[4]), rate, 0.1);
}

// The well joins a head of 90 beside its upper cell to a wide layer that only a bed of conductance
// 20 holds at 80, four cells away: its head answers the well far more than the next cells tell.
TEST(MultiNodeWells, SettleInGroundThatGivesWay) {
  const double T = 5000, C = 1000, bed = 20;
  const double upper = 1 / T + 1 / C, lower = 1 / C + 4 / T + 1 / bed;  // resistances
  for (const double rate : {0.0, -30.0}) {
    ModelGrid grid = two_layer_grid();
    grid.columns = 6;
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 0 0 0 0", "CONSTANT 1"};
    grid.heads = "CONSTANT 90";
    Model model(grid);
    model.package("LPF",
                  "50 -888 0\n0 0\n0 0\n1 1\n0 0\n0 0\nCONSTANT 100\nCONSTANT 1E-12\n"
                  "CONSTANT 100\nCONSTANT 1E-12\n");
    model.package("GHB", "1 0\n1\n2 1 6 80 20\n");
    model.package("PCG", "20 50 1\n1E-5 1E-3 1 2 0 0 1\n");
    model.package("MNW1", "2 50\nSKIN\n2\n1 1 2 " + std::to_string(rate) +
                              " -1 -1000\n2 1 2 0 -1 -1000 MN\n");
    model.run_well();
    const double level = (90 / upper + 80 / lower + rate) / (1 / upper + 1 / lower);
    const std::vector<double> flows = model.flows("MNW");
    EXPECT_NEAR(flows[1], (level - 90) / upper, 0.01) << rate;
    EXPECT_NEAR(flows[7], (level - 80) / lower, 0.01) << rate;
  }
}

// The cells of the upper layer are joined to nothing but their wells. These take 30 and 50 of the
// rain, and give the rest to the lower layer, which only a bed of conductance 2 holds at 60. So far
// from it all levels have to rise together.
TEST(MultiNodeWells, FindTheirLevelsTogetherWithTheHeads) {
  const double T = 400, C = 1000, rain = 200, bed = 2, taken[] = {30, 50};
  const double left = 60 + (2 * rain - taken[0] - taken[1]) / bed;
  const double right = left + (rain - taken[1]) / T;
  const double expected[] = {left + (rain - taken[0]) / C + rain / C,
                             right + (rain - taken[1]) / C + rain / C, left, right};
  for (const char* solver : {"PCG", "GMG"}) {
    ModelGrid grid = two_layer_grid();
    grid.columns = 2;
    grid.heads = "CONSTANT 55";
    Model model(grid);
    model.package("LPF",
                  "0 -888 0\n0 0\n0 0\n1 1\n0 0\n0 0\nCONSTANT 1E-12\nCONSTANT 1E-12\n"
                  "CONSTANT 8\nCONSTANT 1E-12\n");
    model.package("GHB", "1 0\n1\n2 1 1 60 2\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0.02\n");
    model.package(solver, solver == std::string("PCG") ? "4 50 1\n1E-5 1E-3 1 2 0 0 1\n"
                                                       : "1E-5 50 1E-5 4\n1 0 0\n0 0\n");
    model.package("MNW1",
                  "4 50\nSKIN\n4\n1 1 1 -30 -1 -1000\n2 1 1 0 -1 -1000 MN\n"
                  "1 1 2 -50 -1 -1000\n2 1 2 0 -1 -1000 MN\n");
    model.run_well();
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-3), expected)) << solver;
  }
}

TEST(MultiNodeWells, PumpWithoutAnyIterationsForTheirLevel) {
  WellModel model("1 50 0 0\nSKIN\nFILE:nodes BYNODE 61 ALLTIME\n1\n1 1 2 -400 -1 0.1\n");
  model.run_well();
  const auto node = model.node_lines().at(0);
  const double resistance = std::log(28 / std::sqrt(2.0) / 0.1) / (2 * PI * 500);
  EXPECT_NEAR(model.budget("MNW").out, 400, 1E-3);
  EXPECT_NEAR(node.head - node.level, 400 * resistance, 1E-4);
}

// Beside a specified head two layers of conductivity 1 and 20 give a well 1 and 20 parts of 21. It
// has its rate even where the iterations end before its level is found.
TEST(MultiNodeWells, ShareTheirRateAlsoWithFewIterations) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 10;
  grid.bottoms = {-10, -20};
  grid.ibound.assign(2, "INTERNAL 1 (FREE) -1\n-1 1");
  const struct {
    std::string solver, limit;
    double tolerance;
  } CASES[] = {{"1 50 1\n1E-6 1E-6 1 2 0 0 1\n", "", 1E-2},
               {"90 50 1\n1E-7 1E-6 1 2 0 0 0.5\n", " 0 3", 1E-2}};
  for (const auto& [solver, limit, tolerance] : CASES) {
    Model model(grid);
    model.package("LPF",
                  "50 0 0\n0 0\n0 0\n1 1\n0 0\n0 0\nCONSTANT 1\nCONSTANT 1E-9\nCONSTANT 20\n"
                  "CONSTANT 1E-9\n");
    model.package("PCG", solver);
    model.package("MNW1", "2 50" + limit + "\nSKIN\n2\n1 1 2 -100 -1 0.1\n2 1 2 0 -1 0.1 MN\n");
    model.run_well();
    const std::vector<double> flows = model.flows("MNW");
    EXPECT_NEAR(flows[1], -100 / 21.0, tolerance) << solver;
    EXPECT_NEAR(flows[3], -2000 / 21.0, tolerance) << solver;
  }
}

TEST(MultiNodeWells, CountWhatActiveCellsReceive) {
  // The first well stands in a specified head. The second one is open to a no-flow cell on its way.
  ModelGrid grid;
  grid.layers = grid.columns = 3;
  grid.bottoms = {-1, -2, -3};
  const std::string open = "INTERNAL 1 (FREE) -1\n-1 1 -1",
                    closed = "INTERNAL 1 (FREE) -1\n-1 0 -1";
  grid.ibound = {open, closed, open};
  Model model(grid);
  model.package("LPF", "0 -888 0\n0 0 0\n0 0 0\n1 1 1\n0 0 0\n0 0 0\n" +
                           std::string("CONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\n"
                                       "CONSTANT 1\nCONSTANT 1\n"));
  model.package("PCG", "50 50 1\n1E-5 1E-3 1 2 0 0 1\n");
  model.package("MNW1",
                "4 50 0\nSKIN\nFILE:nodes BYNODE 61 ALLTIME\n3\n1 1 1 -7\n"
                "1 1 2 -1 -1 0.1\n3 1 2 0 -1 0.1 MULTI\n");
  model.run_well();
  const std::vector<double> expected = {0, -0.5, 0, 0, 0, 0, 0, -0.5, 0},
                            flows = model.flows("MNW");
  for (std::size_t i = 0; i < flows.size(); ++i) EXPECT_NEAR(flows[i], expected[i], 1E-5) << i;
  EXPECT_NEAR(model.budget("MNW").out, 1, 1E-4);
  EXPECT_NEAR(model.discrepancy(), 0, 0.01);
  const std::string nodes = model.read("nodes");
  EXPECT_NE(nodes.find("       1       1  1.0000000     -7.0000000 "), std::string::npos);
  EXPECT_EQ(nodes.find("       3       5  1.0000000 "), std::string::npos);
}

TEST(MultiNodeWells, WriteResultFilesAndASeriesForEachSite) {
  WellModel model(
      "4 -1 0\nSKIN\nPREFIX:wells\nFILE:rates WEL1 60\nFILE:nodes BYNODE 61\nFILE:sums QSUM 62\n4\n"
      "1 1 2 -100 1 -500 0 0 0 7 SITE:5N/3\n1 1 2 -300 2 -500 0 0 0 7 SITE:5N_3\n"
      "1 1 2 -3000 4 -500 SITE:deep\n2 1 2 0 -1 -500 MN\n",
      {"2 2 1 SS"});
  model.run_well();

  const auto lines = model.node_lines();
  ASSERT_EQ(lines.size(), 8U);
  EXPECT_EQ(lines[0].quality, 1.75);  // (100 x 1 + 300 x 2) / 400
  EXPECT_EQ(lines[1].quality, 1.75);
  EXPECT_EQ(lines[2].quality, 4);
  EXPECT_EQ(lines[3].quality, -1);

  // Readers of fixed columns find the rates of the last time step in columns 31 to 40.
  std::istringstream rates(model.read("rates"));
  std::string line;
  std::getline(rates, line);
  std::getline(rates, line);
  EXPECT_EQ(std::stoi(line), 4);
  for (std::size_t i = 4; i < 8; ++i) {
    std::getline(rates, line);
    EXPECT_NEAR(std::stod(line.substr(30, 10)), lines[i].rate, 1E-3 * std::fabs(lines[i].rate));
  }
  EXPECT_FALSE(std::getline(rates, line));

  const auto values = [&model](const std::string& site) {
    std::istringstream series(model.read("wells." + site + ".txt"));
    std::string heading;
    std::getline(series, heading);
    std::vector<double> numbers;
    for (double number = 0; series >> number;) numbers.push_back(number);
    return numbers;
  };
  const std::vector<double> first = values("5N_3_2"), second = values("5N_3"),
                            deep = values("deep");
  EXPECT_EQ(first, (std::vector<double>{0, 0, 0, 0, 1, -100, lines[0].level, 1.75, 2, -100,
                                        lines[4].level, 1.75}));
  EXPECT_EQ(second[5], -300);
  const std::vector<double> last = {2,     -3000, lines[6].level, 4,
                                    -3000, 0,     lines[6].rate,  lines[7].rate};
  ASSERT_EQ(deep.size(), 3 * last.size());
  for (std::size_t i = 0; i < last.size(); ++i) EXPECT_NEAR(deep[16 + i], last[i], 1E-4) << i;
  EXPECT_NE(model.listing().find("deep                            3     4"), std::string::npos);
}

// The second period lacks its wells. What the series had by then is kept, however many there are.
TEST(MultiNodeWells, KeepTheirSeriesWhenTheRunStops) {
  for (const int wells : {1, 101}) {
    const std::string count = std::to_string(wells);
    std::string input = count +
                        " 0 1\nSKIN\nPREFIX:s\nFILE:nodes BYNODE 61 ALLTIME\n"
                        "FILE:sums QSUM 62 ALLTIME\n" +
                        count + "\n";
    for (int well = 1; well <= wells; ++well)
      input += "1 1 2 -1 -1 0 SITE:" + std::to_string(well) + "\n";
    WellModel model(input, {"2 2 1 SS", "1 1 1 SS"});
    EXPECT_NE(model.run(), 0);
    const std::string series = model.read("s." + count + ".txt");
    EXPECT_EQ(std::count(series.begin(), series.end(), '\n'), 4) << "a heading, the start, 2 steps";
  }
}

// Each of two layers that are alike gives half of the 4 that the records ask for in the first one.
// Once the well goes on beside another one, all of it stands in its last row.
TEST(MultiNodeWells, AreListedWithWhatTheyTookWhenOthersAreAdded) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.bottoms = {-1, -2};
  grid.ibound = {"INTERNAL 1 (FREE) 0\n-1 1", "INTERNAL 1 (FREE) 0\n-1 1"};
  grid.periods.assign(2, "1 1 1 SS");
  Model model(grid);
  model.add_flow_and_solver();
  model.package("MNW1", "3 0\nSKIN\n2\n1 1 2 -4 -1 .1\n2 1 2 0 -1 .1 MN\n1 ADD\n1 1 2 -3\n");
  model.run_well();
  const std::string listing = model.listing();
  const std::string table = listing.substr(listing.rfind("3 MNW WELLS"));
  EXPECT_THAT(table, testing::HasSubstr("\n      1     1     1     2  0.000     "));
  EXPECT_THAT(table, testing::HasSubstr("\n      2     2     1     2 -4.000    "));
  EXPECT_THAT(table, testing::HasSubstr("\n      3     1     1     2 -3.000    "));
}

}  // namespace
