// Farms look for their water while the solvers look for the heads, so that some of it is open for
// the first iterations. What that is, and when farms begin anew, is decided here alone.
#pragma once

#include "utilities/imbalance.hpp"

struct FarmSettings;

/// Why farms begin anew.
enum class NewStart {
  /// A period or a step brings other crops, weather or wells.
  other_needs,
  /// The same, but the streams don't carry yet what the farms are to find: they run once before.
  other_streams
};

class OpenMatters {
 public:
  /// Raised by each farm formulate. The outer iterations may end from 1 on, so that a step which
  /// starts at -1 first lets the streams carry the water that the farms then find.
  int IZORCONV = 0;

  void begin_anew(NewStart reason);
  /// Begins a formulate call.
  void begin_call(int ITERNUM, const FarmSettings& settings);

  // --- What this call does ---

  /// Whether only the streams run.
  bool is_for_streams() const { return IZORCONV <= 0; }
  /// Whether this is the first call of a time step, and the first one since farms began anew.
  bool begins_step() const { return iteration_ == 1; }
  bool begins_anew() const { return iteration_ == 1 && IZORCONV <= 1; }
  /// Whether wells have their capacities back: the heads of the last step told the ones they had.
  bool restores_wells() const { return IZORCONV == 1 || iteration_ == 1; }
  /// Whether wells of other farms give what was asked of them: nothing was before the first call.
  bool has_well_fields() const { return iteration_ > 1; }
  /// Whether that may still change: farms that give up land tell a call later what they take.
  bool lacks_well_fields() const { return lacks_well_fields_; }

  /// Set when a balance is taken at another head than the latest one.
  bool lags_behind_heads = false;
  /// How much water rights have changed a canal's diversion.
  Imbalance rights;

  // --- The end of the step ---

  /// What is still open, however little the farms' flows change; null for nothing.
  const char* pending() const;

 private:
  int iteration_ = 0;
  bool lacks_streams_ = false;  ///< whether these still have to bring what they carry in this step
  bool lacks_well_fields_ = false;
};
