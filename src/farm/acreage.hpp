// The acreage that pays best: how much of each field to irrigate, and from which source, so that
// the farm gains most from the water that it can have.
#pragma once

#include <string>

#include "boundaries/gwf2mnw17.hpp"
#include "farm/zordata.hpp"
#include "streams/gwf2sfr7.hpp"

/// A field in the search for the best acreage.
struct FarmField {
  int cell = 0;       ///< of ZORDATA::cells
  Sources gain;       ///< of a unit of area, by the source of its water
  double need = 0;    ///< of water for a unit of area
  double area = 0;    ///< that still bears its crop
  Sources irrigated;  ///< areas: the result
};

/// Lists the fields of a farm that bear crops, with what they gain and need.
std::vector<FarmField> list_fields(const GRIDDATA& grid, const SFRDATA* sfr, const MNWDATA* mnw,
                                   const ZORDATA& zor, int farm);
/// Finds the areas to irrigate with at most this much water from each source, and returns the water
/// that they use.
Sources find_best_acreage(std::vector<FarmField>& fields, const Sources& most,
                          const std::string& farm);
/// Gives up the land that is not worth its water.
void keep_best_acreage(const std::vector<FarmField>& fields, ZORDATA& zor);

/// Tells about the choice, as IOPTPR asks.
struct AcreageTitle {
  int PERNUM, STEPNUM, farm;
};
void report_acreage(ZORDATA& zor, const AcreageTitle& title, const std::vector<FarmField>& fields,
                    const Sources& most, const Sources& used);
