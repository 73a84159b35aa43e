// Thick beds, which drain for years.

#include "solvers/pcg7.hpp"
#include "subsidence/gwf2sub7.hpp"
#include "subsidence/interbed_models.hpp"
#include "subsidence/terzaghi.hpp"
#include "utilities/file_types.hpp"

namespace {

/// The second cell follows the specified head of the first one, which stands 3 m below the heads in
/// two beds of 6 m. K = 1E-5 m/d and S = 1E-3 1/m give the time factor t / 900 d.
Model drained_bed(const std::string& solver, const std::string& input, double head,
                  const std::vector<std::string>& periods, const std::string& restart_units = "") {
  ModelGrid grid;
  grid.columns = 2;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
  grid.top = head - 100;
  grid.bottoms = {head - 110};
  grid.heads = "CONSTANT " + std::to_string(head - 3);
  grid.periods = periods;
  Model model(grid);
  model.package("LPF", flow_properties(1, 0, 1000, 1e-6));
  model.package(solver, input);
  const std::string old_head = "CONSTANT " + std::to_string(head) + "\n";
  const bool goes_on = restart_units == "60 60";
  model.package("SUB", "50 1 0 1 1 25 0 0 0 " + restart_units +
                           "\n1\nCONSTANT 2\n1E-5 1E-5 1E-3\n" +
                           (goes_on ? "" : old_head + old_head) +
                           "CONSTANT 0\nCONSTANT 0\nCONSTANT 6\nCONSTANT 1\n"
                           "0 51 0 0 0 0 0 0 0 0 0 0 0 0 0 51\n"
                           "1 99 99 99 0 1 0 0 0 0 0 0 0 0 0 0 0 0 0 0 1\n");
  return model;
}

TEST(ThickBeds, DrainAsTerzaghiSays) {
  const std::vector<std::pair<std::string, std::string>> solvers{
      {"PCG", "50 30 1\n1e-6 1e-6 1 0 0 0 1\n"},
      {"SIP", "100 5\n1 1e-7 1 0 1\n"},
      {"DE4", "1 0 0 5\n1 0 1 1e-6 0 0\n"},
      {"GMG", "1e-6 50 1e-6 50\n1 0 0 0\n0 0 0\n1\n"}};
  for (const auto& [solver, input] : solvers)
    for (const double head : {0.0, 1500.0}) {
      SCOPED_TRACE(solver + " at " + std::to_string(head));
      Model model = drained_bed(solver, input, head, {"100 40 1 TR", "400 40 1 TR"});
      model.run_well();
      const std::vector<SavedRecord> compaction = saved(model, "SUBSIDENCE"),
                                     virgin = saved(model, "INEL LAYER CMPT");
      ASSERT_EQ(compaction.size(), 2U);
      ASSERT_EQ(virgin.size(), 2U);
      for (std::size_t i = 0; i < 2; ++i) {
        const double expected = 1e-3 * 12 * 3 * consolidation(i == 0 ? 100.0 / 900 : 500.0 / 900);
        EXPECT_NEAR(compaction[i].values[1], expected, 0.015 * expected);
        EXPECT_NEAR(virgin[i].values[1], expected, 0.015 * expected);
        EXPECT_EQ(compaction[i].values[0], 0) << "strings under a specified head stand still";
      }
    }
}

// The file of restart records serves to read and to save, run after run, and a failed run leaves
// its records, too. After a steady run the beds are at rest.
TEST(ThickBeds, GoOnInAnotherRun) {
  const std::string solver = "50 30 1\n1e-6 1e-6 1 0 0 0 1\n", part = "100 10 1 TR";
  Model whole = drained_bed("PCG", solver, 1500, {part, part, part});
  whole.run_well();
  const std::vector<SavedRecord> expected = saved(whole, "SUBSIDENCE");
  std::string records;
  double compaction = 0;
  for (std::size_t run = 0; run < 3; ++run) {
    Model model = drained_bed("PCG", solver, 1500, {part}, run == 0 ? "60 0" : "60 60");
    model.name_file_line("DATA(BINARY) 60 restart");
    if (run > 0) model.write("restart", records);
    model.run_well();
    records = model.read("restart");
    EXPECT_EQ(records.size(), 4U + 2 * 4 * 2 * 25);
    compaction += saved(model, "SUBSIDENCE").at(0).values[1];
    EXPECT_NEAR(compaction, expected.at(run).values[1], 1e-6);
  }
  Model steady = drained_bed("PCG", solver, 1500, {"1 2 1 SS"}, "60 0"),
        after = drained_bed("PCG", solver, 1500, {part}, "60 60");
  for (Model* model : {&steady, &after}) model->name_file_line("DATA(BINARY) 60 restart");
  steady.run_well();
  after.write("restart", steady.read("restart"));
  after.run_well();
  EXPECT_NEAR(saved(after, "SUBSIDENCE").at(0).values[1], 0, 1e-6);
  Model failing = drained_bed("PCG", "1 1 1\n1e-30 1e-30 1 0 0 0 1\n", 1500, {part}, "60 0");
  failing.name_file_line("DATA(BINARY) 60 restart");
  EXPECT_EQ(failing.run(), 1);
  EXPECT_EQ(failing.read("restart").size(), records.size());
}

// The head falls after the equations were formed: the beds say by how much they are off, each time
// they are asked.
using SolvedBeds = Workbench;
TEST_F(SolvedBeds, ChangeNothingWhenAsked) {
  ModelGrid one_cell;
  one_cell.periods = {"1 1 1 TR"};
  GRIDDATA& grid = create_grid(one_cell);
  grid.FILEUNITS[SUB] = 20;
  open(20,
       "0 0 0 1 1 5\n1\nCONSTANT 1\n1E-3 1E-5 1E-3\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\n"
       "CONSTANT 0\nCONSTANT 2\nCONSTANT 1\n");
  GWF2SUB7AR(1);
  create<PCGDATA>(1).HCLOSE = 1E-4F;
  current<BASDATA>().DELT = 1;
  GWF2SUB7FORM(1, 1, 1);
  grid.HNEW(1, 1, 1) = -1;
  const Imbalance first = GWF2SUB7IMBALANCE(1, 1), second = GWF2SUB7IMBALANCE(1, 1);
  EXPECT_GT(first.share, 0.5);
  EXPECT_DOUBLE_EQ(second.share, first.share);
  release<PCGDATA>(1);
  release<SUBDATA>(1);
}

}  // namespace
