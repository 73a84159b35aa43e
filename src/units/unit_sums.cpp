/*
 * Integrates a property of the units over the height between two elevations. add_part clips one
 * unit to that height and adds to the sum it is given; sum_units calls it for a whole row, and the
 * functions from sums_of_units for a single column. Both skip units by their extents, which must
 * therefore match the current tops and bottoms.
 */
#include "units/unit_sums.hpp"

#include <algorithm>
#include <cmath>

double SGWF2HUF7MULTKDEP(double coefficient, double upper, double lower, double surface) {
  constexpr double LN10 = 2.302585092994046;
  const double depth = surface - upper, thickness = upper - lower;
  // The mean of exp(-a x depth) over the thickness is its value at the upper end times (1 -
  // exp(-x)) / x. For a coefficient of 0.01 and 100 of thickness from the surface down, x is 2.303
  // and the mean 0.9 / 2.303 = 0.39. expm1 keeps the digits that 1 - exp(-x) would lose when x is
  // small.
  const double x = coefficient * LN10 * thickness;
  if (x == 0 || std::abs(2 * thickness) < 1E-6 * std::abs(2 * depth + thickness)) return 1;
  return std::exp(-coefficient * LN10 * depth) * -std::expm1(-x) / x;
}

namespace {

/// How a property changes where the unit's conductivities fade with depth.
enum class Fading { none, multiplies, divides };

Fading fading_of(const HydrogeologicUnit& unit, UnitProperty property) {
  if (unit.KDEP.empty()) return Fading::none;
  if (property == &HydrogeologicUnit::HK || property == &HydrogeologicUnit::HK_columns)
    return Fading::multiplies;
  // A vertical conductivity of its own keeps its value at every depth.
  const bool follows_HK = property == &HydrogeologicUnit::resistivity && unit.UNITVANI != 0;
  // Resistivity is the inverse of a conductivity, so it grows as that fades: a factor of 0.5
  // doubles it.
  return follows_HK ? Fading::divides : Fading::none;
}

}  // namespace

void add_part(const HUFDATA& huf, const HydrogeologicUnit& unit, UnitProperty property, int row,
              int first_column, std::size_t count, const double* from, const double* to,
              double* sum) {
  const float *top = &unit.top(first_column, row), *bottom = &unit.bottom(first_column, row);
  const float* value = &(unit.*property)(first_column, row);
  const auto upper = [=](std::size_t c) { return std::min(double(top[c]), to[c]); };
  const auto lower = [=](std::size_t c) { return std::max(double(bottom[c]), from[c]); };
  const Fading fading = fading_of(unit, property);
  if (fading == Fading::none) {
    // A unit from 10 to 30 with a value of 2 shares 10 with a span from 20 to 50 and adds 20.
    // Without overlap the difference is negative and counts as 0.
    for (std::size_t c = 0; c < count; ++c)
      sum[c] += double(value[c]) * std::max(upper(c) - lower(c), 0.0);
    return;
  }
  // KDEP can be read here because fading_of returns none when it is empty.
  const float* coefficient = &unit.KDEP(first_column, row);
  const float* surface = &huf.GROUNDSURF(first_column, row);
  for (std::size_t c = 0; c < count; ++c) {
    const double thickness = upper(c) - lower(c), unfaded = double(value[c]) * thickness;
    if (thickness <= 0) continue;
    const double factor =
        SGWF2HUF7MULTKDEP(double(coefficient[c]), upper(c), lower(c), double(surface[c]));
    sum[c] += fading == Fading::multiplies ? unfaded * factor : unfaded / factor;
  }
}

void sum_units(const HUFDATA& huf, UnitProperty property, int row, const Span& span,
               std::vector<double>& sum) {
  std::fill(sum.begin(), sum.end(), 0.0);
  Extent extent;
  // The extent of the whole row rules out units cheaply; add_part still clips those that remain in
  // each column.
  for (std::size_t c = 0; c < sum.size(); ++c) extent.add(span.from[c], span.to[c]);
  for (const HydrogeologicUnit& unit : huf.units)
    if (extent.meets(unit.extents[std::size_t(row - 1)]))
      add_part(huf, unit, property, row, 1, sum.size(), span.from.data(), span.to.data(),
               sum.data());
}

UnitSums sums_of_units(const GRIDDATA& grid, const HUFDATA& huf) {
  const auto sum_of = [&](UnitProperty property) {
    // The functions keep references to grid and huf, which must outlive them. Columns count from 0
    // through all rows: with 5 in a row, 7 is row 2, column 3.
    return [&grid, &huf, property](int column, double from, double to) {
      const int row = column / grid.NCOLS + 1;
      double sum = 0;
      for (const HydrogeologicUnit& unit : huf.units)
        if (unit.extents[std::size_t(row - 1)].meets({from, to}))
          add_part(huf, unit, property, row, column % grid.NCOLS + 1, 1, &from, &to, &sum);
      return sum;
    };
  };
  // Works upward and downward. Each level found strictly between the two moves the end closer, so
  // the nearest remains: from 0 to 10, levels of 7 and 4 give 4. Without one, the end itself comes
  // back.
  const auto first_boundary = [&huf](int column, double from, double to) {
    for (const HydrogeologicUnit& unit : huf.units)
      for (const double level :
           {double(unit.top.data()[column]), double(unit.bottom.data()[column])})
        if (from < to ? from < level && level < to : to < level && level < from) to = level;
    return to;
  };
  return {sum_of(&HydrogeologicUnit::HK), sum_of(&HydrogeologicUnit::HK_columns),
          sum_of(&HydrogeologicUnit::resistivity), first_boundary};
}
