// Time-variant specified heads: listed cells whose head changes evenly from a value at the start of
// each stress period to another at its end.
#pragma once

#include "boundaries/boundary_list.hpp"

struct CHDDATA {
  BoundaryList CHDLIST;  ///< own values of an entry: the heads at the start and at the end
  int twice = 0;         ///< entries whose cells have others, as far as a warning has counted them
};

void GWF2CHD7AR(int GRIDNUM);
void GWF2CHD7RP(int GRIDNUM);
/// Sets the heads of the time step.
void GWF2CHD7AD(int KPERIOD, int GRIDNUM);
