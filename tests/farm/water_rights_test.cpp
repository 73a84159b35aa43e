// Farms with water rights, each on a canal of its own from the same river. Numbers follow by hand.

#include <algorithm>
#include <sstream>

#include "support.hpp"

namespace {

/// Each farm has a cell that uses this much. Its head gate is the third reach of its canal, and
/// `bed` the conductivity of the reaches, of which each is 1 long and 4 wide.
class RightsModel : public Model {
 public:
  RightsModel(int farms, double use, double river, double bed) : Model(grid(farms)) {
    add_flow_and_solver();
    const std::string count = std::to_string(farms), segments = std::to_string(farms + 1);
    std::ostringstream reaches, periods, numbers, points;
    for (int n = 1; n <= farms + 1; ++n) {
      const int column = std::min(n, farms);
      for (int r = 1; r <= 3; ++r) reaches << "1 1 " << column << " " << n << " " << r << " 1\n";
      periods << n << " 1 0 ";
      if (n == 1)
        periods << "0 " << river << " 0 0 0 0.03\n0 1 9 4\n0 1 8 4\n";
      else
        periods << "1 0 0 0 0 0 0.03\n" << bed << " 1 9 4\n" << bed << " 1 8 4\n";
    }
    for (int f = 1; f <= farms; ++f) {
      numbers << f << " ";
      points << f << " 0 0 " << f + 1 << " 3\n";
    }
    package("SFR", std::to_string(3 * farms + 3) + " " + segments + " 0 0 86400 0.0001 0 0\n" +
                       reaches.str() + segments + " 0 0\n" + periods.str());
    package("ZOR", "0 " + count + " 1 1  1 2 2 1 1 1  0 0 -1 2  0 1 0 0 -1 3 0.01  0 0 0 2 0 0\n" +
                       "CONSTANT 100\nINTERNAL 1 (FREE) -1\n" + count + "*0\n" + numbers.str() +
                       "\nCONSTANT 1\nCONSTANT 1\n1 0.2\nCONSTANT 1\n1 1.5\n1 1 0 0\n1 0 0\n" +
                       points.str() + "0\n1 " + std::to_string(use / 1E4) + " 0\nCONSTANT 0\n");
  }

  /// The canal water of the farms.
  std::vector<double> taken() const {
    std::istringstream budgets(read("FB_DETAILS.OUT"));
    std::string line;
    std::getline(budgets, line);
    const std::size_t end = line.find("Q-srd-in") + 8, width = 18;
    std::vector<double> taken;
    while (std::getline(budgets, line)) taken.push_back(std::stod(line.substr(end - width, width)));
    return taken;
  }

  int iterations() const {
    const std::string text = listing(), line = "TIMESTEP FLAG";
    int count = 0;
    for (std::size_t at = 0; (at = text.find(line, at)) != std::string::npos; ++at) ++count;
    return count;
  }

 private:
  static ModelGrid grid(int farms) {
    ModelGrid grid;
    grid.rows = 2;
    grid.columns = farms;
    grid.delr = grid.delc = 100;
    grid.top = 100;
    grid.bottoms = {-100};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n" + std::to_string(farms) + "*1\n" +
                   std::to_string(farms) + "*-1"};
    return grid;
  }
};

// The streams run, the farms take their water, and nothing changes any more, however many there
// are. The youngest ones find the river empty.
TEST(WaterRights, SettleTogether) {
  RightsModel model(40, 100, 3450, 0);
  model.run_well();
  double left = 3450;
  for (const double taken : model.taken()) {
    EXPECT_NEAR(taken, std::min(left, 100.0), 0.01);
    left -= taken;
  }
  EXPECT_EQ(model.iterations(), 3);
}

// Two reaches before each head gate lose more than 4 x 50 each: what is sent doubles until some
// of it comes through.
TEST(WaterRights, FillCanalsThatLeak) {
  RightsModel model(2, 1, 1E4, 50);
  model.run_well();
  EXPECT_THAT(model.taken(), testing::Each(testing::DoubleNear(1, 0.001)));
  EXPECT_LT(model.iterations(), 25);
}

}  // namespace
