// Water that passes from lake to lake over the sills between them.
#pragma once

#include <cstddef>
#include <vector>

#include "lakes/basin.hpp"

struct Pond {
  const Basin* basin;
  double stage;
};

/// Two lakes, by their places in a list, that share what stands above this elevation.
struct Sill {
  std::size_t lake, other;
  double elevation;
};

struct ConnectedLakes {
  std::vector<Pond> ponds;
  std::vector<Sill> sills;
};

/// Lakes that water joins, directly or through others: their places, upwards.
using LakeSet = std::vector<std::size_t>;
/// Finds the sets of two lakes and more.
std::vector<LakeSet> find_sets(const ConnectedLakes& lakes);

/// Lets the water above the sills run until both lakes are level or the upper one stands at the
/// sill. Lakes with several sills spill over all of them alike. Returns the volume that each lake
/// has gained.
std::vector<double> settle(ConnectedLakes& lakes);
