// Free-format lists, the third way to read: values separated by blanks, commas and ends of lines,
// with n*value for repeats. A list begins on a new record and drops the rest of its last one.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "utilities/files.hpp"
#include "utilities/words.hpp"

class FreeList {
 public:
  /// Messages about bad input name the title, and the line on which a list before this one left
  /// values behind: from there on each list may begin a line too late.
  explicit FreeList(int unit, std::string_view title = {}, int broken_line = 0)
      : file_(&text_input(unit, title)), unit_(unit), broken_line_(broken_line), title_(title) {}
  /// A list that must stand on this line alone.
  explicit FreeList(const InputLine& line, std::string_view title = {});

  int integer();
  float real();
  /// A name, with its letters kept as written. Apostrophes or double quotes hold blanks.
  std::string word();

  void read(float* values, std::ptrdiff_t count);
  void read(double* values, std::ptrdiff_t count);
  void read(int* values, std::ptrdiff_t count);

  /// The start of the record that was read last, for messages.
  InputLine record() const;
  /// That record with its values taken.
  InputLine rest() const;
  /// Warns when numbers are left on it, as behind a single value with a decimal comma.
  void warn_about_rest() const;

 private:
  void go_to_value();
  std::string_view next_value(bool is_name = false);
  void skip_separator();
  template <class T>
  T number(const char* type);
  template <class T>
  void read_numbers(T* values, std::ptrdiff_t count, const char* type);
  [[noreturn]] void fail(const std::string& message) const;

  File* file_;  ///< nullptr when the list ends with its line
  int unit_;
  int line_number_ = 0;  ///< of that line
  int broken_line_ = 0;  ///< 0 for none
  std::string_view title_;
  std::string_view record_;                    ///< the current record
  const char *at_ = nullptr, *end_ = nullptr;  ///< what is left of it
  std::string_view repeated_;
  std::ptrdiff_t repeats_ = 0;  ///< how often repeated_ still counts
};
