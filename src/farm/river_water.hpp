// What rivers still have for a canal when older ones have their water. Nothing here knows of farms.
#pragma once

#include <map>
#include <vector>

#include "streams/gwf2sfr7.hpp"

/// Segments count from 1.
struct RiverFlows {
  std::vector<int> below;    ///< the segment that each runs into; 0 for none
  std::vector<double> left;  ///< what flows out of each
  std::vector<double> town;  ///< what each diverts that is no canal of a farm; else 0
};

/// What the rivers would carry if these canals were closed, by the streams' last pass. The canals'
/// segments are given with water that they diverted for nobody. `losses` are those of each segment;
/// where one fell dry, the most so far: its bed might take more than it had, and water promised
/// further down would be given away and taken back for ever.
RiverFlows flows_without_canals(const SFRDATA& sfr, const std::map<int, double>& canals,
                                std::vector<double>& losses);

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
