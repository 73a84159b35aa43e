/*
 * Reads the hydrogeologic units from the input and echoes what it understood to the listing.
 * SGWF2HUF7UNITS fills the names and elevations of huf.units, which must already have its final
 * size. read_unit_flags and read_print_codes find their units by these names through next_unit, so
 * they have to run after it. In both, a record for ALL sets every unit and ends the reading.
 */
#include "units/unit_input.hpp"

#include <array>
#include <cmath>
#include <string_view>

#include "utilities/array_readers.hpp"
#include "utilities/files.hpp"
#include "utilities/listing.hpp"

namespace {

// Names are cut to this length both when stored and when looked up, so AQUIFER_UPPER_1 and
// AQUIFER_UPPER_2 would be the same unit.
constexpr std::size_t NAME_LENGTH = 10;
constexpr float THINNEST = 1E-4F;  ///< what is thinner than that counts as absent

/// Lets a unit end where a layer does, when only rounding keeps them apart: otherwise a sliver of
/// it would count in the next layer.
void end_at_layers(const GRIDDATA& grid, View2<float> elevation) {
  for (int surface = 0; surface <= grid.NBOTARR; ++surface) {
    const float* layer = grid.BOTELEV.slice(surface).data();
    for (std::ptrdiff_t i = 0; i < elevation.size(); ++i) {
      const float apart = std::abs(elevation.data()[i] - layer[i]);
      // The tolerance grows with the elevation, as the rounding of a float does: at 1000 it is
      // 0.0001 + 0.00024, so a unit surface at 1000.0002 moves to the layer's 1000.
      if (apart < THINNEST + 2.4E-7F * std::abs(layer[i])) elevation.data()[i] = layer[i];
    }
  }
}

/// Takes the next record if it asks for a print.
std::optional<InputLine> next_print_record(int input_unit) {
  File& file = text_input(input_unit);
  // Remembered before reading, because a record about something else has to be left for whoever
  // reads next.
  const RecordPlace place = file.next_place();
  auto line = read_record_if_any(input_unit);
  if (line && next_upper_word(*line) == "PRINT") return line;
  file.go_to(place);
  return std::nullopt;
}

}  // namespace

void list_section(std::string_view title) {
  list_line();
  list_line();
  list_line(" ", title);
  list_line(" ", dashes(75));
}

int next_unit(InputLine& line, const HUFDATA& huf, bool may_be_all) {
  const std::string name = next_word(line).substr(0, NAME_LENGTH);
  // Tested before the names, so 0 can only mean ALL; units count from 1.
  if (may_be_all && same_name(name, "ALL")) return 0;
  for (std::size_t u = 0; u < huf.units.size(); ++u)
    if (same_name(huf.units[u].HGUNAME, name)) {
      list_line("UNIT ", text(name, NAME_LENGTH), "CORRESPONDS TO UNIT NO. ",
                integer(int(u) + 1, 5));
      return int(u) + 1;
    }
  bad_input(line, "UNIT ", name, " NOT FOUND (STOP EXECUTION(GWF2HUF7RPGD))");
}

void SGWF2HUF7UNITS(int input_unit, const GRIDDATA& grid, HUFDATA& huf) {
  list_section("HUF7 -- HYDROGEOLOGIC-UNIT FLOW PACKAGE");
  for (std::size_t u = 0; u < huf.units.size(); ++u) {
    HydrogeologicUnit& unit = huf.units[u];
    InputLine line = read_record(input_unit);
    unit.HGUNAME = next_word(line).substr(0, NAME_LENGTH);
    // next_unit stops at the first match, so a second unit of the same name could never be
    // reached.
    for (std::size_t before = 0; before < u; ++before)
      if (same_name(huf.units[before].HGUNAME, unit.HGUNAME))
        bad_input(line, "TWO HYDROGEOLOGIC UNITS ARE CALLED ", unit.HGUNAME,
                  " (TEN CHARACTERS COUNT)");
    unit.top.allocate(grid.NCOLS, grid.NROWS);
    unit.bottom.allocate(grid.NCOLS, grid.NROWS);
    const std::string name = text(unit.HGUNAME, NAME_LENGTH);
    UREADR2D(unit.top, " TOP ELEVATN: " + name, 0, input_unit);
    UREADR2D(unit.bottom, "   THICKNESS: " + name, 0, input_unit);
    // Until here bottom holds the thickness as read. A top of 100 and a thickness of 30 give a
    // bottom of 70; a thickness of 0.00005, or a negative one, puts the bottom at the top.
    for (std::ptrdiff_t i = 0; i < unit.top.size(); ++i) {
      const float thickness = unit.bottom.data()[i];
      unit.bottom.data()[i] = unit.top.data()[i] - (thickness < THINNEST ? 0 : thickness);
    }
    // Follows the subtraction, which needs the top as read. Where top and bottom are equal, both
    // move alike and the unit stays absent.
    end_at_layers(grid, unit.top);
    end_at_layers(grid, unit.bottom);
  }
}

void read_unit_flags(int input_unit, HUFDATA& huf) {
  for (std::size_t n = 0; n < huf.units.size(); ++n) {
    InputLine line = read_record(input_unit);
    const int number = next_unit(line, huf, true);
    const float UNITHANI = next_real(line), UNITVANI = next_real(line);
    for (std::size_t u = 0; u < huf.units.size(); ++u)
      if (number == 0 || std::size_t(number) == u + 1) {
        huf.units[u].UNITHANI = UNITHANI;
        huf.units[u].UNITVANI = UNITVANI;
      }
    if (number == 0) break;
  }
  list_line();
  list_line();
  list_line("   INTERPRETATION OF UNIT FLAGS:");
  list_line("     UNIT      HANI           VK/VANI");
  list_line(" ", dashes(75));
  for (const HydrogeologicUnit& unit : huf.units)
    list_line(
        " ", text(unit.HGUNAME, NAME_LENGTH),
        unit.UNITHANI > 0 ? std::string_view(general(unit.UNITHANI, 14, 7)) : "      VARIABLE",
        unit.UNITVANI == 0 ? "    VERTICAL K" : "    ANISOTROPY");
}

void read_print_codes(int input_unit, const GRIDDATA& grid, HUFDATA& huf) {
  // The order is that of the codes in HGUPRINT and of the columns listed below.
  constexpr std::array<std::string_view, 5> WORDS{"HK", "HANI", "VK", "SS", "SY"};
  while (auto line = next_print_record(input_unit)) {
    list_line();
    list_line("Reading PRINTCODE information");
    const int number = next_unit(*line, huf, true);
    const int print_code = next_integer(*line);
    // Starts from zeros and replaces the unit's whole set: if one record names HK and a later one
    // for the same unit only VK, the code for HK is 0 again. The codes from print_SS on also stay
    // 0 unless ITRANSIENT is set.
    std::array<int, 5> codes{};
    while (more_words(*line)) {
      const std::string word = next_word(*line);
      const bool all = word == "ALL";
      for (std::size_t i = 0; i < WORDS.size(); ++i)
        if ((all || word == WORDS[i]) && (int(i) < print_SS || grid.ITRANSIENT != 0))
          codes[i] = print_code;
      if (all) break;
    }
    for (std::size_t u = 0; u < huf.units.size(); ++u)
      if (number == 0 || std::size_t(number) == u + 1) huf.units[u].HGUPRINT = codes;
    if (number == 0) break;
  }
  list_line();
  list_line();
  list_line("PRINTCODE FLAGS ARE SET AS FOLLOWS");
  list_line("   UNIT       HK   HANI   VK    SS    SY");
  list_line(dashes(42));
  for (const HydrogeologicUnit& unit : huf.units) {
    std::string codes;
    for (const int code : unit.HGUPRINT) codes += integer(code, 6);
    list_line(text(unit.HGUNAME, NAME_LENGTH), codes);
  }
}
