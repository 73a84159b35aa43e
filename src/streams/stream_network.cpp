/*
 * Turns links between segments into lists by segment and into an order in which water can be
 * followed in one pass. `order_streams` first has `closing_links` pick the links that close rings.
 * It leaves those out of the count of awaited inflows, since a ring would otherwise wait for
 * itself, and then releases segments as their inflows are done.
 */
#include "streams/stream_network.hpp"

#include <functional>
#include <queue>

#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

SegmentLists::SegmentLists(int segments, const std::vector<StreamLink>& links,
                           int StreamLink::*owner)
    : begins_(std::size_t(segments) + 2), members_(links.size()) {
  // Counts are kept one place further on, so that the sums below give where each list begins.
  // Owners 1, 3 and 1 among three segments lead to 0, 0, 2, 2, 3: list 1 has places 0 and 1, list
  // 2 is empty, list 3 has place 2.
  for (const StreamLink& link : links) ++begins_[std::size_t(link.*owner) + 1];
  for (std::size_t s = 1; s < begins_.size(); ++s) begins_[s] += begins_[s - 1];
  // A copy moves forward as the lists fill; `begins_` itself must stay.
  std::vector<int> next = begins_;
  for (const StreamLink& link : links)
    members_[std::size_t(next[std::size_t(link.*owner)]++)] = link.from + link.to - link.*owner;
}

namespace {

/// The links that lead back to a segment which their water has already passed. They are found by
/// following the water, from the headwaters first: so a ring closes where its own water returns.
std::vector<StreamLink> closing_links(const SegmentLists& downstream,
                                      const std::vector<int>& inflows) {
  enum Mark : char { unseen, on_the_way, done };
  std::vector<Mark> marks(inflows.size(), unseen);
  struct Stop {
    int segment;
    const int* next;
  };
  std::vector<Stop> way;
  std::vector<StreamLink> closing;
  const auto enter = [&](int segment) {
    marks[std::size_t(segment)] = on_the_way;
    way.push_back({segment, downstream(segment).begin()});
  };
  const auto follow_water = [&](int start) {
    enter(start);
    while (!way.empty()) {
      Stop& stop = way.back();
      if (stop.next == downstream(stop.segment).end()) {
        marks[std::size_t(stop.segment)] = done;
        way.pop_back();
        continue;
      }
      const int to = *stop.next++;
      // Meeting a segment that is `done` is no ring, just two ways that join again.
      if (marks[std::size_t(to)] == on_the_way) closing.push_back({stop.segment, to});
      // `enter` may move the vector's storage, so `stop` must not be used after it.
      if (marks[std::size_t(to)] == unseen) enter(to);
    }
  };
  // The second round finds rings that no headwater reaches. With 4 into 3, 3 into 2 and 2 into 3,
  // starting from headwater 4 makes 2 into 3 the late link; starting from 2 would make it 3 into
  // 2.
  for (const bool from_headwaters : {true, false})
    for (int s = 1; s < int(inflows.size()); ++s)
      if (marks[std::size_t(s)] == unseen && (!from_headwaters || inflows[std::size_t(s)] == 0))
        follow_water(s);
  return closing;
}

}  // namespace

StreamNetwork order_streams(int segments, const std::vector<StreamLink>& tributaries,
                            const std::vector<StreamLink>& diversions) {
  StreamNetwork network;
  network.feeders = SegmentLists(segments, tributaries, &StreamLink::to);
  network.diversions = SegmentLists(segments, diversions, &StreamLink::from);

  std::vector<StreamLink> links = tributaries;
  links.insert(links.end(), diversions.begin(), diversions.end());
  const SegmentLists downstream(segments, links, &StreamLink::from);
  std::vector<int> awaited(std::size_t(segments) + 1);  // inflows whose segment is to come
  for (const StreamLink& link : links) ++awaited[std::size_t(link.to)];
  network.late_links = closing_links(downstream, awaited);
  for (const StreamLink& link : network.late_links) --awaited[std::size_t(link.to)];

  // The smallest number comes out first, so the order doesn't depend on that of the links. With 3
  // into 1 and 1 into 4, it is 2, 3, 1, 4.
  std::priority_queue<int, std::vector<int>, std::greater<>> ready;
  for (int s = 1; s <= segments; ++s)
    if (awaited[std::size_t(s)] == 0) ready.push(s);
  while (!ready.empty()) {
    const int segment = ready.top();
    ready.pop();
    network.order.push_back(segment);
    // A late link leads to a segment that awaits nothing any more.
    for (const int to : downstream(segment))
      if (--awaited[std::size_t(to)] == 0) ready.push(to);
  }
  return network;
}

void warn_of_rings(const StreamNetwork& network) {
  for (const StreamLink& link : network.late_links)
    list_warning(" *** WARNING *** WATER RUNS IN A RING, FROM STREAM SEGMENT",
                 integer(link.from, 6), " BACK INTO SEGMENT", integer(link.to, 6));
}
