// What the package SWT prints and saves.

#include <algorithm>

#include "subsidence/bed_stress.hpp"
#include "subsidence/gwf2swt7.hpp"
#include "utilities/listing.hpp"

namespace {

/// The kinds of results in the order of the file.
enum Result : int {
  // These values are handed to the output plan as numbers, so they have to keep step with the rows
  // of swt_output_kinds: subsidence is 0 and the first row, centre is 12 and the thirteenth. A
  // kind added in one place has to be added in the other.
  subsidence,
  layer_compaction,
  system_compaction,
  displacement,
  greatest_stress,
  greatest_stress_change,
  weight,
  weight_change,
  stress,
  stress_change,
  void_ratio,
  thickness,
  centre
};

void take_single(View2<const double> from, View2<float> values) {
  std::transform(from.begin(), from.end(), values.begin(), [](double v) { return float(v); });
}

using TakeLayer = void (*)(const SWTDATA&, const GRIDDATA&, int layer, View2<float> values);

/// Every layer, less its values at the start when these are given.
void put_all_layers(const LayerOutput& output, const SWTDATA& swt, GRIDDATA& grid, TakeLayer take) {
  // The first slice of BUFF is scratch space that each layer overwrites, so a layer is printed and
  // saved before the next one is taken. When no output is due, the loop ends before any value is
  // worked out.
  const View2<float> values = grid.BUFF.slice(1);
  for (int k = 1; output.due() && k <= grid.NLAYS; ++k) {
    take(swt, grid, k, values);
    output.print(values, k);
    output.save(values, k);
  }
}

/// The same for the change since the start. Before there is one, nothing has changed.
template <TakeLayer take, Array3<float> SWTDATA::*start>
void take_change(const SWTDATA& swt, const GRIDDATA& grid, int layer, View2<float> values) {
  // The array stays empty until keep_start has run, which is later than usual if the first period
  // is steady. Without this test the subtraction would read from an array that has no values.
  if ((swt.*start).empty()) {
    std::fill(values.begin(), values.end(), 0.0F);
    return;
  }
  // The values now and at the start come from the same function and are both in single precision,
  // so what has not changed gives exactly 0. A stress of 105 now and 100 at the start gives 5.
  take(swt, grid, layer, values);
  std::transform(values.begin(), values.end(), (swt.*start).slice(layer).begin(), values.begin(),
                 std::minus<>());
}

}  // namespace

void take_centres(const SWTDATA&, const GRIDDATA& grid, int layer, View2<float> values) {
  const BedCells cells(grid, layer);
  for (std::ptrdiff_t i = 0; i < values.size(); ++i) values.data()[i] = float(cells[i].centre());
}

void take_weights(const SWTDATA& swt, const GRIDDATA&, int layer, View2<float> values) {
  take_single(swt.WTGEOSTR.slice(layer), values);
}

void take_stresses(const SWTDATA& swt, const GRIDDATA& grid, int layer, View2<float> values) {
  const int* const IBOUND = grid.IBOUND.slice(layer).data();
  const double* const stresses = swt.WTEFFOLD.slice(layer).data();
  // Only cells without flow show 0. Those with a fixed head, where IBOUND is below 0, show their
  // stress like active ones.
  for (std::ptrdiff_t i = 0; i < values.size(); ++i)
    values.data()[i] = IBOUND[i] == 0 ? 0.0F : float(stresses[i]);
}

void take_greatest_stresses(const SWTDATA& swt, const GRIDDATA&, int layer, View2<float> values) {
  take_single(swt.WTPCSTR.slice(layer), values);
}

void keep_start(SWTDATA& swt, const GRIDDATA& grid) {
  const auto keep = [&](Result change, Array3<float>& start, TakeLayer take) {
    // A start array takes up as much room as the whole grid, so it is allocated only if its change
    // is put at some time. This needs the output records to be known, and the stresses to be still
    // those of the start.
    if (!swt.output.ever_puts(change)) return;
    start.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
    for (int k = 1; k <= grid.NLAYS; ++k) take(swt, grid, k, start.slice(k));
  };
  keep(greatest_stress_change, swt.WTPCINIT, take_greatest_stresses);
  keep(weight_change, swt.WTGEOINIT, take_weights);
  keep(stress_change, swt.WTEFFINIT, take_stresses);
}

std::vector<OutputKind> swt_output_kinds() {
  // The rows follow the order of Result. The numbers at their ends rise by two from 1 to 25, and
  // SWT_OUTPUT_FLAGS is 26, so a further row concerns that constant as well.
  return {{"SUBSIDENCE", "SUBSIDENCE", 1},
          {"COMPACTION BY LAYER", "COMPACTION BY LAYER", 3},
          {"COMPACTION BY SYSTEM", "COMPACTION BY SYSTEM", 5},
          {"VERTICAL DISPLACEMENT", "VERTICAL DISPLACEMENT", 7},
          {"PRECONSOLIDATION STRESS", "PRECONSOLIDATION STRESS", 9},
          {"CHANGE IN PRECON STRESS", "CHANGE IN PRECONSOL STRESS", 11},
          {"GEOSTATIC STRESS", "GEOSTATIC STRESS", 13},
          {"CHNGE IN GEOSTATIC STRS", "CHANGE IN GEOSTATIC STRESS", 15},
          {"EFFECTIVE STRESS", "EFFECTIVE STRESS", 17},
          {"CHANGE IN EFF. STRESS", "CHANGE IN EFFECTIVE STRESS", 19},
          {"VOID RATIO", "VOID RATIO", 21},
          {"THICKNESS", "THICKNESS", 23},
          {"CENTER ELEVATION", "CENTER ELEVATION", 25}};
}

void GWF2SWT7OUTP(int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const SWTDATA& swt = select<SWTDATA>(GRIDNUM);
  const StepTime time = step_time(select<BASDATA>(GRIDNUM), KSTEP, KPERIOD);
  const auto output = [&](Result kind, std::string_view text) {
    return swt.output.output(kind, text, time);
  };
  const auto put_beds = [&](Result kind, std::string_view text, const Array3<double>& values) {
    put_systems(output(kind, text), by_system(swt.WTSYSLAY, values), " OF SUBWT INTERBEDS:");
  };
  const auto put_stresses = [&](Result kind, std::string_view text, TakeLayer take) {
    put_all_layers(output(kind, text), swt, grid, take);
  };
  // Files that several kinds share have them in this order.
  const SystemResults compaction = by_system(swt.WTSYSLAY, swt.WTSYSCOMP);
  const LayerOutput sum = output(subsidence, "      SUBSIDENCE");
  // The explanation belongs to the printed array alone, so it is left out when the sum is only
  // saved. Three systems with compactions of 0.1, 0.2 and 0.3 in a cell give a subsidence of 0.6.
  if (sum.prints)
    list_line(
        " The following subsidence array is the sum of compaction values for all systems of "
        "interbeds:");
  put_sum(sum, compaction);
  // The systems go before the layers here, though Result has them the other way round. Changing
  // the calls to the order of Result would change the order of records in a file that both share.
  put_beds(system_compaction, "SYSTM COMPACTION", swt.WTSYSCOMP);
  put_layer_sums(output(layer_compaction, "LAYER COMPACTION"), compaction);
  put_sums_from_base(output(displacement, "  Z DISPLACEMENT"), compaction);
  put_stresses(greatest_stress, "PRECONSOL STRESS", take_greatest_stresses);
  // TakeLayer is a plain function pointer and can carry no data, so the function and its start
  // array are bound as template arguments. The two have to match, or one quantity would be
  // subtracted from another.
  put_stresses(greatest_stress_change, "CHANGE IN PCSTRS",
               take_change<take_greatest_stresses, &SWTDATA::WTPCINIT>);
  put_stresses(weight, "GEOSTATIC STRESS", take_weights);
  put_stresses(weight_change, "CHANGE IN G-STRS", take_change<take_weights, &SWTDATA::WTGEOINIT>);
  put_stresses(stress, "EFFECTIVE STRESS", take_stresses);
  put_stresses(stress_change, "CHANGE IN EFF-ST", take_change<take_stresses, &SWTDATA::WTEFFINIT>);
  // Void ratio and thickness belong to the beds and not to the cell, so they go out by system,
  // like the compaction.
  put_beds(void_ratio, "      VOID RATIO", swt.WTVOID);
  put_beds(thickness, "       THICKNESS", swt.WTIBTHK);
  put_stresses(centre, "CENTER ELEVATION", take_centres);
}
