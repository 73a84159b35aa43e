/*
 * Works out what flows from each cell of a row to the one below, and puts it into the equations of
 * both layers. let_water_down leaves the row's conductances alone if heads tell the whole flow.
 * Otherwise a WayDown for each joined pair gives the rate, its slopes and a conductance for the
 * solvers. It starts from the conductances set aside in `joined`, since CONDVERT is then
 * overwritten.
 */
#include "flow/way_down.hpp"

#include <algorithm>
#include <cmath>

WayDown::WayDown(const LayerCells& upper, const LayerCells& lower, int i, double joint_part)
    : film_(upper.water != nullptr ? upper.film(i) : 0),
      height_(upper.layer.open_top ? 1E30 : upper.height(i)),
      gap_(double(upper.bottom[i]) - double(lower.top[i])),
      falls_freely_(lower.layer.free_fall),
      lower_film_(lower.water != nullptr ? lower.film(i) : 0),
      lower_height_(lower.height(i)),
      units_(upper.water != nullptr ? upper.layer.units : nullptr),
      i_(i),
      bottom_(double(upper.bottom[i])),
      area_(upper.area(i)) {
  const WaterTables& tables = lower.layer.tables;
  joined_resistance_ =
      1 / double(tables.joined.empty() ? upper.CONDVERT[i] : tables.joined.data()[i]);
  free_resistance_ = joined_resistance_;
  if (!tables.free.empty() && tables.free.data()[i] > 0) {
    free_resistance_ = 1 / double(tables.free.data()[i]);
    joint = joint_part * lower.height(i);
  }
  const double K = upper.water != nullptr ? upper.vertical_conductivity(i) : 0;
  if (K > 0) per_depth_ = 0.5 / (K * area_);
  // The given conductances already hold this half, so flow() adds only what another depth changes
  // in it: at the same depth, nothing.
  half_ = upper.water != nullptr ? upper_half(thickness(upper.water[i])) : 0;
}

WayDown::Flow WayDown::flow(double depth, double above_top) const {
  const double water = thickness(depth), half = upper_half(water), more = half - half_;
  const double without = 1 / (free_resistance_ + more), with = 1 / (joined_resistance_ + more);
  // 0 where the head is a whole joint or more below the top, 1 from the top on, and 1 throughout
  // without a joint.
  const double part = joint > 0 ? std::clamp(1 + above_top / joint, 0.0, 1.0) : 1;
  const double ratio = part > 0 && with < without ? std::log(with / without) : 0;
  // Goes between the two by their logarithms: with 4 without the half cell, 1 with it and a part
  // of 0.5, C is 4 x exp(0.5 x ln 0.25) = 2.
  const double C = part == 1 ? with : without * std::exp(part * ratio);

  const bool feels_head = !falls_freely_ || above_top > 0;
  const double beneath = gap_ - (feels_head ? above_top : 0);  // from the bottom to the water there
  const bool fades = beneath > 0 && film_ > 0 && depth < film_;
  const double fading = fades ? std::max(depth, 0.0) / film_ : 1;
  // Half a film of 0.01 above a free fall of 2 counts as 0.005 + 2 x 0.5 = 1.005; at depth 0
  // nothing is left of the fall.
  const double drop = depth + beneath * fading;

  Flow flow{C * drop, C * (fades ? 1 + beneath / film_ : 1), feels_head ? -C * fading : 0, C};
  const double below = lower_height_ + above_top;            // depth
  if (drop < 0 && lower_film_ > 0 && below < lower_film_) {  // the lower cell gives, from a film
    const double given = std::max(below, 0.0) / lower_film_;
    flow = {given * flow.rate, given * flow.by_depth,
            given * flow.by_above_top + flow.rate / lower_film_, C};
  }
  // C follows the depth only while thickness() returns the depth itself; where it is held at a
  // bound, the resistance stays the same.
  if (water == depth)
    flow.by_depth -= flow.rate * half_slope(water, half) * ((1 - part) * without + part * with);
  if (part > 0 && part < 1) flow.by_above_top += flow.rate * ratio / joint;
  // A film conducts so well that the last digit of its head would tell too much: the solvers get
  // the conductance of a full cell.
  if (depth < film_) flow.conductance = 1 / (1 / C + upper_half(height_) - half);
  return flow;
}

namespace {

/// Whether some heads of a row stand below the tops of their cells.
bool water_may_fall(const GRIDDATA& grid, int layer, int row) {
  const double* head = grid.HNEW.slice(layer).slice(row).data();
  const float* top = grid.top(layer).slice(row).data();
  int may = 0;
  for (int i = 0; i < grid.NCOLS; ++i) may |= int(head[i] < double(top[i]));
  return may != 0;
}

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
  const double joint_part = flow.joint_part();
  for (int i = from; i < to; ++i) {
    // Resistances are 1 / conductance, so pairs without one must be left out before a WayDown is
    // made.
    if (CONDVERT[i] <= 0 || upper.IBOUND[i] == 0 || lower.IBOUND[i] == 0) continue;
    const WayDown way(upper, lower, i, joint_part);
    const double depth = upper.water_depth(i, head_above[i]);
    const double above_top = lower.water_depth(i, HNEW[i]) - lower.height(i);
    const WayDown::Flow down = way.flow(depth, above_top);
    CONDVERT[i] = float(down.conductance);
    // Taken with CONDVERT as rounded to float, so that both terms add up to the rate at these
    // heads.
    fall[i] = down.rate - double(CONDVERT[i]) * (head_above[i] - HNEW[i]);
    // What leaves the upper cell enters the lower one, hence the opposite signs; specified heads
    // have no equation to correct.
    if (upper.IBOUND[i] > 0) RHS_above[i] += fall[i];
    if (lower.IBOUND[i] > 0) CELLRHS[i] -= fall[i];
  }
}
