#include "solvers/gmg1.hpp"

#include <cmath>
#include <cstdio>
#include <sstream>

#include "solvers/cell_equations.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/stop.hpp"

namespace {

class GmgTest : public SolverBench {
 protected:
  /// Reads the solver's file and calls it as one time step does.
  SolverResult solve(const std::string& input) {
    read(GMG, GMG1ALG, input);
    SolverResult result = SolverResult::iterate;
    for (int KITERNO = 1; KITERNO <= current<GMGDATA>().MXITER && result == SolverResult::iterate;
         ++KITERNO)
      result = GMG1AP(KITERNO, 1, 1, 1);
    return result;
  }

  void expect_direct_solution(GRIDDATA& grid, const std::string& input) {
    const std::vector<double> expected = direct_solution(grid);
    EXPECT_EQ(solve(input), SolverResult::converged) << input;
    for (int n = 0; n < grid.NCELLS; ++n)
      ASSERT_NEAR(grid.HNEW.data()[n], expected[std::size_t(n)], 2e-3)
          << input << grid.NCOLS << " columns, cell " << n + 1;
  }
};

// Odd numbers of cells leave parents with a single child; single rows and layers are not halved.
TEST_F(GmgTest, CoarsensGridsOfAnyShape) {
  const int shapes[][3] = {{13, 9, 1}, {1, 17, 5}, {21, 1, 7}, {5, 6, 14}, {30, 1, 1}, {1, 1, 1}};
  for (const auto& [columns, rows, layers] : shapes)
    for (const char* coarsening : {"0", "1", "2", "3"})
      expect_direct_solution(create_cell_equations(columns, rows, layers, 3),
                             "1e-4 50 1e-5 50\n1 0 0\n0 " + std::string(coarsening) + "\n");
}

// Layers of 10 cm in cells of 1 km: vertical conductances are 1E8 times the horizontal ones, and
// single precision would lose these beside them. The balances close long before the heads.
TEST_F(GmgTest, SolvesLayersThatAreCoupledStrongly) {
  for (const std::string method : {"0 0", "0 1", "1 0", "1 1"}) {
    GRIDDATA& grid = create_cell_equations(12, 9, 3);
    for (float& conductance : grid.CONDVERT) conductance *= 1e8F;
    expect_direct_solution(grid, "1 50 1e-4 50\n1 0 0\n" + method + "\n");
    EXPECT_LE(current<GMGDATA>().ITERSTEP, 20) << method;
  }
}

TEST_F(GmgTest, NeedsHardlyMoreIterationsOnALargeGrid) {
  const auto iterations = [&](int side) {
    create_cell_equations(side, side, 3);
    EXPECT_EQ(solve("1e-3 50 1e-4 50\n1 0 0\n0 0\n"), SolverResult::converged);
    return current<GMGDATA>().ITERSTEP;
  };
  const int few = iterations(15);
  EXPECT_LE(iterations(150), 2 * few);  // for a hundred times as many cells
}

// A single call takes heads as they come, however large the conductance that holds them; but not
// the huge ones of a well in a closed box.
TEST_F(GmgTest, KnowsInASingleCallWhetherThereIsASolution) {
  GRIDDATA& general_head = create_cell_equations(3, 1, 1);
  std::fill(general_head.IBOUND.begin(), general_head.IBOUND.end(), 1);
  general_head.CELLDIAG(1, 1, 1) = -1e9;
  general_head.CELLRHS(1, 1, 1) = -1e9 * 12.0;
  general_head.CELLRHS(3, 1, 1) = 10.0;
  expect_direct_solution(general_head, "1e-2 500 1e-5 1\n1 0 0\n1 0\n");

  for (unsigned seed = 1; seed <= 20; ++seed)
    for (const char* method : {"1 0", "1 4\n0"}) {
      GRIDDATA& grid = create_cell_equations(6, 5, 2, seed);
      std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
      std::fill(grid.CELLDIAG.begin(), grid.CELLDIAG.end(), 0.0);
      std::fill(grid.CELLRHS.begin(), grid.CELLRHS.end(), 0.0);
      grid.CELLRHS(3, 3, 1) = 10.0;
      EXPECT_NE(solve("5 500 1e-5 1\n1 0 0\n" + std::string(method) + "\n"),
                SolverResult::converged)
          << "seed " << seed;
    }
}

/// The head-change file's columns of the largest changes and of the damping.
struct Changes {
  std::vector<double> change, damping;
  explicit Changes(const std::string& file) {
    std::istringstream lines(file);
    for (std::string line; std::getline(lines, line);) {
      double values[6];
      if (std::sscanf(line.c_str(), "%lf ,%lf ,%lf ,%lf ,%lf ,%lf", &values[0], &values[1],
                      &values[2], &values[3], &values[4], &values[5]) != 6)
        continue;
      change.push_back(values[1]);
      damping.push_back(values[5]);
    }
  }
};

// After half a correction the next one points the same way, so it is applied in full, as is the
// last.
TEST_F(GmgTest, DampsCorrectionsThatTurnBack) {
  create_cell_equations(12, 9, 3);
  open(31, "");
  EXPECT_EQ(solve("1e-4 50 1e-5 50\n0.5 1 0 31\n0 0\n"), SolverResult::converged);
  const Changes changes(written(31));
  ASSERT_GE(changes.damping.size(), 3U);
  EXPECT_EQ(changes.damping[0], 0.5);
  EXPECT_EQ(changes.damping[1], 1.0);
  EXPECT_EQ(changes.damping.back(), 1.0);
}

TEST_F(GmgTest, LimitsTheHeadChange) {
  create_cell_equations(12, 9, 3);
  open(31, "");
  EXPECT_EQ(solve("1e-4 50 1e-5 500\n1 2 0 31\n0 0 1 0.1 5\n"), SolverResult::converged);
  const Changes changes(written(31));
  EXPECT_EQ(std::abs(changes.change[0]), 5.0);
  for (const double change : changes.change) EXPECT_LE(std::abs(change), 5.0);
}

TEST_F(GmgTest, ListsItsIterations) {
  create_cell_equations(12, 9, 3);
  EXPECT_EQ(solve("1e-4 50 1e-5 1\n1 0 2\n2*0\n"), SolverResult::converged);
  const std::string text = listing_text();
  const int iterations = current<GMGDATA>().ITERTOTAL;
  const auto listed = [&](const std::string& line) { return text.find(line) != std::string::npos; };
  EXPECT_TRUE(listed(" ITER:   0  RES: ") && listed("  CFAC: 1.000\n"));
  EXPECT_TRUE(listed(" ITER:" + std::string(integer(iterations, 4)) + "  RES: "));
  EXPECT_FALSE(listed(" ITER:" + std::string(integer(iterations + 1, 4))));
  EXPECT_TRUE(listed(" TOTAL PCG ITERATIONS : " + std::string(integer(iterations, 6))));
}

// An active cell between inactive ones is given up. Two of them have each other, but nothing tells
// their level.
TEST_F(GmgTest, FindsCellsWithoutASolution) {
  GRIDDATA& grid = create_cell_equations(7, 3, 1);
  current<BASDATA>().HNOFLO = -999;
  std::fill(grid.CELLDIAG.begin(), grid.CELLDIAG.end(), 0.0);
  for (int i = 1; i <= 3; ++i)
    for (int j = 2; j <= 5; ++j) grid.IBOUND(j, i, 1) = i == 2 && j == 3 ? 1 : 0;
  EXPECT_EQ(solve("1e-4 50 1e-5 50\n1 0 0\n0 0\n"), SolverResult::converged);
  EXPECT_EQ(grid.IBOUND(3, 2, 1), 0);
  EXPECT_EQ(grid.HNEW(3, 2, 1), -999.0);

  grid.IBOUND(3, 2, 1) = grid.IBOUND(4, 2, 1) = 1;
  EXPECT_EQ(solve("1e-4 50 1e-5 50\n1 0 0\n0 0\n"), SolverResult::failed);
  EXPECT_NE(listing_text().find("LAYER 1, ROW 2, COLUMN 4"), std::string::npos);
}

TEST_F(GmgTest, RefusesInputThatCannotBeRight) {
  create_cell_equations(3, 4, 1);
  const std::pair<const char*, const char*> cases[] = {
      {"1e-4 50 1e-5\n1 0 0\n0 0\n", "THE LINE ENDS BEFORE ALL VALUES ARE READ"},
      {"1e-4 50 1e-5 0\n1 0 0\n0 0\n", "MXIITER MUST BE AT LEAST 1"},
      {"1e-4 50 1e-5 50\n1 3 0\n0 0\n", "IADAMP MUST BE ONE OF 0, 1, OR 2"},
      {"1e-4 50 1e-5 50\n1 0 0\n2 0\n", "ISM MUST BE 0 OR 1"},
      {"1e-4 50 1e-5 50\n1 0 0\n0 5\n", "ISC MUST BE FROM 0 TO 4"},
      {"1e-4 50 1e-5 50\n1 2 0\n0 0 1\n", "THE LINE ENDS BEFORE"},
  };
  for (const auto& [input, message] : cases) {
    EXPECT_THROW(read(GMG, GMG1ALG, input), RunStopped) << input;
    EXPECT_NE(listing_text().find(message), std::string::npos) << message;
  }
}

}  // namespace
