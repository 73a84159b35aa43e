/*
 * Fills the shared grid data with random but repeatable cell equations and solves them by dense
 * elimination, which gives solver tests an answer that owes nothing to the solvers. Both halves
 * take CONDROW, CONDCOL and CONDVERT as links to the next column, row and layer. The elimination
 * reads the heads of cells that are not active from HNEW, so these must be set before it runs.
 */
#include "solvers/cell_equations.hpp"

#include <cmath>
#include <random>

GRIDDATA& create_cell_equations(int columns, int rows, int layers, unsigned seed) {
  GRIDDATA& grid = create<GRIDDATA>(1);
  create<BASDATA>(1).HDRYCELL = 1e30F;
  grid.NCOLS = columns;
  grid.NROWS = rows;
  grid.NLAYS = layers;
  grid.NCELLS = columns * rows * layers;
  grid.NPER = 1;
  for (Array1<int>* one : {&grid.NSTEPS, &grid.SSFLAG}) {
    one->allocate(1);
    (*one)(1) = 1;
  }
  allocate_cells(grid);

  std::mt19937 random(seed);
  std::uniform_real_distribution<double> uniform;
  // The exponent runs from -2 to 2: a draw of 0 gives 0.01, 0.5 gives 1, and draws near 1 approach
  // 100.
  const auto conductance = [&] { return float(std::pow(10.0, 4.0 * uniform(random) - 2.0)); };
  for (int k = 1; k <= layers; ++k)
    for (int i = 1; i <= rows; ++i)
      for (int j = 1; j <= columns; ++j) {
        const bool fixed = (j == 1 || j == columns) && i % 2 == 1;
        // Fixed cells skip this draw. All draws share one generator, so adding or moving one
        // changes the values that follow for the same seed.
        grid.IBOUND(j, i, k) = fixed ? -1 : uniform(random) < 0.1 ? 0 : 1;
        grid.HNEW(j, i, k) = 100.0 * uniform(random);
        // Conductances that lead out of the grid or to inactive cells must not matter.
        grid.CONDROW(j, i, k) = conductance();
        grid.CONDCOL(j, i, k) = conductance();
        grid.CONDVERT(j, i, k) = conductance();
        if (i == rows) grid.CELLDIAG(j, i, k) = -0.01;
        if (uniform(random) < 0.1) grid.CELLRHS(j, i, k) = uniform(random);
      }
  return grid;
}

std::vector<double> direct_solution(const GRIDDATA& grid) {
  const auto cells = std::size_t(grid.NCELLS);
  std::vector<std::vector<double>> matrix(cells, std::vector<double>(cells + 1));
  const auto active = [&](std::size_t n) { return grid.IBOUND.data()[n] > 0; };
  const auto link = [&](int from, int to, float conductance) {
    const auto a = std::size_t(from - 1), b = std::size_t(to - 1);
    if (grid.IBOUND.data()[a] == 0 || grid.IBOUND.data()[b] == 0) return;
    // Each end is treated by itself, since a specified head feeds its active neighbour but gets no
    // balance of its own.
    for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)})
      if (active(one)) {
        matrix[one][one] -= double(conductance);
        matrix[one][other] += double(conductance);
      }
  };
  for (int n = 1; n <= grid.NCELLS; ++n) {
    const auto [k, i, j] = grid.cell_at(n);
    if (j < grid.NCOLS) link(n, grid.cell_number({k, i, j + 1}), grid.CONDROW(j, i, k));
    if (i < grid.NROWS) link(n, grid.cell_number({k, i + 1, j}), grid.CONDCOL(j, i, k));
    if (k < grid.NLAYS) link(n, grid.cell_number({k + 1, i, j}), grid.CONDVERT(j, i, k));
  }
  for (std::size_t n = 0; n < cells; ++n) {
    // Cells that are not active get the equation 1 x head = HNEW.
    matrix[n][n] += active(n) ? grid.CELLDIAG.data()[n] : 1.0;
    matrix[n][cells] = active(n) ? grid.CELLRHS.data()[n] : grid.HNEW.data()[n];
  }
  // Diagonally dominant rows need no exchange.
  for (std::size_t p = 0; p < cells; ++p)
    for (std::size_t row = 0; row < cells; ++row) {
      // Rows above the pivot are cleared too, so only the diagonal is left and no back
      // substitution follows.
      const double factor = row == p ? 0.0 : matrix[row][p] / matrix[p][p];
      if (factor != 0.0)
        for (std::size_t c = p; c <= cells; ++c) matrix[row][c] -= factor * matrix[p][c];
    }
  std::vector<double> heads(cells);
  for (std::size_t n = 0; n < cells; ++n) heads[n] = matrix[n][cells] / matrix[n][n];
  return heads;
}
