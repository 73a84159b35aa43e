#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "lakes/gwf2lak7.hpp"
#include "lakes/lake_flows.hpp"
#include "utilities/listing.hpp"

void GWF2LAK7AD(int KPERIOD, int KSTEP, int GRIDNUM) {
  LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  grid.LAKES.assign(lak.lakes.size(), {});
  const bool steady = grid.SSFLAG(KPERIOD) != 0;
  lak.step = {steady, double(select<BASDATA>(GRIDNUM).DELT), steady ? 1 : double(lak.THETA)};
  const bool first = KPERIOD == 1 && KSTEP == 1;
  for (Lake& lake : lak.lakes) {
    const double stage = first ? double(lake.LKSTGINI) : lake.LKSTGNEW;
    // A stage below the bottom is an empty lake, not a hole to fill first.
    lake.LKSTGNEW = lake.basin.empty() ? stage : std::max(stage, lake.basin.bottom());
    lake.LKSTGOLD = lake.LKSTGNEW;
    lake.LKVOLSTEP = lake.basin.volume(lake.LKSTGOLD);
    lake.progress = {};
  }
}

namespace {

double stream_inflow(const Lake& lake, const SFRDATA& sfr) {
  double sum = 0;
  for (const int segment : lake.LKOUTSEG) sum += sfr.segment(segment).lake_inflow();
  return sum;
}

/// How far a lake is from rest, as a share of the water that passes through it.
double unrest(const Lake& lake, const LakeBalance& balance, double stage, const LAKDATA& lak) {
  const LakeState state = find_stage(balance, stage, double(lak.SSCNCR), lak.NSSITR);
  if (!state.has_stage) return 1;
  const double gains = -seepage(balance, state.stage, 0),
               losses = seepage(balance, state.stage, state.seepage_share) + gains;
  const double streams = state.outflow + state.specified_outflow;
  const double passing = std::max(balance.inflow + balance.precipitation * state.area + gains,
                                  streams + state.withdrawal + state.evaporation + losses);
  const double in_equations = seepage(balance, stage, lake.progress.state.seepage_share);
  const double error = std::fabs(losses - gains - in_equations) +
                       (lake.LKOUTSEG.empty() ? 0 : std::fabs(streams - lake.progress.streams_had));
  double conductance = 0;
  for (const SeepingFace& face : balance.faces) conductance += face.conductance;
  constexpr double EQUAL_HEADS = 1E-10;
  return passing > EQUAL_HEADS * conductance ? error / passing : 0;
}

/// A lake that leaves its shelf or runs dry may swing between two stages. Then the solvers hold it
/// for a while, each time for longer. What is within the closure criterion is no swing.
void follow_swings(LakeProgress& progress, double change, double closure) {
  constexpr int LONGEST = 1 << 20;
  const double last = std::exchange(progress.change, change);
  const double size = std::fabs(change);
  if (last * change < 0 && size > closure && size > 0.5 * std::fabs(last)) {
    progress.held = progress.next_held;
    progress.next_held = std::min(2 * progress.next_held, LONGEST);
  }
  if (progress.held == 0) return;
  --progress.held;
  progress.state.rise = 0;
}

/// As the lake falls, its shelves dry and evaporate less: so it falls less far. While it falls
/// fast, all of it counts as a shelf above the next bed down. Solvers know of no bottom, and would
/// take the heads around a lake that runs dry far below it.
void let_shelves_dry(const LakeBalance& balance, int KITERNO, double change, LakeState& state) {
  constexpr int QUICK_ITERATIONS = 5;  // in which lakes move as if their shelves stayed wet
  constexpr double FAST = 0.03;        // of the depth above that bed
  const double evaporation = balance.evaporation - balance.precipitation;
  if (state.rise <= 0 || evaporation <= 0) return;
  const double stage = balance.weighted(state.stage), bottom = balance.basin->bottom();
  double lowest = balance.weighted(bottom), drying = balance.wet_area(state.stage);
  const double bed = std::max(balance.basin->terrace(stage), lowest);
  if (KITERNO == 1 || -change > FAST * (stage - bed))
    lowest = bed;
  else if (KITERNO > QUICK_ITERATIONS)
    drying -= balance.wet_area(bottom);
  else
    return;
  if (stage > lowest) state.rise = 1 / (1 / state.rise + evaporation * drying / (stage - lowest));
}

/// Adds a lake's seepage to the cells' equations. What depends on head and stage goes to the
/// solvers as it is, so that both can follow each other.
void add_seepage(GRIDDATA& grid, const LAKDATA& lak, const LakeSurroundings& surroundings, int n) {
  const Lake& lake = lak.lake(n);
  LakeInGround& ground = grid.LAKES[std::size_t(n - 1)];
  ground.cells.clear();
  ground.risen = 0;
  ground.rise = lake.progress.state.rise;
  for (const int place : lake.faces) {
    const LakeFace& face = lak.faces[std::size_t(place)];
    const FaceFlow flow = surroundings.flow(face);
    if (flow.term.conductance > 0 && lake.LKSTGNEW > face.bottom)
      ground.cells.push_back({flow.cell, flow.term.conductance, flow.mean_stage});
    else if (flow.cell != 0)
      add_term(grid, flow.cell, flow.term);
    if (flow.thinning.conductance > 0) add_term(grid, flow.cell, flow.thinning);
    surroundings.offer_to_soil(face, flow);
  }
}

/// Tells the streams what the lakes will give them.
void set_outflows(const Lake& lake, SFRDATA& sfr) {
  for (const int n : lake.LKOUTSEG) {
    Segment& segment = sfr.segment(n);
    segment.LKOUTCALC = segment.LKOUTSPEC > 0 ? 0 : lake_outflow(sfr, n, lake.LKSTGNEW).flow;
  }
}

void list_closure(const LAKDATA& lak, int KITERNO) {
  int iterations = 1;
  bool closed = true;
  for (int n = 1; n <= lak.NLAKES; ++n) {
    const LakeState& state = lak.lake(n).progress.state;
    iterations = std::max(iterations, state.iterations);
    if (state.closed) continue;
    closed = false;
    list_line(" ITERATION ", integer(KITERNO, 4), "  LAKE ", integer(n, 4), "  NEW STAGE ",
              exponent(state.stage, 14, 8),
              "  DID NOT CONVERGE-- PREVIOUS INTERNAL ITERATION STAGE  ",
              exponent(state.last_trial, 14, 8), "\n");
  }
  if (closed) list_line(" ALL LAKES CONVERGED AFTER ", integer(iterations, 3), "  ITERATIONS");
}

}  // namespace

void GWF2LAK7FORM(int KITERNO, const SoilColumns& soil, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  if (lak.faces.empty()) return;
  const LakeSurroundings surroundings(lak, soil);
  gather_inflows(lak);
  find_edges(grid, lak);
  for (int n = 1; n <= lak.NLAKES; ++n) {
    Lake& lake = lak.lake(n);
    if (lake.basin.empty()) continue;
    const LakeBalance balance = surroundings.balance(lake);
    LakeProgress& progress = lake.progress;
    progress.last_stage = lake.LKSTGNEW;
    progress.followed = followed_stage(lak, grid, n);
    progress.state = find_stage(balance, progress.followed, double(lak.SSCNCR), lak.NSSITR);
    // Without a stage it goes back: solvers lift it far up with ground that nothing holds yet.
    if (!progress.state.has_stage)
      progress.state = find_stage(balance, progress.last_stage, double(lak.SSCNCR), lak.NSSITR);
    lake.LKSTGNEW = progress.state.stage;

    const double change = lake.LKSTGNEW - progress.last_stage;
    let_shelves_dry(balance, KITERNO, change, progress.state);
    follow_swings(progress, change, double(lak.SSCNCR));
    add_seepage(grid, lak, surroundings, n);
    if (lake.LKOUTSEG.empty()) continue;
    SFRDATA& sfr = select<SFRDATA>(GRIDNUM);
    lake.progress.supply = supply(balance);
    lake.progress.streams_had = stream_inflow(lake, sfr);
    set_outflows(lake, sfr);
  }
  list_closure(lak, KITERNO);
}

Imbalance GWF2LAK7IMBALANCE(const SoilColumns& soil, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  find_edges(grid, lak);
  const LakeSurroundings surroundings(lak, soil);
  Imbalance largest;
  for (int n = 1; n <= lak.NLAKES && !lak.faces.empty(); ++n) {
    const Lake& lake = lak.lake(n);
    if (lake.basin.empty()) continue;
    const double share =
        unrest(lake, surroundings.balance(lake), followed_stage(lak, grid, n), lak);
    if (share <= largest.share) continue;
    largest = {share, "LAKE " + std::to_string(n)};
    if (!lake.progress.state.has_stage) largest.place += ", WHICH GAINS WATER AND HAS NO WAY OUT,";
  }
  return largest;
}

LakesForStreams lakes_for_streams(int GRIDNUM) {
  LakesForStreams result;
  if (!exists<LAKDATA>(GRIDNUM)) return result;
  const LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  result.THETA = double(lak.THETA);
  constexpr double BELOW_ALL_OUTLETS = -1E30;
  for (const Lake& lake : lak.lakes)
    if (lake.basin.empty())
      result.lakes.push_back({BELOW_ALL_OUTLETS, BELOW_ALL_OUTLETS, 0});
    else
      result.lakes.push_back({lake.LKSTGOLD, lake.LKSTGNEW, lake.progress.supply});
  return result;
}

LakeMarks::LakeMarks(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  constexpr int HOLDS_WATER = -7;
  for (const LakeFace& face : lak.faces) {
    if (face.type != lake_above || face.fills_column) continue;
    if (lak.lake(face.lake).LKSTGOLD <= face.bottom) continue;
    int& IBOUND = grid.IBOUND.data()[face.cell - grid.NCOLS * grid.NROWS - 1];
    marks_.push_back({&IBOUND, std::exchange(IBOUND, HOLDS_WATER)});
  }
}

LakeMarks::~LakeMarks() {
  for (const Mark& mark : marks_) *mark.IBOUND = mark.found;
}
