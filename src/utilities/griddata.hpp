// The data that every package shares: the grid with its cell equations, the basic package's
// budget, clock and output control, and the named parameters.
#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "utilities/array.hpp"
#include "utilities/grid_slots.hpp"
#include "utilities/missing_water.hpp"

enum FileType : int;  ///< its values stand in file_types.hpp
inline constexpr int NTYPES = 100;

/// One cell's place in the grid.
struct Cell {
  int layer, row, column;
};

/// A lake whose stage follows the heads of the cells around it, or a well that joins several cells.
struct LakeInGround {
  /// A cell that gets conductance x (stage - head).
  struct Cell {
    int number;
    double conductance, stage;
  };
  /// A cell that gets inflow - conductance x head while no other head moves.
  struct AloneCell {
    int number;
    double conductance, inflow;
  };
  std::vector<Cell> cells;
  double rise = 0;                    ///< of its stage for a unit of inflow
  double risen = 0;                   ///< how far the solvers have raised the stages
  std::vector<AloneCell> alone = {};  ///< of a multi-node well, whose level gives way; else empty
};

/// A level above which a cell gives more to a boundary, or gets less from it, by
/// conductance x (head - level). The cell's equation knows only one side.
struct BoundaryBend {
  int cell = 0;
  double level = 0, conductance = 0;
  bool is_above = false;  ///< which side that is

  bool operator<(const BoundaryBend& other) const { return cell < other.cell; }
};

struct GRIDDATA {
  int NCOLS = 0, NROWS = 0, NLAYS = 0;
  int NPER = 0;
  int NBOTARR = 0;     ///< surfaces in BOTELEV below the top: layers and confining beds
  int NCONFBED = 0;    ///< layers with a confining bed beneath them
  int ITIMEUNIT = 0;   ///< 0 undefined, 1 seconds, 2 minutes, 3 hours, 4 days, 5 years
  int ILENUNIT = 0;    ///< 0 undefined, 1 feet, 2 meters, 3 centimeters
  int IXSECTION = 0;   ///< 1 for a cross section: one row, arrays read and written by layers
  int ITRANSIENT = 0;  ///< 1 all periods transient, 0 all steady, -1 both kinds
  int IBASUNIT = 0;
  int IFREEFMT = 0;  ///< 1 when the packages read free format
  int NCELLS = 0;
  int LISTUNIT = 0;
  std::array<int, NTYPES + 1> FILEUNITS{};  ///< unit of each file type, 0 when absent

  // Heads, and terms that hold a whole elevation, need double precision.
  Array3<double> HNEW;      ///< current head
  Array3<double> HPREV;     ///< head at the start of the time step
  Array3<double> SOLVED;    ///< heads before a solver has damped their changes; empty if it doesn't
  Array3<double> CELLDIAG;  ///< coefficient of the cell's own head, without the conductances
  Array3<double> CELLRHS;

  Array1<int> LAYBOTIDX;   ///< surface of BOTELEV that is the layer's bottom
  Array1<int> LAYCONFBED;  ///< number of the confining bed beneath the layer, 0 for none
  Array1<int> LAYTHEAD;    ///< 1 when transmissivity depends on head; -1 until a flow package runs
  Array1<int> LAYSHEAD;    ///< 1 when storage switches with head; -1 until a flow package runs
  Array1<float> PERLEN;
  Array1<int> NSTEPS;
  Array1<float> TSMULT;
  Array1<int> SSFLAG;      ///< 1 for a steady period, 0 for a transient one
  Array1<float> DELR;      ///< width of each column
  Array1<float> DELC;      ///< width of each row
  Array3<float> BOTELEV;   ///< surface 0 is the top of layer 1, then every bottom downwards
  Array3<int> IBOUND;      ///< negative specified head, 0 no flow, positive variable head
  Array3<float> CONDROW;   ///< conductance to the next column
  Array3<float> CONDCOL;   ///< conductance to the next row
  Array3<float> CONDVERT;  ///< conductance to the next layer
  std::vector<LakeInGround> LAKES;
  std::vector<BoundaryBend> BENDS;  ///< of boundaries that tell them
  Array3<float> BUFF;               ///< work array of the budget and output stages
  Array3<float> STRT;
  Array3<float> DDREFHEAD;  ///< empty while drawdown is measured from STRT

  bool active(FileType type) const { return FILEUNITS[std::size_t(type)] > 0; }
  int unit_of(FileType type) const { return FILEUNITS[std::size_t(type)]; }
  /// Cells are numbered from 1 in storage order.
  int cell_number(const Cell& cell) const {
    return ((cell.layer - 1) * NROWS + (cell.row - 1)) * NCOLS + cell.column;
  }
  Cell cell_at(int number) const {
    const int before = number - 1;
    return {before / (NROWS * NCOLS) + 1, before / NCOLS % NROWS + 1, before % NCOLS + 1};
  }
  double area(int column, int row) const { return double(DELR(column)) * double(DELC(row)); }
  /// The layer's bottom, and its top: the surface above it, whether layer or confining bed.
  View2<const float> bottom(int layer) const { return BOTELEV.slice(LAYBOTIDX(layer)); }
  View2<const float> top(int layer) const { return BOTELEV.slice(LAYBOTIDX(layer) - 1); }
};

/// "LAYER 1, ROW 2, COLUMN 3"
std::string cell_text(const GRIDDATA& grid, int cell);

/// The first of a period's NSTEPS lengths, which grow by TSMULT and add up to PERLEN.
double first_step_length(const GRIDDATA& grid, int KPERIOD);

/// Ends a package that has nothing to do. What else its file holds may stay unread.
void switch_off(GRIDDATA& grid, FileType type);

/// Whether any layer is convertible: what it conducts follows the head.
bool follows_head(const GRIDDATA& grid);
/// Allocates the arrays with a value for each cell or layer.
void allocate_cells(GRIDDATA& grid);
/// Turns values for a unit area into values of the columns.
void multiply_by_area(const GRIDDATA& grid, View2<float> values);

/// One line of the volumetric budget. Volumes are summed in double precision, so that a hundred
/// thousand small steps still add up.
struct BudgetTerm {
  std::string name;  ///< 16 characters
  double volume_in = 0, volume_out = 0;
  float rate_in = 0, rate_out = 0;
};

/// Columns of IOFLG.
enum OutputFlag : int { print_head = 1, print_drawdown, save_head, save_drawdown, save_ibound };

/// How the output-control file is written.
enum class OutputControl {
  none,     ///< no file: heads and budget at the end of every period
  numeric,  ///< flags for every time step
  words     ///< records for chosen time steps
};

struct BASDATA {
  int IBUDENTRY = 1;             ///< next entry of the step's budget
  int IHEADFMT = 0, IDDFMT = 0;  ///< print codes; negative for the strip layout
  int IHEADUNIT = 0, IDDUNIT = 0, IBNDUNIT = 0;
  int LABELHEAD = 0, LABELDD = 0, LABELBND = 0;
  int IBUDPRINT = 0;  ///< 1 when this step's budget is printed
  int ICBCFL = 0;     ///< this step's cell-by-cell records: 0 none, 1 full arrays, 2 compact
  int IHDDOUT = 0;    ///< not 0 when this step writes heads, drawdowns or IBOUND
  int IAUXSAVE = 0;   ///< 1 when compact lists carry auxiliary values
  int ICOMPACT = 1;   ///< what ICBCFL becomes when records are asked for
  OutputControl OCFORM = OutputControl::none;
  bool OCPENDING = false;          ///< whether a record in words waits for its time step:
  int IOCPERIOD = 0, IOCSTEP = 0;  ///< this one
  bool saves_flows = false;        ///< whether any time step of the run saves cell-by-cell records
  std::map<int, std::string> saved_layers;  ///< by unit: heads, drawdowns or IBOUND
  int ICHTOCH = 0;  ///< 1 when flow between specified-head cells counts in the budget
  int IDDRESET = 0, IDDRESETNX = 0;
  float DELT = 0;      ///< length of the current time step
  double PERTIME = 0;  ///< time since the period's start, at the end of the step
  double TOTTIME = 0;  ///< time since the run's start, at the end of the step
  float HNOFLO = 0;
  float HDRYCELL = 1.0E30F;
  std::string HEADSVFMT, DDSVFMT;  ///< empty for binary saves
  std::string BNDSVFMT = "(20I4)";
  Array2<int> IOFLG;          ///< (layer, OutputFlag)
  std::string not_converged;  ///< what kept a failed time step open, for the listing's end
  std::vector<BudgetTerm> BUDGET;
  std::map<std::string, MissingWater> missing_water;  ///< by the reason
};

/// Whether a cell without flow once had water.
inline bool has_run_dry(const GRIDDATA& grid, const BASDATA& bas, int cell) {
  return grid.IBOUND.flat()(cell) == 0 && float(grid.HNEW.flat()(cell)) == bas.HDRYCELL;
}

/// Adds a term to the step's budget. The budget stages run in the same order in every step, so a
/// term keeps its entry and its volumes grow from step to step.
void add_budget_term(BASDATA& bas, const char* name, double rate_in, double rate_out);

/// The step and the times that every saved record carries.
struct StepTime {
  int KSTEP, KPERIOD;
  float DELT, PERTIME, TOTTIME;
};
StepTime step_time(const BASDATA& bas, int KSTEP, int KPERIOD);

inline constexpr int MAX_PARAMETERS = 999;
inline constexpr int MAX_CLUSTERS = 2000000;
inline constexpr int MAX_INSTANCES = 50000;
inline constexpr int CLUSTER_SIZE = 14;

/// Columns of PARLOC: the parameter's clusters or list entries, and the names of its instances.
enum ParameterPlace : int {
  parameter_first = 1,
  parameter_last,
  parameter_instances,
  parameter_first_instance
};
/// Columns of CLUSTERS. Array numbers are 0 for "NONE" and "ALL"; up to ten zone values follow.
enum ClusterPlace : int {
  cluster_layer = 1,
  cluster_multiplier,
  cluster_zones,
  cluster_last_value,
  cluster_first_value
};

struct PARAMDATA {
  int NCLUSTERS = 0;
  int NPARAMS = 0;
  int INSTNEXT = 1;
  int NMULTARR = 0, NZONEARR = 0;
  int NPVAL = 0;  ///< values given by the parameter-value file
  std::vector<float> PARVAL = std::vector<float>(MAX_PARAMETERS + 1);
  std::vector<int> PARACTIVE = std::vector<int>(MAX_PARAMETERS + 1);
  Array2<int> PARLOC{4, MAX_PARAMETERS};             ///< (ParameterPlace, parameter)
  Array2<int> CLUSTERS{CLUSTER_SIZE, MAX_CLUSTERS};  ///< (ClusterPlace, cluster)
  Array3<int> ZONEARR;
  Array3<float> MULTARR;
  std::vector<std::string> PARNAMES = std::vector<std::string>(MAX_PARAMETERS + 1);
  std::vector<std::string> PARTYPES = std::vector<std::string>(MAX_PARAMETERS + 1);
  std::vector<std::string> ZONENAMES{""}, MULTNAMES{""};  ///< entry 0 is unused, as in all lists
  std::vector<std::string> INSTNAMES{""};
};
