/*
 * Works out the head at the middle of each hydrogeologic unit from the heads of the cells and the
 * flow between layers, and writes it unit by unit. GWF2HUF7OUTP decides what a time step puts out:
 * a message alone if it failed to converge, otherwise heads and flows as their output units and
 * ICBCFL ask. For the heads, write_heads goes through units, rows and columns, head_in_unit picks
 * a cell and corrects its head, and layer_above_middle tells it which pair of layers to use.
 */
#include <algorithm>
#include <cstdlib>

#include "flow/cell_flows.hpp"
#include "units/unit_output.hpp"
#include "utilities/array_printers.hpp"
#include "utilities/listing.hpp"

namespace {

/// The upper one of the two joined nodes between which the middle of a unit lies. If it lies above
/// or below all those that the unit reaches, the nearest ones count. 0 if it reaches none.
int layer_above_middle(const UnitModel& model, const HydrogeologicUnit& unit, int row, int column) {
  const double top = double(unit.top(column, row)), bottom = double(unit.bottom(column, row));
  int found = 0;
  // A unit without thickness never enters the loop, and a grid of one layer has no pair of nodes;
  // both give 0, which head_in_unit turns into HNOFLO.
  for (int k = 1; top > bottom && k < model.grid.NLAYS; ++k) {
    const Cell upper{k, row, column}, lower{k + 1, row, column};
    if (model.status(upper) == 0 || model.status(lower) == 0) continue;
    const double node = model.node(upper);
    // With nodes at 90, 50 and 10, a unit from 60 to 20 reaches both pairs; its middle at 40 is
    // not above 50, so the second pair replaces the first.
    if (bottom < node && top > model.node(lower) && (found == 0 || 0.5 * (top + bottom) <= node))
      found = k;
  }
  return found;
}

/// The head in the middle of a unit: that of the node in the same cell, and what the flow loses on
/// the way between them.
double head_in_unit(const UnitModel& model, const HydrogeologicUnit& unit, int row, int column) {
  const GRIDDATA& grid = model.grid;
  const int k = layer_above_middle(model, unit, row, column);
  if (k == 0) return double(model.bas.HNOFLO);
  const Cell upper{k, row, column}, lower{k + 1, row, column};
  const double next_top = double(grid.top(k + 1)(column, row));
  double middle = 0.5 * (double(unit.top(column, row)) + double(unit.bottom(column, row)));
  const Cell& cell = middle > next_top ? upper : lower;
  const double head = grid.HNEW(column, row, cell.layer);
  // Water that falls into the lower cell loses nothing there.
  if (cell.layer > k && model.flow.layer(k + 1).free_fall && head < next_top) return head;

  // Lowered only after the cell is chosen, so that the water table does not alter the choice.
  middle = std::min(middle, model.water_surface(cell));
  const double node = model.node(cell);
  double resistance = 0;
  for (const HydrogeologicUnit& passed : model.huf.units)
    resistance += model.part(passed, &HydrogeologicUnit::resistivity, cell, std::min(node, middle),
                             std::max(node, middle));
  if (resistance > NO_WAY_THROUGH) return head;
  // Per unit area and positive downwards. With a head of 20 at the node, 0.01 flowing down and a
  // resistance of 100, a middle above the node gets 21, one below it 19. The last argument is true
  // here, while save_flows takes it from ICHTOCH.
  const double downwards =
      flow_through(Face::lower, upper, grid, model.flow, true) / grid.area(column, row);
  return middle > node ? head + downwards * resistance : head - downwards * resistance;
}

}  // namespace

void write_heads(const UnitModel& model, int KSTEP, int KPERIOD) {
  constexpr const char* TEXT = "     HEAD IN HGU";
  const BASDATA& bas = model.bas;
  // The file to write to, not a hydrogeologic unit.
  const int unit = model.huf.IOHGUHEAD;
  const StepTime time = step_time(bas, KSTEP, KPERIOD);
  Array2<float> heads(model.grid.NCOLS, model.grid.NROWS);
  for (int u = 1; u <= int(model.huf.units.size()); ++u) {
    const HydrogeologicUnit& hgu = model.huf.units[std::size_t(u - 1)];
    for (int r = 1; r <= model.grid.NROWS; ++r)
      for (int c = 1; c <= model.grid.NCOLS; ++c)
        heads(c, r) = float(head_in_unit(model, hgu, r, c));
    list_line("1");
    list_line("  HEAD AT END OF TIME STEP", integer(KSTEP, 3), " IN STRESS PERIOD",
              integer(KPERIOD, 3));
    list_line("  IN HYDROGEOLOGIC UNIT", integer(u, 3), " WITH NAME ", text(hgu.HGUNAME, 10));
    list_line("  ", dashes(71));
    // The sign chooses the layout, the absolute value the format.
    const auto print = bas.IHEADFMT < 0 ? UPRSTRIP : UPRWRAP;
    print(heads, TEXT, KSTEP, KPERIOD, 0, std::abs(bas.IHEADFMT));
    if (u == 1) {
      list_line();
      list_line(" HEAD IN HYDROGEOLOGIC UNITS WILL BE SAVED ON UNIT ", integer(unit, 4),
                " AT END OF TIME STEP", integer(KSTEP, 3), ", STRESS PERIOD", integer(KPERIOD, 3));
    }
    if (bas.HEADSVFMT.empty())
      USAVEBIN(heads, TEXT, time, u, unit);
    else
      USAVEFMT(heads, TEXT, time, u, unit, bas.HEADSVFMT, true);
  }
}

void GWF2HUF7OUTP(int KSTEP, int KPERIOD, bool converged, int GRIDNUM) {
  const UnitModel model{select<GRIDDATA>(GRIDNUM), select<BASDATA>(GRIDNUM),
                        select<HUFDATA>(GRIDNUM), select<FLOWDATA>(GRIDNUM)};
  if (model.huf.IOHGUHEAD <= 0 && model.huf.IOHUFFLWS <= 0) return;
  if (!converged) {
    list_line();
    list_line(blanks(11), "****FAILED TO CONVERGE IN TIME STEP", integer(KSTEP, 3),
              " OF STRESS PERIOD", integer(KPERIOD, 3), "****");
    return;
  }
  if (model.huf.IOHGUHEAD > 0) write_heads(model, KSTEP, KPERIOD);
  if (model.huf.IOHUFFLWS > 0 && model.bas.ICBCFL != 0)
    save_flows(model, step_time(model.bas, KSTEP, KPERIOD));
}
