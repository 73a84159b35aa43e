#include <algorithm>
#include <cmath>

#include "boundaries/areal.hpp"
#include "flow/rooted_cell.hpp"
#include "streams/gwf2sfr7.hpp"
#include "unsaturated/gwf2uzf1.hpp"
#include "utilities/file_types.hpp"

namespace {

/// Roots take water from the soil day by day: the step has as many parts as it has whole days.
ColumnStep step_of(const GRIDDATA& grid, const UZFDATA& uzf, int KPERIOD) {
  constexpr double DAY[] = {1, 86400, 1440, 24, 1, 1.0 / 365};
  const auto DELT = double(current<BASDATA>().DELT);
  const double MOST_DAYS = grid.ITIMEUNIT == 0 ? 100 : 1E5;  // they may be seconds
  const bool delayed = uzf.IUZFOPT > 0 && grid.SSFLAG(KPERIOD) == 0;
  constexpr double ROUNDED = 1 + 1E-6;  // a time step in years may fall a little short of its days
  const double days = uzf.IUZFETOPT > 0 ? ROUNDED * DELT / DAY[grid.ITIMEUNIT] : 1;
  return {DELT,
          int(std::clamp(days, 1.0, MOST_DAYS)),
          delayed,
          {uzf.NTRAIL, flux_tolerance(grid.ITIMEUNIT, grid.ILENUNIT)}};
}

/// The lowest layer of a lake above a layer, 0 if there is none.
int find_lakebed(const LAKDATA& lak, int number, int layer) {
  do --layer;
  while (layer > 0 && lak.LKARR.slice(layer).flat()(number) == 0);
  return layer;
}

/// Whether water of a lake covers the column, or ground water that runs down into it: there rain
/// falls into the lake. Elsewhere it soaks in, which may bring that water back: what comes and goes
/// stays in the end, and the lake gives the soil what it has.
bool is_under_lake(const GRIDDATA& grid, const LAKDATA& lak, UzfColumn& column, int bed,
                   double head) {
  constexpr int MOST_TURNS = 6;
  const Lake& lake = lak.lake(lak.LKARR.slice(bed).flat()(column.number));
  const auto bottom = double(grid.bottom(bed).flat()(column.number));
  const double mean = weighted_stage(lak.step.THETA, lake.LKSTGNEW, lake.LKSTGOLD);
  const bool has_water = std::max(lake.LKSTGNEW, mean) > bottom || head >= bottom;
  if (has_water != column.under_lake) ++column.lake_turns;
  column.under_lake = has_water || column.lake_turns > MOST_TURNS;
  return column.under_lake;
}

ColumnTop top_of(const UZFDATA& uzf, const UzfColumn& column) {
  const int i = column.number;
  ColumnTop top;
  top.surface = column.land;
  top.depression = double(uzf.SURFDEPTH);
  top.leakance = column.leakance;
  top.rate = double(uzf.UZFINFIL.flat()(i));
  top.excess = double(uzf.UZFEXCESS.flat()(i));
  if (uzf.IUZFETOPT > 0 && uzf.UZFEXTDEP.flat()(i) > 0) {
    top.demand = double(uzf.UZFETDEM.flat()(i));
    top.root_depth = double(uzf.UZFEXTDEP.flat()(i));
    if (uzf.IUZFOPT > 0)
      top.root_content = std::max(double(uzf.EXTWC.flat()(i)) - column.residual, 0.0);
  }
  return top;
}

/// The lakebed is the surface, and what seeps through it all that soaks in.
ColumnTop top_under_lake(const GRIDDATA& grid, const UZFDATA& uzf, int number, int layer) {
  ColumnTop top;
  top.surface = double(grid.bottom(layer).flat()(number));
  top.rate = double(uzf.LAKESEEP.flat()(number));
  return top;
}

/// In the time step in which a lake leaves the column, its last seepage soaks in beside the rain.
void add_last_seepage(const UZFDATA& uzf, const UzfColumn& column, ColumnTop& top) {
  const double offered = top.rate + double(uzf.LAKESEEP.flat()(column.number));
  top.rate = std::min(offered, double(uzf.VKS.flat()(column.number)));
  top.excess += column.area * (offered - top.rate);
}

/// Roots look for water before the equations are formed, and stay there until they are again.
void choose_rooted_cells(const GRIDDATA& grid, UZFDATA& uzf) {
  if (uzf.NUZTOP != highest_active || uzf.IUZFETOPT <= 0) return;
  for (UzfColumn& column : uzf.columns) {
    const double lowest = column.land - double(uzf.UZFEXTDEP.flat()(column.number));
    column.root_layer = rooted_layer(grid, column.number, lowest, column.root_layer);
  }
}

/// Calls action(column, cell, top) for each column with a cell that can receive its water. The
/// others exchange nothing.
template <class Action>
void for_each_column(const GRIDDATA& grid, UZFDATA& uzf, Action action) {
  if (uzf.NUZTOP == highest_active) find_highest_cells(grid, uzf.UZFRCHLAY);
  const LAKDATA* const lak = grid.active(LAK) ? &current<LAKDATA>() : nullptr;
  for (UzfColumn& column : uzf.columns) {
    const int cell = receiving_cell(grid, uzf, column);
    if (cell == 0) {
      stand_still(column);
    } else {
      const int layer = uzf.UZFRCHLAY.flat()(column.number);
      const int bed = lak != nullptr ? find_lakebed(*lak, column.number, layer) : 0;
      const bool is_covered =
          bed > 0 && is_under_lake(grid, *lak, column, bed, grid.HNEW.flat()(cell));
      ColumnTop top =
          is_covered ? top_under_lake(grid, uzf, column.number, bed) : top_of(uzf, column);
      if (bed > 0 && !is_covered) add_last_seepage(uzf, column, top);
      top.cell_top = double(grid.top(layer).flat()(column.number));
      top.film =
          rooted_cell(grid, uzf, column) == cell ? RootedCell(grid, column.number, cell).part : 0;
      action(column, cell, top);
    }
    uzf.UZFREJECT.flat()(column.number) = float(column.flows.rejected);
    uzf.UZFSEEPOUT.flat()(column.number) = float(column.flows.seepage);
  }
}

// --- Runoff ---

/// Spreads the runoff of each segment over its reaches by their lengths.
void give_to_reaches(SFRDATA& sfr, const std::vector<double>& runoff) {
  for (Reach& reach : sfr.reaches) {
    const Segment& segment = sfr.segment(reach.segment);
    const double share = segment.length > 0 ? reach.length / segment.length : 1.0 / segment.reaches;
    reach.uzf_runoff = runoff[std::size_t(reach.segment)] * share;
  }
}

/// Hands the runoff to the streams and lakes. Where it has nowhere to go it leaves the model.
void SGWF2UZF1RUNOFF(const GRIDDATA& grid, UZFDATA& uzf) {
  SFRDATA* const sfr = grid.active(SFR) ? &current<SFRDATA>() : nullptr;
  LAKDATA* const lak = grid.active(LAK) ? &current<LAKDATA>() : nullptr;
  if (uzf.IUZFRUNOPT <= 0 || (sfr == nullptr && lak == nullptr)) return;
  const int segments = sfr != nullptr ? sfr->NSS : 0;
  std::vector<double> runoff(std::size_t(segments) + 1);
  if (lak != nullptr) std::fill(lak->LKRUNUZF.begin(), lak->LKRUNUZF.end(), 0.0);
  uzf.UZFRUNTOT = 0;
  for (const UzfColumn& column : uzf.columns) {
    const int destination = uzf.IUZFRUNTO.flat()(column.number);
    uzf.UZFRUNTOT += column.flows.runoff();
    if (destination > 0 && destination <= segments)
      runoff[std::size_t(destination)] += column.flows.runoff();
    else if (lak != nullptr && destination < 0 && -destination <= lak->NLAKES)
      lak->LKRUNUZF(-destination) += column.flows.runoff();
  }
  if (sfr != nullptr) give_to_reaches(*sfr, runoff);
}

}  // namespace

int receiving_cell(const GRIDDATA& grid, const UZFDATA& uzf, const UzfColumn& column) {
  const int layer = uzf.UZFRCHLAY.flat()(column.number);
  const int cell = (layer - 1) * grid.NCOLS * grid.NROWS + column.number;
  return grid.IBOUND.flat()(cell) > 0 ? cell : 0;
}

int rooted_cell(const GRIDDATA& grid, const UZFDATA& uzf, const UzfColumn& column) {
  const int cell = (column.root_layer - 1) * grid.NCOLS * grid.NROWS + column.number;
  return std::max(cell, receiving_cell(grid, uzf, column));
}

SoilColumns columns_for_lakes(int GRIDNUM) {
  if (!exists<UZFDATA>(GRIDNUM)) return {};
  UZFDATA& uzf = select<UZFDATA>(GRIDNUM);
  return {uzf.IUZFAREA, uzf.LAKESEEP, uzf.VKS};
}

void GWF2UZF1FORM(int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  UZFDATA& uzf = select<UZFDATA>(GRIDNUM);
  uzf.step = step_of(grid, uzf, KPERIOD);
  choose_rooted_cells(grid, uzf);
  for_each_column(grid, uzf, [&](UzfColumn& column, int cell, const ColumnTop& top) {
    const double head = grid.HNEW.flat()(cell);
    form_term(column, top, uzf.step, head, grid.CELLDIAG.flat()(cell));
    add_term(grid, cell, column.term);
    const int rooted = rooted_cell(grid, uzf, column);
    const double rooted_head = grid.HNEW.flat()(rooted);
    const BoundaryTerm wanted = wanted_ground_water(column, top, rooted_head);
    if (rooted != cell) add_term(grid, rooted, wanted);
    RootedCell(grid, column.number, rooted)
        .note(-wanted.flow(rooted_head), rooted == cell ? column.term : wanted);
  });
  SGWF2UZF1RUNOFF(grid, uzf);
}

Imbalance GWF2UZF1IMBALANCE(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  UZFDATA& uzf = select<UZFDATA>(GRIDNUM);
  double off = 0, water = 0;
  for_each_column(grid, uzf, [&](UzfColumn& column, int cell, const ColumnTop& top) {
    const double head = grid.HNEW.flat()(cell);
    exchange(column, top, uzf.step, head);
    const SoilWater& flows = column.flows;
    // Where less flows, nothing is off.
    const double trickle =
        1000 * uzf.step.waves.tolerance_of(double(uzf.VKS.flat()(column.number)));
    off += std::fabs(column.term.flow(head) - flows.gain());
    water += flows.recharge + flows.seepage + flows.ground_water_uptake + trickle * column.area;
  });
  return {water > 0 ? off / water : 0, "THE UNSATURATED ZONE"};
}

void finish_columns(const GRIDDATA& grid, UZFDATA& uzf, int KPERIOD) {
  uzf.step = step_of(grid, uzf, KPERIOD);
  for_each_column(grid, uzf, [&](UzfColumn& column, int cell, const ColumnTop& top) {
    const double head = grid.HNEW.flat()(cell);
    exchange(column, top, uzf.step, head);
    finish(column, top, uzf.step, head);
    if (const int rooted = rooted_cell(grid, uzf, column); rooted != cell) {
      const double rooted_head = grid.HNEW.flat()(rooted);
      column.flows.ground_water_uptake -=
          wanted_ground_water(column, top, rooted_head).flow(rooted_head);
    }
  });
  SGWF2UZF1RUNOFF(grid, uzf);
}
