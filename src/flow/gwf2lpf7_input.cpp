// Reads the layer-property flow package's file and prepares its layers.

#include <algorithm>
#include <array>
#include <limits>
#include <string>
#include <string_view>

#include "flow/gwf2lpf7.hpp"
#include "flow/layer_preparation.hpp"
#include "flow/property_check.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

// A flag stays false unless its word stands in the file.
struct Options {
  bool STORAGECOEFFICIENT = false, CONSTANTCV = false, THICKSTRT = false, NOCVCORRECTION = false,
       NOVFC = false;
};
// Ties a word to the flag it sets and to the text listed for it. A new option needs a flag in
// Options, a row in the table and a larger table size; read_options itself stays as it is.
struct OptionWord {
  std::string_view word;
  bool Options::*flag;
  std::string_view meaning;
};
constexpr std::array<OptionWord, 5> OPTION_WORDS{{
    {"STORAGECOEFFICIENT", &Options::STORAGECOEFFICIENT,
     "Read storage coefficient rather than specific storage"},
    {"CONSTANTCV", &Options::CONSTANTCV, "Constant vertical conductance for convertible layers"},
    {"THICKSTRT", &Options::THICKSTRT,
     "Negative LAYTYP indicates confined layer with thickness computed from STRT-BOT"},
    {"NOCVCORRECTION", &Options::NOCVCORRECTION,
     "Do not adjust vertical conductance when applying the vertical flow correction"},
    {"NOVFC", &Options::NOVFC, "Do not apply the vertical flow correction"},
}};

/// A cell property. Where parameters of its type are defined, they give it in every layer.
struct Property {
  std::string_view type, title;
  // The default is the largest float, so only properties that name a limit, such as the 1 of a
  // storage coefficient, are held to one.
  float largest = std::numeric_limits<float>::max();
};
constexpr Property HYDRAULIC_CONDUCTIVITY{"HK", "   HYD. COND. ALONG ROWS"};
constexpr Property HORIZONTAL_ANISOTROPY{"HANI", "  HORIZ. ANI. (COL./ROW)"};
constexpr Property VERTICAL_CONDUCTIVITY{"VK", "     VERTICAL HYD. COND."};
constexpr Property VERTICAL_ANISOTROPY{"VANI", " HORIZ. TO VERTICAL ANI."};
constexpr Property BED_CONDUCTIVITY{"VKCB", "QUASI3D VERT. HYD. COND."};
constexpr Property SPECIFIC_STORAGE{"SS", "        SPECIFIC STORAGE"};
// Shares its parameter type with specific storage, so the STORAGECOEFFICIENT option decides which
// of the two the values of such parameters mean.
constexpr Property STORAGE_COEFFICIENT{"SS", "     STORAGE COEFFICIENT", 1};
constexpr Property SPECIFIC_YIELD{"SY", "          SPECIFIC YIELD", 1};

Options read_options(InputLine& line) {
  Options options;
  // Options may come in any order. A word that matches no row of the table is passed over, and a
  // repeated one is only listed again.
  while (more_words(line)) {
    const std::string word = next_upper_word(line);
    for (const OptionWord& option : OPTION_WORDS)
      if (word == option.word) {
        options.*option.flag = true;
        list_line(" ", option.word, " OPTION:");
        list_line(" ", option.meaning);
      }
  }
  return options;
}

template <class T>
void read_layer_values(int unit, std::string_view name, int NLAYS, Array1<T>& values) {
  values.allocate(NLAYS);
  FreeList(unit, name).read(values.data(), NLAYS);
}

void read_layer_flags(int unit, GRIDDATA& grid, LPFDATA& lpf, bool THICKSTRT) {
  // Five lists stand in the file in just this order, one value per layer in each.
  read_layer_values(unit, "LAYTYP", grid.NLAYS, lpf.LAYTYP);
  read_layer_values(unit, "LAYAVG", grid.NLAYS, lpf.LAYAVG);
  read_layer_values(unit, "CHANI", grid.NLAYS, lpf.CHANI);
  read_layer_values(unit, "LAYVKA", grid.NLAYS, lpf.LAYVKA);
  read_layer_values(unit, "LAYWET", grid.NLAYS, lpf.LAYWET);
  lpf.LAYTHKSTRT.allocate(grid.NLAYS);
  list_line();
  list_line("   LAYER FLAGS:");
  list_line(" LAYER       LAYTYP        LAYAVG         CHANI        LAYVKA        LAYWET");
  list_line(" ", dashes(75));
  // Shows the flags as read; the loop below and number_layers replace some of them.
  for (int k = 1; k <= grid.NLAYS; ++k)
    list_line(" ", integer(k, 4), integer(lpf.LAYTYP(k), 14), integer(lpf.LAYAVG(k), 14),
              exponent(lpf.CHANI(k), 14, 3), integer(lpf.LAYVKA(k), 14),
              integer(lpf.LAYWET(k), 14));
  for (int k = 1; k <= grid.NLAYS; ++k) {
    // With THICKSTRT a LAYTYP of -1 becomes 0, and LAYTHKSTRT remembers why. Without the option a
    // negative LAYTYP is left alone and counts as convertible, like any other value but 0.
    if (lpf.LAYTYP(k) < 0 && THICKSTRT) {
      lpf.LAYTHKSTRT(k) = 1;
      lpf.LAYTYP(k) = 0;
      list_line(" Layer", integer(k, 5),
                " is confined because LAYTYP<0 and THICKSTRT option is active");
    }
    // Has to come after the change above, so that a layer made confined here is not marked as one
    // whose state follows the head.
    grid.LAYTHEAD(k) = grid.LAYSHEAD(k) = int(lpf.LAYTYP(k) != 0);
  }
}

// Runs on each layer before its flags are renumbered, but after THICKSTRT has made some layers
// confined, so wetting is refused for those too. The range of LAYAVG matters because number_layers
// and describe_layers use it as an index into arrays of three.
void check_layer(const LPFDATA& lpf, int k) {
  if (lpf.LAYWET(k) != 0 && lpf.LAYTYP(k) == 0)
    stop_run("LAYWET is not 0 and LAYTYP is 0 for layer: ", integer(k),
             "\n LAYWET must be 0 if LAYTYP is 0");
  if (lpf.LAYAVG(k) < 0 || lpf.LAYAVG(k) > 2)
    stop_run(integer(lpf.LAYAVG(k), 8), " IS AN INVALID LAYAVG VALUE -- MUST BE 0, 1, or 2");
}

/// How many layers have an array of their own for what only some layers have.
struct LayerCounts {
  // Each count ends up as the number of planes that allocate_properties gives the matching arrays.
  int convertible = 0, anisotropic = 0, wettable = 0;
};

/// Turns the flags into the layers' places in those arrays, and lists what they mean.
LayerCounts number_layers(const GRIDDATA& grid, LPFDATA& lpf) {
  constexpr std::array<std::string_view, 3> AVERAGES{"      HARMONIC", "   LOGARITHMIC",
                                                     "     LOG-ARITH"};
  list_line();
  list_line("   INTERPRETATION OF LAYER FLAGS:");
  list_line("                        INTERBLOCK     HORIZONTAL    DATA IN");
  list_line("         LAYER TYPE   TRANSMISSIVITY   ANISOTROPY   ARRAY VKA   WETTABILITY");
  list_line(" LAYER      (LAYTYP)      (LAYAVG)       (CHANI)      (LAYVKA)      (LAYWET)");
  list_line(" ", dashes(75));
  LayerCounts counts;
  for (int k = 1; k <= grid.NLAYS; ++k) {
    check_layer(lpf, k);
    // Places count from 1 in the order of the layers, whatever the file gave: LAYTYP values 0, 4,
    // 0, 1 become 0, 1, 0, 2. Zero keeps its meaning, so tests against 0 work before and after.
    if (lpf.LAYTYP(k) != 0) lpf.LAYTYP(k) = ++counts.convertible;
    // The place is stored as a negative number because a positive CHANI is a true anisotropy. The
    // first layer with a plane of its own gets -1, the second -2, and int(-CHANI) gives the plane
    // in HANI.
    if (!(lpf.CHANI(k) > 0)) lpf.CHANI(k) = -float(++counts.anisotropic);
    if (lpf.LAYWET(k) != 0) lpf.LAYWET(k) = ++counts.wettable;
    list_line(" ", integer(k, 4), lpf.LAYTYP(k) == 0 ? "      CONFINED" : "   CONVERTIBLE",
              AVERAGES[std::size_t(lpf.LAYAVG(k))],
              lpf.CHANI(k) > 0 ? std::string_view(exponent(lpf.CHANI(k), 14, 3)) : "      VARIABLE",
              lpf.LAYVKA(k) == 0 ? "    VERTICAL K" : "    ANISOTROPY",
              lpf.LAYWET(k) == 0 ? "  NON-WETTABLE" : "      WETTABLE");
  }
  return counts;
}

void allocate_properties(const GRIDDATA& grid, const LayerCounts& counts, LPFDATA& lpf) {
  const int NCOLS = grid.NCOLS, NROWS = grid.NROWS, NLAYS = grid.NLAYS;
  lpf.HK.allocate(NCOLS, NROWS, NLAYS);
  lpf.VKA.allocate(NCOLS, NROWS, NLAYS);
  lpf.VKCB.allocate(NCOLS, NROWS, grid.NCONFBED);
  lpf.HANI.allocate(NCOLS, NROWS, counts.anisotropic);
  lpf.WETDRY.allocate(NCOLS, NROWS, counts.wettable);
  // A run without transient periods has no storage arrays, so whoever reads PRIMSTOR or SECSTOR
  // must test ITRANSIENT first, as read_properties and describe_layers do.
  if (grid.ITRANSIENT == 0) return;
  lpf.PRIMSTOR.allocate(NCOLS, NROWS, NLAYS);
  lpf.SECSTOR.allocate(NCOLS, NROWS, counts.convertible);
}

/// A parameter of type VK or VANI serves only layers whose VKA has that meaning.
void check_vertical_layers(int slot, const std::string& type, const GRIDDATA& grid,
                           const LPFDATA& lpf) {
  // PARLOC holds the first and last cluster of the parameter, both included, and each cluster
  // names one layer.
  const PARAMDATA& parameters = current<PARAMDATA>();
  for (int cluster = parameters.PARLOC(parameter_first, slot);
       cluster <= parameters.PARLOC(parameter_last, slot); ++cluster) {
    const int k = parameters.CLUSTERS(cluster_layer, cluster);
    // Passes when both sides agree: LAYVKA 0 with type VK, or LAYVKA not 0 with VANI. The caller
    // asks only for these two types, so anything but VK means VANI here. Layers outside the grid
    // are skipped, as they have no LAYVKA to compare.
    if (k < 1 || k > grid.NLAYS || (lpf.LAYVKA(k) == 0) == (type == "VK")) continue;
    stop_run("LAYVKA entered for layer ", integer(k, 3), " is: ", integer(lpf.LAYVKA(k), 3),
             "; however, layer ", integer(k, 3), " is\n listed in a cluster for parameter \"",
             text(parameters.PARNAMES[std::size_t(slot)], 10), "\" of type ", type,
             " and\n parameters of type ", type, " can apply only to layers for which\n LAYVKA is ",
             type == "VK" ? "" : "not ", "specified as zero -- STOP EXECUTION (SGWF2LPF7CK)");
  }
}

/// Reads the parameter definitions and returns their types.
ParameterTypes read_parameters(int unit, int count, const GRIDDATA& grid, const LPFDATA& lpf) {
  ClusterTarget target = LAYER_TARGET;
  target.package = "LPF Package";
  target.types = {"HK", "HANI", "VK", "VANI", "SS", "SY", "VKCB"};
  ParameterTypes types;
  if (count <= 0) return types;
  list_line();
  list_line(" PARAMETERS DEFINED IN THE LPF PACKAGE");
  for (int n = 1; n <= count; ++n) {
    const auto [slot, type] = UPARARRRP(unit, target, false, -1);
    // Once a parameter of a type exists, that type comes from parameters in every layer, so each
    // layer needs a plane in HANI. The test works on renumbered flags too, since number_layers
    // leaves only true anisotropies above 0.
    if (type == "HANI" &&
        std::any_of(lpf.CHANI.begin(), lpf.CHANI.end(), [](float CHANI) { return CHANI > 0; }))
      stop_run("ERROR: WHEN A HANI PARAMETER IS USED, CHANI FOR ALL LAYERS\n ",
               "MUST BE LESS THAN OR EQUAL TO 0.0 -- STOP EXECUTION (GWF2LPF7AR)");
    if (type == "VK" || type == "VANI") check_vertical_layers(slot, type, grid, lpf);
    // The set decides later, in read_properties, whether the file holds an array or a print code
    // for each property.
    types.insert(type);
  }
  return types;
}

/// Reads one layer's property as an array, or builds it from parameters; the file then has a print
/// code in the array's place.
void read_property(int unit, int layer, const Property& property, bool from_parameters,
                   View2<float> array) {
  if (!from_parameters) {
    UREADR2D(array, property.title, layer, unit);
    return;
  }
  // The print code must be read even though the values come from elsewhere, or the next read would
  // start at the wrong line.
  const int print_code = FreeList(unit, "PRINT CODE").integer();
  list_line();
  list_line(" ", property.title, " FOR LAYER", integer(layer, 4), " WILL BE DEFINED BY PARAMETERS");
  list_line(" (PRINT FLAG=", integer(print_code, 4), ")");
  UPARARRBLD(array, layer, property.type, property.title, print_code);
  UPARARRCK(current<GRIDDATA>().IBOUND, layer, property.type);
}

// Works in place, so it may run only once for each plane. Together with the area it turns specific
// storage into volume for a unit of head: 0.00001 over 100 by 100 and a thickness of 20 gives 2.
void multiply_by_thickness(const GRIDDATA& grid, int layer, View2<float> storage) {
  const View2<const float> top = grid.top(layer), bottom = grid.bottom(layer);
  for (int r = 1; r <= grid.NROWS; ++r)
    for (int c = 1; c <= grid.NCOLS; ++c) storage(c, r) *= top(c, r) - bottom(c, r);
}

void read_properties(int unit, const GRIDDATA& grid, const ParameterTypes& defined,
                     const Options& options, LPFDATA& lpf) {
  // Gathers what looks odd in all layers, so that the warnings come together after the last one.
  PropertyCheck check;
  const auto read = [&](int layer, const Property& property, View2<float> array) {
    read_property(unit, layer, property, defined.count(property.type) != 0, array);
    check.look_at(array, layer, property.title, property.largest);
  };
  // The reads follow the order of the file, layer by layer: conductivity, anisotropy, vertical
  // property, storage, specific yield, confining bed, wetting. Moving one, or changing its
  // condition, shifts all that come after it.
  for (int k = 1; k <= grid.NLAYS; ++k) {
    read(k, HYDRAULIC_CONDUCTIVITY, lpf.HK.slice(k));
    if (!(lpf.CHANI(k) > 0)) read(k, HORIZONTAL_ANISOTROPY, lpf.HANI.slice(int(-lpf.CHANI(k))));
    const Property& vertical = lpf.LAYVKA(k) == 0 ? VERTICAL_CONDUCTIVITY : VERTICAL_ANISOTROPY;
    // Goes round the helper because either type, VK or VANI, switches all layers to parameters.
    // The helper would look only for the layer's own type, and would expect an array in a layer
    // with LAYVKA 0 when only VANI parameters exist.
    read_property(unit, k, vertical, defined.count("VK") + defined.count("VANI") != 0,
                  lpf.VKA.slice(k));
    check.look_at(lpf.VKA.slice(k), k, vertical.title);
    if (grid.ITRANSIENT != 0) {
      const bool specific = !options.STORAGECOEFFICIENT;
      read(k, specific ? SPECIFIC_STORAGE : STORAGE_COEFFICIENT, lpf.PRIMSTOR.slice(k));
      // Comes after the helper has checked the values: the limit of 1 applies to the coefficient
      // itself, not to the coefficient times the area of a cell.
      multiply_by_area(grid, lpf.PRIMSTOR.slice(k));
      if (specific) multiply_by_thickness(grid, k, lpf.PRIMSTOR.slice(k));
    }
    if (grid.ITRANSIENT != 0 && lpf.LAYTYP(k) != 0) {
      // SECSTOR has planes only for convertible layers, so the slice is the renumbered LAYTYP and
      // not k.
      read(k, SPECIFIC_YIELD, lpf.SECSTOR.slice(lpf.LAYTYP(k)));
      multiply_by_area(grid, lpf.SECSTOR.slice(lpf.LAYTYP(k)));
    }
    if (grid.LAYCONFBED(k) != 0) read(k, BED_CONDUCTIVITY, lpf.VKCB.slice(grid.LAYCONFBED(k)));
    if (lpf.LAYWET(k) != 0)
      UREADR2D(lpf.WETDRY.slice(lpf.LAYWET(k)), "        WETDRY PARAMETER", k, unit);
  }
  check.warn();
}

void describe_layers(const GRIDDATA& grid, LPFDATA& lpf, bool free_fall, FLOWDATA& flow) {
  for (int k = 1; k <= grid.NLAYS; ++k) {
    const int convertible = lpf.LAYTYP(k);
    FlowLayer& layer = flow.layers.emplace_back();
    layer.number = k;
    layer.rebuilt = convertible != 0;
    // A confined layer never has free fall, and the NOVFC option turns it off in the others too.
    layer.free_fall = convertible != 0 && free_fall;
    // Three things must hold: free fall applies, vertical conductances are not held constant, and
    // the correction of them is not switched off.
    layer.skips_half = layer.free_fall && !lpf.ICONSTCV && !lpf.INOCVCORR;
    // The order must follow the codes of LAYAVG, 0 to 2, which serve as the index.
    constexpr FaceAverage AVERAGES[] = {FaceAverage::harmonic, FaceAverage::logarithmic,
                                        FaceAverage::log_arithmetic};
    layer.average = AVERAGES[lpf.LAYAVG(k)];
    layer.conductivity = lpf.HK.slice(k);
    // Just one of the two is set: a single number for the layer or a plane of values.
    if (lpf.CHANI(k) > 0)
      layer.layer_anisotropy = lpf.CHANI(k);
    else
      layer.anisotropy = lpf.HANI.slice(int(-lpf.CHANI(k)));
    if (grid.ITRANSIENT != 0) layer.storage = lpf.PRIMSTOR.slice(k);
    if (grid.ITRANSIENT != 0 && convertible != 0)
      layer.storage_below_top = lpf.SECSTOR.slice(convertible);
    if (lpf.LAYWET(k) != 0) layer.WETDRY = lpf.WETDRY.slice(lpf.LAYWET(k));
    layer.vertical = lpf.VKA.slice(k);
    layer.is_ratio = lpf.LAYVKA(k) != 0;
    if (grid.LAYCONFBED(k) != 0) layer.bed = lpf.VKCB.slice(grid.LAYCONFBED(k));
    watch_water_tables(grid, flow, layer);
  }
}

/// Whether water can pass between a cell and the one beneath it.
bool joined_below(const GRIDDATA& grid, const FLOWDATA& flow, int c, int r, int k) {
  const auto K = [&](int layer) { return flow.layer(layer).vertical_conductivity(c, r); };
  // The range comes first, so callers may ask about the layer above the top one, k = 0, or below
  // the last. Both give false before any conductivity is looked up. Both cells need a vertical
  // conductivity above 0, and so does a bed between them.
  return k >= 1 && k < grid.NLAYS && K(k) > 0 && K(k + 1) > 0 &&
         (grid.LAYCONFBED(k) == 0 || flow.layer(k).bed(c, r) > 0);
}

/// Cells that no water can reach take no part in the flow.
void eliminate_closed_cells(GRIDDATA& grid, FLOWDATA& flow) {
  for (FlowLayer& layer : flow.layers)
    for (int r = 1; r <= grid.NROWS; ++r)
      for (int c = 1; c <= grid.NCOLS; ++c) {
        const int k = layer.number;
        // One way in is enough to keep a cell: its own conductivity along rows, or a joint to the
        // cell below, or one to the cell above, which is the joint below layer k - 1. Neighbours
        // in the same layer are not looked at.
        if (!may_hold_water(grid, layer, c, r) || layer.conductivity(c, r) > 0 ||
            joined_below(grid, flow, c, r, k) || joined_below(grid, flow, c, r, k - 1))
          continue;
        eliminate_cell(grid, layer, c, r);
        list_line(" NODE (LAYER,ROW,COL) ", integer(k, 3), " ", integer(r, 5), " ", integer(c, 5),
                  " ELIMINATED BECAUSE ALL HYDRAULIC");
        list_line(" CONDUCTIVITIES TO NODE ARE 0");
      }
}

void check_confining_beds(const GRIDDATA& grid, const FLOWDATA& flow) {
  for (int k = 1; k < grid.NLAYS; ++k) {
    if (grid.LAYCONFBED(k) == 0) continue;
    // A bed has no elevations of its own: its top is the bottom of the layer above, and its bottom
    // the top of the layer beneath. Where no water passes between the two cells its thickness is
    // not used, so it is not checked there.
    const View2<const float> top = grid.bottom(k), bottom = grid.top(k + 1);
    for (int r = 1; r <= grid.NROWS; ++r)
      for (int c = 1; c <= grid.NCOLS; ++c)
        if (may_hold_water(grid, flow.layer(k), c, r) &&
            may_hold_water(grid, flow.layer(k + 1), c, r) && joined_below(grid, flow, c, r, k))
          check_thickness("Negative confining bed thickness below cell (Layer,row,col)", {k, r, c},
                          "Top elevation, bottom elevation:", top(c, r), bottom(c, r));
  }
}

/// They run dry at once: a layer that is absent there is a wall between its neighbours.
void warn_of_flat_cells(const GRIDDATA& grid, const LPFDATA& lpf) {
  // Only an exact thickness of 0 is noted, and only in cells that are active or have a fixed head.
  OddCells flat("CELLS OF THICKNESS 0 LEAVE THE MODEL, AND NO WATER PASSES THEM");
  for (int k = 1; k <= grid.NLAYS; ++k) {
    if (lpf.LAYTHKSTRT(k) != 0) continue;  // as thick as the starting heads are high
    const View2<const float> top = grid.top(k), bottom = grid.bottom(k);
    for (int r = 1; r <= grid.NROWS; ++r)
      for (int c = 1; c <= grid.NCOLS; ++c)
        if (grid.IBOUND(c, r, k) != 0 && top(c, r) == bottom(c, r))
          flat.note(grid.cell_number({k, r, c}));
  }
  flat.warn();
}

/// Confined layers keep their conductances for the whole run.
void form_lasting_conductances(GRIDDATA& grid, const LPFDATA& lpf, FLOWDATA& flow) {
  for (int k = 1; k <= grid.NLAYS; ++k)
    if (lpf.LAYTYP(k) == 0) SGWF2LPF7HCOND(k, {0, 0, 0}, grid, lpf, flow);
  // The exact opposite of the test in GWF2LPF7FORM, so each pair of layers is formed in one place
  // or the other. With LAYTYP 0, 0, 1 the first pair is done here for good, and the second in
  // every iteration.
  for (int k = 1; k < grid.NLAYS; ++k)
    if (lpf.LAYTYP(k) == 0 && lpf.LAYTYP(k + 1) == 0) SGWF2LPF7VCOND(k, grid, lpf, flow);
}

}  // namespace

void GWF2LPF7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BASDATA& bas = select<BASDATA>(GRIDNUM);
  LPFDATA& lpf = create<LPFDATA>(GRIDNUM);
  FLOWDATA& flow = create<FLOWDATA>(GRIDNUM);
  const int unit = grid.unit_of(LPF);
  list_line();
  list_line(" LPF -- LAYER-PROPERTY FLOW PACKAGE, VERSION 7, 5/2/2005");
  list_line(blanks(9), "INPUT READ FROM UNIT ", integer(unit, 4));

  // The unit for the budget, HDRYCELL, the number of parameters and the options all stand on this
  // one line, so they must be taken from it in that order.
  InputLine line = USKIPCMT(unit);
  flow.wide_listing = true;
  flow.budget_unit = next_integer(line);
  bas.HDRYCELL = next_real(line);
  const int parameters = next_integer(line);
  list_flow_settings(flow, bas.HDRYCELL);
  print_array_parameter_count(parameters);
  const Options options = read_options(line);
  lpf.ICONSTCV = options.CONSTANTCV;
  // Without the vertical flow correction there is nothing to adjust, so NOVFC sets this as well.
  lpf.INOCVCORR = options.NOCVCORRECTION || options.NOVFC;

  read_layer_flags(unit, grid, lpf, options.THICKSTRT);
  // Everything below relies on the renumbered flags: the counts size the arrays, and the flags
  // pick the planes in them. Parameters must be defined before read_properties, which needs to
  // know their types.
  const LayerCounts counts = number_layers(grid, lpf);
  read_wetting(unit, counts.wettable, flow);
  allocate_properties(grid, counts, lpf);
  const ParameterTypes defined = read_parameters(unit, parameters, grid, lpf);
  read_properties(unit, grid, defined, options, lpf);
  describe_layers(grid, lpf, !options.NOVFC, flow);

  // Needs the layers that describe_layers has filled in. Closed cells go before the checks and
  // before the lasting conductances, so that these are made for the grid as it will be used.
  eliminate_closed_cells(grid, flow);
  check_confining_beds(grid, flow);
  warn_of_flat_cells(grid, lpf);
  form_lasting_conductances(grid, lpf, flow);
}
