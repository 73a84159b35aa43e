// The direct solver. The cells are numbered along alternating diagonals: first those of every
// second diagonal, which are coupled to none of each other (the upper equations), then the rest
// (the lower ones). Eliminating the upper equations is cheap and leaves a band matrix of half the
// size.
#pragma once

#include <array>
#include <vector>

#include "solvers/band_matrix.hpp"
#include "solvers/solver_reports.hpp"
#include "solvers/solver_result.hpp"
#include "solvers/stencil.hpp"

/// Values of IFREQ: how often the matrix changes, apart from the length of the time step.
enum MatrixChange : int { changes_never = 1, changes_with_period, changes_with_iteration };
/// Values of ID4PRMODE.
enum DirectPrintout : int { print_all, print_counts, print_nothing, print_failures };

struct DE4DATA {
  int MXUP = 0, MXLOW = 0, MXBW = 0;  ///< largest counts of equations and width of the band
  int MXD4ITER = 0;                   ///< iterations at most; 1 for a single solution
  int MXITER = 0;                     ///< of them in the outer loop
  int NINTITER = 0;                   ///< of them in one call, with the same factors
  int IFREQ = 0;                      ///< a MatrixChange
  int ID4PRMODE = 0;                  ///< a DirectPrintout
  int ID4PRINT = 0;                   ///< time steps between two printed tables
  float ACCELPAR = 0;                 ///< relaxation of the head changes
  float HCLOSE = 0;                   ///< closure criterion of the head change

  Stencil matrix;
  CellArray<double> residual;  ///< then the head changes
  CellArray<int> CELLEQNUM;    ///< number of each cell's equation, from 1; 0 without one
  int NUPEQ = 0, NLOWEQ = 0, NBANDW = 0;

  struct Coupling {
    int equation;  ///< a lower one, counted from 0 among these
    float coefficient;
  };
  struct UpperEquation {
    float diagonal = 0;
    int count = 0;
    std::array<Coupling, 6> couplings{};  ///< in the order of their equations

    void add(const Coupling& coupling) { couplings[std::size_t(count++)] = coupling; }
    Coupling* begin() { return couplings.data(); }
    Coupling* end() { return couplings.data() + count; }
    const Coupling* begin() const { return couplings.data(); }
    const Coupling* end() const { return couplings.data() + count; }
  };
  std::vector<UpperEquation> upper;
  std::vector<double> sums;  ///< of each equation's coefficients: what holds its head
  BandMatrix LOWERBAND;
  std::vector<float> EQRHS;

  float DELTPREV = 0;  ///< time-step length of the factors; 0 when they no longer hold
  int steady = 0;      ///< SSFLAG of the factors

  std::vector<Extreme> HCHGMAX;  ///< of every iteration
};

void DE47AR(int GRIDNUM);
/// Solves the cell equations directly, and again where iteration is asked for.
SolverResult DE47AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM);
