// What the farm file tells, in every form that it may take.

#include <cmath>
#include <sstream>

#include "boundaries/gwf2mnw17.hpp"
#include "farm_file.hpp"
#include "utilities/file_types.hpp"

namespace {

using testing::HasSubstr;

// Cases name passages of the standard file by their exact text, blanks included, so an edit of
// that file in the base class has to be followed here.
class FarmInput : public FarmFile {};

/// All that a run needs to know of the farm.
std::string described(const ZORDATA& zor) {
  // Twelve digits show real differences but hide rounding in the last bits: 6 x 0.1 is not quite
  // 0.6 in binary, yet both must print alike where two forms of input are compared.
  std::ostringstream text;
  text.precision(12);
  // Cells print their column before their row, so 31 is column 3 of row 1. The cell in column 1 of
  // row 2 belongs to no farm and does not appear.
  for (const FarmCell& c : zor.cells)
    text << c.column << c.row << " crop " << c.crop << " soil " << c.soil << " roots "
         << c.root_depth << " use " << c.use << ' ' << c.transpiration << ' ' << c.evaporation
         << " rain " << c.rain << ' ' << c.rain_transpired << ' ' << c.rain_evaporated << '\n';
  // The flag behind a crop's use works the other way round: 0 in the file prints as irrigated 1,
  // and 1 as irrigated 0.
  for (const Crop& c : zor.crops)
    text << "irrigated " << c.is_irrigated() << " runoff " << c.rain_runoff << ' '
         << c.irrigation_runoff << ' ' << c.irrigation_evaporated << '\n';
  for (const Farm& farm : zor.farms)
    text << "efficiency " << farm.efficiency(1) << ' ' << farm.efficiency(2) << " capacity "
         << farm.QMAXF << '\n';
  for (const FarmWell& w : zor.wells)
    text << "well " << w.cell.layer << w.cell.row << w.cell.column << ' ' << w.id << '\n';
  return text.str();
}

// Of a flux of 0.5 a cell of 200 uses 100, of which 60 transpire. Rain is 70: 42 for the roots, and
// 21 evaporate. Crop 2 uses 80, of which 64 transpire, and has 56 and 7 of the rain.
TEST_F(FarmInput, GivesCropsTheirUseAndRain) {
  // In the variant at the end 0.7 of the rain would evaporate, 49 of 70. The roots take 42 first,
  // so no more than 28 can.
  EXPECT_EQ(described(read(text())),
            "11 crop 1 soil 1 roots 0.5 use 100 60 40 rain 70 42 21\n"
            "21 crop 1 soil 1 roots 0.5 use 100 60 40 rain 70 42 21\n"
            "31 crop 2 soil 1 roots 0.8 use 80 64 16 rain 70 56 7\n"
            "22 crop 2 soil 1 roots 0.8 use 80 64 16 rain 70 56 7\n"
            "32 crop -1 soil 1 roots 0.001 use 0 0 0 rain 70 0 0\n"
            "irrigated 1 runoff 0.2 0.3 0.1\n"
            "irrigated 0 runoff 0.4 0.3 0.1\n"
            "efficiency 0.7 0.5 capacity 100\n"
            "well 123 7\n");
  // Of the rest of the rain, 28 evaporate at most.
  EXPECT_DOUBLE_EQ(read(text({{"1 0.6 0.3 0.1", "1 0.6 0.7 0.1"}})).cells[0].rain_evaporated, 28);
}

TEST_F(FarmInput, SaysTheSameInManyForms) {
  // The factor of 0.1 applies to the shares but not to the crop's number: 6, 3 and 1 become 0.6,
  // 0.3 and 0.1, while crop 1 stays crop 1.
  folder_.write("shares", "SFAC 0.1\n1 6 3 1\n2 8 1 1\n");
  // One factor for each field of a record. With 1 6 30 .1 they give 6 x 0.1, 30 x 0.01 and 0.1 x
  // 1, again 0.6, 0.3 and 0.1. The 9 would spoil the crop's number if that field were scaled.
  folder_.write("factors", "1 9\n2 .1\n3 .01\n4 1\n");
  // Both strings are passages of the standard file that cases replace. The crop use also serves as
  // the content of unit 31.
  const std::string shares = "1 0.6 0.3 0.1\n2 0.8 0.1 0.1\n", use = "1 .5 0\n2 .4 1\n";
  const std::string header(HEADER);
  const std::string blocks =
      "flag_blocks\n2 1 2 1 left over\n1 2 2 1 1 1\n0 0 0\n2\n0 0 0 0 0 0\n0 0 0 0\n\nCBC\n";
  // The depth of 0.8 must not reach crop 1. With daily rain alone the root depths still come from
  // their own records, where crop 1 has 0.5.
  const std::string growth = "CONSTANT 0 0 0 1 0 0 0 0.8 0.8 0 0\n";
  // The numbers differ from form to form but come to the same. As parts of a reference flux of 2,
  // 0.25 and 0.2 give uses of 0.5 and 0.4. The daily crops get there with coefficients of 5 and 4
  // on a flux of 0.1.
  const struct {
    const char* what;
    Changes changes;
  } CASES[] = {
      {"blocks", {{header, "# a remark\n" + blocks}}},
      {"names and options",
       {{header, "2 1 2 1 1 2 2 1 1 1 0 0 0 2 0 0 0 0 0 0 0 0 0 0 CBC AUX A " +
                     std::string(200, ' ') + "AUX B NOPRINT\n"},
        {"7 1 100", "7 1 100 1 1"}}},
      {"internal", {{shares, "INTERNAL\n" + shares}, {"1\n1 2 3 7", "1\ninternal\n1 2 3 7"}}},
      {"a file with a factor", {{shares, "OPEN/CLOSE " + folder_.path("shares") + "\n"}}},
      {"a list of factors",
       {{shares, "SFAC OPEN/CLOSE " + folder_.path("factors") + "\n1 6 30 .1\n2 8 10 .1\n"}}},
      {"another unit", {{use, "EXTERNAL 31\n"}}},
      {"one record for all",
       {{"1 0.7 0.5\n", "CONSTANT 0.7 0.5\n"}, {"1 0.2\n", "CONSTANT 0.2\n"}}},
      {"by period",
       {{"1 2 2 1 1 1  0 0", "2 2 2 2 2 2  0 -1"},
        {"1 0.7 0.5\n", ""},
        {"INTERNAL 1 (FREE) -1\n1 1 2\n0 2 -1\n1 0.5\n2 0.8\n" + shares + "1 0.2 0.3\n2 0.4 0.3\n",
         ""},
        {use, "1 0.7 0.5\nINTERNAL 1 (FREE) -1\n1 1 2\n0 2 -1\n1 0.5\n2 0.8\n" + use + shares +
                  "1 0.2 0.3\n2 0.4 0.3\n"}}},
      {"part of a reference flux, with land that is no fallow farm",
       {{"1 2 2 1 1 1", "1 -1 2 1 1 1"},
        {use, "1 .25 0\n2 .2 1\nINTERNAL 1 (FREE) -1\n2 2 2\n2 2 0\n"}}},
      {"use and a reference flux", {{"1 2 2 1 1 1", "1 1 2 1 1 1"}, {use, use + "CONSTANT 0\n"}}},
      {"daily rain",
       {{"1 2 2 1 1 1", "1 2 3 1 1 1"},
        {"2 0.4 0.3\n", "2 0.4 0.3\n" + growth + "CONSTANT 20 10 .35 9\n"},
        {"CONSTANT .35\n", ""}}},
      {"daily crops",
       {{"1 2 2 1 1 1", "3 3 2 1 1 1"},
        {"1 0.5\n2 0.8\n", ""},
        {"2 0.4 0.3\n",
         "2 0.4 0.3\n1 0 0 0 5 0 0 0 .5 .5 0 0\n2 0 0 0 4 0 0 0 .8 .8 0 1\nCONSTANT 1 0 0 .1\n"},
        {use, ""}}},
  };
  // The plain file is the measure here. That its own numbers are right is checked by the test
  // above, against written values.
  const std::string expected = described(read(text()));
  for (const auto& c : CASES) {
    // Opened anew before each case, so that the one with EXTERNAL 31 finds the crop use there from
    // its first line on.
    open(31, use);
    std::string found = described(read(text(c.changes)));
    // Only daily crops bring a reference flux, from which fallow land evaporates: 0.1 x 200.
    if (c.what == std::string("daily crops")) {
      // The cell is checked first and then set back to what the other forms give, so that one
      // comparison serves all cases.
      const std::string fallow = "use 20 0 20 rain 70 0 20";
      ASSERT_THAT(found, HasSubstr(fallow));
      found.replace(found.find(fallow), fallow.size(), "use 0 0 0 rain 70 0 0");
    }
    EXPECT_EQ(found, expected) << c.what;
  }
}

// The surface climbs by 20 and by 5 over columns of 10, and not along them. No more than all of a
// loss runs off.
TEST_F(FarmInput, TakesRunoffFromTheSlope) {
  // The slope takes the place of the runoff records, so the 0 among the timing flags and the
  // removal of those records belong together. Both rows have the same heights, which leaves no
  // slope between them.
  const ZORDATA& zor = read(text({{"1 2 2 1 1 1", "1 2 2 1 0 1"},
                                  {"CONSTANT 5\n", "INTERNAL 1 (FREE) -1\n0 20 25\n0 20 25\n"},
                                  {"1 0.2 0.3\n2 0.4 0.3\n", ""}}));
  // In column 3 the climb is 5 / 10 = 0.5. In column 1 it would be 20 / 10 = 2, which is held to
  // 1.
  for (const FarmCell& cell : zor.cells) EXPECT_DOUBLE_EQ(cell.slope, cell.column == 3 ? 0.5 : 1);
}

TEST_F(FarmInput, KnowsSoilsByNameOrByCoefficients) {
  // The crop flag of 1 calls for soil coefficients and for one more record behind those of runoff,
  // so the three changes go together. The soil is returned as a copy and does not depend on a
  // later read.
  const auto soil = [&](const std::string& record) {
    return read(text({{"0 0 0  2", "0 0 0  1"},
                      {"1 0.2\n", record + "\n"},
                      {"2 0.4 0.3\n", "2 0.4 0.3\nCONSTANT -.1 -.2 -50 -80\n"}}))
        .soils[1];
  };
  EXPECT_EQ(soil("1 .2 silt").coefficients[2], 2.852);
  // The factor doubles the fringe from 0.2 to 0.4 beside a soil name, and names match in any case
  // of letters.
  EXPECT_EQ(soil("SFAC 2\n1 .2 SiltyClay").capillary_fringe, 0.4);
  // Commas, blanks and plus signs may be mixed. Five numbers make a soil of its own, and the name
  // behind them changes nothing.
  const FarmSoil own = soil("1 , +.2 ,1 -2 +3 .4 5 LOAM");
  EXPECT_EQ(own.capillary_fringe, 0.2);
  EXPECT_EQ(own.coefficients, (std::array<double, 5>{1, -2, 3, 0.4, 5}));
}

// Crops 3 and 1 have their own efficiency; a 0 gives crop 2 that of crop 1.
TEST_F(FarmInput, TakesTheFirstEfficiencyForAZero) {
  // With three crops, a table of two records would leave crop 3 without one. The CONSTANT records
  // serve all three.
  const ZORDATA& zor = read(text({{"2 1 2 1  ", "2 1 3 1  "},
                                  {"1 0.7 0.5\n", "1 0.7 0 0.9\n"},
                                  {"1 0.5\n2 0.8\n", "CONSTANT 1\n"},
                                  {"1 0.6 0.3 0.1\n2 0.8 0.1 0.1\n", "CONSTANT 1 0 0\n"},
                                  {"1 0.2 0.3\n2 0.4 0.3\n", "CONSTANT 0 0\n"},
                                  {"1 .5 0\n2 .4 1\n", "CONSTANT 1 0\n"}}));
  EXPECT_EQ(zor.farms[0].OFE, (std::vector<double>{0.7, 0.7, 0.9}));
}

// 100 in a period of 10 is a rate of 10. Type 3 takes rank 1 from type 1; type 2 is not delivered.
TEST_F(FarmInput, RanksDeliveries) {
  // Behind the farm's number stand three values for each type: volume, rank and use. Type 1 has 70
  // at rank 1, type 2 has 50 at rank 0, and type 3 has 100 at rank 1 with use -1.
  const ZORDATA& zor = read(text({{"0 0 0 0 0 0  ", "1 3 0 0 0 0 0  "},
                                  {"CONSTANT .35\n", "CONSTANT .35\n1 70 1 0 50 0 1 100 1 -1\n"}}));
  const std::vector<Delivery>& deliveries = zor.farms[0].deliveries;
  // Deliveries stand by rank, with rank 1 at index 0. There are as many as types, so a rank that
  // no type holds has a rate of 0, as the second does here.
  ASSERT_EQ(deliveries.size(), 3U);
  EXPECT_EQ(deliveries[0].rate, 10);
  EXPECT_EQ(deliveries[0].use, -1);
  EXPECT_EQ(deliveries[1].rate, 0);
}

TEST_F(FarmInput, ActivatesWellsOfParameters) {
  // The parameter's value of 2.5 multiplies the capacities of its wells: in WET 100 becomes 250
  // and 40 becomes 100. In DRY the factor of 0.1 applies too, which gives 25 and 10, but it leaves
  // the auxiliary 7 as it is.
  const std::string parameters =
      "P1 QMAX 2.5 2 INSTANCES 2\nWET\n1 1 1 4 1 100 1 1\n1 1 2 5 1 40 0 1\n"
      "DRY\nSFAC 0.1\n1 1 1 4 1 100 7 1\n1 1 2 5 9 40 0 1\n";
  // The sizes have to allow for the wells of parameters: at most three are active, one listed and
  // two of the parameter, and its two instances of two wells fill the 4 records. In period 2 the
  // -1 keeps the listed well.
  ZORDATA& zor = read(
      text({{HEADER,
             "PARAMETER 1 4\n3 1 2 1 1 2 2 1 1 1 0 0 0 2 0 0 0 0 0 0 0 0 0 0 AUX qmaxreset "
             "AUX IFACE\n" +
                 parameters},
            {"1\n1 2 3 7 1 100\n", "1 1\n1 2 3 7 1 100 1.7 1\np1 wet\n"},
            {"CONSTANT .35\n", "CONSTANT .35\n-1 1\nP1 dry\n1 .5 0\n2 .4 1\nCONSTANT .35\n"}}));
  const auto wells = [&] {
    std::ostringstream text;
    for (const FarmWell& well : zor.wells)
      text << well.id << ' ' << well.QMAX << ' ' << well.auxiliary[0] << ' ' << well.auxiliary[1]
           << "; ";
    text << zor.farms[0].wells.size() << " wells " << zor.farms[0].QMAXF;
    return text.str();
  };
  // A qmaxreset of 1 is replaced by the capacity that the well starts with, and 1.7 counts as 1. A
  // 0 stays, and so does the 7 in the next period.
  EXPECT_EQ(wells(), "7 100 100 1; 4 250 250 1; 5 100 0 1; 3 wells 450");
  zor.wells[0].QMAX = 60;  // a kept well keeps what limits it
  ZOR2RP(2, 1);
  // Well 5 now names farm 9, which does not exist. It stays in the list, but farm 1 counts two
  // wells with 60 + 25 = 85.
  EXPECT_EQ(wells(), "7 60 100 1; 4 25 7 1; 5 10 0 1; 2 wells 85");
}

TEST_F(FarmInput, TiesWellsToMultiNodeWells) {
  GRIDDATA& grid = current<GRIDDATA>();
  // A unit for MNW1 makes that package part of the run. A well in layer 0 is then tied to a
  // multi-node well, provided that its number is negative.
  grid.FILEUNITS[MNW1] = 30;
  create<MNWDATA>(1);
  EXPECT_TRUE(read(text({{"1 2 3 7 1", "0 2 3 -7 1"}})).wells[0].in_multi_node_well);
  const std::string message = "MUST HAVE A NEGATIVE FARM-WELL ID";
  expect_stop(text({{"1 2 3 7 1", "0 2 3 7 1"}}), message, [] { read_file(); });
  // That matters once a parameter's wells are active.
  const std::string deep =
      std::string("PARAMETER 1 1\n") + HEADER + "DEEP QMAX 1 1\n0 2 3 8 1 50\n";
  EXPECT_EQ(read(text({{HEADER, deep}, {"1\n1 2 3", "1 0\n1 2 3"}})).wells.size(), 1U);
  expect_stop(text({{HEADER, deep}, {"1\n1 2 3 7 1 100\n", "1 1\n1 2 3 7 1 100\nDEEP\n"}}), message,
              [] { read_file(); });
  release<MNWDATA>(1);
  // Without the package a negative number ties nothing, so the same sign now gives an ordinary
  // well in layer 1.
  grid.FILEUNITS[MNW1] = 0;
  EXPECT_FALSE(read(text({{"1 2 3 7 1", "1 2 3 -7 1"}})).wells[0].in_multi_node_well);
}

// What the records say holds, but it can hardly be meant.
TEST_F(FarmInput, WarnsOfSlips) {
  const std::string shares = "1 0.6 0.3 0.1\n2 0.8 0.1 0.1\n";
  const struct {
    Changes changes;
    // An empty list demands that no warning comes at all. These cases leave out values that may be
    // left out.
    std::vector<std::string> warnings;
  } CASES[] = {
      {{{"7 1 100\n", "7 1\n"}}, {"ONLY 5 OF 6 VALUES", "WELLS: RECORD 1 OF 1:\n 1 2 3 7 1\n"}},
      {{{"7 1 100\n", "7 9 100\n"}}, {"FARM WELLS OF FARMS THAT DO NOT EXIST"}},
      {{{"CONSTANT 1\n1 0.2\n", "CONSTANT 2\n1 0.2\n"}}, {"A SOIL THAT HAS NO RECORD", ": 5. "}},
      {{{"2 .4 1\n", "2 0,4 1\n"}}, {"DECIMALS NEED A POINT", "CROP USE: RECORD 2 OF 2"}},
      {{{"1 0.7 0.5\n", "1 0.7 0,5\n"}}, {"DECIMALS NEED A POINT"}},
      {{{"1 0.7 0.5\n", "1 70 50\n"}}, {"75 PERCENT ARE 0.75", " 1 70 50\n"}},
      {{{shares, "1 0.6 0.3\n2 0.8 -0.1 0.1\n"}},
       {"ONLY 3 OF 4 VALUES", "75 PERCENT ARE 0.75", "PARTS OF THE USE: RECORD 2 OF 2"}},
      {{{shares, "CONSTANT 60 30 10\n"}}, {"PARTS OF THE USE:\n CONSTANT 60 30 10\n"}},
      {{{"1 2 2 1 1 1", "1 2 3 1 1 1"},
        {"2 0.4 0.3\n", "2 0.4 0.3\nCONSTANT 0 0 0 1 0 0 0 0.8 0.8 0 0\nCONSTANT 20 10 .35\n"},
        {"CONSTANT .35\n", ""}},
       {"ONLY 4 OF 5 VALUES"}},
      // What may be left out
      {{{"1 .5 0\n", "1 .5\n"}, {"1 0.7 0.5\n", "1 0.7\n"}, {"1 0.2\n", "1\n"}}, {}},
      {{{"0 0 0 0 0 0  ", "1 2 0 0 0 0 0  "}, {".35\n", ".35\n1 70 1\n"}}, {}},
  };
  for (const auto& c : CASES) {
    // The listing grows from case to case. What was there before is cut off, or the warnings of
    // one case would count for the next.
    const std::size_t before = listing_text().size();
    read(text(c.changes));
    const std::string listing = listing_text().substr(before);
    for (const std::string& warning : c.warnings) EXPECT_THAT(listing, HasSubstr(warning));
    EXPECT_EQ(listing.find("WARNING") == listing.npos, c.warnings.empty()) << listing;
  }
}

TEST_F(FarmInput, ShowsRecordsWithTheirOwnNumbers) {
  // The records stand in the order 2, 1. The table must show the number that each record carries,
  // not its position.
  read(text({{"1 0.6 0.3 0.1\n2 0.8 0.1 0.1\n", "2 0.6 0.3 0.1\n1 0.8 0.1 0.1\n"}}));
  EXPECT_THAT(listing_text(), HasSubstr("\n    2          0.600          0.300          0.100\n"
                                        "    1          0.800          0.100          0.100\n"));
}

TEST_F(FarmInput, StopsAtTheLineThatIsWrong) {
  // The header in passages. Their double blanks at the end help to find the right run of zeros:
  // the first match of "0 0 0" with two blanks behind it is the policy, and six zeros with two
  // blanks are the deliveries of water.
  const std::string sizes = "2 1 2 1  ", timing = "1 2 2 1 1 1  ", policy = "0 0 0  ", use = "2  ",
                    water = "0 0 0 0 0 0  ";
  const struct {
    Changes changes;
    const char* message;
  } CASES[] = {
      // Settings
      {{{timing, "0 2 2 1 1 1 "}},
       "ROOT ZONE DEPTHS ............................ MUST BE SPECIFIED"},
      {{{timing, "1 0 2 1 1 1 "}}, "OR CALCULATED FOR EACH TIME STEP (ICUFL  = 3)"},
      {{{timing, "1 2 1 1 1 1 "}}, "(IPFL   = 2),"},
      {{{timing, "1 2 2 3 1 1 "}}, "OR FOR EACH SIMULATION (IFTEFL = 1)"},
      {{{timing, "1 2 2 1 3 1 "}}, "OR MUST BE ZERO (IIESWFL= 0)"},
      {{{timing, "1 2 2 1 1 0 "}}, "OR FOR EACH SIMULATION (IEFFL  = 1)"},
      {{{policy, "4 0 0 "}}, "EFFICIENCY BEHAVIOR FLAG MUST BE 0,1,2, OR 3"},
      {{{policy, "0 0 1 0 1 "}}, "(IBEN   = 1)"},
      {{{policy, "0 0 2 1 1 "}}, "IF STREAMFLOW ROUTING PACKAGE IS NOT SPECIFIED"},
      {{{policy + use, "0 0 0 5 "}}, "CROP CONSUMPTIVE USE FLAG MUST BE 1,2,3,OR 4!"},
      {{{water, "2 1 0 0 0 0 0 "}}, "NON-ROUTED SW-DELIVERY FLAG MUST BE 0 OR 1!"},
      {{{water, "0 1 0 0 0 0 "}}, "==> SELECT ISRDFL=0 OR SPECIFY SFR1 PACKAGE"},
      {{{water, "0 0 2 0 0 0 "}}, "IRDFL MUST BE -1, 0, OR 1!"},
      {{{water, "0 0 1 0 0 0 "}}, "==> SELECT IRDFL=0, OR SPECIFY SFR1 PACKAGE"},
      {{{water, "0 0 0 1 0 0 "}}, "==> SELECT ISRRFL=0 OR SPECIFY SFR1 PACKAGE"},
      {{{water, "0 0 0 0 1 0 "}}, "==> SPECIFY SFR PACKAGE IN NAME FILE!"},
      {{{water, "0 0 0 0 0 1 "}}, "==> SELECT IALLOT=0 OR SPECIFY SFR1 PACKAGE"},
      {{{"0 0 0 0\n", "0 0 0 0 MNWCLOSE\n0.1 10 0.1\n"}}, "MUST BE LESS THAN 1"},
      // Maps
      {{{"0 1 1\n", "0 1 2\n"}}, "FARM     2 IN ROW     2, COLUMN     3 IS ABOVE NFARM"},
      {{{"0 2 -1\n", "9 2 3\n"}}, "CROP     3 IN ROW     2, COLUMN     3 HAS NO RECORD"},
      {{{"CONSTANT 1\n1 0.2\n", "INTERNAL 1 (FREE) -1\n1 1 1\n0 1 0\n1 0.2\n"}},
       "       2        3"},
      // Tables
      {{{"1 0.5\n2 0.8\n", "1 0.5\n2 0\n"}},
       "ROOT ZONE DEPTH MUST BE A POSITIVE NUMBER: CROP     2"},
      {{{"1 0.7 0.5\n", "1 0 0.5\n"}}, "FARM     1 IRRIGATES CROP     1 WITH AN EFFICIENCY"},
      {{{policy + use, "0 0 0 1 "}, {"2 0.4 0.3\n", "2 0.4 0.3\nCONSTANT 1 1 1 1\n"}},
       "NEEDS FIVE COEFFICIENTS, OR THE NAME SILT"},
      {{{policy, "0 0 -2 "}, {"2 0.4 0.3\n", "2 0.4 0.3\nSFAC 2\n1 1\n2 1\n"}},
       "THE SCALE FACTOR DOES NOT APPLY TO ANY FIELD"},
      {{{"1 0.5\n", "1 0.50000000000000000001\n"}}, "A NUMBER HAS AT MOST 20 CHARACTERS HERE"},
      {{{"2 0.8\n", ""}, {"1 0.6 0.3", "CONSTANT 0.6 0.3"}}, "ROOT DEPTHS: RECORD 2 OF 2"},
      {{{"CONSTANT .35\n", ""}}, "END OF FILE REACHED"},
      // Deliveries: a period's volume, rank and use
      {{{water, "1 1 0 0 0 0 0 "}, {".35\n", ".35\n1 100 2 0\n"}}, "MUST BE 0 TO MAXNRDTYP"},
      {{{water, "1 1 0 0 0 0 0 "}, {".35\n", ".35\n1 100 1 -2\n"}}, "OR MINUS A FARM"},
      // Wells
      {{{"1\n1 2 3 7", "3\n1 2 3 7"}},
       "THE NUMBER OF ACTIVE FARM WELLS (     3) IS GREATER THAN MXACTFW("},
      {{{"1 2 3 7", "0 2 3 7"}}, "Layer number in list is outside of the grid"},
      {{{"7 1 100", "7 1 -100"}}, "HAS A NEGATIVE CAPACITY"},
  };
  // The text goes to expect_stop itself, so the reader passed along is read_file, which takes the
  // file open on unit 20. It also begins a time step, and so reaches the errors in wells and
  // deliveries of the first period.
  for (const auto& c : CASES) expect_stop(text(c.changes), c.message, [&] { read_file(); });
}

}  // namespace
