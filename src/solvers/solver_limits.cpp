/*
 * Gathers pointers into the data of those solvers that exist for a grid, so that writing through
 * them changes the solver's own limits.
 */
#include "solvers/solver_limits.hpp"

#include "solvers/de47.hpp"
#include "solvers/gmg1.hpp"
#include "solvers/pcg7.hpp"
#include "solvers/sip7.hpp"

namespace {

template <class Data>
void add(std::vector<SolverLimits>& limits, int GRIDNUM, float Data::*RCLOSE = nullptr) {
  if (!exists<Data>(GRIDNUM)) return;
  Data& solver = select<Data>(GRIDNUM);
  // SIPDATA and DE4DATA are added without a member pointer, which leaves their residual criterion
  // null.
  limits.push_back(
      {&solver.MXITER, &solver.HCLOSE, RCLOSE == nullptr ? nullptr : &(solver.*RCLOSE)});
}

}  // namespace

std::vector<SolverLimits> solver_limits(int GRIDNUM) {
  std::vector<SolverLimits> limits;
  add<SIPDATA>(limits, GRIDNUM);
  add<DE4DATA>(limits, GRIDNUM);
  add(limits, GRIDNUM, &PCGDATA::RCLOSE);
  add(limits, GRIDNUM, &GMGDATA::RCLOSE);
  return limits;
}
