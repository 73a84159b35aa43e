// Horizontal conductances between the cells of one layer.
#pragma once

#include "flow/flowdata.hpp"

/// What the conductance between two cells is averaged from.
enum class FaceAverage {
  harmonic,       ///< harmonic mean of the transmissivities, weighted by the cells' lengths
  arithmetic,     ///< arithmetic mean of the transmissivities
  logarithmic,    ///< logarithmic mean of the transmissivities
  log_arithmetic  ///< logarithmic mean of the conductivities, arithmetic mean of the thicknesses
};

/// Forms CONDROW and CONDCOL of a layer. No water flows through a cell of thickness 0. The layer's
/// anisotropy tells the conductivity along columns, unless it is given.
void form_conductances(GRIDDATA& grid, const FlowLayer& layer, FaceAverage average,
                       View2<const float> conductivity, View2<const float> thickness,
                       View2<const float> along_columns = {});
