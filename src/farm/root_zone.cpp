/*
 * Turns the suctions at which roots suffer into depths below land surface. find_root_limits works
 * in centimetres and days: it estimates from root depth and flux how suction grows with depth, has
 * RTFUNC invert that curve, and converts the depths back to the grid's unit. RTFUNC brackets the
 * root of PSIDEPTH by a closed form and then bisects. The run stops when the grid's unit of length
 * is not usable or the search fails.
 */
#include "farm/root_zone.hpp"

#include <algorithm>
#include <cmath>

#include "utilities/listing.hpp"

namespace {

constexpr double TOLERANCE = 1.0E-5;

[[noreturn]] void stop_search(double D, const Cell& cell) {
  stop_run(
      "TOO MANY BISECTIONS WHEN SOLVING ANALTYICAL FUNCTION \n DEPTH(PSI) FOR A PRESSURE HEAD OF ",
      fixed(-D, 10, 2), " CM AT ROW ", integer(cell.row, 5), " AND AT COLUMN ",
      integer(cell.column, 5));
}

}  // namespace

SoilUnits::SoilUnits(const GRIDDATA& grid) {
  constexpr std::array<double, 4> CENTIMETRES = {0, 30.48, 100, 1};
  constexpr std::array<double, 6> BY_DAY = {1, 86400, 1440, 24, 1, 1 / 365.25};
  if (grid.ILENUNIT < 1 || grid.ILENUNIT > 3)
    stop_run("THE SUCTION AMONG THE ROOTS OF CROPS NEEDS A UNIT OF LENGTH: GIVE LENUNI IN THE ",
             "DISCRETIZATION FILE");
  centimetres = CENTIMETRES[std::size_t(grid.ILENUNIT)];
  by_day = BY_DAY[std::size_t(std::clamp(grid.ITIMEUNIT, 0, 5))];
}

double PSIDEPTH(double X, double A, double B, double C, double D) {
  // At the surface the suction is 1 for any exponent, also for 0.
  const double part = X <= 1 ? 0 : std::pow((X - 1) / (A - 1), C);
  return A * std::pow(B / A, part) + X - A - D;
}

double RTFUNC(double A, double B, double C, double D, const Cell& cell) {
  constexpr int MOST_BISECTIONS = 100;
  if (A <= 1) return std::min(A, D);
  // With A equal to B the power term stays at A, which leaves X - D, so the root is D itself. The
  // closed form below would divide by a logarithm of 0.
  if (std::fabs(A - B) < TOLERANCE || D <= 1) return D;
  // Without its last terms the function has a root in closed form, on either side of this one.
  const auto depth_of = [&](double suction) {
    return std::pow(std::log(suction / A) / std::log(B / A), 1 / C) * (A - 1) + 1;
  };
  // For a root no deeper than A, the dropped X - A lies between -A and 0, so depth_of(D) and
  // depth_of(D + A) enclose it. With D under A the first would raise a negative logarithm to a
  // power, hence the bound of 1.
  double shallow = D >= A ? std::max(depth_of(D) - TOLERANCE, 1.0) : 1;
  double deep = std::min(depth_of(D + A), D) + TOLERANCE;
  if (PSIDEPTH(shallow, A, B, C, D) * PSIDEPTH(deep, A, B, C, D) >= 0)
    stop_run("ROOT MUST BE BRACKETED IN RTFUNC");
  for (int i = 0; i < MOST_BISECTIONS; ++i) {
    // The function rises with depth, so a value of 0 or less moves the shallow end. A bracket 1000
    // wide takes 27 halvings to get below 1.0E-5.
    const double middle = 0.5 * (shallow + deep), value = PSIDEPTH(middle, A, B, C, D);
    (value <= 0 ? shallow : deep) = middle;
    if (value == 0 || deep - shallow < TOLERANCE) return shallow;
  }
  stop_search(D, cell);
}

RootLimits find_root_limits(const RootSuctions& suctions, const std::array<double, 5>& soil,
                            double flux, double root_depth, const SoilUnits& units,
                            const Cell& cell) {
  if (flux <= 0) return {};
  const double L = units.centimetres, last = suctions.last * L;
  const double depth = std::exp(soil[0] * std::log(root_depth * L) +
                                soil[1] * std::log(flux * L * units.by_day) + soil[2]);
  const double exponent = std::max(soil[3] * std::log(depth) + soil[4], 0.0);
  const auto depth_of = [&](double suction) {
    // A is capped at the last suction to keep B / A at 1 or more; otherwise the power term would
    // fall with depth.
    return std::max(RTFUNC(std::min(depth, last), last, exponent, suction * L, cell) / L, 0.0);
  };
  return {suctions.air == 0 ? 0 : depth_of(suctions.air), depth_of(suctions.wilting)};
}
