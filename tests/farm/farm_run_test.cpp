// Whole models with farms. Every budget must close, and every number follows from a balance by
// hand.

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <map>
#include <sstream>

#include "support.hpp"

namespace {

using testing::HasSubstr;

/// A river and a canal of five cells each, 100 by 100 wide, high above the water table. The land
/// along the canal uses 200 a cell, of which 160 transpire; rain gives 10, of which 8 serve the
/// roots and 1 evaporates. So a cell needs 171 and asks for 228.
struct Setting {
  std::string land = "0 1 1 2 2";       ///< farms along the canal
  std::string shortage = "0";           ///< IDEFFL with what follows
  std::string streams = "0 0 0 0 0 0";  ///< from INONRDFL to PCLOSE
  std::string wells = "0\n";
  std::string once = {}, period = {};  ///< items that the settings ask for
  double river = 1000, canal = 500;
  std::string more_outputs = {};  ///< IOPTPR and IPRIORPR
  std::string options = {};
  std::vector<std::string> periods = {"1 1 1 SS"};
  int idle_period = 0;  ///< in which nobody irrigates
  int rule = 0;         ///< IPRIOR of the canal
  double sun = 0;       ///< what evaporates in each of its reaches
  int crops = 1;        ///< the second one, in every second cell, has an efficiency of 0.5
  double rain = 0.001;
  int supply_report = 1;   ///< IFDSPR
  std::string later = {};  ///< what periods after the first one tell, if that differs
};

/// The farms' budgets by label, from the last lines of the file.
using Budgets = std::vector<std::map<std::string, double>>;

class FarmModel : public Model {
 public:
  explicit FarmModel(const Setting& s) : Model(grid(s)) {
    add_flow_and_solver();
    std::ostringstream sfr;
    sfr << "10 2 0 0 86400 0.0001 50 -50\n";
    for (int segment = 1; segment <= 2; ++segment)
      for (int c = 1; c <= 5; ++c)
        sfr << "1 " << segment << " " << c << " " << segment << " " << c << " 100\n";
    sfr << "2 0 0\n1 1 0 0 " << s.river << " 0 0 0 0.03\n0 1 99.5 4\n0 1 99 4\n2 1 0 1 " << s.rule
        << " " << s.canal << " 0 " << s.sun / 400 << " 0 0.03\n0 1 99.4 4\n0 1 99 4\n";
    std::ostringstream zor;
    for (std::size_t period = 1; period <= s.periods.size(); ++period) {
      if (period > 1) sfr << "-1 0 0\n";
      if (period > 1 && !s.later.empty())
        zor << s.later;
      else
        zor << (period > 1 ? "-1\n" : s.wells) << "CONSTANT 0.02 0\nCONSTANT " << s.rain << "\n"
            << s.period;
    }
    package("SFR", sfr.str());
    const std::string last_crop = std::to_string(s.crops);
    package("ZOR", "9 2 " + last_crop + " 1  1 2 2 1 1 1  0 " + std::to_string(s.idle_period) +
                       " " + s.shortage + " 2  " + s.streams + "  50 0 " +
                       std::to_string(s.supply_report) + " 2 0 " + s.more_outputs + " " +
                       s.options + "\nCONSTANT 100\nINTERNAL 1 (FREE) -1\n0 0 0 0 0\n" + s.land +
                       "\nCONSTANT 0.75 0.5\nCONSTANT 1\n1 0.2\nINTERNAL 1 (FREE) -1\n5*1\n1 1 " +
                       last_crop + " 1 " + last_crop +
                       "\nCONSTANT 1.5\nCONSTANT 0.8 0.1 0.1\nCONSTANT 0.4 0.3\n" + s.once +
                       zor.str());
  }

  Budgets budgets() const {
    std::istringstream file(read("FB_DETAILS.OUT"));
    std::string line, word;
    std::getline(file, line);
    std::istringstream heading(line.substr(line.find("FID") + 3));
    std::vector<std::string> labels;
    while (heading >> word) labels.push_back(word);
    Budgets budgets(2);
    for (int farm = 0; std::getline(file, line); farm = 1 - farm) {
      std::istringstream values(line.substr(50));
      for (const std::string& label : labels) values >> budgets[std::size_t(farm)][label];
    }
    return budgets;
  }

  /// Demand, other deliveries, canal and wells of a farm in the first step: before a shortage,
  /// after it, and what the wells pump.
  std::string supply(int farm) const {
    std::istringstream file(read("FDS.OUT"));
    std::string line;
    for (int skipped = 0; skipped <= farm; ++skipped) std::getline(file, line);
    std::istringstream values(line.substr(43));
    std::ostringstream supply;
    supply << std::fixed << std::setprecision(1);
    double value = 0;
    for (int i = 0; i < 9 && values >> value; ++i) supply << (i > 0 ? " " : "") << value;
    return supply.str();
  }

 private:
  static ModelGrid grid(const Setting& s) {
    ModelGrid grid;
    grid.rows = 2;
    grid.columns = 5;
    grid.delr = grid.delc = 100;
    grid.top = 100;
    grid.bottoms = {-100};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 1 1 1\n1 1 1 1 1"};
    grid.periods = s.periods;
    return grid;
  }
};

TEST(Farms, TakeWhatTheyNeedFromEverySource) {
  const char* const WELLS = "2\n1 2 2 7 1 100\n1 2 4 8 2 50\n";
  const char* const BENEFITS = "1 100 0 10\n1 1 0 0 0 0.5 0 0 2\n2 1 0 0 0 0.5 0 0 2\n";
  const std::vector<std::string> MOMENT = {"0 1 1 SS"};
  const struct {
    const char* name;
    Setting setting;
    double canal[2], wells[2], bought[2], transpired[2];
  } CASES[] = {{"a canal for one",
                {"0 1 1 2 2", "0", "0 0 1 0 1 0", WELLS},
                {456, 44},
                {0, 50},
                {0, 362},
                {304, 304}},
               {"deficit irrigation",
                {"0 1 1 2 2", "-1", "0 0 1 0 1 0", WELLS},
                {456, 44},
                {0, 50},
                {0, 0},
                {304, 94 / 1.125}},
               {"crops that never lie fallow",
                {"0 1 1 2 2", "-2", "0 0 1 0 1 0", WELLS, "1 0\n"},
                {456, 44},
                {0, 50},
                {0, 0},
                {304, 94 / 1.125}},
               {"crops that lie fallow",
                {"0 1 1 2 2", "-2", "0 0 1 0 1 0", WELLS, "1 1\n"},
                {456, 0},
                {0, 0},
                {0, 0},
                {304, 0}},
               {"the best acreage",
                {"0 1 1 2 2", "1 1 1", "0 0 1 0 1 0", WELLS, BENEFITS, "", 1000, 500, "0"},
                {456, 44},
                {0, 50},
                {0, 0},
                {304, 94 * 0.75 / 1.125}},
               {"an allotment of 0.015",
                {"0 1 1 2 2", "0", "0 0 1 0 1 1", WELLS, "", "0.015\n"},
                {300, 200},
                {100, 50},
                {56, 206},
                {304, 304}},
               {"an allotment of nothing, in a period without length",
                {"0 1 1 2 2", "0", "0 0 1 0 1 1", WELLS, "", "0\n", 1000, 500, "", "", MOMENT},
                {0, 0},
                {100, 50},
                {356, 406},
                {304, 304}},
               {"the older right below",
                {"0 2 2 1 1", "-1", "0 0 1 0 1 3 0.01", "0\n", "", "", 600, 0, "0"},
                {456, 144},
                {0, 0},
                {0, 0},
                {304, 128}},
               {"a call below the need",
                {"0 1 1 2 2", "-1", "0 0 1 0 1 2 0.01", "0\n", "", "1 200\n2 900\n", 600, 0, "0"},
                {200, 400},
                {0, 0},
                {0, 0},
                {200 / 1.125, 304}}};
  for (const auto& c : CASES) {
    FarmModel model(c.setting);
    model.run_well();
    const Budgets farms = model.budgets();
    for (std::size_t f = 0; f < 2; ++f) {
      const auto& budget = farms[f];
      const std::string name = c.name + std::string(", farm ") + std::to_string(f + 1);
      EXPECT_NEAR(budget.at("Q-rd-in"), c.canal[f], 0.02) << name;
      EXPECT_NEAR(budget.at("Q-wells-in"), c.wells[f], 0.02) << name;
      EXPECT_NEAR(budget.at("Q-ext-in"), c.bought[f], 0.02) << name;
      EXPECT_NEAR(budget.at("Q-ti-out"), c.transpired[f], 0.02) << name;
      EXPECT_NEAR(budget.at("Q-in-out"), 0, 1E-3) << name;
    }
    EXPECT_NEAR(model.discrepancy(), 0, 0.01) << c.name;
    EXPECT_NEAR(model.budget("FARM WELLS").out, c.wells[0] + c.wells[1], 0.02) << c.name;
  }
}

// An allotment of 0.015 gives each farm 300 in a period, which is 150 a day in a period of two
// days. The canal brings 500 a day. In the first period the multi-node well of farm 2 stands at its
// limit; in the last one it may give what it can and the farm needs. In between nobody irrigates.
TEST(Farms, LiveByTheRulesOfEachPeriod) {
  Setting setting;
  setting.streams = "0 0 1 0 1 1";
  setting.wells = "2\n1 2 2 7 1 100 0\n0 2 4 -8 2 900 900\n";
  setting.options = "AUX QMAXRESET";
  setting.period = "0.015\n";
  setting.periods = {"1 1 1 SS", "4 1 1 SS", "2 1 1 SS"};
  setting.idle_period = 2;
  FarmModel model(setting);
  model.package("MNW1", "1 50 0\nSKIN\n1\n1 2 4 0 -1 0.1 0 -1\n-1\n1\n1 2 4 0 -1 0.1 0 -90\n");
  model.run_well();
  const Budgets farms = model.budgets();
  EXPECT_NEAR(farms[0].at("Q-rd-in"), 150, 0.02);
  EXPECT_NEAR(farms[0].at("V-rd-in"), 300 + 2 * 150, 0.1);
  EXPECT_NEAR(farms[1].at("V-rd-in"), 200 + 2 * 150, 0.1);
  EXPECT_NEAR(farms[1].at("Q-wells-in"), 456 - 150, 0.02);
  const std::string budgets = model.read("FB_DETAILS.OUT");
  EXPECT_EQ(std::count(budgets.begin(), budgets.end(), '\n'), 1 + 2 * 2);
}

// The sun takes its part of a canal first, also in the reach where a farm takes water. A canal with
// a rule of its own keeps to it when farms leave water; with rights it brings what they allow.
TEST(Farms, TakeWhatTheirCanalsBring) {
  const char* const DEAR_FOR_FARM_1 = "1 100 0 10\n1 1 0 0 0 1E6 0 0 2\n2 1 0 0 0 0.5 0 0 2\n";
  Setting sunny, share, left, whole, pool, surplus;
  for (Setting* const setting : {&sunny, &share, &left, &whole, &pool, &surplus}) {
    setting->streams = "0 0 1 0 1 3 0.01";
    setting->more_outputs = "0";
  }
  sunny.streams = "0 0 1 0 1 0";
  sunny.more_outputs = {};
  sunny.canal = 200;
  sunny.sun = 20;
  sunny.wells = "2\n1 2 2 7 1 900\n1 2 4 8 2 900\n";
  share.shortage = "4 1 1";
  share.streams = "0 0 1 0 1 0";
  share.rule = -2;
  share.canal = 0.5;
  share.once = DEAR_FOR_FARM_1;
  left = share;
  left.rule = 0;
  left.canal = 700;
  whole.shortage = "-1";
  whole.rule = -1;
  whole.river = 600;
  whole.canal = 0;
  pool.shortage = "2 1 1";
  pool.more_outputs = "0 0";
  pool.once = "1 100 0 10\n1 1 0 0 0 0.5 0 0 2\n2 1 0 0 0 0.5 0 0 2\n";
  pool.periods.assign(2, "1 1 1 SS");
  surplus.shortage = "3 1 1";
  surplus.streams = "1 1 0 1 0 1 3 0.01";
  surplus.once = "1 100 0 10\n1 1 0 0 0 1 0 0 1E6\n2 1 0 0 0 1 0 0 1E6\n";
  surplus.period = "1 60 1 1\n2 0 1 0\n";
  surplus.wells = "2\n1 2 2 7 1 900\n1 2 4 8 2 900\n";
  surplus.river = 0;
  const struct {
    const char* name;
    const Setting& setting;
    double canal[2];
  } CASES[] = {{"a canal in the sun", sunny, {160, 0}},
               {"a share of the river", share, {0, 456}},
               {"what a neighbour leaves", left, {0, 456}},
               {"all or nothing", whole, {456, 144}},
               {"rights in a second period", pool, {456, 456}},
               {"a surplus in a dry canal", surplus, {0, 0}}};
  for (const auto& c : CASES) {
    FarmModel model(c.setting);
    model.run_well();
    const Budgets farms = model.budgets();
    for (std::size_t f = 0; f < 2; ++f) {
      EXPECT_NEAR(farms[f].at("Q-rd-in"), c.canal[f], 0.02) << c.name << ", farm " << f + 1;
      EXPECT_NEAR(farms[f].at("Q-ext-in"), 0, 0.02) << c.name << ", farm " << f + 1;
      EXPECT_NEAR(farms[f].at("Q-in-out"), 0, 1E-3) << c.name << ", farm " << f + 1;
    }
  }
}

// A canal of 100 a day gets 1000, which take their time, or the other way round. Its farm uses all
// that reaches it, also where the solver is content at once.
TEST(Farms, LiveOnWhatReachesThemInFloods) {
  for (const auto& [before, after] : {std::pair(100, 1000), std::pair(1000, 100)}) {
    Setting setting;
    setting.land = "0 0 0 1 1";
    setting.shortage = "-1";
    setting.streams = "0 0 1 0 1 0";
    setting.canal = before;
    setting.periods = {"1 1 1 SS", "0.05 2 1 TR"};
    FarmModel model(setting);
    model.write("model.LPF", "50 -888 0\n0\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 0\n");
    model.write("model.PCG", "50 30 1\n100 1E9 1 0 0 0 1\n");
    std::string streams = model.read("model.SFR");
    streams.replace(0, streams.find('\n'), "-10 2 0 0 86400 0.0001 0 0 0 1 4 1 0.0001");
    streams.replace(streams.find("-1 0 0"), 6, streams.substr(streams.find("2 0 0\n1 1 0 0")));
    const std::string canal = "2 1 0 1 0 ";
    streams.replace(streams.rfind(canal), canal.size() + std::to_string(before).size(),
                    canal + std::to_string(after));
    model.write("model.SFR", streams);
    model.run_well();
    const auto farm = model.budgets()[0];
    EXPECT_NEAR(farm.at("Q-in-out"), 0, 1E-3) << before;
    if (after > before) {
      EXPECT_NEAR(farm.at("Q-rd-in"), 456, 0.01);
    }
  }
}

// Both have their head gate in the third reach, which 300 - 3 x 20 reach in the sun. Farm 1 first
// gets 556 and returns what it doesn't need. Then it needs all that comes, whoever had it before.
TEST(Farms, ShareAHeadGate) {
  Setting setting;
  setting.shortage = "-1";
  setting.streams = "1 1 1 0 0 1 0";
  setting.canal = 300;
  setting.sun = 20;
  setting.once = "1 0 0 2 3\n2 0 0 2 3\n";
  setting.period = "1 556 1 1\n2 0 1 1\n";
  setting.later = "-1\nCONSTANT 0.02 0\nCONSTANT 0.001\n1 0 1 1\n2 0 1 1\n";
  setting.periods.assign(2, "1 1 1 SS");
  FarmModel model(setting);
  model.run_well();
  const Budgets farms = model.budgets();
  EXPECT_NEAR(farms[0].at("V-srd-out"), 100, 0.01);
  EXPECT_NEAR(farms[0].at("V-srd-in"), 240, 0.01);
  EXPECT_NEAR(farms[1].at("V-srd-in"), 240 + 100, 0.01);
  EXPECT_NEAR(farms[1].at("Q-srd-in"), 0, 0.01);
  EXPECT_NEAR(farms[1].at("V-in-out"), 0, 1E-3);
}

// What a canal loses raises the water table into the roots. Then its farm needs nothing, the canal
// closes, and the water table falls: without an end, unless the farm keeps to the less.
TEST(Farms, DoNotOpenAndCloseTheirCanalForEver) {
  Setting setting;
  setting.streams = "0 0 1 0 1 3 0.01";
  setting.more_outputs = "0";
  FarmModel model(setting);
  const auto replace = [&model](const char* file, const std::string& from, const char* to) {
    std::string text = model.read(file);
    model.write(file, text.replace(text.find(from), from.size(), to));
  };
  replace("model.ZOR", "CONSTANT 100\n", "CONSTANT 1.9\n");
  replace("model.ZOR", "CONSTANT 0.02 0\nCONSTANT 0.001", "CONSTANT 0.0005 0\nCONSTANT 0");
  replace("model.SFR", "0 1 99.4 4\n0 1 99 4\n", "2 1 1.8 4\n2 1 1.7 4\n");
  model.run_well();
  EXPECT_NEAR(model.budgets()[0].at("Q-in-out"), 0, 1E-3);
}

// With a crop of each kind farms ask for 171 / 0.75 + 171 / 0.5 = 570. Farm 2 pumps that and what
// the delivery doesn't give farm 1: a quarter from each of its wells. The first one lacks 260 - 200
// of that, and the last one, which is closed as its cell needs no water, all; the others take it
// over in proportion to what they could pump beyond their quarter.
TEST(Farms, WellsOfOneFarmSupplyAnother) {
  Setting setting;
  setting.shortage = "-1";
  setting.streams = "1 2 0 0 0 1 0";
  setting.wells = "4\n1 2 3 8 2 200 0\n1 2 4 8 2 600 0\n1 2 5 8 2 1200 1\n1 1 5 8 2 900 1\n";
  setting.period = "1 100 1 0 0 2 -2\n2 0 1 0 0 2 0\n";
  setting.options = "WELLFIELD AUX NOCIRNOQ";
  setting.crops = 2;
  FarmModel model(setting);
  model.run_well();
  const Budgets farms = model.budgets();
  EXPECT_NEAR(farms[0].at("Q-nrd-in"), 570, 0.01);
  EXPECT_NEAR(farms[1].at("Q-nrd-out"), 470, 0.01);
  EXPECT_NEAR(farms[1].at("Q-wells-in"), 570 + 470, 0.01);
  const double part = (260 - 200 + 260) / (600 + 1200 - 2 * 260.0);
  const std::vector<double> wells = model.flows("FARM WELLS");
  EXPECT_NEAR(wells[7], -200, 0.01);
  EXPECT_NEAR(wells[8], -260 - part * (600 - 260), 0.01);
  EXPECT_NEAR(wells[9], -260 - part * (1200 - 260), 0.01);
  EXPECT_EQ(wells[4], 0);
  EXPECT_NEAR(farms[0].at("Q-in-out"), 0, 1E-3);
  EXPECT_NEAR(farms[1].at("Q-in-out"), 0, 1E-3);
}

// It gives what it can pump once, though farm 1 draws on it at two ranks.
TEST(Farms, WellFieldsDeliverNoMoreThanTheyPump) {
  Setting setting;
  setting.shortage = "-1";
  setting.streams = "1 2 0 0 0 1 0";
  setting.wells = "1\n1 2 4 8 2 300\n";
  setting.period = "1 0 1 -2 0 2 -2\n2 0 1 0 0 2 0\n";
  setting.options = "WELLFIELD";
  FarmModel model(setting);
  model.run_well();
  const Budgets farms = model.budgets();
  EXPECT_NEAR(farms[0].at("Q-nrd-in"), 300, 0.01);
  EXPECT_NEAR(farms[1].at("Q-wells-in"), 300, 0.01);
  EXPECT_NEAR(farms[1].at("Q-in-out"), 0, 1E-3);
}

// Rain gives 80 of the 160 that a cell transpires. Each of the two then asks for 120, and lets 13
// run off into the river, of which the canal takes all; without its crop 36. So the farm is short
// with all crops, and has enough without them.
TEST(Farms, DoNotGiveUpLandForEver) {
  for (const bool is_optimal : {false, true}) {
    Setting setting;
    setting.land = "0 1 1 0 0";
    setting.shortage = is_optimal ? "1 1 1" : "-2";
    setting.streams = "0 0 1 1 1 0";
    setting.once =
        (is_optimal ? "1 100 0 10\n1 1 0 0 0 0.5 0 0 2\n2 1 0 0 0 0.5 0 0 2\n" : "1 1\n") +
        std::string("1 0 0 1 1\n2 0 0 1 1\n");
    setting.more_outputs = is_optimal ? "0" : "";
    setting.rain = 0.01;
    setting.river = 200;
    FarmModel model(setting);
    model.run_well();
    EXPECT_NEAR(model.budgets()[0].at("Q-rd-in"), is_optimal ? 240 * 272. / 286 : 0, 0.02);
    if (is_optimal) continue;
    EXPECT_EQ(model.supply(1), "240.0 0.0 226.0 14.0 0.0 0.0 0.0 0.0 0.0");
  }
}

// Wells of 600 supply the other farm first. Neither gives up land before it knows what it gets:
// farm 1 takes 50 from its own wells, where water is cheaper, and farm 2 irrigates with the rest.
TEST(Farms, ChooseTheirLandWhenWellFieldsDeliver) {
  Setting setting;
  setting.shortage = "3 1 1";
  setting.streams = "1 1 0 0 0 1 0";
  setting.wells = "2\n1 2 2 7 1 50\n1 2 4 8 2 600\n";
  setting.once = "1 100 0 10\n1 1 0 0 0 0.5 0 0 2\n2 1 0 0 0 0.5 0 0 2\n";
  setting.period = "1 0 1 -2\n2 0 1 0\n";
  setting.more_outputs = "0";
  setting.options = "WELLFIELD";
  FarmModel model(setting);
  model.run_well();
  const Budgets farms = model.budgets();
  EXPECT_NEAR(farms[0].at("Q-nrd-in"), 406, 0.01);
  EXPECT_NEAR(farms[1].at("Q-nrd-out"), 406, 0.01);
  EXPECT_NEAR(farms[1].at("Q-wells-in"), 600, 0.01);
  EXPECT_NEAR(farms[1].at("Q-ti-out"), 194 * 0.75 / 1.125, 0.01);
}

// The canal has 500. Farm 1 takes 456, of which 34.2 run off with 0.8 of its rain: they reach farm
// 2 an iteration later, which waters two fields alike with what there is.
TEST(Farms, ChooseTheirLandByAllTheWaterThatComes) {
  for (const char* const shortage : {"1 1 1", "2 1 1", "3 1 1", "4 1 1"}) {
    Setting setting;
    setting.shortage = shortage;
    setting.streams = "0 0 1 0 -1 0";
    setting.once = "1 100 0 10\n1 1 0 0 0 0.5 0 0 2\n2 1 0 0 0 0.5 0 0 2\n";
    setting.more_outputs = "1";
    FarmModel model(setting);
    model.run_well();
    EXPECT_NEAR(model.budgets()[1].at("Q-rd-in"), 79, 0.01) << shortage;
    EXPECT_THAT(model.read("ACR_OPT.OUT"), HasSubstr("1.000   1.000   0.173   0.173")) << shortage;
  }
}

// Streams run before the farms find their water, and again with what runs off: 35 reach farm 2. So
// it is also where the solver is content at once.
TEST(Farms, NeedAnIterationAfterTheStreams) {
  for (const double river : {1000., 0.}) {
    Setting setting;
    setting.streams = "0 0 1 0 -1 0";
    setting.river = river;
    FarmModel model(setting);
    model.write("model.PCG", "50 30 1\n100 1E9 1 0 0 0 1\n");
    model.run_well();
    const Budgets farms = model.budgets();
    EXPECT_NEAR(farms[0].at("Q-rd-in"), river > 0 ? 456 : 0, 0.02);
    EXPECT_NEAR(farms[1].at("Q-rd-in"), river > 0 ? 44 + 35 : 35, 0.02);
  }
}

// Of each field 0.3 x 57 of irrigation and 0.4 x 1 of rain run off, to one place in the river.
TEST(Farms, RunOffToOnePlace) {
  Setting setting;
  setting.streams = "0 0 1 1 1 0";
  setting.once = "CONSTANT 1 4 0 0\n";
  FarmModel model(setting);
  model.write("model.oc", "PERIOD 1 STEP 1\nSAVE BUDGET\n");
  model.write("model.PCG", "50 30 1\n100 1E9 1 0 0 0 1\n");
  model.run_well();
  const Budgets farms = model.budgets();
  EXPECT_NEAR(farms[0].at("Q-rd-in"), 456, 0.02);
  EXPECT_NEAR(farms[1].at("Q-rd-in"), 44, 0.02);
  EXPECT_NEAR(model.flows("STREAMFLOW OUT")[4], 1000 + 4 * 17.5, 0.02);
  for (const SavedRecord& record : model.saved_flows()) EXPECT_NE(record.text, "FARM WELLS");
}

// --- The water table ---

/// What a field of 100 by 100 gives the aquifer at a head. It uses 50 a day, of which 40 transpire,
/// over roots of 1.5; rain gives 10, of which 8 serve them and 1 evaporates. Ground water rises by
/// 0.5. Irrigation is 0.75 efficient, and losses percolate.
double recharge_at(double depth) {
  const double roots = depth <= 0     ? 0
                       : depth <= 1.5 ? 40 * depth / 1.5
                       : depth <= 2   ? 40 * (2 - depth) / 0.5
                                      : 0;
  const double rest = depth <= 1.5 ? 0 : 40 - roots, rain = std::min(rest, 8.0);
  const double irrigation = (rest - rain) * 1.125;
  const double sun = 9 * std::clamp(1 - depth / 0.5, 0.0, 1.0);
  return irrigation / 0.75 - irrigation + 10 - 1 - rain - roots - sun;
}

/// A head below the surface of a field, and what passes between them for each unit of difference.
struct Neighbour {
  double depth, conductance, fringe = 0.5;
};

/// How far the water table lies below a field, told in units of length and time, and found with
/// this part of each change of the heads.
double depth_beside(const Neighbour& neighbour, double length, double time, const char* units,
                    const char* damping) {
  const auto in_units = [&](double metres) {
    std::ostringstream text;
    text.precision(12);
    text << metres * length;
    return text.str();
  };
  ModelGrid grid;
  grid.columns = 2;
  grid.delr = grid.delc = 100 * length;
  grid.top = 0;
  grid.bottoms = {-100 * length};
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
  grid.heads = "CONSTANT " + in_units(-neighbour.depth);
  Model model(grid);
  model.write("model.dis", "1 1 2 1 " + std::string(units) + "\n0\nCONSTANT " + in_units(100) +
                               "\nCONSTANT " + in_units(100) + "\nCONSTANT 0\nCONSTANT " +
                               in_units(-100) + "\n1 1 1 SS\n");
  model.package("LPF", "0 -1E30 0\n0\n0\n1\n0\n0\nCONSTANT " +
                           in_units(neighbour.conductance / 100 / time) + "\nCONSTANT 1\n");
  model.package("PCG", "200 50 1\n1E-7 1E-7 1 1 0 0 " + std::string(damping) + "\n");
  model.package("ZOR",
                "1 1 1 1  1 2 2 1 0 1  0 0 0 2  0 0 0 0 0 0  0 0 0 0\nCONSTANT 0\n"
                "INTERNAL 1 (FREE) -1\n0 1\n1 0.75\nCONSTANT 1\n1 " +
                    in_units(neighbour.fringe) + "\nCONSTANT 1\n1 " + in_units(1.5) +
                    "\n1 0.8 0.1 0.1\n0\n1 " + in_units(0.005 / time) + " 0\nCONSTANT " +
                    in_units(0.001 / time) + "\n");
  model.run_well();
  return -model.heads()[1] / length;
}

// The balance has one root, found by bisection. Where little passes, the heads leap far at first.
TEST(Farms, WaterTableBalancesWhatCropsTakeAndLose) {
  const Neighbour NEIGHBOURS[] = {{-0.2, 100}, {0.1, 100}, {0.7, 100}, {1.4, 100}, {1.9, 100},
                                  {5, 100},    {0.1, 10},  {1, 10},    {2.5, 10},  {5, 2}};
  for (const Neighbour& neighbour : NEIGHBOURS) {
    double high = -1, low = 10;  // depths
    while (low - high > 1E-9) {
      const double depth = (low + high) / 2;
      (neighbour.conductance * (depth - neighbour.depth) + recharge_at(depth) > 0 ? low : high) =
          depth;
    }
    EXPECT_NEAR(depth_beside(neighbour, 1, 1, "4 2", "1"), low, 1E-5) << neighbour.depth;
    EXPECT_NEAR(depth_beside(neighbour, 1 / 0.3048, 86400, "1 1", "0.7"), low, 1E-5)
        << neighbour.depth;
  }
  // Without a fringe it rests at the last root.
  EXPECT_NEAR(depth_beside({1.4, 10, 0}, 1, 1, "4 2", "1"), 1.5, 0.002);
}

// Segment 1 is the only river, and the land along the canal is not crossed by it.
TEST(Farms, TellWhenTheirRunoffIsLost) {
  Setting setting;
  setting.streams = "0 0 0 0 1 0";
  FarmModel model(setting);
  model.run_well();
  const std::string warning = "NO STREAM TAKES WHAT RUNS OFF FARM 1: IT LEAVES THE MODEL";
  EXPECT_THAT(model.listing(), HasSubstr(warning));
  EXPECT_THAT(model.listing(), HasSubstr("THE SAME HOLDS FOR 1 FURTHER FARMS"));
  setting.streams = "0 0 0 0 -1 0";
  FarmModel with_canals(setting);
  with_canals.run_well();
  EXPECT_THAT(with_canals.listing(), Not(HasSubstr(warning)));
}

// Each farm uses 456. The rest shall go to a canal or into wells, which only the last case has.
TEST(Farms, TellWhenNothingTakesTheRestOfTheirDeliveries) {
  const struct {
    const char *canals, *wells;
    bool is_lost;
  } CASES[] = {{"0", "0\n", true}, {"1", "1\n1 2 4 8 2 50\n", false}};
  for (const auto& c : CASES) {
    Setting setting;
    setting.streams = "1 1 0 " + std::string(c.canals) + " 0 1 0";
    setting.wells = c.wells;
    setting.period = "1 500 1 1\n2 500 1 2\n";
    FarmModel model(setting);
    model.run_well();
    const auto warning = HasSubstr(
        " WARNING: FARM 1 HAS NO CANAL OR WELL FOR THE REST OF ITS DELIVERIES: THAT LEAVES THE "
        "MODEL\n THE SAME HOLDS FOR 1 FURTHER FARMS");
    if (c.is_lost)
      EXPECT_THAT(model.listing(), warning);
    else
      EXPECT_THAT(model.listing(), Not(warning));
  }
}

// Crops of 100 by 100 that only transpire, beside a fixed head. Heads follow from the balance by
// hand: rain seeps down while the roots reach ground water, and they take less the higher it
// stands.
TEST(Farms, WaterTableRestsWhereRangesMeet) {
  const struct {
    const char* name;
    const char* step;
    const char* storage;  ///< below the cell's top, which is the land surface
    double beside, conductance, start;
    const char *roots, *fringe, *use, *rain;
    double rests;
  } CASES[] = {// 25 x (.3 + h) is stored up to the top, and rain brings 10
               {"above its top", "60 1 1 TR", "0.15", -2, 1, -0.3, "0.5", "0.2", "0.001", "0.001",
                10 - 2 - 25 * 0.3},
               // Storage takes 29 for each unit of head, roots leave 30
               {"where roots leave as much as is stored", "1 1 1 TR", "0.0029", -0.45, 2, -0.5, "1",
                "0.2", "0.003", "0.0015", 15 - 2 * 0.45 - 29 * 0.5},
               // Uptake ends 0.2 below the last root, where the water table starts
               {"below the last root", "1 1 1 SS", "", -1.5, 100, -1.5, "1.5", "0.2", "0.004", "0",
                -1.5 - 40 / (100 + 40 / 0.2)}};
  for (const auto& c : CASES) {
    ModelGrid grid;
    grid.columns = 2;
    grid.delr = grid.delc = 100;
    grid.bottoms = {-100};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
    grid.heads =
        "INTERNAL 1 (FREE) -1\n" + std::to_string(c.beside) + " " + std::to_string(c.start);
    grid.periods = {c.step};
    Model model(grid);
    const bool stores = *c.storage != '\0';
    model.package("BCF6", "0 -888 0 1 1 0\n2\nCONSTANT 1\n" +
                              std::string(stores ? "CONSTANT 0\n" : "") + "CONSTANT " +
                              std::to_string(c.conductance) + "\n" +
                              (stores ? "CONSTANT " + std::string(c.storage) + "\n" : ""));
    model.package("PCG", "20 50 1\n1E-6 1E-6 1 1 0 0 1\n");
    model.package("ZOR", std::string("1 1 1 1  1 2 2 1 0 1  0 0 0 2  0 0 0 0 0 0  0 0 0 0\n") +
                             "CONSTANT 0\nINTERNAL 1 (FREE) -1\n0 1\n1 1\nCONSTANT 1\n1 " +
                             c.fringe + "\nCONSTANT 1\n1 " + c.roots + "\n1 1 0 0\n0\n1 " + c.use +
                             " 0\nCONSTANT " + c.rain + "\n");
    model.run_well();
    EXPECT_NEAR(model.heads()[1], c.rests, 1E-4) << c.name;
  }
}

// Peat above sand, with yields of 0.3 and 0.1. In a dry season the crop drinks up the peat and goes
// on in the sand: 0.004 a day at the last root, 1.5 deep, and nothing from 0.2 below it on. At a
// depth D it has taken 0.12 + 0.1 (D - 0.5) in 100 days: 3.4 - 2 D. Rain then fills the peat to
// 0.2.
TEST(Farms, DrinkBelowDrainedGround) {
  ModelGrid grid;
  grid.layers = 2;
  grid.delr = grid.delc = 100;
  grid.bottoms = {-0.5, -10};
  grid.heads = "CONSTANT -0.1";
  grid.periods = {"100 1 1 TR", "100 1 1 TR"};
  Model model(grid);
  model.package("LPF",
                "0 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1E-9\n"
                "CONSTANT 0.3\nCONSTANT 1\nCONSTANT 1\nCONSTANT 1E-9\nCONSTANT 0.1\n");
  model.package("PCG", "30 50 1\n1E-6 1E-4 1 1 0 0 1\n");
  const double depth = (3.4 - 0.07) / 2.1, rain = (0.1 * (depth - 0.5) + 0.3 * 0.3) / 100;
  model.package("ZOR",
                "1 1 1 1  1 2 2 1 0 1  0 0 0 2  0 0 0 0 0 0  0 0 0 0\nCONSTANT 0\n"
                "CONSTANT 1\n1 1\nCONSTANT 1\n1 0.2\nCONSTANT 1\n1 1.5\n1 1 0 0\n"
                "0\n1 0.004 0\nCONSTANT 0\n0\n1 0 0\nCONSTANT " +
                    std::to_string(rain) + "\n");
  model.run_well();
  const std::vector<SavedRecord> heads = model.saved_heads();
  EXPECT_NEAR(heads[0].values[0], -0.5, 1E-3);
  EXPECT_NEAR(heads[1].values[0], -depth, 1E-3);
  EXPECT_NEAR(heads[2].values[0], -0.2, 2E-3);
}

// In a steady step nothing but drains holds these fields. Of 80 that rain brings, its crop uses 50,
// so that 30 leave through the lower drain, at a conductance of 200. The water table must not leap
// between that, the upper drain and the roots, which end 0.5 deep.
TEST(Farms, RestBetweenTheirDrains) {
  ModelGrid grid;
  grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.bottoms = {-2};
  Model model(grid);
  model.package("LPF", "0 -888 0\n1\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\n");
  model.package("PCG", "10 50 1\n1E-6 1E-4 1 1 0 0 1\n");
  model.package("DRN", "4 0\n4\n1 1 1 -1.5 200\n1 1 1 0 5000\n1 1 2 -1.5 200\n1 1 2 0 5000\n");
  model.package("ZOR",
                "1 1 1 1  1 2 2 1 0 1  0 0 0 2  0 0 0 0 0 0  0 0 0 0\nCONSTANT 0\n"
                "CONSTANT 1\n1 1\nCONSTANT 1\n1 0.2\nCONSTANT 1\n1 0.5\n1 1 0 0\n"
                "0\n1 0.005 0\nCONSTANT 0.008\n");
  model.run_well();
  EXPECT_NEAR(model.heads()[0], -1.5 + 30 / 200., 1E-4);
}

// Fields of a farm that share too little water, as its well is closed. Each use 100, at an
// efficiency of 0.5 and without rain; the water table of the first one is free beside a fixed head.
// The roots draw all 100 at a depth of 1.5 and nothing at 2, so that at a depth D irrigation must
// bring N = 200 D - 300.
TEST(Farms, WaterTableRestsWhenWaterIsShort) {
  const struct {
    const char* name;
    double beside, conductance;  ///< depth of the fixed head, and what passes for each difference
    const char* others;          ///< heads below two other fields; at 0 they need nothing
    const char* supply;
    double rests;
  } CASES[] = {// N percolates, and 100 - N is drawn
               {"enough after all", 1.9, 10, "0 0", "150", (10 * 1.9 + 700) / (10 + 400)},
               {"a part is lost", 1.7, 50, "0 0", "90", 1.7 + (100 - 90) / 50.},
               {"all is used", 1.9, 50, "0 0", "80", (50 * 1.9 + 400) / (50 + 200)},
               // The field gets 200 - 5000 / N: each has a right to 100, and one leaves it
               {"shared with a dry field", 1.9, 100, "-5 0", "300", 1.2 + std::sqrt(0.34)}};
  for (const auto& c : CASES) {
    const std::string beside = std::to_string(-c.beside);
    ModelGrid grid;
    grid.columns = 5;
    grid.delr = grid.delc = 100;
    grid.bottoms = {-100};
    grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1 0 -1 -1"};
    grid.heads = "INTERNAL 1 (FREE) -1\n" + beside + " " + beside + " 0 " + c.others;
    Model model(grid);
    model.package("LPF", "0 -1E30 0\n0\n0\n1\n0\n0\nCONSTANT " +
                             std::to_string(c.conductance / 100) + "\nCONSTANT 1\n");
    model.package("PCG", "20 50 1\n1E-6 1E-6 1 1 0 0 1\n");
    model.package(
        "ZOR", std::string("1 1 1 1  1 2 2 1 0 1  0 0 -1 2  1 1 0 0 0 0 0  0 0 0 2 0\n") +
                   "CONSTANT 0\nINTERNAL 1 (FREE) -1\n0 1 0 1 1\n1 0.5\nCONSTANT 1\n" +
                   "1 0.5\nCONSTANT 1\n1 1.5\n1 1 0 0\n1\n1 1 3 7 1 50\n1 0.01 0\nCONSTANT 0\n1 " +
                   c.supply + " 1 0\n");
    model.run_well();
    EXPECT_THAT(model.listing(),
                HasSubstr("FARM WELLS IN DRY OR INACTIVE CELLS, WHICH GIVE AND TAKE NOTHING: 1. "
                          "THE FIRST: LAYER 1, ROW 1, COLUMN 3"));
    EXPECT_NEAR(-model.heads()[1], c.rests, 1E-4) << c.name;
  }
}

// --- Wells ---

// The multi-node well stands at its limit of 98: what both its nodes give, it gives to the farm.
TEST(Farms, LiveOnWhatTheirWellsCanGive) {
  for (const char* const shortage : {"0", "-1"}) {
    Setting setting;
    setting.shortage = shortage;
    setting.streams = "0 0 0 0 1 0";
    setting.wells = "2\n1 2 2 7 1 100\n0 2 4 -8 2 900\n";
    FarmModel model(setting);
    model.package("MNW1", "2 50 0\nSKIN\n2\n1 2 4 0 -1 0.1 0 -2\n1 2 5 0 -1 0.1 MN\n");
    model.run_well();
    const Budgets farms = model.budgets();
    const double given = model.budget("MNW").out;
    EXPECT_GT(given, 1);
    EXPECT_LT(given, 456);
    EXPECT_NEAR(farms[0].at("Q-wells-in"), 100, 0.01);
    EXPECT_NEAR(farms[1].at("Q-wells-in"), given, 0.01) << shortage;
    EXPECT_NEAR(farms[1].at("Q-in-out"), 0, 0.001 * given) << shortage;
    EXPECT_NEAR(model.budget("FARM WELLS").out, 100, 0.01);
  }
}

// A limit of 91 above heads of 85 and 87 shuts the well: the farm has to live without its water.
TEST(Farms, LiveWithoutAWellThatItsLimitHasShut) {
  ModelGrid grid;
  grid.layers = 2;
  grid.columns = 4;
  grid.delr = grid.delc = 150;
  grid.top = 100;
  grid.bottoms = {80, 60};
  grid.ibound.assign(2, "INTERNAL 1 (FREE) -1\n-1 1 1 1");
  grid.layer_heads = {"CONSTANT 85", "CONSTANT 87"};
  Model model(grid);
  model.package("LPF",
                "0 -888 0\n1 0\n2 2\n1 1\n0 0\n0 0\nCONSTANT 3\nCONSTANT .01\nCONSTANT 3\n"
                "CONSTANT .01\n");
  model.package("PCG", "100 30 1\n1E-4 1 1 2 0 1 1\n");
  model.package("MNW1", "2 0 0\nSKIN\n2\n1 1 3 0 -1 .2 0 91\n2 1 3 0 -1 .2 0 MN\n");
  model.package("ZOR",
                "2 1 1 1  1 2 2 1 1 1  0 0 0  2  0 0 0 0 0 0  1 0 1 2\nCONSTANT 100\n"
                "INTERNAL 1 (FREE) -1\n0 1 1 1\n1 .8\nCONSTANT 1\n1 1.5 SILT\nCONSTANT 1\n1 1\n"
                "1 .9 .1 .05\n1 .1 .2\n2\n0 1 3 -1 1 2000\n2 1 3 2 1 2000\n1 .004 0\nCONSTANT 0\n");
  model.run_well();
  EXPECT_NEAR(model.budget("MNW").out, model.budget("MNW").in, 0.01);
}

TEST(Farms, TellOfMultiNodeWellsInDryCells) {
  Setting setting;
  setting.wells = "1\n1 2 4 -8 2 50\n";
  setting.streams = "0 0 0 0 1 0";
  FarmModel model(setting);
  model.package("MNW1", "1 0 0\nSKIN\n1\n1 2 4 0 -1 0.1\n");
  model.write("model.LPF", "0 -888 0\n1\n0\n1\n0\n0\nCONSTANT 1\nCONSTANT 1\n");
  model.write("model.bas",
              "FREE\nINTERNAL 1 (FREE) -1\n-1 1 1 1 1\n1 1 1 1 1\n-999\nINTERNAL 1 (FREE) -1\n"
              "0 0 0 0 0\n0 0 0 -200 0\n");
  model.run_well();
  EXPECT_THAT(model.listing(),
              HasSubstr("FARM WELLS IN DRY OR INACTIVE CELLS, WHICH GIVE AND TAKE NOTHING: 1. "
                        "THE FIRST: LAYER 1, ROW 2, COLUMN 4"));
}

// One field is given up. Its well waters the other one.
TEST(Farms, KeepTheWellOnLandThatTheyGiveUp) {
  Setting setting;
  setting.land = "0 1 1 0 0";
  setting.shortage = "-2";
  setting.wells = "1\n1 2 2 7 1 90 1\n";
  setting.options = "AUX NOCIRNOQ";
  setting.crops = 2;
  setting.once = "1 1\n2 0\n";
  setting.streams = "0 0 0 0 1 0";
  FarmModel model(setting);
  model.run_well();
  EXPECT_NEAR(model.budgets()[0].at("Q-wells-in"), 90, 0.01);
  EXPECT_NEAR(model.budgets()[0].at("Q-ti-out"), 90 / 1.125, 0.01);
}

// As long as its farm lists it, the multi-node well pumps what that needs. Its own records say 10.
TEST(Farms, StopWellsThatTheyNoLongerList) {
  Setting setting;
  setting.wells = "1\n1 2 2 -7 1 900\n";
  setting.later = "0\nCONSTANT 0.02 0\nCONSTANT 0.001\n";
  setting.streams = "0 0 0 0 1 0";
  setting.periods.assign(2, "1 1 1 SS");
  FarmModel model(setting);
  model.package("MNW1", "1 50 0\nSKIN\n1\n1 2 2 -10 -1 0.1\n-1\n");
  model.run_well();
  EXPECT_NEAR(model.budgets()[0].at("V-wells-in"), 456, 0.01);
  EXPECT_NEAR(model.budget("MNW").out, 10, 0.01);
}

// Farm 2 uses 456 of 756. A multi-node well without a limit takes the rest.
TEST(Farms, PutWhatNobodyNeedsIntoTheirWells) {
  Setting setting;
  setting.streams = "1 1 0 0 0 1 0";
  setting.wells = "1\n1 2 4 -8 2 50\n";
  setting.period = "1 0 1 0\n2 756 1 2\n";
  FarmModel model(setting);
  model.package("MNW1", "1 50 0\nSKIN\n1\n1 2 4 0 -1 0.1\n");
  model.run_well();
  EXPECT_NEAR(model.budget("MNW").in, 300, 0.01);
}

// In the first iteration a multi-node well has no level yet. The lift still has a sound price, and
// land that pays with other water keeps its crops.
TEST(Farms, KnowTheLiftOfNewWells) {
  Setting setting;
  setting.shortage = "1 1 1";
  setting.streams = "1 1 0 0 0 1 0";
  setting.wells = "1\n0 2 4 -8 2 50\n";
  setting.once = "1 100 0 10\n1 1 0.01 0 0 0.5 0 0 2\n2 1 0.01 0 0 0.5 0 0 2\n";
  setting.period = "1 0 1 0\n2 100 1 0\n";
  setting.more_outputs = "0";
  FarmModel model(setting);
  model.package("MNW1", "1 50 0\nSKIN\n1\n1 2 4 0 -1 0.1 0 -50\n");
  model.run_well();
  const auto farm = model.budgets()[1];
  EXPECT_NEAR(farm.at("Q-nrd-in"), 100, 0.01);
  EXPECT_NEAR(farm.at("Q-wells-in"), 50, 0.01);
}

// --- Reports ---

// The canal has 500. Farm 1 takes 456, and 35 run off above farm 2. That has a well of 50, too, so
// that it lacks 456 - 79 - 50.
TEST(Farms, TellWhatTheyHadInTheEnd) {
  Setting setting;
  setting.shortage = "-2";
  setting.streams = "0 0 1 0 -1 0";
  setting.wells = "1\n1 2 4 8 2 50\n";
  setting.once = "1 0\n";
  FarmModel model(setting);
  model.run_well();
  EXPECT_EQ(model.supply(2), "456.0 0.0 79.0 377.0 129.0 0.0 79.0 50.0 50.0");

  setting.streams = "0 0 1 0 -1 3 0.01";
  setting.more_outputs = "1";
  setting.supply_report = -2;
  setting.rule = -2;  // half of the river
  setting.canal = 0.5;
  FarmModel with_rights(setting);
  with_rights.run_well();
  EXPECT_THAT(with_rights.listing(), HasSubstr("   327.0000                327.0000\n"));
  const std::string rights = with_rights.read("PRIOR.OUT"), solution = " |         SOLUTION";
  const std::size_t first = rights.find("  456.000" + solution);
  EXPECT_EQ(first + 9, rights.find(solution));
  EXPECT_EQ(rights.find("   79.000" + solution, first) + 9, rights.rfind(solution));
}

// Nothing at first. In the end 456 for each farm, less the 35 that run off the first one.
TEST(Farms, TellWhatTheRiverGivesTheirCanal) {
  Setting setting;
  setting.streams = "0 0 1 0 -1 3 0.01";
  setting.more_outputs = "1";
  setting.rule = -1;
  FarmModel model(setting);
  model.run_well();
  EXPECT_THAT(
      model.read("PRIOR.OUT"),
      testing::AllOf(HasSubstr(" |   1000.000   1000.000      0.000      0.000      0.000 |"),
                     HasSubstr(" |   1000.000    123.000      0.000    877.000    877.000 |")));
}

// Its canal water doesn't pay, and stays in the river.
TEST(Farms, TellOfWaterThatTheyLeave) {
  Setting setting;
  setting.land = "0 1 1 0 0";
  setting.shortage = "4 1 1";
  setting.streams = "0 0 1 0 1 0";
  setting.once = "1 100 0 10\n1 1 0 0 0 1E6 0 0 2\n2 1 0 0 0 0.5 0 0 2\n";
  setting.more_outputs = "0";
  FarmModel model(setting);
  model.run_well();
  EXPECT_EQ(model.supply(1), "456.0 0.0 456.0 0.0 0.0 0.0 0.0 0.0 0.0");
}

}  // namespace
