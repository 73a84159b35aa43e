// The streams that supply the farms and take their runoff.
#pragma once

#include "farm/zordata.hpp"
#include "streams/gwf2sfr7.hpp"

/// Finds the reaches of every farm and reports them.
void find_farm_reaches(int KPERIOD, const SFRDATA& sfr, ZORDATA& zor);

/// Tells what was found for a farm.
void report_farm_reaches(int unit, int KPERIOD, int farm, const SFRDATA& sfr, const ZORDATA& zor);
