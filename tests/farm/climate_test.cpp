// Daily series and their means over time steps.

#include "farm/climate.hpp"

#include <random>

#include "farm_file.hpp"

namespace {

double mean_rain(double begin, double end, ZORDATA& zor) {
  return take_daily_means(begin, end, zor).rain;
}

// Whatever steps the run takes, their rain adds up to that of the days.
TEST(DailySeries, KeepTheirTotal) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> any(0, 1);
  ZORDATA zor;
  zor.days.resize(20);
  double total = 0;
  for (Day& day : zor.days) total += day.rain = any(random);
  for (const double longest : {0.1, 0.9, 1.0, 3.0, 30.0}) {
    double sum = 0;
    double begin = 0;
    while (begin < 20) {
      const double end = std::min(20.0, begin + (longest == 1 ? 1 : longest * any(random)));
      sum += (end - begin) * mean_rain(begin, end, zor);
      begin = end;
    }
    EXPECT_NEAR(sum, total, 1e-12 * total) << longest;
  }
}

TEST(DailySeries, GoOnAfterTheirEnd) {
  ZORDATA zor;
  zor.days = {{0, 0, 1, 0}, {0, 0, 5, 0}};
  EXPECT_DOUBLE_EQ(mean_rain(0, 4, zor), 4);
  EXPECT_DOUBLE_EQ(mean_rain(7.5, 9, zor), 5);
  EXPECT_DOUBLE_EQ(mean_rain(0.5, 0.5, zor), 1) << "a steady period without length";
}

class Growth : public FarmFile {};

// (25 + 10) / 2 - 10 = 7.5 degree-days on the first day, none on the cold second one. The
// coefficient is 0.1 a degree-day less 0.5: 0.25 of a reference flux of 4, then of 8. Roots grow by
// 0.02 a degree-day from 0.1 to 0.2. The step covers the first day and half of the second.
TEST_F(Growth, FollowsTheDegreeDays) {
  ZORDATA& zor = read(text({{"1 2 2 1 1 1", "3 3 3 1 1 1"},
                            {"1 0.5\n2 0.8\n", ""},
                            {"2 0.4 0.3\n",
                             "2 0.4 0.3\nCONSTANT 10 10 25 -.5 .1 0 0 .1 .2 .02 0\n"
                             "1 30 10 3 4\n2 5 0 0 8\n" +
                                 [] {
                                   std::string rest;
                                   for (int day = 3; day <= 20; ++day) rest += "9 5 0 0 0\n";
                                   return rest;
                                 }()},
                            {"1 .5 0\n2 .4 1\nCONSTANT .35\n", ""}}));
  EXPECT_DOUBLE_EQ(zor.crop(1).use, 1);
  EXPECT_DOUBLE_EQ(zor.crop(1).root_depth, 0.15);
  BASDATA& bas = current<BASDATA>();
  bas.TOTTIME = bas.DELT = 1.5F;
  ZOR2AD(1, 1);
  EXPECT_DOUBLE_EQ(zor.crop(1).use, (1 * 1 + 0.5 * 2) / 1.5);
  EXPECT_DOUBLE_EQ(zor.cells[0].rain, 3 / 1.5 * 200);
}

// On a cold first day crops drink nothing, and their roots wilt nowhere.
TEST_F(Growth, MovesTheLimitsOfRoots) {
  std::string later_days;
  for (int day = 2; day <= 20; ++day) later_days += "9 25 25 0 .03\n";
  ZORDATA& zor =
      read(text({{"1 2 2 1 1 1  0 0 0  2", "1 3 3 1 1 1  0 0 0  1"},
                 {"1 0.2\n", "1 0.2 SILT\n"},
                 {"2 0.4 0.3\n",
                  "2 0.4 0.3\nCONSTANT -.1 -.2 -50 -80\nCONSTANT 10 10 25 0 .1 0 0 1 1 0 "
                  "0\n1 5 0 0 .03\n" +
                      later_days},
                 {"1 .5 0\n2 .4 1\nCONSTANT .35\n", ""}}));
  EXPECT_EQ(zor.cell_waters[0].limits.wilting, 0);
  current<BASDATA>().TOTTIME = 2;
  ZOR2AD(1, 1);
  EXPECT_GT(zor.cell_waters[0].limits.wilting, 0.1);
}

// The season without irrigation: crops only evaporate.
TEST_F(Growth, StopsInTheSeasonWithoutIrrigation) {
  const FarmCell cell = read(text({{"0 0 0  2", "0 1 0  2"}})).cells[0];
  EXPECT_EQ(cell.transpiration, 0);
  EXPECT_EQ(cell.rain_transpired, 0);
  EXPECT_EQ(cell.evaporation, 100);
  EXPECT_EQ(cell.rain_evaporated, 70);
}

}  // namespace
