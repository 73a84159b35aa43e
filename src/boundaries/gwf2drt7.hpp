// Drains that may return part of their water to another cell.
#pragma once

#include "boundaries/gwf2drn7.hpp"

struct DRTDATA {
  /// Own values of an entry: those of a drain, then with RETURNFLOW the layer, row and column of
  /// the recipient and the proportion that it gets, all 0 when nothing returns.
  BoundaryList DRTLIST;
  int RETFLOW = 0;         ///< number of values about the recipient, 4 or 0
  int NRETURN = 0;         ///< active entries with a recipient
  Array1<int> recipients;  ///< cell number of each active entry's recipient, or 0
};

/// The part of a drain's flow that its recipient gets.
inline double returned_flow(const BoundaryList& list, int entry, double drain_flow) {
  return double(list.entries(9, entry)) * (0 - drain_flow);
}

/// Calls action(entry, cell, flow, recipient, returned) for each active drain. Without a recipient
/// its cell number is 0; one without a variable head gets nothing.
template <class Action>
void for_each_return_drain(const GRIDDATA& grid, const DRTDATA& drt, Action action) {
  for_each_flow<drain_term>(drt.DRTLIST, [&](int entry, int cell, double flow) {
    const int recipient = drt.recipients(entry);
    const bool returns = recipient != 0 && grid.IBOUND.flat()(recipient) > 0;
    action(entry, cell, flow, recipient, returns ? returned_flow(drt.DRTLIST, entry, flow) : 0);
  });
}

void GWF2DRT7AR(int GRIDNUM);
void GWF2DRT7RP(int GRIDNUM);
void GWF2DRT7FORM(int GRIDNUM);
void GWF2DRT7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
