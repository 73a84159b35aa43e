// A time step ends when solvers and packages agree. Once the solvers have closed it, each package
// whose water follows the heads in its own way is asked: how far is what you put into the equations
// from what you would put in at the heads that came out? While that is too far, the step goes on.
// After the last iteration allowed, the largest rest is a warning if it is small; else the step has
// not converged. Rivers, drains and others whose terms the solvers see whole aren't asked.
#pragma once

#include <string>

struct Imbalance {
  static constexpr double AT_REST = 1e-3;
  static constexpr double WRONG = 1e-2;  ///< with more the time step fails after the last iteration

  double share = 0;   ///< of the water that passes, by which the flows or their balance are off
  std::string place;  ///< where that is, such as "LAKE 3"
  double at_rest = AT_REST;  ///< the greatest share with which the step may end
  std::string fault = {};    ///< what is wrong there, when a share would tell nothing

  bool is_at_rest() const { return share <= at_rest; }
  /// Whether this one needs more iterations than the other.
  bool is_worse_than(const Imbalance& other) const {
    return share * other.at_rest > other.share * at_rest;
  }
};
