// One row of five cells, 100 long and 50 wide, between two specified heads.
#pragma once

#include <string>

#include "support.hpp"

inline constexpr const char* SOLVER = "100 50 1\n1E-7 1E-5 1 2 0 0 1\n";

inline ModelGrid strip(int layers, double first_head, double last_head) {
  ModelGrid grid;
  grid.layers = layers;
  grid.columns = 5;
  grid.delr = 100;
  grid.delc = 50;
  grid.bottoms.clear();
  for (int k = 1; k <= layers; ++k) grid.bottoms.push_back(-10 * k);
  grid.ibound.assign(std::size_t(layers), "INTERNAL 1 (FREE) -1\n-1 3*1 -1");
  grid.heads = "INTERNAL 1 (FREE) -1\n" + std::to_string(first_head) + " 3*" +
               std::to_string((first_head + last_head) / 2) + " " + std::to_string(last_head);
  return grid;
}
