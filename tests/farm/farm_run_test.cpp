#include "support.hpp"

namespace {

// Farms can't be simulated yet, and no run may pass for one with farms.
TEST(FarmRun, SaysThatFarmsAreMissing) {
  Model model(ModelGrid{});
  model.add_flow_and_solver();
  model.package("ZOR",
                "0 1 1 1  1 2 2 1 1 1  0 0 0  2  0 0 0 0 0 0  0 0 0 0\nCONSTANT 0\nCONSTANT 1\n"
                "1 1\nCONSTANT 1\n1 1\nCONSTANT 1\n1 1\n1 1 1 1\n1 0 0\n0\n1 1 0\nCONSTANT 1\n");
  EXPECT_EQ(model.run(), 1);
  EXPECT_THAT(model.listing(),
              testing::HasSubstr("THE RESULTS ARE THOSE OF THE MODEL WITHOUT FARMS"));
}

}  // namespace
