#include "unsaturated/uzf_column.hpp"

#include <algorithm>
#include <cmath>

#include "boundaries/evapotranspiration.hpp"

namespace {

constexpr double SMALLEST_MOVE = 1E-9;  ///< of a head that still tells a slope
/// The water of a whole step takes long to move again. While the head comes to rest it need not be:
/// the flows of the final head are exact. What roots take may leap with their reach; the longer
/// that keeps the head moving, the more of it is left out of account.
constexpr double ROOT_SLACK = 1E-4;
constexpr int MOST_ON_ONE_SIDE = 3;  ///< iterations in which a head may move the same way

/// A rate that answers the head.
struct Line {
  double rate = 0, slope = 0;
};

Line accepted_infiltration(const ColumnTop& top, double head, bool after_jump) {
  if (head < top.surface) return {top.rate, 0};
  if (top.is_lakebed()) return {};
  const double part = 1 - (head - top.surface) / top.depression;
  if (part <= 0 && !after_jump) return {};
  return {part * top.rate, -top.rate / top.depression};
}

/// Ground water comes out through ever more of the land until it stands above the depressions.
Line seepage(const ColumnTop& top, double head) {
  const double height = head - top.surface;
  if (height <= 0 || top.leakance == 0) return {};
  const double part = std::min(height / top.depression, 1.0);
  return {top.leakance * part * height, top.leakance * part * (part < 1 ? 2 : 1)};
}

/// What the roots have not found in the soil they take from ground water within their reach.
BoundaryTerm ground_water_uptake(const ColumnTop& top, double uptake, double head) {
  const double rest = top.demand - uptake;
  if (rest <= 0) return {};
  return evapotranspiration(rest, top.surface, top.root_depth, head);
}

void move_profile(UzfColumn& column, const ColumnTop& top, const ColumnStep& step) {
  // Some days need room for many more waves than remain. The columns share it, and keep no more
  // than they fill.
  static Profile profile;
  profile = column.profile;
  auto& moved = column.moved;
  double entered = 0, taken = 0;
  const int parts = moved.reach > 0 ? step.parts : 1;
  const double part = step.length / parts;
  for (int i = 0; i < parts; ++i) {
    entered += move_waves(profile, column.soil, step.waves, moved.rate, part) * part;
    if (moved.reach > 0)
      taken += take_up(profile, column.soil, step.waves,
                       {top.demand / top.root_depth, moved.reach, top.root_content}, part);
  }
  Profile(profile).swap(moved.profile);
  moved.infiltration = entered / step.length;
  moved.uptake = taken / step.length;
}

/// Finds the profile at the end of the time step, and the water table in it.
void move_through_step(UzfColumn& column, const ColumnTop& top, const ColumnStep& step, double rate,
                       double water_table) {
  auto& moved = column.moved;
  const double reach = top.demand > 0 ? std::min(top.root_depth, water_table) : 0;
  if (moved.rate != rate || std::fabs(moved.reach - reach) > step.root_slack * top.root_depth) {
    moved.rate = rate;
    moved.reach = reach;
    move_profile(column, top, step);
    moved.layer = {};
  }
  if (!moved.layer.holds(water_table)) moved.layer = layer_at(moved.profile, water_table);
}

}  // namespace

void SoilWater::add(const SoilWater& other, double factor) {
  excess += factor * other.excess;
  rejected += factor * other.rejected;
  infiltration += factor * other.infiltration;
  uptake += factor * other.uptake;
  recharge += factor * other.recharge;
  storage_change += factor * other.storage_change;
  seepage += factor * other.seepage;
  ground_water_uptake += factor * other.ground_water_uptake;
}

double soil_depth(double land, double cell_top, double head) {
  return std::max(land - std::min(head, cell_top), 0.0);
}

double exchange(UzfColumn& column, const ColumnTop& top, const ColumnStep& step, double head,
                bool after_jump) {
  const double water_table = soil_depth(column.land, top.cell_top, head);
  const Line accepted = accepted_infiltration(top, head, after_jump);
  double infiltration = std::max(accepted.rate, 0.0), uptake = 0;
  const double rejected = top.is_lakebed() ? 0 : top.rate - infiltration;
  Line recharge = accepted;
  if (step.delayed && water_table > 0) {
    move_through_step(column, top, step, std::max(accepted.rate, 0.0), water_table);
    const auto& moved = column.moved;
    infiltration = moved.infiltration;
    uptake = moved.uptake;
    // Under a lake this line would send the head far above the bed, where no soil is left.
    const bool answers = head < top.cell_top && !top.is_lakebed();
    recharge = {moved.layer.water_below(water_table) / step.length,
                answers ? moved.layer.content / step.length : 0};
  } else if (step.delayed) {
    recharge.rate += water_above(column.profile) / step.length;
  }
  const Line out = seepage(top, head);
  BoundaryTerm roots = ground_water_uptake(top, uptake, head);
  if (top.film < 1) roots = {0, top.film * roots.flow(head)};
  SoilWater& flows = column.flows;
  flows.excess = top.excess;
  flows.rejected = column.area * rejected;
  flows.infiltration = column.area * infiltration;
  flows.uptake = column.area * uptake;
  flows.recharge = column.area * recharge.rate;
  flows.storage_change = 0;
  flows.seepage = column.area * out.rate;
  flows.ground_water_uptake = -column.area * roots.flow(head);
  return column.area * (recharge.slope - out.slope - roots.conductance);
}

/// Finds the slope by which the solver goes on from a head. Tangents may swing between pieces of
/// the curve for ever. Once the head has turned back, the chord to the other side of the solution
/// leads on, or the tangent where that falls more steeply. The chord to the last head takes its
/// place when only one side moves, and in iterations 4, 8, 16, 32 and so on: ever more rarely,
/// since it may throw off a head that is nearly there.
double next_slope(UzfTrials& trials, const UzfTrials::Trial& now, double rate, double tangent) {
  if (trials.rate != rate) trials = {};  // another curve
  const UzfTrials::Trial last = trials.last;
  const bool rises = now.head > last.head;
  trials.same_way = rises == trials.rose ? trials.same_way + 1 : 1;
  trials.rose = rises;
  if (trials.count > 0) (rises ? trials.lower : trials.upper) = last;
  trials.last = now;
  trials.rate = rate;
  ++trials.count;
  const bool turned = !std::isnan(trials.lower.head) && !std::isnan(trials.upper.head);
  if (!turned || std::fabs(now.head - last.head) < SMALLEST_MOVE) return tangent;
  const UzfTrials::Trial& ahead = rises ? trials.upper : trials.lower;
  const bool is_across = rises ? ahead.head > now.head : ahead.head < now.head;
  const bool is_power_of_two = (trials.count & (trials.count - 1)) == 0;
  const bool looks_back =
      trials.same_way > MOST_ON_ONE_SIDE || (trials.count >= 4 && is_power_of_two);
  const UzfTrials::Trial& other = is_across && !looks_back ? ahead : last;
  const double chord = (now.gain - other.gain) / (now.head - other.head);
  return chord < 0 ? std::min(tangent, chord) : chord;
}

void form_term(UzfColumn& column, const ColumnTop& top, const ColumnStep& exact, double head,
               double CELLDIAG) {
  ColumnStep step = exact;
  step.root_slack = ROOT_SLACK * std::max(column.trials.count / 8, 1);
  const double highest = top.surface + top.depression;
  const bool jumped = column.trials.last.head < top.surface && head > highest;
  double slope = exchange(column, top, step, head), gain = column.flows.gain();
  slope = next_slope(column.trials, {head, gain}, top.rate, slope);
  if (jumped && top.depression > 0) {
    // All flows are lines up there. They are told close by: the head may be anywhere.
    head = highest + top.depression;
    slope = exchange(column, top, step, head, true);
    gain = column.flows.gain();
  }
  // Where water arrives almost as fast as the aquifer can store it, the head takes long strides; if
  // they have led nowhere, shorter ones. A cell that nothing else drains needs at least a trace of
  // an answer to its head.
  const double largest = column.trials.count < 15 ? 0.99 : 0.8;
  slope = std::min(slope, -largest * CELLDIAG) - 1E-9 * column.area * top.leakance;
  column.term = {-slope, gain - slope * head};
}

BoundaryTerm wanted_ground_water(const UzfColumn& column, const ColumnTop& top, double head) {
  const BoundaryTerm term = ground_water_uptake(top, column.flows.uptake / column.area, head);
  return {column.area * term.conductance, column.area * term.inflow};
}

void stand_still(UzfColumn& column) {
  column.flows = {};
  column.trials = {};
  column.lake_turns = 0;
  column.moved.rate = -1;
}

void finish(UzfColumn& column, const ColumnTop& top, const ColumnStep& step, double head) {
  const double water_table = soil_depth(column.land, top.cell_top, head);
  column.trials = {};
  column.lake_turns = 0;
  column.moved.rate = -1;
  if (!step.delayed) {
    if (column.soil.capacity > 0)
      make_steady(column.profile, column.soil, column.flows.infiltration / column.area,
                  water_table);
    return;
  }
  const double before = water_above(column.profile);
  if (water_table > 0) {
    column.profile.swap(column.moved.profile);
    cut(column.profile, water_table);
  } else {
    column.profile.clear();
  }
  const double change = water_above(column.profile) - before;
  const bool is_rounding = std::fabs(change) < 1E-13 * before;
  column.flows.storage_change = is_rounding ? 0 : column.area * change / step.length;
}
