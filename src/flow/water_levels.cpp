#include "flow/water_levels.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <queue>
#include <utility>

#include "flow/conductances.hpp"
#include "flow/wetting_and_drying.hpp"

namespace {

/// The root of a function that is nearest to `start`, to a thousandth of the way there. The
/// function is positive above the root; 0 if it still is at `least`.
template <class Function>
double root_near(double start, double least, double rounding, Function f) {
  constexpr double MOST = 1E6, PRECISION = 1E-3;
  double here = start, value = f(here);
  if (std::fabs(value) <= rounding) return start;
  const double step = value > 0 ? 0.5 : 2;
  double next = here, next_value = value;
  do {
    here = next, value = next_value;
    next *= step;
    if (next < least) return 0;
    if (next > MOST) return MOST;
    next_value = f(next);
  } while (next_value * value > 0);
  // False position. An end that stays counts half the next time, so that it moves, too.
  constexpr int MOST_STEPS = 50;
  double change = next;
  for (int n = 0; n < MOST_STEPS && change > PRECISION * std::min(std::fabs(next - start), next);
       ++n) {
    const double between = next - next_value * (next - here) / (next_value - value);
    const double found = f(between);
    if (found * next_value < 0) {
      here = next, value = next_value;
    } else {
      value /= 2;
    }
    change = std::fabs(between - next);
    next = between, next_value = found;
  }
  return next;
}

/// How much of its way a settled level goes: less where it swings, by the rule of the secant.
float part_of_swing(float part, float ratio) {
  constexpr float LEAST = 0.1F;
  return ratio < 1 ? std::clamp(part / (1 - ratio), LEAST, 1.0F) : 1;
}

/// How many times its way to the head a level goes: more and more while it creeps.
float part_of_creep(float part, float ratio) {
  constexpr float SWINGING = 0.93F, FASTER = 1.5F;
  if (ratio < 0) return std::min(part, 1.0F) * SWINGING;
  return part * (ratio < 1 - 1 / FASTER ? 1 / (1 - ratio) : FASTER);
}

}  // namespace

/// What leaves a cell at some depth of its water, less what comes in. What the solution brought
/// from higher cells still comes; what leaves to lower ones follows the depth.
class WaterLevels::Balance {
 public:
  Balance(const WaterLevels& levels, int i)
      : levels_(levels),
        cells_(levels.cells_),
        i_(i),
        water_(cells_.thickness(i, cells_.water[i])) {
    cells_.visit_beside(i, [&](int neighbour, double, bool) {
      is_lowest_ = is_lowest_ && cells_.head[neighbour] >= cells_.head[i];
    });
    cells_.visit_beside(i, [&](int neighbour, double C, bool in_row) {
      const double drop = cells_.head[i] - cells_.head[neighbour];
      if (drop > 0 || is_lowest_)
        add_face(neighbour, C, drop, in_row);
      else
        add_higher(C, -drop);
    });
    add_packages_and_above();
    if (levels.layers_.down(levels.layer_, i) != 0) add_below();
  }

  double operator()(double depth) const {
    double sum = per_head_ * depth - supply_;
    if (down_.resistance > 0)
      sum += (depth - down_.level) / (down_.resistance + half_cell(depth) - half_cell(water_));
    for (int n = 0; n < face_count_; ++n) {
      const Face& face = faces_[std::size_t(n)];
      sum += face.factor * conductance(face, depth) * (depth - face.level);
    }
    return sum;
  }

  /// 0 if the cell would have to give more than it gets.
  double depth_near(double start) const {
    if (face_count_ == 0 && per_head_ == 0 && down_.resistance == 0) return start;
    return root_near(start, 1E-9 * cells_.film(i_), 1E-9 * std::fabs(supply_), *this);
  }

 private:
  struct Face {
    Side here, beside;
    double level;       ///< of the neighbour, above the cell's bottom
    bool is_lower;      ///< the neighbour
    double factor = 1;  ///< of the real conductance: barriers and the width of the face
  };
  struct Down {
    double resistance = 0, per_depth = 0, level = 0;
  };

  Side side(int i, double depth, bool in_row) const {
    const int column = i % cells_.columns + 1, row = i / cells_.columns + 1;
    return {cells_.layer.conductivity(column, row), float(cells_.thickness(i, depth)),
            in_row ? levels_.grid_.DELR(column) : levels_.grid_.DELC(row)};
  }
  double conductance(const Face& face, double depth) const {
    Side here = face.here;
    here.thickness = float(cells_.thickness(i_, depth));
    const double fading = face.is_lower ? std::min(1.0, depth / cells_.film(i_)) : 1;
    return fading * double(::conductance(cells_.layer.average, here, face.beside, 1));
  }
  double level_beside(int neighbour) const { return levels_.level_[std::size_t(neighbour)]; }

  /// Where all neighbours stand higher, what they give follows this cell's depth, too.
  void add_face(int neighbour, double C, double drop, bool in_row) {
    Face face{side(i_, water_, in_row), side(neighbour, cells_.water[neighbour], in_row),
              level_beside(neighbour) - double(cells_.bottom[i_]), drop > 0};
    const double usual = conductance(face, water_);
    if (usual <= 0) return;
    face.factor = C / usual;
    if (face.is_lower && cells_.IBOUND[neighbour] > 0) {
      const double depth = level_beside(neighbour) - double(cells_.bottom[neighbour]);
      face.beside = side(neighbour, std::max(depth, 1E-3 * cells_.film(neighbour)), in_row);
    }
    faces_[std::size_t(face_count_++)] = face;
    supply_ += C * drop;
  }
  /// A neighbour that stands but little higher gives less to a cell that rises.
  void add_higher(double C, double drop) {
    const double depth = std::min(water_, cells_.depth(i_));
    if (depth > 2 * drop) per_head_ += C * (1 - 2 * drop / depth);
  }
  void add_packages_and_above() {
    per_head_ -= cells_.CELLDIAG[i_];
    const bool is_joined = cells_.fall == nullptr || cells_.fall[i_] == 0;
    if (levels_.layer_ > 0 && is_joined && cells_.depth(i_) > 0)
      per_head_ += levels_.layers_.down(levels_.layer_ - 1, i_);
    supply_ += per_head_ * cells_.depth(i_);
  }
  void add_below() {
    const LayerCells& below = levels_.layers_[levels_.layer_ + 1];
    const double C = levels_.layers_.down(levels_.layer_, i_);
    if (below.fall != nullptr && below.inflow(i_) == Inflow::rests) {  // it takes what it takes
      per_head_ += C;
      supply_ += C * cells_.depth(i_);
      return;
    }
    const bool may_fall = below.fall != nullptr;
    const double level =
        may_fall ? std::max(double(below.top[i_]), below.head[i_]) : below.head[i_];
    const int column = i_ % cells_.columns + 1, row = i_ / cells_.columns + 1;
    const double K = double(cells_.layer.vertical_conductivity(column, row));
    down_ = {1 / C, K > 0 ? 0.5 / (K * levels_.grid_.area(column, row)) : 0,
             level - double(cells_.bottom[i_])};
    supply_ += C * (cells_.head[i_] - below.head[i_]) + (may_fall ? below.fall[i_] : 0);
  }
  /// Resistance of the water above the middle of what is wet.
  double half_cell(double depth) const {
    return down_.per_depth * std::clamp(depth, cells_.film(i_), cells_.height(i_));
  }

  const WaterLevels& levels_;
  const LayerCells& cells_;
  int i_;
  double water_;
  bool is_lowest_ = true;
  double per_head_ = 0;  ///< what leaves besides for each unit that the level rises
  double supply_ = 0;    ///< what has to leave
  Down down_;
  std::array<Face, 4> faces_;
  int face_count_ = 0;
};

WaterLevels::WaterLevels(const GRIDDATA& grid, const LayerStack& layers, std::size_t layer,
                         WaterSources& sources, const Iteration& now, int times_formed)
    : grid_(grid),
      layers_(layers),
      layer_(layer),
      cells_(layers[layer]),
      sources_(sources),
      is_steady_(grid.SSFLAG(now.KPERIOD) != 0),
      times_formed_(times_formed) {
  constexpr int ALL_THE_WAY = 3;  // iterations; steps without dry cells have mostly ended then
  settle_all();
  if (now.KITERNO > ALL_THE_WAY) follow_other_heads();
}

/// Goes uphill from each cell that needs it, as far as that matters.
void WaterLevels::settle_all() {
  constexpr double MATTERS = 0.01;  // of the water
  std::uint8_t* settled = cells_.layer.tables.settled.data();
  std::vector<std::pair<double, int>> first;
  for (int i = 0; i < cells_.count; ++i) {
    if (cells_.IBOUND[i] <= 0 || (settled[i] == 0 && !depends_on_depth(i))) continue;
    settled[i] = 1;
    first.emplace_back(-cells_.head[i], i);
  }
  if (first.empty()) return;
  has_settled_ = true;
  level_.assign(cells_.head, cells_.head + cells_.count);
  std::priority_queue<std::pair<double, int>> queue({}, std::move(first));  // the lowest first
  while (!queue.empty()) {
    const int i = queue.top().second;
    queue.pop();
    settle(i);
    const double change = std::fabs(level_[std::size_t(i)] - cells_.head[i]);
    if (change <= MATTERS * std::max(cells_.depth(i), 0.0)) continue;
    cells_.visit_beside(i, [&](int neighbour, double, bool) {
      if (cells_.IBOUND[neighbour] <= 0 || settled[neighbour] != 0) return;
      if (cells_.head[neighbour] < cells_.head[i]) return;
      settled[neighbour] = 1;
      queue.emplace(-cells_.head[neighbour], neighbour);
    });
  }
}

/// Whether heads beside the cell are further away than its water is deep, or the one that water
/// falls to has moved further: the solvers take that along.
bool WaterLevels::depends_on_depth(int i) const {
  const double depth = std::min(cells_.depth(i), cells_.water[i]);
  if (depth <= cells_.film(i)) return true;
  bool is_steep = false;
  cells_.visit_beside(i, [&](int neighbour, double, bool) {
    is_steep = is_steep || std::fabs(cells_.head[neighbour] - cells_.head[i]) > depth;
  });
  if (is_steep || layer_ + 1 == layers_.size()) return is_steep;
  const LayerCells& below = layers_[layer_ + 1];
  return below.water != nullptr && below.fall != nullptr && below.fall[i] != 0 &&
         std::fabs(below.depth(i) - below.water[i]) > depth;
}

void WaterLevels::settle(int i) {
  constexpr double KEPT = 0.1;   // of its water by a cell that lacks some
  constexpr double FURTHER = 5;  // a level goes at most so many times as far as its head
  const double depth = cells_.depth(i), film = cells_.film(i);
  const double water = cells_.thickness(i, cells_.water[i]);
  const bool held_water = !is_steady_ && cells_.HPREV[i] > double(cells_.bottom[i]) + film;
  if (is_cut_off(i) || (depth <= film && !held_water && !sources_.reach(layer_, i)))
    return run_dry(i);
  double found = Balance(*this, i).depth_near(depth > film ? depth : water);
  if (depth > 0) {
    const double most = std::pow(std::max(depth / water, water / depth), FURTHER);
    found = std::clamp(found, std::max(depth / most, KEPT * std::min(depth, water)),
                       std::min(depth * most, std::max(depth, cells_.height(i))));
  } else if (found > 0 || waits(i)) {
    found = found > 0 ? std::min(found, water) : water;
  } else {
    // Where a region wants more than there is, its cells have to go one after another.
    const bool has_patience = times_formed_ <= 20;
    const int lacks = ++cells_.layer.tables.lacks.data()[i];
    if (lacks >= WaterTables::MOST_LACKS || !has_patience) return run_dry(i);
    found = KEPT * water;
  }
  go(i, found, part_of_swing);
}

/// Whether the way down has run dry, and the water rises without end for lack of another one.
bool WaterLevels::is_cut_off(int i) const {
  return layer_ + 1 < layers_.size() && layers_[layer_ + 1].runs_dry(i) &&
         cells_.depth(i) > 2 * cells_.height(i);
}

/// A low cell beside, above or below a lower one may only be pulled down by that.
bool WaterLevels::waits(int i) const {
  bool found = false;
  const auto look = [&](const LayerCells& others, int neighbour) {
    found = found || (others.is_low(neighbour) && others.head[neighbour] < cells_.head[i]);
  };
  cells_.visit_beside(i, [&](int neighbour, double, bool) { look(cells_, neighbour); });
  if (layer_ > 0) look(layers_[layer_ - 1], i);
  if (layer_ + 1 < layers_.size()) look(layers_[layer_ + 1], i);
  return found;
}

void WaterLevels::run_dry(int i) {
  cells_.layer.tables.lacks.data()[i] = WaterTables::MOST_LACKS;
  level_[std::size_t(i)] = double(cells_.bottom[i]);
}

void WaterLevels::follow_other_heads() {
  if (level_.empty()) level_.assign(cells_.head, cells_.head + cells_.count);
  for (int i = 0; i < cells_.count; ++i)
    if (cells_.IBOUND[i] > 0 && cells_.layer.tables.settled.data()[i] == 0)
      go(i, cells_.depth(i), part_of_creep);
}

/// Flows follow the thickness of the water, so that half of the way from 1 to 100 is 10. What
/// stands above the top changes no thickness.
void WaterLevels::go(int i, double depth, float (*next_part)(float part, float ratio)) {
  const double height = cells_.height(i), film = cells_.film(i);
  const double from = std::clamp(cells_.water[i], film, height);
  float &way = cells_.layer.tables.way.data()[i], &part = cells_.layer.tables.part.data()[i];
  const float last_way = way;
  way = float(std::log(std::clamp(depth, film, height) / from));
  part = next_part(part, last_way != 0 ? way / last_way : 0);
  const double water = std::clamp(from * std::exp(double(part * way)), film, height);
  const bool is_full = depth > height && water > 0.99 * height;
  const bool goes_all_the_way = part == 1 || way == 0 || is_full || depth <= film;
  if (goes_all_the_way && depth == cells_.depth(i)) return;  // the level is the head, to the digit
  level_[std::size_t(i)] = double(cells_.bottom[i]) + (goes_all_the_way ? depth : water);
}

void WaterLevels::apply(GRIDDATA& grid) const {
  const double damping = grid.SOLVED.empty() ? 1 : grid.DAMPING;
  double* HNEW = grid.HNEW.slice(cells_.layer.number).data();
  for (std::size_t i = 0; i < level_.size(); ++i) {
    if (cells_.IBOUND[i] <= 0) continue;
    const double bottom = double(cells_.bottom[i]), before = bottom + cells_.water[i];
    const bool all_the_way = damping == 1 || level_[i] == bottom;
    HNEW[i] = all_the_way ? level_[i] : before + damping * (level_[i] - before);
  }
}
