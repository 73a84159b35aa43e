/*
 * Takes water from at most one cell of each column, at a rate that falls with depth along ETSNSEG
 * joined lines. GWF2ETS7ALP must run first, since it reads the options that size the arrays and
 * decide what GWF2ETS7RPSS expects in the file. From that data term_of_column makes a term that is
 * linear in the head. GWF2ETS7FORM, GWF2ETS7IMBALANCE and GWF2ETS7BUDG work on the same ETSDATA
 * through routines that the EVT package uses, too.
 */
#include "boundaries/gwf2ets7.hpp"

#include <algorithm>
#include <vector>

#include "boundaries/areal.hpp"
#include "boundaries/evapotranspiration.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/package_records.hpp"
#include "utilities/parameters.hpp"
#include "utilities/words.hpp"

namespace {

constexpr ArealRates RATES{{"ETSR", " EVAPOTRANS. RATE (ETSR)"},
                           "ETS",
                           " Evapotranspiration segments parameters",
                           "GWF2ETS7RPSS"};
constexpr ArealArray SURFACE{"ETSS", "       ET SURFACE (ETSS)"};
constexpr ArealArray DEPTH{"ETSX", " EXTINCTION DEPTH (ETSX)"};
constexpr ArealArray LAYERS{"IETS", "   ET LAYER INDEX (IETS)"};

void read_options(InputLine line, ETSDATA& ets) {
  ets.ETSOPT = next_package_integer(line);
  ets.ETSCBUNIT = next_package_integer(line);
  ets.ETSNPAR = std::max(next_package_integer(line), 0);
  ets.ETSNSEG = next_package_integer(line);
  if (ets.ETSOPT != top_layer && ets.ETSOPT != given_layer)
    bad_input(line, "ILLEGAL ET OPTION CODE. SIMULATION ABORTING");
  print_option(ets.ETSOPT, "EVAPOTRANSPIRATION FROM", ets.ETSCBUNIT);
  look_for_flow_file(ets.ETSCBUNIT, "ETS");
  print_array_parameter_count(ets.ETSNPAR);
  if (ets.ETSNSEG < 1)
    bad_input(line,
              "ERROR: EVAPOTRANSPIRATION RATE FUNCTION MUST CONTAIN AT\n"
              " LEAST ONE SEGMENT -- STOP EXECUTION (GWF2ETS7ALP)");
  if (ets.ETSNSEG == 1)
    list_line(" EVAPOTRANSPIRATION RATE FUNCTION IS LINEAR");
  else
    list_line(" ", integer(ets.ETSNSEG, 5), " SEGMENTS DEFINE EVAPOTRANSPIRATION RATE FUNCTION");
}

// One flag governs both arrays at all intersections: if they are kept, nothing is read. Otherwise
// the file alternates between them, with one pair for each of the ETSNSEG - 1 intersections.
void read_intersections(ETSDATA& ets, int flag, int unit) {
  if (keeps_array("PXDP AND PETM", flag)) return;
  for (int k = 1; k < ets.ETSNSEG; ++k) {
    list_line();
    list_line(" PXDP AND PETM ARRAYS FOR INTERSECTION ", integer(k, 4), " OF HEAD/ET RELATION:");
    UREADR2D(ets.PXDP.slice(k), "EXTINCT. DEP. PROPORTION", 0, unit);
    UREADR2D(ets.PETM.slice(k), "      ET RATE PROPORTION", 0, unit);
  }
}

/// Where two lines meet, as parts of the extinction depth and of the full rate.
struct Intersection {
  double depth, rate;
};

// The end of the last segment is fixed at the full extinction depth and rate 0, so it is not
// stored and must be answered before the arrays are touched. The others lie one whole layer of
// columns apart: with 50 columns, segment 2 of column 7 is at place 50 + 6 = 56.
Intersection end_of_segment(const ETSDATA& ets, int segment, int column) {
  if (segment == ets.ETSNSEG) return {1, 0};
  const std::ptrdiff_t place = (segment - 1) * ets.ETSR.size() + column - 1;
  return {double(ets.PXDP.data()[place]), double(ets.PETM.data()[place])};
}

}  // namespace

BoundaryTerm term_of_column(const ETSDATA& ets, int column, double head) {
  const int i = column - 1;
  const double rate = double(ets.ETSR.data()[i]), surface = double(ets.ETSS.data()[i]),
               extinction = double(ets.ETSX.data()[i]);
  const double below = surface - head;
  // Outside the sloping part, and with a single line, the segments make no difference, so the
  // linear function serves. What remains has a depth strictly between 0 and the extinction depth,
  // which the search below relies on.
  if (ets.ETSNSEG == 1 || below <= 0 || below >= extinction)
    return evapotranspiration(rate, surface, extinction, head);

  // The last segment ends at the extinction depth, so one of them holds the head.
  Intersection top{0, 1}, bottom = end_of_segment(ets, 1, column);
  // Stops at the first segment whose end is not above the head. The head is then strictly below
  // the segment's top, so segments without length are passed over and the divisor of the slope is
  // not 0.
  for (int segment = 2; below > bottom.depth * extinction; ++segment) {
    top = bottom;
    bottom = end_of_segment(ets, segment, column);
  }
  // The loss is top.rate * rate at head_at_top and shrinks by slope for each unit that the head
  // falls. With rate 12, surface 100, extinction depth 8 and an intersection at depth 0.25 and
  // rate 0.5, a head of 95 is in segment 2: slope 6 / 6 = 1, head_at_top 98, second value 98 - 6 =
  // 92. The flow is 92 - 1 * 95 = -3, a loss of 3.
  const double slope = (top.rate - bottom.rate) * rate / ((bottom.depth - top.depth) * extinction);
  const double head_at_top = surface - top.depth * extinction;
  return {slope, slope * head_at_top - top.rate * rate};
}

void GWF2ETS7ALP(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  ETSDATA& ets = create<ETSDATA>(GRIDNUM);
  const int unit = grid.unit_of(ETS);
  list_line();
  list_line(" ETS7 -- EVAPOTRANSPIRATION SEGMENTS PACKAGE, VERSION 7, 2/28/2006");
  list_line(blanks(9), "INPUT READ FROM UNIT ", integer(unit, 4));
  read_options(USKIPCMT(unit), ets);
  ets.IETS = top_layers(grid);
  ets.ETSR.allocate(grid.NCOLS, grid.NROWS);
  ets.ETSX.allocate(grid.NCOLS, grid.NROWS);
  ets.ETSS.allocate(grid.NCOLS, grid.NROWS);
  // One slice for each inner end; a single segment leaves both arrays without slices.
  ets.PXDP.allocate(grid.NCOLS, grid.NROWS, ets.ETSNSEG - 1);
  ets.PETM.allocate(grid.NCOLS, grid.NROWS, ets.ETSNSEG - 1);
  read_areal_parameters(RATES, ets.ETSNPAR, unit);
}

void GWF2ETS7RPSS(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(ETS);
  ETSDATA& ets = select<ETSDATA>(GRIDNUM);
  const bool reads_layers = ets.ETSOPT == given_layer, has_segments = ets.ETSNSEG > 1;
  // With segments the flag of the layers is there, too, even when they are not read.
  const std::vector<int> flags = read_period_integers(unit, has_segments   ? 5
                                                            : reads_layers ? 4
                                                                           : 3);
  read_areal_array(ets.ETSS, SURFACE, flags[0], unit);
  read_areal_rates(ets.ETSR, RATES, flags[1], ets.ETSNPAR, ets.ETSPRTCODE, unit);
  read_areal_array(ets.ETSX, DEPTH, flags[2], unit);
  if (reads_layers) read_areal_layers(ets.IETS, LAYERS, flags[3], 0, unit);
  if (has_segments) read_intersections(ets, flags[4], unit);
}

void GWF2ETS7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  ETSDATA& ets = select<ETSDATA>(GRIDNUM);
  add_evapotranspiration(grid, ets, ets.IETS, ets.ETSS, ets.ETSX);
}

Imbalance GWF2ETS7IMBALANCE(int GRIDNUM) {
  return imbalance_of_lines(select<GRIDDATA>(GRIDNUM), select<ETSDATA>(GRIDNUM));
}

void GWF2ETS7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  ETSDATA& ets = select<ETSDATA>(GRIDNUM);
  ets.flooded.end_step();
  FlowReport report("     ET SEGMENTS", ets.ETSCBUNIT, KSTEP, KPERIOD, CompactForm::layers);
  report_evapotranspiration(report, grid, ets, ets.IETS, ets.ETSOPT);
}
