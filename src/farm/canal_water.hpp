// Who gets how much water from canals and rivers in an outer iteration. Farms ask one by one, and
// the streams run right after them, so that each can count on what it is told here.
//
// Without water rights a farm has what reaches its head gate. With them farms of lower numbers have
// older rights: the canals are closed, and each farm in turn opens its own as far as all older ones
// still get theirs. What it leaves serves the next one. Farms at a river have their turn among
// them.
//
// Where a canal branches or goes on in another segment, that one is served like a farm: it can have
// what the canal that brings its water can still take.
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
  /// Tells what it leaves because it doesn't pay.
  void leave(int farm, const Sources& most, const Sources& used);
  /// Tells the canals what to divert: what the farms' rights need, or less by what farms leave.
  void set_canals(int PERNUM, int STEPNUM);

 private:
  static constexpr std::size_t NONE = std::size_t(-1);
  /// A segment with gates. With rights head gates at a reach of a river have a canal of their own,
  /// which ends where it begins.
  struct Canal {
    int begin = 0;  ///< its first reach
    std::size_t first_gate = 0, end_gate = 0;
    std::size_t source = NONE;  ///< the gate that it begins at; none at a river
    double flow = 0;         ///< that it begins with: what it takes by now, if rights decide that
    double left = 0;         ///< of that, since it doesn't pay
    bool is_chosen = false;  ///< whether farms chose how much to use
    bool is_tried = false;   ///< whether it carries more just to show what it loses
  };
  /// Where a farm takes water, or another segment at the canal's end.
  struct Gate {
    int reach = 0, farm = 0, segment = 0;  ///< one of the last two
    std::size_t canal = 0, next = NONE;    ///< the canal it is in, and the one that begins here
    CanalLoss* loss = nullptr;
    double arriving = 0;         ///< in the last pass
    double lost = 0;             ///< on the way from the canal's beginning
    double taken = 0, down = 0;  ///< here; by all from the first gate down to it
  };

  void list_gates();
  void add_gate(int begin, Gate gate);
  double brought(int canal) const;
  void measure(Canal& canal);
  double coming_to(const Gate& gate) const;
  void restore(Canal& canal);
  void find_rivers();
  double missing_in(const Canal& canal) const;

  int number_of(const Canal& canal) const { return sfr_.reach(canal.begin).segment; }
  Segment& segment_of(const Canal& canal) const { return sfr_.segment(number_of(canal)); }
  Gate* gate_of(int farm);
  double most_in(const Canal& canal, bool hopes = false) const;
  double most_at(const Gate& gate, bool hopes) const;
  double needed_for(const Gate& gate, double lost) const;
  void take(Gate& gate, double water);
  void divert(Canal& canal, double flow);
  void fill(Canal& canal);

  void note_decision(const Gate& gate, double wanted, double most, double needed);
  void hold_youngest();
  void open_canals();
  void open_branches();
  double needed_by(const Gate& gate) const;
  void lower(Canal& canal);

  SFRDATA& sfr_;
  ZORDATA& zor_;
  std::vector<Canal> canals_;
  std::vector<Gate> gates_;          ///< reach by reach
  std::vector<std::size_t> places_;  ///< of the farms' gates
  std::optional<RiverWater> rivers_;
  std::vector<RightsDecision> decisions_;
};

/// What a time step has shown of the streams' losses ends with it.
void forget_streams(ZORDATA& zor);
/// Closes the canals whose water the farms' rights decide about: the next pass of the streams shows
/// what the rivers carry.
void close_canals(SFRDATA& sfr, ZORDATA& zor);
