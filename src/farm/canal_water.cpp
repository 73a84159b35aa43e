#include "farm/canal_water.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "farm/canals.hpp"
#include "farm/rights_report.hpp"
#include "utilities/listing.hpp"

void forget_streams(ZORDATA& zor) {
  zor.river_losses.clear();
  zor.canal_promises.clear();
  zor.canal_losses.clear();
  zor.canal_needs.clear();
  for (FarmWater& water : zor.farm_waters) {
    water.canal_loss = {};
    water.right = {};
  }
}

void close_canals(SFRDATA& sfr, ZORDATA& zor) {
  for (int n = 1; n <= sfr.NSS; ++n)
    if (is_canal(zor.canals, n) && can_be_asked(sfr, sfr.segment(n))) sfr.segment(n).inflow = 0;
  for (FarmWater& water : zor.farm_waters) water.supply.routed = 0;
}

namespace {

/// What a diversion's source must have for a flow of 1. Where there is a little less than it asks
/// for, one of all or nothing gets nothing.
double margin_of(const Segment& diversion) {
  return diversion.input.IPRIOR == all_or_nothing ? 1 + 1E-4 : 1;
}

/// Lets a diversion take this much of what arrives there, whatever its rule.
void let_take(Segment& diversion, double flow, double arriving) {
  switch (diversion.input.IPRIOR) {
    case fraction_of_flow:
      diversion.inflow = arriving > 0 ? flow / arriving : 0;
      break;
    case keep_minimum:
      diversion.inflow = arriving - flow;
      break;
    default:
      diversion.inflow = flow;
  }
}

}  // namespace

// --- What the last pass of the streams tells ---

CanalWater::CanalWater(SFRDATA& sfr, ZORDATA& zor) : sfr_(sfr), zor_(zor) {
  list_gates();
  for (Canal& canal : canals_) measure(canal);
  if (zor.settings.has_rights())
    find_rivers();
  else if (zor.settings.keeps_pool())
    for (Canal& canal : canals_)
      if (canal.source == NONE) restore(canal);
}

void CanalWater::list_gates() {
  places_.assign(zor_.farms.size(), NONE);
  std::vector<std::size_t> canals(sfr_.segments.size() + 1, NONE);
  auto next = zor_.head_gates.begin();
  for (int n = 1; n <= sfr_.NSS; ++n) {
    const Segment& segment = sfr_.segment(n);
    const int end = segment.first_reach + segment.reaches;
    const bool has_canal = is_canal(zor_.canals, n);
    for (; next != zor_.head_gates.end() && next->reach < end; ++next) {
      const bool is_whole = has_canal || !zor_.settings.has_rights();
      places_[std::size_t(next->farm - 1)] = gates_.size();
      add_gate(is_whole ? segment.first_reach : next->reach, {next->reach, next->farm});
    }
    if (!has_canal) continue;
    for (const int d : sfr_.network.diversions(n)) add_gate(segment.first_reach, {end - 1, 0, d});
    const int below = segment.input.SEGOUT;
    if (below > 0 && below <= sfr_.NSS && sfr_.segment(below).input.SEGSRC == 0 &&
        zor_.canals[std::size_t(below)] == n)
      add_gate(segment.first_reach, {end - 1, 0, below});
    canals[std::size_t(n)] = canals_.size() - 1;
  }
  for (std::size_t g = 0; g < gates_.size(); ++g) {
    Gate& gate = gates_[g];
    if (gate.segment == 0) continue;
    gate.next = canals[std::size_t(gate.segment)];
    if (gate.next != NONE) canals_[gate.next].source = g;
  }
}

void CanalWater::add_gate(int begin, Gate gate) {
  if (canals_.empty() || canals_.back().begin != begin) canals_.push_back({begin, gates_.size()});
  canals_.back().end_gate = gates_.size() + 1;
  gate.canal = canals_.size() - 1;
  gates_.push_back(gate);
}

/// What entered a canal in the last pass from the river or canal that brings its water.
double CanalWater::brought(int canal) const {
  const Segment& segment = sfr_.segment(canal);
  if (segment.input.SEGSRC > 0) return segment.DIVQ;
  return sfr_.segment(zor_.canals[std::size_t(canal)]).SEGQOUT;
}

void CanalWater::measure(Canal& canal) {
  const int number = number_of(canal);
  canal.flow = is_canal(zor_.canals, number) ? brought(number)
               : zor_.settings.has_rights()  ? water_for_gates(sfr_, zor_, canal.begin)
                                             : sfr_.reach(canal.begin).mean.inflow;
  double above = 0, down = 0;  // taken before this place, and down to this gate
  int reach = 0;
  for (std::size_t g = canal.first_gate; g < canal.end_gate; ++g) {
    Gate& gate = gates_[g];
    if (gate.reach != std::exchange(reach, gate.reach) || gate.segment > 0) above = down;
    if (gate.segment == 0) {
      gate.arriving = water_for_gates(sfr_, zor_, reach);
      gate.taken = delivered_by_canal(sfr_, zor_, gate.farm);
      gate.loss = &zor_.water(gate.farm).canal_loss;
    } else {
      const Gate* const before = g > canal.first_gate ? &gates_[g - 1] : nullptr;
      gate.arriving = before != nullptr && before->segment > 0 ? before->arriving - before->taken
                                                               : sfr_.reach(reach).mean.outflow;
      gate.taken = brought(gate.segment);
      gate.loss = &zor_.canal_losses[gate.segment];
    }
    gate.down = down += gate.taken;
    gate.loss->learn(canal.flow - above - gate.arriving, gate.arriving);
    gate.lost = zor_.settings.has_rights() ? gate.loss->expected() : gate.loss->least();
  }
}

/// What reaches a gate when its canal begins with the flow that it has by now.
double CanalWater::coming_to(const Gate& gate) const {
  return std::max(canals_[gate.canal].flow - gate.lost - gate.down + gate.taken, 0.0);
}

/// Gives a canal the flow that it would have if no farm had left any water in the streams.
void CanalWater::restore(Canal& canal) {
  const Segment& segment = segment_of(canal);
  const double there = canal.source == NONE ? segment.source_flow : coming_to(gates_[canal.source]);
  const double most = segment.input.SEGSRC > 0 ? SGWF2SFR7DIVERT(segment.input.IPRIOR, there,
                                                                 double(segment.input.inflow))
                                               : there;
  canal.flow = std::max(canal.flow, most);
  for (std::size_t g = canal.first_gate; g < canal.end_gate; ++g)
    if (gates_[g].next != NONE) restore(canals_[gates_[g].next]);
}

/// Finds the rivers as they are without farms, and what became of the canals' requests.
void CanalWater::find_rivers() {
  std::vector<GateWater> waters;
  for (const Gate& gate : gates_) {
    if (gate.farm == 0) continue;
    if (waters.empty() || waters.back().reach != gate.reach)
      waters.push_back({gate.reach, gate.arriving, 0});
    waters.back().taken += std::max(gate.taken, 0.0);
  }
  rivers_.emplace(sfr_, zor_.canals, waters, zor_.river_losses);
  for (Canal& canal : canals_) {
    canal.flow = 0;
    const double missing = canal.source == NONE ? missing_in(canal) : 0;
    if (missing > zor_.settings.PCLOSE) zor_.canal_promises[canal.begin].learn(missing);
  }
  // What farms return doesn't wait for their turn.
  for (Gate& gate : gates_) gate.taken = gate.down = 0;
  for (Gate& gate : gates_)
    if (gate.farm > 0) take(gate, std::min(zor_.water(gate.farm).supply.routed, 0.0));
}

/// What the canal, or its farms if they stand at the river, asked for and didn't get.
double CanalWater::missing_in(const Canal& canal) const {
  const Segment& segment = segment_of(canal);
  if (can_be_asked(sfr_, segment)) return segment.inflow - segment.DIVQ;
  double missing = 0;
  for (std::size_t g = canal.first_gate; g < canal.end_gate; ++g)
    missing += zor_.water(gates_[g].farm).supply.routed - gates_[g].taken;
  return missing;
}

// --- Farm by farm ---

CanalWater::Gate* CanalWater::gate_of(int farm) {
  const std::size_t place = places_[std::size_t(farm - 1)];
  return place == NONE ? nullptr : &gates_[place];
}

/// The most that a canal can begin with. Hopes are for beds that take less than feared.
double CanalWater::most_in(const Canal& canal, bool hopes) const {
  if (!rivers_) return canal.flow;
  const double margin = margin_of(segment_of(canal));
  const double more =
      canal.source == NONE
          ? rivers_->most_for(canal.begin) - zor_.canal_promises[canal.begin].missing()
          : most_at(gates_[canal.source], hopes) - margin * canal.flow;
  return canal.flow + std::max(more / margin, 0.0);
}

/// The most that can be taken at a gate.
double CanalWater::most_at(const Gate& gate, bool hopes) const {
  const double lost = hopes ? gate.loss->hoped() : gate.lost;
  return most_in(canals_[gate.canal], hopes) - needed_for(gate, lost) + gate.taken;
}

/// What a canal must begin with so that water reaches this gate if so much is lost on the way. With
/// rights it must also reach the gates further down where water is taken by now.
double CanalWater::needed_for(const Gate& gate, double lost) const {
  double needed = lost + gate.down;
  if (!rivers_) return needed;
  for (auto g = std::size_t(&gate - gates_.data()) + 1; g < canals_[gate.canal].end_gate; ++g) {
    const Gate& other = gates_[g];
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
  if (wanted <= 0 || !rivers_) return std::max(there, 0.0);
  // For a drop no canal is filled, and others upstream don't go without theirs.
  const FarmWater& water = zor_.water(farm);
  const double drop = std::max(zor_.settings.PCLOSE, 1E-6 * wanted);
  const bool is_filled = needed <= canal.flow;
  if (!is_filled && std::min(wanted, water.right.most()) <= drop) return 0;
  if (there > 0) return there > drop ? std::min(there, water.right.most()) : 0;
  // Perhaps the bed takes less than feared. A pass with all that the river has shows it, if nobody
  // else takes any.
  if (most_at(*gate, true) > 0) fill(canal);
  return 0;
}

void CanalWater::take(int farm, double water) {
  if (Gate* const gate = gate_of(farm); gate != nullptr) take(*gate, water);
}

void CanalWater::take(Gate& gate, double water) {
  if (water == gate.taken) return;
  const Canal& canal = canals_[gate.canal];
  const double change = water - std::exchange(gate.taken, water);
  for (auto g = std::size_t(&gate - gates_.data()); g < canal.end_gate; ++g)
    gates_[g].down += change;
  if (rivers_ && water > 0) divert(canals_[gate.canal], needed_for(gate, gate.lost));
}

/// Lets a canal begin with this much, unless it has more, or all that there is.
void CanalWater::divert(Canal& canal, double flow) {
  if (flow <= canal.flow || canal.is_tried) return;
  if (canal.source == NONE)
    rivers_->take(canal.begin, flow - canal.flow);
  else
    take(gates_[canal.source], margin_of(segment_of(canal)) * flow);
  canal.flow = flow;
}

/// Lets a canal, and those that bring its water, carry all that they can.
void CanalWater::fill(Canal& canal) {
  const double most = most_in(canal, true);
  if (canal.source != NONE) fill(canals_[gates_[canal.source].canal]);
  divert(canal, most);
  canal.is_tried = true;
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
  if (can_be_asked(sfr_, canal))
    decision.QSTRMIN = std::max(canal.source_flow - margin_of(canal) * most, 0.0);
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
    if (gate.farm > 0 && gate.taken > 0 && gate.arriving <= 0)
      filling = std::min(filling, gate.farm);
  for (const Gate& gate : gates_) {
    if (gate.farm == 0) continue;
    FarmWater& water = zor_.water(gate.farm);
    const double before = std::max(water.diverted, 0.0), now = std::max(gate.taken, 0.0);
    if (std::fabs(now - before) <= PCLOSE) continue;
    const Canal& canal = canals_[gate.canal];
    const bool river_is_empty = gate.farm <= filling && most_in(canal) <= canal.flow + PCLOSE;
    if (water.right.turns(before, now, river_is_empty)) youngest = std::max(youngest, gate.farm);
  }
  if (youngest > 0) zor_.water(youngest).right.hold(gate_of(youngest)->taken);
}

void CanalWater::open_canals() {
  for (const Canal& canal : canals_) {
    Segment& segment = segment_of(canal);
    if (canal.source != NONE || !can_be_asked(sfr_, segment)) continue;
    const double asked = std::exchange(segment.inflow, canal.flow);
    double change = std::fabs(canal.flow - asked);
    double all = std::max(canal.flow, asked);
    for (std::size_t g = canal.first_gate; g < canal.end_gate; ++g)
      if (gates_[g].farm > 0) all = std::max(all, zor_.water(gates_[g].farm).supply.demand);
    if (canal.is_tried) all = change = std::max(all, change);
    if (change > zor_.settings.PCLOSE && change > zor_.open.rights.share * all)
      zor_.open.rights = {change / all,
                          "THE CANAL IN STREAM SEGMENT " + std::to_string(number_of(canal))};
  }
}

/// What branches off from a canal gets what its farms need. Branches without farms share the rest,
/// as they would share a river.
void CanalWater::open_branches() {
  for (Gate& gate : gates_) {
    if (gate.segment == 0) continue;
    Segment& branch = sfr_.segment(gate.segment);
    if (branch.input.SEGSRC == 0) continue;
    double flow = 0;
    if (gate.next != NONE) {
      flow = canals_[gate.next].flow;
    } else {
      const double rest = canals_[gate.canal].flow - needed_for(gate, gate.lost);
      flow = SGWF2SFR7DIVERT(branch.input.IPRIOR, std::max(rest, 0.0), double(branch.input.inflow));
      take(gate, flow);
    }
    let_take(branch, flow, coming_to(gate));
  }
}

// --- Water that doesn't pay ---

void CanalWater::leave(int farm, const Sources& most, const Sources& used) {
  const Gate* const gate = gate_of(farm);
  if (gate == nullptr) return;
  Canal& canal = canals_[gate->canal];
  canal.left += most.canal - used.canal;
  canal.is_chosen = true;
  list_line(" divper : ", general(double(segment_of(canal).input.inflow), 15, 7));
  list_line(" ", general(canal.left, 15, 7), general(most.canal, 15, 7), general(used.canal, 15, 7),
            "  1");
}

/// What a canal must bring to the segment that begins at this gate.
double CanalWater::needed_by(const Gate& gate) const {
  const Segment& next = sfr_.segment(gate.segment);
  const double coming = coming_to(gate);
  if (next.input.SEGSRC > 0 && !can_be_asked(sfr_, next)) return coming;  // it takes a part of all
  const double flow = gate.next != NONE ? canals_[gate.next].flow
                                        : SGWF2SFR7DIVERT(next.input.IPRIOR, coming, next.inflow);
  return margin_of(next) * flow;
}

/// Leaves in the streams what farms left, as far as nobody further down has needed it in this step:
/// for a drop at its end a canal would rise and fall for ever.
void CanalWater::lower(Canal& canal) {
  const double all = canal.flow;
  double& needed = zor_.canal_needs[canal.begin];
  for (std::size_t g = canal.first_gate; g < canal.end_gate; ++g) {
    Gate& gate = gates_[g];
    if (gate.next != NONE) {
      lower(canals_[gate.next]);
      canal.left += canals_[gate.next].left;
    }
    if (gate.segment > 0) take(gate, needed_by(gate));
    if (gate.taken > 0) needed = std::max(needed, gate.lost + gate.down);
  }
  Segment& segment = segment_of(canal);
  const bool goes_on = segment.input.SEGSRC == 0;
  canal.flow = std::clamp(goes_on ? needed : std::max(all - canal.left, needed), 0.0, all);
  if (!can_be_asked(sfr_, segment)) return;
  segment.inflow = canal.flow < all ? canal.flow : double(segment.input.inflow);
  zor_.SEGQFARM[std::size_t(number_of(canal) - 1)] = segment.inflow;
}

// --- What the streams are told ---

void CanalWater::set_canals(int PERNUM, int STEPNUM) {
  zor_.open.rights = {};
  if (rivers_) {
    hold_youngest();
    open_canals();
    open_branches();
  } else if (zor_.settings.keeps_pool()) {
    for (Canal& canal : canals_)
      if (canal.source == NONE && is_canal(zor_.canals, number_of(canal))) lower(canal);
  }
  for (const Canal& canal : canals_)
    if (canal.is_chosen)
      list_line("diversion from segment# ", integer(number_of(canal), 4), ":",
                fixed(segment_of(canal).inflow, 20, 7));
  for (RightsDecision& decision : decisions_) {
    decision.taken = gate_of(decision.farm)->taken;
    decision.diverted = sfr_.segment(decision.canal).inflow;
    zor_.water(decision.farm).decision = decision;
    report_decision(zor_, decision, PERNUM, STEPNUM);
  }
}
