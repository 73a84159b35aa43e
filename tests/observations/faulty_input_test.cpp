// Input that can't be right stops the run with one clear message, and harms no file.

#include "observations/saved_observations.hpp"

namespace {

using testing::HasSubstr;

struct Fault {
  const char* type;
  const char* content;
  const char* message;
};

void expect_refusal(const Fault& fault) {
  SCOPED_TRACE(fault.message);
  ModelGrid grid;
  grid.columns = 3;
  grid.rows = 2;
  grid.periods = {"10 2 1 TR"};
  Model model(grid);
  model.name_file_line("DATA(BINARY) 61 binary REPLACE");
  save_observations(model);
  model.package("DRN", "1 0\n1\n1 1 2 0 1\n");
  model.package(fault.type, fault.content);
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr(fault.message));
  EXPECT_EQ(model.read("observations"), "");
  EXPECT_EQ(model.read(std::string("model.") + fault.type), fault.content);
}

TEST(HeadObservations, RefuseFaultyInput) {
  for (const Fault& fault : {
           Fault{"HOB", "1 1 1 0 0\n", "MAXM CAN NOT EQUAL 1"},
           Fault{"HOB", "0 0 0 0 0\n", "NH LESS THAN OR EQUAL TO 0"},
           Fault{"HOB", "1 0 0 61 0\n", "BINARY AND CANNOT BE USED AS TEXT"},
           Fault{"HOB", "1 0 0 12 0\n", "CAN ONLY BE READ"},
           Fault{"HOB", "1 0 0 77 0\n", "THE NAME FILE OPENS NO FILE ON IT"},
           Fault{"HOB", "1 0 0 0 0\n1\na 1 3 1 1 5 0 0 7\n",
                 "FOR OBS    1 ROW OR COLUMN NUMBER INVALID"},
           Fault{"HOB", "1 0 0 0 0\n1\na 2 1 1 1 5 0 0 7\n", "FOR OBS    1 LAYER INVALID"},
           Fault{"HOB", "1 0 0 0 0\n1\na -2 1 1 1 5 0 0 7\n", "EXCEEDS MOBS"},
           Fault{"HOB", "1 1 2 0 0\n1\na -3 1 1 1 5 0 0 7\n", "WHICH IS   3 -- INCREASE MAXM."},
           Fault{"HOB", "1 1 2 0 0\n1\na -2 1 1 1 5 0 0 7\n1 0.5 1 0.4\n", "DO NOT SUM TO 1.0"},
           Fault{"HOB", "2 0 0 0 0\n1\na 1 1 1 -2 5 0 0 7\n3\n", "ITT MUST = 1 OR 2"},
           Fault{"HOB", "1 0 0 0 0\n1\na 1 1 1 -2147483648 5 0 0 7\n1\na 1 5 7\nb 1 6 7\n",
                 "MORE HEAD OBSERVATIONS THAN SPECIFIED BY NH"},
           Fault{"HOB", "2 0 0 0 0\n1\na 1 1 1 1 5 0 0 7\n", "THE FILE ENDS BEFORE ALL VALUES"},
       })
    expect_refusal(fault);
}

TEST(FlowObservations, RefuseFaultyInput) {
  for (const Fault& fault : {
           Fault{"RVOB", "1 1 1 0\n", "RIVER PACKAGE OF GWF IS NOT OPEN"},
           Fault{"CHOB", "1 1 1 0\n", "WITHOUT A FLOW PACKAGE"},
           Fault{"DROB", "1 1 0 0\n", "NUMBER OF OBSERVATIONS LESS THAN OR EQUAL TO 0"},
           Fault{"DROB", "1 1 1 61\n", "BINARY AND CANNOT BE USED AS TEXT"},
           Fault{"DROB", "1 1 1 0\n1\n-1 1\n", "NUMBER OF OBSERVATIONS IS NEGATIVE"},
           Fault{"DROB", "1 1 1 0\n1\n2 1\n", "MORE OBSERVATIONS THAN THE FILE ANNOUNCES"},
           Fault{"DROB", "1 1 1 0\n1\n1 -2\n", "MORE CELLS THAN THE FILE ANNOUNCES"},
           Fault{"DROB", "1 1 2 0\n1\n1 1\na 1 5 7\n1 1 2 1\n", "FEWER OBSERVATIONS THAN"},
           Fault{"DROB", "1 2 1 0\n1\n1 2\na 1 5 7\n1 0 1 1\n1 1 4 1\n",
                 "SEARCH ABOVE FOR ERROR MESSAGE(S)"},
           Fault{"DROB", "1 2 1 0\n1\n1 2\na 1 5 7\n1 1 2 1\n0 1 2 1\n",
                 "CELL      2 OF DRAIN OBSERVATION CELL GROUP    1"},
       })
    expect_refusal(fault);
}

TEST(Hydrographs, RefuseFaultyInput) {
  for (const Fault& fault : {
           Fault{"HYD", "1 60 0\nBAS HD C 1 0.5 0.5 a\n", "CANNOT BE USED IN BINARY FORM"},
           Fault{"HYD", "1 0 0\nBAS HD C 1 0.5 0.5 a\n", "THE NAME FILE OPENS NO FILE ON IT"},
           Fault{"HYD", "1 61 0\nBAS HD C one 0.5 0.5 a\n", "ERROR CONVERTING \"one\""},
       })
    expect_refusal(fault);
}

TEST(TransportLink, RefusesFaultyInput) {
  for (const Fault& fault : {
           Fault{"LMT6", "output_file_unit -3\n", "INVALID OUTPUT FILE UNIT:    -3"},
           Fault{"LMT6", "OUTPUT_FILE_UNIT 60\n", "ALREADY IN USE;"},
           Fault{"LMT6", "OUTPUT_FILE_UNIT 99\n", "ALREADY IN USE;"},
           Fault{"LMT6", "OUTPUT_FILE_HEADER new\n", "INVALID OUTPUT_FILE_HEADER CODE: NEW"},
           Fault{"LMT6", "OUTPUT_FILE_FORMAT xml\n", "INVALID OUTPUT_FILE_FORMAT SPECIFIER: XML"},
           Fault{"LMT6", "OUTPUT_FILE a\n", "UNRECOGNIZED KEYWORD: OUTPUT_FILE a"},
           Fault{"LMT6", "OUTPUT_FILE_NAME model.lst\n", "and would be emptied"},
           Fault{"LMT6", "OUTPUT_FILE_NAME model.LMT6\n", "and would be emptied"},
           Fault{"LMT6", "OUTPUT_FILE_NAME model.nam\n", "it would be emptied"},
       })
    expect_refusal(fault);
}

}  // namespace
