// Why the heads of some cells can't settle: nothing answers them, and water comes in that never
// gets out, or is taken that never comes.
#pragma once

#include <optional>

#include "utilities/griddata.hpp"

/// Cells that are joined to each other, and to nothing whose flow depends on their heads.
struct ClosedCells {
  int count;
  int first;     ///< number of the first one in the grid
  double taken;  ///< from them, less what is given
};

/// Finds the first such cells that get or lose water by the last equations. Storage is an outlet,
/// so that only steady periods have them.
std::optional<ClosedCells> find_closed_cells(const GRIDDATA& grid);
