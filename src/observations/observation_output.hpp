// Measurements beside what the run gives in their place: in the listing, and in files that
// calibration tools read.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "observations/observation_times.hpp"
#include "utilities/free_list.hpp"

struct Observation {
  std::string name;  ///< 12 characters
  ObservationTime time;
  float observed = 0;
  double simulated = 0;
  bool omitted = false;  ///< there was no water to compare it with
};

/// Prints a number behind its label and the dots that lead to a colon in this column.
void list_count(std::string label, std::size_t colon, int count, int width);
/// Reads TOFFMULT, the factor of all times in a file.
float read_time_factor(int unit);
/// What a record tells of an observation.
struct ObservationRecord {
  std::string name;
  int IREFSP = 0;
  float TOFFSET = 0, observed = 0;
};
/// Reads the usual record: name, reference period, time offset and value.
ObservationRecord read_observation(FreeList& list);
void list_observation(int number, const ObservationRecord& record);
/// Prints what was read, places it among the time steps and adds it to the others.
void add_observation(std::vector<Observation>& observations, const ObservationRecord& record,
                     const FreeList& list, float TOFFMULT, ObservationKind kind);

/// Prints the table of one package, with the sum of the squared differences.
void print_observations(const std::string& title, const std::vector<Observation>& observations);

/// Writes the file for other programs when the unit is above 0: simulated value, observed value and
/// name on each line.
void UOBSWRITE(int unit, const std::vector<Observation>& observations, bool with_header);
