/*
 * Turns clusters of parameters into arrays: the properties of units, the angles of conductivity
 * and the storage of top cells. for_each_cluster supplies values and factors, and the lambda
 * passed to it decides where they go. build_unit_properties then works in place: it gathers, fills
 * gaps, prints, checks and converts. HK_columns therefore holds ratios at first and conductivities
 * in the end, and resistivity starts as a conductivity or a ratio. The order matters, since
 * printing and checking need the values as they were given.
 */
#include "units/unit_properties.hpp"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "flow/layer_preparation.hpp"
#include "units/unit_sums.hpp"
#include "utilities/array_printers.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/warnings.hpp"

namespace {

/// Calls add(number, value, factors) for each cluster of the type's parameters: the number of its
/// unit or layer, the parameter's value, and the factor in each column and row.
template <class Add>
void for_each_cluster(const GRIDDATA& grid, std::string_view type, Add add) {
  const PARAMDATA& table = current<PARAMDATA>();
  // One array serves all clusters, so add must use the factors before it returns.
  Array2<float> factors(grid.NCOLS, grid.NROWS);
  for (int slot = 1; slot <= table.NPARAMS; ++slot) {
    if (table.PARTYPES[std::size_t(slot)] != type) continue;
    for (int c = table.PARLOC(parameter_first, slot); c <= table.PARLOC(parameter_last, slot);
         ++c) {
      cluster_factors(c, factors);
      add(table.CLUSTERS(cluster_layer, c), table.PARVAL[std::size_t(slot)], factors);
    }
  }
}

/// Adds the type's parameters to a property of their units. Parameters that are no sums give each
/// cell one value at most.
void gather(const GRIDDATA& grid, std::string_view type, UnitProperty property, HUFDATA& huf,
            bool is_sum = true) {
  for_each_cluster(grid, type, [&](int number, float value, const Array2<float>& factors) {
    HydrogeologicUnit& unit = huf.units[std::size_t(number - 1)];
    const float *top = unit.top.data(), *bottom = unit.bottom.data();
    const View2<float> result = unit.*property;
    for (std::ptrdiff_t i = 0; i < result.size(); ++i) {
      const float factor = factors.data()[i];
      // Written as a negation so that a factor that is not a number is skipped, too. Negative
      // factors and columns where the unit has no thickness add nothing.
      if (!(factor > 0 && top[i] > bottom[i])) continue;
      // VK and VANI share the array resistivity, and VK is gathered first. A value other than 0
      // thus comes from another VANI cluster or from a VK parameter, and either stops the run.
      // With 5 columns, i = 7 is reported as row 7 / 5 + 1 = 2 and column 7 % 5 + 1 = 3.
      if (!is_sum && result.data()[i] != 0)
        stop_run("Additive VANI parameters not allowed! STOP EXECUTION(UHUF7POP): UNIT ",
                 unit.HGUNAME, ", ROW ", integer(i / grid.NCOLS + 1), ", COLUMN ",
                 integer(i % grid.NCOLS + 1));
      result.data()[i] += factor * value;
    }
  });
}

/// Where no parameter gave a value, the unit's own one counts.
void fill_gaps(float value, View2<float> property) {
  // 0 marks a gap, so a parameter that gives exactly 0 is replaced as well. If the unit's own
  // value is 0 or less, the gaps stay.
  if (value > 0) std::replace(property.begin(), property.end(), 0.0F, value);
}

// Has to run before form_conductivities, which overwrites the ratios that the labels speak of.
void print_properties(const HydrogeologicUnit& unit) {
  const auto print = [&](PrintedProperty place, const Array2<float>& property,
                         std::string_view label) {
    const int print_code = unit.HGUPRINT[std::size_t(place)];
    if (print_code <= 0 || property.empty()) return;
    list_line();
    list_line();
    list_line(label, " FOR UNIT ", unit.HGUNAME);
    UPRARRAY(property, label, 0, print_code);
  };
  print(print_HK, unit.HK, "   HYD. COND. ALONG ROWS");
  print(print_HANI, unit.HK_columns, "  HORIZ. ANI. (COL./ROW)");
  print(print_VK, unit.resistivity,
        unit.UNITVANI == 0 ? "     VERTICAL HYD. COND." : " HORIZ. TO VERTICAL ANI.");
  print(print_SS, unit.SS, "        SPECIFIC STORAGE");
  print(print_SY, unit.SY, "          SPECIFIC YIELD");
}

/// Tells of values that no ground has: the sums would take such a unit for closed, without a word.
void warn_of_impossible_values(const HydrogeologicUnit& unit) {
  // With HUGE_VALF as the limit no finite value is too large, so negative ones are what counts. SY
  // is a share of the volume and can't exceed 1.
  const struct {
    const Array2<float>& property;
    const char* name;
    float largest;
  } CHECKS[] = {{unit.HK, "HK", HUGE_VALF},
                {unit.HK_columns, "HANI", HUGE_VALF},
                {unit.resistivity, unit.UNITVANI == 0 ? "VK" : "VANI", HUGE_VALF},
                {unit.SS, "SS", HUGE_VALF},
                {unit.SY, "SY", 1}};
  for (const auto& [property, name, largest] : CHECKS) {
    // A lambda can't capture a structured binding before C++20, hence the copy.
    const float most = largest;
    const auto count = std::count_if(property.begin(), property.end(),
                                     [most](float value) { return value < 0 || value > most; });
    if (count == 0) continue;
    list_line();
    list_warning(" WARNING: UNIT ", unit.HGUNAME, " HAS IMPOSSIBLE VALUES OF ", name, " IN ",
                 integer(int(count)), " COLUMNS");
  }
}

/// Turns the ratios that the parameters give into what the sums need.
void form_conductivities(HydrogeologicUnit& unit) {
  // Overwrites its own input, so it may run just once for a unit: a second pass would multiply by
  // HK again and invert the resistivities.
  for (std::ptrdiff_t i = 0; i < unit.HK.size(); ++i) {
    const float HK = unit.HK.data()[i];
    unit.HK_columns.data()[i] *= HK;
    float& vertical = unit.resistivity.data()[i];
    // UNITVANI tells what the array holds: at 0 a conductivity, otherwise the ratio of horizontal
    // to vertical. With HK = 10 and a ratio of 5, K is 2 and the resistivity 0.5.
    const float K = unit.UNITVANI == 0 ? vertical : vertical > 0 ? HK / vertical : 0;
    // For a tiny K, 1 / K can overflow to infinity, which the minimum brings back to CLOSED.
    vertical = K > 0 ? std::min(1 / K, CLOSED) : CLOSED;
  }
}

}  // namespace

void find_extents(HydrogeologicUnit& unit) {
  // Drops earlier extents, so that a repeated call starts afresh. A row in which the unit has no
  // thickness keeps an empty extent.
  unit.extents.assign(std::size_t(unit.top.extent(2)), {});
  for (int r = 1; r <= unit.top.extent(2); ++r)
    for (int c = 1; c <= unit.top.extent(1); ++c)
      if (unit.top(c, r) > unit.bottom(c, r))
        unit.extents[std::size_t(r - 1)].add(double(unit.bottom(c, r)), double(unit.top(c, r)));
}

void build_unit_properties(const GRIDDATA& grid, HUFDATA& huf) {
  for (HydrogeologicUnit& unit : huf.units) {
    find_extents(unit);
    for (const UnitProperty property :
         {&HydrogeologicUnit::HK, &HydrogeologicUnit::HK_columns, &HydrogeologicUnit::resistivity})
      (unit.*property).allocate(grid.NCOLS, grid.NROWS);
    // Where KDEP stays empty, the sums take conductivities as constant with depth.
    if (grid.active(KDEP)) unit.KDEP.allocate(grid.NCOLS, grid.NROWS);
    // Without storage SS and SY stay empty: gather finds no elements to fill, and the unit adds
    // nothing to huf.yields.
    if (grid.ITRANSIENT == 0) continue;
    unit.SS.allocate(grid.NCOLS, grid.NROWS);
    unit.SY.allocate(grid.NCOLS, grid.NROWS);
  }
  gather(grid, "HK", &HydrogeologicUnit::HK, huf);
  gather(grid, "HANI", &HydrogeologicUnit::HK_columns, huf);
  gather(grid, "VK", &HydrogeologicUnit::resistivity, huf);
  gather(grid, "VANI", &HydrogeologicUnit::resistivity, huf, false);
  gather(grid, "KDEP", &HydrogeologicUnit::KDEP, huf);
  gather(grid, "SS", &HydrogeologicUnit::SS, huf);
  gather(grid, "SY", &HydrogeologicUnit::SY, huf);
  for (HydrogeologicUnit& unit : huf.units) {
    fill_gaps(unit.UNITHANI, unit.HK_columns);
    fill_gaps(unit.UNITVANI, unit.resistivity);
    print_properties(unit);
    warn_of_impossible_values(unit);
    form_conductivities(unit);
    if (unit.SY.empty()) continue;
    // Turns SY from a share into a yield for the whole cell area, so the check against 1 has to
    // come earlier.
    multiply_by_area(grid, unit.SY);
    // The entry points to the unit's extents, so huf.units must not be resized afterwards: its
    // elements could move.
    huf.yields.push_back({unit.top, unit.bottom, &unit.extents, unit.SY});
  }
}

void build_angles(const GRIDDATA& grid, LVDADATA& lvda) {
  lvda.cosine.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  lvda.sine.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  for_each_cluster(grid, "LVDA", [&](int layer, float value, const Array2<float>& factors) {
    // Until the loop below, sine serves as the place where the angles add up, in degrees.
    float* angle = lvda.sine.slice(layer).data();
    for (std::ptrdiff_t i = 0; i < factors.size(); ++i) angle[i] += factors.data()[i] * value;
  });
  // Both arrays are for twice the angle: 30 degrees becomes 60, with a cosine of 0.5 and a sine of
  // 0.866.
  const double TWICE_IN_RADIANS = 2 * std::acos(-1.0) / 180;
  for (int n = 0; n < grid.NCELLS; ++n) {
    const double angle = double(lvda.sine.data()[n]) * TWICE_IN_RADIANS;
    lvda.cosine.data()[n] = float(std::cos(angle));
    lvda.sine.data()[n] = float(std::sin(angle));
  }
}

void replace_top_storage(const GRIDDATA& grid, View3<float> PRIMSTOR) {
  const std::ptrdiff_t plane = grid.NCOLS * grid.NROWS;
  Array2<float> coefficients(grid.NCOLS, grid.NROWS), covered(grid.NCOLS, grid.NROWS);
  for_each_cluster(grid, "SYTP", [&](int, float value, const Array2<float>& factors) {
    for (std::ptrdiff_t i = 0; i < plane; ++i) {
      coefficients.data()[i] += factors.data()[i] * value;
      // Counted apart from the coefficients, so that a parameter whose value is 0 still replaces
      // the storage.
      covered.data()[i] += factors.data()[i] != 0 ? 1.0F : 0.0F;
    }
  });
  for (std::ptrdiff_t i = 0; i < plane; ++i) {
    // Goes down one layer at a time: with 12 cells in a layer, i = 5 leads to 5, 17, 29. Constant
    // heads, with a negative IBOUND, end the search, too. A column without such a cell runs past
    // NCELLS and is left alone.
    std::ptrdiff_t cell = i;
    while (cell < grid.NCELLS && grid.IBOUND.data()[cell] == 0) cell += plane;
    if (covered.data()[i] > 0 && cell < grid.NCELLS) PRIMSTOR.data()[cell] = coefficients.data()[i];
  }
}

std::vector<Cell> cells_without_yield(const GRIDDATA& grid, const HUFDATA& huf,
                                      const FLOWDATA& flow) {
  Array3<char> covered(grid.NCOLS, grid.NROWS, grid.NLAYS);
  for_each_cluster(grid, "SY", [&](int number, float, const Array2<float>& factors) {
    const HydrogeologicUnit& unit = huf.units[std::size_t(number - 1)];
    for (int k = 1; k <= grid.NLAYS; ++k) {
      const float *top = grid.top(k).data(), *bottom = grid.bottom(k).data();
      const float *unit_top = unit.top.data(), *unit_bottom = unit.bottom.data();
      char* cells = covered.slice(k).data();
      for (std::ptrdiff_t i = 0; i < factors.size(); ++i) {
        // Touching isn't covering. For a cell from 10 to 20, a unit from 20 to 30 is above and one
        // from 5 to 10 is below, while one from 15 to 25 covers it.
        const bool above = unit_top[i] > top[i] && unit_bottom[i] >= top[i];
        const bool below = unit_top[i] <= bottom[i] && unit_bottom[i] < bottom[i];
        if (factors.data()[i] > 0 && !above && !below) cells[i] = 1;
      }
    }
  });
  std::vector<Cell> without;
  for (int n = 1; n <= grid.NCELLS; ++n) {
    const Cell cell = grid.cell_at(n);
    // Cells are numbered from 1 but stored from 0. Layers with a LAYTHEAD of 0 are left out, as
    // they don't convert.
    if (covered.data()[n - 1] == 0 && grid.LAYTHEAD(cell.layer) != 0 &&
        may_hold_water(grid, flow.layer(cell.layer), cell.column, cell.row))
      without.push_back(cell);
  }
  return without;
}
