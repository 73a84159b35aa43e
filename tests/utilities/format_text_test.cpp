/*
 * Checks reading and writing of numbers by Fortran format texts. A format is taken apart when the
 * object is made, so bad ones stop the run before a file is touched. The object then goes through
 * its fields for as many values as asked for, starting again on a new record when the format is
 * used up.
 */
#include "utilities/format_text.hpp"

#include <vector>

#include "support.hpp"

namespace {

class FormatTexts : public Workbench {
 protected:
  template <class T>
  std::vector<double> read(const char* format, const std::string& input, std::size_t count) {
    open(20, input);
    std::vector<T> values(count);
    FormatText<T>(format).read(20, values.data(), std::ptrdiff_t(count));
    return {values.begin(), values.end()};
  }
  template <class T>
  std::string write(const char* format, const std::vector<T>& values) {
    open(21, "");
    FormatText<T>(format).write(21, values.data(), std::ptrdiff_t(values.size()));
    return written(21);
  }
};

using Values = std::vector<double>;

TEST_F(FormatTexts, ReadFixedFields) {
  // F8.2 puts a point before the last two digits if none is written: 1250 is 12.5 and -100 is -1.
  EXPECT_EQ(read<float>("(3f8.2)", "    1250    12.5    1.E1\n    -100\n", 4),
            (Values{12.5, 12.5, 10, -1}));
  EXPECT_EQ(read<int>("(2x,i2,1x,i2,/,i3)", "ab12 34 99\n  5\nab 1\n", 4), (Values{12, 34, 5, 1}));
  // Starting again at I1 would take the blank before the 4 as a value.
  EXPECT_EQ(read<int>("(I1,2(I2))", "1 2 3\n 4 5\n 6\n", 6), (Values{1, 2, 3, 4, 5, 6}))
      << "starts again at its last group";
  // The scale 1P divides 10 by ten, but not a number with an exponent.
  EXPECT_EQ(read<float>("(1P,2F5.0)", "   10  1E1", 2), (Values{1, 10}));
  EXPECT_EQ(read<float>("(100000F4.0)", "1.", 3), (Values{1, 0, 0})) << "a short record is blank";
}

TEST_F(FormatTexts, WriteFixedFields) {
  const std::vector<float> values{1.5F, -200, 0.25F};
  // 0.25 lies exactly between 0.2 and 0.3 and goes to the even digit.
  EXPECT_EQ(write("(2F7.1)", values), "    1.5 -200.0\n    0.2\n");
  EXPECT_EQ(write("(1P3E11.3,5X)", values), "  1.500E+00 -2.000E+02  2.500E-01\n");
  // G10.2 turns to an exponent, as -200 has more than two digits before its point.
  EXPECT_EQ(write("(E11.3,1X,G10.2/F4.0)", values), "  0.150E+01  -0.20E+03\n  0.\n");
  EXPECT_EQ(write<int>("(20I4)", {-7, 12345}), "  -7****\n");
}

TEST_F(FormatTexts, StopOnWhatNeverUsesUpAValue) {
  // "(F8.2,2(5X))" does take one value, but would then repeat its last group forever without
  // taking another.
  const char* refused[] = {
      "",           "10F8.2",           "(5X)", "(F8.2",     "(F8.2,2(5X))", "(0F8.2)",
      "(F0.2)",     "(10A4)",           "(I5)", "(E12.4E3)", "(F999.1)",     "(99999999X,F8.2)",
      "(F8.2,-2X)", "(99999999999F8.2)"};
  for (const char* format : refused) EXPECT_THROW(FormatText<float>{format}, RunStopped) << format;
  EXPECT_THROW(FormatText<int>("(F8.2)"), RunStopped);
  expect_stop("1.5 abc\n", "\"abc\" IS NO NUMBER FOR FORMAT (2F4.1)", [] {
    float values[2];
    FormatText<float>("(2F4.1)").read(20, values, 2);
  });
}

}  // namespace
