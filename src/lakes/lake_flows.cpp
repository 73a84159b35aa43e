/*
 * Works out what the lakes exchange with streams, land, soil and ground water at the present
 * heads. gather_inflows and find_edges store inflow rates and shelf edges in the lakes, and
 * LakeSurroundings reads them to build a lake's balance or to give the flow through one face. Both
 * of these ask beyond which cell and head answer a face, so they agree on where the water goes.
 * Cells and lakes are numbered from 1, hence the shifted indices into the arrays.
 */
#include "lakes/lake_flows.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

#include "utilities/file_types.hpp"

void gather_inflows(LAKDATA& lak) {
  const bool has_streams = current<GRIDDATA>().active(SFR);
  for (int n = 1; n <= lak.NLAKES; ++n) {
    Lake& lake = lak.lake(n);
    const double RUNOFF = double(lake.RUNOFF);
    // A negative RUNOFF is a share of the rain on the basin's footprint: -0.5 with PRECIP 0.01 and
    // a footprint of 2000 gives 10. Other values are rates already.
    lake.rates.runoff =
        RUNOFF >= 0 ? RUNOFF : -RUNOFF * double(lake.PRECIP) * lake.basin.footprint();
    lake.rates.soil_runoff = lak.LKRUNUZF(n);
    // Cleared before the check for streams, so no inflow of an earlier call stays behind.
    lake.rates.stream_in = 0;
    if (!has_streams) continue;
    for (const int segment : lake.LKINSEG)
      lake.rates.stream_in += current<SFRDATA>().segment(segment).SEGTOLAKE;
  }
}

double followed_stage(const LAKDATA& lak, const GRIDDATA& grid, int lake) {
  // The rise is divided by THETA to apply to the stage at the end of the step: 0.1 at a THETA of
  // 0.5 adds 0.2. THETA must not be 0.
  return lak.lake(lake).LKSTGNEW + grid.LAKES[std::size_t(lake - 1)].risen / lak.step.THETA;
}

namespace {

/// Evaporation may lower the very head that lets it act. So the balance must know at which stage
/// the head would just reach the bed.
double edge_of(ShelfGround& ground, double height, double mean_stage) {
  // A secant through this call and the last tells how far the head follows the stage. If the
  // height fell from 0.2 to 0.1 while the stage fell from 10 to 9.8, the response is 0.5 and the
  // edge 9.8 - 0.1 / 0.5 = 9.6. After too small a move, or one in the opposite direction, the
  // former response stays.
  constexpr double SMALLEST_MOVE = 1E-7, WEAKEST = 0.01, STRONGEST = 1;
  const double moved = mean_stage - ground.mean_stage;
  const double response = (height - ground.height) / moved;
  if (std::fabs(moved) > SMALLEST_MOVE && response > 0)
    ground.response = std::clamp(response, WEAKEST, STRONGEST);
  ground.height = height;
  ground.mean_stage = mean_stage;
  return mean_stage - height / ground.response;
}

}  // namespace

void find_edges(const GRIDDATA& grid, LAKDATA& lak) {
  // An edge of minus infinity lies below every stage, one of plus infinity above every stage.
  constexpr double EVER = -std::numeric_limits<double>::infinity(), NEVER = -EVER;
  for (int n = 1; n <= lak.NLAKES; ++n) {
    Lake& lake = lak.lake(n);
    const double mean_stage =
        weighted_stage(lak.step.THETA, followed_stage(lak, grid, n), lake.LKSTGOLD);
    // Heads don't answer a lake over sealed beds.
    const bool seeps = std::any_of(lake.faces.begin(), lake.faces.end(), [&lak](int place) {
      return lak.faces[std::size_t(place)].LKIFCOND > 0;
    });
    for (ShelfGround& ground : lake.shelves) {
      const double height = grid.HNEW.data()[ground.cell - 1] - ground.shelf.column.bed;
      double& edge = ground.shelf.edge;
      // Only with net evaporation over beds that seep does the edge depend on the stage. Otherwise
      // the present head decides for all stages alike.
      if (grid.IBOUND.data()[ground.cell - 1] == 0)
        edge = NEVER;
      else if (seeps && lake.EVAP > lake.PRECIP)
        edge = edge_of(ground, height, mean_stage);
      else
        edge = height >= 0 ? EVER : NEVER;
    }
  }
}

// Keeps references, so lak and soil must outlive this object. grid_ must stay declared before
// sfr_, whose initializer uses it.
LakeSurroundings::LakeSurroundings(const LAKDATA& lak, const SoilColumns& soil)
    : grid_(current<GRIDDATA>()),
      lak_(lak),
      sfr_(grid_.active(SFR) ? &current<SFRDATA>() : nullptr),
      soil_(soil),
      step_(lak.step) {}

bool LakeSurroundings::has_soil(const LakeFace& face) const {
  if (soil_.IUZFAREA.empty() || face.type != lake_above) return false;
  const Cell cell = grid_.cell_at(face.cell);
  return soil_.IUZFAREA(cell.column, cell.row) > 0;
}

void LakeSurroundings::offer_to_soil(const LakeFace& face, const FaceFlow& flow) const {
  if (!has_soil(face)) return;
  const Cell cell = grid_.cell_at(face.cell);
  float& offer = soil_.LAKESEEP(cell.column, cell.row);
  // Cleared first, so that a face whose water goes to a deeper cell, or nowhere, leaves no old
  // offer.
  offer = 0;
  if (flow.cell != face.cell) return;
  // Seepage as if the head stood just at the bed. Divided by the area it is a depth per time, and
  // VKS limits it: a rate of 50 over an area of 100 gives 0.5, but only 0.3 where VKS is 0.3.
  const double rate = lak_.lake(face.lake).progress.state.seepage_share *
                      seepage(face, flow.mean_stage, face.bottom).flow(face.bottom);
  offer = std::min(float(rate / area_of(grid_, face)), soil_.VKS(cell.column, cell.row));
}

StageFlow LakeSurroundings::outflow(const Lake& lake, double stage) const {
  StageFlow sum;
  for (const int segment : lake.LKOUTSEG) {
    // balance adds these to specified_outflow; here they would count twice.
    if (sfr_->segment(segment).LKOUTSPEC > 0) continue;
    const LakeOutflow outflow = lake_outflow(*sfr_, segment, stage);
    sum.flow += outflow.flow;
    sum.slope += outflow.slope;
  }
  return sum;
}

// A cell of 0 means no exchange: a closed face, a bank at a cell that isn't active, or a bed with
// no active cell beneath. Soil comes between only where the head of the face's own cell is below
// the bed.
LakeSurroundings::Ground LakeSurroundings::beyond(const LakeFace& face) const {
  const int* const IBOUND = grid_.IBOUND.data() - 1;
  if (face.LKIFCOND == 0) return {};
  if (IBOUND[face.cell] > 0) {
    const double head = grid_.HNEW.data()[face.cell - 1];
    if (head >= face.bottom || !has_soil(face)) return {face.cell, head, -1};
    const Cell cell = grid_.cell_at(face.cell);
    return {face.cell, head, double(soil_.VKS(cell.column, cell.row)) * area_of(grid_, face)};
  }
  if (face.type != lake_above) return {};
  // Without water beneath the lakebed, what seeps falls down to the first active cell.
  for (int cell = face.cell; cell <= grid_.NCELLS; cell += grid_.NCOLS * grid_.NROWS)
    if (IBOUND[cell] > 0) return {cell, face.bottom, -1};
  return {};
}

namespace {

/// The seepage into a cell below a bed that its head does not reach. In the iteration in which
/// water comes to the bed or leaves it, the rate must depend on the head, or both would swing.
BoundaryTerm seepage_from_above(const Lake& lake, const LakeFace& face, double stage, double head) {
  const BoundaryTerm term = seepage(face, stage, head);
  const LakeProgress& progress = lake.progress;
  const bool was_wet = progress.last_stage > face.bottom, is_wet = lake.LKSTGNEW > face.bottom;
  if (is_wet && !was_wet) {
    // A strong bed would flood the ground: the rate falls as the head comes up to the stage.
    const double slope = term.inflow / (stage - head);
    // Gives the same rate at the present head but none once the head reaches the stage. With an
    // inflow of 6, stage 12 and head 9 the slope is 2, and 24 - 2 * 9 is 6 again.
    return {slope, slope * stage};
  }
  // The solvers have let the lake fall past the bed, and the head followed. It tells nothing then:
  // only the next one shows whether the ground gives water here.
  if (was_wet && !is_wet && progress.followed < face.bottom)
    return {face.LKIFCOND, face.LKIFCOND * face.bottom};
  return term;
}

}  // namespace

FaceFlow LakeSurroundings::flow(const LakeFace& face) const {
  FaceFlow result;
  const Lake& lake = lak_.lake(face.lake);
  const auto [cell, head, soil_takes] = beyond(face);
  if (cell == 0) return result;
  result.cell = cell;
  // Each stage is lifted to the bottom before the weighting. With THETA 0.5, bottom 10 and stages
  // of 12 now and 8 before, the mean is 11, not 10.
  result.mean_stage = weighted_stage(step_.THETA, std::max(lake.LKSTGNEW, face.bottom),
                                     std::max(lake.LKSTGOLD, face.bottom));
  if (result.mean_stage > face.bottom || head > face.bottom)
    result.conductance = face.conductance(head);
  const bool hangs = face.type == lake_above && cell == face.cell && head <= face.bottom;
  result.term = hangs && soil_takes < 0 ? seepage_from_above(lake, face, result.mean_stage, head)
                                        : seepage(face, result.mean_stage, head);
  result.rate = result.term.flow(head);
  if (face.type != lake_above && result.rate < 0 && head < face.top) {
    // The bank's conductance changes with the head, and this is that change times the head
    // difference. With LKIFCOND 2, head 10 and stage 9 the term is {2, 20}: 0 at head 10, but 1
    // less leaves the cell at head 9.5.
    const double slope = face.LKIFCOND * (head - result.mean_stage);
    result.thinning = {slope, slope * head};
  }
  const double share = lake.progress.state.seepage_share;
  // Only what the lake loses is cut. It must happen before the soil takes its part, and to both
  // halves of the term, so that term and rate still agree.
  if (result.rate > 0 && share < 1) {
    result.term = {share * result.term.conductance, share * result.term.inflow};
    result.rate *= share;
  }
  // The soil gets the water instead of the cell. Of a rate of 8 where it takes at most 5, it gets
  // 5 and the cell 0.
  if (soil_takes >= 0) {
    result.soil = std::min(result.rate, soil_takes);
    result.term = {};
    result.rate = 0;
  }
  return result;
}

// Collects what doesn't change with the lake's new stage. The result points to the lake's basin
// and its outflow function refers to the lake and to this object, so it must not outlive them.
LakeBalance LakeSurroundings::balance(const Lake& lake) const {
  LakeBalance balance;
  balance.basin = &lake.basin;
  balance.old_stage = lake.LKSTGOLD;
  balance.THETA = step_.THETA;
  balance.per_time = step_.steady ? 0 : 1 / step_.DELT;
  // A negative WITHDRAW is an inflow: -3 adds 3 here and leaves a withdrawal of 0.
  balance.inflow = lake.rates.stream_in + lake.rates.runoff + lake.rates.soil_runoff +
                   std::max(-double(lake.WITHDRAW), 0.0);
  balance.withdrawal = std::max(double(lake.WITHDRAW), 0.0);
  balance.precipitation = double(lake.PRECIP);
  balance.evaporation = double(lake.EVAP);
  if (sfr_ != nullptr && !lake.LKOUTSEG.empty()) {
    for (const int segment : lake.LKOUTSEG)
      balance.specified_outflow += std::max(sfr_->segment(segment).LKOUTSPEC, 0.0);
    balance.outflow = [this, &lake](double stage) { return outflow(lake, stage); };
  }
  for (const ShelfGround& ground : lake.shelves) balance.shelves.push_back(ground.shelf);
  balance.faces.reserve(lake.faces.size());
  for (const int place : lake.faces) {
    const LakeFace& face = lak_.faces[std::size_t(place)];
    const Ground ground = beyond(face);
    if (ground.cell == 0) continue;
    SeepingFace& seeping = balance.faces.emplace_back();
    seeping.conductance = face.conductance(ground.head);
    seeping.bottom = face.bottom;
    // The part of the head difference that the new stage doesn't change. With THETA 0.5, bottom
    // 10, old stage 12 and head 11 it is 6 - 11 = -5; a new stage of 14 adds 7, which gives the
    // mean stage of 13 less the head.
    seeping.rest = (1 - step_.THETA) * std::max(lake.LKSTGOLD, face.bottom) -
                   std::max(ground.head, face.bottom);
    if (ground.soil_takes >= 0) seeping.most = ground.soil_takes;
  }
  return balance;
}
