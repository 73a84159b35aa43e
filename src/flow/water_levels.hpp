// Levels by what flows. The solvers find heads with the depths that the water had before. What
// flows is right then, since rain has to leave, but where it depends on the depth of the water more
// than on the heads, those leap: on slopes, in thin water, beside wells. There each cell gets the
// depth that passes on what came out of it. That goes up the hill, from the lowest cell on, and
// then back down, where each balances with all its neighbours: water on a slope may take several
// ways. All levels go all the way at first: an error would grow if each cell made another part of
// it.
#pragma once

#include <utility>
#include <vector>

#include "flow/water_balance.hpp"
#include "flow/water_sources.hpp"

/// The levels of one layer after a solution.
class WaterLevels {
 public:
  /// Those of the layer below are to be found first. The equations have been formed so many times
  /// in this time step: solvers may need several iterations for one solution.
  WaterLevels(const GRIDDATA& grid, const LayerStack& layers, std::size_t layer,
              WaterTables& tables, WaterSources& sources, const Iteration& now, int times_formed);
  /// Puts the levels in the place of the heads; those of a damped solver go but a part of the way.
  void apply(GRIDDATA& grid) const;
  /// Whether some levels follow from what flows.
  bool has_settled() const { return has_settled_; }

 private:
  void settle_all();
  bool depends_on_depth(int i, double distance) const;
  bool settle(int i);
  void balance(int i);
  void take_depth(int i, double depth, const WaterBalance& flows);
  void calm(int i);
  template <class NextPart>
  double on_its_way(int i, double depth, double least, NextPart next_part);
  void set_depth(int i, double depth);
  bool wants_more_than_it_holds(int i) const;
  bool is_cut_off(int i) const;
  void run_dry(int i);
  void dry_the_lowest();
  void follow_other_heads();

  bool is_lowest_layer() const { return levels_.layer + 1 == levels_.layers.size(); }

  NewLevels levels_;
  const LayerCells& cells_;
  WaterTables& tables_;  ///< of the layer
  WaterSources& sources_;
  bool is_steady_;
  int times_formed_;
  std::vector<std::pair<double, int>> lacking_;  ///< heads and cells that have long lacked water
  bool has_settled_ = false;
};
