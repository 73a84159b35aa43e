// Reads arrays: each is preceded by a control record that says where its values come from, how to
// scale them, how to read them and whether to print them.
#pragma once

#include <string_view>

#include "utilities/array.hpp"

// The title has 24 characters. The layer only chooses the wording of the listing: 1 or more for a
// layer, negative for a cross section, 0 for an array that belongs to no layer.
void UREADR1D(View1<float> array, std::string_view title, int input_unit);
void UREADR2D(View2<float> array, std::string_view title, int layer, int input_unit);
void UREADD2D(View2<double> array, std::string_view title, int layer, int input_unit);
void UREADI2D(View2<int> array, std::string_view title, int layer, int input_unit);
