// What the package SWT works out from the heads at the start.

#include <algorithm>

#include "subsidence/bed_stress.hpp"
#include "subsidence/gwf2swt7.hpp"
#include "subsidence/interbeds.hpp"
#include "utilities/listing.hpp"

namespace {

/// Compression indices count by decimal logarithms.
constexpr double LOG10_E = 0.4342942;

/// A starting head below the bottom of a cell that can dry is no suction: it may be any number.
void drain_to_bottom(SWTDATA& swt, const GRIDDATA& grid) {
  for (int k = 1; k <= grid.NLAYS; ++k) {
    if (grid.LAYTHEAD(k) <= 0) continue;
    const View2<double> stress = swt.WTEFFOLD.slice(k);
    std::transform(stress.begin(), stress.end(), swt.WTGEOSTR.slice(k).begin(), stress.begin(),
                   [](double bears, double weight) { return std::min(bears, weight); });
  }
}

/// The beds have borne the stress at the start, without water where a dry cell may fill. An offset
/// below 0 would squeeze them without any cause.
void start_greatest_stresses(SWTDATA& swt, const GRIDDATA& grid) {
  const std::ptrdiff_t columns = swt.WTSATSG.size();
  for (std::ptrdiff_t i = 0; i < swt.WTPCSTR.size(); ++i) {
    const int layer = int(i / columns) + 1, status = grid.IBOUND.data()[i];
    const double offset = swt.WTPCOPT != 0 ? std::max(double(swt.WTPCOFF.data()[i]), 0.0) : 0;
    double& greatest = swt.WTPCSTR.data()[i];
    if (swt.WTPCOPT != 0) greatest = 0;
    if (status > 0 || (status == 0 && may_fill(layer, i % columns)))
      greatest = std::max(greatest, swt.WTEFFOLD.data()[i] + offset);
  }
}

/// Calls action(place, area, stress) for each cell of a system. The stress is that at the beds'
/// centre, times 1 + void ratio: it makes a coefficient of a specific storage.
template <class Action>
void for_each_cell(const SWTDATA& swt, const GRIDDATA& grid, int system, Action action) {
  const int layer = swt.WTSYSLAY(system);
  const BedCells cells(grid, layer);
  std::ptrdiff_t i = 0;
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column, ++i)
      action(i, grid.area(column, row),
             cells[i].centre_stress(swt.WTEFFOLD(column, row, layer),
                                    double(swt.WTSATSG(column, row))) *
                 (1 + swt.WTVOID(column, row, system)));
}

/// Makes coefficients of cells from the specific storages or compression indices of their beds.
void convert_coefficients(SWTDATA& swt, const GRIDDATA& grid) {
  for (int s = 1; s <= swt.WTSYSLAY.size(); ++s)
    for_each_cell(swt, grid, s, [&](std::ptrdiff_t i, double area, double stress) {
      const double factor = area * (swt.WTIDXOPT != 0 ? stress : LOG10_E);
      for (Array3<float>* coefficients : {&swt.WTELCOEF, &swt.WTINCOEF}) {
        float& coefficient = coefficients->slice(s).data()[i];
        coefficient = float(double(coefficient) * factor);
      }
    });
}

/// Beds shrink with their void ratio: the thickness of the grains alone stays, and goes into the
/// coefficients.
void count_grains(SWTDATA& swt) {
  for (std::ptrdiff_t i = 0; i < swt.WTIBTHK.size(); ++i) {
    const double thickness = swt.WTIBTHK.data()[i];
    const double grains = thickness == 0 ? 0 : thickness / (1 + swt.WTVOID.data()[i]);
    for (Array3<float>* coefficients : {&swt.WTELCOEF, &swt.WTINCOEF})
      coefficients->data()[i] = float(double(coefficients->data()[i]) * grains);
  }
}

/// Prints the compression indices that belong to the specific storages that were read, or the other
/// way round.
void print_equivalents(const SWTDATA& swt, GRIDDATA& grid) {
  const View2<float> values = grid.BUFF.slice(1);
  const auto print = [&](int s, const Array3<float>& coefficients, std::string_view text) {
    const int layer = swt.WTSYSLAY(s);
    for_each_cell(swt, grid, s, [&](std::ptrdiff_t i, double area, double stress) {
      const double factor = area * (swt.WTIDXOPT != 0 ? LOG10_E : stress);
      const bool has_flow = grid.IBOUND.slice(layer).data()[i] != 0;
      values.data()[i] = has_flow ? float(double(coefficients.slice(s).data()[i]) / factor) : 0.0F;
    });
    list_line(" The following array is for system", integer(s, 4), " of compressible interbeds:");
    print_layer(values, text, 1, 1, layer, swt.WTEQVPRT.print_code);
  };
  for (int s = 1; s <= swt.WTSYSLAY.size(); ++s) {
    print(s, swt.WTELCOEF, swt.WTIDXOPT != 0 ? "   EQUIVALENT Cr" : " EQUIVALENT Sske");
    print(s, swt.WTINCOEF, swt.WTIDXOPT != 0 ? "   EQUIVALENT Cc" : " EQUIVALENT Sskv");
  }
}

void print_start(const SWTDATA& swt, GRIDDATA& grid, std::string_view when) {
  const View2<float> values = grid.BUFF.slice(1);
  const auto print = [&](const StartPrint& how, std::string_view text, auto take) {
    for (int k = 1; how.wanted > 0 && k <= grid.NLAYS; ++k) {
      take(swt, grid, k, values);
      list_line();
      list_line(" The following is a calculated (or recalculated) SUB-WT array ", when);
      print_layer(values, text, 1, 1, k, how.print_code);
    }
  };
  print(swt.WTCENPRT, "CENTER ELEVATION", take_centres);
  print(swt.WTGEOPRT, "GEOSTATIC STRESS", take_weights);
  print(swt.WTEFFPRT, "EFFECTIVE STRESS", take_stresses);
  print(swt.WTPCPRT, "PRECONSOL STRESS", take_greatest_stresses);
  if (swt.WTEQVPRT.wanted > 0) print_equivalents(swt, grid);
}

}  // namespace

void start_stresses(SWTDATA& swt, GRIDDATA& grid, std::string_view when) {
  take_new_stresses(swt, grid);
  drain_to_bottom(swt, grid);
  start_greatest_stresses(swt, grid);
  convert_coefficients(swt, grid);
  print_start(swt, grid, when);
  count_grains(swt);
  check_storages(swt, grid);
}
