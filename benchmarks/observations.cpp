// Flows observed at 100,000 river cells, which the group lists in another order than the river
// package, against a bare pass over the package's list.

#include <algorithm>
#include <cstdio>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "boundaries/gwf2riv7.hpp"
#include "files.hpp"
#include "grid.hpp"
#include "observations/flow_observations.hpp"
#include "observations/obs2bas7.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"

namespace {

// The program sums the flows of one set of river cells twice, through the observation package and
// by a plain loop over the river's own list, and compares the times. The river is read before the
// observations, and both inputs are written from one vector of cells that is shuffled again in
// between. The first observed step is timed by itself, since it also holds the search for the
// cells.
constexpr int CELLS = 100000, LAYERS = 10, ROWS = 250, COLUMNS = 400, STEPS = 1000;

void create_grid() {
  GRIDDATA& grid = create_active_grid(LAYERS, ROWS, COLUMNS, 50.0);
  grid.IFREEFMT = 1;
  grid.NPER = 1;
  grid.PERLEN.allocate(1);
  grid.NSTEPS.allocate(1);
  grid.TSMULT.allocate(1);
  grid.SSFLAG.allocate(1);
  // A period of 1000 in 1000 equal steps makes each step one unit long, so the observation written
  // with time 7 falls at the end of step 7.
  grid.PERLEN(1) = float(STEPS);
  grid.NSTEPS(1) = STEPS;
  grid.TSMULT(1) = 1;
}

/// A group of the same cells as the river's list, in another order, observed in every step.
void create_rivers_and_observations() {
  GRIDDATA& grid = current<GRIDDATA>();
  std::vector<int> cells(std::size_t(LAYERS * ROWS * COLUMNS));
  std::iota(cells.begin(), cells.end(), 1);
  std::mt19937 random(1);
  std::shuffle(cells.begin(), cells.end(), random);
  // Shuffling all the cell numbers and keeping the first 100,000 gives cells without duplicates.
  cells.resize(CELLS);
  const auto list = [&](const char* values) {
    std::string lines;
    for (const int number : cells) {
      const Cell cell = grid.cell_at(number);
      lines += std::to_string(cell.layer) + " " + std::to_string(cell.row) + " " +
               std::to_string(cell.column) + values;
    }
    return lines;
  };
  const std::string count = std::to_string(CELLS);
  give_input(grid, RIV, count + " 0 NOPRINT\n" + count + "\n" + list(" 51.5 12.5 48\n"));
  GWF2RIV7AR(1);
  GWF2RIV7RP(1);
  // The function list refers to cells instead of copying it, so its next call writes the same
  // cells in this new order.
  std::shuffle(cells.begin(), cells.end(), random);
  std::string observations = "1 " + count + " " + std::to_string(STEPS) + " 0\n1\n" +
                             std::to_string(STEPS) + " " + count + "\n";
  for (int step = 1; step <= STEPS; ++step) observations += "q 1 " + std::to_string(step) + " 0\n";
  give_input(grid, RVOB, observations + list(" 1\n"), 21);
  OBS2BAS7AR(1);
  OBS2RIV7AR(1);
}

double bare_pass(const GRIDDATA& grid, const BoundaryList& rivers) {
  double sum = 0;
  for (int l = 1; l <= rivers.NACTIVE; ++l) {
    // Cell numbers start at 1, the arrays behind data() at 0.
    const int cell = rivers.cells(l) - 1;
    if (grid.IBOUND.data()[cell] == 0) continue;
    const float* const river = rivers.values(l);
    const double head = grid.HNEW.data()[cell];
    // Below the river's bottom the head no longer counts. With the values 51.5, 12.5 and 48, a
    // head of 50 gives 12.5 * 1.5 = 18.75, and a head of 40 gives 12.5 * 3.5 = 43.75.
    sum += double(river[1]) * (double(river[0]) - std::max(head, double(river[2])));
  }
  return sum;
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  create_grid();
  create_rivers_and_observations();
  const double first = shortest_run(
      [] {
        OBS2BAS7SE(1);
        OBS2RIV7SE(1, 1);
      },
      1);
  const double step = shortest_run(
      [] {
        OBS2BAS7SE(1);
        OBS2RIV7SE(1, 1);
      },
      50);
  double sum = 0;
  const double bare =
      shortest_run([&] { sum += bare_pass(current<GRIDDATA>(), current<RIVDATA>().RIVLIST); }, 50);
  std::printf("bare pass %.2f ms   observations %.2f ms (%.1f x), with the search %.1f ms  %s\n",
              1e3 * bare, 1e3 * step, step / bare, 1e3 * first, sum > 0 ? "" : "?");
}
