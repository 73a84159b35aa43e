// Output control: what each time step prints and saves.

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "driver/gwf2bas7.hpp"
#include "utilities/file_types.hpp"
#include "utilities/format_text.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"
#include "utilities/words.hpp"

namespace {

// Longer format texts are cut to this width, and it is also the width of their column in the
// listing.
constexpr std::size_t FORMAT_WIDTH = 20;

using FourFlags = std::array<int, 4>;

[[noreturn]] void bad_record(const InputLine& line) {
  bad_input(line, "ERROR READING OUTPUT CONTROL INPUT DATA:");
}

// Takes the next word off the line and stops the run unless it is the given one.
void expect(InputLine& line, const char* word) {
  if (next_upper_word(line) != word) bad_record(line);
}

void list_formats_and_units(const BASDATA& bas) {
  list_line(" HEAD PRINT FORMAT CODE IS", integer(bas.IHEADFMT, 4),
            "    DRAWDOWN PRINT FORMAT CODE IS", integer(bas.IDDFMT, 4));
  list_line(" HEADS WILL BE SAVED ON UNIT ", integer(bas.IHEADUNIT, 4),
            "    DRAWDOWNS WILL BE SAVED ON UNIT ", integer(bas.IDDUNIT, 4));
}

// --- Records in words ---

/// What "PERIOD" announces: the time step that the records after it are for.
void read_time_step(InputLine& line, BASDATA& bas) {
  // Kept for the comparison below, as the two fields are overwritten next.
  const std::pair before(bas.IOCPERIOD, bas.IOCSTEP);
  bas.IOCPERIOD = next_integer(line);
  expect(line, "STEP");
  bas.IOCSTEP = next_integer(line);
  // Pairs compare by period first, then by step: step 1 of period 2 comes after step 10 of period
  // 1. Naming the same step twice counts as behind, too. The records are still read; catch_up
  // gives them to the next time step.
  if (std::pair(bas.IOCPERIOD, bas.IOCSTEP) <= before) {
    list_line();
    list_warning(" WARNING: OUTPUT CONTROL NAMES TIME STEP ", integer(bas.IOCSTEP),
                 " OF STRESS PERIOD ", integer(bas.IOCPERIOD), " BEHIND TIME STEP ",
                 integer(before.second), " OF STRESS PERIOD ", integer(before.first),
                 ": ITS OWN OUTPUT IS MISSING");
  }
  // The word is optional. It waits in IDDRESETNX until its time step comes, because the current
  // step may still need its own IDDRESET.
  bas.IDDRESETNX = next_upper_word(line) == "DDREFERENCE" ? 1 : 0;
  // Tells that a step has been announced whose records are still unread in the file.
  bas.OCPENDING = true;
}

/// The next record that is not blank; nothing at the end of the file.
std::optional<InputLine> next_filled_record(int unit) {
  auto line = read_record_if_any(unit);
  while (line && !more_words(*line)) line = read_record_if_any(unit);
  return line;
}

/// "FORMAT" text ["LABEL"] of saved arrays with values of this type.
template <class T>
void read_save_format(InputLine& line, std::string& format, int& label, const char* will_be,
                      const char* labeled) {
  // Cut first and checked afterwards, so that the text checked is the one that is kept.
  format = next_word(line).substr(0, FORMAT_WIDTH);
  const FormatText<T> checked(format, &line);  // refuses a text that could never write a value
  list_line(" ", will_be, " WILL BE SAVED WITH FORMAT: ", text(format, FORMAT_WIDTH));
  if (next_upper_word(line) != "LABEL") return;
  label = 1;
  list_line(" SAVED ", labeled, " WILL BE LABELED");
}

/// The options of heads and of drawdowns are alike.
void read_array_options(InputLine& line, int& print_code, int& unit, std::string& format,
                        int& label, const char* will_be, const char* labeled) {
  // Takes "PRINT FORMAT" code, "SAVE UNIT" unit or "SAVE FORMAT" text with an optional "LABEL". A
  // record sets just the variables it is about, so unit and format come from separate records in
  // either order.
  const std::string what = next_upper_word(line);
  if (what == "PRINT") {
    expect(line, "FORMAT");
    print_code = next_integer(line);
    return;
  }
  if (what != "SAVE") bad_record(line);
  const std::string how = next_upper_word(line);
  if (how == "UNIT")
    unit = next_integer(line);
  else if (how == "FORMAT")
    read_save_format<float>(line, format, label, will_be, labeled);
  else
    bad_record(line);
}

// Like read_array_options, but without PRINT, and the format is checked for integers.
void read_ibound_options(InputLine& line, BASDATA& bas) {
  expect(line, "SAVE");
  const std::string how = next_upper_word(line);
  if (how == "UNIT") {
    bas.IBNDUNIT = next_integer(line);
    list_line(" IBOUND WILL BE SAVED ON UNIT ", integer(bas.IBNDUNIT, 4));
  } else if (how == "FORMAT") {
    read_save_format<int>(line, bas.BNDSVFMT, bas.LABELBND, "IBOUND", "IBOUND");
  } else {
    bad_record(line);
  }
}

void read_compact_option(InputLine& line, BASDATA& bas) {
  expect(line, "BUDGET");
  // This value gets into ICBCFL at the time steps that save the budget.
  bas.ICOMPACT = 2;
  list_line(" COMPACT CELL-BY-CELL BUDGET FILES WILL BE WRITTEN");
  const std::string more = next_upper_word(line);
  if (more != "AUXILIARY" && more != "AUX") return;
  bas.IAUXSAVE = 1;
  list_line(" AUXILIARY DATA WILL BE SAVED IN CELL-BY-CELL BUDGET FILES");
}

/// Reads the options up to the first time step.
void read_options(std::optional<InputLine> line, BASDATA& bas) {
  list_line();
  list_line(" OUTPUT CONTROL IS SPECIFIED ONLY AT TIME STEPS FOR WHICH OUTPUT IS DESIRED");
  // The first record was read by SGWF2BAS7OCINIT to find out the form of the file, so it is
  // handled before another is fetched.
  for (; line; line = next_filled_record(line->unit)) {
    const std::string keyword = next_upper_word(*line);
    if (keyword == "HEAD") {
      read_array_options(*line, bas.IHEADFMT, bas.IHEADUNIT, bas.HEADSVFMT, bas.LABELHEAD, "HEADS",
                         "HEADS");
    } else if (keyword == "DRAWDOWN") {
      read_array_options(*line, bas.IDDFMT, bas.IDDUNIT, bas.DDSVFMT, bas.LABELDD, "DRAWDOWN",
                         "DRAWDOWN");
    } else if (keyword == "IBOUND") {
      read_ibound_options(*line, bas);
    } else if (keyword == "COMPACT") {
      read_compact_option(*line, bas);
    } else if (keyword == "PERIOD") {
      // The first PERIOD record ends the options. The records behind it stay unread until
      // SGWF2BAS7OCWORDS comes to that time step.
      read_time_step(*line, bas);
      list_formats_and_units(bas);
      return;
    } else {
      bad_record(*line);
    }
  }
}

/// Marks the layers that the record lists, or all when it lists none.
void mark_layers(InputLine& line, BASDATA& bas, OutputFlag flag, const std::string& label) {
  const int layers = int(bas.IOFLG.extent(1));
  std::vector<int> listed;
  // A missing number counts as 0, and the list ends at the first number that is no layer. With 3
  // layers, "1 3 5 2" marks layers 1 and 3, while a lone 0 lists none and so marks them all.
  for (int k = next_integer_if_any(line).value_or(0); k >= 1 && k <= layers;
       k = next_integer_if_any(line).value_or(0))
    listed.push_back(k);
  // One array to print or save is enough to set this for the whole step.
  bas.IHDDOUT = 1;
  if (listed.empty()) {
    for (int k = 1; k <= layers; ++k) bas.IOFLG(k, flag) = 1;
    list_line("    ", label, " FOR ALL LAYERS");
    return;
  }
  std::string row = "    " + label + " FOR LAYERS: ";
  for (std::size_t i = 0; i < listed.size(); ++i) {
    bas.IOFLG(listed[i], flag) = 1;
    // A row holds 15 layers; the sixteenth, at i = 15, starts the next one.
    if (i > 0 && i % 15 == 0) {
      list_line(row);
      row = " ";
    }
    row += integer(listed[i], 3);
  }
  list_line(row);
}

/// Arrays are saved on the unit that the options name.
void warn_about_missing_unit(const BASDATA& bas, const std::string& what) {
  // Called for HEAD, DRAWDOWN and IBOUND alone, so the last case is IBOUND. The flags in IOFLG
  // stay set; a unit of 0 or less just brings the warning.
  const int unit = what == "HEAD" ? bas.IHEADUNIT : what == "DRAWDOWN" ? bas.IDDUNIT : bas.IBNDUNIT;
  if (unit <= 0)
    list_warning(" WARNING: IT IS NOT SAVED, SINCE THE OPTIONS LACK \"", what, " SAVE UNIT\"");
}

void read_print_or_save(InputLine& line, BASDATA& bas, const std::string& keyword) {
  const bool print = keyword == "PRINT";
  const std::string what = next_upper_word(line);
  const std::string label = keyword + " " + what;
  if (what == "BUDGET") {
    // Printing is a plain switch, whereas saving hands on ICOMPACT, so that ICBCFL also carries
    // the kind of budget file.
    if (print)
      bas.IBUDPRINT = 1;
    else
      bas.ICBCFL = bas.ICOMPACT;
    list_line("    ", label);
  } else if (what == "HEAD") {
    mark_layers(line, bas, print ? print_head : save_head, label);
  } else if (what == "DRAWDOWN") {
    // IBOUND can be saved but not printed: "PRINT IBOUND" ends in bad_record.
    mark_layers(line, bas, print ? print_drawdown : save_drawdown, label);
  } else if (what == "IBOUND" && !print) {
    mark_layers(line, bas, save_ibound, label);
  } else {
    bad_record(line);
  }
  if (!print && what != "BUDGET") warn_about_missing_unit(bas, what);
}

/// Records for a step that has passed, or that its period does not have, apply now.
void catch_up(BASDATA& bas, int KSTEP, int KPERIOD) {
  const bool passed = bas.IOCPERIOD < KPERIOD || (bas.IOCPERIOD == KPERIOD && bas.IOCSTEP < KSTEP);
  if (!bas.OCPENDING || !passed) return;
  list_line();
  list_line(" OUTPUT CONTROL WAS SPECIFIED FOR A NONEXISTENT TIME STEP");
  list_line(" OR OUTPUT CONTROL DATA ARE NOT ENTERED IN ASCENDING ORDER");
  list_line(" OUTPUT CONTROL STRESS PERIOD ", integer(bas.IOCPERIOD, 4), "   TIME STEP ",
            integer(bas.IOCSTEP, 3));
  list_line(" MODEL STRESS PERIOD ", integer(KPERIOD, 4), "   TIME STEP ", integer(KSTEP, 3));
  list_line(" APPLYING THE SPECIFIED OUTPUT CONTROL TO THE CURRENT TIME STEP");
  // With the current step entered here, the caller finds its records wanted, and the next PERIOD
  // record is compared with the step that really took them.
  bas.IOCPERIOD = KPERIOD;
  bas.IOCSTEP = KSTEP;
}

/// A time step that its period does not have will not come.
void warn_about_missing_step(const GRIDDATA& grid, const BASDATA& bas, int KSTEP, int KPERIOD) {
  const int steps = grid.NSTEPS(KPERIOD);
  const bool never = KPERIOD == grid.NPER && bas.IOCPERIOD > grid.NPER;
  const bool not_here = bas.IOCPERIOD == KPERIOD && bas.IOCSTEP > steps;
  if (!bas.OCPENDING || KSTEP != steps || !(never || not_here)) return;
  list_line();
  list_warning(
      " WARNING: OUTPUT CONTROL ASKS FOR TIME STEP ", integer(bas.IOCSTEP), " OF STRESS PERIOD ",
      integer(bas.IOCPERIOD), ", WHICH THE MODEL DOES NOT HAVE: ",
      KPERIOD == grid.NPER ? "THAT OUTPUT IS MISSING" : "THAT OUTPUT COMES WITH THE NEXT STEP");
}

// Applies the pending records if they are for this step, and reads on to the next PERIOD record,
// which then becomes the pending one. catch_up has to come first, since it may move late records
// to this step.
void SGWF2BAS7OCWORDS(int unit, BASDATA& bas, int KSTEP, int KPERIOD) {
  catch_up(bas, KSTEP, KPERIOD);
  // Cleared at each step, so that nothing is left over from the last one where no records are
  // wanted.
  bas.IHDDOUT = bas.IBUDPRINT = bas.ICBCFL = 0;
  std::fill(bas.IOFLG.begin(), bas.IOFLG.end(), 0);
  const bool wanted = bas.OCPENDING && bas.IOCPERIOD == KPERIOD && bas.IOCSTEP == KSTEP;
  list_line();
  list_line(wanted ? " OUTPUT CONTROL FOR STRESS PERIOD " : " NO OUTPUT CONTROL FOR STRESS PERIOD ",
            integer(KPERIOD, 4), "   TIME STEP ", integer(KSTEP, 3));
  if (!wanted) return;
  // Taken over before the loop below, where the next PERIOD record overwrites IDDRESETNX for a
  // later step.
  bas.IDDRESET = bas.IDDRESETNX;
  if (bas.IDDRESET != 0)
    list_line(" Drawdown Reference will be reset at the end of this time step");
  // Stays false if the file ends before another PERIOD record; the steps after that get no output
  // control.
  bas.OCPENDING = false;
  while (auto line = next_filled_record(unit)) {
    const std::string keyword = next_upper_word(*line);
    if (keyword == "PERIOD") {
      read_time_step(*line, bas);
      return;
    }
    if (keyword != "PRINT" && keyword != "SAVE") bad_record(*line);
    read_print_or_save(*line, bas, keyword);
  }
}

// --- Records of numbers ---

FourFlags read_four(int unit, const GRIDDATA& grid) {
  FourFlags flags{};
  if (grid.IFREEFMT != 0) {
    FreeList(unit, "OUTPUT CONTROL FLAGS").read(flags.data(), 4);
  } else {
    const InputLine line = read_record(unit);
    for (int i = 0; i < 4; ++i) flags[std::size_t(i)] = integer_field(line, 10 * i + 1, 10);
  }
  return flags;
}

// The four numbers are the print formats of heads and drawdowns, then their units. The column
// counts in fixed format alone.
void read_numeric_header(InputLine& line, const GRIDDATA& grid, BASDATA& bas) {
  list_line();
  list_line(" OUTPUT CONTROL IS SPECIFIED EVERY TIME STEP");
  int column = 1;
  for (int* value : {&bas.IHEADFMT, &bas.IDDFMT, &bas.IHEADUNIT, &bas.IDDUNIT}) {
    *value = grid.IFREEFMT != 0 ? next_integer(line) : integer_field(line, column, 10);
    column += 10;
  }
  list_formats_and_units(bas);
}

// The numbers of a record are in the order of the first four flags: print head, print drawdown,
// save head, save drawdown. It has none for IBOUND, so that flag is cleared.
void set_layer(BASDATA& bas, int layer, const FourFlags& flags) {
  for (int i = 0; i < 4; ++i) bas.IOFLG(layer, i + 1) = flags[std::size_t(i)];
  bas.IOFLG(layer, save_ibound) = 0;
}

std::string four_fields(const FourFlags& flags, int first_width) {
  std::string row(integer(flags[0], first_width));
  row += integer(flags[1], 10);
  row += integer(flags[2], 8);
  row += integer(flags[3], 8);
  return row;
}

/// The records that follow a step's first one: none where the last flags stay, one for all layers
/// or for a cross section, or one for each layer.
std::vector<FourFlags> read_flags(int unit, const GRIDDATA& grid, int layer_code) {
  // With 3 layers, a code of -1 reads no record, 0 reads one and 1 reads three; in a cross
  // section, 1 reads one as well. A negative code comes before the other rules.
  const bool single = layer_code == 0 || grid.IXSECTION != 0;
  std::vector<FourFlags> flags(std::size_t(layer_code < 0 ? 0 : single ? 1 : grid.NLAYS));
  for (FourFlags& record : flags) record = read_four(unit, grid);
  return flags;
}

void set_all_layers(const FourFlags& flags, const GRIDDATA& grid, BASDATA& bas) {
  for (int k = 1; k <= grid.NLAYS; ++k) set_layer(bas, k, flags);
  list_line();
  list_line(" OUTPUT FLAGS FOR ALL LAYERS ARE THE SAME:");
  list_line("   HEAD    DRAWDOWN  HEAD  DRAWDOWN");
  list_line(" PRINTOUT  PRINTOUT  SAVE    SAVE");
  list_line(" ", dashes(34));
  list_line(" ", four_fields(flags, 5));
}

// Record number k is for layer k. A cross section has a single record, which sets layer 1.
void set_each_layer(const std::vector<FourFlags>& records, const GRIDDATA& grid, BASDATA& bas) {
  const bool section = grid.IXSECTION != 0;
  std::vector<std::string> rows;
  for (const FourFlags& flags : records) {
    const int k = int(rows.size()) + 1;
    set_layer(bas, k, flags);
    // Both rows are equally wide: the 12 of a cross section makes up for the 4 of the layer number
    // and the 8 after it.
    rows.push_back(section ? four_fields(flags, 12)
                           : std::string(integer(k, 4)) + four_fields(flags, 8));
  }
  list_line();
  list_line(section ? " OUTPUT FLAGS FOR CROSS SECTION:" : " OUTPUT FLAGS FOR EACH LAYER:");
  list_line("          HEAD    DRAWDOWN  HEAD  DRAWDOWN");
  list_line(section ? "      " : " LAYER", "  PRINTOUT  PRINTOUT  SAVE    SAVE");
  list_line(" ", dashes(41));
  for (const std::string& row : rows) list_line(" ", row);
}

// Reads the records of one step: the first holds the layer code and three flags for the whole
// step, and read_flags fetches those that the code calls for. Each step has its own first record,
// so none may be left out.
void read_numeric_step(int unit, const GRIDDATA& grid, BASDATA& bas) {
  const auto [layer_code, heads, budget, cell_by_cell] = read_four(unit, grid);
  bas.IHDDOUT = heads;
  bas.IBUDPRINT = budget;
  bas.ICBCFL = cell_by_cell != 0 ? bas.ICOMPACT : 0;
  list_line();
  list_line(" HEAD/DRAWDOWN PRINTOUT FLAG =", integer(heads, 2),
            "     TOTAL BUDGET PRINTOUT FLAG =", integer(budget, 2));
  list_line(" CELL-BY-CELL FLOW TERM FLAG =", integer(cell_by_cell, 2));
  const std::vector<FourFlags> flags = read_flags(unit, grid, layer_code);
  // IOFLG is left as the step before set it. A code of 0 has given exactly one record, so front()
  // is there.
  if (layer_code < 0)
    list_line(" REUSING PREVIOUS VALUES OF IOFLG");
  else if (layer_code == 0)
    set_all_layers(flags.front(), grid, bas);
  else
    set_each_layer(flags, grid, bas);
}

// --- A look ahead ---

/// What the run saves in any of its time steps.
struct Savings {
  bool heads = false, drawdowns = false, IBOUND = false, flows = false;
};

/// Numbers the time steps of the whole run. One that its period lacks belongs to the next period.
class StepNumbers {
 public:
  // Periods of 10 and 5 steps give first_ = 1, 1, 11, 16, 16. Period 0 and the one after the last
  // have no steps, which gives records outside the run a place before or behind it.
  explicit StepNumbers(const GRIDDATA& grid) {
    for (const int steps : grid.NSTEPS) first_.push_back(first_.back() + steps);
    first_.push_back(first_.back());
  }
  int last() const { return first_.back() - 1; }
  // With those periods, step 12 of period 1 is clamped to 11 and gets number 11, the first step of
  // period 2. Step 9 of period 2, like any step of period 5, gets 16, which is beyond last() = 15.
  int operator()(int KPERIOD, int KSTEP) const {
    const auto period = std::size_t(std::clamp(KPERIOD, 0, int(first_.size()) - 2));
    const int steps = first_[period + 1] - first_[period];
    return first_[period] + std::clamp(KSTEP, 1, steps + 1) - 1;
  }

 private:
  std::vector<int> first_ = {1, 1};  ///< step of each period, from period 0 on
};

/// Records wait for their time step; those that come too late belong to the next one.
Savings savings_in_words(int unit, const GRIDDATA& grid, const BASDATA& bas) {
  Savings savings;
  const StepNumbers number(grid);
  // Starts from the step that read_options has left pending, since its PERIOD record has already
  // been read.
  int step = number(bas.IOCPERIOD, bas.IOCSTEP);
  // Records numbered beyond the last step are never reached by the run, so they do not count.
  while (step <= number.last()) {
    auto line = next_filled_record(unit);
    if (!line) break;
    const std::string keyword = next_upper_word(*line);
    if (keyword == "PERIOD") {
      const int period = next_integer(*line);
      next_word(*line);  // "STEP"
      // Does what catch_up will do during the run: a record that names step 3 after step 5 counts
      // for step 6.
      step = std::max(step + 1, number(period, next_integer(*line)));
    } else if (keyword == "SAVE") {
      const std::string what = next_upper_word(*line);
      savings.heads |= what == "HEAD";
      savings.drawdowns |= what == "DRAWDOWN";
      savings.IBOUND |= what == "IBOUND";
      savings.flows |= what == "BUDGET";
    }
  }
  return savings;
}

// Goes through the records just as read_numeric_step will, one set for each time step of the run.
// IBOUND stays false, for these records cannot ask for it.
Savings savings_in_numbers(int unit, const GRIDDATA& grid) {
  Savings savings, marked;
  for (int left = StepNumbers(grid).last(); left > 0; --left) {
    const auto [layer_code, heads, budget, cell_by_cell] = read_four(unit, grid);
    // A negative code reuses the flags of the step before, so the marks must outlast it.
    if (layer_code >= 0) marked = {};
    for (const FourFlags& flags : read_flags(unit, grid, layer_code)) {
      marked.heads |= flags[save_head - 1] != 0;
      marked.drawdowns |= flags[save_drawdown - 1] != 0;
    }
    // The flags of the layers count only at steps whose first record turns on output of heads and
    // drawdowns.
    savings.heads |= heads != 0 && marked.heads;
    savings.drawdowns |= heads != 0 && marked.drawdowns;
    savings.flows |= cell_by_cell != 0;
  }
  return savings;
}

/// A file that results will go to must be there before the first time step, not hours later.
void look_for_files(int unit, const GRIDDATA& grid, BASDATA& bas) {
  // Looking ahead uses up the records. The place is kept and restored, so that the time steps can
  // read them again.
  const RecordPlace place = text_input(unit).next_place();
  const Savings savings = bas.OCFORM == OutputControl::words ? savings_in_words(unit, grid, bas)
                                                             : savings_in_numbers(unit, grid);
  text_input(unit).go_to(place);
  bas.saves_flows = savings.flows;
  const auto look = [&](bool is_saved, int save_unit, const std::string& format, const char* what) {
    // Without a unit the array is not saved, whatever the records ask for.
    if (!is_saved || save_unit <= 0) return;
    bas.saved_layers.emplace(save_unit, what);
    // An array without a format text is saved in binary, one with a format as text.
    if (format.empty())
      binary_output(save_unit, what);
    else
      text_output(save_unit, what);
  };
  look(savings.heads, bas.IHEADUNIT, bas.HEADSVFMT, "HEADS");
  look(savings.drawdowns, bas.IDDUNIT, bas.DDSVFMT, "DRAWDOWNS");
  look(savings.IBOUND, bas.IBNDUNIT, bas.BNDSVFMT, "IBOUND");
}

}  // namespace

// Settles the form of output control once before the time steps and reads what precedes the first
// of them. GWF2BAS7OCSTEP then depends on the form, the units and the place in the file that are
// left here.
void SGWF2BAS7OCINIT(const GRIDDATA& grid, BASDATA& bas) {
  bas.IOFLG.allocate(grid.NLAYS, 5);
  if (!grid.active(OC)) {
    list_line();
    list_line(" DEFAULT OUTPUT CONTROL");
    list_line(" THE FOLLOWING OUTPUT COMES AT THE END OF EACH STRESS PERIOD:");
    list_line(" TOTAL VOLUMETRIC BUDGET");
    list_line(blanks(11), "HEAD");
    // Marks the heads of all layers once; GWF2BAS7OCSTEP turns their output on at the last step of
    // a period. Nothing is saved by default, so there are no files to look for.
    for (int k = 1; k <= grid.NLAYS; ++k) bas.IOFLG(k, print_head) = 1;
    return;
  }
  InputLine line = USKIPCMT(grid.unit_of(OC));
  // The keyword is taken from a copy, because the functions below read the record again from its
  // start.
  InputLine ahead = line;
  const std::string keyword = next_upper_word(ahead);
  // A file in words must start with one of these. Any other start is taken for the header of
  // numbers.
  constexpr std::array keywords{"PERIOD", "HEAD", "DRAWDOWN", "COMPACT", "IBOUND"};
  if (std::find(keywords.begin(), keywords.end(), keyword) != keywords.end()) {
    bas.OCFORM = OutputControl::words;
    read_options(line, bas);
  } else {
    bas.OCFORM = OutputControl::numeric;
    read_numeric_header(line, grid, bas);
  }
  // Has to follow the options, as it needs their units and formats and, in words, the first
  // pending step.
  look_for_files(line.unit, grid, bas);
}

// Sets the output flags for one step. It must be called once for every step in order, as both
// forms read on in the file from where the last call stopped.
void GWF2BAS7OCSTEP(int KSTEP, int KPERIOD, bool converged, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BASDATA& bas = select<BASDATA>(GRIDNUM);
  // A step that did not converge is treated like the last of its period, so that its results can
  // be seen.
  const bool last_output = !converged || KSTEP == grid.NSTEPS(KPERIOD);
  switch (bas.OCFORM) {
    case OutputControl::none:
      bas.IHDDOUT = bas.IBUDPRINT = last_output ? 1 : 0;
      bas.ICBCFL = 0;
      break;
    case OutputControl::words:
      SGWF2BAS7OCWORDS(grid.unit_of(OC), bas, KSTEP, KPERIOD);
      warn_about_missing_step(grid, bas, KSTEP, KPERIOD);
      break;
    case OutputControl::numeric:
      read_numeric_step(grid.unit_of(OC), grid, bas);
      break;
  }
  // The budget is printed at the end of a period even if the records do not ask for it, so this
  // must come after they are read.
  if (last_output) bas.IBUDPRINT = 1;
  bas.IBUDENTRY = 1;
}
