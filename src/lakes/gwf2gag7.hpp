// Gages write the history of a stream reach or of a lake to a text file of their own.
#pragma once

#include <cstdlib>
#include <vector>

/// What a stream gage writes.
enum StreamGageType : int {
  stage_and_flow,
  channel_gage,      ///< depth, width and what the reach gets on its way
  streambed_gage,    ///< conductance, head difference and gradient
  stage_and_flow_3,  ///< the same as 0
  full_gage,         ///< all of the above
  diversion_gage,
  soil_gage,         ///< seepage through the soil beneath the streambed
  soil_profile_gage  ///< water contents of that soil
};
/// What a lake gage writes. Precipitation, evaporation, surface water, withdrawal and influx are
/// volumes of the time step, ground water and runoff are rates.
enum LakeGageType : int { stage_and_volume, lake_budget_gage, lake_change_gage, full_lake_gage };

struct Gage {
  int segment = 0, reach = 0;  ///< of a stream gage; the reach's number in its segment
  int lake = 0;                ///< of a lake gage, else 0
  int unit = 0;                ///< of its file, which the sign does not change
  int OUTTYPE = 0;             ///< a StreamGageType or a LakeGageType
  int place = 0;               ///< the gaged reach or lake among all; 0: there is nothing to write

  int file() const { return std::abs(unit); }
};

struct GAGEDATA {
  std::vector<Gage> gages;
};

/// Reads the gages. Without any the package switches itself off.
void GWF2GAG7AR(int GRIDNUM);
/// Finds what is gaged and writes the headings, once the first stress period is read.
void GWF2GAG7RP(int GRIDNUM);
/// Appends a line to the file of each stream gage, after a routing sub-step that ends at this time.
void SGWF2GAG7SFROUT(double time, bool leakage_is_due, int GRIDNUM);
/// Appends a line to the file of each lake gage after a time step.
void SGWF2GAG7LAKOUT(int GRIDNUM);
