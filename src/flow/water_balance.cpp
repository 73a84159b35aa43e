#include "flow/water_balance.hpp"

#include <algorithm>
#include <cmath>

#include "flow/falling_water.hpp"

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

/// What another cell gives changes with this one's level only as far as its own storage and
/// boundaries hold it: else it rises, too, since it has to pass on what it gets.
double answer(const LayerCells& others, int i, double C) {
  const double S = -others.CELLDIAG[i];
  return others.IBOUND[i] < 0 ? C : S > 0 ? C * S / (S + C) : 0;
}

}  // namespace

WaterBalance::WaterBalance(const NewLevels& levels, int i, Way way)
    : levels_(levels),
      cells_(levels.cells()),
      i_(i),
      water_(cells_.water[i]),
      uptake_(cells_.uptake(i)) {
  const double here = levels.level[std::size_t(i)];
  cells_.visit_beside(i, [&](int neighbour, double C, bool in_row) {
    const double drop = cells_.head[i] - cells_.head[neighbour];
    if (way == Way::up && drop <= 0) return add_higher(neighbour, C, -drop);
    const bool is_lower = way == Way::up || levels.level[std::size_t(neighbour)] < here;
    add_face(neighbour, C, drop, in_row, is_lower);
  });
  add_packages_and_above();
  if (levels.layers.down(levels.layer, i) != 0) add_below(way);
}

double WaterBalance::operator()(double depth) const {
  const double roots = uptake_ * (cells_.fading(i_, depth) - cells_.fading(i_, water_));
  double sum = per_head_ * depth - supply_ + roots;
  if (down_.resistance > 0) sum += flow_down(depth);
  for (int n = 0; n < face_count_; ++n) {
    const Face& face = faces_[std::size_t(n)];
    sum += (face.is_lower ? conductance(face, depth) : face.C) * (depth - face.level);
  }
  return sum;
}

double WaterBalance::depth_near(double start) const {
  if (face_count_ == 0 && per_head_ == 0 && down_.resistance == 0 && uptake_ == 0)
    return std::max(cells_.depth(i_), 0.0);
  return root_near(start, 1E-9 * cells_.film(i_), 1E-9 * std::fabs(supply_), *this);
}

// --- To the sides ---

Side WaterBalance::side(int i, double depth, bool in_row) const {
  const int column = i % cells_.columns + 1, row = i / cells_.columns + 1;
  return {cells_.layer.conductivity(column, row), float(cells_.thickness(i, depth)),
          in_row ? levels_.grid.DELR(column) : levels_.grid.DELC(row)};
}

/// Of what leaves to a lower neighbour.
double WaterBalance::conductance(const Face& face, double depth) const {
  Side here = face.here;
  here.thickness = float(cells_.thickness(i_, depth));
  return face.factor * cells_.fading(i_, depth) *
         double(::conductance(cells_.layer.average, here, face.beside, 1));
}

void WaterBalance::add_face(int neighbour, double C, double drop, bool in_row, bool is_lower) {
  const int giver = drop > 0 ? i_ : neighbour;
  const Side here = side(i_, water_, in_row),
             before = side(neighbour, cells_.water[neighbour], in_row);
  const double usual = cells_.fading(giver, cells_.water[giver]) *
                       double(::conductance(cells_.layer.average, here, before, 1));
  if (usual <= 0) return;
  const double depth = levels_.depth(neighbour);
  Face face{here,
            side(neighbour, depth, in_row),
            depth + double(cells_.bottom[neighbour]) - double(cells_.bottom[i_]),
            is_lower,
            C / usual,
            C};
  if (!is_lower) {
    const Side now = side(i_, levels_.depth(i_), in_row);
    face.C = face.factor * cells_.fading(neighbour, depth) *
             double(::conductance(cells_.layer.average, now, face.beside, 1));
  }
  faces_[std::size_t(face_count_++)] = face;
  supply_ += C * drop;
}

/// Thin water on a slope doesn't feel a lower level at all.
void WaterBalance::add_higher(int neighbour, double C, double drop) {
  const bool is_thin = cells_.IBOUND[neighbour] > 0 && cells_.depth(neighbour) <= drop;
  if (!is_thin) per_head_ += answer(cells_, neighbour, C);
}

// --- Up and down ---

void WaterBalance::add_packages_and_above() {
  per_head_ -= cells_.CELLDIAG[i_];
  const bool is_joined = cells_.fall == nullptr || cells_.fall[i_] == 0;
  if (levels_.layer > 0 && is_joined && cells_.depth(i_) > 0)
    per_head_ += levels_.layers.down(levels_.layer - 1, i_);
  supply_ += per_head_ * cells_.depth(i_);
}

void WaterBalance::add_below(Way way) {
  const LayerCells& below = levels_.layers[levels_.layer + 1];
  const double C = levels_.layers.down(levels_.layer, i_);
  const bool may_fall = below.fall != nullptr;
  const Inflow inflow = may_fall ? below.inflow(i_) : Inflow::joins;
  const bool has_filled = inflow == Inflow::falls && below.head[i_] > double(below.top[i_]);
  if (inflow == Inflow::rests || has_filled) {  // it takes what it takes at its top
    supply_ += surplus_of_inflow(below, i_);
    return;
  }
  down_.resistance = cells_.fading(i_, water_) / C;
  const int column = i_ % cells_.columns + 1, row = i_ / cells_.columns + 1;
  const double K = double(cells_.layer.vertical_conductivity(column, row));
  // Where a cell holds several units, its water may resist less than the rest of it.
  const double most = down_.resistance / std::clamp(water_, cells_.film(i_), cells_.height(i_));
  if (K > 0) down_.per_depth = std::min(0.5 / (K * levels_.grid.area(column, row)), most);
  const double level = may_fall ? std::max(double(below.top[i_]), below.head[i_]) : below.head[i_];
  down_.flow = C * (cells_.head[i_] - level);
  if (below.IBOUND[i_] > 0 && below.water == nullptr) follow_below(below, way);
  supply_ += C * (cells_.head[i_] - below.head[i_]) + (may_fall ? below.fall[i_] : 0);
}

/// The head of a confined cell goes with that of the water above it, as far as what else holds it
/// stays: the cells beside it have moved, too.
void WaterBalance::follow_below(const LayerCells& below, Way way) {
  double held = -below.CELLDIAG[i_] + levels_.layers.down(levels_.layer + 1, i_), moved = 0;
  below.visit_beside(i_, [&](int neighbour, double C, bool) {
    if (way == Way::up && below.head[neighbour] >= below.head[i_]) return;
    held += C;
    moved += C * levels_.moved_below[std::size_t(neighbour)];
  });
  down_.held = held;
  down_.moved = held > 0 ? moved / held : 0;
  down_.beyond = 1 / std::max(held, 1E-9 / down_.resistance);
}

/// The thinner a film and the more water is above its middle, the less flows down.
double WaterBalance::flow_down(double depth) const {
  const double more = half_cell(depth) - half_cell(water_);
  const double before = down_.resistance / cells_.fading(i_, water_) + down_.beyond;
  const double now = (down_.resistance + more) / cells_.fading(i_, depth) + down_.beyond;
  return down_.flow * (before / now) + (depth - cells_.depth(i_) - down_.moved) / now;
}

/// Resistance of the water above the middle of what is wet.
double WaterBalance::half_cell(double depth) const {
  return down_.per_depth * std::clamp(depth, cells_.film(i_), cells_.height(i_));
}

double WaterBalance::moved_below(double depth) const {
  if (down_.beyond == 0) return 0;
  const double C = 1 / down_.resistance;
  return (C * (depth - cells_.depth(i_)) + down_.held * down_.moved) / (C + down_.held);
}
