// Roots may reach below a cell's bottom. From a film they take the less the thinner it is, so that
// they never take more than there is, and the next rain finds a cell that is wet. In a steady step
// there is no next rain: what they would empty is dry.
#pragma once

#include <algorithm>

#include "flow/flowdata.hpp"
#include "utilities/boundary_term.hpp"

/// What roots find in a cell. Cells and columns are numbered from 1 in storage order.
struct RootedCell {
  double part = 1;  ///< of their usual water that they get
  double bottom = 0;
  float* uptake = nullptr;  ///< in layers with a water table

  RootedCell(const GRIDDATA& grid, int column, int cell) {
    if (flow_data() == nullptr || flow_data()->is_steady) return;
    const int layer = (cell - column) / (grid.NCOLS * grid.NROWS) + 1, i = column - 1;
    WaterTables& tables = flow_data()->layer(layer).tables;
    if (tables.film.empty()) return;
    bottom = double(grid.bottom(layer).data()[i]);
    part = std::clamp(tables.water.data()[i] / double(tables.film.data()[i]), 0.0, 1.0);
    uptake = &tables.uptake.data()[i];
  }
  /// What they get of a term that doesn't know how much water there is.
  BoundaryTerm limited(const BoundaryTerm& term, double head) const {
    return part < 1 ? BoundaryTerm{0, part * term.flow(head)} : term;
  }
  /// Notes what they would take from a whole film.
  void note(const BoundaryTerm& term, double head) {
    const double taken = uptake != nullptr ? -term.flow(part < 1 ? head : bottom) : 0;
    if (taken > 0) *uptake += float(taken);
  }
};
