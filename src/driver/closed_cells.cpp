#include "driver/closed_cells.hpp"

#include <algorithm>
#include <cmath>

#include "boundaries/gwf2wel7.hpp"
#include "flow/joined_cells.hpp"
#include "utilities/file_types.hpp"
#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"

std::string advice_on_closed_cells(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const std::vector<ClosedCells> all = find_closed_cells(grid);
  const ClosedCells* closed = find_unsolvable(all);
  if (closed == nullptr) return {};
  const auto count = int(closed->cells.size());
  const std::string cells =
      (count == 1 ? "THE CELL IN " : joined("THE ", integer(count), " CELLS AROUND ")) +
      cell_text(grid, closed->cells.front());
  const double lost = grid.active(WEL) ? wanted_from_dry_cells(GRIDNUM) : 0;
  if (closed->taken + lost > 0)
    return joined(" - LET WELLS TAKE LESS: IN A STEADY PERIOD THEY WANT MORE FROM ", cells,
                  " THAN RAIN AND BOUNDARIES GIVE. MULTI-NODE WELLS (MNW1) WITH A LIMIT TAKE WHAT ",
                  "THERE IS");
  return joined(" - GIVE WATER A WAY OUT OF ", cells,
                ": IN A STEADY PERIOD THEIR HEADS RISE WITHOUT END");
}

namespace {

/// Lets each cell store water from its present head on.
void add_store(const ClosedCells& closed, double store, GRIDDATA& grid) {
  for (const int cell : closed.cells) {
    grid.CELLDIAG.flat()(cell) -= store;
    grid.CELLRHS.flat()(cell) -= store * grid.HNEW.flat()(cell);
  }
}

/// Only the differences of heads follow from rates that balance: their mean stays, and rounding
/// can't move them without end.
void keep_mean_head(const ClosedCells& closed, GRIDDATA& grid) {
  constexpr double LITTLE = 1E-3;
  const auto count = double(closed.cells.size());
  double sum = 0;
  for (const int cell : closed.cells) {
    grid.CELLRHS.flat()(cell) -= closed.taken / count;
    for_each_joined(grid, cell, [&](int, float conductance) { sum += double(conductance); });
  }
  add_store(closed, LITTLE * sum / count, grid);
}

/// Gives cells a store that what comes in would fill up to about the land, or what is taken would
/// empty. Returns whether it did.
bool fill_or_empty(const ClosedCells& closed, GRIDDATA& grid) {
  const int plane = grid.NCOLS * grid.NROWS;
  double room = 0, water = 0;
  bool is_fed = false;
  for (const int cell : closed.cells) {
    const double head = grid.HNEW.flat()(cell);
    const int layer = (cell - 1) / plane + 1, i = (cell - 1) % plane;
    is_fed = is_fed || grid.CELLRHS.flat()(cell) < 0;
    room += std::max(double(grid.top(1).data()[i]) - head, 0.0);
    water += std::max(head - double(grid.bottom(layer).data()[i]), 0.0);
  }
  if (!is_fed) return false;  // all of it drains
  const double store = closed.taken < 0 ? -closed.taken / room : closed.taken / water;
  if (!(store > 0) || std::isinf(store)) return false;
  add_store(closed, store, grid);
  const double rise = -closed.taken / (store * double(closed.cells.size()));  // on average
  for (const int cell : closed.cells) grid.HNEW.flat()(cell) += rise;
  return true;
}

}  // namespace

bool hold_free_heads(bool may_find_outlets, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  bool is_held = false;
  for (const ClosedCells& closed : find_closed_cells(grid))
    if (closed.is_balanced)
      keep_mean_head(closed, grid);
    else if (may_find_outlets)
      is_held |= fill_or_empty(closed, grid);
  return is_held;
}

bool has_runaway_head() {
  constexpr double HIGHEST = 1E10;  // more than the earth's width, in centimetres as in metres
  const GRIDDATA& grid = current<GRIDDATA>();
  const int* IBOUND = grid.IBOUND.data();
  for (int cell = 1; cell <= grid.NCELLS; ++cell) {
    const double head = grid.HNEW.data()[cell - 1];
    if (IBOUND[cell - 1] <= 0 || std::fabs(head) < HIGHEST) continue;
    current<BASDATA>().not_converged =
        joined(" THE HEAD IN ", cell_text(grid, cell), " HAS RUN AWAY TO", general(head, 12, 3));
    return true;
  }
  return false;
}
