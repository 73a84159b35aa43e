#include "flow/water_tables.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <string>
#include <utility>

#include "flow/falling_water.hpp"
#include "flow/flowdata.hpp"

namespace {

/// What a cell keeps of its water when its head falls to the bottom.
constexpr double KEPT = 0.02;
/// Little water, as a part of a cell's height.
constexpr double THIN = 0.1;

/// The cells of one layer, counted from 0.
struct LayerCells {
  int columns, count;
  const int* IBOUND;
  double* head;
  const float *top, *bottom;
  double* water;  ///< null where thickness does not follow the head
  double* fall;   ///< null where water never falls freely onto the cells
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
  bool holds_film(int i) const {
    return water != nullptr && IBOUND[i] > 0 && (is_low(i) || water[i] <= 2 * film(i));
  }
  /// Asks the row that begins here without a branch; `is_of_kind` returns 1 or 0.
  template <class Kind>
  bool has(int first, Kind is_of_kind) const {
    int some = 0;
    for (int i = first; i < first + columns; ++i) some |= is_of_kind(i);
    return some != 0;
  }
  /// For few cells in a row.
  template <class Kind, class Action>
  void for_each(int first, Kind is_of_kind, Action action) const {
    if (!has(first, is_of_kind)) return;
    for (int i = first; i < first + columns; ++i)
      if (is_of_kind(i) != 0) action(i);
  }
  /// Goes through the cells beside one, and tells whether they are in the same row.
  template <class Visit>
  void visit_beside(int i, Visit visit) const {
    const int column = i % columns;
    if (column > 0) visit(i - 1, true);
    if (column + 1 < columns) visit(i + 1, true);
    if (i >= columns) visit(i - columns, false);
    if (i + columns < count) visit(i + columns, false);
  }
  /// Whether the cell has run dry in this time step.
  bool has_dried(int i) const {
    return water != nullptr && IBOUND[i] == 0 && thirst[i] >= WaterTables::MOST_THIRST;
  }
  bool has_dried_cells(int first) const {
    return water != nullptr &&
           has(first, [&](int i) { return int(thirst[i] >= WaterTables::MOST_THIRST); });
  }
  bool has_low_heads(int first) const {
    return has(first,
               [&](int i) { return int(IBOUND[i] > 0) & int(head[i] <= double(bottom[i])); });
  }
  int is_thin(int i) const {
    return int(IBOUND[i] > 0) & int(water[i] > 0) & int(water[i] < THIN * height(i));
  }
};

/// `fall` becomes what came into the cells from above by the last solution; where a head has passed
/// the top, about what would have held it there.
void measure_inflows(const LayerCells& upper, const LayerCells& lower, const FlowLayer& layer,
                     const float* CONDVERT) {
  const Inflow* inflow = layer.tables.inflow.data();
  const std::uint8_t* turns = layer.tables.turns.data();
  const auto may_fall = [&](int i) {
    return int(lower.head[i] < double(lower.top[i])) | int(lower.fall[i] != 0) |
           int(inflow[i] != Inflow::joins);
  };
  const auto measure = [&](int i) {
    if (upper.IBOUND[i] == 0 || lower.IBOUND[i] == 0) return;
    const double C = double(CONDVERT[i]), above_top = lower.head[i] - double(lower.top[i]);
    double flow = C * (upper.head[i] - lower.head[i]) + lower.fall[i];
    const bool is_film = upper.holds_film(i), is_low = upper.is_low(i);
    // Water falls by the head above alone, but the solvers take it for a flow between both heads:
    // one that sinks drags the upper one along. In a film that matters.
    if (is_film && lower.fall[i] < 0) upper.head[i] = double(lower.top[i]) + flow / C;
    if (layer.vertical.empty()) return;
    if (inflow[i] == Inflow::rests)
      flow -= grip(layer, i, lower.height(i), C) * above_top;
    else if (inflow[i] == (above_top < 0 ? Inflow::joins : Inflow::falls))
      flow -=
          2 * transmissivity(layer, i, lower.height(i)) * above_top / std::max(1, int(turns[i]));
    // A film gives what it gets, whatever the lower cell takes.
    const bool gives_all =
        inflow[i] == Inflow::falls ? is_film && above_top <= 2 * upper.film(i) : is_low;
    lower.fall[i] = gives_all ? std::numeric_limits<double>::infinity() : flow;
  };
  for (int first = 0; first < lower.count; first += lower.columns)
    lower.for_each(first, may_fall, measure);
}

/// A low cell beside a lower one may only be pulled down by that, and waits.
bool waits_for_water(const std::vector<LayerCells>& layers, std::size_t layer, int i) {
  const LayerCells& cells = layers[layer];
  const auto is_lower = [&](const LayerCells& others, int neighbour) {
    return others.is_low(neighbour) && others.head[neighbour] < cells.head[i];
  };
  bool waits = (layer > 0 && is_lower(layers[layer - 1], i)) ||
               (layer + 1 < layers.size() && is_lower(layers[layer + 1], i));
  cells.visit_beside(i, [&](int neighbour, bool) { waits = waits || is_lower(cells, neighbour); });
  return waits;
}

/// Rain on a cell whose lower neighbour has just run dry may have no way out: its head rises
/// without end. Such a cell runs dry, too, and the rain passes on.
bool is_stranded(const std::vector<LayerCells>& layers, std::size_t layer, int i) {
  const LayerCells& cells = layers[layer];
  return layer + 1 < layers.size() && layers[layer + 1].has_dried(i) && cells.IBOUND[i] > 0 &&
         cells.head[i] > double(cells.top[i]) + cells.height(i);
}

/// Finds what takes the place of heads that can't be right, and how thirsty cells get.
/// One that is to run dry gets its bottom for a head, and so does a cell above that holds the last
/// remains of its water.
class Guesses {
 public:
  Guesses(const std::vector<LayerCells>& layers, FLOWDATA& flow) : layers_(layers) {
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
    constexpr double NEXT_TO_NOTHING = 0.03;            // of a cell's height
    constexpr int LACK = WaterTables::MOST_THIRST / 2;  // the others only wait
    const LayerCells& cells = layers_[layer];
    const bool is_low = cells.is_low(i);
    if (!is_low && !is_stranded(layers_, layer, i)) return;
    const double lacking = double(cells.bottom[i]) - cells.head[i];
    // A film that gets nothing rests at the bottom.
    const bool rests = cells.water[i] <= cells.film(i) && lacking < cells.film(i);
    const bool waits = is_low && (rests || waits_for_water(layers_, layer, i));
    // Just below the bottom the equations may only have overshot.
    const bool is_deep = !is_low || lacking >= cells.water[i];
    const auto thirst = std::uint8_t(cells.thirst[i] + (is_deep && !waits ? LACK : 1));
    const bool is_last_time = thirst >= WaterTables::MOST_THIRST;
    if (is_last_time && (!is_low || cells.water[i] <= NEXT_TO_NOTHING * cells.height(i))) {
      const bool was_wetted = cells.thirst[i] >= WaterTables::MOST_THIRST;
      cells.thirst[i] = was_wetted ? WaterTables::DRY_FOR_GOOD : WaterTables::MOST_THIRST;
      guess(cells, i, 0);
      if (layer > 0 && layers_[layer - 1].water != nullptr && layers_[layer - 1].is_thin(i) != 0)
        dry_remains(layers_[layer - 1], i);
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
  std::vector<std::pair<double*, double>> guesses_;  ///< none counts before all heads are seen
};

/// How many times its way to the head a level goes, from this way and the last one: a part where it
/// leaps up, less each time that it swings back, and more and more while it creeps.
float next_part(float part, float way, float last_way) {
  constexpr float LEAP = 1.1F, PART_OF_LEAP = 0.7F, SWINGING = 0.93F, FASTER = 1.5F, MOST = 16;
  const float ratio = last_way != 0 ? way / last_way : 0;
  if (way > LEAP) return PART_OF_LEAP;
  if (ratio < 0) return std::min(part, 1.0F) * SWINGING;
  return std::min(part * (ratio < 1 - 1 / FASTER ? 1 / (1 - ratio) : FASTER), MOST);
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
  for (int i = 0; i < cells.count; ++i) {
    const double height = cells.height(i), film = cells.film(i);
    const double before = cells.water[i], now = cells.head[i] - double(cells.bottom[i]);
    if (cells.IBOUND[i] <= 0 || now <= film) continue;
    const double from = std::clamp(before, film, height), to = std::min(now, height);
    const float last_way = way[i];
    way[i] = float(std::log(to / from));
    part[i] = next_part(part[i], way[i], last_way);
    const double water = std::clamp(from * std::exp(double(part[i] * way[i])), film, height);
    const bool is_full = now > height && water > 0.99 * height;
    if (part[i] != 1 && way[i] != 0 && !is_full) cells.head[i] = double(cells.bottom[i]) + water;
  }
}

/// A time step begins at the heads of the last one. Where they have come to rest a little below the
/// bottom, a film is left.
void begin(const LayerCells& cells, WaterTables& tables) {
  std::fill(tables.way.begin(), tables.way.end(), 0.0F);
  std::fill(tables.part.begin(), tables.part.end(), 1.0F);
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
  if (layer.rebuilt) make_room(tables.water, tables.way, tables.part, tables.thirst);
  if (layer.free_fall && layer.number > 1) make_room(tables.fall, tables.inflow, tables.turns);
}

void follow_heads(int KITERNO, int GRIDNUM) {
  constexpr int ALL_THE_WAY = 3;  // iterations; steps without dry cells have mostly ended then
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  std::vector<LayerCells> layers;
  for (const FlowLayer& layer : flow.layers) layers.emplace_back(grid, layer);
  for (std::size_t k = 0; k + 1 < layers.size(); ++k)
    if (layers[k + 1].fall != nullptr)
      measure_inflows(layers[k], layers[k + 1], flow.layers[k + 1],
                      grid.CONDVERT.slice(int(k) + 1).data());
  if (KITERNO > 1) Guesses(layers, flow).apply();
  for (std::size_t k = 0; k < layers.size(); ++k) {
    WaterTables& tables = flow.layers[k].tables;
    if (KITERNO <= 1) std::fill(tables.turns.begin(), tables.turns.end(), std::uint8_t(0));
    if (layers[k].water == nullptr) continue;
    if (KITERNO <= 1) begin(layers[k], tables);
    if (KITERNO > ALL_THE_WAY) approach_heads(layers[k], tables);
    take_heads(layers[k]);
  }
}

void let_thin_water_drain(GRIDDATA& grid, const FlowLayer& layer, int row) {
  const LayerCells cells(grid, layer);
  if (cells.water == nullptr) return;
  const float* CONDROW = grid.CONDROW.slice(layer.number).data();
  const float* CONDCOL = grid.CONDCOL.slice(layer.number).data();
  double* CELLDIAG = grid.CELLDIAG.slice(layer.number).data();
  double* CELLRHS = grid.CELLRHS.slice(layer.number).data();
  const auto is_thin = [&](int i) { return cells.is_thin(i); };
  cells.for_each((row - 1) * cells.columns, is_thin, [&](int i) {
    const double head = cells.head[i];
    double outflow = 0;
    cells.visit_beside(i, [&](int neighbour, bool in_row) {
      const float C = (in_row ? CONDROW : CONDCOL)[std::min(i, neighbour)];
      if (cells.IBOUND[neighbour] != 0)
        outflow += double(C) * std::max(head - cells.head[neighbour], 0.0);
    });
    const double slope = outflow / cells.water[i];
    CELLDIAG[i] -= slope;
    CELLRHS[i] -= slope * head;
  });
}

void lend_water(GRIDDATA& grid, const FLOWDATA& flow) {
  for (const FlowLayer& layer : flow.layers) {
    const LayerCells cells(grid, layer);
    for (const int i : layer.tables.lent) {
      const double C = transmissivity(layer, i, cells.height(i));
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
