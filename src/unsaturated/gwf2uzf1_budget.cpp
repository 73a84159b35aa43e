// What the unsaturated zone reports after each time step: cell-by-cell records, terms of the
// model's budget, a budget of its own, and the gages.

#include <algorithm>
#include <cmath>

#include "boundaries/areal.hpp"
#include "unsaturated/gwf2uzf1.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/budget_table.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

// Each label fills 16 characters, the width of the terms in cell-by-cell records. The listing uses
// the same ones, so a change shows in both.
constexpr const char *GROUND_WATER_ET = "           GW ET", *ALL_ET = "          UZF ET",
                     *RECHARGE = "    UZF RECHARGE", *LEAKAGE = " SURFACE LEAKAGE";

void warn_of_lost_water(int NUZTOP, const Cell& cell) {
  const std::string place =
      " ROW " + std::string(integer(cell.row)) + " AND COLUMN " + std::string(integer(cell.column));
  // With this option the search has already gone through all layers, so the advice to choose it,
  // given below for the other two, would be no help.
  if (NUZTOP == highest_active) {
    list_warning(" ***WARNING***NUZTOP IS 3 AND ALL LAYERS  IN", place, " ARE INACTIVE.");
    list_line(" UNSATURATED FLOW WILL NOT BE ADDED TO ANY LAYER-- SOME WATER MAY FLOW PAST ",
              "LOWEST LAYER");
    return;
  }
  list_warning(NUZTOP == top_layer ? " ***WARNING***NUZTOP IS 1 AND UPPERMOST"
                                   : " ***WARNING***NUZTOP IS 2 AND SPECIFIED",
               " LAYER FOR", place, " IS INACTIVE.");
  list_line(" UNSATURATED FLOW WILL NOT BE ADDED TO AN ACTIVE LAYER-- SUGGEST CHANGING ",
            "NUZTOP TO 3");
}

/// Water without a cell to go to is lost, which every time step tells anew.
void list_lost_columns(const GRIDDATA& grid, const UZFDATA& uzf) {
  RepeatedWarning lost;
  // Relies on the layers that finish_columns has just chosen. A column's number is also that of
  // its cell in layer 1, which is why cell_at gives its row and column.
  for (const UzfColumn& column : uzf.columns)
    if (receiving_cell(grid, uzf, column) == 0)
      lost.note([&] { warn_of_lost_water(uzf.NUZTOP, grid.cell_at(column.number)); });
  lost.finish("COLUMNS");
}

// --- Cell-by-cell records ---

/// Puts a value for each column into BUFF, at the cell that receives the column's water or feeds
/// its roots, and returns the layers of these cells. Columns outside the unsaturated zone name the
/// layer `outside`.
template <class Value>
Array2<int> fill_buffer(GRIDDATA& grid, const UZFDATA& uzf, int outside, bool of_roots,
                        Value value) {
  // Cells that receive nothing have to read 0, and the last term is still in BUFF.
  std::fill(grid.BUFF.begin(), grid.BUFF.end(), 0.0F);
  Array2<int> layers(grid.NCOLS, grid.NROWS);
  std::fill(layers.begin(), layers.end(), outside);
  for (const UzfColumn& column : uzf.columns) {
    int cell = receiving_cell(grid, uzf, column);
    // The test for a receiving cell comes first: rooted_cell returns the larger of two numbers and
    // would hide the 0 that means there is none.
    if (cell > 0 && of_roots) cell = rooted_cell(grid, uzf, column);
    // A column without a receiving cell names layer 1, and its value isn't written.
    layers.flat()(column.number) = cell > 0 ? grid.cell_at(cell).layer : 1;
    if (cell > 0) grid.BUFF.flat()(cell) = float(value(column.flows));
  }
  return layers;
}

void save_records(GRIDDATA& grid, const UZFDATA& uzf, const StepTime& time, int ICBCFL) {
  // The sign of a unit just selects what the record of evapotranspiration holds, so the file is
  // addressed by the absolute value.
  const int full = std::abs(uzf.IUZFCBU1), compact = std::abs(uzf.IUZFCBU2);
  if (ICBCFL == 0 || (full == 0 && compact == 0)) return;
  // Both ways of saving write what BUFF holds at that moment, so each term has to be filled in
  // right before it is saved.
  const auto save_full = [&](const char* term) {
    if (full != 0) UBUDSV(time, term, full, grid.BUFF);
  };
  const auto save_compact = [&](const char* term, View2<const int> layers) {
    if (compact != 0) UBDSV3(time, term, compact, grid.BUFF, layers, uzf.NUZTOP == top_layer);
  };
  // A negative unit asks for what roots take from the soil as well.
  const auto fill_et = [&](int unit) {
    // Negative, because this water leaves the ground. With uptakes of 3 from ground water and 2
    // from the soil, the record holds -3 for a positive unit and -5 for a negative one.
    return fill_buffer(grid, uzf, 1, true, [unit](const SoilWater& flows) {
      return -flows.ground_water_uptake - (unit < 0 ? flows.uptake : 0);
    });
  };
  if (uzf.IUZFETOPT > 0) {
    // BUFF is filled once for each form, as the two units may differ in sign and then ask for
    // different sums. The argument is evaluated before the call, so BUFF is ready when it is
    // saved.
    save_compact(uzf.IUZFCBU2 < 0 ? ALL_ET : GROUND_WATER_ET, fill_et(uzf.IUZFCBU2));
    fill_et(uzf.IUZFCBU1);
    save_full(uzf.IUZFCBU1 < 0 ? ALL_ET : GROUND_WATER_ET);
  }
  const auto save = [&](const char* term, bool in_compact_form, auto value) {
    const Array2<int> layers = fill_buffer(grid, uzf, grid.NLAYS, false, value);
    save_full(term);
    if (in_compact_form) save_compact(term, layers);
  };
  // Infiltration is left out of the compact form when a full record is written and ICBCFL is 2.
  save("    UZF INFILTR.", full == 0 || ICBCFL != 2,
       [](const SoilWater& flows) { return flows.infiltration; });
  save(RECHARGE, true, [](const SoilWater& flows) { return flows.recharge; });
  // Seepage is kept as a positive amount and changes its sign here, since it leaves the ground
  // water.
  save(LEAKAGE, true, [](const SoilWater& flows) { return -flows.seepage; });
}

// --- The budget of the unsaturated zone ---

/// A value with a sign has room for one digit less.
constexpr double LARGEST_SIGNED = 9.99999E+10;

void list_term(const char* term, double volume, double rate) {
  const auto value = [](double x) {
    return x < 0 ? budget_value(x, LARGEST_SIGNED) : budget_value(x);
  };
  list_line("    ", term, " =", value(volume), "      ", term, " =", value(rate));
}

// Prints the title twice, over the volumes and over the rates. The two widths depend on its
// length: 10 + 4 + 37 for OUT: and 10 + 8 + 33 for STORAGE: both put the second title after 51
// characters.
void list_part(const char* title, std::size_t margin, std::size_t between) {
  const std::string rule = dashes(std::string_view(title).size());
  list_line(" ");
  list_line(blanks(margin), title, blanks(between), title);
  list_line(blanks(margin), rule, blanks(between), rule);
}

// Water that goes into storage counts as going out, and water released from it as coming in. With
// uptake 3 and recharge 5, an infiltration of 10 and a change of 2 give 10 on both sides; an
// infiltration of 4 and a change of -4 give 8 on both.
double discrepancy(const SoilWater& water) {
  const double change = water.storage_change, out = water.uptake + water.recharge;
  return percent_discrepancy(water.infiltration - std::min(change, 0.0),
                             out + std::max(change, 0.0));
}

void list_budget(const SoilWater& volumes, const SoilWater& rates, const StepTime& time) {
  list_line(" ");
  list_line();
  list_line("UNSATURATED ZONE PACKAGE VOLUMETRIC BUDGET FOR  TIME STEP ", integer(time.KSTEP, 4),
            " STRESS PERIOD ", integer(time.KPERIOD, 4));
  list_line("  ", dashes(78));
  for (int i = 0; i < 2; ++i) list_line();
  list_line(" ");
  list_line("     CUMULATIVE VOLUMES      L**3       RATES FOR THIS TIME STEP      L**3/T");
  list_line("     ", dashes(18), blanks(17), dashes(24));
  list_line();
  list_line(blanks(11), "IN:", blanks(38), "IN:");
  list_line(blanks(11), "---", blanks(38), "---");
  list_term("    INFILTRATION", volumes.infiltration, rates.infiltration);
  list_part("OUT:", 10, 37);
  // In spite of the label, this is what roots take from the soil; uptake of ground water is no
  // part of this budget.
  list_term(ALL_ET, volumes.uptake, rates.uptake);
  list_term(RECHARGE, volumes.recharge, rates.recharge);
  const auto difference = [](const SoilWater& water) {
    // What is left is the change in storage, so a balanced budget shows that here, and not 0.
    return water.infiltration - water.uptake - water.recharge;
  };
  list_total("IN - OUT =", 12, 14, {difference(volumes), difference(rates)}, LARGEST_SIGNED);
  list_part("STORAGE:", 10, 33);
  list_term("  STORAGE CHANGE", volumes.storage_change, rates.storage_change);
  list_line(" ");
  list_line(" PERCENT DISCREPANCY IS DIFFERENCE BETWEEN IN-OUT MINUS CHANGE IN STORAGE ");
  list_line(" DIVIDED BY THE AVERAGE OF IN AND OUT TIMES 100");
  list_line(" ");
  list_line(" PERCENT DISCREPANCY =", fixed(discrepancy(volumes), 15, 2),
            "     PERCENT DISCREPANCY =", fixed(discrepancy(rates), 15, 2));
  for (int i = 0; i < 3; ++i) list_line();
}

}  // namespace

// Must run once for each time step, as it adds to the volumes. finish_columns comes first because
// the warnings, records and sums below read the layers and flows it leaves in the columns.
void GWF2UZF1BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BASDATA& bas = select<BASDATA>(GRIDNUM);
  UZFDATA& uzf = select<UZFDATA>(GRIDNUM);
  finish_columns(grid, uzf, KPERIOD);
  list_lost_columns(grid, uzf);
  // add accumulates, so the rates of the last time step have to go first.
  uzf.rates = {};
  for (const UzfColumn& column : uzf.columns) uzf.rates.add(column.flows);
  // Flows are rates; the length of the time step makes volumes of them.
  uzf.volumes.add(uzf.rates, double(bas.DELT));

  const StepTime time = step_time(bas, KSTEP, KPERIOD);
  save_records(grid, uzf, time, bas.ICBCFL);
  // The model's budget is that of the ground water: recharge enters it, uptake and seepage leave
  // it. Infiltration and uptake from the soil show up in the separate budget alone.
  add_budget_term(bas, RECHARGE, uzf.rates.recharge, 0);
  add_budget_term(bas, GROUND_WATER_ET, 0, uzf.rates.ground_water_uptake);
  add_budget_term(bas, LEAKAGE, 0, uzf.rates.seepage);
  // With an IUZFOPT of 0 water passes straight to the water table, so there is no soil storage to
  // account for.
  if (uzf.IUZFOPT > 0 && bas.IBUDPRINT > 0) list_budget(uzf.volumes, uzf.rates, time);
  write_gages(uzf);
}
