#include "boundaries/gwf2riv7.hpp"

namespace {

// clang-format off
constexpr ListKind RIVERS{
    RIV, "RIV", "RIV",
    /* values */ 6, /* scaled */ 5, 5, /* auxiliary names */ 20,
    "RIV -- RIVER PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ",
    "ACTIVE RIVER REACHES", "RIVER", "RIVER", "River parameters",
    "REACH NO.  LAYER   ROW   COL     STAGE    STRESS FACTOR     BOTTOM EL.",
    "REACH NO.  LAYER   ROW   COL     STAGE      CONDUCTANCE     BOTTOM EL.",
    "RIVER REACHES", "THE NUMBER OF ACTIVE REACHES (", ") IS GREATER THAN MXACTR(",
    "RIVER REACHES", "RIVER REACHES", "   RIVER LEAKAGE", "REACH ", "   RATE",
};
// clang-format on

}  // namespace

void GWF2RIV7AR(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_file(RIVERS, create<RIVDATA>(GRIDNUM).RIVLIST);
}

void GWF2RIV7RP(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_period(RIVERS, select<RIVDATA>(GRIDNUM).RIVLIST);
}

void GWF2RIV7FORM(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  formulate_list<river_term>(select<RIVDATA>(GRIDNUM).RIVLIST);
}

void GWF2RIV7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  report_list<river_term>(RIVERS, select<RIVDATA>(GRIDNUM).RIVLIST, KSTEP, KPERIOD);
}
