#include "farm/canal_water.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "farm/canals.hpp"

bool can_be_asked(const SegmentInput& input) {
  return input.SEGSRC > 0 && input.IPRIOR != fraction_of_flow && input.IPRIOR != keep_minimum;
}

void forget_streams(ZORDATA& zor) {
  zor.river_losses.clear();
  zor.canal_histories.clear();
  for (FarmWater& water : zor.farm_waters) water.canal_loss = {};
}

void close_canals(SFRDATA& sfr, ZORDATA& zor) {
  for (const HeadGate& gate : zor.head_gates) {
    Segment& canal = sfr.segment(sfr.reach(gate.reach).segment);
    if (can_be_asked(canal.input)) canal.inflow = 0;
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
  places_.assign(zor_.farms.size(), zor_.head_gates.size());
  for (const HeadGate& gate : zor_.head_gates) {
    const int segment = sfr_.reach(gate.reach).segment;
    if (canals_.empty() || canals_.back().segment != segment) {
      const Segment& canal = sfr_.segment(segment);
      const bool has_river = can_be_asked(canal.input) && canal.input.SEGSRC <= sfr_.NSS;
      const bool has_rights = zor_.settings.has_rights() && has_river;
      canals_.push_back({segment, gates_.size(), 0, has_rights,
                         has_rights ? canal.DIVQ : sfr_.reach(canal.first_reach).mean.inflow});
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
    gate.lost = canal.has_rights ? loss.expected() : loss.least();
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

/// Finds the rivers as they are without the canals, and what became of these canals' requests.
void CanalWater::find_rivers() {
  std::map<int, double> unused;
  for (Canal& canal : canals_) {
    if (!canal.has_rights) continue;
    unused[canal.segment] = unused_water(canal);
    canal.flow = 0;
    const Segment& segment = sfr_.segment(canal.segment);
    CanalHistory& history = zor_.canal_histories[canal.segment];
    const double missing = segment.inflow - segment.DIVQ;
    if (missing > zor_.settings.PCLOSE) history.learn(missing);
  }
  rivers_.emplace(sfr_.network, flows_without_canals(sfr_, unused, zor_.river_losses));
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
  const double more = rivers_->most_for(input.SEGSRC, canal.segment) - history.missing();
  // Where there is a little less than such a canal asks for, it gets nothing.
  const double margin = input.IPRIOR == all_or_nothing ? 1E-4 : 0;
  return std::max(std::min(canal.flow + (1 - margin) * more, history.most()), canal.flow);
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
  if (wanted <= 0 || !canal.has_rights) return std::max(there, 0.0);
  // For a drop that rounding leaves, others upstream would have to do without all of theirs.
  constexpr double DROP = 1E-6;
  if (there > 0) return there > DROP * wanted ? there : 0;
  // Perhaps the bed takes less than feared. A pass with all that the river has shows it, if nobody
  // else takes any.
  if (most > needed_for(*gate, zor_.water(farm).canal_loss.hoped())) {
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
  if (canal.has_rights && water > 0) divert(canal, needed_for(*gate, gate->lost));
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
  int youngest = 0;
  const Canal* held = nullptr;
  for (const Canal& canal : canals_) {
    if (!canal.has_rights) continue;
    const double change = canal.flow - sfr_.segment(canal.segment).inflow;
    const double PCLOSE = zor_.settings.PCLOSE;
    const bool river_is_empty = most_in(canal) <= canal.flow + PCLOSE;
    if (std::fabs(change) <= PCLOSE ||
        !zor_.canal_histories[canal.segment].turns(change, river_is_empty))
      continue;
    int right = zor_.settings.NFARM;  // the oldest one that the canal serves
    for (std::size_t g = canal.first_gate; g <= canal.last_gate; ++g)
      if (gates_[g].taken > 0) right = std::min(right, gates_[g].farm);
    if (right <= youngest) continue;
    youngest = right;
    held = &canal;
  }
  if (held != nullptr)
    zor_.canal_histories[held->segment].hold(
        std::min(held->flow, sfr_.segment(held->segment).inflow));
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
