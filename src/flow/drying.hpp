// Which cells run dry, once the solver has told how the heads stand. Those that only drain keep a
// film, and are back with the next rain. Dry for the rest of the time step are:
//   - in a steady step, which stores nothing: what no water can reach, and in the end what only
//     creeps away;
//   - cells whose wells and boundaries want more than there is, the lowest first;
//   - cells that fill without end, since their way down has run dry.
#pragma once

#include <vector>

#include "flow/layer_cells.hpp"
#include "flow/water_depths.hpp"

class Drying {
 public:
  Drying(const LayerStack& layers, FLOWDATA& flow) : layers_(layers), flow_(flow) {}
  /// Steady steps only. Returns whether there was any such cell.
  bool dry_without_source();
  /// Steady steps that take long: levels that stay far above heads close to the bottom.
  void dry_what_creeps();
  void dry_above_dry_ground(int column);
  /// Cells that lack water wait as full as those beside them, since thin water conducts nothing and
  /// finds none. In the end some have to go.
  void settle_lacks(const std::vector<int>& columns, WaterDepths& depths);

 private:
  struct Lacking {
    double head;
    std::size_t layer;
    int cell;
  };
  bool some_are_empty() const;
  WaterTables& tables(std::size_t layer) { return flow_.layers[layer].tables; }
  void dry(std::size_t layer, int i) { tables(layer).runs_dry.data()[i] = 1; }
  void dry_the_lowest(std::vector<Lacking>& lacking);

  const LayerStack& layers_;
  FLOWDATA& flow_;
};
