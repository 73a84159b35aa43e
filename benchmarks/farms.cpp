// What farms cost. Forming the crops' use against a bare pass over the same cells, with few and
// many farms and crops; reading 8-byte reals against 4-byte ones; the search for streams, by reach;
// an outer iteration and a budget with 100,000 cells, and the best acreage of a farm.

#include <algorithm>
#include <cstdio>
#include <random>
#include <string>

#include "farm/acreage.hpp"
#include "farm/cells.hpp"
#include "farm/routing.hpp"
#include "farm/tables.hpp"
#include "farm/zor2.hpp"
#include "files.hpp"
#include "timing.hpp"
#include "utilities/free_list.hpp"
#include "utilities/list_reader.hpp"

namespace {

// Times the parts of the farm code on made-up data and prints most of them beside a simpler loop
// over the same amount of data. The current grid is shared by all but the acreage and the number
// reading: it has a million cells while crop use and stream searches are timed, then main cuts it
// to 100 rows, allocates its cells and times iterations and budgets. The layout function fills the
// farm data for each of these runs, so the grid's sizes must be set before it is called.
constexpr int SIZE = 1000;

/// Farms in strips of rows, with random crops.
void lay_out(int farms, int crops, ZORDATA& zor) {
  const GRIDDATA& grid = current<GRIDDATA>();
  zor.settings.NFARM = farms;
  zor.settings.NCROP = crops;
  zor.farms.resize(std::size_t(farms));
  zor.crops.resize(std::size_t(crops));
  zor.soils.resize(1);
  for (Crop& crop : zor.crops) crop.use = 1, crop.transpired = 0.5, crop.rain_evaporated = 0.3;
  for (Array2<int>* const map : {&zor.FARMID, &zor.CROPID, &zor.SOILID})
    map->allocate(grid.NCOLS, grid.NROWS);
  zor.GSURF.allocate(grid.NCOLS, grid.NROWS);
  zor.PFLUX.allocate(grid.NCOLS, grid.NROWS);
  std::mt19937 random(1);
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column) {
      // Whole-number division spreads the farms over the rows. With 400 farms on 1000 rows, rows 1
      // to 3 give 0, 400 and 800 over 1000, so farm 1; row 4 gives 1200 over 1000, so farm 2; row
      // 1000 belongs to farm 400.
      zor.FARMID(column, row) = (row - 1) * farms / grid.NROWS + 1;
      zor.CROPID(column, row) = int(random() % unsigned(crops)) + 1;
      zor.PFLUX(column, row) = 0.7;
    }
  // These calls get nothing but zor, so the maps, crops and soils have to be filled in before
  // them.
  make_farm_cells(zor);
  plant_crops(zor);
}

/// The same reads and writes with one crop's numbers.
void bare_pass(ZORDATA& zor) {
  // The factors follow from lay_out's crops and rain: of 0.7 of rain, a transpired share of 0.5
  // gives 0.35, and a rain-evaporated share of 0.3 gives 0.21.
  for (FarmCell& cell : zor.cells) {
    cell.root_depth = 1;
    cell.use = cell.area;
    cell.transpiration = 0.5 * cell.area;
    cell.evaporation = 0.5 * cell.area;
    cell.rain = 0.7 * cell.area;
    cell.rain_transpired = 0.35 * cell.area;
    cell.rain_evaporated = 0.21 * cell.area;
  }
}

template <class Ours, class Peer>
void compare(const std::string& what, Ours ours, const char* peer_name, Peer peer) {
  const auto [time, peer_time] = shortest_runs(ours, peer);
  std::printf("%-48s %5.2f ms   %s %5.2f ms   ratio %.2f\n", what.c_str(), 1e3 * time, peer_name,
              1e3 * peer_time, time / peer_time);
}

void form_use(int farms, int crops) {
  ZORDATA zor;
  lay_out(farms, crops, zor);
  compare(
      "1 million cells, " + std::to_string(farms) + " farms, " + std::to_string(crops) + " crops",
      [&] { form_crop_use(zor, true, 0.0, zor.PFLUX); }, "bare", [&] { bare_pass(zor); });
}

// The four reals of a record; the whole number in front of them has no member here.
struct Row {
  double a, b, c, d;
};

void read_numbers() {
  constexpr int ROWS = 250000;
  std::FILE* const file = std::fopen("numbers", "w");
  std::mt19937 random(1);
  for (int i = 1; i <= ROWS; ++i) {
    std::fprintf(file, "%d", i % 1000);
    for (int j = 0; j < 4; ++j) std::fprintf(file, " %.3f", double(random() % 100000) / 7);
    std::fputc('\n', file);
  }
  std::fclose(file);
  open_input(20, "numbers");
  std::vector<Row> rows(ROWS);
  Array2<float> singles(5, ROWS);
  Array2<double> doubles(5, ROWS);
  compare(
      "a table of 250,000 records with 5 numbers",
      [&] {
        rewind_file(20);
        read_table(20, {"ROWS"}, rows, {&Row::a, &Row::b, &Row::c, &Row::d});
      },
      "singles",
      [&] {
        rewind_file(20);
        ListRecords records(20, false);
        for (int i = 1; i <= ROWS; ++i) {
          InputLine line = records.next();
          for (int j = 1; j <= 5; ++j) singles(j, i) = next_real(line);
        }
      });
  // Reads five numbers at a time to the address of the first, which works because the first index
  // runs fastest and a record's numbers lie side by side.
  const auto read_array = [](auto array) {
    rewind_file(20);
    for (int i = 1; i <= ROWS; ++i) FreeList(20).read(&array(1, i), 5);
  };
  compare(
      "an array of the same numbers", [&] { read_array(View2<double>(doubles)); }, "singles",
      [&] { read_array(View2<float>(singles)); });
  close_file(20);
}

/// Reaches all over the grid, in segments of a row.
void find_streams(int farms) {
  ZORDATA zor;
  lay_out(farms, 20, zor);
  zor.settings.IRDFL = zor.settings.IRRFL = -1;
  SFRDATA sfr;
  const GRIDDATA& grid = current<GRIDDATA>();
  for (int row = 1; row <= grid.NROWS; row += 5) {
    Segment& segment = sfr.segments.emplace_back();
    // Reaches are numbered from 1 through all segments, and this is taken before the segment's own
    // are added. On 1000 columns the first segment starts at 1, the second at 1001; with a segment
    // in every fifth of 1000 rows there are 200,000 reaches.
    segment.first_reach = int(sfr.reaches.size()) + 1;
    segment.reaches = grid.NCOLS;
    for (int column = 1; column <= grid.NCOLS; ++column) {
      Reach& reach = sfr.reaches.emplace_back();
      reach.segment = int(sfr.segments.size());
      reach.cell = grid.cell_number({1, row, column});
      reach.length = 1;
    }
  }
  sfr.NSS = int(sfr.segments.size());
  sfr.NSTRM = int(sfr.reaches.size());
  std::printf("search of %d reaches for %4d farms  %5.1f ms\n", sfr.NSTRM, farms,
              1e3 * shortest_run([&] { find_farm_reaches(1, sfr, zor); }));
}

// --- Demand and supply ---

/// What an iteration and a time step cost, against a bare pass over the same cells.
void run_farms(int farms) {
  GRIDDATA& grid = current<GRIDDATA>();
  // Created as shared data of grid 1 and not as a local, as in form_use, because the timed package
  // routines are passed only numbers and find their farms there.
  ZORDATA& zor = create<ZORDATA>(1);
  lay_out(farms, 20, zor);
  for (Crop& crop : zor.crops) crop.use = 0.005;
  for (double& rain : zor.PFLUX) rain = 0.001;
  form_crop_use(zor, true, 0.0, zor.PFLUX);
  zor.soils[0].capillary_fringe = 0.3;
  zor.cell_waters.resize(zor.cells.size());
  zor.farm_waters.resize(zor.farms.size());
  zor.wells.resize(std::size_t(10 * farms));
  for (Farm& farm : zor.farms) farm.OFE.assign(20, 0.75);
  for (FarmCell& cell : zor.cells) cell.root_depth = 1;
  // Wells count from 1 and go to the farms in tens: wells 1 to 10 to farm 1, well 11 to farm 2.
  // The farm's own list holds these numbers, not indices from 0.
  for (int w = 1; w <= 10 * farms; ++w) {
    FarmWell& well = zor.well(w);
    well.cell = {1, w % grid.NROWS + 1, w % grid.NCOLS + 1};
    well.farm = (w - 1) / 10 + 1;
    well.QMAX = 1;
    zor.farm(well.farm).wells.push_back(w);
  }
  zor.settings.IDEFFL = irrigate_less;
  zor.settings.ICROPCU = 2;
  zor.settings.IFBUDPR = 2;
  const std::string cells = std::to_string(zor.cells.size()) + " cells, " + std::to_string(farms);
  compare(
      "an iteration: " + cells + " farms", [] { ZOR2FORM(2, 1, 1, 1); }, "bare",
      [&] { bare_pass(zor); });
  compare(
      "a budget: " + cells + " farms",
      [] {
        ZOR2BUDG(1, 1, 1);
        ZOR2FNRCH(1, 1, 1);
      },
      "bare", [&] { bare_pass(zor); });
  // The unit number is kept in zor, so the file is closed before the data is released. After that
  // the next call can create grid 1's farms anew.
  close_file(zor.output_units["FB_DETAILS.OUT"]);
  release<ZORDATA>(1);
}

void choose_acreage(int count) {
  std::mt19937 random(1);
  // Gives multiples of a ten-thousandth of most, from 0 up to just below it.
  const auto number = [&random](double most) { return most * double(random() % 10000U) / 10000; };
  std::vector<FarmField> fields(static_cast<std::size_t>(count));
  for (FarmField& field : fields) {
    const double gross = number(10);
    field.area = 100;
    field.need = 0.5 + number(1);
    // The three gains differ by what the water costs. With a gross of 6, a need of 1 and a random
    // price of 0.5 they are 5, 5.5 and 3.
    field.gain = {gross - field.need, gross - number(2) * field.need, gross - 3 * field.need};
  }
  const double most = 10.0 * count;
  std::printf("the best of %5d fields  %5.1f ms\n", count,
              1e3 * shortest_run([&] {
                find_best_acreage(fields, {most, 2 * most, most}, "FARM 1");
              }));
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_file(7, "/dev/null", {});
  set_listing(7);
  GRIDDATA& grid = create<GRIDDATA>(1);
  grid.NLAYS = 1;
  grid.NROWS = grid.NCOLS = SIZE;
  grid.DELR.allocate(SIZE);
  grid.DELC.allocate(SIZE);
  std::fill(grid.DELR.begin(), grid.DELR.end(), 10.0F);
  std::fill(grid.DELC.begin(), grid.DELC.end(), 10.0F);
  form_use(200, 20);
  form_use(400, 40);
  read_numbers();
  find_streams(200);
  find_streams(400);
  find_streams(1000);

  create<BASDATA>(1);
  grid.NROWS = SIZE / 10;
  allocate_cells(grid);
  std::fill(grid.IBOUND.begin(), grid.IBOUND.end(), 1);
  std::fill(grid.HNEW.begin(), grid.HNEW.end(), -1.1);
  run_farms(200);
  run_farms(400);
  choose_acreage(1000);
  choose_acreage(4000);
}
