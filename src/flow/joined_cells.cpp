#include "flow/joined_cells.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

#include "utilities/sums.hpp"

namespace {

/// The largest of all conductances, those that lead nowhere included.
double largest_conductance(const GRIDDATA& grid) {
  float largest = 0;
  for (const Array3<float>* links : {&grid.CONDROW, &grid.CONDCOL, &grid.CONDVERT})
    largest = std::max(largest, largest_magnitude(links->data(), links->size()));
  return double(largest);
}

/// Follows water from cell to cell, until something answers the heads.
class SearchForOutlets {
 public:
  explicit SearchForOutlets(const GRIDDATA& grid)
      : grid_(grid),
        largest_(largest_conductance(grid)),
        cells_(std::size_t(grid.NCELLS) + 1),
        seen_lakes_(grid.LAKES.size()) {
    for (std::size_t l = 0; l < grid.LAKES.size(); ++l)
      for (const LakeInGround::Cell& cell : grid.LAKES[l].cells) lakes_at_.emplace(cell.number, l);
  }

  /// Marks the cells that lead out themselves, or through the previous column, row or layer; with a
  /// step of -1 through the next one. Returns whether any other active cell is left.
  bool spread(int step) {
    const int row = grid_.NCOLS, plane = row * grid_.NROWS;
    const auto joins = [&](const Array3<float>& links, int cell, int neighbour) {
      const float conductance = links.data()[std::min(cell, neighbour) - 1];
      return conductance != 0 && !is_lost(conductance, cell, neighbour);
    };
    const auto leads_to = [&](const Array3<float>& links, int cell, int neighbour) {
      return cells_[std::size_t(neighbour)] == leads_out && joins(links, cell, neighbour);
    };
    bool is_any_left = false;
    int cell = step > 0 ? 1 : grid_.NCELLS;
    for (int k = 0; k < grid_.NLAYS; ++k)
      for (int i = 0; i < grid_.NROWS; ++i) {
        bool leads = false;  // the last cell does, so far
        for (int j = 0; j < grid_.NCOLS; ++j, cell += step) {
          State& state = cells_[std::size_t(cell)];
          const bool is_active = grid_.IBOUND.data()[cell - 1] != 0;
          leads = is_active &&
                  ((leads && joins(grid_.CONDROW, cell, cell - step)) || state == leads_out ||
                   is_outlet(cell) || (i > 0 && leads_to(grid_.CONDCOL, cell, cell - step * row)) ||
                   (k > 0 && leads_to(grid_.CONDVERT, cell, cell - step * plane)));
          if (leads) state = leads_out;
          is_any_left |= is_active && !leads;
        }
      }
    return is_any_left;
  }

  /// The cells that one is joined to, itself included, if they are closed and new.
  bool is_closed(int first, ClosedCells& closed) {
    if (grid_.IBOUND.flat()(first) <= 0 || cells_[std::size_t(first)] != unseen) return false;
    std::vector<int>& cells = closed.cells;
    cells.clear();
    has_outlet_ = false;
    taken_ = terms_ = 0;
    reach(first, cells);
    for (std::size_t i = 0; i < cells.size() && !has_outlet_; ++i) {
      const int cell = cells[i];
      take(grid_.CELLRHS.flat()(cell));
      for_each_joined(grid_, cell, [&](int neighbour, float conductance) {
        if (!is_lost(conductance, cell, neighbour)) reach(neighbour, cells);
      });
      for (auto [at, end] = lakes_at_.equal_range(cell); at != end; ++at)
        reach_lake(at->second, cells);
    }
    if (has_outlet_)
      for (const int cell : cells) cells_[std::size_t(cell)] = leads_out;
    closed.taken = taken_;
    closed.is_balanced = std::fabs(taken_) <= ROUNDING * terms_;
    return !has_outlet_;
  }

 private:
  enum State : char { unseen, seen, leads_out };
  static constexpr double ROUNDING = 1E-6;  ///< rates are read in single precision

  bool is_outlet(int cell) const {
    return grid_.IBOUND.flat()(cell) < 0 || grid_.CELLDIAG.flat()(cell) != 0;
  }
  /// The largest conductance in a cell's equation. A specified head has none, and loses nothing.
  double largest_at(int cell) const {
    if (grid_.IBOUND.flat()(cell) < 0) return std::numeric_limits<double>::infinity();
    double largest = 0;
    for_each_joined(grid_, cell,
                    [&](int, float other) { largest = std::max(largest, double(other)); });
    return largest;
  }
  /// Through the thinnest films water conducts so little that rounding loses it beside the other
  /// conductances of both cells: it holds no head.
  bool is_lost(float conductance, int cell, int neighbour) const {
    constexpr double LEAST = 1E-12;
    const double c = double(conductance);
    return c < LEAST * largest_ && c < LEAST * std::min(largest_at(cell), largest_at(neighbour));
  }
  void take(double rate) {
    taken_ += rate;
    terms_ += std::fabs(rate);
  }
  void reach(int cell, std::vector<int>& cells) {
    State& state = cells_[std::size_t(cell)];
    if (state == leads_out)
      has_outlet_ = true;
    else if (std::exchange(state, seen) == unseen)
      cells.push_back(cell);
  }
  /// A lake joins the cells around it. Without an outlet of its own it passes on what they give it.
  void reach_lake(std::size_t number, std::vector<int>& cells) {
    if (std::exchange(seen_lakes_[number], true)) return;
    const LakeInGround& lake = grid_.LAKES[number];
    double conductance = 0;
    for (const LakeInGround::Cell& cell : lake.cells) {
      conductance += cell.conductance;
      take(cell.conductance * (grid_.HNEW.flat()(cell.number) - cell.stage));
      reach(cell.number, cells);
    }
    has_outlet_ |= lake.rise * conductance < 1 - ROUNDING;
  }

  const GRIDDATA& grid_;
  double largest_;                            ///< conductance
  std::vector<State> cells_;                  ///< by number
  std::multimap<int, std::size_t> lakes_at_;  ///< by the cells around them
  std::vector<char> seen_lakes_;
  bool has_outlet_ = false;
  double taken_ = 0, terms_ = 0;  ///< sums over these cells, of the rates and of their sizes
};

}  // namespace

std::vector<ClosedCells> find_closed_cells(const GRIDDATA& grid) {
  SearchForOutlets search(grid);
  std::vector<ClosedCells> all;
  // Nearly every cell stands beside one that leads out, seen from one end of the grid or the other.
  if (!search.spread(1) || !search.spread(-1)) return all;
  ClosedCells closed;
  for (int first = 1; first <= grid.NCELLS; ++first)
    if (search.is_closed(first, closed)) all.push_back(closed);
  return all;
}

const ClosedCells* find_unsolvable(const std::vector<ClosedCells>& all) {
  for (const ClosedCells& closed : all)
    if (!closed.is_balanced) return &closed;
  return nullptr;
}
