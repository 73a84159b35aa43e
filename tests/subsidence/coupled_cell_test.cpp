// One cell with interbeds between a specified head and a well, in decline and recovery, against a
// solution of the same balance that shares nothing with the program: each bed tells what it gives
// up at a head, and bisection finds the head at which all flows agree.

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "subsidence/interbed_models.hpp"

namespace {

constexpr double AREA = 1e4, CONDUCTANCE = 10, DELT = 30, START = 1500, TOP = 1400, BOTTOM = 1390;
constexpr double AQUIFER_STORAGE = 1e-6 * 10 * AREA;
const std::vector<double> WELL{-60, -60, 0, 30, -100, -100};  // a period each

struct Bed {
  virtual ~Bed() = default;
  /// Water given up when the time step ends at this head.
  virtual double released(double head) = 0;
  virtual void end_step(double head) = 0;
};

struct PromptBed : Bed {
  double elastic, virgin, lowest, before = START;
  PromptBed(double e, double v, double l)
      : elastic(e * AREA), virgin(v * AREA), lowest(std::min(l, START)) {}
  double released(double head) override {
    if (head >= lowest) return elastic * (before - head);
    return elastic * (before - lowest) + virgin * (lowest - head);
  }
  void end_step(double head) override {
    before = head;
    lowest = std::min(lowest, head);
  }
};

/// The nodes relax one after another until none moves.
struct ThickBed : Bed {
  static constexpr int NODES = 5;
  double conductance, elastic, virgin, beds;
  std::vector<double> head = std::vector<double>(NODES, START), before = head, lowest = head;
  ThickBed(double K, double e, double v, double thickness, double number) : beds(number) {
    const double spacing = thickness / 2 / (NODES - 0.5);
    conductance = K / spacing * DELT;
    elastic = e * spacing;
    virgin = v * spacing;
  }
  double released(double outside) override {
    for (double moved = 1; moved > 1e-12;) {
      moved = 0;
      for (std::size_t k = 0; k < NODES; ++k) {
        const double share = k + 1 == NODES ? 0.5 : 1,
                     outer = k == 0 ? 2 * conductance : conductance;
        const double inner = k + 1 == NODES ? 0 : conductance;
        const double inflow =
            outer * (k == 0 ? outside : head[k - 1]) + inner * (k + 1 == NODES ? 0 : head[k + 1]);
        const double e = share * elastic, v = share * virgin;
        double now = (inflow + e * before[k]) / (outer + inner + e);
        if (now < lowest[k])
          now = (inflow + e * (before[k] - lowest[k]) + v * lowest[k]) / (outer + inner + v);
        moved = std::max(moved, std::fabs(now - head[k]));
        head[k] = now;
      }
    }
    return 2 * beds * AREA * 2 * conductance * (head[0] - outside);
  }
  void end_step(double outside) override {
    released(outside);
    before = head;
    for (std::size_t k = 0; k < NODES; ++k) lowest[k] = std::min(lowest[k], head[k]);
  }
};

/// Under 300 m of water's weight on the layer's top, and a full layer of specific gravity 2.
struct LoadedBed : Bed {
  double before = stress(START), recompression, compression, greatest;
  static double stress(double head) { return 300 + 2 * (TOP - BOTTOM) - (head - BOTTOM); }
  LoadedBed(double r, double c, double offset)
      : recompression(r), compression(c), greatest(before + offset) {}
  double released(double head) override {
    const double grains = 4 / (1 + 0.5), centre = before - (TOP - BOTTOM) / 2 * (2 - 1);
    const double now = stress(head), elastic = std::min(now, greatest) - before;
    return 0.4342942 * AREA * grains / centre *
           (recompression * elastic + compression * std::max(now - greatest, 0.0));
  }
  void end_step(double head) override {
    before = stress(head);
    greatest = std::max(greatest, before);
  }
};

using Beds = std::vector<std::shared_ptr<Bed>>;

double head_of_step(const Beds& beds, double before, double well) {
  double low = START - 100, high = START + 100;
  for (int i = 0; i < 60; ++i) {
    const double head = (low + high) / 2;
    double volume =
        (CONDUCTANCE * (START - head) + well) * DELT + AQUIFER_STORAGE * (before - head);
    for (const auto& bed : beds) volume += bed->released(head);
    (volume > 0 ? low : high) = head;
  }
  return low;
}

/// The package's beds, and the terms that report them with the beds that each one covers.
struct Case {
  std::string type, input;
  std::function<Beds()> beds;
  std::vector<std::pair<std::string, std::vector<std::size_t>>> terms;
};

const std::string ZEROS = "CONSTANT 0\nCONSTANT 0\n";
const std::vector<Case> CASES{
    {"IBS",
     "        50         0\n 1\nCONSTANT 1498\nCONSTANT 1E-4\nCONSTANT 2E-2\nCONSTANT 0\n",
     [] { return Beds{std::make_shared<PromptBed>(1e-4, 2e-2, 1498)}; },
     {{"INTERBED STORAGE", {0}}}},
    {"SUB",
     "50 0 2 1 1 5\n1 1\n1\nCONSTANT 3\nCONSTANT 1498\nCONSTANT 1E-4\nCONSTANT 1E-2\n" + ZEROS +
         "CONSTANT 1600\nCONSTANT 2E-4\nCONSTANT 5E-3\n" + ZEROS +
         "1E-4 1E-5 1E-3\nCONSTANT 1500\nCONSTANT 1500\n" + ZEROS + "CONSTANT 5\nCONSTANT 1\n",
     [] {
       return Beds{std::make_shared<PromptBed>(1e-4, 1e-2, 1498),
                   std::make_shared<PromptBed>(2e-4, 5e-3, 1600),
                   std::make_shared<ThickBed>(1e-4, 1e-5, 1e-3, 5, 3)};
     },
     {{"INST. IB STORAGE", {0, 1}}, {"DELAY IB STORAGE", {2}}}},
    {"SWT",
     "50 0 1 0 1 1 0\n1\n0\nCONSTANT 300\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 4\nCONSTANT 0.01\n"
     "CONSTANT 0.3\nCONSTANT 0.5\nCONSTANT 0\nCONSTANT 2\n",
     [] { return Beds{std::make_shared<LoadedBed>(0.01, 0.3, 2)}; },
     {{"INTERBED STORAGE", {0}}}}};

Model cell_with_beds(const Case& c, bool starts_steady) {
  ModelGrid grid;
  grid.columns = 2;
  grid.delr = grid.delc = 100;
  grid.ibound = {"INTERNAL 1 (FREE) -1\n-1 1"};
  grid.top = TOP;
  grid.bottoms = {BOTTOM};
  grid.heads = "CONSTANT 1500";
  grid.periods.assign(WELL.size(), "30 1 1 TR");
  std::string wells = "1 0\n";
  if (starts_steady) {
    grid.periods.insert(grid.periods.begin(), "1 1 1 SS");
    wells += "0\n";
  }
  for (const double rate : WELL) wells += "1\n1 1 2 " + std::to_string(rate) + "\n";
  Model model(grid);
  model.package("LPF", flow_properties(1, 0, 1, 1e-6));
  model.package("WEL", wells);
  model.package(c.type, c.input);
  model.package("PCG", "99 30 1\n1e-8 1e-7 1 0 0 0 1\n");
  return model;
}

TEST(Interbeds, ShareTheWaterOfTheirCell) {
  for (const Case& c : CASES)
    for (const bool starts_steady : {false, true}) {
      SCOPED_TRACE(c.type + (starts_steady ? " after a steady period" : ""));
      Model model = cell_with_beds(c, starts_steady);
      model.run_well();
      EXPECT_NEAR(model.discrepancy(), 0, 0.01);
      std::vector<SavedRecord> heads = saved(model, "HEAD"), flows = model.saved_flows();
      const Beds beds = c.beds();
      double before = START;
      for (std::size_t step = 0; step < WELL.size(); ++step) {
        const double head = head_of_step(beds, before, WELL[step]);
        const std::size_t record = step + (starts_steady ? 1 : 0);
        EXPECT_NEAR(heads.at(record).values[1], head, 2e-4) << "step " << step + 1;
        for (const auto& [term, members] : c.terms) {
          double expected = 0;
          for (const std::size_t i : members) expected += beds[i]->released(head) / DELT;
          const auto flow = std::find_if(flows.begin(), flows.end(), [&](const SavedRecord& f) {
            return f.text == term && f.period == int(record) + 1;
          });
          ASSERT_NE(flow, flows.end());
          EXPECT_NEAR(flow->values[1], expected, 2e-4) << term << " in step " << step + 1;
        }
        for (const auto& bed : beds) bed->end_step(head);
        before = head;
      }
    }
}

// A well takes 0.005 m3/d from beds that stand at their lowest head. Were they elastic, the head
// would fall by less than the closure criterion each day, and nobody would look again: least of all
// while other wells of the region take 1E8 times as much. With SWT the falling water table takes
// 0.3 of its fall from the load.
TEST(Interbeds, AreNotElasticInASlowDecline) {
  const struct {
    std::string type, input;
    double storage;  ///< of a unit of area
  } BEDS[] = {
      {"SUB", "0 0 1\n1\nCONSTANT 0\nCONSTANT 1E-4\nCONSTANT 1E-2\n" + ZEROS, 1e-2},
      {"SUB",
       "0 0 0 1 1 10\n1\nCONSTANT 2\n1E-1 1E-5 1E-3\n" + ZEROS + ZEROS + "CONSTANT 5\nCONSTANT 1\n",
       2 * 5 * 1e-3},
      {"SWT",
       "0 0 1 0 0 1\n1\n0\nCONSTANT 100\nCONSTANT 1.7\nCONSTANT 2\nCONSTANT 5\nCONSTANT 0.01\n"
       "CONSTANT 0.3\nCONSTANT 0.5\n" +
           ZEROS,
       (1 - 0.3) * 0.3 * 0.4342942 * 5 / 1.5 / (100 + 10 - 5)}};
  const std::vector<std::pair<std::string, std::string>> solvers{
      {"PCG", "50 30 1\n1e-2 1 1 0 0 0 1\n"},
      {"SIP", "100 5\n1 1e-2 1 0 1\n"},
      {"DE4", "1 0 0 0\n1 0 1 1e-2 1\n"}};  // one call for each time step
  for (const auto& beds : BEDS)
    for (const auto& [solver, settings] : solvers) {
      ModelGrid grid;
      grid.columns = 5;
      grid.delr = grid.delc = 100;
      grid.bottoms = {-10};
      grid.ibound = {"INTERNAL 1 (FREE) -1\n1 1 0 1 -1"};
      grid.periods = {"365 365 1 TR"};
      Model model(grid);
      model.package("LPF", flow_properties(1, 0, 5e4, 1e-6));
      model.package("WEL", "2 0\n2\n1 1 2 -0.005\n1 1 4 -5e5\n");
      model.package(beds.type, beds.input);
      model.package(solver, settings);
      model.run_well();
      const double storage = 2 * AREA * (beds.storage + 1e-5);
      EXPECT_NEAR(model.heads()[0], -0.005 * 365 / storage, 1e-4) << beds.input << solver;
    }
}

// Each call of the solver leaves a little of the heads' change to the next one, however long they
// have rested: that alone is no reason to go on, or to fail. The heads are those of a steady
// aquifer.
TEST(Interbeds, RestWithSingleCallsOfTheSolver) {
  constexpr int N = 12;
  std::string ibound = "INTERNAL 1 (FREE) -1\n", K = ibound;
  for (int cell = 0; cell < N * N; ++cell) {
    const std::string end = cell % N == N - 1 ? "\n" : " ";
    ibound += (cell % N == 0 ? "-1" : "1") + end;
    K += std::to_string(2 * std::exp(3 * std::sin(3 * cell * cell))) + end;
  }
  std::vector<std::vector<double>> heads;
  for (const std::string period : {"20000 1 1 SS", "20000 10 1 TR"}) {
    ModelGrid grid;
    grid.rows = grid.columns = N;
    grid.delr = grid.delc = 150;
    grid.bottoms = {-40};
    grid.ibound = {ibound};
    grid.heads = "CONSTANT 20";
    grid.periods = {period};
    Model model(grid);
    model.package("LPF", "0 -888 0\n0\n0\n1\n0\n0\n" + K + "CONSTANT 1\n" +
                             (heads.empty() ? "" : "CONSTANT 1E-5\n"));
    model.package("WEL", "1 0\n1\n1 6 6 -100\n");
    if (!heads.empty())
      model.package("SUB", "0 0 1\n1\nCONSTANT 20\nCONSTANT 1E-4\nCONSTANT 2E-3\n" + ZEROS);
    model.package("PCG", "1 300 1\n1E-3 0.1 1 2 1 1 1\n");
    model.run_well();
    heads.push_back(model.heads());
  }
  for (std::size_t cell = 0; cell < heads[0].size(); ++cell)
    EXPECT_NEAR(heads[1][cell], heads[0][cell], 0.01);
}

}  // namespace
