// Flows observed at rivers, drains, general heads and specified heads. A group of cells stands for
// the stretch that was measured, and each of its cells counts with a factor. The four packages are
// one: what they have of their own is a table of constants.
#pragma once

#include <vector>

#include "observations/observation_output.hpp"
#include "utilities/griddata.hpp"

struct ObservedCell {
  Cell place;
  float factor;
  int number = 0;  ///< the cell's number; 0 when there is no such layer
};

/// An entry of the boundary package's list that a group counts.
struct ObservedEntry {
  int entry, cell;
  float factor;
};

struct CellGroup {
  int first_cell = 1;  ///< number of its first cell, counted over all groups
  int first_observation = 0, end_observation = 0;  ///< its first one, from 0, and the one behind
  std::vector<ObservedCell> cells;
  std::vector<ObservedEntry> entries;  ///< of the cells, in the order of the package's list
  int entries_period = 0;              ///< the stress period that they belong to
};

struct FLOWOBSDATA {
  int IUOBSSAVE = 0;
  std::vector<Observation> observations;
  std::vector<CellGroup> groups;
};
struct RVOBDATA : FLOWOBSDATA {};
struct DROBDATA : FLOWOBSDATA {};
struct GBOBDATA : FLOWOBSDATA {};
struct CHOBDATA : FLOWOBSDATA {};

void OBS2DRN7RP(int GRIDNUM);
void OBS2RIV7AR(int GRIDNUM);
void OBS2GHB7AR(int GRIDNUM);
void OBS2CHD7AR(int GRIDNUM);

// Take the flows that are due, once the head observations have moved the clock on.
void OBS2DRN7SE(int KPERIOD, int GRIDNUM);
void OBS2RIV7SE(int KPERIOD, int GRIDNUM);
void OBS2GHB7SE(int KPERIOD, int GRIDNUM);
void OBS2CHD7SE(int KPERIOD, int GRIDNUM);

void OBS2DRN7OUTP(int GRIDNUM);
void OBS2RIV7OUTP(int GRIDNUM);
void OBS2GHB7OUTP(int GRIDNUM);
void OBS2CHD7OUTP(int GRIDNUM);
