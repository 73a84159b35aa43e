// What every solver must do, with every option that changes its method.
#include <limits>
#include <regex>

#include "driver/closed_cells.hpp"
#include "flow/joined_cells.hpp"
#include "flow/strip.hpp"
#include "solvers/cell_equations.hpp"
#include "solvers/de47.hpp"
#include "solvers/gmg1.hpp"
#include "solvers/pcg7.hpp"
#include "solvers/sip7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

// One run of the suite below: `type` picks the stages that are called, `input` is the whole text
// of the solver's file, and `name` becomes part of the test's name.
struct SolverCase {
  const char* name;
  FileType type;
  std::string input;
  bool linear = false;  ///< solves the equations of the first heads only
};
// GoogleTest finds this by the argument's type and prints the name instead of the raw bytes of the
// struct.
void PrintTo(const SolverCase& solver, std::ostream* out) { *out << solver.name; }

const std::vector<SolverCase> SOLVERS = {
    {"modified_factorization", PCG, "50 20 1\n1e-5 1e-4 0.99 0 1 0 1\n"},
    {"plain_factorization", PCG, "50 20 0\n1e-5 1e-4 1 0 1 0 1\n"},
    {"polynomial", PCG, "50 20 2\n1e-5 1e-4 1 2 1 0 1\n"},
    {"polynomial_with_computed_bound", PCG, "50 20 2\n1e-5 1e-4 1 0 1 -1 1\n"},
    {"one_call_whatever_the_damping", PCG, "1 200 1\n1e-5 1e-4 0.99 0 1 1 0.5\n", true},
    {"damped", PCG, "90 20 1\n1e-5,1d-4\n1 0 1\n0 -0.7 0.3\n"},
    {"sip_with_a_seed", SIP, "500 5\n1 1e-5 0 0.01 1\n"},
    {"sip_with_computed_seed", SIP, "900 5\n0.5 1e-5 1 0\n0\n"},
    {"direct", DE4, "1 0 0 0\n1 0 1 1e-5 1\n", true},
    {"direct_with_internal_iteration", DE4, "20 0 0 0\n2 0 0.9 1e-5\n1\n", true},
    {"direct_with_external_iteration", DE4, "20 0 0 0\n3 0 1 1e-5 1\n"},
    {"sip_with_one_parameter", SIP, "500 1\n1 1e-5 0 0.01 1\n"},
    {"multigrid", GMG, "1e-4 50 1e-5 50\n1 0 0\n0 0\n"},
    {"multigrid_of_columns_and_rows", GMG, "1e-4 50 1e-5 50\n1 0 0\n0 1\n"},
    {"multigrid_of_rows_and_layers", GMG, "1e-4 50 1e-5 50\n1 0 0\n0 2\n"},
    {"multigrid_of_columns_and_layers", GMG, "1e-4 50 1e-5 50\n1 0 0\n0 3\n"},
    {"single_grid", GMG, "1e-4 200 1e-5 50\n1 0 0\n0 4\n0.97\n"},
    {"gauss_seidel_multigrid", GMG, "1e-4 50 1e-5 50\n1 0 0\n1 0\n"},
    {"gauss_seidel_on_a_single_grid", GMG, "1e-4 200 1e-5 1\n1 0 0\n1 4\n0\n", true},
    {"multigrid_damped", GMG, "1e-4 50 1e-5 50\n0.5 0 0\n0 0\n"},
    {"multigrid_damped_by_cooley", GMG, "1e-4 50 1e-5 50\n0.5 1 0\n0 0\n"},
    {"multigrid_damped_by_residual", GMG, "1e-4 50 1e-5 200\n0.9 2 0\n0 0 1 0.1 20\n"},
};

// SolverBench is a fixture already, so only the parameter interface is added to it. A test creates
// its equations first and then calls solve().
class EverySolver : public SolverBench, public ::testing::WithParamInterface<SolverCase> {
 protected:
  /// Reads the solver's file and calls it as one time step does.
  SolverResult solve() {
    // In each branch the file is read before MXITER is passed on, because the limit comes from
    // that file. A type without a branch counts as failed.
    const std::string& input = GetParam().input;
    switch (GetParam().type) {
      case PCG:
        read(PCG, PCG7AR, input);
        return iterate(current<PCGDATA>().MXITER, PCG7AP);
      case DE4:
        read(DE4, DE47AR, input);
        return iterate(current<DE4DATA>().MXITER, DE47AP);
      case SIP:
        read(SIP, SIP7AR, input);
        return iterate(current<SIPDATA>().MXITER, SIP7AP);
      case GMG:
        read(GMG, GMG1ALG, input);
        return iterate(current<GMGDATA>().MXITER, GMG1AP);
      default:
        return SolverResult::failed;
    }
  }

 private:
  template <class Stage>
  static SolverResult iterate(int MXITER, Stage stage) {
    SolverResult result = SolverResult::iterate;
    // The first result other than `iterate` ends the step. If `iterate` is still returned after
    // MXITER calls, the solver has not converged in time; a case with an MXITER of 1 must
    // therefore converge in its only call.
    for (int KITERNO = 1; KITERNO <= MXITER && result == SolverResult::iterate; ++KITERNO)
      result = stage(KITERNO, 1, 1, 1);
    return result;
  }
};

TEST_P(EverySolver, FindsTheHeadsOfTheDirectSolution) {
  GRIDDATA& grid = create_cell_equations(12, 9, 3);
  // This must come before solve(), which overwrites HNEW and may close cells. The tolerance below
  // is wider than the solvers' closure limits, since those bound the last change or the residual
  // and not the error of the heads.
  const std::vector<double> expected = direct_solution(grid);
  EXPECT_EQ(solve(), SolverResult::converged);
  for (int n = 0; n < grid.NCELLS; ++n)
    EXPECT_NEAR(grid.HNEW.data()[n], expected[std::size_t(n)], 2e-3) << "cell " << n + 1;
}

// Heads that fall to 0 from step to step come to values that single precision cannot hold.
TEST_P(EverySolver, LeavesHeadsThatSolveTheEquations) {
  // As a float, 5e-43 is subnormal and keeps only a few digits, while 1e-60 becomes 0.
  for (const double start : {0.0, 5e-43, 1e-60}) {
    GRIDDATA& grid = create_cell_equations(4, 3, 2);
    std::fill(grid.HNEW.begin(), grid.HNEW.end(), start);
    std::fill(grid.CELLRHS.begin(), grid.CELLRHS.end(), 0.0);
    EXPECT_EQ(solve(), SolverResult::converged) << start;
    // The tolerance scales with the start: 1e-60 allows 1e-59, and a start of 0 demands heads of
    // exactly 0.
    for (const double head : grid.HNEW) EXPECT_NEAR(head, start, 10.0 * start);
  }
}

TEST_P(EverySolver, KeepsSpecifiedHeadsWithoutOpenNeighbours) {
  GRIDDATA& grid = create_cell_equations(7, 5, 1);
  // A ring of inactive cells shuts in the specified head at row 2, column 2. Unlike an active cell
  // in that place, it must be neither closed nor given another head.
  for (int i = 1; i <= 3; ++i)
    for (int j = 1; j <= 3; ++j) grid.IBOUND(j, i, 1) = i == 2 && j == 2 ? -1 : 0;
  grid.HNEW(2, 2, 1) = 7.0;
  EXPECT_EQ(solve(), SolverResult::converged);
  EXPECT_EQ(grid.IBOUND(2, 2, 1), -1);
  EXPECT_EQ(grid.HNEW(2, 2, 1), 7.0);
}

// A river holds the first two of three stacks. Through the thinnest of films it doesn't hold the
// last one, where only the mean head of 4 can stay.
TEST_P(EverySolver, KeepsTheMeanHeadBehindAFilm) {
  GRIDDATA& grid = create_cell_equations(3, 1, 2);
  std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
  for (Array3<double>* values : {&grid.CELLRHS, &grid.CELLDIAG, &grid.HNEW})
    std::fill(values->begin(), values->end(), 0.0);
  for (Array3<float>* links : {&grid.CONDROW, &grid.CONDVERT})
    std::fill(links->begin(), links->end(), 70.0F);
  // With a right-hand side of 0, this term draws the first stack towards a head of 0.
  grid.CELLDIAG(1, 1, 2) = -2;
  // These links join the second and third columns. At 1e-9 they still count as a connection, so no
  // cell is reported as closed.
  grid.CONDROW(2, 1, 1) = grid.CONDROW(2, 1, 2) = 1e-9F;
  EXPECT_TRUE(find_closed_cells(grid).empty());

  // Beside 70, a double cannot resolve 3e-15: neighbouring values there are about 1.4e-14 apart,
  // so the sum is 70 again and the link vanishes from the diagonal.
  grid.CONDROW(2, 1, 1) = grid.CONDROW(2, 1, 2) = 3e-15F;
  // The last stack starts with 5 above 3. Nothing flows in or out, so both cells must end at (5 +
  // 3) / 2 = 4.
  grid.HNEW(3, 1, 1) = 5;
  grid.HNEW(3, 1, 2) = 3;
  hold_free_heads(false, 1);
  EXPECT_EQ(solve(), SolverResult::converged);
  EXPECT_THAT(std::vector<double>(grid.HNEW.begin(), grid.HNEW.end()),
              testing::Pointwise(testing::DoubleNear(1e-3), {0.0, 0.0, 4.0, 0.0, 0.0, 4.0}));
}

TEST_P(EverySolver, FindsAWaterTable) {
  // A water table changes the equations along with the heads, which a linear case does not follow.
  // Such a case passes here without a check.
  if (!GetParam().linear)
    expect_water_table({{std::string(keyword_of(GetParam().type)), GetParam().input}});
}

// Where the direct solver leaves nothing to do, the other one must not end the iteration.
TEST(Solvers, FindAWaterTableTogether) {
  expect_water_table(
      {{"DE4", "1 0 0 0\n3 0 1 1e-5 1\n"}, {"GMG", "1e-4 50 1e-5 50\n1 0 0\n0 0\n"}});
}

// A well in a closed box: no heads bring it any water.
TEST_P(EverySolver, SaysWhereAModelWithoutASolutionFails) {
  ModelGrid grid;
  grid.rows = 4;
  grid.columns = 6;
  Model model(grid);
  model.package("LPF", "50 0 0\n0\n0\n1\n0\n0\nCONSTANT 5\nCONSTANT 1\n");
  model.package("WEL", "1 0\n1\n1 2 3 -100\n");
  const std::string solver(keyword_of(GetParam().type));
  model.package(solver, GetParam().input);
  EXPECT_EQ(model.run(), 1);
  const std::string text = model.listing();
  // A dot does not match a line break, so the optional one lets the message continue on the next
  // line before it names the place. If nothing matches, the end of the listing is shown, at most
  // 3000 characters.
  EXPECT_TRUE(std::regex_search(text, std::regex(" " + solver + " .*\n?.*(IN|AT) LAYER +1, +ROW")))
      << text.substr(text.size() - std::min<std::size_t>(text.size(), 3000));
}

// A well of 1E-7 behind a cell that conducts a billionth of what the others do. All of it flows
// through each face, so that the heads follow one by one: 50 / 100 x 2 T T' / (T + T') conducts.
TEST(Solvers, FindHeadsThatHangByAThread) {
  // These must agree with the conductivities in the LPF input below, from which the model takes
  // its own.
  const std::vector<double> K{50, 1e-8, 50, 50, 50};
  // The residual limits of 1e-12 for PCG and GMG lie far below the well's 1e-7. With a limit such
  // as 1e-4, the whole flow of the well would go unnoticed.
  for (const auto& [solver, input] :
       std::vector<std::pair<std::string, std::string>>{{"PCG", "50 50 1\n1e-7 1e-12 1 2 0 0 1\n"},
                                                        {"GMG", "1e-12 50 1e-7 50\n1 0 0\n0 0\n"},
                                                        {"DE4", "20 0 0 0\n3 0 1 1e-7 1\n"}}) {
    ModelGrid grid = strip(1, 10, 10);
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 4*1"};
    Model model(grid);
    model.package("LPF", "50 0 0\n0\n0\n1\n0\n0\nINTERNAL 1 (FREE) -1\n50 1e-8 3*50\nCONSTANT 1\n");
    model.package("WEL", "1 0\n1\n1 1 5 1e-7\n");
    model.package(solver, input);
    model.run_well();
    // Starts from the specified head in the first column and adds the rise across each face. The
    // faces on both sides of the tight cell conduct about 1e-7, so each adds 1e-7 / 1e-7 = 1. The
    // others conduct 250 and add almost nothing, which gives about 10, 11, 12, 12, 12.
    std::vector<double> expected{10};
    for (std::size_t i = 1; i < K.size(); ++i) {
      const double T = 10 * K[i - 1], other = 10 * K[i];
      expected.push_back(expected.back() + 1e-7 / (T * other / (T + other)));
    }
    EXPECT_THAT(model.heads(), testing::Pointwise(testing::DoubleNear(1e-4), expected)) << solver;
  }
}

// The names replace running numbers in the test names. They must be unique and consist of letters,
// digits and underscores, or GoogleTest rejects them.
INSTANTIATE_TEST_SUITE_P(Solvers, EverySolver, ::testing::ValuesIn(SOLVERS),
                         [](const auto& test) { return test.param.name; });

}  // namespace
