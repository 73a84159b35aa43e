// One run of the program, from the name file to the last time step.
#pragma once

#include <string>

/// Runs the model that the name file describes; without an argument the console is asked for it.
/// Returns whether every time step converged.
bool GWF2MAIN(const std::string& argument);

/// The name of an existing name file: the argument, or a reply at the console, as it is or with
/// ".nam" after it.
std::string GWF2NAMEARG(const std::string& argument);
