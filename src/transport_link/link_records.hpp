// The records of the link file. In binary form their values follow one another without marks. As
// text each part of a record begins a line.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "utilities/files.hpp"
#include "utilities/griddata.hpp"

class LinkFile {
 public:
  LinkFile(int unit, bool is_text);

  /// What the file begins with.
  void write_header(const std::vector<int>& numbers);

  // The records of a time step. Their labels have up to 16 characters.
  void begin_step(int KSTEP, int KPERIOD);
  /// A value for every cell.
  void write_cells(std::string_view label, View3<const float> values);
  /// A layer and a flow for each column of the grid.
  void write_columns(std::string_view label, View2<const int> layers, View2<const float> flows);
  /// Announces a list of so many entries. They follow one by one.
  void begin_list(std::string_view label, int entries);
  void write_entry(int cell, double flow);
  /// The same with the number of a well, or of the cell that the water comes from.
  void write_entry(int cell, double flow, int origin);

 private:
  void write_label(std::string_view label);
  void begin_record(std::string_view label);
  template <class T>
  void write_values(const T* values, std::ptrdiff_t count);
  template <class... Values>
  void write_together(const Values&... values);

  const GRIDDATA& grid_;
  File& file_;
  bool is_text_;
  int KSTEP_ = 0, KPERIOD_ = 0;
};
