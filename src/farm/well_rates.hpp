// How the wells of a farm share what it needs.
#pragma once

#include "boundaries/gwf2mnw17.hpp"
#include "farm/zordata.hpp"

/// Finds the multi-node wells that farm wells belong to, at the start of a stress period.
void link_wells(const GRIDDATA& grid, const MNWDATA& mnw, ZORDATA& zor);

/// The cell that a well's water comes from, the highest one of a multi-node well; 0 when it can't
/// pump.
int pumped_cell(const GRIDDATA& grid, const MNWDATA* mnw, const FarmWell& well);
/// What a multi-node well gives, as a part of what it is asked for.
double given_part(const MNWDATA& mnw, const MultiNodeWell& well);

/// A multi-node well that stands at its limit may give less than it is asked for. Once the heads
/// are solved, that is the capacity of its farm wells until they are read again.
void cut_capacities(const GRIDDATA& grid, MNWDATA& mnw, ZORDATA& zor);
/// Gives the wells back the nominal capacities that their auxiliary values name.
void restore_capacities(bool has_multi_node_wells, ZORDATA& zor);
/// Sets what the wells can pump in this iteration. `mnw` is null without multi-node wells.
void limit_wells(const GRIDDATA& grid, const MNWDATA* mnw, ZORDATA& zor);
/// Closes the wells that only serve their own cell where that cell needs nothing.
void close_idle_wells(const GRIDDATA& grid, const MNWDATA* mnw, ZORDATA& zor);

/// The rates of wells of these capacities that together pump what is needed, or all they can.
/// Negative when they pump.
std::vector<double> share_pumping(const std::vector<double>& capacities, double needed);
/// Sets the wells' rates, in the cell equations or as what multi-node wells are asked for.
void pump(GRIDDATA& grid, MNWDATA* mnw, ZORDATA& zor);
