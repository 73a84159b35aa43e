// Small sections of ground, steady and in time. Each needs a rule of its own to come to rest, or to
// come to rest at the right heads. These are those of an independent solution: Newton's method for
// all cells at once, on the logarithms of their depths.

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

#include "flow/strip.hpp"

namespace {

using Row = std::vector<double>;

enum Start { at_land, half_full, at_outlet };

/// One row of cells whose layers follow the land. A text has a number for each column, layer or
/// period.
struct Section {
  const char* what;
  // Used along the row and across it, so a cell's area is the square of this. With a width of 10,
  // rain of 0.001 brings 0.1 a day to a cell.
  double width;
  std::string land, thickness;
  // One digit for each layer with exactly one space between, because model_of looks up layer k at
  // position 2 * k.
  const char* types;  ///< 0 is always full
  std::string K, vertical_K;
  // How conductances between neighbours are averaged, the same for each layer: 0 harmonic, 1
  // logarithmic, 2 arithmetic thickness with logarithmic conductivity.
  int LAYAVG;
  // Length, number of steps, multiplier, then SS for steady or TR for in time. There must be as
  // many lines as numbers in rain, whose count is what the DIS text announces.
  std::string periods;  ///< a line each
  std::string rain;
  // The fourth number of the first line is also the head that at_outlet starts from.
  const char* outlet;  ///< layer, row, column, head, conductance; a line more for a river
  // The well is layer, row and column. Rates has a number for each period, negative to pump water
  // out. When rates is empty, no well is written and the place is ignored.
  std::string well, rates;
  // Pasted in behind "CONSTANT ", so the text has to bring its own line break and a second
  // CONSTANT for the depth, as in "0.002\nCONSTANT 12". Empty means no roots.
  std::string roots;  ///< what they take at most, and how deep they reach
  Start start;
  // Layer by layer from the top, and by column within a layer. A head equal to the cell's bottom,
  // such as 48 under land at 50 in a layer 2 thick, is a cell that has hardly any water but is not
  // dry.
  std::string heads;  ///< in the end; -888 where it is dry
  // Written as the limit of outer iterations for a time step. Sections that leave it out get 15;
  // the few that need more give it as their last value.
  int calls = 15;     ///< of the solver, at most
};

// Reads up to the end or the first token that is not a number, so an empty text gives an empty
// row. Line breaks count as spaces, so the two lines of a river come back as one row of ten
// numbers.
Row numbers(const std::string& text) {
  std::istringstream in(text);
  Row result;
  for (double value = 0; in >> value;) result.push_back(value);
  return result;
}

// std::to_string keeps six decimals: 0.00001 still comes through as 0.000010, but anything below
// 0.0000005 would turn into zero.
std::string constant(double value) { return "CONSTANT " + std::to_string(value) + "\n"; }

// Writes the section as MODFLOW input. The packages are read in sequence, so each text must hold
// just the values that its own flags ask for, in that order; one too many or too few shifts all
// that follow.
Model model_of(const Section& s) {
  const Row land = numbers(s.land), thickness = numbers(s.thickness), K = numbers(s.K),
            vertical_K = numbers(s.vertical_K), rain = numbers(s.rain), rates = numbers(s.rates);
  const std::string layers = std::to_string(thickness.size());
  // Storage values are read only when at least one period is in time, so a section that is steady
  // throughout must not write them.
  const bool stores = s.periods.find("TR") != std::string::npos;
  ModelGrid grid;
  grid.layers = int(thickness.size());
  grid.columns = int(land.size());
  // The periods are appended below, so any that the grid already has must go first.
  grid.periods.clear();
  std::istringstream periods(s.periods);
  for (std::string period; std::getline(periods, period);) grid.periods.push_back(period);
  std::string dis = layers + " 1 " + std::to_string(land.size()) + " " +
                    std::to_string(rain.size()) + " 4 2\n" + layers + "*0\n" + constant(s.width) +
                    constant(s.width) + cells(land) + "\n";
  // -888 is the head given to dry cells, which the expected heads rely on. The rows of flags after
  // the averaging say that K is the same along rows and columns, that vertical_K is a conductivity
  // and not a ratio, and that dry cells don't get wet again.
  std::string lpf = std::string("50 -888 0\n") + s.types + "\n" + layers + "*" +
                    std::to_string(s.LAYAVG) + "\n" + layers + "*1\n" + layers + "*0\n" + layers +
                    "*0\n";
  // bottom is lowered by one thickness for each layer and carries over to the next: land at 50
  // with "2 20" gives 48, then 28. start keeps the land's heights unless one of the other two
  // starts replaces them.
  Row bottom = land, start = land;
  for (std::size_t k = 0; k < thickness.size(); ++k) {
    for (std::size_t i = 0; i < land.size(); ++i) {
      bottom[i] -= thickness[k];
      if (s.start == half_full) start[i] = bottom[i] + thickness[k] / 2;
      // With the outlet at 29 and bottoms at 30 and 28, the upper cell starts at 30.1 and the
      // lower one at 29.
      if (s.start == at_outlet) start[i] = std::max(numbers(s.outlet)[3], bottom[i] + 0.1);
    }
    grid.layer_heads.push_back(cells(start));
    dis += cells(bottom) + "\n";
    lpf += constant(K[k]) + constant(vertical_K[k]);
    if (stores) lpf += "CONSTANT 1E-5\n";
    // Specific yield is read only for layers that can be partly full, so a layer of type 0 must go
    // without it.
    if (stores && s.types[2 * k] == '1') lpf += "CONSTANT 0.1\n";
  }
  // A boundary takes five numbers, so more than five mean the second line of a river.
  const std::string levels = numbers(s.outlet).size() > 5 ? "2" : "1";
  std::string boundary = levels + " 0\n" + levels + "\n" + s.outlet + "\n", recharge = "3 0\n",
              wells = "1 0\n",
              roots = "3 0\n0 0 0\n" + cells(land) + "\nCONSTANT " + s.roots + "\n";
  for (std::size_t period = 0; period < rain.size(); ++period) {
    // Rain and rates are written anew for each period. Option 3 in the recharge text puts the rain
    // on the highest active cell of a column, so it passes on down when the cells above are dry.
    recharge += "0\n" + constant(rain[period]);
    if (!rates.empty()) wells += "1\n" + s.well + " " + std::to_string(rates[period]) + "\n";
    // The first period's outlet and roots are already in the texts above. Later periods add only
    // -1, which repeats the values before them.
    if (period == 0) continue;
    boundary += "-1\n";
    roots += "-1 -1 -1\n";
  }
  Model model(grid);
  model.write("model.dis", dis + s.periods + "\n");
  model.package("LPF", lpf);
  model.package("GHB", boundary);
  model.package("RCH", recharge);
  if (!rates.empty()) model.package("WEL", wells);
  if (!s.roots.empty()) model.package("EVT", roots);
  // Heads must settle to 1E-4 between outer iterations, well within the 2E-3 that the test allows.
  model.package("PCG", std::to_string(s.calls) + " 50 1\n1E-4 0.01 1 2 0 0 1\n");
  return model;
}

}  // namespace

// Values are given by position and most are texts, so two that are swapped still compile. Many
// outlet heads can be checked by hand: in "sand above full gravel" rain of 0.001 on 100 square
// metres is 0.1 a day, which a conductance of 5 passes at 0.02 above 29.8, hence 29.82. In the
// first section the well wants 0.04 and then 0.21, where its cell gets 0.02 and 0.1 from the rain,
// so the cell ends up dry.
TEST(SmallSections, ComeToRestAtTheRightHeads) {
  const Section sections[] = {
      {"a well that wants more than the rain on its cell", 10, "50 50 50", "2 20", "1 1", "50 50",
       "50 50", 1, "1 1 1 TR\n10000 1 1 TR\n1 1 1 TR", "0 0.0002 0.001", "2 1 1 30 5", "1 1 2",
       "0 -0.04 -0.21", "", half_full, "48 -888 48 30.0227 30.0234 30.0238"},
      {"rain that passes films", 100, "50 50", "5 10 10 20", "1 0 1 1", "0.01 50 0.01 50",
       "0.0002 50 0.01 50", 0, "30 1 1 SS", "0.0002", "4 1 1 29 5", "", "", "", at_land,
       "45 45 35 35 29.8485 29.8505 29.8 29.802"},
      {"sand above full gravel", 10, "50", "20 2", "1 0", "10 1", "0.2 1", 0,
       "10000 3 1 TR\n300 1 1 TR\n30 1 1 TR", "0.001 0 0.001", "2 1 1 29.8 5", "", "", "",
       half_full, "30 29.82"},
      {"full clay on a slope", 200, "50 65", "2 20 2 20", "1 1 0 1", "0.1 0.01 0.1 50",
       "0.002 0.01 0.1 50", 1, "10000 1 1 TR", "0.004", "2 1 1 38 50", "2 1 1", "-32", "", at_land,
       "50.0096 63.0763 43.9226 48.7264 47.2529 47.5024 47.2951 47.4603"},
      {"roots that drain the first layer", 100, "50", "2 20 5 1", "1 1 0 1", "1 0.1 0.01 1",
       "1 0.01 0.01 1", 1, "300 1 1 TR", "0", "1 1 1 49.8 5", "", "", "0.002\nCONSTANT 12",
       at_outlet, "48 47.6699 47.6704 47.6705"},
      {"water beside films", 10, "50 50 50 50", "5 2", "1 1", "10 10", "1 0.2", 0, "10000 1 1 SS",
       "0.004", "2 1 1 44 500", "2 1 3", "-1.12", "", at_land,
       "45 45 45 45 44.001 44.0089 43.9767 44.0168"},
      {"a table that rises to the top", 10, "50 51", "1 10", "1 1", "50 0.1", "1 0.01", 1,
       "30 1 1 TR", "0.0002", "2 1 1 48 50", "1 1 1", "0", "", half_full, "49 50 47.9659 47.2636"},
      {"a well above full sand", 100, "50 50 50", "2 10 5 5", "1 1 1 0", "50 10 50 50", "5 1 50 5",
       1, "300 1 1 SS", "0.0002", "4 1 1 30.5 50", "2 1 3", "-4.2", "", at_land,
       "48 48 48.5638 38 38 -888 33 33 -888 30.62 30.636 30.636"},
      {"a well in clay", 50, "50 50 50", "2 20", "1 1", "0.1 1", "0.1 0.02", 0, "10000 1 1 SS",
       "0.0002", "1 1 1 49 5", "1 1 3", "-0.6", "", half_full,
       "49.18 49.3684 49.2535 49.2561 49.2749 49.2707"},
      {"a well in falling water", 10, "50", "10 20 2", "1 1 1", "0.1 0.01 50", "0.002 0.01 5", 1,
       "30 1 1 TR\n1 1 1 TR\n300 3 1 TR", "0 0.001 0.001", "3 1 1 18.2 50", "1 1 1",
       "0 -0.07 -0.07", "", at_land, "40 20 18.2033"},
      {"clay on a long way down", 50, "50 50 50", "20 10 5", "1 1 1", "50 50 0.01", "50 5 0.001", 0,
       "300 3 1 TR\n1 1 1 TR", "0 0.001", "3 1 1 15.5 500", "1 1 3", "0 -3", "", at_land,
       "30 48.3673 48.367 20 48.3665 48.3669 15.5086 48.0798 48.3535"},
      {"clay above dry ground", 100, "50 51", "5 1 5", "1 1 1", "1 0.01 0.1", "0.02 0.01 0.1", 0,
       "1 3 1 SS\n30 1 1 TR", "0.004 0.0002", "3 1 1 41.5 500", "3 1 2", "-56 -2.8",
       "0.002\nCONSTANT 5", at_land, "45 -888 44 -888 41.5088 -888"},
      {"water above clay", 100, "50 50 50", "20 2", "1 0", "0.01 10", "0.0002 1", 1, "10000 1 1 SS",
       "0.001", "2 1 1 29 50", "2 1 3", "-3", "0.002\nCONSTANT 12", at_outlet,
       "41.4341 41.4848 41.4987 29.1927 29.4605 29.5189"},
      {"a full layer whose head is below it", 10, "50 65", "5 5 5", "1 0 1", "10 1 1",
       "0.2 0.1 0.1", 0, "30 1 1 SS", "0.001", "3 1 1 41 50", "", "", "", at_outlet,
       "45 60 41.104 41.124 41.004 50"},
      {"columns that lean on each other", 10, "50 51", "2 20 2", "1 1 0", "10 10 0.1", "10 1 0.01",
       0, "1 3 1 TR", "0", "3 1 1 27 50", "", "", "", at_land,
       "49.4763 49.2259 48.9289 48.9993 27.4609 45.1153"},
      {"a long step", 100, "50 51", "1 10", "1 1", "10 1", "10 0.1", 0, "1 1 1 TR\n10000 1 1 TR",
       "0.004 0", "1 1 1 49.1 5", "2 1 2", "-8 0", "0.005\nCONSTANT 2", half_full,
       "49 50 47.5495 47.5246"},
      {"clay that fills", 200, "50", "5 2 2", "1 1 1", "0.01 50 0.01", "0.0002 1 0.0002", 0,
       "30 3 1 TR\n30 3 1 TR", "0 0.004", "3 1 1 41.2 50", "", "", "", at_land, "94.942 44.83 43"},
      {"films above a layer that stores little", 100, "50", "10 20 1", "1 1 0", "0.1 0.01 0.1",
       "0.002 0.0002 0.002", 0, "10000 1 1 SS\n1 3 1 TR", "0.0002 0", "3 1 1 19.9 50", "", "", "",
       at_land, "40 20.0001 19.9069"},
      {"a table that rises above a top", 200, "50 50 50", "5 5", "1 1", "0.1 0.01", "0.1 0.0002", 0,
       "10000 1 1 TR", "0.001", "1 1 1 49.5 50", "2 1 3", "-48", "", half_full,
       "50.8193 101.8506 84.8572 51.2732 100.2921 69.987"},
      {"clay that leaks into clay", 100, "50 51 52", "10 10", "1 1", "0.01 0.01", "0.01 0.0002", 2,
       "30 1 1 TR\n30 1 1 TR", "0.0002 0", "2 1 1 39 500", "1 1 1", "-4.2 0", "", half_full,
       "40 41.0548 42.054 39.0041 41 41.9999"},
      {"a well below thin water", 100, "50 50", "1 10", "1 1", "0.1 50", "0.002 1", 2, "30 3 1 SS",
       "0.004", "1 1 1 49.5 50", "2 1 2", "-56", "0.005\nCONSTANT 2", half_full,
       "49.5334 49.5998 49.5334 -888"},
      {"a top that a head passes", 50, "50", "2 20 2", "1 1 1", "10 0.01 50", "1 0.0002 5", 0,
       "1 1 1 TR", "0.004", "3 1 1 27 5", "2 1 1", "-7", "", at_land, "110.2244 48 27.9886"},
      {"films that a step begins with", 200, "50 55 60 65", "2 5 20 20", "1 1 0 1",
       "0.01 0.01 0.01 0.1", "0.0002 0.0002 0.01 0.002", 0, "300 1 1 TR\n300 1 1 TR", "0.004 0.004",
       "4 1 1 13 500", "3 1 2", "-64 -64", "", at_outlet,
       "126.8138 130.2078 136.6212 141.4906 56.8564 60.2518 66.7068 71.6052 25.3514 28.75 35.3179 "
       "40.2951 13.2077 20.9676 29.775 34.1986"},
      {"thin water that creeps", 200, "50 55", "1 1 2", "1 1 1", "10 10 0.1", "10 10 0.1", 1,
       "10000 1 1 SS\n10000 1 1 TR", "0.004 0.004", "2 1 1 49.2 500", "2 1 2", "-224 -224",
       "0.005\nCONSTANT 2", half_full, "49.297 54.4185 49.2969 -888 49.2969 -888", 39},
      {"thin water that is fed", 50, "50 50", "20 1 20 10", "1 0 1 0", "10 0.01 0.01 50",
       "10 0.0002 0.001 5", 1, "10000 3 1 SS", "0.001", "4 1 1 4 5", "3 1 2", "-0.5", "", at_outlet,
       "34.0003 34.0003 31.4999 31.5001 9 9.0001 4.9 4.904", 46},
      {"a well that finds its water in tight ground", 50, "50 50 50", "5 20 5", "1 1 1",
       "0.1 0.01 50", "0.01 0.0002 1", 0, "300 1 1 SS\n300 1 1 TR\n300 1 1 TR",
       "0.0002 0.001 0.001", "2 1 1 49 5", "2 1 3", "-1.05 -5.25 -5.25", "0.005\nCONSTANT 12",
       at_land, "-888 -888 -888 47.2491 40.4944 33.5312 38.4389 38.4371 38.4348"},
      {"a pool behind a crest", 50, "50 70 70 53", "20 5", "1 1", "0.05 0.2", "0.005 0.02", 0,
       "30 1 1 SS", "0.00001", "1 1 1 40 50", "", "", "", at_land,
       "40.002 50 50.0001 48.432 40.0358 45.0378 48.3844 48.4154"},
      {"a layered hollow behind crests", 50, "50 70 90 80", "5 10", "1 1", "3 1", "0.3 0.01", 1,
       "30 1 1 SS", "0.00001", "1 1 1 47.5 50", "", "", "", at_land,
       "47.502 65 85 75.0303 47.5171 55 75.0071 75.0253"},
      {"a crest that a pool has flooded", 10, "50 55 35 40", "2 20", "1 1", "10 0.01", "1 0.0002",
       2, "30 1 1 SS", "0.0002", "2 1 1 28.2 500", "", "", "", at_outlet,
       "48 53 38.0023 38 28.2002 34.6580 35.1066 35.3357"},
      {"a column that goes round in a circle", 150, "50 42", "1 5 50 100", "1 1 1 1",
       "1 100 0.01 0.1", "0.5 100 0.0005 0.01", 0, "1 1 1 SS", "0.004", "3 1 1 -1 5", "", "", "",
       at_land, "49 281.2605 44 281.2564 35 134.0779 79.1412 81.3003"},
      {"two water tables in sand and clay", 50, "50 50 50", "20 10 10 10", "1 1 1 1",
       "0.1 0.01 0.1 0.01", "0.01 0.001 0.01 0.001", 0, "1 1 1 SS", "0.001",
       "4 1 3 1 5\n1 1 1 50 20", "", "", "", at_land,
       "49.9515 48.7994 47.0105 46.977 45.1512 33.6833 44.651 43.8945 10.0001 43.9892 40.981 "
       "2.694"},
      {"a river above dry ground", 50, "50 55 70 80", "20", "1", "1", "1", 0, "1 1 1 SS", "0",
       "1 1 1 32 50\n1 1 4 62 5", "", "", "", half_full, "32.0002 35.002 50.0005 61.9976"},
      {"sand over clay whose steps must get smaller", 200, "50 50.8 51.6 52.4", "1 2", "1 1",
       "50 0.5", "5 0.5", 0, "10000 1 1 TR", "0.0005", "2 1 1 47.2 50", "", "", "", at_outlet,
       "49 109.2804 110.0204 110.3905 48.721 109.2774 110.0203 110.3904", 60},
      {"a slope that drains for ages", 10, "50 60", "4", "1", "50", "50", 2, "1E6 50 1.3 TR", "0",
       "1 1 1 46.5 500", "", "", "", at_land, "46.5 56"},
  };
  for (const Section& section : sections) {
    // All sections share one test, so this names the one that failed. A wrong head doesn't stop
    // the loop, and the sections after it still run.
    SCOPED_TRACE(section.what);
    Model model = model_of(section);
    model.run_well();
    // Pointwise also fails when the counts differ, so a section must list a head for each cell.
    // Dry cells are compared as the number -888, so a cell that is dry on one side only fails too.
    EXPECT_THAT(model.heads(),
                testing::Pointwise(testing::DoubleNear(2E-3), numbers(section.heads)));
  }
}
