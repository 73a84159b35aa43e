/*
 * Reads an array in two stages: a control record is parsed into an ArraySource, then the values
 * are fetched as it says. read_array directs this: it tries free_form, falls back on fixed_form,
 * and either fills the array with a constant or has read_values read, close and scale. The sign of
 * the unit carries the form from there on: 0 is a constant, negative is binary. The public
 * functions differ in element type, in whether binary input is allowed and in the printing
 * callback, which runs last and so shows scaled values. Files named by a record share
 * OPENCLOSE_UNIT, so one must be closed before the next is opened.
 */
#include "utilities/array_readers.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <limits>
#include <optional>
#include <string>
#include <system_error>
#include <type_traits>

#include "utilities/array_printers.hpp"
#include "utilities/files.hpp"
#include "utilities/format_text.hpp"
#include "utilities/free_list.hpp"
#include "utilities/griddata.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

/// What stands before each layer of saved results.
struct SavedHeader {
  int step, period;
  float period_time, total_time;
  std::array<char, 16> name;
  int columns, rows, layer;
};
// The header is read straight into the struct, so padding or a wider field would shift whatever
// follows: 8 + 8 + 16 + 12 bytes.
static_assert(sizeof(SavedHeader) == 44);

/// The array as messages name it.
std::string name_of(std::string_view title, int layer) {
  // In a blank title the search finds nothing and returns a huge position; the minimum turns that
  // into the title's length, which remove_prefix accepts.
  title.remove_prefix(std::min(title.find_first_not_of(' '), title.size()));
  return std::string(trimmed(title)) + layer_text(std::max(layer, 0));
}

/// What a control record says about its array.
template <class T>
struct ArraySource {
  int unit = 0;  ///< 0 for a constant, negative for binary input
  T factor{};    ///< of every value, or the constant itself
  std::string format;
  // Below 0 the array is not printed.
  int print_code = 0;
  bool close_after = false;  ///< the record names a file, which serves this array alone
  InputLine record = {};     ///< the control record
};

/// Integer arrays take "2.0" for 2.
template <class T>
std::optional<T> to_factor(std::string_view text) {
  if constexpr (std::is_integral_v<T>) {
    if (const auto whole = to_integer(text)) return whole;
    const auto real = to_real(text);
    // Refuses 2.5, and also NaN, which differs from its own truncation. The size limit is 2 to the
    // power 31, beyond which converting to int would be undefined.
    if (!real || *real != std::trunc(*real) || std::fabs(*real) >= 2147483648.0F)
      return std::nullopt;
    return T(*real);
  } else if constexpr (std::is_same_v<T, float>) {
    return to_real(text);
  } else {
    return to_double(text);
  }
}

template <class T>
T next_factor(InputLine& line) {
  if constexpr (std::is_integral_v<T>) {
    // Tries the word on a copy. The line itself moves on only for a whole number written as a
    // real, such as 2.0; otherwise next_integer starts from the same place and deals with the
    // word.
    InputLine ahead = line;
    const std::string_view word = UGETWORD(ahead);
    if (const auto factor = to_factor<T>(word); factor && !to_integer(word)) {
      line = ahead;
      return *factor;
    }
    return next_integer(line);
  } else if constexpr (std::is_same_v<T, float>) {
    return next_real(line);
  } else {
    return next_double(line);
  }
}

void open_named_file(const std::string& name, bool binary) {
  list_line(" ");
  list_line(" OPENING FILE ON UNIT ", integer(OPENCLOSE_UNIT, 4), ":");
  list_line(" ", name);
  open_input(OPENCLOSE_UNIT, name, binary ? FileForm::binary : FileForm::text);
}

/// Reads a record that begins with one of the four keywords. Nothing: it is no such record.
template <class T>
std::optional<ArraySource<T>> free_form(InputLine line, bool may_be_binary) {
  // The line is a copy, so when this returns nothing the caller can still parse the same record by
  // columns.
  ArraySource<T> source;
  std::string name;
  const std::string keyword = next_upper_word(line);
  if (keyword == "INTERNAL") {
    source.unit = line.unit;
  } else if (keyword == "EXTERNAL") {
    source.unit = next_integer(line);
    // A negative unit asks for binary input, which is refused here if the array does not allow it.
    if (source.unit == 0 || (source.unit < 0 && !may_be_binary))
      bad_input(line, "\"EXTERNAL\" NEEDS THE UNIT OF A FILE");
  } else if (keyword == "OPEN/CLOSE") {
    source.unit = OPENCLOSE_UNIT;
    source.close_after = true;
    name = next_word(line);
  } else if (keyword != "CONSTANT") {
    return std::nullopt;
  }
  OddLines odd;
  if (!more_words(line)) odd.note_missing(line, 2);
  source.factor = next_factor<T>(line);
  // Unit 0 marks a constant, whose record ends with the value; further words are only warned
  // about.
  if (source.unit == 0) {
    odd.note_left(line);
    odd.warn();
    return source;
  }

  source.format = next_upper_word(line);
  // Text input needs a format in parentheses. Without one the record is handed on to fixed_form. A
  // negative unit is binary whatever this word says, but the word must still be there to keep the
  // print code in its place.
  if (source.unit > 0 && source.format.find('(') != 0) return std::nullopt;
  source.print_code = next_integer(line);
  const bool binary = source.format == "(BINARY)";
  if (binary && !may_be_binary) bad_input(line, "THIS ARRAY CANNOT BE READ IN BINARY FORM");
  // Opening waits until here because the format decides whether the file is opened as text or
  // binary.
  if (source.close_after) open_named_file(name, binary);
  // The format (BINARY) makes a positive unit negative; a unit that is negative already stays so.
  if (binary) source.unit = -std::abs(source.unit);
  return source;
}

constexpr const char* CONTROL_RECORDS =
    "\n IT MAY BE: CONSTANT VALUE, INTERNAL FACTOR FORMAT PRINT-CODE, EXTERNAL UNIT FACTOR FORMAT"
    "\n PRINT-CODE, OPEN/CLOSE FILE FACTOR FORMAT PRINT-CODE, OR NUMBERS IN FIXED COLUMNS";

[[noreturn]] void bad_control_record(const InputLine& line, std::string_view title, int layer) {
  bad_input(line, "ERROR READING ARRAY CONTROL RECORD FOR ", text(title, 24),
            layer_text(std::max(layer, 0)), ":", CONTROL_RECORDS);
}

/// Reads a record with its fields in fixed columns.
template <class T>
ArraySource<T> fixed_form(const InputLine& line, std::string_view title, int layer) {
  const GRIDDATA* const grid = GridSlots<GRIDDATA>::current;
  // The warning is given only when a grid is current and its IFREEFMT is set. The blank record is
  // then parsed like others.
  if (!more_words(line) && grid != nullptr && grid->IFREEFMT != 0) {
    OddLines blank;
    blank.note(
        line, "A BLANK LINE STANDS IN THE PLACE OF " + name_of(title, layer) + ", WHICH BECOMES 0");
    blank.warn();
  }
  // Columns 1 to 10 hold the unit, 11 to 20 the factor, 21 to 40 the format and 41 to 50 the print
  // code. The format is not checked here.
  const auto unit = to_integer(text_field(line, 1, 10));
  const auto factor = to_factor<T>(text_field(line, 11, 10));
  const auto print_code = to_integer(text_field(line, 41, 10));
  if (!unit || !factor || !print_code) bad_control_record(line, title, layer);
  return {*unit, *factor, std::string(trimmed(text_field(line, 21, 20))), *print_code};
}

template <class T>
void set_constant(View2<T> array, std::string_view title, int layer, T value) {
  std::fill(array.begin(), array.end(), value);
  list_line(" ");
  list_line(
      " ", text(title, 24), " =",
      std::is_integral_v<T> ? integer(std::llround(value), 15) : general(double(value), 14, 6),
      layer_text(std::max(layer, 0)));
}

/// Saved values fit in anywhere. This names the grid or layer that they are of if it is hardly the
/// one that was meant, else nothing.
std::string odd_source(const SavedHeader& header, std::ptrdiff_t columns, std::ptrdiff_t rows,
                       int layer, const File& file) {
  if (header.columns <= 0 || header.rows <= 0) return {};  // not all programs fill it in
  // A different grid shape is reported first, whatever result the file holds.
  if (header.columns != columns || header.rows != rows)
    return joined("A GRID OF ", integer(header.rows), " ROWS AND ", integer(header.columns),
                  " COLUMNS");
  // Other results may count systems of beds; in a file made for one array the layer means little.
  const bool is_head = std::string_view(header.name.data(), 16) == "            HEAD";
  // Layers are compared only for heads, and only when both numbers are real layers, 1 or more.
  if (!is_head || std::min(layer, header.layer) < 1 || layer == header.layer) return {};
  std::error_code error;
  const auto one_array = sizeof header + sizeof(float) * std::size_t(columns * rows);
  // A file with nothing but this header and one array of floats was made for that purpose: 10
  // columns by 20 rows give 44 + 800 = 844 bytes. If the size cannot be found, the call returns a
  // value that matches no such length, and the layer is reported.
  if (std::filesystem::file_size(file.name(), error) == one_array) return {};
  return joined("LAYER ", integer(header.layer));
}

template <class T>
void read_binary(View2<T> array, std::string_view title, int layer, int unit) {
  SavedHeader header;
  File& file = binary_input(unit);
  // The header must be consumed even though its contents only serve the warning, because the
  // values start right after it.
  if (!file.read(&header, sizeof header) ||
      !file.read(array.data(), std::size_t(array.size()) * sizeof(T)))
    stop_run("FILE ", file.name(), " ENDS BEFORE ALL OF ", name_of(title, 0), " IS READ");
  const std::string source = odd_source(header, array.extent(1), array.extent(2), layer, file);
  if (source.empty()) return;
  list_line();
  list_warning(" WARNING: ", name_of(title, layer), " GETS THE VALUES OF ", source, " IN FILE ",
               file.name());
}

template <class T>
void read_text(View2<T> array, const std::string& title, const ArraySource<T>& source) {
  const int unit = source.unit;
  const std::ptrdiff_t columns = array.extent(1), rows = array.extent(2);
  if (source.format == "(FREE)") {
    OddLines odd;
    for (std::ptrdiff_t row = 1; row <= rows; ++row) {
      // Each row has its own list, so words left over after its last value are noted as odd and
      // not carried into the next row.
      FreeList values(unit, title, odd.first_line());
      values.read(&array(1, row), columns);
      odd.note_left(values.rest());
    }
    odd.warn();
  } else {
    const FormatText<T> layout(source.format, &source.record);
    for (std::ptrdiff_t row = 1; row <= rows; ++row) layout.read(unit, &array(1, row), columns);
  }
}

/// A factor of 0 leaves the values as they are.
template <class T>
void scale(View2<T> array, std::string_view title, T factor) {
  const double times = factor == 0 ? 1.0 : double(factor);
  for (T& value : array) {
    const double product = double(value) * times;
    // The comparison is negated so that NaN, for which it is false, also stops the run. Working in
    // double lets an integer product such as 2000000000 x 2 be caught before it is converted.
    if (!(std::fabs(product) <= double(std::numeric_limits<T>::max()))) {
      const std::ptrdiff_t place = &value - array.data();
      stop_run(name_of(title, 0), " HAS A VALUE OUT OF RANGE IN ROW",
               integer(place / array.extent(1) + 1, 6), ", COLUMN",
               integer(place % array.extent(1) + 1, 6));
    }
    value = T(product);
  }
}

template <class T>
void read_values(View2<T> array, std::string_view title, int layer, const ArraySource<T>& source) {
  const bool binary = source.unit < 0;
  list_line(" ");
  list_line();
  list_line();
  // Binary reals without a layer stand at the margin.
  list_line(blanks(binary && layer < 1 && !std::is_integral_v<T> ? 1 : 11), text(title, 24),
            layer_text(layer));
  if (binary) {
    list_line(" READING BINARY ON UNIT ", integer(-source.unit, 4));
    read_binary(array, title, layer, -source.unit);
  } else {
    list_line(" READING ON UNIT ", integer(source.unit, 4),
              " WITH FORMAT: ", text(source.format, 20));
    read_text(array, name_of(title, layer), source);
  }
  if (source.close_after) {
    // Text left after the values suggests a mistake in the file, so it is warned about before
    // closing. Binary files are not checked for this.
    if (!binary) warn_of_rest(OPENCLOSE_UNIT);
    close_file(OPENCLOSE_UNIT);
  }
  scale(array, title, source.factor);
}

template <class T, class Print>
void read_array(View2<T> array, std::string_view title, int layer, int input_unit,
                bool may_be_binary, const Print& print) {
  const auto line = read_record_if_any(input_unit);
  if (!line)
    bad_input(input_unit,
              "END OF FILE REACHED WHERE MORE INPUT IS NEEDED: ", name_of(title, layer));
  auto source = free_form<T>(*line, may_be_binary);
  if (!source) source = fixed_form<T>(*line, title, layer);
  // Stored only now because either parser may have supplied the source. It is the untouched
  // record, which read_text passes on with the format.
  source->record = *line;
  // A negative unit in fixed columns gives a constant for arrays that cannot be binary; free_form
  // has already refused it for EXTERNAL. Constants are not printed, since set_constant lists them.
  if (source->unit == 0 || (source->unit < 0 && !may_be_binary)) {
    set_constant(array, title, layer, source->factor);
    return;
  }
  check_unit(*line, std::abs(source->unit), name_of(title, layer) + CONTROL_RECORDS);
  read_values(array, title, layer, *source);
  if (source->print_code >= 0) print(source->print_code);
}

void print_list(View1<const float> array, int values_per_line) {
  std::string line;
  for (std::ptrdiff_t i = 1; i <= array.size(); ++i) {
    line.append(" ").append(general(double(array(i)), 12, 5));
    // Ends a line when it is full or the values run out: 12 values at 5 to a line give 5, 5 and 2.
    if (i % values_per_line == 0 || i == array.size()) {
      list_line(line);
      line.clear();
    }
  }
}

}  // namespace

void UREADR1D(View1<float> array, std::string_view title, int input_unit) {
  // The list is viewed as a grid of one row over the same memory, so the values land directly in
  // the caller's array.
  read_array(View2<float>(array.data(), {Range(array.size()), Range(1)}), title, 0, input_unit,
             false, [&](int print_code) { print_list(array, print_code == 0 ? 10 : 5); });
}

void UREADR2D(View2<float> array, std::string_view title, int layer, int input_unit) {
  // Zero for the layer leaves out the page heading, as read_values has listed the title.
  read_array(array, title, layer, input_unit, true,
             [&](int print_code) { UPRWRAP(array, title, 0, 0, 0, print_code); });
}

void UREADD2D(View2<double> array, std::string_view title, int layer, int input_unit) {
  read_array(array, title, layer, input_unit, true, [&](int print_code) {
    // UPRWRAP takes floats, so a rounded copy is printed while the caller's array keeps its double
    // precision.
    Array2<float> printed(array.extent(1), array.extent(2));
    std::copy(array.begin(), array.end(), printed.begin());
    UPRWRAP(printed, title, 0, 0, 0, print_code);
  });
}

void UREADI2D(View2<int> array, std::string_view title, int layer, int input_unit) {
  read_array(array, title, layer, input_unit, true,
             [&](int print_code) { print_integers(array, print_code); });
}
