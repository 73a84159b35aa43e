// The stress on beds of silt and clay in a cell with a water table.
#pragma once

#include <algorithm>

#include "utilities/griddata.hpp"

/// A cell as its beds see it. Without flow its water stands at its bottom.
struct BedCell {
  double head, top, bottom;

  double water_level() const { return std::min(std::max(head, bottom), top); }
  /// The part of the cell that is under water.
  double wet_part() const { return (water_level() - bottom) / (top - bottom); }
  /// The middle of the part under water, or of the cell when it is full or dry.
  double centre() const { return 0.5 * ((head < top && head > bottom ? head : top) + bottom); }
  double weight(double moist, double saturated) const {
    const double level = water_level();
    return (top - level) * moist + (level - bottom) * saturated;
  }
  /// The stress at the bottom under all this weight.
  double stress(double weight_above) const { return weight_above - (head - bottom); }
  /// The head that leaves this stress under the same weight.
  double head_at(double stress_at_bottom, double weight_above) const {
    return weight_above + bottom - stress_at_bottom;
  }
  /// The stress in the middle of the wet part: less by the weight of what lies between, which
  /// floats. It changes steadily when the head passes the bottom; the centre above jumps there.
  double centre_stress(double stress_at_bottom, double saturated) const {
    return stress_at_bottom - 0.5 * (water_level() - bottom) * (saturated - 1);
  }
};

/// The cells of a layer by place, from 0.
class BedCells {
 public:
  BedCells(const GRIDDATA& grid, int layer)
      : IBOUND_(grid.IBOUND.slice(layer).data()),
        HNEW_(grid.HNEW.slice(layer).data()),
        top_(grid.top(layer).data()),
        bottom_(grid.bottom(layer).data()) {}
  int status(std::ptrdiff_t i) const { return IBOUND_[i]; }
  BedCell operator[](std::ptrdiff_t i) const {
    const double head = HNEW_[i], top = double(top_[i]), bottom = double(bottom_[i]);
    return {IBOUND_[i] == 0 ? bottom : head, top, bottom};
  }

 private:
  const int* IBOUND_;
  const double* HNEW_;
  const float *top_, *bottom_;
};
