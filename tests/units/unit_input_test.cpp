// What the files of the hydrogeologic units may say, and what stops the run.

#include "flow/strip.hpp"
#include "units/gwf2huf7.hpp"
#include "units/unit_file.hpp"
#include "utilities/file_types.hpp"

// Gives the hydrogeologic-unit package faulty input and looks for the message that each fault
// brings. Most files come from unit_file with one passage swapped by changed(), which leaves the
// rest as it was. The first test calls the package's routines directly for each case and then
// repeats one case as a complete model; the second runs a complete model and looks in its listing
// for the records left over.
class UnitInput : public Workbench {};

TEST_F(UnitInput, StopsOnWhatCannotBeRight) {
  const std::string confined = "0 0\n0 0\n", convertible = "1 0\n0 0\n";
  // unit_file writes no SS or SY for values of 0, so `sand` has no storage parameters and `full`
  // has both.
  const EvenUnit sand{0, 20, 1, 1}, full{0, 20, 1, 1, 1e-5, 0.2};
  const std::string good = unit_file(confined, {sand});
  struct Case {
    std::string file, message;
    // Cases that name only a file and a message run in steady state without angles or depth decay.
    std::string period = "1 1 1 SS", LVDA = "", KDEP = "";
  };
  // Each file has to pass the checks that come before its own. In the last case the SY of the
  // second unit gets past "only one storage parameter", but that unit begins at -11, below the
  // upper layer, whose cells are left without SY.
  const std::vector<Case> cases{
      {"50 0 0 0 0\n0 0\n0 0\n", "NUMBER OF HYDROGEOLOGIC UNITS MUST BE 1 OR MORE"},
      {unit_file("0 0\n0 1\n", {sand}), "LAYWT is not 0 and LTHUF is 0 for layer:   2"},
      {changed(good, "ALL 0 0", "U7 0 0"), "UNIT U7 NOT FOUND"},
      {changed(good, "u1 NONE", "u2 NONE"), "UNIT u2 NOT FOUND"},
      {good + "PRINT U2 1 HK\n", "UNIT U2 NOT FOUND"},
      {changed(unit_file(confined, {sand, sand}), "U2", "U1"),
       "TWO HYDROGEOLOGIC UNITS ARE CALLED"},
      {changed(good, " HK ", " SFR "), "Invalid parameter type for HUF Package: SFR"},
      {changed(good, "VK1 VK 1", "VK1 VK 0"),
       "Vertical K is zero in row   1 of column   1 of unit"},
      {good, "Invalid parameter type for LVDA capability: HK", "1 1 1 SS",
       "1\nA HK 1 1\n1 NONE ALL\n"},
      {good, "AN LVDA CLUSTER NAMES NO LAYER OF THE GRID", "1 1 1 SS",
       "1\nA LVDA 9 1\n3 NONE ALL\n"},
      {good, "Invalid parameter type for KDEP capability: HK", "1 1 1 SS", "",
       "1\nA HK 1 1\nU1 NONE ALL\n"},
      {changed(changed(good, "ALL 0 0", "ALL 0 1"), "HK1 HK 1", "HK1 HK 0"),
       "Horizontal K is zero"},
      {good, "no storage parameters are defined", "1 1 1 TR"},
      {unit_file(confined, {full}), "steady state and storage parameters are defined"},
      {unit_file(convertible, {{0, 20, 1, 1, 1e-5}}), "only one storage parameter", "1 1 1 TR"},
      {unit_file(convertible, {{0, 10, 1, 1, 1e-5}, {-11, 9, 1, 1, 1e-5, 0.2}}),
       "Sy not defined for cell at (layer,row,column):   1,   1,   2,", "1 1 1 TR"},
  };
  for (const Case& c : cases) {
    ModelGrid grid = strip(2, -5, -7);
    grid.periods = {c.period};
    expect_stop(grid, ZAR2, c.file, c.message, [this, &c] {
      // Opens a text and enters its unit number under the file type; an empty text leaves the
      // entry untouched.
      const auto add = [this](FileType type, int unit, const std::string& content) {
        if (content.empty()) return;
        open(unit, content);
        current<GRIDDATA>().FILEUNITS[std::size_t(type)] = unit;
      };
      add(LVDA, 21, c.LVDA);
      add(KDEP, 22, c.KDEP);
      // The files must be entered before this call. The expected stop may come from either
      // routine.
      GWF2HUF7RPGD(1);
      GWF2HUF7FORM(1, 1, 1, 1);
    });
    // The next case opens the same two numbers again.
    close_file(21);
    close_file(22);
  }
  // Drops the data that the direct calls left behind before a complete model runs.
  release<HUFDATA>(1);
  release<FLOWDATA>(1);
  Model model(strip(2, -5, -7));
  model.package("ZAR2", cases[0].file);
  model.package("PCG", SOLVER);
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), testing::HasSubstr(cases[0].message));
}

// Headers that count too few parameters leave the others unread.
TEST_F(UnitInput, WarnsOfParametersThatNothingReads) {
  Model model(strip(1, -5, -7));
  const std::string units = unit_file("0\n0\n", {{0, 20, 1, 1}});
  model.package("ZAR2", units + "PRINT U1 0 HK\nMORE HK 1 1\nU1 NONE ALL\n");
  model.package("LVDA", "0\n\n# no angles\nTURN LVDA 30 1\n1 NONE ALL\n");
  model.package("KDEP", "0\nFADES KDEP 0.03 1\nU1 NONE ALL\n");
  model.package("PCG", SOLVER);
  model.run_well();
  const std::string listing = model.listing();
  for (const char* record : {"model.ZAR2, LINE 15:\n MORE HK 1 1\n",
                             "model.LVDA, LINE 4:\n TURN LVDA", "model.KDEP, LINE 2:\n FADES KDEP"})
    EXPECT_THAT(listing, testing::HasSubstr(record));
}
