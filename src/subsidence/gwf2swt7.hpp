// Compaction under a load that changes with the water table. The stress that the beds bear is the
// weight above them less the pressure of the water. They give up water as it rises: elastically up
// to the greatest one so far, and much more beyond that, both in proportion to its logarithm.
//
// Stresses are heights of water in the length unit of the model, so that heads add to them.
#pragma once

#include <string_view>
#include <vector>

#include "subsidence/output_plan.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/griddata.hpp"
#include "utilities/imbalance.hpp"

/// Whether and how the listing shows an array that the package calculates at the start.
struct StartPrint {
  int wanted = 0;      ///< above 0 to print it
  int print_code = 0;  ///< negative for the strip layout
};

struct SWTDATA {
  int WTCBCUNIT = 0;  ///< unit of the cell-by-cell records
  int WTTHKOPT = 0;   ///< above 0: only beds below the water table give up water
  int WTVOIDOPT = 0;  ///< above 0: thickness and void ratio follow the compaction
  int WTPCOPT = 0;   ///< not 0: preconsolidation stresses are read as offsets from the first stress
  int WTIDXOPT = 0;  ///< not 0: specific storages are read, otherwise compression indices
  StartPrint WTCENPRT, WTGEOPRT, WTEFFPRT, WTPCPRT, WTEQVPRT;

  // By system, and by column, row and system:
  Array1<int> WTSYSLAY;      ///< layer of the model
  Array3<double> WTIBTHK;    ///< thickness of the beds
  Array3<double> WTVOID;     ///< void ratio
  Array3<double> WTSYSCOMP;  ///< compaction since the start
  Array3<float> WTELCOEF;    ///< as read; from the start on the elastic storage of the cell's beds
                             ///< times the stress at their centre
  Array3<float> WTINCOEF;    ///< the same for stresses beyond the greatest so far
  // Of the last cell equations:
  Array3<double> storage_factors;  ///< that make storages of these two
  Array3<BoundaryTerm> terms;      ///< what the beds put in

  // By column, row and layer:
  Array3<double> WTPCSTR;   ///< preconsolidation stress: the greatest so far at the layer's bottom
  Array3<double> WTEFFOLD;  ///< stress there at the start of the time step
  Array3<double> WTGEOSTR;  ///< weight above the bottom; that of index 0 lies on the land surface
  Array3<float> WTPCOFF;    ///< offsets of the first preconsolidation stresses, when read
  Array2<float> WTMOISTSG, WTSATSG;  ///< specific gravity above and below the water table

  /// What changes are counted from: the stresses at the start. Empty unless they are asked for.
  Array3<float> WTPCINIT, WTGEOINIT, WTEFFINIT;

  OutputPlan output;
};

void GWF2SWT7AR(int GRIDNUM);
void GWF2SWT7RP(int KPERIOD, int GRIDNUM);
void GWF2SWT7FORM(int KPERIOD, int GRIDNUM);
Imbalance GWF2SWT7IMBALANCE(int KPERIOD, int GRIDNUM);
void GWF2SWT7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
void GWF2SWT7OUTP(int KSTEP, int KPERIOD, int GRIDNUM);

// --- Steps that the package's files share ---

/// Works out the stresses and storages from the heads at the start, and prints them as the file
/// asks; `when` ends the heading.
void start_stresses(SWTDATA& swt, GRIDDATA& grid, std::string_view when);
/// Takes the stresses from the heads: those with which the next time step begins.
void take_new_stresses(SWTDATA& swt, const GRIDDATA& grid);
/// A storage below 0, or none at all, would spoil the solution without telling why.
void check_storages(const SWTDATA& swt, const GRIDDATA& grid);

// A layer's values as they are printed and saved.
void take_centres(const SWTDATA& swt, const GRIDDATA& grid, int layer, View2<float> values);
void take_weights(const SWTDATA& swt, const GRIDDATA& grid, int layer, View2<float> values);
void take_stresses(const SWTDATA& swt, const GRIDDATA& grid, int layer, View2<float> values);
void take_greatest_stresses(const SWTDATA& swt, const GRIDDATA& grid, int layer,
                            View2<float> values);
/// Keeps the stresses at the start, if changes are asked for.
void keep_start(SWTDATA& swt, const GRIDDATA& grid);
std::vector<OutputKind> swt_output_kinds();
inline constexpr int SWT_OUTPUT_FLAGS = 26;
