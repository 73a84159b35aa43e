// The zone and multiplier arrays from which array parameters are built.

#include <cmath>

#include "driver/gwf2bas7.hpp"
#include "utilities/array_printers.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/parameter_table.hpp"
#include "utilities/words.hpp"

namespace {

constexpr std::size_t NAME_WIDTH = 10;
constexpr std::size_t LONGEST_PRINT_CODE = 19;

/// Reads how many arrays a file holds; a negative count means none.
int read_count(int unit, int width, const char* option, const char* what) {
  // No unit means that the option isn't in use: nothing is read and there are no arrays.
  if (unit < 1) return 0;
  list_line();
  list_line(" ", option, " OPTION, INPUT READ FROM UNIT ", integer(unit, 4));
  InputLine line = USKIPCMT(unit);
  const int count = next_integer(line);
  list_line(" ", integer(count, width), " ", what, " ARRAYS");
  // The result sizes the arrays and bounds the loops, so a negative count becomes 0, although the
  // listing shows it as read.
  return std::max(count, 0);
}

bool is_operator(std::string_view word) {
  // The size is tested first, as an empty word has no front. A word such as "*SHARE" is no
  // operator and so ends an expression.
  return word.size() == 1 && std::string_view("+-*/^").find(word.front()) != std::string_view::npos;
}

float combined(char operation, float left, float right) {
  switch (operation) {
    case '+':
      return left + right;
    case '-':
      return left - right;
    case '*':
      return left * right;
    case '/':
      return right == 0 ? 0.0F : left / right;
    default:
      // A left value of 0 or less gives 0, whatever the exponent: -2 ^ 2 is 0 here, not 4. This
      // keeps pow from returning NaN for fractional powers of negative numbers.
      return left > 0 ? std::pow(left, right) : 0.0F;
  }
}

/// Applies one operand to the array so far. A quotient with divisor 0 is 0: such cells usually lie
/// outside the active area.
void apply(char operation, View2<float> result, View2<const float> operand) {
  std::ptrdiff_t undefined = 0;
  for (std::ptrdiff_t n = 0; n < result.size(); ++n) {
    undefined += operation == '/' && operand.data()[n] == 0;
    result.data()[n] = combined(operation, result.data()[n], operand.data()[n]);
  }
  if (undefined > 0) list_line(" ", integer(undefined), " CELLS WITH DIVISOR 0 ARE SET TO 0");
}

/// Warns of an expression that ends at a word like "*SHARE", although an array has that name.
void warn_of_lost_operand(const PARAMDATA& parameters, int J, const InputLine& line,
                          const std::string& word) {
  // "*SHARE" is looked up as "SHARE". For a word of operators alone, find_first_not_of returns
  // npos, and std::min turns that into an empty name instead of an exception.
  const std::string name = word.substr(std::min(word.find_first_not_of("+-*/^"), word.size()));
  const int found = find_array(parameters.MULTNAMES, name);
  // A word that names no array, or names array J itself, raises no warning.
  if (found == 0 || found == J) return;
  OddLines odd;
  odd.note(line, "THE EXPRESSION ENDS BEFORE " + quoted(word) +
                     ": BETWEEN ARRAYS STANDS AN OPERATOR WITH BLANKS AROUND IT");
  odd.warn();
}

/// Calculates array J from the expression on the next line, strictly from left to right.
void calculate(int unit, PARAMDATA& parameters, int J) {
  const std::string& name = parameters.MULTNAMES[std::size_t(J)];
  const View2<float> result = parameters.MULTARR.slice(J);
  list_line();
  list_line(" Calculated multiplier array: ", name);
  InputLine line = read_record(unit);
  std::string word = " ";  // the first operand is added to 0
  // With cells of 2, 3 and 4, A + B * C gives (2 + 3) * 4 = 20, not 14, because an operator is
  // applied to the result before the next one is read.
  do {
    const std::string operand = next_word(line);
    list_line(blanks(25), word, " ARRAY ", operand);
    // MULTNAMES holds the names read so far, so an expression can't use an array that comes later
    // in the file.
    const int found = find_array(parameters.MULTNAMES, operand);
    if (found == 0) bad_input(line, "ARRAY OPERAND HAS NOT BEEN PREVIOUSLY DEFINED:", operand);
    apply(word == " " ? '+' : word.front(), result, parameters.MULTARR.slice(found));
    word = next_word(line);
  } while (is_operator(word));

  // The word that ended the loop should be the print code. If it is missing, too long or no
  // number, the code is 0 and the array is printed; a negative code suppresses printing.
  const auto number = word.size() > LONGEST_PRINT_CODE ? std::nullopt : to_integer(word);
  if (!number) warn_of_lost_operand(parameters, J, line, word);
  const int print_code = number.value_or(0);
  if (print_code >= 0) UPRARRAY(result, " MULT. ARRAY: " + text(name, NAME_WIDTH), 0, print_code);
}

void read_multipliers(int unit, PARAMDATA& parameters) {
  for (int J = 1; J <= parameters.NMULTARR; ++J) {
    InputLine line = read_record(unit);
    const std::string name = next_word(line).substr(0, NAME_WIDTH);
    // The name goes in before the array is read, because calculate looks it up at index J. This
    // needs slot 0 to be occupied beforehand, so that the first name lands at 1; find_array can
    // then return 0 for "not found".
    parameters.MULTNAMES.push_back(name);
    if (next_upper_word(line) == "FUNCTION")
      calculate(unit, parameters, J);
    else
      UREADR2D(parameters.MULTARR.slice(J), " MULT. ARRAY: " + text(name, NAME_WIDTH), 0, unit);
  }
}

void read_zones(int unit, PARAMDATA& parameters) {
  for (int J = 1; J <= parameters.NZONEARR; ++J) {
    const InputLine line = read_record(unit);
    // Zone names come from the first ten columns, not from the first word as multiplier names do.
    // Leading blanks count towards the ten: two blanks and SANDYLOAM leave SANDYLOA. A blank
    // record gives an empty name.
    const std::string name(line.text.substr(0, NAME_WIDTH));
    parameters.ZONENAMES.push_back(
        name.substr(std::min(name.find_first_not_of(" \t"), name.size())));
    UREADI2D(parameters.ZONEARR.slice(J), "  ZONE ARRAY: " + text(name, NAME_WIDTH), 0, unit);
  }
}

}  // namespace

void SGWF2BAS7MULTZONE(const GRIDDATA& grid, PARAMDATA& parameters) {
  const int zone_unit = grid.unit_of(ZONE), multiplier_unit = grid.unit_of(MULT);
  // Each count stands in its file ahead of the arrays, so it is read first and then sizes the
  // storage that the two readers fill.
  parameters.NZONEARR = read_count(zone_unit, 5, "ZONE", "ZONE");
  parameters.NMULTARR = read_count(multiplier_unit, 3, "MULTIPLIER", "MULTIPLIER");
  parameters.ZONEARR.allocate(grid.NCOLS, grid.NROWS, parameters.NZONEARR);
  parameters.MULTARR.allocate(grid.NCOLS, grid.NROWS, parameters.NMULTARR);
  read_multipliers(multiplier_unit, parameters);
  read_zones(zone_unit, parameters);
}
