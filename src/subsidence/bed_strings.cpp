#include "subsidence/bed_strings.hpp"

#include <algorithm>
#include <cmath>

#include "subsidence/interbeds.hpp"

namespace {

StringValues load(const double* values, int node) {
  StringValues loaded;
  std::copy_n(values + std::ptrdiff_t(node) * STRINGS_IN_BLOCK, STRINGS_IN_BLOCK, loaded.data());
  return loaded;
}
void store(const StringValues& values, double* to, int node) {
  std::copy_n(values.data(), STRINGS_IN_BLOCK, to + std::ptrdiff_t(node) * STRINGS_IN_BLOCK);
}

}  // namespace

StringSolver::StringSolver(int nodes)
    : nodes_(nodes), change_(std::size_t(nodes)), per_change_(std::size_t(nodes)) {}

// The head h of a node changes by x in the step. With the conductance a and the storage S on that
// side of its lowest head where the node is taken to be:
//   a (h[k+1] - h[k]) + a (h[k-1] - h[k]) - S x[k] - kept[k] = 0.
// Elimination runs from the centre to the face and leaves x[k] = part[k] x[k+1] + change[k],
// so that the last pivot tells how the strings answer the head outside.
bool StringSolver::solve_once(const StringBlock& block, StringExchange& exchange) {
  const StringValues a = block.conductance, elastic = block.elastic, virgin = block.virgin,
                     face = block.face;
  const int last = nodes_ - 1;
  // A node behind the centre would always have the centre's head.
  StringValues inner_change{}, inner_part, inner_before = load(block.before, 0);
  inner_part.fill(1);
  for (int k = 0; k <= last; ++k) {
    const double share = k == 0 ? 0.5 : 1, outwards = k == last ? 2 : 1;
    const StringValues now = load(block.now, k), before = load(block.before, k),
                       lowest = load(block.lowest, k),
                       outer = k == last ? face : load(block.before, k + 1);
    StringValues change, part;
    for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
      const BedStorage bed = bed_storage(elastic[i], virgin[i], before[i], now[i], lowest[i]);
      const double pivot = a[i] * (outwards + 1 - inner_part[i]) + share * bed.storage;
      const double known = a[i] * (outwards * (outer[i] - before[i]) + inner_before[i] - before[i] +
                                   inner_change[i]) -
                           share * bed.kept;
      const double inverse = 1 / pivot;
      part[i] = a[i] * inverse;
      change[i] = known * inverse;
    }
    per_change_[std::size_t(k)] = inner_part = part;
    change_[std::size_t(k)] = inner_change = change;
    inner_before = before;
  }

  for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
    exchange.flow[i] = 2 * a[i] * (inner_before[i] - face[i] + inner_change[i]);
    exchange.slope[i] = 2 * a[i] * (2 * inner_part[i] - 1);
  }
  StringValues outer_change{}, switched{};
  for (int k = last; k >= 0; --k) {
    const StringValues old = load(block.now, k), before = load(block.before, k),
                       lowest = load(block.lowest, k);
    const StringValues &part = per_change_[std::size_t(k)], &change = change_[std::size_t(k)];
    StringValues now;
#pragma GCC unroll 1  // unrolled, it would not be vectorised
    for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
      outer_change[i] = part[i] * outer_change[i] + change[i];
      now[i] = before[i] + outer_change[i];
      const double limit = std::min(lowest[i], before[i]);
      switched[i] += std::fabs((old[i] < limit ? 1.0 : 0.0) - (now[i] < limit ? 1.0 : 0.0));
    }
    store(now, block.now, k);
  }
  return std::all_of(switched.begin(), switched.end(), [](double count) { return count == 0; });
}

// Which storage a node has follows from its new head. After the first pass nodes change sides in
// one direction only, so the passes end.
StringExchange StringSolver::solve(const StringBlock& block) {
  StringExchange exchange;
  for (int pass = 0; !solve_once(block, exchange) && pass <= nodes_; ++pass) {
  }
  return exchange;
}

StringRelease finish_step(const StringBlock& block, int nodes) {
  StringRelease sum;
  for (int k = 0; k < nodes; ++k) {
    const double share = k == 0 ? 0.5 : 1;
    const StringValues now = load(block.now, k), before = load(block.before, k);
    StringValues lowest = load(block.lowest, k);
    for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
      const Release r = release(block.elastic[i], block.virgin[i], before[i], now[i], lowest[i]);
      sum.total[i] += share * r.total;
      sum.virgin[i] += share * r.virgin;
      lowest[i] = std::min(lowest[i], now[i]);
    }
    store(lowest, block.lowest, k);
    store(now, block.before, k);
  }
  return sum;
}
