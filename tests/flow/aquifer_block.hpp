// A block of three layers with properties of its own in every cell. Water leaks from the water
// table in the first layer through a confining bed, falls onto the water table in the second one,
// and leaves through the confined third. The flows between cells are computed here from the heads,
// in another way than the program does it.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "support.hpp"

using CellValues = std::vector<double>;

class AquiferBlock {
 public:
  static constexpr int LAYERS = 3, ROWS = 4, COLUMNS = 5, PLANE = ROWS * COLUMNS;
  static constexpr int CELLS = LAYERS * PLANE;

  enum class Average { harmonic, logarithmic, log_arithmetic };
  Average average = Average::harmonic;
  bool full_thickness = false;  ///< vertical conductances follow from the layers' thickness alone
  bool wet_lower_half = false;  ///< the lower half cell resists although water falls onto it
  bool free_fall = true;        ///< below the top, the lower head does not count from above
  bool top_at_start = false;    ///< the third layer conducts between its bottom and starting heads

  AquiferBlock();

  /// Runs the block with this flow package, and compares what enters and leaves each cell in each
  /// time step: by the flows computed here, and by those that the program saved.
  void expect_balance(const std::string& type, const std::string& file) const;
  /// The file of the layer-property package with these options.
  std::string layer_properties(const std::string& options) const;
  /// The file of the block-centered package, which knows one anisotropy for each layer.
  std::string block_centered();

 private:
  static ModelGrid grid();
  CellValues imbalance(const CellValues& heads, const CellValues& before, double step) const;
  double conducting_top(int cell) const;
  double saturated(int cell, double head) const;
  double horizontal(int a, int b, const CellValues& heads, bool along_columns) const;
  double resistance(int upper, double above, double below) const;
  double downward(int upper, int lower, const CellValues& heads) const;
  double released(int cell, double before, double now) const;

  CellValues K_, anisotropy_, K_vertical_, K_bed_;
};
