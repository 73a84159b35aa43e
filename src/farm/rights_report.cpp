/*
 * Prints how water rights settle the canal diversions of farms. report_decision lets through
 * decisions that change a diversion noticeably, report_solutions those still held at the end of a
 * step. Both use put_decision, which writes a heading, a line of initial values and a line with
 * the outcome.
 */
#include "farm/rights_report.hpp"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "farm/farm_files.hpp"
#include "utilities/listing.hpp"

namespace {

void put_heading(int unit, const RightsDecision& d, int PERNUM, int STEPNUM) {
  put_line(unit);
  put_line(unit, " PRIOR APPROPRIATION FOR FARM: ", integer(d.farm, 7),
           ",   PERIOD: ", integer(PERNUM, 7), ",    STEP: ", integer(STEPNUM, 7));
  put_line(unit);
  put_line(unit, " FARM   HEAD-GATE     CANAL     RIVER");
  put_line(unit, blanks(12), "REACH   SEGMENT   SEGMENT");
  put_line(unit, integer(d.farm, 5), integer(d.gate, 12), integer(d.canal, 10),
           integer(d.river, 10));
  put_line(unit);
  put_line(unit, " |Budget at Point of Canal-Diversion from River:", blanks(10),
           "|Budget at Point of Farm Diversion from Canal:", blanks(11), "|");
  put_line(unit, " |(at downstream end of river reach)", blanks(22),
           "|(at upstream end of farm head-gate reach in canal)", blanks(6), "|");
  put_line(unit, " ", std::string(162, '.'));
  put_line(unit,
           " |    Qstr-in   Qstr-out   Qstr-min       ADIV       PDIV |   RDEL-req     Qcn-in    "
           "Qcn-out    Qcn-min   DELIVERY |            STAGE   RESULT");
  put_line(unit, " ", std::string(162, '.'));
}

void put_flows(int unit, const RightsDecision& d, double ADIV, double PDIV, double taken,
               double delivery, const std::string& stage) {
  // The width of 11 puts each number under its label in put_heading, so the two change together.
  const auto flow = [](double value) { return fixed(value, 11, 3); };
  put_line(unit, " |", flow(d.river_in), flow(d.river_out), flow(d.QSTRMIN), flow(ADIV), flow(PDIV),
           " |", flow(d.wanted + d.passed), flow(d.arriving), flow(d.arriving - taken),
           flow(d.passed), flow(delivery), " |  ", stage);
}

void put_decision(ZORDATA& zor, const RightsDecision& d, int PERNUM, int STEPNUM, bool is_last) {
  // The sign of IPRIORPR chooses the place, and is_wanted looks at its size alone.
  const int unit = zor.settings.IPRIORPR < 0 ? listing() : farm_output(zor, "PRIOR.OUT");
  const double there = d.arriving - d.passed;
  // With older rights downstream, what they need stays in the river: of 100 arriving and a QSTRMIN
  // of 30, ADIV is 70. Otherwise ADIV is what the reach loses: with 80 flowing out, 20.
  const bool has_older_rights = d.QSTRMIN > zor.settings.PCLOSE;
  const double ADIV = d.river_in - (has_older_rights ? d.QSTRMIN : d.river_out);
  put_heading(unit, d, PERNUM, STEPNUM);
  put_flows(unit, d, ADIV, d.asked, 0, there, " INITIAL VALUES");
  // A farm that wants 10 and takes 7 falls short by 3; above PCLOSE that is an exceedance. Before
  // the end of the step there is no such verdict.
  const char* const result = !is_last ? "EXIT & APPLY NEW PDIV RATES"
                             : d.wanted - d.taken > zor.settings.PCLOSE
                                 ? "EXCEEDANCE:  PDIV > ADIV"
                                 : "CONVERGENCE: (RDEL-Qin)<=PCLOSE";
  // Until the solution nothing counts as taken, so the canal's outflow equals its inflow and the
  // delivery is what the farm could have.
  put_flows(
      unit, d, ADIV, d.diverted, is_last ? d.taken : 0, is_last ? d.taken : there,
      (is_last ? "       SOLUTION   " : "  CUMULATE PDIV   ") + std::string(text(result, 31)));
  put_line(unit);
}

bool is_wanted(const ZORDATA& zor) { return std::abs(zor.settings.IPRIORPR) == 1; }

}  // namespace

void report_decision(ZORDATA& zor, const RightsDecision& decision, int PERNUM, int STEPNUM) {
  const double change = std::fabs(decision.diverted - decision.asked);
  // The larger bound counts, so a big diversion may change by more than PCLOSE without a report.
  if (is_wanted(zor) &&
      change > std::max(zor.settings.PCLOSE, Imbalance::AT_REST * decision.diverted))
    put_decision(zor, decision, PERNUM, STEPNUM, false);
}

void report_solutions(ZORDATA& zor, int KPERIOD, int KSTEP) {
  if (!is_wanted(zor)) return;
  // Farms without a decision are left out.
  for (const FarmWater& water : zor.farm_waters)
    if (water.decision) put_decision(zor, *water.decision, KPERIOD, KSTEP, true);
}
