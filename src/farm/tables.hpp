// Tables of the farm file: a record for each crop, soil or farm, which begins with its number. They
// may stand in a file of their own. "CONSTANT" gives one record for all, "SFAC" a factor for some
// fields or a list with a factor for each. The fields of a record are counted from 1, its number.
#pragma once

#include <initializer_list>
#include <optional>
#include <vector>

#include "utilities/list_reader.hpp"

/// What "SFAC" may multiply.
struct ScaledFields {
  int first = 0, last = 0;
  bool may_be_listed = false;  ///< whether a list with a factor for each field may be given
};

struct TableFormat {
  static constexpr std::size_t ALL = 0;

  const char* title;  ///< what the guide calls it, for messages
  ScaledFields scaled = {};
  std::size_t needed = ALL;  ///< fields that a record must have; the others may be left out
  bool holds_parts = false;  ///< the values are parts of a whole: 0 to 1
};

/// Reads a table record by record. Each field is asked for in its turn; one left out is 0.
class Table {
 public:
  Table(int unit, const TableFormat& format, std::size_t fields, std::size_t records);

  void next_record();
  void take(double& value);
  void take(int& value);
  /// Whether the next word can only be a number.
  bool number_follows() const;
  std::string take_name();
  /// The record, for messages.
  const InputLine& record() const { return words_; }

  /// Reads the next record into these fields of an object.
  template <class Object, class Value>
  void read(Object& object, std::initializer_list<Value Object::*> fields) {
    next_record();
    for (Value Object::*const field : fields) take(object.*field);
  }

  /// Warns of records that can hardly be meant as they stand. Returns the number that each record
  /// begins with: they are shown, but don't sort the records.
  const std::vector<int>& finish();

 private:
  void go_to_field();
  void check_record();

  TableFormat format_;
  std::size_t needed_;
  int count_;  ///< of the records
  ListRecords records_;
  std::optional<InputLine> constant_;
  std::vector<double> factors_;  ///< of each field from the first on
  std::vector<int> numbers_;

  InputLine words_;        ///< of the record, without those taken
  std::size_t field_ = 1;  ///< the last one taken
  bool is_short_ = false, is_no_part_ = false;
  OddLines odd_, no_parts_;
};

/// Reads a record for each of the owners. Its values go to these fields of the part that `part_of`
/// finds in the owner. Returns the records' numbers.
template <class Owner, class Part, class Value, class PartOf>
std::vector<int> read_table(int unit, const TableFormat& format, std::vector<Owner>& owners,
                            PartOf part_of, std::initializer_list<Value Part::*> fields) {
  Table table(unit, format, fields.size() + 1, owners.size());
  for (Owner& owner : owners) table.read(part_of(owner), fields);
  return table.finish();
}
template <class Owner, class Value>
std::vector<int> read_table(int unit, const TableFormat& format, std::vector<Owner>& owners,
                            std::initializer_list<Value Owner::*> fields) {
  return read_table(
      unit, format, owners, [](Owner& owner) -> Owner& { return owner; }, fields);
}

/// Takes a number whose decimals don't count.
int next_whole(InputLine& line);
