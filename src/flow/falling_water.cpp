#include "flow/falling_water.hpp"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "flow/storage.hpp"
#include "flow/wetting_and_drying.hpp"

namespace {

/// The water that a cell can still lose.
double held_above_bottom(const GRIDDATA& grid, const FlowLayer& layer, const Cell& cell) {
  const auto [k, r, c] = cell;
  const double levels[] = {grid.HNEW(c, r, k), double(grid.bottom(k)(c, r))};
  double volumes[2], slope;
  for (int i = 0; i < 2; ++i)
    fill_held_water(grid, layer, cell, 1, &levels[i], &volumes[i], &slope);
  return volumes[0] - volumes[1];
}

/// How the flow Q out of a cell changes with the head there. The conductance C grows while the
/// water thins, so that with C itself the head creeps down in ever shorter steps.
/// `last_flow` is what the equations of the last iteration had.
double coefficient(const GRIDDATA& grid, const FlowLayer& layer, const Cell& cell, double C,
                   double last_flow, double DELT) {
  constexpr double COUPLED = 1E-6;   ///< of the thinnest coupling: without any the cell is lost
  constexpr double AFFORDABLE = 10;  ///< times the water that the cell holds
  constexpr double MOST = 0.9;       ///< of its water that a cell loses in an iteration
  const auto [k, r, c] = cell;
  const double bottom = double(grid.bottom(k)(c, r)), height = double(grid.top(k)(c, r)) - bottom;
  const double head = grid.HNEW(c, r, k), Q = C * (head - double(grid.top(k + 1)(c, r)));
  // Else a draining cell would flood the one below in one iteration.
  if (DELT > 0 && Q * DELT > AFFORDABLE * held_above_bottom(grid, layer, cell)) return C;
  // C = KA / (water / 2 + what lies beneath), so that dC/dh = -C^2 / (2 KA).
  const double KA = double(layer.vertical_conductivity(c, r)) * grid.area(c, r);
  double M = std::max(C - C * Q / (2 * KA), COUPLED * 2 * KA / height);
  // In a steady period rain may pass through a cell that holds next to nothing: its film stays.
  if (DELT == 0) M = std::max(M, (Q - last_flow) / (MOST * (head - bottom)));
  return std::min(M, C);
}

struct Eased {
  int column;
  float M;
};

/// The columns of a row where water falls out of a cell whose head creeps.
std::vector<Eased> ease_creeping(const GRIDDATA& grid, const FlowLayer& above,
                                 const WaterTables& tables, int row, double DELT) {
  std::vector<Eased> eased;
  const int k = above.number;
  const std::int8_t* way = above.tables.way.slice(row).data();
  const std::uint8_t* falls = tables.falls.slice(row).data();
  for (int i = 0; i < grid.NCOLS; ++i) {
    if (falls[i] < WaterTables::LONG_FALL || std::abs(int(way[i])) < WaterTables::LONG_WAY)
      continue;
    const int c = i + 1;
    const float C = grid.CONDVERT(c, row, k);
    if (C > 0 && grid.HNEW(c, row, k) < double(grid.top(k)(c, row)))
      eased.push_back(
          {c, float(coefficient(grid, above, {k, row, c}, double(C), tables.fall(c, row), DELT))});
  }
  return eased;
}

/// Counts the iterations running in which water has fallen onto the cells of a row. Returns the
/// most, and 0 if none fell in the last iteration either.
int count_falls(const double* head, const float* top, int count, std::uint8_t* falls) {
  int most = 0;
  for (int i = 0; i < count; ++i) {
    const int before = falls[i], below_top = head[i] < double(top[i]) ? 1 : 0;
    const int now = below_top * std::min(before + 1, WaterTables::LONG_FALL);
    most = std::max(most, std::max(before, now));
    falls[i] = std::uint8_t(now);
  }
  return most;
}

/// `sign` is 1 for the cells that the water leaves.
void add_to_equations(GRIDDATA& grid, int layer, int row, const double* fall, double sign) {
  const int* IBOUND = grid.IBOUND.slice(layer).slice(row).data();
  double* CELLRHS = grid.CELLRHS.slice(layer).slice(row).data();
  for (int i = 0, n = grid.NCOLS; i < n; ++i) {
    const double flow = sign * fall[i];
    CELLRHS[i] += IBOUND[i] > 0 ? flow : 0;
  }
}

}  // namespace

void let_water_fall(GRIDDATA& grid, const FLOWDATA& flow, int layer, int row, double DELT) {
  const WaterTables& tables = flow.layer(layer).tables;
  const FlowLayer& upper = flow.layer(layer - 1);
  const double* head = grid.HNEW.slice(layer).slice(row).data();
  const float* top = grid.top(layer).slice(row).data();
  const int longest = count_falls(head, top, grid.NCOLS, tables.falls.slice(row).data());
  if (longest == 0) return;
  std::vector<Eased> eased;
  if (longest == WaterTables::LONG_FALL && !upper.tables.way.empty())
    eased = ease_creeping(grid, upper, tables, row, DELT);

  // With M = C the flow lacks what the head is below the top.
  const float* CONDVERT = grid.CONDVERT.slice(layer - 1).slice(row).data();
  double* fall = tables.fall.slice(row).data();
  for (int i = 0; i < grid.NCOLS; ++i)
    fall[i] = -double(CONDVERT[i]) * std::max(double(top[i]) - head[i], 0.0);
  for (const auto& [c, M] : eased) {
    float& C = grid.CONDVERT(c, row, layer - 1);
    tables.fall(c, row) +=
        (double(C) - double(M)) * (grid.HNEW(c, row, layer - 1) - grid.HNEW(c, row, layer));
    C = M;
  }
  add_to_equations(grid, layer, row, fall, -1);
  add_to_equations(grid, layer - 1, row, fall, 1);
}

Imbalance drained_cell(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  constexpr double SHARE = 0.01;  // worth another iteration, but too little to fail a time step
  if (grid.SSFLAG(KPERIOD) == 0) return {};
  for (int k = 1; k < grid.NLAYS; ++k) {
    const View2<const std::uint8_t> falls = flow.layer(k + 1).tables.falls;
    if (falls.empty() || flow.layer(k).tables.way.empty()) continue;
    const int* IBOUND = grid.IBOUND.slice(k).data();
    const double* head = grid.HNEW.slice(k).data();
    const float *top = grid.top(k).data(), *bottom = grid.bottom(k).data();
    for (int i = 0; i < falls.size(); ++i)
      if (falls.data()[i] > 1 && IBOUND[i] > 0 &&
          head[i] <= double(bottom[i]) + double(thinnest_film(top[i], bottom[i])))
        return {SHARE, "THE WATER IN LAYER " + std::to_string(k) + ", ROW " +
                           std::to_string(i / grid.NCOLS + 1) + ", COLUMN " +
                           std::to_string(i % grid.NCOLS + 1)};
  }
  return {};
}
