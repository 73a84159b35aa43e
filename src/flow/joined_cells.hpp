// Which cells water can pass between, and the parts of the model that it can't leave. Cells are
// numbered from 1 in storage order.
#pragma once

#include <vector>

#include "utilities/griddata.hpp"

/// Calls visit(neighbour, conductance) for the cells that a conductance joins to this one.
template <class Visit>
void for_each_joined(const GRIDDATA& grid, int cell, Visit visit) {
  const int plane = grid.NCOLS * grid.NROWS;
  const Cell at = grid.cell_at(cell);
  const auto look = [&](const Array3<float>& conductance, bool exists, int from, int neighbour) {
    if (exists && conductance.flat()(from) != 0 && grid.IBOUND.flat()(neighbour) != 0)
      visit(neighbour, conductance.flat()(from));
  };
  look(grid.CONDROW, at.column > 1, cell - 1, cell - 1);
  look(grid.CONDROW, at.column < grid.NCOLS, cell, cell + 1);
  look(grid.CONDCOL, at.row > 1, cell - grid.NCOLS, cell - grid.NCOLS);
  look(grid.CONDCOL, at.row < grid.NROWS, cell, cell + grid.NCOLS);
  look(grid.CONDVERT, at.layer > 1, cell - plane, cell - plane);
  look(grid.CONDVERT, at.layer < grid.NLAYS, cell, cell + plane);
}

/// Cells that are joined to each other, and to nothing whose flow depends on their heads. What
/// rounding loses doesn't join them.
struct ClosedCells {
  std::vector<int> cells;
  double taken;      ///< from them, less what is given
  bool is_balanced;  ///< but for rounding: then their heads can be anything
};

/// Finds all of them by the last equations. Storage is an outlet, so that only steady periods have
/// any.
std::vector<ClosedCells> find_closed_cells(const GRIDDATA& grid);
/// The first ones whose equations have no solution, or null.
const ClosedCells* find_unsolvable(const std::vector<ClosedCells>& all);
