// Farms that share canals and rivers, most of them by water rights. Numbers follow by hand.

#include <algorithm>
#include <cmath>
#include <sstream>

#include "farm/canal_memory.hpp"
#include "support.hpp"

namespace {

/// Row 2 has specified heads, and its first cells are a farm each, which uses this much. `gates`
/// are the records of their head gates, `rules` those from IEFFBEH to PCLOSE.
class RightsModel : public Model {
 public:
  RightsModel(int columns, const std::string& heads, int farms, double use,
              const std::string& gates, const std::string& rules = "0 0 -1 2  0 1 0 0 -1 3 0.01")
      : Model(grid(columns, heads)) {
    add_flow_and_solver();
    std::ostringstream numbers;
    for (int f = 1; f <= columns; ++f) numbers << (f <= farms ? f : 0) << " ";
    package("ZOR", "0 " + std::to_string(farms) + " 1 1  1 2 2 1 1 1  " + rules +
                       "  0 0 0 2 0 0\n" + "CONSTANT 100\nINTERNAL 1 (FREE) -1\n" +
                       std::to_string(columns) + "*0\n" + numbers.str() +
                       "\nCONSTANT 1\nCONSTANT 1\n1 0.2\nCONSTANT 1\n1 1.5\n" + "1 1 0 0\n1 0 0\n" +
                       gates + "0\n1 " + std::to_string(use / 1E4) + " 0\nCONSTANT 0\n");
  }

  /// The canal water of the farms.
  std::vector<double> taken() const {
    std::istringstream budgets(read("FB_DETAILS.OUT"));
    std::string line;
    std::getline(budgets, line);
    const std::size_t end = line.find("Q-srd-in") + 8, width = 18;
    std::vector<double> taken;
    while (std::getline(budgets, line)) taken.push_back(std::stod(line.substr(end - width, width)));
    if (taken.empty()) ADD_FAILURE() << "the farms have no budgets";
    return taken;
  }

  int iterations() const {
    const std::string text = listing(), line = "TIMESTEP FLAG";
    int count = 0;
    for (std::size_t at = 0; (at = text.find(line, at)) != std::string::npos; ++at) ++count;
    return count;
  }

 private:
  static ModelGrid grid(int columns, const std::string& heads) {
    ModelGrid grid;
    grid.rows = 2;
    grid.columns = columns;
    grid.delr = grid.delc = 100;
    grid.top = 100;
    grid.bottoms = {-100};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n" + std::to_string(columns) + "*1\n" +
                   std::to_string(columns) + "*-1"};
    grid.heads = heads;
    return grid;
  }
};

/// Each farm has a canal of its own. Its head gate is the third reach there, and `bed` the
/// conductivity of the reaches, of which each is 1 long and 4 wide.
class OwnCanals : public RightsModel {
 public:
  OwnCanals(int farms, double use, double river, double bed)
      : RightsModel(farms, "CONSTANT 0", farms, use, gates(farms)) {
    std::ostringstream reaches, periods;
    for (int n = 1; n <= farms + 1; ++n) {
      const int column = std::min(n, farms);
      for (int r = 1; r <= 3; ++r) reaches << "1 1 " << column << " " << n << " " << r << " 1\n";
      periods << n << " 1 0 ";
      if (n == 1)
        periods << "0 " << river << " 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n";
      else
        periods << "1 0 0 0 0 0 0.03\n" << bed << " 1 9 4\n" << bed << " 1 8 4\n";
    }
    const std::string segments = std::to_string(farms + 1);
    package("SFR", std::to_string(3 * farms + 3) + " " + segments + " 0 0 86400 0.0001 0 0\n" +
                       reaches.str() + segments + " 0 0\n" + periods.str());
  }

 private:
  static std::string gates(int farms) {
    std::ostringstream gates;
    for (int f = 1; f <= farms; ++f) gates << f << " 0 0 " << f + 1 << " 3\n";
    return gates.str();
  }
};

// The streams run, the farms take their water, and nothing changes any more, however many there
// are. The youngest ones find the river empty.
TEST(WaterRights, SettleTogether) {
  OwnCanals model(40, 100, 3450, 0);
  model.run_well();
  double left = 3450;
  for (const double taken : model.taken()) {
    EXPECT_NEAR(taken, std::min(left, 100.0), 0.01);
    left -= taken;
  }
  EXPECT_LE(model.iterations(), 5);
}

// Farms 1 and 2 stand at a river of 100, farm 3 has a canal from its first segment, which ends
// between them. The older a right, the further down it lies.
TEST(WaterRights, HoldAcrossSegmentsForFarmsAtTheRiver) {
  RightsModel model(4, "CONSTANT 0", 3, 45, "1 0 0 3 1\n2 0 0 1 3\n3 0 0 2 1\n");
  model.package("SFR",
                "5 3 0 0 86400 0.0001 0 0\n1 1 1 1 1 1\n1 1 2 1 2 1\n1 1 3 1 3 1\n1 1 3 2 1 1\n"
                "1 1 4 3 1 1\n3 0 0\n1 1 3 0 100 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n"
                "2 1 0 1 0 0 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n3 1 0 0 0 0 0 0 0.03\n0 1 7 4\n"
                "0 1 6 4\n");
  model.run_well();
  EXPECT_THAT(model.taken(), testing::Pointwise(testing::DoubleNear(0.01), {45., 45., 10.}));
}

// The canal is segment 2, with farm 2. It goes on in segment 3, with farm 3, and from there
// branches off to farm 1. A branch without farms asks for nine tenths of what comes to the end of
// segment 2.
TEST(WaterRights, HoldWhereCanalsBranch) {
  const struct { double river, bed, youngest; } CASES[] = {{100, 0, 10}, {10000, 5, 45}};
  for (const auto& c : CASES) {
    RightsModel model(4, "CONSTANT 0", 3, 45, "1 0 0 4 2\n2 0 0 2 1\n3 0 0 3 2\n");
    std::ostringstream sfr;
    sfr << "10 5 0 0 86400 0.0001 0 0\n";
    for (int reach = 0; reach < 10; ++reach)
      sfr << "1 1 " << reach % 4 + 1 << " " << reach / 2 + 1 << " " << reach % 2 + 1 << " 1\n";
    sfr << "5 0 0\n1 1 0 0 " << c.river << " 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n";
    for (const char* const canal : {"2 1 3 1 0 0", "3 1 0 0 0", "4 1 0 3 0 0", "5 1 0 2 -2 0.9"})
      sfr << canal << " 0 0 0 0.03\n" << c.bed << " 1 9 4\n" << c.bed << " 1 8 4\n";
    model.package("SFR", sfr.str());
    model.run_well();
    EXPECT_THAT(model.taken(),
                testing::Pointwise(testing::DoubleNear(0.01), {45., 45., c.youngest}));
  }
}

// Without rights. Farm 1 leaves its water in the canal, since it doesn't pay. Farm 3 stands further
// down and farm 4 at a branch; farm 2 has a canal of its own. What nobody needs stays in the river.
TEST(WaterPool, LeavesNeighboursTheirWater) {
  const struct {
    int asked, diverted;
    double last;
  } CASES[] = {{100, 90, 45}, {70, 70, 25}};
  for (const auto& c : CASES) {
    RightsModel model(4, "CONSTANT 0", 4, 45,
                      "1 100 0 10\n1 1 0 0 0 1E6 0 0 2\n2 1 0 0 0 0.5 0 0 2\n"
                      "3 1 0 0 0 0.5 0 0 2\n4 1 0 0 0 0.5 0 0 2\n"
                      "1 0 0 2 1\n2 0 0 3 1\n3 0 0 2 2\n4 0 0 4 1\n",
                      "0 0 4 1 1 2  0 1 0 0 -1 0");
    std::ostringstream sfr;
    sfr << "6 4 0 0 86400 0.0001 0 0\n1 1 1 1 1 1\n1 1 1 1 2 1\n1 1 1 2 1 1\n1 1 2 2 2 1\n"
        << "1 1 3 3 1 1\n1 1 4 4 1 1\n4 0 0\n1 1 0 0 500 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n";
    for (int canal = 2; canal <= 4; ++canal)
      sfr << canal << " 1 0 " << canal / 4 + 1 << " 0 " << (canal == 2 ? c.asked : 45)
          << " 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n";
    model.package("SFR", sfr.str());
    model.run_well();
    EXPECT_THAT(model.taken(),
                testing::Pointwise(testing::DoubleNear(0.01), {0., 45., 45., c.last}));
    const std::string listing = model.listing(), title = "diversion from segment#    2:";
    EXPECT_NEAR(std::stod(listing.substr(listing.rfind(title) + title.size())), c.diverted, 0.01);
  }
}

// Two reaches before each head gate lose more than 4 x 50 each: what is sent doubles until some
// of it comes through.
TEST(WaterRights, FillCanalsThatLeak) {
  OwnCanals model(2, 1, 1E4, 50);
  model.run_well();
  EXPECT_THAT(model.taken(), testing::Each(testing::DoubleNear(1, 0.001)));
  EXPECT_LT(model.iterations(), 25);
}

// At the heads that the step begins with the canal gains more ground water than both farms use. At
// those that come out it leaks.
TEST(WaterRights, OpenACanalThatNoLongerGains) {
  RightsModel model(4, "INTERNAL 1 (FREE) -1\n12 12 15 15\n12 12 -20 -20", 2, 30,
                    "1 0 0 2 2\n2 0 0 2 4\n");
  model.package("SFR",
                "5 2 0 0 86400 0.0001 0 0\n1 1 1 1 1 1\n1 1 1 2 1 1\n1 1 2 2 2 1\n1 1 3 2 3 1\n"
                "1 1 4 2 4 1\n2 0 0\n1 1 0 0 10000 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n"
                "2 1 0 1 0 0 0 0 0 0.03\n3 1 9 4\n3 1 8 4\n");
  model.run_well();
  EXPECT_THAT(model.taken(), testing::Each(testing::DoubleNear(30, 0.01)));
}

// Its bed swallows nearly all that is sent in addition, while ground water arrives from further
// down.
TEST(WaterRights, FillACanalThatLosesAndGains) {
  RightsModel model(4, "INTERNAL 1 (FREE) -1\n5 5 12 12\n5 5 12 12", 1, 100, "1 0 0 2 4\n");
  model.package("SFR",
                "5 2 0 0 86400 0.0001 0 0\n1 1 1 1 1 1\n1 1 1 2 1 50\n1 1 2 2 2 50\n"
                "1 1 3 2 3 50\n1 1 4 2 4 50\n2 0 0\n1 1 0 0 10000 0 0 0 0.03\n0 1 19 4\n"
                "0 1 18 4\n2 1 0 1 0 0 0 0 0 0.03\n3 1 14 4\n3 1 6 4\n");
  model.run_well();
  EXPECT_NEAR(model.taken()[0], 100, 0.01);
  EXPECT_LE(model.iterations(), 35);
}

// What a farm can have swings about 100, each time by this part of the swing before.
TEST(WaterRights, HoldAFarmOnlyIfItsSwingsDoNotCalmDown) {
  const struct { double part, held; } CASES[] = {{0.6, HUGE_VAL}, {1, 50}};
  for (const auto& c : CASES) {
    RightHistory right;
    double before = 0, swing = 50;
    for (int call = 1; call <= 20; ++call, swing *= -c.part) {
      const double now = std::min(100 + swing, right.most());
      if (now != before && right.turns(before, now, true)) right.hold(now);
      before = now;
    }
    EXPECT_EQ(right.most(), c.held) << c.part;
  }
}

}  // namespace
