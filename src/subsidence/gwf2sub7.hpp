// Compaction of the beds of silt and clay in an aquifer. Thin beds follow the head of their cell at
// once. Thick ones drain for years: a string of nodes from their face to their centre holds their
// heads.
#pragma once

#include <vector>

#include "subsidence/bed_strings.hpp"
#include "subsidence/interbeds.hpp"
#include "subsidence/output_plan.hpp"
#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/griddata.hpp"
#include "utilities/imbalance.hpp"

/// What the beds of a material zone are made of.
struct BedMaterial {
  float conductivity = 0;  ///< vertical
  float elastic = 0;       ///< specific storage above the lowest head so far
  float virgin = 0;        ///< and below it
};

/// Where a string belongs.
struct StringPlace {
  int cell;     ///< number of its cell in the grid
  int index;    ///< place in the arrays of the delay systems, from 0
  float faces;  ///< area of both faces of all its beds
};

/// Water that the beds of a delay system have released.
struct DelayBudget {
  double volume = 0;  ///< since the start
  double rate = 0;    ///< in the last time step
};

struct SUBDATA {
  int SBCBUNIT = 0;   ///< unit of the cell-by-cell records
  int NSYSND = 0;     ///< systems of beds without delay
  int NSYSDB = 0;     ///< systems of beds with delay
  int NN = 0;         ///< nodes of each string
  int DBMINITER = 0;  ///< up to this outer iteration every string is solved
  int DBRSTREAD = 0;  ///< unit that the strings' heads come from, when they go on from another run
  int DBRSTSAVE = 0;  ///< unit that receives them at the end of the run

  // Beds without delay, by system, and by column, row and system.
  Array1<int> NDLAYER;       ///< layer of the model
  Array3<double> NDPRECONH;  ///< preconsolidation head: the lowest so far
  Array3<float> NDSTORELAS;  ///< water that a cell's beds release for each unit of head, above it
  Array3<float> NDSTORINEL;  ///< the same below it
  Array3<double> NDCOMPACT;  ///< compaction since the start: the sum of the next two
  Array3<double> NDCOMPELAS, NDCOMPINEL;
  Array3<BoundaryTerm> NDTERM;  ///< what the beds put into the last cell equations

  // Beds with delay, in the same order.
  Array1<int> DBLAYER;
  Array3<float> RNB;   ///< number of equal beds in the cell; it has a string from 1 on
  Array3<float> DZ;    ///< distance between two nodes
  Array3<int> DBZONE;  ///< material zone
  Array3<double> DBCOMPACT, DBCOMPELAS, DBCOMPINEL;
  std::vector<BedMaterial> DBMATPROP;  ///< of each zone
  std::vector<DelayBudget> DBBUDGET;   ///< of each system

  std::vector<StringPlace> strings;  ///< by system, row and column
  // The heads of their nodes, by place in a block of strings, node and block.
  Array3<double> DBHEAD;                ///< now
  Array3<double> DBHEADPREV;            ///< at the start of the time step or steady period
  Array3<double> DBPRECONH;             ///< the lowest so far
  std::vector<BoundaryTerm> exchanges;  ///< of each string when it was solved last
  std::vector<BoundaryTerm> DBTERM;     ///< what the strings put into the last cell equations

  OutputPlan output;
};

void GWF2SUB7AR(int GRIDNUM);
void GWF2SUB7RP(int KPERIOD, int GRIDNUM);
void GWF2SUB7FORM(int KITERNO, int KPERIOD, int GRIDNUM);
Imbalance GWF2SUB7IMBALANCE(int KPERIOD, int GRIDNUM);
void GWF2SUB7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
void GWF2SUB7OUTP(int KSTEP, int KPERIOD, int GRIDNUM);
/// Saves the heads inside the thick beds, with which another run can go on.
void GWF2SUB7END(int GRIDNUM);

// --- Steps that the package's files share ---

PromptBeds prompt_beds(SUBDATA& sub);
/// One of the strings' three arrays at a node, counted from the face as in the package's files.
template <class Heads>
auto& node_of(Heads& heads, std::size_t string, int node) {
  return heads(string % STRINGS_IN_BLOCK + 1, heads.extent(2) + 1 - node,
               string / STRINGS_IN_BLOCK + 1);
}
/// What a string is made of. Stops when its zone is none, or nothing that water could flow in.
const BedMaterial& material_of(const SUBDATA& sub, const GRIDDATA& grid, const StringPlace& place);
std::vector<OutputKind> sub_output_kinds(const SUBDATA& sub);
inline constexpr int SUB_OUTPUT_FLAGS = 21;
