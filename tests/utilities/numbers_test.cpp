/*
 * Checks how text becomes numbers: tables of spellings, fields with an implied decimal point, and
 * random digits compared with the C library. to_real and to_integer answer a refused text with an
 * empty optional. take_number instead returns where it stopped, or null, and puts the number in
 * its last argument.
 */
#include "utilities/numbers.hpp"

#include <cstdlib>
#include <random>
#include <string>

#include "gtest/gtest.h"

namespace {

TEST(Numbers, AreReadAsPeopleWriteThem) {
  // An empty optional means refusal. 2147483647 reads as 2147483648.0F because a float holds 24
  // significant bits.
  struct Case {
    const char* text;
    std::optional<float> real;
    std::optional<int> integer;
  };
  const std::optional<float> none;
  const std::optional<int> no_integer;
  const Case cases[] = {
      {"7", 7.0F, 7},
      {" +12 ", 12.0F, 12},
      {"- 4 0", -40.0F, -40},  // blanks inside do not count
      {"   ", 0.0F, 0},
      {".5", 0.5F, no_integer},
      {"5.", 5.0F, no_integer},
      {"1D3", 1000.0F, no_integer},
      {"1.5+3", 1500.0F, no_integer},
      {"1.5E+03", 1500.0F, no_integer},
      {"-2.5d-1", -0.25F, no_integer},
      {"2147483647", 2147483648.0F, 2147483647},
      {"2147483648", 2147483648.0F, no_integer},
      {"1E-60", 0.0F, no_integer},  // too small for 4 bytes
      {"1E39", none, no_integer},
      {"nan", none, no_integer},
      {"-inf", none, no_integer},
      {"0x10", none, no_integer},
      {"+-1", none, no_integer},
      {"1.2.3", none, no_integer},
      {"1E", none, no_integer},
      {"E5", none, no_integer},
      {"12a", none, no_integer},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(to_real(c.text), c.real) << c.text;
    EXPECT_EQ(to_integer(c.text), c.integer) << c.text;
  }
}

// Two implied decimals make 1250 into 12.5, but a written point overrides them. They still apply
// before an exponent: 125E1 is 1.25 times 10.
TEST(Numbers, InFieldsMayLeaveOutThePointAndBeScaled) {
  EXPECT_EQ(to_real("    1250", 2, 0), 12.5F);
  EXPECT_EQ(to_real("       5", 2, 0), 0.05F);
  EXPECT_EQ(to_real("   12.50", 1, 0), 12.5F);
  EXPECT_EQ(to_real("   125E1", 2, 0), 12.5F);
  EXPECT_EQ(to_real("     1.5", 0, 2), 0.015F);
  EXPECT_EQ(to_real("   1.5E0", 0, 2), 1.5F) << "the scale is for numbers without an exponent";
}

// The unnamed argument only picks the overload, so a float is rounded once, not by way of double.
float nearest(const char* text, float) { return std::strtof(text, nullptr); }
double nearest(const char* text, double) { return std::strtod(text, nullptr); }

template <class T>
void expect_nearest_values() {
  std::mt19937_64 random(1);
  for (int i = 0; i < 100000; ++i) {
    // Shifting by 0 to 63 bits varies the length from 1 to 20 digits; the point may land before,
    // among or after them.
    std::string text = std::to_string(random() >> random() % 64);
    text.insert(random() % (text.size() + 1), ".");
    if (i % 2 == 0) text.insert(0, "-");
    const std::size_t length = text.size();
    text += i % 3 == 0 ? "" : i % 3 == 1 ? " 7" : "e2";
    T value = 0;
    const char* const end = text.data() + text.size();
    const char* const stop = take_number(text.data(), end, value);
    // The blank in " 7" ends the number, while e2 moves the stop two characters on.
    ASSERT_EQ(stop, text.data() + length + (i % 3 == 2 ? 2 : 0)) << text;
    ASSERT_EQ(value, nearest(text.c_str(), T{})) << text;
  }
  for (const std::string text : {"", "-", ".", "x", "inf", "1e999"}) {
    T value = 0;
    EXPECT_EQ(take_number(text.data(), text.data() + text.size(), value), nullptr) << text;
  }
}

TEST(Numbers, AreRoundedToTheNearestWhereTheyStand) {
  expect_nearest_values<float>();
  expect_nearest_values<double>();
}

}  // namespace
