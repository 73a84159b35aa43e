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

/// The equations of some cells of a row, before they go to their places. Rows are taken in pieces,
/// as the places of one piece and the next row's fill the same lines of the cache.
struct RowPiece {
  static constexpr int size = 256;
  double conductance[size], inflow[size];  ///< sums over the neighbours
  float next[3][size];                     ///< couplings
};

/// Adds the links between `count` cells from `cell` on and the neighbours `offset` away.
void add_links(const GRIDDATA& grid, const float* link, std::ptrdiff_t cell, std::ptrdiff_t count,
               std::ptrdiff_t offset, double* __restrict conductance, double* __restrict inflow) {
  const int* const neighbour = grid.IBOUND.data() + cell + offset;
  const double* const head = grid.HNEW.data() + cell;
  const double* const neighbour_head = head + offset;
  for (std::ptrdiff_t j = 0; j < count; ++j) {
    const float whole = link[j];  // read first: then the choice needs no branch
    const double c = double(neighbour[j] != 0 ? whole : 0.0F);
    conductance[j] += c;
    inflow[j] += c * (neighbour_head[j] - head[j]);
  }
}

/// Couplings of `count` cells from `cell` on to the cells `offset` further on.
void couple(const GRIDDATA& grid, const float* link, std::ptrdiff_t cell, std::ptrdiff_t count,
            std::ptrdiff_t offset, float* __restrict coupling) {
  const int* const IBOUND = grid.IBOUND.data() + cell;
  for (std::ptrdiff_t j = 0; j < count; ++j) {
    const float whole = link[j];
    coupling[j] = (IBOUND[j] > 0) & (IBOUND[j + offset] > 0) ? whole : 0.0F;
  }
}

}  // namespace

WIDE_VECTORS std::vector<int> assemble(const GRIDDATA& grid, Stencil& a,
                                       CellArray<double>& residual) {
  const std::ptrdiff_t columns = grid.NCOLS, plane = columns * grid.NROWS;
  const int step = a.order.step();
  std::vector<int> isolated;
  RowPiece piece;
  double* const conductance = piece.conductance;
  double* const inflow = piece.inflow;

  for (int k = 0; k < grid.NLAYS; ++k)
    for (int first = 0; first < grid.NCOLS; first += RowPiece::size)
      for (int i = 0; i < grid.NROWS; ++i) {
        const int count = std::min(RowPiece::size, grid.NCOLS - first);
        const std::ptrdiff_t cell = k * plane + i * columns + first;
        const float* const to_column = grid.CONDROW.data() + cell;
        const float* const to_row = grid.CONDCOL.data() + cell;
        const float* const to_layer = grid.CONDVERT.data() + cell;
        const int west = first == 0 ? 1 : 0;  // the first cell that has a previous column
        const int east = first + count == grid.NCOLS ? count - 1 : count;
        const bool last_row = i == grid.NROWS - 1, last_layer = k == grid.NLAYS - 1;

        std::fill_n(conductance, count, 0.0);
        std::fill_n(inflow, count, 0.0);
        if (k > 0) add_links(grid, to_layer - plane, cell, count, -plane, conductance, inflow);
        if (i > 0) add_links(grid, to_row - columns, cell, count, -columns, conductance, inflow);
        add_links(grid, to_column + west - 1, cell + west, count - west, -1, conductance + west,
                  inflow + west);
        add_links(grid, to_column, cell, east, 1, conductance, inflow);
        if (!last_row) add_links(grid, to_row, cell, count, columns, conductance, inflow);
        if (!last_layer) add_links(grid, to_layer, cell, count, plane, conductance, inflow);

        // The couplings to the order's next column, row and layer, none at the end.
        const bool next_row = step > 0 ? !last_row : i > 0;
        const bool next_layer = step > 0 ? !last_layer : k > 0;
        std::fill_n(piece.next[0], 3 * RowPiece::size, 0.0F);
        couple(grid, to_column, cell, east, 1, piece.next[0]);
        if (next_row)
          couple(grid, step > 0 ? to_row : to_row - columns, cell, count, step * columns,
                 piece.next[1]);
        if (next_layer)
          couple(grid, step > 0 ? to_layer : to_layer - plane, cell, count, step * plane,
                 piece.next[2]);

        const int* const IBOUND = grid.IBOUND.data() + cell;
        const float* const CELLDIAG = grid.CELLDIAG.data() + cell;
        const float* const CELLRHS = grid.CELLRHS.data() + cell;
        const double* const HNEW = grid.HNEW.data() + cell;
        for (int j = 0; j < count; ++j)
          if (IBOUND[j] != 0 && conductance[j] == 0.0) isolated.push_back(int(cell) + j + 1);
        for (int j = 0; j < count; ++j) {
          const bool has_equation = (IBOUND[j] > 0) & (conductance[j] != 0.0);
          const double own = double(CELLDIAG[j]);
          const double diagonal = equation_diagonal(conductance[j] - own);
          const double r = inflow[j] + own * HNEW[j] - double(CELLRHS[j]);
          conductance[j] = has_equation ? diagonal : 0.0;
          inflow[j] = has_equation ? r : 0.0;
        }

        std::ptrdiff_t places[RowPiece::size];
        for (int j = 0; j < count; ++j) places[j] = a.order.place(first + j, i, k);
        const auto put = [&](const auto* values, auto& to) {
          for (int j = 0; j < count; ++j) to.data()[places[j]] = values[j];
        };
        put(conductance, a.diagonal);
        put(inflow, residual);
        for (std::size_t d = 0; d < 3; ++d) put(piece.next[d], a.next[d]);
      }
  return isolated;
}

int assemble_all(const GRIDDATA& grid, Stencil& a, CellArray<double>& residual) {
  for (const int number : assemble(grid, a, residual)) {
    const auto [layer, row, column] = grid.cell_at(number);
    if (grid.IBOUND(column, row, layer) < 0) continue;
    const double own = double(grid.CELLDIAG(column, row, layer));
    if (own == 0.0) return number;
    const std::ptrdiff_t place = a.order.place(column - 1, row - 1, layer - 1);
    a.diagonal[place] = -own;
    residual[place] =
        own * grid.HNEW(column, row, layer) - double(grid.CELLRHS(column, row, layer));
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

void add_to_heads(GRIDDATA& grid, const CellOrder& order, const CellArray<double>& x,
                  double factor) {
  double* head = grid.HNEW.data();
  for (int k = 0; k < grid.NLAYS; ++k)
    for (int i = 0; i < grid.NROWS; ++i)
      for (int j = 0; j < grid.NCOLS; ++j) *head++ += factor * x[order.place(j, i, k)];
}
