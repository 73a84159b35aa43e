// Cell equations for the solvers' tests, and an independent direct solution of them.
#pragma once

#include <vector>

#include "support.hpp"
#include "utilities/griddata.hpp"

/// Creates the shared data of grid 1 with a heterogeneous aquifer: conductances over four orders of
/// magnitude, inactive cells, specified heads in the first and last column, a head-dependent
/// boundary and wells. `seed` chooses another one.
GRIDDATA& create_cell_equations(int columns, int rows, int layers, unsigned seed = 1);

/// The heads that solve the equations, by elimination of the full matrix. Cells that are not active
/// keep their heads.
std::vector<double> direct_solution(const GRIDDATA& grid);

/// Tests that call a solver's stages directly.
class SolverBench : public Workbench {
 protected:
  /// Hands the solver its input file.
  void read(FileType type, void (*stage)(int), const std::string& input) {
    current<GRIDDATA>().FILEUNITS[std::size_t(type)] = 21;
    open(21, input);
    stage(1);
  }
};
