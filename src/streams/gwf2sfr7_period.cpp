// What a stress period brings: segments, their order, and the values of every reach between the
// ends of its segment.

#include "streams/gwf2sfr7_steps.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/warnings.hpp"

namespace {

// Takes in a stress period's stream input, checks and corrects it, and works out from the two ends
// of each segment what holds in its reaches. GWF2SFR7RP drives this: read_period fills the
// segments and tells whether they may have changed, and only then does prepare_segments check
// them, build the network and derive shapes, elevations and slopes. The checks come first because
// some of them correct the input that the later steps read. The flows in force are reset from the
// input in every period. lake_outflow relies on the shape, outlet and slope left by that
// preparation.
bool gives_elevations(const SFRDATA& sfr) { return sfr.ISFROPT == 0 || sfr.ISFROPT >= 4; }

// --- Records ---

/// Copies the records of a parameter to their segments.
void activate_parameter_rows(int unit, SFRDATA& sfr) {
  const ListParameterRows rows = UPARLSTLOC(unit, "SFR", "SFR", "SGWF2SFR7PARMOV");
  for (int r = rows.first; r <= rows.last; ++r) {
    const ParameterRow& row = sfr.parameter_rows[std::size_t(r - 1)];
    Segment& segment = sfr.segment(row.segment);
    // Picked before the whole input is replaced below: a row that names no source segment leaves
    // the segment's earlier IPRIOR in place.
    const int IPRIOR = row.input.SEGSRC > 0 ? row.input.IPRIOR : segment.input.IPRIOR;
    segment.input = row.input;
    segment.input.IPRIOR = IPRIOR;
    // The input has just been copied afresh from the row, so the factor never builds up when the
    // same parameter is applied in period after period.
    segment.input.upper.conductivity *= rows.value;
    segment.input.lower.conductivity *= rows.value;
    segment.by_parameter = true;
    // Counted so that check_definitions can find a segment defined twice, by two parameter rows or
    // by a record and a parameter.
    ++segment.definitions;
  }
}

/// Returns whether there are new segments.
bool read_period(int unit, int KPERIOD, SFRDATA& sfr) {
  const bool first = KPERIOD == 1;
  // In a first period without parameters nothing is read here, and NSEGREAD stands as it was set
  // before the call.
  if (!first || sfr.NSFRPAR > 0) {
    read_period_record(unit, sfr, first);
    // With NSEGREAD below 0 the old data stay and so do their counts, except for segments that a
    // parameter filled: parameters are applied again below, and would otherwise count as a second
    // definition.
    for (Segment& segment : sfr.segments)
      if (sfr.NSEGREAD >= 0 || segment.by_parameter) segment.definitions = 0;
    if (sfr.NSEGREAD > 0) read_segments(unit, sfr, sfr.NSEGREAD, first);
  }
  if (sfr.NSEGREAD < 0) list_line(" REUSING STREAM SEGMENT DATA FROM LAST STRESS PERIOD");
  if (sfr.NSFRPAR > 0) {
    UPARCLRACT("SFR");
    for (int p = 1; p <= sfr.NPARACT; ++p) activate_parameter_rows(unit, sfr);
  }
  // With parameters every period counts as new, even one that reads no segments, because their
  // rows are copied over the segments again.
  return first || sfr.NSEGREAD > 0 || sfr.NSFRPAR > 0;
}

// --- Checks ---

void check_definitions(int unit, int n, const Segment& segment, bool first_period) {
  // Later periods may leave segments out: those keep their earlier values, so a count of 0 matters
  // only at the start.
  if (segment.definitions < 1 && first_period)
    list_warning("*** WARNING ***  INPUT DATA FOR SEGMENT", integer(n, 6), " WERE NOT DEFINED");
  if (segment.definitions > 1)
    bad_input(unit, "*** ERROR ***  DATA FOR SEGMENT", integer(n, 6), " WERE DEFINED",
              integer(segment.definitions, 6), " TIMES (INSTEAD OF ONCE)");
}

void check_elevations(int unit, int n, const SegmentInput& input) {
  if (input.upper.top > input.lower.top) return;
  list_warning(
      "*** WARNING *** UPSTREAM ELEVATION IS EQUAL TO OR LOWER THAN DOWNSTREAM ELEVATION FOR "
      "SEGMENT No. ",
      integer(n, 6));
  // Only these two methods are refused, as their flow depends on the slope through Manning's
  // equation. The others get by with the warning.
  if (input.ICALC == wide_channel || input.ICALC == eight_points)
    bad_input(unit, "*** ERROR ***  SLOPE IS ZERO OR NEGATIVE FOR SEGMENT No.", integer(n, 6),
              "   SLOPE MUST BE POSITIVE WHEN ICALC IS", integer(input.ICALC, 6));
}

void check_diversion(int n, SegmentInput& input) {
  if (input.IPRIOR > as_much_as_there_is) {
    list_warning("*** WARNING *** IPRIOR > 0 FOR NSEG =", integer(n, 6));
    list_line("THIS OPTION NOT YET AVAILABLE; CODE WILL ASSUME IPRIOR = 0");
    // Written back to the input, so that the routing, which passes IPRIOR to SGWF2SFR7DIVERT, sees
    // the corrected value.
    input.IPRIOR = as_much_as_there_is;
  }
  if (input.IPRIOR < keep_minimum) {
    list_warning("*** WARNING *** IPRIOR < -3 FOR NSEG =", integer(n, 6));
    list_line("THIS VALUE IS OUT OF RANGE; CODE WILL ASSUME IPRIOR = 0");
    input.IPRIOR = as_much_as_there_is;
  }
  // Here the inflow is a share of the source's flow: 0.25 of 100 diverts 25. The negated test also
  // catches a value that is not a number, and a share of 0 then diverts nothing.
  if (input.IPRIOR == fraction_of_flow && input.SEGSRC > 0 &&
      !(input.inflow >= 0 && input.inflow <= 1)) {
    list_warning("*** WARNING *** IPRIOR = -2 FOR NSEG =", integer(n, 6),
                 " & FLOW VALUE IS OUT OF RANGE (.0 - 1.);");
    list_line("ASSUME NO DIVERSION OF FLOW");
    input.inflow = 0;
  }
}

void check_links(int unit, int n, const SFRDATA& sfr, const LakesForStreams& lakes) {
  const SegmentInput& input = sfr.segment(n).input;
  // In both fields a number above 0 names a segment and one below 0 a lake: with two lakes, -3 is
  // refused. A segment beyond NSS only brings a warning, since network_of leaves out its link and
  // the routing takes no water from it.
  for (const int to : {input.SEGOUT, input.SEGSRC}) {
    if (to > sfr.NSS)
      list_warning(" *** WARNING *** SEGMENT", integer(n, 6), " NAMES SEGMENT", integer(to, 6),
                   ", WHICH DOES NOT EXIST: NO WATER FLOWS BETWEEN THEM");
    if (!lakes.lakes.empty() && to < -int(lakes.lakes.size()))
      bad_input(unit, "STREAM SEGMENT", integer(n, 6), " NAMES LAKE", integer(-1LL * to, 6),
                ", WHICH DOES NOT EXIST");
  }
  if (std::abs(sfr.IRDFLG) == 2 && input.SEGSRC > 0 && (n == 1 || n == sfr.NSS))
    bad_input(unit,
              "***ERROR***  A DIVERSION SEGMENT CANNOT BE THE FIRST OR LAST SEGMENT, IF "
              "IRDFLG = 2 PROGRAM IS STOPPING");
}

// --- The network ---

StreamNetwork network_of(const SFRDATA& sfr) {
  std::vector<StreamLink> tributaries, diversions;
  for (int n = 1; n <= sfr.NSS; ++n) {
    const SegmentInput& input = sfr.segment(n).input;
    // Lakes and segments beyond NSS make no link. Segment 3 with SEGSRC 1 and SEGOUT 5 gives the
    // diversion 1 to 3 and the tributary 3 to 5.
    if (input.SEGOUT > 0 && input.SEGOUT <= sfr.NSS) tributaries.push_back({n, input.SEGOUT});
    if (input.SEGSRC > 0 && input.SEGSRC <= sfr.NSS) diversions.push_back({input.SEGSRC, n});
  }
  return order_streams(sfr.NSS, tributaries, diversions);
}

void print_classes(const SFRDATA& sfr) {
  int headwaters = 0, diversions = 0;
  for (int n = 1; n <= sfr.NSS; ++n) {
    // Water from a lake counts as a diversion too, and a diversion that also has tributaries is
    // counted only here. The third class is what remains: of 10 segments with 4 headwaters and 2
    // diversions, 4 receive tributaries.
    if (sfr.segment(n).input.SEGSRC != 0)
      ++diversions;
    else if (sfr.network.feeders(n).size() == 0)
      ++headwaters;
  }
  list_line();
  list_line(" CLASSIFICATION & COUNT OF STREAM SEGMENTS BASED ON SOURCE OF INFLOW:");
  list_line();
  list_line(blanks(16), "HEADWATER     DIVERSION     RECEIVES TRIBUTARY FLOW");
  list_line(blanks(16), "---------     ---------     -----------------------");
  list_line(blanks(16), integer(headwaters, 6), integer(diversions, 15),
            integer(sfr.NSS - headwaters - diversions, 16));
  list_line();
}

// --- Reaches ---

ChannelShape shape_of(const SegmentInput& input, float MANNCONST) {
  const auto manning = [&](float roughness) { return double(MANNCONST) / double(roughness); };
  switch (input.ICALC) {
    case wide_channel:
      return ChannelShape::wide(manning(input.channel_roughness));
    case eight_points: {
      SectionPoints points{};
      for (std::size_t i = 0; i < 8; ++i) points[i] = {double(input.X[i]), double(input.Z[i])};
      return ChannelShape::section(points, manning(input.channel_roughness),
                                   manning(input.bank_roughness));
    }
    case power_laws:
      return ChannelShape::powers(double(input.CDPTH), double(input.FDPTH), double(input.AWDTH),
                                  double(input.BWDTH));
    case rating_table: {
      std::vector<RatingPoint> points;
      // The number of flows sets the number of rows, so depths and widths must be at least as
      // long.
      for (std::size_t i = 0; i < input.flows.size(); ++i)
        points.push_back(
            {double(input.flows[i]), double(input.depths[i]), double(input.widths[i])});
      return ChannelShape::table(points);
    }
    default:
      return {};
  }
}

void check_thickness(Reach& reach) {
  // The thickness divides the conductivity in find_water, so a value near 0 is as harmful as 0
  // itself.
  if (reach.thickness >= 1E-15) return;
  list_warning(" *** WARNING *** STREAMBED THICKNESS FOR SEGMENT ", integer(reach.segment, 10),
               " REACH ", integer(reach.number, 10), " IS ",
               exponent_unscaled(reach.thickness, 10, 4), " WHICH IS ZERO OR LESS. ");
  list_line(" VALUE MUST BE GREATER THAN ZERO-- IT HAS BEEN RESET TO 1.0");
  reach.thickness = 1;
}

/// Gives a reach the values of the place halfway down its length.
void prepare_reach(const SFRDATA& sfr, const Segment& segment, double part, Reach& reach) {
  const SegmentInput& input = segment.input;
  if (gives_elevations(sfr)) {
    // One slope serves the whole segment: from 100 down to 90 over a length of 500 it is 0.02.
    // Without elevations at the segment's ends, the reach keeps its own slope, top, conductivity
    // and thickness.
    reach.slope = (double(input.upper.top) - double(input.lower.top)) / segment.length;
    reach.top = input.between(&SegmentEnd::top, part);
    reach.conductivity = input.between(&SegmentEnd::conductivity, part);
    reach.thickness = input.between(&SegmentEnd::thickness, part);
  }
  check_thickness(reach);
  // Must follow check_thickness, which may have reset the thickness.
  reach.bottom = reach.top - reach.thickness;
  reach.width = input.between(&SegmentEnd::width, part);
  reach.depth = input.between(&SegmentEnd::depth, part);
  reach.evaporation = double(input.evaporation);
  reach.precipitation = double(input.precipitation);
  // Runoff is shared by length: a reach of 50 in a segment of 200 gets 2.5 of a runoff of 10.
  reach.runoff_share = double(input.runoff) * reach.length / segment.length;
}

void prepare_segment(SFRDATA& sfr, Segment& segment) {
  segment.shape = shape_of(segment.input, sfr.MANNCONST);
  double distance = 0;
  for (Reach& reach : sfr.reaches_of(segment)) {
    // Reaches of 100 and 300 in a segment of 400 have their middles at 0.125 and 0.625 of its
    // length. The distance moves on only afterwards, so it marks the reach's upper end here.
    prepare_reach(sfr, segment, (distance + 0.5 * reach.length) / segment.length, reach);
    distance += reach.length;
  }
  const Reach& first = sfr.reach(segment.first_reach);
  // The outlet is the bed at the segment's upper end. A reach's own top belongs to its middle, so
  // it is raised by half a length: a top of 10, a length of 100 and a slope of 0.01 give 10.5.
  segment.outlet = gives_elevations(sfr) ? double(segment.input.upper.top)
                                         : first.top + 0.5 * first.length * first.slope;
}

// --- Diversions that follow the land ---

void check_slope(int unit, Reach& reach) {
  if (reach.slope < 0)
    bad_input(unit,
              "ERROR: SLOPE IN DIVERSION SEGMENT CANNOT BE NEGATIVE:\n"
              " INCREASE STREAMBED ELEVATION AT UPSTREAM END OF SEGMENT, OR\n"
              " DECREASE STREAMBED ELEVATION AT DOWNSTREAM END OF SEGMENT!");
  // Slopes from 0 up to this limit are raised to 1E-6, so that the channel keeps a fall to carry
  // water.
  if (reach.slope >= 1E-7) return;
  list_line(" SLOPE FOR SEGMENT AND REACH ", integer(reach.segment, 5), " ",
            integer(reach.number, 5), " IS WITH ", general(reach.slope, 12, 4),
            " LESS THAN 1.0E-07: SETTING SLOPE TO 1.0E-06 ");
  reach.slope = 1E-6;
}

/// Lays a canal as deep below the land as its ends are, in a straight line between these depths.
void follow_land(int unit, const GRIDDATA& grid, SFRDATA& sfr, const Segment& segment) {
  const auto land = [&](const Reach& reach) {
    const Cell cell = grid.cell_at(reach.cell);
    return double(grid.top(1)(cell.column, cell.row));
  };
  const View1<Reach> reaches = sfr.reaches_of(segment);
  const int last = int(reaches.size());
  const double upper = double(segment.input.upper.top), lower = double(segment.input.lower.top);
  const double first_depth = land(reaches(1)) - upper, last_depth = land(reaches(last)) - lower;
  double distance = 0;
  for (Reach& reach : reaches) {
    const double part = (distance + 0.5 * reach.length) / segment.length;
    // With depths of 2 and 4 at the ends, a reach halfway along under land at 97 gets its top at
    // 94.
    reach.top = land(reach) - (first_depth + (last_depth - first_depth) * part);
    reach.bottom = reach.top - reach.thickness;
    distance += reach.length;
  }
  // A second loop, because each slope needs the new tops of the neighbours on both sides.
  for (int r = 1; r <= last; ++r) {
    Reach& reach = reaches(r);
    const double above = r > 1 ? reaches(r - 1).top : upper;
    const double below = r < last ? reaches(r + 1).top : lower;
    // The way runs between the neighbours' middles, or to the segment's end where there is no
    // neighbour. With three reaches of 100 it is 200 for the middle one and 150 for the outer
    // ones.
    double way = reach.length;
    if (r > 1) way += 0.5 * reaches(r - 1).length;
    if (r < last) way += 0.5 * reaches(r + 1).length;
    reach.slope = (above - below) / way;
    check_slope(unit, reach);
  }
}

void print_all_segments(const SFRDATA& sfr, bool first_period) {
  std::vector<ParameterRow> rows;
  for (int n = 1; n <= sfr.NSS; ++n) rows.push_back({n, sfr.segment(n).input});
  print_segments(rows, false, first_period);
}

void prepare_segments(int unit, const GRIDDATA& grid, SFRDATA& sfr, bool first_period,
                      const LakesForStreams& lakes) {
  for (int n = 1; n <= sfr.NSS; ++n) {
    SegmentInput& input = sfr.segment(n).input;
    if (sfr.ISFROPT == 0) check_definitions(unit, n, sfr.segment(n), first_period);
    if (gives_elevations(sfr)) check_elevations(unit, n, input);
    check_diversion(n, input);
    check_links(unit, n, sfr, lakes);
  }
  // Built after all segments are checked, and before the warning about rings and the count of
  // classes, which both read it.
  sfr.network = network_of(sfr);
  warn_of_rings(sfr.network);
  print_classes(sfr);
  if (sfr.IRDFLG <= 0) print_all_segments(sfr, first_period);
  for (Segment& segment : sfr.segments) {
    prepare_segment(sfr, segment);
    for (const Reach& reach : sfr.reaches_of(segment))
      if (reach.conductivity < 0)
        bad_input(unit, "THE STREAMBED'S CONDUCTIVITY IS BELOW 0 IN STREAM SEGMENT",
                  integer(reach.segment, 6), " REACH", integer(reach.number, 6));
    // Comes after prepare_segment, whose tops, bottoms and slopes it replaces while using its
    // thickness. The sign of IRDFLG decides only about printing, so -2 lays canals just as 2 does.
    // Without a reach there would be no first or last one to measure from.
    if (std::abs(sfr.IRDFLG) == 2 && gives_elevations(sfr) && segment.input.SEGSRC > 0 &&
        segment.reaches > 0)
      follow_land(unit, grid, sfr, segment);
  }
}

/// What applies is what was read, until another package changes it.
void apply_input(SFRDATA& sfr) {
  // Done even when the segments are reused, so a change made during the run, such as the routing
  // setting a negative lake outflow to 0, lasts no longer than its stress period.
  for (Segment& segment : sfr.segments) segment.inflow = double(segment.input.inflow);
  for (Reach& reach : sfr.reaches) reach.runoff = reach.runoff_share;
}

}  // namespace

void read_period_record(int unit, SFRDATA& sfr, bool first_period) {
  FreeList list(unit, "THE FIRST RECORD OF A STRESS PERIOD");
  sfr.NSEGREAD = list.integer();
  sfr.IRDFLG = list.integer();
  sfr.IFLOWPRT = list.integer();
  // The record holds this fourth number only where parameters exist.
  if (sfr.NSFRPAR > 0) sfr.NPARACT = list.integer();
  if (sfr.IFLOWPRT <= 0) look_for_flow_file(sfr.SFROUTUNIT, "SFR", FileForm::text);
  if (sfr.NSEGREAD > sfr.NSS)
    bad_input(list.record(), " CANNOT SPECIFY MORE THAN NSS STREAM SEGMENTS");
  // A negative count means reusing the last period's segments, and the first period has none.
  if (first_period && sfr.NSEGREAD < 0)
    bad_input(list.record(),
              "  ***  STREAM SEGMENTS MUST BE DEFINED FOR FIRST STRESS PERIOD; CODE "
              "STOPPING ***");
}

/// The slope is taken a little above the outlet, where it need not be 0 or endless.
LakeOutflow lake_outflow(const SFRDATA& sfr, int segment, double stage) {
  constexpr double ABOVE_OUTLET = 1E-7;
  const Segment& fed = sfr.segment(segment);
  const double depth = stage - fed.outlet;
  // A lake below the outlet gives nothing, and a segment with a given depth has no relation
  // between depth and flow to follow.
  if (depth < 0 || fed.input.ICALC == given_depth || fed.reaches == 0) return {};
  const Reach& first = sfr.reach(fed.first_reach);
  const Channel channel(fed.shape, double(fed.input.upper.width), first.slope);
  return {channel.at(depth).flow, channel.at(std::max(depth, ABOVE_OUTLET)).flow_slope};
}

void GWF2SFR7RP(int KPERIOD, const LakesForStreams& lakes, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SFRDATA& sfr = select<SFRDATA>(GRIDNUM);
  const int unit = grid.unit_of(SFR);
  if (read_period(unit, KPERIOD, sfr)) {
    prepare_segments(unit, grid, sfr, KPERIOD == 1, lakes);
    if (KPERIOD == 1 && sfr.UZACTIVE == 1) prepare_soil(unit, grid, sfr);
  }
  apply_input(sfr);
  // Only the first period starts from the input depth; later ones go on with the stages that the
  // routing left.
  if (KPERIOD == 1)
    for (Reach& reach : sfr.reaches) reach.now.stage = reach.mean.stage = reach.top + reach.depth;
}
