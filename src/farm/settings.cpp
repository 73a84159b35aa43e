/*
 * Reads the header of the farm file, checks it and echoes it to the listing. The whole header is
 * read first, because flags that come early decide which later values are present. The tell
 * functions then go through the groups, refuse a bad value and print what the others mean. Each
 * group keeps the line that it came from, so that a refusal can quote it; the first refusal ends
 * the work. The timing checks also cover flags of other groups, so they run before the functions
 * that echo those. Whether streams exist comes from the current grid's data, which must be set
 * before the call.
 */
#include "farm/settings.hpp"

#include <algorithm>
#include <array>
#include <ctime>
#include <initializer_list>
#include <string>

#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"

namespace {

// --- Reading ---

/// The groups of settings. Each has a line of its own where the header begins with "FLAG_BLOCKS".
enum Group { sizes, timing, policy, crop_use, surface_water, outputs, multi_node_wells, GROUPS };

/// The settings with the lines that they stand on, for messages.
struct Header {
  FarmSettings settings;
  // Texts held apart from the lines, so that refuse can put each back as it stood when its group
  // began.
  std::array<std::string, GROUPS> texts;
  std::array<InputLine, GROUPS> lines;

  // Must come before the first value of the group is taken. In a header without blocks the groups
  // keep the same record, each after the values of the groups before it were taken.
  void keep(Group group, const InputLine& line) {
    lines[group] = line;
    texts[group] = line.text;
  }
  // Does not return, so code after a check can rely on the value having passed. It works on a
  // copy, which leaves the kept line as it is.
  [[noreturn]] void refuse(Group group, const std::string& message) const {
    InputLine line = lines[group];
    line.text = texts[group];
    bad_input(line, message);
  }
  // The message is an ordinary argument, so callers build it even when nothing is wrong.
  void refuse_if(bool wrong, Group group, const std::string& message) const {
    if (wrong) refuse(group, message);
  }
};

// Called once the word AUX has been taken. A sixth name is still taken from the line, so that
// reading goes on behind it, but it is dropped. Longer names are cut to 16 characters.
void take_name(InputLine& line, FarmSettings& settings) {
  constexpr std::size_t MOST_NAMES = 5, LONGEST_NAME = 16;
  const std::string name = next_upper_word(line).substr(0, LONGEST_NAME);
  if (settings.FWAUXNAME.size() < MOST_NAMES) settings.FWAUXNAME.push_back(name);
}

// Looks the word up in a table that pairs it with a member and the value to store. False means
// that nothing was changed, and callers stop there. An empty word matches no entry.
bool take_option(const std::string& word, FarmSettings& settings) {
  // NOPRINT is the one entry that stores false, since its member starts out true.
  constexpr struct {
    std::string_view word;
    bool FarmSettings::*option;
    bool value;
  } OPTIONS[] = {{"CBC", &FarmSettings::ICBCOPT, true},
                 {"NOPRINT", &FarmSettings::IPRNTFWL, false},
                 {"WELLFIELD", &FarmSettings::IWELLFLD, true},
                 {"RECOMP_Q_BD", &FarmSettings::IRECOMPQ, true},
                 {"MNWCLOSE", &FarmSettings::IMNWCLOSE, true}};
  for (const auto& known : OPTIONS) {
    if (known.word != word) continue;
    settings.*known.option = known.value;
    return true;
  }
  return false;
}

/// Names and options stand on lines of their own, or mixed at the end of the only one. The first
/// other word ends them.
void take_options(InputLine& line, bool has_blocks, FarmSettings& settings) {
  std::string word = next_upper_word(line);
  if (has_blocks) {
    for (; word == "AUX"; word = next_upper_word(line)) take_name(line, settings);
    // With blocks the options have the next record to themselves, and it is read even when no name
    // was given. The word that ended the names goes with the old line.
    line = read_record(line.unit, ANY_WIDTH);
    while (take_option(next_upper_word(line), settings)) continue;
    return;
  }
  // AUX is tested first, so it does not reach take_option here. An option is stored by the
  // condition itself, which leaves only names for the body.
  for (; word == "AUX" || take_option(word, settings); word = next_upper_word(line))
    if (word == "AUX") take_name(line, settings);
}

// Reads the record right after the options, so it may only be called when take_options has
// finished and found MNWCLOSE.
void take_closure(int unit, Header& header) {
  FarmSettings& settings = header.settings;
  InputLine line = read_record(unit, ANY_WIDTH);
  header.keep(multi_node_wells, line);
  settings.QCLOSE = next_double(line);
  settings.HCLOSEPCT = next_double(line);
  settings.RCLOSEPCT = next_double(line);
  header.refuse_if(settings.HCLOSEPCT >= 1 || settings.RCLOSEPCT >= 1, multi_node_wells,
                   "HCLOSEPCT AND RCLOSEPCT ARE FRACTIONS: THEY MUST BE LESS THAN 1");
}

// The order of the reads is the order of the values in the file. Values that a flag rules out are
// not expected there and keep their defaults, so the deciding flag has to be read before them.
Header read_header(int unit) {
  using S = FarmSettings;
  Header header;
  S& s = header.settings;
  InputLine line = USKIPCMT(unit, ANY_WIDTH);
  const ListParameterCounts parameters = UPARLSTNP(line);
  s.NFWPARS = parameters.parameters;
  s.MXPFW = parameters.entries;
  // The word is looked for in a copy: without blocks it is already the first of the sizes and must
  // stay in the line to be read.
  InputLine words = line;
  const bool has_blocks = next_upper_word(words) == "FLAG_BLOCKS";

  // With blocks each group starts a new record, and what is left on the old one is ignored.
  // Without them reading goes on in the same line.
  const auto begin = [&](Group group) {
    if (has_blocks) line = read_record(unit, ANY_WIDTH);
    header.keep(group, line);
  };
  // Members are filled in the order of the list, so changing a list changes the format of the
  // file.
  const auto take = [&](std::initializer_list<int S::*> fields) {
    for (int S::*const field : fields) s.*field = next_integer(line);
  };
  begin(sizes);
  take({&S::MXACTFW, &S::NFARM, &S::NCROP, &S::NSOIL});
  // A negative count is taken as 0 and not refused.
  for (int* const count : {&s.MXACTFW, &s.NFARM, &s.NCROP, &s.NSOIL}) *count = std::max(*count, 0);
  begin(timing);
  take({&S::IRTFL, &S::ICUFL, &S::IPFL, &S::IFTEFL, &S::IIESWFL, &S::IEFFL});
  begin(policy);
  take({&S::IEFFBEH, &S::INONIRRSP, &S::IDEFFL});
  // Lower values are taken as -1. tell_policy relies on this floor when it turns the value into a
  // code.
  s.INONIRRSP = std::max(s.INONIRRSP, -1);
  // IDEFFL has just been read and decides here. When acreage is not chosen both flags stay at 1,
  // which check_item accepts.
  if (s.chooses_acreage()) take({&S::IBEN, &S::ICOST});
  begin(crop_use);
  take({&S::ICROPCU});
  begin(surface_water);
  take({&S::INONRDFL});
  // Otherwise MAXNRDTYP stays at 1 and passes the later check that it is at least 1.
  if (s.INONRDFL > 0) take({&S::MAXNRDTYP});
  take({&S::ISRDFL, &S::IRDFL, &S::ISRRFL, &S::IRRFL, &S::IALLOT});
  // PCLOSE is expected on the same line when IALLOT is 2 or more; otherwise it stays 0.
  if (s.has_rights()) s.PCLOSE = next_double(line);
  begin(outputs);
  take({&S::IFWELLPR, &S::IFNRCHPR, &S::IFDSPR, &S::IFBUDPR});
  // IROUTPR depends on the packages of the grid and not on the header, so the same line is read
  // differently with and without SFR.
  if (current<GRIDDATA>().active(SFR)) take({&S::IROUTPR});
  if (s.chooses_acreage()) take({&S::IOPTPR});
  if (s.has_rights()) take({&S::IPRIORPR});
  if (has_blocks) line = read_record(unit, ANY_WIDTH);
  take_options(line, has_blocks, s);
  if (s.IMNWCLOSE) take_closure(unit, header);
  return header;
}

// --- When items are read ---

struct Item {
  // Padded to seven characters, since messages put the equals sign straight after it.
  const char* label;
  int FarmSettings::*flag;
  const char* text;
  // Accepted codes, both ends included. A greatest of 3 also tells check_item to offer the daily
  // series in its message.
  int least, greatest;
  Group group;
};
// IPFL starts at 2, so precipitation cannot be given once for the whole simulation. The last four
// texts are indented further because they are printed below other settings, not under the timing
// heading.
constexpr Item ITEMS[] = {
    {"IRTFL  ", &FarmSettings::IRTFL, "ROOT ZONE DEPTHS ............................ ", 1, 3,
     timing},
    {"ICUFL  ", &FarmSettings::ICUFL, "CONSUMPTIVE USE FLUX ........................ ", -1, 3,
     timing},
    {"IPFL   ", &FarmSettings::IPFL, "PRECIPITATION FLUX .......................... ", 2, 3,
     timing},
    {"IFTEFL ", &FarmSettings::IFTEFL, "FRACTIONS OF TRANS. & EVAP. OF CONSUMPTIVE USE", 1, 2,
     timing},
    {"IIESWFL", &FarmSettings::IIESWFL, "FRACTIONS OF IN-EFFICIENT LOSSES TO SW-RUNOFF ", 0, 2,
     timing},
    {"IEFFL  ", &FarmSettings::IEFFL, "ON-FARM EFFICIENCIES ........................ ", 1, 2,
     timing},
    {"IBEN   ", &FarmSettings::IBEN, "  CROP BENEFITS LIST ........................ ", 1, 2,
     policy},
    {"ICOST  ", &FarmSettings::ICOST, "  WATER COST COEFFICIENTS FOR EACH FARM ..... ", 1, 2,
     policy},
    {"ISRDFL ", &FarmSettings::ISRDFL, "  DIVERSION REACHES FOR SEMI-ROUTED DELIVERIES", 0, 2,
     surface_water},
    {"ISRRFL ", &FarmSettings::ISRRFL, "  REACHES RECEIVING SEMI-ROUTED RETURNFLOW .. ", 0, 2,
     surface_water},
};

/// 0 is only allowed where it is the least value: ICUFL has none.
void check_item(const Item& item, const Header& header) {
  const int flag = header.settings.*item.flag;
  // For ICUFL, 0 lies between -1 and 3 and would pass without the last test. For ISRDFL it passes,
  // as the range starts there.
  if (flag >= item.least && flag <= item.greatest && (flag != 0 || item.least == 0)) return;
  const std::string text(item.text), label(item.label);
  const bool may_be_daily = item.greatest == daily_series;
  std::string message = "INPUT-ERROR:\n " + text + (may_be_daily ? "" : " ") +
                        "MUST BE SPECIFIED FOR EACH STRESS PERIOD (" + label + "= 2),\n";
  if (may_be_daily)
    message += blanks(47) + "OR CALCULATED FOR EACH TIME STEP (" + label + "= 3)";
  else
    message += blanks(48) + "OR FOR EACH SIMULATION (" + label + "= 1)";
  if (item.least == 0) message += "\n" + blanks(48) + "OR MUST BE ZERO (" + label + "= 0)";
  header.refuse(item.group, message);
}

// Expects a flag that check_item has passed. Codes 0 and -1 print nothing here.
void print_item(int FarmSettings::*flag, const FarmSettings& settings) {
  for (const Item& item : ITEMS) {
    if (item.flag != flag) continue;
    switch (settings.*flag) {
      case read_once:
        // For ICUFL, 1 is no Timing: consumptive use and reference evapotranspiration are then
        // both given for each stress period. Without this case the echo would say that they are
        // read once.
        if (flag == &FarmSettings::ICUFL) {
          list_line("   ", item.text, " AND");
          list_line("   REFERENCE EVAPOTRANSPIRATION FLUX ........... ",
                    " SPECIFIED FOR EACH STRESS PERIOD");
        } else {
          list_line("   ", item.text, " SPECIFIED FOR THE ENTIRE SIMULATION");
        }
        break;
      case read_each_period:
        list_line("   ", item.text, " SPECIFIED FOR EACH STRESS PERIOD");
        break;
      case daily_series:
        list_line("   ", item.text, " CALCULATED AS AVERAGE FOR EACH TIME STEP FROM TIME SERIES");
        break;
      default:
        break;
    }
  }
}

// --- Checks and echoes, group by group ---

void print_heading(const char* heading) {
  list_line();
  list_line(" ", heading);
}

void tell_sizes(const FarmSettings& s) {
  print_heading("DIMENSIONS:");
  list_line("   MAXIMUM OF", integer(s.MXACTFW, 7), " FARM WELLS");
  list_line("   TOTAL OF  ", integer(s.NFARM, 7), " FARMS");
  list_line("   TOTAL OF  ", integer(s.NSOIL, 7), " SOIL-TYPES");
  list_line("   TOTAL OF  ", integer(s.NCROP, 7), " CROP-TYPES");
}

void tell_timing(const Header& header) {
  using S = FarmSettings;
  print_heading("WHEN TO READ SETTINGS:");
  // Takes all entries, also those that tell_policy, tell_deliveries and tell_returns print later.
  // Those functions can then count on these flags being in range.
  for (const Item& item : ITEMS) check_item(item, header);
  for (int S::*const flag : {&S::IRTFL, &S::ICUFL, &S::IPFL, &S::IFTEFL, &S::IIESWFL, &S::IEFFL})
    print_item(flag, header.settings);
}

// Streams are tested first, so a model without them gets that message and not the one about
// deliveries. Either a routed or a semi-routed delivery is enough for the second test.
void check_pool(const Header& header, bool has_streams) {
  const std::string message =
      "INPUT-ERROR: OPTION OF ACREAGE OPTIMIZATION (WITH WATER CONSERVATION POOL) CANNOT BE CHOSEN";
  header.refuse_if(
      !has_streams, policy,
      message +
          "\n              IF STREAMFLOW ROUTING PACKAGE IS NOT SPECIFIED IN NAME-FILE!"
          "\n              ==> SELECT IDEFFL=1, OR SPECIFY SFR PACKAGE IN NAME FILE!");
  header.refuse_if(
      header.settings.IRDFL == 0 && header.settings.ISRDFL == 0, policy,
      message +
          "\n              IF (SEMI-)ROUTED DELIVERIES FROM CANALS TO FARMS DO NOT EXIST!"
          "\n              ==> SELECT IDEFFL=1, OR SELECT IRDFL=0 OR ISRDFL=1,OR=2!");
}

void tell_policy(const Header& header, bool has_streams) {
  const FarmSettings& s = header.settings;
  print_heading("WATER POLICY SETTINGS:");
  header.refuse_if(s.IEFFBEH < 0 || s.IEFFBEH > 3, policy,
                   "INPUT ERROR: EFFICIENCY BEHAVIOR FLAG MUST BE 0,1,2, OR 3");
  // IEFFBEH of 0 or 1 gives EFFICIENCY here, 2 or 3 gives DELIVERY.
  if (s.IDEFFL == buy_from_outside)
    list_line("   EFFICIENCY BEHAVIOR: CONSERVATIVE BEHAVIOR: CONSTANT ",
              s.keeps_delivery() ? "DELIVERY" : "EFFICIENCY", " OVER A TIME STEP");
  if (s.IDEFFL == irrigate_less)
    list_line(
        "   EFFICIENCY BEHAVIOR: EFFICIENT BEHAVIOR: COMPOSITE FARM EFFICIENCY MAY CHANGE OVER A "
        "TIME STEP\n                        AS A RESPONSE TO REDUCED DELIVERY DURING DEFICIT "
        "IRRIGAITON (EFFICIENCY INCREASES)");
  print_setting(&FarmSettings::IEFFBEH, s.IEFFBEH);
  if (s.keeps_pool()) check_pool(header, has_streams);
  print_setting(&FarmSettings::IDEFFL, s.IDEFFL);
  if (s.chooses_acreage()) {
    print_item(&FarmSettings::IBEN, s);
    print_item(&FarmSettings::ICOST, s);
  }
  // With the floor of -1 from read_header this leaves the codes -1, 0 and 1. Stress period 7 is
  // echoed with code 1, and 7 is the number to insert.
  print_setting(&FarmSettings::INONIRRSP, std::min(s.INONIRRSP, 1), integer(s.INONIRRSP, 3));
}

void tell_crop_use(const Header& header) {
  const int ICROPCU = header.settings.ICROPCU;
  header.refuse_if(ICROPCU < 1 || ICROPCU > 4, crop_use,
                   "CROP CONSUMPTIVE USE FLAG MUST BE 1,2,3,OR 4!");
  // 1 and 3 give code 0, 2 and 4 give code 1. The code thus tells whether the roots are limited,
  // and not whether the soil takes the percolation.
  print_setting(&FarmSettings::ICROPCU, (ICROPCU - 1) % 2);
}

/// The message about a setting that needs streams.
std::string needs_streams(const std::string& what, const std::string& advice,
                          const std::string& package = "SFR1") {
  // The advice is put straight before SPECIFY, so it has to end in "OR " or be empty.
  const std::string margin = "\n" + blanks(14);
  return "INPUT-ERROR: " + what + margin + "CANNOT OCCUR IF " + package +
         " PACKAGE IS NOT SPECIFIED IN NAME FILE." + margin + "==> " + advice + "SPECIFY " +
         package + " PACKAGE IN NAME FILE!";
}

void tell_deliveries(const Header& header, bool has_streams) {
  const FarmSettings& s = header.settings;
  header.refuse_if(s.INONRDFL < 0 || s.INONRDFL > 1, surface_water,
                   "NON-ROUTED SW-DELIVERY FLAG MUST BE 0 OR 1!");
  header.refuse_if(s.MAXNRDTYP < 1, surface_water, "MAXNRDTYP MUST BE AT LEAST 1");
  print_setting(&FarmSettings::INONRDFL, s.INONRDFL, integer(s.MAXNRDTYP, 4));

  // Where non-routed deliveries exist they go first, and those from streams become second. Both
  // words have six characters, so the echo keeps its width.
  const std::string_view priority = s.INONRDFL == 0 ? "FIRST-" : "SECOND";
  header.refuse_if(s.ISRDFL > 0 && !has_streams, surface_water,
                   needs_streams("SEMI-ROUTED SURFACE-WATER DELIVERIES", "SELECT ISRDFL=0 OR "));
  // ISRDFL is 0, 1 or 2 by now. Only its presence counts for this code; print_item adds when it is
  // read.
  print_setting(&FarmSettings::ISRDFL, std::min(s.ISRDFL, 1), priority);
  print_item(&FarmSettings::ISRDFL, s);

  header.refuse_if(s.IRDFL < -1 || s.IRDFL > 1, surface_water, "IRDFL MUST BE -1, 0, OR 1!");
  header.refuse_if(s.IRDFL != 0 && !has_streams, surface_water,
                   needs_streams("FULLY ROUTED SURFACE-WATER DELIVERIES", "SELECT IRDFL=0, OR "));
  // Code 1 stands for routed deliveries alone, 2 for both kinds: IRDFL = -1 with ISRDFL = 2 gives
  // 2.
  print_setting(&FarmSettings::IRDFL, s.IRDFL == 0 ? 0 : s.ISRDFL == 0 ? 1 : 2, priority);
  if (s.IRDFL != 0)
    list_line("     FROM THE UPPERMOST REACH OF ", s.IRDFL == 1 ? "A DIVERSION" : "ANY STREAM",
              " SEGMENT LOCATED WITHIN EACH FARM");
}

void tell_returns(const Header& header, bool has_streams) {
  const FarmSettings& s = header.settings;
  header.refuse_if(s.ISRRFL > 0 && !has_streams, surface_water,
                   needs_streams("SEMI-ROUTED RUNOFF-RETURNFLOW", "SELECT ISRRFL=0 OR "));
  print_setting(&FarmSettings::ISRRFL, std::min(s.ISRRFL, 1));
  print_item(&FarmSettings::ISRRFL, s);

  // This check and the next tie IRRFL to the streams: with them it cannot be 0, without them it
  // must be. A 0 that reaches the echo therefore means that there are no streams.
  header.refuse_if(s.IRRFL == 0 && has_streams, surface_water,
                   "  NOT A VALID ENTRY IF SFR PACKAGE IS USED\n"
                   "   PLEASE ENTER IRRFL=-1 OR IRRFL=1");
  header.refuse_if(s.IRRFL != 0 && !has_streams, surface_water,
                   needs_streams("FULLY ROUTED RUNOFF-RETURNFLOW", "", "SFR"));
  header.refuse_if(s.IRRFL < -1 || s.IRRFL > 1, surface_water,
                   "ROUTED SW-DELIVERY FLAG MUST BE -1 OR 1!");
  print_setting(&FarmSettings::IRRFL, s.IRRFL == 0 ? 0 : s.ISRRFL == 0 ? 1 : 2);
  if (s.IRRFL != 0)
    list_line("     TO ALL REACHES OF ",
              s.IRRFL == 1 ? "NON-DIVERSION STREAM SEGMENTS" : "ANY STREAM SEGMENT",
              " LOCATED WITHIN EACH FARM");
}

void tell_allotment(const Header& header, bool has_streams) {
  const FarmSettings& s = header.settings;
  const std::string what = "SURFACE-WATER DELIVERY CONSTRAINTS";
  header.refuse_if(s.IALLOT > 0 && !has_streams, surface_water,
                   needs_streams(what, "SELECT IALLOT=0 OR "));
  header.refuse_if(s.IALLOT > 0 && s.IRDFL == 0 && s.ISRDFL == 0, surface_water,
                   "INPUT-ERROR: " + what +
                       "\n              CANNOT OCCUR IF (SEMI-)ROUTED DELIVERIES FROM CANALS TO "
                       "FARMSDO NOT EXIST."
                       "\n              ==> SELECT IALLOT=0 OR SELECT IRDFL=0 OR ISRDFL=1,OR=2!");
  // Values above 3 are echoed as 3. The type is given to min because an int and an Allotment would
  // not agree on one.
  print_setting(&FarmSettings::IALLOT, std::min<int>(s.IALLOT, rights),
                exponent_unscaled(s.PCLOSE, 11, 4));
}

/// Files on a unit of the modeller's are compact or full, as output control asks for.
void tell_outputs(const FarmSettings& s, bool has_streams) {
  using S = FarmSettings;
  const bool is_compact = current<BASDATA>().ICOMPACT == 2;
  const bool has_one_layer = current<GRIDDATA>().NLAYS == 1;
  // From own_unit upwards a code is a unit number: code_of_unit then picks the wording, and the
  // unit is passed on with the name of the setting. Lower codes are printed as they are.
  const auto tell = [](int S::*setting, const char* name, int code, int own_unit, int code_of_unit,
                       bool in_every_step = false) {
    print_setting(setting, code >= own_unit ? code_of_unit : code, integer(code, 3));
    if (code < own_unit) return;
    const std::string farms = "THE FARMS (" + std::string(name) + ")";
    if (in_every_step)
      binary_output(code, farms);
    else
      look_for_flow_file(code, farms);
  };
  print_heading("PRINT SETTINGS:");
  tell(&S::IFWELLPR, "IFWELLPR", std::max(s.IFWELLPR, -1), 2, is_compact ? 2 : 3);
  // The number of layers only matters for compact output: 4 with one layer, 6 with more.
  tell(&S::IFNRCHPR, "IFNRCHPR", std::max(s.IFNRCHPR, -1), 4,
       !is_compact     ? 5
       : has_one_layer ? 4
                       : 6);
  // The unit goes to binary_output only when output is full. Compact output leaves it to
  // look_for_flow_file, as the two settings above do in both cases.
  tell(&S::IFDSPR, "IFDSPR", s.IFDSPR, 2, is_compact ? 2 : 3, !is_compact);
  // Even and odd units have different wordings: unit 60 gives 5 + 1 = 6 in full output, unit 61
  // gives 3 in compact output.
  tell(&S::IFBUDPR, "IFBUDPR", s.IFBUDPR, 3, (is_compact ? 3 : 5) + (s.IFBUDPR % 2 == 0 ? 1 : 0),
       !is_compact);
  // Read only with streams, hence the same condition here. The two codes below are echoed as 0
  // when the header had no place for them.
  if (has_streams) print_setting(&S::IROUTPR, s.IROUTPR);
  print_setting(&S::IOPTPR, s.IOPTPR);
  print_setting(&S::IPRIORPR, s.IPRIORPR);
}

void tell_options(const FarmSettings& s) {
  if (s.ICBCOPT) print_heading("MEMORY IS ALLOCATED FOR CELL-BY-CELL BUDGET TERMS");
  if (!s.FWAUXNAME.empty()) list_line();
  for (const std::string& name : s.FWAUXNAME)
    list_line(" AUXILIARY FARM WELL PARAMETER: ", text(name, 16));
  if (!s.IPRNTFWL) print_heading("LISTS OF FARM WELL ATTRIBUTES WILL NOT BE PRINTED");
  if (s.IWELLFLD) print_heading("WELLFIELDS SUPPLY NON-ROUTED DELIVERIES TO FARMS");
  if (s.IRECOMPQ) print_heading("RECACULATE FLOWRATES AT END OF TIME-STEP LOOP");
  // What follows was only read by take_closure under this option.
  if (!s.IMNWCLOSE) return;
  print_heading("CRITERION FOR ACTUAL MNW PUMPING RATE TO CONVERGE");
  list_line("   TO ZOR PUMPING REQUIREMENT (QCLOSE) = ", exponent_unscaled(s.QCLOSE, 11, 5));
  // Kept as a fraction and shown in percent: 0.25 is printed as 25.0.
  list_line("   REDUCTION OF HEAD CHANGE CLOSURE CRITERION BY ", fixed(100 * s.HCLOSEPCT, 5, 1),
            " %");
  list_line("   REDUCTION OF RESIDUAL CHANGE CLOSURE CRITERION BY ", fixed(100 * s.RCLOSEPCT, 5, 1),
            " %");
}

void print_banner(int unit) {
  const std::time_t now = std::time(nullptr);
  // Date and time take 19 characters and a closing zero, so they fit.
  std::array<char, 32> date{};
  std::strftime(date.data(), date.size(), "%m/%d/%Y %H:%M:%S", std::localtime(&now));
  list_line();
  list_line();
  list_line(" ZOR2 -- FARM PROCESS, VERSION 2.X, ", date.data());
  list_line(" INPUT READ FROM UNIT", integer(unit, 3));
  list_line();
}

}  // namespace

FarmSettings read_farm_settings(int unit) {
  // Comes before any reading, so that the unit is in the listing even when a value is refused.
  print_banner(unit);
  const Header header = read_header(unit);
  // Refers into header, so the return at the end makes a copy before header is gone.
  const FarmSettings& settings = header.settings;
  const bool has_streams = current<GRIDDATA>().active(SFR);
  tell_sizes(settings);
  tell_timing(header);
  tell_policy(header, has_streams);
  tell_crop_use(header);
  print_heading("SURFACE-WATER SETTINGS (SUPPLY / RETURNFLOW / RIGHTS:");
  tell_deliveries(header, has_streams);
  tell_returns(header, has_streams);
  tell_allotment(header, has_streams);
  tell_outputs(settings, has_streams);
  tell_options(settings);
  return settings;
}
