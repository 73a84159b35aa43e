// The basic package: it reads the grid, the starting heads and the times of the run, keeps the
// clock and the volumetric budget, and writes heads, drawdowns and the budget table.
#pragma once

#include <string_view>

#include "utilities/griddata.hpp"

/// Reads the name file and everything that the other packages rely on.
void GWF2BAS7AR(int NAMEUNIT, int GRIDNUM);
/// Starts a stress period: its heading and the length of its first time step.
void GWF2BAS7PRD(int KPERIOD, int GRIDNUM);
/// Advances the clock to the end of the time step and keeps the heads at its start.
void GWF2BAS7AD(int KPERIOD, int KSTEP, int GRIDNUM);
/// Clears the cell equations at the start of an outer iteration.
void GWF2BAS7FORM(int GRIDNUM);
/// Decides what the time step prints and saves.
void GWF2BAS7OCSTEP(int KSTEP, int KPERIOD, bool converged, int GRIDNUM);
/// Writes heads, drawdowns, IBOUND, the budget table and the time summary.
void GWF2BAS7OUTP(int KSTEP, int KPERIOD, bool converged, int GRIDNUM);

// --- The steps of GWF2BAS7AR, each in a file of its own ---

/// Opens every file of the name file and fills the unit table.
void SGWF2BAS7OPEN(int NAMEUNIT, GRIDDATA& grid);
/// Reads the discretization: sizes, units, cell widths, elevations and stress periods.
void SGWF2BAS7ARDIS(GRIDDATA& grid);
/// Reads the output-control file up to its first time step.
void SGWF2BAS7OCINIT(const GRIDDATA& grid, BASDATA& bas);
void SGWF2BAS7MULTZONE(const GRIDDATA& grid, PARAMDATA& parameters);
/// Reads parameter values that replace those of the package files.
void SGWF2BAS7PVAL(const GRIDDATA& grid, PARAMDATA& parameters);

/// Stops the run when a parameter value belongs to no parameter that a package defined.
void SGWF2BAS7PARDEF(const PARAMDATA& parameters);
/// The same as a warning, for runs that end before that.
void warn_of_undefined_parameters(const PARAMDATA& parameters);

void SGWF2BAS7BUDPRINT(const BASDATA& bas, int KSTEP, int KPERIOD);
void SGWF2BAS7TIMESUM(const BASDATA& bas, int KSTEP, int KPERIOD, int ITIMEUNIT);

// --- What the program calls itself ---

inline constexpr std::string_view EDITION = "          ";
inline constexpr std::string_view VERSIONTXT = "0.1 12/31/2026, with ZOR2";
inline constexpr std::string_view TITLE = " BRINDLEMOOR THREE-DIMENSIONAL FINITE-DIFFERENCE";
