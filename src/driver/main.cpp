#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <new>
#include <string>
#include <utility>

#include "driver/gwf2main.hpp"
#include "utilities/files.hpp"
#include "utilities/stop.hpp"

namespace {

/// Some schedulers start programs without a console. The next file opened would take its place.
void open_missing_console() {
  int descriptor = 0;
  while (descriptor >= STDIN_FILENO && descriptor <= STDERR_FILENO)
    descriptor = open("/dev/null", O_RDWR);  // takes the lowest place that is free
  if (descriptor > STDERR_FILENO) close(descriptor);
}

/// The last text of the listing behind an empty line: there a run that stops tells why.
std::string last_words(const std::string& listing_name) {
  constexpr std::streamoff MOST = 2000;
  std::ifstream listing(listing_name, std::ios::binary | std::ios::ate);
  const std::streamoff size = std::max<std::streamoff>(listing.tellg(), 0);
  listing.seekg(std::max<std::streamoff>(size - MOST, 0));
  std::string words;
  bool ended = false;
  for (std::string line; std::getline(listing, line);) {
    if (line.find_first_not_of(' ') == std::string::npos) {
      ended = true;
      continue;
    }
    if (std::exchange(ended, false)) words.clear();
    words += '\n' + line;
  }
  return words;
}

/// On standard error, so that a script or a scheduler knows why the run failed.
int stopped(const std::string& reason) {
  const std::string listing_name = file_name(listing());
  close_files();
  std::cerr << "tellura: the run was stopped";
  if (!reason.empty()) std::cerr << ": " << reason;
  if (!listing_name.empty()) {
    std::cerr << "; see " << listing_name;
    if (reason.empty()) std::cerr << ':' << last_words(listing_name);
  }
  std::cerr << '\n';
  return EXIT_FAILURE;
}

}  // namespace

int main(int argc, char** argv) {
  open_missing_console();
  try {
    const bool converged = GWF2MAIN(argc > 1 ? argv[1] : "");
    const std::string lost = close_files();
    if (!lost.empty()) return stopped("cannot write to " + lost);
    return converged ? EXIT_SUCCESS : EXIT_FAILURE;
  } catch (const RunStopped& stop) {
    return stopped(stop.reason);
  } catch (const std::bad_alloc&) {
    return stopped("not enough memory");
  }
}
