#include "boundaries/gwf2wel7.hpp"

namespace {

// clang-format off
constexpr ListKind WELLS{
    WEL, "WEL", "Q",
    /* values */ 4, /* scaled */ 4, 4, /* auxiliary names */ 20,
    "WEL -- WELL PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ",
    "ACTIVE WELLS", "WELL", "WELL", "Well parameters",
    "WELL NO.  LAYER   ROW   COL   STRESS FACTOR",
    "WELL NO.  LAYER   ROW   COL   STRESS RATE",
    "WELLS", "THE NUMBER OF ACTIVE WELLS (", ") IS GREATER THAN MXACTW(",
    "WELLS", "WELL ", "           WELLS", "WELL ",
};
// clang-format on

}  // namespace

void GWF2WEL7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BoundaryList& wells = create<WELDATA>(GRIDNUM).WELLIST;
  read_list_file(WELLS, wells);
  if (wells.IPARBEG > 1) return;
  list_line(" Deactivating the Well Package because MXACTW=0");
  grid.FILEUNITS[WEL] = 0;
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
