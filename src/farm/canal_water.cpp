#include "farm/canal_water.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "farm/canals.hpp"

namespace {

/// Calls for each canal whose water the farms' rights decide about.
template <class Act>
void for_each_canal_of_rights(SFRDATA& sfr, const ZORDATA& zor, Act act) {
  int last = 0;
  for (const HeadGate& gate : zor.head_gates) {
    const int segment = sfr.reach(gate.reach).segment;
    if (segment != std::exchange(last, segment) && can_be_asked(sfr.segment(segment).input))
      act(sfr.segment(segment));
  }
}

}  // namespace

bool can_be_asked(const SegmentInput& input) {
  return input.SEGSRC > 0 && input.IPRIOR != fraction_of_flow && input.IPRIOR != keep_minimum;
}

void forget_streams(ZORDATA& zor) {
  zor.river_losses.clear();
  zor.canal_histories.clear();
  for (FarmWater& water : zor.farm_waters) {
    water.canal_loss = {};
    water.right_is_reported = false;
  }
}

void close_canals(SFRDATA& sfr, ZORDATA& zor) {
  for_each_canal_of_rights(sfr, zor, [](Segment& canal) { canal.inflow = 0; });
  for (FarmWater& water : zor.farm_waters) water.supply.routed = 0;
}

// --- What the last pass of the streams tells ---

CanalWater::CanalWater(SFRDATA& sfr, ZORDATA& zor) : sfr_(sfr), zor_(zor) {
  list_gates();
  for (const Canal& canal : canals_) measure(canal);
  if (!zor.settings.has_rights()) return;
  rivers_.emplace(sfr.network, flows_without_canals());
  for (Canal& canal : canals_) {
    if (!canal.has_rights) continue;
    canal.flow = 0;
    learn_from_river(canal);
  }
  // What farms return doesn't wait for their turn.
  for (Gate& gate : gates_) gate.taken = 0;
  for (Gate& gate : gates_) gate.down = 0;
  for (const Gate& gate : gates_)
    take(gate.farm, std::min(zor.water(gate.farm).supply.routed, 0.0));
}

void CanalWater::list_gates() {
  places_.assign(zor_.farms.size(), zor_.head_gates.size());
  for (const HeadGate& gate : zor_.head_gates) {
    const int segment = sfr_.reach(gate.reach).segment;
    if (canals_.empty() || canals_.back().segment != segment) {
      const Segment& canal = sfr_.segment(segment);
      const bool has_rights = zor_.settings.has_rights() && can_be_asked(canal.input);
      canals_.push_back({segment, gates_.size(), 0, has_rights,
                         has_rights ? canal.DIVQ : sfr_.reach(canal.first_reach).mean.inflow});
    }
    places_[std::size_t(gate.farm - 1)] = canals_.back().last_gate = gates_.size();
    gates_.push_back({gate.reach, gate.farm, canals_.size() - 1});
  }
}

// What runs off a younger farm may seem to reach a canal while its water is only promised to it,
// not taken: then the one goes with the other, and the promise comes again. A few times may have
// other reasons.
void CanalWater::learn_from_river(const Canal& canal) {
  constexpr int MOST_TIMES = 3;
  const Segment& segment = sfr_.segment(canal.segment);
  const double missing = segment.inflow - segment.DIVQ;
  CanalHistory& history = zor_.canal_histories[canal.segment];
  if (missing > zor_.settings.PCLOSE && ++history.broken_promises > MOST_TIMES)
    history.missing += missing;
}

void CanalWater::measure(const Canal& canal) {
  double above = 0, down = 0;  // taken before this reach, and down to this gate
  int reach = 0;
  for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g) {
    Gate& gate = gates_[g];
    if (gate.reach != std::exchange(reach, gate.reach)) above = down;
    gate.taken = delivered_by_canal(sfr_, zor_, gate.farm);
    gate.down = down += gate.taken;
    gate.arriving = water_for_gates(sfr_.reach(gate.reach));
    const double lost = canal.flow - above - gate.arriving;
    CanalLoss& known = zor_.water(gate.farm).canal_loss;
    if (gate.arriving > 0)
      known = {lost, false, true};
    else if (canal.flow > 0)
      known = {std::max(known.rate, lost), true, known.has_passed};
    // Where all was lost, it is not known how much more the bed would take.
    const double more = !known.is_least || !canal.has_rights ? 1 : known.has_passed ? 1.02 : 2;
    gate.lost = more * known.rate;
  }
}

/// Water that a canal diverted for nobody.
double CanalWater::unused_water(const Canal& canal) const {
  double unused = canal.flow, taken = 0;
  int reach = 0;
  for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g) {
    const Gate& gate = gates_[g];
    if (gate.reach != std::exchange(reach, gate.reach)) taken = 0;
    taken += gate.taken;
    if (gate.taken > 0) unused = gate.arriving - taken;
  }
  return std::clamp(unused, 0.0, canal.flow);
}

// A river that loses all its water tells only the least that its bed takes. What it lost when it
// carried more is remembered, or its water would be given away and taken back for ever.
RiverFlows CanalWater::flows_without_canals() {
  const std::size_t count = sfr_.segments.size() + 1;
  RiverFlows flows{std::vector<int>(count), std::vector<double>(count), std::vector<double>(count)};
  std::vector<double> more(count);      // than in the last pass: what flows out of each
  std::vector<double> diverted(count);  // in vain, by canals that are closed now
  std::vector<bool> is_closed(count);
  for (const Canal& canal : canals_)
    if (canal.has_rights) {
      is_closed[std::size_t(canal.segment)] = true;
      diverted[std::size_t(canal.segment)] = unused_water(canal);
    }
  zor_.river_losses.resize(count);
  for (const int n : sfr_.network.order) {
    const auto s = std::size_t(n);
    const Segment& segment = sfr_.segment(n);
    double end = segment.SEGQOUT;
    for (const int d : sfr_.network.diversions(n)) end += sfr_.segment(d).DIVQ;
    double inflow = sfr_.reach(segment.first_reach).mean.inflow;
    double& lost = zor_.river_losses[s];
    lost = end > 0 ? inflow - end : std::max(lost, inflow);
    if (is_closed[s])
      inflow -= diverted[s];
    else if (segment.input.SEGSRC > 0)
      inflow += flows.town[s] - segment.DIVQ;
    for (const int feeder : sfr_.network.feeders(n)) inflow += more[std::size_t(feeder)];
    double& left = flows.left[s] = std::max(inflow - lost, 0.0);
    for (const int d : sfr_.network.diversions(n)) {
      if (is_closed[std::size_t(d)]) continue;
      const Segment& town = sfr_.segment(d);
      left -= flows.town[std::size_t(d)] = SGWF2SFR7DIVERT(town.input.IPRIOR, left, town.inflow);
    }
    more[s] = left - segment.SEGQOUT;
    const int below = segment.input.SEGOUT;
    flows.below[s] = below > 0 && below <= sfr_.NSS ? below : 0;
  }
  return flows;
}

// --- Farm by farm ---

CanalWater::Gate* CanalWater::gate_of(int farm) {
  const std::size_t place = places_[std::size_t(farm - 1)];
  return place < gates_.size() ? &gates_[place] : nullptr;
}

/// The most that a canal can begin with.
double CanalWater::most_in(const Canal& canal) const {
  if (!canal.has_rights) return canal.flow;
  const SegmentInput& input = sfr_.segment(canal.segment).input;
  const CanalHistory& history = zor_.canal_histories.at(canal.segment);
  const double more = rivers_->most_for(input.SEGSRC, canal.segment) - history.missing;
  // Where there is a little less than such a canal asks for, it gets nothing.
  const double margin = input.IPRIOR == all_or_nothing ? 1E-4 : 0;
  return std::max(std::min(canal.flow + (1 - margin) * more, history.most), canal.flow);
}

/// What a canal must begin with so that water reaches this gate if so much is lost on the way, and
/// the farms further down that have taken theirs.
double CanalWater::needed_for(const Gate& gate, double lost) const {
  const bool has_rights = zor_.settings.has_rights();
  const std::size_t last = canals_[gate.canal].last_gate;
  double needed = lost + gate.down;
  for (auto g = std::size_t(&gate - gates_.data()) + 1; g <= last; ++g) {
    const Gate& other = gates_[g];
    if (!has_rights && other.reach != gate.reach) break;
    if (other.taken > 0) needed = std::max(needed, other.lost + other.down);
  }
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
  if (there > 0 || wanted <= 0 || !canal.has_rights) return std::max(there, 0.0);
  // Perhaps the bed takes less than feared. A pass with all that the river has shows it, if nobody
  // else takes any.
  const CanalLoss& known = zor_.water(farm).canal_loss;
  if (known.is_least && most > needed_for(*gate, 1.1 * known.rate)) {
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
  if (!canal.has_rights) return;
  if (water > 0) divert(canal, needed_for(*gate, gate->lost));
}

/// Lets a canal begin with this much, unless it has more.
void CanalWater::divert(Canal& canal, double flow) {
  if (flow <= canal.flow) return;
  rivers_->divert(sfr_.segment(canal.segment).input.SEGSRC, canal.segment, flow - canal.flow);
  canal.flow = flow;
}

void CanalWater::note_decision(const Gate& gate, double wanted, double most, double needed) {
  if (!zor_.settings.has_rights() || zor_.settings.IPRIORPR == 0 || wanted < 0) return;
  const int segment = canals_[gate.canal].segment;
  const Segment& canal = sfr_.segment(segment);
  RightsDecision decision;
  decision.farm = gate.farm;
  decision.gate = gate.reach;
  decision.canal = segment;
  decision.river = canal.input.SEGSRC;
  decision.river_in = canal.source_flow;
  decision.river_out = canal.source_flow - canal.diverted_flow;
  if (canals_[gate.canal].has_rights) decision.QSTRMIN = std::max(canal.source_flow - most, 0.0);
  decision.asked = canal.inflow;
  decision.wanted = wanted;
  decision.arriving = gate.arriving;
  decision.passed = needed - gate.lost - gate.down;
  decisions_.push_back(decision);
}

// Where return flows and losses decide whether the next canal gets water, canals may open and close
// in turn for ever. Then the one with the youngest right keeps to the less.
void CanalWater::hold_youngest() {
  constexpr int MOST_TURNS = 4;
  int youngest = 0;
  const Canal* held = nullptr;
  for (const Canal& canal : canals_) {
    if (!canal.has_rights) continue;
    const double change = canal.flow - sfr_.segment(canal.segment).inflow;
    if (std::fabs(change) <= zor_.settings.PCLOSE) continue;
    CanalHistory& history = zor_.canal_histories[canal.segment];
    if (change * std::exchange(history.last_turn, change) < 0) ++history.turns;
    if (history.turns < MOST_TURNS) continue;
    int oldest = zor_.settings.NFARM;
    for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g)
      if (gates_[g].taken > 0) oldest = std::min(oldest, gates_[g].farm);
    if (oldest > youngest) {
      youngest = oldest;
      held = &canal;
    }
  }
  if (held == nullptr) return;
  CanalHistory& history = zor_.canal_histories[held->segment];
  history.most = std::min(held->flow, sfr_.segment(held->segment).inflow);
  history.turns = 0;
}

void CanalWater::open_canals(int PERNUM, int STEPNUM) {
  zor_.open.rights = {};
  hold_youngest();
  for (const Canal& canal : canals_) {
    if (!canal.has_rights) continue;
    Segment& segment = sfr_.segment(canal.segment);
    const double asked = std::exchange(segment.inflow, canal.flow);
    double change = std::fabs(canal.flow - asked);
    double all = std::max(canal.flow, asked);
    for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g)
      all = std::max(all, zor_.water(gates_[g].farm).supply.demand);
    if (canal.is_tried) all = change = std::max(all, change);
    if (change > zor_.settings.PCLOSE && change > zor_.open.rights.share * all)
      zor_.open.rights = {change / all,
                          "THE CANAL IN STREAM SEGMENT " + std::to_string(canal.segment)};
  }
  for (RightsDecision& decision : decisions_) {
    decision.taken = gate_of(decision.farm)->taken;
    decision.diverted = sfr_.segment(decision.canal).inflow;
    report_decision(zor_, decision, PERNUM, STEPNUM);
  }
}
