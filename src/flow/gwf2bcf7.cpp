/*
 * Reads the input of the block-centered flow package and keeps the conductances in step with the
 * water level. In GWF2BCF7AR the layer types decide which arrays exist, describe_layers points
 * each FlowLayer at its planes in them, and read_properties fills these through the FlowLayers.
 * Layers of given transmissivity get their horizontal conductances there, once. GWF2BCF7FORM
 * serves the other layers in each outer iteration: it finds the saturated thickness, wets and
 * dries cells, forms conductances from the result, and at the end adds the cells' terms. Both use
 * BUFF as working space.
 */
#include "flow/gwf2bcf7.hpp"

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

#include "flow/cell_equations.hpp"
#include "flow/conductances.hpp"
#include "flow/layer_preparation.hpp"
#include "flow/property_check.hpp"
#include "flow/wetting_and_drying.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/file_types.hpp"
#include "utilities/format_text.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

/// Reads the package's first record; returns whether dry cells may be wetted.
bool read_settings(int unit, const GRIDDATA& grid, BASDATA& bas, FLOWDATA& flow) {
  // Both forms give the same six values in the same order. The fixed one has ten columns for each,
  // so HDRYCELL, which goes to BASDATA, stands in columns 11 to 20.
  int WETFLAG = 0;
  if (grid.IFREEFMT != 0) {
    FreeList list(unit, "BCF6 SETTINGS");
    flow.budget_unit = list.integer();
    bas.HDRYCELL = list.real();
    WETFLAG = list.integer();
    flow.WETFACTOR = list.real();
    flow.IWETINTVL = list.integer();
    flow.IHDWET = list.integer();
  } else {
    const InputLine line = read_record(unit);
    flow.budget_unit = integer_field(line, 1, 10);
    bas.HDRYCELL = real_field(line, 11, 10);
    WETFLAG = integer_field(line, 21, 10);
    flow.WETFACTOR = real_field(line, 31, 10);
    flow.IWETINTVL = integer_field(line, 41, 10);
    flow.IHDWET = integer_field(line, 51, 10);
  }
  // An interval of 0 or less counts as 1.
  flow.IWETINTVL = std::max(flow.IWETINTVL, 1);
  return WETFLAG != 0;
}

void list_wetting(bool wetting, const FLOWDATA& flow) {
  list_line(" WETTING CAPABILITY IS ", wetting ? "ACTIVE" : "NOT ACTIVE");
  if (!wetting) return;
  list_line(" WETTING FACTOR=", fixed(flow.WETFACTOR, 10, 5),
            "     WETTING ITERATION INTERVAL=", integer(flow.IWETINTVL, 4));
  list_line(" FLAG THAT SPECIFIES THE EQUATION TO USE FOR HEAD AT WETTED CELLS=",
            integer(flow.IHDWET, 4));
}

/// Splits a layer's code into its averaging method and its type.
void read_layer_types(int unit, const GRIDDATA& grid, BCFDATA& bcf) {
  constexpr std::array<std::string_view, 4> METHODS{"HARMONIC", "ARITHMETIC", "LOGARITHMIC",
                                                    "*UNCONFINED*"};
  std::vector<int> codes(std::size_t(grid.NLAYS));
  if (grid.IFREEFMT != 0)
    FreeList(unit, "LAYER TYPES").read(codes.data(), grid.NLAYS);
  else
    FormatText<int>("(40I2)").read(unit, codes.data(), grid.NLAYS);
  list_line("      LAYER  LAYER-TYPE CODE     INTERBLOCK T");
  list_line(blanks(6), dashes(44));
  bcf.LTYPCODE.allocate(grid.NLAYS);
  bcf.INTERBLK.allocate(grid.NLAYS);
  for (int k = 1; k <= grid.NLAYS; ++k) {
    int code = codes[std::size_t(k - 1)];
    // Given transmissivities cannot be averaged as conductivities.
    if (code == 30 || code == 32) code -= 10;
    // The tens give the method, the units the type: 13 is method 1 and type 3, and 32, which is 22
    // by now, is method 2 and type 2. A negative code fails one of the tests below: -5 has method
    // 0, but type -5.
    const int method = code / 10, type = code % 10;
    if (method < 0 || method > 3)
      stop_run("INVALID INTERBLOCK T CODE:", integer(10 * method, 4), " IN LAYER ", integer(k));
    list_line(" ", integer(k, 9), integer(type, 13), integer(10 * method, 11), " -- ",
              METHODS[std::size_t(method)]);
    if (type < 0 || type > convertible_layer)
      stop_run("INVALID LAYER TYPE:", integer(type, 4), " IN LAYER ", integer(k));
    if (type == unconfined_layer && k > 1)
      stop_run("LAYER TYPE 1 IS ONLY ALLOWED IN TOP LAYER, NOT IN LAYER ", integer(k));
    bcf.LTYPCODE(k) = type;
    bcf.INTERBLK(k) = 10 * method;
  }
}

// Whether the transmissivity is conductivity times the thickness of the water. Such layers read
// conductivities, and their conductances are formed anew in each iteration.
bool follows_head(int type) { return type == unconfined_layer || type == convertible_layer; }
// Whether another storage coefficient holds while the head is below the layer's top.
bool switches_storage(int type) { return type == semiconfined_layer || type == convertible_layer; }

void allocate_properties(const GRIDDATA& grid, bool wetting, BCFDATA& bcf) {
  // Planes exist just for the layers that use them. describe_layers deals them out in layer order,
  // so its tests have to match these counts.
  const auto layers_that = [&](bool (*test)(int)) {
    return std::count_if(bcf.LTYPCODE.begin(), bcf.LTYPCODE.end(), test);
  };
  bcf.COLROWANI.allocate(grid.NLAYS);
  bcf.HKCONV.allocate(grid.NCOLS, grid.NROWS, layers_that(follows_head));
  // Lakes ask for it, too, where no water table moves.
  if (wetting || layers_that(follows_head) > 0)
    bcf.VLEAKWET.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS - 1);
  if (wetting) bcf.WETDRY.allocate(grid.NCOLS, grid.NROWS, layers_that(follows_head));
  if (grid.ITRANSIENT != 0) {
    bcf.PRIMSTOR.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
    bcf.SECSTOR.allocate(grid.NCOLS, grid.NROWS, layers_that(switches_storage));
  }
}

/// Finds every layer's planes in the package's arrays.
void describe_layers(GRIDDATA& grid, bool wetting, BCFDATA& bcf, FLOWDATA& flow) {
  // Planes dealt out so far from the shortened arrays. With an unconfined layer over a confined
  // and a convertible one, layers 1 and 3 get planes 1 and 2 of HKCONV, while layer 3 gets plane 1
  // of SECSTOR.
  int following = 0, switching = 0;
  for (int k = 1; k <= grid.NLAYS; ++k) {
    const int type = bcf.LTYPCODE(k);
    FlowLayer& layer = flow.layers.emplace_back();
    layer.number = k;
    // INTERBLK holds 0, 10, 20 or 30 in the order of FaceAverage, so 20 becomes the logarithmic
    // mean.
    layer.average = FaceAverage(bcf.INTERBLK(k) / 10);
    layer.layer_anisotropy = bcf.COLROWANI(k);
    layer.open_top = type == unconfined_layer;
    if (grid.ITRANSIENT != 0) layer.storage = bcf.PRIMSTOR.slice(k);
    if (follows_head(type)) {
      layer.rebuilt = true;
      layer.conductivity = bcf.HKCONV.slice(++following);
      if (wetting) layer.WETDRY = bcf.WETDRY.slice(following);
    }
    if (wetting && k > 1) layer.joins_above = bcf.VLEAKWET.slice(k - 1);
    if (switches_storage(type)) {
      layer.free_fall = true;
      if (grid.ITRANSIENT != 0) layer.storage_below_top = bcf.SECSTOR.slice(++switching);
    }
    watch_water_tables(grid, flow, layer);
    grid.LAYTHEAD(k) = int(follows_head(type));
    grid.LAYSHEAD(k) = int(switches_storage(type));
  }
}

/// Reads the cells' properties. The leakances become conductances in CONDVERT; transmissivities
/// wait in BUFF.
void read_properties(int unit, GRIDDATA& grid, FLOWDATA& flow) {
  PropertyCheck check;
  for (FlowLayer& layer : flow.layers) {
    // The calls below follow the order of the arrays in the input. Moving one would make it read
    // the numbers of another.
    const int k = layer.number;
    const auto read = [&](View2<float> array, std::string_view title) {
      UREADR2D(array, title, k, unit);
      check.look_at(array, k, title);
    };
    const auto read_storage = [&](View2<float> array, std::string_view title) {
      if (array.empty()) return;
      UREADR2D(array, title, k, unit);
      // Comes before the area goes in, so that the check sees the coefficients as given. In a cell
      // of 100 by 100, a coefficient of 0.001 becomes a volume of 10 for each unit of head.
      check.look_at(array, k, title, 1);
      multiply_by_area(grid, array);
    };
    read_storage(layer.storage, "    PRIMARY STORAGE COEF");
    if (layer.rebuilt)
      read(layer.conductivity, "   HYD. COND. ALONG ROWS");
    else
      read(grid.BUFF.slice(k), "    TRANSMIS. ALONG ROWS");
    if (k < grid.NLAYS) {
      read(grid.CONDVERT.slice(k), "VERT HYD COND /THICKNESS");
      multiply_by_area(grid, grid.CONDVERT.slice(k));
    }
    read_storage(layer.storage_below_top, "  SECONDARY STORAGE COEF");
    if (!layer.WETDRY.empty()) UREADR2D(layer.WETDRY, "        WETDRY PARAMETER", k, unit);
  }
  check.warn();
}

/// Joins a wetted cell to the cells above and below that hold water.
void join(GRIDDATA& grid, const BCFDATA& bcf, const Cell& cell) {
  const auto [k, r, c] = cell;
  // A dry neighbour stays apart for now. If it is wetted later, its own call restores the
  // conductance between the two.
  if (k < grid.NLAYS && grid.IBOUND(c, r, k + 1) != 0)
    grid.CONDVERT(c, r, k) = bcf.VLEAKWET(c, r, k);
  if (k > 1 && grid.IBOUND(c, r, k - 1) != 0)
    grid.CONDVERT(c, r, k - 1) = bcf.VLEAKWET(c, r, k - 1);
}

/// Cells that no water can reach take no part in the flow. A cell that may be wetted later keeps
/// the leakance it will then have.
void eliminate_closed_cells(GRIDDATA& grid, const BCFDATA& bcf, FLOWDATA& flow) {
  for (FlowLayer& layer : flow.layers) {
    const int k = layer.number;
    const View2<const float> horizontal = layer.rebuilt ? layer.conductivity : grid.BUFF.slice(k);
    for (int r = 1; r <= grid.NROWS; ++r)
      for (int c = 1; c <= grid.NCOLS; ++c) {
        const bool wettable = !layer.WETDRY.empty() && layer.WETDRY(c, r) != 0;
        // A wettable cell is judged by the leakances copied before any cell was cut off, since a
        // neighbour that is dry now may join it later.
        const View3<const float> vertical = wettable ? bcf.VLEAKWET : grid.CONDVERT;
        if (!may_hold_water(grid, layer, c, r) || horizontal(c, r) > 0 ||
            (k < grid.NLAYS && vertical(c, r, k) > 0) || (k > 1 && vertical(c, r, k - 1) > 0))
          continue;
        eliminate_cell(grid, layer, c, r);
        list_line(" NODE (LAYER,ROW,COL)", integer(k, 4), integer(r, 4), integer(c, 4),
                  " ELIMINATED BECAUSE ALL CONDUCTANCES TO NODE ARE 0");
      }
  }
}

/// Layers of given transmissivity keep their conductances for the whole run.
void form_lasting_conductances(GRIDDATA& grid, const FLOWDATA& flow) {
  // Serves as thickness, by which form_conductances multiplies. The transmissivities take the
  // place of conductivities there, so with a thickness of 1 a value of 500 stays 500, and 0 closes
  // an inactive cell.
  Array2<float> active(grid.NCOLS, grid.NROWS);
  for (const FlowLayer& layer : flow.layers) {
    if (layer.rebuilt) continue;
    const View2<const int> IBOUND = grid.IBOUND.slice(layer.number);
    std::transform(IBOUND.begin(), IBOUND.end(), active.begin(),
                   [](int status) { return status != 0 ? 1.0F : 0.0F; });
    form_conductances(grid, layer, grid.BUFF.slice(layer.number), active);
  }
}

}  // namespace

void GWF2BCF7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BASDATA& bas = select<BASDATA>(GRIDNUM);
  BCFDATA& bcf = create<BCFDATA>(GRIDNUM);
  FLOWDATA& flow = create<FLOWDATA>(GRIDNUM);
  const int unit = grid.unit_of(BCF6);
  list_line(" ");
  list_line(" BCF -- BLOCK-CENTERED FLOW PACKAGE, VERSION 7, 5/2/2005");
  list_line(blanks(9), "INPUT READ FROM UNIT", integer(unit, 3));
  const bool wetting = read_settings(unit, grid, bas, flow);
  list_line(grid.ITRANSIENT != 0 ? " TRANSIENT SIMULATION" : " STEADY-STATE SIMULATION");
  list_flow_settings(flow, bas.HDRYCELL);
  list_wetting(wetting, flow);
  read_layer_types(unit, grid, bcf);

  allocate_properties(grid, wetting, bcf);
  // describe_layers copies these ratios into the layers, so they have to be read before it.
  UREADR1D(bcf.COLROWANI, "COLUMN TO ROW ANISOTROPY", unit);
  describe_layers(grid, wetting, bcf, flow);
  // The transmissivities that this leaves in BUFF have to stay there until
  // form_lasting_conductances has used them.
  read_properties(unit, grid, flow);

  // Cells that are wetted later get back what joins them to the others.
  std::copy_n(grid.CONDVERT.begin(), bcf.VLEAKWET.size(), bcf.VLEAKWET.begin());
  // Has to come after the copy, from which join restores the leakances as they were read.
  for (int n = 1; n <= grid.NCELLS; ++n)
    if (grid.IBOUND.data()[n - 1] == 0) cut_off(grid, grid.cell_at(n));
  eliminate_closed_cells(grid, bcf, flow);
  form_lasting_conductances(grid, flow);
}

namespace {

/// Wets and dries the cells one after another, so that a cell that has just run dry wets no
/// neighbour.
void convert_cells(GRIDDATA& grid, const BCFDATA& bcf, const FlowLayer& layer,
                   View2<float> thickness, CellConversions& conversions) {
  const int k = layer.number;
  const View2<const float> top = grid.top(k), bottom = grid.bottom(k);
  const bool wetting = conversions.wetting_is_due();
  for (int r = 1; r <= grid.NROWS; ++r)
    for (int c = 1; c <= grid.NCOLS; ++c) {
      if (grid.IBOUND(c, r, k) == 0) {
        if (!wetting || !conversions.wet(c, r)) continue;
        join(grid, bcf, {k, r, c});
        // The thickness was filled while the cell was still dry; left so, it would keep the wetted
        // cell closed to its neighbours.
        thickness(c, r) = saturated_thickness(grid, layer, c, r);
      }
      // This goes for a cell wetted just now, too: if its head is not above its bottom, it runs
      // dry again at once.
      if (thickness(c, r) > 0) continue;
      if (!layer.open_top)
        check_thickness("Negative cell thickness at (Layer,row,col)", {k, r, c},
                        "Top elevation, bottom elevation:", top(c, r), bottom(c, r));
      conversions.dry(c, r);
      // Zero closes the cell when the conductances are formed, whereas a negative thickness would
      // give it a negative transmissivity.
      thickness(c, r) = 0;
    }
}

}  // namespace

void GWF2BCF7AD(int KPERIOD, int GRIDNUM) { start_dry_cells_at_bottom(KPERIOD, GRIDNUM); }

void GWF2BCF7FORM(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BCFDATA& bcf = select<BCFDATA>(GRIDNUM);
  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  // The same plane of the work array serves every layer, so that it stays in the cache.
  const View2<float> thickness = grid.BUFF.slice(1);
  for (FlowLayer& layer : flow.layers) {
    if (!layer.rebuilt) continue;
    CellConversions conversions(grid, flow, layer, {KITERNO, KSTEP, KPERIOD});
    const bool some_run_dry =
        fill_saturated_thickness(grid, layer, true, grid.top(layer.number), thickness);
    // If no cell runs dry and no wetting is due, the thicknesses stand as they are, and the pass
    // over the cells is left out.
    if (some_run_dry || conversions.wetting_is_due())
      convert_cells(grid, bcf, layer, thickness, conversions);
    conversions.finish();
    // Has to follow the conversions, which change the thickness, and to precede the next layer,
    // which overwrites it.
    form_conductances(grid, layer, layer.conductivity, thickness);
  }
  // Waits until all layers are done, because wetting a cell also changes CONDVERT of the layer
  // above it.
  add_cell_terms(grid, flow, KPERIOD, select<BASDATA>(GRIDNUM).DELT);
}
