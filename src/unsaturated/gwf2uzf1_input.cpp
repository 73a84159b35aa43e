/*
 * Reads the UZF input of one grid and turns it into the list of soil columns that the time steps
 * work on. GWF2UZF1AR runs once: it takes options, areas, soil arrays and gages from the same unit
 * in that order, so each read depends on the one before it having consumed its records. IUZFAREA
 * is the shared mark of which columns take part: each check sets it to 0 for a column it rejects,
 * and make_columns builds a UzfColumn wherever it is still nonzero. GWF2UZF1RP then runs for each
 * stress period, refreshes rates and limits for those columns, drops columns whose water has no
 * cell to go to, and in period 1 cuts the starting profiles at the water table.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "boundaries/areal.hpp"
#include "flow/flowdata.hpp"
#include "unsaturated/gwf2uzf1.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

// Values below this count as zero in check_property, so a property such as 1E-20 takes its column
// out just as 0 does.
constexpr double NOTHING = 1E-15;

// --- The first record ---

void list_note(std::string_view first, std::string_view second) {
  for (int i = 0; i < 2; ++i) list_line();
  list_warning(first);
  list_line();
  list_line(second);
  for (int i = 0; i < 3; ++i) list_line();
}

/// Lists what is wrong with the options. Returns whether the package can work with them.
bool check_options(const GRIDDATA& grid, UZFDATA& uzf) {
  const char* const switched_off = " PLEASE CHECK INPUT  --  SETTING UZF PACKAGE TO INACTIVE";
  if (uzf.IUZFOPT > conductivity_of_aquifer) {
    list_note(" VERTICAL FLOW IN VADOSE ZONE IS ACTIVE AND IUZFOPT IS NOT 1 OR 2 ", switched_off);
    return false;
  }
  if (uzf.IUZFOPT <= 0) {
    list_note(" UNSATURATED FLOW IN VADOSE ZONE IS IGNORED ",
              "RECHARGE TO GROUND WATER IS EQUAL TO SPECIFIED INFILTRATION RATE MINUS REJECTED "
              "RECHARGE");
    list_line("***WARNING*** IUZFOPT IS ZERO. UNSATURATED  ");
    list_line("VARIABLES VKS, EPS, THTS, and THTI ARE NOT READ. ");
    list_line("IF ET IS ACTIVE EXTWC IS NOT READ.");
  }
  // The absolute value brings in -2 as well as 2, because a negative option still asks for the
  // aquifer's conductivity.
  if (std::abs(uzf.IUZFOPT) == conductivity_of_aquifer && grid.active(BCF6)) {
    list_note(
        "BCF PACKAGE IS ACTIVE AND IUZFOPT = " + std::string(integer(uzf.IUZFOPT, 5)) + " -- ",
        " ABSOLUTE VALUE OF IUZFOPT MUST EQUAL 1 FOR BCF  --  SETTING UZF PACKAGE TO "
        "INACTIVE");
    return false;
  }
  // The sign is turned before the test for zero, so -15 goes on as 15, while 0 switches the
  // package off.
  if (uzf.NTRAIL < 0) {
    list_note(" NUMBER OF TRAILING WAVES IS LESS THAN ZERO",
              " --SETTING NTRAIL TO A POSITIVE VALUE");
    uzf.NTRAIL = -uzf.NTRAIL;
  }
  if (uzf.NTRAIL == 0) {
    list_note(" VERTICAL FLOW IN VADOSE ZONE IS ACTIVE AND NUMBER OF TRAILING WAVES IS ZERO  -- ",
              switched_off);
    return false;
  }
  // At least 20 wave sets are kept where water is delayed in the soil: 5 becomes 20, and 40 stays.
  // Other options do not read the number at all.
  if (uzf.IUZFOPT > 0 && uzf.NSETS2 < 20) {
    list_line(" VERTICAL FLOW THROUGH UNSATURATED ZONE IS ACTIVE AND NUMBER OF WAVE SETS IS LESS ",
              "THAN 20--  RESETTING THE NUMBER OF WAVE SETS TO BE 20");
    uzf.NSETS2 = 20;
  }
  return true;
}

/// Reads the options, and returns the number of gages.
int read_options(int unit, UZFDATA& uzf) {
  InputLine line = USKIPCMT(unit);
  for (int* option :
       {&uzf.NUZTOP, &uzf.IUZFOPT, &uzf.IUZFRUNOPT, &uzf.IUZFETOPT, &uzf.IUZFCBU1, &uzf.IUZFCBU2})
    *option = next_integer(line);
  // These two numbers stand on the record only for a positive IUZFOPT, and they shift what
  // follows. The gage count is the ninth number then, and the seventh otherwise; SURFDEPTH comes
  // right after it.
  if (uzf.IUZFOPT > 0) {
    uzf.NTRAIL = next_integer(line);
    uzf.NSETS2 = next_integer(line);
  }
  const int gages = next_integer(line);
  uzf.SURFDEPTH = next_real(line);
  // Zero, negative and tiny depths all become 1, which keeps SURFDEPTH positive and so puts the
  // land of each column below the top of its cell.
  if (double(uzf.SURFDEPTH) < 1E-6) uzf.SURFDEPTH = 1;
  return gages;
}

// The range check has to come before the listing, because NUZTOP - 1 is the index into the three
// texts.
void list_recharge_option(int NUZTOP) {
  if (NUZTOP < top_layer || NUZTOP > highest_active)
    stop_run("ILLEGAL RECHARGE OPTION CODE IN UZF (NUZTOP = ", integer(NUZTOP, 5),
             ") -- SIMULATION ABORTING");
  const char* const cells[] = {"TOP LAYER ONLY ", "SPECIFIED NODE IN EACH VERTICAL COLUMN",
                               "HIGHEST ACTIVE NODE IN EACH VERTICAL COLUMN"};
  list_line(" OPTION ", integer(NUZTOP), " -- RECHARGE IN UZF TO ", cells[NUZTOP - 1]);
}

// --- The soil ---

/// A cell's place in a message about it.
std::string place(int row, const char* column_label, int column) {
  return " AT ROW " + std::string(integer(row, 5)) + column_label + std::string(integer(column, 5));
}

/// The layer at whose top the land surface lies.
int surface_layer(const UZFDATA& uzf, int column, int row) {
  // With the top layer option IUZFAREA is a mere mark, so its value is not read as a layer.
  // Otherwise its size is the layer, and the sign is dropped. An area of 0 would give layer 0, so
  // callers ask only about columns that are still in use.
  return uzf.NUZTOP == top_layer ? 1 : std::abs(uzf.IUZFAREA(column, row));
}

/// What the file and the aquifer tell about the soil of each column.
struct SoilInput {
  // These arrays get their size in read_soil, and only for a positive IUZFOPT; take_yields and
  // make_column return before touching them in the other cases.
  Array2<float> EPS, THTS, THTI;
  Array2<float> yield;  ///< 0 where it is not needed
};

/// Takes the columns out of the unsaturated zone for which is_usable(column, row) is false.
template <class Test>
void keep_columns(UZFDATA& uzf, Test is_usable) {
  for (int row = 1; row <= uzf.IUZFAREA.extent(2); ++row)
    for (int column = 1; column <= uzf.IUZFAREA.extent(1); ++column) {
      int& area = uzf.IUZFAREA(column, row);
      // The area is tested first, so a column that an earlier check took out is not tested or
      // listed again, and the test may rely on a nonzero area.
      if (area != 0 && !is_usable(column, row)) area = 0;
    }
}

/// Whether a property is above 0; lists that it is not.
bool check_property(double value, const char* name, int column, int row, bool with_value = true) {
  // Written as "at least" so that a value that is not a number fails too.
  if (value >= NOTHING) return true;
  list_line(" ");
  list_line(name, place(row, ", COL. ", column),
            " IS LESS THAN OR EQUAL TO ZERO-- SETTING UNSATURATED FLOW IN CELL TO INACTIVE",
            with_value ? std::string(fixed(value, 12, 3)) : "");
  return false;
}

bool check_conductivity(const UZFDATA& uzf, int column, int row) {
  return check_property(double(uzf.VKS(column, row)), "SATURATED VERTICAL K FOR CELL", column, row,
                        false);
}

/// Replaces a value that no soil can have.
void mend_soil(float& value, float limit, const char* remark, int column, int row) {
  list_line(" ");
  list_line(remark, place(row, ", COL. ", column), "-- SETTING IT TO ", fixed(double(limit), 5, 3));
  value = limit;
}

// The reads follow the order of the file: conductivity if it is given, then epsilon, saturated
// content and initial content. An option of 0 or less leaves before the soil arrays.
void read_soil(const GRIDDATA& grid, int unit, UZFDATA& uzf, SoilInput& soil) {
  if (uzf.IUZFOPT == conductivity_given) {
    UREADR2D(uzf.VKS, "    SATURATED VERTICAL K", 0, unit);
    keep_columns(uzf, [&](int column, int row) { return check_conductivity(uzf, column, row); });
  }
  if (uzf.IUZFOPT <= 0) return;
  // The initial content is in the file only if the first stress period is transient; reading it in
  // the other case would swallow the records that come next.
  const bool reads_initial = grid.SSFLAG(1) == 0;
  for (Array2<float>* array : {&soil.EPS, &soil.THTS, &soil.THTI, &soil.yield})
    array->allocate(grid.NCOLS, grid.NROWS);
  UREADR2D(soil.EPS, "    BROOKS-COREY EPSILON", 0, unit);
  UREADR2D(soil.THTS, " SATURATED WATER CONTENT", 0, unit);
  if (reads_initial) UREADR2D(soil.THTI, "   INITIAL WATER CONTENT", 0, unit);
  keep_columns(uzf, [&](int column, int row) {
    float &EPS = soil.EPS(column, row), &THTI = soil.THTI(column, row);
    const float THTS = soil.THTS(column, row);
    // The results are joined with &= rather than &&, so that every bad property of a column is
    // listed and not just the first.
    bool sound = check_property(double(THTS), "SATURATED WATER CONTENT FOR CELL", column, row);
    if (reads_initial)
      sound &= check_property(double(THTI), "INITIAL WATER CONTENT FOR CELL", column, row);
    sound &= check_property(double(EPS), "BROOKS-COREY EPSILON FOR CELL", column, row);
    if (!sound) return false;
    // Values are mended only after they passed as positive: an epsilon of 0.5 becomes 1, but one
    // of 0 has already cost the column its place.
    if (EPS < 1) mend_soil(EPS, 1, "BROOKS-COREY EPSILON IS LESS THAN ONE", column, row);
    // Holding the initial content at or below saturation keeps the water above the residual
    // content within the soil's capacity in make_column. With 0.4 given and 0.3 at saturation, it
    // starts at 0.3.
    if (THTI > THTS)
      mend_soil(THTI, THTS, "INITIAL WATER CONTENT IS ABOVE SATURATION", column, row);
    return true;
  });
}

// Ends the run when there is no flow package, so callers can use the reference without a test of
// their own.
const FLOWDATA& required_flow_data() {
  if (flow_data() == nullptr)
    stop_run("THE UNSATURATED ZONE NEEDS A FLOW PACKAGE (BCF6, LPF OR ZAR2)");
  return *flow_data();
}

/// The specific yield is the water between the saturated and the residual content.
void take_yields(const GRIDDATA& grid, UZFDATA& uzf, View2<const int> highest, SoilInput& soil) {
  if (uzf.IUZFOPT <= 0 || grid.ITRANSIENT == 0) return;
  const FLOWDATA& flow = required_flow_data();
  keep_columns(uzf, [&](int column, int row) {
    const int k = highest(column, row);
    // A column without an active cell stays in, and its yield is left alone; make_column then uses
    // the whole saturated content as capacity if the yield is 0.
    if (grid.IBOUND(column, row, k) <= 0) return true;
    const FlowLayer& layer = flow.layer(k);
    // Without ZAR2, the layer must have an open top or a storage term for the part below its top,
    // or there is no specific yield to take. This ends the run rather than dropping one column.
    if (!grid.active(ZAR2) && !layer.open_top && layer.storage_below_top.empty())
      stop_run(
          "PROGRAM TERMINATED-", grid.active(BCF6) ? "LAYER TYPE IN BCF6" : "LAYTYP IN LPF",
          " PACKAGE MUST BE GREATER THAN ZERO FOR UPPERMOST ACTIVE CELL\n SO SPECIFIC YIELD CAN "
          "BE USED FOR COMPUTING RESIDUAL WATER CONTENT-- CELL LAYER,ROW,COLUMN: ",
          integer(k, 5), integer(row, 5), integer(column, 5));
    float& yield = soil.yield(column, row) = specific_yield(grid, layer, column, row);
    return check_property(double(yield), "SPECIFIC YIELD FOR UPPERMOST ACTIVE CELL", column, row,
                          false);
  });
}

/// Infiltration is limited by the layer that IUZFAREA names, or by the highest active one.
void take_conductivities(const GRIDDATA& grid, UZFDATA& uzf, View2<const int> highest) {
  if (uzf.IUZFOPT == conductivity_given) return;
  // check_options has already turned away 2 and -2 with BCF6, and 1 has returned above. What is
  // left, such as 0, still needs a conductivity to limit infiltration.
  if (grid.active(BCF6))
    stop_run("BCF6 KNOWS NO VERTICAL CONDUCTIVITY: GIVE IT IN THE UZF FILE, WITH IUZFOPT 1");
  const FLOWDATA& flow = required_flow_data();
  keep_columns(uzf, [&](int column, int row) {
    int k = surface_layer(uzf, column, row);
    const bool is_active = grid.IBOUND(column, row, k) > 0;
    if (is_active && grid.active(LPF) && grid.LAYTHEAD(k) == 0)
      stop_run("PROGRAM TERMINATED-LAYTYP MUST BE GREATER THAN ZERO WHEN IUZFOPT IS 2");
    // Only the highest active option may move down from an inactive surface layer. With the others
    // the inactive cell's own conductivity is stored.
    if (!is_active && uzf.NUZTOP == highest_active) k = highest(column, row);
    uzf.VKS(column, row) = flow.layer(k).vertical_conductivity(column, row);
    // A conductivity of zero takes a column out only where the cell is active; an inactive cell is
    // let through unchecked.
    return grid.IBOUND(column, row, k) <= 0 || check_conductivity(uzf, column, row);
  });
}

// Needs VKS filled in for the column, whichever source it came from. Numbers start at 1 and run
// along the rows: with 10 columns, row 3 and column 4 give 24, which is the index that flat()
// takes everywhere else. A top of 100, a SURFDEPTH of 1, a bottom of 90 and a VKS of 2 give land
// at 99.5 and a leakance of 2 / 5 = 0.4, over half the thickness.
UzfColumn make_column(const GRIDDATA& grid, const UZFDATA& uzf, const SoilInput& input, int column,
                      int row) {
  UzfColumn result;
  result.number = (row - 1) * grid.NCOLS + column;
  result.area = grid.area(column, row);
  const int k = surface_layer(uzf, column, row);
  const auto top = double(grid.top(k)(column, row)), VKS = double(uzf.VKS(column, row));
  const double thickness = top - double(grid.bottom(k)(column, row));
  result.land = top - 0.5 * double(uzf.SURFDEPTH);
  result.leakance = thickness > 0 ? VKS / (0.5 * thickness) : 0;
  // The soil stays without capacity here, by which finish knows that there is no profile to build.
  if (uzf.IUZFOPT <= 0) return result;
  const auto THTS = double(input.THTS(column, row)), yield = double(input.yield(column, row));
  // The capacity is the specific yield, or all of the saturated content if there is no yield. A
  // saturated content of 0.3 and a yield of 0.2 leave a residual of 0.1; without a yield the
  // capacity is 0.3 and the residual 0.
  result.soil = {VKS, yield > 0 ? yield : THTS, double(input.EPS(column, row))};
  result.residual = THTS - result.soil.capacity;
  // The soil has its initial content to any depth, until the first water table cuts it off.
  const double content = double(input.THTI(column, row)) - result.residual;
  // An initial content of 0.18 over a residual of 0.1 starts the profile with the steady flux that
  // holds 0.08. At or below the residual there is no mobile water, and the profile stays empty.
  if (grid.SSFLAG(1) == 0 && content > 0)
    make_steady(result.profile, result.soil, flux_of_content(result.soil, content),
                std::numeric_limits<double>::infinity());
  return result;
}

// The columns are built row by row, so their numbers rise through the list.
void make_columns(const GRIDDATA& grid, UZFDATA& uzf, const SoilInput& soil) {
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column)
      if (uzf.IUZFAREA(column, row) != 0)
        uzf.columns.push_back(make_column(grid, uzf, soil, column, row));
}

void allocate(const GRIDDATA& grid, UZFDATA& uzf) {
  uzf.IUZFAREA.allocate(grid.NCOLS, grid.NROWS);
  uzf.IUZFRUNTO.allocate(grid.NCOLS, grid.NROWS);
  for (Array2<float>* array :
       {&uzf.VKS, &uzf.UZFINFIL, &uzf.UZFEXCESS, &uzf.UZFREJECT, &uzf.UZFSEEPOUT, &uzf.UZFETDEM,
        &uzf.UZFEXTDEP, &uzf.EXTWC, &uzf.LAKESEEP})
    array->allocate(grid.NCOLS, grid.NROWS);
}

void read_areas(const GRIDDATA& grid, int unit, UZFDATA& uzf) {
  UREADI2D(uzf.IUZFAREA, " AREAL EXTENT OF UZ FLOW", 0, unit);
  list_recharge_option(uzf.NUZTOP);
  if (uzf.NUZTOP != top_layer) check_layers(uzf.IUZFAREA, "IUZFAREA", -grid.NLAYS, unit);
  // With delayed flow a negative area counts as out. For other options it survives until
  // drop_columns, which removes it unless the highest active cell is chosen.
  if (uzf.IUZFOPT > 0)
    keep_columns(uzf, [&](int column, int row) { return uzf.IUZFAREA(column, row) > 0; });
  if (uzf.IUZFRUNOPT > 0) UREADI2D(uzf.IUZFRUNTO, " ROUTING OVERLAND RUNOFF", 0, unit);
}

// --- Stress periods ---

/// Reads an array of the period, unless its flag says that the last one stays. Returns whether it
/// did.
bool read_period_array(View2<float> array, std::string_view title, std::string_view reused,
                       int KPERIOD, int unit) {
  // A negative flag keeps the array of the last period, and no array follows it in the file. The
  // result tells callers whether there are new values to mend.
  if (FreeList(unit, title).integer() >= 0) {
    UREADR2D(array, title, 0, unit);
    return true;
  }
  list_line();
  list_line(reused, " FROM PREVIOUS STRESS PERIOD. CURRENT PERIOD IS: ", integer(KPERIOD, 7));
  return false;
}

/// Replaces the values of the columns by what `mended(value, column)` makes of them, and lists
/// where that differs.
template <class Mended>
void mend_period(const GRIDDATA& grid, UZFDATA& uzf, View2<float> values, const char* name,
                 const char* remark, Mended mended) {
  // Only columns that are still in the list are mended; values elsewhere in the grid stay as they
  // were read.
  for (const UzfColumn& column : uzf.columns) {
    float& value = values.flat()(column.number);
    const float sound = mended(value, column);
    if (value == sound) continue;
    const Cell cell = grid.cell_at(column.number);
    list_line();
    list_line(name, " FOR CELL", place(cell.row, ", COLUMN ", cell.column), remark);
    value = sound;
  }
}

constexpr const char* BELOW_ZERO = " IS LESS THAN ZERO ZERO-- SETTING RATE TO ZERO ";
float not_negative(float value, const UzfColumn& /*column*/) { return std::max(value, 0.0F); }

// Splits each new rate into what the soil can take and an excess that is a volume per time. A rate
// of 0.5 on an area of 100 with a VKS of 0.3 leaves a rate of 0.3 and an excess of 0.2 * 100 = 20.
// The excess must be found before the rate is cut. A reused period returns early for the same
// reason: its rates are cut already, and a second pass would set the excess to 0.
void read_infiltration(const GRIDDATA& grid, int KPERIOD, int unit, UZFDATA& uzf) {
  if (!read_period_array(uzf.UZFINFIL, " AREAL INFILTRATION RATE", " USING INFILTRATION RATE",
                         KPERIOD, unit))
    return;
  mend_period(grid, uzf, uzf.UZFINFIL, "INFILTRATION RATE", BELOW_ZERO, not_negative);
  for (const UzfColumn& column : uzf.columns) {
    float& rate = uzf.UZFINFIL.flat()(column.number);
    const float most = uzf.VKS.flat()(column.number);
    uzf.UZFEXCESS.flat()(column.number) =
        rate > most ? float(double(rate - most) * column.area) : 0;
    rate = std::min(rate, most);
  }
}

// Each array has a flag of its own, so one may be new while another is reused, but the flags must
// be read in this order. A rate of 0 stays, whereas an extinction depth of 0 becomes 1.
void read_evapotranspiration(const GRIDDATA& grid, int KPERIOD, int unit, UZFDATA& uzf) {
  if (read_period_array(uzf.UZFETDEM, "                 ET RATE", "USING ET RATE", KPERIOD, unit))
    mend_period(grid, uzf, uzf.UZFETDEM, "POTENTIAL ET RATE", BELOW_ZERO, not_negative);
  if (read_period_array(uzf.UZFEXTDEP, "     ET EXTINCTION DEPTH", " USING ET EXTINCTION DEPTH",
                        KPERIOD, unit))
    mend_period(grid, uzf, uzf.UZFEXTDEP, "ROOTING DEPTH",
                " IS LESS THAN OR EQUAL TO ZERO-- SETTING DEPTH TO ONE ",
                [](float depth, const UzfColumn&) { return depth > 0 ? depth : 1; });
  // The order of these tests matters: the array is read before SSFLAG is looked at, so its records
  // are consumed in any kind of period.
  if (uzf.IUZFOPT <= 0 ||
      !read_period_array(uzf.EXTWC, "EXTINCTION WATER CONTENT", " USING EXTINCTION WATER CONTENT",
                         KPERIOD, unit) ||
      grid.SSFLAG(KPERIOD) == 0)
    return;
  mend_period(grid, uzf, uzf.EXTWC, "EXTINCTION WATER CONTENT",
              " IS LESS THAN RESIDUAL WATER CONTENT-- SETTING EXTINCTION WATER CONTENT EQUAL TO "
              "RESIDUAL WATER CONTENT",
              [](float content, const UzfColumn& column) {
                // The floor lies a trace above the residual content: with a residual of 0.1, a
                // content of 0.05 is raised to about 0.1.
                return std::max(content, float(column.residual + 1E-9));
              });
}

/// A column whose water is bound for a cell that can't take it leaves the unsaturated zone.
void drop_columns(const GRIDDATA& grid, UZFDATA& uzf) {
  if (uzf.NUZTOP == highest_active) return;
  // The area is tested first, so no receiving cell is sought for a column whose area is 0 or
  // negative.
  const auto is_lost = [&](const UzfColumn& column) {
    return uzf.IUZFAREA.flat()(column.number) < 1 || receiving_cell(grid, uzf, column) == 0;
  };
  // The areas are cleared in a pass of their own, since remove_if moves columns about and leaves
  // the tail unspecified. Clearing does not upset the second pass: an area of 0 makes is_lost true
  // again. The removal lasts, as later periods do not rebuild the list.
  for (const UzfColumn& column : uzf.columns)
    if (is_lost(column)) uzf.IUZFAREA.flat()(column.number) = 0;
  const auto lost = std::remove_if(uzf.columns.begin(), uzf.columns.end(), is_lost);
  uzf.columns.erase(lost, uzf.columns.end());
}

/// The soil ends at the first water table.
void start_profiles(const GRIDDATA& grid, UZFDATA& uzf) {
  // The highest cells are sought anew before the loop, which takes both the receiving cell and the
  // layer top from the result.
  if (uzf.NUZTOP == highest_active) find_highest_cells(grid, uzf.UZFRCHLAY);
  for (UzfColumn& column : uzf.columns) {
    const int cell = receiving_cell(grid, uzf, column);
    const int layer = uzf.UZFRCHLAY.flat()(column.number);
    const auto cell_top = double(grid.top(layer).flat()(column.number));
    // With land at 99.5 and a cell top of 100, a head of 95 leaves 4.5 of soil, and a head of 105
    // leaves none. A column without a receiving cell is cut at 0 too.
    cut(column.profile, cell == 0 ? 0 : soil_depth(column.land, cell_top, grid.HNEW.flat()(cell)));
  }
}

}  // namespace

void GWF2UZF1AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  UZFDATA& uzf = create<UZFDATA>(GRIDNUM);
  const int unit = grid.unit_of(UZF);
  list_line(" ");
  list_line(" UZF1 -- UNSATURATED FLOW PACKAGE, VERSION 1.2, 01/14/2006");
  list_line(blanks(9), "INPUT READ FROM UNIT", integer(unit, 3));
  const int gages = read_options(unit, uzf);
  // Leaves before any array is allocated or further records are read, so a grid that is switched
  // off has no columns.
  if (!check_options(grid, uzf)) {
    switch_off(grid, UZF);
    return;
  }
  look_for_flow_file(std::abs(uzf.IUZFCBU1), "UZF");
  look_for_flow_file(std::abs(uzf.IUZFCBU2), "UZF");
  allocate(grid, uzf);
  read_areas(grid, unit, uzf);
  // Both take_yields and take_conductivities look up the highest cells here, so the array can be
  // moved into UZFRCHLAY only after them.
  Array2<int> highest = top_layers(grid);
  find_highest_cells(grid, highest);
  SoilInput soil;
  read_soil(grid, unit, uzf, soil);
  take_yields(grid, uzf, highest, soil);
  read_gages(uzf, gages, unit);
  if (grid.ITIMEUNIT == 0 || grid.ILENUNIT == 0)
    list_line(" ****Units are undefined. This may cause unfortunate results when using VORNAB****");
  // Has to come before make_columns, which copies VKS into each column's soil and leakance.
  take_conductivities(grid, uzf, highest);
  make_columns(grid, uzf, soil);
  uzf.UZFRCHLAY = std::move(highest);
  if (uzf.NUZTOP == top_layer) std::fill(uzf.UZFRCHLAY.begin(), uzf.UZFRCHLAY.end(), 1);
  // The copy brings zeros and negative areas along as layers. drop_columns removes such columns
  // before start_profiles uses the layer to find a cell top.
  if (uzf.NUZTOP == given_layer)
    std::copy(uzf.IUZFAREA.begin(), uzf.IUZFAREA.end(), uzf.UZFRCHLAY.begin());
}

void GWF2UZF1RP(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  UZFDATA& uzf = select<UZFDATA>(GRIDNUM);
  const int unit = grid.unit_of(UZF);
  read_infiltration(grid, KPERIOD, unit, uzf);
  if (uzf.IUZFETOPT != 0) read_evapotranspiration(grid, KPERIOD, unit, uzf);
  // Comes after the reads, so they mend the values of every column still listed, and before
  // start_profiles, which needs a valid layer for each one.
  drop_columns(grid, uzf);
  // Later periods go on with the water that the profiles hold by then; cutting them is left to
  // finish at the end of each time step.
  if (KPERIOD == 1) start_profiles(grid, uzf);
}
