#include "solvers/stencil.hpp"

#include "gtest/gtest.h"
#include "solvers/cell_equations.hpp"

// A times the way to the direct solution is the residual of the starting heads. The shapes give the
// directions different roles in the order of the cells, and the last one has long rows.
TEST(Stencil, GivesTheResidualOfTheCellEquations) {
  for (const CellOrder& order : {CellOrder({7, 5, 3}), CellOrder({6, 2, 9}), CellOrder({3, 8, 4}),
                                 CellOrder({7, 5, 3}).mirrored(), CellOrder({530, 2, 1})}) {
    const auto [columns, rows, layers] = order.shape();
    GRIDDATA& grid = create_cell_equations(columns, rows, layers, 2);
    const std::vector<double> solution = direct_solution(grid);
    Stencil a(order);
    CellArray<double> residual(a.order), change(a.order), product(a.order);
    EXPECT_TRUE(assemble(grid, a, residual).empty());
    for (int n = 1; n <= grid.NCELLS; ++n) {
      const auto [k, i, j] = grid.cell_at(n);
      const std::ptrdiff_t place = a.order.place(j - 1, i - 1, k - 1);
      EXPECT_EQ(a.order.cell_number(place), n);
      change[place] = solution[std::size_t(n - 1)] - grid.HNEW(j, i, k);
    }
    for (int n = 0; n < a.order.runs(); ++n)
      multiply_run(a, a.order.run(n), change.data(), product.data());
    for (std::ptrdiff_t p = 0; p < product.size(); ++p)
      EXPECT_NEAR(product[p], residual[p], 1e-6) << "place " << p;
    add_to_heads(grid, a, change, 1.0);
    for (int n = 0; n < grid.NCELLS; ++n)
      EXPECT_NEAR(grid.HNEW.data()[n], solution[std::size_t(n)], 1e-9) << "cell " << n + 1;
  }
}

// Without fill-in to leave out, as in a single row, column or stack of cells, M is A up to the
// single precision of its pivots.
TEST(Stencil, SweepsSolveAChainOfCellsExactly) {
  for (const GridShape& shape : {GridShape{20, 1, 1}, GridShape{1, 20, 1}, GridShape{1, 1, 20}}) {
    GRIDDATA& grid = create_cell_equations(shape[0], shape[1], shape[2]);
    const std::vector<double> solution = direct_solution(grid);
    Stencil a{CellOrder(shape)};
    CellArray<double> residual(a.order), change(a.order);
    assemble(grid, a, residual);
    ASSERT_EQ(find_pivots(a, 1.0), 0);
    sweep_forward(a, change.data(), [&](const CellRun& run, double* values) {
      std::copy_n(residual.data() + run.first, run.count, values);
    });
    sweep_backward(a, change.data(), [](const CellRun&, double*) {});
    add_to_heads(grid, a, change, 1.0);
    for (int n = 0; n < grid.NCELLS; ++n)
      EXPECT_NEAR(grid.HNEW.data()[n], solution[std::size_t(n)], 1e-2) << "cell " << n + 1;
  }
}
