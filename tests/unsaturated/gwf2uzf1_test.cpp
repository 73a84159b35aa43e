// The stages of the package, called directly in a grid of three columns and three layers.

#include "unsaturated/gwf2uzf1.hpp"

#include <algorithm>

#include "streams/gwf2sfr7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"
#include "utilities/griddata.hpp"

namespace {

using testing::HasSubstr;

/// Layers from 10 to 0 to -10 to -20, in columns of 10 x 10.
class UzfStages : public Workbench {
 protected:
  UzfStages() {
    ModelGrid grid;
    grid.layers = grid.columns = 3;
    grid.delr = grid.delc = 10;
    grid.top = 10;
    grid.bottoms = {0, -10, -20};
    grid.periods.assign(2, "1 1 1 SS");
    create_grid(grid).FILEUNITS[UZF] = 20;
    BASDATA& bas = current<BASDATA>();
    bas.DELT = 2;
    bas.TOTTIME = 2;
  }
  ~UzfStages() override {
    release<UZFDATA>(1);
    release<SFRDATA>(1);
    release<LAKDATA>(1);
  }

  void start(const std::string& input) {
    open(20, input);
    GWF2UZF1AR(1);
    GWF2UZF1RP(1, 1);
  }
  static void set_heads(double head) {
    View3<double> HNEW = current<GRIDDATA>().HNEW;
    std::fill(HNEW.begin(), HNEW.end(), head);
  }
};

constexpr const char* SOIL = "CONSTANT 0.1\nCONSTANT 3.5\nCONSTANT 0.3\n";

// Land surface is at 9.75. With the table at 10.25 all rain runs off, and with it
// 0.1 / 5 x 0.5 x 100 = 1 of ground water from each column. Rain ends, and so does the runoff.
TEST_F(UzfStages, SendRunoffToStreamsAndLakes) {
  SFRDATA& sfr = create<SFRDATA>(1);
  sfr.NSS = 2;
  sfr.segments.resize(2);
  sfr.segments[0].length = 400;
  sfr.segments[1].reaches = 2;
  for (const auto& [segment, length] : {std::pair{1, 100.0}, {1, 300.0}, {2, 0.0}, {2, 0.0}}) {
    sfr.reaches.emplace_back();
    sfr.reaches.back().segment = segment;
    sfr.reaches.back().length = length;
  }
  LAKDATA& lak = create<LAKDATA>(1);
  lak.NLAKES = 1;
  lak.lakes.resize(1);
  lak.LKARR.allocate(3, 1, 3);
  lak.LKRUNUZF.allocate(1);
  current<GRIDDATA>().FILEUNITS[SFR] = current<GRIDDATA>().FILEUNITS[LAK] = 21;
  const auto destinations = [](const char* three) {
    return "1 1 1 0 0 0 1 20 0 0.5\nCONSTANT 1\nINTERNAL 1 (FREE) -1\n" + std::string(three) +
           "\n" + SOIL + "0\nINTERNAL 1 (FREE) -1\n0.02 0.04 0.15\n0\nCONSTANT 0\n";
  };
  const auto uzf_runoff = [&sfr] {
    std::vector<double> runoff;
    for (const Reach& reach : sfr.reaches) runoff.push_back(reach.uzf_runoff);
    return runoff;
  };
  const struct {
    const char* destinations;
    std::vector<double> streams;
    double lake;
  } CASES[] = {{"1 -1 1", {0.25 * 19, 0.75 * 19, 0, 0}, 5},
               {"-1 -1 2", {0, 0, 8, 8}, 3 + 5},
               {"3 -2 0", {0, 0, 0, 0}, 0}};  // there is no such segment or lake
  for (const auto& c : CASES) {
    start(destinations(c.destinations));
    set_heads(10.25);
    GWF2UZF1FORM(1, 1);
    EXPECT_THAT(uzf_runoff(), testing::Pointwise(testing::DoubleNear(1E-5), c.streams));
    EXPECT_NEAR(lak.LKRUNUZF(1), c.lake, 1E-5);
    EXPECT_NEAR(current<UZFDATA>().UZFRUNTOT, 3 + 5 + 16, 1E-5);
    GWF2UZF1RP(2, 1);
    set_heads(0);
    GWF2UZF1FORM(2, 1);
    EXPECT_THAT(uzf_runoff(), testing::Each(0));
    EXPECT_EQ(lak.LKRUNUZF(1), 0);
  }
}

// A lake lies in layer 1 of the middle column. While it holds water its seepage soaks in, up to the
// lakebed, and no rain, also when the cell beneath it has fallen dry. Ground water that stands over
// the bed of an empty lake keeps the rain off, too. What a lake loses in the step in which it
// leaves soaks in beside the rain.
TEST_F(UzfStages, TakeSeepageFromLakes) {
  LAKDATA& lak = create<LAKDATA>(1);
  lak.NLAKES = 1;
  lak.lakes.resize(1);
  lak.LKARR.allocate(3, 1, 3);
  lak.LKARR(2, 1, 1) = 1;
  current<GRIDDATA>().FILEUNITS[LAK] = 21;
  current<GRIDDATA>().IBOUND(2, 1, 1) = 0;
  start("3 1 0 0 0 0 10 20 0 0.5\nINTERNAL 1 (FREE) -1\n1 2 1\n" + std::string(SOIL) +
        "0\nCONSTANT 0.3\n");
  const struct {
    double stage;
    float seepage;
    double head, recharge;
  } cases[] = {{-1, 0, -3, 10}, {5, 0.03F, -3, 3},  {5, 0.03F, -0.1, 3}, {5, 0.03F, 0.1, 0},
               {5, 0, -3, 0},   {5, 0.03F, -13, 3}, {-1, 0, 0.1, 0}};
  for (const auto& c : cases) {
    current<GRIDDATA>().IBOUND(2, 1, 2) = c.head > -10 ? 1 : 0;
    lak.lakes[0].LKSTGNEW = c.stage;
    columns_for_lakes(1).LAKESEEP(2, 1) = c.seepage;
    set_heads(c.head);
    GWF2UZF1BUDG(1, 1, 1);
    EXPECT_NEAR(current<UZFDATA>().columns[1].flows.recharge, c.recharge, 1E-5)
        << "stage " << c.stage << ", head " << c.head;
    EXPECT_NEAR(current<UZFDATA>().columns[0].flows.recharge, 10, 1E-5);
  }
  lak.lakes[0].LKSTGNEW = -1;
  current<UZFDATA>().UZFINFIL(2, 1) = 0.02F;
  columns_for_lakes(1).LAKESEEP(2, 1) = 0.03F;
  set_heads(-3);
  GWF2UZF1BUDG(1, 1, 1);
  EXPECT_NEAR(current<UZFDATA>().columns[1].flows.recharge, 5, 1E-5);
  lak.LKARR(2, 1, 1) = 0;  // a new period has no lake here
  GWF2UZF1BUDG(1, 1, 1);
  EXPECT_NEAR(current<UZFDATA>().columns[1].flows.recharge, 2, 1E-5);
}

// What is left of a day beside whole ones makes them longer.
TEST_F(UzfStages, CountTheDaysOfRoots) {
  start("1 1 0 1 0 0 10 20 0 0.5\nCONSTANT 1\n" + std::string(SOIL) +
        "0\nCONSTANT 0\n0\nCONSTANT 0\n0\nCONSTANT 1\n0\nCONSTANT 0\n");
  for (const auto& [unit, day] :
       {std::pair{1, 86400.0}, {2, 1440.0}, {3, 24.0}, {4, 1.0}, {5, 1 / 365.0}}) {
    current<GRIDDATA>().ITIMEUNIT = unit;
    for (int days = 1; days <= 31; ++days)
      for (const double more : {0.0, 0.9}) {
        current<BASDATA>().DELT = float((days + more) * day);
        GWF2UZF1FORM(1, 1);
        EXPECT_EQ(current<UZFDATA>().step.parts, days) << "time unit " << unit;
      }
  }
}

TEST_F(UzfStages, WriteGages) {
  for (const int unit : {40, 41, 42, 43}) open(unit, "");
  start(
      "1 1 0 0 0 0 10 20 7 0.5\nINTERNAL 1 (FREE) -1\n1 0 1\n"
      "CONSTANT 0.125\nCONSTANT 4\nCONSTANT 0.25\n"
      "1 2 45 3\n"  // has no profile, and leaves its number to the next one
      "1 1 40 1\n1 3 41 2\n1 1 42 3\n-43\n0 1 44 1\n1 2 44 2\n0\nCONSTANT 0.0078125\n");
  EXPECT_THAT(listing_text(), HasSubstr("Removing gage 1"));
  EXPECT_THAT(listing_text(), HasSubstr("ROW NUMBER       0 FOR RECORD       5"));
  EXPECT_THAT(listing_text(), HasSubstr("RECORD       6 IS NOT IN ACTIVE AREA"));
  set_heads(-0.25);
  for (const int step : {1, 2}) GWF2UZF1BUDG(step, 1, 1);
  const auto last_line = [&](int unit) {
    const std::string text = written(unit);
    return text.substr(text.rfind('\n', text.size() - 2) + 1);
  };
  // 0.78125 a day for two steps of two days, which fill the soil to 0.25 x (1 / 16)^(1 / 4).
  EXPECT_EQ(last_line(40),
            "             1    2.0000000E+00 -2.5000000E-01  1.0000000E+01  3.1250000E+00"
            "  3.1250000E+00  3.1250000E+00  1.2500000E+02  0.0000000E+00  0.0000000E+00 \n");
  EXPECT_THAT(written(40), HasSubstr("ZONE: GAGE    1 ROW, COLUMN    1,   1 INITIAL LAYER"));
  EXPECT_THAT(last_line(41), HasSubstr(" 7.8125000E-01  7.8125000E-01  7.8125000E-01  0.0"));
  EXPECT_EQ(last_line(42), std::string(62, ' ') + " 1.0000000E+01  1.2500000E-01 \n");
  EXPECT_THAT(last_line(43), HasSubstr("   1.5625000E+00   0.0000000E+00   1.5625000E+00"));
  const std::string profile = written(42);
  EXPECT_EQ(std::count(profile.begin(), profile.end(), '\n'), 3 + 2 * 40);
}

TEST_F(UzfStages, MendOrRefuseTheirInput) {
  start(
      "1 1 0 1 0 0 -10 5 0 0\nCONSTANT 1\nINTERNAL 1 (FREE) -1\n0 0.1 0.1\n"
      "INTERNAL 1 (FREE) -1\n3 0.35 0\nINTERNAL 1 (FREE) -1\n0.3 0.3 0\n"
      "0\nCONSTANT -1\n0\nCONSTANT -1\n0\nCONSTANT 0\n0\nCONSTANT 0\n");
  for (const char* remark :
       {"SETTING NTRAIL TO A POSITIVE VALUE", "RESETTING THE NUMBER OF WAVE SETS TO BE 20",
        "SATURATED VERTICAL K FOR CELL AT ROW     1, COL.     1 IS LESS",
        "BROOKS-COREY EPSILON IS LESS THAN ONE AT ROW     1, COL.     2",
        "SATURATED WATER CONTENT FOR CELL AT ROW     1, COL.     3 IS LESS",
        "BROOKS-COREY EPSILON FOR CELL AT ROW     1, COL.     3 IS LESS",
        "INFILTRATION RATE FOR CELL AT ROW     1, COLUMN     2 IS LESS",
        "ROOTING DEPTH FOR CELL AT ROW     1, COLUMN     2 IS LESS"})
    EXPECT_THAT(listing_text(), HasSubstr(remark));
  EXPECT_EQ(current<UZFDATA>().SURFDEPTH, 1);
  ASSERT_EQ(current<UZFDATA>().columns.size(), 1U);
  EXPECT_EQ(current<UZFDATA>().columns[0].soil.exponent, 1);

  GRIDDATA& grid = current<GRIDDATA>();
  for (const char* unusable : {"1 3 0 0 0 0 10 20 0 1\n", "1 1 0 0 0 0 0 20 0 1\n"}) {
    grid.FILEUNITS[UZF] = 20;
    open(20, unusable);
    GWF2UZF1AR(1);
    EXPECT_FALSE(grid.active(UZF)) << unusable;
    grid.FILEUNITS[UZF] = 20;
  }
  const auto read_all = [] { GWF2UZF1AR(1); };
  expect_stop("4 1 0 0 0 0 10 20 0 1\nCONSTANT 1\n", "(NUZTOP =     4)", read_all);
  expect_stop("3 1 0 0 0 0 10 20 0 1\nCONSTANT 4\n", "INVALID LAYER NUMBER IN IUZFAREA", read_all);
  expect_stop("1 0 0 0 0 0 0 1\nCONSTANT 1\n", "NEEDS A FLOW PACKAGE", read_all);
  grid.FILEUNITS[BCF6] = 21;
  expect_stop("1 -1 0 0 0 0 0 1\nCONSTANT 1\n", "GIVE IT IN THE UZF FILE", read_all);
}

}  // namespace
