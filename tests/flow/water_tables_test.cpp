// Water tables that would go to and fro for ever in the outer iterations.

#include <string>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

// Water falls from a fixed head of 5 onto a cell with its top at 0, and leaves to a head of -2.5.
// Without the resistance of its lower half cell, 1E4 x 0.01 / 2.5 x 5 = 200 come: the head rises
// 200 / 50 above -2.5, which is above the top. There only 13.3 x (5 - h) come, which is too little
// to keep it there. With the resistance of both half cells 1E4 x 0.01 / 7.5 x 5 = 66.7 fall.
TEST(WaterTables, RestWhereFallingWaterWouldRaiseThemAboveTheTop) {
  ModelGrid grid;
  grid.layers = 2;
  grid.delr = grid.delc = 100;
  grid.top = 10;
  grid.bottoms = {0, -10};
  grid.ibound = {"CONSTANT -1", "CONSTANT 1"};
  grid.layer_heads = {"CONSTANT 5", "CONSTANT -1"};
  const std::string properties = "CONSTANT 1\nCONSTANT 0.01\n";
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF", "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n" + properties + properties},
      {"ZAR2", unit_file("1 1\n0 0\n", {{10, 20, 1, 0.01}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(grid);
    model.package(type, file);
    model.package("GHB", "1 50\n1 0\n2 1 1 -2.5 50\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_NEAR(model.heads()[1], -2.5 + 1E4 * 0.01 / 7.5 * 5 / 50, 1E-5);
  }
}

// A well takes more than can come, so that its cell runs dry and with it the next ones. They are
// wetted again, and so on. Only the well's cell has to stay dry: then nothing flows any more.
TEST(DryCells, StayDryWhereAWellDriesThemTimeAndAgain) {
  ModelGrid grid = strip(1, -4, -4);
  grid.columns = 7;
  grid.ibound = {};
  grid.heads = "CONSTANT -4";
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF", "50 -888 0\n1\n0\n1\n0\n1\n1 1 1\nCONSTANT 5\nCONSTANT 1\nCONSTANT 0.1\n"},
      {"BCF6", "50 -888 1 1 1 1\n1\nCONSTANT 1\nCONSTANT 5\nCONSTANT 0.1\n"},
      {"ZAR2", unit_file("1\n1\n1 1 1\nCONSTANT 0.1\n", {{0, 10, 5, 1}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(grid);
    model.package(type, file);
    model.package("GHB", "2 0\n2 0\n1 1 1 -4 1E4\n1 1 7 -4 1E4\n");
    model.package("WEL", "1 0\n1 0\n1 1 4 -100\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-5),
                                                  {-4.0, -4.0, -4.0, -888.0, -4.0, -4.0, -4.0}));
  }
}

// 0.2 of water perched beside a fixed head seep through the bottom of their cell much faster than
// new water comes from the side. The cell runs dry, and nothing flows through it.
TEST(FallingWater, LeavesNoFilmThatLeaks) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 50;
  grid.bottoms = {-8, -20};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1", "INTERNAL 1 (FREE) -1\n-1 1"};
  grid.layer_heads = {"CONSTANT -7.8", "CONSTANT -15"};
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF",
       "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n"
       "CONSTANT 0.01\nCONSTANT 0.01\nCONSTANT 10\nCONSTANT 0.01\n"},
      {"ZAR2", unit_file("1 1\n0 0\n", {{0, 8, 0.01, 0.01}, {-8, 12, 10, 0.01}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(grid);
    model.package(type, file);
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_THAT(model.heads(),
                testing::Pointwise(testing::DoubleNear(1E-6), {-7.8, -888.0, -15.0, -15.0}));
    EXPECT_THAT(model.flows("FLOW LOWER FACE"), testing::Each(0));
  }
}

// Rain needs no thickness worth telling to pass through sand, yet the cell must stay: without it
// the rain would be lost, and with the rain the water table beneath, at -20 + 0.001 x 1E4 / 50.
TEST(FallingWater, PassesRainThroughAnEmptyCell) {
  ModelGrid grid;
  grid.layers = 2;
  grid.delr = grid.delc = 100;
  grid.bottoms = {-10, -30};
  grid.layer_heads = {"CONSTANT -6", "CONSTANT -20"};
  const std::string properties = "CONSTANT 1\nCONSTANT 1\n";
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF", "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n" + properties + properties},
      {"ZAR2", unit_file("1 1\n0 0\n", {{0, 30, 1, 1}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(grid);
    model.package(type, file);
    model.package("RCH", "1 0\n0\nCONSTANT 0.001\n");
    model.package("GHB", "1 0\n1\n2 1 1 -20 50\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-5), {-10.0, -19.8}));
  }
}

// Within one step 2 of perched water drain onto a deep water table. The cells there share
//   Sy A (h - 20) / 5 = Sy A 2 / 5 - flow to the boundary and to each other,
// with a conductance of 5 x thickness between them.
TEST(FallingWater, DrainsPerchedCellsWithoutFloodingThoseBelow) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.top = 60;
  grid.bottoms = {40, 0};
  grid.layer_heads = {"CONSTANT 42", "CONSTANT 20"};
  grid.periods = {"5 1 1 TR"};
  Model model(grid);
  const std::string properties = "CONSTANT 5\nCONSTANT 0.5\nCONSTANT 1E-5\nCONSTANT 0.15\n";
  model.package("LPF", "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n" + properties + properties);
  model.package("GHB", "1 0\n1\n2 1 1 20 200\n");
  model.package("PCG", SOLVER);
  model.run_well();
  constexpr double SY_A = 0.15 * 100 * 100;
  double a = 20, b = 20;
  for (int i = 0; i < 100; ++i) {
    const double C = 5 * 2 * a * b / (a + b);
    a = (SY_A * 22 / 5 + 200 * 20 + C * b) / (SY_A / 5 + 200 + C);
    b = (SY_A * 22 / 5 + C * a) / (SY_A / 5 + C);
  }
  const std::vector<double> heads = model.heads();
  EXPECT_NEAR(heads[2], a, 1E-3);
  EXPECT_NEAR(heads[3], b, 1E-3);
}
