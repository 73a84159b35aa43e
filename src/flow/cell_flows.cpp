/*
 * Computes what passes between neighbouring cells, for a whole grid or for one cell. Both ways end
 * in the same row loop, so they follow the same rules about inactive cells and specified heads. A
 * flow belongs to the cell with the lower column, row or layer number and is positive when it
 * leaves that cell for the next one. Callers first check that a next cell exists, because the loop
 * reads its values unchecked.
 */
#include "flow/cell_flows.hpp"

namespace {

/// What flows through a face besides conductance times head difference; null where nothing does.
const double* besides(Face face, const Cell& first, const FLOWDATA& flow) {
  const auto [k, r, c] = first;
  if (face == Face::lower) {
    // The term for a lower face is stored with the cell below it, hence k + 1; that layer must
    // exist.
    const View2<const double> fall = flow.layer(k + 1).tables.fall;
    return fall.empty() ? nullptr : &fall(c, r);
  }
  const View3<const double> cross = face == Face::right ? flow.cross_right : flow.cross_front;
  return cross.empty() ? nullptr : &cross(c, r, k);
}

/// Flows from `count` cells of a row, the first of which is given, through the same face. This is
/// the only place that knows what flows between two cells.
template <class Flow>
void fill_flows(Face face, const Cell& first, int count, const GRIDDATA& grid, const FLOWDATA& flow,
                bool between_specified_heads, Flow* flows) {
  const int n = grid.cell_number(first) - 1;
  // Distance in the arrays to the cell behind the face: with 10 columns and 5 rows it is 1, 10 or
  // 50.
  const int to_next = face == Face::right   ? 1
                      : face == Face::front ? grid.NCOLS
                                            : grid.NCOLS * grid.NROWS;
  const Array3<float>& conductances = face == Face::right   ? grid.CONDROW
                                      : face == Face::front ? grid.CONDCOL
                                                            : grid.CONDVERT;
  const int* const here = grid.IBOUND.data() + n;
  const int* const there = here + to_next;
  const double* const head = grid.HNEW.data() + n;
  const double* const next_head = head + to_next;
  const float* const conductance = conductances.data() + n;
  const int always = int(between_specified_heads);
  const auto fill = [&](auto rate) {
    for (int i = 0; i < count; ++i) {
      // Without `always`, two cells with IBOUND -1 give 0 here and so no flow; one positive IBOUND
      // is enough to let it through.
      const int one_varies = int(here[i] > 0) | int(there[i] > 0) | always;
      const int connected = int(here[i] != 0) & int(there[i] != 0) & one_varies;
      const double flow_of_cell = rate(i);
      flows[i] = connected != 0 ? Flow(flow_of_cell) : 0;
    }
  };
  const auto by_heads = [=](int i) { return (head[i] - next_head[i]) * double(conductance[i]); };
  // The pointer is tested once, outside the loop; its values must lie side by side along the row,
  // as `more[i]` steps through the columns.
  if (const double* const more = besides(face, first, flow))
    fill([=](int i) { return by_heads(i) + more[i]; });
  else
    fill(by_heads);
}

/// How many cells of a row have a next one behind this face.
int cells_with_next(Face face, int layer, int row, const GRIDDATA& grid) {
  if (face == Face::right) return grid.NCOLS - 1;
  return (face == Face::front ? row < grid.NROWS : layer < grid.NLAYS) ? grid.NCOLS : 0;
}

}  // namespace

void fill_face_flows(Face face, const GRIDDATA& grid, const FLOWDATA& flow,
                     bool between_specified_heads, View3<float> flows) {
  // Moves on by a full row each time, even when no flow was found, so `flows` must hold the whole
  // grid without gaps.
  float* to = flows.data();
  for (int k = 1; k <= grid.NLAYS; ++k)
    for (int r = 1; r <= grid.NROWS; ++r, to += grid.NCOLS) {
      const int count = cells_with_next(face, k, r, grid);
      if (count > 0) fill_flows(face, {k, r, 1}, count, grid, flow, between_specified_heads, to);
      // Clears the last column for right faces (entry 10 of 10), or the entire last row or layer
      // for the others.
      std::fill(to + count, to + grid.NCOLS, 0.0F);
    }
}

double flow_through(Face face, const Cell& cell, const GRIDDATA& grid, const FLOWDATA& flow,
                    bool between_specified_heads) {
  double rate = 0;
  // At the grid's end the rate stays 0: column 10 of 10 fails the test 10 <= 9 for a right face.
  if (cell.column <= cells_with_next(face, cell.layer, cell.row, grid))
    fill_flows(face, cell, 1, grid, flow, between_specified_heads, &rate);
  return rate;
}

std::array<double, 6> flows_to_neighbours(const Cell& cell, const GRIDDATA& grid,
                                          const FLOWDATA& flow, bool between_specified_heads) {
  const auto out = [&](Face face) {
    return flow_through(face, cell, grid, flow, between_specified_heads);
  };
  // What enters this cell from the one before leaves it with the opposite sign.
  const auto back = [&](Face face, const Cell& before) {
    // The first column, row or layer has nothing before it, and `flow_through` checks only the far
    // end.
    if (before.layer < 1 || before.row < 1 || before.column < 1) return 0.0;
    return -flow_through(face, before, grid, flow, between_specified_heads);
  };
  const auto [k, r, c] = cell;
  // Positive values leave the cell: heads 5 and 4 with conductance 2 give 2 for the first cell and
  // -2 for the second, if nothing else flows there.
  return {back(Face::right, {k, r, c - 1}), out(Face::right),
          back(Face::front, {k, r - 1, c}), out(Face::front),
          back(Face::lower, {k - 1, r, c}), out(Face::lower)};
}
