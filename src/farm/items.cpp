#include "farm/items.hpp"

#include <algorithm>
#include <string>

#include "farm/cells.hpp"
#include "farm/climate.hpp"
#include "farm/tables.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"

namespace {

void read_efficiencies(int unit, ZORDATA& zor) {
  const int crops = zor.settings.NCROP;
  Table table(unit, zor.crops.size() + 3,
              {2, crops + 1, true});  // the last two fields are left out
  for (Farm& farm : zor.farms) {
    InputLine words = table.next_record();
    farm.OFE.resize(std::size_t(crops));
    int field = 1;
    for (double& efficiency : farm.OFE) efficiency = table.next_value(words, ++field);
    // A 0 gives the first crop's efficiency to that crop and to all before it.
    const auto last_zero = std::find(farm.OFE.rbegin(), farm.OFE.rend(), 0.0).base();
    std::fill(farm.OFE.begin(), last_zero, crops > 0 ? farm.OFE.front() : 0);
  }
}

// --- Soils ---

struct NamedSoil {
  std::string_view name;
  std::array<double, 5> coefficients;
};
constexpr NamedSoil NAMED_SOILS[] = {{"SILT", {0.32, -0.329, 2.852, 1.303, -2.042}},
                                     {"SANDYLOAM", {0.201, -0.195, 3.083, 3.201, -3.903}},
                                     {"SILTYCLAY", {0.348, -0.327, 1.731, 0.53, -0.377}}};

/// Whether the next word can only be a number; any other is the soil's name.
bool number_follows(InputLine words) {
  const std::string_view word = UGETWORD(words);
  return !word.empty() && std::string_view("+-.0123456789").find(word.front()) != word.npos;
}

void read_soils(int unit, ZORDATA& zor) {
  Table table(unit, 7, {2, 2});
  zor.soils.resize(std::size_t(zor.settings.NSOIL) + 1);
  for (std::size_t s = 1; s < zor.soils.size(); ++s) {
    FarmSoil& soil = zor.soils[s];
    InputLine words = table.next_record();
    if (number_follows(words)) soil.capillary_fringe = table.next_value(words, 2);
    int field = 2;
    for (double& coefficient : soil.coefficients)
      if (number_follows(words)) coefficient = table.next_value(words, ++field);
    const std::string name = next_upper_word(words);
    for (const NamedSoil& known : NAMED_SOILS)
      if (known.name == name) soil.coefficients = known.coefficients;
  }
}

void check_soil_map(const ZORDATA& zor) {
  bool is_complete = true;
  const GRIDDATA& grid = current<GRIDDATA>();
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column) {
      if (zor.SOILID(column, row) != 0 || zor.FARMID(column, row) == 0) continue;
      if (is_complete) {
        list_line();
        list_line();
        list_line(" SOIL-ID CANNOT BE ZERO IN CELLS THAT HOLD A NON-ZERO FARM-ID:");
        list_line(" -------------------------------------------------------------");
        list_line(" (   ROW) (COLUMN)");
      }
      is_complete = false;
      list_line("  ", integer(row, 6), "   ", integer(column, 6));
    }
  if (!is_complete) halt_after_telling("cells of farms have no soil");
}

// --- Crops ---

void read_crop_map(int unit, ZORDATA& zor) {
  UREADI2D(zor.CROPID, "     CROP IDENTIFICATION", 0, unit);
  plant_crops(zor);
}

/// Prints two or three shares of each crop.
void print_shares(const std::vector<Crop>& crops, std::initializer_list<double Crop::*> shares) {
  int number = 0;
  for (const Crop& crop : crops) {
    std::string line = " " + std::string(integer(++number, 4));
    for (double Crop::*const share : shares) line.append(fixed(crop.*share, 15, 3));
    list_line(line);
  }
}

void read_use_shares(int unit, std::vector<Crop>& crops) {
  const auto shares = {&Crop::transpired, &Crop::rain_evaporated, &Crop::irrigation_evaporated};
  read_table(unit, crops, shares, {2, 4, true});
  list_line(" ");
  list_line("Transpiratory and Evaporative Fractions of Crop Consumptive Use");
  list_line("    % Transpiration % Evap. for Precip. % Evap. for Irrig.");
  print_shares(crops, shares);
}

void read_runoff_shares(int unit, std::vector<Crop>& crops) {
  const auto shares = {&Crop::rain_runoff, &Crop::irrigation_runoff};
  read_table(unit, crops, shares, {2, 3, true});
  list_line(" ");
  list_line("FRACTIONS OF IN-EFFICIENT LOSSES TO SW-RUNOFF FROM ");
  list_line("     PRECIPITATION:  IRRIGATION:");
  print_shares(crops, shares);
}

void read_prices(int unit, std::vector<Farm>& farms) {
  using P = WaterPrices;
  read_table(unit, farms, [](Farm& farm) -> WaterPrices& { return farm.prices; },
             {&P::well, &P::well_by_lift, &P::cell_by_lift, &P::well_by_distance, &P::canal,
              &P::canal_by_lift, &P::canal_by_distance, &P::not_routed},
             {2, 9, true});
}

// --- Deliveries that no stream carries ---

/// A farm's deliveries by type, as they are read.
struct DeliveryRecord {
  double volume, rank, use;
};
using DeliveryRecords = std::vector<std::vector<DeliveryRecord>>;  // of each farm

/// Prints a line for each farm, with a number for each of its deliveries.
template <class Farms, class Number>
void print_deliveries(std::string_view heading, const Farms& farms, Number number) {
  list_line();
  list_line(" FARM-ID  ", heading);
  int farm = 0;
  for (const auto& deliveries : farms) {
    std::string line = " " + std::string(integer(++farm, 6));
    for (const auto& delivery : deliveries) line.append(number(delivery));
    list_line(line);
  }
}

constexpr const char* USE_FLAGS =
    "USE-FLAG:\n"
    "         0 = SUFFICIENT USE\n"
    "         1 = ABSOLUTE USE (RECHARGE SURPLUS BACK INTO CANAL)\n"
    "         2 = ABSOLUTE USE (INJECT SURPLUS INTO FARM-WELLS)";

/// Puts a delivery at its rank; rank 0 is not delivered.
void rank_delivery(const DeliveryRecord& record, const InputLine& words, double length,
                   const FarmSettings& settings, std::vector<Delivery>& ranked) {
  if (!(record.rank > -1 && record.rank < settings.MAXNRDTYP + 1.0))
    bad_input(words, "THE RANK OF A NON-ROUTED DELIVERY MUST BE 0 TO MAXNRDTYP");
  if (!(record.use > -settings.NFARM - 1.0 && record.use < 3))
    bad_input(words, "THE USE-FLAG OF A NON-ROUTED DELIVERY MUST BE 0, 1, 2, OR MINUS A FARM");
  if (record.rank < 1) return;
  if (length <= 0 && record.volume != 0)
    bad_input(words, "A PERIOD WITHOUT LENGTH CANNOT DELIVER A VOLUME");
  ranked[std::size_t(record.rank) - 1] = {record.volume == 0 ? 0 : record.volume / length,
                                          int(record.use)};
}

void read_deliveries(int unit, int KPERIOD, ZORDATA& zor) {
  const FarmSettings& settings = zor.settings;
  const auto types = std::size_t(settings.MAXNRDTYP);
  const double length = double(current<GRIDDATA>().PERLEN(KPERIOD));
  Table table(unit, 3 * types + 1, {0, 0, true});
  DeliveryRecords records;
  std::vector<std::vector<Delivery>> ranked;
  for (Farm& farm : zor.farms) {
    InputLine words = table.next_record();
    farm.deliveries.assign(types, {});
    int field = 1;
    for (DeliveryRecord& record : records.emplace_back(types)) {
      for (double* const value : {&record.volume, &record.rank, &record.use})
        *value = table.next_value(words, ++field);
      rank_delivery(record, words, length, settings, farm.deliveries);
    }
    ranked.push_back(farm.deliveries);
  }

  list_line();
  list_line(" UNRANKED LIST OF NON-ROUTED DELIVERIES TO FARMS [L3]:");
  std::string heading = " TYPE:  ";
  for (int type = 1; type <= settings.MAXNRDTYP; ++type) heading.append(integer(type, 12));
  list_line(heading);
  const auto code = [](double value) { return integer(int(value), 12); };
  print_deliveries("VOLUME:", records, [](auto& r) { return exponent(r.volume, 12, 3); });
  print_deliveries("PRIORITY RANK OF NRD-TYPE:", records, [&](auto& r) { return code(r.rank); });
  print_deliveries(USE_FLAGS, records, [&](auto& r) { return code(r.use); });
  list_line();
  list_line(" LIST OF NON-ROUTED DELIVERIES IN RANKED SEQUENCE [L3/T]:");
  print_deliveries("RATE:", ranked, [](auto& d) { return exponent(d.rate, 12, 3); });
  print_deliveries(USE_FLAGS, ranked, [](auto& d) { return integer(d.use, 12); });
}

// --- Water from streams ---

/// Reads a place for each farm where it takes water from the streams or returns it.
void read_points(int unit, std::vector<Farm>& farms, StreamPoint Farm::*point,
                 std::string_view title) {
  using P = StreamPoint;
  read_table(unit, farms, [point](Farm& farm) -> StreamPoint& { return farm.*point; },
             {&P::row, &P::column, &P::segment, &P::reach});
  list_line();
  list_line(" ", title);
  list_line(" FARM-ID    ROW    COLUMN   SEGMENT     REACH");
  int number = 0;
  for (const Farm& farm : farms) {
    const StreamPoint& p = farm.*point;
    list_line(" ", integer(++number, 7), integer(p.row, 7), integer(p.column, 10),
              integer(p.segment, 10), integer(p.reach, 10));
  }
}

void read_allotment_height(int unit, ZORDATA& zor) {
  FreeList(unit, "THE ALLOTMENT HEIGHT").read(&zor.ALLOTHT, 1);
  list_line();
  list_line(" FARM ALLOTMENT HEIGHT [L]: ", fixed(zor.ALLOTHT, 7, 3));
}

void read_water_calls(int unit, std::vector<Farm>& farms) {
  read_table(unit, farms, {&Farm::water_call}, {0, 0, true});
  list_line();
  list_line(" FARM-ID  WATER RIGHTS CALL [L3/T]");
  int number = 0;
  for (const Farm& farm : farms)
    list_line(" ", integer(++number, 6), fixed(farm.water_call, 19, 4));
}

void read_maps(int unit, ZORDATA& zor) {
  UREADD2D(zor.GSURF, "          GROUND SURFACE", 0, unit);
  UREADI2D(zor.FARMID, "     FARM IDENTIFICATION", 0, unit);
}

void read_soils_and_make_cells(int unit, ZORDATA& zor) {
  UREADI2D(zor.SOILID, "SOIL TYPE IDENTIFICATION", 0, unit);
  read_soils(unit, zor);
  check_soil_map(zor);
  make_farm_cells(zor);
}

}  // namespace

void read_items(int unit, Timing now, int KPERIOD, ZORDATA& zor) {
  using C = Crop;
  const FarmSettings& s = zor.settings;
  const bool once = now == read_once;
  std::vector<Crop>& crops = zor.crops;
  if (once) read_maps(unit, zor);
  if (s.IEFFL == now) read_efficiencies(unit, zor);
  if (once) read_soils_and_make_cells(unit, zor);
  if ((s.INONIRRSP >= 0) == once) read_crop_map(unit, zor);
  if (s.IRTFL == now) read_table(unit, crops, {&C::root_depth}, {2, 2});
  if (!once && s.ICUFL != daily_series)
    read_table(unit, crops, {&C::use, &C::no_irrigation}, {2, 2});
  if (!once && !zor.REFET.empty()) UREADD2D(zor.REFET, " REF. EVAPOTRANSPIRATION", 0, unit);
  if (s.IFTEFL == now) read_use_shares(unit, crops);
  if (s.IIESWFL == now) read_runoff_shares(unit, crops);
  if (once && s.roots_are_limited())
    read_table(unit, crops, {&C::P1, &C::P2, &C::P3, &C::P4}, {2, 5, true});
  if (once && s.is_daily()) read_daily_series(unit, zor);
  if (s.IPFL == now) UREADD2D(zor.PFLUX, "      PRECIPITATION FLUX", 0, unit);
  if (once && s.IDEFFL == fallow_some_crops) read_table(unit, crops, {&C::may_lie_fallow});
  if (s.chooses_acreage() && s.IBEN == now)
    read_table(unit, crops, {&C::yield_by_use, &C::yield_without_use, &C::price}, {0, 0, true});
  if (s.chooses_acreage() && s.ICOST == now) read_prices(unit, zor.farms);
  if (!once && s.INONRDFL == 1) read_deliveries(unit, KPERIOD, zor);
  if (s.ISRDFL == now)
    read_points(unit, zor.farms, &Farm::delivery_point,
                once ? "SEMI-ROUTED DELIVERIES TO FARMS (LOCATION OF DIVERSION-POINT):"
                     : "SEMI-ROUTED DELIVERIES TO FARMS (LOCATION OF DIVERSION-POINTS):");
  if (s.ISRRFL == now)
    read_points(unit, zor.farms, &Farm::return_point,
                "SEMI-ROUTED RUNOFF-RETURNFLOW FROM FARMS (LOCATION WHERE RUNOFF ENTERS A STREAM "
                "REACH):");
  if (!once && s.IALLOT == equal_height) read_allotment_height(unit, zor);
  if (!once && s.IALLOT == rights_with_calls) read_water_calls(unit, zor.farms);
}
