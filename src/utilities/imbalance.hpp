// Streams, lakes and farms move water of their own, which follows the heads as the heads follow it.
// Once the solvers have closed a time step, each of these packages tells how far its water still is
// from rest; while that is too far and iterations are left, the step goes on.
#pragma once

#include <string>

struct Imbalance {
  double share = 0;   ///< of the water that passes, by which the flows or their balance are off
  std::string place;  ///< where that is, such as "LAKE 3"
};
