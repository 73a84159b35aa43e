// Stresses, storages and compaction of the package SWT. Beds take a rising stress as they take a
// falling head: the law of their storage counts stresses downwards.

#include "subsidence/gwf2swt7.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "solvers/for_packages.hpp"
#include "subsidence/bed_stress.hpp"
#include "subsidence/interbed_input.hpp"
#include "subsidence/interbeds.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"

namespace {

/// Adds up the weight of the ground from the surface down to the bottom of this layer. Columns go
/// in groups that stay in the processor's cache from one layer to the next.
void add_weights(SWTDATA& swt, const GRIDDATA& grid, int last_layer) {
  constexpr std::ptrdiff_t GROUP = 1024;
  const float *const moist = swt.WTMOISTSG.data(), *const saturated = swt.WTSATSG.data();
  const std::ptrdiff_t columns = swt.WTSATSG.size();
  for (std::ptrdiff_t first = 0; first < columns; first += GROUP) {
    const std::ptrdiff_t last = std::min(first + GROUP, columns);
    for (int k = 1; k <= last_layer; ++k) {
      const BedCells cells(grid, k);
      const double* const above = swt.WTGEOSTR.slice(k - 1).data();
      double* const below = swt.WTGEOSTR.slice(k).data();
      for (std::ptrdiff_t i = first; i < last; ++i)
        below[i] = above[i] + cells[i].weight(double(moist[i]), double(saturated[i]));
    }
  }
}

/// A fault that ends the run, told for the first cell that has it.
class FaultyCells {
 public:
  template <class... Pieces>
  void note(const GRIDDATA& grid, int cell, double stress, const Pieces&... fault) {
    if (++count_ == 1)
      first_ = joined(fault..., "\n STRESS = ", general(stress, 5),
                      ", HEAD = ", general(grid.HNEW.flat()(cell), 5));
  }
  void stop_if_any() const {
    if (count_ == 1) stop_run(first_);
    if (count_ > 1)
      stop_run(first_, "\n THE SAME HOLDS FOR ", integer(count_ - 1), " FURTHER CELLS");
  }

 private:
  int count_ = 0;
  std::string first_;
};

void note_negative_stress(const GRIDDATA& grid, int number, double stress, FaultyCells& negative) {
  const Cell cell = grid.cell_at(number);
  negative.note(grid, number, stress,
                "NEGATIVE EFFECTIVE STRESS VALUE AT (ROW,COL,LAY):", integer(cell.row, 5),
                integer(cell.column, 5), integer(cell.layer, 5),
                "\n   ABORTING...\n THE WATER PRESSES HARDER THAN THE GROUND ABOVE IT WEIGHS");
}

/// What turns the coefficients of a cell's beds into storages: their wet part, if only that counts,
/// by the stress at their centre when the step began.
double storage_factor(bool only_wet_part, const BedCell& cell, double stress, double saturated) {
  const double part = only_wet_part ? cell.wet_part() : 1;
  return part / cell.centre_stress(stress, saturated);
}

/// What a bed with these storages puts into its cell's equation under a weight.
BoundaryTerm bed_term(double elastic, double virgin, const BedCell& cell, double weight,
                      double stress_before, double greatest_stress, double per_time) {
  return bed_storage(elastic, virgin, -stress_before, -cell.stress(weight), -greatest_stress)
      .term(cell.head_at(stress_before, weight), per_time);
}

void formulate_system(SWTDATA& swt, GRIDDATA& grid, int system, double DELT) {
  const int layer = swt.WTSYSLAY(system);
  const BedCells cells(grid, layer);
  const float* const elastic = swt.WTELCOEF.slice(system).data();
  const float* const virgin = swt.WTINCOEF.slice(system).data();
  const float* const saturated = swt.WTSATSG.data();
  const double* const weight = swt.WTGEOSTR.slice(layer).data();
  const double* const before = swt.WTEFFOLD.slice(layer).data();
  const double* const greatest = swt.WTPCSTR.slice(layer).data();
  double* const factor = swt.storage_factors.slice(system).data();
  BoundaryTerm* const terms = swt.terms.slice(system).data();
  double* const CELLDIAG = grid.CELLDIAG.slice(layer).data();
  double* const CELLRHS = grid.CELLRHS.slice(layer).data();
  const double per_time = 1 / DELT;
  const bool only_wet_part = swt.WTTHKOPT > 0;
  const std::ptrdiff_t columns = swt.WTSATSG.size();
  for (std::ptrdiff_t i = 0; i < columns; ++i) {
    const BedCell cell = cells[i];
    const double f = storage_factor(only_wet_part, cell, before[i], double(saturated[i]));
    const bool has_beds = elastic[i] + virgin[i] != 0, has_variable_head = cells.status(i) > 0;
    factor[i] = (has_beds & has_variable_head) ? f : 0;
    const BoundaryTerm term = bed_term(elastic[i] * factor[i], virgin[i] * factor[i], cell,
                                       weight[i], before[i], greatest[i], per_time);
    CELLRHS[i] -= term.inflow;
    CELLDIAG[i] -= term.conductance;
    terms[i] = term;
  }
}

/// Compares what the beds of a system put into the equations with what they would put in now, under
/// these weights above the bottom of their layer.
void compare_system(const SWTDATA& swt, const GRIDDATA& grid, int system, const double* weight,
                    double DELT, BedsAtRest& rest) {
  const int layer = swt.WTSYSLAY(system);
  const BedCells cells(grid, layer);
  const std::ptrdiff_t columns = swt.WTSATSG.size();
  for (std::ptrdiff_t i = 0; i < columns; ++i) {
    const double factor = swt.storage_factors.slice(system).data()[i];
    if (factor == 0) continue;
    const BoundaryTerm now =
        bed_term(swt.WTELCOEF.slice(system).data()[i] * factor,
                 swt.WTINCOEF.slice(system).data()[i] * factor, cells[i], weight[i],
                 swt.WTEFFOLD.slice(layer).data()[i], swt.WTPCSTR.slice(layer).data()[i], 1 / DELT);
    const int cell = int((layer - 1) * columns + i) + 1;
    rest.compare(cell, swt.terms.slice(system).data()[i], now);
  }
}

/// Compacts the beds by the water that they have released. The load and the storages are those of
/// the last cell equations.
void finish_system(SWTDATA& swt, const GRIDDATA& grid, int system, double DELT,
                   FlowReport& report) {
  const int layer = swt.WTSYSLAY(system);
  const BedCells cells(grid, layer);
  std::ptrdiff_t i = 0;
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column, ++i) {
      if (cells.status(i) <= 0) continue;
      const double factor = swt.storage_factors(column, row, system);
      const Release released = release(
          double(swt.WTELCOEF(column, row, system)) * factor,
          double(swt.WTINCOEF(column, row, system)) * factor, -swt.WTEFFOLD(column, row, layer),
          -cells[i].stress(swt.WTGEOSTR(column, row, layer)), -swt.WTPCSTR(column, row, layer));
      const double compaction = released.total / grid.area(column, row);
      swt.WTSYSCOMP(column, row, system) += compaction;
      double& thickness = swt.WTIBTHK(column, row, system);
      if (swt.WTVOIDOPT > 0 && thickness > 0) {
        const double strain = -compaction / thickness;
        double& void_ratio = swt.WTVOID(column, row, system);
        void_ratio += strain * (1 + void_ratio);
        thickness -= compaction;
      }
      report.add(grid.cell_number({layer, row, column}), released.total / DELT);
    }
}

/// Takes a layer's stresses under the weights that are known.
void take_layer_stresses(SWTDATA& swt, const GRIDDATA& grid, int layer, FaultyCells& negative) {
  const std::ptrdiff_t columns = swt.WTSATSG.size(), first = (layer - 1) * columns;
  const BedCells cells(grid, layer);
  const double* const weight = swt.WTGEOSTR.slice(layer).data();
  double* const stress = swt.WTEFFOLD.slice(layer).data();
  for (std::ptrdiff_t i = 0; i < columns; ++i) {
    stress[i] = cells[i].stress(weight[i]);
    if (stress[i] < 0 && cells.status(i) != 0)
      note_negative_stress(grid, int(first + i) + 1, stress[i], negative);
  }
}

void raise_greatest_stresses(SWTDATA& swt, const GRIDDATA& grid) {
  for (std::ptrdiff_t i = 0; i < swt.WTPCSTR.size(); ++i) {
    double& greatest = swt.WTPCSTR.data()[i];
    if (grid.IBOUND.data()[i] > 0) greatest = std::max(greatest, swt.WTEFFOLD.data()[i]);
  }
}

/// The deepest layer with beds: the cell equations need no weights below it.
int last_layer(const SWTDATA& swt) {
  return *std::max_element(swt.WTSYSLAY.begin(), swt.WTSYSLAY.end());
}

/// Ends a time step. The beds have compacted under the weights of the last cell equations: what
/// these lack is left for the next step, or a slow decline would lose it time and again.
void take_stresses_of_step(SWTDATA& swt, const GRIDDATA& grid) {
  const int last = last_layer(swt);
  FaultyCells negative;
  for (int k = 1; k <= last; ++k) take_layer_stresses(swt, grid, k, negative);
  add_weights(swt, grid, grid.NLAYS);
  for (int k = last + 1; k <= grid.NLAYS; ++k) take_layer_stresses(swt, grid, k, negative);
  negative.stop_if_any();
}

}  // namespace

void take_new_stresses(SWTDATA& swt, const GRIDDATA& grid) {
  add_weights(swt, grid, grid.NLAYS);
  FaultyCells negative;
  for (int k = 1; k <= grid.NLAYS; ++k) take_layer_stresses(swt, grid, k, negative);
  negative.stop_if_any();
}

void check_storages(const SWTDATA& swt, const GRIDDATA& grid) {
  SwappedStorages swapped;
  for (int s = 1; s <= swt.WTSYSLAY.size(); ++s) {
    const int layer = swt.WTSYSLAY(s);
    const BedCells cells(grid, layer);
    FaultyCells faulty;
    for (std::ptrdiff_t i = 0; i < swt.WTSATSG.size(); ++i) {
      const double elastic = double(swt.WTELCOEF.slice(s).data()[i]);
      const double virgin = double(swt.WTINCOEF.slice(s).data()[i]);
      if (cells.status(i) <= 0 || (elastic == 0 && virgin == 0)) continue;
      const double stress = swt.WTEFFOLD.slice(layer).data()[i];
      const auto saturated = double(swt.WTSATSG.data()[i]);
      const double factor = storage_factor(swt.WTTHKOPT > 0, cells[i], stress, saturated);
      const auto is_sound = [factor](double coefficient) {
        return coefficient * factor >= 0 && std::isfinite(coefficient * factor);
      };
      const int cell = (layer - 1) * int(swt.WTSATSG.size()) + int(i) + 1;
      swapped.note(cell, elastic, virgin);
      if (is_sound(elastic) && is_sound(virgin)) continue;
      faulty.note(grid, cell, cells[i].centre_stress(stress, saturated), "THE INTERBEDS OF SYSTEM ",
                  integer(s), " HAVE NO POSSIBLE STORAGE IN ", cell_text(grid, cell),
                  ": CHECK THEIR THICKNESS, VOID RATIO AND INDICES AND THE STRESS AT THEIR CENTRE");
    }
    faulty.stop_if_any();
  }
  swapped.warn();
}

void GWF2SWT7RP(int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SWTDATA& swt = select<SWTDATA>(GRIDNUM);
  if (!starts_after_steady_period(grid, KPERIOD)) return;
  start_stresses(swt, grid, "after the initial steady-state stress period:");
  keep_start(swt, grid);
}

void GWF2SWT7FORM(int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SWTDATA& swt = select<SWTDATA>(GRIDNUM);
  if (grid.SSFLAG(KPERIOD) != 0) return;
  add_weights(swt, grid, last_layer(swt));
  for (int s = 1; s <= swt.WTSYSLAY.size(); ++s)
    formulate_system(swt, grid, s, double(select<BASDATA>(GRIDNUM).DELT));
  equations_have_changed();
}

// The load follows the heads an iteration late.
Imbalance GWF2SWT7IMBALANCE(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const SWTDATA& swt = select<SWTDATA>(GRIDNUM);
  if (grid.SSFLAG(KPERIOD) != 0) return {};
  const double DELT = double(select<BASDATA>(GRIDNUM).DELT);
  BedsAtRest rest(GRIDNUM);
  std::vector<double> weight(swt.WTGEOSTR.slice(0).begin(), swt.WTGEOSTR.slice(0).end());
  for (int k = 1; k <= last_layer(swt); ++k) {
    const BedCells cells(grid, k);
    for (std::size_t i = 0; i < weight.size(); ++i)
      weight[i] += cells[std::ptrdiff_t(i)].weight(double(swt.WTMOISTSG.data()[i]),
                                                   double(swt.WTSATSG.data()[i]));
    for (int s = 1; s <= swt.WTSYSLAY.size(); ++s)
      if (swt.WTSYSLAY(s) == k) compare_system(swt, grid, s, weight.data(), DELT, rest);
  }
  return rest.result();
}

void GWF2SWT7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SWTDATA& swt = select<SWTDATA>(GRIDNUM);
  const bool transient = grid.SSFLAG(KPERIOD) == 0;
  FlowReport report("INTERBED STORAGE", std::max(swt.WTCBCUNIT, 0), KSTEP, KPERIOD,
                    CompactForm::array);
  for (int s = 1; transient && s <= swt.WTSYSLAY.size(); ++s)
    finish_system(swt, grid, s, double(select<BASDATA>(GRIDNUM).DELT), report);
  report.save_array();
  report.book();
  if (transient)
    take_stresses_of_step(swt, grid);
  else
    take_new_stresses(swt, grid);
  raise_greatest_stresses(swt, grid);
  if (transient) check_storages(swt, grid);
}
