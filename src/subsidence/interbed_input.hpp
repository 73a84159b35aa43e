// What the packages of interbeds read and check alike.
#pragma once

#include <string>
#include <string_view>

#include "utilities/array.hpp"
#include "utilities/griddata.hpp"

/// Interbeds need time: only the first stress period may be steady.
void check_steady_periods(const GRIDDATA& grid);
/// Whether the period is the first transient one after a steady one: the beds then start from its
/// heads.
inline bool starts_after_steady_period(const GRIDDATA& grid, int KPERIOD) {
  return KPERIOD == 2 && grid.SSFLAG(1) != 0;
}
/// Reads the layer of each system from one line. `kind` begins as "NO-DELAY".
Array1<int> read_system_layers(int unit, int systems, const std::string& kind, int NLAYS);
/// Reads an array whose values will change by less than single precision can tell.
void read_precise(View2<double> values, std::string_view title, int layer, int unit);
/// Reads the storage of a unit of area and makes it that of a cell.
void read_storage(View2<float> values, std::string_view title, int layer, int unit);
/// The heading of what concerns one system of beds; `kind` begins as " OF DELAY BEDS:".
void list_system(int system, std::string_view kind);
