#include <cmath>
#include <cstring>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"
#include "units/unit_sums.hpp"

namespace {

constexpr const char* EXACT = "300 50 1\n1E-9 1E-7 1 2 0 0 1\n";

void expect_near(const std::vector<double>& values, const std::vector<double>& expected,
                 double tolerance) {
  EXPECT_THAT(values, testing::Pointwise(testing::DoubleNear(tolerance), expected));
}

}  // namespace

// A water table over a confined layer, with a barrier in each and a well in both.
TEST(HydrogeologicUnits, LikeLayersGiveTheResultsOfLayers) {
  ModelGrid grid = strip(2, -2, -6);
  grid.periods = {"10 2 1 TR", "1 1 1 SS"};
  const std::string properties = "CONSTANT 5\nCONSTANT 0.1\nCONSTANT 1E-5\nCONSTANT 0.2\n";
  Model layers(grid), units(grid);
  layers.package("LPF", "50 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\n" + properties +
                            "CONSTANT 20\nCONSTANT 1\nCONSTANT 2E-5\n");
  units.package("ZAR2",
                unit_file("1 0\n0 0\n", {{0, 10, 5, 0.1, 1e-5, 0.2}, {-10, 10, 20, 1, 2e-5, 0.1}}));
  for (Model* model : {&layers, &units}) {
    model->package("HFB6", "0 0 2\n1 1 2 1 3 0.01\n2 1 3 1 4 0.02\n");
    model->package("MNW1", "2 50 0\nSKIN\n2\n1 1 3 -30 -1 0.1\n2 1 3 0 -1 0.1 MN\n-1\n");
    model->package("PCG", EXACT);
    model->run_well();
  }
  expect_near(units.heads(), layers.heads(), 1e-5);
  for (const char* term : {"CONSTANT HEAD", "MNW", "FLOW LOWER FACE"})
    expect_near(units.flows(term), layers.flows(term), 1e-3);
}

// Wells empty and fill a tank. Its units hold 0.1, 0.3 and 0.2 of their volume, and each period
// ends exactly at a boundary: 0, -2, -5, -7, -5, -2, 0, and then 1 above the top.
TEST(HydrogeologicUnits, KeepTheirWaterWhileATankEmptiesAndFills) {
  constexpr double AREA = 100 * 50, SS = 1e-4;
  ModelGrid grid = strip(1, 0, 0);
  grid.columns = 2;
  grid.ibound = {};
  grid.heads = "CONSTANT 0";
  const std::vector<double> levels{-2, -5, -7, -5, -2, 0, 1};
  const std::vector<double> volumes{-0.2, -0.9, -0.4, 0.4, 0.9, 0.2, SS * 10};
  std::ostringstream wells;
  wells << "2 0\n";
  for (const double volume : volumes)
    wells << "2 0\n1 1 1 " << volume * AREA / 2 << "\n1 1 2 " << volume * AREA / 2 << '\n';
  grid.periods.assign(levels.size(), "2 1 1 TR");
  Model model(grid);
  model.package("ZAR2", unit_file("1\n0\n", {{0, 2, 10, 1, SS, 0.1},
                                             {-2, 3, 10, 1, SS, 0.3},
                                             {-5, 5, 10, 1, SS, 0.2}}));
  model.package("WEL", wells.str());
  model.package("PCG", EXACT);
  model.run_well();
  const std::vector<SavedRecord> heads = model.saved_heads();
  ASSERT_EQ(heads.size(), levels.size());
  for (std::size_t i = 0; i < levels.size(); ++i)
    expect_near(heads[i].values, {levels[i], levels[i]}, 1e-4);
  EXPECT_NEAR(model.budget("STORAGE").out, SS * 10 * AREA, 1e-4);
}

// The water tables of two cells pass the joint of two units, one up and one down, on their way to a
// river at 25: each cell stores what comes to it.
TEST(HydrogeologicUnits, StoreWhatComesWhileTwoTablesPassTheirJoint) {
  constexpr double JOINT = 17, TOP = 20, DAYS = 30, AREA = 1E4;
  ModelGrid grid;
  grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.top = TOP;
  grid.bottoms = {0};
  grid.heads = "INTERNAL 1 (FREE) -1\n12 22";
  grid.periods = {"30 1 1 TR"};
  Model model(grid);
  model.package("ZAR2", unit_file("1\n0\n", {{TOP, TOP - JOINT, 100, 1, 1E-5, 0.3},
                                             {JOINT, JOINT, 1, 1, 1E-5, 0.02}}));
  model.package("GHB", "1 0\n1\n1 1 1 25 20\n");
  model.package("PCG", "15 50 1\n1E-4 0.01 1 2 0 0 1\n");
  model.run_well();
  const std::vector<double> heads = model.heads();
  const auto conducts = [](double head) { return 100 * (head - JOINT) + JOINT; };
  const double a = conducts(heads[0]), b = conducts(heads[1]);
  const double river = 20 * (25 - heads[0]), between = 2 * a * b / (a + b) * (heads[1] - heads[0]);
  const double first = 0.02 * (JOINT - 12) + 0.3 * (heads[0] - JOINT);
  const double second = 1E-5 * TOP * (TOP - 22) + 0.3 * (heads[1] - TOP);
  EXPECT_NEAR(first * AREA / DAYS, river + between, 0.1);
  EXPECT_NEAR(second * AREA / DAYS, -between, 0.1);
}

// While the water table stays in one unit, its storage needs no second iteration.
TEST(HydrogeologicUnits, StoreTheirWaterInOneDirectSolution) {
  ModelGrid grid = strip(1, -4, -8);
  grid.periods = {"1 1 1 SS", "1 2 1 TR"};
  Model model(grid);
  model.package("ZAR2", unit_file("1\n0\n", {{0, 10, 5, 1, 1e-5, 0.2}}));
  model.package("WEL", "1 0\n0 0\n1 0\n1 1 3 -100\n");
  model.package("DE4", "1 0 0 0\n3 0 1 1E-5 1\n");
  model.run_well();
  EXPECT_GT(model.budget("STORAGE").in, 1);
  EXPECT_NEAR(model.discrepancy(), 0, 0.01);
}

TEST(HydrogeologicUnits, FadeWithDepth) {
  // The mean of 10^(-L depth) over a piece is (10^(-L a) - 10^(-L b)) / (L (b - a) ln 10).
  const auto mean = [](double L, double a, double b) {
    return (std::pow(10, -L * a) - std::pow(10, -L * b)) / (L * (b - a) * std::log(10));
  };
  EXPECT_NEAR(SGWF2HUF7MULTKDEP(0.02, 95, 60, 100), mean(0.02, 5, 40), 1e-12);
  EXPECT_NEAR(SGWF2HUF7MULTKDEP(1e-10, 95, 60, 100), 1, 1e-8);
  EXPECT_EQ(SGWF2HUF7MULTKDEP(0, 95, 60, 100), 1);

  // Two confined layers 10 thick with a head difference of 4 over 400, below a surface at 5
  Model model(strip(2, 4, 0));
  model.package("ZAR2", unit_file("0 0\n0 0\n", {{0, 20, 3, 1}}));
  model.package("KDEP",
                "2 1\nCONSTANT 5\nFADES KDEP 0.01 1\nU1 NONE ALL\nMORE KDEP 0.02 1\nU1 NONE ALL\n");
  model.package("PCG", EXACT);
  model.run_well();
  const std::vector<double> flows = model.flows("CONSTANT HEAD");
  EXPECT_NEAR(flows[0], 3 * 10 * mean(0.03, 5, 15) * 50 * 4 / 400, 1e-5);
  EXPECT_NEAR(flows[5], 3 * 10 * mean(0.03, 15, 25) * 50 * 4 / 400, 1e-5);
}

// Without convertible layers the uppermost active cells may have a storage coefficient of their
// own, here in the first three columns and twice in the first. Storage takes in what the wells add.
TEST(HydrogeologicUnits, StoreWaterAtTheTopWithoutAWaterTable) {
  ModelGrid grid = strip(2, 0, 0);
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 1 0 1 1", "CONSTANT 1"};
  grid.periods = {"1 1 1 TR"};
  Model model(grid);
  const std::string file = unit_file("0 0\n0 0\n", {{0, 20, 1e-9, 1e-9, 1e-3}});
  model.package("ZAR2", changed(file, "888 1 4", "888 1 6") +
                            "TOP SYTP 0.2 1\n1 NONE AREA 1 3\nMORE SYTP 0.2 1\n1 NONE AREA 3\n");
  model.package("ZONE", "1\nAREA\nINTERNAL 1 (FREE) -1\n3 1 1 2 2\n");
  model.package("WEL",
                "10 0\n10 0\n1 1 1 1\n1 1 2 1\n1 1 4 1\n1 1 5 1\n2 1 1 1\n2 1 2 1\n"
                "2 1 3 1\n2 1 4 1\n2 1 5 1\n2 1 5 0\n");
  model.package("PCG", EXACT);
  model.run_well();
  const double top = 1 / (5000 * 0.2), below = 1 / (5000 * 0.01);
  expect_near(model.heads(), {top / 2, top, -999, below, below, below, below, top, below, below},
              1e-6);
}

TEST(HydrogeologicUnits, TellOfValuesThatNoGroundHas) {
  ModelGrid grid = strip(1, -2, -2);
  grid.periods = {"1 1 1 TR"};
  Model model(grid);
  model.package("ZAR2",
                unit_file("1\n0\n", {{0, 5, 5, 1, 1E-5, 1.5}, {-5, 5, -0.1, 1, 1E-5, 0.1}}));
  model.package("PCG", SOLVER);
  model.run_well();
  for (const char* fault :
       {"UNIT U1 HAS IMPOSSIBLE VALUES OF SY", "UNIT U2 HAS IMPOSSIBLE VALUES OF HK"})
    EXPECT_THAT(model.listing(), testing::HasSubstr(fault));
  EXPECT_THAT(model.read("console"), testing::HasSubstr(" THE LISTING HAS 2 WARNINGS."));
}

// The lower unit is absent in the third column: nothing connects its parts on both sides.
TEST(HydrogeologicUnits, TakeOutCellsWithoutConductivity) {
  Model model(strip(2, 4, 0));
  const std::string even = unit_file("0 0\n0 0\n", {{0, 10, 5, 1e-9}, {-10, 10, 5, 1e-9}});
  model.package("ZAR2", changed(even, "CONSTANT -10\nCONSTANT 10\n",
                                "CONSTANT -10\nINTERNAL 1 (FREE) -1\n2*10 0 2*10\n"));
  model.package("PCG", EXACT);
  model.run_well();
  expect_near(model.heads(), {4, 3, 2, 1, 0, 4, 4, -999, 0, 0}, 1e-4);
  EXPECT_THAT(model.listing(), testing::HasSubstr("   2   1   3 ELIMINATED BECAUSE ALL HYDRAULIC"));
}

// The closed cells of layers 1 and 2 lie above each other over rock, and nothing leads out of them.
TEST(HydrogeologicUnits, TakeOutClosedCellsAboveEachOther) {
  ModelGrid grid = strip(3, 4, 4);
  grid.ibound[2] = "INTERNAL 1 (FREE) -1\n-1 1 0 1 -1";
  Model model(grid);
  model.package("MULT", "1\nGAP\nINTERNAL 1 (FREE) -1\n1 1 0 1 1\n");
  model.package("ZAR2", changed(unit_file("0 0 0\n0 0 0\n", {{0, 20, 5, 1}, {-20, 10, 5, 1}}),
                                "HK1 HK 5 1\nu1 NONE", "HK1 HK 5 1\nu1 GAP"));
  model.package("SIP", "200 5\n1 1E-7 1 0 1\n");
  model.run_well();
  std::vector<double> expected(15, 4);
  for (const std::size_t closed : {2, 7, 12}) expected[closed] = -999;
  expect_near(model.heads(), expected, 1e-4);
}

// Specified heads take the place of starting heads below the cells' bottom, before those dry the
// cells. Between them the squared thickness of the water falls steadily, from 8^2 to 6^2.
TEST(HydrogeologicUnits, TakeSpecifiedHeadsOverPlaceholders) {
  ModelGrid grid = strip(1, 0, 0);
  grid.ibound = {};
  grid.heads = "INTERNAL 1 (FREE) -1\n-100 -3 -3 -3 -100";
  Model model(grid);
  model.package("ZAR2", unit_file("1\n0\n", {{0, 10, 5, 1}}));
  model.package("CHD", "2\n2\n1 1 1 -2 -2\n1 1 5 -4 -4\n");
  model.package("PCG", EXACT);
  model.run_well();
  std::vector<double> expected;
  for (const double squared : {64, 57, 50, 43, 36}) expected.push_back(std::sqrt(squared) - 10);
  expect_near(model.heads(), expected, 1e-3);
}

// 8 of water in one cell share with the empty one beside it, which comes in with none of its own.
TEST(HydrogeologicUnits, WetACellWithItsNeighboursWater) {
  ModelGrid grid;
  grid.columns = 2;
  grid.bottoms = {-10};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 0"};
  grid.heads = "CONSTANT -2";
  grid.periods = {"1E6 1 1 TR"};
  Model model(grid);
  model.package("ZAR2", unit_file("1\n1\n1 1 0\nCONSTANT 0.1\n", {{0, 10, 5, 1, 1e-5, 0.1}}));
  model.package("PCG", EXACT);
  model.run_well();
  expect_near(model.heads(), {-6, -6}, 1e-3);
}

// Two layers with heads of 100 and 50 and a clay 4 thick below or above their joint at 10: all
// resistance lies there.
TEST(HydrogeologicUnits, HaveHeadsOfTheirOwn) {
  for (const double clay : {10, 14}) {
    ModelGrid grid;
    grid.layers = 2;
    grid.columns = 2;
    grid.top = 20;
    grid.bottoms = {10, 0};
    grid.ibound = {"CONSTANT -1", "CONSTANT -1"};
    grid.layer_heads = {"CONSTANT 100", "CONSTANT 50"};
    Model model(grid);
    model.package("ZAR2", unit_file("0 0\n0 0\n",
                                    {{20, 20 - clay, 10, 1e4},
                                     {clay, 4, 1, 0.01},
                                     {clay - 4, clay - 4, 10, 1e4},
                                     {30, 10, 10, 1e4},  // above everything
                                     {12, 0, 10, 1e4}},  // absent
                                    "51 0"));
    model.package("PCG", EXACT);
    model.run_well();
    const std::vector<double> expected{100, 75, 50, -999, -999};
    std::vector<double> heads;
    for (const SavedRecord& record : model.saved_heads())
      if (record.text == "HEAD IN HGU") heads.push_back(record.values.back());
    expect_near(heads, expected, 0.01);
  }
}

// The units of a cell share its flow in proportion to what they conduct: 30 and 10 between the
// first cells. A wall leaves the shares as they are. The second unit conducts a fifth of that along
// the column. Turned by 60 degrees, it would lead T = (10 + 2) / 2 - (10 - 2) / 4 = 4 along the row
// and S = (10 - 2) sqrt(3) / 4 across it; but there the row ends, and heads that hold S back in
// both units, which lead 30 and 8 that way, keep S^2 / 38 of T, too.
TEST(HydrogeologicUnits, ShareTheFlowsOfTheCells) {
  for (const bool turned : {false, true}) {
    Model model(strip(1, 4, 0));
    model.package("ZAR2", unit_file("0\n0\n", {{0, 6, 5, 1}, {-6, 4, 2.5, 1, 0, 0, 0.2}}, "0 53"));
    if (turned)
      model.package("LVDA", "1\nTURN LVDA 60 1\n1 NONE ALL\n");
    else
      model.package("HFB6", "0 0 1\n1 1 3 1 4 0.01\n");
    model.name_file_line("DATA(BINARY) 53 unitflows REPLACE");
    model.package("PCG", EXACT);
    model.run_well();
    // A compact record: 36 bytes of header, 16 about the time, then both units in 5 columns
    const std::string saved = model.read("unitflows");
    ASSERT_EQ(saved.size(), 2 * (52 + 10 * sizeof(float)));
    const double flow = 4 / (4 * 100 / (40 * 50.0) + 1 / (0.01 * 10 * 50));
    const double first = turned ? 30 * 50 * 0.01 : 0.75 * flow;
    const double second = turned ? (4 - 12 / 38.0) * 50 * 0.01 : 0.25 * flow;
    for (std::size_t i = 0; i < 10; ++i) {
      float share = 0;
      std::memcpy(&share, saved.data() + 52 + i * sizeof share, sizeof share);
      EXPECT_NEAR(double(share), i % 5 == 4 ? 0 : i < 5 ? first : second, 1e-4) << i;
    }
  }
}

// Clay lies on sand in the upper layer, and a well pumps from the lower one. All cells keep their
// water. Depths of a and b conduct 8 x 2 a b / (a + b) along the row. Half of the depth above and
// half of the lower layer lie in the way down.
TEST(HydrogeologicUnits, KeepTheWaterBelowClay) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.top = 24;
  grid.bottoms = {10, 0};
  grid.heads = "CONSTANT 16";
  Model model(grid);
  model.package("ZAR2", unit_file("1 1\n0 0\n", {{24, 5, 0.01, 0.001}, {19, 19, 8, 0.5}}));
  model.package("GHB", "1 0\n1\n2 1 1 16 1000\n");
  model.package("WEL", "1 0\n1\n2 1 2 -250\n");
  model.package("PCG", "50 50 1\n1E-4 0.01 1 2 0 0 1\n");
  model.run_well();
  const double c = 16 - 250 / 1000.0;
  double a = 15, b = 15, d = 15;
  for (int n = 0; n < 1000; ++n) {
    const double along = 8 * 2 * (a - 10) * (b - 10) / (a + b - 20);
    const double left = 1E4 * 0.5 / ((a - 10) / 2 + 5), right = 1E4 * 0.5 / ((b - 10) / 2 + 5);
    a = (left * c + along * b) / (left + along);
    b = (right * d + along * a) / (right + along);
    d = (right * b + 80 * c - 250) / (right + 80);
  }
  expect_near(model.heads(), {a, b, c, d}, 1e-3);
}

// A terrace of gravel on clay gives its rain to a valley of clay on sand. The clay conducts so
// little that some water has to stand in the gravel.
TEST(HydrogeologicUnits, CarryRainInTheGravelOnAClay) {
  const struct {
    double width, rain, outlet;
  } cases[] = {{500, 0.0006, 10}, {300, 0.001, 14}, {100, 0.0006, 14}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.width);
    ModelGrid grid;
    grid.columns = 2;
    grid.delr = grid.delc = c.width;
    grid.top = 34;
    grid.heads = "INTERNAL 1 (FREE) -1\n21 33";
    Model model(grid);
    model.write("model.dis",
                changed(model.read("model.dis"), "CONSTANT -1\n", "INTERNAL 1 (FREE) -1\n0 10\n"));
    model.package("ZAR2",
                  unit_file("1\n0\n", {{40, 21, 20, 2}, {19, 11, 0.05, 0.005}, {8, 8, 3, 0.3}}));
    model.package("GHB", "1 0\n1\n1 1 1 " + std::to_string(c.outlet) + " 500\n");
    model.package("RCH", "1 0\n0\nCONSTANT " + std::to_string(c.rain) + "\n");
    model.package("PCG", "20 50 1\n1E-4 0.01 1 2 0 0 1\n");
    model.run_well();
    const double rain = c.rain * c.width * c.width, lower = c.outlet + 2 * rain / 500;
    const double a = 3 * 8 + 0.05 * (lower - 8);
    double low = 19, high = 34;
    for (int n = 0; n < 50; ++n) {
      const double head = (low + high) / 2, b = 0.05 * 9 + 20 * (head - 19);
      (2 * a * b / (a + b) * (head - lower) < rain ? low : high) = head;
    }
    expect_near(model.heads(), {lower, high}, 1e-3);
  }
}
