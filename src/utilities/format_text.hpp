// Format texts, the fourth way to read: edit descriptors in parentheses, as "(10F8.2)", that an
// input file gives for its own arrays or for the files it wants saved.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

struct InputLine;

/// One edit descriptor, or a group of them.
struct Edit {
  char kind;      ///< I F E D G for a value, X blank, / next record, P scale, ( a group
  int count = 1;  ///< how often it is applied; for P the scale
  int width = 0, decimals = 0;
  std::vector<Edit> group = {};  ///< never without a field for a value
};

/// The values are float, double or int.
template <class T>
class FormatText {
 public:
  /// Stops the run when the text is no format or has no field for such values, and shows the line
  /// that gives it.
  explicit FormatText(std::string_view text, const InputLine* line = nullptr);

  /// Reads the values from whole records, starting the text again on the next record whenever it
  /// is used up.
  void read(int unit, T* values, std::ptrdiff_t count) const;
  void write(int unit, const T* values, std::ptrdiff_t count) const;
  /// What a value has become once it is written and read again.
  T read_back(T value) const;

 private:
  std::string text_;
  std::vector<Edit> edits_;
};
