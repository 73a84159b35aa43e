#include "flow/cell_equations.hpp"

#include <vector>

#include "flow/storage.hpp"
#include "flow/way_down.hpp"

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
struct HeldRow {
  std::vector<double> volume, slope;
  explicit HeldRow(int columns) : volume(std::size_t(columns)), slope(volume) {}
  void fill(const GRIDDATA& grid, const FlowLayer& layer, int row, const double* level) {
    fill_held_water(grid, layer, {layer.number, row, 1}, grid.NCOLS, level, volume.data(),
                    slope.data());
  }
};

/// (water at the start of the step - water now) / DELT. The water at the head to be found is taken
/// from the slope at the present one.
template <class Start, class Now>
void add_storage(const CellRow& cells, double per_time, Start start, Now now) {
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const HeldWater held = now(i);
    const double share = cells.IBOUND[i] > 0 ? per_time : 0;
    cells.CELLDIAG[i] -= held.slope * share;
    cells.CELLRHS[i] -= (start(i) - held.volume + held.slope * cells.head[i]) * share;
  }
}

/// Storage that changes at the cells' tops only needs no rows in between.
void add_storage(const FlowLayer& layer, int row, const CellRow& cells, double per_time) {
  const View2<const float> below = layer.storage_below_top;
  const float* full = layer.storage.slice(row).data();
  const float* part = below.empty() ? full : below.slice(row).data();
  const auto held = [=](const double* level) {
    return [=](auto i) {
      return held_water(level[i], double(cells.top[i]), double(full[i]), double(part[i]));
    };
  };
  const auto start = held(cells.HPREV);
  add_storage(
      cells, per_time, [=](auto i) { return start(i).volume; }, held(cells.head));
}

/// Storage of units whose yields change with depth.
void add_storage_of_bodies(const GRIDDATA& grid, const FlowLayer& layer, int row,
                           const CellRow& cells, double per_time) {
  HeldRow start(grid.NCOLS), now(grid.NCOLS);
  start.fill(grid, layer, row, cells.HPREV);
  now.fill(grid, layer, row, cells.head);
  add_storage(
      cells, per_time, [&](auto i) { return start.volume[std::size_t(i)]; },
      [&](auto i) {
        return HeldWater{now.volume[std::size_t(i)], now.slope[std::size_t(i)]};
      });
}

/// A film hardly stores anything, but with the yield of a whole water table it would hold the heads
/// that move with it in a full layer below. So its storage follows its level, and the head but a
/// little.
void spare_films(FlowLayer& layer, int row, const CellRow& cells, const double* without_storage) {
  constexpr double LITTLE = 0.01;
  const double* water = layer.tables.water.slice(row).data();
  const float* film = layer.tables.film.slice(row).data();
  double* spared = layer.tables.spared.slice(row).data();
  for (std::ptrdiff_t i = 0; i < cells.size; ++i) {
    const bool is_film = cells.IBOUND[i] > 0 && water[i] < double(film[i]);
    spared[i] = is_film ? (1 - LITTLE) * (without_storage[i] - cells.CELLDIAG[i]) : 0;
    cells.CELLDIAG[i] += spared[i];
    cells.CELLRHS[i] += spared[i] * cells.head[i];
  }
}

}  // namespace

void add_cell_terms(GRIDDATA& grid, FLOWDATA& flow, int KPERIOD, float DELT) {
  const bool transient = grid.SSFLAG(KPERIOD) == 0;
  const double per_time = transient ? 1 / double(DELT) : 0;  // a steady period may have no length
  std::vector<double> without_storage;
  for (FlowLayer& layer : flow.layers)
    for (int r = 1; r <= grid.NROWS; ++r) {
      const int k = layer.number;
      const CellRow cells = cells_of_row(grid, k, r);
      const bool spares = layer.tables.has_films && !layer.tables.spared.empty();
      if (spares) without_storage.assign(cells.CELLDIAG, cells.CELLDIAG + cells.size);
      if (transient && layer.bodies != nullptr)
        add_storage_of_bodies(grid, layer, r, cells, per_time);
      else if (transient)
        add_storage(layer, r, cells, per_time);
      if (spares) spare_films(layer, r, cells, without_storage.data());
      fade_films(grid, flow, k, r);
      if (!layer.tables.fall.empty()) let_water_down(grid, flow, k, r);
    }
}
