// Numbers as people write them in input files.
#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <string_view>

/// The whole text as a number: blanks inside are ignored, nothing but blanks is 0, exponents may
/// be written 1E3, 1D3 or 1+3. Nothing comes back for other texts, for values that the type cannot
/// hold, and for "inf", "nan" and hexadecimal forms.
std::optional<int> to_integer(std::string_view text);
std::optional<float> to_real(std::string_view text);
std::optional<double> to_double(std::string_view text);
/// The same for a fixed field: without a decimal point, this many of its digits are decimals;
/// without an exponent, the number is divided by ten to the power of the scale.
std::optional<float> to_real(std::string_view text, int implied_decimals, int scale);
std::optional<double> to_double(std::string_view text, int implied_decimals, int scale);

/// The whole part of a number that stands for a layer, a row or the like.
inline int truncated(float value) { return int(std::clamp(value, -1E9F, 1E9F)); }

/// Converts the number that a text begins with and returns where it ends; nullptr when it is not
/// written plainly, so that only the functions above can tell what it is.
template <class T>
const char* take_number(const char* at, const char* end, T& value) {
  const auto [last, error] = std::from_chars(at, end, value);
  return error == std::errc{} && std::isfinite(value) ? last : nullptr;
}
