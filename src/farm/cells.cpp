/*
 * Builds the list of farm cells from the grid's arrays and fills it in stages. make_farm_cells
 * must run first, since it sizes the list and gives each farm an unbroken range in it. plant_crops
 * then sets the crop numbers and stops the run for those out of range, so that check_crops and
 * form_crop_use can use them as indices without an upper test. form_crop_use turns crop shares,
 * reference flux and rain into volumes for each cell; it overwrites what it set before, so it can
 * run again whenever the fluxes change.
 */
#include "farm/cells.hpp"

#include <algorithm>
#include <cmath>

#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

std::string place_of(int column, int row) {
  return " IN ROW" + std::string(integer(row, 6)) + ", COLUMN" + std::string(integer(column, 6));
}

// --- Slope of the land ---

/// Mean gradient along one direction in the rows or columns beside a cell; 0 where there is only
/// one. `height` takes the place along the direction, then the one across it.
template <class Height>
double gradient(int along, int places_along, int across, int places_across, float width,
                Height height) {
  // At the rim of the grid the cell itself stands in for the missing neighbour, and the drop then
  // spans one width instead of two.
  const int before = std::max(along - 1, 1), after = std::min(along + 1, places_along);
  const int above = std::max(across - 1, 1), below = std::min(across + 1, places_across);
  if (before == after) return 0;
  // With neighbours on both sides the drops weigh 1, 2 and 1. At the rim the cell's own line
  // already counts as `above` or `below`, so the middle adds nothing. Heights that fall by 1 per
  // cell of width 100 give (2 + 2 * 2 + 2) / (4 * 2 * 100) = 0.01.
  const double middle_weight = above < across && across < below ? 2 : 0;
  const auto drop = [&](int a) { return height(before, a) - height(after, a); };
  return (drop(above) + middle_weight * drop(across) + drop(below)) /
         ((2 + middle_weight) * (after - before) * double(width));
}

/// It stands for a part of the losses, so that a step in the surface counts as 1.
double slope_at(const GRIDDATA& grid, const Array2<double>& GSURF, int column, int row) {
  const double by_column = gradient(column, grid.NCOLS, row, grid.NROWS, grid.DELR(column),
                                    [&](int c, int r) { return GSURF(c, r); });
  const double by_row = gradient(row, grid.NROWS, column, grid.NCOLS, grid.DELC(row),
                                 [&](int r, int c) { return GSURF(c, r); });
  return std::min(std::hypot(by_column, by_row), 1.0);
}

// --- Soils ---

void check_soil(const ZORDATA& zor, const FarmCell& cell) {
  const auto& coefficients = zor.soils[std::size_t(cell.soil)].coefficients;
  if (std::any_of(coefficients.begin(), coefficients.end(), [](double c) { return c != 0; }))
    return;
  stop_run("THE SOIL", place_of(cell.column, cell.row),
           " NEEDS FIVE COEFFICIENTS, OR THE NAME SILT, SANDYLOAM OR SILTYCLAY");
}

}  // namespace

// Sorts by counting: the first pass counts each farm's cells, the second puts them into the farm's
// range, by rows and then columns. Numbers below 1 are land of no farm.
void make_farm_cells(ZORDATA& zor) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const FarmSettings& settings = zor.settings;
  // A farm's cells begin where those of the farms before it end.
  std::vector<int> next(std::size_t(settings.NFARM) + 2, 0);
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column) {
      const int farm = zor.FARMID(column, row);
      if (farm > settings.NFARM)
        stop_run("FARM", integer(farm, 6), place_of(column, row), " IS ABOVE NFARM");
      if (farm > 0) ++next[std::size_t(farm) + 1];
    }
  int cells = 0;
  // Each count is read at f + 1 before the next turn overwrites it with a start. Farms with 3 and
  // 2 cells get 1 to 3 and 4 to 5, and `next` holds 0 and 3, the zero-based places to fill. A farm
  // without cells ends one below its first cell, so loops over it do nothing.
  for (int f = 1; f <= settings.NFARM; ++f) {
    zor.farm(f).first_cell = cells + 1;
    zor.farm(f).last_cell = cells += next[std::size_t(f) + 1];
    next[std::size_t(f)] = zor.farm(f).first_cell - 1;
  }
  zor.cells.resize(std::size_t(cells));
  OddCells without_soil(
      "CELLS OF FARMS WITH A SOIL THAT HAS NO RECORD, AND SO NO CAPILLARY FRINGE");
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column) {
      const int farm = zor.FARMID(column, row), soil = zor.SOILID(column, row);
      if (farm < 1) continue;
      FarmCell& cell = zor.cells[std::size_t(next[std::size_t(farm)]++)];
      cell.column = column;
      cell.row = row;
      cell.soil = soil > 0 && soil <= settings.NSOIL ? soil : 0;
      if (cell.soil == 0) without_soil.note(grid.cell_number({1, row, column}));
      cell.area = double(grid.DELR(column) * grid.DELC(row));
      if (settings.IIESWFL == 0) cell.slope = slope_at(grid, zor.GSURF, column, row);
      if (settings.roots_are_limited()) check_soil(zor, cell);
    }
  without_soil.warn();
}

void plant_crops(ZORDATA& zor) {
  for (FarmCell& cell : zor.cells) {
    cell.crop = zor.CROPID(cell.column, cell.row);
    if (cell.crop < FALLOW || cell.crop > zor.settings.NCROP)
      stop_run("CROP", integer(cell.crop, 6), place_of(cell.column, cell.row),
               " HAS NO RECORD: CROPS ARE 1 TO NCROP, 0 FOR NONE, -1 FOR FALLOW LAND");
  }
}

void check_crops(const ZORDATA& zor, bool irrigates) {
  // Root depths that come as daily series are tested in read_daily_series instead, day by day.
  const bool has_roots = zor.settings.IRTFL != daily_series;
  for (int f = 1; f <= zor.settings.NFARM; ++f) {
    const Farm& farm = zor.farm(f);
    for (const FarmCell& cell : zor.cells_of(farm)) {
      if (cell.crop < 1) continue;
      const Crop& crop = zor.crop(cell.crop);
      if (has_roots && crop.root_depth <= 0)
        stop_run("INPUT ERROR: ROOT ZONE DEPTH MUST BE A POSITIVE NUMBER: CROP",
                 integer(cell.crop, 6), place_of(cell.column, cell.row));
      if (irrigates && crop.is_irrigated() && farm.efficiency(cell.crop) <= 0)
        stop_run("FARM", integer(f, 6), " IRRIGATES CROP", integer(cell.crop, 6),
                 " WITH AN EFFICIENCY THAT IS NOT ABOVE 0");
    }
  }
}

// Widths 10 and 20 give 0, 5 and 20, so that numbers counted from 1 serve as indices.
std::vector<double> middles_of(View1<const float> widths) {
  std::vector<double> middles{0};
  double edge = 0;
  for (const float width : widths) {
    middles.push_back(edge + 0.5 * double(width));
    edge += double(width);
  }
  return middles;
}

void form_crop_use(ZORDATA& zor, bool irrigates, const FluxMap& reference, const FluxMap& rain) {
  constexpr double ROOTS_OF_FALLOW_LAND = 0.001;
  struct Shares {
    double use, use_by_reference;  ///< flux, and what it gains with the reference flux
    double transpired, rain_evaporated, root_depth;
  };
  // Fallow land comes first and evaporates the whole reference flux; land without a crop comes
  // second and uses nothing.
  std::vector<Shares> shares = {{0, 1, 0, 1, ROOTS_OF_FALLOW_LAND}, {0, 0, 0, 0, 0}};
  const bool by_coefficient = zor.settings.ICUFL == use_by_coefficient;
  for (const Crop& crop : zor.crops)
    shares.push_back({by_coefficient ? 0 : crop.use, by_coefficient ? crop.use : 0,
                      irrigates ? crop.transpired : 0, irrigates ? crop.rain_evaporated : 1,
                      crop.root_depth});
  // Shifted by one, so that crop -1 finds the first entry and crop 1 the third. Take this pointer
  // only after the last push_back, which may move the entries.
  const Shares* const share_of = shares.data() - FALLOW;
  const std::ptrdiff_t columns = current<GRIDDATA>().NCOLS;
  for (FarmCell& cell : zor.cells) {
    const Shares& share = share_of[cell.crop];
    const std::ptrdiff_t place = (cell.row - 1) * columns + cell.column - 1;
    cell.root_depth = share.root_depth;
    cell.use = (share.use + share.use_by_reference * reference.at(place)) * cell.area;
    cell.transpiration = std::max(cell.use * share.transpired, 0.0);
    cell.evaporation = std::max(cell.use * (1 - share.transpired), 0.0);
    cell.rain = rain.at(place) * cell.area;
    // Transpiration has first claim on the rain, and evaporation gets no more than is left, so the
    // two never exceed the rain together. With a use of 10, shares of 0.7 transpired and 0.5
    // rain_evaporated, and rain of 4, 2.8 transpires; of the 2 that could evaporate, 1.2 does.
    cell.rain_transpired = std::min({cell.rain * share.transpired, cell.transpiration, cell.rain});
    cell.rain_evaporated = std::min(
        {cell.rain * share.rain_evaporated, cell.evaporation, cell.rain - cell.rain_transpired});
  }
}
