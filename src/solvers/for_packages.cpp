/*
 * Answers the packages' questions from whichever solver the current grid has active, and touches
 * the data of DE4 or SIP only after testing for that solver.
 */
#include "solvers/for_packages.hpp"

#include "solvers/de47.hpp"
#include "solvers/sip7.hpp"
#include "utilities/file_types.hpp"

void equations_have_changed() {
  if (current<GRIDDATA>().active(DE4)) current<DE4DATA>().DELTPREV = 0;
}

bool solvers_find_levels() {
  const GRIDDATA& grid = current<GRIDDATA>();
  return !grid.active(SIP) && !grid.active(DE4);
}

bool head_has_settled(int cell) {
  if (!current<GRIDDATA>().active(SIP)) return false;
  const SIPDATA& sip = current<SIPDATA>();
  return is_closed(double(sip.SIPHCHG.flat()(cell)), sip.HCLOSE);
}
