#include "lakes/lake_balance.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "utilities/sums.hpp"

namespace {

/// What the lake gains at a stage, and how fast that falls as the stage rises.
struct Gain {
  double rate, fall;
  double area;  ///< under rain
};

Gain gain_at(const LakeBalance& lake, double stage) {
  const SeepingFace* const faces = lake.faces.data();
  const double THETA = lake.THETA;
  const auto count = std::ptrdiff_t(lake.faces.size());
  const double loss = sum_of(count, [=](auto i) { return faces[i].loss(stage, THETA); });
  const double conductance = sum_of(count, [=](auto i) {
    const bool follows = stage > faces[i].bottom && faces[i].loss(stage, THETA) < faces[i].most;
    return follows ? faces[i].conductance : 0;
  });
  const StageFlow outflow = lake.outflow ? lake.outflow(stage) : StageFlow{};
  const Basin& basin = *lake.basin;
  const double area = lake.wet_area(stage);
  const double growth = (basin.volume(stage) - basin.volume(lake.old_stage)) * lake.per_time;
  const double rate = lake.inflow - lake.specified_outflow - lake.withdrawal - outflow.flow +
                      (lake.precipitation - lake.evaporation) * area - loss - growth;
  return {rate, lake.THETA * conductance + outflow.slope + basin.area(stage) * lake.per_time, area};
}

/// The lake runs dry: what it held and gets is shared out in turn.
LakeState drain(const LakeBalance& lake) {
  LakeState state;
  state.stage = lake.basin->bottom();
  state.area = lake.wet_area(state.stage);
  double available = supply(lake);
  const auto take = [&available](double wanted) {
    const double taken = std::min(std::max(available, 0.0), wanted);  // less than 0 adds water
    available -= taken;
    return taken;
  };
  state.specified_outflow = take(lake.specified_outflow);
  state.withdrawal = take(lake.withdrawal);
  state.evaporation = take(lake.evaporation * state.area);
  const double losses = seepage(lake, state.stage, 1) - seepage(lake, state.stage, 0);
  state.seepage_share = losses > 0 ? take(losses) / losses : 1;
  return state;
}

LakeState fill(const LakeBalance& lake, double stage, double area) {
  LakeState state;
  state.stage = stage;
  state.area = area;
  state.specified_outflow = lake.specified_outflow;
  state.withdrawal = lake.withdrawal;
  state.evaporation = lake.evaporation * area;
  state.outflow = lake.outflow ? lake.outflow(stage).flow : 0;
  return state;
}

/// A stage and what the lake gains there.
struct Trial {
  double stage;
  Gain gain;
};

/// Finds where the gain turns into a loss, by Newton's method between two bounds.
class Search {
 public:
  explicit Search(const LakeBalance& lake)
      : lake_(lake),
        resolution_(1E-12 * std::max(1.0, std::fabs(lake.basin->bottom()))),
        low_{lake.basin->bottom(), {}} {}

  /// Takes what came of a stage and returns the next one to try.
  double next(const Trial& trial) {
    (trial.gain.rate > 0 ? low_ : high_) = trial;
    const double newton = trial.stage + trial.gain.rate / trial.gain.fall;
    // An outlet may come up before the lake has risen that far.
    const double depth = trial.stage - lake_.basin->bottom();
    if (std::isinf(high_.stage)) return std::min(newton, trial.stage + 2 * std::max(1.0, depth));
    if (newton > low_.stage && newton < high_.stage) return newton;
    if (low_.gain.rate <= 0) return low_.stage;  // the bottom has not been tried
    if (low_.gain.area < high_.gain.area) {
      // Where water of the lake or of the ground reaches a shelf, the surface widens at once.
      const double edge = lake_.edge_below(high_.stage);
      for (const double beside : {edge + resolution_, edge - resolution_})
        if (beside > low_.stage && beside < high_.stage) return beside;
    }
    return 0.5 * (low_.stage + high_.stage);
  }

  /// Whether no stage is left between a gain and a loss.
  bool at_edge() const { return low_.gain.rate > 0 && high_.stage - low_.stage <= 4 * resolution_; }
  /// The lake floods as much of the shelf as it can feed.
  LakeState fill_edge() const {
    const double part = low_.gain.rate / (low_.gain.rate - high_.gain.rate);
    const double area = low_.gain.area + part * (high_.gain.area - low_.gain.area);
    return fill(lake_, low_.stage, area);
  }

 private:
  const LakeBalance& lake_;
  double resolution_;
  Trial low_, high_{std::numeric_limits<double>::infinity(), {}};
};

}  // namespace

double LakeBalance::wet_area(double stage) const {
  const double mean = weighted(stage);
  double sum = basin->area(mean);
  for (const Shelf& shelf : shelves)
    sum += shelf.edge <= mean && mean < shelf.column.bed ? shelf.column.area : 0;
  return sum;
}

double LakeBalance::edge_below(double stage) const {
  const double mean = weighted(stage);
  double highest = basin->terrace(mean);
  for (const Shelf& shelf : shelves)
    if (shelf.edge <= std::min(mean, shelf.column.bed)) highest = std::max(highest, shelf.edge);
  return stage_at(highest);
}

double seepage(const LakeBalance& lake, double stage, double seepage_share) {
  double sum = 0;
  for (const SeepingFace& face : lake.faces) {
    const double loss = face.loss(stage, lake.THETA);
    sum += loss > 0 ? seepage_share * loss : loss;
  }
  return sum;
}

double supply(const LakeBalance& lake) {
  const Basin& basin = *lake.basin;
  return basin.volume(lake.old_stage) * lake.per_time + lake.inflow +
         lake.precipitation * lake.wet_area(basin.bottom()) - seepage(lake, basin.bottom(), 0);
}

LakeState find_stage(const LakeBalance& lake, double guess, double closure, int limit) {
  constexpr double FOR_EVER = 1E12;
  const double bottom = lake.basin->bottom();
  Search search(lake);
  Trial trial{std::max(guess, bottom), {}};
  double last_trial = trial.stage;
  for (int iteration = 1;; ++iteration) {
    trial.gain = gain_at(lake, trial.stage);
    const Gain& gain = trial.gain;
    if (trial.stage == bottom && gain.rate < 0) return drain(lake);
    const double correction = gain.rate == 0 ? 0 : gain.rate / gain.fall;
    const double corrected = std::max(trial.stage + correction, bottom);
    const bool closed = std::fabs(correction) <= closure && lake.wet_area(corrected) == gain.area;
    if (closed || iteration > limit) {
      LakeState state = fill(lake, closed ? corrected : trial.stage, gain.area);
      state.rise = gain.fall > 0 ? lake.THETA / gain.fall : 0;
      state.closed = closed;
      state.last_trial = last_trial;
      state.iterations = iteration;
      return state;
    }
    const double next = search.next(trial);
    if (search.at_edge()) return search.fill_edge();
    if (next - bottom > FOR_EVER) {
      LakeState state = fill(lake, guess, lake.wet_area(guess));
      state.has_stage = false;
      return state;
    }
    last_trial = std::exchange(trial.stage, next);
  }
}
