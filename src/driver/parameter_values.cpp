// The parameter-value file, whose values replace those of the package files.

#include <string>
#include <vector>

#include "driver/gwf2bas7.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

// Longer names are cut to this many characters before they are stored or compared.
constexpr std::size_t NAME_WIDTH = 10;

int read_count(int unit) {
  list_line();
  list_line(" PARAMETER VALUE INPUT FILE,  INPUT READ FROM UNIT ", integer(unit, 4));
  InputLine line = USKIPCMT(unit);
  const int count = next_integer(line);
  list_line();
  list_line(" NUMBER OF PARAMETER VALUES TO BE READ FROM PARAMETER VALUE FILE:", integer(count, 5));
  // The count bounds the loop in SGWF2BAS7PVAL, which writes to slots 1 to count, so it is checked
  // here before an entry is read. A count equal to MAX_PARAMETERS is still accepted.
  if (count <= 0) bad_input(line, "NPVAL IN PARAMETER INPUT FILE MUST BE > 0 -- STOP EXECUTION");
  if (count > MAX_PARAMETERS)
    bad_input(line, "PARAMETER FILE CONTAINS ", integer(count),
              " VALUES, BUT THE MAXIMUM NUMBER OF PARAMETERS IS ", integer(MAX_PARAMETERS));
  return count;
}

/// Reads one name and value; returns whether an earlier entry has the same name.
bool read_entry(int unit, PARAMDATA& parameters, std::size_t i) {
  FreeList entry(unit, "PARAMETER INPUT FILE");
  // Two names that differ after the tenth character become the same: CONDUCTIVITY1 and
  // CONDUCTIVITY2 are both stored as CONDUCTIVI, and the second counts as repeated.
  parameters.PARNAMES[i] = entry.word().substr(0, NAME_WIDTH);
  parameters.PARVAL[i] = entry.real();
  entry.warn_about_rest();
  const std::string name = text(parameters.PARNAMES[i], NAME_WIDTH);
  list_line(" ", name, "  ", general_unscaled(parameters.PARVAL[i], 12, 5));
  bool repeated = false;
  // Slots count from 1. The loop goes on after a match, so the third entry of one name writes the
  // message twice but is reported once to the caller.
  for (std::size_t earlier = 1; earlier < i; ++earlier) {
    if (!same_name(parameters.PARNAMES[earlier], name)) continue;
    list_line(" PARAMETER \"", name, "\" IS LISTED MORE THAN ONCE IN PARAMETER FILE");
    list_line(" -- STOP EXECUTION");
    repeated = true;
  }
  return repeated;
}

/// A name without a type has found no package that defines it.
std::vector<std::string> undefined_parameters(const PARAMDATA& parameters) {
  std::vector<std::string> names;
  for (int i = 1; i <= parameters.NPVAL; ++i)
    if (parameters.PARTYPES[std::size_t(i)].empty())
      names.push_back(parameters.PARNAMES[std::size_t(i)]);
  return names;
}

}  // namespace

// Without an active PVAL file the parameters stay untouched.
void SGWF2BAS7PVAL(const GRIDDATA& grid, PARAMDATA& parameters) {
  if (!grid.active(PVAL)) return;
  const int unit = grid.unit_of(PVAL);
  // The entries of this file take slots 1 to NPVAL, and NPARAMS starts out equal to NPVAL.
  parameters.NPVAL = parameters.NPARAMS = read_count(unit);
  list_line();
  list_line(" INFORMATION ON PARAMETERS LISTED IN PARAMETER FILE");
  list_line(blanks(13), "  VALUE IN");
  list_line("    NAME     PARAMETER FILE");
  list_line(" ----------  --------------");
  std::string repeated;
  for (int i = 1; i <= parameters.NPVAL; ++i)
    if (read_entry(unit, parameters, std::size_t(i)))
      repeated += " " + parameters.PARNAMES[std::size_t(i)];
  list_line(" ", dashes(77));
  list_line(" FOR THE PARAMETERS LISTED IN THE TABLE ABOVE, PARAMETER VALUES IN INDIVIDUAL");
  list_line(" PACKAGE INPUT FILES ARE REPLACED BY THE VALUES FROM THE PARAMETER INPUT FILE.");
  // The stop waits until the whole table is listed, so that one run shows all the repeated names.
  if (!repeated.empty()) stop_run("PARAMETERS LISTED MORE THAN ONCE IN PARAMETER FILE:", repeated);
  // The unit must still be open here, because the check looks at what is left in it.
  warn_of_rest(unit);
  close_file(unit);
}

// Call this after the packages have set their entries in PARTYPES, since a parameter that still
// has an empty type ends the run. All such names are listed before the halt.
void SGWF2BAS7PARDEF(const PARAMDATA& parameters) {
  const std::vector<std::string> undefined = undefined_parameters(parameters);
  for (const std::string& name : undefined) {
    list_line();
    list_line(" PARAMETER \"", text(name, NAME_WIDTH),
              "\" IN PARAMETER INPUT FILE HAS NOT BEEN DEFINED -- STOP EXECUTION");
  }
  if (!undefined.empty()) UHALT();
}

// Uses the same test as SGWF2BAS7PARDEF, but lets the run continue.
void warn_of_undefined_parameters(const PARAMDATA& parameters) {
  const std::vector<std::string> undefined = undefined_parameters(parameters);
  if (undefined.empty()) return;
  list_line();
  list_warning(" WARNING: NO PACKAGE DEFINES THESE PARAMETERS OF THE PARAMETER FILE:");
  for (const std::string& name : undefined) list_line("   ", name);
}
