// Rivers exchange water with the aquifer through their beds. Once the head has fallen below the
// bed, the seepage no longer grows.
#pragma once

#include "boundaries/boundary_list.hpp"

struct RIVDATA {
  BoundaryList RIVLIST;
};

/// Values of a river reach: its stage, the conductance of its bed and the bottom of the bed.
inline BoundaryTerm river_term(const float* reach, double head) {
  const float stage = reach[0], conductance = reach[1], bottom = reach[2];
  if (head <= double(bottom)) return {0, conductance * (stage - bottom)};
  return {conductance, conductance * stage};
}

void GWF2RIV7AR(int GRIDNUM);
void GWF2RIV7RP(int GRIDNUM);
void GWF2RIV7FORM(int GRIDNUM);
void GWF2RIV7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
