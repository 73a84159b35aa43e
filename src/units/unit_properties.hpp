// Properties from parameters: each cluster of a parameter names a unit, or a layer in the LVDA
// file.
#pragma once

#include "units/gwf2huf7.hpp"

void find_extents(HydrogeologicUnit& unit);
/// Builds the properties of all units, and prints those that are asked for.
void build_unit_properties(const GRIDDATA& grid, HUFDATA& huf);
/// Builds the angles by which the main directions of conductivity turn.
void build_angles(const GRIDDATA& grid, LVDADATA& lvda);
/// Without convertible layers, SYTP parameters may give the storage of the uppermost active cells.
void replace_top_storage(const GRIDDATA& grid, View3<float> PRIMSTOR);
/// The active or wettable cells of convertible layers that no SY parameter covers.
std::vector<Cell> cells_without_yield(const GRIDDATA& grid, const HUFDATA& huf,
                                      const FLOWDATA& flow);
