/*
 * Shares river water among the farms by the age of their rights, the lowest farm number first. A
 * farm's diversion is changed, the streams run anew, and the farm is looked at again until its
 * wish is met or can't be met; then it is settled. Settled farms bind the younger ones in two
 * ways: through the water that must pass a head gate on the same canal, and through QSTRMIN, the
 * river flow that must remain below a canal further up. The state between the calls lies in
 * FarmWater and in the inflow of the canal's segment, so reopen_rights has to clear both before a
 * new round.
 */
#include "farm/water_rights.hpp"

#include <algorithm>
#include <cmath>

#include "farm/canals.hpp"
#include "farm/farm_files.hpp"
#include "utilities/listing.hpp"

namespace {

// Gives 0 for a farm without a head gate, which is_diversion then turns down.
int canal_of(const SFRDATA& sfr, const ZORDATA& zor, int farm) {
  const int gate = zor.farm(farm).head_gate;
  return gate == 0 ? 0 : sfr.reach(gate).segment;
}
/// Whether the segment diverts as much as it is asked for. What follows another rule stays.
bool is_diversion(const SFRDATA& sfr, int segment) {
  if (segment == 0) return false;
  const SegmentInput& input = sfr.segment(segment).input;
  return input.SEGSRC > 0 && input.IPRIOR == as_much_as_there_is;
}

/// What is left in the river when this canal has taken its water.
double river_below(const Segment& canal) { return canal.source_flow - canal.diverted_flow; }

/// Whether the river passes one canal's diversion before the other's.
bool is_upstream(const SFRDATA& sfr, int canal, int other) {
  // Canals from the same river segment are ranked by their numbers. Otherwise the river is
  // followed down from this canal's source until it meets the other's.
  const int source = sfr.segment(other).input.SEGSRC;
  int river = sfr.segment(canal).input.SEGSRC;
  if (river == source) return canal < other;
  // No path without a loop is longer than NSS segments, so this limit ends the walk where segments
  // run in a circle.
  for (int i = 0; i < sfr.NSS && river > 0 && river != source; ++i)
    river = sfr.segment(river).input.SEGOUT;
  return river == source;
}

/// Canal water that must pass a farm's head gate: what older farms further down are settled for,
/// and what the canal loses on the way to them.
double water_of_older(const SFRDATA& sfr, const ZORDATA& zor, int farm) {
  const int gate = zor.farm(farm).head_gate, canal = sfr.reach(gate).segment;
  double settled = 0, taken = 0, taken_to_last = 0;
  int last = 0;
  for (const HeadGate& other : zor.head_gates) {
    // Gates further up don't matter, but the farm's own does: its diversion belongs to what is
    // taken before the last older farm.
    if (other.reach < gate || sfr.reach(other.reach).segment != canal) continue;
    const FarmWater& water = zor.water(other.farm);
    if (other.reach > gate && other.farm < farm && water.supply.routed > 0) {
      settled += water.supply.routed;
      last = other.reach;
      // Holds the diversions listed before this gate and not its own. The sum relies on the gates
      // being listed in downstream order.
      taken_to_last = taken;
    }
    taken += water.diverted;
  }
  if (last == 0) return 0;
  // What vanishes between the two gates without being diverted. With 100 at this gate, 30 diverted
  // and 60 at the last one, 10 are lost; if older farms are settled for 40, then 50 must pass.
  const double lost = sfr.reach(gate).mean.inflow - taken_to_last - sfr.reach(last).mean.inflow;
  return std::max(settled + lost, 0.0);
}

/// A decision about a farm's diversion: the flows that it rests on.
struct Decision {
  int farm, gate, canal, river;
  double river_in, river_out, QSTRMIN;
  double limit, asked;              ///< of the diversion: what it can be, and what it asks for
  double wanted, arriving, passed;  ///< at the head gate; the last one for older farms
};

/// Writes the decisions that IPRIORPR asks for.
class PriorReport {
 public:
  PriorReport(ZORDATA& zor, const Decision& decision, int PERNUM, int STEPNUM) {
    // The unit stays 0 for other values, which also silences decide. -1 writes to the listing, 1
    // to PRIOR.OUT.
    if (std::abs(zor.settings.IPRIORPR) != 1) return;
    unit_ = zor.settings.IPRIORPR < 0 ? listing() : farm_output(zor, "PRIOR.OUT");
    put_line(unit_);
    put_line(unit_, " PRIOR APPROPRIATION FOR FARM: ", integer(decision.farm, 7),
             ",   PERIOD: ", integer(PERNUM, 7), ",    STEP: ", integer(STEPNUM, 7));
    put_line(unit_);
    put_line(unit_, " FARM   HEAD-GATE     CANAL     RIVER");
    put_line(unit_, blanks(12), "REACH   SEGMENT   SEGMENT");
    put_line(unit_, integer(decision.farm, 5), integer(decision.gate, 12),
             integer(decision.canal, 10), integer(decision.river, 10));
    put_line(unit_);
    put_line(unit_, " |Budget at Point of Canal-Diversion from River:", blanks(10),
             "|Budget at Point of Farm Diversion from Canal:", blanks(11), "|");
    put_line(unit_, " |(at downstream end of river reach)", blanks(22),
             "|(at upstream end of farm head-gate reach in canal)", blanks(6), "|");
    put_line(unit_, " ", std::string(162, '.'));
    put_line(unit_,
             " |    Qstr-in   Qstr-out   Qstr-min       ADIV       PDIV |   RDEL-req     Qcn-in    "
             "Qcn-out    Qcn-min   DELIVERY |            STAGE   RESULT");
    put_line(unit_, " ", std::string(162, '.'));
    put(decision, decision.wanted, 0, decision.arriving - decision.passed, " INITIAL VALUES");
  }

  void decide(const Decision& decision, double delivered, double received, const char* stage,
              const char* result) const {
    if (unit_ == 0) return;
    put(decision, decision.wanted, delivered, received, stage, "   " + text(result, 31));
    put_line(unit_);
  }

 private:
  void put(const Decision& d, double wanted, double delivered, double received, const char* stage,
           const std::string& result = "") const {
    const auto flow = [](double value) { return fixed(value, 11, 3); };
    put_line(unit_, " |", flow(d.river_in), flow(d.river_out), flow(d.QSTRMIN), flow(d.limit),
             flow(d.asked), " |", flow(wanted), flow(d.arriving), flow(d.arriving - delivered),
             flow(d.passed), flow(received), " |  ", stage, result);
  }

  int unit_ = 0;
};

/// Younger farms that the river reaches first must leave enough of it for this one and those older.
void protect_river(const SFRDATA& sfr, ZORDATA& zor, int farm) {
  const int canal = canal_of(sfr, zor, farm);
  if (!is_diversion(sfr, canal)) return;
  for (int younger = farm + 1; younger <= zor.settings.NFARM; ++younger) {
    const int other = canal_of(sfr, zor, younger);
    // Farms on the same canal are left out here, since water_of_older deals with them.
    if (other == canal || !is_diversion(sfr, other) || !is_upstream(sfr, other, canal)) continue;
    double& QSTRMIN = zor.water(younger).QSTRMIN;
    // If 80 flow on below the younger canal and 30 below this one, the river loses 50 between
    // them, this diversion included. With a minimum of 5 for this farm, 55 must remain below the
    // younger canal. The largest demand of the older farms counts.
    QSTRMIN = std::max(QSTRMIN, river_below(sfr.segment(other)) - river_below(sfr.segment(canal)) +
                                    zor.water(farm).QSTRMIN);
  }
}

}  // namespace

void reopen_rights(SFRDATA& sfr, ZORDATA& zor) {
  for (int farm = 1; farm <= zor.settings.NFARM; ++farm) {
    FarmWater& water = zor.water(farm);
    water.is_settled = false;
    // Routed water must go back to 0, as water_of_older would still reserve it for farms that
    // aren't settled yet.
    water.QSTRMIN = water.right = water.supply.routed = 0;
    if (const int canal = canal_of(sfr, zor, farm); is_diversion(sfr, canal))
      sfr.segment(canal).inflow = 0;
  }
}

double appropriate(SFRDATA& sfr, ZORDATA& zor, int farm, double wanted, int PERNUM, int STEPNUM) {
  FarmWater& water = zor.water(farm);
  if (zor.settings.IALLOT == rights_with_calls)
    wanted = std::min(wanted, zor.farm(farm).water_call);
  // A negative wish goes back unchanged and leaves the diversion alone.
  if (wanted < 0) return wanted;
  // A settled farm changes no diversion any more. It gets the least of its wish, its right and
  // what reaches the gate beyond the older farms' share.
  if (water.is_settled)
    return std::min(
        {wanted, water.right,
         std::max(water_at_head_gate(sfr, zor, farm) - water_of_older(sfr, zor, farm), 0.0)});
  // The flows don't show the last change yet, so no further farm is decided on them.
  if (zor.open.waits_for_streams()) return 0;

  const int gate = zor.farm(farm).head_gate, segment = sfr.reach(gate).segment;
  Segment& canal = sfr.segment(segment);
  const bool can_change = is_diversion(sfr, segment);
  Decision d{farm,
             gate,
             segment,
             canal.input.SEGSRC,
             canal.source_flow,
             river_below(canal),
             water.QSTRMIN,
             0,
             canal.inflow,
             0,
             0,
             0};
  d.arriving = water_at_head_gate(sfr, zor, farm);
  d.passed = water_of_older(sfr, zor, farm);
  d.wanted = wanted + d.passed;
  // The tolerance grows with the flow, so that rounding in large numbers doesn't start another
  // run: for 5E9 it is at least 5.
  const double PCLOSE = std::max(zor.settings.PCLOSE, 1E-9 * d.wanted);
  const bool is_protected = water.QSTRMIN > PCLOSE;
  // With 20 diverted, 8 left in the river and a minimum of 5, the limit is 23. If just 3 are left,
  // it falls to 18.
  d.limit = canal.diverted_flow + (is_protected ? river_below(canal) - water.QSTRMIN : 0);
  const PriorReport report(zor, d, PERNUM, STEPNUM);

  const double more = d.wanted - d.arriving;
  // Without a minimum, the limit is what the canal gets now. A canal that asked for 30 and got 20
  // has emptied its source, and asking for more is useless.
  const bool can_rise = d.asked <= d.limit + (is_protected ? -PCLOSE : PCLOSE);
  const bool can_fall = std::min(d.asked, canal.diverted_flow) > PCLOSE;
  if (can_change && ((more > PCLOSE && can_rise) || (more < -PCLOSE && can_fall))) {
    // Starts from what was really diverted if that is less than asked. Asked 30, got 20 and 5 too
    // many at the gate: the new request is 15, not 25.
    d.asked = std::max(std::min(d.asked, canal.diverted_flow) + more, 0.0);
    if (is_protected) d.asked = std::min(d.asked, std::max(d.limit, 0.0));
    canal.inflow = d.asked;
    zor.open.begin_anew(NewStart::changed_diversion);
    report.decide(d, 0, d.arriving - d.passed, "  CUMULATE PDIV", "EXIT & APPLY NEW PDIV RATES");
    // The farm stays open and is decided again once the streams have run with the new inflow.
    return 0;
  }
  water.is_settled = true;
  // std::clamp needs an upper bound that isn't below the lower one; the early return for negative
  // wishes sees to that.
  water.right = std::clamp(d.arriving - d.passed, 0.0, wanted);
  report.decide(
      d, water.right, water.right, "       SOLUTION",
      std::fabs(more) > PCLOSE ? "EXCEEDANCE:  PDIV > ADIV" : "CONVERGENCE: (RDEL-Qin)<=PCLOSE");
  protect_river(sfr, zor, farm);
  return water.right;
}

void release_water(ZORDATA& zor, double released) {
  if (released <= zor.settings.PCLOSE) return;
  zor.open.begin_anew(NewStart::released_water);
}

void move_to_older_rights(SFRDATA& sfr, ZORDATA& zor) {
  for (int older = 1; older <= zor.settings.NFARM; ++older) {
    const int canal = canal_of(sfr, zor, older);
    if (!is_diversion(sfr, canal)) continue;
    Supply& receiver = zor.water(older).supply;
    // What may still be taken from the river here without touching the minimum kept for older
    // farms.
    double left = river_below(sfr.segment(canal)) - std::max(zor.water(older).QSTRMIN, 0.0);
    if (zor.settings.IALLOT == rights_with_calls)
      left = std::min(left, zor.farm(older).water_call - receiver.routed);
    for (int younger = older + 1; younger <= zor.settings.NFARM; ++younger) {
      const int other = canal_of(sfr, zor, younger);
      Supply& giver = zor.water(younger).supply;
      // The giver must already pump, as it has to replace the canal water from its wells.
      if (other == canal || !is_diversion(sfr, other) || giver.pumping <= 0) continue;
      const double moved = std::min({giver.routed, receiver.pumping, left});
      if (moved <= zor.settings.PCLOSE) continue;
      sfr.segment(canal).inflow += moved;
      sfr.segment(other).inflow -= moved;
      // Routed water is set to the changed right, so the two agree afterwards. With 40 routed to
      // the giver, 25 pumped by the receiver and 10 left in the river, 10 move: the receiver then
      // pumps 15, and the giver 10 more than before.
      receiver.routed = zor.water(older).right += moved;
      giver.routed = zor.water(younger).right -= moved;
      receiver.pumping -= moved;
      giver.pumping += moved;
      left -= moved;
    }
  }
}
