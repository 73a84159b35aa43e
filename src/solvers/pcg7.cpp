#include "solvers/pcg7.hpp"

#include <cmath>
#include <string_view>
#include <utility>

#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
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

  const GridShape shape{grid.NCOLS, grid.NROWS, grid.NLAYS};
  pcg.matrix = Stencil(shape);
  for (CellArray<double>* values : {&pcg.residual, &pcg.direction})
    *values = CellArray<double>(shape);
  for (CellArray<float>* values : {&pcg.preconditioned, &pcg.product})
    *values = CellArray<float>(shape);
}

namespace {

/// A cell without a conductance to any other cannot be solved.
void eliminate_cells(GRIDDATA& grid, const std::vector<int>& isolated) {
  for (const int number : isolated) {
    const auto [layer, row, column] = grid.cell_at(number);
    list_line();
    list_line(" ISOLATED CELL IS BEING ELIMINATED (LAYER,ROW,COL):", integer(layer, 6),
              integer(row, 6), integer(column, 6));
    list_line(" (PCG7AP)");
    grid.IBOUND(column, row, layer) = 0;
    grid.HNEW(column, row, layer) = double(current<BASDATA>().HDRYCELL);
    grid.CELLDIAG(column, row, layer) = grid.CELLRHS(column, row, layer) = 0.0F;
  }
}

/// Factorizes the matrix, with a diagonal enlarged as little as it takes for sound pivots.
bool factorize(PCGDATA& pcg, const GRIDDATA& grid, int KITERNO) {
  const double relaxation = pcg.PRECOND == modified_cholesky ? double(pcg.RELAX) : 0.0;
  double shift = 0.0;
  while (const int cell = find_pivots(pcg.matrix, relaxation, shift)) {
    shift = 1.5 * shift + 0.001;
    if (shift <= 0.5) continue;
    list_line();
    list_line(
        " MATRIX IS SEVERELY NON-DIAGONALLY DOMINANT.  CHECK INPUT FILES. -- STOP EXECUTION "
        "(PCG7AP)");
    list_line(" ITERATION ", integer(KITERNO), ", FIRST AT (LAYER,ROW,COLUMN) ",
              place_text(grid, cell));
    return false;
  }
  return true;
}

/// The polynomial works on the matrix scaled to a diagonal of 1. Returns a bound of its
/// eigenvalues.
double scale(PCGDATA& pcg) {
  Stencil& a = pcg.matrix;
  const std::ptrdiff_t cells = a.shape.cells();
  for (std::ptrdiff_t n = 0; n < cells; ++n) a.inverse_pivot.data()[n] = float(1.0 / a.diagonal[n]);
  if (pcg.IPOLYBND == 2) return 2.0;
  // The largest row sum: 1 + sum of c / sqrt(d d').
  CellArray<float>& root = pcg.preconditioned;
  for (std::ptrdiff_t n = 0; n < cells; ++n) root.data()[n] = std::sqrt(a.inverse_pivot.data()[n]);
  double bound = 0.0;
  for (std::ptrdiff_t row = 0; row < cells; row += a.shape.columns) {
    const RowCouplings couplings(a, row);
    const float* const r = root.data() + row;
    for (std::ptrdiff_t j = 0; j < a.shape.columns; ++j)
      bound = std::max(bound, 1.0 + double(r[j]) * couplings.neighbours(r, j));
  }
  return bound;
}

/// Finds the largest magnitude of a cell array whose rows are offered one by one. Only the row that
/// holds it is searched for the cell.
class LargestOfRows {
 public:
  void offer(std::ptrdiff_t row, double magnitude) {
    if (magnitude > magnitude_) {
      magnitude_ = magnitude;
      row_ = row;
    }
  }
  Extreme find(const double* values) const {
    if (magnitude_ == 0.0) return {};
    std::ptrdiff_t cell = row_;
    while (std::abs(values[cell]) != magnitude_) ++cell;
    return {values[cell], int(cell + 1)};
  }

 private:
  double magnitude_ = 0.0;
  std::ptrdiff_t row_ = 0;
};

/// r = r - alpha q, and on the way the first half of the preconditioner. Returns the largest r.
Extreme subtract_product(PCGDATA& pcg, double alpha) {
  const std::ptrdiff_t columns = pcg.matrix.shape.columns;
  double* const residual = pcg.residual.data();
  float* const product = pcg.product.data();
  LargestOfRows largest;
  const auto subtract_row = [=, &largest](std::ptrdiff_t row) {
    double* const r = residual + row;
    const float* const q = product + row;
    for (std::ptrdiff_t j = 0; j < columns; ++j) r[j] -= alpha * double(q[j]);
    largest.offer(row, largest_magnitude(r, columns));
  };
  if (pcg.PRECOND == polynomial) {
    for (std::ptrdiff_t row = 0; row < pcg.matrix.shape.cells(); row += columns) {
      subtract_row(row);
      // y = D^-1 r
      const float* const inverse = pcg.matrix.inverse_pivot.data() + row;
      for (std::ptrdiff_t j = 0; j < columns; ++j)
        product[row + j] = inverse[j] * float(residual[row + j]);
    }
  } else {
    // (P - L) w = r
    sweep_forward(pcg.matrix, pcg.preconditioned.data(), [=](std::ptrdiff_t row, float* b) {
      subtract_row(row);
      for (std::ptrdiff_t j = 0; j < columns; ++j) b[j] = float(residual[row + j]);
    });
  }
  return largest.find(residual);
}

}  // namespace

namespace {

/// z = (c3 - G (c2 - G (c1 - G))) y, where G = D^-1 A and y = D^-1 r.
void apply_polynomial(PCGDATA& pcg) {
  const Stencil& a = pcg.matrix;
  // to = c y - G from
  const auto horner_step = [&](double factor, const CellArray<float>& from, CellArray<float>& to) {
    const float c = float(factor);
    for (std::ptrdiff_t row = 0; row < a.shape.cells(); row += a.shape.columns) {
      const RowCouplings couplings(a, row);
      const double* const r = pcg.residual.data() + row;
      const float* const inverse = a.inverse_pivot.data() + row;
      const float* const v = from.data() + row;
      float* const result = to.data() + row;
      for (std::ptrdiff_t j = 0; j < a.shape.columns; ++j)
        result[j] = inverse[j] * (c * float(r[j]) + couplings.neighbours(v, j)) - v[j];
    }
  };
  const double B = pcg.polynomial_bound;
  horner_step(2.25 * B, pcg.product, pcg.preconditioned);
  horner_step(1.6875 * B * B, pcg.preconditioned, pcg.product);
  horner_step(0.46875 * B * B * B, pcg.product, pcg.preconditioned);
}

/// z = M^-1 r, of which subtract_product has done the first half. Returns z.r.
double precondition(PCGDATA& pcg) {
  const std::ptrdiff_t columns = pcg.matrix.shape.columns;
  double sum = 0.0;
  const auto add_row = [&](std::ptrdiff_t row, const float* z) {
    const double* const r = pcg.residual.data() + row;
    sum += sum_of(columns, [=](std::ptrdiff_t j) { return double(z[j]) * r[j]; });
  };
  if (pcg.PRECOND == polynomial) {
    apply_polynomial(pcg);
    for (std::ptrdiff_t row = 0; row < pcg.matrix.shape.cells(); row += columns)
      add_row(row, pcg.preconditioned.data() + row);
  } else {
    sweep_backward(pcg.matrix, pcg.preconditioned.data(), add_row);
  }
  return sum;
}

struct Direction {
  Extreme largest;
  double curvature;  ///< p.Ap
};

/// p = z + beta p and q = A p. The heads take `step` times the old p, before it is gone.
Direction turn(PCGDATA& pcg, double beta, double step, double* HNEW) {
  const GridShape& shape = pcg.matrix.shape;
  const std::ptrdiff_t columns = shape.columns;
  double* const direction = pcg.direction.data();
  LargestOfRows largest;
  double curvature = 0.0;
  std::ptrdiff_t turned = 0;
  for (std::ptrdiff_t row = 0; row < shape.cells(); row += columns) {
    // The product needs the new direction as far as the next layer.
    for (; turned <= row + shape.plane() && turned < shape.cells(); turned += columns) {
      double* const p = direction + turned;
      const float* const z = pcg.preconditioned.data() + turned;
      for (std::ptrdiff_t j = 0; j < columns; ++j) {
        HNEW[turned + j] += step * p[j];
        p[j] = double(z[j]) + beta * p[j];
      }
      largest.offer(turned, largest_magnitude(p, columns));
    }
    const double* const p = direction + row;
    float* const q = pcg.product.data() + row;
    multiply_row(pcg.matrix, row, p, q);
    curvature += sum_of(columns, [=](std::ptrdiff_t j) { return p[j] * double(q[j]); });
  }
  return {largest.find(direction), curvature};
}

/// The first cell of which one of these values is no number.
int first_not_finite(const PCGDATA& pcg) {
  for (std::ptrdiff_t n = 0; n < pcg.matrix.shape.cells(); ++n)
    if (!std::isfinite(pcg.residual[n])) return int(n + 1);
  for (std::ptrdiff_t n = 0; n < pcg.matrix.shape.cells(); ++n)
    if (!std::isfinite(pcg.preconditioned[n] + pcg.product[n])) return int(n + 1);
  return 0;
}

/// Conjugate gradients: the inner iterations of one call.
SolverResult solve(PCGDATA& pcg, GRIDDATA& grid, int KITERNO, double damping) {
  const bool one_call = pcg.MXITER == 1;
  const double applied = one_call ? 1.0 : damping;  // a single call gives its heads undamped
  double* const HNEW = grid.HNEW.data();
  double zr = 0.0, alpha = 0.0;
  Extreme residual = subtract_product(pcg, 0.0);
  SolverResult result = SolverResult::iterate;
  for (int inner = 1; inner <= pcg.ITER1; ++inner) {
    const double old_zr = std::exchange(zr, precondition(pcg));
    const Direction p = turn(pcg, inner == 1 ? 0.0 : zr / old_zr, applied * alpha, HNEW);
    if (!std::isfinite(zr) || !std::isfinite(p.curvature)) {
      report_not_finite("PCG", grid, KITERNO, first_not_finite(pcg));
      return SolverResult::failed;
    }
    if (p.curvature == 0.0 && residual.cell != 0 && one_call) {
      list_line();
      list_line(" CONJUGATE-GRADIENT METHOD FAILED.");
      list_line(" SET MXITER GREATER THAN ONE AND TRY AGAIN.  STOP EXECUTION");
      return SolverResult::failed;
    }
    alpha = p.curvature != 0.0 ? zr / p.curvature : 1.0;
    residual = subtract_product(pcg, alpha);

    const Extreme change{damping * alpha * p.largest.value, p.largest.cell};
    // The listing shows residuals as the right-hand side minus the flows.
    pcg.history.push_back({change, {-damping * residual.value, residual.cell}, inner == 1});
    const bool closed = std::abs(change.value) <= double(pcg.HCLOSE) &&
                        std::abs(damping * residual.value) <= double(pcg.RCLOSE);
    if (!closed) continue;
    if (one_call || inner == 1) result = SolverResult::converged;
    break;
  }
  // The heads still lack the last step.
  for (std::ptrdiff_t n = 0; n < pcg.matrix.shape.cells(); ++n)
    HNEW[n] += applied * alpha * pcg.direction.data()[n];
  return result;
}

/// One table: the largest head change or residual of the inner iterations from `first` on.
void list_extremes(const PCGDATA& pcg, const GRIDDATA& grid, std::size_t first,
                   std::string_view heading, Extreme PCGDATA::Iteration::*extreme) {
  const bool wide = grid.NCOLS > 999 || grid.NROWS > 999;  // places need four columns more
  const auto value = [&](std::size_t i) {
    const PCGDATA::Iteration& iteration = pcg.history[i];
    return blanks(wide ? 4 : 2) + (iteration.first ? "1" : "0") +
           std::string(general_unscaled((iteration.*extreme).value, 12, 4)) + blanks(wide ? 2 : 0);
  };
  const auto place = [&](std::size_t i) {
    return "  " + place_text(grid, (pcg.history[i].*extreme).cell, wide ? 5 : 3);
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
}

}  // namespace

SolverResult PCG7AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  PCGDATA& pcg = select<PCGDATA>(GRIDNUM);
  if (KITERNO == 1) pcg.history.clear();

  eliminate_cells(grid, assemble(grid, pcg.matrix, pcg.residual));
  if (pcg.PRECOND == polynomial)
    pcg.polynomial_bound = scale(pcg);
  else if (!factorize(pcg, grid, KITERNO))
    return SolverResult::failed;

  const float damping = grid.SSFLAG(KPERIOD) != 0 ? pcg.DAMPSS : pcg.DAMPTR;
  const SolverResult result = solve(pcg, grid, KITERNO, double(damping));
  const bool converged = result == SolverResult::converged;
  if (result != SolverResult::failed && (converged || KITERNO == pcg.MXITER)) {
    report_step(pcg, grid, KITERNO, KSTEP, KPERIOD, converged);
    pcg.history.clear();
  }
  return result;
}
