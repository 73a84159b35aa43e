#include "flow/water_tables.hpp"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "flow/flowdata.hpp"

namespace {

/// What a cell keeps of its water when its head falls to the bottom.
constexpr double KEPT = 0.1;

/// The cells of one layer, counted from 0.
struct LayerCells {
  int columns, count;
  const int* IBOUND;
  double* head;
  const float *top, *bottom;
  double* water;       ///< null where thickness does not follow the head
  const double* fall;  ///< null where water never falls freely onto the cells
  std::uint8_t* thirst;

  LayerCells(const GRIDDATA& grid, const FlowLayer& layer)
      : columns(grid.NCOLS),
        count(grid.NCOLS * grid.NROWS),
        IBOUND(grid.IBOUND.slice(layer.number).data()),
        head(grid.HNEW.slice(layer.number).data()),
        top(grid.top(layer.number).data()),
        bottom(grid.bottom(layer.number).data()),
        water(layer.tables.water.data()),
        fall(layer.tables.fall.data()),
        thirst(layer.tables.thirst.data()) {}
  double height(int i) const { return double(top[i]) - double(bottom[i]); }
  double film(int i) const { return LEAST_FILM * height(i); }
  /// Whether the head stands at or below the bottom. It doesn't tell how much water is left.
  bool is_low(int i) const {
    return water != nullptr && IBOUND[i] > 0 && head[i] <= double(bottom[i]);
  }
  /// For the row that begins here.
  bool has_low_heads(int first) const {
    int low = 0;
    for (int i = first; i < first + columns; ++i)
      low |= int(IBOUND[i] > 0) & int(head[i] <= double(bottom[i]));
    return low != 0;
  }
  /// Whether the cell has run dry in this time step.
  bool has_dried(int i) const {
    return water != nullptr && IBOUND[i] == 0 && thirst[i] >= WaterTables::MOST_THIRST;
  }
  bool has_dried_cells(int first) const {
    std::uint8_t most = 0;
    for (int i = first; i < first + columns && water != nullptr; ++i)
      most = std::max(most, thirst[i]);
    return most >= WaterTables::MOST_THIRST;
  }
  bool holds_remains(int i) const {
    return water != nullptr && IBOUND[i] > 0 && water[i] < KEPT * height(i);
  }
};

/// Water falls by the head above alone, but the solvers take it for a flow between both heads: one
/// that sinks drags the upper one along. Where that matters, the upper head becomes the one from
/// which as much falls as in the equations.
void lift_dragged_heads(const LayerCells& upper, const LayerCells& lower, const float* CONDVERT) {
  for (int i = 0; i < upper.count; ++i)
    if (lower.fall[i] < 0 && upper.IBOUND[i] > 0 && lower.IBOUND[i] != 0 &&
        (upper.is_low(i) || upper.water[i] <= 2 * upper.film(i)))
      upper.head[i] += double(lower.top[i]) - lower.head[i] + lower.fall[i] / double(CONDVERT[i]);
}

/// Tells what heads that can't be right mean.
class ImpossibleHeads {
 public:
  explicit ImpossibleHeads(const std::vector<LayerCells>& layers) : layers_(layers) {}

  /// A low cell beside a lower one may only be pulled down by that, and waits.
  bool waits(std::size_t layer, int i) const {
    const LayerCells& cells = layers_[layer];
    const auto is_lower = [&](const LayerCells& others, int neighbour) {
      return others.is_low(neighbour) && others.head[neighbour] < cells.head[i];
    };
    const int column = i % cells.columns;
    return (column > 0 && is_lower(cells, i - 1)) ||
           (column + 1 < cells.columns && is_lower(cells, i + 1)) ||
           (i >= cells.columns && is_lower(cells, i - cells.columns)) ||
           (i + cells.columns < cells.count && is_lower(cells, i + cells.columns)) ||
           (layer > 0 && is_lower(layers_[layer - 1], i)) ||
           (layer + 1 < layers_.size() && is_lower(layers_[layer + 1], i));
  }
  /// Rain on a cell whose lower neighbour has just run dry may have no way out: its head rises
  /// without end. Such a cell runs dry, too, and the rain passes on.
  bool is_stranded(std::size_t layer, int i) const {
    const LayerCells& cells = layers_[layer];
    return layer + 1 < layers_.size() && layers_[layer + 1].has_dried(i) && cells.IBOUND[i] > 0 &&
           cells.head[i] > double(cells.top[i]) + cells.height(i);
  }

 private:
  const std::vector<LayerCells>& layers_;
};

/// Finds what takes the place of heads that can't be right, and how thirsty cells get.
/// One that is to run dry gets its bottom for a head, and so does a cell above that holds the last
/// remains of its water.
class Guesses {
 public:
  Guesses(const std::vector<LayerCells>& layers, FLOWDATA& flow) : layers_(layers), heads_(layers) {
    for (std::size_t k = 0; k < layers.size(); ++k) {
      const LayerCells& cells = layers[k];
      std::vector<int>& lent = flow.layers[k].tables.lent;
      lent.clear();
      if (cells.water == nullptr) continue;
      for (int first = 0; first < cells.count; first += cells.columns) {
        const bool may_be_stranded = k + 1 < layers.size() && layers[k + 1].has_dried_cells(first);
        if (!may_be_stranded && !cells.has_low_heads(first)) continue;
        for (int i = first; i < first + cells.columns; ++i) look_at(k, i, lent);
      }
    }
  }
  void apply() const {
    for (const auto& [head, value] : guesses_) *head = value;
  }

 private:
  void look_at(std::size_t layer, int i, std::vector<int>& lent) {
    constexpr double NEXT_TO_NOTHING = 0.03;  // of a cell's height
    const LayerCells& cells = layers_[layer];
    const bool is_low = cells.is_low(i);
    if (!is_low && !heads_.is_stranded(layer, i)) return;
    const bool waits = is_low && heads_.waits(layer, i);
    const auto thirst = std::uint8_t(cells.thirst[i] + (waits ? 1 : WaterTables::LACK));
    const bool is_last_time = thirst >= WaterTables::MOST_THIRST;
    if (is_last_time && (!is_low || cells.water[i] <= NEXT_TO_NOTHING * cells.height(i))) {
      cells.thirst[i] = thirst;
      guess(cells, i, 0);
      if (layer > 0 && layers_[layer - 1].holds_remains(i)) dry_remains(layers_[layer - 1], i);
      return;
    }
    if (!is_last_time) cells.thirst[i] = thirst;
    if (!is_low) return;
    if (waits && !is_last_time) return guess(cells, i, cells.water[i]);
    lent.push_back(i);
    guess(cells, i, KEPT * std::clamp(cells.water[i], cells.film(i), cells.height(i)));
  }
  void dry_remains(const LayerCells& cells, int i) {
    cells.thirst[i] = std::max(cells.thirst[i], WaterTables::MOST_THIRST);
    guess(cells, i, 0);
  }
  void guess(const LayerCells& cells, int i, double water) {
    guesses_.emplace_back(&cells.head[i], double(cells.bottom[i]) + water);
  }

  const std::vector<LayerCells>& layers_;
  const ImpossibleHeads heads_;
  std::vector<std::pair<double*, double>> guesses_;  ///< none counts before all heads are seen
};

/// The part of its way to the head that a level goes, from the ratio of this way to the last one:
/// less where it swings, more where it creeps.
float next_part(float part, float ratio) {
  constexpr float LEAST = 0.05F, MOST = 4, SLOWER = 0.5F, FASTER = 1.5F;
  const bool creeps = ratio > 1 - 1 / FASTER;
  const float factor = creeps ? FASTER : std::max(1 / (1 - ratio), SLOWER);
  if (ratio < 0) part = std::min(part, 1.0F);
  return std::clamp(part * factor, LEAST, creeps ? MOST : std::max(part, 1.0F));
}

/// The levels go all the way to the heads.
void take_heads(const LayerCells& cells) {
  for (int i = 0; i < cells.count; ++i) {
    const double water = cells.head[i] - double(cells.bottom[i]);
    cells.water[i] = cells.IBOUND[i] != 0 ? water : 0;
  }
}

/// The levels go a part of the way to the heads. Flows follow the thickness of the water, so that
/// half of the way from 1 to 100 is 10. What stands above the top changes no thickness.
void approach_heads(const LayerCells& cells, const WaterTables& tables) {
  float *way = tables.way.data(), *part = tables.part.data();
  std::uint8_t* passes = tables.passes.data();
  for (int i = 0; i < cells.count; ++i) {
    const double height = cells.height(i), film = cells.film(i);
    const double before = cells.water[i], now = cells.head[i] - double(cells.bottom[i]);
    if (cells.IBOUND[i] <= 0 || now <= film) continue;
    const double from = std::clamp(before, film, height), to = std::min(now, height);
    const float last_way = way[i];
    way[i] = float(std::log(to / from));
    part[i] = next_part(part[i], last_way != 0 ? way[i] / last_way : 0);
    if ((now >= height) != (before >= height) && passes[i] < WaterTables::MOST_PASSES) ++passes[i];
    const double water = from * std::exp(double(part[i] * way[i]));
    const bool is_full = now > height && water > 0.99 * height;
    if (part[i] != 1 && way[i] != 0 && !is_full) cells.head[i] = double(cells.bottom[i]) + water;
  }
}

/// A time step begins at the heads of the last one. Where they have come to rest a little below the
/// bottom, a film is left.
void begin(const LayerCells& cells, WaterTables& tables) {
  std::fill(tables.way.begin(), tables.way.end(), 0.0F);
  std::fill(tables.part.begin(), tables.part.end(), 1.0F);
  std::fill(tables.passes.begin(), tables.passes.end(), std::uint8_t(0));
  std::fill(tables.thirst.begin(), tables.thirst.end(), std::uint8_t(0));
  tables.lent.clear();
  for (int i = 0; i < cells.count; ++i)
    if (cells.IBOUND[i] > 0 && cells.water[i] > 0)
      cells.head[i] = std::max(cells.head[i], double(cells.bottom[i]) + cells.film(i));
}

}  // namespace

void watch_water_tables(const GRIDDATA& grid, FlowLayer& layer) {
  WaterTables& tables = layer.tables;
  const auto make_room = [&grid](auto&... arrays) {
    (arrays.allocate(grid.NCOLS, grid.NROWS), ...);
  };
  if (layer.rebuilt) make_room(tables.water, tables.way, tables.part, tables.passes, tables.thirst);
  if (layer.free_fall && layer.number > 1) make_room(tables.fall);
}

void follow_heads(int KITERNO, int GRIDNUM) {
  constexpr int ALL_THE_WAY = 5;  // iterations; most time steps have ended then
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  std::vector<LayerCells> layers;
  for (const FlowLayer& layer : flow.layers) layers.emplace_back(grid, layer);
  if (KITERNO > 1) {
    for (std::size_t k = 0; k + 1 < layers.size(); ++k)
      if (layers[k].water != nullptr && layers[k + 1].fall != nullptr)
        lift_dragged_heads(layers[k], layers[k + 1], grid.CONDVERT.slice(int(k) + 1).data());
    Guesses(layers, flow).apply();
  }
  for (std::size_t k = 0; k < layers.size(); ++k) {
    if (layers[k].water == nullptr) continue;
    if (KITERNO <= 1) begin(layers[k], flow.layers[k].tables);
    if (KITERNO > ALL_THE_WAY) approach_heads(layers[k], flow.layers[k].tables);
    take_heads(layers[k]);
  }
}

void lend_water(GRIDDATA& grid, const FLOWDATA& flow) {
  for (const FlowLayer& layer : flow.layers) {
    const LayerCells cells(grid, layer);
    for (const int i : layer.tables.lent) {
      const double C = double(layer.conductivity.data()[i]) * cells.height(i);
      grid.CELLDIAG.slice(layer.number).data()[i] -= C;
      grid.CELLRHS.slice(layer.number).data()[i] -= C * double(cells.bottom[i]);
    }
  }
}

Imbalance water_table_imbalance(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for (const FlowLayer& layer : select<FLOWDATA>(GRIDNUM).layers) {
    const LayerCells cells(grid, layer);
    const std::vector<int>& lent = layer.tables.lent;
    int lacking = lent.empty() ? cells.count : lent.front();
    for (int i = 0; i < lacking && cells.water != nullptr; ++i)
      if (cells.IBOUND[i] > 0 && cells.head[i] < double(cells.bottom[i]) - cells.film(i))
        lacking = i;
    if (lacking < cells.count)
      return {1, "THE WATER IN LAYER " + std::to_string(layer.number) + ", ROW " +
                     std::to_string(lacking / cells.columns + 1) + ", COLUMN " +
                     std::to_string(lacking % cells.columns + 1)};
  }
  return {};
}
