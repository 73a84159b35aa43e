/*
 * Beds of silt and clay are read from a file of fixed columns, put into the cell equations as
 * storage and followed as they compact. GWF2IBS7AR fills the IBSDATA of a grid, and the later
 * calls select it by the grid's number; beds_of passes its arrays on to the routines for beds
 * without delay. FORM, IMBALANCE, BUDG and OUTP add, compare or print nothing of the beds in
 * steady periods. When IBOCFLAG is above 0, the file stays at the records of the time steps and
 * OUTP takes the next one for each transient step, so the steps must come in their order.
 */
#include "subsidence/gwf2ibs7.hpp"

#include <string>
#include <vector>

#include "solvers/for_packages.hpp"
#include "subsidence/interbed_input.hpp"
#include "subsidence/interbeds.hpp"
#include "subsidence/layer_output.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

// The file has fixed columns and no comments, whatever the other packages read.

namespace {

// Columns count from 1, so the field with number n begins at 1 + (n - 1) * FIELD: the fourth one
// at column 31.
constexpr int FIELD = 10;

PromptBeds beds_of(IBSDATA& ibs) {
  // The last two places take elastic and inelastic compaction apart for SUB. They stay empty here,
  // since IBS keeps only the sum of both.
  return {
      ibs.IBLAYLIST, ibs.PRECONH, ibs.IBELASTIC, ibs.IBVIRGIN, ibs.IBCOMPACT, ibs.terms, {}, {}};
}

void list_banner(int unit) {
  list_line("0IBS -- INTERBED STORAGE PACKAGE, VERSION 7, 12/27/2005 INPUT READ FROM UNIT",
            integer(unit, 3));
  list_line("0***NOTICE*** AS OF SEPTEMBER 2003, THE INTERBED STORAGE PACKAGE HAS ");
  list_line("BEEN SUPERSEDED BY THE SUBSIDENCE AND AQUIFER-SYSTEM COMPACTION PACKAGE.");
  list_line(" SUPPORT FOR IBS MAY BE DISCONTINUED IN THE FUTURE.");
}

/// Both packages would count the same beds.
void check_other_packages(const GRIDDATA& grid) {
  if (!grid.active(SUB)) return;
  list_line();
  list_line("0***ERROR*** THE IBS AND SUB PACKAGE SHOULD NOT BOTH BE USED IN ");
  list_line("THE SAME SIMULATION. ********STOPPING******** ");
  UHALT();
}

void read_options(int unit, IBSDATA& ibs) {
  const InputLine line = read_record(unit);
  ibs.IBCBCUNIT = integer_field(line, 1, FIELD);
  ibs.IBOCFLAG = integer_field(line, 1 + FIELD, FIELD);
  if (ibs.IBCBCUNIT > 0)
    list_line(" CELL-BY-CELL FLOW TERMS WILL BE SAVED ON UNIT", integer(ibs.IBCBCUNIT, 3));
  look_for_flow_file(ibs.IBCBCUNIT, "IBS");
  if (ibs.IBOCFLAG > 0)
    list_line(" OUTPUT CONTROL RECORDS FOR IBS PACKAGE WILL BE READ EACH TIME STEP.");
}

void read_layer_flags(int unit, IBSDATA& ibs, int NLAYS) {
  constexpr int WIDTH = 2, FLAGS_ON_A_LINE = 40;
  ibs.IBLAYFLAG.allocate(NLAYS);
  std::vector<int> with_beds;
  std::string echo;
  InputLine line;
  for (int k = 1; k <= NLAYS; ++k) {
    // A record holds 40 flags of two columns. Layer 40 has place 39 and stands in columns 79 and
    // 80; layer 41 is back at place 0 and makes the loop read another record.
    const int place = (k - 1) % FLAGS_ON_A_LINE;
    if (place == 0) line = read_record(unit);
    ibs.IBLAYFLAG(k) = integer_field(line, 1 + WIDTH * place, WIDTH);
    if (ibs.IBLAYFLAG(k) <= 0) continue;
    // Layers enter once each and from the top down. Flags 0 1 0 1 give the list 2, 4, and the beds
    // of layer 4 then have place 2 in the arrays.
    with_beds.push_back(k);
    echo.append(integer(k, 2));
  }
  list_line(" INTERBED STORAGE IN LAYER(S) ", echo);
  ibs.IBLAYLIST.allocate(std::ptrdiff_t(with_beds.size()));
  std::copy(with_beds.begin(), with_beds.end(), ibs.IBLAYLIST.begin());
}

void read_beds(int unit, const GRIDDATA& grid, IBSDATA& ibs) {
  const std::ptrdiff_t layers = ibs.IBLAYLIST.size();
  ibs.PRECONH.allocate(grid.NCOLS, grid.NROWS, layers);
  ibs.IBELASTIC.allocate(grid.NCOLS, grid.NROWS, layers);
  ibs.IBVIRGIN.allocate(grid.NCOLS, grid.NROWS, layers);
  ibs.IBCOMPACT.allocate(grid.NCOLS, grid.NROWS, layers);
  ibs.terms.allocate(grid.NCOLS, grid.NROWS, layers);
  for (int s = 1; s <= layers; ++s) {
    // s is the place in the arrays, layer the number in the model. The file gives the four arrays
    // of one layer together, so the order of these calls is the order of the input.
    const int layer = ibs.IBLAYLIST(s);
    read_precise(ibs.PRECONH.slice(s), "   PRECONSOLIDATION HEAD", layer, unit);
    read_storage(ibs.IBELASTIC.slice(s), "ELASTIC INTERBED STORAGE", layer, unit);
    read_storage(ibs.IBVIRGIN.slice(s), " VIRGIN INTERBED STORAGE", layer, unit);
    read_precise(ibs.IBCOMPACT.slice(s), "     STARTING COMPACTION", layer, unit);
  }
  // This waits until the arrays of all layers are in, because it goes over all beds at once. A
  // preconsolidation head is the lowest head so far and cannot stand above the starting head.
  lower_to_heads(beds_of(ibs), grid, 1);
  SwappedStorages swapped;
  swapped.note(beds_of(ibs));
  swapped.warn();
}

void read_output_settings(int unit, IBSDATA& ibs) {
  const InputLine line = read_record(unit);
  int column = 1;
  // The order of this list is the order of the fields: three print formats, then three units.
  // IBCOMUNIT, the fifth, begins at column 41.
  for (int* setting : {&ibs.IBSUBFMT, &ibs.IBCOMFMT, &ibs.IBHCFMT, &ibs.IBSUBUNIT, &ibs.IBCOMUNIT,
                       &ibs.IBHCUNIT}) {
    *setting = integer_field(line, column, FIELD);
    column += FIELD;
  }
  list_line("0    SUBSIDENCE PRINT FORMAT IS NUMBER", integer(ibs.IBSUBFMT, 4));
  list_line("     COMPACTION PRINT FORMAT IS NUMBER", integer(ibs.IBCOMFMT, 4));
  list_line("  CRITICAL HEAD PRINT FORMAT IS NUMBER", integer(ibs.IBHCFMT, 4));
  if (ibs.IBSUBUNIT > 0) list_line("0    UNIT FOR SAVING SUBSIDENCE IS", integer(ibs.IBSUBUNIT, 4));
  if (ibs.IBCOMUNIT > 0) list_line("     UNIT FOR SAVING COMPACTION IS", integer(ibs.IBCOMUNIT, 4));
  if (ibs.IBHCUNIT > 0) list_line("  UNIT FOR SAVING CRITICAL HEAD IS", integer(ibs.IBHCUNIT, 4));
}

/// The records of the time steps follow. A file that one of them needs must be there from the
/// start.
void check_save_units(int unit, const GRIDDATA& grid, const IBSDATA& ibs) {
  // The place is kept because the check reads ahead through the records that the time steps will
  // need later.
  const RecordPlace place = text_input(unit).next_place();
  for (int period = 1; period <= grid.NPER; ++period)
    for (int step = 1; grid.SSFLAG(period) == 0 && step <= grid.NSTEPS(period); ++step)
      if (const auto line = read_record_if_any(unit)) {
        // The first three fields only ask for printing. The flags for saving begin with the
        // fourth, at column 31, in the same order as the pairs below.
        int column = 1 + 3 * FIELD;
        for (const auto& [save_unit, result] : {std::pair(ibs.IBSUBUNIT, "SUBSIDENCE OF IBS"),
                                                std::pair(ibs.IBCOMUNIT, "COMPACTION OF IBS"),
                                                std::pair(ibs.IBHCUNIT, "CRITICAL HEADS OF IBS")}) {
          if (integer_field(*line, column, FIELD) > 0) binary_output(save_unit, result);
          column += FIELD;
        }
      }
  // Without the way back, the first time step would look for its flags behind the records that
  // were just read.
  text_input(unit).go_to(place);
}

/// What the time step prints and saves of the three kinds of results.
struct StepOutput {
  LayerOutput subsidence, compaction, critical_head;
};

/// Reads the flags of the time step.
void read_flags(int unit, StepOutput& output) {
  const InputLine line = read_record(unit);
  list_line("0FLAGS FOR PRINTING AND STORING SUBSIDENCE, COMPACTION, AND CRITICAL HEAD:");
  list_line("   ISUBPR    ICOMPR    IHCPR     ISUBSV    ICOMSV    IHCSV   ");
  list_line(" ", dashes(60));
  std::string echo;
  int column = 1;
  for (bool* asked :
       {&output.subsidence.prints, &output.compaction.prints, &output.critical_head.prints,
        &output.subsidence.saves, &output.compaction.saves, &output.critical_head.saves}) {
    // The flag replaces whatever the caller had set, also when it is 0 or negative. The three
    // flags for printing come before the three for saving, and the list above must keep to that.
    const int flag = integer_field(line, column, FIELD);
    *asked = flag > 0;
    echo.append(integer(flag, column == 1 ? 6 : FIELD));
    column += FIELD;
  }
  list_line(echo);
}

}  // namespace

void GWF2IBS7AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  IBSDATA& ibs = create<IBSDATA>(GRIDNUM);
  const int unit = grid.unit_of(IBS);
  list_banner(unit);
  check_other_packages(grid);
  // The steps from here on follow the file from top to bottom. IBOCFLAG must be known before the
  // end of the file is reached, and the layer flags decide how many arrays read_beds takes.
  read_options(unit, ibs);
  read_layer_flags(unit, ibs, grid.NLAYS);
  read_beds(unit, grid, ibs);
  if (ibs.IBOCFLAG > 0) {
    read_output_settings(unit, ibs);
    check_save_units(unit, grid, ibs);
  }
}

void GWF2IBS7RP(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  if (KPERIOD > 1 && grid.SSFLAG(KPERIOD) != 0)
    stop_run(
        "INTERBED STORAGE INAPPROPRIATE FOR A STEADY-STATE\n"
        " STRESS PERIOD AFTER PERIOD 1 -- SIMULATION STOPPING.");
  if (!starts_after_steady_period(grid, KPERIOD)) return;
  const PromptBeds beds = beds_of(select<IBSDATA>(GRIDNUM));
  GuessedHeads guessed(GRIDNUM);
  // The guess is judged by the preconsolidation heads as they were, so this must come before
  // lower_to_heads changes them.
  guessed.note(beds);
  guessed.warn();
  lower_to_heads(beds, grid, KPERIOD);
}

void GWF2IBS7FORM(int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  if (grid.SSFLAG(KPERIOD) != 0) return;
  formulate(beds_of(select<IBSDATA>(GRIDNUM)), grid, select<BASDATA>(GRIDNUM).DELT);
  // The return above skips this in a steady period, where the beds have put nothing into the
  // equations.
  equations_have_changed();
}

Imbalance GWF2IBS7IMBALANCE(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  if (grid.SSFLAG(KPERIOD) != 0) return {};
  // The terms that the last GWF2IBS7FORM left in IBSDATA are needed here, so that call must have
  // come before.
  BedsAtRest rest(GRIDNUM);
  compare(beds_of(select<IBSDATA>(GRIDNUM)), grid, select<BASDATA>(GRIDNUM).DELT, rest);
  return rest.result();
}

void GWF2IBS7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  IBSDATA& ibs = select<IBSDATA>(GRIDNUM);
  FlowReport report("INTERBED STORAGE", std::max(ibs.IBCBCUNIT, 0), KSTEP, KPERIOD,
                    CompactForm::array);
  // In a steady period nothing is added, but the report is still saved and booked, so the budget
  // has this entry in every step.
  if (grid.SSFLAG(KPERIOD) == 0)
    finish_step(beds_of(ibs), grid, select<BASDATA>(GRIDNUM).DELT, report);
  report.save_array();
  report.book();
}

void GWF2IBS7OUTP(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const IBSDATA& ibs = select<IBSDATA>(GRIDNUM);
  // A steady step has no record in the file. Returning before read_flags keeps the records and the
  // transient steps together, just as check_save_units counts them.
  if (grid.SSFLAG(KPERIOD) != 0) return;
  const StepTime time = step_time(select<BASDATA>(GRIDNUM), KSTEP, KPERIOD);
  StepOutput output{{"      SUBSIDENCE", false, false, ibs.IBSUBFMT, ibs.IBSUBUNIT, time},
                    {"      COMPACTION", false, false, ibs.IBCOMFMT, ibs.IBCOMUNIT, time},
                    {"   CRITICAL HEAD", false, false, ibs.IBHCFMT, ibs.IBHCUNIT, time}};
  // Without flags from the file, subsidence is printed in the last step of each period and nothing
  // is saved. With IBOCFLAG above 0 the record decides instead and can also switch this printing
  // off.
  output.subsidence.prints = KSTEP == grid.NSTEPS(KPERIOD);
  if (ibs.IBOCFLAG > 0) read_flags(grid.unit_of(IBS), output);
  const SystemResults compaction = by_system(ibs.IBLAYLIST, ibs.IBCOMPACT);
  // Subsidence is the compaction of all layers together, so both results come from the same array.
  put_sum(output.subsidence, compaction);
  put_layer_sums(output.compaction, compaction);
  // A layer stands only once in IBLAYLIST, so each sum has a single member and no heads are added
  // to each other.
  put_layer_sums(output.critical_head, by_system(ibs.IBLAYLIST, ibs.PRECONH));
}
