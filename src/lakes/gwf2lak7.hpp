// Lakes: each finds its stage from rain, evaporation, streams, withdrawals and the ground beneath
// and beside it. A lake fills cells of the grid, which are no part of the aquifer.
//
// Lake, soil, streams and aquifer agree step by step. In each outer iteration
//   1. the soil moves the seepage that the lakes left it in the iteration before (LAKESEEP), and
//      hands them its runoff (LKRUNUZF);
//   2. the streams run with the outflow that each lake told them (LKOUTCALC), or with a specified
//      one as far as the lake can supply it (LKOUTSPEC), and tell what they bring (SEGTOLAKE);
//   3. the lake takes up both, finds the stage that balances with the present heads, adds its
//      seepage to the cell equations and tells soil and streams what comes of the new stage;
//   4. the solvers move heads and stages together.
// Then GWF2LAK7IMBALANCE finds the stage anew, with the heads that came out. The time step ends
// when seepage and outflow are what the equations and the streams reckoned with.
#pragma once

#include <limits>
#include <vector>

#include "lakes/basin.hpp"
#include "lakes/lake_balance.hpp"
#include "lakes/lake_faces.hpp"
#include "streams/gwf2sfr7.hpp"
#include "utilities/array.hpp"
#include "utilities/imbalance.hpp"

/// Water that enters and leaves a lake: rates in a time step, or volumes since the run began.
struct LakeWater {
  double precipitation = 0, evaporation = 0;
  double runoff = 0;       ///< as the lake's file gives it
  double soil_runoff = 0;  ///< from the unsaturated zone
  double ground_in = 0, ground_out = 0;
  double stream_in = 0, stream_out = 0;
  double withdrawal = 0;  ///< negative adds water
  double connected = 0;   ///< net inflow over the sills to other lakes

  /// Adds what rates bring in this time.
  void add(const LakeWater& rates, double time);
};

/// How a lake gets on in the outer iterations of a time step.
struct LakeProgress {
  LakeState state;  ///< the stage that balances, and what the lake gives at it
  double supply = std::numeric_limits<double>::infinity();  ///< the most that it could give
  double streams_had = 0;  ///< outflow of the lake that the streams reckoned with
  double last_stage = 0;   ///< in the iteration before
  double followed = 0;     ///< the stage to which the solvers took the lake from there
  double change = 0;       ///< of the stage in the last iteration
  int held = 0;            ///< iterations for which the solvers hold the stage,
  int next_held = 1;       ///< and how many it will be the next time that it swings
};

/// The ground beneath a shelf. The lower the lake, the lower the head, until it leaves the shelf.
struct ShelfGround {
  int cell;  ///< number of the aquifer's cell
  Shelf shelf;
  // From the last iteration: how far the head stood above the bed, the mean stage that it was
  // solved with, and how it answers that stage.
  double height = 0, mean_stage = std::numeric_limits<double>::quiet_NaN(), response = 1;
};

/// The stage, LKSTGNEW, begins the time step where the last one left it, and each iteration finds
/// it anew. The solvers move no more than LakeInGround::risen, from which the next search sets out.
/// The budget searches once more, takes the volume that its own terms leave in a transient step,
/// and lets water run over the sills: the stage that results is told, and begins the next step.
struct Lake {
  // As read.
  float LKSTGINI = 0;              ///< stage at the start of the run
  float PRECIP = 0, EVAP = 0;      ///< on a unit of area
  float RUNOFF = 0;                ///< negative: a share of the rain on the whole footprint
  float WITHDRAW = 0;              ///< negative adds water
  float LKSSMIN = 0, LKSSMAX = 0;  ///< stages expected in steady periods

  Basin basin;             ///< empty when no cell belongs to the lake
  std::vector<int> faces;  ///< their places in LAKDATA::faces
  std::vector<ShelfGround> shelves;
  std::vector<int> LKINSEG, LKOUTSEG;  ///< stream segments that end in the lake, and that it feeds

  double LKSTGOLD = 0, LKSTGNEW = 0;  ///< stage at the start of the time step, and now
  double LKVOLINI = 0;                ///< volume at the start of the run,
  double LKVOLSTEP = 0;               ///< of the time step,
  double LKVOL = 0;                   ///< and now
  double LKSURFAREA = 0;              ///< area under water
  double LKCONDSUM = 0;               ///< conductance of all faces that exchange water
  LakeProgress progress;

  LakeWater rates;    ///< of the last time step, as far as the lake could serve them
  LakeWater volumes;  ///< since the run began
};

/// Lakes that water joins once it stands above their sills.
struct LakeSystem {
  std::vector<int> LKSYSLAKE;  ///< the centre lake first
  std::vector<float> LKSILL;   ///< between the centre lake and each of the others
};

/// A time step, as the lakes see it.
struct LakeStep {
  bool steady = true;
  double DELT = 0;
  double THETA = 1;  ///< weight of the new stage
};

struct LAKDATA {
  int NLAKES = 0;
  int LKCBCUNIT = 0;  ///< unit for cell-by-cell flows; negative to list them
  float THETA = 1;    ///< weight of the new stage in transient steps; the old one has the rest
  int NSSITR = 0;     ///< iterations of a stage at most
  float SSCNCR = 0;   ///< closure criterion of a stage
  int LKNOPRT = 0;    ///< above 0: no budget tables
  int MXLKINSG = 0, MXLKOUTSG = 0;  ///< most segments that end in a lake, and that one feeds

  std::vector<Lake> lakes;
  std::vector<LakeFace> faces;  ///< by columns, then rows, then layers
  /// A cell that belongs to a lake, and its wetting threshold for the time after.
  struct LakeCell {
    int cell;
    float WETDRY;
  };
  std::vector<LakeCell> cells;
  std::vector<LakeSystem> systems;
  Array3<int> LKARR;        ///< lake of each cell, 0 for the aquifer
  Array1<double> LKRUNUZF;  ///< runoff from the unsaturated zone into each lake, which it writes

  LakeStep step;

  Lake& lake(int number) { return lakes[std::size_t(number - 1)]; }
  const Lake& lake(int number) const { return lakes[std::size_t(number - 1)]; }
};

/// What the unsaturated zone shares with the lakes, by column and row: it takes up what seeps from
/// a lake towards a deep water table. Empty without that package.
struct SoilColumns {
  View2<const int> IUZFAREA;  ///< above 0 where there is an unsaturated zone
  View2<float> LAKESEEP;      ///< seepage of the lakes for a unit of area, which they write; it
                              ///< soaks in where the head is below the lakebed
  View2<const float> VKS;     ///< the most that it takes
};

void GWF2LAK7AR(int GRIDNUM);
void GWF2LAK7RP(int KPERIOD, int GRIDNUM);
void GWF2LAK7AD(int KPERIOD, int KSTEP, int GRIDNUM);
void GWF2LAK7FORM(int KITERNO, const SoilColumns& soil, int GRIDNUM);
void GWF2LAK7BUDG(int KSTEP, int KPERIOD, const SoilColumns& soil, int GRIDNUM);

/// The lake that is furthest from rest with the heads of the last solution: its stage still moves,
/// or the streams do not carry what it gives them.
Imbalance GWF2LAK7IMBALANCE(const SoilColumns& soil, int GRIDNUM);
/// What the streams need to know of the lakes; nothing without lakes.
LakesForStreams lakes_for_streams(int GRIDNUM);

/// As long as it lives, lakes that hold water are specified heads. Rain then stays in the lakes,
/// and reaches the aquifer beneath dry ones.
class LakeMarks {
 public:
  explicit LakeMarks(int GRIDNUM);
  ~LakeMarks();
  LakeMarks(const LakeMarks&) = delete;
  LakeMarks& operator=(const LakeMarks&) = delete;

 private:
  struct Mark {
    int* IBOUND;
    int found;
  };
  std::vector<Mark> marks_;
};
