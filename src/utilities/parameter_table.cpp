/*
 * Keeps the table of named parameters in the current PARAMDATA, where slots count from 1 and 0
 * means not found. A definition takes a slot with read_definition, reserve_instances sets aside
 * room for its instance names, and UINSRP fills them in one by one. Later activate_parameter marks
 * which instance a stress period uses, and UPARCLRACT takes the marks of one type away. The checks
 * rely on bad_input not returning.
 */
#include "utilities/parameter_table.hpp"

#include <cstdint>

#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"

namespace {

constexpr std::size_t NAME_LENGTH = 10, TYPE_LENGTH = 4;

/// A name owns the first slot that holds it. A slot without a type has its value from the
/// parameter-value file, which stays.
int define(const ParameterDefinition& parameter, const InputLine& line) {
  PARAMDATA& table = current<PARAMDATA>();
  int slot = find_parameter(parameter.name);
  if (slot == 0) {
    // Tested before the count grows, so that no slot goes beyond MAX_PARAMETERS.
    if (table.NPARAMS == MAX_PARAMETERS)
      bad_input(line, "The number of parameters has exceeded the maximum");
    slot = ++table.NPARAMS;
    table.PARNAMES[std::size_t(slot)] = parameter.name;
    // Only a new slot takes the value of the definition. One that was there without a type keeps
    // its own, which print_definition then reports as changed.
    table.PARVAL[std::size_t(slot)] = parameter.value;
  } else if (!table.PARTYPES[std::size_t(slot)].empty()) {
    bad_input(line, "Duplicate parameter name: ", UUPPER(parameter.name));
  }
  table.PARTYPES[std::size_t(slot)] = parameter.type;
  return slot;
}

}  // namespace

ParameterDefinition read_definition(int input_unit, bool may_have_instances,
                                    std::string_view contents, std::string_view routine) {
  InputLine line = read_record(input_unit);
  ParameterDefinition parameter;
  parameter.name = next_word(line).substr(0, NAME_LENGTH);
  parameter.type = next_upper_word(line).substr(0, TYPE_LENGTH);
  parameter.value = next_real(line);
  parameter.size = next_integer(line);
  const std::string stop = "-- STOP EXECUTION (" + std::string(routine) + ")";
  if (parameter.name.empty()) bad_input(line, "Blank parameter name ", stop);
  if (parameter.size < 1)
    bad_input(line, "ERROR:  DEFINITION FOR PARAMETER ", quoted(parameter.name), " INCLUDES NO ",
              contents, "\n   ", stop);
  // The word is taken from the line whatever it says, but only if instances are allowed; otherwise
  // it stays for whoever reads on from `parameter.line`.
  if (may_have_instances && next_upper_word(line) == "INSTANCES") {
    parameter.instances = next_integer(line);
    if (parameter.instances < 1)
      bad_input(line, "*** ERROR: NUMINST SPECIFIED LESS THAN 1 FOR PARAMETER ",
                quoted(parameter.name), "\n", blanks(12), "OF TYPE ", quoted(parameter.type), " ",
                stop);
  }
  parameter.slot = define(parameter, line);
  parameter.line = line;
  return parameter;
}

void print_definition(const ParameterDefinition& parameter, std::string_view size) {
  list_line();
  list_line(" PARAMETER NAME:", text(parameter.name, NAME_LENGTH),
            "   TYPE:", text(parameter.type, TYPE_LENGTH), size);
  list_line(" Parameter value from package file is: ", general(double(parameter.value), 13, 5));
  const float used = current<PARAMDATA>().PARVAL[std::size_t(parameter.slot)];
  if (used == parameter.value) return;
  list_line(" This value has been changed to:       ", general(double(used), 13, 5),
            ", as read from");
  list_line("  the Parameter Value file");
}

void reserve_instances(const ParameterDefinition& parameter, int input_unit) {
  PARAMDATA& table = current<PARAMDATA>();
  // Set for parameters without instances too: the 0 tells activate_parameter to expect no instance
  // name.
  table.PARLOC(parameter_instances, parameter.slot) = parameter.instances;
  table.PARLOC(parameter_first_instance, parameter.slot) = table.INSTNEXT;
  if (parameter.instances == 0) return;
  list_line("   NUMBER OF INSTANCES: ", integer(parameter.instances, 4));
  // Computed in 64 bits, since a huge count in the input could overflow an int. With INSTNEXT at 4
  // and 3 instances, 6 names are in use and INSTNEXT becomes 7, so that index 6 is the last in
  // INSTNAMES.
  const std::int64_t names = std::int64_t(table.INSTNEXT) - 1 + parameter.instances;
  if (names > MAX_INSTANCES)
    bad_input(input_unit, "EXCEEDED THE MAXIMUM NUMBER OF INSTANCES:\n ", integer(names),
              " instances have been specified\n The maximum number of instances is ",
              integer(MAX_INSTANCES));
  table.INSTNEXT += parameter.instances;
  table.INSTNAMES.resize(std::size_t(table.INSTNEXT));
}

// Needs reserve_instances first, and instances read in order from 1, because a name is compared
// only with those before it.
void UINSRP(int instance, int input_unit, int slot, bool echo) {
  PARAMDATA& table = current<PARAMDATA>();
  InputLine line = read_record(input_unit);
  const std::string name = next_word(line).substr(0, NAME_LENGTH);
  if (echo) {
    list_line();
    list_line("   INSTANCE:  ", name);
  }
  // Points at the name of instance 1. It stays valid because nothing here resizes INSTNAMES.
  std::string* const names =
      &table.INSTNAMES[std::size_t(table.PARLOC(parameter_first_instance, slot))];
  for (int i = 0; i < instance - 1; ++i)
    if (same_name(names[i], name))
      bad_input(line, "*** ERROR: ", quoted(names[i]),
                " IS A DUPLICATE INSTANCE NAME FOR THIS PARAMETER\n -- STOP EXECUTION (UINSRP)");
  names[instance - 1] = name;
}

std::string take_parameter_name(InputLine& line, std::string_view package) {
  std::string name = next_word(line);
  list_line(" Parameter:  ", name);
  if (name.empty()) bad_input(line, "Blank parameter name in the ", package, " file.");
  return name;
}

// Cuts the name as read_definition does, so names that differ only after the tenth character mean
// the same parameter.
int find_parameter(std::string_view name) {
  const PARAMDATA& table = current<PARAMDATA>();
  for (int slot = 1; slot <= table.NPARAMS; ++slot)
    if (same_name(table.PARNAMES[std::size_t(slot)], name.substr(0, NAME_LENGTH))) return slot;
  return 0;
}

void check_parameter_type(int slot, std::string_view type, std::string_view package) {
  const PARAMDATA& table = current<PARAMDATA>();
  const std::string& defined = table.PARTYPES[std::size_t(slot)];
  // An exact comparison: definitions store the type in capitals and cut to four characters, so
  // callers must pass it in that form. A slot that has no type yet also stops the run here.
  if (defined == type) return;
  stop_run("Parameter type conflict:\n Named parameter:",
           text(table.PARNAMES[std::size_t(slot)], NAME_LENGTH),
           " was defined as type:", text(defined, TYPE_LENGTH),
           "\n However, this parameter is used in the ", package,
           " file, so it should be type:", type);
}

int activate_parameter(InputLine& line, int slot, std::string_view package,
                       std::string_view routine) {
  PARAMDATA& table = current<PARAMDATA>();
  const std::string& parameter = table.PARNAMES[std::size_t(slot)];
  // Parameters without instances are activated as instance 1, since 0 means inactive.
  int instance = 1;
  if (const int instances = table.PARLOC(parameter_instances, slot); instances > 0) {
    const std::string name = next_word(line).substr(0, NAME_LENGTH);
    if (name.empty())
      bad_input(line, "Blank instance name in the ", package, " file for parameter ", parameter);
    list_line("   Instance:  ", name);
    const int first = table.PARLOC(parameter_first_instance, slot);
    // Ends one past the last instance when no name matches. With the first name at index 4, a
    // match at index 6 is instance 3.
    while (instance <= instances &&
           !same_name(table.INSTNAMES[std::size_t(first + instance - 1)], name))
      ++instance;
    if (instance > instances)
      bad_input(line, "The ", package, " file specifies undefined instance ", quoted(UUPPER(name)),
                " for parameter ", parameter);
  }
  // A reference into the table, so the assignment at the end records the activation.
  int& active = table.PARACTIVE[std::size_t(slot)];
  if (active > 0)
    bad_input(line, "*** ERROR: PARAMETER ", quoted(parameter),
              " HAS ALREADY BEEN ACTIVATED THIS STRESS PERIOD\n -- STOP EXECUTION (", routine, ")");
  return active = instance;
}

// Has to run before a type's parameters are activated again; otherwise activate_parameter takes
// the old mark for a second activation and stops the run. Parameters of other types keep their
// marks.
void UPARCLRACT(std::string_view type) {
  PARAMDATA& table = current<PARAMDATA>();
  for (int slot = 1; slot <= table.NPARAMS; ++slot)
    if (table.PARTYPES[std::size_t(slot)] == type) table.PARACTIVE[std::size_t(slot)] = 0;
}
