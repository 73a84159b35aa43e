// What the flow packages add to the cell equations besides the conductances.
#pragma once

#include "flow/flowdata.hpp"

/// Adds the storage of a transient time step, lets films give the less the thinner they are, and
/// corrects what flows down where it isn't conductance times difference of heads (way_down.hpp).
void add_cell_terms(GRIDDATA& grid, FLOWDATA& flow, int KPERIOD, float DELT);
