// Multi-node wells. A well may be open to several cells and has one water level. What it takes from
// each cell follows from that level, the cell's head and the resistance between them. A limit on
// the level and cut-offs hold its rate down.
#pragma once

#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "flow/transmissivity.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/griddata.hpp"
#include "utilities/imbalance.hpp"
#include "utilities/words.hpp"

/// A well open to one cell; a row of the node table. Rates are positive into the aquifer.
struct WellNode {
  int cell;   ///< number of its cell
  int well;   ///< number of its well, from 1
  int group;  ///< nodes of one group share an average water quality
  double rate;
  double quality;          ///< water quality, negative for none
  double quality_average;  ///< of what its group withdraws
  double radius;           ///< 0 for none; negative: minus the conductance itself
  double skin;
  double loss;            ///< coefficient of the nonlinear well loss
  double conductance;     ///< between the cell and the well
  BoundaryTerm given;     ///< to its cell, by the last equations
  BoundaryTerm thinning;  ///< the same, of what it takes less as the cell's water thins
  double solved_rate;     ///< by the last solution
  double solved_head;     ///< of its cell, by the last solution
  double held;            ///< the part of its conductance that its cell feels: the level gives way
  double measured;        ///< what the last two solutions tell of `head_per_rate`
  double head_per_rate;   ///< how far a rate of one raises the cell's head
  double rest_head;       ///< the cell's head without the node, by that measure
};

/// The nodes that share a water level: rows first to last of the node table.
struct MultiNodeWell {
  int first = 0, last = 0;
  std::string site = "NO-PRINT";
  double recorded = 0;        ///< rate of its records
  double period_desired = 0;  ///< rate asked for in the stress period: farms may ask for another
  double desired = 0;         ///< rate asked for now: 0 while a cut-off holds
  double limit = 0;           ///< withdrawals keep the level above it, injections below;
                              ///< NO_LIMIT with the sign of the rate for none
  double reference = 0;       ///< the elevation that drawdowns are counted from
  double level = 1E31;        ///< water level; 1E31 while there is none
  bool limited = false;       ///< whether the level stands at its limit
  bool shut = false;          ///< whether its limit lets it have nothing at all
  bool keeps_level = false;   ///< whether the cell equations hold it, to the end of the time step
  double rise = 0;            ///< of its level for a unit of inflow; 0 unless solvers find it
  double shared_rate = 0;     ///< that the nodes share at such a level
  double switch_off = 0;      ///< the well stops when less than this part of its rate can be had
  double switch_on = 0;       ///< and starts again when more than this part can

  static constexpr double NO_LIMIT = 1E26;

  /// Asks for this rate. It may turn around: a well without a limit has none for the new one.
  void ask_for(double rate) {
    desired = period_desired = rate;
    if (std::fabs(limit) == NO_LIMIT) limit = rate > 0 ? NO_LIMIT : -NO_LIMIT;
  }
};

/// A line of the package's file. Keywords are looked for in the capitals.
struct WellLine {
  InputLine read;
  std::string capitals;
};

/// Where the package reads its next line: in its own file, or in one that a line sent it to.
struct WellInput {
  int unit = 0;
  bool redirected = false;
  std::optional<WellLine> kept;  ///< a line that is to be read again
};

/// A text file with results.
struct WellOutput {
  int unit = 0;  ///< 0 when it was not asked for
  bool every_step = false;
};

/// The time series of a site, in a file of its own. Thousands of them can't stay open, so lines
/// gather until there are enough to open the file.
class SiteSeries {
 public:
  SiteSeries() = default;
  SiteSeries(const SiteSeries&) = delete;
  SiteSeries& operator=(const SiteSeries&) = delete;
  ~SiteSeries();  ///< writes what is left, also when the run ends early

  void begin(const std::string& file, const std::string& heading);
  void add(const std::string& line) { lines_ += line + "\n"; }
  /// Writes the lines when they have this many characters.
  void write(std::size_t enough = 1);

 private:
  std::string file_, lines_;
};

struct MNWDATA {
  int NMNWNODE = 0;     ///< rows of MNWTAB in use
  int MXMNW = 0;        ///< rows that it has
  int IMNWCB = 0;       ///< unit of the cell-by-cell records; negative: nodes are listed instead
  int MNWREFSP = 1;     ///< the last stress period that renews the reference heads
  int MNWNOPRT = 0;     ///< not 0: the node table is not printed
  int MNWITMAX = 9999;  ///< from this outer iteration on no equation holds a well's level
  double PLOSS = 0;     ///< exponent of the well loss
  double HREFMAX = 0;   ///< largest size of a reference head
  std::string MNWPREFIX = "OUTput_MNW";  ///< of the file names of the time series
  Array1<WellNode> MNWTAB;
  Array3<double> MNWREFHD;  ///< default reference elevation of each cell

  std::vector<MultiNodeWell> wells;
  WellInput input;
  WellOutput rates_file, nodes_file, wells_file;  ///< "WEL1", "BYNODE" and "QSUM"
  std::map<std::string, SiteSeries> series;       ///< of each site
  std::set<std::string> series_names;             ///< that their files have

  View1<WellNode> nodes() { return {MNWTAB.data(), {Range(NMNWNODE)}}; }
  View1<const WellNode> nodes() const { return {MNWTAB.data(), {Range(NMNWNODE)}}; }
  View1<WellNode> nodes_of(const MultiNodeWell& well) {
    return {&MNWTAB(well.first), {Range(well.first, well.last)}};
  }
  View1<const WellNode> nodes_of(const MultiNodeWell& well) const {
    return {&MNWTAB(well.first), {Range(well.first, well.last)}};
  }
  MultiNodeWell& well(int number) { return wells[std::size_t(number - 1)]; }
  const MultiNodeWell& well(int number) const { return wells[std::size_t(number - 1)]; }
};

/// What a node gives to its cell, if the cell has a variable head.
inline double node_flow(const GRIDDATA& grid, const WellNode& node) {
  return grid.IBOUND.flat()(node.cell) > 0 ? node.rate : 0;
}

void GWF2MNW17AR(const std::string& NAMEFILE, int GRIDNUM);
/// Reads the wells of a stress period.
void GWF2MNW17RP(int KPERIOD, int GRIDNUM);
/// Switches wells off and on at the start of a time step.
void GWF2MNW17AD(int GRIDNUM);
/// Finds what flows by the heads of the last solution, before levels take their place.
void look_at_multi_node_wells(int GRIDNUM);
void GWF2MNW17FORM(int KITERNO, int GRIDNUM);
/// The largest part of its rate that a well lacks, where no limit holds it back.
Imbalance GWF2MNW17IMBALANCE(int GRIDNUM);
void GWF2MNW17BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
/// Marks the ends of the result files after a complete run.
void GWF2MNW17END(int GRIDNUM);

// --- Steps that the package's files share ---

/// Whether a node may stand in the cell. Cells that are dry may be wetted; those without flow stay
/// closed.
bool may_have_node(const GRIDDATA& grid, const BASDATA& bas, int cell);
/// The flow between a cell and the well for each unit of head difference.
double cell_to_well_conductance(const WellNode& node, const Transmissivity& transmissivity,
                                double width, double height, double loss_exponent);
/// Forms the conductances of the nodes from their rates and heads; 0 in no-flow cells.
void update_conductances(MNWDATA& mnw, const GRIDDATA& grid, const MultiNodeWell& well);
/// Works out what follows from the new heads: the rates of a well at a fixed level, the level of
/// one with given rates.
void take_solved_heads(MNWDATA& mnw, const GRIDDATA& grid, MultiNodeWell& well);
/// Where no limit holds a well back, it has its rate to the last digit. Its level in the equations
/// only comes as close as the heads.
void complete_rate(MNWDATA& mnw, MultiNodeWell& well);
/// Writes the first lines of the result files.
void start_result_files(const MNWDATA& mnw);
/// Names the wells in the result files before the run begins.
void list_sites(MNWDATA& mnw, const BASDATA& bas);
