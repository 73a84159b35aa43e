// Prior appropriation: the oldest right takes what it asks for, the next one what is left. Farms of
// lower numbers have older rights.
#pragma once

#include "farm/zordata.hpp"
#include "streams/gwf2sfr7.hpp"

/// Closes the canals of the farms, whose diversions then open again farm by farm.
void reopen_rights(SFRDATA& sfr, ZORDATA& zor);

/// The canal water that a farm's right gives it. A farm that is not settled has its diversion
/// changed, and the streams must run before it or a younger one can be served: the flag restarts.
double appropriate(SFRDATA& sfr, ZORDATA& zor, int farm, double wanted, int PERNUM, int STEPNUM);
/// Lets the younger rights have what a farm gives up because of a shortage.
void release_water(ZORDATA& zor, double released);

/// Moves canal water from younger farms to older ones that still pump, as far as the river can give
/// it.
void move_to_older_rights(SFRDATA& sfr, ZORDATA& zor);
