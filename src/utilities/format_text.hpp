// Format texts, the fourth way to read: edit descriptors in parentheses, as "(10F8.2)", that an
// input file gives for its own arrays or for the files it wants saved.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

class FormatText {
 public:
  /// Stops the run when the text is no format or has no field for data.
  explicit FormatText(std::string_view text);

  /// Reads the values from whole records, starting the text again on the next record whenever it
  /// is used up.
  void read(int unit, float* values, std::ptrdiff_t count) const;
  void read(int unit, int* values, std::ptrdiff_t count) const;
  void write(int unit, const float* values, std::ptrdiff_t count) const;
  void write(int unit, const int* values, std::ptrdiff_t count) const;

 private:
  std::string text_;
};
