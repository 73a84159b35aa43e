// One lake by itself: its shape, and the stage at which its balance holds.

#include "lakes/lake_balance.hpp"

#include <cmath>

#include "support.hpp"

namespace {

/// 100 deep down to 0, a shelf of 300 at 2, another of 600 at 5.
Basin terraced() { return Basin({{5, 600}, {0, 60}, {2, 300}, {0, 40}}); }

TEST(Basin, HoldsWhatItsColumnsHold) {
  const Basin basin = terraced();
  const struct {
    double stage, area, volume;
  } CASES[] = {{0, 100, 0},   {1, 100, 100},   {2, 400, 200},
               {3, 400, 600}, {5, 1000, 1400}, {7, 1000, 3400}};
  for (const auto& [stage, area, volume] : CASES) {
    EXPECT_DOUBLE_EQ(basin.area(stage), area) << stage;
    EXPECT_DOUBLE_EQ(basin.volume(stage), volume) << stage;
    EXPECT_DOUBLE_EQ(basin.stage(volume), stage) << stage;
  }
  EXPECT_EQ(basin.volume(-1), 0);
  EXPECT_EQ(basin.footprint(), 1000);
  EXPECT_EQ(Basin().area(1) + Basin().volume(1), 0);
}

LakeState solve(const LakeBalance& lake, double guess) { return find_stage(lake, guess, 1E-6, 50); }

TEST(LakeBalance, HoldsAtTheStageFoundFromAnywhere) {
  const Basin basin = terraced();
  LakeBalance steady;
  steady.basin = &basin;
  steady.inflow = 30;
  LakeBalance leaky = steady;  // 30 = 2 (stage - 4) + 1 (stage - max(head 1, bed 3))
  leaky.faces = {{2, 0, -4}, {1, 3, -3}};
  LakeBalance spring = steady;  // 0.03 (400 + 600) = 10 (stage - 0)
  spring.inflow = 0;
  spring.precipitation = 0.03;
  spring.faces = {{10, 0, 0}};
  spring.shelves = {{{2, 300}, -1}, {{5, 600}, 0}};
  LakeBalance spilling = steady;  // 30 = 10 (stage - 6)^2
  spilling.outflow = [](double stage) -> StageFlow {
    const double depth = std::max(stage - 6, 0.0);
    return {10 * depth * depth, 20 * depth};
  };
  LakeBalance filling = steady;  // from 200 to 200 + 20 x 30
  filling.old_stage = 2;
  filling.per_time = 1 / 20.0;
  LakeBalance edge = steady;  // it can wet 300 of the 400 below 5
  edge.evaporation = 0.1;
  LakeBalance wet_shelf = edge;  // ground water reaches the higher one with a stage of 1
  wet_shelf.shelves = {{{5, 600}, 1}};
  const struct {
    const char* name;
    const LakeBalance& lake;
    double stage, area;
  } CASES[] = {{"leaky", leaky, 41 / 3.0, 1000},
               {"spring", spring, 3, 1000},
               {"spilling", spilling, 6 + std::sqrt(3), 1000},
               {"filling", filling, 3.5, 400},
               {"edge", edge, 2, 300},
               {"wet shelf", wet_shelf, 1, 300}};
  for (const auto& c : CASES)
    for (const double guess : {-5.0, 2.0, 3.7, 500.0}) {
      const LakeState state = solve(c.lake, guess);
      EXPECT_NEAR(state.stage, c.stage, 1e-6) << c.name << " from " << guess;
      EXPECT_NEAR(state.area, c.area, 1e-6) << c.name << " from " << guess;
      EXPECT_TRUE(state.closed && state.has_stage) << c.name;
    }
  EXPECT_FALSE(solve(steady, 3).has_stage);  // it gains water and has no way out
  steady.inflow = 0;
  EXPECT_EQ(solve(steady, 3).stage, 3);
}

// A volume of 200 in 10 days is 20 a day, and 15 more enter. Rain and evaporation find 100.
TEST(LakeBalance, SharesOutWhatADryingLakeHas) {
  const Basin basin = terraced();
  const struct {
    double specified_outflow, withdrawal, evaporation, seepage;  ///< asked for
    double got[4];
  } CASES[] = {{50, 9, 1, 5, {36, 0, 0, 0}},
               {6, 50, 1, 5, {6, 30, 0, 0}},
               {6, 10, 1, 5, {6, 10, 20, 0}},
               {6, 50, -0.1, 5, {6, 30, -10, 5}},
               {6, 10, 0.16, 8, {6, 10, 16, 4}}};
  for (const auto& c : CASES) {
    LakeBalance lake;
    lake.basin = &basin;
    lake.old_stage = 2;
    lake.THETA = 0.5;
    lake.per_time = 0.1;
    lake.inflow = 15;
    lake.precipitation = 0.01;
    lake.specified_outflow = c.specified_outflow;
    lake.withdrawal = c.withdrawal;
    lake.evaporation = c.evaporation;
    lake.faces = {{1, 0, c.seepage}};
    const LakeState state = solve(lake, 2);
    EXPECT_EQ(state.stage, 0);
    const double got[] = {state.specified_outflow, state.withdrawal, state.evaporation,
                          state.seepage_share * c.seepage};
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(got[i], c.got[i], 1e-9) << i;
  }
}

}  // namespace
