#include <cmath>
#include <functional>
#include <sstream>

#include "support.hpp"

namespace {

using Relation = std::function<double(double)>;

std::string text(double value) {
  std::ostringstream out;
  out << value;
  return out.str();
}

/// Where a rising function is 0, by halving.
double root(double low, double high, const Relation& function) {
  for (int i = 0; i < 200; ++i) {
    const double middle = 0.5 * (low + high);
    (function(middle) < 0 ? low : high) = middle;
  }
  return low;
}

/// Cells in a row that let 1 through for each unit of head between them; the last head is fixed.
ModelGrid row_of_cells(int columns, double head, const std::vector<std::string>& periods) {
  ModelGrid grid;
  grid.columns = columns;
  grid.periods = periods;
  grid.heads = "CONSTANT " + text(head);
  grid.ibound = {"INTERNAL 1 (FREE) 0\n" + std::to_string(columns - 1) + "*1 -1"};
  return grid;
}

/// A steady model of streams. The file's first record lacks the two units, which come here.
Model stream_model(const ModelGrid& grid, const std::string& first_record, const std::string& rest,
                   const std::string& units = "50 -50") {
  Model model(grid);
  model.add_flow_and_solver();
  model.package("SFR", first_record + " " + units + "\n" + rest);
  return model;
}

/// The numbers of the last line in the table of reaches, from the flow into the reach on.
std::vector<double> last_table_line(const std::string& listing) {
  std::istringstream lines(listing.substr(listing.rfind("STREAM LISTING")));
  std::vector<double> last;
  for (std::string line; std::getline(lines, line);) {
    std::istringstream numbers(line);
    std::vector<double> values;
    for (double value; numbers >> value;) values.push_back(value);
    if (values.size() == 16) last.assign(values.begin() + 5, values.end());
  }
  return last;
}

TEST(Streamflow, DepthLeakageAndHeadSolveTheReachAndItsCell) {
  // A reach of length 50 over a bed from 10 down to 9.5, slope 0.01. The bed and a wide channel
  // differ at the ends, and their means count; the section has rough banks, each with a wall and 2
  // of the level bottom. The expected values come from two nested bisections: depth and leakage for
  // a head, and the head for which the leakage flows on to the next cell.
  const struct {
    const char *name, *start, *end, *upper_width, *lower_width, *more;
    Relation flow, perimeter;
  } CHANNELS[] = {
      {"wide", "1 1 0 0 ", " 0 0 0.03", "3.5", "4.5", "",
       [](double d) { return 0.4 / 0.03 * std::pow(d, 5.0 / 3); }, [](double) { return 4.0; }},
      {"section", "1 2 0 0 ", " 0 0 0.03 0.1", "", "", "0 0 2 3 5 6 8 8\n9 0 0 0 0 0 0 9\n",
       [](double d) {
         return 0.4 / 0.03 * std::pow(d, 5.0 / 3) +
                2 * 0.2 * d / 0.1 * std::pow(2 * d / (2 + d), 2.0 / 3);
       },
       [](double d) { return 8 + 2 * d; }},
      {"powers", "1 3 0 0 ", " 0 0 0.2 0.5 3 0.25", "", "", "", [](double d) { return 25 * d * d; },
       [](double d) { return 3 * std::sqrt(5 * d); }},
      {"table", "1 4 0 0 2 ", " 0 0", "", "", "1 16\n0.2 0.8\n3 6\n",
       [](double d) { return 25 * d * d; }, [](double d) { return 3 * std::sqrt(5 * d); }},
  };
  const struct {
    const char* name;
    double inflow, conductivity, next_head;
    double pumped = 0;  ///< takes nothing from the middle of a reach that only gains
  } SETTINGS[] = {{"losing", 10, 0.01, 9.8},
                  {"gaining", 10, 0.01, 13},
                  {"gaining from nothing", 0, 0.02, 25},
                  {"gaining from nothing, and pumped", 0, 0.02, 25, 0.5},
                  {"gaining through an open bed", 0, 1, 25},
                  {"perched", 10, 0.002, 5},
                  {"exhausted", 3, 1, 5}};
  for (const auto& c : CHANNELS)
    for (const auto& s : SETTINGS) {
      const auto leakage = [&](double head) {
        const auto at_depth = [&](double depth) {
          const double difference = 10 + depth - std::max(head, 9.5);
          return std::min(s.conductivity * 50 / 0.5 * c.perimeter(depth) * difference, s.inflow);
        };
        return at_depth(root(1E-6, 100, [&](double depth) {
          return c.flow(depth) - s.inflow + 0.5 * at_depth(depth);
        }));
      };
      const double head =
          root(0, 100, [&](double trial) { return trial - s.next_head - leakage(trial); });

      const std::string upper = text(0.5 * s.conductivity) + " 0.4 10.25 " + c.upper_width + "\n",
                        lower = text(1.5 * s.conductivity) + " 0.6 9.75 " + c.lower_width + "\n";
      Model model = stream_model(row_of_cells(2, s.next_head, {"1 1 1 SS"}), "1 1 0 0 1 0",
                                 "1 1 1 1 1 50\n1 1 0\n" + (c.start + text(s.inflow)) + " " +
                                     text(-s.pumped) + c.end + "\n" + upper + lower + c.more);
      model.run_well();
      const std::string name = std::string(c.name) + ", " + s.name;
      EXPECT_NEAR(model.heads()[0], head, 2E-6 * head) << name;
      EXPECT_NEAR(model.flows("STREAM LEAKAGE")[0], leakage(head), 1E-5) << name;
      EXPECT_NEAR(model.flows("STREAMFLOW OUT")[0], s.inflow - s.pumped - leakage(head), 1E-5)
          << name;
      EXPECT_EQ(model.discrepancy(), 0) << name;
    }
}

// Through the start of a rating table 5 x depth flow, 15 x depth wide. Ground water that stands h
// above a dry reach wets it with a depth of h - 1 / 3: the bed passes 2 x 15 x depth x (h - depth),
// of which the middle of the reach carries half. All of it comes from the next head.
TEST(Streamflow, BeginsWhereGroundWaterJustReachesTheBed) {
  for (const double next_head : {10.2, 10.34, 10.4, 11.0}) {
    Model model = stream_model(row_of_cells(2, next_head, {"1 1 1 SS"}), "1 1 0 0 1 0",
                               "1 1 1 1 1 50\n1 1 0\n1 4 0 0 2 0 0 0 0\n0.02 0.5 10.25\n"
                               "0.02 0.5 9.75\n1 16\n0.2 0.8\n3 6\n");
    model.run_well();
    const double threshold = 10 + 1 / 3.0, depth = std::max(next_head - threshold, 0.0) / 11;
    EXPECT_NEAR(model.flows("STREAMFLOW OUT")[0], 10 * depth, 1E-5) << next_head;
  }
}

TEST(Streamflow, SharesOutWhatAReachHas) {
  // Evaporation comes first, then withdrawals, then leakage: a bed of conductance 1000 takes all.
  // In the middle flows the mean of what enters and leaves; a stream used up by the others is dry.
  const struct {
    const char* rates;  ///< inflow, runoff, evaporation from an area of 100, rain on it
    const char* conductivity;
    double leakage, outflow, runoff, rain, evaporation, in_the_middle;
  } CASES[] = {{"3 0 0.1 0", "0", 0, 0, 0, 0, 3, 0},
               {"3 -5 0 0", "0", 0, 0, -3, 0, 0, 0},
               {"3 -5 0.02 0", "0", 0, 0, -1, 0, 2, 0},
               {"10 2 0.04 0.01", "10", 9, 0, 2, 1, 4, 5},
               {"10 -2 0.04 0.01", "0", 0, 5, -2, 1, 4, 7.5}};
  for (const auto& c : CASES) {
    const std::string bed = std::string(c.conductivity) + " 1 ";
    Model model = stream_model(row_of_cells(2, -50, {"1 1 1 SS"}), "1 1 0 0 1 0",
                               std::string("1 1 1 1 1 50\n1 1 0\n1 1 0 0 ") + c.rates + " 0.03\n" +
                                   bed + "10.2 2\n" + bed + "9.8 2\n",
                               "-1 0");
    model.run_well();
    const std::vector<double> line = last_table_line(model.listing());
    ASSERT_EQ(line.size(), 11U);
    EXPECT_THAT(std::vector<double>(line.begin() + 1, line.begin() + 6),
                testing::Pointwise(testing::DoubleNear(1E-6),
                                   {c.leakage, c.outflow, c.runoff, c.rain, c.evaporation}))
        << c.rates;
    const double depth = std::pow(c.in_the_middle * 0.03 / (2 * std::sqrt(0.4 / 50)), 0.6);
    EXPECT_NEAR(line[7], depth, 1E-3 * depth) << c.rates;
  }
}

/// Segments of one reach with a fixed depth and a tight bed, each in a cell of its own.
std::string tight_segments(const std::vector<std::string>& segments) {
  std::string reaches, records = std::to_string(segments.size()) + " 1 0\n";
  for (std::size_t s = 1; s <= segments.size(); ++s) {
    const std::string n = std::to_string(s);
    reaches.append("1 1 " + n + " " + n + " 1 10\n");
    records.append(n + " 0 " + segments[s - 1] + " 0 0 0\n0 1 10 1 1\n0 1 9 1 1\n");
  }
  return reaches + records;
}

TEST(Streamflow, DiversionsTakeTheirShareWhateverTheNumbers) {
  // Segment 5 carries 100 and runs on into 2. First 1 diverts from it, then 3, which asks for 50.
  // Segment 4 brings 7 into the canal 1.
  const struct {
    const char* rule;
    double diverted;
  } CASES[] = {{"0 30", 30},  {"0 130", 100},  {"0 -5", 0},   {"-1 30", 30},
               {"-1 130", 0}, {"-2 0.25", 25}, {"-3 80", 20}, {"-3 130", 0}};
  for (const auto& c : CASES) {
    Model model = stream_model(
        row_of_cells(6, 0, {"1 1 1 SS"}), "5 5 0 0 1 0",
        tight_segments({std::string("0 5 ") + c.rule, "0 0 0", "0 5 0 50", "1 0 7", "2 0 100"}));
    model.run_well();
    const double second = std::min(50.0, 100 - c.diverted);
    const std::vector<double> expected{
        c.diverted + 7, 100 - c.diverted - second, second, 7, 100 - c.diverted - second, 0};
    std::vector<double> flows = model.flows("STREAMFLOW OUT");
    flows[4] = expected[4];  // the reach's own outflow, before the diversions
    EXPECT_EQ(flows, expected) << c.rule;
  }
}

TEST(Streamflow, ADiversionFromNowhereGetsNothing) {
  // In the second period segment 2 names a source that does not exist.
  Model model = stream_model(row_of_cells(3, 0, {"1 1 1 SS", "1 1 1 SS"}), "2 2 0 0 1 0",
                             tight_segments({"0 0 100", "0 1 0 30"}) +
                                 "1 1 0\n2 0 0 9 0 30 0 0 0\n0 1 10 1 1\n0 1 9 1 1\n");
  model.run_well();
  EXPECT_THAT(model.flows("STREAMFLOW OUT"), testing::ElementsAre(100, 0, 0));
}

TEST(Streamflow, ARingComesToRest) {
  // Half of what segment 3 carries runs back into 2: x = 10 + x / 2.
  Model model = stream_model(row_of_cells(5, 0, {"1 1 1 SS"}), "4 4 0 0 1 0",
                             tight_segments({"2 0 10", "3 0 0", "0 0 0", "2 3 -2 0.5"}));
  model.run_well();
  EXPECT_NEAR(model.flows("STREAMFLOW OUT")[1], 20, 0.02);
  EXPECT_THAT(model.listing(),
              testing::HasSubstr("FROM STREAM SEGMENT     4 BACK INTO SEGMENT     2"));
}

TEST(Streamflow, ANewPeriodMayWidenTheSection) {
  const std::string segment = "1 1 0\n1 2 0 0 10 0 0 0 0.03 0.1\n0 1 10\n0 1 9\n";
  const std::string heights = "\n9 8 7 0 0 7 8 9\n";
  Model model = stream_model(row_of_cells(2, 0, {"1 1 1 SS", "1 1 1 SS"}), "1 1 0 0 1 0",
                             "1 1 1 1 1 50\n" + segment + "0 0 0 0 4 4 4 4" + heights + segment +
                                 "0 0 0 0 7 7 7 7" + heights,
                             "-1 0");
  model.run_well();
  EXPECT_NEAR(last_table_line(model.listing())[8], 7, 1E-3);
}

TEST(Streamflow, LeaksIntoTheFirstActiveCellBelow) {
  // The bed of conductance 0.2 x 10 lies between 8 and 9, far above the water table, under 1 of
  // water.
  ModelGrid grid = row_of_cells(2, 0, {"1 1 1 SS"});
  grid.layers = 2;
  grid.bottoms = {-1, -2};
  grid.ibound = {"CONSTANT 0", "INTERNAL 1 (FREE) 0\n1 -1"};
  Model model = stream_model(grid, "1 1 0 0 1 0",
                             "1 1 1 1 1 10\n1 1 0\n1 0 0 0 9 0 0 0\n0.2 1 9 1 1\n0.2 1 9 1 1\n");
  model.run_well();
  EXPECT_THAT(model.flows("STREAM LEAKAGE"), testing::ElementsAre(0, 0, 4, 0));
}

TEST(Streamflow, SmallLossesOfAGreatRiverCount) {
  // Each of 4,000 perched reaches loses K w L (depth + thickness) / thickness = 0.3.
  std::string reaches;
  for (int r = 1; r <= 4000; ++r) reaches += "1 1 1 1 " + std::to_string(r) + " 5\n";
  Model model = stream_model(row_of_cells(2, 0, {"1 1 1 SS"}), "4000 1 0 0 1 0",
                             reaches +
                                 "1 1 0\n1 0 0 0 1.2E7 0 0 0\n0.003 0.5 9001 10 0.5\n0.003 "
                                 "0.5 9000 10 0.5\n",
                             "50 52");
  model.name_file_line("DATA 52 table");
  model.run_well();
  EXPECT_NEAR(model.budget("STREAM LEAKAGE").in, 1200, 0.01);
  const std::string table = model.read("table");
  EXPECT_THAT(table.substr(table.size() - 200), testing::HasSubstr("1.1999E+07"));
}

TEST(Streamflow, ParametersDoWhatTheirDirectInputDoes) {
  const std::string reach = "1 1 1 1 1 50\n", segment = "1 1 0 0 10 0 0 0 0.03\n";
  const ModelGrid grid = row_of_cells(2, 9, {"1 1 1 SS", "1 1 1 SS"});
  const auto ends = [](const char* K) {
    return std::string(K) + " 0.5 10.25 4\n" + K + " 0.5 9.75 4\n";
  };
  Model direct =
      stream_model(grid, "1 1 0 0 1 0",
                   reach + "1 1 0\n" + segment + ends("0.02") + "1 1 0\n" + segment + ends("0.06"));
  Model by_parameter = stream_model(grid, "1 1 1 2 1 0",
                                    reach + "bed SFR 0.02 1 INSTANCES 2\nspring\n" + segment +
                                        ends("1") + "summer\n" + segment + ends("3") +
                                        "0 1 0 1\nbed SPRING\n-1 1 0 1\nbed summer\n");
  direct.run_well();
  by_parameter.run_well();
  const std::vector<SavedRecord> expected = direct.saved_flows(),
                                 flows = by_parameter.saved_flows();
  ASSERT_EQ(flows.size(), expected.size());
  for (std::size_t i = 0; i < flows.size(); ++i)
    EXPECT_THAT(flows[i].values, testing::Pointwise(testing::FloatNear(1E-5F), expected[i].values));
}

TEST(Streamflow, FloodsTakeTheirTimeAndLoseNothing) {
  // 10,000 seconds of 15 in a river of 10 are 50,000 more. Ten reaches of 1 km hold them back: in
  // the first steps nothing arrives, at the end all has.
  for (const char* routing : {"1 1 1 0", "1 4 0.5 0", "1 3 0.8 1E-9"}) {
    ModelGrid grid = row_of_cells(11, 0, {"1 1 1 SS", "1E4 10 1 TR", "1E5 40 1.1 TR"});
    Model model(grid);
    model.package("LPF", "50 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1E-5\n");
    model.package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
    std::string file = std::string("-10 1 0 0 1 0 0 -50 0 ") + routing + "\n";
    for (int r = 1; r <= 10; ++r)
      file += "1 1 " + std::to_string(r) + " 1 " + std::to_string(r) + " 1000\n";
    for (const char* inflow : {"10", "15", "10"})
      file += std::string("1 1 0\n1 1 0 0 ") + inflow + " 0 0 0 0.03\n0 1 20 10\n0 1 10 10\n";
    model.package("SFR", file);
    model.run_well();

    std::vector<double> rates;
    for (const SavedRecord& record : model.saved_flows())
      if (record.text == "STREAMFLOW OUT") rates.push_back(record.values[9]);
    ASSERT_EQ(rates.size(), 51U);
    EXPECT_NEAR(rates[1], 10, 0.1) << routing;
    EXPECT_GT(rates[10], 13) << routing;
    double volume = 0, length = 1E5 * 0.1 / (std::pow(1.1, 40) - 1);
    for (std::size_t i = 1; i <= 10; ++i) volume += 1000 * (rates[i] - 10);
    for (std::size_t i = 11; i <= 50; ++i, length *= 1.1) volume += length * (rates[i] - 10);
    EXPECT_NEAR(volume, 50000, 1) << routing;
  }
}

TEST(Streamflow, AFallingRiverHandsOnNoMoreThanItHolds) {
  // A day is far longer than the water needs for two reaches of 1 km. They hold L w d each, where d
  // follows from Manning's formula, when the inflow falls to a tenth.
  ModelGrid grid = row_of_cells(3, 0, {"1 1 1 SS", "8 8 1 TR"});
  Model model(grid);
  model.package("LPF", "50 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1E-5\n");
  model.package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
  std::string file = "-2 1 0 0 86400 0 0 -50 0 1 1 0.5 0\n1 1 1 1 1 1000\n1 1 2 1 2 1000\n";
  for (const char* inflow : {"20000", "2000"})
    file += std::string("1 1 0\n1 1 0 0 ") + inflow + " 0 0 0 0.05\n0 1 20.8 10\n0 1 20 10\n";
  model.package("SFR", file);
  model.run_well();
  const double depth = std::pow(20000 * 0.05 / (86400 * 10 * std::sqrt(0.8 / 2000)), 0.6);
  double held[] = {1000 * 10 * depth, 1000 * 10 * depth};
  int steps = 0;
  for (const SavedRecord& record : model.saved_flows()) {
    if (record.text != "STREAMFLOW OUT" || record.period == 1) continue;
    for (std::size_t r = 0; r < 2; ++r) {
      const double outflow = record.values[r];
      held[r] += (r == 0 ? 2000 : record.values[0]) - outflow;
      EXPECT_GT(outflow, 1000) << "step " << record.step;
      EXPECT_GE(held[r], 0) << "step " << record.step;
    }
    ++steps;
  }
  EXPECT_EQ(steps, 8);
}

}  // namespace
