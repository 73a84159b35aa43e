// Lakes among streams, recharge and an aquifer that wets its cells, and input that can't be right.

#include <cmath>
#include <sstream>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

/// One row of cells of 100 by 100 in two layers; the upper one belongs to the lakes.
ModelGrid row_of_lakes(const std::string& lower_ibound) {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 6;
  grid.delr = grid.delc = 100;
  grid.top = 30;
  grid.bottoms = {10, 0};
  grid.heads = "CONSTANT 8";
  grid.ibound = {"CONSTANT 0", "INTERNAL 1 (FREE) 0\n" + lower_ibound};
  return grid;
}

std::string segment(int number, int SEGOUT, int SEGSRC, double inflow, double top,
                    double width = 5) {
  std::ostringstream record;
  record << number << " 1 " << SEGOUT << ' ' << SEGSRC << ' ' << inflow << " 0 0 0 0.03\n0 1 "
         << top << ' ' << width << "\n0 1 " << top - 0.1 << ' ' << width << '\n';
  return record.str();
}

// A river of 50 runs through three sealed lakes, from the second one to the third in two arms. Two
// canals take 10 and 5 from the third. By Manning's formula for wide channels the rest leaves each
// lake (86400 / 0.03 x width x slope^1/2 / flow)^-3/5 above the outlet.
TEST(LakesAndStreams, PassTheirRiverDown) {
  for (const char* solver : {"PCG", "SIP"}) {
    Model model(row_of_lakes("5*1 -1"));
    model.package("LPF",
                  "50 -888 0\n2*0\n2*0\n2*1\n2*0\n2*0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\n"
                  "CONSTANT 1\n");
    model.package(solver, std::string(solver) == "PCG" ? "50 30 1\n1e-6 1e-4 1 0 0 0 1\n"
                                                       : "50 5\n1 1e-6 1 0 1\n");
    std::string streams = "7 7 0 0 86400 1E-4 50 0\n";
    for (int n = 1; n <= 7; ++n)
      streams += "2 1 " + std::to_string(std::min(n, 5)) + " " + std::to_string(n) + " 1 100\n";
    streams += "7 0 0\n" + segment(1, -1, 0, 50, 14) + segment(2, -2, -1, 0, 13.5) +
               segment(3, -3, -2, 0, 13) + segment(4, -3, -2, 0, 13, 3) +
               segment(5, 0, -3, 0, 12.5) + segment(6, 0, -3, 10, 12) + segment(7, 0, -3, 5, 12);
    model.package("SFR", streams);
    model.package(
        "LAK",
        "3 50\n1 100 1E-6\n11 0 99\n15 0 99\n12 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n"
        "1 1 2 2 3 3\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\n0\n0 0 0 0\n0 0 0 0\n0 0 0 0\n");
    model.run_well();
    const std::vector<double> stages = model.heads(), widths{5, 5 + 3, 5},
                              flows{50, 50, 50 - 10 - 5};
    for (std::size_t lake = 0; lake < 3; ++lake) {
      const double depth =
          std::pow(86400 / 0.03 * widths[lake] * std::sqrt(0.1 / 100) / flows[lake], -0.6);
      EXPECT_NEAR(stages[2 * lake], 13.5 - 0.5 * double(lake) + depth, 1e-4) << solver;
    }
  }
}

// In the second period there is no lake, and so no outlet.
TEST(LakesAndStreams, RunDryWithoutTheirLake) {
  ModelGrid grid = row_of_lakes("5*1 -1");
  grid.periods = {"1 1 1 SS", "1 1 1 SS"};
  Model model(grid);
  model.add_flow_and_solver();
  model.name_file_line("DATA 60 reach.gage REPLACE");
  model.name_file_line("DATA 61 lake.gage REPLACE");
  model.package("SFR", "1 1 0 0 86400 1E-4 50 0\n2 1 1 1 1 100\n1 0 0\n" +
                           segment(1, 0, -1, 0, 13) + "-1 0 0\n");
  model.package("LAK",
                "1 -1\n1 100 1E-6\n14 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n1 0 0 0 0 0\nCONSTANT 0\n"
                "CONSTANT 0\nCONSTANT 0\n0\n0 0 50 0\n0 0 0\n");
  model.package("GAGE", "2\n-1 61\n1 1 60 0\n");
  model.run_well();
  std::istringstream lines(model.read("reach.gage"));
  std::string line;
  std::getline(lines, line);
  std::getline(lines, line);
  std::vector<double> flows;
  for (double time, stage, flow; lines >> time >> stage >> flow;) flows.push_back(flow);
  EXPECT_THAT(flows, testing::ElementsAre(testing::DoubleNear(50, 1e-3), 0));
  EXPECT_THAT(model.listing(),
              HasSubstr("    LAKE  SEEPAGE   PERIOD  1   STEP  1   NODE   1   LAYER  2   "
                        "ROW   1   COL   1   RATE"));
}

TEST(LakesAndStreams, StopAtAnOutletBelowTheLake) {
  Model model(row_of_lakes("5*1 -1"));
  model.add_flow_and_solver();
  model.package("SFR", "1 1 0 0 86400 1E-4 50 0\n2 1 1 1 1 100\n1 0 0\n" + segment(1, 0, -1, 0, 9));
  model.package("LAK",
                "1 50\n1 100 1E-6\n11 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n1 1 1 1 1 1\nCONSTANT 0\n"
                "CONSTANT 0\nCONSTANT 0\n0\n0 0 0 0\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr("AND IS ABOVE OUTLET ELEVATION OF       9.00"));
}

/// A lake over columns 2 and 3 of layer 1; the aquifer lies around and beneath it.
Model lake_in_aquifer(const std::string& flow, const std::string& records,
                      const std::vector<std::string>& periods) {
  ModelGrid grid = row_of_lakes("5*1 -1");
  grid.ibound[0] = "INTERNAL 1 (FREE) 0\n1 0 0 1 1 1";
  grid.heads = "CONSTANT 14";
  grid.periods = periods;
  Model model(grid);
  model.package("LPF", flow);
  model.package("PCG", "100 30 1\n1e-6 1e-4 1 0 0 0 1\n");
  model.package("LAK", "1 50\n1 100 1E-6\n" + records);
  return model;
}
constexpr const char* CONFINED =
    "50 -888 0\n2*0\n2*0\n2*1\n2*0\n2*0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\n";
constexpr const char* MAP = "INTERNAL 1 (FREE) 0\n0 1 1 0 0 0\nCONSTANT 0\n";

// In each of two periods 1.25 runs into the first of four sealed lakes. What stands above its sill
// runs on to the second one, and from there, once it is full, to the third, where more evaporates
// than rains: 0.2 and then 0.4. The fourth gets what is left there above 10.5.
TEST(Lakes, SpillOverTheirSills) {
  ModelGrid grid = row_of_lakes("5*1 -1");
  grid.periods.assign(2, "2 1 1 TR");
  Model model(grid);
  model.package("LPF", std::string(CONFINED) + "CONSTANT 1\nCONSTANT 1\n");
  model.package("PCG", "50 30 1\n1e-6 1e-4 1 0 0 0 1\n");
  model.package("LAK",
                "4 50\n1 100 1E-6\n14\n11\n11\n10.05\n1 0 0\nINTERNAL 1 (FREE) 0\n1 2 3 4 0 0\n"
                "CONSTANT 0\nCONSTANT 0\nCONSTANT 0\n2\n3 2 1 3\n14 13\n2 4 3\n10.5\n"
                "0 0 7000 750\n0 0 0 0\n0.05 0.15 0 0\n0 0 0 0\n-1 0 0\n"
                "0 0 7000 750\n0 0 0 0\n0.05 0.25 0 0\n0 0 0 0\n");
  model.run_well();
  std::vector<double> stages = model.heads();
  stages.resize(4);
  EXPECT_THAT(stages, testing::Pointwise(testing::DoubleNear(1e-5), {14.0, 13.0, 10.5, 10.45}));
  const std::string listing = model.listing();
  EXPECT_THAT(listing, HasSubstr("\n   3   0.0000E+00   4.0000E+03   5.0000E+03 ")) << "its volume";
  EXPECT_THAT(listing, HasSubstr("\n   1     0.0000E+00  0.0000E+00  2.8000E+04\n"
                                 "   2     0.0000E+00  0.0000E+00  0.0000E+00\n"
                                 "   3     2.0000E+03  8.0000E+03  0.0000E+00\n"))
      << "rain, evaporation and runoff in all";
  EXPECT_THAT(listing,
              HasSubstr("\n   1   3.0000E+03  -2.5000E+04\n   2   0.0000E+00   2.0000E+04\n"
                        "   3   0.0000E+00   1.0000E+03\n   4   0.0000E+00   4.0000E+03\n"))
      << "withdrawn, and gained over the sills, in all";
}

// Recharge to the highest active cell stays out of a lake that holds water, and reaches the aquifer
// beneath a dry one.
TEST(LakesAndRecharge, KeepTheRainThatFallsOnThem) {
  const struct {
    const char* stage;
    double recharge;
  } CASES[] = {{"15 0 99\n", 4}, {"10 0 99\n", 6}};
  for (const auto& [stage, recharge] : CASES) {
    Model model = lake_in_aquifer(
        CONFINED, std::string(stage) + "1 0 0\n" + MAP + "CONSTANT 0\nCONSTANT 0\n0\n0 0 0 0\n",
        {"1 1 1 SS"});
    model.package("RCH", "3 50\n1\nCONSTANT 1E-4\n");
    model.run_well();
    EXPECT_NEAR(model.budget("RECHARGE").in, recharge, 1e-4) << stage;
  }
}

// Heads above 14 around the lake would wet its cells. They stay the lake's until the second period
// has none, and are wetted then.
TEST(LakesInAnAquifer, KeepTheirCellsWhileTheyLast) {
  Model model = lake_in_aquifer(
      "50 -888 0\n1 0\n2*0\n2*1\n2*0\n1 0\n1 1 0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 0.1\n"
      "CONSTANT 1\nCONSTANT 1\n",
      std::string("11 0 99\n1 0 0\n") + MAP + "CONSTANT 0.1\nCONSTANT 0\n0\n0 0 0 0\n0 0 0\n",
      {"1 1 1 SS", "1 1 1 SS"});
  model.package("GHB", "1 50\n1\n1 1 1 16 1000\n-1\n");
  model.run_well();
  const std::vector<SavedRecord> layers = model.saved_heads();
  EXPECT_EQ(layers[0].values[1], layers[0].values[2]);  // one stage
  EXPECT_GT(layers[2].values[1], layers[2].values[2]);  // a water table
}

// Only a lake feeds the steady ground beneath it, which is full. Its rain of 1 flows on to a river
// at 12: 0.015 x 10 x (h - 12).
TEST(LakesInAnAquifer, FeedTheGroundBelowThem) {
  ModelGrid grid = row_of_lakes("-1 1");
  grid.columns = 2;
  grid.heads = "CONSTANT 12";
  Model model(grid);
  model.package("LPF",
                "50 -888 0\n2*1\n2*0\n2*1\n2*0\n2*0\nCONSTANT 0.015\nCONSTANT 1\nCONSTANT 0.015\n"
                "CONSTANT 1\n");
  model.package("PCG", "50 30 1\n1e-7 1e-6 1 0 0 0 1\n");
  model.package("LAK",
                "1 50\n1 100 1E-8\n13 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n0 1\nCONSTANT 0\n"
                "CONSTANT 0.1\nCONSTANT 0.1\n0\n1E-4 0 0 0\n");
  model.run_well();
  EXPECT_NEAR(model.heads()[3], 12 + 1 / (0.015 * 10), 1e-4);
}

// A pond on a hill seeps into the ground below it, whose water stands far beneath the lakebed. What
// the pond and the slope get in a steady period leaves through drains at the foot.
TEST(LakesInAnAquifer, SeepDownAHill) {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 3;
  grid.delr = grid.delc = 200;
  grid.bottoms = {-1, -2};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n0 1 1", "CONSTANT 1"};
  grid.heads = "INTERNAL 1 (FREE) -1\n61 55 27";
  Model model(grid);
  const std::string slope = "INTERNAL 1 (FREE) -1\n";
  model.write(
      "model.dis",
      changed(changed(changed(model.read("model.dis"), "CONSTANT 0\n", slope + "60 54 26\n"),
                      "CONSTANT -1\n", slope + "51 44 20\n"),
              "CONSTANT -2\n", slope + "34 16 -4\n"));
  model.package("LPF", two_layers("CONSTANT 10\nCONSTANT 3\n", "CONSTANT 0.3\nCONSTANT 0.1\n"));
  model.package("LAK",
                "1 0\n1 100 1E-4\n52 0 1500\n1 0 0\nINTERNAL 1 (FREE) -1\n1 0 0\nCONSTANT 0\n"
                "CONSTANT 0.1\nCONSTANT 0.1\n0\n0.002 0.001 0 0\n");
  model.package("DRN", "2 0\n2\n1 1 2 54 4000\n1 1 3 26 4000\n");
  model.package("RCH", "3 0\n0\nCONSTANT 0.0025\n");
  model.package("PCG", "20 50 1\n1E-4 0.1 1 2 0 0 1\n");
  model.run_well();
  EXPECT_NEAR(model.budget("LAKE  SEEPAGE").in, 0.001 * 4E4, 0.1);
  EXPECT_NEAR(model.budget("DRAINS").out, 0.001 * 4E4 + 2 * 0.0025 * 4E4, 0.2);
}

// An island of one cell in a lake of one layer has no neighbour but the lake: its recharge of 1
// passes four banks, each of 0.1 x 100 for a unit of thickness beside half a cell of 2.
TEST(LakesInAnAquifer, HoldTheirIslands) {
  const struct {
    const char *solver, *input;
  } SOLVERS[] = {{"PCG", "50 30 1\n1e-8 1e-6 1 0 0 0 1\n"},
                 {"GMG", "1e-6 50 1e-8 50\n1 0 0 0\n0 0\n"},
                 {"SIP", "500 5\n1 1e-8 1 0 1\n"}};
  for (const auto& [solver, input] : SOLVERS) {
    ModelGrid grid;
    grid.rows = 3;
    grid.columns = 5;
    grid.delr = grid.delc = 100;
    grid.top = 30;
    grid.bottoms = {0};
    grid.heads = "CONSTANT 10";
    grid.ibound = {"INTERNAL 1 (FREE) 0\n0 0 0 1 -1\n0 1 0 1 -1\n0 0 0 1 -1"};
    Model model(grid);
    model.package("LPF", "50 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\n");
    model.package(solver, input);
    model.package("RCH", "1 50\n1\nINTERNAL 1 (FREE) 0\n5*0\n0 1E-4 0 0 0\n5*0\n");
    model.package("LAK",
                  "1 50\n1 100 1E-6\n10 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n1 1 1 0 0\n1 0 1 0 0\n"
                  "1 1 1 0 0\nCONSTANT 0.1\n0\n0 0 0 0\n");
    model.run_well();
    const std::vector<double> heads = model.heads();
    const double stage = heads[0], conductance = 4 / (1 / 10.0 + 1 / 2.0);
    const double head = heads[6];
    EXPECT_NEAR(conductance * head * (head - stage), 1, 1e-3) << solver;
    EXPECT_NEAR(model.budget("LAKE  SEEPAGE").in, 1, 1e-3) << solver;
    EXPECT_NEAR(model.budget("LAKE  SEEPAGE").out, 1, 1e-3) << solver;
  }
}

// More evaporates than rains, so the lake has left its shelf at 10, which ground water keeps partly
// wet: with the head just at the shelf, 10 x (12 - 10) come from the left and leave through the
// bank of the deep part, with a conductance of 10 / (1 / 10 + 1 / 2). Nothing changes in later
// steps.
TEST(LakesInAnAquifer, LeaveAShelfThatGroundWaterKeepsWet) {
  ModelGrid grid = row_of_lakes("");
  grid.columns = 3;
  grid.ibound = {"CONSTANT 0", "INTERNAL 1 (FREE) 0\n-1 1 0"};
  grid.heads = "CONSTANT 12";
  grid.periods = {"1 1 1 SS", "3000 3 1 TR"};
  Model model(grid);
  model.package("LPF",
                "50 -888 0\n2*0\n2*0\n2*1\n2*0\n2*0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1E-4\n"
                "CONSTANT 1\nCONSTANT 1\nCONSTANT 1E-4\n");
  model.package("PCG", "100 30 1\n1e-8 1e-6 1 0 0 0 1\n");
  model.package("LAK",
                "1 50\n0.7 100 1E-8\n12 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n0 1 1\n"
                "INTERNAL 1 (FREE) 0\n0 0 1\nCONSTANT 0.1\nINTERNAL 1 (FREE) 0\n0 0.1 0\n0\n"
                "1E-3 2.4E-3 0 0\n-1 -1 0\n");
  model.run_well();
  for (const SavedRecord& layer : model.saved_heads()) {
    if (layer.layer != 2) continue;
    EXPECT_THAT(layer.values, testing::ElementsAre(12, testing::DoubleNear(10, 1e-3),
                                                   testing::DoubleNear(10 - 20 / (10 / 0.6), 1e-3)))
        << "period " << layer.period << ", step " << layer.step;
  }
}

// A lake could evaporate 40, and gets less. Beside it water stands y above the lakebed, beyond that
// 2 above it. Below the bed 10 x (2 - y) come and 10 x y go on to the lake, above it
// 4 y / (2 + y) x (2 - y) and 2 y x y.
TEST(LakesInAnAquifer, EmptyWithoutDryingTheirShores) {
  ModelGrid grid = row_of_lakes("-1 1 1");
  grid.columns = 3;
  grid.ibound[0] = "INTERNAL 1 (FREE) 0\n-1 1 0";
  grid.heads = "CONSTANT 12";
  Model model(grid);
  model.package("LPF",
                "50 -888 0\n2*1\n2*0\n2*1\n2*0\n2*0\nCONSTANT 1\nCONSTANT 1E4\nCONSTANT 1\n"
                "CONSTANT 1E4\n");
  model.package("PCG", "50 30 1\n1e-7 1e-5 1 0 0 0 1\n");
  model.package("LAK",
                "1 50\n1 100 1E-8\n13 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n0 0 1\nCONSTANT 0\n"
                "CONSTANT 1E4\nCONSTANT 1E4\n0\n0 0.004 0 0\n");
  model.run_well();
  const double y = model.heads()[1] - 10;
  EXPECT_NEAR((10 + 4 * y / (2 + y)) * (2 - y), 10 * y + 2 * y * y, 1e-2);
}

// They are the only way out. The solver is stopped too early, for which water's ways are no reason.
TEST(LakesInAnAquifer, LetWaterOutThroughTheirStreams) {
  Model model(row_of_lakes("6*1"));
  model.package("LPF", CONFINED);
  model.package("PCG", "2 1 1\n1e-9 1e-9 1 0 0 0 1\n");
  model.package("RCH", "3 50\n1\nCONSTANT 1E-4\n");
  model.package("SFR",
                "1 1 0 0 86400 1E-4 50 0\n2 1 6 1 1 100\n1 0 0\n" + segment(1, 0, -1, 0, 13));
  model.package("LAK", std::string("1 50\n1 100 1E-6\n15 0 99\n1 0 0\n") + MAP +
                           "CONSTANT 0.1\nCONSTANT 0\n0\n0 0 0 0\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), AllOf(HasSubstr("HAS NOT CONVERGED"), Not(HasSubstr("A WAY OUT"))));
}

// Recharge that only a steady lake takes up has nowhere to go.
TEST(LakesInAnAquifer, AreNoWayOutThemselves) {
  ModelGrid grid = row_of_lakes("6*1");
  grid.ibound[0] = "INTERNAL 1 (FREE) 0\n1 0 0 1 1 1";
  grid.heads = "CONSTANT 14";
  Model model(grid);
  model.package("LPF", CONFINED);
  model.package("GMG", "1e-3 50 1e-3 1\n1 0 0 0\n0 0\n");
  model.package("RCH", "3 50\n1\nCONSTANT 1E-4\n");
  model.package("LAK", std::string("1 50\n1 100 1E-6\n15 0 99\n1 0 0\n") + MAP +
                           "CONSTANT 0.1\nCONSTANT 0\n0\n0 0 0 0\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(), HasSubstr("GMG HAS NO SOLUTION: WATER HAS NO WAY OUT"));
}

TEST(LakeInput, StopsWhereItCannotBeRight) {
  const std::string stage = "11 0 99\n", beds = "CONSTANT 0.1\nCONSTANT 0\n", rates = "0 0 0 0\n";
  const struct {
    std::string records;
    const char* message;
  } CASES[] = {
      {stage + "1 0 0\n" + MAP + beds + "1\n1 2\n\n" + rates,
       "A SYSTEM OF CONNECTED LAKES NAMES LAKE 2, BUT THE LAKES ARE NUMBERED FROM 1 TO 1"},
      {stage + "1 0 0\n" + MAP + beds + "1\n3 1 1 1\n12 12\n" + rates,
       "A SYSTEM HAS 3 LAKES, BUT THERE ARE ONLY 1"},
      {stage + "1 0 0\nCONSTANT 0\nINTERNAL 1 (FREE) 0\n0 1 0 0 0 0\n" + beds + "0\n" + rates,
       "NO CELL OF LAKE 1 REACHES LAYER 1"},
      {stage + "1 0 0\n" + MAP + "CONSTANT 0\nCONSTANT 0\n0\n0.01 0 0 0\n",
       "LAKE 1, WHICH GAINS WATER AND HAS NO WAY OUT"},
  };
  for (const auto& [records, message] : CASES) {
    Model model = lake_in_aquifer(CONFINED, records, {"1 1 1 SS"});
    EXPECT_EQ(model.run(), 1) << message;
    EXPECT_THAT(model.listing(), HasSubstr(message));
  }
}

}  // namespace
