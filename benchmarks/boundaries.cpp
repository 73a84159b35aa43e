// The list packages in a model of a million cells: 100,000 entries scattered over the grid, applied
// in an outer iteration, reported after a step, and read and printed at the start of a period.

#include <algorithm>
#include <cstdio>
#include <random>
#include <string>

#include "boundaries/gwf2drn7.hpp"
#include "boundaries/gwf2riv7.hpp"
#include "boundaries/gwf2wel7.hpp"
#include "files.hpp"
#include "grid.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"

namespace {

constexpr int ENTRIES = 100000, LAYERS = 10, ROWS = 250, COLUMNS = 400;

void create_grid() {
  GRIDDATA& grid = create_active_grid(LAYERS, ROWS, COLUMNS, 50.0);
  grid.IFREEFMT = 1;
  current<BASDATA>().ICBCFL = 2;
}

/// Opens a package's file with as many periods of the same entries as the benchmark reads.
void open_list(FileType type, int unit, const std::string& name, const char* values) {
  std::FILE* file = std::fopen(name.c_str(), "w");
  std::fprintf(file, "%d 30\n", ENTRIES);
  std::mt19937 random(1);
  std::fprintf(file, "%d\n", ENTRIES);
  for (int i = 0; i < ENTRIES; ++i)
    std::fprintf(file, "%d %d %d %s\n", int(random() % LAYERS + 1), int(random() % ROWS + 1),
                 int(random() % COLUMNS + 1), values);
  std::fclose(file);
  open_input(unit, name);
  current<GRIDDATA>().FILEUNITS[type] = unit;
}

template <class Read, class Period, class Formulate, class Report>
void measure(const char* name, FileType type, const char* values, Read read, Period period,
             Formulate formulate, Report report) {
  open_list(type, 20, "list", values);
  read(1);
  const RecordPlace place = text_input(20).next_place();
  const double reading = 1e3 * shortest_run([&] {
                           text_input(20).go_to(place);
                           period(1);
                         });
  const double iteration = 1e3 * shortest_run([&] { formulate(1); }, 25);
  const double budget = 1e3 * shortest_run([&] { report(1, 1, 1); }, 25);
  std::printf("%-7s period %5.1f ms   iteration %5.2f ms   budget %5.2f ms\n", name, reading,
              iteration, budget);
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  open_file(30, "/dev/null", {FileForm::binary});
  create_grid();
  measure("wells", WEL, "-10.5", GWF2WEL7AR, GWF2WEL7RP, GWF2WEL7FORM, GWF2WEL7BUDG);
  measure("drains", DRN, "45.25 12.5", GWF2DRN7AR, GWF2DRN7RP, GWF2DRN7FORM, GWF2DRN7BUDG);
  measure("rivers", RIV, "51.5 12.5 48", GWF2RIV7AR, GWF2RIV7RP, GWF2RIV7FORM, GWF2RIV7BUDG);
}
