// One column of cells in balance. Water passes down far more easily than sideways, so that the
// cells of a column have to find their depths together: each gives what it gets, by the flows as
// they are at any depth. Newton's method does that, with the differences to the cells above and
// below.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "flow/conductances.hpp"
#include "flow/storage.hpp"
#include "flow/way_down.hpp"

/// Depths of the water that are to take the place of the heads.
struct WaterDepths {
  int count = 0;                       ///< of the columns
  std::vector<double> values;          ///< layer by layer, at first of the heads; empty without any
  std::vector<std::uint8_t> lacks;     ///< whether packages want more from a cell than it gets
  std::vector<std::uint8_t> is_found;  ///< whether a column has found its own

  std::size_t index(std::size_t layer, int i) const {
    return layer * std::size_t(count) + std::size_t(i);
  }
  double& at(std::size_t layer, int i) { return values[index(layer, i)]; }
  double at(std::size_t layer, int i) const { return values[index(layer, i)]; }
  bool lacks_water(std::size_t layer, int i) const { return lacks[index(layer, i)] != 0; }
  bool has(int i) const { return !is_found.empty() && is_found[std::size_t(i)] != 0; }
};

/// What the depths depend on besides the cells and their equations.
struct ColumnSettings {
  double per_time = 0;    ///< 1 / DELT, or 0 where nothing is stored
  double joint_part = 0;  ///< FLOWDATA::joint_part()
  bool is_solved = true;  ///< whether the solver has left little of the equations
};

class WaterColumn {
 public:
  WaterColumn(const LayerStack& layers, const ColumnSettings& now, WaterDepths& depths)
      : layers_(layers), now_(now), depths_(depths), cells_(layers.size()) {}
  /// Finds the depths of a column. What came in from higher ones still comes.
  void balance(int column);

 private:
  /// A neighbour whose level tells what flows.
  struct Face {
    SideOf<double> here, beside;
    double even_depth;  ///< here, where water stands as high as in the neighbour
    double factor;      ///< of the real conductance: the width of the face
    double barrier;     ///< conducts this for each unit of thickness; 0 without one
    double C;           ///< of what comes in
    bool in_row;
    double barrier_at(const SideOf<double>& here_now) const {
      return barrier * 0.5 * (here_now.thickness + beside.thickness);
    }
  };
  struct Member {
    const LayerCells* layer = nullptr;
    bool is_active = false, is_joined = false;  ///< to the cell below
    double height, film, water;                 ///< water: in the last equations
    double least_depth;                         ///< of an empty cell
    double own;                                 ///< what packages and storage take at the bottom
    double fixed, per_depth;                    ///< what leaves, but for roots and `faces`
    double uptake;                              ///< by roots, from a whole film
    double more_storage;                        ///< at the top, for each unit that the level rises
    HeldWater stored;                           ///< at `water`, in units whose yields differ
    double per_time;                            ///< of these; 0 without any
    /// Water that stands more than the cell's height above those who gave it flows back to them.
    double highest_giver, gives_back;
    View1<const BoundaryBend> bends;
    std::array<Face, 4> faces;
    int face_count;
    WayDown down;
    double depth, step;
    double start, before;  ///< depths: when the search began, and before the last step
    /// What leaves too much, and how it grows with the depth here, below and above.
    double excess, by_depth, by_below, by_above;
    bool is_empty() const { return film > 0 && depth <= least_depth; }
  };
  /// A rate, and how it grows with the depth.
  struct Leaving {
    double rate, by_depth;
    void add(double more, double more_by_depth) {
      rate += more;
      by_depth += more_by_depth;
    }
  };
  static double thinnest(const Member& cell);
  /// Whether packages want more from a cell than it gets.
  bool lacks_water(std::size_t layer) const;
  void read(std::size_t k);
  void read_storage(Member& cell) const;
  void read_beside(std::size_t k);
  bool answers_depth(std::size_t k, int neighbour, double C) const;
  void add_giver(Member& cell, std::size_t k, int neighbour, double C);
  void add_face(Member& cell, std::size_t k, int neighbour, double C, bool in_row);
  bool is_anchored() const;
  HeldWater held(const LayerCells& layer, double depth) const;
  void add_storage(const Member& cell, double depth, Leaving& all) const;
  Leaving leaves(const Member& cell, double depth) const;
  SideOf<double> side(const LayerCells& layer, int i, double depth, bool in_row) const;
  double conducts(const Member& cell, const Face& face, double depth, double fading) const;
  SideOf<double> here_at(const Member& cell, const Face& face, double depth) const;
  bool descend();
  void hop();
  void linearize();
  void find_steps();
  double excess() const;
  double depth_after(std::size_t layer, double step) const;
  bool take_steps(bool together);

  const LayerStack& layers_;
  ColumnSettings now_;
  WaterDepths& depths_;
  std::vector<Member> cells_;
  int i_ = 0, row_ = 0, column_ = 0;
  bool is_anchored_ = false;  ///< held by a boundary, or a column that has found its levels
};
