// The farms once the heads are solved: what their wells could give, how far they are from rest, and
// the solver's limits. After the time step come their budgets and their recharge of the aquifer.

#include <algorithm>
#include <cmath>
#include <optional>

#include "farm/canals.hpp"
#include "farm/farm_budget.hpp"
#include "farm/rights_report.hpp"
#include "farm/well_rates.hpp"
#include "farm/zor2.hpp"
#include "solvers/solver_limits.hpp"
#include "unsaturated/gwf2uzf1.hpp"
#include "utilities/file_types.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/warnings.hpp"

namespace {

// Null when the model has no streams, so that callers test one pointer instead of asking the grid
// again.
SFRDATA* streams(int GRIDNUM) {
  return current<GRIDDATA>().active(SFR) ? &select<SFRDATA>(GRIDNUM) : nullptr;
}
MNWDATA* multi_node_wells(int GRIDNUM) {
  return current<GRIDDATA>().active(MNW1) ? &select<MNWDATA>(GRIDNUM) : nullptr;
}

/// What the wells of a farm really pump; negative for injection.
double pumped_water(const GRIDDATA& grid, const MNWDATA* mnw, const ZORDATA& zor,
                    const Farm& farm) {
  // Rates are negative for pumping, hence the subtraction: a rate of -100 of which a multi-node
  // well gives 0.8 adds 80. Wells without a pumped cell add nothing, and wells that are not
  // multi-node give their full rate.
  double pumped = 0;
  for (const int w : farm.wells) {
    const FarmWell& well = zor.well(w);
    if (pumped_cell(grid, mnw, well) == 0) continue;
    const double given =
        well.multi_node_well == 0 ? 1 : given_part(*mnw, mnw->well(well.multi_node_well));
    pumped -= well.rate * given;
  }
  return pumped;
}

// Starts from the supply that the last formulate call planned and replaces the canal's part by
// what the solved streams deliver. Without streams the planned value stays.
GivenWater water_given(const GRIDDATA& grid, const SFRDATA* sfr, const MNWDATA* mnw,
                       const ZORDATA& zor, int farm) {
  GivenWater given{zor.water(farm).supply, pumped_water(grid, mnw, zor, zor.farm(farm))};
  if (sfr != nullptr) given.supply.routed = delivered_by_canal(*sfr, zor, farm);
  return given;
}

/// What the unsaturated zone sends to streams counts as runoff of the farms.
void take_soil_runoff(const UZFDATA& uzf, ZORDATA& zor) {
  for (std::size_t f = 0; f < zor.farms.size(); ++f) {
    // The reference both clears the farm's sum and collects the new one, so that nothing is
    // carried over from the step before.
    double& runoff = zor.farm_waters[f].land.soil_runoff = 0;
    for (const FarmCell& cell : zor.cells_of(zor.farms[f])) {
      const int c = cell.column, r = cell.row;
      // Only cropped cells count, and only where the unsaturated zone is active and its IUZFRUNTO
      // is positive.
      if (cell.crop != 0 && uzf.IUZFAREA(c, r) > 0 && uzf.IUZFRUNTO(c, r) > 0)
        runoff += double(uzf.UZFEXCESS(c, r)) + double(uzf.UZFREJECT(c, r)) +
                  double(uzf.UZFSEEPOUT(c, r));
    }
  }
}

void warn_of_closure(const ZORDATA& zor) {
  // The first limit is relative, the second absolute. With a QMAXF of 1000, pumping of 1004 passes
  // and 1006 is reported; an efficiency that goes from 0.70 to 0.72 between the last two formulate
  // calls is reported, one that goes to 0.705 is not.
  constexpr double TOO_MUCH = 1.005, EFFICIENCY_CHANGE = 0.01;
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    const FarmWater& water = zor.water(f);
    if (zor.settings.chooses_acreage() && water.supply.pumping > water.QMAXF * TOO_MUCH)
      put_line(CONSOLE, "HCLOSE MUST BE SMALLER FOR QREQ OF FARM ", integer(f, 4),
               " TO CONVERGE TO QMAXTOL");
    if (zor.settings.keeps_delivery() &&
        std::fabs(water.efficiency - water.last_efficiency) > EFFICIENCY_CHANGE)
      put_line(CONSOLE, "HCLOSE MUST BE SMALLER FOR HEAD-DEP. EFFICIENCY OF FARM ", integer(f, 4),
               " TO CONVERGE");
  }
}

/// Tells once of each farm that loses water like this.
template <class IsLost, class Tell>
void warn_of_lost_water(ZORDATA& zor, bool FarmWater::*is_told, IsLost is_lost, Tell tell) {
  // The flag to use comes as a pointer to member, so that lost runoff and lost surplus are told
  // independently. Flags live in FarmWater and are not cleared here, which keeps a farm from being
  // named again in later steps.
  RepeatedWarning lost;
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    FarmWater& water = zor.water(f);
    if (water.*is_told || !is_lost(zor.farm(f), water)) continue;
    water.*is_told = true;
    lost.note([&] {
      list_line();
      tell(f);
    });
  }
  lost.finish("FARMS");
}

void warn_of_lost_runoff(ZORDATA& zor) {
  warn_of_lost_water(
      zor, &FarmWater::loses_runoff,
      [](const Farm& farm, const FarmWater& water) {
        // A farm without drains has no reach that could take its runoff.
        return farm.drains.empty() && water.land.runoff >= NOTHING;
      },
      [&](int farm) {
        list_warning(" WARNING: NO STREAM TAKES WHAT RUNS OFF FARM ", integer(farm),
                     ": IT LEAVES THE MODEL");
        if (zor.settings.IRRFL == 1)
          list_line(
              " WITH IRRFL 1, SEGMENT 1 TAKES IT FROM FARMS THAT IT CROSSES ONLY, AND CANALS NEVER "
              "DO");
      });
}

void warn_of_lost_surplus(ZORDATA& zor) {
  warn_of_lost_water(
      zor, &FarmWater::loses_surplus,
      [](const Farm& farm, const FarmWater& water) {
        // Surplus of deliveries has two ways out, and each is checked against its own outlet: the
        // canal needs a head gate, the wells need at least one that is active.
        return (farm.head_gate == 0 && water.supply.to_canal > NOTHING) ||
               (water.active_wells == 0 && water.supply.to_wells > NOTHING);
      },
      [](int farm) {
        list_warning(" WARNING: FARM ", integer(farm),
                     " HAS NO CANAL OR WELL FOR THE REST OF ITS DELIVERIES: THAT LEAVES THE MODEL");
      });
}

// --- Net recharge ---

/// Values of IFNRCHPR. Others above 0 are the unit of binary records.
enum RechargeReport : int { recharge_array = 1, recharge_list, recharge_binary_list };

// Net recharge of one cell: percolation plus the flow that depends on the head where the crop is
// rooted. A rooted index of 0 means no such cell, so the head is then given as 0 rather than read
// from HNEW. Sums smaller than NOTHING become exactly 0, which keeps rounding remains out of
// reports and totals.
double net_recharge(const GRIDDATA& grid, const CellWater& water) {
  const double rate = water.percolation +
                      water.recharge.flow(water.rooted == 0 ? 0 : grid.HNEW.flat()(water.rooted));
  return std::fabs(rate) < NOTHING ? 0 : rate;
}

void put_recharge_array(int unit, const FarmTime& time, View2<const int> layers,
                        View2<const double> recharge) {
  const GRIDDATA& grid = current<GRIDDATA>();
  put_line(unit, " ");
  put_line(unit);
  put_line(unit, " FARM  NET  RECH.   PERIOD", integer(time.KPERIOD, 3), "   STEP",
           integer(time.KSTEP, 3), ",", integer(grid.NCOLS, 4), " COLUMNS,", integer(grid.NROWS, 4),
           " ROWS,", integer(grid.NLAYS, 3), " LAYERS       ELAPSED TIME", time.elapsed, " ",
           time.unit);
  put_line(unit);
  // Shared by the layer map and the rates; the caller's function decides how one value is
  // formatted, and each grid row becomes one line of text.
  const auto put_rows = [&](const auto& values, auto field) {
    for (int row = 1; row <= grid.NROWS; ++row) {
      std::string line;
      for (const auto value : values.slice(row)) line.append(field(value));
      put_line(unit, line);
    }
  };
  // With a single layer the map of layers would say nothing, so only the rates follow, and in
  // another number format.
  if (grid.NLAYS > 1) put_rows(layers, [](int layer) { return integer(layer, 12); });
  put_rows(recharge, [&](double value) {
    return grid.NLAYS > 1 ? fixed(value, 12, 4) : general_unscaled(value, 12, 6);
  });
}

std::vector<double> farm_totals(const GRIDDATA& grid, const ZORDATA& zor) {
  std::vector<double> totals;
  for (const Farm& farm : zor.farms) {
    // The reference is good only until the next emplace_back, which may move the vector's
    // elements; it is used up within this pass.
    double& total = totals.emplace_back(0);
    // Cell numbers count from 1 and last_cell is included, hence the i - 1 below. A farm with
    // cells 4 to 6 sums the entries 3, 4 and 5.
    for (int i = farm.first_cell; i <= farm.last_cell; ++i)
      total += net_recharge(grid, zor.cell_waters[std::size_t(i - 1)]);
  }
  return totals;
}

void list_recharge_saving(const char* title, int unit, const FarmTime& time) {
  list_line();
  list_line(" SAVING \"", title, "\" ON UNIT", integer(unit, 4), " AT TIME STEP",
            integer(time.KSTEP, 3), ", STRESS PERIOD", integer(time.KPERIOD, 4));
}

void put_farm_totals(ZORDATA& zor, const FarmTime& time, const std::vector<double>& totals) {
  const int unit = farm_output(zor, "FNRCH_LIST.OUT");
  // The column heading is written at the first step only; later steps append their rows below it.
  if (time.is_first()) put_line(unit, "  PER  STP", time.unit, "    FARM ID         RATE");
  int farm = 0;
  // Totals stand in farm order, so counting up before each use gives farm numbers from 1.
  for (const double total : totals)
    put_line(unit, integer(time.KPERIOD, 5), integer(time.KSTEP, 5), time.elapsed,
             integer(++farm, 11), general_unscaled(total, 17, 8));
}

void write_time_series(ZORDATA& zor, const FarmTime& time, const std::vector<double>& totals) {
  const int unit = farm_output(zor, "FNRCH_LIST_BIN.OUT", FileForm::binary);
  list_recharge_saving("TIME SERIES OF CUMULATIVE FARM NET RECHARGE FOR EACH FARM", unit, time);
  if (time.is_first()) binary_output(unit).write(farm_heading(time, {"RATE"}, 12));
  int farm = 0;
  for (const double total : totals) {
    // Here the period comes before the step, whereas write_farm_totals puts the step first.
    // Programs that read these files depend on the order and the types of the values, so neither
    // can change alone.
    write_binary(unit, time.KPERIOD, time.KSTEP);
    binary_output(unit).write(time.elapsed);
    write_binary(unit, ++farm, total);
  }
}

void write_farm_totals(int unit, const FarmTime& time, const std::vector<double>& totals) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const StepTime step = step_time(current<BASDATA>(), time.KSTEP, time.KPERIOD);
  list_recharge_saving("CUMULATIVE FARM NET RECHARGE FOR EACH FARM", unit, time);
  // One heading for the whole step, then the number of farms, then a pair of farm number and rate
  // for each. The count must stay ahead of the pairs, since it tells a reader how many follow.
  write_binary(unit, time.KSTEP, time.KPERIOD);
  binary_output(unit).write("FARM  NET  RECH.");
  write_binary(unit, grid.NCOLS, grid.NROWS, grid.NLAYS, step.DELT, step.PERTIME);
  binary_output(unit).write(time.elapsed);
  write_binary(unit, int(totals.size()));
  int farm = 0;
  for (const double total : totals) write_binary(unit, ++farm, total);
}

// --- The solver's limits ---

/// The first solver that closes by residuals, too, or else the last one; nothing without any.
std::optional<SolverLimits> main_solver(int GRIDNUM) {
  const std::vector<SolverLimits> solvers = solver_limits(GRIDNUM);
  // A null RCLOSE marks a solver that closes by heads alone. If the first solver has none and the
  // second has one, the second is taken; if neither has one, the last is.
  for (const SolverLimits& solver : solvers)
    if (solver.RCLOSE != nullptr) return solver;
  return solvers.empty() ? std::nullopt : std::optional(solvers.back());
}

// The limits are pointers, so each call changes the values that they point to and the cuts add up:
// with an HCLOSEPCT of 0.1, an HCLOSE of 0.01 becomes 0.009, then 0.0081. The settings are
// fractions and are shown as percentages. Without an RCLOSE, the listing shows 0 for it.
void lower_limits(const ZORDATA& zor, const SolverLimits& limits, const Cell& cell, double actual,
                  double desired) {
  *limits.HCLOSE = float(double(*limits.HCLOSE) * (1 - zor.settings.HCLOSEPCT));
  if (limits.RCLOSE != nullptr)
    *limits.RCLOSE = float(double(*limits.RCLOSE) * (1 - zor.settings.RCLOSEPCT));
  list_line();
  list_line(" HCLOSE & RCLOSE LOWERED BY ", fixed(100 * zor.settings.HCLOSEPCT, 4, 1), " % & ",
            fixed(100 * zor.settings.RCLOSEPCT, 4, 1), " % TO ",
            exponent(double(*limits.HCLOSE), 17, 3), " AND ",
            exponent(limits.RCLOSE == nullptr ? 0 : double(*limits.RCLOSE), 17, 3));
  list_line(" FOR MNW-PUMPING OF", fixed(actual, 15, 7),
            " TO CONVERGE TO ZOR PUMPING REQUIREMENT OF ", fixed(desired, 15, 7));
  list_line(" IN LAYER", integer(cell.layer, 5), ", ROW", integer(cell.row, 5), ", COLUMN",
            integer(cell.column, 5), ".");
  list_line(" SOLVER CONTINUES TO ITERATE WITH ADJUSTED HCLOSE AND RCLOSE");
  list_line();
}

}  // namespace

void ZOR2WELLCUT(int GRIDNUM) {
  ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  // While something is still pending the farms will ask anew, so what the wells gave for the
  // present request is no measure of their capacity yet.
  if (MNWDATA* const mnw = multi_node_wells(GRIDNUM); mnw != nullptr && !zor.open.pending())
    cut_capacities(select<GRIDDATA>(GRIDNUM), *mnw, zor);
}

Imbalance ZOR2IMBALANCE(int GRIDNUM) {
  const ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  // A pending matter outranks all measured changes: it counts as a full share of 1 and carries its
  // own name as the reason.
  if (const char* const pending = zor.open.pending()) return {1, pending};
  // From here on the worst case wins, beginning with what the rights have left open; canals and
  // farms replace it only with a larger share.
  Imbalance largest = zor.open.rights;
  if (const SFRDATA* const sfr = streams(GRIDNUM); sfr != nullptr)
    if (const Imbalance canals = change_of_canal_water(*sfr, zor); canals.is_worse_than(largest))
      largest = canals;
  const MNWDATA* const mnw = multi_node_wells(GRIDNUM);
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    const FarmWater& water = zor.water(f);
    // A surplus that no well takes shows in the farm's budget.
    const double most = zor.settings.IDEFFL == buy_from_outside ? water.QMAXF : HUGE_VAL;
    // Negative pumping is a surplus for the wells and counts as no need. Where a farm buys water
    // from outside, its wells owe no more than QMAXF, because the purchase covers the rest.
    const double needed = std::clamp(water.supply.pumping, 0.0, most);
    const double missing = needed - std::max(pumped_water(grid, mnw, zor, zor.farm(f)), 0.0);
    // With needed 100, pumped 90 and a demand of 200, the share is 10 / 200 = 0.05. Taking the
    // larger of demand and need keeps the divisor from falling below what is missing, so the share
    // can't exceed 1.
    const double all = std::max(water.supply.demand, needed);
    // Multiplying instead of dividing avoids 0 / 0 for a farm that needs nothing. The second
    // condition drops amounts that are negligible for the farm or tiny beside its QMAXF.
    if (missing > largest.share * all &&
        missing > std::max(negligible_water(zor, zor.farm(f)), 1E-9 * water.QMAXF))
      largest = {missing / all, "THE PUMPING OF FARM " + std::to_string(f)};
  }
  return largest;
}

// A farm asks for what it needs; whether its multi-node wells could give it shows when the step has
// converged.
void ZOR2MNWCLOSE(int GRIDNUM) {
  const ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const MNWDATA* const mnw = multi_node_wells(GRIDNUM);
  const std::optional<SolverLimits> limits = main_solver(GRIDNUM);
  if (mnw == nullptr || !limits) return;
  for (const FarmWell& well : zor.wells) {
    const int cell = pumped_cell(grid, mnw, well);
    if (cell == 0 || well.multi_node_well == 0) continue;
    const MultiNodeWell& source = mnw->well(well.multi_node_well);
    const double desired = source.desired, actual = desired * given_part(*mnw, source);
    // Both rates must differ from zero before the quotient means anything. A desired -100 against
    // an actual -80 gives 100 / 80 - 1 = 0.25, which is then compared with QCLOSE.
    if (std::fabs(actual) <= NOTHING || std::fabs(desired) <= NOTHING ||
        std::fabs(desired / actual - 1) <= zor.settings.QCLOSE)
      continue;
    lower_limits(zor, *limits, grid.cell_at(cell), actual, desired);
    // One well is enough: going on would lower the same limits again for each further well within
    // a single call.
    return;
  }
}

void ZOR2BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const MNWDATA* const mnw = multi_node_wells(GRIDNUM);
  const SFRDATA* const sfr = streams(GRIDNUM);
  const FarmTime time(KSTEP, KPERIOD);
  // In the period INONIRRSP, demand, supply and budgets are left out; solutions, lost water and
  // wells below are still reported.
  if (KPERIOD != zor.settings.INONIRRSP) {
    if (grid.active(UZF) && zor.settings.feeds_soil())
      take_soil_runoff(select<UZFDATA>(GRIDNUM), zor);
    std::vector<GivenWater> given;
    // Farm f ends up at index f - 1, the order in which both reports receive the list.
    for (int f = 1; f <= zor.settings.NFARM; ++f)
      given.push_back(water_given(grid, sfr, mnw, zor, f));
    warn_of_closure(zor);
    report_demand_and_supply(zor, time, given);
    report_farm_budgets(zor, time, given);
    report_cropped_parts(zor, time);
  }
  report_solutions(zor, KPERIOD, KSTEP);
  if (sfr != nullptr) warn_of_lost_runoff(zor);
  warn_of_lost_surplus(zor);
  report_farm_wells(grid, mnw, zor, time);
}

void ZOR2FNRCH(int KSTEP, int KPERIOD, int GRIDNUM) {
  ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const int IFNRCHPR = zor.settings.IFNRCHPR;
  const bool is_saved = current<BASDATA>().ICBCFL != 0;
  // Values up to recharge_binary_list choose a kind of report, so only larger ones can be units: 3
  // gives no unit here, 50 gives unit 50.
  const int unit = IFNRCHPR > recharge_binary_list ? IFNRCHPR : 0;
  const FarmTime time(KSTEP, KPERIOD);

  // Farm by farm in full records, cell by cell in compact ones
  const bool by_farm = unit != 0 && current<BASDATA>().ICBCFL == 1;
  // With unit 0 the report saves no cell records, as write_farm_totals then writes to that unit
  // instead; the cells are still added and booked.
  FlowReport report("FARM  NET  RECH.", by_farm ? 0 : unit, KSTEP, KPERIOD, CompactForm::layers);
  Array2<int> layers(grid.NCOLS, grid.NROWS);
  Array2<double> recharge(grid.NCOLS, grid.NROWS);
  // Columns that no farm cell fills below keep layer 1.
  std::fill(layers.begin(), layers.end(), 1);
  for (std::size_t i = 0; i < zor.cells.size(); ++i) {
    const CellWater& water = zor.cell_waters[i];
    // Skips land without a receiving cell, and cells that are inactive or have a constant head,
    // for which IBOUND is not positive.
    if (water.cell == 0 || grid.IBOUND.flat()(water.cell) <= 0) continue;
    const double rate = net_recharge(grid, water);
    report.add(water.cell, rate);
    layers(zor.cells[i].column, zor.cells[i].row) = grid.cell_at(water.cell).layer;
    recharge(zor.cells[i].column, zor.cells[i].row) = rate;
  }
  report.save_layers(layers, grid.NLAYS == 1);
  report.book();

  // A negative IFNRCHPR prints to the listing, and only in steps for which ICBCFL asks for output;
  // recharge_array writes to its own file in every step.
  if (IFNRCHPR == recharge_array || (IFNRCHPR < 0 && is_saved))
    put_recharge_array(IFNRCHPR < 0 ? listing() : farm_output(zor, "FNRCH_ARRAY.OUT"), time, layers,
                       recharge);
  if (IFNRCHPR == recharge_list) put_farm_totals(zor, time, farm_totals(grid, zor));
  if (IFNRCHPR == recharge_binary_list) write_time_series(zor, time, farm_totals(grid, zor));
  if (by_farm) write_farm_totals(unit, time, farm_totals(grid, zor));
}
