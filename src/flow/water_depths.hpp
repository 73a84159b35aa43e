// Levels by what flows. The solvers find heads with the depths that the water had before. What
// flows is right then, since rain has to leave, but where it depends on the depth of the water more
// than on the heads, those leap: on slopes, in thin water, beside wells, where a head passes the
// top of its cell. There each column of cells gets the depths that pass on what came to it. That
// goes uphill, from the lowest column on, since each has to know what the next one takes. Then the
// columns find their balance with all of their neighbours, in turn.
#pragma once

#include "flow/water_column.hpp"

/// Finds them after a solution, in a model with water tables, and notes which cells lack water.
/// None without a column that needs it.
WaterDepths find_depths(const LayerStack& layers, const ColumnSettings& now, FLOWDATA& flow);
