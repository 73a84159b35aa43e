// What the files of the flow packages may say, and what stops the run.

#include "flow/gwf2bcf7.hpp"
#include "flow/gwf2lpf7.hpp"
#include "flow/strip.hpp"
#include "utilities/file_types.hpp"

// Parameters over zones and with a multiplier array give the same heads as the arrays themselves.
TEST(LayerProperties, ComeFromParametersOrArrays) {
  ModelGrid grid = strip(2, -1, -3);
  // A transient period makes the package read storage as well. Layer 1, which may have a water
  // table, takes four arrays: horizontal and vertical conductivity, SS and SY. Layer 2 is always
  // full and takes the same without SY.
  grid.periods = {"10 1 1 TR"};
  const std::string flags = "1 0\n0 0\n1 1\n0 0\n0 0\n";
  Model arrays(grid), parameters(grid);
  arrays.package("LPF", "50 0 0\n" + flags +
                            "INTERNAL 1 (FREE) -1\n2 2 9 12 15\nCONSTANT .1\nCONSTANT 1E-5\n"
                            "CONSTANT .2\nCONSTANT 2\nCONSTANT .1\nCONSTANT 1E-5\n");
  parameters.package("ZONE", "1\nAreas\nINTERNAL 1 (FREE) -1\n1 1 2 3 3\n");
  parameters.package("MULT", "1\nRising\nINTERNAL 1 (FREE) -1\n1 2 3 4 5\n");
  // SAND gives 2 to zone 1, the first two cells of layer 1. GRAVEL multiplies its 3 by RISING in
  // zones 2 and 3: 3 x 3, 3 x 4 and 3 x 5, which makes the 2 2 9 12 15 of the other model. The
  // seven -1 stand where the arrays would be, four for layer 1 and three for layer 2.
  parameters.package("LPF", "50 0 5\n" + flags +
                                "SAND HK 2 2\n1 NONE AREAS 1\n2 NONE ALL\n"
                                "GRAVEL HK 3 1\n1 RISING AREAS 2 3\n"
                                "DOWN VK .1 2\n1 NONE ALL\n2 NONE ALL\n"
                                "ELASTIC SS 1E-5 2\n1 NONE ALL\n2 NONE ALL\n"
                                "PORES SY .2 1\n1 NONE ALL\n" +
                                "-1\n-1\n-1\n-1\n-1\n-1\n-1\n");
  for (Model* model : {&arrays, &parameters}) {
    model->package("PCG", SOLVER);
    model->run_well();
  }
  // Compared without a tolerance, because both ways must hand the solver the same numbers.
  EXPECT_EQ(parameters.heads(), arrays.heads());
}

// Without conductivity along columns the rows are strips of their own. The third row has no
// conductivity at all, although its ratio of horizontal to vertical conductivity is not 0.
TEST(LayerProperties, LeaveOutWhatIsClosed) {
  ModelGrid grid = strip(2, 0, 0);
  grid.rows = 3;
  // The third row starts as active, so it is the package that has to close it.
  grid.ibound.assign(2, "INTERNAL 1 (FREE) -1\n-1 3*1 -1\n-1 3*1 -1\n5*1");
  grid.heads = "INTERNAL 1 (FREE) -1\n9 3*1 1\n5 3*1 1\n5*1";
  // Each way of averaging between cells meets the zeros of the third row.
  for (const std::string average : {"0", "1", "2"}) {
    Model model(grid);
    // Per layer: conductivity by rows, then the 0 that cuts the rows apart, then the ratio. It
    // makes the vertical conductivities 2 / 10, 3 / 10 and 0 / 10.
    const std::string layer = "INTERNAL 1 (FREE) -1\n5*2\n5*3\n5*0\nCONSTANT 0\nCONSTANT 10\n";
    model.package("LPF", "50 0 0\n0 0\n2*" + average + "\n0 0\n1 1\n0 0\n" + layer + layer);
    model.package("PCG", SOLVER);
    model.run_well();
    const std::vector<double> heads = model.heads();
    // Heads run by layer, row and column, so layer 2 begins at 15. Alone, the rows fall evenly as
    // 9 7 5 3 1 and 5 4 3 2 1; any flow between them would bend both lines.
    for (std::size_t i = 0; i < 5; ++i)
      for (const std::size_t first : {i, i + 15}) {  // in both layers
        EXPECT_NEAR(heads[first], 9 - 2 * double(i), 1e-5);
        EXPECT_NEAR(heads[first + 5], 5 - double(i), 1e-5);
        EXPECT_EQ(heads[first + 10], -999);
      }
  }
}

class FlowPackages : public Workbench {
 protected:
  ~FlowPackages() override {
    // Cases that call a package directly do so for grid 1, with either LPF or BCF.
    release<LPFDATA>(1);
    release<BCFDATA>(1);
    release<FLOWDATA>(1);
  }
};

TEST_F(FlowPackages, StopOnWhatCannotBeRight) {
  const std::string arrays = "CONSTANT 1\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1\n";
  // Steady layers that are always full need no storage, so two arrays for each of the two layers
  // are enough.
  const std::string confined = "0 0 0\n0 0\n0 0\n1 1\n0 0\n0 0\n" + arrays;
  using Packages = std::vector<std::pair<std::string, std::string>>;
  struct Case {
    Packages packages;
    std::string message;
    double bottom = -20;  ///< of the second layer, whose top is at -10
  };
  // BCF6 splits a layer code into tens and units: 34 is 30 and the type 4, and -11 has the code
  // -10. Barrier 2 names columns 2 and 4, which are no neighbours.
  const std::vector<Case> cases{
      {{{"LPF", "0 0 0\n0 0\n0 3\n1 1\n0 0\n0 0\n"}}, "3 IS AN INVALID LAYAVG VALUE"},
      {{{"LPF", "0 0 0\n0 0\n0 0\n1 1\n0 0\n0 1\n"}}, "LAYTYP is 0 for layer: 2"},
      {{{"LPF", "0 0 1\n0 0\n0 0\n0 1\n0 0\n0 0\nA HANI 1 1\n1 NONE ALL\n"}},
       "WHEN A HANI PARAMETER IS USED"},
      {{{"LPF", "0 0 1\n0 0\n0 0\n1 1\n0 1\n0 0\nA VK 1 1\n2 NONE ALL\n"}},
       "parameters of type VK can apply only"},
      {{{"LPF", "0 0 1\n0 0\n0 0\n1 1\n0 1\n0 0\nA VK 1 1\n70000 NONE ALL\nCONSTANT 1\n0\n"}},
       "PARAMETER DEFINITIONS INCOMPLETE"},
      {{{"LPF", "0 0 1\n0 0\n0 0\n1 1\n0 0\n0 0\nA SFR 1 1\n1 NONE ALL\n"}},
       "Invalid parameter type for LPF Package: SFR"},
      {{{"LPF", "0 0 0\n1 0\n0 0\n1 1\n0 0\n0 0\n" + arrays}}, "CONSTANT-HEAD CELL WENT DRY"},
      {{{"LPF", confined}}, "Negative cell thickness at (layer,row,col)   2,    1,    1", -5},
      {{{"BCF6", "0 0 0 0 0 0\n0 34\n"}}, "INVALID LAYER TYPE:   4"},
      {{{"BCF6", "0 0 0 0 0 0\n-11 0\n"}}, "INVALID INTERBLOCK T CODE: -10"},
      {{{"BCF6", "0 0 0 0 0 0\n1 1\n"}}, "LAYER TYPE 1 IS ONLY ALLOWED IN TOP LAYER"},
      {{{"LPF", confined}, {"BCF6", ""}}, "MORE THAN ONE FLOW PACKAGE: BCF6 LPF"},
      {{{"LPF", confined}, {"HFB6", "0 0 2\n1 1 2 1 3 1\n1 1 2 1 4 1\n"}}, "BARRIER NO.      2"},
      {{{"LPF", confined}, {"HFB6", "0 -5 1\n1 1 5 1 6 1\n"}},
       "Column number in list is outside of the grid"}};
  for (const Case& c : cases) {
    // The right end is fixed at -12, which is 2 below the bottom of layer 1. That dries it as soon
    // as this layer may have a water table.
    ModelGrid grid = strip(2, -5, -12);
    grid.bottoms[1] = c.bottom;
    // One package can be tested by its own routines; a conflict between two, or a barrier on top
    // of LPF, takes a whole run.
    if (c.packages.size() == 1) {
      const bool is_lpf = c.packages[0].first == "LPF";
      expect_stop(grid, is_lpf ? LPF : BCF6, c.packages[0].second, c.message, [is_lpf] {
        (is_lpf ? GWF2LPF7AR : GWF2BCF7AR)(1);
        // Some faults depend on the heads, so reading the input alone need not reveal them.
        if (is_lpf) GWF2LPF7FORM(1, 1, 1, 1);
      });
      continue;
    }
    Model model(grid);
    for (const auto& [type, file] : c.packages) model.package(type, file);
    model.package("PCG", SOLVER);
    EXPECT_EQ(model.run(), 1) << c.message;
    EXPECT_THAT(model.listing(), testing::HasSubstr(c.message));
  }
}
