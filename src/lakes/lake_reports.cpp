/*
 * Writes tables of the lakes' settings, faces, stages, sills, rates and stream segments to the
 * listing. Most functions only read what they are given and print it in columns of fixed width, so
 * headings and rows must change together. Two do more: find_conductances stores in each face the
 * conductance that the seepage is computed from, and list_stage_table returns the range of its
 * stages. Neither can be left out to shorten the listing.
 */
#include "lakes/lake_reports.hpp"

#include <string>

#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

void list_settings(const LAKDATA& lak) {
  const GRIDDATA& grid = current<GRIDDATA>();
  list_line(" SPACE ALLOCATION FOR", integer(grid.NCELLS / 2, 7),
            " GRID CELL FACES ADJACENT TOLAKES");
  list_line(" MAXIMUM NUMBER OF LAKES IS", integer(lak.NLAKES, 3), " FOR THIS SIMULATION");
  if (lak.LKCBCUNIT > 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE RECORDED ON UNIT", integer(lak.LKCBCUNIT, 5));
  else
    list_line(" CELL-BY-CELL SEEPAGES WILL NOT BE PRINTED OR SAVED");
  const Field THETA = fixed(double(lak.THETA), 6, 3), NSSITR = integer(lak.NSSITR, 5),
              SSCNCR = exponent(double(lak.SSCNCR), 12, 6);
  // Without transient stress periods only the notes on steady state apply, and the return leaves
  // out all that follows.
  if (grid.ITRANSIENT < 1) {
    list_line(
        "\n\n NEWTON ITERATION METHOD FOR COMPUTING LAKE STAGE DURING STEADY-STATE STRESS "
        "PERIODS HAS BEEN MODIFIED:");
    list_line(" SPECIFIED THETA OF ", THETA,
              " WILL BE AUTOMATICALLY CHANGED TO 1.0 FOR ALL STEADY STATE STRESS PERIODS.");
    list_line(" MAXIMUM NUMBER OF STEADY-STATE ITERATIONS (NSSITR) = ", NSSITR);
    list_line(" CLOSURE CRITERIA FOR STEADY-STATE LAKE STAGE (SSCNCR) = ", SSCNCR, "\n\n");
    return;
  }
  list_line("\n THETA = ", THETA);
  list_line(
      " THETA IS THE TIME WEIGHTING FACTOR FOR COMPUTING LAKE STAGE DURING TRANSIENT TELLURA TIME "
      "STEPS AND ITS DEFINITION HAS BEEN MODIFIED.");
  list_line(
      " THETA CANNOT BE LESS THAN 0.5 NOR GREATER THAN 1.0 AND VALUES OUTSIDE THIS RANGE ARE "
      "AUTOMATICALLY RESET TO 0.5 AND 1.0, 'RESPECTIVELY.");
  list_line(" A THETA OF 0.5 REPRESENTS THE AVERAGE LAKE STAGE DURING A TIME STEP.");
  list_line(" A THETA OF 1.0 REPRESENTS THE LAKE STAGE AT THE END OF THE TIME STEP.\n\n");
  list_line(
      "\n\n LAKE PACKAGE HAS BEEN MODIFIED TO ITERATIVELY SOLVE FOR LAKE STAGE DURING TRANSIENT "
      "STRESS PERIODS:");
  list_line(" MAXIMUM NUMBER OF ITERATIONS (NSSITR) = ", NSSITR);
  list_line(" CLOSURE CRITERIA FOR LAKE STAGE (SSCNCR) = ", SSCNCR);
  list_line(" DEFAULT VALUES FOR TRANSIENT ONLY SIMULATIONS ARE: NSSITR = 100 AND SSCNCR = 0.0001");
  list_line(
      " VALUES OTHER THAN DEFAULT CAN BE READ BY SPECIFYING A THETA LESS THAN ZERO THEN ADDING "
      "NSSITR AND SSCNCR PER ORIGINAL INSTRUCTIONS.");
  list_line(
      " NEGATIVE THETA MUST BE LESS THAN ZERO BUT NOT MORE THAN ONE. THETA IS CONVERTED TO A "
      "POSITIVE VALUE.");
  list_line(
      " MINIMUM AND MAXIMUM LAKE STAGES FOR TRANSIENT SIMULATIONS ARE SET TO BOTTOM AND TOP "
      "ELEVATIONS USED TO COMPUTE LAKE VOLUME, RESPECTIVELY.\n\n");
}

// Keeps the order of the vector. It shows the leakance of the bed alone; the conductances made
// from it stand in the table of find_conductances.
void list_faces(const GRIDDATA& grid, const std::vector<LakeFace>& faces) {
  list_line("\n       LOCATIONS, LAKE #, INTERFACE TYPE FOR GRID CELLS ADJACENT TO LAKES:\n     ",
            dashes(71));
  list_line("     LAYER #    ROW #    COLUMN #   LAKE #  INTERFACE TYPE  LAKEBED LEAKANCE");
  for (const LakeFace& face : faces) {
    const auto [k, r, c] = grid.cell_at(face.cell);
    // FaceType is an unscoped enum and converts to its number: 1 to 4 for a bank, 6 for a bed
    // above the cell.
    list_line(integer(k, 10), integer(r, 10), integer(c, 10), integer(face.lake, 10),
              integer(face.type, 10), "          ", fixed(double(face.LKIFLEAK), 10, 5));
  }
  list_line("\n     NUMBER OF LAKE-AQUIFER CELL INTERFACES = ", integer(int(faces.size()), 5));
}

namespace {

void list_conductance_heading() {
  list_line("\n\n         C               INTERFACE CONDUCTANCES BETWEEN LAKE AND AQUIFER CELLS");
  list_line(
      "   L     O          (IF TYPE = 6, CONDUCTANCE (L^2/T) IS BETWEEN AQUIFER CELL AND "
      "OVERLYING LAKE CELL.)");
  list_line(
      "   A     L  L  T    (IF TYPE = 1 TO 4, CONDUCTANCES ARE PER UNIT SATURATED THICKNESS "
      "(L/T).)");
  list_line("   Y  R  U  A  Y");
  list_line("   E  O  M  K  P", blanks(24), "LAKEBED      C O N D U C T A N C E S");
  list_line("   R  W  N  E  E     DELTA Y   DELTA X  LEAKANCE   LAKEBED   AQUIFER  COMBINED");
  list_line(" ", std::string(79, '_'));
}

}  // namespace

void find_conductances(const GRIDDATA& grid, const FLOWDATA& flow, std::vector<LakeFace>& faces) {
  list_conductance_heading();
  const auto number = [](double value) { return exponent(value, 10, 2); };
  // Gathered over all faces, because the notes that they call for stand below the whole table.
  bool banks_alone = false, beds_alone = false;
  for (LakeFace& face : faces) {
    const FaceConductance part = find_conductance(grid, flow, face);
    // Stored before closed faces are skipped. They have no row in the table, but their conductance
    // must still be renewed, since LakeSurroundings reads it for every face.
    face.LKIFCOND = part.combined;
    if (part.closed) continue;
    const auto [k, r, c] = grid.cell_at(face.cell);
    list_line(" ", integer(k, 3), integer(r, 3), integer(c, 3), integer(face.lake, 3),
              integer(face.type, 3), "  ", number(double(grid.DELC(r))),
              number(double(grid.DELR(c))), number(double(face.LKIFLEAK)), number(part.lakebed),
              part.bed_alone ? blanks(10) : std::string(number(part.aquifer)),
              number(part.combined));
    // A bank counts when nothing is known of the aquifer's part. A bed counts when its layer holds
    // no vertical conductances and the bed itself has a conductance above 0.
    banks_alone |= part.bed_alone && face.type != lake_above;
    beds_alone |= flow.layer(k).vertical.empty() && part.lakebed > 0 && face.type == lake_above;
  }
  // Even the heading of the notes is left out when there is nothing to note.
  if (!banks_alone && !beds_alone) return;
  list_line(
      "\n\n     NOTE: INFORMATION ABOUT CALCULATED LAKE/AQUIFER CONDUCTANCES WHEN USING BCF "
      "PACKAGE FOLLOWS: \n");
  if (banks_alone) {
    list_line(" NODE(S) ADJACENT TO LAKE IN CONFINED LAYER:");
    list_line(" LAKE/AQUIFER CONDUCTANCES BASED SOLELY ON LAKEBED SPECIFICATION\n");
  }
  if (beds_alone) {
    list_line(" IF WETDRY FLAG NOT TURNED ON, VERTICAL LEAKANCES ARE NOT SAVED:");
    list_line(" THEREFORE, LAKE/AQUIFER CONDUCTANCES ARE BASED SOLELY ON LAKEBED SPECIFICATION\n");
  }
  list_line("\n");
}

StageRange list_stage_table(int number, const Basin& basin, double top) {
  // Rows count from 0, so row 100 is the top and the last 50 rows lie above it. From a bottom of
  // 90 to a top of 100 the step is 0.1, row 150 stands at 105, and the range returned is 90 to
  // 105.1.
  constexpr int STEPS_TO_TOP = 100, ROWS = 151;
  const auto value = [](double of_lake) { return exponent(of_lake, 13, 5); };
  list_line("\n\n STAGE/VOLUME RELATION FOR LAKE", integer(number, 3),
            "\n\n      STAGE        VOLUME        AREA\n");
  // A lake without cells gets a step of 0, so that all rows show the stage NO_BOTTOM and the range
  // returned has equal ends.
  const double first = basin.empty() ? NO_BOTTOM : basin.bottom();
  const double step = basin.empty() ? 0 : (top - first) / STEPS_TO_TOP;
  // Each stage is computed from the first one rather than by adding steps up, so that rounding
  // errors don't grow from row to row.
  for (int row = 0; row < ROWS; ++row) {
    const double stage = first + row * step;
    // The first row shows how wide the lake is when it begins to fill.
    const double area = basin.area(row == 0 ? stage + step : stage);
    list_line(" ", value(stage), " ", value(basin.volume(stage)), " ", value(area));
  }
  list_line();
  return {first, first + ROWS * step};
}

void list_system(int number, const LakeSystem& system) {
  // The first lake is the centre, so the list must not be empty. Each other lake has one sill,
  // stored one place earlier: with lakes 4, 7 and 9, LKSILL[0] belongs to lake 7 and LKSILL[1] to
  // lake 9.
  const std::vector<int>& lakes = system.LKSYSLAKE;
  list_line("\n          SYSTEM", integer(number, 3), "\n\n  NUMBER OF LAKES IN SYSTEM",
            integer(int(lakes.size()), 5), "  CENTER LAKE NUMBER", integer(lakes[0], 5),
            "\n\n SUBLAKE NUMBER   SILL ELEVATION\n");
  for (std::size_t i = 1; i < lakes.size(); ++i)
    list_line("        ", integer(lakes[i], 2), "        ",
              fixed(double(system.LKSILL[i - 1]), 10, 2));
}

// Needs the same with_limits as the calls of list_rates below it. The limits take two columns of
// 10, which makes the line of dashes 90 long instead of 70.
void list_rates_heading(bool with_limits) {
  list_line("\n LAKE       PRECIP     EVAP     RUNOFF   WITHDRAW   BOTTOM     AREA     ",
            with_limits ? "SS MIN   SS MAX" : "");
  list_line(dashes(with_limits ? 90 : 70));
}

void list_rates(int number, const Lake& lake, bool with_limits) {
  // Makes a std::string, so that the conditionals below can give an empty text in place of a
  // limit.
  const auto value = [](double of_lake) { return std::string(exponent(of_lake, 10, 3)); };
  const double bottom = lake.basin.empty() ? NO_BOTTOM : lake.basin.bottom();
  // RUNOFF appears as it was entered. A negative one is a share of the rain, which gather_inflows
  // turns into a rate.
  list_line(" ", integer(number, 3), "    ", value(double(lake.PRECIP)), value(double(lake.EVAP)),
            value(double(lake.RUNOFF)), " ", value(double(lake.WITHDRAW)), value(bottom),
            value(lake.basin.footprint()), with_limits ? value(double(lake.LKSSMIN)) : "",
            with_limits ? value(double(lake.LKSSMAX)) : "");
}

namespace {

// The pointer to a member selects the list, so one function serves inflowing and outflowing
// segments. Lakes without such segments get no line.
void list_segments(const LAKDATA& lak, std::vector<int> Lake::*segments) {
  for (int n = 1; n <= lak.NLAKES; ++n) {
    const std::vector<int>& list = lak.lake(n).*segments;
    if (list.empty()) continue;
    // The lake's number ends in column 10 and the segments begin after column 24, each 5 wide and
    // all on one line however many there are.
    std::string line = blanks(5) + std::string(integer(n, 5)) + blanks(14);
    for (const int segment : list) line += integer(segment, 5);
    list_line(line);
  }
}

}  // namespace

void list_connections(const SFRDATA& sfr, const LAKDATA& lak) {
  list_line("      LAKE     INFLOWING STREAM SEGMENT");
  list_segments(lak, &Lake::LKINSEG);
  list_line("\n MAXIMUM NUMBER OF STREAMS INFLOWING TO A LAKE IS", integer(lak.MXLKINSG, 5), "\n");
  list_line("      LAKE     OUTFLOWING STREAM SEGMENT");
  list_segments(lak, &Lake::LKOUTSEG);
  for (int n = 1; n <= sfr.NSS; ++n) {
    const SegmentInput& segment = sfr.segment(n).input;
    // A negative SEGSRC names the lake that feeds the segment: -3 stands for lake 3. The warning
    // is for those segments that have neither a positive ICALC nor a positive inflow of their own.
    if (segment.SEGSRC >= 0 || segment.ICALC > 0 || segment.inflow > 0) continue;
    list_warning("\n WARNING****  OUTFLOWING STREAM SEGMENT", integer(n, 6), " FROM LAKE",
                 integer(-segment.SEGSRC, 6), " HAS AN ICALC VALUE OF", integer(segment.ICALC, 6),
                 " AND FLOW INTO THE SEGMENT IS", exponent_unscaled(double(segment.inflow), 12, 4));
    list_line(" NO OUTFLOW FROM THE LAKE INTO SEGMENT WILL BE SIMULATED");
    list_line(" SUGGEST CHANGING ICALC TO ANOTHER OPTION");
  }
  list_line("\n MAXIMUM NUMBER OF STREAMS OUTFLOWING FROM A LAKE IS", integer(lak.MXLKOUTSG, 5),
            "\n");
}
