/*
 * Converts a whole text to a number or returns nothing. Plain texts go straight through
 * from_chars; the others are stripped of blanks, and reals also have their exponent rewritten
 * before a second try.
 */
#include "utilities/numbers.hpp"

#include <charconv>
#include <cmath>
#include <cstdlib>
#include <string>
#include <type_traits>

namespace {

std::string without_blanks(std::string_view text) {
  std::string kept;
  for (const char c : text)
    if (c != ' ' && c != '\t') kept += c;
  return kept;
}

/// The conversions themselves know neither blanks nor a plus sign. A real too small for its
/// type is 0, one too large is refused.
template <class T>
std::optional<T> converted(std::string_view text) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  // from_chars refuses a leading plus. One before a minus stays, so that "+-5" is refused and not
  // read as -5.
  if (text.size() > 1 && text.front() == '+' && text[1] != '-') text.remove_prefix(1);
  T value{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  if (stop != end || error == std::errc::invalid_argument) return std::nullopt;
  if (error == std::errc{}) return value;
  // Here the number is out of range, and from_chars does not say on which side. strtof and strtod
  // do: too small gives a finite value near 0, too large gives infinity.
  if constexpr (std::is_floating_point_v<T>) {
    const std::string number(text);
    const T rounded = std::is_same_v<T, float> ? T(std::strtof(number.c_str(), nullptr))
                                               : T(std::strtod(number.c_str(), nullptr));
    if (std::isfinite(rounded)) return rounded;
  }
  return std::nullopt;
}

template <class T>
std::optional<T> real(std::string_view text, int implied_decimals = 0, int scale = 0) {
  // The direct way fits only when neither scale nor implied decimals can change the value.
  if (scale == 0 && (implied_decimals == 0 || text.find('.') != std::string_view::npos))
    if (const auto value = converted<T>(text); value && std::isfinite(*value)) return value;

  // The careful way: take the exponent off, mend it and put it back in the usual form.
  std::string number = without_blanks(text);
  if (number.empty()) return T{0};
  long long exponent = -scale;
  // The search starts at 1 to pass over the number's own sign. In "1D-3" the letter is skipped and
  // -3 is read; in "1+3" the sign belongs to the exponent.
  if (const std::size_t end = number.find_first_of("EeDd+-", 1); end != std::string::npos) {
    const bool letter = number[end] != '+' && number[end] != '-';
    const auto written = converted<int>(std::string_view(number).substr(end + (letter ? 1 : 0)));
    if (!written) return std::nullopt;
    // A written exponent replaces the scale; implied decimals still count below. "12345" with two
    // of them becomes "12345E-2", or 123.45.
    exponent = *written;
    number.resize(end);
  }
  if (number.find('.') == std::string::npos) exponent -= implied_decimals;
  return converted<T>(number + "E" + std::to_string(exponent));
}

}  // namespace

std::optional<int> to_integer(std::string_view text) {
  if (const auto value = converted<int>(text)) return value;
  const std::string digits = without_blanks(text);
  return digits.empty() ? 0 : converted<int>(digits);
}

std::optional<float> to_real(std::string_view text) { return real<float>(text); }
std::optional<double> to_double(std::string_view text) { return real<double>(text); }
std::optional<float> to_real(std::string_view text, int implied_decimals, int scale) {
  return real<float>(text, implied_decimals, scale);
}
std::optional<double> to_double(std::string_view text, int implied_decimals, int scale) {
  return real<double>(text, implied_decimals, scale);
}
