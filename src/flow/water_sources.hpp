// Where water can come from in a steady step. A cell whose head has fallen to its bottom waits for
// water if some can reach it. What none can reach is dry at once, whatever stands there.
#pragma once

#include <cstdint>
#include <vector>

#include "flow/layer_cells.hpp"

class WaterSources {
 public:
  explicit WaterSources(const LayerStack& layers) : layers_(layers) {}
  /// Whether water can reach a cell. Rain on the cell or above it is soon seen; only where there is
  /// none, the paths of all water are followed, once for all cells.
  bool reach(std::size_t layer, int i);
  /// Whether water comes into a cell or one above it, or rain runs down to it or leaves over it.
  bool is_fed(std::size_t layer, int i);

 private:
  struct Place {
    std::size_t layer;
    int cell;
  };
  bool is_outlet(const Place& place) const;
  void follow_all();
  template <class Visit>
  void visit_joined(const Place& place, Visit visit) const;
  void flood(const Place& source, double level);
  void pour(const Place& source);
  void run_down();
  std::size_t index(const Place& place) const { return layers_.index(place.layer, place.cell); }
  int& reached(const Place& place) { return reached_[index(place)]; }

  const LayerStack& layers_;
  static constexpr int FLOODED = -1;
  std::vector<int> reached_;  ///< FLOODED, or by which rain, counted from 1; empty until asked
  int rains_ = 0;
  std::vector<std::uint8_t> gets_rain_;
};
