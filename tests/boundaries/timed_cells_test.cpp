// Specified flows and heads over time.

#include "boundaries/gwf2fhb7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

using Values = std::vector<double>;

// Column 1 has the specified head, column 2 receives the flow, and the conductance between them is
// 1. Column 3 is inactive.
Model two_cells(const std::string& steady_option) {
  ModelGrid grid;
  grid.columns = 3;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 1 0"};
  grid.periods = {"20 2 1 SS", "10 1 1 SS"};
  Model model(grid);
  model.add_flow_and_solver();
  model.name_file_line("DATA 60 series");
  model.write("series", "1 1 2 0 0 10 0\n4 6\n1 1 3 0 5 5 5 5 5\n1 1 1 1 2 2 2\n2 2 2 2 2\n");
  model.package("FHB", "5 2 2 " + steady_option +
                           " 50 1 0\nsalt 0.5\n22 5 1\n0 1 2 2 4\n60 10 1\n22 1 1\n1 2 3 4 5\n"
                           "1 2 3 4 5\n22 10 1\n1 1 1 0 1 1 2 3 4\n1 1 3 0 5*9\n");
  return model;
}

// The flow is 0, 100, 0, then 40, 60 at the times 0, 5, 10, then 10, 20: a mean of 50 in both steps
// of 10, and of 70 when the last line goes on. The heads at the ends of the steps are 20, 40, 50.
TEST(TimedCells, FollowTheirSeries) {
  Model model = two_cells("1");
  model.run_well();
  const Values flows = {50, 50, 70}, heads = {20, 40, 50};
  const std::vector<SavedRecord> saved = model.saved_heads();
  ASSERT_EQ(saved.size(), 3U);
  for (std::size_t step = 0; step < 3; ++step) {
    EXPECT_NEAR(saved[step].values[0], heads[step], 1e-5);
    EXPECT_NEAR(saved[step].values[1], heads[step] + flows[step], 1e-4);
  }
  EXPECT_EQ(model.flows("SPECIFIED FLOWS"), (Values{0, 70, 0}));
  EXPECT_NEAR(model.budget("SPECIFIED FLOWS").in, 70, 1e-4);
  EXPECT_THAT(model.listing(), testing::HasSubstr("SPECIFIED-HEAD VALUE IGNORED AT ROW    1, COLUMN"
                                                  "    3, AND LAYER    1."));
}

TEST(TimedCells, KeepTheirFirstValuesInSteadyRuns) {
  Model model = two_cells("0");
  model.run_well();
  EXPECT_EQ(model.heads(), (Values{10, 10, -999}));
}

class TimedCellInput : public Workbench {};

TEST_F(TimedCellInput, IsCheckedOrSwitchesThePackageOff) {
  GRIDDATA& grid = create<GRIDDATA>(1);
  grid.NCOLS = grid.NROWS = grid.NLAYS = 1;
  grid.IBOUND.allocate(1, 1, 1);
  const auto read = [&grid] {
    grid.FILEUNITS[FHB] = 20;
    GWF2FHB7AR(1);
  };
  expect_stop("0 1 0 0 0 0 0\n", "NOT ENOUGH TIMES", read);
  expect_stop("1 1 0 0 0 6 0\n", "A MAXIMUM OF 5 AUXILIARY VARIABLES", read);
  expect_stop("1 1 0 0 0 1 0\nsalt 1.5\n", "be less than 0.0 or greater than 1.0", read);
  expect_stop("1 1 0 0 0 0 0\n77 1 0\n", "UNIT   77 IS NEEDED", read);
  expect_stop("3 1 0 0 0 0 0\n20 1 0\n1 10 5\n",
              "MUST BE ZERO. ABORTING.\n TIMES FOR SPECIFIED FLOWS MUST INCREASE", read);
  expect_stop("1 1 0 0 0 0 0\n20 1 0\n0\n20 1 0\n1 1 2 0 5\n",
              "Column number in list is outside of the grid: 2", read);
  expect_stop("1 1 0 0 0 0 0\n20 1 0\n0\n20 1 0\n1 1 1 0\n", "THE FILE ENDS", read);
  open(20, "1 0 0 0 0 0 0\n");
  read();
  EXPECT_EQ(grid.FILEUNITS[FHB], 0);
  release<FHBDATA>(1);
  release<GRIDDATA>(1);
}

}  // namespace
