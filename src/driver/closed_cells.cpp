#include "driver/closed_cells.hpp"

#include <vector>

namespace {

/// Calls action(neighbour) for the cells that a conductance joins to this one.
template <class Action>
void for_each_neighbour(const GRIDDATA& grid, int cell, Action action) {
  const int plane = grid.NCOLS * grid.NROWS;
  const Cell at = grid.cell_at(cell);
  const auto join = [&](const Array3<float>& conductance, bool exists, int from, int neighbour) {
    if (exists && conductance.flat()(from) != 0 && grid.IBOUND.flat()(neighbour) != 0)
      action(neighbour);
  };
  join(grid.CONDROW, at.column > 1, cell - 1, cell - 1);
  join(grid.CONDROW, at.column < grid.NCOLS, cell, cell + 1);
  join(grid.CONDCOL, at.row > 1, cell - grid.NCOLS, cell - grid.NCOLS);
  join(grid.CONDCOL, at.row < grid.NROWS, cell, cell + grid.NCOLS);
  join(grid.CONDVERT, at.layer > 1, cell - plane, cell - plane);
  join(grid.CONDVERT, at.layer < grid.NLAYS, cell, cell + plane);
}

}  // namespace

std::optional<ClosedCells> find_closed_cells(const GRIDDATA& grid) {
  std::vector<char> seen(std::size_t(grid.IBOUND.size()) + 1);
  std::vector<int> group;
  for (int first = 1; first <= grid.IBOUND.size(); ++first) {
    if (seen[std::size_t(first)] || grid.IBOUND.flat()(first) <= 0) continue;
    bool has_outlet = false, is_still = true;
    double taken = 0;
    seen[std::size_t(first)] = true;
    group.assign(1, first);
    for (std::size_t i = 0; i < group.size(); ++i) {
      has_outlet |= grid.CELLDIAG.flat()(group[i]) != 0;
      is_still &= grid.CELLRHS.flat()(group[i]) == 0;
      taken += grid.CELLRHS.flat()(group[i]);
      for_each_neighbour(grid, group[i], [&](int neighbour) {
        if (grid.IBOUND.flat()(neighbour) < 0)
          has_outlet = true;
        else if (!seen[std::size_t(neighbour)]) {
          seen[std::size_t(neighbour)] = true;
          group.push_back(neighbour);
        }
      });
    }
    if (!has_outlet && !is_still) return ClosedCells{int(group.size()), first, taken};
  }
  return std::nullopt;
}
