// The network that stream segments form: which feeds which, and the order in which water runs
// through them. It is made once a stress period, so that a pass over the streams searches nothing.
#pragma once

#include <vector>

#include "utilities/array.hpp"

/// Water runs out of one segment into another.
struct StreamLink {
  int from, to;
};

/// A list of segments for each segment, in the order of the links that they come from.
class SegmentLists {
 public:
  SegmentLists() = default;
  /// `owner` is the end of a link whose list the other end joins.
  SegmentLists(int segments, const std::vector<StreamLink>& links, int StreamLink::*owner);

  View1<const int> operator()(int segment) const {
    const int begin = begins_[std::size_t(segment)], end = begins_[std::size_t(segment) + 1];
    return {members_.data() + begin, {Range(end - begin)}};
  }

 private:
  std::vector<int> begins_;  ///< where a segment's list begins; the next one begins at its end
  std::vector<int> members_;
};

struct StreamNetwork {
  std::vector<int> order;   ///< every segment after those that it gets water from, else by number
  SegmentLists feeders;     ///< the segments that run into one
  SegmentLists diversions;  ///< the segments that divert water from one
  /// Where water runs in a ring, one link of it is late: it leads back to a segment that comes
  /// earlier in the order and so gets what ran along the link in the pass before.
  std::vector<StreamLink> late_links;
};

/// Segments count from 1, and each link joins two of them.
StreamNetwork order_streams(int segments, const std::vector<StreamLink>& tributaries,
                            const std::vector<StreamLink>& diversions);
/// Names the segments where water runs in a ring.
void warn_of_rings(const StreamNetwork& network);
