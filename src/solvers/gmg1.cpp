/*
 * Solves the flow equations by outer iterations, each a conjugate-gradient solve whose corrections
 * are damped before the heads take them. GMG1ALG reads and lists the settings and builds the
 * multigrid from them. GMG1AP then does one outer iteration per call: it assembles the equations,
 * solves them to a tolerance, judges closure, chooses the damping and corrects the heads. In
 * GMGDATA the damping, the correction, LASTHCHG and by_residual carry one iteration over to the
 * next. A call with KITERNO 1 begins a time step and resets the damping, so the calls must come in
 * order.
 */
#include "solvers/gmg1.hpp"

#include <algorithm>
#include <cmath>

#include "flow/joined_cells.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

int GMGDATA::output_unit() const { return IOUTGMG > 2 ? CONSOLE : listing(); }

namespace {

// The input has three lines, and a fourth for RELAX if ISC asks for a single grid. DUP, DLOW and
// CHGLIMIT follow ISM and ISC on the third line, so IADAMP must be known by then.
void read_input(GMGDATA& gmg, int unit) {
  FreeList closure(USKIPCMT(unit), "THE CLOSURE CRITERIA OF GMG");
  gmg.RCLOSE = closure.real();
  gmg.IITER = closure.integer();
  gmg.HCLOSE = closure.real();
  gmg.MXITER = closure.integer();
  require_iterations(closure.record(), "MXIITER", gmg.MXITER);

  InputLine line = USKIPCMT(unit);
  gmg.DAMP = next_real(line);
  // The negated test catches NaN as well. A DAMP of 0, -0.5 or 1.5 becomes 1, which damps nothing.
  if (!(gmg.DAMP > 0.0F && gmg.DAMP <= 1.0F)) gmg.DAMP = 1.0F;
  gmg.IADAMP = next_integer(line);
  gmg.IOUTGMG = next_integer(line);
  // Many files have a remark here.
  gmg.IHCHGUNIT = std::max(next_integer_if_any(line).value_or(0), 0);
  if (gmg.IADAMP < fixed_damping || gmg.IADAMP > reduced_residual_damping)
    bad_input(line, "ERROR IN GMG INPUT: IADAMP MUST BE ONE OF 0, 1, OR 2 (GMG1ALG)");

  line = USKIPCMT(unit);
  FreeList method(line, "THE METHOD OF GMG");
  gmg.ISM = method.integer();
  gmg.ISC = method.integer();
  if (gmg.ISM != incomplete_factorization && gmg.ISM != symmetric_gauss_seidel)
    bad_input(line, "ALLOCATION ERROR IN SUBROUTINE GMG1ALG: ISM MUST BE 0 OR 1");
  // list_settings uses ISC as an index into its five names, so no value outside this range may get
  // that far.
  if (gmg.ISC < all_directions || gmg.ISC > no_coarsening)
    bad_input(line, "ALLOCATION ERROR IN SUBROUTINE GMG1ALG: ISC MUST BE FROM 0 TO 4");
  if (gmg.IADAMP == reduced_residual_damping) {
    gmg.DUP = method.real();
    gmg.DLOW = method.real();
    gmg.CHGLIMIT = method.real();
  }
  if (gmg.ISC == no_coarsening) gmg.RELAX = FreeList(USKIPCMT(unit), "RELAX OF GMG").real();
}

void list_settings(const GMGDATA& gmg) {
  const int unit = gmg.output_unit();
  const auto rule = [=] { put_line(unit, " ", dashes(49)); };
  const auto real = [](float value) { return exponent(value, 8, 2); };
  const std::string_view cooley = " COOLEY'S ADAPTIVE DAMPING METHOD IMPLEMENTED";

  if (gmg.IADAMP == cooley_damping) put_line(unit, cooley);
  if (gmg.IADAMP == reduced_residual_damping) {
    put_line(unit, " RELATIVE REDUCED RESIDUAL ADAPTIVE DAMPING METHOD WILL BE USED");
    put_line(unit, "     WITH DUP = ", general_unscaled(gmg.DUP, 9, 3),
             " DLOW = ", general_unscaled(gmg.DLOW, 9, 3),
             " AND CHGLIMIT = ", general_unscaled(gmg.CHGLIMIT, 9, 3));
  }
  if (gmg.IHCHGUNIT > 0) list_line(" Head change will be saved on unit", integer(gmg.IHCHGUNIT, 5));
  rule();
  put_line(unit, " GMG -- PCG GEOMETRIC MULTI-GRID SOLUTION PACKAGE:");
  rule();
  put_line(unit, " RCLOSE  = ", real(gmg.RCLOSE), "; INNER CONVERGENCE CRITERION");
  put_line(unit, " IITER   = ", integer(gmg.IITER, 8), "; MAX INNER ITERATIONS            ");
  put_line(unit, " HCLOSE  = ", real(gmg.HCLOSE), "; OUTER CONVERGENCE CRITERION");
  put_line(unit, " MXIITER = ", integer(gmg.MXITER, 8), "; MAX OUTER ITERATIONS            ");
  put_line(unit, " DAMP    = ", real(gmg.DAMP), "; DAMPING PARAMETER          ");
  put_line(unit, " IADAMP  = ", integer(gmg.IADAMP, 8), "; ADAPTIVE DAMPING FLAG           ");
  put_line(unit, " IOUTGMG = ", integer(gmg.IOUTGMG, 8), "; OUTPUT CONTROL FLAG             ");
  put_line(unit, " ISM     = ", integer(gmg.ISM, 8), "; SMOOTHER FLAG                   ");
  put_line(unit, " ISC     = ", integer(gmg.ISC, 8), "; COARSENING FLAG                 ");
  put_line(unit, " RELAX   = ", real(gmg.RELAX), "; RELAXATION PARAMETER       ");
  rule();
  if (gmg.IADAMP == cooley_damping) put_line(unit, cooley);
  put_line(unit, gmg.ISM == symmetric_gauss_seidel ? " SGS SMOOTHING IMPLEMENTED"
                                                   : " ILU SMOOTHING IMPLEMENTED");
  constexpr std::string_view COARSENINGS[] = {
      " FULL COARSENING", " COARSENING ALONG COLUMNS AND ROWS ONLY",
      " COARSENING ALONG ROWS AND LAYERS ONLY", " COARSENING ALONG COLUMNS AND LAYERS ONLY",
      " NO COARSENING"};
  put_line(unit, COARSENINGS[gmg.ISC]);
  rule();
}

void list_memory(const GMGDATA& gmg) {
  const int unit = gmg.output_unit();
  // Whole millions of bytes, rounded down: 2,900,000 bytes are listed as 2, and a small grid as 0.
  put_line(unit, " ", integer(static_cast<long long>(bytes_of(gmg.solver) / 1000000), 4),
           " MEGABYTES OF MEMORY ALLOCATED BY GMG");
  put_line(unit, " ", dashes(49));
  put_line(unit);
}

}  // namespace

void GMG1ALG(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  GMGDATA& gmg = create<GMGDATA>(GRIDNUM);
  read_input(gmg, grid.unit_of(GMG));
  if (gmg.IHCHGUNIT > 0) text_output(gmg.IHCHGUNIT, "HEAD CHANGES");
  list_settings(gmg);  // first, so that the listing shows whose memory is not enough
  gmg.solver =
      create_multigrid({grid.NCOLS, grid.NROWS, grid.NLAYS}, gmg.ISM, gmg.ISC, double(gmg.RELAX));
  list_memory(gmg);
}

namespace {

/// Damps the more, the more the corrections turn back on themselves, but never below DAMP.
double damp_by_cooley(const GMGDATA& gmg, double correction) {
  // Both factors still belong to the last outer iteration, because GMG1AP stores the new ones
  // after this call. If the heads did not change then, there is nothing to compare with and the
  // damping stays.
  const double old_change = gmg.correction * gmg.damping;
  if (old_change == 0.0) return gmg.damping;
  const double s = correction / old_change;
  // While the corrections keep their sign, s is positive and the result is 1. An s of -0.5 gives
  // 2.5 / 3.5 = 0.71, and -2 gives 0.25. The two formulas meet at -1 with 0.5.
  const double damping = s < -1.0 ? 0.5 / std::abs(s) : (3.0 + s) / (3.0 + std::abs(s));
  return std::max(damping, double(gmg.DAMP));
}

/// The damping that the last reduction of the residual suggests.
double damp_by_reduction(const GMGDATA& gmg, double residual) {
  const ResidualDamping& past = gmg.by_residual;
  const double DUP = double(gmg.DUP), DLOW = double(gmg.DLOW), old_damping = gmg.damping;
  if (past.residual == 0.0 || old_damping == 0.0) return old_damping;
  // The share of the residual that went away, per unit of damping. A fall from 10 to 8 with a
  // damping of 0.5 gives 0.2 / 0.5 = 0.4. A negative value means that the residual rose.
  const double reduction = (past.residual - residual) / past.residual / old_damping;
  if (reduction < 0.0) return DLOW;
  // Grows from DLOW + 0.1 without any reduction to DLOW + 0.3 at 0.5.
  if (reduction <= 0.5) return 0.075 / (0.75 - reduction) + DLOW;
  // After two falls in a row the damping goes halfway to the reduction, which DUP caps: with DUP
  // at 0.75, a damping of 0.5 and a reduction of 0.7 give 0.6.
  if (past.older_residual > past.residual && past.residual > residual)
    return std::max(0.5 * (old_damping + std::min(DUP, reduction)), DLOW);
  return past.older_residual < past.residual ? past.reference : old_damping;
}

// A rise or fall counts as smaller if it beats the smallest one so far: 5, 3, 4 make two smaller
// rises and one other. The smallest values last for the whole time step, even when
// judge_oscillation clears the counts. A change of 0 counts nowhere.
void count_change(ResidualDamping& past, double change) {
  if (change > 0.0 && change < past.smallest_rise) {
    past.smallest_rise = change;
    ++past.smaller_rises;
  } else if (change > 0.0) {
    ++past.other_rises;
  } else if (change < 0.0 && change > past.smallest_fall) {
    past.smallest_fall = change;
    ++past.smaller_falls;
  } else if (change < 0.0) {
    ++past.other_falls;
  }
}

/// Heads that rise or fall time and again without coming closer oscillate: the bounds of the
/// damping are narrowed until the changes get smaller in both directions, but not forever.
/// Returns the damping.
double judge_oscillation(GMGDATA& gmg, double damping) {
  constexpr int PROOFS_OF_PROGRESS = 5, PROOFS_OF_OSCILLATION = 10, MOST_NARROWINGS = 11;
  ResidualDamping& past = gmg.by_residual;
  // Clears the counts in either case. The bounds and the number of narrowings go back to their
  // start only if the heads no longer count as oscillating.
  const auto begin_anew = [&](bool oscillating) {
    past.smaller_rises = past.other_rises = past.smaller_falls = past.other_falls = 0;
    past.oscillating = oscillating;
    if (oscillating) return;
    past.upper = double(gmg.DUP);
    past.lower = double(gmg.DLOW);
    past.times_narrowed = 0;
  };
  // Both directions need at least six smaller changes, as heads that only rise prove nothing about
  // the falls.
  if (past.smaller_rises > PROOFS_OF_PROGRESS && past.smaller_falls > PROOFS_OF_PROGRESS) {
    if (past.oscillating) list_line(" Solution is no longer OSCILLATING");
    begin_anew(false);
  }
  if (past.other_rises <= PROOFS_OF_OSCILLATION && past.other_falls <= PROOFS_OF_OSCILLATION)
    return damping;
  // After eleven narrowings the next sign of oscillation restores the full bounds instead, and the
  // damping stays as it came.
  if (past.times_narrowed == MOST_NARROWINGS) {
    begin_anew(false);
    return damping;
  }
  begin_anew(true);
  ++past.times_narrowed;
  // Neither bound falls below a hundredth of its input value. A DUP of 0.75 gives 0.15, 0.03 and
  // then 0.0075. The upper bound matters only to shake; damp_by_residual still caps with DUP
  // itself.
  past.upper = std::max(0.2 * past.upper, 0.01 * double(gmg.DUP));
  past.lower = std::max(0.1 * past.lower, 0.01 * double(gmg.DLOW));
  return past.lower;
}

/// Shakes a solution that goes back and forth with the same damping out of its rut.
double shake(ResidualDamping& past, double damping, double residual) {
  const auto turns = [](double a, double b) {
    return (a > 0.0 && b < 0.0) || (a < 0.0 && b > 0.0);
  };
  const auto& [oldest, middle, newest] = past.changes;
  const bool back_and_forth = turns(oldest, middle) || turns(middle, newest);
  // older_residual is still that of two outer iterations ago, so stalled means less than a tenth
  // gained or lost over two of them.
  const bool stalled = std::abs(past.older_residual - residual) < 0.1 * past.older_residual;
  const bool same = std::abs(damping - past.reference) < 0.03 * past.reference;
  if (!back_and_forth || !(past.oscillating || stalled) || !same) return damping;
  // A small generator of pseudorandom numbers from 0 to 6074. It starts from 1 in each time step,
  // so that runs can be repeated. The first draw is 1389, which gives lower + 0.457 upper; the
  // largest stays just below lower + 2 upper.
  past.seed = (106 * past.seed + 1283) % 6075;
  return past.lower + past.seed / 6075.0 * 2.0 * past.upper;
}

/// Damps by how the residual went down, and so that no head changes by more than CHGLIMIT.
double damp_by_residual(GMGDATA& gmg, int KITERNO, double residual_norm, double correction) {
  ResidualDamping& past = gmg.by_residual;
  const double residual = std::sqrt(residual_norm);
  double damping = gmg.damping;
  // A new time step forgets the old one. The made-up older residual lies above the present one,
  // even if that is 0, so that the second iteration sees a fall before its own. Three equal
  // changes contain no turn.
  if (KITERNO == 1) {
    past = {};
    past.older_residual = 2.0 * residual + 1.0;
    past.changes.fill(gmg.LASTHCHG);
    past.upper = double(gmg.DUP);
    past.lower = double(gmg.DLOW);
  } else {
    // LASTHCHG is the damped change of the last outer iteration, since the present one is not
    // known until the damping is.
    past.changes = {past.changes[1], past.changes[2], gmg.LASTHCHG};
    damping = std::min(damp_by_reduction(gmg, residual), double(gmg.DUP));
    count_change(past, gmg.LASTHCHG);
    damping = shake(past, judge_oscillation(gmg, damping), residual);
    // Must wait until here: damp_by_reduction and shake compare with the residual before the last
    // one. For the same reason the reference is renewed below, after they have used the old one.
    past.older_residual = past.residual;
  }
  past.residual = residual;
  past.reference = double(gmg.DAMP);
  const double largest = std::abs(correction), limit = double(gmg.CHGLIMIT);
  // With a limit of 5, a correction of 20 and a damping of 0.5, the head would change by 10, so
  // the damping becomes 0.25. A correction of 8 would change it by 4 and is left alone.
  if (largest > limit && limit < damping * largest) damping = past.reference = limit / largest;
  return damping;
}

double next_damping(GMGDATA& gmg, int KITERNO, double residual_norm, double correction) {
  switch (gmg.IADAMP) {
    case cooley_damping:
      // In the first iteration the stored correction is that of the time step before, and says
      // nothing about this one.
      return KITERNO == 1 ? gmg.damping : damp_by_cooley(gmg, correction);
    case reduced_residual_damping:
      return damp_by_residual(gmg, KITERNO, residual_norm, correction);
    default:
      return gmg.damping;
  }
}

/// Heads that will be damped need not be solved more closely than the damping leaves them. Balances
/// can be within RCLOSE long before the heads are at rest. Then each call still makes them ten
/// times better: single iterations, each the start of a new search, would crawl.
double inner_tolerance(const GMGDATA& gmg, double residual_norm) {
  // The damping is that of the last outer iteration, as the new one depends on the solve to come.
  // With RCLOSE 0.001, a norm of 100 and a damping of 0.5 the tolerance is about 50; undamped it
  // is 0.001.
  const double closed = std::min(double(gmg.RCLOSE), 0.1 * residual_norm), damping = gmg.damping;
  // Small dampings would relax the tolerance the most, but this method judges by how far the
  // residual falls, so it gets a close solve.
  if (gmg.IADAMP == reduced_residual_damping && damping < 0.5) return closed;
  return std::max(closed, damping * closed + (1.0 - damping) * residual_norm);
}

void report_iterations(const GMGDATA& gmg, const std::vector<double>& norms) {
  double before = norms.front();
  for (std::size_t i = 0; i < norms.size(); ++i) {
    // The first line shows the residual before any iteration, with a factor of 1. A previous norm
    // of 0 also gives 1 instead of a division by 0.
    put_line(gmg.output_unit(), " ITER:", integer(int(i), 4), "  RES: ", exponent(norms[i], 10, 4),
             "  CFAC: ", fixed(before == 0.0 ? 1.0 : norms[i] / before, 5, 3));
    before = norms[i];
  }
}

void report_correction(const GMGDATA& gmg, const GRIDDATA& grid, int iterations,
                       double residual_norm, const Extreme& correction) {
  const int unit = gmg.output_unit();
  // Cell 0 stands for no cell and has no place in the grid, so the first cell is shown for it.
  const auto [layer, row, column] = grid.cell_at(std::max(correction.cell, 1));
  put_line(unit, " ", dashes(57));
  put_line(unit, " PCG ITERATIONS                    : ", integer(iterations, 4));
  put_line(unit, " DAMPING                           : ", fixed(gmg.damping, 5, 3));
  put_line(unit, " L2-NORM OF RESIDUAL               : ", exponent(residual_norm, 10, 4));
  put_line(unit,
           " MAX HEAD CHANGE                   : ", exponent(std::abs(correction.value), 10, 4));
  put_line(unit, " MAX HEAD CHANGE AT (COL,ROW,LAY)  : (", integer(column, 6), ",", integer(row, 6),
           ",", integer(layer, 6), ")");
  put_line(unit, " ", dashes(57));
  put_line(unit);
}

// More than a report: it moves the iterations of the time step into the total of the run and
// clears them for the next step, so one step must not be reported twice.
void report_step(GMGDATA& gmg, int KITERNO, int KSTEP, int KPERIOD) {
  const int unit = gmg.output_unit();
  gmg.ITERTOTAL += gmg.ITERSTEP;
  put_line(unit, " ", dashes(31));
  put_line(unit, " TIME STEP            : ", integer(KSTEP, 6));
  put_line(unit, " STRESS PERIOD        : ", integer(KPERIOD, 6));
  put_line(unit, " GMG CALLS            : ", integer(KITERNO, 6));
  put_line(unit, " PCG ITERATIONS       : ", integer(gmg.ITERSTEP, 6));
  put_line(unit, " ", dashes(31));
  put_line(unit, " TOTAL PCG ITERATIONS : ", integer(gmg.ITERTOTAL, 6));
  put_line(unit, " ", dashes(31));
  put_line(unit);
  gmg.ITERSTEP = 0;
}

/// One line of the head-change file.
void save_change(const GMGDATA& gmg, const GRIDDATA& grid, int cell, int KITERNO, int KSTEP,
                 int KPERIOD) {
  const int unit = gmg.IHCHGUNIT;
  if (KITERNO == 1) {
    put_line(unit, "\"Maximum head changes for Stress Period ", integer(KPERIOD, 5), ", Time Step ",
             integer(KSTEP, 5), "\"");
    put_line(unit, "Iteration,Max_chg,Layer,Row,Column,Damp,Hprev,Hcurr");
  }
  const auto [layer, row, column] = cell == 0 ? Cell{} : grid.cell_at(cell);
  const double head = cell == 0 ? 0.0 : grid.HNEW(column, row, layer);
  // The heads are corrected already, so the head before is found by taking the damped change off
  // again.
  put_line(unit, integer(KITERNO, 9), ", ", general_unscaled(gmg.LASTHCHG, 12, 5), ", ",
           integer(layer, 5), ", ", integer(row, 6), ", ", integer(column, 6), ", ",
           general_unscaled(gmg.damping, 12, 5), ", ", general_unscaled(head - gmg.LASTHCHG, 14, 7),
           ", ", general_unscaled(head, 14, 7));
}

}  // namespace

SolverResult GMG1AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  GMGDATA& gmg = select<GMGDATA>(GRIDNUM);
  // A time step that converged has left the damping at 1.
  if (KITERNO == 1) gmg.damping = double(gmg.DAMP);

  const int unsound = assemble(gmg.solver, grid, current<BASDATA>().HNOFLO);
  const double start_norm = residual_norm(gmg.solver);
  const auto fail = [&] {
    report_not_finite("GMG", grid, KITERNO, first_not_finite(gmg.solver));
    return SolverResult::failed;
  };
  // Comes before the test of the pivots, because a pivot that is NaN fails that one too and would
  // be reported as something else.
  if (!std::isfinite(start_norm)) return fail();
  if (unsound != 0) {
    list_line();
    list_line(" GMG ASSEMBLY ERROR: ITERATION ", integer(KITERNO),
              " HAS A PIVOT THAT IS NOT ABOVE 0, FIRST IN ", cell_text(grid, unsound));
    put_line(CONSOLE, " GMG ASSEMBLY ERROR IN SUBROUTINE GMG1AP");
    return SolverResult::failed;
  }

  // A single call takes any change, as the equations are linear; but no later one would find out
  // that they have no solution.
  const bool one_call = gmg.MXITER == 1;
  const auto all_closed = one_call ? find_closed_cells(grid) : std::vector<ClosedCells>{};
  if (const ClosedCells* closed = find_unsolvable(all_closed)) {
    list_line();
    list_line(" GMG HAS NO SOLUTION: WATER HAS NO WAY OUT OF THE CELLS JOINED TO THE ONE IN ",
              cell_text(grid, closed->cells.front()));
    return SolverResult::failed;
  }

  // The norms begin with the one before the solve, and each iteration adds one. Unless the
  // residual is 0, at least one step is tried even within the tolerance, so that closure of the
  // heads is judged by a fresh correction.
  const std::vector<double> norms = solve(gmg.solver, inner_tolerance(gmg, start_norm), gmg.IITER);
  const std::optional<Extreme> correction = largest_correction(gmg.solver);
  if (!std::isfinite(norms.back()) || !correction) return fail();
  const int iterations = int(norms.size()) - 1;
  gmg.ITERSTEP += iterations;

  // The correction is compared undamped, as otherwise a small damping could pass for closure.
  const bool converged =
      is_closed(norms.back(), gmg.RCLOSE) && (one_call || is_closed(correction->value, gmg.HCLOSE));
  // Once converged, the heads take the whole correction. Otherwise next_damping needs the damping,
  // correction and LASTHCHG of the last iteration, so these may be overwritten only after it.
  gmg.damping = converged ? 1.0 : next_damping(gmg, KITERNO, norms.back(), correction->value);
  correct_heads(gmg.solver, grid, gmg.damping);
  gmg.correction = correction->value;
  gmg.LASTHCHG = gmg.damping * correction->value;

  if (gmg.IOUTGMG == 2 || gmg.IOUTGMG == 4) report_iterations(gmg, norms);
  if (gmg.IOUTGMG != 0) report_correction(gmg, grid, iterations, norms.back(), *correction);
  if (gmg.IOUTGMG != 0 && converged) report_step(gmg, KITERNO, KSTEP, KPERIOD);
  if (gmg.IHCHGUNIT > 0) save_change(gmg, grid, correction->cell, KITERNO, KSTEP, KPERIOD);
  // Running out of iterations is reported here but still returns iterate, so what follows from it
  // is up to the caller.
  if (!converged && KITERNO == gmg.MXITER)
    report_not_converged("GMG", grid, KITERNO,
                         {{"LARGEST HEAD CHANGE", *correction, "HCLOSE", gmg.HCLOSE},
                          {"NORM OF THE RESIDUAL", {norms.back(), 0}, "RCLOSE", gmg.RCLOSE}});
  return converged ? SolverResult::converged : SolverResult::iterate;
}
