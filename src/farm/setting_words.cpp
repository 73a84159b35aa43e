// What the codes of the farm settings mean, in the words of the listing.

#include <string_view>
#include <vector>

#include "farm/settings.hpp"
#include "utilities/listing.hpp"

namespace {

using Text = std::string_view;

// The lines that belong to one code of one setting. The setting is a pointer to an int member that
// serves as a key: it is compared and never followed, so words can be looked up without a
// FarmSettings. The lines are views that own no text, so an entry should hold string literals or
// the constants below, which last as long as the program. The entries of the table rely on the
// order of these fields.
struct Words {
  int FarmSettings::*setting;
  int code;
  std::vector<Text> lines;  ///< "#" stands for a number or a word
};

// --- Lines that several settings share ---

constexpr Text SAVE_BUDGET =
    "     \"SAVE BUDGET\" IS SPECIFIED (USING WORDS), OR ICBCFL IS NOT 0 (USING NUMERIC CODES)";
// Ends in "LIST =", so the next line of an entry has to be the list of fields.
constexpr Text SAVE_BUDGET_LIST =
    "     \"SAVE BUDGET\" IS SPECIFIED (USING WORDS), OR ICBCFL IS NOT 0 (USING NUMERIC CODES).  "
    "LIST =";
// Breaks off in a sentence that SAVE_BUDGET completes, so the two stand together and in this
// order.
constexpr Text IN_CONTROL = "     FOR TIME STEPS, FOR WHICH IN OUTPUT CONTROL";
// Differs from IN_CONTROL in one letter, which the listing shows: exchanging the two changes what
// is printed. It too needs SAVE_BUDGET after it.
constexpr Text IN_CONTOL = "     FOR TIME STEPS, FOR WHICH IN OUTPUT CONTOL";
// The "#" takes the number of the unit. The entry then has to say which time steps are saved, by
// BUDGET_IN_CONTOL or BUDGET_OF_ALL_STEPS.
constexpr Text BINARY = "     WILL BE SAVED AS BINARY FILE ON UNIT#";

// One element of an entry that prints as three lines, because the breaks are part of the text. The
// arrows are spaced to fit the line above them: the second one begins under TFDR-FIN, at the 42nd
// character of both lines. Renaming a field before it means moving the arrows.
constexpr Text DEMAND_AND_SUPPLY =
    "     (PER,TSTP,TIME,FID,OFE,\n"
    "      TFDR-INI,NR-SWD-INI,R-SWD-INI,QREQ,TFDR-FIN,NR-SWD-FIN,R-SWD-FIN,QREQ,Q,DEF-FLAG)\n"
    "     (<-- BEFORE DEFICIENCY SCENARIO --> <--       AFTER DEFICIENCY SCENARIO       -->)";
// Goes with the odd codes of IFBUDPR. The order is that of one record: 4 fields for time and farm,
// then 12 rates and 12 volumes, each of these made of 5 fields in, 5 out and 2 for the error,
// which makes 28. Readers of the saved file go by this text, so it has to change with the records.
constexpr Text COMPACT_BUDGET =
    "      LIST = (PER,TSTP,TIME,FID;\n"
    "      RATES INTO FARM: Q-p-in, Q-sw-in, Q-gw-in, Q-ext-in, Q-tot-in,\n"
    "      RATES OUT OF FARM: Q-et-out,Q-ineff-out, Q-sw-out, Q-gw-out, Q-tot-out,\n"
    "      RATE BUDGET ERROR: Q-in-minus-out, Q-Discrepancy [%];\n"
    "      CUMULATIVE VOLUMES INTO FARM: V-p-in, V-sw-in, V-gw-in, V-ext-in, V-tot-in,\n"
    "      CUMULATIVE VOLUMUES OUT OF FARM: V-et-out,V-ineff-out, V-sw-out, V-gw-out, V-tot-out,\n"
    "      VOLUMETRIC BUDGET ERROR: V-in-minus-out, V-Discrepancy [%])";
// Goes with the even codes of IFBUDPR. Here the rates and the volumes have 9 fields in, 13 out and
// 2 for the error, so that a record has 4 + 24 + 24 = 52 fields. Rates and volumes are listed in
// the same order, and a field added to one belongs in the other too.
constexpr Text DETAILED_BUDGET =
    "      LIST = (PER,TSTP,TIME,FID;\n"
    "      RATES INTO FARM: Q-p-in, Q-nrd-in, Q-srd-in, Q-rd-in, Q-wells-in, Q-egw-in, Q-tgw-in, "
    "Q-ext-in, Q-tot-in,\n"
    "      RATES OUT OF FARM: Q-ei-out, Q-ep-out, Q-egw-out, Q-ti-out, Q-tp-out, Q-tgw-out "
    "Q-run-out, Q-dp-out, Q-nrd-out, Q-srd-out, Q-rd-out, Q-wells-out, Q-tot-out,\n"
    "      RATE BUDGET ERROR: Q-in-minus-out, Q-Discrepancy [%];\n"
    "      CUMULATIVE VOLUMES INTO FARM: V-p-in, V-nrd-in, V-srd-in, V-rd-in, V-wells-in, "
    "V-egw-in, V-tgw-in, V-ext-in, V-tot-in,\n"
    "      CUMULATIVE VOLUMES OUT OF FARM: V-ei-out, V-ep-out, V-egw-out, V-ti-out, V-tp-out, "
    "V-tgw-out V-run-out, V-dp-out, V-nrd-out, V-srd-out, V-rd-out, V-wells-out, V-tot-out,\n"
    "      VOLUMETRIC BUDGET ERROR: Q-in-minus-out, Q-Discrepancy [%])";

// The codes of IEFFBEH combine two choices: 2 is added when the delivery stays instead of the
// efficiency, and 1 when the reset comes with each time step instead of each stress period. Code 3
// is 2 + 1 and so joins DELIVERY_STAYS with RESET_BY_STEP, while code 0 joins EFFICIENCY_STAYS
// with RESET_BY_PERIOD.
constexpr Text EFFICIENCY_STAYS =
    "                        EFFICIENCY DOES NOT VARY WITH CHANGING GROUNDWATER LEVEL, BUT\n"
    "                        DELIVERY MAY VARY WITH CHANGING GROUNDWATER LEVEL";
constexpr Text DELIVERY_STAYS =
    "                        EFFICIENCY VARIES WITH CHANGING GROUNDWATER LEVEL, BUT\n"
    "                        DELIVERY DOES NOT VARY WITH CHANGING GROUNDWATER LEVEL";
constexpr Text RESET_BY_PERIOD =
    "                        EFF. RESET TO SPEC. EFF. AT BEG. OF EACH STRESS PER.";
constexpr Text RESET_BY_STEP =
    "                        EFF. RESET TO SPEC. EFF. AT BEG. OF EACH TIME STEP";

// Headings such as this one end in a colon and come first in an entry; the lines after them are
// indented further. IRDFL 1 has a heading of its own, since it speaks of all farms.
constexpr Text SUPPLIED_BY = "   FARM DELIVERY REQUIREMENT SUPPLIED BY:";
constexpr Text RETURNED_BY = "   FARM RUNOFF RETURNED TO STREAM-NETWORK BY:";
constexpr Text WELL_RATES = "   FARM WELL FLOW RATES:";
// Heads the codes of IFNRCHPR that give a value for each cell: -1, 1, 4 and 6. Those that give one
// rate for each farm, 2, 3 and 5, take RECHARGE_OF_FARMS instead.
constexpr Text NET_RECHARGE = "   FARM NET RECHARGE FLOW RATES:";
constexpr Text RECHARGE_OF_FARMS = "   CUMULATIVE FARM NET RECHARGE FLOW RATES FOR EACH FARM:";
constexpr Text DEMAND_RATES = "   FARM DEMAND & SUPPLY FLOW RATES:";
// Belongs to the codes of IFDSPR above 0, which save to files. Those below 0 print to the listing
// and have no initial rates. The sentence stays open, so the next line has to say where the list
// goes.
constexpr Text INITIAL_AND_FINAL =
    "     A LIST OF INITIAL DEMAND & SUPPLY FLOW RATES, AND OF\n"
    "     FINAL DEMAND AND SUPPLY FLOW RATES AFTER THE APPLICATION OF A DEFICIENCY SCENARIO";
// Closes the codes -1 and -2 of IFDSPR. Code -3 prints two different lists, A and B, and therefore
// spells out the fields of both itself.
constexpr Text FINAL_FIELDS = "     LIST = (FID, OFE, TFDR, NR-SWD, R-SWD, QREQ, Q, [COMMENTS])";
constexpr Text COMPACT = "   COMPACT  FARM BUDGET:";
constexpr Text DETAILED = "   DETAILED FARM BUDGET:";
// Used where a budget goes to a binary file, the codes 3 to 6 of IFBUDPR. The codes 1 and 2 write
// ASCII files for all time steps and take BUDGET_RATES_OF_STEPS.
constexpr Text BUDGET_RATES =
    "     A LIST OF VOLUMETRIC FLOW RATES [L^3/T], AND OF CUMULATIVE VOLUMES [L^3] ";
constexpr Text BUDGET_RATES_OF_STEPS =
    "     A LIST OF VOLUMETRIC FLOW RATES FOR ANY TIME STEP [L^3/T], AND OF CUMULATIVE VOLUMES "
    "[L^3] ";
// Already contains the condition on "SAVE BUDGET", so SAVE_BUDGET must not follow it, unlike after
// IN_CONTOL.
constexpr Text BUDGET_IN_CONTOL =
    "      FOR TIME STEPS, FOR WHICH IN OUTPUT CONTOL\n"
    "      \"SAVE BUDGET\" IS SPECIFIED (USING WORDS), OR ICBCFL IS NOT 0 (USING NUMERIC CODES).";
constexpr Text BUDGET_OF_ALL_STEPS = "      FOR ALL TIME STEPS.";
// The codes of IROUTPR below this heading agree with report_unit in routing.cpp: below 0 the
// report goes to the listing, above 0 to ROUT.OUT, and 2 with either sign means the first period
// only. A change to one needs a change to the other.
constexpr Text ROUTING = "   ROUTING INFOMATION:";
// The codes of IOPTPR come in pairs: the same number gives the same content, printed to the
// listing when it is negative and saved to ACR_OPT.OUT when it is positive.
constexpr Text ACREAGE = "   ACREAGE OPTIMIZATION:";
constexpr Text CONSTRAINTS = "     ORIGINAL & OPTIMIZED FLOW RATES OF RESOURCE CONSTRAINTS";
// For the codes 3 and -3, which add the list of cell fractions. The "AND" at its end needs that
// line after it; the codes 2 and -2 stop at the constraints and take CONSTRAINTS.
constexpr Text CONSTRAINTS_AND =
    "     ORIGINAL & OPTIMIZED FLOW RATES OF RESOURCE CONSTRAINTS; AND";
// Has no full stop because ACREAGE_FIELDS goes on from it. Where the entry ends here,
// ANY_FARM_POINT is used.
constexpr Text ANY_FARM = "     FOR ANY FARM & ITERATION THAT ARE SUBJECT TO OPTIMIZATION";
constexpr Text ANY_FARM_POINT = "     FOR ANY FARM & ITERATION THAT ARE SUBJECT TO OPTIMIZATION.";
// The two lines are to be read as fractions, with the upper names over the lower ones. The first
// is a share of A-tot-max and the other three are shares of A-tot-opt. With A-tot-max 100,
// A-tot-opt 80 and A-gw-opt 20, the first two values are 0.8 and 0.25. The blanks hold the names
// above each other.
constexpr Text ACREAGE_FIELDS =
    "     LIST= (               A-tot-opt/ A-gw-opt/  A-sw-opt/  A-nr-opt/\n"
    "            Row  Col  CID  A-tot-max  A-tot-opt  A-tot-opt  A-tot-opt)";
// Ends in "AND": both codes of IPRIORPR continue with the budget at the farm's own diversion and
// say where the two go.
constexpr Text RIGHTS =
    "   PRIOR APPROPRATION:\n"
    "     A BUDGET AT THE POINT OF A CANAL-DIVERSION FROM THE RIVER, AND";

// --- All codes ---

const std::vector<Words>& all_words() {
  using S = FarmSettings;
  // Built at the first call and kept, so that the vectors are not made anew for each setting
  // printed. A code without an entry prints nothing, as with 0 for IFWELLPR or IFBUDPR. Lines
  // print in the order given, and many are parts of one sentence, so they cannot be moved singly.
  // A "#" belongs only where the caller has something to insert, and at most once in a line,
  // because a second one would be printed as it is.
  static const std::vector<Words> WORDS = {
      {&S::IEFFBEH, 0, {EFFICIENCY_STAYS, RESET_BY_PERIOD}},
      {&S::IEFFBEH, 1, {EFFICIENCY_STAYS, RESET_BY_STEP}},
      {&S::IEFFBEH, 2, {DELIVERY_STAYS, RESET_BY_PERIOD}},
      {&S::IEFFBEH, 3, {DELIVERY_STAYS, RESET_BY_STEP}},

      {&S::IDEFFL,
       fallow_some_crops,
       {"   IF SUPPLY < DEMAND: DEFICIT IRRIGATION (WITH WATER STACKING)"}},
      {&S::IDEFFL, irrigate_less, {"   IF SUPPLY < DEMAND: DEFICIT IRRIGATION"}},
      {&S::IDEFFL,
       buy_from_outside,
       {"   NO DEFICIENCY SCENARIO APPLIED (ZERO SCENARIO)",
        "     ASSUMPTION FOR DEFICIENCY CASE: SUPPLY = DEMAND, I.E.",
        "     SUPPLY SUFFICIENTLY SUPPLEMENTED FROM OUTSIDE MODELING DOMAIN"}},
      {&S::IDEFFL, best_acreage, {"   IF SUPPLY < DEMAND: OPTIMIZE ACREAGE"}},
      {&S::IDEFFL,
       best_acreage_with_pool,
       {"   IF SUPPLY < DEMAND: OPTIMIZE ACREAGE (WITH CONSERVATION POOL)"}},
      {&S::IDEFFL, always_best_acreage, {"   OPTIMIZE ACREAGE"}},
      {&S::IDEFFL, always_best_acreage_with_pool, {"   OPTIMIZE ACREAGE (WITH CONSERVATION POOL)"}},

      {&S::INONIRRSP,
       -1,
       {"   NO NON-IRRIGATION-SEASON HAS BEEN SELECTED, BUT CROP TYPE CHANGES TEMPORALLY & "
        "SPATIALLY AT EVERY STRESS PERIOD"}},
      {&S::INONIRRSP, 0, {"   NO NON-IRRIGATION-SEASON HAS BEEN SELECTED"}},
      {&S::INONIRRSP, 1, {"   NON-IRRIGATION-SEASON = STRESS PERIOD #"}},

      {&S::ICROPCU,
       0,
       {"", " CONSUMPTIVE USE CONCEPT 1: Tgw-act-max < Tc-act-max < Tpot",
        "   (REDUCTION OF ACTUAL TRANSPIRATION ~ RED. OF ROOT ZONE BY ZONES OF WILTING & ANOXIA",
        "    APPROXIMATED BY CROP- & SOIL-TYPE SPECIFIC ANALYTICAL SOLUTION)"}},
      {&S::ICROPCU, 1, {"", " CONSUMPTIVE USE CONCEPT 2: Tgw-act-max = Tc-act-max = Tpot"}},

      {&S::INONRDFL, 0, {"   NO NON-ROUTED SURFACE-WATER DELIVERIES EXIST"}},
      {&S::INONRDFL,
       1,
       {SUPPLIED_BY, "     NON-ROUTED SURFACE-WATER DELIVERIES (FIRST PRIORITY).",
        "     MAXIMUM NUMBER OF NON-ROUTED DELIVERY TYPES = #"}},
      {&S::ISRDFL, 0, {"   NO SEMI-ROUTED SURFACE-WATER DELIVERIES EXIST"}},
      {&S::ISRDFL, 1, {SUPPLIED_BY, "     SEMI-ROUTED SURFACE-WATER DELIVERIES (# PRIORITY)."}},
      {&S::IRDFL, 0, {"   NO ROUTED SURFACE-WATER DELIVERY EXISTS"}},
      {&S::IRDFL,
       1,
       {"   FARM DELIVERY REQUIREMENT SUPPLIED TO ALL FARMS:",
        "     BY FULLY ROUTED SURFACE-WATER DELIVERIES (# PRIORITY)."}},
      {&S::IRDFL,
       2,
       {SUPPLIED_BY, "     FULLY ROUTED SURFACE-WATER DELIVERIES (# PRIORITY).",
        "     TO FARMS WITHOUT SPECIFIED SEMI-ROUTED DIVERSION LOCATIONS"}},
      {&S::ISRRFL, 0, {"   NO SEMI-ROUTED RUNOFF-RETURNFLOW EXISTS"}},
      {&S::ISRRFL,
       1,
       {RETURNED_BY, "     SEMI-ROUTED SURFACE-WATER RETURNFLOW",
        "     (NON-ROUTED TO & ROUTED FROM SPECIFIED REACH THAT IS OUTSIDE THE FARM)"}},
      {&S::IRRFL, 0, {"   NO ROUTED RUNOFF-RETURNFLOW EXISTS", "   (SFR PACKAGE NOT USED)"}},
      {&S::IRRFL, 1, {RETURNED_BY, "     FULLY ROUTED SURFACE-WATER RETURNFLOW FROM ALL FARMS"}},
      {&S::IRRFL,
       2,
       {RETURNED_BY, "     FULLY ROUTED SURFACE-WATER RETURNFLOW",
        "     FROM FARMS WITHOUT SPECIFIED SEMI-ROUTED RETURNFLOW LOCATIONS"}},
      {&S::IALLOT, equal_height, {"   EQUAL APPROPRIATION ALLOTMENT HEIGHT SELECTED"}},
      {&S::IALLOT,
       rights_with_calls,
       {"   PRIOR APPROPRIATION SELECTED; FLOW RESIDUAL = #",
        "   WATER RIGHTS CALLS ARE READ FOR EACH STRESS PERIOD."}},
      {&S::IALLOT, rights, {"   PRIOR APPROPRIATION SELECTED; FLOW RESIDUAL = #"}},

      // Where budgets are saved with compact or full records, the codes go on with those.
      {&S::IFWELLPR,
       -1,
       {WELL_RATES,
        "     A LIST (FARM-WELL ID, FARM ID, LAY, ROW, COL, RATE) IS PRINTED TO LIST FILE",
        IN_CONTROL, SAVE_BUDGET}},
      {&S::IFWELLPR,
       1,
       {WELL_RATES, "     A LIST (FARM-WELL ID, FARM ID, LAY, ROW, COL, RATE) IS SAVED ",
        "     ON ASCII FILE \"FWELLS.OUT\" FOR ALL TIME STEPS"}},
      {&S::IFWELLPR,
       2,
       {WELL_RATES, "     A LIST (NODE, RATE) WILL BE SAVED AS BINARY FILE ON UNIT#", IN_CONTOL,
        SAVE_BUDGET}},
      {&S::IFWELLPR,
       3,
       {WELL_RATES, "     A CELL-BY-CELL 2D-ARRAY WILL BE SAVED AS BINARY FILE ON UNIT#", IN_CONTOL,
        SAVE_BUDGET}},

      {&S::IFNRCHPR,
       -1,
       {NET_RECHARGE, "     A CELL-BY-CELL 2D-ARRAY IS PRINTED TO LIST FILE", IN_CONTROL,
        SAVE_BUDGET}},
      {&S::IFNRCHPR,
       1,
       {NET_RECHARGE, "     A CELL-BY-CELL 2D-ARRAY IS SAVED ON ASCII FILE \"FNRCH_ARRAY.OUT\"",
        "     FOR ALL TIME STEPS"}},
      {&S::IFNRCHPR,
       2,
       {RECHARGE_OF_FARMS, "     A LIST (PER, TSTP, TIME, FARM ID, RATE) WILL BE SAVED AS",
        "     ASCII FILE \"FNRCH_LIST.OUT\" FOR ALL TIME STPES"}},
      {&S::IFNRCHPR,
       3,
       {RECHARGE_OF_FARMS, "     A LIST (PER, TSTP, TIME, FARM ID, RATE) WILL BE SAVED AS",
        "     BINARY FILE \"FNRCH_LIST_BIN.OUT\" FOR ALL TIME STEPS"}},
      {&S::IFNRCHPR,
       4,
       {NET_RECHARGE, "     A CELL-BY-CELL 2D-ARRAY WILL BE SAVED AS BINARY FILE ON UNIT#",
        IN_CONTOL, SAVE_BUDGET}},
      {&S::IFNRCHPR,
       5,
       {RECHARGE_OF_FARMS, "     A LIST (FARM ID, RATE) WILL BE SAVED AS BINARY FILE ON UNIT#",
        IN_CONTOL, SAVE_BUDGET}},
      {&S::IFNRCHPR,
       6,
       {NET_RECHARGE, "     A 2D INTEGER-ARRAY OF EACH CELLS UPPERMOST ACTIVE LAYER, AND",
        "     A 2D REAL-ARRAY OF EACH CELLS NET RECHARGE RATE ",
        "     WILL BE SAVED AS BINARY FILE ON UNIT# FOR TIME STEPS, FOR WHICH IN OUTPUT CONTOL",
        SAVE_BUDGET}},

      {&S::IFDSPR,
       -3,
       {DEMAND_RATES, "     A LIST(A) OF CURRENT DEMAND & SUPPLY FLOW RATES",
        "        WILL BE PRINTED TO THE LIST FILE AT EACH ITERATION:",
        "        LIST(A) = (FID, OFE, TFDR, NR-SWD, R-SWD, QREQ);",
        "     A LIST(B) OF FINAL DEMAND AND SUPPLY FLOW RATES",
        "        WILL BE PRINTED TO THE LIST FILE FOR EACH TIME STEP:",
        "        LIST(B) = (FID, OFE, TFDR, NR-SWD, R-SWD, QREQ, Q, [COMMENTS])"}},
      {&S::IFDSPR,
       -2,
       {DEMAND_RATES, "     A LIST OF FINAL DEMAND AND SUPPLY FLOW RATES",
        "     WILL BE PRINTED TO THE LIST FILE FOR EACH TIME STEP:", FINAL_FIELDS}},
      {&S::IFDSPR,
       -1,
       {DEMAND_RATES,
        "     A LIST OF FINAL DEMAND AND SUPPLY FLOW RATES WILL BE PRINTED TO THE LIST FILE",
        IN_CONTOL, SAVE_BUDGET, FINAL_FIELDS}},
      {&S::IFDSPR,
       1,
       {DEMAND_RATES, INITIAL_AND_FINAL,
        "     WILL BE SAVED ON ASCII-FILE \"FDS.OUT\" FOR ALL TIME STEPS.  LIST =",
        DEMAND_AND_SUPPLY}},
      {&S::IFDSPR,
       2,
       {DEMAND_RATES, INITIAL_AND_FINAL,
        "     WILL BE SAVED AS BINARY FILE ON UNIT# FOR TIME STEPS, FOR WHICH IN OUTPUT CONTOL",
        SAVE_BUDGET_LIST, DEMAND_AND_SUPPLY}},
      {&S::IFDSPR,
       3,
       {DEMAND_RATES, INITIAL_AND_FINAL,
        "     WILL BE SAVED AS BINARY FILE ON UNIT# FOR ALL TIME STEPS.  LIST =",
        DEMAND_AND_SUPPLY}},

      {&S::IFBUDPR,
       1,
       {COMPACT, BUDGET_RATES_OF_STEPS,
        "     WILL BE SAVED ON ASCII-FILE \"FB_COMPACT.OUT\" FOR ALL TIME STEPS.", COMPACT_BUDGET}},
      {&S::IFBUDPR,
       2,
       {DETAILED, BUDGET_RATES_OF_STEPS,
        "     WILL BE SAVED ON ASCII-FILE \"FB_DETAILS.OUT\" FOR ALL TIME STEPS.",
        DETAILED_BUDGET}},
      {&S::IFBUDPR, 3, {COMPACT, BUDGET_RATES, BINARY, BUDGET_IN_CONTOL, COMPACT_BUDGET}},
      {&S::IFBUDPR, 4, {DETAILED, BUDGET_RATES, BINARY, BUDGET_IN_CONTOL, DETAILED_BUDGET}},
      {&S::IFBUDPR, 5, {COMPACT, BUDGET_RATES, BINARY, BUDGET_OF_ALL_STEPS, COMPACT_BUDGET}},
      {&S::IFBUDPR, 6, {DETAILED, BUDGET_RATES, BINARY, BUDGET_OF_ALL_STEPS, DETAILED_BUDGET}},

      {&S::IROUTPR, -2, {ROUTING, "     WRITTEN TO LISTING FILE FOR THE FIRST STRESS PERIOD ONLY"}},
      {&S::IROUTPR, -1, {ROUTING, "     WRITTEN TO LISTING FILE FOR EVERY STRESS PERIOD"}},
      {&S::IROUTPR, 0, {ROUTING, "     NOT WRITTEN "}},
      {&S::IROUTPR,
       1,
       {ROUTING, "     WRITTEN TO ASCII FILE \"ROUT.OUT\" FOR EVERY STRESS PERIOD"}},
      {&S::IROUTPR,
       2,
       {ROUTING, "     WRITTEN TO ASCII FILE \"ROUT.OUT\" FOR FIRST STRESS PERIOD ONLY"}},

      {&S::IOPTPR,
       -4,
       {ACREAGE, "     A TABLEAU MATRIX WILL BE PRINTED TO THE LIST FILE",
        "     FOR ITERATIONS, DURING WHICH OPTIMIZATION OCCURS."}},
      {&S::IOPTPR,
       -3,
       {ACREAGE, CONSTRAINTS_AND,
        "     A LIST OF FRACTIONS OF OPTIMIZED CELL AREAS WILL BE PRINTED", "     TO THE LIST FILE",
        ANY_FARM, ACREAGE_FIELDS}},
      {&S::IOPTPR,
       -2,
       {ACREAGE, CONSTRAINTS, "     WILL BE PRINTED TO THE LIST FILE", ANY_FARM_POINT}},
      {&S::IOPTPR,
       -1,
       {ACREAGE, "     A 2D-ARRAY OF FRACTIONS OF ACTIVE CELL ACREAGE WILL BE PRINTED",
        "     TO THE LIST FILE FOR ALL TIME STEPS."}},
      {&S::IOPTPR,
       1,
       {ACREAGE, "     A CELL-BY-CELL 2D-ARRAY OF FRACTIONS OF ACTIVE CELL ACREAGE",
        "     IS SAVED ON ASCII FILE \"ACR_OPT.OUT\" FOR ALL TIME STEPS."}},
      {&S::IOPTPR,
       2,
       {ACREAGE, CONSTRAINTS, "     ARE SAVED ON ASCII FILE \"ACR_OPT.OUT\"", ANY_FARM_POINT}},
      {&S::IOPTPR,
       3,
       {ACREAGE, CONSTRAINTS_AND, "     A LIST OF FRACTIONS OF OPTIMIZED CELL AREAS ",
        "     IS SAVED ON ASCII FILE \"ACR_OPT.OUT\"", ANY_FARM, ACREAGE_FIELDS}},
      {&S::IOPTPR,
       4,
       {ACREAGE, "     A TABLEAU MATRIX IS SAVED ON ASCII FILE \"ACR_OPT.OUT\"",
        "     FOR ITERATIONS, DURING WHICH OPTIMIZATION OCCURS."}},

      {&S::IPRIORPR,
       -1,
       {RIGHTS,
        "     A BUDGET AT THE POINT OF A FARM-DIVERSION FROM THE CANAL WILL BE PRINTED TO THE LIST "
        "FILE FOR ALL ITERATIONS."}},
      {&S::IPRIORPR,
       1,
       {RIGHTS,
        "     A BUDGET AT THE POINT OF A FARM-DIVERSION FROM THE CANAL WILL BE SAVED ON ASCII FILE "
        "\"PRIOR.OUT\" FOR ALL ITERATIONS."}},
  };
  // The reference stays valid after the return because the table is static.
  return WORDS;
}

}  // namespace

// Prints the words for a code, with `insert` in place of the "#". The caller gives the code
// itself, since the member pointer only picks the setting. With "SECOND", the line "(# PRIORITY)"
// becomes "(SECOND PRIORITY)". No blanks are added: "UNIT#" with "52" becomes "UNIT52", so any
// space has to come with the insert. Entries without a "#" ignore it.
void print_setting(int FarmSettings::*setting, int code, Text insert) {
  // The search goes on after a match, so two entries with the same setting and code would both be
  // printed, in the order of the table.
  for (const Words& words : all_words()) {
    if (words.setting != setting || words.code != code) continue;
    for (const Text line : words.lines) {
      // Each line is searched by itself, so every line of an entry that has a "#" gets the same
      // insert. A text with breaks inside counts as one line here.
      const std::size_t place = line.find('#');
      // Lines without a mark have to be kept apart: npos + 1 wraps round to 0, and the other
      // branch would print the whole line twice with the insert between. A mark at the very end,
      // as in BINARY, is fine there: it is character 41 of 42 counted from 0, and substr(42) gives
      // an empty rest.
      if (place == Text::npos)
        list_line(line);
      else
        list_line(line.substr(0, place), insert, line.substr(place + 1));
    }
  }
}
