#include "farm/routing.hpp"
#include "utilities/listing.hpp"

namespace {

constexpr const char* COLUMNS = "      ROW  COLUMN  SEGMENT NO.  REACH NO.";

/// A reach's cell, segment and place there.
std::string position(const SFRDATA& sfr, int r) {
  const Reach& reach = sfr.reach(r);
  const Cell cell = current<GRIDDATA>().cell_at(reach.cell);
  std::string line("   ");
  return line.append(integer(cell.row, 6))
      .append(integer(cell.column, 8))
      .append(integer(reach.segment, 12))
      .append(integer(reach.number, 11));
}

void report_lengths(int unit, const SFRDATA& sfr, int r) {
  put_line(unit, position(sfr, r), "   ", general_unscaled(sfr.reach(r).length, 15, 8));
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
    put_line(unit, searches ? "   ACTIVATED" : "   DEACTIVATED", " SEARCH FOR REACHES OF ",
             settings.IRDFL == 1 ? "DIVERSION SEGMENTS (CANALS) THAT ARE WITHIN A FARM."
                                 : "ANY STREAM SEGMENTS THAT ARE WITHIN A FARM.");
  if (farm.CANALLEN > 0) {
    put_line(
        unit,
        "   FULLY ROUTED DELIVERY FROM THE FIRST, MOST UPSTREAM REACH OF A SEQUENCE OF REACHES");
    put_line(unit, "   THAT ARE WITHIN THE FARM:");
    put_line(unit, "     HEAD-GATE WITHIN FARM AT:");
    put_line(unit, COLUMNS);
    put_line(unit, position(sfr, farm.canals.front()));
    put_line(unit, "     SEQUENCE OF REACHES WITHIN FARM:");
    put_line(unit, COLUMNS, "  REACH_LENGTH");
    for (const int r : farm.canals) report_lengths(unit, sfr, r);
    put_line(unit, "   ACTIVE FARM CANAL SEGMENT LENGTH: ", general_unscaled(farm.CANALLEN, 15, 8));
  } else {
    put_line(unit,
             "   NO ACTIVE FARM CANAL REACHES ARE WITHIN THE FARM: NO FULLY-ROUTED DIVERSION "
             "POSSIBLE.");
  }
  put_line(unit);
  put_line(unit, "  SEMI-ROUTED DELIVERIES:");
  if (searches || farm.canals.empty())
    put_line(
        unit,
        "   NO POINT OF DIVERSION FOR SEMI-ROUTED DELIVERY SPECIFIED: NO SEMI-ROUTED DIVERSION "
        "POSSIBLE.");
  else
    for (const int r : farm.canals) {
      put_line(unit, "   SEMI-ROUTED DELIVERY FROM A SPECIFIED STREAM REACH AT:");
      put_line(unit, COLUMNS);
      put_line(unit, position(sfr, r));
    }
}

void report_drains(int unit, const SFRDATA& sfr, const FarmSettings& settings, const Farm& farm) {
  const bool searches = !farm.return_point.is_given();
  put_line(unit);
  put_line(unit, " RETURNFLOWS:");
  put_line(unit, "  FULLY-ROUTED RETURNFLOWS:");
  put_line(unit, searches ? "   ACTIVATED" : "   DEACTIVATED", " SEARCH FOR REACHES OF ",
           settings.IRRFL == 1 ? "NON-DIVERSION" : "ANY STREAM",
           " SEGMENTS THAT ARE WITHIN A FARM.");
  if (farm.DRAINLEN > 0) {
    put_line(unit,
             "   FULLY ROUTED RUNOFF-RETURNFLOW PRORATED OVER REACHES WITHIN THE FARM AT:        ");
    put_line(unit, "      ROW  COLUMN  SEGMENT_NO.  REACH_NO.  REACH_LENGTH");
    for (const Drain& drain : farm.drains) report_lengths(unit, sfr, drain.reach);
    put_line(unit, "   ACTIVE FARM DRAIN SEGMENT LENGTH: ", general_unscaled(farm.DRAINLEN, 15, 8));
  } else {
    put_line(unit,
             "   NO ACTIVE FARM DRAIN REACHES ARE WITHIN THE FARM: NO FULLY-ROUTED RETURNFLOW "
             "POSSIBLE.");
  }
  put_line(unit);
  put_line(unit, "  SEMI-ROUTED RETURNFLOWS:");
  if (farm.DRAINLEN > 0 || farm.drains.empty()) {
    put_line(unit,
             "   NO POINT OF RECHARGE FOR SEMI-ROUTED RETURNFLOW SPECIFIED: NO SEMI-ROUTED "
             "RETURNFLOW POSSIBLE.");
    return;
  }
  for (const Drain& drain : farm.drains) {
    put_line(unit, searches ? "   SEMI-ROUTED RUNOFF-RETURNFLOW TO A STREAM REACH FOUND NEAREST TO "
                              "THE LOWEST FARM ELEVATION AT:"
                            : "   SEMI-ROUTED RUNOFF-RETURNFLOW TO A SPECIFED STREAM REACH AT:");
    put_line(unit, COLUMNS);
    put_line(unit, position(sfr, drain.reach));
  }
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
