// Streams: water runs down a network of segments, which divide into reaches, one in each cell. On
// its way it takes up runoff and rain, evaporates, is diverted, and leaks through the streambed or
// gains water from the aquifer, whichever stands higher.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <functional>
#include <limits>
#include <vector>

#include "soil/kinematic_waves.hpp"
#include "streams/channel.hpp"
#include "streams/stream_network.hpp"
#include "streams/streambed.hpp"
#include "utilities/griddata.hpp"
#include "utilities/imbalance.hpp"

// --- What is read ---

/// One end of a segment. What lies between the ends follows a straight line.
struct SegmentEnd {
  float conductivity = 0, thickness = 0, top = 0;  ///< of the streambed
  float width = 0, depth = 0;                      ///< of the water
  float saturated = 0, initial = 0;                ///< water contents of the soil beneath
  float exponent = 0;                              ///< Brooks-Corey exponent of the soil
  float soil_conductivity = 0;                     ///< vertical, when saturated
};

/// A segment as the file gives it.
struct SegmentInput {
  int ICALC = 0;     ///< a DepthMethod
  int SEGOUT = 0;    ///< segment that gets the outflow; 0 for none, negative for a lake
  int SEGSRC = 0;    ///< segment that it diverts from; 0 for none, negative for a lake
  int IPRIOR = 0;    ///< how much it diverts: a DiversionRule
  float inflow = 0;  ///< specified inflow; of a diversion what it asks for
  float runoff = 0;  ///< into the whole segment; negative for a withdrawal
  float evaporation = 0, precipitation = 0;  ///< for a unit of area
  float channel_roughness = 0, bank_roughness = 0;
  float CDPTH = 0, FDPTH = 0, AWDTH = 0, BWDTH = 0;
  SegmentEnd upper, lower;
  std::array<float, 8> X{}, Z{};             ///< of the cross-section's points
  std::vector<float> flows, depths, widths;  ///< of the rating table

  /// A value at this part of the way from the upper end to the lower one.
  double between(float SegmentEnd::*value, double part) const {
    return double(upper.*value) + (double(lower.*value) - double(upper.*value)) * part;
  }
};

enum DiversionRule : int {
  keep_minimum = -3,   ///< all but the flow asked for, which stays in the source
  fraction_of_flow,    ///< this fraction of what is there
  all_or_nothing,      ///< nothing if there is less than asked for
  as_much_as_there_is  ///< what is asked for, or all there is
};

// --- The network and its flows ---

/// Water in a reach. Rates are volumes.
struct ReachFlows {
  double inflow = 0, outflow = 0;
  double inflow_at_end = 0, outflow_at_end = 0;  ///< of the routing sub-step
  double runoff = 0;  ///< what the reach got of `Reach::runoff`: withdrawals end with the water
  double precipitation = 0, evaporation = 0;
  double leakage = 0;  ///< through the streambed; negative when the reach gains water
  double stage = 0, depth = 0, width = 0;
  double conductance = 0;      ///< of the streambed
  double head_difference = 0;  ///< between the stream and the water beneath its bed

  /// By all others that share what the reach has; as long as floods aren't held back.
  double left_for_leakage() const { return std::max(outflow + leakage, 0.0); }
  /// With the flows at the end of the sub-step, as records show them that name its time.
  ReachFlows at_end() const {
    ReachFlows flows = *this;
    flows.inflow = inflow_at_end;
    flows.outflow = outflow_at_end;
    return flows;
  }
};

/// The part of a segment within one cell.
struct Reach {
  int segment = 0, number = 0;  ///< its segment, and its place there, from 1
  int cell = 0;                 ///< number of the cell that it lies in
  double length = 0, slope = 0;
  double top = 0, bottom = 0, thickness = 0, conductivity = 0;  ///< of the streambed
  double width = 0, depth = 0;                                  ///< as far as they are given
  double evaporation = 0, precipitation = 0;                    ///< for a unit of area
  double runoff_share = 0;  ///< of the runoff that was read for the segment
  double runoff = 0;        ///< what applies; the farms change it. Negative for a withdrawal
  double uzf_runoff = 0;    ///< the unsaturated-zone package sets it in every iteration

  ReachFlows now;           ///< in the latest routing sub-step, for gages and hydrographs
  ReachFlows mean;          ///< over the time step, for all others
  double least_inflow = 0;  ///< in a routing sub-step: what a steady withdrawal can rely on

  int aquifer_cell = 0;    ///< the cell that exchanges water with the reach
  bool exchanges = false;  ///< whether that cell is active and its head free
  double head = 0;         ///< its head
  BoundaryTerm leakage;    ///< through the streambed at any head: the mean over the time step
  bool seeps = false;      ///< whether it enters soil above the water table
  double waits = 0;        ///< leakage that the equations lack, or have too much

  // The soil beneath the streambed, at the end of the time step
  double recharge = 0;        ///< rate that reaches the water table through the soil
  double storage = 0;         ///< volume above the residual content
  double storage_change = 0;  ///< rate

  /// Halfway down the reach.
  double midpoint_flow(const ReachFlows& flows) const {
    return flows.inflow + 0.5 * (flows.runoff + uzf_runoff + flows.precipitation -
                                 flows.evaporation - flows.leakage);
  }
  /// What enters the soil beneath the streambed.
  double seepage() const { return seeps ? mean.leakage : 0; }
  /// Hydraulic gradient across the streambed.
  double gradient(const ReachFlows& flows) const { return flows.head_difference / thickness; }
};

/// A column of soil beneath a reach.
struct SoilColumn {
  double area = 0;
  Profile profile;
};
/// The soil between the streambed and the water table.
struct ReachSoil {
  double saturated = 0, residual = 0, initial = 0;  ///< water contents
  double exponent = 0, conductivity = 0;
  double capacity = 0;  ///< the most that it lets through
  std::vector<SoilColumn> columns;
};

struct Segment {
  SegmentInput input;
  int definitions = 0;        ///< records of this stress period
  bool by_parameter = false;  ///< whether a parameter gave the last one
  int first_reach = 1, reaches = 0;
  double length = 0;
  double outlet = 0;  ///< top of the streambed at the upper end
  double inflow = 0;  ///< what applies of the specified inflow; the farms change it

  // Means over the time step
  double SEGQOUT = 0;    ///< outflow, without what was diverted
  double DIVQ = 0;       ///< what was diverted into this segment
  double SEGTOLAKE = 0;  ///< outflow into a lake
  double LKOUTSPEC = 0;  ///< specified outflow of the lake that feeds the segment
  double LKOUTCALC = 0;  ///< the outflow that follows from the lake's stage; the lakes set it

  // Of a diversion, in the latest sub-step
  double source_flow = 0;    ///< what its source carried when its turn came
  double diverted_flow = 0;  ///< what it took of that
  double source_flow_at_end = 0, diverted_flow_at_end = 0;  ///< the same for gages

  /// What a lake sends into the segment.
  double lake_inflow() const {
    return LKOUTSPEC > 0 || input.ICALC == given_depth ? LKOUTSPEC : LKOUTCALC;
  }

  ChannelShape shape;
};

/// A segment's record in the definition of a parameter, whose value multiplies the conductivities.
struct ParameterRow {
  int segment = 0;
  SegmentInput input;
};

/// What the formulate stage finds for a reach in a routing sub-step; the budget stage keeps to it.
struct ReachWater {
  double depth = 0, width = 0;
  double conductance = 0;  ///< of the streambed
  Streambed bed;
  BoundaryTerm leakage;  ///< through the streambed, near the head that it was found for
};
/// A flow during a routing sub-step: the mean, and the rate at its end.
struct PassingFlow {
  double mean = 0, end = 0;
};
/// What a channel holds while floods take their time.
struct ChannelStorage {
  double volume = 0;
  double outflow = 0;  ///< at the end of the last sub-step
};
struct SegmentFlow {
  PassingFlow outflow;   ///< without what is diverted
  PassingFlow diverted;  ///< into this segment
};

/// Water in the soil beneath the streams: volumes since the run began, and the rates of the step.
struct SoilBudget {
  struct Entry {
    double volume = 0, rate = 0;
  };
  Entry loss, storage, recharge;  ///< of the streams; gained by the soil; into the aquifer
};

struct SFRDATA {
  int NSS = 0;          ///< number of segments
  int NSTRM = 0;        ///< number of reaches
  int NSFRPAR = 0;      ///< number of parameters
  int ISFROPT = 0;      ///< where the properties of streambed and soil are read
  float MANNCONST = 0;  ///< constant of Manning's formula
  float DLEAK = 0;      ///< largest error of a depth that draws no warning
  int SFRCBUNIT = 0;    ///< of the leakage records; -1 to print the table of reaches
  int SFROUTUNIT = 0;   ///< of the table of reaches; negative: of the flow records
  int UZACTIVE = 0;     ///< 1 when water seeps through soil beneath the streambeds
  int NTRAIL = 1;       ///< waves that drain the soil when less water enters it
  int NUZCELLS = 1;     ///< columns of soil across a channel
  int ITRANROUT = 0;    ///< above 0 when floods take their time
  int NROUTSTEP = 1;    ///< routing sub-steps of a time step
  float ROUTWT = 1;     ///< weight of the new flows in a sub-step
  float ROUTFLTOL = 0;
  int NSEGREAD = 0;  ///< segments read for the period; negative to reuse the last ones
  int IRDFLG = 0;    ///< above 0 to print no segments; 2 or -2: diversions follow the land
  int IFLOWPRT = 0;  ///< above 0 to print no table of reaches
  int NPARACT = 0;   ///< parameters of the period

  std::vector<Reach> reaches;  ///< segment by segment
  std::vector<Segment> segments;
  std::vector<ParameterRow> parameter_rows;
  StreamNetwork network;
  std::vector<ReachWater> waters;   ///< of every reach, for each routing sub-step
  std::vector<SegmentFlow> passed;  ///< of every segment, for each routing sub-step

  std::vector<ChannelStorage> stored, routed;  ///< of every reach: after the last step, in this one
  std::vector<ReachSoil> soils;                ///< of every reach; none without UZACTIVE
  std::vector<double> late_flows;  ///< of the network's late links, as the last pass took them
  Profile trial;                   ///< a column's, within an outer iteration
  SoilBudget soil_budget;

  // Numbers count from 1.
  Reach& reach(int number) { return reaches[std::size_t(number - 1)]; }
  const Reach& reach(int number) const { return reaches[std::size_t(number - 1)]; }
  Segment& segment(int number) { return segments[std::size_t(number - 1)]; }
  const Segment& segment(int number) const { return segments[std::size_t(number - 1)]; }
  View1<Reach> reaches_of(const Segment& segment) {
    return {reaches.data() + segment.first_reach - 1, {Range(segment.reaches)}};
  }
};

// --- Neighbours ---

/// What the streams need to know of a lake.
struct LakeForStreams {
  double old_stage = 0;  ///< at the start of the time step
  double stage = 0;
  /// The rate that its specified outflows may take together: what the lake holds and gets in the
  /// time step. Without limit in a steady period, unless the lake is empty and gives what it gets.
  double most_outflow = std::numeric_limits<double>::infinity();
};
/// Empty without a lake package.
struct LakesForStreams {
  double THETA = 1;  ///< weight of the new stage
  std::vector<LakeForStreams> lakes;
};

struct LakeOutflow {
  double flow = 0;
  double slope = 0;  ///< against the stage
};
/// What runs from a lake at this stage into a segment that it feeds.
LakeOutflow lake_outflow(const SFRDATA& sfr, int segment, double stage);

/// What a diversion gets of the water that its source carries.
double SGWF2SFR7DIVERT(int IPRIOR, double available, double asked);

/// Called after each routing sub-step of the budget stage, with the time at its end. The reaches
/// hold its flows in `now`. `leakage_is_due` tells whether leakage is recorded or printed in this
/// step.
using AfterSubStep = std::function<void(double time, bool leakage_is_due)>;

/// A point of the soil beneath a reach.
struct SoilPoint {
  double depth = 0;  ///< below the streambed
  double average_content = 0, first_column_content = 0;
};
/// The soil's water contents at 20 depths down to the water table: all 0 beneath a reach that has
/// no soil above one. No points without UZACTIVE.
std::vector<SoilPoint> soil_profile(const SFRDATA& sfr, int reach);

// --- Stages ---

void GWF2SFR7AR(int GRIDNUM);
void GWF2SFR7RP(int KPERIOD, const LakesForStreams& lakes, int GRIDNUM);
void GWF2SFR7FORM(int KITERNO, int KSTEP, int KPERIOD, const LakesForStreams& lakes, int GRIDNUM);
/// Where water runs in a ring, a part of it is a pass late. And what reaches gain or lose at the
/// new heads may still have to run on to others. Tells how much that matters.
Imbalance GWF2SFR7IMBALANCE(int KPERIOD, const LakesForStreams& lakes, int GRIDNUM);
void SFR7BD(int KSTEP, int KPERIOD, const LakesForStreams& lakes,
            const AfterSubStep& after_sub_step, int GRIDNUM);
