// Where lakes touch cells of the aquifer, and how water seeps through their beds and banks.
#pragma once

#include <vector>

#include "flow/flowdata.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/griddata.hpp"

enum FaceType : int {
  lake_in_previous_column = 1,
  lake_in_next_column,
  lake_in_next_row,
  lake_in_previous_row,
  lake_above = 6
};

struct LakeFace {
  int cell = 0;  ///< number of the aquifer's cell
  int lake = 0;
  FaceType type = lake_above;
  bool fills_column = false;  ///< the lake reaches the model's bottom; the cell is its own lowest
  float LKIFLEAK = 0;         ///< leakance of the lakebed
  double LKIFCOND = 0;        ///< conductance; of a bank for each unit of saturated thickness
  double top = 0;             ///< of the aquifer's cell
  double bottom = 0;          ///< of the lake there: its bed, or the bottom of a bank's cell

  /// At this head of the aquifer's cell.
  double conductance(double head) const {
    if (type == lake_above) return LKIFCOND;
    return LKIFCOND * std::max(std::min(head, top) - bottom, 0.0);
  }
};

/// Of the face's cell, seen from above.
inline double area_of(const GRIDDATA& grid, const LakeFace& face) {
  const Cell cell = grid.cell_at(face.cell);
  return grid.area(cell.column, cell.row);
}

/// Water seeps from the higher of stage and bottom towards the higher of head and bottom.
inline BoundaryTerm seepage(const LakeFace& face, double stage, double head) {
  return bed_leakage(face.conductance(head), std::max(stage, face.bottom), face.bottom, head);
}

/// Finds every face: by columns, then rows, then layers.
std::vector<LakeFace> find_faces(const GRIDDATA& grid, View3<const int> LKARR,
                                 View3<const float> LKLEAKARR);

/// The conductances that lie one behind the other between a lake and the middle of a cell.
struct FaceConductance {
  double lakebed = 0;
  double aquifer = 0;
  double combined = 0;
  bool bed_alone = false;  ///< nothing is known of the aquifer's part
  bool closed = false;     ///< no water passes the cell downwards
};
FaceConductance find_conductance(const GRIDDATA& grid, const FLOWDATA& flow, const LakeFace& face);
