/*
 * Runs drains that can hand part of their water to a recipient cell. Reading goes through the
 * shared list routines, with four more values per entry when return flow is selected;
 * take_recipients checks these as they come in. GWF2DRT7RP turns them into cell numbers and counts
 * them for each stress period, and GWF2DRT7FORM and GWF2DRT7BUDG rely on both, so it must run
 * before them.
 */
#include "boundaries/gwf2drt7.hpp"

#include <algorithm>

#include "utilities/file_types.hpp"
#include "utilities/package_records.hpp"

namespace {

bool take_return_flow(DRTDATA& drt, InputLine& line) {
  // The word is taken from a copy, so one that isn't this option stays in the line for the next
  // reader.
  InputLine words = line;
  if (next_upper_word(words) != "RETURNFLOW") return false;
  list_line(" RETURN FLOW OPTION IS SELECTED");
  // This is also the number of values that the option adds to an entry, and GWF2DRT7AR makes room
  // by it.
  drt.RETFLOW = 4;
  line = words;
  return true;
}

/// The values about an entry's recipient: layer, row, column and proportion.
float* recipient_of(BoundaryList& list, int entry) { return &list.entries(6, entry); }

void check_recipient(const float* recipient, int entry) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const auto check = [&](float value, float smallest, float largest, const char* fault) {
    if (value < smallest || value > largest)
      bad_input(grid.unit_of(DRT), "ERROR: ", fault, " (RECIPIENT OF DRAIN", integer(entry, 6),
                ")");
  };
  check(recipient[0], 1, float(grid.NLAYS), "Layer number is outside of the grid");
  check(recipient[1], 1, float(grid.NROWS), "Row number is outside of the grid");
  check(recipient[2], 1, float(grid.NCOLS), "Column number is outside of the grid");
  check(recipient[3], 0, 1, "Proportion must be between 0.0 and 1.0");
}

/// Prints and checks the recipients of these entries. What returns nothing has no recipient.
void take_recipients(BoundaryList& list, int first, int last) {
  // Without return flow an entry has no recipient values, and the places from 6 on would be
  // auxiliary values or lie beyond the entry.
  if (current<DRTDATA>().RETFLOW == 0 || last < first) return;
  if (list.IPRLIST == 1) {
    list_line();
    list_line("           ----DRAIN CELL----  --RECIPIENT CELL--   RETURN");
    list_line(" DRAIN NO.  LAYER   ROW   COL   LAYER   ROW   COL    PROP.");
  }
  for (int l = first; l <= last; ++l) {
    float* const recipient = recipient_of(list, l);
    if (list.IPRLIST == 1) {
      std::string line(integer(l - first + 1, 7));
      for (int i = 1; i <= 3; ++i) line += integer(int(list.entries(i, l)), 7);
      for (int i = 0; i < 3; ++i) line += integer(int(recipient[i]), 7);
      list_line(line, "  ", fixed(double(recipient[3]), 8, 6));
    }
    // Layer 0 means no recipient, so its other values go unchecked. A proportion of 0 doesn't
    // excuse a cell outside the grid.
    if (recipient[0] != 0) check_recipient(recipient, l - first + 1);
    // Clearing all four values lets GWF2DRT7RP tell from the layer alone whether a drain returns
    // water. A recipient in layer 2 with proportion 0 becomes layer 0 here and is not counted
    // there.
    if (recipient[0] == 0 || recipient[3] == 0) std::fill(recipient, recipient + 4, 0.0F);
  }
}

constexpr ListKind RETURN_DRAINS = [] {
  ListKind kind;
  kind.file_type = DRT;
  kind.package = kind.parameter_type = "DRT";
  kind.has_conductance = true;
  kind.banner = "DRT7 -- DRAIN RETURN PACKAGE, VERSION 7, 2/28/2006 INPUT READ FROM UNIT ";
  kind.maximum = "ACTIVE DRAINS WITH RETURN FLOW";
  kind.auxiliary = "DRAIN-RETURN FLOW";
  kind.not_printed = "DRAIN-RETURN";
  kind.parameters = "Drain-return parameters";
  kind.always_names_instances = true;
  kind.factors_label = "DRAIN NO.  LAYER   ROW   COL     DRAIN EL.  STRESS FACTOR";
  kind.values_label = "DRAIN NO.  LAYER   ROW   COL     DRAIN EL.  CONDUCTANCE  ";
  kind.reused = kind.count = kind.count_of_one = "DRAIN-RETURN CELLS";
  kind.too_many = "THE NUMBER OF ACTIVE DRT DRAINS (";
  kind.limit = ") IS GREATER THAN MXADRT(";
  kind.term = "    DRAINS (DRT)";
  kind.entry = "DRAIN ";
  kind.only_takes_water = true;
  kind.take_entries = take_recipients;
  return kind;
}();

}  // namespace

void GWF2DRT7AR(int GRIDNUM) {
  select<GRIDDATA>(GRIDNUM);
  DRTDATA& drt = create<DRTDATA>(GRIDNUM);
  BoundaryList& list = drt.DRTLIST;
  InputLine line = open_list_file(RETURN_DRAINS);
  const int MXADRT = next_package_integer(line);
  list.ICBUNIT = next_package_integer(line);
  const int NDRTPAR = next_package_integer(line), MXDRTPENT = next_package_integer(line);
  const ListParameterCounts parameters{std::max(NDRTPAR, 0), std::max(MXDRTPENT, 0)};
  set_list_sizes(RETURN_DRAINS, list, MXADRT, parameters, line);
  if (NDRTPAR > 0)
    list_line(" ", integer(NDRTPAR, 5), " Named Parameters     ", integer(parameters.entries, 5),
              " List entries");
  else
    list_line("  No named parameters");
  // Each function leaves the line alone at a word it doesn't know, so the options may come in any
  // order, and the loop ends at the first word that neither takes.
  while (take_list_option(RETURN_DRAINS, list, line) || take_return_flow(drt, line)) {
  }
  // This has to follow the options, since RETFLOW decides how many values an entry has room for.
  read_list_parameters(RETURN_DRAINS, list, drt.RETFLOW);
  // Entries from IPARBEG on belong to parameter definitions, so the active ones need only the
  // places before it.
  drt.recipients.allocate(list.IPARBEG - 1);
}

void GWF2DRT7RP(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  DRTDATA& drt = select<DRTDATA>(GRIDNUM);
  BoundaryList& list = drt.DRTLIST;
  read_list_period(RETURN_DRAINS, list);
  drt.NRETURN = 0;
  for (int l = 1; l <= list.NACTIVE && drt.RETFLOW > 0; ++l) {
    const float* const recipient = recipient_of(list, l);
    const bool returns = recipient[0] > 0;
    // The list is rebuilt for the period, so the cell numbers are worked out again; 0 marks a
    // drain that returns nothing.
    drt.recipients(l) =
        returns ? grid.cell_number({int(recipient[0]), int(recipient[1]), int(recipient[2])}) : 0;
    drt.NRETURN += returns ? 1 : 0;
  }
}

void GWF2DRT7FORM(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const DRTDATA& drt = select<DRTDATA>(GRIDNUM);
  formulate_list<drain_term>(drt.DRTLIST, 0);
  // The recipient gets what the drain takes at its current head.
  for_each_return_drain(grid, drt, [&](int, int, double, int recipient, double returned) {
    // The returned water follows the drain cell's head, not the recipient's, so it enters the
    // recipient's equation as a fixed amount without conductance. It stays fixed until the terms
    // are next formulated.
    if (returned != 0) add_term(grid, recipient, {0, returned});
  });
}

void GWF2DRT7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const DRTDATA& drt = select<DRTDATA>(GRIDNUM);
  const BoundaryList& list = drt.DRTLIST;
  FlowReport report(RETURN_DRAINS.term, list.ICBUNIT, KSTEP, KPERIOD);
  report.drop_margin();
  // A drain with a recipient writes two entries, one for each cell. Five drains of which two
  // return water announce 5 + 2 = 7.
  report.begin_list(list.NACTIVE + drt.NRETURN, list.AUXNAMES);
  for_each_return_drain(
      grid, drt, [&](int l, int cell, double flow, int recipient, double returned) {
        list_entry_flow(report, RETURN_DRAINS, l, cell, flow);
        report.add_outflow(cell, flow);
        report.add_entry(cell, flow, list.auxiliary_values(l));
        if (recipient == 0) return;
        // The test is on the drain's cell, because there is no return flow to list when that cell
        // has no variable head.
        if (grid.IBOUND.flat()(cell) > 0)
          list_entry_flow(report, RETURN_DRAINS, l, recipient, returned, " RETURN:  LAYER ");
        report.add(recipient, returned);
        // The entry is written even when nothing was returned, or the entries would fall short of
        // the number announced to begin_list.
        report.add_entry(recipient, returned, list.auxiliary_values(l));
      });
  if (list.NACTIVE > 0) report.save_array();
  report.book();
}
