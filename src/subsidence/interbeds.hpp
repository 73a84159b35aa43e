// How beds of silt and clay give up water, and the beds that follow the head of their cell at once.
#pragma once

#include <algorithm>

#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/griddata.hpp"
#include "utilities/imbalance.hpp"
#include "utilities/warnings.hpp"

/// What a bed releases while the head outside it changes: storage x (before - now) - kept.
struct BedStorage {
  double storage;
  double kept;

  /// The release as a term of the cell's equation.
  BoundaryTerm term(double before, double per_time) const {
    return {storage * per_time, (storage * before - kept) * per_time};
  }
};

/// The bed releases its elastic storage down to the lowest head so far and its virgin storage below
/// that. A cell that fills again starts at its bottom, lower than any head that it had: rising
/// water squeezes nothing.
inline BedStorage bed_storage(double elastic, double virgin, double before, double now,
                              double lowest) {
  const double limit = std::min(lowest, before);
  const double more = now < limit ? virgin - elastic : 0;
  return {elastic + more, more * (before - limit)};
}

/// The release in a time step that has ended.
struct Release {
  double total;
  double virgin;  ///< the part of it that comes from below the lowest head so far
};
inline Release release(double elastic, double virgin, double before, double now, double lowest) {
  const BedStorage bed = bed_storage(elastic, virgin, before, now, lowest);
  return {bed.storage * (before - now) - bed.kept,
          virgin * std::max(std::min(lowest, before) - now, 0.0)};
}

/// Compares what beds put into the cell equations with what they would put in at the heads that
/// came out. A bed is off by a share of its own water. Where next to none flows, that would compare
/// noise with noise: what moves no head by more than the solvers' closure criterion never fails a
/// time step, and a hundredth of that is rest.
class BedsAtRest {
 public:
  explicit BedsAtRest(int GRIDNUM);

  /// Takes the two terms of a bed in its cell's equation.
  void compare(int cell, const BoundaryTerm& in_equation, const BoundaryTerm& now);
  Imbalance result() const;

 private:
  const GRIDDATA& grid_;
  double HCLOSE_;
  double given_ = 0, off_ = 0;  ///< sums over all beds
  double largest_move_ = 0;     ///< of a head in the next iteration, at most
  double share_ = 0;            ///< of the bed that is off most
  int cell_ = 0;                ///< where it lies
};

/// Systems of beds without delay. Each lies in one layer and has a value for each of its columns.
struct PromptBeds {
  View1<const int> layers;
  View3<double> lowest;  ///< preconsolidation head
  View3<const float> elastic, virgin;
  View3<double> compaction;
  View3<BoundaryTerm> terms;  ///< what they put into the last cell equations
  View3<double> compaction_elastic, compaction_virgin;  ///< empty when nobody asks for them
};

void formulate(const PromptBeds& beds, GRIDDATA& grid, float DELT);
void compare(const PromptBeds& beds, const GRIDDATA& grid, float DELT, BedsAtRest& rest);
/// Reports what the beds released in the time step, adds up their compaction and notes new lowest
/// heads.
void finish_step(const PromptBeds& beds, const GRIDDATA& grid, float DELT, FlowReport& report);
/// Whether water may come to a dry cell, given by its place in the layer from 0. Before a transient
/// period begins, its beds have borne the load without water.
bool may_fill(int layer, std::ptrdiff_t place);
/// Notes new lowest heads without any release: those of a steady period, or those with which a
/// transient one begins.
void lower_to_heads(const PromptBeds& beds, const GRIDDATA& grid, int KPERIOD);

/// Beds give up more below the lowest head that they have known than above it. Where the input says
/// the opposite, its two storages have most likely changed places.
class SwappedStorages {
 public:
  void note(int cell, double elastic, double virgin) {
    if (current<GRIDDATA>().IBOUND.flat()(cell) > 0 && virgin < elastic) swapped_.note(cell);
  }
  void note(const PromptBeds& beds);
  void warn() const { swapped_.warn(); }

 private:
  OddCells swapped_{"INTERBEDS WHOSE VIRGIN STORAGE IS BELOW THE ELASTIC ONE"};
};

/// Before a steady period the starting heads are often a guess, but beds take them for known. Where
/// they lie below the steady ones, nothing would compact before the heads fall as low again.
class GuessedHeads {
 public:
  explicit GuessedHeads(int GRIDNUM);

  void note(const PromptBeds& beds);
  /// Takes the lowest head that a bed has known, that of the start and that of the steady period.
  void note(int cell, double lowest, double start, double steady);
  void warn() const { guessed_.warn(); }

 private:
  const GRIDDATA& grid_;
  double accuracy_;
  OddCells guessed_;
};
