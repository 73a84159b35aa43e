// Hydrographs: heads, drawdowns, compactions and streamflows at chosen points, written to one
// binary file in every time step.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "utilities/array.hpp"

/// A record of the file. Each package takes its own.
struct HydrographRecord {
  std::string text;
  int number = 0;    ///< of its line
  bool cut = false;  ///< whether the line goes on behind the text
};

/// A point in a cell, or between the centres of four. Its value is the sum over some planes.
struct AquiferPoint {
  View3<const double> values;
  View1<const int> layers;  ///< the model's layer of each plane; empty when they are its layers
  int first_plane = 0, last_plane = 0;
  bool is_drawdown = false;        ///< the fall of a head since the start
  bool never_dry = false;          ///< else an inactive cell in the last plane's layer makes it dry
  bool needs_active_cell = false;  ///< and so does a specified head

  int cells = 0;  ///< 1 or 4
  std::array<int, 4> columns{}, rows{};
  std::array<double, 4> weights{};
};

/// A reach of a stream, by its segment and its place there. It may come and go with the periods.
struct ReachPoint {
  std::string ARR;
  int segment, number;
  int reach = -1;  ///< where the package holds it now, from 0; -1 for nowhere
};

struct HYDDATA {
  int HYDSAVUNIT = 0;
  float HYDDRYVAL = 0;  ///< the value of points that are dry
  std::vector<HydrographRecord> records;
  std::vector<AquiferPoint> aquifer;  ///< heads and drawdowns, then the interbeds
  std::vector<ReachPoint> str, sfr;
  std::string PTLABELS;        ///< 20 characters for each point, in the order above
  std::vector<float> initial;  ///< the points' values when they were read
};

/// Reads the file and takes the points for heads and drawdowns.
void GWF2HYD7BAS7AR(int GRIDNUM);
void GWF2HYD7IBS7AR(int GRIDNUM);
void GWF2HYD7SUB7AR(int GRIDNUM);
// The reaches are known from the first stress period on.
void GWF2HYD7STR7RP(int KPERIOD, int GRIDNUM);
void GWF2HYD7SFR7RP(int KPERIOD, int GRIDNUM);
/// Writes the values at the end of a time step.
void GWF2HYD7BAS7OUTP(int KSTEP, int KPERIOD, int GRIDNUM);
