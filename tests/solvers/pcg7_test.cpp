#include "solvers/pcg7.hpp"

#include "solvers/cell_equations.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"
#include "utilities/stop.hpp"

namespace {

using PcgTest = SolverBench;

TEST_F(PcgTest, EliminatesCellsWithoutAConductance) {
  GRIDDATA& grid = create_cell_equations(3, 4, 1);
  grid.IBOUND(3, 1, 1) = 1;
  grid.IBOUND(3, 2, 1) = grid.IBOUND(2, 1, 1) = 0;
  read(PCG, PCG7AR, "10 20 1\n1e-5 1e-4 1 0 1 1 1\n");
  PCG7AP(1, 1, 1, 1);
  EXPECT_EQ(grid.IBOUND(3, 1, 1), 0);
  EXPECT_EQ(grid.HNEW(3, 1, 1), double(1e30F));
  EXPECT_NE(listing_text().find("ELIMINATED (LAYER,ROW,COL):     1     1     3"),
            std::string::npos);
}

// A head of -1E200 is a number still, but not its square.
TEST_F(PcgTest, TellsWhereAHeadHasRunAway) {
  create_cell_equations(5, 4, 2).HNEW(3, 2, 1) = -1e200;
  read(PCG, PCG7AR, "10 20 1\n1e-5 1e-4 1 0 1 1 1\n");
  EXPECT_EQ(PCG7AP(1, 1, 1, 1), SolverResult::failed);
  EXPECT_THAT(listing_text(),
              testing::HasSubstr("NO NUMBERS, FIRST IN LAYER 1, ROW 2, COLUMN 3\n"));
}

// Three calls of four inner iterations: a table of the last four has one line of values and one of
// places, a table of all twelve has three of each.
TEST_F(PcgTest, PrintsTheIterationsOfAFailedStep) {
  const auto places = [](const std::string& text) {
    int count = 0;
    for (std::size_t at = 0; (at = text.find("  (  ", at)) != std::string::npos; ++at) ++count;
    return count;
  };
  struct {
    const char* IPCGLIMIT;
    int places;
  } const cases[] = {{"-1", 2 * 4}, {"0", 2 * 12}, {"1", 0}, {"2", 0}, {"3", 2 * 12}};
  int printed = 0;
  for (const auto& [IPCGLIMIT, expected] : cases) {
    create_cell_equations(12, 9, 3);
    read(PCG, PCG7AR, "3 4 1\n1e-9 1e-9 1 0 1 " + std::string(IPCGLIMIT) + " 1\n");
    for (int KITERNO = 1; KITERNO <= 3; ++KITERNO)
      EXPECT_EQ(PCG7AP(KITERNO, 1, 1, 1), SolverResult::iterate);
    const int before = std::exchange(printed, places(listing_text()));
    EXPECT_EQ(printed - before, expected) << "IPCGLIMIT " << IPCGLIMIT;
  }
}

// Rain on sand over tight clay leaves through one corner. A factorization that keeps all of its
// fill-in needs 29 calls for it.
TEST(PcgRun, FindsTheHeadsOverTightClay) {
  constexpr int SIDE = 30;
  ModelGrid grid;
  grid.layers = 2;
  grid.rows = grid.columns = SIDE;
  grid.delr = 220;
  grid.delc = 350;
  grid.top = 60;
  grid.bottoms = {30, 20};
  grid.heads = "CONSTANT 60";
  Model model(grid);
  model.package("LPF",
                "50 0 0\n0 0\n0 0\n1 1\n0 0\n0 0\n"
                "CONSTANT 30\nCONSTANT 0.6\nCONSTANT 0.01\nCONSTANT 0.001\n");
  model.package("RCH", "1 0\n0\nCONSTANT 0.0006\n");
  model.package("GHB", "1 0\n1\n1 1 1 60 1000\n");
  model.package("PCG", "15 30 1\n1E-4 0.5 1 2 1 1 1\n");
  model.run_well();
  EXPECT_NEAR(model.budget("HEAD DEP BOUNDS").out, SIDE * SIDE * 220.0 * 350 * 0.0006, 1);
}

// Any head would do, but what the well takes must come in.
TEST(PcgRun, HeedsTheResidualWhereHeadsMayMove) {
  ModelGrid grid;
  grid.columns = 8;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 7*1"};
  Model model(grid);
  model.package("LPF", "0 0 0\n0\n0\n1\n0\n0\nINTERNAL 1 (FREE) -1\n1 9 2 8 3 7 4 6\nCONSTANT 1\n");
  model.package("WEL", "1 0\n1\n1 1 8 -1\n");
  model.package("PCG", "50 3 2\n1E9 1E-6 1 2 0 0 1\n");
  model.run_well();
  EXPECT_NEAR(model.budget("CONSTANT HEAD").in, 1, 1e-4);
}

TEST_F(PcgTest, RefusesLimitsWithoutAnIteration) {
  create_cell_equations(3, 4, 1);
  for (const char* name : {"MXITER", "ITER1"}) {
    const std::string input = name == std::string("ITER1") ? "10 0 1" : "0 10 1";
    EXPECT_THROW(read(PCG, PCG7AR, input + "\n1e-5 1e-4 1 0 1 1 1\n"), RunStopped);
    EXPECT_NE(listing_text().find(std::string(name) + " MUST BE AT LEAST 1"), std::string::npos);
  }
}

}  // namespace
