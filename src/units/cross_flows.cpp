#include "units/cross_flows.hpp"

#include <algorithm>

#include "flow/conductances.hpp"
#include "flow/gwf2hfb7.hpp"
#include "utilities/file_types.hpp"

void form_turned_conductances(GRIDDATA& grid, HUFDATA& huf, const FlowLayer& layer,
                              View2<float> thickness) {
  const int k = layer.number;
  LVDADATA& lvda = huf.lvda;
  const float *HKLAY = huf.HKLAY.slice(k).data(), *HANI = huf.HANI.slice(k).data();
  const float *cosine = lvda.cosine.slice(k).data(), *sine = lvda.sine.slice(k).data();
  const View2<float> TXX = lvda.TXX.slice(k), TXY = lvda.TXY.slice(k), TYY = lvda.TYY.slice(k);
  for (std::ptrdiff_t i = 0; i < thickness.size(); ++i) {
    const double along_rows = double(HKLAY[i]) * double(thickness.data()[i]);
    const double along_columns = along_rows * double(HANI[i]);
    const double mean = 0.5 * (along_rows + along_columns);
    const double half_difference = 0.5 * (along_rows - along_columns);
    TXX.data()[i] = float(mean + double(cosine[i]) * half_difference);
    TXY.data()[i] = float(double(sine[i]) * half_difference);
    TYY.data()[i] = float(mean - double(cosine[i]) * half_difference);
  }
  // These are transmissivities already.
  std::fill(thickness.begin(), thickness.end(), 1.0F);
  form_conductances(grid, layer, TXX, thickness, TYY);
}

namespace {

/// A row of cells with a missing one at each end, so that every cell has its four corners. A
/// missing or inactive cell lets no water through.
struct TurnedRow {
  std::vector<double> x, y, z;  ///< TXX x width / length, TXY, and TYY x length / width
  std::vector<double> head;
  explicit TurnedRow(int columns) : x(std::size_t(columns + 2)), y(x), z(x), head(x) {}
};

void fill_row(const GRIDDATA& grid, const LVDADATA& lvda, int layer, int row, TurnedRow& cells) {
  if (row < 1 || row > grid.NROWS) {
    cells = TurnedRow(grid.NCOLS);
    return;
  }
  const auto values = [&](const auto& array) { return array.slice(layer).slice(row).data(); };
  const float *TXX = values(lvda.TXX), *TXY = values(lvda.TXY), *TYY = values(lvda.TYY);
  const double* HNEW = values(grid.HNEW);
  const int* IBOUND = values(grid.IBOUND);
  const float* DELR = grid.DELR.data();
  const double DELC = double(grid.DELC(row));
  for (std::size_t c = 0; c < std::size_t(grid.NCOLS); ++c) {
    const double shape = IBOUND[c] != 0 ? DELC / double(DELR[c]) : 0;
    cells.x[c + 1] = double(TXX[c]) * shape;
    cells.y[c + 1] = IBOUND[c] != 0 ? double(TXY[c]) : 0;
    cells.z[c + 1] = IBOUND[c] != 0 ? double(TYY[c]) / shape : 0;
    cells.head[c + 1] = IBOUND[c] != 0 ? HNEW[c] : 0;
  }
}

/// Cross flows through the half faces that meet at the corners below a row of cells.
struct HalfFaces {
  std::vector<double> upper, lower;  ///< between columns: in the row above the corner, and below it
  std::vector<double> left, right;   ///< between these two rows: left and right of the corner
  explicit HalfFaces(int columns)
      : upper(std::size_t(columns + 1)), lower(upper), left(upper), right(upper) {}
};

/// 1 / x, or 0 where no cell lets water through.
inline double inverse(double x) { return x > 0 ? 1 / x : 0; }

/// The cells around a corner are 1 (upper left), 2 (upper right), 3 (lower right) and 4 (lower
/// left). Without cross terms, the heads in the middles of the half faces a (between 1 and 2), b
/// (2, 3), c (3, 4) and d (4, 1) would be the means of both cells, weighted by what they conduct.
/// The cross terms change them by w, which follows from the rule that what leaves a cell enters the
/// next:
///
///   (x1 + x2) wa - y2 wb           + y1 wd = y1 (h1 - ud) - y2 (h2 - ub)
///   -y2 wa + (z2 + z3) wb + y3 wc          = y3 (h3 - uc) - y2 (h2 - ua)
///             y3 wb + (x3 + x4) wc - y4 wd = y3 (h3 - ub) - y4 (h4 - ud)
///   y1 wa           - y4 wc + (z1 + z4) wd = y1 (h1 - ua) - y4 (h4 - uc)
void solve_corners(const TurnedRow& above, const TurnedRow& below, const double* open,
                   HalfFaces& flows) {
  // A system that its pivots nearly lose holds no information on the cross flows.
  constexpr double CLEARLY = 1E-6;
  const double *X1 = above.x.data(), *Y1 = above.y.data(), *Z1 = above.z.data();
  const double *X4 = below.x.data(), *Y4 = below.y.data(), *Z4 = below.z.data();
  const double *H1 = above.head.data(), *H4 = below.head.data();
  double *upper = flows.upper.data(), *lower = flows.lower.data();
  double *left = flows.left.data(), *right = flows.right.data();
  for (std::size_t i = 0; i < flows.upper.size(); ++i) {
    const double x1 = X1[i], x2 = X1[i + 1], x3 = X4[i + 1], x4 = X4[i];
    const double y1 = Y1[i], y2 = Y1[i + 1], y3 = Y4[i + 1], y4 = Y4[i];
    const double z1 = Z1[i], z2 = Z1[i + 1], z3 = Z4[i + 1], z4 = Z4[i];
    const double B = z2 + z3, D = z1 + z4;
    const double ia = inverse(x1 + x2), ib = inverse(B), ic = inverse(x3 + x4), id = inverse(D);
    const double flow_a = (H1[i] - H1[i + 1]) * ia, flow_b = (H1[i + 1] - H4[i + 1]) * ib;
    const double flow_c = (H4[i] - H4[i + 1]) * ic, flow_d = (H1[i] - H4[i]) * id;
    // Heads of the cells over those of their half faces
    const double h1a = x2 * flow_a, h2a = -x1 * flow_a, h2b = z3 * flow_b, h3b = -z2 * flow_b;
    const double h4c = x3 * flow_c, h3c = -x4 * flow_c, h1d = z4 * flow_d, h4d = -z1 * flow_d;

    // Without wa and wc, two equations are left for wb and wd.
    const double ra = y1 * h1d - y2 * h2b, rc = y3 * h3b - y4 * h4d;
    const double rb = y3 * h3c - y2 * h2a + y2 * ia * ra - y3 * ic * rc;
    const double rd = y1 * h1a - y4 * h4c - y1 * ia * ra + y4 * ic * rc;
    const double bb = B > 0 ? B - y2 * y2 * ia - y3 * y3 * ic : 1;
    const double dd = D > 0 ? D - y1 * y1 * ia - y4 * y4 * ic : 1;
    const double bd = y1 * y2 * ia + y3 * y4 * ic;
    const double determinant = bb * dd - bd * bd;
    const double wb = (rb * dd - rd * bd) / determinant, wd = (rd * bb - rb * bd) / determinant;
    const double wa = ia * (ra + y2 * wb - y1 * wd), wc = ic * (rc - y3 * wb + y4 * wd);

    const int solvable = int(open[i] > 0) & int(bb > CLEARLY * B) & int(dd > CLEARLY * D) &
                         int(determinant > CLEARLY * bb * dd);
    const double a = y1 * (h1d - wd) - x1 * wa, b = -y2 * (h2a - wa) - z2 * wb;
    const double c = -y4 * (h4d - wd) - x4 * wc, d = y1 * (h1a - wa) - z1 * wd;
    upper[i] = (solvable & int(x1 * x2 > 0)) != 0 ? a : 0;
    right[i] = (solvable & int(z2 * z3 > 0)) != 0 ? b : 0;
    lower[i] = (solvable & int(x3 * x4 > 0)) != 0 ? c : 0;
    left[i] = (solvable & int(z1 * z4 > 0)) != 0 ? d : 0;
  }
}

/// Whether cross flows pass the corners of a layer: 1, or 0 at both ends of a barrier, which stops
/// them, too. There are (columns + 1) in a row, the first of which lies above the first row of
/// cells.
std::vector<double> open_corners(const GRIDDATA& grid, int layer) {
  const int width = grid.NCOLS + 1;
  std::vector<double> open(std::size_t(width * (grid.NROWS + 1)), 1);
  if (!grid.active(HFB6)) return open;
  for (const Barrier& barrier : current<HFBDATA>().barriers) {
    if (barrier.layer != layer) continue;
    const int row = barrier.cell / grid.NCOLS, column = barrier.cell % grid.NCOLS;
    const int end = (row + 1) * width + column + 1;  // the corner that both kinds of faces share
    open[std::size_t(end)] = 0;
    open[std::size_t(end - (barrier.between_columns ? width : 1))] = 0;
  }
  return open;
}

}  // namespace

void add_cross_flows(GRIDDATA& grid, const LVDADATA& lvda, FLOWDATA& flow) {
  const auto columns = std::size_t(grid.NCOLS);
  TurnedRow above(grid.NCOLS), below(grid.NCOLS);
  HalfFaces before(grid.NCOLS), after(grid.NCOLS);
  for (int k = 1; k <= grid.NLAYS; ++k) {
    const std::vector<double> open = open_corners(grid, k);
    fill_row(grid, lvda, k, 0, below);
    for (int r = 0; r <= grid.NROWS; ++r) {
      std::swap(above, below);
      std::swap(before, after);
      fill_row(grid, lvda, k, r + 1, below);
      solve_corners(above, below, &open[std::size_t(r) * (columns + 1)], after);
      if (r == 0) continue;
      double* right = flow.cross_right.slice(k).slice(r).data();
      double* front = flow.cross_front.slice(k).slice(r).data();
      double* CELLRHS = grid.CELLRHS.slice(k).slice(r).data();
      for (std::size_t c = 0; c < columns; ++c) {
        right[c] = before.lower[c + 1] + after.upper[c + 1];
        front[c] = after.right[c] + after.left[c + 1];
      }
      for (std::size_t c = 0; c < columns; ++c) CELLRHS[c] += right[c] + front[c];
      for (std::size_t c = 1; c < columns; ++c) CELLRHS[c] -= right[c - 1];
      for (std::size_t c = 0; r < grid.NROWS && c < columns; ++c) CELLRHS[c + columns] -= front[c];
    }
  }
}
