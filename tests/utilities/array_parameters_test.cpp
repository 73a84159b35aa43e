/*
 * Checks arrays that are built from parameters, whose clusters combine a parameter value with a
 * multiplier array and a choice of zones. The fixture sets up a small grid and the tables of
 * multipliers and zones. The tests put definitions on unit 20, have them read one parameter per
 * call and then build the array from them, so definitions come before the records that activate
 * them.
 */
#include "support.hpp"
#include "utilities/files.hpp"
#include "utilities/parameters.hpp"
#include "utilities/stop.hpp"

namespace {

/// A grid of 3 columns and 2 rows with the zones 1 2 3 / 1 2 2 and a multiplier of 1 to 6.
class ArrayParameters : public Workbench {
 protected:
  ArrayParameters() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NCOLS = 3;
    grid.NROWS = 2;
    grid.NLAYS = 1;
    start_table();
  }
  ~ArrayParameters() override {
    release<PARAMDATA>(1);
    release<GRIDDATA>(1);
  }
  // Called again for each bad definition, since those cases all define a parameter named p.
  static void start_table() {
    PARAMDATA& table = create<PARAMDATA>(1);
    table.NMULTARR = table.NZONEARR = 1;
    // Index 0 is a filler: names count from 1, in step with NMULTARR.
    table.MULTNAMES = {"", "mult"};
    table.ZONENAMES = {"", "ZONES"};
    table.MULTARR.allocate(3, 2, 1);
    table.ZONEARR.allocate(3, 2, 1);
    const int zones[] = {1, 2, 3, 1, 2, 2};
    // Columns run fastest, so i = 4 is column 2 of row 2, with multiplier 5 and zone 2.
    for (int i = 0; i < 6; ++i) {
      table.MULTARR.data()[i] = float(i + 1);
      table.ZONEARR.data()[i] = zones[i];
    }
  }
  std::vector<float> values() const { return {array.begin(), array.end()}; }

  Array2<float> array{3, 2};
};

using Values = std::vector<float>;

TEST_F(ArrayParameters, AddTheirClustersInThePeriodsThatNameThem) {
  open(20,
       "Parameter 2\noptions\n"
       "wet RCH 10 1 INSTANCES 2\nsummer\nNONE ALL\nwinter\nMult zones 3 2 0 1\n"
       "dry RCH 0.5 2\nNONE ZONES 1 1\nMULT all\n"
       "Wet Winter\ndry 7\n"
       "dry E\n");
  // The line goes in as "Parameter 2" and comes back as the record after it.
  InputLine line = read_record(20);
  ASSERT_EQ(UPARARRNP(line), 2);
  EXPECT_EQ(line.text, "options");
  for (int i = 0; i < 2; ++i) EXPECT_EQ(UPARARRRP(20, {}, true, 0).type, "RCH");

  int print_code = 0;
  const auto build = [&](int count) {
    // Needed before both builds, because both activate "dry".
    UPARCLRACT("RCH");
    UPARARRSUB2(array, 0, count, 20, "RCH", "                RECHARGE", "RCH", print_code);
    return values();
  };
  // wet: 10 x multiplier in zones 2 and 3; dry: twice 0.5 in zone 1, 0.5 x multiplier everywhere
  EXPECT_EQ(build(2), (Values{1.5, 21, 31.5, 3, 52.5, 63}));
  EXPECT_EQ(print_code, 7);
  // Column 2 of row 1 falls from 21 to 1: nothing of "wet" is left from the build before.
  EXPECT_EQ(build(1), (Values{1.5, 1, 1.5, 3, 2.5, 3}));
  EXPECT_EQ(print_code, 7);
}

TEST_F(ArrayParameters, BuildLayersAndFindCellsWithoutAValue) {
  open(20, "hk1 HK 2 2\n1 NONE ZONES 1 2\n2 NONE ALL\nhk2 HK 3 1\n1 MULT ZONES 2\n");
  for (int i = 0; i < 2; ++i) UPARARRRP(20, LAYER_TARGET, false, -1);
  UPARARRBLD(array, 1, "HK", "           HYD. CONDUCT.", 0);
  // Column 2 of row 1 gets 2 from hk1 and 3 x 2 from hk2, which makes 8. Zone 3 is in no cluster
  // of layer 1, so column 3 stays 0.
  EXPECT_EQ(values(), (Values{2, 8, 0, 2, 17, 20}));

  Array3<int> IBOUND(3, 2, 2);
  std::fill(IBOUND.begin(), IBOUND.end(), 1);
  // The cell without a value is inactive here, so the check passes; with -1 below it counts as
  // active and the run stops.
  IBOUND(3, 1, 1) = 0;
  UPARARRCK(IBOUND, 1, "HK");
  UPARARRCK(IBOUND, 2, "HK");
  IBOUND(3, 1, 1) = -1;
  EXPECT_THROW(UPARARRCK(IBOUND, 1, "HK"), RunStopped);
  EXPECT_NE(listing_text().find("ROW:     1, COLUMN:     3 IN LAYER   1 NOT DEFINED"),
            std::string::npos);
}

TEST_F(ArrayParameters, StopOnBadDefinitions) {
  const struct {
    const char *content, *message;
  } cases[] = {
      {"p RCH 1 0\n", "INCLUDES NO CLUSTERS"},
      {"p RCH 1 1\nnowhere ALL\n", "Multiplier array has not been defined"},
      {"p RCH 1 1\nNONE nowhere 1\n", "Zone array has not been defined"},
      {"p RCH 1 1\nNONE ZONES none\n", "At least one zone must be specified"},
      // The product does not fit into four bytes.
      {"p RCH 1 65536 INSTANCES 65536\n", "4294967296 CLUSTERS WERE SPECIFIED"},
      {"p RCH 1 1 INSTANCES 50001\n", "EXCEEDED THE MAXIMUM NUMBER OF INSTANCES"},
  };
  for (const auto& bad : cases) {
    start_table();
    open(20, bad.content);
    EXPECT_THROW(UPARARRRP(20, {}, true, 0), RunStopped) << bad.content;
    // The messages differ from case to case, so text from an earlier case cannot satisfy a later
    // one.
    EXPECT_NE(listing_text().find(bad.message), std::string::npos) << bad.message;
    close_file(20);
  }
}

}  // namespace
