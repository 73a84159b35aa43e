// The unsaturated zone beneath 100,000 columns, after two years of changing rain: an outer
// iteration against one pass over the columns' memory, a day with roots against the bare waves, and
// a month in which nothing drinks against moving them once.

#include <algorithm>
#include <cstdio>
#include <string>

#include "files.hpp"
#include "flow/flowdata.hpp"
#include "timing.hpp"
#include "unsaturated/gwf2uzf1.hpp"
#include "utilities/file_types.hpp"

namespace {

constexpr int ROWS = 250, COLUMNS = 400, DAYS = 730;
constexpr float RAIN[] = {0.0F, 0.004F, 0.0F, 0.012F, 0.001F, 0.0F, 0.007F};

GRIDDATA& create_grid(Array2<float>& storage) {
  GRIDDATA& grid = create<GRIDDATA>(1);
  grid.NLAYS = grid.IFREEFMT = grid.ITRANSIENT = 1;
  grid.NROWS = ROWS;
  grid.NCOLS = COLUMNS;
  grid.ITIMEUNIT = 4;
  grid.ILENUNIT = 2;
  // Nothing here opens unit 21: the layer that the package needs is put into FLOWDATA by hand
  // below.
  grid.FILEUNITS[LPF] = 21;
  allocate_cells(grid);
  std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
  std::fill(grid.HNEW.begin(), grid.HNEW.end(), -15.0);
  grid.DELR.allocate(COLUMNS);
  grid.DELC.allocate(ROWS);
  std::fill(grid.DELR.begin(), grid.DELR.end(), 1.0F);
  std::fill(grid.DELC.begin(), grid.DELC.end(), 1.0F);
  grid.BOTELEV.allocate(COLUMNS, ROWS, Range(0, 1));
  std::fill(grid.BOTELEV.slice(1).begin(), grid.BOTELEV.slice(1).end(), -50.0F);
  grid.LAYBOTIDX.allocate(1);
  grid.LAYBOTIDX(1) = 1;
  grid.SSFLAG.allocate(1);
  create<BASDATA>(1).DELT = 1;
  FlowLayer& layer = create<FLOWDATA>(1).layers.emplace_back();
  layer.number = 1;
  layer.storage = layer.storage_below_top = storage;
  return grid;
}

void start_package(GRIDDATA& grid) {
  // One text serves both readers in turn: GWF2UZF1AR takes the first record and the five
  // constants, and GWF2UZF1RP the four arrays of the stress period, each behind its flag of 0.
  std::string input = "1 1 0 1 0 0 10 20 0 0.2\n";
  for (const std::string value : {"1", "0.1", "3.5", "0.3", "0.2"})
    input += "CONSTANT " + value + "\n";
  for (const std::string value : {"0.004", "0.002", "1.5", "0.12"})
    input += "0\nCONSTANT " + value + "\n";
  give_input(grid, UZF, input);
  GWF2UZF1AR(1);
  GWF2UZF1RP(1, 1);
}

/// Two years of changing rain. The columns are all alike, so one of them goes through it for all.
void let_years_pass(UZFDATA& uzf) {
  std::vector<UzfColumn> columns{uzf.columns.front()};
  // The package now holds a single column, and the full set waits in the local vector. The 730
  // days thus cost 730 columns' work and not 73 million.
  columns.swap(uzf.columns);
  for (int day = 0; day < DAYS; ++day) {
    // The rain repeats every 7 days, and its factor goes through 0.5, 1 and 1.5, changing every 60
    // days. Day 136 takes RAIN[3] = 0.012 and, as 136 / 60 % 3 = 2, the factor 3 / 2, which gives
    // 0.018.
    const float rain = RAIN[day % std::size(RAIN)] * float(1 + day / 60 % 3) / 2;
    std::fill(uzf.UZFINFIL.begin(), uzf.UZFINFIL.end(), rain);
    GWF2UZF1BUDG(1, 1, 1);
  }
  // Copied before the swap, which takes this one column out of the package again.
  const UzfColumn after = uzf.columns.front();
  columns.swap(uzf.columns);
  for (UzfColumn& column : uzf.columns) {
    // The number is what tells the columns apart, so it has to survive the copy.
    const int number = column.number;
    column = after;
    column.number = number;
  }
}

/// Some days without the package: a copy, and the waves in it.
void move_bare(const std::vector<UzfColumn>& columns, Profile& profile, double days, bool roots) {
  for (const UzfColumn& column : columns) {
    // Working on a copy leaves the columns as they were, so each run moves the same waves.
    profile = column.profile;
    move_waves(profile, column.soil, {10, 1E-7}, 0.004, days);
    // The demand of 0.002 and the depth of 1.5 are those in start_package; the quotient spreads
    // the one evenly over the other.
    if (roots) take_up(profile, column.soil, {10, 1E-7}, {0.002 / 1.5, 1.5, 0.02}, days);
  }
}

/// The first outer iteration of a month in which rain falls on bare land.
void start_month(UZFDATA& uzf) {
  // No rain has a rate of -1, so what an earlier call left in moved can't pass for this month's
  // result.
  for (UzfColumn& column : uzf.columns) column.moved.rate = -1;
  GWF2UZF1FORM(1, 1);
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  Array2<float> storage(COLUMNS, ROWS);
  std::fill(storage.begin(), storage.end(), 0.2F);
  start_package(create_grid(storage));
  UZFDATA& uzf = current<UZFDATA>();
  let_years_pass(uzf);
  std::size_t waves = 0;
  for (const UzfColumn& column : uzf.columns) waves += column.profile.size();
  std::printf("%.0f waves in each column\n", double(waves) / double(uzf.columns.size()));

  Profile profile;
  // Time step, rain and demand have to agree with the arguments of move_bare, or the two times
  // would belong to different work: 31 days at 0.004 without roots here, one day with roots
  // further down.
  current<BASDATA>().DELT = 31;
  std::fill(uzf.UZFINFIL.begin(), uzf.UZFINFIL.end(), 0.004F);
  std::fill(uzf.UZFETDEM.begin(), uzf.UZFETDEM.end(), 0.0F);
  const double once = shortest_run([&] { move_bare(uzf.columns, profile, 31, false); });
  const double month = shortest_run([&] { start_month(uzf); });
  current<BASDATA>().DELT = 1;
  std::fill(uzf.UZFETDEM.begin(), uzf.UZFETDEM.end(), 0.002F);

  // The bare waves come first, while the columns are still as the two years left them. Each call
  // of GWF2UZF1BUDG after that moves them on by a day.
  const double bare = shortest_run([&] { move_bare(uzf.columns, profile, 1, true); });
  const double day = shortest_run([] { GWF2UZF1BUDG(1, 1, 1); });
  // This call stays out of the timing, so that the figure is for an iteration that follows another
  // with the same rain.
  GWF2UZF1FORM(1, 1);
  const double iteration = shortest_run([] { GWF2UZF1FORM(1, 1); }, 25);
  // A store to a volatile can't be left out, which keeps the loop over the columns alive.
  volatile double sum = 0;
  const double memory = shortest_run(
      [&] {
        double all = 0;
        for (const UzfColumn& column : uzf.columns)
          all += column.moved.layer.content + column.flows.recharge;
        sum = all;
      },
      25);
  std::printf("a day with roots %.1f ms, %.1f times the bare waves\n", 1e3 * day, day / bare);
  std::printf("outer iteration %.2f ms, %.1f times the pass over the columns\n", 1e3 * iteration,
              iteration / memory);
  std::printf("a month without roots %.1f ms, %.1f times the bare waves\n", 1e3 * month,
              month / once);
}
