// What the packages save, and in which order: several kinds may share a file. Without a flow
// package nothing moves, and the compactions are those at the start.

#include <sstream>

#include "subsidence/interbed_models.hpp"

namespace {

/// The saved layers of a model of one column: "period step text layer value".
std::vector<std::string> saved_layers(const Model& model) {
  // Only the first value of a record is kept, which is the whole layer when the grid has one cell.
  // As the values become text of six digits, the tests can compare them exactly in spite of small
  // rounding errors.
  std::vector<std::string> lines;
  for (const SavedRecord& record : model.saved_heads()) {
    if (record.text == "HEAD") continue;
    std::ostringstream line;
    line << record.period << ' ' << record.step << ' ' << record.text << ' ' << record.layer << ' '
         << record.values[0];
    lines.push_back(line.str());
  }
  return lines;
}

// Layers are 10 m apart: three of them end at -10, -20 and -30. The list is cleared first, or the
// bottoms that a new grid brings along would stay in front of these.
ModelGrid column(int layers, const std::vector<std::string>& periods) {
  ModelGrid grid;
  grid.layers = layers;
  grid.bottoms.clear();
  for (int k = 1; k <= layers; ++k) grid.bottoms.push_back(-10 * k);
  grid.periods = periods;
  return grid;
}

// The text has to bring its own blank, since a line break is added only once, at the end: "0 1 "
// taken twice gives "0 1 0 1 " and then the break.
std::string repeated(const std::string& text, int count) {
  std::string all;
  for (int i = 0; i < count; ++i) all += text;
  return all + "\n";
}

TEST(InterbedOutput, OfSubFollowsItsPlan) {
  Model model(column(3, {"1 3 1 TR", "1 2 1 TR"}));
  const std::string constant = "\nCONSTANT ";
  // The layer numbers end before the 9, which would not fit a grid of three layers. In the plan, 0
  // for a period stands for the first and 99 for a step ends at the last, here step 3. A flag of
  // -1 keeps what an earlier line set, so the line for period 1, step 3 adds the elastic and
  // inelastic kinds without losing the others.
  model.package(
      "SUB",
      "# two systems in layer 1, thick beds in layer 3\n0 5 2 1 1 3\n2*1 9\n3 9\nCONSTANT 1" +
          constant + "-5" + constant + "0" + constant + "0" + constant + "1" + constant + "2" +
          constant + "-6" + constant + "0" + constant + "0" + constant + "3" + constant +
          "4\n1 1 1" + constant + "0" + constant + "-7" + constant + "5" + constant + "6" +
          constant + "1" + constant + "1\n" + repeated("0 51 ", 10) +
          // All kinds at the end of period 1. What period 2 is to save is taken back.
          "0 0 99 99 " + repeated("0 1 ", 6) + "0 0 99 99 " + repeated("-1 ", 13) +
          "2 9 1 1 0 1\n1 1 3 3 -1 -1 -1 -1 -1 -1 -1 -1 -1 -1 -1 -1 0 0 1 0 1 0 1 0 1\n"
          "2 2 2 1 0 0\n");
  model.run_well();
  // The starting compactions add up: 1 + 2 = 3 and 3 + 4 = 7 for the systems in layer 1, 5 + 6 =
  // 11 for the one in layer 3. The layers thus have 10 and 11, and the surface sinks by 21. A
  // layer is displaced by what is lost in it and below it, so layer 2 moves by 11 without beds of
  // its own.
  EXPECT_THAT(
      saved_layers(model),
      testing::ElementsAre(
          "1 3 SUBSIDENCE 1 21", "1 3 NDSYS COMPACTION 1 3", "1 3 NDSYS COMPACTION 2 7",
          "1 3 DSYS COMPACTION 1 11", "1 3 NDSYS EL CMPT 1 1", "1 3 NDSYS EL CMPT 2 3",
          "1 3 DSYS EL CMPT 1 5", "1 3 NDSYS INEL CMPT 1 2", "1 3 NDSYS INEL CMPT 2 4",
          "1 3 DSYS INEL CMPT 1 6", "1 3 LAYER COMPACTION 1 10", "1 3 LAYER COMPACTION 3 11",
          "1 3 Z DISPLACEMENT 1 21", "1 3 Z DISPLACEMENT 2 11", "1 3 Z DISPLACEMENT 3 11",
          "1 3 ND CRITICAL HEAD 1 -5", "1 3 D CRITICAL HEAD 1 -7", "1 3 EL LAYER CMPT 1 4",
          "1 3 EL LAYER CMPT 3 5", "1 3 INEL LAYER CMPT 1 6", "1 3 INEL LAYER CMPT 3 6"));
}

TEST(InterbedOutput, OfSwtHasItsOrder) {
  Model model(column(2, {"1 1 1 TR"}));
  const std::string bed = "CONSTANT 4\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0.5\nCONSTANT ";
  model.package("SWT", "0 1 2 0 0 1 0\n2 2\n0\nCONSTANT 9\nCONSTANT 2\nCONSTANT 2\n" + bed + "1\n" +
                           bed + "2\nCONSTANT 1\nCONSTANT 1\n" + repeated("0 51 ", 13) +
                           "1 1 1 1 " + repeated("0 1 ", 13));
  model.run_well();
  // Both systems lie in layer 2, so the numbers 1 and 2 of compaction, void ratio and thickness
  // count systems, not layers. The load of 9 and 10 m of ground at 2 give 29, less 10 of water 19,
  // and the offset of 1 makes the greatest past stress 20.
  EXPECT_THAT(
      saved_layers(model),
      testing::ElementsAre(
          "1 1 SUBSIDENCE 1 3", "1 1 SYSTM COMPACTION 1 1", "1 1 SYSTM COMPACTION 2 2",
          "1 1 LAYER COMPACTION 2 3", "1 1 Z DISPLACEMENT 1 3", "1 1 Z DISPLACEMENT 2 3",
          "1 1 PRECONSOL STRESS 1 20", "1 1 PRECONSOL STRESS 2 30", "1 1 CHANGE IN PCSTRS 1 0",
          "1 1 CHANGE IN PCSTRS 2 0", "1 1 GEOSTATIC STRESS 1 29", "1 1 GEOSTATIC STRESS 2 49",
          "1 1 CHANGE IN G-STRS 1 0", "1 1 CHANGE IN G-STRS 2 0", "1 1 EFFECTIVE STRESS 1 19",
          "1 1 EFFECTIVE STRESS 2 29", "1 1 CHANGE IN EFF-ST 1 0", "1 1 CHANGE IN EFF-ST 2 0",
          "1 1 VOID RATIO 1 0.5", "1 1 VOID RATIO 2 0.5", "1 1 THICKNESS 1 4", "1 1 THICKNESS 2 4",
          "1 1 CENTER ELEVATION 1 -5", "1 1 CENTER ELEVATION 2 -15"));
}

// The steady period has no record. The lowest layer is inactive.
TEST(InterbedOutput, OfIbsReadsARecordForEachTransientStep) {
  ModelGrid grid = column(3, {"1 2 1 SS", "1 2 1 TR"});
  grid.ibound = {"CONSTANT 1", "CONSTANT 1", "CONSTANT 0"};
  Model model(grid);
  const std::string bed = "CONSTANT -5\nCONSTANT 0\nCONSTANT 0\nCONSTANT ", unit = "        51";
  model.package("IBS", "         0         1\n 1 0 1\n" + bed + "1\n" + bed + "2\n" +
                           "         0         0         0" + unit + unit + unit +
                           "\n         0         0         0         1         0         0\n"
                           "         0         0         0         0         1         1\n");
  model.run_well();
  // Two records serve four steps: had the steady ones used them up, subsidence would be saved in
  // period 1. The inactive cell still adds its starting 2 to the subsidence of 3, but its critical
  // head is replaced by -999.
  EXPECT_THAT(saved_layers(model),
              testing::ElementsAre("2 1 SUBSIDENCE 1 3", "2 2 COMPACTION 1 1", "2 2 COMPACTION 3 2",
                                   "2 2 CRITICAL HEAD 1 -5", "2 2 CRITICAL HEAD 3 -999"));
}

}  // namespace
