/*
 * Takes water from one cell of each column, at a rate that depends on the head's depth below a
 * surface. GWF2EVT7AR must come first: it reads the options and allocates the arrays that
 * GWF2EVT7RPSS fills. GWF2EVT7FORM runs in each iteration and may move the loss to another layer
 * before it adds the terms; GWF2EVT7BUDG then reports with the layers that the last such call left
 * in IEVT.
 */
#include "boundaries/gwf2evt7.hpp"

#include <algorithm>
#include <vector>

#include "boundaries/areal.hpp"
#include "boundaries/evapotranspiration.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/package_records.hpp"
#include "utilities/parameters.hpp"
#include "utilities/words.hpp"

namespace {

constexpr ArealRates RATES{
    {"EVTR", " EVAPOTRANSPIRATION RATE"}, "EVT", " Evapotranspiration parameters", "GWF2EVT7RPSS"};
constexpr ArealArray SURFACE{"SURF", "              ET SURFACE"};
constexpr ArealArray DEPTH{"EXDP", "        EXTINCTION DEPTH"};
constexpr ArealArray LAYERS{"IEVT", "          ET LAYER INDEX"};

/// Cells may have drained or filled since the last iteration.
void choose_cells(const GRIDDATA& grid, EVTDATA& evt) {
  // With the other options the layers stay as GWF2EVT7AR or GWF2EVT7RPSS set them.
  if (evt.NEVTOP != highest_active) return;
  for (int column = 1; column <= int(evt.IEVT.size()); ++column) {
    int& layer = evt.IEVT.data()[column - 1];
    // The elevation at which the loss ends: a surface at 50 with an extinction depth of 4 gives
    // 46.
    const double lowest = double(evt.SURF.data()[column - 1]) - double(evt.EXDP.data()[column - 1]);
    // The layer found last time goes into the search, so the result can depend on the iteration
    // before. A result below 1 becomes layer 1, which keeps IEVT a valid layer number.
    layer = std::max(rooted_layer(grid, column, lowest, layer), 1);
  }
}

}  // namespace

BoundaryTerm term_of_column(const EVTDATA& evt, int column, double head) {
  const int i = column - 1;
  return evapotranspiration(double(evt.EVTR.data()[i]), double(evt.SURF.data()[i]),
                            double(evt.EXDP.data()[i]), head);
}

void GWF2EVT7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  EVTDATA& evt = create<EVTDATA>(GRIDNUM);
  const int unit = grid.unit_of(EVT);
  list_line();
  list_line(" EVT -- EVAPOTRANSPIRATION PACKAGE, VERSION 7, 5/2/2005");
  list_line(blanks(9), "INPUT READ FROM UNIT ", integer(unit, 4));
  InputLine line = USKIPCMT(unit);
  // The number of parameters must be taken from the line first; the option and the unit are then
  // read from the same line.
  evt.EVTNPAR = UPARARRNP(line);
  evt.NEVTOP = next_package_integer(line);
  evt.EVTCBUNIT = next_package_integer(line);
  if (evt.NEVTOP < top_layer || evt.NEVTOP > highest_active)
    bad_input(line, "ILLEGAL ET OPTION CODE (NEVTOP = ", integer(evt.NEVTOP, 5),
              ") -- SIMULATION ABORTING");
  print_option(evt.NEVTOP, "EVAPOTRANSPIRATION FROM", evt.EVTCBUNIT);
  look_for_flow_file(evt.EVTCBUNIT, "EVT");
  evt.EVTR.allocate(grid.NCOLS, grid.NROWS);
  evt.EXDP.allocate(grid.NCOLS, grid.NROWS);
  evt.SURF.allocate(grid.NCOLS, grid.NROWS);
  evt.IEVT = top_layers(grid);
  read_areal_parameters(RATES, evt.EVTNPAR, unit);
}

void GWF2EVT7RPSS(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(EVT);
  EVTDATA& evt = select<EVTDATA>(GRIDNUM);
  const bool reads_layers = evt.NEVTOP == given_layer;
  // The fourth flag is asked for only when layers are given, and flags[3] is used under the same
  // condition. The arrays must be read in the order below, which is that of the file.
  const std::vector<int> flags = read_period_integers(unit, reads_layers ? 4 : 3);
  read_areal_array(evt.SURF, SURFACE, flags[0], unit);
  read_areal_rates(evt.EVTR, RATES, flags[1], evt.EVTNPAR, evt.EVTPRTCODE, unit);
  read_areal_array(evt.EXDP, DEPTH, flags[2], unit);
  if (reads_layers) read_areal_layers(evt.IEVT, LAYERS, flags[3], 1, unit);
}

void GWF2EVT7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  EVTDATA& evt = select<EVTDATA>(GRIDNUM);
  // Must come before the terms are added, or they would go to cells chosen from the heads of an
  // earlier iteration.
  choose_cells(grid, evt);
  add_evapotranspiration(grid, evt, evt.IEVT, evt.SURF, evt.EXDP);
}

Imbalance GWF2EVT7IMBALANCE(int GRIDNUM) {
  return imbalance_of_lines(select<GRIDDATA>(GRIDNUM), select<EVTDATA>(GRIDNUM));
}

void GWF2EVT7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  EVTDATA& evt = select<EVTDATA>(GRIDNUM);
  evt.flooded.end_step();
  FlowReport report("              ET", evt.EVTCBUNIT, KSTEP, KPERIOD, CompactForm::layers);
  report_evapotranspiration(report, grid, evt, evt.IEVT, evt.NEVTOP);
}
