// The water in one reach: how deep it stands, what passes the streambed, who gets how much of it,
// and how long a flood takes.

#include <algorithm>

#include "streams/gwf2sfr7_steps.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

/// Halfway down a reach the channel carries the mean of what enters and what leaves:
///   flow(depth) = 1/2 (inflow + outflow(depth))
struct ReachBalance {
  double inflow, runoff;
  double net_rain;       ///< for a unit of width
  double conductance;    ///< of the streambed, for a unit of wetted perimeter
  double balance_depth;  ///< the depth at which no water passes the bed
  double most_leakage;

  /// What passes the streambed, and how fast that grows with the depth.
  Mismatch leakage(const ChannelWater& water) const {
    const double excess = water.depth - balance_depth;
    const double flow = conductance * water.perimeter * excess;
    if (flow > most_leakage) return {most_leakage, 0};
    return {flow, conductance * (water.perimeter + water.perimeter_slope * excess)};
  }
  double outflow(const ChannelWater& water) const {
    return inflow + runoff + net_rain * water.width - leakage(water).value;
  }
  Mismatch operator()(const ChannelWater& water) const {
    const double leaving = outflow(water);
    if (leaving <= 0) return {water.flow - 0.5 * inflow, water.flow_slope};
    const double slope = net_rain * water.width_slope - leakage(water).slope;
    return {water.flow - 0.5 * (inflow + leaving), water.flow_slope - 0.5 * slope};
  }
  /// How strongly the leakage answers the head, over the streambed's conductance: where more water
  /// enters the stream it also gets deeper and wider. In a reach that is nearly dry it does so as
  /// fast as the head rises.
  double answer(const ChannelWater& water) const {
    constexpr double MOST = 10;  // next to a leap of the depth
    const double slope = (*this)(water).slope;
    if (outflow(water) <= 0 || slope <= 0) return 1;
    const double with_head = 2 * water.flow_slope / (conductance * water.perimeter);
    return std::clamp(1 - 0.5 * leakage(water).slope / slope, 0.0, std::max(MOST, with_head));
  }
};

void warn_of_depth(const Reach& reach, double error) {
  list_line();
  list_warning("     *** WARNING *** SFR FAILED TO CONVERGE FOR SEGMENT", integer(reach.segment, 7),
               " REACH NO.", integer(reach.number, 7), " LAST ITERATION", exponent(error, 21, 10));
}

/// A reach holds the mean of the cross-sections at its ends.
double volume_between(const Reach& reach, const ChannelWater& upper, const ChannelWater& lower) {
  return 0.5 * reach.length * (upper.depth * upper.width + lower.depth * lower.width);
}

}  // namespace

void find_water(const SFRDATA& sfr, const Segment& segment, const Reach& reach, double inflow,
                double most_leakage, ReachWater& water) {
  const DepthMethod method = segment.shape.method();
  const bool fixed_width = method <= wide_channel;
  const double runoff = reach.runoff + reach.uzf_runoff;
  const double net_rain = (reach.precipitation - reach.evaporation) * reach.length;
  const double conductance =
      reach.exchanges ? reach.conductivity * reach.length / reach.thickness : 0;
  const double balance_depth = std::max(reach.head, reach.bottom) - reach.top;
  const bool gains = reach.exchanges && balance_depth > 0;
  const bool dry = inflow + runoff + (fixed_width ? net_rain * reach.width : 0) <= 0;

  double perimeter = fixed_width ? reach.width : 0, answer = 1;
  if (method == given_depth || (dry && !gains)) {
    water.depth = dry ? 0 : reach.depth;
    water.width = fixed_width ? reach.width : segment.shape.dry_width();
  } else {
    double error = 0;
    // A withdrawal may empty the middle of the reach, but takes nothing there of what enters
    // through the bed: else a bed that is narrow at its lowest point would stay dry, and gain
    // nothing.
    const double counted_runoff = std::max(runoff, -2 * inflow);
    const ReachBalance balance{inflow,      counted_runoff, net_rain,
                               conductance, balance_depth,  most_leakage};
    const ChannelWater found =
        Channel(segment.shape, reach.width, reach.slope).solve(balance, water.depth, error);
    if (error > double(sfr.DLEAK)) warn_of_depth(reach, error);
    water.depth = found.depth;
    water.width = found.width;
    perimeter = found.perimeter;
    answer = balance.answer(found);
  }
  water.conductance = conductance * perimeter;
  // A dry channel that narrows downwards loses nothing, and gains from its whole width.
  const double gaining = perimeter > 0 ? water.conductance : conductance * water.width;
  const double slope = answer * gaining, leakage = gaining * (water.depth - balance_depth);
  water.bed = {{slope, leakage + slope * (balance_depth + reach.top)},
               reach.bottom,
               perimeter > 0 ? most_leakage : 0};
  water.leakage = water.bed.term(reach.head);
}

ReachFlows share_out(const Reach& reach, const ReachWater& water, double inflow) {
  ReachFlows flows;
  const double area = reach.length * water.width;
  const double leakage = water.leakage.flow(reach.head);
  flows.inflow = inflow;
  flows.precipitation = reach.precipitation * area;
  double left = inflow + reach.uzf_runoff + flows.precipitation + std::max(reach.runoff, 0.0) -
                std::min(leakage, 0.0);
  const auto take = [&left](double demand) {
    const double taken = std::min(demand, left);
    left -= taken;
    return taken;
  };
  flows.evaporation = take(reach.evaporation * area);
  flows.runoff = reach.runoff >= 0 ? reach.runoff : -take(-reach.runoff);
  flows.leakage = leakage > 0 ? take(leakage) : leakage;
  flows.outflow = left;
  flows.depth = water.depth;
  flows.stage = reach.top + water.depth;
  flows.width = water.width;
  flows.conductance = water.conductance;
  if (reach.exchanges) flows.head_difference = flows.stage - std::max(reach.head, reach.bottom);
  return flows;
}

// --- Floods take their time ---

ChannelStorage steady_storage(const Segment& segment, const Reach& reach, const ReachFlows& flows) {
  if (segment.shape.method() == given_depth) return {};
  const Channel channel(segment.shape, reach.width, reach.slope);
  const double volume = volume_between(reach, channel.carrying(flows.inflow, flows.depth),
                                       channel.carrying(flows.outflow, flows.depth));
  return {volume, flows.outflow};
}

// The water in the channel balances:
//   volume + period x passing flow = old volume + period x (inflow + what it gains on the way)
// The passing flow is the weighted mean of the outflows before and now. The one before counts only
// as far as what the channel holds and gains could sustain it through the period. Where even an
// outflow of 0 is too much, the channel keeps what is left of the equation.
PassingFlow route(const SFRDATA& sfr, const Segment& segment, const Reach& reach,
                  const ReachFlows& flows, double inflow_at_end, double period,
                  ChannelStorage& storage) {
  const double on_hand = storage.volume + period * flows.outflow;
  if (segment.shape.method() == given_depth) {
    storage = {};
    return {on_hand / period, on_hand / period};
  }
  const double weight = double(sfr.ROUTWT);
  const double passed = (1 - weight) * std::min(storage.outflow, on_hand / period);
  const Channel channel(segment.shape, reach.width, reach.slope);
  const double at_lower_end =
      on_hand - period * passed -
      volume_between(reach, channel.carrying(inflow_at_end, flows.depth), {});
  const auto balance = [&](const ChannelWater& water) {
    const double area_slope = water.width + water.depth * water.width_slope;
    return Mismatch{volume_between(reach, {}, water) + period * weight * water.flow - at_lower_end,
                    0.5 * reach.length * area_slope + period * weight * water.flow_slope};
  };
  double error = 0;
  const ChannelWater lower =
      at_lower_end > 0 ? channel.solve(balance, flows.depth, error) : ChannelWater{};
  if (error * lower.flow_slope > double(sfr.ROUTFLTOL))
    list_line(" Non-convergence in ROUTE_CHAN", integer(reach.segment, 7), integer(reach.number, 7),
              exponent(error * lower.flow_slope, 21, 10));
  const double passing = passed + weight * lower.flow;
  storage = {on_hand - period * passing, lower.flow};
  return {passing, lower.flow};
}
