#include "solvers/pcg7.hpp"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

void read_input(PCGDATA& pcg, int unit) {
  InputLine line = USKIPCMT(unit);
  pcg.MXITER = next_integer(line);
  pcg.ITER1 = next_integer(line);
  pcg.PRECOND = next_integer(line);
  list_line(" MAXIMUM OF ", integer(pcg.MXITER, 6), " CALLS OF SOLUTION ROUTINE");
  list_line(" MAXIMUM OF ", integer(pcg.ITER1, 6),
            " INTERNAL ITERATIONS PER CALL TO SOLUTION ROUTINE");
  list_line(" MATRIX PRECONDITIONING TYPE :", integer(pcg.PRECOND, 5));
  require_iterations(line, "MXITER", pcg.MXITER);
  require_iterations(line, "ITER1", pcg.ITER1);

  FreeList list(unit, "THE CLOSURE CRITERIA OF PCG");
  pcg.HCLOSE = list.real();
  pcg.RCLOSE = list.real();
  pcg.RELAX = list.real();
  pcg.IPOLYBND = list.integer();
  pcg.IPCGPRINT = list.integer();
  pcg.IPCGLIMIT = list.integer();
  if (pcg.IPCGPRINT < 1) pcg.IPCGPRINT = 999;
  // A negative DAMPSS announces a damping of its own for transient periods.
  const auto damping = [](float value) { return value == 0.0F ? 1.0F : value; };
  const float DAMPSS = list.real();
  pcg.DAMPSS = damping(std::abs(DAMPSS));
  pcg.DAMPTR = DAMPSS < 0.0F ? damping(list.real()) : pcg.DAMPSS;
}

void list_settings(const PCGDATA& pcg) {
  list_line(" ");
  list_line();
  list_line();
  list_line(blanks(36), "SOLUTION BY THE CONJUGATE-GRADIENT METHOD");
  list_line(blanks(35), dashes(43));
  list_line(blanks(20), "MAXIMUM NUMBER OF CALLS TO PCG ROUTINE =", integer(pcg.MXITER, 9));
  list_line(blanks(24), "MAXIMUM ITERATIONS PER CALL TO PCG =", integer(pcg.ITER1, 9));
  list_line(blanks(31), "MATRIX PRECONDITIONING TYPE =", integer(pcg.PRECOND, 9));
  if (pcg.PRECOND == polynomial) list_line(blanks(54), "THE MATRIX WILL BE SCALED");
  list_line(blanks(8), "RELAXATION FACTOR (ONLY USED WITH PRECOND. TYPE 1) =",
            exponent_unscaled(pcg.RELAX, 15, 5));
  list_line(" PARAMETER OF POLYNOMIAL PRECOND. = 2 (2) OR IS CALCULATED :",
            integer(pcg.IPOLYBND, 9));
  list_line(blanks(25),
            "HEAD CHANGE CRITERION FOR CLOSURE =", exponent_unscaled(pcg.HCLOSE, 15, 5));
  list_line(blanks(21),
            "RESIDUAL CHANGE CRITERION FOR CLOSURE =", exponent_unscaled(pcg.RCLOSE, 15, 5));
  list_line(blanks(12),
            "PCG HEAD AND RESIDUAL CHANGE PRINTOUT INTERVAL =", integer(pcg.IPCGPRINT, 9));
  list_line(blanks(5),
            "PRINTING FROM SOLVER IS LIMITED(1) OR SUPPRESSED (>1) =", integer(pcg.IPCGLIMIT, 9));
  list_line(blanks(28), "STEADY-STATE DAMPING PARAMETER =", exponent_unscaled(pcg.DAMPSS, 15, 5));
  list_line(blanks(31), "TRANSIENT DAMPING PARAMETER =", exponent_unscaled(pcg.DAMPTR, 15, 5));
}

}  // namespace

void PCG7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  PCGDATA& pcg = create<PCGDATA>(GRIDNUM);
  list_line(" ");
  list_line(" PCG -- CONJUGATE-GRADIENT SOLUTION PACKAGE, VERSION 7, 5/2/2005");
  read_input(pcg, grid.unit_of(PCG));
  list_settings(pcg);

  const CellOrder order({grid.NCOLS, grid.NROWS, grid.NLAYS});
  pcg.matrix = Stencil(order);
  for (CellArray<double>* values : {&pcg.residual, &pcg.direction, &pcg.change})
    *values = CellArray<double>(order);
  if (pcg.PRECOND == polynomial)
    pcg.for_polynomial = {CellArray<float>(order), CellArray<float>(order)};
  else
    pcg.for_factorization = {CellArray<double>(order), CellArray<double>(order)};
}

namespace {

/// A cell without a conductance to any other cannot be solved, and its water is gone.
void eliminate_cells(GRIDDATA& grid, const std::vector<int>& isolated) {
  OddCells eliminated("CELLS WITHOUT A CONDUCTANCE TO ANY OTHER ARE TAKEN OUT OF THE MODEL");
  for (const int number : isolated) {
    const auto [layer, row, column] = grid.cell_at(number);
    if (grid.IBOUND(column, row, layer) < 0) continue;
    list_line();
    list_line(" ISOLATED CELL IS BEING ELIMINATED (LAYER,ROW,COL):", integer(layer, 6),
              integer(row, 6), integer(column, 6));
    list_line(" (PCG7AP)");
    grid.IBOUND(column, row, layer) = 0;
    grid.HNEW(column, row, layer) = double(current<BASDATA>().HDRYCELL);
    grid.CELLDIAG(column, row, layer) = grid.CELLRHS(column, row, layer) = 0.0;
    eliminated.note(number);
  }
  eliminated.warn();
}

/// With all of the fill-in pivots shrink towards 0 where boundaries are far away, as in the sand
/// over a tight clay, and the search stalls.
constexpr double MOST_RELAX = 0.999;

/// Factorizes the matrix, with a diagonal enlarged as little as it takes for sound pivots.
bool factorize(PCGDATA& pcg, const GRIDDATA& grid, int KITERNO) {
  const double relaxation =
      pcg.PRECOND == modified_cholesky ? std::min(double(pcg.RELAX), MOST_RELAX) : 0.0;
  double shift = 0.0;
  while (const int cell = find_pivots(pcg.matrix, relaxation, shift)) {
    shift = 1.5 * shift + 0.001;
    if (shift <= 0.5) continue;
    list_line();
    list_line(
        " MATRIX IS SEVERELY NON-DIAGONALLY DOMINANT.  CHECK INPUT FILES. -- STOP EXECUTION "
        "(PCG7AP)");
    list_line(" ITERATION ", integer(KITERNO), ", FIRST IN ", cell_text(grid, cell));
    return false;
  }
  return true;
}

/// The polynomial works on the matrix scaled to a diagonal of 1. Returns a bound of its
/// eigenvalues.
double scale(PCGDATA& pcg) {
  Stencil& a = pcg.matrix;
  // The largest row sum: 1 + sum of c / sqrt(d d').
  float* const root = pcg.for_polynomial.preconditioned.data();
  for (std::ptrdiff_t p = 0; p < a.diagonal.size(); ++p) {
    a.inverse_pivot[p] = a.diagonal[p] == 0.0 ? 0.0 : 1.0 / a.diagonal[p];
    root[p] = float(std::sqrt(a.inverse_pivot[p]));
  }
  if (pcg.IPOLYBND == 2) return 2.0;
  double bound = 0.0;
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    const auto before = sum_before(a, run, root), after = sum_after(a, run, root);
    for (std::ptrdiff_t i = 0; i < run.count; ++i)
      bound = std::max(bound, 1.0 + double(root[run.first + i]) * double(before(i) + after(i)));
  }
  return bound;
}

/// First half of z = M^-1 r: (P - L) w = r. `subtract(run)` completes the residual of a run.
template <class Subtract>
void begin_preconditioning(const PCGDATA& pcg, PcgVectors<double>& work, Subtract subtract) {
  const double* const residual = pcg.residual.data();
  sweep_forward(pcg.matrix, work.preconditioned.data(), [=](const CellRun& run, double* b) {
    subtract(run);
    for (std::ptrdiff_t i = 0; i < run.count; ++i) b[i] = residual[run.first + i];
  });
}

/// The same for the polynomial: y = D^-1 r.
template <class Subtract>
void begin_preconditioning(const PCGDATA& pcg, PcgVectors<float>& work, Subtract subtract) {
  const double* const residual = pcg.residual.data();
  const double* const inverse = pcg.matrix.inverse_pivot.data();
  float* const y = work.product.data();
  for (int n = 0; n < pcg.matrix.order.runs(); ++n) {
    const CellRun run = pcg.matrix.order.run(n);
    subtract(run);
    for (std::ptrdiff_t p = run.first; p < run.first + run.count; ++p)
      y[p] = float(inverse[p] * residual[p]);
  }
}

/// r = r - alpha q, and on the way the first half of the preconditioner. Returns the largest r.
template <class T>
WIDE_VECTORS Extreme subtract_product(PCGDATA& pcg, PcgVectors<T>& work, double alpha) {
  double* const residual = pcg.residual.data();
  const T* const product = work.product.data();
  LargestOfRuns largest;
  begin_preconditioning(pcg, work, [=, &largest](const CellRun& run) {
    double* const r = residual + run.first;
    const T* const q = product + run.first;
    for (std::ptrdiff_t i = 0; i < run.count; ++i) r[i] -= alpha * double(q[i]);
    largest.offer(run, largest_magnitude(r, run.count));
  });
  return largest.find(pcg.matrix.order, residual);
}

/// result = c y - G v, a step of the polynomial in G = D^-1 A, where y = D^-1 r.
WIDE_VECTORS void horner_step(const PCGDATA& pcg, double factor, const float* v,
                              float* __restrict result) {
  const Stencil& a = pcg.matrix;
  const float c = float(factor);
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    const auto before = sum_before(a, run, v), after = sum_after(a, run, v);
    const double* const r = pcg.residual.data() + run.first;
    const double* const inverse = a.inverse_pivot.data() + run.first;
    const float* const old = v + run.first;
    float* const next = result + run.first;
    for (std::ptrdiff_t i = 0; i < run.count; ++i)
      next[i] = float(inverse[i]) * (c * float(r[i]) + before(i) + after(i)) - old[i];
  }
}

/// Second half of z = M^-1 r; `finished(run, z)` is told each run of it.
template <class Finished>
void end_preconditioning(const PCGDATA& pcg, PcgVectors<double>& work, Finished finished) {
  sweep_backward(pcg.matrix, work.preconditioned.data(), finished);
}

/// The same for the polynomial: z = (c3 - G (c2 - G (c1 - G))) y.
template <class Finished>
void end_preconditioning(const PCGDATA& pcg, PcgVectors<float>& work, Finished finished) {
  const double B = pcg.polynomial_bound;
  float* const z = work.preconditioned.data();
  float* const other = work.product.data();  // holds y
  horner_step(pcg, 2.25 * B, other, z);
  horner_step(pcg, 1.6875 * B * B, z, other);
  horner_step(pcg, 0.46875 * B * B * B, other, z);
  for (int n = 0; n < pcg.matrix.order.runs(); ++n) {
    const CellRun run = pcg.matrix.order.run(n);
    finished(run, z + run.first);
  }
}

/// Completes z = M^-1 r, of which subtract_product has done the first half. Returns z.r.
template <class T>
WIDE_VECTORS double precondition(const PCGDATA& pcg, PcgVectors<T>& work) {
  double sum = 0.0;
  end_preconditioning(pcg, work, [&](const CellRun& run, const T* z) {
    const double* const r = pcg.residual.data() + run.first;
    sum += sum_of(run.count, [=](std::ptrdiff_t i) { return double(z[i]) * r[i]; });
  });
  return sum;
}

struct Direction {
  Extreme largest;
  double curvature;  ///< p.Ap
};

template <class T>
WIDE_VECTORS Direction new_direction(PCGDATA& pcg, PcgVectors<T>& work, double beta, double step) {
  const Stencil& a = pcg.matrix;
  const double* const p = pcg.direction.data();
  LargestOfRuns largest;
  const double curvature = new_direction(
      a, work.preconditioned.data(), beta, step, pcg.direction.data(), pcg.change.data(),
      work.product.data(),
      [&](const CellRun& run) { largest.offer(run, largest_magnitude(p + run.first, run.count)); });
  return {largest.find(a.order, p), curvature};
}

/// Conjugate gradients: the inner iterations of one call.
template <class T>
SolverResult solve(PCGDATA& pcg, PcgVectors<T>& work, GRIDDATA& grid, int KITERNO, double damping) {
  const bool one_call = pcg.MXITER == 1;
  const double applied = one_call ? 1.0 : damping;  // a single call gives its heads undamped
  std::fill_n(pcg.change.data(), pcg.change.size(), 0.0);
  double zr = 0.0, alpha = 0.0;
  Extreme residual = subtract_product(pcg, work, 0.0);
  SolverResult result = SolverResult::iterate;
  for (int inner = 1; inner <= pcg.ITER1; ++inner) {
    const double old_zr = std::exchange(zr, precondition(pcg, work));
    const Direction p = new_direction(pcg, work, inner == 1 ? 0.0 : zr / old_zr, alpha);
    if (!std::isfinite(zr) || !std::isfinite(p.curvature)) {
      report_not_finite("PCG", grid, KITERNO,
                        first_not_finite(pcg.matrix.order, pcg.residual, pcg.direction));
      return SolverResult::failed;
    }
    if (p.curvature == 0.0 && !is_closed(residual.value, pcg.RCLOSE) && one_call) {
      list_line();
      list_line(" CONJUGATE-GRADIENT METHOD FAILED.");
      list_line(" SET MXITER GREATER THAN ONE AND TRY AGAIN.  STOP EXECUTION");
      list_line(" LARGEST RESIDUAL IN ", cell_text(grid, residual.cell));
      return SolverResult::failed;
    }
    alpha = p.curvature != 0.0 ? zr / p.curvature : 1.0;
    residual = subtract_product(pcg, work, alpha);

    const Extreme change{damping * alpha * p.largest.value, p.largest.cell};
    // The listing shows residuals as the right-hand side minus the flows.
    pcg.history.push_back({change, {-damping * residual.value, residual.cell}, inner == 1});
    if (!is_closed(change.value, pcg.HCLOSE) || !is_closed(damping * residual.value, pcg.RCLOSE))
      continue;
    if (one_call || inner == 1) result = SolverResult::converged;
    break;
  }
  // The change still lacks the last step.
  for (std::ptrdiff_t p = 0; p < pcg.change.size(); ++p)
    pcg.change.data()[p] += alpha * pcg.direction.data()[p];
  add_to_heads(grid, pcg.matrix, pcg.change, applied);
  return result;
}

/// One table: the largest head change or residual of the inner iterations from `first` on.
void list_extremes(const PCGDATA& pcg, const GRIDDATA& grid, std::size_t first,
                   std::string_view heading, Extreme PCGDATA::Iteration::*extreme) {
  const bool wide = is_wide(grid);
  const auto value = [&](std::size_t i) {
    const PCGDATA::Iteration& iteration = pcg.history[i];
    return blanks(wide ? 4 : 2) + (iteration.first ? "1" : "0") +
           std::string(general_unscaled((iteration.*extreme).value, 12, 4)) + blanks(wide ? 2 : 0);
  };
  const auto place = [&](std::size_t i) {
    return "  " + place_text(grid, (pcg.history[i].*extreme).cell);
  };
  list_line();
  list_line(" ", repeated(heading, 5));
  list_line(" ", repeated("  LAYER,ROW,COL", 5));
  list_line(" ", dashes(75));
  list_groups(first, pcg.history.size(), 5, {{"", value}, {" ", place}});
}

/// The tables of the time step: of all its inner iterations, or of the last ITER1.
void list_history(const PCGDATA& pcg, const GRIDDATA& grid, bool only_last) {
  const std::size_t count = pcg.history.size(), limit = std::size_t(pcg.ITER1);
  const std::size_t first = only_last && count > limit ? count - limit : 0;
  if (pcg.PRECOND == polynomial) {
    list_line(" ");
    list_line(" B OF THE POLYNOMIAL PRECONDITIONING METHOD:",
              exponent_unscaled(pcg.polynomial_bound, 13, 4));
  }
  const auto title = [&](std::string_view quantity) {
    const std::string_view marks = " (1 INDICATES THE FIRST INNER ITERATION):";
    list_line(" ");
    if (only_last) {
      list_line(" MAXIMUM ", quantity, " FOR LAST ITER1 ITERATIONS");
      list_line(marks);
    } else {
      list_line(" MAXIMUM ", quantity, " FOR EACH ITERATION", marks);
    }
  };
  title("HEAD CHANGE");
  list_extremes(pcg, grid, first, "   HEAD CHANGE ", &PCGDATA::Iteration::change);
  title("RESIDUAL");
  list_extremes(pcg, grid, first, "   RESIDUAL    ", &PCGDATA::Iteration::residual);
  list_line(" ");
  list_line(" ");
}

/// The inner iteration that would have had to meet the criteria: the first of the last call, or the
/// last one where a single call has to do.
const PCGDATA::Iteration& what_kept_open(const PCGDATA& pcg) {
  if (pcg.MXITER == 1) return pcg.history.back();
  return *std::find_if(pcg.history.rbegin(), pcg.history.rend(),
                       [](const PCGDATA::Iteration& iteration) { return iteration.first; });
}

/// Sums up a time step that is over.
void report_step(const PCGDATA& pcg, const GRIDDATA& grid, int KITERNO, int KSTEP, int KPERIOD,
                 bool converged) {
  const int limit = pcg.IPCGLIMIT;  // 1: no tables; 3: nothing but the tables of a failed step
  if (limit < 2) {
    if (KSTEP == 1) {
      list_line(" ");
      list_line(" ");
    }
    list_line(integer(KITERNO, 6), " CALLS TO PCG ROUTINE FOR TIME STEP", integer(KSTEP, 4),
              " IN STRESS PERIOD ", integer(KPERIOD, 4));
    list_line(integer(int(pcg.history.size()), 6), " TOTAL ITERATIONS");
  }
  if (limit < 1 && (!converged || KSTEP == grid.NSTEPS(KPERIOD) || KSTEP % pcg.IPCGPRINT == 0))
    list_history(pcg, grid, limit < 0);
  if (limit == 3 && !converged) list_history(pcg, grid, false);
  if (converged) return;
  const PCGDATA::Iteration& open = what_kept_open(pcg);
  report_not_converged("PCG", grid, KITERNO,
                       {{"LARGEST HEAD CHANGE", open.change, "HCLOSE", pcg.HCLOSE},
                        {"LARGEST RESIDUAL", open.residual, "RCLOSE", pcg.RCLOSE}});
}

}  // namespace

SolverResult PCG7AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  PCGDATA& pcg = select<PCGDATA>(GRIDNUM);
  if (std::exchange(pcg.reported, false)) pcg.history.clear();

  eliminate_cells(grid, assemble(grid, pcg.matrix, pcg.residual));
  if (pcg.PRECOND == polynomial)
    pcg.polynomial_bound = scale(pcg);
  else if (!factorize(pcg, grid, KITERNO))
    return SolverResult::failed;

  const double damping = double(grid.SSFLAG(KPERIOD) != 0 ? pcg.DAMPSS : pcg.DAMPTR);
  const SolverResult result = pcg.PRECOND == polynomial
                                  ? solve(pcg, pcg.for_polynomial, grid, KITERNO, damping)
                                  : solve(pcg, pcg.for_factorization, grid, KITERNO, damping);
  const bool converged = result == SolverResult::converged;
  if (result != SolverResult::failed && (converged || KITERNO == pcg.MXITER)) {
    report_step(pcg, grid, KITERNO, KSTEP, KPERIOD, converged);
    pcg.reported = true;
  }
  return result;
}
