/*
 * Adds up, for each fault text, the cells that lack water and the volume they lack, and lists the
 * totals at the end.
 */
#include "utilities/missing_water.hpp"

#include <cmath>

#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

void MissingWater::note(int cell, double rate) {
  if (count_ == 0) {
    first_ = cell;
    seen_.resize(std::size_t(current<GRIDDATA>().NCELLS) + 1);
  }
  // Must come before the cell is marked. A cell counts once, but its volume grows with each call.
  count_ += seen_[std::size_t(cell)] ? 0 : 1;
  seen_[std::size_t(cell)] = true;
  volume_ += std::fabs(rate) * double(current<BASDATA>().DELT);
}

void MissingWater::warn(const std::string& fault) const {
  warn_of_cells(fault, count_, first_);
  if (volume_ > 0) list_line(" WATER MISSING IN THE WHOLE RUN, L**3:", general(volume_, 12, 5));
}

MissingWater& missing_water(const std::string& fault) {
  return current<BASDATA>().missing_water[fault];
}

void warn_of_missing_water() {
  for (const auto& [fault, missing] : current<BASDATA>().missing_water) missing.warn(fault);
}
