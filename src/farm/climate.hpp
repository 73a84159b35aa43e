// Daily weather, the growth of crops that follows from it, and means over a time step.
#pragma once

#include "farm/zordata.hpp"

/// Reads how crops grow and the weather of all days, and forms each crop's daily use and root
/// depth.
void read_daily_series(int unit, ZORDATA& zor);

/// Gives the crops their means over a time span where they have series, and returns the mean
/// weather.
Day take_daily_means(double begin, double end, ZORDATA& zor);
