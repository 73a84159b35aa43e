// What the listing tells of the farms' demand and supply in every outer iteration, with IFDSPR -3.
#pragma once

#include "farm/zordata.hpp"

/// Why the values of a farm changed.
enum class Correction {
  enough_after_fallow,  ///< there is enough for the crops that never lie fallow
  short_after_fallow,   ///< there is not
  more_than_pays,       ///< there is more than the profitable land needs
  all_used              ///< the land was reduced to what there is
};

void list_supply(const ZORDATA& zor, int farm, const Supply& supply);
void list_correction(const ZORDATA& zor, Correction correction);
/// Tells what has become of a farm since the water rights were first settled in the time step.
void list_change_of_rights(const ZORDATA& zor, int farm, const Supply& before);
