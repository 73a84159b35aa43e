// Linear programs against the corners of their feasible regions.

#include "farm/linopt.hpp"

#include <cmath>
#include <optional>
#include <random>

#include "farm/acreage.hpp"
#include "gtest/gtest.h"

namespace {

/// Whether a x + b y is held below, above or at a limit.
struct Side {
  double a, b, limit;
  int kind;  ///< -1 at most, 1 at least, 0 equal

  bool holds(double x, double y) const {
    const double rest = a * x + b * y - limit;
    return kind == 0 ? std::fabs(rest) < 1E-7 : kind * rest > -1E-7;
  }
};

/// The largest gain over all corners: crossings of two sides.
std::optional<double> best_corner(const std::vector<Side>& sides, double gain_x, double gain_y) {
  std::optional<double> best;
  for (const Side& p : sides)
    for (const Side& q : sides) {
      const double determinant = p.a * q.b - p.b * q.a;
      if (std::fabs(determinant) < 1E-9) continue;
      const double x = (p.limit * q.b - p.b * q.limit) / determinant;
      const double y = (p.a * q.limit - p.limit * q.a) / determinant;
      bool is_allowed = true;
      for (const Side& side : sides) is_allowed = is_allowed && side.holds(x, y);
      const double gain = gain_x * x + gain_y * y;
      if (is_allowed && (!best || gain > *best)) best = gain;
    }
  return best;
}

TEST(LinearProgram, FindsTheBestCorner) {
  std::mt19937 random(1);
  const auto number = [&random](int from, int to) {
    return double(int(random() % unsigned(to - from + 1)) + from);
  };
  int solved = 0, impossible = 0;
  for (int trial = 0; trial < 2000; ++trial) {
    std::vector<Side> sides = {{1, 0, 0, 1}, {0, 1, 0, 1}, {1, 1, 50, -1}};
    LinearProgram program;
    program.gains = {number(-5, 9), number(-5, 9)};
    program.at_most.push_back({50, {{1, 1}, {2, 1}}});
    for (int i = 0; i < 4; ++i) {
      const Side side{number(-3, 5), number(-3, 5), number(0, 20), int(number(-1, i == 0 ? 1 : 0))};
      if (side.kind == 0 && i > 1) continue;
      sides.push_back(side);
      auto& list = side.kind < 0   ? program.at_most
                   : side.kind > 0 ? program.at_least
                                   : program.equal;
      list.push_back({side.limit, {{1, side.a}, {2, side.b}}});
    }
    const auto best = best_corner(sides, program.gains[0], program.gains[1]);
    const LinearSolution found = LINOPT(program);
    ASSERT_EQ(found.result, best ? Optimum::found : Optimum::impossible) << trial;
    (best ? solved : impossible) += 1;
    if (best) {
      ASSERT_NEAR(found.gain, *best, 1E-6) << trial;
    }
  }
  EXPECT_GT(solved, 100);
  EXPECT_GT(impossible, 100);
}

TEST(LinearProgram, TellsWhenThereIsNoOptimum) {
  EXPECT_EQ(LINOPT({{1, 0}, {{5, {{2, 1}}}}, {}, {}}).result, Optimum::unbounded);
  EXPECT_EQ(LINOPT({{NAN, 1}, {{5, {{1, 1}, {2, 1}}}}, {}, {}}).result, Optimum::lost);
  // Nothing can enter: no gain is above 0.
  EXPECT_EQ(LINOPT({{-1, 0}, {{5, {{1, 1}}}}, {}, {}}).gain, 0);
}

// Water for half of a field that lacks a hundredth of a millimetre a day.
TEST(BestAcreage, IsTheSameInDaysAndSeconds) {
  for (const double day : {1.0, 86400.0}) {
    FarmField field;
    field.area = 100;
    field.need = 1E-5 / day;
    field.gain = {1, 1, 1};
    std::vector<FarmField> fields = {field};
    find_best_acreage(fields, {0, 50 * field.need, 0}, "FARM 1");
    EXPECT_NEAR(fields[0].irrigated.sum(), 50, 1E-6) << day;
  }
}

}  // namespace
