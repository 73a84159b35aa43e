// Where a time falls among the time steps. The expected places are worked out by hand.

#include "observations/observation_times.hpp"

#include "support.hpp"
#include "utilities/griddata.hpp"

namespace {

using testing::HasSubstr;
using testing::Not;

struct Period {
  float PERLEN;
  int NSTEPS;
  float TSMULT;
  bool steady;
};

class ObservationTimes : public Workbench {
 protected:
  void periods(const std::vector<Period>& given) {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NPER = int(given.size());
    grid.PERLEN.allocate(grid.NPER);
    grid.NSTEPS.allocate(grid.NPER);
    grid.TSMULT.allocate(grid.NPER);
    grid.SSFLAG.allocate(grid.NPER);
    for (int p = 1; p <= grid.NPER; ++p) {
      const Period& period = given[std::size_t(p - 1)];
      grid.PERLEN(p) = period.PERLEN;
      grid.NSTEPS(p) = period.NSTEPS;
      grid.TSMULT(p) = period.TSMULT;
      grid.SSFLAG(p) = int(period.steady);
    }
  }
  ObservationTime place(int IREFSP, float TOFFSET, float TOFFMULT = 1,
                        ObservationKind kind = ObservationKind::head) {
    return UOBSTI({}, "well", IREFSP, TOFFSET, TOFFMULT, kind);
  }
  ~ObservationTimes() override { release<GRIDDATA>(1); }
};

TEST_F(ObservationTimes, FallIntoTheStepThatTheyDoNotPass) {
  // Steady until 1, then steps of 1, 2 and 4 until 8, then 12 equal steps until 373, then steady.
  periods({{1, 1, 1, true}, {7, 3, 2, false}, {365, 12, 1, false}, {10, 2, 1, true}});
  const struct {
    int IREFSP;
    float TOFFSET, TOFFMULT;
    int step;
    double fraction;
  } cases[] = {
      {1, 0.5F, 1, 1, 1},     // a steady step counts at its end
      {1, 1, 1, 1, 1},        //
      {2, 0, 1, 2, 0},        // the end of the step before
      {2, 0.5F, 1, 2, 0.5},   //
      {2, 0.25F, 8, 3, 0.5},  //
      {1, 4, 1, 3, 1},        // the end of a step belongs to it
      {1, 8, 1, 4, 1},        // and so does the end of a period
      {3, 365, 1, 16, 1},     // whatever twelve rounded lengths add up to
      {1, 373, 1, 16, 1},     //
      {3, 365.0F / 24, 1, 5, 0.5},
      {3, 365, 1.0001F, 17, 1},   // just behind it a steady step begins
      {4, 0, 1, 17, 1},           //
      {4, 10.000001F, 1, 18, 1},  // rounded beyond the end of the run
  };
  for (const auto& c : cases) {
    const ObservationTime time = place(c.IREFSP, c.TOFFSET, c.TOFFMULT);
    EXPECT_EQ(time.step, c.step) << c.IREFSP << ' ' << c.TOFFSET;
    EXPECT_NEAR(time.fraction, c.fraction, 1e-6) << c.IREFSP << ' ' << c.TOFFSET;
    EXPECT_EQ(time.weight(time.step - 1) == 0, c.fraction == 1) << "the step before doesn't count";
  }
  EXPECT_THAT(listing_text(), HasSubstr("moved to the end of the time step."));
}

// Pumping tests begin with steps far shorter than a millionth of their period.
TEST_F(ObservationTimes, TellVeryShortStepsApart) {
  periods({{1000, 40, 2, false}});  // the first step takes 9.1E-10, the second ends at 2.7E-9
  const ObservationTime time = place(1, 1.8189894E-9F);
  EXPECT_EQ(time.step, 2);
  EXPECT_NEAR(time.fraction, 0.5, 1e-5);
}

TEST_F(ObservationTimes, HaveNoLineToDrawInTheFirstStep) {
  periods({{10, 4, 1, false}});
  EXPECT_EQ(place(1, 1).fraction, 1);
  EXPECT_THAT(listing_text(), Not(HasSubstr("The observation is")));
  EXPECT_EQ(place(1, 0, 1, ObservationKind::flow).fraction, 1);
  EXPECT_THAT(listing_text(), HasSubstr("moved to the end of the time step."));
}

TEST_F(ObservationTimes, OutsideTheRunStopIt) {
  periods({{10, 4, 1, false}, {10, 1, 1, false}});
  const struct {
    int IREFSP;
    float TOFFSET, TOFFMULT;
    const char* message;
  } cases[] = {
      {0, 1, 1, "WAS SPECIFIED AS     0"},
      {3, 1, 1, "WAS SPECIFIED AS     3"},
      {1, -1, 1, "TOFFSET IS NEGATIVE FOR OBSERVATION \"well\""},
      {2, 1, -1, "TOFFSET IS NEGATIVE"},
      {1, 0, 1, "very beginning of the simulation"},
      {2, 10.001F, 1, "TIME SPECIFIED FOR OBSERVATION \"well\" IS AFTER END OF SIMULATION"},
  };
  for (const auto& c : cases)
    expect_stop("", c.message, [&] { place(c.IREFSP, c.TOFFSET, c.TOFFMULT); });
}

}  // namespace
