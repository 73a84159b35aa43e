// Brooks without inflow of their own, which live on ground water: its table moves while they are
// looked for. Both stream packages run each case.

#include <string>
#include <vector>

#include "flow/strip.hpp"

namespace {

/// A reach of length 100. Its bed is 0.5 thick, and lets 120 through for each unit of head.
struct BrookReach {
  int column;
  double top;  ///< of the bed
};

std::string in_columns(const std::vector<std::pair<double, int>>& values) {
  std::string line;
  for (const auto& [value, width] : values) {
    const std::string number = testing::PrintToString(value);
    line += std::string(std::size_t(width) - number.size(), ' ') + number;
  }
  return line + "\n";
}

/// One segment, in either package.
void add_brook(Model& model, const std::string& package, const std::vector<BrookReach>& reaches) {
  const std::string count = std::to_string(reaches.size());
  std::string sfr = "-" + count + " 1 0 0 86400 1E-4 50 -50 1 0\n",
              str = in_columns({{double(reaches.size()), 10},
                                {1, 10},
                                {0, 10},
                                {0, 10},
                                {0, 10},
                                {0, 10},
                                {50, 10},
                                {50, 10}}) +
                    in_columns({{double(reaches.size()), 10}});
  for (std::size_t i = 0; i < reaches.size(); ++i) {
    const auto [column, top] = reaches[i];
    const auto number = double(i + 1);
    sfr += "1 1 " + std::to_string(column) + " 1 " + std::to_string(i + 1) + " 100 " +
           std::to_string(top) + " 0.1 0.5 0.3\n";
    str += in_columns({{1, 5},
                       {1, 5},
                       {double(column), 5},
                       {1, 5},
                       {number, 5},
                       {0, 15},
                       {top, 10},
                       {120, 10},
                       {top - 0.5, 10},
                       {top, 10}});
  }
  model.package(package, package == "SFR" ? sfr + "1 1 0\n1 1 0 0 0 0 0 0 0.04\n2\n2\n" : str);
}

}  // namespace

// Thin sand over tight clay and gravel, on a steep slope. Nothing but the brook takes the rain, 4
// in each cell.
TEST(BrookOnGroundWater, BeginsWhereTheWaterTableReachesIt) {
  for (const std::string package : {"SFR", "STR"}) {
    ModelGrid grid;
    grid.layers = 3;
    grid.columns = 3;
    grid.layer_heads.assign(3, cells({60, 40, 20}));
    Model model(grid);
    model.write("model.dis", "3 1 3 1 4 2\n3*0\nCONSTANT 100\nCONSTANT 100\n" +
                                 cells({60, 40, 20}) + "\n" + cells({56, 36, 16}) + "\n" +
                                 cells({51, 31, 11}) + "\n" + cells({11, -9, -29}) +
                                 "\n1 1 1 SS\n");
    model.package("LPF",
                  "50 -888 0\n3*1\n3*0\n3*1\n3*0\n3*0\nCONSTANT 200\nCONSTANT 200\n"
                  "CONSTANT 0.002\nCONSTANT 0.002\nCONSTANT 50\nCONSTANT 50\n");
    model.package("RCH", "1 0\n0\nCONSTANT 0.0004\n");
    model.package("PCG", "10 50 1\n1E-4 0.01 1 2 0 0 1\n");
    add_brook(model, package, {{1, 59}, {2, 39}, {3, 19}});
    model.run_well();
    EXPECT_NEAR(model.flows(package == "SFR" ? "STREAMFLOW OUT" : "STREAM FLOW OUT")[2], 12, 0.01)
        << package;
    EXPECT_LT(std::fabs(model.discrepancy()), 0.1) << package;
  }
}

// A well feeds a spring, whose water seeps away beyond a rock: 8 pass a conductance of 1 to the
// next cell. The solver is content at once, with the spring as it was at the start.
TEST(BrookOnGroundWater, HasRunOnWhenAStepEnds) {
  for (const std::string package : {"SFR", "STR"}) {
    ModelGrid grid;
    grid.columns = 5;
    grid.ibound = {"INTERNAL 1 (FREE) -1\n1 1 0 1 -1"};
    grid.heads = "CONSTANT 10.2";
    Model model(grid);
    model.add_flow_and_solver();
    model.write("model.PCG", "50 30 1\n100 1E9 1 0 0 0 1\n");
    model.package("WEL", "1 0\n1\n1 1 1 8\n");
    add_brook(model, package, {{1, 10}, {4, 60}});
    model.run_well();
    EXPECT_NEAR(model.heads()[3], 10.2 + 8, 0.01) << package;
  }
}
