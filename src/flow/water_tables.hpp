// What water tables do in the outer iterations of a time step. Some would go to and fro for ever:
// more water falls onto a cell, its head rises above the top, less water comes, and it sinks again;
// or a well dries its cell, and the neighbours wet it. After a few turns they are held until the
// step ends. Others creep: their way tells it.
#pragma once

#include <cstdint>

#include "utilities/array.hpp"

struct GRIDDATA;
struct FlowLayer;
struct FLOWDATA;

/// The cells of one layer. Plain arrays, for every outer iteration passes through all of them.
struct WaterTables {
  /// Shorter and shorter swings find a solution: a pass counts if it moves the head by at least
  /// this part of the one before.
  static constexpr float SHORTER = 0.9F;
  static constexpr std::uint8_t MOST_PASSES = 4;  ///< then the lower half cell keeps its resistance
  /// Then a cell stays dry. The lowest one among its neighbours, mostly that of a well, counts
  /// double: once it is out, the others may well stay wet.
  static constexpr std::uint8_t MOST_DRYINGS = 6;
  /// Water has fallen from a cell in so many iterations running, and its head has moved the same
  /// way in so many: it creeps.
  static constexpr int LONG_FALL = 4, LONG_WAY = 3;

  // Empty unless the conductance between the layers follows the water tables.
  Array2<float> height;         ///< of the head above the cell's top, in the last iteration
  Array2<std::int8_t> way;      ///< iterations running in which it rose; negative: in which it fell
  Array2<float> swing;          ///< how far it moved when it last passed the cell's top
  Array2<std::uint8_t> passes;  ///< of the top, as far as they count

  // Empty where water never falls freely onto the cells.
  Array2<double> fall;         ///< see falling_water.hpp
  Array2<std::uint8_t> falls;  ///< iterations running in which water has fallen

  /// Of a cell in this time step; empty where none is ever wetted.
  Array2<std::uint8_t> dryings;
};

/// Makes room for what the water tables of a layer do. `lead_water`: the conductance to the layers
/// above and below follows them.
void watch_water_tables(const GRIDDATA& grid, bool lead_water, FlowLayer& layer);
/// Notes what the heads did since the last outer iteration; the first one begins anew.
void note_water_tables(const GRIDDATA& grid, const FLOWDATA& flow, int KITERNO);
