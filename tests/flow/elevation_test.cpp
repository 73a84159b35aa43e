// Nothing but differences of elevations drives the water: a model at 3000 m behaves as at the sea.

#include <numeric>

#include "flow/strip.hpp"

namespace {

// Two cells release S A x decline / DELT. A well that takes 1E-4 m a day out of their storage has
// lowered them by 0.04 m after 400 days.
TEST(HighAboveTheSea, SlowDeclineIsNotLost) {
  for (const double elevation : {0.0, 2240.0}) {
    ModelGrid grid;
    grid.columns = 2;
    grid.delr = grid.delc = 100;
    grid.top = elevation + 10;
    grid.bottoms = {elevation - 10};
    grid.heads = "CONSTANT " + std::to_string(elevation);
    grid.periods = {"400 400 1 TR"};
    Model model(grid);
    model.package("LPF", "50 0 0\n0\n0\n1\n0\n0\nCONSTANT 100\nCONSTANT 1\nCONSTANT 5E-5\n");
    model.package("WEL", "1 50\n1\n1 1 1 -0.002\n");
    model.package("PCG", SOLVER);
    model.run_well();
    for (const double head : model.heads()) EXPECT_NEAR(head, elevation - 0.04, 2e-4);
    EXPECT_NEAR(model.flows("STORAGE")[0], 0.001, 1e-6);
  }
}

struct Boundary {
  std::string type, term;
  std::string (*input)(double elevation);
};

std::string at(double elevation) { return " " + std::to_string(elevation) + " "; }

// Elevations are multiples of 1 / 128, which the input keeps exactly. The row's ends are fixed at 0
// and 1/16 m. Each package acts on the cells between them through a conductance that would turn the
// last digit of a rounded elevation into a flow.
TEST(HighAboveTheSea, BoundariesGiveTheSameFlows) {
  const Boundary BOUNDARIES[] = {
      {"GHB", "HEAD DEP BOUNDS",
       [](double z) { return "1 50\n1\n1 1 3" + at(z + 0.0078125) + "2000\n"; }},
      {"DRN", "DRAINS", [](double z) { return "1 50\n1\n1 1 3" + at(z - 0.0078125) + "2000\n"; }},
      {"DRT", "DRAINS (DRT)",
       [](double z) {
         return "1 50 0 0 RETURNFLOW\n1\n1 1 3" + at(z - 0.0078125) + "2000 1 1 4 0.5\n";
       }},
      {"RIV", "RIVER LEAKAGE",
       [](double z) { return "1 50\n1\n1 1 3" + at(z + 0.0078125) + "2000" + at(z - 1) + "\n"; }},
      {"EVT", "ET",
       [](double z) {
         return "1 50\n0 0 0\nCONSTANT" + at(z + 0.125) + "\nCONSTANT 0.1\nCONSTANT 0.25\n";
       }},
      {"ETS", "ET SEGMENTS",
       [](double z) {
         return "1 50 0 2\n0 0 0 0 0\nCONSTANT" + at(z + 0.125) +
                "\nCONSTANT 0.1\nCONSTANT 0.5\nCONSTANT 0.5\nCONSTANT 0.25\n";
       }},
      {"RES", "RESERV. LEAKAGE",
       [](double z) {
         const std::string stage = (" " + std::to_string(z + 0.0625)).substr(0, 10);
         return "         1        50         1         0         0\nINTERNAL 1 (FREE) 0\n0 0 1 0 "
                "0\n"
                "CONSTANT" +
                at(z - 0.5) + "\nCONSTANT 0.2\nCONSTANT 0.5\n" + stage + stage + "\n";
       }},
      {"MNW1", "MNW",
       [](double z) {
         return "2 50 0\nSKIN\n1\n1 1 3 -500 0 -2000 0" + at(z - 0.0078125) + at(z) + "\n";
       }},
  };
  for (const Boundary& boundary : BOUNDARIES) {
    SCOPED_TRACE(boundary.type);
    const auto run = [&](double elevation) {
      ModelGrid grid = strip(1, elevation, elevation + 0.0625);
      grid.top = elevation + 10;
      grid.bottoms = {elevation - 10};
      grid.periods = {"10 5 1 TR"};
      Model model(grid);
      model.package("LPF",
                    "50 0 0\n1\n0\n1\n0\n0\nCONSTANT 5\nCONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.1\n");
      model.package(boundary.type, boundary.input(elevation));
      model.package("PCG", "100 50 1\n1E-9 1E-7 1 2 0 0 1\n");
      model.run_well();
      EXPECT_LE(std::abs(model.discrepancy()), 0.01);
      std::vector<double> flows = model.flows(boundary.term);
      for (const char* term : {"STORAGE", "CONSTANT HEAD", "FLOW RIGHT FACE"})
        for (const double flow : model.flows(term)) flows.push_back(flow);
      return flows;
    };
    const std::vector<double> low = run(0), high = run(3000);
    EXPECT_GT(std::abs(low[2]), 0.01);
    for (std::size_t i = 0; i < low.size(); ++i) EXPECT_NEAR(high[i], low[i], 1e-4) << i;
  }
}

}  // namespace
