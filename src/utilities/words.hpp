// Input lines and the words on them: the first of the four ways to read.
#pragma once

#include <cstddef>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "utilities/listing.hpp"

inline constexpr int RECORD_WIDTH = 200;
/// For records that may be of any length.
inline constexpr int ANY_WIDTH = std::numeric_limits<int>::max();

/// One record of an input file, with the place up to which its words are taken. The text stays
/// valid while one further record is read from the same unit.
struct InputLine {
  std::string_view text;  ///< the columns that count: all but the last of the record's width
  std::size_t next = 0;   ///< columns already taken
  int unit = 0;
  int number = 0;              ///< the line's number in its file
  bool cut = false;            ///< the file's line goes on behind the text
  const char* list = nullptr;  ///< what its list tells, for messages
  int entry = 0, entries = 0;  ///< its place there
};

/// Reads the next record; the end of the file stops the run.
InputLine read_record(int unit, int width = RECORD_WIDTH);
/// Reads the next record, or nothing at the end of the file.
std::optional<InputLine> read_record_if_any(int unit, int width = RECORD_WIDTH);
/// Reads past records with "#" in column 1, echoes them to the listing and returns the next one.
InputLine USKIPCMT(int unit, int width = RECORD_WIDTH);

/// Takes the next word: blanks, commas and tabs separate words, apostrophes hold one together.
/// An empty word means that there is none.
std::string_view UGETWORD(InputLine& line);
std::string next_word(InputLine& line);
std::string next_upper_word(InputLine& line);
/// Whether another word follows, be it a blank one between apostrophes.
bool more_words(const InputLine& line);

/// The next word as a number; a missing one is 0, one that is no number stops the run.
int next_integer(InputLine& line);
float next_real(InputLine& line);
double next_double(InputLine& line);
/// The same where a word that is no number means something to the caller: it gives nothing.
std::optional<int> next_integer_if_any(InputLine& line);

// Fixed columns, the second way to read. Blank fields are 0; a field that is no number stops.
int integer_field(const InputLine& line, int first_column, int width);
float real_field(const InputLine& line, int first_column, int width);
std::string_view text_field(const InputLine& line, int first_column, int width);

std::string UUPPER(std::string_view text);
/// Whether two names are the same, letter case and trailing blanks aside.
bool same_name(std::string_view a, std::string_view b);

/// A word between quotes, as messages show it: of numbers that touch each other, only the start.
std::string quoted(std::string_view word);
/// "FILE: name, LINE 3", as messages about input tell their place.
std::string place_of(const InputLine& line);
/// From now on they name this stress period, too.
void name_stress_period(int KPERIOD);

/// Whether a number seems to have a decimal comma: blanks separate the others.
bool has_decimal_comma(std::string_view record);

/// Lines that can be read, but hardly as the modeller meant them: one warning shows the first and
/// counts the others.
class OddLines {
 public:
  void note(const InputLine& line, const std::string& fault);
  void note_missing(const InputLine& line, int needed);
  /// Looks at what is left of a line once its values are taken: words and "3 wells" are remarks,
  /// but numbers alone show that a decimal comma has moved the values, or that one is too many.
  void note_left(const InputLine& line);
  /// Looks for a decimal comma on lines that may go on with further numbers.
  void note_comma(const InputLine& line);
  /// Notes a line that nothing reads.
  void note_unread(const InputLine& line);
  void warn() const;
  /// The number of the first such line; 0 when there is none.
  int first_line() const { return first_line_; }

 private:
  int count_ = 0, first_line_ = 0;
  std::string first_;
};

/// Reads a file to its end and warns if there is more than blank lines and comments: a count that
/// is too small leaves records behind.
void warn_of_rest(int unit);
/// Passes the rest of a file that a package without anything to do leaves unread on purpose.
void skip_rest(int unit);

/// Stops the run: the message, then the file, the line's number and the line itself.
[[noreturn]] void stop_at(const InputLine& line, const std::string& message);
/// Stops the run with the place that was reached in a file.
[[noreturn]] void stop_at(int unit, const std::string& message);

/// The same with the message in pieces, as `stop_run` takes it. The place is a line or a unit.
template <class Place, class... Pieces>
[[noreturn]] void bad_input(const Place& place, const Pieces&... pieces) {
  stop_at(place, joined(pieces...));
}
