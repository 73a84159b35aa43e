// Warnings: what the run tells about input that it can use, but hardly as the modeller meant it.
// All of them pass here, so that the run can end with their number.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "utilities/listing.hpp"

void count_warning();
int warnings_listed();

/// Writes the first line of a warning to the listing; further lines are ordinary ones.
template <class... Pieces>
void list_warning(const Pieces&... pieces) {
  count_warning();
  list_line(pieces...);
}

/// A warning that each place has in words of its own: the first one is told, the others counted.
class RepeatedWarning {
 public:
  template <class Tell>
  void note(Tell tell) {
    if (++count_ == 1) tell();
  }
  /// Tells how many further places there are, and what they are.
  void finish(std::string_view places) const {
    if (count_ > 1) list_line(" THE SAME HOLDS FOR ", integer(count_ - 1), " FURTHER ", places);
  }

 private:
  int count_ = 0;
};

/// Warns of cells with one fault, if there are any.
void warn_of_cells(const std::string& fault, int count, int first);

/// Cells with one fault: one warning tells how many they are, and which is the first.
class OddCells {
 public:
  explicit OddCells(std::string fault) : fault_(std::move(fault)) {}
  void note(int cell) {
    if (++count_ == 1) first_ = cell;
  }
  int count() const { return count_; }
  void warn() const { warn_of_cells(fault_, count_, first_); }
  /// Warns if they have become more than `told`, which keeps the most that a warning has told.
  void warn_of_more(int& told) const;

 private:
  std::string fault_;
  int count_ = 0, first_ = 0;
};
