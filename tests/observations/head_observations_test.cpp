// Without a flow package heads stay as they start, or follow the specified heads: so the heads that
// wells should show are known exactly.

#include "observations/saved_observations.hpp"

namespace {

using testing::HasSubstr;
using testing::Not;

/// Layers of three rows and columns, each with its IBOUND. Heads are 100 + 3 x + 5 y + xy x y for
/// the cells' numbers from 0.
Model field(double xy, const std::vector<std::string>& ibound) {
  ModelGrid grid;
  grid.layers = int(ibound.size());
  grid.rows = grid.columns = 3;
  grid.delr = 100;
  grid.delc = 50;
  grid.bottoms.clear();
  for (int k = 1; k <= grid.layers; ++k) grid.bottoms.push_back(-k);
  for (const std::string& layer : ibound) grid.ibound.push_back("INTERNAL 1 (FREE) -1\n" + layer);
  grid.heads = "INTERNAL 1 (FREE) -1";
  for (int y = 0; y < 3; ++y) {
    grid.heads += "\n";
    for (int x = 0; x < 3; ++x)
      grid.heads += std::to_string(100 + 3 * x + 5 * y + xy * x * y) + " ";
  }
  Model model(grid);
  save_observations(model);
  return model;
}

/// A line for a well in the middle cell of a layer, with these offsets in rows and columns.
std::string well(int layer, double y, double x) {
  return "w " + std::to_string(layer) + " 2 2 1 0 " + std::to_string(y) + " " + std::to_string(x) +
         " 0\n";
}

TEST(HeadObservations, FollowABilinearFieldBetweenCells) {
  Model model = field(2, {"3*1\n3*1\n3*1"});
  std::string wells;
  std::vector<double> expected;
  for (const double y : {-0.5, -0.2, 0.0, 0.3})
    for (const double x : {-0.4, 0.0, 0.1, 0.5, 0.7}) {
      wells += well(1, y, x);
      expected.push_back(100 + 3 * (1 + x) + 5 * (1 + y) + 2 * (1 + x) * (1 + y));
    }
  // Beyond the grid's edge an offset doesn't count.
  wells += "w 1 1 3 1 0 -0.3 0.3 0\nw 1 1 3 1 0 -0.3 -0.5 0\n";
  expected.insert(expected.end(), {106, 104.5});
  model.package("HOB", std::to_string(expected.size()) + " 0 0 60 -1\n1\n" + wells);
  model.run_well();
  expect_simulated(model, expected);
}

// Columns 100 and 300 wide, whose heads are the distances of their centres from the first one.
TEST(HeadObservations, CountOffsetsInWidthsOfTheirOwnCell) {
  ModelGrid grid;
  grid.columns = 2;
  grid.heads = "INTERNAL 1 (FREE) -1\n0 200";
  Model model(grid);
  model.write("model.dis",
              "1 1 2 1 4 2\n0\nINTERNAL 1 (FREE) -1\n100 300\nCONSTANT 1\nCONSTANT 0\nCONSTANT -1\n"
              "1 1 1 SS\n");
  save_observations(model);
  model.package("HOB", "2 0 0 60 -1\n1\na 1 1 1 1 0 0 0.3 0\nb 1 1 2 1 0 0 -0.4 0\n");
  model.run_well();
  expect_simulated(model, {30, 80});
}

TEST(HeadObservations, LieOnAPlaneWhereOneOfFourCellsIsMissing) {
  const struct {
    const char* ibound;
    double y, x, expected;
  } cases[] = {
      {"1 1 1\n1 1 1\n1 1 0", 0.3, 0.4, 110.7},  // the one across
      {"1 1 1\n1 1 0\n1 1 1", 0.3, 0.4, 110.7},  // beside it in the row
      {"1 1 1\n1 1 1\n1 0 1", 0.3, 0.4, 110.7},  // beside it in the column
      {"1 1 1\n1 1 0\n1 1 0", 0.3, 0.4, 109.5},  // what is left lies along the column,
      {"1 1 1\n1 1 1\n1 0 0", 0.3, 0.4, 109.2},  // along the row,
      {"1 1 1\n1 1 0\n1 0 1", 0.3, 0.4, 108},    // or is its own cell alone
      {"1 1 1\n1 1 0\n1 1 1", 0.3, 0, 109.5},    // a missing cell whose head doesn't count
  };
  std::vector<std::string> ibound;
  std::vector<double> expected;
  std::string wells;
  for (const auto& c : cases) {
    ibound.emplace_back(c.ibound);
    expected.push_back(c.expected);
    wells += well(int(ibound.size()), c.y, c.x);
  }
  Model model = field(0, ibound);
  model.package("HOB", std::to_string(expected.size()) + " 0 0 60 -1\n1\n" + wells);
  model.run_well();
  expect_simulated(model, expected);
  EXPECT_THAT(model.listing(), HasSubstr("HEAD OBS#    6, ID w            CHANGED BECAUSE"));
  EXPECT_THAT(model.listing(), Not(HasSubstr("HEAD OBS#    7")));
}

/// One cell whose specified head rises evenly from 0 to 7 and stays, after a steady start at 5.
Model rising_head() {
  ModelGrid grid;
  grid.columns = 2;
  grid.layers = 2;
  grid.bottoms = {-1, -2};
  grid.heads = "CONSTANT 5";
  grid.ibound = {"CONSTANT 1", "INTERNAL 1 (FREE) -1\n1 0"};
  grid.periods = {"1 1 1 SS", "7 3 2 TR", "3 2 1 TR"};
  Model model(grid);
  model.package("CHD", "1\n1\n1 1 1 5 5\n1\n1 1 1 0 7\n1\n1 1 1 7 7\n");
  save_observations(model);
  return model;
}

TEST(HeadObservations, FollowStraightLinesBetweenTimeSteps) {
  Model model = rising_head();
  model.package("HOB",
                "# wells\n12, 3, 2, 60, -9\n1\n"
                "steady 1 1 1 1 0.5 0 0 5\n"
                "'a name, cut' 1 1 1 2 2.5 0 0 2\n"
                "\"period's end\" 1 1 1 2 7 0 0 7\n"
                "two -2 1 1 2 6 0 0 5.25\n1 0.2475 2 0.7425\n"
                "series 1 1 1 -3 0 0 0 0\n2\nlate 2 6 6\nearly 2 2 1\nlast 3 1 7\n"
                "series -2 1 1 -2 0 0 0 0\n1 0.5 2 0.5\n1\nh1 2 1 3\nh2 2 3 3\n"
                "dry 2 1 2 2 1 0 0 3\n"
                "dry 1 1 1 -2 0 0 0 0\n1\nt 3 0 7\nu 3 3 7\n");
  model.run_well();
  // The second layer's head stays at 5, and counts three times the first one's where parts are
  // rounded to 0.99 in all. Changes count from the first of their series.
  expect_simulated(model, {5, 2.5, 7, 5.25, 6, -4, 1, 3, 4, -9, 7, 7});
  EXPECT_THAT(model.read("observations"), HasSubstr("   5.000000E+00  steady      \n"));
  EXPECT_THAT(model.read("observations"), HasSubstr("  a name, cut \n"));
  EXPECT_THAT(model.read("observations"), HasSubstr("  -5.000000E+00  early       \n"));
  EXPECT_THAT(model.listing(), HasSubstr("HEAD OBS#   10, ID dry          IS DRY -- OMIT"));
  // 0.5, 1 and 1 squared; the well without water has no difference.
  EXPECT_THAT(model.listing(), HasSubstr("SUM OF SQUARED DIFFERENCE:    2.25000E+00"));
}

}  // namespace
