#include "driver/what_to_check.hpp"

#include <algorithm>
#include <cmath>
#include <string>

#include "utilities/budget_table.hpp"
#include "utilities/file_types.hpp"
#include "utilities/files.hpp"
#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

struct Discrepancy {
  double percent = 0;
  int KSTEP = 0, KPERIOD = 0;
};
Discrepancy worst;
double most_water = 0;  ///< that a time step has moved

}  // namespace

void note_discrepancy(int KSTEP, int KPERIOD) {
  constexpr double NOTHING = 1E-6;  // of the most water: in such a step it stands still
  const BASDATA& bas = current<BASDATA>();
  double in = 0, out = 0;
  for (int entry = 1; entry < bas.IBUDENTRY; ++entry) {
    const BudgetTerm& term = bas.BUDGET[std::size_t(entry - 1)];
    in += double(term.rate_in);
    out += double(term.rate_out);
  }
  most_water = std::max(most_water, in + out);
  const double percent = std::fabs(percent_discrepancy(in, out));
  if (in + out > NOTHING * most_water && percent > worst.percent) worst = {percent, KSTEP, KPERIOD};
}

void warn_of_unread_input() {
  name_stress_period(0);
  const int control = current<GRIDDATA>().unit_of(OC);  // tells of its own missing time steps
  for (const int unit : units_of_input())
    if (unit != control) warn_of_rest(unit);
}

void tell_what_to_check() {
  constexpr double TOLERABLE = 1;
  std::string line;
  if (const int warnings = warnings_listed(); warnings > 0)
    line += " THE LISTING HAS " + std::to_string(warnings) +
            (warnings == 1 ? " WARNING." : " WARNINGS.");
  if (worst.percent > TOLERABLE)
    line += " THE BUDGET IS OFF BY UP TO " + std::string(fixed(worst.percent, 6, 2)) +
            " PERCENT, IN TIME STEP " + std::to_string(worst.KSTEP) + " OF STRESS PERIOD " +
            std::to_string(worst.KPERIOD) + ".";
  if (line.empty()) return;
  for (const int unit : {CONSOLE, listing()}) put_line(unit, line);
}
