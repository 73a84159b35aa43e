// The file of the hydrogeologic-unit package for units that are the same in every column.
#pragma once

#include <sstream>
#include <string>
#include <vector>

struct EvenUnit {
  double top, thickness, HK, VK, SS = 0, SY = 0, HANI = 1;
};

/// `flags` are the records of layer types and wetting. The units are called U1, U2 and so on.
inline std::string unit_file(const std::string& flags, const std::vector<EvenUnit>& units,
                             const std::string& outputs = "0 0") {
  std::ostringstream text, parameters;
  int count = 0;
  for (std::size_t u = 1; u <= units.size(); ++u) {
    const EvenUnit& unit = units[u - 1];
    text << 'U' << u << "\nCONSTANT " << unit.top << "\nCONSTANT " << unit.thickness << '\n';
    const auto parameter = [&](const std::string& type, double value) {
      parameters << type << u << ' ' << type << ' ' << value << " 1\nu" << u << " NONE ALL\n";
      ++count;
    };
    parameter("HK", unit.HK);
    parameter("HANI", unit.HANI);
    parameter("VK", unit.VK);
    if (unit.SS > 0) parameter("SS", unit.SS);
    if (unit.SY > 0) parameter("SY", unit.SY);
  }
  std::ostringstream file;
  file << "50 -888 " << units.size() << ' ' << count << ' ' << outputs << '\n' << flags;
  file << text.str() << "ALL 0 0\n" << parameters.str();
  return file.str();
}

/// The text with another passage in the place of the first such one.
inline std::string changed(std::string text, const std::string& from, const std::string& to) {
  return text.replace(text.find(from), from.size(), to);
}
