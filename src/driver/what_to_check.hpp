// What a run that ends normally leaves to look at.
#pragma once

#include "driver/odd_heads.hpp"

/// What the time steps of a run have shown.
struct RunNotes {
  struct Discrepancy {
    double lacking = 0;  ///< water, per time
    double percent = 0;
    int KSTEP = 0, KPERIOD = 0;
  };
  Discrepancy worst;             ///< of the budgets
  double most_water = 0;         ///< that a time step has moved
  bool has_given_flows = false;  ///< rain, irrigation or wells, whatever the heads
  int waterless_period = 0;      ///< a steady one in which nothing moves, though wells are to pump
  OddHeads heads;
};

/// Looks at the budget and the heads of a time step that has converged.
void look_at_step(int KSTEP, int KPERIOD, int GRIDNUM, RunNotes& notes);

/// Warns of input files with records that nobody has read: a count that is too small, or an array
/// that this run does not need.
void warn_of_unread_input();

/// Ends the listing and the console with a line if there were warnings, if a budget is off or
/// empty, or if water stands far above the land.
void tell_what_to_check(int GRIDNUM, const RunNotes& notes);
