#include "flow/water_sources.hpp"

#include <algorithm>
#include <queue>
#include <utility>

bool WaterSources::is_outlet(const Place& place) const {
  if (layers_[place.layer].IBOUND[place.cell] < 0) return true;
  return layers_[place.layer].CELLDIAG[place.cell] != 0;
}

/// Calls visit(place, sill) for the cells that a cell is joined to.
template <class Visit>
void WaterSources::visit_joined(const Place& place, Visit visit) const {
  const auto [k, i] = place;
  const auto look = [&](std::size_t layer, int cell) {
    if (!layers_[layer].runs_dry(cell)) visit(Place{layer, cell}, layers_[layer].sill(cell));
  };
  layers_[k].visit_beside(i, [&, k = k](int neighbour, double, bool) { look(k, neighbour); });
  if (k > 0 && layers_.down(k - 1, i) != 0) look(k - 1, i);
  if (layers_.down(k, i) != 0) look(k + 1, i);
}

bool WaterSources::reach(std::size_t layer, int i) {
  return is_fed(layer, i) || reached({layer, i}) != 0;
}

bool WaterSources::is_fed(std::size_t layer, int i) {
  for (std::size_t k = layer;; --k) {
    if (layers_.source_level(k, i) > LayerStack::NO_SOURCE) return true;
    if (k == 0 || layers_.down(k - 1, i) == 0) break;
  }
  if (reached_.empty()) follow_all();
  return gets_rain_[index({layer, i})] != 0;
}

/// From the highest source down. What one has flooded needs no other; rain comes last.
void WaterSources::follow_all() {
  reached_.resize(layers_.size() * std::size_t(layers_[0].count));
  gets_rain_.resize(reached_.size());
  std::vector<std::pair<double, Place>> sources;
  std::vector<Place> rains;
  for (std::size_t k = 0; k < layers_.size(); ++k)
    for (int i = 0; i < layers_[k].count; ++i) {
      const double level = layers_.source_level(k, i);
      if (level == LayerStack::RAIN)
        rains.push_back({k, i});
      else if (level > LayerStack::NO_SOURCE)
        sources.push_back({level, {k, i}});
    }
  std::stable_sort(sources.begin(), sources.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  for (const auto& [level, place] : sources) flood(place, level);
  for (const Place& place : rains) pour(place);
  run_down();
}

/// Water whose surface stands at this level reaches all joined cells with lower bottoms.
void WaterSources::flood(const Place& source, double level) {
  if (std::exchange(reached(source), FLOODED) != 0) return;
  std::vector<Place> front{source};
  while (!front.empty()) {
    const Place place = front.back();
    front.pop_back();
    visit_joined(place, [&](const Place& next, double over) {
      if (over < level && std::exchange(reached(next), FLOODED) == 0) front.push_back(next);
    });
  }
}

/// Rain rises until it finds the lowest way out, or to other water.
void WaterSources::pour(const Place& source) {
  struct Next {
    double sill;
    Place place;
    bool operator<(const Next& other) const { return sill > other.sill; }
  };
  std::priority_queue<Next> front;
  front.push({0, source});
  const int number = ++rains_;
  while (!front.empty()) {
    const Place place = front.top().place;
    front.pop();
    gets_rain_[index(place)] = 1;
    int& reached_by = reached(place);
    if (reached_by == number) continue;
    if (reached_by != 0) return;
    reached_by = number;
    if (is_outlet(place)) return;
    visit_joined(place, [&](const Place& next, double over) {
      if (reached(next) != number) front.push({over, next});
    });
  }
}

/// From where it has risen to, rain runs down along the bottoms, and over those that it stands
/// above.
void WaterSources::run_down() {
  std::vector<Place> front;
  for (std::size_t k = 0; k < layers_.size(); ++k)
    for (int i = 0; i < layers_[k].count; ++i)
      if (gets_rain_[index({k, i})] != 0) front.push_back({k, i});
  while (!front.empty()) {
    const Place place = front.back();
    front.pop_back();
    const LayerCells& cells = layers_[place.layer];
    const double level = std::max(cells.sill(place.cell), cells.head[place.cell]);
    visit_joined(place, [&](const Place& next, double over) {
      if (over < level && std::exchange(gets_rain_[index(next)], std::uint8_t(1)) == 0)
        front.push_back(next);
    });
  }
}
