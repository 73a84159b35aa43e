// Water that rises or rests squeezes nothing out of interbeds.

#include "subsidence/interbed_models.hpp"

namespace {

const std::string ZERO = "CONSTANT 0\n";

/// After the first period the specified head rises from 8 to 9.5 m, and two dry cells fill from
/// their bottoms. The last cell stays dry.
Model filling_cells(const std::string& type, const std::string& input, const std::string& dry_head,
                    const std::string& first_period) {
  ModelGrid grid;
  grid.columns = 5;
  grid.delr = grid.delc = 100;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 0 0 0"};
  grid.top = 10;
  grid.bottoms = {0};
  grid.heads = "CONSTANT 8";
  grid.head_of_no_flow_cells = std::stod(dry_head);
  grid.periods = {first_period, "200 10 1.3 TR", "1000 5 1 TR"};
  Model model(grid);
  model.package("LPF", "0 " + dry_head +
                           " 0\n1\n0\n1\n0\n1\n1 1 0\nCONSTANT 10\nCONSTANT 1\nCONSTANT 1E-5\n"
                           "CONSTANT 0.1\nINTERNAL 1 (FREE) -1\n0 0 9.2 0.1 0\n");
  model.package("CHD", "1\n1 0\n1 1 1 8 8\n1 0\n1 1 1 9.5 9.5\n-1 0\n");
  model.package(type, input);
  model.package("PCG", "300 30 1\n1e-6 1e-5 1 0 0 0 1\n");
  return model;
}

TEST(Interbeds, GiveNothingToRisingWater) {
  const std::string bed = "CONSTANT 50\nCONSTANT 1E-4\nCONSTANT 1E-2\n" + ZERO;
  const std::vector<std::pair<std::string, std::string>> packages{
      {"IBS", "        50         0\n 1\n" + bed},
      // The beds of the last cell have no material.
      {"SUB", "50 0 1 1 1 4\n1\n1\nCONSTANT 1\n" + bed + ZERO + "1E-4 1E-5 1E-3\n" + ZERO + ZERO +
                  ZERO + ZERO + "CONSTANT 2\nINTERNAL 1 (FREE) -1\n1 1 1 1 0\n"},
      // An offset below 0 counts as 0.
      {"SWT",
       "50 0 1 1 0 1 0\n1\n0\nCONSTANT 5\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 2\n"
       "CONSTANT 0.01\nCONSTANT 0.3\nCONSTANT 0.5\n" +
           ZERO + "CONSTANT -3\n"}};
  for (const std::string first_period : {"10 1 1 TR", "10 1 1 SS"})
    for (const std::string dry_head : {"-999", "1E30"})
      for (const auto& [type, input] : packages) {
        SCOPED_TRACE(type + " with dry cells of head " + dry_head + " after " + first_period);
        Model model = filling_cells(type, input, dry_head, first_period);
        model.run_well();
        const std::vector<SavedRecord> heads = saved(model, "HEAD");
        EXPECT_EQ(float(heads.back().values[4]), std::stof(dry_head));
        EXPECT_NEAR(heads.back().values[3], 9.5, 0.05);
        // Cells that lose water to those which fill may squeeze their beds.
        for (const SavedRecord& record : model.saved_flows())
          for (std::size_t cell = 0; cell < 5; ++cell) {
            const auto step = std::size_t(record.period == 1   ? 0
                                          : record.period == 2 ? record.step
                                                               : 10 + record.step);
            const double now = heads[step].values[cell];
            const double before = step == 0 ? 8 : heads[step - 1].values[cell];
            const bool was_dry = float(before) == std::stof(dry_head);
            if (was_dry || now >= before) {
              EXPECT_LE(record.values[cell], 1e-6)
                  << record.text << " in cell " << cell + 1 << ", step " << step;
            }
          }
      }
}

// Three years without any flow, three of pumping, and twenty of rest: the heads are back at
// those of the boundary, and what is left of the flows in the beds is noise.
TEST(Interbeds, RestWhereNothingFlows) {
  constexpr double HEAD = 1500.1;
  const std::string bed = "CONSTANT 1500.1\nCONSTANT 1E-4\nCONSTANT 1E-2\n" + ZERO;
  const std::vector<std::pair<std::string, std::string>> packages{
      {"IBS", "         0         0\n 1\n" + bed},
      {"SUB", "0 0 1 1 1 6\n1\n1\nCONSTANT 1\n" + bed + ZERO +
                  "1E-4 1E-5 1E-3\nCONSTANT 1500.1\nCONSTANT 1500.1\n" + ZERO + ZERO +
                  "CONSTANT 2\nCONSTANT 1\n"},
      {"SWT",
       "0 0 1 0 0 1\n1\n0\nCONSTANT 50\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 4\nCONSTANT 0.01\n"
       "CONSTANT 0.3\nCONSTANT 0.5\n" +
           ZERO + ZERO}};
  const std::vector<std::pair<std::string, std::string>> solvers{
      {"PCG", "20 30 1\n1E-3 0.1 1 0 0 0 1\n"},
      {"GMG", "0.1 50 1E-3 20\n1 0 0\n0 0 0\n"},
      {"SIP", "200 5\n1 1E-4 1 0 1\n"},
      {"DE4", "1 0 0 0\n3 0 1 1E-3 1\n"}};
  for (const auto& [type, input] : packages)
    for (const auto& [solver, settings] : solvers) {
      SCOPED_TRACE(type + " with " + solver);
      ModelGrid grid;
      grid.rows = grid.columns = 5;
      grid.delr = grid.delc = 2000;
      grid.top = 1520;
      grid.bottoms = {1470};
      grid.heads = "CONSTANT 1500.1";
      grid.periods = {"1095 3 1 TR", "1095 3 1 TR", "7300 20 1 TR"};
      Model model(grid);
      model.package("LPF", flow_properties(1, 0, 5, 1e-5));
      model.package("GHB", "1 0\n1\n1 1 1 1500.1 900\n-1\n-1\n");
      model.package("WEL", "1 0\n0\n1\n1 4 4 -300\n0\n");
      model.package(type, input);
      model.package(solver, settings);
      model.run_well();
      for (const double head : model.heads()) EXPECT_NEAR(head, HEAD, 0.01);
      EXPECT_THAT(model.read("console"), testing::Not(testing::HasSubstr("WARNING")));
    }
}

// The steady heads are 20. From a guess of 15 on, beds compact only below that; one of 25 is
// forgotten.
TEST(Interbeds, TellWhereTheyTakeAGuessForKnown) {
  for (const std::string start : {"CONSTANT 15\n", "CONSTANT 25\n"}) {
    const std::string bed = "CONSTANT 99\nCONSTANT 1E-4\nCONSTANT 1E-2\n" + ZERO;
    for (const auto& [type, input] :
         {std::pair<std::string, std::string>("IBS", "         0         0\n 1\n" + bed),
          {"SUB", "0 0 1\n1\n" + bed + ZERO},
          {"SUB", "0 0 0 1 1 6\n1\nCONSTANT 1\n1E-4 1E-5 1E-3\n" + start + "CONSTANT 99\n" + ZERO +
                      ZERO + "CONSTANT 2\nCONSTANT 1\n"}}) {
      ModelGrid grid;
      grid.columns = 3;
      grid.heads = start;
      grid.periods = {"1 1 1 SS", "10 1 1 TR"};
      Model model(grid);
      model.package("LPF", flow_properties(1, 0, 1, 1e-5));
      model.package("GHB", "1 0\n1\n1 1 1 20 5\n-1\n");
      model.package("PCG", "20 30 1\n1E-4 0.1 1 0 0 0 1\n");
      model.package(type, input);
      model.run_well();
      const auto told = testing::HasSubstr("GUESS): 3. THE FIRST: LAYER 1, ROW 1, COLUMN 1");
      if (start == "CONSTANT 15\n")
        EXPECT_THAT(model.listing(), told) << input;
      else
        EXPECT_THAT(model.listing(), testing::Not(testing::HasSubstr("WARNING"))) << input;
    }
  }
}

}  // namespace

// An upper layer drains to the one below it. Beds of clay swell with the weight that leaves, and
// take up next to nothing: too little to dry a cell that the next rain has to find.
TEST(DrainedBeds, DryNoCell) {
  ModelGrid grid;
  grid.layers = grid.columns = 2;
  grid.delr = grid.delc = 50;
  grid.layer_heads = {"INTERNAL 1 (FREE) -1\n49 54", "INTERNAL 1 (FREE) -1\n46 49"};
  grid.periods = {"30 10 1 TR", "30 10 1 TR", "30 10 1 TR"};
  Model model(grid);
  model.write("model.dis",
              "2 1 2 3 4 2\n0 0\nCONSTANT 50\nCONSTANT 50\nINTERNAL 1 (FREE) -1\n50 55\n"
              "INTERNAL 1 (FREE) -1\n48 53\nINTERNAL 1 (FREE) -1\n43 48\n"
              "30 10 1 TR\n30 10 1 TR\n30 10 1 TR\n");
  model.package("LPF",
                "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\nCONSTANT 10\nCONSTANT 0.01\nCONSTANT 1E-5\n"
                "CONSTANT 0.2\nCONSTANT 100\nCONSTANT 1\nCONSTANT 1E-5\nCONSTANT 0.2\n");
  model.package("GHB", "1 0\n1\n2 1 1 45.5 500\n-1\n-1\n");
  model.package("SWT",
                "0 0 1 0 0 0 0\n1\n0\nCONSTANT 0\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 2\n"
                "CONSTANT 0.01\nCONSTANT 0.3\nCONSTANT 0.8\nCONSTANT 0\nCONSTANT 0\nCONSTANT 0\n");
  model.package("PCG", "100 50 1\n1E-4 0.01 1 2 0 0 1\n");
  model.run_well();
  const std::vector<double> heads = model.heads();
  EXPECT_NEAR(heads[0], 48, 0.01);
  EXPECT_NEAR(heads[1], 53, 0.01);
}
