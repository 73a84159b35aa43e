// The water balance of one lake while the heads around it stand still:
//
//   (volume(stage) - old volume) / DELT = all that enters - all that leaves at this stage
//
// In steady periods the left side is 0. A dry lake is no special case: its balance has no root
// above the bottom, so that it cannot give all it is asked for.
#pragma once

#include <algorithm>
#include <functional>
#include <limits>
#include <vector>

#include "lakes/basin.hpp"

/// The mean stage of a time step. The new stage has the weight THETA, the old one the rest.
inline double weighted_stage(double THETA, double stage, double old_stage) {
  return THETA * stage + (1 - THETA) * old_stage;
}

/// A face through which the lake seeps, down to its bottom.
struct SeepingFace {
  double conductance, bottom;
  double rest;  ///< the part of the old stage, less the head on the other side
  double most = std::numeric_limits<double>::infinity();

  /// Positive out of the lake. THETA is the weight of the new stage.
  double loss(double stage, double THETA) const {
    return std::min(conductance * (THETA * std::max(stage, bottom) + rest), most);
  }
};

/// A flow, and how fast it grows with the stage.
struct StageFlow {
  double flow = 0, slope = 0;
};

/// A column above the deepest part of a lake, which ground water may keep wet when the lake has
/// left it.
struct Shelf {
  Basin::Column column;
  double edge;  ///< the mean stage from which on it is wet
};

/// Rates, whatever is not said to be something else.
struct LakeBalance {
  const Basin* basin = nullptr;
  double old_stage = 0;  ///< at the start of the time step
  double THETA = 1;      ///< weight of the new stage; 1 in steady periods
  double per_time = 0;   ///< 1 / DELT; 0 in steady periods

  double inflow = 0;                          ///< that does not depend on the stage
  double precipitation = 0, evaporation = 0;  ///< on a unit of area
  double specified_outflow = 0;               ///< into streams
  double withdrawal = 0;
  std::function<StageFlow(double stage)> outflow;  ///< into streams; none if empty
  std::vector<SeepingFace> faces;
  std::vector<Shelf> shelves;

  /// The area under rain and evaporation.
  double wet_area(double stage) const;
  /// The highest stage at which this area grows, of those not above a stage.
  double edge_below(double stage) const;

  /// The mean over the time step of the old stage and a new one, and the way back.
  double weighted(double stage) const { return weighted_stage(THETA, stage, old_stage); }
  double stage_at(double mean) const { return (mean - (1 - THETA) * old_stage) / THETA; }
};

/// A stage, and what the lake gives at it.
struct LakeState {
  double stage = 0;
  double area = 0;  ///< under rain and evaporation; at the edge of a shelf a part of it
  double specified_outflow = 0, withdrawal = 0, evaporation = 0;  ///< as far as there is water
  double outflow = 0;        ///< into streams, beyond the specified one
  double seepage_share = 1;  ///< of the losses to the ground that the lake can bear
  double rise = 0;           ///< of the weighted stage for a unit of inflow
  int iterations = 0;
  double last_trial = 0;  ///< the stage before the last iteration
  bool closed = true;     ///< within the iterations allowed
  bool has_stage = true;  ///< false for a lake that would rise for ever
};

/// All that the lake could give in the time step if it ran dry.
double supply(const LakeBalance& balance);
/// What it loses to the ground at a stage, less what it gains.
double seepage(const LakeBalance& balance, double stage, double seepage_share);

/// Finds the stage at which the balance holds, beginning at a guess. The search ends with a step
/// within `closure` or after `limit` iterations.
LakeState find_stage(const LakeBalance& balance, double guess, double closure, int limit);
