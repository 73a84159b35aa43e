/*
 * Writes the start and the end of a run as local time and tells how long it took. The caller keeps
 * the Instant that start_clock returns and hands it to GWF2CLOCK, which rounds the difference to
 * milliseconds and leaves the choice of units to elapsed_time_text.
 */
#include "driver/run_clock.hpp"

#include <array>
#include <ctime>

#include "utilities/listing.hpp"

namespace {

std::string date_and_time(Instant instant) {
  const std::time_t seconds = std::chrono::system_clock::to_time_t(instant);
  const std::tm* const local = std::localtime(&seconds);
  const auto part = [&](const char* format) {
    std::array<char, 32> buffer{};
    // strftime returns the number of characters written, which becomes the length of the string.
    return std::string(buffer.data(), std::strftime(buffer.data(), buffer.size(), format, local));
  };
  return part("%Y/%m/%d ") + std::string(integer(local->tm_hour, 2)) + part(":%M:%S");
}

}  // namespace

std::string elapsed_time_text(std::chrono::milliseconds elapsed) {
  constexpr long long MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR;
  const long long milliseconds = elapsed.count();
  const auto field = [](long long value, const char* unit) {
    return std::string(integer(value, 2)) + unit;
  };
  std::string line = " Elapsed run time: ";
  // From one hour on the time is rounded to whole seconds: 90,061,500 ms become 90,062 s, or 1
  // day, 1 hour, 1 minute and 2 seconds. Shorter times keep their thousandths.
  if (milliseconds >= 1000 * HOUR) {
    const long long seconds = (milliseconds + 500) / 1000;
    if (seconds >= DAY) line += std::string(integer(seconds / DAY, 3)) + " Days, ";
    return line + field(seconds % DAY / HOUR, " Hours, ") +
           field(seconds % HOUR / MINUTE, " Minutes, ") + field(seconds % MINUTE, " Seconds");
  }
  const long long seconds = milliseconds / 1000;
  if (seconds >= MINUTE) line += field(seconds / MINUTE, " Minutes, ");
  // Adding 1000 keeps the leading zeros: for 61,007 ms, 1007 loses its first digit and leaves 007,
  // after 1 minute and 1 second.
  const std::string thousandths = std::to_string(1000 + milliseconds % 1000).substr(1);
  return line + field(seconds % MINUTE, ".") + thousandths + " Seconds";
}

Instant start_clock() {
  const Instant start = std::chrono::system_clock::now();
  put_line(CONSOLE, " Run start date and time (yyyy/mm/dd hh:mm:ss): ", date_and_time(start));
  put_line(CONSOLE);
  return start;
}

void GWF2CLOCK(Instant start) {
  const Instant end = std::chrono::system_clock::now();
  const std::string end_line =
      " Run end date and time (yyyy/mm/dd hh:mm:ss): " + date_and_time(end);
  const std::string elapsed =
      elapsed_time_text(std::chrono::round<std::chrono::milliseconds>(end - start));
  list_line(" ");
  for (const int unit : {CONSOLE, listing()}) {
    put_line(unit, end_line);
    put_line(unit, elapsed);
    put_line(unit);
  }
}
