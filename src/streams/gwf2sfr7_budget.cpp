// What the streams report of a time step: leakage, the flow out of every reach, the table of
// reaches, and the water in the soil beneath them.

#include <string>

#include "flow/flowdata.hpp"
#include "streams/gwf2sfr7_steps.hpp"
#include "utilities/budget_table.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"

namespace {

// --- The table of reaches ---

enum class TableForm { without_soil, with_soil, with_soil_and_head };

/// A file that gets the table.
struct ReachTable {
  // Unit number handed to put_line; tables_due may put the listing's own unit here, so the listing
  // and a separate file go through the same printing code.
  int unit;
  TableForm form;
};

// Writes the headings whose columns print_reach fills. The column order and widths are fixed in
// both places, so a change to one has to be made in the other, for every TableForm.
void print_heading(const ReachTable& table, int KSTEP, int KPERIOD) {
  const int unit = table.unit;
  put_line(unit, " ");
  for (int i = 0; i < 2; ++i) put_line(unit);
  put_line(unit, " STREAM LISTING     PERIOD ", integer(KPERIOD, 6), "   STEP ", integer(KSTEP, 8));
  put_line(unit);
  if (table.form == TableForm::without_soil) {
    put_line(unit,
             " LAYER ROW COL. STREAM  RCH.  FLOW INTO     FLOW TO   FLOW OUT OF   OVRLND.     "
             "DIRECT     STREAM       STREAM     STREAM     STREAM   STREAMBED  STREAMBED");
    put_line(unit, blanks(16),
             "SEG.NO.  NO.  STRM. RCH.    AQUIFER    STRM. RCH.    RUNOFF     "
             "PRECIP       ET          HEAD       DEPTH      WIDTH   CONDCTNC.   "
             "GRADIENT");
  } else {
    const bool with_head = table.form == TableForm::with_soil_and_head;
    put_line(unit,
             " LAYER ROW COL. STREAM  RCH.   FLOW INTO    STREAM     FLOW OUT OF   OVRLND.    "
             "DIRECT     STREAM      STREAM      STREAM     STREAM  STREAMBED   FLOW TO   "
             "CHNG. UNSAT. ",
             with_head ? "  GW " : "");
    put_line(unit, blanks(16),
             "SEG.NO.  NO.   STRM. RCH.    LOSS       STRM. RCH.   RUNOFF     "
             "PRECIP       ET         HEAD        DEPTH      WIDTH  CONDCTNC.   "
             "WAT. TAB.   STORAGE",
             with_head ? "     HEAD" : "");
  }
  put_line(unit);
}

// Takes the flows of the current sub-step from reach.now, whereas the saved records use
// reach.mean. The cell printed is aquifer_cell, which can differ from the cell the reach was
// entered with.
void print_reach(const GRIDDATA& grid, const ReachTable& table, const Reach& reach) {
  const Cell cell = grid.cell_at(reach.aquifer_cell);
  const ReachFlows& flows = reach.now;
  const auto value = [](double number) { return exponent(number, 10, 3); };
  std::string last;
  // The closing columns follow the form: the gradient without soil, otherwise recharge and storage
  // change, with the head added last for with_soil_and_head. This must agree with the titles
  // chosen in print_heading.
  if (table.form == TableForm::without_soil)
    last.append(value(reach.gradient(flows)));
  else
    last.append(value(reach.recharge)).append(" ").append(value(reach.storage_change));
  if (table.form == TableForm::with_soil_and_head) last.append(" ").append(value(reach.head));
  put_line(table.unit, " ", integer(cell.layer, 3), integer(cell.row, 5), integer(cell.column, 5),
           integer(reach.segment, 6), integer(reach.number, 6), "   ",
           exponent(flows.inflow, 11, 4), " ", exponent(flows.leakage, 11, 4), "  ",
           exponent(flows.outflow, 11, 4), " ", value(flows.runoff + reach.uzf_runoff), " ",
           value(flows.precipitation), " ", value(flows.evaporation), " ",
           exponent(flows.stage, 12, 5), " ", value(flows.depth), " ", value(flows.width), " ",
           value(flows.conductance), " ", last);
}

/// Without soil each sub-step has its lines.
void print_table(const GRIDDATA& grid, const SFRDATA& sfr, bool is_first, bool is_last,
                 const StepTime& time, const ReachTable& table) {
  // With soil there is one set of rows per time step, because recharge and storage change are
  // worked out by finish_soil in the last sub-step and would be out of date before it.
  const bool every_step = table.form == TableForm::without_soil;
  // The heading comes once per time step, just before the first rows. With 4 sub-steps, the form
  // without soil prints it in sub-step 1 and rows in all four; the forms with soil print heading
  // and rows in sub-step 4.
  if (every_step ? is_first : is_last) print_heading(table, time.KSTEP, time.KPERIOD);
  if (every_step || is_last)
    for (const Reach& reach : sfr.reaches) print_reach(grid, table, reach);
}

/// The table goes to the listing, to a file of its own, or to both.
std::vector<ReachTable> tables_due(const SFRDATA& sfr) {
  std::vector<ReachTable> tables;
  // An empty result means that no table is printed in this time step; the loop over the tables in
  // SFR7BD then does nothing.
  if (current<BASDATA>().ICBCFL == 0 || sfr.IFLOWPRT > 0) return tables;
  const TableForm form = sfr.UZACTIVE == 0 ? TableForm::without_soil : TableForm::with_soil;
  if (sfr.SFRCBUNIT == -1) tables.push_back({listing(), form});
  if (sfr.SFROUTUNIT <= 0) return tables;
  // The head column is kept for a file of its own; a soil table that goes to the listing has the
  // narrower form.
  const bool with_head = sfr.UZACTIVE != 0 && sfr.SFROUTUNIT != listing();
  tables.push_back({sfr.SFROUTUNIT, with_head ? TableForm::with_soil_and_head : form});
  return tables;
}

// --- Soil ---

/// Ends the time step for the soil beneath the streams and adds up its budget. Beneath an inactive
/// cell the water stays where it is.
void finish_soil(SFRDATA& sfr, bool is_steady, double DELT) {
  SoilBudget& budget = sfr.soil_budget;
  // The rates belong to one time step and start again from zero, while the volumes keep adding up
  // over the run.
  budget.loss.rate = budget.storage.rate = budget.recharge.rate = 0;
  for (int r = 1; r <= sfr.NSTRM; ++r) {
    if (!has_soil(sfr, r)) continue;
    Reach& reach = sfr.reach(r);
    // Cleared before the test for exchange, so that a reach over an inactive cell reports zero
    // instead of the values of an earlier step.
    reach.recharge = reach.storage_change = 0;
    if (!reach.exchanges) continue;
    // A steady period has no passage of time to follow, so the soil is filled by fill_soil, which
    // gets no DELT; otherwise pass_soil moves the water through it over the whole step.
    if (is_steady)
      fill_soil(sfr, r);
    else
      pass_soil(sfr, r, DELT);
    budget.loss.rate += reach.seepage();
    budget.storage.rate += reach.storage_change;
    budget.recharge.rate += reach.recharge;
  }
  // Turns rates into volumes once all reaches are summed: a rate of 2 over a DELT of 5 adds 10 to
  // the volume.
  for (SoilBudget::Entry* const entry : {&budget.loss, &budget.storage, &budget.recharge})
    entry->volume += entry->rate * DELT;
}

// Stream loss counts as inflow to the soil and recharge as outflow, while the storage change goes
// to one side or the other by its sign.
void print_soil_budget(const SoilBudget& budget, int KSTEP, int KPERIOD) {
  list_line("1");
  list_line("  VOLUMETRIC BUDGET FOR UNSATURATED ZONE BENEATH STREAMS AT END OF TIME STEP",
            integer(KSTEP, 4), " STRESS PERIOD", integer(KPERIOD, 4));
  list_line("  ", dashes(96));
  list_line(" ");
  list_line("    CUMULATIVE VOLUMES", blanks(13), "L**3    RATES FOR THIS TIME STEP", blanks(9),
            "L**3/T");
  list_line("    ", dashes(18), blanks(21), dashes(24));
  list_line();
  const auto print = [](const char* label, const SoilBudget::Entry& entry) {
    list_line("   ", label, " =", budget_value(entry.volume), "     ", label, " =",
              budget_value(entry.rate));
  };
  print("      STREAM LOSS", budget.loss);
  print("CHANGE IN STORAGE", budget.storage);
  print("   RECHARGE TO GW", budget.recharge);
  // A falling storage gives water up and so counts as inflow. With loss 5, storage change -2 and
  // recharge 7, the total in is 5 + 2 = 7 and the total out is 7 + 0 = 7. The member pointer picks
  // volume or rate, so each is judged by its own sign.
  const auto released = [&](double SoilBudget::Entry::*value) {
    return std::max(-(budget.storage.*value), 0.0);
  };
  const auto kept = [&](double SoilBudget::Entry::*value) {
    return std::max(budget.storage.*value, 0.0);
  };
  const BudgetTotal in{budget.loss.volume + released(&SoilBudget::Entry::volume),
                       budget.loss.rate + released(&SoilBudget::Entry::rate)};
  const BudgetTotal out{budget.recharge.volume + kept(&SoilBudget::Entry::volume),
                        budget.recharge.rate + kept(&SoilBudget::Entry::rate)};
  list_total("TOTAL IN =", 12, 14, in);
  list_total("TOTAL OUT =", 11, 13, out);
  list_discrepancy(in, out);
}

// --- Records ---

/// What enters the aquifer beneath a reach.
double flow_to_aquifer(const SFRDATA& sfr, int r, bool is_steady) {
  const Reach& reach = sfr.reach(r);
  // Without soil, or in a steady period, the leakage through the streambed reaches the aquifer
  // within the same step.
  if (is_steady || !has_soil(sfr, r)) return reach.mean.leakage;
  // With soil, the aquifer gets the recharge that leaves the soil column. Leakage is added unless
  // the reach seeps, since seeping water has entered the soil and would be counted twice. With
  // recharge 3 and leakage 2, a seeping reach gives 3, another 5.
  return reach.recharge + (reach.seeps ? 0 : reach.mean.leakage);
}

// Needs the recharge set by finish_soil and the mean leakage of the finished run, so it has to
// follow run_streams. Flows are entered under aquifer_cell, the cell that exchanges water with the
// reach.
void report_leakage(const SFRDATA& sfr, bool is_steady, int KSTEP, int KPERIOD) {
  FlowReport report("  STREAM LEAKAGE", sfr.SFRCBUNIT, KSTEP, KPERIOD);
  report.begin_plain_list(sfr.NSTRM);
  for (int r = 1; r <= sfr.NSTRM; ++r) {
    const double flow = flow_to_aquifer(sfr, r, is_steady);
    report.add(sfr.reach(r).aquifer_cell, flow);
    report.add_entry(sfr.reach(r).aquifer_cell, flow);
  }
  report.save_array();
  report.book();
}

void report_outflow(const SFRDATA& sfr, int KSTEP, int KPERIOD) {
  // The sign of SFROUTUNIT chooses the output: a positive unit gets the table of reaches, a
  // negative one these records. With -45 the flows go to unit 45.
  if (sfr.SFROUTUNIT >= 0) return;
  FlowReport report("STREAMFLOW OUT  ", -sfr.SFROUTUNIT, KSTEP, KPERIOD);
  report.begin_plain_list(sfr.NSTRM);
  for (const Reach& reach : sfr.reaches) {
    // Outflow is filed under the reach's own cell, not aquifer_cell, because it is flow along the
    // channel. Unlike leakage it is not booked.
    report.add_to_array(reach.cell, reach.mean.outflow);
    report.add_entry(reach.cell, reach.mean.outflow);
  }
  report.save_array();
}

}  // namespace

void SFR7BD(int KSTEP, int KPERIOD, const LakesForStreams& lakes,
            const AfterSubStep& after_sub_step, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BASDATA& bas = select<BASDATA>(GRIDNUM);
  SFRDATA& sfr = select<SFRDATA>(GRIDNUM);
  const bool is_steady = grid.SSFLAG(KPERIOD) != 0;
  // Both ways of asking for leakage count here, -1 for the listing and a positive unit for a file,
  // but nothing is due when ICBCFL is zero.
  const bool leakage_is_due = bas.ICBCFL != 0 && (sfr.SFRCBUNIT == -1 || sfr.SFRCBUNIT > 0);
  const double DELT = double(bas.DELT);
  const StepTime time = step_time(bas, KSTEP, KPERIOD);
  const std::vector<ReachTable> tables = tables_due(sfr);
  // Without a flow package nothing is formulated; the streams run over the heads as they are.
  if (flow_data() == nullptr) run_streams(PassAim::formulate, KPERIOD, lakes, {});
  // The callback runs in each sub-step. The soil has to be finished before the tables are printed,
  // as they show its recharge and storage change.
  run_streams(PassAim::budget, KPERIOD, lakes, [&](int step, int steps) {
    if (step == steps && sfr.UZACTIVE != 0) finish_soil(sfr, is_steady, DELT);
    for (const ReachTable& table : tables)
      print_table(grid, sfr, step == 1, step == steps, time, table);
    // Passes the time at the end of the sub-step. With TOTTIME 100, DELT 10 and 4 sub-steps, the
    // first gives 92.5 and the last 100. DELT is a double and comes first in the product, so no
    // integer division cuts the fraction off.
    if (after_sub_step) after_sub_step(bas.TOTTIME - DELT + DELT * step / steps, leakage_is_due);
  });
  // Makes the water routed in this step the starting storage of the next. It waits until the
  // budget run is over, because every pass within the step has to start from the same stored
  // water.
  sfr.stored = sfr.routed;
  if (leakage_is_due && sfr.IFLOWPRT <= 0)
    for (int i = 0; i < 3; ++i) list_line();
  // The soil budget is also printed when ICBCFL is zero, provided SFRCBUNIT is -1 and the overall
  // budget is being printed.
  if (sfr.UZACTIVE != 0 && (leakage_is_due || (sfr.SFRCBUNIT == -1 && bas.IBUDPRINT > 0)))
    print_soil_budget(sfr.soil_budget, KSTEP, KPERIOD);
  report_leakage(sfr, is_steady, KSTEP, KPERIOD);
  report_outflow(sfr, KSTEP, KPERIOD);
}
