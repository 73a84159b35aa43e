// What water tables do in the outer iterations of a time step. Some would go to and fro for ever:
// more water falls onto a cell, its head rises above the top, less water comes, and it sinks again;
// or a well dries its cell, and the neighbours wet it. After a few turns they are held until the
// step ends.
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
  static constexpr std::uint8_t MOST_DRYINGS = 4;  ///< then the cell stays dry

  // Empty unless water that falls onto the cells meets less resistance than when it seeps in.
  Array2<float> height;         ///< of the head above the cell's top, in the last iteration
  Array2<float> swing;          ///< how far it moved when it last passed the top
  Array2<std::uint8_t> passes;  ///< of the top, as far as they count

  /// What flows onto the cells besides conductance times head difference: while a head is below its
  /// cell's top, water falls freely, and only the head above counts. Empty without free fall.
  Array2<double> fall;

  /// How often a cell has run dry in this time step; empty where none is ever wetted.
  Array2<std::uint8_t> dryings;
};

/// Makes room for what the water tables of a layer do. `eases_fall`: water that falls onto a cell
/// meets less resistance than water that seeps into it.
void watch_water_tables(const GRIDDATA& grid, bool eases_fall, FlowLayer& layer);
/// Notes what the heads did since the last outer iteration; the first one begins anew.
void note_water_tables(const GRIDDATA& grid, const FLOWDATA& flow, int KITERNO);
