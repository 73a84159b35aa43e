/*
 * Checks the order in which stream segments are computed, and which links must lag because they
 * run against it. Two small networks and a ring have orders worked out by hand; random networks
 * are then held against a separate search for where water can go.
 */
#include "streams/stream_network.hpp"

#include <algorithm>
#include <random>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::ElementsAre;

std::vector<int> list(View1<const int> segments) { return {segments.begin(), segments.end()}; }

TEST(StreamNetworks, RunByNumberWhereWaterAllows) {
  // 1 and 2 join in 3; what 4 diverts from it comes back through 5 at the mouth 6.
  EXPECT_THAT(order_streams(6, {{1, 3}, {2, 3}, {4, 5}, {5, 6}, {3, 6}}, {{3, 4}}).order,
              ElementsAre(1, 2, 3, 4, 5, 6));
  // Numbered from the mouth up, with a canal 5 that goes elsewhere.
  const StreamNetwork network =
      order_streams(7, {{7, 4}, {6, 4}, {3, 2}, {2, 1}, {4, 1}}, {{4, 3}, {4, 5}});
  // 4 waits for 6 and 7. Canal 5 is ready once 4 is done, but 3, 2 and 1 become ready in turn with
  // lower numbers and go first. Feeders keep the order of their links instead: 7, 6.
  EXPECT_THAT(network.order, ElementsAre(6, 7, 4, 3, 2, 1, 5));
  EXPECT_THAT(list(network.feeders(4)), ElementsAre(7, 6));
  EXPECT_THAT(list(network.diversions(4)), ElementsAre(3, 5));
  EXPECT_TRUE(network.late_links.empty());
}

TEST(StreamNetworks, CloseARingWhereItsOwnWaterReturns) {
  // 5 enters the ring 2-1-3, which 4 leaves.
  const StreamNetwork network = order_streams(5, {{5, 2}, {2, 1}, {1, 3}, {3, 2}}, {{3, 4}});
  // The ring opens at 2, where outside water enters, so only 3 to 2 lags. Opening it at 1 would
  // delay 2 to 1 instead.
  EXPECT_THAT(network.order, ElementsAre(5, 2, 1, 3, 4));
  ASSERT_EQ(network.late_links.size(), 1);
  EXPECT_EQ(network.late_links[0].from, 3);
  EXPECT_EQ(network.late_links[0].to, 2);
}

/// Whether water gets from one segment to another.
bool reaches(const std::vector<StreamLink>& links, int from, int to) {
  // Grows while it is walked, hence the index. Taking each segment once ends the search in a ring.
  std::vector<int> wet = {from};
  for (std::size_t i = 0; i < wet.size(); ++i)
    for (const StreamLink& link : links)
      if (link.from == wet[i] && std::count(wet.begin(), wet.end(), link.to) == 0)
        wet.push_back(link.to);
  return std::count(wet.begin(), wet.end(), to) > 0;
}

TEST(StreamNetworks, LagOnRingsAlone) {
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    const int segments = 12;
    std::vector<StreamLink> tributaries, diversions;
    for (int i = 0; i < 14; ++i)
      (i % 3 == 0 ? diversions : tributaries)
          .push_back({1 + int(random() % segments), 1 + int(random() % segments)});
    const StreamNetwork network = order_streams(segments, tributaries, diversions);

    ASSERT_EQ(network.order.size(), segments);
    const auto place = [&network](int segment) {
      return std::find(network.order.begin(), network.order.end(), segment);
    };
    std::vector<StreamLink> links = tributaries;
    links.insert(links.end(), diversions.begin(), diversions.end());
    std::size_t backwards = 0;
    for (const StreamLink& link : links) {
      // A link from a segment to itself has equal places, so it counts as backwards too, and
      // reaches() holds for it at once.
      if (place(link.from) < place(link.to)) continue;
      ++backwards;
      EXPECT_TRUE(reaches(links, link.to, link.from)) << link.from << " to " << link.to;
    }
    EXPECT_EQ(network.late_links.size(), backwards);
  }
}

}  // namespace
