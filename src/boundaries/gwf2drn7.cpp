#include "boundaries/gwf2drn7.hpp"

namespace {

// clang-format off
constexpr ListKind DRAINS{
    DRN, "DRN", "DRN",
    /* values */ 5, /* scaled */ 5, 5, /* auxiliary names */ 20,
    "DRN -- DRAIN PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ",
    "ACTIVE DRAINS", "DRAIN", "DRAIN", "Drain parameters",
    "DRAIN NO.  LAYER   ROW   COL     DRAIN EL.  STRESS FACTOR",
    "DRAIN NO.  LAYER   ROW   COL     DRAIN EL.  CONDUCTANCE",
    "DRAINS", "THE NUMBER OF ACTIVE DRAINS (", ") IS GREATER THAN MXACTD(",
    "DRAINS", "DRAINS", "          DRAINS", "DRAIN ", "   RATE ", true,
};
// clang-format on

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
  formulate_list<drain_term>(select<DRNDATA>(GRIDNUM).DRNLIST);
}

void GWF2DRN7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  report_list<drain_term>(DRAINS, select<DRNDATA>(GRIDNUM).DRNLIST, KSTEP, KPERIOD);
}
