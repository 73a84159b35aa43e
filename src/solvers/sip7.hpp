// The strongly implicit procedure.
#pragma once

#include <array>
#include <vector>

#include "solvers/solver_reports.hpp"
#include "solvers/solver_result.hpp"
#include "solvers/stencil.hpp"

struct SIPDATA {
  int MXITER = 0;     ///< iterations in a time step at most
  int ISEEDCALC = 0;  ///< not 0 until the parameters are computed from the model
  int IHCPRINT = 0;   ///< time steps between two printed tables
  float HCLOSE = 0;   ///< closure criterion of the head change
  float ACCELPAR = 0;
  std::vector<float> ITPARAMS;   ///< the iteration parameters, used in turn
  Array3<float> SIPHCHG;         ///< head change of the latest solve
  std::vector<Extreme> HCHGMAX;  ///< of every iteration of the time step
  bool closed = false;           ///< in the latest solve

  Stencil matrix;
  CellArray<double> residual;
  std::array<CellArray<double>, 3> upper;  ///< factors towards the next column, row and layer
  CellArray<float> change;
};

/// Whether the last sweeps, all with the same equations, have nearly solved them.
bool has_nearly_solved(const SIPDATA& sip, int sweeps);

void SIP7AR(int GRIDNUM);
/// One iteration: an approximate solution of the cell equations, which is added to the heads.
SolverResult SIP7AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM);
/// Sums up a time step that is over.
void SIP7REPORT(int KSTEP, int KPERIOD, int GRIDNUM);
