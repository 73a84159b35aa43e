// Conjugate gradients with a multigrid cycle as preconditioner: the number of iterations hardly
// depends on the size of the grid.
#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "solvers/solver_reports.hpp"
#include "solvers/stencil.hpp"

/// What takes the short waves out of the error. Gauss-Seidel solves each stack of cells at once:
/// cell by cell it would take hundreds of iterations where layers are thin. The coarsest grid is
/// always factorized.
enum Smoother : int { incomplete_factorization = 0, symmetric_gauss_seidel = 1 };
/// The directions in which the next coarser grid has half the cells.
enum Coarsening : int {
  all_directions = 0,
  columns_and_rows = 1,
  rows_and_layers = 2,
  columns_and_layers = 3,
  no_coarsening = 4
};

/// One grid of the hierarchy, with the equations A x = b that a cycle solves roughly. It works with
/// flows between cells, coupling times difference of heads, so that strong couplings don't drown
/// the weak ones: then single precision will do, which halves the way through the memory.
struct GridLevel {
  Stencil a;             ///< only couplings, but for the diagonal of the model's own grid
  CellArray<float> own;  ///< the diagonal less the couplings: storage and boundaries
  CellArray<float> inverse_pivot;
  CellArray<int> parent;  ///< the place on the next coarser grid, if there is one
  CellArray<float> b, x;
  CellArray<float> change;  ///< what a sweep finds to add to x

  explicit GridLevel(const CellOrder& order)
      : a(order), own(order), inverse_pivot(order), b(order), x(order), change(order) {}
};

struct Multigrid {
  std::vector<GridLevel> levels;  ///< the model's own grid first
  int smoother = incomplete_factorization;
  int coarsening = all_directions;
  double relaxation = 0;  ///< share of the left-out fill-in that the coarsest grid's pivots keep
  CellArray<double> residual, correction, direction, product;
};

Multigrid create_multigrid(const GridShape& shape, int smoother, int coarsening, double relaxation);
std::size_t bytes_of(const Multigrid& mg);

/// Takes the cell equations from the grid and builds the coarser matrices. Active cells without a
/// conductance to any other become inactive, with the head HNOFLO. Returns 0, or the number of the
/// first cell whose pivot is not above 0.
int assemble(Multigrid& mg, GRIDDATA& grid, float HNOFLO);

/// The norm of the residual, of the current heads or as the last solution left it.
double residual_norm(const Multigrid& mg);

/// Finds the correction of the heads: iterates until the norm of the residual is within the
/// tolerance, `limit` times at most but at least once. Returns the norms at the start and after
/// each iteration.
std::vector<double> solve(Multigrid& mg, double tolerance, int limit);

/// The largest correction, or nothing when one of them is no number.
std::optional<Extreme> largest_correction(const Multigrid& mg);
/// HNEW = HNEW + damping x correction
void correct_heads(const Multigrid& mg, GRIDDATA& grid, double damping);
/// The first cell whose residual or correction is no number, or 0.
int first_not_finite(const Multigrid& mg);
