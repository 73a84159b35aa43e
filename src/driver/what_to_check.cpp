#include "driver/what_to_check.hpp"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>
#include <vector>

#include "boundaries/gwf2wel7.hpp"
#include "driver/gwf2bas7.hpp"
#include "driver/odd_heads.hpp"
#include "solvers/solver_limits.hpp"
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
double most_water = 0;         ///< that a time step has moved
bool has_given_flows = false;  ///< see is_given
int waterless_period = 0;      ///< a steady one in which nothing moves, though wells are to pump

/// Whether the input gives a flow, whatever the heads: rain, irrigation and wells.
bool is_given(const BudgetTerm& term) {
  const auto has = [&](const char* word) { return term.name.find(word) != std::string::npos; };
  return (has("RECH") || has("WELLS")) && term.rate_in + term.rate_out > 0;
}

/// What may seem to flow where water stands still, as heads differ from cell to cell by what the
/// solvers leave open: usual conductance x HCLOSE x cells side by side, in and out.
double flow_at_rest(int GRIDNUM) {
  constexpr float ROUNDING = 1E-6F, LOOSEST = 0.01F;  // a larger HCLOSE closes nothing
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  std::vector<float> conductances;
  for (const Array3<float>* faces : {&grid.CONDROW, &grid.CONDCOL, &grid.CONDVERT})
    std::copy_if(faces->begin(), faces->end(), std::back_inserter(conductances),
                 [](float conductance) { return conductance > 0; });
  if (conductances.empty()) return 0;
  const auto median = conductances.begin() + std::ptrdiff_t(conductances.size() / 2);
  std::nth_element(conductances.begin(), median, conductances.end());
  const int side_by_side = grid.NCELLS / std::max({grid.NCOLS, grid.NROWS, grid.NLAYS});
  const float open = std::clamp(*solver_limits(GRIDNUM).back().HCLOSE, ROUNDING, LOOSEST);
  return 2 * double(*median) * double(open) * side_by_side;
}

}  // namespace

void note_budget(int KSTEP, int KPERIOD, int GRIDNUM) {
  const BASDATA& bas = current<BASDATA>();
  double in = 0, out = 0;
  for (int entry = 1; entry < bas.IBUDENTRY; ++entry) {
    const BudgetTerm& term = bas.BUDGET[std::size_t(entry - 1)];
    in += double(term.rate_in);
    out += double(term.rate_out);
    has_given_flows |= is_given(term);
  }
  most_water = std::max(most_water, in + out);
  const double lacking = std::fabs(in - out), percent = std::fabs(percent_discrepancy(in, out));
  if (percent > TOLERABLE && lacking > worst.lacking) worst = {lacking, percent, KSTEP, KPERIOD};
  const GRIDDATA& grid = current<GRIDDATA>();
  constexpr double TRACE = 1E-6;  // of what wells want: closure leaves that much
  if (waterless_period == 0 && grid.SSFLAG(KPERIOD) != 0 && grid.active(WEL) &&
      in + out < TRACE * wanted_from_dry_cells(GRIDNUM))
    waterless_period = KPERIOD;
}

void warn_of_unread_input() {
  name_stress_period(0);
  warn_of_undefined_parameters(current<PARAMDATA>());
  const int control = current<GRIDDATA>().unit_of(OC);  // tells of its own missing time steps
  for (const int unit : units_of_input())
    if (unit != control) warn_of_rest(unit);
}

void tell_what_to_check(int GRIDNUM) {
  constexpr double NOTHING = 1E-3;  // of the most water: in such a step it stands still
  std::string line;
  if (const int warnings = warnings_listed(); warnings > 0)
    line += " THE LISTING HAS " + std::to_string(warnings) +
            (warnings == 1 ? " WARNING." : " WARNINGS.");
  if (worst.lacking > NOTHING * most_water &&
      (has_given_flows || most_water > flow_at_rest(GRIDNUM)))
    line += " THE BUDGET IS OFF BY UP TO " + std::string(fixed(worst.percent, 6, 2)) +
            " PERCENT, IN TIME STEP " + std::to_string(worst.KSTEP) + " OF STRESS PERIOD " +
            std::to_string(worst.KPERIOD) + ".";
  line += water_above_land();
  if (waterless_period != 0)
    line += " NO WATER MOVES IN STRESS PERIOD " + std::to_string(waterless_period) +
            ": THE WELLS WANT MORE THAN RAIN AND BOUNDARIES CAN GIVE THEM, AND A STEADY PERIOD HAS "
            "NO STORAGE.";
  if (line.empty()) return;
  for (const int unit : {CONSOLE, listing()}) put_line(unit, line);
}
