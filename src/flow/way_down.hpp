// Water on its way from a cell to the one below. Freely falling water doesn't feel a head below the
// lower cell's top, and a film gives the less the thinner it is, up or down: so the flow depends on
// the depth of the water above and on the head below in a way of its own. The solvers take every
// flow for a conductance times the difference of two heads. A constant makes it right at the levels
// that the equations are formed at:
//   flow = CONDVERT (head above - head) + fall
// Budget, saved flows and transport take the same flow.
#pragma once

#include "flow/layer_cells.hpp"

class WayDown {
 public:
  /// Half of the lower cell comes into the way while its head rises through this height below the
  /// top. With the half cell at once, the head could stand above the top without it, and below with
  /// it, and would find no rest.
  double joint = 0;

  WayDown() = default;
  /// As in the last equations. The joint is a part of the lower cell's height.
  WayDown(const LayerCells& upper, const LayerCells& lower, int i, double joint_part);
  /// By the depth of the water above, and by where the head stands from the lower cell's top.
  struct Flow {
    double rate, by_depth, by_above_top;
    /// By how much it grows with the difference of heads, as far as solvers can use that.
    double conductance;
  };
  Flow flow(double depth, double above_top) const;

 private:
  double thickness(double depth) const { return conducting_depth(depth, height_, film_); }
  /// Resistance from the middle of the water in the upper cell to its bottom.
  double upper_half(double thickness) const {
    return units_ == nullptr ? per_depth_ * thickness
                             : units_->resistance(i_, bottom_, bottom_ + 0.5 * thickness) / area_;
  }
  /// How that grows with the thickness, from `half` on.
  double half_slope(double thickness, double half) const {
    const double more = A_TRACE * film_;
    return units_ == nullptr ? per_depth_ : (upper_half(thickness + more) - half) / more;
  }

  double joined_resistance_;  ///< with half of the lower cell in the way
  double free_resistance_;    ///< without it
  double half_;               ///< of the upper cell, in both of them
  double per_depth_ = 0;
  double film_;        ///< of the upper cell; 0 where thickness doesn't follow the head
  double height_;      ///< of the upper cell
  double gap_;         ///< between the cells
  bool falls_freely_;  ///< while the head below is under the top of its cell
  double lower_film_;  ///< 0 as above
  double lower_height_;
  const UnitSums* units_;
  int i_;
  double bottom_, area_;  ///< of the upper cell
};

/// Forms what flows down to the cells of one row besides CONDVERT x difference of heads, and adds
/// it to the equations of both layers.
void let_water_down(GRIDDATA& grid, FLOWDATA& flow, int layer, int row);
