/*
 * Reads gage records into uzf.gages, begins an output file for each gage that can write, and later
 * adds what a time step gave to those files. A gage that fails its checks either leaves the list
 * or stays in it with unit 0, and the test of unit and option in writes() then keeps it silent.
 * Running volumes are kept in the gage itself, so read_gages has to come first and write_gages has
 * to run once for each time step, or the cumulative figures go astray.
 */
#include "unsaturated/uzf_gages.hpp"

#include <algorithm>
#include <string>

#include "unsaturated/gwf2uzf1.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

/// IUZFAREA at the gage, 0 outside the grid.
int area_of(const UZFDATA& uzf, const UzfGage& gage) {
  // The first index of IUZFAREA is the column, so extent(2) is compared with the row. check_place
  // calls this even after it has found a bad row or column, and without the test the lookup would
  // leave the array.
  const bool inside = gage.row >= 1 && gage.row <= uzf.IUZFAREA.extent(2) && gage.column >= 1 &&
                      gage.column <= uzf.IUZFAREA.extent(1);
  return inside ? uzf.IUZFAREA(gage.column, gage.row) : 0;
}

/// A record with one negative number is a gage of the whole model.
UzfGage read_gage(int input_unit) {
  // A record of -35 gives unit 35 with option gage_model and leaves row and column at 0. A first
  // number that is not negative is the row, and three more must follow it.
  FreeList record(input_unit, "GAGE");
  UzfGage gage;
  const int first = record.integer();
  if (first < 0) {
    gage.unit = -first;
    gage.option = gage_model;
  } else {
    gage.row = first;
    // The order of the pointers is the order of the numbers on the record.
    for (int* value : {&gage.column, &gage.unit, &gage.option}) *value = record.integer();
  }
  return gage;
}

/// Switches off a gage that has no column of the unsaturated zone.
void check_place(const GRIDDATA& grid, const UZFDATA& uzf, int number, UzfGage& gage) {
  // Unit 0 silences the gage but leaves it in the list, so the gages after it keep their numbers.
  const auto switch_off = [&gage](const std::string& reason) {
    list_line(" ");
    list_warning("WARNING--- ", reason, " NO OUTPUT WILL BE PRINTED TO THIS FILE");
    list_line();
    gage.unit = 0;
  };
  const std::string record(integer(number, 7));
  const auto check = [&](const char* name, int value, int largest) {
    if (value < 1 || value > largest)
      switch_off(name + std::string(integer(value, 7)) + " FOR RECORD " + record +
                 " IS NOT A VALID NUMBER");
  };
  check("ROW NUMBER ", gage.row, grid.NROWS);
  check("COLUMN NUMBER ", gage.column, grid.NCOLS);
  // An area of 0 also comes back for a place outside the grid, so a gage with a bad row or column
  // gets this warning as well. A negative area passes.
  if (area_of(uzf, gage) == 0)
    switch_off("RECORD " + record + " IS NOT IN ACTIVE AREA OF UNSATURATED FLOW; ");
}

// --- Files ---

std::string heading_of_column(const UZFDATA& uzf, const UzfGage& gage, int number) {
  return "LOCATION OF SPECIFIED CELL FOR PRINTING VOLUMES " +
         std::string(gage.option == gage_volumes_and_rates ? "AND RATES " : "") +
         "IN UNSATURATED ZONE: GAGE " + std::string(integer(number, 4)) + " ROW, COLUMN " +
         std::string(integer(gage.row, 4)) + "," + std::string(integer(gage.column, 4)) +
         " INITIAL LAYER ASSIGMENT " + std::string(integer(area_of(uzf, gage), 4));
}

// Must be called only for a gage that passes writes(), because the option picks the title by its
// place in an array of four.
void begin_file(const UZFDATA& uzf, const UzfGage& gage, int number) {
  const std::string column = "DATA:  LAYER             TIME        GW-HEAD   UZ-THICKNESS",
                    volumes =
                        " CUM.-APL.-INF.   CUM.-INFILT.     CUM.-RECH.    TOTAL-STOR.   "
                        "STOR.-CHANGE    SURF.-LEAK. ",
                    rates =
                        "APL.-INF.-RATE    INFIL.-RATE     RECH.-RATE     STOR.-RATE     "
                        "SEEP.-RATE ",
                    points = "          DEPTH    WATER-CONT. ",
                    model =
                        "DATA:            TIME   APPLIED-INFIL.          RUNOFF   ACTUAL-INFIL.   "
                        "SURFACE-LEAK.           UZ-ET           GW-ET   UZSTOR-CHANGE        "
                        "RECHARGE ";
  // The order follows UzfGageOption, which counts from 1: gage_profile is 3 and takes titles[2],
  // column + points.
  const std::string titles[] = {column + volumes, column + volumes + rates, column + points, model};
  const std::string heading = gage.option == gage_model
                                  ? "UNSATURATED MASS BALANCE COMPONENTS FOR ENTIRE MODEL "
                                  : heading_of_column(uzf, gage, number);
  text_output(gage.unit, "A GAGE OF UZF");
  put_line(gage.unit, " \"", heading, "\"");
  put_line(gage.unit, " \"", titles[gage.option - 1], "\"");
  if (gage.option != gage_volumes) put_line(gage.unit);
}

// Guards both the beginning of a file and the writing to it. An option outside 1 to 4 is kept in
// the list but has no file.
bool writes(const UzfGage& gage) {
  return gage.unit > 0 && gage.option >= gage_volumes && gage.option <= gage_model;
}

// Puts the two separators around each value, so a line made with " " after its numbers can be
// joined to the next group without a gap being added.
std::string numbers(std::initializer_list<double> values, const char* before, const char* after) {
  std::string line;
  for (const double value : values) (line += before).append(exponent(value, 14, 7)) += after;
  return line;
}

/// The mean water contents between 40 depths, and that at the water table.
void write_profile(const UzfColumn& column, double thickness, int unit, const std::string& start) {
  constexpr int POINTS = 40;
  // The divisor slightly above 40 keeps the 39th depth and the last one apart. A thickness of
  // 4.0001 gives slices of 0.1, points at 0.1 to 3.9, and the last at 4.0001.
  const double slice = thickness / 40.001;
  double above = 0;
  for (int i = 1; i <= POINTS; ++i) {
    const double depth = i < POINTS ? i * slice : thickness;
    const double water = water_above(column.profile, depth);
    // The difference of two sums of water over one slice is its mean content: 0.020 above depth
    // 0.1 and 0.035 above 0.2 give 0.15. The last point takes the content of the layer found there
    // instead.
    const double content =
        i < POINTS ? (water - above) / slice : layer_at(column.profile, depth).content;
    // The 62 blanks match the width of start, which is 9 + 5 + 3 characters and three numbers of
    // 14 + 1, so the depths stay in line.
    put_line(unit, i == 1 ? start : blanks(62),
             numbers({depth, column.residual + content}, "", " "));
    above = water;
  }
}

// Looks up the gage's column by cell number, adds the step to its volumes, then writes either a
// profile or one line. The volumes grow before the option is tested, so a second call in the same
// step would count it twice.
void write_column(const GRIDDATA& grid, const BASDATA& bas, const UZFDATA& uzf, UzfGage& gage) {
  // Row 3, column 4 in a grid of 10 columns is number 24. The search needs uzf.columns in
  // ascending order of this number.
  const int number = (gage.row - 1) * grid.NCOLS + gage.column;
  const auto place =
      std::lower_bound(uzf.columns.begin(), uzf.columns.end(), number,
                       [](const UzfColumn& column, int wanted) { return column.number < wanted; });
  // The search stops at the first number not below the wanted one, which may belong to another
  // column or be the end.
  const bool exists = place != uzf.columns.end() && place->number == number;
  const UzfColumn column = exists ? *place : UzfColumn{};
  const int cell = exists ? receiving_cell(grid, uzf, column) : 0;
  // Without a receiving cell the head is set to the land surface, so the thickness is 0 and a
  // profile gage writes nothing.
  const double head = cell > 0 ? grid.HNEW.flat()(cell) : column.land;
  const double thickness = column.land - head;
  const SoilWater &rates = column.flows, &volumes = gage.volumes;
  gage.volumes.add(rates, double(bas.DELT));

  const std::string start = blanks(9) + std::string(integer(area_of(uzf, gage), 5)) + "   " +
                            numbers({bas.TOTTIME, head, thickness}, "", " ");
  if (gage.option == gage_profile) {
    if (uzf.IUZFOPT > 0 && thickness > 0) write_profile(column, thickness, gage.unit, start);
    return;
  }
  const double stored = column.area * water_above(column.profile);
  // The order must match the titles in begin_file. The volumes are a reference to those of the
  // gage and so already include this step.
  std::string line = start + numbers({volumes.applied(), volumes.infiltration, volumes.recharge,
                                      stored, volumes.storage_change, volumes.seepage},
                                     "", " ");
  if (gage.option == gage_volumes_and_rates)
    line += numbers(
        {rates.applied(), rates.infiltration, rates.recharge, rates.storage_change, rates.seepage},
        "", " ");
  put_line(gage.unit, line);
}

// Writes the model's current rates, not volumes, in the order of the last title in begin_file.
// Nothing is summed over time here.
void write_model(const BASDATA& bas, const UZFDATA& uzf, const UzfGage& gage) {
  const SoilWater& all = uzf.rates;
  put_line(gage.unit, blanks(9), exponent(bas.TOTTIME, 14, 7), " ",
           numbers({all.applied(), uzf.UZFRUNTOT, all.infiltration, all.seepage, all.uptake,
                    all.ground_water_uptake, all.storage_change, all.recharge},
                   "  ", ""));
}

}  // namespace

void read_gages(UZFDATA& uzf, int count, int input_unit) {
  if (count <= 0) return;
  list_line(" ");
  list_line("UNSATURATED FLOW RESULTS WILL BE PRINTED TO SEPARATE FILES FOR SELECTED MODEL CELLS, ",
            "AND TIME STEPS AS DEFINED BY OUTPUT CONTROL PACKAGE ");
  list_line();
  list_line("SELECTED MODEL CELLS ARE: ");
  list_line(" ROW NUMBER  COLUMN NUMBER  FORTRAN UNIT NUMBER  OUTPUT OPTION");
  for (int i = 0; i < 2; ++i) list_line();
  const GRIDDATA& grid = current<GRIDDATA>();
  for (int i = 0; i < count; ++i) {
    UzfGage gage = read_gage(input_unit);
    // Counts the gages kept so far, so the record after a removed one takes the same number.
    const int number = int(uzf.gages.size()) + 1;
    if (gage.option == gage_profile && area_of(uzf, gage) <= 0) {
      list_warning(
          " **WARNING** Printing of water content profiles is not possible when IUZFOPT <= 0.");
      list_line(" Removing gage ", integer(number));
      continue;
    }
    list_line(" ", integer(gage.row, 7), blanks(7), integer(gage.column, 7), blanks(12),
              integer(gage.unit, 7), blanks(11), integer(gage.option, 7));
    // A gage of the whole model has row and column 0 and would fail these checks.
    if (gage.option < gage_model) check_place(grid, uzf, number, gage);
    uzf.gages.push_back(gage);
  }
  // Files are begun once the list is complete. The number is the place in the list, so if the
  // second gage is switched off, the third is still headed as gage 3.
  for (std::size_t i = 0; i < uzf.gages.size(); ++i)
    if (writes(uzf.gages[i])) begin_file(uzf, uzf.gages[i], int(i) + 1);
}

void write_gages(UZFDATA& uzf) {
  const BASDATA& bas = current<BASDATA>();
  for (UzfGage& gage : uzf.gages) {
    if (!writes(gage)) continue;
    if (gage.option == gage_model)
      write_model(bas, uzf, gage);
    else
      write_column(current<GRIDDATA>(), bas, uzf, gage);
  }
  // These empty lines go to the listing even if no gage has written anything.
  for (int i = 0; i < 3 && bas.IBUDPRINT > 0; ++i) list_line();
}
