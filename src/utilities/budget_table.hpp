// What the tables of budgets share: volumes since the run began on the left, rates on the right.
#pragma once

#include <cmath>

#include "utilities/listing.hpp"

struct BudgetTotal {
  double volume = 0, rate = 0;
};

/// A number of 17 characters: plain, unless it is tiny or at least this large.
inline Field budget_value(double value, double largest_plain = 9.99999E+11) {
  constexpr int WIDTH = 17;
  const double size = std::fabs(value);
  return size != 0 && (size >= largest_plain || size < 0.1) ? exponent(value, WIDTH, 4)
                                                            : fixed(value, WIDTH, 4);
}

/// The difference over the mean.
inline double percent_discrepancy(double in, double out) {
  return in + out == 0 ? 0 : 100 * (in - out) / ((in + out) / 2);
}

/// Lists the totals, their difference and the discrepancy.
void list_total(const char* label, int margin, int between, const BudgetTotal& total,
                double largest_plain = 9.99999E+11);
void list_discrepancy(const BudgetTotal& in, const BudgetTotal& out);
