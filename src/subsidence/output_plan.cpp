/*
 * Keeps a word of flags for each time step of the run and answers from it what is due. start lays
 * out the steps, read then takes the forms and the records, and output joins the flags of a step
 * with the print code and unit of a kind. The steps of all periods lie in one vector, found
 * through the number of steps before their period.
 */
#include "subsidence/output_plan.hpp"

#include <algorithm>
#include <string>

#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

void echo(const std::string& label, int value) {
  list_line(text_at_right(label, 46), integer(value, 4));
}

/// A range as it was read, cut to 1 to `last`: empty when that is 0.
Range cut(int from, int to, int last) {
  // The upper end is cut first and then bounds the lower one. With 5 as the last, 3 to 99 gives 3
  // to 5, and 4 to 2 gives 2 to 2. With 0 it gives 1 to 0, which the loops skip.
  to = std::min(std::max(to, 1), last);
  return {std::max(std::min(from, to), 1), to};
}

}  // namespace

void OutputPlan::start(const GRIDDATA& grid, std::vector<OutputKind> kinds, int flags) {
  kinds_ = std::move(kinds);
  forms_.resize(kinds_.size());
  flag_count_ = flags;
  steps_before_ = {0, 0};
  // Periods of 3 and 5 steps give 0, 0, 3, 8, the last being the total. Step 1 of period 2 then
  // lies at 3 + 1 - 1 = 3.
  for (const int steps : grid.NSTEPS) steps_before_.push_back(steps_before_.back() + steps);
  steps_.resize(std::size_t(steps_before_.back()));
}

void OutputPlan::read_forms(int unit) {
  InputLine line = USKIPCMT(unit);
  list_line();
  for (std::size_t k = 0; k < kinds_.size(); ++k) {
    forms_[k].print_code = next_integer(line);
    forms_[k].unit = next_integer(line);
    echo(std::string(kinds_[k].name) + " PRINT FORMAT IS NUMBER", forms_[k].print_code);
    echo("UNIT FOR SAVING " + std::string(kinds_[k].unit_name) + " IS", forms_[k].unit);
  }
}

/// A flag above 0 asks for its output, 0 takes it back, and a negative one leaves it as it was.
void OutputPlan::read_record(int unit, const GRIDDATA& grid) {
  InputLine line = USKIPCMT(unit);
  const int first_period = next_integer(line), last_period = next_integer(line);
  const int first_step = next_integer(line), last_step = next_integer(line);
  Flags asked = 0, kept = 0;
  for (int flag = 1; flag <= flag_count_; ++flag) {
    const int value = next_integer(line);
    if (value > 0) asked |= Flags{1} << flag;
    if (value < 0) kept |= Flags{1} << flag;
  }
  const Range periods = cut(first_period, last_period, grid.NPER);
  for (std::ptrdiff_t p = periods.first; p <= periods.last; ++p) {
    const Range steps = cut(first_step, last_step, grid.NSTEPS(p));
    for (std::ptrdiff_t s = steps.first; s <= steps.last; ++s) {
      Flags& flags = steps_[std::size_t(steps_before_[std::size_t(p)] + s - 1)];
      // What is kept comes from earlier records, not from the step before. With flags 1 and 2 set,
      // the values -1, 0, 1 leave 1, clear 2 and add 3.
      flags = (flags & kept) | asked;
    }
  }
}

void OutputPlan::read(int unit, const GRIDDATA& grid, int records, std::string_view package) {
  read_forms(unit);
  for (int record = 1; record <= records; ++record) read_record(unit, grid);
  // Gathered after the last record, since a later one may take back what an earlier one asked for.
  for (const Flags flags : steps_) asked_ |= flags;
  for (std::size_t k = 0; k < kinds_.size(); ++k)
    if (kinds_[k].exists && has(asked_, kinds_[k].print_flag + 1))
      binary_output(forms_[k].unit,
                    std::string(trimmed(kinds_[k].unit_name)) + " OF " + std::string(package));
}

bool OutputPlan::ever_puts(int kind) const {
  const int flag = kinds_[std::size_t(kind)].print_flag;
  return has(asked_, flag) || has(asked_, flag + 1);
}

LayerOutput OutputPlan::output(int kind, std::string_view text, const StepTime& time) const {
  const auto k = std::size_t(kind);
  const Flags flags = flags_of(time.KSTEP, time.KPERIOD);
  const int flag = kinds_[k].print_flag;
  return {text, has(flags, flag), has(flags, flag + 1), forms_[k].print_code, forms_[k].unit, time};
}
