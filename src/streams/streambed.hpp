// What passes the streambed of a reach at any head, and what follows for the reaches downstream.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "utilities/boundary_term.hpp"
#include "utilities/imbalance.hpp"

/// Positive into the aquifer. The leakage follows the head as long as that stands above the bed's
/// bottom, and the stream has enough water.
struct Streambed {
  BoundaryTerm free;  ///< leakage that follows the head
  double bottom = 0;
  double most = std::numeric_limits<double>::infinity();       ///< that the ground takes
  double available = std::numeric_limits<double>::infinity();  ///< in the stream

  double flow(double head) const {
    return std::min({free.flow(std::max(head, bottom)), available, most});
  }
  /// The head above which the stream loses less, or gains: its own level where it is dry.
  double bend() const {
    return std::max(bottom, (free.inflow - std::min(available, most)) / free.conductance);
  }
  /// The flow as a straight line through this head.
  BoundaryTerm term(double head) const {
    const bool follows_head = free.conductance > 0 && head > bend();
    return follows_head ? free : BoundaryTerm{0, flow(head)};
  }
  /// By how much the flow is off if the stream has this much in place of what was available.
  double error(double head, double available_now) const {
    Streambed now = *this;
    now.available = available_now;
    return std::fabs(now.flow(head) - flow(head));
  }
  /// Lets the cell know where the term that its equation holds ends, or another one begins. The
  /// term may stand for a part of the time.
  void tell_bend(GRIDDATA& grid, int cell, const BoundaryTerm& term, double part = 1) const {
    if (free.conductance > 0)
      grid.BENDS.push_back({cell, bend(), part * free.conductance, term.conductance > 0});
  }
};

/// Heads that close may still move what reaches gain. What then runs on to others, and would leak
/// there, isn't in the equations yet. It counts as a part of the largest flow: trickles would keep
/// steps open that have long found their heads.
class WaitingWater {
 public:
  void note(int segment, double inflow, double waits) {
    largest_ = std::max(largest_, inflow);
    if (waits > most_) {
      most_ = waits;
      segment_ = segment;
    }
  }
  Imbalance imbalance() const {
    if (most_ == 0) return {};
    return {most_ / std::max(most_, largest_), "STREAM SEGMENT " + std::to_string(segment_)};
  }

 private:
  double largest_ = 0, most_ = 0;
  int segment_ = 0;
};
