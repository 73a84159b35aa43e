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
  const ClosedCells* unsolvable = find_unsolvable(all);
  if (unsolvable == nullptr && (all.empty() || grid.active(PCG))) return {};
  const ClosedCells& closed = unsolvable != nullptr ? *unsolvable : all.front();
  const auto count = int(closed.cells.size());
  const std::string cells =
      (count == 1 ? "THE CELL IN " : joined("THE ", integer(count), " CELLS AROUND ")) +
      cell_text(grid, closed.cells.front());
  if (closed.taken == 0)
    return joined(" - USE THE SOLVER PCG, WHICH CAN RUN WITH CELLS THAT ARE CUT OFF: NO BOUNDARY ",
                  "HOLDS THE HEADS OF ", cells);
  const double lost = grid.active(WEL) ? wanted_from_dry_cells(GRIDNUM) : 0;
  if (closed.taken + lost > 0)
    return joined(" - LET WELLS TAKE LESS: IN A STEADY PERIOD THEY WANT MORE FROM ", cells,
                  " THAN RAIN AND BOUNDARIES GIVE. MULTI-NODE WELLS (MNW1) WITH A LIMIT TAKE WHAT ",
                  "THERE IS");
  return joined(" - GIVE WATER A WAY OUT OF ", cells,
                ": IN A STEADY PERIOD THEIR HEADS RISE WITHOUT END");
}

namespace {

/// Gives closed cells a store that what comes in would fill up to about the land, or what is taken
/// would empty. Returns whether it did.
bool hold(const ClosedCells& closed, GRIDDATA& grid) {
  const int plane = grid.NCOLS * grid.NROWS;
  double *HNEW = grid.HNEW.data(), *CELLRHS = grid.CELLRHS.data();
  double comes = 0, room = 0, water = 0;
  bool is_fed = false;
  for (const int cell : closed.cells) {
    const int i = cell - 1;
    comes -= CELLRHS[i];
    is_fed = is_fed || CELLRHS[i] < 0;
    room += std::max(double(grid.top(1).data()[i % plane]) - HNEW[i], 0.0);
    water += std::max(HNEW[i] - double(grid.bottom(i / plane + 1).data()[i % plane]), 0.0);
  }
  const auto count = double(closed.cells.size());
  if (closed.taken == 0) {  // but for rounding, which would move their heads without end
    for (const int cell : closed.cells) CELLRHS[cell - 1] += comes / count;
    return false;
  }
  const double store = comes > 0 ? comes / room : -comes / water;
  if (!is_fed || !(store > 0) || std::isinf(store)) return false;  // without a source all drains
  const double rise = comes / (store * count);                     // on average
  for (const int cell : closed.cells) {
    const int i = cell - 1;
    grid.CELLDIAG.data()[i] -= store;
    CELLRHS[i] -= store * HNEW[i];
    HNEW[i] += rise;
  }
  return true;
}

}  // namespace

bool hold_free_heads(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  bool is_held = false;
  for (const ClosedCells& closed : find_closed_cells(grid)) is_held |= hold(closed, grid);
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
