// When the run started and ended, and how long it took.
#pragma once

#include <chrono>
#include <string>

using Instant = std::chrono::system_clock::time_point;

/// Notes the start on the console.
Instant start_clock();
/// Notes the end and the elapsed time on the console and in the listing.
void GWF2CLOCK(Instant start);
/// "Elapsed run time: " with the units that the duration needs.
std::string elapsed_time_text(std::chrono::milliseconds elapsed);
