// Units that lie across the layers, against sums made in another way: the column is cut at every
// top and bottom, and each piece counts with the units that its middle lies in.

#include <algorithm>
#include <cmath>
#include <functional>
#include <sstream>

#include "flow/aquifer_block.hpp"

namespace {

// Draws units with random tops, thicknesses and multipliers, writes them as package input, and
// works out what the cells conduct, resist and store from the same numbers. UnitBlock hands both
// sides to AquiferBlock: the input goes through packages() to expect_balance, the expected values
// through three overrides that all rest on sum(). A change to a unit's properties therefore has to
// reach the written file and the sums alike.
struct Unit {
  CellValues top, thickness, factor;  ///< of each column; the factor multiplies the conductivity
  double HK, HANI, VK, SS, SY;
  // A thickness below 0 counts as 0: top and bottom coincide, and no middle in sum() can lie
  // between them.
  double bottom(std::size_t column) const { return top[column] - std::max(thickness[column], 0.0); }
};

/// Rock everywhere, a clay, and two units that begin, end, overlap and pinch out where they like.
class UnitBlock : public AquiferBlock {
 public:
  UnitBlock() {
    // The fixed seed repeats the same units in every run. All draws come from this one generator,
    // so another order or an added unit changes those that follow.
    std::mt19937 random(5);
    std::uniform_real_distribution<double> share;
    const auto from = [&](double low, double high) {
      return double(float(low + share(random) * (high - low)));
    };
    // One in four is absent: interpolation gives it a thickness below 0.
    const auto add = [&](double top, double lowest_top, double thinnest, double thickest,
                         Unit unit) {
      for (int i = 0; i < PLANE; ++i) {
        unit.top.push_back(from(lowest_top, top));
        unit.thickness.push_back(from(thinnest, thickest));
      }
      unit.factor = random_values(random, PLANE, 1, 0.5);
      units_.push_back(unit);
    };
    add(2, -9, -4, 12, {{}, {}, {}, 8, 1.5, 0.8, 2e-5, 0.25});
    add(-8, -10, 2, 5, {{}, {}, {}, 0.02, 1, 2e-4, 1e-4, 0.05});
    add(-16, -25, -5, 15, {{}, {}, {}, 30, 0.7, 5, 1e-5, 0.15});
    // Equal limits leave nothing to chance: this unit reaches from 1 down to -44 in every column.
    add(1, 1, 45, 45, {{}, {}, {}, 0.5, 1, 0.05, 3e-6, 0.05});
  }

  Packages packages() const {
    std::ostringstream multipliers, file;
    multipliers << units_.size() << '\n';
    // 4 units and 24 parameters, 6 for each unit; both counts must follow any change below.
    file << "50 -1E30 4 24 0 0\n1 1 0\n0 0 0\n";
    for (std::size_t u = 0; u < units_.size(); ++u) {
      multipliers << "M" << u << '\n' << layer_input(units_[u].factor, 0) << '\n';
      file << "Unit" << u << '\n'
           << layer_input(units_[u].top, 0) << '\n'
           << layer_input(units_[u].thickness, 0) << '\n';
    }
    // The vertical conductivity of the first two units is given, that of the others by a ratio.
    file << "unit0 0 0\nunit1 0 0\nunit2 0 -1\nunit3 0 -1\n";
    for (std::size_t u = 0; u < units_.size(); ++u) {
      const Unit& unit = units_[u];
      const auto parameter = [&](const std::string& type, double value, bool varies = false,
                                 const char* name = "") {
        // The first unit gives "HKA0 HK 2 1" and "UNIT0 M0 ALL", and HKB0 brings the other 6 of
        // its 8.
        file << type << name << u << ' ' << type << ' ' << value << " 1\nUNIT" << u << ' '
             << (varies ? "M" + std::to_string(u) : "NONE") << " ALL\n";
      };
      parameter("HK", 0.25 * unit.HK, true, "A");  // they add up
      parameter("HK", 0.75 * unit.HK, true, "B");
      parameter("HANI", unit.HANI);
      // This choice must agree with the unit records above. A ratio needs no multiplier, because
      // HK already carries it: 30 / 5 = 6 makes VK 5 times the factor in the third unit.
      if (u < 2)
        parameter("VK", unit.VK, true);
      else
        parameter("VANI", unit.HK / unit.VK);
      parameter("SS", unit.SS);
      parameter("SY", unit.SY);
    }

    return {{"MULT", multipliers.str()}, {"ZAR2", file.str()}};
  }

 private:
  // Adds value times thickness between two elevations, `from` being the lower. From -10 to 0, with
  // 0.5 everywhere and 8 more below -4, that is 6 x 8.5 + 4 x 0.5 = 53.
  double sum(int cell, double from, double to, const std::function<double(const Unit&)>& value,
             bool varies) const {
    const auto column = std::size_t(cell % PLANE);
    std::vector<double> cuts{from, to};
    for (const Unit& unit : units_)
      for (const double cut : {unit.top[column], unit.bottom(column)})
        if (cut > from && cut < to) cuts.push_back(cut);
    std::sort(cuts.begin(), cuts.end());
    double sum = 0;
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i)
      for (const Unit& unit : units_) {
        const double middle = (cuts[i] + cuts[i + 1]) / 2;
        // No top or bottom lies inside a piece, so its middle decides for all of it. Overlapping
        // units each add their share.
        if (middle < unit.top[column] && middle > unit.bottom(column))
          sum += value(unit) * (varies ? unit.factor[column] : 1) * (cuts[i + 1] - cuts[i]);
      }
    return sum;
  }

  // The mean over the wet part in the upper two layers, which are convertible, and over the full
  // thickness in the third. The head must lie above the cell's bottom, or the division fails.
  double conductivity(int cell, double head, bool along_columns) const override {
    const double surface = std::min(head, cell / PLANE < 2 ? top(cell) : 1e30);
    const double to = cell / PLANE < 2 ? surface : top(cell);
    const auto HK = [=](const Unit& unit) { return unit.HK * (along_columns ? unit.HANI : 1); };
    return sum(cell, bottom(cell), to, HK, true) / (to - bottom(cell));
  }
  // Runs from the middle of the water below to the middle of that above: with the joint at -10 and
  // depths of 4 above and 6 below, from -13 to -8. The factor is already in the lambda, hence
  // `false`.
  double resistance(int upper, double above, double below) const override {
    const auto column = std::size_t(upper % PLANE);
    const auto per_thickness = [=](const Unit& unit) { return 1 / unit.VK / unit.factor[column]; };
    return sum(upper, top(upper + PLANE) - below / 2, bottom(upper) + above / 2, per_thickness,
               false);
  }
  // Counts from a head at the cell's top, where both branches give 0. Below it a convertible cell
  // loses the SY of the drained stretch; otherwise SS acts over the whole cell.
  double stored(int cell, double head) const override {
    const auto SS = [](const Unit& unit) { return unit.SS; };
    const auto SY = [](const Unit& unit) { return unit.SY; };
    if (cell / PLANE < 2 && head < top(cell)) return -AREA * sum(cell, head, top(cell), SY, false);
    return AREA * sum(cell, bottom(cell), top(cell), SS, false) * (head - top(cell));
  }

  std::vector<Unit> units_;
};

}  // namespace

TEST(HydrogeologicUnits, BalanceEveryCell) {
  const UnitBlock block;
  block.expect_balance(block.packages());
}
