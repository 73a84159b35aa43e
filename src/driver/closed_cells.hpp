// Why the heads of some cells can't settle: nothing answers them, and water comes in that never
// gets out, or is taken that never comes.
#pragma once

#include <string>

/// What to do about cells that are joined to each other, and to nothing whose flow depends on their
/// heads by the last equations; empty if there are none. Storage is an outlet, so that only steady
/// periods have them.
std::string advice_on_closed_cells(int GRIDNUM);

/// In a steady step nothing may hold some heads: their mean stays if all rates balance. Others may
/// find an outlet yet: they start below all rivers and drains, or wells have drained the ground
/// below them. These get a store that what comes in would fill up to about the land, or what is
/// taken would empty. The solvers start from there: in small sweeps all heads together would take
/// long to rise. Returns whether there were any.
bool hold_free_heads(bool may_find_outlets, int GRIDNUM);

/// Whether the solvers have closed with a head that no ground has. The reason why the time step has
/// not converged then names the cell.
bool has_runaway_head();
