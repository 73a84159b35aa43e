#include "utilities/numbers.hpp"

#include <charconv>
#include <cmath>
#include <string>

namespace {

std::string without_blanks(std::string_view text) {
  std::string kept;
  for (const char c : text)
    if (c != ' ') kept += c;
  return kept;
}

template <class T>
std::optional<T> converted(std::string_view text) {
  T value{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  if (stop != end || error != std::errc{}) return std::nullopt;
  return value;
}

/// A text without blanks, its exponent in the one form that the conversion knows.
std::string usual_form(const std::string& text) {
  std::string result;
  for (std::size_t i = text.front() == '+' ? 1 : 0; i < text.size(); ++i) {
    const char c = text[i];
    const bool after_digit =
        i > 0 && ((text[i - 1] >= '0' && text[i - 1] <= '9') || text[i - 1] == '.');
    if (after_digit && (c == 'd' || c == 'D')) {
      result += 'E';
    } else if (after_digit && (c == '+' || c == '-')) {
      result += 'E';
      if (c == '-') result += c;
    } else if (c != '+' || result.empty() || (result.back() != 'E' && result.back() != 'e')) {
      result += c;
    }
  }
  return result;
}

/// A value too small for a 4-byte number is 0; one too large is refused.
std::optional<float> real_or_underflow(const std::string& text) {
  float value{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value);
  if (stop != end) return std::nullopt;
  if (error == std::errc::result_out_of_range)
    return text.find("E-") != std::string::npos || text.find("e-") != std::string::npos
               ? std::optional<float>(0.0F)
               : std::nullopt;
  if (error != std::errc{} || !std::isfinite(value)) return std::nullopt;
  return value;
}

}  // namespace

std::optional<int> to_integer(std::string_view text) {
  if (const auto value = converted<int>(text)) return value;
  std::string digits = without_blanks(text);
  if (digits.empty()) return 0;
  if (digits.front() == '+' && digits.size() > 1 && digits[1] != '-') digits.erase(0, 1);
  return converted<int>(digits);
}

std::optional<float> to_real(std::string_view text) {
  if (const auto value = converted<float>(text); value && std::isfinite(*value)) return value;
  const std::string kept = without_blanks(text);
  if (kept.empty()) return 0.0F;
  return real_or_underflow(usual_form(kept));
}

std::optional<float> to_real(std::string_view text, int implied_decimals) {
  if (implied_decimals == 0 || text.find('.') != std::string_view::npos) return to_real(text);
  std::string digits = without_blanks(text);
  if (digits.empty()) return 0.0F;
  // The point goes before the last decimals of the mantissa, which the exponent follows.
  std::size_t end = digits.find_first_of("EeDd+-", 1);
  if (end == std::string::npos) end = digits.size();
  const std::size_t start = digits.front() == '+' || digits.front() == '-' ? 1 : 0;
  const auto decimals = std::size_t(implied_decimals);
  if (end - start < decimals) {
    digits.insert(start, decimals - (end - start), '0');
    end = start + decimals;
  }
  digits.insert(end - decimals, ".");
  return to_real(digits);
}
