#include "flow/water_depths.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "flow/drying.hpp"

namespace {

// How many times the equations have been formed in a time step
constexpr int SOME = 5;   ///< most steps have ended; what still moves needs more care. Or 3 to 8
constexpr int LONG = 20;  ///< what swings has to be calmed. Or 12 to 30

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

/// Those that need levels of their own, from the lowest head on: that of the highest cell with a
/// water table. A column that has begun to goes on in this time step. Heads that depend on nothing
/// but each other are at rest after a few iterations.
std::vector<int> columns_to_balance(const LayerStack& layers, FLOWDATA& flow) {
  constexpr double NEAR = 0.3;   // up to 1 does as well, and takes some more calls of the solver
  constexpr double REST = 1E-3;  // 1E-4 to 1E-2
  constexpr double LATE_REST = 1E-6;
  const double rest = flow.times_formed > LONG ? LATE_REST : flow.times_formed > SOME ? REST : 1E30;
  std::vector<std::pair<double, int>> by_head;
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
    if (needs_it) by_head.emplace_back(*head, i);
  }
  std::sort(by_head.begin(), by_head.end());
  std::vector<int> columns;
  columns.reserve(by_head.size());
  for (const auto& [head, i] : by_head) columns.push_back(i);
  return columns;
}

WaterDepths depths_of_heads(const LayerStack& layers) {
  WaterDepths depths;
  depths.count = layers[0].count;
  depths.is_found.resize(std::size_t(depths.count));
  const std::size_t cells = layers.size() * std::size_t(depths.count);
  depths.lacks.resize(cells);
  depths.values.reserve(cells);
  for (const LayerCells& layer : layers)
    for (int i = 0; i < layer.count; ++i) depths.values.push_back(layer.depth(i));
  return depths;
}

/// Lets columns go on from their last depths. The solver knows how water stands from afar, but
/// where flows follow the depth its heads undo what the columns have found.
void go_on(const LayerStack& layers, const std::vector<int>& columns, WaterDepths& depths) {
  for (std::size_t k = 0; k < layers.size(); ++k)
    for (const int i : columns)
      if (layers[k].water != nullptr && layers[k].IBOUND[i] > 0)
        depths.at(k, i) = layers[k].water[i];
}

/// The turns of columns that lean on each other: each has its turn again while one beside it moves.
class Turns {
 public:
  Turns(const LayerStack& layers, const FLOWDATA& flow, const std::vector<int>& columns,
        WaterColumn& column, WaterDepths& depths)
      : layers_(layers),
        flow_(flow),
        columns_(columns),
        column_(column),
        depths_(depths),
        waits_(depths.is_found),
        last_(depths.values),
        ways_(last_.size()) {}

  void take() {
    constexpr int MOST = 30, LATE = 3;  // more turns take more time than they save
    constexpr int LEAP = 5;             // 3 to 8 do as well
    const int turns = flow_.times_formed > LONG ? LATE : MOST;
    some_wait_ = true;
    for (int turn = 1; turn <= turns && some_wait_; ++turn) {
      some_wait_ = false;
      for (const int i : columns_)
        if (std::exchange(waits_[std::size_t(i)], std::uint8_t(0)) != 0) {
          column_.balance(i);
          if (moves(i)) call_neighbours(i);
        }
      const bool leaps = flow_.is_steady && some_wait_ && turn < turns && turn % LEAP == 0;
      for (const int i : columns_)
        for (std::size_t k = 0; k < layers_.size(); ++k) follow(k, i, leaps);
    }
  }

 private:
  /// Storage forgives a little at first. Without any, the solver makes more of what is left, in the
  /// end even of the thinnest water's.
  bool moves(int i) const {
    const bool is_late = flow_.times_formed > SOME;
    const bool is_precise = flow_.times_formed > (flow_.is_steady ? SOME : 2 * SOME);
    const double part = is_precise ? 1E-7 : flow_.is_steady || is_late ? 1E-6 : 1E-4;
    for (std::size_t k = 0; k < layers_.size(); ++k) {
      const double before = last_[layers_.index(k, i)];
      double size = layers_[k].height(i);
      if (is_precise) size = std::min(size, std::fabs(before));
      if (std::fabs(depths_.at(k, i) - before) > part * size) return true;
    }
    return false;
  }
  void call_neighbours(int i) {
    for (const LayerCells& cells : layers_)
      cells.visit_beside(i, [this](int neighbour, double, bool) {
        if (!depths_.has(neighbour)) return;
        waits_[std::size_t(neighbour)] = 1;
        some_wait_ = true;
      });
  }
  /// The levels of a pool rise together, each time by a little: the last two ways tell how far that
  /// will go.
  void follow(std::size_t k, int i, bool leaps) {
    constexpr double SLOW = 0.3, MOST = 50;  // the ratio of two ways; ways
    const std::size_t cell = layers_.index(k, i);
    double& depth = depths_.at(k, i);
    const double way = depth - last_[cell], ratio = way / std::exchange(ways_[cell], way);
    if (leaps && layers_[k].water != nullptr && ratio > SLOW && ratio < 1) {
      depth = std::max(depth + way * std::min(ratio / (1 - ratio), MOST), 0.5 * last_[cell]);
      waits_[std::size_t(i)] = 1;
    }
    last_[cell] = depth;
  }

  const LayerStack& layers_;
  const FLOWDATA& flow_;
  const std::vector<int>& columns_;
  WaterColumn& column_;
  WaterDepths& depths_;
  std::vector<std::uint8_t> waits_;  ///< which columns
  std::vector<double> last_, ways_;  ///< depths after the last turn, and what they went in it
  bool some_wait_ = true;
};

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
  Drying drying(layers, flow);
  if (flow.is_steady && flow.times_formed > LONG) drying.dry_what_creeps();
  const bool some_dry = flow.is_steady && drying.dry_without_source();
  const std::vector<int> columns = columns_to_balance(layers, flow);
  if (columns.empty() && !some_dry) return {};
  flow.levels_follow_flows = true;
  WaterDepths depths = depths_of_heads(layers);
  if (flow.times_formed > SOME && flow.times_formed % 2 != 0) go_on(layers, columns, depths);
  WaterColumn column(layers, now, depths);
  for (const int i : columns) {
    drying.dry_above_dry_ground(i);
    column.balance(i);
  }
  // At first wells don't know how to share their rates, and could empty a cell that stores nothing.
  if (!flow.is_steady || flow.times_formed > 1) Turns(layers, flow, columns, column, depths).take();
  drying.settle_lacks(columns, depths);
  if (flow.times_formed > LONG)
    for (const int i : columns) calm(i, layers, flow, depths);
  return depths;
}
