// How water rights are settled: what IPRIORPR asks for.
#pragma once

#include "farm/zordata.hpp"

/// Reports a decision that changes a diversion.
void report_decision(ZORDATA& zor, const RightsDecision& decision, int PERNUM, int STEPNUM);
/// Reports the decisions that a time step ends with.
void report_solutions(ZORDATA& zor, int KPERIOD, int KSTEP);
