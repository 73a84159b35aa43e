// Flow that has a solution in closed form.

#include <cmath>

#include "flow/strip.hpp"
#include "units/unit_file.hpp"

// The conductances of the four averages, with transmissivities 1, 2, 2.005, 8 and 4.
TEST(BlockCentered, AveragesTransmissivities) {
  const std::vector<double> T{1, 2, 2.005, 8, 4};
  const auto flow = [&](auto mean) {
    double resistance = 0;
    for (std::size_t i = 0; i + 1 < T.size(); ++i) resistance += 100 / (50 * mean(T[i], T[i + 1]));
    return (7.0 - 3.0) / resistance;
  };
  const auto logarithmic = [](double a, double b) { return (a - b) / std::log(a / b); };
  const std::vector<std::pair<const char*, double>> cases{
      {"0", flow([](double a, double b) { return 2 * a * b / (a + b); })},
      {"10", flow([](double a, double b) { return (a + b) / 2; })},
      {"20", flow(logarithmic)},
      {"30", flow(logarithmic)}};
  for (const auto& [code, expected] : cases) {
    // The first two records mean the same in free form and in columns.
    ModelGrid grid = strip(1, 7, 3);
    grid.options = code == std::string("10") ? "" : "FREE";
    Model model(grid);
    model.package("BCF6", "        50         0         0         0         0         0\n" +
                              std::string(code) +
                              "\nCONSTANT 1\nINTERNAL 1 (FREE) -1\n1 2 2.005 8 4\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_NEAR(model.budget("CONSTANT HEAD").in, expected, 1e-4 * expected) << "code " << code;
  }
}

// A well takes 1 from the lowest of three layers, each 1 thick with a conductivity of 1, and two
// beds of 0.5 and 0.25 in between. Layers that may dry but are full conduct like the others.
TEST(LayerProperties, ResistInSeriesWithTheirConfiningBeds) {
  for (const std::string types : {"0 0 0", "0 1 0", "0 0 1", "1 1 1"}) {
    ModelGrid grid;
    grid.layers = 3;
    grid.beds = "1 1 0";
    grid.bottoms = {-1, -2, -3, -4, -5};
    grid.ibound = {"CONSTANT -1", "CONSTANT 1", "CONSTANT 1"};
    grid.heads = "CONSTANT 100";
    Model model(grid);
    const std::string layer = "CONSTANT 1\nCONSTANT 1\n";
    model.package("LPF", "0 -888 0\n" + types + "\n3*0\n3*1\n3*0\n3*0\n" + layer +
                             "CONSTANT 0.5\n" + layer + "CONSTANT 0.25\n" + layer);
    model.package("WEL", "1 0\n1\n3 1 1 -1\n");
    model.package("PCG", SOLVER);
    model.run_well();
    const std::vector<double> heads = model.heads();
    EXPECT_NEAR(heads[1], 100 - (0.5 + 1 / 0.5 + 0.5), 1e-5) << types;
    EXPECT_NEAR(heads[2], heads[1] - (0.5 + 1 / 0.25 + 0.5), 1e-5) << types;
  }
}

// From a head of 5 water falls onto a layer whose top lies at 0, and on through a conductance of 1
// to a head of -10. So the lower head is (5 - 0) - 10.
TEST(BlockCentered, WaterFallsFreelyBelowTheTop) {
  for (const std::string types : {"0 2", "0 3"}) {
    ModelGrid grid;
    grid.layers = 2;
    grid.top = 10;
    grid.bottoms = {0, -20};
    grid.ibound = {"CONSTANT -1", "CONSTANT 1"};
    grid.heads = "CONSTANT 5";
    Model model(grid);
    model.package(
        "BCF6", "0 -888 0 0 0 0\n" + types + "\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\n");
    model.package("GHB", "1 0\n1\n2 1 1 -10 1\n");
    model.package("PCG", SOLVER);
    model.run_well();
    EXPECT_NEAR(model.heads()[1], -5, 1e-5) << types;
  }
}

// Between two cells of 1 x 1 x 1 with heads of 2 and 1 flows 1. It counts if the model asks for it.
TEST(SpecifiedHeads, CountTheFlowBetweenThemOnRequest) {
  for (const double counted : {0.0, 1.0}) {
    ModelGrid grid;
    grid.columns = 2;
    grid.ibound = {"CONSTANT -1"};
    grid.heads = "INTERNAL 1 (FREE) -1\n2 1";
    grid.options = counted > 0 ? "FREE CHTOCH" : "FREE";
    Model model(grid);
    model.add_flow_and_solver();
    model.run_well();
    EXPECT_THAT(model.flows("CONSTANT HEAD"), testing::ElementsAre(counted, -counted));
    EXPECT_THAT(model.flows("FLOW RIGHT FACE"), testing::ElementsAre(counted, 0));
  }
}

TEST(LayerProperties, WaterTableUnderRechargeIsAParabola) { expect_water_table({{"PCG", SOLVER}}); }

// Two strips one above the other, with a water table in the upper one. Between unit widths the flow
// is (h1 - h5) b / (4 L / K + 1 / HYDCHR), and (h1^2 - h5^2) / 2 in place of (h1 - h5) b above,
// with heads counted from the layer's bottom.
TEST(Barriers, ResistInSeriesWithTheCells) {
  constexpr double K = 5, HYDCHR = 0.01, resistance = 4 * 100 / K + 1 / HYDCHR;
  const std::string properties = "CONSTANT 5\nCONSTANT 0\n";
  for (const std::string type : {"LPF", "BCF6"}) {
    Model model(strip(2, -2, -6));
    model.package(type,
                  type == "LPF"
                      ? "50 0 0\n1 0\n2 2\n1 1\n1 0\n0 0\n" + properties + properties
                      : "50 0 0 0 0 0\n33 0\nCONSTANT 1\nCONSTANT 5\nCONSTANT 0\nCONSTANT 50\n");
    model.package("HFB6",
                  "1 1 1\nWall HFB 2 1\n2 1 4 1 3 .005\nSFAC 10\n1 1 2 1 3 0.001\n1\nWALL\n");
    model.package("PCG", SOLVER);
    model.run_well();
    const std::vector<double> flows = model.flows("CONSTANT HEAD");
    EXPECT_NEAR(flows[0], 50 * (8.0 * 8 - 4 * 4) / 2 / resistance, 1e-3) << type;
    EXPECT_NEAR(flows[5], 50 * (6 - 2) * 10 / resistance, 1e-3) << type;
  }
}

// Rain runs down a steep slope, as thin water below a wall and metres deep above it. What passes
// each face is the rain on the cells above, 1 a day on each.
TEST(Barriers, HoldBackTheRainOnASlope) {
  constexpr double K = 20, HYDCHR = 0.002;
  ModelGrid grid;
  grid.columns = 3;
  grid.delr = grid.delc = 100;
  grid.top = 50;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 1"};
  grid.heads = "INTERNAL 1 (FREE) -1\n2 14 26";
  Model model(grid);
  model.write("model.dis",
              changed(model.read("model.dis"), "CONSTANT -1\n", "INTERNAL 1 (FREE) -1\n0 12 24\n"));
  model.package("LPF", "50 -888 0\n1\n0\n1\n0\n0\nCONSTANT 20\nCONSTANT 1\n");
  model.package("HFB6", "0 0 1\n1 1 2 1 3 0.002\n");
  model.package("RCH", "1 0\n0\nCONSTANT 0.0001\n");
  model.package("PCG", "15 50 1\n1E-5 1E-5 1 2 0 0 1\n");
  model.run_well();
  const std::vector<double> heads = model.heads();
  const double a = 2, b = heads[1] - 12, c = heads[2] - 24;
  EXPECT_NEAR(2 * K * a * b / (a + b) * (heads[1] - heads[0]), 2, 0.01);
  const double resistance = (b + c) / (2 * K * b * c) + 1 / (HYDCHR * 100 * (b + c) / 2);
  EXPECT_NEAR((heads[2] - heads[1]) / resistance, 1, 0.01);
}

// A dry layer above a confined one that reaches from the fixed head -5 to the third column. Its
// cells start below their bottom, dry up in the first iteration, and are wetted from below or, when
// WETDRY is positive, from the side.
TEST(DryCells, AreWettedByTheirNeighbours) {
  constexpr double DRY = -888, BOTTOM = -10, YIELD = 0.1;
  ModelGrid grid = strip(2, 0, 0);
  grid.ibound = {"CONSTANT 1", "INTERNAL 1 (FREE) -1\n-1 1 1 0 0"};
  grid.layer_heads = {"CONSTANT -15", "INTERNAL 1 (FREE) -1\n-5 4*-6"};
  grid.periods = {"100 1 1 TR", "1 1 1 SS"};
  const std::vector<std::pair<std::string, std::vector<bool>>> cases{
      {"0.5", {true, true, true, true, true}},
      {"-0.5", {false, true, true, false, false}},
      {"0", {false, false, false, false, false}}};
  for (const auto& [WETDRY, wet] : cases)
    for (const std::string type : {"LPF", "BCF6", "ZAR2"}) {
      SCOPED_TRACE(type + " with WETDRY " + WETDRY);
      Model model(grid);
      const std::string units =
          unit_file("1 0\n1 0\n1 1 0\nCONSTANT " + WETDRY + "\n", {{0, 20, 100, 1, 1e-5, YIELD}});
      model.package(type, type == "ZAR2" ? units
                          : type == "LPF"
                              ? "50 -888 0\n1 0\n0 0\n1 1\n0 0\n1 0\n1 1 0\nCONSTANT 100\n"
                                "CONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.1\nCONSTANT " +
                                    WETDRY + "\nCONSTANT 100\nCONSTANT 1\nCONSTANT 1E-5\n"
                              : "50 -888 1 1 1 0\n3 0\nCONSTANT 1\nCONSTANT 1E-4\nCONSTANT 100\n"
                                "CONSTANT 0.1\nCONSTANT 0.1\nCONSTANT " +
                                    WETDRY + "\nCONSTANT 1E-4\nCONSTANT 1000\n");
      model.package("PCG", SOLVER);
      model.run_well();
      const std::vector<double> heads = model.heads(), storage = model.flows("STORAGE"),
                                filled = model.saved_heads().front().values;
      for (std::size_t i = 0; i < wet.size(); ++i) {
        EXPECT_NEAR(heads[i], wet[i] ? -5 : DRY, 1e-4);
        // Storage fills from the cell's bottom, not from the head at which it started.
        EXPECT_NEAR(storage[i], wet[i] ? -YIELD * 5000 * (filled[i] - BOTTOM) / 100 : 0, 1e-3);
      }
      const std::string listing = model.listing();
      EXPECT_NE(listing.find("DRY(  1,  1)   DRY(  1,  2)   DRY(  1,  3)   DRY(  1,  4)   DRY("),
                std::string::npos);
    }
}

// Drawdown Q / (4 pi T) W(r^2 S / (4 T t)) around a well in a wide confined layer, where W is the
// exponential integral.
TEST(LayerProperties, DrawdownAroundAWellFollowsTheis) {
  constexpr double Q = 500, T = 100, S = 1e-3, t = 0.1;
  constexpr int SIDE = 81, MIDDLE = SIDE / 2;
  ModelGrid grid;
  grid.rows = grid.columns = SIDE;
  grid.delr = grid.delc = 10;
  grid.periods = {"0.1 60 1.08 TR"};
  Model model(grid);
  model.package("LPF", "0 0 0\n0\n0\n1\n0\n0\nCONSTANT 100\nCONSTANT 1\nCONSTANT 1E-3\n");
  model.package("WEL", "1 0\n1 0\n1 41 41 -500\n");
  model.package("PCG", SOLVER);
  model.run_well();
  const std::vector<double> heads = model.heads();
  for (const int distance : {5, 10, 15}) {
    const double r = 10 * distance, u = r * r * S / (4 * T * t), pi = std::acos(-1);
    const double expected = Q / (4 * pi * T) * -std::expint(-u);
    EXPECT_NEAR(-heads[std::size_t(MIDDLE * SIDE + MIDDLE + distance)], expected, 0.02 * expected);
  }
}
