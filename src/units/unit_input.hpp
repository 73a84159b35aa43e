// The records of the hydrogeologic units: their geometry, their flags and their print codes.
#pragma once

#include <string_view>

#include "units/gwf2huf7.hpp"
#include "utilities/words.hpp"

/// Begins a part of the listing.
void list_section(std::string_view title);
/// The number of the unit that the next word names, 0 for "ALL" where that is allowed.
int next_unit(InputLine& line, const HUFDATA& huf, bool may_be_all);

/// Reads the name, the top and the thickness of every unit.
void SGWF2HUF7UNITS(int input_unit, const GRIDDATA& grid, HUFDATA& huf);
void read_unit_flags(int input_unit, HUFDATA& huf);
/// Reads to the end of the file, or to the first record about something else.
void read_print_codes(int input_unit, const GRIDDATA& grid, HUFDATA& huf);
