// The balance of one cell at any depth of its water, after a solution. What came from higher cells
// still comes; what leaves to lower ones, and down, follows the depth.
#pragma once

#include <array>
#include <vector>

#include "flow/conductances.hpp"
#include "flow/layer_cells.hpp"

/// The levels of a layer as far as they have been found.
struct NewLevels {
  const GRIDDATA& grid;
  const LayerStack& layers;
  std::size_t layer;
  std::vector<double> level;        ///< empty while all of them are the heads
  std::vector<double> moved_below;  ///< how far the heads of a confined layer below go along

  const LayerCells& cells() const { return layers[layer]; }
  double depth(int i) const { return level[std::size_t(i)] - double(cells().bottom[i]); }
};

class WaterBalance {
 public:
  /// On the way up only lower cells have found their levels; on the way down all have.
  enum class Way { up, down };
  WaterBalance(const NewLevels& levels, int i, Way way);

  /// What leaves the cell at this depth, less what comes in.
  double operator()(double depth) const;
  /// The depth nearest to `start` at which both are the same; 0 if the cell would have to give more
  /// than it gets.
  double depth_near(double start) const;
  /// How far the head of the cell below goes along.
  double moved_below(double depth) const;

 private:
  struct Face {
    Side here, beside;
    double level;   ///< of the neighbour, above the cell's bottom
    bool is_lower;  ///< the neighbour
    double factor;  ///< of the real conductance: barriers and the width of the face
    double C;       ///< of what comes in
  };
  /// The way down. A confined cell there has a head that others hold.
  struct Down {
    double flow = 0;        ///< by the last solution
    double resistance = 0;  ///< of this way, but for films; 0 if there is none
    double per_depth = 0;   ///< by how much that grows with the water above its middle
    double beyond = 0;      ///< resistance between the cell below and what holds its head
    double held = 0;        ///< the conductance of that
    double moved = 0;       ///< how far it has moved
  };

  Side side(int i, double depth, bool in_row) const;
  double conductance(const Face& face, double depth) const;
  void add_face(int neighbour, double C, double drop, bool in_row, bool is_lower);
  void add_higher(int neighbour, double C, double drop);
  void add_packages_and_above();
  void add_below(Way way);
  void follow_below(const LayerCells& below, Way way);
  double flow_down(double depth) const;
  double half_cell(double depth) const;

  const NewLevels& levels_;
  const LayerCells& cells_;
  int i_;
  double water_;         ///< in the last equations
  double uptake_;        ///< by roots, from a whole film
  double per_head_ = 0;  ///< what leaves besides for each unit that the level rises
  double supply_ = 0;    ///< what has to leave
  Down down_;
  std::array<Face, 4> faces_;
  int face_count_ = 0;
};
