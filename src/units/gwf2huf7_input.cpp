// Reads the files of the hydrogeologic-unit flow package, of depth decay (KDEP) and of turned
// anisotropy (LVDA), and prepares the cells.

#include <algorithm>

#include "flow/layer_preparation.hpp"
#include "units/unit_input.hpp"
#include "units/unit_properties.hpp"
#include "units/unit_sums.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

// --- Headers ---

void list_package(std::string_view title, int unit) {
  list_line();
  list_line(" ", title);
  list_line(" INPUT READ FROM UNIT", integer(unit, 3));
  list_line();
}

struct Counts {
  int units = 0, parameters = 0;
};

// The numbers are told apart by their order in one line, so the calls below must keep it.
Counts read_header(int unit, BASDATA& bas, FLOWDATA& flow, HUFDATA& huf) {
  InputLine line = USKIPCMT(unit);
  Counts counts;
  flow.budget_unit = next_integer(line);
  bas.HDRYCELL = next_real(line);
  counts.units = next_integer(line);
  counts.parameters = next_integer(line);
  huf.IOHGUHEAD = next_integer(line);
  // An absent value is kept apart from a given 0. Both save no flows, but only the absent one is
  // reported in the listing.
  const std::optional<int> IOHUFFLWS =
      more_words(line) ? next_integer_if_any(line) : std::optional<int>{};
  huf.IOHUFFLWS = IOHUFFLWS.value_or(0);

  list_flow_settings(flow, bas.HDRYCELL);
  if (counts.units < 1) bad_input(line, "THE NUMBER OF HYDROGEOLOGIC UNITS MUST BE 1 OR MORE");
  list_line(" Hydrogeologic-Unit Flow Package Active with ", integer(counts.units, 3),
            " units and ", integer(counts.parameters, 3), " parameters");
  if (huf.IOHGUHEAD > 0) {
    list_line(" HEADS IN HYDROGEOLOGIC UNITS WILL BE SAVED ON UNIT", integer(huf.IOHGUHEAD, 3));
    // The unit is looked for as text if a format for saved heads has been given, else as binary.
    const auto look = bas.HEADSVFMT.empty() ? binary_output : text_output;
    look(huf.IOHGUHEAD, "HEADS IN THE UNITS");
  }
  if (!IOHUFFLWS) {
    list_line();
    list_line(" IOHUFFLWS NOT FOUND AND WILL BE SET TO BE ZERO");
    list_line();
  }
  if (huf.IOHUFFLWS > 0)
    list_line(" FLOWS IN HYDROGEOLOGIC UNITS WILL BE SAVED ON UNIT", integer(huf.IOHUFFLWS, 3));
  look_for_flow_file(huf.IOHUFFLWS, "THE UNITS");
  print_array_parameter_count(counts.parameters);
  return counts;
}

struct AddedFile {
  int parameters = 0;
  bool reads_surface = false;  ///< KDEPGSFLAG: the KDEP file gives the ground surface
};

/// The header of the LVDA or the KDEP file, if there is one.
AddedFile read_added_header(const GRIDDATA& grid, FileType type, std::string_view title) {
  AddedFile file;
  // Without the file the defaults are returned, no parameters and no surface, so callers need not
  // ask again whether it is active.
  if (!grid.active(type)) return file;
  list_package(title, grid.unit_of(type));
  InputLine line = USKIPCMT(grid.unit_of(type));
  file.parameters = next_integer(line);
  // The second number is read for KDEP alone, because && stops before next_integer for LVDA. A
  // value of 0 or below leaves the surface to be taken from the top of the grid.
  file.reads_surface = type == KDEP && next_integer(line) > 0;
  print_array_parameter_count(file.parameters);
  return file;
}

// --- Layers ---

/// Reads the layers' flags. LAYTHEAD keeps which are convertible. Returns the place of each layer
/// among the wettable ones, 0 for the others.
Array1<int> read_layer_flags(int unit, GRIDDATA& grid) {
  Array1<int> LTHUF(grid.NLAYS), LAYWT(grid.NLAYS);
  FreeList(unit, "LTHUF").read(LTHUF.data(), grid.NLAYS);
  FreeList(unit, "LAYWT").read(LAYWT.data(), grid.NLAYS);
  list_line();
  list_line("   INTERPRETATION OF LAYER FLAGS:");
  list_line(" LAYER     LTHUF    LAYER TYPE     LAYWT WETTABILITY");
  list_line(" ", dashes(75));
  int convertible = 0, wettable = 0;
  for (int k = 1; k <= grid.NLAYS; ++k) {
    // Flags become running numbers, whatever nonzero value was given: LTHUF of 1, 0, 5 turns into
    // 1, 0, 2. The count is also what the table below prints.
    if (LTHUF(k) != 0) LTHUF(k) = ++convertible;
    // Only a convertible layer can fall dry and be wetted again, so a wettable confined one is
    // refused.
    if (LAYWT(k) != 0 && LTHUF(k) == 0)
      stop_run("LAYWT is not 0 and LTHUF is 0 for layer:", integer(k, 4),
               "\n LAYWT must be 0 if LTHUF is 0");
    // For three convertible layers, LAYWT of 0, 1, 1 turns into 0, 1, 2. These places later choose
    // the slices of WETDRY.
    if (LAYWT(k) != 0) LAYWT(k) = ++wettable;
    list_line(" ", integer(k, 4), integer(LTHUF(k), 10),
              LTHUF(k) == 0 ? "      CONFINED" : "   CONVERTIBLE", integer(LAYWT(k), 10),
              LAYWT(k) == 0 ? "  NON-WETTABLE" : "      WETTABLE");
    grid.LAYTHEAD(k) = grid.LAYSHEAD(k) = int(LTHUF(k) != 0);
  }
  return LAYWT;
}

void read_wetting_thresholds(int unit, const GRIDDATA& grid, const Array1<int>& LAYWT,
                             FLOWDATA& flow, HUFDATA& huf) {
  // The places are given out without gaps, so the largest one is the number of wettable layers. It
  // is 0 if there are none, and then no array is read below.
  const int wettable = *std::max_element(LAYWT.begin(), LAYWT.end());
  read_wetting(unit, wettable, flow);
  huf.WETDRY.allocate(grid.NCOLS, grid.NROWS, wettable);
  // The slice is chosen by the place among the wettable layers, while k is passed on as the
  // layer's own number. With LAYWT of 0, 1, 2 the array of layer 3 goes into slice 2.
  for (int k = 1; k <= grid.NLAYS; ++k)
    if (LAYWT(k) != 0) UREADR2D(huf.WETDRY.slice(LAYWT(k)), "        WETDRY PARAMETER", k, unit);
}

// The layers get views of the arrays in huf and pointers to its members. The arrays must therefore
// have their final size before this runs, and huf must stay where it is. What is written to HKLAY,
// HANI or PRIMSTOR later shows through the layers.
void describe_layers(const GRIDDATA& grid, HUFDATA& huf, const Array1<int>& LAYWT, FLOWDATA& flow) {
  for (int k = 1; k <= grid.NLAYS; ++k) {
    const bool convertible = grid.LAYTHEAD(k) != 0;
    FlowLayer& layer = flow.layers.emplace_back();
    layer.number = k;
    layer.rebuilt = layer.free_fall = layer.skips_half = convertible;
    layer.conductivity = huf.HKLAY.slice(k);
    layer.anisotropy = huf.HANI.slice(k);
    layer.vertical = huf.VK.slice(k);
    layer.units = &huf.sums;
    if (LAYWT(k) != 0) layer.WETDRY = huf.WETDRY.slice(LAYWT(k));
    watch_water_tables(grid, flow, layer);
    // A steady model has no PRIMSTOR to point to, so its layers end here without storage.
    if (grid.ITRANSIENT == 0) continue;
    layer.storage = huf.PRIMSTOR.slice(k);
    // A confined layer releases water through its primary storage alone. Only a convertible one
    // also gets the yields that count below a water table.
    if (!convertible) continue;
    layer.bodies = &huf.yields;
  }
}

// --- Parameters ---

/// Reads a file's parameters, which must be of the types that it may define. Returns those it does.
ParameterTypes read_parameters(int input_unit, int count, const ParameterTypes& allowed,
                               std::string_view package, ClusterTarget target,
                               int activation_mark) {
  // The target is a copy, so filling in the package and its types leaves the caller's own
  // unchanged.
  target.package = package;
  target.types = allowed;
  ParameterTypes types;
  for (int n = 1; n <= count; ++n)
    types.insert(UPARARRRP(input_unit, target, false, activation_mark).type);
  return types;
}

/// Most clusters name their unit. The storage of the uppermost cells belongs to none.
ClusterTarget unit_target(const HUFDATA& huf) {
  // The function keeps a reference to huf and looks up UNITVANI, so the unit flags must have been
  // read before any parameter is.
  return {"UNIT: ", [&huf](InputLine& line, const std::string& type) {
            if (type == "SYTP") {
              // The word must still be taken, so that the rest of the line is read from the right
              // place. The 1 merely stands in for a unit number.
              next_word(line);
              return 1;
            }
            const int number = next_unit(line, huf, false);
            const bool has_ratio = huf.units[std::size_t(number - 1)].UNITVANI != 0;
            // The unit's flag decides what the values mean, not the type of the parameter. The two
            // disagree if a unit with a ratio gets VK or one without gets VANI, and then the run
            // goes on with a warning.
            if (type == (has_ratio ? "VK" : "VANI"))
              list_warning(" WARNING: THE FLAG OF THIS UNIT MAKES THE PARAMETER'S VALUES ",
                           has_ratio ? "RATIOS OF HORIZONTAL TO VERTICAL CONDUCTIVITY"
                                     : "VERTICAL CONDUCTIVITIES");
            return number;
          }};
}

void check_storage(const GRIDDATA& grid, const ParameterTypes& types) {
  const bool transient = grid.ITRANSIENT != 0;
  const bool convertible = follows_head(grid);
  const bool SS = types.count("SS") != 0, SY = types.count("SY") != 0,
             SYTP = types.count("SYTP") != 0;
  const auto stop = [](std::string_view text, std::string_view rest) {
    list_line();
    stop_run("  ", text, rest);
  };
  // SYTP does not count here: a transient model that has nothing but SYTP parameters stops, even
  // if its layers are confined.
  if (transient && !SS && !SY)
    stop("Simulation is transient and no storage parameters are ",
         "defined in the HUF Package (STOP GWF2HUF7RPGD)");
  if (!transient && (SS || SY))
    stop("Simulation is steady state and storage parameters are",
         " defined in the HUF Package (STOP GWF2HUF7RPGD)");
  // A convertible layer needs SS while it is full and SY once it has a water table, so one of them
  // is not enough.
  if (transient && convertible && !(SS && SY))
    stop("Simulation is transient and has convertible ",
         "layers and only one storage parameter is defined in the HUF Package (STOP GWF2HUF7RPGD)");
  if (convertible && SYTP) {
    list_line();
    list_line();
    list_line("   Simulation has SYTP parameter(s) defined but has a ",
              "convertible layer.  SYTP will be disregarded (GWF2HUF7RPGD)");
  }
  if (!transient && SYTP)
    stop("Simulation is steady state and SYTP parameter(s) are",
         " defined in the HUF Package (STOP GWF2HUF7RPGD)");
  // After the checks above, this is reached by a model of confined layers that defines SY alone,
  // which none of them uses.
  if (transient && !convertible && !SS && !SYTP)
    list_warning("   WARNING: NOTHING STORES WATER. All layers are confined, ",
                 "and their storage comes from SS or SYTP parameters only");
}

// --- The files of the added capabilities ---

void GWF2HUF7LVDA1RPGD(const AddedFile& file, const GRIDDATA& grid, HUFDATA& huf, FLOWDATA& flow) {
  if (!grid.active(LVDA)) return;
  list_section("LVDA1 -- LVDA CAPABILITY");
  const ClusterTarget target{"LAYER: ", [&grid](InputLine& line, const std::string&) {
                               // A missing number becomes 0 and is refused together with those
                               // outside 1 to NLAYS.
                               const int layer = next_integer_if_any(line).value_or(0);
                               if (layer < 1 || layer > grid.NLAYS)
                                 bad_input(line, "AN LVDA CLUSTER NAMES NO LAYER OF THE GRID");
                               return layer;
                             }};
  read_parameters(grid.unit_of(LVDA), file.parameters, {"LVDA"}, "LVDA capability", target, -1);
  // The angles come from the parameters just read. The transmissivities are merely given their
  // size here, and SGWF2HUF7SP fills them from iteration 0 on.
  build_angles(grid, huf.lvda);
  for (Array3<float>* component : {&huf.lvda.TXX, &huf.lvda.TXY, &huf.lvda.TYY})
    component->allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  flow.cross_right.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  flow.cross_front.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
}

void GWF2HUF7KDEP1RPGD(const AddedFile& file, const GRIDDATA& grid, HUFDATA& huf) {
  if (!grid.active(KDEP)) return;
  list_section("KDEP1 -- KDEP CAPABILITY");
  huf.GROUNDSURF.allocate(grid.NCOLS, grid.NROWS);
  // The surface stands in the file between the header and the parameters, so it has to be read
  // first.
  if (file.reads_surface) {
    list_line(" Reading ground surface");
    UREADR2D(huf.GROUNDSURF, "GROUND SURFACE          ", 0, grid.unit_of(KDEP));
  } else {
    list_line(" Transferring ground surface from TOP");
    const View2<const float> top = grid.top(1);
    std::copy(top.begin(), top.end(), huf.GROUNDSURF.begin());
  }
  read_parameters(grid.unit_of(KDEP), file.parameters, {"KDEP"}, "KDEP capability",
                  unit_target(huf), -1);
}

// --- What stays for the whole run ---

/// Vertical conductivity and storage of the cells follow from their whole thickness.
void form_lasting_properties(const GRIDDATA& grid, HUFDATA& huf) {
  Span span(grid.NCOLS);
  std::vector<double> sum(span.from);
  for (int k = 1; k <= grid.NLAYS; ++k)
    for (int r = 1; r <= grid.NROWS; ++r) {
      const View1<const float> top = grid.top(k).slice(r), bottom = grid.bottom(k).slice(r);
      std::copy(bottom.begin(), bottom.end(), span.from.begin());
      std::copy(top.begin(), top.end(), span.to.begin());
      sum_units(huf, &HydrogeologicUnit::resistivity, r, span, sum);
      for (int c = 1; c <= grid.NCOLS; ++c) {
        const double resistance = sum[std::size_t(c - 1)];
        // A resistance of 0 means that no unit lies in the cell, and one at the limit that a unit
        // closes it. Both give 0. Else, a thickness of 4 with conductivity 2 and one of 6 with 0.5
        // resist by 2 + 12 = 14, and VK is 10 / 14, about 0.71.
        const bool open = resistance > 0 && resistance < NO_WAY_THROUGH;
        huf.VK(c, r, k) = open ? float(double(top(c) - bottom(c)) / resistance) : 0;
      }
      if (grid.ITRANSIENT == 0) continue;
      // The sum of SS times thickness is storage for a unit of area. GWF2HUF7RPGD multiplies it by
      // the area of the cell at its end.
      sum_units(huf, &HydrogeologicUnit::SS, r, span, sum);
      std::transform(sum.begin(), sum.end(), huf.PRIMSTOR.slice(k).slice(r).begin(),
                     [](double storage) { return float(storage); });
    }
}

}  // namespace

void GWF2HUF7RPGD(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  HUFDATA& huf = create<HUFDATA>(GRIDNUM);
  FLOWDATA& flow = create<FLOWDATA>(GRIDNUM);
  const int unit = grid.unit_of(ZAR2);
  list_package("ZAR2 -- HYDROGEOLOGIC-UNIT FLOW PACKAGE, VERSION 7.0, 05/05/2005", unit);
  const Counts counts = read_header(unit, select<BASDATA>(GRIDNUM), flow, huf);
  const AddedFile lvda = read_added_header(
      grid, LVDA,
      "LVDA1 -- MODEL-LAYER VARIABLE-DIRECTION  HORIZONTAL ANISOTROPY CAPABILITY,  VERSION 7.0, "
      "05/05/2005");
  const AddedFile kdep = read_added_header(
      grid, KDEP, "KDEP1 -- HYDRAULIC CONDUCTIVITY DEPTH-DECAY   VERSION 7.0, 05/05/2005");

  const Array1<int> LAYWT = read_layer_flags(unit, grid);
  read_wetting_thresholds(unit, grid, LAYWT, flow, huf);
  huf.units.resize(std::size_t(counts.units));
  SGWF2HUF7UNITS(unit, grid, huf);
  // This must come before the parameters, whose clusters are checked against the UNITVANI of their
  // units.
  read_unit_flags(unit, huf);
  const ParameterTypes types =
      read_parameters(unit, counts.parameters, {"HK", "HANI", "VK", "VANI", "SS", "SY", "SYTP"},
                      "HUF Package", unit_target(huf), 0);
  check_storage(grid, types);
  read_print_codes(unit, grid, huf);
  GWF2HUF7LVDA1RPGD(lvda, grid, huf, flow);
  GWF2HUF7KDEP1RPGD(kdep, grid, huf);

  // What is left in a file can be judged only now that the parameters of all three have been read.
  for (const FileType type : {ZAR2, LVDA, KDEP})
    if (grid.active(type)) warn_of_rest(grid.unit_of(type));

  // The arrays get their size before describe_layers, which takes slices of them.
  for (Array3<float>* property : {&huf.HKLAY, &huf.HANI, &huf.VK})
    property->allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  if (grid.ITRANSIENT != 0) huf.PRIMSTOR.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  // The properties of the units rest on the parameters, and the sums on the properties. Both must
  // be ready before form_lasting_properties adds up the units in the cells.
  build_unit_properties(grid, huf);
  huf.sums = sums_of_units(grid, huf);
  describe_layers(grid, huf, LAYWT, flow);
  form_lasting_properties(grid, huf);
  // Iteration 0 forms the conductances of all layers as if they were full. For a layer that does
  // not follow the head, the horizontal ones are not formed again.
  SGWF2HUF7SP({0, 0, 0}, grid, huf, flow);
  if (grid.ITRANSIENT == 0) return;
  // The replaced values must be in place before the next line, so that they are multiplied by the
  // area like the others. If a layer is convertible, SYTP has no effect, as the listing has said
  // by then.
  if (types.count("SYTP") != 0 && !follows_head(grid)) replace_top_storage(grid, huf.PRIMSTOR);
  // This works through the views on huf.PRIMSTOR and changes it in place, so a second pass would
  // count the area twice.
  for (FlowLayer& layer : flow.layers) multiply_by_area(grid, layer.storage);
  huf.without_yield = cells_without_yield(grid, huf, flow);
}
