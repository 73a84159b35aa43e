#include "solvers/de47.hpp"

#include <cmath>

#include "solvers/cell_equations.hpp"
#include "support.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/file_types.hpp"

namespace {

using DirectSolver = SolverBench;

void expect_direct_solution(const GRIDDATA& grid, const char* when) {
  const std::vector<double> expected = direct_solution(grid);
  for (int n = 0; n < grid.NCELLS; ++n)
    EXPECT_NEAR(grid.HNEW.data()[n], expected[std::size_t(n)], 1e-5) << when << ", cell " << n + 1;
}

// The factors are kept from step to step, but not when the equations have become others.
TEST_F(DirectSolver, KeepsFactorsOnlyAsLongAsTheyHold) {
  GRIDDATA& grid = create_cell_equations(9, 7, 2);
  for (Array1<int>* values : {&grid.NSTEPS, &grid.SSFLAG}) values->allocate(2);
  grid.SSFLAG(2) = 1;
  current<BASDATA>().DELT = 1.0F;
  const auto change_storage = [&](float by) {
    for (double& own : grid.CELLDIAG) own += by;
  };
  change_storage(-5.0F);
  read(DE4, DE47AR, "1 0 0 0\n1 0 1 1e-5 1\n");
  EXPECT_EQ(DE47AP(1, 1, 1, 1), SolverResult::converged);
  expect_direct_solution(grid, "first step");

  for (double& source : grid.CELLRHS) source -= 3.0;
  EXPECT_EQ(DE47AP(1, 2, 1, 1), SolverResult::converged);
  expect_direct_solution(grid, "same factors");

  grid.IBOUND(4, 4, 1) = -1;
  grid.HNEW(4, 4, 1) = 200.0;
  EXPECT_EQ(DE47AP(1, 3, 1, 1), SolverResult::converged);
  EXPECT_EQ(grid.HNEW(4, 4, 1), 200.0);
  expect_direct_solution(grid, "a new specified head");

  change_storage(5.0F);
  EXPECT_EQ(DE47AP(1, 1, 2, 1), SolverResult::converged);
  expect_direct_solution(grid, "a steady period");

  // A boundary that joins within the period is more than IFREQ 1 allows.
  grid.CELLDIAG(2, 2, 1) -= 1e4;
  EXPECT_EQ(DE47AP(1, 2, 2, 1), SolverResult::failed);
  EXPECT_NE(listing_text().find("IFREQ=1 IS TOO LOW"), std::string::npos);
}

// The stages of two lakes with a common cell rise by what flows towards them. At the new ones the
// heads solve the equations, after a single call.
TEST_F(DirectSolver, MovesLakesWithTheHeads) {
  GRIDDATA& grid = create_cell_equations(9, 7, 2);
  grid.LAKES = {{{{30, 50, 100}, {31, 20, 100}}, 0.01}, {{{31, 40, 80}, {40, 30, 80}}, 0.008}};
  const std::vector<double> before(grid.HNEW.begin(), grid.HNEW.end());
  read(DE4, DE47AR, "1 0 0 0\n1 0 1 1e-5 1\n");
  EXPECT_EQ(DE47AP(1, 1, 1, 1), SolverResult::converged);
  for (const LakeInGround& lake : grid.LAKES) {
    double inflow = 0;
    for (const auto& [cell, conductance, stage] : lake.cells) {
      inflow += conductance * (grid.HNEW.flat()(cell) - before[std::size_t(cell - 1)]);
      add_term(grid, cell, {conductance, conductance * stage});
    }
    EXPECT_GT(std::fabs(lake.risen), 1);
    EXPECT_NEAR(lake.risen, lake.rise * inflow, 1e-5);
  }
  expect_direct_solution(grid, "with lakes");
}

// A single cell leaves no lower equation.
TEST_F(DirectSolver, SolvesASingleCell) {
  GRIDDATA& grid = create_cell_equations(1, 1, 1);
  grid.IBOUND(1, 1, 1) = 1;
  grid.CELLDIAG(1, 1, 1) = -2.0;
  grid.CELLRHS(1, 1, 1) = -50.0;
  read(DE4, DE47AR, "1 0 0 0\n1 0 1 1e-5 1\n");
  EXPECT_EQ(DE47AP(1, 1, 1, 1), SolverResult::converged);
  EXPECT_NEAR(grid.HNEW(1, 1, 1), 25.0, 1e-5);
}

// One layer of 9 x 6 cells needs a band of 7; a narrower one is refused, and says what is needed.
TEST_F(DirectSolver, SaysHowMuchRoomItNeeds) {
  GRIDDATA& grid = create_cell_equations(9, 6, 1);
  std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
  for (const char* limits : {"1 27 27 7", "1 26 0 0", "1 0 0 6"}) {
    read(DE4, DE47AR, std::string(limits) + "\n1 0 1 1e-5 1\n");
    EXPECT_EQ(DE47AP(1, 1, 1, 1) == SolverResult::converged, limits == std::string("1 27 27 7"))
        << limits;
  }
  const std::string text = listing_text();
  EXPECT_NE(text.find("MXUP MUST BE AT LEAST      27"), std::string::npos);
  EXPECT_NE(text.find("MXBW MUST BE AT LEAST    7"), std::string::npos);
}

}  // namespace
