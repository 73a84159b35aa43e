// Records of integers whose form follows the basic package's FREE option.
#pragma once

#include <initializer_list>

#include "utilities/words.hpp"

/// Takes the integers that a record begins with: its first words in free format, else fields of ten
/// columns. Words that follow them are next.
void take_integers(InputLine& line, std::initializer_list<int*> values);
/// Reads a record that holds only these integers: a free-format list, else fields of ten columns.
void read_integers(int unit, std::initializer_list<int*> values);
