// The file's first record, its reaches and its parameters.

#include <string>

#include "streams/gwf2sfr7_steps.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/warnings.hpp"

namespace {

/// The options that only a negative number of reaches brings.
void read_alternate_options(InputLine& line, SFRDATA& sfr) {
  // Checked before further fields are read, since the negative sign of NSTRM selects this form of
  // the record and parameters cannot be combined with it.
  if (sfr.NSFRPAR > 0)
    bad_input(line,
              "NSTRM IS NEGATIVE AND NSFRPAR IS GREATER THAN ZERO \n"
              "  ALTERNATE SFR7 OPTIONS DO NOT SUPPORT PARAMETERS--PROGRAM STOPPING ");
  // The sign has done its work as a switch; from here on NSTRM is a plain count, so -30 becomes 30
  // reaches.
  sfr.NSTRM = -sfr.NSTRM;
  sfr.ISFROPT = next_integer(line);
  if (sfr.ISFROPT < 0 || sfr.ISFROPT > 5) bad_input(line, "ISFROPT MUST LIE BETWEEN 0 AND 5");
  // The soil fields stand in the record only for options 2 to 5. Reading them under any other
  // option would shift ITRANROUT and all that follows.
  if (sfr.ISFROPT >= 2) {
    sfr.UZACTIVE = 1;
    sfr.NTRAIL = next_integer(line);
    sfr.NUZCELLS = next_integer(line);
    next_integer(line);  // NSFRSETS: profiles grow as they need to
  }
  sfr.ITRANROUT = next_integer(line);
  // The routing fields are absent when routing is off, so the values already in sfr stay as they
  // are.
  if (sfr.ITRANROUT <= 0) return;
  // At least one sub-step is needed, because GWF2SFR7AR multiplies by NROUTSTEP to size its
  // arrays.
  sfr.NROUTSTEP = std::max(next_integer(line), 1);
  sfr.ROUTWT = next_real(line);
  sfr.ROUTFLTOL = next_real(line);
  if (sfr.ROUTFLTOL <= 0) sfr.ROUTFLTOL = 1E-4F;
  // Written as a negated range so that a NaN is replaced too. A weight of 0.4 or 1.2 becomes 1,
  // while 0.5 and 0.8 are kept.
  if (!(sfr.ROUTWT >= 0.5F && sfr.ROUTWT <= 1)) sfr.ROUTWT = 1;  // less makes floods grow
}

// Runs before check_options, so it shows the values as read, for instance a DLEAK of 0 that is
// replaced afterwards.
void print_options(const SFRDATA& sfr, int NPARSEG) {
  const auto print = [](const auto&... pieces) {
    list_line();
    list_line(pieces...);
  };
  print(" NUMBER OF STREAM REACHES IS", integer(sfr.NSTRM, 5));
  print(" NUMBER OF STREAM SEGMENTS IS", integer(sfr.NSS, 5));
  print(" NUMBER OF STREAM PARAMETERS IS", integer(sfr.NSFRPAR, 5));
  print(" NUMBER OF STREAM SEGMENTS DEFINED USING PARAMETERS IS", integer(NPARSEG, 15));
  print(" MAXIMUM ERROR FOR STREAM LEAKAGE RATES IS", exponent(double(sfr.DLEAK), 10, 2));
  print(" CONSTANT FOR MANNINGS EQUATION IS", exponent(double(sfr.MANNCONST), 12, 4));
  if (sfr.ISFROPT == 1)
    print(" USING DATA INPUT MODIFIED FROM ORIGINAL SFR PROGRAM FOR FARM PACKAGE");
  if (sfr.ISFROPT >= 2) print(" OPTION FOR UNSATURATED FLOW BENEATH STREAMBEDS IS ACTIVE ");
  if (sfr.SFRCBUNIT > 0)
    print(" FLOW TO AND FROM GROUND WATER FOR EACH STREAM REACH WILL BE SAVED ON UNIT",
          integer(sfr.SFRCBUNIT, 3));
  if (sfr.SFROUTUNIT > 0)
    print(" STREAM OUTPUT WILL BE WRITTEN TO FILE ON UNIT", integer(sfr.SFROUTUNIT, 4));
  if (sfr.ITRANROUT > 0) print(" TRANSIENT STREAMFLOW ROUTING IS ACTIVE ");
}

/// Reads the first record; returns the number of segment records in parameters.
int read_options(int unit, SFRDATA& sfr) {
  // The fields are taken from one record strictly from left to right, so the order of these calls
  // is the input format.
  InputLine line = USKIPCMT(unit);
  sfr.NSTRM = next_integer(line);
  sfr.NSS = std::max(next_integer(line), 0);
  sfr.NSFRPAR = std::max(next_integer(line), 0);
  const int NPARSEG = next_integer(line);
  sfr.MANNCONST = next_real(line);
  sfr.DLEAK = next_real(line);
  sfr.SFRCBUNIT = next_integer(line);
  sfr.SFROUTUNIT = next_integer(line);
  // Has to come after the eight common fields, because the alternate options continue the same
  // record.
  if (sfr.NSTRM < 0) read_alternate_options(line, sfr);
  // NPARSEG has a meaning only together with parameters; without them, or when negative, it counts
  // as 0, and has_streams can then test for exactly 0.
  const int rows = sfr.NSFRPAR > 0 ? std::max(NPARSEG, 0) : 0;
  print_options(sfr, rows);
  // NTRAIL of 0 is let through because check_options then switches the soil off, and no columns
  // are needed.
  if (sfr.UZACTIVE == 1 && sfr.NTRAIL != 0 && sfr.NUZCELLS < 1)
    bad_input(line, "THERE MUST BE AT LEAST ONE COLUMN OF SOIL BENEATH A STREAM (NUZCELLS)");
  return rows;
}

/// Whether there is anything to do; else the run goes on without the package.
bool has_streams(const SFRDATA& sfr, int NPARSEG) {
  // An empty reason means that the package can run; otherwise the text goes to the listing and the
  // caller switches the package off.
  std::string reason;
  if (sfr.NSTRM < 1 || sfr.NSS < 1)
    reason = " NO STREAM REACHES (NSTRM) AND/OR SEGMENTS (NSS)--";
  else if (sfr.NSFRPAR > 0 && NPARSEG == 0)
    reason = " NO STREAM SEGMENTS DEFINED BY PARAMETERS--NSFRPAR GT ZERO AND NPARSEG LE ZERO";
  if (reason.empty()) return true;
  list_line();
  list_line();
  list_line(reason);
  list_line();
  list_line(" SFR PACKAGE BEING TURNED OFF");
  list_line();
  return false;
}

void check_options(SFRDATA& sfr) {
  // The sign is turned before the test for zero below, so -10 becomes 10 trailing waves and the
  // soil stays active.
  if (sfr.UZACTIVE == 1 && sfr.NTRAIL < 0) {
    list_line(" NUMBER OF TRAILING WAVES IS LESS THAN ZERO--SETTING VALUE TO A POSITIVE VALUE");
    sfr.NTRAIL = -sfr.NTRAIL;
  }
  if (sfr.UZACTIVE == 1 && sfr.NTRAIL == 0) {
    list_line(
        " VERTICAL FLOW THROUGH UNSATURATED ZONE IS ACTIVE AND NUMBER OF TRAILING WAVES IS "
        "ZERO--  RESETTING UNSATURATED FLOW TO BE INACTIVE ");
    // ISFROPT is left alone here, because it still decides which fields read_reach expects in each
    // reach record.
    sfr.UZACTIVE = 0;
  }
  if (sfr.DLEAK <= 0) {
    list_warning(
        " *** WARNING ***   DLEAK IS LESS THAN OR EQUAL TO ZERO --- DLEAK ASSIGNED A VALUE "
        "OF 0.0001");
    sfr.DLEAK = 0.0001F;
  }
}

// --- Reaches ---

void print_reach_heading(int ISFROPT) {
  list_line(" ");
  list_line();
  list_line("   STREAM NETWORK DESCRIPTION: ");
  list_line();
  // Options 0, 4 and 5 share the short default heading, since their reach records hold no
  // streambed or soil values.
  switch (ISFROPT) {
    case 1:
      list_line("   LAYER    ROW    COL   SEGMENT   REACH     LENGTH",
                "     STREAMBED     STREAMBED   STREAMBED     STREAMBED");
      list_line(blanks(26), "NUMBER   NUMBER    IN CELL    TOP ELEV.    ", "   SLOPE     THICKNESS",
                "   HYDR. CONDUCT.");
      list_line("   ", dashes(105));
      return;
    case 2:
      list_line("   LAYER  ROW   COL SEGMENT  REACH    LENGTH",
                "    STREAMBED   STREAMBED   STREAMBED   ", "STREAMBED   SATURATED   INITIAL",
                "    RESIDUAL    BROOKS/COREY");
      list_line(blanks(20), "NUMBER  NUMBER   IN CELL", "    TOP ELEV.     SLOPE     THICKNESS   ",
                "HYD. COND.  WAT.CONT.  WAT.CONT.   ", "WAT.CONT.     EPSILON");
      list_line("   ", dashes(150));
      return;
    case 3:
      list_line("   LAYER  ROW   COL SEGMENT  REACH   LENGTH     ",
                "STREAMBED   STREAMBED   STREAMBED  STREAMBED", "    SATURATED    INITIAL",
                "    RESIDUAL  BROOKS/COREY  SAT. VERT.");
      list_line(blanks(20), "NUMBER  NUMBER  IN CELL     ", "TOP ELEV.     SLOPE     THICKNESS  ",
                "HYD. COND.   WAT.CONT.   WAT.CONT.   ", "WAT.CONT.    EPSILON    HYD. COND.");
      list_line("   ", dashes(151));
      return;
    default:
      list_line("   LAYER    ROW    COL   SEGMENT   REACH     LENGTH");
      list_line(blanks(26), "NUMBER   NUMBER    IN CELL");
      list_line("   ", dashes(50));
  }
}

// Chooses its columns by the same split of ISFROPT as print_reach_heading, so the two must be
// changed together.
void print_reach(const GRIDDATA& grid, int ISFROPT, const Reach& reach, const ReachSoil& soil) {
  const auto [layer, row, column] = grid.cell_at(reach.cell);
  const auto real = [](double value) { return exponent(value, 11, 4); };
  if (ISFROPT != 2 && ISFROPT != 3) {
    std::string bed;
    // The streambed values are gathered for option 1; for 0, 4 and 5 the string stays empty and
    // the line ends at the length.
    for (const double value : {reach.top, reach.slope, reach.thickness, reach.conductivity})
      if (ISFROPT == 1) bed.append("  ").append(real(value));
    list_line(ISFROPT == 1 ? " " : "", "  ", integer(layer, 5), integer(row, 7), integer(column, 7),
              integer(reach.segment, 8), integer(reach.number, 9), "   ", real(reach.length), bed);
    return;
  }
  // Water contents have a number format of their own, apart from the other real values in the
  // line.
  const auto content = [](double value) { return exponent_unscaled(value, 11, 4); };
  list_line(" ", integer(layer, 5), " ", integer(row, 5), " ", integer(column, 5), " ",
            integer(reach.segment, 5), "   ", integer(reach.number, 5), "  ", real(reach.length),
            " ", real(reach.top), " ", real(reach.slope), " ", real(reach.thickness), " ",
            real(reach.conductivity), " ", content(soil.saturated), " ", content(soil.initial), " ",
            content(soil.residual), " ", real(soil.exponent), ISFROPT == 3 ? " " : "",
            ISFROPT == 3 ? std::string(real(soil.conductivity)) : "");
}

/// A reach in a cell that is dry from the start leaks into the cell below.
bool starts_dry(const GRIDDATA& grid, const Reach& reach) {
  const auto [layer, row, column] = grid.cell_at(reach.cell);
  // A starting head exactly at the cell bottom counts as dry: with a bottom of 10, a head of 10 is
  // dry and 10.1 is not.
  return grid.STRT(column, row, layer) <= grid.bottom(layer)(column, row);
}

void warn_of_dry_cell(const Reach& reach) {
  list_warning("     **WARNING** CELL BENEATH STREAM REACH IS INACTIVE");
  list_line("     CELL BELOW MUST HAVE THE SAME SPECIFIC YIELD");
  list_line("     AND THE TOP ELEVATION OF ACTIVE CELL MUST EQUAL BOTTOM OF INACTIVE CELL");
  list_line("     INACTIVE CELL IS BELOW STREAM REACH AND SEGMENT:", integer(reach.number, 5),
            integer(reach.segment, 5));
}

/// Segments stand in order, each with all its reaches.
void check_order(const InputLine& line, const SFRDATA& sfr, const Reach& reach) {
  if (reach.segment < 1 || reach.segment > sfr.NSS)
    bad_input(line, " SEGMENT MUST BE GREATER THAN 0 AND LESS THAN NSS");
  // The first reach has no predecessor and is compared with a default Reach. Its segment number
  // must be 0 for segment 1 to be accepted as the start.
  const Reach before = sfr.reaches.empty() ? Reach{} : sfr.reaches.back();
  const bool new_segment = reach.segment != before.segment;
  // Segment numbers may stay the same or rise by one. After reach 3 of segment 2, the valid
  // successors are reach 4 of segment 2 and reach 1 of segment 3.
  if (new_segment && reach.segment != before.segment + 1)
    bad_input(line, " SEGMENTS MUST BE IN ORDER FROM 1 THROUGH NSS");
  if (reach.number == (new_segment ? 1 : before.number + 1)) return;
  bad_input(line,
            "EACH SEGMENT MUST START WITH REACH 1, AND\n  REACHES MUST BE NUMBERED CONSECUTIVELY");
}

// Returns the reach and fills soil for options 2 and 3; for the others soil is left as the caller
// made it. The reach is not yet in sfr.reaches, which check_order relies on to find its
// predecessor.
Reach read_reach(int unit, const GRIDDATA& grid, const SFRDATA& sfr, int entry, ReachSoil& soil) {
  FreeList list(unit, "A STREAM REACH");
  Reach reach;
  // The braces matter: their initializers are evaluated from left to right, so layer, row and
  // column are read in file order. Function arguments in parentheses would carry no such
  // guarantee.
  const Cell cell{list.integer(), list.integer(), list.integer()};
  reach.segment = list.integer();
  reach.number = list.integer();
  reach.length = double(list.real());
  // The cell has to be checked before cell_number turns it into an index into the grid arrays.
  check_cell(cell, list.record(), entry);
  reach.cell = grid.cell_number(cell);
  if (reach.length < 0) bad_input(list.record(), "THE LENGTH OF A STREAM REACH IS BELOW 0");
  // Options 1 to 3 give the streambed reach by reach, and a slope of zero or less stops the run.
  // The remaining options have no such fields in the record.
  if (sfr.ISFROPT >= 1 && sfr.ISFROPT <= 3) {
    reach.top = double(list.real());
    reach.slope = double(list.real());
    reach.thickness = double(list.real());
    reach.conductivity = double(list.real());
    if (reach.slope <= 0)
      bad_input(list.record(),
                " ***ERROR***  SLOPE IS SPECIFIED LESS THAN OR EQUAL TO ZERO FOR "
                "SEGMENT",
                integer(reach.segment, 8), " REACH", integer(reach.number, 8),
                " PROGRAM IS STOPPING");
  }
  if (sfr.ISFROPT == 2 || sfr.ISFROPT == 3) {
    soil.saturated = double(list.real());
    soil.initial = double(list.real());
    soil.exponent = double(list.real());
    // The vertical conductivity is an extra last field that only option 3 has.
    if (sfr.ISFROPT == 3) soil.conductivity = double(list.real());
  }
  check_order(list.record(), sfr, reach);
  return reach;
}

// Fills reaches in file order and gathers the first reach, count and length of each segment on the
// way. The segments must have been sized beforehand, as they are indexed here.
void read_reaches(int unit, const GRIDDATA& grid, SFRDATA& sfr) {
  print_reach_heading(sfr.ISFROPT);
  sfr.reaches.reserve(std::size_t(sfr.NSTRM));
  RepeatedWarning dry;
  for (int i = 1; i <= sfr.NSTRM; ++i) {
    // Made afresh for each reach, so that no soil value carries over from the one before.
    ReachSoil soil;
    Reach reach = read_reach(unit, grid, sfr, i, soil);
    find_aquifer(grid, reach);
    if (sfr.UZACTIVE == 1) {
      if (starts_dry(grid, reach)) dry.note([&] { warn_of_dry_cell(reach); });
      // Reached for options 2 and 3, where the saturated content has just been read. Options 4 and
      // 5 give no soil values in the reach record, so there is nothing here to derive the residual
      // from.
      if (sfr.ISFROPT <= 3) soil.residual = residual_content(grid, reach, soil.saturated);
      // With soil active one entry is added per reach, even for options 4 and 5, so soils and
      // reaches share the same index.
      sfr.soils.push_back(soil);
    }
    print_reach(grid, sfr.ISFROPT, reach, soil);
    Segment& segment = sfr.segment(reach.segment);
    // first_reach is a number counted from 1, like the argument of sfr.reach, not an offset into
    // the vector.
    if (reach.number == 1) segment.first_reach = i;
    // Reaches are numbered consecutively from 1, as check_order ensures, so the latest number is
    // also the count so far.
    segment.reaches = reach.number;
    segment.length += reach.length;
    sfr.reaches.push_back(reach);
  }
  dry.finish("REACHES");
  // A single reach may have length 0 as long as the segment has some: lengths 0 and 50 pass, 0 and
  // 0 stop the run. Segments without reaches are skipped.
  for (int s = 1; s <= sfr.NSS; ++s)
    if (sfr.segment(s).reaches > 0 && sfr.segment(s).length <= 0)
      bad_input(unit, "STREAM SEGMENT", integer(s, 6), " HAS NO LENGTH");
}

void warn_of_constant_head(int IBOUND, const Cell& cell, const Reach& reach) {
  list_line();
  list_warning(" *** WARNING *** STREAM SEGMENT", integer(reach.segment, 5), " REACH NO.",
               integer(reach.number, 5), " IS CONNECTED TO A CONSTANT HEAD CELL.");
  list_line(" IBOUND ARRAY VALUE IS", integer(IBOUND, 5), " AT LAYER", integer(cell.layer, 5),
            "; ROW", integer(cell.row, 5), "; COLUMN", integer(cell.column, 5), ".");
  list_line(
      " NO STREAM LEAKAGE WILL BE ALLOWED-- SUGGEST REMOVING STREAM REACH FROM CELL OR CHANGE "
      "CELL TO VARIABLE HEAD.");
}

void warn_of_first_inactive(const Cell& cell, const Reach& reach) {
  list_line();
  list_warning(
      " *** WARNING *** FIRST OCCURRENCE WHERE A STREAM REACH IS ASSIGNED TO AN INACTIVE CELL "
      "IS SEGMENT",
      integer(reach.segment, 5), " REACH NO.", integer(reach.number, 5));
  // The value is written as a fixed 0 because the caller comes here just for cells whose IBOUND is
  // zero.
  list_line("  IBOUND ARRAY VALUE IS", integer(0, 5), " AT LAYER", integer(cell.layer, 5), "; ROW",
            integer(cell.row, 5), "; COLUMN", integer(cell.column, 5), ".");
}

void warn_of_inactive(int count) {
  list_line();
  if (count == 1)
    list_warning(
        " *** WARNING *** ONLY 1 STREAM REACH WAS ASSIGNED TO A CELL WHERE THE IBOUND ARRAY "
        "WAS ZERO.");
  else
    list_warning(" *** WARNING *** A TOTAL OF", integer(count, 6),
                 " STREAM REACHES WERE ASSIGNED TO "
                 "CELLS WHERE THE IBOUND ARRAY WAS ZERO.");
  list_line(" PROGRAM SEARCHES FOR UPPERMOST ACTIVE CELL IN VERTICAL COLUMN FOR ALL OCCURRENCES.");
  list_line(
      " IF ALL CELLS IN A VERTICAL COLUMN ARE INACTIVE, STREAM LEAKAGE WILL NOT BE ALLOWED FOR "
      "ASSOCIATED STREAM REACH. ");
  list_line();
}

// Looks at the cell each reach was entered with, not at aquifer_cell, so a reach is reported even
// if an active cell was found lower in its column.
void warn_of_closed_cells(const GRIDDATA& grid, const SFRDATA& sfr) {
  int inactive = 0;
  RepeatedWarning fixed_head;
  for (const Reach& reach : sfr.reaches) {
    const int IBOUND = grid.IBOUND.flat()(reach.cell);
    const Cell cell = grid.cell_at(reach.cell);
    if (IBOUND < 0) fixed_head.note([&] { warn_of_constant_head(IBOUND, cell, reach); });
    // The counter rises for inactive cells alone, because && skips the increment when IBOUND is
    // not zero. The first case is described in full, the later ones go into the total.
    if (IBOUND == 0 && ++inactive == 1) warn_of_first_inactive(cell, reach);
  }
  fixed_head.finish("REACHES");
  if (inactive > 0) warn_of_inactive(inactive);
}

void read_parameters(int unit, SFRDATA& sfr) {
  int next_row = 1;
  for (int p = 1; p <= sfr.NSFRPAR; ++p) {
    // Holds the first row of this parameter. next_row itself goes to UPARLSTRP, the one place in
    // the loop where it can move on to the next parameter.
    int row = next_row;
    const ListParameter parameter =
        UPARLSTRP(next_row, std::ptrdiff_t(sfr.parameter_rows.size()), unit, "SFR", "SFR");
    // A parameter without instances still has one set of rows, hence the minimum of 1; no instance
    // name is read for it.
    for (int instance = 1; instance <= std::max(parameter.instances, 1); ++instance) {
      if (parameter.instances > 0) UINSRP(instance, unit, parameter.slot, true);
      read_parameter_rows(unit, sfr, row, parameter.entries);
      // Rows count from 1 and iterators from 0. A parameter with 2 instances of 3 entries starting
      // at row 4 fills rows 4 to 6 and then 7 to 9.
      const auto first = sfr.parameter_rows.begin() + row - 1;
      print_segments({first, first + parameter.entries}, true, true);
      row += parameter.entries;
    }
  }
}

}  // namespace

// Creates the stream data of a grid and reads the input that precedes the stress periods. The
// calls follow the order of the records in the file, so the reading steps cannot be swapped.
void GWF2SFR7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SFRDATA& sfr = create<SFRDATA>(GRIDNUM);
  const int unit = grid.unit_of(SFR);
  list_line(" ");
  list_line(" SFR7 -- STREAMFLOW ROUTING PACKAGE, VERSION 7.1.01, 02/15/2009");
  list_line(blanks(9), "INPUT READ FROM UNIT", integer(unit, 4));
  const int NPARSEG = read_options(unit, sfr);
  if (!has_streams(sfr, NPARSEG)) {
    switch_off(grid, SFR);
    // The counts are cleared so that loops over segments or reaches do nothing; the arrays have
    // not been sized at this point.
    sfr.NSS = sfr.NSTRM = 0;
    return;
  }
  check_options(sfr);
  look_for_flow_file(sfr.SFRCBUNIT, "SFR");
  // Negated because a negative SFROUTUNIT is what names a file for flow records; a positive one
  // belongs to the printed table.
  look_for_flow_file(-sfr.SFROUTUNIT, "SFR");
  // Both vectors get their full size before reading, since read_reaches and read_parameters write
  // to existing elements and the size of parameter_rows is passed on as the limit for parameters.
  sfr.segments.resize(std::size_t(sfr.NSS));
  sfr.parameter_rows.resize(std::size_t(NPARSEG));
  read_reaches(unit, grid, sfr);
  // Without parameters the data of the first period are read at once, for all NSS segments. With
  // parameters this is left out and read_parameters takes the records that follow the reaches.
  if (sfr.NSFRPAR == 0) {
    read_period_record(unit, sfr, true);
    read_segments(unit, sfr, sfr.NSS, true);
  }
  warn_of_closed_cells(grid, sfr);
  read_parameters(unit, sfr);
  const std::size_t steps = std::size_t(sfr.NROUTSTEP);
  // Without transient routing stored stays empty, and routed with it, so the copy at the end of
  // each time step costs nothing.
  if (sfr.ITRANROUT > 0) sfr.stored.resize(sfr.reaches.size());
  sfr.routed = sfr.stored;
  // One place for each reach in each sub-step: 4 sub-steps and 30 reaches need 120. The line below
  // does the same for segments.
  sfr.waters.resize(steps * sfr.reaches.size());
  sfr.passed.resize(steps * sfr.segments.size());
}
