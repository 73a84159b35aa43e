#include "flow/water_tables.hpp"

#include <algorithm>
#include <vector>

#include "flow/layer_cells.hpp"
#include "flow/water_depths.hpp"
#include "flow/wetting_and_drying.hpp"
#include "utilities/file_types.hpp"
#include "utilities/warnings.hpp"

namespace {

/// A time step begins where the last one has ended. Heads that have come to rest a little below the
/// bottom leave the film that they had: with a whole one, which would let go what it hasn't got,
/// heads below would leap.
void begin(GRIDDATA& grid, FlowLayer& layer) {
  constexpr double TRACE = 1E-6;  // of a film: what empty cells begin with
  WaterTables& tables = layer.tables;
  std::fill(tables.way.begin(), tables.way.end(), 0.0F);
  for (Array2<std::uint8_t>* marks : {&tables.lacks, &tables.runs_dry, &tables.wetted})
    std::fill(marks->begin(), marks->end(), std::uint8_t(0));
  const LayerCells cells(grid, layer);
  double* HNEW = grid.HNEW.slice(layer.number).data();
  for (int i = 0; i < cells.count && cells.water != nullptr; ++i)
    if (cells.IBOUND[i] > 0 && cells.water[i] > 0) {
      const double film = std::clamp(cells.water[i], TRACE * cells.film(i), cells.film(i));
      HNEW[i] = std::max(HNEW[i], double(cells.bottom[i]) + film);
    }
}

/// Puts the levels of a layer in the place of the heads. Damping is for heads alone: levels that go
/// a part of their way don't pass on what comes.
void apply(const WaterDepths& depths, GRIDDATA& grid, FlowLayer& layer) {
  const LayerCells cells(grid, layer);
  double *HNEW = grid.HNEW.slice(layer.number).data(), *water = layer.tables.water.data();
  for (int i = 0; i < cells.count; ++i) {
    if (cells.IBOUND[i] <= 0 || (!depths.has(i) && !cells.runs_dry(i))) continue;
    const double depth = cells.runs_dry(i) ? 0 : depths.at(std::size_t(layer.number - 1), i);
    const double bottom = double(cells.bottom[i]);
    HNEW[i] = bottom + depth;
    if (water == nullptr) continue;
    // Heads can't tell the thinnest water from the bottom, where cells are dry.
    if (depth > 0) HNEW[i] = std::max(HNEW[i], std::nextafter(bottom, bottom + 1));
    water[i] = depth;
  }
}

/// Finds how deep the water is that the equations are to be formed with, unless a level tells it.
void note_depths(const GRIDDATA& grid, const WaterDepths& depths, FlowLayer& layer) {
  const int* IBOUND = grid.IBOUND.slice(layer.number).data();
  const double* HNEW = grid.HNEW.slice(layer.number).data();
  const float *bottom = grid.bottom(layer.number).data(), *film = layer.tables.film.data();
  double* water = layer.tables.water.data();
  int films = 0;
  for (std::ptrdiff_t i = 0; i < layer.tables.water.size(); ++i) {
    if (!depths.has(int(i))) water[i] = IBOUND[i] != 0 ? HNEW[i] - double(bottom[i]) : 0;
    films |= int(IBOUND[i] > 0) & int(water[i] < double(film[i]));
  }
  layer.tables.has_films |= films != 0;
}

bool could_be_wetted(const GRIDDATA& grid, const LayerCells& cells, int i) {
  return cells.IBOUND[i] == 0 && !cells.layer.WETDRY.empty() &&
         head_that_wets(grid, cells.layer, i % cells.columns + 1, i / cells.columns + 1);
}

bool has_turn_left(const FLOWDATA& flow, int last) {
  return (flow.KITERNO / flow.IWETINTVL + 1) * flow.IWETINTVL <= last;
}

/// The first cell whose head stands below its bottom, so that storage would give water that isn't
/// there, or that waits to be wetted; or `count`.
int first_unsettled(const GRIDDATA& grid, const LayerCells& cells, bool is_steady, bool may_wait) {
  constexpr double LITTLE = 0.5;  // of a film: a precision
  const auto is_unsettled = [&](int i) {
    if (cells.IBOUND[i] > 0) return !is_steady && cells.depth(i) < -LITTLE * cells.film(i);
    return may_wait && could_be_wetted(grid, cells, i);
  };
  int i = 0;
  while (i < cells.count && !is_unsettled(i)) ++i;
  return i;
}

/// Tells what keeps such a cell from rest. None waits to be wetted after the last iteration.
Imbalance unsettled_cell(const GRIDDATA& grid, const LayerCells& cells, int i) {
  const std::string place = cell_text(grid, (cells.layer.number - 1) * cells.count + i + 1);
  if (cells.IBOUND[i] == 0) return {1, "THE DRY CELL IN " + place};
  const bool swings = cells.water[i] > cells.film(i);
  return {1, "THE HEAD IN " + place, Imbalance::AT_REST,
          (swings ? "SWINGS FROM " + general(cells.water[i], 3) + " ABOVE TO " : "HAS FALLEN ") +
              general(-cells.depth(i), 3) + " BELOW THE BOTTOM OF ITS CELL"};
}

/// Water thinner than this part of a cell's height, or of a tenth of its width if that is less.
/// That changes results, though hardly: it is how deep drained ground stands.
void choose_films(const GRIDDATA& grid, FlowLayer& layer) {
  constexpr float PART = 1E-4F, HEIGHT_FOR_WIDTH = 0.1F;
  for (int r = 1; r <= grid.NROWS; ++r)
    for (int c = 1; c <= grid.NCOLS; ++c) {
      const float height =
          std::max(grid.top(layer.number)(c, r) - grid.bottom(layer.number)(c, r), 0.0F);
      const float usual = HEIGHT_FOR_WIDTH * std::min(grid.DELR(c), grid.DELC(r));
      layer.tables.film(c, r) = PART * (layer.open_top ? usual : std::min(height, usual));
    }
}

}  // namespace

void watch_water_tables(const GRIDDATA& grid, FLOWDATA& flow, FlowLayer& layer) {
  WaterTables& tables = layer.tables;
  const auto make_room = [&grid](auto&... arrays) {
    (arrays.allocate(grid.NCOLS, grid.NROWS), ...);
  };
  if (layer.rebuilt) {
    make_room(tables.film, tables.water, tables.way, tables.lacks, tables.runs_dry, tables.wetted);
    if (flow.is_balanced.empty()) make_room(flow.is_balanced, flow.part);
    choose_films(grid, layer);
    if (grid.active(EVT) || grid.active(ETS) || grid.active(UZF) || grid.active(ZOR))
      make_room(tables.uptake);
  }
  if (layer.number == 1 || !(layer.free_fall || flow.layer(layer.number - 1).rebuilt)) return;
  make_room(tables.fall, tables.joined);
  if (!layer.rebuilt && !flow.layer(layer.number - 1).tables.film.empty())
    make_room(flow.layer(layer.number - 1).tables.spared);
  if (layer.skips_half) make_room(tables.free);
}

void set_water_levels(const Iteration& now, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  flow.KITERNO = now.KITERNO;
  flow.is_steady = grid.SSFLAG(now.KPERIOD) != 0;
  flow.times_formed = now.KITERNO <= 1 ? 0 : flow.times_formed + 1;
  WaterDepths depths;
  if (now.KITERNO <= 1) {
    std::fill(flow.is_balanced.begin(), flow.is_balanced.end(), std::uint8_t(0));
    std::fill(flow.part.begin(), flow.part.end(), 1.0F);
    for (FlowLayer& layer : flow.layers) begin(grid, layer);
  } else if (!flow.is_balanced.empty()) {
    const double per_time = flow.is_steady ? 0 : 1 / double(select<BASDATA>(GRIDNUM).DELT);
    // SIP makes one sweep at a time.
    const ColumnSettings settings{per_time, flow.joint_part(), !grid.active(SIP)};
    depths = find_depths(LayerStack(grid, flow), settings, flow);
  }
  for (FlowLayer& layer : flow.layers) {
    if (!depths.values.empty()) apply(depths, grid, layer);
    note_depths(grid, depths, layer);
    std::fill(layer.tables.uptake.begin(), layer.tables.uptake.end(), 0.0F);
  }
}

void fade_films(GRIDDATA& grid, const FLOWDATA& flow, int layer, int row) {
  if (!flow.layer(layer).tables.has_films) return;
  const LayerCells cells(grid, flow.layer(layer));
  float* CONDROW = grid.CONDROW.slice(layer).data();
  float* CONDCOL = grid.CONDCOL.slice(layer).data();
  const double* HNEW = grid.HNEW.slice(layer).data();
  for (int i = (row - 1) * cells.columns; i < row * cells.columns; ++i) {
    if (cells.IBOUND[i] <= 0 || cells.water[i] >= cells.film(i)) continue;
    const auto part = float(cells.fading(i, cells.water[i]));
    cells.visit_beside(i, [&](int neighbour, double, bool in_row) {
      if (HNEW[neighbour] < HNEW[i]) (in_row ? CONDROW : CONDCOL)[std::min(i, neighbour)] *= part;
    });
  }
}

Imbalance water_table_imbalance(int last, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  for (const FlowLayer& layer : flow.layers) {
    if (layer.tables.water.empty()) continue;
    const LayerCells cells(grid, layer);
    const int i = first_unsettled(grid, cells, flow.is_steady, has_turn_left(flow, last));
    if (i < cells.count) return unsettled_cell(grid, cells, i);
  }
  return {};
}

void warn_of_missed_wetting(int last, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  FLOWDATA& flow = select<FLOWDATA>(GRIDNUM);
  // An interval above all iterations is how wetting is switched off.
  if (flow.IWETINTVL > last || has_turn_left(flow, last)) return;
  OddCells missed("CELLS COULD STILL BE WETTED WHEN THE OUTER ITERATIONS RAN OUT: ALLOW MORE");
  for (const FlowLayer& layer : flow.layers) {
    const LayerCells cells(grid, layer);
    for (int i = 0; i < cells.count; ++i)
      if (could_be_wetted(grid, cells, i)) missed.note((layer.number - 1) * cells.count + i + 1);
  }
  missed.warn_of_more(flow.missed_wetting);
}
