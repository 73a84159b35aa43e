/*
 * Writes the records of the link file, as text or as raw bytes, from the same calls. begin_step
 * stores the step and period that begin_record puts at the head of each record, so it has to come
 * before the first of them. A record is then either whole arrays or a list, whose length is
 * written ahead of its entries. The type of a value decides its width in binary form.
 */
#include "transport_link/link_records.hpp"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>

#include "utilities/listing.hpp"

namespace {

// Enough for int and float: a float needs at most 9 digits, a sign, a point and 4 characters of
// exponent, 15 in all. A double can need 24 and has to be converted first, as put_value doesn't
// check whether the number fitted.
constexpr std::ptrdiff_t LONGEST_VALUE = 17;  ///< with the blank before it

/// Writes a number in the fewest digits that read back to it.
template <class T>
char* put_value(char* at, T value) {
  *at++ = ' ';
  return std::to_chars(at, at + LONGEST_VALUE, value).ptr;
}

}  // namespace

LinkFile::LinkFile(int unit, bool is_text)
    : grid_(current<GRIDDATA>()),
      file_(is_text ? text_output(unit) : binary_output(unit)),
      is_text_(is_text) {}

/// As text they take as many lines as they need.
template <class T>
void LinkFile::write_values(const T* values, std::ptrdiff_t count) {
  if (!is_text_) return file_.write(values, std::size_t(count) * sizeof(T));
  // 25 values make lines of 10, 10 and 5; the array has one more character for the line end.
  constexpr std::ptrdiff_t ON_A_LINE = 10;
  std::array<char, ON_A_LINE * LONGEST_VALUE + 1> line;
  for (std::ptrdiff_t i = 0; i < count; i += ON_A_LINE) {
    char* at = line.data();
    const std::ptrdiff_t end = std::min(count, i + ON_A_LINE);
    for (std::ptrdiff_t j = i; j < end; ++j) at = put_value(at, values[j]);
    *at++ = '\n';
    file_.write(line.data(), std::size_t(at - line.data()));
  }
}

/// Values of several types, as text on one line.
template <class... Values>
void LinkFile::write_together(const Values&... values) {
  std::array<char, std::size_t(LONGEST_VALUE) * sizeof...(Values) + 1> entry;
  char* at = entry.data();
  if (is_text_) {
    ((at = put_value(at, values)), ...);
    *at++ = '\n';
  } else {
    ((std::memcpy(at, &values, sizeof values), at += sizeof values), ...);
  }
  file_.write(entry.data(), std::size_t(at - entry.data()));
}

void LinkFile::write_label(std::string_view label) {
  const std::string_view quote = is_text_ ? "'" : "";
  file_.write(quote);
  file_.write(label);
  file_.write(quote);
}

void LinkFile::write_header(const std::vector<int>& numbers) {
  write_label("MT3D4.00.00");
  write_values(numbers.data(), std::ptrdiff_t(numbers.size()));
}

void LinkFile::begin_step(int KSTEP, int KPERIOD) {
  KSTEP_ = KSTEP;
  KPERIOD_ = KPERIOD;
}

void LinkFile::begin_record(std::string_view label) {
  write_together(KPERIOD_, KSTEP_, grid_.NCOLS, grid_.NROWS, grid_.NLAYS);
  write_label(text(label, 16));
}

void LinkFile::write_cells(std::string_view label, View3<const float> values) {
  begin_record(label);
  if (is_text_) file_.write("\n");
  write_values(values.data(), values.size());
}

void LinkFile::write_columns(std::string_view label, View2<const int> layers,
                             View2<const float> flows) {
  begin_record(label);
  if (is_text_) file_.write("\n");
  write_values(layers.data(), layers.size());
  write_values(flows.data(), flows.size());
}

// The count follows the label on the same line of text. The caller must write exactly as many
// entries, as nothing marks the end of the list.
void LinkFile::begin_list(std::string_view label, int entries) {
  begin_record(label);
  write_together(entries);
}

void LinkFile::write_entry(int cell, double flow) {
  const auto [layer, row, column] = grid_.cell_at(cell);
  write_together(layer, row, column, float(flow));
}

void LinkFile::write_entry(int cell, double flow, int origin) {
  const auto [layer, row, column] = grid_.cell_at(cell);
  write_together(layer, row, column, float(flow), origin, 0.0F);
}
