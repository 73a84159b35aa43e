#include "solvers/stencil.hpp"

CellOrder::CellOrder(const GridShape& shape) {
  // Two long directions give long diagonals.
  std::array<std::size_t, 3> axes{0, 1, 2};
  std::stable_sort(axes.begin(), axes.end(),
                   [&](std::size_t a, std::size_t b) { return shape[a] > shape[b]; });
  *this = CellOrder(shape, std::min(axes[0], axes[1]), std::max(axes[0], axes[1]), axes[2]);
}

CellOrder::CellOrder(const GridShape& shape, std::size_t along, std::size_t across,
                     std::size_t stacked)
    : shape_(shape), along_(along), across_(across), stacked_(stacked), places_(2) {
  for (int d = 0; d < shape[along] + shape[across]; ++d) {
    const int first = std::max(0, d - shape[along] + 1), last = std::min(d, shape[across] - 1);
    diagonals_.push_back({first, last, places_});
    places_ = diagonals_.back().place(shape[stacked], first);
  }
  places_ += 2;
}

CellOrder CellOrder::mirrored() const {
  CellOrder order = *this;
  order.mirrored_ = !mirrored_;
  return order;
}

CellRun CellOrder::run(int number) const {
  const int layers = shape_[stacked_], layer = number % layers;
  const Diagonal* const diagonal = &diagonals_[std::size_t(number / layers)];
  const auto place = [=](const Diagonal& of) { return of.place(layer, diagonal->first); };
  CellRun run;
  run.first = place(*diagonal);
  run.count = diagonal->count();
  // Before the first diagonal, of a single cell, there is only the unused place.
  run.before[along_] = number < layers ? run.first - 1 : place(diagonal[-1]);
  run.before[across_] = number < layers ? run.first - 1 : run.before[along_] - 1;
  run.after[along_] = place(diagonal[1]);
  run.after[across_] = run.after[along_] + 1;
  // The last layer has no couplings downwards, so it can stand for the one above the first.
  const std::ptrdiff_t below = run.count + 1, other_end = (layers - 1) * below;
  run.before[stacked_] = run.first + (layer == 0 ? other_end : -below);
  run.after[stacked_] = run.first + (layer == layers - 1 ? -other_end : below);
  return run;
}

int CellOrder::cell_number(std::ptrdiff_t place) const {
  std::size_t d = 0;
  while (diagonals_[d + 1].begin <= place) ++d;
  const std::ptrdiff_t within = place - diagonals_[d].begin, width = diagonals_[d].count() + 1;
  GridShape at{};
  at[stacked_] = int(within / width);
  at[across_] = diagonals_[d].first + int(within % width);
  at[along_] = int(d) - at[across_];
  const auto [column, row, layer] = seen(at[0], at[1], at[2]);
  return (layer * shape_[1] + row) * shape_[0] + column + 1;
}

namespace {

/// Some cells side by side in a row.
struct RowPiece {
  std::array<int, 3> at;  ///< column, row and layer of the first cell, from 0
  int count;
  std::ptrdiff_t cell;  ///< the first cell in the order of the grid, from 0
};

/// The neighbours of a piece on one side; the cells from `first` up to `last` have one.
struct Side {
  std::ptrdiff_t offset;  ///< from a cell to its neighbour
  const float* link;      ///< the conductances between them
  int first, last;
};

/// The side of the next column, row or layer (step 1), or of the previous one (step -1).
Side side_of(const GRIDDATA& grid, const RowPiece& piece, std::size_t direction, int step) {
  const std::array<int, 3> shape{grid.NCOLS, grid.NROWS, grid.NLAYS};
  const std::array<std::ptrdiff_t, 3> apart{1, shape[0], std::ptrdiff_t(shape[0]) * shape[1]};
  const std::array<const float*, 3> links{grid.CONDROW.data(), grid.CONDCOL.data(),
                                          grid.CONDVERT.data()};
  const std::ptrdiff_t offset = step * apart[direction];
  // The first of two cells keeps the conductance between them.
  Side side{offset, links[direction] + piece.cell + std::min<std::ptrdiff_t>(offset, 0), 0,
            piece.count};
  const int length = direction == 0 ? piece.count : 1, at = piece.at[direction];
  const bool at_edge = step < 0 ? at == 0 : at + length == shape[direction];
  if (!at_edge) return side;
  if (direction != 0)
    side.last = 0;  // no cell of the piece has a neighbour
  else if (step < 0)
    side.first = 1;
  else
    --side.last;
  return side;
}

/// Sums over the neighbours of each cell.
struct NeighbourSums {
  std::array<double, ROW_PIECE> conductance{}, inflow{};
};

void add_side(const GRIDDATA& grid, const RowPiece& piece, const Side& side, NeighbourSums& sums) {
  const int* const neighbour = grid.IBOUND.data() + piece.cell + side.offset;
  const double* const head = grid.HNEW.data() + piece.cell;
  const double* const neighbour_head = head + side.offset;
  double* const conductance = sums.conductance.data();
  double* const inflow = sums.inflow.data();
#pragma GCC ivdep
  for (int j = side.first; j < side.last; ++j) {
    const float whole = side.link[j];  // read first: then the choice needs no branch
    const double c = double(neighbour[j] != 0 ? whole : 0.0F);
    conductance[j] += c;
    inflow[j] += c * (neighbour_head[j] - head[j]);
  }
}

void couple(const GRIDDATA& grid, const RowPiece& piece, const Side& side, float* coupling) {
  const int* const IBOUND = grid.IBOUND.data() + piece.cell;
  std::fill_n(coupling, piece.count, 0.0F);
#pragma GCC ivdep
  for (int j = side.first; j < side.last; ++j) {
    const float whole = side.link[j];
    coupling[j] = ((IBOUND[j] > 0) & (IBOUND[j + side.offset] > 0)) ? whole : 0.0F;
  }
}

/// Turns the sums into diagonals and residuals.
void complete(const GRIDDATA& grid, const RowPiece& piece, NeighbourSums& sums,
              std::vector<int>& isolated) {
  const int* const IBOUND = grid.IBOUND.data() + piece.cell;
  const double* const CELLDIAG = grid.CELLDIAG.data() + piece.cell;
  const double* const CELLRHS = grid.CELLRHS.data() + piece.cell;
  const double* const HNEW = grid.HNEW.data() + piece.cell;
  double* const diagonal = sums.conductance.data();
  double* const residual = sums.inflow.data();
  for (int j = 0; j < piece.count; ++j)
    if (IBOUND[j] != 0 && diagonal[j] == 0.0) isolated.push_back(int(piece.cell) + j + 1);
#pragma GCC ivdep
  for (int j = 0; j < piece.count; ++j) {
    const bool has_equation = (IBOUND[j] > 0) & (diagonal[j] != 0.0);
    const double sum = equation_diagonal(diagonal[j] - CELLDIAG[j]);
    const double r = residual[j] + CELLDIAG[j] * HNEW[j] - CELLRHS[j];
    diagonal[j] = has_equation ? sum : 0.0;
    residual[j] = has_equation ? r : 0.0;
  }
}

void assemble_piece(const GRIDDATA& grid, const RowPiece& piece, Stencil& a,
                    CellArray<double>& residual, std::vector<int>& isolated) {
  NeighbourSums sums;
  for (std::size_t direction = 0; direction < 3; ++direction)
    for (const int step : {-1, 1})
      add_side(grid, piece, side_of(grid, piece, direction, step), sums);
  complete(grid, piece, sums, isolated);

  std::array<std::array<float, ROW_PIECE>, 3> coupling;
  for (std::size_t direction = 0; direction < 3; ++direction) {
    const int step = direction == 0 ? 1 : a.order.step();
    couple(grid, piece, side_of(grid, piece, direction, step), coupling[direction].data());
  }

  // Each value goes to another line of the cache, where the next rows go on. The line after that is
  // fetched before they need it.
  constexpr int ROWS_AHEAD = 8;
  const auto put = [](auto value, auto* place) {
    *place = value;
    __builtin_prefetch(place + ROWS_AHEAD, 1);
  };
  for (std::size_t j = 0; j < std::size_t(piece.count); ++j) {
    const std::ptrdiff_t place = a.order.place(piece.at[0] + int(j), piece.at[1], piece.at[2]);
    put(sums.conductance[j], a.diagonal.data() + place);
    put(sums.inflow[j], residual.data() + place);
    for (std::size_t direction = 0; direction < 3; ++direction)
      put(coupling[direction][j], a.next[direction].data() + place);
  }
}

/// Joins the cells around lakes to them. One without another neighbour has an equation after all.
void join_lakes(const GRIDDATA& grid, Stencil& a, CellArray<double>& residual,
                std::vector<int>& isolated) {
  const auto place_of = [&](int number) {
    const auto [layer, row, column] = grid.cell_at(number);
    return a.order.place(column - 1, row - 1, layer - 1);
  };
  bool has_joined_isolated = false;
  a.lakes.resize(grid.LAKES.size());
  for (std::size_t l = 0; l < a.lakes.size(); ++l) {
    const LakeInGround& lake = grid.LAKES[l];
    Stencil::Lake& joined = a.lakes[l];
    joined.rise = lake.rise;
    joined.cells.resize(lake.cells.size());
    for (std::size_t i = 0; i < lake.cells.size(); ++i) {
      const auto [number, conductance, stage] = lake.cells[i];
      Stencil::Lake::Cell& cell = joined.cells[i];
      if (cell.number != number) {  // mostly they are those of the last iteration
        cell.place = place_of(number);
        cell.number = number;
      }
      cell.conductance = conductance;
      const double head = grid.HNEW.data()[number - 1];
      if (a.diagonal[cell.place] == 0.0) {
        const double own = grid.CELLDIAG.data()[number - 1];
        a.diagonal[cell.place] = -own;
        residual[cell.place] = own * head - grid.CELLRHS.data()[number - 1];
        has_joined_isolated = true;
      }
      a.diagonal[cell.place] += conductance;
      residual[cell.place] += conductance * (stage - head);
    }
  }
  if (!has_joined_isolated) return;
  const auto is_joined = [&](int number) { return a.diagonal[place_of(number)] != 0.0; };
  isolated.erase(std::remove_if(isolated.begin(), isolated.end(), is_joined), isolated.end());
}

}  // namespace

WIDE_VECTORS std::vector<int> assemble(const GRIDDATA& grid, Stencil& a,
                                       CellArray<double>& residual) {
  std::vector<int> isolated;
  for (int k = 0; k < grid.NLAYS; ++k)
    for (int first = 0; first < grid.NCOLS; first += ROW_PIECE)
      for (int i = 0; i < grid.NROWS; ++i) {
        const std::ptrdiff_t row = std::ptrdiff_t(k) * grid.NROWS + i;
        const RowPiece piece{
            {first, i, k}, std::min(ROW_PIECE, grid.NCOLS - first), row * grid.NCOLS + first};
        assemble_piece(grid, piece, a, residual, isolated);
      }
  join_lakes(grid, a, residual, isolated);
  return isolated;
}

int assemble_all(const GRIDDATA& grid, Stencil& a, CellArray<double>& residual) {
  for (const int number : assemble(grid, a, residual)) {
    const auto [layer, row, column] = grid.cell_at(number);
    if (grid.IBOUND(column, row, layer) < 0) continue;
    const double own = grid.CELLDIAG(column, row, layer);
    if (own == 0.0) return number;
    const std::ptrdiff_t place = a.order.place(column - 1, row - 1, layer - 1);
    a.diagonal[place] = -own;
    residual[place] = own * grid.HNEW(column, row, layer) - grid.CELLRHS(column, row, layer);
  }
  return 0;
}

WIDE_VECTORS int find_pivots(Stencil& a, double relaxation, double shift) {
  const float* const column = a.next[0].data();
  const float* const row = a.next[1].data();
  const float* const layer = a.next[2].data();
  double* const inverse_pivot = a.inverse_pivot.data();
  // What eliminating the neighbour q before a cell takes from its pivot, with coupling c: c times
  // itself, and `relaxation` times the fill-in c x (q's other couplings), over q's pivot.
  const auto taken = [=](const float* c, const float* other, const float* another,
                         std::ptrdiff_t q) {
    return double(c[q]) * (double(c[q]) + relaxation * (double(other[q]) + double(another[q]))) *
           inverse_pivot[q];
  };
  for (int n = 0; n < a.order.runs(); ++n) {
    const CellRun run = a.order.run(n);
    const auto [west, north, up] = run.before;
    const double* const diagonal = a.diagonal.data() + run.first;
    double* const inverse = inverse_pivot + run.first;
    bool sound = true;
#pragma GCC ivdep
    for (std::ptrdiff_t i = 0; i < run.count; ++i) {
      const double pivot = (1.0 + shift) * diagonal[i] - taken(column, row, layer, west + i) -
                           taken(row, column, layer, north + i) - taken(layer, column, row, up + i);
      inverse[i] = diagonal[i] == 0.0 ? 0.0 : pivot > 0.0 ? 1.0 / pivot : -1.0;
      sound &= inverse[i] >= 0.0;
    }
    if (sound) continue;
    const double* const bad =
        std::find_if(inverse, inverse + run.count, [](double x) { return x < 0.0; });
    return a.order.cell_number(bad - inverse_pivot);
  }
  return 0;
}

namespace {

/// Water tables have to know what damped heads would be.
void keep_solution(GRIDDATA& grid, const Stencil& a, const CellArray<double>& x, double factor) {
  if (factor != 1 && grid.SOLVED.empty()) grid.SOLVED.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  if (grid.SOLVED.empty()) return;
  std::copy(grid.HNEW.begin(), grid.HNEW.end(), grid.SOLVED.begin());
  double* const SOLVED = grid.SOLVED.data();
  const double* const change = x.data();
  for_each_cell(a.order,
                [=](std::ptrdiff_t cell, std::ptrdiff_t place) { SOLVED[cell] += change[place]; });
}

}  // namespace

void add_to_heads(GRIDDATA& grid, const Stencil& a, const CellArray<double>& x, double factor) {
  keep_solution(grid, a, x, factor);
  double* const HNEW = grid.HNEW.data();
  const double* const change = x.data();
  for_each_cell(a.order, [=](std::ptrdiff_t cell, std::ptrdiff_t place) {
    HNEW[cell] += factor * change[place];
  });
  for (std::size_t i = 0; i < a.lakes.size(); ++i) {
    const double rise = factor * a.lakes[i].rise * a.lakes[i].inflow(change);
    LakeInGround& lake = grid.LAKES[i];
    lake.risen += rise;
    for (LakeInGround::Cell& cell : lake.cells) cell.stage += rise;
  }
}
