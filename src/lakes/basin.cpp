/*
 * Turns the columns of a lake into terraces sorted upwards, each with its area and the volume held
 * below it. Area, volume and stage then take one binary search and at most one linear step.
 */
#include "lakes/basin.hpp"

#include <algorithm>

Basin::Basin(std::vector<Column> columns) {
  std::sort(columns.begin(), columns.end(),
            [](const Column& a, const Column& b) { return a.bed < b.bed; });
  for (const Column& column : columns) {
    if (empty())
      terraces_.push_back({column.bed, 0, 0});
    else if (column.bed > highest_bed())
      terraces_.push_back({column.bed, footprint(), volume(column.bed)});
    // Equal beds share a terrace: beds 1, 1 and 3 of area 10 each give areas 20 and 30, with
    // volume 40 at bed 3.
    terraces_.back().area += column.area;
  }
}

// Needs a basin that is not empty. The search skips the first terrace, so a stage below the bottom
// still finds the deepest one.
const Basin::Terrace& Basin::terrace_at(double stage) const {
  const auto next =
      std::upper_bound(terraces_.begin() + 1, terraces_.end(), stage,
                       [](double level, const Terrace& terrace) { return level < terrace.bed; });
  return next[-1];
}

double Basin::area(double stage) const { return empty() ? 0 : terrace_at(stage).area; }

double Basin::volume(double stage) const {
  if (empty() || stage <= bottom()) return 0;
  const Terrace& terrace = terrace_at(stage);
  return terrace.volume + (stage - terrace.bed) * terrace.area;
}

// Continuing the example of the constructor, volume 70 gives 3 + (70 - 40) / 30 = 4.
double Basin::stage(double volume) const {
  const auto next =
      std::upper_bound(terraces_.begin() + 1, terraces_.end(), volume,
                       [](double water, const Terrace& terrace) { return water < terrace.volume; });
  return next[-1].bed + (volume - next[-1].volume) / next[-1].area;
}
