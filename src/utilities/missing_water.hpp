// Water that the input asks for, but that cells neither give nor take: a well may want it in each
// of a thousand time steps. So the steps only note it, and the end of the run tells of it.
#pragma once

#include <string>
#include <vector>

/// What one kind of flow lacks over the run.
class MissingWater {
 public:
  /// Notes a cell of the present time step, and the rate that it lacks; 0 if nobody can tell.
  void note(int cell, double rate);
  void warn(const std::string& fault) const;

 private:
  std::vector<char> seen_;  ///< cells that are counted
  int count_ = 0, first_ = 0;
  double volume_ = 0;
};

/// Where the run keeps what it lacks for this reason.
MissingWater& missing_water(const std::string& fault);
void warn_of_missing_water();

/// What the warning says of wells and flows whose cells have left the model.
inline constexpr const char* IDLE = " IN DRY OR INACTIVE CELLS, WHICH GIVE AND TAKE NOTHING";
