// The items of the farm file behind its header. Each is read at one place, whether it holds for the
// run or for a stress period; their order in the file is the same.
#pragma once

#include "farm/zordata.hpp"

/// Reads the items that are given once, or those of this stress period.
void read_items(int unit, Timing now, int KPERIOD, ZORDATA& zor);
