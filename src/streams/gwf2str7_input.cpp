// Reads the stream package's file and joins its segments to a network.

#include <algorithm>
#include <cmath>
#include <string>

#include "streams/gwf2str7.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/words.hpp"

namespace {

// Fields are ten columns wide. Negative sizes count as 0, because the segment lists are sized by
// them.
void read_options(const InputLine& line, STRDATA& str) {
  str.MXACTS = std::max(integer_field(line, 1, 10), 0);
  str.NSTRSEG = std::max(integer_field(line, 11, 10), 0);
  str.NSTRTRIB = integer_field(line, 21, 10);
  str.ISTRDIV = integer_field(line, 31, 10);
  str.ISTRCALC = integer_field(line, 41, 10);
  str.STRCONST = real_field(line, 51, 10);
  str.STRCBLEAK = integer_field(line, 61, 10);
  str.STRCBFLOW = integer_field(line, 71, 10);
  list_line(" MAXIMUM OF ", integer(str.MXACTS, 6), " ACTIVE STREAM NODES AT ONE TIME");
  list_line(" NUMBER OF STREAM SEGMENTS IS ", integer(str.NSTRSEG, 6));
  list_line(" NUMBER OF STREAM TRIBUTARIES IS ", integer(str.NSTRTRIB, 6));
  if (str.ISTRDIV > 0) list_line(" DIVERSIONS FROM STREAMS HAVE BEEN SPECIFIED");
  if (str.ISTRCALC > 0) {
    list_line(" STREAM STAGES WILL BE CALCULATED USING A CONSTANT OF ",
              fixed(double(str.STRCONST), 10, 4));
    // `read_channels` divides by the constant.
    if (str.STRCONST <= 0) bad_input(line, "THE CONSTANT OF MANNING'S FORMULA IS NOT ABOVE 0");
  }
  if (str.STRCBLEAK > 0)
    list_line(" CELL BUDGETS WILL BE SAVED ON UNITS ", integer(str.STRCBLEAK, 4), " AND ",
              integer(str.STRCBFLOW, 4));
  look_for_flow_file(str.STRCBLEAK, "STR");
  look_for_flow_file(str.STRCBFLOW, "STR");
}

// --- The reaches of a stress period ---

/// Begins a line about a reach.
std::string place_of(const StrReach& reach) {
  const Cell cell = current<GRIDDATA>().cell_at(reach.cell);
  std::string place = "  ";
  place.append(integer(cell.layer, 6)).append(integer(cell.row, 7)).append(integer(cell.column, 7));
  return place.append(integer(reach.segment, 9)).append(integer(reach.number, 9));
}

void print_reach_heading() {
  list_line();
  list_line(
      "    LAYER   ROW    COL    SEGMENT   REACH   STREAMFLOW      STREAM    STREAMBED"
      "     STREAMBED BOT  STREAMBED TOP");
  list_line(blanks(27),
            "NUMBER   NUMBER                   STAGE   CONDUCTANCE      ELEVATION"
            "      ELEVATION");
  list_line("   ", dashes(110));
}

void print_reach(const StrReach& reach) {
  const auto value = [](double number, int width) { return exponent_unscaled(number, width, 4); };
  list_line(place_of(reach), blanks(7), value(double(reach.given_flow), 11), value(reach.stage, 12),
            value(double(reach.conductance), 11), "    ", value(double(reach.bottom), 13),
            value(double(reach.top), 13));
}

// Segment numbers are used as places in `segments`, where place 0 belongs to no segment, so this
// check has to come before any such use.
void check_segment(const InputLine& line, int segment, const STRDATA& str) {
  if (segment < 1 || segment > str.NSTRSEG)
    bad_input(line, "THERE IS NO STREAM SEGMENT ", integer(segment));
}

/// Checks a segment that another one gets water from.
void check_source(const InputLine& line, int source, int segment, const STRDATA& str) {
  check_segment(line, source, str);
  if (source == segment) bad_input(line, "STREAM SEGMENT ", integer(segment), " FEEDS ITSELF");
}

// Fills `count` places from `first` on, which the caller must have made. It serves both the
// parameters' definitions and the reaches of a period.
void read_reaches(int unit, const STRDATA& str, bool echo, StrReach* first, int count) {
  if (echo) print_reach_heading();
  for (int i = 0; i < count; ++i) {
    const InputLine line = read_record(unit);
    const Cell cell{integer_field(line, 1, 5), integer_field(line, 6, 5),
                    integer_field(line, 11, 5)};
    check_cell(cell, line, i + 1);
    StrReach& reach = first[i] = {};
    reach.cell = current<GRIDDATA>().cell_number(cell);
    reach.segment = integer_field(line, 16, 5);
    reach.number = integer_field(line, 21, 5);
    reach.given_flow = real_field(line, 26, 15);
    // Where stages are computed, this one is merely where the search for the depth starts.
    reach.stage = double(real_field(line, 41, 10));
    reach.conductance = real_field(line, 51, 10);
    reach.bottom = real_field(line, 61, 10);
    reach.top = real_field(line, 71, 10);
    if (echo) print_reach(reach);
    // Checked after the echo, so that the listing already shows the record at fault.
    check_segment(line, reach.segment, str);
  }
}

void check_count(int unit, const STRDATA& str, std::ptrdiff_t reaches) {
  if (reaches > str.MXACTS)
    bad_input(unit, "THE NUMBER OF ACTIVE STREAM CELLS (", integer(reaches, 6),
              ") IS GREATER THAN MXACTS(", integer(str.MXACTS, 6), ")");
}

/// Adds the reaches of the parameters that the next records name.
void activate_parameters(int unit, STRDATA& str, bool echo, int parameters) {
  UPARCLRACT("STR");
  for (int i = 0; i < parameters; ++i) {
    const ListParameterRows rows = UPARLSTLOC(unit, "STR", "STR");
    // The rows count from 1 and include the last one: with 5 reaches so far, rows 11 to 14 make 5
    // + 14 - 11 + 1 = 9.
    check_count(unit, str, std::ptrdiff_t(str.reaches.size()) + rows.last - rows.first + 1);
    if (echo && i == 0) print_reach_heading();
    for (int row = rows.first; row <= rows.last; ++row) {
      // The reach is a copy, so the definition keeps its unscaled conductance for later periods.
      StrReach& reach = str.reaches.emplace_back(str.defined_reaches[std::size_t(row - 1)]);
      reach.conductance *= rows.value;
      if (echo) print_reach(reach);
    }
  }
}

/// Reads the channel of each reach, for Manning's formula.
void read_channels(int unit, STRDATA& str, bool echo) {
  if (echo) {
    list_line();
    list_line(
        "    LAYER   ROW    COL    SEGMENT   REACH        STREAM             STREAM"
        "          ROUGH");
    list_line(blanks(27), "NUMBER   NUMBER        WIDTH              SLOPE          COEF.");
    list_line("   ", dashes(110));
  }
  // The file has one record for each active reach, in the order of the list, so the list must be
  // complete by now.
  for (StrReach& reach : str.reaches) {
    const InputLine line = read_record(unit);
    const auto width = double(real_field(line, 1, 10)), slope = double(real_field(line, 11, 10)),
               roughness = double(real_field(line, 21, 10));
    if (echo)
      list_line(place_of(reach), blanks(7), exponent_unscaled(width, 12, 4), "    ",
                exponent_unscaled(slope, 13, 4), "    ", exponent_unscaled(roughness, 12, 4));
    // Width and slope are divisors below. A roughness of 0 is allowed and gives a depth of 0.
    if (width <= 0 || slope <= 0 || roughness < 0)
      bad_input(line, "WIDTH AND SLOPE OF A STREAM MUST BE ABOVE 0, ITS ROUGHNESS NOT BELOW 0");
    // Manning's formula for a wide channel, solved for depth^(5/3) at a flow of 1. Roughness 0.03,
    // constant 1, width 10 and slope 0.0001 give 0.03 / (1 x 10 x 0.01) = 0.3; a flow of 10 then
    // has a depth of 3^0.6, about 1.93.
    reach.friction = roughness / (double(str.STRCONST) * width * std::sqrt(slope));
  }
}

// --- The network ---

/// Finds the reaches of each segment, which follow one another from the first one on.
void find_segments(int unit, STRDATA& str) {
  // This also clears sources, diverted flows and outflows, so rings start again from an outflow of
  // 0.
  str.segments.assign(std::size_t(str.NSTRSEG) + 1, {});
  int last_segment = 0;
  for (std::size_t l = 0; l < str.reaches.size(); ++l) {
    const StrReach& reach = str.reaches[l];
    const auto check = [&](bool fault, const char* message) {
      if (fault)
        bad_input(unit, "REACH ", integer(reach.number), " OF STREAM SEGMENT ",
                  integer(reach.segment), message);
    };
    StrSegment& segment = str.segments[std::size_t(reach.segment)];
    // Segments may come in any order, but each must be in one piece. Reaches numbered 1, 2, 3 of
    // segment 2 and then 1, 2 of segment 1 give places 0 to 2 and 3 to 4.
    const bool begins = reach.number <= 1;
    // This has to be asked before `last` is set, since the segment isn't empty from then on.
    check(begins && !segment.empty(), " BEGINS THE SEGMENT A SECOND TIME");
    // A list that opens with a reach 2 fails here as well, because no segment has the number 0. So
    // `first` is set before a segment grows.
    check(!begins && reach.segment != last_segment, " DOES NOT FOLLOW A REACH OF ITS SEGMENT");
    // Parameters have scaled the conductance by now, so a negative factor is caught too.
    check(reach.conductance < 0, " HAS A CONDUCTANCE BELOW 0");
    if (begins) segment.first = int(l);
    segment.last = int(l);
    last_segment = reach.segment;
  }
}

/// Reads the tributaries of each segment and returns those whose water it takes.
std::vector<StreamLink> read_tributaries(int unit, const STRDATA& str, bool echo) {
  std::vector<StreamLink> links;
  if (str.NSTRTRIB <= 0) return links;
  if (echo) {
    list_line();
    list_line(blanks(30), "MAXIMUM NUMBER OF TRIBUTARY STREAMS IS ", integer(str.NSTRTRIB, 6));
    list_line();
    list_line(blanks(21), "STREAM SEGMENT", blanks(15), "TRIBUTARY STREAM SEGMENT NUMBERS");
  }
  // For each tributary, the segment that takes its water; 0 while there is none.
  std::vector<int> receiver(std::size_t(str.NSTRSEG) + 1);
  for (int s = 1; s <= str.NSTRSEG; ++s) {
    const StrSegment& segment = str.segments[std::size_t(s)];
    // `empty` must be asked first: an empty segment's `first` is 0 and would lead to a reach of
    // another segment. Tributaries count where the given flow is negative.
    const bool takes_water = !segment.empty() && !str.has_given_flow(segment);
    std::string echoed = blanks(19) + std::string(integer(s, 6)) + blanks(20);
    InputLine line;
    for (int i = 0; i < str.NSTRTRIB; ++i) {
      // A record holds ten fields of five columns, and each segment begins a new one. The
      // thirteenth tributary (i = 12) is in the second record, from column 11 on.
      if (i % 10 == 0) line = read_record(unit);
      const int tributary = integer_field(line, 5 * (i % 10) + 1, 5);
      // The first line of the echo has ten tributaries, the later ones eleven, with the first of
      // them under the segment's number.
      if (i % 11 == 10)
        echoed += '\n' + blanks(19) + std::string(integer(tributary, 6)) + blanks(20);
      else
        echoed += integer(tributary, 5);
      if (tributary <= 0) continue;
      // Numbers are checked even where the segment doesn't use them.
      check_source(line, tributary, s, str);
      // The records of such a segment are still read, to keep the file in step.
      if (!takes_water) continue;
      int& taken_by = receiver[std::size_t(tributary)];
      // `inflow_of` adds a tributary's whole outflow, so a second link would create water. This
      // also catches a tributary that is named twice for the same segment.
      if (taken_by != 0)
        bad_input(line, "THE WATER OF STREAM SEGMENT ", integer(tributary),
                  " RUNS TWICE, INTO SEGMENT ", integer(taken_by), " AND INTO SEGMENT ",
                  integer(s));
      taken_by = s;
      links.push_back({tributary, s});
    }
    if (echo) list_line(echoed);
  }
  return links;
}

/// Reads which segment each one diverts water from and returns the diversions.
std::vector<StreamLink> read_diversions(int unit, STRDATA& str, bool echo) {
  std::vector<StreamLink> links;
  if (str.ISTRDIV <= 0) return links;
  if (echo) {
    list_line();
    list_line("          DIVERSION SEGMENT NUMBER          UPSTREAM SEGMENT NUMBER");
  }
  // Each segment has a record, even if it diverts nothing. Going by number also settles which
  // diversion is served first.
  for (int s = 1; s <= str.NSTRSEG; ++s) {
    const InputLine line = read_record(unit);
    const int source = integer_field(line, 1, 10);
    if (echo) list_line(blanks(19), integer(s, 6), blanks(27), integer(source, 6));
    if (source <= 0) continue;
    check_source(line, source, s, str);
    StrSegment& segment = str.segments[std::size_t(s)];
    // What a diversion asks for is the given flow of its first reach, so it needs a reach and a
    // flow not below 0. As tributaries need a negative one, no segment has both origins.
    if (segment.empty() || !str.has_given_flow(segment)) continue;
    segment.source = source;
    links.push_back({source, s});
  }
  return links;
}

// Needs the segments found and their first reaches' flows, which decide whether a link counts.
void order_segments(int unit, STRDATA& str, bool echo) {
  // The tributaries come first in the file. Reading them in a statement of their own fixes that
  // order, which two calls among one call's arguments would not.
  const std::vector<StreamLink> tributaries = read_tributaries(unit, str, echo);
  str.network = order_streams(str.NSTRSEG, tributaries, read_diversions(unit, str, echo));
  warn_of_rings(str.network);
}

}  // namespace

// Sets up what lasts for the whole run. The options must be read before the parameters' reaches,
// whose segment numbers are checked against NSTRSEG.
void GWF2STR7AR(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(STR);
  STRDATA& str = create<STRDATA>(GRIDNUM);
  list_line(" ");
  list_line(" STR -- STREAM PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ", integer(unit, 4));
  InputLine line = USKIPCMT(unit);
  const ListParameterCounts parameters = UPARLSTNP(line);
  read_options(line, str);
  str.NSTRPAR = parameters.parameters;
  // Made at full size beforehand, because `read_reaches` writes through a pointer into it.
  str.defined_reaches.resize(std::size_t(parameters.entries));
  list_line(" ");
  list_line();
  list_line(" ", integer(str.NSTRPAR, 5), " Stream parameters");
  define_list_parameters(
      str.NSTRPAR, 1, parameters.entries, unit, "STR", "STR", true, [&](int first, int count) {
        // `first` counts from 1, the vector from 0.
        read_reaches(unit, str, true, &str.defined_reaches[std::size_t(first - 1)], count);
      });
}

// Reads a stress period in the order of the file: reaches or parameter names, channels,
// tributaries, diversions. Each step builds on the ones before it.
void GWF2STR7RP(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(STR);
  STRDATA& str = select<STRDATA>(GRIDNUM);
  if (str.MXACTS == 0 && str.defined_reaches.empty()) return skip_rest(unit);
  const InputLine line = read_record(unit);
  const int count = integer_field(line, 1, 10);
  const bool echo = integer_field(line, 11, 10) == 0;
  // Set before the return below, so a period that reuses its reaches still has its own choice of
  // listing.
  str.ISTRPRT = integer_field(line, 21, 10);
  // Reuse keeps the network, the channels and the last flows, and reads no further records. With
  // parameters, `count` is the number of them to activate, and a negative one leaves no reaches.
  if (str.NSTRPAR == 0 && count < 0) {
    list_line();
    list_line("REUSING STREAM NODES FROM LAST STRESS PERIOD");
    return;
  }
  str.reaches.clear();
  if (str.NSTRPAR > 0) {
    activate_parameters(unit, str, echo, count);
  } else {
    check_count(unit, str, count);
    // `count` can't be negative here, as that case has returned above.
    str.reaches.resize(std::size_t(count));
    read_reaches(unit, str, echo, str.reaches.data(), count);
  }
  list_line(" ");
  list_line(" ", integer(int(str.reaches.size()), 6), " STREAM REACHES");
  find_segments(unit, str);
  // Drops the old order even if no reaches follow, so that no pass visits segments of the last
  // period.
  str.network = {};
  if (str.reaches.empty()) return;
  if (str.ISTRCALC > 0) read_channels(unit, str, echo);
  order_segments(unit, str, echo);
}
