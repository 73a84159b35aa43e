/*
 * Ends the run by throwing, so that destructors still run.
 */
#include "utilities/stop.hpp"

#include "utilities/listing.hpp"

void UHALT(const std::string& message) {
  if (message.find_first_not_of(' ') != std::string::npos) put_line(CONSOLE, " ", message);
  throw RunStopped{message};
}
