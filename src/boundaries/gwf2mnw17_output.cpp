// What multi-node wells report: the budget, listings, the result files that the input asked for,
// and a time series for each site.

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <unordered_map>

#include "boundaries/gwf2mnw17.hpp"
#include "utilities/files.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"
#include "utilities/missing_water.hpp"

namespace {

// Closes the node and well result files; GWF2MNW17END writes it, and the rates file goes without.
constexpr std::string_view END_OF_FILE = "EndOfFile__EndOfFile__EndOfFile_";

Field number(double value) { return general_unscaled(value, 15, 8); }
Field listed_number(double value) { return general_unscaled(value, 13, 6); }

/// At least this many digits, with leading zeros.
std::string zero_filled(int value, std::size_t width) {
  // The min keeps the unsigned difference from wrapping when the number is longer than the width:
  // with width 5, 42 becomes 00042 and 123456 stays whole.
  const std::string digits = std::to_string(value);
  return std::string(width - std::min(width, digits.size()), '0') + digits;
}

std::string rows_of(const MultiNodeWell& well) {
  return zero_filled(well.first, 5) + "-" + zero_filled(well.last, 5);
}

// A well with one node has first equal to last. It is left out of the well listing and the wells
// file, and its series has fewer columns.
bool has_several_nodes(const MultiNodeWell& well) { return well.first < well.last; }

// --- Sums and averages ---

/// Water that is withdrawn, and its load of the substance that the quality values measure.
struct Withdrawal {
  // Withdrawal rates are negative, so the load is negative too and their quotient comes out
  // positive.
  double rate = 0, load = 0;
  void add(const WellNode& node) {
    // A negative quality means that the node has none. Injected water must not dilute the average
    // either.
    if (node.quality < 0 || node.rate > 0) return;
    rate += node.rate;
    load += node.rate * node.quality;
  }
  // Squaring drops the sign, so a total within about 3E-13 of 0 isn't divided by. Rates of -30 and
  // -10 with qualities 10 and 50 give -800 / -40 = 20.
  double quality(double otherwise) const { return rate * rate > 1E-25 ? load / rate : otherwise; }
};

/// Gives every node with a quality the average of what its group withdraws.
void average_quality(MNWDATA& mnw) {
  // A first pass gathers the groups over the nodes of all wells, a second hands out the averages.
  // A group that just injects gets no entry.
  std::unordered_map<int, Withdrawal> groups;
  for (const WellNode& node : mnw.nodes())
    if (node.quality >= 0 && node.rate <= 0) groups[node.group].add(node);
  for (WellNode& node : mnw.nodes()) {
    const auto group = groups.find(node.group);
    // An injecting node with a quality also gets its group's average. The average is 0 if the
    // group's withdrawal is about nothing, and -1 marks a node without quality or group entry.
    const bool known = node.quality >= 0 && group != groups.end();
    node.quality_average = known ? group->second.quality(0) : -1;
  }
}

struct WellSums {
  double withdrawn = 0;  ///< negative
  double injected = 0;
  double rate = 0;
  double quality = 0;
};

WellSums sums_of(const MNWDATA& mnw, const MultiNodeWell& well) {
  WellSums sums;
  Withdrawal withdrawal;
  for (const WellNode& node : mnw.nodes_of(well)) {
    (node.rate > 0 ? sums.injected : sums.withdrawn) += node.rate;
    sums.rate += node.rate;
    withdrawal.add(node);
  }
  // A well that withdraws next to nothing shows the quality of its last node instead of an
  // average.
  sums.quality = withdrawal.quality(mnw.MNWTAB(well.last).quality);
  return sums;
}

// --- The listing ---

void list_nodes(const MNWDATA& mnw, const GRIDDATA& grid, const BASDATA& bas, int KSTEP,
                int KPERIOD) {
  list_line();
  list_line("              MNW PERIOD =", integer(KPERIOD, 5), "  STEP =", integer(KSTEP, 5));
  list_line(
      "  Entry LAY ROW COL         Q      H-Well       H-Cell       DD           QW-Avg      ",
      "s-LINEAR   s-NonLINEAR");
  for (int row = 1; row <= mnw.NMNWNODE; ++row) {
    const WellNode& node = mnw.MNWTAB(row);
    // Skipped nodes still count in row, so the entry numbers listed stay those of MNWTAB and may
    // have gaps.
    if (!may_have_node(grid, bas, node.cell)) continue;
    const MultiNodeWell& well = mnw.well(node.well);
    const Cell cell = grid.cell_at(node.cell);
    const double head = grid.HNEW.flat()(node.cell), loss = head - well.level;
    // The nonlinear part is node.loss times |rate| to the power PLOSS, with the sign of the whole
    // loss; the rest is listed as linear. With head 50, level 47, node.loss 0.0001, rate -100 and
    // PLOSS 2, the loss of 3 splits into 1 and 2. Without fabs a fractional power of a negative
    // rate would be NaN.
    const double nonlinear =
        std::copysign(node.loss * std::pow(std::fabs(node.rate), mnw.PLOSS), loss);
    list_line(integer(row, 7), integer(cell.layer, 4), integer(cell.row, 4),
              integer(cell.column, 4), listed_number(node.rate), listed_number(well.level),
              listed_number(head), listed_number(well.level - well.reference),
              listed_number(node.quality_average), listed_number(loss - nonlinear),
              listed_number(nonlinear));
  }
}

void list_wells(const MNWDATA& mnw) {
  // Without this a heading would stand above an empty table.
  if (std::none_of(mnw.wells.begin(), mnw.wells.end(), has_several_nodes)) return;
  list_line();
  list_line("      Multi-Node Rates & Average QW");
  list_line(
      " Site Identifier      ENTRY: Begin - End  Q-Total       H-Well       DD           QW-Avg");
  for (const MultiNodeWell& well : mnw.wells) {
    if (!has_several_nodes(well)) continue;
    const WellSums sums = sums_of(mnw, well);
    list_line(text(well.site, 26), " ", integer(well.first, 6), integer(well.last, 6),
              listed_number(sums.rate), listed_number(well.level),
              listed_number(well.level - well.reference), listed_number(sums.quality));
  }
  list_line(" ");
}

// --- Result files ---

/// The rates in the form of the well package's input.
void write_rates(const MNWDATA& mnw, const GRIDDATA& grid, const BASDATA& bas) {
  const int unit = mnw.rates_file.unit;
  const View1<const WellNode> nodes = mnw.nodes();
  // The count goes ahead of the rows, so it must use the same condition as the loop that writes
  // them.
  const auto count = std::count_if(nodes.begin(), nodes.end(), [&](const WellNode& node) {
    return may_have_node(grid, bas, node.cell);
  });
  put_line(unit, integer(count, 10));
  for (const WellNode& node : nodes) {
    if (!may_have_node(grid, bas, node.cell)) continue;
    const MultiNodeWell& well = mnw.well(node.well);
    const Cell cell = grid.cell_at(node.cell);
    const auto value = [](double x) { return general_unscaled(x, 11, 4); };
    // Nodes are compared by address. The desired rate belongs to the whole well, so it goes on its
    // last row and the others show 0; otherwise a sum over the rows would count it repeatedly.
    const bool last = &node == &mnw.MNWTAB(well.last);
    // The rate ends in column 40, where readers of fixed columns stop.
    put_line(unit, integer(cell.layer, 9), integer(cell.row, 10), integer(cell.column, 10), " ",
             exponent(node.rate, 10, 3), "  ", integer(0, 10), "  ", value(last ? well.desired : 0),
             value(well.level), value(grid.HNEW.flat()(node.cell)),
             value(well.level - well.reference), value(well.reference),
             value(node.quality_average));
  }
}

void write_nodes(const MNWDATA& mnw, const GRIDDATA& grid, const BASDATA& bas) {
  for (int row = 1; row <= mnw.NMNWNODE; ++row) {
    const WellNode& node = mnw.MNWTAB(row);
    if (!may_have_node(grid, bas, node.cell)) continue;
    const MultiNodeWell& well = mnw.well(node.well);
    put_line(mnw.nodes_file.unit, text(well.site, 32), " ", integer(row, 8), integer(node.cell, 8),
             number(float(bas.TOTTIME)), number(node.rate), number(well.level),
             number(grid.HNEW.flat()(node.cell)), number(node.quality_average));
  }
}

void write_wells(const MNWDATA& mnw, const BASDATA& bas) {
  for (const MultiNodeWell& well : mnw.wells) {
    if (!has_several_nodes(well)) continue;
    const WellSums sums = sums_of(mnw, well);
    // The headings look from inside the well: water withdrawn from the cells stands under Qin,
    // injected water under Qout.
    put_line(mnw.wells_file.unit, text(well.site, 32), " ", rows_of(well),
             number(float(bas.TOTTIME)), number(sums.withdrawn), number(sums.injected),
             number(sums.rate), number(well.level), number(sums.quality));
  }
}

// --- Time series of the sites ---

bool has_series(const MultiNodeWell& well) { return well.site.rfind("NO-PRINT", 0) != 0; }

// The columns must keep the order in which series_line adds its values: four for a single node,
// otherwise six and one for each node.
std::string series_heading(const MNWDATA& mnw, const MultiNodeWell& well) {
  std::string heading = "TIME\tDischarge\tH-Well\tConcentration";
  if (has_several_nodes(well)) {
    heading += "\tNet-Inflow\tNet-Outflow";
    for (const WellNode& node : mnw.nodes_of(well)) heading += "\tNode" + zero_filled(node.cell, 7);
  }
  return heading;
}

/// Before the run has begun all values are 0.
std::string series_line(const MNWDATA& mnw, const MultiNodeWell& well, const BASDATA& bas) {
  const WellSums sums = sums_of(mnw, well);
  std::vector<double> values = {double(float(bas.TOTTIME)), sums.rate, well.level};
  if (has_several_nodes(well)) {
    values.insert(values.end(), {sums.quality, sums.withdrawn, sums.injected});
    for (const WellNode& node : mnw.nodes_of(well)) values.push_back(node.rate);
  } else {
    // A single node shows the average of its group, which may include other wells, so
    // average_quality has to run before this.
    values.push_back(mnw.MNWTAB(well.first).quality_average);
  }
  // The values are overwritten rather than left out, so the line keeps as many columns as the
  // heading.
  if (bas.TOTTIME == 0) std::fill(values.begin(), values.end(), 0);
  std::string line;
  for (const double value : values) {
    if (!line.empty()) line += '\t';
    line += number(value);
  }
  return line;
}

/// The site's name for use in a file name, where it must not lead to another folder. A name that is
/// changed and then meets another one gets a number.
std::string safe_name(const std::string& site, MNWDATA& mnw) {
  // Where char is signed, bytes above 127 are negative; the test for c >= 0 leaves them alone, so
  // accented letters in UTF-8 survive.
  std::string name = site;
  for (char& c : name)
    if (c == '/' || c == '\\' || (c >= 0 && c < ' ')) c = '_';
  const auto is_free = [&](const std::string& wanted) {
    // A changed name also gives way to a site that really has that name: with sites A/B and A_B,
    // the first becomes A_B_2 and the second keeps A_B. A name that passes is reserved by the
    // insert.
    return (wanted == site || mnw.series.count(wanted) == 0) &&
           mnw.series_names.insert(wanted).second;
  };
  std::string numbered = name;
  for (int n = 2; !is_free(numbered); ++n) numbered = name + "_" + std::to_string(n);
  return numbered;
}

/// Begins the files of sites that have none yet.
void begin_series(MNWDATA& mnw) {
  // New sites are entered in mnw.series before a file name is chosen, as safe_name looks there for
  // names of other sites. Wells that share a site share one series, with the heading of the first.
  // The map puts the new sites in order of name, whatever the order of the wells.
  std::map<std::string, const MultiNodeWell*> added;
  for (const MultiNodeWell& well : mnw.wells)
    if (has_series(well) && mnw.series.try_emplace(well.site).second) added[well.site] = &well;
  for (const auto& [site, well] : added)
    mnw.series[site].begin(mnw.MNWPREFIX + "." + safe_name(site, mnw) + ".txt",
                           series_heading(mnw, *well));
}

/// Adds a line to the series of each site. Few sites write them at once, many in blocks.
void extend_series(MNWDATA& mnw, const BASDATA& bas) {
  constexpr std::size_t FEW = 100, BLOCK = 4096;
  // The series need both the nodes file and the wells file; without either one no site file is
  // begun.
  if (mnw.nodes_file.unit == 0 || mnw.wells_file.unit == 0) return;
  begin_series(mnw);
  // Up to 100 sites, each line is written as it comes. From 101 on, lines wait until a block is
  // full, which saves opening so many files at each step.
  const std::size_t enough = mnw.series.size() > FEW ? BLOCK : 1;
  for (const MultiNodeWell& well : mnw.wells) {
    if (!has_series(well)) continue;
    SiteSeries& series = mnw.series[well.site];
    series.add(series_line(mnw, well, bas));
    series.write(enough);
  }
}

/// A limit, a cut-off or dry cells may keep a well from its rate.
void note_missing_rates(const MNWDATA& mnw) {
  constexpr double CLOSURE = 0.01;  // of its rate
  MissingWater& missing = missing_water("MULTI-NODE WELLS THAT DO NOT REACH THEIR RATE");
  for (const MultiNodeWell& well : mnw.wells) {
    // The rate is compared with period_desired, not with desired, which write_rates reports.
    const double lacks = well.period_desired - sums_of(mnw, well).rate;
    // Multiplying by the desired rate makes one test serve both signs. For -100 desired and -98
    // reached, -2 * -100 = 200 exceeds 0.01 * 10000 = 100 and is noted; -99.5 gives 50 and isn't.
    // A rate beyond the desired one gives a negative product, and a desired rate of 0 passes as
    // well.
    if (lacks * well.period_desired > CLOSURE * well.period_desired * well.period_desired)
      missing.note(mnw.MNWTAB(well.first).cell, lacks);
  }
}

}  // namespace

// The file is closed again at once, so the sites can share one unit and their number isn't bound
// by how many files may be open.
void SiteSeries::begin(const std::string& file, const std::string& heading) {
  file_ = file;
  open_output(OPENCLOSE_UNIT, file);
  put_line(OPENCLOSE_UNIT, heading);
  close_file(OPENCLOSE_UNIT);
}

void SiteSeries::write(std::size_t enough) {
  if (lines_.size() < enough) return;
  // Lines are cleared after the append, so if that throws they are still held.
  append_to_file(file_, lines_);
  lines_.clear();
}

SiteSeries::~SiteSeries() {
  // An exception that left the destructor would end the program through std::terminate.
  try {
    write();
  } catch (const RunStopped&) {  // too late to stop it
  }
}

void start_result_files(const MNWDATA& mnw) {
  if (mnw.rates_file.unit != 0)
    put_line(mnw.rates_file.unit, integer(mnw.MXMNW, 10), integer(mnw.IMNWCB, 10),
             integer(mnw.MNWNOPRT, 10));
  if (mnw.nodes_file.unit != 0)
    put_line(mnw.nodes_file.unit, "SiteID", blanks(27), "Entry  NODE", blanks(5), "Total_Time",
             blanks(8), "Q", blanks(5), "H-Well", blanks(5), "H-Cell", blanks(5), "QW-Avg");
  if (mnw.wells_file.unit != 0)
    put_line(mnw.wells_file.unit, "SiteID", blanks(31), "Entry", blanks(5), "Total_Time",
             blanks(10), "Qin", blanks(10), "Qout", blanks(10), "Qsum", blanks(5), "H-Well",
             blanks(5), "QW-Avg");
  // A prefix without a folder gives an empty path, which means the working folder and needs no
  // check.
  const std::filesystem::path folder = std::filesystem::path(mnw.MNWPREFIX).parent_path();
  std::error_code error;  // of a folder that can't be looked at
  // Tests the same two units as extend_series, so the run stops here at the start rather than when
  // the first series file is opened.
  if (mnw.nodes_file.unit != 0 && mnw.wells_file.unit != 0 && !folder.empty() &&
      !std::filesystem::is_directory(folder, error))
    stop_run("THE TIME SERIES OF MULTI-NODE WELLS NEED THE FOLDER ", folder.string());
}

void list_sites(MNWDATA& mnw, const BASDATA& bas) {
  if (mnw.nodes_file.unit != 0)
    for (int row = 1; row <= mnw.NMNWNODE; ++row) {
      const WellNode& node = mnw.MNWTAB(row);
      put_line(mnw.nodes_file.unit, text(mnw.well(node.well).site, 32), " ", integer(row, 8),
               integer(node.cell, 8));
    }
  if (mnw.wells_file.unit != 0)
    for (const MultiNodeWell& well : mnw.wells)
      if (has_several_nodes(well))
        put_line(mnw.wells_file.unit, text(well.site, 32), " ", rows_of(well));
  // Begins the files of new sites. While TOTTIME is 0, the line it adds holds zeros.
  extend_series(mnw, bas);
}

void GWF2MNW17BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const BASDATA& bas = select<BASDATA>(GRIDNUM);
  // Everything below reads the levels and rates of the nodes, so the wells are completed first.
  for (MultiNodeWell& well : mnw.wells) {
    take_solved_heads(mnw, grid, well);
    complete_rate(mnw, well);
  }
  // Groups can reach across wells, so this waits until the rates of all of them are known.
  average_quality(mnw);
  FlowReport report("             MNW", mnw.IMNWCB, KSTEP, KPERIOD);
  // The number of entries is announced before they come; the loop adds one for each node, even if
  // its flow is 0.
  report.begin_list(mnw.NMNWNODE, {});
  for (const WellNode& node : mnw.nodes()) {
    const double flow = node_flow(grid, node);
    report.add(node.cell, flow);
    report.add_entry(node.cell, flow);
  }
  report.save_array();
  report.book();
  note_missing_rates(mnw);

  const bool listed = report.listed();
  if (listed) {
    list_nodes(mnw, grid, bas, KSTEP, KPERIOD);
    list_wells(mnw);
  }
  const WellOutput &rates = mnw.rates_file, &nodes = mnw.nodes_file, &wells = mnw.wells_file;
  // Without every_step, the rates are written at the last step of the period, whether or not the
  // budget is listed.
  if (rates.unit != 0 && (rates.every_step || KSTEP == grid.NSTEPS(KPERIOD)))
    write_rates(mnw, grid, bas);
  if (wells.unit != 0 && (listed || wells.every_step)) write_wells(mnw, bas);
  // The series get their lines at the same steps as the nodes file.
  if (nodes.unit != 0 && (listed || nodes.every_step)) {
    write_nodes(mnw, grid, bas);
    extend_series(mnw, bas);
  }
}

void GWF2MNW17END(int GRIDNUM) {
  MNWDATA& mnw = select<MNWDATA>(GRIDNUM);
  // Series exist only when both files do, so the early returns leave no lines behind.
  if (mnw.nodes_file.unit == 0) return;
  put_line(mnw.nodes_file.unit, END_OF_FILE);
  if (mnw.wells_file.unit == 0) return;
  put_line(mnw.wells_file.unit, END_OF_FILE);
  // Writes what is left of blocks that never filled up.
  for (auto& [site, series] : mnw.series) series.write();
}
