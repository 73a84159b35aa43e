// Horizontal conductances between the cells of one layer.
#pragma once

#include "flow/flowdata.hpp"

/// One of the two cells beside a face.
template <class Real>
struct SideOf {
  Real conductivity;  ///< across the face
  Real thickness;
  Real length;
  Real transmissivity() const { return conductivity * thickness; }
};
double conductance(FaceAverage average, const SideOf<double>& a, const SideOf<double>& b);

/// Forms CONDROW and CONDCOL of a layer. No water flows through a cell of thickness 0. The layer's
/// anisotropy tells the conductivity along columns, unless it is given.
void form_conductances(GRIDDATA& grid, const FlowLayer& layer, View2<const float> conductivity,
                       View2<const float> thickness, View2<const float> along_columns = {});
