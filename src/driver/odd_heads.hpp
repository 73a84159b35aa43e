// Heads that no ground can have: they tell of a slip in the input.
#pragma once

#include <string>

/// Those of the run's time steps.
struct OddHeads {
  int low = 0;        ///< cells far below their bottom, as far as a warning has counted them
  double flood = 0;   ///< how far water has stood above land and starting head
  std::string where;  ///< it has, in words
};

/// Looks at the heads of a time step that has converged. Warns once a run of heads far below the
/// bottom of confined cells: the ground there would have run dry. Notes the water table that has
/// stood farthest above the land.
void look_for_odd_heads(int KPERIOD, OddHeads& odd);
