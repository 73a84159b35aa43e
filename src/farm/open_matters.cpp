/*
 * Counts farm formulate calls since the last new start and derives from them what keeps a step
 * open.
 */
#include "farm/open_matters.hpp"

#include <algorithm>

#include "farm/settings.hpp"

void OpenMatters::begin_anew(NewStart reason) {
  // A waiting -1 survives other needs, so the streams still run first.
  IZORCONV = reason == NewStart::other_streams ? -1 : std::min(IZORCONV, 0);
}

void OpenMatters::begin_call(int ITERNUM, const FarmSettings& settings) {
  ++IZORCONV;
  iteration_ = ITERNUM;
  // Also what runs off the farms, which the first call tells the streams.
  lacks_streams_ = settings.takes_from_streams() && (IZORCONV < 2 || ITERNUM < 2);
  lacks_well_fields_ = settings.IWELLFLD && ITERNUM <= (settings.changes_land() ? 2 : 1);
}

const char* OpenMatters::pending() const {
  // Only the first open matter is named.
  if (IZORCONV < 1 || lacks_streams_) return "THE FARMS' CANAL WATER";
  if (lacks_well_fields_) return "WHAT WELLS OF FARMS GIVE TO OTHERS";
  if (lags_behind_heads) return "THE WATER TABLE OF THE FARMS";
  return nullptr;
}
