// A column of soil between land surface and the water table: what passes through it in a time step
// that ends with a given head of the cell beneath.
#pragma once

#include <limits>

#include "soil/kinematic_waves.hpp"
#include "utilities/boundary_term.hpp"

/// Water of one column or of all: volumes in a unit of time, or since the run began.
struct SoilWater {
  double excess = 0;        ///< more than the soil could ever take
  double rejected = 0;      ///< turned away because the water table stood in the depressions
  double infiltration = 0;  ///< what the soil took
  double uptake = 0;        ///< by roots above the water table
  double recharge = 0;
  double storage_change = 0;
  double seepage = 0;              ///< ground water that came out at land surface
  double ground_water_uptake = 0;  ///< by roots that reach the water table

  double applied() const { return excess + rejected + infiltration; }
  double runoff() const { return excess + rejected + seepage; }
  double gain() const { return recharge - seepage - ground_water_uptake; }  ///< of the aquifer
  void add(const SoilWater& other, double factor = 1);
};

/// What a column meets. Rates are for a unit of area.
struct ColumnTop {
  double surface = 0;       ///< elevation; a head above it turns infiltration away,
  double depression = 0;    ///< all of it from this far above
  double leakance = 0;      ///< between the aquifer and land surface; 0 lets no ground water out
  double rate = 0;          ///< infiltration that is offered
  double excess = 0;        ///< a volume, which runs off in any case
  double demand = 0;        ///< potential evapotranspiration
  double root_depth = 0;    ///< where it ends
  double root_content = 0;  ///< that roots leave in the soil, above the residual content
  double film = 1;          ///< the part of a film that the cell beneath holds: roots get no more
  /// Elevation of the cell beneath.
  double cell_top = std::numeric_limits<double>::infinity();

  /// What ground water keeps out of the soil under a lake stays in the lake.
  bool is_lakebed() const { return depression == 0; }
};

struct ColumnStep {
  double length;  ///< of the time step
  int parts;      ///< into which it is divided while roots take water from the soil
  bool delayed;   ///< whether water takes its time through the soil, or arrives at once
  WaveRules waves;
  /// By this part of their depth, the reach of the roots may differ from the one that the water of
  /// the whole step was moved with.
  double root_slack = 0;
};

/// What the outer iterations of a time step have found. Heads are not a number as long as there is
/// none.
struct UzfTrials {
  static constexpr double NONE = std::numeric_limits<double>::quiet_NaN();
  struct Trial {
    double head = NONE, gain = 0;  ///< of the aquifer
  };
  int count = 0;
  double rate = 0;     ///< infiltration that was offered
  bool rose = false;   ///< the head, in the last iteration,
  int same_way = 0;    ///< and for how many iterations it has moved this way
  Trial last;          ///< from the last iteration
  Trial lower, upper;  ///< the last ones from which the head rose, and from which it fell
};

struct UzfColumn {
  int number = 0;  ///< of the grid's columns, in storage order
  double area = 0;
  double land = 0;  ///< elevation of land surface: halfway down its depressions
  double leakance = 0;
  Soil soil{};          ///< without capacity where water never takes its time
  double residual = 0;  ///< water content
  Profile profile;      ///< at the start of the time step
  SoilWater flows;      ///< rates of the last time step or iteration

  int root_layer = 0;  ///< that roots drink from, if they have a choice
  bool under_lake = false;
  int lake_turns = 0;  ///< how often a lake has come or gone in the time step

  UzfTrials trials;
  BoundaryTerm term;  ///< in the cell's equation
  /// The profile at the end of the time step, before it is cut at the water table. It serves every
  /// iteration that finds the same rate and the same reach of the roots.
  struct {
    Profile profile;
    SoilLayer layer;  ///< where the last water table was found
    double rate = -1, reach = 0;
    double infiltration = 0, uptake = 0;  ///< rates for a unit of area
  } moved;
};

/// How deep the soil is above the water table. Where the cells above this one are dry, it ends at
/// the top of the cell: a higher head is pressure, and no water table that rises through them.
double soil_depth(double land, double cell_top, double head);

/// Finds the flows of a time step that ends with this head, and returns the slope of what the
/// aquifer gains against the head. With `after_jump`, infiltration follows the line by which
/// depressions turn it away even above them.
double exchange(UzfColumn& column, const ColumnTop& top, const ColumnStep& step, double head,
                bool after_jump = false);

/// The same for an outer iteration: finds the term of the cell's equation. The storage there has
/// this coefficient, which what the soil adds as the water table rises must not outweigh.
void form_term(UzfColumn& column, const ColumnTop& top, const ColumnStep& step, double head,
               double CELLDIAG);

/// What roots would take from a cell with this head if that had enough. Follows exchange.
BoundaryTerm wanted_ground_water(const UzfColumn& column, const ColumnTop& top, double head);

/// For a column without a cell to exchange water with.
void stand_still(UzfColumn& column);

/// Ends the time step: the profile moves on, and with it the change of storage. Follows exchange.
void finish(UzfColumn& column, const ColumnTop& top, const ColumnStep& step, double head);
