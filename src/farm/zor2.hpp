// The farm process. So far it reads, checks and echoes what the farm file tells; farms take no part
// in the flow yet.
#pragma once

#include "farm/zordata.hpp"

void ZOR2AR(int GRIDNUM);
/// Reads what holds for the whole run.
void ZOR2RDSIM(int GRIDNUM);
/// Reads the items of a stress period, after the streams have read theirs.
void ZOR2RP(int KPERIOD, int GRIDNUM);
/// Takes the means of daily series for a time step.
void ZOR2AD(int KPERIOD, int GRIDNUM);
