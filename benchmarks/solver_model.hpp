// The model on which the solvers are measured: steady and confined, log-normal conductivity, every
// second layer 100 times tighter, specified heads along the first and the last column.
#pragma once

#include <algorithm>
#include <cmath>
#include <random>

#include "utilities/griddata.hpp"

/// Creates the shared data of grid 1 with the equations of the first outer iteration.
inline GRIDDATA& create_solver_model(int columns, int rows, int layers) {
  GRIDDATA& grid = create<GRIDDATA>(1);
  create<BASDATA>(1);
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

  // Cells of 100 x 100 x 10 m; conductivity in m/d.
  constexpr double side = 100, thickness = 10;
  Array3<float> conductivity(columns, rows, layers);
  std::mt19937 random(1);
  std::normal_distribution<double> logarithm(0.0, 1.0);
  for (int k = 1; k <= layers; ++k)
    for (int i = 1; i <= rows; ++i)
      for (int j = 1; j <= columns; ++j)
        conductivity(j, i, k) = float(std::exp(logarithm(random)) * (k % 2 == 0 ? 0.01 : 1.0));

  const auto harmonic = [&](double a, double b) { return 2.0 * a * b / (a + b); };
  for (int k = 1; k <= layers; ++k)
    for (int i = 1; i <= rows; ++i)
      for (int j = 1; j <= columns; ++j) {
        const double here = double(conductivity(j, i, k));
        const auto to = [&](int column, int row, int layer) {
          return column > columns || row > rows || layer > layers
                     ? 0.0
                     : harmonic(here, double(conductivity(column, row, layer)));
        };
        grid.CONDROW(j, i, k) = float(to(j + 1, i, k) * thickness);
        grid.CONDCOL(j, i, k) = float(to(j, i + 1, k) * thickness);
        grid.CONDVERT(j, i, k) = float(to(j, i, k + 1) * side * side / thickness);
        grid.IBOUND(j, i, k) = j == 1 || j == columns ? -1 : 1;
        grid.HNEW(j, i, k) = j == 1 ? 10.0 : 0.0;
      }
  return grid;
}
