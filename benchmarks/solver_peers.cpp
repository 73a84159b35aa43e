// The program's conjugate-gradient solvers beside the libraries that an engineer would reach for
// otherwise: hypre with its three multigrid methods, and Eigen with incomplete Cholesky. All solve
// the same linear model once, on one thread, until the norm of the residual is 0.01. The program's
// time holds everything, from the conductances to the heads; the peers get their matrix for
// nothing.
#include <HYPRE.h>
#include <HYPRE_parcsr_ls.h>
#include <HYPRE_struct_ls.h>

#include <Eigen/IterativeLinearSolvers>
#include <Eigen/SparseCore>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "files.hpp"
#include "solver_model.hpp"
#include "solvers/gmg1.hpp"
#include "solvers/pcg7.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"

namespace {

// The program times each solver on one model and prints its set-up and solution beside the first
// GMG run. The program's own solvers work on the shared GRIDDATA, so compare creates the model
// anew before each of their runs. The peers share one constant Equations, taken from a fresh
// model, and turn it into matrices of their own before their clocks start. Their unknowns are
// changes of head that start from zero. MPI and hypre have to be initialized before compare and
// finalized after it, when its hypre objects are gone.
constexpr double TOLERANCE = 0.01;
constexpr int LIMIT = 10000;

// Only differences between two calls mean anything. The steady clock does not jump when the time
// of day is set.
double now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

struct Figures {
  double set_up = 0, solve = 0;
  // Zero stands for a count that is not known, and print then leaves it out, as for run_solver
  // called by itself.
  int iterations = 0;
  double total() const { return set_up + solve; }
};

void print(const char* name, const Figures& time, const Figures& ours) {
  std::printf("  %-36s %8.2f s = %6.2f + %6.2f, %6.1f times GMG", name, time.total(), time.set_up,
              time.solve, time.total() / ours.total());
  if (time.iterations > 0) std::printf(", %d iterations", time.iterations);
  std::printf("\n");
  // A later solver can take minutes, so each line is sent out as soon as it is complete.
  std::fflush(stdout);
}

/// The equations A x = r of the cells between the specified heads, in the order of the grid.
struct Equations {
  // The two columns of specified heads are left out: a grid of 500 columns has 498 columns of
  // unknowns.
  int columns, rows, layers;
  // There is one value for each unknown. East, south and down hold the negative conductance to the
  // next unknown in that direction, or 0 where there is none; the links backwards follow from
  // symmetry. The residual is the net inflow at the starting heads.
  std::vector<double> diagonal, east, south, down, residual;
  int size() const { return columns * rows * layers; }

  // Unknowns are numbered with the column fastest, then the row, then the layer: cell (j, i, k)
  // becomes (j - 2) + columns * ((i - 1) + rows * (k - 1)). IBOUND is not consulted, so the model
  // must have specified heads in exactly the first and last column and active cells between them.
  explicit Equations(const GRIDDATA& grid)
      : columns(grid.NCOLS - 2), rows(grid.NROWS), layers(grid.NLAYS) {
    for (int k = 1; k <= layers; ++k)
      for (int i = 1; i <= rows; ++i)
        for (int j = 2; j <= columns + 1; ++j) {
          double sum = 0, inflow = 0;
          const auto link = [&](const Array3<float>& conductance, int dj, int di, int dk) {
            const int to_j = j + dj, to_i = i + di, to_k = k + dk;
            // Columns need no test: j runs from 2 to columns + 1, so both neighbours lie within
            // the grid, at worst in a column of specified heads.
            if (to_i < 1 || to_k < 1 || to_i > rows || to_k > layers) return 0.0;
            const bool next = dj + di + dk > 0;
            // A conductance is stored with the cell of the lower index. A link forwards therefore
            // reads this cell's entry and a link backwards the neighbour's.
            const double c = double(next ? conductance(j, i, k) : conductance(to_j, to_i, to_k));
            sum += c;
            // In the starting model the first column is at 10 and the rest at 0, so only the
            // unknowns beside that column have an inflow, 10 times the conductance between them.
            inflow += c * (grid.HNEW(to_j, to_i, to_k) - grid.HNEW(j, i, k));
            // A link to the last column counts in the diagonal and the inflow but gives no matrix
            // entry, because that head is not an unknown.
            return next && to_j <= columns + 1 ? -c : 0.0;
          };
          // These links backwards are called just for what they add to sum and inflow, so they
          // must come before the diagonal and the residual are stored.
          link(grid.CONDROW, -1, 0, 0), link(grid.CONDCOL, 0, -1, 0), link(grid.CONDVERT, 0, 0, -1);
          east.push_back(link(grid.CONDROW, 1, 0, 0));
          south.push_back(link(grid.CONDCOL, 0, 1, 0));
          down.push_back(link(grid.CONDVERT, 0, 0, 1));
          diagonal.push_back(sum);
          residual.push_back(inflow);
        }
  }
};

/// From the conductances to the heads, as a time step calls the solver.
Figures run_solver(FileType type, const char* input, void (*read)(int),
                   SolverResult (*solve)(int, int, int, int)) {
  Figures figures;
  // The input is handed over before the clock starts, so that only reading it counts as set-up.
  give_input(current<GRIDDATA>(), type, input);
  const double start = now();
  read(1);
  figures.set_up = now() - start;
  SolverResult result = SolverResult::iterate;
  // The loop has no limit of its own and relies on the solver to return something other than
  // iterate.
  for (int KITERNO = 1; result == SolverResult::iterate; ++KITERNO)
    result = solve(KITERNO, 1, 1, 1);
  figures.solve = now() - start - figures.set_up;
  return figures;
}

Figures run_gmg(const char* input) {
  // The data of the run before are still there, because ITERSTEP is read from them after the
  // solution. They go before GMG1ALG reads the input again, and compare releases the last ones.
  release<GMGDATA>(1);
  Figures figures = run_solver(GMG, input, GMG1ALG, GMG1AP);
  figures.iterations = current<GMGDATA>().ITERSTEP;
  return figures;
}

Figures run_eigen(const Equations& a) {
  using Matrix = Eigen::SparseMatrix<double>;
  // These are the distances from an unknown to its neighbours to the east, south and below. For
  // 498 columns and 500 rows they are 1, 498 and 249,000.
  const int size = a.size(), offsets[] = {1, a.columns, a.columns * a.rows};
  std::vector<Eigen::Triplet<double>> entries;
  for (int n = 0; n < size; ++n) {
    entries.emplace_back(n, n, a.diagonal[std::size_t(n)]);
    const double links[] = {a.east[std::size_t(n)], a.south[std::size_t(n)],
                            a.down[std::size_t(n)]};
    for (int axis = 0; axis < 3; ++axis)
      if (links[axis] != 0.0) entries.emplace_back(n + offsets[axis], n, links[axis]);
  }
  Matrix matrix(size, size);
  matrix.setFromTriplets(entries.begin(), entries.end());
  const Eigen::VectorXd residual = Eigen::VectorXd::Map(a.residual.data(), size);

  Figures figures;
  const double start = now();
  Eigen::ConjugateGradient<Matrix, Eigen::Lower, Eigen::IncompleteCholesky<double>> solver;
  // Eigen measures the residual relative to the norm of the right-hand side. Dividing by that norm
  // makes the criterion absolute as for hypre: for a norm of 50, the tolerance is 0.0002.
  solver.setTolerance(TOLERANCE / residual.norm());
  solver.setMaxIterations(LIMIT);
  solver.compute(matrix);
  figures.set_up = now() - start;
  const Eigen::VectorXd x = solver.solve(residual);
  figures.solve = now() - start - figures.set_up;
  figures.iterations = int(solver.iterations());
  return figures;
}

/// A structured multigrid method of hypre: functions that create, set up, apply and destroy it.
struct StructMethod {
  HYPRE_Int (*create)(MPI_Comm, HYPRE_StructSolver*);
  HYPRE_PtrToStructSolverFcn solve, set_up;
  HYPRE_Int (*destroy)(HYPRE_StructSolver);
  // Called straight after create, so that the options are in place when the conjugate gradients
  // run set_up.
  void (*options)(HYPRE_StructSolver);
};

// Owns the hypre grid, stencil, matrix and vectors of one linear system, which the constructor
// builds and the destructor frees. A call of solve leaves its solution in x_, where the next call
// would start, so compare builds a new system for each run.
class StructSystem {
 public:
  explicit StructSystem(const Equations& a) {
    // The corners of the box are inclusive and count from 0: 498 columns run from 0 to 497.
    HYPRE_Int first[] = {0, 0, 0}, last[] = {a.columns - 1, a.rows - 1, a.layers - 1};
    HYPRE_StructGridCreate(MPI_COMM_WORLD, 3, &grid_);
    HYPRE_StructGridSetExtents(grid_, first, last);
    HYPRE_StructGridAssemble(grid_);
    // The diagonal and the three links forwards are enough, since the matrix is declared
    // symmetric. That must happen before it is initialized.
    HYPRE_Int offsets[4][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    HYPRE_StructStencilCreate(3, 4, &stencil_);
    for (HYPRE_Int entry = 0; entry < 4; ++entry)
      HYPRE_StructStencilSetElement(stencil_, entry, offsets[entry]);
    HYPRE_StructMatrixCreate(MPI_COMM_WORLD, grid_, stencil_, &matrix_);
    HYPRE_StructMatrixSetSymmetric(matrix_, 1);
    HYPRE_StructMatrixInitialize(matrix_);
    const std::vector<double>* values[] = {&a.diagonal, &a.east, &a.south, &a.down};
    for (HYPRE_Int entry = 0; entry < 4; ++entry) {
      // The Equations are constant, so hypre gets a pointer to a copy. Their order, with the
      // column fastest, is the one in which hypre takes the values of a box.
      std::vector<double> copy = *values[entry];
      HYPRE_StructMatrixSetBoxValues(matrix_, first, last, 1, &entry, copy.data());
    }
    HYPRE_StructMatrixAssemble(matrix_);
    std::vector<double> residual = a.residual, zeros(residual.size());
    for (auto& [vector, source] : {std::pair(&b_, &residual), std::pair(&x_, &zeros)}) {
      HYPRE_StructVectorCreate(MPI_COMM_WORLD, grid_, vector);
      HYPRE_StructVectorInitialize(*vector);
      HYPRE_StructVectorSetBoxValues(*vector, first, last, source->data());
      HYPRE_StructVectorAssemble(*vector);
    }
  }
  // A copy would hold the same handles, and they would be destroyed twice.
  StructSystem(const StructSystem&) = delete;
  StructSystem& operator=(const StructSystem&) = delete;
  ~StructSystem() {
    HYPRE_StructVectorDestroy(x_);
    HYPRE_StructVectorDestroy(b_);
    HYPRE_StructMatrixDestroy(matrix_);
    HYPRE_StructStencilDestroy(stencil_);
    HYPRE_StructGridDestroy(grid_);
  }

  Figures solve(const StructMethod& method) {
    Figures figures;
    const double start = now();
    HYPRE_StructSolver preconditioner, solver;
    method.create(MPI_COMM_WORLD, &preconditioner);
    method.options(preconditioner);
    HYPRE_StructPCGCreate(MPI_COMM_WORLD, &solver);
    HYPRE_StructPCGSetMaxIter(solver, LIMIT);
    // With the relative tolerance at zero, the absolute one alone decides, and the two-norm makes
    // it apply to the residual itself instead of the preconditioned one.
    HYPRE_StructPCGSetTol(solver, 0.0);
    HYPRE_StructPCGSetAbsoluteTol(solver, TOLERANCE);
    HYPRE_StructPCGSetTwoNorm(solver, 1);
    HYPRE_StructPCGSetPrecond(solver, method.solve, method.set_up, preconditioner);
    // This also runs the set-up of the multigrid method, which therefore counts in set_up and not
    // in solve.
    HYPRE_StructPCGSetup(solver, matrix_, b_, x_);
    figures.set_up = now() - start;
    HYPRE_StructPCGSolve(solver, matrix_, b_, x_);
    figures.solve = now() - start - figures.set_up;
    // Passing the address of an int requires a hypre build whose HYPRE_Int is int.
    HYPRE_StructPCGGetNumIterations(solver, &figures.iterations);
    HYPRE_StructPCGDestroy(solver);
    method.destroy(preconditioner);
    return figures;
  }

 private:
  HYPRE_StructGrid grid_;
  HYPRE_StructStencil stencil_;
  HYPRE_StructMatrix matrix_;
  HYPRE_StructVector b_, x_;
};

// As a preconditioner, the method does one cycle from a zero guess and tests no tolerance. That
// makes it the same linear operation in each iteration, which conjugate gradients rely on.
const StructMethod PFMG{HYPRE_StructPFMGCreate, HYPRE_StructPFMGSolve, HYPRE_StructPFMGSetup,
                        HYPRE_StructPFMGDestroy, [](HYPRE_StructSolver solver) {
                          HYPRE_StructPFMGSetTol(solver, 0.0);
                          HYPRE_StructPFMGSetMaxIter(solver, 1);
                          HYPRE_StructPFMGSetZeroGuess(solver);
                          HYPRE_StructPFMGSetRelaxType(solver, 2);  // red and black Gauss-Seidel
                        }};
const StructMethod SMG{HYPRE_StructSMGCreate, HYPRE_StructSMGSolve, HYPRE_StructSMGSetup,
                       HYPRE_StructSMGDestroy, [](HYPRE_StructSolver solver) {
                         HYPRE_StructSMGSetTol(solver, 0.0);
                         HYPRE_StructSMGSetMaxIter(solver, 1);
                         HYPRE_StructSMGSetZeroGuess(solver);
                         // As many sweeps after the coarse correction as before it keep the cycle
                         // symmetric, another condition of conjugate gradients.
                         HYPRE_StructSMGSetNumPreRelax(solver, 1);
                         HYPRE_StructSMGSetNumPostRelax(solver, 1);
                       }};

// Solves the equations as a general sparse matrix, without telling hypre of the grid. Here each
// row is written in full, with the links backwards taken from the forward entries of the
// neighbours.
Figures run_boomeramg(const Equations& a) {
  const int size = a.size(), plane = a.columns * a.rows;
  HYPRE_IJMatrix ij;
  HYPRE_IJMatrixCreate(MPI_COMM_WORLD, 0, size - 1, 0, size - 1, &ij);
  HYPRE_IJMatrixSetObjectType(ij, HYPRE_PARCSR);
  HYPRE_IJMatrixInitialize(ij);
  for (HYPRE_Int n = 0; n < size; ++n) {
    // A row has at most seven entries: the diagonal and six neighbours.
    HYPRE_Int places[7], count = 0;
    double values[7];
    const auto add = [&](HYPRE_Int place, double value) {
      places[count] = place;
      values[count++] = value;
    };
    const auto at = std::size_t(n);
    add(n, a.diagonal[at]);
    if (a.east[at] != 0) add(n + 1, a.east[at]);
    if (a.south[at] != 0) add(n + a.columns, a.south[at]);
    if (a.down[at] != 0) add(n + plane, a.down[at]);
    // The unknown before the first one of a row ends the previous row, and its east entry of 0
    // keeps the two apart. The test of n comes first, so that the index never falls below 0.
    if (n >= 1 && a.east[at - 1] != 0) add(n - 1, a.east[at - 1]);
    if (n >= a.columns && a.south[at - std::size_t(a.columns)] != 0)
      add(n - a.columns, a.south[at - std::size_t(a.columns)]);
    // No test for zero is needed: an unknown one plane back always has a layer beneath it.
    if (n >= plane) add(n - plane, a.down[at - std::size_t(plane)]);
    HYPRE_IJMatrixSetValues(ij, 1, &count, &n, places, values);
  }
  HYPRE_IJMatrixAssemble(ij);
  HYPRE_ParCSRMatrix matrix;
  // The object still belongs to the IJ matrix, which must live until the solver is finished. The
  // same holds for the vectors.
  HYPRE_IJMatrixGetObject(ij, reinterpret_cast<void**>(&matrix));
  HYPRE_IJVector vectors[2];
  HYPRE_ParVector b, x;
  const std::vector<double> zeros(a.residual.size());
  const std::vector<double>* const sources[] = {&a.residual, &zeros};
  for (int v = 0; v < 2; ++v) {
    HYPRE_IJVectorCreate(MPI_COMM_WORLD, 0, size - 1, &vectors[v]);
    HYPRE_IJVectorSetObjectType(vectors[v], HYPRE_PARCSR);
    HYPRE_IJVectorInitialize(vectors[v]);
    // Without a list of indices, the values fill the vector in order from its first row.
    HYPRE_IJVectorSetValues(vectors[v], size, nullptr, sources[v]->data());
    HYPRE_IJVectorAssemble(vectors[v]);
    HYPRE_IJVectorGetObject(vectors[v], reinterpret_cast<void**>(v == 0 ? &b : &x));
  }

  Figures figures;
  const double start = now();
  HYPRE_Solver preconditioner, solver;
  HYPRE_BoomerAMGCreate(&preconditioner);
  HYPRE_BoomerAMGSetTol(preconditioner, 0.0);
  HYPRE_BoomerAMGSetMaxIter(preconditioner, 1);
  HYPRE_BoomerAMGSetCoarsenType(preconditioner, 10);
  HYPRE_BoomerAMGSetAggNumLevels(preconditioner, 1);
  HYPRE_BoomerAMGSetRelaxType(preconditioner, 6);
  HYPRE_ParCSRPCGCreate(MPI_COMM_WORLD, &solver);
  HYPRE_PCGSetMaxIter(solver, LIMIT);
  HYPRE_PCGSetTol(solver, 0.0);
  HYPRE_PCGSetAbsoluteTol(solver, TOLERANCE);
  HYPRE_PCGSetTwoNorm(solver, 1);
  HYPRE_PCGSetPrecond(solver, reinterpret_cast<HYPRE_PtrToSolverFcn>(HYPRE_BoomerAMGSolve),
                      reinterpret_cast<HYPRE_PtrToSolverFcn>(HYPRE_BoomerAMGSetup), preconditioner);
  HYPRE_ParCSRPCGSetup(solver, matrix, b, x);
  figures.set_up = now() - start;
  HYPRE_ParCSRPCGSolve(solver, matrix, b, x);
  figures.solve = now() - start - figures.set_up;
  HYPRE_PCGGetNumIterations(solver, &figures.iterations);
  HYPRE_ParCSRPCGDestroy(solver);
  HYPRE_BoomerAMGDestroy(preconditioner);
  for (HYPRE_IJVector& vector : vectors) HYPRE_IJVectorDestroy(vector);
  HYPRE_IJMatrixDestroy(ij);
  return figures;
}

/// The best of three runs.
template <class Run>
Figures best(Run&& run) {
  // Runs are compared by their total, and the fastest is kept whole, so that its two times and its
  // iterations belong together.
  Figures fastest = run();
  for (int i = 1; i < 3; ++i)
    if (const Figures figures = run(); figures.total() < fastest.total()) fastest = figures;
  return fastest;
}

void compare(int side, int layers, bool slow_peers) {
  std::printf("%d x %d x %d cells\n", side, side, layers);
  const auto gmg = [&](const char* input) {
    return best([&] {
      create_solver_model(side, side, layers);
      return run_gmg(input);
    });
  };
  // The last number of the first record limits the outer iterations: 1 stops after one call, while
  // 50 below leaves room for a confirming one. The leading 0.01 repeats TOLERANCE and has to be
  // changed with it.
  const Figures ours = gmg("0.01 100 0.001 1\n1 0 0\n0 0");
  print("GMG", ours, ours);
  print("GMG, with a second call to confirm", gmg("0.01 100 0.001 50\n1 0 0\n0 0"), ours);
  print("GMG with Gauss-Seidel", gmg("0.01 100 0.001 1\n1 0 0\n1 0"), ours);
  release<GMGDATA>(1);
  create_solver_model(side, side, layers);
  // Its criterion is the largest residual, not the norm.
  print("PCG", run_solver(PCG, "50 3000 1\n0.001 0.0001 0.99 0 1 2 1", PCG7AR, PCG7AP), ours);
  release<PCGDATA>(1);
  // The solver before has changed the heads, and the residual must be that of the starting heads,
  // so the model is created again.
  const Equations equations(create_solver_model(side, side, layers));
  // The system is built inside the run, but the clock starts in solve, so building it is not
  // counted.
  print("hypre PFMG", best([&] { return StructSystem(equations).solve(PFMG); }), ours);
  print("hypre SMG", best([&] { return StructSystem(equations).solve(SMG); }), ours);
  print("hypre BoomerAMG", best([&] { return run_boomeramg(equations); }), ours);
  if (slow_peers) print("Eigen incomplete Cholesky", run_eigen(equations), ours);
}

}  // namespace

/// With the argument "all", Eigen solves the large model, too, which takes minutes.
int main(int argc, char** argv) {
  const OwnFolder folder;
  MPI_Init(&argc, &argv);
  HYPRE_Init();
  open_file(7, "/dev/null", {});
  set_listing(7);
  const int side = is_trial() ? 20 : 500;
  compare(side, 4, true);
  compare(2 * side, 4, argc > 1 && std::string(argv[1]) == "all");
  HYPRE_Finalize();
  MPI_Finalize();
}
