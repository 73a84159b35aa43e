// Hydrographs of heads that are known exactly: without a flow package they stay as they start, or
// follow the specified heads.

#include <cstring>

#include "observations/saved_observations.hpp"

namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;

struct HydrographFile {
  std::vector<std::string> labels;
  std::vector<std::vector<float>> records;  ///< times and values, first those before the run
};

/// Reads the file by what its header announces, and expects nothing else in it.
HydrographFile read_hydrographs(const Model& model) {
  const std::string content = model.read("hydrographs");
  std::size_t at = 0;
  const auto take = [&](std::size_t bytes) {
    EXPECT_LE(at + bytes, content.size());
    return content.substr(std::exchange(at, at + bytes), bytes);
  };
  const auto integer = [&] {
    int value = 0;
    std::memcpy(&value, take(4).data(), 4);
    return value;
  };
  HydrographFile file;
  const auto points = std::size_t(integer());
  EXPECT_EQ(integer(), 4) << "days";
  EXPECT_EQ(take(4), "TIME");
  for (std::size_t i = 0; i < points; ++i) file.labels.push_back(take(20));
  while (at < content.size()) {
    std::vector<float>& record = file.records.emplace_back(points + 1);
    std::memcpy(record.data(), take(4 * record.size()).data(), 4 * record.size());
  }
  return file;
}

/// Columns 10 wide, rows 10, 20 and 30 wide from the north; the first column's heads rise evenly to
/// 8, 0 at the start.
Model model_with(const std::string& hydrographs) {
  ModelGrid grid;
  grid.columns = 3;
  grid.rows = 3;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 1 1\n1 1 1\n1 1 0"};
  grid.heads = "INTERNAL 1 (FREE) -1\n0 3 6\n0 5 10\n0 7 14";
  grid.periods = {"4 2 1 TR"};
  Model model(grid);
  model.write(
      "model.dis",
      "1 3 3 1 4 2\n0\nCONSTANT 10\nINTERNAL 1 (FREE) -1\n10 20 30\nCONSTANT 0\nCONSTANT -1\n"
      "4 2 1 TR\n");
  model.package("CHD", "3\n3\n1 1 1 0 8\n1 2 1 0 8\n1 3 1 0 8\n");
  model.name_file_line("DATA(BINARY) 60 hydrographs REPLACE");
  model.package("HYD", hydrographs);
  return model;
}

TEST(Hydrographs, FollowHeadsAndDrawdownsAtTheirPoints) {
  Model model = model_with(
      "9 60 -99\n"
      "bas hd c 1 15 31 Middle\n"     // the cell's own head
      "BAS HD I 1 10 47.5 between\n"  // in the middle of four cells
      "\t\n"
      "BAS DD I 1 7.5 40 a_long_name_is_cut\n"  // a quarter of the way from column 1 to 2
      "BAS HD I 1 15 15 beside_dry\n"  // exactly on a centre, but one of four cells is inactive
      "BAS HD C 1 30 0 dry\n"
      "SUB HC C 1 5 5 no_package\n"
      "BAS HDX C 1 5 5 quantity\n"
      "BAS HD X 1 5 5 place\n"
      "BAS HD C 2 5 5 layer\n"
      "BAS HD C 1 30.1 5 east\n"
      "BAS HD I 1 4.9 30 west_of_centres\n");
  model.run_well();
  const HydrographFile file = read_hydrographs(model);
  EXPECT_THAT(file.labels,
              ElementsAre("HDC001Middle        ", "HDI001between       ", "DDI001a_long_name_is",
                          "HDI001beside_dry    ", "HDC001dry           "));
  EXPECT_THAT(file.records, ElementsAre(ElementsAre(0, 5, 2, 0, -99, -99),
                                        ElementsAre(2, 5, 4, FloatNear(-3, 1e-6F), -99, -99),
                                        ElementsAre(4, 5, 6, FloatNear(-6, 1e-6F), -99, -99)));
  EXPECT_THAT(model.listing(), HasSubstr("Invalid array type was found on the following record:"));
  EXPECT_THAT(model.listing(), HasSubstr("Invalid interpolation type was found"));
  EXPECT_THAT(model.listing(), HasSubstr("outside of the model grid:\nBAS HD C 2 5 5 layer"));
}

// The first reach stands at 12 above a cell whose head follows from 10 - h + 0.5 (12 - h) = 0, so
// 2/3 seeps through its bed. The second period has another list of reaches, which lacks it.
TEST(Hydrographs, FollowReachesAsTheyComeAndGo) {
  ModelGrid grid;
  grid.columns = 3;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 0"};
  grid.heads = "CONSTANT 10";
  grid.periods = {"1 1 1 SS", "1 1 1 SS"};
  Model model(grid);
  model.add_flow_and_solver();
  model.name_file_line("DATA(BINARY) 60 hydrographs REPLACE");
  const std::string bed = "       0.5         2         3\n";
  model.package("STR",
                "         2         2         0         0         0       0.0         0         0\n"
                "         2\n"
                "    1    1    2    1    1              8        12" +
                    bed + "    1    1    1    2    1              7        11" + bed +
                    "         1\n"
                    "    1    1    1    2    1              9        13" +
                    bed);
  model.package("HYD",
                "1 60 -99\n"
                "STR SO C 0 2 1 second\nSTR ST C 0 1.9 1.1 first\nSTR SI C 0 2 1 second\n"
                "BAS HD C 1 0.5 0.5 head\nSTR SA C 0 1 1 first\nSTR SI C 0 3 1 none\n");
  model.run_well();
  const HydrographFile file = read_hydrographs(model);
  EXPECT_THAT(file.labels,
              ElementsAre("HDC001head          ", "SO002001second      ", "ST001001first       ",
                          "SI002001second      ", "SA001001first       "));
  ASSERT_EQ(file.records.size(), 3U);
  EXPECT_THAT(file.records[1], ElementsAre(1, 10, 7, 12, 7, FloatNear(2.0F / 3, 1e-5F)));
  EXPECT_THAT(file.records[2], ElementsAre(2, 10, 9, -99, 9, -99));
}

// A watertight channel hands on its inflow of 10, and 4 of runoff on the way.
TEST(Hydrographs, FollowReachesOfChannels) {
  ModelGrid grid;
  grid.columns = 3;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n1 1 -1"};
  Model model(grid);
  model.add_flow_and_solver();
  model.name_file_line("DATA(BINARY) 60 hydrographs REPLACE");
  model.package("SFR",
                "2 1 0 0 1 0 0 0\n1 1 1 1 1 1000\n1 1 2 1 2 1000\n"
                "1 1 0\n1 1 0 0 10 4 0 0 0.03\n0 1 20 10\n0 1 10 10\n");
  model.package("HYD",
                "1 60 -99\nSFR SI C 0 1 2 in\nSFR SO C 0 1 2 out\nSFR SA C 0 1 1 seep\n"
                "SFR SD C 0 1 1 unknown\n");
  model.run_well();
  const HydrographFile file = read_hydrographs(model);
  EXPECT_THAT(file.labels,
              ElementsAre("SI001002in          ", "SO001002out         ", "SA001001seep        "));
  EXPECT_THAT(file.records.at(1),
              ElementsAre(1, FloatNear(12, 1e-4F), FloatNear(14, 1e-4F), FloatNear(0, 1e-4F)));
}

// A flood enters a dry channel. Two routing sub-steps of one time step are two time steps: so at
// the same time the hydrographs agree, although the flow still rises.
TEST(Hydrographs, ShowFloodsAtTheTimeOfTheirRecord) {
  std::vector<HydrographFile> files;
  for (const int sub_steps : {1, 2}) {
    ModelGrid grid;
    grid.columns = 2;
    grid.delr = grid.delc = 100;
    grid.periods = {sub_steps == 1 ? "0.02 2 1 TR" : "0.02 1 1 TR"};
    Model model(grid);
    model.name_file_line("DATA(BINARY) 60 hydrographs REPLACE");
    model.package("SFR", "-2 1 0 0 86400 1e-6 0 0 0 1 " + std::to_string(sub_steps) +
                             " 1 0.0001\n1 1 1 1 1 1000\n1 1 2 1 2 1000\n"
                             "1 1 0\n1 1 0 0 864000 0 0 0 0.035\n0 1 20 20\n0 1 15 20\n");
    model.package("HYD", "1 60 -99\nSFR SI C 0 1 2 in\nSFR SO C 0 1 2 out\nSFR ST C 0 1 2 stage\n");
    model.run_well();
    files.push_back(read_hydrographs(model));
  }
  const std::vector<float>&first = files[0].records.at(1), &last = files[0].records.at(2);
  EXPECT_GT(last[2], 1.2F * first[2]);
  EXPECT_THAT(files[1].records.at(1), testing::Pointwise(testing::FloatEq(), last));
}

// IBS has interbeds in layers 1 and 3 of the model, the second of which is inactive; SUB two
// systems in layer 1. Heads above the critical ones leave the compactions as they start.
TEST(Hydrographs, KnowInWhichLayersInterbedsLie) {
  const std::string beds = "CONSTANT -5\nCONSTANT 0\nCONSTANT 0\nCONSTANT ";
  const struct {
    const char* type;
    std::string file;
    std::vector<std::string> points;
    std::vector<float> values;
  } cases[] = {{"IBS",
                "         0         0\n 1 0 1\n" + beds + "1\n" + beds + "2\n",
                {"HC C 1", "CP C 1", "CP C 2", "SB C 3", "SB C 2", "CP C 3", "SB C 4"},
                {-5, 1, -99, 3, 1}},
               {"SUB",
                "0 0 2\n1 1\n" + beds + "1\nCONSTANT 2\n" + beds + "3\nCONSTANT 4\n",
                {"HC C 2", "CPX C 2", "CE C 2", "CV C 2", "SB C 2", "SE C 2", "SV C 2", "SB C 3"},
                {-5, 7, 3, 4, 10, 4, 6}}};
  for (const auto& c : cases) {
    ModelGrid grid;
    grid.layers = 3;
    grid.bottoms = {-1, -2, -3};
    grid.ibound = {"CONSTANT 1", "CONSTANT 0", "CONSTANT 0"};
    Model model(grid);
    model.name_file_line("DATA(BINARY) 60 hydrographs REPLACE");
    model.package(c.type, c.file);
    std::string records = "1 60 -99\n";
    for (const std::string& point : c.points)
      records += c.type + std::string(" ") + point + " 0.5 0.5 p\n";
    model.package("HYD", records);
    model.run_well();
    const HydrographFile file = read_hydrographs(model);
    ASSERT_EQ(file.records.size(), 2U);
    for (const auto& record : file.records)
      EXPECT_EQ(std::vector<float>(record.begin() + 1, record.end()), c.values) << c.type;
  }
}

// Sand drains into gravel whose head is held below it. A film stays, and the compaction of its
// clay.
TEST(Hydrographs, TakeDrainedGroundForDryAsObservationsDo) {
  ModelGrid grid;
  grid.layers = 2;
  grid.top = 10;
  grid.bottoms = {0, -10};
  grid.ibound = {"CONSTANT 1", "CONSTANT -1"};
  grid.layer_heads = {"CONSTANT 3", "CONSTANT -4"};
  grid.periods = {"1000 2 1 TR"};
  Model model(grid);
  const std::string layer = "CONSTANT 1\nCONSTANT 1\nCONSTANT 1E-5\n";
  model.package("LPF", "50 -888 0\n1 0\n0 0\n1 1\n0 0\n0 0\n" + layer + "CONSTANT 0.1\n" + layer);
  model.package("PCG", "50 20 1\n1e-6 1e-6 1 2 1 0 1\n");
  model.package("SUB", "0 0 1\n1\nCONSTANT -5\nCONSTANT 0\nCONSTANT 0\nCONSTANT 2\nCONSTANT 0\n");
  save_observations(model);
  model.package("HOB", "1 0 0 60 -77\n1\nwell 1 1 1 1 1000 0 0 2\n");
  model.name_file_line("DATA(BINARY) 61 hydrographs REPLACE");
  model.package("HYD", "1 61 -99\nBAS HD C 1 0.5 0.5 sand\nSUB CP C 1 0.5 0.5 clay\n");
  model.run_well();
  EXPECT_NEAR(model.heads()[0], 0, 1e-4);
  expect_simulated(model, {-77});
  EXPECT_THAT(model.listing(), HasSubstr("SUM OF SQUARED DIFFERENCE:    0.00000E+00"));
  const HydrographFile file = read_hydrographs(model);
  EXPECT_THAT(file.records.front(), ElementsAre(0, 3, 2));
  EXPECT_THAT(file.records.back(), ElementsAre(1000, -99, 2));
}

TEST(Hydrographs, WriteNothingWithoutPoints) {
  Model model = model_with("1 0 -99\n");
  model.run_well();
  EXPECT_EQ(model.read("hydrographs"), "");
  EXPECT_THAT(model.listing(), HasSubstr("NO HYDROGRAPHS FOR BAS PACKAGE"));
}

}  // namespace
