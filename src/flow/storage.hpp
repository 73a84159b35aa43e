// Water in storage. The cell equations, the budget and every package that asks for a yield follow
// one rule: how much water a cell holds up to a level.
#pragma once

#include <cstddef>
#include <vector>

#include "flow/flowdata.hpp"

/// Water in a cell up to a level, counted from the cell's top (so that it is negative below), and
/// how much a unit rise of that level adds.
struct HeldWater {
  double volume, slope;
};

/// The rule for a cell whose storage changes at its top only.
inline HeldWater held_water(double level, double top, double storage, double storage_below_top) {
  const double above = level - top, slope = above > 0 ? storage : storage_below_top;
  return {slope * above, slope};
}

/// Fills in how much water cells of a row hold up to a level of their own, and the slopes.
void fill_held_water(const GRIDDATA& grid, const FlowLayer& layer, const Cell& first, int count,
                     const double* level, double* volume, double* slope);

/// Calls action(cell, flow) with the water that each cell of variable head has released since the
/// start of the time step, for each unit of time.
template <class Action>
void for_each_storage_flow(const GRIDDATA& grid, const FLOWDATA& flow, float DELT, Action action) {
  const auto columns = std::size_t(grid.NCOLS);
  std::vector<double> before(columns), now(columns), slope(columns);
  int cell = 0;
  for (const FlowLayer& layer : flow.layers)
    for (int r = 1; r <= grid.NROWS; ++r) {
      const Cell first{layer.number, r, 1};
      fill_held_water(grid, layer, first, grid.NCOLS, grid.HPREV.data() + cell, before.data(),
                      slope.data());
      fill_held_water(grid, layer, first, grid.NCOLS, grid.HNEW.data() + cell, now.data(),
                      slope.data());
      for (std::size_t i = 0; i < columns; ++i)
        if (grid.IBOUND.data()[cell++] > 0) action(cell, (before[i] - now[i]) / double(DELT));
    }
}
