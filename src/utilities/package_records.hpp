// The integers that begin a package's file and each of its stress periods. They are written freely
// or in columns of 10, as the basic package's FREE option says.
#pragma once

#include <vector>

#include "utilities/words.hpp"

/// Takes the next integer of a package's first record. Option words may follow it.
int next_package_integer(InputLine& line);
/// Reads the record that begins a stress period.
std::vector<int> read_period_integers(int input_unit, int count);
