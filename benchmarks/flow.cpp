// One outer iteration of a transient water-table model in the flow package, for each of the three
// averages of LPF, against plain loops that do the same arithmetic cell by cell; and how much of it
// goes to the memory of what the water tables did in the iterations before.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "driver/gwf2bas7.hpp"
#include "files.hpp"
#include "flow/gwf2lpf7.hpp"
#include "timing.hpp"

namespace {

// Compares the flow package with plain loops, for one kind of average after another. For each,
// main writes a model's input files, has the package read them, roughens the heads and
// conductivities, and times both on that same state. The loops read the shared grid but keep their
// results in arrays of their own, so afterwards the two sets can be compared value by value. The
// files are closed before the next model reuses their names and units.
constexpr int COLUMNS = 600, ROWS = 500, LAYERS = 4;

/// Every layer is convertible. The second one is half empty, and one cell in fifty is inactive.
GRIDDATA& create_model(int LAYAVG) {
  const std::string average = std::to_string(LAYAVG);
  write_file("flow.nam", "LIST 7 flow.lst\nDIS 11 flow.dis\nBAS6 12 flow.bas\nLPF 13 flow.lpf\n");
  std::string bottoms, ibound, heads, properties;
  for (int k = 1; k <= LAYERS; ++k) {
    bottoms += "CONSTANT " + std::to_string(-10 * k) + "\n";
    ibound += "CONSTANT 1\n";
    heads += "CONSTANT -3\n";
    properties += "CONSTANT 1\nCONSTANT 10\nCONSTANT 1E-5\nCONSTANT 0.2\n";
  }
  write_file("flow.dis", std::to_string(LAYERS) + " " + std::to_string(ROWS) + " " +
                             std::to_string(COLUMNS) + " 1 4 2\n4*0\nCONSTANT 100\nCONSTANT 90\n" +
                             "CONSTANT 0\n" + bottoms + "10 1 1 TR\n");
  write_file("flow.bas", "FREE\n" + ibound + "-999\n" + heads);
  // The repeat counts, such as 4*1, are written out for four layers and have to change together
  // with LAYERS.
  write_file("flow.lpf", "0 -1E30 0\n4*1\n4*" + average + "\n4*1\n4*1\n4*0\n" + properties);
  open_file(OPENCLOSE_UNIT, "flow.nam", {FileForm::text, FileStatus::old, FileAction::read});
  GWF2BAS7AR(OPENCLOSE_UNIT, 1);
  GWF2LPF7AR(1);

  GRIDDATA& grid = current<GRIDDATA>();
  LPFDATA& lpf = current<LPFDATA>();
  std::mt19937 random(1);
  std::normal_distribution<float> normal;
  // The exponential keeps each conductivity above zero, as the logarithmic mean and the divisions
  // by it require.
  for (float& HK : lpf.HK) HK = std::exp(normal(random));
  for (int n = 0; n < grid.NCELLS; ++n) {
    grid.HPREV.data()[n] = -3 + double(normal(random)) / 2;
    grid.HNEW.data()[n] = grid.HPREV.data()[n] + 0.01;
    if (random() % 50 == 0) grid.IBOUND.data()[n] = 0;
  }
  // Layer 2 reaches from -10 to -20, so heads near -3 would fill it; now they lie near -13. HPREV
  // stays near -3, so the step crosses the layer's top and its storage takes both coefficients.
  for (double& head : grid.HNEW.slice(2)) head -= 10;
  current<BASDATA>().DELT = 10;
  return grid;
}

/// The conductances and cell equations of an iteration, told one cell and one term at a time.
class PlainLoops {
 public:
  PlainLoops(GRIDDATA& grid, const LPFDATA& lpf, double DELT) : g(grid), lpf_(lpf), DELT_(DELT) {}

  // Each pass needs the ones before it: the horizontal conductances use the thicknesses, and fall
  // uses the vertical conductances and corrects the right-hand sides that storage has just set.
  void run() {
    for (int k = 0; k < LAYERS; ++k) thickness(k);
    for (int k = 0; k < LAYERS; ++k) horizontal(k);
    for (int k = 0; k + 1 < LAYERS; ++k) vertical(k);
    for (int k = 0; k < LAYERS; ++k) storage(k);
    for (int k = 0; k < LAYERS; ++k) fall(k);
  }

 private:
  static constexpr int PLANE = COLUMNS * ROWS;

  // The logarithmic mean, (b - a) / ln(b / a): 1 and 2 give 1.44. Near a ratio of 1 this tends to
  // 0 / 0, so the arithmetic mean takes over there. Both values must be above zero.
  static float mean(float a, float b) {
    const float ratio = b / a;
    return ratio > 1.005F || ratio < 0.995F ? (b - a) / std::log(ratio) : 0.5F * (a + b);
  }
  // The conductance between two neighbours. A dry or inactive one has no thickness and gives 0
  // before any division. With conductivities 1 and 3, thicknesses of 7, and width and lengths of
  // 100, the harmonic mean gives 10.5 and the other two 12.7. The setting of layer 1 stands for
  // all layers, since create_model gives them the same.
  float average(float Ka, float ba, float Kb, float bb, float width, float La, float Lb) const {
    const float Ta = Ka * ba, Tb = Kb * bb;
    if (Ta == 0 || Tb == 0) return 0;
    switch (lpf_.LAYAVG(1)) {
      case 0:
        return 2 * Ta * Tb * width / (Ta * Lb + Tb * La);
      case 1:
        return 2 * width * mean(Ta, Tb) / (La + Lb);
      default:
        return width * mean(Ka, Kb) * (ba + bb) / (La + Lb);
    }
  }

  void thickness(int k) {
    for (int p = 0, n = k * PLANE; p < PLANE; ++p, ++n) {
      const float top = surface(k, p), bottom = surface(k + 1, p);
      const double level = std::min(g.HNEW.data()[n], double(top));
      b[n] = g.IBOUND.data()[n] == 0 ? 0 : float(level - double(bottom));
    }
  }
  void horizontal(int k) {
    const float *DELR = g.DELR.data(), *DELC = g.DELC.data(), *HK = lpf_.HK.data();
    for (int r = 0, n = k * PLANE; r < ROWS; ++r)
      for (int c = 0; c < COLUMNS; ++c, ++n) {
        // In the last column, n + 1 would be the first cell of the next row, so there is no
        // conductance.
        CONDROW[n] = c + 1 == COLUMNS
                         ? 0
                         : average(HK[n], b[n], HK[n + 1], b[n + 1], DELC[r], DELR[c], DELR[c + 1]);
        CONDCOL[n] = r + 1 == ROWS ? 0
                                   : average(HK[n], b[n], HK[n + COLUMNS], b[n + COLUMNS], DELR[c],
                                             DELC[r], DELC[r + 1]);
      }
  }
  // Adds the resistances from the middle of the water in the upper cell to the middle of the lower
  // one. A lower cell with its head below its top adds none. With a head of -2.99 over a bottom of
  // -10 and a vertical conductivity of 0.1, the upper half gives 35.05; an area of 9000 over that
  // is about 257.
  void vertical(int k) {
    for (int p = 0, n = k * PLANE; p < PLANE; ++p, ++n) {
      const int m = n + PLANE;
      const float Ka = lpf_.HK.data()[n] / lpf_.VKA.data()[n];
      const float Kb = lpf_.HK.data()[m] / lpf_.VKA.data()[m];
      CONDVERT[n] = 0;
      if (g.IBOUND.data()[n] == 0 || g.IBOUND.data()[m] == 0 || !(Ka > 0) || !(Kb > 0)) continue;
      const double level = std::min(g.HNEW.data()[n], double(surface(k, p)));
      const double top = double(surface(k + 1, p)), bottom = double(surface(k + 2, p));
      const auto upper = float((level - top) * 0.5 / double(Ka));
      const auto lower = float((g.HNEW.data()[m] < top ? 0 : top - bottom) * 0.5 / double(Kb));
      CONDVERT[n] = g.DELR.data()[p % COLUMNS] * g.DELC.data()[p / COLUMNS] / (upper + lower);
    }
  }
  // Splits the change of head at the cell's top: the part from HPREV to the top takes the old
  // head's coefficient, the part from the top to HNEW the new one's. From -3 to -12.99 past a top
  // of -10, that is 7 at full and 2.99 at part. With both heads on one side the top cancels out.
  void storage(int k) {
    for (int p = 0, n = k * PLANE; p < PLANE; ++p, ++n) {
      CELLDIAG[n] = CELLRHS[n] = 0;
      if (g.IBOUND.data()[n] <= 0) continue;
      const double top = double(surface(k, p)), HPREV = g.HPREV.data()[n];
      const double full = double(lpf_.PRIMSTOR.data()[n]) * (1 / DELT_);
      const double part = double(lpf_.SECSTOR.data()[n]) * (1 / DELT_);
      const double now = g.HNEW.data()[n] > top ? full : part;
      CELLDIAG[n] -= now;
      CELLRHS[n] = CELLRHS[n] - (HPREV > top ? full : part) * (HPREV - top) - now * top;
    }
  }
  // Water falling into a cell whose head is below its top is driven by the top, not by that head.
  // The difference, 2.99 for a head of -12.99 under a top of -10, times the conductance is added
  // for the lower cell and taken from the upper one.
  void fall(int k) {
    for (int p = 0, n = k * PLANE; p < PLANE; ++p, ++n) {
      if (g.IBOUND.data()[n] <= 0) continue;
      const auto below_top = [&](int layer, int cell) {
        return std::max(double(surface(layer, p)) - g.HNEW.data()[cell], 0.0);
      };
      if (k > 0) CELLRHS[n] += double(CONDVERT[n - PLANE]) * below_top(k, n);
      if (k + 1 < LAYERS) CELLRHS[n] -= double(CONDVERT[n]) * below_top(k + 1, n + PLANE);
    }
  }
  // Surface 0 is the top of the model, so surface k is the top of layer k, counted from 0, and k +
  // 1 its bottom.
  float surface(int k, int p) const { return g.BOTELEV.data()[k * PLANE + p]; }

  GRIDDATA& g;
  const LPFDATA& lpf_;
  double DELT_;

 public:
  // The conductances start as copies of b, so b has to be declared first.
  std::vector<float> b = std::vector<float>(LAYERS * PLANE), CONDROW = b, CONDCOL = b, CONDVERT = b;
  std::vector<double> CELLDIAG = std::vector<double>(LAYERS * PLANE), CELLRHS = CELLDIAG;
};

// Differences are relative to the plain value. The floor of 1e-20 prevents a division by zero, and
// makes a value stand out where the plain one is 0.
template <class T>
double largest_difference(const std::vector<T>& plain, const Array3<T>& cells) {
  double largest = 0;
  for (std::size_t n = 0; n < plain.size(); ++n)
    largest = std::max(largest, std::abs(double(plain[n] - cells.data()[n])) /
                                    std::max(std::abs(double(plain[n])), 1e-20));
  return largest;
}

}  // namespace

int main() {
  const OwnFolder folder;
  constexpr const char* AVERAGES[] = {"harmonic", "logarithmic", "log-arithmetic"};
  std::printf("%d x %d x %d cells\n", COLUMNS, ROWS, LAYERS);
  for (int LAYAVG = 0; LAYAVG < 3; ++LAYAVG) {
    GRIDDATA& grid = create_model(LAYAVG);
    set_water_levels({1, 1, 1}, 1);
    PlainLoops plain(grid, current<LPFDATA>(), double(current<BASDATA>().DELT));
    const double plain_time = shortest_run([&] { plain.run(); }, 20);
    const double time = shortest_run(
        [] {
          GWF2BAS7FORM(1);
          GWF2LPF7FORM(3, 1, 1, 1);
        },
        20);
    std::printf("%-15s %5.1f ms   plain loops %5.1f ms   ratio %.2f   largest difference %.0e\n",
                AVERAGES[LAYAVG], 1e3 * time, 1e3 * plain_time, time / plain_time,
                std::max({largest_difference(plain.CONDROW, grid.CONDROW),
                          largest_difference(plain.CONDCOL, grid.CONDCOL),
                          largest_difference(plain.CONDVERT, grid.CONDVERT),
                          largest_difference(plain.CELLDIAG, grid.CELLDIAG),
                          largest_difference(plain.CELLRHS, grid.CELLRHS)}));
    const double levels = shortest_run([] { set_water_levels({3, 1, 1}, 1); }, 20);
    std::printf("  levels follow the heads in %.2f ms: %.1f %%\n", 1e3 * levels,
                100 * levels / time);
    close_files();
  }
}
