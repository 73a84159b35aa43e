/*
 * Factorizes and solves a symmetric band matrix row by row, in place. The caller resets it, fills
 * in the entries right of the diagonal, factorizes with the sums of the rows, and may then solve
 * for several right-hand sides, since solving leaves the factors alone.
 */
#include "solvers/band_matrix.hpp"

#include <algorithm>

#include "solvers/stencil.hpp"

void BandMatrix::reset(std::ptrdiff_t rows, std::ptrdiff_t width) {
  rows_ = rows;
  width_ = width;
  stride_ = width + PANEL;
  // Memory that is large enough is used again; the zeros wipe out the old factors in it.
  if (rows * stride_ > entries_.size())
    entries_.allocate(rows * stride_);
  else
    std::fill_n(entries_.data(), rows * stride_, 0.0F);
}

namespace {

/// row = row - m[0] u[0] - m[1] u[1] - ...; eight at a time, so that the row is read less often.
void subtract_multiples(float* row, std::ptrdiff_t length, const float* const* u, const float* m,
                        std::ptrdiff_t count) {
  for (; count >= 8; count -= 8, u += 8, m += 8) {
    const float *u0 = u[0], *u1 = u[1], *u2 = u[2], *u3 = u[3];
    const float *u4 = u[4], *u5 = u[5], *u6 = u[6], *u7 = u[7];
    const float m0 = m[0], m1 = m[1], m2 = m[2], m3 = m[3];
    const float m4 = m[4], m5 = m[5], m6 = m[6], m7 = m[7];
#pragma GCC ivdep  // the row is none of the others
    for (std::ptrdiff_t c = 0; c < length; ++c)
      row[c] = row[c] - m0 * u0[c] - m1 * u1[c] - m2 * u2[c] - m3 * u3[c] - m4 * u4[c] -
               m5 * u5[c] - m6 * u6[c] - m7 * u7[c];
  }
  for (; count > 0; --count, ++u, ++m) {
    const float* const above = *u;
    const float multiple = *m;
#pragma GCC ivdep
    for (std::ptrdiff_t c = 0; c < length; ++c) row[c] -= multiple * above[c];
  }
}

}  // namespace

WIDE_VECTORS std::ptrdiff_t BandMatrix::factorize(std::vector<double>& sums) {
  for (std::ptrdiff_t first = 0; first < rows_; first += PANEL) {
    const std::ptrdiff_t end = std::min(first + PANEL, rows_);
    // With a width of 3 and 100 rows, the first panel ends at 32 and reaches 34: rows 32 and 33
    // lose its multiples too, but are finished with the next panel.
    const std::ptrdiff_t reach = std::min(end - 1 + width_, rows_);  // of the panel's last row
    for (std::ptrdiff_t row = first; row < reach; ++row) {
      // The panel's rows above this one, from this column on, and what to take of each.
      const float* u[PANEL];
      float multiples[PANEL];
      const std::ptrdiff_t count = std::min(row, end) - first;
      for (std::ptrdiff_t r = 0; r < count; ++r) {
        const float* const above = at(first + r);
        u[r] = above + (row - first - r);
        multiples[r] = u[r][0] / above[0];
        // Rows (2, -1) and (-1, 1.5) have the sums 1 and 0.5. The multiple -0.5 raises the second
        // sum to 1, which is also the diagonal that elimination leaves: 1.5 - 0.5.
        sums[std::size_t(row)] -= double(multiples[r]) * sums[std::size_t(first + r)];
      }
      subtract_multiples(at(row), reach - row, u, multiples, count);
      if (row >= end) continue;
      float* const u_row = at(row);
      const auto entry = [=](std::ptrdiff_t c) { return double(u_row[c + 1]); };
      // Left of the diagonal all is eliminated by now, so the diagonal is the sum less the entries
      // to the right.
      u_row[0] = float(sums[std::size_t(row)] - sum_of(std::min(width_, rows_ - row) - 1, entry));
      if (u_row[0] == 0.0F) return row;
    }
  }
  return -1;
}

WIDE_VECTORS void BandMatrix::solve(float* b) const {
  // U' D^-1 y = b
  for (std::ptrdiff_t row = 0; row < rows_; ++row) {
    const float* const u = at(row);
    float* const y = b + row;
    // y[0] is final here, as the rows above have taken their multiples off it.
    const float multiple = y[0] / u[0];
    const std::ptrdiff_t length = std::min(width_, rows_ - row);
#pragma GCC ivdep
    for (std::ptrdiff_t c = 1; c < length; ++c) y[c] -= multiple * u[c];
  }
  // U x = y
  for (std::ptrdiff_t row = rows_ - 1; row >= 0; --row) {
    const float* const u = at(row);
    float* const x = b + row;
    const std::ptrdiff_t length = std::min(width_, rows_ - row);
    const auto term = [=](std::ptrdiff_t c) { return double(u[c + 1]) * double(x[c + 1]); };
    x[0] = float((double(x[0]) - sum_of(length - 1, term)) / double(u[0]));
  }
}
