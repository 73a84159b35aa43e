// The thickness of the water in a cell, its storage and its way down follow the head, and jump
// after heads that overshoot: layers would run dry, or swing for ever. So the equations are formed
// at levels. After each solution a level takes the place of the head in HNEW, and the solvers start
// from there, so that both agree once the heads have closed.
//
// Where flows depend on the depth of the water, the level is what passes them on
// (water_depths.hpp); elsewhere it follows the head. Water thinner than a film takes what comes
// like a whole film, but gives the less the thinner it is, to other cells and to roots. So what
// only drains thins out, and is back with the next rain. Few cells run dry (drying.hpp).
#pragma once

#include <cstdint>

#include "utilities/array.hpp"
#include "utilities/imbalance.hpp"

struct GRIDDATA;
struct FLOWDATA;
struct FlowLayer;
struct Iteration;

/// The cells of one layer, in plain arrays: every outer iteration passes through all of them.
/// `way`, `lacks`, `runs_dry` and `wetted` belong to a time step.
struct WaterTables {
  // Empty where thickness does not follow the head.
  Array2<float> film;             ///< water thinner than this takes as much as if it were as thick
  Array2<double> water;           ///< above the bottom, in the last equations; 0 in a dry cell
  Array2<float> way;              ///< from there to where the level was to go, in films
  Array2<std::uint8_t> lacks;     ///< how many times the cell has lacked water
  Array2<std::uint8_t> runs_dry;  ///< whether it has run dry, or does now (drying.hpp)
  Array2<std::uint8_t> wetted;    ///< whether it has been wetted: once is enough
  Array2<float> uptake;           ///< what roots would take from a whole film; empty without any
  /// By how much more the cell stores than CELLDIAG says, for each unit that its level rises; empty
  /// where no layer without a water table lies beneath.
  Array2<double> spared;
  bool has_films = false;  ///< or had some in this run

  // Of the way from the cells above (way_down.hpp); empty where the heads alone tell what flows.
  Array2<double> fall;   ///< what comes besides CONDVERT x difference of heads
  Array2<float> joined;  ///< conductance of this way
  Array2<float> free;    ///< the same without the half of this cell
};

/// Makes room for a layer. The one above it is there already.
void watch_water_tables(const GRIDDATA& grid, FLOWDATA& flow, FlowLayer& layer);
/// Puts levels in the place of the heads that the last iteration found; the first one begins at
/// those of the last time step. Cells whose level is their bottom are to run dry.
void set_water_levels(const Iteration& now, int GRIDNUM);
/// Lowers the conductances through which the films of a row give water to lower neighbours.
void fade_films(GRIDDATA& grid, const FLOWDATA& flow, int layer, int row);
/// Whether a head stands below its bottom where that counts, or a dry cell waits for its turn to be
/// wetted: there is one up to the `last` iteration.
Imbalance water_table_imbalance(int last, int GRIDNUM);
/// Warns of cells that could still be wetted when a step has ended for lack of further turns.
void warn_of_missed_wetting(int last, int GRIDNUM);
