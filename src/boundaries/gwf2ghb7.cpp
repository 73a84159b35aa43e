/*
 * Ties general-head boundaries to the shared list routines: one constant holds the package's texts
 * and options, and each grid has its own list. GWF2GHB7AR creates that list, so it must run for a
 * grid before the other three, which only select it.
 */
#include "boundaries/gwf2ghb7.hpp"

#include "utilities/file_types.hpp"

namespace {

constexpr ListKind GENERAL_HEADS = [] {
  ListKind kind;
  kind.file_type = GHB;
  kind.package = kind.parameter_type = "GHB";
  kind.auxiliary_limit = 5;
  kind.has_conductance = true;
  kind.banner =
      "GHB -- GENERAL-HEAD BOUNDARY PACKAGE, VERSION 7, 5/2/2005\n"
      "         INPUT READ FROM UNIT ";
  kind.maximum = "ACTIVE GHB CELLS";
  kind.auxiliary = "GHB";
  kind.not_printed = "GENERAL-HEAD BOUNDARY";
  kind.parameters = "GHB parameters";
  kind.factors_label = "BOUND. NO. LAYER   ROW   COL     STAGE    STRESS FACTOR";
  kind.values_label = "BOUND. NO. LAYER   ROW   COL     STAGE      CONDUCTANCE";
  kind.reused = kind.count = kind.count_of_one = "GHB CELLS";
  kind.too_many = "THE NUMBER OF ACTIVE GHB CELLS (";
  kind.limit = ") IS GREATER THAN MXACTB(";
  kind.term = " HEAD DEP BOUNDS";
  kind.entry = "BOUNDARY ";
  return kind;
}();

}  // namespace

void GWF2GHB7AR(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  // The list is created here and filled in place, so a second grid gets its own.
  read_list_file(GENERAL_HEADS, create<GHBDATA>(GRIDNUM).GHBLIST);
}

void GWF2GHB7RP(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_period(GENERAL_HEADS, select<GHBDATA>(GRIDNUM).GHBLIST);
}

void GWF2GHB7FORM(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  // A boundary with head 10 and conductance 2 yields the term {2, 20}: a cell at head 7 then gains
  // 20 - 2 x 7 = 6.
  formulate_list<general_head_term>(select<GHBDATA>(GRIDNUM).GHBLIST);
}

void GWF2GHB7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  // Must use the same term function as the equations, or the budget would report flows that the
  // solution never had.
  report_list<general_head_term>(GENERAL_HEADS, select<GHBDATA>(GRIDNUM).GHBLIST, KSTEP, KPERIOD);
}
