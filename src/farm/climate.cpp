/*
 * Turns daily weather into series of use and root depth for each crop, and those into means over a
 * time span. read_daily_series reads the growth records and then the weather from the same unit,
 * and adds up degree-days from the first day on. take_daily_means weighs the days that a span
 * touches and writes the means into the crops, so it has to run before form_crop_use reads them
 * there.
 */
#include "farm/climate.hpp"

#include <algorithm>

#include "farm/tables.hpp"
#include "utilities/listing.hpp"

namespace {

/// Growth of a crop by the sum of degree-days.
struct CropGrowth {
  double base, lower, upper;           ///< temperatures
  double a0, a1, a2, a3;               ///< of the crop coefficient
  double least_depth, greatest_depth;  ///< of the roots
  double depth_by_degree_day;
  double no_irrigation;

  // Each extreme is held to its limit before the mean is taken. With base 10, lower 10 and upper
  // 30, a day between 5 and 35 counts as 10 to 30 and gives 20 - 10 = 10; a cold day gives 0 and
  // never lowers the sum.
  double degree_days(const Day& day) const {
    return std::max(0.0, (std::min(day.highest, upper) + std::max(day.lowest, lower)) * 0.5 - base);
  }
  double coefficient(double sum) const {
    return std::max(0.0, a0 + a1 * sum + a2 * sum * sum + a3 * sum * sum * sum);
  }
  double root_depth(double sum) const {
    const double depth = depth_by_degree_day * sum;
    return depth > greatest_depth ? greatest_depth : std::max(depth, least_depth);
  }
};

/// One record for each whole time unit of the run, and at least one.
std::size_t number_of_days() {
  float length = 0;
  for (const float period : current<GRIDDATA>().PERLEN) length += period;
  constexpr float MOST_DAYS = 1E9F;
  // The fraction is cut off: a length of 60.5 gives 60 records, and 0.25 gives 1. The upper bound
  // keeps the conversion in range.
  return std::size_t(std::clamp(length, 1.0F, MOST_DAYS));
}

std::vector<Day> read_days(int unit) {
  const std::size_t count = number_of_days();
  Table table(unit, {"WEATHER", {0, 0, true}}, 5, count);
  std::vector<Day> days;
  while (days.size() < count)
    table.read(days.emplace_back(), {&Day::highest, &Day::lowest, &Day::rain, &Day::reference_use});
  table.finish();
  return days;
}

void grow(const CropGrowth& growth, const std::vector<Day>& days, Crop& crop) {
  crop.no_irrigation = growth.no_irrigation;
  double sum = 0;
  for (const Day& day : days) {
    // A day's own warmth counts before its values are formed. These are appended, so the series
    // must be empty at the call for a day to be its own index.
    sum += growth.degree_days(day);
    crop.daily_use.push_back(growth.coefficient(sum) * day.reference_use);
    crop.daily_root_depth.push_back(growth.root_depth(sum));
  }
}

/// A day as a part of a time span.
struct DayPart {
  std::size_t day;
  double part;
};

/// The last day of a series stands for all later ones.
std::vector<DayPart> days_between(double begin, double end, std::size_t days) {
  const double length = end - begin;
  // Needs at least one day, which number_of_days ensures; with none this would wrap round.
  const std::size_t last = days - 1;
  std::size_t day = std::size_t(std::clamp(begin, 0.0, double(last)));
  if (length <= 0) return {{day, 1.0}};
  std::vector<DayPart> parts;
  // The parts add up to 1: a span from 1.5 to 3.5 gives days 1, 2 and 3 the parts 0.25, 0.5 and
  // 0.25. The last day takes all that remains, which ends the loop.
  for (double from = begin; from < end; ++day) {
    const double until = day >= last ? end : std::min(double(day + 1), end);
    parts.push_back({day, (until - from) / length});
    from = until;
  }
  return parts;
}

}  // namespace

void read_daily_series(int unit, ZORDATA& zor) {
  using G = CropGrowth;
  std::vector<CropGrowth> growths(zor.crops.size());
  read_table(unit, {"GROWTH", {0, 0, true}}, growths,
             {&G::base, &G::lower, &G::upper, &G::a0, &G::a1, &G::a2, &G::a3, &G::least_depth,
              &G::greatest_depth, &G::depth_by_degree_day, &G::no_irrigation});
  zor.days = read_days(unit);
  for (std::size_t c = 0; c < growths.size(); ++c) {
    Crop& crop = zor.crops[c];
    grow(growths[c], zor.days, crop);
    const auto& depths = crop.daily_root_depth;
    const auto bad = std::find_if(depths.begin(), depths.end(), [](double d) { return d <= 0; });
    if (bad != depths.end())
      stop_run("INPUT ERROR: ROOT ZONE DEPTH MUST BE A POSITIVE NUMBER: CROP",
               integer(int(c) + 1, 6), ", DAY", integer(bad - depths.begin() + 1, 8));
  }
}

Day take_daily_means(double begin, double end, ZORDATA& zor) {
  const std::vector<DayPart> parts = days_between(begin, end, zor.days.size());
  const auto mean = [&parts](auto value_of) {
    double sum = 0;
    for (const DayPart& part : parts) sum += part.part * value_of(part.day);
    return sum;
  };
  const FarmSettings& settings = zor.settings;
  for (Crop& crop : zor.crops) {
    if (settings.IRTFL == daily_series)
      crop.root_depth = mean([&](std::size_t day) { return crop.daily_root_depth[day]; });
    // The daily use already contains the reference flux, so this mean is a flux and no
    // coefficient.
    if (settings.ICUFL == daily_series)
      crop.use = mean([&](std::size_t day) { return crop.daily_use[day]; });
  }
  // Only rain and reference use get means; the temperatures keep their initial values.
  Day weather;
  for (double Day::*const value : {&Day::rain, &Day::reference_use})
    weather.*value = mean([&](std::size_t day) { return zor.days[day].*value; });
  return weather;
}
