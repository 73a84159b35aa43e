// The main routine knows every package and calls its stages directly, in an order that matters:
// later stages read what earlier ones wrote at the same point of the run. A time step repeats its
// outer iteration until the solvers and all packages are at rest; then everybody reports. A step
// that finds no rest ends the run, and the listing tells what may help.
//
// CONTRIBUTING.md lists the places that a new package touches.

#include "driver/gwf2main.hpp"

#include <algorithm>
#include <optional>
#include <vector>

#include "boundaries/areal.hpp"
#include "boundaries/gwf2chd7.hpp"
#include "boundaries/gwf2drn7.hpp"
#include "boundaries/gwf2drt7.hpp"
#include "boundaries/gwf2ets7.hpp"
#include "boundaries/gwf2evt7.hpp"
#include "boundaries/gwf2fhb7.hpp"
#include "boundaries/gwf2ghb7.hpp"
#include "boundaries/gwf2mnw17.hpp"
#include "boundaries/gwf2rch7.hpp"
#include "boundaries/gwf2res7.hpp"
#include "boundaries/gwf2riv7.hpp"
#include "boundaries/gwf2wel7.hpp"
#include "driver/closed_cells.hpp"
#include "driver/dry_starts.hpp"
#include "driver/gwf2bas7.hpp"
#include "driver/run_clock.hpp"
#include "driver/what_to_check.hpp"
#include "farm/zor2.hpp"
#include "flow/flow_budget.hpp"
#include "flow/gwf2bcf7.hpp"
#include "flow/gwf2hfb7.hpp"
#include "flow/gwf2lpf7.hpp"
#include "lakes/gwf2gag7.hpp"
#include "lakes/gwf2lak7.hpp"
#include "observations/flow_observations.hpp"
#include "observations/gwf2hyd7.hpp"
#include "observations/obs2bas7.hpp"
#include "solvers/de47.hpp"
#include "solvers/gmg1.hpp"
#include "solvers/pcg7.hpp"
#include "solvers/sip7.hpp"
#include "solvers/solver_limits.hpp"
#include "solvers/solver_result.hpp"
#include "streams/gwf2sfr7.hpp"
#include "streams/gwf2str7.hpp"
#include "subsidence/gwf2ibs7.hpp"
#include "subsidence/gwf2sub7.hpp"
#include "subsidence/gwf2swt7.hpp"
#include "transport_link/lmt7.hpp"
#include "units/gwf2huf7.hpp"
#include "unsaturated/gwf2uzf1.hpp"
#include "utilities/file_types.hpp"
#include "utilities/grid_slots.hpp"
#include "utilities/imbalance.hpp"
#include "utilities/listing.hpp"
#include "utilities/missing_water.hpp"
#include "utilities/warnings.hpp"

namespace {

constexpr int GRIDNUM = 1;

void write_banner() {
  put_line(CONSOLE);
  put_line(CONSOLE, blanks(34), "TELLURA", EDITION);
  put_line(CONSOLE, blanks(4), TITLE, " GROUND-WATER FLOW MODEL");
  put_line(CONSOLE, blanks(29), "Version ", text(VERSIONTXT, 40));
  put_line(CONSOLE);
}

/// The types among these that the name file gives.
template <std::size_t N>
std::string named_types(const GRIDDATA& grid, const FileType (&types)[N]) {
  std::string named;
  for (const FileType type : types)
    if (grid.active(type)) named += " " + std::string(keyword_of(type));
  return named;
}

/// Conductances without a solver, or a solver without conductances, would deliver the starting
/// heads as a result; two flow packages would count storage twice.
void check_flow_and_solver(const GRIDDATA& grid) {
  const std::string flow = named_types(grid, {BCF6, LPF, ZAR2});
  const std::string solvers = named_types(grid, {SIP, DE4, PCG, GMG});
  if (flow.find(' ', 1) != std::string::npos)
    stop_run("THE NAME FILE GIVES MORE THAN ONE FLOW PACKAGE:", flow);
  if (!flow.empty() && solvers.empty())
    stop_run("THE NAME FILE GIVES THE FLOW PACKAGE", flow, " BUT NO SOLVER (SIP, DE4, PCG OR GMG)");
  if (flow.empty() && !solvers.empty())
    stop_run("THE NAME FILE GIVES THE SOLVER", solvers, " BUT NO FLOW PACKAGE (BCF6, LPF OR ZAR2)");
  const std::string for_units = named_types(grid, {LVDA, KDEP});
  if (!for_units.empty() && !grid.active(ZAR2))
    list_warning(" WARNING: THESE FILES ARE NOT READ, FOR THEY BELONG TO THE PACKAGE ZAR2:",
                 for_units);
}

void allocate_and_read(const std::string& NAMEFILE) {
  GWF2BAS7AR(OPENCLOSE_UNIT, GRIDNUM);
  const GRIDDATA& grid = current<GRIDDATA>();
  check_flow_and_solver(grid);
  if (grid.active(BCF6)) GWF2BCF7AR(GRIDNUM);
  if (grid.active(LPF)) GWF2LPF7AR(GRIDNUM);
  if (grid.active(ZAR2)) GWF2HUF7RPGD(GRIDNUM);
  if (grid.active(WEL)) GWF2WEL7AR(GRIDNUM);
  if (grid.active(DRN)) GWF2DRN7AR(GRIDNUM);
  if (grid.active(RIV)) GWF2RIV7AR(GRIDNUM);
  if (grid.active(EVT)) GWF2EVT7AR(GRIDNUM);
  if (grid.active(GHB)) GWF2GHB7AR(GRIDNUM);
  if (grid.active(RCH)) GWF2RCH7AR(GRIDNUM);
  if (grid.active(FHB)) GWF2FHB7AR(GRIDNUM);
  if (grid.active(RES)) GWF2RES7AR(GRIDNUM);
  if (grid.active(STR)) GWF2STR7AR(GRIDNUM);
  if (grid.active(IBS)) GWF2IBS7AR(GRIDNUM);
  if (grid.active(CHD)) GWF2CHD7AR(GRIDNUM);
  if (grid.active(HFB6)) GWF2HFB7AR(GRIDNUM);
  if (grid.active(SFR)) GWF2SFR7AR(GRIDNUM);
  if (grid.active(UZF)) GWF2UZF1AR(GRIDNUM);
  if (grid.active(LAK)) GWF2LAK7AR(GRIDNUM);
  if (grid.active(GAGE)) GWF2GAG7AR(GRIDNUM);
  if (grid.active(ETS)) GWF2ETS7ALP(GRIDNUM);
  if (grid.active(DRT)) GWF2DRT7AR(GRIDNUM);
  if (grid.active(SUB)) GWF2SUB7AR(GRIDNUM);
  if (grid.active(SIP)) SIP7AR(GRIDNUM);
  if (grid.active(DE4)) DE47AR(GRIDNUM);
  if (grid.active(PCG)) PCG7AR(GRIDNUM);
  if (grid.active(GMG)) GMG1ALG(GRIDNUM);
  if (grid.active(MNW1)) GWF2MNW17AR(NAMEFILE, GRIDNUM);
  if (grid.active(SWT)) GWF2SWT7AR(GRIDNUM);
  if (grid.active(HYD)) GWF2HYD7BAS7AR(GRIDNUM);
  if (grid.active(HYD) && grid.active(IBS)) GWF2HYD7IBS7AR(GRIDNUM);
  if (grid.active(HYD) && grid.active(SUB)) GWF2HYD7SUB7AR(GRIDNUM);
  OBS2BAS7AR(GRIDNUM);
  if (grid.active(DROB)) OBS2DRN7RP(GRIDNUM);
  if (grid.active(RVOB)) OBS2RIV7AR(GRIDNUM);
  if (grid.active(GBOB)) OBS2GHB7AR(GRIDNUM);
  if (grid.active(CHOB)) OBS2CHD7AR(GRIDNUM);
  if (grid.active(ZOR)) {
    ZOR2AR(GRIDNUM);
    ZOR2RDSIM(GRIDNUM);
  }
}

void start_period(int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  GWF2BAS7PRD(KPERIOD, GRIDNUM);
  if (grid.active(IBS)) GWF2IBS7RP(KPERIOD, GRIDNUM);
  if (grid.active(SUB)) GWF2SUB7RP(KPERIOD, GRIDNUM);
  if (grid.active(SWT)) GWF2SWT7RP(KPERIOD, GRIDNUM);
  if (grid.active(WEL)) GWF2WEL7RP(GRIDNUM);
  if (grid.active(DRN)) GWF2DRN7RP(GRIDNUM);
  if (grid.active(RIV)) GWF2RIV7RP(GRIDNUM);
  if (grid.active(EVT)) GWF2EVT7RPSS(GRIDNUM);
  if (grid.active(GHB)) GWF2GHB7RP(GRIDNUM);
  if (grid.active(RCH)) GWF2RCH7RPLL(GRIDNUM);
  if (grid.active(RES)) GWF2RES7RP(GRIDNUM);
  if (grid.active(STR)) GWF2STR7RP(GRIDNUM);
  if (grid.active(STR) && grid.active(HYD)) GWF2HYD7STR7RP(KPERIOD, GRIDNUM);
  if (grid.active(CHD)) GWF2CHD7RP(GRIDNUM);
  if (grid.active(SFR)) GWF2SFR7RP(KPERIOD, lakes_for_streams(GRIDNUM), GRIDNUM);
  if (grid.active(SFR) && grid.active(HYD)) GWF2HYD7SFR7RP(KPERIOD, GRIDNUM);
  if (grid.active(UZF)) GWF2UZF1RP(KPERIOD, GRIDNUM);
  if (grid.active(LAK)) GWF2LAK7RP(KPERIOD, GRIDNUM);
  if (grid.active(GAGE) && KPERIOD == 1) GWF2GAG7RP(GRIDNUM);
  if (grid.active(ETS)) GWF2ETS7RPSS(GRIDNUM);
  if (grid.active(DRT)) GWF2DRT7RP(GRIDNUM);
  if (grid.active(MNW1)) GWF2MNW17RP(KPERIOD, GRIDNUM);
  if (grid.active(ZOR)) ZOR2RP(KPERIOD, GRIDNUM);
}

void start_step(int KSTEP, int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  GWF2BAS7AD(KPERIOD, KSTEP, GRIDNUM);
  if (grid.active(CHD)) GWF2CHD7AD(KPERIOD, GRIDNUM);
  if (grid.active(BCF6)) GWF2BCF7AD(KPERIOD, GRIDNUM);
  if (grid.active(RES)) GWF2RES7AD(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(LPF)) GWF2LPF7AD(KPERIOD, GRIDNUM);
  if (grid.active(ZAR2)) GWF2HUF7AD(KPERIOD, GRIDNUM);
  if (grid.active(FHB)) GWF2FHB7AD(GRIDNUM);
  if (grid.active(LAK)) GWF2LAK7AD(KPERIOD, KSTEP, GRIDNUM);
  if (grid.active(MNW1)) GWF2MNW17AD(GRIDNUM);
  if (grid.active(ZOR)) ZOR2AD(KPERIOD, GRIDNUM);
  UMSGLINE("SOLVING FOR HEAD", "", listing());
  put_line(CONSOLE, " Solving:  Stress period: ", integer(KPERIOD, 5),
           "    Time step: ", integer(KSTEP, 5), "    Ground-Water Flow Eqn.");
}

/// Runs a stage that may look for the highest active cells: it must find the lakes, too.
template <class Stage>
void run_beside_lakes(int option, Stage stage) {
  std::optional<LakeMarks> marks;
  if (option == highest_active && current<GRIDDATA>().active(LAK)) marks.emplace(GRIDNUM);
  stage();
}

/// Every package adds its terms to the cell equations.
void formulate(int KITERNO, int KSTEP, int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  if (grid.active(MNW1)) look_at_multi_node_wells(GRIDNUM);
  if (flow_data() != nullptr) set_water_levels({KITERNO, KSTEP, KPERIOD}, GRIDNUM);
  GWF2BAS7FORM(GRIDNUM);
  if (grid.active(BCF6)) GWF2BCF7FORM(KITERNO, KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(LPF)) GWF2LPF7FORM(KITERNO, KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(ZAR2)) GWF2HUF7FORM(KITERNO, KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(HFB6)) GWF2HFB7FORM(GRIDNUM);
  if (grid.active(WEL)) GWF2WEL7FORM(GRIDNUM);
  if (grid.active(DRN)) GWF2DRN7FORM(GRIDNUM);
  if (grid.active(RIV)) GWF2RIV7FORM(GRIDNUM);
  if (grid.active(EVT)) run_beside_lakes(current<EVTDATA>().NEVTOP, [] { GWF2EVT7FORM(GRIDNUM); });
  if (grid.active(GHB)) GWF2GHB7FORM(GRIDNUM);
  if (grid.active(RCH)) run_beside_lakes(current<RCHDATA>().NRCHOP, [] { GWF2RCH7FORM(GRIDNUM); });
  if (grid.active(FHB)) GWF2FHB7FORM(GRIDNUM);
  if (grid.active(RES)) GWF2RES7FORM(GRIDNUM);
  if (grid.active(STR)) GWF2STR7FORM(GRIDNUM);
  if (grid.active(IBS)) GWF2IBS7FORM(KPERIOD, GRIDNUM);
  if (grid.active(ETS)) GWF2ETS7FORM(GRIDNUM);
  if (grid.active(DRT)) GWF2DRT7FORM(GRIDNUM);
  if (grid.active(ZOR)) ZOR2FORM(KITERNO, KPERIOD, KSTEP, GRIDNUM);
  if (grid.active(UZF)) GWF2UZF1FORM(KPERIOD, GRIDNUM);
  if (grid.active(SFR)) GWF2SFR7FORM(KITERNO, KSTEP, KPERIOD, lakes_for_streams(GRIDNUM), GRIDNUM);
  if (grid.active(LAK)) GWF2LAK7FORM(KITERNO, columns_for_lakes(GRIDNUM), GRIDNUM);
  if (grid.active(MNW1)) GWF2MNW17FORM(KITERNO, GRIDNUM);
  if (grid.active(SUB)) GWF2SUB7FORM(KITERNO, KPERIOD, GRIDNUM);
  if (grid.active(SWT)) GWF2SWT7FORM(KPERIOD, GRIDNUM);
}

/// The iteration has converged when every solver says so.
SolverResult solve(int KITERNO, int KSTEP, int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  SolverResult all = SolverResult::converged;
  const auto call = [&](FileType type, auto stage) {
    if (!grid.active(type) || all == SolverResult::failed) return;
    const SolverResult result = stage(KITERNO, KSTEP, KPERIOD, GRIDNUM);
    if (result != SolverResult::converged) all = result;
  };
  call(SIP, SIP7AP);
  call(DE4, DE47AP);
  call(PCG, PCG7AP);
  call(GMG, GMG1AP);
  return all;
}

/// The last of the solvers sets the limit of outer iterations for all of them: they judge closure
/// differently where only one is to come. Returns the limit; 0 without a solver.
int share_iteration_limit() {
  const std::vector<SolverLimits> solvers = solver_limits(GRIDNUM);
  if (solvers.empty()) return 0;
  const int limit = *solvers.back().MXITER;
  for (const SolverLimits& solver : solvers) *solver.MXITER = limit;
  return limit;
}

/// The package whose water is farthest from rest with the heads that the solvers agree on; after
/// the last iteration the one that is off most, whatever it needs for its rest.
Imbalance largest_imbalance(int KPERIOD, int last, bool last_iteration) {
  const GRIDDATA& grid = current<GRIDDATA>();
  Imbalance largest;
  const auto compare = [&](const Imbalance& other) {
    if (last_iteration ? other.share > largest.share : other.is_worse_than(largest))
      largest = other;
  };
  if (grid.active(EVT)) compare(GWF2EVT7IMBALANCE(GRIDNUM));
  if (grid.active(ETS)) compare(GWF2ETS7IMBALANCE(GRIDNUM));
  if (flow_data() != nullptr) compare(water_table_imbalance(last, GRIDNUM));
  if (grid.active(STR)) compare(GWF2STR7IMBALANCE(GRIDNUM));
  if (grid.active(SFR)) compare(GWF2SFR7IMBALANCE(KPERIOD, lakes_for_streams(GRIDNUM), GRIDNUM));
  if (grid.active(LAK)) compare(GWF2LAK7IMBALANCE(columns_for_lakes(GRIDNUM), GRIDNUM));
  if (grid.active(UZF)) compare(GWF2UZF1IMBALANCE(GRIDNUM));
  if (grid.active(IBS)) compare(GWF2IBS7IMBALANCE(KPERIOD, GRIDNUM));
  if (grid.active(SUB)) compare(GWF2SUB7IMBALANCE(KPERIOD, GRIDNUM));
  if (grid.active(SWT)) compare(GWF2SWT7IMBALANCE(KPERIOD, GRIDNUM));
  if (grid.active(MNW1)) compare(GWF2MNW17IMBALANCE(GRIDNUM));
  if (grid.active(ZOR)) compare(ZOR2IMBALANCE(GRIDNUM));
  return largest;
}

/// Whether the packages are at rest, too. After the last iteration the usual rest will do for all
/// of them, and a small one is a warning, so that sound models don't fail.
bool is_settled(int KPERIOD, int KITERNO, int last) {
  const bool last_iteration = KITERNO == last;
  const Imbalance rest = largest_imbalance(KPERIOD, last, last_iteration);
  if (rest.is_at_rest() || (last_iteration && rest.share <= Imbalance::AT_REST)) return true;
  if (!last_iteration) return false;
  const std::string fault =
      !rest.fault.empty() ? rest.fault
                          : "IS OFF BY " + general(100 * rest.share, 3) + " PERCENT OF ITS WATER";
  const std::string report = joined(rest.place, " ", fault, " AFTER THE LAST ITERATION");
  list_line();
  list_warning(rest.share > Imbalance::WRONG ? " NOT CONVERGED: " : " WARNING: ", report);
  current<BASDATA>().not_converged = " " + report;
  return rest.share <= Imbalance::WRONG;
}

/// The farms may take their budget from the final heads.
void formulate_farms_again(int KITERNO, int KSTEP, int KPERIOD) {
  if (current<GRIDDATA>().active(ZOR) && current<ZORDATA>().settings.IRECOMPQ)
    ZOR2FORM(KITERNO, KPERIOD, KSTEP, GRIDNUM);
}

/// SIP makes one sweep a call, but water tables are to follow heads, not sweeps. Once a step takes
/// long, the equations stand for several sweeps; where levels follow from what flows, until they
/// are nearly solved.
bool may_keep_equations(int KITERNO, int sweeps) {
  constexpr int LONG = 10, SOME_SWEEPS = 7, MOST_SWEEPS = 50;
  const GRIDDATA& grid = current<GRIDDATA>();
  if (KITERNO == 1 || !grid.active(SIP) || !follows_head(grid)) return false;
  if (flow_data()->levels_follow_flows)
    return sweeps < MOST_SWEEPS && !has_nearly_solved(current<SIPDATA>(), sweeps);
  return KITERNO > LONG && sweeps < SOME_SWEEPS;
}

/// Tells of cells whose heads no equation holds.
void advise_on_closed_cells(int unit = listing()) {
  const std::string advice = advice_on_closed_cells(GRIDNUM);
  if (!advice.empty()) put_line(unit, advice);
}

/// Where no water table moves, only the first iteration can find boundaries that the next one has.
bool hold_heads(int KITERNO, int KPERIOD, int MXITER) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const bool may_find_outlets = KITERNO < MXITER && (KITERNO == 1 || follows_head(grid));
  return grid.SSFLAG(KPERIOD) != 0 && hold_free_heads(may_find_outlets, GRIDNUM);
}

/// Repeats the outer iteration until solvers and packages agree; returns whether they did. Without
/// a flow package and a solver there is nothing to solve, and the heads stay.
bool iterate(int KSTEP, int KPERIOD, int MXITER) {
  if (MXITER == 0) return true;
  // A solver with a single call takes the step for linear. It is called again while a package isn't
  // at rest, but need not close what it could not close at once.
  constexpr int MOST_SINGLE_CALLS = 50;
  const bool single_call = MXITER == 1;
  const int last = single_call ? MOST_SINGLE_CALLS : MXITER;
  bool closed = false, is_held = false;
  int sweeps = 0;  // with the same equations
  for (int KITERNO = 1; KITERNO <= last; ++KITERNO, ++sweeps) {
    if (closed || KITERNO == last || !may_keep_equations(KITERNO, sweeps)) {
      formulate(KITERNO, KSTEP, KPERIOD);
      is_held = hold_heads(KITERNO, KPERIOD, MXITER);
      sweeps = 0;
    }
    const SolverResult result = solve(KITERNO, KSTEP, KPERIOD);
    if (result == SolverResult::failed) {
      advise_on_closed_cells();
      UHALT();
    }
    closed = result == SolverResult::converged;
    const bool may_end = closed && sweeps == 0 && !is_held;
    if (may_end && current<GRIDDATA>().active(ZOR)) ZOR2WELLCUT(GRIDNUM);
    if (may_end && is_settled(KPERIOD, KITERNO, last)) {
      formulate_farms_again(KITERNO, KSTEP, KPERIOD);
      if (flow_data() != nullptr) warn_of_missed_wetting(last, GRIDNUM);
      return true;
    }
    if (!closed && single_call) return false;
  }
  return false;
}

/// Writes the stream gages, if there are any, after each routing sub-step.
AfterSubStep stream_gages() {
  if (!current<GRIDDATA>().active(GAGE)) return {};
  return [](double time, bool leakage_is_due) { SGWF2GAG7SFROUT(time, leakage_is_due, GRIDNUM); };
}

/// Every package reports its flows.
void add_up_budget(int KSTEP, int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  if (flow_data() != nullptr) {
    report_storage(KSTEP, KPERIOD, GRIDNUM);
    report_specified_heads(KSTEP, KPERIOD, GRIDNUM);
    report_face_flows(KSTEP, KPERIOD, GRIDNUM);
  }
  if (grid.active(WEL)) GWF2WEL7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(DRN)) GWF2DRN7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(RIV)) GWF2RIV7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(EVT))
    run_beside_lakes(current<EVTDATA>().NEVTOP, [=] { GWF2EVT7BUDG(KSTEP, KPERIOD, GRIDNUM); });
  if (grid.active(GHB)) GWF2GHB7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(RCH))
    run_beside_lakes(current<RCHDATA>().NRCHOP, [=] { GWF2RCH7BUDG(KSTEP, KPERIOD, GRIDNUM); });
  if (grid.active(FHB)) GWF2FHB7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(RES)) GWF2RES7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(STR)) GWF2STR7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(IBS)) GWF2IBS7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(ETS)) GWF2ETS7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(DRT)) GWF2DRT7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(UZF)) GWF2UZF1BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(SFR)) SFR7BD(KSTEP, KPERIOD, lakes_for_streams(GRIDNUM), stream_gages(), GRIDNUM);
  if (grid.active(LAK)) GWF2LAK7BUDG(KSTEP, KPERIOD, columns_for_lakes(GRIDNUM), GRIDNUM);
  if (grid.active(LAK) && grid.active(GAGE)) SGWF2GAG7LAKOUT(GRIDNUM);
  if (grid.active(MNW1)) GWF2MNW17BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(SUB)) GWF2SUB7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(SWT)) GWF2SWT7BUDG(KSTEP, KPERIOD, GRIDNUM);
  if (!grid.active(ZOR)) return;
  if (current<ZORDATA>().settings.IMNWCLOSE) ZOR2MNWCLOSE(GRIDNUM);
  ZOR2BUDG(KSTEP, KPERIOD, GRIDNUM);
  ZOR2FNRCH(KSTEP, KPERIOD, GRIDNUM);
}

void write_transport_link(int KSTEP, int KPERIOD) {
  if (!current<GRIDDATA>().active(LMT6)) return;
  if (KSTEP == 1 && KPERIOD == 1) LMT6AR(GRIDNUM);
  LMT6OUTP(KSTEP, KPERIOD, GRIDNUM);
}

/// The head observations move the clock of all of them.
void take_observations(int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  OBS2BAS7SE(GRIDNUM);
  if (grid.active(DROB)) OBS2DRN7SE(KPERIOD, GRIDNUM);
  if (grid.active(RVOB)) OBS2RIV7SE(KPERIOD, GRIDNUM);
  if (grid.active(GBOB)) OBS2GHB7SE(KPERIOD, GRIDNUM);
  if (grid.active(CHOB)) OBS2CHD7SE(KPERIOD, GRIDNUM);
}

void finish_step(int KSTEP, int KPERIOD, bool converged) {
  const GRIDDATA& grid = current<GRIDDATA>();
  GWF2BAS7OCSTEP(KSTEP, KPERIOD, converged, GRIDNUM);
  add_up_budget(KSTEP, KPERIOD);
  write_transport_link(KSTEP, KPERIOD);
  take_observations(KPERIOD);
  GWF2BAS7OUTP(KSTEP, KPERIOD, converged, GRIDNUM);
  if (grid.active(IBS)) GWF2IBS7OUTP(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(ZAR2)) GWF2HUF7OUTP(KSTEP, KPERIOD, converged, GRIDNUM);
  if (grid.active(SUB)) GWF2SUB7OUTP(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(SWT)) GWF2SWT7OUTP(KSTEP, KPERIOD, GRIDNUM);
  if (grid.active(HYD)) GWF2HYD7BAS7OUTP(KSTEP, KPERIOD, GRIDNUM);
  flush_files();
}

/// Runs all periods, or up to the first time step that does not converge.
bool run_periods(RunNotes& notes) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const int MXITER = share_iteration_limit();
  if (grid.active(ZAR2)) GWF2HUF7CHECK(MXITER, GRIDNUM);
  for (int KPERIOD = 1; KPERIOD <= grid.NPER; ++KPERIOD) {
    start_period(KPERIOD);
    flush_files();  // only now do results take the place of those that were there
    for (int KSTEP = 1; KSTEP <= grid.NSTEPS(KPERIOD); ++KSTEP) {
      start_step(KSTEP, KPERIOD);
      if (KPERIOD == 1 && KSTEP == 1) warn_of_dry_starts();
      const bool settled = iterate(KSTEP, KPERIOD, MXITER);
      if (grid.active(SIP)) SIP7REPORT(KSTEP, KPERIOD, GRIDNUM);
      const bool converged = settled && !has_runaway_head();
      finish_step(KSTEP, KPERIOD, converged);
      if (converged) {
        if (KPERIOD == 1 && KSTEP == 1) warn_of_dry_ground_below_water();
        look_at_step(KSTEP, KPERIOD, GRIDNUM, notes);
        continue;
      }
      BASDATA& bas = current<BASDATA>();
      bas.not_converged = " THE RUN ENDED EARLY: TIME STEP " + std::to_string(KSTEP) +
                          " OF STRESS PERIOD " + std::to_string(KPERIOD) + " HAS NOT CONVERGED\n" +
                          bas.not_converged;
      return false;
    }
  }
  return true;
}

/// Whether cells have been wetted in the time step.
bool has_wetted_cells() {
  if (flow_data() == nullptr) return false;
  const std::vector<FlowLayer>& layers = flow_data()->layers;
  return std::any_of(layers.begin(), layers.end(), [](const FlowLayer& layer) {
    const auto& wetted = layer.tables.wetted;
    return std::find(wetted.begin(), wetted.end(), true) != wetted.end();
  });
}

/// The listing's last lines after a time step that did not converge.
void explain_failure() {
  const BASDATA& bas = current<BASDATA>();
  const bool in_first_step = bas.TOTTIME == double(bas.DELT);
  const std::string raise = in_first_step ? advice_on_dry_starts() : "";
  list_line(bas.not_converged);
  list_line(" WHAT MAY HELP, IN THIS ORDER:");
  advise_on_closed_cells();
  list_line(
      " - LOOK AT THE CELL NAMED ABOVE: A STEEP CONTRAST, A WRONG ELEVATION, A BOUNDARY TOO "
      "STRONG");
  if (has_wetted_cells())
    list_line(
        " - SEE \"CELL CONVERSIONS\" ABOVE: CELLS THAT DRY AND REWET TIME AND AGAIN NEED A "
        "SMALLER WETTING FACTOR");
  if (!raise.empty()) list_line(" - ", raise);
  if (current<GRIDDATA>().active(SIP))
    list_line(" - USE PCG: WHERE WATER TABLES FALL, SIP MAY NEVER CLOSE");
  list_line(
      " - ALLOW FIVE TIMES AS MANY OUTER ITERATIONS, AND IF THAT IS NOT ENOUGH SHORTER TIME STEPS");
  list_line(" - DAMP THE ITERATIONS (0.5 TO 0.9) ONLY WHERE HEADS SWING: ALL OTHERS TAKE LONGER");
}

/// Writes what is due at the end of the run, also after a time step that did not converge.
void finish_run(bool complete) {
  const GRIDDATA& grid = current<GRIDDATA>();
  warn_of_missing_water();
  if (complete && grid.active(MNW1)) GWF2MNW17END(GRIDNUM);
  if (grid.active(SUB)) GWF2SUB7END(GRIDNUM);
  if (grid.active(HOB)) OBS2BAS7OUTP(GRIDNUM);
  if (grid.active(DROB)) OBS2DRN7OUTP(GRIDNUM);
  if (grid.active(RVOB)) OBS2RIV7OUTP(GRIDNUM);
  if (grid.active(GBOB)) OBS2GHB7OUTP(GRIDNUM);
  if (grid.active(CHOB)) OBS2CHD7OUTP(GRIDNUM);
}

}  // namespace

bool GWF2MAIN(const std::string& argument) {
  write_banner();
  const std::string NAMEFILE = GWF2NAMEARG(argument);
  open_input(OPENCLOSE_UNIT, NAMEFILE);
  put_line(CONSOLE, " Using NAME file: ", NAMEFILE, " ");
  const Instant start = start_clock();
  allocate_and_read(NAMEFILE);
  RunNotes notes;
  const bool converged = run_periods(notes);
  finish_run(converged);
  if (converged) warn_of_unread_input();
  GWF2CLOCK(start);
  if (converged) {
    tell_what_to_check(GRIDNUM, notes);
  } else {
    explain_failure();
    put_line(CONSOLE, current<BASDATA>().not_converged);
    advise_on_closed_cells(CONSOLE);
  }
  flush_files();
  put_line(CONSOLE, " Listing file: ", file_name(listing()));
  release_all(GRIDNUM);
  put_line(CONSOLE, converged ? "  Normal termination of simulation"
                              : " FAILED TO MEET SOLVER CONVERGENCE CRITERIA");
  return converged;
}
