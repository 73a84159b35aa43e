// The cells of the farms in an outer iteration: what they ask for at the latest heads, and what
// they do to the aquifer and the soil once they got it.
#pragma once

#include "farm/zordata.hpp"
#include "unsaturated/gwf2uzf1.hpp"

/// Finds the depths at which roots lack air or wilt, which follow what crops drink.
void limit_roots(const GRIDDATA& grid, ZORDATA& zor);
/// Finds what every cell asks for at the heads that the time step begins with.
void find_first_needs(const GRIDDATA& grid, ZORDATA& zor);
/// Finds what every cell needs and asks for, with all land in use.
void find_needs(const GRIDDATA& grid, ZORDATA& zor);
/// What percolates feeds the aquifer, or the soil above it; the roots and the sun take from the
/// aquifer. `uzf` is null where the soil gets nothing.
void couple_cells(GRIDDATA& grid, UZFDATA* uzf, ZORDATA& zor);
