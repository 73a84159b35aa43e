// Gages: what stands in their files, from streams and lakes whose values are made up.

#include <sstream>

#include "lakes/gwf2gag7.hpp"
#include "lakes/gwf2lak7.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

using testing::HasSubstr;

/// Segment 2 has two reaches and diverts water from segment 1, which has one. There are two lakes.
class Gages : public Workbench {
 protected:
  // The three cells lie in one row, one for each reach. The units of SFR and LAK must not both be
  // 0, or the gages switch themselves off.
  Gages() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NLAYS = grid.NROWS = 1;
    grid.NCOLS = 3;
    grid.IBOUND.allocate(3, 1, 1);
    grid.FILEUNITS[GAGE] = 20;
    grid.FILEUNITS[SFR] = 21;
    grid.FILEUNITS[LAK] = 22;
    BASDATA& bas = create<BASDATA>(1);
    bas.DELT = 2;
    bas.TOTTIME = 10;
    fill_streams(create<SFRDATA>(1));
    fill_lakes(create<LAKDATA>(1));
  }
  // GAGEDATA goes too, though the constructor doesn't create it.
  ~Gages() override {
    release<GAGEDATA>(1);
    release<LAKDATA>(1);
    release<SFRDATA>(1);
    release<BASDATA>(1);
    release<GRIDDATA>(1);
  }

  // Nearly all values differ, so that a column taken from the wrong member shows.
  static void fill_streams(SFRDATA& sfr) {
    sfr.NSS = 2;
    sfr.NSTRM = 3;
    sfr.reaches.resize(3);
    sfr.segments.resize(2);
    sfr.segments[0].reaches = 1;
    Segment& canal = sfr.segments[1];
    // Reaches are counted from 1 through all segments: the second segment starts at reach 2 and
    // has two of them.
    canal.first_reach = canal.reaches = 2;
    canal.input.SEGSRC = 1;
    canal.input.IPRIOR = fraction_of_flow;
    // A quarter of the 80 at the end of segment 1 is 20, the greatest rate that the gage of a
    // diversion shows.
    canal.inflow = 0.25;
    canal.source_flow_at_end = 80;
    canal.diverted_flow_at_end = 20;
    for (int i = 0; i < 3; ++i) sfr.reaches[std::size_t(i)].cell = i + 1;
    Reach& reach = sfr.reaches[1];
    reach.top = 1;
    reach.thickness = 0.5;
    reach.uzf_runoff = 4;
    reach.head = 12;
    reach.recharge = 13;
    reach.storage_change = 14;
    reach.storage = 15;
    ReachFlows& now = reach.now;
    now.inflow_at_end = 20;
    now.outflow_at_end = 22;
    now.runoff = 3;
    now.precipitation = 2;
    now.evaporation = 1;
    now.leakage = 6;
    now.stage = 1.5;
    now.depth = 9;  // not shown where the depth is given
    now.width = 7;
    now.conductance = 5;
    now.head_difference = 0.25;
  }

  // The second lake is the one gaged. Its three stages and three volumes give the changes: 7 - 5 =
  // 2 and 70 - 50 = 20 in the step, 7 - 4 = 3 and 70 - 40 = 30 since the start.
  static void fill_lakes(LAKDATA& lak) {
    lak.NLAKES = 2;
    lak.lakes.resize(2);
    lak.faces.resize(1);
    Lake& lake = lak.lakes[1];
    lake.LKSTGINI = 4;
    lake.LKSTGOLD = 5;
    lake.LKSTGNEW = 7;
    lake.LKVOLINI = 40;
    lake.LKVOLSTEP = 50;
    lake.LKVOL = 70;
    lake.LKCONDSUM = 11;
    lake.RUNOFF = -0.5F;
    // The third rate, 3, appears in no expected line: the column of runoff has RUNOFF, -0.5, in
    // its place.
    lake.rates = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  }

  /// The file of a gage, given by its record but for the unit 30.
  std::string written_by(const std::string& record) {
    // The leading 1 is the number of gages. Unit 30 has to be open before the gages write to it.
    open(20, "1\n" + record + "\n");
    open(30, "");
    GWF2GAG7AR(1);
    GWF2GAG7RP(1);
    // Both routines run whatever the gage is on. Lines of streams bear the time given here, 8.5,
    // those of lakes TOTTIME, 10.
    SGWF2GAG7SFROUT(8.5, true, 1);
    SGWF2GAG7LAKOUT(1);
    std::string text = written(30);
    // Tests call this several times, so both units are freed for the next record.
    close_file(20);
    close_file(30);
    return text;
  }
};

/// A line of values as a gage writes them: a time and columns of this width.
std::string values(double time, int width, const std::vector<double>& columns) {
  // With seven decimals a number takes 15 characters at most, even with a sign and three digits of
  // exponent, so the widths of 15, 16 and 18 fit.
  char text[50];
  std::snprintf(text, sizeof text, "%18.7E", time);
  std::string line = text;
  for (const double value : columns) {
    std::snprintf(text, sizeof text, "%*.7E", width, value);
    line += text;
  }
  return line + "\n";
}

TEST_F(Gages, WriteWhatPassesAReach) {
  // The place is given as layer, row and column, so reach 1 of segment 2, in cell 2, is at 1, 1,
  // 2.
  const std::string place =
      " \"GAGE No.  1:  K,I,J Coord. =   1,  1,  2;  STREAM SEGMENT =   2;  REACH =   1 \"\n";
  const std::string time = "     \"DATA:   Time           Stage", flow = "            Flow",
                    channel = "           Depth           Width",
                    bed =
                        "           Cond.        "
                        "HeadDiff       Hyd.Grad.";
  // A record has segment, reach, unit and type. Type 0 shows the stage and the outflow at the end.
  EXPECT_EQ(written_by("2 1 30 0"), place + time + flow + "\"\n" + values(8.5, 16, {1.5, 22}));
  // Commas and a negative unit give the same file. The gradient is the head difference over the
  // thickness of the bed, 0.25 / 0.5 = 0.5.
  EXPECT_EQ(written_by("2,1,-30,2"),
            place + time + flow + bed + "\"\n" + values(8.5, 16, {1.5, 22, 5, 0.25, 0.5}));
  // The depth is stage less top of the bed, 1.5 - 1 = 0.5, and the flow at midpoint is the mean of
  // inflow and outflow, (20 + 22) / 2 = 21.
  EXPECT_EQ(written_by("2 1 30 1"),
            place + time + flow + channel +
                "        M-P Flow         Precip.              ET          Runoff\"\n" +
                values(8.5, 16, {1.5, 22, 0.5, 7, 21, 2, 1, 3}));
  EXPECT_EQ(written_by("2 1 30 5"),
            place +
                " \"STREAM SEGMENT   2 IS DIVERTED FROM SEGMENT   1 DIVERSION TYPE IS IPRIOR OF"
                "  -2 \"\n" +
                time + "       Max.-Rate   Rate-Diverted   Upstream-Flow \"\n" +
                values(8.5, 16, {1.5, 20, 20, 80}));
  // With a unit for UZF the runoff from the unsaturated zone, 4, gets its own column beside that
  // of the stream, 3.
  current<GRIDDATA>().FILEUNITS[UZF] = 23;
  EXPECT_EQ(written_by("2 1 30 4"),
            place + time + flow + channel +
                "         MP-Flow         Precip.              ET      SFR-Runoff      UZF-Runoff" +
                bed + " \"\n" + values(8.5, 16, {1.5, 22, 0.5, 7, 21, 2, 1, 3, 4, 5, 0.25, 0.5}));
}

TEST_F(Gages, WriteWhatPassesTheSoil) {
  // Here the depth is the reach's own 9, not the 0.5 from its stage and top.
  EXPECT_THAT(
      written_by("2 1 30 6"),
      HasSubstr("     \"DATA:   Time           Stage           Depth         GW-Head         "
                "MP-Flow     Stream-Loss        GW-Rech.  Chnge-UZ-Stor.   Vol.-UZ-Stor.\"\n" +
                values(8.5, 16, {1.5, 9, 12, 21, 6, 13, 14, 15})));
  EXPECT_THAT(written_by("2 1 30 7"),
              HasSubstr("     \"DATA:   Time           Depth       Width-Ave.-Water-Content     "
                        "Cell-1-Water-Content\"\n" +
                        values(8.5, 16, {})));
}

// Beneath a bed that ends at 32 lie two columns of soil, 100 and 300 wide. Water fills a fifth of
// the first one's uppermost 5. Where there is no soil above a water table, the lines have zeros.
TEST_F(Gages, WriteTwentyLinesAboutAnySoil) {
  // A view of the grid's own array: what the loop sets through it is what the gage reads.
  View3<int> IBOUND = current<GRIDDATA>().IBOUND;
  SFRDATA& sfr = current<SFRDATA>();
  sfr.soils.resize(3);
  sfr.soils[1].residual = 0.1;
  Reach& reach = sfr.reaches[1];
  reach.aquifer_cell = 2;
  reach.bottom = 32;
  const std::vector<SoilColumn> soil = {{100, {{5, 0.2, 0, 0}}}, {300, {}}};
  const struct {
    int status;
    double head;
    std::vector<SoilColumn> columns;
    bool has_profile;
  } CASES[] = {
      {1, 12, soil, true}, {1, 32, soil, false}, {0, -999, soil, false}, {1, 12, {}, false}};
  // Soil needs an active cell, a head below the bed's bottom and columns. Each later case breaks
  // one of these: the head is at 32, the cell is inactive, or there are no columns.
  for (const auto& c : CASES) {
    IBOUND(2, 1, 1) = c.status;
    reach.head = c.head;
    sfr.soils[1].columns = c.columns;
    std::string profile = values(8.5, 16, {});
    for (int depth = 1; depth <= 20; ++depth) {
      // The soil from 32 down to a head of 12 makes 20 lines, one for each unit of depth. Down to
      // 5 the first column holds 0.1 + 0.2 = 0.3. It has 100 of the width of 400, so the average
      // is 0.1 + 0.2 / 4 = 0.15.
      const double wet = depth <= 5 ? 0.2 : 0;
      char line[100];
      std::snprintf(line, sizeof line, "%34.7E%31.7E%25.7E\n", c.has_profile ? depth : 0.0,
                    c.has_profile ? 0.1 + wet / 4 : 0, c.has_profile ? 0.1 + wet : 0);
      profile += line;
    }
    // The heading comes first, hence only the end is compared.
    EXPECT_THAT(written_by("2 1 30 7"), testing::EndsWith(profile)) << c.status << " " << c.head;
  }
}

// Precipitation, evaporation, surface water, withdrawal and influx are volumes of the step of 2.
TEST_F(Gages, WriteWhatPassesALake) {
  const std::string lake = " \"GAGE No.  1:  Lake No. =   2 \"\n",
                    time = "     \"DATA:   Time       Stage(H)         Volume",
                    changes = "       Del-H-TS       Del-V-TS      Del-H-Cum      Del-V-Cum \"\n";
  // The stage is a plain decimal number among the exponents: 6 blanks and its 9 characters fill a
  // column of 15, put in after the 18 of the time.
  const auto line = [](double when, const char* stage, const std::vector<double>& more) {
    const std::string text = values(when, 15, more);
    return text.substr(0, 18) + "      " + stage + text.substr(18);
  };
  // A negative first number means a lake, here lake 2. With a positive unit the type after it
  // changes nothing: stage and volume are all that is written.
  EXPECT_EQ(written_by("-2 30 3"),
            lake + time + " \"\n" + line(0, "4.0000000", {70}) + line(10, "7.0000000", {70}));
  EXPECT_EQ(written_by("-2 -30 2"), lake + time + changes + line(0, "4.0000000", {70, 0, 0, 0, 0}) +
                                        line(10, "7.0000000", {70, 2, 20, 3, 30}));
  current<GRIDDATA>().FILEUNITS[UZF] = 23;
  // The step of 2 doubles the rates 1, 2, 7, 8, 9 and 10. Runoff and the exchange with ground
  // water, 5 and 6, stay as they are.
  EXPECT_EQ(written_by("-2 -30 3"),
            lake + time +
                "        Precip.          Evap.     LAK-Runoff     UZF-Runoff       GW-Inflw      "
                "GW-Outflw       SW-Inflw      SW-Outflw     Withdrawal     Lake-Inflx     "
                "Total-Cond" +
                changes + line(0, "4.0000000", {70, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}) +
                line(10, "7.0000000", {70, 2, 4, -0.5, 4, 5, 6, 14, 16, 18, 20, 11, 2, 20, 3, 30}));
}

TEST_F(Gages, TellWhatTheyCannotGage) {
  const struct {
    const char *record, *in_listing, *in_file;
  } CASES[] = {
      {"2 3 30 0", "GAGE   1 NOT LOCATED ON ACTIVE STREAM REACH", ""},
      {"3 1 30 0", "GAGE   1 NOT LOCATED ON ACTIVE STREAM REACH", ""},
      {"-3 30", "GAGE   1 NOT LOCATED ON ACTIVE LAKE", ""},
      {"1 1 30 5", "Stream Gages:", "GAGE   1 ON STREAM SEGMENT   1 NOT A DIVERSION AS THERE IS"},
      {"2 2 30 5", "Stream Gages:", "REACH NO.   2 IS NOT LOCATED ON FIRST REACH OF A DIVERSION"},
      {"2 1 30 8", "Stream Gages:", "REACH =   1 \"\n"}};
  for (const auto& c : CASES) {
    const std::string text = written_by(c.record);
    EXPECT_THAT(text, HasSubstr(c.in_file)) << c.record;
    // Every text contains an empty one, so the check above says nothing for gages without a place.
    // This one asks that their file be empty.
    EXPECT_EQ(text.empty(), *c.in_file == '\0') << c.record;
    EXPECT_THAT(listing_text(), HasSubstr(c.in_listing)) << c.record;
  }
  // A segment number of 0 ends the run while the record is being read.
  expect_stop("1\n0 1 30 0\n", "Expected non-zero value for segment no.", [] { GWF2GAG7AR(1); });
}

TEST_F(Gages, SwitchThemselvesOffWithoutAnythingToGage) {
  GRIDDATA& grid = current<GRIDDATA>();
  open(20, "0\n");
  GWF2GAG7AR(1);
  EXPECT_EQ(grid.FILEUNITS[GAGE], 0);
  // The first call has set the unit to 0. It must be restored, or the second check would hold
  // without the call doing anything.
  grid.FILEUNITS[GAGE] = 20;
  grid.FILEUNITS[SFR] = grid.FILEUNITS[LAK] = 0;
  GWF2GAG7AR(1);
  EXPECT_EQ(grid.FILEUNITS[GAGE], 0);
}

// Water of 8 runs over a tight bed; the transient step of 4 has four routing sub-steps.
TEST(GageModel, WritesEachRoutingSubStep) {
  ModelGrid grid;
  grid.columns = 2;
  grid.ibound = {"INTERNAL 1 (FREE) 0\n1 -1"};
  grid.periods = {"1 1 1 SS", "4 1 1 TR"};
  Model model(grid);
  model.package("LPF", "0 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1e-5\n");
  model.package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
  model.name_file_line("DATA 60 reach.gage REPLACE");
  model.package("SFR",
                "-1 1 0 0 1 0 0 0 0 1 4 1 1e-4\n1 1 1 1 1 50\n1 1 0\n1 1 0 0 8 0 0 0 0.03\n"
                "0 1 10.2 2\n0 1 9.8 2\n-1 0 0\n");
  model.package("GAGE", "1\n1 1 60 0\n");
  model.run_well();
  std::istringstream lines(model.read("reach.gage"));
  std::string line;
  // Two lines of heading, the place and the names of the columns, precede the numbers.
  std::getline(lines, line);
  std::getline(lines, line);
  std::vector<double> times, flows;
  for (double time, stage, flow; lines >> time >> stage >> flow;) {
    times.push_back(time);
    flows.push_back(flow);
  }
  // The steady step of 1 gives one line. The step of 4 gives four, one after each sub-step of 1.
  EXPECT_THAT(times, testing::ElementsAre(1, 2, 3, 4, 5));
  EXPECT_THAT(flows, testing::Each(testing::DoubleNear(8, 1e-5)));
}

}  // namespace
