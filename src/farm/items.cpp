/*
 * Reads the input items of the farms, either those given once for the run or those of one stress
 * period. The order of the calls in read_items is the order of the items on the unit, so moving
 * one makes the later ones read the wrong records. Tables fill members of the crops, farms and
 * soils directly, and most readers print what they read. The maps of farms and soils must be there
 * before the soils are checked and the farm cells are made.
 */
#include "farm/items.hpp"

#include <algorithm>
#include <numeric>
#include <string>

#include "farm/cells.hpp"
#include "farm/climate.hpp"
#include "farm/tables.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"

namespace {

// Reads a record for each farm with an efficiency for each crop, then replaces zeros. The result
// depends on where the last 0 stands, not on how many there are.
void read_efficiencies(int unit, ZORDATA& zor) {
  const int crops = zor.settings.NCROP;
  const TableFormat format{"EFFICIENCIES", {2, crops + 1, true}, 1, true};
  Table table(unit, format, zor.crops.size() + 3, zor.farms.size());  // the last two are left out
  for (Farm& farm : zor.farms) {
    farm.OFE.resize(std::size_t(crops));
    table.next_record();
    for (double& efficiency : farm.OFE) table.take(efficiency);
    // A 0 gives the first crop's efficiency to that crop and to all before it.
    const auto last_zero = std::find(farm.OFE.rbegin(), farm.OFE.rend(), 0.0).base();
    // The search from the back ends just behind the last 0, or at the beginning if there is none,
    // and then nothing is filled. So 0.7, 0.6, 0, 0.8 becomes 0.7, 0.7, 0.7, 0.8. Without crops
    // there is no front to read, hence the test.
    std::fill(farm.OFE.begin(), last_zero, crops > 0 ? farm.OFE.front() : 0);
  }
  table.finish();
}

// --- Soils ---

struct NamedSoil {
  std::string_view name;
  std::array<double, 5> coefficients;
};
constexpr NamedSoil NAMED_SOILS[] = {{"SILT", {0.32, -0.329, 2.852, 1.303, -2.042}},
                                     {"SANDYLOAM", {0.201, -0.195, 3.083, 3.201, -3.903}},
                                     {"SILTYCLAY", {0.348, -0.327, 1.731, 0.53, -0.377}}};

/// A record may end early, with the soil's name.
void read_soils(int unit, ZORDATA& zor) {
  // Place 0 stays unused so that the numbers of the soils, which begin at 1, are the indices.
  zor.soils.resize(std::size_t(zor.settings.NSOIL) + 1);
  Table table(unit, {"SOILS", {2, 2}, 1}, 7, zor.soils.size() - 1);
  for (std::size_t s = 1; s < zor.soils.size(); ++s) {
    FarmSoil& soil = zor.soils[s];
    table.next_record();
    // Each number is taken only if one follows, so a record can give the fringe and then a name in
    // place of the coefficients.
    if (table.number_follows()) table.take(soil.capillary_fringe);
    for (double& coefficient : soil.coefficients)
      if (table.number_follows()) table.take(coefficient);
    const std::string name = table.take_name();
    // A known name replaces all five coefficients, even those just read. An unknown or missing one
    // leaves them as they are.
    for (const NamedSoil& known : NAMED_SOILS)
      if (known.name == name) soil.coefficients = known.coefficients;
  }
  table.finish();
}

// Lists all the cells that have a farm but no soil before it stops the run, so that the user can
// mend the map in one go.
void check_soil_map(const ZORDATA& zor) {
  bool is_complete = true;
  const GRIDDATA& grid = current<GRIDDATA>();
  for (int row = 1; row <= grid.NROWS; ++row)
    for (int column = 1; column <= grid.NCOLS; ++column) {
      if (zor.SOILID(column, row) != 0 || zor.FARMID(column, row) == 0) continue;
      // The heading is printed only before the first such cell.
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
  if (!is_complete) stop_run("CELLS OF FARMS HAVE NO SOIL");
}

// --- Crops ---

void read_crop_map(int unit, ZORDATA& zor) {
  // The map has to be read before the crops are planted from it.
  UREADI2D(zor.CROPID, "     CROP IDENTIFICATION", 0, unit);
  plant_crops(zor);
}

/// Reads two or three shares of each crop's use or losses, and prints them.
void read_shares(int unit, const char* title, std::vector<Crop>& crops,
                 std::initializer_list<double Crop::*> shares, const char* heading) {
  // A record holds the crop's number and then its shares, so two shares make 3 numbers and three
  // make 4.
  const int last = int(shares.size()) + 1;
  // The returned numbers label the printed lines.
  const std::vector<int> numbers =
      read_table(unit, {title, {2, last, true}, TableFormat::ALL, true}, crops, shares);
  list_line(" ");
  list_line(heading);
  for (std::size_t c = 0; c < crops.size(); ++c) {
    std::string line = " " + std::string(integer(numbers[c], 4));
    for (double Crop::*const share : shares) line.append(fixed(crops[c].*share, 15, 3));
    list_line(line);
  }
}

void read_use_shares(int unit, std::vector<Crop>& crops) {
  // The members stand in the order of the columns, both in the input and under the heading.
  read_shares(unit, "PARTS OF THE USE", crops,
              {&Crop::transpired, &Crop::rain_evaporated, &Crop::irrigation_evaporated},
              "Transpiratory and Evaporative Fractions of Crop Consumptive Use\n"
              "    % Transpiration % Evap. for Precip. % Evap. for Irrig.");
}

void read_runoff_shares(int unit, std::vector<Crop>& crops) {
  read_shares(unit, "RUNOFF", crops, {&Crop::rain_runoff, &Crop::irrigation_runoff},
              "FRACTIONS OF IN-EFFICIENT LOSSES TO SW-RUNOFF FROM \n"
              "     PRECIPITATION:  IRRIGATION:");
}

void read_prices(int unit, std::vector<Farm>& farms) {
  using P = WaterPrices;
  // The function leads from a farm to its prices, so the members listed are those of WaterPrices.
  // With the farm's number the eight prices make the 9 numbers of a record.
  read_table(unit, {"PRICES OF WATER", {2, 9, true}}, farms,
             [](Farm& farm) -> WaterPrices& { return farm.prices; },
             {&P::well, &P::well_by_lift, &P::cell_by_lift, &P::well_by_distance, &P::canal,
              &P::canal_by_lift, &P::canal_by_distance, &P::not_routed});
}

// --- Deliveries that no stream carries ---

/// A farm's deliveries by type, as they are read.
struct DeliveryRecord {
  // Rank and use are whole numbers by meaning but are read as doubles, so their range can be
  // tested before they are converted to int.
  double volume, rank, use;
};
using DeliveryRecords = std::vector<std::vector<DeliveryRecord>>;  // of each farm

/// Prints a line for each farm, with a value for each of its deliveries.
template <class Farms, class Value>
void print_deliveries(std::string_view heading, const std::vector<int>& numbers, const Farms& farms,
                      Value value) {
  list_line();
  list_line(" FARM-ID  ", heading);
  for (std::size_t f = 0; f < farms.size(); ++f) {
    std::string line = " " + std::string(integer(numbers[f], 6));
    for (const auto& delivery : farms[f]) line.append(value(delivery));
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
  // The test is written as the negation of what is valid, so a NaN fails it, too. The open bounds
  // allow for the cut to a whole number: with MAXNRDTYP 3 a rank of 3.5 passes and becomes 3, and
  // 4 is refused.
  if (!(record.rank > -1 && record.rank < settings.MAXNRDTYP + 1.0))
    bad_input(words, "THE RANK OF A NON-ROUTED DELIVERY MUST BE 0 TO MAXNRDTYP");
  // The same holds here: with 5 farms, values above -6 and below 3 pass and are cut to -5 to 2.
  if (!(record.use > -settings.NFARM - 1.0 && record.use < 3))
    bad_input(words, "THE USE-FLAG OF A NON-ROUTED DELIVERY MUST BE 0, 1, 2, OR MINUS A FARM");
  // Unranked deliveries leave before the length is tested, so their volume doesn't matter.
  if (record.rank < 1) return;
  if (length <= 0 && record.volume != 0)
    bad_input(words, "A PERIOD WITHOUT LENGTH CANNOT DELIVER A VOLUME");
  // Turns the volume of the period into a rate: 600 over a length of 30 gives 20. A volume of 0 is
  // not divided, as the length may be 0, too. Rank 1 goes to place 0.
  ranked[std::size_t(record.rank) - 1] = {record.volume == 0 ? 0 : record.volume / length,
                                          int(record.use)};
}

void read_deliveries(int unit, int KPERIOD, ZORDATA& zor) {
  const FarmSettings& settings = zor.settings;
  const auto types = std::size_t(settings.MAXNRDTYP);
  const double length = double(current<GRIDDATA>().PERLEN(KPERIOD));
  // Each record has the farm's number and three values for each type of delivery.
  Table table(unit, {"OTHER DELIVERIES", {0, 0, true}, 1}, 3 * types + 1, zor.farms.size());
  DeliveryRecords records;
  std::vector<std::vector<Delivery>> ranked;
  for (Farm& farm : zor.farms) {
    table.next_record();
    // Clears the deliveries of the period before, so a rank that no record names holds an empty
    // delivery.
    farm.deliveries.assign(types, {});
    for (DeliveryRecord& record : records.emplace_back(types)) {
      for (double* const value : {&record.volume, &record.rank, &record.use}) table.take(*value);
      rank_delivery(record, table.record(), length, settings, farm.deliveries);
    }
    // A copy is kept in the same nested form as the records, so that one function can print both
    // lists.
    ranked.push_back(farm.deliveries);
  }
  // The lists as read carry the farm numbers of the records, and the ranked lists carry 1, 2, 3
  // and so on, the places of the farms in zor.farms.
  const std::vector<int>& numbers = table.finish();
  std::vector<int> farms(numbers.size());
  std::iota(farms.begin(), farms.end(), 1);

  list_line();
  list_line(" UNRANKED LIST OF NON-ROUTED DELIVERIES TO FARMS [L3]:");
  std::string heading = " TYPE:  ";
  for (int type = 1; type <= settings.MAXNRDTYP; ++type) heading.append(integer(type, 12));
  list_line(heading);
  const auto code = [](double value) { return integer(int(value), 12); };
  print_deliveries("VOLUME:", numbers, records, [](auto& r) { return exponent(r.volume, 12, 3); });
  print_deliveries("PRIORITY RANK OF NRD-TYPE:", numbers, records,
                   [&](auto& r) { return code(r.rank); });
  print_deliveries(USE_FLAGS, numbers, records, [&](auto& r) { return code(r.use); });
  list_line();
  list_line(" LIST OF NON-ROUTED DELIVERIES IN RANKED SEQUENCE [L3/T]:");
  print_deliveries("RATE:", farms, ranked, [](auto& d) { return exponent(d.rate, 12, 3); });
  print_deliveries(USE_FLAGS, farms, ranked, [](auto& d) { return integer(d.use, 12); });
}

// --- Water from streams ---

/// Reads a place for each farm where it takes water from the streams or returns it.
void read_points(int unit, const char* title, std::vector<Farm>& farms, StreamPoint Farm::*point,
                 std::string_view heading) {
  using P = StreamPoint;
  // The caller chooses by a pointer to member which of a farm's points is filled, so deliveries
  // and returns share this reader.
  const std::vector<int> numbers = read_table(
      unit, {title, {}, 1}, farms, [point](Farm& farm) -> StreamPoint& { return farm.*point; },
      {&P::row, &P::column, &P::segment, &P::reach});
  list_line();
  list_line(" ", heading);
  list_line(" FARM-ID    ROW    COLUMN   SEGMENT     REACH");
  for (std::size_t f = 0; f < farms.size(); ++f) {
    const StreamPoint& p = farms[f].*point;
    list_line(" ", integer(numbers[f], 7), integer(p.row, 7), integer(p.column, 10),
              integer(p.segment, 10), integer(p.reach, 10));
  }
}

void read_allotment_height(int unit, ZORDATA& zor) {
  FreeList(unit, "THE ALLOTMENT HEIGHT").read(&zor.ALLOTHT, 1);
  list_line();
  list_line(" FARM ALLOTMENT HEIGHT [L]: ", fixed(zor.ALLOTHT, 7, 3));
}

void read_water_calls(int unit, std::vector<Farm>& farms) {
  const std::vector<int> numbers =
      read_table(unit, {"WATER CALLS", {0, 0, true}}, farms, {&Farm::water_call});
  list_line();
  list_line(" FARM-ID  WATER RIGHTS CALL [L3/T]");
  for (std::size_t f = 0; f < farms.size(); ++f)
    list_line(" ", integer(numbers[f], 6), fixed(farms[f].water_call, 19, 4));
}

void read_maps(int unit, ZORDATA& zor) {
  UREADD2D(zor.GSURF, "          GROUND SURFACE", 0, unit);
  UREADI2D(zor.FARMID, "     FARM IDENTIFICATION", 0, unit);
}

void read_soils_and_make_cells(int unit, ZORDATA& zor) {
  UREADI2D(zor.SOILID, "SOIL TYPE IDENTIFICATION", 0, unit);
  // The coefficients come after the map on the unit. The check needs SOILID and the FARMID that
  // read_maps has read, and the cells are made only once it has passed.
  read_soils(unit, zor);
  check_soil_map(zor);
  make_farm_cells(zor);
}

}  // namespace

// Is called with read_once for the items of the whole run and with another timing for those of a
// stress period. An item whose flag equals the timing is read in that call, and one whose flag
// matches neither is skipped.
void read_items(int unit, Timing now, int KPERIOD, ZORDATA& zor) {
  using C = Crop;
  const FarmSettings& s = zor.settings;
  const bool once = now == read_once;
  std::vector<Crop>& crops = zor.crops;
  if (once) read_maps(unit, zor);
  if (s.IEFFL == now) read_efficiencies(unit, zor);
  if (once) read_soils_and_make_cells(unit, zor);
  // With INONIRRSP of 0 or more the crop map is read once; with a negative value it is read in the
  // calls for the stress periods instead.
  if ((s.INONIRRSP >= 0) == once) read_crop_map(unit, zor);
  if (s.IRTFL == now) read_table(unit, {"ROOT DEPTHS", {2, 2}}, crops, {&C::root_depth});
  // Daily series replace this table; they are read once, further below.
  if (!once && s.ICUFL != daily_series)
    read_table(unit, {"CROP USE", {2, 2}, 2}, crops, {&C::use, &C::no_irrigation});
  // An empty array means that no reference evapotranspiration is expected on the unit.
  if (!once && !zor.REFET.empty()) UREADD2D(zor.REFET, " REF. EVAPOTRANSPIRATION", 0, unit);
  if (s.IFTEFL == now) read_use_shares(unit, crops);
  if (s.IIESWFL == now) read_runoff_shares(unit, crops);
  if (once && s.roots_are_limited())
    read_table(unit, {"LIMITS OF THE ROOTS", {2, 5, true}}, crops,
               {&C::P1, &C::P2, &C::P3, &C::P4});
  if (once && s.is_daily()) read_daily_series(unit, zor);
  if (s.IPFL == now) UREADD2D(zor.PFLUX, "      PRECIPITATION FLUX", 0, unit);
  if (once && s.IDEFFL == fallow_some_crops)
    read_table(unit, {"FALLOW CROPS"}, crops, {&C::may_lie_fallow});
  if (s.chooses_acreage() && s.IBEN == now)
    read_table(unit, {"YIELDS", {0, 0, true}}, crops,
               {&C::yield_by_use, &C::yield_without_use, &C::price});
  if (s.chooses_acreage() && s.ICOST == now) read_prices(unit, zor.farms);
  // Needs the stress period, as its length turns the volumes into rates.
  if (!once && s.INONRDFL == 1) read_deliveries(unit, KPERIOD, zor);
  if (s.ISRDFL == now)
    read_points(unit, "POINTS OF DELIVERY", zor.farms, &Farm::delivery_point,
                once ? "SEMI-ROUTED DELIVERIES TO FARMS (LOCATION OF DIVERSION-POINT):"
                     : "SEMI-ROUTED DELIVERIES TO FARMS (LOCATION OF DIVERSION-POINTS):");
  if (s.ISRRFL == now)
    read_points(unit, "POINTS OF RETURN", zor.farms, &Farm::return_point,
                "SEMI-ROUTED RUNOFF-RETURNFLOW FROM FARMS (LOCATION WHERE RUNOFF ENTERS A STREAM "
                "REACH):");
  if (!once && s.IALLOT == equal_height) read_allotment_height(unit, zor);
  if (!once && s.IALLOT == rights_with_calls) read_water_calls(unit, zor.farms);
}
