// The link to an outside transport program: a file that tells for every time step what flows
// through each cell's faces, out of its storage, and in and out through the boundary packages.
#pragma once

struct LMTDATA {
  int LINKUNIT = 333;    ///< unit of the link file
  bool is_text = false;  ///< whether it is written as text
};

/// Reads the link's input, opens its file and begins it. The first time step has been solved by
/// then.
void LMT6AR(int GRIDNUM);
/// Writes the flows of a time step, after all budgets.
void LMT6OUTP(int KSTEP, int KPERIOD, int GRIDNUM);
