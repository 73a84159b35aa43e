// The layer-property flow package: it forms the conductances between cells from their hydraulic
// conductivities and the thickness of the water in them.
#pragma once

#include "flow/flowdata.hpp"
#include "flow/wetting_and_drying.hpp"

struct LPFDATA {
  bool ICONSTCV = false;   ///< vertical conductances follow from the cells' full thickness
  bool INOCVCORR = false;  ///< free fall onto a cell does not change the conductance above it
  Array1<int> LAYTYP;      ///< 0 confined, else the layer's place among the convertible ones
  Array1<int> LAYAVG;      ///< 0 harmonic, 1 logarithmic, 2 log-arithmetic: see FaceAverage
  Array1<float> CHANI;     ///< the layer's anisotropy, or minus its place in HANI
  Array1<int> LAYVKA;      ///< not 0 when VKA is the ratio of horizontal to vertical conductivity
  Array1<int> LAYWET;      ///< 0 when dry cells stay dry, else the layer's place in WETDRY
  Array1<int> LAYTHKSTRT;  ///< 1 when the starting heads take the place of the layer's top
  Array3<float> HK;        ///< conductivity along rows
  Array3<float> HANI;      ///< conductivity along columns over that along rows
  Array3<float> VKA;       ///< vertical conductivity, or HK over it
  Array3<float> VKCB;      ///< vertical conductivity of each confining bed
  Array3<float> PRIMSTOR;  ///< volume released by a full cell for a unit fall in head
  Array3<float> SECSTOR;   ///< the same below the top, for each convertible layer
  Array3<float> WETDRY;    ///< wetting threshold; negative: only the cell below may wet this one
};

void GWF2LPF7AR(int GRIDNUM);
void GWF2LPF7AD(int KPERIOD, int GRIDNUM);
void GWF2LPF7FORM(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM);

/// Dries and wets the cells of a layer and forms its horizontal conductances.
void SGWF2LPF7HCOND(int layer, const Iteration& now, GRIDDATA& grid, const LPFDATA& lpf,
                    FLOWDATA& flow);
/// Forms the conductances between a layer and the next one.
void SGWF2LPF7VCOND(int layer, GRIDDATA& grid, const LPFDATA& lpf, FLOWDATA& flow);
