// Evapotranspiration: water that leaves one cell of each column, less of it the deeper the head.
#pragma once

#include "boundaries/evapotranspiration.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"

struct EVTDATA {
  int NEVTOP = 0;  ///< which cell loses the water: see ArealOption
  int EVTCBUNIT = 0;
  int EVTNPAR = 0;
  int EVTPRTCODE = 0;  ///< print code of rates that parameters give
  Array2<float> EVTR;  ///< largest volume in a unit of time
  Array2<float> EXDP;  ///< depth below SURF from which on nothing is lost
  Array2<float> SURF;
  Array2<int> IEVT;        ///< the layer that loses it
  FloodedColumns flooded;  ///< in the current time step
};

/// What a column, counted from 1, loses at this head of its cell.
BoundaryTerm term_of_column(const EVTDATA& evt, int column, double head);

void GWF2EVT7AR(int GRIDNUM);
void GWF2EVT7RPSS(int GRIDNUM);
void GWF2EVT7FORM(int GRIDNUM);
/// Tells whether flooded columns lose what the last iteration reckoned with.
Imbalance GWF2EVT7IMBALANCE(int GRIDNUM);
void GWF2EVT7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
