// The thickness of the water in a cell, its storage and its way down follow the head, and jump
// after heads that overshoot: layers would run dry, or swing for ever. So the equations are formed
// at levels. After each solution a level follows the head and takes its place in HNEW: all the way
// in most models, further where it creeps, and a head below the bottom leaves it a little water.
// The solvers start from the levels, so that level and head agree once the heads have closed.
#pragma once

#include <cstdint>
#include <vector>

#include "utilities/array.hpp"
#include "utilities/imbalance.hpp"

struct GRIDDATA;
struct FlowLayer;
struct FLOWDATA;

/// Rain that falls through a cell needs hardly any thickness. A film thinner than this part of the
/// cell conducts downwards as if it were as thick: otherwise it would thin without end.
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
  static constexpr std::uint8_t MOST_THIRST = 18;                ///< then a cell runs dry
  static constexpr std::uint8_t DRY_FOR_GOOD = MOST_THIRST + 1;  ///< it had been wetted

  // Empty where thickness does not follow the head.
  Array2<double> water;         ///< above the bottom, in the last equations; 0 in a dry cell
  Array2<float> way;            ///< from there to the head that came out, as a logarithm
  Array2<float> part;           ///< of that way that the level goes
  Array2<std::uint8_t> thirst;  ///< grows while the cell waits for water or lacks it
  std::vector<int> lent;        ///< cells that the equations lend water, counted from 0

  // Empty where water never falls freely onto the cells.
  Array2<double> fall;  ///< see falling_water.hpp
  Array2<Inflow> inflow;
  Array2<std::uint8_t> turns;  ///< of the head past the top
};

void watch_water_tables(const GRIDDATA& grid, FlowLayer& layer);
/// The levels follow the heads of the last iteration; the first one begins at those of the last
/// time step. Cells whose level is their bottom are to run dry.
void follow_heads(int KITERNO, int GRIDNUM);
/// What a cell gives to lower neighbours shrinks with its water. Where that is thin, the equations
/// must know, or heads leap from far above the bottom to far below.
void let_thin_water_drain(GRIDDATA& grid, const FlowLayer& layer, int row);
/// Adds the water that cells are lent while they lack it. Their heads would else fall without end,
/// and drag their neighbours along.
void lend_water(GRIDDATA& grid, const FLOWDATA& flow);
/// Whether a head stands below its bottom, or water has been lent.
Imbalance water_table_imbalance(int GRIDNUM);
