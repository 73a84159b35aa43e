// The thickness of the water in a cell, its storage and its way down follow the head, and jump
// after heads that overshoot: layers would run dry, or swing for ever. So the equations are formed
// at levels. After each solution a level takes the place of the head in HNEW, and the solvers start
// from there, so that both agree once the heads have closed. Who runs dry is decided then, too:
//   1. A cell with its head at the bottom that no water can reach is dry (water_sources.hpp).
//   2. Where flows depend on the depth of the water, it becomes what passes them on
//      (water_levels.hpp). A cell that would have to give more than it gets lacks water. It keeps a
//      tenth, and is dry the third time in a time step; at once in a step that takes long.
//   3. Elsewhere the level follows the head.
#pragma once

#include <cstdint>

#include "utilities/array.hpp"
#include "utilities/imbalance.hpp"

struct GRIDDATA;
struct FlowLayer;
struct Iteration;

/// Water thinner than this part of a cell's height is a film. It conducts downwards as if it were
/// as thick, since rain that falls through a cell needs hardly any thickness.
inline constexpr double LEAST_FILM = 1E-4;

/// How water comes into a cell from the one above.
enum class Inflow : std::uint8_t {
  joins,  ///< the water in the cell, through half of it
  falls,  ///< freely, as the head is below the top
  /// Half a cell in the way, and the head would fall below the top; nothing in the way, and it
  /// would rise above. So it rests there, and gets as much as it takes.
  rests
};

/// The cells of one layer, in plain arrays: every outer iteration passes through all of them.
/// Besides `water`, `fall` and `inflow` they belong to a time step.
struct WaterTables {
  static constexpr std::uint8_t MOST_LACKS = 3;  ///< then a cell runs dry

  // Empty where thickness does not follow the head.
  Array2<double> water;          ///< above the bottom, in the last equations; 0 in a dry cell
  Array2<float> way;             ///< from there to where the level was to go, as a logarithm
  Array2<float> part;            ///< of that way that it went
  Array2<std::uint8_t> lacks;    ///< how many times the cell has lacked water
  Array2<std::uint8_t> settled;  ///< whether its level has followed from what flows
  Array2<std::uint8_t> wetted;   ///< whether it has been wetted: once is enough
  bool has_films = false;        ///< which give less than the averages say

  // Empty where water never falls freely onto the cells.
  Array2<double> fall;  ///< see falling_water.hpp
  Array2<Inflow> inflow;
  Array2<std::uint8_t> turns;  ///< of the head past the top
};

void watch_water_tables(const GRIDDATA& grid, FlowLayer& layer);
/// Puts levels in the place of the heads that the last iteration found; the first one begins at
/// those of the last time step. Cells whose level is their bottom are to run dry.
void set_water_levels(const Iteration& now, int GRIDNUM);
/// A film gives the less to lower neighbours the thinner it is. Some averages would let an empty
/// cell give as much as a full one.
void fade_films(GRIDDATA& grid, const FlowLayer& layer, int row);
/// Whether a head stands below its bottom, or a dry cell waits for its turn to be wetted.
Imbalance water_table_imbalance(int GRIDNUM);
/// Once a transient step has reported its flows, the cells that have drained in it run dry.
void dry_drained_cells(int KSTEP, int KPERIOD, int GRIDNUM);
