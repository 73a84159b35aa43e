// The name file: one record for each file of the run.

#include <map>
#include <string>

#include "driver/gwf2bas7.hpp"
#include "utilities/file_types.hpp"
#include "utilities/files.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

struct FileEntry {
  std::string type;
  int unit;
  std::string name;
  FileSettings settings;
  bool named_again = false;  ///< a later entry names this file, too
};

/// The last line that names each of the files.
using LastLines = std::map<FileIdentity, int>;

std::string_view status_text(const FileSettings& settings) {
  return settings.status == FileStatus::old       ? "OLD"
         : settings.status == FileStatus::replace ? "REPLACE"
                                                  : "UNKNOWN";
}
std::string_view form_text(const FileSettings& settings) {
  return settings.form == FileForm::binary ? "BINARY" : "FORMATTED";
}

// Reads the name file once ahead and rewinds it, so that read_entry can tell whether a later line
// names the same file. A later line overwrites the number of an earlier one, which leaves the last
// line for each file.
LastLines find_last_lines(int NAMEUNIT) {
  LastLines lines;
  while (auto line = read_record_if_any(NAMEUNIT, ANY_WIDTH)) {
    if (next_word(*line).rfind('#', 0) == 0) continue;  // a comment
    // The unit does not matter here; it is skipped to get to the name.
    next_word(*line);
    lines[identity_of(next_word(*line))] = line->number;
  }
  // Files that are not there yet share the empty identity. Left in the map, two different new
  // files would pass for one that is named again.
  lines.erase(FileIdentity());  // new files
  rewind_file(NAMEUNIT);
  return lines;
}

// Takes type, unit and name off the line, in this order. What is left of it is for settings_of,
// which looks there for the status of a data file.
FileEntry read_entry(InputLine& line, const LastLines& last_lines) {
  FileEntry entry;
  entry.type = next_upper_word(line);
  entry.unit = next_integer(line);
  entry.name = next_word(line);
  // LISTUNIT and IBASUNIT use 0 for a file that has not been opened, so no entry may have that
  // unit.
  if (entry.unit < 1) bad_input(line, "THE UNIT OF A FILE MUST BE 1 OR MORE");
  if (is_open(entry.unit))
    bad_input(line, "CANNOT OPEN ", entry.name, " ON UNIT", integer(entry.unit, 4),
              " BECAUSE UNIT IS ALREADY BEING USED");
  const auto last = last_lines.find(identity_of(entry.name));
  entry.named_again = last != last_lines.end() && last->second > line.number;
  return entry;
}

bool is_data(const std::string& type) {
  return type == "DATA" || type == "DATAGLO" || type == "DATA(BINARY)" || type == "DATAGLO(BINARY)";
}

/// Data files may say how they are opened; all others are input.
FileSettings settings_of(const std::string& type, InputLine& line) {
  if (!is_data(type)) return {FileForm::text, FileStatus::old, FileAction::read};
  const std::string status = next_upper_word(line);
  // Of the four data types, the two for binary files end in a parenthesis. A status that is
  // missing or is another word becomes unknown.
  return {type.back() == ')' ? FileForm::binary : FileForm::text,
          status == "OLD"       ? FileStatus::old
          : status == "REPLACE" ? FileStatus::replace
                                : FileStatus::unknown,
          FileAction::read_write};
}

void report_open_failure(int unit, const FileEntry& entry, const std::string& why) {
  constexpr std::string_view margin = "       ";
  put_line(unit);
  put_line(unit, " *** ERROR OPENING FILE \"", entry.name, "\" ON UNIT ", integer(entry.unit, 5));
  put_line(unit, margin, "SPECIFIED FILE STATUS: ", status_text(entry.settings));
  put_line(unit, margin, "SPECIFIED FILE FORMAT: ", form_text(entry.settings));
  put_line(unit, margin, "SPECIFIED FILE ACCESS: SEQUENTIAL");
  put_line(unit, margin, "SPECIFIED FILE ACTION: ",
           entry.settings.action == FileAction::read ? "READ" : "READWRITE");
  put_line(unit, margin, "REASON: ", why);
  put_line(unit, "  -- STOP EXECUTION (SGWF2BAS7OPEN)");
}

/// A file that another entry is to read must not be emptied.
void open_entry(const FileEntry& entry) {
  // This has to be settled before open_file, as opening with replace empties the file.
  const std::string why = entry.settings.status == FileStatus::replace && entry.named_again
                              ? "another entry names it, too, and would find it empty"
                              : open_file(entry.unit, entry.name, entry.settings);
  if (why.empty()) return;
  report_open_failure(CONSOLE, entry, why);
  // Until the listing itself is open, listing() is the console, which has just had the report. The
  // reason then travels with the exception instead of being printed twice.
  if (listing() == CONSOLE) throw RunStopped{"cannot open " + entry.name + ": " + why};
  report_open_failure(listing(), entry, why);
  UHALT();
}

// The listing is replaced whatever the rest of its line says. It becomes the listing only after it
// has been opened, so a failure is reported on the console.
void open_listing(FileEntry entry) {
  entry.settings = {FileForm::text, FileStatus::replace, FileAction::read_write};
  open_entry(entry);
  set_listing(entry.unit);
  // Centres the text on column 40; the 8 is the length of "VERSION ". A version of 6 characters
  // gets 40 - 14 / 2 = 33 blanks. The difference is unsigned, so VERSIONTXT may have 73 characters
  // at most.
  const std::size_t version_margin = 40 - (VERSIONTXT.size() + 8) / 2;
  list_line(blanks(34), "TELLURA", EDITION);
  list_line(blanks(6), trimmed(TITLE).substr(1), " GROUND-WATER FLOW MODEL");
  list_line(blanks(version_margin), "VERSION ", VERSIONTXT);
  list_line();
  list_line(" LIST FILE: ", entry.name);
  list_line(blanks(25), "UNIT ", integer(entry.unit, 4));
}

/// The place for the unit of this file type.
int& unit_of_type(const std::string& keyword, const InputLine& line, GRIDDATA& grid) {
  if (keyword == "BAS6") return grid.IBASUNIT;
  const FileTypeEntry* type = find_file_type(keyword);
  if (type == nullptr)
    bad_input(line, "ILLEGAL FILE TYPE IN NAME FILE: ", keyword,
              "\n THE TYPES ARE: LIST DATA DATA(BINARY) BAS6", all_keywords());
  return grid.FILEUNITS[std::size_t(type->type)];
}

void open_input_or_data(FileEntry entry, InputLine& line, GRIDDATA& grid) {
  entry.settings = settings_of(entry.type, line);
  if (!is_data(entry.type)) {
    // A reference, so that the unit of an earlier entry of this type can be seen before the new
    // one takes its place.
    int& unit = unit_of_type(entry.type, line, grid);
    if (unit > 0)
      list_warning(" WARNING: THIS ", entry.type, " FILE REPLACES THE ONE ON UNIT ", integer(unit));
    unit = entry.unit;
  }
  list_line();
  list_line(" OPENING ", entry.name);
  list_line(" FILE TYPE:", entry.type, "   UNIT ", integer(entry.unit, 4),
            "   STATUS:", text(status_text(entry.settings), 7));
  list_line(" FORMAT:", text(form_text(entry.settings), 20), "   ACCESS:", text("SEQUENTIAL", 20));
  open_entry(entry);
}

}  // namespace

// Opens the files in the order of their entries. The first entry must be the listing, since the
// others are reported there; a LISTUNIT other than 0 tells that it is open. LISTUNIT and IBASUNIT
// must therefore be 0 when the run starts here.
void SGWF2BAS7OPEN(int NAMEUNIT, GRIDDATA& grid) {
  const LastLines last_lines = find_last_lines(NAMEUNIT);
  while (auto line = read_record_if_any(NAMEUNIT, ANY_WIDTH)) {
    const bool has_listing = grid.LISTUNIT != 0;
    if (!more_words(*line)) continue;
    if (line->text.front() == '#') {
      if (has_listing) list_line(trimmed(line->text));
      continue;
    }
    const FileEntry entry = read_entry(*line, last_lines);
    if (has_listing) {
      open_input_or_data(entry, *line, grid);
    } else {
      if (entry.type != "LIST") UHALT("FIRST ENTRY IN NAME FILE MUST BE \"LIST\".");
      open_listing(entry);
      grid.LISTUNIT = entry.unit;
    }
  }
  if (grid.LISTUNIT == 0) UHALT("NAME FILE IS EMPTY.");
  if (grid.IBASUNIT == 0) stop_run("BAS PACKAGE FILE HAS NOT BEEN OPENED.");
  close_file(NAMEUNIT);
}
