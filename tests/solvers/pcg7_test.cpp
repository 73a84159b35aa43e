#include "solvers/pcg7.hpp"

#include "solvers/cell_equations.hpp"
#include "support.hpp"

namespace {

class PcgTest : public Workbench {
 protected:
  /// Reads the solver's file and calls the solver as a time step does.
  SolverResult solve(GRIDDATA& grid, const std::string& input) {
    grid.FILEUNITS[PCG] = 21;
    open(21, input);
    PCG7AR(1);
    SolverResult result = SolverResult::iterate;
    for (int KITERNO = 1; KITERNO <= current<PCGDATA>().MXITER && result == SolverResult::iterate;
         ++KITERNO)
      result = PCG7AP(KITERNO, 1, 1, 1);
    return result;
  }
};

TEST_F(PcgTest, FindsTheHeadsOfTheDirectSolution) {
  const std::vector<std::string> inputs = {
      "50 20 1\n1e-5 1e-4 0.99 0 1 0 1\n",       // modified factorization
      "50 20 0\n1e-5 1e-4 1 0 1 0 1\n",          // plain factorization
      "50 20 2\n1e-5 1e-4 1 2 1 0 1\n",          // polynomial with bound 2
      "50 20 2\n1e-5 1e-4 1 0 1 -1 1\n",         // polynomial with a computed bound
      "1 200 1\n1e-5 1e-4 0.99 0 1 1 0.5\n",     // one call, which damping leaves alone
      "90 20 1\n1e-5,1e-4\n1 0 1\n0 -0.7 0.3\n"  // damped, values on several lines
  };
  for (const std::string& input : inputs) {
    GRIDDATA& grid = create_cell_equations(12, 9, 3);
    const std::vector<double> expected = direct_solution(grid);
    EXPECT_EQ(solve(grid, input), SolverResult::converged) << input;
    for (int n = 0; n < grid.NCELLS; ++n)
      EXPECT_NEAR(grid.HNEW.data()[n], expected[std::size_t(n)], 2e-3) << input << "cell " << n + 1;
  }
}

}  // namespace
