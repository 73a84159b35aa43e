// When something was measured, in the time steps of the run. A measurement between the ends of two
// steps is compared with what the model gives on a straight line between them.
#pragma once

#include <string_view>

#include "utilities/words.hpp"

struct ObservationTime {
  int step = 1;         ///< the time step that it lies in, counted over the whole run
  double fraction = 1;  ///< of that step that has passed; 1 at its end

  /// What the values at the end of a step count for. Steps that count for nothing are not looked
  /// at.
  double weight(int at) const { return at == step ? fraction : at == step - 1 ? 1 - fraction : 0; }
  /// Whether the run has reached all that it needs.
  bool is_reached(int OBSSTEP) const { return OBSSTEP >= (fraction > 0 ? step : step - 1); }
};

enum class ObservationKind { head, flow };

/// Places a time that an input record gives: so many units after the start of a stress period.
ObservationTime UOBSTI(const InputLine& record, std::string_view name, int IREFSP, float TOFFSET,
                       float TOFFMULT, ObservationKind kind);
