/*
 * Forms what the cells conduct from the hydrogeologic units that lie in them, and adds the terms
 * of the cell equations. SGWF2HUF7SP works on the whole grid in iteration 0; later GWF2HUF7FORM
 * calls it if a layer follows the head. It wets and dries cells, sums up the units row by row,
 * takes out cells that conduct nothing, and then forms the horizontal conductances. These steps
 * hand their results on through grid.BUFF, which holds the thickness of the water, grid.CONDVERT,
 * and HKLAY and HANI in HUFDATA, so their order matters.
 */
#include "units/gwf2huf7.hpp"

#include <algorithm>

#include "flow/cell_equations.hpp"
#include "flow/conductances.hpp"
#include "flow/layer_preparation.hpp"
#include "units/cross_flows.hpp"
#include "units/unit_sums.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"

namespace {

/// The cells of a layer in one row.
struct LayerRow {
  const int* IBOUND;
  const double* head;
  const float *top, *bottom, *film;
  bool follows_head;

  LayerRow(const GRIDDATA& grid, const FLOWDATA& flow, int layer, int row)
      : IBOUND(grid.IBOUND.slice(layer).slice(row).data()),
        head(grid.HNEW.slice(layer).slice(row).data()),
        top(grid.top(layer).slice(row).data()),
        bottom(grid.bottom(layer).slice(row).data()),
        film(nullptr),
        follows_head(grid.LAYTHEAD(layer) != 0) {
    // Stays null for a confined layer, whose water_surface returns the top before it would read
    // the film.
    if (follows_head) film = flow.layer(layer).tables.film.slice(row).data();
  }
  double water_surface(std::size_t c) const {
    const double upper = double(top[c]), lower = double(bottom[c]);
    if (!follows_head) return upper;
    return conducting_surface(head[c], upper, lower, double(film[c]));
  }
};

/// Works through the rows of the grid, one layer after another.
class CellProperties {
 public:
  CellProperties(GRIDDATA& grid, HUFDATA& huf)
      : grid_(grid), huf_(huf), span_(grid.NCOLS), sum_(span_.from), columns_(sum_) {}

  void form_horizontal_conductivities(int layer, int row, View2<const float> thickness,
                                      const FLOWDATA& flow, bool is_full);
  void join_layers(int layer, int row, FLOWDATA& flow);

 private:
  void form_vertical_conductances(int layer, int row, double lower_part, const FLOWDATA& flow,
                                  float* conductances);
  [[noreturn]] void stop_at_closed_unit(int column, int row) const;

  GRIDDATA& grid_;
  HUFDATA& huf_;
  Span span_;
  // Scratch for one row, as span_ is, and overwritten by the next sum. The constructor sizes both
  // by copying span_.from, so they must be declared after span_.
  std::vector<double> sum_, columns_;
};

/// HKLAY = sum of HK x thickness / thickness of the water. A water table just above a unit tells by
/// its last digits how much of the next one conducts.
void CellProperties::form_horizontal_conductivities(int layer, int row,
                                                    View2<const float> thickness,
                                                    const FLOWDATA& flow, bool is_full) {
  const LayerRow cells(grid_, flow, layer, row);
  const float* water = thickness.slice(row).data();
  for (std::size_t c = 0; c < sum_.size(); ++c) {
    span_.from[c] = double(cells.bottom[c]);
    // In a full or dry cell the stored thickness is enough: bottom 10 and water 5 give a span from
    // 10 to 15, and water 0 an empty one. Otherwise the surface is worked out again in double
    // precision, because the float thickness has lost the digits that tell how far the water
    // reaches into the next unit.
    span_.to[c] =
        is_full || water[c] <= 0 ? span_.from[c] + double(water[c]) : cells.water_surface(c);
  }
  sum_units(huf_, &HydrogeologicUnit::HK, row, span_, sum_);
  sum_units(huf_, &HydrogeologicUnit::HK_columns, row, span_, columns_);
  float* HKLAY = huf_.HKLAY.slice(layer).slice(row).data();
  float* HANI = huf_.HANI.slice(layer).slice(row).data();
  for (std::size_t c = 0; c < sum_.size(); ++c) {
    // Two units with HK 10 over a thickness of 2 and HK 1 over 3 sum up to 23, which 5 of water
    // turns into 4.6. If HK_columns is 20 and 1 there, columns_ holds 43 and HANI becomes 43 / 23,
    // about 1.87. A sum of 0, as in a dry cell, gives 0 for both and avoids a division by zero.
    HKLAY[c] = sum_[c] > 0 ? float(sum_[c] / double(water[c])) : 0;
    HANI[c] = sum_[c] > 0 ? float(columns_[c] / sum_[c]) : 0;
  }
}

/// Area / sum of thickness x resistivity between the middle of the water in a cell and the top of
/// the one below, or the middle of that cell if it resists.
void CellProperties::form_vertical_conductances(int layer, int row, double lower_part,
                                                const FLOWDATA& flow, float* conductances) {
  const LayerRow upper(grid_, flow, layer, row), lower(grid_, flow, layer + 1, row);
  for (std::size_t c = 0; c < sum_.size(); ++c) {
    const double top = double(lower.top[c]), bottom = double(lower.bottom[c]);
    const bool joined = upper.IBOUND[c] != 0 && lower.IBOUND[c] != 0;
    // With a lower cell from 20 down to 10, a lower_part of 0.5 starts the span at 15 and one of 0
    // at 20. If the upper cell has its bottom at 20 and water up to 28, the span ends at 24. Where
    // either cell is inactive the span is empty, so the sum and the conductance are 0.
    span_.from[c] = top - lower_part * (top - bottom);
    span_.to[c] = joined ? 0.5 * (upper.water_surface(c) + double(upper.bottom[c])) : span_.from[c];
  }
  sum_units(huf_, &HydrogeologicUnit::resistivity, row, span_, sum_);
  const float *DELR = grid_.DELR.data(), DELC = grid_.DELC(row);
  for (std::size_t c = 0; c < sum_.size(); ++c) {
    if (sum_[c] > NO_WAY_THROUGH) stop_at_closed_unit(int(c) + 1, row);
    // A span of 9 with a vertical conductivity of 0.9 has a resistance of 10, so a cell of 100 by
    // 100 gets a conductance of 1000. A sum of 0 means that no unit lies in the span.
    conductances[c] = sum_[c] > 0 ? float(double(DELR[c]) * double(DELC) / sum_[c]) : 0;
  }
}

/// Water that falls into the lower cell meets no resistance there.
void CellProperties::join_layers(int layer, int row, FLOWDATA& flow) {
  form_vertical_conductances(layer, row, 0.5, flow, grid_.CONDVERT.slice(layer).slice(row).data());
  // The table belongs to the layer below. Where it is empty, the first conductance is the only one
  // formed.
  const View2<float> free = flow.layer(layer + 1).tables.free;
  if (!free.empty()) form_vertical_conductances(layer, row, 0, flow, free.slice(row).data());
}

/// Names the first unit within the span that lets no water through.
void CellProperties::stop_at_closed_unit(int column, int row) const {
  const auto c = std::size_t(column - 1);
  double resistance = 0;
  std::size_t number = 0;
  // Adds unit after unit until the limit is passed. This ends within huf_.units because the caller
  // has found the whole sum above the limit, and it needs span_ as that sum left it. Afterwards
  // number is already one further than the index of the unit to blame, which makes it the number
  // to print.
  while (resistance <= NO_WAY_THROUGH)
    add_part(huf_, huf_.units[number++], &HydrogeologicUnit::resistivity, row, column, 1,
             &span_.from[c], &span_.to[c], &resistance);
  const HydrogeologicUnit& unit = huf_.units[number - 1];
  const bool has_ratio = unit.UNITVANI != 0;
  list_line();
  // The first cause that fits is named: an HK of 0 in a unit whose vertical conductivity is a
  // ratio, then MULTKDEP if the resistivity of such a unit is still below CLOSED. What remains is
  // blamed on the vertical conductivity.
  stop_run(has_ratio && unit.HK(column, row) == 0                ? " Horizontal K"
           : has_ratio && unit.resistivity(column, row) < CLOSED ? " MULTKDEP"
                                                                 : " Vertical K",
           " is zero in row ", integer(row, 3), " of column ", integer(column, 3), " of unit ",
           integer(int(number), 3), " and vertical conductance cannot be calculated",
           " (STOP SGWF2HUF7VKA)");
}

void explain_elimination() {
  list_line();
  list_line(" Nodes are often elminated for the following reasons:");
  list_line();
  list_line("1) Hydrogeologic units are not continuous throughout the model domain and gaps are ",
            "present, or");
  list_line("2) The parameters do not define the hydraulic properties for the entire active model ",
            "domain.");
  list_line();
  list_line("Check the HGU and parameter definition to make sure there are not problems.");
  list_line();
  list_line();
}

/// Cells without conductivity take no part in the flow, unless water passes through to the cell
/// below. Returns whether any went that cannot be wetted.
bool eliminate_closed_cells(GRIDDATA& grid, const HUFDATA& huf, FlowLayer& layer) {
  const int k = layer.number;
  const bool wettable = !layer.WETDRY.empty();
  const bool joined_below = !wettable && k < grid.NLAYS;
  const int* IBOUND = grid.IBOUND.slice(k).data();
  const float *HKLAY = huf.HKLAY.slice(k).data(), *CONDVERT = grid.CONDVERT.slice(k).data();
  bool eliminated = false;
  for (int r = 1, i = 0; r <= grid.NROWS; ++r)
    for (int c = 1; c <= grid.NCOLS; ++c, ++i) {
      // In a layer that cannot be wetted, a cell with HKLAY 0 stays as long as CONDVERT leads down
      // from it. In a wettable layer or the lowest one, HKLAY alone decides.
      if (IBOUND[i] == 0 || HKLAY[i] > 0 || (joined_below && CONDVERT[i] > 0)) continue;
      eliminate_cell(grid, layer, c, r);
      cut_off(grid, {k, r, c});
      list_line(" NODE (LAYER,ROW,COL)", integer(k, 4), integer(r, 4), integer(c, 4),
                " ELIMINATED BECAUSE ALL HYDRAULIC CONDUCTIVITIES TO NODE ARE 0");
      // Cells lost from a wettable layer are listed, too, but do not call for the explanation.
      eliminated = !wettable;
    }
  return eliminated;
}

/// The water table may not reach a cell whose yield is unknown.
void check_yields(const GRIDDATA& grid, const HUFDATA& huf) {
  for (const Cell& cell : huf.without_yield) {
    const auto [k, r, c] = cell;
    // With the top at 50, a head that falls from 52 to 49 within the step stops the run, and so
    // does one that ends at exactly 50. Cells that are inactive or have a fixed head are passed
    // over.
    const double top = double(grid.top(k)(c, r));
    if (grid.IBOUND(c, r, k) <= 0 || (grid.HPREV(c, r, k) > top && grid.HNEW(c, r, k) > top))
      continue;
    stop_run("Sy not defined for cell at (layer,row,column):", integer(k, 4), ",", integer(r, 4),
             ",", integer(c, 4), ",");
  }
}

}  // namespace

void SGWF2HUF7SP(const Iteration& now, GRIDDATA& grid, HUFDATA& huf, FLOWDATA& flow) {
  const bool before_the_run = now.KITERNO == 0;
  const auto follows = [&](int k) { return grid.LAYTHEAD(k) != 0; };
  const auto is_due = [&](int k) { return before_the_run || follows(k); };
  // Which units water meets on its way from layer to layer shows once there are water tables.
  const auto joint_is_due = [&](int k) {
    // The comparison gives each joint to one of two times: before the run if neither layer follows
    // the head, in the iterations if at least one does. With layer 1 convertible above confined
    // layers 2 and 3, the joint of 2 and 3 is formed in iteration 0 and that of 1 and 2 later.
    return k < grid.NLAYS && before_the_run != (follows(k) || follows(k + 1));
  };
  // Only a view of grid.BUFF, so nothing else may use that array until the horizontal conductances
  // are formed.
  const View3<float> thickness = grid.BUFF;
  // Wetting and drying must be done for the whole grid before layers are joined, since a joint
  // depends on the status of both its cells.
  for (FlowLayer& layer : flow.layers)
    if (is_due(layer.number))
      wet_and_dry(grid, flow, layer, now, grid.top(layer.number), thickness.slice(layer.number),
                  [](int, int) {});

  CellProperties cells(grid, huf);
  for (int r = 1; r <= grid.NROWS; ++r)
    for (int k = 1; k <= grid.NLAYS; ++k) {
      if (is_due(k))
        cells.form_horizontal_conductivities(k, r, thickness.slice(k), flow, before_the_run);
      if (joint_is_due(k)) cells.join_layers(k, r, flow);
    }

  // A cell that goes may have been the only way out of the one above.
  bool eliminated = false;
  for (int k = grid.NLAYS; k >= 1; --k) {
    FlowLayer& layer = flow.layer(k);
    // In iteration 0 the joint below such a layer is not formed yet, so a cell with HKLAY 0 might
    // still pass water down. The decision waits for the first iteration, when CONDVERT is known.
    const bool may_lead_down =
        before_the_run && layer.WETDRY.empty() && k < grid.NLAYS && !joint_is_due(k);
    if (!may_lead_down) eliminated |= eliminate_closed_cells(grid, huf, layer);
  }
  if (eliminated) explain_elimination();

  for (const FlowLayer& layer : flow.layers) {
    if (!is_due(layer.number)) continue;
    // The turned conductances overwrite this slice of the thickness with 1, so it cannot be used
    // for anything afterwards.
    if (grid.active(LVDA))
      form_turned_conductances(grid, huf, layer, thickness.slice(layer.number));
    else
      form_conductances(grid, layer, layer.conductivity, thickness.slice(layer.number));
  }
}

void GWF2HUF7CHECK(int MXITER, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  // The cross flows are formed from the heads at the start of an iteration, so a single one would
  // leave them at the starting heads. An ITRANSIENT other than 1 counts as having a steady period.
  if (MXITER == 1 && grid.active(LVDA) && grid.ITRANSIENT != 1)
    stop_run("WITH THE LVDA FILE A STEADY PERIOD NEEDS MORE THAN ONE OUTER ITERATION: ",
             "EACH CORRECTS THE FLOWS OF THE TURNED ANISOTROPY. RAISE THE SOLVER'S MXITER");
}

void GWF2HUF7AD(int KPERIOD, int GRIDNUM) { start_dry_cells_at_bottom(KPERIOD, GRIDNUM); }

void GWF2HUF7FORM(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  HUFDATA& huf = select<HUFDATA>(GRIDNUM);
  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  // If no layer follows the head, the conductances of iteration 0 hold for the whole run.
  // Otherwise they must be renewed before the cross flows, which read the transmissivities that
  // SGWF2HUF7SP turns.
  if (follows_head(grid)) SGWF2HUF7SP({KITERNO, KSTEP, KPERIOD}, grid, huf, flow);
  if (grid.active(LVDA)) add_cross_flows(grid, huf.lvda, flow);
  // Yields matter in transient periods only. The check follows the wetting and drying, so it sees
  // the current status of the cells.
  if (grid.SSFLAG(KPERIOD) == 0) check_yields(grid, huf);
  add_cell_terms(grid, flow, KPERIOD, select<BASDATA>(GRIDNUM).DELT);
}
