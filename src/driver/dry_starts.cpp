/*
 * Looks for cells whose starting head does not lie above their bottom, and makes two warnings and
 * a piece of advice of them. Each public function goes through dry_cells, which walks the layers
 * of the flow data and lets the caller's predicate decide which cells count. Without flow data
 * nothing is found.
 */
#include "driver/dry_starts.hpp"

#include "flow/flowdata.hpp"
#include "utilities/warnings.hpp"

namespace {

/// The cells that start without water, if is_odd(cell, can_be_wetted).
template <class IsOdd>
OddCells dry_cells(const char* fault, IsOdd is_odd) {
  OddCells dry(fault);
  if (flow_data() == nullptr) return dry;
  const GRIDDATA& grid = current<GRIDDATA>();
  const BASDATA& bas = current<BASDATA>();
  // Where 0 stands for dry cells, too, it is rather a head that nobody has thought of.
  const auto is_saved_dry = [&](float head) {
    return head != 0 && (head == bas.HDRYCELL || head == bas.HNOFLO);
  };
  for (const FlowLayer& layer : flow_data()->layers) {
    // Cells of layers with a LAYTHEAD of 0 are never noted, however low they start.
    if (grid.LAYTHEAD(layer.number) == 0) continue;
    const float* start = grid.STRT.slice(layer.number).data();
    const View2<const float> bottom = grid.bottom(layer.number);
    for (std::ptrdiff_t i = 0; i < bottom.size(); ++i) {
      if (start[i] > bottom.data()[i] || is_saved_dry(start[i])) continue;
      // Cells are numbered from 1 through all layers: with 200 cells a layer, i = 4 in layer 3 is
      // cell 2 * 200 + 4 + 1 = 405.
      const int cell = int((layer.number - 1) * bottom.size() + i) + 1;
      if (is_odd(cell, !layer.WETDRY.empty() && layer.WETDRY.data()[i] != 0)) dry.note(cell);
    }
  }
  return dry;
}

}  // namespace

void warn_of_dry_starts() {
  const View1<const int> IBOUND = current<GRIDDATA>().IBOUND.flat();
  dry_cells("CELLS STAY DRY, AS THEIR STARTING HEADS ARE NOT ABOVE THEIR BOTTOMS",
            [&](int cell, bool can_be_wetted) { return IBOUND(cell) > 0 && !can_be_wetted; })
      .warn();
}

void warn_of_dry_ground_below_water() {
  const GRIDDATA& grid = current<GRIDDATA>();
  dry_cells("CELLS START DRY BENEATH WATER, WHICH CAN'T WET THEM FROM ABOVE",
            [&](int cell, bool can_be_wetted) {
              // One layer up is NCOLS * NROWS cells back. In the top layer this gives 0 or less,
              // so above > 0 must be tested before IBOUND is read.
              const int above = cell - grid.NCOLS * grid.NROWS;
              return can_be_wetted && above > 0 && grid.IBOUND.flat()(above) != 0 &&
                     has_run_dry(grid, current<BASDATA>(), cell);
            })
      .warn();
}

std::string advice_on_dry_starts() {
  const GRIDDATA& grid = current<GRIDDATA>();
  const int dry =
      dry_cells("", [&](int cell, bool) {
        return grid.IBOUND.flat()(cell) != 0 || has_run_dry(grid, current<BASDATA>(), cell);
      }).count();
  if (dry == 0) return {};
  return joined("RAISE THE STARTING HEADS: IN ", integer(dry),
                " CELLS THEY ARE NOT ABOVE THE BOTTOM");
}
