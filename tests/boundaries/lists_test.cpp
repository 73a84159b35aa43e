// Wells, drains, rivers, general-head boundaries and specified heads, in models of separate rows:
// column 1 holds a specified head of 10, column 2 a boundary, and the conductance between them
// is 1.

#include "boundaries/gwf2chd7.hpp"
#include "boundaries/gwf2drn7.hpp"
#include "boundaries/gwf2drt7.hpp"
#include "boundaries/gwf2ghb7.hpp"
#include "boundaries/gwf2riv7.hpp"
#include "boundaries/gwf2wel7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

/// The heads of the boundary cells after each period.
std::vector<std::vector<double>> boundary_heads(const Model& model) {
  std::vector<std::vector<double>> periods;
  for (const SavedRecord& saved : model.saved_heads()) {
    std::vector<double>& heads = periods.emplace_back();
    // Rows have two columns and only every second one is in use, so column 2 of rows 1, 3 and 5
    // lies at indices 1, 5 and 9.
    for (std::size_t i = 1; i < saved.values.size(); i += 4) heads.push_back(saved.values[i]);
  }
  return periods;
}

// The balance 10 - h + inflow - conductance x h = 0 gives each head by hand.
TEST(BoundaryLists, BalanceTheFlowFromTheirNeighbours) {
  Model model(separate_rows(8));
  model.add_flow_and_solver();
  // The wells of -3 and 1 share a cell and add up to -2, so h = 10 - 2 = 8. The one of 5 lies in
  // the specified-head cell, where it must change neither head nor budget.
  model.package("WEL", "3 50 AUX QUALITY\n3\n1 1 2 -3 7\n1 1 2 1 8\n1 1 1 5 9\n");
  model.package("DRN", "2 50\n2\n1 3 2 5 3\n1 5 2 11 3\n");
  model.package("GHB", "2 50\n2\n1 7 2 20 1\n1 9 2 4 1\n");
  // SFAC halves the conductances to 2. Row 11 gives 10 - h + 2 (12 - h) = 0, thus 34 / 3. In row
  // 13 that head would lie below the bed's bottom of 11.9, so the leakage stays at 2 (12 - 11.9) =
  // 0.2. In row 15 the flow turns towards the river: 2 (4 - 6) = -4.
  model.package("RIV", "3 50\n3\nSFAC 0.5\n1 11 2 12 4 9\n1 13 2 12 4 11.9\n1 15 2 4 4 5\n");
  model.run_well();
  const std::vector<double> heads = boundary_heads(model).at(0);
  const std::vector<double> expected = {8, 6.25, 10, 15, 7, 34.0 / 3, 10.2, 6};
  ASSERT_EQ(heads.size(), expected.size());
  for (std::size_t i = 0; i < heads.size(); ++i) EXPECT_NEAR(heads[i], expected[i], 1e-5) << i;

  const struct {
    const char* term;
    // The budget sums entry by entry: the two wells of one cell count as 1 in and 3 out, though
    // the flow saved for the cell is -2.
    double in, out;
    std::vector<double> flows;  // of the boundary cells
  } terms[] = {
      {"WELLS", 1, 3, {-2, 0, 0, 0, 0, 0, 0, 0}},
      {"DRAINS", 0, 3.75, {0, -3.75, 0, 0, 0, 0, 0, 0}},
      {"HEAD DEP BOUNDS", 5, 3, {0, 0, 0, 5, -3, 0, 0, 0}},
      {"RIVER LEAKAGE", 4.0 / 3 + 0.2, 4, {0, 0, 0, 0, 0, 4.0 / 3, 0.2, -4}},
  };
  for (const auto& term : terms) {
    EXPECT_NEAR(model.budget(term.term).in, term.in, 1e-4) << term.term;
    EXPECT_NEAR(model.budget(term.term).out, term.out, 1e-4) << term.term;
    const std::vector<double> flows = model.flows(term.term);
    for (std::size_t i = 0; i < term.flows.size(); ++i) {
      EXPECT_NEAR(flows[4 * i + 1], term.flows[i], 1e-4) << term.term << " row " << 2 * i + 1;
      EXPECT_EQ(flows[4 * i], 0) << "a well in a specified-head cell takes nothing";
    }
  }
  EXPECT_NEAR(model.discrepancy(), 0, 0.01);
}

// The same wells and drains in five periods, once as plain lists and once through reuse, scale
// factors, other files, and parameters with instances.
TEST(BoundaryLists, MeanTheSameHoweverTheyAreWritten) {
  Model direct(separate_rows(3, 5));
  direct.add_flow_and_solver();
  direct.package("WEL",
                 "3 0\n2\n1 1 2 -4\n1 3 2 -6\n3\n1 1 2 -4\n1 3 2 -6\n1 5 2 -1\n"
                 "2\n1 1 2 -4\n1 3 2 -6\n2\n1 3 2 -3\n"
                 "1 5 2 -4.5\n0\n");
  direct.package("DRN", "1 0\n1\n1 5 2 6 2\n0\n0\n1\n1 5 2 6 4\n1\n1 5 2 6 4\n");
  direct.run_well();

  Model other(separate_rows(3, 5));
  other.name_file_line("PVAL 14 values");
  // This value takes the place of the 99 in pump's definition.
  other.write("values", "1\npump 3\n");
  other.add_flow_and_solver();
  other.write("list", "SFAC 2\n1 1 2 -2\n1 3 2 -3\n");
  // Period 2 keeps the list of period 1 and adds last, a rate of -1 in row 5. Period 3 keeps the
  // list alone, so the parameter's well must go. In period 4, fall gives -2 x 0.5 x 3 = -3 and -3
  // x 0.5 x 3 = -4.5. Names match without regard to case.
  other.package(
      "WEL",
      "PARAMETER 2 5\n3 0 NOPRINT\n"
      "last Q -1 1\n1 5 2 1\n"
      "Pump q 99 2 INSTANCES 2\nspring\n1 3 2 5\n1 5 2 5\nfall\nSFAC 0.5\n1 3 2 -2\n1 5 2 -3\n"
      "2 0\nOPEN/CLOSE list\n"
      "-1 1\nLAST\n"
      "-1 0\n"
      "0, 1\nPUMP Fall\n"
      "0\n0\n");
  // The parameter's value of 2 doubles the conductance of 2 to the 4 of the plain list. In period
  // 3, -1 repeats the empty list of period 2, not the drain of period 1.
  other.package("DRN",
                "PARAMETER 1 1\n1 0\ndrain DRN 2 1\n1 5 2 6 2\n1 0\n1 5 2 6 2\n0 0\n-1 0\n"
                "0 1\ndrain\n0 1\ndrain\n");
  other.run_well();
  EXPECT_EQ(boundary_heads(other), boundary_heads(direct));
  // Only the drain is left in the last period: 10 - h = 4 (h - 6) gives 34 / 5 = 6.8.
  EXPECT_THAT(boundary_heads(direct).back(), ElementsAre(10, 10, DoubleNear(6.8, 1e-5)));
}

TEST(BoundaryLists, ReadFixedColumnsWithoutFree) {
  ModelGrid grid = separate_rows(2);
  grid.options = "";
  Model model(grid);
  model.add_flow_and_solver();
  // Numbers stand in fields of ten characters, so AUX may follow the 0 of the second field without
  // a space. The auxiliary values after the last field need no columns.
  model.package("WEL",
                "         1         0AUX A AUX B\n"
                "         1\n"
                "         1         1         2      -4.0 7 8\n");
  // Row 3 has no well, so its column 2 takes over the head that column 1 reaches at the end of the
  // period, 7.
  model.package("CHD",
                "         1 NOPRINT\n"
                "         1\n"
                "         1         3         1       6.0       7.0\n");
  model.run_well();
  EXPECT_THAT(boundary_heads(model).at(0), ElementsAre(DoubleNear(6, 1e-5), DoubleNear(7, 1e-5)));
}

// The first drain takes 3 x (6.25 - 5) and returns 0.4 of it. A specified-head cell receives
// nothing. In the second period a parameter stands for that drain.
TEST(BoundaryLists, ReturnPartOfTheDrainedWater) {
  Model model(separate_rows(4, 2));
  model.add_flow_and_solver();
  // Row 3 gains 0.4 x 3.75 = 1.5 and rises to 11.5. The drain of row 5 returns its water to a
  // specified-head cell. The 0 in row 7 stands for no return cell, so the words after it are not
  // read as one. The parameter gives the same conductance, 2 x 1.5 = 3.
  model.package("DRT",
                "3 50 1 1 NOPRINT RETURNFLOW\n"
                "p DRT 2 1\n1 1 2 5 1.5 1 3 2 0.4\n"
                "3 0\n1 1 2 5 3 1 3 2 0.4\n1 5 2 5 3 1 5 1 1\n1 7 2 5 3 0 returns nothing\n"
                "0 1\np\n");
  model.run_well();
  const auto heads = [](double h1, double h3, double h5, double h7) {
    return ElementsAre(DoubleNear(h1, 1e-5), DoubleNear(h3, 1e-5), DoubleNear(h5, 1e-5),
                       DoubleNear(h7, 1e-5));
  };
  EXPECT_THAT(boundary_heads(model),
              ElementsAre(heads(6.25, 11.5, 6.25, 6.25), heads(6.25, 11.5, 10, 10)));
  // Flows and budget are those of the second period, with one drain and 3.75 out; the three drains
  // of the first period took 11.25.
  const std::vector<double> flows = model.flows("DRAINS (DRT)");
  EXPECT_NEAR(flows[1], -3.75, 1e-4);
  EXPECT_NEAR(flows[5], 1.5, 1e-4);
  EXPECT_NEAR(model.budget("DRAINS (DRT)").in, 1.5, 1e-4);
  EXPECT_NEAR(model.budget("DRAINS (DRT)").out, 3.75, 1e-4);
}

TEST(SpecifiedHeads, MoveEvenlyThroughTheirPeriods) {
  ModelGrid grid;
  grid.columns = 3;
  // After the first of two equal steps, half the way from 100 to 90 gives 95. A period of no
  // length has no such fraction and takes its end head, 2, at once.
  grid.periods = {"10 2 1 TR", "0 1 1 SS", "10 1 1 TR"};
  Model model(grid);
  model.package("CHD",
                "3\n3\n1 1 1 100 90\n1 1 2 10 10\n1 1 2 5 5\n"
                "1\n1 1 1 1 2\n"
                "0\n");
  model.run_well();
  std::vector<std::vector<double>> heads;
  for (const SavedRecord& saved : model.saved_heads()) heads.push_back(saved.values);
  // Two entries on a cell add up. A cell that is no longer listed keeps its head.
  EXPECT_THAT(heads, ElementsAre(ElementsAre(95, 15, 0), ElementsAre(90, 15, 0),
                                 ElementsAre(2, 15, 0), ElementsAre(2, 15, 0)));
  EXPECT_THAT(model.listing(), HasSubstr("START HEAD AND END HEAD DIFFER"));
}

// Without active entries, output control's compact form gets an empty list and the full form
// nothing.
TEST(BoundaryLists, SaveTheirFlowsInFullOrCompactForm) {
  for (const std::string form : {"", "COMPACT BUDGET\n"}) {
    Model model(separate_rows(1));
    model.write("model.oc", form + "PERIOD 1 STEP 1\nSAVE BUDGET\n");
    model.package("WEL", "2 50 AUX A\n2\n1 1 2 -3 5\n1 1 2 1 5\n");
    model.package("DRN", "2 50\n0\n");
    model.run_well();
    EXPECT_THAT(model.flows("WELLS"), ElementsAre(0, -2));
    // No flow package adds terms of its own here, so the count covers the wells and drains alone.
    EXPECT_EQ(model.saved_flows().size(), form.empty() ? 1U : 2U);
  }
}

TEST(BoundaryLists, ListTheirFlowsForANegativeUnit) {
  Model model(separate_rows(2));
  model.add_flow_and_solver();
  // The second well lies in a specified-head cell and must not be listed.
  model.package("WEL", "2 -1\n2\n1 1 2 -3\n1 1 1 1\n");
  // With 10 - h + 2 (12 - h) = 0 the head is 34 / 3 and the leakage 2 (12 - 34 / 3) = 1.33333.
  // Both drains lie at 12, above that head; the one of DRT is listed all the same, with a rate of
  // 0.
  model.package("RIV", "1 -1\n1\n1 3 2 12 2 9\n");
  model.package("DRN", "1 0\n1\n1 3 2 12 2\n");
  model.package("DRT", "1 -1 0 0\n1\n1 3 2 12 2\n");
  model.run_well();
  EXPECT_THAT(
      model.listing(),
      HasSubstr("            WELLS   PERIOD    1   STEP   1\n"
                " WELL      1   LAYER   1   ROW     1   COL     2   RATE    -3.00000    \n"));
  EXPECT_THAT(model.listing(), Not(HasSubstr("WELL      2   LAYER")));
  EXPECT_THAT(model.listing(), HasSubstr("COL     2   RATE    1.33333    \n"));
  EXPECT_THAT(model.listing(),
              HasSubstr("\n    DRAINS (DRT)   PERIOD    1   STEP   1\n"
                        " DRAIN      1   LAYER   1   ROW     3   COL     2   RATE     0.00000"));
}

class BoundaryInput : public Workbench {};

TEST_F(BoundaryInput, StopsTheRunWhenItCannotBeRight) {
  using Stage = void (*)(int);
  // The cells in use lie in columns 1 and 2 of rows 1 and 3. Column 3 and row 4 are thus just
  // outside the grid, and row 2 between them has no flow. A maximum of -1 counts as 0.
  const struct {
    FileType type;
    const char* content;
    const char* message;
    Stage read_file, read_period;
  } cases[] = {
      {WEL, "1 0\n2\n1 1 2 1\n1 1 2 1\n", "ACTIVE WELLS (     2) IS GREATER THAN MXACTW(     1)",
       GWF2WEL7AR, GWF2WEL7RP},
      {DRN, "-1 0\n1\n1 1 2 1 1\n", "ACTIVE DRAINS (     1) IS GREATER THAN MXACTD(     0)",
       GWF2DRN7AR, GWF2DRN7RP},
      {GHB, "1 0\n1\n1 1 3 1 1\n", "Column number in list is outside of the grid", GWF2GHB7AR,
       GWF2GHB7RP},
      {RIV, "PARAMETER 1 2\n1 0\np RIV 1 2\n1 1 2 1 1 1\n1 1 2 1 1 1\n0 1\np\n",
       "THE NUMBER OF ACTIVE LIST ENTRIES (     2)", GWF2RIV7AR, GWF2RIV7RP},
      {DRT, "1 0 0 0 RETURNFLOW\n1\n1 1 2 5 3 1 4 2 1\n", "Row number is outside of the grid",
       GWF2DRT7AR, GWF2DRT7RP},
      {DRT, "1 0 0 0 RETURNFLOW\n1\n1 1 2 5 3 1 3 2 1.01\n", "Proportion must be between",
       GWF2DRT7AR, GWF2DRT7RP},
      {CHD, "2147483647\n", "TOO MANY LIST ENTRIES", GWF2CHD7AR, GWF2CHD7RP},
      {CHD, "1\n1\n1 2 2 1 1\n", "CELL (  1,    2,    2) IS NO FLOW (IBOUND=0)", GWF2CHD7AR,
       GWF2CHD7RP},
      {WEL, "1 0\n", "THE FILE ENDS BEFORE ALL VALUES ARE READ", GWF2WEL7AR, GWF2WEL7RP},
  };
  // The stop may come in either stage, so both run in their usual order and the message tells
  // whether it was the right one.
  for (const auto& c : cases)
    expect_stop(separate_rows(2), c.type, c.content, c.message, [&c] {
      c.read_file(1);
      c.read_period(1);
    });
  Model model(separate_rows(2));
  // The first case again as a whole run, where the stop has to become an exit status of 1 and
  // leave its message in the listing.
  model.package("WEL", cases[0].content);
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr(cases[0].message));
}

// The parameter-value file's name must be known in the second period.
TEST(Wells, SwitchThemselvesOffAfterTheirDefinitions) {
  Model model(separate_rows(1, 2));
  model.name_file_line("PVAL 14 values");
  model.write("values", "1\npump 3\n");
  // The file ends after the definitions. A package that stayed active would look for a period
  // there and stop the run at the end of the file.
  model.package("WEL", "PARAMETER 1 1\n0 0\npump Q 1 1\n1 1 2 1\n");
  model.run_well();
  EXPECT_THAT(model.listing(), HasSubstr("Deactivating the Well Package because MXACTW=0"));
}

}  // namespace
