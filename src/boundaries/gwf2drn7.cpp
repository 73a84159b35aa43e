/*
 * Runs drains as a plain list package: the table of constants and drain_term go to the shared list
 * routines, which read, formulate and report the entries kept in DRNDATA.
 */
#include "boundaries/gwf2drn7.hpp"

#include "utilities/file_types.hpp"

namespace {

constexpr ListKind DRAINS = [] {
  ListKind kind;
  kind.file_type = DRN;
  kind.package = kind.parameter_type = "DRN";
  // The scaled value stays the fifth, so multipliers change a drain's conductance and leave its
  // elevation alone.
  kind.has_conductance = true;
  kind.banner = "DRN -- DRAIN PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ";
  kind.maximum = "ACTIVE DRAINS";
  kind.auxiliary = kind.not_printed = "DRAIN";
  kind.parameters = "Drain parameters";
  kind.factors_label = "DRAIN NO.  LAYER   ROW   COL     DRAIN EL.  STRESS FACTOR";
  kind.values_label = "DRAIN NO.  LAYER   ROW   COL     DRAIN EL.  CONDUCTANCE";
  kind.reused = kind.count = kind.count_of_one = "DRAINS";
  kind.too_many = "THE NUMBER OF ACTIVE DRAINS (";
  kind.limit = ") IS GREATER THAN MXACTD(";
  kind.term = "          DRAINS";
  kind.entry = "DRAIN ";
  kind.only_takes_water = true;
  return kind;
}();

}  // namespace

void GWF2DRN7AR(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_file(DRAINS, create<DRNDATA>(GRIDNUM).DRNLIST);
}

void GWF2DRN7RP(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_period(DRAINS, select<DRNDATA>(GRIDNUM).DRNLIST);
}

void GWF2DRN7FORM(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  // Value 0, the elevation, is the bend. At elevation 10 and conductance 2, a head of 12 loses 2 *
  // (12 - 10) = 4, and one of 10 or less loses nothing.
  formulate_list<drain_term>(select<DRNDATA>(GRIDNUM).DRNLIST, 0);
}

void GWF2DRN7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  report_list<drain_term>(DRAINS, select<DRNDATA>(GRIDNUM).DRNLIST, KSTEP, KPERIOD);
}
