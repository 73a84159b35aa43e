// The solvers' own copy of the cell equations: a symmetric seven-point matrix A, ready for long
// loops without a test in them.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

#include "utilities/griddata.hpp"

/// Sizes of a grid or of one of its coarser levels. Cells are numbered from 0 here, column
/// fastest, so that a neighbour lies 1, `columns` or `plane()` cells away.
struct GridShape {
  std::ptrdiff_t columns = 0, rows = 0, layers = 0;
  std::ptrdiff_t plane() const { return columns * rows; }
  std::ptrdiff_t cells() const { return columns * rows * layers; }
  /// How far the neighbours of the first and the last row reach beyond the grid.
  std::ptrdiff_t border() const { return plane() + columns; }
};

/// One value for each cell, with a border of zeros at both ends: the neighbours of every cell can
/// be read, and those outside the grid count as 0.
template <class T>
class CellArray {
 public:
  CellArray() = default;
  explicit CellArray(const GridShape& shape)
      : cells_(shape.cells()),
        border_(shape.border()),
        values_(Range(-shape.border(), shape.cells() + shape.border() - 1)) {}
  T* data() { return values_.data() + border_; }
  const T* data() const { return values_.data() + border_; }
  T& operator[](std::ptrdiff_t cell) { return values_(cell); }
  const T& operator[](std::ptrdiff_t cell) const { return values_(cell); }
  T* begin() { return data(); }
  T* end() { return data() + cells_; }

 private:
  std::ptrdiff_t cells_ = 0, border_ = 0;
  Array1<T> values_;
};

/// A = D - L - L': the diagonal, and the couplings to the next column, row and layer. A coupling is
/// 0 unless both cells have an equation. A cell without one has diagonal 1 and no couplings, so
/// that a right-hand side of 0 gives it exactly 0.
///
/// The sweeps solve with M = (P - L) P^-1 (P - L'), where P holds the pivots.
struct Stencil {
  GridShape shape;
  CellArray<float> next_column, next_row, next_layer;
  /// In double precision: a rounded diagonal would no longer balance the couplings.
  CellArray<double> diagonal;
  CellArray<float> inverse_pivot;

  Stencil() = default;
  explicit Stencil(const GridShape& shape_)
      : shape(shape_),
        next_column(shape),
        next_row(shape),
        next_layer(shape),
        diagonal(shape),
        inverse_pivot(shape) {}
};

/// The sum of term(0) to term(count - 1), in eight strands that do not wait for each other.
template <class Term>
double sum_of(std::ptrdiff_t count, Term&& term) {
  double strands[8] = {};
  std::ptrdiff_t j = 0;
  for (; j + 8 <= count; j += 8)
    for (int s = 0; s < 8; ++s) strands[s] += term(j + s);
  for (; j < count; ++j) strands[0] += term(j);
  return ((strands[0] + strands[1]) + (strands[2] + strands[3])) +
         ((strands[4] + strands[5]) + (strands[6] + strands[7]));
}

/// The largest magnitude of these values.
template <class T>
T largest_magnitude(const T* values, std::ptrdiff_t count) {
  T strands[8] = {};
  std::ptrdiff_t j = 0;
  for (; j + 8 <= count; j += 8)
    for (int s = 0; s < 8; ++s) strands[s] = std::max(strands[s], std::abs(values[j + s]));
  for (; j < count; ++j) strands[0] = std::max(strands[0], std::abs(values[j]));
  return *std::max_element(strands, strands + 8);
}

/// Takes the cell equations from the grid: A x = r gives the head changes x that solve them, with r
/// the residual of the current heads. Returns the cells (numbered from 1) that are active or have a
/// specified head but no conductance to any neighbour; they have no equation.
std::vector<int> assemble(const GRIDDATA& grid, Stencil& a, CellArray<double>& residual);

/// Incomplete factorization without fill-in: finds the pivots with which M resembles A. The fill-in
/// that is left out goes to the diagonal, `relaxation` times; the diagonal is enlarged by `shift`
/// times itself. Returns 0, or the number of the first cell whose pivot is not above 0.
int find_pivots(Stencil& a, double relaxation, double shift = 0.0);

/// The couplings of the row of cells that begins at `row`.
class RowCouplings {
 public:
  RowCouplings(const Stencil& a, std::ptrdiff_t row)
      : columns_(a.shape.columns),
        plane_(a.shape.plane()),
        east_(a.next_column.data() + row),
        south_(a.next_row.data() + row),
        down_(a.next_layer.data() + row) {}

  /// (L + L') x for column j of the row, which begins at x; in the precision of x.
  template <class T>
  T neighbours(const T* x, std::ptrdiff_t j) const {
    return T(down_[j - plane_]) * x[j - plane_] + T(south_[j - columns_]) * x[j - columns_] +
           T(east_[j - 1]) * x[j - 1] + T(east_[j]) * x[j + 1] + T(south_[j]) * x[j + columns_] +
           T(down_[j]) * x[j + plane_];
  }

 private:
  std::ptrdiff_t columns_, plane_;
  const float *east_, *south_, *down_;
};

/// y = A x for the row of cells that begins at `row`, and at x and y.
template <class X, class Y>
void multiply_row(const Stencil& a, std::ptrdiff_t row, const X* x, Y* y) {
  const RowCouplings couplings(a, row);
  const double* const diagonal = a.diagonal.data() + row;
  for (std::ptrdiff_t j = 0; j < a.shape.columns; ++j)
    y[j] = Y(diagonal[j] * double(x[j]) - double(couplings.neighbours(x, j)));
}

/// Solves (P - L) w = b. `right_hand_side(row, values)` gives b for the row that begins at `row`.
///
/// Each row takes two strokes: first all terms from finished rows, which do not depend on each
/// other, then the short recurrence along the row.
template <class T, class RightHandSide>
void sweep_forward(const Stencil& a, T* w, RightHandSide&& right_hand_side) {
  const std::ptrdiff_t columns = a.shape.columns, plane = a.shape.plane();
  for (std::ptrdiff_t row = 0; row < a.shape.cells(); row += columns) {
    const float* const west = a.next_column.data() + row - 1;
    const float* const north = a.next_row.data() + row - columns;
    const float* const up = a.next_layer.data() + row - plane;
    const float* const inverse_pivot = a.inverse_pivot.data() + row;
    T* const here = w + row;
    right_hand_side(row, here);
    for (std::ptrdiff_t j = 0; j < columns; ++j)
      here[j] = (here[j] + T(up[j]) * here[j - plane] + T(north[j]) * here[j - columns]) *
                T(inverse_pivot[j]);
    for (std::ptrdiff_t j = 1; j < columns; ++j)
      here[j] += T(west[j] * inverse_pivot[j]) * here[j - 1];
  }
}

/// Solves (P - L') z = P w in place and calls `finished(row, values)` for every row.
template <class T, class Finished>
void sweep_backward(const Stencil& a, T* z, Finished&& finished) {
  const std::ptrdiff_t columns = a.shape.columns, plane = a.shape.plane();
  for (std::ptrdiff_t row = a.shape.cells() - columns; row >= 0; row -= columns) {
    const float* const east = a.next_column.data() + row;
    const float* const south = a.next_row.data() + row;
    const float* const down = a.next_layer.data() + row;
    const float* const inverse_pivot = a.inverse_pivot.data() + row;
    T* const here = z + row;
    for (std::ptrdiff_t j = 0; j < columns; ++j)
      here[j] +=
          (T(down[j]) * here[j + plane] + T(south[j]) * here[j + columns]) * T(inverse_pivot[j]);
    for (std::ptrdiff_t j = columns - 2; j >= 0; --j)
      here[j] += T(east[j] * inverse_pivot[j]) * here[j + 1];
    finished(row, here);
  }
}
