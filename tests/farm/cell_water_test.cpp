// The water balance of a cell against hand calculations, and the limits of its roots against their
// definition.

#include "farm/cell_water.hpp"

#include <cmath>

#include "farm/root_zone.hpp"
#include "support.hpp"

namespace {

using testing::HasSubstr;

/// Crops that use 50, of which 40 transpire. Rain of 10 serves 8 to the roots, and 1 evaporates.
CellLand field() {
  CellLand land;
  land.roots = {100, 100, 98.5, 98.5, 0.5, 0, 0};
  land.transpiration = 40;
  land.evaporation = 10;
  land.rain = 10;
  land.rain_transpired = 8;
  land.rain_evaporated = 1;
  land.evaporated = 0.125;
  land.rain_runoff = 0.4;
  land.irrigation_runoff = 0.3;
  return land;
}

TEST(CellWater, FollowsTheWaterTable) {
  const struct {
    const char* place;
    double head, uptake, evaporation, rain, irrigation;
  } CASES[] = {{"far below", 50, 0, 0, 8, 36},           {"none", NO_WATER_TABLE, 0, 0, 8, 36},
               {"in the fringe", 98.25, 20, 0, 8, 13.5}, {"high in the fringe", 98.4, 32, 0, 8, 0},
               {"at the last root", 98.5, 40, 0, 0, 0},  {"among the roots", 99.25, 20, 0, 0, 0},
               {"near the surface", 99.7, 8, 3.6, 0, 0}, {"above the surface", 101, 0, 9, 0, 0}};
  for (const auto& c : CASES) {
    const CellUse use = crop_use(field(), c.head);
    EXPECT_NEAR(use.uptake.at(c.head), c.uptake, 1E-9) << c.place;
    EXPECT_NEAR(use.evaporation.at(c.head), c.evaporation, 1E-9) << c.place;
    EXPECT_NEAR(use.rain_transpired.at(c.head), c.rain, 1E-9) << c.place;
    EXPECT_NEAR(use.irrigation.at(c.head), c.irrigation, 1E-9) << c.place;
  }
  CellLand over_film = field();
  over_film.film = 0.25;
  const CellUse use = crop_use(over_film, 98.5);
  EXPECT_NEAR(use.uptake.at(98.5), 10, 1E-9);
  EXPECT_NEAR(use.rain_transpired.at(98.5), 8, 1E-9);
  EXPECT_NEAR(use.irrigation.at(98.5), 1.125 * 22, 1E-9);
  CellLand wet = field();
  wet.rain_transpired = 40 * (1 - 1E-14);
  EXPECT_EQ(crop_use(wet, 50).irrigation.at(50), 0) << "a rounding error is no need";
}

// Of 48 delivered 36 are used. 0.3 of the other 12 run off, and 0.4 of the rain that nobody uses.
TEST(CellWater, LosesWhatCropsCannotUse) {
  const CellLand land = field();
  const CellUse use = crop_use(land, 50);
  const CellLosses lost = losses(land, use, 48, 50);
  EXPECT_NEAR(lost.irrigation_used.at(50), 36, 1E-9);
  EXPECT_NEAR(lost.runoff.at(50), 4, 1E-9);
  EXPECT_NEAR(lost.percolation.at(50), 9, 1E-9);
  EXPECT_NEAR(losses(land, use, 20, 50).irrigation_used.at(50), 20, 1E-9) << "short of water";
}

TEST(CellWater, LinesFollowTheHead) {
  // Each line's slope is that of the balance: found from heads close by.
  CellLand rice = field();
  rice.roots.drowned_at = 0.8;
  rice.roots.full_up_to = 0.3;
  CellLand without_air = field();
  without_air.roots.air = 99.8;
  without_air.roots.wilting = 98.9;
  for (const CellLand& land : {field(), rice, without_air})
    for (double head = 97.83; head < 101; head += 0.11) {
      constexpr double STEP = 1E-5;
      const CellUse here = crop_use(land, head), above = crop_use(land, head + STEP);
      for (Line CellUse::*const line : {&CellUse::uptake, &CellUse::evaporation,
                                        &CellUse::rain_transpired, &CellUse::irrigation})
        EXPECT_NEAR((here.*line).by_head,
                    ((above.*line).at(head + STEP) - (here.*line).at(head)) / STEP, 1E-2)
            << head;
    }
}

// Roots over 1.5 that take 40 in all: 0.3 below the water table take all they want, the next 0.5
// half of it on average.
TEST(CellWater, SomeRootsDrinkUnderWater) {
  CellLand rice = field();
  rice.roots.drowned_at = 0.8;
  rice.roots.full_up_to = 0.3;
  EXPECT_NEAR(crop_use(rice, 99.9).uptake.at(99.9), 40 / 1.5 * (0.1 + 0.3 + 0.25), 1E-9);
}

class RootLimitsTest : public Workbench {};

TEST_F(RootLimitsTest, SuctionReachesTheGivenOne) {
  const Cell cell{1, 2, 3};
  for (const double A : {1.5, 20.0, 140.0})
    for (const double C : {0.3, 1.0, 2.5})
      for (const double D : {1.1, 15.0, 100.0, 150.0}) {
        const double depth = RTFUNC(A, 160, C, D, cell);
        EXPECT_LT(PSIDEPTH(depth - 1E-4, A, 160, C, D), 0) << A << " " << C << " " << D;
        EXPECT_GT(PSIDEPTH(depth + 1E-4, A, 160, C, D), 0) << A << " " << C << " " << D;
      }
  EXPECT_EQ(RTFUNC(0.5, 160, 1, 3, cell), 0.5);
  EXPECT_EQ(RTFUNC(160, 160, 1, 3, cell), 3);
  EXPECT_NEAR(RTFUNC(20, 160, 0, 30, cell), 1, 1E-4) << "all suction right below the surface";
}

// The same field in metres and days, in feet and seconds, in centimetres and years. Its roots wilt
// where a separate search finds a suction of 100.
TEST_F(RootLimitsTest, DoNotDependOnTheUnits) {
  const std::array<double, 5> SILT = {0.32, -0.329, 2.852, 1.303, -2.042};
  const struct {
    int length, time;
    double metre, day;
  } UNITS[] = {{2, 4, 1, 1}, {1, 1, 1 / 0.3048, 86400}, {3, 5, 100, 1 / 365.25}};
  for (const auto& u : UNITS) {
    GRIDDATA grid;
    grid.ILENUNIT = u.length;
    grid.ITIMEUNIT = u.time;
    const RootLimits limits =
        find_root_limits({0.15 * u.metre, 100 * u.metre, 150 * u.metre}, SILT,
                         0.006 * u.metre / u.day, 1.2 * u.metre, SoilUnits(grid), {1, 1, 1});
    EXPECT_NEAR(limits.wilting / u.metre, 0.92836, 1E-5);
  }
  GRIDDATA grid;
  EXPECT_THROW(SoilUnits{grid}, RunStopped);
  EXPECT_THAT(listing_text(), HasSubstr("NEEDS A UNIT OF LENGTH"));
}

}  // namespace
