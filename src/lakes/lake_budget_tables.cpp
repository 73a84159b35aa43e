/*
 * Writes the lake tables and warnings of a time step to the listing. list_budgets runs through the
 * parts in order: dry lake cells, the budget of this step, the running sums, and the sets of
 * connected lakes. The step budget is worked out afresh from each lake's rates and the step
 * length, while the sums are read from volumes already stored with the lake. list_extreme_stages
 * and list_connected stand apart and report stages out of bounds, dry lakes and corrections
 * between joined lakes. Lakes and grid are only read here, so their state must be up to date
 * before a call.
 */
#include <cmath>
#include <string>

#include "lakes/lake_reports.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

// Both conditions must hold: a positive LKNOPRT silences the lake tables even in a step whose
// ICBCFL asks for output.
bool is_printed(const LAKDATA& lak) { return lak.LKNOPRT <= 0 && current<BASDATA>().ICBCFL > 0; }

namespace {

/// Whether the head under the deepest part of a lake stands above its bottom, on average.
bool is_under_pressure(const GRIDDATA& grid, const LAKDATA& lak, const Lake& lake) {
  // The mean is weighted by area: cells of 100 and 300 with heads of 12 and 8 give (1200 + 2400) /
  // 400 = 9.
  double area = 0, heads = 0;
  for (const int place : lake.faces) {
    const LakeFace& face = lak.faces[std::size_t(place)];
    // Only beds at the very bottom of the lake count. A face that fills its column has no aquifer
    // cell beneath it, and a higher bed belongs to a shallower part.
    if (face.type != lake_above || face.fills_column || face.bottom > lake.basin.bottom()) continue;
    const auto [k, r, c] = grid.cell_at(face.cell);
    const double of_cell = area_of(grid, face);
    area += of_cell;
    // A cell that is not active has no usable head, so it counts with its own bottom and pulls the
    // mean down.
    heads +=
        of_cell * (grid.IBOUND(c, r, k) > 0 ? grid.HNEW(c, r, k) : double(grid.bottom(k)(c, r)));
  }
  // Without a matching face the area stays 0, and the test on it keeps the division from being
  // reached. A mean equal to the bottom counts as pressure.
  return area > 0 && heads / area >= lake.basin.bottom();
}

void check_limits(int number, const Lake& lake) {
  const double stage = lake.LKSTGNEW;
  // A stage exactly at a limit is within it, and no warning is given.
  const bool low = stage<double(lake.LKSSMIN), high = stage> double(lake.LKSSMAX);
  if (!low && !high) return;
  list_warning("\n WARNING-- COMPUTED STAGE OF ", fixed(stage, 10, 2),
               low ? " IS LESS THAN SPECIFIED MINIMUM " : " IS GREATER THAN SPECIFIED MAXIMUM ",
               fixed(double(low ? lake.LKSSMIN : lake.LKSSMAX), 10, 2), " FOR LAKE ",
               integer(number, 5), low ? "" : "SOMETHING WRONG WITH MODEL CONCEPTUALIZATION");
}

}  // namespace

// Steady periods are checked against the stage limits and say nothing of dry lakes; transient ones
// do the reverse. A lake with an empty basin is passed over before its bottom is asked for.
void list_extreme_stages(const GRIDDATA& grid, const LAKDATA& lak, bool steady) {
  for (int n = 1; n <= lak.NLAKES; ++n) {
    const Lake& lake = lak.lake(n);
    if (lake.basin.empty()) continue;
    if (steady) check_limits(n, lake);
    // The tolerance lets a stage that rounding left just above the bottom pass as dry: with a
    // bottom of 10, a stage of 10.00000005 is dry and 10.000001 is not.
    const auto is_dry = [&lake](double stage) { return stage - lake.basin.bottom() < 1E-7; };
    if (steady || !is_dry(lake.LKSTGNEW)) continue;
    list_line(" ..........LAKE", integer(n, 3),
              !is_dry(lake.LKSTGOLD) ? " HAS JUST GONE DRY.........." : " IS DRY..........");
    // Reached only for a lake just reported dry, where a high head beneath is worth knowing.
    if (is_under_pressure(grid, lak, lake))
      list_line("\n AQUIFER HEAD UNDERNEATH BOTTOM OF LAKE IS HIGHER THANLAKE BOTTOM ELEVATION");
  }
}

// LKSTGNEW must still hold the stage before the correction and `after` the corrected one. Were the
// new stage stored first, every correction would be listed as 0. The set holds indices from 0, so
// 1 is added wherever a lake number is printed.
void list_connected(const LAKDATA& lak, const LakeSet& set, const ConnectedLakes& after,
                    const std::vector<double>& gained, int KSTEP) {
  constexpr double CENTRE = -99999;
  const bool printed = is_printed(lak);
  double area = 0;
  // Taken at the stages before the correction, like the area in each row below.
  for (const std::size_t i : set) area += lak.lakes[i].basin.area(lak.lakes[i].LKSTGNEW);
  if (printed) {
    list_line("\n ", dashes(80), "\n TIME STEP ", integer(KSTEP, 3),
              "     NUMBER OF CONNECTED LAKES IS", integer(int(set.size()), 3),
              "     TOTAL AREA = ", exponent_unscaled(area, 16, 9), "\n");
    list_line("\n\n           SURFACE       SILL   WATER BUDGET  STAGE  CORRECTED   LAKE VOLUME\n",
              "  LAKE       AREA      ELEVATION   STAGE   CORRECTION  STAGE     CORRECTION");
  }
  for (const std::size_t i : set) {
    const double before = lak.lakes[i].LKSTGNEW, stage = after.ponds[i].stage;
    // Stays in the table for a lake that no sill names as its `other`. If several sills do, the
    // last one in the list is shown.
    double sill = CENTRE;
    for (const Sill& of_system : after.sills) {
      if (of_system.other == i) sill = of_system.elevation;
      const bool ends_here = of_system.other == i || of_system.lake == i;
      // Tells of a lake that gave water away and came to rest on the sill itself. The stages are
      // compared with a tolerance, since the corrected one is a computed number.
      if (ends_here && gained[i] < 0 && std::fabs(stage - of_system.elevation) < 1E-9)
        list_line(" READJUST STAGE OF LAKE ", integer(int(i) + 1, 3), " TO LAKE ",
                  integer(int(i) + 1, 3), " SILL ELEVATION BY ", fixed(stage - before, 5, 2),
                  " TO ", fixed(stage, 7, 2));
    }
    // Placed after the sill messages, so these are listed even when the table is not.
    if (!printed) continue;
    list_line(" ", integer(int(i) + 1, 3), " ",
              general_unscaled(lak.lakes[i].basin.area(before), 15, 5), fixed(sill, 10, 2),
              fixed(before, 10, 2), fixed(stage - before, 10, 2), fixed(stage, 10, 2),
              general_unscaled(gained[i], 15, 5));
  }
}

namespace {

std::string lake_number(int n) { return " " + std::string(integer(n, 3)); }

template <class Row>
void list_rows(const LAKDATA& lak, Row row) {
  // Rows come in the order of lake numbers, which start at 1, so the successive tables of a budget
  // line up lake by lake.
  for (int n = 1; n <= lak.NLAKES; ++n) row(n, lak.lake(n));
}

void list_dry_beds(const GRIDDATA& grid, const LAKDATA& lak) {
  constexpr int ON_A_LINE = 5;
  std::string cells;
  int count = 0;
  for (const LakeFace& face : lak.faces) {
    // A bed is dry as soon as the stage no longer stands above it; a stage equal to the bed counts
    // as dry.
    if (face.type != lake_above || lak.lake(face.lake).LKSTGNEW > face.bottom) continue;
    const auto [k, r, c] = grid.cell_at(face.cell);
    // The count is tested before it grows, so a new line starts ahead of cells 1, 6, 11 and so on.
    // Seven dry cells fill one line of five and one of two.
    if (count++ % ON_A_LINE == 0) cells += "\n     ";
    cells.append("(").append(integer(k, 3)).append(",").append(integer(r, 3)).append(",");
    cells.append(integer(c, 3)).append(")  ");
  }
  // The cells are gathered first because their number belongs in the heading, and with none the
  // list is replaced by a single line.
  if (count == 0) {
    list_line("\n\n ", integer(0, 5), "  LAKE CELLS ARE DRY.");
    return;
  }
  list_line("\n     SECTIONS OF THE LAKE BOTTOM HAVE BECOME DRY.  THE DRYSECTIONS\n",
            "     LIE ABOVE THE FOLLOWING", integer(count, 3),
            " AQUIFER CELLS (LAYER,ROW,COLUMN):", cells);
}

void list_exchange_heading() {
  list_line("\n            GROUND WATER            SURFACE WATER\n",
            " LAKE    INFLOW     OUTFLOW      INFLOW     OUTFLOW");
}

// Serves both the step and the running sums; the caller decides which by the water it passes.
void list_exchange(int n, const LakeWater& water) {
  const auto value = [](double volume) { return exponent(volume, 12, 4); };
  list_line(lake_number(n), value(water.ground_in), value(water.ground_out), value(water.stream_in),
            value(water.stream_out));
}

void list_step(const LAKDATA& lak, bool with_soil, const StepTime& time) {
  const auto value = [](double volume) { return exponent(volume, 13, 6); };
  // Starts from an empty LakeWater each time, so the volumes of the step never mix with the
  // running sums kept in the lake.
  const auto step_volumes = [&](const Lake& lake) {
    LakeWater volumes;
    volumes.add(lake.rates, double(time.DELT));
    return volumes;
  };
  list_line("\n PERIOD ", integer(time.KPERIOD, 5), "     TIME STEP ", integer(time.KSTEP, 5),
            "     TIME STEP LENGTH ", exponent(double(time.DELT), 11, 4));
  list_line(" PERIOD TIME ", exponent(double(time.PERTIME), 11, 4), "     TOTAL SIMULATION TIME ",
            exponent(double(time.TOTTIME), 11, 4));
  list_line("\n\n                 HYDROLOGIC BUDGET SUMMARIES FOR SIMULATED LAKES");
  list_line("     (ALL FLUID FLUXES ARE VOLUMES ADDED TO THE LAKE DURING PRESENT TIME STEP)");
  list_line("     ", dashes(88));
  list_line(with_soil ? " LAKE     STAGE     PRECIP       EVAP     SPECIFIED RUNOFF    COMPUTED "
                        "RUNOFF    TOTAL RUNOFF"
                      : " LAKE    STAGE       PRECIP         EVAP         RUNOFF");
  list_rows(lak, [&](int n, const Lake& lake) {
    const LakeWater water = step_volumes(lake);
    // With soil runoff there are two more columns, the computed runoff and the total of both
    // kinds. The heading above is chosen by the same flag and must change together with the rows.
    if (with_soil)
      list_line(integer(n, 4), value(lake.LKSTGNEW), " ", value(water.precipitation), " ",
                value(water.evaporation), "  ", value(water.runoff), blanks(9),
                value(water.soil_runoff), blanks(5), value(water.runoff + water.soil_runoff));
    else
      list_line(lake_number(n), " ", value(lake.LKSTGNEW), " ", value(water.precipitation), " ",
                value(water.evaporation), " ", value(water.runoff));
  });
  list_exchange_heading();
  list_rows(lak, [&](int n, const Lake& lake) { list_exchange(n, step_volumes(lake)); });
  list_line("\n         WATER    CONNECTED LAKE   UPDATED     TIME-STEP          STAGE CHANGE\n",
            " LAKE     USE         INFLUX        VOLUME    SURFACE AREA   TIME STEP  CUMULATIVE");
  list_rows(lak, [&](int n, const Lake& lake) {
    const LakeWater water = step_volumes(lake);
    // The two stage changes differ in where they start: LKSTGOLD for this step, LKSTGINI for the
    // whole run. With stages of 10 at first, 12 before and 11.5 now, they are -0.5 and 1.5.
    list_line(lake_number(n), exponent(water.withdrawal, 13, 4), exponent(water.connected, 13, 4),
              exponent(lake.LKVOL, 13, 4), " ", exponent(lake.LKSURFAREA, 13, 4),
              exponent(lake.LKSTGNEW - lake.LKSTGOLD, 13, 4),
              exponent(lake.LKSTGNEW - double(lake.LKSTGINI), 12, 4));
  });
}

// Adds nothing itself: the sums include the present step only if lake.volumes was brought up to
// date before the call.
void list_sums(const LAKDATA& lak, bool with_soil) {
  const auto value = [](double volume) { return exponent(volume, 12, 4); };
  list_line(" ", dashes(80), "\n");
  list_line("\n\n            CUMULATIVE HYDROLOGIC BUDGET SUMMARIES FOR SIMULATED LAKES");
  list_line("     (ALL FLUID FLUXES ARE SUMS OF VOLUMES ADDED TO THE LAKE SINCE INITIAL TIME)");
  list_line("     ", dashes(75));
  list_line(with_soil ? " LAKE       PRECIP       EVAP     SPECIFIED RUNOFF   COMPUTED RUNOFF   "
                        "TOTAL RUNOFF"
                      : " LAKE       PRECIP       EVAP       RUNOFF");
  list_rows(lak, [&](int n, const Lake& lake) {
    const LakeWater& sum = lake.volumes;
    const std::string begin = lake_number(n) + "   " + std::string(value(sum.precipitation)) +
                              std::string(value(sum.evaporation));
    if (with_soil)
      list_line(begin, "     ", value(sum.runoff), "     ", value(sum.soil_runoff), "     ",
                value(sum.runoff + sum.soil_runoff));
    else
      list_line(begin, value(sum.runoff));
  });
  list_exchange_heading();
  list_rows(lak, [&](int n, const Lake& lake) { list_exchange(n, lake.volumes); });
  list_line("\n         WATER    CONNECTED LAKE\n LAKE     USE         INFLUX");
  list_rows(lak, [&](int n, const Lake& lake) {
    list_line(lake_number(n), exponent(lake.volumes.withdrawal, 13, 4),
              exponent(lake.volumes.connected, 13, 4));
  });
  list_line(" ", dashes(80), "\n");
}

void list_sets(const std::vector<LakeSet>& sets) {
  if (sets.empty()) return;
  list_line("\n ", integer(int(sets.size()), 3),
            sets.size() == 1 ? " CONNECTED LAKE SET\n" : " CONNECTED LAKE SETS\n");
  for (const LakeSet& set : sets) {
    std::string lakes;
    // Indices from 0 become lake numbers, so a set of 0 and 2 is listed as lakes 1 and 3.
    for (const std::size_t i : set) lakes += integer(int(i) + 1, 3);
    list_line(" ", integer(int(set.size()), 3), " LAKES:  ", lakes);
  }
}

}  // namespace

// Does not ask is_printed, so the choice whether to print is left to the caller.
void list_budgets(const LAKDATA& lak, const std::vector<LakeSet>& sets, int KSTEP, int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const bool with_soil = grid.active(UZF);
  list_dry_beds(grid, lak);
  list_step(lak, with_soil, step_time(current<BASDATA>(), KSTEP, KPERIOD));
  list_sums(lak, with_soil);
  list_sets(sets);
}
