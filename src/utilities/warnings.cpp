/*
 * Keeps the run's count of warnings and words those about cells.
 */
#include "utilities/warnings.hpp"

#include "utilities/griddata.hpp"

namespace {
int listed = 0;
}

void count_warning() { ++listed; }
int warnings_listed() { return listed; }

void OddCells::warn_of_more(int& told) const {
  if (count_ <= told) return;
  // Remembered for the next call, which stays silent until the count grows further.
  told = count_;
  warn();
}

void warn_of_cells(const std::string& fault, int count, int first) {
  if (count == 0) return;
  list_line();
  list_warning(" WARNING: ", fault, ": ", integer(count),
               ". THE FIRST: ", cell_text(current<GRIDDATA>(), first));
}
