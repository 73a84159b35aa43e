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

/// A budget may be off by so many percent.
constexpr double TOLERABLE = 1;

struct Discrepancy {
  double lacking = 0;  ///< water, per time
  double percent = 0;
  int KSTEP = 0, KPERIOD = 0;
};
Discrepancy worst;
double most_water = 0;  ///< that a time step has moved

/// What rounding may leave of the terms in the cell equations. They hold whole elevations, and
/// flows are small differences of them.
double rounding(const GRIDDATA& grid) {
  double terms = 0;
  for (const double term : grid.CELLRHS) terms += std::fabs(term);
  return 1E-12 * terms;
}

}  // namespace

void note_discrepancy(int KSTEP, int KPERIOD) {
  const BASDATA& bas = current<BASDATA>();
  double in = 0, out = 0;
  for (int entry = 1; entry < bas.IBUDENTRY; ++entry) {
    const BudgetTerm& term = bas.BUDGET[std::size_t(entry - 1)];
    in += double(term.rate_in);
    out += double(term.rate_out);
  }
  most_water = std::max(most_water, in + out);
  const double lacking = std::fabs(in - out), percent = std::fabs(percent_discrepancy(in, out));
  if (percent > TOLERABLE && lacking > worst.lacking && lacking > rounding(current<GRIDDATA>()))
    worst = {lacking, percent, KSTEP, KPERIOD};
}

void warn_of_unread_input() {
  name_stress_period(0);
  const int control = current<GRIDDATA>().unit_of(OC);  // tells of its own missing time steps
  for (const int unit : units_of_input())
    if (unit != control) warn_of_rest(unit);
}

void tell_what_to_check() {
  constexpr double NOTHING = 1E-3;  // of the most water: in such a step it stands still
  std::string line;
  if (const int warnings = warnings_listed(); warnings > 0)
    line += " THE LISTING HAS " + std::to_string(warnings) +
            (warnings == 1 ? " WARNING." : " WARNINGS.");
  if (worst.lacking > NOTHING * most_water)
    line += " THE BUDGET IS OFF BY UP TO " + std::string(fixed(worst.percent, 6, 2)) +
            " PERCENT, IN TIME STEP " + std::to_string(worst.KSTEP) + " OF STRESS PERIOD " +
            std::to_string(worst.KPERIOD) + ".";
  if (line.empty()) return;
  for (const int unit : {CONSOLE, listing()}) put_line(unit, line);
}
