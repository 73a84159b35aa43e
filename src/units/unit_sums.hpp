// Properties of cells as sums over the units: each counts with its part between two elevations.
#pragma once

#include <vector>

#include "units/gwf2huf7.hpp"

/// Resistivity of a unit without vertical conductivity. Sums that hold any part of it are above
/// NO_WAY_THROUGH.
inline constexpr float CLOSED = 1E38F;
inline constexpr double NO_WAY_THROUGH = 1E30;

/// Two elevations in each column of a row.
struct Span {
  std::vector<double> from, to;
  explicit Span(int columns) : from(std::size_t(columns)), to(from) {}
};

/// Mean of 10^(-coefficient x depth) between two elevations.
double SGWF2HUF7MULTKDEP(double coefficient, double upper, double lower, double surface);

using UnitProperty = Array2<float> HydrogeologicUnit::*;
/// Adds property x thickness for the part of a unit between two elevations, in `count` columns of a
/// row. Conductivities fade with depth.
void add_part(const HUFDATA& huf, const HydrogeologicUnit& unit, UnitProperty property, int row,
              int first_column, std::size_t count, const double* from, const double* to,
              double* sum);
/// The same for all units together, from 0.
void sum_units(const HUFDATA& huf, UnitProperty property, int row, const Span& span,
               std::vector<double>& sum);
/// For one column at a time, as water tables ask.
UnitSums sums_of_units(const GRIDDATA& grid, const HUFDATA& huf);
