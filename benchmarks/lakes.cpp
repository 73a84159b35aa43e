// 100 lakes with more than 100,000 faces in a model of a million cells. What they add to an outer
// iteration is compared with the bare arithmetic of their seepage, what they add to a step of
// conjugate gradients with a step without them.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "files.hpp"
#include "lakes/gwf2lak7.hpp"
#include "solver_model.hpp"
#include "solvers/pcg7.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"

namespace {

// Measures what lakes cost by timing the same solver steps and matrix assembly before and after
// the lakes are formulated. main builds the solvers' model, gives its cells surfaces and sizes,
// cuts the lakes into layer 1 and readies them for the step. The first timings must come before
// any call of the lakes' formulation, because what that adds to the grid's equations is the
// difference being measured.
constexpr int COLUMNS = 400, ROWS = 500, LAYERS = 5;
constexpr int LAKES_ACROSS = 10, LAKE_COLUMNS = 31, LAKE_ROWS = 32;

/// Gives the cells of the solvers' model their size.
void add_surfaces(GRIDDATA& grid) {
  grid.BOTELEV.allocate(COLUMNS, ROWS, Range(0, LAYERS));
  grid.LAYBOTIDX.allocate(LAYERS);
  grid.DELR.allocate(COLUMNS);
  grid.DELC.allocate(ROWS);
  std::fill(grid.DELR.begin(), grid.DELR.end(), 100.0F);
  std::fill(grid.DELC.begin(), grid.DELC.end(), 100.0F);
  for (int k = 1; k <= LAYERS; ++k) {
    grid.LAYBOTIDX(k) = k;
    std::fill(grid.BOTELEV.slice(k).begin(), grid.BOTELEV.slice(k).end(), float(-10 * k));
  }
}

void fill_lakes(GRIDDATA& grid) {
  LAKDATA& lak = create<LAKDATA>(1);
  lak.NLAKES = LAKES_ACROSS * LAKES_ACROSS;
  lak.NSSITR = 100;
  lak.SSCNCR = 1E-4F;
  lak.lakes.resize(std::size_t(lak.NLAKES));
  lak.LKRUNUZF.allocate(lak.NLAKES);
  lak.LKARR.allocate(COLUMNS, ROWS, LAYERS);
  for (int r = 1; r <= ROWS; ++r)
    for (int c = 1; c <= COLUMNS; ++c) {
      // The grid falls into blocks of 50 rows by 40 columns with one lake in each, on rows 6 to 37
      // and columns 6 to 36. That makes 992 cells to a lake, with dry land all round.
      const int row = (r - 1) % (ROWS / LAKES_ACROSS), column = (c - 1) % (COLUMNS / LAKES_ACROSS);
      if (row < 5 || row >= 5 + LAKE_ROWS || column < 5 || column >= 5 + LAKE_COLUMNS) continue;
      // Lakes are numbered along the rows of blocks: row 51, column 41 gives 10 + 1 + 1, so lake
      // 12.
      lak.LKARR(c, r, 1) =
          (r - 1) / (ROWS / LAKES_ACROSS) * LAKES_ACROSS + (c - 1) / (COLUMNS / LAKES_ACROSS) + 1;
      grid.IBOUND(c, r, 1) = 0;
    }
  Array3<float> LKLEAKARR(COLUMNS, ROWS, LAYERS);
  lak.faces = find_faces(grid, lak.LKARR, LKLEAKARR);
  std::vector<std::vector<Basin::Column>> columns(lak.lakes.size());
  for (std::size_t i = 0; i < lak.faces.size(); ++i) {
    LakeFace& face = lak.faces[i];
    const std::size_t lake = std::size_t(face.lake - 1);
    face.LKIFCOND = face.type == lake_above ? 100 : 1;
    // A lake keeps the positions of its faces in lak.faces, so that vector must keep its order
    // from here on.
    lak.lakes[lake].faces.push_back(int(i));
    // The area, 1E4, is that of a cell of 100 by 100. The basins can be built only after this loop
    // has gathered all columns.
    if (face.type == lake_above) columns[lake].push_back({face.bottom, 1E4});
  }
  for (std::size_t n = 0; n < lak.lakes.size(); ++n) {
    Lake& lake = lak.lakes[n];
    lake.basin = Basin(columns[n]);
    lake.LKSTGINI = 5;
    lake.PRECIP = 0.002F;
  }
}

/// The seepage of as many faces at two stages.
double bare_seepage(const std::vector<SeepingFace>& faces, double stage) {
  double sum = 0;
  // The stage rises by 1 after the first pass: from 5, the losses are summed at 5 and 6.
  for (int pass = 0; pass < 2; ++pass, ++stage)
    for (const SeepingFace& face : faces) sum += face.loss(stage, 1);
  return sum;
}

double time_of_assembly(const GRIDDATA& grid) {
  Stencil matrix(CellOrder({COLUMNS, ROWS, LAYERS}));
  CellArray<double> residual(matrix.order);
  return shortest_run([&] { assemble(grid, matrix, residual); }, 20);
}

double time_of_step(GRIDDATA& grid) {
  constexpr int STEPS = 20;
  // Tolerances this small keep the solver from stopping early, since the time is divided by the
  // full number of steps.
  give_input(grid, PCG, "100 " + std::to_string(STEPS) + " 1\n1e-20 1e-20 1 0 0 0 1");
  PCG7AR(1);
  // The solver changes the heads, so they are put back for the timings that follow.
  Array3<double> heads(COLUMNS, ROWS, LAYERS);
  std::copy(grid.HNEW.begin(), grid.HNEW.end(), heads.begin());
  const double time = shortest_run([&] { PCG7AP(1, 1, 1, 1); });
  std::copy(heads.begin(), heads.end(), grid.HNEW.begin());
  return time / STEPS;
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  GRIDDATA& grid = create_solver_model(COLUMNS, ROWS, LAYERS);
  add_surfaces(grid);
  fill_lakes(grid);
  GWF2LAK7AD(1, 1, 1);
  const double without = time_of_step(grid), assembly = time_of_assembly(grid);

  const std::size_t count = current<LAKDATA>().faces.size();
  const double formulation = shortest_run([] { GWF2LAK7FORM(1, {}, 1); }, 50);
  // A small difference of two timings, which may come out negative; hence the sign in the printed
  // format.
  const double joining = time_of_assembly(grid) - assembly;
  const std::vector<SeepingFace> faces(count, {100, -10, -1});
  volatile double sum = 0;
  const double bare = shortest_run([&] { sum = bare_seepage(faces, 5); }, 50);
  const double with = time_of_step(grid);
  std::printf("%zu faces   formulation %.2f ms, assembly %+.2f ms, bare seepage %.2f ms\n", count,
              1e3 * formulation, 1e3 * joining, 1e3 * bare);
  std::printf("step of conjugate gradients %.2f ms, %+.0f %% with the lakes\n", 1e3 * with,
              100 * (with / without - 1));
}
