#include "farm/wells.hpp"

#include <algorithm>
#include <limits>

#include "utilities/free_list.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"

namespace {

constexpr const char* HEADING = "WELL NO. LAYER    ROW    COL  F-WELL ID    FARM ID         QMAX";
constexpr const char* FACTOR_HEADING =
    "WELL NO. LAYER    ROW    COL  F-WELL ID    FARM ID      QMAXfac";
constexpr int CAPACITY = 6;  // its place in a record

/// All values of a record are real numbers; places and numbers count without their decimals.
int next_whole(InputLine& line) {
  constexpr double LARGEST = std::numeric_limits<int>::max();
  return int(std::clamp(next_double(line), -LARGEST, LARGEST));
}

void print_well(int number, const FarmWell& well, std::size_t auxiliary_values) {
  std::string line(" ");
  for (const int index : {number, well.cell.layer, well.cell.row, well.cell.column})
    line.append(integer(index, 7));
  line.append(integer(well.id, 11)).append(integer(well.farm, 11));
  line.append(exponent(well.capacity, 16, 4));
  for (std::size_t i = 0; i < auxiliary_values; ++i)
    line.append(exponent(well.auxiliary[i], 16, 4));
  list_line(line);
}

void check_well(const FarmWell& well, const InputLine& line, int number, bool has_rights) {
  const bool has_multi_node_wells = current<GRIDDATA>().active(MNW1);
  Cell cell = well.cell;
  if (cell.layer == 0 && has_multi_node_wells) cell.layer = 1;
  check_cell(cell, line, number);
  const std::string place =
      "WELL IN ROW " + std::to_string(cell.row) + " AND COLUMN " + std::to_string(cell.column);
  if (well.cell.layer == 0 && !well.in_multi_node_well)
    bad_input(line, "THE MULTI-AQUIFER " + place + " MUST HAVE A NEGATIVE FARM-WELL ID");
  if (well.in_multi_node_well && has_rights)
    bad_input(line,
              "THE LINK OF " + place + " TO THE MNW-PACKAGE\n  CANNOT BE COMBINED WITH IALLOT>1");
}

/// Reads so many wells to this place and the following ones.
void read_wells(int unit, const FarmSettings& settings, FarmWell* first, int count,
                const char* heading) {
  if (count == 0) return;
  const bool print = settings.IPRNTFWL, has_multi_node_wells = current<GRIDDATA>().active(MNW1);
  ListRecords records(unit, print, ANY_WIDTH);
  const auto factor = records.scale_factor<double>(CAPACITY, CAPACITY);
  if (print) {
    list_line(" ");
    ULISTHEAD(heading, settings.FWAUXNAME);
  }
  for (int number = 1; number <= count; ++number) {
    FarmWell& well = *first++ = {};
    const InputLine line = records.next();
    InputLine words = line;
    for (int* const index :
         {&well.cell.layer, &well.cell.row, &well.cell.column, &well.id, &well.farm})
      *index = next_whole(words);
    well.capacity = next_double(words) * factor;
    for (std::size_t i = 0; i < settings.FWAUXNAME.size(); ++i)
      well.auxiliary[i] = next_double(words);
    well.in_multi_node_well = well.id < 0 && has_multi_node_wells;
    if (print) print_well(number, well, settings.FWAUXNAME.size());
    check_well(well, line, number, settings.has_rights());
  }
}

/// Begins with the capacity that was read. A nominal one of 1 stands for it, too; decimals don't
/// count.
void take_capacities(const ZORDATA& zor, FarmWell& well) {
  well.QMAX = well.capacity;
  for (const std::optional<std::size_t>& place : {zor.QMAXRESET, zor.NOCIRNOQ})
    if (place && is_one(well.auxiliary[*place])) well.auxiliary[*place] = well.capacity;
}

/// Activates the parameter that the next record names: its wells follow the active ones.
void activate_wells(int unit, ZORDATA& zor) {
  const FarmSettings& settings = zor.settings;
  list_line();
  const ListParameterRows rows = UPARLSTLOC(unit, "ZOR", "QMAX", "ZOR2WELPARRD");
  const std::size_t active = zor.wells.size() + std::size_t(rows.last - rows.first + 1);
  if (active > std::size_t(settings.MXACTFW))
    bad_input(unit, "THE NUMBER OF ACTIVE LIST ENTRIES (" + std::string(integer(int(active), 6)) +
                        ")\n IS GREATER THAN THE MAXIMUM ALLOWED (" +
                        std::string(integer(settings.MXACTFW, 6)) + ")");
  if (settings.IPRNTFWL) ULISTHEAD(HEADING, settings.FWAUXNAME);
  for (int row = rows.first; row <= rows.last; ++row) {
    FarmWell well = zor.defined_wells[std::size_t(row - 1)];
    well.capacity *= double(rows.value);
    if (settings.IPRNTFWL) print_well(int(zor.wells.size()) + 1, well, settings.FWAUXNAME.size());
    take_capacities(zor, well);
    zor.wells.push_back(well);
  }
}

/// Reads the listed wells, or keeps those of the last period.
void read_listed_wells(int unit, int count, ZORDATA& zor) {
  const FarmSettings& settings = zor.settings;
  if (count < 0) {
    list_line();
    list_line(" REUSING NON-PARAMETER FARM WELLS FROM LAST STRESS PERIOD");
  } else {
    zor.NFWELLRD = count;
  }
  if (zor.NFWELLRD > settings.MXACTFW)
    bad_input(unit, "THE NUMBER OF ACTIVE FARM WELLS (" + std::string(integer(count, 6)) +
                        ") IS GREATER THAN MXACTFW(" + std::string(integer(settings.MXACTFW, 6)) +
                        ")");
  zor.wells.resize(std::size_t(zor.NFWELLRD));
  if (count <= 0) return;
  read_wells(unit, settings, zor.wells.data(), count, HEADING);
  for (FarmWell& well : zor.wells) take_capacities(zor, well);
}

/// Gives the wells to their farms.
void assign_wells(ZORDATA& zor) {
  for (Farm& farm : zor.farms) {
    farm.wells.clear();
    farm.QMAXF = 0;
  }
  for (std::size_t w = 0; w < zor.wells.size(); ++w) {
    const FarmWell& well = zor.wells[w];
    if (well.farm < 1 || well.farm > zor.settings.NFARM) continue;
    zor.farm(well.farm).wells.push_back(int(w) + 1);
    zor.farm(well.farm).QMAXF += well.capacity;
  }
  list_line();
  list_line(" FARM-ID  NUMBER OF WELLS PER FARM  TOTAL MAX.CAPACITY PER FARM");
  int number = 0;
  for (const Farm& farm : zor.farms)
    list_line("    ", integer(++number, 4), blanks(20), integer(int(farm.wells.size()), 6),
              blanks(9), fixed(farm.QMAXF, 20, 4));
}

}  // namespace

void define_farm_wells(int unit, ZORDATA& zor) {
  const FarmSettings& settings = zor.settings;
  list_line();
  list_line();
  list_line(" ", integer(settings.NFWPARS, 5), " Farm Well parameters");
  zor.defined_wells.resize(std::size_t(settings.MXPFW));
  define_list_parameters(settings.NFWPARS, 1, settings.MXPFW, unit, "FWEL", "QMAX",
                         settings.IPRNTFWL, [&](int first, int count) {
                           read_wells(unit, settings, &zor.defined_wells[std::size_t(first - 1)],
                                      count, FACTOR_HEADING);
                         });
}

void read_farm_wells(int unit, ZORDATA& zor) {
  FreeList counts(unit, "THE NUMBER OF FARM WELLS");
  const int listed = counts.integer();
  const int parameters = zor.settings.NFWPARS > 0 ? counts.integer() : 0;
  read_listed_wells(unit, listed, zor);
  UPARCLRACT("QMAX");
  for (int p = 0; p < parameters; ++p) activate_wells(unit, zor);
  list_line();
  list_line(" NUMBER OF ACTIVE FARM WELLS: ", integer(int(zor.wells.size()), 8));
  assign_wells(zor);
}
