// Heads observed in wells, beside the heads that the model gives there: between the centres of
// cells, between time steps, and mixed from several layers.
#pragma once

#include <array>
#include <map>
#include <vector>

#include "observations/observation_output.hpp"

/// A layer that a well is open to, and its part in the well's head.
struct WellScreen {
  int layer;
  double proportion;
};

struct ObservedWell {
  int layer = 0;  ///< as read: minus the number of layers when there are several
  int row = 0, column = 0;
  float ROWOFFSET = 0, COLOFFSET = 0;  ///< from the cell's centre, in parts of the cell's width
  std::vector<WellScreen> screens;
  /// What the heads of these cells count for: the well's own, its neighbours on the well's side in
  /// the row and in the column, and the one between those two.
  std::array<double, 4> INTERPWT{};
  int reference = 0;  ///< the observation that a change in head is counted from, from 1; or 0
};

struct OBSDATA {
  int OBSSTEP = 0;  ///< the clock of all observations: the time step, counted over the whole run
  int HOBSAVUNIT = 0;
  float DRYEQUIV = 0;  ///< stands for the head where there is no water
  std::vector<Observation> observations;
  std::vector<ObservedWell> wells;  ///< of each observation
  std::multimap<int, int> due;      ///< the observations that each time step counts for, from 0
};

/// Reads the observations, if there are any. The clock is always there.
void OBS2BAS7AR(int GRIDNUM);
/// Moves the clock on and takes the heads that are due.
void OBS2BAS7SE(int GRIDNUM);
void OBS2BAS7OUTP(int GRIDNUM);
