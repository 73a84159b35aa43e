// The farm process: what crops need beyond rain and ground water comes from deliveries, canals and
// wells, in this order, and what they don't use returns to aquifer, soil and streams. When that is
// not enough, a farm buys water, irrigates less or gives up land, and water rights may close its
// canal. All this follows the heads, so that each outer iteration works it out anew; what is open
// until the step may end is kept in one place (open_matters.hpp).
#pragma once

#include "farm/zordata.hpp"
#include "utilities/imbalance.hpp"

void ZOR2AR(int GRIDNUM);
/// Reads what holds for the whole run.
void ZOR2RDSIM(int GRIDNUM);
/// Reads the items of a stress period, after the streams have read theirs.
void ZOR2RP(int KPERIOD, int GRIDNUM);
/// Takes the means of daily series for a time step.
void ZOR2AD(int KPERIOD, int GRIDNUM);
/// Works out demand and supply for the latest heads. Runs before the packages that it gives water
/// to or takes it from, and counts IZORCONV up.
void ZOR2FORM(int ITERNUM, int PERNUM, int STEPNUM, int GRIDNUM);
/// Once the heads are solved: lowers the capacity of farm wells whose multi-node well gives less
/// than it was asked for. Runs before ZOR2IMBALANCE, which counts with what those wells give.
void ZOR2WELLCUT(int GRIDNUM);
/// How far the farms are from rest: their canal water still changes, or wells miss their pumping.
Imbalance ZOR2IMBALANCE(int GRIDNUM);
/// Lowers the solver's limits when multi-node wells have missed what farms asked of them.
void ZOR2MNWCLOSE(int GRIDNUM);
void ZOR2BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
/// Books the farms' recharge of the aquifer, less what crops and sun take from it.
void ZOR2FNRCH(int KSTEP, int KPERIOD, int GRIDNUM);
