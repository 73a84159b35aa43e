// The older stream package: 100,000 reaches in a thousand segments, scattered over a model of a
// million cells. A pass down the streams finds the depth and the leakage of each reach; compared
// with one call of Manning's formula for each.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <random>
#include <string>

#include "files.hpp"
#include "grid.hpp"
#include "streams/gwf2str7.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"

namespace {

constexpr int SEGMENTS = 1000, REACHES = 100, LAYERS = 10, ROWS = 250, COLUMNS = 400;

/// A tree of segments, each fed by two of higher number.
void write_streams(const std::string& name) {
  std::FILE* file = std::fopen(name.c_str(), "w");
  std::fprintf(file, "%10d%10d%10d%10d%10d%10g\n%10d%10d\n", SEGMENTS * REACHES, SEGMENTS, 2, 0, 1,
               1.0, SEGMENTS * REACHES, 1);
  std::mt19937 random(1);
  for (int s = 1; s <= SEGMENTS; ++s)
    for (int r = 1; r <= REACHES; ++r)
      std::fprintf(file, "%5d%5d%5d%5d%5d%15g%10g%10g%10g%10g\n", int(random() % LAYERS + 1),
                   int(random() % ROWS + 1), int(random() % COLUMNS + 1), s, r,
                   2 * s < SEGMENTS ? -1.0 : 10.0, 0.0, 0.01, 48.0, 50.0 - double(random() % 3));
  for (int l = 0; l < SEGMENTS * REACHES; ++l)
    std::fprintf(file, "%10g%10g%10g\n", 5.0, 0.001, 0.03);
  for (int s = 1; s <= SEGMENTS; ++s)
    std::fprintf(file, "%5d%5d\n", 2 * s < SEGMENTS ? 2 * s : 0, 2 * s < SEGMENTS ? 2 * s + 1 : 0);
  std::fclose(file);
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  create_active_grid(LAYERS, ROWS, COLUMNS, 50.0);
  write_streams("streams");
  open_input(20, "streams");
  current<GRIDDATA>().FILEUNITS[STR] = 20;
  GWF2STR7AR(1);
  const double reading = 1e3 * shortest_run([] { GWF2STR7RP(1); }, 1);
  const double iteration = 1e3 * shortest_run([] { GWF2STR7FORM(1); }, 25);
  const double budget = 1e3 * shortest_run([] { GWF2STR7BUDG(1, 1, 1); }, 25);
  double depths = 0;
  const double formula = 1e3 * shortest_run(
                                   [&depths] {
                                     for (const StrReach& reach : current<STRDATA>().reaches)
                                       depths += std::pow(reach.friction * reach.inflow, 0.6);
                                   },
                                   25);
  std::printf("period %5.1f ms   iteration %5.2f ms   budget %5.2f ms   formula %5.2f ms (%g)\n",
              reading, iteration, budget, formula, depths);
}
