#include "flow/water_sources.hpp"

#include <algorithm>
#include <cmath>
#include <queue>
#include <utility>

namespace {

constexpr double NO_SOURCE = -1E300, RAIN = 1E300;  ///< rain rises until it finds a way out

/// What water must rise above to enter a cell. It always finds a way through a layer whose
/// conductances don't follow the head.
double sill(const LayerCells& cells, int i) {
  return cells.water != nullptr ? double(cells.bottom[i]) : NO_SOURCE;
}

}  // namespace

WaterSources::OwnTerms WaterSources::own_terms(const Place& place) const {
  const LayerCells& cells = layers_[place.layer];
  const double CELLRHS = layers_.own_CELLRHS(place.layer, place.cell);
  const double rounding = 1E-12 * std::fabs(cells.CELLRHS[place.cell]);
  return {cells.CELLDIAG[place.cell], std::fabs(CELLRHS) > rounding ? CELLRHS : 0};
}

/// How high water may stand that comes into a cell from outside.
double WaterSources::source_level(const Place& place) const {
  const auto [layer, i] = place;
  const LayerCells& cells = layers_[layer];
  if (cells.IBOUND[i] < 0) return cells.head[i];
  if (cells.IBOUND[i] == 0) return NO_SOURCE;
  const OwnTerms own = own_terms(place);
  if (own.CELLDIAG == 0) return own.CELLRHS < 0 ? RAIN : NO_SOURCE;
  const double level = own.CELLRHS / own.CELLDIAG;
  return level > sill(cells, i) ? level : NO_SOURCE;
}

bool WaterSources::is_outlet(const Place& place) const {
  if (layers_[place.layer].IBOUND[place.cell] < 0) return true;
  return layers_[place.layer].CELLDIAG[place.cell] != 0;
}

/// Calls visit(place, sill) for the cells that a cell is joined to.
template <class Visit>
void WaterSources::visit_joined(const Place& place, Visit visit) const {
  const auto [k, i] = place;
  const auto look = [&](std::size_t layer, int cell) {
    visit(Place{layer, cell}, sill(layers_[layer], cell));
  };
  layers_[k].visit_beside(i, [&, k = k](int neighbour, double, bool) { look(k, neighbour); });
  if (k > 0 && layers_.down(k - 1, i) != 0) look(k - 1, i);
  if (layers_.down(k, i) != 0) look(k + 1, i);
}

bool WaterSources::reach(std::size_t layer, int i) {
  for (std::size_t k = layer;; --k) {
    if (source_level({k, i}) > NO_SOURCE) return true;
    if (k == 0 || layers_.down(k - 1, i) == 0) break;
  }
  bool gets_rain = false;  // that runs down from a cell beside it
  visit_joined({layer, i}, [&](const Place& place, double over) {
    gets_rain = gets_rain || (over > sill(layers_[layer], i) && source_level(place) == RAIN);
  });
  if (gets_rain) return true;
  if (reached_.empty()) follow_all();
  return reached({layer, i}) != 0;
}

/// From the highest source down. What one has flooded needs no other; rain comes last.
void WaterSources::follow_all() {
  reached_.resize(layers_.size() * std::size_t(layers_[0].count));
  std::vector<std::pair<double, Place>> sources;
  std::vector<Place> rains;
  for (std::size_t k = 0; k < layers_.size(); ++k)
    for (int i = 0; i < layers_[k].count; ++i) {
      const double level = source_level({k, i});
      if (level == RAIN && !know_heads_)
        rains.push_back({k, i});
      else if (level > NO_SOURCE)
        sources.push_back({level, {k, i}});
    }
  std::stable_sort(sources.begin(), sources.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  for (const auto& [level, place] : sources) flood(place, level);
  for (const Place& place : rains) pour(place);
}

/// Water whose surface stands at this level reaches all joined cells with lower bottoms.
void WaterSources::flood(const Place& source, double level) {
  if (std::exchange(reached(source), FLOODED) != 0) return;
  std::vector<Place> front{source};
  while (!front.empty()) {
    const Place place = front.back();
    front.pop_back();
    const double here = level_on_the_way(place, level);
    visit_joined(place, [&](const Place& next, double over) {
      if (over < here && std::exchange(reached(next), FLOODED) == 0) front.push_back(next);
    });
  }
}

double WaterSources::level_on_the_way(const Place& place, double level) const {
  const LayerCells& cells = layers_[place.layer];
  return know_heads_ ? std::min(level, cells.head[place.cell]) : level;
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
