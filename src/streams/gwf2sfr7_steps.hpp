// The steps that the files of the streams share.
#pragma once

#include <functional>
#include <vector>

#include "streams/gwf2sfr7.hpp"

// --- Input ---

void read_period_record(int unit, SFRDATA& sfr, bool first_period);
void read_segments(int unit, SFRDATA& sfr, int count, bool first_period);
/// Reads segment records of a parameter, or of one of its instances.
void read_parameter_rows(int unit, SFRDATA& sfr, int first, int count);
void print_segments(const std::vector<ParameterRow>& rows, bool are_parameters, bool first_period);

// --- A reach ---

/// Finds the depth of the water, and what passes the streambed at any head. `water` holds what was
/// found the last time.
void find_water(const SFRDATA& sfr, const Segment& segment, const Reach& reach, double inflow,
                double most_leakage, ReachWater& water);
/// Shares out what a reach has: evaporation comes first, then withdrawals, then leakage.
ReachFlows share_out(const Reach& reach, const ReachWater& water, double inflow);
/// What a steady flow leaves in the channel; routing begins with it.
ChannelStorage steady_storage(const Segment& segment, const Reach& reach, const ReachFlows& flows);
/// The outflow of a routing sub-step. `flows` has the one that would leave if floods took no time.
PassingFlow route(const SFRDATA& sfr, const Segment& segment, const Reach& reach,
                  const ReachFlows& flows, double inflow_at_end, double period,
                  ChannelStorage& storage);

// --- The network ---

/// Finds the cell beneath a reach that exchanges water with it.
void find_aquifer(const GRIDDATA& grid, Reach& reach);
/// What the streams run for: to find their water for the equations; to compare that with what runs
/// at the new heads; for the budget. The last two keep the water that was found.
enum class PassAim { formulate, compare, budget };
/// Sends the water down the network, in as many sub-steps as the period needs.
void run_streams(PassAim aim, int KPERIOD, const LakesForStreams& lakes,
                 const std::function<void(int step, int steps)>& after_sub_step);

// --- Soil ---

bool has_soil(const SFRDATA& sfr, int reach);
/// Water that never leaves the soil, from its content when saturated.
double residual_content(const GRIDDATA& grid, const Reach& reach, double saturated);
void prepare_soil(int unit, const GRIDDATA& grid, SFRDATA& sfr);
/// The most that may leak into the soil beneath a reach; no limit if the bed touches ground water.
double most_seepage(const SFRDATA& sfr, int reach);
/// The rate that would reach the water table after this period. Changes nothing.
double try_soil(SFRDATA& sfr, int reach, double period);
/// Moves the water in the soil through the period.
void pass_soil(SFRDATA& sfr, int reach, double period);
/// In a steady period the seepage passes the soil at once, and fills it.
void fill_soil(SFRDATA& sfr, int reach);
