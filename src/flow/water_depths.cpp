#include "flow/water_depths.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "flow/water_sources.hpp"

namespace {

// How many times the equations have been formed in a time step
constexpr int SOME = 5;   ///< most steps have ended; what still moves needs more care. Or 3 to 8
constexpr int LONG = 20;  ///< what swings has to be calmed. Or 12 to 30

/// Columns with their heads.
using Columns = std::vector<std::pair<double, int>>;

/// Whether the cell's water is a film, its head still moves or has passed the top, where less comes
/// from above, or heads beside it are further away than this part of its water's depth.
bool depends_on_depth(const LayerCells& cells, int i, double distance, double rest) {
  const double head = cells.depth(i), water = cells.water[i], height = cells.height(i);
  const double depth = std::min(head, water);
  const bool passes_top = !cells.layer.tables.free.empty() && (head > height) != (water > height);
  if (depth <= cells.film(i) || std::fabs(head - water) > rest * height || passes_top) return true;
  bool is_steep = false;
  cells.visit_beside(i, [&](int neighbour, double, bool) {
    is_steep = is_steep || std::fabs(cells.head[neighbour] - cells.head[i]) > distance * depth;
  });
  return is_steep;
}

/// Those that need levels of their own, with the head of the highest cell that has a water table. A
/// column that has begun to goes on in this time step. Heads that depend on nothing but each other
/// are at rest after a few iterations.
Columns columns_to_balance(const LayerStack& layers, FLOWDATA& flow) {
  constexpr double NEAR = 0.3;   // up to 1 does as well, and takes some more calls of the solver
  constexpr double REST = 1E-3;  // 1E-4 to 1E-2
  const double rest = flow.times_formed > SOME ? REST : 1E30;
  Columns columns;
  for (int i = 0; i < layers[0].count; ++i) {
    std::uint8_t& is_balanced = flow.is_balanced.data()[i];
    const double* head = nullptr;
    bool needs_it = false;
    for (std::size_t k = 0; k < layers.size() && !needs_it; ++k) {
      if (layers[k].water == nullptr || layers[k].IBOUND[i] <= 0) continue;
      if (head == nullptr) head = layers[k].head + i;
      needs_it = depends_on_depth(layers[k], i, is_balanced != 0 ? 0 : NEAR, rest);
    }
    is_balanced = std::uint8_t(needs_it);
    if (needs_it) columns.emplace_back(*head, i);
  }
  std::sort(columns.begin(), columns.end());
  return columns;
}

WaterDepths depths_of_heads(const LayerStack& layers) {
  WaterDepths depths;
  depths.count = layers[0].count;
  depths.is_found.resize(std::size_t(depths.count));
  depths.lacks.resize(layers.size() * std::size_t(depths.count));
  depths.values.reserve(layers.size() * std::size_t(depths.count));
  for (const LayerCells& cells : layers)
    for (int i = 0; i < cells.count; ++i) depths.values.push_back(cells.depth(i));
  return depths;
}

/// Lets columns go on from their last depths. The solver knows how water stands from afar, but
/// where flows follow the depth its heads undo what the columns have found.
void go_on(const LayerStack& layers, const Columns& columns, WaterDepths& depths) {
  for (std::size_t k = 0; k < layers.size(); ++k)
    for (const auto& [head, i] : columns)
      if (layers[k].water != nullptr && layers[k].IBOUND[i] > 0)
        depths.at(k, i) = layers[k].water[i];
}

/// Whether a head has fallen to its bottom in this time step.
bool some_are_empty(const LayerStack& layers) {
  for (const LayerCells& cells : layers)
    for (int i = 0; i < cells.count && cells.water != nullptr; ++i)
      if (cells.runs_dry(i) || (cells.IBOUND[i] > 0 && cells.depth(i) <= cells.film(i)))
        return true;
  return false;
}

/// A steady step dries what no water can reach. Returns whether there was any.
bool dry_without_source(const LayerStack& layers, FLOWDATA& flow) {
  if (!some_are_empty(layers)) return false;
  WaterSources sources(layers);
  bool some_dry = false;
  for (std::size_t k = 0; k < layers.size(); ++k) {
    const LayerCells& cells = layers[k];
    for (int i = 0; i < cells.count && cells.water != nullptr; ++i) {
      if (cells.IBOUND[i] <= 0 || sources.reach(k, i)) continue;
      flow.layers[k].tables.lacks.data()[i] = WaterTables::MOST_LACKS;
      some_dry = true;
    }
  }
  return some_dry;
}

/// Levels that stay far above heads close to the bottom only creep: such cells are dry, unless
/// water comes to them, which has to leave.
void dry_what_creeps(const LayerStack& layers, FLOWDATA& flow) {
  constexpr double FAR = 0.5;  // of the depth; 0.1 to 0.9 do as well
  WaterSources sources(layers);
  for (std::size_t k = 0; k < layers.size(); ++k) {
    const LayerCells& cells = layers[k];
    for (int i = 0; i < cells.count && cells.water != nullptr; ++i) {
      if (cells.IBOUND[i] <= 0 || cells.runs_dry(i)) continue;
      const bool creeps = cells.depth(i) < FAR * cells.water[i];
      if (creeps && !sources.is_fed(k, i)) ++flow.layers[k].tables.lacks.data()[i];
    }
  }
}

/// Water rises without end in a cell whose way down has run dry, for lack of another one. It sinks
/// on once the cell is gone.
void dry_above_dry_ground(const LayerStack& layers, int i, FLOWDATA& flow) {
  constexpr double FAR = 10;  // heights of the cell; 3 to 100 do as well
  for (std::size_t k = 0; k + 1 < layers.size(); ++k) {
    const LayerCells &cells = layers[k], &below = layers[k + 1];
    if (cells.water == nullptr || cells.IBOUND[i] <= 0) continue;
    const int number = int(k + 1) * cells.count + i + 1;  // of the cell below
    const bool is_cut_off =
        below.runs_dry(i) || has_run_dry(current<GRIDDATA>(), current<BASDATA>(), number);
    if (is_cut_off && std::min(cells.depth(i) / FAR, cells.water[i]) > cells.height(i))
      flow.layers[k].tables.lacks.data()[i] = WaterTables::MOST_LACKS;
  }
}

/// Of a cell whose water stands as high as the highest beside it.
double depth_beside(const LayerStack& layers, std::size_t k, int i, const WaterDepths& depths) {
  const LayerCells& cells = layers[k];
  double level = -1E300;
  cells.visit_beside(i, [&](int neighbour, double, bool) {
    if (!cells.runs_dry(neighbour))
      level = std::max(level, depths.at(k, neighbour) + double(cells.bottom[neighbour]));
  });
  return std::min(level - double(cells.bottom[i]), cells.height(i));
}

/// Cells that lack water, with their heads.
struct LackingCells {
  struct Lacking {
    double head;
    std::uint8_t* lacks;
  };
  std::vector<Lacking> cells;
  bool some_are_due = false;

  void note(const LayerStack& layers, int i, WaterDepths& depths, FLOWDATA& flow) {
    for (std::size_t k = 0; k < layers.size(); ++k) {
      if (depths.lacks[layers.index(k, i)] == 0) continue;
      std::uint8_t& lacks = flow.layers[k].tables.lacks.data()[i];
      ++lacks;
      some_are_due = some_are_due || lacks >= WaterTables::MOST_LACKS;
      cells.push_back({layers[k].head[i], &lacks});
      depths.at(k, i) = std::max(depths.at(k, i), depth_beside(layers, k, i, depths));
    }
  }
  /// Where a region wants more than there is, its cells have to go one after another, the lowest
  /// first: with each that goes, the others get more, and have another turn to find it.
  void dry_the_lowest() {
    if (!some_are_due) return;
    constexpr std::size_t PART = 4;  // one in so many
    std::sort(cells.begin(), cells.end(),
              [](const Lacking& a, const Lacking& b) { return a.head < b.head; });
    for (std::size_t n = 0; n < cells.size(); ++n)
      *cells[n].lacks = PART * n < cells.size()
                            ? WaterTables::MOST_LACKS
                            : std::min<std::uint8_t>(*cells[n].lacks, WaterTables::MOST_LACKS - 2);
  }
};

/// How the levels of columns move from turn to turn. Those of a pool rise together, each time by a
/// little: the last two ways tell how far that will go.
class Movement {
 public:
  explicit Movement(const WaterDepths& depths) : last_(depths.values), way_(last_.size()) {}
  double last(std::size_t cell) const { return last_[cell]; }
  void follow(std::size_t cell, double depth) {
    way_[cell] = depth - last_[cell];
    last_[cell] = depth;
  }
  /// The same, and where the cell will come to rest.
  double rest(std::size_t cell, double depth) {
    constexpr double SLOW = 0.3, MOST = 50;  // the ratio of two ways; ways
    const double before = way_[cell], way = depth - last_[cell];
    follow(cell, depth);
    const double ratio = way / before;
    if (!(ratio > SLOW && ratio < 1)) return depth;
    last_[cell] = std::max(depth + way * std::min(ratio / (1 - ratio), MOST), 0.5 * (depth - way));
    return last_[cell];
  }

 private:
  std::vector<double> last_, way_;
};

/// Each column has its turn again while one beside it moves.
void balance_with_neighbours(const LayerStack& layers, const FLOWDATA& flow, const Columns& columns,
                             WaterColumn& column, WaterDepths& depths) {
  constexpr int MOST_TURNS = 30, LATE_TURNS = 3;  // more turns take more time than they save
  constexpr int LEAP = 5;                         // turns; 3 to 8 do as well
  // That a column at rest may move, as a part of its heights. Storage forgives a little at first.
  // Without any, the solver makes more of what is left, in the end even of the thinnest water's.
  const bool is_late = flow.times_formed > SOME;
  const bool is_precise = flow.times_formed > (flow.is_steady ? SOME : 2 * SOME);
  const double part = is_precise ? 1E-7 : flow.is_steady || is_late ? 1E-6 : 1E-4;
  const int turns = flow.times_formed > LONG ? LATE_TURNS : MOST_TURNS;
  std::vector<std::uint8_t> waits = depths.is_found;
  Movement movement(depths);
  bool some_wait = true;
  for (int turn = 1; turn <= turns && some_wait; ++turn) {
    some_wait = false;
    for (const auto& [head, i] : columns) {
      if (std::exchange(waits[std::size_t(i)], std::uint8_t(0)) == 0) continue;
      column.balance(i);
      for (std::size_t k = 0; k < layers.size(); ++k) {
        const LayerCells& cells = layers[k];
        const double before = movement.last(layers.index(k, i));
        double size = cells.height(i);
        if (is_precise) size = std::min(size, std::fabs(before));
        if (std::fabs(depths.at(k, i) - before) <= part * size) continue;
        cells.visit_beside(i, [&](int neighbour, double, bool) {
          if (!depths.has(neighbour)) return;
          waits[std::size_t(neighbour)] = 1;
          some_wait = true;
        });
      }
    }
    const bool leaps = flow.is_steady && some_wait && turn < turns && turn % LEAP == 0;
    for (const auto& [head, i] : columns)
      for (std::size_t k = 0; k < layers.size(); ++k) {
        double& depth = depths.at(k, i);
        const std::size_t cell = layers.index(k, i);
        if (!leaps || layers[k].water == nullptr) {
          movement.follow(cell, depth);
          continue;
        }
        const double rest = movement.rest(cell, depth);
        if (rest != depth) waits[std::size_t(i)] = 1;
        depth = rest;
      }
  }
}

/// Where the levels of a column swing, they go a part of their way: as far as the last two ways say
/// that they would rest. Some go round in circles, which two ways don't tell: steps that don't go
/// on in one direction grow smaller with time.
void calm(int i, const LayerStack& layers, FLOWDATA& flow, WaterDepths& depths) {
  constexpr double SWINGS = -0.7;  // the ratio of two ways; -0.4 does as well
  constexpr double GOES_ON = 0.5;
  constexpr float LEAST_PART = 0.02F, WHOLE_STEPS = 30;
  const auto each_cell = [&](auto visit) {
    for (std::size_t k = 0; k < layers.size(); ++k)
      if (layers[k].water != nullptr && layers[k].IBOUND[i] > 0 && !layers[k].runs_dry(i))
        visit(k, depths.at(k, i), layers[k].water[i]);
  };
  double product = 0, square = 0;
  each_cell([&](std::size_t k, double depth, double from) {
    float& last = flow.layers[k].tables.way.data()[i];
    const double way = (depth - from) / layers[k].film(i);
    product += way * double(last);
    square += double(last) * double(last);
    last = float(way);
  });
  const double ratio = square > 0 ? product / square : 0;
  float& part = flow.part.data()[i];
  part = ratio < SWINGS ? std::max(part / float(1 - ratio), LEAST_PART) : std::min(2 * part, 1.0F);
  if (ratio < GOES_ON) part = std::min(part, WHOLE_STEPS / float(flow.times_formed));
  each_cell([&](std::size_t, double& depth, double from) {
    depth = from + double(part) * (depth - from);
  });
}

}  // namespace

WaterDepths find_depths(const LayerStack& layers, const ColumnSettings& now, FLOWDATA& flow) {
  if (flow.is_balanced.empty()) return {};
  if (flow.is_steady && flow.times_formed > LONG) dry_what_creeps(layers, flow);
  const bool some_dry = flow.is_steady && dry_without_source(layers, flow);
  const Columns columns = columns_to_balance(layers, flow);
  if (columns.empty() && !some_dry) return {};
  flow.levels_follow_flows = true;
  WaterDepths depths = depths_of_heads(layers);
  if (flow.times_formed > SOME && flow.times_formed % 2 != 0) go_on(layers, columns, depths);
  WaterColumn column(layers, now, depths);
  LackingCells lacking;
  for (const auto& [head, i] : columns) {
    dry_above_dry_ground(layers, i, flow);
    column.balance(i);
  }
  // At first wells don't know how to share their rates, and could empty a cell that stores nothing.
  if (!flow.is_steady || flow.times_formed > 1)
    balance_with_neighbours(layers, flow, columns, column, depths);
  for (const auto& [head, i] : columns) lacking.note(layers, i, depths, flow);
  lacking.dry_the_lowest();
  if (flow.times_formed > LONG)
    for (const auto& [head, i] : columns) calm(i, layers, flow, depths);
  return depths;
}
