// The hydrogeologic-unit flow package. It knows the aquifer as units of sand, clay or gravel, each
// with a top and a thickness of its own, whatever the model's layers are. What a cell conducts and
// stores is summed up over the parts of the units that lie in it.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "flow/flowdata.hpp"
#include "flow/wetting_and_drying.hpp"

/// The properties that may be printed, in the order of their print codes.
enum PrintedProperty : int { print_HK, print_HANI, print_VK, print_SS, print_SY };

/// A hydrogeologic unit. Its arrays have a value for each column and row.
struct HydrogeologicUnit {
  std::string HGUNAME;
  float UNITHANI = 0;  ///< above 0: conductivity along columns over that along rows
  float UNITVANI = 0;  ///< 0 where VK is given; else VANI, and this is its value without parameters
  std::array<int, 5> HGUPRINT{};  ///< print codes, see PrintedProperty
  Array2<float> top, bottom;      ///< the same elevation where the unit is absent
  std::vector<Extent> extents;    ///< of the unit in each row
  Array2<float> HK;               ///< conductivity along rows
  Array2<float> HK_columns;       ///< conductivity along columns
  Array2<float> resistivity;      ///< 1 / vertical conductivity; CLOSED where that is 0
  Array2<float> KDEP;             ///< how conductivities fade with depth; empty if they never do
  Array2<float> SS;               ///< specific storage; empty in steady models, as SY is
  Array2<float> SY;               ///< specific yield; as a volume for each cell once it is read
};

/// Conductivity whose main directions turn from cell to cell.
struct LVDADATA {
  Array3<float> cosine, sine;   ///< of twice the angle, from rising columns towards rising rows
  Array3<float> TXX, TXY, TYY;  ///< transmissivity; x counts with the columns, y with the rows
};

struct HUFDATA {
  std::vector<HydrogeologicUnit> units;
  int IOHGUHEAD = 0;                 ///< unit on which heads in hydrogeologic units are saved
  int IOHUFFLWS = 0;                 ///< the same for flows
  Array2<float> GROUNDSURF;          ///< from which depths count
  Array3<float> HKLAY;               ///< conductivity of each cell along rows
  Array3<float> HANI;                ///< its conductivity along columns over that along rows
  Array3<float> VK;                  ///< vertical conductivity across the whole cell
  Array3<float> PRIMSTOR;            ///< volume released by a full cell for a unit fall in head
  Array3<float> WETDRY;              ///< wetting threshold of each wettable layer
  std::vector<YieldingBody> yields;  ///< what the units release below a water table
  UnitSums sums;                     ///< what water tables ask of them
  std::vector<Cell> without_yield;   ///< cells that no SY parameter covers
  LVDADATA lvda;
};

void GWF2HUF7RPGD(int GRIDNUM);
/// Stops a run whose solver iterates too seldom for turned anisotropy.
void GWF2HUF7CHECK(int MXITER, int GRIDNUM);
void GWF2HUF7AD(int KPERIOD, int GRIDNUM);
void GWF2HUF7FORM(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM);
/// Prints and saves heads and flows in the units.
void GWF2HUF7OUTP(int KSTEP, int KPERIOD, bool converged, int GRIDNUM);

/// Forms what the cells conduct: in iteration 0, before the run, for all layers as if they were
/// full, later for those in which it follows the head. Wets and dries cells, and takes out those
/// that conduct nothing.
void SGWF2HUF7SP(const Iteration& now, GRIDDATA& grid, HUFDATA& huf, FLOWDATA& flow);
