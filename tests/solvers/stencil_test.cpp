#include "solvers/stencil.hpp"

#include "gtest/gtest.h"
#include "solvers/cell_equations.hpp"

// A times the way to the direct solution is the residual of the starting heads.
TEST(Stencil, GivesTheResidualOfTheCellEquations) {
  const GRIDDATA& grid = create_cell_equations(7, 5, 3);
  const std::vector<double> solution = direct_solution(grid);
  const GridShape shape{7, 5, 3};
  Stencil a(shape);
  CellArray<double> residual(shape), change(shape), product(shape);
  EXPECT_TRUE(assemble(grid, a, residual).empty());
  for (int n = 0; n < grid.NCELLS; ++n) change[n] = solution[std::size_t(n)] - grid.HNEW.data()[n];
  for (std::ptrdiff_t row = 0; row < shape.cells(); row += shape.columns)
    multiply_row(a, row, change.data() + row, product.data() + row);
  for (int n = 0; n < grid.NCELLS; ++n) EXPECT_NEAR(product[n], residual[n], 1e-6) << "cell " << n;
}

// Without fill-in to leave out, as in a single row, column or stack of cells, M is A up to the
// single precision of its pivots.
TEST(Stencil, SweepsSolveAChainOfCellsExactly) {
  for (const GridShape& shape : {GridShape{20, 1, 1}, GridShape{1, 20, 1}, GridShape{1, 1, 20}}) {
    const GRIDDATA& grid =
        create_cell_equations(int(shape.columns), int(shape.rows), int(shape.layers));
    const std::vector<double> solution = direct_solution(grid);
    Stencil a(shape);
    CellArray<double> residual(shape), change(shape);
    assemble(grid, a, residual);
    ASSERT_EQ(find_pivots(a, 1.0), 0);
    sweep_forward(a, change.data(), [&](std::ptrdiff_t row, double* values) {
      for (std::ptrdiff_t j = 0; j < shape.columns; ++j) values[j] = residual[row + j];
    });
    sweep_backward(a, change.data(), [](std::ptrdiff_t, double*) {});
    for (int n = 0; n < grid.NCELLS; ++n)
      EXPECT_NEAR(grid.HNEW.data()[n] + change[n], solution[std::size_t(n)], 1e-2) << "cell " << n;
  }
}
