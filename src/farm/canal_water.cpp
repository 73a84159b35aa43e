#include "farm/canal_water.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "farm/canals.hpp"
#include "farm/rights_report.hpp"

void forget_streams(ZORDATA& zor) {
  zor.river_losses.clear();
  zor.canal_promises.clear();
  for (FarmWater& water : zor.farm_waters) {
    water.canal_loss = {};
    water.right = {};
  }
}

void close_canals(SFRDATA& sfr, ZORDATA& zor) {
  for (const HeadGate& gate : zor.head_gates) {
    Segment& canal = sfr.segment(sfr.reach(gate.reach).segment);
    if (can_be_asked(sfr, canal)) canal.inflow = 0;
  }
  for (FarmWater& water : zor.farm_waters) water.supply.routed = 0;
}

// --- What the last pass of the streams tells ---

CanalWater::CanalWater(SFRDATA& sfr, ZORDATA& zor) : sfr_(sfr), zor_(zor) {
  list_gates();
  for (const Canal& canal : canals_) measure(canal);
  if (!zor.settings.has_rights()) return;
  find_rivers();
  // What farms return doesn't wait for their turn.
  for (Gate& gate : gates_) gate.taken = gate.down = 0;
  for (const Gate& gate : gates_)
    take(gate.farm, std::min(zor.water(gate.farm).supply.routed, 0.0));
}

void CanalWater::list_gates() {
  const bool has_rights = zor_.settings.has_rights();
  places_.assign(zor_.farms.size(), zor_.head_gates.size());
  for (const HeadGate& gate : zor_.head_gates) {
    const Segment& segment = sfr_.segment(sfr_.reach(gate.reach).segment);
    const bool is_diverted = can_be_asked(sfr_, segment);
    const int begin = has_rights && !is_diverted ? gate.reach : segment.first_reach;
    if (canals_.empty() || canals_.back().begin != begin) {
      const double flow = !has_rights   ? sfr_.reach(begin).mean.inflow
                          : is_diverted ? segment.DIVQ
                                        : water_for_gates(sfr_, zor_, begin);
      canals_.push_back({begin, gates_.size(), 0, flow});
    }
    places_[std::size_t(gate.farm - 1)] = canals_.back().last_gate = gates_.size();
    gates_.push_back({gate.reach, gate.farm, canals_.size() - 1});
  }
}

void CanalWater::measure(const Canal& canal) {
  double above = 0, down = 0;  // taken before this reach, and down to this gate
  double arriving = 0;         // at this reach
  int reach = 0;
  for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g) {
    Gate& gate = gates_[g];
    if (gate.reach != std::exchange(reach, gate.reach)) {
      above = down;
      arriving = water_for_gates(sfr_, zor_, reach);
    }
    gate.taken = delivered_by_canal(sfr_, zor_, gate.farm);
    gate.down = down += gate.taken;
    gate.arriving = arriving;
    CanalLoss& loss = zor_.water(gate.farm).canal_loss;
    loss.learn(canal.flow - above - gate.arriving, gate.arriving);
    gate.lost = zor_.settings.has_rights() ? loss.expected() : loss.least();
  }
}

/// Finds the rivers as they are without farms, and what became of the canals' requests.
void CanalWater::find_rivers() {
  std::vector<GateWater> waters;
  for (const Gate& gate : gates_) {
    if (waters.empty() || waters.back().reach != gate.reach)
      waters.push_back({gate.reach, gate.arriving, 0});
    waters.back().taken += std::max(gate.taken, 0.0);
  }
  rivers_.emplace(sfr_, waters, zor_.river_losses);
  for (Canal& canal : canals_) {
    canal.flow = 0;
    const double missing = missing_in(canal);
    if (missing > zor_.settings.PCLOSE) zor_.canal_promises[canal.begin].learn(missing);
  }
}

/// What the canal, or its farms if they stand at the river, asked for and didn't get.
double CanalWater::missing_in(const Canal& canal) const {
  const Segment& segment = segment_of(canal);
  if (can_be_asked(sfr_, segment)) return segment.inflow - segment.DIVQ;
  double missing = 0;
  for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g)
    missing += zor_.water(gates_[g].farm).supply.routed - gates_[g].taken;
  return missing;
}

// --- Farm by farm ---

CanalWater::Gate* CanalWater::gate_of(int farm) {
  const std::size_t place = places_[std::size_t(farm - 1)];
  return place < gates_.size() ? &gates_[place] : nullptr;
}

/// The most that a canal can begin with.
double CanalWater::most_in(const Canal& canal) const {
  if (!rivers_) return canal.flow;
  const double more = rivers_->most_for(canal.begin) - zor_.canal_promises[canal.begin].missing();
  // Where there is a little less than such a canal asks for, it gets nothing.
  const double margin = segment_of(canal).input.IPRIOR == all_or_nothing ? 1E-4 : 0;
  return canal.flow + std::max((1 - margin) * more, 0.0);
}

/// What a canal must begin with so that water reaches this gate if so much is lost on the way. With
/// rights it must also reach the farms further down that have taken theirs.
double CanalWater::needed_for(const Gate& gate, double lost) const {
  const std::size_t last = canals_[gate.canal].last_gate;
  double needed = lost + gate.down;
  if (!rivers_) return needed;
  for (auto g = std::size_t(&gate - gates_.data()) + 1; g <= last; ++g) {
    const Gate& other = gates_[g];
    if (other.taken > 0) needed = std::max(needed, other.lost + other.down);
  }
  return needed;
}

double CanalWater::needed_in(int segment) const {
  double needed = 0;
  for (const Gate& gate : gates_)
    if (gate.taken > 0 && sfr_.reach(gate.reach).segment == segment)
      needed = std::max(needed, gate.lost + gate.down);
  return needed;
}

double CanalWater::offer(int farm, double wanted) {
  const Gate* const gate = gate_of(farm);
  if (gate == nullptr) return 0;
  Canal& canal = canals_[gate->canal];
  const double most = most_in(canal);
  const double needed = needed_for(*gate, gate->lost), there = most - needed + gate->taken;
  note_decision(*gate, wanted, most, needed);
  if (canal.is_tried) return 0;
  if (wanted <= 0 || !rivers_) return std::max(there, 0.0);
  // For a drop no canal is filled, and others upstream don't go without theirs.
  const FarmWater& water = zor_.water(farm);
  const double drop = std::max(zor_.settings.PCLOSE, 1E-6 * wanted);
  const bool is_filled = needed <= canal.flow;
  if (!is_filled && std::min(wanted, water.right.most()) <= drop) return 0;
  if (there > 0) return there > drop ? std::min(there, water.right.most()) : 0;
  // Perhaps the bed takes less than feared. A pass with all that the river has shows it, if nobody
  // else takes any.
  if (most - needed_for(*gate, water.canal_loss.hoped()) + gate->taken > 0) {
    divert(canal, most);
    canal.is_tried = true;
  }
  return 0;
}

void CanalWater::take(int farm, double water) {
  Gate* const gate = gate_of(farm);
  if (gate == nullptr || water == gate->taken) return;
  Canal& canal = canals_[gate->canal];
  const double change = water - std::exchange(gate->taken, water);
  for (Gate* below = gate; below <= &gates_[canal.last_gate]; ++below) below->down += change;
  if (rivers_ && water > 0) divert(canal, needed_for(*gate, gate->lost));
}

/// Lets a canal begin with this much, unless it has more.
void CanalWater::divert(Canal& canal, double flow) {
  if (flow <= canal.flow) return;
  rivers_->take(canal.begin, flow - canal.flow);
  canal.flow = flow;
}

void CanalWater::note_decision(const Gate& gate, double wanted, double most, double needed) {
  if (!zor_.settings.has_rights() || zor_.settings.IPRIORPR == 0 || wanted < 0) return;
  const int segment = sfr_.reach(gate.reach).segment;
  const Segment& canal = sfr_.segment(segment);
  RightsDecision decision;
  decision.farm = gate.farm;
  decision.gate = gate.reach;
  decision.canal = segment;
  decision.river = canal.input.SEGSRC;
  decision.river_in = canal.source_flow;
  decision.river_out = canal.source_flow - canal.diverted_flow;
  if (can_be_asked(sfr_, canal)) decision.QSTRMIN = std::max(canal.source_flow - most, 0.0);
  decision.asked = canal.inflow;
  decision.wanted = wanted;
  decision.arriving = gate.arriving;
  decision.passed = needed - gate.lost - gate.down;
  decisions_.push_back(decision);
}

// Where return flows and losses decide whether the next farm gets water, farms may get it and lose
// it in turn for ever. Then the one with the youngest right keeps to the less.
void CanalWater::hold_youngest() {
  const double PCLOSE = zor_.settings.PCLOSE;
  int youngest = 0, filling = zor_.settings.NFARM;  // whose canal takes more from pass to pass
  for (const Gate& gate : gates_)
    if (gate.taken > 0 && gate.arriving <= 0) filling = std::min(filling, gate.farm);
  for (const Gate& gate : gates_) {
    FarmWater& water = zor_.water(gate.farm);
    const double before = std::max(water.diverted, 0.0), now = std::max(gate.taken, 0.0);
    if (std::fabs(now - before) <= PCLOSE) continue;
    const Canal& canal = canals_[gate.canal];
    const bool river_is_empty = gate.farm <= filling && most_in(canal) <= canal.flow + PCLOSE;
    if (water.right.turns(before, now, river_is_empty)) youngest = std::max(youngest, gate.farm);
  }
  if (youngest > 0) zor_.water(youngest).right.hold(gate_of(youngest)->taken);
}

void CanalWater::open_canals(int PERNUM, int STEPNUM) {
  zor_.open.rights = {};
  if (!rivers_) return;
  hold_youngest();
  for (const Canal& canal : canals_) {
    Segment& segment = segment_of(canal);
    if (!can_be_asked(sfr_, segment)) continue;
    const double asked = std::exchange(segment.inflow, canal.flow);
    double change = std::fabs(canal.flow - asked);
    double all = std::max(canal.flow, asked);
    for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g)
      all = std::max(all, zor_.water(gates_[g].farm).supply.demand);
    if (canal.is_tried) all = change = std::max(all, change);
    if (change > zor_.settings.PCLOSE && change > zor_.open.rights.share * all)
      zor_.open.rights = {change / all, "THE CANAL IN STREAM SEGMENT " +
                                            std::to_string(sfr_.reach(canal.begin).segment)};
  }
  for (RightsDecision& decision : decisions_) {
    decision.taken = gate_of(decision.farm)->taken;
    decision.diverted = sfr_.segment(decision.canal).inflow;
    zor_.water(decision.farm).decision = decision;
    report_decision(zor_, decision, PERNUM, STEPNUM);
  }
}
