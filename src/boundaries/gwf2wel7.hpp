// Wells put water into their cells or pump it out, whatever the head.
#pragma once

#include "boundaries/boundary_list.hpp"

struct WELDATA {
  BoundaryList WELLIST;
};

/// Values of a well: its rate, positive into the aquifer.
inline BoundaryTerm well_term(const float* well, double) { return {0, double(well[0])}; }

void GWF2WEL7AR(int GRIDNUM);
void GWF2WEL7RP(int GRIDNUM);
void GWF2WEL7FORM(int GRIDNUM);
void GWF2WEL7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
/// What wells would pump if their cells had not run dry.
double wanted_from_dry_cells(int GRIDNUM);
