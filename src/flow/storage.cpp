/*
 * Works out how much water the cells of a row hold up to given levels, counted from their tops,
 * and how much a unit rise adds. Below the top, fill_held_water uses either one storage for each
 * cell or the sum over yielding bodies. specific_yield puts a trial level through the same rule,
 * so that its answer agrees with the volumes.
 */
#include "flow/storage.hpp"

#include <algorithm>

namespace {

/// Adds what the pores of one body hold within the cells.
void add_body(const YieldingBody& body, const Cell& first, int count, const float* cell_top,
              const float* cell_bottom, const double* level, double* volume, double* slope) {
  const auto [k, r, c] = first;
  const float *top = &body.top(c, r), *bottom = &body.bottom(c, r), *yield = &body.yield(c, r);
  for (int i = 0; i < count; ++i) {
    const float lower = std::max(bottom[i], cell_bottom[i]);
    // A body outside the cell shrinks to no thickness here and adds nothing. One from 4 to 10 in a
    // cell from 0 to 12, with a yield of 200 and a level of 7, adds 200 * (7 - 10) = -600.
    const float upper = std::max(std::min(top[i], cell_top[i]), lower);
    const double S = double(yield[i]), b = double(lower), t = double(upper);
    volume[i] += S * (std::min(std::max(level[i], b), t) - t);
    // A water table between two bodies belongs to the lower one.
    slope[i] += level[i] > b && level[i] <= t ? S : 0;
  }
}

}  // namespace

void fill_held_water(const GRIDDATA& grid, const FlowLayer& layer, const Cell& first, int count,
                     const double* level, double* volume, double* slope) {
  const auto [k, r, c] = first;
  const float *top = &grid.top(k)(c, r), *full = &layer.storage(c, r);
  const auto fill = [&](auto storage_below_top) {
    for (int i = 0; i < count; ++i) {
      const HeldWater held =
          held_water(level[i], double(top[i]), double(full[i]), storage_below_top(i));
      volume[i] = held.volume;
      slope[i] = held.slope;
    }
  };
  if (layer.bodies != nullptr) {
    // This has to come first: it sets the volumes and slopes to which the bodies add. The cell's
    // own storage counts only above its top.
    fill([](int) { return 0.0; });
    Extent drained;
    for (int i = 0; i < count; ++i) drained.add(level[i], double(top[i]));
    for (const YieldingBody& body : *layer.bodies)
      if (drained.meets((*body.extents)[std::size_t(r - 1)]))
        add_body(body, first, count, top, &grid.bottom(k)(c, r), level, volume, slope);
  } else {
    const float* part = layer.storage_below_top.empty() ? full : &layer.storage_below_top(c, r);
    fill([=](int i) { return double(part[i]); });
  }
}

float specific_yield(const GRIDDATA& grid, const FlowLayer& layer, int column, int row) {
  const bool drains = layer.open_top || !layer.storage_below_top.empty() || layer.bodies != nullptr;
  if (layer.storage.empty() || !drains) return 0;
  const double top = double(grid.top(layer.number)(column, row)),
               bottom = double(grid.bottom(layer.number)(column, row));
  // Below the top, where the slope is what drains, but still inside a thin cell: 0.1 down if it is
  // 10 thick, 0.05 if it is 0.1 thick.
  const double level = top - std::min(0.1, 0.5 * (top - bottom));
  double volume, slope;
  fill_held_water(grid, layer, {layer.number, row, column}, 1, &level, &volume, &slope);
  return float(slope) / (grid.DELR(column) * grid.DELC(row));
}
