// Heads that no ground can have: they tell of a slip in the input.
#pragma once

#include <string>

/// Warns once a run of heads far below the bottom of confined cells, at the end of a time step. The
/// ground there would have run dry.
void warn_of_low_heads();

/// Where the water table stands far above all land at the end of the run, in words; else nothing.
std::string water_above_land();
