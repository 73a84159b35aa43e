// Beds in a cell that is dry for a time: at the start, or once its water has drained.

#include <algorithm>

#include "subsidence/interbed_models.hpp"

namespace {

constexpr double BOTTOM = 25, ELASTIC = 1e-4, VIRGIN = 0.02, DAYS = 200, AREA = 1e4;

/// Two cells are 60 m deep and follow a boundary for three steps, in the last two at 50 and 27 m.
/// The third one beside them ends at 25 m, and a well empties it in the first step.
Model model_with(const std::string& type, const std::string& input, const std::string& status,
                 const std::string& start, const std::string& first_stage) {
  ModelGrid grid;
  grid.columns = 3;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 1 " + status};
  grid.heads = "INTERNAL 1 (FREE) -1\n" + start;
  grid.periods = {"200 1 1 TR", "200 1 1 TR", "200 1 1 TR"};
  Model model(grid);
  model.write(
      "model.dis",
      "1 1 3 3 4 2\n0\nCONSTANT 100\nCONSTANT 100\nCONSTANT 60\nINTERNAL 1 (FREE) -1\n0 0 25\n"
      "200 1 1 TR\n200 1 1 TR\n200 1 1 TR\n");
  model.package("LPF",
                "0 -888 0\n1\n0\n1\n0\n1\n0.5 1 0\nCONSTANT 200\nCONSTANT 1\nCONSTANT 1E-5\n"
                "CONSTANT 0.1\nCONSTANT 0.5\n");
  model.package("GHB",
                "1 0\n1\n1 1 1 " + first_stage + " 5000\n1\n1 1 1 50 5000\n1\n1 1 1 27 5000\n");
  model.package("WEL", "1 0\n1\n1 1 3 -1000\n0\n0\n");
  model.package("PCG", "500 50 1\n1e-6 1e-4 1 0 0 0 1\n");
  model.package(type, input);
  model.run_well();
  return model;
}

/// What the third cell's beds have given up, as a height.
double compaction(const Model& model) {
  double sum = 0;
  for (const SavedRecord& record : model.saved_flows()) sum += record.values[2] * DAYS / AREA;
  return sum;
}

std::string beds(double part, const std::string& lowest) {
  return "CONSTANT " + lowest + "\nCONSTANT " + std::to_string(part * ELASTIC) + "\nCONSTANT " +
         std::to_string(part * VIRGIN) + "\nCONSTANT 0\n";
}

// While it was wet the cell had no head below the one of the second period: what falls from there
// squeezes the beds. Those that were dry at the start have given up that water long ago.
TEST(RefilledCells, CompactBelowTheHeadsThatTheyHadWhenWet) {
  for (const bool wet_at_start : {true, false})
    for (const auto& [type, input] :
         {std::pair<std::string, std::string>("IBS", "        50         0\n 1\n" + beds(1, "50")),
          {"SUB", "50 0 2\n1 1\n" + beds(0.25, "50") + "CONSTANT 0\n" + beds(0.75, "60") +
                      "CONSTANT 0\n"}}) {
      const Model model = model_with(type, input, wet_at_start ? "1" : "0", "50 50 50", "18");
      const std::vector<SavedRecord> heads = saved(model, "HEAD");
      ASSERT_EQ(heads[0].values[2], -888);
      const double filled = heads[1].values[2], fallen = heads[2].values[2];
      const double expected =
          ELASTIC * (BOTTOM - filled) + (wet_at_start ? VIRGIN : ELASTIC) * (filled - fallen);
      EXPECT_NEAR(compaction(model), expected, 1e-5) << type << " " << wet_at_start;
    }
}

// A dry bed bears all the weight above it, and never more when it is wet: so it only ever gives up
// water elastically. In each step that is in proportion to the stress from which it begins, less
// the weight that floats below the middle of the water. It holds whether the greatest stress is
// read or follows from an offset, and whatever the starting head below the bottom.
TEST(RefilledCells, BearLessThanWhenTheyWereDry) {
  constexpr double MOIST = 1.7, SATURATED = 2, GRAINS = 8 / 1.8, INDEX = 0.01 * 0.4342942;
  const auto stress = [](double head) {
    return MOIST * (60 - head) + (SATURATED - 1) * (head - BOTTOM);
  };
  for (const std::string option : {"0", "1"})
    for (const auto& [status, start] : {std::pair("0", "3*18"), std::pair("1", "18 18 -888")}) {
      const Model model = model_with(
          "SWT",
          "50 0 1 0 0 " + option +
              " 0\n1\n0\nCONSTANT 0\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 8\nCONSTANT 0.01\n"
              "CONSTANT 0.3\nCONSTANT 0.8\nCONSTANT 0\nCONSTANT 0\n",
          status, start, "50");
      double before = BOTTOM, strain = 0;
      for (const SavedRecord& heads : saved(model, "HEAD")) {
        if (heads.values[2] < BOTTOM) continue;
        const double now = heads.values[2], floating = (SATURATED - 1) * (now - BOTTOM) / 2;
        strain += (stress(now) - stress(before)) / (stress(before) - floating);
        before = now;
      }
      EXPECT_NEAR(compaction(model), GRAINS * INDEX * strain, 1e-5);
    }
}

}  // namespace
