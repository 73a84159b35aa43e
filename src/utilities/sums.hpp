// Long sums, and the largest of many values, which the processor finds side by side.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>

/// The sum of term(0) to term(count - 1), in eight strands that do not wait for each other.
template <class Term>
double sum_of(std::ptrdiff_t count, Term&& term) {
  double strands[8] = {};
  std::ptrdiff_t j = 0;
  for (; j + 8 <= count; j += 8)
    for (int s = 0; s < 8; ++s) strands[s] += term(j + s);
  for (; j < count; ++j) strands[0] += term(j);
  return ((strands[0] + strands[1]) + (strands[2] + strands[3])) +
         ((strands[4] + strands[5]) + (strands[6] + strands[7]));
}

/// The largest magnitude of these values.
template <class T>
T largest_magnitude(const T* values, std::ptrdiff_t count) {
  T strands[8] = {};
  std::ptrdiff_t j = 0;
  for (; j + 8 <= count; j += 8)
    for (int s = 0; s < 8; ++s) {
      const T magnitude = std::abs(values[j + s]);
      strands[s] = magnitude > strands[s] ? magnitude : strands[s];
    }
  for (; j < count; ++j) strands[0] = std::max(strands[0], std::abs(values[j]));
  return *std::max_element(strands, strands + 8);
}
