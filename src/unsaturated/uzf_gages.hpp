// Gages of the unsaturated zone: files with a line for each time step about one column or about all
// of them.
#pragma once

#include "unsaturated/uzf_column.hpp"

struct UZFDATA;

enum UzfGageOption : int { gage_volumes = 1, gage_volumes_and_rates, gage_profile, gage_model };

struct UzfGage {
  int row = 0, column = 0;
  int unit = 0;  ///< 0 for no output
  int option = 0;
  SoilWater volumes;  ///< of its column since the run began
};

/// Reads so many gages and begins their files.
void read_gages(UZFDATA& uzf, int count, int input_unit);
/// Writes what they tell of a time step.
void write_gages(UZFDATA& uzf);
