/*
 * Turns arrays into listing pages and into saved files. For the listing, a print code picks an
 * entry of LAYOUTS, UCOLHEAD numbers the columns, and print_row builds a row in a character buffer
 * that goes straight to the listing's file. UPRSTRIP cuts a wide array into strips with their own
 * headings, while UPRWRAP and print_integers keep a row together and break its line. The USAVE
 * functions write a layer to a unit as raw floats or as formatted text. Rows are passed as a
 * pointer to consecutive values, so the column index must vary fastest in memory.
 */
#include "utilities/array_printers.hpp"

#include <algorithm>
#include <array>
#include <string>

#include "utilities/files.hpp"
#include "utilities/format_text.hpp"
#include "utilities/listing.hpp"

namespace {

constexpr int LISTING_WIDTH = 130;

struct PrintLayout {
  char* (*put)(char* at, double value, int width, int digits);
  int width, digits;
  int values_per_line;
  // One more than width, for the blank that print_row puts before a value. If the two disagreed,
  // the column numbers would drift away from their columns.
  int heading_width;

  bool plain() const { return put == put_fixed; }
};

// clang-format off
constexpr std::array<PrintLayout, 21> LAYOUTS{{
    {put_general, 10, 3, 11, 11}, {put_general, 13, 6, 9, 14},
    {put_fixed, 7, 1, 15, 8}, {put_fixed, 7, 2, 15, 8}, {put_fixed, 7, 3, 15, 8}, {put_fixed, 7, 4, 15, 8},
    {put_fixed, 5, 0, 20, 6}, {put_fixed, 5, 1, 20, 6}, {put_fixed, 5, 2, 20, 6}, {put_fixed, 5, 3, 20, 6},
    {put_fixed, 5, 4, 20, 6},
    {put_general, 11, 4, 10, 12},
    {put_fixed, 6, 0, 10, 7}, {put_fixed, 6, 1, 10, 7}, {put_fixed, 6, 2, 10, 7}, {put_fixed, 6, 3, 10, 7},
    {put_fixed, 6, 4, 10, 7}, {put_fixed, 6, 5, 10, 7},
    {put_general, 12, 5, 5, 13}, {put_general, 11, 4, 6, 12}, {put_general, 9, 2, 7, 10}}};
// clang-format on
constexpr int USUAL_LAYOUT = 12;
constexpr int FIRST_NARROW_LAYOUT = 19;  // strips of these start one column further left

// Print codes count from 1, so callers subtract 1 to index LAYOUTS. Codes outside 1 to 21, such as
// 0, become 12: ten values of 11 characters to a line.
int valid_code(int print_code) {
  return print_code >= 1 && print_code <= int(LAYOUTS.size()) ? print_code : USUAL_LAYOUT;
}

void print_heading(std::string_view name, int KSTEP, int KPERIOD, int layer) {
  if (layer == 0) return;
  list_line("1");
  if (layer > 0) {
    list_line("  ", text(name, 16), " IN LAYER ", integer(layer, 3), " AT END OF TIME STEP ",
              integer(KSTEP, 3), " IN STRESS PERIOD ", integer(KPERIOD, 4));
    list_line("  ", dashes(75));
  } else {
    list_line(" ", text(name, 16), " FOR CROSS SECTION AT END OF TIME STEP", integer(KSTEP, 3),
              " IN STRESS PERIOD ", integer(KPERIOD, 4));
    list_line(" ", dashes(79));
  }
}

/// Prints a row's number and its values, on as many lines as they need.
template <class T, class Put>
void print_row(std::ptrdiff_t row, const T* values, std::ptrdiff_t count, int values_per_line,
               bool narrow, const Put& put_value) {
  File& file = text_output(listing());
  // A layout's longest line must fit here. Nine values of 13 characters, each after a blank, take
  // 126; with the 5 characters in front and the line end that makes 132 of the 260.
  std::array<char, 2 * LISTING_WIDTH> line;
  line[0] = ' ';
  char* at = put_integer(line.data() + 1, row, 3);
  if (!narrow) *at++ = ' ';
  for (std::ptrdiff_t i = 0; i < count; ++i) {
    // The break comes before a value, not after one, so 20 values at 10 to a line give two lines
    // and no empty third.
    if (i > 0 && i % values_per_line == 0) {
      *at++ = '\n';
      file.write(line.data(), std::size_t(at - line.data()));
      // Five blanks stand in for the leading blank, the row number of three digits and the blank
      // after it, which keeps continued values under those above.
      at = std::fill_n(line.data(), 5, ' ');
    }
    *at++ = ' ';
    at = put_value(at, values[i]);
  }
  *at++ = '\n';
  file.write(line.data(), std::size_t(at - line.data()));
}

void print_real_row(std::ptrdiff_t row, const float* values, std::ptrdiff_t count, bool narrow,
                    const PrintLayout& layout) {
  print_row(row, values, count, layout.values_per_line, narrow, [&layout](char* at, float value) {
    return layout.put(at, double(value), layout.width, layout.digits);
  });
}

template <class T>
void save_formatted(View2<const T> array, std::string_view name, const StepTime& time, int layer,
                    int unit, std::string_view format, bool label) {
  if (label)
    put_line(unit, " ", integer(time.KSTEP, 5), integer(time.KPERIOD, 5),
             exponent(double(time.PERTIME), 15, 6), exponent(double(time.TOTTIME), 15, 6), " ",
             text(name, 16), integer(array.extent(1), 6), integer(array.extent(2), 6),
             integer(layer, 6), " ", text(format, 20));
  // The format is interpreted once and then serves all rows.
  const FormatText<T> layout(format);
  for (std::ptrdiff_t row = 1; row <= array.extent(2); ++row)
    layout.write(unit, array.slice(row).data(), array.extent(1));
}

}  // namespace

std::string layer_text(int layer) {
  if (layer == 0) return "";
  return layer < 0 ? " FOR CROSS SECTION" : " FOR LAYER" + std::string(integer(layer, 4));
}

void UCOLHEAD(int first_column, int last_column, int margin, int values_per_line, int field_width) {
  list_line(" ");
  const int columns = last_column - first_column + 1;
  // The width of a full line of numbers. It does not change in the loop, so a heading wider than
  // the listing gets no numbers at all, only the dotted line, cut to 130.
  const int width = margin + field_width * std::min(values_per_line, columns);
  for (int first = first_column; first <= last_column && width <= LISTING_WIDTH;
       first += values_per_line) {
    std::string line = blanks(std::size_t(margin));
    for (int column = first; column < first + values_per_line && column <= last_column; ++column) {
      std::string number = std::to_string(column);
      // Keeps long numbers to four characters: column 12345 shows as X345.
      if (column >= 10000) number = "X" + number.substr(number.size() - 3);
      line.resize(line.size() + std::size_t(field_width), ' ');
      // Overwriting the end of the widened line right-aligns the number and leaves the length
      // alone: 12 in a field of 8 gets six blanks before it.
      line.replace(line.size() - number.size(), number.size(), number);
    }
    list_line(" ", line);
  }
  list_line(" ", std::string(std::size_t(std::min(width, LISTING_WIDTH)), '.'));
}

void UPRSTRIP(View2<const float> array, std::string_view text, int KSTEP, int KPERIOD, int layer,
              int print_code) {
  const int code = valid_code(print_code);
  const PrintLayout& layout = LAYOUTS[std::size_t(code - 1)];
  const bool narrow = code >= FIRST_NARROW_LAYOUT;
  const int columns = int(array.extent(1));
  for (int first = 1; first <= columns; first += layout.values_per_line) {
    // The last strip may be shorter: 25 columns at 10 to a line give 1 to 10, 11 to 20 and 21 to
    // 25.
    const int last = std::min(first + layout.values_per_line - 1, columns);
    print_heading(text, KSTEP, KPERIOD, layer);
    // The margin makes up for the row number. In code 20, a narrow layout, the first column number
    // and the first value both end at character 16.
    UCOLHEAD(first, last, layout.plain() || narrow ? 3 : 0, layout.values_per_line,
             layout.heading_width);
    for (std::ptrdiff_t row = 1; row <= array.extent(2); ++row)
      print_real_row(row, &array(first, row), last - first + 1, narrow, layout);
  }
}

void UPRWRAP(View2<const float> array, std::string_view text, int KSTEP, int KPERIOD, int layer,
             int print_code) {
  const PrintLayout& layout = LAYOUTS[std::size_t(valid_code(print_code) - 1)];
  print_heading(text, KSTEP, KPERIOD, layer);
  UCOLHEAD(1, int(array.extent(1)), layout.plain() ? 3 : 0, layout.values_per_line,
           layout.heading_width);
  for (std::ptrdiff_t row = 1; row <= array.extent(2); ++row)
    print_real_row(row, &array(1, row), array.extent(1), false, layout);
}

void print_integers(View2<const int> array, int print_code) {
  struct Layout {
    int values_per_line, width;
  };
  constexpr std::array<Layout, 9> layouts{
      {{60, 1}, {40, 2}, {30, 3}, {25, 4}, {20, 5}, {10, 11}, {25, 2}, {15, 4}, {10, 6}}};
  // Codes outside 1 to 9 use the sixth layout, ten values of 11 characters.
  const Layout layout = layouts[print_code < 1 || print_code > 9 ? 5 : std::size_t(print_code - 1)];
  UCOLHEAD(1, int(array.extent(1)), 4, layout.values_per_line, layout.width + 1);
  for (std::ptrdiff_t row = 1; row <= array.extent(2); ++row)
    print_row(row, &array(1, row), array.extent(1), layout.values_per_line, false,
              [&layout](char* at, int value) { return put_integer(at, value, layout.width); });
}

void UPRARRAY(View2<const float> array, std::string_view name, int layer, int print_code) {
  // The array must hold at least one value. A NaN equals nothing, itself included, so an array of
  // NaNs is not taken for a constant.
  const float first = *array.begin();
  if (std::all_of(array.begin(), array.end(), [first](float value) { return value == first; })) {
    list_line(" ");
    list_line(" ", name, " =", general(double(first), 14, 6), layer_text(layer));
    return;
  }
  list_line(" ");
  list_line();
  list_line(blanks(11), name, layer_text(layer));
  // A negative code lists the name without the values. Layer 0 suppresses the page heading, since
  // the name has just been listed.
  if (print_code >= 0) UPRWRAP(array, name, 0, 0, 0, print_code);
}

void USAVEBIN(View2<const float> array, std::string_view name, const StepTime& time, int layer,
              int unit) {
  // The order and sizes of these fields must match SavedHeader in array_readers.cpp, which reads
  // them back as one block: 16 bytes of step, period and times, 16 of name, 12 of columns, rows
  // and layer.
  write_binary(unit, time.KSTEP, time.KPERIOD, time.PERTIME, time.TOTTIME);
  File& file = binary_output(unit);
  file.write(text(name, 16));
  write_binary(unit, int(array.extent(1)), int(array.extent(2)), layer);
  file.write(array.data(), std::size_t(array.size()) * sizeof(float));
}

void USAVEFMT(View2<const float> array, std::string_view text, const StepTime& time, int layer,
              int unit, std::string_view format, bool label) {
  save_formatted(array, text, time, layer, unit, format, label);
}

void USAVEIFMT(View2<const int> array, std::string_view text, const StepTime& time, int layer,
               int unit, std::string_view format, bool label) {
  save_formatted(array, text, time, layer, unit, format, label);
}
