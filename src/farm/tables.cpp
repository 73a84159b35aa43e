#include "farm/tables.hpp"

#include <cmath>

#include "utilities/files.hpp"
#include "utilities/listing.hpp"

namespace {

constexpr int FACTORS_UNIT = 100;

/// Reads a list with a factor for each field.
void read_factors(int unit, std::vector<double>& factors) {
  Table list(unit, 2);
  for (double& factor : factors) {
    InputLine words = list.next_record();
    factor = list.next_value(words, 2);
  }
}

/// Takes what follows "SFAC": a factor for the scaled fields, or where to find one for each field.
void take_factors(InputLine words, const ScaledFields& scaled, std::vector<double>& factors) {
  InputLine place = words;
  const std::string control = scaled.may_be_listed ? next_upper_word(place) : "";
  if (control == "EXTERNAL") {
    const int unit = next_integer(place);
    list_line(" READING SCALE FACTOR LIST ON UNIT", integer(unit, 4));
    read_factors(unit, factors);
  } else if (control == "OPEN/CLOSE") {
    const std::string name = next_word(place);
    const int unit = free_unit(FACTORS_UNIT);
    list_line();
    list_line(" OPENING SCALE FACTOR LIST FILE ON UNIT", integer(unit, 4), ":");
    list_line(" ", name);
    open_input(unit, name);
    read_factors(unit, factors);
    close_file(unit);
  } else {
    const double factor = next_double(words);
    if (scaled.first == 0) {
      list_line(" LIST SCALING FACTOR=", general(factor, 12, 5));
      bad_input(words, "THE SCALE FACTOR DOES NOT APPLY TO ANY FIELD");
    }
    print_scale_factor(factor, scaled.first, scaled.last, scaled.may_be_listed ? " -" : "-");
    for (int field = scaled.first; field <= scaled.last; ++field)
      factors[std::size_t(field - 1)] = factor;
    return;
  }
  list_line(" FIELD     SCALE FACTOR");
  for (std::size_t i = 0; i < factors.size(); ++i)
    list_line(" ", integer(int(i) + 1, 5), general(factors[i], 17, 5));
}

}  // namespace

Table::Table(int unit, std::size_t fields, const ScaledFields& scaled)
    : records_(unit, true, ANY_WIDTH), factors_(fields, 1.0) {
  const InputLine line = records_.next();
  InputLine words = line;
  const std::string control = next_upper_word(words);
  if (control == "CONSTANT")
    constant_ = words;
  else if (control == "SFAC")
    take_factors(words, scaled, factors_);
  else
    records_.take_back(line);
}

InputLine Table::next_record() {
  if (constant_) return *constant_;
  InputLine words = records_.next();
  next_double(words);
  return words;
}

double Table::next_value(InputLine& words, int field) const {
  const double value = next_double(words) * factors_[std::size_t(field - 1)];
  if (!std::isfinite(value)) bad_input(words, "THE SCALED VALUE IS TOO LARGE");
  return value;
}
