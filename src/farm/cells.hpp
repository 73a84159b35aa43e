// The cells of the farms: what grows on them, and what crops need and rain gives.
#pragma once

#include <cstddef>

#include "farm/zordata.hpp"

/// Lists the cells that FARMID gives to the farms, with their soils.
void make_farm_cells(ZORDATA& zor);
/// Gives the cells the crops that CROPID tells.
void plant_crops(ZORDATA& zor);
/// Stops the run when a crop lacks roots, or its farm's efficiency where it is irrigated.
void check_crops(const ZORDATA& zor, bool irrigates);

/// Where the middles of columns or rows of these widths lie; entry 0 stands for none.
std::vector<double> middles_of(View1<const float> widths);

/// A flux for each cell of the grid, or one for all.
struct FluxMap {
  const double* first;
  std::ptrdiff_t step;

  FluxMap(const Array2<double>& map) : first(map.data()), step(1) {}  // NOLINT: a map as it is
  FluxMap(const double& all) : first(&all), step(0) {}                // NOLINT: refers to it
  double at(std::ptrdiff_t place) const { return first[place * step]; }
};
/// Forms what crops use and what rain gives them, anew for every cell. Without irrigation their
/// land only evaporates.
void form_crop_use(ZORDATA& zor, bool irrigates, const FluxMap& reference, const FluxMap& rain);
