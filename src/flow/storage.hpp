// Water in storage. The cell equations, the budget and every package that asks for a yield follow
// one rule: how much water a cell holds up to a level.
#pragma once

#include "flow/flowdata.hpp"

/// Fills in how much water cells of a row hold up to a level of their own, counted from the cell's
/// top (so that it is negative below), and how much a unit rise of that level adds.
void fill_held_water(const GRIDDATA& grid, const FlowLayer& layer, const Cell& first, int count,
                     const double* level, double* volume, double* slope);

/// Water that a cell releases since the start of the time step, for each unit of time.
double storage_flow(const GRIDDATA& grid, const FlowLayer& layer, const Cell& cell,
                    double per_time);
