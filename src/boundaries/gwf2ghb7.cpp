#include "boundaries/gwf2ghb7.hpp"

namespace {

// clang-format off
constexpr ListKind GENERAL_HEADS{
    GHB, "GHB", "GHB",
    /* values */ 5, /* scaled */ 5, 5, /* auxiliary names */ 5,
    "GHB -- GENERAL-HEAD BOUNDARY PACKAGE, VERSION 7, 5/2/2005\n"
    "         INPUT READ FROM UNIT ",
    "ACTIVE GHB CELLS", "GHB", "GENERAL-HEAD BOUNDARY", "GHB parameters",
    "BOUND. NO. LAYER   ROW   COL     STAGE    STRESS FACTOR",
    "BOUND. NO. LAYER   ROW   COL     STAGE      CONDUCTANCE",
    "GHB CELLS", "THE NUMBER OF ACTIVE GHB CELLS (", ") IS GREATER THAN MXACTB(",
    "GHB CELLS", "GHB CELLS", " HEAD DEP BOUNDS", "BOUNDARY ",
};
// clang-format on

}  // namespace

void GWF2GHB7AR(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_file(GENERAL_HEADS, create<GHBDATA>(GRIDNUM).GHBLIST);
}

void GWF2GHB7RP(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_period(GENERAL_HEADS, select<GHBDATA>(GRIDNUM).GHBLIST);
}

void GWF2GHB7FORM(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  formulate_list<general_head_term>(select<GHBDATA>(GRIDNUM).GHBLIST);
}

void GWF2GHB7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  report_list<general_head_term>(GENERAL_HEADS, select<GHBDATA>(GRIDNUM).GHBLIST, KSTEP, KPERIOD);
}
