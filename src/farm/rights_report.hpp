// How water rights are settled: what IPRIORPR asks for.
#pragma once

struct ZORDATA;

/// The flows that a farm's share of canal water rests on. The first ones are those of the streams'
/// last pass.
struct RightsDecision {
  int farm = 0, gate = 0, canal = 0, river = 0;
  double river_in = 0, river_out = 0;  ///< where the canal begins: before its diversion and after
  double QSTRMIN = 0;                  ///< that must stay in the river for older rights
  double asked = 0, diverted = 0;      ///< what the canal asked of the river, and asks for now
  double wanted = 0, arriving = 0, passed = 0;  ///< at the head gate; the last one for older farms
  double taken = 0;
};

/// Keeps a decision, and reports it if it changes a diversion.
void report_decision(ZORDATA& zor, const RightsDecision& decision, int PERNUM, int STEPNUM);
/// Reports the decisions that a time step ends with.
void report_solutions(ZORDATA& zor, int KPERIOD, int KSTEP);
