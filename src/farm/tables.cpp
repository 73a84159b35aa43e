/*
 * Turns the records of a table into numbers, scaled field by field where factors are given. The
 * constructor looks at the first record: it keeps a constant, takes factors, or gives an ordinary
 * record back to be read again. After it come next_record, the calls of take for that record, and
 * finish at the end. They share the rest of the current line and the count of its fields, so the
 * order of the calls decides which factor applies.
 */
#include "farm/tables.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

#include "utilities/files.hpp"
#include "utilities/listing.hpp"

namespace {

constexpr int FACTORS_UNIT = 100;

/// Reads a list with a factor for each field.
void read_factors(int unit, std::vector<double>& factors) {
  Table list(unit, {"SCALE FACTORS"}, 2, factors.size());
  for (double& factor : factors) {
    list.next_record();
    list.take(factor);
  }
  list.finish();
}

/// Takes what follows "SFAC": a factor for the scaled fields, or where to find one for each field.
void take_factors(InputLine words, const ScaledFields& scaled, std::vector<double>& factors) {
  // Looks ahead on a copy, so that a plain factor is still the next word of the original.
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
    // A list on an EXTERNAL unit stays open, as it wasn't opened here.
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

Table::Table(int unit, const TableFormat& format, std::size_t fields, std::size_t records)
    : format_(format),
      needed_(format.needed == TableFormat::ALL ? fields : format.needed),
      count_(int(records)),
      records_(unit, true, ANY_WIDTH),
      factors_(fields, 1.0) {
  const InputLine line = records_.next();
  InputLine words = line;
  const std::string control = next_upper_word(words);
  if (control == "CONSTANT") {
    // The rest of the line holds the values without a record number, which next_record makes up.
    constant_ = words;
    constant_->list = format.title;
  } else if (control == "SFAC") {
    take_factors(words, format.scaled, factors_);
  } else {
    records_.take_back(line);
  }
}

void Table::next_record() {
  // Must run before the old line is replaced. A constant is checked once, in finish, not for each
  // record that repeats it.
  if (!numbers_.empty() && !constant_) check_record();
  const int place = int(numbers_.size()) + 1;
  field_ = 1;
  if (constant_) {
    words_ = *constant_;
    numbers_.push_back(place);
    return;
  }
  words_ = records_.next();
  words_.list = format_.title;
  words_.entry = place;
  words_.entries = count_;
  numbers_.push_back(next_whole(words_));
}

void Table::take(double& value) {
  go_to_field();
  // The first value after the number is field 2 and uses factors_[1]. No more values may be taken
  // than the constructor was told of.
  value = next_double(words_) * factors_[field_ - 1];
  if (!std::isfinite(value)) bad_input(words_, "THE SCALED VALUE IS TOO LARGE");
  // Tested after scaling: 75 with a factor of 0.01 passes as 0.75.
  is_no_part_ = is_no_part_ || value < 0 || value > 1;
}

void Table::take(int& value) {
  go_to_field();
  value = next_integer(words_);
}

bool Table::number_follows() const {
  InputLine words = words_;
  const std::string_view word = UGETWORD(words);
  return !word.empty() && std::string_view("+-.0123456789").find(word.front()) != word.npos;
}

// Doesn't count as a field, so the factors of the numbers that follow don't shift.
std::string Table::take_name() { return next_upper_word(words_); }

void Table::go_to_field() {
  ++field_;
  // Looks for a word before the value is taken, as afterwards the line may rightly be empty.
  is_short_ = is_short_ || (field_ <= needed_ && !more_words(words_));
}

void Table::check_record() {
  if (is_short_)
    odd_.note_missing(words_, int(needed_));
  else if (has_decimal_comma(words_.text))
    odd_.note_comma(words_);
  else
    odd_.note_left(words_);
  if (is_no_part_ && format_.holds_parts)
    no_parts_.note(words_, "A PART IS BELOW 0 OR ABOVE 1. 75 PERCENT ARE 0.75");
  is_short_ = is_no_part_ = false;
}

const std::vector<int>& Table::finish() {
  if (!numbers_.empty()) check_record();
  odd_.warn();
  no_parts_.warn();
  return numbers_;
}

int next_whole(InputLine& line) {
  constexpr double LARGEST = std::numeric_limits<int>::max();
  // Limits the value first, because converting a double beyond the range of int is undefined. 3.9
  // becomes 3.
  return int(std::clamp(next_double(line), -LARGEST, LARGEST));
}
