/*
 * Builds the small farm and takes it through the start of a run. The constructor sets up the grid,
 * two periods of length 10 and unit 20 for the farm file, on which the later calls rely. The
 * standard text is edited first, then opened on that unit, and the package's four steps follow in
 * the order of a run: each needs the data of those before it.
 */
#include "farm_file.hpp"

#include "utilities/file_types.hpp"

FarmFile::FarmFile() {
  GRIDDATA& grid = create<GRIDDATA>(1);
  create<BASDATA>(1);
  grid.NCOLS = 3;
  grid.NROWS = 2;
  grid.NLAYS = 2;
  grid.NPER = 2;
  grid.ILENUNIT = 2;
  grid.DELR.allocate(3);
  grid.DELC.allocate(2);
  grid.PERLEN.allocate(2);
  std::fill(grid.DELR.begin(), grid.DELR.end(), 10.0F);
  std::fill(grid.DELC.begin(), grid.DELC.end(), 20.0F);
  std::fill(grid.PERLEN.begin(), grid.PERLEN.end(), 10.0F);
  grid.FILEUNITS[ZOR] = 20;
}

FarmFile::~FarmFile() {
  if (exists<ZORDATA>(1)) release<ZORDATA>(1);
  release<PARAMDATA>(1);
  release<BASDATA>(1);
  release<GRIDDATA>(1);
}

std::string FarmFile::text(const Changes& changes) {
  std::string text = std::string(HEADER) + ONCE + PERIOD;
  // Changes apply in turn, each to the first match in the text as the earlier ones left it.
  for (const auto& [from, to] : changes) {
    const std::size_t at = text.find(from);
    if (at == std::string::npos)
      ADD_FAILURE() << "the farm file has no " << from;
    else
      text.replace(at, from.size(), to);
  }
  return text;
}

ZORDATA& FarmFile::read(const std::string& text) {
  open(20, text);
  return read_file();
}

ZORDATA& FarmFile::read_file() {
  create<PARAMDATA>(1);
  ZOR2AR(1);
  ZOR2RDSIM(1);
  ZOR2RP(1, 1);
  BASDATA& bas = current<BASDATA>();
  bas.TOTTIME = bas.DELT = 1;
  ZOR2AD(1, 1);
  return current<ZORDATA>();
}
