// Long sums that the processor adds up side by side.
#pragma once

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
