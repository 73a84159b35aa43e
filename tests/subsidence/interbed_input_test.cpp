// Bad input stops the run with one message that tells what to mend.

#include <algorithm>

#include "subsidence/gwf2ibs7.hpp"
#include "subsidence/gwf2sub7.hpp"
#include "subsidence/gwf2swt7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

/// One column of two layers, 10 m thick, with two time steps.
class InterbedInput : public Workbench {
 protected:
  // Each period holds one step, so a test can make the second one steady through SSFLAG(2). Only
  // the IBS unit is set for all tests; those of SUB and SWT set their own.
  InterbedInput() {
    ModelGrid column;
    column.layers = 2;
    column.bottoms = {-10, -20};
    column.periods.assign(2, "1 1 1 TR");
    create_grid(column).FILEUNITS[IBS] = 20;
  }
  ~InterbedInput() override {
    release<IBSDATA>(1);
    release<SUBDATA>(1);
    release<SWTDATA>(1);
  }
};

const std::string ZERO = "CONSTANT 0\n";

// Describes one system of delay beds in layer 1, with one material zone and 3 nodes. The materials
// are the three values of that zone. The text ends with the zone array, so a file that asks for
// output has to append its units and its plan.
std::string delay_beds(const std::string& materials, const std::string& thickness,
                       const std::string& zone) {
  return "0 0 0 1 1 3\n1\nCONSTANT 1\n" + materials + "\n" + ZERO + ZERO + ZERO + ZERO +
         "CONSTANT " + thickness + "\nCONSTANT " + zone + "\n";
}

TEST_F(InterbedInput, OfSubIsChecked) {
  GRIDDATA& grid = current<GRIDDATA>();
  // The unit is set anew before each call, so that no case depends on what the one before it left
  // there.
  const auto read = [&grid] {
    grid.FILEUNITS[SUB] = 20;
    GWF2SUB7AR(1);
  };
  const std::string beds = ZERO + ZERO + ZERO + ZERO + ZERO, no_units = " 0 0 0 0 0 0 0 0 0 0\n";
  // A text need hold no more than what is read before its stop. In the first line the third number
  // counts the systems without delay, the fourth those with delay, the fifth the material zones
  // and the sixth the nodes. So "0 0 2" wants two layer numbers on one line, and gets one.
  const std::vector<std::pair<std::string, std::string>> cases{
      {"0 0 0 0\n", "NO LAYERS WITH INTERBED STORAGE OF EITHER TYPE"},
      {"0 0 0 1 0 3\n", "At least one property zone must be specified"},
      {"0 0 0 1 1 1\n", "(NN) should be at least 2"},
      {"0 0 2\n1\n2\n", "THE LINE ENDS BEFORE ALL VALUES ARE READ"},
      {"0 0 1\n3\n", "IMPROPER LAYER ASSIGNMENT FOR NO-DELAY SYSTEM"},
      {"0 0 0 1 1 3\n0\n", "IMPROPER LAYER ASSIGNMENT FOR DELAY SYSTEM"},
      {"0 0 0 1 1 3\n1\nCONSTANT 0.5\n", "Delay beds were not found"},
      {delay_beds("1 1 1", "0", "1"), "A VALUE OF ZERO WAS FOUND IN THE DZ ARRAY"},
      {delay_beds("1 1 1", "1", "2"), "LAYER 1, ROW 1, COLUMN 1 LIE IN MATERIAL ZONE 2, WHICH IS "},
      {delay_beds("0 0 0", "1", "1"), "WHICH HAS NEITHER CONDUCTIVITY NOR ELASTIC STORAGE"},
      {"0 0 0 1 1 3 0 0 0 0 30\n1\nCONSTANT 1\n", "CANNOT BE READ FROM RESTART RECORDS"},
      {"0 0 0 1 1 3 0 0 0 40\n1\nCONSTANT 1\n", "UNIT   40 IS NEEDED"},
      // A flag asks for results that no file can take.
      {"0 1 1\n1\n" + beds + "0 0" + no_units + "1 1 1 1 0 1\n", "UNIT    0 IS NEEDED"},
      {"0 2 1\n1\n" + beds + "0 0" + no_units + "1 1 1 1 0 0\n", "END OF FILE REACHED"}};
  // The case with 30 as its eleventh number reads this file, so it has to be filled before the
  // loop and set back to its start, or the read would begin behind the 6.
  open_binary(30);
  write_binary(30, 6);  // nodes of another model
  binary_input(30).go_to({});
  for (const auto& [content, message] : cases) expect_stop(content, message, read);
  // The grid keeps this change, so it has to follow the cases above. The empty file shows that the
  // periods are checked before any input is read.
  grid.SSFLAG(2) = 1;
  expect_stop("", "FIRST ARE STEADY-STATE", read);
}

// Flags 10 and 12 save the critical heads of beds without delay, and of those with it.
TEST_F(InterbedInput, NeedsNoFileForBedsThatTheModelLacks) {
  current<GRIDDATA>().FILEUNITS[SUB] = 20;
  const std::string no_units = "0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0\n1 2 1 9 ";
  // Position 2 is the second number of the first line: "0 0 0 1 1 3" becomes "0 1 0 1 1 3", which
  // announces one line of output plan.
  const std::string delayed = delay_beds("1 1 1", "1", "1").replace(2, 1, "1");
  const std::string prompt = "0 1 1\n1\n" + ZERO + ZERO + ZERO + ZERO + ZERO;
  for (const std::string& file : {delayed + no_units + "0 0 0 0 0 0 0 0 0 1\n",
                                  prompt + no_units + "0 0 0 0 0 0 0 0 0 0 0 1\n"}) {
    open(20, file);
    EXPECT_NO_THROW(GWF2SUB7AR(1)) << listing_text();
    close_file(20);
  }
}

TEST_F(InterbedInput, OfSwtIsChecked) {
  GRIDDATA& grid = current<GRIDDATA>();
  const auto read = [&grid] {
    grid.FILEUNITS[SWT] = 20;
    GWF2SWT7AR(1);
  };
  // One system of beds in layer 2. A case spoils a single value: the load on the ground, the first
  // of the two indices, or the void ratio, where -1 makes 1 + e zero.
  const auto beds = [](const std::string& weight, const std::string& index,
                       const std::string& void_ratio) {
    return "0 0 1 0 0 1 0\n2\n0\nCONSTANT " + weight + "\nCONSTANT 2\nCONSTANT 2\nCONSTANT 1\n" +
           "CONSTANT " + index + "\nCONSTANT 1\nCONSTANT " + void_ratio + "\n" + ZERO + ZERO + ZERO;
  };
  // Where two cases share an input, each looks for another part of the same message.
  const std::vector<std::pair<std::string, std::string>> cases{
      {"0 0 0\n", "NO LAYERS WITH INTERBED STORAGE WERE SPECIFIED"},
      {"0 0 1\n3\n", "IMPROPER LAYER ASSIGNMENT FOR SUB-WT SYSTEM"},
      // 10 m of ground weigh 20 and bear 10 m of water: 30 too little, and 20 in the cell below
      {beds("-40", "1", "0.5"), "NEGATIVE EFFECTIVE STRESS VALUE AT (ROW,COL,LAY):    1    1    1"},
      {beds("-40", "1", "0.5"), "STRESS = -30.000, HEAD = 0.0000\n THE SAME HOLDS FOR 1 FURTHER"},
      {beds("1", "-1", "0.5"), "SYSTEM 1 HAVE NO POSSIBLE STORAGE IN LAYER 2, ROW 1, COLUMN 1"},
      // 20 m of ground and 1 on top weigh 41 and bear 20 m of water; 5 m less of each at the centre
      {beds("1", "-1", "0.5"), "THE STRESS AT THEIR CENTRE\n STRESS = 16.000, HEAD = 0.0000"},
      {beds("1", "1", "-1"), "HAVE NO POSSIBLE STORAGE"}};
  for (const auto& [content, message] : cases) expect_stop(content, message, read);
  // Layer 2 now ends at -10, where it begins, so the cell of the beds has no thickness left. The
  // cases above need its 10 m and must run first.
  grid.BOTELEV(1, 1, 2) = -10;
  expect_stop("0 0 1\n2\n", "zero or negative layer thickness", read);
  grid.NCONFBED = 1;
  expect_stop("", "QUASI-3D confining beds cannot", read);
}

TEST_F(InterbedInput, OfIbsIsChecked) {
  GRIDDATA& grid = current<GRIDDATA>();
  // The second step is to save subsidence, and has no file.
  const std::string six = "         0         0         0         0         0         0\n";
  // No layer has beds here, yet the flag still counts. Since the call that reads the input has to
  // stop by itself, a missing unit is found before the first step is computed.
  expect_stop("         0         1\n 0 0\n" + six + six +
                  "         0         0         0         1         0         0\n",
              "UNIT    0 IS NEEDED", [] { GWF2IBS7AR(1); });
  grid.FILEUNITS[SUB] = 21;
  expect_stop("", "THE IBS AND SUB PACKAGE SHOULD NOT BOTH BE USED IN", [] { GWF2IBS7AR(1); });
  grid.SSFLAG(2) = 1;
  expect_stop("", "INTERBED STORAGE INAPPROPRIATE FOR A STEADY-STATE", [] { GWF2IBS7RP(2, 1); });
}

}  // namespace
