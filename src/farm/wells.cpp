/*
 * Reads the farm wells and hands them to their farms. Wells of parameters are read once by
 * define_farm_wells and kept unscaled; for a stress period, read_farm_wells takes the listed wells
 * and appends scaled copies of those whose parameters are active. Both kinds lie in one list,
 * listed ones first, and are made ready by activate. Assigning comes last, because the farms keep
 * the places of their wells in the finished list.
 */
#include "farm/wells.hpp"

#include "farm/tables.hpp"
#include "farm/well_rates.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/listing.hpp"
#include "utilities/parameters.hpp"
#include "utilities/warnings.hpp"

namespace {

constexpr const char* HEADING = "WELL NO. LAYER    ROW    COL  F-WELL ID    FARM ID         QMAX";
constexpr const char* FACTOR_HEADING =
    "WELL NO. LAYER    ROW    COL  F-WELL ID    FARM ID      QMAXfac";
constexpr int CAPACITY = 6;  // its place in a record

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

/// Layer 0 leaves it to a multi-node well where the water comes from.
void check_place(const FarmWell& well, const InputLine& line, int number) {
  Cell cell = well.cell;
  // Works on a copy with layer 1, so that the row and column are still checked while the well
  // keeps its 0.
  if (cell.layer == 0 && current<GRIDDATA>().active(MNW1)) cell.layer = 1;
  check_cell(cell, line, number);
}

/// Makes a well ready for the stress period. It begins with the capacity that was read. A nominal
/// one of 1 stands for it, too; decimals don't count. `place` is where messages point to.
template <class Place>
void activate(const ZORDATA& zor, FarmWell& well, const Place& place) {
  const auto refuse = [&](const std::string& what, const char* why) {
    bad_input(place, what, " WELL IN ROW ", integer(well.cell.row), " AND COLUMN ",
              integer(well.cell.column), why);
  };
  if (well.cell.layer == 0 && !well.in_multi_node_well)
    refuse("THE MULTI-AQUIFER", " MUST HAVE A NEGATIVE FARM-WELL ID");
  if (well.in_multi_node_well && zor.settings.has_rights())
    refuse("THE LINK OF", " TO THE MNW-PACKAGE\n  CANNOT BE COMBINED WITH IALLOT>1");
  // Later steps cut or close QMAX, while the capacity keeps the value that was read and scaled.
  well.QMAX = well.capacity;
  // With a capacity of 500, an auxiliary value of 1 becomes 500, which restore_capacities can then
  // put into QMAX. This must happen after scaling, or the nominal value would miss the factor.
  for (const std::optional<std::size_t>& nominal : {zor.QMAXRESET, zor.NOCIRNOQ})
    if (nominal && is_one(well.auxiliary[*nominal])) well.auxiliary[*nominal] = well.capacity;
  if (well.QMAX < 0) refuse("THE", " HAS A NEGATIVE CAPACITY: IT IS GIVEN WITHOUT A SIGN");
}

/// Reads so many wells to this place and the following ones, and does this with each.
template <class Act>
void read_wells(int unit, const FarmSettings& settings, FarmWell* first, int count,
                const char* heading, Act act) {
  // Leaves before a record is touched, so that a scale factor line isn't looked for where no list
  // stands.
  if (count == 0) return;
  const bool print = settings.IPRNTFWL, has_multi_node_wells = current<GRIDDATA>().active(MNW1);
  const std::size_t auxiliary = settings.FWAUXNAME.size();
  ListRecords records(unit, print, ANY_WIDTH);
  // The factor is meant for the capacity alone; auxiliary values stay as they are read.
  const auto factor = records.scale_factor<double>(CAPACITY, CAPACITY);
  if (print) {
    list_line(" ");
    ULISTHEAD(heading, settings.FWAUXNAME);
  }
  OddLines odd;
  for (int number = 1; number <= count; ++number) {
    // Empties the place first, as it may still hold a well of an earlier period with its links and
    // rate.
    FarmWell& well = *first++ = {};
    InputLine line = records.next();
    line.list = "WELLS";
    line.entry = number;
    line.entries = count;
    for (int* const index :
         {&well.cell.layer, &well.cell.row, &well.cell.column, &well.id, &well.farm})
      *index = next_whole(line);
    // Asked before the number is taken, as a missing one couldn't be told from a written 0
    // afterwards.
    bool is_short = !more_words(line);
    well.capacity = next_double(line) * factor;
    for (std::size_t i = 0; i < auxiliary; ++i) {
      is_short = is_short || !more_words(line);
      well.auxiliary[i] = next_double(line);
    }
    // A negative ID has this meaning just while multi-node wells are in use. Otherwise the well is
    // an ordinary one and needs a layer.
    well.in_multi_node_well = well.id < 0 && has_multi_node_wells;
    // Printed before the place is checked, so that the listing already shows a record that is
    // refused.
    if (print) print_well(number, well, auxiliary);
    if (is_short)
      odd.note_missing(line, CAPACITY + int(auxiliary));
    else
      odd.note_left(line);
    check_place(well, line, number);
    act(well, line);
  }
  odd.warn();
}

/// Activates the parameter that the next record names: its wells follow the active ones.
void activate_wells(int unit, ZORDATA& zor) {
  const FarmSettings& settings = zor.settings;
  list_line();
  const ListParameterRows rows = UPARLSTLOC(unit, "ZOR", "QMAX", "ZOR2WELPARRD");
  // Rows count from 1 and include both ends: 5 to 8 are 4 wells. The sum is checked before one of
  // them is added.
  const std::size_t active = zor.wells.size() + std::size_t(rows.last - rows.first + 1);
  if (active > std::size_t(settings.MXACTFW))
    bad_input(unit, "THE NUMBER OF ACTIVE LIST ENTRIES (", integer(int(active), 6),
              ")\n IS GREATER THAN THE MAXIMUM ALLOWED (", integer(settings.MXACTFW, 6), ")");
  if (settings.IPRNTFWL) ULISTHEAD(HEADING, settings.FWAUXNAME);
  for (int row = rows.first; row <= rows.last; ++row) {
    // Takes a copy, so that the definition stays unscaled for the next activation.
    FarmWell well = zor.defined_wells[std::size_t(row - 1)];
    // Must come before activate, which copies the capacity to QMAX. A factor of 200 and a
    // parameter value of 1.5 give 300.
    well.capacity *= double(rows.value);
    if (settings.IPRNTFWL) print_well(int(zor.wells.size()) + 1, well, settings.FWAUXNAME.size());
    activate(zor, well, unit);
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
    // Stays unchanged when wells are reused, and so still tells how many listed wells there are.
    zor.NFWELLRD = count;
  }
  if (zor.NFWELLRD > settings.MXACTFW)
    bad_input(unit, "THE NUMBER OF ACTIVE FARM WELLS (", integer(count, 6),
              ") IS GREATER THAN MXACTFW(", integer(settings.MXACTFW, 6), ")");
  // Cuts off the wells that parameters appended in the last period, since they stand behind the
  // listed ones.
  zor.wells.resize(std::size_t(zor.NFWELLRD));
  // Reused wells aren't activated again: they keep their QMAX, and assign_wells restores it where
  // a nominal capacity is named.
  if (count <= 0) return;
  read_wells(unit, settings, zor.wells.data(), count, HEADING,
             [&zor](FarmWell& well, const InputLine& line) { activate(zor, well, line); });
}

/// Gives the wells to their farms, with the capacities that the period begins with.
void assign_wells(ZORDATA& zor) {
  // Comes before the sums, so that QMAXF starts from the nominal capacities and not from cuts of
  // the last period.
  restore_capacities(current<GRIDDATA>().active(MNW1), zor);
  for (Farm& farm : zor.farms) {
    farm.wells.clear();
    farm.QMAXF = 0;
  }
  OddCells without_farm("FARM WELLS OF FARMS THAT DO NOT EXIST, WHICH PUMP NOTHING");
  for (std::size_t w = 0; w < zor.wells.size(); ++w) {
    const FarmWell& well = zor.wells[w];
    // The number must be checked before the farm is looked up. Such a well stays in the list but
    // belongs to no farm, so pump never sets its rate.
    if (well.farm < 1 || well.farm > zor.settings.NFARM) {
      without_farm.note(current<GRIDDATA>().cell_number(well.place()));
      continue;
    }
    // The farms hold well numbers that count from 1, while the list itself begins at 0.
    zor.farm(well.farm).wells.push_back(int(w) + 1);
    zor.farm(well.farm).QMAXF += well.QMAX;
  }
  without_farm.warn_of_more(zor.wells_without_farm);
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
  // Makes room for all definitions first, as the reader below writes straight into their places.
  zor.defined_wells.resize(std::size_t(settings.MXPFW));
  define_list_parameters(settings.NFWPARS, 1, settings.MXPFW, unit, "FWEL", "QMAX",
                         settings.IPRNTFWL, [&](int first, int count) {
                           // Nothing is activated here, because the parameter's value that
                           // completes the capacity is applied later.
                           read_wells(unit, settings, &zor.defined_wells[std::size_t(first - 1)],
                                      count, FACTOR_HEADING, [](FarmWell&, const InputLine&) {});
                         });
}

void read_farm_wells(int unit, ZORDATA& zor) {
  FreeList counts(unit, "THE NUMBER OF FARM WELLS");
  const int listed = counts.integer();
  // The second number is read just when parameters are defined; a file without them has one count.
  const int parameters = zor.settings.NFWPARS > 0 ? counts.integer() : 0;
  // Must precede the parameters: it sets the length of the list, and wells appended earlier would
  // be cut off or overwritten.
  read_listed_wells(unit, listed, zor);
  UPARCLRACT("QMAX");
  for (int p = 0; p < parameters; ++p) activate_wells(unit, zor);
  list_line();
  list_line(" NUMBER OF ACTIVE FARM WELLS: ", integer(int(zor.wells.size()), 8));
  assign_wells(zor);
}
