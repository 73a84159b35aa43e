// Daily weather, the growth of crops that follows from it, and means over a time step.
#pragma once

#include <vector>

#include "farm/zordata.hpp"

/// Reads how crops grow and the weather of all days, and forms each crop's daily use and root
/// depth.
void read_daily_series(int unit, ZORDATA& zor);

/// Days as parts of a time span. The last day of a series stands for all later ones.
struct DayPart {
  std::size_t day;
  double part;
};
std::vector<DayPart> days_between(double begin, double end, std::size_t days);

/// The mean over the days of a span; `value_of` finds a day's value.
template <class ValueOf>
double mean_value(const std::vector<DayPart>& days, ValueOf value_of) {
  double mean = 0;
  for (const DayPart& day : days) mean += day.part * value_of(day.day);
  return mean;
}
