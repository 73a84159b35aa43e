// Horizontal flow barriers: thin walls between neighbouring cells of a layer, which lower the
// conductance that the flow package gives the face.
#pragma once

#include <vector>

#include "flow/flowdata.hpp"

/// A barrier in a layer whose conductances the flow package forms anew in every iteration. In other
/// layers barriers act once, at the start of the run.
struct Barrier {
  int layer;
  bool between_columns;  ///< else between rows
  int cell, next_cell;   ///< both sides, counted from 0 within the layer
  float width;           ///< of the face
  float HYDCHR;          ///< conductance for a unit area of the barrier
};

struct HFBDATA {
  std::vector<Barrier> barriers;
};

void GWF2HFB7AR(int GRIDNUM);
void GWF2HFB7FORM(int GRIDNUM);
