// Lakes in an aquifer, from their input to the saved heads and budgets.

#include <algorithm>
#include <cmath>
#include <numeric>
#include <sstream>

#include "support.hpp"

namespace {

using testing::HasSubstr;

std::string number(double value) {
  std::ostringstream text;
  text << value;
  return text.str();
}

/// Layers of two rows and more that do not touch: every second row is inactive.
std::string rows(const std::vector<std::string>& cells, const std::string& between) {
  std::string array = "INTERNAL 1 (FREE) 0";
  for (const std::string& row : cells) array.append("\n").append(row).append("\n").append(between);
  return array + "\n";
}

/// Each row of cells is a model of its own, with a lake in its first cell above. Below, both cells
/// are 10 thick; the second has a specified head of 8 above their bottom.
ModelGrid lake_rows(std::size_t lakes, double bottom, const std::vector<std::string>& periods) {
  ModelGrid grid;
  grid.layers = 2;
  grid.rows = int(2 * lakes);
  grid.columns = 2;
  grid.delr = grid.delc = 10;
  grid.top = bottom + 30;
  grid.bottoms = {bottom + 10, bottom};
  grid.heads = "CONSTANT " + number(bottom + 8);
  grid.ibound = {"CONSTANT 0", rows(std::vector<std::string>(lakes, "1 -1"), "0 0")};
  grid.periods = periods;
  return grid;
}

/// The map of these lakes.
std::string lake_map(std::size_t lakes) {
  std::vector<std::string> cells;
  for (std::size_t i = 1; i <= lakes; ++i) cells.push_back(std::to_string(i) + " 0");
  return rows(cells, "0 0") + "CONSTANT 0\n";
}

// Each lake gets 1: rain, runoff, a negative withdrawal, or half of it as rain and the other half
// as runoff of all rain. It passes the bed and half the cell beneath, a conductance of 100 / 5.
// From there 10 lead to the specified head, as long as the head reaches the bed; below, water
// falls. With leakances half a cell conducts twice what the way from middle to middle does.
TEST(Lakes, FindTheirSteadyStageWhateverTheBed) {
  const std::vector<double> leakances{1E-4, 0.1, 10, 1E5};
  const std::string rates = "0.01 0 0 0\n0 0 1 0\n0 0 0 -1\n0.005 0 -1 0\n";
  const struct {
    double bottom, start;
    bool has_leakances;
  } cases[] = {{0, 11, false},     {0, 300, false},  {1500, 11, false},
               {1500, 300, false}, {1500, 11, true}, {1500, 300, true}};
  for (const auto& [bottom, start, has_leakances] : cases) {
    SCOPED_TRACE(number(bottom) + ' ' + number(start) + (has_leakances ? " BCF6" : " LPF"));
    Model model(lake_rows(leakances.size(), bottom, {"1 1 1 SS"}));
    if (has_leakances) {
      model.package("BCF6",
                    "50 -888 1 1 1 0\n0 0\nCONSTANT 1\nCONSTANT 10\nCONSTANT 0.1\nCONSTANT 10\n");
      model.package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
    } else {
      model.add_flow_and_solver();
    }
    std::string file = "4 50\n1 100 0.0001\n";
    std::vector<std::string> beds;
    for (const double leakance : leakances) {
      file += number(bottom + start) + " 0 9999\n";
      beds.push_back(number(leakance) + " 0");
    }
    file += "1 0 0\n" + lake_map(leakances.size()) + rows(beds, "0 0") + "CONSTANT 0\n0\n";
    model.package("LAK", file + rates);
    model.run_well();
    for (std::size_t i = 0; i < leakances.size(); ++i) {
      const double stage = bottom + 10 + 1 / (leakances[i] * 100) + 1 / 20.0;
      EXPECT_NEAR(model.heads()[4 * i], stage, 1e-6 * stage) << leakances[i];
    }
    EXPECT_NEAR(model.budget("LAKE  SEEPAGE").in, 4, 1e-4);
    EXPECT_NEAR(model.discrepancy(), 0, 0.01);
  }
}

// The drain lies where heads begin, so that at first nothing holds them. In the end 10 flow to it,
// in part through the side of the lake (conductances of 10 and 20), in part through its bed (10 and
// 20), the ground beneath (10) and up again (10).
TEST(Lakes, ComeBackWithGroundThatNothingHeld) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 10;
  grid.top = 20;
  grid.bottoms = {10, 0};
  grid.heads = "CONSTANT 20";
  grid.ibound = {"INTERNAL 1 (FREE) 0\n0 1", "CONSTANT 1"};
  Model model(grid);
  model.add_flow_and_solver();
  model.package("DRN", "1 50\n1\n1 1 2 20 5\n");
  model.package("LAK",
                "1 50\n1 100 1E-6\n19 0 99\n1 0 0\nINTERNAL 1 (FREE) 0\n1 0\nCONSTANT 0\n"
                "CONSTANT 0.1\nCONSTANT 0.1\n0\n0 0 0 -10\n");
  model.run_well();
  const double side = 1 / 10. + 1 / 20., bed = side + 1 / 10. + 1 / 10.;
  EXPECT_NEAR(model.heads()[0], 20 + 10 / 5. + 10 / (1 / side + 1 / bed), 1e-5);
}

/// A lake of two cells of 10 by 10, a deep one with its bed at 10 and a shelf at 20, in an aquifer
/// with a specified head below a third cell.
Model shelving_lake(const std::vector<std::string>& periods, const std::string& first_records,
                    const std::string& leakance, const std::string& rest, double head = 15) {
  ModelGrid grid;
  grid.layers = 3;
  grid.columns = 3;
  grid.delr = grid.delc = 10;
  grid.top = 30;
  grid.bottoms = {20, 10, 0};
  grid.heads = "CONSTANT " + number(head);
  grid.ibound = {"INTERNAL 1 (FREE) 0\n0 0 1", "INTERNAL 1 (FREE) 0\n0 1 1",
                 "INTERNAL 1 (FREE) 0\n1 1 -1"};
  grid.periods = periods;
  Model model(grid);
  std::string flow = "50 -888 0\n3*0\n3*0\n3*1\n3*0\n3*0\n", beds;
  for (int k = 1; k <= 3; ++k) {
    flow += "CONSTANT 1\nCONSTANT 1\nCONSTANT 1E-5\n";
    beds += "CONSTANT " + leakance + "\n";
  }
  model.package("LPF", flow);
  model.package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
  model.package("LAK", "1 50\n" + first_records +
                           "1 0 0\nINTERNAL 1 (FREE) 0\n1 1 0\nINTERNAL 1 (FREE) 0\n1 0 0\n"
                           "CONSTANT 0\n" +
                           beds + "0\n" + rest);
  return model;
}

// It rises over its shelf, falls back, runs dry and fills again. Runoff and withdrawals are known,
// and the records tell what the ground gets.
TEST(Lakes, ChangeTheirVolumeByWhatEntersAndLeaves) {
  constexpr double NO_WATER = -999, DELT = 2;
  const std::vector<double> gains{300, -180, -400, 100};  // of the four periods
  for (const char* THETA : {"-0.5", "-1"}) {
    Model model = shelving_lake({"10 5 1 TR", "10 5 1 TR", "10 5 1 TR", "10 5 1 TR"},
                                std::string(THETA) + " 100 1E-6\n14\n", "0.002",
                                "0 0 300 0\n-1 0 0\n0 0 0 180\n-1 0 0\n0 0 0 400\n-1 0 0\n"
                                "0 0 100 0\n");
    model.run_well();
    std::vector<double> stages, seepages;
    for (const SavedRecord& record : model.saved_heads())
      if (record.layer == 2) stages.push_back(record.values[0]);
    for (const SavedRecord& record : model.saved_flows())
      if (record.text == "LAKE  SEEPAGE")
        seepages.push_back(std::accumulate(record.values.begin(), record.values.end(), 0.0));
    ASSERT_EQ(stages.size(), 20U);
    const auto volume = [](double stage) {
      return 100 * (std::max(stage - 10, 0.0) + std::max(stage - 20, 0.0));
    };
    double held = volume(14), lowest = 1E9, highest = 0;
    for (std::size_t step = 0; step < stages.size(); ++step) {
      const double change = (gains[step / 5] - seepages[step]) * DELT, now = volume(stages[step]);
      if (stages[step] == NO_WATER)
        EXPECT_LT(held + change, 1e-2) << "step " << step;  // it could not give all
      else
        EXPECT_NEAR(now, held + change, 1e-2) << "step " << step;
      held = now;
      lowest = std::min(lowest, held);
      highest = std::max(highest, held);
    }
    EXPECT_EQ(lowest, 0);
    EXPECT_GT(highest, volume(21));
    EXPECT_NEAR(model.discrepancy(), 0, 0.01);
  }
}

// The lake evaporates 0.02 from 200: from the shelf above its stage, too, since heads near 25
// stand over that bed. What evaporates seeps in. Over sealed beds heads of 20.5 stay, too: the lake
// loses 2 from all of its area in 100 days, half a unit from both cells, then three from the deep
// one.
TEST(Lakes, EvaporateFromBedsThatGroundWaterKeepsWet) {
  Model model = shelving_lake({"1 1 1 SS", "1 1 1 TR"}, "1 100 1E-6\n14 0 99\n", "0.002",
                              "0 0.02 0 0\n-1 -1 0\n", 25);
  model.run_well();
  EXPECT_NEAR(model.budget("LAKE  SEEPAGE").out, 4, 1e-3);
  EXPECT_LT(model.saved_heads()[1].values[0], 20);

  Model sealed = shelving_lake({"100 2 1 TR"}, "-1 100 1E-6\n20.5\n", "0", "0 0.02 0 0\n", 20.5);
  sealed.run_well();
  EXPECT_NEAR(sealed.saved_heads()[4].values[0], 17, 1e-3);
}

}  // namespace
