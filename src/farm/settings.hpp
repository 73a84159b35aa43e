// The header of the farm file: sizes, what is read when, how farms act, and what is written.
#pragma once

#include <string_view>

#include "farm/zordata.hpp"

/// Reads, checks and echoes the settings.
FarmSettings read_farm_settings(int unit);

/// Tells in words what a setting's code means; nothing when its words have no such code. They may
/// have a place for a number or a word.
void print_setting(int FarmSettings::*setting, int code, std::string_view insert = {});
