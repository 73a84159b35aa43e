/*
 * Cuts values one at a time out of the stretch between at_ and end_ of the current record.
 * go_to_value fetches further records when that stretch is used up, next_value takes a word and
 * remembers its repeats, and number converts the word or ends in fail. read_numbers converts plain
 * numbers without cutting a word first, but has to leave at_ where next_value would, so both
 * finish with skip_separator. A list made from an InputLine has no file_, and running out of text
 * there is an error.
 */
#include "utilities/free_list.hpp"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <type_traits>

#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/words.hpp"

namespace {

bool is_blank(char c) { return c == ' ' || c == '\t'; }
bool ends_value(char c) { return is_blank(c) || c == ',' || c == '/'; }

template <class T>
std::optional<T> to_number(std::string_view text) {
  if constexpr (std::is_integral_v<T>)
    return to_integer(text);
  else if constexpr (std::is_same_v<T, float>)
    return to_real(text);
  else
    return to_double(text);
}

}  // namespace

// The list starts at the beginning of the text, whatever line.next says. It keeps views, so the
// texts of line and title must outlive it.
FreeList::FreeList(const InputLine& line, std::string_view title)
    : file_(nullptr),
      unit_(line.unit),
      line_number_(line.number),
      title_(title),
      record_(line.text),
      at_(line.text.data()),
      end_(at_ + line.text.size()) {}

InputLine FreeList::record() const {
  return {record_.substr(0, RECORD_WIDTH), 0, unit_,
          file_ == nullptr ? line_number_ : file_->record_number()};
}

InputLine FreeList::rest() const {
  InputLine line = record();
  // The uncut record goes back in because at_ may stand beyond RECORD_WIDTH.
  line.text = record_;
  line.next = std::size_t(at_ - record_.data());
  return line;
}

void FreeList::fail(const std::string& message) const {
  const std::string title(title_.empty() ? "A LIST OF VALUES" : trimmed(title_));
  bad_input(record(), "ERROR ENCOUNTERED IN READING ", title, ": ", message,
            broken_line_ == 0 ? ""
                              : "\n IS A VALUE MISSING FURTHER UP? A ROW ENDS AMID LINE " +
                                    std::to_string(broken_line_));
}

void FreeList::warn_about_rest() const {
  OddLines odd;
  odd.note_left(rest());
  odd.warn();
}

/// Blanks and at most one comma end a value, so that two commas in a row show a value left out.
void FreeList::skip_separator() {
  while (at_ != end_ && is_blank(*at_)) ++at_;
  // In "1,,2" the second comma stays, so the next call of next_value finds an empty word and
  // fails. A slash isn't skipped either: a number asked for behind "5/" counts as left out.
  if (at_ != end_ && *at_ == ',') ++at_;
}

/// Goes on to the next value's first character, on a further record if need be.
void FreeList::go_to_value() {
  while (at_ != end_ && is_blank(*at_)) ++at_;
  // A loop, since the record fetched may be blank too.
  while (at_ == end_) {
    if (file_ == nullptr) fail("THE LINE ENDS BEFORE ALL VALUES ARE READ");
    if (!file_->next_record(record_)) fail("THE FILE ENDS BEFORE ALL VALUES ARE READ");
    at_ = record_.data();
    end_ = at_ + record_.size();
    if (has_decimal_comma(record_) && file_->may_warn()) {
      OddLines odd;
      odd.note_comma(record());
      odd.warn();
    }
    while (at_ != end_ && is_blank(*at_)) ++at_;
  }
}

/// A slash ends a number, but is part of a name.
std::string_view FreeList::next_value(bool is_name) {
  // Repeats are served before go_to_value can fetch a record, because repeated_ is a view into the
  // current one.
  if (repeats_ > 0) {
    --repeats_;
    return repeated_;
  }
  go_to_value();
  const char* first = at_;
  if (*first == '\'' || *first == '"') {
    // Without a closing quote the text runs to the end of the record. Quoted text skips the checks
    // below, so it may be empty or look like a repeat.
    at_ = std::find(first + 1, end_, *first);
    const std::string_view quoted(first + 1, std::size_t(at_ - first - 1));
    if (at_ != end_) ++at_;
    skip_separator();
    return quoted;
  }
  while (at_ != end_ && (!ends_value(*at_) || (is_name && *at_ == '/'))) ++at_;
  std::string_view value(first, std::size_t(at_ - first));
  skip_separator();
  // For "3*0.5" star is 1, the value becomes "0.5" and two repeats remain after this one. A word
  // of digits alone gives npos, which min turns into its size, so it isn't taken for a repeat.
  const std::size_t star = std::min(value.find_first_not_of("0123456789"), value.size());
  if (star > 0 && star < value.size() && value[star] == '*') {
    const auto count = to_integer(value.substr(0, star));
    if (!count || *count < 1) fail("BAD REPEAT COUNT IN " + quoted(value));
    repeated_ = value = value.substr(star + 1);
    repeats_ = *count - 1;
  }
  if (value.empty()) fail("A VALUE IS LEFT OUT");
  return value;
}

template <class T>
T FreeList::number(const char* type) {
  const std::string_view value = next_value();
  if (const auto converted = to_number<T>(value)) return *converted;
  fail(quoted(value) + " IS NOT " + type);
}

int FreeList::integer() { return number<int>("AN INTEGER"); }
float FreeList::real() { return number<float>("A REAL NUMBER"); }
std::string FreeList::word() { return std::string(next_value(true)); }

/// Plain numbers are converted where they stand; anything else takes the careful way.
template <class T>
void FreeList::read_numbers(T* values, std::ptrdiff_t count, const char* type) {
  for (std::ptrdiff_t i = 0; i < count; ++i) {
    if (repeats_ > 0) {
      values[i] = number<T>(type);
      continue;
    }
    go_to_value();
    const auto [stop, error] = std::from_chars(at_, end_, values[i]);
    // In "3*0.5" the conversion stops at the star, so at_ stays put and number reads the word
    // again from its start. The finite check is there because from_chars accepts "inf" and "nan".
    if (error == std::errc{} && (stop == end_ || ends_value(*stop)) &&
        (std::is_integral_v<T> || std::isfinite(double(values[i])))) {
      at_ = stop;
      skip_separator();
    } else {
      values[i] = number<T>(type);
    }
  }
}

void FreeList::read(float* values, std::ptrdiff_t count) {
  read_numbers(values, count, "A REAL NUMBER");
}
void FreeList::read(double* values, std::ptrdiff_t count) {
  read_numbers(values, count, "A REAL NUMBER");
}
void FreeList::read(int* values, std::ptrdiff_t count) {
  read_numbers(values, count, "AN INTEGER");
}
