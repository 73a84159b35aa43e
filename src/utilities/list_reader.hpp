// Reads lists of boundary cells: each entry is a record with a layer, a row, a column and the
// package's values. Two control records may precede the entries: "INTERNAL", "EXTERNAL" or
// "OPEN/CLOSE" tells where to read them from, "SFAC" a factor for some of their values.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "utilities/array.hpp"
#include "utilities/griddata.hpp"
#include "utilities/words.hpp"

/// Stops at a record that looks for its values on a unit without a file, or in the listing.
void check_unit(const InputLine& line, int unit, const std::string& values);

/// The records of one list, wherever they stand. A file that the list names is closed at its end.
class ListRecords {
 public:
  ListRecords(int input_unit, bool echo, int width = RECORD_WIDTH);
  ~ListRecords();
  ListRecords(const ListRecords&) = delete;
  ListRecords& operator=(const ListRecords&) = delete;

  /// The factor for these values of the entries, 1 when the list has none. Comes before next().
  template <class T = float>
  T scale_factor(int first_value, int last_value);
  InputLine next();
  /// Comes after the last entry: a file of the list's own should end there.
  void end() const {
    if (own_file_) warn_of_rest(unit_);
  }
  /// Keeps a record for the next call.
  void take_back(const InputLine& line) { kept_ = line; }

 private:
  int unit_, width_;
  std::optional<InputLine> kept_;  ///< a record that is to be taken again
  bool own_file_ = false;
  bool echo_;
};

/// Tells the factor that a list gives for these values of its entries.
void print_scale_factor(double factor, int first_value, int last_value,
                        std::string_view dash = "-");

/// Takes layer, row and column of an entry.
Cell next_cell(InputLine& line);
/// Stops the run when the cell lies outside the grid. The hint ends the message.
void check_cell(const Cell& cell, const InputLine& line, int entry, const char* hint = "");

/// How the entries of a list are read and printed. Values 1 to 3 are layer, row and column; then
/// come the package's own values and the auxiliary ones.
struct EntryFormat {
  int values;                     ///< of an entry, without the auxiliary values
  int first_scaled, last_scaled;  ///< those that the scale factor multiplies
  bool print;
  /// Own values at the end that a record may leave out after a 0 in the first of them. They are not
  /// printed with the others.
  int optional_values = 0;
  int dropped_values = 0;  ///< that records have for auxiliary names beyond the most
};

/// Prints the headings of a list.
void ULISTHEAD(std::string_view label, const std::vector<std::string>& auxiliary_names);
void print_entry(int number, const float* entry, const EntryFormat& format,
                 std::size_t auxiliary_values);

/// Reads `count` entries into the list, from entry `first` on.
void ULISTREAD(View2<float> list, int first, int count, const EntryFormat& format, int input_unit,
               std::string_view label, const std::vector<std::string>& auxiliary_names);
