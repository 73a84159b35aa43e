// The head at which the water balance of a cell is taken. That is the latest one as soon as the
// heads have come to rest. Until then they leap, from one range of the balance over the next, and
// crops that answered each leap would send them back for ever.
#pragma once

#include <array>

#include "farm/cell_water.hpp"
#include "utilities/boundary_term.hpp"

class BalanceHead {
 public:
  /// The first head of a time step is taken as it is.
  void begin_step() { head_ = NO_WATER_TABLE; }
  /// Follows the water table, and returns whether it was reached.
  bool follow(const CellLand& land, double now);
  double get() const { return head_; }

  /// Tells at which heads the farm's delivery turns the balance into another line.
  void set_delivery_bends(const std::array<double, 2>& bends) { delivery_bends_ = bends; }
  /// Adds the recharge to the cell's equation, as a line that this can bear, and returns that.
  /// `drawn` is what crops and sun take from ground water.
  BoundaryTerm couple(GRIDDATA& grid, int cell, const RootZone& roots, double drawn,
                      const BoundaryTerm& recharge);

 private:
  double next_range(const CellLand& land, double from, double to) const;
  double way_left(double change, double ratio);
  void hold_water_table(GRIDDATA& grid, int cell);
  BoundaryTerm limit_slope(double held, const RootZone& roots, double drawn,
                           const BoundaryTerm& recharge);

  double head_ = NO_WATER_TABLE;
  double level_ = 0;          ///< of the water table
  double change_ = 0;         ///< by which that has moved
  int creeping_ = 0;          ///< in how many iterations running that was hardly less
  bool has_waited_ = false;   ///< whether the head is the first one, or stayed at a turn
  double most_held_ = 0;      ///< largest coefficient of the cell's equation in this step
  bool lacks_slope_ = false;  ///< whether the equation has only a part of the recharge's slope
  std::array<double, 2> delivery_bends_ = {NO_WATER_TABLE, NO_WATER_TABLE};
};
