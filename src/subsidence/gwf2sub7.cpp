// What the interbeds of the package SUB exchange with their cells.

#include "subsidence/gwf2sub7.hpp"

#include <algorithm>

#include "solvers/for_packages.hpp"
#include "subsidence/interbed_input.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/listing.hpp"

namespace {

/// Strings that are solved side by side.
struct StringGroup {
  // Count is STRINGS_IN_BLOCK except perhaps in the last group: 20 strings give groups of 8, 8 and
  // 4 that begin at 0, 8 and 16.
  std::size_t first, count;
  const StringPlace* places;
};

/// Calls action(group) for all strings in their order.
template <class Action>
void for_each_group(const SUBDATA& sub, Action action) {
  // Steps of a whole block keep first a multiple of STRINGS_IN_BLOCK. The heads are stored by the
  // same blocks, so a group always meets exactly one slice of them.
  for (std::size_t first = 0; first < sub.strings.size(); first += STRINGS_IN_BLOCK)
    action(StringGroup{first, std::min<std::size_t>(STRINGS_IN_BLOCK, sub.strings.size() - first),
                       &sub.strings[first]});
}

/// Strings of cells without variable head keep their heads.
StringBlock block_of(SUBDATA& sub, const GRIDDATA& grid, const StringGroup& group, double DELT) {
  StringBlock block;
  // Places that the loop below leaves out, and unused ones in the last group, keep conductance 0.
  // Their storage of 1 keeps the solver from dividing by 0 and their heads do not change.
  block.elastic.fill(1);
  block.virgin.fill(1);
  // Slices count from 1: the group that begins at string 16 has slice 3.
  const std::ptrdiff_t number = std::ptrdiff_t(group.first / STRINGS_IN_BLOCK) + 1;
  block.now = sub.DBHEAD.slice(number).data();
  block.before = sub.DBHEADPREV.slice(number).data();
  block.lowest = sub.DBPRECONH.slice(number).data();
  for (std::size_t i = 0; i < group.count; ++i) {
    const StringPlace& place = group.places[i];
    if (grid.IBOUND.flat()(place.cell) <= 0) continue;
    const BedMaterial& material = material_of(sub, grid, place);
    const double DZ = double(sub.DZ.data()[place.index]);
    block.face[i] = grid.HNEW.flat()(place.cell);
    // This holds for one unit of area and the whole time step. Conductivity 0.001, spacing 0.5 and
    // a step of 100 give 0.2. The solver itself doubles it for the half spacing at the face and
    // halves the storage of the node on the centre.
    block.conductance[i] = double(material.conductivity) / DZ * DELT;
    block.elastic[i] = double(material.elastic) * DZ;
    block.virgin[i] = double(material.virgin) * DZ;
  }
  return block;
}

/// Whether the last solution of the strings still serves. The first iteration may take falling
/// heads for elastic, so that the second one solves all strings, too.
bool has_settled(const SUBDATA& sub, const GRIDDATA& grid, const StringGroup& group, int KITERNO) {
  // With DBMINITER at 0 the first two iterations solve everything and the third is the first that
  // may skip; with 5 it is the sixth.
  if (KITERNO <= std::max(sub.DBMINITER, 2)) return false;
  for (std::size_t i = 0; i < group.count; ++i) {
    const int cell = group.places[i].cell;
    if (grid.IBOUND.flat()(cell) <= 0) continue;
    // A string that was held still has left an exchange of 0. When its cell has a variable head
    // again, that exchange says nothing about it and the string must be solved. One such string,
    // or one head that still moves, has the whole group solved.
    const bool was_solved = sub.exchanges[group.first + i].conductance > 0;
    if (!was_solved || !head_has_settled(cell)) return false;
  }
  return true;
}

/// Finds what the strings give to their cells, as a line through the present heads.
void find_exchanges(SUBDATA& sub, const GRIDDATA& grid, const StringGroup& group, double DELT,
                    StringSolver& solver) {
  const StringBlock block = block_of(sub, grid, group, DELT);
  const StringExchange exchange = solver.solve(block);
  for (std::size_t i = 0; i < group.count; ++i) {
    const double per_time = double(group.places[i].faces) / DELT;
    // The solver gives water for a unit of area and the whole step; the area of the faces over
    // DELT turns it into a rate. The line is then written from head 0. A rate of 6 at head 10 with
    // slope -2 becomes 2 and 6 + 20 = 26: at head 10 it gives 26 - 2 * 10 = 6 again, at head 9 it
    // gives 8.
    const double slope = per_time * exchange.slope[i];
    sub.exchanges[group.first + i] = {-slope, per_time * exchange.flow[i] - slope * block.face[i]};
  }
}

void formulate_strings(SUBDATA& sub, GRIDDATA& grid, double DELT, int KITERNO) {
  StringSolver solver(sub.NN);
  for_each_group(sub, [&](const StringGroup& group) {
    if (!has_settled(sub, grid, group, KITERNO)) find_exchanges(sub, grid, group, DELT, solver);
    for (std::size_t i = group.first; i < group.first + group.count; ++i) {
      // A group that was skipped still adds its kept exchange. The copy in DBTERM is needed
      // because compare_strings overwrites the exchanges and then has to know what the equations
      // were given.
      sub.DBTERM[i] = sub.exchanges[i];
      const int cell = sub.strings[i].cell;
      if (grid.IBOUND.flat()(cell) > 0) add_term(grid, cell, sub.DBTERM[i]);
    }
  });
}

/// Solves the strings for the heads that came out: the next cell equations may begin with that.
void compare_strings(SUBDATA& sub, const GRIDDATA& grid, double DELT, BedsAtRest& rest) {
  StringSolver solver(sub.NN);
  for_each_group(sub, [&](const StringGroup& group) {
    // Solving again within a step does no harm: it changes DBHEAD and the exchanges, while the
    // heads at the start and the lowest ones stay until finish_strings.
    find_exchanges(sub, grid, group, DELT, solver);
    for (std::size_t i = group.first; i < group.first + group.count; ++i) {
      const int cell = sub.strings[i].cell;
      if (grid.IBOUND.flat()(cell) > 0) rest.compare(cell, sub.DBTERM[i], sub.exchanges[i]);
    }
  });
}

/// Solves the strings for the final heads, adds up what they gave and begins their next step.
void finish_strings(SUBDATA& sub, const GRIDDATA& grid, double DELT, FlowReport& report) {
  StringSolver solver(sub.NN);
  // Only the rate belongs to a single step. The volume goes on growing through the run.
  for (DelayBudget& budget : sub.DBBUDGET) budget.rate = 0;
  const int plane = grid.NCOLS * grid.NROWS;
  for_each_group(sub, [&](const StringGroup& group) {
    const StringBlock block = block_of(sub, grid, group, DELT);
    solver.solve(block);
    // This makes the new heads the start of the next step and lowers the lowest ones, so it may
    // run only once in a step and only after the strings are solved for the final heads.
    const StringRelease released = finish_step(block, sub.NN);
    for (std::size_t i = 0; i < group.count; ++i) {
      const auto [cell, index, faces] = group.places[i];
      if (grid.IBOUND.flat()(cell) <= 0) continue;
      // A string stands for half a bed. With 3 equal beds there are 6 halves, and a release of
      // 0.01 from each makes 0.06 of compaction.
      const double halves = 2 * double(sub.RNB.data()[index]);
      const double total = halves * released.total[i], virgin = halves * released.virgin[i];
      sub.DBCOMPACT.data()[index] += total;
      sub.DBCOMPINEL.data()[index] += virgin;
      sub.DBCOMPELAS.data()[index] += total - virgin;
      // Faces already counts both sides of all beds, so halves must not come in a second time.
      const double volume = double(faces) * released.total[i];
      // The index runs through one system after the other. With 200 cells in a plane, index 450
      // belongs to the system at place 2, counted from 0.
      DelayBudget& budget = sub.DBBUDGET[std::size_t(index / plane)];
      budget.volume += volume;
      budget.rate += volume / DELT;
      report.add(cell, volume / DELT);
    }
  });
}

/// In a steady period the strings have the heads of their cells.
void rest_strings(SUBDATA& sub, const GRIDDATA& grid) {
  for (std::size_t i = 0; i < sub.strings.size(); ++i) {
    const int cell = sub.strings[i].cell;
    // Cells with a fixed head are not left out here, unlike in the transient steps: their strings
    // take the head of the cell, too.
    if (grid.IBOUND.flat()(cell) == 0) continue;
    const double head = grid.HNEW.flat()(cell);
    for (int k = 1; k <= sub.NN; ++k) {
      node_of(sub.DBHEAD, i, k) = head;
      double& lowest = node_of(sub.DBPRECONH, i, k);
      lowest = std::min(lowest, head);
    }
  }
}

}  // namespace

PromptBeds prompt_beds(SUBDATA& sub) {
  return {sub.NDLAYER,   sub.NDPRECONH, sub.NDSTORELAS, sub.NDSTORINEL,
          sub.NDCOMPACT, sub.NDTERM,    sub.NDCOMPELAS, sub.NDCOMPINEL};
}

const BedMaterial& material_of(const SUBDATA& sub, const GRIDDATA& grid, const StringPlace& place) {
  const int zone = sub.DBZONE.data()[place.index];
  // Zones count from 1. The first test also keeps a negative number from becoming a huge one in
  // the conversion.
  const bool known = zone >= 1 && std::size_t(zone) <= sub.DBMATPROP.size();
  if (known) {
    const BedMaterial& material = sub.DBMATPROP[std::size_t(zone - 1)];
    // With neither of the two, a node's equation would have nothing to divide by. One of them is
    // enough.
    if (material.conductivity != 0 || material.elastic != 0) return material;
  }
  stop_run("THE DELAY BEDS IN ", cell_text(grid, place.cell), " LIE IN MATERIAL ZONE ",
           integer(zone),
           known ? ", WHICH HAS NEITHER CONDUCTIVITY NOR ELASTIC STORAGE" : ", WHICH IS NOT GIVEN");
}

void GWF2SUB7RP(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SUBDATA& sub = select<SUBDATA>(GRIDNUM);
  if (!starts_after_steady_period(grid, KPERIOD)) return;
  GuessedHeads guessed(GRIDNUM);
  guessed.note(prompt_beds(sub));
  lower_to_heads(prompt_beds(sub), grid, KPERIOD);
  // Node 1 is the one next to the face. DBHEADPREV still has the heads from before the steady
  // period, so this must come before the copy below.
  for (std::size_t i = 0; i < sub.strings.size(); ++i)
    guessed.note(sub.strings[i].cell, node_of(sub.DBPRECONH, i, 1), node_of(sub.DBHEADPREV, i, 1),
                 node_of(sub.DBHEAD, i, 1));
  guessed.warn();
  // The first transient step starts from the steady heads. Without this, the change during the
  // steady period would count as water released in that step.
  std::copy(sub.DBHEAD.begin(), sub.DBHEAD.end(), sub.DBHEADPREV.begin());
}

void GWF2SUB7FORM(int KITERNO, int KPERIOD, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SUBDATA& sub = select<SUBDATA>(GRIDNUM);
  if (grid.SSFLAG(KPERIOD) != 0) return;
  const float DELT = select<BASDATA>(GRIDNUM).DELT;
  formulate(prompt_beds(sub), grid, DELT);
  formulate_strings(sub, grid, double(DELT), KITERNO);
  equations_have_changed();
}

Imbalance GWF2SUB7IMBALANCE(int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SUBDATA& sub = select<SUBDATA>(GRIDNUM);
  if (grid.SSFLAG(KPERIOD) != 0) return {};
  const float DELT = select<BASDATA>(GRIDNUM).DELT;
  BedsAtRest rest(GRIDNUM);
  compare(prompt_beds(sub), grid, DELT, rest);
  compare_strings(sub, grid, double(DELT), rest);
  return rest.result();
}

void GWF2SUB7BUDG(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  SUBDATA& sub = select<SUBDATA>(GRIDNUM);
  const float DELT = select<BASDATA>(GRIDNUM).DELT;
  const bool transient = grid.SSFLAG(KPERIOD) == 0;
  const int unit = std::max(sub.SBCBUNIT, 0);
  // Beds without delay and beds with delay have their own entries in the budget, and a kind that
  // the model does not have gets none.
  if (sub.NSYSND > 0) {
    FlowReport report("INST. IB STORAGE", unit, KSTEP, KPERIOD, CompactForm::array);
    if (transient)
      finish_step(prompt_beds(sub), grid, DELT, report);
    else
      lower_to_heads(prompt_beds(sub), grid, KPERIOD);
    report.save_array();
    report.book();
  }
  if (sub.NSYSDB > 0) {
    FlowReport report("DELAY IB STORAGE", unit, KSTEP, KPERIOD, CompactForm::array);
    if (transient)
      finish_strings(sub, grid, double(DELT), report);
    else
      rest_strings(sub, grid);
    report.save_array();
    report.book();
  }
}

void GWF2SUB7END(int GRIDNUM) {
  const SUBDATA& sub = select<SUBDATA>(GRIDNUM);
  if (sub.DBRSTSAVE < 1 || sub.strings.empty()) return;
  // A run that goes on and on has its new records in place of those that it began with.
  if (sub.DBRSTSAVE == sub.DBRSTREAD) binary_input(sub.DBRSTSAVE).go_to({});
  // The number of values in one array comes first: 3 strings of 10 nodes give 30, and 60 values
  // follow.
  write_binary(sub.DBRSTSAVE, int(sub.strings.size()) * sub.NN);
  // All present heads come before all lowest ones, each string from its face to its centre. They
  // are saved in single precision, so a run that goes on from them starts with rounded heads.
  for (const Array3<double>* heads : {&sub.DBHEAD, &sub.DBPRECONH})
    for (std::size_t i = 0; i < sub.strings.size(); ++i)
      for (int k = 1; k <= sub.NN; ++k) write_binary(sub.DBRSTSAVE, float(node_of(*heads, i, k)));
}
