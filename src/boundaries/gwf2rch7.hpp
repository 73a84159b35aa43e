// Recharge: water that enters one cell of each column at a given rate.
#pragma once

#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"

struct RCHDATA {
  int NRCHOP = 0;  ///< which cell receives the water: see ArealOption
  int RCHCBUNIT = 0;
  int RCHNPAR = 0;
  int RCHPRTCODE = 0;  ///< print code of rates that parameters give
  Array2<float> RECH;  ///< volume in a unit of time
  Array2<int> IRCH;    ///< the layer that receives it
};

/// What a column, counted from 1, receives at any head.
inline BoundaryTerm term_of_column(const RCHDATA& rch, int column, double) {
  return {0, double(rch.RECH.data()[column - 1])};
}

void GWF2RCH7AR(int GRIDNUM);
void GWF2RCH7RPLL(int GRIDNUM);
void GWF2RCH7FORM(int GRIDNUM);
void GWF2RCH7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
