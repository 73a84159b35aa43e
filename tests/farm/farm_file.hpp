// A small farm for the tests of the farm file. Variants replace passages of its text.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "farm/zor2.hpp"
#include "support.hpp"

/// Passages to replace, and what stands there instead.
using Changes = std::vector<std::pair<std::string, std::string>>;

/// Three columns and two rows of 10 by 20. Five cells belong to farm 1: two grow crop 1, two crop
/// 2, and one lies fallow.
class FarmFile : public Workbench {
 protected:
  FarmFile();
  ~FarmFile() override;

  static constexpr const char* HEADER = "2 1 2 1  1 2 2 1 1 1  0 0 0  2  0 0 0 0 0 0  0 0 0 0\n";
  static constexpr const char* ONCE =
      "CONSTANT 5\n"                           // land surface
      "INTERNAL 1 (FREE) -1\n1 1 1\n0 1 1\n"   // farms
      "1 0.7 0.5\n"                            // efficiencies
      "CONSTANT 1\n1 0.2\n"                    // soils
      "INTERNAL 1 (FREE) -1\n1 1 2\n0 2 -1\n"  // crops
      "1 0.5\n2 0.8\n"                         // root depths
      "1 0.6 0.3 0.1\n2 0.8 0.1 0.1\n"         // what transpires and evaporates
      "1 0.2 0.3\n2 0.4 0.3\n";                // what runs off
  static constexpr const char* PERIOD =
      "1\n1 2 3 7 1 100\n"  // wells
      "1 .5 0\n2 .4 1\n"    // crop use
      "CONSTANT .35\n";     // rain

  static std::string text(const Changes& changes = {});
  /// Reads the file up to the end of its first stress period, and begins a time step.
  ZORDATA& read(const std::string& text);
  /// The same for the file that is open on unit 20.
  static ZORDATA& read_file();
};
