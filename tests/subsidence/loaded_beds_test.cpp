// Beds under a load that changes with the water table.

#include <cmath>

#include "subsidence/interbed_models.hpp"

namespace {

using Values = std::vector<double>;

const std::string NO_OUTPUT = "0 0 0 0 0 0 0 0 0 0\n";

// Three layers of 10 m. The water table of the first column lies in layer 1; the top cell of the
// second one is inactive; the water of the third one stands in layer 3, below its upper cells. The
// ground weighs 1.5 above water and 2 below it, and carries 1. Without a flow package heads stay.
TEST(LoadedBeds, BearTheWeightAboveLessTheWater) {
  ModelGrid grid;
  grid.layers = grid.columns = 3;
  grid.top = 30;
  grid.bottoms = {20, 10, 0};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 0 1", "CONSTANT 1", "CONSTANT 1"};
  grid.heads = "INTERNAL 1 (FREE) -1\n25 22 8";
  grid.periods = {"1 1 1 TR"};
  Model model(grid);
  std::string input =
      "0 1 1 0 0 1 0\n2\n1 0 1 0 1 0 1 0 1 0\nCONSTANT 1\nCONSTANT 1.5\nCONSTANT 2\n"
      "CONSTANT 4\nCONSTANT 0.01\nCONSTANT 0.3\nCONSTANT 0.5\nCONSTANT 0\n"
      "CONSTANT 2\nCONSTANT 2\nCONSTANT 2\n";
  for (int kind = 1; kind <= 13; ++kind) input += "0 51 ";
  input += "\n1 1 1 1";
  for (int kind = 1; kind <= 13; ++kind) input += " 0 1";
  model.package("SWT", input + "\n");
  model.run_well();
  const std::vector<std::pair<std::string, std::vector<Values>>> expected{
      {"GEOSTATIC STRESS", {{18.5, 16, 16}, {38.5, 36, 31}, {58.5, 56, 50}}},
      {"EFFECTIVE STRESS", {{13.5, 0, 28}, {23.5, 24, 33}, {33.5, 34, 42}}},
      {"PRECONSOL STRESS", {{15.5, 0, 30}, {25.5, 26, 35}, {35.5, 36, 44}}},
      {"CENTER ELEVATION", {{22.5, 25, 25}, {15, 15, 15}, {5, 5, 4}}},
      {"CHANGE IN EFF-ST", {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}}}};
  for (const auto& [text, layers] : expected) {
    const std::vector<SavedRecord> records = saved(model, text);
    ASSERT_EQ(records.size(), 3U) << text;
    for (std::size_t k = 0; k < 3; ++k)
      EXPECT_THAT(records[k].values, testing::Pointwise(testing::DoubleNear(1e-5), layers[k]))
          << text << " in layer " << k + 1;
  }
}

// A head that falls by 60 m in 200 steps raises the stress at the beds' centre from s to s + 60,
// and compacts grains of the thickness b / (1 + e) by b / (1 + e) Cc log10((s + 60) / s). Thickness
// and void ratio follow when they are asked to.
TEST(LoadedBeds, CompactWithTheLogarithmOfTheStress) {
  constexpr double s = 120 + 20 - 110 - 5, b = 4, e = 0.5, Cc = 0.3;
  for (const auto& [storages_are_read, beds_shrink] :
       {std::pair(false, true), std::pair(true, true), std::pair(false, false)}) {
    ModelGrid grid;
    grid.columns = 2;
    grid.top = -100;
    grid.bottoms = {-110};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
    grid.heads = "CONSTANT 0";
    grid.periods = {"200 200 1 TR"};
    Model model(grid);
    model.package("LPF", flow_properties(1, 0, 1000, 1e-6));
    model.package("CHD", "1\n1 0\n1 1 1 0 -60\n");
    // A specific storage is the index x log10(e) / ((1 + e) s).
    const double index = storages_are_read ? Cc * 0.4342942 / ((1 + e) * s) : Cc;
    const std::string coefficient = "CONSTANT " + std::to_string(index) + "\n";
    std::string input = "0 1 1 0 " + std::to_string(int(beds_shrink)) + " 1 " +
                        std::to_string(int(storages_are_read)) + "\n1\n" + NO_OUTPUT +
                        "CONSTANT 120\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 4\n" + coefficient +
                        coefficient + "CONSTANT 0.5\nCONSTANT 0.1\nCONSTANT 0\n";
    for (int kind = 1; kind <= 13; ++kind) input += "0 51 ";
    input += "\n1 1 200 200 0 1";
    for (int kind = 2; kind <= 13; ++kind) input += kind == 11 || kind == 12 ? " 0 1" : " 0 0";
    model.package("SWT", input + "\n");
    model.package("PCG", "50 30 1\n1e-6 1e-6 1 0 0 0 1\n");
    model.run_well();
    const double compaction = b / (1 + e) * Cc * std::log10((s + 60) / s);
    EXPECT_NEAR(saved(model, "SUBSIDENCE").at(0).values[1], 0.1 + compaction, 0.01 * compaction);
    const double thickness = beds_shrink ? b - compaction : b;
    EXPECT_NEAR(saved(model, "THICKNESS").at(0).values[1], thickness, 0.01 * compaction);
    const double void_ratio = thickness * (1 + e) / b - 1;
    EXPECT_NEAR(saved(model, "VOID RATIO").at(0).values[1], void_ratio, 0.01 * compaction);
  }
}

// The head ends 4.9 m above the bottom of a cell that is 10 m thick.
TEST(LoadedBeds, GiveUpWaterBelowTheWaterTableWhenOnlyThatCounts) {
  double compaction[2] = {};
  for (const int only_wet_part : {0, 1}) {
    ModelGrid grid;
    grid.columns = 2;
    grid.bottoms = {-10};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
    grid.heads = "CONSTANT -5";
    grid.periods = {"1 1 1 TR"};
    Model model(grid);
    model.package("LPF", flow_properties(1, 1, 1000, 1e-6));
    model.package("CHD", "1\n1\n1 1 1 -5.1 -5.1\n");
    std::string input = "0 1 1 " + std::to_string(only_wet_part) + " 0 1 0\n1\n" + NO_OUTPUT +
                        "CONSTANT 20\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 4\nCONSTANT 0.3\n"
                        "CONSTANT 0.3\nCONSTANT 0.5\nCONSTANT 0\nCONSTANT 0\n0 51";
    for (int kind = 2; kind <= 13; ++kind) input += " 0 0";
    model.package("SWT", input + "\n1 1 1 1 0 1\n");
    model.package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
    model.run_well();
    compaction[only_wet_part] = saved(model, "SUBSIDENCE").at(0).values[1];
  }
  EXPECT_GT(compaction[0], 0);
  EXPECT_NEAR(compaction[1] / compaction[0], 0.49, 0.001);
}

}  // namespace
