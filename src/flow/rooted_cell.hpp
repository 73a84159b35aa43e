// Roots may reach below a cell's bottom. From a film they take the less the thinner it is, so that
// they never take more than there is, and the next rain finds a cell that is wet. In a steady step
// there is no next rain: what they would empty is dry.
#pragma once

#include <algorithm>

#include "flow/flowdata.hpp"
#include "utilities/boundary_term.hpp"

/// What roots find in a cell, or without one (0). Cells and columns are numbered from 1 in storage
/// order.
struct RootedCell {
  double part = 1;  ///< of their usual water that they get
  double bottom = 0;
  float* uptake = nullptr;  ///< in layers with a water table

  RootedCell(const GRIDDATA& grid, int column, int cell) {
    if (cell == 0 || flow_data() == nullptr || flow_data()->is_steady) return;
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
  /// Notes what roots would take from a whole film. While there is more than that, it is what
  /// `term` in the cell's equation would take from an empty one.
  void note(double from_film, const BoundaryTerm& term) const {
    const double taken = part < 1 ? from_film : -term.flow(bottom);
    if (uptake != nullptr && taken > 0) *uptake += float(taken);
  }
};

/// The layer whose water the roots of a column drink: the highest one that holds more than a film
/// if they reach that water, down to the elevation `lowest`, or else the highest active one. A
/// specified head ends the search; 0 without any cell. `last` is where they drank before. Their
/// thirst can drain a cell that fills again without it, so that after some iterations they only go
/// down.
inline int rooted_layer(const GRIDDATA& grid, int column, double lowest, int last) {
  constexpr int SOME = 5;  // none does as well
  const FLOWDATA* const flow = flow_data();
  const int columns = grid.NCOLS * grid.NROWS;
  const auto cell = [&](int layer) { return (layer - 1) * columns + column; };
  const bool stays = flow != nullptr && flow->times_formed > SOME && last > 0 &&
                     grid.IBOUND.data()[cell(last) - 1] != 0;
  int highest = 0;
  for (int layer = stays ? last : 1; layer <= grid.NLAYS; ++layer) {
    const int i = cell(layer) - 1, IBOUND = grid.IBOUND.data()[i];
    if (IBOUND == 0) continue;
    if (highest == 0) highest = layer;
    if (IBOUND < 0 || flow == nullptr || flow->is_steady) break;
    if (RootedCell(grid, column, i + 1).part == 1)
      return grid.HNEW.data()[i] > lowest ? layer : highest;
  }
  return highest;
}
