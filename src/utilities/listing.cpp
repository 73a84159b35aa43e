/*
 * Turns numbers into text of a fixed width at a place that the caller gives. A finite value in
 * general or exponent form is first split into sign, digits and decimal exponent; then the plain
 * or the exponent layout builds it in a local buffer, and put_right moves it into its field. The
 * put_ functions return the place after their last character, so that calls can be chained, and
 * write no terminating null. The functions that return a Field wrap them for use as pieces of a
 * line.
 */
#include "utilities/listing.hpp"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>

namespace {

// Such a number has 309 digits before the point; the rest is room for a sign, the point and
// decimals.
constexpr int LONGEST_NUMBER = 400;  // the largest double in plain notation

char* fill(char* at, char with, int count) {
  // A negative count would become a huge size in memset.
  if (count <= 0) return at;
  std::memset(at, with, std::size_t(count));
  return at + count;
}

/// Puts the characters at the right end of the field, or asterisks when they do not fit. The zero
/// before a decimal point gives way first.
char* put_right(char* at, const char* first, const char* last, int width) {
  std::ptrdiff_t length = last - first;
  const bool negative = length > 0 && *first == '-';
  const char* digits = first + (negative ? 1 : 0);
  // Just one character can be saved this way: "0.123" in a width of 4 becomes ".123", and "-0.5"
  // in a width of 3 becomes "-.5". The test for more than two characters keeps "0." from shrinking
  // to a lone point.
  if (length == width + 1 && last - digits > 2 && digits[0] == '0' && digits[1] == '.') {
    if (negative) *at++ = '-';
    std::memcpy(at, digits + 1, std::size_t(last - digits - 1));
    return at + (last - digits - 1);
  }
  if (length > width) return fill(at, '*', width);
  at = fill(at, ' ', width - int(length));
  std::memcpy(at, first, std::size_t(length));
  return at + length;
}

char* put_not_finite(char* at, double value, int width) {
  const char* name = std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity";
  return put_right(at, name, name + std::strlen(name), width);
}

/// A number's sign, significant digits and decimal exponent: d1.d2d3 x 10^exponent.
struct Digits {
  // Holds `count` characters without a terminating null; the point is not stored.
  std::array<char, 32> text;
  int count = 0;
  int exponent = 0;
  bool negative = false;
};

// All of them exact.
constexpr std::array<double, 23> POWERS_OF_TEN{1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                               1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15,
                                               1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

// The power must lie between -22 and 22, the ends of the table. A negative power divides, because
// 0.1 and its powers are not exact in binary; so the result is rounded only once.
double times_power_of_ten(double value, int power) {
  return power >= 0 ? value * POWERS_OF_TEN[std::size_t(power)]
                    : value / POWERS_OF_TEN[std::size_t(-power)];
}

/// Finds the digits by one multiplication and a whole number. False when that may round wrongly:
/// the rest is too close to a half, or the numbers are too large.
bool quick_digits(double magnitude, Digits& result) {
  // These limits keep the power of ten inside the table and the whole number within 32 bits. Zero
  // fails the test too and goes the slow way.
  if (result.count > 9 || !(magnitude > 1e-12 && magnitude < 1e12)) return false;
  // The binary exponent times log10(2) gives the decimal exponent or one less. For 12 it gives 0:
  // with three digits, 12 x 100 = 1200 reaches the limit of 1000, so the exponent becomes 1 and
  // the scaling is repeated from the original magnitude, giving 120.
  int exponent = int(std::floor(std::ilogb(magnitude) * 0.30103));  // or one more
  double scaled = times_power_of_ten(magnitude, result.count - 1 - exponent);
  const double limit = POWERS_OF_TEN[std::size_t(result.count)];
  if (scaled >= limit) scaled = times_power_of_ten(magnitude, result.count - 1 - ++exponent);
  auto whole = std::uint32_t(scaled);
  const double rest = scaled - whole;
  // The scaled value carries a small rounding error, so near a half it cannot tell which way to
  // round. The caller then lets to_chars decide from the exact value.
  if (std::fabs(rest - 0.5) < 1e-4) return false;
  if (rest > 0.5) ++whole;
  // Rounding up may add a digit: 9.996 with three digits scales to 999.6 and rounds to 1000, which
  // becomes 100 with exponent 1, that is 10.0.
  if (whole == std::uint32_t(limit)) {
    whole /= 10;
    ++exponent;
  }
  for (int i = result.count - 1; i >= 0; --i, whole /= 10)
    result.text[std::size_t(i)] = char('0' + whole % 10);
  result.exponent = exponent;
  return true;
}

// Takes a finite value and a count from 1 to 32, the size of the text. What quick_digits refuses
// is written by to_chars in scientific form and taken apart again.
Digits digits_of(double value, int count) {
  Digits result;
  result.count = count;
  result.negative = std::signbit(value);
  if (quick_digits(std::fabs(value), result)) return result;
  std::array<char, 48> buffer;
  const auto written = std::to_chars(buffer.data(), buffer.data() + buffer.size(), std::fabs(value),
                                     std::chars_format::scientific, count - 1);
  const char* at = buffer.data();
  result.text[0] = *at++;
  // For 1.5 with two digits the buffer holds "1.5e+00": the copy skips the point, and `at` ends on
  // the "e". With a single digit there is no point, and `at` stands on the "e" already.
  if (count > 1) {
    std::memcpy(result.text.data() + 1, at + 1, std::size_t(count - 1));
    at += count;
  }
  const int sign = at[1] == '-' ? -1 : 1;
  // Starts after the "e" and its sign, and takes two or three exponent digits alike.
  for (at += 2; at != written.ptr; ++at) result.exponent = 10 * result.exponent + (*at - '0');
  result.exponent *= sign;
  return result;
}

/// Exponent form with `before` digits (0 or 1) ahead of the point.
char* put_scientific(char* at, const Digits& digits, int width, int before) {
  std::array<char, 48> buffer;
  char* to = buffer.data();
  if (digits.negative) *to++ = '-';
  *to++ = before == 1 ? digits.text[0] : '0';
  *to++ = '.';
  std::memcpy(to, digits.text.data() + before, std::size_t(digits.count - before));
  to += digits.count - before;
  // Zero has no leading digit to shift, so its exponent stays 0 even with a zero before the point.
  // Other values gain one there: 1.5 is 1.5E+00 or 0.15E+01.
  const bool zero = digits.text[0] == '0';
  const int exponent = zero ? 0 : digits.exponent + 1 - before;
  const int size = std::abs(exponent);
  if (size < 100) *to++ = 'E';  // a third digit takes the letter's place
  *to++ = exponent < 0 ? '-' : '+';
  if (size >= 100) *to++ = char('0' + size / 100);
  *to++ = char('0' + size / 10 % 10);
  *to++ = char('0' + size % 10);
  return put_right(at, buffer.data(), to, width);
}

/// Plain notation of a value between 0.1 and 10^digits, in the columns before the last four.
char* put_plain(char* at, const Digits& digits, int width) {
  std::array<char, 48> buffer;
  char* to = buffer.data();
  if (digits.negative) *to++ = '-';
  // Lies between 0 and the digit count, which the caller ensures by its test of the exponent. With
  // five digits, exponent 2 gives 123.45, and exponent -1 gives 0.12345 with the zero added below.
  const int before = digits.exponent + 1;
  if (before == 0) *to++ = '0';
  std::memcpy(to, digits.text.data(), std::size_t(before));
  to += before;
  *to++ = '.';
  std::memcpy(to, digits.text.data() + before, std::size_t(digits.count - before));
  to += digits.count - before;
  at = put_right(at, buffer.data(), to, width - 4);
  // These blanks stand where an exponent such as E+02 would, so that plain and exponent numbers
  // line up in a column.
  return fill(at, ' ', 4);
}

char* put_general_form(char* at, double value, int width, int digits, int before) {
  if (!std::isfinite(value)) return put_not_finite(at, value, width);
  // Passing a literal 0 drops the sign of a negative zero.
  if (value == 0) return fill(put_fixed(at, 0, width - 4, digits - 1), ' ', 4);
  const Digits rounded = digits_of(value, digits);
  // The rounded exponent decides, not the value: 99999.6 with five digits rounds to 1.0000 x 10^5
  // and so leaves the plain form. With one digit before the point it is then rounded afresh to six
  // digits, which gives 9.99996E+04.
  if (rounded.exponent >= -1 && rounded.exponent < digits) return put_plain(at, rounded, width);
  return put_scientific(at, before == 0 ? rounded : digits_of(value, digits + 1), width, before);
}

// The layout starts at the beginning of the field's own array, so the distance to the place it
// returns is the length.
template <class Put, class... Arguments>
Field field(Put put, Arguments... arguments) {
  Field result;
  result.set_length(std::size_t(put(result.data(), arguments...) - result.data()));
  return result;
}

}  // namespace

char* put_integer(char* at, long long value, int width) {
  std::array<char, 24> buffer;
  const auto written = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value);
  return put_right(at, buffer.data(), written.ptr, width);
}

char* put_fixed(char* at, double value, int width, int decimals) {
  if (!std::isfinite(value)) return put_not_finite(at, value, width);
  std::array<char, LONGEST_NUMBER> buffer;
  // One place at the end is held back for the point below, which to_chars leaves out when there
  // are no decimals: 3 becomes "3.".
  auto written = std::to_chars(buffer.data(), buffer.data() + buffer.size() - 1, value,
                               std::chars_format::fixed, decimals);
  if (decimals == 0) *written.ptr++ = '.';
  return put_right(at, buffer.data(), written.ptr, width);
}

char* put_general(char* at, double value, int width, int digits) {
  return put_general_form(at, value, width, digits, 1);
}

char* put_general_unscaled(char* at, double value, int width, int digits) {
  return put_general_form(at, value, width, digits, 0);
}

char* put_exponent(char* at, double value, int width, int digits) {
  if (!std::isfinite(value)) return put_not_finite(at, value, width);
  // One digit more than `digits`, for the place before the point: 1500 with two digits gives
  // 1.50E+03. The unscaled form has a zero there and gives 0.15E+04.
  return put_scientific(at, digits_of(value, digits + 1), width, 1);
}

char* put_exponent_unscaled(char* at, double value, int width, int digits) {
  if (!std::isfinite(value)) return put_not_finite(at, value, width);
  return put_scientific(at, digits_of(value, digits), width, 0);
}

Field integer(long long value, int width) { return field(put_integer, value, width); }
Field integer(long long value) {
  Field result;
  result.set_length(
      std::size_t(std::to_chars(result.data(), result.data() + 24, value).ptr - result.data()));
  return result;
}
Field fixed(double value, int width, int decimals) {
  return field(put_fixed, value, width, decimals);
}
Field general(double value, int width, int digits) {
  return field(put_general, value, width, digits);
}
Field general_unscaled(double value, int width, int digits) {
  return field(put_general_unscaled, value, width, digits);
}
Field exponent(double value, int width, int digits) {
  return field(put_exponent, value, width, digits);
}
Field exponent_unscaled(double value, int width, int digits) {
  return field(put_exponent_unscaled, value, width, digits);
}

std::string general(double value, int digits) {
  constexpr int EXPONENT_FORM = 7;  // sign, first digit, point and exponent
  // The width is enough for either form, so no asterisks appear. The padding then goes from both
  // ends, as plain notation has four blanks behind it: 0.5 with three digits gives "0.500".
  const Field padded = general(value, digits + EXPONENT_FORM, digits);
  const std::string_view number = trimmed(padded);
  return std::string(number.substr(number.find_first_not_of(' ')));
}

std::string text(std::string_view value, std::size_t width) {
  std::string result(value.substr(0, width));
  result.resize(width, ' ');
  return result;
}
std::string text_at_right(std::string_view value, std::size_t width) {
  std::string result(value.substr(0, width));
  return result.insert(0, width - result.size(), ' ');
}
std::string blanks(std::size_t count) { return std::string(count, ' '); }
std::string dashes(std::size_t count) { return std::string(count, '-'); }

// The result is a view of the caller's characters and must not outlive them. A text of blanks
// alone gives an empty view.
std::string_view trimmed(std::string_view value) {
  const auto last = value.find_last_not_of(' ');
  return value.substr(0, last == std::string_view::npos ? 0 : last + 1);
}

void halt_after_telling(const std::string& reason) {
  // The exception carries the reason only while the listing is the console; otherwise it is empty,
  // because stop_run has already written the reason to the listing.
  throw RunStopped{listing() == CONSOLE ? reason : std::string()};
}

void UMSGLINE(std::string_view first, std::string_view second, int unit) {
  put_line(unit);
  put_line(unit, " ", first, second);
}
