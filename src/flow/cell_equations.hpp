// What the flow packages add to the cell equations besides the conductances.
#pragma once

#include "flow/flowdata.hpp"

/// Adds the storage of a transient time step, and corrects the flow onto cells with free fall: the
/// solver multiplies the conductance by the difference of the heads, but while the head of the
/// lower cell is below its top, the top counts in its place.
void add_cell_terms(GRIDDATA& grid, FLOWDATA& flow, int KPERIOD, float DELT);
