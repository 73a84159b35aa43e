#include "flow/joined_cells.hpp"

#include <cmath>
#include <map>
#include <utility>

namespace {

/// Follows water from cell to cell, until something answers the heads.
class SearchForOutlets {
 public:
  explicit SearchForOutlets(const GRIDDATA& grid)
      : grid_(grid), seen_(std::size_t(grid.NCELLS) + 1), seen_lakes_(grid.LAKES.size()) {
    for (std::size_t l = 0; l < grid.LAKES.size(); ++l)
      for (const LakeInGround::Cell& cell : grid.LAKES[l].cells) lakes_at_.emplace(cell.number, l);
  }

  /// The cells that one is joined to, itself included, if they are closed and new.
  bool is_closed(int first, ClosedCells& closed) {
    if (grid_.IBOUND.flat()(first) <= 0 || is_outlet(first) || seen_[std::size_t(first)] != 0)
      return false;
    std::vector<int>& cells = closed.cells;
    cells.clear();
    ++search_;
    has_outlet_ = false;
    taken_ = terms_ = 0;
    reach(first, cells);
    for (std::size_t i = 0; i < cells.size() && !has_outlet_; ++i) {
      const int cell = cells[i];
      take(grid_.CELLRHS.flat()(cell));
      for_each_joined(grid_, cell, [&](int neighbour, float) { reach(neighbour, cells); });
      for (auto [at, end] = lakes_at_.equal_range(cell); at != end; ++at)
        reach_lake(at->second, cells);
    }
    closed.taken = taken_;
    closed.is_balanced = std::fabs(taken_) <= ROUNDING * terms_;
    return !has_outlet_;
  }

 private:
  static constexpr double ROUNDING = 1E-6;  ///< rates are read in single precision

  bool is_outlet(int cell) const {
    return grid_.IBOUND.flat()(cell) < 0 || grid_.CELLDIAG.flat()(cell) != 0;
  }
  void take(double rate) {
    taken_ += rate;
    terms_ += std::fabs(rate);
  }
  /// What an earlier search has seen leads to an outlet, or it would have seen all of it.
  void reach(int cell, std::vector<int>& cells) {
    int& seen = seen_[std::size_t(cell)];
    if (is_outlet(cell) || (seen != 0 && seen != search_))
      has_outlet_ = true;
    else if (std::exchange(seen, search_) == 0)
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
  std::multimap<int, std::size_t> lakes_at_;  ///< by the cells around them
  std::vector<int> seen_;                     ///< by which search, counted from 1
  std::vector<char> seen_lakes_;
  int search_ = 0;
  bool has_outlet_ = false;
  double taken_ = 0, terms_ = 0;  ///< sums over these cells, of the rates and of their sizes
};

}  // namespace

std::vector<ClosedCells> find_closed_cells(const GRIDDATA& grid) {
  SearchForOutlets search(grid);
  std::vector<ClosedCells> all;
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
