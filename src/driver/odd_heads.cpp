#include "driver/odd_heads.hpp"

#include <algorithm>
#include <cmath>

#include "flow/flowdata.hpp"
#include "utilities/warnings.hpp"

namespace {

/// Whether the cell beneath draws the water down: so a clay keeps its water, though its head falls
/// below its bottom with that of a pumped gravel.
bool drains_downwards(const GRIDDATA& grid, int cell) {
  const int beneath = cell + grid.NCOLS * grid.NROWS;
  return beneath <= grid.NCELLS && grid.IBOUND.flat()(beneath) != 0 &&
         grid.HNEW.flat()(beneath) < grid.HNEW.flat()(cell);
}

// Where transmissivities are given, or heads start below the bottom, elevations may mean nothing.
void warn_of_low_heads(const GRIDDATA& grid, int& told) {
  if (told > 0) return;
  OddCells low("CONFINED CELLS WITH HEADS FAR BELOW THEIR BOTTOM, WHERE NO WATER CAN BE");
  for (const FlowLayer& layer : flow_data()->layers) {
    if (grid.LAYTHEAD(layer.number) != 0 || layer.conductivity.empty()) continue;
    const int* const IBOUND = grid.IBOUND.slice(layer.number).data();
    const double* const head = grid.HNEW.slice(layer.number).data();
    const float* const start = grid.STRT.slice(layer.number).data();
    const float* const top = grid.top(layer.number).data();
    const float* const bottom = grid.bottom(layer.number).data();
    const int columns = grid.NCOLS * grid.NROWS;
    for (int i = 0; i < columns; ++i) {
      const double below = double(bottom[i]) - head[i];
      if (below <= 0 || IBOUND[i] <= 0) continue;
      const int cell = (layer.number - 1) * columns + i + 1;
      if (below > double(top[i]) - double(bottom[i]) && start[i] > bottom[i] &&
          !drains_downwards(grid, cell))
        low.note(cell);
    }
  }
  low.warn_of_more(told);
}

double lowest_bottom(const GRIDDATA& grid) {
  double lowest = 1E30;
  for (int k = 1; k <= grid.NLAYS; ++k) {
    const int* const IBOUND = grid.IBOUND.slice(k).data();
    const View2<const float> bottom = grid.bottom(k);
    for (std::ptrdiff_t i = 0; i < bottom.size(); ++i)
      if (IBOUND[i] != 0) lowest = std::min(lowest, double(bottom.data()[i]));
  }
  return lowest;
}

// Land floods, and water under pressure stands above it. But none stands twice as high above the
// model's bottom as the land there and its starting head.
void note_flood(const GRIDDATA& grid, int KPERIOD, OddHeads& odd) {
  const double lowest = lowest_bottom(grid);
  const float* const land = grid.top(1).data();
  const int columns = grid.NCOLS * grid.NROWS;
  for (int k = 1; k <= grid.NLAYS; ++k) {
    if (grid.LAYTHEAD(k) == 0) continue;
    const int* const IBOUND = grid.IBOUND.slice(k).data();
    const double* const head = grid.HNEW.slice(k).data();
    const float* const start = grid.STRT.slice(k).data();
    for (int i = 0; i < columns; ++i) {
      const auto known = double(std::max(land[i], start[i]));
      const double above = head[i] - known;
      if (above <= odd.flood || above <= known - lowest || IBOUND[i] == 0) continue;
      odd.flood = above;
      odd.where = joined(" THE WATER TABLE IN ", cell_text(grid, (k - 1) * columns + i + 1),
                         " STANDS ", integer(std::llround(head[i] - double(land[i]))),
                         " ABOVE THE LAND IN STRESS PERIOD ", integer(KPERIOD), ".");
    }
  }
}

}  // namespace

void look_for_odd_heads(int KPERIOD, OddHeads& odd) {
  if (flow_data() == nullptr) return;
  const GRIDDATA& grid = current<GRIDDATA>();
  warn_of_low_heads(grid, odd.low);
  note_flood(grid, KPERIOD, odd);
}
