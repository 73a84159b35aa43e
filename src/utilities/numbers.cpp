#include "utilities/numbers.hpp"

#include <array>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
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
  if (text.size() > 1 && text.front() == '+' && text[1] != '-') text.remove_prefix(1);
  T value{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  if (stop != end || error == std::errc::invalid_argument) return std::nullopt;
  if (error == std::errc{}) return value;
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
  if (scale == 0 && (implied_decimals == 0 || text.find('.') != std::string_view::npos))
    if (const auto value = converted<T>(text); value && std::isfinite(*value)) return value;

  // The careful way: take the exponent off, mend it and put it back in the usual form.
  std::string number = without_blanks(text);
  if (number.empty()) return T{0};
  long long exponent = -scale;
  if (const std::size_t end = number.find_first_of("EeDd+-", 1); end != std::string::npos) {
    const bool letter = number[end] != '+' && number[end] != '-';
    const auto written = converted<int>(std::string_view(number).substr(end + (letter ? 1 : 0)));
    if (!written) return std::nullopt;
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

namespace {

template <class T, std::size_t COUNT>
constexpr std::array<T, COUNT> powers_of_ten() {
  std::array<T, COUNT> powers{1};
  for (std::size_t i = 1; i < COUNT; ++i) powers[i] = 10 * powers[i - 1];
  return powers;
}

/// Most numbers have few digits. When all of them together fit into the type, and so does the power
/// of ten, one division rounds correctly.
template <class T, class Digits>
const char* take_real(const char* at, const char* end, T& value) {
  constexpr auto POWERS = powers_of_ten<T, std::numeric_limits<Digits>::digits10 + 1>();
  constexpr Digits LARGEST = Digits(1) << std::numeric_limits<T>::digits;
  const bool negative = at != end && *at == '-';
  const char* const first = at + (negative ? 1 : 0);
  const char* last = first;
  Digits digits = 0;
  const auto take_digits = [&] {
    const char* const start = last;
    while (last != end && *last >= '0' && *last <= '9')
      digits = 10 * digits + Digits(*last++ - '0');
    return std::size_t(last - start);
  };
  std::size_t count = take_digits(), decimals = 0;
  if (last != end && *last == '.') ++last, count += decimals = take_digits();
  const bool ends = last == end || *last == ' ' || *last == ',';
  if (ends && count >= 1 && count < POWERS.size() && digits <= LARGEST) {
    const T magnitude = T(digits) / POWERS[decimals];
    value = negative ? -magnitude : magnitude;
    return last;
  }
  const auto [stop, error] = std::from_chars(at, end, value);
  return error == std::errc{} && std::isfinite(value) ? stop : nullptr;
}

}  // namespace

const char* take_number(const char* at, const char* end, float& value) {
  return take_real<float, std::uint32_t>(at, end, value);
}
const char* take_number(const char* at, const char* end, double& value) {
  return take_real<double, std::uint64_t>(at, end, value);
}
