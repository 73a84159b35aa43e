/*
 * Describes wells to the shared list routines and hands them the reading, the equations and the
 * budget, with well_term as the one rule for flow. A grid whose list has no room for wells has the
 * package switched off during setup. The rates of wells in dry cells can also be summed, to
 * explain heads that don't settle.
 */
#include "boundaries/gwf2wel7.hpp"

#include "utilities/file_types.hpp"

namespace {

constexpr ListKind WELLS = [] {
  ListKind kind;
  kind.file_type = WEL;
  kind.package = "WEL";
  kind.parameter_type = "Q";
  // The rate follows layer, row and column, so it is the fourth value and the only one that
  // factors scale.
  kind.values = kind.first_scaled = kind.last_scaled = 4;
  kind.banner = "WEL -- WELL PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ";
  kind.maximum = "ACTIVE WELLS";
  kind.auxiliary = kind.not_printed = "WELL";
  kind.parameters = "Well parameters";
  kind.factors_label = "WELL NO.  LAYER   ROW   COL   STRESS FACTOR";
  kind.values_label = "WELL NO.  LAYER   ROW   COL   STRESS RATE";
  kind.reused = kind.count = "WELLS";
  kind.count_of_one = "WELL ";
  kind.too_many = "THE NUMBER OF ACTIVE WELLS (";
  kind.limit = ") IS GREATER THAN MXACTW(";
  kind.term = "           WELLS";
  kind.entry = "WELL ";
  return kind;
}();

}  // namespace

void GWF2WEL7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BoundaryList& wells = create<WELDATA>(GRIDNUM).WELLIST;
  read_list_file(WELLS, wells);
  if (wells.IPARBEG > 1) return;
  list_line(" Deactivating the Well Package because MXACTW=0");
  switch_off(grid, WEL);
}

void GWF2WEL7RP(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_period(WELLS, select<WELDATA>(GRIDNUM).WELLIST);
}

void GWF2WEL7FORM(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  formulate_list<well_term>(select<WELDATA>(GRIDNUM).WELLIST);
}

void GWF2WEL7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  report_list<well_term>(WELLS, select<WELDATA>(GRIDNUM).WELLIST, KSTEP, KPERIOD);
}

double wanted_from_dry_cells(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BoundaryList& wells = select<WELDATA>(GRIDNUM).WELLIST;
  const BASDATA& bas = select<BASDATA>(GRIDNUM);
  double wanted = 0;
  // Pumping rates are negative, so subtracting makes the sum positive: -50 and -30 in dry cells
  // give 80. A well that injects 20 into a dry cell would lower this to 60.
  for (int l = 1; l <= wells.NACTIVE; ++l)
    if (has_run_dry(grid, bas, wells.cells(l))) wanted -= double(*wells.values(l));
  return wanted;
}
