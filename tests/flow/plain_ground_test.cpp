// Plain models whose heads are known without a solver: ground that drains, fills, or gets rain.

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <sstream>
#include <string>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

namespace {

using Packages = std::vector<std::pair<std::string, std::string>>;

constexpr double DRY = -888;

/// Each solver, and some damped.
const Packages SOLVERS{
    {"PCG", "300 50 1\n1E-5 1E-5 1 2 0 0 1\n"},  {"PCG", "300 50 1\n1E-5 1E-5 1 2 0 0 0.4\n"},
    {"GMG", "1E-5 50 1E-5 200\n1 0 0\n0 0 0\n"}, {"SIP", "2000 5\n1 1E-5 1 0 1\n"},
    {"SIP", "2000 5\n0.5 1E-5 1 0 1\n"},         {"DE4", "200 0 0 0\n3 0 1 1E-5 1\n"}};

/// One row of cells, 100 wide, each with its own bottom. With a thickness the top follows it.
class Row : public Model {
 public:
  Row(ModelGrid grid, const std::vector<double>& bottoms, double thickness = 0)
      : Model(with(grid, bottoms)) {
    std::string dis = changed(read("model.dis"), "CONSTANT -1\n", cells(bottoms) + "\n");
    if (thickness > 0) dis = changed(dis, "CONSTANT 0\n", cells(bottoms, thickness) + "\n");
    write("model.dis", dis);
  }

 private:
  static ModelGrid with(ModelGrid& grid, const std::vector<double>& bottoms) {
    grid.columns = int(bottoms.size());
    grid.delr = grid.delc = 100;
    return grid;
  }
};

/// The rain that falls above a face flows through it. So the heads follow one by one, from the
/// river up: with the depths a and b beside a face, it conducts 2 K a b / (a + b). Rock beneath
/// that is always full conducts by the same rule.
std::vector<double> slope_under_rain(const std::vector<double>& bottoms, double river, double K,
                                     double rain, double rock_K = 0, double rock_bottom = -1) {
  constexpr double THICKNESS = 15;
  std::vector<double> heads{river};
  for (std::size_t i = 1; i < bottoms.size(); ++i) {
    const double lower = heads[i - 1], a = std::min(lower - bottoms[i - 1], THICKNESS);
    const double flow = rain * double(bottoms.size() - i);
    const double A = bottoms[i - 1] - rock_bottom, B = bottoms[i] - rock_bottom;
    const double rock = 2 * rock_K * A * B / (A + B);
    double low = std::max(lower, bottoms[i]), high = low + 1000;
    for (int n = 0; n < 100; ++n) {
      const double head = (low + high) / 2, b = std::min(head - bottoms[i], THICKNESS);
      ((2 * K * a * b / (a + b) + rock) * (head - lower) < flow ? low : high) = head;
    }
    heads.push_back(high);
  }
  return heads;
}

}  // namespace

// A river at 3, and ground above it without rain. Water stands at 3 where the base is lower; all
// else is dry, also the whole layer above, and a hollow behind a hill.
TEST(PlainGround, IsDryAboveTheWater) {
  ModelGrid grid;
  grid.layers = 2;
  grid.top = 30;
  grid.bottoms = {20, -1};
  grid.ibound = {"CONSTANT 1", "INTERNAL 1 (FREE) -1\n-1 7*1"};
  grid.layer_heads = {"CONSTANT 25", "INTERNAL 1 (FREE) -1\n3 7*25"};
  const std::vector<double> bottoms{0, 1, 2.5, 4, 6, 7, 1.5, 2};
  std::vector<double> expected(16, DRY);
  std::fill_n(expected.begin() + 8, 3, 3.0);
  const std::string layer = "CONSTANT 5\nCONSTANT 0.5\n";
  const Packages packages{
      {"LPF", "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n" + layer + layer},
      {"LPF", "50 -888 0\n1 1\n2 2\n1 1\n0 0\n0 0\n" + layer + layer},
      {"BCF6", "50 -888 0 1 1 1\n1 3\nCONSTANT 1\nCONSTANT 5\nCONSTANT 0.01\nCONSTANT 5\n"},
      {"ZAR2", unit_file("1 1\n0 0\n", {{30, 40, 5, 0.5}})}};
  for (const auto& [type, file] : packages)
    for (const auto& [solver, settings] : SOLVERS) {
      SCOPED_TRACE(type + " " + solver + " " + settings);
      Row model(grid, bottoms);
      model.package(type, file);
      model.package(solver, settings);
      model.run_well();
      EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-4), expected));
    }
}

TEST(PlainGround, KeepsItsRainOnSteepSlopes) {
  for (const double climb : {0.7, 5.0, 20.0}) {
    std::vector<double> bottoms;
    for (int i = 0; i < 20; ++i) bottoms.push_back(climb * (i + 0.4 * std::sin(3.0 * i)));
    const std::vector<double> expected = slope_under_rain(bottoms, bottoms[0] + 6, 4, 4);
    for (const auto& [solver, settings] : SOLVERS) {
      SCOPED_TRACE(std::to_string(climb) + " " + solver + " " + settings);
      ModelGrid grid;
      grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 19*1"};
      grid.heads = "INTERNAL 1 (FREE) -1\n" + std::to_string(expected[0]) + " 19*1000";
      Row model(grid, bottoms, 15);
      model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 4\nCONSTANT 1\n");
      model.package("RCH", "1 0\n0\nCONSTANT 0.0004\n");
      model.package(solver, settings);
      model.run_well();
      EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(2E-3), expected));
    }
  }
}

// Three wells want 1.2 times the rain, which two of them can have. The third one runs dry, and what
// the others leave seeps out at the land.
TEST(PlainGround, GivesWellsWhatTheRainCanGive) {
  constexpr int SIDE = 6;
  constexpr double WIDTH = 200, RAIN = 0.001 * SIDE * SIDE * WIDTH * WIDTH;
  std::string drains = "36 0\n36\n", wells = "3 0\n3\n";
  for (int row = 1; row <= SIDE; ++row)
    for (int column = 1; column <= SIDE; ++column)
      drains += "1 " + std::to_string(row) + " " + std::to_string(column) + " 59 400\n";
  for (const char* cell : {"1 2 2 ", "1 2 5 ", "1 5 2 "})
    wells += cell + std::to_string(-0.4 * RAIN) + "\n";
  for (const auto& [solver, settings] : SOLVERS) {
    SCOPED_TRACE(solver + " " + settings);
    ModelGrid grid;
    grid.layers = 2;
    grid.columns = grid.rows = SIDE;
    grid.delr = grid.delc = WIDTH;
    grid.top = 60;
    grid.bottoms = {40, 0};
    grid.heads = "CONSTANT 59";
    Model model(grid);
    const std::string layer = "CONSTANT 20\nCONSTANT 2\n";
    model.package("LPF", "0 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\n" + layer + layer);
    model.package("RCH", "3 0\n1\nCONSTANT 0.001\n");
    model.package("DRN", drains);
    model.package("WEL", wells);
    model.package(solver, settings);
    model.run_well();
    EXPECT_NEAR(model.budget("WELLS").out, 0.8 * RAIN, 1E-3);
    EXPECT_NEAR(model.budget("DRAINS").out, 0.2 * RAIN, 1);
  }
}

// Rain falls through layers that are alike everywhere. Each passes it to the next one with
// leakance x (head - top of the next layer, or the head there if that stands higher).
TEST(PlainGround, LetsRainFallThroughAllLayers) {
  ModelGrid grid;
  grid.layers = 5;
  grid.columns = 3;
  grid.delr = grid.delc = 100;
  grid.top = 50;
  grid.bottoms = {42, 31, 25, 10, 0};
  grid.ibound = {"CONSTANT 1", "CONSTANT 1", "CONSTANT 1", "CONSTANT 1", "CONSTANT -1"};
  grid.layer_heads = {"CONSTANT 50", "CONSTANT 50", "CONSTANT 50", "CONSTANT 50", "CONSTANT 6"};
  const double rain = 0.0002, leakances[] = {0.5, 0.0001, 0.02, 0.00008};
  std::string file = "50 -888 0 1 1 1\n1 3 3 3 3\nCONSTANT 1\n";
  std::vector<double> expected{6, 6, 6};
  for (const double leakance : leakances)
    file += "CONSTANT 5\nCONSTANT " + std::to_string(leakance) + "\n";
  for (int k = 3; k >= 0; --k) {
    const double onto = std::max(expected[0], grid.bottoms[std::size_t(k)]);
    expected.insert(expected.begin(), 3, onto + rain / leakances[k]);
  }
  for (const auto& [solver, settings] : SOLVERS) {
    SCOPED_TRACE(solver + " " + settings);
    Model model(grid);
    model.package("BCF6", file + "CONSTANT 5\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0.0002\n");
    model.package(solver, settings);
    model.run_well();
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-3), expected));
  }
}

// Water stands in two cells. It may wet those beside them, but the first iteration has a solution
// already, and each third one is the first to wet cells.
TEST(PlainGround, FillsBeforeTheStepEnds) {
  ModelGrid grid;
  grid.columns = 6;
  grid.top = 20;
  grid.bottoms = {0};
  grid.heads = "INTERNAL 1 (FREE) -1\n7 7 4*-1";
  Model model(grid);
  model.package("LPF", "50 -888 0\n1\n0\n1\n0\n1\n1 3 0\nCONSTANT 5\nCONSTANT 1\nCONSTANT 0.2\n");
  model.package("GHB", "1 0\n1\n1 1 1 7 100\n");
  model.package("PCG", SOLVER);
  model.run_well();
  EXPECT_THAT(model.heads(), testing::Each(testing::DoubleNear(7, 1E-5)));
}

// Within a long step 4 of water drain from a terrace into a river. None of it gets lost.
TEST(PlainGround, DrainsToTheLastDrop) {
  ModelGrid grid;
  grid.top = 20;
  grid.bottoms = {-1};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
  grid.heads = "INTERNAL 1 (FREE) -1\n3 12";
  grid.periods = {"1E8 1 1 TR", "10 1 1 TR"};
  Row model(grid, {0, 8});
  model.package("LPF",
                "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 5\nCONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.1\n");
  model.package("PCG", SOLVER);
  model.run_well();
  EXPECT_THAT(model.saved_heads()[0].values, testing::ElementsAre(3, testing::DoubleNear(8, 1E-5)));
  EXPECT_NEAR(1E8 * model.saved_flows()[0].values[1], 0.1 * 4 * 1E4, 50);
}

// Rain passes a layer of sand on a slope as a film that is thinner than a hair, and no cell of it
// runs dry. The water table is in the layer below.
TEST(PlainGround, KeepsTheFilmThatPassesRainDown) {
  ModelGrid grid;
  grid.layers = 2;
  grid.top = 30;
  grid.bottoms = {-1, -20};
  grid.ibound = {"CONSTANT 1", "INTERNAL 1 (FREE) -1\n-1 3*1"};
  grid.layer_heads = {"CONSTANT 25", "INTERNAL 1 (FREE) -1\n-12 3*25"};
  const std::vector<double> bottoms{0, 1.8, 3.5, 4};
  const std::string layer = "CONSTANT 20\nCONSTANT 0.5\n";
  for (const auto& [solver, settings] : SOLVERS) {
    SCOPED_TRACE(solver + " " + settings);
    Row model(grid, bottoms);
    model.package("LPF", "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n" + layer + layer);
    model.package("RCH", "1 0\n0\nCONSTANT 0.0001\n");
    model.package(solver, settings);
    model.run_well();
    std::vector<double> heads = model.heads();
    heads.resize(bottoms.size());
    EXPECT_THAT(heads, testing::Pointwise(testing::DoubleNear(1E-4), bottoms));
    EXPECT_NEAR(model.budget("RECHARGE").in, 4, 1E-3);
  }
}

// Years without rain leave next to nothing on a slope, and nothing at all that a record of its
// heads could tell. The next rain comes in all the same, and stands as high as if it had never
// stopped.
TEST(PlainGround, GetsItsNextRain) {
  const std::vector<double> bottoms{0, 2, 5, 4.5, 9, 11};
  const std::vector<double> expected = slope_under_rain(bottoms, 6, 5, 3);
  const Packages packages{
      {"LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 5\nCONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.1\n"},
      {"BCF6", "50 -888 0 1 1 1\n1\nCONSTANT 1\nCONSTANT 0.1\nCONSTANT 5\n"},
      {"ZAR2", unit_file("1\n0\n", {{26, 30, 5, 1, 1E-5, 0.1}})}};
  for (const auto& [type, file] : packages)
    for (const auto& [solver, settings] : SOLVERS) {
      SCOPED_TRACE(type + " " + solver + " " + settings);
      ModelGrid grid;
      grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 5*1"};
      grid.heads = "INTERNAL 1 (FREE) -1\n6 5*12";
      grid.periods = {"3000 3 1 TR", "1E7 1 1 TR"};
      Row model(grid, bottoms, 15);
      model.package(type, file);
      model.package("RCH", "1 0\n0\nCONSTANT 0\n0\nCONSTANT 0.0003\n");
      model.package(solver, settings);
      model.run_well();
      EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(2E-3), expected));
      EXPECT_NEAR(model.budget("RECHARGE").in, 15, 1E-3);
    }
}

// The rock beneath a sandy slope is full everywhere, and carries a part of the rain.
TEST(PlainGround, SharesItsRainWithTheRockBeneath) {
  std::vector<double> bottoms;
  for (int i = 0; i < 12; ++i) bottoms.push_back(3.0 * i + std::sin(2.0 * i));
  const std::vector<double> expected = slope_under_rain(bottoms, 4, 30, 8, 0.1, -40);
  for (const std::size_t undamped : {0, 2, 3, 5}) {
    const auto& [solver, settings] = SOLVERS[undamped];
    SCOPED_TRACE(solver + " " + settings);
    ModelGrid grid;
    grid.layers = 2;
    grid.bottoms = {-1, -40};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 11*1", "INTERNAL 1 (FREE) -1\n-1 11*1"};
    grid.layer_heads = {"INTERNAL 1 (FREE) -1\n4 11*45", "INTERNAL 1 (FREE) -1\n4 11*45"};
    Row model(grid, bottoms, 15);
    model.package("LPF",
                  "50 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\n"
                  "CONSTANT 30\nCONSTANT 1\nCONSTANT 0.1\nCONSTANT 1\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0.0008\n");
    model.package(solver, settings);
    model.run_well();
    std::vector<double> heads = model.heads();
    heads.resize(bottoms.size());
    EXPECT_THAT(heads, testing::Pointwise(testing::DoubleNear(0.02), expected));
  }
}

// Sand that drains for two months, into a gravel whose head is far below it or to roots that reach
// deeper than the sand, has all the rain of the third.
TEST(PlainGround, OwesNothingAfterADrought) {
  const std::string sand = "CONSTANT 5\nCONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.1\n";
  const std::string dry = "0\nCONSTANT 0\n", rain = "0\nCONSTANT 0.002\n";
  const Packages cases[] = {
      {{"LPF", "50 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\n" + sand +
                   "CONSTANT 50\nCONSTANT 1\nCONSTANT 1E-5\n"}},
      {{"BCF6",
        "50 -888 0 1 1 1\n1 0\nCONSTANT 1\nCONSTANT 0.1\nCONSTANT 5\nCONSTANT 0.01\nCONSTANT 1E-4\n"
        "CONSTANT 500\n"}},
      {{"LPF", two_layers(sand, sand)},
       {"EVT", "1 0\n1 1 1\nCONSTANT 14\nCONSTANT 0.004\nCONSTANT 9\n-1 -1 -1\n-1 -1 -1\n"}}};
  for (const Packages& packages : cases) {
    SCOPED_TRACE(packages.front().first + " " + packages.back().first);
    ModelGrid grid;
    grid.layers = 2;
    grid.columns = 3;
    grid.delr = grid.delc = 100;
    grid.top = 20;
    grid.bottoms = {10, 0};
    grid.ibound = {"CONSTANT 1", "INTERNAL 1 (FREE) -1\n-1 1 1"};
    grid.layer_heads = {"CONSTANT 11", "CONSTANT 4"};
    grid.periods = {"30 1 1 TR", "30 1 1 TR", "30 1 1 TR"};
    Model model(grid);
    for (const auto& [type, file] : packages) model.package(type, file);
    model.package("RCH", "1 0\n" + dry + dry + rain);
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_NEAR(model.budget("RECHARGE").in, 3 * 0.002 * 1E4, 1E-3);
    EXPECT_NEAR(model.discrepancy(), 0, 0.01);
  }
}

// The heads start below the only outlet, so that nothing holds them in the first iteration.
TEST(PlainGround, FindsAnOutletAboveItsStartingHeads) {
  for (const auto& [type, outlet] :
       {std::pair("RIV", "1 1 1 14 50 13.5"), std::pair("DRN", "1 1 1 14 50")})
    for (const auto& [solver, settings] : SOLVERS) {
      SCOPED_TRACE(std::string(type) + " " + solver + " " + settings);
      ModelGrid grid;
      grid.columns = 4;
      grid.delr = grid.delc = 100;
      grid.top = 20;
      grid.bottoms = {0};
      grid.heads = "CONSTANT 9";
      Model model(grid);
      model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 10\nCONSTANT 1\n");
      model.package(type, std::string("1 0\n1\n") + outlet + "\n");
      model.package("RCH", "1 0\n0\nCONSTANT 0.0005\n");
      model.package(solver, settings);
      model.run_well();
      EXPECT_NEAR(model.heads()[0], 14 + 4 * 5 / 50.0, 1E-3);
    }
}

// Rain falls through an upper layer as a film. A run that starts from the heads of another one goes
// on as if it were the same.
TEST(PlainGround, GoesOnFromSavedFilms) {
  const std::string layer = "CONSTANT 5\nCONSTANT 5\n";
  std::vector<double> heads{25, 25, 25, 12, 12, 12};
  for (int run = 1; run <= 2; ++run) {
    SCOPED_TRACE(run);
    std::ostringstream upper, lower;  // all digits that four bytes have
    for (std::size_t i = 0; i < 3; ++i) {
      upper << std::setprecision(9) << heads[i] << " ";
      lower << std::setprecision(9) << heads[i + 3] << " ";
    }
    ModelGrid grid;
    grid.layers = 2;
    grid.columns = 3;
    grid.delr = grid.delc = 100;
    grid.top = 30;
    grid.bottoms = {20, 0};
    grid.layer_heads = {"INTERNAL 1 (FREE) -1\n" + upper.str(),
                        "INTERNAL 1 (FREE) -1\n" + lower.str()};
    Model model(grid);
    model.package("LPF", two_layers(layer, layer));
    model.package("GHB", "1 0\n1\n2 1 1 12 100\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0.001\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_NEAR(model.budget("RECHARGE").in, 30, 1E-3);
    heads = model.saved_heads()[0].values;
    const std::vector<double> below = model.saved_heads()[1].values;
    heads.insert(heads.end(), below.begin(), below.end());
  }
}

// Sand has drained into gravel that is always full. Only films are left of its water, so that the
// gravel, which stores next to nothing, stands at the river's level.
TEST(PlainGround, LeavesAFullLayerAtRestBelowADrainedOne) {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 12;
  grid.delr = grid.delc = 200;
  grid.top = 20;
  grid.bottoms = {10, 0};
  grid.ibound = {"CONSTANT 1", "INTERNAL 1 (FREE) -1\n-1 11*1"};
  grid.layer_heads = {"CONSTANT 10.5", "INTERNAL 1 (FREE) -1\n4 11*10.5"};
  grid.periods = {"3000 100 1 TR"};
  Model model(grid);
  model.package("LPF",
                "50 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\nCONSTANT 20\nCONSTANT 0.01\nCONSTANT 1E-5\n"
                "CONSTANT 0.2\nCONSTANT 50\nCONSTANT 1\nCONSTANT 1E-5\n");
  model.package("PCG", "200 50 1\n1E-3 1 1 2 0 0 1\n");
  model.run_well();
  const std::vector<double> heads = model.heads();
  EXPECT_THAT(std::vector<double>(heads.begin() + 12, heads.end()),
              testing::Each(testing::DoubleNear(4, 5E-3)));
}

// Rain of 10 reaches a cell that hardly drains. Its water rises over the bottom of the next one, at
// 3, and leaves there, too: the outlets take 1 and 2 x (head - 1), and between them flow
// 5 x 2 a b / (a + b) x (difference of heads) with the depths a and b. A hill nearby is dry.
TEST(PlainGround, LetsRainRiseToAHigherOutlet) {
  ModelGrid grid;
  grid.top = 30;
  grid.heads = "CONSTANT 20";
  Row model(grid, {3, 0, 0, 19});
  model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 5\nCONSTANT 1\n");
  model.package("RCH", "1 0\n0\nINTERNAL 1 (FREE) -1\n0 0 0.001 0\n");
  model.package("GHB", "2 0\n2\n1 1 1 1 2\n1 1 2 1 1\n");
  model.package("PCG", SOLVER);
  model.run_well();
  const double h = model.heads()[0], b = h - 3, a = model.heads()[1];
  EXPECT_NEAR(1 * (a - 1) + 2 * (h - 1), 10, 1E-4);
  EXPECT_NEAR(5 * 2 * a * b / (a + b) * (a - h), 2 * (h - 1), 1E-4);
}

// Steady rain on hills beside a river. All of it leaves as thin water, from each cell what comes
// to it: between depths of a and b flows 20 x 2 a b / (a + b) x (difference of heads).
TEST(PlainGround, ShedsItsRainFromHills) {
  constexpr int SIDE = 10;
  constexpr double RAIN = 0.001 * 50 * 50;
  double (*const lands[])(int, int) = {
      [](int i, int j) { return 35 - 25 * std::cos(0.33 * i) - 10 * std::cos(0.33 * j); },
      [](int i, int j) { return 12 * i + 6 * j + 8 * std::sin(0.8 * i) + 6 * std::sin(0.7 * j); }};
  for (const auto& land : lands) {
    std::vector<double> bottoms;
    std::ostringstream tops, bases, heads, ibound;
    for (int i = 0; i < SIDE; ++i)
      for (int j = 0; j < SIDE; ++j) {
        const char* const end = j < SIDE - 1 ? " " : "\n";
        bottoms.push_back(std::round(1000 * land(i, j)) / 1000);
        tops << bottoms.back() + 20 << end;
        bases << bottoms.back() << end;
        heads << bottoms.back() + 5 << end;
        ibound << (j == 0 ? "-1" : "1") << end;
      }
    ModelGrid grid;
    grid.columns = grid.rows = SIDE;
    grid.delr = grid.delc = 50;
    const std::string array = "INTERNAL 1 (FREE) -1\n";
    grid.ibound = {array + ibound.str()};
    grid.heads = array + heads.str();
    Model model(grid);
    model.write("model.dis",
                changed(changed(model.read("model.dis"), "CONSTANT -1\n", array + bases.str()),
                        "CONSTANT 0\n", array + tops.str()));
    model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 20\nCONSTANT 1\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0.001\n");
    model.package("PCG", "40 50 1\n1E-5 0.001 1 2 0 0 1\n");
    model.run_well();
    const std::vector<double> found = model.heads();
    const auto flow = [&](int from, int to) {
      const double a = found[std::size_t(from)] - bottoms[std::size_t(from)];
      const double b = found[std::size_t(to)] - bottoms[std::size_t(to)];
      return 20 * 2 * a * b / (a + b) * (found[std::size_t(from)] - found[std::size_t(to)]);
    };
    for (int n = 0; n < SIDE * SIDE; ++n) {
      if (n % SIDE == 0) continue;
      double leaves = flow(n, n - 1);
      if (n % SIDE < SIDE - 1) leaves += flow(n, n + 1);
      if (n >= SIDE) leaves += flow(n, n - SIDE);
      if (n < SIDE * (SIDE - 1)) leaves += flow(n, n + SIDE);
      EXPECT_NEAR(leaves, RAIN, 0.005 * RAIN) << n;
    }
  }
}

// Rates that balance in the file differ by their last digit in single precision. No head answers
// that: ground that conducts well keeps its level. Behind a wall rain fills it up to a drain.
TEST(PlainGround, KeepsItsLevelWhereWellsBalance) {
  const char* const wells[] = {"0.7", "0.1", "-0.8", "100.7", "200.4", "-301.1"};
  for (const bool walled : {false, true})
    for (const std::size_t first : {0, 3})
      for (const std::size_t iterative : {0, 1, 2}) {
        const auto& [solver, settings] = SOLVERS[iterative];
        SCOPED_TRACE(std::string(walled ? "walled " : "") + wells[first] + " " + solver + " " +
                     settings);
        ModelGrid grid;
        grid.rows = 5;
        grid.columns = 8;
        grid.delr = grid.delc = 100;
        grid.top = 20;
        grid.bottoms = {0};
        grid.heads = "CONSTANT 9";
        const std::string row = walled ? "5*1 0 1 1\n" : "5*1 3*0\n";
        grid.ibound = {"INTERNAL 1 (FREE) -1\n" + row + row + row + row + row};
        Model model(grid);
        model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 3000\nCONSTANT 1\n");
        model.package("WEL", std::string("3 0\n3\n1 1 1 ") + wells[first] + "\n1 2 2 " +
                                 wells[first + 1] + "\n1 3 3 " + wells[first + 2] + "\n");
        if (walled) {
          model.package("RCH", "1 0\n0\nINTERNAL 1 (FREE) -1\n7*0 0.001\n8*0\n8*0\n8*0\n8*0\n");
          model.package("DRN", "1 0\n1\n1 1 8 14 50\n");
        }
        model.package(solver, settings);
        model.run_well();
        const std::vector<double> heads = model.heads();
        for (std::size_t i = 0; i < heads.size(); ++i) {
          const std::size_t column = i % 8 + 1;
          const double behind = walled && column > 6 ? 14 + 10 / 50.0 : -999;
          EXPECT_NEAR(heads[i], column < 6 ? 9 : behind, 0.02) << i;
        }
      }
}
