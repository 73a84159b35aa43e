// The output of a time step: heads, drawdowns, IBOUND, the budget table and the time summary.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "driver/gwf2bas7.hpp"
#include "flow/flowdata.hpp"
#include "utilities/array_printers.hpp"
#include "utilities/budget_table.hpp"
#include "utilities/format_text.hpp"
#include "utilities/listing.hpp"

namespace {

/// What is printed or saved, and how.
struct OutputArray {
  std::string_view name;  ///< 16 characters
  int print_code;
  int unit;
  // A reference into BASDATA, so an OutputArray must not outlive the data from which it was made.
  const std::string& format;  ///< empty for binary saves
  bool labeled;
  OutputFlag print, save;
};

/// Calls `use` for each layer with one of the flags, or once for the whole cross section.
template <class T, class Use>
void for_marked_layers(const GRIDDATA& grid, const BASDATA& bas, const Array3<T>& cells,
                       OutputFlag flag, Use use) {
  // A cross section obeys the flags of layer 1 alone. Its view spans columns by layers, which
  // covers the whole grid when there is a single row, and the layer number -1 tells the printers
  // and savers so.
  if (grid.IXSECTION != 0) {
    if (bas.IOFLG(1, flag) != 0) use(View2<const T>(cells.data(), {grid.NCOLS, grid.NLAYS}), -1);
    return;
  }
  for (int k = 1; k <= grid.NLAYS; ++k)
    if (bas.IOFLG(k, flag) != 0) use(View2<const T>(cells.slice(k)), k);
}

void note_saving(std::string_view name, int unit, const StepTime& time) {
  list_line();
  // The names are padded on the left to 16 characters, and the padding is dropped for this
  // message. A name of blanks alone would make substr throw.
  list_line(" ", name.substr(name.find_first_not_of(' ')), " WILL BE SAVED ON UNIT ",
            integer(unit, 4), " AT END OF TIME STEP ", integer(time.KSTEP, 3), ", STRESS PERIOD ",
            integer(time.KPERIOD, 4));
}

/// Prints the marked layers of BUFF; returns whether there are any.
bool print_buffer(const GRIDDATA& grid, const BASDATA& bas, const OutputArray& output,
                  const StepTime& time) {
  bool printed = false;
  for_marked_layers(grid, bas, grid.BUFF, output.print, [&](View2<const float> array, int layer) {
    // The sign of the print code chooses the printer, and its absolute value goes on as the format
    // code.
    const auto print = output.print_code < 0 ? UPRSTRIP : UPRWRAP;
    print(array, output.name, time.KSTEP, time.KPERIOD, layer, std::abs(output.print_code));
    printed = true;
  });
  return printed;
}

void save_buffer(const GRIDDATA& grid, const BASDATA& bas, const OutputArray& output,
                 const StepTime& time) {
  if (output.unit <= 0) return;
  bool first = true;
  for_marked_layers(grid, bas, grid.BUFF, output.save, [&](View2<const float> array, int layer) {
    // The note waits for the first marked layer, so a step that saves nothing doesn't announce a
    // save.
    if (first) note_saving(output.name, output.unit, time);
    first = false;
    if (output.format.empty())
      USAVEBIN(array, output.name, time, layer, output.unit);
    else
      USAVEFMT(array, output.name, time, layer, output.unit, output.format, output.labeled);
  });
}

/// Fills BUFF for the layers with one of the two flags.
template <class Value>
void fill_buffer(GRIDDATA& grid, const BASDATA& bas, OutputFlag print, OutputFlag save,
                 Value value) {
  const std::ptrdiff_t plane = std::ptrdiff_t(grid.NCOLS) * grid.NROWS;
  for (int k = 1; k <= grid.NLAYS; ++k) {
    // In a cross section all layers follow the flags of layer 1, so that the single view of
    // for_marked_layers finds all of them filled.
    const int flags = grid.IXSECTION != 0 ? 1 : k;
    // A layer that is skipped keeps whatever BUFF held before, so BUFF may be read only for layers
    // with one of these two flags.
    if (bas.IOFLG(flags, print) == 0 && bas.IOFLG(flags, save) == 0) continue;
    // Cells lie layer after layer: with 10 columns and 5 rows a plane has 50 cells, and layer 2
    // fills indices 50 to 99.
    for (std::ptrdiff_t n = (k - 1) * plane; n < k * plane; ++n) grid.BUFF.data()[n] = value(n);
  }
}

/// The digits of a saved head can't tell a film from the bottom on which it lies. A run that starts
/// from these heads would take its cells for dry, so that they are told a digit above.
void lift_films(GRIDDATA& grid, const std::string& format) {
  if (flow_data() == nullptr) return;
  std::optional<FormatText<float>> as_text;
  if (!format.empty()) as_text.emplace(format);
  // A head is judged by what a later reader will get: the number read back from its text, or the
  // float itself in a binary save.
  const auto saved = [&as_text](float head) { return as_text ? as_text->read_back(head) : head; };
  for (const FlowLayer& layer : flow_data()->layers) {
    if (layer.tables.film.empty()) continue;
    const int* IBOUND = grid.IBOUND.slice(layer.number).data();
    const float* bottom = grid.bottom(layer.number).data();
    float* head = grid.BUFF.slice(layer.number).data();
    for (std::ptrdiff_t i = 0; i < layer.tables.film.size(); ++i) {
      // Cells with an IBOUND of 0 or less keep their head as it is.
      if (IBOUND[i] <= 0) continue;
      // The first lift is the smallest step a float can take above the bottom. It doubles until
      // the saved number exceeds the bottom, and is counted from the bottom, so the lifts don't
      // add up. At a bottom of 100 it starts near 0.0000076; with two decimals, 0.0039 still reads
      // back as 100.00, but 0.0078 gives 100.01 and ends the loop.
      float digit = std::nextafter(bottom[i], std::numeric_limits<float>::infinity()) - bottom[i];
      for (; saved(head[i]) <= bottom[i]; digit *= 2) head[i] = bottom[i] + digit;
    }
  }
}

bool SGWF2BAS7HEADOUT(GRIDDATA& grid, const BASDATA& bas, const StepTime& time) {
  const OutputArray heads{"            HEAD", bas.IHEADFMT, bas.IHEADUNIT, bas.HEADSVFMT,
                          bas.LABELHEAD != 0, print_head,   save_head};
  const double* HNEW = grid.HNEW.data();
  fill_buffer(grid, bas, heads.print, heads.save,
              [HNEW](std::ptrdiff_t n) { return float(HNEW[n]); });
  const bool printed = print_buffer(grid, bas, heads, time);
  // Lifting comes after printing and before saving, so the listing shows the heads as computed and
  // the saved file gets the lifted ones. HNEW itself isn't changed, as the work is done on the
  // copy in BUFF.
  lift_films(grid, heads.format);
  save_buffer(grid, bas, heads, time);
  return printed;
}

bool SGWF2BAS7DRAWDOWN(GRIDDATA& grid, const BASDATA& bas, const StepTime& time) {
  const OutputArray drawdown{"        DRAWDOWN", bas.IDDFMT,     bas.IDDUNIT,  bas.DDSVFMT,
                             bas.LABELDD != 0,   print_drawdown, save_drawdown};
  const double* HNEW = grid.HNEW.data();
  const int* IBOUND = grid.IBOUND.data();
  // DDREFHEAD has a size only after reset_drawdown_reference has run; until then the starting
  // heads serve as reference.
  const float* reference = grid.DDREFHEAD.size() > 0 ? grid.DDREFHEAD.data() : grid.STRT.data();
  fill_buffer(grid, bas, drawdown.print, drawdown.save, [=](std::ptrdiff_t n) {
    // Drawdown is positive where the head has fallen: a reference of 50 and a head of 47.5 give
    // 2.5. Cells with IBOUND 0 pass on their HNEW instead of a difference. The subtraction is done
    // in double, and only its result is rounded to float.
    return IBOUND[n] == 0 ? float(HNEW[n]) : float(double(reference[n]) - HNEW[n]);
  });
  const bool printed = print_buffer(grid, bas, drawdown, time);
  save_buffer(grid, bas, drawdown, time);
  return printed;
}

// Works straight from IBOUND and leaves BUFF alone. It prints nothing to the listing, hence no
// return value for the caller's `printed`.
void SGWF2BAS7IBSAVE(const GRIDDATA& grid, const BASDATA& bas, const StepTime& time) {
  if (bas.IBNDUNIT <= 0) return;
  constexpr std::string_view name = "          IBOUND";
  bool first = true;
  for_marked_layers(grid, bas, grid.IBOUND, save_ibound, [&](View2<const int> array, int layer) {
    if (first) note_saving(name, bas.IBNDUNIT, time);
    first = false;
    USAVEIFMT(array, name, time, layer, bas.IBNDUNIT, bas.BNDSVFMT, bas.LABELBND != 0);
  });
}

/// From now on drawdown is measured from the heads of this step.
void reset_drawdown_reference(GRIDDATA& grid, BASDATA& bas) {
  // Allocated at the first reset and reused by later ones. From then on its size makes
  // SGWF2BAS7DRAWDOWN take it instead of STRT.
  if (grid.DDREFHEAD.size() == 0) grid.DDREFHEAD.allocate(grid.NCOLS, grid.NROWS, grid.NLAYS);
  std::transform(grid.HNEW.begin(), grid.HNEW.end(), grid.DDREFHEAD.begin(),
                 [](double head) { return float(head); });
  list_line(" Drawdown Reference has been reset to the end of this time step");
  // The request is used up; otherwise each later step would reset the reference again.
  bas.IDDRESET = 0;
}

// --- The budget table ---

/// Lists what all terms bring in or take out, and returns the sum.
BudgetTotal list_terms(const BASDATA& bas, double BudgetTerm::*volume, float BudgetTerm::*rate) {
  // The member pointers choose the side of the budget, so one loop serves both inflow and outflow.
  BudgetTotal total;
  // IBUDENTRY is one more than the number of terms: a value of 4 lists the terms at indices 0 to
  // 2. That is why SGWF2BAS7BUDPRINT takes 1 to mean an empty table.
  for (int entry = 1; entry < bas.IBUDENTRY; ++entry) {
    const BudgetTerm& term = bas.BUDGET[std::size_t(entry - 1)];
    list_line("    ", term.name, " =", budget_value(term.*volume), "      ", term.name, " =",
              budget_value(double(term.*rate)));
    total.volume += term.*volume;
    total.rate += double(term.*rate);
  }
  return total;
}

}  // namespace

void SGWF2BAS7BUDPRINT(const BASDATA& bas, int KSTEP, int KPERIOD) {
  if (bas.IBUDENTRY == 1) return;
  list_line("1");
  list_line("  VOLUMETRIC BUDGET FOR ENTIRE MODEL AT END OF TIME STEP", integer(KSTEP, 3),
            " IN STRESS PERIOD", integer(KPERIOD, 4));
  list_line("  ", dashes(78));
  list_line();
  list_line("     CUMULATIVE VOLUMES      L**3       RATES FOR THIS TIME STEP      L**3/T");
  list_line("     ", dashes(18), blanks(17), dashes(24));
  list_line();
  list_line(blanks(11), "IN:", blanks(38), "IN:");
  list_line(blanks(11), "---", blanks(38), "---");
  const BudgetTotal in = list_terms(bas, &BudgetTerm::volume_in, &BudgetTerm::rate_in);
  list_total("TOTAL IN =", 12, 14, in);
  list_line();
  list_line(blanks(10), "OUT:", blanks(37), "OUT:");
  list_line(blanks(10), "----", blanks(37), "----");
  const BudgetTotal out = list_terms(bas, &BudgetTerm::volume_out, &BudgetTerm::rate_out);
  list_total("TOTAL OUT =", 11, 13, out);
  list_discrepancy(in, out);
}

void SGWF2BAS7TIMESUM(const BASDATA& bas, int KSTEP, int KPERIOD, int ITIMEUNIT) {
  // Seconds per time unit, indexed by ITIMEUNIT, which must lie between 0 and 5. The 0 in front
  // marks a unit that can't be converted.
  constexpr std::array<float, 6> SECONDS{0, 1, 60, 3600, 86400, 3.15576E+07F};
  const StepTime time = step_time(bas, KSTEP, KPERIOD);
  for (int i = 0; i < 3; ++i) list_line();
  list_line(blanks(10), "TIME SUMMARY AT END OF TIME STEP ", integer(KSTEP, 3),
            " IN STRESS PERIOD ", integer(KPERIOD, 4));
  const float factor = SECONDS[std::size_t(ITIMEUNIT)];
  // Without a known unit the times are listed once, as they stand, instead of in five columns.
  if (factor == 0) {
    const auto list_time = [](const char* label, float value) {
      list_line(blanks(21), label, general_unscaled(value, 15, 6));
    };
    list_time("     TIME STEP LENGTH =", time.DELT);
    list_time("   STRESS PERIOD TIME =", time.PERTIME);
    list_time("TOTAL SIMULATION TIME =", time.TOTTIME);
    return;
  }
  const auto list_times = [factor](const char* label, float value) {
    // With a factor of 86400 and a step length of 2, the columns show 172800 seconds, 2880
    // minutes, 48 hours, 2 days and about 0.0055 years.
    const float seconds = factor * value, minutes = seconds / 60, hours = minutes / 60,
                days = hours / 24, years = days / 365.25F;
    list_line(" ", label, general(seconds, 12, 5), general(minutes, 12, 5), general(hours, 12, 5),
              general(days, 12, 5), general(years, 12, 5));
  };
  list_line(blanks(19), " SECONDS     MINUTES      HOURS       DAYS        YEARS");
  list_line(blanks(20), dashes(59));
  list_times("  TIME STEP LENGTH", time.DELT);
  list_times("STRESS PERIOD TIME", time.PERTIME);
  list_times("        TOTAL TIME", time.TOTTIME);
}

void GWF2BAS7OUTP(int KSTEP, int KPERIOD, bool converged, int GRIDNUM) {
  GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  BASDATA& bas = select<BASDATA>(GRIDNUM);
  const StepTime time = step_time(bas, KSTEP, KPERIOD);
  bool printed = false;
  // A step that failed to converge counts as printed, so it gets a time summary even if no other
  // output was asked for.
  if (!converged) {
    list_line();
    list_line(blanks(11), "****FAILED TO MEET SOLVER CONVERGENCE CRITERIA IN TIME STEP",
              integer(KSTEP, 3), " OF STRESS PERIOD ", integer(KPERIOD, 4), "****");
    printed = true;
  }
  if (bas.IHDDOUT != 0) {
    // Heads must be finished before drawdown, which overwrites BUFF. The |= also calls the second
    // function when the first has printed, which || would not.
    printed |= SGWF2BAS7HEADOUT(grid, bas, time);
    printed |= SGWF2BAS7DRAWDOWN(grid, bas, time);
    SGWF2BAS7IBSAVE(grid, bas, time);
  }
  if (bas.IBUDPRINT != 0) {
    SGWF2BAS7BUDPRINT(bas, KSTEP, KPERIOD);
    printed = true;
  }
  // The reset follows the output, so this step's drawdown is still measured from the old
  // reference; done earlier, it would come out as about 0.
  if (bas.IDDRESET != 0) reset_drawdown_reference(grid, bas);
  // Saving to files alone doesn't set `printed`, so such a step gets no time summary.
  if (!printed) return;
  SGWF2BAS7TIMESUM(bas, KSTEP, KPERIOD, grid.ITIMEUNIT);
  list_line("1");
}
