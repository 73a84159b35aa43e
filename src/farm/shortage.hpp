// Too little water for all the land: the crops share what there is.
#pragma once

#include "farm/zordata.hpp"

/// Spreads the supply over the cells that still bear crops, as high everywhere. What is more than a
/// cell asked for goes to the others.
void irrigate_with(double supply, ZORDATA& zor, const Farm& farm);
/// Gives up the crops that may lie fallow.
void leave_fallow(ZORDATA& zor, const Farm& farm);
