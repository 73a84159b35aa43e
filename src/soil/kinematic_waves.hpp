// Water on its way down through soil. Gravity alone moves it, the faster the wetter the soil is, so
// what enters at the top travels down in fronts: one where the soil gets wetter, a fan of several
// where it dries. Nothing beneath the water table changes what is above it. The fronts therefore
// run on as if the column had no bottom, and the water table then cuts the column off.
//
// Depths count from the top of the soil, water is a volume for a unit of area, and contents are
// those above the residual content, which never leaves the soil.
#pragma once

#include <algorithm>
#include <limits>
#include <vector>

struct Soil {
  double conductivity;  ///< vertical, when saturated
  double capacity;      ///< content when saturated
  double exponent;      ///< at least 1: conductivity grows with content to this power
};

/// A front. The soil has its content, and passes its flux, from here up to the next front or the
/// top.
struct Wave {
  double depth, content, flux, speed;
};
/// The fronts from the deepest up. Beneath them the soil is dry.
using Profile = std::vector<Wave>;

struct WaveRules {
  int trailing_waves;  ///< fronts that make up a fan
  double tolerance;    ///< a smaller change of the flux at the top is none: see flux_tolerance

  /// Rain in meters a second must not seem small where the time unit is undefined.
  double tolerance_of(double conductivity) const {
    return std::min(tolerance, 1E-7 * conductivity);
  }
};
/// A ten-millionth of a meter in a day. The codes are ITIMEUNIT and ILENUNIT.
double flux_tolerance(int time_unit, int length_unit);

double flux_of_content(const Soil& soil, double content);
double content_of_flux(const Soil& soil, double flux);

/// The profile of a flux that has been the same for long.
void make_steady(Profile& profile, const Soil& soil, double flux, double water_table);

/// Moves the fronts through a period in which water enters at this rate, and returns the rate at
/// which it did enter: the two may differ by the tolerance.
double move_waves(Profile& profile, const Soil& soil, const WaveRules& rules, double rate,
                  double period);
/// Ends the profile at the water table, at its depth when the period ends, and returns the water
/// that lay deeper: the recharge.
double cut(Profile& profile, double water_table);

/// Plants dry each piece of soil alike, down to the content that they can't use.
struct Roots {
  double rate;     ///< by which the content falls in a unit of time
  double depth;    ///< of the roots, or of the water table where that is higher
  double content;  ///< that stays
};
/// Returns the water that they take from the soil in a period through which its waves have moved.
double take_up(Profile& profile, const Soil& soil, const WaveRules& rules, const Roots& roots,
               double period);

/// The water above a depth, or all of it.
double water_above(const Profile& profile, double depth = std::numeric_limits<double>::infinity());

/// A piece of soil with one content.
struct SoilLayer {
  double top = 0, bottom = 0;
  double content = 0;
  double beneath = 0;  ///< water deeper than its bottom

  bool holds(double depth) const { return top < depth && depth <= bottom; }
  double water_below(double depth) const { return beneath + content * (bottom - depth); }
};
SoilLayer layer_at(const Profile& profile, double depth);
inline double water_below(const Profile& profile, double depth) {
  return layer_at(profile, depth).water_below(depth);
}
