#include <cstdlib>
#include <exception>
#include <iostream>

#include "driver/gwf2main.hpp"
#include "utilities/files.hpp"
#include "utilities/stop.hpp"

namespace {

/// One line on standard error, so that a script or a scheduler knows why the run failed.
int stopped(const std::string& reason) {
  const std::string listing_name = file_name(listing());
  close_files();
  std::cerr << "tellura: the run was stopped";
  if (!reason.empty()) std::cerr << ": " << reason;
  if (!listing_name.empty()) std::cerr << "; see " << listing_name;
  std::cerr << '\n';
  return EXIT_FAILURE;
}

}  // namespace

int main(int argc, char** argv) {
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
