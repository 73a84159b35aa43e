// Separate rows: column 1 holds a specified head of 10, column 2 a boundary, and the conductance
// between them is 1. So the flows follow from the balance of each cell by hand.

#include "observations/saved_observations.hpp"

namespace {

using testing::HasSubstr;
using testing::Not;

Model observed_rows(int count, const std::vector<std::string>& periods) {
  ModelGrid grid = separate_rows(count);
  grid.periods = periods;
  Model model(grid);
  model.package("LPF", "0 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 0\n");
  model.package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
  save_observations(model);
  return model;
}

TEST(FlowObservations, AgreeWithTheBalanceOfTheirCells) {
  Model model = observed_rows(6, {"1 1 1 SS"});
  // A stage of 12 and a conductance of 1 give a head of 11; below its bottom a bed of 2 lets
  // through 2 x (12 - 11.9); the drain takes 3 x (6.25 - 5), and the head of 20 gives 5.
  model.package("RIV", "2 0\n2\n1 1 2 12 1 9\n1 3 2 12 2 11.9\n");
  model.package("DRN", "2 0\n2\n1 5 2 5 3\n1 7 2 11 3\n");
  model.package("GHB", "2 0\n2\n1 9 2 20 1\n1 11 2 4 1\n");
  const std::string time = " 1 1 0\n";
  model.package("RVOB", "1 2 1 60\n1\n1 2\nriver" + time + "1 1 2 1\n1 3 2 0.5\n");
  model.package("DROB", "1 2 1 60\n1\n1 -2\ndrain" + time + "1.9 5 2 7\n1 7 2 7\n");
  model.package("GBOB", "2 3 2 60\n1\n1 1\nghb1" + time + "1 9 2 1\n1 2\nghb2" + time +
                            "1 9 2 1\n1 11 2 -1\n");
  model.package("CHOB", "1 6 1 60\n1\n1 6\nheads" + time +
                            "1 1 1 0.5\n1 3 1 1\n1 5 1 1\n1 7 1 1\n1 9 1 1\n1 11 1 2\n");
  model.run_well();
  // What the boundaries give or take comes from or goes to the specified heads.
  expect_simulated(model, {-3.75, 1 + 0.1, 5, 5 + 3, 3.75 - 0.5 - 0.2 - 5 + 2 * 3});
  EXPECT_THAT(model.listing(), HasSubstr("HEADS AT RIVER CELLS ARE BELOW THE BOTTOM"));
  EXPECT_THAT(model.listing(), HasSubstr("HEADS AT DRAIN CELLS ARE BELOW THE BOTTOM"));
}

// The list names cells twice and in another order. Each mention in the group takes the next entry.
TEST(FlowObservations, TakeRepeatedCellsInListOrder) {
  Model model = observed_rows(2, {"1 1 1 SS", "1 1 1 SS"});
  model.package("GHB",
                "4 0\n4\n1 1 2 10 1\n1 3 2 20 1\n1 1 2 13 1\n1 1 2 16 1\n"
                "1\n1 3 2 30 1\n");
  // Heads: (10 + 10 + 13 + 16) / 4 = 12.25, 15, and 20 in the second period.
  model.package("GBOB",
                "2 7 3 60\n1\n1 -3\nall 1 1 0\n1 1 2 1\n1 1 2 1\n1 1 2 1\n"
                "2 4\nbehind 1 1 0\nlater 2 1 0\n1 3 2 1\n1 3 2 1\n1 3 2 1\n1 3 2 1\n");
  model.run_well();
  expect_simulated(model, {39 - 3 * 12.25, 4 * 5, 4 * 10});
}

// The specified head falls evenly, and the river list of the first period has no such cell. A step
// that doesn't count is not looked at.
TEST(FlowObservations, FollowStraightLinesBetweenTimeSteps) {
  Model model = observed_rows(1, {"1 1 1 SS", "4 4 1 TR"});
  model.package("CHD", "1\n0\n1\n1 1 1 10 6\n");
  model.package("RIV", "1 0\n0\n1\n1 1 2 2 1 0\n");
  // At time t the head is (10 - t + 2) / 2, so the river gains (8 - t) / 2.
  model.package("RVOB", "1 1 3 60\n0.5\n3 1\nhalfway 2 3 0\nend 2 2 0\nlast 2 8 0\n1 1 2 1\n");
  model.package("CHOB", "1 1 1 60\n1\n1 1\nfirst 1 0.2 0\n1 1 1 1\n");
  model.run_well();
  expect_simulated(model, {-6.5 / 2, -7.0 / 2, -2, 0});
}

// The first period is at rest. The second one moves the specified head, and its first step can't
// converge within one iteration: the run ends there, but tells what it has reached.
TEST(FlowObservations, TellHowFarAFailedRunWent) {
  ModelGrid grid;
  grid.columns = 20;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 19*1"};
  grid.heads = "CONSTANT 10";
  grid.periods = {"1 1 1 SS", "4 4 1 SS"};
  Model model(grid);
  model.package("LPF", "0 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\n");
  model.package("PCG", "1 1 1\n1e-8 1e-8 1 0 0 0 1\n");
  save_observations(model);
  model.package("GHB", "1 0\n1\n1 1 20 10 1\n-1\n");
  model.package("CHD", "1\n0\n1\n1 1 1 50 50\n");
  model.package("HOB",
                "3 0 0 60 0\n1\nrest 1 1 1 1 1 0 0 0\nfailed 1 1 1 2 1 0 0 0\n"
                "never 1 1 1 2 4 0 0 0\n");
  model.package("GBOB", "1 1 1 60\n1\n1 1\nnever 2 4 7\n1 1 20 1\n");
  EXPECT_EQ(model.run(), 1);
  expect_simulated(model, {10, 50, 0, 0});
}

}  // namespace
