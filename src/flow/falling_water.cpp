/*
 * Decides how water enters a cell from the layer above, and writes that flow into the equations as
 * a conductance times a head difference plus a constant. measure_inflows turns fall from that
 * constant into the flow of the last solution, so it needs the conductances and inflows that
 * solution had. choose_inflows compares this flow with what each way of entering would bring, and
 * sets the conductances. let_water_fall then makes fall a constant again and adds it to both
 * layers.
 */
#include "flow/falling_water.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

#include "flow/storage.hpp"

namespace {

/// `sign` is 1 for the cells that the water leaves.
void add_to_equations(GRIDDATA& grid, int layer, int row, const double* fall, double sign) {
  const int* IBOUND = grid.IBOUND.slice(layer).slice(row).data();
  double* CELLRHS = grid.CELLRHS.slice(layer).slice(row).data();
  for (int i = 0, n = grid.NCOLS; i < n; ++i) {
    // Known flows stand on the right side with their sign reversed: 3 into the lower cell takes 3
    // from its CELLRHS, and the cell above, which loses them, gets 3 more.
    const double flow = sign * fall[i];
    CELLRHS[i] += IBOUND[i] > 0 ? flow : 0;
  }
}

/// The cells of a row that water comes into, and those above.
struct InflowRow {
  const int* IBOUND;
  const double *upper_head, *head;
  const float *top, *bottom;
  float* CONDVERT;
  double* fall;
  Inflow* inflow;
  std::uint8_t* turns;

  InflowRow(GRIDDATA& grid, WaterTables& tables, int layer, int row)
      : IBOUND(grid.IBOUND.slice(layer).slice(row).data()),
        upper_head(grid.HNEW.slice(layer - 1).slice(row).data()),
        head(grid.HNEW.slice(layer).slice(row).data()),
        top(grid.top(layer).slice(row).data()),
        bottom(grid.bottom(layer).slice(row).data()),
        CONDVERT(grid.CONDVERT.slice(layer - 1).slice(row).data()),
        fall(tables.fall.slice(row).data()),
        inflow(tables.inflow.slice(row).data()),
        turns(tables.turns.slice(row).data()) {}

  /// The first time that the head passes the top, the inflow follows. From then on `fall` decides,
  /// which holds what the cell takes with its head at the top.
  Inflow next_inflow(int i, double free) {
    const Inflow by_head = head[i] < double(top[i]) ? Inflow::falls : Inflow::joins;
    if (IBOUND[i] < 0 || inflow[i] == by_head) return by_head;
    if (inflow[i] != Inflow::rests) {
      const bool is_first_turn = turns[i] == 0;
      // The count stops at 255, because a wrap to 0 would make a later turn pass for the first.
      if (turns[i] < std::numeric_limits<std::uint8_t>::max()) ++turns[i];
      if (is_first_turn) return by_head;
    }
    const double above = upper_head[i] - double(top[i]);
    // A resting cell with free = 2, CONDVERT = 1 and above = 3 would get 6 by free fall and 3 by
    // joined water. If it takes 7 at its top, the water falls; if it takes 2, the water joins; at
    // 4.5 neither fits, and the head goes on resting.
    if (std::isinf(fall[i]) || (inflow[i] != Inflow::falls && fall[i] >= free * above))
      return Inflow::falls;
    return fall[i] <= double(CONDVERT[i]) * above ? Inflow::joins : Inflow::rests;
  }
};

/// Of a full cell. Held lower, it takes about as much more for each unit.
double transmissivity(const FlowLayer& layer, int cell, double height) {
  return double(layer.conductivity.data()[cell]) * height;
}

/// Holds heads that rest at the top against all that their cells would take below it.
void hold_heads(GRIDDATA& grid, FlowLayer& layer, int row, const InflowRow& cells,
                double per_time) {
  constexpr double FIRMLY = 10;
  double* CELLDIAG = grid.CELLDIAG.slice(layer.number).slice(row).data();
  double* CELLRHS = grid.CELLRHS.slice(layer.number).slice(row).data();
  const float* down =
      layer.number < grid.NLAYS ? grid.CONDVERT.slice(layer.number).slice(row).data() : nullptr;
  float* grip = layer.tables.grip.slice(row).data();
  for (int i = 0; i < grid.NCOLS; ++i) {
    if (cells.inflow[i] != Inflow::rests) continue;
    const double top = double(cells.top[i]), height = top - double(cells.bottom[i]);
    double stored = 0, storage = 0;
    if (per_time > 0)
      fill_held_water(grid, layer, {layer.number, row, i + 1}, 1, &top, &stored, &storage);
    const double takes = transmissivity(layer, (row - 1) * grid.NCOLS + i, height) +
                         double(cells.CONDVERT[i]) + (down != nullptr ? double(down[i]) : 0) +
                         storage * per_time;
    // Ten times what the cell takes for each unit of head. If that is 5, hold is 50, and a head
    // 0.01 above the top loses 0.5. surplus_of_inflow finds this flow again from grip.
    const double hold = FIRMLY * takes;
    grip[i] = float(hold);
    CELLDIAG[i] -= hold;
    CELLRHS[i] -= hold * top;
  }
}

// Finds what the lower cell takes with its head at the top: the flow of the last solution less its
// surplus. Infinity stands for a film above that gives all it gets, and makes next_inflow choose
// free fall.
void measure_inflow(const LayerCells& upper, const LayerCells& lower, int i, double& fall) {
  if (upper.IBOUND[i] == 0 || lower.IBOUND[i] == 0) return;
  const Inflow inflow = lower.inflow(i);
  const double C = double(upper.CONDVERT[i]), above_top = lower.head[i] - double(lower.top[i]);
  double flow = C * (upper.head[i] - lower.head[i]) + fall;
  const bool is_low =
      upper.water != nullptr && upper.layer.tables.settled.data()[i] == WaterTables::EMPTY;
  const bool is_film = is_low || (upper.water != nullptr && upper.water[i] <= 2 * upper.film(i));
  flow -= surplus_of_inflow(lower, i);
  // A film gives what it gets, whatever the lower cell takes.
  const bool gives_all =
      inflow == Inflow::falls ? is_film && above_top <= 2 * upper.film(i) : is_low;
  fall = gives_all ? std::numeric_limits<double>::infinity() : flow;
}

}  // namespace

double surplus_of_inflow(const LayerCells& cells, int i) {
  const WaterTables& tables = cells.layer.tables;
  const double above_top = cells.head[i] - double(cells.top[i]);
  if (cells.inflow(i) == Inflow::rests) return double(tables.grip.data()[i]) * above_top;
  if (cells.inflow(i) != (above_top < 0 ? Inflow::joins : Inflow::falls)) return 0;
  // Negative for a joined cell with its head below the top, which raises the measured flow. More
  // turns soften it: a transmissivity of 4 and a head 0.5 above the top give 4 at the first turn
  // and 2 at the second.
  return 2 * transmissivity(cells.layer, i, cells.height(i)) * above_top /
         std::max(1, int(tables.turns.data()[i]));
}

bool water_may_fall(const GRIDDATA& grid, const FLOWDATA& flow, int layer, int row) {
  const double* head = grid.HNEW.slice(layer).slice(row).data();
  const float* top = grid.top(layer).slice(row).data();
  const Inflow* inflow = flow.layer(layer).tables.inflow.slice(row).data();
  const double* fall = flow.layer(layer).tables.fall.slice(row).data();
  // The test of fall keeps a row in play after its heads have risen, until let_water_fall has
  // brought the old values to 0.
  int may = 0;
  for (int i = 0; i < grid.NCOLS; ++i)
    may |= int(head[i] < double(top[i])) | int(fall[i] != 0) | int(inflow[i] != Inflow::joins);
  return may != 0;
}

void measure_inflows(const GRIDDATA& grid, FLOWDATA& flow, const LayerStack& layers) {
  for (std::size_t k = 0; k + 1 < layers.size(); ++k) {
    // Given leakances are the same, however water comes in.
    if (layers[k + 1].fall == nullptr || layers[k + 1].layer.vertical.empty()) continue;
    double* fall = flow.layers[k + 1].tables.fall.data();
    for (int r = 1; r <= grid.NROWS; ++r)
      if (water_may_fall(grid, flow, int(k) + 2, r))
        for (int i = (r - 1) * grid.NCOLS; i < r * grid.NCOLS; ++i)
          measure_inflow(layers[k], layers[k + 1], i, fall[i]);
  }
}

void choose_inflows(GRIDDATA& grid, FLOWDATA& flow, int layer, int row, const float* free) {
  // What comes doesn't follow the heads then, but solvers need some conductance between two cells.
  constexpr float WHILE_RESTING = 0.01F;
  InflowRow cells(grid, flow.layer(layer).tables, layer, row);
  for (int i = 0; i < grid.NCOLS; ++i) {
    const bool is_open = cells.CONDVERT[i] > 0;
    // next_inflow compares with CONDVERT as it was formed, so the lines that change it have to
    // come after.
    cells.inflow[i] = is_open ? cells.next_inflow(i, double(free[i])) : Inflow::joins;
    if (cells.inflow[i] == Inflow::falls) cells.CONDVERT[i] = free[i];
    if (cells.inflow[i] == Inflow::rests) cells.CONDVERT[i] *= WHILE_RESTING;
  }
}

void let_water_fall(GRIDDATA& grid, FLOWDATA& flow, int layer, int row, double per_time) {
  FlowLayer& properties = flow.layer(layer);
  const InflowRow cells(grid, properties.tables, layer, row);
  int some_rest = 0;
  for (int i = 0; i < grid.NCOLS; ++i) {
    const double C = double(cells.CONDVERT[i]);
    // Takes out what the small conductance brings, so that both together make the measured flow:
    // with fall = 6, C = 0.02 and heads of 105 and 100, it is 6 - 0.1 = 5.9.
    const double as_taken = cells.fall[i] - C * (cells.upper_head[i] - cells.head[i]);
    const double freely = -C * std::max(double(cells.top[i]) - cells.head[i], 0.0);
    const bool rests = cells.inflow[i] == Inflow::rests;
    cells.fall[i] = rests ? as_taken : freely;
    some_rest |= int(rests);
  }
  if (some_rest != 0) hold_heads(grid, properties, row, cells, per_time);
  add_to_equations(grid, layer, row, cells.fall, -1);
  add_to_equations(grid, layer - 1, row, cells.fall, 1);
}
