/*
 * Lists budget lines with the volume on the left and the rate on the right, list_discrepancy
 * passing its differences through list_total.
 */
#include "utilities/budget_table.hpp"

void list_total(const char* label, int margin, int between, const BudgetTotal& total,
                double largest_plain) {
  list_line();
  list_line(blanks(std::size_t(margin)), label, budget_value(total.volume, largest_plain),
            blanks(std::size_t(between)), label, budget_value(total.rate, largest_plain));
}

void list_discrepancy(const BudgetTotal& in, const BudgetTotal& out) {
  // Below this limit a negative difference still fits 17 characters: a sign, 11 digits, the point
  // and 4 decimals.
  constexpr double LARGEST_PLAIN = 9.99999E+10;
  list_total("IN - OUT =", 12, 14, {in.volume - out.volume, in.rate - out.rate}, LARGEST_PLAIN);
  list_line();
  list_line(" PERCENT DISCREPANCY =", fixed(percent_discrepancy(in.volume, out.volume), 15, 2),
            "     PERCENT DISCREPANCY =", fixed(percent_discrepancy(in.rate, out.rate), 15, 2));
  for (int i = 0; i < 3; ++i) list_line();
}
