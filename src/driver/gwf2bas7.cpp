/*
 * Prepares a grid with its starting heads, then starts stress periods, advances the clock and
 * clears the cell equations. GWF2BAS7AR creates the data of a grid and must come first, as the
 * other stages select them by GRIDNUM. GWF2BAS7PRD sets DELT for the first step of a period, and
 * GWF2BAS7AD stretches it from step to step. GWF2BAS7FORM has to run before the packages add their
 * terms.
 */
#include "driver/gwf2bas7.hpp"

#include <algorithm>
#include <cmath>

#include "utilities/array_readers.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

constexpr std::string_view IBOUND_TITLE = "          BOUNDARY ARRAY";
constexpr std::string_view HEADS_TITLE = "            INITIAL HEAD";
constexpr std::size_t HEADING_WIDTH = 80;

/// Echoes up to two headings, skips further comments and returns the options line.
InputLine read_headings(int unit) {
  list_line();
  for (int heading = 1; heading <= 2; ++heading) {
    const InputLine line = read_record(unit);
    // A line without # is already the options line, even in place of a heading, and so is an empty
    // one, which selects no options. It must be returned here, as it has been read.
    if (line.text.empty() || line.text.front() != '#') return line;
    list_line(" ", trimmed(line.text.substr(0, HEADING_WIDTH)));
  }
  return USKIPCMT(unit);
}

// Takes the line by value, so that the caller can still read it from its first word.
bool begins_array(InputLine line) {
  const std::string word = next_upper_word(line);
  return word == "CONSTANT" || word == "INTERNAL" || word == "OPEN/CLOSE";
}

void read_options(InputLine line, GRIDDATA& grid, BASDATA& bas) {
  // Otherwise the control line of the IBOUND array would be taken for options, and the reading of
  // arrays would begin one line too late.
  if (begins_array(line))
    bad_input(line,
              "THE LINE OF OPTIONS IS MISSING BEFORE THE ARRAYS: MOST MODELS NEED FREE IN IT");
  while (more_words(line)) {
    // Words that match no option are passed over without a message.
    const std::string option = next_upper_word(line);
    if (option == "XSECTION") {
      grid.IXSECTION = 1;
    } else if (option == "CHTOCH") {
      bas.ICHTOCH = 1;
    } else if (option == "FREE") {
      grid.IFREEFMT = 1;
      list_line(" THE FREE FORMAT OPTION HAS BEEN SELECTED");
    } else if (option == "PRINTTIME") {
      list_line(" THE PRINTTIME OPTION HAS BEEN SELECTED");
    }
  }
  if (grid.IXSECTION != 0) list_line(" CROSS SECTION OPTION IS SPECIFIED");
  if (bas.ICHTOCH != 0) list_line(" CALCULATE FLOW BETWEEN ADJACENT CONSTANT-HEAD CELLS");
  if (grid.IXSECTION != 0 && grid.NROWS > 1) bad_input(line, "A CROSS SECTION MUST HAVE ONE ROW");
}

/// Reads an array for each layer, or one array of layers by columns for a cross section.
template <class T, class Reader>
void read_layers(const GRIDDATA& grid, Array3<T>& cells, std::string_view title, int unit,
                 Reader read) {
  if (grid.IXSECTION != 0) {
    // With a single row the layers follow each other in memory, NCOLS values each, so the whole
    // grid can be read as one array: 50 columns and 4 layers make 200 values. The -1 stands in
    // place of a layer number.
    read(View2<T>(cells.data(), {grid.NCOLS, grid.NLAYS}), title, -1, unit);
    return;
  }
  for (int k = 1; k <= grid.NLAYS; ++k) read(cells.slice(k), title, k, unit);
}

void start_heads(GRIDDATA& grid, float HNOFLO) {
  // STRT keeps what was read, also at no-flow cells; only HNEW gets HNOFLO there.
  for (std::ptrdiff_t n = 0; n < grid.NCELLS; ++n)
    grid.HNEW.data()[n] = double(grid.IBOUND.data()[n] == 0 ? HNOFLO : grid.STRT.data()[n]);
}

void read_basic_file(GRIDDATA& grid, BASDATA& bas) {
  const int unit = grid.IBASUNIT;
  read_options(read_headings(unit), grid, bas);
  read_layers(grid, grid.IBOUND, IBOUND_TITLE, unit, UREADI2D);
  // The options line must have been read by now, as IFREEFMT decides between a free number and one
  // in the first ten columns.
  bas.HNOFLO = grid.IFREEFMT != 0 ? FreeList(unit, "HEAD AT NO-FLOW CELLS").real()
                                  : real_field(read_record(unit), 1, 10);
  list_line();
  list_line(" AQUIFER HEAD WILL BE SET TO ", general(bas.HNOFLO, 12, 5),
            " AT ALL NO-FLOW NODES (IBOUND=0).");
  read_layers(grid, grid.STRT, HEADS_TITLE, unit, UREADR2D);
  start_heads(grid, bas.HNOFLO);
}

}  // namespace

void GWF2BAS7AR(int NAMEUNIT, int GRIDNUM) {
  GRIDDATA& grid = create<GRIDDATA>(GRIDNUM);
  BASDATA& bas = create<BASDATA>(GRIDNUM);
  PARAMDATA& parameters = create<PARAMDATA>(GRIDNUM);
  SGWF2BAS7OPEN(NAMEUNIT, grid);
  list_line();
  list_line(" BAS -- BASIC PACKAGE, VERSION 7, 5/2/2005 INPUT READ FROM UNIT ",
            integer(grid.IBASUNIT, 4));
  // The sizes must be known before the cells are allocated, and the cells must exist before the
  // basic file fills them.
  SGWF2BAS7ARDIS(grid);
  allocate_cells(grid);
  for (int i = 0; i < 3; ++i) list_line();
  read_basic_file(grid, bas);
  SGWF2BAS7OCINIT(grid, bas);
  SGWF2BAS7MULTZONE(grid, parameters);
  SGWF2BAS7PVAL(grid, parameters);
}

void GWF2BAS7PRD(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BASDATA& bas = select<BASDATA>(GRIDNUM);
  name_stress_period(KPERIOD);
  const float length = grid.PERLEN(KPERIOD), multiplier = grid.TSMULT(KPERIOD);
  const int steps = grid.NSTEPS(KPERIOD);
  list_line("1");
  list_line(blanks(28), "STRESS PERIOD NO. ", integer(KPERIOD, 4),
            ", LENGTH =", general_unscaled(length, 15, 7));
  list_line(blanks(28), dashes(47));
  list_line();
  list_line(blanks(30), "NUMBER OF TIME STEPS =", integer(steps, 6));
  list_line();
  list_line(blanks(31), "MULTIPLIER FOR DELT =", fixed(multiplier, 10, 3));

  bas.DELT = float(first_step_length(grid, KPERIOD));
  bas.PERTIME = 0;
  list_line();
  list_line(blanks(28), "INITIAL TIME STEP SIZE =", general_unscaled(bas.DELT, 15, 7));
  // The reciprocal of the step must fit a float: a length of 0 or 1e-39 gives infinity and stops
  // the run. Periods with SSFLAG set are exempt.
  if (grid.SSFLAG(KPERIOD) == 0 && !std::isfinite(1 / bas.DELT))
    stop_run("THE FIRST TIME STEP OF STRESS PERIOD ", integer(KPERIOD),
             " IS TOO SHORT FOR THE PROGRAM: USE FEWER STEPS OR A SMALLER MULTIPLIER");
  // The first period passes without this check, so a run of one period never gets to it.
  if (KPERIOD > 1) SGWF2BAS7PARDEF(select<PARAMDATA>(GRIDNUM));
}

void GWF2BAS7AD(int KPERIOD, int KSTEP, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BASDATA& bas = select<BASDATA>(GRIDNUM);
  // The first step keeps the length from GWF2BAS7PRD. With 10 and a multiplier of 1.5 the steps
  // last 10, 15 and 22.5, so a second call for the same step would stretch it again.
  if (KSTEP != 1) bas.DELT = grid.TSMULT(KPERIOD) * bas.DELT;
  bas.TOTTIME += double(bas.DELT);
  bas.PERTIME += double(bas.DELT);
  // Must happen before the solvers change HNEW, or the heads at the start of the step are lost.
  std::copy(grid.HNEW.begin(), grid.HNEW.end(), grid.HPREV.begin());
}

void GWF2BAS7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  // Packages add to these sums, so anything left from the last iteration would count twice.
  std::fill(grid.CELLDIAG.begin(), grid.CELLDIAG.end(), 0.0);
  grid.BENDS.clear();
  std::fill(grid.CELLRHS.begin(), grid.CELLRHS.end(), 0.0);
}
