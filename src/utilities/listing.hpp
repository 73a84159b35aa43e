// Formatted output: one call for a line, one piece for a field, so that the source looks like
// the listing.
#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <string_view>
#include <type_traits>

#include "utilities/files.hpp"
#include "utilities/stop.hpp"

/// A number laid out in its field.
class Field {
 public:
  operator std::string_view() const { return {text_.data(), length_}; }  // NOLINT: it is a text
  char* data() { return text_.data(); }
  void set_length(std::size_t length) { length_ = length; }

 private:
  std::array<char, 48> text_;
  std::size_t length_ = 0;
};

// The layouts write exactly `width` characters (at most 48) from `at` on and return the place
// after them. Numbers are right-justified; one that does not fit becomes asterisks. The value is
// rounded from its exact binary value.
char* put_integer(char* at, long long value, int width);
char* put_fixed(char* at, double value, int width, int decimals);
/// Plain notation with this many significant digits from 0.1 up to 10^digits and for zero, with
/// four blanks after it; otherwise exponent form with one digit before the point.
char* put_general(char* at, double value, int width, int digits);
/// As put_general, with a zero before the point of the exponent form.
char* put_general_unscaled(char* at, double value, int width, int digits);
/// Always exponent form: one digit before the point and so many after it.
char* put_exponent(char* at, double value, int width, int digits);
/// As put_exponent, with a zero before the point.
char* put_exponent_unscaled(char* at, double value, int width, int digits);

// The same as pieces of a line.
Field integer(long long value, int width);
/// The number alone, without leading blanks.
Field integer(long long value);
Field fixed(double value, int width, int decimals);
Field general(double value, int width, int digits);
Field general_unscaled(double value, int width, int digits);
Field exponent(double value, int width, int digits);
Field exponent_unscaled(double value, int width, int digits);
/// The number alone, as it stands in a sentence.
std::string general(double value, int digits);
/// The text cut or filled with blanks to this width.
std::string text(std::string_view value, std::size_t width);
std::string text_at_right(std::string_view value, std::size_t width);  ///< with the blanks first
std::string blanks(std::size_t count);
std::string dashes(std::size_t count);
std::string_view trimmed(std::string_view value);  ///< without trailing blanks

/// The pieces as one text.
template <class... Pieces>
std::string joined(const Pieces&... pieces) {
  std::string whole;
  (whole.append(std::string_view(pieces)), ...);
  return whole;
}

/// Writes one line: the pieces joined, and the end of the line. Numbers need a piece of their own,
/// which says how they are laid out.
template <class... Pieces>
void put_line(int unit, const Pieces&... pieces) {
  static_assert((std::is_convertible_v<const Pieces&, std::string_view> && ...),
                "lay numbers out with integer(), fixed(), general() or exponent()");
  File& file = text_output(unit);
  (file.write(std::string_view(pieces)), ...);
  file.write("\n");
  if (unit == CONSOLE) file.flush();
}

/// Writes one line to the listing file.
template <class... Pieces>
void list_line(const Pieces&... pieces) {
  put_line(listing(), pieces...);
}

/// Ends the run after its listing told why. Before there is a listing, standard error tells it.
[[noreturn]] void halt_after_telling(const std::string& reason);

/// Tells why the run cannot go on, in a line of its own in the listing, and stops it. Before the
/// listing is open the console tells it.
template <class... Pieces>
[[noreturn]] void stop_run(const Pieces&... pieces) {
  const std::string reason = joined(pieces...);
  list_line();
  list_line(" ", reason);
  halt_after_telling(reason);
}

/// Faults that the listing names one by one. The run stops after the last of them and repeats the
/// first, so that the reason stands together.
class ListedFaults {
 public:
  template <class... Pieces>
  void note(const Pieces&... pieces) {
    const std::string fault = joined(pieces...);
    list_line(" ", fault);
    if (first_.empty()) first_ = fault;
  }
  void stop_if_any(std::string_view message) const {
    if (!first_.empty()) stop_run(first_, "\n ", message);
  }

 private:
  std::string first_;
};

/// An empty line, then one blank and both texts.
void UMSGLINE(std::string_view first, std::string_view second, int unit);
