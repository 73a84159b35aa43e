// What farms take from the streams and give back to them.
#pragma once

#include "farm/zordata.hpp"
#include "streams/gwf2sfr7.hpp"
#include "utilities/imbalance.hpp"

/// Notes what the streams' last pass counted with, before the farms ask for water anew.
void note_diverted_water(ZORDATA& zor);
/// What the farms at a reach could take in the streams' last pass.
double water_for_gates(const SFRDATA& sfr, const ZORDATA& zor, int gate);
/// The most that the height of the period allows a farm.
double allotment(const ZORDATA& zor, const Farm& farm, double period);

/// Tells the streams what runs off the farms and what they take.
void pass_to_streams(SFRDATA& sfr, const ZORDATA& zor);

/// A farm's canal water as the reach could give it.
double delivered_by_canal(const SFRDATA& sfr, const ZORDATA& zor, int farm);
/// Water that a farm doesn't miss: what rounding leaves of a need that is covered.
double negligible_water(const ZORDATA& zor, const Farm& farm);
/// Farms take what the streams carried in the pass before: how much that still changes, or is more
/// than the last pass carried.
Imbalance change_of_canal_water(const SFRDATA& sfr, const ZORDATA& zor);
