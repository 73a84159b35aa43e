#include "streams/gwf2str7.hpp"

#include <algorithm>
#include <cmath>
#include <string>

#include "utilities/flow_report.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/words.hpp"

namespace {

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
    if (str.STRCONST <= 0) bad_input(line, "THE CONSTANT OF MANNING'S FORMULA IS NOT ABOVE 0");
  }
  if (str.STRCBLEAK > 0)
    list_line(" CELL BUDGETS WILL BE SAVED ON UNITS ", integer(str.STRCBLEAK, 4), " AND ",
              integer(str.STRCBFLOW, 4));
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

std::string numbered(const char* text, int number) { return text + std::to_string(number); }

void check_segment(const InputLine& line, int segment, const STRDATA& str) {
  if (segment < 1 || segment > str.NSTRSEG)
    bad_input(line, numbered("THERE IS NO STREAM SEGMENT ", segment));
}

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
    reach.stage = double(real_field(line, 41, 10));
    reach.conductance = real_field(line, 51, 10);
    reach.bottom = real_field(line, 61, 10);
    reach.top = real_field(line, 71, 10);
    if (echo) print_reach(reach);
    check_segment(line, reach.segment, str);
  }
}

void check_count(int unit, const STRDATA& str, std::ptrdiff_t reaches) {
  if (reaches > str.MXACTS)
    bad_input(unit, "THE NUMBER OF ACTIVE STREAM CELLS (" + std::string(integer(reaches, 6)) +
                        ") IS GREATER THAN MXACTS(" + std::string(integer(str.MXACTS, 6)) + ")");
}

/// Adds the reaches of the parameters that the next records name.
void activate_parameters(int unit, STRDATA& str, bool echo, int parameters) {
  UPARCLRACT("STR");
  for (int i = 0; i < parameters; ++i) {
    const ListParameterRows rows = UPARLSTLOC(unit, "STR", "STR");
    check_count(unit, str, std::ptrdiff_t(str.reaches.size()) + rows.last - rows.first + 1);
    if (echo && i == 0) print_reach_heading();
    for (int row = rows.first; row <= rows.last; ++row) {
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
  for (StrReach& reach : str.reaches) {
    const InputLine line = read_record(unit);
    const auto width = double(real_field(line, 1, 10)), slope = double(real_field(line, 11, 10)),
               roughness = double(real_field(line, 21, 10));
    if (echo)
      list_line(place_of(reach), blanks(7), exponent_unscaled(width, 12, 4), "    ",
                exponent_unscaled(slope, 13, 4), "    ", exponent_unscaled(roughness, 12, 4));
    if (width <= 0 || slope <= 0 || roughness < 0)
      bad_input(line, "WIDTH AND SLOPE OF A STREAM MUST BE ABOVE 0, ITS ROUGHNESS NOT BELOW 0");
    reach.friction = roughness / (double(str.STRCONST) * width * std::sqrt(slope));
  }
}

// --- The network ---

/// Finds the reaches of each segment, which follow one another from the first one on.
void find_segments(int unit, STRDATA& str) {
  str.segments.assign(std::size_t(str.NSTRSEG) + 1, {});
  int last_segment = 0;
  for (std::size_t l = 0; l < str.reaches.size(); ++l) {
    const StrReach& reach = str.reaches[l];
    const auto check = [&](bool fault, const char* message) {
      if (fault)
        bad_input(unit, numbered("REACH ", reach.number) +
                            numbered(" OF STREAM SEGMENT ", reach.segment) + message);
    };
    StrSegment& segment = str.segments[std::size_t(reach.segment)];
    const bool begins = reach.number <= 1;
    check(begins && !segment.empty(), " BEGINS THE SEGMENT A SECOND TIME");
    check(!begins && reach.segment != last_segment, " DOES NOT FOLLOW A REACH OF ITS SEGMENT");
    check(reach.conductance < 0, " HAS A CONDUCTANCE BELOW 0");
    if (begins) segment.first = int(l);
    segment.last = int(l);
    last_segment = reach.segment;
  }
}

/// Whether a segment begins with a flow that is given for it, not with that of its tributaries.
bool has_given_flow(const STRDATA& str, const StrSegment& segment) {
  return str.reaches[std::size_t(segment.first)].given_flow >= 0;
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
  std::vector<int> receiver(std::size_t(str.NSTRSEG) + 1);
  for (int s = 1; s <= str.NSTRSEG; ++s) {
    const StrSegment& segment = str.segments[std::size_t(s)];
    const bool takes_water = !segment.empty() && !has_given_flow(str, segment);
    std::string echoed = blanks(19) + std::string(integer(s, 6)) + blanks(20);
    InputLine line;
    for (int i = 0; i < str.NSTRTRIB; ++i) {
      if (i % 10 == 0) line = read_record(unit);
      const int tributary = integer_field(line, 5 * (i % 10) + 1, 5);
      if (i % 11 == 10)
        echoed += '\n' + blanks(19) + std::string(integer(tributary, 6)) + blanks(20);
      else
        echoed += integer(tributary, 5);
      if (tributary <= 0) continue;
      check_segment(line, tributary, str);
      if (!takes_water) continue;
      int& taken_by = receiver[std::size_t(tributary)];
      if (taken_by != 0)
        bad_input(line, numbered("THE WATER OF STREAM SEGMENT ", tributary) +
                            numbered(" RUNS TWICE, INTO SEGMENT ", taken_by) +
                            numbered(" AND INTO SEGMENT ", s));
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
  for (int s = 1; s <= str.NSTRSEG; ++s) {
    const InputLine line = read_record(unit);
    const int source = integer_field(line, 1, 10);
    if (echo) list_line(blanks(19), integer(s, 6), blanks(27), integer(source, 6));
    if (source <= 0) continue;
    check_segment(line, source, str);
    StrSegment& segment = str.segments[std::size_t(s)];
    if (segment.empty() || !has_given_flow(str, segment)) continue;
    segment.source = source;
    links.push_back({source, s});
  }
  return links;
}

void order_segments(int unit, STRDATA& str, bool echo) {
  const std::vector<StreamLink> tributaries = read_tributaries(unit, str, echo);
  str.network = order_streams(str.NSTRSEG, tributaries, read_diversions(unit, str, echo));
  for (const StreamLink& link : str.network.late_links)
    list_line(" *** WARNING *** WATER RUNS IN A RING, FROM STREAM SEGMENT", integer(link.from, 6),
              " BACK INTO SEGMENT", integer(link.to, 6));
}

// --- Flow ---

double inflow_of(const STRDATA& str, int segment) {
  const StrSegment& own = str.segments[std::size_t(segment)];
  if (own.source > 0) return own.diverted;
  if (has_given_flow(str, own)) return double(str.reaches[std::size_t(own.first)].given_flow);
  double flow = 0;
  for (const int tributary : str.network.feeders(segment))
    flow += str.segments[std::size_t(tributary)].outflow;
  return flow;
}

/// Takes the diversions out of a segment's flow and returns what is left. Each of them gets all
/// that it asks for, or nothing.
double divert(STRDATA& str, int segment, double flow) {
  for (const int d : str.network.diversions(segment)) {
    StrSegment& diversion = str.segments[std::size_t(d)];
    const auto asked = double(str.reaches[std::size_t(diversion.first)].given_flow);
    diversion.diverted = asked <= flow ? asked : 0;
    flow -= diversion.diverted;
  }
  return flow;
}

/// Lets the water run down all segments; `leakage_of` tells what a reach loses of its inflow.
template <class Leakage>
void run_streams(STRDATA& str, Leakage leakage_of) {
  str.largest_change = 0;
  for (const int s : str.network.order) {
    StrSegment& segment = str.segments[std::size_t(s)];
    if (segment.empty()) continue;
    double flow = inflow_of(str, s);
    for (int l = segment.first; l <= segment.last; ++l) {
      StrReach& reach = str.reaches[std::size_t(l)];
      reach.inflow = flow;
      reach.leakage = leakage_of(reach);
      reach.outflow = flow -= reach.leakage;
    }
    flow = divert(str, s, flow);
    const double change = std::abs(flow - segment.outflow), most = std::max(flow, segment.outflow);
    if (change > str.largest_change * most) {
      str.largest_change = change / most;
      str.changed_segment = s;
    }
    segment.outflow = str.reaches[std::size_t(segment.last)].outflow = flow;
  }
}

/// The depth at which a reach carries the mean of what enters and leaves it, by Manning's formula.
double depth_of(const StrReach& reach, double leakage) {
  return std::pow(reach.friction * (reach.inflow - leakage / 2), 0.6);
}

/// The same where the leakage grows with the depth: it is conductance x (depth + fall). The cube
/// root x of the depth then solves x^5 + b x^3 = c.
double depth_with_leakage(StrReach& reach, double conductance, double fall) {
  const double b = reach.friction * conductance / 2;
  const double c = reach.friction * (reach.inflow - conductance * fall / 2);
  if (c <= 0) return 0;
  // Newton's steps begin where they last ended. From next to nothing they would go astray.
  double& x = reach.depth_root;
  if (x < 0.01) x = std::pow(c, 0.2);
  for (;;) {
    const double last = x, x2 = x * x;
    x = (x2 * x * (4 * x2 + 2 * b) + c) / (x2 * (5 * x2 + 3 * b));
    if (!(std::abs(x - last) > 1E-8 * x)) return x * x * x;
  }
}

/// Finds a reach's stage and what seeps out of it: no more than enters it. A reach that nothing
/// enters may gain water; its stage then counts as that of the bed's top.
double find_leakage(StrReach& reach, bool computes_stage, double conductance, double head) {
  const auto top = double(reach.top), bottom = double(reach.bottom);
  const bool is_dry = reach.inflow <= 0;
  if (computes_stage && !is_dry)
    reach.stage = top + depth_with_leakage(reach, conductance, top - std::max(head, bottom));
  reach.term = bed_leakage(conductance, is_dry ? top : reach.stage, bottom, head);
  double leakage = reach.term.flow(head);
  const bool is_used_up = leakage > reach.inflow;
  if (is_used_up) {
    leakage = reach.inflow;
    reach.term = {0, leakage};
  }
  if (computes_stage && (is_dry || is_used_up)) reach.stage = top + depth_of(reach, leakage);
  return leakage;
}

// --- Output ---

void save_outflows(const STRDATA& str, int KSTEP, int KPERIOD) {
  const GRIDDATA& grid = current<GRIDDATA>();
  FlowReport report("STREAM FLOW OUT ", std::max(str.STRCBFLOW, 0), KSTEP, KPERIOD,
                    CompactForm::array);
  for (const StrReach& reach : str.reaches)
    if (grid.IBOUND.flat()(reach.cell) > 0) report.add_to_array(reach.cell, reach.outflow);
  report.save_array();
}

void list_flows(const STRDATA& str) {
  const bool with_stage = str.ISTRCALC > 0;
  list_line();
  list_line(
      "            LAYER      ROW     COLUMN     STREAM    REACH      FLOW INTO     FLOW INTO"
      "     FLOW OUT OF",
      with_stage ? "     HEAD IN" : "");
  list_line(blanks(42), "NUMBER    NUMBER    STREAM REACH    AQUIFER      STREAM REACH",
            with_stage ? "     STREAM" : "");
  list_line();
  list_line();
  for (const StrReach& reach : str.reaches) {
    const Cell cell = current<GRIDDATA>().cell_at(reach.cell);
    list_line("      ", integer(cell.layer, 10), integer(cell.row, 10), integer(cell.column, 10),
              integer(reach.segment, 10), integer(reach.number, 10), "    ",
              exponent_unscaled(reach.inflow, 14, 7), " ", exponent_unscaled(reach.leakage, 14, 7),
              " ", exponent_unscaled(reach.outflow, 14, 7),
              with_stage ? "  " + std::string(fixed(reach.stage, 9, 2)) : "");
  }
}

}  // namespace

void GWF2STR7AR(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(STR);
  STRDATA& str = create<STRDATA>(GRIDNUM);
  list_line(" ");
  list_line(" STR -- STREAM PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ", integer(unit, 4));
  InputLine line = USKIPCMT(unit);
  const ListParameterCounts parameters = UPARLSTNP(line);
  read_options(line, str);
  str.NSTRPAR = parameters.parameters;
  str.defined_reaches.resize(std::size_t(parameters.entries));
  list_line(" ");
  list_line();
  list_line(" ", integer(str.NSTRPAR, 5), " Stream parameters");
  define_list_parameters(
      str.NSTRPAR, 1, parameters.entries, unit, "STR", "STR", true, [&](int first, int count) {
        read_reaches(unit, str, true, &str.defined_reaches[std::size_t(first - 1)], count);
      });
}

void GWF2STR7RP(int GRIDNUM) {
  const int unit = select<GRIDDATA>(GRIDNUM).unit_of(STR);
  STRDATA& str = select<STRDATA>(GRIDNUM);
  if (str.MXACTS == 0 && str.defined_reaches.empty()) return;
  const InputLine line = read_record(unit);
  const int count = integer_field(line, 1, 10);
  const bool echo = integer_field(line, 11, 10) == 0;
  str.ISTRPRT = integer_field(line, 21, 10);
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
    str.reaches.resize(std::size_t(count));
    read_reaches(unit, str, echo, str.reaches.data(), count);
  }
  list_line(" ");
  list_line(" ", integer(int(str.reaches.size()), 6), " STREAM REACHES");
  find_segments(unit, str);
  str.network = {};
  if (str.reaches.empty()) return;
  if (str.ISTRCALC > 0) read_channels(unit, str, echo);
  order_segments(unit, str, echo);
}

void GWF2STR7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  STRDATA& str = select<STRDATA>(GRIDNUM);
  const View1<const int> IBOUND = grid.IBOUND.flat();
  const View1<const double> HNEW = grid.HNEW.flat();
  run_streams(str, [&](StrReach& reach) {
    const double conductance = IBOUND(reach.cell) > 0 ? double(reach.conductance) : 0;
    return find_leakage(reach, str.ISTRCALC > 0, conductance, HNEW(reach.cell));
  });
  for (const StrReach& reach : str.reaches) add_term(grid, reach.cell, reach.term);
}

Imbalance GWF2STR7IMBALANCE(int GRIDNUM) {
  const STRDATA& str = select<STRDATA>(GRIDNUM);
  if (str.network.late_links.empty()) return {};
  return {str.largest_change, numbered("STREAM SEGMENT ", str.changed_segment)};
}

void GWF2STR7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  STRDATA& str = select<STRDATA>(GRIDNUM);
  const View1<const double> HNEW = grid.HNEW.flat();
  run_streams(str, [&](const StrReach& reach) {
    return std::min(reach.term.flow(HNEW(reach.cell)), reach.inflow);
  });
  FlowReport report("  STREAM LEAKAGE", std::max(str.STRCBLEAK, 0), KSTEP, KPERIOD,
                    CompactForm::array);
  for (const StrReach& reach : str.reaches) report.add(reach.cell, reach.leakage);
  if (!str.reaches.empty()) report.save_array();
  report.book();
  save_outflows(str, KSTEP, KPERIOD);
  if (str.STRCBLEAK < 0 && select<BASDATA>(GRIDNUM).ICBCFL > 0 && str.ISTRPRT <= 0) list_flows(str);
}
