/*
 * Puts the water of interbeds that respond at once into the flow equations and keeps their
 * history. In each iteration formulate adds a linear term for every bed in an active cell and
 * stores it; compare then works the term out again from the new heads, and BedsAtRest judges
 * whether the difference still matters. Once the step is solved, finish_step books the compaction
 * and lowers the lowest heads, on which the choice of storage in the next step rests. The
 * remaining code sets the lowest heads from computed ones and notes doubtful input.
 */
#include "subsidence/interbeds.hpp"

#include <cmath>

#include "flow/flowdata.hpp"
#include "solvers/solver_limits.hpp"

namespace {

/// 0 without a solver.
double closure_criterion(int GRIDNUM) {
  const std::vector<SolverLimits> solvers = solver_limits(GRIDNUM);
  // With several solvers the criterion of the last one counts.
  return solvers.empty() ? 0 : double(*solvers.back().HCLOSE);
}

}  // namespace

BedsAtRest::BedsAtRest(int GRIDNUM)
    : grid_(select<GRIDDATA>(GRIDNUM)), HCLOSE_(closure_criterion(GRIDNUM)) {}

void BedsAtRest::compare(int cell, const BoundaryTerm& in_equation, const BoundaryTerm& now) {
  constexpr double ROUNDING = 1e-12;
  const double head = grid_.HNEW.flat()(cell);
  const double flow_in_equation = in_equation.flow(head), flow = now.flow(head);
  const double off = std::abs(flow_in_equation - flow);
  // Added before the test for rounding, so that beds in full agreement also count in the total
  // against which result weighs the differences.
  given_ += std::abs(flow);
  // A flow is the small difference of large numbers, so its rounding error goes with the inflows
  // and not with the flow itself. With two inflows of 1e6, anything up to 2e-6 counts as equal.
  if (off <= ROUNDING * (std::abs(in_equation.inflow) + std::abs(now.inflow))) return;
  // The next equation has this coefficient, beside the conductances to its neighbours: so the head
  // will move by off / coefficient at most.
  const double coefficient =
      now.conductance - in_equation.conductance - grid_.CELLDIAG.flat()(cell);
  // Scaled so that a difference which can move the head by just HCLOSE has a share of WRONG at
  // most. With HCLOSE 0.001 and a coefficient of 200 that is a difference of 0.2.
  const double left_open = HCLOSE_ * coefficient / Imbalance::WRONG;
  // The divisor cannot be 0, even without a solver: the two flows differ here, so one of them is
  // not 0.
  const double share = off / std::max({std::abs(flow_in_equation), std::abs(flow), left_open});
  off_ += off;
  largest_move_ = std::max(largest_move_, off / coefficient);
  if (share <= share_) return;
  share_ = share;
  cell_ = cell;
}

// In a large region some bed or other always changes between its two storages. That is no reason to
// go on while it is a small part of all, and no head moves.
Imbalance BedsAtRest::result() const {
  constexpr double SMALL_PART = 1e-4;  // compaction adds up over the years
  // Both conditions have to hold. With 5000 given in all, differences may add up to 0.5, but a
  // single cell whose head could move by more than HCLOSE still counts as an imbalance.
  if (off_ <= SMALL_PART * given_ && largest_move_ <= HCLOSE_) return {};
  return {share_, "THE WATER OF INTERBEDS IN " + cell_text(grid_, cell_), SMALL_PART};
}

void formulate(const PromptBeds& beds, GRIDDATA& grid, float DELT) {
  const double per_time = 1 / double(DELT);
  // Several systems may lie in one layer. Their terms add up in the same equation, while each
  // system keeps its own in beds.terms.
  for (std::ptrdiff_t s = 1; s <= beds.layers.size(); ++s) {
    const int layer = beds.layers(s);
    const std::ptrdiff_t columns = beds.lowest.slice(s).size();
    const int* const IBOUND = grid.IBOUND.slice(layer).data();
    const double* const HNEW = grid.HNEW.slice(layer).data();
    const double* const HPREV = grid.HPREV.slice(layer).data();
    double* const CELLDIAG = grid.CELLDIAG.slice(layer).data();
    double* const CELLRHS = grid.CELLRHS.slice(layer).data();
    const double* const lowest = beds.lowest.slice(s).data();
    const float* const elastic = beds.elastic.slice(s).data();
    const float* const virgin = beds.virgin.slice(s).data();
    BoundaryTerm* const terms = beds.terms.slice(s).data();
    for (std::ptrdiff_t i = 0; i < columns; ++i) {
      if (IBOUND[i] <= 0) continue;
      // The storage depends on HNEW, the very head that is being solved for, so the term holds
      // only for the latest estimate and has to be made anew in each iteration.
      const BoundaryTerm term =
          bed_storage(elastic[i], virgin[i], HPREV[i], HNEW[i], lowest[i]).term(HPREV[i], per_time);
      CELLRHS[i] -= term.inflow;
      CELLDIAG[i] -= term.conductance;
      terms[i] = term;
    }
  }
}

void compare(const PromptBeds& beds, const GRIDDATA& grid, float DELT, BedsAtRest& rest) {
  for (std::ptrdiff_t s = 1; s <= beds.layers.size(); ++s) {
    const View1<const float> elastic = beds.elastic.slice(s).flat();
    const View1<const float> virgin = beds.virgin.slice(s).flat();
    const View1<const double> lowest = beds.lowest.slice(s).flat();
    const View1<const BoundaryTerm> terms = beds.terms.slice(s).flat();
    // Cells are numbered through the whole grid, layer after layer. With 200 cells in a layer, the
    // first cell of layer 3 is 400 + 1 = 401.
    const int above = (beds.layers(s) - 1) * int(lowest.size());
    for (int i = 1; i <= lowest.size(); ++i) {
      const int cell = above + i;
      if (grid.IBOUND.flat()(cell) <= 0) continue;
      const double before = grid.HPREV.flat()(cell), now = grid.HNEW.flat()(cell);
      const BedStorage bed = bed_storage(elastic(i), virgin(i), before, now, lowest(i));
      rest.compare(cell, terms(i), bed.term(before, 1 / double(DELT)));
    }
  }
}

void finish_step(const PromptBeds& beds, const GRIDDATA& grid, float DELT, FlowReport& report) {
  for (std::ptrdiff_t s = 1; s <= beds.layers.size(); ++s)
    for (int row = 1; row <= grid.NROWS; ++row)
      for (int column = 1; column <= grid.NCOLS; ++column) {
        const int layer = beds.layers(s);
        if (grid.IBOUND(column, row, layer) <= 0) continue;
        const double before = grid.HPREV(column, row, layer), now = grid.HNEW(column, row, layer);
        // A reference, so that the new lowest head is kept. It may be lowered only after the
        // release is worked out, which needs the value from the start of the step. A second call
        // for the same step would add the compaction twice.
        double& lowest = beds.lowest(column, row, s);
        const Release released =
            release(beds.elastic(column, row, s), beds.virgin(column, row, s), before, now, lowest);
        lowest = std::min(lowest, now);
        const double area = grid.area(column, row);
        // Storages are those of whole cells, so the release is a volume: 50 from an area of 1000
        // is a compaction of 0.05. Over a step of 10 the report gets a rate of 5.
        beds.compaction(column, row, s) += released.total / area;
        // This one test stands for both arrays, so the two have to be allocated together.
        if (!beds.compaction_virgin.empty()) {
          beds.compaction_virgin(column, row, s) += released.virgin / area;
          beds.compaction_elastic(column, row, s) += (released.total - released.virgin) / area;
        }
        report.add(grid.cell_number({layer, row, column}), released.total / double(DELT));
      }
}

bool may_fill(int layer, std::ptrdiff_t place) {
  if (flow_data() == nullptr) return false;
  const View2<const float> WETDRY = flow_data()->layer(layer).WETDRY;
  // A layer without the array cannot be wetted again. Elsewhere a value of either sign lets the
  // cell fill, and only 0 keeps it dry. The place counts from 0 within the layer.
  return !WETDRY.empty() && WETDRY.data()[place] != 0;
}

void lower_to_heads(const PromptBeds& beds, const GRIDDATA& grid, int KPERIOD) {
  const bool begins = grid.SSFLAG(KPERIOD) == 0;
  for (std::ptrdiff_t s = 1; s <= beds.layers.size(); ++s) {
    const int layer = beds.layers(s);
    const int* const IBOUND = grid.IBOUND.slice(layer).data();
    const double* const HNEW = grid.HNEW.slice(layer).data();
    const float* const bottom = grid.bottom(layer).data();
    const View2<double> lowest = beds.lowest.slice(s);
    for (std::ptrdiff_t i = 0; i < lowest.size(); ++i) {
      double& head = lowest.data()[i];
      // HNEW of a dry cell that may fill is no water level, so its bottom is taken instead, and
      // only in a transient period. With a lowest head of 30 and a bottom of 25, a steady period
      // leaves 30 and a transient one makes it 25.
      if (IBOUND[i] != 0 || !may_fill(layer, i))
        head = std::min(head, HNEW[i]);
      else if (begins)
        head = std::min(head, double(bottom[i]));
    }
  }
}

void SwappedStorages::note(const PromptBeds& beds) {
  for (std::ptrdiff_t s = 1; s <= beds.layers.size(); ++s) {
    const View1<const float> elastic = beds.elastic.slice(s).flat();
    const View1<const float> virgin = beds.virgin.slice(s).flat();
    const int above = (beds.layers(s) - 1) * int(elastic.size());
    for (int i = 1; i <= elastic.size(); ++i)
      note(above + i, double(elastic(i)), double(virgin(i)));
  }
}

// Solvers are to close a hundred times as well as the heads need to be.
GuessedHeads::GuessedHeads(int GRIDNUM)
    : grid_(select<GRIDDATA>(GRIDNUM)),
      accuracy_(100 * closure_criterion(GRIDNUM)),
      guessed_(
          "INTERBEDS THAT HAVE KNOWN THE STARTING HEADS, BELOW THE STEADY ONES (START HIGHER IF "
          "THOSE WERE A GUESS)") {}

void GuessedHeads::note(int cell, double lowest, double start, double steady) {
  // The equality is meant to be exact: it holds only while the lowest head is still the starting
  // head itself. With a closure criterion of 0.001 the accuracy is 0.1, so a start of 50 is noted
  // for a steady head of 52 but not for 50.05.
  if (grid_.IBOUND.flat()(cell) > 0 && lowest == start && steady - start > accuracy_)
    guessed_.note(cell);
}

void GuessedHeads::note(const PromptBeds& beds) {
  for (std::ptrdiff_t s = 1; s <= beds.layers.size(); ++s) {
    const View1<const double> lowest = beds.lowest.slice(s).flat();
    const int above = (beds.layers(s) - 1) * int(lowest.size());
    // HNEW has to hold the steady heads when this is called, and the lowest heads must not have
    // been lowered to later ones.
    for (int i = 1; i <= lowest.size(); ++i)
      note(above + i, lowest(i), double(grid_.STRT.flat()(above + i)),
           grid_.HNEW.flat()(above + i));
  }
}
