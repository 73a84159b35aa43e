// Deliveries that no stream carries.
#pragma once

#include "farm/zordata.hpp"

/// What a farm needs in all, and may take from these sources.
struct Request {
  double demand = 0;
  double canal = demand, not_routed = demand;
};

/// What the farm's land asks for, from any source.
double demand_of(const ZORDATA& zor, const Farm& farm);

/// Takes the deliveries in the order of their ranks, as much as is needed for this demand, and
/// those whole that must be: what is too much goes to the canal or into the wells.
void take_deliveries(const std::vector<Delivery>& deliveries, double demand, Supply& supply);

/// Begins with the deliveries that were read for the stress period.
void reset_deliveries(ZORDATA& zor);
/// Lets the wells of farms fill the deliveries that others expect of them.
void share_well_fields(ZORDATA& zor);
