// Daily series and their means over time steps.

#include "farm/climate.hpp"

#include <random>

#include "farm_file.hpp"

namespace {

// Whatever steps the run takes, their rain adds up to that of the days.
TEST(DailySeries, KeepTheirTotal) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> any(0, 1);
  std::vector<double> rain(20);
  double total = 0;
  for (double& day : rain) total += day = any(random);
  for (const double longest : {0.1, 0.9, 1.0, 3.0, 30.0}) {
    double sum = 0;
    for (double begin = 0, end = 0; begin < 20; begin = end) {
      end = std::min(20.0, begin + (longest == 1 ? 1 : longest * any(random)));
      sum += (end - begin) * mean_value(days_between(begin, end, rain.size()),
                                        [&](std::size_t day) { return rain[day]; });
    }
    EXPECT_NEAR(sum, total, 1e-12 * total) << longest;
  }
}

TEST(DailySeries, GoOnAfterTheirEnd) {
  const std::vector<double> days = {1, 5};
  const auto mean = [&](double begin, double end) {
    return mean_value(days_between(begin, end, 2), [&](std::size_t day) { return days[day]; });
  };
  EXPECT_DOUBLE_EQ(mean(0, 4), 4);
  EXPECT_DOUBLE_EQ(mean(7.5, 9), 5);
  EXPECT_DOUBLE_EQ(mean(0.5, 0.5), 1) << "a steady period without length";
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

// The season without irrigation: crops only evaporate.
TEST_F(Growth, StopsInTheSeasonWithoutIrrigation) {
  const FarmCell cell = read(text({{"0 0 0  2", "0 1 0  2"}})).cells[0];
  EXPECT_EQ(cell.transpiration, 0);
  EXPECT_EQ(cell.rain_transpired, 0);
  EXPECT_EQ(cell.evaporation, 100);
  EXPECT_EQ(cell.rain_evaporated, 70);
}

}  // namespace
