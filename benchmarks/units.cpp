// One outer iteration of a transient water-table model whose aquifer is described by ten units,
// against loops that do the sums cell by cell. With turned anisotropy a small system at each corner
// of the cells comes on top.
#include <algorithm>
#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "driver/gwf2bas7.hpp"
#include "files.hpp"
#include "timing.hpp"
#include "units/unit_properties.hpp"

namespace {

// That is 1.2 million cells. The input files below repeat some of these counts as plain numbers,
// such as 4*1 for the layers and 10 40 for the units and their parameters, and have to follow a
// change here.
constexpr int COLUMNS = 600, ROWS = 500, LAYERS = 4, UNITS = 10;
constexpr double CELLS = double(COLUMNS) * ROWS * LAYERS;

/// Every layer is convertible and 10 thick. The units end where they like.
GRIDDATA& create_model(bool turned) {
  // The LVDA file is written in either case, but it takes part only when the name file lists it.
  write_file("units.nam",
             "LIST 7 units.lst\nDIS 11 units.dis\nBAS6 12 units.bas\nZAR2 13 units.huf\n" +
                 std::string(turned ? "LVDA 14 units.lvda\n" : ""));
  std::string bottoms, ibound, heads, units, parameters;
  // Layer 1 reaches from 0 to -10 with its head at -3, so water stands 7 high in each layer.
  for (int k = 1; k <= LAYERS; ++k) {
    bottoms += "CONSTANT " + std::to_string(-10 * k) + "\n";
    ibound += "CONSTANT 1\n";
    heads += "CONSTANT " + std::to_string(7 - 10 * k) + "\n";
  }
  // Unit u starts at -4(u - 1) and is 4 thick, so ten of them fill the four layers from 0 to -40.
  // Unit 3, from -8 to -12, crosses the bottom of layer 1. Four parameters for each unit make the
  // 40 that units.huf announces.
  for (int u = 1; u <= UNITS; ++u) {
    const std::string name = "U" + std::to_string(u), cluster = "\n" + name + " NONE ALL\n";
    units += name + "\nCONSTANT " + std::to_string(-4 * (u - 1)) + "\nCONSTANT 4\n";
    for (const char* type : {"HK", "VK", "SS", "SY"})
      parameters += type + std::to_string(u) + " " + type + " 0.1 1" + cluster;
  }
  write_file("units.dis",
             std::to_string(LAYERS) + " " + std::to_string(ROWS) + " " + std::to_string(COLUMNS) +
                 " 1 4 2\n4*0\nCONSTANT 100\nCONSTANT 90\nCONSTANT 0\n" + bottoms + "10 1 1 TR\n");
  write_file("units.bas", "FREE\n" + ibound + "-999\n" + heads);
  write_file("units.huf", "0 -1E30 10 40 0 0\n4*1\n4*0\n" + units + "ALL 0.5 0\n" + parameters);
  write_file("units.lvda", "1\nTURN LVDA 30 4\n1 NONE ALL\n2 NONE ALL\n3 NONE ALL\n4 NONE ALL\n");
  open_file(OPENCLOSE_UNIT, "units.nam", {FileForm::text, FileStatus::old, FileAction::read});
  GWF2BAS7AR(OPENCLOSE_UNIT, 1);
  GWF2HUF7RPGD(1);

  GRIDDATA& grid = current<GRIDDATA>();
  std::mt19937 random(1);
  std::normal_distribution<float> normal;
  for (HydrogeologicUnit& unit : current<HUFDATA>().units) {
    for (std::ptrdiff_t i = 0; i < unit.top.size(); ++i) {
      unit.top.data()[i] += normal(random);
      // The bottom may not rise above the top. If a top moves from 0 to -2.5 and the bottom from
      // -4 to -2, the bottom becomes -2.5 and the unit has no thickness there.
      unit.bottom.data()[i] = std::min(unit.bottom.data()[i] + normal(random), unit.top.data()[i]);
    }
    // Comes after the loop, when both elevations of the unit are final.
    find_extents(unit);
  }
  for (int n = 0; n < grid.NCELLS; ++n) {
    // The old head scatters about the initial one, and the new head lies 0.01 above the old, so
    // that storage changes in every cell. HNEW is read here before the next line replaces it.
    grid.HPREV.data()[n] = grid.HNEW.data()[n] + 0.3 * double(normal(random));
    grid.HNEW.data()[n] = grid.HPREV.data()[n] + 0.01;
  }
  current<BASDATA>().DELT = 10;
  return grid;
}

/// The five sums that an iteration needs, one cell after another: both conductivities, the vertical
/// resistance, and the water in storage before and now. Returns what no compiler can leave out.
double sum_cell_by_cell(const GRIDDATA& grid, const HUFDATA& huf) {
  double all = 0;
  for (int k = 1; k <= LAYERS; ++k) {
    const float *top = grid.top(k).data(), *bottom = grid.bottom(k).data();
    const double *head = grid.HNEW.slice(k).data(), *before = grid.HPREV.slice(k).data();
    for (std::ptrdiff_t i = 0; i < grid.top(k).size(); ++i) {
      double rows = 0, columns = 0, resistance = 0, held = 0, held_before = 0;
      for (const HydrogeologicUnit& unit : huf.units) {
        const double t = double(unit.top.data()[i]), b = double(unit.bottom.data()[i]);
        // The thickness that the unit shares with the range, or zero where they don't meet. A unit
        // from -12 to -8 in layer 1, with its bottom at -10 and a head of -3, gives min(-8, -3) -
        // max(-12, -10) = 2.
        const auto part = [=](double from, double to) {
          return std::max(std::min(t, to) - std::max(b, from), 0.0);
        };
        const double water = part(double(bottom[i]), head[i]);
        rows += double(unit.HK.data()[i]) * water;
        columns += double(unit.HK_columns.data()[i]) * water;
        // The range goes from the middle of the layer below, 5 under this bottom as layers are 10
        // thick, to the middle of the water: from -15 to -6.5 for layer 1.
        resistance += double(unit.resistivity.data()[i]) *
                      part(double(bottom[i]) - 5, (double(bottom[i]) + head[i]) / 2);
        // These two sums take the part between head and top, so a rising head makes them smaller.
        // Just their difference enters the result.
        held += double(unit.SY.data()[i]) * part(head[i], double(top[i]));
        held_before += double(unit.SY.data()[i]) * part(before[i], double(top[i]));
      }
      all += rows + columns + resistance + held - held_before;
    }
  }
  return all;
}

}  // namespace

int main() {
  const OwnFolder folder;
  std::printf("%d x %d x %d cells, %d units\n", COLUMNS, ROWS, LAYERS, UNITS);
  // The first round, without turned anisotropy, leaves its time here, and the second one subtracts
  // it. The order of the two values in the loop therefore matters.
  double plain_iteration = 0;
  for (const bool turned : {false, true}) {
    GRIDDATA& grid = create_model(turned);
    HUFDATA& huf = current<HUFDATA>();
    const double iteration = shortest_run(
        [] {
          GWF2BAS7FORM(1);
          GWF2HUF7FORM(1, 1, 1, 1);
        },
        10);
    // Printing the sum keeps the compiler from dropping the loops. It adds up over all runs, so a
    // trial with one run prints a smaller number.
    double all = 0;
    const double plain = shortest_run([&] { all += sum_cell_by_cell(grid, huf); }, 10);
    const double properties = shortest_run(
        [&] {
          SGWF2HUF7SP({1, 1, 1}, grid, huf, current<FLOWDATA>());
        },
        10);
    if (turned) {
      std::printf("turned anisotropy %5.1f ns more for each cell\n",
                  1e9 * (iteration - plain_iteration) / CELLS);
    } else {
      // An iteration of 0.12 s over 1.2 million cells and 10 units comes to 10 ns.
      std::printf("iteration         %5.1f ms, %.2f ns for each cell and unit\n", 1e3 * iteration,
                  1e9 * iteration / CELLS / UNITS);
      std::printf("its conductances  %5.1f ms, %.2f ns\n", 1e3 * properties,
                  1e9 * properties / CELLS / UNITS);
      std::printf("sums cell by cell %5.1f ms, %.2f ns (sum %g)\n", 1e3 * plain,
                  1e9 * plain / CELLS / UNITS, all);
    }
    plain_iteration = iteration;
    // The second model opens the same units again.
    close_files();
  }
}
