// Interbed storage: beds of silt and clay that follow the head of their cell at once. They give up
// water elastically while the head falls to its lowest so far, and much more below that.
#pragma once

#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/imbalance.hpp"

struct IBSDATA {
  int IBCBCUNIT = 0;  ///< unit of the cell-by-cell records
  int IBOCFLAG = 0;   ///< above 0: the file goes on with a record for each transient time step
  int IBSUBFMT = 0, IBCOMFMT = 0, IBHCFMT = 0;  ///< print codes; negative for the strip layout
  int IBSUBUNIT = 0, IBCOMUNIT = 0, IBHCUNIT = 0;
  Array1<int> IBLAYFLAG;  ///< for each layer of the model: above 0 when it has interbeds
  Array1<int> IBLAYLIST;  ///< the layers with interbeds, from the top down
  // By column, row and place in that list:
  Array3<double> PRECONH;      ///< preconsolidation head: the lowest so far
  Array3<float> IBELASTIC;     ///< water that a cell's beds release for each unit of head, above it
  Array3<float> IBVIRGIN;      ///< the same below it
  Array3<double> IBCOMPACT;    ///< compaction since the start
  Array3<BoundaryTerm> terms;  ///< what the beds put into the last cell equations
};

void GWF2IBS7AR(int GRIDNUM);
void GWF2IBS7RP(int KPERIOD, int GRIDNUM);
void GWF2IBS7FORM(int KPERIOD, int GRIDNUM);
Imbalance GWF2IBS7IMBALANCE(int KPERIOD, int GRIDNUM);
void GWF2IBS7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
/// Reads what the step is to print and save, and does it.
void GWF2IBS7OUTP(int KSTEP, int KPERIOD, int GRIDNUM);
