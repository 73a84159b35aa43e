// How suction grows with depth among roots that drink, and the depths at which they lack air or
// wilt.
#pragma once

#include <array>

#include "utilities/griddata.hpp"

/// Depths below land surface.
struct RootLimits {
  double air = 0;      ///< where the roots begin to have air
  double wilting = 0;  ///< where they begin to wilt
};

/// Suctions at which roots lack air, wilt, and die.
struct RootSuctions {
  double air = 0, wilting = 0, last = 0;
};

/// A grid's units as factors: lengths to centimetres, rates to rates by the day.
struct SoilUnits {
  double centimetres = 1, by_day = 1;
  /// Stops the run when the grid has no unit of length.
  explicit SoilUnits(const GRIDDATA& grid);
};

/// Finds the limits for roots of this depth that drink this flux. The cell is for messages.
RootLimits find_root_limits(const RootSuctions& suctions, const std::array<double, 5>& soil,
                            double flux, double root_depth, const SoilUnits& units,
                            const Cell& cell);

/// Suction at a depth of X less the suction D, in centimetres. A is the depth at which the
/// suction, which grows by the exponent C, equals the depth; B is the last suction.
double PSIDEPTH(double X, double A, double B, double C, double D);
/// The depth where PSIDEPTH is 0.
double RTFUNC(double A, double B, double C, double D, const Cell& cell);
