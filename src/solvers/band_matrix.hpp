// A symmetric band matrix in single precision, and the direct solution of its equations.
#pragma once

#include <cstddef>
#include <vector>

#include "utilities/array.hpp"

/// Rows and columns count from 0. Of each row only the entries from the diagonal on are kept.
class BandMatrix {
 public:
  static std::ptrdiff_t megabytes(std::ptrdiff_t rows, std::ptrdiff_t width) {
    return rows * (width + PANEL) * std::ptrdiff_t(sizeof(float)) >> 20;
  }
  /// All zeros, with room for `width` entries in each row.
  void reset(std::ptrdiff_t rows, std::ptrdiff_t width);
  float& operator()(std::ptrdiff_t row, std::ptrdiff_t column) { return at(row)[column - row]; }

  /// A = U' D^-1 U, with U in the place of A and its diagonal D. Returns the first row with a
  /// diagonal of 0, or -1. The diagonal follows from the sums of the rows, which are all that holds
  /// the heads where some conductances are a million times as large as others: rounding would lose
  /// them in it. The sums are used up.
  std::ptrdiff_t factorize(std::vector<double>& sums);
  /// Solves A x = b in place, after the factorization.
  void solve(float* b) const;

 private:
  /// So many rows are finished together; then every later row takes off their multiples at once.
  static constexpr std::ptrdiff_t PANEL = 32;

  float* at(std::ptrdiff_t row) { return entries_.data() + row * stride_; }
  const float* at(std::ptrdiff_t row) const { return entries_.data() + row * stride_; }

  std::ptrdiff_t rows_ = 0, width_ = 0;
  std::ptrdiff_t stride_ = 0;  ///< from row to row: the width, and zeros as far as a panel reaches
  Array1<float> entries_;
};
