// Flow between neighbouring cells, from their heads and the conductance between them.
#pragma once

#include <algorithm>
#include <array>

#include "flow/flowdata.hpp"

/// The head of a cell as the cell above it feels it: while the head is below the cell's top, water
/// falls freely onto it, and the flow no longer depends on it.
inline double head_from_above(const FlowLayer& layer, double head, float top) {
  return layer.free_fall ? std::max(head, double(top)) : head;
}

enum class Face { right, front, lower };

/// Flow from each cell through one of its faces into the next column, row or layer. It is 0 at the
/// end of the grid, beside an inactive cell and, unless asked for, between two specified heads.
void fill_face_flows(Face face, const GRIDDATA& grid, const FLOWDATA& flow,
                     bool between_specified_heads, View3<float> flows);
/// The same for one cell.
double flow_through(Face face, const Cell& cell, const GRIDDATA& grid, const FLOWDATA& flow,
                    bool between_specified_heads);

/// Flows from a cell to its neighbours: in the previous and the next column, the previous and the
/// next row, above and below.
std::array<double, 6> flows_to_neighbours(const Cell& cell, const GRIDDATA& grid,
                                          const FLOWDATA& flow, bool between_specified_heads);
