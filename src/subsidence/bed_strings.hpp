// Water inside thick beds. A string of nodes reaches from the centre of a bed, where nothing flows,
// to its face. The first node lies on the centre and has half a node's share of the bed; the last
// one lies half a spacing behind the face.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

/// Strings are solved so many at a time, node after node: no string waits for its own divisions.
inline constexpr int STRINGS_IN_BLOCK = 8;
using StringValues = std::array<double, STRINGS_IN_BLOCK>;

/// Strings side by side. All quantities belong to one unit of area and to the whole time step.
struct StringBlock {
  StringValues face{};         ///< head outside the beds
  StringValues conductance{};  ///< between two nodes. 0 holds a string still
  StringValues elastic{};      ///< water that a node releases for a unit of head
  StringValues virgin{};       ///< the same below its lowest head so far
  // The nodes' heads from the centre outwards, with the strings running fastest:
  double* now = nullptr;
  double* before = nullptr;  ///< at the start of the time step
  double* lowest = nullptr;
};

/// Water that flows out of the strings through their face, and what one unit of head outside would
/// add to it.
struct StringExchange {
  StringValues flow, slope;
};

class StringSolver {
 public:
  explicit StringSolver(int nodes);

  /// Finds the heads at the end of the time step.
  StringExchange solve(const StringBlock& block);

 private:
  bool solve_once(const StringBlock& block, StringExchange& exchange);

  int nodes_;
  std::vector<StringValues> change_, per_change_;  ///< work arrays of the elimination
};

/// Water that the nodes have released in the time step.
struct StringRelease {
  StringValues total{}, virgin{};
};
/// Adds it up, notes new lowest heads and begins the next step.
StringRelease finish_step(const StringBlock& block, int nodes);
