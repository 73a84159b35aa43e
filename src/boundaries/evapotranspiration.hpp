// How evapotranspiration depends on the head of a cell: the full rate while the head is at or above
// the surface, nothing from the extinction depth on, and lines between.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "boundaries/areal.hpp"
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

/// Columns whose water stands at or above the surface. The rate is constant there, which might let
/// a head fall past the roots within one iteration and dry the cell. So the solver first gets the
/// line of the root zone: it leads at once to where the head comes to rest, if that is among the
/// roots. Columns that stay flooded then lose the full rate.
struct FloodedColumns {
  static constexpr int LINES = 2;  ///< iterations with the line; after one, neighbours still move
  struct Line {
    int column, cell;
    BoundaryTerm term;
  };
  std::vector<int> iterations;  ///< running, in which each column has been flooded
  std::vector<Line> lines;      ///< of the last iteration
};

/// Adds the terms of all columns to the cell equations.
template <class Data>
void add_evapotranspiration(GRIDDATA& grid, Data& data, View2<const int> layers,
                            View2<const float> surfaces, View2<const float> depths) {
  FloodedColumns& flooded = data.flooded;
  flooded.iterations.resize(std::size_t(grid.NCOLS) * std::size_t(grid.NROWS));
  flooded.lines.clear();
  for_each_active_column(grid, layers, [&](int column, int cell) {
    const double head = grid.HNEW.data()[cell - 1];
    const auto surface = double(surfaces.data()[column - 1]),
               depth = double(depths.data()[column - 1]);
    BoundaryTerm term = term_of_column(data, column, head);
    int& iterations = flooded.iterations[std::size_t(column - 1)];
    iterations = head >= surface && depth > 0 ? iterations + 1 : 0;
    if (iterations > 0 && iterations <= FloodedColumns::LINES) {
      const double slope = -term.flow(head) / depth;
      term = {slope, slope * (surface - depth)};
      flooded.lines.push_back({column, cell, term});
    }
    add_term(grid, cell, term);
  });
}

/// How far these lines are from what their columns lose at the heads that came out.
template <class Data>
Imbalance imbalance_of_lines(const GRIDDATA& grid, const Data& data) {
  double off = 0, water = 0;
  for (const FloodedColumns::Line& line : data.flooded.lines) {
    const double head = grid.HNEW.data()[line.cell - 1], taken = line.term.flow(head),
                 due = term_of_column(data, line.column, head).flow(head);
    off += std::fabs(taken - due);
    water += std::max(std::fabs(taken), std::fabs(due));
  }
  return {water > 0 ? off / water : 0, "EVAPOTRANSPIRATION"};
}

/// Reports what they took out.
template <class Term>
void report_evapotranspiration(FlowReport& report, const GRIDDATA& grid, View2<const int> layers,
                               int option, Term term) {
  for_each_active_column(grid, layers, [&](int column, int cell) {
    const double head = grid.HNEW.data()[cell - 1];
    report.add_outflow(cell, term(column, head).flow(head));
  });
  report.save_layers(layers, option == top_layer);
  report.book();
}
