// Conductivity whose main directions turn, against heads that solve the flow equation exactly.

#include <cmath>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

namespace {

constexpr int COLUMNS = 7, ROWS = 6;
constexpr double DELR = 100, DELC = 80, HIGH = 20, LOW = 4;  ///< transmissivities

/// Conductivities of 2 and 0.4 in a layer 10 thick, turned by an angle. The heads on the outer
/// cells are x y / 10000 above the base.
class TurnedModel : public Model {
 public:
  TurnedModel(double angle, double base, double recharge) : Model(grid(base)) {
    package("ZAR2", unit_file("0\n0\n", {{0, 10, HIGH / 10, 1, 0, 0, LOW / HIGH}}));
    if (angle != 0)
      package("LVDA", "2\nTURN LVDA 10 1\n1 NONE ALL\nON LVDA " + std::to_string(angle - 10) +
                          " 1\n1 NONE ALL\n");
    std::ostringstream rates;
    rates.precision(9);
    rates << "1 0\n0\nCONSTANT " << recharge << '\n';
    package("RCH", rates.str());
  }
  static double height(int column, int row) {
    return (column + 0.5) * DELR * (row + 0.5) * DELC / 1e4;
  }

 private:
  static ModelGrid grid(double base) {
    ModelGrid grid;
    grid.columns = COLUMNS;
    grid.rows = ROWS;
    grid.delr = DELR;
    grid.delc = DELC;
    grid.bottoms = {-10};
    std::ostringstream status, heads;
    status << "INTERNAL 1 (FREE) -1";
    heads << "INTERNAL 1 (FREE) -1";
    for (int r = 0; r < ROWS; ++r)
      for (int c = 0; c < COLUMNS; ++c) {
        const bool outer = r == 0 || r == ROWS - 1 || c == 0 || c == COLUMNS - 1;
        status << (c == 0 ? '\n' : ' ') << (outer ? -1 : 1);
        heads << (c == 0 ? '\n' : ' ') << base + (outer ? height(c, r) : 0);
      }
    grid.ibound = {status.str()};
    grid.heads = heads.str();
    return grid;
  }
};

}  // namespace

// Txx h_xx + 2 Txy h_xy + Tyy h_yy + recharge = 0 holds for h = x y and a recharge of -2 Txy.
TEST(TurnedAnisotropy, MeetsAnExactSolution) {
  for (const double base : {0.0, 2000.0}) {
    const double TXY = (HIGH - LOW) / 2 * std::sin(2 * 30 * std::acos(-1) / 180);
    TurnedModel model(30, base, -2 * TXY / 1e4);
    model.package("PCG", "300 50 1\n1E-8 1E-6 1 2 0 0 1\n");
    model.run_well();
    const std::vector<double> heads = model.heads();
    for (int n = 0; n < COLUMNS * ROWS; ++n)
      EXPECT_NEAR(heads[std::size_t(n)], base + TurnedModel::height(n % COLUMNS, n / COLUMNS),
                  base == 0 ? 1e-5 : 2e-4);
    EXPECT_NEAR(model.discrepancy(), 0, 0.01);
  }
}

// Turned by 180 degrees the conductivities are as they were.
TEST(TurnedAnisotropy, ChangesNothingWhereDirectionsStay) {
  TurnedModel plain(0, 0, 1e-4), turned(180, 0, 1e-4);
  for (Model* model : {static_cast<Model*>(&plain), static_cast<Model*>(&turned)}) {
    model->package("PCG", "300 50 1\n1E-8 1E-6 1 2 0 0 1\n");
    model->run_well();
  }
  EXPECT_THAT(turned.heads(), testing::Pointwise(testing::DoubleNear(1e-5), plain.heads()));
}

// Although the heads around it push water along, nothing passes a closed wall.
TEST(TurnedAnisotropy, StopsAtWalls) {
  TurnedModel model(30, 0, 0);
  std::string walls = "0 0 6\n";
  for (int r = 1; r <= ROWS; ++r)
    walls += "1 " + std::to_string(r) + " 3 " + std::to_string(r) + " 4 0\n";
  model.package("HFB6", walls);
  model.package("PCG", "300 50 1\n1E-8 1E-6 1 2 0 0 1\n");
  model.run_well();
  const std::vector<double> flows = model.flows("FLOW RIGHT FACE");
  for (int r = 0; r < ROWS; ++r) EXPECT_EQ(flows[std::size_t(r * COLUMNS + 2)], 0);
  EXPECT_NE(flows[COLUMNS + 1], 0);
  EXPECT_NEAR(model.discrepancy(), 0, 0.01);
}

TEST(TurnedAnisotropy, NeedsMoreThanOneIteration) {
  TurnedModel model(30, 0, 0);
  model.package("PCG", "1 50 1\n1E-8 1E-6 1 2 0 0 1\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), testing::HasSubstr("NEEDS MORE THAN ONE OUTER ITERATION"));
}
