#include <algorithm>

#include "flow/cell_flows.hpp"
#include "flow/gwf2hfb7.hpp"
#include "units/unit_output.hpp"
#include "utilities/budget_records.hpp"
#include "utilities/file_types.hpp"

namespace {

/// Shares the flows of the cells out among the units in them.
class UnitFlows {
 public:
  explicit UnitFlows(const UnitModel& model);

  /// Flows from the specified heads into their neighbours, by the units of their cells.
  void share_specified_heads();
  /// Flows through the right or the front faces.
  void share_sides(Face face);
  /// A unit's lower face is passed by what flows between the two nodes that its bottom lies
  /// between.
  void share_lower_faces();
  void save(const char* text, const StepTime& time) const;

 private:
  void clear() { std::fill(flows_.begin(), flows_.end(), 0.0F); }
  void add_flow(const Cell& cell, std::size_t unit, double flow) {
    flows_(cell.column, cell.row, int(unit) + 1) += float(flow);
  }
  double thickness(const HydrogeologicUnit& unit, const Cell& cell) const;
  double transmissivity(const HydrogeologicUnit& unit, UnitProperty property, const Cell& home,
                        const Cell& next) const;
  /// How a unit leads water towards a face.
  struct Lead {
    double straight, aside;
  };
  Lead lead(Face face, const HydrogeologicUnit& unit, const Cell& home, const Cell& next) const;
  Lead find_shares(Face face, const Cell& home, const Cell& next);
  void share_side(Face face, const Cell& home, const Cell& next);
  void share_ends(const Cell& cell);

  const UnitModel& m_;
  bool between_specified_heads_;
  Array3<float> flows_;
  std::vector<Lead> shares_;                   ///< of each unit in the flow through one face
  std::vector<char> right_wall_, front_wall_;  ///< whether a barrier stands at a cell's face
};

UnitFlows::UnitFlows(const UnitModel& model)
    : m_(model),
      between_specified_heads_(model.bas.ICHTOCH != 0),
      flows_(model.grid.NCOLS, model.grid.NROWS, std::ptrdiff_t(model.huf.units.size())),
      shares_(model.huf.units.size()),
      right_wall_(std::size_t(model.grid.NCELLS)),
      front_wall_(right_wall_) {
  if (!m_.grid.active(HFB6)) return;
  for (const Barrier& barrier : current<HFBDATA>().barriers) {
    const int cell = m_.grid.cell_number({barrier.layer, 1, 1}) - 1 + barrier.cell;
    (barrier.between_columns ? right_wall_ : front_wall_)[std::size_t(cell)] = 1;
  }
}

void UnitFlows::save(const char* text, const StepTime& time) const {
  const auto write = m_.bas.ICBCFL == 1 ? UBUDSV : save_compact_units;
  write(time, text, m_.huf.IOHUFFLWS, flows_);
}

/// Of the unit's part in the water of a cell; 0 or less if there is none.
double UnitFlows::thickness(const HydrogeologicUnit& unit, const Cell& cell) const {
  return std::min(double(unit.top(cell.column, cell.row)), m_.water_surface(cell)) -
         std::max(double(unit.bottom(cell.column, cell.row)), m_.bottom(cell));
}

/// What a unit of one cell conducts in the cell beside it. Where it is absent there, those that lie
/// at its height take its place, none of them thicker than the unit itself.
double UnitFlows::transmissivity(const HydrogeologicUnit& unit, UnitProperty property,
                                 const Cell& home, const Cell& next) const {
  const double bottom = m_.bottom(next), surface = m_.water_surface(next);
  if (thickness(unit, next) > 0) return m_.part(unit, property, next, bottom, surface);
  const double from = std::max(bottom, double(unit.bottom(home.column, home.row)));
  const double to = std::min(surface, double(unit.top(home.column, home.row)));
  double sum = 0;
  for (const HydrogeologicUnit& other : m_.huf.units) {
    const double overlap = std::min(double(other.top(next.column, next.row)), to) -
                           std::max(double(other.bottom(next.column, next.row)), from);
    if (overlap > 0)
      sum +=
          m_.part(other, property, next, from, to) * std::min(1.0, thickness(unit, home) / overlap);
  }
  return sum;
}

/// The same towards a face, with what the unit leads aside where the main directions have turned.
UnitFlows::Lead UnitFlows::lead(Face face, const HydrogeologicUnit& unit, const Cell& home,
                                const Cell& next) const {
  const auto along = [&](UnitProperty property) {
    return transmissivity(unit, property, home, next);
  };
  const bool to_column = face == Face::right;
  if (!m_.grid.active(LVDA))
    return {along(to_column ? &HydrogeologicUnit::HK : &HydrogeologicUnit::HK_columns), 0};
  const double rows = along(&HydrogeologicUnit::HK),
               columns = along(&HydrogeologicUnit::HK_columns);
  const double mean = 0.5 * (rows + columns), half_difference = 0.5 * (rows - columns);
  const auto [k, r, c] = next;
  const auto cosine = double(m_.huf.lvda.cosine(c, r, k)), sine = double(m_.huf.lvda.sine(c, r, k));
  return {mean + (to_column ? cosine : -cosine) * half_difference,
          std::abs(sine * half_difference)};
}

/// Finds the conductance of each unit through a face, and how much it leads aside there. Returns
/// the sum of the units.
UnitFlows::Lead UnitFlows::find_shares(Face face, const Cell& home, const Cell& next) {
  const GRIDDATA& grid = m_.grid;
  const bool to_column = face == Face::right;
  const double width = double(to_column ? grid.DELC(home.row) : grid.DELR(home.column));
  const double length = double(to_column ? grid.DELR(home.column) : grid.DELC(home.row));
  const double next_length = double(to_column ? grid.DELR(next.column) : grid.DELC(next.row));
  Lead all{0, 0};
  for (std::size_t u = 0; u < shares_.size(); ++u) {
    const HydrogeologicUnit& unit = m_.huf.units[u];
    shares_[u] = {0, 0};
    if (thickness(unit, home) <= 0) continue;
    const Lead here = lead(face, unit, home, home), there = lead(face, unit, home, next);
    const double T = here.straight, T_next = there.straight;
    if (T <= 0 || T_next <= 0) continue;
    shares_[u] = {2 * T * T_next * width / (T * next_length + T_next * length),
                  here.aside + there.aside};
    all.straight += shares_[u].straight;
    all.aside += shares_[u].aside;
  }
  return all;
}

/// Shares out what flows from one cell into the next or the previous one. Through most faces a unit
/// passes its own conductance times the head difference. At barriers and with turned anisotropy the
/// flow is another one, and the units have parts of it in proportion to their conductances. What
/// the heads beside the face add to it comes from the units that lead water aside.
void UnitFlows::share_side(Face face, const Cell& home, const Cell& next) {
  const GRIDDATA& grid = m_.grid;
  const bool to_column = face == Face::right;
  const bool forwards = next.column > home.column || next.row > home.row;
  const Cell& first = forwards ? home : next;
  const double sign = forwards ? 1 : -1;
  const double out = sign * flow_through(face, first, grid, m_.flow, between_specified_heads_);
  if (out == 0) return;
  Lead all = find_shares(face, home, next);
  const auto place = std::size_t(grid.cell_number(first) - 1);
  const Array3<double>& cross_flows = to_column ? m_.flow.cross_right : m_.flow.cross_front;
  const double aside = all.aside > 0 ? sign * cross_flows.data()[place] : 0;
  const bool in_proportion =
      grid.active(LVDA) || (to_column ? right_wall_ : front_wall_)[place] != 0;
  if (!in_proportion)
    all.straight = double((to_column ? grid.CONDROW : grid.CONDCOL).data()[place]);
  for (std::size_t u = 0; all.straight > 0 && u < shares_.size(); ++u) {
    double flow = (out - aside) * shares_[u].straight / all.straight;
    if (aside != 0) flow += aside * shares_[u].aside / all.aside;
    add_flow(home, u, flow);
  }
}

void UnitFlows::share_sides(Face face) {
  clear();
  for (int n = 1; n <= m_.grid.NCELLS; ++n) {
    const Cell cell = m_.grid.cell_at(n);
    const Cell next{cell.layer, cell.row + int(face == Face::front),
                    cell.column + int(face == Face::right)};
    if (next.row <= m_.grid.NROWS && next.column <= m_.grid.NCOLS) share_side(face, cell, next);
  }
}

void UnitFlows::share_lower_faces() {
  clear();
  for (int n = 1; n <= m_.grid.NCELLS - m_.grid.NCOLS * m_.grid.NROWS; ++n) {
    const Cell cell = m_.grid.cell_at(n);
    const double out = flow_through(Face::lower, cell, m_.grid, m_.flow, between_specified_heads_);
    if (out == 0) continue;
    const double node = m_.node(cell), next_node = m_.node({cell.layer + 1, cell.row, cell.column});
    for (std::size_t u = 0; u < shares_.size(); ++u) {
      const HydrogeologicUnit& unit = m_.huf.units[u];
      const double bottom = double(unit.bottom(cell.column, cell.row));
      if (double(unit.top(cell.column, cell.row)) > bottom && bottom < node && bottom >= next_node)
        add_flow(cell, u, out);
    }
  }
}

/// What a specified head exchanges with the cell above belongs to the highest unit in its cell, and
/// with the cell below to the lowest. A unit that goes on there exchanges it with itself.
void UnitFlows::share_ends(const Cell& cell) {
  const auto [k, r, c] = cell;
  const std::vector<HydrogeologicUnit>& units = m_.huf.units;
  std::size_t highest = units.size(), lowest = units.size();
  for (std::size_t u = 0; u < units.size(); ++u) {
    if (thickness(units[u], cell) <= 0) continue;
    if (highest == units.size() || units[u].top(c, r) > units[highest].top(c, r)) highest = u;
    if (lowest == units.size() || units[u].bottom(c, r) < units[lowest].bottom(c, r)) lowest = u;
  }
  if (highest == units.size()) return;
  const auto goes_on = [&, r = r, c = c](std::size_t unit, int layer) {
    return thickness(units[unit], {layer, r, c}) > 0;
  };
  const auto downwards = [&](const Cell& from) {
    return flow_through(Face::lower, from, m_.grid, m_.flow, between_specified_heads_);
  };
  if (k > 1 && !goes_on(highest, k - 1)) add_flow(cell, highest, -downwards({k - 1, r, c}));
  if (k < m_.grid.NLAYS && !goes_on(lowest, k + 1)) add_flow(cell, lowest, downwards(cell));
}

void UnitFlows::share_specified_heads() {
  clear();
  for (int n = 1; n <= m_.grid.NCELLS; ++n) {
    const Cell cell = m_.grid.cell_at(n);
    if (m_.status(cell) >= 0) continue;
    const auto [k, r, c] = cell;
    if (c > 1) share_side(Face::right, cell, {k, r, c - 1});
    if (c < m_.grid.NCOLS) share_side(Face::right, cell, {k, r, c + 1});
    if (r > 1) share_side(Face::front, cell, {k, r - 1, c});
    if (r < m_.grid.NROWS) share_side(Face::front, cell, {k, r + 1, c});
    share_ends(cell);
  }
}

}  // namespace

void save_flows(const UnitModel& model, const StepTime& time) {
  UnitFlows flows(model);
  if (model.bas.ICBCFL == 1) {
    flows.share_specified_heads();
    flows.save("   CONSTANT HEAD", time);
  }
  flows.share_sides(Face::right);
  flows.save("FLOW RIGHT FACE ", time);
  flows.share_sides(Face::front);
  flows.save("FLOW FRONT FACE ", time);
  if (model.grid.NLAYS == 1) return;
  flows.share_lower_faces();
  flows.save("FLOW LOWER FACE ", time);
}
