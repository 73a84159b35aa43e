// Wells, drains, rivers, general-head boundaries and specified heads are lists of boundary cells.
// They are read, given parameters, applied and reported alike; what a package has of its own is a
// table of constants and the term that an entry adds to its cell's equation.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/griddata.hpp"
#include "utilities/parameters.hpp"
#include "utilities/words.hpp"

struct BoundaryList;

/// What a list package has of its own. It sets these by name; what most packages share is there
/// from the start.
struct ListKind {
  FileType file_type{};
  const char* package = nullptr;  ///< in messages about parameters
  const char* parameter_type = nullptr;
  int values = 5;                         ///< of an entry: layer, row, column and the package's own
  int first_scaled = 5, last_scaled = 5;  ///< those that "SFAC" and a parameter's value multiply
  bool has_conductance = false;           ///< as the second of its own values
  bool has_bed = false;                   ///< with its bottom as the third one
  std::size_t auxiliary_limit = 20;

  // Words of the listing
  const char* banner = nullptr;  ///< up to the unit
  const char* maximum = nullptr;
  const char* auxiliary = nullptr;
  const char* not_printed = nullptr;
  const char* parameters = nullptr;
  const char* factors_label = nullptr;  ///< above the entries of a parameter
  const char* values_label = nullptr;   ///< above the entries of a stress period
  const char* reused = nullptr;
  const char* too_many = nullptr;  ///< up to the number of entries
  const char* limit = nullptr;     ///< up to the largest number
  const char* above_count = "";    ///< an empty line, if any
  const char* count = nullptr;
  const char* count_of_one = nullptr;
  bool always_names_instances = false;  ///< of parameters, though lists are not to be printed

  // For packages that report flows
  const char* term = nullptr;   ///< in the budget; without one the file has no unit for flows
  const char* entry = nullptr;  ///< begins the line about an entry's flow
  const char* rate = "   RATE ";
  bool only_takes_water = false;

  /// What else the package does with the entries of a list or a parameter, once they are printed.
  void (*take_entries)(BoundaryList& list, int first, int last) = nullptr;
};

struct BoundaryList {
  int NACTIVE = 0;   ///< entries that apply in the current stress period, from the first on
  int MXLIST = 0;    ///< entries that there is room for
  int NLISTVAL = 0;  ///< values of an entry, with the auxiliary ones
  int ICBUNIT = 0;   ///< unit for cell-by-cell flows; negative to list them
  int IPRLIST = 1;   ///< 1 when lists are printed as they are read
  int NPLIST = 0;    ///< number of parameters
  int IPARBEG = 1;   ///< first entry that belongs to a parameter's definition
  int NNONPAR = 0;   ///< active entries that come from no parameter
  int too_low = 0;   ///< drains or rivers below their cells that a warning has counted
  std::vector<std::string> AUXNAMES;
  int dropped_names = 0;  ///< beyond the most auxiliary values
  Array2<float> entries;  ///< (value, entry): layer, row, column, own values, auxiliary values
  Array1<int> cells;      ///< cell number of each active entry
  std::vector<std::pair<int, int>> by_cell;  ///< cells with their entries, in order; see next_entry

  /// The package's own values of an entry; auxiliary values end the entry.
  const float* values(int entry) const { return &entries(4, entry); }
  const float* auxiliary_values(int entry) const {
    return &entries(1, entry) + NLISTVAL - int(AUXNAMES.size());
  }
};

// --- Input ---

/// Reads the file up to its first stress period.
void read_list_file(const ListKind& kind, BoundaryList& list);
/// Rebuilds the active entries at the start of a stress period.
void read_list_period(const ListKind& kind, BoundaryList& list);

// The steps of read_list_file, for packages whose first record looks otherwise.
InputLine open_list_file(const ListKind& kind);
void set_list_sizes(const ListKind& kind, BoundaryList& list, int maximum,
                    const ListParameterCounts& parameters, const InputLine& line);
/// Takes "AUXILIARY" and "NOPRINT"; at any other word it leaves the line alone and returns false.
bool take_list_option(const ListKind& kind, BoundaryList& list, InputLine& line);
/// Makes room for the entries and reads those of the parameters. `more_values` of an entry follow
/// those that the kind tells.
void read_list_parameters(const ListKind& kind, BoundaryList& list, int more_values = 0);

/// The active entry of a cell that comes next behind this one, going round at the end of the list;
/// 0 when the cell has none.
int next_entry(BoundaryList& list, int cell, int behind);

// --- Flow ---

/// What an entry adds to its cell's equation.
using TermOfEntry = BoundaryTerm (*)(const float* values, double head);

/// Notes wells in cells that are dry or inactive, and others that would give them water.
void note_idle_entries(const ListKind& kind, const BoundaryList& list, TermOfEntry term_of);

/// Adds the terms to the equations. `bend` tells which value of an entry is the level below which
/// it doesn't answer the head, if any is.
template <TermOfEntry term_of>
void formulate_list(const BoundaryList& list, int bend = -1) {
  GRIDDATA& grid = current<GRIDDATA>();
  const View1<const int> IBOUND = grid.IBOUND.flat();
  const View1<const double> HNEW = grid.HNEW.flat();
  for (int l = 1; l <= list.NACTIVE; ++l) {
    const int cell = list.cells(l);
    if (IBOUND(cell) <= 0) continue;
    const float* const values = list.values(l);
    const BoundaryTerm term = term_of(values, HNEW(cell));
    add_term(grid, cell, term);
    if (bend >= 0)
      grid.BENDS.push_back({cell, double(values[bend]), double(values[1]), term.conductance != 0});
  }
}

/// Prints the flow of an entry, when it is due in the listing and the cell's head varies.
void list_entry_flow(FlowReport& report, const ListKind& kind, int entry, int cell, double flow,
                     const char* layer = "   LAYER ");

/// Calls action(entry, cell, flow) for each active entry. The flow is 0 unless the cell has a
/// variable head.
template <TermOfEntry term_of, class Action>
void for_each_flow(const BoundaryList& list, Action action) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const View1<const int> IBOUND = grid.IBOUND.flat();
  const View1<const double> HNEW = grid.HNEW.flat();
  for (int l = 1; l <= list.NACTIVE; ++l) {
    const int cell = list.cells(l);
    const double head = HNEW(cell);
    action(l, cell, IBOUND(cell) > 0 ? term_of(list.values(l), head).flow(head) : 0);
  }
}

template <TermOfEntry term_of>
void report_list(const ListKind& kind, BoundaryList& list, int KSTEP, int KPERIOD) {
  FlowReport report(kind.term, list.ICBUNIT, KSTEP, KPERIOD);
  report.begin_list(list.NACTIVE, list.AUXNAMES);
  for_each_flow<term_of>(list, [&](int entry, int cell, double flow) {
    list_entry_flow(report, kind, entry, cell, flow);
    if (kind.only_takes_water)
      report.add_outflow(cell, flow);
    else
      report.add(cell, flow);
    report.add_entry(cell, flow, list.auxiliary_values(entry));
  });
  if (list.NACTIVE > 0) report.save_array();
  report.book();
  note_idle_entries(kind, list, term_of);
}
