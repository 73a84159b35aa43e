// What the packages share that exchange water with one cell of each column of the grid: recharge,
// evapotranspiration and reservoirs. An array of layers says which cell that is.
#pragma once

#include <string_view>

#include "utilities/array.hpp"
#include "utilities/griddata.hpp"

/// How a package chooses the cell.
enum ArealOption : int { top_layer = 1, given_layer, highest_active };
/// Prints the option; `connection` begins as "RECHARGE TO".
void print_option(int option, std::string_view connection);
/// The same, and the unit that the cell-by-cell flows go to, if any.
void print_option(int option, std::string_view connection, int budget_unit);

/// An array of a package's file, as the listing names it.
struct ArealArray {
  std::string_view name;
  std::string_view title;  ///< 24 characters
};

/// The rates of a package. Parameters of its own type may give them.
struct ArealRates {
  ArealArray array;
  std::string_view type;   ///< file type and parameter type
  std::string_view label;  ///< of the number of parameters
  std::string_view stage;  ///< that reads them
};

/// Reads the definitions of the package's parameters.
void read_areal_parameters(const ArealRates& rates, int count, int input_unit);

/// A negative flag keeps an array from the last stress period, which the listing notes.
bool keeps_array(std::string_view name, int flag);
void read_areal_array(View2<float> values, const ArealArray& array, int flag, int input_unit);
/// Reads rates for a unit area, or builds them from the `flag` parameters that the next records
/// name, and makes them rates for a column.
void read_areal_rates(View2<float> values, const ArealRates& rates, int flag, int parameters,
                      int& print_code, int input_unit);
/// The layers lie between the lowest one allowed and the last of the grid.
void read_areal_layers(View2<int> layers, const ArealArray& array, int flag, int lowest,
                       int input_unit);
void check_layers(View2<const int> layers, std::string_view name, int lowest, int input_unit);

/// Layer 1 in every column.
Array2<int> top_layers(const GRIDDATA& grid);
/// Finds the highest cell of each column that is not inactive. No water passes a specified head:
/// such columns name layer 1, as those without any such cell do.
void find_highest_cells(const GRIDDATA& grid, View2<int> layers);

/// Calls action(column, cell) for each column whose cell has a variable head. Columns and cells are
/// numbered from 1 in storage order.
template <class Action>
void for_each_active_column(const GRIDDATA& grid, View2<const int> layers, Action action) {
  const int columns = grid.NCOLS * grid.NROWS;
  const int* const IBOUND = grid.IBOUND.data();
  for (int column = 1; column <= columns; ++column) {
    const int layer = layers.data()[column - 1];
    if (layer < 1) continue;
    const int cell = (layer - 1) * columns + column;
    if (IBOUND[cell - 1] > 0) action(column, cell);
  }
}
