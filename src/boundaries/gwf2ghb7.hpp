// General-head boundaries join their cells to outside water of a given head.
#pragma once

#include "boundaries/boundary_list.hpp"

struct GHBDATA {
  BoundaryList GHBLIST;
};

/// Values of a boundary: its head and its conductance.
inline BoundaryTerm general_head_term(const float* boundary, double) {
  const double head = double(boundary[0]), conductance = double(boundary[1]);
  return {conductance, conductance * head};
}

void GWF2GHB7AR(int GRIDNUM);
void GWF2GHB7RP(int GRIDNUM);
void GWF2GHB7FORM(int GRIDNUM);
void GWF2GHB7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
