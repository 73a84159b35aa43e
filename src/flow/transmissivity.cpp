/*
 * Finds a cell's transmissivities along rows and columns: conductivity times wet thickness where
 * the layer has conductivities, or else worked back from the conductances of the faces around the
 * cell.
 */
#include "flow/transmissivity.hpp"

#include <algorithm>

#include "flow/flowdata.hpp"

namespace {

/// Harmonic mean of both sides; a closed side counts like the other one.
double mean_of_sides(double one, double other) {
  // Sides of 4 and 12 give 6, and 4 beside a closed one gives 4. Two closed ones stay 0, which the
  // next check keeps out of the division.
  if (one <= 0) one = other;
  if (other <= 0) other = one;
  return one > 0 ? 2 * one * other / (one + other) : 0;
}

/// Where transmissivities are given, only the conductances of the faces still know them.
Transmissivity from_conductances(const GRIDDATA& grid, const Cell& cell) {
  const auto [k, r, c] = cell;
  const auto row_face = [&, k = k, r = r](int left) {
    if (left < 1 || left == grid.NCOLS) return 0.0;
    // Conductance times the distance between centres, over the width of the face: 50 between
    // columns of 100 and 200 in a row of 75 gives 50 * 150 / 75 = 100.
    return double(grid.CONDROW(left, r, k)) * double(grid.DELR(left) + grid.DELR(left + 1)) / 2 /
           double(grid.DELC(r));
  };
  const auto column_face = [&, k = k, c = c](int upper) {
    if (upper < 1 || upper == grid.NROWS) return 0.0;
    return double(grid.CONDCOL(c, upper, k)) * double(grid.DELC(upper) + grid.DELC(upper + 1)) / 2 /
           double(grid.DELR(c));
  };
  const double along_rows = mean_of_sides(row_face(c - 1), row_face(c));
  const double along_columns = mean_of_sides(column_face(r - 1), column_face(r));
  // A direction with both faces closed takes the value of the other one.
  return {along_rows > 0 ? along_rows : along_columns,
          along_columns > 0 ? along_columns : along_rows};
}

}  // namespace

Transmissivity cell_transmissivity(const GRIDDATA& grid, const Cell& cell) {
  const auto [k, r, c] = cell;
  const FlowLayer& layer = current<FLOWDATA>().layer(k);
  if (grid.IBOUND(c, r, k) == 0) return {};
  if (layer.conductivity.empty()) return from_conductances(grid, cell);
  const float thickness = std::max(saturated_thickness(grid, layer, c, r), 0.0F);
  const double along_rows = double(layer.conductivity(c, r)) * double(thickness);
  return {along_rows, along_rows * double(layer.column_ratio(c, r))};
}
