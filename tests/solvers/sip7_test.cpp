/*
 * Runs the SIP stages directly and checks what they leave behind: the parameters after reading,
 * the heads and their changes after a call, and the listing when a cell cannot be solved. The
 * equations must be created before the input is read, because reading enters the file's unit in
 * the current grid data.
 */
#include "solvers/sip7.hpp"

#include "solvers/cell_equations.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"
#include "utilities/stop.hpp"

namespace {

using SipTest = SolverBench;

// 1 - 0.5^0, 1 - 0.5^(1/4), 1 - 0.5^(2/4), ...
TEST_F(SipTest, SpreadsTheIterationParameters) {
  create_cell_equations(3, 4, 1);
  read(SIP, SIP7AR, "10 5\n1 1e-5 0 0.5 1\n");
  const std::vector<float> expected{0.0F, 0.159104F, 0.292893F, 0.405396F, 0.5F};
  for (std::size_t i = 0; i < expected.size(); ++i)
    EXPECT_NEAR(current<SIPDATA>().ITPARAMS[i], expected[i], 1e-6);
  EXPECT_THROW(read(SIP, SIP7AR, "10 5\n1 1e-5 0 -0.5 1\n"), RunStopped);
}

TEST_F(SipTest, KeepsTheHeadChangesOfTheLatestSolve) {
  GRIDDATA& grid = create_cell_equations(6, 4, 2);
  read(SIP, SIP7AR, "10 5\n1 1e-5 0 0.01 1\n");
  const Array3<float>& SIPHCHG = current<SIPDATA>().SIPHCHG;
  for (const float change : SIPHCHG) EXPECT_EQ(change, 0.0F);
  for (int KITERNO = 1; KITERNO <= 2; ++KITERNO) {
    // SIPHCHG holds the changes of one call, not their sum, so the heads are copied anew before
    // each.
    const std::vector<double> before(grid.HNEW.begin(), grid.HNEW.end());
    SIP7AP(KITERNO, 1, 1, 1);
    for (int n = 0; n < grid.NCELLS; ++n)
      EXPECT_NEAR(grid.HNEW.data()[n] - before[std::size_t(n)], double(SIPHCHG.data()[n]), 1e-12);
  }
}

TEST_F(SipTest, SolvesAnIsolatedCellByItsOwnTerm) {
  GRIDDATA& grid = create_cell_equations(3, 4, 1);
  grid.IBOUND(1, 1, 1) = 1;
  grid.IBOUND(2, 1, 1) = grid.IBOUND(1, 2, 1) = 0;
  grid.CELLDIAG(1, 1, 1) = -2.0;
  grid.CELLRHS(1, 1, 1) = -50.0;
  // Without open neighbours the equation is -2 h = -50, so h = 25.
  read(SIP, SIP7AR, "10 5\n1 1e-5 0 0.01 1\n");
  SIP7AP(1, 1, 1, 1);
  EXPECT_NEAR(grid.HNEW(1, 1, 1), 25.0, 1e-4);

  // Now neither a neighbour nor a term of its own is left to divide by.
  grid.CELLDIAG(1, 1, 1) = 0.0;
  EXPECT_EQ(SIP7AP(2, 1, 1, 1), SolverResult::failed);
  EXPECT_NE(listing_text().find("DIVIDE BY 0 IN SIP AT LAYER  1,  ROW   1,  COLUMN   1"),
            std::string::npos);
}

}  // namespace
