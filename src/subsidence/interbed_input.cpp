/*
 * Reads and checks the input that packages of interbeds have in common, and stops the run on
 * periods or layers they cannot work with. The array readers work on the current grid, which has
 * to be selected before.
 */
#include "subsidence/interbed_input.hpp"

#include <algorithm>

#include "utilities/array_readers.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"

void check_steady_periods(const GRIDDATA& grid) {
  // The search begins at the second period: flags 1, 0, 0 pass, while 0, 1, 0 stop the run.
  if (std::any_of(grid.SSFLAG.begin() + 1, grid.SSFLAG.end(), [](int flag) { return flag != 0; }))
    stop_run(
        "SUBSIDENCE CANNOT BE USED IN SIMULATIONS IN WHICH STRESS PERIODS OTHER THAN THE \n"
        "  FIRST ARE STEADY-STATE. SIMULATION ABORTED.");
}

Array1<int> read_system_layers(int unit, int systems, const std::string& kind, int NLAYS) {
  constexpr int LAYERS_ON_A_LINE = 25;
  list_line();
  list_line(" MODEL LAYER ASSIGNMENTS FOR EACH OF", integer(systems, 3), " ", kind,
            " SYSTEMS OF INTERBEDS:");
  const InputLine line = USKIPCMT(unit, ANY_WIDTH);
  Array1<int> layers(systems);
  FreeList(line, "THE LAYERS OF THE SYSTEMS").read(layers.data(), layers.size());
  std::string echo;
  for (int s = 1; s <= systems; ++s) {
    echo.append(integer(layers(s), 4));
    // A line is written when it is full or the systems end: 30 systems give lines of 25 and 5.
    if (s % LAYERS_ON_A_LINE != 0 && s != systems) continue;
    list_line(" ", echo);
    echo.clear();
  }
  // Checked after the echo, so that the listing shows the wrong layer.
  if (std::any_of(layers.begin(), layers.end(), [NLAYS](int k) { return k < 1 || k > NLAYS; }))
    bad_input(line, "IMPROPER LAYER ASSIGNMENT FOR ", kind, " SYSTEM OF INTERBEDS.\n ABORTING...");
  return layers;
}

void read_precise(View2<double> values, std::string_view title, int layer, int unit) {
  // The first slice of BUFF is overwritten.
  const View2<float> read = current<GRIDDATA>().BUFF.slice(1);
  UREADR2D(read, title, layer, unit);
  std::copy(read.begin(), read.end(), values.begin());
}

void read_storage(View2<float> values, std::string_view title, int layer, int unit) {
  UREADR2D(values, title, layer, unit);
  multiply_by_area(current<GRIDDATA>(), values);
}

void list_system(int system, std::string_view kind) {
  list_line();
  list_line("  SYSTEM", integer(system, 4), kind);
}
