#include "flow/conductances.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <type_traits>
#include <vector>

namespace {

/// Natural logarithm of a positive number, to the last digit or two. Unlike the library's function
/// it lets a loop over many cells be vectorised, and gives the same digits on every processor.
inline float logarithm(float x) {
  // x = 2^exponent * m, with m between sqrt(1/2) and sqrt(2)
  constexpr std::uint32_t ROOT_OF_HALF = 0x3f3504f3, FRACTION = 0x7fffff;
  std::uint32_t bits;
  std::memcpy(&bits, &x, sizeof bits);
  bits -= ROOT_OF_HALF;
  const auto exponent = float(std::int32_t(bits) >> 23);
  bits = (bits & FRACTION) + ROOT_OF_HALF;
  float m;
  std::memcpy(&m, &bits, sizeof m);
  // ln m = 2 (s + s^3/3 + s^5/5 + ...), with s = (m - 1) / (m + 1)
  const float s = (m - 1) / (m + 1), q = s * s;
  const float series = 1 + q * (1 / 3.0F + q * (1 / 5.0F + q * (1 / 7.0F + q * (1 / 9.0F))));
  return exponent * 0.693147181F + 2 * s * series;
}

inline double logarithm(double x) { return std::log(x); }

/// (b - a) / ln(b / a). Near equality the quotient loses its digits, and a series takes its place.
template <class Real>
inline Real logarithmic_mean(Real a, Real b) {
  if constexpr (std::is_same_v<Real, double>)
    if (a == b) return a;
  const Real ratio = b / a, quotient = (b - a) / logarithm(ratio);
  const Real s = (b - a) / (b + a), q = s * s;
  const Real near =
      Real(0.5) * (a + b) /
      (1 + q * (1 / Real(3) + q * (1 / Real(5) + q * (1 / Real(7) + q * (1 / Real(9))))));
  return q > Real(0.03) ? quotient : near;
}

struct Harmonic {
  template <class Real>
  static Real conductance(const SideOf<Real>& a, const SideOf<Real>& b, Real width) {
    const Real Ta = a.transmissivity(), Tb = b.transmissivity();
    return 2 * Ta * Tb * width / (Ta * b.length + Tb * a.length);
  }
};
struct Arithmetic {
  template <class Real>
  static Real conductance(const SideOf<Real>& a, const SideOf<Real>& b, Real width) {
    return width * (a.transmissivity() + b.transmissivity()) / (a.length + b.length);
  }
};
struct Logarithmic {
  template <class Real>
  static Real conductance(const SideOf<Real>& a, const SideOf<Real>& b, Real width) {
    return 2 * width * logarithmic_mean(a.transmissivity(), b.transmissivity()) /
           (a.length + b.length);
  }
};
struct LogArithmetic {
  template <class Real>
  static Real conductance(const SideOf<Real>& a, const SideOf<Real>& b, Real width) {
    return width * logarithmic_mean(a.conductivity, b.conductivity) * (a.thickness + b.thickness) /
           (a.length + b.length);
  }
};

/// Computed without a branch, so that a row is done several faces at a time.
template <class Average, class Real>
Real face(const SideOf<Real>& a, const SideOf<Real>& b, Real width) {
  const Real value = Average::conductance(a, b, width);
  return a.transmissivity() > 0 && b.transmissivity() > 0 ? value : 0;
}

/// The conductivities of a layer's cells in both directions.
struct Conductivities {
  const FlowLayer& layer;
  View2<const float> along_rows, along_columns;  ///< the latter may be left to the anisotropy
};

void fill_along_columns(const Conductivities& cells, int row, std::vector<float>& result) {
  const FlowLayer& layer = cells.layer;
  if (!cells.along_columns.empty()) {
    std::copy_n(cells.along_columns.slice(row).data(), result.size(), result.data());
    return;
  }
  const float* K = cells.along_rows.slice(row).data();
  const float* ratio = !layer.anisotropy.empty() ? layer.anisotropy.slice(row).data() : nullptr;
  for (std::size_t c = 0; c < result.size(); ++c)
    result[c] = K[c] * (ratio ? ratio[c] : layer.layer_anisotropy);
}

using Side = SideOf<float>;

template <class Average>
void form_layer(GRIDDATA& grid, const Conductivities& cells, View2<const float> thickness) {
  const int k = cells.layer.number;
  const int NCOLS = grid.NCOLS, NROWS = grid.NROWS;
  const float* DELR = grid.DELR.data();
  std::vector<float> here(std::size_t(grid.NCOLS)), next(here);
  fill_along_columns(cells, 1, next);
  for (int r = 1; r <= NROWS; ++r) {
    const float* K = cells.along_rows.slice(r).data();
    const float* b = thickness.slice(r).data();
    const float DELC = grid.DELC(r);
    float* CONDROW = grid.CONDROW.slice(k).slice(r).data();
    for (int c = 0; c < NCOLS - 1; ++c)
      CONDROW[c] =
          face<Average>(Side{K[c], b[c], DELR[c]}, Side{K[c + 1], b[c + 1], DELR[c + 1]}, DELC);
    CONDROW[NCOLS - 1] = 0;

    float* CONDCOL = grid.CONDCOL.slice(k).slice(r).data();
    if (r == NROWS) {
      std::fill_n(CONDCOL, NCOLS, 0.0F);
      break;
    }
    here.swap(next);
    fill_along_columns(cells, r + 1, next);
    const float *K_here = here.data(), *K_next = next.data();
    const float* b_next = thickness.slice(r + 1).data();
    const float DELC_next = grid.DELC(r + 1);
    for (int c = 0; c < NCOLS; ++c)
      CONDCOL[c] = face<Average>(Side{K_here[c], b[c], DELC}, Side{K_next[c], b_next[c], DELC_next},
                                 DELR[c]);
  }
}

/// Calls action(average) for the layer's kind of average.
template <class Action>
auto with_average(FaceAverage average, Action action) {
  switch (average) {
    case FaceAverage::arithmetic:
      return action(Arithmetic{});
    case FaceAverage::logarithmic:
      return action(Logarithmic{});
    case FaceAverage::log_arithmetic:
      return action(LogArithmetic{});
    default:
      return action(Harmonic{});
  }
}

}  // namespace

double conductance(FaceAverage average, const SideOf<double>& a, const SideOf<double>& b) {
  return with_average(average, [&](auto kind) { return face<decltype(kind)>(a, b, 1.0); });
}

void form_conductances(GRIDDATA& grid, const FlowLayer& layer, View2<const float> conductivity,
                       View2<const float> thickness, View2<const float> along_columns) {
  const Conductivities cells{layer, conductivity, along_columns};
  with_average(layer.average,
               [&](auto kind) { form_layer<decltype(kind)>(grid, cells, thickness); });
}
