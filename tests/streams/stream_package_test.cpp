// The older stream package, with heads held still so that every number can be worked out by hand,
// and in complete models.

#include <cmath>

#include "streams/gwf2str7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

/// One line in fixed columns: five numbers of 5, one of 15, the others of 10.
std::string columns(const std::vector<double>& values) {
  std::string line;
  for (std::size_t i = 0; i < values.size(); ++i) {
    const int width = i < 5 ? 5 : i == 5 ? 15 : 10;
    const std::string value = testing::PrintToString(values[i]);
    line += std::string(std::size_t(width) - value.size(), ' ') + value;
  }
  return line + '\n';
}

/// A row of six cells, the last of which is inactive, with heads that no solver changes.
class StreamPackage : public Workbench {
 protected:
  StreamPackage() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    create<BASDATA>(1).ICBCFL = 1;
    create<PARAMDATA>(1);
    grid.NLAYS = grid.NROWS = 1;
    grid.NCOLS = 6;
    grid.FILEUNITS[STR] = 20;
    allocate_cells(grid);
    for (int column = 1; column <= 6; ++column) grid.IBOUND(column, 1, 1) = column < 6;
  }
  ~StreamPackage() override {
    if (exists<STRDATA>(1)) release<STRDATA>(1);
    release<PARAMDATA>(1);
    release<BASDATA>(1);
    release<GRIDDATA>(1);
  }

  const STRDATA& read(const std::string& input, int periods = 1) {
    open(20, input);
    GWF2STR7AR(1);
    for (int period = 1; period <= periods; ++period) GWF2STR7RP(1);
    return current<STRDATA>();
  }
  /// What the equation of the cell gives it at its head.
  double flow_into_cell(int column) const {
    const GRIDDATA& grid = current<GRIDDATA>();
    return double(grid.CELLDIAG(column, 1, 1)) * grid.HNEW(column, 1, 1) -
           double(grid.CELLRHS(column, 1, 1));
  }
};

// The bed lies between 8 and 9, its conductance is 2, the stage 10. The first reach loses freely,
// the second to a head below the bed, the third gains; the fourth loses all that it has, the fifth
// gains from its bed's top on, the sixth passes its water on.
TEST_F(StreamPackage, LosesWhatTheHeadAndItsFlowAllow) {
  const std::vector<double> heads = {9.5, 5, 11, 8.25, 12, 0}, leakage = {1, 4, -2, 3, -6, 0};
  std::string input = "         6         1\n         6\n";
  for (int i = 1; i <= 6; ++i) input += columns({1, 1, double(i), 1, double(i), 6, 10, 2, 8, 9});
  for (int i = 1; i <= 6; ++i) current<GRIDDATA>().HNEW(i, 1, 1) = heads[std::size_t(i - 1)];
  const STRDATA& str = read(input);
  GWF2STR7FORM(1);
  double flow = 6;
  for (int i = 1; i <= 6; ++i) {
    const double lost = leakage[std::size_t(i - 1)];
    EXPECT_NEAR(str.reaches[std::size_t(i - 1)].leakage, lost, 1e-12) << i;
    EXPECT_NEAR(flow_into_cell(i), lost, 1e-12) << i;
    EXPECT_NEAR(str.reaches[std::size_t(i - 1)].outflow, flow -= lost, 1e-12) << i;
  }
}

/// The depth at which Manning's formula gives the mean of inflow and outflow, by halving.
double expected_depth(double inflow, double conductance, double rise, double capacity) {
  double low = 0, high = 100;
  for (int i = 0; i < 200; ++i) {
    const double depth = (low + high) / 2;
    const double lost = std::min(conductance * (depth - rise), inflow);
    (capacity * std::pow(depth, 5.0 / 3) < inflow - lost / 2 ? low : high) = depth;
  }
  return low;
}

// Segments of one reach each, with a bed between 8 and 9 in a channel 4 wide with a slope of 0.0004
// and a roughness of 0.03.
TEST_F(StreamPackage, FindsDepthAndLeakageTogether) {
  struct Case {
    double inflow, conductance, head;
  };
  const std::vector<Case> cases = {{5, 0.5, 8.5},    {5, 0.5, 3},    {5, 0.5, 14},
                                   {0.001, 50, 9.5}, {5, 500, 8.75}, {3, 9, 0}};
  std::string input = "         6         6         0         0         1      1.49\n         6\n";
  std::string channels;
  for (std::size_t i = 0; i < cases.size(); ++i) {
    const auto number = double(i + 1);
    input += columns({1, 1, number, number, 1, cases[i].inflow, 0, cases[i].conductance, 8, 9});
    channels += "       4.0    0.0004      0.03\n";
    current<GRIDDATA>().HNEW(int(number), 1, 1) = cases[i].head;
  }
  const STRDATA& str = read(input + channels);
  GWF2STR7FORM(1);
  for (std::size_t i = 0; i < cases.size(); ++i) {
    const auto [inflow, given_conductance, head] = cases[i];
    const double conductance = i < 5 ? given_conductance : 0;  // the last cell is inactive
    const double level = std::max(head, 8.0);
    const double depth = expected_depth(inflow, conductance, level - 9, 1.49 * 4 * 0.02 / 0.03);
    EXPECT_NEAR(str.reaches[i].stage, 9 + depth, 1e-6) << i;
    EXPECT_NEAR(str.reaches[i].leakage, std::min(conductance * (9 + depth - level), inflow), 1e-4)
        << i;
  }
}

/// A segment of one reach whose bed lets nothing through.
std::string tight_segment(int number, double inflow, int column = 1) {
  return columns({1, 1, double(column), double(number), 1, inflow, 10, 0, 8, 9});
}
std::vector<double> outflows(const STRDATA& str) {
  std::vector<double> flows;
  for (const StrReach& reach : str.reaches) flows.push_back(reach.outflow);
  return flows;
}

// Segment 3 carries 100. 1, 2 and 4 ask for 30, 80 and 20 of it, which is too much for 2 alone. 5
// takes what is left in 3 and what 1 brings back.
TEST_F(StreamPackage, ServesDiversionsInTheirOrder) {
  const std::string network =
      "    0\n    0\n    0\n    0\n    3    1\n"
      "         3\n         3\n         0\n         3\n\n";
  const STRDATA& str = read(
      "         5         5         2         1\n"
      "         5\n" +
      tight_segment(1, 30) + tight_segment(2, 80) + tight_segment(3, 100) + tight_segment(4, 20) +
      tight_segment(5, -1) + network +
      "        -1\n"
      "         2\n" +
      tight_segment(1, 30) + tight_segment(5, -1) + network);
  GWF2STR7FORM(1);
  EXPECT_THAT(outflows(str), ElementsAre(30, 0, 50, 20, 80));
  GWF2STR7RP(1);  // the same again
  GWF2STR7FORM(1);
  EXPECT_THAT(outflows(str), ElementsAre(30, 0, 50, 20, 80));
  GWF2STR7RP(1);  // the source is gone
  GWF2STR7FORM(1);
  EXPECT_THAT(outflows(str), ElementsAre(0, 0));
}

// Of the 10 that come from segment 1, a pump lifts 4 back from the end of segment 2 to its start.
TEST_F(StreamPackage, WaitsUntilARingHasSettled) {
  const STRDATA& str = read(
      "         3         3         2         1\n"
      "         3\n" +
      tight_segment(1, 10) + tight_segment(2, -1) + tight_segment(3, 4) +
      "    0\n    1    3\n    0\n\n\n         2\n");
  EXPECT_THAT(listing_text(), HasSubstr("WATER RUNS IN A RING, FROM STREAM SEGMENT     3 BACK"));
  int passes = 0;
  do GWF2STR7FORM(1);
  while (GWF2STR7IMBALANCE(1).share > 0.001 && ++passes < 9);
  EXPECT_THAT(outflows(str), ElementsAre(10, 10, 4));
  EXPECT_EQ(str.reaches[1].inflow, 14);
}

// In a run whose solver is content at once. Two pumps lift 8 and 10 back to the start of segment 2,
// the second one only after the first has brought its water. All segments lie in one cell.
TEST(StreamModel, WaitsUntilARingHasSettled) {
  ModelGrid grid;
  grid.columns = 3;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 1"};
  Model model(grid);
  model.add_flow_and_solver();
  model.package("STR",
                "         4         4         3         1         0       0.0        50"
                "        50\n         4\n" +
                    tight_segment(1, 10, 2) + tight_segment(2, -1, 2) + tight_segment(3, 8, 2) +
                    tight_segment(4, 10, 2) +
                    "    0\n    1    3    4\n    0\n    0\n\n\n         2\n         2\n");
  model.write("model.PCG", "50 30 1\n100 1E9 1 0 0 0 1\n");
  model.run_well();
  EXPECT_THAT(model.flows("STREAM FLOW OUT"), ElementsAre(0, 10 + 10 + 8 + 10, 0));
}

// 4000 reaches that lose 0.25 each.
TEST_F(StreamPackage, KeepsTheSmallLossesOfALargeRiver) {
  std::string input = "      4000         1\n      4000         1\n";
  for (int i = 1; i <= 4000; ++i) input += columns({1, 1, 1, 1, double(i), 1.2E7, 10, 0.25, 8, 9});
  current<GRIDDATA>().HNEW(1, 1, 1) = 9;
  const STRDATA& str = read(input);
  GWF2STR7FORM(1);
  EXPECT_EQ(str.reaches.back().outflow, 1.2E7 - 1000);
}

// The parameter "wet" has two instances of one reach; "bed" has two reaches.
TEST_F(StreamPackage, TakesReachesFromParameters) {
  const std::string first = columns({1, 1, 1, 1, 1, 5, 10, 2, 8, 9}),
                    others = columns({1, 1, 2, 1, 2, 0, 10, 3, 8, 9}) +
                             columns({1, 1, 3, 1, 3, 0, 10, 4, 8, 9});
  const STRDATA& str = read(
      "# a comment\nPARAMETER 2 4\n         3         1\n"
      "wet STR 10 1 INSTANCES 2\nhigh\n" +
      first + "low\n" + columns({1, 1, 1, 1, 1, 1, 10, 2, 8, 9}) + "bed STR 0.5 2\n" + others +
      "         2\nwet LOW\nbed\n         1\nwet high\n         0\n");
  ASSERT_EQ(str.reaches.size(), 3);
  EXPECT_EQ(str.reaches[0].given_flow, 1);
  EXPECT_EQ(str.reaches[0].conductance, 20);
  EXPECT_EQ(str.reaches[1].conductance, 1.5F);
  EXPECT_EQ(str.reaches[2].conductance, 2);
  GWF2STR7RP(1);
  ASSERT_EQ(str.reaches.size(), 1);
  EXPECT_EQ(str.reaches[0].given_flow, 5);
  GWF2STR7RP(1);
  EXPECT_TRUE(str.reaches.empty());
}

TEST_F(StreamPackage, RefusesWhatIsNotThere) {
  const auto reach = [](int column, int segment, int number) {
    return columns({1, 1, double(column), double(segment), double(number), 5, 10, 2, 8, 9});
  };
  const std::string one = "         1\n", two = "         2\n";
  const std::string manning =
      "         2         2         1         0         1       1.0\n" + one;
  const std::string linked = "         2         2         2         1\n" + two + reach(1, 1, 1) +
                             columns({1, 1, 1, 2, 1, -1, 10, 2, 8, 9});
  const std::vector<std::pair<std::string, std::string>> cases = {
      {two + "         3\n", "THE NUMBER OF ACTIVE STREAM CELLS (     3) IS GREATER THAN MXACTS"},
      {"         2         2\n" + one + reach(7, 1, 1), "Column number in list is outside"},
      {"         2         2\n" + one + reach(1, 3, 1), "THERE IS NO STREAM SEGMENT 3"},
      {"         2         2\n" + one + reach(1, 0, 1), "THERE IS NO STREAM SEGMENT 0"},
      {"         2         2\n" + one + reach(1, 1, 2), "DOES NOT FOLLOW A REACH OF ITS SEGMENT"},
      {"         2         2\n" + two + reach(1, 1, 1) + reach(1, 2, 2), "DOES NOT FOLLOW"},
      {"         2         2\n" + two + reach(1, 1, 1) + reach(1, 1, 1), "A SECOND TIME"},
      {"         2         2         0         0         1\n", "CONSTANT OF MANNING'S FORMULA"},
      {manning + reach(1, 1, 1) + "         0     0.001      0.03\n", "MUST BE ABOVE 0"},
      {manning + reach(1, 1, 1) + "         1         0      0.03\n", "MUST BE ABOVE 0"},
      {linked + "    0    0\n    3\n", "THERE IS NO STREAM SEGMENT 3"},
      {linked + "    0    0\n    2\n", "STREAM SEGMENT 2 FEEDS ITSELF"},
      {linked + "    0    0\n    1    1\n", "THE WATER OF STREAM SEGMENT 1 RUNS TWICE"},
      {linked + "    0    0\n    1    0\n         0\n         4\n", "THERE IS NO STREAM SEGMENT 4"},
      {linked + "    0    0\n", "END OF FILE"},
  };
  for (const auto& [input, message] : cases)
    expect_stop(input, message, [] {
      GWF2STR7AR(1);
      GWF2STR7RP(1);
    });
}

// The stream, 0.3 above the specified head beside it, leaks through a bed that hardly resists. With
// a conductance of 1 between the cells, 0.3 x 1E5 / (1E5 + 1) flows; high above the sea, too.
TEST(StreamModel, BalancesItsCells) {
  ModelGrid grid;
  grid.columns = 3;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 1"};
  grid.heads = "CONSTANT 1500";
  Model model(grid);
  model.add_flow_and_solver();
  model.package("STR",
                "         2         1         0         0         0       0.0        50"
                "        50\n         2\n" +
                    columns({1, 1, 1, 1, 1, 8, 1500, 1E5, 1490, 1491}) +
                    columns({1, 1, 2, 1, 2, 0, 1500.3, 1E5, 1490, 1491}));
  model.run_well();
  const double leakage = 0.3 * 1E5 / (1E5 + 1);
  EXPECT_NEAR(model.budget("STREAM LEAKAGE").in, leakage, 1e-4);
  EXPECT_NEAR(model.budget("CONSTANT HEAD").out, leakage, 1e-4);
  EXPECT_THAT(model.flows("STREAM LEAKAGE"), ElementsAre(0, DoubleNear(leakage, 1e-4), 0));
  EXPECT_THAT(model.flows("STREAM FLOW OUT"), ElementsAre(0, DoubleNear(8 - leakage, 1e-4), 0));
}

}  // namespace
