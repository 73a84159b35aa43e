#include "flow/joined_cells.hpp"

#include <cmath>
#include <map>
#include <utility>
#include <vector>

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
  std::optional<ClosedCells> from(int first) {
    if (grid_.IBOUND.flat()(first) <= 0 || is_outlet(first) || seen_[std::size_t(first)]) return {};
    cells_.clear();
    has_outlet_ = false;
    taken_ = terms_ = 0;
    reach(first);
    for (std::size_t i = 0; i < cells_.size(); ++i) {
      const int cell = cells_[i];
      take(grid_.CELLRHS.flat()(cell));
      for_each_joined(grid_, cell, [this](int neighbour) { reach(neighbour); });
      for (auto [at, end] = lakes_at_.equal_range(cell); at != end; ++at) reach_lake(at->second);
    }
    if (has_outlet_) return {};
    const bool is_balanced = std::fabs(taken_) <= ROUNDING * terms_;
    return ClosedCells{int(cells_.size()), first, is_balanced ? 0 : taken_};
  }

 private:
  static constexpr double ROUNDING = 1E-9;

  bool is_outlet(int cell) const {
    return grid_.IBOUND.flat()(cell) < 0 || grid_.CELLDIAG.flat()(cell) != 0;
  }
  void take(double rate) {
    taken_ += rate;
    terms_ += std::fabs(rate);
  }
  void reach(int cell) {
    if (is_outlet(cell))
      has_outlet_ = true;
    else if (!std::exchange(seen_[std::size_t(cell)], true))
      cells_.push_back(cell);
  }
  /// A lake joins the cells around it. Without an outlet of its own it passes on what they give it.
  void reach_lake(std::size_t number) {
    if (std::exchange(seen_lakes_[number], true)) return;
    const LakeInGround& lake = grid_.LAKES[number];
    double conductance = 0;
    for (const LakeInGround::Cell& cell : lake.cells) {
      conductance += cell.conductance;
      take(cell.conductance * (grid_.HNEW.flat()(cell.number) - cell.stage));
      reach(cell.number);
    }
    has_outlet_ |= lake.rise * conductance < 1 - ROUNDING;
  }

  const GRIDDATA& grid_;
  std::multimap<int, std::size_t> lakes_at_;  ///< by the cells around them
  std::vector<char> seen_, seen_lakes_;
  std::vector<int> cells_;  ///< reached from the first one
  bool has_outlet_ = false;
  double taken_ = 0, terms_ = 0;  ///< sums over these cells, of the rates and of their sizes
};

}  // namespace

std::optional<ClosedCells> find_closed_cells(const GRIDDATA& grid) {
  SearchForOutlets search(grid);
  std::optional<ClosedCells> balanced;
  for (int first = 1; first <= grid.NCELLS; ++first) {
    const std::optional<ClosedCells> closed = search.from(first);
    if (closed && closed->taken != 0) return closed;
    if (!balanced) balanced = closed;
  }
  return balanced;
}
