// The solvers on one model, beside the speed of the memory in the same run: a triad a = b + s c
// over arrays of as many doubles as the model has cells.
#include <cstdio>
#include <string>
#include <vector>

#include "files.hpp"
#include "flow/joined_cells.hpp"
#include "solver_model.hpp"
#include "solvers/de47.hpp"
#include "solvers/gmg1.hpp"
#include "solvers/pcg7.hpp"
#include "solvers/sip7.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"

namespace {

// The program gives the cost of each solver per cell and inner iteration, in units of the triad
// measured just before, so that results depend less on the machine. For each solver, measure_all
// creates the model anew, gives it an input, lets the package read it, times one step through
// measure and releases the package's data. Those data are shared by grid number, so they have to
// outlive the timing and be gone before the next variant. DE4 comes first, on a smaller model, and
// is rated by its arithmetic instead.
constexpr int LISTING = 22;

/// Nanoseconds for a value of the triad.
double triad(std::size_t count) {
  std::vector<double> a(count, 1.0), b(a), c(a);
  double factor = 0.1;
  const double time = shortest_run([&] {
    for (std::size_t n = 0; n < count; ++n) a[n] = b[n] + factor * c[n];
    // The factor of each run depends on the result of the one before, so no run can be optimized
    // away: it goes from 0.1 to 1.2, as a becomes 1.1.
    factor += a[count / 2];
  });
  return time * 1e9 / double(count);
}

/// One time step with this solver; `iterations` tells how many inner iterations it took.
template <class Solve, class Iterations>
void measure(const char* name, double triad_time, int MXITER, Solve solve, Iterations iterations) {
  int KITERNO = 0;
  SolverResult result = SolverResult::iterate;
  const auto step = [&] {
    while (result == SolverResult::iterate && KITERNO < MXITER) result = solve(++KITERNO, 1, 1, 1);
  };
  // One run only: KITERNO and result keep their values, so a second run would find the step
  // finished and measure nothing.
  const double time = shortest_run(step, 1);
  // For example, 2 s for a million cells and 40 iterations are 50 ns.
  const double each = time * 1e9 / current<GRIDDATA>().NCELLS / iterations(KITERNO);
  std::printf("  %-34s %7.2f s %5d iterations, each %5.1f ns a cell = %4.1f triads%s\n", name, time,
              iterations(KITERNO), each, each / triad_time,
              result == SolverResult::converged ? "" : "  NOT CONVERGED");
}

void measure_all(int side) {
  constexpr int layers = 4;
  const double triad_time = triad(std::size_t(side * side * layers));
  std::printf("%d x %d x %d cells, a triad takes %.2f ns a cell\n", side, side, layers, triad_time);

  const GRIDDATA& grid = create_solver_model(side, side, layers);
  Stencil matrix(CellOrder({side, side, layers}));
  CellArray<double> residual(matrix.order);
  const double assembly =
      shortest_run([&] { assemble(grid, matrix, residual); }) * 1e9 / grid.NCELLS;
  std::printf("  %-34s %46.1f ns a cell = %4.1f triads\n", "Assembly of the equations", assembly,
              assembly / triad_time);
  const double search = shortest_run([&] { find_closed_cells(grid); }) * 1e9 / grid.NCELLS;
  std::printf("  %-34s %46.1f ns a cell = %4.1f triads\n", "Search for closed cells", search,
              search / triad_time);

  for (const auto& [name, coupling] :
       {std::pair("GMG", 1.0F), {"GMG, layers of a centimetre", 1e6F}}) {
    GRIDDATA& model = create_solver_model(side, side, layers);
    // Layers of 1 cm instead of 10 m would have vertical conductances 1000 times greater and
    // horizontal ones 1000 times smaller. Multiplying the vertical ones alone by a million gives
    // the same ratio.
    for (float& conductance : model.CONDVERT) conductance *= coupling;
    give_input(model, GMG, "1e-2 100 1e-3 50\n1 0 0\n0 0");
    GMG1ALG(1);
    const GMGDATA& gmg = current<GMGDATA>();
    measure(name, triad_time, gmg.MXITER, GMG1AP, [&](int) { return gmg.ITERSTEP; });
    release<GMGDATA>(1);
  }

  for (const auto& [name, input] :
       {std::pair("PCG, modified factorization", "50 3000 1\n1e-3 1e-2 0.99 0 1 2 1"),
        std::pair("PCG, polynomial", "50 3000 2\n1e-3 1e-2 1 2 1 2 1")}) {
    give_input(create_solver_model(side, side, layers), PCG, input);
    PCG7AR(1);
    const PCGDATA& pcg = current<PCGDATA>();
    measure(name, triad_time, pcg.MXITER, PCG7AP, [&](int) { return int(pcg.history.size()); });
    release<PCGDATA>(1);
  }
  // A fixed number of iterations: it would take thousands to converge.
  give_input(create_solver_model(side, side, layers), SIP, "100 5\n1 1e-3 0 0.001 0");
  SIP7AR(1);
  // Each call is one iteration, so the number of calls serves as the count. The other solvers
  // ignore it and read their own.
  measure("SIP, 100 iterations", triad_time, 100, SIP7AP, [](int calls) { return calls; });
  release<SIPDATA>(1);
}

/// The elimination takes n B^2 / 2 multiplications and subtractions for a band B wide.
void measure_direct(int side) {
  give_input(create_solver_model(side, side, 4), DE4, "1 0 0 0\n1 2 1 1e-3 1");
  DE47AR(1);
  const double time = shortest_run([] { DE47AP(1, 1, 1, 1); }, 1);
  const DE4DATA& de4 = current<DE4DATA>();
  // The product is formed in doubles, as it can exceed the range of an int: 80,000 equations with
  // a band of 400 already give 6.4e9.
  const double width = double(de4.NBANDW), count = double(de4.NLOWEQ) * width * width / 2;
  std::printf(
      "%d x %d x 4 cells\n  %-34s %7.2f s, a band %d wide, %.1f G multiply-subtracts a second\n",
      side, side, "DE4", time, de4.NBANDW, count / time * 1e-9);
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(LISTING, "/dev/null", {});
  set_listing(LISTING);
  const int side = is_trial() ? 20 : 500;
  measure_direct(side * 2 / 5);
  measure_all(side);
  measure_all(2 * side);
}
