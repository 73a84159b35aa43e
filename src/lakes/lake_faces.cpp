/*
 * Finds the faces where aquifer cells meet lakes, and how well each conducts water. LKARR gives
 * the lake number of each cell, 0 for none. find_faces sends a ColumnFaces down every grid column,
 * which notes the bed under a lake and then the banks beside the cells below. find_conductance
 * later takes one such face and joins the resistance of the lakebed to that of the aquifer behind
 * it.
 */
#include "lakes/lake_faces.hpp"

#include <algorithm>

namespace {

/// Finds the faces of one column of the grid.
class ColumnFaces {
 public:
  ColumnFaces(const GRIDDATA& grid, View3<const int> LKARR, View3<const float> LKLEAKARR,
              std::vector<LakeFace>& faces)
      : grid_(grid), LKARR_(LKARR), LKLEAKARR_(LKLEAKARR), faces_(faces) {}

  void find(int column, int row) {
    column_ = column;
    row_ = row;
    const int top_lake = LKARR_(column, row, 1);
    const int layer = top_lake != 0 ? find_bed() : 1;
    // A lake that fills the column leaves no aquifer cell that could have a bank.
    if (layer == 0) return;
    bool below_lake = top_lake != 0;
    for (int k = layer; k <= grid_.NLAYS; ++k) {
      // Below a lake each layer has its own leakance; elsewhere that of layer 1 serves the whole
      // column. The flag is raised after the call, so a lake cell counts from the next layer on.
      find_banks(k, LKLEAKARR_(column, row, below_lake ? k : 1));
      below_lake |= LKARR_(column, row, k) != 0;
    }
  }

 private:
  /// Returns the layer beneath the lake, or 0 when the lake fills the column.
  int find_bed() {
    // Needs a lake in layer 1, so that layer - 1 is a valid layer. With a lake in layers 1 and 2
    // of 5, the face belongs to cell 3 and takes bed and leakance from layer 2. With all 5 filled
    // it belongs to cell 5, with leakance 0.
    int layer = 1;
    while (layer <= grid_.NLAYS && LKARR_(column_, row_, layer) != 0) ++layer;
    const bool fills_column = layer > grid_.NLAYS;
    const double bed = double(grid_.bottom(layer - 1)(column_, row_));
    const int lake = LKARR_(column_, row_, layer - 1);
    const float leakance = fills_column ? 0 : LKLEAKARR_(column_, row_, layer - 1);
    add(std::min(layer, grid_.NLAYS), lake, lake_above, leakance, bed);
    faces_.back().fills_column = fills_column;
    return fills_column ? 0 : layer;
  }

  void find_banks(int layer, float leakance) {
    const double bottom = double(grid_.bottom(layer)(column_, row_));
    const auto look = [&](int column, int row, FaceType type) {
      // Must come before LKARR_ is read, as cells at the rim of the grid lack a neighbour.
      if (column < 1 || column > grid_.NCOLS || row < 1 || row > grid_.NROWS) return;
      const int lake = LKARR_(column, row, layer);
      if (lake != 0) add(layer, lake, type, leakance, bottom);
    };
    look(column_ - 1, row_, lake_in_previous_column);
    look(column_ + 1, row_, lake_in_next_column);
    look(column_, row_ - 1, lake_in_previous_row);
    look(column_, row_ + 1, lake_in_next_row);
  }

  void add(int layer, int lake, FaceType type, float leakance, double bottom) {
    LakeFace& face = faces_.emplace_back();
    face.cell = grid_.cell_number({layer, row_, column_});
    face.lake = lake;
    face.type = type;
    face.LKIFLEAK = leakance;
    face.top = double(grid_.top(layer)(column_, row_));
    // For a bed this is the bottom of the layer above, so it can lie higher than `top`; the gap is
    // the confining bed.
    face.bottom = bottom;
  }

  const GRIDDATA& grid_;
  View3<const int> LKARR_;
  View3<const float> LKLEAKARR_;
  std::vector<LakeFace>& faces_;
  int column_ = 0, row_ = 0;
};

}  // namespace

std::vector<LakeFace> find_faces(const GRIDDATA& grid, View3<const int> LKARR,
                                 View3<const float> LKLEAKARR) {
  // The arrays are read row by row, as they lie in memory.
  std::vector<std::vector<LakeFace>> columns(std::size_t(grid.NCOLS));
  for (int r = 1; r <= grid.NROWS; ++r)
    for (int c = 1; c <= grid.NCOLS; ++c)
      ColumnFaces(grid, LKARR, LKLEAKARR, columns[std::size_t(c - 1)]).find(c, r);
  std::vector<LakeFace> faces;
  // Orders the faces by column, then row, then downwards, though the scan went row by row.
  for (const std::vector<LakeFace>& column : columns)
    faces.insert(faces.end(), column.begin(), column.end());
  return faces;
}

namespace {

/// From the face of a bank to the middle of the cell, for each unit of saturated thickness.
double bank_conductance(const GRIDDATA& grid, const FlowLayer& layer, const Cell& cell,
                        bool along_row) {
  // The 2 stands for the half cell the water crosses. With K = 10, DELR = 100 and DELC = 50, the
  // result along a row is 2 * 10 * 50 / 100 = 10.
  const double K = double(layer.conductivity(cell.column, cell.row));
  const double DELR = double(grid.DELR(cell.column)), DELC = double(grid.DELC(cell.row));
  if (along_row) return 2 * K * DELC / DELR;
  return double(layer.column_ratio(cell.column, cell.row)) * 2 * K * DELR / DELC;
}

/// From the lakebed down to the middle of the cell, through the confining bed between if any.
double bed_conductance(const GRIDDATA& grid, const FLOWDATA& flow, const LakeFace& face,
                       double area) {
  const auto [k, r, c] = grid.cell_at(face.cell);
  const FlowLayer& layer = flow.layer(k);
  if (layer.vertical.empty()) return 2 * double(layer.joins_above(c, r));
  const double K = double(layer.vertical_conductivity(c, r));
  const View2<float> bed = flow.layer(k - 1).bed;
  const double bed_K = bed.empty() ? 1 : double(bed(c, r));
  // Avoids dividing by 0; the caller takes the 0 as a closed face.
  if (K <= 0 || bed_K <= 0) return 0;
  const double thickness = face.top - double(grid.bottom(k)(c, r));
  const double bed_resistance = bed.empty() ? 0 : (face.bottom - face.top) / bed_K;
  // Resistances in series add up: area 100, thickness 10, K 2 and a bed resistance of 2.5 give 100
  // / (2.5 + 2.5) = 20.
  return area / (0.5 * thickness / K + bed_resistance);
}

}  // namespace

FaceConductance find_conductance(const GRIDDATA& grid, const FLOWDATA& flow, const LakeFace& face) {
  const Cell cell = grid.cell_at(face.cell);
  const FlowLayer& layer = flow.layer(cell.layer);
  const double leakance = double(face.LKIFLEAK);
  const double DELR = double(grid.DELR(cell.column)), DELC = double(grid.DELC(cell.row));
  FaceConductance result;
  if (face.type == lake_above) {
    if (face.fills_column || leakance <= 0) return result;
    result.lakebed = leakance * DELR * DELC;
    result.bed_alone = layer.vertical.empty() && layer.joins_above.empty();
    if (!result.bed_alone) result.aquifer = bed_conductance(grid, flow, face, DELR * DELC);
    result.closed = !layer.vertical.empty() && result.aquifer == 0;
  } else {
    // Relies on the order of FaceType, with both column types before the row types.
    const bool along_row = face.type <= lake_in_next_column;
    result.lakebed = leakance * (along_row ? DELC : DELR);
    result.bed_alone = layer.conductivity.empty();
    if (!result.bed_alone) result.aquifer = bank_conductance(grid, layer, cell, along_row);
  }
  // Conductances of 4 and 12 in series combine to 1 / (1/4 + 1/12) = 3. If either is 0, `combined`
  // keeps its initial value.
  if (result.bed_alone)
    result.combined = result.lakebed;
  else if (result.lakebed > 0 && result.aquifer > 0)
    result.combined = 1 / (1 / result.lakebed + 1 / result.aquifer);
  return result;
}
