#include "solvers/stencil.hpp"

namespace {

/// Sums over the neighbours of each cell of a row.
struct NeighbourSums {
  std::vector<double> conductance, inflow;
  explicit NeighbourSums(std::ptrdiff_t columns)
      : conductance(std::size_t(columns)), inflow(std::size_t(columns)) {}
  void clear() {
    std::fill(conductance.begin(), conductance.end(), 0.0);
    std::fill(inflow.begin(), inflow.end(), 0.0);
  }
};

/// Adds the links between `count` cells from `cell` on and the neighbours `offset` away.
void add_links(const GRIDDATA& grid, const float* link, std::ptrdiff_t cell, std::ptrdiff_t count,
               std::ptrdiff_t offset, double* conductance, double* inflow) {
  const int* const neighbour = grid.IBOUND.data() + cell + offset;
  const double* const head = grid.HNEW.data() + cell;
  const double* const neighbour_head = head + offset;
  for (std::ptrdiff_t j = 0; j < count; ++j) {
    const double c = neighbour[j] != 0 ? double(link[j]) : 0.0;
    conductance[j] += c;
    inflow[j] += c * (neighbour_head[j] - head[j]);
  }
}

/// Couplings of `count` cells from `cell` on to the cells `offset` further on.
void couple(const GRIDDATA& grid, const float* link, std::ptrdiff_t cell, std::ptrdiff_t count,
            std::ptrdiff_t offset, float* coupling) {
  const int* const IBOUND = grid.IBOUND.data() + cell;
  for (std::ptrdiff_t j = 0; j < count; ++j)
    coupling[j] = (IBOUND[j] > 0) & (IBOUND[j + offset] > 0) ? link[j] : 0.0F;
}

}  // namespace

std::vector<int> assemble(const GRIDDATA& grid, Stencil& a, CellArray<double>& residual) {
  const std::ptrdiff_t columns = a.shape.columns, plane = a.shape.plane(), cells = a.shape.cells();
  std::vector<int> isolated;
  NeighbourSums sums(columns);
  double* const conductance = sums.conductance.data();
  double* const inflow = sums.inflow.data();

  for (std::ptrdiff_t row = 0; row < cells; row += columns) {
    const float* const to_column = grid.CONDROW.data() + row;
    const float* const to_row = grid.CONDCOL.data() + row;
    const float* const to_layer = grid.CONDVERT.data() + row;
    const bool first_row = row % plane == 0, last_row = (row + columns) % plane == 0;
    const bool first_layer = row < plane, last_layer = row + plane >= cells;

    sums.clear();
    if (!first_layer) add_links(grid, to_layer - plane, row, columns, -plane, conductance, inflow);
    if (!first_row) add_links(grid, to_row - columns, row, columns, -columns, conductance, inflow);
    add_links(grid, to_column, row + 1, columns - 1, -1, conductance + 1, inflow + 1);
    add_links(grid, to_column, row, columns - 1, 1, conductance, inflow);
    if (!last_row) add_links(grid, to_row, row, columns, columns, conductance, inflow);
    if (!last_layer) add_links(grid, to_layer, row, columns, plane, conductance, inflow);

    couple(grid, to_column, row, columns - 1, 1, a.next_column.data() + row);
    if (!last_row) couple(grid, to_row, row, columns, columns, a.next_row.data() + row);
    if (!last_layer) couple(grid, to_layer, row, columns, plane, a.next_layer.data() + row);

    const int* const IBOUND = grid.IBOUND.data() + row;
    const double* const head = grid.HNEW.data() + row;
    const float* const own = grid.CELLDIAG.data() + row;
    const float* const rhs = grid.CELLRHS.data() + row;
    double* const diagonal = a.diagonal.data() + row;
    double* const r = residual.data() + row;
    bool any_isolated = false;
    for (std::ptrdiff_t j = 0; j < columns; ++j) {
      const bool linked = conductance[j] != 0.0, has_equation = (IBOUND[j] > 0) & linked;
      diagonal[j] = has_equation ? conductance[j] - double(own[j]) : 1.0;
      r[j] = has_equation ? inflow[j] + double(own[j]) * head[j] - double(rhs[j]) : 0.0;
      any_isolated |= (IBOUND[j] != 0) & !linked;
    }
    for (std::ptrdiff_t j = 0; any_isolated && j < columns; ++j)
      if (IBOUND[j] != 0 && conductance[j] == 0.0) isolated.push_back(int(row + j + 1));
  }
  return isolated;
}

int find_pivots(Stencil& a, double relaxation, double shift) {
  const std::ptrdiff_t columns = a.shape.columns, plane = a.shape.plane();
  const float* const next_column = a.next_column.data();
  const float* const next_row = a.next_row.data();
  const float* const next_layer = a.next_layer.data();
  float* const inverse_pivot = a.inverse_pivot.data();
  // What eliminating the earlier neighbour q takes from a later one p, with coupling c: c times
  // itself, and `relaxation` times the fill-in c x (q's other couplings), over q's pivot.
  const auto taken = [relaxation](float c, float other, float another, float inverse) {
    return double(c) * (double(c) + relaxation * (double(other) + double(another))) *
           double(inverse);
  };
  for (std::ptrdiff_t p = 0; p < a.shape.cells(); ++p) {
    const std::ptrdiff_t west = p - 1, north = p - columns, up = p - plane;
    const double pivot =
        (1.0 + shift) * a.diagonal.data()[p] -
        taken(next_column[west], next_row[west], next_layer[west], inverse_pivot[west]) -
        taken(next_row[north], next_column[north], next_layer[north], inverse_pivot[north]) -
        taken(next_layer[up], next_column[up], next_row[up], inverse_pivot[up]);
    if (!(pivot > 0.0)) return int(p + 1);
    inverse_pivot[p] = float(1.0 / pivot);
  }
  return 0;
}
