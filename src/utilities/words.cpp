/*
 * Turns records of input files into words and numbers, and stops the run with the place of what it
 * cannot use. A record becomes an InputLine whose `next` moves on as words are taken, so the order
 * of the calls on a line decides what each of them gets; reading by fixed columns leaves `next`
 * alone. Both ways of reading numbers end in the same message when a conversion fails. OddLines
 * collects lines that are merely suspicious, and nothing is listed before its warn(). The stress
 * period is shared by all messages that name a place in a file.
 */
#include "utilities/words.hpp"

#include <algorithm>

#include "utilities/files.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/warnings.hpp"

namespace {

// The most characters that a number may have: the first limit holds for integers and single reals,
// the second for doubles. A longer word stops the run even if it could be converted, except in
// next_integer_if_any, which gives nothing for it.
constexpr std::size_t LONGEST_NUMBER = 30, LONGEST_DOUBLE = 20;

bool separates(char c) { return c == ' ' || c == ',' || c == '\t'; }

/// The column where the next word begins, or the end of the line.
std::size_t next_start(const InputLine& line) {
  // After the last word `next` may stand one past the end of the text, so it is brought back
  // before the text is looked at.
  std::size_t column = std::min(line.next, line.text.size());
  while (column < line.text.size() && separates(line.text[column])) ++column;
  return column;
}

bool is_number(std::string_view word) { return !word.empty() && to_double(word); }

// Works on a copy, so the caller's line stays where it is. The first word left must be a number.
// If a later one is not, as in "3 wells", the rest passes for a remark unless the whole line shows
// a decimal comma.
bool has_numbers_left(const InputLine& line) {
  if (!more_words(line)) return false;
  InputLine rest = line;
  if (!is_number(UGETWORD(rest))) return false;
  while (more_words(rest))
    if (!is_number(UGETWORD(rest))) return has_decimal_comma(line.text);
  return true;
}

// 0 until a stress period is named; messages leave it out as long as it is 0.
int stress_period = 0;

std::string place(int unit, int number) {
  const std::string line = "FILE: " + file_name(unit) + ", LINE " + std::to_string(number);
  return stress_period == 0 ? line : line + ", STRESS PERIOD " + std::to_string(stress_period);
}

// Adds the list's name and, once an entry is set, its position, such as ": RECORD 3 OF 10". Empty
// for a line that belongs to no list.
std::string list_of(const InputLine& line) {
  if (line.list == nullptr) return {};
  const std::string list = ", " + std::string(line.list);
  return line.entry == 0 ? list
                         : list + ": RECORD " + std::to_string(line.entry) + " OF " +
                               std::to_string(line.entries);
}

/// What messages show of a line: a row of a grid may fill pages.
std::string_view start_of(const InputLine& line) {
  return trimmed(line.text.substr(0, RECORD_WIDTH));
}

/// The message about a word that is no number, which a line too long for its record may explain.
[[noreturn]] void not_a_number(const InputLine& line, std::string_view word, const char* type,
                               const std::string& hint = {}) {
  const std::string unit =
      line.unit >= 1 ? "FILE UNIT " + std::string(integer(line.unit, 4)) : "KEYBOARD INPUT";
  list_line(" ");
  list_line(" ", unit, " : ERROR CONVERTING ", quoted(word), " TO ", type, " IN LINE:");
  list_line(" ", start_of(line));
  if (line.cut) list_line(" THE LINE IS TOO LONG: THE REST OF IT WAS NOT READ");
  if (line.unit >= 1) list_line(" ", place_of(line));
  if (!hint.empty()) list_line(" ", hint);
  halt_after_telling(quoted(word) + " is not " + type);
}

/// A number that stands at or behind the end of a record that was cut has lost digits.
bool lost_its_end(const InputLine& line, std::string_view word) {
  // Compares addresses, so the word must be a view into this line's own text, not a copy. An empty
  // word counts too, since the number may stand in the part that was cut off.
  return line.cut &&
         (word.empty() || word.data() + word.size() == line.text.data() + line.text.size());
}

/// Plain numbers are converted where they stand; anything else takes the careful way.
template <class T>
T next_number(InputLine& line, std::optional<T> (*convert)(std::string_view), const char* type,
              std::size_t longest = LONGEST_NUMBER) {
  const char* const begin = line.text.data();
  const char* const end = begin + line.text.size();
  const char* const first = begin + next_start(line);
  T plain{};
  const char* const last = take_number(first, end, plain);
  // The number must end at a separator or at the end of a line that is complete. In "12abc" it
  // does neither, and at the end of a cut line "12" may be the start of "1234"; both go on to the
  // careful way, which decides about them.
  if (last != nullptr && (last == end ? !line.cut : separates(*last)) &&
      std::size_t(last - first) <= longest) {
    // `next` moves only once the number is accepted, so that UGETWORD below still finds the whole
    // word when it is not.
    line.next = std::size_t(last - begin) + 1;
    return plain;
  }
  const std::string_view word = UGETWORD(line);
  if (!lost_its_end(line, word)) {
    if (word.empty()) return 0;
    if (word.size() <= longest)
      if (const auto value = convert(word)) return *value;
  }
  // The hint about the length is given only if the word would have been a number otherwise; for
  // other words it would mislead.
  not_a_number(line, word, type,
               word.size() > longest && convert(word)
                   ? "A NUMBER HAS AT MOST " + std::to_string(longest) + " CHARACTERS HERE"
                   : "");
}

template <class T>
T number_field(const InputLine& line, int first_column, int width,
               std::optional<T> (*convert)(std::string_view), const char* type) {
  // The field is cut out by position alone, so neighbouring numbers may touch, and a comma inside
  // it separates nothing.
  const std::string_view field = text_field(line, first_column, width);
  if (const auto value = convert(field)) return *value;
  not_a_number(line, field, type,
               "THIS VALUE STANDS IN COLUMNS " + std::to_string(first_column) + " TO " +
                   std::to_string(first_column + width - 1) +
                   ". MOST FILES NEED NO COLUMNS ONCE THE BASIC PACKAGE HAS THE OPTION FREE");
}

bool next_record(InputLine& line, int unit, int width) {
  File& file = text_input(unit);
  std::string_view record;
  if (!file.next_record(record)) return false;
  const auto columns = std::size_t(width - 1);
  line.text = record.substr(0, columns);
  // Only something other than blanks behind the text makes the line cut; with a width of 200 the
  // text has 199 columns, and blanks from column 200 on do no harm.
  line.cut = record.find_first_not_of(' ', columns) != std::string_view::npos;
  line.unit = unit;
  line.number = file.record_number();
  return true;
}

}  // namespace

std::optional<InputLine> read_record_if_any(int unit, int width) {
  InputLine line;
  return next_record(line, unit, width) ? std::optional(line) : std::nullopt;
}

InputLine read_record(int unit, int width) {
  InputLine line;
  if (next_record(line, unit, width)) return line;
  bad_input(unit, "END OF FILE REACHED WHERE MORE INPUT IS NEEDED");
}

// A "#" counts only in column 1; behind a blank it is ordinary text, and the record is returned. A
// file that ends among its comments stops the run.
InputLine USKIPCMT(int unit, int width) {
  for (;;) {
    const InputLine line = read_record(unit, width);
    if (line.text.empty() || line.text.front() != '#') return line;
    list_line(" ", trimmed(line.text));
  }
}

// Returns a view into the line's text, valid no longer than that text. From "'a b',3" the first
// call takes "a b" and leaves `next` on the comma, which the second call skips to take "3".
// Without a closing apostrophe the word reaches to the end of the line, and an apostrophe inside a
// word is an ordinary character.
std::string_view UGETWORD(InputLine& line) {
  const std::string_view text = line.text;
  std::size_t first = next_start(line);
  if (first == text.size()) {
    line.next = first;
    return {};
  }
  std::size_t last;
  if (text[first] == '\'') {
    last = std::min(text.find('\'', ++first), text.size());
  } else {
    last = first + 1;
    while (last < text.size() && !separates(text[last])) ++last;
  }
  line.next = last + 1;  // past the separator or the closing apostrophe
  return text.substr(first, last - first);
}

std::string next_word(InputLine& line) { return std::string(UGETWORD(line)); }
std::string next_upper_word(InputLine& line) { return UUPPER(UGETWORD(line)); }
bool more_words(const InputLine& line) { return next_start(line) < line.text.size(); }

int next_integer(InputLine& line) { return next_number(line, to_integer, "AN INTEGER"); }
float next_real(InputLine& line) { return next_number<float>(line, to_real, "A REAL NUMBER"); }
double next_double(InputLine& line) {
  return next_number<double>(line, to_double, "A DP-REAL NUMBER", LONGEST_DOUBLE);
}

// The word is taken even when it gives no value, so a caller that needs its text must keep a copy
// of the line from before the call.
std::optional<int> next_integer_if_any(InputLine& line) {
  const std::string_view word = UGETWORD(line);
  const auto value = word.size() > LONGEST_NUMBER ? std::nullopt : to_integer(word);
  if (value && lost_its_end(line, word)) not_a_number(line, word, "AN INTEGER");
  return value;
}

// Columns count from 1. A field that begins behind the text is empty, and one that reaches over
// its end is shortened.
std::string_view text_field(const InputLine& line, int first_column, int width) {
  const auto first = std::size_t(first_column - 1);
  return first >= line.text.size() ? std::string_view{}
                                   : line.text.substr(first, std::size_t(width));
}

int integer_field(const InputLine& line, int first_column, int width) {
  return number_field(line, first_column, width, to_integer, "AN INTEGER");
}
float real_field(const InputLine& line, int first_column, int width) {
  return number_field<float>(line, first_column, width, to_real, "A REAL NUMBER");
}

std::string UUPPER(std::string_view text) {
  std::string result(text);
  // Changes the letters a to z only, whatever the locale; other bytes stay as they are.
  for (char& c : result)
    if (c >= 'a' && c <= 'z') c = char(c - 32);
  return result;
}

bool same_name(std::string_view a, std::string_view b) {
  return UUPPER(trimmed(a)) == UUPPER(trimmed(b));
}

std::string quoted(std::string_view word) {
  constexpr std::size_t MOST = 50;
  return joined("\"", word.substr(0, MOST), word.size() > MOST ? "...\"" : "\"");
}

std::string place_of(const InputLine& line) {
  return place(line.unit, line.number) + list_of(line);
}

bool has_decimal_comma(std::string_view record) {
  // Most commas stand before a blank, or all numbers between commas: both are passed quickly.
  std::size_t comma = record.find(',');
  // Passes commas at the end of the record or before a separator, which cannot be decimal ones. If
  // no other comma is left, the record needs no closer look.
  while (comma < record.size() && (comma + 1 == record.size() || separates(record[comma + 1])))
    comma = record.find(',', comma + 1);
  if (comma >= record.size()) return false;
  int words = 0;
  bool has_numbers = false, with_comma = false;
  while (!record.empty()) {
    // Splits at blanks and tabs only, so that a comma stays inside its word.
    const std::string_view word = record.substr(0, record.find_first_of(" \t"));
    record.remove_prefix(std::min(word.size() + 1, record.size()));
    if (word.empty()) continue;
    comma = std::min(word.find(','), word.size());
    const bool begins_with_number = is_number(word.substr(0, comma));
    if (has_numbers && !begins_with_number) break;  // remarks
    has_numbers = begins_with_number;
    ++words;
    // A suspicious word has numbers on both sides of its first comma and neither a further comma
    // nor a point behind it: "2,5" is one, "1,2,3" and "1,2.5" are not.
    with_comma =
        with_comma || (begins_with_number && word.find_first_of(",.", comma + 1) == word.npos &&
                       comma < word.size() && is_number(word.substr(comma + 1)));
  }
  // A single word proves nothing: "2,5" alone may be two values, but in "1 2,5 3" blanks already
  // separate the others.
  return words > 1 && with_comma;
}

// The first line is kept as a string of its own, because the record's text does not outlast
// further reading.
void OddLines::note(const InputLine& line, const std::string& fault) {
  if (++count_ > 1) return;
  first_line_ = line.number;
  first_ = fault + "\n " + place_of(line) + ":\n " + std::string(start_of(line));
}

void OddLines::note_missing(const InputLine& line, int needed) {
  InputLine words = line;
  int given = 0;
  // Counts from the start of the line, whatever was taken before, and on a copy. With three words
  // where five are needed the warning says "ONLY 3 OF 5".
  for (words.next = 0; more_words(words); ++given) UGETWORD(words);
  note(line, "ONLY " + std::to_string(given) + " OF " + std::to_string(needed) +
                 " VALUES ARE THERE, THE OTHERS ARE 0");
}

void OddLines::note_left(const InputLine& line) {
  if (has_numbers_left(line))
    note(line,
         "MORE VALUES ARE THERE THAN ARE READ. COMMAS SEPARATE VALUES, DECIMALS NEED A POINT");
}

void OddLines::note_comma(const InputLine& line) {
  if (has_decimal_comma(line.text)) note(line, "COMMAS SEPARATE VALUES, DECIMALS NEED A POINT");
}

void OddLines::note_unread(const InputLine& line) {
  note(line, "NOTHING READS THIS RECORD: IS A COUNT TOO SMALL, OR AN ARRAY TOO MANY?");
}

void OddLines::warn() const {
  if (count_ == 0) return;
  list_line();
  list_warning(" WARNING: ", first_);
  if (count_ > 1) list_line(" THE SAME HOLDS FOR ", integer(count_ - 1), " FURTHER LINES");
}

void warn_of_rest(int unit) {
  OddLines unread;
  while (const auto line = read_record_if_any(unit))
    if (more_words(*line) && line->text.front() != '#') unread.note_unread(*line);
  unread.warn();
}

void skip_rest(int unit) {
  while (read_record_if_any(unit)) continue;
}

void name_stress_period(int KPERIOD) { stress_period = KPERIOD; }

void stop_at(const InputLine& line, const std::string& message) {
  list_line();
  list_line(" ", message);
  list_line(" ", place_of(line), ":");
  list_line(" ", start_of(line));
  halt_after_telling(message);
}

// For faults without a line at hand: the place is the record that the unit has reached, and no
// text is shown.
void stop_at(int unit, const std::string& message) {
  list_line();
  list_line(" ", message);
  list_line(" ", place(unit, text_input(unit).record_number()));
  halt_after_telling(message);
}
