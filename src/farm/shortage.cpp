/*
 * Two answers to a short supply: spread it over a farm's cropped fields, or call keep(0) for the
 * crops that may lie fallow. Both change the cells' water in place.
 */
#include "farm/shortage.hpp"

#include <algorithm>
#include <cmath>

void irrigate_with(double supply, ZORDATA& zor, const Farm& farm) {
  const View1<const FarmCell> cells = std::as_const(zor).cells_of(farm);
  const View1<CellWater> waters = zor.waters_of(farm);
  const auto for_each_field = [&](auto act) {
    for (int i = farm.first_cell; i <= farm.last_cell; ++i)
      if (cells(i).crop > 0 && waters(i).cropped > 0)
        act(cells(i).area * waters(i).cropped, waters(i));
  };
  double area = 0, missing = 0, spare = 0;
  for_each_field([&](double field, const CellWater&) { area += field; });
  // Without cropped fields the division below would be by zero.
  if (area == 0) return;
  const double height = std::max(supply, 0.0) / area;
  for_each_field([&](double field, const CellWater& water) {
    const double more = height * field - water.delivered;
    (more >= 0 ? spare : missing) += std::fabs(more);
  });
  if (missing == 0) return;
  // Fields below their share by area leave the rest to the others. Take a supply of 20 and two
  // fields of area 10 that were delivered 4 and 26: the shares are 10, spare is 6, missing is 16,
  // and the second field gets 10 + 0.375 * 16 = 16.
  const double filled = std::min(spare / missing, 1.0);
  for_each_field([&](double field, CellWater& water) {
    const double share = height * field;
    if (share >= water.delivered) return;
    const double more = water.delivered - share;
    water.delivered = share + filled * more;
    water.granted = filled < 1 ? filled * (1 - more / missing) : 1;
  });
}

void leave_fallow(ZORDATA& zor, const Farm& farm) {
  const View1<const FarmCell> cells = std::as_const(zor).cells_of(farm);
  const View1<CellWater> waters = zor.waters_of(farm);
  for (int i = farm.first_cell; i <= farm.last_cell; ++i)
    if (cells(i).crop > 0 && zor.crop(cells(i).crop).may_lie_fallow != 0) waters(i).keep(0);
}
