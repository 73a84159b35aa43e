// A lake above the unsaturated zone, whose package hands over its arrays.

#include "lakes/gwf2lak7.hpp"
#include "support.hpp"

namespace {

/// A lake of 10 by 10 over one cell, whose head of 5 lies below the bed at 10. Runoff of 30 a day
/// enters; the bed passes 2 a day for each unit of depth.
class LakeOverSoil : public Workbench {
 protected:
  LakeOverSoil() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NCOLS = grid.NROWS = 1;
    grid.NLAYS = grid.NCELLS = 2;
    allocate_cells(grid);
    grid.SSFLAG.allocate(1);
    grid.SSFLAG(1) = 1;
    grid.DELR.allocate(1);
    grid.DELC.allocate(1);
    grid.DELR(1) = grid.DELC(1) = 10;
    grid.IBOUND(1, 1, 2) = 1;
    grid.HNEW(1, 1, 2) = 5;
    create<BASDATA>(1).DELT = 1;

    LAKDATA& lak = create<LAKDATA>(1);
    lak.NLAKES = 1;
    lak.NSSITR = 100;
    lak.SSCNCR = 1E-6F;
    lak.LKNOPRT = 1;
    lak.LKRUNUZF.allocate(1);
    lak.faces.push_back({2, 1, lake_above, false, 0, 2, 10, 10});
    Lake& lake = lak.lakes.emplace_back();
    lake.LKSTGINI = 12;
    lake.RUNOFF = 30;
    lake.LKSSMAX = 99;
    lake.basin = Basin({{10, 100}});
    lake.faces = {0};
    for (Array2<float>* array : {&LAKESEEP, &VKS}) array->allocate(1, 1);
    IUZFAREA.allocate(1, 1);
    IUZFAREA(1, 1) = 1;
    GWF2LAK7AD(1, 1, 1);
  }
  ~LakeOverSoil() override {
    release<LAKDATA>(1);
    release<BASDATA>(1);
    release<GRIDDATA>(1);
  }

  Array2<int> IUZFAREA;
  Array2<float> LAKESEEP, VKS;
};

TEST_F(LakeOverSoil, GivesItWhatItTakes) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const Lake& lake = current<LAKDATA>().lake(1);
  VKS(1, 1) = 1;  // more than the 0.3 that seep
  GWF2LAK7FORM(1, {IUZFAREA, LAKESEEP, VKS}, 1);
  EXPECT_NEAR(lake.LKSTGNEW, 25, 1e-9);
  EXPECT_FLOAT_EQ(LAKESEEP(1, 1), 0.3F);
  EXPECT_EQ(grid.CELLRHS(1, 1, 2), 0);  // the soil passes it on later
  GWF2LAK7BUDG(1, 1, {IUZFAREA, LAKESEEP, VKS}, 1);
  EXPECT_NEAR(lake.rates.ground_out, 30, 1e-9);
  EXPECT_EQ(current<BASDATA>().BUDGET[0].rate_in, 0);

  VKS(1, 1) = 0.1F;  // 10 of the 30 at most, so that the lake rises for ever
  GWF2LAK7FORM(2, {IUZFAREA, LAKESEEP, VKS}, 1);
  EXPECT_FALSE(lake.progress.state.has_stage);

  current<GRIDDATA>().HNEW(1, 1, 2) = 11;  // the water table has risen past the bed
  GWF2LAK7FORM(3, {IUZFAREA, LAKESEEP, VKS}, 1);
  EXPECT_NEAR(lake.LKSTGNEW, 26, 1e-9);
  EXPECT_FLOAT_EQ(LAKESEEP(1, 1), 0.1F);  // for a table that falls again
  ASSERT_EQ(grid.LAKES[0].cells.size(), 1U);
  EXPECT_NEAR(grid.LAKES[0].cells[0].stage, 26, 1e-9);
}

}  // namespace
