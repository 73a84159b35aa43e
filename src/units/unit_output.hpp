// Heads and flows in the hydrogeologic units, worked out from those of the cells.
#pragma once

#include <algorithm>

#include "units/unit_sums.hpp"

/// What both kinds of results ask of the model.
struct UnitModel {
  const GRIDDATA& grid;
  const BASDATA& bas;
  const HUFDATA& huf;
  const FLOWDATA& flow;

  double water_surface(const Cell& cell) const {
    const auto [k, r, c] = cell;
    const double top = double(grid.top(k)(c, r));
    return grid.LAYTHEAD(k) != 0 ? std::min(grid.HNEW(c, r, k), top) : top;
  }
  double bottom(const Cell& cell) const {
    return double(grid.bottom(cell.layer)(cell.column, cell.row));
  }
  /// The node of a cell lies in the middle of its water.
  double node(const Cell& cell) const { return 0.5 * (water_surface(cell) + bottom(cell)); }
  int status(const Cell& cell) const { return grid.IBOUND(cell.column, cell.row, cell.layer); }

  /// Property x thickness of a unit between two elevations.
  double part(const HydrogeologicUnit& unit, UnitProperty property, const Cell& cell, double from,
              double to) const {
    double sum = 0;
    add_part(huf, unit, property, cell.row, cell.column, 1, &from, &to, &sum);
    return sum;
  }
};

/// Prints the head in every unit, and saves it.
void write_heads(const UnitModel& model, int KSTEP, int KPERIOD);
/// Saves the flows of every unit.
void save_flows(const UnitModel& model, const StepTime& time);
