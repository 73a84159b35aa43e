/*
 * Reads lists of cells with their values, from the package's own file or from another one that a
 * control record names. ListRecords settles the source when it is made, then hands out records,
 * with an optional scale factor first. ULISTREAD builds on it: it takes each entry's cell, values
 * and auxiliary values into one column of the list, scales, prints and checks them. Oddities in
 * the lines are gathered on the way and reported once at the end.
 */
#include "utilities/list_reader.hpp"

#include <algorithm>
#include <array>
#include <type_traits>
#include <utility>

#include "utilities/files.hpp"
#include "utilities/listing.hpp"

// The listing's unit is open as well, but it is no source of input, so it is refused with a
// message of its own.
void check_unit(const InputLine& line, int unit, const std::string& values) {
  if (is_open(unit) && unit != listing()) return;
  bad_input(line, "UNIT", integer(unit, 5), " IS NEEDED, BUT ",
            is_open(unit) ? "HOLDS THE LISTING" : "THE NAME FILE OPENS NO FILE ON IT", ": ",
            values);
}

// The first record has to be read to learn whether it is a control record. EXTERNAL and OPEN/CLOSE
// change the unit for all records that follow, while INTERNAL is simply used up. Anything else is
// already data and is kept for next().
ListRecords::ListRecords(int input_unit, bool echo, int width)
    : unit_(input_unit), width_(width), echo_(echo) {
  const InputLine line = next();
  InputLine words = line;
  const std::string control = next_upper_word(words);
  if (control == "EXTERNAL") {
    unit_ = next_integer(words);
    if (echo) list_line(" Reading list on unit ", integer(unit_, 4));
    check_unit(line, unit_, "A LIST");
  } else if (control == "OPEN/CLOSE") {
    const std::string name = next_word(words);
    unit_ = free_unit(OPENCLOSE_UNIT);
    if (echo) {
      list_line(" ");
      list_line(" OPENING FILE ON UNIT ", integer(unit_, 4), ":");
      list_line(" ", name);
    }
    open_input(unit_, name);
    // Set once the file is open, so that the destructor closes this file but leaves a unit named
    // by EXTERNAL open for further lists.
    own_file_ = true;
  } else if (control != "INTERNAL") {
    kept_ = line;
  }
}

ListRecords::~ListRecords() {
  if (own_file_) close_file(unit_);
}

template <class T>
T ListRecords::scale_factor(int first_value, int last_value) {
  const InputLine line = next();
  InputLine words = line;
  if (next_upper_word(words) != "SFAC") {
    // The record is the first entry, not a factor; it goes back so that next() returns it again.
    take_back(line);
    return 1;
  }
  T factor;
  if constexpr (std::is_same_v<T, float>)
    factor = next_real(words);
  else
    factor = next_double(words);
  if (echo_) print_scale_factor(double(factor), first_value, last_value);
  return factor;
}
// The template's body stands in this file, so the two types that callers use are instantiated
// here.
template float ListRecords::scale_factor(int, int);
template double ListRecords::scale_factor(int, int);

InputLine ListRecords::next() {
  // exchange empties kept_, so a kept record is handed out once before reading goes on.
  if (kept_) return *std::exchange(kept_, std::nullopt);
  return read_record(unit_, width_);
}

void print_scale_factor(double factor, int first_value, int last_value, std::string_view dash) {
  list_line(" LIST SCALING FACTOR=", general(factor, 12, 5));
  if (first_value == last_value)
    list_line(" (THE SCALE FACTOR WAS APPLIED TO FIELD", integer(first_value, 2), ")");
  else
    list_line(" (THE SCALE FACTOR WAS APPLIED TO FIELDS", integer(first_value, 2), dash,
              integer(last_value, 2), ")");
}

Cell next_cell(InputLine& line) {
  // The order of these calls is the order of the words: layer, row, column. Declarators and braced
  // initializers are evaluated from left to right, unlike function arguments.
  const int layer = next_integer(line), row = next_integer(line);
  return {layer, row, next_integer(line)};
}

void check_cell(const Cell& cell, const InputLine& line, int entry, const char* hint) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const auto check = [&](const char* name, int index, int count) {
    if (index >= 1 && index <= count) return;
    bad_input(line, name, " number in list is outside of the grid: ", integer(index), " in entry ",
              integer(entry), hint);
  };
  check("Layer", cell.layer, grid.NLAYS);
  check("Row", cell.row, grid.NROWS);
  check("Column", cell.column, grid.NCOLS);
}

void ULISTHEAD(std::string_view label, const std::vector<std::string>& auxiliary_names) {
  std::string heading = std::string(label) + blanks(9);
  for (const std::string& name : auxiliary_names) heading += text(name, 16);
  list_line(" ", heading);
  list_line(" ", dashes(heading.size()));
}

void print_entry(int number, const float* entry, const EntryFormat& format,
                 std::size_t auxiliary_values) {
  // The entry's number and its cell take 4 fields of 7 characters, which makes the 28; each value
  // takes 16. More than 26 values need a larger buffer.
  std::array<char, 28 + 26 * 16> line;  // a cell and up to 26 values
  char* at = put_integer(line.data(), number, 7);
  for (int i = 0; i < 3; ++i) at = put_integer(at, int(entry[i]), 7);
  const auto put_values = [&](int first, int last) {
    for (int i = first; i < last; ++i) at = put_general_unscaled(at, double(entry[i]), 16, 4);
  };
  // Optional values are left out of the listing: with 7 values of which 2 are optional, entry[3]
  // and entry[4] are printed, then auxiliary values from entry[7] on.
  put_values(3, format.values - format.optional_values);
  put_values(format.values, format.values + int(auxiliary_values));
  list_line(std::string_view(line.data(), std::size_t(at - line.data())));
}

namespace {

/// Takes the words of an entry up to its auxiliary values. Returns whether some are missing.
bool read_words(InputLine& line, float* entry, const EntryFormat& format, bool may_end_early) {
  const int first_optional = format.values - format.optional_values;
  bool missing = false;
  for (int i = 3; i < format.values; ++i) {
    // Asked just before the last required value is taken, since a line that ends earlier has no
    // words left here either.
    if (i == first_optional - 1) missing = !more_words(line);
    entry[i] = next_real(line);
    // A zero as the first optional value ends the entry, and the other optional values become
    // zero. This is allowed when no auxiliary values follow, because their words would be skipped
    // too.
    if (may_end_early && i == first_optional && entry[i] == 0) {
      std::fill(entry + i, entry + format.values, 0.0F);
      line.next = line.text.size();  // zeros or a remark
      break;
    }
  }
  return missing;
}

}  // namespace

void ULISTREAD(View2<float> list, int first, int count, const EntryFormat& format, int input_unit,
               std::string_view label, const std::vector<std::string>& auxiliary_names) {
  // Returns before any record is read, so an empty list must not have a control record or a factor
  // in the file.
  if (count == 0) return;
  ListRecords records(input_unit, format.print);
  const float factor = records.scale_factor(format.first_scaled, format.last_scaled);
  if (format.print) {
    list_line(" ");
    ULISTHEAD(label, auxiliary_names);
  }
  const bool free_format = current<GRIDDATA>().IFREEFMT != 0;
  const int values = format.values + int(auxiliary_names.size());
  const int own = format.values - format.optional_values;
  const int needed = auxiliary_names.empty() ? own : values;
  OddLines odd;
  for (int number = 1; number <= count; ++number) {
    InputLine line = records.next();
    // print_entry and read_words use plain indices from this pointer, which relies on the values
    // of one entry lying side by side.
    float* const entry = &list(1, first + number - 1);
    Cell cell;
    bool missing;
    if (free_format) {
      cell = next_cell(line);
      missing = read_words(line, entry, format, auxiliary_names.empty());
    } else {
      cell = {integer_field(line, 1, 10), integer_field(line, 11, 10), integer_field(line, 21, 10)};
      for (int i = 3; i < format.values; ++i) entry[i] = real_field(line, 10 * i + 1, 10);
      // The last required field decides: with 5 required values it begins in column 41, where
      // entry[4] was read.
      missing = trimmed(text_field(line, 10 * own - 9, 10)).empty();
      // Auxiliary values are taken as words even here, starting behind the last fixed field.
      line.next = 10 * std::size_t(format.values);
    }
    entry[0] = float(cell.layer);
    entry[1] = float(cell.row);
    entry[2] = float(cell.column);
    // The scaled fields count from 1, so fields 5 to 6 are entry[4] and entry[5].
    if (factor != 1)
      for (int i = format.first_scaled - 1; i < format.last_scaled; ++i) entry[i] *= factor;
    for (int i = format.values; i < values; ++i) {
      missing = missing || !more_words(line);
      entry[i] = next_real(line);
    }
    // These words are passed over so that note_left doesn't take them for values left behind.
    for (int i = 0; i < format.dropped_values; ++i) UGETWORD(line);
    if (missing) odd.note_missing(line, needed);
    if (free_format) odd.note_left(line);
    // Printed before the check, so that an entry outside the grid still shows in the listing when
    // the run stops.
    if (format.print) print_entry(number, entry, format, auxiliary_names.size());
    check_cell(
        cell, line, number,
        free_format ? "" : "\n COLUMNS OF 10 ARE READ: THE BASIC PACKAGE LACKS THE OPTION FREE");
  }
  odd.warn();
  records.end();
}
