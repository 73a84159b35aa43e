/*
 * Solves the flow equations of a grid for head changes by direct elimination. DE47AR reads the
 * limits and settings and chooses between a single solution, iteration within a call and iteration
 * over calls. DE47AP then assembles the matrix and the residual, numbers and factorizes the
 * equations again if the old factors no longer fit, turns the residual into head changes and adds
 * them to the heads. The grid's DE4DATA carries the numbering, the factors and the history of
 * changes from call to call, so DE47AR must come first.
 */
#include "solvers/de47.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <string>
#include <utility>

#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"

namespace {

/// The directions from the shortest to the longest; of equal ones layers first, then rows.
std::array<std::size_t, 3> by_length(const GridShape& shape) {
  std::array<std::size_t, 3> axes{2, 1, 0};
  std::stable_sort(axes.begin(), axes.end(),
                   [&](std::size_t a, std::size_t b) { return shape[a] < shape[b]; });
  return axes;
}

/// Reads the limits; one below 1 becomes what the whole grid needs.
void read_limits(DE4DATA& de4, const GridShape& shape, InputLine line) {
  const int cells = shape[0] * shape[1] * shape[2];
  // The calls below read the line in turn, so their order is that of the input. Four zeros for a
  // grid of 10 by 10 by 3 give 1 iteration, 150 upper and 150 lower equations and a width of 3 *
  // 10 + 1 = 31.
  const auto limit = [&](int otherwise) {
    const int value = next_integer(line);
    return value < 1 ? otherwise : value;
  };
  const auto [shortest, middle, longest] = by_length(shape);
  de4.MXD4ITER = limit(1);
  de4.MXUP = limit((cells + 1) / 2);
  de4.MXLOW = limit(cells / 2);
  de4.MXBW = limit(shape[shortest] * shape[middle] + 1);
  list_line(" MAXIMUM ITERATIONS (EXTERNAL OR INTERNAL) =", integer(de4.MXD4ITER, 3));
  list_line(" MAXIMUM EQUATIONS IN UPPER PART OF [A]:", integer(de4.MXUP, 7));
  list_line(" MAXIMUM EQUATIONS IN LOWER PART OF [A]:", integer(de4.MXLOW, 7));
  list_line(" MAXIMUM BAND WIDTH OF [AL] PLUS 1:", integer(de4.MXBW, 5));
}

void read_settings(DE4DATA& de4, int unit) {
  FreeList list(unit, "THE SETTINGS OF DE4");
  de4.IFREQ = list.integer();
  de4.ID4PRMODE = list.integer();
  de4.ACCELPAR = list.real();
  de4.HCLOSE = list.real();
  de4.ID4PRINT = list.integer();
  if (de4.ACCELPAR <= 0.0F) de4.ACCELPAR = 1.0F;
  // At least 1, because report_step divides by it.
  if (de4.ID4PRINT < 1) de4.ID4PRINT = 999;
  if (de4.ID4PRMODE < print_all || de4.ID4PRMODE > print_failures) de4.ID4PRMODE = print_all;
  if (de4.IFREQ < changes_never || de4.IFREQ > changes_with_iteration) {
    list_line(" ");
    list_line(" INVALID VALUE FOR IFREQ PARAMETER:", integer(de4.IFREQ, 8));
    UHALT();
  }
}

void list_heading(std::string_view kind) {
  const std::string heading =
      "SOLUTION BY D4 DIRECT SOLVER WITH " + std::string(kind) + " ITERATION";
  list_line(" ");
  list_line(blanks(21), heading);
  list_line(blanks(21), dashes(heading.size()));
  list_line();
}

}  // namespace

void DE47AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  DE4DATA& de4 = create<DE4DATA>(GRIDNUM);
  const GridShape shape{grid.NCOLS, grid.NROWS, grid.NLAYS};
  const int unit = grid.unit_of(DE4);
  list_line(" ");
  list_line(" DE4 -- D4 DIRECT SOLUTION PACKAGE, VERSION 7, 5/2/2005  INPUT READ FROM UNIT ",
            integer(unit, 4));
  read_limits(de4, shape, USKIPCMT(unit));
  read_settings(de4, unit);

  de4.MXITER = de4.NINTITER = 1;
  if (de4.MXD4ITER == 1) {
    // A single solution has to take the full change. With 0.5 the second solution would still
    // change the heads by half as much as the first, and confirmed allows a tenth.
    de4.ACCELPAR = 1.0F;
    list_heading("NO");
    if (de4.ID4PRMODE == print_nothing)
      list_line(" PRINTOUT OF MAXIMUM HEAD CHANGE WILL BE SUPPRESSED");
  } else {
    // One loop gets all the iterations, the other stays at 1. With MXD4ITER 5 and IFREQ 3, DE47AP
    // makes one solution in a call and leaves it to the caller to come back; with IFREQ 1 it makes
    // up to 5 in one call.
    const bool external = de4.IFREQ == changes_with_iteration;
    (external ? de4.MXITER : de4.NINTITER) = de4.MXD4ITER;
    list_heading(external ? "EXTERNAL" : "INTERNAL");
    list_line(" MAXIMUM ITERATIONS =", integer(de4.MXD4ITER, 3));
    list_line(" RELAXATION-ACCELERATION PARAMETER =", fixed(de4.ACCELPAR, 10, 6));
    list_line(" HEAD CHANGE CRITERION FOR CLOSURE =", general_unscaled(de4.HCLOSE, 15, 5));
    list_line(" D4 PRINTOUT INTERVAL =", integer(de4.ID4PRINT, 4));
    if (de4.ID4PRMODE == print_counts)
      list_line(" CONVERGENCE PRINTOUT WILL SHOW ONLY THE NUMBER OF ITERATIONS");
    if (de4.ID4PRMODE == print_nothing) list_line(" CONVERGENCE PRINTOUT WILL BE SUPPRESSED");
  }
  if (de4.IFREQ == changes_with_iteration)
    list_line(" NON-LINEAR PROBLEM -- [A] MATRIX ELIMINATED EVERY TIME EQUATIONS ARE REFORMULATED");
  else
    list_line(" LINEAR PROBLEM -- [A] MATRIX ELIMINATED ONLY WHEN IT CHANGES -- IFREQ=",
              integer(de4.IFREQ, 1));

  const CellOrder order(shape);
  de4.matrix = Stencil(order);
  de4.residual = CellArray<double>(order);
  de4.CELLEQNUM = CellArray<int>(order);
}

namespace {

/// Numbers the equations along the diagonals on which the indices have the same sum: first those
/// with even sums, then those with odd ones.
void number_equations(DE4DATA& de4) {
  // Neighbours differ by 1 in one index, so their sums differ in parity and no two upper equations
  // are coupled. A grid of 1 by 2 by 3 gets number 1 for sum 0, 2 and 3 for sum 2, then 4 and 5
  // for sum 1 and 6 for sum 3: three upper equations and three lower ones.
  const CellOrder& order = de4.matrix.order;
  const GridShape& shape = order.shape();
  const auto [S, M, G] = by_length(shape);
  std::fill_n(de4.CELLEQNUM.data(), de4.CELLEQNUM.size(), 0);
  int count = 0;
  for (const int parity : {0, 1}) {
    // The bounds keep the third index, sum - s - m, within the grid. As it runs along the longest
    // direction, a diagonal has at most shape[S] * shape[M] cells.
    for (int sum = parity; sum <= shape[S] + shape[M] + shape[G] - 3; sum += 2)
      for (int s = std::min(shape[S] - 1, sum); s >= 0; --s)
        for (int m = std::min(shape[M] - 1, sum - s); m >= std::max(0, sum - s - shape[G] + 1);
             --m) {
          GridShape at{};
          at[S] = s;
          at[M] = m;
          at[G] = sum - s - m;
          const std::ptrdiff_t place = order.place(at[0], at[1], at[2]);
          // A cell with a diagonal of 0 keeps the number 0, by which later steps pass it over.
          if (de4.matrix.diagonal[place] != 0.0) de4.CELLEQNUM[place] = ++count;
        }
    if (parity == 0) de4.NUPEQ = count;
  }
  de4.NLOWEQ = count - de4.NUPEQ;
}

/// Collects the upper equations, and the sums of all. Returns the width of the widest among the
/// lower ones.
int collect_upper_equations(DE4DATA& de4) {
  const Stencil& a = de4.matrix;
  const CellArray<int>& number = de4.CELLEQNUM;
  de4.upper.assign(std::size_t(de4.NUPEQ), {});
  // The couplings count as negative in the matrix, so the sum of a row is its diagonal less its
  // couplings: 4 with couplings of 1 and 2 leaves 1.
  de4.sums.assign(std::size_t(de4.NUPEQ + de4.NLOWEQ), 0.0);
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const std::ptrdiff_t cell = run.first + i;
      if (number[cell] > 0) de4.sums[std::size_t(number[cell] - 1)] += a.diagonal[cell];
      if (number[cell] > 0 && number[cell] <= de4.NUPEQ)
        de4.upper[std::size_t(number[cell] - 1)].diagonal = float(a.diagonal[cell]);
      for (std::size_t d = 0; d < 3; ++d) {
        const float coefficient = a.next[d][cell];
        if (coefficient == 0.0F) continue;
        // Of two neighbours one has an upper equation, and the smaller number.
        const auto [first, second] = std::minmax({number[cell], number[run.after[d] + i]});
        // The upper equation may be that of either cell, so it collects neighbours from both
        // sides: at most two in each of three directions, for which its array has room.
        de4.upper[std::size_t(first - 1)].add({second - de4.NUPEQ - 1, coefficient});
        for (const int equation : {first, second})
          de4.sums[std::size_t(equation - 1)] -= double(coefficient);
      }
    }
  }
  int width = 1;
  for (DE4DATA::UpperEquation& upper : de4.upper) {
    if (upper.count == 0) continue;
    // The order matters to eliminate, which pairs a coupling with those after it and so writes
    // right of the diagonal, where entries are stored.
    std::sort(upper.begin(), upper.end(),
              [](const auto& one, const auto& other) { return one.equation < other.equation; });
    // Eliminating an upper equation couples all its lower ones with each other, so the first and
    // the last of them set the width: 3, 5 and 9 need 7 entries.
    width = std::max(width, upper.end()[-1].equation - upper.begin()->equation + 1);
  }
  return width;
}

/// Whether the modeller's limits hold the equations.
bool fits(const DE4DATA& de4) {
  const bool enough_equations = de4.NUPEQ <= de4.MXUP && de4.NLOWEQ <= de4.MXLOW;
  const bool wide_enough = de4.NBANDW <= de4.MXBW;
  if (enough_equations && wide_enough) return true;
  list_line(" INSUFFICIENT MEMORY FOR DE4 SOLVER:");
  if (!enough_equations) {
    list_line(" MXUP MUST BE AT LEAST", integer(de4.NUPEQ, 8));
    list_line(" MXLOW MUST BE AT LEAST", integer(de4.NLOWEQ, 8));
  }
  if (!wide_enough) list_line(" MXBW MUST BE AT LEAST", integer(de4.NBANDW, 5));
  return false;
}

/// Numbers the equations and finds out how wide their band is. False when that is too much.
bool order_equations(DE4DATA& de4) {
  const std::array<int, 3> counts{de4.NUPEQ, de4.NLOWEQ, de4.NBANDW};
  number_equations(de4);
  de4.NBANDW = collect_upper_equations(de4);
  if (counts != std::array{de4.NUPEQ, de4.NLOWEQ, de4.NBANDW}) {
    list_line(" ");
    list_line(" ", integer(de4.NUPEQ, 7), " UPPER PART EQS.", integer(de4.NLOWEQ, 10),
              " LOWER PART EQS.    BAND WIDTH + 1 =", integer(de4.NBANDW, 5));
  }
  if (!fits(de4)) return false;
  // This comes before eliminate makes room for the band. A million rows of width 300 take 332
  // entries of 4 bytes each, or 1266 megabytes.
  if (const std::ptrdiff_t size = BandMatrix::megabytes(de4.NLOWEQ, de4.NBANDW); size > 1000) {
    list_line(" DE4 NEEDS ", integer(size), " MEGABYTES FOR THE LOWER PART");
    flush_files();  // a system that runs out of memory may end the program without a word
  }
  return true;
}

/// The cell of an equation, for messages.
int cell_of(const DE4DATA& de4, std::ptrdiff_t equation) {
  const int* const numbers = de4.CELLEQNUM.data();
  const int* const found = std::find(numbers, numbers + de4.CELLEQNUM.size(), int(equation));
  return de4.matrix.order.cell_number(found - numbers);
}

/// Eliminates the upper equations and factorizes what this leaves of the lower ones.
bool eliminate(DE4DATA& de4, const GRIDDATA& grid, int KITERNO) {
  BandMatrix& lower = de4.LOWERBAND;
  // Zeros are the right start because no two lower equations are coupled yet; what fills the band
  // comes from the upper ones.
  lower.reset(de4.NLOWEQ, de4.NBANDW);
  std::vector<double> sums(de4.sums.begin() + de4.NUPEQ, de4.sums.end());
  std::ptrdiff_t equation = 0;
  for (const DE4DATA::UpperEquation& upper : de4.upper) {
    ++equation;
    if (upper.diagonal == 0.0F) {
      report_zero_pivot("DE4", grid, KITERNO, cell_of(de4, equation));
      return false;
    }
    for (const DE4DATA::Coupling& a : upper) {
      // An upper diagonal of 4 with couplings of 1 and 2 has the sum 1. The first coupling adds
      // 0.25 to the sum of its lower equation and takes 0.25 * 2 = 0.5 from the entry between the
      // two. Diagonals are left out, as factorize derives them from the sums.
      const float multiple = a.coefficient / upper.diagonal;
      sums[std::size_t(a.equation)] += double(multiple) * de4.sums[std::size_t(equation - 1)];
      for (const DE4DATA::Coupling* b = &a + 1; b != upper.end(); ++b)
        lower(a.equation, b->equation) -= multiple * b->coefficient;
    }
  }
  const std::ptrdiff_t row = lower.factorize(sums);
  if (row < 0) return true;
  report_zero_pivot("DE4", grid, KITERNO, cell_of(de4, de4.NUPEQ + row + 1));
  return false;
}

/// Turns inflows into head changes with the factors at hand, and relaxes them.
void solve(DE4DATA& de4, CellArray<double>& values, float relaxation) {
  // Room for the work, overwritten by each call. Cells without an equation keep their value.
  std::vector<float>& x = de4.EQRHS;
  x.resize(std::size_t(de4.NUPEQ) + std::size_t(de4.NLOWEQ));
  for (std::ptrdiff_t place = 0; place < values.size(); ++place)
    if (const int e = de4.CELLEQNUM[place]) x[std::size_t(e - 1)] = float(values[place]);

  float* const lower = x.data() + de4.NUPEQ;
  float* above = x.data();
  // With a diagonal of 4, one coupling of 2 and an inflow of 8, the lower equation gains 2 * 8 / 4
  // = 4. If its solution is 3, the upper one becomes (8 + 2 * 3) / 4 = 3.5 in the second loop.
  for (const DE4DATA::UpperEquation& upper : de4.upper) {
    const float multiple = *above++ / upper.diagonal;
    for (const auto& [equation, coefficient] : upper) lower[equation] += multiple * coefficient;
  }
  de4.LOWERBAND.solve(lower);
  above = x.data();
  for (const DE4DATA::UpperEquation& upper : de4.upper) {
    float sum = *above;
    for (const auto& [equation, coefficient] : upper) sum += coefficient * lower[equation];
    *above++ = sum / upper.diagonal;
  }

  for (std::ptrdiff_t place = 0; place < values.size(); ++place)
    if (const int e = de4.CELLEQNUM[place])
      values[place] = double(relaxation * x[std::size_t(e - 1)]);
}

/// Lets the stages of the lakes follow the heads. The factors hold A as if the stages stood still.
/// A lake takes rise c c' from it, which is one more solution each:
///   (A - rise c c')^-1 b = x + z rise c'x / (1 - rise c'z)   where A x = b and A z = c
void follow_lakes(DE4DATA& de4) {
  struct Response {
    const Stencil::Lake& lake;
    CellArray<double> heads;
    double rise;
  };
  std::vector<Response> responses;
  // Applies the lakes in the order in which they were added, since each response already contains
  // those of the lakes before it.
  const auto add_responses = [&](CellArray<double>& heads) {
    for (const Response& response : responses) {
      const double rise = response.rise * response.lake.inflow(heads.data());
      for (std::ptrdiff_t place = 0; place < heads.size(); ++place)
        heads[place] += rise * response.heads[place];
    }
  };
  for (const Stencil::Lake& lake : de4.matrix.lakes) {
    if (lake.rise == 0 || lake.cells.empty()) continue;
    CellArray<double> heads(de4.matrix.order);
    for (const Stencil::Lake::Cell& cell : lake.cells) heads[cell.place] += cell.conductance;
    // Not relaxed, because the head changes bring their own relaxation and the correction is
    // proportional to them.
    solve(de4, heads, 1);
    add_responses(heads);
    // With A = 4, c = 1 and a rise of 2, z is 0.25 and this becomes 2 / (1 - 0.5) = 4. An inflow
    // of 8 gives x = 2, corrected to 2 + 4 * 2 * 0.25 = 4, which is 8 / (4 - 2).
    const double rise = lake.rise / (1 - lake.rise * lake.inflow(heads.data()));
    responses.push_back({lake, std::move(heads), rise});
  }
  add_responses(de4.residual);
}

/// Whether the factors still belong to the equations.
bool factors_hold(const DE4DATA& de4, const GRIDDATA& grid, int KSTEP, int KPERIOD) {
  if (de4.IFREQ == changes_with_iteration) return false;
  if (KSTEP == 1 && (KPERIOD == 1 || de4.IFREQ == changes_with_period)) return false;
  if (de4.DELTPREV != current<BASDATA>().DELT || de4.steady != grid.SSFLAG(KPERIOD)) return false;
  // A cell that gained or lost its equation upsets the numbering. The test sets the old numbers
  // against the new diagonal, so assemble_all must have run before.
  for (std::ptrdiff_t place = 0; place < de4.CELLEQNUM.size(); ++place)
    if ((de4.CELLEQNUM[place] == 0) != (de4.matrix.diagonal[place] == 0.0)) return false;
  return true;
}

/// Adds the changes to the heads and returns the largest, or nothing when the heads are no numbers.
std::optional<Extreme> improve_heads(DE4DATA& de4, GRIDDATA& grid, int KITERNO) {
  const CellOrder& order = de4.matrix.order;
  // The residual is tested before it is solved and the changes before they are added, so a failure
  // leaves the heads as they were.
  int cell = first_not_finite(order, de4.residual);
  if (cell == 0) {
    solve(de4, de4.residual, de4.ACCELPAR);
    follow_lakes(de4);
    if (const std::optional<Extreme> change = largest_of(order, de4.residual)) {
      add_to_heads(grid, de4.matrix, de4.residual, 1.0);
      return change;
    }
    cell = first_not_finite(order, de4.residual);
  }
  report_not_finite("DE4", grid, KITERNO, cell);
  return {};
}

/// Whether a second solution with the same factors confirms the first, as it does unless the matrix
/// is singular, or too uneven for single precision, or has changed since it was factorized.
bool confirmed(const DE4DATA& de4, const GRIDDATA& grid, bool reused_factors) {
  // Needs the two changes that DE47AP stores when it does not iterate. After a first change of 2
  // the second may be up to 0.2. Where the first is tiny, rounding decides: about 0.000012 for
  // heads up to 100.
  const Extreme &first = de4.HCHGMAX[0], &second = de4.HCHGMAX[1];
  double highest = 1e-20;  // single precision ends not far below
  for (std::ptrdiff_t n = 0; n < grid.HNEW.size(); ++n)
    if (grid.IBOUND.data()[n] > 0) highest = std::max(highest, std::abs(grid.HNEW.data()[n]));
  const double rounding = double(std::numeric_limits<float>::epsilon()) * highest;
  if (std::abs(second.value) <= std::max(0.1 * std::abs(first.value), rounding)) return true;
  list_line();
  list_line(" DE4 HAS NO SOLUTION: SOLVING AGAIN CHANGES THE HEADS ONCE MORE BY",
            general(second.value, 15, 5), " IN ", cell_text(grid, second.cell));
  if (reused_factors)
    list_line(" THE MATRIX HAS CHANGED SINCE IT WAS ELIMINATED: IFREQ=", integer(de4.IFREQ, 1),
              " IS TOO LOW");
  else
    list_line(" THE MATRIX IS SINGULAR, OR ITS CONDUCTANCES ARE TOO UNEVEN FOR A DIRECT SOLUTION");
  return false;
}

void list_changes(const DE4DATA& de4, const GRIDDATA& grid) {
  const bool wide = is_wide(grid);
  const std::size_t per_line = wide ? 2 : 3;
  list_line(" ");
  list_line(" MAXIMUM HEAD CHANGE FOR EACH ITERATION:");
  list_line(" ");
  list_line(" ", repeated(wide ? "    HEAD CHANGE  LAY,ROW,COL  " : "  HEAD CHANGE  LAY,ROW,COL",
                          int(per_line)));
  list_line(" ", dashes(wide ? 60 : 79));
  list_groups(0, de4.HCHGMAX.size(), per_line,
              {{"  ", [&](std::size_t i) {
                  const Extreme& change = de4.HCHGMAX[i];
                  return "  " + std::string(general(change.value, 10, 3)) + " " +
                         place_text(grid, change.cell);
                }}});
  list_line(" ");
  list_line(" ");
}

/// Sums up a time step that was solved without iteration.
void report_change(const DE4DATA& de4, const GRIDDATA& grid, int KSTEP, int KPERIOD) {
  // This silences print_failures too, whose value is the higher one.
  if (de4.ID4PRMODE >= print_nothing) return;
  const Extreme& first = de4.HCHGMAX[0];
  const auto [layer, row, column] = place_of(grid, first.cell);
  list_line(" ");
  list_line(" MAXIMUM HEAD CHANGE IN TIME STEP ", integer(KSTEP, 3), " OF STRESS PERIOD ",
            integer(KPERIOD, 4), " =", general_unscaled(first.value, 15, 5),
            " AT LAYER =", integer(layer, 3), ", ROW =", integer(row, 5),
            ", COL=", integer(column, 5));
}

/// Sums up a time step that is over.
void report_step(const DE4DATA& de4, const GRIDDATA& grid, int KSTEP, int KPERIOD, bool converged) {
  if (de4.ID4PRMODE == print_all || de4.ID4PRMODE == print_counts) {
    if (KSTEP == 1) list_line(" ");
    list_line(" ", integer(int(de4.HCHGMAX.size()), 5),
              de4.NINTITER > 1 ? " INTERNAL" : " EXTERNAL", " ITERATIONS FOR TIME STEP",
              integer(KSTEP, 4), " IN STRESS PERIOD ", integer(KPERIOD, 4));
  }
  // Of 25 steps with ID4PRINT 10, steps 10, 20 and 25 are due, and so is one that did not
  // converge.
  const bool due = !converged || KSTEP == grid.NSTEPS(KPERIOD) || KSTEP % de4.ID4PRINT == 0;
  if (de4.ID4PRMODE == print_all ? due : de4.ID4PRMODE == print_failures && !converged)
    list_changes(de4, grid);
  if (!converged)
    report_not_converged("DE4", grid, int(de4.HCHGMAX.size()),
                         {{"LARGEST HEAD CHANGE", de4.HCHGMAX.back(), "HCLOSE", de4.HCLOSE}});
}

}  // namespace

SolverResult DE47AP(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  DE4DATA& de4 = select<DE4DATA>(GRIDNUM);
  const bool iterates = de4.NINTITER > 1 || de4.MXITER > 1;
  // With outer iteration the list grows over the calls of a time step; otherwise a call starts its
  // own.
  if (KITERNO == 1 || de4.NINTITER > 1 || !iterates) de4.HCHGMAX.clear();
  // Without iteration the second solution is there for confirmed to compare with the first.
  const int solutions = iterates ? de4.NINTITER : 2;
  bool converged = false, reuses_factors = true;
  for (int solution = 1; solution <= solutions && !converged; ++solution) {
    // Needed before each solution, as improve_heads has moved the heads and left their changes in
    // place of the residual.
    if (const int cell = assemble_all(grid, de4.matrix, de4.residual)) {
      report_zero_pivot("DE4", grid, KITERNO, cell);
      return SolverResult::failed;
    }
    // Asked once in a call: further solutions keep the factors, while the residual is assembled
    // anew.
    if (solution == 1) reuses_factors = factors_hold(de4, grid, KSTEP, KPERIOD);
    if (solution == 1 && !reuses_factors) {
      if (!order_equations(de4) || !eliminate(de4, grid, KITERNO)) return SolverResult::failed;
      de4.DELTPREV = current<BASDATA>().DELT;
      de4.steady = grid.SSFLAG(KPERIOD);
    }
    const std::optional<Extreme> change = improve_heads(de4, grid, KITERNO);
    if (!change) return SolverResult::failed;
    de4.HCHGMAX.push_back(*change);
    // Stays false without iteration, so that closure cannot cut off the second solution.
    converged = iterates && is_closed(change->value, de4.HCLOSE);
  }
  if (!iterates) {
    if (!confirmed(de4, grid, reuses_factors)) return SolverResult::failed;
    report_change(de4, grid, KSTEP, KPERIOD);
    return SolverResult::converged;
  }
  // A time step is summed up when it closes or the outer iterations run out. In the latter case
  // the result is still iterate, and the caller has to stop.
  if (converged || KITERNO == de4.MXITER) report_step(de4, grid, KSTEP, KPERIOD, converged);
  return converged ? SolverResult::converged : SolverResult::iterate;
}
