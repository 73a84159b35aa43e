/*
 * Reads and checks the arrays, one value for each column of the grid, that say how much water a
 * package exchanges and with which layer. A negative flag leaves an array as it is; otherwise new
 * values come from the file or, for rates, from parameters. Rates are multiplied by the cell's
 * area as soon as they are read, so callers hold volumes per time. Layer numbers are either read
 * and checked against the grid or found from IBOUND, and for_each_active_column then turns them
 * into cells.
 */
#include "boundaries/areal.hpp"

#include <algorithm>

#include "utilities/array_readers.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"

void print_option(int option, std::string_view connection) {
  // The option has to be 1, 2 or 3, as it picks the text without a check.
  const char* const cells[] = {" TOP LAYER", " ONE SPECIFIED NODE IN EACH VERTICAL COLUMN",
                               " HIGHEST ACTIVE NODE IN EACH VERTICAL COLUMN"};
  list_line(" OPTION ", integer(option), " -- ", connection, cells[option - 1]);
}

void print_option(int option, std::string_view connection, int budget_unit) {
  print_option(option, connection);
  if (budget_unit > 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE SAVED ON UNIT ", integer(budget_unit, 4));
}

void read_areal_parameters(const ArealRates& rates, int count, int input_unit) {
  list_line();
  list_line();
  list_line(" ", integer(count, 5), rates.label);
  for (int i = 0; i < count; ++i)
    if (UPARARRRP(input_unit, {}, true, 0).type != rates.type)
      bad_input(input_unit, "Parameter type must be ", rates.type);
}

bool keeps_array(std::string_view name, int flag) {
  if (flag >= 0) return false;
  list_line();
  list_line(" REUSING ", name, " FROM LAST STRESS PERIOD");
  return true;
}

void read_areal_array(View2<float> values, const ArealArray& array, int flag, int input_unit) {
  if (!keeps_array(array.name, flag)) UREADR2D(values, array.title, 0, input_unit);
}

void read_areal_rates(View2<float> values, const ArealRates& rates, int flag, int parameters,
                      int& print_code, int input_unit) {
  // Returning here also skips the multiplication at the end. Values that are kept have had it
  // already, and a second one would scale them by the area again.
  if (keeps_array(rates.array.name, flag)) return;
  if (parameters == 0) {
    UREADR2D(values, rates.array.title, 0, input_unit);
  } else {
    UPARCLRACT(rates.type);
    for (int i = 0; i < 3; ++i) list_line();
    list_line(" ", rates.array.name, " array defined by the following parameters:");
    // With parameters the flag is the number of names that follow, so zero would leave the rates
    // undefined.
    if (flag == 0)
      bad_input(input_unit, "ERROR: When parameters are defined for the ", rates.type,
                " Package, at least one parameter\n must be specified each stress period -- STOP "
                "EXECUTION (",
                rates.stage, ")");
    UPARARRSUB2(values, 0, flag, input_unit, rates.type, rates.array.title, rates.type, print_code);
  }
  // A rate of 0.001 on a cell of 100 by 100 becomes 10.
  multiply_by_area(current<GRIDDATA>(), values);
}

void read_areal_layers(View2<int> layers, const ArealArray& array, int flag, int lowest,
                       int input_unit) {
  if (keeps_array(array.name, flag)) return;
  UREADI2D(layers, array.title, 0, input_unit);
  check_layers(layers, array.name, lowest, input_unit);
}

void check_layers(View2<const int> layers, std::string_view name, int lowest, int input_unit) {
  for (int row = 1; row <= layers.extent(2); ++row)
    for (int column = 1; column <= layers.extent(1); ++column) {
      const int layer = layers(column, row);
      // The lowest layer allowed is the caller's choice; a bound of 0 lets a column go without a
      // cell, which for_each_active_column skips.
      if (layer >= lowest && layer <= current<GRIDDATA>().NLAYS) continue;
      bad_input(input_unit, "INVALID LAYER NUMBER IN ", name, " FOR COLUMN", integer(column, 4),
                "  ROW", integer(row, 4), "  :", integer(layer, 4));
    }
}

Array2<int> top_layers(const GRIDDATA& grid) {
  Array2<int> layers(grid.NCOLS, grid.NROWS);
  std::fill(layers.begin(), layers.end(), 1);
  return layers;
}

void find_highest_cells(const GRIDDATA& grid, View2<int> layers) {
  // The cells of a layer lie together in memory, so adding this number leads to the cell below.
  const std::ptrdiff_t columns = layers.size();
  for (std::ptrdiff_t column = 0; column < columns; ++column) {
    const int* IBOUND = grid.IBOUND.data() + column;
    int layer = 1;
    while (*IBOUND == 0 && layer < grid.NLAYS) {
      IBOUND += columns;
      ++layer;
    }
    // IBOUND values of 0, 0, 1 from the top down give layer 3. With 0, -1, 1 the search stops at
    // the specified head and gives layer 1, whose cell is inactive, so for_each_active_column
    // passes the column by.
    layers.data()[column] = *IBOUND > 0 ? layer : 1;
  }
}
