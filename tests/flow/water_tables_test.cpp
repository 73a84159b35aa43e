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

// At most 5 x 50 x 6^2 / 200 = 45 flow from both ends to a well that is to take 60. It dries its
// cell, the next ones wet it, and so on.
TEST(DryCells, StayDryWhereAWellDriesThemTimeAndAgain) {
  const std::vector<std::pair<std::string, std::string>> packages{
      {"LPF", "50 -888 0\n1\n0\n1\n0\n1\n1 1 0\nCONSTANT 5\nCONSTANT 1\nCONSTANT 0.1\n"},
      {"BCF6", "50 -888 1 1 1 0\n1\nCONSTANT 1\nCONSTANT 5\nCONSTANT 0.1\n"},
      {"ZAR2", unit_file("1\n1\n1 1 0\nCONSTANT 0.1\n", {{0, 10, 5, 1}})}};
  for (const auto& [type, file] : packages) {
    SCOPED_TRACE(type);
    Model model(strip(1, -4, -4));
    model.package(type, file);
    model.package("WEL", "1 0\n1 0\n1 1 3 -60\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_THAT(model.heads(),
                testing::Pointwise(testing::DoubleNear(1E-5), {-4.0, -4.0, -888.0, -4.0, -4.0}));
  }
}
