// Times a piece of work: the shortest of a few runs, in seconds.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <utility>

/// Whether the benchmark need only show that it still works: TELLURA_TRIAL is set. Then it does
/// everything once, and small models do.
inline bool is_trial() { return std::getenv("TELLURA_TRIAL") != nullptr; }

template <class Work>
double shortest_run(Work&& work, int runs = 5) {
  double shortest = 1e30;
  for (int i = 0; i < (is_trial() ? 1 : runs); ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    shortest = std::min(shortest, time.count());
  }
  return shortest;
}

/// The same for two that take turns, so that a busy machine slows them down alike.
template <class Ours, class Peer>
std::pair<double, double> shortest_runs(Ours&& ours, Peer&& peer, int turns = 25) {
  std::pair<double, double> shortest(1e30, 1e30);
  for (int turn = 0; turn < (is_trial() ? 1 : turns); ++turn) {
    shortest.first = std::min(shortest.first, shortest_run(ours, 1));
    shortest.second = std::min(shortest.second, shortest_run(peer, 1));
  }
  return shortest;
}
