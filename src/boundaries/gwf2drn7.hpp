// Drains take water out of their cells while the head stands above them.
#pragma once

#include "boundaries/boundary_list.hpp"

struct DRNDATA {
  BoundaryList DRNLIST;
};

/// Values of a drain: its elevation and its conductance.
inline BoundaryTerm drain_term(const float* drain, double head) {
  const double elevation = double(drain[0]), conductance = double(drain[1]);
  if (head <= elevation) return {};
  return {conductance, conductance * elevation};
}

void GWF2DRN7AR(int GRIDNUM);
void GWF2DRN7RP(int GRIDNUM);
void GWF2DRN7FORM(int GRIDNUM);
void GWF2DRN7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
