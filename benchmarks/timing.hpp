// Times a piece of work: the shortest of a few runs, in seconds.
#pragma once

#include <algorithm>
#include <chrono>

template <class Work>
double shortest_run(Work&& work, int runs = 5) {
  double shortest = 1e30;
  for (int i = 0; i < runs; ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    shortest = std::min(shortest, time.count());
  }
  return shortest;
}
