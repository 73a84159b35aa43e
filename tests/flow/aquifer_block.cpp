/*
 * Builds a small three-layer model with random but repeatable properties, writes them as program
 * input, and checks the water balance of its cells in two ways. The constructor draws the
 * properties, layer_properties or block_centered turns them into a flow package, and
 * expect_balance runs the model and hands the heads it saved to imbalance, which works out flows
 * and storage from them. Cells are numbered along rows, then row by row and layer by layer, so
 * neighbours lie 1, COLUMNS and PLANE apart. Since block_centered replaces the anisotropy, it has
 * to run before expect_balance.
 */
#include "flow/aquifer_block.hpp"

#include <algorithm>
#include <cmath>
#include <random>
#include <sstream>

namespace {

constexpr double DELR = 100, DELC = 80;
constexpr std::array<double, 3> TOP{0, -12, -22}, BOTTOM{-10, -22, -40};
constexpr std::array<double, 3> START{-3, -11, -19};
// The first period in grid() lasts 20, in three steps that grow by 1.5. So the first is 20 x 0.5 /
// (1.5^3 - 1) = 80 / 19, and the three add up to 380 / 19 = 20.
constexpr std::array<double, 4> STEP_LENGTHS{80 / 19.0, 120 / 19.0, 180 / 19.0, 0};  // 0: steady
constexpr std::array<double, 3> SPECIFIC_STORAGE{1e-4, 2e-4, 5e-5}, SPECIFIC_YIELD{0.2, 0.1, 0};

int layer_of(int cell) { return cell / AquiferBlock::PLANE; }
bool confined(int cell) { return layer_of(cell) == 2; }
bool specified(int cell) {
  const int column = cell % AquiferBlock::COLUMNS;
  return (layer_of(cell) == 0 && column == 0) ||
         (layer_of(cell) == 2 && column == AquiferBlock::COLUMNS - 1);
}
bool inactive(int cell) { return cell == 7; }

/// What enters each cell less what leaves it in the last time step, by the flows that were saved.
CellValues saved_imbalance(const Model& model) {
  // Specified heads make up for what their cells pass on, so the sum starts with them. Storage is
  // left out, which holds only because the last step is steady.
  CellValues sum = model.flows("CONSTANT HEAD");
  const auto pass = [&](const std::string& face, std::size_t distance) {
    const CellValues flows = model.flows(face);
    for (std::size_t n = 0; n < flows.size(); ++n) {
      sum[n] -= flows[n];
      if (n + distance < sum.size()) sum[n + distance] += flows[n];
    }
  };
  pass("FLOW RIGHT FACE", 1);
  pass("FLOW FRONT FACE", AquiferBlock::COLUMNS);
  pass("FLOW LOWER FACE", AquiferBlock::PLANE);
  return sum;
}

}  // namespace

std::string layer_input(const CellValues& values, int layer) {
  std::ostringstream text;
  // Nine digits give a float back unchanged, so the program gets the same numbers that the checks
  // use.
  text.precision(9);
  text << "INTERNAL 1 (FREE) -1";
  for (int i = 0; i < AquiferBlock::PLANE; ++i)
    text << (i % AquiferBlock::COLUMNS == 0 ? '\n' : ' ')
         << values.at(std::size_t(layer * AquiferBlock::PLANE + i));
  return text.str();
}

// Log-normal, hence always positive: with a spread of 1, a normal draw of 1 gives 2.72 times the
// median. The generator moves on with each draw, so the order of calls decides which values come
// out.
CellValues random_values(std::mt19937& random, int count, double median, double spread) {
  CellValues values;
  std::normal_distribution<double> normal;
  for (int i = 0; i < count; ++i)
    values.push_back(double(float(median * std::exp(spread * normal(random)))));
  return values;
}

double AquiferBlock::top(int cell) { return TOP.at(std::size_t(layer_of(cell))); }
double AquiferBlock::bottom(int cell) { return BOTTOM.at(std::size_t(layer_of(cell))); }

AquiferBlock::AquiferBlock() {
  std::mt19937 random(3);
  K_ = random_values(random, CELLS, 5, 1);
  anisotropy_ = random_values(random, CELLS, 1.5, 0.3);
  // The third layer has one ratio for all its cells, the 0.5 that layer_properties writes in its
  // header.
  std::fill_n(anisotropy_.end() - PLANE, PLANE, 0.5);
  K_vertical_ = random_values(random, CELLS, 0.5, 1);
  K_bed_ = random_values(random, PLANE, 4e-5, 0.5);
}

ModelGrid AquiferBlock::grid() {
  ModelGrid grid;
  grid.layers = LAYERS;
  grid.rows = ROWS;
  grid.columns = COLUMNS;
  grid.delr = DELR;
  grid.delc = DELC;
  grid.beds = "1 0 0";
  // The bed below the first layer counts as a layer of its own here: it reaches from -10 to -12,
  // the top of the second.
  grid.bottoms = {BOTTOM[0], TOP[1], BOTTOM[1], BOTTOM[2]};
  CellValues status(std::size_t(CELLS), 1);
  for (int n = 0; n < CELLS; ++n)
    if (inactive(n) || specified(n)) status[std::size_t(n)] = inactive(n) ? 0 : -1;
  for (int k = 0; k < LAYERS; ++k) grid.ibound.push_back(layer_input(status, k));
  for (const double head : START) grid.layer_heads.push_back("CONSTANT " + std::to_string(head));
  grid.periods = {"20 3 1.5 TR", "1 1 1 SS"};
  return grid;
}

std::string AquiferBlock::layer_properties(const std::string& options) const {
  const bool coefficients = options == "StorageCoefficient";
  std::ostringstream file;
  file << "50 -1E30 0 " << options << (top_at_start ? "\n1 1 -1\n3*" : "\n1 1 0\n3*")
       << int(average) << "\n0 -1 0.5\n0 1 0\n3*0\n";
  // Only the second layer gives its vertical conductivity as a ratio, to cover both forms of
  // input.
  CellValues ratio;
  for (std::size_t n = 0; n < K_.size(); ++n) ratio.push_back(K_[n] / K_vertical_[n]);
  for (int k = 0; k < LAYERS; ++k) {
    // A storage coefficient is specific storage times thickness, 1e-4 x 10 = 1e-3 in the first
    // layer.
    const double thickness = TOP.at(std::size_t(k)) - BOTTOM.at(std::size_t(k));
    file << layer_input(K_, k) << '\n';
    if (k < 2) file << layer_input(anisotropy_, k) << '\n';
    file << layer_input(k == 1 ? ratio : K_vertical_, k) << "\nCONSTANT "
         << SPECIFIC_STORAGE.at(std::size_t(k)) * (coefficients ? thickness : 1) << '\n';
    if (k < 2) file << "CONSTANT " << SPECIFIC_YIELD.at(std::size_t(k)) << '\n';
    if (k == 0) file << layer_input(K_bed_, 0) << '\n';
  }
  return file.str();
}

std::string AquiferBlock::block_centered() {
  const std::array<int, 3> types{1, 3, 0}, methods{0, 20, 30};
  const std::array<double, 3> anisotropy{2, 0.5, 1.5};
  std::ostringstream file;
  file << "50 -1E30 0 1 1 0\n";
  // The tens choose the average and the units the layer type: logarithmic gives 21, 23 and 20.
  for (const int type : types) file << methods.at(std::size_t(average)) + type << ' ';
  file << "\nINTERNAL 1 (FREE) 0\n";
  for (const double ratio : anisotropy) file << ratio << ' ';
  file << '\n';
  CellValues transmissivity, leakance;
  for (int n = 0; n < CELLS; ++n) {
    const double thickness = top(n) - bottom(n);
    // From here on the block computes with the ratios just written, not with those drawn by the
    // constructor.
    anisotropy_[std::size_t(n)] = anisotropy.at(std::size_t(layer_of(n)));
    transmissivity.push_back(K_[std::size_t(n)] * thickness);
    // Leakance is fixed in the input and knows nothing of the water table, so the balance fits
    // only if full_thickness is set.
    if (n + PLANE < CELLS)
      leakance.push_back(1 / resistance(n, thickness, top(n + PLANE) - bottom(n + PLANE)));
  }
  for (int k = 0; k < LAYERS; ++k) {
    const auto i = std::size_t(k);
    const double full = SPECIFIC_STORAGE.at(i) * (TOP.at(i) - BOTTOM.at(i));
    file << "CONSTANT " << (k == 0 ? SPECIFIC_YIELD[0] : full) << '\n'
         << layer_input(k == 2 ? transmissivity : K_, k) << '\n';
    if (k < 2) file << layer_input(leakance, k) << '\n';
    if (k == 1) file << "CONSTANT " << SPECIFIC_YIELD[1] << '\n';
  }
  return file.str();
}

Model AquiferBlock::model(const Packages& packages) {
  Model model(grid());
  for (const auto& [type, file] : packages) model.package(type, file);
  model.package("PCG", "200 100 1\n1E-6 1E-4 0.99 2 0 0 1\n");
  return model;
}

void AquiferBlock::expect_balance(const Packages& packages) const {
  Model model = AquiferBlock::model(packages);
  model.run_well();
  const std::vector<SavedRecord> layers = model.saved_heads();
  // One record for each layer and step, 4 x 3 = 12. The indices below rely on it.
  ASSERT_EQ(layers.size(), STEP_LENGTHS.size() * LAYERS);
  CellValues before;
  for (const double head : START) before.insert(before.end(), std::size_t(PLANE), head);
  for (std::size_t step = 0; step < STEP_LENGTHS.size(); ++step) {
    CellValues heads;
    for (std::size_t k = 0; k < LAYERS; ++k) {
      const auto& layer = layers[step * LAYERS + k].values;
      heads.insert(heads.end(), layer.begin(), layer.end());
    }
    EXPECT_THAT(imbalance(heads, before, STEP_LENGTHS.at(step)),
                testing::Each(testing::DoubleNear(0, 0.005)))
        << "in step " << step + 1 << "; flows between cells reach some tens";
    // Storage changes count from the end of the step before, and in the first step from START.
    before = heads;
  }
  EXPECT_THAT(saved_imbalance(model), testing::Each(testing::DoubleNear(0, 0.005)));
  EXPECT_NEAR(model.discrepancy(), 0, 0.01);
}

// With top_at_start the third layer conducts over -19 + 40 = 21 instead of 18. Its storage still
// follows from the true top.
double AquiferBlock::conducting_top(int cell) const {
  return top_at_start && confined(cell) ? START[2] : top(cell);
}

// A head of -3 in the first layer leaves 7 of 10 wet, and one of -11 in the second fills it. Heads
// have to stay above the bottom, or the thickness turns negative.
double AquiferBlock::saturated(int cell, double head) const {
  return (confined(cell) ? conducting_top(cell) : std::min(head, top(cell))) - bottom(cell);
}

// The head has no influence here; it is passed for classes that override this.
double AquiferBlock::conductivity(int cell, double, bool along_columns) const {
  const auto n = std::size_t(cell);
  return K_[n] * (along_columns ? anisotropy_[n] : 1);
}

/// Flow from a to b, which lie beside each other.
double AquiferBlock::horizontal(int a, int b, const CellValues& heads, bool along_columns) const {
  const double width = along_columns ? DELR : DELC, length = along_columns ? DELC : DELR;
  const double head_a = heads[std::size_t(a)], head_b = heads[std::size_t(b)];
  const double Ka = conductivity(a, head_a, along_columns),
               Kb = conductivity(b, head_b, along_columns);
  const double wet_a = saturated(a, head_a), wet_b = saturated(b, head_b);
  const double Ta = Ka * wet_a, Tb = Kb * wet_b;
  // Harmonic unless replaced below: 2 and 6 give 3. Both logarithmic means need neighbours that
  // differ, since equal ones give 0 / 0; the random conductivities provide that.
  double T = 2 / (1 / Ta + 1 / Tb);
  if (average == Average::logarithmic) T = (Ta - Tb) / (std::log(Ta) - std::log(Tb));
  if (average == Average::log_arithmetic) T = (Ka - Kb) / std::log(Ka / Kb) * (wet_a + wet_b) / 2;
  return T * width / length * (head_a - head_b);
}

// The bed outweighs the rest: at the medians it adds 2 / 4e-5 = 50000, and half a full first-layer
// cell 5 / 0.5 = 10. The upper cell must not be in the last layer.
double AquiferBlock::resistance(int upper, double above, double below) const {
  const auto i = std::size_t(upper);
  const double bed = layer_of(upper) == 0 ? (BOTTOM[0] - TOP[1]) / K_bed_[i] : 0;
  return above / 2 / K_vertical_[i] + bed + below / 2 / K_vertical_[i + PLANE];
}

double AquiferBlock::downward(int upper, int lower, const CellValues& heads) const {
  const double head = heads[std::size_t(upper)], next = heads[std::size_t(lower)];
  // The head below has dropped under the top of its cell, so water drips onto its water table.
  // With free_fall only the drop to that top drives the flow: from -3 to -15 it is 9, not 12.
  const bool falling = !confined(lower) && next < top(lower);
  const double above = full_thickness ? top(upper) - bottom(upper) : saturated(upper, head);
  const bool dripping = falling && !wet_lower_half && !full_thickness;
  const double below = dripping ? 0 : conducting_top(lower) - bottom(lower);
  return AREA / resistance(upper, above, below) *
         (head - (falling && free_fall ? top(lower) : next));
}

double AquiferBlock::stored(int cell, double head) const {
  const auto layer = std::size_t(layer_of(cell));
  // Counting from the top lets a head cross it within a step. From -11 to -13 the second layer
  // gives up 0.002 x 1 x 8000 = 16 and then 0.1 x 1 x 8000 = 800.
  const double full = SPECIFIC_STORAGE.at(layer) * (top(cell) - bottom(cell));
  return (head > top(cell) || confined(cell) ? full : SPECIFIC_YIELD.at(layer)) *
         (head - top(cell)) * AREA;
}

CellValues AquiferBlock::imbalance(const CellValues& heads, const CellValues& before,
                                   double step) const {
  CellValues sum(std::size_t(CELLS), 0.0);
  const auto pass = [&](int from, int to, double flow) {
    sum[std::size_t(from)] -= flow;
    sum[std::size_t(to)] += flow;
  };
  for (int n = 0; n < CELLS; ++n) {
    if (inactive(n)) continue;
    const int column = n % COLUMNS, row = n / COLUMNS % ROWS, right = n + 1, front = n + COLUMNS,
              lower = n + PLANE;
    if (column + 1 < COLUMNS && !inactive(right))
      pass(n, right, horizontal(n, right, heads, false));
    if (row + 1 < ROWS && !inactive(front)) pass(n, front, horizontal(n, front, heads, true));
    // The lower cell needs no check, because the only inactive cell lies in the first layer.
    if (lower < CELLS) pass(n, lower, downward(n, lower, heads));
    const auto i = std::size_t(n);
    // Water released from storage enters the cell. A step of 0 stands for steady flow, which has
    // no storage term to divide.
    if (step > 0) sum[i] += (stored(n, before[i]) - stored(n, heads[i])) / step;
  }
  // Specified heads take or supply whatever is missing, so their cells have no balance to check.
  for (int n = 0; n < CELLS; ++n)
    if (specified(n)) sum[std::size_t(n)] = 0;
  return sum;
}
