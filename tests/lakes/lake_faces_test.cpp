/*
 * Checks where lakes touch the aquifer, how well water passes there and how much does. find_faces
 * turns the arrays of lake numbers and leakances into a list of faces, find_conductance puts the
 * lakebed in series with the aquifer behind it, and seepage makes a flow of stage and head. The
 * fixture's grid and arrays serve the first two, while seepage is tested on a face filled in by
 * hand.
 */
#include "lakes/lake_faces.hpp"

#include "support.hpp"

namespace {

/// 3 columns of 100, 2 rows of 50, 3 layers of 10; a confining bed of 2 lies beneath layer 1.
class LakeFaces : public Workbench {
 protected:
  LakeFaces() : LKARR(3, 2, 3), LKLEAKARR(3, 2, 3), K(3, 2), VK(3, 2), bed(3, 2) {
    // Leakances of 0.1, 0.2 and 0.3 tell from which layer a face took its own.
    for (int k = 1; k <= 3; ++k)
      std::fill(LKLEAKARR.slice(k).begin(), LKLEAKARR.slice(k).end(), 0.1F * float(k));
    std::fill(K.begin(), K.end(), 10.0F);
    std::fill(VK.begin(), VK.end(), 1.0F);
    std::fill(bed.begin(), bed.end(), 0.1F);
  }

  // It must be static or at least use no members, as it runs while the first of them is being
  // initialised.
  static ModelGrid cells() {
    ModelGrid model;
    model.layers = model.columns = 3;
    model.rows = 2;
    model.delr = 100;
    model.delc = 50;
    model.top = 32;
    model.beds = "1 0 0";
    model.bottoms = {22, 20, 10, 0};
    return model;
  }

  GRIDDATA& grid = create_grid(cells());
  Array3<int> LKARR;
  Array3<float> LKLEAKARR;
  Array2<float> K, VK, bed;
};

TEST_F(LakeFaces, LieBeneathAndBesideTheLakes) {
  LKARR(1, 1, 1) = 1;                                    // one cell deep
  LKARR(3, 1, 1) = LKARR(3, 1, 2) = LKARR(3, 1, 3) = 2;  // down to the model's bottom
  LKARR(3, 2, 1) = 3;                                    // with banks of lake 2 beneath its bed
  const std::vector<LakeFace> faces = find_faces(grid, LKARR, LKLEAKARR);
  // Cells are layer, row and column, whereas LKARR takes the column first. The faces come column
  // by column, then by row and layer. Banks in a column without a lake take the leakance of layer
  // 1, those under lake 3 that of their own layer.
  const struct {
    Cell cell;
    int lake, type;
    float leakance;
    double bottom;
  } EXPECTED[] = {
      {{2, 1, 1}, 1, 6, 0.1F, 22}, {{1, 2, 1}, 1, 4, 0.1F, 22}, {{1, 1, 2}, 1, 1, 0.1F, 22},
      {{1, 1, 2}, 2, 2, 0.1F, 22}, {{2, 1, 2}, 2, 2, 0.1F, 10}, {{3, 1, 2}, 2, 2, 0.1F, 0},
      {{1, 2, 2}, 3, 2, 0.1F, 22}, {{3, 1, 3}, 2, 6, 0, 0},     {{2, 2, 3}, 3, 6, 0.1F, 22},
      {{2, 2, 3}, 2, 4, 0.2F, 10}, {{3, 2, 3}, 2, 4, 0.3F, 0}};
  ASSERT_EQ(faces.size(), std::size(EXPECTED));
  for (std::size_t i = 0; i < faces.size(); ++i) {
    const auto& expected = EXPECTED[i];
    EXPECT_EQ(faces[i].cell, grid.cell_number(expected.cell)) << i;
    EXPECT_EQ(faces[i].lake, expected.lake) << i;
    EXPECT_EQ(faces[i].type, expected.type) << i;
    EXPECT_EQ(faces[i].LKIFLEAK, expected.leakance) << i;
    EXPECT_EQ(faces[i].bottom, expected.bottom) << i;
    // Lake 2 leaves no cell beneath it in its column, so the face is in its own lowest cell, with
    // no leakance.
    EXPECT_EQ(faces[i].fills_column, i == 7) << i;
  }
}

// The conductances of lakebed and aquifer lie one behind the other.
TEST_F(LakeFaces, ConductWhatBedAndAquiferLetThrough) {
  FLOWDATA flow;
  flow.layers.resize(3);
  for (int k = 1; k <= 3; ++k) flow.layers[std::size_t(k - 1)].number = k;
  FlowLayer& layer = flow.layers[1];
  layer.layer_anisotropy = 0.5F;
  LakeFace face;
  face.cell = grid.cell_number({2, 1, 1});
  face.LKIFLEAK = 0.1F;
  // The top of the cell is below the lake's bottom: the confining bed of 2 lies between them.
  face.top = 20;
  face.bottom = 22;
  // Face and layers are captured by reference, so each call sees what has been added to the layers
  // since.
  const auto conductance = [&](FaceType type) {
    face.type = type;
    return find_conductance(grid, flow, face).combined;
  };
  const auto in_series = [](double a, double b) { return a * b / (a + b); };
  EXPECT_NEAR(conductance(lake_in_next_column), 5, 1e-5);  // nothing is known but the bed
  EXPECT_NEAR(conductance(lake_above), 500, 1e-4);
  // The conductance to the layer above is 1, and the half of it within this cell counts 2.
  layer.joins_above = VK;
  EXPECT_NEAR(conductance(lake_above), in_series(500, 2), 1e-4);
  layer.conductivity = K;
  layer.vertical = VK;
  EXPECT_NEAR(conductance(lake_in_next_column), in_series(5, 2 * 10 * 50 / 100.0), 1e-5);
  EXPECT_NEAR(conductance(lake_in_next_row), in_series(10, 0.5 * 2 * 10 * 100 / 50.0), 1e-5);
  // Once the vertical conductivity is known it replaces the value above: half the layer's 10 is
  // passed over an area of 5000.
  EXPECT_NEAR(conductance(lake_above), in_series(500, 5000 / (5 / 1.0)), 1e-4);
  flow.layers[0].bed = bed;
  EXPECT_NEAR(conductance(lake_above), in_series(500, 5000 / (5 / 1.0 + 2 / 0.1)), 1e-4);
}

// Beds at 10, conductance 2 for a bed and for each unit of a bank's thickness.
TEST(LakeSeepage, LooksBelowNeitherBedNorBank) {
  const struct {
    FaceType type;
    double stage, head, flow;
  } CASES[] = {{lake_above, 15, 12, 6},        {lake_above, 15, 4, 10},
               {lake_above, 8, 4, 0},          {lake_above, 8, 12, -4},
               {lake_in_next_row, 15, 12, 12}, {lake_in_next_row, 15, 9, 0},
               {lake_in_next_row, 9, 12, -8},  {lake_in_next_row, 30, 25, 100}};
  // A bank conducts over the thickness of water in the aquifer, from 10 up to 20 at most: a head
  // of 12 gives 2 x 2 x (15 - 12) = 12, and one of 25 gives 2 x 10 x 5 = 100.
  for (const auto& [type, stage, head, flow] : CASES) {
    LakeFace face;
    face.type = type;
    face.LKIFCOND = 2;
    face.top = 20;
    face.bottom = 10;
    EXPECT_DOUBLE_EQ(seepage(face, stage, head).flow(head), flow) << type << ' ' << stage;
  }
}

}  // namespace
