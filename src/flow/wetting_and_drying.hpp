// A cell runs dry when it has no water left, and is wetted again when a neighbour's head stands
// high enough above its bottom.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "flow/flowdata.hpp"

/// The outer iteration to which a change belongs.
struct Iteration {
  int KITERNO, KSTEP, KPERIOD;
};

/// Fills in the thickness of the water in a layer's cells, 0 where IBOUND is 0; a film counts as a
/// whole one. Unless the layer `follows_head` they are full up to `top`. Returns whether an active
/// cell holds no water.
bool fill_saturated_thickness(const GRIDDATA& grid, const FlowLayer& layer, bool follows_head,
                              View2<const float> top, View2<float> thickness);

/// The head below or beside a dry cell that allows to wet it now. Once in a time step is enough.
std::optional<double> head_that_wets(const GRIDDATA& grid, const FlowLayer& layer, int column,
                                     int row);

/// Changes cells of one layer in one outer iteration, and lists what it changes.
class CellConversions {
 public:
  CellConversions(GRIDDATA& grid, const FLOWDATA& flow, FlowLayer& layer, const Iteration& now)
      : grid_(grid), flow_(flow), layer_(layer), now_(now) {}

  /// Whether dry cells of the layer may be wetted in this iteration.
  bool wetting_is_due() const;
  /// Wets a dry cell if a neighbour allows it.
  bool wet(int column, int row);
  /// Makes an active cell dry. A specified head that goes dry stops the run.
  void dry(int column, int row);
  /// Lists the last changes. From now on the wetted cells count like any others.
  void finish();

 private:
  void add(std::string_view change, int column, int row);
  void list_changes();
  bool has_wide_cells() const;  ///< whether three digits may be too few for a row or column
  [[noreturn]] void stop_at_specified_head(int column, int row) const;

  GRIDDATA& grid_;
  const FLOWDATA& flow_;
  FlowLayer& layer_;
  Iteration now_;
  std::string changes_;  ///< of the line being filled
  int count_ = 0;        ///< of changes on it
  bool heading_is_listed_ = false, any_wetted_ = false;
};

/// Wets a layer's dry cells when that is due, and dries the cells without water. Fills in the
/// thickness of the water that a cell conducts: it reaches up to `top`, and no higher than the head
/// in a layer that follows it. `check` sees each cell before it dries. In iteration 0, before the
/// run begins, heads may still be placeholders: no cell is wetted, and all count as full.
void wet_and_dry(GRIDDATA& grid, const FLOWDATA& flow, FlowLayer& layer, const Iteration& now,
                 View2<const float> top, View2<float> thickness,
                 const std::function<void(int column, int row)>& check);

/// At the start of a transient time step, cells whose heads stand at or a hair below their bottoms
/// hold no water, and owe none. Neither do dry ones: once they are wetted, storage fills from
/// there.
void start_dry_cells_at_bottom(int KPERIOD, int GRIDNUM);

/// Stops the run where a cell or a confining bed has its bottom above its top.
void check_thickness(std::string_view message, const Cell& cell, std::string_view surfaces,
                     float top, float bottom);
