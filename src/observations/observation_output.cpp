/*
 * Carries observations from input to output for the packages that share these routines. A record
 * from read_observation goes to add_observation, which lists it, lets UOBSTI find its time step
 * and appends it to the caller's vector. The caller fills in `simulated` and `omitted` during the
 * run, before print_observations and UOBSWRITE put the results out.
 */
#include "observations/observation_output.hpp"

#include "utilities/listing.hpp"

void list_count(std::string label, std::size_t colon, int count, int width) {
  // Pads with dots or cuts the label: for a colon in column 53 it becomes 52 characters long.
  label.resize(colon - 1, '.');
  list_line(label, ":", integer(count, width));
}

float read_time_factor(int unit) {
  FreeList list(unit, "TOFFMULT");
  const float TOFFMULT = list.real();
  list.warn_about_rest();
  return TOFFMULT;
}

ObservationRecord read_observation(FreeList& list) {
  // The braces guarantee that the four reads run from left to right, as the record is laid out;
  // function arguments would have no fixed order.
  return {text(list.word(), 12), list.integer(), list.real(), list.real()};
}

void list_observation(int number, const ObservationRecord& record) {
  list_line(integer(number, 6), " ", record.name, "  ", integer(record.IREFSP, 4), "  ",
            general_unscaled(double(record.TOFFSET), 11, 4), " ",
            general_unscaled(double(record.observed), 11, 4));
}

void add_observation(std::vector<Observation>& observations, const ObservationRecord& record,
                     const FreeList& list, float TOFFMULT, ObservationKind kind) {
  // Listed first, so that the record is already printed if UOBSTI stops on its time.
  list_observation(int(observations.size()) + 1, record);
  const ObservationTime time =
      UOBSTI(list.record(), record.name, record.IREFSP, record.TOFFSET, TOFFMULT, kind);
  observations.push_back({record.name, time, record.observed});
}

void print_observations(const std::string& title, const std::vector<Observation>& observations) {
  list_line(" ");
  list_line(" ", title);
  list_line(" OBSERVATION     OBSERVED      SIMULATED");
  list_line("   NAME            VALUE         VALUE      DIFFERENCE");
  list_line(" ", dashes(55));
  double sum = 0;
  for (const Observation& observation : observations) {
    // Rounded before subtracting, as UOBSWRITE also rounds, so the table and the file start from
    // the same value.
    const float simulated = float(observation.simulated);
    const auto difference = double(observation.observed - simulated);
    if (!observation.omitted) sum += difference * difference;
    list_line(" ", observation.name, general(double(observation.observed), 14, 6),
              general(double(simulated), 14, 6),
              observation.omitted ? "" : std::string(general(difference, 14, 6)));
  }
  list_line(" ");
  list_line(" SUM OF SQUARED DIFFERENCE:", exponent(sum, 15, 5));
}

void UOBSWRITE(int unit, const std::vector<Observation>& observations, bool with_header) {
  if (unit < 1) return;
  if (with_header)
    put_line(unit, R"("SIMULATED EQUIVALENT"   "OBSERVED VALUE"    "OBSERVATION NAME")");
  for (const Observation& observation : observations)
    put_line(unit, exponent(double(float(observation.simulated)), 15, 6), "   ",
             exponent(double(observation.observed), 15, 6), "  ", observation.name);
}
