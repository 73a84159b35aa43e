// The older stream package. Streams are segments made of reaches, each in one cell. Water runs down
// the reaches and seeps through their beds. A segment begins with a given flow, with what its
// tributaries bring, or with what it diverts from another one.
#pragma once

#include <vector>

#include "streams/stream_network.hpp"
#include "streams/streambed.hpp"
#include "utilities/griddata.hpp"
#include "utilities/imbalance.hpp"

/// The part of a segment that lies in one cell.
struct StrReach {
  int cell;           ///< number of its cell
  int segment;        ///< from 1 to NSTRSEG
  int number;         ///< of the reach in its segment; the first one is 1
  float given_flow;   ///< of a first reach: what enters it, or is diverted into it; negative: what
                      ///< its tributaries bring
  float conductance;  ///< of the bed
  float bottom, top;  ///< elevations of the bed
  double friction;    ///< depth^(5/3) for a flow of 1, where stages are computed
  double stage;
  double inflow, outflow;  ///< of the last reach: what goes on after the diversions
  double leakage;          ///< into the aquifer
  Streambed bed;           ///< leakage at any head
  BoundaryTerm term;       ///< leakage in the cell's equation
};

struct StrSegment {
  int first = 0, last = -1;  ///< its places in the list of reaches; none at first
  int source = 0;            ///< the segment it diverts water from, 0 for none
  double diverted = 0;       ///< the flow that it gets from there
  double outflow = 0;        ///< what it hands on after the diversions from it
  bool empty() const { return last < first; }
};

struct STRDATA {
  int MXACTS = 0;      ///< most reaches in a stress period
  int NSTRSEG = 0;     ///< number of segments
  int NSTRTRIB = 0;    ///< most tributaries of a segment
  int ISTRDIV = 0;     ///< above 0 when segments may divert water
  int ISTRCALC = 0;    ///< above 0 when stages follow from Manning's formula
  float STRCONST = 0;  ///< its constant, which depends on the units
  int STRCBLEAK = 0;   ///< unit of the leakage records; negative to list the reaches
  int STRCBFLOW = 0;   ///< unit of the records of flow out of the reaches
  int ISTRPRT = 0;     ///< above 0 when this period's reaches are not listed after all
  int NSTRPAR = 0;     ///< number of parameters

  std::vector<StrReach> reaches;          ///< of the stress period, segment by segment
  std::vector<StrReach> defined_reaches;  ///< those of the parameters, as they were read
  std::vector<StrSegment> segments;       ///< counted from 1
  StreamNetwork network;
  double largest_change = 0;  ///< of a segment's outflow in the last pass, as a share of it,
  int changed_segment = 0;    ///< and which segment that is

  /// Whether a segment begins with a flow that is given for it, not with that of its tributaries.
  bool has_given_flow(const StrSegment& segment) const {
    return reaches[std::size_t(segment.first)].given_flow >= 0;
  }
};

void GWF2STR7AR(int GRIDNUM);
void GWF2STR7RP(int GRIDNUM);
void GWF2STR7FORM(int GRIDNUM);
/// Where water runs in a ring, its flows settle from pass to pass. Elsewhere, too, what reaches
/// gain or lose at the new heads may still have to run on to others.
Imbalance GWF2STR7IMBALANCE(int GRIDNUM);
void GWF2STR7BUDG(int KSTEP, int KPERIOD, int GRIDNUM);
