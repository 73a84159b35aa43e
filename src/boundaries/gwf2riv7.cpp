/*
 * Describes rivers to the shared list routines, which read, formulate and report them. RIVERS
 * steers the reading and the wording, while river_term gives the flow to both the equations and
 * the budget, so that they follow one rule. GWF2RIV7AR must run first for a grid, because it
 * creates the data that the other calls select.
 */
#include "boundaries/gwf2riv7.hpp"

#include "utilities/file_types.hpp"

namespace {

constexpr ListKind RIVERS = [] {
  ListKind kind;
  kind.file_type = RIV;
  kind.package = kind.parameter_type = "RIV";
  // Layer, row and column come first, then the stage, conductance and bottom that river_term
  // reads.
  kind.values = 6;
  kind.has_conductance = kind.has_bed = true;
  kind.banner = "RIV -- RIVER PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ";
  kind.maximum = "ACTIVE RIVER REACHES";
  kind.auxiliary = kind.not_printed = "RIVER";
  kind.parameters = "River parameters";
  kind.factors_label = "REACH NO.  LAYER   ROW   COL     STAGE    STRESS FACTOR     BOTTOM EL.";
  kind.values_label = "REACH NO.  LAYER   ROW   COL     STAGE      CONDUCTANCE     BOTTOM EL.";
  kind.reused = kind.count = kind.count_of_one = "RIVER REACHES";
  kind.too_many = "THE NUMBER OF ACTIVE REACHES (";
  kind.limit = ") IS GREATER THAN MXACTR(";
  kind.term = "   RIVER LEAKAGE";
  kind.entry = "REACH ";
  kind.rate = "   RATE";
  return kind;
}();

}  // namespace

void GWF2RIV7AR(int GRIDNUM) {
  // Called for its effect: the list routines receive no grid number.
  select<GRIDDATA>(GRIDNUM);
  read_list_file(RIVERS, create<RIVDATA>(GRIDNUM).RIVLIST);
}

void GWF2RIV7RP(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_period(RIVERS, select<RIVDATA>(GRIDNUM).RIVLIST);
}

void GWF2RIV7FORM(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  formulate_list<river_term>(select<RIVDATA>(GRIDNUM).RIVLIST, 2);
}

void GWF2RIV7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  report_list<river_term>(RIVERS, select<RIVDATA>(GRIDNUM).RIVLIST, KSTEP, KPERIOD);
}
