// What a solver says after each of its calls.
#pragma once

enum class SolverResult {
  iterate,    ///< the closure criteria are not met yet
  converged,  ///< they are
  failed      ///< the equations cannot be solved; the listing says why
};
