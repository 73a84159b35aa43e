// Whole models with an unsaturated zone.

#include <cmath>
#include <numeric>

#include "support.hpp"
#include "units/unit_file.hpp"

namespace {

using Values = std::vector<double>;

constexpr const char* SOLVER = "20 50 1\n1E-7 1E-5 1 2 0 0 1\n";

/// Convertible layers with a specific yield of 0.2 and a vertical conductivity of 0.1, and a
/// solver.
void add_layers(Model& model, const ModelGrid& grid, const std::string& conductivity) {
  const std::string all = std::to_string(grid.layers) + "*";
  std::string lpf = "50 -888 0\n";
  for (const char* flag : {"1", "0", "1", "0", "0"}) lpf += all + flag + "\n";
  for (int k = 0; k < grid.layers; ++k)
    lpf += "CONSTANT " + conductivity + "\nCONSTANT 0.1\nCONSTANT 1E-5\nCONSTANT 0.2\n";
  model.package("LPF", lpf);
  model.package("PCG", SOLVER);
}

/// From 0 down to -20, with a specified head at the left.
ModelGrid row_of_cells(int columns, const std::vector<std::string>& periods) {
  ModelGrid grid;
  grid.columns = columns;
  grid.delr = grid.delc = 100;
  grid.bottoms = {-20};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 " + std::to_string(columns - 1) + "*1"};
  grid.heads = "CONSTANT -5";
  grid.periods = periods;
  return grid;
}

/// The sums of all records of a term, step by step.
Values sums(const Model& model, const std::string& term) {
  Values result;
  for (const SavedRecord& record : model.saved_flows())
    if (record.text == term)
      result.push_back(std::accumulate(record.values.begin(), record.values.end(), 0.0));
  return result;
}

// 0.01 a day fills the soil to 0.2 x 0.1^(1 / 3.5) on its way down to a water table that hardly
// moves. The front arrives after depth x content / rate, and all rain after it.
TEST(UnsaturatedZone, DelaysRain) {
  for (const bool from_units : {false, true}) {
    const ModelGrid grid = row_of_cells(2, {"100 100 1 TR"});
    Model model(grid);
    if (from_units) {
      model.package("ZAR2", unit_file("1\n0\n", {{0, 20, 1E6, 0.1, 1E-5, 0.2}}));
      model.package("PCG", SOLVER);
    } else {
      add_layers(model, grid, "1E6");
    }
    model.package("UZF", std::string(from_units ? "1 2" : "1 1") +
                             " 0 0 50 0 10 20 0 0.2\nCONSTANT 1\n" +
                             (from_units ? "" : "CONSTANT 0.1\n") +
                             "CONSTANT 3.5\nCONSTANT 0.3\nCONSTANT 0.1\n0\nCONSTANT 0.01\n");
    model.run_well();
    const Values recharge = sums(model, "UZF RECHARGE"), infiltration = sums(model, "UZF INFILTR.");
    const double arrival = 4.9 * 0.2 * std::pow(0.1, 1 / 3.5) / 0.01;
    ASSERT_EQ(recharge.size(), 100U);
    double volume = 0;
    for (int day = 1; day <= 100; ++day) {
      volume += recharge[std::size_t(day - 1)];
      EXPECT_NEAR(volume, 100 * std::max(day - arrival, 0.0), 0.1) << "day " << day;
      EXPECT_NEAR(infiltration[std::size_t(day - 1)], 100, 1E-3);
    }
    EXPECT_NEAR(model.discrepancy(), 0, 0.01);
  }
}

// The first layer is inactive in the last column where the option allows it.
TEST(UnsaturatedZone, StaysSteadyWhenTimeBegins) {
  for (const char* option : {"1 1", "1 2", "1 0", "2 1", "3 1", "3 2", "3 -1"}) {
    ModelGrid grid =
        row_of_cells(4, {"1 1 1 SS", "1 1 1 SS", "30 3 1 TR", "0 1 1 SS", "30 1 1 TR"});
    grid.layers = 2;
    grid.bottoms = {-10, -20};
    grid.ibound = {std::string("INTERNAL 1 (FREE) -1\n-1 1 1 ") + (option[0] == '3' ? "0" : "1"),
                   "INTERNAL 1 (FREE) -1\n-1 3*1"};
    Model model(grid);
    add_layers(model, grid, "20");
    const bool delayed = option[2] == '1' || option[2] == '2';
    model.package("UZF", option + std::string(delayed ? " 0 0 50 0 10 20" : " 0 0 50 0") +
                             " 0 0.2\nCONSTANT 1\n" + (option[2] == '1' ? "CONSTANT 0.1\n" : "") +
                             (delayed ? "CONSTANT 3.5\nCONSTANT 0.3\n" : "") +
                             "0\nCONSTANT 0.002\n-1\n-1\n-1\n-1\n");
    model.run_well();
    const std::vector<SavedRecord> heads = model.saved_heads();
    for (std::size_t i = 2; i < heads.size(); ++i)
      for (std::size_t c = 0; c < 4; ++c)
        EXPECT_NEAR(heads[i].values[c], heads[i % 2].values[c], 1E-4)
            << option << ", record " << i << ", column " << c + 1;
    for (const double recharge : sums(model, "UZF RECHARGE"))
      EXPECT_NEAR(recharge, 60, 1E-3) << option;
  }
}

// Where the valley fill is missing, confined rock takes the rain.
TEST(UnsaturatedZone, ReachesRockBesideTheValley) {
  ModelGrid grid = row_of_cells(4, {"1 1 1 SS"});
  grid.layers = 2;
  grid.bottoms = {-10, -20};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 0 0", "CONSTANT 1"};
  Model model(grid);
  model.package("LPF",
                "0 -888 0\n1 0\n2*0\n2*1\n2*0\n2*0\n"
                "CONSTANT 20\nCONSTANT 0.1\nCONSTANT 20\nCONSTANT 0.1\n");
  model.package("PCG", SOLVER);
  model.package("UZF", "3 0 0 0 50 0 0 0.2\nCONSTANT 1\n0\nCONSTANT 0.003\n");
  model.run_well();
  EXPECT_THAT(sums(model, "UZF RECHARGE"), testing::ElementsAre(testing::DoubleNear(90, 1E-3)));
}

// Monthly steps between drought and cloudburst, with roots in the second case: the table meets the
// surface and leaves it again. Every step converges soon, and no water is lost on the way.
TEST(UnsaturatedZone, OutlivesWetMonths) {
  std::vector<std::string> periods(1, "1 1 1 SS");
  std::string rates;
  const char* const months[] = {"0.001", "0.01", "0.03", "0.01", "0", "0", "0.002", "0.02", "0"};
  for (const char* rate : months) rates += "0\nCONSTANT " + std::string(rate) + "\n@";
  periods.resize(std::size(months), "30 1 1 TR");
  for (const bool roots : {false, true}) {
    const ModelGrid grid = row_of_cells(8, periods);
    Model model(grid);
    add_layers(model, grid, "5");
    std::string input = "1 2 0 " + std::string(roots ? "1" : "0") +
                        " 50 0 10 20 0 0.2\nCONSTANT 1\nCONSTANT 3.5\nCONSTANT 0.3\n" + rates;
    const std::string demand = "0\nCONSTANT 0.004\n0\nCONSTANT 2\n0\nCONSTANT 0.15\n";
    for (std::size_t at = 0; (at = input.find('@', at)) != std::string::npos;)
      input.replace(at, 1, roots ? demand : "");
    model.package("UZF", input);
    model.run_well();
    const std::string listing = model.listing();
    int tables = 0;
    for (std::size_t at = 0; (at = listing.find("PERCENT DISCREPANCY =", at)) != std::string::npos;
         ++at, ++tables)
      EXPECT_NEAR(std::strtod(listing.c_str() + at + 21, nullptr), 0, 0.011) << tables;
    EXPECT_EQ(tables, 4 * int(std::size(months)));
    const Values leakage = sums(model, "SURFACE LEAKAGE"), rain = sums(model, "UZF INFILTR.");
    EXPECT_LT(leakage[2], -1);
    EXPECT_LT(rain[2], 0.03 * 7E4 - 100) << "the water table turns rain away";
  }
}

// The solver is content with the first heads, which rise above the land. There the soil takes no
// rain: it asks for other heads.
TEST(UnsaturatedZone, SettlesAlsoWhereAnyHeadsWouldDo) {
  const ModelGrid grid = row_of_cells(5, {"1 1 1 SS"});
  Model model(grid);
  add_layers(model, grid, "5");
  model.package("UZF", "1 0 0 0 50 0 0 0.2\nCONSTANT 1\n0\nCONSTANT 0.03\n");
  model.write("model.PCG", "20 50 1\n100 1E9 1 2 0 0 1\n");
  model.run_well();
  EXPECT_NEAR(model.discrepancy(), 0, 0.5);
}

// Rain lifts the water table by seven metres in tight ground, up to the surface, which then takes
// no more: the head must find the bend between the two.
TEST(UnsaturatedZone, FillsTightGroundToTheSurface) {
  ModelGrid grid = row_of_cells(3, {"30 3 1 TR"});
  grid.delc = 50;
  grid.bottoms = {-30};
  grid.heads = "CONSTANT -7.3";
  Model model(grid);
  add_layers(model, grid, "0.2");
  model.package("UZF",
                "1 1 0 0 50 0 20 30 0 0.1\nINTERNAL 1 (FREE) -1\n0 1 1\n"
                "CONSTANT 0.1\nCONSTANT 4.8\nCONSTANT 0.3\nCONSTANT 0.226\n"
                "1\nINTERNAL 1 (FREE) -1\n0 0 0.03\n");
  model.run_well();
  EXPECT_NEAR(model.heads().back(), 0, 0.05) << "among the depressions, which are 0.1 deep";
  EXPECT_NEAR(model.discrepancy(), 0, 0.01);
}

// In a single step the rain of 25 days fills five metres of ground: 25 x 0.04 = 0.2 x 5. The head
// passes the surface on its way there, and the cell keeps its water.
TEST(UnsaturatedZone, KeepsRainThatFillsTheGroundInOneStep) {
  const ModelGrid grid = row_of_cells(2, {"25 1 1 TR"});
  Model model(grid);
  add_layers(model, grid, "0.0001");
  model.package("UZF",
                "1 1 0 0 0 0 20 30 0 0.1\nCONSTANT 1\nCONSTANT 0.2\nCONSTANT 3.5\nCONSTANT 0.3\n"
                "CONSTANT 0.1\n1\nCONSTANT 0.04\n");
  model.run_well();
  EXPECT_NEAR(model.heads().back(), 0, 0.06) << "where the depressions begin";
}

// Roots drain half a metre of ground at a rate that falls from 0.004 at the surface to nothing at a
// depth of 2. Those of the first layer find no more than that. Others go on below it down to D,
// where 0.2 (D - 0.1) = 200 x 0.004 (1 - D / 2). Rain then brings all of it back.
TEST(UnsaturatedZone, FeedsRootsThatDrainTheirCell) {
  const struct {
    const char* option;
    double depth;
  } CASES[] = {{"1", 0.5}, {"3", 0.82 / 0.6}};
  for (const auto& c : CASES) {
    ModelGrid grid;
    grid.layers = 2;
    grid.delr = grid.delc = 100;
    grid.bottoms = {-0.5, -20};
    grid.heads = "CONSTANT -0.1";
    grid.periods = {"200 1 1 TR", "200 1 1 TR"};
    Model model(grid);
    add_layers(model, grid, "1");
    model.package("UZF", std::string(c.option) +
                             " 0 0 1 0 0 0 0.001\nCONSTANT 1\n0\nCONSTANT 0\n0\nCONSTANT 0.004\n"
                             "0\nCONSTANT 2\n0\nCONSTANT " +
                             std::to_string(0.2 * (c.depth - 0.1) / 200) + "\n0\nCONSTANT 0\n-1\n");
    model.run_well();
    const std::vector<SavedRecord> heads = model.saved_heads();
    EXPECT_NEAR(heads[0].values[0], -0.5, 1E-3) << c.option;
    EXPECT_NEAR(heads[1].values[0], -c.depth, 2E-3) << c.option;
    EXPECT_NEAR(heads[2].values[0], -0.1, 2E-3) << c.option;
  }
}

// Rain on a dry lakebed lifts the water table up to it, ground water then fills the lake, and the
// lake keeps the rain off. The outer iterations end all the same, with the lake dry: it would
// evaporate more than the 50 that rain and runoff bring.
TEST(UnsaturatedZone, SettlesUnderALakeThatRunsDry) {
  for (const char* leakance : {"0.01", "1"}) {
    ModelGrid grid;
    grid.layers = 2;
    grid.columns = 4;
    grid.delr = grid.delc = 100;
    grid.top = 20;
    grid.bottoms = {10, 0};
    grid.ibound = {"CONSTANT 0", "CONSTANT 1"};
    grid.heads = "CONSTANT 9.9";
    Model model(grid);
    model.package("LPF",
                  "50 -888 0\n2*1\n2*0\n2*1\n2*0\n2*0\nCONSTANT 5\nCONSTANT 0.1\nCONSTANT 5\n"
                  "CONSTANT 0.1\n");
    model.package("PCG", "50 50 1\n1E-5 1E-2 1 0 0 0 1\n");
    model.package("GHB", "1 50\n1\n2 1 4 9 100\n");
    model.package("UZF",
                  "3 2 0 0 50 0 10 20 0 0.2\nCONSTANT 2\nCONSTANT 3.5\nCONSTANT 0.3\n0\n"
                  "CONSTANT 0.002\n");
    model.package("LAK", std::string("1 50\n1 100 0.0001\n12 0 99\n1 0 0\nINTERNAL 1 (FREE) -1\n") +
                             "0 1 1 0\nCONSTANT 0\nCONSTANT " + leakance + "\nCONSTANT " +
                             leakance + "\n0\n0.002 0.003 10 0\n");
    model.run_well();
    EXPECT_NEAR(model.discrepancy(), 0, 0.01) << leakance;
    EXPECT_EQ(model.heads()[1], -999) << leakance;
  }
}

}  // namespace
