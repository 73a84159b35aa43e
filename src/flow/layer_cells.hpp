// The cells of the layers as plain arrays, with the last equations and the heads that solve them.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "flow/flowdata.hpp"

/// The cells of one layer, counted from 0.
struct LayerCells {
  const FlowLayer& layer;
  int columns, count;
  const int* IBOUND;
  const double* head;   ///< that solves the last equations
  const double* HPREV;  ///< at the start of the time step
  const float *top, *bottom;
  const float *CONDROW, *CONDCOL;
  const float* CONDVERT;  ///< to the next layer; null beneath the last one
  const double *CELLDIAG, *CELLRHS;
  const double* water;  ///< null where thickness does not follow the head
  const double* fall;   ///< null where water never falls freely onto the cells

  LayerCells(const GRIDDATA& grid, const FlowLayer& properties)
      : layer(properties),
        columns(grid.NCOLS),
        count(grid.NCOLS * grid.NROWS),
        IBOUND(grid.IBOUND.slice(layer.number).data()),
        head((grid.SOLVED.empty() ? grid.HNEW : grid.SOLVED).slice(layer.number).data()),
        HPREV(grid.HPREV.slice(layer.number).data()),
        top(grid.top(layer.number).data()),
        bottom(grid.bottom(layer.number).data()),
        CONDROW(grid.CONDROW.slice(layer.number).data()),
        CONDCOL(grid.CONDCOL.slice(layer.number).data()),
        CONDVERT(layer.number < grid.NLAYS ? grid.CONDVERT.slice(layer.number).data() : nullptr),
        CELLDIAG(grid.CELLDIAG.slice(layer.number).data()),
        CELLRHS(grid.CELLRHS.slice(layer.number).data()),
        water(layer.tables.water.data()),
        fall(layer.tables.fall.data()) {}

  double height(int i) const { return double(top[i]) - double(bottom[i]); }
  double film(int i) const { return double(layer.tables.film.data()[i]); }
  /// The part of their usual water that lower cells and roots get from water of this depth.
  double fading(int i, double depth) const { return std::min(1.0, depth / film(i)); }
  /// What roots would take from a whole film.
  double uptake(int i) const {
    return layer.tables.uptake.empty() ? 0 : double(layer.tables.uptake.data()[i]);
  }
  /// What conducts sideways; a film as if it were whole.
  double thickness(int i, double depth) const {
    return std::max(layer.open_top ? depth : std::min(depth, height(i)), film(i));
  }
  /// From the bottom to the head, which may stand above the top, or below the bottom.
  double depth(int i) const { return head[i] - double(bottom[i]); }
  /// Whether the head stands at or below the bottom. It doesn't tell how much water is left.
  bool is_low(int i) const { return water != nullptr && IBOUND[i] > 0 && depth(i) <= 0; }
  /// Whether the cell has run dry in this time step, or does now.
  bool runs_dry(int i) const {
    return water != nullptr && layer.tables.lacks.data()[i] >= WaterTables::MOST_LACKS;
  }
  Inflow inflow(int i) const { return layer.tables.inflow.data()[i]; }

  /// Calls visit(neighbour, conductance, in_row) for the cells beside one that water can flow to.
  template <class Visit>
  void visit_beside(int i, Visit visit) const {
    const auto look = [&](int neighbour, const float* conductances, bool in_row) {
      const float C = conductances[std::min(i, neighbour)];
      if (C != 0 && IBOUND[neighbour] != 0) visit(neighbour, double(C), in_row);
    };
    const int column = i % columns;
    if (column > 0) look(i - 1, CONDROW, true);
    if (column + 1 < columns) look(i + 1, CONDROW, true);
    if (i >= columns) look(i - columns, CONDCOL, false);
    if (i + columns < count) look(i + columns, CONDCOL, false);
  }
};

/// All layers, from the top down.
struct LayerStack : std::vector<LayerCells> {
  LayerStack(const GRIDDATA& grid, const FLOWDATA& flow) {
    reserve(flow.layers.size());
    for (const FlowLayer& layer : flow.layers) emplace_back(grid, layer);
  }
  /// Conductance from a cell to the one below; 0 if either takes no part in the flow.
  double down(std::size_t layer, int i) const {
    const LayerCells& cells = (*this)[layer];
    if (layer + 1 == size() || cells.IBOUND[i] == 0 || (*this)[layer + 1].IBOUND[i] == 0) return 0;
    return double(cells.CONDVERT[i]);
  }
};
