/*
 * Holds listed cells at heads that run in a straight line through each stress period. GWF2CHD7AR
 * reads the file, GWF2CHD7RP rebuilds the active entries for a period and turns their cells into
 * specified heads, and GWF2CHD7AD then sets those heads for a time step. They share the list in
 * CHDDATA, so they have to run in that order.
 */
#include "boundaries/gwf2chd7.hpp"

#include "boundaries/specified_head.hpp"
#include "utilities/file_types.hpp"
#include "utilities/warnings.hpp"

namespace {

constexpr ListKind SPECIFIED_HEADS = [] {
  ListKind kind;
  kind.file_type = CHD;
  kind.package = kind.parameter_type = "CHD";
  // The last scaled value stays 5, so a multiplier applies to both heads, values 4 and 5, and not
  // just to the second.
  kind.first_scaled = 4;
  kind.banner =
      "CHD -- TIME-VARIANT SPECIFIED-HEAD OPTION, VERSION 7, 5/2/2005\n INPUT READ FROM UNIT ";
  kind.above_count = "\n";
  kind.maximum = kind.count = kind.count_of_one = "TIME-VARIANT SPECIFIED-HEAD CELLS";
  kind.auxiliary = "CHD";
  kind.not_printed = "TIME-VARIANT SPECIFIED-HEAD";
  kind.parameters = "TIME-VARIANT SPECIFIED-HEAD PARAMETERS";
  kind.factors_label = "CHD NO.   LAYER   ROW   COL   START FACTOR      END FACTOR";
  kind.values_label = "CHD NO.   LAYER   ROW   COL    START HEAD        END HEAD";
  kind.reused = "SPECIFIED-HEAD DATA";
  kind.too_many = "THE NUMBER OF ACTIVE CHD CELLS (";
  kind.limit = ") IS GREATER THAN MXACTC(";
  return kind;
}();

void warn_of_period_without_length(const Cell& cell) {
  list_line();
  list_warning(" ***WARNING***  FOR CHD CELL (", integer(cell.layer, 3), ",", integer(cell.row, 5),
               ",", integer(cell.column, 5), "), START HEAD AND END HEAD DIFFER");
  list_line(" FOR A STRESS PERIOD OF ZERO LENGTH --");
  list_line(" USING ENDING HEAD AS CONSTANT HEAD (GWF2CHD7AD)");
}

/// Parameters share a cell's head on purpose. In the list itself a cell that comes back is a slip.
void warn_of_double_entries(CHDDATA& chd) {
  BoundaryList& list = chd.CHDLIST;
  OddCells twice(
      "SPECIFIED HEADS FOR A CELL THAT HAS ONE ALREADY, WHICH ADD UP: GIVE EACH CELL ONCE");
  for (int l = 1; l <= list.NNONPAR; ++l) {
    // The search goes round at the end of the list, so only a later entry counts. With entries 2
    // and 5 in one cell, entry 2 finds 5 and is noted, while 5 comes back to 2 and is not.
    const int next = next_entry(list, list.cells(l), l);
    if (next > l && next <= list.NNONPAR) twice.note(list.cells(l));
  }
  twice.warn_of_more(chd.twice);
}

}  // namespace

void GWF2CHD7AR(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  read_list_file(SPECIFIED_HEADS, create<CHDDATA>(GRIDNUM).CHDLIST);
}

void GWF2CHD7RP(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  CHDDATA& chd = select<CHDDATA>(GRIDNUM);
  BoundaryList& list = chd.CHDLIST;
  read_list_period(SPECIFIED_HEADS, list);
  warn_of_double_entries(chd);
  for (int l = 1; l <= list.NACTIVE; ++l) {
    if (specify_head(grid, list.cells(l))) continue;
    const Cell cell = grid.cell_at(list.cells(l));
    stop_run("CELL (", integer(cell.layer, 3), ",", integer(cell.row, 5), ",",
             integer(cell.column, 5),
             ") IS NO FLOW (IBOUND=0)\n NO-FLOW CELLS CANNOT BE CONVERTED TO SPECIFIED HEAD");
  }
}

void GWF2CHD7AD(int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BoundaryList& list = select<CHDDATA>(GRIDNUM).CHDLIST;
  const float PERLEN = grid.PERLEN(KPERIOD);
  // A period of zero length goes straight to the end head, which also avoids a division by zero.
  const float fraction = PERLEN == 0 ? 1 : float(current<BASDATA>().PERTIME) / PERLEN;
  RepeatedWarning sudden;
  // Entries that share a cell add up.
  for (int l = 1; l <= list.NACTIVE; ++l) set_head(grid, list.cells(l), 0);
  // This needs a loop of its own: clearing a cell in here would wipe out what an earlier entry
  // gave it.
  for (int l = 1; l <= list.NACTIVE; ++l) {
    const int cell = list.cells(l);
    const float start = list.values(l)[0], end = list.values(l)[1];
    if (PERLEN == 0 && start != end)
      sudden.note([&] { warn_of_period_without_length(grid.cell_at(cell)); });
    // With heads 10 and 20, a quarter of the way through the period gives 10 + 10 * 0.25 = 12.5.
    const float head = start + (end - start) * fraction;
    set_head(grid, cell, grid.HNEW.flat()(cell) + double(head));
  }
  sudden.finish("CELLS");
}
