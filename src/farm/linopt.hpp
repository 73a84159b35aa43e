// Linear programs, solved by the simplex method: amounts that give the largest gain within
// constraints. Most coefficients are 0, so that only the others are kept.
#pragma once

#include <vector>

struct LinearTerm {
  int variable;  ///< from 1
  double coefficient;
};

/// The sum of the terms is held against a limit that is not below 0.
struct LinearConstraint {
  double limit = 0;
  std::vector<LinearTerm> terms;  ///< by variable
};

struct LinearProgram {
  std::vector<double> gains;  ///< of a unit of each variable; none of them gets below 0
  std::vector<LinearConstraint> at_most, at_least, equal;
};

enum class Optimum {
  found,
  unbounded,   ///< the gain has no limit
  impossible,  ///< nothing keeps all constraints
  lost         ///< the search does not end, or meets a value that is no number
};

struct LinearSolution {
  Optimum result = Optimum::lost;
  double gain = 0;
  std::vector<double> amounts;  ///< of each variable
};

LinearSolution LINOPT(const LinearProgram& program);
