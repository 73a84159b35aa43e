// What the listing says to slips of the pen in input that can still be read.

#include <string>
#include <utility>

#include "support.hpp"

namespace {

using ::testing::HasSubstr;
using ::testing::Not;

// Column 1 holds specified heads and the cell in row 2, column 3 is inactive, which leaves three
// cells whose heads are computed: (1,2), (1,3) and (2,2). The counts and places that the tests
// expect rest on this layout. A record that begins with 1 2 3, for example, lies in the inactive
// cell.
Model small_model(const std::string& options = "FREE") {
  ModelGrid grid;
  grid.rows = 2;
  grid.columns = 3;
  grid.ibound = {"INTERNAL 1 (FREE) 0\n-1 1 1\n-1 1 0"};
  grid.options = options;
  Model model(grid);
  model.add_flow_and_solver();
  return model;
}

// The slips here leave a run going: a value too few, a value too many, or a decimal comma as in
// 5,5. Commas between values, as in 1,1,2,5,1,0, and words behind the last value are no slips and
// must bring no warning.
TEST(Slips, AreShownAndRemarksAreNot) {
  const std::string few = "THE OTHERS ARE 0", comma = "DECIMALS NEED A POINT";
  const struct {
    // An empty warning marks input in which nothing may be found wrong. Otherwise line is the
    // record just as the file has it, with its commas and remarks.
    std::string type, content, warning, line;
  } cases[] = {
      {"RIV", "2 0\n2\n1 1 2 5 1\n1 2 2 5 1 0\n", few, "1 1 2 5 1"},
      {"RIV", "2 0\n2\n1 1 2 5,5 1 0\n1 2 2 5 1 0\n", comma, "1 1 2 5,5 1 0"},
      {"RIV", "2 0\n2\n1,1,2,5,1,0\n1 2 2 5 1 0 2 km, 3.5 m wide\n", "", ""},
      {"RIV", "1 0 AUX A\n1\n1 1 2 5 1 0\n", few, "1 1 2 5 1 0"},
      {"DRT", "1 0 0 0 RETURNFLOW\n1\n1 1 2 5 1 0 0 0 0\n", "", ""},
      {"HFB6", "0 0 1\n1 1 2 1 3\n", few, "1 1 2 1 3"},
      {"HFB6", "0 0 1\n1 1 2 1 3 0,5\n", comma, "1 1 2 1 3 0,5"},
      {"RCH", "1 0\n0\nCONSTANT 0,5\n", comma, "CONSTANT 0,5"},
      {"RCH", "1 0\n0\nCONSTANT 0,5  in May\n", comma, "CONSTANT 0,5  in May"},
      {"RCH", "1 0\n0\nCONSTANT\n", few, "CONSTANT"},
      {"RCH", "1 0\n0\nCONSTANT 1 2 mm a day\n", "", ""},
      {"RCH", "1 0\n0\nINTERNAL 1 (FREE) 0\n0,1 0,2 0,3\n0 0 0 none\n", comma, "0,1 0,2 0,3"},
      {"RCH", "1 0\n0\nINTERNAL 1 (FREE) 0\n0,1 0,2 0,3 east\n0 0 0\n", comma, "0,1 0,2 0,3 east"},
      {"WEL", "1,0\n1,0 period 1\n1,1,2,-0.5 town\n", "", ""},
      {"MNW1", "1 0\nSKIN\n1\n1 1 2 -1,5\n", comma, "1 1 2 -1,5"},
      {"HOB", "1 0 0 0 -1\n1\nwell 1 1 2 1 1 0 0 18,5\n", comma, "well 1 1 2 1 1 0 0 18,5"},
      {"PVAL", "1\nP1 0,5\n", comma, "P1 0,5"},
      {"HYD", "1 50 -1\nBAS HD C 1 0,5 1 well\n", comma, "BAS HD C 1 0,5 1 well"},
      {"HOB", "1 0 0 0 -1\n1,5\nwell 1 1 2 1 0 0 0 18.5\n", comma, "1,5"},
      // one name more than there may be, and a value for it
      {"GHB", "1 0 AUX A AUX B AUX C AUX D AUX E AUX F\n1\n1 1 2 5 1 1 2 3 4 5 6\n", "", ""},
      {"GHB", "1 0 AUX A AUX B AUX C AUX D AUX E AUX F\n1\n1 1 2 5 1 1 2 3 4 5 6 7\n",
       "MORE VALUES", "1 1 2 5 1 1 2 3 4 5 6 7"},
      // packages without anything to do leave the rest of their files
      {"WEL", "0 0\n2\n1 1 2 -5\n1 1 3 -5\n", "", ""},
      {"FHB", "1 0 0 0 0 0 0\n22 1 0\n0\n", "", ""},
      {"SFR", "0 0 0 0 0 0 0 0\n1 0 0\n", "", ""},
      {"STR", "         0         0\n         1\n", "", ""},
      {"LAK", "0 0\n0 0.5 1\n1 0 0\n", "", ""},
      {"GAGE", "2\n1 1 60 0\n1 2 61 0\n", "", ""},
  };
  for (const auto& [type, content, warning, line] : cases) {
    SCOPED_TRACE(type + "\n" + content);
    // The words behind FREE put a remark into the line of options as well, so the cases without a
    // warning also show that this one is not taken for a slip.
    Model model = small_model("FREE  constant heads in the west");
    model.package(type, content);
    // A slip that is warned of must not stop the run, so 0 is expected in either kind of case.
    EXPECT_EQ(model.run(), 0) << model.listing();
    // Without a slip, a warning in either output fails the case. With one, the record must fill a
    // line of its own, indented by one blank, below a line that ends in a colon. The line break at
    // its end matters: 1 1 2 5 1 would otherwise also be found in 1 1 2 5 1 0.
    if (warning.empty())
      EXPECT_THAT(model.listing() + model.read("console"), Not(HasSubstr("WARNING")));
    else
      EXPECT_THAT(model.listing(), AllOf(HasSubstr(warning), HasSubstr(":\n " + line + "\n")));
  }
}

TEST(Slips, ThatStopTheRunTellTheConsoleWhy) {
  const struct {
    // The options go to the basic package. CONSTANT 1 puts the line of an array in the place of
    // the options, and an empty string leaves FREE out. Two cases redirect wells to the same
    // absent file, because one case looks for one passage: first the framed message with its blank
    // lines, then the reason "No such file".
    std::string options, type, content, message;
  } cases[] = {
      {"FREE", "RCH", "1 0\n0\nINTERNAL 1\n0 0 0\n0 0 0\n", "IT MAY BE: CONSTANT VALUE"},
      {"CONSTANT 1", "RCH", "1 0\n", "THE LINE OF OPTIONS IS MISSING"},
      {"", "RIV", "1 0\n1\n1 1 2 5 1 0\n", "THE BASIC PACKAGE LACKS THE OPTION FREE"},
      {"FREE", "FHB", "1 1 0 0 0 0 0\n7 1 0\n", "UNIT    7 IS NEEDED, BUT HOLDS THE LISTING"},
      // reasons of two lines, one whose last line is blank, one with a row that fills pages
      {"FREE", "RCH", "PARAMETER 1\n1 0\nR RCH 1 1\nNONE ALL\n0\n", "When parameters are defined"},
      {"FREE", "HFB6", "0 0 1\n1 1 1 2 3 1\n", "LOCATION DATA OF BARRIER NO.      1"},
      {"FREE", "RCH", "1 0\n0\nINTERNAL 1 (FREE) 0\n0 0 0\n\n", "THE FILE ENDS BEFORE"},
      {"FREE", "MNW1", "1 0\nSKIN\nREDIRECT:wells\n",
       "\n\n  ERROR opening auxillary input file\n\n   The file:  wells does not exist\n\n"},
      {"FREE", "MNW1", "1 0\nSKIN\nREDIRECT:wells\n", "\"wells\": No such file"},
      {"FREE", "RCH", "1 0\n0\nINTERNAL 1 (FREE) 0\n0 x" + std::string(3000, ' ') + "0\n",
       "\"x\" IS NOT A REAL NUMBER"},
  };
  for (const auto& [options, type, content, message] : cases) {
    Model model = small_model(options);
    model.package(type, content);
    EXPECT_NE(model.run(), 0);
    // Both outputs are searched as one text, so it does not matter which of them carries the
    // message. Line breaks within a message have to match too.
    EXPECT_THAT(model.read("console") + model.read("errors"), HasSubstr(message));
  }
}

// A kind of slip is told once, with the number of places and the first of them. What does no harm
// is left out of the count: of the two wells in the inactive cell the one with a rate of 0 is not
// counted, and the missing water of 5 comes from the well of -5 alone. For SUB the count is of
// beds, not of cells: two kinds in three active cells make 6.
TEST(Slips, InManyCellsAreToldOnce) {
  // It follows the count and ends before the number of the row, so that a case may go on with the
  // place or leave it open. With "1" before it and "2, COLUMN 3" behind it, it reads "1. THE
  // FIRST: LAYER 1, ROW 2, COLUMN 3". The full stop keeps a 1 from matching a count of 10.
  const std::string first = ". THE FIRST: LAYER 1, ROW ";
  const struct {
    std::string type, content, warning;
  } cases[] = {
      {"WEL", "3 0\n3\n1 1 2 -1\n1 2 3 -5\n1 2 3 0\n",
       "TAKE NOTHING: 1" + first + "2, COLUMN 3\n WATER MISSING IN THE WHOLE RUN, L**3:  5.0000"},
      {"MNW1", "1 0\nSKIN\n1\n1 2 3 -5\n", "WITH ITS RATE\n FILE: model.MNW1, LINE 4"},
      // a level below the inactive cell, and a river no higher than its bed, would give it nothing
      {"GHB", "2 0\n2\n1 2 3 -2 1\n1 2 3 0 1\n",
       "GHB CELLS IN DRY OR INACTIVE CELLS, WHICH GIVE AND TAKE NOTHING: 1" + first},
      {"RIV", "2 0\n2\n1 2 3 5 1 5\n1 2 3 5 1 4\n", "TAKE NOTHING: 1" + first},
      // the well may draw the head down to 4.5 only
      {"MNW1", "1 0\nSKIN\n1\n1 1 2 -5 0 1 0 4.5\n", "DO NOT REACH THEIR RATE: 1" + first},
      // a flow that has faded out by the middle of the run
      {"FHB", "2 1 0 1 0 0 0\n22 1 0\n0 0.5\n22 1 0\n1 1 2 0 5 0\n",
       "GO ON CHANGING AFTER THEIR LAST TIME (GIVE ONE AT THE END OF THE RUN): 1" + first},
      {"CHD", "3\n3\n1 1 2 5 5\n1 1 3 5 5\n1 1 3 5 5\n",
       "WHICH ADD UP: GIVE EACH CELL ONCE: 1" + first + "1, COLUMN 3"},
      {"PVAL", "1\nHKSAND 5\n", "PARAMETERS OF THE PARAMETER FILE:\n   HKSAND\n"},
      {"LAK",
       "1 0\n0 0.5 1\n5 0 9\n1 0 0\nINTERNAL 1 (FREE) 0\n0 0 0\n0 0 2\nCONSTANT 1\n0\n0 0 0 0\n",
       "WHICH HOLD NO LAKE: 1" + first + "2, COLUMN 3"},
      {"FHB", "1 1 0 0 0 0 0\n22 1 0\n0\n22 1 0\n1 2 3 0 -5\n", "SPECIFIED FLOWS IN DRY"},
      {"DRN", "2 0\n2\n1 1 2 5 -1\n1 1 3 5 -1\n",
       "NEGATIVE CONDUCTANCE: 2" + first + "1, COLUMN 2"},
      // a depth of 3 m in place of an elevation; the other drain's elevation is rounded
      {"DRN", "2 0\n2\n1 1 2 -1.05 1\n1 1 3 -3 1\n",
       "BELOW THE BOTTOM OF THEIR CELL (IS IT A DEPTH, NOT AN ELEVATION?): 1" + first +
           "1, COLUMN 3"},
      // the same for rivers: one with its bed alone below the cell, one without a conductance
      {"RIV", "3 0\n3\n1 1 2 -0.5 1 -2\n1 1 3 -2.5 1 -3\n1 2 2 -2.5 0 -3\n",
       "RIVER STAGES BELOW THE BOTTOM OF THEIR CELL (IS IT A DEPTH, NOT AN ELEVATION?): 1" + first +
           "1, COLUMN 3"},
      // by two ways of conductance 1 and 0.5 the well draws the head down to -4, in a layer of 1 m
      {"WEL", "1 0\n1\n1 1 2 -6\n",
       "CONFINED CELLS WITH HEADS FAR BELOW THEIR BOTTOM, WHERE NO WATER CAN BE: 2" + first},
      // beds without delay and with it, in three active cells
      {"SUB",
       "0 0 1 1 1 2\n1\n1\nCONSTANT 1\nCONSTANT 0\nCONSTANT 0.2\nCONSTANT 0.1\nCONSTANT 0\n"
       "CONSTANT 0\n1 0.2 0.1\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\nCONSTANT 1\n"
       "CONSTANT 1\n",
       "INTERBEDS WHOSE VIRGIN STORAGE IS BELOW THE ELASTIC ONE: 6" + first},
      {"RIV", "2 0\n2\n1 1 2 5 1 5\n1 1 3 5 1 6\n", "ABOVE THE STAGE OF THEIR RIVER: 1" + first},
      {"RES",
       "         1         0         1\nINTERNAL 1 (FREE) 0\n0 1 2\n0 0 0\nCONSTANT 4\nCONSTANT 1\n"
       "CONSTANT 1\n5 5\n",
       "WHICH LEAK NOTHING: 1" + first + "1, COLUMN 3"},
      {"LPF", "0 -888 0\n0\n0\n1\n0\n0\nINTERNAL 1 (FREE) 0\n1 1 1\n1 -1 -1\nCONSTANT 1\n",
       "NEGATIVE VALUES OF HYD. COND. ALONG ROWS: 1" + first + "2, COLUMN 2"},
      {"LPF", "0 -888 0\n0\n0\n1\n0\n0\nINTERNAL 1 (FREE) 0\n1 0 1\n1 1 1\nCONSTANT 1\n",
       "TAKEN OUT OF THE MODEL: 1" + first + "1, COLUMN 3"},
      {"dis",
       "1 2 3 1 4 2\n0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 0\nINTERNAL 1 (FREE) 0\n-1 -1 -1\n"
       "-1 0 0\n1 1 1 SS\n",
       "CELLS OF THICKNESS 0 LEAVE THE MODEL, AND NO WATER PASSES THEM: 1" + first + "2, COLUMN 2"},
      {"WEL", "1 51\n1\n1 1 2 -1\n", "THE FLOWS OF WEL AND THE HEADS GO TO ONE FILE, heads"},
      {"MULT", "3\nA\nCONSTANT 2\nB\nCONSTANT 3\nC FUNCTION\nA *b -1\n", "ENDS BEFORE \"*b\""},
      {"UZF", "1 3 0 0 0 0 10 20 0 1\n", "SETTING UZF PACKAGE TO INACTIVE"},
      {"HYD", "1 50 -1\nBAS XX C 1 0.5 0.5 well\n", "Hydrograph Record will be ignored"},
      {"WEL", "1 0\n1\n1 1 2 -1\n\n# the other one\n1 1 3 -1\n", "WEL, LINE 6:\n 1 1 3 -1\n"},
      {"RCH", "1 0\n0\n\n", "A BLANK LINE STANDS IN THE PLACE OF RECHARGE"},
  };
  for (const auto& [type, content, warning] : cases) {
    SCOPED_TRACE(type + "\n" + content);
    Model model = small_model();
    // The model has a discretization and a flow package already, so these two cases write the file
    // by its name in place of adding a package.
    if (type == "LPF" || type == "dis")
      model.write("model." + type, content);
    else
      model.package(type, content);
    model.run_well();
    EXPECT_THAT(model.listing(), HasSubstr(warning));
    // The singular with its full stop fixes the number at one. A slip told cell by cell, or a
    // second warning from the same input, fails here even if the expected text was found.
    EXPECT_THAT(model.read("console"), HasSubstr(" THE LISTING HAS 1 WARNING."));
  }
}

// 10 m of rain find no way down: half a metre of pores takes 0.05 of them, and with a specific
// storage of 1 the others raise the head by as much.
TEST(Slips, ThatDamWaterAreShown) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.bottoms = {-1, -2};
  // Layer 1 ends at -1 and starts wet at -0.5. Layer 2 ends at -2, so a head of -5 lies below its
  // bottom and both of its cells start dry. These are the 2 that the warning counts.
  grid.layer_heads = {"CONSTANT -0.5", "CONSTANT -5"};
  grid.periods = {"10 10 1 TR"};
  Model model(grid);
  // LPF reads for a layer: conductivity along rows, vertical conductivity, specific storage,
  // specific yield and the wetting threshold. A positive threshold lets the cells beside and below
  // wet a dry cell, but not the one above, which is why the rain stays in layer 1.
  const std::string layer = "CONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT 0.1\nCONSTANT 0.1\n";
  model.package("LPF", "0 -888 0\n1 1\n0 0\n1 1\n0 0\n1 1\n1 1 0\n" + layer + layer);
  model.package("PCG", "50 30 1\n1E-5 1E-5 1 2 0 0 1\n");
  model.package("RCH", "1 0\n0\nCONSTANT 1\n");
  model.run_well();
  EXPECT_THAT(model.listing(),
              HasSubstr("START DRY BENEATH WATER, WHICH CAN'T WET THEM FROM ABOVE: "
                        "2. THE FIRST: LAYER 2, ROW 1, COLUMN 1"));
  // Of the 10 m, 9.95 stand above the land, which the message rounds to 10. The water table is
  // told behind the number of warnings and does not add to it.
  EXPECT_THAT(model.read("console"),
              HasSubstr(" THE LISTING HAS 1 WARNING. THE WATER TABLE IN LAYER 1, ROW 1, COLUMN 1 "
                        "STANDS 10 ABOVE THE LAND IN STRESS PERIOD 1."));
}

// A rate of 0.1 for 10 days is lost on two of three dry cells: a specified head lies below the
// third.
TEST(Slips, ThatLoseRainAreShown) {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 3;
  grid.bottoms = {-1, -2};
  grid.ibound = {"CONSTANT 1", "INTERNAL 1 (FREE) 0\n-1 1 1"};
  // -1.5 is below the bottom of layer 1 at -1, so its three cells are dry, but 0.5 above the
  // bottom of layer 2.
  grid.heads = "CONSTANT -1.5";
  grid.periods = {"10 10 1 TR"};
  Model model(grid);
  const std::string layer = "CONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT 0.1\n";
  // The last 0 0 turns wetting off in both layers. LPF then reads neither a line of wetting
  // factors nor a fifth array for a layer, so both are left out here, unlike in the test above.
  model.package("LPF", "0 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n" + layer + layer);
  model.package("PCG", "50 30 1\n1E-5 1E-5 1 2 0 0 1\n");
  // The leading 1 is the recharge option that gives rain to the top layer alone, so a dry cell
  // there loses it. 0.1 x 10 days x 2 cells make the 2.0000 of missing water.
  model.package("RCH", "1 0\n0\nCONSTANT 0.1\n");
  model.run_well();
  EXPECT_THAT(model.listing(),
              HasSubstr("(OPTION 3 GIVES IT TO THE HIGHEST ACTIVE ONES): 2. THE FIRST: LAYER 1, "
                        "ROW 1, COLUMN 2\n WATER MISSING IN THE WHOLE RUN, L**3:  2.0000"));
}

TEST(Slips, ThatLoseOutputAreShown) {
  // Heads fail to be saved in three ways: the step does not exist, it does not come after the step
  // named before it, or no unit is given to save to. Steps have to climb, so step 1 named twice
  // puts the second behind the first.
  for (const auto& [control, warning] :
       {std::pair("HEAD SAVE UNIT 51\nPERIOD 1 STEP 12\nSAVE HEAD\n",
                  "TIME STEP 12 OF STRESS PERIOD 1, WHICH THE MODEL DOES NOT HAVE"),
        std::pair("HEAD SAVE UNIT 51\nPERIOD 1 STEP 1\nSAVE HEAD\nPERIOD 1 STEP 1\nSAVE HEAD\n",
                  "TIME STEP 1 OF STRESS PERIOD 1 BEHIND TIME STEP 1 OF STRESS PERIOD 1"),
        std::pair("PERIOD 1 STEP 1\nSAVE HEAD\n", "THE OPTIONS LACK \"HEAD SAVE UNIT\"")}) {
    Model model = small_model();
    model.write("model.oc", control);
    model.run_well();
    EXPECT_THAT(model.listing(), HasSubstr(warning));
  }
}

}  // namespace
