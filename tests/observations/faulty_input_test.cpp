// Input that can't be right stops the run with one clear message, and harms no file.

#include "observations/flow_observations.hpp"
#include "observations/gwf2hyd7.hpp"
#include "observations/obs2bas7.hpp"
#include "observations/saved_observations.hpp"
#include "transport_link/lmt7.hpp"
#include "utilities/file_types.hpp"

namespace {

using testing::HasSubstr;

// One broken input: the type it is read as, its whole content, and a part of the message that must
// refuse it.
struct Fault {
  FileType type;
  const char* content;
  const char* message;
};

/// With a file for text on unit 60, one for binary data on unit 61, and drains.
class ObservationInput : public Workbench {
 protected:
  // Calls one reader directly, without a run. The grid has 2 rows and 3 columns, so row 3 or
  // column 4 in a fault lies outside it.
  void expect_refusal(const Fault& fault, void (*read_file)(int)) {
    ModelGrid grid;
    grid.columns = 3;
    grid.rows = 2;
    grid.periods = {"10 2 1 TR"};
    // Drains need a unit of their own, or their observations would be refused as those of the
    // missing river are, before the fault in question is reached.
    create_grid(grid).FILEUNITS[DRN] = 21;
    current<GRIDDATA>().FILEUNITS[std::size_t(fault.type)] = 20;
    open(60, "");
    open_binary(61);
    expect_stop(fault.content, fault.message, [read_file] { read_file(1); });
    // Unit 60 was opened empty, so text in it would mean that output began before the input was
    // refused.
    EXPECT_EQ(written(60), "") << fault.message;
    EXPECT_EQ(written(20), fault.content);
    // Tests call this once for each fault, and the next call opens both units again.
    for (const int unit : {60, 61}) close_file(unit);
  }
};

/// A run refuses this file, which it leaves as it is.
void expect_refusal_of_run(const std::string& type, const std::string& content,
                           const std::string& message) {
  SCOPED_TRACE(message);
  ModelGrid grid;
  grid.columns = 3;
  grid.periods = {"10 2 1 TR"};
  Model model(grid);
  save_observations(model);
  // The drain in column 2 is what the DROB input observes.
  model.package("DRN", "1 0\n1\n1 1 2 0 1\n");
  model.package(type, content);
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr(message));
  EXPECT_EQ(model.read("observations"), "");
  // An LMT6 file can name itself as its output, which would empty it; this comparison would show
  // that.
  EXPECT_EQ(model.read("model." + type), content);
}

TEST_F(ObservationInput, OfHeadsIsChecked) {
  for (const Fault& fault : {
           // Faults go from the first record to later ones. A layer of -2 spreads an observation
           // over two layers, whose weights 0.5 and 0.4 make 0.9. The count of -2147483648 times
           // has no positive counterpart in an int, yet must end in a message.
           Fault{HOB, "1 1 1 0 0\n", "MAXM CAN NOT EQUAL 1"},
           Fault{HOB, "0 0 0 0 0\n", "NH LESS THAN OR EQUAL TO 0"},
           Fault{HOB, "1 0 0 61 0\n", "BINARY AND CANNOT BE USED AS TEXT"},
           Fault{HOB, "1 0 0 8 0\n", "CAN ONLY BE READ"},
           Fault{HOB, "1 0 0 77 0\n", "THE NAME FILE OPENS NO FILE ON IT"},
           Fault{HOB, "1 0 0 0 0\n1\na 1 3 1 1 5 0 0 7\n",
                 "FOR OBS    1 ROW OR COLUMN NUMBER INVALID"},
           Fault{HOB, "1 0 0 0 0\n1\na 2 1 1 1 5 0 0 7\n", "FOR OBS    1 LAYER INVALID"},
           Fault{HOB, "1 0 0 0 0\n1\na -2 1 1 1 5 0 0 7\n", "EXCEEDS MOBS"},
           Fault{HOB, "1 1 2 0 0\n1\na -3 1 1 1 5 0 0 7\n", "WHICH IS   3 -- INCREASE MAXM."},
           Fault{HOB, "1 1 2 0 0\n1\na -2 1 1 1 5 0 0 7\n1 0.5 1 0.4\n", "DO NOT SUM TO 1.0"},
           Fault{HOB, "2 0 0 0 0\n1\na 1 1 1 -2 5 0 0 7\n3\n", "ITT MUST = 1 OR 2"},
           Fault{HOB, "1 0 0 0 0\n1\na 1 1 1 -2147483648 5 0 0 7\n1\na 1 5 7\nb 1 6 7\n",
                 "MORE HEAD OBSERVATIONS THAN SPECIFIED BY NH"},
           Fault{HOB, "2 0 0 0 0\n1\na 1 1 1 1 5 0 0 7\n", "THE FILE ENDS BEFORE ALL VALUES"},
       })
    expect_refusal(fault, OBS2BAS7AR);
  expect_refusal_of_run("HOB", "1 0 0 77 0\n", "THE NAME FILE OPENS NO FILE ON IT");
}

TEST_F(ObservationInput, OfFlowsIsChecked) {
  for (const Fault& fault : {
           // Only drains have a unit, so this one fails for want of rivers. Later, counts break
           // their announcement: 2 observations or 2 cells where 1 is announced, or 1 observation
           // where 2 are.
           Fault{RVOB, "1 1 1 0\n", "RIVER PACKAGE OF GWF IS NOT OPEN"},
           Fault{CHOB, "1 1 1 0\n", "WITHOUT A FLOW PACKAGE"},
           Fault{DROB, "1 1 0 0\n", "NUMBER OF OBSERVATIONS LESS THAN OR EQUAL TO 0"},
           Fault{DROB, "1 1 1 61\n", "BINARY AND CANNOT BE USED AS TEXT"},
           Fault{DROB, "1 1 1 0\n1\n-1 1\n", "NUMBER OF OBSERVATIONS IS NEGATIVE"},
           Fault{DROB, "1 1 1 0\n1\n2 1\n", "MORE OBSERVATIONS THAN THE FILE ANNOUNCES"},
           Fault{DROB, "1 1 1 0\n1\n1 -2\n", "MORE CELLS THAN THE FILE ANNOUNCES"},
           Fault{DROB, "1 1 2 0\n1\n1 1\na 1 5 7\n1 1 2 1\n", "FEWER OBSERVATIONS THAN"},
           Fault{DROB, "1 2 1 0\n1\n1 2\na 1 5 7\n1 0 1 1\n1 1 4 1\n",
                 "SEARCH ABOVE FOR ERROR MESSAGE(S)"},
       })
    expect_refusal(fault, fault.type == RVOB   ? OBS2RIV7AR
                          : fault.type == CHOB ? OBS2CHD7AR
                                               : OBS2DRN7RP);
  // The first cell holds the drain, the second has layer 0. The listing names the cell, while the
  // message of the stop only points there.
  expect_refusal_of_run("DROB", "1 2 1 0\n1\n1 2\na 1 5 7\n1 1 2 1\n0 1 2 1\n",
                        "CELL      2 OF DRAIN OBSERVATION CELL GROUP    1");
}

TEST_F(ObservationInput, OfHydrographsIsChecked) {
  for (const Fault& fault : {
           // Unit 60 is text, but hydrographs are saved in binary form. The last fault uses unit
           // 61, so that reading gets as far as the layer "one".
           Fault{HYD, "1 60 0\nBAS HD C 1 0.5 0.5 a\n", "CANNOT BE USED IN BINARY FORM"},
           Fault{HYD, "1 0 0\nBAS HD C 1 0.5 0.5 a\n", "THE NAME FILE OPENS NO FILE ON IT"},
           Fault{HYD, "1 61 0\nBAS HD C one 0.5 0.5 a\n", "ERROR CONVERTING \"one\""},
       })
    expect_refusal(fault, GWF2HYD7BAS7AR);
}

TEST_F(ObservationInput, OfTheTransportLinkIsChecked) {
  for (const Fault& fault : {
           // Values are echoed in capitals, an unknown line as it was written.
           Fault{LMT6, "output_file_unit -3\n", "INVALID OUTPUT FILE UNIT:    -3"},
           Fault{LMT6, "OUTPUT_FILE_UNIT 60\n", "ALREADY IN USE;"},
           Fault{LMT6, "OUTPUT_FILE_UNIT 99\n", "ALREADY IN USE;"},
           Fault{LMT6, "OUTPUT_FILE_HEADER new\n", "INVALID OUTPUT_FILE_HEADER CODE: NEW"},
           Fault{LMT6, "OUTPUT_FILE_FORMAT xml\n", "INVALID OUTPUT_FILE_FORMAT SPECIFIER: XML"},
           Fault{LMT6, "OUTPUT_FILE a\n", "UNRECOGNIZED KEYWORD: OUTPUT_FILE a"},
       })
    expect_refusal(fault, LMT6AR);
  // The run itself uses these three files: its listing, this very input and the name file. Opening
  // one for output would destroy it.
  for (const char* file : {"model.lst", "model.LMT6", "model.nam"})
    expect_refusal_of_run("LMT6", std::string("OUTPUT_FILE_NAME ") + file + "\n",
                          "would be emptied");
}

}  // namespace
