// The water balance of a cell that grows a crop, at any head of the aquifer. Roots take up ground
// water where the water table reaches them; rain and irrigation give the rest. What crops can't use
// percolates or runs off. Rates are volumes.
#pragma once

#include <array>

/// A quantity that follows the head.
struct Line {
  double at_zero = 0, by_head = 0;

  Line() = default;
  Line(double constant) : at_zero(constant) {}  // NOLINT: a constant is a line
  Line(double at_zero_, double by_head_) : at_zero(at_zero_), by_head(by_head_) {}
  double at(double head) const { return at_zero + by_head * head; }
};
inline Line operator+(const Line& a, const Line& b) {
  return {a.at_zero + b.at_zero, a.by_head + b.by_head};
}
inline Line operator*(double factor, const Line& a) {
  return {factor * a.at_zero, factor * a.by_head};
}
inline Line operator-(const Line& a, const Line& b) { return a + -1 * b; }
/// The lower one at this head.
inline const Line& lower(const Line& a, const Line& b, double head) {
  return a.at(head) < b.at(head) ? a : b;
}

/// The head of a column without a water table.
inline constexpr double NO_WATER_TABLE = -1E300;

/// Where two quantities are equal; NO_WATER_TABLE if they never are.
double meeting(const Line& a, const Line& b);

/// Elevations from land surface down to where ground water rises to the roots.
struct RootZone {
  double surface = 0;
  double air = 0;      ///< a water table above it takes the roots their air
  double wilting = 0;  ///< from here down more ground water doesn't reach the roots
  double bottom = 0;
  double fringe = 0;  ///< height to which ground water rises by itself
  /// Pressures of crops whose roots drink under water: the last one, and the last one without harm.
  double drowned_at = 0, full_up_to = 0;
};

struct CellLand {
  RootZone roots;
  double transpiration = 0, evaporation = 0;                  ///< potential
  double rain = 0, rain_transpired = 0, rain_evaporated = 0;  ///< as far as the crop can use it
  double evaporated = 0;  ///< irrigation water that evaporates for each unit that transpires
  bool is_irrigated = true;
  double rain_runoff = 0, irrigation_runoff = 0;  ///< parts of the losses
  double film = 1;  ///< the part of a film that is there: ground water gives no more of its own
};

/// Heads at which the balance turns into another line, if crops get what they ask for.
std::array<double, 7> bends_of(const CellLand& land);

/// What crops draw from each source.
struct CellUse {
  Line uptake;           ///< by roots from ground water
  Line evaporation;      ///< from ground water
  Line rain_transpired;  ///< as far as ground water leaves a need
  Line irrigation;       ///< needed; a part of it evaporates

  double drawn(double head) const { return uptake.at(head) + evaporation.at(head); }
};
CellUse crop_use(const CellLand& land, double head);

/// What crops could not use.
struct CellLosses {
  Line irrigation_used;
  Line percolation, runoff;
};
CellLosses losses(const CellLand& land, const CellUse& use, const Line& delivered, double head);
