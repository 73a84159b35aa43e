// What the flow packages do alike before the first time step.
#pragma once

#include "flow/flowdata.hpp"

/// Lists the cell-by-cell unit and the head of dry cells.
void list_flow_settings(const FLOWDATA& flow, float HDRYCELL);
/// Reads how dry cells are wetted, if any layer is wettable.
void read_wetting(int unit, int wettable_layers, FLOWDATA& flow);
/// Whether a cell is active or may be wetted.
bool may_hold_water(const GRIDDATA& grid, const FlowLayer& layer, int column, int row);
/// Takes a cell that no water can reach out of the model.
void eliminate_cell(GRIDDATA& grid, FlowLayer& layer, int column, int row);
/// Cuts a cell off from the layers above and below.
void cut_off(GRIDDATA& grid, const Cell& cell);
