// Horizontal flow barriers: thin walls between neighbouring cells of a layer, which lower the
// conductance that the flow package gives the face.
#pragma once

#include <vector>

#include "flow/flowdata.hpp"

struct Barrier {
  int layer;
  bool between_columns;  ///< else between rows
  int cell, next_cell;   ///< both sides, counted from 0 within the layer
  float width;           ///< of the face
  float HYDCHR;          ///< conductance for a unit area of the barrier
};

/// Barriers lower the conductances whenever the flow package forms them: in every iteration, or
/// once at the start of the run.
struct HFBDATA {
  std::vector<Barrier> barriers;
};

void GWF2HFB7AR(int GRIDNUM);
void GWF2HFB7FORM(int GRIDNUM);
