// Tables of the farm file: a record for each crop, soil or farm, which begins with its number. They
// may stand in a file of their own. "CONSTANT" gives one record for all, "SFAC" a factor for some
// fields or a list with a factor for each.
#pragma once

#include <initializer_list>
#include <optional>
#include <type_traits>
#include <vector>

#include "utilities/list_reader.hpp"

/// What "SFAC" may multiply. The fields of a record are counted from 1, its number.
struct ScaledFields {
  int first = 0, last = 0;
  bool may_be_listed = false;  ///< whether a list with a factor for each field may be given
};

class Table {
 public:
  Table(int unit, std::size_t fields, const ScaledFields& scaled = {});

  /// The words of the next record behind its number.
  InputLine next_record();
  /// Takes the next word as the value of this field.
  double next_value(InputLine& words, int field) const;

 private:
  ListRecords records_;
  std::optional<InputLine> constant_;
  std::vector<double> factors_;  ///< of each field from the first on
};

/// Reads a record for each of the owners. Its values go to these fields of the part that `part_of`
/// finds in the owner.
template <class Owner, class Part, class Value, class PartOf>
void read_table(int unit, std::vector<Owner>& owners, PartOf part_of,
                std::initializer_list<Value Part::*> fields, const ScaledFields& scaled = {}) {
  Table table(unit, fields.size() + 1, scaled);
  for (Owner& owner : owners) {
    Part& part = part_of(owner);
    InputLine words = table.next_record();
    int number = 1;
    for (Value Part::*const field : fields) {
      if constexpr (std::is_same_v<Value, int>)
        part.*field = next_integer(words);
      else
        part.*field = table.next_value(words, ++number);
    }
  }
}
template <class Owner, class Value>
void read_table(int unit, std::vector<Owner>& owners, std::initializer_list<Value Owner::*> fields,
                const ScaledFields& scaled = {}) {
  read_table(
      unit, owners, [](Owner& owner) -> Owner& { return owner; }, fields, scaled);
}
