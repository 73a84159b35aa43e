// The thickness of the water in a cell, its storage and its way down follow the head, and jump
// after heads that overshoot: layers would run dry, or swing for ever. So the equations are formed
// at levels. After each solution a level follows the head and takes its place in HNEW: all the way
// in most models, a part of the way where it swings, and a head below the bottom leaves it some
// water. The solvers start from the levels, so that level and head agree once the heads have
// closed.
#pragma once

#include <cstddef>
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

/// The cells of one layer, in plain arrays: every outer iteration passes through all of them.
/// Besides `water` and `fall` they belong to a time step.
struct WaterTables {
  static constexpr std::uint8_t MOST_PASSES = 2;  ///< then the lower half cell resists by degrees
  static constexpr std::uint8_t LACK = 4;         ///< counts as much as four iterations of waiting
  static constexpr std::uint8_t MOST_THIRST = 3 * LACK;                 ///< then a cell runs dry
  static constexpr std::uint8_t DRY_FOR_GOOD = MOST_THIRST + 2 * LACK;  ///< dried three times

  // Empty where thickness does not follow the head.
  Array2<double> water;         ///< above the bottom, in the last equations; 0 in a dry cell
  Array2<float> way;            ///< from there to the head that came out, as a logarithm
  Array2<float> part;           ///< of that way that the level goes
  Array2<std::uint8_t> passes;  ///< of the head through the cell's top
  Array2<std::uint8_t> thirst;  ///< grows while the cell waits for water or lacks it
  std::vector<int> lent;        ///< cells that the equations lend water, counted from 0

  /// See falling_water.hpp. Empty where water never falls freely onto the cells.
  Array2<double> fall;

  /// How much of the lower half of a cell resists the water that comes from above: all of it, or
  /// nothing while that falls freely. Where neither has a solution, the head comes to rest just
  /// below the top, with a part of the resistance.
  static double resisting_part(std::uint8_t passes, double head, double top, double bottom) {
    constexpr double FADES_IN = 0.03;  // of the cell's height
    const double fade = passes < MOST_PASSES ? 0 : FADES_IN * (top - bottom);
    const double part = (head - top + fade) / fade;
    return head >= top ? 1 : part > 0 ? part : 0;
  }
};

void watch_water_tables(const GRIDDATA& grid, FlowLayer& layer);
/// The levels follow the heads of the last iteration; the first one begins at those of the last
/// time step. Cells whose level is their bottom are to run dry.
void follow_heads(int KITERNO, int GRIDNUM);
/// Adds the water that cells are lent while they lack it. Their heads would else fall without end,
/// and drag their neighbours along.
void lend_water(GRIDDATA& grid, const FLOWDATA& flow);
/// Whether a head stands below its bottom, or water has been lent.
Imbalance water_table_imbalance(int GRIDNUM);
