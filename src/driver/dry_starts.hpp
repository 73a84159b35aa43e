// Cells that begin below the water's reach. In heads that another run has saved they are no
// oversight.
#pragma once

#include <string>

/// Warns of cells that stay dry for the whole run, as they start without water and nothing can wet
/// them.
void warn_of_dry_starts();

/// After the first time step: warns of cells that could be wetted, but only from beside or below,
/// and have started dry beneath water.
void warn_of_dry_ground_below_water();

/// What to do about cells that start without water, whether they can be wetted or not; empty if
/// there are none.
std::string advice_on_dry_starts();
