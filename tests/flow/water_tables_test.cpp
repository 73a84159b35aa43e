// Water tables that would go to and fro for ever in the outer iterations, or come to rest where
// they don't belong.

#include <string>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

// Water falls from a fixed head of 5 onto a cell with its top at 0, and leaves to a head of -2.5.
// Without the resistance of half the cell, 1E4 x 0.01 / 2.5 x 5 = 200 come: the head rises
// 200 / 50 above -2.5, which is above the top. There only 13.3 x (5 - h) come, which is too little
// to keep it there. So it rests at the top, or three films of 1 mm below at most, and what leaves
// there comes.
TEST(WaterTables, RestAtTheTopWhereFallingWaterWouldRaiseThemAboveIt) {
  ModelGrid grid;
  grid.layers = 2;
  grid.delr = grid.delc = 100;
  grid.top = 10;
  grid.bottoms = {0, -10};
  grid.ibound = {"CONSTANT -1", "CONSTANT 1"};
  grid.layer_heads = {"CONSTANT 5", "CONSTANT -1"};
  const std::string properties = "CONSTANT 1\nCONSTANT 0.01\n";
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF", two_layers(properties, properties)},
      {"ZAR2", unit_file("1 1\n0 0\n", {{10, 20, 1, 0.01}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(grid);
    model.package(type, file);
    model.package("GHB", "1 50\n1 0\n2 1 1 -2.5 50\n");
    model.package("PCG", SOLVER);
    model.run_well();
    const double head = model.heads()[1];
    EXPECT_NEAR(head, -0.0015, 0.0015);
    EXPECT_NEAR(model.flows("FLOW LOWER FACE")[0], 50 * (head + 2.5), 1E-3);
  }
}

// A well asks for a hundred times what can reach it, between heads of -4 all around. Its own cell
// runs dry, and nothing flows any more.
TEST(DryCells, AreNoMoreThanTheWells) {
  ModelGrid grid;
  grid.rows = grid.columns = 7;
  grid.delr = grid.delc = 100;
  grid.bottoms = {-10};
  grid.heads = "CONSTANT -4";
  std::string border = "-1 -1 -1 -1 -1 -1 -1\n", inner;
  for (int r = 2; r <= 6; ++r) inner += "-1 1 1 1 1 1 -1\n";
  grid.ibound = {"INTERNAL 1 (FREE) -1\n" + border + inner + border};
  std::vector<double> expected(49, -4);
  expected[3 * 7 + 2] = -888;
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 5\nCONSTANT 1\n"},
      {"BCF6", "50 -888 0 1 1 1\n1\nCONSTANT 1\nCONSTANT 5\n"},
      {"ZAR2", unit_file("1\n0\n", {{0, 10, 5, 1}})}};
  const std::vector<std::pair<std::string, std::string>> solvers{
      {"PCG", SOLVER},
      {"PCG", "200 50 1\n1E-7 1E-5 1 2 0 0 0.5\n"},
      {"GMG", "1E-6 50 1E-6 100\n1 0 0\n0 0 0\n"},
      {"SIP", "500 5\n1 1E-6 1 0 1\n"},
      {"DE4", "100 0 0 0\n3 0 1 1E-6 1\n"}};
  for (const auto& [type, file] : packages)
    for (const auto& [solver, settings] : solvers) {
      SCOPED_TRACE(type + " " + solver);
      Model model(grid);
      model.package(type, file);
      model.package("WEL", "1 0\n1\n1 4 3 -15000\n");
      model.package(solver, settings);
      model.run_well();
      EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-4), expected));
    }
}

// A drain at -15 empties the upper layer, and a part of the lower one, in a single long step:
//   Sy A (-2 - h) / 10 = 500 (h + 15)
TEST(DryCells, AreNoneWhereOneIterationOvershoots) {
  ModelGrid grid;
  grid.layers = 2;
  grid.delr = grid.delc = 100;
  grid.bottoms = {-10, -20};
  grid.heads = "CONSTANT -2";
  grid.periods = {"10 1 1 TR"};
  Model model(grid);
  const std::string properties = "CONSTANT 10\nCONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.2\n";
  model.package("LPF", two_layers(properties, properties));
  model.package("DRN", "1 0\n1\n2 1 1 -15 500\n");
  model.package("PCG", SOLVER);
  model.run_well();
  EXPECT_NEAR(model.heads()[1], -(200 * 2 + 500 * 15) / 700.0, 0.01);
}

// Rain on a cell whose base stands far above the water of its neighbours runs off to both. With
// thicknesses a and b the conductance between two cells is 2 K a b / (a + b).
TEST(WaterTables, StandOnAnUnevenBase) {
  ModelGrid grid;
  grid.columns = 3;
  grid.delr = grid.delc = 100;
  grid.top = 40;
  grid.bottoms = {0};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 -1"};
  grid.heads = "INTERNAL 1 (FREE) -1\n0.5 25 0.5";
  for (const double base : {2, 20}) {
    SCOPED_TRACE(base);
    Model model(grid);
    model.write("model.dis", changed(model.read("model.dis"), "CONSTANT 0\n",
                                     "INTERNAL 1 (FREE) -1\n0 " + std::to_string(base) + " 0\n"));
    model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 3\nCONSTANT 1\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0.0003\n");
    // Conductances have 24 bits: 20 above its neighbours a head can't rest closer than 2E-6.
    model.package("PCG", "100 50 1\n1E-5 1E-5 1 2 0 0 1\n");
    model.run_well();
    const double h = model.heads()[1], a = h - base, b = 0.5;
    EXPECT_NEAR(2 * (2 * 3 * a * b / (a + b)) * (h - 0.5), 0.0003 * 1E4, 1E-2);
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

// Three wells in a row, beside a head of 10. The last one wants more than can come, and only its
// cell runs dry. To the others flow 500 and 100: between thicknesses a and b that is
//   2 K a b (a - b) / (a + b)
TEST(DryCells, LeaveModestWellsTheirWater) {
  ModelGrid grid;
  grid.columns = 4;
  grid.delr = grid.delc = 100;
  grid.top = 20;
  grid.bottoms = {0};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 1 1"};
  grid.heads = "CONSTANT 10";
  Model model(grid);
  model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 20\nCONSTANT 1\n");
  model.package("WEL", "3 0\n3\n1 1 2 -400\n1 1 3 -100\n1 1 4 -1500\n");
  model.package("PCG", SOLVER);
  model.run_well();
  EXPECT_THAT(model.heads(),
              testing::Pointwise(testing::DoubleNear(1E-3), {10.0, 6.9519, 6.1883, -888.0}));
}

// An interval above all iterations is how old files switch wetting off. Where iterations run out
// before the water has reached all cells, a warning tells.
TEST(DryCells, WaitToBeWettedOnlyWhileTheyHaveATurn) {
  const struct {
    int interval;
    double last_head;
    bool warns;
  } cases[] = {{1, 7, false}, {500, -888, false}, {9, -888, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.interval);
    ModelGrid grid;
    grid.columns = 12;
    grid.top = 20;
    grid.bottoms = {0};
    grid.heads = "INTERNAL 1 (FREE) -1\n7 7 10*-1";
    Model model(grid);
    model.package("LPF", "50 -888 0\n1\n0\n1\n0\n1\n1 " + std::to_string(c.interval) +
                             " 0\nCONSTANT 5\nCONSTANT 1\nCONSTANT 0.2\n");
    model.package("GHB", "1 0\n1\n1 1 1 7 100\n");
    model.package("PCG", "40 50 1\n1E-5 1E-5 1 2 0 0 1\n");
    model.run_well();
    EXPECT_NEAR(model.heads().back(), c.last_head, 1E-4);
    EXPECT_EQ(model.listing().find("CELLS COULD STILL BE WETTED") != std::string::npos, c.warns);
  }
}

// 0.2 of water perched beside a fixed head seep through the bottom of their cell much faster than
// new water comes from the side. A film lets through what it takes, and not a drop more.
TEST(FallingWater, LeavesNoFilmThatLeaks) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 50;
  grid.bottoms = {-8, -20};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1", "INTERNAL 1 (FREE) -1\n-1 1"};
  grid.layer_heads = {"CONSTANT -7.8", "CONSTANT -15"};
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF", two_layers("CONSTANT 0.01\nCONSTANT 0.01\n", "CONSTANT 10\nCONSTANT 0.01\n")},
      {"ZAR2", unit_file("1 1\n0 0\n", {{0, 8, 0.01, 0.01}, {-8, 12, 10, 0.01}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(grid);
    model.package(type, file);
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_THAT(model.heads(),
                testing::Pointwise(testing::DoubleNear(1E-6), {-7.8, -8.0, -15.0, -15.0}));
    constexpr double FILM = 1E-4 * 0.1 * 50, TAKEN = 2 * 0.01 * FILM * 0.2 / (FILM + 0.2) * 0.2;
    EXPECT_THAT(model.flows("FLOW LOWER FACE"),
                testing::Pointwise(testing::DoubleNear(1E-8), {0.0, TAKEN, 0.0, 0.0}));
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
      {"LPF", two_layers(properties, properties)},
      {"ZAR2", unit_file("1 1\n0 0\n", {{0, 30, 1, 1}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(grid);
    model.package(type, file);
    model.package("RCH", "1 0\n0\nCONSTANT 0.001\n");
    model.package("GHB", "1 0\n1\n2 1 1 -20 50\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1E-4), {-10.0, -19.8}));
  }
}

// Rain on closed ground over a deep water table leaves to the side, 0.001 x 2E4 / 50 above -5.
TEST(FallingWater, DoesNotEnterClosedGround) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.bottoms = {-10, -30};
  grid.ibound = {"CONSTANT 1", "CONSTANT -1"};
  grid.layer_heads = {"CONSTANT -5", "CONSTANT -20"};
  Model model(grid);
  model.package("LPF", two_layers("CONSTANT 1\nCONSTANT 1\n", "CONSTANT 1\nCONSTANT 0\n"));
  model.package("RCH", "1 0\n0\nCONSTANT 0.001\n");
  model.package("GHB", "1 0\n1\n1 1 1 -5 50\n");
  model.package("PCG", SOLVER);
  model.run_well();
  EXPECT_NEAR(model.heads()[0], -4.6, 1E-5);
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
  model.package("LPF", two_layers(properties, properties));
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
