// Interbeds in a million cells. Beds that follow the head are measured against a bare pass over the
// same arrays, thick beds by the node against a pass over their heads, and both packages with the
// stages that a run calls in each outer iteration.

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "files.hpp"
#include "subsidence/gwf2sub7.hpp"
#include "subsidence/gwf2swt7.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"

namespace {

// NODES goes into the input of the thick beds and also divides their times, so one change here
// keeps the two in step.
constexpr int COLUMNS = 1000, ROWS = 1000, CELLS = COLUMNS * ROWS, NODES = 20;

GRIDDATA& create_grid() {
  GRIDDATA& grid = create<GRIDDATA>(1);
  create<BASDATA>(1).DELT = 30;
  grid.NCOLS = COLUMNS;
  grid.NROWS = ROWS;
  grid.NLAYS = grid.NPER = 1;
  // The sizes have to stand before this call, since the grid is all that it gets.
  allocate_cells(grid);
  std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
  grid.DELR = Array1<float>(COLUMNS);
  grid.DELC = Array1<float>(ROWS);
  std::fill(grid.DELR.begin(), grid.DELR.end(), 100.0F);
  std::fill(grid.DELC.begin(), grid.DELC.end(), 100.0F);
  for (Array1<int>* one : {&grid.NSTEPS, &grid.SSFLAG, &grid.LAYBOTIDX}) one->allocate(1);
  grid.NSTEPS(1) = grid.LAYBOTIDX(1) = 1;
  grid.BOTELEV.allocate(COLUMNS, ROWS, Range(0, 1));
  // Slice 0 is the top of the layer. The beds under a water table rely on it: their heads start at
  // 90, ten below it.
  std::fill(grid.BOTELEV.slice(0).begin(), grid.BOTELEV.slice(0).end(), 100.0F);
  return grid;
}

/// Heads that have fallen everywhere, by half a metre more in every second cell.
void set_heads(GRIDDATA& grid, double start) {
  // With a start of 150 the even cells fall to 149.5 and the odd ones to 149.
  for (int i = 0; i < CELLS; ++i) {
    grid.HPREV.data()[i] = start;
    grid.HNEW.data()[i] = start - 0.5 - 0.5 * (i % 2);
  }
}

double milliseconds(double seconds) { return 1e3 * seconds; }

/// The same sums as a plain loop over plain arrays.
double bare_pass(GRIDDATA& grid, const SUBDATA& sub) {
  const double *const now = grid.HNEW.data(), *const before = grid.HPREV.data();
  const double* const lowest = sub.NDPRECONH.data();
  const float *const elastic = sub.NDSTORELAS.data(), *const virgin = sub.NDSTORINEL.data();
  double *const diagonal = grid.CELLDIAG.data(), *const right = grid.CELLRHS.data();
  const int* const IBOUND = grid.IBOUND.data();
  // The 30 is the DELT that create_grid sets, so the two have to change together.
  const double per_time = 1.0 / 30;
  return shortest_run(
      [&] {
        for (int i = 0; i < CELLS; ++i) {
          if (IBOUND[i] <= 0) continue;
          // Below the lowest head the virgin storage counts, otherwise the elastic one. In the
          // second case S less the elastic storage is zero, and the right side gets just elastic *
          // before. The runs pile up in CELLDIAG and CELLRHS, as nothing here resets them; that
          // changes the values but not the work.
          const double S = now[i] < lowest[i] ? double(virgin[i]) : double(elastic[i]);
          diagonal[i] -= S * per_time;
          right[i] -=
              (lowest[i] * (S - double(elastic[i])) + double(elastic[i]) * before[i]) * per_time;
        }
      },
      25);
}

void measure_prompt_beds(GRIDDATA& grid) {
  set_heads(grid, 150);
  give_input(grid, SUB,
             "0 0 1\n1\nCONSTANT 150\nCONSTANT 1E-4\nCONSTANT 1E-2\nCONSTANT 0\nCONSTANT 0");
  GWF2SUB7AR(1);
  // The package reads its input first, because bare_pass takes its arrays from the SUBDATA of that
  // package.
  const double bare = bare_pass(grid, current<SUBDATA>());
  const double iteration = shortest_run([] { GWF2SUB7FORM(1, 1, 1); }, 25);
  std::printf("beds that follow the head   %6.2f ms an iteration, a bare pass %6.2f ms\n",
              milliseconds(iteration), milliseconds(bare));
}

void measure_thick_beds(GRIDDATA& grid) {
  set_heads(grid, 150);
  give_input(grid, SUB,
             "0 0 0 1 1 " + std::to_string(NODES) +
                 "\n1\nCONSTANT 1\n1E-6 1E-6 1E-4\nCONSTANT 150\nCONSTANT 150\nCONSTANT 0\n"
                 "CONSTANT 0\nCONSTANT 4\nCONSTANT 1");
  GWF2SUB7AR(1);
  GWF2SUB7FORM(1, 1, 1);  // the nodes find their sides
  SUBDATA& sub = current<SUBDATA>();
  const double pass = shortest_run([] { GWF2SUB7FORM(2, 1, 1); });
  // Loads three arrays of the nodes and stores into one, with hardly any arithmetic. The 1e3 makes
  // the stores leave the values alone: with heads near 150, 150 - 1000 = -850 loses against the
  // DBHEAD that is there.
  const double memory = shortest_run([&sub] {
    for (std::ptrdiff_t i = 0; i < sub.DBHEAD.size(); ++i)
      sub.DBHEAD.data()[i] = std::max(
          sub.DBHEAD.data()[i], std::min(sub.DBHEADPREV.data()[i], sub.DBPRECONH.data()[i]) - 1e3);
  });
  // A pass over these 20 million nodes that takes 0.1 s is printed as 5 ns a node.
  std::printf("thick beds                  %6.2f ns a node,       their memory %6.2f ns\n",
              1e9 * pass / (double(CELLS) * NODES), 1e9 * memory / (double(CELLS) * NODES));
}

void measure_loaded_beds(GRIDDATA& grid) {
  set_heads(grid, 90);
  give_input(grid, SWT,
             "0 0 1 1 0 1 0\n1\n0\nCONSTANT 10\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 4\nCONSTANT "
             "0.01\nCONSTANT 0.3\nCONSTANT 0.5\nCONSTANT 0\nCONSTANT 0");
  GWF2SWT7AR(1);
  const double iteration = shortest_run([] { GWF2SWT7FORM(1, 1); }, 25);
  std::printf("beds under a water table    %6.2f ms an iteration\n", milliseconds(iteration));
}

}  // namespace

int main() {
  const OwnFolder folder;
  // The listing needs an open unit before set_listing names it, and /dev/null keeps the cost of a
  // disk out of the figures.
  open_file(7, "/dev/null", {});
  set_listing(7);
  GRIDDATA& grid = create_grid();
  // The three share one grid, so each sets the heads again before its package reads its input.
  measure_prompt_beds(grid);
  measure_thick_beds(grid);
  measure_loaded_beds(grid);
}
