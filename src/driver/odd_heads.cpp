#include "driver/odd_heads.hpp"

#include <algorithm>
#include <cmath>

#include "flow/flowdata.hpp"
#include "utilities/warnings.hpp"

namespace {

int low_heads_told = 0;

/// Whether the cell beneath draws the water down: so a clay keeps its water, though its head falls
/// below its bottom with that of a pumped gravel.
bool drains_downwards(const GRIDDATA& grid, int cell) {
  const int beneath = cell + grid.NCOLS * grid.NROWS;
  return beneath <= grid.NCELLS && grid.IBOUND.flat()(beneath) != 0 &&
         grid.HNEW.flat()(beneath) < grid.HNEW.flat()(cell);
}

}  // namespace

// Where transmissivities are given, or heads start below the bottom, elevations may mean nothing.
void warn_of_low_heads() {
  if (flow_data() == nullptr || low_heads_told > 0) return;
  const GRIDDATA& grid = current<GRIDDATA>();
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
  low.warn_of_more(low_heads_told);
}

// Land floods, and water under pressure stands above it. But none stands twice as high above the
// model's bottom as all land and all starting heads.
std::string water_above_land() {
  if (flow_data() == nullptr) return {};
  const GRIDDATA& grid = current<GRIDDATA>();
  const View1<const float> land = grid.top(1).flat();
  double known = -1E30, lowest = 1E30, highest = -1E30;
  int flooded = 0;  // the cell where water stands highest
  for (int k = 1; k <= grid.NLAYS; ++k) {
    const View1<const int> IBOUND = grid.IBOUND.slice(k).flat();
    const View1<const double> head = grid.HNEW.slice(k).flat();
    const View1<const float> start = grid.STRT.slice(k).flat(), bottom = grid.bottom(k).flat();
    for (int i = 1; i <= land.size(); ++i) {
      if (IBOUND(i) == 0) continue;
      known = std::max({known, double(land(i)), double(start(i))});
      lowest = std::min(lowest, double(bottom(i)));
      if (grid.LAYTHEAD(k) == 0 || head(i) <= highest) continue;
      highest = head(i);
      flooded = (k - 1) * int(land.size()) + i;
    }
  }
  if (flooded == 0 || highest - known <= known - lowest) return {};
  const Cell at = grid.cell_at(flooded);
  const double above = highest - double(grid.top(1)(at.column, at.row));
  return joined(" THE WATER TABLE IN ", cell_text(grid, flooded), " STANDS ",
                integer(std::llround(above)), " ABOVE THE LAND.");
}
