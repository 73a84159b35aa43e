// The way of the water. A pass goes through the segments in the order in which water runs: each
// takes its inflow, its reaches lose and gain on the way, and what diverts from its end is settled.
// Both stages run the same pass. The formulate stage finds the depth of the water in each reach and
// with it the leakage at any head; the budget stage keeps both and asks for the flow at the new
// head.

#include <algorithm>
#include <cmath>

#include "streams/gwf2sfr7_steps.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

// --- From segment to segment ---

void warn_of_inflow(int segment) {
  list_warning("*** WARNING *** FLOW INTO TRIBUTARY STREAM SEGMENT No. ", integer(segment, 6),
               " WAS NEGATIVE; FLOWIN RE-SET = 0.0");
}

/// Only floods that take their time need more than one.
int sub_steps(const SFRDATA& sfr, bool is_steady) {
  return sfr.ITRANROUT > 0 && !is_steady ? sfr.NROUTSTEP : 1;
}

struct PassKind {
  PassAim aim = PassAim::formulate;
  bool floods_take_time = false;
  int steps = 1;
  double period = 0;  ///< of a sub-step
};

/// One pass of either stage. In each routing sub-step the water runs through the whole network.
class Pass {
 public:
  Pass(const GRIDDATA& grid, SFRDATA& sfr, const PassKind& kind)
      : grid_(grid), sfr_(sfr), kind_(kind) {}

  void run(int step) {
    step_ = step;
    for (const int n : sfr_.network.order) {
      PassingFlow flow = inflow_of(n);
      const Segment& segment = sfr_.segment(n);
      for (int i = 0; i < segment.reaches; ++i)
        flow = run_through(segment, segment.first_reach + i, flow);
      hand_on(n, flow);
    }
  }

 private:
  SegmentFlow& passed(int n) {
    return sfr_.passed[std::size_t(step_ - 1) * sfr_.segments.size() + std::size_t(n - 1)];
  }
  ReachWater& water_of(int r) {
    return sfr_.waters[std::size_t(step_ - 1) * sfr_.reaches.size() + std::size_t(r - 1)];
  }
  /// Adds a sub-step's value to the mean over the time step.
  void average(double& mean, double value) const {
    mean = (step_ == 1 ? 0 : mean) + value / kind_.steps;
  }

  PassingFlow inflow_of(int n);
  PassingFlow run_through(const Segment& segment, int r, PassingFlow inflow);
  ReachFlows flows_of(const Segment& segment, int r, double inflow);
  PassingFlow hold_back(const Segment& segment, int r, const ReachFlows& flows,
                        double inflow_at_end);
  void keep(const Segment& segment, int r, const ReachFlows& flows);
  void add_to_means(Reach& reach, const ReachFlows& flows, const BoundaryTerm& leakage) const;
  void hand_on(int n, PassingFlow flow);

  const GRIDDATA& grid_;
  SFRDATA& sfr_;
  PassKind kind_;
  int step_ = 1;
};

void Pass::add_to_means(Reach& reach, const ReachFlows& flows, const BoundaryTerm& leakage) const {
  constexpr double ReachFlows::*ALL[] = {
      &ReachFlows::inflow,        &ReachFlows::outflow,        &ReachFlows::runoff,
      &ReachFlows::precipitation, &ReachFlows::evaporation,    &ReachFlows::leakage,
      &ReachFlows::stage,         &ReachFlows::depth,          &ReachFlows::width,
      &ReachFlows::conductance,   &ReachFlows::head_difference};
  for (double ReachFlows::*const value : ALL) average(reach.mean.*value, flows.*value);
  average(reach.leakage.conductance, leakage.conductance);
  average(reach.leakage.inflow, leakage.inflow);
}

/// Water from the segment's source, and from its tributaries.
PassingFlow Pass::inflow_of(int n) {
  const Segment& segment = sfr_.segment(n);
  const int source = segment.input.SEGSRC;
  const double own = source < 0 ? segment.lake_inflow() : segment.inflow;
  PassingFlow flow{own, own};
  if (source > 0) flow = source <= sfr_.NSS ? passed(n).diverted : PassingFlow{};
  for (const int feeder : sfr_.network.feeders(n)) {
    flow.mean += passed(feeder).outflow.mean;
    flow.end += passed(feeder).outflow.end;
  }
  if (flow.mean < 0 && kind_.aim == PassAim::budget && step_ == 1) warn_of_inflow(n);
  return {std::max(flow.mean, 0.0), std::max(flow.end, 0.0)};
}

/// What a reach does with the water that enters it.
PassingFlow Pass::run_through(const Segment& segment, int r, PassingFlow inflow) {
  Reach& reach = sfr_.reach(r);
  if (step_ == 1) find_aquifer(grid_, reach);
  ReachFlows flows = flows_of(segment, r, inflow.mean);
  const PassingFlow outflow = hold_back(segment, r, flows, inflow.end);
  flows.outflow = outflow.mean;
  flows.inflow_at_end = inflow.end;
  flows.outflow_at_end = outflow.end;
  keep(segment, r, flows);
  return outflow;
}

/// The formulate stage finds the water in a reach; the budget stage keeps to it.
ReachFlows Pass::flows_of(const Segment& segment, int r, double inflow) {
  const Reach& reach = sfr_.reach(r);
  ReachWater& water = water_of(r);
  if (kind_.aim != PassAim::formulate) {
    const ReachFlows flows = share_out(reach, water, inflow);
    average(sfr_.reach(r).waits, water.bed.error(reach.head, flows.left_for_leakage()));
    return flows;
  }
  find_water(sfr_, segment, reach, inflow, most_seepage(sfr_, r), water);
  const ReachFlows flows = share_out(reach, water, inflow);
  water.bed.available = flows.left_for_leakage();
  water.leakage = water.bed.term(reach.head);
  return flows;
}

/// The outflow of a reach: what its flows leave, later where floods take their time.
PassingFlow Pass::hold_back(const Segment& segment, int r, const ReachFlows& flows,
                            double inflow_at_end) {
  if (!kind_.floods_take_time) return {flows.outflow, flows.outflow};
  ChannelStorage& storage = sfr_.routed[std::size_t(r - 1)];
  if (step_ == 1) storage = sfr_.stored[std::size_t(r - 1)];
  return route(sfr_, segment, sfr_.reach(r), flows, inflow_at_end, kind_.period, storage);
}

/// What later stages and steps know of a reach's flows.
void Pass::keep(const Segment& segment, int r, const ReachFlows& flows) {
  Reach& reach = sfr_.reach(r);
  const BoundaryTerm& leakage = water_of(r).leakage;
  reach.least_inflow = step_ == 1 ? flows.inflow : std::min(reach.least_inflow, flows.inflow);
  if (kind_.steps == 1) {
    reach.mean = flows;
    reach.leakage = leakage;
  } else {
    add_to_means(reach, flows, leakage);
  }
  if (kind_.aim != PassAim::budget) return;
  reach.now = flows;
  if (!kind_.floods_take_time && !sfr_.routed.empty())
    sfr_.routed[std::size_t(r - 1)] = steady_storage(segment, reach, flows);
}

/// Settles what is diverted from a segment's end, in the order of the diversions' numbers.
void Pass::hand_on(int n, PassingFlow flow) {
  for (const int d : sfr_.network.diversions(n)) {
    Segment& diversion = sfr_.segment(d);
    const auto diverted = [&](double available) {
      return SGWF2SFR7DIVERT(diversion.input.IPRIOR, available, diversion.inflow);
    };
    diversion.source_flow = flow.mean;
    passed(d).diverted = {diverted(flow.mean), diverted(flow.end)};
    diversion.source_flow_at_end = flow.end;
    diversion.diverted_flow = passed(d).diverted.mean;
    diversion.diverted_flow_at_end = passed(d).diverted.end;
    average(diversion.DIVQ, diversion.diverted_flow);
    flow.mean -= diversion.diverted_flow;
    flow.end -= passed(d).diverted.end;
  }
  Segment& segment = sfr_.segment(n);
  passed(n).outflow = flow;
  average(segment.SEGQOUT, flow.mean);
  if (segment.input.SEGOUT < 0) segment.SEGTOLAKE = segment.SEGQOUT;
}

// --- Lakes ---

void warn_of_lake_outflow(int n, int lake, Segment& segment) {
  if (segment.inflow < 0) {
    list_line();
    list_warning("     *** WARNING *** NEGATIVE LAKE OUTFLOW NOT ALLOWED; SEG = ", integer(n, 6));
    list_line(blanks(10), "CODE WILL ASSUME FLOW = 0.0");
    segment.inflow = 0;  // one warning a stress period is enough
  } else if (segment.LKOUTSPEC < segment.inflow) {
    list_warning(
        "*** WARNING *** SPECIFIED OUTFLOW VOLUME FOR TIME STEP IS GREATER THAN VOLUME IN "
        "LAKE ",
        integer(lake, 5));
    list_line();
    list_line(" RATE HAS BEEN DECREASED TO ", exponent_unscaled(segment.LKOUTSPEC, 15, 7));
  }
}

/// Segments share what a lake can give, in the order of their numbers.
void take_from_lakes(SFRDATA& sfr, const LakesForStreams& lakes, bool is_budget) {
  std::vector<double> left;
  for (const LakeForStreams& lake : lakes.lakes) left.push_back(lake.most_outflow);
  for (int n = 1; n <= sfr.NSS; ++n) {
    Segment& segment = sfr.segment(n);
    segment.SEGTOLAKE = segment.LKOUTSPEC = 0;
    if (segment.input.SEGSRC >= 0 || left.empty()) continue;
    const int lake = -segment.input.SEGSRC;
    double& available = left[std::size_t(lake - 1)];
    segment.LKOUTSPEC = std::clamp(segment.inflow, 0.0, std::max(available, 0.0));
    available -= segment.LKOUTSPEC;
    if (is_budget) warn_of_lake_outflow(n, lake, segment);
  }
}

/// Before the lakes have been solved in a stress period, their outflows follow from the stages that
/// they begin with.
void start_lake_outflows(SFRDATA& sfr, const LakesForStreams& lakes) {
  for (int n = 1; n <= sfr.NSS; ++n) {
    Segment& segment = sfr.segment(n);
    if (segment.input.SEGSRC >= 0 || lakes.lakes.empty()) continue;
    const LakeForStreams& lake = lakes.lakes[std::size_t(-segment.input.SEGSRC - 1)];
    const double stage = (1 - lakes.THETA) * lake.old_stage + lakes.THETA * lake.stage;
    segment.LKOUTCALC = lake_outflow(sfr, n, stage).flow;
  }
}

// --- Rings ---

/// What runs along a link, as a tributary and as a diversion.
double flow_along(const SFRDATA& sfr, const StreamLink& link) {
  const Segment &from = sfr.segment(link.from), &to = sfr.segment(link.to);
  return (from.input.SEGOUT == link.to ? from.SEGQOUT : 0) +
         (to.input.SEGSRC == link.from ? to.DIVQ : 0);
}

/// What runs along late links was taken a pass ago.
Imbalance ring_imbalance(const SFRDATA& sfr) {
  Imbalance largest;
  for (std::size_t i = 0; i < sfr.late_flows.size(); ++i) {
    const StreamLink& link = sfr.network.late_links[i];
    const double taken = sfr.late_flows[i], now = flow_along(sfr, link);
    const double most = std::max(taken, now);
    if (most > 0 && std::fabs(now - taken) > largest.share * most)
      largest = {std::fabs(now - taken) / most, "STREAM SEGMENT " + std::to_string(link.from)};
  }
  return largest;
}

// --- Equations ---

/// Leakage enters the cell at once, or what the soil beneath the bed delivers in this time step.
void add_to_equations(GRIDDATA& grid, SFRDATA& sfr, bool is_steady, double DELT) {
  const int steps = sub_steps(sfr, is_steady);
  for (int r = 1; r <= sfr.NSTRM; ++r) {
    Reach& reach = sfr.reach(r);
    if (!reach.exchanges) continue;
    const bool delayed = has_soil(sfr, r) && !is_steady;
    reach.seeps = has_soil(sfr, r) && reach.head < reach.bottom;
    if (!(delayed && reach.seeps)) add_term(grid, reach.aquifer_cell, reach.leakage);
    if (delayed) add_term(grid, reach.aquifer_cell, {0, try_soil(sfr, r, DELT)});
    for (int step = 0; step < steps; ++step) {
      const ReachWater& water = sfr.waters[std::size_t(step * sfr.NSTRM + r - 1)];
      water.bed.tell_bend(grid, reach.aquifer_cell, water.leakage, 1.0 / steps);
    }
  }
}

}  // namespace

double SGWF2SFR7DIVERT(int IPRIOR, double available, double asked) {
  asked = std::max(asked, 0.0);
  switch (IPRIOR) {
    case all_or_nothing:
      return asked <= available ? asked : 0;
    case fraction_of_flow:
      return available * std::min(asked, 1.0);
    case keep_minimum:
      return std::max(available - asked, 0.0);
    default:
      return std::min(asked, available);
  }
}

void find_aquifer(const GRIDDATA& grid, Reach& reach) {
  const View1<const int> IBOUND = grid.IBOUND.flat();
  int cell = reach.cell;
  while (cell <= grid.NCELLS && IBOUND(cell) == 0) cell += grid.NCOLS * grid.NROWS;
  reach.aquifer_cell = cell <= grid.NCELLS ? cell : reach.cell;
  reach.exchanges = IBOUND(reach.aquifer_cell) > 0;
  reach.head = grid.HNEW.flat()(reach.aquifer_cell);
}

void run_streams(PassAim aim, int KPERIOD, const LakesForStreams& lakes,
                 const std::function<void(int step, int steps)>& after_sub_step) {
  const GRIDDATA& grid = current<GRIDDATA>();
  SFRDATA& sfr = current<SFRDATA>();
  PassKind kind;
  kind.aim = aim;
  kind.floods_take_time = sfr.ITRANROUT > 0 && grid.SSFLAG(KPERIOD) == 0;
  kind.steps = sub_steps(sfr, grid.SSFLAG(KPERIOD) != 0);
  kind.period = double(current<BASDATA>().DELT) / kind.steps;
  take_from_lakes(sfr, lakes, aim == PassAim::budget);
  Pass pass(grid, sfr, kind);
  for (int step = 1; step <= kind.steps; ++step) {
    pass.run(step);
    if (after_sub_step) after_sub_step(step, kind.steps);
  }
}

void GWF2SFR7FORM(int KITERNO, int KSTEP, int KPERIOD, const LakesForStreams& lakes, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SFRDATA& sfr = select<SFRDATA>(GRIDNUM);
  if (KITERNO == 1 && KSTEP == 1) start_lake_outflows(sfr, lakes);
  sfr.late_flows.clear();
  for (const StreamLink& link : sfr.network.late_links)
    sfr.late_flows.push_back(flow_along(sfr, link));
  run_streams(PassAim::formulate, KPERIOD, lakes, {});
  add_to_equations(grid, sfr, grid.SSFLAG(KPERIOD) != 0, double(select<BASDATA>(GRIDNUM).DELT));
}

Imbalance GWF2SFR7IMBALANCE(int KPERIOD, const LakesForStreams& lakes, int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  SFRDATA& sfr = select<SFRDATA>(GRIDNUM);
  const Imbalance rings = ring_imbalance(sfr);
  if (!rings.is_at_rest()) return rings;
  run_streams(PassAim::compare, KPERIOD, lakes, {});
  WaitingWater waiting;
  for (const Reach& reach : sfr.reaches)
    waiting.note(reach.segment, reach.mean.inflow, reach.waits);
  return waiting.imbalance();
}
