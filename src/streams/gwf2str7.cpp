/*
 * Lets water run down the segments, finds what seeps through each bed, and hands that to the
 * cells' equations and to the budget. `run_streams` is the shared pass: it walks `network.order`,
 * so that feeders and sources come first except where a ring is closed, and asks the function it
 * was given for each leakage. The formulate step sets stage, bed and term from the heads; the
 * imbalance and budget steps use those beds and terms at the new heads and so need a formulate
 * pass before them. Flows stay in STRDATA between passes, which lets a ring settle.
 */
#include "streams/gwf2str7.hpp"

#include <algorithm>
#include <cmath>
#include <string>

#include "streams/channel.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"

namespace {

// Picks one of three origins: a diverted flow, a given flow, or the sum of the tributaries'
// outflows. A tributary on a late link runs after this segment, so its outflow here is that of the
// pass before.
double inflow_of(const STRDATA& str, int segment) {
  const StrSegment& own = str.segments[std::size_t(segment)];
  if (own.source > 0) return own.diverted;
  if (str.has_given_flow(own)) return double(str.reaches[std::size_t(own.first)].given_flow);
  double flow = 0;
  for (const int tributary : str.network.feeders(segment))
    flow += str.segments[std::size_t(tributary)].outflow;
  return flow;
}

/// Takes the diversions out of a segment's flow and returns what is left. Each of them gets all
/// that it asks for, or nothing.
double divert(STRDATA& str, int segment, double flow) {
  // Lower segment numbers are served first, and one that gets nothing leaves the flow to the next.
  // With a flow of 10 and demands of 6, 5 and 4, the first gets 6, the second 0 because 4 is left,
  // and the third 4.
  for (const int d : str.network.diversions(segment)) {
    StrSegment& diversion = str.segments[std::size_t(d)];
    const auto asked = double(str.reaches[std::size_t(diversion.first)].given_flow);
    diversion.diverted = asked <= flow ? asked : 0;
    flow -= diversion.diverted;
  }
  return flow;
}

/// Lets the water run down all segments; `leakage_of` tells what a reach loses of its inflow.
template <class Leakage>
void run_streams(STRDATA& str, Leakage leakage_of) {
  str.largest_change = 0;
  for (const int s : str.network.order) {
    StrSegment& segment = str.segments[std::size_t(s)];
    // Without reaches there is no first reach to take an inflow from; the segment's outflow stays
    // 0.
    if (segment.empty()) continue;
    double flow = inflow_of(str, s);
    for (int l = segment.first; l <= segment.last; ++l) {
      StrReach& reach = str.reaches[std::size_t(l)];
      reach.inflow = flow;
      reach.leakage = leakage_of(reach);
      reach.outflow = flow -= reach.leakage;
    }
    flow = divert(str, s, flow);
    const double change = std::abs(flow - segment.outflow), most = std::max(flow, segment.outflow);
    // Multiplying in place of dividing keeps out 0 / 0 when the segment was dry and still is. An
    // outflow that goes from 8 to 10 counts as 2 / 10 = 0.2.
    if (change > str.largest_change * most) {
      str.largest_change = change / most;
      str.changed_segment = s;
    }
    // The last reach's outflow is replaced too, so it excludes what was diverted at the segment's
    // end.
    segment.outflow = str.reaches[std::size_t(segment.last)].outflow = flow;
  }
}

/// Lets the water run with the terms that the equations hold.
void run_at_new_heads(STRDATA& str, const GRIDDATA& grid) {
  const View1<const double> HNEW = grid.HNEW.flat();
  run_streams(str, [&](const StrReach& reach) {
    // The term stems from an earlier inflow; the cap keeps a reach from losing more than reaches
    // it now.
    return std::min(reach.term.flow(HNEW(reach.cell)), reach.inflow);
  });
}

/// The depth at which a reach carries the mean of what enters and leaves it, by Manning's formula.
double depth_of(const StrReach& reach, double leakage) {
  // The outflow is inflow - leakage, so the mean is inflow - leakage / 2: with 10 in and 4 lost,
  // 8. As leakage is never above inflow, the power never gets a negative number.
  return std::pow(reach.friction * (reach.inflow - leakage / 2), 0.6);
}

/// The same where the leakage grows with the depth: it is conductance x (depth + fall).
double depth_with_leakage(const StrReach& reach, double conductance, double fall) {
  static const ChannelShape MANNING = ChannelShape::wide(1);
  const double without_depth = reach.inflow - conductance * fall / 2;
  // A friction of 0 would be divided by below. If the fall alone uses up the mean flow, no depth
  // above 0 solves the balance.
  if (reach.friction <= 0 || without_depth <= 0) return 0;
  const auto balance = [=](const ChannelWater& water) {
    return Mismatch{water.flow + conductance * water.depth / 2 - without_depth,
                    water.flow_slope + conductance / 2};
  };
  double error = 0;
  return Channel(MANNING, 1 / reach.friction, 1)
      .solve(balance, reach.stage - double(reach.top), error)
      .depth;
}

/// Finds a reach's stage and what seeps out of it: no more than enters it. A reach that nothing
/// enters may gain water; its stage then counts as that of the bed's top.
double find_leakage(StrReach& reach, bool computes_stage, double conductance, double head) {
  const auto top = double(reach.top), bottom = double(reach.bottom);
  const bool is_dry = reach.inflow <= 0;
  if (computes_stage && !is_dry)
    reach.stage = top + depth_with_leakage(reach, conductance, top - std::max(head, bottom));
  // A dry reach can't leak, but the head may stand above the bed's top and feed it, so the top
  // serves as its level.
  const double stage = is_dry ? top : reach.stage;
  reach.bed = {{conductance, conductance * stage}, bottom};
  reach.bed.available = reach.inflow;
  reach.term = reach.bed.term(head);
  const double leakage = reach.bed.flow(head);
  // `flow` returns the available water itself when that is the limit, so the exact comparison
  // holds. The solved depth assumed unlimited seepage and is found again: a reach that loses all
  // of 5 carries 2.5 on average.
  const bool is_used_up = leakage == reach.inflow;
  if (computes_stage && (is_dry || is_used_up)) reach.stage = top + depth_of(reach, leakage);
  return leakage;
}

// --- Output ---

void save_outflows(const STRDATA& str, int KSTEP, int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  FlowReport report("STREAM FLOW OUT ", std::max(str.STRCBFLOW, 0), KSTEP, KPERIOD,
                    CompactForm::array);
  for (const StrReach& reach : str.reaches)
    if (grid.IBOUND.flat()(reach.cell) > 0) report.add_to_array(reach.cell, reach.outflow);
  report.save_array();
}

void list_flows(const STRDATA& str) {
  const bool with_stage = str.ISTRCALC > 0;
  list_line();
  list_line(
      "            LAYER      ROW     COLUMN     STREAM    REACH      FLOW INTO     FLOW INTO"
      "     FLOW OUT OF",
      with_stage ? "     HEAD IN" : "");
  list_line(blanks(42), "NUMBER    NUMBER    STREAM REACH    AQUIFER      STREAM REACH",
            with_stage ? "     STREAM" : "");
  list_line();
  list_line();
  for (const StrReach& reach : str.reaches) {
    const Cell cell = current<GRIDDATA>().cell_at(reach.cell);
    list_line("      ", integer(cell.layer, 10), integer(cell.row, 10), integer(cell.column, 10),
              integer(reach.segment, 10), integer(reach.number, 10), "    ",
              exponent_unscaled(reach.inflow, 14, 7), " ", exponent_unscaled(reach.leakage, 14, 7),
              " ", exponent_unscaled(reach.outflow, 14, 7),
              with_stage ? "  " + std::string(fixed(reach.stage, 9, 2)) : "");
  }
}

}  // namespace

void GWF2STR7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  STRDATA& str = select<STRDATA>(GRIDNUM);
  const View1<const int> IBOUND = grid.IBOUND.flat();
  const View1<const double> HNEW = grid.HNEW.flat();
  run_streams(str, [&](StrReach& reach) {
    // Without conductance, a reach in a cell that isn't active passes all its water on.
    const double conductance = IBOUND(reach.cell) > 0 ? double(reach.conductance) : 0;
    return find_leakage(reach, str.ISTRCALC > 0, conductance, HNEW(reach.cell));
  });
  for (const StrReach& reach : str.reaches) {
    add_term(grid, reach.cell, reach.term);
    reach.bed.tell_bend(grid, reach.cell, reach.term);
  }
}

Imbalance GWF2STR7IMBALANCE(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  STRDATA& str = select<STRDATA>(GRIDNUM);
  // This must be looked at before the next pass, which overwrites `largest_change`.
  if (!str.network.late_links.empty() && str.largest_change > Imbalance::AT_REST)
    return {str.largest_change, "STREAM SEGMENT " + std::to_string(str.changed_segment)};
  run_at_new_heads(str, grid);
  WaitingWater waiting;
  // Each bed still holds the water that was available when the equations were made, while `inflow`
  // is now that at the new heads. The difference in leakage is what the equations have yet to
  // learn.
  for (const StrReach& reach : str.reaches)
    waiting.note(reach.segment, reach.inflow,
                 reach.bed.error(grid.HNEW.flat()(reach.cell), reach.inflow));
  return waiting.imbalance();
}

void GWF2STR7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  STRDATA& str = select<STRDATA>(GRIDNUM);
  // Flows are found again at the final heads with the terms of the equations, so that the budget
  // agrees with what was solved.
  run_at_new_heads(str, grid);
  FlowReport report("  STREAM LEAKAGE", std::max(str.STRCBLEAK, 0), KSTEP, KPERIOD,
                    CompactForm::array);
  for (const StrReach& reach : str.reaches) report.add(reach.cell, reach.leakage);
  if (!str.reaches.empty()) report.save_array();
  report.book();
  save_outflows(str, KSTEP, KPERIOD);
  if (str.STRCBLEAK < 0 && select<BASDATA>(GRIDNUM).ICBCFL > 0 && str.ISTRPRT <= 0) list_flows(str);
}
