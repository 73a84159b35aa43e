/*
 * Writes for one time step what a transport model needs from the flow solution: first the
 * thickness of the water and the flows between cells, then a record for each active boundary
 * package. The flows are worked out again from the heads in HNEW or taken from what the packages
 * hold. Records for whole grids or columns are built in BUFF, so each is written before the next
 * one fills it. Lists announce their length first, so the count and the loop that follows must
 * agree on which entries there are.
 */
#include "transport_link/lmt7.hpp"

#include <algorithm>
#include <numeric>

#include "boundaries/gwf2drt7.hpp"
#include "boundaries/gwf2ets7.hpp"
#include "boundaries/gwf2evt7.hpp"
#include "boundaries/gwf2fhb7.hpp"
#include "boundaries/gwf2ghb7.hpp"
#include "boundaries/gwf2mnw17.hpp"
#include "boundaries/gwf2rch7.hpp"
#include "boundaries/gwf2res7.hpp"
#include "boundaries/gwf2riv7.hpp"
#include "boundaries/gwf2wel7.hpp"
#include "flow/cell_flows.hpp"
#include "flow/layer_cells.hpp"
#include "flow/storage.hpp"
#include "flow/wetting_and_drying.hpp"
#include "streams/gwf2str7.hpp"
#include "transport_link/link_records.hpp"
#include "utilities/file_types.hpp"
#include "utilities/listing.hpp"

namespace {

// --- Flows between cells ---

/// The thickness of the water, in layers whose transmissivity follows it. What falls through a cell
/// passes at least a film.
void write_thickness(GRIDDATA& grid, const FLOWDATA& flow, LinkFile& file) {
  constexpr float NO_WATER = 1.0E30F, NOT_TOLD = -111;
  for (const FlowLayer& layer : flow.layers) {
    const int k = layer.number;
    const View2<float> values = grid.BUFF.slice(k);
    const bool is_told = grid.LAYTHEAD(k) != 0;
    if (is_told) fill_saturated_thickness(grid, layer, true, grid.top(k), values);
    const LayerCells cells(grid, layer);
    for (int i = 0; i < cells.count; ++i) {
      float& value = values.data()[i];
      // Cells without flow are sorted out first, in layers of either kind. Every cell gets a value
      // here, so nothing that BUFF held before remains in a layer whose thickness was not
      // computed. Where it was, a thickness of 0 is raised to the film of the cell.
      value = cells.IBOUND[i] == 0 ? NO_WATER
              : is_told            ? std::max(value, float(cells.film(i)))
                                   : NOT_TOLD;
    }
  }
  file.write_cells("THKSAT", grid.BUFF);
}

/// Steady periods release nothing.
void write_storage(GRIDDATA& grid, const FLOWDATA& flow, int KPERIOD, LinkFile& file) {
  // Cells that the loop doesn't visit keep this 0. In a steady period that is all of them, and the
  // record is still written, so that every step of a run with transient periods has it.
  std::fill(grid.BUFF.begin(), grid.BUFF.end(), 0.0F);
  if (grid.SSFLAG(KPERIOD) == 0)
    for_each_storage_flow(grid, flow, current<BASDATA>().DELT, [&grid](int cell, double released) {
      grid.BUFF.data()[cell - 1] = float(released);
    });
  file.write_cells("STO", grid.BUFF);
}

/// The net flow from each specified head into its neighbours, other specified heads included.
void write_specified_heads(const GRIDDATA& grid, const FLOWDATA& flow, LinkFile& file) {
  const auto is_specified = [](int status) { return status < 0; };
  // The same test counts the cells and picks them below, so both agree. A specified head whose net
  // flow is 0 is listed too.
  file.begin_list("CNH", int(std::count_if(grid.IBOUND.begin(), grid.IBOUND.end(), is_specified)));
  for (int cell = 1; cell <= grid.NCELLS; ++cell) {
    if (!is_specified(grid.IBOUND.data()[cell - 1])) continue;
    const auto flows = flows_to_neighbours(grid.cell_at(cell), grid, flow, true);
    file.write_entry(cell, std::accumulate(flows.begin(), flows.end(), 0.0));
  }
}

// Leaves out the faces of a direction in which the grid has only one cell, as no flow can cross
// them, and the storage record in a run without transient periods. write_face writes BUFF at once,
// because the next face fills it again.
void write_cell_flows(GRIDDATA& grid, const FLOWDATA& flow, int KPERIOD, LinkFile& file) {
  const auto write_face = [&](Face face, const char* label) {
    fill_face_flows(face, grid, flow, true, grid.BUFF);
    file.write_cells(label, grid.BUFF);
  };
  write_thickness(grid, flow, file);
  if (grid.NCOLS > 1) write_face(Face::right, "QXX");
  if (grid.NROWS > 1) write_face(Face::front, "QYY");
  if (grid.NLAYS > 1) write_face(Face::lower, "QZZ");
  if (grid.ITRANSIENT != 0) write_storage(grid, flow, KPERIOD, file);
  write_specified_heads(grid, flow, file);
}

// --- Sources and sinks: positive flows enter the aquifer ---

template <TermOfEntry term_of>
void write_list(const char* label, const BoundaryList& list, LinkFile& file) {
  // The length is NACTIVE, so for_each_flow has to call back once for each active entry, whatever
  // its flow.
  file.begin_list(label, list.NACTIVE);
  for_each_flow<term_of>(list, [&](int, int cell, double flow) { file.write_entry(cell, flow); });
}

/// The layers are those that the budget stage has left.
template <class Term>
void write_columns(const char* label, GRIDDATA& grid, View2<const int> layers, LinkFile& file,
                   Term term_of) {
  // One layer of BUFF is enough for a value per column. Columns that are passed over keep the 0 of
  // the fill. The flow is taken at the new head of the cell that the column's layer number leads
  // to, so the layers must not change between the budget stage and this call.
  const View2<float> flows = grid.BUFF.slice(1);
  std::fill(flows.begin(), flows.end(), 0.0F);
  for_each_active_column(grid, layers, [&](int column, int cell) {
    const double head = grid.HNEW.data()[cell - 1];
    flows.data()[column - 1] = float(term_of(column, cell, head).flow(head));
  });
  file.write_columns(label, layers, flows);
}

// Lists every reach, since the announced length counts them all. One whose cell has no variable
// head gets 0 in place of the leakage that it holds.
void write_streams(const GRIDDATA& grid, const STRDATA& str, LinkFile& file) {
  file.begin_list("STR", int(str.reaches.size()));
  for (const StrReach& reach : str.reaches)
    file.write_entry(reach.cell, grid.IBOUND.flat()(reach.cell) > 0 ? reach.leakage : 0);
}

/// Lists the cells with leakage layer by layer.
void write_reservoirs(GRIDDATA& grid, RESDATA& res, LinkFile& file) {
  const View1<float> leakage = grid.BUFF.flat();
  std::fill(leakage.begin(), leakage.end(), 0.0F);
  for_each_flooded_cell(grid, res, [&](int cell, const BoundaryTerm& term) {
    leakage(cell) = float(term.flow(grid.HNEW.flat()(cell)));
  });
  file.begin_list("RES", int(leakage.size() - std::count(leakage.begin(), leakage.end(), 0.0F)));
  for (int cell = 1; cell <= leakage.size(); ++cell)
    if (leakage(cell) != 0) file.write_entry(cell, double(leakage(cell)));
}

// Each drain gives an entry with origin 0, and one that returns water gives a second for the
// recipient, with the drain's cell as origin. Five drains of which two have a recipient make 5 + 2
// = 7 entries, so NRETURN must count the drains with a recipient, even where nothing is returned
// at the moment.
void write_return_drains(const GRIDDATA& grid, const DRTDATA& drt, LinkFile& file) {
  file.begin_list("DRT", drt.DRTLIST.NACTIVE + drt.NRETURN);
  for_each_return_drain(grid, drt, [&](int, int cell, double flow, int recipient, double returned) {
    file.write_entry(cell, flow, 0);
    if (recipient != 0) file.write_entry(recipient, returned, cell);
  });
}

void write_specified_flows(const GRIDDATA& grid, const FHBDATA& fhb, LinkFile& file) {
  file.begin_list("FHB", int(fhb.flows.cells.size()));
  for_each_specified_flow(grid, fhb,
                          [&](int, int cell, double flow) { file.write_entry(cell, flow); });
}

// The origin is the number of the well, which tells the nodes of one well from those of another.
// NMNWNODE has to equal the number of nodes that the loop goes through.
void write_wells_with_nodes(const GRIDDATA& grid, const MNWDATA& mnw, LinkFile& file) {
  file.begin_list("MNW", mnw.NMNWNODE);
  for (const WellNode& node : mnw.nodes())
    file.write_entry(node.cell, node_flow(grid, node), node.well);
}

// Goes through the packages in a fixed order, and the data of each are selected only if it is
// active in this grid. For recharge and the two kinds of uptake, the pointer is null otherwise and
// the record is left out.
void write_boundary_flows(GRIDDATA& grid, int GRIDNUM, LinkFile& file) {
  if (grid.active(WEL)) write_list<well_term>("WEL", select<WELDATA>(GRIDNUM).WELLIST, file);
  if (grid.active(DRN)) write_list<drain_term>("DRN", select<DRNDATA>(GRIDNUM).DRNLIST, file);
  if (const auto* rch = grid.active(RCH) ? &select<RCHDATA>(GRIDNUM) : nullptr)
    write_columns("RCH", grid, rch->IRCH, file,
                  [=](int column, int, double head) { return term_of_column(*rch, column, head); });
  // Serves EVT and ETS alike: the type of the data picks the matching term_of_cell. Unlike
  // recharge, these terms are also given the cell.
  const auto write_uptake = [&](const char* label, const auto& data, View2<const int> layers) {
    write_columns(label, grid, layers, file, [&](int column, int cell, double head) {
      return term_of_cell({grid, column, cell}, data, column, head);
    });
  };
  if (const auto* evt = grid.active(EVT) ? &select<EVTDATA>(GRIDNUM) : nullptr)
    write_uptake("EVT", *evt, evt->IEVT);
  if (const auto* ets = grid.active(ETS) ? &select<ETSDATA>(GRIDNUM) : nullptr)
    write_uptake("ETS", *ets, ets->IETS);
  if (grid.active(RIV)) write_list<river_term>("RIV", select<RIVDATA>(GRIDNUM).RIVLIST, file);
  if (grid.active(GHB))
    write_list<general_head_term>("GHB", select<GHBDATA>(GRIDNUM).GHBLIST, file);
  if (grid.active(STR)) write_streams(grid, select<STRDATA>(GRIDNUM), file);
  if (grid.active(RES)) write_reservoirs(grid, select<RESDATA>(GRIDNUM), file);
  if (grid.active(FHB)) write_specified_flows(grid, select<FHBDATA>(GRIDNUM), file);
  if (grid.active(MNW1)) write_wells_with_nodes(grid, select<MNWDATA>(GRIDNUM), file);
  if (grid.active(DRT)) write_return_drains(grid, select<DRTDATA>(GRIDNUM), file);
}

}  // namespace

void LMT6OUTP(int KSTEP, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const LMTDATA& link = select<LMTDATA>(GRIDNUM);
  list_line();
  list_line(" SAVING SATURATED THICKNESS AND FLOW TERMS ON UNIT", integer(link.LINKUNIT, 5),
            " FOR MT3DMS");
  list_line(" BY THE LINK-MT3DMS PACKAGE V7 AT TIME STEP", integer(KSTEP, 5), ", STRESS PERIOD",
            integer(KPERIOD, 5));
  list_line();
  // LinkFile takes the current grid when it is built, so the grid is selected before. begin_step
  // must precede the records, which carry its numbers.
  LinkFile file(link.LINKUNIT, link.is_text);
  file.begin_step(KSTEP, KPERIOD);
  // Without flow data there is nothing to tell about flows between cells, and only the boundary
  // records are written.
  if (const FLOWDATA* const flow = flow_data()) write_cell_flows(grid, *flow, KPERIOD, file);
  write_boundary_flows(grid, GRIDNUM, file);
}
