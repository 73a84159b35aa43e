// What rivers still have for a farm when those with older rights have their water. A head gate at a
// river is a canal of no length, so that one rule serves all farms.
#pragma once

#include <cstddef>
#include <map>
#include <vector>

#include "streams/gwf2sfr7.hpp"

/// Whether the segment diverts a rate that it can be asked for: others follow what the river
/// carries.
bool can_be_asked(const SFRDATA& sfr, const Segment& segment);

/// What brings the water of a segment, where farms decide how much it carries.
enum CanalSource : int { not_a_canal = -1, river_source };
/// Finds the canals that lead to farms: for each segment a CanalSource, or the number of the canal
/// that it branches off from or goes on from. `served` are the segments with head gates.
std::vector<int> find_canals(const SFRDATA& sfr, const std::vector<int>& served);
inline bool is_canal(const std::vector<int>& canals, int segment) {
  return canals[std::size_t(segment)] != not_a_canal;
}

/// What farms found at a reach in the streams' last pass, and took of it.
struct GateWater {
  int reach = 0;
  double arriving = 0, taken = 0;
};

/// Canals are named by the reach that they begin with. Where gates lie at a river, that is theirs.
class RiverWater {
 public:
  /// Finds what the rivers would carry if no farm took water. The gates are given by reach.
  /// `losses` are those above each place where water can leave a river. Where it fell dry, the most
  /// so far count: the bed might take more than the river had, and water promised further down
  /// would be given away and taken back for ever.
  RiverWater(const SFRDATA& sfr, const std::vector<int>& canals,
             const std::vector<GateWater>& gates, std::vector<double>& losses);

  /// The most that a canal can still take, so that older ones lose nothing. Water that would not
  /// reach them is free.
  double most_for(int canal) const;
  void take(int canal, double water);

 private:
  static constexpr std::size_t NOWHERE = std::size_t(-1);
  /// A reach with head gates, the beginning of a diversion, or the end of a segment.
  struct Place {
    double left = 0;  ///< what flows on
    std::size_t below = NOWHERE;
    double diverted = 0;  ///< into a canal without rights, such as a town's
    std::size_t town = NOWHERE;
    double share = 0;        ///< of what the river loses, that such a canal loses
    bool has_right = false;  ///< whether farms take water here by now

    /// What the canal without rights misses of a drop that is gone.
    double lost_by_town() const { return diverted <= 0 ? 0 : left <= 0 ? 1 : share; }
  };
  class Survey;

  static double take_from(std::vector<Place>& places, std::size_t start, double most);

  std::vector<Place> places_;          ///< in the order of the water
  std::map<int, std::size_t> begins_;  ///< of the canals
};
