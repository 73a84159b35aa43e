/*
 * Decides how much water the wells of a farm may pump and spreads the farm's need over them. Farm
 * wells are first linked to multi-node wells; capacities are then restored, summed up and cut as
 * the solution shows what a well can give. Later steps work from QMAX, the capacity for the
 * moment, and from the sum of it in QMAXF, so that sum must be renewed when a capacity changes.
 * Rates end up in the cell equations or in the request to a multi-node well, which several farm
 * wells may share.
 */
#include "farm/well_rates.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

void sum_capacities(const GRIDDATA& grid, const MNWDATA* mnw, ZORDATA& zor) {
  for (std::size_t f = 0; f < zor.farms.size(); ++f) {
    FarmWater& water = zor.farm_waters[f];
    water.QMAXF = water.active_wells = 0;
    for (const int w : zor.farms[f].wells) {
      const FarmWell& well = zor.well(w);
      // Wells that can't pump add no capacity, as the farm would otherwise count on water that
      // pump doesn't deliver.
      if (pumped_cell(grid, mnw, well) == 0) continue;
      water.QMAXF += well.QMAX;
      ++water.active_wells;
    }
  }
}

// --- Multi-node wells ---

[[noreturn]] void stop_for_choice(int wells, const FarmWell& well) {
  list_line(" THERE ARE ", integer(wells, 3),
            " MNW-NODES ASSOCIATED WITH THE FOLLOWING ROW AND COLUM OF A SINGLE-LAYER ZOR-WELL "
            "LOCATION:");
  list_line(" ROW: ", integer(well.cell.row, 6), ", COL.: ", integer(well.cell.column, 6),
            ", FARM-WELL ID: ", integer(well.id, 6));
  list_line(" YOU HAVE TWO OPTIONS TO CORRECT THE ERROR:");
  list_line(
      " A.) INSTEAD OF A ZERO LAYER NUMBER, ENTER THE LAYER NUMBER OF THE MNW-NODE LINKED TO THE "
      "ZOR-WELL INTO THE ZOR WELL-LIST.");
  list_line(" B.) DELETE ALL BUT ONE MNW-NODE ENTRIES WITH THE SAME ROW AND COLUM.");
  halt_after_telling("a farm well could belong to several multi-node wells");
}

/// Finds the nodes of multi-node wells by the column of cells that they stand in.
class NodeFinder {
 public:
  NodeFinder(const GRIDDATA& grid, const MNWDATA& mnw) : grid_(grid), mnw_(mnw) {
    for (int row = 1; row <= mnw.NMNWNODE; ++row)
      by_place_.emplace_back(place_of(grid.cell_at(mnw.MNWTAB(row).cell)), row);
    // Sorts by place and then by row of the table, which keeps the nodes of a column together for
    // the binary search.
    std::sort(by_place_.begin(), by_place_.end());
  }

  /// The number of the multi-node well with a node in the farm well's cell, or in its column when
  /// it names no layer: there one with several nodes comes first, and others must be alone. 0 for
  /// none.
  int well_at(const FarmWell& well) const {
    int single = 0, singles = 0;
    const int place = place_of(well.cell);
    // Rows count from 1, so a pair with 0 stands before the first node of this place.
    for (auto next = std::lower_bound(by_place_.begin(), by_place_.end(), std::pair(place, 0));
         next != by_place_.end() && next->first == place; ++next) {
      const WellNode& node = mnw_.MNWTAB(next->second);
      if (well.cell.layer == grid_.cell_at(node.cell).layer) return node.well;
      // A well that names a layer is matched with a node in that layer and no other.
      if (well.cell.layer != 0) continue;
      const MultiNodeWell& owner = mnw_.well(node.well);
      if (owner.first < owner.last) return node.well;
      single = node.well;
      ++singles;
    }
    if (singles > 1) stop_for_choice(singles, well);
    return single;
  }

 private:
  // Puts all layers into layer 1, so that cells above each other get the same number.
  int place_of(const Cell& cell) const { return grid_.cell_number({1, cell.row, cell.column}); }

  const GRIDDATA& grid_;
  const MNWDATA& mnw_;
  std::vector<std::pair<int, int>> by_place_;  ///< with the node's row of the table
};

}  // namespace

int pumped_cell(const GRIDDATA& grid, const MNWDATA* mnw, const FarmWell& well) {
  const auto if_active = [&](int cell) { return grid.IBOUND.flat()(cell) > 0 ? cell : 0; };
  // The link was looked for and not found, so there is no node to pump from.
  if (well.in_multi_node_well && well.multi_node_well == 0) return 0;
  if (well.cell.layer > 0) return if_active(grid.cell_number(well.cell));
  // Layer 0 gets here for wells in a multi-node well, so `mnw` must not be null. The first active
  // node in the farm well's row and column counts; the others of that well may stand elsewhere.
  for (const WellNode& node : mnw->nodes_of(mnw->well(well.multi_node_well))) {
    const Cell cell = grid.cell_at(node.cell);
    if (cell.row == well.cell.row && cell.column == well.cell.column && if_active(node.cell) > 0)
      return node.cell;
  }
  return 0;
}

double given_part(const MNWDATA& mnw, const MultiNodeWell& well) {
  double rate = 0;
  for (const WellNode& node : mnw.nodes_of(well)) rate += node.rate;
  // Nothing asked for counts as fully given, which also avoids dividing by 0. Pumping is negative
  // on both sides: -60 of -80 gives 0.75.
  return well.desired == 0 ? 1 : rate / well.desired;
}

void link_wells(const GRIDDATA& grid, const MNWDATA& mnw, ZORDATA& zor) {
  const NodeFinder finder(grid, mnw);
  for (FarmWell& well : zor.wells) {
    // Forgets the link of the last period, whose multi-node wells may have been others.
    well.multi_node_well = 0;
    if (!well.in_multi_node_well) continue;
    well.multi_node_well = finder.well_at(well);
    if (well.multi_node_well != 0) continue;
    list_line();
    list_warning(" WARNING: NO MULTI-NODE WELL STANDS AT FARM WELL", integer(well.id, 8), ": ROW",
                 integer(well.cell.row, 6), ", COLUMN", integer(well.cell.column, 6),
                 ". IT PUMPS NOTHING");
  }
}

void cut_capacities(const GRIDDATA& grid, MNWDATA& mnw, ZORDATA& zor) {
  for (FarmWell& well : zor.wells) {
    // A rate of 0 or more says nothing about what the well could pump.
    if (well.multi_node_well == 0 || well.rate >= 0) continue;
    MultiNodeWell& source = mnw.well(well.multi_node_well);
    take_solved_heads(mnw, grid, source);
    // Those without a limit or dry cells only wait for the heads to settle.
    const double given = given_part(mnw, source);
    const bool is_held_back = source.limited || source.shut || given == 0;
    // A well at -50 whose source gives 0.6 of its request keeps a capacity of 30. If the source
    // takes in water on balance, the part is negative and the capacity becomes 0. The small margin
    // ignores rounding.
    if (is_held_back && given < 1 - 1E-6) well.QMAX = -well.rate * std::max(given, 0.0);
  }
}

void restore_capacities(bool has_multi_node_wells, ZORDATA& zor) {
  const auto restore = [&zor](const std::optional<std::size_t>& nominal) {
    if (!nominal) return;
    for (FarmWell& well : zor.wells)
      if (well.auxiliary[*nominal] != 0) well.QMAX = well.auxiliary[*nominal];
  };
  if (has_multi_node_wells) restore(zor.QMAXRESET);
  // Comes last, so its value wins where a well has both.
  restore(zor.NOCIRNOQ);
}

void limit_wells(const GRIDDATA& grid, const MNWDATA* mnw, ZORDATA& zor) {
  if (zor.open.restores_wells()) restore_capacities(mnw != nullptr, zor);
  // Must follow the restoring, or the farm's total would still hold the cut capacities.
  sum_capacities(grid, mnw, zor);
}

void close_idle_wells(const GRIDDATA& grid, const MNWDATA* mnw, ZORDATA& zor) {
  if (!zor.NOCIRNOQ) return;
  std::map<std::pair<int, int>, double> delivered;  // by column and row of such wells
  // Begins with 0 for the place of such a well; a place that no cell of the list matches therefore
  // counts as needing nothing.
  for (const FarmWell& well : zor.wells)
    if (well.auxiliary[*zor.NOCIRNOQ] != 0) delivered[{well.cell.column, well.cell.row}] = 0;
  for (std::size_t i = 0; i < zor.cells.size(); ++i)
    if (const auto found = delivered.find({zor.cells[i].column, zor.cells[i].row});
        found != delivered.end())
      found->second = zor.cell_waters[i].delivered;
  for (FarmWell& well : zor.wells)
    if (well.auxiliary[*zor.NOCIRNOQ] != 0 &&
        delivered[{well.cell.column, well.cell.row}] < NOTHING)
      well.QMAX = 0;
  // The farm's total must lose the capacities that were just set to 0.
  sum_capacities(grid, mnw, zor);
}

// Wells below the equal share pump all they can, and the others make up for it in proportion to
// what they have above the share. For capacities of 10, 50 and 60 and a need of 90, the share is
// 30, 20 are missing and 50 are spare: the wells pump 10, 38 and 42. As the spare part exceeds the
// missing one by the capacity not needed, no well goes beyond its own.
std::vector<double> share_pumping(const std::vector<double>& capacities, double needed) {
  const double share = needed / double(capacities.size());
  double all = 0, missing = 0, spare = 0;
  for (const double capacity : capacities) {
    all += capacity;
    (capacity > share ? spare : missing) += std::fabs(capacity - share);
  }
  std::vector<double> rates;
  for (const double capacity : capacities)
    rates.push_back(all < needed || capacity <= share
                        ? -capacity
                        : -(share + missing * (capacity - share) / spare));
  return rates;
}

void pump(GRIDDATA& grid, MNWDATA* mnw, ZORDATA& zor) {
  // Clears the requests before the loop over the farms, since wells of several farms may add to
  // the same one.
  for (const FarmWell& well : zor.wells)
    if (well.multi_node_well > 0) mnw->well(well.multi_node_well).ask_for(0);
  for (std::size_t f = 0; f < zor.farms.size(); ++f) {
    std::vector<FarmWell*> open;
    std::vector<double> capacities;
    for (const int w : zor.farms[f].wells) {
      FarmWell& well = zor.well(w);
      // Wells passed over below must not keep the rate of the last iteration.
      well.rate = 0;
      if (pumped_cell(grid, mnw, well) == 0) continue;
      open.push_back(&well);
      capacities.push_back(well.QMAX);
    }
    const std::vector<double> rates = share_pumping(capacities, zor.farm_waters[f].supply.pumping);
    for (std::size_t i = 0; i < open.size(); ++i) {
      FarmWell& well = *open[i];
      well.rate = rates[i];
      if (well.multi_node_well == 0) {
        add_term(grid, grid.cell_number(well.cell), {0, well.rate});
        continue;
      }
      MultiNodeWell& source = mnw->well(well.multi_node_well);
      // Adds to what earlier farm wells asked for: -20 and then -30 make -50.
      source.ask_for(source.period_desired + well.rate);
    }
  }
}
