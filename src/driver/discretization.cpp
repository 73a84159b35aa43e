// The discretization: grid sizes, units, cell widths, elevations and stress periods.

#include <array>
#include <cstdint>
#include <limits>

#include "driver/gwf2bas7.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

// The place of a name is its code in the input, so the order must not change.
constexpr std::array<const char*, 6> TIME_UNITS{"UNDEFINED", "SECONDS", "MINUTES",
                                                "HOURS",     "DAYS",    "YEARS"};
constexpr std::array<const char*, 4> LENGTH_UNITS{"UNDEFINED", "FEET", "METERS", "CENTIMETERS"};

/// A code outside the list counts as undefined.
template <std::size_t N>
int unit_code(int code, const std::array<const char*, N>& names) {
  // With six names the codes 0 to 5 pass, while 7 or -1 becomes 0. The result can therefore index
  // the names directly.
  return code < 0 || code >= int(names.size()) ? 0 : code;
}

void read_sizes(int unit, GRIDDATA& grid) {
  InputLine line = USKIPCMT(unit);
  // The order of the pointers is the order of the numbers in the record.
  for (int* size : {&grid.NLAYS, &grid.NROWS, &grid.NCOLS, &grid.NPER}) {
    if (!more_words(line))
      bad_input(line, "LAYERS, ROWS, COLUMNS AND STRESS PERIODS MUST ALL BE GIVEN");
    *size = next_integer(line);
  }
  grid.ITIMEUNIT = unit_code(next_integer(line), TIME_UNITS);
  grid.ILENUNIT = unit_code(next_integer(line), LENGTH_UNITS);
  // Formed in 64 bits, since 50000 rows by 50000 columns already exceed a 32-bit int.
  const std::int64_t plane = std::int64_t(grid.NROWS) * grid.NCOLS;
  if (grid.NLAYS < 1 || grid.NROWS < 1 || grid.NCOLS < 1 || grid.NPER < 0)
    bad_input(line, "THE GRID NEEDS AT LEAST ONE LAYER, ROW AND COLUMN, AND NO NEGATIVE COUNT");
  // Dividing the limit avoids a product that could overflow, and the test above has ruled out
  // division by zero. With 3 layers and a 32-bit int, a plane may have up to 715827882 cells.
  if (plane > std::numeric_limits<int>::max() / grid.NLAYS)
    bad_input(line, "THE GRID HAS MORE CELLS THAN THE PROGRAM CAN NUMBER");
  grid.NCELLS = grid.NLAYS * int(plane);

  list_line(" ", integer(grid.NLAYS, 4), " LAYERS", integer(grid.NROWS, 10), " ROWS",
            integer(grid.NCOLS, 10), " COLUMNS");
  list_line(" ", integer(grid.NPER, 4), " STRESS PERIOD(S) IN SIMULATION");
  list_line(" MODEL TIME UNIT IS ", TIME_UNITS[std::size_t(grid.ITIMEUNIT)]);
  list_line(" MODEL LENGTH UNIT IS ", LENGTH_UNITS[std::size_t(grid.ILENUNIT)]);
}

void list_bed_flags(const GRIDDATA& grid) {
  list_line(" Confining bed flag for each layer:");
  std::string row = " ";
  for (int k = 1; k <= grid.NLAYS; ++k) {
    row += integer(grid.LAYCONFBED(k), 4);
    // Twenty flags fill a line, and the last layer ends it early: 45 layers give lines of 20, 20
    // and 5. With 40 layers both conditions meet at once, so no empty line follows.
    if (k % 20 == 0 || k == grid.NLAYS) {
      list_line(row);
      row = " ";
    }
  }
}

/// Numbers the confining beds from the top, and the surfaces of layers and beds.
void read_beds(int unit, GRIDDATA& grid) {
  grid.LAYBOTIDX.allocate(grid.NLAYS);
  grid.LAYCONFBED.allocate(grid.NLAYS);
  FreeList(unit, "CONFINING BED FLAGS").read(grid.LAYCONFBED.data(), grid.NLAYS);
  // No layer lies under the lowest one to be confined, so its flag is cleared whatever the input
  // says.
  grid.LAYCONFBED(grid.NLAYS) = 0;
  // Listed before the loop below overwrites the flags with bed numbers.
  list_bed_flags(grid);
  for (int k = 1; k <= grid.NLAYS; ++k) {
    // A layer's bottom lies below one surface for each layer so far and each bed above it. Flags
    // 1, 0, 1, 0 give bottoms 1, 3, 4, 6 and bed numbers 1, 0, 2, 0; surfaces 2 and 5 are the
    // bottoms of the beds. The index is taken before the layer's own bed is counted, because that
    // bed lies under it.
    grid.LAYBOTIDX(k) = k + grid.NCONFBED;
    if (grid.LAYCONFBED(k) != 0) grid.LAYCONFBED(k) = ++grid.NCONFBED;
  }
  grid.NBOTARR = grid.NLAYS + grid.NCONFBED;
}

void read_widths(int unit, View1<float> widths, const char* title, const char* what) {
  UREADR1D(widths, title, unit);
  for (std::ptrdiff_t i = 1; i <= widths.size(); ++i)
    if (!(widths(i) > 0))
      bad_input(unit, "THE WIDTH OF ", what, " ", integer(i), " MUST BE GREATER THAN 0");
}

void read_elevations(int unit, GRIDDATA& grid) {
  // Surface 0 is the top of layer 1, and NBOTARR is the lowest bottom, hence one surface more than
  // that count.
  grid.BOTELEV.allocate(grid.NCOLS, grid.NROWS, Range(0, grid.NBOTARR));
  UREADR2D(grid.BOTELEV.slice(0), "TOP ELEVATION OF LAYER 1", 0, unit);
  for (int k = 1; k <= grid.NLAYS; ++k) {
    const int bottom = grid.LAYBOTIDX(k);
    UREADR2D(grid.BOTELEV.slice(bottom), "  MODEL LAYER BOTTOM EL.", k, unit);
    // The bed's bottom is the surface just after the layer's own, in the numbering of read_beds.
    // The file must give it right after that layer's bottom.
    if (grid.LAYCONFBED(k) != 0)
      UREADR2D(grid.BOTELEV.slice(bottom + 1), "BOT. EL. OF QUASI-3D BED", k, unit);
  }
}

/// Reads one period and returns whether it is steady.
bool read_period(int unit, int period, GRIDDATA& grid) {
  InputLine line = read_record(unit);
  const float length = grid.PERLEN(period) = next_real(line);
  const int steps = grid.NSTEPS(period) = next_integer(line);
  const float multiplier = grid.TSMULT(period) = next_real(line);
  const std::string kind = next_upper_word(line);
  if (kind != "SS" && kind != "TR")
    bad_input(line, "SSFLAG MUST BE EITHER \"SS\" OR \"TR\" -- STOP EXECUTION (SGWF2BAS7ARDIS)");
  const bool steady = kind == "SS";
  grid.SSFLAG(period) = steady ? 1 : 0;
  // Listed before the tests of the numbers, so that a period that stops the run can be seen in the
  // listing.
  list_line(" ", integer(period, 8), general(length, 21, 7), integer(steps, 7),
            fixed(multiplier, 25, 3), blanks(9), kind);
  if (steps < 1) bad_input(line, "THERE MUST BE AT LEAST ONE TIME STEP IN EVERY STRESS PERIOD");
  // Only a steady period may have no length, as nothing in it depends on time.
  if (length == 0 && !steady)
    bad_input(line, "PERLEN MUST NOT BE 0.0 FOR TRANSIENT STRESS PERIODS");
  if (!(multiplier > 0)) bad_input(line, "TSMULT MUST BE GREATER THAN 0.0");
  if (length < 0) bad_input(line, "PERLEN CANNOT BE LESS THAN 0.0 FOR ANY STRESS PERIOD");
  return steady;
}

void read_periods(int unit, GRIDDATA& grid) {
  grid.PERLEN.allocate(grid.NPER);
  grid.NSTEPS.allocate(grid.NPER);
  grid.TSMULT.allocate(grid.NPER);
  // Packages ask how the first period begins, also where there is none.
  grid.SSFLAG.allocate(std::max(grid.NPER, 1));
  list_line();
  list_line();
  list_line(" STRESS PERIOD     LENGTH       TIME STEPS     MULTIPLIER FOR DELT    SS FLAG");
  list_line(" ", dashes(76));
  int steady = 0;
  // A steady period returns true and counts as 1, so the sum is the number of steady periods.
  for (int period = 1; period <= grid.NPER; ++period) steady += read_period(unit, period, grid);
  const int transient = grid.NPER - steady;
  list_line();
  if (steady == 0 && transient > 0) {
    grid.ITRANSIENT = 1;
    list_line(" TRANSIENT SIMULATION");
  } else if (transient == 0 && steady > 0) {
    grid.ITRANSIENT = 0;
    list_line(" STEADY-STATE SIMULATION");
  } else {
    // Reached with periods of both kinds, and also with no periods at all, where both counts are
    // 0.
    grid.ITRANSIENT = -1;
    list_line(" COMBINED STEADY-STATE AND TRANSIENT SIMULATION");
  }
}

}  // namespace

// The order follows both the file and the needs of each step: sizes allow the arrays to be
// allocated, and the beds fix how many surfaces read_elevations has to read.
void SGWF2BAS7ARDIS(GRIDDATA& grid) {
  if (!grid.active(DIS)) stop_run("DIS file must be specified for TELLURA to run");
  const int unit = grid.unit_of(DIS);
  list_line();
  list_line(" DISCRETIZATION INPUT DATA READ FROM UNIT ", integer(unit, 4));
  read_sizes(unit, grid);
  read_beds(unit, grid);
  grid.DELR.allocate(grid.NCOLS);
  grid.DELC.allocate(grid.NROWS);
  read_widths(unit, grid.DELR, "                    DELR", "COLUMN");
  read_widths(unit, grid.DELC, "                    DELC", "ROW");
  read_elevations(unit, grid);
  read_periods(unit, grid);
}
