/*
 * Checks how lakes joined by sills share their water. Each lake pairs a pointer to a basin with a
 * stage, and each sill names two lakes by index and its height. settle changes the stages in place
 * and returns what each lake gained, while find_sets tells which lakes are joined.
 */
#include "lakes/connected_lakes.hpp"

#include <algorithm>

#include "support.hpp"

namespace {

TEST(ConnectedLakes, ShareOnlyWhatStandsAboveTheirSills) {
  // The large basin has an area of 3: its 0.5 above the sill at 13 lift the small one by 1.5, from
  // 11 to 12.5.
  const Basin large({{0, 3}}), small({{0, 1}}), shelving({{0, 1}, {12, 1}});
  const struct {
    const char* name;
    ConnectedLakes lakes;
    std::vector<double> stages;
  } CASES[] = {
      {"the upper one stops at the sill",
       {{{&large, 13.5}, {&small, 11}}, {{0, 1, 13}}},
       {13, 12.5}},
      {"named the other way round", {{{&small, 11}, {&large, 13.5}}, {{0, 1, 13}}}, {12.5, 13}},
      {"both level", {{{&large, 14}, {&small, 12}}, {{0, 1, 13}}}, {13.5, 13.5}},
      {"nothing above the sill", {{{&large, 12}, {&small, 11}}, {{0, 1, 13}}}, {12, 11}},
      {"over a shelf", {{{&small, 14}, {&shelving, 11}}, {{0, 1, 11}}}, {37 / 3.0, 37 / 3.0}},
      {"alike over equal sills",
       {{{&small, 12}, {&small, 15}, {&small, 12}}, {{1, 0, 14}, {1, 2, 14}}},
       {12.5, 14, 12.5}},
      {"from lake to lake",
       {{{&small, 16}, {&small, 10}, {&small, 10}}, {{0, 1, 10}, {1, 2, 10}}},
       {12, 12, 12}},
  };
  for (const auto& c : CASES) {
    ConnectedLakes lakes = c.lakes;
    const std::vector<double> gained = settle(lakes);
    double sum = 0;
    for (std::size_t i = 0; i < gained.size(); ++i) {
      EXPECT_NEAR(lakes.ponds[i].stage, c.stages[i], 1e-9) << c.name;
      sum += gained[i];
    }
    // What one lake gains another has lost.
    EXPECT_NEAR(sum, 0, 1e-12) << c.name;
  }
}

TEST(ConnectedLakes, FormSetsThroughOneAnother) {
  const Basin basin({{0, 1}});
  const ConnectedLakes lakes{{{&basin, 5}, {&basin, 9}, {&basin, 1}, {&basin, 1}, {&basin, 7}},
                             {{4, 0, 6}, {0, 1, 8}, {2, 3, 3}}};
  // Lakes 1 and 4 meet through lake 0. Lakes 2 and 3 stay below their sill.
  EXPECT_EQ(find_sets(lakes), std::vector<LakeSet>{(LakeSet{0, 1, 4})});
}

}  // namespace
