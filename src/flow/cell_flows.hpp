// Flow between neighbouring cells, from their heads and the conductance between them.
#pragma once

#include <array>

#include "flow/flowdata.hpp"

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
