/*
 * Feeds text to GWF2MNW17AR and GWF2MNW17RP and checks the wells, nodes and result files that they
 * make of it. The fixture sets up the grid, flow and basic data by hand, since no model runs here.
 * Its read() puts the text on unit 20, calls AR once and then RP for each period, and hands back
 * the current MNWDATA. For the joining of records, described() turns the wells into one line of
 * text, so that a case is a pair of strings. Input that cannot be right has to throw RunStopped
 * and leave its message in the listing.
 */
#include <algorithm>
#include <sstream>

#include "boundaries/gwf2mnw17.hpp"
#include "flow/flowdata.hpp"
#include "support.hpp"
#include "utilities/file_types.hpp"
#include "utilities/files.hpp"
#include "utilities/stop.hpp"

namespace {

/// A grid of 4 layers, 5 rows and 6 columns with heads of 50. The cell in layer 2, row 2, column 2
/// has no flow, the one in layer 2, row 2, column 3 is dry. There is room for 9 nodes.
class MultiNodeWellInput : public Workbench {
 protected:
  MultiNodeWellInput() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    BASDATA& bas = create<BASDATA>(1);
    grid.NLAYS = 4;
    grid.NROWS = 5;
    grid.NCOLS = 6;
    grid.FILEUNITS[std::size_t(MNW1)] = 20;
    grid.DELR.allocate(6);
    grid.DELC.allocate(5);
    allocate_cells(grid);
    create<FLOWDATA>(1).layers.resize(4);
    std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
    std::fill(grid.HNEW.begin(), grid.HNEW.end(), 50.0);
    // Starting heads of 40 differ from the current 50, so a limit shows which of them was its
    // reference: 10 below gives 30 or 40.
    std::fill(grid.STRT.begin(), grid.STRT.end(), 40.0F);
    bas.HNOFLO = -999;
    // The indices run column, row, layer. Both cells have an IBOUND of 0, and only their heads,
    // set next, tell the dry cell, which can be a node, from the one without flow, which cannot.
    grid.IBOUND(2, 2, 2) = grid.IBOUND(3, 2, 2) = 0;
    grid.HNEW(2, 2, 2) = -999;
    grid.HNEW(3, 2, 2) = double(bas.HDRYCELL);
  }
  ~MultiNodeWellInput() override {
    release<MNWDATA>(1);
    release<FLOWDATA>(1);
    release<BASDATA>(1);
    release<GRIDDATA>(1);
  }

  const MNWDATA& read(const std::string& input, int periods = 1) {
    open(20, input);
    // The folder has a dot in its name too, so a prefix made from this path must lose only what
    // follows the last dot.
    GWF2MNW17AR("folder.d/model.nam", 1);
    for (int period = 1; period <= periods; ++period) GWF2MNW17RP(period, 1);
    return current<MNWDATA>();
  }
  const MNWDATA& read_wells(int records, const std::string& lines) {
    return read("9 0 0\nSKIN\n" + std::to_string(records) + "\n" + lines);
  }
};

/// The cells of each well as layer, row and column, then rate and limit.
std::string described(const MNWDATA& mnw) {
  std::ostringstream text;
  for (const MultiNodeWell& well : mnw.wells) {
    for (const WellNode& node : mnw.nodes_of(well)) {
      const Cell cell = current<GRIDDATA>().cell_at(node.cell);
      // The three indices are written without separators, which is clear only while each is below
      // 10: 411 is layer 4, row 1, column 1.
      text << cell.layer << cell.row << cell.column << ' ';
    }
    text << well.desired << ' ' << well.limit << "; ";
  }
  return text.str();
}

TEST_F(MultiNodeWellInput, JoinsRecordsToWells) {
  // After layer, row, column and rate, a record may give quality, radius, skin, limit, reference
  // and group. Without a limit, the sign of the well's total rate chooses -1e+26 or 1e+26. With DD
  // the limit is a distance from the reference: 30 - 10 = 20 for a rate of 0 or less, 30 + 10 = 40
  // for a rate of 5.
  const struct {
    const char* what;
    int records;
    // A record whose node is left out still starts a well and gives its limit, but not its rate:
    // nodes 322 and 422 keep the limit of 7, and their rates make -6 - 8 = -14.
    const char *lines, *wells;
  } CASES[] = {
      {"one well for each record, in words or in columns", 3,
       "1,1,1,-5 ! 1 0.1 0 7\n1 1 2 -5D0 -1 0.1 0 7\n"
       "         1         1         3        -5  0 .1 0 8\n",
       "111 -5 -1e+26; 112 -5 7; 113 -5 8; "},
      {"rate and limit of all records and of the first", 3,
       "1 1 1 -5 -1 .1 0 7\n2 1 1 -6 -1 .1 0 8 MN\n3 1 1 -7 -1 .1 0 9 mn\n", "111 211 311 -18 7; "},
      {"a run down to the next layer", 2, "1 1 1 -5 -1 .1\n2 1 1 -6 -1 .1 MULTI\n",
       "111 211 -11 -1e+26; "},
      {"runs up, along a row and along a column", 6,
       "4 1 1 -5 -1 .1\n1 1 1 0 -1 .1 MULTI\n1 5 6 1 -1 .1\n1 5 4 0 -1 .1 MULTI\n"
       "1 5 1 1 -1 .1\n1 4 1 0 -1 .1 MULTI\n",
       "411 311 211 111 -5 -1e+26; 156 155 154 1 1e+26; 151 141 1 1e+26; "},
      {"limits from the well's total rate, as for a withdrawal without one", 4,
       "1 1 1 0 -1 .1\n2 1 1 6 -1 .1 MN\n1 1 2 0 -1 .1 0 10 30 DD\n1 1 3 5 -1 .1 0 10 30 DD\n",
       "111 211 6 1e+26; 112 0 20; 113 5 40; "},
      {"a reference beyond all heads gives way to the head", 1, "1 1 1 -5 -1 .1 0 10 2E30 DD\n",
       "111 -5 40; "},
      {"a dry cell is a node, its reference the starting head", 1, "2 2 3 -5 -1 .1 0 10 DD\n",
       "223 -5 30; "},
      {"a node that is left out does not join its well to the one before", 5,
       "1 1 1 -1 -1 .1\n2 2 2 -5 -1 .1 0 7\n3 2 2 -6 -1 .1 MN\n2 2 2 -7 -1 .1 MN\n"
       "4 2 2 -8 -1 .1 MN\n",
       "111 -1 -1e+26; 322 422 -14 7; "},
      {"nor does it move the start of a run", 3,
       "1 1 1 -1 -1 .1\n2 2 2 -5 -1 .1 0 7\n4 2 2 -6 -1 .1 MULTI\n",
       "111 -1 -1e+26; 322 422 -6 7; "},
      {"a run ends at the edge of the grid", 2, "3 1 1 -5 -1 .1\n6 1 1 -6 -1 .1 MULTI\n",
       "311 411 -5 -1e+26; "},
      {"nothing in a site's name is a keyword or a number", 2,
       "1 1 1 -5 -1 .1 0 7 SITE:MN-7,DD2\n1 1 2 -5 SITE:MULTI 3 .1\n", "111 -5 7; 112 -5 -1e+26; "},
      {"a node needs a radius to belong to a well", 2, "1 1 1 -5 -1 .1\n2 1 1 -6 MN\n",
       "111 -5 -1e+26; 211 -6 -1e+26; "},
  };
  for (const auto& c : CASES) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(described(read_wells(c.records, c.lines)), c.wells);
  }
  // Nodes that are left out do not stop the run; the listing reports them.
  EXPECT_NE(listing_text().find("wells were outside of the model domain"), std::string::npos);
}

TEST_F(MultiNodeWellInput, ReadsWhatBelongsToAWell) {
  // The first record's cuts become -0.1 and -0.2, 100 and 200 over -1000. DEFAULT passes these
  // shares, not the amounts, on to the second and fourth records. %CUT:10 sets both shares of the
  // third to 0.1 and leaves the default as it is.
  const MNWDATA& mnw = read(
      "9 0 1 REF 3\nNONLINEAR: 2.5\n4\n"
      "1 1 1 -1000 2 0.25 1.5 -20 45 8 QCUT 100 200 DEFAULT CP: 0.001 SITE:North/1 ZONE 4 5\n"
      "1 1 2 -10\n"
      "1 1 3 0 %CUT:10\n"
      "1 1 4 -10 3 ZONE 7 8 9\n");
  const WellNode& node = mnw.MNWTAB(1);
  EXPECT_EQ(node.quality, 2);
  EXPECT_EQ(node.radius, 0.25);
  EXPECT_EQ(node.skin, 1.5);
  EXPECT_EQ(node.group, 8);
  EXPECT_EQ(node.loss, 0.001);
  EXPECT_EQ(mnw.wells[0].site, "North/1");
  EXPECT_EQ(mnw.wells[0].limit, -20);
  EXPECT_EQ(mnw.wells[0].reference, 45);
  EXPECT_EQ(mnw.MNWTAB(3).quality, -1);
  EXPECT_EQ(mnw.MNWTAB(4).quality, 3);
  // The fourth record stops after its quality, and the numbers behind ZONE must not slip into the
  // places of radius and group.
  EXPECT_EQ(mnw.MNWTAB(4).radius, 0);
  EXPECT_EQ(mnw.MNWTAB(4).group, 4);
  // Rates count as parts of the desired rate, whose sign they do not share here.
  const double OFF[] = {-0.1, -0.1, 0.1, -0.1}, ON[] = {-0.2, -0.2, 0.1, -0.2};
  for (std::size_t i = 0; i < 4; ++i) {
    EXPECT_DOUBLE_EQ(mnw.wells[i].switch_off, OFF[i]) << i;
    EXPECT_DOUBLE_EQ(mnw.wells[i].switch_on, ON[i]) << i;
  }
}

TEST_F(MultiNodeWellInput, GoesThroughAuxiliaryFilesAndPeriods) {
  folder_.write("more", "# remark\n1 1 1 -5 -1 .1\nRETURN control\nnever read\n");
  // Without a RETURN, the end of this file has to lead back to the main input.
  folder_.write("last", "-1");
  const std::string more = "redirect: " + folder_.path("more") + " ! remark\n";
  // Period 1 reads the same file twice, for two wells of -5. ADD keeps them in period 2, where MN
  // joins a node to the last one: -5 - 2 = -7. Period 3 finds its -1 in the other file and changes
  // nothing.
  const MNWDATA& mnw = read("# remark\n9 0 1\nSKIN\n2\n" + more + more +
                                "1 ADD\n4 1 1 -2 -1 .1 MN\n"
                                "REDIRECT:" +
                                folder_.path("last") + "\n1 <END> ADD\n1 1 2 -3\n",
                            3);
  EXPECT_EQ(described(mnw), "111 -5 -1e+26; 111 411 -7 -1e+26; ");
  EXPECT_NE(listing_text().find(" REUSING MNW7  FROM LAST STRESS PERIOD"), std::string::npos);
  // Nothing after <END> is read, so ADD has no effect and the one record replaces the earlier
  // wells, as seen through the same reference.
  GWF2MNW17RP(4, 1);
  EXPECT_EQ(described(mnw), "112 -3 -1e+26; ");
}

TEST_F(MultiNodeWellInput, OpensResultFiles) {
  folder_.write("folder", "");
  // This name contains wel1, yet the word QSUM after it decides the kind of file. The second file
  // comes without such a word and is known by its name, all.Wel1.
  const std::string path = folder_.path("wel1_of_all");
  // Unit 62 holds another file, which must give way with a note in the listing. Unit 61 already
  // holds the file that is asked for, so no note may appear.
  open(62, "");
  ASSERT_EQ(open_file(61, path, {}), "");
  const MNWDATA& mnw = read("9 40 0\nSKIN\nprefix:FilePrefix\nFILE:" + path +
                            " QSUM: 61 AllTime\nFILE:" + folder_.path("all.Wel1") + " 62\n0\n");
  EXPECT_EQ(mnw.MNWPREFIX, "folder.d/model");
  EXPECT_EQ(mnw.wells_file.unit, 61);
  EXPECT_TRUE(mnw.wells_file.every_step);
  EXPECT_EQ(mnw.rates_file.unit, 62);
  EXPECT_EQ(file_name(61), path);
  EXPECT_THAT(listing_text(),
              AllOf(testing::HasSubstr("TAKES UNIT   62 FROM " + folder_.path("unit62")),
                    testing::Not(testing::HasSubstr("TAKES UNIT   61"))));
}

TEST_F(MultiNodeWellInput, StopsAtInputThatCannotBeRight) {
  // A file that leads to itself would never come to an end.
  folder_.write("inner", "REDIRECT:" + folder_.path("inner") + "\n");
  // There is room for one node. Two records that span layers 1 to 4 as a run make 4 nodes, so the
  // count has to include the cells between them.
  const std::string HEAD = "1 0 0\nSKIN\n";
  // A folder name of 300 letters is longer than common file systems allow, so the folder for the
  // prefix cannot be made.
  const struct {
    std::string input, message;
  } CASES[] = {
      {"words only\n", "THE LARGEST NUMBER OF MULTI-NODE WELLS IS MISSING"},
      {"9\nNONLINEAR 3.7\n", "exceeds maximum of 3.6"},
      {HEAD + "FILE:x BYNODE 20\n", "UNIT   20 CANNOT TAKE THIS FILE"},
      {HEAD + "FILE:x BYNODE 7\n", "UNIT    7 CANNOT TAKE THIS FILE"},
      {HEAD + "FILE:no/folder/x BYNODE 61\n", "THE RESULT FILE CANNOT BE OPENED"},
      {HEAD + "PREFIX:" + std::string(300, 'a') + "/w\nFILE:" + folder_.path("nodes") +
           " BYNODE 61\nFILE:" + folder_.path("sums") + " QSUM 62\n0\n",
       "NEED THE FOLDER aaa"},
      {HEAD + "REDIRECT:missing file  of wells\n", "CANNOT OPEN FILE \"missing file\""},
      {HEAD + "REDIRECT:" + folder_.path("inner") + "\n", "CANNOT REDIRECT"},
      {HEAD, "END OF FILE REACHED WHERE THE MULTI-NODE WELLS NEED MORE INPUT"},
      {HEAD + "ADD\n", "THE NUMBER OF MULTI-NODE WELL RECORDS IS MISSING"},
      {HEAD + "1\n1 0 1 -5\n", "A WELL NEEDS A LAYER, ROW AND COLUMN OF 1 OR MORE"},
      {HEAD + "1\n1 1 x -5\n", "ERROR CONVERTING"},
      {HEAD + "1\n1 1 1 -5 -1 .1 MN\n", "THERE IS NO WELL THAT THIS RECORD CAN CONTINUE"},
      {HEAD + "2\n1 1 1 -5\n2 1 2 -5 -1 .1 MULTI\n", "A \"MULTI\" CELL MUST LIE IN LINE"},
      {HEAD + "2\n1 1 1 -5\n4 1 1 -5 -1 .1 MULTI\n", "nwell2(   4) IS GREATER THAN mxwel2(   1)"},
  };
  for (const auto& c : CASES) {
    EXPECT_THROW(read(c.input), RunStopped) << c.message;
    EXPECT_NE(listing_text().find(c.message), std::string::npos) << c.message;
    // A stop can leave files open, and the next case needs the same units again.
    for (const int unit : {20, 61, 62, 69}) close_file(unit);
  }
}

}  // namespace
