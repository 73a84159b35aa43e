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

bool is_field(char kind) { return std::string_view("IFEDG").find(kind) != std::string_view::npos; }

/// Takes a number off the front of the text, or nothing when none stands there.
std::optional<int> take_number(std::string_view& rest) {
  int value = 0;
  const auto [stop, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
  if (error != std::errc{}) return std::nullopt;
  rest.remove_prefix(std::size_t(stop - rest.data()));
  return value;
}

/// Applies the edits in order; false when a field found no value left for it.
template <class Step>
bool apply_edits(const Edit* first, const Edit* last, Step& step) {
  for (const Edit* edit = first; edit != last; ++edit) {
    if (edit->kind == 'P') {
      step.scale = edit->count;
      continue;
    }
    const Edit* group = edit->group.data();
    for (int i = 0; i < edit->count; ++i)
      if (edit->kind == '(' ? !apply_edits(group, group + edit->group.size(), step)
                            : !step.take(*edit))
        return false;
  }
  return true;
}

/// A field of the wrong type would garble the values.
template <class T>
void check_type(const Edit& field, const std::string& text) {
  const bool integer_field = field.kind == 'I';
  if (field.kind != 'G' && integer_field != std::is_integral_v<T>)
    stop_run("FORMAT ", text, " DOES NOT SUIT ",
             std::is_integral_v<T> ? "INTEGERS" : "REAL NUMBERS");
}

template <class T>
struct Reader {
  int unit;
  const std::string& text;
  T* next;
  T* end;
  int scale = 0;
  std::string_view record = {};
  std::size_t column = 0;

  bool done() const { return next == end; }
  void next_record() {
    if (!text_input(unit).next_record(record)) {
      if (!done()) bad_input(unit, "THE FILE ENDS BEFORE ALL VALUES ARE READ");
      record = {};
    }
    column = 0;
  }

  bool take(const Edit& edit) {
    if (edit.kind == 'X') {
      ++column;
    } else if (edit.kind == '/') {
      next_record();
    } else {
      if (done()) return false;
      check_type<T>(edit, text);
      const std::string_view field =
          column < record.size() ? record.substr(column, std::size_t(edit.width)) : "";
      column += std::size_t(edit.width);
      std::optional<T> value;
      if constexpr (std::is_integral_v<T>)
        value = to_integer(field);
      else
        value = to_real(field, edit.decimals, scale);
      if (!value) bad_input(unit, "\"" + std::string(field) + "\" IS NO NUMBER FOR FORMAT " + text);
      *next++ = *value;
    }
    return true;
  }
};

template <class T>
struct Writer {
  int unit;
  const std::string& text;
  const T* next;
  const T* end;
  int scale = 0;
  std::string record = {};
  std::size_t column = 0;  ///< blanks are only written when something follows them

  bool done() const { return next == end; }
  void next_record() {
    put_line(unit, record);
    record.clear();
    column = 0;
  }

  bool take(const Edit& edit) {
    if (edit.kind == 'X') {
      ++column;
    } else if (edit.kind == '/') {
      next_record();
    } else {
      if (done()) return false;
      check_type<T>(edit, text);
      record.resize(column + std::size_t(edit.width), ' ');
      put(record.data() + column, double(*next++), edit);
      column = record.size();
    }
    return true;
  }

  void put(char* at, double value, const Edit& edit) const {
    const int digits = std::max(edit.decimals, 1);
    if (std::is_integral_v<T>)
      put_integer(at, std::llround(value), edit.width);
    else if (edit.kind == 'F')
      put_fixed(at, value * std::pow(10.0, scale), edit.width, edit.decimals);
    else if (edit.kind == 'G')
      (scale == 0 ? put_general_unscaled : put_general)(at, value, edit.width, digits);
    else
      (scale == 0 ? put_exponent_unscaled : put_exponent)(at, value, edit.width, digits);
  }
};

}  // namespace

FormatText::FormatText(std::string_view text) : text_(trimmed(text)) {
  std::string plain = UUPPER(text_);
  plain.erase(std::remove(plain.begin(), plain.end(), ' '), plain.end());
  std::string_view rest = plain;
  if (rest.empty() || rest.front() != '(') refuse();
  rest.remove_prefix(1);
  edits_ = parse_group(rest);
}

void FormatText::refuse() const {
  stop_run("\"", text_, "\" IS NO FORMAT FOR READING OR WRITING NUMBERS");
}

/// What follows an opening parenthesis, up to the closing one.
std::vector<Edit> FormatText::parse_group(std::string_view& rest) const {
  std::vector<Edit> edits;
  bool has_field = false;
  for (;;) {
    if (rest.empty()) refuse();
    if (rest.front() == ',') {
      rest.remove_prefix(1);
    } else if (rest.front() == ')') {
      // Without a field no value would ever be used up.
      if (!has_field) refuse();
      rest.remove_prefix(1);
      return edits;
    } else {
      edits.push_back(parse_edit(rest));
      has_field = has_field || edits.back().kind == '(' || is_field(edits.back().kind);
    }
  }
}

Edit FormatText::parse_edit(std::string_view& rest) const {
  const int count = take_number(rest).value_or(1);
  if (rest.empty()) refuse();
  Edit edit{rest.front(), count};
  rest.remove_prefix(1);
  if (edit.kind == 'P') return edit;
  if (count < 1) refuse();
  if (edit.kind == '(') {
    edit.group = parse_group(rest);
  } else if (is_field(edit.kind)) {
    edit.width = take_number(rest).value_or(0);
    if (edit.kind != 'I' && !rest.empty() && rest.front() == '.') {
      rest.remove_prefix(1);
      edit.decimals = take_number(rest).value_or(-1);
    }
    const bool ends = !rest.empty() && std::string_view(",)/").find(rest.front()) != rest.npos;
    if (edit.width < 1 || edit.width > WIDEST_FIELD || edit.decimals < 0 ||
        edit.decimals > MOST_DECIMALS || !ends)
      refuse();
  } else if ((edit.kind != 'X' && edit.kind != '/') || count > MOST_BLANKS) {
    refuse();
  }
  return edit;
}

/// Values left over start the text again on a new record, from its last group on if it has groups.
template <class Step>
void FormatText::apply(Step& step) const {
  const Edit* last = edits_.data() + edits_.size();
  const Edit* again = last;
  while (again != edits_.data() && (--again)->kind != '(') {
  }
  bool used_up = apply_edits(edits_.data(), last, step);
  while (used_up && !step.done()) {
    step.next_record();
    used_up = apply_edits(again, last, step);
  }
}

template <class T>
void FormatText::read_values(int unit, T* values, std::ptrdiff_t count) const {
  Reader<T> reader{unit, text_, values, values + count};
  reader.next_record();
  apply(reader);
}

template <class T>
void FormatText::write_values(int unit, const T* values, std::ptrdiff_t count) const {
  Writer<T> writer{unit, text_, values, values + count};
  apply(writer);
  writer.next_record();
}

void FormatText::read(int unit, float* values, std::ptrdiff_t count) const {
  read_values(unit, values, count);
}
void FormatText::read(int unit, int* values, std::ptrdiff_t count) const {
  read_values(unit, values, count);
}
void FormatText::write(int unit, const float* values, std::ptrdiff_t count) const {
  write_values(unit, values, count);
}
void FormatText::write(int unit, const int* values, std::ptrdiff_t count) const {
  write_values(unit, values, count);
}
