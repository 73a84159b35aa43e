#include "streams/channel.hpp"

#include "gtest/gtest.h"

namespace {

/// A channel 10 wide at the bottom with vertical walls, a flat bench of 20 on the right from height
/// 2 on, and its lowest point at height 5.
const SectionPoints BENCH{{{0, 9}, {0, 7}, {0, 7}, {0, 5}, {10, 5}, {10, 7}, {30, 7}, {30, 9}}};

TEST(ChannelShape, FollowsManningsFormula) {
  // flow = manning area (area / perimeter)^(2/3) sqrt(slope), told for a wide channel (perimeter =
  // width), for the bottom of the section, and for channel and bank with the bench under water.
  const double root_slope = std::sqrt(0.0004);
  const auto manning = [&](double n, double area, double perimeter) {
    return n * area * std::pow(area / perimeter, 2.0 / 3) * root_slope;
  };
  const ChannelShape wide = ChannelShape::wide(30), section = ChannelShape::section(BENCH, 30, 10);
  const struct {
    const ChannelShape& shape;
    double depth, flow, width, perimeter;
  } CASES[] = {
      {wide, 1.5, manning(30, 1.5 * 8, 8), 8, 8},
      {section, 1.5, manning(30, 1.5 * 10, 13), 10, 13},
      {section, 3, manning(30, 3 * 10, 14) + manning(10, 1 * 20, 21), 30, 36},
      {section, 6, manning(30, 6 * 10, 14) + manning(10, 4 * 20, 22), 30, 38},
  };
  for (const auto& c : CASES) {
    const ChannelWater water = Channel(c.shape, 8, 0.0004).at(c.depth);
    EXPECT_NEAR(water.flow, c.flow, 1E-12 * c.flow) << c.depth;
    EXPECT_NEAR(water.width, c.width, 1E-12) << c.depth;
    EXPECT_NEAR(water.perimeter, c.perimeter, 1E-12) << c.depth;
  }
}

TEST(ChannelShape, FollowsPowersAndTables) {
  // Between and beyond the points of a table logarithms follow straight lines: this one holds
  // flow = 8 depth^1.5 and width = 4 depth^0.5 from its first point on, below which both are in
  // proportion to the depth. The power law is the same relation, the other way round.
  const ChannelShape table = ChannelShape::table({{1, 0.25, 2}, {8, 1, 4}, {64, 4, 8}});
  const ChannelShape powers = ChannelShape::powers(0.25, 2.0 / 3, 2, 1.0 / 3);
  for (const double depth : {0.1, 0.25, 0.7, 1.0, 3.0, 20.0}) {
    const double flow = 8 * std::pow(depth, 1.5), width = 4 * std::sqrt(depth);
    const ChannelWater by_table = Channel(table, 0, 0).at(depth);
    EXPECT_NEAR(by_table.flow, depth < 0.25 ? 4 * depth : flow, 1E-12 * flow) << depth;
    EXPECT_NEAR(by_table.width, depth < 0.25 ? 8 * depth : width, 1E-12 * width) << depth;
    const ChannelWater by_powers = Channel(powers, 0, 0).at(depth);
    EXPECT_NEAR(by_powers.flow, flow, 1E-12 * flow) << depth;
    EXPECT_NEAR(by_powers.width, width, 1E-12 * width) << depth;
  }
}

TEST(Channel, FindsTheDepthOfAFlowFromAnywhere) {
  const ChannelShape shapes[] = {ChannelShape::wide(30), ChannelShape::section(BENCH, 30, 10),
                                 ChannelShape::powers(0.25, 0.4, 2, 0.3),
                                 ChannelShape::powers(0.25, 1.5, 2, 0.3),
                                 ChannelShape::table({{1, 0.25, 2}, {8, 1, 4}, {64, 4, 8}})};
  for (const ChannelShape& shape : shapes)
    for (const double flow : {1E-6, 0.3, 8.0, 30.0, 1E5})
      for (const double guess : {0.0, 1E-6, 1.0, 1E4}) {
        const ChannelWater water = Channel(shape, 8, 0.0004).carrying(flow, guess);
        EXPECT_NEAR(Channel(shape, 8, 0.0004).at(water.depth).flow, flow, 1E-9 * flow)
            << shape.method() << " from " << guess;
      }
}

TEST(Channel, TakesTheLowestOfSeveralDepths) {
  // Once the bench within the channel is flooded, 2 above the bottom, its friction brakes the
  // water: just below it the flow is 9.7, just above it 2.7, and 9.7 again 0.24 higher.
  const SectionPoints bench{{{0, 5}, {0, 4}, {0, 0}, {4, 0}, {4, 2}, {40, 2}, {40, 4}, {40, 5}}};
  const ChannelShape shape = ChannelShape::section(bench, 1, 1);
  const Channel channel(shape, 0, 1);
  for (const double guess : {0.0, 1.0, 2.1, 5.0}) {
    const double depth = channel.carrying(9, guess).depth;
    EXPECT_NEAR(4 * depth * std::pow(4 * depth / (4 + depth), 2.0 / 3), 9, 1E-9) << guess;
  }
}

}  // namespace
