#include "flow/water_sources.hpp"

#include <algorithm>
#include <queue>
#include <utility>

/// Whether something takes water there: a specified head, a boundary that answers the head, a well.
bool WaterSources::is_outlet(const Place& place) const {
  const auto [k, i] = place;
  return layers_[k].IBOUND[i] < 0 || layers_[k].CELLDIAG[i] != 0 ||
         layers_.own_CELLRHS(k, i) > layers_.rounding(k, i);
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
  return is_fed(layer, i) || is_flooded_[index({layer, i})] != 0;
}

bool WaterSources::is_fed(std::size_t layer, int i) {
  for (std::size_t k = layer;; --k) {
    if (layers_.source_level(k, i) > LayerStack::NO_SOURCE) return true;
    if (k == 0 || layers_.down(k - 1, i) == 0) break;
  }
  if (fed_by_.empty()) follow_all();
  return fed_by(Place{layer, i}) != 0;
}

/// From the highest source down. What one has flooded needs no other.
void WaterSources::follow_all() {
  fed_by_.resize(layers_.size() * std::size_t(layers_[0].count));
  is_flooded_.resize(fed_by_.size());
  is_closed_.resize(fed_by_.size());
  std::vector<std::pair<double, Place>> sources;
  for (std::size_t k = 0; k < layers_.size(); ++k)
    for (int i = 0; i < layers_[k].count; ++i) {
      const double level = layers_.source_level(k, i);
      if (level > LayerStack::NO_SOURCE) sources.push_back({level, {k, i}});
    }
  std::stable_sort(sources.begin(), sources.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  for (const auto& [level, place] : sources) {
    if (level < LayerStack::RAIN) flood(place, level);
    if (is_closed_[index(place)] == 0 && gives(place)) pour(place, level);
  }
  run_down();
}

/// Water whose surface stands at this level reaches all joined cells with lower bottoms.
void WaterSources::flood(const Place& source, double level) {
  const auto is_new = [&](const Place& place) {
    return std::exchange(is_flooded_[index(place)], std::uint8_t(1)) == 0;
  };
  if (!is_new(source)) return;
  std::vector<Place> front{source};
  while (!front.empty()) {
    const Place place = front.back();
    front.pop_back();
    visit_joined(place, [&](const Place& next, double over) {
      if (over < level && is_new(next)) front.push_back(next);
    });
  }
}

/// Rain rises until it finds the lowest way out, or to other water that has found one. What rivers
/// give rises no higher than they stand, and doesn't flow without a way out.
void WaterSources::pour(const Place& source, double highest) {
  struct Next {
    double sill;
    Place place;
    bool operator<(const Next& other) const { return sill > other.sill; }
  };
  std::priority_queue<Next> front;
  front.push({0, source});
  const int number = ++waters_;
  const std::size_t before = fed_.size();
  while (!front.empty()) {
    const Place place = front.top().place;
    front.pop();
    int& fed = fed_by(place);
    if (fed == number) continue;
    if (fed != 0) return;
    fed = number;
    fed_.push_back({place, highest});
    if (is_outlet(place) && !gives(place)) return;
    visit_joined(place, [&](const Place& next, double over) {
      if (over < highest && fed_by(next) != number) front.push({over, next});
    });
  }
  if (highest == LayerStack::RAIN) return;
  for (std::size_t n = before; n < fed_.size(); ++n) {
    fed_by(fed_[n].place) = 0;
    is_closed_[index(fed_[n].place)] = 1;
  }
  fed_.resize(before);
}

/// Whether rain, a boundary or a specified head lets water into the ground, and more than rounding
/// would: the head stands lower by a film.
bool WaterSources::gives(const Place& place) const {
  const auto [k, i] = place;
  const LayerCells& cells = layers_[k];
  const double film = cells.water != nullptr ? cells.film(i) : 1E-3;
  if (cells.IBOUND[i] > 0)
    return layers_.source_level(k, i) > std::max(cells.head[i], cells.sill(i)) + film;
  double C_sum = 0;
  cells.visit_beside(i, [&](int, double C, bool) { C_sum += C; });
  return layers_.rest(k, i) > C_sum * film;
}

/// From where it has risen to, water runs down along the bottoms, and over those that it stands
/// above. What comes to lower ground rises there in its turn.
void WaterSources::run_down() {
  for (std::size_t n = 0; n < fed_.size(); ++n) {
    const auto [place, highest] = fed_[n];
    const LayerCells& cells = layers_[place.layer];
    const double level = std::max(cells.sill(place.cell), cells.head[place.cell]);
    visit_joined(place, [&, most = highest](const Place& next, double over) {
      if (over < level && fed_by(next) == 0) pour(next, most);
    });
  }
}
