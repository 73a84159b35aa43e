// The streams that supply farms and take their runoff.

#include "farm/routing.hpp"

#include <cmath>
#include <numeric>
#include <random>
#include <sstream>

#include "farm_file.hpp"
#include "utilities/file_types.hpp"

namespace {

using testing::HasSubstr;

/// Six columns and three rows of 10. A river, segment 1, runs along row 1; a canal, segment 2,
/// leaves it and runs along row 2; a second river, segment 3, runs along row 3 and has two reaches
/// in its last cell. Farm 1 has columns 3 to 5 of row 2, farm 2 columns 5 and 6 of row 3, farm 3
/// column 1 of row 2, which no stream crosses.
class FarmRouting : public Workbench {
 protected:
  FarmRouting() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NLAYS = 1;
    grid.NROWS = 3;
    grid.NCOLS = 6;
    grid.DELR.allocate(6);
    grid.DELC.allocate(3);
    std::fill(grid.DELR.begin(), grid.DELR.end(), 10.0F);
    std::fill(grid.DELC.begin(), grid.DELC.end(), 10.0F);
    for (int column = 1; column <= 6; ++column) add_reach(1, 1, column, 10);
    for (int column = 2; column <= 6; ++column) add_reach(2, 2, column, 10);
    for (int column = 1; column <= 6; ++column) add_reach(3, 3, column, 10);
    add_reach(3, 3, 6, 20);
    sfr_.segment(2).input.SEGSRC = 1;

    zor_.settings.NFARM = 3;
    zor_.settings.IRDFL = zor_.settings.IRRFL = 1;
    zor_.farms.resize(3);
    zor_.FARMID.allocate(6, 3);
    zor_.GSURF.allocate(6, 3);
    add_cells(1, 2, 3, 5);
    add_cells(2, 3, 5, 6);
    add_cells(3, 2, 1, 1);
  }
  ~FarmRouting() override { release<GRIDDATA>(1); }

  void add_reach(int segment, int row, int column, double length) {
    sfr_.segments.resize(std::size_t(std::max(sfr_.NSS, segment)));
    sfr_.NSS = int(sfr_.segments.size());
    Segment& owner = sfr_.segment(segment);
    if (owner.reaches == 0) owner.first_reach = sfr_.NSTRM + 1;
    Reach& reach = sfr_.reaches.emplace_back();
    reach.segment = segment;
    reach.number = ++owner.reaches;
    reach.cell = current<GRIDDATA>().cell_number({1, row, column});
    reach.length = length;
    ++sfr_.NSTRM;
  }
  void add_cells(int farm, int row, int first_column, int last_column) {
    zor_.farm(farm).first_cell = int(zor_.cells.size()) + 1;
    for (int column = first_column; column <= last_column; ++column) {
      zor_.FARMID(column, row) = farm;
      FarmCell& cell = zor_.cells.emplace_back();
      cell.column = column;
      cell.row = row;
    }
    zor_.farm(farm).last_cell = int(zor_.cells.size());
  }

  /// Of each farm: head gate, canals, and drains with their shares.
  std::string found(int KPERIOD = 1) {
    find_farm_reaches(KPERIOD, sfr_, zor_);
    std::ostringstream text;
    for (const Farm& farm : zor_.farms) {
      text << farm.head_gate << " of";
      for (const int canal : farm.canals) text << ' ' << canal;
      text << " to";
      for (const Drain& drain : farm.drains) text << ' ' << drain.reach << " x" << drain.share;
      text << "; ";
    }
    return text.str();
  }

  SFRDATA sfr_;
  ZORDATA zor_;
};

// Reaches 1 to 6 are the river, 7 to 11 the canal, 12 to 18 the second river. Farm 1 has no river:
// of those at the same distance from its last cell, segment 1 is left out. Farm 3 is nearest to 12.
TEST_F(FarmRouting, FindsStreamsThatCrossTheFarm) {
  EXPECT_EQ(found(), "8 of 8 9 10 to 16 x1; 0 of to 16 x0.25 17 x0.25 18 x0.5; 0 of to 12 x1; ");
  EXPECT_EQ(zor_.farm(1).CANALLEN, 30);
  zor_.GSURF(4, 2) = -1;  // the lowest cell
  zor_.settings.IRDFL = zor_.settings.IRRFL = -1;
  EXPECT_EQ(found(),
            "8 of 8 9 10 to 8 x0.333333 9 x0.333333 10 x0.333333; "
            "16 of 16 17 18 to 16 x0.25 17 x0.25 18 x0.5; 0 of to 1 x1; ");
}

TEST_F(FarmRouting, FindsGivenPoints) {
  zor_.settings.ISRDFL = zor_.settings.ISRRFL = 1;
  const struct {
    StreamPoint point;
    const char* reaches;
  } CASES[] = {{{3, 6, 0, 0}, "17 of 17 18 to 17 x0.333333 18 x0.666667; "},
               {{3, 6, 3, 7}, "18 of 18 to 18 x1; "},
               {{3, 6, 3, 0}, "17 of 17 18 to 17 x0.333333 18 x0.666667; "},
               {{0, 0, 2, 5}, "11 of 11 to 11 x1; "},
               {{0, 0, 1, 2}, "0 of 2 to 2 x1; "}};  // the first two reaches are no head gates
  for (const auto& c : CASES) {
    zor_.farm(1).delivery_point = zor_.farm(1).return_point = c.point;
    EXPECT_EQ(found().rfind(c.reaches, 0), 0U) << c.reaches;
  }
  EXPECT_THAT(listing_text(), HasSubstr("WARNING: FARM     1 GETS NO STREAM WATER"));
  EXPECT_THAT(listing_text(), Not(HasSubstr("NO STREAM REACH LIES")));
  for (const StreamPoint& nowhere :
       {StreamPoint{0, 0, 4, 1}, StreamPoint{0, 0, 2, 6}, StreamPoint{2, 1, 0, 0}}) {
    zor_.farm(1).delivery_point = nowhere;
    EXPECT_EQ(found().rfind("0 of to", 0), 0U);
  }
  EXPECT_THAT(listing_text(),
              HasSubstr("WARNING: NO STREAM REACH LIES WHERE FARM     1 TAKES "
                        "WATER: ROW     0, COLUMN     0, SEGMENT     4, REACH     1"));
}

// Farms of one cell without a stream: each finds what a look at every reach finds.
TEST_F(FarmRouting, FindsTheNearestReach) {
  std::mt19937 random(1);
  GRIDDATA& grid = current<GRIDDATA>();
  for (int trial = 0; trial < 300; ++trial) {
    for (float& width : grid.DELR) width = float(random() % 4 + 1);
    sfr_ = {};
    for (int r = 1; r <= 6; ++r)
      add_reach(r / 3 + 1, int(random() % 3) + 1, int(random() % 6) + 1, 10);
    zor_.settings.NFARM = 1;
    zor_.FARMID = Array2<int>(6, 3);
    FarmCell& cell = zor_.cells[0];
    cell.row = int(random() % 3) + 1;
    cell.column = int(random() % 6) + 1;
    zor_.farms[0].last_cell = 1;
    const auto middle = [&](int column) {
      return std::accumulate(&grid.DELR(1), &grid.DELR(column), 0.0) +
             0.5 * double(grid.DELR(column));
    };
    int nearest = 0;
    double least = 1e30;
    for (int r = 1; r <= 6; ++r) {
      const Cell place = grid.cell_at(sfr_.reach(r).cell);
      const double distance =
          std::hypot(middle(place.column) - middle(cell.column), 10 * (place.row - cell.row));
      if (sfr_.reach(r).segment > 1 && distance < least) least = distance, nearest = r;
    }
    find_farm_reaches(1, sfr_, zor_);
    ASSERT_EQ(zor_.farms[0].drains.at(0).reach, nearest) << "trial " << trial;
  }
}

TEST_F(FarmRouting, IsReportedInTheFirstPeriod) {
  zor_.settings.IROUTPR = -2;
  found();
  const std::string listing = listing_text();
  EXPECT_THAT(listing, HasSubstr("     HEAD-GATE WITHIN FARM AT:\n"
                                 "      ROW  COLUMN  SEGMENT NO.  REACH NO.\n"
                                 "        2       3           2          2\n"));
  EXPECT_THAT(listing, HasSubstr("   ACTIVE FARM DRAIN SEGMENT LENGTH:   40.000000    \n"));
  EXPECT_THAT(listing, HasSubstr(" FOUND NEAREST TO THE LOWEST FARM ELEVATION AT:\n"
                                 "      ROW  COLUMN  SEGMENT NO.  REACH NO.\n"
                                 "        3       1           3          1\n"));
  found(2);
  EXPECT_EQ(listing_text(), listing);
}

class FarmSteps : public FarmFile {};

// What they left in the river is diverted again at the next step.
TEST_F(FarmSteps, OpenLoweredDiversionsAgain) {
  current<GRIDDATA>().FILEUNITS[SFR] = 30;
  SFRDATA& sfr = create<SFRDATA>(1);
  sfr.NSS = sfr.NSTRM = 2;
  sfr.segments.resize(2);
  sfr.reaches.resize(2);
  for (int n = 1; n <= 2; ++n) {
    sfr.reach(n).segment = sfr.reach(n).cell = sfr.segment(n).first_reach = n;
    sfr.segment(n).input.inflow = 40;
    sfr.segment(n).inflow = 40;
  }
  sfr.segment(2).input.SEGSRC = 1;
  read(text({{"0 0 0  2  0 0 0 0 0 0  0 0 0 0", "1 0 4 1 1  2  0 0 1 0 1 0  0 0 0 0"},
             {"2 0.4 0.3\n", "2 0.4 0.3\nCONSTANT 0\nCONSTANT 0\n"}}));
  sfr.segment(1).inflow = sfr.segment(2).inflow = 10;
  ZOR2AD(1, 1);
  EXPECT_EQ(sfr.segment(1).inflow, 10) << "this is a river";
  EXPECT_EQ(sfr.segment(2).inflow, 40);
  release<SFRDATA>(1);
}

}  // namespace
