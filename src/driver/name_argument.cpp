/*
 * Turns the command line argument, or a reply at the console when that is blank, into the name of
 * a file that exists. The name is tried first as it stands, then with ".nam" after it; if both
 * fail, a usage line goes to standard error and the run stops.
 */
#include <cstdio>
#include <filesystem>

#include "driver/gwf2main.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

/// One line typed at the console. Its end (a batch job, a closed pipe) stops the run.
std::string read_console_line() {
  std::string line;
  int c = std::getchar();
  // Only an end before the first character stops the run; a last line without a line feed still
  // counts.
  if (c == EOF) UHALT("NO NAME FILE WAS GIVEN");
  for (; c != '\n' && c != EOF; c = std::getchar())
    if (c != '\r') line += char(c);
  return line;
}

std::string ask_for_name() {
  for (;;) {
    put_line(CONSOLE, "  Enter the name of the NAME FILE: ");
    const std::string reply = read_console_line();
    InputLine line;
    line.text = reply;
    std::string name = next_word(line);
    if (!trimmed(name).empty()) return name;
  }
}

bool is_file(const std::string& name) {
  std::error_code error;
  return std::filesystem::exists(name, error) && !std::filesystem::is_directory(name, error);
}

}  // namespace

std::string GWF2NAMEARG(const std::string& argument) {
  std::string name(trimmed(trimmed(argument).empty() ? ask_for_name() : argument));
  if (is_file(name)) return name;
  std::string extended = name + ".nam";
  if (is_file(extended)) return extended;
  std::fputs("usage: tellura [name file]\n", stderr);
  UHALT("Can't find name file " + name + " or " + extended);
}
