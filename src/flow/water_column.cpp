#include "flow/water_column.hpp"

#include <algorithm>
#include <cmath>

namespace {

/// What another cell gives changes with this one's level only as far as its own storage and
/// boundaries hold it: else it rises, too, since it has to pass on what it gets.
double answer(const LayerStack& layers, std::size_t k, int i, double C) {
  const double S = layers.down(k, i) - layers[k].CELLDIAG[i];
  return layers[k].IBOUND[i] < 0 ? C : S > 0 ? C * S / (S + C) : 0;
}

constexpr double EMPTY = 1E-16;  ///< films; what this lets out counts in steps of centuries
constexpr int MOST_STEPS = 60;   ///< two are usual

/// The conductance of a face but for its barrier. The ground never conducts so much that it
/// wouldn't count once its water is thin.
double without_barrier(double C, double barrier) {
  constexpr double LEAST = 1E-6;  // of the resistance: conductances are in single precision
  return C / std::max(1 - C / barrier, LEAST);
}

}  // namespace

void WaterColumn::balance(int column) {
  i_ = column;
  row_ = column / layers_[0].columns;
  column_ = column % layers_[0].columns;
  is_anchored_ = is_anchored();
  for (std::size_t k = 0; k < cells_.size(); ++k) read(k);
  if (!descend()) hop();
  for (std::size_t k = 0; k < cells_.size(); ++k) {
    if (!cells_[k].is_active) continue;
    depths_.lacks[layers_.index(k, column)] = lacks_water(k);
    depths_.at(k, column) = std::max(cells_[k].depth, thinnest(cells_[k]));
  }
  depths_.is_found[std::size_t(column)] = 1;
}

// --- What flows ---

/// A boundary that hardly answers holds nothing.
bool WaterColumn::is_anchored() const {
  constexpr double HARDLY = 1E-3;  // of what joins it to its neighbours; 1E-2 does as well
  double boundaries = 0, neighbours = 0;
  bool is_beside_known = false;
  for (const LayerCells& cells : layers_) {
    if (cells.IBOUND[i_] == 0) continue;
    boundaries -= cells.CELLDIAG[i_];
    cells.visit_beside(i_, [&](int neighbour, double C, bool) {
      neighbours += C;
      is_beside_known |= cells.IBOUND[neighbour] < 0 || depths_.has(neighbour);
    });
  }
  return is_beside_known || boundaries > HARDLY * neighbours;
}

void WaterColumn::read(std::size_t k) {
  Member& cell = cells_[k];
  const LayerCells& layer = layers_[k];
  cell.layer = &layer;
  cell.is_active = layer.IBOUND[i_] > 0 && !layer.runs_dry(i_);
  cell.is_joined = layers_.down(k, i_) != 0 && !layer.runs_dry(i_) && !layers_[k + 1].runs_dry(i_);
  if (cell.is_joined) cell.down = WayDown(layer, layers_[k + 1], i_, now_.joint_part);
  cell.depth = depths_.at(k, i_);
  cell.face_count = 0;
  cell.gives_back = 0;
  cell.highest_giver = -1E300;
  if (!cell.is_active) return;
  cell.height = layer.layer.open_top ? 1E30 : layer.height(i_);
  cell.bends = layers_.bends(k, i_);
  const double spared = layer.spared(i_);
  cell.per_depth = spared - layer.CELLDIAG[i_];
  cell.own = layers_.own_CELLRHS(k, i_) - layer.CELLDIAG[i_] * double(layer.bottom[i_]);
  if (spared != 0) cell.own -= spared * layer.water[i_];
  // What the solver has left is its to solve.
  cell.fixed = cell.own - (now_.is_solved ? layers_.rest(k, i_) : 0);
  cell.film = cell.water = cell.uptake = cell.more_storage = cell.per_time = 0;
  if (layer.water != nullptr) {
    cell.film = layer.film(i_);
    cell.water = layer.water[i_];
    cell.uptake = layer.uptake(i_);
    if (now_.per_time > 0) read_storage(cell);
    cell.least_depth = EMPTY * cell.film;
    cell.depth = std::max(cell.depth, cell.least_depth);
  }
  read_beside(k);
}

/// The equations know how much more a cell stores as its water rises, but not where that changes.
/// Soil that gives its water to a rising water table does so where the cell stores it, too.
void WaterColumn::read_storage(Member& cell) const {
  const FlowLayer& properties = cell.layer->layer;
  if (properties.bodies != nullptr) {
    cell.stored = held(*cell.layer, std::max(cell.water, cell.film));
    cell.per_time = std::min(now_.per_time, cell.per_depth / std::max(cell.stored.slope, 1E-30));
  }
  if (properties.storage_below_top.empty()) return;
  const double full = now_.per_time * double(properties.storage.data()[i_]);
  cell.more_storage = full - now_.per_time * double(properties.storage_below_top.data()[i_]);
  // What feeds a rising water table takes from the equations. Above the top it is still there.
  if (cell.water <= cell.height)
    cell.more_storage = std::max(cell.more_storage, full - cell.per_depth);
}

/// Lower neighbours, and those that have found their levels, get what the depth here gives them.
/// What higher ones gave they still give, but not from below this cell's bottom: there only a pool
/// does that has no other way out, and has to rise.
bool WaterColumn::answers_depth(std::size_t k, int neighbour, double C) const {
  const LayerCells& layer = layers_[k];
  if (layer.head[i_] > layer.head[neighbour] || depths_.has(neighbour)) return true;
  const bool is_below = cells_[k].film > 0 && layer.head[neighbour] <= double(layer.bottom[i_]);
  return is_below && (answer(layers_, k, neighbour, C) > 0 || layer.depth(neighbour) <= 0);
}

void WaterColumn::read_beside(std::size_t k) {
  layers_[k].visit_beside(i_, [&](int neighbour, double C, bool in_row) {
    if (layers_[k].runs_dry(neighbour)) return;
    if (answers_depth(k, neighbour, C))
      add_face(cells_[k], k, neighbour, C, in_row);
    else
      add_giver(cells_[k], k, neighbour, C);
  });
}

/// Thin water passes on what it gets. Only layers that are always full have to anchor the column
/// where nothing else does.
void WaterColumn::add_giver(Member& cell, std::size_t k, int neighbour, double C) {
  const LayerCells& layer = *cell.layer;
  const double rise = layer.head[neighbour] - layer.head[i_];
  const bool is_thin = layer.IBOUND[neighbour] > 0 && layer.depth(neighbour) <= rise;
  const double S = is_thin && (is_anchored_ || cell.film > 0) ? 0
                   : is_anchored_                             ? answer(layers_, k, neighbour, C)
                                                              : C;
  cell.fixed -= C * rise + S * layer.depth(i_);
  cell.per_depth += S;
  cell.gives_back += C - S;
  cell.highest_giver = std::max(cell.highest_giver, layer.depth(i_) + rise);
}

/// A cell beside a face, with water of this depth. Where the mean conductivity doesn't know the
/// thickness, the factor of the face does for it.
SideOf<double> WaterColumn::side(const LayerCells& layer, int i, double depth, bool in_row) const {
  const bool is_apart = layer.layer.average == FaceAverage::log_arithmetic;
  const int way = i < i_ ? -1 : i > i_ ? 1 : 0;
  return {is_apart ? 1 : layer.conductivity(i, depth, in_row), layer.thickness(i, depth),
          double(in_row ? layer.DELR[column_ + way] : layer.DELC[row_ + way])};
}

SideOf<double> WaterColumn::here_at(const Member& cell, const Face& face, double depth) const {
  SideOf<double> here = face.here;
  here.thickness = conducting_depth(depth, cell.height, cell.film);
  if (cell.layer->layer.units != nullptr)
    here.conductivity = cell.layer->conductivity(i_, depth, face.in_row);
  return here;
}

void WaterColumn::add_face(Member& cell, std::size_t k, int neighbour, double C, bool in_row) {
  const LayerCells& layer = *cell.layer;
  const double offset = double(layer.bottom[neighbour]) - double(layer.bottom[i_]);
  double depth = depths_.at(k, neighbour);
  if (cell.film == 0) {  // the thickness stays
    cell.per_depth += C;
    cell.fixed -= C * (depth + offset);
    return;
  }
  const double before = layer.water[neighbour];
  const int giver = cell.water > before + offset ? i_ : neighbour;
  Face face{side(layer, i_, cell.water, in_row),
            side(layer, neighbour, before, in_row),
            0,
            1,
            layer.barrier(i_, neighbour, in_row),
            0,
            in_row};
  const double usual = conductance(layer.layer.average, face.here, face.beside);
  const double fading = layer.fading(giver, layer.water[giver]);
  if (usual <= 0 || fading <= 0) return;
  const double ground = face.barrier > 0 ? without_barrier(C, face.barrier_at(face.here)) : C;
  face.factor = ground / (fading * usual);
  if (depths_.has(neighbour))
    face.beside = side(layer, neighbour, depth, in_row);
  else
    depth = std::max(depth, 0.0);
  face.even_depth = depth + offset;
  face.C = conducts(cell, face, cell.depth, layer.fading(neighbour, depth));
  cell.faces[std::size_t(cell.face_count++)] = face;
}

/// Through a face at this depth, where the cell that gives has `fading` water.
double WaterColumn::conducts(const Member& cell, const Face& face, double depth,
                             double fading) const {
  const SideOf<double> here = here_at(cell, face, depth);
  const double C = fading * face.factor * conductance(cell.layer->layer.average, here, face.beside);
  if (face.barrier == 0) return C;
  const double barrier = face.barrier_at(here);
  return C * barrier / (C + barrier);
}

/// Water of units whose yields change with depth.
HeldWater WaterColumn::held(const LayerCells& layer, double depth) const {
  HeldWater held{};
  const double level = double(layer.bottom[i_]) + depth;
  const Cell cell{layer.layer.number, row_ + 1, column_ + 1};
  fill_held_water(current<GRIDDATA>(), layer.layer, cell, 1, &level, &held.volume, &held.slope);
  return held;
}

/// What it stores besides `per_depth`, since its yield changes on the way to this depth.
void WaterColumn::add_storage(const Member& cell, double depth, Leaving& all) const {
  const double above_top = depth - cell.height;
  if ((above_top > 0) != (cell.water > cell.height)) {
    const double more = above_top > 0 ? cell.more_storage : -cell.more_storage;
    all.add(more * above_top, more);
  }
  if (cell.per_time == 0) return;
  const double thick = std::max(depth, cell.film), rise = thick - std::max(cell.water, cell.film);
  const HeldWater now = held(*cell.layer, thick);
  all.add(cell.per_time * (now.volume - cell.stored.volume - cell.stored.slope * rise),
          depth > cell.film ? cell.per_time * (now.slope - cell.stored.slope) : 0);
}

/// What leaves a cell at this depth, but for what passes up or down.
WaterColumn::Leaving WaterColumn::leaves(const Member& cell, double depth) const {
  Leaving all{cell.fixed + cell.per_depth * depth, cell.per_depth};
  const LayerCells& layer = *cell.layer;
  for (const BoundaryBend& bend : cell.bends) {
    const double above = depth + double(layer.bottom[i_]) - bend.level;
    const double more = above > 0 ? bend.conductance : -bend.conductance;
    if ((above > 0) != bend.is_above) all.add(more * above, more);
  }
  if (cell.film == 0) return all;
  const double fading = layer.fading(i_, depth), by_fading = depth < cell.film ? 1 / cell.film : 0;
  if (cell.uptake > 0)
    all.add(cell.uptake * (fading - layer.fading(i_, cell.water)), cell.uptake * by_fading);
  add_storage(cell, depth, all);
  const double too_high = depth - cell.highest_giver - layer.height(i_);
  if (too_high > 0) all.add(cell.gives_back * too_high, cell.gives_back);
  const double trace = A_TRACE * cell.film;
  for (int n = 0; n < cell.face_count; ++n) {
    const Face& face = cell.faces[std::size_t(n)];
    const double drop = depth - face.even_depth;
    if (drop <= 0) {
      all.add(face.C * drop, face.C);
      continue;
    }
    const double C = conducts(cell, face, depth, fading);
    double growth = 0;
    if (depth < cell.height && (depth > cell.film || face.barrier > 0))
      growth = (conducts(cell, face, depth + trace, layer.fading(i_, depth + trace)) - C) / trace;
    else if (depth < cell.film)
      growth = C / depth;
    all.add(C * drop, C + drop * growth);
  }
  return all;
}

/// Water that has to pass a crest thins out step by step. With next to nothing there at once, the
/// solver would lift the pool behind it without end.
double WaterColumn::thinnest(const Member& cell) {
  constexpr double PART = 1E-3;  // of the last depth; 1E-4 does as well
  return cell.film > 0 ? PART * std::min(cell.water, cell.film) : -1E300;
}

/// What lowers the water by next to nothing, as clay beds do that swell, is no lack.
bool WaterColumn::lacks_water(std::size_t k) const {
  constexpr double NOTHING = 0.03;  // films
  const Member& cell = cells_[k];
  if (!cell.is_active || cell.film == 0 || cell.depth > 2 * cell.least_depth) return false;
  const double roots = cell.uptake * cell.layer->fading(i_, cell.water);
  const double rounding = 1E-12 * std::fabs(cell.layer->CELLRHS[i_]);
  return cell.own - roots > 1E-6 * roots + rounding + NOTHING * cell.film * cell.per_depth;
}

// --- Newton's method ---

/// Each step leaves less than the last one, so that the column doesn't go round in a circle.
/// Returns whether it has come to rest.
bool WaterColumn::descend() {
  constexpr int PATIENCE = 8;    // 4 to 15 do as well
  constexpr int MOST_BACK = 12;  // halves of a step
  double least = 1E300;
  bool is_at_rest = false;
  for (Member& cell : cells_) cell.start = cell.depth;
  for (int n = 0, back = 0; !is_at_rest && n < MOST_STEPS; ++n) {
    linearize();
    const double now = excess();
    if (n > PATIENCE && now > least && ++back < MOST_BACK) {
      for (Member& cell : cells_) cell.depth = 0.5 * (cell.depth + cell.before);
      continue;
    }
    back = 0;
    least = now;
    find_steps();
    is_at_rest = take_steps(n > PATIENCE);
  }
  return is_at_rest;
}

/// Where thin water stands above a cell that is nearly full, a way that always leads down may end
/// at a bend. Steps of changing size get past it.
void WaterColumn::hop() {
  constexpr std::array<double, 3> PARTS{1, 0.5, 0.2};
  bool is_at_rest = false;
  for (Member& cell : cells_) cell.depth = cell.start;
  for (int n = 0; !is_at_rest && n < MOST_STEPS; ++n) {
    linearize();
    find_steps();
    for (Member& cell : cells_) cell.step *= PARTS[std::size_t(n % 3)];
    is_at_rest = take_steps(false);
  }
}

void WaterColumn::linearize() {
  for (Member& cell : cells_) cell.excess = cell.by_depth = cell.by_below = cell.by_above = 0;
  for (std::size_t k = 0; k < cells_.size(); ++k) {
    Member& cell = cells_[k];
    if (cell.is_active) {
      const Leaving sideways = leaves(cell, cell.depth);
      cell.excess += sideways.rate;
      cell.by_depth += sideways.by_depth;
    }
    if (!cell.is_joined) continue;
    Member& below = cells_[k + 1];
    const WayDown::Flow down = cell.down.flow(cell.depth, below.depth - below.layer->height(i_));
    const double by_depth = std::max(down.by_depth, 0.0);
    cell.excess += down.rate;
    cell.by_depth += by_depth;
    cell.by_below = down.by_above_top;
    below.excess -= down.rate;
    below.by_depth -= down.by_above_top;
    below.by_above = -by_depth;
  }
}

/// How far the column is from balance. An empty cell gives no more than it gets.
double WaterColumn::excess() const {
  double sum = 0;
  for (const Member& cell : cells_)
    if (cell.is_active && !(cell.is_empty() && cell.excess > 0)) sum += std::fabs(cell.excess);
  return sum;
}

/// The steps that would leave no excess if all flows were straight lines, by elimination.
void WaterColumn::find_steps() {
  constexpr double SINGULAR = 1E-12, NOTHING = 1E-9;  // only so that nothing is divided by 0
  double excess = 0, by_depth = 1, by_below = 0;      // of the cell above
  std::vector<Member>& cells = cells_;
  for (Member& cell : cells) {
    if (!cell.is_active) cell.by_above = cell.by_below = 0, cell.by_depth = 1;
    if (!(cell.by_depth > 0)) cell.by_depth = NOTHING;
    const double factor = cell.by_above / by_depth;
    by_depth = std::max(cell.by_depth - factor * by_below, SINGULAR * cell.by_depth);
    excess = (cell.is_active ? cell.excess : 0) - factor * excess;
    by_below = cell.by_below;
    if (cell.is_active && cell.is_empty() && excess > 0)  // it stays
      excess = by_below = cell.by_below = 0;
    cell.by_depth = by_depth;
    cell.step = -excess;
  }
  double below = 0;
  for (std::size_t k = cells.size(); k-- > 0;)
    below = cells[k].step = (cells[k].step - cells[k].by_below * below) / cells[k].by_depth;
}

/// How deep the water is after a step, which ends just beyond the first place where slopes change.
double WaterColumn::depth_after(std::size_t k, double step) const {
  constexpr double PART_OF_JOINT = 0.15;  // less does as well, with half of it some leap past
  const Member& cell = cells_[k];
  const double before = cell.depth, top = cell.height, bottom = double(cell.layer->bottom[i_]);
  double depth = before + step;
  const auto stop_at = [&](double stop) {
    if (before < stop * (1 - 1E-9)) depth = std::min(depth, stop * (1 + 1E-8));
    if (before > stop * (1 + 1E-9)) depth = std::max(depth, stop * (1 - 1E-8));
  };
  stop_at(top);
  if (const UnitSums* units = cell.layer->layer.units)
    stop_at(units->first_boundary(i_, bottom + before, bottom + depth) - bottom);
  const double joint = k > 0 && cells_[k - 1].is_joined ? cells_[k - 1].down.joint : 0;
  if (joint > 0) stop_at(top - joint);
  if (before > top - joint && before < top * (1 - 1E-10))
    depth = std::clamp(depth, before - PART_OF_JOINT * joint, before + PART_OF_JOINT * joint);
  return depth;
}

/// Each cell ends its step where its own slopes change, or `together` all go the same part of their
/// ways, which is sure to lead down. Returns whether all are at rest.
bool WaterColumn::take_steps(bool together) {
  constexpr double PRECISION = 1E-7;  // 1E-5 to 1E-9 do as well
  double part = 1;
  if (together)
    for (std::size_t k = 0; k < cells_.size(); ++k) {
      const Member& cell = cells_[k];
      if (cell.is_active && cell.film > 0 && cell.step != 0)
        part = std::min(part, (depth_after(k, cell.step) - cell.depth) / cell.step);
    }
  bool is_at_rest = true;
  for (std::size_t k = 0; k < cells_.size(); ++k) {
    Member& cell = cells_[k];
    if (!cell.is_active) continue;
    const double before = cell.before = cell.depth;
    const double size = cell.film > 0 ? std::max(1E-3 * cell.film, std::min(before, cell.height))
                                      : std::max(1.0, std::fabs(before));
    cell.depth = cell.film == 0 || together ? before + part * cell.step : depth_after(k, cell.step);
    if (cell.film > 0) cell.depth = std::max(cell.depth, cell.least_depth);
    // If it stays, it is empty.
    is_at_rest = is_at_rest && (cell.depth == before || std::fabs(cell.step) <= PRECISION * size);
  }
  return is_at_rest;
}
