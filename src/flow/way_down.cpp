#include "flow/way_down.hpp"

#include <algorithm>
#include <cmath>

WayDown::WayDown(const LayerCells& upper, const LayerCells& lower, int i, double hair)
    : film(upper.water != nullptr ? upper.film(i) : 0),
      height(upper.layer.open_top ? 1E30 : upper.height(i)),
      gap(double(upper.bottom[i]) - double(lower.top[i])),
      joint(0),
      falls_freely(lower.layer.free_fall) {
  const WaterTables& tables = lower.layer.tables;
  joined = 1 / double(tables.joined.empty() ? upper.CONDVERT[i] : tables.joined.data()[i]);
  free = joined;
  water = height;
  per_depth = 0;
  if (upper.water != nullptr) {
    water = thickness(upper.water[i]);
    const double K = upper.vertical_conductivity(i);
    if (K > 0) per_depth = 0.5 / (K * upper.area(i));
  }
  if (!tables.free.empty()) {
    joint = hair * lower.film(i);
    const double half = 0.5 * lower.height(i) / (lower.vertical_conductivity(i) * lower.area(i));
    const double known = double(tables.free.data()[i]);
    free = known > 0 ? 1 / known : std::max(joined - half, per_depth * water);
  }
  // Where a cell holds several units, its water may resist less than the rest of it.
  per_depth = std::min(per_depth, free / water);
}

double WayDown::conductance(double depth, double above_top) const {
  const double more = per_depth * (thickness(depth) - water), without = 1 / (free + more);
  if (free == joined || above_top <= -joint) return without;
  const double with = 1 / (joined + more);
  return above_top >= 0 ? with : without * std::pow(with / without, 1 + above_top / joint);
}

double WayDown::flow(double depth, double above_top) const {
  const double fall = gap - (falls_freely ? std::max(above_top, 0.0) : above_top);
  const double fading = fall > 0 && film > 0 && depth < film ? std::max(depth, 0.0) / film : 1;
  return conductance(depth, above_top) * (depth + fall * fading);
}

/// A film conducts so well that the last digit of its head would tell too much: the solvers get the
/// conductance of a full cell. While the lower head is in the joint, much less comes if it rises.
double WayDown::slope(double depth, double above_top) const {
  const double missing = depth < film && per_depth > 0 ? per_depth * (height - film) : 0;
  const double usual = 1 / (1 / conductance(depth, above_top) + missing);
  if (free == joined || above_top >= 0 || above_top <= -joint) return usual;
  const double part = 1E-3 * joint;
  const double less = flow(depth, above_top) - flow(depth, above_top + part);
  return std::max(usual, std::min(less / part, 1 / (free + missing)));
}

bool water_may_fall(const GRIDDATA& grid, int layer, int row) {
  const double* head = grid.HNEW.slice(layer).slice(row).data();
  const float* top = grid.top(layer).slice(row).data();
  int may = 0;
  for (int i = 0; i < grid.NCOLS; ++i) may |= int(head[i] < double(top[i]));
  return may != 0;
}

namespace {

bool has_films(const LayerCells& cells, int from, int to) {
  int films = 0;
  if (cells.layer.tables.has_films)
    for (int i = from; i < to; ++i)
      films |= int(cells.IBOUND[i] != 0) & int(cells.water[i] < cells.film(i));
  return films != 0;
}

}  // namespace

void let_water_down(GRIDDATA& grid, FLOWDATA& flow, int layer, int row) {
  WaterTables& tables = flow.layer(layer).tables;
  const LayerCells upper(grid, flow.layer(layer - 1)), lower(grid, flow.layer(layer));
  const int from = (row - 1) * grid.NCOLS, to = from + grid.NCOLS;
  float* CONDVERT = grid.CONDVERT.slice(layer - 1).data();
  double *RHS_above = grid.CELLRHS.slice(layer - 1).data(),
         *CELLRHS = grid.CELLRHS.slice(layer).data(), *fall = tables.fall.data();
  std::copy(CONDVERT + from, CONDVERT + to, tables.joined.data() + from);
  std::fill(fall + from, fall + to, 0.0);
  const bool may_fall = lower.layer.free_fall && water_may_fall(grid, layer, row);
  if (!may_fall && !has_films(upper, from, to)) return;
  const double* HNEW = grid.HNEW.slice(layer).data();
  const double* head_above = grid.HNEW.slice(layer - 1).data();
  const double hair = flow.hair();
  for (int i = from; i < to; ++i) {
    if (CONDVERT[i] <= 0 || upper.IBOUND[i] == 0 || lower.IBOUND[i] == 0) continue;
    const WayDown way(upper, lower, i, hair);
    const double depth = upper.level(i, head_above[i]);
    const double above_top = lower.level(i, HNEW[i]) - lower.height(i);
    CONDVERT[i] = float(way.slope(depth, above_top));
    fall[i] = way.flow(depth, above_top) - double(CONDVERT[i]) * (head_above[i] - HNEW[i]);
    if (upper.IBOUND[i] > 0) RHS_above[i] += fall[i];
    if (lower.IBOUND[i] > 0) CELLRHS[i] -= fall[i];
  }
}
