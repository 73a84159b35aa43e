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
  void pour(const Place& source, double highest);
  bool gives(const Place& place) const;
  void run_down();
  std::size_t index(const Place& place) const { return layers_.index(place.layer, place.cell); }
  int& fed_by(const Place& place) { return fed_by_[index(place)]; }

  const LayerStack& layers_;
  std::vector<int> fed_by_;  ///< by which water, counted from 1, or 0; empty until asked
  struct Fed {
    Place place;
    double highest;  ///< that its water can rise to
  };
  std::vector<Fed> fed_;
  std::vector<std::uint8_t> is_flooded_;
  std::vector<std::uint8_t> is_closed_;  ///< whether water of rivers there has no way out
  int waters_ = 0;
};
