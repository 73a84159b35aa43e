// The rates of multi-node wells: conductances between cells and wells, cut-offs, and the wells'
// terms in the cell equations.

#include <algorithm>
#include <cmath>

#include "boundaries/gwf2mnw17.hpp"
#include "utilities/boundary_term.hpp"

namespace {

constexpr double TWO_PI = 6.283185307179586;

/// How far a rate of one raises the cell's head while its neighbours keep theirs.
double head_per_rate(const GRIDDATA& grid, const Cell& cell) {
  const auto [k, r, c] = cell;
  if (grid.IBOUND(c, r, k) < 0) return 0;
  double sum = double(grid.CONDROW(c, r, k) + grid.CONDCOL(c, r, k) + grid.CONDVERT(c, r, k));
  if (c > 1) sum += double(grid.CONDROW(c - 1, r, k));
  if (r > 1) sum += double(grid.CONDCOL(c, r - 1, k));
  if (k > 1) sum += double(grid.CONDVERT(c, r, k - 1));
  sum -= grid.CELLDIAG(c, r, k);
  return sum > 0 ? 1 / sum : 0;
}

/// The well loss as a resistance, which grows with the rate.
double loss_resistance(const WellNode& node, double exponent) {
  return node.loss == 0 ? 0 : node.loss * std::pow(std::fabs(node.rate), exponent - 1);
}

/// What a new water level would do to a node: rate = old rate + C x (new level - level). C counts
/// that the cell's head gives way and that the well loss grows.
struct NodeResponse {
  double C = 0, level = 0;
  NodeResponse(const WellNode& node, double loss_exponent) {
    if (node.conductance == 0) return;
    double resistance = 1 / node.conductance + node.head_per_rate;
    level = node.rest_head + resistance * node.rate;
    if (node.radius > 0) resistance += (loss_exponent - 1) * loss_resistance(node, loss_exponent);
    C = 1 / resistance;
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
  for (int step = 0; step < MOST_STEPS && !settled; ++step) {
    update_conductances(mnw, grid, well);
    const WellResponse response(mnw, well);
    if (response.C == 0) return false;
    double rate = well.desired;
    well.level = response.level_at(rate);
    limited = (well.level - well.limit) * rate > 0;
    // A limit that would turn the flow around shuts the well. Heads that its full rate has drawn
    // down cannot tell: all wells of a busy region would shut, and open again, together.
    if (limited && well.keeps_level && response.rate_at(well.limit) / rate < 1E-5) {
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

/// Of the rate that a well is asked for.
double missing_rate(const MNWDATA& mnw, const MultiNodeWell& well) {
  double missing = well.desired;
  for (const WellNode& node : mnw.nodes_of(well)) missing -= node.rate;
  return missing;
}

/// The ground around a well gives way, too, so that a fixed level has to go further than its own
/// cells tell. How much further shows by what the last way has left of the missing rate.
void go_further(MultiNodeWell& well, double from, double missing) {
  constexpr double LEAST = 1, MOST = 5, MOST_LEFT = 0.95;
  if (!well.fixed_level) {
    well.missing = 0;
    well.further = 1;
    return;
  }
  if (well.missing != 0)
    well.further =
        std::clamp(well.further / (1 - std::min(missing / well.missing, MOST_LEFT)), LEAST, MOST);
  well.missing = missing;
  well.level = from + well.further * (well.level - from);
  if ((well.level - well.limit) * well.desired > 0) well.level = well.limit;
}

/// What a node gives its cell: its rate, or what follows from the well's level.
BoundaryTerm node_term(const WellNode& node, const MultiNodeWell& well) {
  if (!well.fixed_level) return {0, node.rate};
  return {node.conductance + node.slope, node.conductance * well.level + node.slope * node.head};
}

/// Whether the conductance of a node follows the water table.
bool has_water_table(const GRIDDATA& grid, const WellNode& node) {
  const auto [k, r, c] = grid.cell_at(node.cell);
  return grid.LAYTHEAD(k) != 0 && node.radius >= 0 && node.head < double(grid.top(k)(c, r));
}

/// Whether a node draws the head of its cell down by much of the water there.
bool could_empty_a_cell(const MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
  constexpr double MUCH = 0.2;
  const auto nodes = mnw.nodes_of(well);
  return std::any_of(nodes.begin(), nodes.end(), [&](const WellNode& node) {
    const auto [k, r, c] = grid.cell_at(node.cell);
    return node.conductance > 0 && has_water_table(grid, node) &&
           -node.rate * head_per_rate(grid, {k, r, c}) >
               MUCH * (node.head - double(grid.bottom(k)(c, r)));
  });
}

/// A well that stands at its limit takes less from a cell whose water thins. Without that slope a
/// strong well beside little water would swing for ever.
void find_slope(const GRIDDATA& grid, const MultiNodeWell& well, bool limited, WellNode& node) {
  const auto [k, r, c] = grid.cell_at(node.cell);
  node.head = grid.HNEW(c, r, k);
  const double water = node.head - double(grid.bottom(k)(c, r));
  node.slope = limited && has_water_table(grid, node) && water > 0
                   ? std::max(node.conductance * (node.head - well.level) / water, 0.0)
                   : 0;
}

void add_to_equations(const MNWDATA& mnw, GRIDDATA& grid, const MultiNodeWell& well) {
  for (const WellNode& node : mnw.nodes_of(well))
    if (grid.IBOUND.flat()(node.cell) > 0) add_term(grid, node.cell, node_term(node, well));
}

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
    for (WellNode& node : mnw.nodes_of(well)) node.solved = grid.HNEW.flat()(node.cell);
  }
}

void GWF2MNW17FORM(int KITERNO, int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for (MultiNodeWell& well : mnw.wells) {
    if (KITERNO <= 1) well.keeps_level = well.fixed_level = false;
    const bool has_several_nodes = well.first < well.last;
    // At first several nodes share the rate by their conductances alone: the best guess where no
    // iteration follows that could correct how much their cells give way.
    const bool gives_way = KITERNO > 1 || !has_several_nodes;
    const double level = well.level, missing = missing_rate(mnw, well);
    for (WellNode& node : mnw.nodes_of(well)) {
      node.head_per_rate = gives_way ? head_per_rate(grid, grid.cell_at(node.cell)) : 0;
      // A cell that has only now been wetted had no head.
      if (node.solved == double(current<BASDATA>().HDRYCELL))
        node.solved = grid.HNEW.flat()(node.cell);
      node.rest_head = node.solved - node.head_per_rate * node.rate;
    }
    const bool limited = estimate_rates(mnw, grid, well);
    for (WellNode& node : mnw.nodes_of(well)) find_slope(grid, well, limited, node);
    if (!limited) go_further(well, level, missing);
    // At its limit a well stands at that level. Then its level is held to the end of the step:
    // where wells are the only way out for the water, no heads would belong to their rates. Others
    // have their rate; but how several nodes share it depends on their heads, and strong wells
    // would swing. So they take turns, unless a node could empty its cell.
    well.keeps_level |=
        (KITERNO > 1 && limited) || (has_several_nodes && could_empty_a_cell(mnw, grid, well));
    const bool takes_turns = KITERNO > 1 && has_several_nodes && !well.fixed_level;
    well.fixed_level = KITERNO < mnw.MNWITMAX && (well.keeps_level || takes_turns);
    add_to_equations(mnw, grid, well);
  }
}

void take_solved_heads(MNWDATA& mnw, const GRIDDATA& grid, MultiNodeWell& well) {
  double C = 0, CL = 0;
  for (WellNode& node : mnw.nodes_of(well)) {
    const double head = grid.HNEW.flat()(node.cell);
    if (grid.IBOUND.flat()(node.cell) == 0 || node.conductance == 0) {
      node.rate = 0;
      continue;
    }
    node.rate = node_term(node, well).flow(head);
    C += node.conductance;
    CL += node.conductance * head + node.rate;
  }
  if (C == 0)
    well.level = grid.HNEW.flat()(mnw.MNWTAB(well.last).cell);
  else if (!well.fixed_level)
    well.level = CL / C;
}

void complete_rate(MNWDATA& mnw, MultiNodeWell& well) {
  constexpr double CLOSE = 0.01;  // of the rate
  if (!well.fixed_level || well.level == well.limit) return;
  const double missing = missing_rate(mnw, well);
  double C = 0;
  for (const WellNode& node : mnw.nodes_of(well)) C += node.conductance;
  if (C == 0 || std::fabs(missing) > CLOSE * std::fabs(well.desired)) return;
  well.level += missing / C;
  for (WellNode& node : mnw.nodes_of(well)) node.rate += missing * node.conductance / C;
}
