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

/// The two neighbours in each halved direction have one parent.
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
    const CellOrder coarse = fine.a.order.coarser(coarser_shape(fine.a.order.shape(), coarsening));
    fine.parent = find_parents(fine.a.order, coarse);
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
    add(level.a.diagonal, level.a.inverse_pivot, level.b, level.x, level.upper, level.parent);
  }
  add(mg.correction, mg.direction, mg.product);
  return total;
}

namespace {

/// An entry of the coarse matrix is half the sum of the fine entries between the children of its
/// two cells. Without the half the corrections would come out too small, as the interpolation makes
/// steps of what ought to be slopes.
void coarsen(const GridLevel& fine, Stencil& coarse) {
  const Stencil& a = fine.a;
  for (CellArray<float>& next : coarse.next) next.clear();
  coarse.diagonal.clear();
  const int* const parent = fine.parent.data();
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const std::ptrdiff_t p = run.first + i, q = parent[p];
      const double diagonal = a.diagonal.data()[p];
      double row_sum = diagonal;
      for (std::size_t axis = 0; axis < 3; ++axis) {
        const float next = a.next[axis].data()[p];
        row_sum -= double(next) + double(a.next[axis].data()[run.before[axis] + i]);
        if (parent[run.after[axis] + i] != q) coarse.next[axis].data()[q] += 0.5F * next;
      }
      // What only rounding leaves must not become the whole of a coarse equation.
      if (row_sum > 1e-13 * diagonal) coarse.diagonal.data()[q] += 0.5 * row_sum;
    }
  }
  for (int n = 0; n < coarse.order.runs(); ++n) {
    const CellRun run = coarse.order.run(n);
    double* const diagonal = coarse.diagonal.data() + run.first;
    for (std::size_t axis = 0; axis < 3; ++axis) {
      const float* const next = coarse.next[axis].data();
      for (std::ptrdiff_t i = 0; i < run.count; ++i)
        diagonal[i] += double(next[run.first + i]) + double(next[run.before[axis] + i]);
    }
  }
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
  for (std::size_t l = 1; l < mg.levels.size(); ++l) coarsen(mg.levels[l - 1], mg.levels[l].a);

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

/// x = x + M^-1 (b - A x)
WIDE_VECTORS void smooth(GridLevel& level) {
  const Stencil& a = level.a;
  // (P - L) (v - x) = b - A x, with v in the place of x
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    const auto before = sum_before(a, run, level.x.data());
    const double* const diagonal = a.diagonal.data() + run.first;
    const double* const inverse_pivot = a.inverse_pivot.data() + run.first;
    const double* const b = level.b.data() + run.first;
    const double* const upper = level.upper.data() + run.first;
    double* const x = level.x.data() + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i)
      x[i] += (b[i] - diagonal[i] * x[i] + before(i) + upper[i]) * inverse_pivot[i];
  }
  // (P - L') (new x - x) = P (v - x)
  for (int n = a.order.runs() - 1; n >= 0; --n) {
    const CellRun run = a.order.run(n);
    const auto after = sum_after(a, run, level.x.data());
    const double* const inverse_pivot = a.inverse_pivot.data() + run.first;
    double* const upper = level.upper.data() + run.first;
    double* const x = level.x.data() + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const double new_upper = after(i);
      x[i] += (new_upper - upper[i]) * inverse_pivot[i];
      upper[i] = new_upper;
    }
  }
}

/// Each coarse b is the sum of its children's residuals b - A x. The residual takes the place of
/// `upper`, which the interpolation renews.
WIDE_VECTORS void restrict_residual(GridLevel& fine, GridLevel& coarse) {
  const Stencil& a = fine.a;
  coarse.b.clear();
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    const auto before = sum_before(a, run, fine.x.data());
    const double* const diagonal = a.diagonal.data() + run.first;
    const double* const b = fine.b.data() + run.first;
    const double* const x = fine.x.data() + run.first;
    double* const upper = fine.upper.data() + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i)
      upper[i] = b[i] - diagonal[i] * x[i] + before(i) + upper[i];
    const int* const parent = fine.parent.data() + run.first;
    for (std::ptrdiff_t i = 0; i < run.count; ++i) coarse.b.data()[parent[i]] += upper[i];
  }
}

/// x = x + the parent's x, but for cells without an equation.
WIDE_VECTORS void interpolate(const GridLevel& coarse, GridLevel& fine) {
  const Stencil& a = fine.a;
  for (int n = a.order.runs() - 1; n >= 0; --n) {
    const CellRun run = a.order.run(n);
    const double* const diagonal = a.diagonal.data() + run.first;
    const int* const parent = fine.parent.data() + run.first;
    double* const x = fine.x.data() + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const double correction = coarse.x.data()[parent[i]];
      x[i] += diagonal[i] == 0.0 ? 0.0 : correction;
    }
    const auto after = sum_after(a, run, fine.x.data());
    double* const upper = fine.upper.data() + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i) upper[i] = after(i);
  }
}

void start_from_zero(GridLevel& level) {
  level.x.clear();
  level.upper.clear();
}

/// Improves x on this grid: smooths it, and takes `corrections` from the coarser grid.
void cycle(std::vector<GridLevel>& levels, std::size_t l, int corrections) {
  GridLevel& level = levels[l];
  smooth(level);
  if (l + 1 == levels.size()) return;
  smooth(level);
  for (int i = 0; i < corrections; ++i) {
    restrict_residual(level, levels[l + 1]);
    start_from_zero(levels[l + 1]);
    cycle(levels, l + 1, 2);
    interpolate(levels[l + 1], level);
    smooth(level);
    smooth(level);
  }
}

/// x = M^-1 b on the model's own grid, where M^-1 stands for two cycles.
void precondition(std::vector<GridLevel>& levels) {
  start_from_zero(levels.front());
  cycle(levels, 0, 1);
  if (levels.size() > 1) cycle(levels, 0, 1);
}

WIDE_VECTORS double dot(const CellArray<double>& x, const CellArray<double>& y) {
  return sum_of(x.size(), [x = x.data(), y = y.data()](std::ptrdiff_t i) { return x[i] * y[i]; });
}

/// p = z + beta p and q = A p; returns p.q. The correction takes `step` times the old p.
WIDE_VECTORS double new_direction(Multigrid& mg, double beta, double step) {
  return new_direction(mg.levels.front().a, mg.levels.front().x.data(), beta, step,
                       mg.direction.data(), mg.correction.data(), mg.product.data(),
                       [](const CellRun&) {});
}

/// r = r - alpha q
WIDE_VECTORS void subtract_product(Multigrid& mg, double alpha) {
  double* const r = mg.levels.front().b.data();
  const double* const q = mg.product.data();
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < mg.product.size(); ++i) r[i] -= alpha * q[i];
}

}  // namespace

double residual_norm(const Multigrid& mg) {
  const CellArray<double>& residual = mg.levels.front().b;
  return std::sqrt(dot(residual, residual));
}

std::vector<double> solve(Multigrid& mg, double tolerance, int limit) {
  const GridLevel& finest = mg.levels.front();
  mg.correction.clear();
  mg.direction.clear();
  std::vector<double> norms{residual_norm(mg)};
  double zr = 0.0, alpha = 0.0;
  // The first iteration is due whatever the tolerance, unless nothing is left to solve.
  for (int n = 1; norms.back() > (n == 1 ? 0.0 : tolerance) && (n == 1 || n <= limit); ++n) {
    precondition(mg.levels);
    const double old_zr = std::exchange(zr, dot(finest.x, finest.b));
    const double curvature = new_direction(mg, n == 1 ? 0.0 : zr / old_zr, alpha);
    alpha = zr / curvature;
    subtract_product(mg, alpha);
    norms.push_back(residual_norm(mg));
  }
  // The correction still lacks the last step.
  for (std::ptrdiff_t p = 0; p < mg.correction.size(); ++p)
    mg.correction.data()[p] += alpha * mg.direction.data()[p];
  return norms;
}

Extreme largest_correction(const Multigrid& mg) {
  const CellOrder& order = mg.levels.front().a.order;
  LargestOfRuns largest;
  for (int n = 0; n < order.runs(); ++n) {
    const CellRun run = order.run(n);
    largest.offer(run, largest_magnitude(mg.correction.data() + run.first, run.count));
  }
  return largest.find(order, mg.correction.data());
}

void correct_heads(const Multigrid& mg, GRIDDATA& grid, double damping) {
  add_to_heads(grid, mg.levels.front().a.order, mg.correction, damping);
}

int first_not_finite(const Multigrid& mg) {
  const GridLevel& finest = mg.levels.front();
  const int cell = first_not_finite(finest.a.order, finest.b);
  return cell != 0 ? cell : first_not_finite(finest.a.order, mg.correction);
}
