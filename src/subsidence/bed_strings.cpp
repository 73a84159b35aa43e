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

// The head of a node changes by x from the start of the step. With the conductance a, the storage S
// of the side on which the node is taken to be, and its neighbours' heads h:
//   a (h[k-1] - h[k]) + a (h[k+1] - h[k]) + released[k] = 0,  released[k] = constant - S x[k].
// Elimination runs from the centre to the face and leaves x[k] = (a x[k-1] + change[k]) / pivot[k],
// so that the last pivot tells how the strings answer the head outside.
bool StringSolver::solve_once(const StringBlock& block, StringExchange& exchange) {
  const StringValues a = block.conductance, elastic = block.elastic, virgin = block.virgin,
                     face = block.face;
  // A node behind the centre would always have the centre's head.
  StringValues inner_change{}, inner_part, inner_before = load(block.before, nodes_ - 1);
  inner_part.fill(1);
  for (int k = nodes_ - 1; k >= 0; --k) {
    const double share = k == nodes_ - 1 ? 0.5 : 1, outwards = k == 0 ? 2 : 1;
    const StringValues now = load(block.now, k), before = load(block.before, k),
                       lowest = load(block.lowest, k),
                       outer = k == 0 ? face : load(block.before, k - 1);
    StringValues change, part;
    for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
      const Release r = release(elastic[i], virgin[i], before[i], now[i], lowest[i]);
      const double constant = r.total + r.storage * (now[i] - before[i]);
      const double pivot = a[i] * (outwards + 1 - inner_part[i]) + share * r.storage;
      const double known = a[i] * (outwards * (outer[i] - before[i]) + inner_before[i] - before[i] +
                                   inner_change[i]) +
                           share * constant;
      const double inverse = 1 / pivot;
      part[i] = a[i] * inverse;
      change[i] = known * inverse;
    }
    per_change_[std::size_t(k)] = inner_part = part;
    change_[std::size_t(k)] = inner_change = change;
    inner_before = before;
  }

  for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i)
    exchange.slope[i] = 2 * a[i] * (2 * inner_part[i] - 1);
  StringValues outer_change{}, switched{};
  for (int k = 0; k < nodes_; ++k) {
    const StringValues old = load(block.now, k), before = load(block.before, k),
                       lowest = load(block.lowest, k);
    const StringValues &part = per_change_[std::size_t(k)], &change = change_[std::size_t(k)];
    StringValues now;
    for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
      outer_change[i] = part[i] * outer_change[i] + change[i];
      now[i] = before[i] + outer_change[i];
      const double limit = std::min(lowest[i], before[i]);
      switched[i] += std::fabs((old[i] < limit ? 1.0 : 0.0) - (now[i] < limit ? 1.0 : 0.0));
    }
    if (k == 0)
      for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i)
        exchange.flow[i] = 2 * a[i] * (before[i] - face[i] + outer_change[i]);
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
    const double share = k == nodes - 1 ? 0.5 : 1;
    const StringValues now = load(block.now, k), before = load(block.before, k);
    StringValues lowest = load(block.lowest, k);
    for (std::size_t i = 0; i < STRINGS_IN_BLOCK; ++i) {
      const Release r = release(block.elastic[i], block.virgin[i], before[i], now[i], lowest[i]);
      sum.total[i] += share * r.total;
      sum.virgin[i] += share * r.virgin;
      lowest[i] = std::min({lowest[i], before[i], now[i]});
    }
    store(lowest, block.lowest, k);
    store(now, block.before, k);
  }
  return sum;
}
