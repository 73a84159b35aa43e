// What the multi-node wells ask of whichever flow package runs.
#pragma once

#include "utilities/griddata.hpp"

/// A cell's transmissivities at its current head, both 0 in a dry cell.
struct Transmissivity {
  double along_rows = 0;     ///< for flow from column to column
  double along_columns = 0;  ///< for flow from row to row
};
Transmissivity cell_transmissivity(const GRIDDATA& grid, const Cell& cell);
