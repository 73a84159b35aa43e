// What a run that ends normally leaves to look at.
#pragma once

/// Looks at the sums of the time step's budget. Keeps the worst of all steps, and the first one in
/// which wells find no water at all.
void note_budget(int KSTEP, int KPERIOD, int GRIDNUM);

/// Warns of input files with records that nobody has read: a count that is too small, or an array
/// that this run does not need.
void warn_of_unread_input();

/// Ends the listing and the console with a line if there were warnings, if a budget is off or
/// empty, or if water stands far above the land.
void tell_what_to_check(int GRIDNUM);
