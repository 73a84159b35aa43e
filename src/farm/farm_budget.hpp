// What the farms report after a time step: demand and supply, and the budget of each farm.
#pragma once

#include "boundaries/gwf2mnw17.hpp"
#include "farm/farm_files.hpp"
#include "farm/zordata.hpp"

/// A farm's supply as wells and canals really gave it.
struct GivenWater {
  Supply supply;
  double pumped = 0;  ///< negative for injection
};

void report_demand_and_supply(ZORDATA& zor, const FarmTime& time,
                              const std::vector<GivenWater>& given);
/// Adds the step to the farms' volumes and writes both.
void report_farm_budgets(ZORDATA& zor, const FarmTime& time, const std::vector<GivenWater>& given);
/// Writes the parts of the cells that the best acreage keeps.
void report_cropped_parts(ZORDATA& zor, const FarmTime& time);

/// Books the wells' rates and writes them.
void report_farm_wells(const GRIDDATA& grid, const MNWDATA* mnw, ZORDATA& zor,
                       const FarmTime& time);
