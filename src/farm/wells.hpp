// The wells of the farms: listed for a stress period, or defined by parameters that it activates.
#pragma once

#include "farm/zordata.hpp"

/// Reads the wells that parameters define, with factors for capacities.
void define_farm_wells(int unit, ZORDATA& zor);
/// Reads the wells of a stress period and gives them to their farms.
void read_farm_wells(int unit, ZORDATA& zor);
