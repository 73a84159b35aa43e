// Rivers exchange water with the aquifer through their beds.
#pragma once

#include "boundaries/boundary_list.hpp"

struct RIVDATA {
  BoundaryList RIVLIST;
};

/// Values of a river reach: its stage, the conductance of its bed and the bottom of the bed.
inline BoundaryTerm river_term(const float* reach, double head) {
  const double stage = double(reach[0]), conductance = double(reach[1]), bottom = double(reach[2]);
  return bed_leakage(conductance, stage, bottom, head);
}

void GWF2RIV7AR(int GRIDNUM);
void GWF2RIV7RP(int GRIDNUM);
void GWF2RIV7FORM(int GRIDNUM);
void GWF2RIV7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
