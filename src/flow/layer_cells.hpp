// The cells of the layers as plain arrays, with the last equations and the heads that solve them.
// Heads and levels are elevations; a depth counts from the bottom of its cell.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "flow/flowdata.hpp"

/// Of a film: water that shows how flows change with the depth. Only a precision.
constexpr double A_TRACE = 1E-5;

/// The cells of one layer, counted from 0.
struct LayerCells {
  const FlowLayer& layer;
  int columns, count;
  const int* IBOUND;
  const double* head;  ///< that solves the last equations
  const float *top, *bottom, *DELR, *DELC;
  const float *CONDROW, *CONDCOL;
  const float* CONDVERT;  ///< to the next layer; null beneath the last one
  const double *CELLDIAG, *CELLRHS;
  const double* water;  ///< null where thickness does not follow the head
  const double* fall;   ///< null where what comes from above follows the heads

  LayerCells(const GRIDDATA& grid, const FlowLayer& properties)
      : layer(properties),
        columns(grid.NCOLS),
        count(grid.NCOLS * grid.NROWS),
        IBOUND(grid.IBOUND.slice(layer.number).data()),
        head((grid.SOLVED.empty() ? grid.HNEW : grid.SOLVED).slice(layer.number).data()),
        top(grid.top(layer.number).data()),
        bottom(grid.bottom(layer.number).data()),
        DELR(grid.DELR.data()),
        DELC(grid.DELC.data()),
        CONDROW(grid.CONDROW.slice(layer.number).data()),
        CONDCOL(grid.CONDCOL.slice(layer.number).data()),
        CONDVERT(layer.number < grid.NLAYS ? grid.CONDVERT.slice(layer.number).data() : nullptr),
        CELLDIAG(grid.CELLDIAG.slice(layer.number).data()),
        CELLRHS(grid.CELLRHS.slice(layer.number).data()),
        water(layer.tables.water.data()),
        fall(layer.tables.fall.data()) {}

  double height(int i) const { return double(top[i]) - double(bottom[i]); }
  double area(int i) const { return double(DELR[i % columns]) * double(DELC[i / columns]); }
  double vertical_conductivity(int i) const {
    return double(layer.vertical_conductivity(i % columns + 1, i / columns + 1));
  }
  double film(int i) const { return double(layer.tables.film.data()[i]); }
  /// The part of their usual water that lower cells and roots get from water of this depth.
  double fading(int i, double depth) const { return std::min(1.0, depth / film(i)); }
  /// What roots would take from a whole film.
  double uptake(int i) const {
    return layer.tables.uptake.empty() ? 0 : double(layer.tables.uptake.data()[i]);
  }
  /// What it stores besides CELLDIAG, for each unit that its level rises.
  double spared(int i) const {
    return layer.tables.spared.empty() ? 0 : layer.tables.spared.data()[i];
  }
  /// What conducts sideways.
  double thickness(int i, double depth) const {
    return conducting_depth(depth, layer.open_top ? 1E30 : height(i), film(i));
  }
  /// Of the water that conducts sideways, on average.
  double conductivity(int i, double depth, bool in_row) const {
    if (layer.units == nullptr) return double(layer.conductivity.data()[i]);
    const UnitSums::Sum& sum = in_row ? layer.units->along_rows : layer.units->along_columns;
    const double from = double(bottom[i]), thick = thickness(i, depth);
    return sum(i, from, from + thick) / thick;
  }
  /// What a barrier between neighbours conducts for each unit of thickness; 0 without one.
  double barrier(int i, int neighbour, bool in_row) const {
    const Array2<float>& barriers = in_row ? layer.right_barriers : layer.front_barriers;
    return barriers.empty() ? 0 : double(barriers.data()[std::min(i, neighbour)]);
  }
  /// What water must rise above to enter a cell. It always finds a way through a layer whose
  /// conductances don't follow the head.
  double sill(int i) const { return water != nullptr ? double(bottom[i]) : -1E300; }
  /// Of the head, which may stand above the top, or below the bottom.
  double depth(int i) const { return head[i] - double(bottom[i]); }
  /// Of the water in the equations, which know thin water better than a head tells it.
  double water_depth(int i, double HNEW) const {
    return water != nullptr ? water[i] : HNEW - double(bottom[i]);
  }
  /// Whether the cell has run dry in this time step, or does now.
  bool runs_dry(int i) const { return water != nullptr && layer.tables.runs_dry.data()[i] != 0; }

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
  static constexpr double NO_SOURCE = -1E300;
  static constexpr double RAIN = 1E300;  ///< rises until it finds a way out

  LayerStack(const GRIDDATA& grid, const FLOWDATA& flow) : bends_(grid.BENDS) {
    reserve(flow.layers.size());
    for (const FlowLayer& layer : flow.layers) emplace_back(grid, layer);
    if (!grid.LAKES.empty()) add_lakes(grid);
    std::stable_sort(bends_.begin(), bends_.end());
    has_bends_.resize(std::size_t((*this)[0].count));
    for (const BoundaryBend& bend : bends_)
      has_bends_[std::size_t(bend.cell - 1) % has_bends_.size()] = 1;
  }
  /// A cell's place in arrays that hold one layer after another.
  std::size_t index(std::size_t layer, int i) const {
    return layer * std::size_t((*this)[0].count) + std::size_t(i);
  }
  /// Where boundaries of a cell begin or end to answer its head.
  View1<const BoundaryBend> bends(std::size_t layer, int i) const {
    if (has_bends_[std::size_t(i)] == 0) return {};
    const BoundaryBend any{int(index(layer, i)) + 1};
    const auto [first, last] = std::equal_range(bends_.begin(), bends_.end(), any);
    return {bends_.data() + (first - bends_.begin()), {Range(int(last - first))}};
  }
  /// Conductance from a cell to the one below; 0 if either takes no part in the flow.
  double down(std::size_t layer, int i) const {
    const LayerCells& cells = (*this)[layer];
    if (layer + 1 == size() || cells.IBOUND[i] == 0 || (*this)[layer + 1].IBOUND[i] == 0) return 0;
    return double(cells.CONDVERT[i]);
  }
  /// CELLRHS without what flows from cell to cell: CELLDIAG x head = CELLRHS by packages and
  /// storage alone.
  double own_CELLRHS(std::size_t layer, int i) const {
    const double *from_above = (*this)[layer].fall,
                 *to_below = layer + 1 < size() ? (*this)[layer + 1].fall : nullptr;
    return (*this)[layer].CELLRHS[i] + (from_above != nullptr ? from_above[i] : 0) -
           (to_below != nullptr ? to_below[i] : 0);
  }
  /// What is lost of it.
  double rounding(std::size_t layer, int i) const {
    return 1E-12 * std::fabs((*this)[layer].CELLRHS[i]);
  }
  /// How high water may stand that comes into a cell from outside.
  double source_level(std::size_t layer, int i) const {
    const LayerCells& cells = (*this)[layer];
    if (cells.IBOUND[i] <= 0) return cells.IBOUND[i] < 0 ? cells.head[i] : NO_SOURCE;
    const double CELLRHS = own_CELLRHS(layer, i);
    if (cells.CELLDIAG[i] == 0) return CELLRHS < -rounding(layer, i) ? RAIN : NO_SOURCE;
    const double level = CELLRHS / cells.CELLDIAG[i];
    return level > cells.sill(i) ? level : NO_SOURCE;
  }
  /// What the last equations would let out of a cell at these heads: the solver has left it.
  double rest(std::size_t layer, int i) const {
    const LayerCells& cells = (*this)[layer];
    const double head = cells.head[i];
    double sum = cells.CELLRHS[i] - cells.CELLDIAG[i] * head;
    cells.visit_beside(i, [&](int n, double C, bool) { sum += C * (head - cells.head[n]); });
    if (layer > 0) sum += down(layer - 1, i) * (head - (*this)[layer - 1].head[i]);
    if (layer + 1 < size()) sum += down(layer, i) * (head - (*this)[layer + 1].head[i]);
    return sum;
  }

 private:
  /// Solvers get lakes apart from the equations of the cells. Here they are boundaries like others,
  /// and none that the solver has taken below its ground: it knows of no bottom. The level in a
  /// well gives way to a single cell.
  void add_lakes(const GRIDDATA& grid) {
    CELLDIAG_.assign(grid.CELLDIAG.begin(), grid.CELLDIAG.end());
    CELLRHS_.assign(grid.CELLRHS.begin(), grid.CELLRHS.end());
    const auto add = [this](int number, double conductance, double inflow) {
      CELLDIAG_[std::size_t(number - 1)] -= conductance;
      CELLRHS_[std::size_t(number - 1)] -= inflow;
    };
    for (const LakeInGround& lake : grid.LAKES) {
      for (const auto& [number, conductance, inflow] : lake.alone) add(number, conductance, inflow);
      if (lake.alone.empty())
        for (const auto& [number, conductance, stage] : lake.cells)
          add(number, conductance, conductance * (stage - std::min(lake.risen, 0.0)));
    }
    for (std::size_t k = 0; k < size(); ++k) {
      (*this)[k].CELLDIAG = &CELLDIAG_[index(k, 0)];
      (*this)[k].CELLRHS = &CELLRHS_[index(k, 0)];
    }
  }

  std::vector<BoundaryBend> bends_;         ///< by cell
  std::vector<std::uint8_t> has_bends_;     ///< whether a column does: most have none
  std::vector<double> CELLDIAG_, CELLRHS_;  ///< empty without a lake
};
