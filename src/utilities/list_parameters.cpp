/*
 * Reserves rows of a package's list for named parameters and finds them again. UPARLSTNP reads how
 * many there are, define_list_parameters lets UPARLSTRP claim a block of rows for each and has the
 * caller's function fill it, and UPARLSTLOC later turns a name and instance into a range of rows.
 * The blocks are kept in PARLOC of the current PARAMDATA, with first and last row both included.
 */
#include <algorithm>
#include <cstdint>

#include "utilities/listing.hpp"
#include "utilities/parameter_table.hpp"
#include "utilities/parameters.hpp"

ListParameterCounts UPARLSTNP(InputLine& line) {
  // Works on a copy, so that a line without the keyword is left untouched for the caller to read
  // as something else.
  InputLine words = line;
  if (next_upper_word(words) != "PARAMETER") {
    list_line("  No named parameters");
    return {};
  }
  ListParameterCounts counts;
  counts.parameters = std::max(next_integer(words), 0);
  counts.entries = std::max(next_integer(words), 0);
  list_line(" ", integer(counts.parameters, 15), " Named Parameters     ",
            integer(counts.entries, 15), " List entries");
  // The keyword's line is used up; the caller goes on with the record after it.
  line = read_record(line.unit);
  return counts;
}

ListParameter UPARLSTRP(int& next_row, std::ptrdiff_t rows, int input_unit,
                        std::string_view package, std::string_view type) {
  PARAMDATA& table = current<PARAMDATA>();
  const ParameterDefinition parameter = read_definition(input_unit, true, "CELLS", "UPARLSTRP");
  print_definition(parameter);
  list_line("   NUMBER OF ENTRIES: ", integer(parameter.size, 6));

  // With next_row 5 and 2 instances of 3 entries the last row is 10. A parameter without instances
  // takes one block. The sum is made in 64 bits and compared with rows before it is narrowed to
  // int.
  const std::int64_t last =
      next_row - 1 + std::int64_t(std::max(parameter.instances, 1)) * parameter.size;
  if (last > rows)
    bad_input(input_unit, "EXCEEDED THE MAXIMUM NUMBER OF LIST ENTRIES:\n ", integer(last),
              " list entries have been specified\n The maximum number of list entries is ",
              integer(rows));
  table.PARLOC(parameter_first, parameter.slot) = next_row;
  table.PARLOC(parameter_last, parameter.slot) = int(last);
  next_row = int(last) + 1;
  reserve_instances(parameter, input_unit);
  if (parameter.type != type)
    bad_input(input_unit, "Parameter type must be:", type, " in the ", package, " Package");
  table.PARACTIVE[std::size_t(parameter.slot)] = 0;
  return {parameter.slot, parameter.instances, parameter.size};
}

void define_list_parameters(int parameters, int first_row, std::ptrdiff_t rows, int input_unit,
                            std::string_view package, std::string_view type, bool echo_instances,
                            const std::function<void(int first, int count)>& read_entries) {
  for (int row = first_row, next_row = row; parameters > 0; --parameters) {
    const ListParameter parameter = UPARLSTRP(next_row, rows, input_unit, package, type);
    // UPARLSTRP has already moved next_row behind the whole parameter, so row catches up with it
    // one instance at a time. A parameter of no entries leaves both equal and reads nothing.
    for (int instance = 1; row < next_row; ++instance, row += parameter.entries) {
      if (parameter.instances > 0) UINSRP(instance, input_unit, parameter.slot, echo_instances);
      read_entries(row, parameter.entries);
    }
  }
}

ListParameterRows UPARLSTLOC(int input_unit, std::string_view package, std::string_view type,
                             std::string_view routine) {
  const PARAMDATA& table = current<PARAMDATA>();
  InputLine line = read_record(input_unit);
  const std::string name = take_parameter_name(line, package);
  const int slot = find_parameter(name);
  if (slot == 0) bad_input(line, "The ", package, " file specifies an undefined parameter:", name);
  check_parameter_type(slot, type, package);
  const int instance = activate_parameter(line, slot, package, routine);

  const int first = table.PARLOC(parameter_first, slot);
  const int entries = (table.PARLOC(parameter_last, slot) - first + 1) /
                      std::max(table.PARLOC(parameter_instances, slot), 1);
  // Rows 5 to 10 with 2 instances give 3 entries each, so instance 2 has rows 8 to 10.
  const int first_of_instance = first + (instance - 1) * entries;
  return {first_of_instance, first_of_instance + entries - 1, table.PARVAL[std::size_t(slot)]};
}
