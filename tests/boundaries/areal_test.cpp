// Recharge, evapotranspiration and reservoirs.

#include "boundaries/gwf2ets7.hpp"
#include "boundaries/gwf2evt7.hpp"
#include "boundaries/gwf2rch7.hpp"
#include "boundaries/gwf2res7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"
#include "utilities/griddata.hpp"

namespace {

using Values = std::vector<double>;

/// An array of two columns, the first without a value, and as many rows as values.
std::string column_2(const std::vector<const char*>& values) {
  std::string array = "INTERNAL 1 (FREE) -1\n";
  for (const char* value : values) array += "0 " + std::string(value) + "\n";
  return array;
}

// Each row stands alone: a specified head of 10 in column 1, and a conductance of 1 to column 2.
// With the surface 12 and the depth 8, for example, 10 - h - 2 (1 - (12 - h) / 8) = 0.
TEST(ArealPackages, BalanceTheFlowFromTheirNeighbours) {
  Model model(separate_rows(7));
  model.add_flow_and_solver();
  const char* const _ = "0";
  model.package("RCH", "1 50\n0\n" + column_2({"3", _, _, _, _, _, _, _, _, _, _, _, "-1"}));
  model.package("EVT", "1 50\n0 0 0\n" +
                           column_2({_, _, "5", _, "12", _, "30", _, _, _, _, _, "15"}) +
                           column_2({_, _, "2", _, "2", _, "2", _, _, _, _, _, "9"}) +
                           column_2({_, _, "4", _, "8", _, "8", _, _, _, _, _, "0"}));
  // The rate falls to a fifth over the first half of the depth, and to a twentieth over the next
  // quarter.
  model.package("ETS", "1 50 0 3\n0 0 0 0 0\n" +
                           column_2({_, _, _, _, _, _, "15", _, "12", _, "16", _, _}) +
                           column_2({_, _, _, _, _, _, "2", _, "2", _, "2", _, _}) +
                           column_2({_, _, _, _, _, _, "8", _, "8", _, "8", _, _}) +
                           "CONSTANT 0.5\nCONSTANT 0.2\nCONSTANT 0.75\nCONSTANT 0.05\n");
  model.run_well();
  const Values heads = model.heads(),
               expected = {13, 8, 8.8, 11.25 / 1.15, 12.8 / 1.4, 10.4 / 1.05, 9};
  for (std::size_t i = 0; i < expected.size(); ++i)
    EXPECT_NEAR(heads[4 * i + 1], expected[i], 1e-5) << "row " << 2 * i + 1;
  EXPECT_NEAR(model.budget("RECHARGE").in, 3, 1e-5);
  EXPECT_NEAR(model.budget("RECHARGE").out, 1, 1e-5);
  EXPECT_NEAR(model.budget("ET").out, 2 + 1.2, 1e-4);
  EXPECT_NEAR(model.budget("ET SEGMENTS").out, 30 - expected[3] - expected[4] - expected[5], 1e-4);
  EXPECT_EQ(model.budget("ET SEGMENTS").in, 0);
  EXPECT_NEAR(model.discrepancy(), 0, 0.01);
}

// A water table under even ground, from heads at the surface and high above it. Where half the full
// rate falls as rain, roots take it up at a head that the line of EVT or the first one of ETS
// tells; a constant rate would dry the cells, as a drain gives them next to nothing. Where the rain
// exceeds the full rate by 2, that leaves with a conductance of 1.
TEST(ArealPackages, FindTheWaterTableOfFloodedGround) {
  const std::string evt = "1 50\n0 0 0\nCONSTANT 10\nCONSTANT 2\nCONSTANT 4\n",
                    ets =
                        "1 50 0 2\n0 0 0 0 0\nCONSTANT 10\nCONSTANT 2\nCONSTANT 4\n"
                        "CONSTANT 0.5\nCONSTANT 0.2\n";
  const struct {
    std::string type, file, rain, link;
    double expected;
  } cases[] = {{"EVT", evt, "1", "8 0.01", 8},
               {"ETS", ets, "1", "8.75 0.01", 8.75},
               {"EVT", evt, "4", "10 1", 12},
               {"ETS", ets, "4", "10 1", 12}};
  for (const auto& c : cases)
    for (const auto& [start, damping] : {std::pair("10", "1"), {"50", "1"}, {"50", "0.5"}}) {
      ModelGrid grid;
      grid.columns = 2;
      grid.top = 10;
      grid.bottoms = {0};
      grid.heads = std::string("CONSTANT ") + start;
      Model model(grid);
      model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\n");
      model.package("PCG", std::string("99 30 1\n1e-7 1e-7 1 0 0 0 ") + damping + "\n");
      model.package("RCH", "1 50\n0\nCONSTANT " + c.rain + "\n");
      model.package("GHB", "2 50\n2\n1 1 1 " + c.link + "\n1 1 2 " + c.link + "\n");
      model.package(c.type, c.file);
      model.run_well();
      for (const double head : model.heads())
        EXPECT_NEAR(head, c.expected, 1e-5) << c.type << " with " << c.rain << " from " << start;
    }
}

// Columns with an active top, an inactive top, a specified head on top, and only one active cell.
TEST(ArealPackages, ChooseOneCellOfEachColumn) {
  ModelGrid grid;
  grid.layers = 3;
  grid.columns = 5;
  grid.bottoms = {-1, -2, -3};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 0 -1 0 0", "INTERNAL 1 (FREE) -1\n1 1 1 0 0",
                 "INTERNAL 1 (FREE) -1\n1 1 1 1 0"};
  grid.heads = "CONSTANT 10";
  const std::string layers = "INTERNAL 1 (FREE) -1\n3 1 2 3 2\n";
  const struct {
    std::string option, flag, layers;
    Values expected;  // 1 where the water flows
  } cases[] = {
      {"1", "", "", {1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
      {"2", " 0", layers, {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0}},
      {"3", "", "", {1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1, 0}},
  };
  for (const auto& c : cases)
    for (const char* form : {"COMPACT BUDGET AUX\n", ""}) {
      Model model(grid);
      model.add_flow_and_solver();
      model.write("model.oc", form + std::string("PERIOD 1 STEP 1\nSAVE BUDGET\nPRINT BUDGET\n"));
      model.package("RCH", c.option + " 50\n0" + c.flag + "\nCONSTANT 0.5\n" + c.layers);
      model.package("EVT", c.option + " 50\n0 0 0" + c.flag +
                               "\nCONSTANT 0\nCONSTANT 0.25\nCONSTANT 1\n" + c.layers);
      model.run_well();
      Values recharge = model.flows("RECHARGE"), evapotranspiration = model.flows("ET");
      for (double& flow : recharge) flow /= 0.5;
      for (double& flow : evapotranspiration) flow /= -0.25;
      EXPECT_EQ(recharge, c.expected) << "option " << c.option << ' ' << form;
      EXPECT_EQ(evapotranspiration, c.expected) << "option " << c.option << ' ' << form;
    }
}

/// Stages called directly, in a grid of two cells of 2 x 3.
class ArealInput : public Workbench {
 protected:
  ArealInput() {
    ModelGrid cells;
    cells.columns = 2;
    cells.delr = 2;
    cells.delc = 3;
    cells.ibound = {"INTERNAL 1 (FREE) -1\n1 0"};
    GRIDDATA& grid = create_grid(cells);
    for (const FileType type : {RCH, EVT, ETS, RES}) grid.FILEUNITS[std::size_t(type)] = 20;
  }
};

TEST_F(ArealInput, KeepsOrBuildsRatesInEachPeriod) {
  open(20,
       "# rates from parameters\nPARAMETER 2\n2 0\n"
       "wet RCH 0.5 1 INSTANCES 2\nspring\nNONE ALL\nautumn\nNONE ALL\ndry RCH 0.25 1\nNONE ALL\n"
       "-1 -1\n"
       "2 0\nwet autumn\ndry\nCONSTANT 1\n"
       "-1 -1\n"
       "1 -1\ndry\n");
  GWF2RCH7AR(1);
  const RCHDATA& rch = current<RCHDATA>();
  for (const double rate : {0.0, 0.75, 0.75, 0.25}) {
    GWF2RCH7RPLL(1);
    EXPECT_EQ(Values(rch.RECH.begin(), rch.RECH.end()), Values(2, 6 * rate));
    EXPECT_EQ(rch.IRCH(2, 1), 1) << "also while no layers have been read";
  }
}

// Each period gives one array anew, and the others stay. Flags in columns are also good free ones.
TEST_F(ArealInput, ReadsTheArraysThatAPeriodGives) {
  const std::string one = "         1", read = "         0", keep = "        -1";
  for (const int is_free : {0, 1}) {
    current<GRIDDATA>().IFREEFMT = is_free;
    open(20, one + read + "\n" + read + read + read + "\nCONSTANT 1\nCONSTANT 2\nCONSTANT 3\n" +
                 read + keep + keep + "\nCONSTANT 4\n" + keep + read + keep + "\nCONSTANT 5\n" +
                 keep + keep + read + "\nCONSTANT 6\n");
    GWF2EVT7AR(1);
    const EVTDATA& evt = current<EVTDATA>();
    for (const Values& expected : {Values{1, 2, 3}, {4, 2, 3}, {4, 5, 3}, {4, 5, 6}}) {
      GWF2EVT7RPSS(1);
      EXPECT_EQ((Values{evt.SURF(2, 1), evt.EVTR(2, 1) / 6, evt.EXDP(2, 1)}), expected);
    }
    close_file(20);
  }

  open(20,
       "2 0 0 2\n0 0 0 0 0\nCONSTANT 1\nCONSTANT 2\nCONSTANT 3\nCONSTANT 1\nCONSTANT 0.25\n"
       "CONSTANT 0.5\n0 -1 -1 -1 -1\nCONSTANT 4\n-1 0 -1 -1 -1\nCONSTANT 5\n"
       "-1 -1 0 -1 -1\nCONSTANT 6\n-1 -1 -1 0 -1\nCONSTANT 0\n"
       "-1 -1 -1 -1 0\nCONSTANT 0.5\nCONSTANT 0.75\n");
  GWF2ETS7ALP(1);
  const ETSDATA& ets = current<ETSDATA>();
  for (const Values& expected : {Values{1, 2, 3, 1, 0.25, 0.5},
                                 {4, 2, 3, 1, 0.25, 0.5},
                                 {4, 5, 3, 1, 0.25, 0.5},
                                 {4, 5, 6, 1, 0.25, 0.5},
                                 {4, 5, 6, 0, 0.25, 0.5},
                                 {4, 5, 6, 0, 0.5, 0.75}}) {
    GWF2ETS7RPSS(1);
    EXPECT_EQ((Values{ets.ETSS(2, 1), ets.ETSR(2, 1) / 6, ets.ETSX(2, 1), double(ets.IETS(2, 1)),
                      ets.PXDP(2, 1, 1), ets.PETM(2, 1, 1)}),
              expected);
  }
}

TEST_F(ArealInput, StopsWhenItCannotBeUsed) {
  const auto recharge = [] {
    GWF2RCH7AR(1);
    GWF2RCH7RPLL(1);
  };
  const auto evapotranspiration = [] {
    GWF2EVT7AR(1);
    GWF2EVT7RPSS(1);
  };
  const auto segments = [] {
    GWF2ETS7ALP(1);
    GWF2ETS7RPSS(1);
  };
  const auto reservoirs = [] { GWF2RES7AR(1); };
  expect_stop("4 0\n", "ILLEGAL RECHARGE OPTION CODE (NRCHOP =     4)", recharge);
  expect_stop("2 0\n0 0\nCONSTANT 1\nINTERNAL 1 (FREE) -1\n1 2\n",
              "INVALID LAYER NUMBER IN IRCH FOR COLUMN   2  ROW   1  :   2", recharge);
  expect_stop("PARAMETER 1\n1 0\np EVT 1 1\nNONE ALL\n", "Parameter type must be RCH", recharge);
  expect_stop("0 0\n", "ILLEGAL ET OPTION CODE (NEVTOP =     0)", evapotranspiration);
  expect_stop("PARAMETER 1\n1 0\ne EVT 1 1\nNONE ALL\n0 0 0\nCONSTANT 1\n",
              "STOP EXECUTION (GWF2EVT7RPSS)", evapotranspiration);
  expect_stop("3 0 0 1\n", "ILLEGAL ET OPTION CODE. SIMULATION ABORTING", segments);
  expect_stop("1 0 0 0\n", "LEAST ONE SEGMENT", segments);
  expect_stop("2 0 -1 1\n0 0 0 0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT -1\n",
              "INVALID LAYER NUMBER IN IETS", segments);

  const std::string one = "         1", none = "         0", two = "         2";
  expect_stop(none + none + one + "\n", "NUMBER OF RESERVOIRS LESS THAN 1", reservoirs);
  expect_stop(one + none + none + "\n", "ILLEGAL OPTION CODE", reservoirs);
  const std::string bed = "CONSTANT 0\nCONSTANT 1\nCONSTANT 0\n";
  expect_stop(two + none + one + "\nCONSTANT 1\n", "NO ACTIVE CELLS FOUND FOR RESERVOIR  2",
              reservoirs);
  expect_stop(one + none + two + "\nCONSTANT 1\nCONSTANT 2\n", "INVALID LAYER NUMBER IN RESLAY",
              reservoirs);
  expect_stop(one + none + one + "\nCONSTANT 1\n" + bed,
              "BED THICKNESS IS NOT ABOVE 0 IN COLUMN   1  ROW   1", reservoirs);
}

// Rows as above, with reservoirs over column 2, whose beds conduct 0.5 x 1 / 0.25 = 2. The stage of
// the first one rises from 10 to 14 within two time steps, falls back faster, and has its last
// value in a period of no length. The second one, over the last row, stands 2 higher.
TEST(Reservoirs, LeakThroughTheirBeds) {
  ModelGrid grid = separate_rows(3);
  grid.periods = {"8 2 1 SS", "4 2 1 SS", "0 1 1 SS"};
  Model model(grid);
  model.add_flow_and_solver();
  const std::string one = "         1", fifty = "        50", two = "         2";
  model.package("RES", two + fifty + one + one + two + "\n" + column_2({"1", "0", "1", "0", "2"}) +
                           column_2({"9", "0", "12.5", "0", "13.75"}) +
                           "CONSTANT 0.5\nCONSTANT 0.25\n" +
                           "      10.0      14.0\n      12.0      16.0\n" +
                           "      14.0      10.0\n      16.0      12.0\n" +
                           "       3.0      14.0\n       3.0      16.0\n");
  model.run_well();
  // 10 - h + 2 (stage - h) = 0, or 10 - h + 2 (stage - 13.5) = 0 above a bed bottom of 13.5.
  const Values at_12 = {34.0 / 3, 10, 11}, at_14 = {38.0 / 3, 38.0 / 3, 14}, at_10 = Values(3, 10);
  const Values expected[] = {at_12, at_14, at_12, at_10, at_14};
  const std::vector<SavedRecord> heads = model.saved_heads();
  ASSERT_EQ(heads.size(), std::size(expected));
  for (std::size_t step = 0; step < heads.size(); ++step)
    for (std::size_t row = 0; row < 3; ++row)
      EXPECT_NEAR(heads[step].values[4 * row + 1], expected[step][row], 1e-5)
          << "step " << step << " row " << 2 * row + 1;
  EXPECT_NEAR(model.budget("RESERV. LEAKAGE").in, 8.0 / 3 + 8.0 / 3 + 4, 1e-4);
  EXPECT_NEAR(model.flows("RESERV. LEAKAGE")[5], 8.0 / 3, 1e-5);
  EXPECT_THAT(model.listing(),
              testing::HasSubstr("       1    0.14000E+02 0.20000E+01 0.65000E+01\n"
                                 "       2    0.16000E+02 0.10000E+01 0.22500E+01\n"));
}

}  // namespace
