/*
 * Gathers the active cells with odd values under one text per fault while look_at goes from layer
 * to layer; warn, called after that, then tells of each fault once.
 */
#include "flow/property_check.hpp"

#include "utilities/griddata.hpp"

void PropertyCheck::look_at(View2<const float> values, int layer, std::string_view title,
                            float largest) {
  const GRIDDATA& grid = current<GRIDDATA>();
  const std::ptrdiff_t before = (layer - 1) * values.size();
  const int* const IBOUND = grid.IBOUND.data() + before;
  const float* const value = values.data();
  OddCells *below = nullptr, *above = nullptr;
  for (std::ptrdiff_t i = 0; i < values.size(); ++i) {
    // NaN fails both comparisons, so that it is noted among the values above.
    if ((value[i] >= 0 && value[i] <= largest) || IBOUND[i] == 0) continue;
    OddCells*& odd = value[i] < 0 ? below : above;
    if (odd == nullptr) {
      const std::string fault =
          (value[i] < 0 ? "NEGATIVE VALUES OF "
                        : "VALUES ABOVE " + std::to_string(int(largest)) + " OF ") +
          std::string(title.substr(title.find_first_not_of(' ')));
      // A title met in an earlier layer finds its old entry. Entries of a map don't move, so that
      // both pointers stay valid.
      odd = &faults_.try_emplace(fault, fault).first->second;
    }
    odd->note(int(before + i) + 1);
  }
}

void PropertyCheck::warn() const {
  for (const auto& [fault, cells] : faults_) cells.warn();
}
