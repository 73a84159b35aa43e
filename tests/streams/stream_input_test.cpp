/*
 * Feeds the SFR reader input it must refuse, and input that leaves it nothing to do. Each bad file
 * goes straight to the two reading calls, without a solver, and must stop with the message beside
 * it and a place in the file. The first one then runs through a whole model, which must fail with
 * an exit code. Headers without work must let a model finish with the package off.
 */
#include "streams/gwf2sfr7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

class StreamInput : public Workbench {
 protected:
  // Valid reaches need only column 1; two columns put column 9 of the first bad file outside the
  // grid.
  StreamInput() { cells.columns = 2; }
  ~StreamInput() override { release<SFRDATA>(1); }

  ModelGrid cells;
};

TEST_F(StreamInput, BadValuesStopTheRunWithOneMessage) {
  const std::string reach = "1 1 1 1 1 50\n", period = "1 1 0\n", rates = " 5 0 0 0 ";
  // An end gives conductivity, thickness, top and width; bed leaves out the width, for the cases
  // with ICALC 2 to 4.
  const std::string ends = "0.1 1 10 4\n0.1 1 9 4\n", bed = "0.1 1 10\n0.1 1 9\n";
  // Links "1 1 0" and an ending of 0.03 make the line "1 1 1 0 5 0 0 0 0.03": segment 1, ICALC 1,
  // running into segment 1, which is why that case feeds itself.
  const auto segment = [&](const std::string& links, const std::string& more) {
    return "1 1 0 0 1 0 0 0\n" + reach + period + "1 " + links + rates + more;
  };
  const struct {
    std::string file, message;
  } CASES[] = {
      {"1 1 0 0 1 0 0 0\n1 1 9 1 1 50\n", "COL"},
      {"1 1 0 0 1 0 0 0\n1 1 1 2 1 50\n", "SEGMENT MUST BE GREATER THAN 0 AND LESS THAN NSS"},
      {"2 2 0 0 1 0 0 0\n1 1 1 1 2 50\n", "REACHES MUST BE NUMBERED CONSECUTIVELY"},
      {"2 2 0 0 1 0 0 0\n1 1 1 2 1 50\n", "SEGMENTS MUST BE IN ORDER FROM 1 THROUGH NSS"},
      {"1 1 0 0 1 0 0 0\n1 1 1 1 1 0\n", "HAS NO LENGTH"},
      {"-1 1 0 0 1 0 0 0 6\n", "ISFROPT MUST LIE BETWEEN 0 AND 5"},
      {"-1 1 1 1 1 0 0 0 1\n", "DO NOT SUPPORT PARAMETERS"},
      {"-1 1 0 0 1 0 0 0 3 10 0 1 0\n", "AT LEAST ONE COLUMN OF SOIL"},
      {"-1 1 0 0 1 0 0 0 1 0\n1 1 1 1 1 50 10 0 1 1\n", "SLOPE IS SPECIFIED LESS THAN OR EQUAL"},
      {"1 1 0 0 1 0 0 0\n" + reach + "2 1 0\n", "CANNOT SPECIFY MORE THAN NSS STREAM SEGMENTS"},
      {"1 1 0 0 1 0 0 0\n" + reach + "-1 1 0\n", "MUST BE DEFINED FOR FIRST STRESS PERIOD"},
      {"1 1 0 0 1 0 0 0\n" + reach + period + "2 1 0 0\n", "READING ENTRY      1 OF ITEM 6A"},
      {segment("5 0 0", ""), "icalc problem"},
      {segment("1 1 0", "0.03\n" + ends), "RECEIVES OR FEEDS ITSELF"},
      {segment("1 0 0", "0\n" + ends), "ROUGHNESS COEFFICIENT WHEN ICALC = 1 IS LESS"},
      {segment("1 0 0", "0.03\n0.1 1 10 0\n0.1 1 9 4\n"), "ITS WIDTH IS NOT ABOVE 0"},
      {segment("0 0 0", "\n0.1 1 10 -4 1\n0.1 1 9 4 1\n"), "ITS WIDTH IS BELOW 0"},
      {segment("1 0 0", "0.03\n0.1 1 9 4\n0.1 1 9 4\n"), "SLOPE IS ZERO OR NEGATIVE"},
      {segment("2 0 0", "0.03 0.1\n" + bed + "1 2 3 4 5 6 7 8\n3 2 1 0 0 1 2 3\n"),
       "DOES NOT BEGIN WITH ZERO"},
      {segment("2 0 0", "0.03 0.1\n" + bed + "0 2 3 4 5 6 7 8\n3 2 1 -1 0 1 2 3\n"),
       "HAS A NEGATIVE Z DISTANCE"},
      {segment("2 0 0", "0.03 0.1\n" + bed + "8*0\n3 2 1 0 0 1 2 3\n"), "HAS NO WIDTH"},
      {segment("1 0 0", "0.03\n-1 1 10 4\n-1 1 9 4\n"), "CONDUCTIVITY IS BELOW 0"},
      {segment("3 0 0", "0 0.4 1 0\n" + bed), "CDPTH AND FDPTH MUST BE ABOVE 0"},
      {segment("4 0 0 1", "\n" + bed), "IS LESS THAN TWO"},
      {segment("4 0 0 51", "\n" + bed), "MAXIMUM NUMBER OF 50 POINTS"},
      {segment("4 0 0 2", "\n" + bed + "1 1\n1 2\n1 2\n"), "LESS THAN OR EQUAL TO PRECEDING VALUE"},
      {"1 1 0 0 0 0 0 0\n" + reach + period + "1 1 0 0" + rates + "0.03\n" + ends,
       "CONSTANT FOR MANNINGS EQUATION IS NOT ABOVE 0"},
  };
  for (const auto& c : CASES) {
    expect_stop(cells, SFR, c.file, c.message, [] {
      // The period input follows the header and reaches in the file, so the calls keep this order
      // and a case may stop in either.
      GWF2SFR7AR(1);
      GWF2SFR7RP(1, {}, 1);
    });
    EXPECT_THAT(listing_text(), testing::HasSubstr("unit20, LINE")) << c.message;
  }
  Model model(cells);
  model.package("SFR", CASES[0].file);
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), testing::HasSubstr("FILE: model.SFR, LINE"));
}

TEST_F(StreamInput, APackageWithNothingToDoSwitchesItselfOff) {
  // No reaches, no segments, and a parameter without segment definitions. Nothing follows the
  // header, so reading on would meet the end of the file.
  for (const char* file : {"0 1 0 0 1 0 0 0\n", "1 0 0 0 1 0 0 0\n", "1 1 1 0 1 0 0 0\n"}) {
    cells.ibound = {"INTERNAL 1 (FREE) 0\n1 -1"};
    Model model(cells);
    model.add_flow_and_solver();
    model.package("SFR", file);
    model.run_well();
    EXPECT_THAT(model.listing(), testing::HasSubstr("SFR PACKAGE BEING TURNED OFF"));
  }
}

}  // namespace
