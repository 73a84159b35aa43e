// The soil between a streambed and a deeper water table. What leaks from the stream enters it at
// the top, column by column from the deepest part of the channel outwards, and reaches the water
// table later.

#include <algorithm>
#include <cmath>

#include "flow/flowdata.hpp"
#include "streams/gwf2sfr7_steps.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

/// The flow package's layer, if there is a flow package.
const FlowLayer* layer_of(const Cell& cell) {
  // The result points into the flow data and is null without a flow package, so callers must test
  // it before use.
  const FLOWDATA* const flow = flow_data();
  return flow == nullptr ? nullptr : &flow->layer(cell.layer);
}

// Stands for a seepage without a limit; any finite rate is below it.
constexpr double ENDLESS = std::numeric_limits<double>::infinity();

// The wave routines get contents counted from the residual, so the room for water is saturated
// less residual. Whoever reports a content has to add the residual again.
Soil soil_of(const ReachSoil& soil) {
  return {soil.conductivity, soil.saturated - soil.residual, soil.exponent};
}

WaveRules rules_of(const SFRDATA& sfr) {
  const GRIDDATA& grid = current<GRIDDATA>();
  return {sfr.NTRAIL, flux_tolerance(grid.ITIMEUNIT, grid.ILENUNIT)};
}

// Depth of the water table below the bottom of the bed. A bottom at 10 and a head of 7 give 3; a
// head of 12 gives exactly 0, not -2.
double water_table(const Reach& reach) { return std::max(reach.bottom - reach.head, 0.0); }

// --- Before the run ---

/// Properties that are told for the ends of a segment.
void interpolate(const SFRDATA& sfr, const SegmentInput& input, double part, ReachSoil& soil) {
  soil.saturated = input.between(&SegmentEnd::saturated, part);
  soil.initial = input.between(&SegmentEnd::initial, part);
  soil.exponent = input.between(&SegmentEnd::exponent, part);
  // Only option 5 tells the soil's conductivity by segment. Option 4 gets it from
  // take_conductivity.
  if (sfr.ISFROPT == 5) soil.conductivity = input.between(&SegmentEnd::soil_conductivity, part);
}

void check_contents(int unit, const Reach& reach, ReachSoil& soil) {
  // Equal contents are refused too, because their difference is later a divisor and would be zero.
  if (soil.residual >= soil.saturated)
    bad_input(unit,
              " RESIDUAL WATER CONTENT IS EQUAL OR GREATER THAN SATURATED WATER CONTENT. CHECK "
              "INPUT DATA FOR SPECIFIC YIELD AND SATURATED WATER CONTENT");
  if (soil.initial > soil.saturated)
    bad_input(unit,
              " INITIAL WATER CONTENT IS GREATER THAN SATURATED WATER CONTENT. CHECK INPUT DATA");
  if (soil.exponent < 1 || soil.conductivity < 0)
    bad_input(unit,
              " THE BROOKS-COREY EXPONENT IS BELOW 1 OR THE CONDUCTIVITY BELOW 0 BENEATH "
              "STREAM SEGMENT: ",
              integer(reach.segment, 5), " REACH: ", integer(reach.number, 5));
  if (soil.initial < soil.residual - 1E-6)  // what rounding leaves is no mistake
    list_line(" INITIAL WATER CONTENT IS LESS THAN RESIDUAL WATER CONTENT FOR STREAM SEGMENT: ",
              integer(reach.segment, 5), " REACH: ", integer(reach.number, 5),
              " INITIAL WATER CONTENT RESET TO RESIDUAL OF ",
              exponent_unscaled(soil.residual, 12, 5));
  // Raises the content in silent cases as well: one that is 1E-7 too low draws no message but is
  // still set to the residual, so the stored water cannot start below zero.
  soil.initial = std::max(soil.initial, soil.residual);
}

/// The soil conducts like the aquifer, or like the streambed where only leakances are known.
void take_conductivity(int unit, const GRIDDATA& grid, const Reach& reach, ReachSoil& soil) {
  const Cell cell = grid.cell_at(reach.aquifer_cell);
  if (reach.exchanges && grid.active(LPF) && grid.LAYTHEAD(cell.layer) == 0)
    bad_input(unit, "PROGRAM TERMINATED-LAYTYP MUST BE GREATER THAN ZERO WHEN ISFROPT IS 2 OR 4.");
  const FlowLayer* const layer = layer_of(cell);
  // The layer may exist without vertical conductivities. The reach's own value is then used, as it
  // is without a flow package.
  const bool is_known = layer != nullptr && !layer->vertical.empty();
  soil.conductivity =
      is_known ? double(layer->vertical_conductivity(cell.column, cell.row)) : reach.conductivity;
}

/// Columns of soil beneath the channel. A section has them side by side, each as wide as the bed
/// that the water wets while it rises by an equal part of the section's height.
void make_columns(const SFRDATA& sfr, const Segment& segment, const Reach& reach, ReachSoil& soil) {
  // Only an eight-point section is divided; other channels have one column as wide as the reach.
  const int columns = segment.input.ICALC == eight_points ? sfr.NUZCELLS : 1;
  soil.columns.resize(std::size_t(columns));
  double wetted = 0;
  for (int i = 1; i <= columns; ++i) {
    const double perimeter = segment.input.ICALC == eight_points
                                 ? segment.shape.perimeter_at(double(i) / columns)
                                 : reach.width;
    // Each column gets just the bed added since the last one. Perimeters of 2, 5, 7 and 8 with a
    // length of 10 give areas of 20, 30, 20 and 10, which sum to the whole bed.
    soil.columns[std::size_t(i - 1)].area = (perimeter - wetted) * reach.length;
    wetted = perimeter;
  }
  // After the loop wetted is the full perimeter, so this is the most the soil takes in over the
  // whole bed.
  soil.capacity = soil.conductivity * wetted * reach.length;
}

// --- In a time step ---

/// How fast water may enter the soil: a bed under suction lets more through than its own weight of
/// water would drive.
double most_infiltration(const Reach& reach, const ReachSoil& soil, double depth) {
  constexpr double AIR_ENTRY = -0.15;
  const double capacity = soil.saturated - soil.residual;
  const Profile& profile = soil.columns.front().profile;
  const double content = profile.empty() ? 0 : profile.back().content;
  // A dry soil is treated as holding 0.01, since a saturation of zero would make the suction below
  // infinite.
  const double saturation = (content > 0 ? content : 0.01) / capacity;
  // Drier soil pulls harder. A saturation of 0.0625 with an exponent of 4 doubles the suction to
  // -0.3; a depth of 1 over a bed 0.5 thick then gives 3.6 times the bed's conductivity.
  const double suction = AIR_ENTRY * std::pow(std::min(saturation, 1.0), -1 / soil.exponent);
  const double rate = reach.conductivity * ((depth - suction) / reach.thickness + 1);
  return std::min(rate, soil.conductivity);
}

/// Calls action(column, rate) for each column with the rate at which water enters it for a unit of
/// area. The last column takes what is left.
template <class Action>
void for_each_column(const Reach& reach, ReachSoil& soil, Action action) {
  double left = reach.seepage();
  // Found once, before an action changes the first profile, so all columns share one limit. A
  // single column takes everything and needs none.
  const double most =
      soil.columns.size() > 1 ? most_infiltration(reach, soil, reach.mean.depth) : 0;
  for (SoilColumn& column : soil.columns) {
    const bool is_last = &column == &soil.columns.back();
    // With a seepage of 10, a limit of 0.1 and areas of 60, 30 and 50, the columns take 6, 3 and
    // the remaining 1. Columns that get nothing are still visited, so their water can move on.
    const double entering = is_last ? left : std::min(left, most * column.area);
    left -= entering;
    if (column.area > 0) action(column, entering / column.area);
  }
}

// Contents are counted from the residual, so this is the water above the residual, as a volume.
double stored_in_soil(const ReachSoil& soil) {
  double volume = 0;
  for (const SoilColumn& column : soil.columns) volume += column.area * water_above(column.profile);
  return volume;
}

}  // namespace

double residual_content(const GRIDDATA& grid, const Reach& reach, double saturated) {
  const Cell cell = grid.cell_at(reach.aquifer_cell);
  const FlowLayer* const layer = layer_of(cell);
  // Without a transient period or a flow layer there is no specific yield to work with, and the
  // residual is taken as 0.
  if (grid.ITRANSIENT == 0 || layer == nullptr) return 0;
  const auto yield = double(specific_yield(grid, *layer, cell.column, cell.row));
  // What does not drain stays behind: saturated 0.35 and a yield of 0.2 leave 0.15.
  return yield > 0 ? saturated - yield : 0;
}

void prepare_soil(int unit, const GRIDDATA& grid, SFRDATA& sfr) {
  for (const Segment& segment : sfr.segments) {
    // Segments of other methods keep an empty list of columns, which is how has_soil tells them
    // apart.
    if (segment.input.ICALC != wide_channel && segment.input.ICALC != eight_points) continue;
    double distance = 0;
    for (int r = segment.first_reach; r < segment.first_reach + segment.reaches; ++r) {
      Reach& reach = sfr.reach(r);
      ReachSoil& soil = sfr.soils[std::size_t(r - 1)];
      // The aquifer cell must be known first, as the residual content and the conductivity are
      // both looked up by it.
      find_aquifer(grid, reach);
      if (sfr.ISFROPT >= 4) {
        // Values are taken at the middle of the reach. Reaches of 100 and 300 in a segment of 400
        // lie at 0.125 and 0.625.
        interpolate(sfr, segment.input, (distance + 0.5 * reach.length) / segment.length, soil);
        soil.residual = residual_content(grid, reach, soil.saturated);
      }
      check_contents(unit, reach, soil);
      // Must come before make_columns, which multiplies this conductivity into the capacity.
      if (sfr.ISFROPT == 2 || sfr.ISFROPT == 4) take_conductivity(unit, grid, reach, soil);
      make_columns(sfr, segment, reach, soil);
      // Added before the continue below; otherwise the reaches of a steady first period would all
      // be placed at the segment's start.
      distance += reach.length;
      if (grid.SSFLAG(1) != 0) continue;
      // The starting profile is the steady flow that would keep the initial content, so the soil
      // begins with water already on its way down.
      const double flux = flux_of_content(soil_of(soil), soil.initial - soil.residual);
      for (SoilColumn& column : soil.columns)
        make_steady(column.profile, soil_of(soil), flux, water_table(reach));
      reach.storage = stored_in_soil(soil);
    }
  }
}

// Tests for an empty soils list first, so it can be asked for any reach even when no soil is
// simulated.
bool has_soil(const SFRDATA& sfr, int r) {
  return !sfr.soils.empty() && !sfr.soils[std::size_t(r - 1)].columns.empty();
}

// The limit holds only while the head is below the bottom of the bed. Once the water table reaches
// the bed, no soil is left between them to slow the flow.
double most_seepage(const SFRDATA& sfr, int r) {
  const Reach& reach = sfr.reach(r);
  const bool limited = has_soil(sfr, r) && reach.head < reach.bottom;
  return limited ? sfr.soils[std::size_t(r - 1)].capacity : ENDLESS;
}

// Tells the recharge that the present seepage would cause, without advancing the soil. The waves
// move in sfr.trial, so it can be repeated with other stream depths before pass_soil makes the
// step final.
double try_soil(SFRDATA& sfr, int r, double period) {
  const Reach& reach = sfr.reach(r);
  ReachSoil& soil = sfr.soils[std::size_t(r - 1)];
  const Soil kind = soil_of(soil);
  const WaveRules rules = rules_of(sfr);
  double recharge = 0;
  for_each_column(reach, soil, [&](const SoilColumn& column, double rate) {
    // Leaves this column only; a dry one that gets no water has nothing to pass on.
    if (column.profile.empty() && rate == 0) return;
    sfr.trial = column.profile;
    move_waves(sfr.trial, kind, rules, rate, period);
    recharge += column.area * water_below(sfr.trial, water_table(reach));
  });
  return recharge / period;
}

// Moves the stored profiles for good, so a second call for the same time step would advance the
// soil twice.
void pass_soil(SFRDATA& sfr, int r, double period) {
  Reach& reach = sfr.reach(r);
  ReachSoil& soil = sfr.soils[std::size_t(r - 1)];
  constexpr double ROUNDING = 1E-12;
  double recharge = 0;
  for_each_column(reach, soil, [&](SoilColumn& column, double rate) {
    move_waves(column.profile, soil_of(soil), rules_of(sfr), rate, period);
    // Unlike water_below in try_soil, cut works on the stored profile, and what it yields is
    // booked as recharge.
    recharge += column.area * cut(column.profile, water_table(reach));
  });
  // Where next to nothing flows, only rounding is left of the difference between two volumes.
  const double storage = stored_in_soil(soil), change = storage - reach.storage;
  const double gained = reach.seepage() * period - recharge;
  // The allowed gap grows with the volume: for a storage of 1000 it is 1E-9. Within it the change
  // is taken from the flows, so that the budget closes.
  const bool is_balanced =
      std::fabs(change - gained) <= ROUNDING * std::max(storage, reach.storage);
  reach.recharge = recharge / period;
  reach.storage_change = (is_balanced ? gained : change) / period;
  // Set last, because the change above is measured against the volume of the previous step.
  reach.storage = storage;
}

// Replaces the profiles by those of steady flow at the present seepage. Nothing is held back in
// the soil, so recharge equals seepage.
void fill_soil(SFRDATA& sfr, int r) {
  Reach& reach = sfr.reach(r);
  ReachSoil& soil = sfr.soils[std::size_t(r - 1)];
  for_each_column(reach, soil, [&](SoilColumn& column, double rate) {
    make_steady(column.profile, soil_of(soil), rate, water_table(reach));
  });
  reach.recharge = reach.seepage();
  reach.storage = stored_in_soil(soil);
}

std::vector<SoilPoint> soil_profile(const SFRDATA& sfr, int r) {
  constexpr int POINTS = 20;
  // The list is empty when no soil is simulated at all. Otherwise it has 20 points, which keep
  // their starting values if this reach has no soil or no water table below it.
  std::vector<SoilPoint> points(sfr.soils.empty() ? 0 : POINTS);
  const Reach& reach = sfr.reach(r);
  const bool has_water_table =
      has_soil(sfr, r) && current<GRIDDATA>().IBOUND.flat()(reach.aquifer_cell) != 0;
  const double depth = has_water_table ? water_table(reach) : 0;
  // water_table gives exactly 0 when the head reaches the bed, so the plain comparison works. It
  // also keeps the step below from being a zero divisor.
  if (depth == 0) return points;
  const ReachSoil& soil = sfr.soils[std::size_t(r - 1)];
  double area = 0;
  for (const SoilColumn& column : soil.columns) area += column.area;
  const double step = depth / POINTS;
  for (int i = 1; i <= POINTS; ++i) {
    const auto content = [&](const SoilColumn& column) {
      // Mean content of one slice, from the water above its lower and upper edge. With a step of
      // 0.5, amounts of 0.30 and 0.25 give 0.1.
      return (water_above(column.profile, i * step) - water_above(column.profile, (i - 1) * step)) /
             step;
    };
    double sum = 0;
    for (const SoilColumn& column : soil.columns) sum += column.area * content(column);
    // Each point holds the depth of the slice's lower edge, the mean over all columns weighted by
    // area, and the content of the first column alone. The residual is added back to both
    // contents.
    points[std::size_t(i - 1)] = {i * step, soil.residual + sum / area,
                                  soil.residual + content(soil.columns.front())};
  }
  return points;
}
