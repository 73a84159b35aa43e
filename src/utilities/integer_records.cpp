/*
 * Reads integers either as words or as fields of ten columns, as IFREEFMT of the current GRIDDATA
 * says, so a grid must be selected first.
 */
#include "utilities/integer_records.hpp"

#include "utilities/free_list.hpp"
#include "utilities/griddata.hpp"

namespace {

constexpr int FIELD = 10;

void take_fields(InputLine& line, std::initializer_list<int*> values) {
  for (int* value : values) {
    *value = integer_field(line, int(line.next) + 1, FIELD);
    // next counts from 0 but columns from 1: starting at 0, the fields begin in columns 1, 11 and
    // 21.
    line.next += FIELD;
  }
}

}  // namespace

void take_integers(InputLine& line, std::initializer_list<int*> values) {
  if (current<GRIDDATA>().IFREEFMT == 0) return take_fields(line, values);
  for (int* value : values) *value = next_integer(line);
}

void read_integers(int unit, std::initializer_list<int*> values) {
  if (current<GRIDDATA>().IFREEFMT == 0) {
    InputLine line = read_record(unit);
    return take_fields(line, values);
  }
  FreeList list(unit);
  for (int* value : values) *value = list.integer();
}
