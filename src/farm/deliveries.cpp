#include "farm/deliveries.hpp"

#include <algorithm>

namespace {

/// What a farm still asks for when the deliveries of the lower ranks are used up.
double unmet_demand(const ZORDATA& zor, int farm, std::size_t rank) {
  double unmet = demand_of(zor, zor.farm(farm));
  for (std::size_t r = 0; r < rank; ++r) unmet -= zor.water(farm).deliveries[r].rate;
  return std::max(unmet, 0.0);
}

/// What a well field can still pump for others when the lower ranks have theirs.
double capacity_left(const FarmWater& well_field, std::size_t rank) {
  double left = well_field.QMAXF;
  for (std::size_t r = 0; r < rank; ++r) left += std::min(well_field.deliveries[r].rate, 0.0);
  return std::max(left, 0.0);
}

/// What a farm took of this delivery in the iteration before.
double taken_before(const FarmWater& customer, std::size_t rank) {
  double taken = customer.supply.non_routed;
  for (std::size_t r = 0; r < rank; ++r) taken -= customer.deliveries[r].rate;
  return std::max(taken, 0.0);
}

}  // namespace

double demand_of(const ZORDATA& zor, const Farm& farm) {
  double demand = 0;
  for (int i = farm.first_cell; i <= farm.last_cell; ++i)
    demand += zor.cell_waters[std::size_t(i - 1)].delivered;
  return demand;
}

void take_deliveries(const std::vector<Delivery>& deliveries, double demand, Supply& supply) {
  supply.non_routed = supply.to_canal = supply.to_wells = 0;
  for (const Delivery& delivery : deliveries) {
    const double needed = std::max(demand - supply.non_routed, 0.0);
    const bool comes_whole = delivery.use > 0;
    const double surplus = std::max(delivery.rate - needed, 0.0);
    supply.non_routed += comes_whole ? delivery.rate : delivery.rate - surplus;
    if (delivery.use == 1) supply.to_canal += surplus;
    if (delivery.use == 2) supply.to_wells += surplus;
  }
}

void reset_deliveries(ZORDATA& zor) {
  for (std::size_t f = 0; f < zor.farms.size(); ++f)
    zor.farm_waters[f].deliveries = zor.farms[f].deliveries;
}

void share_well_fields(ZORDATA& zor) {
  const auto ranks = std::size_t(zor.settings.INONRDFL == 1 ? zor.settings.MAXNRDTYP : 0);
  for (std::size_t rank = 0; rank < ranks; ++rank) {
    // A rank has one well field: the last one that is named.
    struct Customer {
      int farm;
      double unmet;
    };
    std::vector<Customer> customers;
    double demand = 0;
    int well_field = 0;
    for (int f = 1; f <= zor.settings.NFARM; ++f) {
      const int source = -zor.farm(f).deliveries[rank].use;
      if (source <= 0) continue;
      well_field = source;
      customers.push_back({f, unmet_demand(zor, f, rank)});
      demand += customers.back().unmet;
    }
    if (well_field == 0) continue;
    const double delivered = std::min(demand, capacity_left(zor.water(well_field), rank));
    // Who gives up land takes less than that.
    const bool takes_all = !zor.settings.changes_land() || zor.open.lacks_well_fields();
    double taken = 0;
    for (const Customer& customer : customers) {
      FarmWater& water = zor.water(customer.farm);
      const double offered = demand > 0 ? delivered * customer.unmet / demand : 0;
      taken += takes_all ? offered : std::min(offered, taken_before(water, rank));
      water.deliveries[rank] = {offered, 0};
    }
    zor.water(well_field).deliveries[rank] = {-taken, 0};
  }
}
