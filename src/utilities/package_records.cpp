/*
 * Reads a package's integers as free words or from columns of 10, as IFREEFMT says.
 */
#include "utilities/package_records.hpp"

#include "utilities/free_list.hpp"
#include "utilities/griddata.hpp"

int next_package_integer(InputLine& line) {
  if (current<GRIDDATA>().IFREEFMT != 0) return next_integer(line);
  // `next` counts from 0 and columns from 1: at 10, the field starts in column 11. The position
  // moves on by 10 whatever the field holds.
  const int value = integer_field(line, int(line.next) + 1, 10);
  line.next += 10;
  return value;
}

std::vector<int> read_period_integers(int input_unit, int count) {
  std::vector<int> values(static_cast<std::size_t>(count));
  if (current<GRIDDATA>().IFREEFMT != 0) {
    FreeList(input_unit, "THE FIRST RECORD OF A STRESS PERIOD").read(values.data(), count);
  } else {
    InputLine line = read_record(input_unit);
    for (int& value : values) value = next_package_integer(line);
  }
  return values;
}
