// What the solvers tell alike: the largest changes with their cells, whether they close, and why
// there is no solution.
#pragma once

#include <cmath>
#include <cstddef>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "solvers/stencil.hpp"
#include "utilities/griddata.hpp"
#include "utilities/words.hpp"

/// Stops the run when a limit of iterations is below 1: the starting heads would be the result.
void require_iterations(const InputLine& line, std::string_view name, int limit);

/// The largest head change or residual of an iteration, with its sign, and where it was found.
struct Extreme {
  double value = 0;
  int cell = 0;  ///< its number; 0 when every value is 0
};

/// Whether a head change or a residual is within its closure criterion.
inline bool is_closed(double value, float criterion) {
  return std::abs(value) <= double(criterion);
}

/// Finds the extreme of a cell array whose runs are offered one after another with their largest
/// magnitudes. Only the run that holds it is searched for the cell.
class LargestOfRuns {
 public:
  void offer(const CellRun& run, double magnitude) {
    if (!(magnitude > magnitude_)) return;
    magnitude_ = magnitude;
    first_ = run.first;
  }
  template <class T>
  Extreme find(const CellOrder& order, const T* values) const {
    if (magnitude_ == 0.0) return {};
    std::ptrdiff_t place = first_;
    while (std::abs(double(values[place])) != magnitude_) ++place;
    return {double(values[place]), order.cell_number(place)};
  }

 private:
  double magnitude_ = 0.0;
  std::ptrdiff_t first_ = 0;
};

/// The largest of all values, or nothing when one of them is no number.
template <class T>
std::optional<Extreme> largest_of(const CellOrder& order, const CellArray<T>& values) {
  LargestOfRuns largest;
  double sum = 0.0;
  for (int n = 0; n < order.runs(); ++n) {
    const CellRun run = order.run(n);
    const T* const first = values.data() + run.first;
    largest.offer(run, double(largest_magnitude(first, run.count)));
    sum += sum_of(run.count, [=](std::ptrdiff_t i) { return double(first[i]); });
  }
  if (!std::isfinite(sum)) return {};
  return largest.find(order, values.data());
}

/// The number of the first cell whose value is no number, in the first array that has one; or 0.
template <class T, class... Others>
int first_not_finite(const CellOrder& order, const CellArray<T>& values, const Others&... others) {
  for (int n = 0; n < order.runs(); ++n) {
    const CellRun run = order.run(n);
    for (std::ptrdiff_t place = run.first; place < run.first + run.count; ++place)
      if (!std::isfinite(values[place])) return order.cell_number(place);
  }
  if constexpr (sizeof...(others) > 0)
    return first_not_finite(order, others...);
  else
    return 0;
}

/// Layer, row and column of a cell; zeros for none.
Cell place_of(const GRIDDATA& grid, int cell);
/// Whether rows and columns need five places instead of three in the tables.
inline bool is_wide(const GRIDDATA& grid) { return grid.NCOLS > 999 || grid.NROWS > 999; }
/// "(layer,row,column)", as tables show it.
std::string place_text(const GRIDDATA& grid, int cell);

/// A column heading as often as a table has entries side by side.
std::string repeated(std::string_view text, int times);

/// One line of a group in a table: a margin, then the text of each entry.
struct GroupLine {
  std::string_view margin;
  std::function<std::string(std::size_t)> entry;
};
/// Prints the entries from `first` up to `last` side by side, `per_group` of them, in these lines.
void list_groups(std::size_t first, std::size_t last, std::size_t per_group,
                 std::initializer_list<GroupLine> lines);

/// What a closure criterion looks at, and how far that got.
struct Closure {
  std::string_view quantity;
  Extreme largest;
  std::string_view criterion;
  float limit;
};
/// Tells how far a time step was from closure when its last iteration was over.
void report_not_converged(std::string_view solver, const GRIDDATA& grid, int KITERNO,
                          std::initializer_list<Closure> closures);
/// Tells that an iteration gave heads that are no numbers, which no closure test would notice. Cell
/// 0 stands for the highest head: where it has run away, sums overflow before the head does.
void report_not_finite(std::string_view solver, const GRIDDATA& grid, int KITERNO, int cell);
/// Tells that the elimination cannot go on at this cell.
void report_zero_pivot(std::string_view solver, const GRIDDATA& grid, int KITERNO, int cell);
