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
  const auto closed = find_closed_cells(grid);
  if (!closed || (closed->taken == 0 && grid.active(PCG))) return {};
  const std::string cells =
      (closed->count == 1 ? "THE CELL IN "
                          : joined("THE ", integer(closed->count), " CELLS AROUND ")) +
      cell_text(grid, closed->first);
  if (closed->taken == 0)
    return joined(" - USE THE SOLVER PCG, WHICH CAN RUN WITH CELLS THAT ARE CUT OFF: NO BOUNDARY ",
                  "HOLDS THE HEADS OF ", cells);
  const double lost = grid.active(WEL) ? wanted_from_dry_cells(GRIDNUM) : 0;
  if (closed->taken + lost > 0)
    return joined(" - LET WELLS TAKE LESS: IN A STEADY PERIOD THEY WANT MORE FROM ", cells,
                  " THAN RAIN AND BOUNDARIES GIVE. MULTI-NODE WELLS (MNW1) WITH A LIMIT TAKE WHAT ",
                  "THERE IS");
  return joined(" - GIVE WATER A WAY OUT OF ", cells,
                ": IN A STEADY PERIOD THEIR HEADS RISE WITHOUT END");
}

bool hold_free_heads(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  if (!grid.LAKES.empty()) return false;  // they answer the heads
  const float* land = grid.top(1).data();
  const int plane = grid.NCOLS * grid.NROWS;
  double comes = 0, room = 0, water = 0;
  int count = 0;
  bool is_fed = false;
  for (int k = 1, cell = 0; k <= grid.NLAYS; ++k)
    for (int i = 0; i < plane; ++i, ++cell) {
      const int status = grid.IBOUND.data()[cell];
      if (status == 0) continue;
      ++count;
      if (status < 0 || grid.CELLDIAG.data()[cell] != 0) return false;
      const double head = grid.HNEW.data()[cell];
      comes -= grid.CELLRHS.data()[cell];
      is_fed = is_fed || grid.CELLRHS.data()[cell] < 0;
      room += std::max(double(land[i]) - head, 0.0);
      water += std::max(head - double(grid.bottom(k).data()[i]), 0.0);
    }
  if (!is_fed) return false;  // all of it drains
  const double store = comes > 0 ? comes / room : -comes / water;
  if (!(store > 0) || std::isinf(store)) return false;
  const double rise = comes / (store * count);  // on average
  for (int i = 0; i < grid.NCELLS; ++i) {
    if (grid.IBOUND.data()[i] == 0) continue;
    grid.CELLDIAG.data()[i] -= store;
    grid.CELLRHS.data()[i] -= store * grid.HNEW.data()[i];
    grid.HNEW.data()[i] += rise;
  }
  return true;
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
