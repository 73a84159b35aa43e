// The files that the farm process writes by itself, and what their lines share.
#pragma once

#include <string>
#include <vector>

#include "farm/zordata.hpp"
#include "utilities/files.hpp"
#include "utilities/listing.hpp"

/// The unit of one of the files, which its first use begins anew.
int farm_output(ZORDATA& zor, const char* name, FileForm form = FileForm::text);

/// When something is reported.
struct FarmTime {
  int KSTEP, KPERIOD;
  std::string elapsed, unit;  ///< 14 characters each

  FarmTime(int step, int period);
  bool is_first() const { return KSTEP == 1 && KPERIOD == 1; }
};

/// The heading of records that begin with the time and the farm.
std::string farm_heading(const FarmTime& time, const std::vector<std::string>& labels,
                         std::size_t width);
/// Whether a step has records on units of the user's: in compact form only where output control
/// asks for them.
bool has_farm_records();
/// Notes a step's records in the listing and begins them: the labels once, or in compact form the
/// header of a list.
void begin_farm_records(int unit, const FarmTime& time, const std::string& title,
                        const char* compact_title, int farms,
                        const std::vector<std::string>& labels);

/// A value of a farm's line in a text file: plain unless it is small or very large.
Field farm_value(double value, int width);
