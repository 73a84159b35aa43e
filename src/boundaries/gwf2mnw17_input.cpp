// The multi-node wells' input: the options at the start of the run, then each period's wells.

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <limits>
#include <utility>

#include "boundaries/gwf2mnw17.hpp"
#include "flow/flowdata.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/files.hpp"
#include "utilities/listing.hpp"
#include "utilities/numbers.hpp"
#include "utilities/warnings.hpp"

namespace {

constexpr int AUXILIARY_UNIT = 69;

// --- Lines, words and numbers ---

bool holds(std::string_view text, std::string_view word) {
  return text.find(word) != std::string_view::npos;
}

/// Standard error and the listing tell where the name stands, and why the file can't be read.
[[noreturn]] void stop_without_file(const InputLine& line, const std::string& name,
                                    const std::string& why) {
  put_line(CONSOLE);
  put_line(CONSOLE, "  ERROR opening auxillary input file");
  put_line(CONSOLE);
  put_line(CONSOLE, "   The file:  ", name.substr(0, 40), " does not exist");
  put_line(CONSOLE);
  bad_input(line, "CANNOT OPEN FILE \"", name, "\": ", why);
}

/// Goes on in the file that the line names behind its colon, up to two blanks.
void redirect(WellInput& input, const InputLine& line) {
  if (input.redirected) bad_input(line, "AN AUXILIARY FILE OF MULTI-NODE WELLS CANNOT REDIRECT");
  if (is_open(AUXILIARY_UNIT))
    bad_input(line, "AUXILIARY FILES OF MULTI-NODE WELLS NEED UNIT 69, WHICH THE NAME FILE USES");
  std::string_view text = line.text.substr(line.text.find(':') + 1);
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const std::string name(trimmed(text.substr(0, text.find("  "))));
  const std::string why =
      open_file(AUXILIARY_UNIT, name, {FileForm::text, FileStatus::old, FileAction::read});
  if (!why.empty()) stop_without_file(line, name, why);
  input.redirected = true;
}

/// Goes on in the package's own file.
void return_control(WellInput& input) {
  if (!input.redirected)
    bad_input(input.unit, "END OF FILE REACHED WHERE THE MULTI-NODE WELLS NEED MORE INPUT");
  close_file(AUXILIARY_UNIT);
  input.redirected = false;
}

/// The next line with data. Behind "!" and "<END>" there are only remarks.
WellLine next_line(WellInput& input) {
  if (input.kept) return *std::exchange(input.kept, std::nullopt);
  for (;;) {
    const int unit = input.redirected ? AUXILIARY_UNIT : input.unit;
    std::optional<InputLine> line = read_record_if_any(unit, ANY_WIDTH);
    if (!line) {
      return_control(input);
      continue;
    }
    if (line->text.substr(0, 1) == "#") continue;
    line->text = line->text.substr(0, line->text.find('!'));
    std::string capitals = UUPPER(line->text);
    if (holds(capitals, "REDIRECT") && holds(capitals, ":")) {
      redirect(input, *line);
    } else if (holds(capitals, "RETURN") && holds(capitals, "CONTROL")) {
      return_control(input);
    } else {
      capitals.resize(std::min(capitals.find("<END>"), capitals.size()));
      return {*line, std::move(capitals)};
    }
  }
}

/// Takes the word that starts in this column, in its own letters. No keyword is then found in it.
std::string take_word(WellLine& line, std::size_t start) {
  const std::size_t end = std::min(line.capitals.find_first_of(" \t", start), line.capitals.size());
  if (start >= end) return {};
  std::fill(line.capitals.begin() + std::ptrdiff_t(start),
            line.capitals.begin() + std::ptrdiff_t(end), ' ');
  return std::string(line.read.text.substr(start, end - start));
}

/// The first numbers on a text. Words among them are passed over.
struct Numbers {
  std::array<double, 6> values{};
  std::size_t found = 0;
  int words = 0;        ///< passed over
  std::size_t end = 0;  ///< the column behind the last number

  /// The value at this place, counted from 1.
  std::optional<double> at(std::size_t place) const {
    return place <= found ? std::optional<double>(values[place - 1]) : std::nullopt;
  }
};

Numbers find_numbers(std::string_view text, std::size_t wanted) {
  constexpr const char* SEPARATORS = " \t,:=";
  Numbers numbers;
  while (numbers.found < wanted) {
    const std::size_t start = text.find_first_not_of(SEPARATORS, numbers.end);
    if (start == std::string_view::npos) break;
    numbers.end = std::min(text.find_first_of(SEPARATORS, start), text.size());
    if (const auto value = to_double(text.substr(start, numbers.end - start)))
      numbers.values[numbers.found++] = *value;
    else
      ++numbers.words;
  }
  return numbers;
}

/// The numbers behind a keyword; none when the keyword is not there.
Numbers numbers_behind(std::string_view text, std::string_view keyword, std::size_t wanted) {
  const std::size_t at = text.find(keyword);
  return at == std::string_view::npos ? Numbers{}
                                      : find_numbers(text.substr(at + keyword.size()), wanted);
}

/// The nearest integer; numbers beyond all integers become the largest.
int nearest(double value) {
  constexpr double LARGEST = std::numeric_limits<int>::max();
  return int(std::lround(std::clamp(value, -LARGEST, LARGEST)));
}

// --- Options ---

void read_sizes(MNWDATA& mnw) {
  WellLine line = next_line(mnw.input);
  const std::size_t reference = std::min(line.capitals.find("REF"), line.capitals.size());
  mnw.MNWREFSP = nearest(find_numbers(line.capitals.substr(reference), 1).at(1).value_or(1));
  line.capitals.resize(reference);
  const Numbers numbers = find_numbers(line.capitals, 4);
  if (numbers.found == 0) bad_input(line.read, "THE LARGEST NUMBER OF MULTI-NODE WELLS IS MISSING");
  mnw.MXMNW = nearest(numbers.values[0]);
  mnw.IMNWCB = nearest(numbers.at(2).value_or(0));
  mnw.MNWNOPRT = nearest(numbers.at(3).value_or(0));
  mnw.MNWITMAX = nearest(numbers.at(4).value_or(9999));

  list_line(" MAXIMUM OF", integer(mnw.MXMNW, 15), " WELLS");
  if (mnw.IMNWCB > 0)
    list_line(" CELL-BY-CELL FLOWS WILL BE RECORDED ON UNIT", integer(mnw.IMNWCB, 3));
  if (mnw.IMNWCB < 0) list_line(" CELL-BY-CELL FLOWS WILL BE PRINTED WHEN ICBCFL NOT 0");
  look_for_flow_file(mnw.IMNWCB, "MNW1");
  list_line("  The heads at the beginning of SP:", integer(mnw.MNWREFSP, 4),
            " will be the default reference elevations.");
  list_line();
  list_line(" Flow rates will not be estimated after the", integer(mnw.MNWITMAX, 4),
            "th iteration");
}

void read_loss_exponent(MNWDATA& mnw) {
  const WellLine line = next_line(mnw.input);
  if (!holds(line.capitals, "LINEAR")) return;
  mnw.PLOSS = find_numbers(line.capitals.substr(line.capitals.find(':') + 1), 1).at(1).value_or(1);
  if (mnw.PLOSS > 3.6)
    bad_input(line.read, "Power term of", general(mnw.PLOSS, 12, 4), " exceeds maximum of 3.6");
}

void read_prefix(MNWDATA& mnw, const std::string& NAMEFILE) {
  constexpr std::string_view KEYWORD = "PREFIX:";
  WellLine line = next_line(mnw.input);
  const std::size_t at = line.capitals.find(KEYWORD);
  if (at == std::string::npos) {
    mnw.input.kept = line;
    return;
  }
  mnw.MNWPREFIX = take_word(line, at + KEYWORD.size());
  if (holds(UUPPER(mnw.MNWPREFIX), "FILEPREFIX"))
    mnw.MNWPREFIX = std::filesystem::path(NAMEFILE).replace_extension().string();
}

/// Results must not take the place of a file that the run needs.
void check_output_unit(const InputLine& line, const MNWDATA& mnw, const GRIDDATA& grid, int unit) {
  const auto& packages = grid.FILEUNITS;
  if (unit < 1 || unit == listing() || unit == grid.IBASUNIT || unit == OPENCLOSE_UNIT ||
      unit == AUXILIARY_UNIT || unit == mnw.rates_file.unit || unit == mnw.nodes_file.unit ||
      unit == mnw.wells_file.unit ||
      std::find(packages.begin(), packages.end(), unit) != packages.end())
    bad_input(line, "UNIT", integer(unit, 5), " CANNOT TAKE THIS FILE: IT IS IN USE");
}

/// Opens the result file when the line says which results it is for, and on which unit.
bool open_output_file(MNWDATA& mnw, const GRIDDATA& grid, const WellLine& line,
                      const std::string& name) {
  for (const auto& [kind, file] :
       {std::pair("WEL1", &mnw.rates_file), std::pair("BYNODE", &mnw.nodes_file),
        std::pair("QSUM", &mnw.wells_file)}) {
    const Numbers numbers = numbers_behind(line.capitals, kind, 1);
    if (numbers.found == 0) continue;
    const int unit = std::abs(nearest(numbers.values[0]));
    check_output_unit(line.read, mnw, grid, unit);
    const std::string before = file_name(unit);
    const bool taken = !before.empty() && !(identity_of(before) == identity_of(name));
    close_file(unit);
    const std::string why = open_file(unit, name, {FileForm::text, FileStatus::replace});
    if (!why.empty()) bad_input(line.read, "THE RESULT FILE CANNOT BE OPENED: ", why);
    *file = {unit, holds(line.capitals, "ALLTIME")};
    list_line();
    list_line(" A ", text(kind, 6), " data input file will be written to ", name, " on unit ",
              integer(unit, 4));
    if (taken) {
      list_line();
      list_warning(" WARNING: ", name, " TAKES UNIT", integer(unit, 5), " FROM ", before,
                   ", WITH ALL THAT WAS TO STAND THERE");
    }
    return true;
  }
  return false;
}

/// Whether the next line names a result file.
bool read_output_file(MNWDATA& mnw, const GRIDDATA& grid) {
  constexpr std::string_view KEYWORD = "FILE:";
  WellLine line = next_line(mnw.input);
  const std::size_t at = line.capitals.find(KEYWORD);
  if (at == std::string::npos) {
    mnw.input.kept = line;
    return false;
  }
  std::string whole_line = line.capitals;
  const std::string name = take_word(line, at + KEYWORD.size());
  if (open_output_file(mnw, grid, line, name)) return true;
  // Without a word beside it, the name itself may tell the kind of results.
  line.capitals = std::move(whole_line);
  open_output_file(mnw, grid, line, name);
  return true;
}

// --- The wells of a period ---

/// Heads of dry and no-flow cells are no elevations: there the starting head is the reference. They
/// still count as the largest head, up to which the input may name references of its own.
void renew_reference_heads(MNWDATA& mnw, const GRIDDATA& grid, const BASDATA& bas, int KPERIOD) {
  mnw.HREFMAX = 0;
  for (std::ptrdiff_t n = 0; n < grid.HNEW.size(); ++n) {
    const double head = KPERIOD == 1 ? grid.HNEW.data()[n] : grid.HPREV.data()[n];
    const bool known = float(head) != bas.HDRYCELL && float(head) != bas.HNOFLO;
    mnw.MNWREFHD.data()[n] = known ? head : double(grid.STRT.data()[n]);
    mnw.HREFMAX = std::max(mnw.HREFMAX, std::fabs(head));
  }
}

/// Parts of the desired rate at which a well stops and starts.
struct CutOffs {
  double off = 1E-25, on = 1E-25;
};

/// Cut-offs are rates ("QCUT") or percentages. "DEFAULT" keeps them for the following records.
CutOffs read_cut_offs(std::string_view text, double rate, CutOffs& usual) {
  for (const std::string_view keyword : {"QCUT", "%CUT"}) {
    const Numbers numbers = numbers_behind(text, keyword, 2);
    const double whole = keyword == "QCUT" ? rate : 100;
    if (numbers.found == 0 || whole == 0) continue;
    const CutOffs cut_offs{numbers.values[0] / whole,
                           numbers.at(2).value_or(numbers.values[0]) / whole};
    if (holds(text.substr(text.find(keyword)), "DEFAULT")) usual = cut_offs;
    return cut_offs;
  }
  return usual;
}

/// What one record says.
struct WellRecord {
  InputLine line;
  Cell cell{};
  WellNode node{};
  CutOffs cut_offs;
  std::string site;
  std::optional<double> limit, reference;
  bool drawdown = false;   ///< the limit is one
  bool continues = false;  ///< the well of the record before
  bool ends_run = false;   ///< of cells that the record before began
};

/// Reads layer, row, column and rate, as words or in fixed columns, and returns the column behind.
std::size_t read_cell_and_rate(const WellLine& line, WellRecord& record) {
  const Numbers numbers = find_numbers(line.capitals, 4);
  const bool free = numbers.found == 4 && numbers.words == 0;
  const auto& v = numbers.values;
  record.cell = free ? Cell{nearest(v[0]), nearest(v[1]), nearest(v[2])}
                     : Cell{integer_field(line.read, 1, 10), integer_field(line.read, 11, 10),
                            integer_field(line.read, 21, 10)};
  record.node.rate = free ? v[3] : double(real_field(line.read, 31, 10));
  if (std::min({record.cell.layer, record.cell.row, record.cell.column}) < 1)
    bad_input(line.read, "A WELL NEEDS A LAYER, ROW AND COLUMN OF 1 OR MORE, AND A RATE");
  return std::min(free ? numbers.end : 40, line.capitals.size());
}

WellRecord read_well_record(MNWDATA& mnw, CutOffs& usual) {
  WellLine line = next_line(mnw.input);
  WellRecord record;
  record.line = line.read;
  if (const std::size_t at = line.capitals.find("SITE"); at != std::string::npos)
    record.site = take_word(line, at + 5).substr(0, 32);
  std::string_view rest = line.capitals;
  rest.remove_prefix(read_cell_and_rate(line, record));
  rest = rest.substr(0, rest.find("ZONE"));

  WellNode& node = record.node;
  record.cut_offs = read_cut_offs(line.capitals, node.rate, usual);
  if (mnw.PLOSS > 1.001) node.loss = numbers_behind(line.capitals, "CP:", 1).at(1).value_or(0);
  // The numbers of these keywords are none of the six that may stand before them.
  std::string_view places = rest;
  for (const char* keyword : {"QCUT", "%CUT", "CP:"})
    places = places.substr(0, places.find(keyword));
  const Numbers numbers = find_numbers(places, 6);
  node.quality = numbers.at(1).value_or(-1);
  node.radius = numbers.at(2).value_or(0);
  node.skin = numbers.at(3).value_or(0);
  record.limit = numbers.at(4);
  record.reference = numbers.at(5);
  if (std::fabs(record.reference.value_or(0)) > mnw.HREFMAX) record.reference.reset();
  node.group = nearest(numbers.at(6).value_or(mnw.NMNWNODE + 1));
  record.drawdown = holds(line.capitals, "DD");
  record.ends_run = node.radius != 0 && holds(rest, "MULTI");
  record.continues = node.radius != 0 && holds(rest, "MN");
  return record;
}

/// The well whose records are being read. Its first record says what holds for the whole well.
/// Nodes that are left out do not break it off.
struct OpenWell {
  MultiNodeWell well;
  std::optional<double> limit, reference;
  bool drawdown = false;
  Cell cell{};      ///< of the last record
  WellNode node{};  ///< of the last record
};

OpenWell start_well(const WellRecord& record) {
  OpenWell open{{}, record.limit, record.reference, record.drawdown, record.cell, record.node};
  open.well.switch_off = record.cut_offs.off;
  open.well.switch_on = record.cut_offs.on;
  return open;
}

/// Takes back the last well of the table, which the first record of a period continues.
OpenWell reopen_last_well(MNWDATA& mnw, const GRIDDATA& grid, const WellRecord& record) {
  if (mnw.wells.empty()) bad_input(record.line, "THERE IS NO WELL THAT THIS RECORD CAN CONTINUE");
  const MultiNodeWell well = mnw.wells.back();
  mnw.wells.pop_back();
  const WellNode& node = mnw.MNWTAB(well.last);
  return {well, well.limit, well.reference, false, grid.cell_at(node.cell), node};
}

void add_node(MNWDATA& mnw, OpenWell& open, int cell, const WellNode& node) {
  if (++mnw.NMNWNODE > mnw.MXMNW) return;  // only counted, for the message
  if (open.well.first == 0) open.well.first = mnw.NMNWNODE;
  open.well.last = mnw.NMNWNODE;
  WellNode& row = mnw.MNWTAB(mnw.NMNWNODE) = node;
  row.cell = cell;
  row.well = int(mnw.wells.size()) + 1;
  row.given = {0, row.rate};
}

bool inside(const GRIDDATA& grid, const Cell& cell) {
  return cell.layer <= grid.NLAYS && cell.row <= grid.NROWS && cell.column <= grid.NCOLS;
}

/// Adds the cells from the last record's cell to this record's, which may be left out. They are
/// like the last record's node, without its rate.
void add_run(MNWDATA& mnw, OpenWell& open, const GRIDDATA& grid, const WellRecord& record,
             bool with_end) {
  const Cell &from = open.cell, &to = record.cell;
  const int layers = to.layer - from.layer, rows = to.row - from.row;
  const int columns = to.column - from.column, steps = std::abs(layers + rows + columns);
  if ((layers != 0) + (rows != 0) + (columns != 0) > 1)
    bad_input(record.line, "A \"MULTI\" CELL MUST LIE IN LINE WITH THE CELL OF THE RECORD BEFORE");
  WellNode node = open.node;
  node.rate = 0;
  for (int i = 1; i <= steps; ++i) {
    const Cell cell{from.layer + layers / steps * i, from.row + rows / steps * i,
                    from.column + columns / steps * i};
    if (inside(grid, cell) && (i < steps || with_end))
      add_node(mnw, open, grid.cell_number(cell), node);
  }
}

/// Puts the well into the table, unless all its nodes were left out.
void close_well(MNWDATA& mnw, OpenWell& open) {
  MultiNodeWell& well = open.well;
  if (well.first == 0) return;
  const double sign = well.recorded > 0 ? 1 : -1;
  well.reference = open.reference.value_or(mnw.MNWREFHD.flat()(mnw.MNWTAB(well.first).cell));
  well.limit = open.limit.value_or(MultiNodeWell::NO_LIMIT);
  if (open.drawdown && open.limit) well.limit = well.reference + sign * *open.limit;
  well.ask_for(well.recorded);
  mnw.wells.push_back(well);
}

struct Rejected {
  int wells = 0;
  double rate = 0;
  OddLines records;
};

/// Reads the records of a period. Those outside the grid or in no-flow cells are left out.
Rejected read_wells(MNWDATA& mnw, const GRIDDATA& grid, const BASDATA& bas, int records) {
  Rejected rejected;
  CutOffs usual;
  std::optional<OpenWell> open;
  OddLines odd;
  for (int i = 0; i < records; ++i) {
    const WellRecord record = read_well_record(mnw, usual);
    odd.note_comma(record.line);
    const Cell& cell = record.cell;
    const bool accepted = inside(grid, cell) && may_have_node(grid, bas, grid.cell_number(cell));
    if (!record.continues && !record.ends_run) {
      if (open) close_well(mnw, *open);
      open = start_well(record);
    } else if (!open) {
      open = reopen_last_well(mnw, grid, record);
    }

    if (record.ends_run) {
      add_run(mnw, *open, grid, record, accepted);
    } else {
      if (accepted) add_node(mnw, *open, grid.cell_number(cell), record.node);
      open->node = record.node;
    }
    open->cell = cell;
    if (!record.site.empty()) open->well.site = record.site;
    if (accepted) {
      open->well.recorded += record.node.rate;
    } else {
      ++rejected.wells;
      rejected.rate += record.node.rate;
      rejected.records.note(record.line,
                            "THIS RECORD LIES IN NO ACTIVE CELL AND IS LEFT OUT, WITH ITS RATE");
    }
  }
  if (open) close_well(mnw, *open);
  odd.warn();
  return rejected;
}

/// The rate that a row is listed with. Wells that go on from the last period, up to the row `kept`,
/// show all that they took in their last row.
double listed_rate(const MNWDATA& mnw, int row, int kept) {
  if (row > kept) return mnw.MNWTAB(row).rate;
  const MultiNodeWell& well = mnw.well(mnw.MNWTAB(row).well);
  if (row < std::min(well.last, kept)) return 0;
  double sum = 0;
  for (int i = well.first; i <= row; ++i) sum += mnw.MNWTAB(i).rate;
  return sum;
}

void print_wells(const MNWDATA& mnw, const GRIDDATA& grid, int kept) {
  list_line();
  list_line(blanks(10), integer(mnw.NMNWNODE, 5), " MNW WELLS");
  list_line("    No.   Lay   Row   Col    Stress   QW param      Rw       Skin    WL Limit    ",
            "WL Refer   NonLinear Cp  QW Group  Cell-To-Well  Min-Qoff  Min-Qon  Site Identifier");
  for (int row = 1; row <= mnw.NMNWNODE; ++row) {
    const WellNode& node = mnw.MNWTAB(row);
    const MultiNodeWell& well = mnw.well(node.well);
    const Cell cell = grid.cell_at(node.cell);
    const auto value = [](double x) { return general_unscaled(x, 11, 4); };
    list_line(" ", integer(row, 6), integer(cell.layer, 6), integer(cell.row, 6),
              integer(cell.column, 6), value(listed_rate(mnw, row, kept)), value(node.quality),
              value(node.radius), value(node.skin), value(well.limit), value(well.reference),
              general_unscaled(node.loss, 13, 6), integer(node.group, 10),
              general_unscaled(node.conductance, 13, 6), fixed(100 * well.switch_off, 10, 3),
              fixed(100 * well.switch_on, 10, 3), "  ", well.site);
  }
}

}  // namespace

bool may_have_node(const GRIDDATA& grid, const BASDATA& bas, int cell) {
  return grid.IBOUND.flat()(cell) != 0 || has_run_dry(grid, bas, cell);
}

void GWF2MNW17AR(const std::string& NAMEFILE, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  if (flow_data() == nullptr) stop_run("MULTI-NODE WELLS NEED A FLOW PACKAGE");
  MNWDATA& mnw = create<MNWDATA>(GRIDNUM);
  mnw.input.unit = grid.unit_of(MNW1);
  list_line();
  list_line(" MNW7 -- MULTI-NODE WELL PACKAGE, VERSION 7, 11/07/2005.");
  list_line("    INPUT READ FROM UNIT", integer(mnw.input.unit, 4));
  read_sizes(mnw);
  read_loss_exponent(mnw);
  read_prefix(mnw, NAMEFILE);
  while (read_output_file(mnw, grid)) continue;
  start_result_files(mnw);
  mnw.MNWTAB.allocate(mnw.MXMNW);
  mnw.MNWREFHD.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
}

void GWF2MNW17RP(int KPERIOD, int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BASDATA& bas = select<BASDATA>(GRIDNUM);
  if (KPERIOD == 1 || KPERIOD <= mnw.MNWREFSP) renew_reference_heads(mnw, grid, bas, KPERIOD);
  const WellLine line = next_line(mnw.input);
  const Numbers ITMP = find_numbers(line.capitals, 1);
  if (ITMP.found == 0) bad_input(line.read, "THE NUMBER OF MULTI-NODE WELL RECORDS IS MISSING");
  // Farms that asked for more may be gone.
  for (MultiNodeWell& well : mnw.wells)
    if (well.period_desired != well.recorded) well.ask_for(well.recorded);
  if (ITMP.values[0] < 0) {
    UMSGLINE("REUSING MNW7  FROM LAST STRESS PERIOD", "", listing());
    return;
  }
  if (!holds(line.capitals, "ADD")) {
    mnw.NMNWNODE = 0;
    mnw.wells.clear();
  }
  const int kept = mnw.NMNWNODE;
  const Rejected rejected = read_wells(mnw, grid, bas, nearest(ITMP.values[0]));
  if (rejected.wells > 0) {
    list_line();
    list_line(blanks(5), integer(rejected.wells, 5), " wells were outside of the model domain.");
    list_line();
    list_line(" ", text("The rejected pumpage totaled: ", 34),
              general_unscaled(rejected.rate, 14, 5));
  }
  rejected.records.warn();
  if (mnw.NMNWNODE > mnw.MXMNW)
    bad_input(mnw.input.unit, "nwell2(", integer(mnw.NMNWNODE, 4), ") IS GREATER THAN mxwel2(",
              integer(mnw.MXMNW, 4), ")");
  for (const MultiNodeWell& well : mnw.wells) update_conductances(mnw, grid, well);
  if (mnw.MNWNOPRT != 0)
    list_line(" WELLS WILL NOT BE PRINTED");
  else
    print_wells(mnw, grid, kept);
  if (bas.TOTTIME == 0) list_sites(mnw, bas);
}
