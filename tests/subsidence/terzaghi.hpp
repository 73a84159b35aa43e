// How far a bed has drained through both faces, by Terzaghi's solution.
#pragma once

#include <cmath>

/// The part of its whole compaction after the time factor K t / (S H^2), H being half the
/// thickness.
inline double consolidation(double time_factor) {
  double left = 0;
  for (int m = 0; m < 200; ++m) {
    const double M = std::acos(-1) * (2 * m + 1) / 2;
    left += 2 / (M * M) * std::exp(-M * M * time_factor);
  }
  return 1 - left;
}
