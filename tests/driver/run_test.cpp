// Runs of the program as a user starts them, without a flow package: heads stay as they start.

#include <chrono>
#include <filesystem>

#include "driver/run_clock.hpp"
#include "support.hpp"

namespace {

using testing::HasSubstr;
using testing::Not;

TEST(Run, StepsThroughAllPeriodsAndKeepsTheHeads) {
  ModelGrid grid;
  grid.layers = 2;
  grid.rows = 2;
  grid.columns = 3;
  grid.bottoms = {-1, -2};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 0 1\n1 1 -1", "CONSTANT 1"};
  grid.heads = "CONSTANT 7.5";
  // A steady period may have length 0. In the second, the first step is 19 x (1.5 - 1) / (1.5^3 -
  // 1) = 4, and each later one is 1.5 times as long.
  grid.periods = {"0 1 1 SS", "19 3 1.5 TR"};
  Model model(grid);
  model.run_well();
  // Values run by column, then row, then layer. The second is the no-flow cell of layer 1, which
  // shows -999 in place of its starting head.
  EXPECT_EQ(model.heads(),
            (std::vector<double>{7.5, -999, 7.5, 7.5, 7.5, 7.5, 7.5, 7.5, 7.5, 7.5, 7.5, 7.5}));
  // Steps of 4, 6 and 9 days make the 19 of the period.
  EXPECT_EQ(model.saved_heads().size(), 2U * 4);
  EXPECT_THAT(model.listing(), HasSubstr("INITIAL TIME STEP SIZE =   4.000000"));
  EXPECT_THAT(model.listing(), HasSubstr("STRESS PERIOD TIME 1.64160E+06  27360.      456.00      "
                                         "19.000     5.20192E-02"));
  EXPECT_THAT(model.read("console"), HasSubstr(" Normal termination of simulation"));
  EXPECT_EQ(model.read("errors"), "");

  const std::string saved = model.read("heads");
  // With standard output closed, the next file the program opens could get its descriptor, and
  // console text would end up among the results. Equal heads rule that out.
  EXPECT_EQ(run_program(model, "model.nam >&-"), 0) << "without a console, as under a scheduler";
  EXPECT_EQ(model.read("heads"), saved);
}

TEST(Examples, RunAndBalance) {
  // The folder's name is also that of the name file and the listing in it. Each example runs in a
  // copy, so its results stay out of the source tree.
  for (const auto& example : std::filesystem::directory_iterator(TELLURA_SOURCE "/examples")) {
    const Folder folder;
    const std::string name = example.path().filename().string();
    std::filesystem::copy(example.path(), folder.path(""));
    EXPECT_EQ(run_program(folder, name), 0) << name;
    EXPECT_THAT(folder.read(name + ".lst"), testing::ContainsRegex("DISCREPANCY = +-?0.00 "));
  }
}

// `content` replaces the whole of `file` in a model that is otherwise complete, and `message` is
// the part of the error text to look for.
struct BadInput {
  std::string file, content, message;
};

// GoogleTest finds this by argument-dependent lookup and names a failed case by its message
// instead of dumping the bytes of the struct.
void PrintTo(const BadInput& input, std::ostream* out) { *out << input.message; }

/// Every fault ends the run with exit status 1, a message in the listing that names the place, and
/// a line on standard error.
class StopsOnBadInput : public testing::TestWithParam<BadInput> {};

TEST_P(StopsOnBadInput, AndSaysWhere) {
  ModelGrid grid;
  grid.periods = {"1 1 1 SS", "1 1 1 TR"};
  Model model(grid);
  // These files are part of every case, so that a case can replace one by its name alone. Zones
  // and multipliers may be 0 in number, parameter values may not, so that file has one entry.
  model.name_file_line("ZONE 14 zones");
  model.name_file_line("MULT 15 multipliers");
  model.name_file_line("PVAL 16 values");
  model.write("zones", "0\n");
  model.write("multipliers", "0\n");
  model.write("values", "1\nhk 3\n");
  // Has to come after the valid files, as it overwrites one of them.
  model.write(GetParam().file, GetParam().content);
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr(GetParam().message));
  EXPECT_THAT(model.read("errors"),
              AllOf(HasSubstr("see model.lst"), HasSubstr(GetParam().message)));
  EXPECT_THAT(model.read("console"), Not(HasSubstr("Normal termination")));
}

// One layer, row and column, and two stress periods. The surfaces are the column width, the row
// width, the top and the bottom, so a case that appends period lines to both strings gets as far
// as the periods.
const std::string grid_record = "1 1 1 2 4 2\n0\n";
const std::string surfaces = "CONSTANT 1\nCONSTANT 1\nCONSTANT 0\nCONSTANT -1\n";

// The 70000 x 70000 x 9 cells are 44.1 billion, far beyond a 32-bit integer. With 5000 steps that
// grow by 1.2, the divisor 1.2^5000 is about 1E396, more than a double holds, which leaves no
// usable first step. The last case gives one of the two periods that its first line promises.
INSTANTIATE_TEST_SUITE_P(
    Discretization, StopsOnBadInput,
    testing::Values(
        BadInput{"model.dis", "1 1 1\n0\n", "MUST ALL BE GIVEN"},
        BadInput{"model.dis", "1 0 1 1 4 2\n0\n", "AT LEAST ONE LAYER, ROW AND COLUMN"},
        BadInput{"model.dis", "70000 70000 9 1 4 2\n0\n", "MORE CELLS THAN"},
        BadInput{"model.dis", "one 1 1 1 4 2\n0\n", "ERROR CONVERTING \"one\" TO AN INTEGER"},
        BadInput{"model.dis", grid_record + "CONSTANT 0\n", "THE WIDTH OF COLUMN 1"},
        BadInput{"model.dis", grid_record + surfaces + "1 1 1 S\n", "MUST BE EITHER \"SS\""},
        BadInput{"model.dis", grid_record + surfaces + "1 0 1 SS\n", "AT LEAST ONE TIME STEP"},
        BadInput{"model.dis", grid_record + surfaces + "0 1 1 TR\n", "PERLEN MUST NOT BE 0.0"},
        BadInput{"model.dis", grid_record + surfaces + "1 1 0 TR\n", "TSMULT MUST BE GREATER"},
        BadInput{"model.dis", grid_record + surfaces + "-1 1 1 SS\n", "PERLEN CANNOT BE LESS"},
        BadInput{"model.dis", grid_record + surfaces + "1 5000 1.2 TR\n1 1 1 SS\n", "TOO SHORT"},
        BadInput{"model.dis", grid_record + surfaces + "1 1 1 SS\n", "END OF FILE"}));

// The first case lacks the starting heads, so the place named is the last line there is. A format
// of `(5X)` has room for no number. `M1+M2` without blanks is read as one name. `hk` and `HK` are
// the same parameter.
INSTANTIATE_TEST_SUITE_P(
    BasicPackage, StopsOnBadInput,
    testing::Values(
        BadInput{"model.bas", "FREE\nCONSTANT 1\n-999\n", "FILE: model.bas, LINE 3"},
        BadInput{"model.bas", "FREE\nCONSTANT 1\nnan\nCONSTANT 0\n", "\"nan\" IS NOT A REAL"},
        BadInput{"model.oc", "HEAD SHOW\n", "ERROR READING OUTPUT CONTROL"},
        BadInput{"model.oc", "HEAD SAVE FORMAT (5X)\n", "FILE: model.oc, LINE 1"},
        BadInput{"model.oc", "# nothing but a comment\n", "END OF FILE"},
        BadInput{"multipliers", "1\nM FUNCTION\nM1+M2\n", "NOT BEEN PREVIOUSLY DEFINED:M1+M2"},
        BadInput{"values", "2\nhk 1\nHK 2\n", "LISTED MORE THAN ONCE"},
        BadInput{"values", "0\n", "NPVAL IN PARAMETER INPUT FILE MUST BE > 0"},
        BadInput{"values", "1\nnobodys 1\n", "\"nobodys   \" IN PARAMETER INPUT FILE HAS NOT"}));

TEST(CrossSection, NeedsOneRow) {
  ModelGrid grid;
  grid.rows = 2;
  grid.options = "FREE XSECTION";
  Model model(grid);
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr("A CROSS SECTION MUST HAVE ONE ROW"));
}

TEST(NameFile, IsFoundByItsArgumentOrTheReply) {
  Model model(ModelGrid{});
  model.run_well();  // writes model.nam
  EXPECT_EQ(run_program(model, "model"), 0);
  // A name with a blank works as a quoted argument, which stays whole.
  model.write("my model.nam", model.read("model.nam"));
  EXPECT_EQ(run_program(model, "'my model'"), 0);
  // The reply may begin with an empty line and with blanks. Only its first word counts, so `more`
  // is dropped and model.nam is found.
  model.write("reply", "\n model more\n");
  EXPECT_EQ(run_program(model, "<reply"), 0);

  EXPECT_EQ(run_program(model, "other"), 1);
  EXPECT_THAT(model.read("errors"), HasSubstr("Can't find name file other or other.nam"));
  EXPECT_EQ(run_program(model, ""), 1) << "the console's end must not be waited for";
}

TEST(NameFile, StopsOnEntriesThatCannotBeRight) {
  // `told_in` is the place of the message. What is wrong before the listing can be opened goes to
  // standard error; later entries are reported in the listing.
  struct {
    const char* content;
    const char* message;
    const char* told_in;
  } const cases[] = {
      {"", "NAME FILE IS EMPTY.", "errors"},
      {"DIS 11 model.dis\n", "FIRST ENTRY IN NAME FILE MUST BE \"LIST\".", "errors"},
      {"LIST 7 model.nam\n", "it is in use on unit 99", "errors"},
      {"LIST 7 model.dis\n#\nDIS 8 ./model.dis\n", "another entry names it", "errors"},
      {"LIST 7 model.lst\nWELL 8 model.dis\n", "ILLEGAL FILE TYPE IN NAME FILE: WELL", "model.lst"},
      {"LIST 7 model.lst\nDIS 7 model.dis\n", "BECAUSE UNIT IS ALREADY BEING USED", "model.lst"},
      {"LIST 7 model.lst\nDIS 0 model.dis\n", "MUST BE 1 OR MORE", "model.lst"},
      {"LIST 7 model.lst\nDIS 8 missing\n", "*** ERROR OPENING FILE \"missing\"", "model.lst"},
      {"LIST 7 model.lst\nDIS 8 model.dis\nDATA 9 model.dis REPLACE\n", "in use on unit 8",
       "model.lst"},
      {"LIST 7 model.lst\nBAS6 8 model.bas\n", "DIS file must be specified", "model.lst"},
      {"LIST 7 model.lst\n", "BAS PACKAGE FILE HAS NOT BEEN OPENED.", "model.lst"},
  };
  const Model model(ModelGrid{});
  // Taken before the first case and compared after the last, so damage by any of the runs shows.
  const std::string dis = model.read("model.dis");
  for (const auto& c : cases) {
    model.write("model.nam", c.content);
    EXPECT_EQ(run_program(model, "model.nam"), 1) << c.content;
    EXPECT_THAT(model.read(c.told_in), HasSubstr(c.message));
  }
  EXPECT_EQ(model.read("model.dis"), dis) << "input must never be emptied";
}

TEST(Run, DoesNotWriteOverWhatItHasRead) {
  Model model(ModelGrid{});
  model.write("arrays", "7\n");
  // OPEN/CLOSE shuts the file again once the array is read, so its unit no longer shows that it is
  // input. The run has to remember the files it has read.
  model.write("model.bas", "FREE\nCONSTANT 1\n-999\nOPEN/CLOSE arrays 1 (FREE) -1\n");
  const std::string files =
      "LIST 7 model.lst\nDIS 11 model.dis\nBAS6 12 model.bas\nOC 13 model.oc\n";
  for (const std::string input : {"arrays", "model.nam"}) {
    model.write("model.nam", files + "DATA(BINARY) 51 " + input + "\n");
    // Read after the name file is written, because in the second round the name file is itself the
    // input to be kept.
    const std::string before = model.read(input);
    EXPECT_EQ(run_program(model, "model.nam"), 1);
    EXPECT_THAT(model.read("errors"), HasSubstr("CANNOT BE WRITTEN: THE RUN HAS READ IT"));
    EXPECT_EQ(model.read(input), before);
    EXPECT_THAT(model.listing(), Not(HasSubstr("STRESS PERIOD NO."))) << "before the first period";
  }
  // The heads of one run are the start of the next one, which may save its own in their place.
  for (const std::string status : {"", " REPLACE"}) {
    model.write("model.bas", "FREE\nCONSTANT 1\n-999\nCONSTANT 3\n");
    model.write("model.nam", files + "DATA(BINARY) 51 heads" + status + "\n");
    EXPECT_EQ(run_program(model, "model.nam"), 0);
    const std::string heads = model.read("heads");
    model.write("model.bas", "FREE\nCONSTANT 1\n-999\nOPEN/CLOSE heads 1 (BINARY) -1\n");
    // The starting head of 3 never changes without flow, so this run must write the same bytes as
    // the one before, with nothing appended and nothing lost.
    EXPECT_EQ(run_program(model, "model.nam"), 0) << status;
    EXPECT_EQ(model.read("heads"), heads);
  }
}

TEST(Run, ThatItsInputStopsLeavesTheOldResults) {
  Model model(ModelGrid{});
  model.run_well();
  const std::string heads = model.read("heads");
  // Rain of the first period, which the name file takes for a result.
  model.write("rain", "1\n");
  // Unit 60 is declared as output to be replaced, while the recharge reads it in the first period.
  // Emptying it when the name file is read would lose the rain before its first use.
  model.name_file_line("DATA 60 rain REPLACE");
  model.package("RCH", "1 0\n1\nEXTERNAL 60 1 (FREE) 0\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.read("errors"), HasSubstr("FILE rain CANNOT BE WRITTEN"));
  EXPECT_EQ(model.read("rain"), "1\n");
  // The stopped run names the same file for its own heads. The results of the earlier run survive
  // only if output files are left alone until the input has been accepted.
  EXPECT_EQ(model.read("heads"), heads);
}

TEST(Run, RefusesFilesThatTakeTheConsolesOutput) {
  Model model(ModelGrid{});
  model.run_well();  // writes model.nam
  // The shell opens the redirected file before the program starts, and both would then write to
  // it. With `2>heads` the message itself lands in `heads`, which is why both files are searched.
  for (const std::string redirection : {">model.lst", ">>heads", "2>heads"}) {
    EXPECT_EQ(run_program(model, "model " + redirection), 1) << redirection;
    EXPECT_THAT(model.read("errors") + model.read("heads"), HasSubstr("the console's output"));
  }
}

// The first well is joined to the specified head, the second to nothing; nothing moves the rest. In
// the last model the second well dries its cell.
TEST(Run, TellsWhereWaterHasNoWayOutAndWhereWellsWantTooMuch) {
  struct Case {
    const char *LAYTYP, *wells, *advice;
  };
  for (const Case& c : {Case{"0", "1 1 2 1\n1 1 5 1\n",
                             "GIVE WATER A WAY OUT OF THE 2 CELLS AROUND LAYER 1, ROW 1, COLUMN 4"},
                        {"0", "1 1 2 1\n1 1 5 -1\n",
                         "THEY WANT MORE FROM THE 2 CELLS AROUND LAYER 1, ROW 1, COLUMN 4"},
                        {"1", "1 1 7 1\n1 1 9 -2\n",
                         "THEY WANT MORE FROM THE 2 CELLS AROUND LAYER 1, ROW 1, COLUMN 7"}}) {
    ModelGrid grid;
    grid.columns = 9;
    // The zeros cut the row into three groups: columns 1 and 2 with the specified head, 4 and 5,
    // and 7 to 9. The second and third have no boundary, so in steady flow their wells must add up
    // to 0. The advice names the first cell of such a group.
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 0 1 1 0 1 1 1"};
    Model model(grid);
    // With LAYTYP 0 cells cannot go dry. With 1 they can, and the last case counts only 2 of the
    // cells 7 to 9, as column 9 has dropped out.
    model.package("LPF",
                  std::string("0 -888 0\n") + c.LAYTYP + "\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\n");
    model.package("WEL", std::string("2 0\n2\n") + c.wells);
    model.package("PCG", "20 10 1\n1E-5 1E-5 1 0 0 0 1\n");
    EXPECT_EQ(model.run(), 1);
    EXPECT_THAT(model.listing(), HasSubstr(c.advice));
    EXPECT_THAT(model.read("console"), HasSubstr(c.advice));
  }
}

// A dry cell keeps three others from the specified head.
TEST(Run, KeepsHeadsThatNothingHolds) {
  // Behind the dry cell, steady flow sets the heads only up to a constant, so the equations have
  // no single solution. Each solver has to leave columns 4 to 6 at their starting 7 instead of
  // failing or drifting.
  for (const auto& [solver, input] : {std::pair("GMG", "1E-3 50 1E-5 50\n1 0 0\n0 0\n"),
                                      {"DE4", "50 0 0 0\n3 1 1 1E-4 0\n"},
                                      {"SIP", "200 5\n1 1E-5 1 0 0\n"},
                                      {"PCG", "50 30 1\n1E-5 1E-5 1 0 0 0 1\n"}}) {
    SCOPED_TRACE(solver);
    ModelGrid grid;
    grid.columns = 6;
    grid.top = 9;
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 1 1 1 1"};
    // The -1 in column 3 is not above the bottom, and wetting is off, so the cell turns to -888
    // and stays there.
    grid.heads = "INTERNAL 1 (FREE) -1\n5 5 -1 7 7 7";
    Model model(grid);
    model.package("LPF", "0 -888 0\n1\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\n");
    model.package(solver, input);
    ASSERT_EQ(model.run(), 0);
    EXPECT_EQ(model.heads(), (std::vector<double>{5, 5, -888, 7, 7, 7}));
  }
}

// The well draws 2 through a conductance of 1E-12.
TEST(Run, FailsWhereAHeadRunsAway) {
  ModelGrid grid;
  grid.columns = 2;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
  Model model(grid);
  // LAYTYP 0 keeps the thickness constant. The cell cannot go dry, so nothing limits the fall of
  // its head: 2 / 1E-12 = 2E12.
  model.package("LPF", "0 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1E-12\nCONSTANT 1\n");
  model.package("WEL", "1 0\n1\n1 1 2 -2\n");
  model.package("PCG", "50 30 1\n1E-3 1E-3 1 0 0 0 1\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.read("console"),
              HasSubstr("THE HEAD IN LAYER 1, ROW 1, COLUMN 2 HAS RUN AWAY TO  -2.000E+12"));
}

// The third cell is dry in heads that another run saved, the fourth can be wetted.
TEST(Run, WarnsOfCellsThatStartDryAndStaySo) {
  ModelGrid grid;
  grid.columns = 7;
  grid.top = 30;
  grid.bottoms = {10};
  // Two cells count for the warning: column 2 lies below the bottom of 10, and column 5 is exactly
  // at it, which is not above. Column 3 holds -888, the value for dry cells, and column 4 has a
  // wetting threshold.
  grid.heads = "INTERNAL 1 (FREE) -1\n20 0 -888 0 10 20 20";
  Model model(grid);
  // Column 4 would need a neighbour's head of 10 + 50 = 60 to become wet. The heads are 20 at
  // most, so it stays dry in this run, but it is still left out of the warning.
  model.package("LPF",
                "0 -888 0\n1\n0\n1\n0\n1\n1 1 0\nCONSTANT 1\nCONSTANT 1\n"
                "INTERNAL 1 (FREE) -1\n0 0 0 50 0 0 0\n");
  model.package("PCG", "50 30 1\n1E-5 1E-5 1 0 0 0 1\n");
  model.package("GHB", "2 0\n2\n1 1 1 20 1\n1 1 6 20 1\n");
  model.run_well();
  EXPECT_THAT(model.listing(), HasSubstr("STAY DRY, AS THEIR STARTING HEADS ARE NOT ABOVE THEIR "
                                         "BOTTOMS: 2. THE FIRST: LAYER 1, ROW 1, COLUMN 2"));
  // Replaces the input that package() wrote for GHB; the other files stay as they are. The failing
  // run then has to turn the warning into advice, with a count that differs from the one above.
  model.write("model.GHB", "1 0\n1\n1 1 7 1E11 1\n");  // a head that no ground has
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr(" - RAISE THE STARTING HEADS: IN 3 CELLS THEY ARE"));
}

// Two iterations are too few. In between, the second cell could wet the third one.
TEST(Run, AdvisesWhatFitsTheFailure) {
  for (const std::string solver : {"PCG", "SIP"})
    for (const bool is_wetted : {false, true}) {
      ModelGrid grid;
      grid.columns = 3;
      grid.top = 20;
      grid.bottoms = {0};
      grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 1"};
      grid.heads = "INTERNAL 1 (FREE) -1\n10 10 -1";
      Model model(grid);
      // Wetting is on for the layer in both rounds. A threshold of 0 excludes the cell from it,
      // while with 1 a head of 1 beside it would do, and column 2 starts at 10.
      model.package("LPF", "0 -888 0\n1\n0\n1\n0\n1\n1 1 0\nCONSTANT 1\nCONSTANT 1\nCONSTANT " +
                               std::string(is_wetted ? "1\n" : "0\n"));
      model.package("WEL", "1 0\n1\n1 1 2 -30\n");
      model.package(solver,
                    solver == "PCG" ? "2 5 1\n1E-9 1E-9 1 0 0 0 1\n" : "2 5\n1 1E-9 1 0 0\n");
      EXPECT_EQ(model.run(), 1);
      const std::string listing = model.listing();
      const auto has = [&](const char* text) { return listing.find(text) != std::string::npos; };
      // The two hints are independent: one depends on cells that can change between wet and dry,
      // the other on the solver. Advice to use PCG makes no sense in a run that already does.
      EXPECT_EQ(has("SEE \"CELL CONVERSIONS\" ABOVE"), is_wetted) << solver;
      EXPECT_EQ(has("USE PCG"), solver == "SIP") << is_wetted;
    }
}

// Wells of 60 draw the water down by 3 in a day, where 2 stand on the bottom: 60 / (100 x 0.2).
TEST(Run, TellsOfHeadsBelowTheirCells) {
  ModelGrid grid;
  grid.columns = 2;
  grid.delr = grid.delc = 10;
  grid.top = 10;
  grid.bottoms = {0};
  grid.heads = "CONSTANT 2";
  grid.periods = {"1 1 1 TR"};
  Model model(grid);
  model.package("LPF",
                "0 -888 0\n1\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 0\nCONSTANT 0.2\n");
  model.package("WEL", "2 0\n2\n1 1 1 -60\n1 1 2 -60\n");
  // A head change of up to 9 counts as converged. The fall of 3 passes, so the solver accepts a
  // head of 2 - 3 = -1, and it takes a separate check to stop the run. Both wells are equal, so no
  // water moves between the cells.
  model.package("PCG", "2 50 1\n9 9 1 0 0 0 1\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.read("console"), HasSubstr("THE HEAD IN LAYER 1, ROW 1, COLUMN 1 HAS FALLEN "
                                               "1.00 BELOW THE BOTTOM OF ITS CELL AFTER"));
}

TEST(Run, TellsWhyASteadyWellFindsNoWater) {
  ModelGrid grid;
  grid.columns = 5;
  grid.delr = grid.delc = 100;
  grid.top = 20;
  grid.bottoms = {0};
  grid.heads = "CONSTANT 14";
  Model model(grid);
  model.package("LPF", "0 -888 0\n1\n0\n1\n0\n0\nCONSTANT 10\nCONSTANT 1\n");
  // No boundary, recharge or storage can supply the 70. The cells go dry one after the other until
  // the well has none left. The solver then succeeds with nothing to solve, so the exit status
  // alone would not tell the user.
  model.package("WEL", "1 0\n1\n1 1 2 -70\n");
  model.package("PCG", "50 30 1\n1E-5 1E-3 1 0 0 0 1\n");
  model.run_well();
  EXPECT_THAT(model.read("console"), HasSubstr("NO WATER MOVES IN STRESS PERIOD 1: THE WELLS"));
  EXPECT_EQ(model.heads(), std::vector<double>(5, -888));
}

// Packages with output of their own in each time step, and those that begin as the first period
// does.
TEST(Run, WithoutAnyPeriodReadsItsInput) {
  const std::string zero = "CONSTANT 0\n", one = "CONSTANT 1\n",
                    beds = zero + one + one + zero + zero;
  std::string no_output = "\n1 1 1 1";
  // Builds a line of 52 zeros and a second one of `1 1 1 1` with 26 zeros. One string serves both
  // SUB and SWT.
  for (int i = 0; i < 26; ++i) no_output = "0 0 " + no_output + " 0";
  for (const auto& [type, input] :
       {std::pair<std::string, std::string>("SUB", "0 1 1\n1\n" + beds + no_output),
        {"SWT",
         "0 1 1\n1\n0\n" + one + one + one + one + one + one + one + zero + zero + no_output},
        {"UZF", "1 1 0 0 0 0 5 10 0 0.2\n" + one + one + one + "CONSTANT 0.3\nCONSTANT 0.2\n"}}) {
    ModelGrid grid;
    // With no periods, the input is read and no time step follows. Packages must cope with ending
    // before their first step.
    grid.periods.clear();
    Model model(grid);
    model.package("LPF", "0 -888 0\n1\n0\n1\n0\n0\n" + one + one + one + "CONSTANT 0.2\n");
    model.package("PCG", "50 30 1\n1E-3 0.1 1 0 0 0 1\n");
    model.package(type, input);
    model.run_well();
    EXPECT_THAT(model.listing(), Not(HasSubstr("WARNING"))) << type;
  }
}

TEST(Run, TellsOfBudgetsThatAreOffWhereWaterFlows) {
  const std::string closes = "50 30 1\n1E-3 0.1 1 0 0 0 1\n";
  // `boundary` is the head and conductance of the GHB cell, `rate` that of the well in the second
  // period.
  const struct {
    const char *name, *boundary, *rate;
    std::string solver;
    bool is_off;
  } cases[] = {
      {"heads come back after pumping but for what the solver leaves open", "30.7 600", "-900",
       closes, false},
      {"heads are never solved", "30.7 600", "-900", "50 1 1\n1E9 1E9 1 0 0 0 1\n", true},
      {"nothing moves heads but the boundary", "30.8 600", "0", closes, false},
      {"heads are too coarse for a strong boundary's flow", "30.7 1E20", "-900", closes, true},
  };
  for (const auto& [name, boundary, rate, solver, is_off] : cases) {
    ModelGrid grid;
    grid.rows = grid.columns = 7;
    grid.delr = grid.delc = 150;
    grid.top = 40;
    grid.bottoms = {0};
    grid.heads = "CONSTANT 30.7";
    grid.periods = {"1 1 1 SS", "200 4 1.2 TR", "5000 10 1.2 TR"};
    Model model(grid);
    model.package("LPF", "0 -888 0\n0\n0\n1\n0\n0\nCONSTANT 8\nCONSTANT 1\nCONSTANT 1E-4\n");
    // Each -1 keeps the boundary of the period before. The well pumps in the second period only,
    // and the 5000 days after it let the heads recover.
    model.package("GHB", std::string("1 0\n1\n1 2 1 ") + boundary + "\n-1\n-1\n");
    model.package("WEL", std::string("1 0\n0\n1\n1 5 6 ") + rate + "\n0\n");
    model.package("PCG", solver);
    model.run_well();
    EXPECT_EQ(model.read("console").find("THE BUDGET IS OFF") != std::string::npos, is_off) << name;
  }
}

TEST(Run, StopsWhenAnOutputFileCannotTakeItsData) {
  Model model(ModelGrid{});
  // On Linux /dev/full can be opened, but writing to it fails as on a full disk. A few heads may
  // wait in a buffer until the file is flushed or closed, so a run that ignored errors there would
  // claim success.
  model.write("model.nam",
              "LIST 7 model.lst\nDIS 11 model.dis\nBAS6 12 model.bas\nOC 13 model.oc\n"
              "DATA(BINARY) 51 /dev/full\n");
  EXPECT_EQ(run_program(model, "model.nam"), 1);
  EXPECT_THAT(model.read("errors"), HasSubstr("cannot write to /dev/full"));
  EXPECT_THAT(model.read("console"), Not(HasSubstr("Normal termination")));
}

TEST(RunClock, RoundsOnceAndUsesTheUnitsItNeeds) {
  using namespace std::chrono_literals;
  // The time is rounded before it is split. Otherwise 2 h 59 min 59.999 s would come out as 60
  // seconds instead of carrying over to 3 hours. Below an hour the milliseconds are kept, so
  // 59.999 stays as it is.
  const std::pair<std::chrono::milliseconds, const char*> cases[] = {
      {200ms, " Elapsed run time:  0.200 Seconds"},
      {59999ms, " Elapsed run time: 59.999 Seconds"},
      {61005ms, " Elapsed run time:  1 Minutes,  1.005 Seconds"},
      {3599999ms + 2h, " Elapsed run time:  3 Hours,  0 Minutes,  0 Seconds"},
      {24h + 61s, " Elapsed run time:   1 Days,  0 Hours,  1 Minutes,  1 Seconds"},
  };
  for (const auto& [elapsed, text] : cases) EXPECT_EQ(elapsed_time_text(elapsed), text);
}

}  // namespace
