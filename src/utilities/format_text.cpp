/*
 * Reads and writes arrays by Fortran format texts such as "(10F8.2)". The Parser turns the text
 * into a list of edits, with nested lists for groups, and refuses what it does not support.
 * apply() walks that list and drives a step object: Reader takes fields from records, Writer
 * builds records, and Trial formats one value without any file. apply_to_all() repeats the format
 * until the values are used up, which relies on the Parser having refused groups without a field.
 */
#include "utilities/format_text.hpp"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <type_traits>

#include "utilities/files.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/words.hpp"

namespace {

constexpr int WIDEST_FIELD = 99;
constexpr int MOST_DECIMALS = 30;
constexpr int MOST_BLANKS = 9999;  // and empty records; more would only fill the disk

bool holds(std::string_view characters, char c) { return characters.find(c) != characters.npos; }

class Parser {
 public:
  Parser(std::string_view text, std::string_view fields, const InputLine* line)
      : text_(text), fields_(fields), line_(line) {}

  std::vector<Edit> parse() {
    std::string plain = UUPPER(text_);
    plain.erase(std::remove(plain.begin(), plain.end(), ' '), plain.end());
    // rest_ looks into this local string, so it can be used only until parse() returns.
    rest_ = plain;
    if (next() != '(') refuse();
    return group();
  }

 private:
  [[noreturn]] void refuse() const {
    const std::string reason = joined("\"", text_, "\" IS NO FORMAT FOR ",
                                      holds(fields_, 'I') ? "INTEGERS" : "REAL NUMBERS");
    if (line_ != nullptr) bad_input(*line_, reason);
    stop_run(reason);
  }

  char next() {
    if (rest_.empty()) refuse();
    const char c = rest_.front();
    rest_.remove_prefix(1);
    return c;
  }

  // Takes a minus sign too, as in "-2P". A number too large for int leaves its digits unread and
  // counts as missing; the callers then refuse the format, since a digit is no edit and neither
  // width 0 nor -1 decimals are accepted.
  int number(int if_missing) {
    int value = 0;
    const auto [stop, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value);
    if (error != std::errc{}) return if_missing;
    rest_.remove_prefix(std::size_t(stop - rest_.data()));
    return value;
  }

  /// What follows an opening parenthesis, up to the closing one.
  std::vector<Edit> group() {
    std::vector<Edit> edits;
    bool has_field = false;
    while (!rest_.empty() && rest_.front() != ')') {
      if (rest_.front() == ',') {
        next();
        continue;
      }
      edits.push_back(edit());
      has_field = has_field || edits.back().kind == '(' || holds(fields_, edits.back().kind);
    }
    next();
    if (!has_field) refuse();  // no value would ever be used up
    return edits;
  }

  Edit edit() {
    Edit result{};
    result.count = number(1);
    result.kind = next();
    // Here the count is the scale factor, which may be 0 or negative, so it must not reach the
    // test below.
    if (result.kind == 'P') return result;
    if (result.count < 1) refuse();
    if (result.kind == '(')
      result.group = group();
    else if (holds(fields_, result.kind))
      field(result);
    else if (!holds("X/", result.kind) || result.count > MOST_BLANKS)
      refuse();
    return result;
  }

  void field(Edit& edit) {
    edit.width = number(0);
    if (edit.kind != 'I' && !rest_.empty() && rest_.front() == '.') {
      next();
      edit.decimals = number(-1);
    }
    // The last test refuses what would otherwise be read as a new edit: "E12.4E3" fails at its
    // second E, and "I5.3" at the point.
    if (edit.width < 1 || edit.width > WIDEST_FIELD || edit.decimals < 0 ||
        edit.decimals > MOST_DECIMALS || rest_.empty() || !holds(",)/", rest_.front()))
      refuse();
  }

  std::string_view text_, fields_, rest_;
  const InputLine* line_;
};

template <class T>
struct Reader {
  int unit;
  const std::string& text;
  T* next;
  T* end;
  int scale = 0;
  std::size_t column = 0;
  std::string_view record = {};

  void next_record() {
    if (!text_input(unit).next_record(record)) {
      // The end of the file is no error once all values are there, as with a "/" behind the last
      // field.
      if (next != end) bad_input(unit, "THE FILE ENDS BEFORE ALL VALUES ARE READ");
      record = {};
    }
    column = 0;
  }

  void field(const Edit& edit) {
    const std::string_view field =
        column < record.size() ? record.substr(column, std::size_t(edit.width)) : "";
    column += std::size_t(edit.width);
    std::optional<T> value;
    if constexpr (std::is_integral_v<T>)
      value = to_integer(field);
    else if constexpr (std::is_same_v<T, float>)
      value = to_real(field, edit.decimals, scale);
    else
      value = to_double(field, edit.decimals, scale);
    if (!value) bad_input(unit, "\"", field, "\" IS NO NUMBER FOR FORMAT ", text);
    *next++ = *value;
  }
};

template <class T>
struct Writer {
  int unit;
  const T* next;
  const T* end;
  int scale = 0;
  std::size_t column = 0;  ///< blanks are only written when something follows them
  std::string record = {};

  void next_record() {
    put_line(unit, record);
    record.clear();
    column = 0;
  }

  void field(const Edit& edit) {
    // Fills the columns that X skipped: for "(2X,F8.2)" column is 2, the record grows to 10
    // blanks, and the value is put at 2.
    record.resize(column + std::size_t(edit.width), ' ');
    put(record.data() + column, *next++, edit);
    column = record.size();
  }

  void put(char* at, T value, const Edit& edit) const {
    if constexpr (std::is_integral_v<T>) {
      put_integer(at, value, edit.width);
    } else {
      const double real = double(value);
      const int digits = std::max(edit.decimals, 1);
      if (edit.kind == 'F')
        put_fixed(at, real * std::pow(10.0, scale), edit.width, edit.decimals);
      else if (edit.kind == 'G')
        (scale == 0 ? put_general_unscaled : put_general)(at, real, edit.width, digits);
      else
        (scale == 0 ? put_exponent_unscaled : put_exponent)(at, real, edit.width, digits);
    }
  }
};

/// Writes to its own record alone.
template <class T>
struct Trial : Writer<T> {
  // Hides the Writer's version, so a "/" neither prints nor clears the record, and the unit is
  // never used.
  void next_record() {}
};

/// Applies the edits in order; false when a field found no value left for it.
template <class Step>
bool apply(const Edit* first, const Edit* last, Step& step) {
  for (const Edit* edit = first; edit != last; ++edit) {
    if (edit->kind == 'P') {
      // The scale stays in the step, so it holds for all later fields, also when the format starts
      // again.
      step.scale = edit->count;
      continue;
    }
    const Edit* group = edit->group.data();
    for (int i = 0; i < edit->count; ++i) {
      if (edit->kind == 'X') {
        ++step.column;
      } else if (edit->kind == '/') {
        step.next_record();
      } else if (edit->kind == '(') {
        if (!apply(group, group + edit->group.size(), step)) return false;
      } else {
        if (step.next == step.end) return false;
        step.field(*edit);
      }
    }
  }
  return true;
}

/// Values left over start the format again on a new record, from its last group on if it has any.
template <class Step>
void apply_to_all(const std::vector<Edit>& edits, Step& step) {
  const Edit* last = edits.data() + edits.size();
  // Steps back to the last group of the outermost level, or to the first edit when there is none:
  // "(I5,2(F8.2))" goes on with 2(F8.2). With "(10F8.2)" and 25 values the passes take 10, 10 and
  // 5, and the third ends at its sixth field.
  const Edit* again = last;
  while (again != edits.data() && (--again)->kind != '(') {
  }
  bool used_up = apply(edits.data(), last, step);
  while (used_up && step.next != step.end) {
    step.next_record();
    used_up = apply(again, last, step);
  }
}

}  // namespace

template <class T>
FormatText<T>::FormatText(std::string_view text, const InputLine* line)
    : text_(trimmed(text)),
      edits_(Parser(text_, std::is_integral_v<T> ? "IG" : "FEDG", line).parse()) {}

template <class T>
void FormatText<T>::read(int unit, T* values, std::ptrdiff_t count) const {
  Reader<T> reader{unit, text_, values, values + count};
  // The first record is fetched even when count is 0.
  reader.next_record();
  apply_to_all(edits_, reader);
}

template <class T>
void FormatText<T>::write(int unit, const T* values, std::ptrdiff_t count) const {
  Writer<T> writer{unit, values, values + count};
  apply_to_all(edits_, writer);
  // apply_to_all() ends a record only at a "/" or before another pass, so the last one is still to
  // be written.
  writer.next_record();
}

template <class T>
T FormatText<T>::read_back(T value) const {
  Trial<T> trial{{-1, &value, &value + 1}};
  // One pass is enough: the first field takes the value, and a second one ends the pass. If the
  // text cannot be read as a number, the value itself is returned.
  apply(edits_.data(), edits_.data() + edits_.size(), trial);
  return T(to_double(trial.record).value_or(double(value)));
}

// The templates are defined in this source, so other sources can link only to the types named
// here.
template class FormatText<float>;
template class FormatText<double>;
template class FormatText<int>;
