// Water that falls freely onto a cell whose head is below its top. The flow follows the head above
// alone, but the solvers take every flow for a conductance times the difference of two heads. A
// constant makes it right where the head is the level that the equations are formed at:
//   flow = C (head above - top) = C (head above - head) + fall,   fall = -C (top - level)
// Budget and saved flows take the same flow.
#pragma once

#include "flow/layer_cells.hpp"

/// `fall` becomes what came into the cells from above by the last solution; where a head has passed
/// the top, about what would have held it there.
void measure_inflows(const GRIDDATA& grid, FLOWDATA& flow, const LayerStack& layers);
/// How much more the last solution brought into a cell than it takes with its head at the top,
/// where that rests, or has passed the top.
double surplus_of_inflow(const LayerCells& cells, int i);
/// Whether water may fall onto some cells of a row, or rest at their tops.
bool water_may_fall(const GRIDDATA& grid, const FLOWDATA& flow, int layer, int row);
/// Finds how water comes into the cells of a row where only what joins their water passes half the
/// cell. CONDVERT holds the conductances through this half, `free` those without it.
void choose_inflows(GRIDDATA& grid, FLOWDATA& flow, int layer, int row, const float* free);
/// Forms `fall` for the cells of one row, and adds it to the equations of both layers. `per_time`
/// is 1 / DELT, or 0 where nothing is stored.
void let_water_fall(GRIDDATA& grid, FLOWDATA& flow, int layer, int row, double per_time);
