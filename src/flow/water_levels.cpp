#include "flow/water_levels.hpp"

#include <algorithm>
#include <cmath>
#include <queue>
#include <utility>

#include "flow/wetting_and_drying.hpp"

namespace {

/// Of its water: nothing stores any in a steady step, and heads leap before others have dried.
constexpr double KEPT = 0.03;

}  // namespace

WaterLevels::WaterLevels(const GRIDDATA& grid, const LayerStack& layers, std::size_t layer,
                         WaterTables& tables, WaterSources& sources, const Iteration& now,
                         int times_formed)
    : levels_{grid, layers, layer, {}, {}},
      cells_(layers[layer]),
      tables_(tables),
      sources_(sources),
      is_steady_(grid.SSFLAG(now.KPERIOD) != 0),
      times_formed_(times_formed) {
  constexpr int ALL_THE_WAY = 3;  // iterations; steps without dry cells have mostly ended then
  settle_all();
  if (now.KITERNO > ALL_THE_WAY) follow_other_heads();
}

/// Goes uphill from each cell that needs it, as far as that matters, and back down.
void WaterLevels::settle_all() {
  constexpr double MATTERS = 0.01;  // of the water
  std::uint8_t* settled = tables_.settled.data();
  std::vector<std::pair<double, int>> first;
  for (int i = 0; i < cells_.count; ++i) {
    // A cell that has begun to goes on, in a steady step until heads beside it are much closer.
    const double distance = settled[i] == 0 ? 1 : is_steady_ ? 0.03 : 0;
    settled[i] = std::uint8_t(cells_.IBOUND[i] > 0 && depends_on_depth(i, distance));
    if (settled[i] == 0) continue;
    first.emplace_back(-cells_.head[i], i);
  }
  if (first.empty()) return;
  has_settled_ = true;
  levels_.level.assign(cells_.head, cells_.head + cells_.count);
  if (!is_lowest_layer()) levels_.moved_below.assign(std::size_t(cells_.count), 0);
  std::priority_queue<std::pair<double, int>> queue({}, std::move(first));  // the lowest first
  std::vector<int> wet;
  while (!queue.empty()) {
    const int i = queue.top().second;
    queue.pop();
    if (settle(i)) wet.push_back(i);
    const double change = std::fabs(levels_.level[std::size_t(i)] - cells_.head[i]);
    if (change <= MATTERS * std::max(cells_.depth(i), 0.0)) continue;
    cells_.visit_beside(i, [&](int neighbour, double, bool) {
      if (cells_.IBOUND[neighbour] <= 0 || settled[neighbour] != 0) return;
      if (cells_.head[neighbour] < cells_.head[i]) return;
      settled[neighbour] = 1;
      queue.emplace(-cells_.head[neighbour], neighbour);
    });
  }
  std::sort(wet.begin(), wet.end(), [&](int a, int b) {
    const double above = levels_.level[std::size_t(a)] - levels_.level[std::size_t(b)];
    return above != 0 ? above > 0 : a < b;
  });
  dry_the_lowest();
  for (const int i : wet) balance(i);
  for (const int i : wet) calm(i);
}

/// Where water also seeps down, it may run off and sink in by turns: after a while such levels go
/// less far.
void WaterLevels::calm(int i) {
  const int patience = levels_.layers.down(levels_.layer, i) != 0 ? 10 : 20;
  const bool may_go_further = is_steady_ || times_formed_ < 50;
  const double depth = levels_.depth(i);
  const double part_way = on_its_way(i, depth, 0.1 * cells_.film(i), [=](float part, float ratio) {
    if (times_formed_ <= patience) return part;
    if (ratio < -0.5F) return 0.7F * part;
    return may_go_further && ratio > 0.7F && ratio <= 1 ? std::min(1.2F * part, 1.0F) : part;
  });
  if (part_way != depth) set_depth(i, part_way);
}

/// Goes a part of the way to a depth, which next_part(part, ratio of the last two ways) chooses.
/// Flows follow the thickness of the water, so that half of the way from 1 to 100 is 10. What
/// stands above the top changes no thickness.
template <class NextPart>
double WaterLevels::on_its_way(int i, double depth, double least, NextPart next_part) {
  const double most = cells_.layer.open_top ? 1E30 : std::max(cells_.height(i), least);
  const double from = std::clamp(cells_.water[i], least, most);
  const auto way = float(std::log(std::clamp(depth, least, most) / from));
  if (way == 0) return depth;
  float &part = tables_.part.data()[i], &last = tables_.way.data()[i];
  part = next_part(part, last != 0 ? way / last : 0);
  last = way;
  const double water = std::clamp(from * std::exp(double(part * way)), least, most);
  return part == 1 || (depth > most && water > 0.99 * most) ? depth : water;
}

/// Whether heads beside the cell are further away than this part of its water's depth, or the one
/// that water falls to has moved further: the solvers take that along.
bool WaterLevels::depends_on_depth(int i, double distance) const {
  const double depth = std::min(cells_.depth(i), cells_.water[i]);
  if (depth <= cells_.film(i)) return true;
  bool is_steep = false;
  cells_.visit_beside(i, [&](int neighbour, double, bool) {
    is_steep = is_steep || std::fabs(cells_.head[neighbour] - cells_.head[i]) > distance * depth;
  });
  if (is_steep || is_lowest_layer()) return is_steep;
  const LayerCells& below = levels_.layers[levels_.layer + 1];
  return below.water != nullptr && below.fall != nullptr && below.fall[i] != 0 &&
         std::fabs(below.depth(i) - below.water[i]) > distance * depth;
}

/// Finds the level with those of lower cells. Returns whether the cell has water.
bool WaterLevels::settle(int i) {
  const double depth = cells_.depth(i), film = cells_.film(i), water = cells_.water[i];
  const bool may_be_dry = is_steady_ && (depth <= film || sources_.know_heads());
  const bool is_empty = may_be_dry && !sources_.reach(levels_.layer, i);
  if (is_cut_off(i) || is_empty) return run_dry(i), false;
  const WaterBalance flows(levels_, i, WaterBalance::Way::up);
  double found = flows.depth_near(depth > film ? depth : water);
  if (found <= 0 && wants_more_than_it_holds(i)) {
    std::uint8_t& lacks = tables_.lacks.data()[i];
    set_depth(i, lacks == 0 ? KEPT * water : water);
    if (lacks + 1 < WaterTables::MOST_LACKS)
      ++lacks;
    else
      lacking_.emplace_back(cells_.head[i], i);
    return false;
  }
  take_depth(i, found, flows);
  return true;
}

void WaterLevels::balance(int i) {
  const double depth = levels_.depth(i);
  const WaterBalance flows(levels_, i, WaterBalance::Way::down);
  const double found = flows.depth_near(depth);
  tables_.settled.data()[i] = found > 0 ? 1 : WaterTables::EMPTY;
  take_depth(i, found, flows);
}

/// The depth at which a cell's flows are in balance. The head below goes along.
void WaterLevels::take_depth(int i, double depth, const WaterBalance& flows) {
  set_depth(i, depth);
  if (!levels_.moved_below.empty()) levels_.moved_below[std::size_t(i)] = flows.moved_below(depth);
}

/// Where a region wants more than there is, its cells have to go one after another: with each that
/// goes, the others get more.
void WaterLevels::dry_the_lowest() {
  std::sort(lacking_.begin(), lacking_.end());
  for (std::size_t n = 0; 2 * n < lacking_.size(); ++n) run_dry(lacking_[n].second);
}

/// A level goes at most a few times as far as its head: cells above and below may answer. What
/// stands above the top changes no thickness, and heads can't tell a depth from the bottom that is
/// less than their last digit.
void WaterLevels::set_depth(int i, double depth) {
  constexpr double FURTHER = 5;
  const double bottom = double(cells_.bottom[i]), head = cells_.depth(i), water = cells_.water[i];
  if (head > cells_.film(i)) {
    const double most = std::pow(std::max(head / water, water / head), FURTHER);
    depth = std::clamp(depth, head / most, head * most);
  }
  const double highest = cells_.layer.open_top ? 10 * water : cells_.height(i);
  const double lowest = is_steady_ ? std::max(KEPT * water, 1E-6 * cells_.film(i)) : 0;
  depth = std::clamp(depth, lowest, std::max({head, highest, lowest}));
  levels_.level[std::size_t(i)] = std::max(bottom + depth, std::nextafter(bottom, bottom + 1));
}

/// Whether packages would take more from an empty cell than it held when the time step began.
bool WaterLevels::wants_more_than_it_holds(int i) const {
  const double from_above = cells_.fall != nullptr ? cells_.fall[i] : 0;
  const bool may_fall = !is_lowest_layer() && levels_.layers[levels_.layer + 1].fall != nullptr;
  const double to_below = may_fall ? levels_.layers[levels_.layer + 1].fall[i] : 0;
  const double comes =
      cells_.CELLDIAG[i] * double(cells_.bottom[i]) - cells_.CELLRHS[i] - from_above + to_below;
  const double by_roots = cells_.uptake(i) * cells_.fading(i, cells_.water[i]);
  return comes + by_roots < -1E-6 * by_roots - 1E-12 * std::fabs(cells_.CELLRHS[i]);
}

/// Whether the way down has run dry, and the water rises without end for lack of another one,
/// though the cell is full.
bool WaterLevels::is_cut_off(int i) const {
  const double height = cells_.height(i);
  return !is_lowest_layer() && levels_.layers[levels_.layer + 1].runs_dry(i) &&
         std::min(cells_.depth(i) / 10, cells_.water[i]) > height;
}

void WaterLevels::run_dry(int i) {
  tables_.lacks.data()[i] = WaterTables::MOST_LACKS;
  levels_.level[std::size_t(i)] = double(cells_.bottom[i]);
}

/// Levels elsewhere go all the way to their heads, but less while they swing.
void WaterLevels::follow_other_heads() {
  if (levels_.level.empty()) levels_.level.assign(cells_.head, cells_.head + cells_.count);
  for (int i = 0; i < cells_.count; ++i) {
    if (cells_.IBOUND[i] <= 0 || tables_.settled.data()[i] != 0) continue;
    const double depth = cells_.depth(i);
    const double part_way = on_its_way(i, depth, cells_.film(i), [](float part, float ratio) {
      return ratio < 0 ? 0.93F * part : std::min(1.5F * part, 1.0F);
    });
    if (part_way != depth && depth > cells_.film(i))
      levels_.level[std::size_t(i)] = double(cells_.bottom[i]) + part_way;
  }
}

void WaterLevels::apply(GRIDDATA& grid) const {
  const double damping = grid.SOLVED.empty() ? 1 : grid.DAMPING;
  double* HNEW = grid.HNEW.slice(cells_.layer.number).data();
  for (std::size_t i = 0; i < levels_.level.size(); ++i) {
    if (cells_.IBOUND[i] <= 0) continue;
    const double bottom = double(cells_.bottom[i]), before = bottom + cells_.water[i];
    const bool all_the_way = damping == 1 || levels_.level[i] == bottom;
    HNEW[i] = all_the_way ? levels_.level[i] : before + damping * (levels_.level[i] - before);
  }
}
