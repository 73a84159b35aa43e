// The link file tells everything that enters and leaves a cell: so each balance must close.

#include "flow/aquifer_block.hpp"
#include "transport_link/link_reader.hpp"
#include "units/unit_file.hpp"

namespace {

constexpr int ROWS = AquiferBlock::ROWS, COLUMNS = AquiferBlock::COLUMNS,
              PLANE = AquiferBlock::PLANE, CELLS = AquiferBlock::CELLS;

/// Types 1, 2 and 3 in uniform layers; the block's own file has types 1, 3 and 0.
constexpr const char* OTHER_TYPES =
    "0 -1E30 0 1 1 0\n1 2 3\nINTERNAL 1 (FREE) 0\n1 1 1\n"
    "CONSTANT 0.2\nCONSTANT 5\nCONSTANT 0.0001\n"
    "CONSTANT 0.001\nCONSTANT 50\nCONSTANT 0.001\nCONSTANT 0.2\n"
    "CONSTANT 0.001\nCONSTANT 3\nCONSTANT 0.2\n";

/// Every package that the link knows, with entries in inactive cells and specified heads, too. The
/// first of them reads its own unit.
void add_boundaries(Model& model, int first_unit) {
  // FHB must be the first package added here, because its file names the unit that it is itself
  // opened on.
  const std::string unit = std::to_string(first_unit);
  model.package("FHB",
                "1 2 0 0 0 0 0\n" + unit + " 1 1\n0\n" + unit + " 1 1\n3 1 2 0 15\n1 2 3 0 99\n");
  // Cell 3 2 3 stands twice, with -20 and 2, so entries that share a cell are tried as well. The
  // wells get a new list in the second period, where a -1 in files such as those of DRN, RIV and
  // GHB keeps the first one.
  model.package("WEL", "3 0\n3\n3 2 3 -20\n1 1 1 5\n3 2 3 2\n1\n2 3 3 -10\n");
  model.package("DRN", "1 0\n1\n1 3 3 -3.5 10\n-1\n");
  model.package("DRT",
                "2 0 0 0 RETURNFLOW\n2\n1 4 3 -3.5 10 3 1 1 0.5\n1 4 4 -3.5 9 1 1 1 1\n-1\n");
  model.package("RIV", "2 0\n2\n1 2 2 -2 5 -2.5\n1 3 2 -2 5 -9\n-1\n");
  model.package("GHB", "1 0\n1\n2 4 4 -8 3\n-1\n");
  model.package("RCH", "3 0\n0\nCONSTANT 0.002\n-1\n");
  model.package("MNW1", "4 0 0\nSKIN\n2\n2 2 2 -30 0 0.1\n3 2 2 0 0 0.1 MULTI\n-1\n");
  // These fields are ten characters wide, blanks included: STR and RES are written here in fixed
  // columns, so the padding must stay as it is.
  const std::string one = "         1", none = "         0", two = "         2";
  model.package("STR", two + one + none + none + none + none + none + none + "\n" + two +
                           "\n    1    4    2    1    1           50.       -2.        5.       -9."
                           "       -8.\n    1    4    5    1    2            0.       -2.        7."
                           "       -9.       -8.\n        -1\n");
  model.package("RES", one + none + one + one + one +
                           "\nINTERNAL 1 (FREE) -1\n4*0 1\n4*0 1\n5*0\n5*0\nCONSTANT -2\nCONSTANT "
                           "0.01\nCONSTANT 0.5\n        -1        -1\n        -1        -1\n");
}

/// Compares the thickness of the water, where the file tells it, with the heads. A film counts as a
/// whole one.
void expect_thickness(const CellValues& told, const CellValues& heads) {
  for (int n = 0; n < CELLS; ++n) {
    const double thickness = told.at(std::size_t(n));
    // Values below 0 or beyond 1E29 are marks rather than thicknesses.
    if (thickness < 0 || thickness > 1E29) continue;
    // Water above the top of a cell does not thicken it. The least thickness expected is 1E-4 *
    // 0.1 * 80 = 0.0008, even if the head is below the bottom.
    const double surface = std::min(heads.at(std::size_t(n)), AquiferBlock::top(n));
    constexpr double FILM = 1E-4 * 0.1 * 80;
    EXPECT_NEAR(thickness, std::max(surface - AquiferBlock::bottom(n), FILM), 1e-4)
        << "in cell " << n + 1;
  }
}

/// What enters each cell less what leaves it. Specified heads have their own net flow.
CellValues imbalance(const LinkStep& step) {
  CellValues sum(std::size_t(CELLS), 0.0);
  const auto values = [&](const std::string& label) {
    const auto found = step.records.find(label);
    // A label that the step does not have counts as no flow, not as an error.
    return found == step.records.end() ? CellValues(std::size_t(CELLS), 0.0) : found->second.values;
  };
  // A flow is told at the cell it leaves, and the distance leads to the neighbour in storage
  // order: the next column, row or layer. What is taken from one cell is given to the other.
  for (const auto& [label, distance] :
       {std::pair("QXX", 1), std::pair("QYY", COLUMNS), std::pair("QZZ", PLANE)}) {
    const CellValues flows = values(label);
    for (int n = 0; n < CELLS; ++n) {
      sum[std::size_t(n)] -= flows[std::size_t(n)];
      // In the last column n + 1 is the first cell of the next row. No flow may be told there, and
      // one that was would show as an imbalance in both cells.
      if (n + distance < CELLS) sum[std::size_t(n + distance)] += flows[std::size_t(n)];
    }
  }
  const CellValues released = values("STO");
  // Storage counts as positive when it releases water into the cell.
  for (std::size_t n = 0; n < sum.size(); ++n) sum[n] += released[n];
  for (const auto& [label, record] : step.records) {
    // Layer, row and column count from 1: an entry at 3, 2, 3 belongs to cell 2 * PLANE + COLUMNS
    // + 2.
    for (const LinkEntry& entry : record.entries)
      sum.at(std::size_t((entry.layer - 1) * PLANE + (entry.row - 1) * COLUMNS + entry.column -
                         1)) += entry.flow;
    // The loop runs over layers, not values. Arrays of cells have no layers, so THKSAT is not
    // taken for a flow, and the Q terms and STO are not added twice.
    for (std::size_t i = 0; i < record.layers.size(); ++i)
      sum.at(std::size_t((record.layers[i] - 1) * PLANE) + i) += record.values[i];
  }
  return sum;
}

TEST(TransportLink, ClosesTheBalanceOfEveryCell) {
  AquiferBlock block;
  const std::string file = block.block_centered();
  const std::string units =
      unit_file("1 1 0\n0 0 0\n", {{0, 15, 5, 0.5, 1e-5, 0.2}, {-15, 30, 3, 0.2, 1e-5, 0.1, 0.5}});
  // EVT and ETS take turns, so that each kind of flow package meets both of them.
  const struct {
    AquiferBlock::Packages packages;
    const char* evapotranspiration;
  } cases[] = {
      {{{"LPF", block.layer_properties("")}}, "EVT"},
      {{{"LPF", block.layer_properties("NOVFC")}}, "ETS"},
      {{{"BCF6", file}}, "EVT"},
      {{{"BCF6", OTHER_TYPES}}, "ETS"},
      {{{"ZAR2", units}}, "EVT"},
      {{{"ZAR2", units}, {"LVDA", "1\nTURN LVDA 30 3\n1 NONE ALL\n2 NONE ALL\n3 NONE ALL\n"}},
       "ETS"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.packages.back().first + " with " + c.evapotranspiration);
    Model model = AquiferBlock::model(c.packages);
    // AquiferBlock's packages and one more come first, counted from unit 20: with one package
    // here, 20 and 21 are taken and FHB gets 22.
    add_boundaries(model, 21 + int(c.packages.size()));
    const bool segments = c.evapotranspiration == std::string("ETS");
    // ETS needs more input than EVT: two more flags, and two arrays that shape its curve between
    // the surface and the extinction depth. The row of -1 keeps everything for the second period.
    model.package(c.evapotranspiration,
                  std::string(segments ? "1 0 0 2\n0 0 0 0 0\n" : "1 0\n0 0 0\n") +
                      "CONSTANT -2\nCONSTANT 0.001\nCONSTANT 3\n" +
                      (segments ? "CONSTANT 0.5\nCONSTANT 0.2\n-1 -1 -1 -1 -1\n" : "-1 -1 -1\n"));
    model.package("LMT6", "# in binary form\n\n");
    model.run_well();
    const LinkReader link(model.read("model.FTL"), false, CELLS, PLANE);
    // Without this check, a file with no steps would pass the loop below untested.
    ASSERT_EQ(link.steps.size(), 4U);
    for (const LinkStep& step : link.steps) {
      // Seventeen records: the ten packages of add_boundaries, evapotranspiration, three
      // directions of flow, storage, thickness and the specified heads.
      EXPECT_EQ(step.records.size(), 17U);
      EXPECT_THAT(imbalance(step), testing::Each(testing::DoubleNear(0, 0.01)))
          << "period " << step.period << " step " << step.step;
    }
    EXPECT_EQ(link.header[6], 2 * ROWS) << "specified heads";
    // model.heads() gives the end of the last step, so only the last step's thickness can be
    // compared with it.
    expect_thickness(link.steps.back().records.at("THKSAT").values, model.heads());
  }
}

// The text form reads back to the same numbers. The file stands beside the input unless that names
// it.
TEST(TransportLink, SaysTheSameInBothForms) {
  // The binary form is read first and the text form second; the comparisons below count on
  // links[0] and links[1] in that order.
  std::vector<LinkReader> links;
  for (const bool is_text : {false, true}) {
    Model model = AquiferBlock::model({{"LPF", AquiferBlock().layer_properties("")}});
    add_boundaries(model, 22);
    // The name has blanks and needs quotes, which package() does not write; unit 40 lies well
    // beyond those that package() hands out.
    model.name_file_line("LMT6 40 'my model.v2.lmt'");
    // Blank lines and long gaps around the keyword must not disturb the reading. In the binary
    // case the blank line is the whole input.
    const std::string blank_line = "\t\n", far(250, ' ');
    model.write("my model.v2.lmt",
                blank_line + (is_text ? far + "output_file_format" + far + "formatted\n" : ""));
    model.run_well();
    // Only what follows the last dot is replaced in the output's name; ".v2" stays.
    links.emplace_back(model.read("my model.v2.FTL"), is_text, CELLS, PLANE);
  }
  EXPECT_EQ(links[0].header, links[1].header);
  ASSERT_EQ(links[0].steps.size(), links[1].steps.size());
  for (std::size_t i = 0; i < links[0].steps.size(); ++i)
    for (const auto& [label, record] : links[0].steps[i].records) {
      const LinkRecord& as_text = links[1].steps[i].records.at(label);
      // The numbers must be equal to the last bit, not just close, so the text has to hold enough
      // digits to restore each float.
      EXPECT_EQ(record.values, as_text.values) << label;
      EXPECT_EQ(record.layers, as_text.layers) << label;
      ASSERT_EQ(record.entries.size(), as_text.entries.size()) << label;
      for (std::size_t n = 0; n < record.entries.size(); ++n)
        EXPECT_EQ(record.entries[n].flow, as_text.entries[n].flow) << label;
    }
}

// Rain falls through dry ground onto a water table: what carries it is thin, but there.
TEST(TransportLink, TellsAThicknessWhereverWaterFlows) {
  // The upper layer ends at 0, while the specified head in the lower one is -6, so the water table
  // lies beneath the whole upper layer. Recharge brings 0.002 * 500 * 500 = 500 to each active
  // column and must cross that layer.
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 4;
  grid.delr = grid.delc = 500;
  grid.top = 20;
  grid.bottoms = {0, -15};
  grid.layer_heads = {"CONSTANT 2", "CONSTANT -6"};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n0 1 1 1", "INTERNAL 1 (FREE) -1\n-1 1 1 1"};
  Model model(grid);
  model.package("LPF",
                "0 -888 0\n2*1\n2*0\n2*1\n2*0\n2*0\n"
                "CONSTANT 300\nCONSTANT 300\nCONSTANT 300\nCONSTANT 300\n");
  model.package("PCG", "100 50 1\n1E-5 1E-4 1 2 0 0 1\n");
  model.package("RCH", "1 0\n0\nCONSTANT 0.002\n");
  model.package("LMT6", "");
  model.run_well();
  const LinkReader link(model.read("model.FTL"), false, 8, 4);
  const CellValues thickness = link.steps.at(0).records.at("THKSAT").values;
  // All eight cells are tested, the inactive first one included. Index 2 is the third column of
  // the upper layer, where the water must be a thin film and not the full 20.
  EXPECT_THAT(thickness, testing::Each(testing::Ge(1E-4)));
  EXPECT_LT(thickness[2], 0.1);
}

TEST(TransportLink, WarnsOfFlowsThatItDoesNotHold) {
  ModelGrid grid;
  // The model has neither a flow package nor a solver, yet it has to end normally: the warning
  // must not stop the run.
  grid.periods = {"1 1 1 TR"};
  Model model(grid);
  model.package("SUB", "0 0 1\n1\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\n");
  model.package("LMT6", "");
  model.run_well();
  // The line break after SUB makes sure that no other package is named behind it.
  EXPECT_THAT(model.listing(),
              testing::HasSubstr("DOES NOT HOLD THE FLOWS OF THESE PACKAGES: SUB\n"));
  EXPECT_THAT(model.read("console"), testing::HasSubstr("THE LISTING HAS 1 WARNING."));
}

}  // namespace
