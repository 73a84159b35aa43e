// Why the heads of some cells can't settle: water comes in and never gets out.
#pragma once

#include <optional>

#include "utilities/griddata.hpp"

/// Cells that are joined to each other, and to nothing whose flow depends on their heads.
struct ClosedCells {
  int count;
  int first;  ///< number of the first one in the grid
};

/// Finds the first such cells that get or lose water by the last equations. Storage is an outlet,
/// so that only steady periods have them.
std::optional<ClosedCells> find_closed_cells(const GRIDDATA& grid);
