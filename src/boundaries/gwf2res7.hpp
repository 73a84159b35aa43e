// Reservoirs: water seeps through the bed between a reservoir, whose stage is given over time, and
// one cell of each column that it floods.
#pragma once

#include "boundaries/areal.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"

struct RESDATA {
  int NRESV = 0;  ///< number of reservoirs
  int RESCBUNIT = 0;
  int RESOPT = 0;           ///< which cell exchanges the water: see ArealOption
  int RESPRINT = 0;         ///< above 0 to print the reservoirs in every time step
  int RESNPTS = 0;          ///< points of the table of volumes and areas
  Array2<int> RESLOC;       ///< reservoir of each column, 0 for none
  Array2<int> RESLAY;       ///< the layer that exchanges the water
  Array2<float> RESLAND;    ///< land surface under the reservoir
  Array2<float> RESBEDK;    ///< conductance of the bed
  Array2<float> RESBEDTHK;  ///< elevation of the bed's bottom
  Array1<float> RESSTAGE;   ///< at the end of the time step
  Array2<float> RESPERSTG;  ///< at the start and the end of the stress period
};

/// Calls action(cell, term) for each cell that a reservoir floods.
template <class Action>
void for_each_flooded_cell(const GRIDDATA& grid, RESDATA& res, Action action) {
  if (res.RESOPT == highest_active) find_highest_cells(grid, res.RESLAY);
  for_each_active_column(grid, res.RESLAY, [&](int column, int cell) {
    const int i = column - 1, reservoir = res.RESLOC.data()[i];
    if (reservoir < 1 || reservoir > res.NRESV) return;
    const float stage = res.RESSTAGE(reservoir);
    if (res.RESLAND.data()[i] < stage)
      action(cell, bed_leakage(double(res.RESBEDK.data()[i]), double(stage),
                               double(res.RESBEDTHK.data()[i]), grid.HNEW.flat()(cell)));
  });
}

void GWF2RES7AR(int GRIDNUM);
void GWF2RES7RP(int GRIDNUM);
void GWF2RES7AD(int KSTEP, int KPERIOD, int GRIDNUM);
void GWF2RES7FORM(int GRIDNUM);
void GWF2RES7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
