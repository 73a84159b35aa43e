#include "solvers/multigrid.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

GridShape coarser_shape(GridShape shape, int coarsening) {
  const auto halve = [&](std::size_t axis) { shape[axis] = (shape[axis] + 1) / 2; };
  if (coarsening != rows_and_layers) halve(0);
  if (coarsening != columns_and_layers) halve(1);
  if (coarsening != columns_and_rows) halve(2);
  return shape;
}

/// A single row, column or stack of cells, which the factorization solves exactly.
bool is_chain(const GridShape& shape) { return std::count(shape.begin(), shape.end(), 1) >= 2; }

/// Two neighbours in each halved direction have one parent.
CellArray<int> find_parents(const CellOrder& fine, const CellOrder& coarse) {
  const GridShape &shape = fine.shape(), &half = coarse.shape();
  CellArray<int> parent(fine);
  for (int k = 0; k < shape[2]; ++k)
    for (int i = 0; i < shape[1]; ++i)
      for (int j = 0; j < shape[0]; ++j)
        parent[fine.place(j, i, k)] =
            int(coarse.place(half[0] < shape[0] ? j / 2 : j, half[1] < shape[1] ? i / 2 : i,
                             half[2] < shape[2] ? k / 2 : k));
  return parent;
}

}  // namespace

Multigrid create_multigrid(const GridShape& shape, int smoother, int coarsening,
                           double relaxation) {
  Multigrid mg;
  mg.smoother = smoother;
  mg.coarsening = coarsening;
  mg.relaxation = relaxation;
  mg.levels.emplace_back(CellOrder(shape));
  while (coarsening != no_coarsening && !is_chain(mg.levels.back().a.order.shape())) {
    GridLevel& fine = mg.levels.back();
    const CellOrder& order = fine.a.order;
    const CellOrder coarse = order.coarser(coarser_shape(order.shape(), coarsening));
    fine.parent = find_parents(order, coarse);
    mg.levels.emplace_back(coarse);
  }
  for (CellArray<double>* values : {&mg.correction, &mg.direction, &mg.product})
    *values = CellArray<double>(mg.levels.front().a.order);
  return mg;
}

std::size_t bytes_of(const Multigrid& mg) {
  std::size_t total = 0;
  const auto add = [&](const auto&... arrays) { ((total += arrays.bytes()), ...); };
  for (const GridLevel& level : mg.levels) {
    for (const CellArray<float>& next : level.a.next) add(next);
    add(level.a.diagonal, level.a.inverse_pivot, level.own, level.parent);
    add(level.b, level.x, level.flow);
  }
  add(mg.correction, mg.direction, mg.product);
  return total;
}

namespace {

/// Adds up the couplings of each cell to all its neighbours, in double precision.
template <class Result>
void each_coupling_sum(const Stencil& a, Result&& result) {
  const double* const no_heads = a.diagonal.data();  // only the couplings count here
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    const auto before = sum_before(a, run, no_heads), after = sum_after(a, run, no_heads);
    for (std::ptrdiff_t i = 0; i < run.count; ++i)
      result(run.first + i, before.couplings(i) + after.couplings(i));
  }
}

void find_own(GridLevel& level) {
  const double* const diagonal = level.a.diagonal.data();
  float* const own = level.own.data();
  each_coupling_sum(level.a, [=](std::ptrdiff_t p, double couplings) {
    // What only rounding leaves must not become the whole of a coarse equation.
    const double rest = diagonal[p] - couplings;
    own[p] = rest > 1e-13 * diagonal[p] ? float(rest) : 0.0F;
  });
}

/// An entry of the coarse matrix is half the sum of the fine entries between the children of its
/// two cells. Without the half the corrections would come out too small, as the interpolation makes
/// steps of what ought to be slopes.
void coarsen(const GridLevel& fine, GridLevel& coarse) {
  Stencil& a = coarse.a;
  const int* const parent = fine.parent.data();
  coarse.own.clear();
  for (CellArray<float>& next : a.next) next.clear();
  for (int n = 0; n < fine.a.order.runs(); ++n) {
    const CellRun run = fine.a.order.run(n);
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const std::ptrdiff_t p = run.first + i, q = parent[p];
      coarse.own.data()[q] += 0.5F * fine.own.data()[p];
      for (std::size_t axis = 0; axis < 3; ++axis)
        if (parent[run.after[axis] + i] != q)
          a.next[axis].data()[q] += 0.5F * fine.a.next[axis].data()[p];
    }
  }
  each_coupling_sum(a, [&](std::ptrdiff_t p, double couplings) {
    a.diagonal.data()[p] = couplings + double(coarse.own.data()[p]);
  });
}

/// The diagonal itself as pivots makes a forward and a backward sweep of Gauss-Seidel.
void take_diagonal_as_pivots(Stencil& a) {
  std::transform(a.diagonal.begin(), a.diagonal.end(), a.inverse_pivot.begin(),
                 [](double diagonal) { return diagonal == 0.0 ? 0.0 : 1.0 / diagonal; });
}

}  // namespace

int assemble(Multigrid& mg, GRIDDATA& grid, float HNOFLO) {
  GridLevel& finest = mg.levels.front();
  for (const int cell : assemble(grid, finest.a, finest.b)) {
    int& IBOUND = grid.IBOUND.data()[cell - 1];
    if (IBOUND < 0) continue;
    IBOUND = 0;
    grid.HNEW.data()[cell - 1] = double(HNOFLO);
  }
  find_own(finest);
  for (std::size_t l = 1; l < mg.levels.size(); ++l) coarsen(mg.levels[l - 1], mg.levels[l]);

  for (GridLevel& level : mg.levels) {
    const bool coarsest = &level == &mg.levels.back();
    if (mg.smoother == symmetric_gauss_seidel && !(coarsest && mg.coarsening != no_coarsening))
      take_diagonal_as_pivots(level.a);
    else if (const int cell = find_pivots(level.a, coarsest ? mg.relaxation : 0.0))
      return cell;
  }
  return 0;
}

namespace {

/// The cells of a run, with all that a sweep needs of them.
struct RunCells {
  NeighbourSum<double> before, after;
  const float* own;
  const double *inverse_pivot, *b;
  double *x, *flow;
  std::ptrdiff_t count;

  RunCells(GridLevel& level, const CellRun& run)
      : before(sum_before(level.a, run, level.x.data())),
        after(sum_after(level.a, run, level.x.data())),
        own(level.own.data() + run.first),
        inverse_pivot(level.a.inverse_pivot.data() + run.first),
        b(level.b.data() + run.first),
        x(level.x.data() + run.first),
        flow(level.flow.data() + run.first),
        count(run.count) {}

  /// b - A x
  double residual(std::ptrdiff_t i) const {
    return b[i] - double(own[i]) * x[i] + before.flow(i, x[i]) + after.flow(i, x[i]);
  }
};

/// x = M^-1 b
WIDE_VECTORS void solve_roughly(GridLevel& level) {
  const CellOrder& order = level.a.order;
  for (int n = 0; n < order.runs(); ++n) {
    const RunCells cells(level, order.run(n));
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i)
      cells.x[i] = (cells.b[i] + cells.before(i)) * cells.inverse_pivot[i];
  }
  for (int n = order.runs() - 1; n >= 0; --n) {
    const RunCells cells(level, order.run(n));
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i)
      cells.x[i] += cells.after(i) * cells.inverse_pivot[i];
  }
}

/// First half of x = x + M^-1 (b - A x): (P - L) (v - x) = b - A x, with v in the place of x.
void smooth_forward(const RunCells& cells) {
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < cells.count; ++i) {
    cells.x[i] += cells.residual(i) * cells.inverse_pivot[i];
    cells.flow[i] = cells.after.flow(i, cells.x[i]);
  }
}

/// Second half: (P - L') (new x - x) = P (v - x).
void smooth_backward(const RunCells& cells) {
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < cells.count; ++i)
    cells.x[i] += (cells.after.flow(i, cells.x[i]) - cells.flow[i]) * cells.inverse_pivot[i];
}

WIDE_VECTORS void smooth(GridLevel& level) {
  const CellOrder& order = level.a.order;
  for (int n = 0; n < order.runs(); ++n) smooth_forward({level, order.run(n)});
  for (int n = order.runs() - 1; n >= 0; --n) smooth_backward({level, order.run(n)});
}

/// Smooths x once more; each coarse b becomes the sum of its children's residuals.
WIDE_VECTORS void smooth_and_restrict(GridLevel& fine, CellArray<double>& coarse_b) {
  const CellOrder& order = fine.a.order;
  for (int n = 0; n < order.runs(); ++n) smooth_forward({fine, order.run(n)});
  // The residuals take the place of the flows, which are of no use after a sweep.
  const auto keep_residual = [&](const CellRun& run) {
    const RunCells cells(fine, run);
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i) cells.flow[i] = cells.residual(i);
  };
  pass_backward(
      order,
      [&](const CellRun& run) {
        smooth_backward({fine, run});
      },
      keep_residual);
  coarse_b.clear();
  const int* const parent = fine.parent.data();
  const double* const residual = fine.flow.data();
  double* const sum = coarse_b.data();
  for (std::ptrdiff_t p = 0; p < fine.parent.size(); ++p) sum[parent[p]] += residual[p];
}

/// Each x takes its parent's correction, and is smoothed.
WIDE_VECTORS void interpolate_and_smooth(GridLevel& fine, const CellArray<double>& coarse_x) {
  const CellOrder& order = fine.a.order;
  const double* const corrections = coarse_x.data();
  const auto correct = [&](const CellRun& run) {
    const RunCells cells(fine, run);
    const int* const parent = fine.parent.data() + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i) {
      const double correction = corrections[parent[i]];
      // A cell without an equation must stay 0.
      cells.x[i] += cells.inverse_pivot[i] == 0.0 ? 0.0 : correction;
    }
  };
  pass_forward(order, correct, [&](const CellRun& run) { smooth_forward({fine, run}); });
  for (int n = order.runs() - 1; n >= 0; --n) smooth_backward({fine, order.run(n)});
}

/// One multigrid cycle from x = 0: smooths twice, then takes corrections from the coarser grid and
/// smooths twice after each. The coarsest grid is solved roughly, once.
void cycle(std::vector<GridLevel>& levels, std::size_t l, int corrections) {
  GridLevel& fine = levels[l];
  solve_roughly(fine);
  if (l + 1 == levels.size()) return;
  GridLevel& coarse = levels[l + 1];
  for (int i = 0; i < corrections; ++i) {
    smooth_and_restrict(fine, coarse.b);
    cycle(levels, l + 1, 2);
    interpolate_and_smooth(fine, coarse.x);
  }
  smooth(fine);
}

WIDE_VECTORS double dot(const CellArray<double>& x, const CellArray<double>& y) {
  return sum_of(x.size(), [x = x.data(), y = y.data()](std::ptrdiff_t i) { return x[i] * y[i]; });
}

/// p = z + beta p and q = A p; returns p.q. The correction takes `step` times the old p.
WIDE_VECTORS double new_direction(Multigrid& mg, double beta, double step) {
  const GridLevel& finest = mg.levels.front();
  return new_direction(finest.a, finest.x.data(), beta, step, mg.direction.data(),
                       mg.correction.data(), mg.product.data(), [](const CellRun&) {});
}

/// r = r - alpha q. Returns the norm of r.
WIDE_VECTORS double reduce_residual(Multigrid& mg, double alpha) {
  constexpr std::ptrdiff_t PIECE = 1024;  // stays in the cache
  double* r = mg.levels.front().b.data();
  const double* q = mg.product.data();
  double sum = 0.0;
  for (std::ptrdiff_t left = mg.product.size(); left > 0; left -= PIECE) {
    const std::ptrdiff_t count = std::min(left, PIECE);
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < count; ++i) r[i] -= alpha * q[i];
    sum += sum_of(count, [r](std::ptrdiff_t i) { return r[i] * r[i]; });
    r += PIECE, q += PIECE;
  }
  return std::sqrt(sum);
}

}  // namespace

double residual_norm(const Multigrid& mg) {
  const CellArray<double>& residual = mg.levels.front().b;
  return std::sqrt(dot(residual, residual));
}

// Conjugate gradients with a multigrid cycle as M^-1: z = M^-1 r, p = z + beta p, x = x + alpha p.
std::vector<double> solve(Multigrid& mg, double tolerance, int limit) {
  // An iteration is two cycles, each with a step of its own, or a single sweep on a single grid.
  const int steps = mg.levels.size() > 1 ? 2 : 1;
  const GridLevel& finest = mg.levels.front();
  mg.correction.clear();
  double zr = 0.0, alpha = 0.0, norm = residual_norm(mg);
  std::vector<double> norms{norm};
  // The first step is due whatever the tolerance, unless nothing is left to solve.
  for (int n = 0; norm > (n == 0 ? 0.0 : tolerance) && (n == 0 || n / steps < limit); ++n) {
    cycle(mg.levels, 0, 1);
    const double old_zr = std::exchange(zr, dot(finest.x, finest.b));
    if (zr == 0.0) break;  // the residual is too small for its squares
    alpha = zr / new_direction(mg, n == 0 ? 0.0 : zr / old_zr, alpha);
    norm = reduce_residual(mg, alpha);
    if (n % steps == 0) norms.emplace_back();
    norms.back() = norm;
  }
  // The correction still lacks the last step.
  for (std::ptrdiff_t p = 0; p < mg.correction.size(); ++p)
    mg.correction.data()[p] += alpha * mg.direction.data()[p];
  return norms;
}

std::optional<Extreme> largest_correction(const Multigrid& mg) {
  return largest_of(mg.levels.front().a.order, mg.correction);
}

void correct_heads(const Multigrid& mg, GRIDDATA& grid, double damping) {
  add_to_heads(grid, mg.levels.front().a, mg.correction, damping);
}

int first_not_finite(const Multigrid& mg) {
  const GridLevel& finest = mg.levels.front();
  return first_not_finite(finest.a.order, finest.b, mg.correction);
}
