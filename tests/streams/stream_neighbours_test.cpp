#include "streams/gwf2sfr7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

/// The streams by themselves, over three inactive cells in a row whose tops fall from 10 to 9.
class Streams : public Workbench {
 protected:
  Streams() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NLAYS = grid.NROWS = 1;
    grid.NCOLS = 3;
    grid.SSFLAG.allocate(1);
    grid.SSFLAG(1) = 1;
    grid.BOTELEV.allocate(3, 1, Range(0, 1));
    grid.LAYBOTIDX.allocate(1);
    grid.LAYBOTIDX(1) = 1;
    for (int column = 1; column <= 3; ++column)
      grid.BOTELEV(column, 1, 0) = 10.5F - 0.5F * float(column);
    allocate_cells(grid);
    grid.FILEUNITS[SFR] = 20;
    create<BASDATA>(1).DELT = 10;
    create<PARAMDATA>(1);
  }
  ~Streams() override {
    release<SFRDATA>(1);
    release<PARAMDATA>(1);
    release<BASDATA>(1);
    release<GRIDDATA>(1);
  }

  SFRDATA& read(const std::string& file, const LakesForStreams& lakes = {}) {
    open(20, file);
    GWF2SFR7AR(1);
    GWF2SFR7RP(1, lakes, 1);
    return current<SFRDATA>();
  }
};

TEST_F(Streams, CanalsLieAsDeepBelowTheLandAsTheirEnds) {
  // Segment 2 begins 2 below the land, at 8, and ends 2.6 below it, at 6.4. The river, segment 3,
  // falls evenly over its 40.
  SFRDATA& sfr = read(
      "7 3 0 0 1 0 0 0\n1 1 1 1 1 10\n1 1 1 2 1 10\n1 1 2 2 2 10\n1 1 3 2 3 10\n1 1 1 3 1 10\n"
      "1 1 2 3 2 10\n1 1 3 3 3 20\n"
      "3 2 0\n1 0 0 0 5 0 0 0\n0 1 10 1 1\n0 1 9 1 1\n2 0 0 1 0 1 0 0 0\n0 1 8 1 1\n0 1 6.4 1 1\n"
      "3 0 0 0 5 0 0 0\n0 1 10 1 1\n0 1 9 1 1\n");
  const struct {
    double top, slope;
  } EXPECTED[] = {{10 - 2.1, 0.8 / 15}, {9.5 - 2.3, 1.4 / 20}, {9 - 2.5, 0.8 / 15},
                  {9.875, 1 / 40.0},    {9.625, 1 / 40.0},     {9.25, 1 / 40.0}};
  for (int r = 2; r <= 7; ++r) {
    EXPECT_NEAR(sfr.reach(r).top, EXPECTED[r - 2].top, 1E-6) << r;
    EXPECT_NEAR(sfr.reach(r).bottom, EXPECTED[r - 2].top - 1, 1E-6) << r;
    EXPECT_NEAR(sfr.reach(r).slope, EXPECTED[r - 2].slope, 1E-6) << r;
  }
}

/// Five segments: 1 and 2 leave lake 1 as specified, 3 as its stage tells; 3 and 4 run into lake 2,
/// and 5 diverts 4 from segment 4, which carries 10.
std::string between_lakes(const std::string& first, const std::string& second) {
  std::string file = "5 5 0 0 1 0 0 0\n";
  for (const char* s : {"1", "2", "3", "4", "5"}) file += std::string("1 1 1 ") + s + " 1 10\n";
  file += "5 1 0\n";
  const std::string rates = " 0 0 0", ends = "0 1 10 4\n0 1 9.9 4\n";
  const std::string fixed = "0 1 10 4 1\n0 1 9 4 1\n";
  return file + "1 0 0 -1 " + first + rates + "\n" + fixed + "2 0 0 -1 " + second + rates + "\n" +
         fixed + "3 1 -2 -1 0" + rates + " 0.05\n" + ends + "4 0 -2 0 10" + rates + "\n" + fixed +
         "5 0 0 4 0 4" + rates + "\n" + fixed;
}

TEST_F(Streams, ExchangeWaterWithLakes) {
  // The depth over the outlet, weighted, is 0.25 x 0 + 0.75 x 2 = 1.5; then
  // 4 / 0.05 x 1.5^(5/3) x sqrt(0.01) runs out.
  LakesForStreams lakes;
  lakes.THETA = 0.75;
  lakes.lakes = {{10, 12, 7}, {}};
  SFRDATA& sfr = read(between_lakes("5", "5"), lakes);
  GWF2SFR7FORM(1, 1, 1, lakes, 1);
  const double by_stage = 8 * std::pow(1.5, 5.0 / 3);
  EXPECT_EQ(sfr.segment(1).LKOUTSPEC, 5);
  EXPECT_EQ(sfr.segment(2).LKOUTSPEC, 2);  // what the first has left of 7
  EXPECT_NEAR(sfr.segment(3).LKOUTCALC, by_stage, 1E-5 * by_stage);
  EXPECT_NEAR(sfr.segment(3).SEGTOLAKE, by_stage, 1E-5 * by_stage);
  EXPECT_EQ(sfr.segment(4).SEGTOLAKE, 6);  // without what is diverted
  EXPECT_EQ(sfr.segment(5).source_flow, 10);

  // The outlet lies at 10. The slope of the curve is 5/3 flow / depth.
  EXPECT_EQ(lake_outflow(sfr, 3, 10).flow, 0);
  EXPECT_NEAR(lake_outflow(sfr, 3, 11.5).slope, by_stage / 0.9, 1E-5 * by_stage);

  // Later the lakes tell.
  sfr.segment(3).LKOUTCALC = 33;
  GWF2SFR7FORM(2, 1, 1, lakes, 1);
  EXPECT_EQ(sfr.segment(3).SEGTOLAKE, 33);
}

TEST_F(Streams, StopAtALakeThatIsNotThere) {
  LakesForStreams lakes;
  lakes.lakes.resize(2);
  for (const std::string lake : {"-3", "-2147483648"}) {  // the last has no positive number
    std::string file = between_lakes("5", "5");
    file.replace(file.find("-2"), 2, lake);
    expect_stop(file, "WHICH DOES NOT EXIST", [&] {
      GWF2SFR7AR(1);
      GWF2SFR7RP(1, lakes, 1);
    });
  }
}

TEST_F(Streams, TellGagesOfEachSubStepAndFarmsTheMeans) {
  // What the farms change applies until the next period, whatever the stages do.
  SFRDATA& sfr = read(
      "-1 1 0 0 1 0 0 0 0 1 4 1 0\n1 1 1 1 1 10\n1 1 0\n1 0 0 0 8 0 0 0\n"
      "0 1 10 4 1\n0 1 9 4 1\n");
  current<GRIDDATA>().SSFLAG(1) = 0;
  current<BASDATA>().TOTTIME = 10;
  sfr.segment(1).inflow = 6;
  sfr.reach(1).runoff = -2;
  std::vector<double> times;
  GWF2SFR7FORM(1, 1, 1, {}, 1);
  SFR7BD(
      1, 1, {},
      [&](double time, bool) {
        times.push_back(time);
        EXPECT_EQ(sfr.reach(1).now.outflow, 4);
      },
      1);
  EXPECT_EQ(times, (std::vector<double>{2.5, 5, 7.5, 10}));
  EXPECT_EQ(sfr.reach(1).mean.outflow, 4);
  EXPECT_EQ(sfr.segment(1).SEGQOUT, 4);
  EXPECT_EQ(sfr.segment(1).inflow, 6);
  EXPECT_EQ(sfr.segment(1).input.inflow, 8);
}

}  // namespace
