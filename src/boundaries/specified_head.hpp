// What the packages share that specify heads over time.
#pragma once

#include <cstdlib>

#include "utilities/griddata.hpp"

/// Makes this a specified-head cell for the rest of the run. False for a no-flow cell, which stays
/// one.
inline bool specify_head(GRIDDATA& grid, int cell_number) {
  int& IBOUND = grid.IBOUND.flat()(cell_number);
  IBOUND = -std::abs(IBOUND);
  return IBOUND != 0;
}

/// Gives the cell its head for the whole time step.
inline void set_head(GRIDDATA& grid, int cell_number, double head) {
  grid.HNEW.flat()(cell_number) = head;
  grid.HPREV.flat()(cell_number) = head;
}
