// What the listing, or a file of its own, tells about the best acreage of a farm.

#include "farm/acreage.hpp"
#include "farm/farm_files.hpp"
#include "utilities/listing.hpp"

namespace {

/// Values of IOPTPR; negative ones ask for the same in the listing.
enum AcreageReport : int { supply_report = 2, field_report, tableau_report };

std::string title_of(const AcreageTitle& title) {
  return "       PERIOD: " + std::string(integer(title.PERNUM, 4)) +
         ",    STEP:" + std::string(integer(title.STEPNUM, 4)) +
         ",    FARM #:" + std::string(integer(title.farm, 9));
}

/// The linear program: the gains, then for each constraint its limit and the coefficients with the
/// sign turned.
void put_tableau(int unit, const AcreageTitle& title, const std::vector<FarmField>& fields,
                 const Sources& most) {
  // The same order as in find_best_acreage, so that the columns match the program's variables.
  constexpr std::array<double Sources::*, 3> SOURCES = {&Sources::wells, &Sources::canal,
                                                        &Sources::not_routed};
  put_line(unit, " ");
  put_line(unit, " ACREAGE OPTIMIZATION - TABLEAU MATRIX:", title_of(title));
  put_line(unit);
  // Each row holds one leading number and then a block of all fields for each source: 4 fields
  // make 1 + 3 * 4 = 13 numbers.
  const auto put_row = [&](double first, auto coefficient) {
    std::string line(general_unscaled(first, 10, 4));
    for (std::size_t source = 0; source < SOURCES.size(); ++source)
      for (const FarmField& field : fields)
        line.append(general_unscaled(coefficient(source, field), 10, 4));
    put_line(unit, line);
  };
  // The row of gains has no limit, so it starts with 0.
  put_row(0,
          [&](std::size_t source, const FarmField& field) { return field.gain.*SOURCES[source]; });
  for (std::size_t limited = 0; limited < SOURCES.size(); ++limited)
    put_row(most.*SOURCES[limited], [&](std::size_t source, const FarmField& field) {
      // Only the block of the limited source has coefficients. Needs appear here in their own
      // units, not divided by the largest one as in the program that was solved.
      return source == limited ? -field.need : 0;
    });
  // Fields are told apart by address, which works because both loops run over the same vector.
  // Each row has -1 in the field's column of all three blocks.
  for (const FarmField& limited : fields)
    put_row(limited.area,
            [&](std::size_t, const FarmField& field) { return &field == &limited ? -1.0 : 0.0; });
}

void put_fields(int unit, const ZORDATA& zor, const std::vector<FarmField>& fields) {
  put_line(unit, " ");
  put_line(unit, "FRACTIONS OF OPTIMIZED CELL AREAS:");
  put_line(unit);
  put_line(unit, blanks(22), "A-tot-opt/  A-gw-opt /  A-sw-opt /  A-nr-opt /");
  put_line(unit, "  Row  Col  Crop-ID", blanks(3), "A-tot-max   A-tot-opt   A-tot-opt   A-tot-opt");
  put_line(unit);
  for (const FarmField& field : fields) {
    const FarmCell& cell = zor.cells[std::size_t(field.cell - 1)];
    const Sources& areas = field.irrigated;
    // A field that gets no water shows shares of 0 instead of 0 / 0. The first column is a part of
    // the field, the others are parts of the irrigated area: 60 from wells and 40 from the canal
    // on a field of 400 give 0.25, 0.6, 0.4 and 0.
    const auto share = [&](double area) { return areas.sum() > 0 ? area / areas.sum() : 0; };
    put_line(unit, integer(cell.row, 5), integer(cell.column, 5), integer(cell.crop, 9),
             fixed(areas.sum() / field.area, 12, 7), fixed(share(areas.wells), 12, 7),
             fixed(share(areas.canal), 12, 7), fixed(share(areas.not_routed), 12, 7));
  }
}

void put_unprofitable(int unit, const Sources& most, const Sources& used) {
  constexpr double NEARLY_ALL = 0.995;
  // The margin keeps rounding from passing for unused water: of 1000, a use of 994 counts as left
  // and 996 doesn't. A source that has nothing and gives nothing isn't left either, as 0 is not
  // below 0.
  const auto is_left = [&](double Sources::*of) { return used.*of < NEARLY_ALL * (most.*of); };
  // Returns before the heading, which would otherwise stand without any source below it.
  if (!is_left(&Sources::wells) && !is_left(&Sources::canal) && !is_left(&Sources::not_routed))
    return;
  put_line(unit);
  put_line(unit,
           " RESOURCES THAT ARE AVAILABLE AT THE RATE OF A CONSTRAINED SUPPLY BUT ARE NOT (FULLY) "
           "PROFITABLE");
  put_line(unit, " ARE ONLY SUPPLIED TO THE FARM AT THE RATE OF THE OPTIMIZED DEMAND:");
  put_line(unit);
  put_line(unit, "     OPTIMIZED DEMAND          < CONSTRAINED SUPPLY");
  put_line(unit, "     ----------------            ------------------");
  if (is_left(&Sources::wells))
    put_line(unit, " ==> GROUNDWATER PUMPING REQ.  < CUMULATIVE MAXIMUM CAPACITY");
  if (is_left(&Sources::canal))
    put_line(unit, " ==> ROUTED SURFACE-WATER REQ. < AVAILABLE ROUTED SW DELIVERY");
  if (is_left(&Sources::not_routed))
    put_line(unit, " ==> NON-ROUTED SW. REQ.       < AVAILABLE NON-ROUTED SW DELIVERY");
}

void put_supply(int unit, const Sources& water, const char* wells, const char* canal,
                const char* not_routed) {
  put_line(unit, " ", wells, exponent(water.wells, 9, 3), canal, exponent(water.canal, 9, 3),
           not_routed, exponent(water.not_routed, 9, 3));
}

}  // namespace

void report_acreage(ZORDATA& zor, const AcreageTitle& title, const std::vector<FarmField>& fields,
                    const Sources& most, const Sources& used) {
  // The sign picks only the place and the size picks the content, so -3 writes the same as 3, but
  // to the listing.
  const int IOPTPR = zor.settings.IOPTPR, report = std::abs(IOPTPR);
  if (report < supply_report) return;
  const int unit = IOPTPR < 0 ? listing() : farm_output(zor, "ACR_OPT.OUT");
  // The tableau replaces the rest of the report, flow rates included.
  if (report == tableau_report) {
    put_tableau(unit, title, fields, most);
    return;
  }
  put_line(unit);
  put_line(unit);
  put_line(unit, "ORIGINAL & OPTIMIZED FLOWRATES", title_of(title));
  put_line(unit, dashes(84));
  put_line(unit, " ");
  // Counts the fields passed in; list_fields leaves out cells without crops.
  put_line(unit, "NO. OF CELLS IN FARM: ", integer(int(fields.size()), 5), " ");
  put_line(unit);
  put_supply(unit, most, "ORIGINAL AVAILABLE SUPPLY>>      QMAXF:      ", "  R-SWD-INI:    ",
             "  NR-SWD-INI:    ");
  // The table of fields stands between available and used water. Other values that get this far
  // give just the flow rates.
  if (report == field_report) put_fields(unit, zor, fields);
  put_line(unit, " ");
  put_supply(unit, used, "OPTIMIZED FINAL DEMAND>>         QREQ-FIN:   ", "  R-SWD-FIN:    ",
             "  NR-SWD-FIN:    ");
  // Compares the same two sets of flows that were just printed, and adds nothing if nearly all
  // water is used.
  put_unprofitable(unit, most, used);
  put_line(unit);
  put_line(unit);
}
