// Why the heads of some cells can't settle: nothing answers them, and water comes in that never
// gets out, or is taken that never comes.
#pragma once

#include <string>

/// What to do about cells that are joined to each other, and to nothing whose flow depends on their
/// heads by the last equations; empty if there are none. Storage is an outlet, so that only steady
/// periods have them.
std::string advice_on_closed_cells(int GRIDNUM);

/// Whether the solvers have closed with a head that no ground has. The reason why the time step has
/// not converged then names the cell.
bool has_runaway_head();
