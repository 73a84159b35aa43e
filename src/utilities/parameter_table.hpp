// What array and list parameters have in common: the definition record, the slots of the table and
// the choice of an instance. Packages with definitions or activations of their own use it too.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "utilities/words.hpp"

struct ParameterDefinition {
  int slot = 0;
  std::string name, type;
  float value = 0;    ///< as the package's file gives it; the table may hold another one
  int size = 0;       ///< clusters or list entries, of each instance
  int instances = 0;  ///< 0 when the parameter has none
  InputLine line{};   ///< its record, for messages
};

/// Reads a definition's first record and finds or makes the parameter's slot. `contents` names what
/// the parameter consists of, `routine` the reader, both for messages.
ParameterDefinition read_definition(int input_unit, bool may_have_instances,
                                    std::string_view contents, std::string_view routine);
/// Prints name, type and size, then the value and the one that the parameter-value file put in its
/// place.
void print_definition(const ParameterDefinition& parameter, std::string_view size = {});
/// Reserves the places of the instance names.
void reserve_instances(const ParameterDefinition& parameter, int input_unit);

/// Takes the parameter's name from an activation record.
std::string take_parameter_name(InputLine& line, std::string_view package);
/// The slot of the parameter with this name, or 0. Only the first ten characters count.
int find_parameter(std::string_view name);
/// Stops the run when the parameter is of another type than the package uses.
void check_parameter_type(int slot, std::string_view type, std::string_view package);
/// Takes the instance's name from an activation record, when the parameter has instances, and marks
/// it active for the stress period.
int activate_parameter(InputLine& line, int slot, std::string_view package,
                       std::string_view routine);

/// The number of the zone or multiplier array with this name, or 0. Only the first ten characters
/// count.
int find_array(const std::vector<std::string>& names, std::string_view name);
/// Reserves the parameter's clusters and returns the first.
int reserve_clusters(const ParameterDefinition& parameter, int input_unit);
/// Takes a cluster's multiplier array, zone array and zone values from the rest of its record.
/// `heading` begins the line that echoes them.
void read_cluster_arrays(InputLine& line, int cluster, std::string_view heading);
