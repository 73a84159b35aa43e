// The shape of a lake: columns of cells with flat beds at different heights.
#pragma once

#include <vector>

class Basin {
 public:
  struct Column {
    double bed, area;
  };

  Basin() = default;
  explicit Basin(std::vector<Column> columns);

  bool empty() const { return terraces_.empty(); }
  /// The deepest bed.
  double bottom() const { return terraces_.front().bed; }
  /// The highest bed.
  double highest_bed() const { return terraces_.back().bed; }
  /// The highest bed at this stage or below it.
  double terrace(double stage) const { return terrace_at(stage).bed; }
  /// Area of all columns.
  double footprint() const { return empty() ? 0 : terraces_.back().area; }

  /// Area of the columns whose beds lie at this stage or below it; never less than the deepest.
  double area(double stage) const;
  double volume(double stage) const;
  /// The stage at which the lake holds this volume.
  double stage(double volume) const;

 private:
  /// A height at which the lake widens, with what it holds once it has filled up to there.
  struct Terrace {
    double bed;
    double area;  ///< from here up to the next terrace
    double volume;
  };
  const Terrace& terrace_at(double stage) const;

  std::vector<Terrace> terraces_;  ///< upwards
};
