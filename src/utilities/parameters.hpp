// Named parameters. An array parameter adds its value, times a multiplier array, over the zones of
// its clusters; a list parameter scales a stored group of list entries. Either may have instances,
// of which one is chosen each time the parameter is activated.
#pragma once

#include <cstddef>
#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "utilities/array.hpp"
#include "utilities/griddata.hpp"
#include "utilities/words.hpp"

// --- Both kinds ---

/// Clears the activation marks of one type at the start of a stress period.
void UPARCLRACT(std::string_view type);
/// Reads the name of a parameter's instance.
void UINSRP(int instance, int input_unit, int slot, bool echo);

// --- Array parameters ---

/// Takes the optional "PARAMETER" record at hand, moves the line on to the next record, and returns
/// how many parameters are defined.
int UPARARRNP(InputLine& line);
void print_array_parameter_count(int count);

using ParameterTypes = std::set<std::string, std::less<>>;

/// What the records of clusters begin with: a layer, or what a package has in its place.
struct ClusterTarget {
  std::string_view title;  ///< names it in the listing
  /// Takes it from the record of a parameter of this type, and returns its number.
  std::function<int(InputLine&, const std::string& type)> read;
  std::string_view package{};  ///< whose parameters are of these types, for messages
  ParameterTypes types{};      ///< none: the package looks at them itself
};
inline const ClusterTarget LAYER_TARGET{
    "LAYER: ", [](InputLine& line, const std::string&) { return next_integer(line); }};

struct ArrayParameter {
  int slot;
  std::string type;
};
/// Reads one definition with its clusters. Without a target they apply wherever the array does.
ArrayParameter UPARARRRP(int input_unit, const ClusterTarget& target, bool may_have_instances,
                         int activation_mark);
/// Activates the parameters that the next `count` records name and builds the array from them.
/// A record may replace the print code.
void UPARARRSUB2(View2<float> array, int layer, int count, int input_unit, std::string_view type,
                 std::string_view title, std::string_view package, int& print_code);
/// Adds one parameter's clusters for a layer; returns how many cells received something.
std::ptrdiff_t UPARCLUADD(View2<float> array, int slot, int layer, bool clear_first);
/// Fills in what a cluster multiplies its parameter's value with in each cell: 0 outside its zones,
/// and no more where a zone is given twice.
void cluster_factors(int cluster, View2<float> factors);
/// Builds a layer from every parameter of the type, and prints it.
void UPARARRBLD(View2<float> array, int layer, std::string_view type, std::string_view title,
                int print_code);
/// Stops the run when an active cell of the layer is covered by no cluster of the type.
void UPARARRCK(View3<const int> IBOUND, int layer, std::string_view type);

// --- List parameters ---

struct ListParameterCounts {
  int parameters = 0;
  int entries = 0;
};
/// Takes the optional "PARAMETER" record at hand and moves the line on to the next record.
ListParameterCounts UPARLSTNP(InputLine& line);

struct ListParameter {
  int slot;
  int instances;  ///< 0 when the parameter has none
  int entries;    ///< of each instance
};
/// Reads one definition record and reserves the parameter's rows in the package's list, from
/// `next_row` on. The package then reads the entries itself.
ListParameter UPARLSTRP(int& next_row, std::ptrdiff_t rows, int input_unit,
                        std::string_view package, std::string_view type);

/// Reads the definitions of a package's parameters, whose entries fill its list from `first_row`
/// on. The package reads the entries of each one, or of each of its instances, in `read_entries`.
void define_list_parameters(int parameters, int first_row, std::ptrdiff_t rows, int input_unit,
                            std::string_view package, std::string_view type, bool echo_instances,
                            const std::function<void(int first, int count)>& read_entries);

struct ListParameterRows {
  int first, last;
  float value;
};
/// Activates the parameter that the next record names and returns its rows. A message about a
/// second activation names the routine.
ListParameterRows UPARLSTLOC(int input_unit, std::string_view package, std::string_view type,
                             std::string_view routine = "UPARLSTLOC");
