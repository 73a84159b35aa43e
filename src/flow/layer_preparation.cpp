/*
 * Lists and reads settings of the flow layers, and takes single cells out of the grid.
 * eliminate_cell clears a cell's own state and cut_off its vertical conductances; neither calls
 * the other. Both leave CONDROW and CONDCOL as they are.
 */
#include "flow/layer_preparation.hpp"

#include <algorithm>

#include "utilities/budget_records.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"

void list_flow_settings(const FLOWDATA& flow, float HDRYCELL) {
  if (flow.budget_unit < 0)
    list_line(" CONSTANT-HEAD CELL-BY-CELL FLOWS WILL BE PRINTED WHEN ICBCFL IS NOT 0");
  if (flow.budget_unit > 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE SAVED ON UNIT",
              integer(flow.budget_unit, flow.wide_listing ? 5 : 3));
  look_for_flow_file(flow.budget_unit, "THE CELLS");
  list_line(" HEAD AT CELLS THAT CONVERT TO DRY=", general(HDRYCELL, 13, 5));
}

void read_wetting(int unit, int wettable_layers, FLOWDATA& flow) {
  list_line();
  if (wettable_layers == 0) {
    list_line(" WETTING CAPABILITY IS NOT ACTIVE IN ANY LAYER");
    return;
  }
  list_line(" WETTING CAPABILITY IS ACTIVE IN", integer(wettable_layers, 4), " LAYERS");
  FreeList list(unit, "WETTING FACTOR, INTERVAL AND EQUATION");
  flow.WETFACTOR = list.real();
  // An interval of 0 or less counts as 1.
  flow.IWETINTVL = std::max(list.integer(), 1);
  flow.IHDWET = list.integer();
  list_line(" WETTING FACTOR=", general(flow.WETFACTOR, 13, 5));
  list_line(" WETTING ITERATION INTERVAL=", integer(flow.IWETINTVL, 4));
  list_line(" IHDWET=", integer(flow.IHDWET, 4));
}

bool may_hold_water(const GRIDDATA& grid, const FlowLayer& layer, int column, int row) {
  return grid.IBOUND(column, row, layer.number) != 0 ||
         (!layer.WETDRY.empty() && layer.WETDRY(column, row) != 0);
}

void eliminate_cell(GRIDDATA& grid, FlowLayer& layer, int column, int row) {
  grid.IBOUND(column, row, layer.number) = 0;
  grid.HNEW(column, row, layer.number) = double(current<BASDATA>().HNOFLO);
  // With a WETDRY other than 0, may_hold_water would still accept the cell.
  if (!layer.WETDRY.empty()) layer.WETDRY(column, row) = 0;
}

void cut_off(GRIDDATA& grid, const Cell& cell) {
  // A Cell unpacks as layer, row, column, but the arrays take column, row, layer.
  const auto [k, r, c] = cell;
  // CONDVERT of layer k leads down to k + 1, so the link upward is stored at k - 1: of 3 layers, a
  // cell in the last clears only that of layer 2.
  if (k < grid.NLAYS) grid.CONDVERT(c, r, k) = 0;
  if (k > 1) grid.CONDVERT(c, r, k - 1) = 0;
}
