#include <cmath>
#include <sstream>

#include "support.hpp"

namespace {

/// The rates or volumes of one term in all tables about the soil beneath the streams.
std::vector<double> soil_budget(const std::string& listing, const std::string& term, bool rates) {
  std::vector<double> values;
  std::istringstream lines(listing);
  for (std::string line; std::getline(lines, line);) {
    const std::size_t first = line.find(term + " ="), second = line.find(term + " =", first + 1);
    if (second == std::string::npos) continue;
    values.push_back(
        std::strtod(line.c_str() + (rates ? second : first) + term.size() + 2, nullptr));
  }
  return values;
}

/// Two streams of 50 x 5 each whose beds end at 19, over a water table at 9 and soil of capacity
/// 0.2 (its content when saturated is 0.3, the specific yield 0.2), in one column or more.
class PerchedStreams : public Model {
 public:
  struct Period {
    std::string steps, segment;  ///< what both segments' records say from ICALC on
  };
  PerchedStreams(const std::vector<Period>& periods, const std::string& columns,
                 const std::string& conductivity = "0.5")
      : Model(grid(periods)) {
    package("LPF",
            "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 10\nCONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.2\n");
    package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
    std::string sfr = "-2 2 0 0 86400 0 -1 0 3 10 " + columns + " 1 0\n";
    for (const char* reach : {"1 1 1 1 1", "1 1 1 2 1"})
      sfr += reach + (" 50 20 0.001 1 0.02 0.3 0.1 3.5 " + conductivity + "\n");
    for (const Period& period : periods)
      sfr += "2 1 0\n1 " + period.segment + "2 " + period.segment;
    package("SFR", sfr);
  }

 private:
  static ModelGrid grid(const std::vector<Period>& periods) {
    ModelGrid grid;
    grid.columns = 2;
    grid.delr = grid.delc = 100;
    grid.top = 30;
    grid.bottoms = {0};
    grid.heads = "CONSTANT 9";
    grid.ibound = {"INTERNAL 1 (FREE) 0\n1 -1"};
    grid.periods.clear();
    for (const Period& period : periods) grid.periods.push_back(period.steps);
    return grid;
  }
};

TEST(SoilBeneathStreams, AWettingFrontArrivesWhenTheSoilAboveIsWet) {
  // A flux wets the soil to a content of 0.2 (flux / K)^(1 / 3.5) above the residual one, and the
  // front needs 10 x content / flux to sink 10. The section is 4 high, with a shelf on either side
  // at 3: its lower half has a bed of 5 + 2 + 2, which takes all that the soil there can, and the
  // upper half one of 8, which gets the rest.
  const struct {
    const char *columns, *segment;
    double K, lower, upper;  ///< conductivity and areas of the soil
  } CASES[] = {
      {"1", "1 0 0 9000 0 0 0 0.03\n5\n5\n", 0.5, 0, 500},
      {"2", "2 0 0 1.6E6 0 0 0 0.03 0.03\n0 0 2 2 7 7 9 9\n4 3 3 0 0 3 3 4\n", 0.07, 900, 800}};
  for (const auto& c : CASES) {
    PerchedStreams model({{"80 80 1 TR", c.segment}}, c.columns, std::to_string(c.K));
    model.package("GHB", "1 0\n1\n1 1 1 9 1E6\n");  // holds the water table
    model.run_well();
    EXPECT_NEAR(model.discrepancy(), 0, 0.01);
    const std::vector<double> recharge = soil_budget(model.listing(), "RECHARGE TO GW", true),
                              storage = soil_budget(model.listing(), "CHANGE IN STORAGE", true),
                              loss = soil_budget(model.listing(), "STREAM LOSS", true);
    ASSERT_EQ(recharge.size(), 80U);
    const double lower = c.K * c.lower, upper = loss.back() - lower;
    const auto arrival = [&](double flux) {
      return 10 * 0.2 * std::pow(flux / c.K, 1 / 3.5) / flux;
    };
    const double first = arrival(c.K), last = arrival(upper / c.upper);
    for (int day = 1; day <= 80; ++day) {
      const auto i = std::size_t(day - 1);
      EXPECT_NEAR(loss[i], storage[i] + recharge[i], 1E-3) << day;
      if (std::fabs(day - first) < 1 || std::fabs(day - last) < 1) continue;
      const double expected = (day > first ? lower : 0) + (day > last ? upper : 0);
      EXPECT_NEAR(recharge[i], expected, 0.01 * expected) << c.columns << " columns, day " << day;
    }
    EXPECT_NEAR(model.budget("STREAM LEAKAGE").in, recharge.back(), 1E-3);
  }
}

TEST(SoilBeneathStreams, KeepsItsBalanceWhileStreamAndWaterTableChange) {
  // Steady seepage, a dry stream, a flood, and a well that draws the water table down and up again.
  PerchedStreams model({{"1 1 1 SS", "1 0 0 500 0 0 0 0.03\n5\n5\n"},
                        {"30 10 1 TR", "1 0 0 0 0 0 0 0.03\n"},
                        {"30 10 1.1 TR", "1 0 0 9000 0 0 0 0.03\n"},
                        {"30 10 1 TR", "1 0 0 5 0 0 0 0.03\n"}},
                       "1");
  model.package("WEL", "1 0\n0\n1\n1 1 1 -400\n-1\n1\n1 1 1 900\n");
  model.run_well();
  const std::string listing = model.listing();
  const std::vector<double> loss = soil_budget(listing, "STREAM LOSS", false);
  const std::vector<double> storage = soil_budget(listing, "CHANGE IN STORAGE", false);
  const std::vector<double> recharge = soil_budget(listing, "RECHARGE TO GW", false);
  ASSERT_EQ(loss.size(), 31U);
  for (std::size_t i = 0; i < loss.size(); ++i)
    EXPECT_NEAR(loss[i], storage[i] + recharge[i], 1E-3) << i;
  EXPECT_LT(storage[10], -50);          // the soil drains beneath the dry stream
  EXPECT_GT(storage[20], storage[10]);  // and fills again
  EXPECT_LT(std::fabs(model.discrepancy()), 0.01);
}

TEST(SoilBeneathStreams, KeepsWaterThatIsOnItsWayDown) {
  // The stream falls dry after five days, long before the water that it lost arrives: the rounding
  // of what the soil holds is no flow.
  PerchedStreams model(
      {{"5 1 1 TR", "1 0 0 900 0 0 0 0.03\n5\n5\n"}, {"20 20 1 TR", "1 0 0 0 0 0 0 0.03\n"}}, "1");
  model.run_well();
  const std::string listing = model.listing();
  const std::vector<double> storage = soil_budget(listing, "CHANGE IN STORAGE", true);
  ASSERT_EQ(storage.size(), 21U);
  EXPECT_GT(storage[0], 1);
  for (std::size_t i = 1; i < storage.size(); ++i) EXPECT_EQ(storage[i], 0) << i;
  for (const double discrepancy : soil_budget(listing, "PERCENT DISCREPANCY", true))
    EXPECT_NEAR(discrepancy, 0, 0.01);
}

}  // namespace
