// The solvers' own copy of the cell equations: a symmetric seven-point matrix A, ready for long
// loops without a test in them.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <vector>

#include "utilities/griddata.hpp"
#include "utilities/sums.hpp"

/// Lets a function use wider vector units where the processor has them; the results are the same.
#if defined(__x86_64__) && defined(__GLIBC__) && !defined(__clang__) && defined(__OPTIMIZE__) && \
    !defined(__SANITIZE_ADDRESS__)
#define WIDE_VECTORS __attribute__((flatten, target_clones("avx2", "default")))
#else
#define WIDE_VECTORS
#endif

/// Number of cells along the columns, rows and layers, in this order.
using GridShape = std::array<int, 3>;

/// Cells that stand side by side and do not depend on each other in a sweep through the grid. Their
/// neighbours stand side by side too: `before` and `after` are the places of the first cell's
/// neighbours in the previous and the next column, row and layer.
struct CellRun {
  std::ptrdiff_t first, count;
  std::array<std::ptrdiff_t, 3> before, after;
};

/// The order in which the solvers keep the cells: by the diagonals on which column + row is the
/// same, and each diagonal layer by layer. A sweep that needs the previous column and row of each
/// cell takes a whole run at once, where along a row every cell would wait for the last one. The
/// numbers come out as in a sweep row by row.
///
/// The directions change roles where that makes the diagonals longer. An unused place stands
/// between two runs: neighbours outside the grid lie there, or in the layer at the other end.
class CellOrder {
 public:
  CellOrder() = default;
  explicit CellOrder(const GridShape& shape);
  /// The same order for a coarser grid: the directions keep their roles.
  CellOrder coarser(const GridShape& shape) const { return {shape, along_, across_, stacked_}; }
  /// The same order on the grid seen from its last row and layer. The columns still begin at 1.
  CellOrder mirrored() const;
  /// Where the next row and layer of the order lie in the grid: 1 ahead, or -1 when mirrored.
  int step() const { return mirrored_ ? -1 : 1; }

  const GridShape& shape() const { return shape_; }
  /// Places to allocate, those between the runs included.
  std::ptrdiff_t places() const { return places_; }
  /// The cell's place; column, row and layer count from 0.
  std::ptrdiff_t place(int column, int row, int layer) const {
    const GridShape at = seen(column, row, layer);
    return diagonals_[std::size_t(at[along_]) + std::size_t(at[across_])].place(at[stacked_],
                                                                                at[across_]);
  }
  /// The number of the cell at this place, counted from 1 row by row as everywhere else.
  int cell_number(std::ptrdiff_t place) const;

  /// Runs are numbered from 0, in the order of a forward sweep.
  int runs() const { return (shape_[along_] + shape_[across_] - 1) * shape_[stacked_]; }
  CellRun run(int number) const;
  /// All neighbours of a run lie in the runs up to so many before and after it.
  int reach() const { return shape_[stacked_]; }

 private:
  /// The cells from `first` to `last` in the direction across, in every layer.
  struct Diagonal {
    int first, last;
    std::ptrdiff_t begin;  ///< the place of the first cell in the first layer
    int count() const { return last - first + 1; }
    std::ptrdiff_t place(int layer, int across) const {
      return begin + layer * std::ptrdiff_t(count() + 1) + (across - first);
    }
  };

  CellOrder(const GridShape& shape, std::size_t along, std::size_t across, std::size_t stacked);
  /// Mirroring twice gives back the first place.
  GridShape seen(int column, int row, int layer) const {
    if (mirrored_) return {column, shape_[1] - 1 - row, shape_[2] - 1 - layer};
    return {column, row, layer};
  }

  GridShape shape_{};
  std::size_t along_ = 0, across_ = 1, stacked_ = 2;  ///< diagonals run through the first two
  bool mirrored_ = false;
  std::ptrdiff_t places_ = 0;
  std::vector<Diagonal> diagonals_;  ///< with an empty one at the end
};

/// Passes between the grid and the order take rows in pieces of so many cells, as the places of a
/// piece and of the one below it share lines of the cache.
inline constexpr int ROW_PIECE = 512;

/// Calls use(cell, place) for every cell: its number in the grid, from 0, and its place.
template <class Use>
void for_each_cell(const CellOrder& order, Use&& use) {
  const auto [columns, rows, layers] = order.shape();
  for (int k = 0; k < layers; ++k)
    for (int first = 0; first < columns; first += ROW_PIECE)
      for (int i = 0; i < rows; ++i) {
        const std::ptrdiff_t row = (std::ptrdiff_t(k) * rows + i) * columns;
        for (int j = first; j < std::min(first + ROW_PIECE, columns); ++j)
          use(row + j, order.place(j, i, k));
      }
}

/// One value for each place of the order, 0 at first.
template <class T>
class CellArray {
 public:
  CellArray() = default;
  explicit CellArray(const CellOrder& order) : values_(order.places()) {}
  T* data() { return values_.data(); }
  const T* data() const { return values_.data(); }
  T& operator[](std::ptrdiff_t place) { return values_(place + 1); }
  const T& operator[](std::ptrdiff_t place) const { return values_(place + 1); }
  T* begin() { return values_.begin(); }
  T* end() { return values_.end(); }
  const T* begin() const { return values_.begin(); }
  const T* end() const { return values_.end(); }
  std::ptrdiff_t size() const { return values_.size(); }
  std::size_t bytes() const { return std::size_t(size()) * sizeof(T); }
  void clear() { std::fill(begin(), end(), T(0)); }

 private:
  Array1<T> values_;
};

/// A = D - L - L': the diagonal, and the couplings to the next column, row and layer. A coupling is
/// 0 unless both cells have an equation. For a cell without one everything is 0, as between the
/// diagonals, and every sweep leaves exactly 0 there.
///
/// The sweeps solve with M = (P - L) P^-1 (P - L'), where P holds the pivots.
struct Stencil {
  CellOrder order;
  std::array<CellArray<float>, 3> next;
  /// In double precision: a rounded diagonal would no longer balance the couplings, and where thin
  /// layers are coupled a million times more strongly than columns, the pivots are what that
  /// leaves.
  CellArray<double> diagonal, inverse_pivot;

  /// Cells around a lake whose stage follows their heads: A loses rise c c', where c holds their
  /// conductances.
  struct Lake {
    struct Cell {
      int number = 0;
      std::ptrdiff_t place = 0;
      double conductance = 0;
    };
    std::vector<Cell> cells;
    double rise = 0;

    double inflow(const double* heads) const {
      double sum = 0.0;
      for (const Cell& cell : cells) sum += cell.conductance * heads[cell.place];
      return sum;
    }
  };
  std::vector<Lake> lakes;

  Stencil() = default;
  explicit Stencil(const CellOrder& order_)
      : order(order_),
        next{CellArray<float>(order), CellArray<float>(order), CellArray<float>(order)},
        diagonal(order),
        inverse_pivot(order) {}
};

/// A diagonal of 0 would pass for a cell without an equation; this value fails as it should.
inline double equation_diagonal(double sum) {
  return sum != 0.0 ? sum : -std::numeric_limits<double>::min();
}

/// Couplings times values of the three neighbours on one side of each cell of a run.
template <class T>
struct NeighbourSum {
  std::array<const float*, 3> coupling;
  std::array<const T*, 3> x;
  T operator()(std::ptrdiff_t i) const {
    return T(coupling[2][i]) * x[2][i] + T(coupling[1][i]) * x[1][i] + T(coupling[0][i]) * x[0][i];
  }
  /// The flow from the neighbours to a cell: couplings times differences to its own value.
  T flow(std::ptrdiff_t i, T own) const {
    return T(coupling[2][i]) * (x[2][i] - own) + T(coupling[1][i]) * (x[1][i] - own) +
           T(coupling[0][i]) * (x[0][i] - own);
  }
  /// The sum of the couplings alone.
  T couplings(std::ptrdiff_t i) const {
    return T(coupling[2][i]) + T(coupling[1][i]) + T(coupling[0][i]);
  }
};

/// L x, from the previous column, row and layer.
template <class T>
NeighbourSum<T> sum_before(const Stencil& a, const CellRun& run, const T* x) {
  const auto& [column, row, layer] = run.before;
  return {{a.next[0].data() + column, a.next[1].data() + row, a.next[2].data() + layer},
          {x + column, x + row, x + layer}};
}

/// L' x, from the next column, row and layer.
template <class T>
NeighbourSum<T> sum_after(const Stencil& a, const CellRun& run, const T* x) {
  return {
      {a.next[0].data() + run.first, a.next[1].data() + run.first, a.next[2].data() + run.first},
      {x + run.after[0], x + run.after[1], x + run.after[2]}};
}

/// Takes the cell equations from the grid: A x = r gives the head changes x that solve them, with r
/// the residual of the current heads. Returns the cells (numbered from 1) that are active or have a
/// specified head but no conductance to any neighbour; they have no equation.
std::vector<int> assemble(const GRIDDATA& grid, Stencil& a, CellArray<double>& residual);

/// The same for solvers that keep such cells: an active one has the equation CELLDIAG h = CELLRHS.
/// Returns 0, or the number of a cell that has not even this one.
int assemble_all(const GRIDDATA& grid, Stencil& a, CellArray<double>& residual);

/// Incomplete factorization without fill-in: finds the pivots with which M resembles A. The fill-in
/// that is left out goes to the diagonal, `relaxation` times; the diagonal is enlarged by `shift`
/// times itself. Returns 0, or the number of the first cell whose pivot is not above 0.
int find_pivots(Stencil& a, double relaxation, double shift = 0.0);

/// HNEW = HNEW + factor x, and the lakes follow.
void add_to_heads(GRIDDATA& grid, const Stencil& a, const CellArray<double>& x, double factor);

/// y = A x for the cells of a run.
template <class X, class Y>
void multiply_run(const Stencil& a, const CellRun& run, const X* x, Y* y) {
  const auto before = sum_before(a, run, x), after = sum_after(a, run, x);
  const double* const diagonal = a.diagonal.data() + run.first;
  x += run.first;
  y += run.first;
#pragma GCC ivdep  // x and y are not the same
  for (std::ptrdiff_t i = 0; i < run.count; ++i)
    y[i] = Y(diagonal[i] * double(x[i]) - double(before(i)) - double(after(i)));
}

/// Two operations in one pass through the memory, forward: `follow` gets each run as soon as `lead`
/// is through with the run and all its neighbours.
template <class Lead, class Follow>
void pass_forward(const CellOrder& order, Lead&& lead, Follow&& follow) {
  int next = 0;
  for (int n = 0; n < order.runs(); ++n) {
    for (; next <= n + order.reach() && next < order.runs(); ++next) lead(order.run(next));
    follow(order.run(n));
  }
}

/// The same from the last run to the first.
template <class Lead, class Follow>
void pass_backward(const CellOrder& order, Lead&& lead, Follow&& follow) {
  int next = order.runs() - 1;
  for (int n = order.runs() - 1; n >= 0; --n) {
    for (; next >= n - order.reach() && next >= 0; --next) lead(order.run(next));
    follow(order.run(n));
  }
}

/// Completes q = A p with the lakes' part. Returns what it adds to p.q.
template <class Q>
double follow_lakes(const Stencil& a, const double* p, Q* q) {
  double curvature = 0.0;
  for (const Stencil::Lake& lake : a.lakes) {
    const double inflow = lake.inflow(p), rise = lake.rise * inflow;
    for (const auto& cell : lake.cells) q[cell.place] -= Q(cell.conductance * rise);
    curvature -= inflow * rise;
  }
  return curvature;
}

/// A step of conjugate gradients: the new direction p = z + beta p and its product q = A p. The
/// solution x takes `step` times the old p, before it is gone. `finished(run)` is told each run of
/// the new direction. Returns p.q.
template <class Z, class Q, class Finished>
double new_direction(const Stencil& a, Z z, double beta, double step, double* p, double* x, Q* q,
                     Finished&& finished) {
  double curvature = 0.0;
  const auto turn = [&](const CellRun& run) {
#pragma GCC ivdep  // the arrays are not the same
    for (std::ptrdiff_t i = run.first; i < run.first + run.count; ++i) {
      x[i] += step * p[i];
      p[i] = double(z[i]) + beta * p[i];
    }
    finished(run);
  };
  const auto multiply = [&](const CellRun& run) {
    multiply_run(a, run, p, q);
    const double* const here = p + run.first;
    const Q* const product = q + run.first;
    curvature += sum_of(run.count, [=](auto i) { return here[i] * double(product[i]); });
  };
  pass_forward(a.order, turn, multiply);
  return curvature + follow_lakes(a, p, q);
}

/// Solves (P - L) w = b. `right_hand_side(run, values)` gives b for the cells of a run.
template <class T, class RightHandSide>
void sweep_forward(const Stencil& a, T* w, RightHandSide&& right_hand_side) {
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    const auto before = sum_before(a, run, w);
    const double* const inverse_pivot = a.inverse_pivot.data() + run.first;
    T* const here = w + run.first;
    right_hand_side(run, here);
#pragma GCC ivdep  // no cell of a run needs another
    for (std::ptrdiff_t i = 0; i < run.count; ++i)
      here[i] = (here[i] + before(i)) * T(inverse_pivot[i]);
  }
}

/// Solves (P - L') z = P w in place and calls `finished(run, values)` for every run.
template <class T, class Finished>
void sweep_backward(const Stencil& a, T* z, Finished&& finished) {
  for (int n = a.order.runs() - 1; n >= 0; --n) {
    const CellRun run = a.order.run(n);
    const auto after = sum_after(a, run, z);
    const double* const inverse_pivot = a.inverse_pivot.data() + run.first;
    T* const here = z + run.first;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i) here[i] += after(i) * T(inverse_pivot[i]);
    finished(run, here);
  }
}
