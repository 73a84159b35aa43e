// The grid that the packages' benchmarks begin with.
#pragma once

#include <algorithm>

#include "utilities/griddata.hpp"

/// Creates the shared data of grid 1: all cells are active, with the same head.
inline GRIDDATA& create_active_grid(int layers, int rows, int columns, double head) {
  GRIDDATA& grid = create<GRIDDATA>(1);
  create<BASDATA>(1);
  create<PARAMDATA>(1);
  grid.NLAYS = layers;
  grid.NROWS = rows;
  grid.NCOLS = columns;
  allocate_cells(grid);
  std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
  std::fill(grid.HNEW.begin(), grid.HNEW.end(), head);
  return grid;
}
