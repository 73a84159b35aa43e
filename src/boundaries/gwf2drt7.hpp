// Drains that may return part of their water to another cell.
#pragma once

#include "boundaries/boundary_list.hpp"

struct DRTDATA {
  /// Own values of an entry: those of a drain, then with RETURNFLOW the layer, row and column of
  /// the recipient and the proportion that it gets, all 0 when nothing returns.
  BoundaryList DRTLIST;
  int RETFLOW = 0;         ///< number of values about the recipient, 4 or 0
  int NRETURN = 0;         ///< active entries with a recipient
  Array1<int> recipients;  ///< cell number of each active entry's recipient, or 0
};

void GWF2DRT7AR(int GRIDNUM);
void GWF2DRT7RP(int GRIDNUM);
void GWF2DRT7FORM(int GRIDNUM);
void GWF2DRT7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
