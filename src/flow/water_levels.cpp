#include "flow/water_levels.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <queue>
#include <utility>

#include "flow/conductances.hpp"
#include "flow/falling_water.hpp"
#include "flow/wetting_and_drying.hpp"

namespace {

/// The root of a function that is nearest to `start`, to a millionth of the way there. The
/// function is positive above the root; 0 if it still is at `least`.
template <class Function>
double root_near(double start, double least, double rounding, Function f) {
  constexpr double MOST = 1E6, PRECISION = 1E-6;
  double here = start, value = f(here);
  if (std::fabs(value) <= rounding) return start;
  const double step = value > 0 ? 0.5 : 2;
  double next = here, next_value = value;
  do {
    here = next, value = next_value;
    next *= step;
    if (step < 1 && next < least) return 0;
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

/// Of its water: nothing stores any in a steady step, and heads leap before others have dried.
constexpr double KEPT = 0.03;

/// How much of its way to the head a level goes: less while it swings.
float next_part(float part, float ratio) {
  constexpr float SLOWER = 0.93F, FASTER = 1.5F;
  return ratio < 0 ? part * SLOWER : std::min(part * FASTER, 1.0F);
}

}  // namespace

/// What leaves a cell at some depth of its water, less what comes in. What the solution brought
/// from higher cells still comes; what leaves to lower ones follows the depth.
class WaterLevels::Balance {
 public:
  /// On the way up only lower cells have found their levels; on the way down all have.
  Balance(const WaterLevels& levels, int i, Way way)
      : levels_(levels),
        cells_(levels.cells_),
        i_(i),
        water_(cells_.water[i]),
        uptake_(cells_.uptake(i)) {
    const double here = level(i);
    cells_.visit_beside(i, [&](int neighbour, double C, bool in_row) {
      const double drop = cells_.head[i] - cells_.head[neighbour];
      if (way == Way::up && drop <= 0) return add_higher(neighbour, C, -drop);
      add_face(neighbour, C, drop, in_row, way == Way::up || level(neighbour) < here);
    });
    add_packages_and_above();
    if (levels.layers_.down(levels.layer_, i) != 0) add_below(way);
  }

  double operator()(double depth) const {
    double sum = per_head_ * depth - supply_ + uptake_ * (fading(depth) - fading(water_));
    if (down_.resistance > 0) sum += flow_down(depth);
    for (int n = 0; n < face_count_; ++n) {
      const Face& face = faces_[std::size_t(n)];
      const double C = face.is_lower ? conductance(face, depth) : face.C;
      sum += C * (depth - face.level);
    }
    return sum;
  }

  /// How far the head of the cell below goes along.
  double moved_below(double depth) const {
    if (down_.beyond == 0) return 0;
    const double C = 1 / down_.resistance;
    return (C * (depth - cells_.depth(i_)) + down_.held * down_.moved) / (C + down_.held);
  }

  /// 0 if the cell would have to give more than it gets.
  double depth_near(double start) const {
    if (face_count_ == 0 && per_head_ == 0 && down_.resistance == 0 && uptake_ == 0)
      return std::max(cells_.depth(i_), 0.0);
    return root_near(start, 1E-9 * cells_.film(i_), 1E-9 * std::fabs(supply_), *this);
  }

 private:
  struct Face {
    Side here, beside;
    double level;   ///< of the neighbour, above the cell's bottom
    bool is_lower;  ///< the neighbour
    double factor;  ///< of the real conductance: barriers and the width of the face
    double C;       ///< of what comes in
  };
  struct Down {
    double resistance = 0, per_depth = 0, flow = 0, beyond = 0, held = 0, moved = 0;
  };

  double fading(double depth) const { return std::min(1.0, depth / cells_.film(i_)); }
  Side side(int i, double depth, bool in_row) const {
    const int column = i % cells_.columns + 1, row = i / cells_.columns + 1;
    return {cells_.layer.conductivity(column, row), float(cells_.thickness(i, depth)),
            in_row ? levels_.grid_.DELR(column) : levels_.grid_.DELC(row)};
  }
  /// Of what leaves to a lower neighbour.
  double conductance(const Face& face, double depth) const {
    Side here = face.here;
    here.thickness = float(cells_.thickness(i_, depth));
    return face.factor * fading(depth) *
           double(::conductance(cells_.layer.average, here, face.beside, 1));
  }
  double level(int i) const { return levels_.level_[std::size_t(i)]; }

  void add_face(int neighbour, double C, double drop, bool in_row, bool is_lower) {
    const int giver = drop > 0 ? i_ : neighbour;
    const double gave = std::min(1.0, cells_.water[giver] / cells_.film(giver));
    const Side here = side(i_, water_, in_row),
               old = side(neighbour, cells_.water[neighbour], in_row);
    const double usual = gave * double(::conductance(cells_.layer.average, here, old, 1));
    if (usual <= 0) return;
    const double depth = level(neighbour) - double(cells_.bottom[neighbour]);
    Face face{here,
              side(neighbour, depth, in_row),
              level(neighbour) - double(cells_.bottom[i_]),
              is_lower,
              C / usual,
              C};
    if (!is_lower) {
      const Side now = side(i_, level(i_) - double(cells_.bottom[i_]), in_row);
      face.C = face.factor * std::min(1.0, depth / cells_.film(neighbour)) *
               double(::conductance(cells_.layer.average, now, face.beside, 1));
    }
    faces_[std::size_t(face_count_++)] = face;
    supply_ += C * drop;
  }
  /// What another cell gives changes with this one's level only as far as its own storage and
  /// boundaries hold it: else it rises, too, since it has to pass on what it gets.
  static double answer(const LayerCells& others, int i, double C) {
    const double S = -others.CELLDIAG[i];
    return others.IBOUND[i] < 0 ? C : S > 0 ? C * S / (S + C) : 0;
  }
  /// Thin water on a slope doesn't feel a lower level at all.
  void add_higher(int neighbour, double C, double drop) {
    const bool is_thin = cells_.IBOUND[neighbour] > 0 && cells_.depth(neighbour) <= drop;
    if (!is_thin) per_head_ += answer(cells_, neighbour, C);
  }
  void add_packages_and_above() {
    per_head_ -= cells_.CELLDIAG[i_];
    const bool is_joined = cells_.fall == nullptr || cells_.fall[i_] == 0;
    if (levels_.layer_ > 0 && is_joined && cells_.depth(i_) > 0)
      per_head_ += levels_.layers_.down(levels_.layer_ - 1, i_);
    supply_ += per_head_ * cells_.depth(i_);
  }
  void add_below(Way way) {
    const LayerCells& below = levels_.layers_[levels_.layer_ + 1];
    const double C = levels_.layers_.down(levels_.layer_, i_);
    const bool may_fall = below.fall != nullptr;
    const Inflow inflow = may_fall ? below.inflow(i_) : Inflow::joins;
    const bool has_filled = inflow == Inflow::falls && below.head[i_] > double(below.top[i_]);
    if (inflow == Inflow::rests || has_filled) {  // it takes what it takes at its top
      supply_ += surplus_of_inflow(below, i_);
      return;
    }
    const int column = i_ % cells_.columns + 1, row = i_ / cells_.columns + 1;
    const double K = double(cells_.layer.vertical_conductivity(column, row));
    // Where a cell holds several units, its water may resist less than the rest of it.
    down_.per_depth =
        K > 0 ? std::min(
                    0.5 / (K * levels_.grid_.area(column, row)),
                    fading(water_) / (C * std::clamp(water_, cells_.film(i_), cells_.height(i_))))
              : 0;
    const double level =
        may_fall ? std::max(double(below.top[i_]), below.head[i_]) : below.head[i_];
    down_.flow = C * (cells_.head[i_] - level);
    down_.resistance = fading(water_) / C;
    if (below.IBOUND[i_] > 0 && below.water == nullptr) follow_below(below, way);
    supply_ += C * (cells_.head[i_] - below.head[i_]) + (may_fall ? below.fall[i_] : 0);
  }
  /// The head of a confined cell goes with that of the water above it, as far as what else holds it
  /// stays: the cells beside it have moved, too.
  void follow_below(const LayerCells& below, Way way) {
    double held = -below.CELLDIAG[i_] + levels_.layers_.down(levels_.layer_ + 1, i_), moved = 0;
    below.visit_beside(i_, [&](int neighbour, double C, bool) {
      if (way == Way::up && below.head[neighbour] >= below.head[i_]) return;
      held += C;
      moved += C * levels_.moved_below_[std::size_t(neighbour)];
    });
    down_.held = held;
    down_.moved = held > 0 ? moved / held : 0;
    down_.beyond = 1 / std::max(held, 1E-9 / down_.resistance);
  }
  /// The thinner a film and the more water is above its middle, the less flows down.
  double flow_down(double depth) const {
    const double more = half_cell(depth) - half_cell(water_);
    const double before = down_.resistance / fading(water_) + down_.beyond;
    const double now = (down_.resistance + more) / fading(depth) + down_.beyond;
    return down_.flow * (before / now) + (depth - cells_.depth(i_) - down_.moved) / now;
  }
  /// Resistance of the water above the middle of what is wet.
  double half_cell(double depth) const {
    return down_.per_depth * std::clamp(depth, cells_.film(i_), cells_.height(i_));
  }

  const WaterLevels& levels_;
  const LayerCells& cells_;
  int i_;
  double water_;
  double uptake_;        ///< by roots, from a whole film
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

/// Goes uphill from each cell that needs it, as far as that matters, and back down.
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
  if (layer_ + 1 < layers_.size()) moved_below_.assign(std::size_t(cells_.count), 0);
  std::priority_queue<std::pair<double, int>> queue({}, std::move(first));  // the lowest first
  std::vector<int> wet;
  while (!queue.empty()) {
    const int i = queue.top().second;
    queue.pop();
    if (settle(i)) wet.push_back(i);
    const double change = std::fabs(level_[std::size_t(i)] - cells_.head[i]);
    if (change <= MATTERS * std::max(cells_.depth(i), 0.0)) continue;
    cells_.visit_beside(i, [&](int neighbour, double, bool) {
      if (cells_.IBOUND[neighbour] <= 0 || settled[neighbour] != 0) return;
      if (cells_.head[neighbour] < cells_.head[i]) return;
      settled[neighbour] = 1;
      queue.emplace(-cells_.head[neighbour], neighbour);
    });
  }
  std::sort(wet.begin(), wet.end(), [&](int a, int b) {
    const double above = level_[std::size_t(a)] - level_[std::size_t(b)];
    return above != 0 ? above > 0 : a < b;
  });
  dry_the_lowest();
  for (const int i : wet) balance(i);
  for (const int i : wet) calm(i);
}

/// Where water also seeps down, it may run off and sink in by turns. Then half of the way will do.
void WaterLevels::calm(int i) {
  const int patience = layers_.down(layer_, i) != 0 ? 10 : 20;
  const double film = 0.1 * cells_.film(i), from = std::max(cells_.water[i], film);
  const double depth = std::max(level_[std::size_t(i)] - double(cells_.bottom[i]), film);
  float &last_way = cells_.layer.tables.way.data()[i], &part = cells_.layer.tables.part.data()[i];
  const auto way = float(std::log(depth / from));
  if (way == 0) return;
  const float ratio = last_way != 0 ? way / std::exchange(last_way, way) : 0;
  last_way = way;
  if (times_formed_ <= patience) return;
  if (ratio < -0.5F) part *= 0.7F;
  const bool may_go_further = is_steady_ || times_formed_ < 50;
  if (may_go_further && ratio > 0.7F && ratio <= 1) part = std::min(1.2F * part, 1.0F);
  if (part < 1) set_depth(i, from * std::exp(double(part * way)));
}

/// Whether heads beside the cell are further away than half of its water is deep, or the one that
/// water falls to has moved further: the solvers take that along.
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

/// Finds the level with those of lower cells. Returns whether the cell has water.
bool WaterLevels::settle(int i) {
  const double depth = cells_.depth(i), film = cells_.film(i), water = cells_.water[i];
  const bool may_be_dry = is_steady_ && (depth <= film || sources_.know_heads());
  const bool is_empty = may_be_dry && !sources_.reach(layer_, i);
  if (is_cut_off(i) || is_empty) return run_dry(i), false;
  const Balance flows(*this, i, Way::up);
  double found = flows.depth_near(depth > film ? depth : water);
  if (found <= 0 && wants_more_than_it_holds(i)) {
    std::uint8_t& lacks = cells_.layer.tables.lacks.data()[i];
    set_depth(i, lacks == 0 ? KEPT * water : water);
    if (lacks + 1 < WaterTables::MOST_LACKS)
      ++lacks;
    else
      lacking_.emplace_back(cells_.head[i], i);
    return false;
  }
  set_depth(i, found);
  if (!moved_below_.empty()) moved_below_[std::size_t(i)] = flows.moved_below(found);
  return true;
}

void WaterLevels::balance(int i) {
  const double depth = level_[std::size_t(i)] - double(cells_.bottom[i]);
  const Balance flows(*this, i, Way::down);
  const double found = flows.depth_near(depth);
  cells_.layer.tables.settled.data()[i] = found > 0 ? 1 : WaterTables::EMPTY;
  set_depth(i, found);
  if (!moved_below_.empty()) moved_below_[std::size_t(i)] = flows.moved_below(found);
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
  level_[std::size_t(i)] = std::max(bottom + depth, std::nextafter(bottom, bottom + 1));
}

/// Whether packages would take more from an empty cell than it held when the time step began.
bool WaterLevels::wants_more_than_it_holds(int i) const {
  const double from_above = cells_.fall != nullptr ? cells_.fall[i] : 0;
  const bool may_fall = layer_ + 1 < layers_.size() && layers_[layer_ + 1].fall != nullptr;
  const double to_below = may_fall ? layers_[layer_ + 1].fall[i] : 0;
  const double comes =
      cells_.CELLDIAG[i] * double(cells_.bottom[i]) - cells_.CELLRHS[i] - from_above + to_below;
  const double by_roots = cells_.uptake(i) * std::min(1.0, cells_.water[i] / cells_.film(i));
  return comes + by_roots < -1E-6 * by_roots - 1E-12 * std::fabs(cells_.CELLRHS[i]);
}

/// Whether the way down has run dry, and the water rises without end for lack of another one,
/// though the cell is full.
bool WaterLevels::is_cut_off(int i) const {
  const double height = cells_.height(i);
  return layer_ + 1 < layers_.size() && layers_[layer_ + 1].runs_dry(i) &&
         std::min(cells_.depth(i) / 10, cells_.water[i]) > height;
}

void WaterLevels::run_dry(int i) {
  cells_.layer.tables.lacks.data()[i] = WaterTables::MOST_LACKS;
  level_[std::size_t(i)] = double(cells_.bottom[i]);
}

/// Flows follow the thickness of the water, so that half of the way from 1 to 100 is 10. What
/// stands above the top changes no thickness.
void WaterLevels::follow_other_heads() {
  if (level_.empty()) level_.assign(cells_.head, cells_.head + cells_.count);
  for (int i = 0; i < cells_.count; ++i) {
    if (cells_.IBOUND[i] <= 0 || cells_.layer.tables.settled.data()[i] != 0) continue;
    const double depth = cells_.depth(i), height = cells_.height(i), film = cells_.film(i);
    const double from = std::clamp(cells_.water[i], film, height);
    float &way = cells_.layer.tables.way.data()[i], &part = cells_.layer.tables.part.data()[i];
    const float last_way = way;
    way = float(std::log(std::clamp(depth, film, height) / from));
    part = next_part(part, last_way != 0 ? way / last_way : 0);
    const double water = std::clamp(from * std::exp(double(part * way)), film, height);
    const bool is_full = depth > height && water > 0.99 * height;
    if (part < 1 && way != 0 && !is_full && depth > film)
      level_[std::size_t(i)] = double(cells_.bottom[i]) + water;
  }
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
