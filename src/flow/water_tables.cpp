#include "flow/water_tables.hpp"

#include <algorithm>
#include <cmath>

#include "flow/flowdata.hpp"

namespace {

/// How high a cell's head stands above its top. Without water it is below.
auto heights(const GRIDDATA& grid, int layer) {
  const int* IBOUND = grid.IBOUND.slice(layer).data();
  const double* head = grid.HNEW.slice(layer).data();
  const float* top = grid.top(layer).data();
  return [=](auto i) { return IBOUND[i] != 0 ? float(head[i] - double(top[i])) : -1.0F; };
}

void begin(const GRIDDATA& grid, int layer, const WaterTables& tables) {
  const auto height = heights(grid, layer);
  float* last = tables.height.data();
  for (std::ptrdiff_t i = 0; i < tables.height.size(); ++i) last[i] = height(i);
  std::fill(tables.passes.begin(), tables.passes.end(), std::uint8_t(0));
}

void count_passes(const GRIDDATA& grid, int layer, const WaterTables& tables) {
  const auto height = heights(grid, layer);
  float *last = tables.height.data(), *swing = tables.swing.data();
  std::uint8_t* passes = tables.passes.data();
  for (std::ptrdiff_t i = 0; i < tables.height.size(); ++i) {
    const float now = height(i), moved = std::abs(now - last[i]);
    const bool passed = (now < 0) != (last[i] < 0);
    const int before = passes[i];
    const bool counts = passed & (before < WaterTables::MOST_PASSES) &
                        ((before == 0) | (moved >= WaterTables::SHORTER * swing[i]));
    passes[i] = std::uint8_t(before + int(counts));
    swing[i] = passed ? moved : swing[i];
    last[i] = now;
  }
}

}  // namespace

void watch_water_tables(const GRIDDATA& grid, bool eases_fall, FlowLayer& layer) {
  if (!layer.WETDRY.empty()) layer.tables.dryings.allocate(grid.NCOLS, grid.NROWS);
  if (layer.free_fall && layer.number > 1) layer.tables.fall.allocate(grid.NCOLS, grid.NROWS);
  if (!eases_fall || layer.number == 1) return;
  layer.tables.height.allocate(grid.NCOLS, grid.NROWS);
  layer.tables.swing.allocate(grid.NCOLS, grid.NROWS);
  layer.tables.passes.allocate(grid.NCOLS, grid.NROWS);
}

void note_water_tables(const GRIDDATA& grid, const FLOWDATA& flow, int KITERNO) {
  for (const FlowLayer& layer : flow.layers) {
    const WaterTables& tables = layer.tables;
    if (KITERNO <= 1) std::fill(tables.dryings.begin(), tables.dryings.end(), std::uint8_t(0));
    (KITERNO <= 1 ? begin : count_passes)(grid, layer.number, tables);
  }
}
