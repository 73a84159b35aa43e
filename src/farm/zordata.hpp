// Farms: their crops drink from rain, from the water table and from what is delivered, and the
// farms draw the rest from canals and wells. This is what the farm file tells about them. Fields
// hold the input as it was given; what a time step reduces or shares out belongs into fields of its
// own.
#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "farm/balance_head.hpp"
#include "farm/canal_memory.hpp"
#include "farm/cell_water.hpp"
#include "farm/open_matters.hpp"
#include "farm/root_zone.hpp"
#include "farm/settings.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/griddata.hpp"

// --- What grows where ---

/// Codes are read as real numbers, whose decimals don't count.
inline bool is_one(double code) { return code >= 1 && code < 2; }

struct Crop {
  double root_depth = 0;
  double use = 0;            ///< flux, or the part of the reference flux: use_by_coefficient
  double no_irrigation = 0;  ///< 1 for a crop that gets none
  // Parts of its use: what transpires, what of rain and of irrigation water evaporates
  double transpired = 0, rain_evaporated = 0, irrigation_evaporated = 0;
  double rain_runoff = 0, irrigation_runoff = 0;  ///< parts of the losses that run off
  double P1 = 0, P2 = 0, P3 = 0, P4 = 0;  ///< pressure heads: the roots lack air above the first
                                          ///< two, and wilt below the last two
  int may_lie_fallow = 0;                 ///< 1 for a crop that is given up when water is short
  // Yield for a unit of area: yield_by_use x flux + yield_without_use
  double yield_by_use = 0, yield_without_use = 0, price = 0;

  std::vector<double> daily_use, daily_root_depth;  ///< series

  bool is_irrigated() const { return !is_one(no_irrigation); }
};

struct FarmSoil {
  double capillary_fringe = 0;
  std::array<double, 5> coefficients{};  ///< of the pressure heads among the roots
};

/// The weather of a day.
struct Day {
  double highest = 0, lowest = 0;  ///< temperatures
  double rain = 0, reference_use = 0;
};

inline constexpr int FALLOW = -1;

/// Rates are volumes.
struct FarmCell {
  int column = 0, row = 0;
  int crop = 0;  ///< 0 for none, or FALLOW
  int soil = 0;  ///< 0 for one without a record
  double area = 0;
  double slope = 0;  ///< at most 1; only where it tells what runs off
  double root_depth = 0;
  double use = 0;                                             ///< transpiration and evaporation
  double transpiration = 0, evaporation = 0;                  ///< potential parts of the use
  double rain = 0, rain_transpired = 0, rain_evaporated = 0;  ///< as far as the crop can use it
};

// --- Farms and their water ---

struct FarmWell {
  Cell cell{};  ///< layer 0: the only multi-node well at this place
  int id = 0;
  int farm = 0;  ///< wells of other numbers than the farms' pump nothing
  double capacity = 0;
  std::array<double, 5> auxiliary{};
  bool in_multi_node_well = false;

  double QMAX = 0;          ///< what is left of the capacity
  int multi_node_well = 0;  ///< number of the one that it belongs to; 0 for none
  double rate = 0;          ///< of the latest iteration, negative when the well pumps

  /// Where records and warnings show it.
  Cell place() const { return {cell.layer > 0 ? cell.layer : 1, cell.row, cell.column}; }
};

/// Water that no stream carries.
struct Delivery {
  double rate = 0;
  int use = 0;  ///< 0 as much as needed, 1 the rest goes to the canal, 2 into the farm's wells;
                ///< -n: comes from the wells of farm n
};

/// Where a farm takes or returns water; 0 for what is not given.
struct StreamPoint {
  int row = 0, column = 0, segment = 0, reach = 0;  ///< the reach by its place in the segment

  bool is_given() const { return row != 0 || column != 0 || segment != 0 || reach != 0; }
};

/// A reach that gets a farm's runoff, with its part of it. The parts add up to 1.
struct Drain {
  int reach;
  double share;
};

/// For a volume of water: fixed, for a unit of lift and for a unit of distance.
struct WaterPrices {
  double well = 0, well_by_lift = 0, cell_by_lift = 0, well_by_distance = 0;
  double canal = 0, canal_by_lift = 0, canal_by_distance = 0;
  double not_routed = 0;
};

/// Where a farm takes water from a canal.
struct HeadGate {
  int reach, farm;

  bool operator<(const HeadGate& other) const {
    return std::tie(reach, farm) < std::tie(other.reach, other.farm);
  }
};

struct Farm {
  int first_cell = 1, last_cell = 0;  ///< of ZORDATA::cells
  std::vector<int> wells;             ///< of ZORDATA::wells
  double QMAXF = 0;                   ///< capacity of its wells
  std::vector<double> OFE;            ///< efficiency for each crop
  std::vector<Delivery> deliveries;   ///< by rank
  WaterPrices prices;
  double water_call = 0;  ///< rate that its right allows

  StreamPoint delivery_point, return_point;
  std::vector<int> canals;  ///< reaches that supply it
  int head_gate = 0;        ///< the one of them that it takes water from; 0 for none
  double CANALLEN = 0;      ///< length of the canals that cross it
  std::vector<Drain> drains;
  double DRAINLEN = 0;  ///< length of them if they cross it; else 0

  double efficiency(int crop) const { return OFE[std::size_t(crop - 1)]; }
};

// --- What an iteration finds. Rates are volumes ---

inline constexpr double NOTHING = 1E-10;  ///< water that nobody misses

/// Where the water of a farm or a cell comes from.
struct Sources {
  double wells = 0, canal = 0, not_routed = 0;

  double sum() const { return wells + canal + not_routed; }
  bool operator==(const Sources& other) const {
    return wells == other.wells && canal == other.canal && not_routed == other.not_routed;
  }
};

struct CellWater {
  RootLimits limits;
  double cropped = 1;  ///< part of the land that still bears its crop: less when water is short
  double first_request = 0;  ///< for all its land, at the heads that the step begins with
  double kept_delivery = 0;  ///< where the delivery stays when the need changes

  int cell = 0;    ///< number of the highest active cell, where water percolates to; 0 for none
  int rooted = 0;  ///< the one whose water the crop drinks: drained cells leave that to lower ones
  BalanceHead balance_head;
  CellUse use;
  double need = 0;         ///< irrigation water that the crop can use
  double delivered = 0;    ///< more than that where some gets lost
  double granted = 1;      ///< part that it would get of a change of what it asks for
  BoundaryTerm recharge;   ///< of the rooted cell, less what crops and sun take from it
  double percolation = 0;  ///< to the highest cell, if that is another one

  /// Gives up the crop on the rest of the land.
  void keep(double part) {
    for (double* const quantity : {&cropped, &need, &delivered}) *quantity *= part;
    for (Line* const drawn : {&use.uptake, &use.rain_transpired, &use.irrigation})
      *drawn = part * *drawn;
  }
};

/// What a farm needs, and where it comes from.
struct Supply {
  double demand = 0;      ///< of all its cells
  double non_routed = 0;  ///< negative for what its wells deliver to other farms
  double routed = 0;      ///< from the canal; negative for what goes back there
  double pumping = 0;     ///< needed from its wells, which may have less; negative for injection
  double to_canal = 0, to_wells = 0;  ///< deliveries that nobody needs
  double missing = 0;                 ///< that its crops do without: the demand is what they get
};

/// The flows that a farm's share of canal water rests on. The first ones are those of the streams'
/// last pass.
struct RightsDecision {
  int farm = 0, gate = 0, canal = 0, river = 0;
  double river_in = 0, river_out = 0;  ///< where the canal begins: before its diversion and after
  double QSTRMIN = 0;                  ///< that must stay in the river for older rights
  double asked = 0, diverted = 0;      ///< what the canal asked of the river, and asks for now
  double wanted = 0, arriving = 0, passed = 0;  ///< at the head gate; the last one for older farms
  double taken = 0;
};

/// The water balance of a farm's land.
struct LandBudget {
  double rain = 0;
  double transpired_irrigation = 0, transpired_rain = 0, transpired_ground_water = 0;
  double evaporated_irrigation = 0, evaporated_rain = 0, evaporated_ground_water = 0;
  double runoff = 0, percolation = 0;
  double soil_runoff = 0;  ///< what the unsaturated zone turned away of it, and gave back
};

/// A field as its farm knows it when the time step begins.
struct FarmField {
  int cell = 0;  ///< of ZORDATA::cells
  double area = 0;
  double need = 0;    ///< of water for a unit of area
  Sources gain;       ///< of a unit of area, by the source of its water
  Sources irrigated;  ///< areas that are worth their water
};

/// What a farm can have, and what its best acreage uses of it.
struct ChosenWater {
  Sources most, used;
};

/// Whether a farm gives up land in a time step. Without those crops its canal may bring enough, and
/// too little with them: land that was given up and taken back several times stays given up.
class LandChoice {
 public:
  bool gives_up_land(bool is_short) {
    constexpr int MOST_TIMES = 3;
    if (is_short && !gives_up_) ++times_;
    return gives_up_ = is_short || times_ >= MOST_TIMES;
  }

 private:
  bool gives_up_ = false;
  int times_ = 0;
};

struct FarmWater {
  LandChoice land_choice;
  std::vector<FarmField> fields;      ///< that bear crops, where land can be given up
  std::optional<ChosenWater> chosen;  ///< by which their best acreage was found in this step
  WaterForLand water_for_land;
  Supply supply;
  std::optional<Supply> before_shortage;  ///< for all its land, where some of that does without
  double diverted = 0;                    ///< canal water that the streams' last pass counted with
  double QMAXF = 0;                       ///< what its wells can pump now
  int active_wells = 0;
  double efficiency = 0, last_efficiency = 0;  ///< of this and the last iteration
  std::vector<Delivery> deliveries;            ///< by rank; wells of other farms fill some
  LandBudget land;
  // Whether a warning told that nothing takes it
  bool loses_runoff = false, loses_surplus = false;
  std::vector<double> FBCUMVOL;  ///< volumes of the budget's items since the run began

  CanalLoss canal_loss;
  RightHistory right;
  std::optional<RightsDecision> decision;  ///< how its right to canal water was settled
};

struct ZORDATA {
  FarmSettings settings;

  Array2<int> FARMID, CROPID, SOILID;  ///< (column, row)
  Array2<double> GSURF;                ///< land surface
  Array2<double> REFET, PFLUX;         ///< reference use and rain of the period, as fluxes

  std::vector<Crop> crops;
  std::vector<FarmSoil> soils;  ///< entry 0 is that of cells whose soil has no record
  std::vector<Day> days;        ///< from the run's start on
  std::vector<FarmCell> cells;  ///< farm by farm, each row by row
  std::vector<Farm> farms;

  std::vector<FarmWell> wells;  ///< of the stress period: NFWELLRD listed ones come first
  int NFWELLRD = 0;
  int wells_without_farm = 0;                      ///< as far as a warning has counted them
  std::vector<FarmWell> defined_wells;             ///< of parameters, with factors for capacities
  std::optional<std::size_t> QMAXRESET, NOCIRNOQ;  ///< places of these auxiliary values

  double ALLOTHT = 0;            ///< height of stream water that a farm may take in the period
  std::vector<double> SEGQFARM;  ///< inflow of each segment as the farms left it

  std::map<std::string, int> output_units;  ///< of the files that the farms have begun

  std::vector<CellWater> cell_waters;  ///< of each of the cells
  std::vector<FarmWater> farm_waters;
  std::vector<HeadGate> head_gates;              ///< by reach
  std::vector<int> canals;                       ///< what `find_canals` found for the period
  std::map<int, BrokenPromises> canal_promises;  ///< by the reach that a canal begins with
  std::map<int, double> canal_needs;             ///< the most in this step, by the same reach
  std::map<int, CanalLoss> canal_losses;         ///< up to where a canal's end feeds this segment
  std::vector<double> river_losses;              ///< above each place where water can be taken
  OpenMatters open;

  // Numbers count from 1.
  Crop& crop(int number) { return crops[std::size_t(number - 1)]; }
  const Crop& crop(int number) const { return crops[std::size_t(number - 1)]; }
  Farm& farm(int number) { return farms[std::size_t(number - 1)]; }
  const Farm& farm(int number) const { return farms[std::size_t(number - 1)]; }
  FarmWell& well(int number) { return wells[std::size_t(number - 1)]; }
  const FarmWell& well(int number) const { return wells[std::size_t(number - 1)]; }
  FarmWater& water(int farm) { return farm_waters[std::size_t(farm - 1)]; }
  const FarmWater& water(int farm) const { return farm_waters[std::size_t(farm - 1)]; }
  View1<CellWater> waters_of(const Farm& farm) {
    return {cell_waters.data() + farm.first_cell - 1, {Range(farm.first_cell, farm.last_cell)}};
  }
  View1<FarmCell> cells_of(const Farm& farm) {
    return {cells.data() + farm.first_cell - 1, {Range(farm.first_cell, farm.last_cell)}};
  }
  View1<const FarmCell> cells_of(const Farm& farm) const {
    return {cells.data() + farm.first_cell - 1, {Range(farm.first_cell, farm.last_cell)}};
  }
};
