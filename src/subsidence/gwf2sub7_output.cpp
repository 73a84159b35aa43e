// What the package SUB prints and saves.

#include <string>

#include "subsidence/gwf2sub7.hpp"
#include "utilities/listing.hpp"

namespace {

/// The kinds of results in the order of the file.
enum Result : int {
  // These values count from 0 and match the rows of sub_output_kinds: delay_critical_head is 5 and
  // its row is the sixth. A new kind has to go into both at the same place.
  subsidence,
  layer_compaction,
  system_compaction,
  displacement,
  prompt_critical_head,
  delay_critical_head,
  layer_elastic,
  layer_virgin,
  system_elastic,
  system_virgin
};
// Lies in the gap that the kinds leave between 11 and 14. The budget is no array and has no row
// among the kinds, so GWF2SUB7OUTP asks for this flag directly.
constexpr int BUDGET_FLAG = 13;

/// The systems of both kinds, those without delay first.
SystemResults all_systems(const SUBDATA& sub, View3<const double> prompt,
                          View3<const double> delay) {
  // Lets sums by layer or over the whole column take in both kinds of beds at once.
  SystemResults all = by_system(sub.NDLAYER, prompt);
  for (const SystemResult& result : by_system(sub.DBLAYER, delay)) all.push_back(result);
  return all;
}

/// Beds without delay in one layer share its heads: only those of its first system are put out.
void put_prompt_critical_heads(const SUBDATA& sub, const LayerOutput& output) {
  if (!output.due()) return;
  constexpr int NUMBERS_ON_A_LINE = 20;
  // Indexed by the layer number, which starts at 1, hence the additional place.
  std::vector<bool> done(std::size_t(current<GRIDDATA>().NLAYS) + 1);
  for (const auto& [system, layer, heads] : by_system(sub.NDLAYER, sub.NDPRECONH)) {
    if (done[std::size_t(layer)]) continue;
    done[std::size_t(layer)] = true;
    std::string numbers;
    int count = 0;
    // Lists the numbers gathered so far and empties the text, even when nothing is printed, so
    // that the next line starts afresh.
    const auto list_numbers = [&] {
      // The text is empty at the last call when the count is an exact multiple of 20, and no bare
      // heading is listed then.
      if (output.prints && !numbers.empty()) {
        list_line();
        list_line(" SYSTEM OR SYSTEMS OF NO-DELAY BEDS:", numbers);
      }
      numbers.clear();
    };
    // Starting at this system is enough: it is the first in its layer, or done would have been
    // set.
    for (int other = system; other <= sub.NSYSND; ++other) {
      if (sub.NDLAYER(other) != layer) continue;
      numbers.append(integer(other, 3));
      // Breaks the list after 20 numbers, so 23 systems give a line of 20 and a line of 3.
      if (++count % NUMBERS_ON_A_LINE == 0) list_numbers();
    }
    list_numbers();
    put_layer(output, heads, layer);
  }
}

/// The lowest heads at the centres of the beds; 0 where there is none.
void put_delay_critical_heads(const SUBDATA& sub, const LayerOutput& output) {
  if (!output.due() || sub.NSYSDB == 0) return;
  // Has the shape of RNB, so that the index of a string fits it without conversion.
  Array3<double> centres(sub.RNB.extent(1), sub.RNB.extent(2), sub.NSYSDB);
  // Node NN is the centre of a bed. The index already counts through the systems: with 50 cells in
  // a plane, 57 is column 7 of system 2.
  for (std::size_t i = 0; i < sub.strings.size(); ++i)
    centres.data()[sub.strings[i].index] = node_of(sub.DBPRECONH, i, sub.NN);
  put_systems(output, by_system(sub.DBLAYER, centres), " OF DELAY BEDS:");
}

/// The storage change of a system's beds with the flow across their faces, which is its opposite.
std::string budget_columns(double storage) {
  // Gives four columns of 15 characters. The flow is the storage change with its sign turned, so
  // sum and discrepancy are written as constant zeros: 12.5 gives 12.5, -12.5, 0 and 0.
  return std::string(general_unscaled(storage, 15, 5)) +
         std::string(general_unscaled(-storage, 15, 5)) + std::string(general_unscaled(0, 15, 5)) +
         std::string(general_unscaled(0, 15, 5));
}

void list_delay_budget(const SUBDATA& sub, int KSTEP, int KPERIOD) {
  // The lengths follow the headings below, whose bars stand after 10, 67 and 124 characters;
  // change them together.
  const std::string rule = "  " + dashes(8) + "|" + dashes(56) + "|" + dashes(56) + "|";
  list_line();
  list_line(blanks(31), "VOLUMETRIC BUDGET FOR SYSTEMS OF DELAY INTERBEDS");
  list_line(blanks(42), "AT END OF TIME STEP", integer(KSTEP, 3), " IN STRESS PERIOD",
            integer(KPERIOD, 3));
  list_line();
  list_line(
      "          |   C U M U L A T I V E   V O L U M E S   L**3           "
      "| R A T E S   F O R  T H I S  T I M E  S T E P   L**3/T  |");
  list_line(
      "   SYSTEM |    CHANGE IN     BOUNDARY                    PERCENT   "
      "|    CHANGE IN     BOUNDARY                    PERCENT   |");
  list_line(
      "   NUMBER |     STORAGE        FLOW           SUM      DISCREPANCY "
      "|     STORAGE        FLOW           SUM      DISCREPANCY |");
  list_line(rule);
  // Volumes and rates are added up separately while the rows are listed.
  DelayBudget total;
  for (std::size_t s = 0; s < sub.DBBUDGET.size(); ++s) {
    const auto [volume, rate] = sub.DBBUDGET[s];
    list_line(integer(int(s) + 1, 7), budget_columns(volume), budget_columns(rate));
    total.volume += volume;
    total.rate += rate;
  }
  // With one system the totals would just repeat its row.
  if (sub.NSYSDB == 1) return;
  list_line(rule);
  list_line(" TOTALS:", budget_columns(total.volume), budget_columns(total.rate));
}

}  // namespace

std::vector<OutputKind> sub_output_kinds(const SUBDATA& sub) {
  // Each row has two texts, the number of its first flag and, for critical heads, whether that
  // kind of bed exists. The rows must keep the order of Result.
  return {{"SUBSIDENCE", "SUBSIDENCE", 1},
          {"COMPACTION BY LAYER", "COMPACTION BY LAYER", 3},
          {"COMPACTION BY SYSTEM", "COMPACTION BY SYSTEM", 5},
          {"VERTICAL DISPLACEMENT", "VERTICAL DISPLACEMENT", 7},
          {"NO-DELAY CRITICAL HEAD", "NO-DELAY CRITICAL HEAD", 9, sub.NSYSND > 0},
          {"DELAY CRITICAL HEAD", "DELAY CRITICAL HEAD", 11, sub.NSYSDB > 0},
          {"ELAS COMPACT BY LAYER", "ELAS COMPACT BY LAYER", 14},
          {"INELAS COMPACT BY LAYER", "INELAS COMPACT BY LAYER ", 16},
          {"ELAS COMPACT BY SYSTM", "ELAS COMPACT BY SYSTM", 18},
          {"INELAS COMPACT BY SYSTM", "INELAS COMPACT BY SYSTM", 20}};
}

// Builds the outputs of a step from the arrays in SUBDATA without changing them. Each output call
// joins a kind and its title with the time of the step, and the put functions decide from that
// what to print or save.
void GWF2SUB7OUTP(int KSTEP, int KPERIOD, int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  const SUBDATA& sub = select<SUBDATA>(GRIDNUM);
  const StepTime time = step_time(select<BASDATA>(GRIDNUM), KSTEP, KPERIOD);
  const auto output = [&](Result kind, std::string_view text) {
    return sub.output.output(kind, text, time);
  };
  // Both halves go out under the same kind, with prompt beds first and a title of their own for
  // each.
  const auto put_both_kinds = [&](Result kind, std::string_view prompt_text,
                                  std::string_view delay_text, View3<const double> prompt,
                                  View3<const double> delay) {
    put_systems(output(kind, prompt_text), by_system(sub.NDLAYER, prompt), " OF NO-DELAY BEDS:");
    put_systems(output(kind, delay_text), by_system(sub.DBLAYER, delay), " OF DELAY BEDS:");
  };
  // Files that several kinds share have them in this order.
  const SystemResults total = all_systems(sub, sub.NDCOMPACT, sub.DBCOMPACT);
  put_sum(output(subsidence, "      SUBSIDENCE"), total);
  put_both_kinds(system_compaction, "NDSYS COMPACTION", " DSYS COMPACTION", sub.NDCOMPACT,
                 sub.DBCOMPACT);
  put_both_kinds(system_elastic, "   NDSYS EL CMPT", "    DSYS EL CMPT", sub.NDCOMPELAS,
                 sub.DBCOMPELAS);
  put_both_kinds(system_virgin, " NDSYS INEL CMPT", "  DSYS INEL CMPT", sub.NDCOMPINEL,
                 sub.DBCOMPINEL);
  put_layer_sums(output(layer_compaction, "LAYER COMPACTION"), total);
  put_sums_from_base(output(displacement, "  Z DISPLACEMENT"), total);
  put_prompt_critical_heads(sub, output(prompt_critical_head, "ND CRITICAL HEAD"));
  put_delay_critical_heads(sub, output(delay_critical_head, " D CRITICAL HEAD"));
  // The budget is due at the last step of a period even if no record asks for it; with 10 steps,
  // step 10 qualifies by itself.
  const bool budget_is_due =
      KSTEP == grid.NSTEPS(KPERIOD) || sub.output.asks(BUDGET_FLAG, KSTEP, KPERIOD);
  // Steady periods are left out, as are models without delay beds, which have no rows to list.
  if (sub.NSYSDB > 0 && budget_is_due && grid.SSFLAG(KPERIOD) == 0)
    list_delay_budget(sub, KSTEP, KPERIOD);
  // The elastic and virgin parts need joined lists of their own, because total holds their sum.
  put_layer_sums(output(layer_elastic, "   EL LAYER CMPT"),
                 all_systems(sub, sub.NDCOMPELAS, sub.DBCOMPELAS));
  put_layer_sums(output(layer_virgin, " INEL LAYER CMPT"),
                 all_systems(sub, sub.NDCOMPINEL, sub.DBCOMPINEL));
}
