// How evapotranspiration depends on the head of a cell: the full rate while the head is at or above
// the surface, nothing from the extinction depth on, and lines between.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "boundaries/areal.hpp"
#include "flow/rooted_cell.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/imbalance.hpp"

/// One line from the full rate at the surface to nothing at the extinction depth.
inline BoundaryTerm evapotranspiration(double rate, double surface, double depth, double head) {
  if (head >= surface) return {0, -rate};
  if (surface - head >= depth) return {};
  const double slope = rate / depth;
  return {slope, slope * (surface - depth)};
}

/// What a column loses at this head of its cell.
template <class Data>
BoundaryTerm term_of_cell(const RootedCell& cell, const Data& data, int column, double head) {
  return cell.limited(term_of_column(data, column, head), head);
}

/// Columns whose water stands at or above the surface. The rate is constant there, which might let
/// a head fall past the roots within one iteration and dry the cell. So the solver first gets the
/// line of the root zone: it leads to where the head comes to rest, if that is among the roots.
/// Columns that stay flooded when their heads have calmed down lose the full rate from then on.
class FloodedColumns {
 public:
  struct Line {
    int column, cell;
    BoundaryTerm term;
  };

  void begin_iteration(std::size_t columns) {
    columns_.resize(columns);
    lines.clear();
  }
  /// Whether a column has the line in this iteration; `height` is that of its head above the
  /// surface.
  bool needs_line(std::size_t column, double height) {
    constexpr int LINES = 2;     // at least: after one, neighbours still move
    constexpr double AHEAD = 2;  // moves like the last one, which a damped solver may still take
    Column& c = columns_[column];
    const double moved = std::fabs(height - std::exchange(c.height, height));
    if (height < 0) c = {height, 0};
    if (height < 0 || c.iterations > LINES) return false;
    if (c.iterations < LINES || height < AHEAD * moved) {
      c.iterations = std::min(c.iterations + 1, LINES);
      return true;
    }
    c.iterations = LINES + 1;
    return false;
  }

  void end_step() { columns_.clear(); }

  std::vector<Line> lines;  ///< of the last iteration

 private:
  struct Column {
    double height = 0;
    int iterations = 0;  ///< with the line
  };
  std::vector<Column> columns_;
};

/// Adds the terms of all columns to the cell equations.
template <class Data>
void add_evapotranspiration(GRIDDATA& grid, Data& data, View2<const int> layers,
                            View2<const float> surfaces, View2<const float> depths) {
  FloodedColumns& flooded = data.flooded;
  flooded.begin_iteration(std::size_t(grid.NCOLS) * std::size_t(grid.NROWS));
  for_each_active_column(grid, layers, [&](int column, int cell) {
    const double head = grid.HNEW.data()[cell - 1];
    const auto surface = double(surfaces.data()[column - 1]),
               depth = double(depths.data()[column - 1]);
    BoundaryTerm term = term_of_column(data, column, head);
    if (flooded.needs_line(std::size_t(column - 1), head - surface) && depth > 0) {
      const double slope = -term.flow(head) / depth;
      term = {slope, slope * (surface - depth)};
      flooded.lines.push_back({column, cell, term});
    }
    const RootedCell rooted(grid, column, cell);
    rooted.note(-term.flow(head), term);
    add_term(grid, cell, rooted.limited(term, head));
  });
}

/// How far these lines are from what their columns lose at the heads that came out.
template <class Data>
Imbalance imbalance_of_lines(const GRIDDATA& grid, const Data& data) {
  double off = 0, water = 0;
  for (const FloodedColumns::Line& line : data.flooded.lines) {
    const double head = grid.HNEW.data()[line.cell - 1], taken = line.term.flow(head),
                 due = term_of_cell({grid, line.column, line.cell}, data, line.column, head)
                           .flow(head);
    off += std::fabs(taken - due);
    water += std::max(std::fabs(taken), std::fabs(due));
  }
  return {water > 0 ? off / water : 0, "EVAPOTRANSPIRATION"};
}

/// Reports what they took out.
template <class Data>
void report_evapotranspiration(FlowReport& report, const GRIDDATA& grid, const Data& data,
                               View2<const int> layers, int option) {
  for_each_active_column(grid, layers, [&](int column, int cell) {
    const double head = grid.HNEW.data()[cell - 1];
    report.add_outflow(cell, term_of_cell({grid, column, cell}, data, column, head).flow(head));
  });
  report.save_layers(layers, option == top_layer);
  report.book();
}
