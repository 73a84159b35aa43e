// Water that falls freely onto a cell whose head is below its top. The flow follows the head above
// alone, Q = C (head above - top), but the solvers take every flow for a conductance times the
// difference of two heads. Any coefficient M will do, if a constant makes the flow right at the
// heads that it is formed at:
//   flow = M (head above - head) + fall,   fall = Q - M (head above - head)
// M stands in CONDVERT, `fall` among the water tables. Budget and saved flows take the same flow.
#pragma once

#include "flow/flowdata.hpp"
#include "utilities/imbalance.hpp"

/// Forms the flow onto the cells of one row and adds it to their equations. CONDVERT holds C, and
/// then M. DELT is 0 in steady periods.
void let_water_fall(GRIDDATA& grid, const FLOWDATA& flow, int layer, int row, double DELT);

/// Finds a cell whose water has run out below in a steady period. The next iteration takes it for
/// dry.
Imbalance drained_cell(int KPERIOD, int GRIDNUM);
