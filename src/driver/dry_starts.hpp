// Cells that begin below the water's reach.
#pragma once

/// Warns of cells that stay dry for the whole run, as they start without water and nothing can wet
/// them. Such cells in heads that another run has saved are no oversight.
void warn_of_dry_starts();
