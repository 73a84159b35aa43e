// The geometric multigrid solver: the outer iteration, its closure and its damping.
#pragma once

#include <array>

#include "solvers/multigrid.hpp"
#include "solvers/solver_result.hpp"

/// Values of IADAMP.
enum DampingMethod : int { fixed_damping = 0, cooley_damping = 1, reduced_residual_damping = 2 };

/// What the damping by the reduction of the residual remembers of a time step.
struct ResidualDamping {
  double residual = 0, older_residual = 0;  ///< square roots of the last two norms
  double reference = 0;                     ///< a new damping near it may be a dead end
  std::array<double, 3> changes{};          ///< last largest head changes, the oldest first
  double smallest_rise = 1e8, smallest_fall = -1e8;
  double upper = 0, lower = 0;  ///< bounds, narrowed while the heads oscillate
  int smaller_rises = 0, other_rises = 0, smaller_falls = 0, other_falls = 0;
  bool oscillating = false;
  int times_narrowed = 0;
  int seed = 1;
};

struct GMGDATA {
  int MXITER = 0;                ///< outer iterations in a time step at most
  int IITER = 0;                 ///< conjugate-gradient iterations in an outer one at most
  int IADAMP = 0;                ///< a DampingMethod
  int ISM = 0;                   ///< a Smoother
  int ISC = 0;                   ///< a Coarsening
  int IOUTGMG = 0;               ///< 0 silent, 1 summaries, 2 each iteration; 3, 4: on the console
  float HCLOSE = 0, RCLOSE = 0;  ///< closure criteria of head change and residual norm
  float DAMP = 0;                ///< damping factor, above 0 and at most 1
  float DUP = 0, DLOW = 0;       ///< bounds of the damping by residuals
  float CHGLIMIT = 0;            ///< largest head change that it allows
  float RELAX = 0;               ///< relaxation of the single grid of ISC 4
  int IHCHGUNIT = 0;             ///< unit of the head-change file, 0 for none
  int ITERSTEP = 0, ITERTOTAL = 0;  ///< conjugate-gradient iterations of the time step, of the run

  Multigrid solver;
  double damping = 0;     ///< of the current outer iteration
  double correction = 0;  ///< the largest one of the last outer iteration, undamped
  double LASTHCHG = 0;    ///< the largest head change of the last outer iteration
  ResidualDamping by_residual;

  int output_unit() const;
};

void GMG1ALG(int GRIDNUM);
/// Solves the cell equations as they stand and adds the damped corrections to the heads.
SolverResult GMG1AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM);
