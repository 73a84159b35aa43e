// The unsaturated zone: rain soaks in as far as the soil and the water table allow, feeds roots on
// its way down and raises the water table when it arrives. What the ground turns away or gives back
// runs off to streams and lakes.
#pragma once

#include <vector>

#include "lakes/gwf2lak7.hpp"
#include "unsaturated/uzf_column.hpp"
#include "unsaturated/uzf_gages.hpp"
#include "utilities/array.hpp"
#include "utilities/griddata.hpp"
#include "utilities/imbalance.hpp"

/// Values of IUZFOPT above 0. Otherwise water reaches the water table at once.
enum SoilOption : int { conductivity_given = 1, conductivity_of_aquifer };

struct UZFDATA {
  int NUZTOP = 0;      ///< which cell of a column receives the water: see ArealOption
  int IUZFOPT = 0;     ///< a SoilOption
  int IUZFRUNOPT = 0;  ///< above 0 when runoff reaches streams and lakes
  int IUZFETOPT = 0;   ///< above 0 when roots take up water; not 0 when the file tells about them
  /// Units of the cell-by-cell records, in full and in compact form. Where it is negative, the
  /// record of evapotranspiration holds that from the soil, too.
  int IUZFCBU1 = 0, IUZFCBU2 = 0;
  int NTRAIL = 1;       ///< waves by which the soil drains when less water enters it
  int NSETS2 = 1;       ///< limits nothing: there are as many waves as it takes
  float SURFDEPTH = 0;  ///< depth of the depressions of land surface

  // By column and row. Lakes and farms read some of them; farms write UZFINFIL and UZFEXCESS.
  Array2<int> IUZFAREA;      ///< 0 outside the unsaturated zone; also the layer of land surface
  Array2<int> IUZFRUNTO;     ///< segment that gets the runoff, or minus a lake; 0 for none
  Array2<float> VKS;         ///< vertical conductivity, and the largest infiltration
  Array2<float> UZFINFIL;    ///< infiltration that is offered, for a unit of area
  Array2<float> UZFEXCESS;   ///< what was more than VKS; a volume, as the next two
  Array2<float> UZFREJECT;   ///< what the water table turned away
  Array2<float> UZFSEEPOUT;  ///< ground water that came out
  Array2<float> UZFETDEM;    ///< potential evapotranspiration
  Array2<float> UZFEXTDEP;   ///< depth to which it reaches
  Array2<float> EXTWC;       ///< water content that it leaves
  Array2<float> LAKESEEP;    ///< seepage from lakes, which takes the place of UZFINFIL under them
  Array2<int> UZFRCHLAY;     ///< layer that receives the column's water

  ColumnStep step{};               ///< the current time step
  std::vector<UzfColumn> columns;  ///< of the unsaturated zone, by columns, then rows
  std::vector<UzfGage> gages;
  SoilWater rates;       ///< of the time step, all columns together
  SoilWater volumes;     ///< since the run began
  double UZFRUNTOT = 0;  ///< runoff of all columns
};

/// The number of the cell that receives a column's water, 0 if it can't.
int receiving_cell(const GRIDDATA& grid, const UZFDATA& uzf, const UzfColumn& column);
/// The one whose water the column's roots drink: a lower one when that cell has drained.
int rooted_cell(const GRIDDATA& grid, const UZFDATA& uzf, const UzfColumn& column);
/// Ends the time step in each column, which then has its flows.
void finish_columns(const GRIDDATA& grid, UZFDATA& uzf, int KPERIOD);

/// What the lakes may see, and where they leave their seepage. Empty without the package.
SoilColumns columns_for_lakes(int GRIDNUM);

/// Switches the package off when its options can't be used.
void GWF2UZF1AR(int GRIDNUM);
void GWF2UZF1RP(int KPERIOD, int GRIDNUM);
void GWF2UZF1FORM(int KPERIOD, int GRIDNUM);
/// Tells whether the columns still take and give what they did in the last iteration.
Imbalance GWF2UZF1IMBALANCE(int GRIDNUM);
void GWF2UZF1BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
