#include "solvers/multigrid.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

/// Smaller ones would have no inverse in single precision.
constexpr float SMALLEST_PIVOT = 1e-30F;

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
  for (CellArray<double>* values : {&mg.residual, &mg.correction, &mg.direction, &mg.product})
    *values = CellArray<double>(mg.levels.front().a.order);
  return mg;
}

std::size_t bytes_of(const Multigrid& mg) {
  std::size_t total = 0;
  const auto add = [&](const auto&... arrays) { ((total += arrays.bytes()), ...); };
  for (const GridLevel& level : mg.levels) {
    for (const CellArray<float>& next : level.a.next) add(next);
    add(level.own, level.inverse_pivot, level.parent, level.b, level.x, level.change);
  }
  add(mg.levels.front().a.diagonal, mg.residual, mg.correction, mg.direction, mg.product);
  return total;
}

namespace {

/// Finds what is left of the model's diagonal without the couplings. Where these are strong, that
/// is a small rest, but what only rounding leaves must not become the whole of a coarse equation.
void find_own(GridLevel& finest, const CellRun& run) {
  const double* diagonal = finest.a.diagonal.data();  // for the sums below only couplings count
  const auto before = sum_before(finest.a, run, diagonal),
             after = sum_after(finest.a, run, diagonal);
  diagonal += run.first;
  float* const own = finest.own.data() + run.first;
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < run.count; ++i) {
    const double rest = diagonal[i] - (before.couplings(i) + after.couplings(i));
    own[i] = std::abs(rest) > 1e-13 * diagonal[i] ? float(rest) : 0.0F;
  }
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
      coarse.own.data()[q] += 0.5F * std::max(fine.own.data()[p], 0.0F);
      for (std::size_t axis = 0; axis < 3; ++axis)
        if (parent[run.after[axis] + i] != q)
          a.next[axis].data()[q] += 0.5F * fine.a.next[axis].data()[p];
    }
  }
}

/// Incomplete factorization without fill-in. An earlier neighbour passes on what it gets from a
/// cell, but for what comes back:
///   pivot = couplings to later neighbours + loss,
///   loss = own + sum of c (loss + fill-in) / pivot of the earlier neighbours,
/// where the fill-in is their couplings to other cells, less the share that `relaxation` drops.
/// Nothing is subtracted, so that single precision will do however strong some couplings are.
///
/// With `by_stacks` only the layers are eliminated, which makes a symmetric sweep of Gauss-Seidel
/// that solves whole stacks of cells.
void find_pivots(GridLevel& level, const CellRun& run, bool by_stacks, float relaxation) {
  const float* const column = level.a.next[0].data();
  const float* const row = level.a.next[1].data();
  const float* const layer = level.a.next[2].data();
  const float* const own = level.own.data();
  float* const loss = level.x.data();  // free until the first cycle
  float* const inverse_pivot = level.inverse_pivot.data();
  const auto [west, north, up] = run.before;
  const float kept = 1.0F - relaxation;
  const auto lost_through = [=](const float* c, const float* other, const float* another,
                                std::ptrdiff_t q) {
    return c[q] * (loss[q] + kept * (other[q] + another[q])) * inverse_pivot[q];
  };
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < run.count; ++i) {
    const std::ptrdiff_t p = run.first + i;
    const float sideways = by_stacks ? column[west + i] + row[north + i]
                                     : lost_through(column, row, layer, west + i) +
                                           lost_through(row, column, layer, north + i);
    loss[p] = own[p] + sideways + lost_through(layer, column, row, up + i);
    const float pivot = loss[p] + (column[p] + row[p] + layer[p]);
    inverse_pivot[p] = pivot > 0.0F ? 1.0F / std::max(pivot, SMALLEST_PIVOT) : 0.0F;
  }
}

/// The first cell of a run that has an equation but no pivot, or 0.
int find_unsound(const GridLevel& finest, const CellRun& run) {
  const double* const diagonal = finest.a.diagonal.data();
  const float* const inverse_pivot = finest.inverse_pivot.data();
  bool sound = true;
  for (std::ptrdiff_t p = run.first; p < run.first + run.count; ++p)
    sound &= (diagonal[p] == 0.0) | (inverse_pivot[p] != 0.0F);
  if (sound) return 0;
  std::ptrdiff_t p = run.first;
  while (diagonal[p] == 0.0 || inverse_pivot[p] != 0.0F) ++p;
  return finest.a.order.cell_number(p);
}

WIDE_VECTORS int prepare_finest(GridLevel& finest, bool by_stacks, float relaxation) {
  for (int n = 0; n < finest.a.order.runs(); ++n) {
    const CellRun run = finest.a.order.run(n);
    find_own(finest, run);
    find_pivots(finest, run, by_stacks, relaxation);
    if (const int cell = find_unsound(finest, run)) return cell;
  }
  return 0;
}

/// A coarse cell that nothing holds has no pivot, and takes no part.
WIDE_VECTORS void prepare_coarse(GridLevel& coarse, bool by_stacks, float relaxation) {
  for (int n = 0; n < coarse.a.order.runs(); ++n)
    find_pivots(coarse, coarse.a.order.run(n), by_stacks, relaxation);
}

}  // namespace

int assemble(Multigrid& mg, GRIDDATA& grid, float HNOFLO) {
  GridLevel& finest = mg.levels.front();
  for (const int cell : assemble(grid, finest.a, mg.residual)) {
    int& IBOUND = grid.IBOUND.data()[cell - 1];
    if (IBOUND < 0) continue;
    IBOUND = 0;
    grid.HNEW.data()[cell - 1] = double(HNOFLO);
  }
  const bool by_stacks = mg.smoother == symmetric_gauss_seidel;
  const float relaxation = float(mg.relaxation);
  const std::size_t last = mg.levels.size() - 1;
  if (const int cell = prepare_finest(finest, by_stacks, last == 0 ? relaxation : 0.0F))
    return cell;
  for (std::size_t l = 1; l <= last; ++l) {
    coarsen(mg.levels[l - 1], mg.levels[l]);
    prepare_coarse(mg.levels[l], by_stacks && l < last, l == last ? relaxation : 0.0F);
  }
  return 0;
}

namespace {

/// The cells of a run, with all that a sweep needs of them.
struct RunCells {
  NeighbourSum<float> x_before, x_after, change_before, change_after;
  const float *own, *inverse_pivot, *b;
  float *x, *change;
  std::ptrdiff_t count;

  RunCells(GridLevel& level, const CellRun& run)
      : x_before(sum_before(level.a, run, level.x.data())),
        x_after(sum_after(level.a, run, level.x.data())),
        change_before(sum_before(level.a, run, level.change.data())),
        change_after(sum_after(level.a, run, level.change.data())),
        own(level.own.data() + run.first),
        inverse_pivot(level.inverse_pivot.data() + run.first),
        b(level.b.data() + run.first),
        x(level.x.data() + run.first),
        change(level.change.data() + run.first),
        count(run.count) {}

  /// b - A x
  float residual(std::ptrdiff_t i) const {
    return b[i] - own[i] * x[i] + x_before.flow(i, x[i]) + x_after.flow(i, x[i]);
  }
};

/// x = M^-1 b
WIDE_VECTORS void solve_roughly(GridLevel& level) {
  const CellOrder& order = level.a.order;
  for (int n = 0; n < order.runs(); ++n) {
    const RunCells cells(level, order.run(n));
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i)
      cells.x[i] = (cells.b[i] + cells.x_before(i)) * cells.inverse_pivot[i];
  }
  for (int n = order.runs() - 1; n >= 0; --n) {
    const RunCells cells(level, order.run(n));
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i)
      cells.x[i] += cells.x_after(i) * cells.inverse_pivot[i];
  }
}

/// Smoothing adds M^-1 (b - A x) to x. First half: (P - L) v = b - A x, with v in `change`.
void smooth_forward(const RunCells& cells) {
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < cells.count; ++i)
    cells.change[i] = (cells.residual(i) + cells.change_before(i)) * cells.inverse_pivot[i];
}

/// Second half: (P - L') change = P v.
void change_backward(const RunCells& cells) {
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < cells.count; ++i)
    cells.change[i] += cells.change_after(i) * cells.inverse_pivot[i];
}

/// The same, and x takes the changes. They must be complete: single precision rounds what it adds
/// to x, and a strong coupling would make water of what is lost halfway.
void smooth_backward(const RunCells& cells) {
#pragma GCC ivdep
  for (std::ptrdiff_t i = 0; i < cells.count; ++i) {
    cells.change[i] += cells.change_after(i) * cells.inverse_pivot[i];
    cells.x[i] += cells.change[i];
  }
}

WIDE_VECTORS void smooth(GridLevel& level) {
  const CellOrder& order = level.a.order;
  for (int n = 0; n < order.runs(); ++n) smooth_forward({level, order.run(n)});
  for (int n = order.runs() - 1; n >= 0; --n) smooth_backward({level, order.run(n)});
}

/// Smooths x once more; each coarse b becomes the sum of its children's residuals.
WIDE_VECTORS void smooth_and_restrict(GridLevel& fine, CellArray<float>& coarse_b) {
  const CellOrder& order = fine.a.order;
  for (int n = 0; n < order.runs(); ++n) smooth_forward({fine, order.run(n)});
  coarse_b.clear();
  float* const sum = coarse_b.data();
  const auto add_residual = [&](const CellRun& run) {
    const RunCells cells(fine, run);
    const int* const parent = fine.parent.data() + run.first;
    // The residuals take the place of the changes, which are of no use after a sweep.
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i) cells.change[i] = cells.residual(i);
    for (std::ptrdiff_t i = 0; i < cells.count; ++i) sum[parent[i]] += cells.change[i];
  };
  pass_backward(
      order,
      [&](const CellRun& run) {
        smooth_backward({fine, run});
      },
      add_residual);
}

/// Each x takes its parent's correction, and is smoothed.
WIDE_VECTORS void interpolate_and_smooth(GridLevel& fine, const CellArray<float>& coarse_x) {
  const CellOrder& order = fine.a.order;
  const float* const corrections = coarse_x.data();
  const auto correct = [&](const CellRun& run) {
    const RunCells cells(fine, run);
    const int* const parent = fine.parent.data() + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < cells.count; ++i) {
      const float correction = corrections[parent[i]];
      // A cell without an equation must stay 0.
      cells.x[i] += cells.inverse_pivot[i] == 0.0F ? 0.0F : correction;
    }
  };
  pass_forward(order, correct, [&](const CellRun& run) { smooth_forward({fine, run}); });
  for (int n = order.runs() - 1; n >= 0; --n) smooth_backward({fine, order.run(n)});
}

/// One multigrid cycle from x = 0, up to its last smoothing: smooths twice, then takes corrections
/// from the coarser grid and smooths after each. The coarsest grid is solved roughly, once.
void cycle(std::vector<GridLevel>& levels, std::size_t l, int corrections) {
  GridLevel& fine = levels[l];
  solve_roughly(fine);
  if (l + 1 == levels.size()) return;
  GridLevel& coarse = levels[l + 1];
  for (int i = 0; i < corrections; ++i) {
    smooth_and_restrict(fine, coarse.b);
    cycle(levels, l + 1, 2);
    if (l + 2 < levels.size()) smooth(coarse);
    interpolate_and_smooth(fine, coarse.x);
  }
}

/// z = M^-1 r. What the last smoothing changes stays apart: rounded in the sum, it would leave
/// strongly coupled layers out of balance.
struct Preconditioned {
  const float *x, *change;
  double operator[](std::ptrdiff_t i) const { return double(x[i]) + double(change[i]); }
};

Preconditioned preconditioned(const Multigrid& mg) {
  const GridLevel& finest = mg.levels.front();
  return {finest.x.data(), finest.change.data()};
}

/// Completes z = M^-1 r after a cycle. Returns z.r.
WIDE_VECTORS double smooth_last(Multigrid& mg) {
  GridLevel& finest = mg.levels.front();
  const CellOrder& order = finest.a.order;
  const bool single = mg.levels.size() == 1;  // there all changes stay 0
  if (!single)
    for (int n = 0; n < order.runs(); ++n) smooth_forward({finest, order.run(n)});
  double sum = 0.0;
  for (int n = order.runs() - 1; n >= 0; --n) {
    const CellRun run = order.run(n);
    const RunCells cells(finest, run);
    if (!single) change_backward(cells);
    const Preconditioned z{cells.x, cells.change};
    const double* const r = mg.residual.data() + run.first;
    sum += sum_of(run.count, [=](std::ptrdiff_t i) { return z[i] * r[i]; });
  }
  return sum;
}

/// p = z + beta p and q = A p; returns p.q. The correction takes `step` times the old p.
WIDE_VECTORS double new_direction(Multigrid& mg, double beta, double step) {
  return new_direction(mg.levels.front().a, preconditioned(mg), beta, step, mg.direction.data(),
                       mg.correction.data(), mg.product.data(), [](const CellRun&) {});
}

/// r = r - alpha q. Hands r to the cycle and returns its norm.
WIDE_VECTORS double reduce_residual(Multigrid& mg, double alpha) {
  constexpr std::ptrdiff_t PIECE = 1024;  // stays in the cache
  double* r = mg.residual.data();
  const double* q = mg.product.data();
  float* b = mg.levels.front().b.data();
  double sum = 0.0;
  for (std::ptrdiff_t left = mg.residual.size(); left > 0; left -= PIECE) {
    const std::ptrdiff_t count = std::min(left, PIECE);
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < count; ++i) {
      r[i] -= alpha * q[i];
      b[i] = float(r[i]);
    }
    sum += sum_of(count, [r](std::ptrdiff_t i) { return r[i] * r[i]; });
    r += PIECE, q += PIECE, b += PIECE;
  }
  return std::sqrt(sum);
}

}  // namespace

WIDE_VECTORS double residual_norm(const Multigrid& mg) {
  const double* const r = mg.residual.data();
  return std::sqrt(sum_of(mg.residual.size(), [=](std::ptrdiff_t i) { return r[i] * r[i]; }));
}

// Conjugate gradients with a multigrid cycle as M^-1: z = M^-1 r, p = z + beta p, x = x + alpha p.
std::vector<double> solve(Multigrid& mg, double tolerance, int limit) {
  // An iteration is two cycles, each with a step of its own, or a single sweep on a single grid.
  const int steps = mg.levels.size() > 1 ? 2 : 1;
  mg.correction.clear();
  double zr = 0.0, alpha = 0.0, norm = reduce_residual(mg, alpha);
  std::vector<double> norms{norm};
  // The first step is due whatever the tolerance, unless nothing is left to solve.
  for (int n = 0; norm > (n == 0 ? 0.0 : tolerance) && (n == 0 || n / steps < limit); ++n) {
    cycle(mg.levels, 0, 1);
    const double old_zr = std::exchange(zr, smooth_last(mg));
    if (zr == 0.0) break;  // the residual is too small for single precision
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
  return first_not_finite(mg.levels.front().a.order, mg.residual, mg.correction);
}
