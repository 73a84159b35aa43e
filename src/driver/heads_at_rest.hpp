// Whether the heads of a time step still change from one call of a solver to the next.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "utilities/griddata.hpp"

/// A solver with a single call for each time step takes the step for linear, and so tells nothing
/// of closure. With interbeds, which are not linear, it is called until the heads hardly change.
class HeadsAtRest {
 public:
  static constexpr int MOST_CALLS = 50;

  /// Whether the last call changed them by far less than the greatest change of the time step.
  bool reached() {
    constexpr double AT_REST = 1e-3, ROUNDING = 1e-10;
    const GRIDDATA& grid = current<GRIDDATA>();
    double change = 0, highest = 0;
    for (std::size_t i = 0; i < heads_.size(); ++i) {
      const double head = grid.HNEW.data()[i], before = std::exchange(heads_[i], head);
      if (grid.IBOUND.data()[i] <= 0) continue;
      change = std::max(change, std::abs(head - before));
      highest = std::max(highest, std::abs(head));
    }
    greatest_change_ = std::max(greatest_change_, change);
    return change <= std::max(AT_REST * greatest_change_, ROUNDING * highest);
  }

 private:
  std::vector<double> heads_{current<GRIDDATA>().HNEW.begin(), current<GRIDDATA>().HNEW.end()};
  double greatest_change_ = 0;
};
