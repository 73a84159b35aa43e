#include "flow/falling_water.hpp"

#include <algorithm>

namespace {

/// `sign` is 1 for the cells that the water leaves.
void add_to_equations(GRIDDATA& grid, int layer, int row, const double* fall, double sign) {
  const int* IBOUND = grid.IBOUND.slice(layer).slice(row).data();
  double* CELLRHS = grid.CELLRHS.slice(layer).slice(row).data();
  for (int i = 0, n = grid.NCOLS; i < n; ++i) {
    const double flow = sign * fall[i];
    CELLRHS[i] += IBOUND[i] > 0 ? flow : 0;
  }
}

}  // namespace

void let_water_fall(GRIDDATA& grid, const FLOWDATA& flow, int layer, int row) {
  const double* level = grid.HNEW.slice(layer).slice(row).data();
  const float* top = grid.top(layer).slice(row).data();
  const float* CONDVERT = grid.CONDVERT.slice(layer - 1).slice(row).data();
  double* fall = flow.layer(layer).tables.fall.slice(row).data();
  for (int i = 0; i < grid.NCOLS; ++i)
    fall[i] = -double(CONDVERT[i]) * std::max(double(top[i]) - level[i], 0.0);
  add_to_equations(grid, layer, row, fall, -1);
  add_to_equations(grid, layer - 1, row, fall, 1);
}
