// The one way to end a run that cannot go on.
#pragma once

#include <string>

/// Thrown by UHALT and caught by main alone. It is no std::exception on purpose, so that no
/// handler on the way takes it for something it can mend.
struct RunStopped {
  std::string reason;  ///< told on standard error; the listing file holds the details
};

/// Writes a non-blank message to the console and ends the run.
[[noreturn]] void UHALT(const std::string& message = {});
