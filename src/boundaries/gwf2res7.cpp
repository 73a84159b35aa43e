/*
 * Turns the stages of reservoirs into leakage through their beds, for the flow equations and for
 * the budget. Setup settles first which columns belong to a reservoir, since the readers of layers
 * and beds and the tables visit only those. Each stress period gives a reservoir a start and an
 * end stage; GWF2RES7AD interpolates between them into RESSTAGE, so it must run before the
 * equations are formed or the budget is taken in a time step. Both of these go through
 * for_each_flooded_cell and so follow one rule for what is flooded. Areas and volumes are worked
 * out for printing alone.
 */
#include "boundaries/gwf2res7.hpp"

#include <algorithm>
#include <limits>
#include <string>
#include <vector>

#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

/// Its first record stands in fixed columns, whatever the other packages read.
void read_options(int unit, RESDATA& res) {
  const InputLine line = read_record(unit);
  res.NRESV = integer_field(line, 1, 10);
  res.RESCBUNIT = integer_field(line, 11, 10);
  res.RESOPT = integer_field(line, 21, 10);
  res.RESPRINT = integer_field(line, 31, 10);
  res.RESNPTS = integer_field(line, 41, 10);
  // The count sizes the arrays of stages and bounds every loop over reservoirs, so it is checked
  // before anything is allocated.
  if (res.NRESV < 1) bad_input(line, "ABORTING, NUMBER OF RESERVOIRS LESS THAN 1...");
  list_line(" TOTAL NUMBER OF RESERVOIRS: ", integer(res.NRESV, 3));
  if (res.RESCBUNIT > 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE RECORDED ON UNIT", integer(res.RESCBUNIT, 3));
  look_for_flow_file(res.RESCBUNIT, "RES");
  // Later code compares RESOPT with single options and has no branch for an unknown code, so one
  // out of range must stop here.
  if (res.RESOPT < top_layer || res.RESOPT > highest_active)
    bad_input(line, "ILLEGAL OPTION CODE. SIMULATION ABORTING");
  print_option(res.RESOPT, "RESERVOIR CONNECTED TO");
  if (res.RESPRINT > 0)
    list_line(" RESERVOIR HEADS, AREAS, AND VOLUMES WILL BE PRINTED EACH TIME STEP");
  if (res.RESNPTS < 1)
    list_line(" Table of reservoir areas and volumes will not be calculated.");
  else
    list_line(integer(res.RESNPTS, 5),
              " points will be used in constructing table of reservoir areas and volumes.");
}

/// Calls action(column, row, reservoir) for each column of the grid that belongs to one.
template <class Action>
void for_each_column(const RESDATA& res, Action action) {
  for (int row = 1; row <= res.RESLOC.extent(2); ++row)
    for (int column = 1; column <= res.RESLOC.extent(1); ++column) {
      const int reservoir = res.RESLOC(column, row);
      // Numbers outside 1 to NRESV are passed over, so actions may index arrays of reservoirs
      // without a check of their own.
      if (reservoir >= 1 && reservoir <= res.NRESV) action(column, row, reservoir);
    }
}

/// A column whose top cell is inactive or has a specified head belongs to no reservoir.
void read_locations(int unit, const GRIDDATA& grid, RESDATA& res) {
  UREADI2D(res.RESLOC, "      RESERVOIR LOCATION", 1, unit);
  OddCells unknown("CELLS OF RESERVOIRS WITH A NUMBER ABOVE THEIR COUNT, WHICH LEAK NOTHING");
  for (std::ptrdiff_t i = 0; i < res.RESLOC.size(); ++i) {
    // The top layer comes first in IBOUND, so i finds the top cell of the same column. Clearing
    // comes before the next test: a number that is too high isn't reported where the top cell is
    // not active.
    if (grid.IBOUND.data()[i] <= 0) res.RESLOC.data()[i] = 0;
    if (res.RESLOC.data()[i] > res.NRESV) unknown.note(int(i) + 1);
  }
  unknown.warn();
  Array1<int> cells(res.NRESV);
  for_each_column(res, [&cells](int, int, int reservoir) { ++cells(reservoir); });
  for (int r = 1; r <= res.NRESV; ++r) {
    // Every reservoir has at least one column after this. print_tables relies on it to find a
    // lowest and a highest land for each.
    if (cells(r) == 0)
      bad_input(unit, "NO ACTIVE CELLS FOUND FOR RESERVOIR ", integer(r, 2), ".  ABORTING...");
    list_line(" NUMBER OF CELLS IN RESERVOIR ", integer(r, 2), ":", integer(cells(r), 6));
  }
}

/// Columns outside the reservoirs may name any layer.
void read_layers(int unit, const GRIDDATA& grid, RESDATA& res) {
  // The file gives a layer for every column, so it is read into a separate array. Copying only
  // columns of reservoirs leaves the others at the value from top_layers, and check_layers never
  // sees what the file holds there.
  Array2<int> layers(grid.NCOLS, grid.NROWS);
  UREADI2D(layers, "   RESERVOIR LAYER INDEX", 0, unit);
  for_each_column(res,
                  [&](int column, int row, int) { res.RESLAY(column, row) = layers(column, row); });
  check_layers(res.RESLAY, "RESLAY", 1, unit);
}

/// Reads the bed's conductivity and thickness, and keeps its conductance and bottom.
void read_bed(int unit, const GRIDDATA& grid, RESDATA& res) {
  UREADR2D(res.RESLAND, "RESERVOIR LAND SURF ELEV", 1, unit);
  UREADR2D(res.RESBEDK, "  RES. BED VERT HYD COND", 1, unit);
  UREADR2D(res.RESBEDTHK, " RESERVOIR BED THICKNESS", 1, unit);
  for_each_column(res, [&](int column, int row, int) {
    const float thickness = res.RESBEDTHK(column, row);
    // Tested before the division below; a thickness of 0 would give an endless conductance.
    if (thickness <= 0)
      bad_input(unit, "RESERVOIR BED THICKNESS IS NOT ABOVE 0 IN COLUMN", integer(column, 4),
                "  ROW", integer(row, 4), "  :", general(double(thickness), 12, 4));
    float& conductance = res.RESBEDK(column, row);
    // Conductivity times the cell's area over the thickness: 0.1 in a cell of 100 by 200 under a
    // bed 2 thick gives 1000. The result replaces the conductivity, so this must run once for each
    // reading.
    conductance = conductance * grid.DELC(row) * grid.DELR(column) / thickness;
    // The thickness gives way to the elevation of the bottom: land at 50 and a bed 2 thick give
    // 48. Columns outside the reservoirs keep the values as read, which no flow uses.
    res.RESBEDTHK(column, row) = res.RESLAND(column, row) - thickness;
  });
}

/// What a reservoir holds.
struct Filling {
  double area = 0, volume = 0;
};

/// What every reservoir holds at its stage.
std::vector<Filling> fillings(const GRIDDATA& grid, const RESDATA& res, View1<const float> stages) {
  std::vector<Filling> all(std::size_t(res.NRESV));
  for_each_column(res, [&](int column, int row, int reservoir) {
    const double depth = double(stages(reservoir)) - double(res.RESLAND(column, row));
    // Land at or above the stage is dry and adds neither area nor volume. With a stage of 12 and
    // cells of area 100 at 10, 11 and 12, the area is 200 and the volume 200 + 100 = 300.
    if (depth <= 0) return;
    const double area = grid.area(column, row);
    all[std::size_t(reservoir - 1)].area += area;
    all[std::size_t(reservoir - 1)].volume += area * depth;
  });
  return all;
}

/// Prints the volume and the area of each reservoir at stages from its lowest to its highest land.
void print_tables(const GRIDDATA& grid, const RESDATA& res) {
  Array1<float> stages(res.NRESV), highest(res.NRESV), step(res.NRESV);
  // Extreme starting values let the first column of each reservoir replace them, whatever the sign
  // of its elevation.
  std::fill(stages.begin(), stages.end(), std::numeric_limits<float>::max());
  std::fill(highest.begin(), highest.end(), std::numeric_limits<float>::lowest());
  for_each_column(res, [&](int column, int row, int reservoir) {
    const float land = res.RESLAND(column, row);
    stages(reservoir) = std::min(stages(reservoir), land);
    highest(reservoir) = std::max(highest(reservoir), land);
  });
  std::vector<std::string> tables;
  for (int r = 1; r <= res.NRESV; ++r) {
    // Land from 10 to 20 and 5 points give steps of 2, so the rows stand at 10, 12, 14, 16, 18 and
    // 20. Without points the step is never used.
    step(r) = (highest(r) - stages(r)) / float(res.RESNPTS);
    // At the lowest land no column has any depth, so the first row is zero without a calculation.
    tables.push_back(" " + std::string(exponent_unscaled(double(stages(r)), 10, 5)) + blanks(11) +
                     "0.0" + blanks(11) + "0.0");
  }
  for (int k = 1; k <= res.RESNPTS; ++k) {
    // All reservoirs rise together, so one pass over the grid fills a row in every table. The text
    // is gathered in tables because it is printed one reservoir at a time.
    for (int r = 1; r <= res.NRESV; ++r) stages(r) += step(r);
    const std::vector<Filling> held = fillings(grid, res, stages);
    for (int r = 1; r <= res.NRESV; ++r) {
      const Filling& filling = held[std::size_t(r - 1)];
      tables[std::size_t(r - 1)]
          .append("\n ")
          .append(exponent_unscaled(double(stages(r)), 10, 5))
          .append(exponent_unscaled(filling.volume, 14, 5))
          .append(exponent_unscaled(filling.area, 14, 5));
    }
  }
  for (int r = 1; r <= res.NRESV; ++r) {
    list_line(" STAGE-VOLUME TABLE FOR RESERVOIR", integer(r, 2));
    list_line("      STAGE       VOLUME         AREA");
    list_line("   ", dashes(36));
    list_line(tables[std::size_t(r - 1)]);
    if (res.RESNPTS > 0) list_line("  ");
  }
}

// Takes the stages from RESSTAGE, so they must already be those of this time step.
void print_conditions(const GRIDDATA& grid, const RESDATA& res, int KSTEP, int KPERIOD) {
  list_line(" ");
  list_line(" RESERVOIR CONDITIONS FOR STRESS PERIOD ", integer(KPERIOD, 3), ", STEP ",
            integer(KSTEP, 3), " TIME ", exponent_unscaled(current<BASDATA>().TOTTIME, 12, 5));
  list_line("  RESERVOIR   HEAD", blanks(9), "AREA", blanks(8), "VOLUME");
  list_line("  ", dashes(46));
  const std::vector<Filling> held = fillings(grid, res, res.RESSTAGE);
  for (int r = 1; r <= res.NRESV; ++r) {
    const Filling& filling = held[std::size_t(r - 1)];
    list_line("   ", integer(r, 5), "   ", exponent_unscaled(double(res.RESSTAGE(r)), 12, 5),
              exponent_unscaled(filling.area, 12, 5), exponent_unscaled(filling.volume, 12, 5));
  }
}

}  // namespace

void GWF2RES7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  RESDATA& res = create<RESDATA>(GRIDNUM);
  const int unit = grid.unit_of(RES);
  list_line();
  list_line(" RES7 -- RESERVOIR PACKAGE, VERSION 7, 2/28/2006 INPUT READ FROM UNIT",
            integer(unit, 3));
  read_options(unit, res);
  res.RESLOC.allocate(grid.NCOLS, grid.NROWS);
  // This choice stands for the option of the top layer. read_layers replaces it for given layers,
  // and for_each_flooded_cell searches anew when the highest active cell is wanted.
  res.RESLAY = top_layers(grid);
  res.RESLAND.allocate(grid.NCOLS, grid.NROWS);
  res.RESBEDK.allocate(grid.NCOLS, grid.NROWS);
  res.RESBEDTHK.allocate(grid.NCOLS, grid.NROWS);
  res.RESSTAGE.allocate(res.NRESV);
  res.RESPERSTG.allocate(2, res.NRESV);
  // Must come before the readers of layers and beds: until RESLOC is filled, for_each_column can't
  // tell which columns to visit.
  read_locations(unit, grid, res);
  if (res.RESOPT == given_layer) read_layers(unit, grid, res);
  read_bed(unit, grid, res);
  print_tables(grid, res);
}

// Reads one record for each reservoir in the order of their numbers, with the start stage in the
// first ten columns and the end stage in the next ten. The record carries no reservoir number, so
// its place alone decides.
void GWF2RES7RP(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(RES);
  RESDATA& res = select<RESDATA>(GRIDNUM);
  for (int r = 1; r <= res.NRESV; ++r) {
    const InputLine line = read_record(unit);
    res.RESPERSTG(1, r) = real_field(line, 1, 10);
    res.RESPERSTG(2, r) = real_field(line, 11, 10);
  }
}

void GWF2RES7AD(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BASDATA& bas = select<BASDATA>(GRIDNUM);
  RESDATA& res = select<RESDATA>(GRIDNUM);
  const float PERLEN = grid.PERLEN(KPERIOD);
  // The share of the stress period that has passed. A period without length takes 1, which gives
  // the end stage and avoids dividing by zero.
  const float part = PERLEN > 0 ? float(bas.PERTIME) / PERLEN : 1.0F;
  for (int r = 1; r <= res.NRESV; ++r) {
    const float start = res.RESPERSTG(1, r), end = res.RESPERSTG(2, r);
    // From 10 to 16 with 5 of 20 time units passed, the share is 0.25 and the stage 11.5.
    res.RESSTAGE(r) = start + (end - start) * part;
  }
  if (res.RESPRINT > 0) print_conditions(grid, res, KSTEP, KPERIOD);
}

// The terms depend on the present heads, through bed_leakage and, for the highest active cell,
// through the choice of layer. They therefore hold only for the heads at the time of the call.
void GWF2RES7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for_each_flooded_cell(grid, select<RESDATA>(GRIDNUM),
                        [&](int cell, const BoundaryTerm& term) { add_term(grid, cell, term); });
}

void GWF2RES7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  RESDATA& res = select<RESDATA>(GRIDNUM);
  FlowReport report(" RESERV. LEAKAGE", res.RESCBUNIT, KSTEP, KPERIOD, CompactForm::array);
  for_each_flooded_cell(grid, res, [&](int cell, const BoundaryTerm& term) {
    // The term is built anew from the present head and evaluated at that same head, so the flow
    // doesn't rest on terms kept from GWF2RES7FORM.
    report.add(cell, term.flow(grid.HNEW.flat()(cell)));
  });
  report.save_array();
  report.book();
}
