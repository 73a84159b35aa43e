/*
 * Reads the gages set on stream reaches and lakes, starts an output file for each usable one, and
 * adds records to it as the run goes on. GWF2GAG7AR reads and lists the gages, GWF2GAG7RP finds
 * their places and writes the headings, and the two output routines write the values, one for
 * streams and one for lakes. Headings and most records come from the same functions that build
 * columns, which keeps labels and values in step. A gage's place links these stages: the output
 * routines pass over a gage whose place is 0.
 */
#include "lakes/gwf2gag7.hpp"

#include <algorithm>
#include <limits>
#include <string>

#include "lakes/gwf2lak7.hpp"
#include "streams/gwf2sfr7.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

// --- Input ---

/// A lake is given by its negative number, and its OUTTYPE stands behind a negative unit only.
Gage read_gage(int unit) {
  FreeList list(unit, "A GAGE");
  const auto signed_number = [&list] {  // one that stays a number when its sign is changed
    // The most negative int has no positive counterpart, so -2147483648 is raised to -2147483647
    // before anything negates it.
    return std::max(list.integer(), -std::numeric_limits<int>::max());
  };
  Gage gage;
  const int number = signed_number();
  if (number == 0)
    bad_input(list.record(), "*** ERROR *** Expected non-zero value for segment no.\n", blanks(25),
              "EXECUTION STOPPING");
  // Exactly one of the two ends up positive: 3 means segment 3 and lake 0, -3 means segment 0 and
  // lake 3. Later code tells the kinds apart by lake > 0.
  gage.segment = std::max(number, 0);
  gage.lake = std::max(-number, 0);
  if (gage.lake == 0) gage.reach = list.integer();
  gage.unit = signed_number();
  // The values must be read in the order of the record. "-1 -37 2" is lake 1, unit -37 and OUTTYPE
  // 2, while "-1 37" ends after the unit.
  if (gage.lake == 0 || gage.unit < 0) gage.OUTTYPE = list.integer();
  return gage;
}

void print_count(int count) {
  const bool is_one = count == 1;
  for (int i = 0; i < 3; ++i) list_line();
  list_line(integer(count, 4),
            is_one ? " GAGING STATION WAS SPECIFIED." : " GAGING STATIONS WERE SPECIFIED.");
  list_line("     (Lakes are identified by a negative value of the Lake Number)");
  list_line("     RECORDS WILL BE WRITTEN TO SEPARATE OUTPUT ", is_one ? "FILE" : "FILES",
            " REPRESENTED BY FOLLOWING UNIT ", is_one ? "NUMBER:" : "NUMBERS:");
  if (!is_one) list_line();
}

/// Prints the gages on streams or those on lakes, if there are any.
void print_gages(const std::vector<Gage>& gages, bool on_lakes) {
  bool has_heading = false;
  for (std::size_t i = 0; i < gages.size(); ++i) {
    const Gage& gage = gages[i];
    if ((gage.lake > 0) != on_lakes) continue;
    if (!has_heading) {
      list_line(on_lakes ? " Lake Gages:" : " Stream Gages:");
      list_line(on_lakes ? "  GAGE #    LAKE     UNIT   OUTTYPE"
                         : "  GAGE #   SEGMENT   REACH   UNIT   OUTTYPE");
      has_heading = true;
    }
    // The number is the place in the whole list, so it can skip values within one table. It
    // matches the number that GWF2GAG7RP puts into the file.
    std::string line(integer(int(i + 1), 8));
    line += integer(on_lakes ? -gage.lake : gage.segment, 8);
    if (!on_lakes) line += integer(gage.reach, 8);
    line += integer(gage.unit, 8);
    // A lake gage with a positive unit had no OUTTYPE in its input, so none is shown.
    if (!on_lakes || gage.unit < 0) line += integer(gage.OUTTYPE, 8);
    list_line(line);
  }
}

// --- Layouts ---

/// A column of a gage's file. Its label ends above the ends of its values.
struct Column {
  const char* label;
  double value;
  int width = 16;
  bool fixed_point = false;
};
using Columns = std::vector<Column>;

void append(Columns& columns, const Columns& more) {
  columns.insert(columns.end(), more.begin(), more.end());
}

void write_heading(int file, const Columns& columns, const char* end) {
  // This text is 18 characters long, the width of time_text and of the blanks before a soil
  // profile's records. A change to one needs the same change to the others.
  std::string line = "     \"DATA:   Time";
  for (const Column& column : columns)
    line += text_at_right(column.label, std::size_t(column.width));
  put_line(file, line, end);
}

/// Writes the values of a line that begins with a time, or with as many blanks.
void write_record(int file, std::string line, const Columns& columns) {
  for (const Column& column : columns)
    line += column.fixed_point ? fixed(column.value, column.width, 7)
                               : exponent(column.value, column.width, 7);
  put_line(file, line);
}
std::string time_text(double time) { return std::string(exponent(time, 18, 7)); }

// With inflow 0.25 and 8 in the source, a fraction allows 2. With inflow 3 as the minimum to be
// kept, 8 allows 5 and a source of 2 allows 0. Otherwise the inflow is itself the limit.
double most_diverted(const Segment& diversion) {
  switch (diversion.input.IPRIOR) {
    case fraction_of_flow:
      return diversion.inflow * diversion.source_flow_at_end;
    case keep_minimum:
      return std::max(diversion.source_flow_at_end - diversion.inflow, 0.0);
    default:
      return diversion.inflow;
  }
}

Columns profile_columns(const SoilPoint& point) {
  // The last two labels have 24 and 20 characters, too many for the default width of 16.
  return {{"Depth", point.depth},
          {"Width-Ave.-Water-Content", point.average_content, 31},
          {"Cell-1-Water-Content", point.first_column_content, 25}};
}

/// What a stream gage writes behind the time.
Columns stream_columns(const SFRDATA& sfr, const Gage& gage, bool with_uzf) {
  const Segment& segment = sfr.segment(gage.segment);
  const Reach& reach = sfr.reach(gage.place);
  const ReachFlows now = reach.now.at_end();
  const int type = gage.OUTTYPE;
  if (type == diversion_gage)
    return {{"Stage", now.stage},
            {"Max.-Rate", most_diverted(segment)},
            {"Rate-Diverted", segment.diverted_flow_at_end},
            {"Upstream-Flow", segment.source_flow_at_end}};
  if (type == soil_gage)
    return {{"Stage", now.stage},
            {"Depth", now.depth},
            {"GW-Head", reach.head},
            {"MP-Flow", reach.midpoint_flow(now)},
            {"Stream-Loss", now.leakage},
            {"GW-Rech.", reach.recharge},
            {"Chnge-UZ-Stor.", reach.storage_change},
            {"Vol.-UZ-Stor.", reach.storage}};
  // Serves the heading only, where values do not matter: SGWF2GAG7SFROUT writes the points of a
  // profile itself.
  if (type == soil_profile_gage) return profile_columns({});

  // The remaining types start with these two columns. A channel gage adds the first group below, a
  // streambed gage the second and a full gage both, in this order.
  Columns columns = {{"Stage", now.stage}, {"Flow", now.outflow}};
  if (type == channel_gage || type == full_gage) {
    // Where ICALC is 0, the depth is measured from the reach's top instead of being taken from its
    // flows.
    const double depth = segment.input.ICALC == 0 ? now.stage - reach.top : now.depth;
    append(columns,
           {{"Depth", depth},
            {"Width", now.width},
            {type == channel_gage && !with_uzf ? "M-P Flow" : "MP-Flow", reach.midpoint_flow(now)},
            {"Precip.", now.precipitation},
            {"ET", now.evaporation},
            {with_uzf ? "SFR-Runoff" : "Runoff", now.runoff}});
    if (with_uzf) columns.push_back({"UZF-Runoff", reach.uzf_runoff});
  }
  if (type == streambed_gage || type == full_gage)
    append(columns, {{"Cond.", now.conductance},
                     {"HeadDiff", now.head_difference},
                     {"Hyd.Grad.", reach.gradient(now)}});
  return columns;
}

/// What a lake gage writes behind the time.
Columns lake_columns(const Lake& lake, const Gage& gage, bool with_uzf, double DELT) {
  // Stage and volume must stay the first two columns, since start_lake_gage replaces their values
  // by position.
  Columns columns = {{"Stage(H)", lake.LKSTGNEW}, {"Volume", lake.LKVOL}};
  const int type = gage.OUTTYPE;
  const LakeWater& rates = lake.rates;
  if (type == lake_budget_gage || type == full_lake_gage) {
    // Values multiplied by DELT become volumes of the time step; the others are written as they
    // are stored.
    append(columns, {{"Precip.", rates.precipitation * DELT},
                     {"Evap.", rates.evaporation * DELT},
                     {with_uzf ? "LAK-Runoff" : "Runoff", double(lake.RUNOFF)}});
    if (with_uzf) columns.push_back({"UZF-Runoff", rates.soil_runoff});
    append(columns, {{"GW-Inflw", rates.ground_in},
                     {"GW-Outflw", rates.ground_out},
                     {"SW-Inflw", rates.stream_in * DELT},
                     {"SW-Outflw", rates.stream_out * DELT},
                     {"Withdrawal", rates.withdrawal * DELT},
                     {"Lake-Inflx", rates.connected * DELT},
                     {"Total-Cond", lake.LKCONDSUM}});
  }
  // Changes are taken against the start of the step and against the start of the run: an initial
  // stage of 10, an old one of 12 and a new one of 12.5 give 0.5 and 2.5.
  if (type == lake_change_gage || type == full_lake_gage)
    append(columns, {{"Del-H-TS", lake.LKSTGNEW - lake.LKSTGOLD},
                     {"Del-V-TS", lake.LKVOL - lake.LKVOLSTEP},
                     {"Del-H-Cum", lake.LKSTGNEW - double(lake.LKSTGINI)},
                     {"Del-V-Cum", lake.LKVOL - lake.LKVOLINI}});
  // Lake files use 15 for all columns. Since the heading is built from the same columns, it
  // follows along.
  for (Column& column : columns) column.width = 15;
  columns[0].fixed_point = true;
  return columns;
}

// --- The beginning of the files ---

/// Tells why a gage has nothing to write.
void warn_of_silence(const Gage& gage, int number, const char* reason) {
  list_line();
  list_warning("  *** WARNING ***   GAGE ", integer(number, 3), reason);
  list_line("          NO DATA WILL BE WRITTEN TO UNIT ", integer(gage.file(), 3));
  list_line();
}

/// Tells what a diversion's gage stands on. Any other place makes it an ordinary one.
void check_diversion(const SFRDATA& sfr, Gage& gage, int number) {
  const SegmentInput& segment = sfr.segment(gage.segment).input;
  // Changes the gage itself, so the caller has to run this check before it chooses the heading.
  const auto reset = [&](const std::string& reason) {
    put_line(gage.file());
    put_line(gage.file(), "  *** WARNING ***  GAGE ", integer(number, 3), " ON STREAM SEGMENT ",
             integer(gage.segment, 3), reason);
    put_line(gage.file(), "           RESETTING OUTTYPE FROM 5 TO 0");
    gage.OUTTYPE = stage_and_flow;
  };
  // Only diversions with IPRIOR 0 or below pass, and only at their first reach. In a segment that
  // is no diversion, the reach is not looked at.
  if (segment.SEGSRC <= 0 || segment.IPRIOR > 0)
    reset(" NOT A DIVERSION AS THERE IS NO UPSTREAM SEGMENT OR  DIVERSION TYPE (IPRIOR)");
  else if (gage.reach != 1)
    reset(" REACH NO. " + std::string(integer(gage.reach, 3)) +
          " IS NOT LOCATED ON FIRST REACH OF A DIVERSION");
  else
    put_line(gage.file(), " \"STREAM SEGMENT ", integer(gage.segment, 3),
             " IS DIVERTED FROM SEGMENT ", integer(segment.SEGSRC, 3),
             " DIVERSION TYPE IS IPRIOR OF ", integer(segment.IPRIOR, 3), " \"");
}

void start_stream_gage(const GRIDDATA& grid, Gage& gage, int number) {
  const SFRDATA* const sfr = grid.active(SFR) ? &current<SFRDATA>() : nullptr;
  // The order of the tests matters: the segment is looked up only once SFR is known to be active
  // and the number is no higher than NSS.
  if (sfr == nullptr || gage.segment > sfr->NSS || gage.reach < 1 ||
      gage.reach > sfr->segment(gage.segment).reaches)
    return warn_of_silence(gage, number, " NOT LOCATED ON ACTIVE STREAM REACH");
  // Reaches count from 1 within a segment, but place counts through all of them: first_reach 11
  // and reach 3 give 13.
  gage.place = sfr->segment(gage.segment).first_reach + gage.reach - 1;
  const Cell cell = grid.cell_at(sfr->reach(gage.place).cell);
  text_output(gage.file(), "GAGE " + std::to_string(number));
  put_line(gage.file(), " \"GAGE No.", integer(number, 3),
           ":  K,I,J Coord. = ", integer(cell.layer, 3), ",", integer(cell.row, 3), ",",
           integer(cell.column, 3), ";  STREAM SEGMENT = ", integer(gage.segment, 3),
           ";  REACH = ", integer(gage.reach, 3), " \"");
  if (gage.OUTTYPE == diversion_gage) check_diversion(*sfr, gage, number);
  // An unknown type leaves a file with its title alone; place 0 then keeps SGWF2GAG7SFROUT from
  // writing to it.
  if (gage.OUTTYPE < stage_and_flow || gage.OUTTYPE > soil_profile_gage) {
    gage.place = 0;
    return;
  }
  const bool with_uzf = grid.active(UZF);
  const bool is_open = gage.OUTTYPE == diversion_gage || (gage.OUTTYPE == full_gage && with_uzf);
  write_heading(gage.file(), stream_columns(*sfr, gage, with_uzf), is_open ? " \"" : "\"");
}

void start_lake_gage(const GRIDDATA& grid, Gage& gage, int number) {
  if (!grid.active(LAK)) return warn_of_silence(gage, number, " SPECIFIED, YET LAKES NOT ACTIVE");
  const LAKDATA& lak = current<LAKDATA>();
  if (gage.lake > lak.NLAKES) return warn_of_silence(gage, number, " NOT LOCATED ON ACTIVE LAKE");
  text_output(gage.file(), "GAGE " + std::to_string(number));
  put_line(gage.file(), " \"GAGE No.", integer(number, 3), ":  Lake No. = ", integer(gage.lake, 3),
           " \"");
  if (gage.OUTTYPE < stage_and_volume || gage.OUTTYPE > full_lake_gage) return;
  // Set only after all the tests above, since a positive place is what lets SGWF2GAG7LAKOUT write
  // records for this gage.
  gage.place = gage.lake;
  const Lake& lake = lak.lake(gage.lake);
  // The time step of 0 does no harm, as only the labels and formats are used. The values are
  // replaced below to form a record at time 0, with the initial stage, the volume and zeros.
  Columns columns = lake_columns(lake, gage, grid.active(UZF), 0);
  write_heading(gage.file(), columns, " \"");
  for (Column& column : columns) column.value = 0;
  columns[0].value = double(lake.LKSTGINI);
  columns[1].value = lake.LKVOL;
  write_record(gage.file(), time_text(0), columns);
}

}  // namespace

void GWF2GAG7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const int unit = grid.unit_of(GAGE);
  // Created ahead of the early returns, so a package that is turned off still has its data, with
  // an empty list of gages.
  GAGEDATA& data = create<GAGEDATA>(GRIDNUM);
  if (!grid.active(SFR) && !grid.active(LAK)) {
    list_line(
        " GAGE PACKAGE ACTIVE EVEN THOUGH SFR AND LAK PACKAGES ARE INACTIVE: GAGE PACKAGE IS "
        "BEING TURNED OFF");
    switch_off(grid, GAGE);
    return;
  }
  const int NUMGAGE = FreeList(unit, "NUMGAGE").integer();
  if (NUMGAGE <= 0) {
    list_line(" NUMGAGE=0, SO GAGE IS BEING TURNED OFF");
    switch_off(grid, GAGE);
    return;
  }
  print_count(NUMGAGE);
  // All gages are read before the tables are printed, because each table picks its own kind out of
  // the whole list, in which streams and lakes may be mixed.
  for (int i = 0; i < NUMGAGE; ++i) data.gages.push_back(read_gage(unit));
  print_gages(data.gages, false);
  print_gages(data.gages, true);
  for (int i = 0; i < 4; ++i) list_line();
}

void GWF2GAG7RP(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  int number = 0;
  // Taken by reference: the start functions store the place and may reset OUTTYPE, and the output
  // routines rely on both. The number counts gages of both kinds, including those that are turned
  // down.
  for (Gage& gage : select<GAGEDATA>(GRIDNUM).gages) {
    ++number;
    if (gage.lake > 0)
      start_lake_gage(grid, gage, number);
    else
      start_stream_gage(grid, gage, number);
  }
}

void SGWF2GAG7SFROUT(double time, bool leakage_is_due, int GRIDNUM) {
  const bool with_uzf = select<GRIDDATA>(GRIDNUM).active(UZF);
  const SFRDATA& sfr = select<SFRDATA>(GRIDNUM);
  for (const Gage& gage : select<GAGEDATA>(GRIDNUM).gages) {
    if (gage.lake > 0 || gage.place == 0) continue;
    // A soil profile takes several lines: the time alone, then a line for each point with blanks
    // in place of the time. When leakage is not due, such a gage writes nothing, not even the
    // time.
    if (gage.OUTTYPE != soil_profile_gage) {
      write_record(gage.file(), time_text(time), stream_columns(sfr, gage, with_uzf));
    } else if (leakage_is_due) {
      put_line(gage.file(), time_text(time));
      for (const SoilPoint& point : soil_profile(sfr, gage.place))
        write_record(gage.file(), blanks(18), profile_columns(point));
    }
  }
}

void SGWF2GAG7LAKOUT(int GRIDNUM) {
  const bool with_uzf = select<GRIDDATA>(GRIDNUM).active(UZF);
  const BASDATA& bas = select<BASDATA>(GRIDNUM);
  const LAKDATA& lak = select<LAKDATA>(GRIDNUM);
  if (lak.faces.empty()) return;  // a period without lakes
  for (const Gage& gage : select<GAGEDATA>(GRIDNUM).gages)
    if (gage.lake > 0 && gage.place > 0)
      write_record(gage.file(), time_text(bas.TOTTIME),
                   lake_columns(lak.lake(gage.lake), gage, with_uzf, double(bas.DELT)));
}
