// The rates of multi-node wells: conductances between cells and wells, cut-offs, and the wells'
// terms in the cell equations.

#include <algorithm>
#include <cmath>
#include <utility>

#include "boundaries/gwf2mnw17.hpp"
#include "solvers/for_packages.hpp"

namespace {

constexpr double TWO_PI = 6.283185307179586;

/// How far a rate of one raises the cell's head while its neighbours keep theirs.
double least_head_per_rate(const GRIDDATA& grid, const Cell& cell) {
  const auto [k, r, c] = cell;
  if (grid.IBOUND(c, r, k) < 0) return 0;
  double sum = double(grid.CONDROW(c, r, k) + grid.CONDCOL(c, r, k) + grid.CONDVERT(c, r, k));
  if (c > 1) sum += double(grid.CONDROW(c - 1, r, k));
  if (r > 1) sum += double(grid.CONDCOL(c, r - 1, k));
  if (k > 1) sum += double(grid.CONDVERT(c, r, k - 1));
  sum -= grid.CELLDIAG(c, r, k);
  return sum > 0 ? 1 / sum : 0;
}

/// The ground around gives way, too, most of all where many wells join the same layers. How much
/// shows by what the last rates have done. Wells swing where that is forgotten at once.
double find_head_per_rate(const GRIDDATA& grid, const MultiNodeWell& well, const WellNode& node,
                          int KITERNO) {
  constexpr double KEPT = 0.5, MOST = 20;  // of the last value; times the least
  // At first several nodes share the rate by their conductances alone: the best guess where no
  // iteration follows that could correct it.
  if (KITERNO <= 1 && well.first < well.last) return 0;
  const double least = least_head_per_rate(grid, grid.cell_at(node.cell));
  if (KITERNO <= 2) return least;
  return std::clamp(std::max(node.measured, KEPT * node.head_per_rate), least, MOST * least);
}

/// The well loss as a resistance, which grows with the rate.
double loss_resistance(const WellNode& node, double exponent) {
  return node.loss == 0 ? 0 : node.loss * std::pow(std::fabs(node.rate), exponent - 1);
}

/// What a node gives its cell for each unit that the level rises, if the cell's head stays.
double answer(const WellNode& node, double loss_exponent) {
  if (node.conductance == 0) return 0;
  double resistance = 1 / node.conductance;
  if (node.radius > 0) resistance += (loss_exponent - 1) * loss_resistance(node, loss_exponent);
  return 1 / resistance;
}

/// What a new water level would do to a node: rate = old rate + C x (new level - level). C counts
/// that the cell's head gives way and that the well loss grows.
struct NodeResponse {
  double C = 0, level = 0;
  NodeResponse(const WellNode& node, double loss_exponent) {
    if (node.conductance == 0) return;
    level = node.rest_head + (1 / node.conductance + node.head_per_rate) * node.rate;
    C = 1 / (1 / answer(node, loss_exponent) + node.head_per_rate);
  }
};

/// The same for all nodes of a well.
struct WellResponse {
  double C = 0, offset = 0;
  WellResponse(const MNWDATA& mnw, const MultiNodeWell& well) {
    for (const WellNode& node : mnw.nodes_of(well)) {
      const NodeResponse response(node, mnw.PLOSS);
      C += response.C;
      offset += response.C * response.level - node.rate;
    }
  }
  double rate_at(double level) const { return C * level - offset; }
  double level_at(double rate) const { return (rate + offset) / C; }
};

/// Finds the level that gives the well its rate, but none beyond its limit, and from it the rates
/// of the nodes. Returns whether the well stands at its limit.
bool estimate_rates(MNWDATA& mnw, const GRIDDATA& grid, MultiNodeWell& well) {
  // Where a well loss makes the conductances follow the rates, Newton's method takes some steps.
  constexpr int MOST_STEPS = 30;
  bool limited = false, settled = false;
  well.shut = false;
  for (int step = 0; step < MOST_STEPS && !settled; ++step) {
    update_conductances(mnw, grid, well);
    const WellResponse response(mnw, well);
    if (response.C == 0) return false;
    double rate = well.desired;
    well.level = response.level_at(rate);
    limited = (well.level - well.limit) * rate > 0;
    // A limit that would turn the flow around shuts the well. Heads that its full rate has drawn
    // down cannot tell: all wells of a busy region would shut, and open again, together.
    well.shut = limited && well.keeps_level && response.rate_at(well.limit) / rate < 1E-5;
    if (well.shut) {
      limited = false;
      rate = 0;
      well.level = response.level_at(rate);
    }
    if (limited) well.level = well.limit;
    settled = true;
    for (WellNode& node : mnw.nodes_of(well)) {
      const NodeResponse old(node, mnw.PLOSS);
      const double change = old.C * (well.level - old.level);
      node.rate += change;
      settled = settled && (node.loss == 0 || std::fabs(change) <= 1E-6 * std::fabs(node.rate));
    }
    if (well.first == well.last && !limited)
      mnw.MNWTAB(well.first).rate = rate;  // to the last digit
  }
  return limited;
}

/// Whether the conductance of a node follows the water table.
bool has_water_table(const GRIDDATA& grid, const WellNode& node) {
  const auto [k, r, c] = grid.cell_at(node.cell);
  return grid.LAYTHEAD(k) != 0 && node.radius >= 0 &&
         grid.HNEW(c, r, k) < double(grid.top(k)(c, r));
}

/// Whether a node draws the head of its cell down by much of the water there.
bool could_empty_a_cell(const MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
  constexpr double MUCH = 0.2;
  const auto nodes = mnw.nodes_of(well);
  return std::any_of(nodes.begin(), nodes.end(), [&](const WellNode& node) {
    const auto [k, r, c] = grid.cell_at(node.cell);
    return node.conductance > 0 && has_water_table(grid, node) &&
           -node.rate * least_head_per_rate(grid, {k, r, c}) >
               MUCH * (grid.HNEW(c, r, k) - double(grid.bottom(k)(c, r)));
  });
}

/// What a node gives its cell: the rate that belongs to the level, and C for each unit that the
/// head is lower.
BoundaryTerm node_term(const WellNode& node, double level, double C) {
  if (node.conductance == 0) return {};
  return {C, node.rate + C * (level - node.rate / node.conductance)};
}

/// A well takes less from a cell whose water thins. Without that slope a strong well beside little
/// water would swing for ever.
BoundaryTerm thinning(const GRIDDATA& grid, double level, const WellNode& node) {
  const auto [k, r, c] = grid.cell_at(node.cell);
  const double head = grid.HNEW(c, r, k), water = head - double(grid.bottom(k)(c, r));
  if (!has_water_table(grid, node) || water <= 0) return {};
  const double slope = std::max(node.conductance * (head - level) / water, 0.0);
  return {slope, slope * head};
}

/// What a cell gives more, the other nodes have to take: they hold the level against it.
void find_held_parts(MNWDATA& mnw, const MultiNodeWell& well) {
  const double C = WellResponse(mnw, well).C;
  for (WellNode& node : mnw.nodes_of(well)) {
    const double others = C - NodeResponse(node, mnw.PLOSS).C;
    node.held = well.keeps_level ? 1 : others / (node.conductance + others);
  }
}

/// Whether solvers can find the level together with the heads. They know of no limit and no bottom,
/// and search long where wells conduct far more than the ground around them. A well that hardly
/// anything joins to a second cell just has its rate.
bool can_join_heads(const MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
  constexpr double HARDLY = 1E-6;  // of the largest conductance
  constexpr double FAR_MORE = 10;  // with 100 some never end
  if (!solvers_find_levels() || well.keeps_level || well.limited) return false;
  double C = 0, largest = 0, ground = 0;
  for (const WellNode& node : mnw.nodes_of(well)) {
    if (node.conductance == 0) continue;
    C += node.conductance;
    largest = std::max(largest, node.conductance);
    ground += 1 / least_head_per_rate(grid, grid.cell_at(node.cell));  // specified heads hold all
  }
  return C > (1 + HARDLY) * largest && C < FAR_MORE * ground &&
         !could_empty_a_cell(mnw, grid, well);
}

/// How far a level that moves with the heads has risen since the equations were formed: what some
/// cells give more, the others give less.
double risen(const MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
  if (well.rise == 0) return 0;
  double missing = well.shared_rate;
  for (const WellNode& node : mnw.nodes_of(well))
    missing -= node.given.flow(grid.HNEW.flat()(node.cell));
  return well.rise * missing;
}

/// Gives the well to the solvers as a lake that stores nothing.
void join_heads(MNWDATA& mnw, GRIDDATA& grid, MultiNodeWell& well) {
  double C = 0;
  for (WellNode& node : mnw.nodes_of(well)) {
    const double own = answer(node, mnw.PLOSS);
    node.given = node_term(node, well.level, own);
    node.thinning = {};
    C += own;
  }
  well.rise = 1 / C;
  well.shared_rate = well.desired;
  const double behind = risen(mnw, grid, well);
  LakeInGround lake;
  lake.rise = well.rise;
  for (WellNode& node : mnw.nodes_of(well)) {
    const auto [own, inflow] = node.given;
    if (own == 0 || grid.IBOUND.flat()(node.cell) <= 0) continue;
    const BoundaryTerm alone = node_term(node, well.level, node.held * node.conductance);
    lake.cells.push_back({node.cell, own, inflow / own + behind});
    lake.alone.push_back({node.cell, alone.conductance, alone.inflow});
    node.thinning = thinning(grid, well.level, node);
    add_term(grid, node.cell, node.thinning);
  }
  if (!lake.cells.empty()) grid.LAKES.push_back(std::move(lake));
}

/// Adds what the nodes give at a level that is known.
void add_terms(MNWDATA& mnw, GRIDDATA& grid, const MultiNodeWell& well, bool follow_heads) {
  for (WellNode& node : mnw.nodes_of(well)) {
    node.given = node_term(node, well.level, follow_heads ? node.held * node.conductance : 0);
    node.thinning =
        follow_heads && well.limited ? thinning(grid, well.level, node) : BoundaryTerm{};
    if (grid.IBOUND.flat()(node.cell) <= 0) continue;
    add_term(grid, node.cell, node.given);
    add_term(grid, node.cell, node.thinning);
  }
}

/// The part of a well's rate that may be missing when a time step ends: the budget completes it.
constexpr double COMPLETED = 0.01;

/// Sums over the nodes of a well.
struct WellSums {
  double missing;     ///< of the rate that it is asked for
  double passes = 0;  ///< into the well and out of it
  double C = 0;       ///< conductance
  WellSums(const MNWDATA& mnw, const MultiNodeWell& well) : missing(well.desired) {
    for (const WellNode& node : mnw.nodes_of(well)) {
      missing -= node.rate;
      passes += std::fabs(node.rate);
      C += node.conductance;
    }
  }
};

}  // namespace

// The head of a cell with a well is the head at the radius
//   r0 = 0.28 sqrt((s DX)^2 + DY^2) / (s + 1),  s = sqrt(Ty / Tx).
// From there to the well water meets the resistance ln(r0 / rw) / (2 pi sqrt(Tx Ty)), the skin and
// the well loss.
double cell_to_well_conductance(const WellNode& node, const Transmissivity& transmissivity,
                                double width, double height, double loss_exponent) {
  if (node.radius < 0) return -node.radius;
  const auto [Tx, Ty] = transmissivity;
  if (Tx <= 0 || Ty <= 0) return 0;
  const double s = std::sqrt(Ty / Tx), T = s * Tx;
  const double without_resistance = 1000 * T;
  if (node.radius == 0) return without_resistance;
  const double x = s * width;
  const double r0 = 0.28 * std::sqrt(x * x + height * height) / (s + 1);
  double resistance = std::log(r0 / node.radius) / (TWO_PI * T);
  resistance += loss_exponent > 0.99 ? node.skin : node.skin / (TWO_PI * T);
  resistance += loss_resistance(node, loss_exponent);
  return resistance > 0 ? 1 / resistance : without_resistance;
}

void update_conductances(MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
  for (WellNode& node : mnw.nodes_of(well)) {
    node.conductance = 0;
    if (grid.IBOUND.flat()(node.cell) == 0) continue;
    const Cell cell = grid.cell_at(node.cell);
    node.conductance = cell_to_well_conductance(node, cell_transmissivity(grid, cell),
                                                double(grid.DELR(cell.column)),
                                                double(grid.DELC(cell.row)), mnw.PLOSS);
    if (node.conductance == 0) node.rate = 0;  // the cell has just run dry
  }
}

void GWF2MNW17AD(int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for (MultiNodeWell& well : mnw.wells) {
    update_conductances(mnw, grid, well);
    double C = 0, rate_at_limit = 0;
    for (const WellNode& node : mnw.nodes_of(well)) {
      C += node.conductance;
      rate_at_limit += (well.limit - grid.HNEW.flat()(node.cell)) * node.conductance;
    }
    if (C == 0 || well.period_desired == 0) continue;
    double part = rate_at_limit / well.period_desired;
    if (part > 0.9999) part = 1;  // the well never has more than its rate
    if (part < well.switch_off)
      well.desired = 0;
    else if (part > well.switch_on)
      well.desired = well.period_desired;
  }
}

void look_at_multi_node_wells(int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for (MultiNodeWell& well : mnw.wells) {
    take_solved_heads(mnw, grid, well);
    for (WellNode& node : mnw.nodes_of(well)) {
      const double head = grid.HNEW.flat()(node.cell), change = node.rate - node.solved_rate;
      node.measured = change == 0 ? 0 : (head - node.solved_head) / change;
      node.solved_head = head;
      node.solved_rate = node.rate;
    }
  }
}

void GWF2MNW17FORM(int KITERNO, int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  while (!grid.LAKES.empty() && !grid.LAKES.back().alone.empty()) grid.LAKES.pop_back();
  for (MultiNodeWell& well : mnw.wells) {
    if (KITERNO <= 1) well.keeps_level = false;
    for (WellNode& node : mnw.nodes_of(well)) {
      // A cell that has only now been wetted had no head.
      if (node.solved_head == double(current<BASDATA>().HDRYCELL))
        node.solved_head = grid.HNEW.flat()(node.cell);
      node.head_per_rate = find_head_per_rate(grid, well, node, KITERNO);
      node.rest_head = node.solved_head - node.head_per_rate * node.rate;
    }
    well.limited = estimate_rates(mnw, grid, well);
    // A well at its limit stands there to the end of the step: where wells are the only way out for
    // the water, no heads would belong to their rates.
    well.keeps_level |= KITERNO > 1 && well.limited;
    find_held_parts(mnw, well);
    well.rise = 0;
    const bool may_follow = KITERNO < mnw.MNWITMAX;
    if (may_follow && can_join_heads(mnw, grid, well)) {
      join_heads(mnw, grid, well);
      continue;
    }
    // The first rates don't follow the heads, since no iteration may come that completes them.
    const bool follow_heads = may_follow && (KITERNO > 1 || could_empty_a_cell(mnw, grid, well));
    add_terms(mnw, grid, well, follow_heads);
  }
}

Imbalance GWF2MNW17IMBALANCE(int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  Imbalance largest;
  for (MultiNodeWell& well : mnw.wells) {
    take_solved_heads(mnw, grid, well);
    if (well.keeps_level || well.desired == 0) continue;
    const WellSums sums(mnw, well);
    const double missing = sums.C == 0 ? 0 : std::fabs(sums.missing / well.desired);
    if (missing > largest.share)
      largest = {missing, "MULTI-NODE WELL " + std::to_string(&well - mnw.wells.data() + 1),
                 COMPLETED};
  }
  return largest;
}

void take_solved_heads(MNWDATA& mnw, const GRIDDATA& grid, MultiNodeWell& well) {
  const double higher = risen(mnw, grid, well);
  double C = 0, CL = 0;
  for (WellNode& node : mnw.nodes_of(well)) {
    const double head = grid.HNEW.flat()(node.cell);
    if (grid.IBOUND.flat()(node.cell) == 0 || node.conductance == 0) {
      node.rate = 0;
      continue;
    }
    node.rate = node.given.flow(head) + node.given.conductance * higher + node.thinning.flow(head);
    C += node.conductance;
    CL += node.conductance * head + node.rate;
  }
  if (C == 0)
    well.level = grid.HNEW.flat()(mnw.MNWTAB(well.last).cell);
  else if (!well.limited)
    well.level = CL / C;
}

void complete_rate(MNWDATA& mnw, MultiNodeWell& well) {
  if (well.limited) return;
  const WellSums sums(mnw, well);
  // A limit may have shut the well: then all of its rate is missing.
  const double whole = well.keeps_level ? std::fabs(well.desired) : sums.passes;
  if (sums.C == 0 || std::fabs(sums.missing) > COMPLETED * whole) return;
  well.level += sums.missing / sums.C;
  for (WellNode& node : mnw.nodes_of(well)) node.rate += sums.missing * node.conductance / sums.C;
}
