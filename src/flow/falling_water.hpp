// Water that falls freely onto a cell whose head is below its top. The flow follows the head above
// alone, but the solvers take every flow for a conductance times the difference of two heads. A
// constant makes it right where the head is the level that the equations are formed at:
//   flow = C (head above - top) = C (head above - head) + fall,   fall = -C (top - level)
// Budget and saved flows take the same flow.
#pragma once

#include "flow/flowdata.hpp"

/// Forms `fall` for the cells of one row, and adds it to the equations of both layers.
void let_water_fall(GRIDDATA& grid, const FLOWDATA& flow, int layer, int row);
