// The file of the package SUB.

#include "subsidence/gwf2sub7.hpp"
#include "subsidence/interbed_input.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/free_list.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

// Reads the input of the package SUB into SUBDATA and lists it as it goes. GWF2SUB7AR drives the
// reading. One unit is read from front to back, so the order of the calls is the order of the
// input and cannot be changed. The first line sets the numbers of systems, zones and nodes by
// which later steps allocate and loop. The numbers of beds then yield sub.strings, one entry per
// cell and system with delay beds, and the heads, the restart records and the storage check walk
// through that list.
constexpr std::string_view PROMPT = " OF NO-DELAY BEDS:", DELAY = " OF DELAY BEDS:";

/// What the file's first line says of its own further parts.
struct FileLayout {
  int SBNOCREC = 0;  ///< output-control records
  int NMATZONE = 0;  ///< material zones
};

void list_right(std::string_view label, int value) {
  list_line(text_at_right(label, 51), integer(value, 3));
}

// A unit below 1 stands for no file, the same limit that GWF2SUB7AR uses before it opens or reads
// restart records.
void list_restart_unit(std::string_view action, std::string_view preposition, int unit) {
  if (unit < 1)
    list_line(" RESTART INFORMATION WILL NOT BE ", action, " FOR DELAY INTERBEDS");
  else
    list_line(" RESTART INFORMATION WILL BE ", action, preposition, " UNIT ", integer(unit, 5),
              " FOR DELAY INTERBEDS");
}

// Takes the values strictly in the order of the line. What later steps need stays in SUBDATA,
// while the counts that matter just during input go back in FileLayout.
FileLayout read_first_line(int unit, SUBDATA& sub) {
  InputLine line = USKIPCMT(unit);
  FileLayout file;
  sub.SBCBUNIT = next_integer(line);
  file.SBNOCREC = next_integer(line);
  // A negative count becomes 0. Without this, -1 and 1 would add up to 0 below and be taken for a
  // package without systems.
  sub.NSYSND = std::max(next_integer(line), 0);
  sub.NSYSDB = std::max(next_integer(line), 0);
  file.NMATZONE = next_integer(line);
  sub.NN = next_integer(line);
  // Both values are dropped, but the calls must stay: without them the first factor would be read
  // as DBMINITER.
  next_real(line);  // two factors that would damp
  next_real(line);  // the exchange with the strings, which needs none
  sub.DBMINITER = next_integer(line);
  sub.DBRSTSAVE = next_integer(line);
  sub.DBRSTREAD = next_integer(line);
  // Zones and nodes belong to delay beds, so without such systems the line's values are ignored
  // and the listing shows 0.
  if (sub.NSYSDB == 0) file.NMATZONE = sub.NN = 0;

  list_line();
  list_right("NUMBER OF SYSTEMS OF NO-DELAYED INTERBEDS:", sub.NSYSND);
  list_right("NUMBER OF SYSTEMS OF DELAY INTERBEDS:", sub.NSYSDB);
  list_right("NUMBER OF MATERIAL ZONES:", file.NMATZONE);
  list_right("NUMBER OF NODES IN EACH STRING:", sub.NN);
  list_restart_unit("SAVED", " ON", sub.DBRSTSAVE);
  list_restart_unit("READ", " FROM", sub.DBRSTREAD);
  if (sub.NSYSND + sub.NSYSDB == 0)
    bad_input(line,
              "NO LAYERS WITH INTERBED STORAGE OF EITHER TYPE WERE SPECIFIED IN INPUT.\n"
              " SIMULATION ABORTED.");
  if (sub.NSYSDB > 0 && file.NMATZONE < 1)
    bad_input(line, "STOPPING-- At least one property zone must be specified for delay beds.");
  // read_thickness divides by NN - 0.5, and node NN is the one at the centre of a bed, so a string
  // needs at least one more node between face and centre.
  if (sub.NSYSDB > 0 && sub.NN < 2)
    bad_input(line,
              "STOPPING-- Number of nodes in strings for delay beds (NN) should be at least 2.");
  if (sub.SBCBUNIT > 0)
    list_line(" CELL-BY-CELL FLOW TERMS WILL BE SAVED ON UNIT", integer(sub.SBCBUNIT, 3));
  look_for_flow_file(sub.SBCBUNIT, "SUB");
  if (file.SBNOCREC > 0)
    list_line(" OUTPUT CONTROL RECORDS FOR SUB PACKAGE WILL BE READ EACH TIME STEP.");
  return file;
}

/// Finds the cells that have a string, and makes room for their nodes.
void read_numbers_of_beds(int unit, const GRIDDATA& grid, SUBDATA& sub) {
  // RNB keeps the numbers as read, one plane per system, because read_thickness tests them again
  // later.
  sub.RNB.allocate(grid.NCOLS, grid.NROWS, sub.NSYSDB);
  const int plane = grid.NCOLS * grid.NROWS;
  for (int s = 1; s <= sub.NSYSDB; ++s) {
    const int layer = sub.DBLAYER(s);
    list_system(s, DELAY);
    UREADR2D(sub.RNB.slice(s), "NUMBER OF BEDS IN SYSTEM", layer, unit);
    // Counts from 0 with the columns of a row running fastest, so it has to advance for cells
    // without beds too.
    int column = 0;  // of the plane
    for (const float DELC : grid.DELC)
      for (const float DELR : grid.DELR) {
        const float beds = sub.RNB.slice(s).data()[column];
        // Below 1 a cell gets no string, while 2.5 counts as 2.5 beds. The entry holds the cell's
        // number in the grid from 1, its place in the arrays by system from 0, and the area of two
        // faces per bed. With 50 cells in a plane, layer 3, system 2 and column 7 give cell 108
        // and index 57; 3 beds in a cell of 100 by 100 give 60000.
        if (beds >= 1)
          sub.strings.push_back(
              {(layer - 1) * plane + column + 1, (s - 1) * plane + column, 2 * beds * DELR * DELC});
        ++column;
      }
  }
  // This must come before the blocks are counted: size() is unsigned, and 0 - 1 would wrap to a
  // huge number.
  if (sub.strings.empty())
    bad_input(unit,
              "STOPPING-- Delay beds were not found in  array specifying numbers of delay beds "
              "(RNB).");
  // Rounds up to whole blocks. If a block held 8 strings, 8 strings would give 7 / 8 + 1 = 1 block
  // and 9 would give 8 / 8 + 1 = 2.
  const std::size_t blocks = (sub.strings.size() - 1) / STRINGS_IN_BLOCK + 1;
  for (Array3<double>* heads : {&sub.DBHEAD, &sub.DBHEADPREV, &sub.DBPRECONH})
    heads->allocate(STRINGS_IN_BLOCK, sub.NN, std::ptrdiff_t(blocks));
  sub.exchanges.resize(sub.strings.size());
  sub.DBTERM.resize(sub.strings.size());
}

// The file holds single precision values, NN in a row for each string in the order of sub.strings.
// node_of puts them into the blocked arrays, whose layout differs from that of the file.
void read_node_heads(File& file, const SUBDATA& sub, Array3<double>& heads) {
  std::vector<float> nodes(std::size_t(sub.NN));
  for (std::size_t i = 0; i < sub.strings.size(); ++i) {
    if (!file.read(nodes.data(), nodes.size() * sizeof(float)))
      stop_run("THE RESTART FILE ", file.name(), " ENDS BEFORE ALL HEADS ARE READ");
    for (int k = 1; k <= sub.NN; ++k) node_of(heads, i, k) = double(nodes[std::size_t(k - 1)]);
  }
}

/// Reads the heads that an earlier run saved.
void read_restart_file(SUBDATA& sub) {
  // Needs sub.strings and the head arrays, so it runs after read_numbers_of_beds. The records are
  // a count of nodes, then all heads, then all preconsolidation heads.
  File& file = binary_input(sub.DBRSTREAD);
  int nodes = 0;
  // The count has to equal strings times nodes, as 120 strings of 10 nodes need 1200; otherwise
  // the values would land at the wrong nodes.
  if (!file.read(&nodes, sizeof nodes) || nodes != int(sub.strings.size()) * sub.NN)
    stop_run(
        "HEAD AND PRECONSOLIDATION HEAD FOR DELAY BEDS CANNOT BE READ FROM RESTART RECORDS\n"
        " SIMULATION ABORTING");
  list_line(" HEAD AND PRECONSOLIDATION HEAD FOR DELAY BEDS ARE BEING READ FROM RESTART RECORDS");
  read_node_heads(file, sub, sub.DBHEAD);
  read_node_heads(file, sub, sub.DBPRECONH);
  // The run starts with no change of head behind it, so the previous heads equal the current ones.
  std::copy(sub.DBHEAD.begin(), sub.DBHEAD.end(), sub.DBHEADPREV.begin());
}

// Adds value by value over the length of elastic, so the three views must have the same extents.
void add_compactions(View3<double> total, View3<const double> elastic, View3<const double> virgin) {
  std::transform(elastic.begin(), elastic.end(), virgin.begin(), total.begin(), std::plus<>());
}

void read_prompt_beds(int unit, const GRIDDATA& grid, SUBDATA& sub) {
  for (Array3<double>* values : {&sub.NDPRECONH, &sub.NDCOMPACT, &sub.NDCOMPELAS, &sub.NDCOMPINEL})
    values->allocate(grid.NCOLS, grid.NROWS, sub.NSYSND);
  sub.NDTERM.allocate(grid.NCOLS, grid.NROWS, sub.NSYSND);
  sub.NDSTORELAS.allocate(grid.NCOLS, grid.NROWS, sub.NSYSND);
  sub.NDSTORINEL.allocate(grid.NCOLS, grid.NROWS, sub.NSYSND);
  for (int s = 1; s <= sub.NSYSND; ++s) {
    const int layer = sub.NDLAYER(s);
    list_system(s, PROMPT);
    read_precise(sub.NDPRECONH.slice(s), "   PRECONSOLIDATION HEAD", layer, unit);
    list_system(s, PROMPT);
    read_storage(sub.NDSTORELAS.slice(s), "ELASTIC INTERBED STORAGE", layer, unit);
    list_system(s, PROMPT);
    read_storage(sub.NDSTORINEL.slice(s), " VIRGIN INTERBED STORAGE", layer, unit);
    // This heading serves both compaction arrays that follow.
    list_system(s, PROMPT);
    read_precise(sub.NDCOMPELAS.slice(s), " ND STRT ELAS COMPACTION", layer, unit);
    read_precise(sub.NDCOMPINEL.slice(s), " ND STRT VIRG COMPACTION", layer, unit);
  }
  // The file gives the two parts and not their sum, so the total is formed once all systems are
  // read.
  add_compactions(sub.NDCOMPACT, sub.NDCOMPELAS, sub.NDCOMPINEL);
  lower_to_heads(prompt_beds(sub), grid, 1);
}

void read_materials(int unit, int zones, SUBDATA& sub) {
  list_line();
  list_line(" MATERIAL PROPERTIES OF INTERBEDS WITH DELAY PROPERTIES");
  list_line();
  list_line("   ZONE        HYDRAULIC           ELASTIC            INELASTIC       ");
  list_line("  NUMBER      CONDUCTIVITY     SPECIFIC STORAGE    SPECIFIC STORAGE   ");
  list_line(" ", dashes(69));
  for (int zone = 1; zone <= zones; ++zone) {
    FreeList list(unit, "MATERIAL PROPERTIES OF INTERBEDS");
    BedMaterial material;
    // The order in the braces is the order of the values in the input.
    for (float* value : {&material.conductivity, &material.elastic, &material.virgin})
      *value = list.real();
    // Zones are appended as they come, so zone 1 stands at index 0.
    sub.DBMATPROP.push_back(material);
    list_line(integer(zone, 5), "    ", general_unscaled(material.conductivity, 15, 5), "     ",
              general_unscaled(material.elastic, 15, 5), "     ",
              general_unscaled(material.virgin, 15, 5));
  }
}

/// Gives every node the value that its cell has in the array.
void read_starting_heads(int unit, int system, std::string_view title, GRIDDATA& grid,
                         const SUBDATA& sub, Array3<double>& heads) {
  list_system(system, DELAY);
  // The first layer of BUFF is borrowed as scratch space, and what it held is overwritten.
  const View2<float> read = grid.BUFF.slice(1);
  UREADR2D(read, title, sub.DBLAYER(system), unit);
  const int first = (system - 1) * int(read.size());
  for (std::size_t i = 0; i < sub.strings.size(); ++i) {
    // Strings of other systems fall outside the plane and are skipped. With 50 cells in a plane,
    // system 2 starts at 50: index 57 gives column 7, while 12 gives -38 and 103 gives 53.
    const int column = sub.strings[i].index - first;
    if (column < 0 || column >= read.size()) continue;
    for (int k = 1; k <= sub.NN; ++k) node_of(heads, i, k) = double(read.data()[column]);
  }
}

void read_thickness(int unit, int system, SUBDATA& sub) {
  const View2<float> DZ = sub.DZ.slice(system);
  const View2<const float> RNB = sub.RNB.slice(system);
  UREADR2D(DZ, "DELAY INTERBED THICKNESS", sub.DBLAYER(system), unit);
  for (std::ptrdiff_t i = 0; i < DZ.size(); ++i) {
    // Written as a negated comparison so that a NaN is refused along with zero and negative
    // values. Cells without beds may hold anything.
    if (RNB.data()[i] >= 1 && !(DZ.data()[i] > 0))
      bad_input(unit,
                "A VALUE OF ZERO WAS FOUND IN THE DZ ARRAY WHERE DELAY INTERBEDS OCCUR.\n"
                "  MAKE SURE THAT DZ IS GREATER THAN 0.0 AT ALL CELLS WHERE RNB \n"
                "  IS 1.0 OR MORE. SIMULATION ABORTING");
    // From here on DZ holds the distance between nodes and no longer the thickness: half a bed is
    // shared among NN - 0.5 spacings. A bed of 19 with 10 nodes gives 19 * 0.5 / 9.5 = 1. A second
    // pass over the same system would shrink it again.
    DZ.data()[i] *= 0.5F / (float(sub.NN) - 0.5F);
  }
}

void read_delay_beds(int unit, bool with_heads, GRIDDATA& grid, SUBDATA& sub) {
  for (Array3<double>* values : {&sub.DBCOMPACT, &sub.DBCOMPELAS, &sub.DBCOMPINEL})
    values->allocate(grid.NCOLS, grid.NROWS, sub.NSYSDB);
  sub.DZ.allocate(grid.NCOLS, grid.NROWS, sub.NSYSDB);
  sub.DBZONE.allocate(grid.NCOLS, grid.NROWS, sub.NSYSDB);
  sub.DBBUDGET.resize(std::size_t(sub.NSYSDB));
  for (int s = 1; s <= sub.NSYSDB; ++s) {
    const int layer = sub.DBLAYER(s);
    // Heads taken from restart records replace these two arrays, which the input then must not
    // contain.
    if (with_heads) {
      read_starting_heads(unit, s, "     DELAY STARTING HEAD", grid, sub, sub.DBHEAD);
      read_starting_heads(unit, s, "   DELAY PRECOLSOL. HEAD", grid, sub, sub.DBPRECONH);
    }
    list_system(s, DELAY);
    read_precise(sub.DBCOMPELAS.slice(s), "  D STRT ELAS COMPACTION", layer, unit);
    list_system(s, DELAY);
    read_precise(sub.DBCOMPINEL.slice(s), "  D STRT VIRG COMPACTION", layer, unit);
    list_system(s, DELAY);
    read_thickness(unit, s, sub);
    list_system(s, DELAY);
    UREADI2D(sub.DBZONE.slice(s), "   MATERIAL ZONE INDICES", layer, unit);
  }
  add_compactions(sub.DBCOMPACT, sub.DBCOMPELAS, sub.DBCOMPINEL);
  if (with_heads) {
    std::copy(sub.DBHEAD.begin(), sub.DBHEAD.end(), sub.DBHEADPREV.begin());
    // A preconsolidation head cannot lie above the starting head: 50 and 55 give 50, while 50 and
    // 40 keep 40. Heads from restart records stay as they were saved.
    std::transform(sub.DBHEAD.begin(), sub.DBHEAD.end(), sub.DBPRECONH.begin(),
                   sub.DBPRECONH.begin(),
                   [](double head, double lowest) { return std::min(head, lowest); });
  }
}

/// Each bed with delay needs a material.
void check_storages(const GRIDDATA& grid, SUBDATA& sub) {
  SwappedStorages swapped;
  swapped.note(prompt_beds(sub));
  for (const StringPlace& place : sub.strings) {
    // Cells that are inactive or have a fixed head are left out.
    if (grid.IBOUND.flat()(place.cell) <= 0) continue;
    const BedMaterial& material = material_of(sub, grid, place);
    swapped.note(place.cell, double(material.elastic), double(material.virgin));
  }
  // Called after both kinds of beds are noted, so one warning can cover them together.
  swapped.warn();
}

}  // namespace

void GWF2SUB7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SUBDATA& sub = create<SUBDATA>(GRIDNUM);
  const int unit = grid.unit_of(SUB);
  list_line();
  list_line("SUB7 -- SUBSIDENCE PACKAGE, VERSION 7, 03/31/2006 INPUT READ FROM UNIT",
            integer(unit, 3));
  check_steady_periods(grid);
  const FileLayout file = read_first_line(unit, sub);
  if (sub.NSYSND > 0) sub.NDLAYER = read_system_layers(unit, sub.NSYSND, "NO-DELAY", grid.NLAYS);
  if (sub.NSYSDB > 0) {
    sub.DBLAYER = read_system_layers(unit, sub.NSYSDB, "DELAY", grid.NLAYS);
    read_numbers_of_beds(unit, grid, sub);
    if (sub.DBRSTSAVE > 0) binary_output(sub.DBRSTSAVE, "THE HEADS OF DELAY BEDS");
    // Must follow read_numbers_of_beds, which finds the strings and allocates the arrays filled
    // here.
    if (sub.DBRSTREAD > 0) read_restart_file(sub);
  }
  if (sub.NSYSND > 0) read_prompt_beds(unit, grid, sub);
  if (sub.NSYSDB > 0) {
    read_materials(unit, file.NMATZONE, sub);
    // The flag is true when no restart unit was given, so the starting heads come from exactly one
    // source.
    read_delay_beds(unit, sub.DBRSTREAD < 1, grid, sub);
  }
  check_storages(grid, sub);
  // Needs the numbers of systems, since sub_output_kinds uses them to tell whether the critical
  // heads of either kind exist.
  sub.output.start(grid, sub_output_kinds(sub), SUB_OUTPUT_FLAGS);
  if (file.SBNOCREC > 0) sub.output.read(unit, grid, file.SBNOCREC, "SUB");
}
