#include "flow/cell_equations.hpp"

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

/// Storage that does not change with the head: S / DELT * (HPREV - head).
void add_storage(const CellRow& cells, const float* storage, double per_time) {
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const bool active = cells.IBOUND[i] > 0;
    const double rate = double(storage[i]) * per_time;
    cells.CELLDIAG[i] -= active ? rate : 0;
    cells.CELLRHS[i] -= active ? rate * cells.HPREV[i] : 0;
  }
}

/// Storage that switches at the cell's top.
void add_storage(const CellRow& cells, const float* storage, const float* storage_below_top,
                 double per_time) {
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const bool active = cells.IBOUND[i] > 0;
    const double top = double(cells.top[i]), full = double(storage[i]) * per_time,
                 part = double(storage_below_top[i]) * per_time;
    const double before = cells.HPREV[i] > top ? full : part;
    const double now = cells.head[i] > top ? full : part;
    const double rhs = cells.CELLRHS[i] - before * (cells.HPREV[i] - top) - now * top;
    cells.CELLDIAG[i] -= active ? now : 0;
    cells.CELLRHS[i] = active ? rhs : cells.CELLRHS[i];
  }
}

void correct_flow_from_above(const CellRow& cells, const float* CONDVERT_above) {
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const double below_top = double(cells.top[i]) - cells.head[i];
    const bool falls = cells.IBOUND[i] > 0 && below_top > 0;
    cells.CELLRHS[i] += falls ? double(CONDVERT_above[i]) * below_top : 0;
  }
}

void correct_flow_to_below(const CellRow& cells, const CellRow& next, const float* CONDVERT) {
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const double below_top = double(next.top[i]) - next.head[i];
    const bool falls = cells.IBOUND[i] > 0 && below_top > 0;
    cells.CELLRHS[i] -= falls ? double(CONDVERT[i]) * below_top : 0;
  }
}

}  // namespace

void add_cell_terms(GRIDDATA& grid, const FLOWDATA& flow, int KPERIOD, float DELT) {
  const bool transient = grid.SSFLAG(KPERIOD) == 0;
  const double per_time = transient ? 1 / double(DELT) : 0;  // a steady period may have no length
  for (const FlowLayer& layer : flow.layers)
    for (int r = 1; r <= grid.NROWS; ++r) {
      const int k = layer.number;
      const CellRow cells = cells_of_row(grid, k, r);
      if (transient && !layer.storage_below_top.empty())
        add_storage(cells, layer.storage.slice(r).data(), layer.storage_below_top.slice(r).data(),
                    per_time);
      else if (transient)
        add_storage(cells, layer.storage.slice(r).data(), per_time);
      if (k > 1 && layer.free_fall)
        correct_flow_from_above(cells, grid.CONDVERT.slice(k - 1).slice(r).data());
      if (k < grid.NLAYS && flow.layer(k + 1).free_fall)
        correct_flow_to_below(cells, cells_of_row(grid, k + 1, r),
                              grid.CONDVERT.slice(k).slice(r).data());
    }
}
