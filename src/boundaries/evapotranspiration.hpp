// How evapotranspiration depends on the head of a cell: the full rate while the head is at or above
// the surface, nothing from the extinction depth on, and lines between.
#pragma once

#include "boundaries/areal.hpp"
#include "utilities/flow_report.hpp"

/// The flow into a cell as a line in its head: slope x head + constant.
struct FlowLine {
  float slope = 0, constant = 0;
};

/// One line from the full rate at the surface to nothing at the extinction depth.
inline FlowLine evapotranspiration(float rate, float surface, float depth, double head) {
  if (head >= double(surface)) return {0, -rate};
  if (double(surface) - head >= double(depth)) return {};
  return {-(rate / depth), rate * surface / depth - rate};
}

/// Adds the lines of all columns to the cell equations; `line(column, head)` gives them.
template <class Line>
void add_evapotranspiration(GRIDDATA& grid, View2<const int> layers, Line line) {
  for_each_active_column(grid, layers, [&](int column, int cell) {
    const FlowLine flow = line(column, grid.HNEW.data()[cell - 1]);
    grid.CELLRHS.data()[cell - 1] -= flow.constant;
    grid.CELLDIAG.data()[cell - 1] += flow.slope;
  });
}

/// Reports what they took out.
template <class Line>
void report_evapotranspiration(FlowReport& report, const GRIDDATA& grid, View2<const int> layers,
                               int option, Line line) {
  for_each_active_column(grid, layers, [&](int column, int cell) {
    const double head = grid.HNEW.data()[cell - 1];
    const FlowLine flow = line(column, head);
    report.add_outflow(cell, head * double(flow.slope) + double(flow.constant));
  });
  report.save_layers(layers, option == top_layer);
  report.book();
}
