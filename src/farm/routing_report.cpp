/*
 * Writes to the given unit what find_farm_reaches has found for one farm and period. Deliveries
 * come first, then return flows. In both, reaches that cross the farm form a table with lengths
 * and a total, while reaches from a given point or from the search for the nearest one each get a
 * heading of their own. Nothing is searched or changed here: the words are chosen from the farm's
 * points, lists and lengths, so these must be up to date before report_farm_reaches is called.
 */
#include "farm/routing.hpp"
#include "utilities/listing.hpp"

namespace {

constexpr const char* COLUMNS = "      ROW  COLUMN  SEGMENT NO.  REACH NO.";

/// A reach's cell, segment and place there.
std::string position(const SFRDATA& sfr, int r) {
  // The widths 3 + 6, 8, 12 and 11 end the numbers at characters 9, 17, 29 and 40, under the
  // headings of COLUMNS, so a change to one needs a change to the other.
  const Reach& reach = sfr.reach(r);
  const Cell cell = current<GRIDDATA>().cell_at(reach.cell);
  std::string line("   ");
  return line.append(integer(cell.row, 6))
      .append(integer(cell.column, 8))
      .append(integer(reach.segment, 12))
      .append(integer(reach.number, 11));
}

/// A reach that was found at a point or as the nearest one.
void report_reach(int unit, const SFRDATA& sfr, int r, const char* heading) {
  put_line(unit, heading);
  put_line(unit, COLUMNS);
  put_line(unit, position(sfr, r));
}

/// Reaches that cross the farm.
void report_lengths(int unit, const SFRDATA& sfr, const std::vector<int>& reaches,
                    const char* total_heading, double total) {
  for (const int r : reaches)
    put_line(unit, position(sfr, r), "   ", general_unscaled(sfr.reach(r).length, 15, 8));
  // The total is not summed here: find_deliveries and find_drains have set it to the length of the
  // same reaches.
  put_line(unit, total_heading, general_unscaled(total, 15, 8));
}

void report_search(int unit, bool is_active, const char* streams) {
  put_line(unit, is_active ? "   ACTIVATED" : "   DEACTIVATED", " SEARCH FOR REACHES OF ", streams);
}

void report_deliveries(int unit, const SFRDATA& sfr, const FarmSettings& settings,
                       const Farm& farm) {
  const bool searches = !farm.delivery_point.is_given();
  put_line(unit);
  put_line(unit, " DELIVERIES:");
  put_line(unit, "  FULLY-ROUTED DELIVERIES:");
  if (settings.IRDFL == 0)
    put_line(unit, "   ROUTED DELIVERY OPTION WAS NOT SELECTED ");
  else
    report_search(unit, searches,
                  settings.IRDFL == 1 ? "DIVERSION SEGMENTS (CANALS) THAT ARE WITHIN A FARM."
                                      : "ANY STREAM SEGMENTS THAT ARE WITHIN A FARM.");
  // CANALLEN stays 0 when a delivery point is given, as only the search sets it. Above 0 the list
  // therefore has a first reach for front(). A farm with a point gets the other line here, and its
  // reaches follow under the semi-routed deliveries.
  if (farm.CANALLEN > 0) {
    put_line(
        unit,
        "   FULLY ROUTED DELIVERY FROM THE FIRST, MOST UPSTREAM REACH OF A SEQUENCE OF REACHES");
    put_line(unit, "   THAT ARE WITHIN THE FARM:");
    report_reach(unit, sfr, farm.canals.front(), "     HEAD-GATE WITHIN FARM AT:");
    put_line(unit, "     SEQUENCE OF REACHES WITHIN FARM:");
    put_line(unit, COLUMNS, "  REACH_LENGTH");
    report_lengths(unit, sfr, farm.canals, "   ACTIVE FARM CANAL SEGMENT LENGTH: ", farm.CANALLEN);
  } else {
    put_line(unit,
             "   NO ACTIVE FARM CANAL REACHES ARE WITHIN THE FARM: NO FULLY-ROUTED DIVERSION "
             "POSSIBLE.");
  }
  put_line(unit);
  put_line(unit, "  SEMI-ROUTED DELIVERIES:");
  // A point that names no reach leaves the list empty, and the farm then gets the same line as one
  // without a point.
  if (searches || farm.canals.empty())
    put_line(
        unit,
        "   NO POINT OF DIVERSION FOR SEMI-ROUTED DELIVERY SPECIFIED: NO SEMI-ROUTED DIVERSION "
        "POSSIBLE.");
  else
    for (const int r : farm.canals)
      report_reach(unit, sfr, r, "   SEMI-ROUTED DELIVERY FROM A SPECIFIED STREAM REACH AT:");
}

void report_drains(int unit, const SFRDATA& sfr, const FarmSettings& settings, const Farm& farm) {
  // DRAINLEN above 0 tells reaches inside the farm from the one nearest to its lowest cell, which
  // find_drains adds without counting its length.
  const bool searches = !farm.return_point.is_given(), cross = farm.DRAINLEN > 0;
  std::vector<int> reaches;
  for (const Drain& drain : farm.drains) reaches.push_back(drain.reach);
  put_line(unit);
  put_line(unit, " RETURNFLOWS:");
  put_line(unit, "  FULLY-ROUTED RETURNFLOWS:");
  report_search(unit, searches,
                settings.IRRFL == 1 ? "NON-DIVERSION SEGMENTS THAT ARE WITHIN A FARM."
                                    : "ANY STREAM SEGMENTS THAT ARE WITHIN A FARM.");
  if (cross) {
    put_line(unit,
             "   FULLY ROUTED RUNOFF-RETURNFLOW PRORATED OVER REACHES WITHIN THE FARM AT:        ");
    put_line(unit, "      ROW  COLUMN  SEGMENT_NO.  REACH_NO.  REACH_LENGTH");
    report_lengths(unit, sfr, reaches, "   ACTIVE FARM DRAIN SEGMENT LENGTH: ", farm.DRAINLEN);
  } else {
    put_line(unit,
             "   NO ACTIVE FARM DRAIN REACHES ARE WITHIN THE FARM: NO FULLY-ROUTED RETURNFLOW "
             "POSSIBLE.");
  }
  put_line(unit);
  put_line(unit, "  SEMI-ROUTED RETURNFLOWS:");
  if (cross || reaches.empty())
    put_line(unit,
             "   NO POINT OF RECHARGE FOR SEMI-ROUTED RETURNFLOW SPECIFIED: NO SEMI-ROUTED "
             "RETURNFLOW POSSIBLE.");
  else
    for (const int r : reaches)
      report_reach(unit, sfr, r,
                   searches ? "   SEMI-ROUTED RUNOFF-RETURNFLOW TO A STREAM REACH FOUND NEAREST TO "
                              "THE LOWEST FARM ELEVATION AT:"
                            : "   SEMI-ROUTED RUNOFF-RETURNFLOW TO A SPECIFED STREAM REACH AT:");
}

}  // namespace

void report_farm_reaches(int unit, int KPERIOD, int farm, const SFRDATA& sfr, const ZORDATA& zor) {
  put_line(unit);
  put_line(unit);
  put_line(unit, "ROUTING INFORMATION FOR FARM: ", integer(farm, 8), ", PERIOD ",
           integer(KPERIOD, 4));
  put_line(unit, dashes(51));
  report_deliveries(unit, sfr, zor.settings, zor.farm(farm));
  report_drains(unit, sfr, zor.settings, zor.farm(farm));
}
