#include "flow/drying.hpp"

#include <algorithm>

#include "flow/water_sources.hpp"

namespace {

/// How many times a cell lacks water before it runs dry.
constexpr std::uint8_t MOST_LACKS = 3;

/// Of a cell whose water stands as high as the highest beside it.
double depth_beside(const LayerStack& layers, std::size_t k, int i, const WaterDepths& depths) {
  const LayerCells& cells = layers[k];
  double level = LayerStack::NO_SOURCE;
  cells.visit_beside(i, [&](int neighbour, double, bool) {
    if (!cells.runs_dry(neighbour))
      level = std::max(level, depths.at(k, neighbour) + double(cells.bottom[neighbour]));
  });
  return std::min(level - double(cells.bottom[i]), cells.height(i));
}

}  // namespace

/// Whether a head has fallen to its bottom in this time step.
bool Drying::some_are_empty() const {
  for (const LayerCells& cells : layers_)
    for (int i = 0; i < cells.count && cells.water != nullptr; ++i)
      if (cells.runs_dry(i) || (cells.IBOUND[i] > 0 && cells.depth(i) <= cells.film(i)))
        return true;
  return false;
}

bool Drying::dry_without_source() {
  if (!some_are_empty()) return false;
  WaterSources sources(layers_);
  bool some_dry = false;
  for (std::size_t k = 0; k < layers_.size(); ++k) {
    const LayerCells& cells = layers_[k];
    for (int i = 0; i < cells.count && cells.water != nullptr; ++i) {
      if (cells.IBOUND[i] <= 0 || sources.reach(k, i)) continue;
      dry(k, i);
      some_dry = true;
    }
  }
  return some_dry;
}

/// Water that comes to a cell has to leave it, too: such a cell keeps some.
void Drying::dry_what_creeps() {
  constexpr double FAR = 0.5;  // of the depth; 0.1 to 0.9 do as well
  WaterSources sources(layers_);
  for (std::size_t k = 0; k < layers_.size(); ++k) {
    const LayerCells& cells = layers_[k];
    for (int i = 0; i < cells.count && cells.water != nullptr; ++i) {
      if (cells.IBOUND[i] <= 0 || cells.runs_dry(i)) continue;
      const bool creeps = cells.depth(i) < FAR * cells.water[i] && !sources.is_fed(k, i);
      if (creeps && ++tables(k).lacks.data()[i] >= MOST_LACKS) dry(k, i);
    }
  }
}

/// Water rises without end in a cell whose way down has run dry, for lack of another one. It sinks
/// on once the cell is gone.
void Drying::dry_above_dry_ground(int i) {
  constexpr double FAR = 10;  // heights of the cell; 3 to 100 do as well
  for (std::size_t k = 0; k + 1 < layers_.size(); ++k) {
    const LayerCells &cells = layers_[k], &below = layers_[k + 1];
    if (cells.water == nullptr || cells.IBOUND[i] <= 0) continue;
    const int number = int(k + 1) * cells.count + i + 1;  // of the cell below
    const bool is_cut_off =
        below.runs_dry(i) || has_run_dry(current<GRIDDATA>(), current<BASDATA>(), number);
    if (is_cut_off && std::min(cells.depth(i) / FAR, cells.water[i]) > cells.height(i)) dry(k, i);
  }
}

void Drying::settle_lacks(const std::vector<int>& columns, WaterDepths& depths) {
  std::vector<Lacking> lacking;
  bool some_are_due = false;
  for (const int i : columns)
    for (std::size_t k = 0; k < layers_.size(); ++k) {
      if (!depths.lacks_water(k, i)) continue;
      some_are_due |= ++tables(k).lacks.data()[i] >= MOST_LACKS;
      lacking.push_back({layers_[k].head[i], k, i});
      depths.at(k, i) = std::max(depths.at(k, i), depth_beside(layers_, k, i, depths));
    }
  if (some_are_due) dry_the_lowest(lacking);
}

/// Where a region wants more than there is, its cells have to go one after another, however long
/// the others have waited: with each that goes, these get more, and have another turn to find it.
void Drying::dry_the_lowest(std::vector<Lacking>& lacking) {
  constexpr std::size_t PART = 4;  // one in so many
  std::sort(lacking.begin(), lacking.end(),
            [](const Lacking& a, const Lacking& b) { return a.head < b.head; });
  for (std::size_t n = 0; n < lacking.size(); ++n) {
    const auto [head, k, i] = lacking[n];
    std::uint8_t& lacks = tables(k).lacks.data()[i];
    lacks = std::min<std::uint8_t>(lacks, MOST_LACKS - 2);
    if (PART * n < lacking.size()) dry(k, i);
  }
}
