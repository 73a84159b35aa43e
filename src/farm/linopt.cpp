/*
 * Solves a linear program on a tableau of sparse rows. Tableau turns each constraint into a row
 * that gives the constraint's own variable from the amounts, which start at 0. find_start then
 * pivots until lower limits and equalities hold, and climb goes on from there until no column adds
 * to the gain. Both share the rows, the names in BLIST and NBLIST and the count of pivots, so
 * climb may run only after find_start has found a start.
 */
#include "farm/linopt.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>

#include "utilities/listing.hpp"

namespace {

// Absolute, for the first phase and for the coefficients in limiting_row; climb measures gains
// against the largest one instead.
constexpr double EPS = 1E-10;
constexpr double ROUNDING = 1E-13;  // part of a number that a difference may leave in place of 0

/// A row of the tableau: its constant as column 0, then the coefficients other than 0 by column.
class Row {
 public:
  struct Entry {
    int column;
    double value;
  };

  // Ascending by column without duplicates: find, subtract and is_lower rely on it.
  std::vector<Entry> entries;

  double at(int column) const {
    const auto found = find(entries.begin(), column);
    return found != entries.end() && found->column == column ? found->value : 0;
  }
  void set(int column, double value) {
    const auto found = entries.begin() + (find(entries.begin(), column) - entries.cbegin());
    if (found != entries.end() && found->column == column)
      found->value = value;
    else
      entries.insert(found, {column, value});
  }
  void scale(double factor) {
    for (Entry& entry : entries) entry.value *= factor;
  }
  /// Subtracts a multiple of another row, except in one column.
  void subtract(const Row& other, double factor, int except) {
    constexpr std::size_t MUCH = 16;  // from here on a search is faster than a walk
    bool cancels = false;
    const bool is_fuller = entries.size() > MUCH * other.entries.size();
    // New columns wait here, since inserting them at once would invalidate place. They come in
    // ascending order, so one merge at the end is enough.
    std::vector<Entry> added;
    auto place = entries.begin();
    for (const Entry& entry : other.entries) {
      if (entry.column == except) continue;
      if (is_fuller)
        place = entries.begin() + (find(place, entry.column) - entries.cbegin());
      else
        while (place != entries.end() && place->column < entry.column) ++place;
      const double change = entry.value * factor;
      if (place == entries.end() || place->column != entry.column) {
        added.push_back({entry.column, -change});
        continue;
      }
      place->value -= change;
      // What is left of 0.3 - 3 * 0.1 is about -6E-17, less than 1E-13 of the change, and becomes
      // 0. Kept, it could pass for a real coefficient in remaining_equality, which takes anything
      // above 0.
      if (std::fabs(place->value) > ROUNDING * std::fabs(change)) continue;
      place->value = 0;
      cancels = true;
    }
    if (cancels)
      entries.erase(std::remove_if(entries.begin(), entries.end(),
                                   [](const Entry& entry) { return entry.value == 0; }),
                    entries.end());
    if (added.empty()) return;
    const auto middle = std::ptrdiff_t(entries.size());
    entries.insert(entries.end(), added.begin(), added.end());
    std::inplace_merge(entries.begin(), entries.begin() + middle, entries.end(),
                       [](const Entry& a, const Entry& b) { return a.column < b.column; });
  }

 private:
  std::vector<Entry>::const_iterator find(std::vector<Entry>::const_iterator from,
                                          int column) const {
    return std::lower_bound(from, entries.cend(), column,
                            [](const Entry& entry, int c) { return entry.column < c; });
  }
};

/// Each row tells how its basic variable follows from the others, which are 0: the columns. Row 0
/// is the gain. The last row serves the first phase, which looks for a start that keeps all
/// constraints.
class Tableau {
 public:
  explicit Tableau(const LinearProgram& program)
      : N(int(program.gains.size())),
        NLE(int(program.at_most.size())),
        NGE(int(program.at_least.size())),
        M(NLE + NGE + int(program.equal.size())),
        may_enter_(std::size_t(N) + 1, true),
        untouched_(std::size_t(NGE) + 1, true) {
    Row& gain = rows_.emplace_back();
    for (int variable = 1; variable <= N; ++variable)
      gain.entries.push_back({variable, program.gains[std::size_t(variable - 1)]});
    // This order gives rows 1 to NLE to upper limits, the next NGE to lower ones and the rest to
    // equalities. The first phase tells the kinds apart by these numbers.
    for (const auto* const kind : {&program.at_most, &program.at_least, &program.equal})
      for (const LinearConstraint& constraint : *kind) add_constraint(constraint);
    rows_.emplace_back();
    for (int variable = 0; variable <= N; ++variable) NBLIST.push_back(variable);
    for (int row = 0; row <= M; ++row) BLIST.push_back(N + row);
    for (const double c : program.gains) largest_gain_ = std::max(largest_gain_, std::fabs(c));
  }

  LinearSolution solve() {
    LinearSolution solution;
    // Such a program comes back as lost, with no amounts at all.
    if (!has_numbers()) return solution;
    solution.result = find_start();
    if (solution.result == Optimum::found) solution.result = climb();
    solution.gain = rows_[0].at(0);
    solution.amounts.assign(std::size_t(N), 0);
    // A variable that no row is named for is a column and stays 0. Unless the result is found,
    // these are the amounts at which the search stopped.
    for (int i = 1; i <= M; ++i)
      if (BLIST[std::size_t(i)] <= N)
        solution.amounts[std::size_t(BLIST[std::size_t(i)] - 1)] = row(i).at(0);
    return solution;
  }

 private:
  struct Largest {
    int column = 0;
    double value = 0;
  };

  Row& row(int i) { return rows_[std::size_t(i)]; }
  const Row& row(int i) const { return rows_[std::size_t(i)]; }
  Row& start_row() { return rows_.back(); }

  void add_constraint(const LinearConstraint& constraint) {
    // With all amounts at 0 the row's own variable equals the limit, and limiting_row counts on
    // constants that are not below 0.
    if (constraint.limit < 0)
      stop_run(exponent(constraint.limit, 12, 4), " BAD INPUT TABLEAU IN LINOPT");
    Row& added = rows_.emplace_back();
    added.entries.push_back({0, constraint.limit});
    for (const LinearTerm& term : constraint.terms)
      added.entries.push_back({term.variable, -term.coefficient});
  }

  /// The first of the largest coefficients among the columns that may enter; 0 when none is above
  /// 0.
  Largest largest(const Row& in, bool by_size = false) const {
    Largest found;
    for (const auto& [column, value] : in.entries) {
      const double size = by_size ? std::fabs(value) : value;
      if (column > 0 && may_enter_[std::size_t(column)] && size > found.value)
        found = {column, size};
    }
    return found;
  }

  /// Of two rows that limit a column alike, the one with the lower ratios in the first column
  /// where they differ.
  bool is_lower(const Row& a, const Row& b, int column) const {
    // Without a fixed choice among ties, pivots that gain nothing could go round in a circle.
    const double a_pivot = a.at(column), b_pivot = b.at(column);
    auto at_a = a.entries.begin(), at_b = b.entries.begin();
    while (at_a != a.entries.end() || at_b != b.entries.end()) {
      // N + 1 lies beyond all columns, so a row that has ended no longer supplies the next one.
      const int next = std::min(at_a == a.entries.end() ? N + 1 : at_a->column,
                                at_b == b.entries.end() ? N + 1 : at_b->column);
      const bool in_a = at_a != a.entries.end() && at_a->column == next;
      const bool in_b = at_b != b.entries.end() && at_b->column == next;
      const double ratio_a = in_a ? -at_a++->value / a_pivot : 0;
      const double ratio_b = in_b ? -at_b++->value / b_pivot : 0;
      if (next > 0 && ratio_a != ratio_b) return ratio_a < ratio_b;
    }
    return false;
  }

  /// The row whose variable first falls to 0 when the column's grows; 0 for none.
  int limiting_row(int column) const {
    int found = 0;
    double least = 0;
    for (int i = 1; i <= M; ++i) {
      const double coefficient = row(i).at(column);
      // Only a negative coefficient lowers the row's variable: 6 - 2x reaches 0 at x = 3, while 6
      // + 2x only grows.
      if (!(coefficient < -EPS)) continue;
      const double ratio = -row(i).at(0) / coefficient;
      if (found == 0 || ratio < least || (ratio == least && is_lower(row(i), row(found), column))) {
        found = i;
        least = ratio;
      }
    }
    return found;
  }

  /// Exchanges the variables of a row and a column.
  void pivot(int pivot_row, int column) {
    // Solves the row for the column's variable and puts the result into the other rows. With y = 6
    // - 2x and a gain of 5x, factor is -0.5: the row becomes x = 3 - 0.5y and the gain 15 - 2.5y.
    Row& exchanged = row(pivot_row);
    const double factor = 1 / exchanged.at(column);
    for (Row& other : rows_) {
      if (&other == &exchanged) continue;
      const double coefficient = other.at(column);
      if (coefficient == 0) continue;
      other.set(column, coefficient * factor);
      other.subtract(exchanged, coefficient * factor, column);
    }
    // Comes last, because the other rows subtract the old values of this one.
    exchanged.scale(-factor);
    exchanged.set(column, factor);
    ++pivots_;
  }
  // pivot changes numbers only, so this has to follow it. pivot_towards_start first reads from
  // BLIST which variable leaves.
  void exchange_names(int pivot_row, int column) {
    std::swap(NBLIST[std::size_t(column)], BLIST[std::size_t(pivot_row)]);
  }
  bool has_numbers() const {
    for (const Row& any : rows_)
      for (const Row::Entry& entry : any.entries)
        if (!std::isfinite(entry.value)) return false;
    return true;
  }
  // The count runs through both phases: with 3 constraints and 2 variables the search gives up
  // above 250 pivots.
  bool is_lost() const { return pivots_ > 50L * (M + N) || !std::isfinite(rows_.front().at(0)); }

  // --- First phase ---

  /// An equality whose own variable has not left yet, though it could.
  std::optional<std::pair<int, int>> remaining_equality() const {
    for (int i = NLE + NGE + 1; i <= M; ++i) {
      if (BLIST[std::size_t(i)] != i + N) continue;
      // Either sign will do, as the row's constant is about 0 by now. A row with only zeros in the
      // open columns is passed over: no pivot can change its variable.
      if (const Largest any = largest(row(i), true); any.value > 0) return {{i, any.column}};
    }
    return std::nullopt;
  }

  void pivot_towards_start(int pivot_row, int column) {
    pivot(pivot_row, column);
    // BLIST still names the leaving variable. Less N and NLE, 1 to NGE are lower limits, higher
    // numbers are equalities, and 0 or less is an amount or an upper limit.
    const int leaving = BLIST[std::size_t(pivot_row)] - N - NLE;
    bool turns = leaving > NGE;
    if (turns) {
      // The variable of an equality must stay 0, so its column is closed for good, in climb too.
      may_enter_[std::size_t(column)] = false;
    } else if (leaving > 0 && untouched_[std::size_t(leaving)]) {
      untouched_[std::size_t(leaving)] = false;
      turns = true;
    }
    // When the variable of a lower limit first leaves, it turns from what is missing into what
    // exceeds the limit: 4 - x becomes x - 4. Adding 1 takes it out of the sum in the start row,
    // then its column changes sign in all rows.
    if (turns) {
      start_row().set(column, start_row().at(column) + 1);
      for (Row& any : rows_)
        if (const double value = any.at(column); value != 0) any.set(column, -value);
    }
    exchange_names(pivot_row, column);
  }

  Optimum find_start() {
    if (M == NLE) return Optimum::found;
    // The start row is minus the sum of what is missing: a lower limit of 4 and an equality of 6
    // give -10, which has to rise to about 0. Column -1 does not exist, so none is left out.
    for (int i = NLE + 1; i <= M; ++i) start_row().subtract(row(i), 1, -1);
    while (!is_lost()) {
      const Largest best = largest(start_row());
      const double missing = start_row().at(0);
      if (best.value <= EPS && missing < -EPS) return Optimum::impossible;
      if (best.value > EPS || missing > EPS) {
        const int limiting = best.column == 0 ? 0 : limiting_row(best.column);
        if (limiting == 0) return Optimum::impossible;
        pivot_towards_start(limiting, best.column);
      } else if (const auto equality = remaining_equality()) {
        pivot_towards_start(equality->first, equality->second);
      } else {
        // These variables never left their rows and still tell what is missing, about 0. Turned,
        // the rows tell the excess, as climb needs it.
        for (int i = 1; i <= NGE; ++i)
          if (untouched_[std::size_t(i)]) row(NLE + i).scale(-1);
        // Without coefficients the row is passed over by the pivots of climb.
        start_row().entries.clear();
        return Optimum::found;
      }
    }
    return Optimum::lost;
  }

  // --- Second phase ---

  Optimum climb() {
    while (!is_lost()) {
      const Largest best = largest(rows_.front());
      // Relative, so that the unit of the gains does not decide when to stop. Column 0, for no
      // column found, ends here too, as its value is 0.
      if (best.value <= 1E-11 * largest_gain_) return Optimum::found;
      const int limiting = limiting_row(best.column);
      if (limiting == 0) return Optimum::unbounded;
      pivot(limiting, best.column);
      exchange_names(limiting, best.column);
    }
    return Optimum::lost;
  }

  // Keep these first and in this order: M is computed from the others, and the constructor sizes
  // may_enter_ and untouched_ by N and NGE.
  int N, NLE, NGE, M;
  std::vector<Row> rows_;
  // N + i belongs to constraint i: with N = 3, row 2 starts out named 5. Entry 0 of each only
  // keeps the indices equal to the row and column numbers.
  std::vector<int> NBLIST, BLIST;  ///< variables of the columns and rows; above N those of rows
  std::vector<bool> may_enter_;    ///< for each column
  std::vector<bool> untouched_;    ///< for each lower limit whether its own variable is still there
  double largest_gain_ = 0;
  long pivots_ = 0;
};

}  // namespace

LinearSolution LINOPT(const LinearProgram& program) { return Tableau(program).solve(); }
