// The file of the package SWT.

#include "subsidence/gwf2swt7.hpp"
#include "subsidence/interbed_input.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"
#include "utilities/words.hpp"

namespace {

// Weights and stresses are kept for the land surface and for the model layers alone. A quasi-3D
// confining bed lies between two layers and has no entry of its own, so its weight would be
// missing from the stresses below it.
void check_confining_beds(const GRIDDATA& grid) {
  if (grid.NCONFBED > 0) stop_run("STOPPING -- QUASI-3D confining beds cannot \n be used with SWT");
}

void list_options(const SWTDATA& swt, int records, int systems) {
  if (swt.WTCBCUNIT > 0)
    list_line(" CELL-BY-CELL FLOW TERMS WILL BE SAVED ON UNIT", integer(swt.WTCBCUNIT, 3));
  look_for_flow_file(swt.WTCBCUNIT, "SWT");
  if (records > 0)
    list_line(" ", integer(records, 4), " OUTPUT CONTROL RECORDS FOR SUB-WT PACKAGE WILL BE READ.");
  list_line();
  list_line("      NUMBER OF SYSTEMS OF INTERBEDS FOR WT SUBSIDENCE:", integer(systems, 3));
  list_line(" THICKNESS OF INTERBEDS FOR SUB-WT PACKAGE WILL ",
            swt.WTTHKOPT > 0 ? "BE TREATED AS A FUNCTION OF SATURATED THICKNESS."
                             : "BE TREATED AS A CONSTANT.");
  list_line(" VOID RATIO FOR SUB-WT PACKAGE WILL BE ",
            swt.WTVOIDOPT > 0 ? "TREATED AS A VARIABLE." : "TREATED AS A CONSTANT.");
  if (swt.WTPCOPT != 0) {
    list_line(" ARRAYS OF OFFSET VALUES WILL BE READ AND ADDED TO INITIAL");
    list_line(" EFFECTIVE STRESS TO GET INITIAL PRECONSOLIDATION STRESS.");
  } else {
    list_line(" ARRAYS OF PRECONSOLIDATION STRESS WILL BE READ.");
  }
  if (swt.WTIDXOPT != 0) {
    list_line(" RECOMPRESSION AND COMPRESSION INDICIES WILL BE COMPUTED FROM");
    list_line(" INITIAL SPECIFIC STORAGE, VOID RATIO, AND EFFECTIVE STRESS.");
  } else {
    list_line(" RECOMPRESSION AND COMPRESSION INDICES WILL BE READ");
    list_line(" DIRECTLY INTO ARRAYS.");
  }
}

/// What the file's first line says of its own further parts.
struct FileLayout {
  int records = 0;  ///< of output control
  int systems = 0;
};

FileLayout read_first_line(int unit, SWTDATA& swt) {
  InputLine line = USKIPCMT(unit);
  FileLayout file;
  swt.WTCBCUNIT = next_integer(line);
  file.records = next_integer(line);
  file.systems = next_integer(line);
  // The options follow the unit, the records and the systems, and are taken by position, so this
  // order is the format of the line. "0 2 3 1 0 1 0" means two records, three systems, thickness
  // by saturation, a fixed void ratio, offsets for the preconsolidation stress, and compression
  // indices.
  for (int* option : {&swt.WTTHKOPT, &swt.WTVOIDOPT, &swt.WTPCOPT, &swt.WTIDXOPT})
    *option = next_integer(line);
  // Listing comes before the check, so that a run stopped for lack of systems still shows what was
  // read.
  list_options(swt, file.records, file.systems);
  if (file.systems < 1)
    bad_input(line,
              "NO LAYERS WITH INTERBED STORAGE WERE SPECIFIED IN INPUT.\n SIMULATION ABORTED.");
  return file;
}

/// The wet part of a cell needs a thickness.
void check_thickness(const SWTDATA& swt, const GRIDDATA& grid) {
  // Only layers that hold beds are checked. A layer with two systems is checked twice, which
  // changes nothing.
  for (const int layer : swt.WTSYSLAY)
    for (int row = 1; row <= grid.NROWS; ++row)
      for (int column = 1; column <= grid.NCOLS; ++column) {
        // Cells without flow (0) or with a fixed head (below 0) are passed over. Equal top and
        // bottom stop the run too, since only a top strictly above the bottom passes.
        if (grid.IBOUND(column, row, layer) <= 0 ||
            grid.top(layer)(column, row) > grid.bottom(layer)(column, row))
          continue;
        stop_run("STOPPING-- zero or negative layer thickness \n found at (row, column, layer):",
                 integer(row, 5), integer(column, 5), integer(layer, 5),
                 "\n  Check layer elevation arrays in DIS input.");
      }
}

void read_prints(int unit, SWTDATA& swt) {
  InputLine line = USKIPCMT(unit);
  // One line holds the five pairs in this order. The numbers are taken by position, so a pair has
  // to be complete even when its first number is 0 and nothing is printed.
  for (StartPrint* print :
       {&swt.WTCENPRT, &swt.WTGEOPRT, &swt.WTEFFPRT, &swt.WTPCPRT, &swt.WTEQVPRT}) {
    print->wanted = next_integer(line);
    print->print_code = next_integer(line);
  }
}

void read_ground(int unit, const GRIDDATA& grid, SWTDATA& swt) {
  // The layers count from 0 here because index 0 is the land surface. It is the only slice that
  // the file gives; the others are worked out from the heads.
  swt.WTGEOSTR.allocate(grid.NCOLS, grid.NROWS, Range(0, grid.NLAYS));
  swt.WTMOISTSG.allocate(grid.NCOLS, grid.NROWS);
  swt.WTSATSG.allocate(grid.NCOLS, grid.NROWS);
  read_precise(swt.WTGEOSTR.slice(0), "        GEOSTATIC STRESS", 1, unit);
  UREADR2D(swt.WTMOISTSG, "  MOIST SPECIFIC GRAVITY", 1, unit);
  UREADR2D(swt.WTSATSG, "   SAT. SPECIFIC GRAVITY", 1, unit);
}

void read_beds(int unit, const GRIDDATA& grid, SWTDATA& swt) {
  // The count comes from the layers of the systems, so these have to be read before the beds.
  const std::ptrdiff_t systems = swt.WTSYSLAY.size();
  for (Array3<double>* values : {&swt.WTIBTHK, &swt.WTVOID, &swt.WTSYSCOMP, &swt.storage_factors})
    values->allocate(grid.NCOLS, grid.NROWS, systems);
  swt.terms.allocate(grid.NCOLS, grid.NROWS, systems);
  swt.WTELCOEF.allocate(grid.NCOLS, grid.NROWS, systems);
  swt.WTINCOEF.allocate(grid.NCOLS, grid.NROWS, systems);
  // The option changes only the titles here. Both kinds of input land in the same two arrays, and
  // convert_coefficients looks at the option again to turn them into coefficients of cells.
  const bool storages = swt.WTIDXOPT != 0;
  for (int s = 1; s <= systems; ++s) {
    const int layer = swt.WTSYSLAY(s);
    read_precise(swt.WTIBTHK.slice(s), " SILT AND CLAY THICKNESS", layer, unit);
    UREADR2D(swt.WTELCOEF.slice(s),
             storages ? "ELASTIC SPECIFIC STORAGE" : "     RECOMPRESSION INDEX", layer, unit);
    UREADR2D(swt.WTINCOEF.slice(s),
             storages ? "INELAS. SPECIFIC STORAGE" : "       COMPRESSION INDEX", layer, unit);
    read_precise(swt.WTVOID.slice(s), "              VOID RATIO", layer, unit);
    read_precise(swt.WTSYSCOMP.slice(s), "     STARTING COMPACTION", layer, unit);
  }
}

void read_greatest_stresses(int unit, const GRIDDATA& grid, SWTDATA& swt) {
  constexpr std::string_view TITLE = "     PRECONSOL.   STRESS";
  swt.WTPCSTR.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  swt.WTEFFOLD.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  if (swt.WTPCOPT != 0) swt.WTPCOFF.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  for (int k = 1; k <= grid.NLAYS; ++k) {
    // With offsets WTPCSTR is not read: start_greatest_stresses fills it with the first stress
    // plus the offset. Otherwise the value read is a lower limit. In an active cell with a first
    // stress of 100, an offset of 5 gives 105, and a stress read as 80 is raised to 100.
    if (swt.WTPCOPT != 0)
      UREADR2D(swt.WTPCOFF.slice(k), TITLE, k, unit);
    else
      read_precise(swt.WTPCSTR.slice(k), TITLE, k, unit);
  }
}

}  // namespace

void GWF2SWT7AR(int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SWTDATA& swt = create<SWTDATA>(GRIDNUM);
  const int unit = grid.unit_of(SWT);
  list_line("SWT -- SUBSIDENCE FOR WATER-TABLE PACKAGE, VERSION 1, 05/26/06 INPUT READ FROM UNIT",
            integer(unit, 3));
  check_steady_periods(grid);
  check_confining_beds(grid);
  const FileLayout file = read_first_line(unit, swt);
  swt.WTSYSLAY = read_system_layers(unit, file.systems, "SUB-WT", grid.NLAYS);
  check_thickness(swt, grid);
  read_prints(unit, swt);
  read_ground(unit, grid, swt);
  read_beds(unit, grid, swt);
  read_greatest_stresses(unit, grid, swt);
  // A steady first period replaces the starting heads with its own, so stresses taken now would
  // belong to the wrong heads. The work then waits until that period is solved.
  const bool starts_steady = grid.SSFLAG(1) != 0;
  if (starts_steady)
    list_line(
        " Calculated arrays for SUBWT will be printed after initial steady-state stress period.");
  else
    start_stresses(swt, grid, "at the start of the simulation:");
  swt.output.start(grid, swt_output_kinds(), SWT_OUTPUT_FLAGS);
  if (file.records > 0) swt.output.read(unit, grid, file.records, "SWT");
  // This asks the output plan which changes are ever put, so it has to follow the output records,
  // and it copies what start_stresses has worked out. After a steady start there is nothing to
  // copy yet.
  if (!starts_steady) keep_start(swt, grid);
}
