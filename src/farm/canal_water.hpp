// Who gets how much water from canals and rivers in an outer iteration. Farms ask one by one, and
// the streams run right after them, so that each can count on what it is told here.
//
// Without water rights a farm has what reaches its head gate. With them farms of lower numbers have
// older rights: the canals are closed, and each farm in turn opens its own as far as all older ones
// still get theirs. What it leaves serves the next one. Farms at a river have their turn among
// them.
#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "farm/river_water.hpp"
#include "farm/zordata.hpp"
#include "streams/gwf2sfr7.hpp"

class CanalWater {
 public:
  /// Begins with what the streams carried in their last pass.
  CanalWater(SFRDATA& sfr, ZORDATA& zor);

  /// What a farm can have of the water that it wants.
  double offer(int farm, double wanted);
  /// Tells what the farm takes of it; negative for what it returns.
  void take(int farm, double water);
  /// What a segment must begin with so that its farms get what they take.
  double needed_in(int segment) const;
  /// Lets the canals divert what the farms' rights need.
  void open_canals(int PERNUM, int STEPNUM);

 private:
  /// A segment with head gates. With rights those at a reach of a river have a canal of their own,
  /// which ends where it begins.
  struct Canal {
    int begin = 0;  ///< its first reach
    std::size_t first_gate = 0, last_gate = 0;
    double flow = 0;        ///< that it begins with: what it takes by now, if rights decide that
    bool is_tried = false;  ///< whether it carries more just to show what it loses
  };
  struct Gate {
    int reach = 0, farm = 0;
    std::size_t canal = 0;
    double arriving = 0;         ///< in the last pass
    double lost = 0;             ///< on the way from the canal's beginning
    double taken = 0, down = 0;  ///< by the farm; by all from the first gate down to it
  };

  void list_gates();
  void measure(const Canal& canal);
  void find_rivers();
  double missing_in(const Canal& canal) const;
  Segment& segment_of(const Canal& canal) const {
    return sfr_.segment(sfr_.reach(canal.begin).segment);
  }
  Gate* gate_of(int farm);
  double most_in(const Canal& canal) const;
  double needed_for(const Gate& gate, double lost) const;
  void divert(Canal& canal, double flow);
  void hold_youngest();
  void note_decision(const Gate& gate, double wanted, double most, double needed);

  SFRDATA& sfr_;
  ZORDATA& zor_;
  std::vector<Canal> canals_;
  std::vector<Gate> gates_;          ///< in the order of ZORDATA::head_gates
  std::vector<std::size_t> places_;  ///< of the farms' gates; none: their number
  std::optional<RiverWater> rivers_;
  std::vector<RightsDecision> decisions_;
};

/// What a time step has shown of the streams' losses ends with it.
void forget_streams(ZORDATA& zor);
/// Closes the canals whose water the farms' rights decide about: the next pass of the streams shows
/// what the rivers carry.
void close_canals(SFRDATA& sfr, ZORDATA& zor);
