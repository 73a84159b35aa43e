// What the flow packages have in common. A run has one of them; the packages that need a layer's
// properties ask here, whichever it is.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <vector>

#include "flow/water_tables.hpp"
#include "utilities/array.hpp"
#include "utilities/griddata.hpp"

/// Between which elevations something lies in one row of cells. Most rows of a layer meet few of
/// the bodies in the ground, and need not look at the others.
struct Extent {
  double lowest = 1E30, highest = -1E30;
  void add(double from, double to) {
    lowest = std::min(lowest, from);
    highest = std::max(highest, to);
  }
  bool meets(const Extent& other) const {
    return lowest <= other.highest && other.lowest <= highest;
  }
};

/// A body of ground with a yield of its own between its top and its bottom, whatever the layers.
struct YieldingBody {
  View2<const float> top, bottom;
  const std::vector<Extent>* extents;  ///< of each row
  View2<const float> yield;  ///< volume released by a cell for a unit fall of the water table
};

/// Ground of several units: sums over what lies between two elevations in a column, which counts
/// from 0.
struct UnitSums {
  using Sum = std::function<double(int column, double from, double to)>;
  Sum along_rows, along_columns;  ///< transmissivities
  Sum resistance;                 ///< to water on its way down
  /// No sum: the first boundary of a unit on the way, or else where that ends.
  Sum first_boundary;
};

/// What the conductance between two cells is averaged from.
enum class FaceAverage {
  harmonic,       ///< harmonic mean of the transmissivities, weighted by the cells' lengths
  arithmetic,     ///< arithmetic mean of the transmissivities
  logarithmic,    ///< logarithmic mean of the transmissivities
  log_arithmetic  ///< logarithmic mean of the conductivities, arithmetic mean of the thicknesses
};

/// Conductivity across a cell: the value given, or if that is a ratio, the one along rows over it.
inline float vertical_conductivity(bool is_ratio, float along_rows, float value) {
  return is_ratio && value != 0 ? along_rows / value : value;
}

/// One layer. The views refer to the flow package's own arrays.
struct FlowLayer {
  int number = 0;
  bool rebuilt = false;     ///< horizontal conductances are formed anew in every outer iteration
  bool open_top = false;    ///< the saturated thickness does not end at the layer's top
  bool free_fall = false;   ///< water falls freely into a cell whose head is below its top
  bool skips_half = false;  ///< and doesn't pass half of it then
  FaceAverage average = FaceAverage::harmonic;
  View2<float> conductivity;       ///< along rows; empty where transmissivities are given
  View2<float> anisotropy;         ///< of each cell; empty when the layer has one value
  float layer_anisotropy = 1;      ///< conductivity along columns over that along rows
  View2<float> storage;            ///< volume released by a cell for a unit fall in head
  View2<float> storage_below_top;  ///< the same while its head is below the top; empty if no change
  /// In its place, where the yield changes with depth.
  const std::vector<YieldingBody>* bodies = nullptr;
  const UnitSums* units = nullptr;  ///< where the conductivity changes with depth
  View2<float> WETDRY;              ///< wetting threshold; empty when dry cells stay dry
  View2<float> vertical;  ///< conductivity across the layer; empty where leakances are given
  bool is_ratio = false;  ///< `vertical` holds the conductivity along rows over that one
  View2<float> bed;       ///< conductivity of the confining bed beneath; empty without one
  /// What barriers behind a cell's right and front faces conduct for each unit of the water's
  /// thickness, 0 without one. Empty where there is none, or where thickness doesn't follow the
  /// head.
  Array2<float> right_barriers, front_barriers;
  View2<float> joins_above;  ///< conductance to the layer above where no cell is dry, if it is kept
  WaterTables tables;

  /// Conductivity along columns over that along rows.
  float column_ratio(int column, int row) const {
    return anisotropy.empty() ? layer_anisotropy : anisotropy(column, row);
  }
  /// 0 where the flow package knows leakances only.
  float vertical_conductivity(int column, int row) const {
    if (vertical.empty()) return 0;
    return ::vertical_conductivity(is_ratio, conductivity(column, row), vertical(column, row));
  }
};

struct FLOWDATA {
  std::vector<FlowLayer> layers;
  /// What flows through the right and the front faces besides conductance times head difference,
  /// because the heads around the face count, too; empty where only both its cells count.
  Array3<double> cross_right, cross_front;
  int budget_unit = 0;        ///< of the cell-by-cell records; negative to list specified heads
  bool wide_listing = false;  ///< leaves more room for numbers in the listing
  float WETFACTOR = 0;
  int IWETINTVL = 1;       ///< outer iterations from one wetting to the next
  int times_formed = 0;    ///< the equations, in this time step before the latest iteration
  int KITERNO = 0;         ///< the latest outer iteration
  bool is_steady = false;  ///< the present time step
  int missed_wetting = 0;  ///< cells, as far as a warning has counted them
  bool levels_follow_flows = false;  ///< whether some levels have followed from what flows
  Array2<std::uint8_t> is_balanced;  ///< which columns' levels do; empty without a water table
  Array2<float> part;                ///< of their way that the levels of a column go
  int IHDWET = 0;  ///< not 0: the head of a wetted cell follows from WETDRY, not its neighbour

  /// The joint: half of a cell gets into the way of what falls onto it while its head passes this
  /// part of the cell's height below the top. In a step that takes long it comes in more gently.
  /// Each width lasts a while, since heads that rest there move with it. Large regions need that;
  /// the smaller the width at first, the less it moves heads.
  double joint_part() const { return 3E-5 * std::pow(4, std::min(times_formed / 6, 3)); }

  FlowLayer& layer(int number) { return layers[std::size_t(number - 1)]; }
  const FlowLayer& layer(int number) const { return layers[std::size_t(number - 1)]; }
};

/// What the flow package keeps, or nothing in a run without one.
inline FLOWDATA* flow_data() { return GridSlots<FLOWDATA>::current; }

/// How high water stands in a cell with this head, if its layer `follows_head`.
inline double water_surface(bool follows_head, bool open_top, double head, double top) {
  return !follows_head ? top : open_top ? head : std::min(head, top);
}

/// What conducts of water in a cell of this height. Water thinner than a film does as a whole one.
inline double conducting_depth(double depth, double height, double film) {
  return std::max(std::min(depth, height), film);
}
/// The same, as the elevation up to which it reaches.
inline double conducting_surface(double head, double top, double bottom, double film) {
  return std::max(std::min(head, top), bottom + film);
}

/// Thickness of the water in an active cell.
inline float saturated_thickness(const GRIDDATA& grid, const FlowLayer& layer, int column,
                                 int row) {
  const int k = layer.number;
  const double surface = water_surface(grid.LAYTHEAD(k) != 0, layer.open_top,
                                       grid.HNEW(column, row, k), double(grid.top(k)(column, row)));
  return float(surface - double(grid.bottom(k)(column, row)));
}

/// Whether a well would show a level in the cell. Where the ground has drained to a few films, its
/// head is but the cell's bottom.
inline bool has_level(const GRIDDATA& grid, const Cell& cell) {
  constexpr double FEW_FILMS = 10;
  const auto [layer, row, column] = cell;
  const int IBOUND = grid.IBOUND(column, row, layer);
  if (IBOUND <= 0 || flow_data() == nullptr) return IBOUND != 0;
  const Array2<float>& film = flow_data()->layer(layer).tables.film;
  return film.empty() || grid.HNEW(column, row, layer) - double(grid.bottom(layer)(column, row)) >=
                             FEW_FILMS * double(film(column, row));
}

/// The water that a unit volume of the aquifer releases when it drains, just below the cell's top;
/// 0 where nothing drains: in confined layers and in a model without transient periods.
float specific_yield(const GRIDDATA& grid, const FlowLayer& layer, int column, int row);
