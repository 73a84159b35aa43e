// Segmented evapotranspiration: between the surface and the extinction depth the rate falls along
// several lines.
#pragma once

#include "boundaries/evapotranspiration.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"

struct ETSDATA {
  int ETSOPT = 0;  ///< which cell loses the water: the top layer's or a given one, see ArealOption
  int ETSCBUNIT = 0;
  int ETSNPAR = 0;
  int ETSPRTCODE = 20;     ///< print code of rates that parameters give
  int ETSNSEG = 1;         ///< number of lines
  Array2<int> IETS;        ///< the layer that loses water, 0 for none
  Array2<float> ETSR;      ///< largest volume in a unit of time
  Array2<float> ETSX;      ///< depth below ETSS from which on nothing is lost
  Array2<float> ETSS;      ///< surface
  Array3<float> PXDP;      ///< where each line but the last ends, as a part of ETSX
  Array3<float> PETM;      ///< the rate there, as a part of ETSR
  FloodedColumns flooded;  ///< in the current time step
};

/// What a column, counted from 1, loses at this head of its cell.
BoundaryTerm term_of_column(const ETSDATA& ets, int column, double head);

void GWF2ETS7ALP(int GRIDNUM);
void GWF2ETS7RPSS(int GRIDNUM);
void GWF2ETS7FORM(int GRIDNUM);
/// Tells whether flooded columns lose what the last iteration reckoned with.
Imbalance GWF2ETS7IMBALANCE(int GRIDNUM);
void GWF2ETS7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
