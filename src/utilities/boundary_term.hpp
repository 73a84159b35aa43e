// What the packages add to a cell's equation.
#pragma once

#include "utilities/griddata.hpp"

/// The flow inflow - conductance x head into a cell. The inflow holds a whole elevation times a
/// conductance: in single precision the flow would lose its digits high above the sea.
struct BoundaryTerm {
  double conductance = 0;
  double inflow = 0;

  double flow(double head) const { return inflow - conductance * head; }
};

inline void add_term(GRIDDATA& grid, int cell, const BoundaryTerm& term) {
  grid.CELLRHS.flat()(cell) -= term.inflow;
  if (term.conductance != 0) grid.CELLDIAG.flat()(cell) -= term.conductance;
}

/// Flow through a bed between water at this stage and the aquifer. Once the head has fallen below
/// the bed, the seepage no longer grows.
inline BoundaryTerm bed_leakage(double conductance, double stage, double bottom, double head) {
  if (head <= bottom) return {0, conductance * (stage - bottom)};
  return {conductance, conductance * stage};
}
