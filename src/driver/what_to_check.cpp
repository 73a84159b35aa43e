#include "driver/what_to_check.hpp"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>
#include <vector>

#include "boundaries/gwf2wel7.hpp"
#include "driver/dry_starts.hpp"
#include "driver/gwf2bas7.hpp"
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

/// Keeps the worst budget of all steps, and the first one in which wells find no water at all.
void note_budget(int KSTEP, int KPERIOD, int GRIDNUM, RunNotes& notes) {
  const BASDATA& bas = current<BASDATA>();
  double in = 0, out = 0;
  for (int entry = 1; entry < bas.IBUDENTRY; ++entry) {
    const BudgetTerm& term = bas.BUDGET[std::size_t(entry - 1)];
    in += double(term.rate_in);
    out += double(term.rate_out);
    notes.has_given_flows |= is_given(term);
  }
  notes.most_water = std::max(notes.most_water, in + out);
  const double lacking = std::fabs(in - out), percent = std::fabs(percent_discrepancy(in, out));
  if (percent > TOLERABLE && lacking > notes.worst.lacking)
    notes.worst = {lacking, percent, KSTEP, KPERIOD};
  const GRIDDATA& grid = current<GRIDDATA>();
  constexpr double TRACE = 1E-6;  // of what wells want: closure leaves that much
  if (notes.waterless_period == 0 && grid.SSFLAG(KPERIOD) != 0 && grid.active(WEL) &&
      in + out < TRACE * wanted_from_dry_cells(GRIDNUM))
    notes.waterless_period = KPERIOD;
}

}  // namespace

void look_at_step(int KSTEP, int KPERIOD, int GRIDNUM, RunNotes& notes) {
  note_budget(KSTEP, KPERIOD, GRIDNUM, notes);
  look_for_odd_heads(KPERIOD, notes.heads);
}

void warn_of_unread_input() {
  name_stress_period(0);
  warn_of_undefined_parameters(current<PARAMDATA>());
  const int control = current<GRIDDATA>().unit_of(OC);  // tells of its own missing time steps
  for (const int unit : units_of_input())
    if (unit != control) warn_of_rest(unit);
}

void tell_what_to_check(int GRIDNUM, const RunNotes& notes) {
  constexpr double NOTHING = 1E-3;  // of the most water: in such a step it stands still
  std::string line;
  if (const int warnings = warnings_listed(); warnings > 0)
    line += " THE LISTING HAS " + std::to_string(warnings) +
            (warnings == 1 ? " WARNING." : " WARNINGS.");
  const RunNotes::Discrepancy& worst = notes.worst;
  if (worst.lacking > NOTHING * notes.most_water &&
      (notes.has_given_flows || notes.most_water > flow_at_rest(GRIDNUM)))
    line += " THE BUDGET IS OFF BY UP TO " + std::string(fixed(worst.percent, 6, 2)) +
            " PERCENT, IN TIME STEP " + std::to_string(worst.KSTEP) + " OF STRESS PERIOD " +
            std::to_string(worst.KPERIOD) + ".";
  line += notes.heads.where;
  if (notes.waterless_period != 0)
    line += " NO WATER MOVES IN STRESS PERIOD " + std::to_string(notes.waterless_period) +
            ": THE WELLS WANT MORE THAN RAIN AND BOUNDARIES CAN GIVE THEM, AND A STEADY PERIOD HAS "
            "NO STORAGE.";
  const std::string raise = notes.waterless_period == 1 ? advice_on_dry_starts() : "";
  if (!raise.empty()) line += " " + raise + ".";
  if (line.empty()) return;
  for (const int unit : {CONSOLE, listing()}) put_line(unit, line);
}
