#include "flow/cell_equations.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "flow/storage.hpp"

namespace {

/// One row of a layer's cells. The loops below run over a whole row without a branch, one row after
/// another, so that its equations stay in the cache from term to term.
struct CellRow {
  std::ptrdiff_t size;
  const int* IBOUND;
  const double* head;
  const double* HPREV;
  const float* top;
  double* CELLDIAG;
  double* CELLRHS;
};

CellRow cells_of_row(GRIDDATA& grid, int layer, int row) {
  return {grid.NCOLS,
          grid.IBOUND.slice(layer).slice(row).data(),
          grid.HNEW.slice(layer).slice(row).data(),
          grid.HPREV.slice(layer).slice(row).data(),
          grid.top(layer).slice(row).data(),
          grid.CELLDIAG.slice(layer).slice(row).data(),
          grid.CELLRHS.slice(layer).slice(row).data()};
}

/// Water that the cells of a row hold up to a level.
struct HeldWater {
  std::vector<double> volume, slope;
  explicit HeldWater(int columns) : volume(std::size_t(columns)), slope(volume) {}
  void fill(const GRIDDATA& grid, const FlowLayer& layer, int row, const double* level) {
    fill_held_water(grid, layer, {layer.number, row, 1}, grid.NCOLS, level, volume.data(),
                    slope.data());
  }
};

/// Where yields change with depth, the slope at a water table may send the next one far past the
/// solution, and the one after it back. The mean slope since the last iteration ends that.
void steepen(const FlowLayer& layer, int row, const CellRow& cells, HeldWater& now) {
  double* last_head = layer.last_head.slice(row).data();
  double* last_held = layer.last_held.slice(row).data();
  for (std::size_t i = 0; i < now.slope.size(); ++i) {
    const double rise = cells.head[i] - last_head[i];
    const double mean = (now.volume[i] - last_held[i]) / rise;
    const bool has_water_table = cells.head[i] <= double(cells.top[i]);
    if (has_water_table && std::abs(rise) > 1E-6) now.slope[i] = std::max(now.slope[i], mean);
    last_head[i] = cells.head[i];
    last_held[i] = now.volume[i];
  }
}

/// (water at the start of the step - water now) / DELT. The water at the head to be found is taken
/// from the slope at the present one.
void add_storage(const CellRow& cells, const HeldWater& start, const HeldWater& now,
                 double per_time) {
  const double *before = start.volume.data(), *held = now.volume.data(), *slope = now.slope.data();
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const double share = cells.IBOUND[i] > 0 ? per_time : 0;
    cells.CELLDIAG[i] -= slope[i] * share;
    cells.CELLRHS[i] -= (before[i] - held[i] + slope[i] * cells.head[i]) * share;
  }
}

void correct_flow_from_above(const CellRow& cells, const float* CONDVERT_above) {
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const double below_top = std::max(double(cells.top[i]) - cells.head[i], 0.0);
    cells.CELLRHS[i] += double(CONDVERT_above[i]) * (cells.IBOUND[i] > 0 ? below_top : 0);
  }
}

void correct_flow_to_below(const CellRow& cells, const CellRow& next, const float* CONDVERT) {
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const double below_top = std::max(double(next.top[i]) - next.head[i], 0.0);
    cells.CELLRHS[i] -= double(CONDVERT[i]) * (cells.IBOUND[i] > 0 ? below_top : 0);
  }
}

}  // namespace

void add_cell_terms(GRIDDATA& grid, const FLOWDATA& flow, int KPERIOD, float DELT) {
  const bool transient = grid.SSFLAG(KPERIOD) == 0;
  const double per_time = transient ? 1 / double(DELT) : 0;  // a steady period may have no length
  HeldWater start(grid.NCOLS), now(grid.NCOLS);
  for (const FlowLayer& layer : flow.layers)
    for (int r = 1; r <= grid.NROWS; ++r) {
      const int k = layer.number;
      const CellRow cells = cells_of_row(grid, k, r);
      if (transient) {
        start.fill(grid, layer, r, cells.HPREV);
        now.fill(grid, layer, r, cells.head);
        if (layer.bodies != nullptr) steepen(layer, r, cells, now);
        add_storage(cells, start, now, per_time);
      }
      if (k > 1 && layer.free_fall)
        correct_flow_from_above(cells, grid.CONDVERT.slice(k - 1).slice(r).data());
      if (k < grid.NLAYS && flow.layer(k + 1).free_fall)
        correct_flow_to_below(cells, cells_of_row(grid, k + 1, r),
                              grid.CONDVERT.slice(k).slice(r).data());
    }
}
