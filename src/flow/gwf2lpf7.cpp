/*
 * Forms the conductances between cells from conductivities and thicknesses. GWF2LPF7FORM renews
 * those that touch a convertible layer: first the horizontal ones of each such layer, drying and
 * wetting its cells on the way, then the vertical ones, which read the IBOUND and heads that the
 * first pass leaves behind, and last it adds the cell terms. The vertical conductance is the area
 * of a cell over the summed resistances of the upper half cell, a confining bed if there is one,
 * and the lower half cell.
 */
#include "flow/gwf2lpf7.hpp"

#include <algorithm>
#include <limits>
#include <vector>

#include "flow/cell_equations.hpp"
#include "flow/conductances.hpp"
#include "flow/way_down.hpp"

void GWF2LPF7AD(int KPERIOD, int GRIDNUM) { start_dry_cells_at_bottom(KPERIOD, GRIDNUM); }

void GWF2LPF7FORM(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const LPFDATA& lpf = select<LPFDATA>(GRIDNUM);
  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  for (int k = 1; k <= grid.NLAYS; ++k)
    if (lpf.LAYTYP(k) != 0) SGWF2LPF7HCOND(k, {KITERNO, KSTEP, KPERIOD}, grid, lpf, flow);
  // One convertible layer of the two is enough, even the lower one: its cells can fall dry, and
  // IBOUND 0 closes the face above them.
  for (int k = 1; k < grid.NLAYS; ++k)
    if (lpf.LAYTYP(k) != 0 || lpf.LAYTYP(k + 1) != 0) SGWF2LPF7VCOND(k, grid, lpf, flow);
  add_cell_terms(grid, flow, KPERIOD, select<BASDATA>(GRIDNUM).DELT);
}

namespace {

// Serves both the horizontal thickness and the vertical half cells, so that the two agree on how
// thick a layer is.
View2<const float> top_for_conductances(const GRIDDATA& grid, const LPFDATA& lpf, int k) {
  return lpf.LAYTHKSTRT(k) != 0 ? grid.STRT.slice(k) : grid.top(k);
}

}  // namespace

void SGWF2LPF7HCOND(int layer, const Iteration& now, GRIDDATA& grid, const LPFDATA& lpf,
                    FLOWDATA& flow) {
  // The same plane of the work array serves every layer, so that it stays in the cache.
  const View2<float> thickness = grid.BUFF.slice(1);
  FlowLayer& properties = flow.layer(layer);
  const View2<const float> top = top_for_conductances(grid, lpf, layer);
  wet_and_dry(grid, flow, properties, now, top, thickness, [&](int c, int r) {
    check_thickness("Negative cell thickness at (layer,row,col)", {layer, r, c},
                    lpf.LAYTHKSTRT(layer) != 0 ? "Initial head, bottom elevation:"
                                               : "Top elevation, bottom elevation:",
                    top(c, r), grid.bottom(layer)(c, r));
  });

  // Has to follow before another layer is taken up, since that one overwrites the shared plane of
  // thicknesses.
  form_conductances(grid, properties, properties.conductivity, thickness);
}

namespace {

// Stays infinite whatever is added later, and an area divided by it gives a conductance of 0, so
// the loops need no separate test for closed faces.
constexpr float CLOSED = std::numeric_limits<float>::infinity();

/// How much of a half cell water passes through on its way to or from the next layer.
enum class HalfCell {
  full,      ///< half the distance from top to bottom
  saturated  ///< half the thickness of the water
};

/// Adds the resistance of half of each cell of a row, for a unit area.
void add_half_cells(const GRIDDATA& grid, const LPFDATA& lpf, const FlowLayer& properties, int row,
                    HalfCell half, std::vector<float>& resistance) {
  const int layer = properties.number;
  const int* IBOUND = grid.IBOUND.slice(layer).slice(row).data();
  const double* head = grid.HNEW.slice(layer).slice(row).data();
  const float* top = top_for_conductances(grid, lpf, layer).slice(row).data();
  const float* bottom = grid.bottom(layer).slice(row).data();
  const float* HK = lpf.HK.slice(layer).slice(row).data();
  const float* VKA = lpf.VKA.slice(layer).slice(row).data();
  const bool is_ratio = properties.is_ratio;
  float* sum = resistance.data();
  const auto add = [&](auto upper_end) {
    for (std::ptrdiff_t c = 0; c < grid.NCOLS; ++c) {
      const float K = vertical_conductivity(is_ratio, HK[c], VKA[c]);
      const double thickness = upper_end(c) - double(bottom[c]);
      const bool open = IBOUND[c] != 0 && K > 0;
      // Half of a thickness of 10 with a conductivity of 2 adds 2.5. The test for K above 0 keeps
      // the division from a zero conductivity.
      sum[c] += open ? float(0.5 * thickness / double(K)) : CLOSED;
    }
  };
  // The film plane is touched only after this return, so a layer taken at full thickness needs
  // none.
  if (half == HalfCell::full) return add([=](auto c) { return double(top[c]); });
  const float* film = properties.tables.film.slice(row).data();
  add([=](auto c) {
    return conducting_surface(head[c], double(top[c]), double(bottom[c]), double(film[c]));
  });
}

void add_confining_bed(const GRIDDATA& grid, const LPFDATA& lpf, int layer, int row,
                       std::vector<float>& resistance) {
  const View1<const float> VKCB = lpf.VKCB.slice(grid.LAYCONFBED(layer)).slice(row);
  // The bed fills the gap between the two layers, and its whole thickness counts, not half: 4
  // thick with a VKCB of 0.5 adds 8.
  const View1<const float> top = grid.bottom(layer).slice(row);
  const View1<const float> bottom = grid.top(layer + 1).slice(row);
  for (int c = 1; c <= grid.NCOLS; ++c)
    resistance[std::size_t(c - 1)] += VKCB(c) > 0 ? (top(c) - bottom(c)) / VKCB(c) : CLOSED;
}

}  // namespace

void SGWF2LPF7VCOND(int layer, GRIDDATA& grid, const LPFDATA& lpf, FLOWDATA& flow) {
  const bool fixed = lpf.ICONSTCV;
  // Only the upper cell is ever taken at its saturated thickness; the lower one always counts with
  // its full half.
  const HalfCell upper = lpf.LAYTYP(layer) != 0 && !fixed ? HalfCell::saturated : HalfCell::full;
  std::vector<float> resistance(std::size_t(grid.NCOLS));
  const View2<float> free = flow.layer(layer + 1).tables.free;
  const auto form = [&](int row, float* conductances) {
    const float *R = resistance.data(), *DELR = grid.DELR.data(), DELC = grid.DELC(row);
    for (std::ptrdiff_t c = 0; c < grid.NCOLS; ++c) conductances[c] = DELR[c] * DELC / R[c];
  };
  for (int r = 1; r <= grid.NROWS; ++r) {
    // One row of sums serves all rows, so it must start from 0 each time.
    std::fill(resistance.begin(), resistance.end(), 0.0F);
    add_half_cells(grid, lpf, flow.layer(layer), r, upper, resistance);
    if (grid.LAYCONFBED(layer) != 0) add_confining_bed(grid, lpf, layer, r, resistance);
    // Taken between the two half cells on purpose: this conductance leaves out the resistance of
    // the lower one. Adding the lower half first would make it equal to CONDVERT.
    if (!free.empty()) form(r, free.slice(r).data());
    add_half_cells(grid, lpf, flow.layer(layer + 1), r, HalfCell::full, resistance);
    form(r, grid.CONDVERT.slice(layer).slice(r).data());
  }
}
