// The preconditioned conjugate-gradient solver.
#pragma once

#include <vector>

#include "solvers/solver_reports.hpp"
#include "solvers/solver_result.hpp"
#include "solvers/stencil.hpp"

/// Values of PRECOND. Any other gives the incomplete factorization without RELAX.
enum Preconditioner : int { modified_cholesky = 1, polynomial = 2 };

/// Vectors of the search. The factorization works in double precision, as on uneven conductivities
/// rounding would cost it many iterations; the polynomial does not mind, and is faster in single.
template <class T>
struct PcgVectors {
  CellArray<T> preconditioned;  ///< the residual, preconditioned
  CellArray<T> product;         ///< the matrix times the direction
};

struct PCGDATA {
  int MXITER = 0;                ///< calls in a time step at most
  int ITER1 = 0;                 ///< inner iterations in a call at most
  int PRECOND = 0;               ///< a Preconditioner
  int IPOLYBND = 0;              ///< 2: the polynomial's bound is 2; else it is computed
  int IPCGPRINT = 0;             ///< time steps between two printed tables
  int IPCGLIMIT = 0;             ///< how much is printed
  float HCLOSE = 0, RCLOSE = 0;  ///< closure criteria of head change and residual
  float RELAX = 0;               ///< share of the left-out fill-in that the factorization keeps
  float DAMPSS = 0, DAMPTR = 0;  ///< damping in steady and in transient periods

  Stencil matrix;
  CellArray<double> residual, direction;
  CellArray<double> change;  ///< of the heads, as far as found
  PcgVectors<double> for_factorization;
  PcgVectors<float> for_polynomial;

  double polynomial_bound = 0;  ///< of the scaled matrix's eigenvalues

  /// One inner iteration.
  struct Iteration {
    Extreme change, residual;
    bool first;  ///< of its call
  };
  std::vector<Iteration> history;  ///< of the time step, up to its report
  bool reported = false;           ///< the next call begins a new history
};

void PCG7AR(int GRIDNUM);
/// Solves the cell equations as they stand and adds the changes to the heads.
SolverResult PCG7AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM);
