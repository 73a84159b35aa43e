// The block-centered flow package: layers described by transmissivity or conductivity, and by the
// leakance to the layer beneath.
#pragma once

#include "flow/flowdata.hpp"

enum LayerType : int {
  confined_layer,      ///< constant transmissivity and storage
  unconfined_layer,    ///< transmissivity follows the head; the top layer only
  semiconfined_layer,  ///< constant transmissivity; storage switches at the layer's top
  convertible_layer    ///< transmissivity follows the head, storage switches at the top
};

struct BCFDATA {
  Array1<int> LTYPCODE;  ///< a LayerType
  Array1<int> INTERBLK;  ///< 0, 10, 20 or 30: ten times the FaceAverage
  // Only some layers have a plane in these arrays; FLOWDATA knows which is whose.
  Array3<float> HKCONV;    ///< conductivity along rows, where transmissivity follows the head
  Array3<float> PRIMSTOR;  ///< volume released by a cell for a unit fall in head
  Array3<float> SECSTOR;   ///< the same below the layer's top, where storage switches there
  Array3<float> WETDRY;
  Array3<float> VLEAKWET;   ///< what CONDVERT is where no cell is dry, or nearly so
  Array1<float> COLROWANI;  ///< transmissivity along columns over that along rows
};

void GWF2BCF7AR(int GRIDNUM);
void GWF2BCF7AD(int KPERIOD, int GRIDNUM);
void GWF2BCF7FORM(int KITERNO, int KSTEP, int KPERIOD, int GRIDNUM);
