/*
 * Solves the cell equations of a grid by an approximate factorization in each iteration. SIP7AR
 * reads the settings and sizes the arrays, so it has to run before the other entry points. SIP7AP
 * does one iteration per call: it assembles matrix and residual, sweeps forward in factorize and
 * back in substitute, and adds the changes to the heads. SIPDATA carries the state between calls:
 * cell order, iteration parameters and the largest change of each iteration. SIP7REPORT and
 * has_nearly_solved only read that history.
 */
#include "solvers/sip7.hpp"

#include <cmath>
#include <string>
#include <utility>

#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"

namespace {

/// Parameters from 0 up to 1 - seed, with 1 - parameter in a geometric sequence.
void set_parameters(SIPDATA& sip, float seed) {
  const std::size_t count = sip.ITPARAMS.size();
  // Entry 0 keeps the 0 it has had since SIP7AR sized the list. With a single parameter the loop
  // does not run, so count - 1 never divides as 0. Example: seed 0.01 and 5 parameters give 0,
  // 0.684, 0.9, 0.968 and 0.99.
  for (std::size_t i = 1; i < count; ++i)
    sip.ITPARAMS[i] = 1.0F - std::pow(seed, float(i) / float(count - 1));
}

void list_parameters(const SIPDATA& sip) {
  list_line();
  list_groups(0, sip.ITPARAMS.size(), 5,
              {{" ", [&](std::size_t i) {
                  return std::string(exponent_unscaled(sip.ITPARAMS[i], 13, 6));
                }}});
}

}  // namespace

void SIP7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SIPDATA& sip = create<SIPDATA>(GRIDNUM);
  const int unit = grid.unit_of(SIP);
  list_line(" ");
  list_line(" SIP -- STRONGLY-IMPLICIT PROCEDURE SOLUTION PACKAGE");
  list_line(blanks(20), "VERSION 7, 5/2/2005 INPUT READ FROM UNIT ", integer(unit, 4));

  InputLine line = USKIPCMT(unit);
  sip.MXITER = next_integer(line);
  const int NITPARAM = next_integer(line);
  list_line(" MAXIMUM OF", integer(sip.MXITER, 4), " ITERATIONS ALLOWED FOR CLOSURE");
  list_line(" ", integer(NITPARAM, 2), " ITERATION PARAMETERS");
  // Both counts are listed before they are checked. NITPARAM matters twice: a negative one would
  // turn into a huge size below, and 0 would leave SIP7AP nothing to take its remainder by.
  require_iterations(line, "MXITER", sip.MXITER);
  require_iterations(line, "NITPARAM", NITPARAM);
  sip.ITPARAMS.resize(std::size_t(NITPARAM));

  FreeList list(unit, "THE SETTINGS OF SIP");
  const float ACCELPAR = list.real();
  // A factor of 0 would wipe out the residual in factorize and with it every change, so 0 is read
  // as 1.
  sip.ACCELPAR = ACCELPAR == 0.0F ? 1.0F : ACCELPAR;
  sip.HCLOSE = list.real();
  sip.ISEEDCALC = list.integer();
  // Read even when the seed is to be calculated, because IHCPRINT comes after it in the input.
  const float WSEED = list.real();
  const int IHCPRINT = list.integer();
  // SIP7REPORT takes a remainder by this interval, so it must not be 0.
  sip.IHCPRINT = IHCPRINT < 1 ? 999 : IHCPRINT;

  list_line(" ");
  list_line(blanks(10), "SOLUTION BY THE STRONGLY IMPLICIT PROCEDURE");
  list_line(blanks(10), dashes(43));
  list_line(" MAXIMUM ITERATIONS ALLOWED FOR CLOSURE =", integer(sip.MXITER, 9));
  list_line(blanks(17), "ACCELERATION PARAMETER =", general_unscaled(sip.ACCELPAR, 15, 5));
  list_line(blanks(6), "HEAD CHANGE CRITERION FOR CLOSURE =", exponent_unscaled(sip.HCLOSE, 15, 5));
  list_line(blanks(6), "SIP HEAD CHANGE PRINTOUT INTERVAL =", integer(sip.IHCPRINT, 9));
  list_line(" ");
  if (sip.ISEEDCALC != 0) {
    list_line(blanks(5), "CALCULATE ITERATION PARAMETERS FROM MODEL CALCULATED WSEED");
  } else {
    // Checked only where the seed is used: a fractional power of a negative number is no number.
    if (WSEED < 0.0F) bad_input(unit, "WSEED MUST NOT BE NEGATIVE");
    set_parameters(sip, WSEED);
    list_line(" ", integer(NITPARAM, 5),
              " ITERATION PARAMETERS CALCULATED FROM SPECIFIED WSEED =", fixed(WSEED, 11, 8), " :");
    list_parameters(sip);
  }

  const CellOrder order({grid.NCOLS, grid.NROWS, grid.NLAYS});
  // SIPHCHG is indexed like the grid's own arrays; the arrays below follow the CellOrder.
  // add_changes translates between the two.
  sip.SIPHCHG.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  sip.matrix = Stencil(order);
  sip.residual = CellArray<double>(order);
  sip.change = CellArray<float>(order);
  for (CellArray<double>& factor : sip.upper) factor = CellArray<double>(order);
}

namespace {

/// The seed that suits one cell: pi^2 / (2 n^2) over 1 plus the conductances across each direction
/// relative to those along it, for the direction where this is smallest.
double cell_seed(const GRIDDATA& grid, int j, int i, int k) {
  struct Direction {
    double count, previous, next;
    double larger() const { return std::max(previous, next); }
    /// A cell at the grid's edge, or beside inactive ones, counts with the conductance it has.
    double smaller() const {
      // The result is 0 only if both sides are 0, which is how the loop below recognizes a
      // direction without any conductance.
      return std::min(previous, next) > 0.0 ? std::min(previous, next) : larger();
    }
  };
  // The conductance towards the next cell is stored with the cell itself, so the one before is
  // found at index - 1. `inside` keeps that index from leaving the array at the grid's edge.
  const auto link = [](const Array3<float>& links, bool inside, int column, int row, int layer) {
    return inside ? double(links(column, row, layer)) : 0.0;
  };
  const std::array<Direction, 3> directions{{
      {double(grid.NCOLS), link(grid.CONDROW, j > 1, j - 1, i, k),
       link(grid.CONDROW, j < grid.NCOLS, j, i, k)},
      {double(grid.NROWS), link(grid.CONDCOL, i > 1, j, i - 1, k),
       link(grid.CONDCOL, i < grid.NROWS, j, i, k)},
      {double(grid.NLAYS), link(grid.CONDVERT, k > 1, j, i, k - 1),
       link(grid.CONDVERT, k < grid.NLAYS, j, i, k)},
  }};
  constexpr double PI_SQUARED = 9.869604;
  double all = 0.0, seed = 1.0;
  for (const Direction& d : directions) all += d.larger();
  // Example: 10 columns with conductances 2 and 2, 10 rows with 1 and 1, one layer. `all` is 3;
  // columns give 0.0493 / (1 + 1/2) = 0.0329, rows 0.0493 / (1 + 2/1) = 0.0164, and the layer is
  // skipped, as it would divide by 0. The seed is 0.0164.
  for (const Direction& d : directions)
    if (d.smaller() != 0.0)
      seed = std::min(
          seed, PI_SQUARED / (2.0 * d.count * d.count) / (1.0 + (all - d.larger()) / d.smaller()));
  return seed;
}

/// Computes the iteration parameters from the conductances of the first iteration.
void SSIP7PARAMS(SIPDATA& sip, const GRIDDATA& grid) {
  double sum = 0.0, smallest = 1.0;
  int cells = 0;
  for (int k = 1; k <= grid.NLAYS; ++k)
    for (int i = 1; i <= grid.NROWS; ++i)
      for (int j = 1; j <= grid.NCOLS; ++j) {
        // Only cells with a variable head count towards the average.
        if (grid.IBOUND(j, i, k) <= 0) continue;
        const double seed = cell_seed(grid, j, i, k);
        smallest = std::min(smallest, seed);
        sum += seed;
        ++cells;
      }
  // Without such a cell the seed is 1, which makes all parameters 0. The smallest seed is listed
  // but not used.
  const float average = cells == 0 ? 1.0F : float(sum / cells);
  list_line(" ");
  list_line(" AVERAGE SEED =", fixed(average, 11, 8));
  list_line(" MINIMUM SEED =", fixed(smallest, 11, 8));
  set_parameters(sip, average);
  list_line(" ");
  list_line(" ", integer(int(sip.ITPARAMS.size()), 5),
            " ITERATION PARAMETERS CALCULATED FROM AVERAGE SEED:");
  list_parameters(sip);
}

/// Factorizes the matrix approximately and solves the first half for the head changes.
///
/// A neighbour q before a cell has three factors: U towards the cell, and E and F towards cells
/// that the matrix does not couple to it. With g the coupling of q and the cell,
///   lower = g / (1 - w (E + F)),   pivot = diagonal + sum of lower (w (E + F) - U),
/// and the same w (E + F) goes to the cell's own factors instead.
WIDE_VECTORS void factorize(SIPDATA& sip, double w) {
  const CellOrder& order = sip.matrix.order;
  const double* const diagonal = sip.matrix.diagonal.data();
  const double* const residual = sip.residual.data();
  float* const change = sip.change.data();
  const double acceleration = double(sip.ACCELPAR);
  std::array<const float*, 3> next;
  std::array<double*, 3> upper;
  for (std::size_t d = 0; d < 3; ++d) {
    next[d] = sip.matrix.next[d].data();
    upper[d] = sip.upper[d].data();
  }
  // Runs go in ascending order, because each cell needs the finished factors and change of its
  // three neighbours before it.
  for (int n = 0; n < order.runs(); ++n) {
    const CellRun run = order.run(n);
#pragma GCC ivdep  // no cell of a run needs another
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const std::ptrdiff_t cell = run.first + i;
      double pivot = diagonal[cell], sum = acceleration * residual[cell];
      // The factors start as the couplings to the cells after this one, and become U, E or F for
      // those cells once divided by the pivot.
      double factor[3] = {next[0][cell], next[1][cell], next[2][cell]};
      for (std::size_t d = 0; d < 3; ++d) {
        const std::ptrdiff_t q = run.before[d] + i;
        // e and f are the two directions other than d: 1 and 2 for 0, 2 and 0 for 1, 0 and 1 for
        // 2.
        const std::size_t e = (d + 1) % 3, f = (d + 2) % 3;
        const double E = w * upper[e][q], F = w * upper[f][q];
        const double g = double(next[d][q]);
        // Example: g = 2, w = 0.5, both side factors 0.2 and U = 0.4. Then E = F = 0.1 and lower =
        // 2 / 0.8 = 2.5; the pivot changes by 2.5 (0.2 - 0.4) = -0.5, and the factors e and f grow
        // by 0.25 each. With w = 0 lower is g and nothing is moved to the factors.
        const double lower = g == 0.0 ? 0.0 : g / (1.0 - (E + F));
        pivot += lower * (E + F - upper[d][q]);
        factor[e] += lower * E;
        factor[f] += lower * F;
        sum += lower * double(change[q]);
      }
      // The test is on the diagonal, not the pivot: a place with diagonal 0 gets no change, while
      // a pivot that drops to 0 elsewhere yields values that are not finite, which SIP7AP detects.
      const double inverse = diagonal[cell] == 0.0 ? 0.0 : 1.0 / pivot;
      for (std::size_t d = 0; d < 3; ++d) upper[d][cell] = factor[d] * inverse;
      change[cell] = float(sum * inverse);
    }
  }
}

/// Solves the second half: each change takes its share of those after it.
WIDE_VECTORS void substitute(SIPDATA& sip) {
  const CellOrder& order = sip.matrix.order;
  float* const change = sip.change.data();
  const double* const column = sip.upper[0].data();
  const double* const row = sip.upper[1].data();
  const double* const layer = sip.upper[2].data();
  // Descending, as the changes after a cell must be final before it takes its share. The vector
  // `change` holds the result of the first half and is overwritten in place.
  for (int n = order.runs() - 1; n >= 0; --n) {
    const CellRun run = order.run(n);
    const auto [next_column, next_row, next_layer] = run.after;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const std::ptrdiff_t cell = run.first + i;
      change[cell] = float(double(change[cell]) + column[cell] * double(change[next_column + i]) +
                           row[cell] * double(change[next_row + i]) +
                           layer[cell] * double(change[next_layer + i]));
    }
  }
}

void add_changes(SIPDATA& sip, GRIDDATA& grid) {
  double* const HNEW = grid.HNEW.data();
  float* const SIPHCHG = sip.SIPHCHG.data();
  const float* const change = sip.change.data();
  for_each_cell(sip.matrix.order, [=](std::ptrdiff_t cell, std::ptrdiff_t place) {
    SIPHCHG[cell] = change[place];
    HNEW[cell] += double(change[place]);
  });
}

void report_failure(const SIPDATA& sip, const GRIDDATA& grid, int KITERNO) {
  const CellOrder& order = sip.matrix.order;
  // Factors do not depend on heads: only a pivot of 0 spoils them.
  const auto& [column, row, layer] = sip.upper;
  // The factors come first, since a bad factor spoils the changes too and would otherwise be
  // reported as a mere number that is not finite.
  if (const int cell = first_not_finite(order, column, row, layer))
    report_zero_pivot("SIP", grid, KITERNO, cell);
  else
    report_not_finite("SIP", grid, KITERNO, first_not_finite(order, sip.residual, sip.change));
}

}  // namespace

SolverResult SIP7AP(int KITERNO, int /*KSTEP*/, int /*KPERIOD*/, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SIPDATA& sip = select<SIPDATA>(GRIDNUM);
  // The history is cleared at the start of a time step, not at its end, so that SIP7REPORT can
  // still read it.
  if (KITERNO == 1) sip.HCHGMAX.clear();
  // The exchange resets the flag, so the parameters are calculated once and then kept for all
  // later time steps.
  if (std::exchange(sip.ISEEDCALC, 0) != 0) SSIP7PARAMS(sip, grid);

  // The sweeps begin at the first row and layer and at the last ones in turn.
  if ((KITERNO % 2 == 0) != (sip.matrix.order.step() < 0))
    sip.matrix.order = sip.matrix.order.mirrored();
  // Has to follow the change of order above, as matrix and residual are laid out by it.
  if (const int cell = assemble_all(grid, sip.matrix, sip.residual)) {
    report_zero_pivot("SIP", grid, KITERNO, cell);
    return SolverResult::failed;
  }
  sip.matrix.lakes.clear();  // their stages stand still
  // The parameters are used in a cycle, counted from iteration 1: with 5 of them, iterations 1 and
  // 6 take entry 0, iteration 5 takes entry 4.
  factorize(sip, double(sip.ITPARAMS[std::size_t(KITERNO - 1) % sip.ITPARAMS.size()]));
  substitute(sip);
  // Tested before add_changes, so that a failed iteration leaves the heads as they were and adds
  // nothing to the history.
  const std::optional<Extreme> change = largest_of(sip.matrix.order, sip.change);
  if (!change) {
    report_failure(sip, grid, KITERNO);
    return SolverResult::failed;
  }
  add_changes(sip, grid);
  sip.HCHGMAX.push_back(*change);
  sip.closed = is_closed(change->value, sip.HCLOSE);
  return sip.closed ? SolverResult::converged : SolverResult::iterate;
}

void SIP7REPORT(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const SIPDATA& sip = select<SIPDATA>(GRIDNUM);
  // Nothing is recorded if the first iteration failed; the code below needs at least one entry.
  if (sip.HCHGMAX.empty()) return;
  const std::size_t count = sip.HCHGMAX.size();
  if (KSTEP == 1) list_line(" ");
  list_line(" ", integer(int(count), 5), " ITERATIONS FOR TIME STEP", integer(KSTEP, 4),
            " IN STRESS PERIOD ", integer(KPERIOD, 4));
  // The table is left out only for a closed step that is neither the last of its period nor a
  // multiple of the interval.
  if (sip.closed && KSTEP != grid.NSTEPS(KPERIOD) && KSTEP % sip.IHCPRINT != 0) return;
  list_line(" ");
  list_line(" MAXIMUM HEAD CHANGE FOR EACH ITERATION:");
  list_line(" ");
  list_line(" ", repeated("   HEAD CHANGE", 5));
  list_line(" ", repeated(" LAYER,ROW,COL", 5));
  list_line(" ", dashes(70));
  const auto value = [&](std::size_t i) {
    return std::string(general_unscaled(sip.HCHGMAX[i].value, is_wide(grid) ? 18 : 14, 4));
  };
  const auto place = [&](std::size_t i) { return " " + place_text(grid, sip.HCHGMAX[i].cell); };
  list_groups(0, count, 5, {{" ", value}, {" ", place}});
  list_line(" ");
  if (!sip.closed)
    report_not_converged("SIP", grid, int(count),
                         {{"LARGEST HEAD CHANGE", sip.HCHGMAX.back(), "HCLOSE", sip.HCLOSE}});
}

// Tells whether the changes have at least halved by the last cycle of parameters. `sweeps` must
// not exceed the length of the history, from whose end it counts back.
bool has_nearly_solved(const SIPDATA& sip, int sweeps) {
  constexpr double NEARLY = 0.5;  // of the largest change
  const int cycle = int(sip.ITPARAMS.size());
  // Changes vary with the parameter in use, so only whole cycles are compared, and at least two,
  // as a single one would be compared with itself.
  if (sweeps < 2 * cycle || sweeps % cycle != 0) return false;
  const auto is_less = [](const Extreme& a, const Extreme& b) {
    return std::abs(a.value) < std::abs(b.value);
  };
  const auto largest_of = [&](auto from) {
    return std::abs(std::max_element(from, sip.HCHGMAX.end(), is_less)->value);
  };
  // The second range includes the first. Example: with 5 parameters and 10 sweeps, largest changes
  // of 1.0 overall and 0.4 in the last five give true, 0.6 gives false.
  return largest_of(sip.HCHGMAX.end() - cycle) <= NEARLY * largest_of(sip.HCHGMAX.end() - sweeps);
}
