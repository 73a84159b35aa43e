// The link's input, and what its file begins with.

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "transport_link/link_records.hpp"
#include "transport_link/lmt7.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

// The defaults stand for what the input leaves out, so a file without keywords gives a binary link
// file on unit 333.
struct LinkInput {
  std::string name;  ///< of the link file
  int unit = 333;
  bool is_text = false;
};

/// Tells the listing and the console alike.
void tell(const std::vector<std::string>& lines) {
  for (const int unit : {listing(), CONSOLE}) {
    put_line(unit);
    for (const std::string& line : lines) put_line(unit, " ", line);
  }
}

[[noreturn]] void refuse(const std::vector<std::string>& lines) {
  tell(lines);
  UHALT();
}
[[noreturn]] void refuse_input(const std::string& fault) {
  refuse({"ERROR READING LMT PACKAGE INPUT DATA:", fault});
}

// The whole line is copied before a word is taken from it, so that an unknown keyword can be
// refused with the line quoted in full. A keyword that comes twice overwrites what the first one
// set.
void read_keyword(InputLine line, LinkInput& input) {
  const std::string all(line.text), keyword = next_upper_word(line);
  if (keyword == "OUTPUT_FILE_NAME") {
    const std::string name = next_word(line);
    if (!trimmed(name).empty()) input.name = name;
  } else if (keyword == "OUTPUT_FILE_UNIT") {
    const int unit = next_integer(line);
    // A negative unit ends the run, 0 keeps the unit held so far, which starts at 333, and a
    // positive one replaces it.
    if (unit < 0) refuse_input("INVALID OUTPUT FILE UNIT: " + std::string(integer(unit, 5)));
    if (unit > 0) input.unit = unit;
  } else if (keyword == "OUTPUT_FILE_HEADER") {
    const std::string header = next_upper_word(line);
    // The header code is checked but not stored, since the file gets the extended header in either
    // case.
    if (header == "STANDARD") {
      count_warning();
      tell({"WARNING READING LMT PACKAGE INPUT DATA:",
            "[STANDARD] HEADER NO LONGER SUPPORTED; [EXTENDED] HEADER USED INSTEAD."});
    } else if (!header.empty() && header != "EXTENDED") {
      refuse_input("INVALID OUTPUT_FILE_HEADER CODE: " + header);
    }
  } else if (keyword == "OUTPUT_FILE_FORMAT") {
    const std::string format = next_upper_word(line);
    if (!format.empty() && format != "FORMATTED" && format != "UNFORMATTED")
      refuse_input("INVALID OUTPUT_FILE_FORMAT SPECIFIER: " + format);
    // A missing specifier passes the check above and means binary, even after an earlier line that
    // asked for FORMATTED.
    input.is_text = format == "FORMATTED";
  } else {
    refuse_input("UNRECOGNIZED KEYWORD: " + all);
  }
}

/// Unless the input says otherwise, the link file stands beside it.
LinkInput read_input(int unit) {
  LinkInput input;
  // Set before the loop so that a name in the input can replace it. An input called flow.lmt gives
  // flow.FTL.
  input.name = std::filesystem::path(file_name(unit)).replace_extension(".FTL").string();
  // The test for words goes first, so that front() is not asked of an empty record. Blank records
  // and those that begin with # are passed over.
  while (const auto line = read_record_if_any(unit, ANY_WIDTH))
    if (more_words(*line) && line->text.front() != '#') read_keyword(*line, input);
  return input;
}

void open_link_file(const LinkInput& input) {
  // This must come before the opening, which would otherwise take a unit that another file uses.
  // OPENCLOSE_UNIT is refused even while nothing is open on it.
  if (is_open(input.unit) || input.unit == OPENCLOSE_UNIT)
    refuse({"ERROR IN LMT PACKAGE INPT DATA:",
            "UNIT NUMBER GIVEN FOR FLOW-TRANSPORT LINK FILE:" +
                std::string(integer(input.unit, 4)) + " ALREADY IN USE;",
            "SPECIFY A UNIQUE UNIT NUMBER."});
  open_output(input.unit, input.name, input.is_text ? FileForm::text : FileForm::binary);
  list_line();
  list_line();
  list_line(" ***Link-MT3DMS Package v7***");
  list_line(" OPENING LINK-MT3DMS OUTPUT FILE: ", input.name);
  list_line(" ON UNIT NUMBER: ", integer(input.unit, 5));
  list_line(" FILE TYPE: ", input.is_text ? "FORMATTED" : "UNFORMATTED");
  list_line(" HEADER OPTION: EXTENDED");
  list_line(" ***Link-MT3DMS Package v7***");
  list_line(" ");
}

/// The file has no records for some packages, so the transport program would lose their water.
void warn_of_missing_flows(const GRIDDATA& grid) {
  std::string missing;
  for (const FileType type : {SFR, LAK, UZF, SUB, IBS, SWT, ZOR})
    if (grid.active(type)) missing.append(" ").append(keyword_of(type));
  if (missing.empty()) return;
  list_warning(" WARNING: THE LINK FILE DOES NOT HOLD THE FLOWS OF THESE PACKAGES:", missing);
  list_line(" A TRANSPORT MODEL THAT READS IT LACKS THEIR SOURCES AND SINKS");
}

}  // namespace

void LMT6AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const LinkInput input = read_input(grid.unit_of(LMT6));
  // Kept for the later time steps, since the LinkFile at the end of this function is a temporary.
  create<LMTDATA>(GRIDNUM) = {input.unit, input.is_text};
  open_link_file(input);
  if (grid.active(EVT) && grid.active(ETS))
    refuse({"ERROR IN LMT PACKAGE INPT DATA:",
            "Both EVT and ETS Packages are used in flow simulation;",
            "Only one is allowed in the same transport simulation."});
  warn_of_missing_flows(grid);

  // The numbers carry no names, so the order of the pushes below is part of the file's format.
  // There are 21: six units, three numbers on the grid and its periods, and twelve more units.
  std::vector<int> numbers;
  const auto add_units = [&](std::initializer_list<FileType> types) {
    for (const FileType type : types) numbers.push_back(grid.unit_of(type));
  };
  add_units({WEL, DRN, RCH, EVT, RIV, GHB});
  numbers.push_back(int(std::count_if(grid.IBOUND.begin(), grid.IBOUND.end(),
                                      [](int status) { return status < 0; })));
  numbers.push_back(int(grid.ITRANSIENT == 0));
  numbers.push_back(grid.NPER);
  add_units({STR, RES, FHB, DRT, ETS, SUB, IBS, LAK, MNW1, SWT, SFR, UZF});
  LinkFile(input.unit, input.is_text).write_header(numbers);
}
