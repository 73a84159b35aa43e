// The rates of multi-node wells: conductances between cells and wells, cut-offs, and the wells'
// terms in the cell equations.

#include <cmath>

#include "boundaries/gwf2mnw17.hpp"

namespace {

constexpr double TWO_PI = 6.283185307179586;

/// The rate that changes the cell's head by one while its neighbours keep theirs.
double cell_stiffness(const GRIDDATA& grid, const Cell& cell) {
  const auto [k, r, c] = cell;
  float sum = grid.CONDROW(c, r, k) + grid.CONDCOL(c, r, k) + grid.CONDVERT(c, r, k);
  if (c > 1) sum += grid.CONDROW(c - 1, r, k);
  if (r > 1) sum += grid.CONDCOL(c, r - 1, k);
  if (k > 1) sum += grid.CONDVERT(c, r, k - 1);
  return double(sum - grid.CELLDIAG(c, r, k));
}

/// What a new water level would do to a node: rate = old rate + C x (new level - level). C counts
/// that the cell's head gives way.
struct NodeResponse {
  double C, level;
  NodeResponse(const GRIDDATA& grid, const WellNode& node)
      : C(node.conductance), level(grid.HNEW.flat()(node.cell)) {
    if (C == 0) return;
    level += node.rate / C;
    if (node.stiffness > 0) C *= node.stiffness / (C + node.stiffness);
  }
};

/// The same for all nodes of a well.
struct WellResponse {
  double C = 0, offset = 0;
  WellResponse(const MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
    for (const WellNode& node : mnw.nodes_of(well)) {
      if (grid.IBOUND.flat()(node.cell) == 0) continue;
      const NodeResponse response(grid, node);
      C += response.C;
      offset += response.C * response.level - node.rate;
    }
  }
  double rate_at(double level) const { return C * level - offset; }
  double level_at(double rate) const { return (rate + offset) / C; }
};

/// Finds the level that gives the well its rate, but none beyond its limit, and from it the rates
/// of the nodes.
void estimate_rates(MNWDATA& mnw, const GRIDDATA& grid, MultiNodeWell& well, int KITERNO) {
  const WellResponse response(mnw, grid, well);
  if (response.C == 0) {
    well.level = grid.HNEW.flat()(mnw.MNWTAB(well.last).cell);
    well.fixed_level = false;
    return;
  }
  well.level = response.level_at(well.desired);
  bool limited = (well.level - well.limit) * well.desired > 0;
  if (limited) {
    well.level = well.limit;
    // A limit that would turn the flow around shuts the well. The first heads cannot tell.
    if (KITERNO > 2 && response.rate_at(well.limit) / well.desired < 1E-5) {
      limited = false;
      well.level = response.level_at(0);
    }
  }
  for (WellNode& node : mnw.nodes_of(well)) {
    if (grid.IBOUND.flat()(node.cell) == 0) continue;
    const NodeResponse old(grid, node);
    node.rate += old.C * (well.level - old.level);
    node.loss_rate = (node.loss_rate + std::fabs(node.rate)) / 2;
  }
  // At its limit a well stands at that level. Otherwise it has its rate; but how several nodes
  // share it depends on their heads, and strong wells would swing. So they take turns.
  const bool takes_turns = well.first < well.last && KITERNO % 2 == 0;
  well.fixed_level = KITERNO > 1 && (limited || takes_turns);
}

/// A node at a fixed level gives its cell the rate CL - C x head. The cell equations hold both
/// terms in single precision.
struct LevelTerms {
  float C, CL;
  LevelTerms(const WellNode& node, double level)
      : C(float(node.conductance)), CL(float(node.conductance * level)) {}
  double rate_at(double head) const { return double(CL) - double(C) * head; }
};

void add_to_equations(const MNWDATA& mnw, GRIDDATA& grid, const MultiNodeWell& well) {
  for (const WellNode& node : mnw.nodes_of(well)) {
    if (grid.IBOUND.flat()(node.cell) <= 0) continue;
    if (well.fixed_level) {
      const LevelTerms terms(node, well.level);
      grid.CELLDIAG.flat()(node.cell) -= terms.C;
      grid.CELLRHS.flat()(node.cell) -= terms.CL;
    } else {
      grid.CELLRHS.flat()(node.cell) -= float(node.rate);
    }
  }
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
  if (node.loss != 0) resistance += node.loss * std::pow(node.loss_rate, loss_exponent - 1);
  return resistance > 0 ? 1 / resistance : without_resistance;
}

void update_conductances(const MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
  for (WellNode& node : mnw.nodes_of(well)) {
    if (grid.IBOUND.flat()(node.cell) == 0) continue;
    const Cell cell = grid.cell_at(node.cell);
    node.conductance = cell_to_well_conductance(node, cell_transmissivity(grid, cell),
                                                double(grid.DELR(cell.column)),
                                                double(grid.DELC(cell.row)), mnw.PLOSS);
  }
}

void GWF2MNW17AD(int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for (MultiNodeWell& well : mnw.wells) {
    update_conductances(mnw, grid, well);
    double at_limit = 0;
    bool open = false;
    for (const WellNode& node : mnw.nodes_of(well)) {
      if (grid.IBOUND.flat()(node.cell) == 0) continue;
      at_limit += (well.limit - grid.HNEW.flat()(node.cell)) * node.conductance;
      open = true;
    }
    if (!open || well.period_desired == 0) continue;
    const double part = at_limit / well.period_desired;
    if (part < well.switch_off)
      well.desired = 0;
    else if (part > well.switch_on)
      well.desired = well.period_desired;
  }
}

void GWF2MNW17FORM(int KITERNO, int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  for (MultiNodeWell& well : mnw.wells) {
    take_solved_rates(mnw, grid, well);
    update_conductances(mnw, grid, well);
    if (KITERNO == 1)
      for (WellNode& node : mnw.nodes_of(well))
        node.stiffness = cell_stiffness(grid, grid.cell_at(node.cell));
    if (KITERNO < mnw.MNWITMAX)
      estimate_rates(mnw, grid, well, KITERNO);
    else
      well.fixed_level = false;
    add_to_equations(mnw, grid, well);
  }
}

void take_solved_rates(const MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well) {
  for (WellNode& node : mnw.nodes_of(well)) {
    if (grid.IBOUND.flat()(node.cell) == 0 || node.conductance == 0)
      node.rate = 0;
    else if (well.fixed_level)
      node.rate = LevelTerms(node, well.level).rate_at(grid.HNEW.flat()(node.cell));
  }
}
