// Segment records: how they are read, checked and printed.

#include <algorithm>
#include <string>

#include "streams/gwf2sfr7_steps.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

/// Which values a record holds. What lies beneath a river of Manning's formula is told once; later
/// records renew the streambed's conductivity only.
void read_end(int unit, const SFRDATA& sfr, int ICALC, bool first_period, SegmentEnd& end) {
  // With ISFROPT of 1 to 3 the bed's conductivity, thickness and top are not in the segment's
  // record, so they are skipped here and left as they stand.
  const bool by_reaches = sfr.ISFROPT >= 1 && sfr.ISFROPT <= 3;
  const bool over_soil = sfr.ISFROPT >= 2 && (ICALC == wide_channel || ICALC == eight_points);
  // A later record over soil leaves out thickness, top, width and soil values. Their fields are
  // not touched then, so the input passed in must still hold those of the first period.
  const bool complete = first_period || !over_soil;
  // The pointers are gathered in the order in which the record tells the values. Moving a
  // push_back changes which number lands in which field.
  std::vector<float*> values;
  if (!by_reaches) values.push_back(&end.conductivity);
  if (!by_reaches && complete) values.insert(values.end(), {&end.thickness, &end.top});
  if (ICALC <= wide_channel && complete) values.push_back(&end.width);
  if (ICALC == given_depth) values.push_back(&end.depth);
  if (!by_reaches && over_soil && complete) {
    // This is reached with ISFROPT of 4 or more only, since 0 and 1 have no soil and 2 and 3 give
    // the bed by reaches.
    values.insert(values.end(), {&end.saturated, &end.initial, &end.exponent});
    if (sfr.ISFROPT == 5) values.push_back(&end.soil_conductivity);
  }
  // Some combinations leave nothing to read, such as ISFROPT = 1 with an eight-point section. No
  // FreeList may be opened then, for the record in question does not exist.
  if (values.empty()) return;
  FreeList list(unit, "THE ENDS OF A STREAM SEGMENT");
  for (float* const value : values) *value = list.real();
}

// read_segment calls this twice, for X and then for Z, and each call opens a list of its own for
// its eight values.
void read_points(int unit, std::array<float, 8>& values) {
  FreeList(unit, "A CROSS-SECTION").read(values.data(), 8);
}

// Refuses a section at its first bad value. Points that coincide are merely reported, and reading
// goes on.
void check_section(int unit, int n, const SegmentInput& input) {
  const std::string segment = joined(" *** ERROR *** STREAM SEGMENT", integer(n, 6));
  // The first X may differ from zero by 1E-7 for rounding, but only upwards: -1E-8 passes here and
  // is refused as negative in the loop below.
  if (std::fabs(input.X[0]) > 1E-7F)
    bad_input(unit, " *** ERROR *** EIGHT POINT CROSS SECTION FOR STREAM SEGMENT", integer(n, 6),
              " DOES NOT BEGIN WITH ZERO FOR FIRST VALUE --PROGRAM STOPPING");
  for (std::size_t i = 0; i < 8; ++i) {
    if (input.X[i] < 0)
      bad_input(unit, segment, " HAS A NEGATIVE X DISTANCE FOR POINT", integer(int(i) + 1, 6),
                " INPUT VALUE IS", general(double(input.X[i]), 12, 4),
                " ALL VALUES MUST BE POSITIVE WITH FIRST X VALUE STARTING AT EXTREME "
                "LEFT EDGE OF SECTION LOOKING DOWNSTREAM PROGRAM STOPPING");
    // Points are numbered through both records, X as 1 to 8 and Z as 9 to 16, so the first Z is
    // reported as point 9.
    if (input.Z[i] < 0)
      bad_input(unit, segment, " HAS A NEGATIVE Z DISTANCE FOR POINT", integer(int(i) + 9, 6),
                " INPUT VALUE IS", general(double(input.Z[i]), 12, 4),
                " ALL VALUES MUST BE POSITIVE RELATIVE TO STREAMBED ELEVATION ");
    // Both coordinates must be equal. Two points with the same X and different Z form a vertical
    // wall and draw no message.
    if (i > 0 && input.X[i] == input.X[i - 1] && input.Z[i] == input.Z[i - 1])
      list_line(" two cross-section points are identical, check input. Segment number ",
                integer(n, 6));
  }
}

/// The first point may be a placeholder.
void reset_first(float& value, float reset, int n, const char* name, const char* told) {
  // Zero and negative values are replaced. The caller passes the new value twice, as a number to
  // store and as the text to print, and the two must agree.
  if (value > 0) return;
  value = reset;
  list_warning(" *** WARNING *** FIRST ", name,
               " VALUE IN TABLE OF FLOW VERSUS DEPTH AND WIDTH IS ",
               "LESS THAN OR EQUAL TO ZERO FOR SEGMENT NUMBER", integer(n, 6));
  list_line(" VALUE SHOULD BE GREATER THAN ZERO-- IT HAS BEEN RESET TO ", told,
            " BUT MAY CAUSE INSTABILITY");
}

// Stops unless the value at i is strictly above the one before it. The index must be at least 1,
// and the message counts locations from 1.
void check_rise(int unit, int n, const std::vector<float>& values, std::size_t i,
                const std::string& name) {
  if (values[i] > values[i - 1]) return;
  bad_input(unit, " *** ERROR *** SEGMENT NUMBER", integer(n, 6), " HAS SPECIFIED ", name,
            " VALUE OF", general(double(values[i]), 12, 4), " IN LOCATION", integer(int(i) + 1, 6),
            " THAT IS LESS THAN OR EQUAL TO PRECEDING VALUE ", name,
            " VALUES MUST BE GREATER THAN PRECEDING VALUE IN TABLE-- PROGRAM "
            "STOPPING");
}

// Expects three lists of equal length with at least two points, as read_table leaves them. The
// input is not const because the first row may be repaired.
void check_table(int unit, int n, SegmentInput& input) {
  // The repair comes before the comparisons, so the second row is held against the new value.
  // Flows of 0 and 0.05 become 0.1 and 0.05, and check_rise then stops the run.
  reset_first(input.flows[0], 0.1F, n, "FLOW", "0.1");
  reset_first(input.depths[0], 0.01F, n, "DEPTH", "0.01");
  reset_first(input.widths[0], 1.0F, n, "WIDTH", "1.0");
  for (std::size_t i = 1; i < input.flows.size(); ++i) {
    check_rise(unit, n, input.flows, i, "FLOW");
    check_rise(unit, n, input.depths, i, "DEPTH");
    // Widths follow a looser rule than flows and depths: they must be above zero but may stay
    // equal, and a fall brings a warning only.
    if (input.widths[i] <= 0)
      bad_input(unit, "THE RATING TABLE OF SEGMENT", integer(n, 6),
                " HAS A WIDTH THAT IS NOT ABOVE 0");
    if (input.widths[i] >= input.widths[i - 1]) continue;
    list_warning(" *** WARNING *** SEGMENT NUMBER", integer(n, 6), " HAS SPECIFIED WIDTH VALUE OF",
                 general(double(input.widths[i]), 12, 4), " IN LOCATION", integer(int(i) + 1, 6),
                 " THAT IS LESS THAN PRECEDING VALUE");
    list_line(" FOR MOST CHANNELS, WIDTH NORMALLY INCREASES WITH FLOW");
  }
}

// The message names the roughness and the rule it broke; the value is added here, so one test
// serves both channel and bank.
void check_roughness(int unit, float roughness, const std::string& message) {
  if (roughness <= 0)
    bad_input(unit, "*** ERROR *** ROUGHNESS COEFFICIENT ", message, " VALUE IS",
              general(double(roughness), 12, 4), " PROGRAM STOPPING");
}

/// Values that no channel can have.
void check_channel(int unit, const SFRDATA& sfr, int n, SegmentInput& input) {
  // The checks below run one after the other and end the run at the first that fails, so later
  // ones may rely on earlier ones.
  const auto stop = [&](const char* message) {
    bad_input(unit, "STREAM SEGMENT", integer(n, 6), ": ", message);
  };
  // Only a direct loop is caught here, a segment that names itself as its outflow or its source.
  // Loops through other segments are not looked for.
  if (input.SEGOUT == n || input.SEGSRC == n) stop("IT RECEIVES OR FEEDS ITSELF");
  // The constant matters to the two methods that use Manning's equation, so other segments are
  // accepted whatever its value.
  if ((input.ICALC == wide_channel || input.ICALC == eight_points) && sfr.MANNCONST <= 0)
    stop("THE CONSTANT FOR MANNINGS EQUATION IS NOT ABOVE 0");
  switch (input.ICALC) {
    // A width of exactly zero is accepted here, whereas the wide channel below needs one above
    // zero at both ends.
    case given_depth:
      if (input.upper.width < 0 || input.lower.width < 0) stop("ITS WIDTH IS BELOW 0");
      break;
    case wide_channel:
      check_roughness(unit, input.channel_roughness,
                      "WHEN ICALC = 1 IS LESS THAN OR EQUAL TO ZERO");
      if (input.upper.width <= 0 || input.lower.width <= 0) stop("ITS WIDTH IS NOT ABOVE 0");
      break;
    case eight_points:
      check_section(unit, n, input);
      // check_section has already refused negative X, so a largest X of zero means that all eight
      // points lie on one vertical line.
      if (*std::max_element(input.X.begin(), input.X.end()) <= 0)
        stop("ITS CROSS-SECTION HAS NO WIDTH");
      check_roughness(unit, input.channel_roughness,
                      "FOR CHANNEL WHEN ICALC =2 IS LESS THAN OR EQUAL TO ZERO");
      check_roughness(unit, input.bank_roughness,
                      "FOR BANK WHEN ICALC =2 IS LESS THAN OR EQUAL TO ZERO");
      break;
    case power_laws:
      if (input.CDPTH <= 0 || input.FDPTH <= 0) stop("CDPTH AND FDPTH MUST BE ABOVE 0");
      if (input.AWDTH < 0) stop("AWDTH IS BELOW 0");
      break;
    case rating_table:
      check_table(unit, n, input);
      break;
    // read_segment has confined ICALC to the known methods before this switch, so nothing is left
    // to refuse here.
    default:
      break;
  }
}

// Accepts 2 to 50 points. The number is tested before the lists are resized, so a wrong one never
// sets their size.
void read_table(int unit, int n, std::size_t points, SegmentInput& input) {
  constexpr std::size_t MOST_POINTS = 50;
  if (points < 2)
    bad_input(unit,
              "NUMBER OF POINTS USED TO RELATE STREAMFLOW WITH STREAM DEPTH AND WIDTH FOR "
              "SEGMENT ",
              integer(n, 6), " IS LESS THAN TWO PROGRAM STOPPING");
  if (points > MOST_POINTS)
    bad_input(unit, "FOR SEGMENT ", integer(n, 6),
              " NUMBER OF POINTS USED TO RELATE STREAMFLOW WITH "
              "DEPTH AND WIDTH IS ",
              integer(int(points), 6),
              " WHICH IS MORE THAN MAXIMUM NUMBER OF 50 POINTS PROGRAM STOPPING");
  // Flows, depths and widths come as three separate lists in this order. Giving them the same size
  // lets check_table and the listing use one index for all three.
  for (std::vector<float>* const values : {&input.flows, &input.depths, &input.widths}) {
    values->resize(points);
    FreeList(unit, "A RATING TABLE").read(values->data(), std::ptrdiff_t(points));
  }
}

/// Reads what follows the segment's number.
void read_segment(int unit, FreeList& line, const SFRDATA& sfr, int n, bool first_period,
                  SegmentInput& input) {
  // ICALC comes first because it decides which of the later values are present. The order of the
  // reads below is the order in the file.
  input.ICALC = line.integer();
  if (input.ICALC < given_depth || input.ICALC > rating_table)
    bad_input(unit, "icalc problem, < 0 or > 4 FOR SEGMENT", integer(n, 6));
  input.SEGOUT = line.integer();
  input.SEGSRC = line.integer();
  // The priority stands in the record only if the segment has a source. Otherwise the next number
  // is already the point count or the inflow, and IPRIOR keeps what it held.
  if (input.SEGSRC > 0) input.IPRIOR = line.integer();
  // The point count sits between the whole numbers and the flow rates, so it has to be read here
  // although the table itself comes last.
  const int points = input.ICALC == rating_table ? line.integer() : 0;
  for (float* const value :
       {&input.inflow, &input.runoff, &input.evaporation, &input.precipitation})
    *value = line.real();
  // Roughness for the channel comes before that for the bank, and a wide channel has only the
  // first.
  if (input.ICALC == wide_channel || input.ICALC == eight_points)
    input.channel_roughness = line.real();
  if (input.ICALC == eight_points) input.bank_roughness = line.real();
  if (input.ICALC == power_laws)
    for (float* const value : {&input.CDPTH, &input.FDPTH, &input.AWDTH, &input.BWDTH})
      *value = line.real();
  read_end(unit, sfr, input.ICALC, first_period, input.upper);
  read_end(unit, sfr, input.ICALC, first_period, input.lower);
  // Above soil the section is told in the first period only, and later periods go on with the
  // stored points. The condition must match the one for complete in read_end, or the lists that
  // follow are read out of step.
  if (input.ICALC == eight_points && (first_period || sfr.ISFROPT <= 1)) {
    read_points(unit, input.X);
    read_points(unit, input.Z);
  }
  // A negative count is raised to 0 before the cast. Without that, -3 would turn into a huge
  // unsigned number and be reported as too many points instead of too few.
  if (input.ICALC == rating_table) read_table(unit, n, std::size_t(std::max(points, 0)), input);
  // The checks come last because they need the whole record, including values kept from an earlier
  // period.
  check_channel(unit, sfr, n, input);
}

// Returns a number from 1 to NSS, so callers can pass it to segment() without a further test.
// There is no return after bad_input, which therefore must not come back.
int read_number(int unit, FreeList& line, const SFRDATA& sfr, int entry, const char* item) {
  const int n = line.integer();
  if (n >= 1 && n <= sfr.NSS) return n;
  bad_input(unit, "SEGMENT NUMBER (NSEG) OUT OF RANGE: ", integer(n, 6), "\n READING ENTRY ",
            integer(entry, 6), " OF ITEM ", item);
}

// --- The listing ---

Field real(float value) { return exponent(double(value), 10, 3); }

/// Values of 10 columns; there are blanks for those that a row lacks.
std::string columns(const std::vector<const float*>& values) {
  std::string line;
  // A null pointer marks a value that the row lacks. Its ten blanks keep the values after it
  // beneath their own headings.
  for (const float* const value : values) line += value ? std::string(real(*value)) : blanks(10);
  return std::string(trimmed(line));
}

// Lists what every segment has whatever its depth method. The rows are printed in the order given,
// not sorted by number.
void print_general_table(const std::vector<ParameterRow>& rows) {
  list_line(" ");
  list_line();
  list_line(blanks(20), "INPUT DATA FOR EACH STREAM SEGMENT");
  list_line(" ", dashes(93));
  list_line();
  list_line(" SEGMENT    SEG.     INFLOW   OVERLAND   ",
            "STREAM    STREAM   ICALC  OUTFLOW  DIVERSION PRIORITY");
  list_line("    NO.    LENGTH     RATE     RUNOFF      ",
            "ET       PPT.    METH.  TO SEG.  FROM SEG.    NO.");
  list_line();
  // Rows hold only what was read, so the length is taken from the current SFRDATA by segment
  // number.
  const SFRDATA& sfr = current<SFRDATA>();
  for (const auto& [n, input] : rows)
    list_line(" ", integer(n, 6), " ", real(float(sfr.segment(n).length)), real(input.inflow),
              real(input.runoff), real(input.evaporation), real(input.precipitation), "  ",
              integer(input.ICALC, 3), "   ", integer(input.SEGOUT, 6), "   ",
              integer(input.SEGSRC, 6), "    ", integer(input.IPRIOR, 5));
}

/// The bed's properties come with the reaches; the segments tell widths and depths.
void print_dimensions(const std::vector<ParameterRow>& rows) {
  list_line(" SEGMENT     WIDTH OF STREAM", blanks(5), "DEPTH OF STREAM    STREAM ROUGHNESS");
  list_line("    No.     UPPER     LOWER     UPPER     ", "LOWER     CHANNEL      BANK");
  list_line();
  // Only the two simplest methods get a row. Sections, power laws and tables have no single width
  // here and are printed by print_relations.
  for (const auto& [n, input] : rows) {
    const SegmentEnd &up = input.upper, &low = input.lower;
    if (input.ICALC == given_depth)
      list_line(integer(n, 6), " ", real(up.width), real(low.width), real(up.depth),
                real(low.depth));
    // A wide channel has no given depth; the blanks carry the roughness past the two depth
    // columns.
    if (input.ICALC == wide_channel)
      list_line(integer(n, 6), "   ", real(up.width), real(low.width), blanks(21),
                real(input.channel_roughness));
  }
}

// Serves ISFROPT of 0 and of 4 or more. The titles and the rows are built separately, so a new
// column has to be added to both, in the same place.
void print_streambeds(const std::vector<ParameterRow>& rows, bool are_parameters, bool first_period,
                      int ISFROPT) {
  const bool with_soil = ISFROPT >= 4 && first_period;
  std::string soil_titles =
      with_soil ? "    SAT. WATER CONT.    INT. WATER CONT.    BROOKS/COREY EPS." : "";
  if (with_soil && ISFROPT == 5) soil_titles += "     UNSAT. HYD. COND.";
  list_line(
      are_parameters ? " SEGMENT  BED HYD. COND. FACTOR  " : " SEGMENT     BED HYD. COND.      ",
      "BED THICKNESS     ELEV.-TOP OF BED     WIDTH OF ",
      "STREAM     DEPTH OF STREAM    STREAM ROUGHNESS", soil_titles);
  const std::string ends = "     UPPER     LOWER";
  std::string heading = "    No.";
  // The five pairs are conductivity, thickness, top, width and depth. With channel and bank
  // roughness they make twelve columns, as many as the first five groups of each row fill.
  for (int i = 0; i < 5; ++i) heading += ends;
  heading += "   CHANNEL      BANK";
  // Adds ISFROPT - 1 pairs: three for option 4 (saturated, initial, exponent) and four for option
  // 5, which also has the soil's conductivity.
  for (int i = 1; with_soil && i < ISFROPT; ++i) heading += ends;
  list_line(heading);
  list_line();
  for (const auto& [n, input] : rows) {
    const SegmentEnd &up = input.upper, &low = input.lower;
    const bool manning = input.ICALC == wide_channel || input.ICALC == eight_points;
    if (ISFROPT >= 4 && input.ICALC >= power_laws) continue;
    // Repeats the rule by which read_end took the values, so that a later period does not list
    // numbers its records did not give.
    const bool complete = ISFROPT == 0 || first_period || !manning;
    std::vector<const float*> values{&up.conductivity, &low.conductivity};
    // Values that are not given are still added, as null pointers, so each group takes up the same
    // number of columns in every row.
    const auto add = [&](bool given, std::initializer_list<const float*> more) {
      for (const float* const value : more) values.push_back(given ? value : nullptr);
    };
    add(complete, {&up.thickness, &low.thickness, &up.top, &low.top});
    add(complete && input.ICALC <= wide_channel, {&up.width, &low.width});
    add(input.ICALC == given_depth, {&up.depth, &low.depth});
    add(manning, {&input.channel_roughness});
    add(input.ICALC == eight_points, {&input.bank_roughness});
    add(manning && with_soil,
        {&up.saturated, &low.saturated, &up.initial, &low.initial, &up.exponent, &low.exponent});
    add(manning && with_soil && ISFROPT == 5, {&up.soil_conductivity, &low.soil_conductivity});
    list_line(integer(n, 6), " ", columns(values));
  }
}

/// Calls action(segment, input) for the rows of one depth method, after a heading if there are any.
template <class Heading, class Action>
void for_each_of(const std::vector<ParameterRow>& rows, DepthMethod method, Heading heading,
                 Action action) {
  // The heading is held back until the first matching row, so a method that no segment uses leaves
  // no empty table.
  bool has_heading = false;
  for (const auto& [n, input] : rows) {
    if (input.ICALC != method) continue;
    if (!has_heading) heading();
    has_heading = true;
    action(n, input);
  }
}

void print_points(int n, const std::array<float, 8>& values) {
  std::string line;
  for (const float value : values) line += real(value);
  list_line(blanks(7), integer(n, 6), blanks(5), line);
}

// Goes through the rows once for each table, so segments of the same method stand together.
// Methods given_depth and wide_channel have nothing to show here.
void print_relations(const std::vector<ParameterRow>& rows) {
  // X and Z take two passes, so all X rows are listed under one heading before the first Z row.
  for_each_of(
      rows, eight_points,
      [] {
        list_line(" ");
        list_line("  EIGHT POINT CROSS-SECTION DATA ", "FOR SEGMENTS WITH ICALC = 2");
        list_line("    X VALUES", " X VALUES START FROM LEFT SIDE LOOKING ", "DOWNSTREAM");
        list_line();
        list_line(blanks(5), "SEGMENT NO.", "        X1        X2        X3        X4",
                  "        X5        X6        X7        X8");
      },
      [](int n, const SegmentInput& input) { print_points(n, input.X); });
  for_each_of(
      rows, eight_points,
      [] {
        list_line(" ");
        list_line("    Z VALUES ARE RELATIVE TO STREAM", "BED ELEVATION");
        list_line();
        list_line(blanks(5), "SEGMENT NO.          ", "Z1        Z2        Z3        Z4        Z5",
                  "        Z6        Z7        Z8");
      },
      [](int n, const SegmentInput& input) { print_points(n, input.Z); });
  for_each_of(
      rows, power_laws,
      [] {
        list_line();
        list_line(" STREAMFLOW RELATION WITH DEPTH IS ",
                  "BASED ON EQUATION Q = CDPTH*(DEPTH)**FDPTH");
        list_line(" STREAMFLOW RELATION WITH WIDTH IS ",
                  "BASED ON EQUATION Q = AWDTH*(WIDTH)**BWDTH");
        list_line();
        list_line(" SEGMENT NO.      CDPTH     FDPTH    ", "AWDTH     BWDTH");
        list_line();
      },
      [](int n, const SegmentInput& input) {
        list_line(blanks(5), integer(n, 6), real(input.CDPTH), real(input.FDPTH), real(input.AWDTH),
                  real(input.BWDTH));
      });
  for_each_of(
      rows, rating_table,
      [] {
        list_line(" ");
        list_line(" STREAMFLOW RELATION WITH DEPTH ", "AND WIDTH IS BASED ON TABULATED VALUES");
        list_line();
        list_line("  SEGMENT NO.   STREAMFLOW       DEPTH       ", "WIDTH");
        list_line();
      },
      [](int n, const SegmentInput& input) {
        // Each point gets a line of its own with the segment's number repeated. The size of flows
        // stands for all three lists.
        for (std::size_t i = 0; i < input.flows.size(); ++i)
          list_line(blanks(5), integer(n, 6), "  ", "   ", exponent(double(input.flows[i]), 10, 4),
                    "   ", exponent(double(input.depths[i]), 10, 4), "   ",
                    exponent(double(input.widths[i]), 10, 4));
      });
}

}  // namespace

// Reads count records, which may name the segments in any order. A count of 0 reads nothing and
// leaves all segments as they were.
void read_segments(int unit, SFRDATA& sfr, int count, bool first_period) {
  for (int entry = 1; entry <= count; ++entry) {
    FreeList line(unit, "A STREAM SEGMENT");
    const int n = read_number(unit, line, sfr, entry, "6A");
    ++sfr.segment(n).definitions;
    // The record is read straight into the segment's stored input. That is what lets a later
    // period leave values out and keep the earlier ones.
    read_segment(unit, line, sfr, n, first_period, sfr.segment(n).input);
  }
}

// Fills rows first to first + count - 1, counted from 1. The vector must already be that long,
// since nothing is added here.
void read_parameter_rows(int unit, SFRDATA& sfr, int first, int count) {
  for (int entry = 1; entry <= count; ++entry) {
    // Both first and entry count from 1, hence the 2: first = 5 and entry = 3 give index 6, the
    // seventh row.
    ParameterRow& row = sfr.parameter_rows[std::size_t(first + entry - 2)];
    FreeList line(unit, "A STREAM SEGMENT");
    row.segment = read_number(unit, line, sfr, entry, "4A");
    // Parameter rows are read as for a first period, so each record must be complete. The segment
    // itself is not changed; only its number is checked.
    read_segment(unit, line, sfr, row.segment, true, row.input);
  }
}

// Prints the general table, then the bed and dimensions, then the relations of the single methods.
// The flag are_parameters changes nothing but a title in print_streambeds.
void print_segments(const std::vector<ParameterRow>& rows, bool are_parameters, bool first_period) {
  const int ISFROPT = current<SFRDATA>().ISFROPT;
  print_general_table(rows);
  list_line(" ");
  list_line();
  list_line(blanks(9), "STREAMBED PROPERTIES AND STREAM DIMENSIONS");
  list_line();
  list_line();
  // The same split as in read_end: with these options the segments' records hold no bed values, so
  // there are none to list.
  if (ISFROPT >= 1 && ISFROPT <= 3)
    print_dimensions(rows);
  else
    print_streambeds(rows, are_parameters, first_period, ISFROPT);
  print_relations(rows);
}
