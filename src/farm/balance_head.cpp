#include "farm/balance_head.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "flow/flowdata.hpp"

namespace {

/// What a cell's equation holds against a change of its head: its storage and its boundaries.
double held_by(const GRIDDATA& grid, int cell) { return -double(grid.CELLDIAG.flat()(cell)); }

}  // namespace

// --- Following the water table ---

/// Goes to the new head, but no further than into the next range where the balance is one line. A
/// head that leaps over the range where uptake fades out would find none, rise again, and swing for
/// ever.
double BalanceHead::next_range(const CellLand& land, double from, double to) const {
  if (from == to) return to;
  const RootZone& roots = land.roots;
  const double way = to > from ? 1 : -1;
  // Bends that lie closer together are one. A head at a bend has the next range before it.
  const double close = 1E-6 * (roots.surface - roots.bottom);
  const std::array<double, 7> bends = bends_of(land);
  const auto first_beyond = [&](double distance) {
    double first = HUGE_VAL;
    const auto look_at = [&](double bend) {
      if (const double d = way * (bend - from); d > distance && d < first) first = d;
    };
    std::for_each(bends.begin(), bends.end(), look_at);
    std::for_each(delivery_bends_.begin(), delivery_bends_.end(), look_at);
    return first;
  };
  const double next = first_beyond(-close), after = first_beyond(next + close);
  if (way * (to - from) < after) return to;
  return from + way * (next + std::max(0.001 * (after - next), 2 * close));
}

/// Where the cell's equation can't take the whole slope of its recharge, the water table creeps.
/// The changes in the latest iterations tell how far it is still to go.
double BalanceHead::way_left(double change, double ratio) {
  constexpr int MOST_CREEPING = 12;
  constexpr double CREEPING = 0.7, MOST_CHANGES = 10;
  creeping_ = lacks_slope_ && ratio > CREEPING ? creeping_ + 1 : 0;
  if (creeping_ <= MOST_CREEPING) return 0;
  return change * (ratio < 1 ? std::min(ratio / (1 - ratio), MOST_CHANGES) : MOST_CHANGES);
}

bool BalanceHead::follow(const CellLand& land, double now) {
  const double last = std::exchange(head_, now), before = std::exchange(level_, now);
  if (last == NO_WATER_TABLE || now == NO_WATER_TABLE) {
    has_waited_ = true;
    most_held_ = change_ = 0;
    creeping_ = 0;
    return true;
  }
  const double change = now - before, last_change = std::exchange(change_, change);
  // A damped solver takes several iterations to come back.
  const bool returns = change * (last - now) > 0 && std::fabs(last - now) < 4 * std::fabs(change);
  if (!returns) {
    // The water table had leapt beyond this head, and its storage was that of another range: only
    // the next solution tells on which side it rests.
    const bool turns_back = (before - last) * (now - last) < 0;
    has_waited_ = turns_back && !has_waited_;
  }
  const double ratio = last == before && last_change != 0 ? change / last_change : 0;
  const double ahead = way_left(change, ratio);
  head_ = returns || has_waited_ ? last : next_range(land, last, now + ahead);
  return head_ == now;
}

// --- The cell's equation ---

/// A water table that has leapt out of the cell finds little storage there, and would fall through
/// the whole cell when the balance is taken further down. It is held as firmly as before until the
/// two heads have met. The term is 0 at the latest head.
void BalanceHead::hold_water_table(GRIDDATA& grid, int cell) {
  const double held = held_by(grid, cell), more = most_held_ - held;
  most_held_ = std::max(most_held_, held);
  if (head_ != level_ && more > 0) add_term(grid, cell, {more, more * level_});
}

/// Recharge that grows with the head may take no more than a part of what the cell's equation holds
/// against it. The rest of that slope enters as a rate at this head. In a steady step, which stores
/// nothing, a rate could drain the cell while the heads still leap: until then what is drawn falls
/// along the line that ends where ground water no longer reaches the roots.
BoundaryTerm BalanceHead::limit_slope(double held, const RootZone& roots, double drawn,
                                      const BoundaryTerm& recharge) {
  constexpr double MOST = 0.9;
  constexpr int EARLY = 6;  // iterations, in which heads leap. Or 10
  double least = -MOST * std::max(held, 0.0);
  lacks_slope_ = recharge.conductance < least;
  const double reach = head_ - (roots.bottom - roots.fringe);
  if (const FLOWDATA* const flow = flow_data(); flow != nullptr && flow->is_steady && reach > 0) {
    const bool lags = has_waited_ || (level_ - head_) * change_ > 0;
    if (lags || flow->times_formed < EARLY) least = std::max(least, drawn / reach);
  }
  if (recharge.conductance >= least) return recharge;
  return {least, recharge.flow(head_) + least * head_};
}

BoundaryTerm BalanceHead::couple(GRIDDATA& grid, int cell, const RootZone& roots, double drawn,
                                 const BoundaryTerm& recharge) {
  hold_water_table(grid, cell);
  const BoundaryTerm line = limit_slope(held_by(grid, cell), roots, drawn, recharge);
  add_term(grid, cell, line);
  return line;
}
