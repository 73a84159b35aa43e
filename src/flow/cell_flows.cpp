#include "flow/cell_flows.hpp"

double flow_through(Face face, const Cell& cell, const GRIDDATA& grid, const FLOWDATA& flow,
                    bool between_specified_heads) {
  const auto [k, r, c] = cell;
  const int k2 = k + int(face == Face::lower), r2 = r + int(face == Face::front),
            c2 = c + int(face == Face::right);
  if (k2 > grid.NLAYS || r2 > grid.NROWS || c2 > grid.NCOLS) return 0;
  const int here = grid.IBOUND(c, r, k), there = grid.IBOUND(c2, r2, k2);
  if (here == 0 || there == 0) return 0;
  if (here < 0 && there < 0 && !between_specified_heads) return 0;

  const double head = grid.HNEW(c, r, k);
  double next_head = grid.HNEW(c2, r2, k2);
  if (face == Face::lower)
    next_head = head_from_above(flow.layer(k2), next_head, grid.top(k2)(c, r));
  const Array3<float>& conductance = face == Face::right   ? grid.CONDROW
                                     : face == Face::front ? grid.CONDCOL
                                                           : grid.CONDVERT;
  return (head - next_head) * double(conductance(c, r, k));
}

std::array<double, 6> flows_to_neighbours(const Cell& cell, const GRIDDATA& grid,
                                          const FLOWDATA& flow, bool between_specified_heads) {
  const auto out = [&](Face face) {
    return flow_through(face, cell, grid, flow, between_specified_heads);
  };
  // What enters this cell from the one before leaves it with the opposite sign.
  const auto back = [&](Face face, const Cell& before) {
    if (before.layer < 1 || before.row < 1 || before.column < 1) return 0.0;
    return -flow_through(face, before, grid, flow, between_specified_heads);
  };
  const auto [k, r, c] = cell;
  return {back(Face::right, {k, r, c - 1}), out(Face::right),
          back(Face::front, {k, r - 1, c}), out(Face::front),
          back(Face::lower, {k - 1, r, c}), out(Face::lower)};
}
