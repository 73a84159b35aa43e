// What the listing shows of the lakes.
#pragma once

#include <vector>

#include "lakes/connected_lakes.hpp"
#include "lakes/gwf2lak7.hpp"
#include "streams/gwf2sfr7.hpp"
#include "utilities/griddata.hpp"

/// Stands for the bottom of a lake that no cell belongs to.
inline constexpr double NO_BOTTOM = 999999;

// --- Input ---

void list_settings(const LAKDATA& lak);
void list_faces(const GRIDDATA& grid, const std::vector<LakeFace>& faces);
/// Finds the conductances of the faces and lists them.
void find_conductances(const GRIDDATA& grid, const FLOWDATA& flow, std::vector<LakeFace>& faces);

struct StageRange {
  double first, last;
};
/// Lists volumes and areas at 151 stages, of which the 101st is the top. Returns the first stage
/// and the one after the last.
StageRange list_stage_table(int number, const Basin& basin, double top);

void list_system(int number, const LakeSystem& system);
void list_rates_heading(bool with_limits);
void list_rates(int number, const Lake& lake, bool with_limits);
void list_connections(const SFRDATA& sfr, const LAKDATA& lak);

// --- Time steps ---

/// Whether this step's tables are due.
bool is_printed(const LAKDATA& lak);
/// Tells which lakes are dry, and warns of steady ones outside their limits.
void list_extreme_stages(const GRIDDATA& grid, const LAKDATA& lak, bool steady);
/// What ran over the sills between the lakes of a set. LKSTGNEW is still the stage before.
void list_connected(const LAKDATA& lak, const LakeSet& set, const ConnectedLakes& after,
                    const std::vector<double>& gained, int KSTEP);
void list_budgets(const LAKDATA& lak, const std::vector<LakeSet>& sets, int KSTEP, int KPERIOD);
