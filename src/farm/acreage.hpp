// The acreage that pays best: how much of each field to irrigate, and from which source, so that
// the farm gains most from the water that it can have.
#pragma once

#include <string>

#include "boundaries/gwf2mnw17.hpp"
#include "farm/deliveries.hpp"
#include "farm/zordata.hpp"
#include "streams/gwf2sfr7.hpp"

/// Lists the fields of a farm that bear crops, with what they gain and need when a step begins.
std::vector<FarmField> list_fields(const GRIDDATA& grid, const SFRDATA* sfr, const MNWDATA* mnw,
                                   const ZORDATA& zor, int farm);
/// Finds the areas to irrigate with at most this much water from each source, and returns the water
/// that they use.
Sources find_best_acreage(std::vector<FarmField>& fields, const Sources& most,
                          const std::string& farm);
/// Gives up the land that is not worth its water. The rest asks each source for its share of what
/// it needs now.
Request keep_best_acreage(const std::vector<FarmField>& fields, ZORDATA& zor);

/// Tells about the choice, as IOPTPR asks.
struct AcreageTitle {
  int PERNUM, STEPNUM, farm;
};
void report_acreage(ZORDATA& zor, const AcreageTitle& title, const std::vector<FarmField>& fields,
                    const Sources& most, const Sources& used);
