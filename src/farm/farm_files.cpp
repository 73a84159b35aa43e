/*
 * Opens the farm process's own files on first use and gives their lines a common time, heading and
 * number format. Reports build a FarmTime first, since headings and records take their time
 * columns from it.
 */
#include "farm/farm_files.hpp"

#include <array>
#include <cmath>

#include "utilities/budget_records.hpp"
#include "utilities/listing.hpp"

int farm_output(ZORDATA& zor, const char* name, FileForm form) {
  // The listing names the unit of the binary file. Those of the texts follow it.
  constexpr int BINARY = 1005, FIRST_TEXT = 1006;
  // The lookup creates a missing entry as 0, which means not yet opened. Being a reference, it
  // also stores the new unit for later calls.
  int& unit = zor.output_units[name];
  if (unit != 0) return unit;
  unit = free_unit(form == FileForm::binary ? BINARY : FIRST_TEXT);
  const std::string why = open_file(unit, name, {form, FileStatus::replace});
  if (!why.empty()) stop_run("CANNOT WRITE FILE \"", name, "\": ", why);
  return unit;
}

FarmTime::FarmTime(int step, int period) : KSTEP(step), KPERIOD(period) {
  constexpr std::array<const char*, 6> UNITS = {"", "SECONDS", "MINUTES", "HOURS", "DAYS", "YEARS"};
  // A unit code outside 0 to 5 throws here.
  unit = text_at_right(UNITS.at(std::size_t(current<GRIDDATA>().ITIMEUNIT)), 14);
  const double time = current<BASDATA>().TOTTIME;
  // Time 0 is below the lower bound and so appears with an exponent.
  elapsed =
      std::string(time >= 1.0E7 || time < 1.0E-10 ? exponent(time, 14, 7) : fixed(time, 14, 2));
}

std::string farm_heading(const FarmTime& time, const std::vector<std::string>& labels,
                         std::size_t width) {
  std::string heading = "         PER         STP" + time.unit + "         FID";
  for (const std::string& label : labels) heading += text_at_right(label, width);
  return heading;
}

bool has_farm_records() {
  const BASDATA& bas = current<BASDATA>();
  return bas.ICOMPACT != 2 || bas.ICBCFL == 2;
}

void begin_farm_records(int unit, const FarmTime& time, const std::string& title,
                        const char* compact_title, int farms,
                        const std::vector<std::string>& labels) {
  const BASDATA& bas = current<BASDATA>();
  if (bas.ICOMPACT == 2) {
    UBDSV2(step_time(bas, time.KSTEP, time.KPERIOD), compact_title, unit, farms);
    return;
  }
  list_line(" SAVING \"", title, "\" ON UNIT", integer(unit, 4), " AT TIME STEP",
            integer(time.KSTEP, 3), ", STRESS PERIOD", integer(time.KPERIOD, 4));
  // In this form the labels are written only once, ahead of the first step's records.
  if (time.is_first()) binary_output(unit).write(farm_heading(time, labels, 12));
}

Field farm_value(double value, int width) {
  const double size = std::fabs(value);
  // 0.05 gets an exponent, while 0 and rests up to 1E-10 are printed as plain zeros.
  return size >= 1E10 || (size < 0.1 && size > 1E-10) ? exponent(value, width, 4)
                                                      : fixed(value, width, 4);
}
