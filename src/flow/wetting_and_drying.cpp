/*
 * Wets and dries the cells of one layer within an outer iteration and finds the thickness of the
 * water in them. wet_and_dry fixes the order: cells are wetted first, thicknesses then come from
 * the heads this has set, active cells without water are dried, and finally the wetted cells lose
 * their temporary mark. These steps share the grid's IBOUND and HNEW and the layer's tables. Two
 * separate functions adjust the heads from which a transient step starts and stop the run on
 * reversed elevations.
 */
#include "flow/wetting_and_drying.hpp"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "flow/layer_preparation.hpp"
#include "utilities/file_types.hpp"
#include "utilities/files.hpp"
#include "utilities/listing.hpp"

namespace {

/// IBOUND of a cell until its layer is done: it does not wet further cells in the same pass.
constexpr int WETTED = 30000;
constexpr int CHANGES_ON_A_LINE = 5;

}  // namespace

bool fill_saturated_thickness(const GRIDDATA& grid, const FlowLayer& layer, bool follows_head,
                              View2<const float> top, View2<float> thickness) {
  const int* IBOUND = grid.IBOUND.slice(layer.number).data();
  const double* head = grid.HNEW.slice(layer.number).data();
  const float *full = top.data(), *bottom = grid.bottom(layer.number).data();
  float* result = thickness.data();
  // The first two arguments are types, so each call below compiles a loop of its own with the case
  // already decided.
  const auto fill = [=, count = thickness.size()](auto follows, auto open_top) {
    int without_water = 0;
    for (std::ptrdiff_t i = 0; i < count; ++i) {
      const double surface = water_surface(follows, open_top, head[i], double(full[i]));
      // Subtracting in double and rounding afterwards keeps thin water: surface 1000.00001 over
      // bottom 1000 leaves about 0.00001, while a surface rounded to float first would leave 0.
      const auto wet = float(surface - double(bottom[i]));
      const bool active = IBOUND[i] != 0;
      without_water |= int(active) & int(wet <= 0);
      result[i] = active ? wet : 0;
    }
    return without_water != 0;
  };
  // A loop for each case can be vectorised.
  constexpr std::true_type YES;
  constexpr std::false_type NO;
  const bool some_are_dry = !follows_head    ? fill(NO, NO)
                            : layer.open_top ? fill(YES, YES)
                                             : fill(YES, NO);
  // Films come after the dryness test and raise wet cells only. With a film of 0.01, a thickness
  // of 0.001 becomes 0.01, but 0 stays 0 and the cell still dries.
  if (follows_head && layer.tables.has_films) {
    const float* film = layer.tables.film.data();
    for (std::ptrdiff_t i = 0; i < thickness.size(); ++i)
      result[i] = result[i] > 0 ? std::max(result[i], film[i]) : result[i];
  }
  return some_are_dry;
}

// Iteration 0 needs its own test because 0 is a multiple of any interval. With IWETINTVL 3,
// wetting is due in iterations 3, 6, 9.
bool CellConversions::wetting_is_due() const {
  return !layer_.WETDRY.empty() && now_.KITERNO > 0 && now_.KITERNO % flow_.IWETINTVL == 0;
}

// The size of WETDRY sets the threshold and its sign the neighbours: bottom 10 and WETDRY -0.5 ask
// for a head of at least 10.5 in the cell below. The first neighbour that qualifies wins, not the
// highest; the one below is asked first.
std::optional<double> head_that_wets(const GRIDDATA& grid, const FlowLayer& layer, int column,
                                     int row) {
  const int k = layer.number;
  const float WETDRY = layer.WETDRY(column, row);
  if (WETDRY == 0 || layer.tables.wetted(column, row)) return {};
  const double lowest = double(grid.bottom(k)(column, row)) + double(std::abs(WETDRY));
  std::optional<double> head;
  const auto look_at = [&](int c, int r, int from) {
    const int status = grid.IBOUND(c, r, from);
    // Only positive IBOUND counts, so neither a dry neighbour nor one with a specified head wets
    // the cell.
    if (!head && status > 0 && status != WETTED && grid.HNEW(c, r, from) >= lowest)
      head = grid.HNEW(c, r, from);
  };
  if (k < grid.NLAYS) look_at(column, row, k + 1);
  if (WETDRY < 0) return head;  // only the cell below wets this one
  if (column > 1) look_at(column - 1, row, k);
  if (column < grid.NCOLS) look_at(column + 1, row, k);
  if (row > 1) look_at(column, row - 1, k);
  if (row < grid.NROWS) look_at(column, row + 1, k);
  return head;
}

// The new head is the bottom plus WETFACTOR times a rise. With bottom 10, WETDRY 0.5, a
// neighbour's head of 12 and WETFACTOR 0.5, it is 11 if IHDWET is 0 and 10.25 otherwise.
bool CellConversions::wet(int column, int row) {
  const std::optional<double> head = head_that_wets(grid_, layer_, column, row);
  if (!head) return false;
  const int k = layer_.number;
  const double bottom = double(grid_.bottom(k)(column, row));
  const double rise =
      flow_.IHDWET != 0 ? double(std::abs(layer_.WETDRY(column, row))) : *head - bottom;
  const double water = layer_.tables.water(column, row) = double(flow_.WETFACTOR) * rise;
  grid_.HNEW(column, row, k) = bottom + water;
  grid_.IBOUND(column, row, k) = WETTED;
  // While this mark stands, head_that_wets turns the cell down, even if it dries again.
  layer_.tables.wetted(column, row) = true;
  layer_.tables.lacks(column, row) = layer_.tables.runs_dry(column, row) = 0;
  any_wetted_ = true;
  add("WET", column, row);
  return true;
}

void CellConversions::dry(int column, int row) {
  add("DRY", column, row);
  int& status = grid_.IBOUND(column, row, layer_.number);
  // This must precede the changes below, since the message prints the head that HDRYCELL is about
  // to replace.
  if (status < 0) stop_at_specified_head(column, row);
  status = 0;
  grid_.HNEW(column, row, layer_.number) = double(current<BASDATA>().HDRYCELL);
  cut_off(grid_, {layer_.number, row, column});
}

void CellConversions::finish() {
  if (count_ > 0) list_changes();
  if (!any_wetted_) return;
  const View2<int> IBOUND = grid_.IBOUND.slice(layer_.number);
  // A cell wetted and dried again in this pass already has IBOUND 0 and stays dry. The others must
  // lose the mark, or they could not wet their neighbours in later iterations.
  std::replace(IBOUND.begin(), IBOUND.end(), WETTED, 1);
}

// The arguments come as column and row, but the listing shows the row first: column 12, row 4
// gives "DRY(  4, 12)".
void CellConversions::add(std::string_view change, int column, int row) {
  const int width = has_wide_cells() ? 5 : 3;
  changes_.append(change).append("(").append(integer(row, width)).append(",");
  changes_.append(integer(column, width)).append(has_wide_cells() ? ")" : ")   ");
  if (++count_ == CHANGES_ON_A_LINE) list_changes();
}

void CellConversions::list_changes() {
  if (!heading_is_listed_) {
    list_line(" ");
    list_line(" CELL CONVERSIONS FOR ITER.=", integer(now_.KITERNO, 3),
              "  LAYER=", integer(layer_.number, 3), "  STEP=", integer(now_.KSTEP, 3),
              "  PERIOD=", integer(now_.KPERIOD, flow_.wide_listing ? 4 : 3), "   (ROW,COL)");
    heading_is_listed_ = true;
  }
  list_line(has_wide_cells() ? "   " : "    ", changes_);
  changes_.clear();
  count_ = 0;
}

bool CellConversions::has_wide_cells() const {
  // The size of the grid decides, not the cell, so that entries line up.
  return flow_.wide_listing && std::max(grid_.NROWS, grid_.NCOLS) > 999;
}

void CellConversions::stop_at_specified_head(int column, int row) const {
  const int k = layer_.number;
  list_line(" ");
  list_line(" CONSTANT-HEAD CELL WENT DRY -- SIMULATION ABORTED");
  list_line(" LAYER=", integer(k, 3), "   ROW=", integer(row, 5), "   COLUMN=", integer(column, 5),
            "   ITERATION=", integer(now_.KITERNO, 3), "   TIME STEP=", integer(now_.KSTEP, 3),
            "   STRESS PERIOD=", integer(now_.KPERIOD, 4));
  list_line(" HEAD=", general(grid_.HNEW(column, row, k), 13, 5),
            "   TOP=", general(grid_.top(k)(column, row), 13, 5),
            "   BOTTOM=", general(grid_.bottom(k)(column, row), 13, 5));
  UHALT();
}

void wet_and_dry(GRIDDATA& grid, const FLOWDATA& flow, FlowLayer& layer, const Iteration& now,
                 View2<const float> top, View2<float> thickness,
                 const std::function<void(int column, int row)>& check) {
  const View2<const int> IBOUND = grid.IBOUND.slice(layer.number);
  CellConversions conversions(grid, flow, layer, now);
  const auto each_cell = [&](auto change) {
    for (int r = 1; r <= grid.NROWS; ++r)
      for (int c = 1; c <= grid.NCOLS; ++c) change(c, r);
  };
  if (conversions.wetting_is_due())
    each_cell([&](int c, int r) {
      if (IBOUND(c, r) == 0) conversions.wet(c, r);
    });
  const bool follows_head = now.KITERNO > 0 && grid.LAYTHEAD(layer.number) != 0;
  if (fill_saturated_thickness(grid, layer, follows_head, top, thickness))
    each_cell([&](int c, int r) {
      // Films are already included here, and the flag above skips this walk when no active cell is
      // dry.
      if (IBOUND(c, r) == 0 || thickness(c, r) > 0) return;
      check(c, r);
      conversions.dry(c, r);
      thickness(c, r) = 0;
    });
  conversions.finish();
}

// With bottom 20, an active cell's HPREV of 19.999 becomes 20 and 20.5 stays. A dry cell with a
// nonzero WETDRY gets 20 whatever it held; one that cannot be wetted keeps its value, as do
// specified heads.
void start_dry_cells_at_bottom(int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  if (grid.SSFLAG(KPERIOD) != 0) return;
  for (const FlowLayer& layer : select<FLOWDATA>(GRIDNUM).layers) {
    const int* IBOUND = grid.IBOUND.slice(layer.number).data();
    double* HPREV = grid.HPREV.slice(layer.number).data();
    const View2<const float> bottom = grid.bottom(layer.number);
    const float* WETDRY = layer.WETDRY.data();
    for (std::ptrdiff_t i = 0; i < bottom.size() && layer.rebuilt; ++i) {
      const double least = double(bottom.data()[i]);
      const bool is_empty =
          IBOUND[i] > 0 ? HPREV[i] < least : WETDRY != nullptr && IBOUND[i] == 0 && WETDRY[i] != 0;
      if (is_empty) HPREV[i] = least;
    }
  }
}

void check_thickness(std::string_view message, const Cell& cell, std::string_view surfaces,
                     float top, float bottom) {
  // Equal elevations pass: a thickness of 0 is allowed.
  if (!(bottom > top)) return;
  list_line(" ");
  list_line(" ", message, integer(cell.layer, 4), ",", integer(cell.row, 5), ",",
            integer(cell.column, 5));
  list_line(" ", surfaces, general(top, 13, 5), general(bottom, 13, 5));
  list_line(" THE ELEVATIONS ARE READ FROM FILE ", file_name(current<GRIDDATA>().unit_of(DIS)));
  UHALT();
}
