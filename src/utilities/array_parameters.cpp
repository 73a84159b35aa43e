/*
 * Stores array parameters as runs of clusters in the shared PARAMDATA table and builds layer
 * arrays from them. A definition reserves its run, then fills each cluster with a multiplier
 * array, a zone array and zone values, which are looked up by name and so must already be in the
 * table. To build an array, the clusters of a parameter's active instance that belong to the layer
 * are added up cell by cell. A separate check makes sure that the definitions reach each active
 * cell of a layer.
 */
#include <algorithm>
#include <cstdint>
#include <vector>

#include "utilities/array_printers.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/parameter_table.hpp"
#include "utilities/parameters.hpp"

namespace {

// Both ends are included; last below first means no clusters.
struct Clusters {
  int first, last;
};

/// The parameter's clusters, or those of its active instance.
Clusters active_clusters(int slot) {
  // Instances lie one after another in equal blocks. With clusters 11 to 16 and 3 instances a
  // block holds 2, so instance 2 has 13 and 14. PARACTIVE must then hold an instance number
  // counted from 1. With one instance or none the whole run is returned.
  const PARAMDATA& table = current<PARAMDATA>();
  Clusters clusters{table.PARLOC(parameter_first, slot), table.PARLOC(parameter_last, slot)};
  const int instances = table.PARLOC(parameter_instances, slot);
  if (instances > 1) {
    const int size = (clusters.last - clusters.first + 1) / instances;
    clusters.first += size * (table.PARACTIVE[std::size_t(slot)] - 1);
    clusters.last = clusters.first + size - 1;
  }
  return clusters;
}

/// Adds a contribution to every cell of the cluster's zones, and returns how many were added. A
/// zone value given twice counts twice.
template <class Contribution>
std::ptrdiff_t add_cluster(View2<float> array, int cluster, Contribution contribution) {
  const PARAMDATA& table = current<PARAMDATA>();
  // Cells, zones and multipliers are walked with one index from 0 in storage order, so they must
  // have the same shape.
  float* const cells = array.data();
  const std::ptrdiff_t columns = array.extent(1), size = array.size();
  const int zone_array = table.CLUSTERS(cluster_zones, cluster);
  // No zone array means that the cluster covers the whole layer; zone values, if there are some,
  // are not looked at.
  if (zone_array < 1) {
    for (std::ptrdiff_t i = 0; i < size; ++i) cells[i] += contribution(i);
    return size;
  }
  const int* const zones = table.ZONEARR.slice(zone_array).data();
  std::ptrdiff_t added = 0;
  for (std::ptrdiff_t row = 0; row < size; row += columns) {
    for (int v = cluster_first_value; v <= table.CLUSTERS(cluster_last_value, cluster); ++v) {
      const int zone = table.CLUSTERS(v, cluster);
      int in_row = 0;
      for (std::ptrdiff_t i = row; i < row + columns; ++i) {
        const bool inside = zones[i] == zone;
        // The sum is worked out for cells outside the zone too and then dropped, so the
        // contribution must be valid for each index of the array, not just for those in the zone.
        const float sum = cells[i] + contribution(i);
        cells[i] = inside ? sum : cells[i];
        in_row += inside ? 1 : 0;
      }
      added += in_row;
    }
  }
  return added;
}

}  // namespace

// --- Definitions ---

int find_array(const std::vector<std::string>& names, std::string_view name) {
  // Place 0 is skipped so that 0 can mean not found. Only the first ten characters of the wanted
  // name count: CONDUCTIVITY1 is sought as CONDUCTIVI.
  for (std::size_t i = 1; i < names.size(); ++i)
    if (same_name(names[i], name.substr(0, 10))) return int(i);
  return 0;
}

// Looks for the word on a copy of the line. If it is there, the caller's line is replaced by the
// next record; if not, the line stays whole for the caller to read, and the count is 0. A negative
// count also becomes 0.
int UPARARRNP(InputLine& line) {
  int count = 0;
  InputLine words = line;
  if (next_upper_word(words) == "PARAMETER") {
    count = std::max(next_integer(words), 0);
    line = read_record(line.unit);
  }
  print_array_parameter_count(count);
  return count;
}

void print_array_parameter_count(int count) {
  if (count > 0)
    list_line(" ", integer(count, 5), " Named Parameters     ");
  else
    list_line("  No named parameters");
}

// Takes the next free run, with one block for each instance and one block if there are none. After
// 10 clusters, 3 instances of size 2 get 11 to 16, and 11 is returned. The product is formed in 64
// bits so that a huge input reaches the check without overflowing.
int reserve_clusters(const ParameterDefinition& parameter, int input_unit) {
  PARAMDATA& table = current<PARAMDATA>();
  const int first = table.NCLUSTERS + 1;
  const std::int64_t last =
      table.NCLUSTERS + std::int64_t(std::max(parameter.instances, 1)) * parameter.size;
  if (last > MAX_CLUSTERS)
    bad_input(input_unit, integer(last), " CLUSTERS WERE SPECIFIED, BUT THERE IS SPACE FOR ONLY ",
              integer(MAX_CLUSTERS));
  table.NCLUSTERS = int(last);
  table.PARLOC(parameter_first, parameter.slot) = first;
  table.PARLOC(parameter_last, parameter.slot) = table.NCLUSTERS;
  return first;
}

// Fills one cluster from the names and zone values left on the line. The clusters must have been
// reserved before.
void read_cluster_arrays(InputLine& line, int cluster, std::string_view heading) {
  PARAMDATA& table = current<PARAMDATA>();
  const std::string multiplier = next_word(line), zones = next_word(line);
  int last = cluster_first_value - 1;
  // The list ends at a 0, at the end of the numbers or when the cluster is full, so zone 0 can't
  // be chosen. If nothing was read, last stays one below cluster_first_value, which the test for
  // missing zones relies on.
  while (last < CLUSTER_SIZE) {
    const int value = next_integer_if_any(line).value_or(0);
    if (value == 0) break;
    table.CLUSTERS(++last, cluster) = value;
  }
  table.CLUSTERS(cluster_last_value, cluster) = last;
  list_line(heading, "MULTIPLIER ARRAY: ", multiplier, "    ZONE ARRAY: ", zones);

  // NONE stores no number here; readers of the table take a number below 1 as no multiplier.
  if (!same_name(multiplier, "NONE")) {
    const int number = find_array(table.MULTNAMES, multiplier);
    if (number == 0) bad_input(line, "Multiplier array has not been defined");
    table.CLUSTERS(cluster_multiplier, cluster) = number;
  }
  // ALL needs no zone values and stores no zone array number, which add_cluster takes below 1 as
  // the whole layer.
  if (!same_name(zones, "ALL")) {
    if (last < cluster_first_value)
      bad_input(line,
                "There were no zone values specified in the cluster\n"
                " At least one zone must be specified");
    std::string values;
    for (int v = cluster_first_value; v <= last; ++v)
      values += integer(table.CLUSTERS(v, cluster), 5);
    list_line("                ZONE VALUES:", values);
    const int number = find_array(table.ZONENAMES, zones);
    if (number == 0) bad_input(line, "Zone array has not been defined");
    table.CLUSTERS(cluster_zones, cluster) = number;
  }
}

ArrayParameter UPARARRRP(int input_unit, const ClusterTarget& target, bool may_have_instances,
                         int activation_mark) {
  PARAMDATA& table = current<PARAMDATA>();
  const ParameterDefinition parameter =
      read_definition(input_unit, may_have_instances, "CLUSTERS", "UPARARRRP");
  if (!target.types.empty() && target.types.count(parameter.type) == 0)
    bad_input(parameter.line, "Invalid parameter type for ", target.package, ": ", parameter.type);
  // This number runs on through the instances without starting again, which gives the equal blocks
  // that active_clusters counts on.
  int cluster = reserve_clusters(parameter, input_unit);
  print_definition(parameter, "   CLUSTERS:" + std::string(integer(parameter.size, 4)));
  reserve_instances(parameter, input_unit);
  table.PARACTIVE[std::size_t(parameter.slot)] = activation_mark;

  // A parameter without instances still goes round once, but no instance name is read for it.
  for (int instance = 1; instance <= std::max(parameter.instances, 1); ++instance) {
    if (parameter.instances > 0) UINSRP(instance, input_unit, parameter.slot, true);
    for (int i = 0; i < parameter.size; ++i, ++cluster) {
      InputLine line = read_record(input_unit);
      std::string heading = blanks(16);
      // Without a reader in the target, cluster_layer is not set here and the heading is just
      // blanks.
      if (target.read) {
        const int number = table.CLUSTERS(cluster_layer, cluster) =
            target.read(line, parameter.type);
        heading.append(target.title).append(integer(number, 3)).append("    ");
      }
      read_cluster_arrays(line, cluster, heading);
    }
  }
  return {parameter.slot, parameter.type};
}

// --- Arrays built from parameters ---

std::ptrdiff_t UPARCLUADD(View2<float> array, int slot, int layer, bool clear_first) {
  // Adds the parameter's value, times the multiplier if there is one, for its active clusters in
  // this layer. With value 2, a cell in one cluster with multiplier 0.5 and in another without
  // gets 1 + 2 = 3. The result counts additions, so that cell counts twice.
  const PARAMDATA& table = current<PARAMDATA>();
  // Clearing comes before the search for clusters, so the array is emptied even if none of them is
  // in this layer.
  if (clear_first) std::fill(array.begin(), array.end(), 0.0F);
  const float value = table.PARVAL[std::size_t(slot)];
  const Clusters clusters = active_clusters(slot);
  std::ptrdiff_t added = 0;
  for (int c = clusters.first; c <= clusters.last; ++c) {
    if (table.CLUSTERS(cluster_layer, c) != layer) continue;
    const int number = table.CLUSTERS(cluster_multiplier, c);
    if (number > 0) {
      const float* const multiplier = table.MULTARR.slice(number).data();
      added += add_cluster(array, c, [=](std::ptrdiff_t i) { return multiplier[i] * value; });
    } else {
      added += add_cluster(array, c, [=](std::ptrdiff_t) { return value; });
    }
  }
  return added;
}

void cluster_factors(int cluster, View2<float> factors) {
  const PARAMDATA& table = current<PARAMDATA>();
  // First marks the cells the cluster covers, then puts the multiplier, or 1, in place of the
  // marks. A cell marked twice by a repeated zone value still gets the multiplier once. The
  // parameter's value is left out.
  std::fill(factors.begin(), factors.end(), 0.0F);
  add_cluster(factors, cluster, [](std::ptrdiff_t) { return 1.0F; });
  const int number = table.CLUSTERS(cluster_multiplier, cluster);
  const float* const multiplier = number > 0 ? table.MULTARR.slice(number).data() : nullptr;
  for (std::ptrdiff_t i = 0; i < factors.size(); ++i)
    if (factors.data()[i] > 0) factors.data()[i] = multiplier ? multiplier[i] : 1;
}

void UPARARRSUB2(View2<float> array, int layer, int count, int input_unit, std::string_view type,
                 std::string_view title, std::string_view package, int& print_code) {
  // Each record names one parameter to be summed into the array. With a count of 0 the array keeps
  // what it held and is only printed.
  for (int i = 0; i < count; ++i) {
    InputLine line = read_record(input_unit);
    const std::string name = take_parameter_name(line, package);
    const int slot = find_parameter(name);
    if (slot == 0)
      bad_input(line, "Error in ", package,
                " file:\n The above parameter must be defined prior to its use: ", name);
    check_parameter_type(slot, type, package);
    // Activation comes before the sum because UPARCLUADD reads the active instance from the table.
    activate_parameter(line, slot, package, "UPARARRSUB2");
    // The first parameter clears the array and the others add to it.
    UPARCLUADD(array, slot, layer, i == 0);
    // A print code may follow; the letter E stands for none.
    const std::string_view word = UGETWORD(line);
    // The last code given wins, since a record without one leaves the earlier code alone. A word
    // that is not a number sets 0.
    if (!word.empty() && word != "E") print_code = to_integer(word).value_or(0);
  }
  UPRARRAY(array, title, layer, print_code);
}

void UPARARRBLD(View2<float> array, int layer, std::string_view type, std::string_view title,
                int print_code) {
  // Sums the parameters of this type without regard to a list of names, unlike UPARARRSUB2. If
  // there is none of the type, the array is not cleared.
  const PARAMDATA& table = current<PARAMDATA>();
  list_line();
  list_line(" ", title, " is defined by the following parameters:");
  bool first = true;
  for (int slot = 1; slot <= table.NPARAMS; ++slot) {
    if (table.PARTYPES[std::size_t(slot)] != type) continue;
    // A parameter is listed only if it reached cells of this layer.
    if (UPARCLUADD(array, slot, layer, first) > 0)
      list_line(" ", table.PARNAMES[std::size_t(slot)]);
    // Set even if the parameter added nothing, because its call has already cleared the array; a
    // second clearing would lose earlier sums.
    first = false;
  }
  UPRARRAY(array, title, layer, print_code);
}

void UPARARRCK(View3<const int> IBOUND, int layer, std::string_view type) {
  const PARAMDATA& table = current<PARAMDATA>();
  // Counts how often each cell is covered, starting from the zeros of a new array. Multipliers
  // play no part, so a cell with multiplier 0 still counts as covered.
  Array2<float> covered(IBOUND.extent(1), IBOUND.extent(2));
  for (int slot = 1; slot <= table.NPARAMS; ++slot) {
    if (table.PARTYPES[std::size_t(slot)] != type) continue;
    // Takes the whole run of clusters, so one instance that covers a cell is enough, whether it is
    // active or not.
    const int last = table.PARLOC(parameter_last, slot);
    for (int c = table.PARLOC(parameter_first, slot); c <= last; ++c)
      if (table.CLUSTERS(cluster_layer, c) == layer)
        add_cluster(covered, c, [](std::ptrdiff_t) { return 1.0F; });
  }
  ListedFaults missing;
  // Goes through the whole layer before stopping, so that one run can report more than the first
  // gap. Cells with IBOUND 0 need no definition.
  for (int irow = 1; irow <= IBOUND.extent(2); ++irow) {
    for (int icol = 1; icol <= IBOUND.extent(1); ++icol)
      if (IBOUND(icol, irow, layer) != 0 && covered(icol, irow) <= 0)
        missing.note("ROW: ", integer(irow, 5), ", COLUMN: ", integer(icol, 5), " IN LAYER ",
                     integer(layer, 3), " NOT DEFINED FOR PARAMETER TYPE ", type);
  }
  missing.stop_if_any("PARAMETER DEFINITIONS INCOMPLETE -- STOP EXECUTION (UPARARRCK)");
}
