// The limits of the solvers, for those who change them while the run goes on.
#pragma once

#include <vector>

/// Refers to a solver's own limits.
struct SolverLimits {
  int* MXITER;    ///< outer iterations in a time step at most
  float* HCLOSE;  ///< closure criterion of the head change
  float* RCLOSE;  ///< that of the residual; null where the solver has none
};

/// Those of the solvers that the run has, in the order of their calls.
std::vector<SolverLimits> solver_limits(int GRIDNUM);
