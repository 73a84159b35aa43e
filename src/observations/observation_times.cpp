#include "observations/observation_times.hpp"

#include <algorithm>
#include <cfloat>

#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"

namespace {

/// A time step, in units of time since the start of the reference period.
struct StepPlace {
  int number;  ///< counted over the whole run
  int period;
  double begin, end;
};

/// How far a time may lie from the end of a step and still be meant for it.
double rounding(double time, double length) {
  return std::max(1e-6 * length, double(FLT_EPSILON) * time);
}
bool is_behind(double time, double end, double length) {
  return time - end > rounding(time, length);
}

/// Finds the step that holds a time; none has the number 0. The last step of a period ends with it,
/// whatever the lengths of the steps add up to.
StepPlace find_step(const GRIDDATA& grid, int IREFSP, double time) {
  int number = 0;
  for (int period = 1; period < IREFSP; ++period) number += grid.NSTEPS(period);
  double begin = 0;
  for (int period = IREFSP; period <= grid.NPER; ++period) {
    const int steps = grid.NSTEPS(period);
    const double PERLEN = double(grid.PERLEN(period)), period_end = begin + PERLEN;
    if (is_behind(time, period_end, PERLEN)) {
      number += steps;
      begin = period_end;
      continue;
    }
    double length = first_step_length(grid, period);
    for (int step = 1; step <= steps; ++step, length *= double(grid.TSMULT(period))) {
      const double end = step == steps ? period_end : begin + length;
      ++number;
      const bool is_last = step == steps && period == grid.NPER;
      if (is_last || !is_behind(time, end, end - begin)) return {number, period, begin, end};
      begin = end;
    }
  }
  return {};
}

}  // namespace

ObservationTime UOBSTI(const InputLine& record, std::string_view name, int IREFSP, float TOFFSET,
                       float TOFFMULT, ObservationKind kind) {
  const GRIDDATA& grid = current<GRIDDATA>();
  if (IREFSP < 1 || IREFSP > grid.NPER)
    bad_input(record, "REFERENCE STRESS PERIOD (IREFSP) WAS SPECIFIED AS ", integer(IREFSP, 5),
              ", BUT IT MUST BE\n BETWEEN 1 AND NPER (OF THE DISCRETIZATION INPUT "
              "FILE)\n -- STOP EXECUTION (UOBSTI)");
  const double time = double(TOFFSET) * double(TOFFMULT);
  if (TOFFSET < 0 || time < 0)
    bad_input(record, "TOFFSET IS NEGATIVE FOR OBSERVATION ", quoted(trimmed(name)),
              " -- STOP EXECUTION (UOBSTI)");
  const StepPlace step = find_step(grid, IREFSP, time);
  if (step.number == 0)
    bad_input(record, "TIME SPECIFIED FOR OBSERVATION ", quoted(trimmed(name)),
              " IS AFTER END OF SIMULATION\n -- STOP EXECUTION (UOBSTI)");

  const double length = step.end - step.begin;
  const bool at_end = time >= step.end - rounding(time, length);
  if (grid.SSFLAG(step.period) != 0) {
    if (!at_end)
      list_line(" Observation within a steady-state time step has",
                " been moved to the end of the time step.");
    return {step.number, 1};
  }
  if (step.number == 1) {
    // There is no earlier step to draw a line from.
    if (kind == ObservationKind::flow) {
      list_line(" The observation is in the first time step of the",
                " simulation, but the observation type does not allow this.");
      list_line(" The observation is being moved to the end of the time step.");
    } else if (time == 0) {
      bad_input(record,
                "An observation cannot be placed at the very beginning of the simulation if the "
                "first period is transient.");
    }
    return {1, 1};
  }
  return {step.number, at_end ? 1 : (time - step.begin) / length};
}
