// How evapotranspiration depends on the head of a cell: the full rate while the head is at or above
// the surface, nothing from the extinction depth on, and lines between.
#pragma once

#include "boundaries/areal.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/flow_report.hpp"

/// One line from the full rate at the surface to nothing at the extinction depth.
inline BoundaryTerm evapotranspiration(double rate, double surface, double depth, double head) {
  if (head >= surface) return {0, -rate};
  if (surface - head >= depth) return {};
  const double slope = rate / depth;
  return {slope, slope * (surface - depth)};
}

/// Adds the terms of all columns to the cell equations; `term(column, head)` gives them.
template <class Term>
void add_evapotranspiration(GRIDDATA& grid, View2<const int> layers, Term term) {
  for_each_active_column(grid, layers, [&](int column, int cell) {
    add_term(grid, cell, term(column, grid.HNEW.data()[cell - 1]));
  });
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
