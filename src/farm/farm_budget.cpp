/*
 * Turns the state of the farms after a time step into listing lines, text lines and binary
 * records, and keeps the running volumes of the farm budgets. Demand and supply show the values
 * before and after a shortage was settled. A budget is an ordered list of labelled rates, and
 * headings, rates and volumes all follow that order. The given water is indexed by farm minus 1,
 * whereas zor.water and zor.farm take numbers from 1. The volumes grow with each call, so the
 * budgets must be reported exactly once per time step.
 */
#include "farm/farm_budget.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "utilities/budget_table.hpp"

namespace {

struct Item {
  const char* label;
  double value;
};

// --- Demand and supply ---

std::vector<Item> supply_items(const Supply& first, const GivenWater& given) {
  // The headings come from the labels of a call with empty arguments, so the order of this list
  // fixes the columns and the values under them together.
  const Supply& last = given.supply;
  return {{"TFDR-INI", first.demand},  {"NR-SWD-INI", first.non_routed},
          {"R-SWD-INI", first.routed}, {"QREQ-INI", first.pumping},
          {"TFDR-FIN", last.demand},   {"NR-SWD-FIN", last.non_routed},
          {"R-SWD-FIN", last.routed},  {"QREQ-FIN", last.pumping},
          {"Q-FIN", given.pumped}};
}

/// What the listing says about a shortage, under a heading of two lines each.
struct Comment {
  const char *above, *below;
  double value;
};

// Picks the extra columns by the mode in IDEFFL, not by the state of the farm: farms of one step
// get the same number of comments, and a farm without a shortage shows zeros or small rests under
// them. The heading printed for farm 1 relies on this.
std::vector<Comment> comments_on(const ZORDATA& zor, int farm, const Supply& last) {
  const FarmWater& water = zor.water(farm);
  // Without a shortage nothing was stored, so first equals last, is_less is false and the amounts
  // that depend on it are 0.
  const Supply first = water.before_shortage.value_or(last);
  const bool is_less = last.demand < first.demand;
  const double exceeds = std::max(last.pumping - water.QMAXF, 0.0);
  const double exceeded = is_less ? first.pumping - water.QMAXF : 0;
  if (zor.settings.IDEFFL == buy_from_outside)
    return {{"            QREQ EXCEEDS", "                QMAXF BY", exceeds}};
  if (zor.settings.IDEFFL == irrigate_less)
    return {{"            QREQ EXCEEDS", "                QMAXF BY", exceeded}};
  const Comment original{"  ORIGINAL QREQ EXCEEDED", "                QMAXF BY", exceeded};
  if (zor.settings.IDEFFL == fallow_some_crops)
    return {original, {"  QREQ OF PRIORITY CROPS", "  STILL EXCEEDS QMAXF BY", last.missing}};
  // What the wells were not asked for at first, which is the share of surface water. With a first
  // demand of 100 and pumping of 60 it is 40.
  const double at_first = first.demand - first.pumping;
  // Tells whether the reduced demand is below what surface water and full wells could give. With
  // 40 from above, QMAXF 50, a last demand of 80 and last pumping of 45, 10 is left: 40 - (80 -
  // 45) = 5 of surface water and 50 - 45 = 5 of ground water. The two columns add up to this rest.
  const bool is_left = is_less && at_first + water.QMAXF - last.demand > NOTHING;
  return {original,
          {"  SW-DEMAND FALLS BEHIND", "   ORIGINAL SW-SUPPLY BY",
           is_left ? at_first - (last.demand - last.pumping) : 0},
          {"  GW-DEMAND FALLS BEHIND", "                QMAXF BY",
           is_left ? water.QMAXF - last.pumping : 0}};
}

void list_demand_and_supply(const ZORDATA& zor, const FarmTime& time,
                            const std::vector<GivenWater>& given) {
  list_line(" ");
  list_line(" FARM DEMAND AND SUPPLY       PERIOD ", integer(time.KPERIOD, 4), "        STEP",
            integer(time.KSTEP, 4), "    ", integer(zor.settings.NFARM, 9),
            " FARMS       ELAPSED TIME", time.elapsed, " ", time.unit);
  // The title is printed in these modes too; only the table is left out.
  if (zor.settings.IDEFFL < fallow_some_crops) return;  // none of the forms below
  for (int farm = 1; farm <= zor.settings.NFARM; ++farm) {
    const auto& [supply, pumped] = given[std::size_t(farm - 1)];
    const std::vector<Comment> comments = comments_on(zor, farm, supply);
    // The heading waits for the first farm because its comments decide which columns follow. The
    // 139 blanks span the fixed columns: 8 for the farm, 11 for the efficiency and 5 times 24 for
    // the values. Each comment text is 24 characters wide, like the value below it.
    if (farm == 1) {
      std::string above = blanks(139), below = " FARM-ID" + blanks(8) + "OFE" + blanks(20) +
                                               "TFDR" + blanks(18) + "NR-SWD" + blanks(19) +
                                               "R-SWD" + blanks(20) + "QREQ" + blanks(23) + "Q";
      for (const Comment& comment : comments) {
        above += comment.above;
        below += comment.below;
      }
      list_line(above);
      list_line(below);
    }
    std::string line(integer(farm, 8));
    line.append(fixed(zor.water(farm).efficiency, 11, 4));
    for (const double value :
         {supply.demand, supply.non_routed, supply.routed, supply.pumping, pumped})
      line.append(fixed(value, 24, 4));
    for (const Comment& comment : comments) line.append(fixed(comment.value, 24, 4));
    list_line(line);
  }
}

// Writes the same values as text or as binary records. IFDSPR is either the code of the text file
// or itself the unit of the records.
void write_demand_and_supply(ZORDATA& zor, const FarmTime& time,
                             const std::vector<GivenWater>& given) {
  const int IFDSPR = zor.settings.IFDSPR, IDEFFL = zor.settings.IDEFFL;
  const bool is_text = IFDSPR == supply_file;
  const int unit = is_text ? farm_output(zor, "FDS.OUT") : IFDSPR;
  // The text file gets its heading once, in the first step of the first period, but the binary
  // records are begun anew in every step that has them.
  if (is_text && time.is_first()) {
    std::string heading = "  PER  STP" + time.unit + "    FID         OFE";
    // A width of 22 matches the blank and the 21 characters written for each value below.
    for (const Item& item : supply_items({}, {})) heading += text_at_right(item.label, 22);
    put_line(unit, heading, "  DEF-FLAG");
  } else if (!is_text) {
    std::vector<std::string> labels = {"OFE"};
    for (const Item& item : supply_items({}, {})) labels.emplace_back(item.label);
    labels.emplace_back("DEF-FLAG");
    begin_farm_records(unit, time, "FARM DEMAND AND SUPPLY", "FM DEMAND&SUPPLY", zor.settings.NFARM,
                       labels);
  }
  for (int farm = 1; farm <= zor.settings.NFARM; ++farm) {
    const FarmWater& water = zor.water(farm);
    const GivenWater& last = given[std::size_t(farm - 1)];
    // A farm that had no shortage shows its final supply as the initial one, too.
    const auto items = supply_items(water.before_shortage.value_or(last.supply), last);
    if (is_text) {
      std::string line(integer(time.KPERIOD, 5));
      line.append(integer(time.KSTEP, 5)).append(time.elapsed).append(integer(farm, 7));
      line.append(fixed(water.efficiency, 12, 4));
      for (const Item& item : items) line.append(" ").append(farm_value(item.value, 21));
      put_line(unit, line, integer(IDEFFL, 10));
    } else {
      // The fields stand in the order of the labels given to begin_farm_records, after the time
      // and the farm.
      write_binary(unit, time.KPERIOD, time.KSTEP);
      binary_output(unit).write(time.elapsed);
      write_binary(unit, farm, water.efficiency);
      for (const Item& item : items) write_binary(unit, item.value);
      write_binary(unit, IDEFFL);
    }
  }
}

// --- Farm budgets ---

/// A supply below 0 leaves the farm.
struct InAndOut {
  // At most one of the two is above 0: a supply of -5 gives in 0 and out 5.
  double in, out;
  InAndOut(double supply) : in(std::max(0.0, supply)), out(std::max(0.0, -supply)) {}  // NOLINT
};

/// The items of a farm's budget: rates in, their total, rates out, their total, and the difference.
/// The discrepancy follows them.
struct FarmBudget {
  std::vector<Item> items;
  std::size_t total_in, total_out;  ///< their places

  // The place of the total is the size of items before anything is appended, which works because
  // items is declared, and so initialized, before total_in. In the compact form 4 rates in take
  // places 0 to 3, total_in is 4, the 4 rates out follow, total_out is 9 and the difference is at
  // 10.
  FarmBudget(std::vector<Item> into, double in, const std::vector<Item>& out_of, double out)
      : items(std::move(into)), total_in(items.size()) {
    items.push_back({"Q-tot-in", in});
    items.insert(items.end(), out_of.begin(), out_of.end());
    total_out = items.size();
    items.push_back({"Q-tot-out", out});
    items.push_back({"Q-in-out", in - out});
  }
};

FarmBudget budget_of(const ZORDATA& zor, int farm, const GivenWater& given, bool is_compact) {
  const LandBudget& land = zor.water(farm).land;
  // A farm with a canal of its own counts its routed supply as routed, one without as semi-routed.
  // The other of the two items is then 0, so the sums below can add both.
  const bool is_routed = zor.farm(farm).CANALLEN > 0;
  const InAndOut not_routed(given.supply.non_routed), wells(given.pumped),
      semi_routed(is_routed ? 0 : given.supply.routed), routed(is_routed ? given.supply.routed : 0);
  const double evaporated =
      land.evaporated_irrigation + land.evaporated_rain + land.evaporated_ground_water;
  const double transpired =
      land.transpired_irrigation + land.transpired_rain + land.transpired_ground_water;
  const double canals_in = not_routed.in + semi_routed.in + routed.in;
  const double canals_out = not_routed.out + semi_routed.out + routed.out;
  // Ground water that plants and soil take up directly counts as inflow here and again as outflow
  // within evaporated and transpired, so it cancels in the difference.
  const double ground_water = land.evaporated_ground_water + land.transpired_ground_water;
  const double out =
      evaporated + transpired + land.runoff + land.percolation + canals_out + wells.out;
  double in = land.rain + canals_in + wells.in + ground_water;
  const bool buys = zor.settings.IDEFFL == buy_from_outside;
  // Water from outside fills just the gap that is left: with 120 out and 100 in, 20 are bought and
  // the budget closes. A surplus buys nothing.
  const double bought = buys ? std::max(out - in, 0.0) : 0;
  in += bought;
  if (is_compact)
    return {{{"Q-p-in", land.rain},
             {"Q-sw-in", canals_in},
             {"Q-gw-in", wells.in + ground_water},
             {"Q-ext-in", bought}},
            in,
            {{"Q-et-out", evaporated + transpired},
             {"Q-ineff-out", land.runoff + land.percolation},
             {"Q-sw-out", canals_out},
             {"Q-gw-out", wells.out}},
            out};
  // The detailed form moves soil_runoff from percolation to runoff. With runoff 3, percolation 10
  // and soil runoff 2 the items are 5 and 8, still 13 together, so the total out holds for both
  // forms.
  return {{{"Q-p-in", land.rain},
           {"Q-nrd-in", not_routed.in},
           {"Q-srd-in", semi_routed.in},
           {"Q-rd-in", routed.in},
           {"Q-wells-in", wells.in},
           {"Q-egw-in", land.evaporated_ground_water},
           {"Q-tgw-in", land.transpired_ground_water},
           {"Q-ext-in", bought}},
          in,
          {{"Q-ei-out", land.evaporated_irrigation},
           {"Q-ep-out", land.evaporated_rain},
           {"Q-egw-out", land.evaporated_ground_water},
           {"Q-ti-out", land.transpired_irrigation},
           {"Q-tp-out", land.transpired_rain},
           {"Q-tgw-out", land.transpired_ground_water},
           {"Q-run-out", land.runoff + land.soil_runoff},
           {"Q-dp-out", land.percolation - land.soil_runoff},
           {"Q-nrd-out", not_routed.out},
           {"Q-srd-out", semi_routed.out},
           {"Q-rd-out", routed.out},
           {"Q-wells-out", wells.out}},
          out};
}

/// What rounding leaves of a farm without water is no discrepancy.
double farm_discrepancy(double in, double out) {
  return std::fabs(in + out) > NOTHING ? percent_discrepancy(in, out) : 0;
}

/// The labels of the rates, then those of the volumes.
std::vector<std::string> budget_labels(const FarmBudget& budget, const char* discrepancy) {
  std::vector<std::string> labels;
  for (const char* const quantity : {"Q", "V"}) {
    // Skipping the first character of a label drops its Q: "Q-p-in" becomes "V-p-in" in the second
    // round. Labels of items must therefore begin with a single letter for the quantity.
    for (const Item& item : budget.items) labels.push_back(quantity + std::string(item.label + 1));
    labels.push_back(quantity + std::string("-") + discrepancy);
  }
  return labels;
}

// Needs the budget of one farm only for its labels, which are the same for all farms of a step.
void begin_budget_file(int unit, bool is_text, const FarmTime& time, bool is_compact, int farms,
                       const FarmBudget& budget) {
  if (!is_text) {
    begin_farm_records(unit, time, is_compact ? "COMPACT  FARM BUDGET" : "DETAILED FARM BUDGET",
                       is_compact ? "COMPACT FARM BUD" : "DETAILED FARM BD", farms,
                       budget_labels(budget, "Discrep."));
  } else if (time.is_first()) {
    // A width of 18 places each label above the end of its value, as the lines have one blank
    // after the farm and then 17 characters and a blank for each value.
    put_line(unit, farm_heading(time, budget_labels(budget, "Discrepancy[%]"), 18));
  }
}

void write_budget(int unit, bool is_text, const FarmTime& time, int farm,
                  const std::vector<double>& values) {
  if (!is_text) {
    write_binary(unit, time.KPERIOD, time.KSTEP);
    binary_output(unit).write(time.elapsed);
    write_binary(unit, farm);
    for (const double value : values) write_binary(unit, value);
    return;
  }
  std::string line(integer(time.KPERIOD, 12));
  line.append(integer(time.KSTEP, 12)).append(time.elapsed).append(integer(farm, 12)).append(" ");
  for (const double value : values) line.append(farm_value(value, 17)).append(" ");
  put_line(unit, line);
}

}  // namespace

// Sends the report to the listing or to a file by the value of IFDSPR. Values up to
// list_every_step list each step, list_saved_steps only those with ICBCFL set, and values above
// supply_file are units that also need has_farm_records.
void report_demand_and_supply(ZORDATA& zor, const FarmTime& time,
                              const std::vector<GivenWater>& given) {
  const int IFDSPR = zor.settings.IFDSPR;
  if (IFDSPR <= list_every_step || (IFDSPR == list_saved_steps && current<BASDATA>().ICBCFL != 0))
    list_demand_and_supply(zor, time, given);
  else if (IFDSPR == supply_file || (IFDSPR > supply_file && has_farm_records()))
    write_demand_and_supply(zor, time, given);
}

void report_farm_budgets(ZORDATA& zor, const FarmTime& time, const std::vector<GivenWater>& given) {
  constexpr int LAST_TEXT = 2;
  const int IFBUDPR = zor.settings.IFBUDPR, farms = zor.settings.NFARM;
  if (IFBUDPR <= 0) return;
  // The parity picks the form and the size the kind of file: 1 is compact text, 2 detailed text,
  // 51 compact records on unit 51 and 52 detailed records on unit 52.
  const bool is_compact = IFBUDPR % 2 == 1, is_text = IFBUDPR <= LAST_TEXT;
  const bool is_due = is_text || has_farm_records();
  const int unit =
      !is_text ? IFBUDPR : farm_output(zor, is_compact ? "FB_COMPACT.OUT" : "FB_DETAILS.OUT");
  const auto DELT = double(current<BASDATA>().DELT);
  for (int farm = 1; farm <= farms; ++farm) {
    const FarmBudget budget = budget_of(zor, farm, given[std::size_t(farm - 1)], is_compact);
    if (farm == 1 && is_due) begin_budget_file(unit, is_text, time, is_compact, farms, budget);
    const auto& items = budget.items;
    std::vector<double>& volumes = zor.water(farm).FBCUMVOL;
    // New places start at 0, and in later steps the size is unchanged, so the totals stay. The two
    // forms have different numbers of items, so the form must not change during a run.
    volumes.resize(items.size());
    std::vector<double> values;
    for (const Item& item : items) values.push_back(item.value);
    values.push_back(farm_discrepancy(items[budget.total_in].value, items[budget.total_out].value));
    // The values are collected in the order of budget_labels: rates, their discrepancy, volumes,
    // their discrepancy. The totals are summed over time like any other item, so the same places
    // find them among the volumes.
    for (std::size_t i = 0; i < items.size(); ++i) {
      volumes[i] += items[i].value * DELT;
      values.push_back(volumes[i]);
    }
    values.push_back(farm_discrepancy(volumes[budget.total_in], volumes[budget.total_out]));
    // Only the writing depends on the output control. The volumes above grow in steps without
    // records as well, or later totals would lack those steps.
    if (is_due) write_budget(unit, is_text, time, farm, values);
  }
}

void report_cropped_parts(ZORDATA& zor, const FarmTime& time) {
  const int IOPTPR = zor.settings.IOPTPR;
  // Only 1 and -1 are served here: 1 writes to the file, -1 to the listing.
  if (!zor.settings.chooses_acreage() || std::abs(IOPTPR) != 1) return;
  const int unit = IOPTPR < 0 ? listing() : farm_output(zor, "ACR_OPT.OUT");
  put_line(unit, " ");
  put_line(unit, " FRACTIONS OF ACTIVE CELL ACREAGE (-1.000 = NO-FARM CELL)       PERIOD ",
           integer(time.KPERIOD, 4), "        STEP", integer(time.KSTEP, 4), "    ",
           integer(zor.settings.NFARM, 9), " FARMS       ELAPSED TIME", time.elapsed, " ",
           time.unit);
  const GRIDDATA& grid = current<GRIDDATA>();
  Array2<double> parts(grid.NCOLS, grid.NROWS);
  // Cells that belong to no entry of zor.cells keep this -1, which the title explains to the
  // reader.
  std::fill(parts.begin(), parts.end(), -1.0);
  for (std::size_t i = 0; i < zor.cells.size(); ++i)
    parts(zor.cells[i].column, zor.cells[i].row) = zor.cell_waters[i].cropped;
  for (int row = 1; row <= grid.NROWS; ++row) {
    std::string line = " ";
    for (const double part : parts.slice(row)) line.append(fixed(part, 8, 3));
    put_line(unit, line);
  }
}
