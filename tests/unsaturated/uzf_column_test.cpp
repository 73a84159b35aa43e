// What passes through a column of soil at a given head.

#include "unsaturated/uzf_column.hpp"

#include <cmath>
#include <random>

#include "support.hpp"

namespace {

constexpr ColumnStep AT_ONCE{1, 1, false, {10, 1E-7}};

// By hand: of 0.02, a quarter is turned away a quarter up the depressions, where ground water comes
// out through a quarter of the land; roots find half of their demand halfway down.
TEST(UzfColumns, AnswerTheHead) {
  ColumnTop land;
  land.surface = 50;
  land.depression = 0.4;
  land.leakance = 0.1;
  land.rate = 0.02;
  land.demand = 0.004;
  land.root_depth = 2;
  ColumnTop lakebed;
  lakebed.surface = 50;
  lakebed.rate = 0.02;
  const struct {
    const ColumnTop& top;
    double height, recharge, rejected, seepage, ground_water_uptake, slope;
  } cases[] = {
      {land, -3, 0.02, 0, 0, 0, 0},
      {land, -1, 0.02, 0, 0, 0.002, -0.002},
      {land, 0.1, 0.015, 0.005, 0.0025, 0.004, -0.05 - 0.05},
      {land, 0.5, 0, 0.02, 0.05, 0.004, -0.1},
      {lakebed, -0.1, 0.02, 0, 0, 0, 0},
      {lakebed, 0.1, 0, 0, 0, 0, 0},  // the lake keeps what the soil can't take
  };
  for (const auto& c : cases) {
    UzfColumn column;
    column.area = 10;
    const double slope = exchange(column, c.top, AT_ONCE, 50 + c.height);
    EXPECT_NEAR(column.flows.recharge, 10 * c.recharge, 1E-12) << c.height;
    EXPECT_NEAR(column.flows.rejected, 10 * c.rejected, 1E-12) << c.height;
    EXPECT_NEAR(column.flows.seepage, 10 * c.seepage, 1E-12) << c.height;
    EXPECT_NEAR(column.flows.ground_water_uptake, 10 * c.ground_water_uptake, 1E-12) << c.height;
    EXPECT_NEAR(slope, 10 * c.slope, 1E-12) << c.height;
  }
}

// Soil that passes 0.01 a day ends at a cell 10 below land, under cells that have fallen dry. A
// head above that cell finds no water in them, nor does a lake that has come to stand on it.
TEST(UzfColumns, KeepTheSoilOfDryCells) {
  ColumnTop land;
  land.depression = 0.5;
  land.rate = 0.01;
  land.cell_top = -10;
  ColumnTop lakebed;
  lakebed.surface = lakebed.cell_top = -10;
  const struct {
    const ColumnTop& top;
    double head, infiltration;
  } cases[] = {{land, -10, 0.01}, {land, -3, 0.01}, {land, 0.25, 0.005}, {lakebed, -9, 0}};
  for (const auto& c : cases) {
    UzfColumn column;
    column.area = 1;
    column.soil = {0.1, 0.2, 3.5};
    make_steady(column.profile, column.soil, 0.01, 10);
    const ColumnStep day{1, 1, true, {10, 1E-7}};
    exchange(column, c.top, day, c.head);
    finish(column, c.top, day, c.head);
    EXPECT_NEAR(column.flows.recharge, 0.01, 1E-12) << c.head;
    EXPECT_NEAR(column.flows.infiltration, c.infiltration, 1E-12) << c.head;
    EXPECT_NEAR(column.flows.storage_change, c.infiltration - 0.01, 1E-12) << c.head;
  }
}

// Over roots of 2, a head 1 below land leaves them moist soil for half of their demand. Ground
// water gives half of the rest.
TEST(UzfColumns, GiveRootsFromGroundWaterWhatTheSoilDoesNot) {
  ColumnTop land;
  land.rate = 0.01;
  land.demand = 0.004;
  land.root_depth = 2;
  UzfColumn column;
  column.area = 1;
  column.soil = {0.1, 0.2, 3.5};
  make_steady(column.profile, column.soil, 0.01, 1);
  exchange(column, land, {1, 1, true, {10, 1E-7}}, -1);
  EXPECT_NEAR(column.flows.uptake, 0.002, 1E-12);
  EXPECT_NEAR(column.flows.ground_water_uptake, 0.001, 1E-12);
}

/// One cell with a drain. Its balance at a head: what the cell gains less what it stores.
struct DrainedCell {
  double yield, drain, drain_head, length;
  double rest(double gain, double head, double old_head) const {
    return gain - yield / length * (head - old_head) - drain * (head - drain_head);
  }
};

// Months of rain and drought over 2,000 different cells, most of them wet up to the surface at
// times. The outer iterations soon find the head at which the cell balances, and no water is lost.
TEST(UzfColumns, LeadToTheWaterTable) {
  std::mt19937 random(5);
  const auto number = [&](double from, double to) {
    return from + (to - from) * double(random()) / double(std::mt19937::max());
  };
  int iterations = 0, steps = 0;
  for (int i = 0; i < 2000; ++i) {
    UzfColumn column;
    column.area = 1;
    column.soil = {std::pow(10, number(-3, 0.5)), number(0.05, 0.3), number(2, 6)};
    ColumnTop top;
    top.depression = number(0.05, 1);
    top.leakance = column.soil.conductivity / number(0.5, 10);
    ColumnStep step{number(1, 60), 1, true, {10, 1E-7}};
    if (i % 3 == 0) {
      step.parts = std::max(int(step.length), 1);
      top.demand = number(0, 0.006);
      top.root_depth = number(0.5, 3);
      top.root_content = number(0, 0.05);
    }
    const double yield = i % 4 == 0 ? 1E-4 : column.soil.capacity;  // a cell may be confined
    const DrainedCell cell{yield, std::pow(10, number(-6, -2)), number(-20, 0), step.length};
    double head = number(-15, 1);
    for (int month = 0; month < 12; ++month, ++steps) {
      top.rate = month % 3 == 0 ? 0 : std::min(column.soil.conductivity, number(0, 0.02));
      const double old_head = head, CELLDIAG = -cell.yield / cell.length - cell.drain;
      double move = 1;
      for (int n = 0; std::fabs(move) > 1E-6; ++n, ++iterations) {
        ASSERT_LT(n, 80) << "column " << i << ", month " << month;
        form_term(column, top, step, head, CELLDIAG);
        const BoundaryTerm& term = column.term;
        move = cell.rest(term.flow(head), head, old_head) / (term.conductance - CELLDIAG);
        head += move;
      }
      exchange(column, top, step, head);
      EXPECT_NEAR(cell.rest(column.flows.gain(), head, old_head), 0, 1E-6) << "column " << i;
      finish(column, top, step, head);
      const SoilWater& flows = column.flows;
      ASSERT_NEAR(flows.infiltration, flows.recharge + flows.uptake + flows.storage_change, 1E-13);
    }
  }
  EXPECT_LT(iterations, 4 * steps);
}

// Ground water comes down to a lakebed, beneath which its cell turns from confined to convertible.
// Over the bed the lake feeds the cell itself, then its seepage soaks in. As the lake follows, each
// iteration finds another curve.
TEST(UzfColumns, LeadDownToALakebed) {
  constexpr double LEAKANCE = 1E-4, STAGE = 1.25, DRAIN = 4.2E-4, DRAIN_HEAD = -0.5, OLD_HEAD = 0.8;
  const ColumnStep step{10, 1, true, {10, 1E-7}};
  UzfColumn column;
  column.area = 1;
  column.land = -0.1;
  column.soil = {1, 0.14, 5};
  ColumnTop lakebed;
  lakebed.cell_top = 0;
  const auto yield = [](double head) { return head < 0 ? 0.14 : 1E-4; };
  double head = OLD_HEAD, move = 1;
  for (int n = 0; std::fabs(move) > 1E-6; ++n) {
    ASSERT_LT(n, 20);
    lakebed.rate = LEAKANCE * (STAGE + 1E-6 * n);
    const double bed = head < 0 ? 0 : LEAKANCE, CELLDIAG = -yield(head) / step.length - DRAIN;
    form_term(column, lakebed, step, head, CELLDIAG);
    const double stored = yield(head) * head - yield(OLD_HEAD) * OLD_HEAD;
    move = (column.term.flow(head) + bed * (STAGE - head) - DRAIN * (head - DRAIN_HEAD) -
            stored / step.length) /
           (column.term.conductance + bed - CELLDIAG);
    head += move;
  }
}

}  // namespace
