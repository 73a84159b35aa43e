/*
 * Checks the number and label fields from which lines of the listing are made. A table of chosen
 * values covers the layouts and their limits, such as stars for a number that is too wide. A long
 * run of random values then compares the rounding of exponent fields with that of the C library.
 */
#include "utilities/listing.hpp"

#include <cmath>
#include <cstdio>
#include <random>
#include <string>

#include "gtest/gtest.h"

namespace {

TEST(Listing, LaysNumbersOutInTheirFields) {
  struct Case {
    Field field;
    const char* expected;
  };
  // The general form rounds before it chooses a layout. With five digits 99999.4 becomes 99999 and
  // still fits, but 99999.6 becomes 100000 and takes an exponent. An exponent of three digits
  // drops the E to keep the width.
  const Case cases[] = {
      {integer(-12, 5), "  -12"},
      {integer(123456, 5), "*****"},
      {fixed(2.5, 6, 2), "  2.50"},
      {fixed(-7, 5, 0), "  -7."},
      {fixed(0.25, 5, 4), ".2500"},  // the zero before the point goes first
      {fixed(-0.25, 5, 3), "-.250"},
      {fixed(-0.25, 5, 4), "*****"},
      {fixed(1000, 6, 2), "******"},
      {general(0, 11, 4), "  0.000    "},
      {general(123.456, 11, 4), "  123.5    "},
      {general(0.09999996, 14, 5), "   0.10000    "},  // rounded first, then laid out
      {general(99999.4, 14, 5), "    99999.    "},
      {general(99999.6, 14, 5), "   9.99996E+04"},
      {general(-0.012345, 11, 4), "-1.2345E-02"},
      {general(1e30, 13, 6), " 1.000000E+30"},
      {general(1e-120, 13, 5), "  1.00000-120"},
      {general_unscaled(1234567, 13, 5), "  0.12346E+07"},
      {exponent(123.456, 15, 6), "   1.234560E+02"},
      {exponent(0, 12, 4), "  0.0000E+00"},
  };
  for (const Case& c : cases) EXPECT_EQ(std::string_view(c.field), c.expected);
}

TEST(Listing, CutsOrFillsLabels) {
  EXPECT_EQ(text_at_right("Q-in", 6), "  Q-in");
  // A label that is too long loses its end, not its beginning.
  EXPECT_EQ(text_at_right("Q-in-out", 6), "Q-in-o");
}

/// The C library rounds the exact binary value, too.
TEST(Listing, RoundsEveryDigitRight) {
  // The fixed seed gives the same values in every run.
  std::mt19937 random(7);
  std::uniform_real_distribution<double> exponents(-14, 14);
  for (int i = 0; i < 200000; ++i) {
    const int digits = 1 + i % 9;
    double value = double(float(std::pow(10.0, exponents(random))));
    // Sixteenths are exact in binary and end in 5: 0.0625 with one decimal lies halfway between
    // 6.2E-02 and 6.3E-02.
    if (i % 3 == 0) value = std::round(value * 16) / 16;  // halves are likely here
    // Just below a power of ten the carry may run through all digits: 999.999999 with six decimals
    // is 1.000000E+03.
    if (i % 5 == 0) value = std::pow(10.0, i % 13) * (1 - 1e-9);
    char expected[40];
    std::snprintf(expected, sizeof expected, "%20.*E", digits, value);
    // This ends the test at the first difference instead of listing thousands.
    ASSERT_EQ(std::string_view(exponent(value, 20, digits)), expected);
  }
}

}  // namespace
