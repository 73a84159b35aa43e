// Multi-node wells in a model of a million cells: 100,000 nodes in wells of two, each with a
// quality group of its own. An outer iteration is compared with the bare formula of the
// conductances.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "boundaries/gwf2mnw17.hpp"
#include "files.hpp"
#include "flow/flowdata.hpp"
#include "grid.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"

namespace {

// The program builds a grid in memory, writes a text input of wells, reads it back through unit 20
// and then times the reading of a period, the conductances alone, a whole formulation and the
// budget. The grid has to exist before open_wells, which enters the unit in the current grid.
// GWF2MNW17AR and a first GWF2MNW17RP have to run before the timings, which work on the wells held
// in the shared MNWDATA.
constexpr int NODES = 100000, LAYERS = 10, ROWS = 250, COLUMNS = 400;

void create_grid() {
  GRIDDATA& grid = create_active_grid(LAYERS, ROWS, COLUMNS, 50.0);
  grid.NSTEPS.allocate(1);
  grid.BOTELEV.allocate(COLUMNS, ROWS, Range(0, LAYERS));
  grid.DELR.allocate(COLUMNS);
  grid.DELC.allocate(ROWS);
  grid.LAYBOTIDX.allocate(LAYERS);
  for (int k = 1; k <= LAYERS; ++k) {
    grid.LAYBOTIDX(k) = k;
    grid.LAYTHEAD(k) = 0;
    // Slice k holds the bottom of layer k, so layer 3 ends at -30.
    std::fill(grid.BOTELEV.slice(k).begin(), grid.BOTELEV.slice(k).end(), float(-10 * k));
  }
  std::fill(grid.CONDROW.begin(), grid.CONDROW.end(), 100.0F);
  std::fill(grid.DELR.begin(), grid.DELR.end(), 100.0F);
  std::fill(grid.DELC.begin(), grid.DELC.end(), 100.0F);
  current<BASDATA>().ICBCFL = 2;
}

void describe_layers(Array2<float>& conductivity) {
  FLOWDATA& flow = create<FLOWDATA>(1);
  flow.layers.resize(LAYERS);
  for (int k = 1; k <= LAYERS; ++k) {
    FlowLayer& layer = flow.layers[std::size_t(k - 1)];
    layer.number = k;
    layer.conductivity = conductivity;
  }
}

void open_wells() {
  std::FILE* file = std::fopen("wells", "w");
  std::fprintf(file, "%d 30 1\nSKIN\n0\n%d\n", NODES, NODES);
  std::mt19937 random(1);
  for (int i = 0; i < NODES; i += 2) {
    const int row = int(random() % ROWS) + 1, column = int(random() % COLUMNS) + 1;
    // The layer is drawn from 1 to 9, because the second node goes into the layer below and must
    // stay within the 10 of the grid.
    const int layer = int(random() % (LAYERS - 1)) + 1;
    std::fprintf(file, "%d %d %d -100.5 2 0.15 1.5\n", layer, row, column);
    std::fprintf(file, "%d %d %d 0 3 0.15 MN\n", layer + 1, row, column);
  }
  // Closing writes out the buffered text, which must be on disk before open_input reads it.
  std::fclose(file);
  open_input(20, "wells");
  current<GRIDDATA>().FILEUNITS[MNW1] = 20;
}

/// The conductances of as many wells in equal cells, without a table or a grid.
double bare_formula(const std::vector<double>& radius, const std::vector<double>& T) {
  double sum = 0;
  for (std::size_t i = 0; i < radius.size(); ++i) {
    // The 19.799 is 0.14 times the diagonal of a cell of 100 by 100. With a radius of 0.15 and T =
    // 2500, the resistance is 4.883 / (6.283 * 50) = 0.01554, a conductance of about 64.3.
    const double resistance = std::log(19.799 / radius[i]) / (6.283185307179586 * std::sqrt(T[i]));
    sum += 1 / resistance;
  }
  return sum;
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  open_file(30, "/dev/null", {FileForm::binary});
  create_grid();
  Array2<float> conductivity(COLUMNS, ROWS);
  std::fill(conductivity.begin(), conductivity.end(), 5.0F);
  describe_layers(conductivity);
  open_wells();
  GWF2MNW17AR("benchmark", 1);
  GWF2MNW17RP(1, 1);
  // The timed function goes back to this place, so that each run reads the same records.
  const RecordPlace place = text_input(20).next_place();
  const double period = shortest_run([&] {
    text_input(20).go_to(place);
    GWF2MNW17RP(2, 1);
  });

  MNWDATA& mnw = current<MNWDATA>();
  const std::vector<double> radius(NODES, 0.15), T(NODES, 2500);
  // Being volatile, the sum must be stored, so the compiler cannot drop the bare formula.
  volatile double sum = 0;
  const double bare = shortest_run([&] { sum = bare_formula(radius, T); }, 25);
  const double conductances = shortest_run(
      [&] {
        for (const MultiNodeWell& well : mnw.wells)
          update_conductances(mnw, current<GRIDDATA>(), well);
      },
      25);
  const double iteration = shortest_run([] { GWF2MNW17FORM(2, 1); }, 25);
  const double budget = shortest_run([] { GWF2MNW17BUDG(1, 1, 1); }, 25);
  std::printf("period %.1f ms   conductances %.2f ms, %.1f times the bare formula\n", 1e3 * period,
              1e3 * conductances, conductances / bare);
  std::printf("outer iteration %.2f ms   budget %.2f ms\n", 1e3 * iteration, 1e3 * budget);
}
