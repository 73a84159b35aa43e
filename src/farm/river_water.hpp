// What rivers still have for a canal when older ones have their water. Nothing here knows of farms:
// it begins with what flows in the rivers while the canals of all farms are closed.
#pragma once

#include <vector>

#include "streams/stream_network.hpp"

/// Segments count from 1.
struct RiverFlows {
  std::vector<int> below;    ///< the segment that each runs into; 0 for none
  std::vector<double> left;  ///< what flows out of each
  std::vector<double> town;  ///< what each diverts that is no canal of a farm; else 0
};

class RiverWater {
 public:
  RiverWater(const StreamNetwork& network, RiverFlows flows);

  /// The most that a canal can still divert from its river, so that older ones lose nothing. Water
  /// that would not reach them is free.
  double most_for(int river, int canal) const;
  void divert(int river, int canal, double water);

 private:
  double free_at(int river, int canal) const;
  /// Calls for the diversions of towns that a canal can take water from: its turn comes before
  /// theirs, and no older canal follows. The last one comes first.
  template <class Act>
  void for_each_town(int river, int canal, Act act) const;

  const StreamNetwork& network_;
  RiverFlows flows_;
  std::vector<bool> has_right_;  ///< of canals: whether they divert water by now
  std::vector<bool> is_tapped_;  ///< of rivers: whether such a canal begins there
};
