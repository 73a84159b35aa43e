// Prints a layer or a cross section in the listing, or saves it in a file of its own.
#pragma once

#include <string>
#include <string_view>

#include "utilities/array.hpp"
#include "utilities/griddata.hpp"

/// " FOR LAYER" with its number, " FOR CROSS SECTION" when it is negative, nothing when it is 0.
std::string layer_text(int layer);

/// Numbers the columns above the rows of a printed array.
void UCOLHEAD(int first_column, int last_column, int margin, int values_per_line, int field_width);
/// Prints the array in strips of as many columns as fit on a line. The layer is 1 or more,
/// negative for a cross section, or 0 for no heading.
void UPRSTRIP(View2<const float> array, std::string_view text, int KSTEP, int KPERIOD, int layer,
              int print_code);
/// Prints whole rows, wrapped over as many lines as they need.
void UPRWRAP(View2<const float> array, std::string_view text, int KSTEP, int KPERIOD, int layer,
             int print_code);
/// The same for integers, with the nine print codes of integer arrays and no heading.
void print_integers(View2<const int> array, int print_code);
/// Prints a named array, or one line when all its values are equal.
void UPRARRAY(View2<const float> array, std::string_view name, int layer, int print_code);

/// Saves a layer in binary form: 44 bytes of header, then the values.
void USAVEBIN(View2<const float> array, std::string_view text, const StepTime& time, int layer,
              int unit);
/// Save a layer as text, row by row, in the format that the modeller gave.
void USAVEFMT(View2<const float> array, std::string_view text, const StepTime& time, int layer,
              int unit, std::string_view format, bool label);
void USAVEIFMT(View2<const int> array, std::string_view text, const StepTime& time, int layer,
               int unit, std::string_view format, bool label);
