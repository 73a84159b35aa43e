// Output control in its two forms, drawdowns, cross sections, and the budget table.

#include <sstream>

#include "driver/gwf2bas7.hpp"
#include "support.hpp"

namespace {

using testing::HasSubstr;
using testing::Not;

// The runs built here have three time steps: two in the first steady period and one in the second.
// Layer 1 is active and layer 2 is no-flow, so a record of layer 2 shows how output treats
// inactive cells. An empty `options` leaves out FREE, and records are then read in fixed columns.
Model two_layers(const std::string& control, const std::string& options = "FREE") {
  ModelGrid grid;
  grid.layers = 2;
  grid.bottoms = {-1, -2};
  grid.ibound = {"CONSTANT 1", "CONSTANT 0"};
  grid.heads = "CONSTANT 5";
  grid.periods = {"1 2 1 SS", "1 1 1 SS"};
  grid.options = options;
  Model model(grid);
  model.write("model.oc", control);
  return model;
}

/// Which layers were saved in which step, as "period step text layer".
std::vector<std::string> saved(const Model& model) {
  // The strings keep the order in which saved_heads() returns the records, so a comparison also
  // checks the sequence of steps, texts and layers.
  std::vector<std::string> found;
  for (const SavedRecord& record : model.saved_heads())
    found.push_back(std::to_string(record.period) + " " + std::to_string(record.step) + " " +
                    record.text + " " + std::to_string(record.layer));
  return found;
}

// The head rises from 5 to 7 in the first period, and to 9 in the second.
TEST(OutputControl, InWordsChoosesStepsAndLayers) {
  // The layer list `2 9 1` ends at 9, which is beyond the two layers: layer 2 is saved, the 1
  // after it is not. A SAVE line without numbers takes both layers.
  Model model = two_layers(
      "# chosen steps\nhead save unit 51\ndrawdown save unit 51\nDRAWDOWN PRINT FORMAT -4\n"
      "PERIOD 1 STEP 2 DDREFERENCE\nSAVE HEAD 2 9 1\nSAVE DRAWDOWN\n\nPRINT DRAWDOWN 1\n"
      "PERIOD 1 STEP 9\nSAVE HEAD\nSAVE DRAWDOWN 1\n");
  model.package("CHD", "1\n1\n1 1 1 5 7\n1\n1 1 1 7 9\n");
  model.package("WEL", "1 0\n0\n0\n");
  model.run_well();
  // The record for step 9, which does not exist, applies to the next step.
  EXPECT_EQ(saved(model),
            (std::vector<std::string>{"1 2 HEAD 2", "1 2 DRAWDOWN 1", "1 2 DRAWDOWN 2",
                                      "2 1 HEAD 1", "2 1 HEAD 2", "2 1 DRAWDOWN 1"}));
  const auto records = model.saved_heads();
  // Index 1 is the drawdown of layer 1 in step 2. It still counts from the starting head 5, so
  // DDREFERENCE takes effect only after the drawdown of its own step is written.
  EXPECT_EQ(records[1].values[0], 5 - 7);
  EXPECT_EQ(records[5].values[0], 7 - 9) << "since the reference was reset";
  EXPECT_EQ(records[2].values[0], -999) << "a no-flow cell shows its head";
  EXPECT_THAT(model.listing(),
              HasSubstr("NO OUTPUT CONTROL FOR STRESS PERIOD    1   TIME STEP   1"));
  EXPECT_THAT(model.listing(), HasSubstr("APPLYING THE SPECIFIED OUTPUT CONTROL"));
  EXPECT_THAT(model.listing(), HasSubstr("Drawdown Reference has been reset"));
  EXPECT_THAT(model.listing(),
              HasSubstr("ENTIRE MODEL AT END OF TIME STEP  1 IN STRESS PERIOD   2"))
      << "each period ends with a budget";
}

TEST(OutputControl, InNumbersIsReadForEveryStep) {
  const std::vector<std::string> expected{"1 1 HEAD 2", "1 2 HEAD 2", "2 1 HEAD 1", "2 1 HEAD 2"};
  // The first line sends heads to unit 51. Step 1 starts with a positive code, so one record per
  // layer follows, and only layer 2 has its head flag set. The -1 of step 2 reuses those flags
  // without reading more. The 0 of the last step reads a single record for all layers, which saves
  // both.
  Model free = two_layers("0 0 51 0\n1 1 0 0\n0 0 0 0\n0 0 1 0\n-1 1 0 0\n0 1 0 0\n0 0 1 0\n");
  free.run_well();
  EXPECT_EQ(saved(free), expected);

  // The same control in fields of ten columns. Fields missing at the end of a line count as 0, and
  // the empty line is the record of layer 1 with nothing to save.
  const std::string one = "         1", none = "         0", less = "        -1";
  Model fixed = two_layers(none + none + "        51\n" + one + one + "\n\n" + none + none + one +
                               "\n" + less + one + "\n" + none + one + "\n" + none + none + one,
                           "");
  // The arrays need fixed columns too: an empty options line, then a 0 that marks a constant,
  // followed by its value. They repeat the grid of two_layers(): 1 and 0 for the layers, head 5 in
  // both.
  fixed.write("model.bas",
              "\n         0         1\n         0         0\n      -999\n"
              "         0         5\n         0         5\n");
  fixed.run_well();
  EXPECT_EQ(saved(fixed), expected);
}

TEST(OutputControl, WithoutAFilePrintsHeadsAtTheEndOfEachPeriod) {
  Model model = two_layers("");
  // Written by hand to leave out the OC entry, as an empty control file would be something else
  // than none.
  model.write("model.nam", "LIST 7 model.lst\nDIS 11 model.dis\nBAS6 12 model.bas\n");
  EXPECT_EQ(run_program(model, "model.nam"), 0);
  const std::string listing = model.listing();
  EXPECT_THAT(listing, Not(HasSubstr("AT END OF TIME STEP   1 IN STRESS PERIOD    1")));
  EXPECT_THAT(listing,
              HasSubstr("HEAD IN LAYER   1 AT END OF TIME STEP   2 IN STRESS PERIOD    1"));
}

// Results that are saved in the last step only need their file from the start.
TEST(OutputControl, LooksForFilesBeforeTheFirstTimeStep) {
  // Both are fields of ten columns, for packages with fixed input. Unit 77 appears in no name
  // file. In `by_numbers` the first step sets the drawdown flag, but its step code of 0 keeps it
  // idle; the case adds `-1 0 0 0` for step 2 and `-1 1 0 0` for the last step, which is the first
  // to use it.
  const std::string none = "         0", unit = "        77";
  const std::string save = "PERIOD 2 STEP 1\nSAVE ", by_numbers = "0 0 51 77\n0 0 0 0\n0 0 0 1\n";
  const struct {
    std::string control, type, file, purpose;
  } cases[] = {
      {"HEAD SAVE UNIT 77\n" + save + "HEAD\n", "", "", "HEADS"},
      {"IBOUND SAVE UNIT 77\n" + save + "IBOUND\n", "", "", "IBOUND"},
      {by_numbers + "-1 0 0 0\n-1 1 0 0\n", "", "", "DRAWDOWNS"},
      {"0 0 0 0\n0 0 0 0\n0 0 0 0\n-1 0 0 0\n-1 0 0 1\n", "WEL", "1 77\n", "THE FLOWS OF WEL"},
      {"", "LPF", "77 0 0\n", "THE FLOWS OF THE CELLS"},
      {"", "DRT", "1 77 0 0\n", "THE FLOWS OF DRT"},
      {"", "RCH", "1 77\n", "THE FLOWS OF RCH"},
      {"", "EVT", "1 77\n", "THE FLOWS OF EVT"},
      {"", "ETS", "1 77 0 1\n", "THE FLOWS OF ETS"},
      {"", "FHB", "1 1 0 0 77 0 0\n", "THE FLOWS OF FHB"},
      {"", "RES", "         1" + unit + "\n", "THE FLOWS OF RES"},
      {"", "STR", none + none + none + none + none + none + none + unit, "THE FLOWS OF STR"},
      {"", "SFR", "1 1 0 0 1 0 0 -77\n", "THE FLOWS OF SFR"},
      {"", "LAK", "1 77\n0.5\n", "THE FLOWS OF LAK"},
      {"", "IBS", unit + "\n", "THE FLOWS OF IBS"},
      {"", "SUB", "77 0 1\n", "THE FLOWS OF SUB"},
      {"", "SWT", "77 0 1\n", "THE FLOWS OF SWT"},
  };
  ModelGrid grid;
  grid.periods = {"1 2 1 TR", "1 1 1 TR"};
  for (const auto& [control, type, file, purpose] : cases) {
    SCOPED_TRACE(purpose);
    Model model(grid);
    // Cases without control of their own save the budget in the last step, which makes a package
    // write its flows to unit 77.
    model.write("model.oc", control.empty() ? save + "BUDGET\n" : control);
    if (!type.empty()) model.package(type, file);
    if (type == "LPF") model.package("PCG", "");
    EXPECT_NE(model.run(), 0);
    EXPECT_THAT(model.listing(), HasSubstr("UNIT   77 IS NEEDED FOR " + purpose + ", BUT"));
    EXPECT_THAT(model.listing(), Not(HasSubstr("STRESS PERIOD NO.    1")));
  }
  // What no time step saves needs no file: here the first record takes the last step.
  Model model(grid);
  // Records are taken in file order. The one for period 2 holds back those behind it, so SAVE
  // BUDGET is never reached and the wells' unit 77 may stay without a file.
  model.write("model.oc", "PERIOD 2 STEP 1\nPRINT BUDGET\nPERIOD 1 STEP 1\nSAVE BUDGET\n");
  model.package("WEL", "1 77\n0\n0\n");
  model.run_well();
}

// Rain seeps through sand without filling it. The next run starts from its head, and needs a digit
// above the bottom to take the cell for wet.
TEST(OutputControl, SavesFilmsAsTextAboveTheirBottom) {
  // The film stands just above 12.3454. Rounded to the nearest, both formats would give 12.345,
  // which is below the bottom, and the next run would start with a dry cell.
  for (const std::string format : {"(F9.3)", "(1PE12.4)"}) {
    SCOPED_TRACE(format);
    ModelGrid grid;
    grid.layers = 2;
    grid.delr = grid.delc = 50;
    grid.top = 30;
    grid.bottoms = {12.3454, 0};
    grid.layer_heads = {"CONSTANT 20", "CONSTANT 5"};
    for (const char* run : {"first", "second"}) {
      SCOPED_TRACE(run);
      Model model(grid);
      model.write("model.oc",
                  "HEAD SAVE FORMAT " + format +
                      "\nHEAD SAVE UNIT 60\nPERIOD 1 STEP 1\nSAVE HEAD\nPRINT BUDGET\n");
      model.name_file_line("DATA 60 text REPLACE");
      model.package("LPF",
                    "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n"
                    "CONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\n");
      model.package("PCG", "50 20 1\n1e-6 1e-6 1 2 1 0 1\n");
      model.package("RCH", "1 0\n0\nCONSTANT 0.002\n");
      // All the rain leaves through this boundary: 5 a day through a conductance of 10 holds the
      // lower layer at 5 + 5 / 10 = 5.5.
      model.package("GHB", "1 0\n1\n2 1 1 5 10\n");
      model.run_well();
      // Rain falls on layer 1 only, so the full 5 enters just when that cell is wet. In the second
      // run this proves that the saved head was high enough.
      EXPECT_NEAR(model.budget("RECHARGE").in, 0.002 * 50 * 50, 1e-6);
      std::istringstream saved(model.read("text"));
      double sand = 0, gravel = 0;
      saved >> sand >> gravel;
      EXPECT_EQ(sand, 12.346);
      grid.layer_heads = {"CONSTANT " + std::to_string(sand), "CONSTANT " + std::to_string(gravel)};
    }
  }
}

TEST(CrossSection, IsReadAndSavedAsOneArray) {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 2;
  grid.bottoms = {-1, -2};
  // In numbers, the step asks for one record per layer, yet a single one follows for the two
  // layers: a cross section counts as one layer for output. Its record carries layer -1.
  for (const char* control :
       {"HEAD SAVE UNIT 51\nPERIOD 1 STEP 1\nSAVE HEAD\n", "0 0 51 0\n1 1 0 0\n0 0 1 0\n"}) {
    Model model(grid);
    model.write("model.oc", control);
    model.write("model.bas", "FREE XSECTION\nCONSTANT 1\n-999\nINTERNAL 1 (FREE) -1\n1 2\n3 4\n");
    model.run_well();
    ASSERT_EQ(model.saved_heads().size(), 1U);
    EXPECT_EQ(model.saved_heads()[0].layer, -1);
    EXPECT_EQ(model.saved_heads()[0].values, (std::vector<double>{1, 2, 3, 4}));
  }
}

class BudgetTable : public Workbench {};

TEST_F(BudgetTable, ShowsTermsTotalsAndDiscrepancy) {
  BASDATA bas;
  // Volumes are rates times DELT: 110 x 2 = 220 in and 90 x 2 = 180 out. The discrepancy is the
  // difference over the mean of both, 100 x (110 - 90) / 100 = 20 percent.
  bas.DELT = 2;
  add_budget_term(bas, "           WELLS", 110, 0);
  add_budget_term(bas, "          DRAINS", 0, 89.95);
  add_budget_term(bas, "           OTHER", 0, 0.05);
  SGWF2BAS7BUDPRINT(bas, 1, 1);
  const std::string listing = listing_text();
  EXPECT_THAT(listing, HasSubstr("               WELLS =         220.0000                 WELLS =  "
                                 "       110.0000\n"));
  EXPECT_THAT(listing, HasSubstr("OTHER =       5.0000E-02\n"));
  EXPECT_THAT(listing, HasSubstr("           TOTAL OUT =         180.0000             TOTAL OUT =  "
                                 "        90.0000\n"));
  EXPECT_THAT(listing, HasSubstr("PERCENT DISCREPANCY =          20.00     PERCENT DISCREPANCY = "
                                 "         20.00\n"));
}

TEST(Multipliers, AreCalculatedFromLeftToRight) {
  Model model(ModelGrid{});
  model.name_file_line("MULT 15 multipliers");
  // No operator takes precedence: M3 is (2 + 3) x 2 = 10, where the usual rules would give 8.
  // Names match in either case. M4 begins with 2 - 3 = -1, the negative base of its power.
  model.write("multipliers",
              "4\nM1\nCONSTANT 2\nM2\nCONSTANT 3\nM3 function\nm1 + M2 * M1 5\nM4 FUNCTION\n"
              "M1 - M2 ^ M1 / M4\n");
  model.run_well();
  EXPECT_THAT(model.listing(), HasSubstr(" MULT. ARRAY: M3         =   10.0000"));
  // M4 names itself: its value so far is 0 where the base is negative, and a divisor 0 gives 0.
  EXPECT_THAT(model.listing(), HasSubstr("1 CELLS WITH DIVISOR 0 ARE SET TO 0"));
  EXPECT_THAT(model.listing(), HasSubstr(" MULT. ARRAY: M4         =   0.00000"));
}

}  // namespace
