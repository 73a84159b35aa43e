// Flows and heads that listed cells receive over time, whatever the stress periods.
#pragma once

#include <string>
#include <vector>

#include "utilities/array.hpp"
#include "utilities/griddata.hpp"

/// Cells with a flow or a head for each time, and further values for other packages.
struct TimedCells {
  struct Listed {
    Cell cell;
    int IAUX;    ///< only told in the listing
    int number;  ///< the cell's number, 0 when it is left out
  };
  struct Auxiliary {
    std::string name;
    float weight;  ///< 0 takes the value at the start of a time step, 1 the one at its end
  };
  Array1<Listed> cells;
  std::vector<Auxiliary> auxiliary;
  Array3<float> series;  ///< (cell, time, variable): the flow or head, then the auxiliary variables
  Array2<float> values;  ///< (cell, variable) in the current time step
};

struct FHBDATA {
  int FHBCBUNIT = 0;
  int FHBSSOPT = 0;  ///< 0 keeps the first values when all stress periods are steady
  Array1<float> FHBTIME;
  TimedCells flows, heads;
};

/// Calls action(entry, cell, flow) for each cell with a specified flow. The flow is 0 unless the
/// cell has a variable head.
template <class Action>
void for_each_specified_flow(const GRIDDATA& grid, const FHBDATA& fhb, Action action) {
  for (int i = 1; i <= fhb.flows.cells.size(); ++i) {
    const int cell = fhb.flows.cells(i).number;
    action(i, cell, grid.IBOUND.flat()(cell) > 0 ? double(fhb.flows.values(i, 1)) : 0);
  }
}

/// Switches the package off when it lists no cells.
void GWF2FHB7AR(int GRIDNUM);
void GWF2FHB7AD(int GRIDNUM);
void GWF2FHB7FORM(int GRIDNUM);
void GWF2FHB7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
