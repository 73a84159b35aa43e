/*
 * Settles the lakes after a time step is solved. The last stage comes first, because rain,
 * evaporation, outflow and seepage depend on it. The seepage through the faces is then booked for
 * the flow report, the soil and the lakes' rates. From those rates follows the volume in a
 * transient step, and after it the stage, and last water runs over the sills. The steps pass their
 * results on through Lake::rates, LKSTGNEW and LKVOL, so their order is fixed.
 */
#include <algorithm>
#include <vector>

#include "lakes/connected_lakes.hpp"
#include "lakes/gwf2lak7.hpp"
#include "lakes/lake_flows.hpp"
#include "lakes/lake_reports.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"

// Signs stay as they are: a withdrawal of -2 over a time of 10 adds -20. A new field of LakeWater
// needs its line here, or its volume since the run began stays 0.
void LakeWater::add(const LakeWater& rates, double time) {
  precipitation += rates.precipitation * time;
  evaporation += rates.evaporation * time;
  runoff += rates.runoff * time;
  soil_runoff += rates.soil_runoff * time;
  ground_in += rates.ground_in * time;
  ground_out += rates.ground_out * time;
  stream_in += rates.stream_in * time;
  stream_out += rates.stream_out * time;
  withdrawal += rates.withdrawal * time;
  connected += rates.connected * time;
}

namespace {

constexpr const char* LAKE_SEEPAGE = "   LAKE  SEEPAGE";

/// Finds the last stages of the time step, and what passes through the lakes but for the ground.
void close_stages(const GRIDDATA& grid, LAKDATA& lak, const LakeSurroundings& surroundings) {
  gather_inflows(lak);
  find_edges(grid, lak);
  for (Lake& lake : lak.lakes) {
    if (lake.basin.empty()) continue;
    // LKSTGNEW is still the stage of the last iteration here, and the search sets out from it.
    const LakeState state =
        find_stage(surroundings.balance(lake), lake.LKSTGNEW, double(lak.SSCNCR), lak.NSSITR);
    lake.progress.state = state;
    lake.progress.last_stage = lake.progress.followed = state.stage;
    lake.LKSTGNEW = state.stage;
    lake.rates.precipitation = double(lake.PRECIP) * state.area;
    lake.rates.evaporation = state.evaporation;
    lake.rates.stream_out = state.outflow + state.specified_outflow;
    // Added water goes in as it was read. A true withdrawal is what the search found at this
    // stage, which may be less than was asked.
    lake.rates.withdrawal = lake.WITHDRAW < 0 ? double(lake.WITHDRAW) : state.withdrawal;
    // book_seepage sums over the faces and so has to start from 0. connect_lakes sets the exchange
    // over sills just for lakes that gain or lose by it.
    lake.rates.ground_in = lake.rates.ground_out = lake.rates.connected = lake.LKCONDSUM = 0;
  }
}

[[noreturn]] void stop_without_aquifer(const GRIDDATA& grid, const LakeFace& face, int number) {
  const auto [k, r, c] = grid.cell_at(face.cell);
  stop_run("ERROR - NO AQUIFER UNDER LAKE CELL ", integer(number, 5), "; COLUMN ", integer(c, 5),
           "; ROW ", integer(r, 5), "; AND LAYER ", integer(k, 5), ".\n PROGRAM STOPPING ");
}

void list_seepage(const GRIDDATA& grid, int number, int cell, double rate, int KSTEP, int KPERIOD) {
  const auto [k, r, c] = grid.cell_at(cell);
  list_line(" ", LAKE_SEEPAGE, "   PERIOD", integer(KPERIOD, 3), "   STEP", integer(KSTEP, 3),
            "   NODE", integer(number, 4), "   LAYER", integer(k, 3), "   ROW", integer(r, 4),
            "   COL", integer(c, 4), "   RATE", general_unscaled(rate, 15, 7));
}

void book_seepage(const GRIDDATA& grid, LAKDATA& lak, const LakeSurroundings& surroundings,
                  int KSTEP, int KPERIOD, FlowReport& report) {
  if (report.listed()) list_line("\n");
  for (std::size_t i = 0; i < lak.faces.size(); ++i) {
    const LakeFace& face = lak.faces[i];
    const int number = int(i) + 1;
    const FaceFlow flow = surroundings.flow(face);
    // A bed that conducts must have an aquifer cell to take its seepage; cell 0 says that there is
    // none.
    if (flow.cell == 0 && face.type == lake_above && face.LKIFCOND > 0)
      stop_without_aquifer(grid, face, number);
    surroundings.offer_to_soil(face, flow);
    // The list was opened for as many entries as there are faces, so a face without an aquifer
    // cell still writes one, under its own cell.
    const int cell = flow.cell != 0 ? flow.cell : face.cell;
    if (report.listed()) list_seepage(grid, number, cell, flow.rate, KSTEP, KPERIOD);
    const float type = float(face.type);
    report.add_entry(cell, flow.rate, &type);
    report.add(cell, flow.rate);
    Lake& lake = lak.lake(face.lake);
    lake.LKCONDSUM += flow.conductance;
    // A positive rate enters the aquifer and leaves the lake. A rate of -3 counts as 3 of
    // ground_in; a rate of 5 with 2 for the soil counts as 7 of ground_out.
    lake.rates.ground_in += std::max(-flow.rate, 0.0);
    lake.rates.ground_out += std::max(flow.rate, 0.0) + flow.soil;
  }
}

/// In a transient step the volume changes by what the budget shows, and the stage follows.
void close_volumes(LAKDATA& lak) {
  for (Lake& lake : lak.lakes) {
    if (lake.basin.empty()) continue;
    const LakeWater& water = lake.rates;
    const double gain = water.precipitation - water.evaporation + water.runoff + water.soil_runoff +
                        water.ground_in - water.ground_out + water.stream_in - water.stream_out -
                        water.withdrawal;
    // More cannot leave than was there: a volume of 100 with a gain of -30 over a time of 5 would
    // come to -50, and becomes 0.
    lake.LKVOL = lak.step.steady ? lake.basin.volume(lake.LKSTGNEW)
                                 : std::max(lake.LKVOLSTEP + gain * lak.step.DELT, 0.0);
    if (!lak.step.steady) lake.LKSTGNEW = lake.basin.stage(lake.LKVOL);
    if (lake.LKSTGNEW <= lake.basin.bottom()) lake.LKVOL = 0;
  }
}

ConnectedLakes find_systems(const LAKDATA& lak) {
  ConnectedLakes all;
  // Lakes without a basin get a pond too, so that a pond has the same index as its lake. The sills
  // below leave them out.
  for (const Lake& lake : lak.lakes) all.ponds.push_back({&lake.basin, lake.LKSTGNEW});
  for (const LakeSystem& system : lak.systems)
    for (std::size_t i = 1; i < system.LKSYSLAKE.size() && system.LKSYSLAKE[i] != 0; ++i) {
      const std::size_t centre = std::size_t(system.LKSYSLAKE[0] - 1),
                        other = std::size_t(system.LKSYSLAKE[i] - 1);
      if (!lak.lakes[centre].basin.empty() && !lak.lakes[other].basin.empty())
        all.sills.push_back({centre, other, double(system.LKSILL[i - 1])});
    }
  return all;
}

/// Lets water run over the sills. Returns the sets of lakes that it joined.
std::vector<LakeSet> connect_lakes(LAKDATA& lak, int KSTEP) {
  if (lak.systems.empty() || lak.step.steady) return {};
  ConnectedLakes lakes = find_systems(lak);
  // The sets are found before settle moves the stages in lakes.
  std::vector<LakeSet> sets = find_sets(lakes);
  if (sets.empty()) return {};
  const std::vector<double> gained = settle(lakes);
  for (const LakeSet& set : sets) list_connected(lak, set, lakes, gained, KSTEP);
  for (std::size_t i = 0; i < lak.lakes.size(); ++i) {
    if (gained[i] == 0) continue;
    Lake& lake = lak.lakes[i];
    // settle gives volumes, the budget wants rates: 50 gained in a step of 5 is booked as 10.
    // close_volumes left this exchange out, so the volume takes it up here.
    lake.rates.connected = gained[i] / lak.step.DELT;
    lake.LKVOL += gained[i];
    lake.LKSTGNEW = lakes.ponds[i].stage;
  }
  return sets;
}

/// Saved heads show the stages of the lakes.
void show_stages(GRIDDATA& grid, const LAKDATA& lak, double HNOFLO) {
  for (const LAKDATA::LakeCell& place : lak.cells) {
    const auto [k, r, c] = grid.cell_at(place.cell);
    const double stage = lak.lake(lak.LKARR(c, r, k)).LKSTGNEW;
    // With a stage of 95, a lake cell with its bottom at 100 shows HNOFLO, and the one below it
    // with its bottom at 90 shows 95.
    grid.HNEW(c, r, k) = stage > double(grid.bottom(k)(c, r)) ? stage : HNOFLO;
  }
}

}  // namespace

void GWF2LAK7BUDG(int KSTEP, int KPERIOD, const SoilColumns& soil, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  FlowReport report(LAKE_SEEPAGE, lak.LKCBCUNIT, KSTEP, KPERIOD);
  report.begin_list(int(lak.faces.size()), {"IFACE           "});
  if (!lak.faces.empty()) {
    const LakeSurroundings surroundings(lak, soil);
    close_stages(grid, lak, surroundings);
    book_seepage(grid, lak, surroundings, KSTEP, KPERIOD, report);
    report.save_array();
    close_volumes(lak);
    const std::vector<LakeSet> sets = connect_lakes(lak, KSTEP);
    for (Lake& lake : lak.lakes) {
      // Area and summed volumes wait for connect_lakes, which may still change the stage and the
      // rates.
      lake.LKSURFAREA = lake.basin.area(lake.LKSTGNEW);
      lake.volumes.add(lake.rates, lak.step.DELT);
    }
    list_extreme_stages(grid, lak, lak.step.steady);
    if (is_printed(lak)) list_budgets(lak, sets, KSTEP, KPERIOD);
    show_stages(grid, lak, double(select<BASDATA>(GRIDNUM).HNOFLO));
  }
  report.book();
}
