// Strings of nodes in a thick bed, solved by themselves.

#include "subsidence/bed_strings.hpp"

#include <vector>

#include "gtest/gtest.h"
#include "subsidence/terzaghi.hpp"

namespace {

// In a day a node moves by less than the last digit that single precision keeps of its head. The
// bed of 20 m drains for 4000 days after a fall of 3 m; neighbours rest, or hold what they have.
TEST(BedStrings, DrainInSmallSteps) {
  constexpr int NODES = 25, DAYS = 4000;
  constexpr double K = 1e-6, S = 3e-4, THICKNESS = 20, HEAD = 1500, FALL = 3;
  constexpr double spacing = THICKNESS / 2 / (NODES - 0.5);
  std::vector<double> now(NODES * STRINGS_IN_BLOCK, HEAD), before = now, lowest = now;
  StringBlock block;
  block.face.fill(HEAD);
  block.face[3] = block.face[5] = HEAD - FALL;
  block.conductance.fill(K / spacing);
  block.conductance[5] = 0;
  block.elastic.fill(S / 100 * spacing);
  block.virgin.fill(S * spacing);
  block.now = now.data();
  block.before = before.data();
  block.lowest = lowest.data();
  StringSolver solver(NODES);
  StringValues compaction{};
  for (int day = 1; day <= DAYS; ++day) {
    const StringExchange exchange = solver.solve(block);
    const StringRelease released = finish_step(block, NODES);
    for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
      compaction[i] += 2 * released.total[i];
      ASSERT_NEAR(exchange.flow[i], released.total[i], 1e-12);
    }
  }
  const double expected =
      S * THICKNESS * FALL * consolidation(K * DAYS / (S * THICKNESS * THICKNESS / 4));
  for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i)
    EXPECT_NEAR(compaction[i], i == 3 ? expected : 0, 0.015 * expected) << "string " << i;
}

}  // namespace
