// How beds of silt and clay give up water, and the beds that follow the head of their cell at once.
#pragma once

#include <algorithm>

#include "utilities/array.hpp"
#include "utilities/boundary_term.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/griddata.hpp"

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
/// that. A cell that fills from its bottom starts lower than any head that it had: rising water
/// squeezes nothing.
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

/// Tells the direct solver that the matrix has changed: it keeps its factors as long as it may, and
/// storage follows the heads.
void renew_factors(const GRIDDATA& grid);

/// Systems of beds without delay. Each lies in one layer and has a value for each of its columns.
struct PromptBeds {
  View1<const int> layers;
  View3<double> lowest;  ///< preconsolidation head
  View3<const float> elastic, virgin;
  View3<double> compaction;
  View3<double> compaction_elastic, compaction_virgin;  ///< empty when nobody asks for them
};

void formulate(const PromptBeds& beds, GRIDDATA& grid, float DELT);
/// Reports what the beds released in the time step, adds up their compaction and notes new lowest
/// heads.
void finish_step(const PromptBeds& beds, const GRIDDATA& grid, float DELT, FlowReport& report);
/// Notes new lowest heads without any release, as for a steady period. Cells without flow hold no
/// head that a bed could know.
void lower_to_heads(const PromptBeds& beds, const GRIDDATA& grid);
