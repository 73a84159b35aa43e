/*
 * Turns the heads at the end of a time step into flow rates and hands them to a FlowReport for
 * each term. Storage and specified heads collect their rates, save the array and then book the
 * term in the budget. Face flows are saved but not booked, since they pass between cells of the
 * grid and add nothing to its balance.
 */
#include "flow/flow_budget.hpp"

#include <numeric>
#include <vector>

#include "flow/cell_flows.hpp"
#include "flow/storage.hpp"
#include "utilities/flow_report.hpp"

namespace {

constexpr const char* CONSTANT_HEAD = "   CONSTANT HEAD";

/// The net flow from a specified head into its neighbours. The budget leaves out what flows to
/// other specified heads.
double specified_head_flow(const Cell& cell, const GRIDDATA& grid, const FLOWDATA& flow,
                           bool between_specified_heads, FlowReport& report) {
  const auto to_active_cells = flows_to_neighbours(cell, grid, flow, false);
  // Passed one by one, so that flows of opposite sign don't cancel before the budget gets them.
  // With 5 and -2 to active cells and 4 to a specified head, the budget gets 5 and -2; the result
  // is 7 if flows between specified heads count, otherwise 3.
  for (const double rate : to_active_cells) report.add_to_budget(rate);
  const auto all =
      between_specified_heads ? flows_to_neighbours(cell, grid, flow, true) : to_active_cells;
  return std::accumulate(all.begin(), all.end(), 0.0);
}

void list_heading(const FLOWDATA& flow, int KSTEP, int KPERIOD) {
  const int more = flow.wide_listing ? 1 : 0;
  list_line(" ");
  list_line(" ", CONSTANT_HEAD, "   PERIOD", integer(KPERIOD, 3 + 2 * more), "   STEP",
            integer(KSTEP, 3 + more));
}

void list_flow(const FLOWDATA& flow, const Cell& cell, double rate) {
  const int more = flow.wide_listing ? 1 : 0;
  list_line(" LAYER", integer(cell.layer, 3 + more), "   ROW", integer(cell.row, 4 + 2 * more),
            "   COL", integer(cell.column, 4 + 2 * more), "   RATE", general(rate, 15 + more, 6));
}

}  // namespace

void report_storage(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  const bool transient = grid.SSFLAG(KPERIOD) == 0;
  // A steady period still books its storage term, but without any rate, and passes 0 in place of
  // the budget unit.
  FlowReport report("         STORAGE", transient ? flow.budget_unit : 0, KSTEP, KPERIOD,
                    CompactForm::cells);
  if (transient)
    for_each_storage_flow(grid, flow, select<BASDATA>(GRIDNUM).DELT,
                          [&report](int cell, double rate) { report.add(cell, rate); });
  report.save_array();
  report.book();
}

void report_specified_heads(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  const bool between_specified_heads = select<BASDATA>(GRIDNUM).ICHTOCH != 0;
  // Collected first, because the list is told their number before its first entry.
  std::vector<int> cells;
  for (int n = 1; n <= grid.NCELLS; ++n)
    if (grid.IBOUND.data()[n - 1] < 0) cells.push_back(n);

  FlowReport report(CONSTANT_HEAD, flow.budget_unit, KSTEP, KPERIOD);
  report.begin_plain_list(int(cells.size()));
  if (report.listed() && !cells.empty()) list_heading(flow, KSTEP, KPERIOD);
  for (const int n : cells) {
    const Cell cell = grid.cell_at(n);
    const double rate = specified_head_flow(cell, grid, flow, between_specified_heads, report);
    report.add_to_array(n, rate);
    report.add_entry(n, rate);
    if (report.listed()) list_flow(flow, cell, rate);
  }
  report.save_array();
  report.book();
}

void report_face_flows(int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  const bool between_specified_heads = select<BASDATA>(GRIDNUM).ICHTOCH != 0;
  const auto save = [&](Face face, const char* text) {
    FlowReport report(text, flow.budget_unit, KSTEP, KPERIOD, CompactForm::cells);
    if (!report.has_array()) return;
    // All three faces use BUFF in turn, so each has to be saved before the next is filled.
    fill_face_flows(face, grid, flow, between_specified_heads, grid.BUFF);
    report.save_array();
  };
  // A face needs a cell on either side: a grid of one column has no flow to the right to save.
  if (grid.NCOLS > 1) save(Face::right, "FLOW RIGHT FACE ");
  if (grid.NROWS > 1) save(Face::front, "FLOW FRONT FACE ");
  if (grid.NLAYS > 1) save(Face::lower, "FLOW LOWER FACE ");
}
