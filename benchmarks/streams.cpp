// Streams in a long aquifer: 100,000 reaches that the water table touches, against Newton's method
// for the same depths without anything around it; the same reaches as many short segments; and the
// soil beneath 5,000 perched reaches.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include "files.hpp"
#include "grid.hpp"
#include "streams/gwf2sfr7.hpp"
#include "timing.hpp"
#include "utilities/file_types.hpp"

namespace {

// Writes rivers as text, reads them through the stream package and times its formulation and
// budget against the same kind of arithmetic without the package. The grid is created once. Each
// measurement then reads a new river into the shared SFRDATA, so references into it are taken only
// after read_river. The soil comes last, because it lowers the heads and makes the period
// transient for the whole grid.
constexpr int REACHES = 100000, COLUMNS = 400, RIVER = 2000000;

void create_grid(double head) {
  GRIDDATA& grid = create_active_grid(1, REACHES / COLUMNS, COLUMNS, head);
  grid.NPER = 1;
  // Time is in days and length in metres; the 86400 in the river's first record is the number of
  // seconds in a day.
  grid.ITIMEUNIT = 4;
  grid.ILENUNIT = 2;
  grid.ITRANSIENT = 1;
  grid.SSFLAG.allocate(1);
  grid.BOTELEV.allocate(grid.NCOLS, grid.NROWS, Range(0, 1));
  grid.LAYBOTIDX.allocate(1);
  grid.LAYBOTIDX(1) = 1;
  std::fill(grid.STRT.begin(), grid.STRT.end(), float(head));
  current<BASDATA>().DELT = 1;
}

/// Writes a river of so many reaches in segments of the same length, and reads it.
void read_river(int reaches, int segments, int ICALC, const char* soil) {
  const char* const name = "river";
  std::FILE* file = std::fopen(name, "w");
  // A negative number of reaches announces the soil data that follow.
  std::fprintf(file, "%d %d 0 0 86400 0.0001 0 0 %s\n", *soil == 0 ? reaches : -reaches, segments,
               soil);
  // The reaches must be a multiple of the segments, or the last ones would get a segment number
  // beyond the end.
  const int length = reaches / segments;
  for (int i = 0; i < reaches; ++i)
    std::fprintf(file, "1 %d %d %d %d 100\n", i / COLUMNS + 1, i % COLUMNS + 1, i / length + 1,
                 i % length + 1);
  std::fprintf(file, "%d 1 1\n", segments);
  for (int s = 1; s <= segments; ++s) {
    // The bed falls from 100 to 50 over the whole river, and each segment starts where the one
    // before ends: the first of 100 runs from 100 to 99.5.
    const double top = 100 - 50.0 * (s - 1) / segments, bottom = 100 - 50.0 * s / segments;
    // Each segment flows into the next and the last into none, and only the first has an inflow
    // from outside.
    std::fprintf(file, "%d %d %d 0 %d 0 0 0 0.03 %s\n", s, ICALC, s < segments ? s + 1 : 0,
                 s == 1 ? RIVER : 0, ICALC == eight_points ? "0.05" : "");
    for (const double elevation : {top, bottom})
      std::fprintf(file, "0.0001 1 %.4f %s %s\n", elevation, ICALC == wide_channel ? "20" : "",
                   *soil == 0 ? "" : "0.3 0.1 3.5 0.1");
    if (ICALC == eight_points) std::fprintf(file, "0 10 12 18 22 28 30 40\n5 3 2 0 0 2 3 5\n");
  }
  std::fclose(file);
  open_input(20, name);
  current<GRIDDATA>().FILEUNITS[SFR] = 20;
  GWF2SFR7AR(1);
  GWF2SFR7RP(1, {}, 1);
}

/// Newton's method alone, with the leakage: each pass begins with the depths of the last one and
/// another inflow.
double bare_newton() {
  SFRDATA& sfr = current<SFRDATA>();
  std::vector<double> depths(std::size_t(sfr.NSTRM), 1.0);
  const Reach& first = sfr.reach(1);
  const Channel channel(sfr.segment(1).shape, first.width, first.slope);
  double river = RIVER;
  const auto pass = [&] {
    // The river grows by 0.1 percent in each pass, as in the package's timing, so the depths of
    // the last pass are close but never already the solution.
    double inflow = river *= 1.001;
    for (double& depth : depths) {
      // The floor of half the river keeps leakage from drying up the reaches downstream.
      const double conductance = 0.0001 * 100, lowest = 0.5 * river;
      const auto balance = [=](const ChannelWater& water) {
        // At a perimeter of 20 and a depth of 1, the leakage is 0.01 * 20 * 1.5 = 0.3. Half of it
        // is taken off before the middle of the reach, where the flow is balanced, and all of it
        // before the next reach.
        const double leakage = conductance * water.perimeter * (water.depth + 0.5);
        return Mismatch{water.flow - inflow + 0.5 * leakage,
                        water.flow_slope + 0.5 * conductance * water.perimeter};
      };
      double error = 0;
      const ChannelWater water = channel.solve(balance, depth, error);
      depth = water.depth;
      inflow = std::max(inflow - conductance * water.perimeter * (depth + 0.5), lowest);
    }
  };
  // An untimed pass brings the depths from the first guess of 1 to the solution, so that the timed
  // ones start close to it.
  pass();
  return shortest_run(pass, 15);
}

void measure(const char* name, int ICALC, int segments) {
  read_river(REACHES, segments, ICALC, "");
  const double bare = bare_newton();
  const double formulate = shortest_run(
      [] {
        current<SFRDATA>().segment(1).inflow *= 1.001;
        GWF2SFR7FORM(2, 1, 1, {}, 1);
      },
      15);
  const double budget = shortest_run([] { SFR7BD(1, 1, {}, {}, 1); }, 15);
  std::printf("%-14s %6d segments: formulate %6.2f ms, %4.2f times bare Newton; budget %6.2f ms\n",
              name, segments, 1e3 * formulate, formulate / bare, 1e3 * budget);
}

/// Sections over 10 columns of soil each, wetted by a river that rises and falls. The waves alone
/// are the same profiles, copied and moved.
void measure_soil() {
  constexpr int PERCHED = 5000;
  current<GRIDDATA>().SSFLAG(1) = 0;
  // The heads go far below the bed, which lies between 50 and 100, so that soil separates the
  // river from the water table.
  std::fill(current<GRIDDATA>().HNEW.begin(), current<GRIDDATA>().HNEW.end(), 10.0);
  read_river(PERCHED, 10, eight_points, "5 10 10 40 0");
  SFRDATA& sfr = current<SFRDATA>();
  const auto formulate = [] { GWF2SFR7FORM(2, 1, 1, {}, 1); };
  for (int step = 0; step < 40; ++step) {
    // Ten steps at the full inflow of 2,000,000 alternate with ten at 400,000, which leaves waves
    // of wetting and drying in the columns.
    sfr.segment(1).inflow = RIVER * (step % 20 < 10 ? 1 : 0.2);
    formulate();
    SFR7BD(1, 1, {}, {}, 1);
  }
  std::size_t waves = 0, bytes = 0;
  for (const ReachSoil& soil : sfr.soils)
    for (const SoilColumn& column : soil.columns) {
      waves += column.profile.size();
      bytes += sizeof column + column.profile.capacity() * sizeof(Wave);
    }
  Profile trial;
  const double bare = shortest_run([&] {
    for (const ReachSoil& soil : sfr.soils)
      for (const SoilColumn& column : soil.columns) {
        // The waves are moved in a copy, so each run starts from the same profiles. The copy is
        // reused, which saves most of the allocations.
        trial = column.profile;
        const Soil kind{soil.conductivity, soil.saturated - soil.residual, soil.exponent};
        move_waves(trial, kind, {sfr.NTRAIL, 1E-7}, trial.empty() ? 0 : trial.back().flux, 1);
        water_below(trial, 50);
      }
  });
  std::printf("soil: %.1f waves a column, %.1f MB; formulate %.2f ms, the waves alone %.2f ms\n",
              double(waves) / (PERCHED * 10), 1E-6 * double(bytes), 1e3 * shortest_run(formulate),
              1e3 * bare);
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  create_grid(60);
  for (const int segments : {100, 10000}) {
    measure("wide channels", wide_channel, segments);
    measure("sections", eight_points, segments);
  }
  measure_soil();
}
