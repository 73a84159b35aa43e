// Anisotropy whose main directions turn from cell to cell. The flow through a face then depends on
// the heads around it, not only on those of its two cells. At each corner of four cells a small
// linear system tells the flows through the four half faces that meet there. What they exceed
// conductance times head difference by, the cross flow, counts on the right-hand side of the
// equations of both cells, so that the solvers keep to a cell and its neighbours.
#pragma once

#include "units/gwf2huf7.hpp"

/// Turns the transmissivities of a layer, and forms its horizontal conductances from them.
void form_turned_conductances(GRIDDATA& grid, HUFDATA& huf, const FlowLayer& layer,
                              View2<float> thickness);
/// Forms the cross flows at the current heads, and adds them to the cell equations.
void add_cross_flows(GRIDDATA& grid, const LVDADATA& lvda, FLOWDATA& flow);
