#include "flow/water_tables.hpp"

#include <algorithm>
#include <cmath>

#include "flow/flowdata.hpp"

namespace {

/// One row of a layer's cells.
struct TableRow {
  int size;
  const int* IBOUND;
  const double* head;
  const float* top;
  float* last;
  std::int8_t* way;
  float* swing;
  std::uint8_t* passes;

  TableRow(const GRIDDATA& grid, int layer, int row, const WaterTables& tables)
      : size(grid.NCOLS),
        IBOUND(grid.IBOUND.slice(layer).slice(row).data()),
        head(grid.HNEW.slice(layer).slice(row).data()),
        top(grid.top(layer).slice(row).data()),
        last(tables.height.slice(row).data()),
        way(tables.way.slice(row).data()),
        swing(tables.swing.slice(row).data()),
        passes(tables.passes.slice(row).data()) {}
  /// Of the head above the top. Without water it is below everything.
  float height(int i) const {
    const auto above_top = float(head[i] - double(top[i]));
    return IBOUND[i] != 0 ? above_top : -1E30F;
  }
  /// 1 if the head has passed the top since the last iteration.
  int passed(int i) const {
    const int below = height(i) < 0 ? 1 : 0, was_below = last[i] < 0 ? 1 : 0;
    return std::abs(below - was_below);
  }
};

void remember(const TableRow cells) {
  for (int i = 0; i < cells.size; ++i) cells.last[i] = cells.height(i);
}

void count_pass(const TableRow& cells, int i) {
  const float moved = std::abs(cells.height(i) - cells.last[i]);
  std::uint8_t& passes = cells.passes[i];
  if (passes == 0 || moved >= WaterTables::SHORTER * cells.swing[i])
    passes = std::min(std::uint8_t(passes + 1), WaterTables::MOST_PASSES);
  cells.swing[i] = moved;
}

void follow(const TableRow cells) {
  int passing = 0;
  for (int i = 0; i < cells.size; ++i) passing += cells.passed(i);
  for (int i = 0; passing != 0 && i < cells.size; ++i)
    if (cells.passed(i) != 0) count_pass(cells, i);
  for (int i = 0; i < cells.size; ++i) {
    const float now = cells.height(i), rise = now - cells.last[i];
    const int way = cells.way[i];
    const int up = std::min(std::max(way, 0) + 1, WaterTables::LONG_WAY);
    const int down = std::max(std::min(way, 0) - 1, -WaterTables::LONG_WAY);
    const int fallen = rise < 0 ? down : 0;
    cells.way[i] = std::int8_t(rise > 0 ? up : fallen);
    cells.last[i] = now;
  }
}

/// `fall` becomes the whole flow that the last iteration had, in the rows where heads may creep.
void complete_flow(const GRIDDATA& grid, int layer, int row, const WaterTables& tables) {
  const std::uint8_t* falls = tables.falls.slice(row).data();
  if (*std::max_element(falls, falls + grid.NCOLS) + 1 < WaterTables::LONG_FALL) return;
  const double *above = grid.HNEW.slice(layer - 1).slice(row).data(),
               *head = grid.HNEW.slice(layer).slice(row).data();
  const float* CONDVERT = grid.CONDVERT.slice(layer - 1).slice(row).data();
  double* fall = tables.fall.slice(row).data();
  for (int i = 0; i < grid.NCOLS; ++i) fall[i] += double(CONDVERT[i]) * (above[i] - head[i]);
}

void begin(const WaterTables& tables) {
  const auto clear = [](const auto&... arrays) {
    (std::fill(arrays.begin(), arrays.end(), 0), ...);
  };
  clear(tables.way, tables.passes, tables.fall, tables.falls, tables.dryings);
}

}  // namespace

void watch_water_tables(const GRIDDATA& grid, bool lead_water, FlowLayer& layer) {
  WaterTables& tables = layer.tables;
  const auto make_room = [&grid](auto&... arrays) {
    (arrays.allocate(grid.NCOLS, grid.NROWS), ...);
  };
  if (lead_water) make_room(tables.height, tables.way, tables.swing, tables.passes);
  if (layer.free_fall && layer.number > 1) make_room(tables.fall, tables.falls);
  if (!layer.WETDRY.empty()) make_room(tables.dryings);
}

void note_water_tables(const GRIDDATA& grid, const FLOWDATA& flow, int KITERNO) {
  for (const FlowLayer& layer : flow.layers) {
    const WaterTables& tables = layer.tables;
    if (KITERNO <= 1) begin(tables);
    for (int r = 1; r <= grid.NROWS && KITERNO > 1; ++r) {
      if (!tables.fall.empty()) complete_flow(grid, layer.number, r, tables);
      // Most steps end with the second iteration, and need no memory.
      if (!tables.height.empty())
        (KITERNO == 2 ? remember : follow)({grid, layer.number, r, tables});
    }
  }
}
