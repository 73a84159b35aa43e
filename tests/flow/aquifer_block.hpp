// A block of three layers with properties of its own in every cell. Water leaks from the water
// table in the first layer through a confining bed, falls onto the water table in the second one,
// and leaves through the confined third. The flows between cells are computed here from the heads,
// in another way than the program does it.
#pragma once

#include <array>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "support.hpp"

using CellValues = std::vector<double>;
CellValues random_values(std::mt19937& random, int count, double median, double spread);
/// The values of one layer of the block as array input.
std::string layer_input(const CellValues& values, int layer);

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
  virtual ~AquiferBlock() = default;

  using Packages = std::vector<std::pair<std::string, std::string>>;  ///< file types and files
  /// The block with these packages and a solver.
  static Model model(const Packages& packages);
  /// Runs the block with these packages, and compares what enters and leaves each cell in each time
  /// step: by the flows computed here, and by those that the program saved.
  void expect_balance(const Packages& packages) const;
  /// The file of the layer-property package with these options.
  std::string layer_properties(const std::string& options) const;
  /// The file of the block-centered package, which knows one anisotropy for each layer.
  std::string block_centered();
  static double top(int cell);
  static double bottom(int cell);

 protected:
  static constexpr double AREA = 8000;  ///< of a cell
  /// Mean conductivity of a cell's water.
  virtual double conductivity(int cell, double head, bool along_columns) const;
  /// Head lost for a unit flow through a unit area, between the middles of so much water in two
  /// cells, one above the other.
  virtual double resistance(int upper, double above, double below) const;
  /// Water in storage, counted from the cell's top.
  virtual double stored(int cell, double head) const;

 private:
  static ModelGrid grid();
  CellValues imbalance(const CellValues& heads, const CellValues& before, double step) const;
  double conducting_top(int cell) const;
  double saturated(int cell, double head) const;
  double horizontal(int a, int b, const CellValues& heads, bool along_columns) const;
  double downward(int upper, int lower, const CellValues& heads) const;

  CellValues K_, anisotropy_, K_vertical_, K_bed_;
};
