// What each lake exchanges with the ground, the soil and the streams in the present heads. The
// equations and the budget ask here alike.
#pragma once

#include "lakes/gwf2lak7.hpp"
#include "utilities/griddata.hpp"

/// Takes up what reaches the lakes from streams and land.
void gather_inflows(LAKDATA& lak);
/// The stage to which the solvers have taken a lake with the heads.
double followed_stage(const LAKDATA& lak, const GRIDDATA& grid, int lake);
/// Finds at which stages ground water keeps the lakes' shelves wet.
void find_edges(const GRIDDATA& grid, LAKDATA& lak);

/// Seepage through a face with the lake's present stage.
struct FaceFlow {
  int cell = 0;           ///< number of the cell that exchanges water with the lake; 0 for none
  double mean_stage = 0;  ///< over the time step, as far as the lake's water reaches the face
  BoundaryTerm term;      ///< into the cell
  /// Nothing at the present head. The more water a bank gives, the thinner it gets.
  BoundaryTerm thinning;
  double rate = 0;         ///< into the cell at its present head
  double soil = 0;         ///< into the soil above the cell
  double conductance = 0;  ///< of a face with water on either side
};

class LakeSurroundings {
 public:
  LakeSurroundings(const LAKDATA& lak, const SoilColumns& soil);

  /// The balance of a lake, ready for any stage.
  LakeBalance balance(const Lake& lake) const;
  FaceFlow flow(const LakeFace& face) const;
  /// Tells the soil what it gets as long as the head is below the lakebed. Where the head comes and
  /// goes there, the soil must know it at once.
  void offer_to_soil(const LakeFace& face, const FaceFlow& flow) const;

 private:
  /// The water on the other side.
  struct Ground {
    int cell = 0;
    double head = 0;
    double soil_takes = -1;  ///< at most; negative where no soil lies between
  };
  Ground beyond(const LakeFace& face) const;
  bool has_soil(const LakeFace& face) const;
  /// What a lake sends into the segments that no specified outflow feeds.
  StageFlow outflow(const Lake& lake, double stage) const;

  const GRIDDATA& grid_;
  const LAKDATA& lak_;
  const SFRDATA* sfr_;  ///< none without streams
  const SoilColumns& soil_;
  const LakeStep& step_;
};
