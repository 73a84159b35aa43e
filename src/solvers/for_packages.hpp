// What packages tell the solvers and ask them, whichever the run has.
#pragma once

/// To be called after adding coefficients that follow the heads where no modeller expects it, as
/// the storage of clay does: DE4 keeps its factors as long as its file lets it.
void equations_have_changed();

/// Whether GRIDDATA::LAKES may have thousands of stages: SIP finds none of them, and DE4 solves all
/// equations once more for each.
bool solvers_find_levels();

/// Whether the latest solve has moved a cell's head by no more than the closure criterion. Only SIP
/// knows that of each cell; with other solvers none has settled.
bool head_has_settled(int cell);
