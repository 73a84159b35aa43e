#include "farm/open_matters.hpp"

#include <algorithm>

#include "farm/zordata.hpp"

void OpenMatters::begin_anew(NewStart reason) {
  const bool runs_streams_first =
      reason == NewStart::other_streams || reason == NewStart::released_water;
  IZORCONV = runs_streams_first ? -1 : std::min(IZORCONV, 0);
  keeps_land_ = waits_for_streams_ =
      reason == NewStart::changed_diversion || reason == NewStart::released_water;
}

void OpenMatters::begin_call(int ITERNUM, const FarmSettings& settings) {
  ++IZORCONV;
  iteration_ = ITERNUM;
  waits_for_streams_ = false;
  if (is_for_streams()) return;
  restores_land_ = IZORCONV == 1 && (!keeps_land_ || ITERNUM == 1);
  keeps_land_ = false;
  gives_up_land_ = settings.IWELLFLD && settings.changes_land();
  lacks_well_fields_ = settings.IWELLFLD && ITERNUM <= (settings.changes_land() ? 2 : 1);
}

const char* OpenMatters::pending() const {
  if (IZORCONV < 1) return "THE FARMS' CANAL WATER";
  if (lacks_well_fields_) return "WHAT WELLS OF FARMS GIVE TO OTHERS";
  if (lags_behind_heads) return "THE WATER TABLE OF THE FARMS";
  return nullptr;
}
