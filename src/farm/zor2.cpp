/*
 * Prepares the farms for the run, for each stress period and for each time step. ZOR2AR creates
 * the ZORDATA that the other three select, and its settings decide which maps exist. ZOR2RDSIM
 * then sizes the water records, ZOR2RP takes in a period's wells and items, and ZOR2AD renews what
 * changes from step to step. Crop use is formed once per period, or in each step with daily
 * series. Period and step both tell zor.open what begins anew, the needs or the streams.
 */
#include "farm/zor2.hpp"

#include <algorithm>

#include "farm/cell_demand.hpp"
#include "farm/cells.hpp"
#include "farm/climate.hpp"
#include "farm/deliveries.hpp"
#include "farm/items.hpp"
#include "farm/routing.hpp"
#include "farm/settings.hpp"
#include "farm/well_rates.hpp"
#include "farm/wells.hpp"
#include "utilities/file_types.hpp"

namespace {

int unit_of_farms() { return current<GRIDDATA>().unit_of(ZOR); }

/// Where an auxiliary value with this name stands.
std::optional<std::size_t> place_of(const std::vector<std::string>& names, const char* name) {
  const auto found = std::find(names.begin(), names.end(), name);
  if (found == names.end()) return std::nullopt;
  return std::size_t(found - names.begin());
}

// --- Streams at the start of a period or step ---

/// Whether the period brings other inflows than the streams carried last.
bool take_inflows(const SFRDATA& sfr, ZORDATA& zor) {
  std::vector<double> inflows;
  for (const Segment& segment : sfr.segments) inflows.push_back(segment.inflow);
  // The comparison is exact and covers the length, so any segment counts as a change while
  // SEGQFARM is still empty.
  const bool differ = inflows != zor.SEGQFARM;
  zor.SEGQFARM = std::move(inflows);
  return differ;
}

/// Opens the diversions again that the farms have lowered; returns whether there were any.
bool restore_diversions(SFRDATA& sfr, ZORDATA& zor) {
  bool any = false;
  for (std::size_t s = 0; s < sfr.segments.size(); ++s) {
    Segment& segment = sfr.segments[s];
    const auto asked = double(segment.input.inflow);
    // Segments without a source are no diversions. One that asks for 5 and was lowered to 3 gets 5
    // back, in SEGQFARM too, which keeps that record equal to the segment.
    if (segment.input.SEGSRC <= 0 || segment.inflow >= asked) continue;
    segment.inflow = zor.SEGQFARM[s] = asked;
    any = true;
  }
  return any;
}

// --- Crop use ---

/// Forms what crops use and what rain gives them, from the period's maps or the step's daily means.
void prepare_crops(int KPERIOD, ZORDATA& zor) {
  const FarmSettings& settings = zor.settings;
  Day mean;
  if (settings.is_daily()) {
    const BASDATA& bas = current<BASDATA>();
    // TOTTIME is taken as the end of the step: with DELT 10 and TOTTIME 30, the means cover 20 to
    // 30.
    mean = take_daily_means(bas.TOTTIME - double(bas.DELT), bas.TOTTIME, zor);
  }
  if (settings.ICUFL != daily_series) mean.reference_use = 0;
  // A map that ZOR2AR did not allocate is empty, and the mean takes its place.
  form_crop_use(zor, KPERIOD != settings.INONIRRSP,
                zor.REFET.empty() ? FluxMap(mean.reference_use) : FluxMap(zor.REFET),
                zor.PFLUX.empty() ? FluxMap(mean.rain) : FluxMap(zor.PFLUX));
  limit_roots(current<GRIDDATA>(), zor);
}

}  // namespace

void ZOR2AR(int GRIDNUM) {
  const GRIDDATA& grid = select<GRIDDATA>(GRIDNUM);
  ZORDATA& zor = create<ZORDATA>(GRIDNUM);
  const FarmSettings& settings = zor.settings = read_farm_settings(unit_of_farms());
  zor.QMAXRESET = place_of(settings.FWAUXNAME, "QMAXRESET");
  zor.NOCIRNOQ = place_of(settings.FWAUXNAME, "NOCIRNOQ");
  zor.crops.resize(std::size_t(settings.NCROP));
  zor.farms.resize(std::size_t(settings.NFARM));
  for (Array2<int>* const map : {&zor.FARMID, &zor.CROPID, &zor.SOILID})
    map->allocate(grid.NCOLS, grid.NROWS);
  zor.GSURF.allocate(grid.NCOLS, grid.NROWS);
  if (settings.ICUFL == use_by_coefficient || settings.ICUFL == use_and_reference_flux)
    zor.REFET.allocate(grid.NCOLS, grid.NROWS);
  if (settings.IPFL == read_each_period) zor.PFLUX.allocate(grid.NCOLS, grid.NROWS);
}

void ZOR2RDSIM(int GRIDNUM) {
  ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  define_farm_wells(unit_of_farms(), zor);
  read_items(unit_of_farms(), read_once, 0, zor);
  zor.cell_waters.resize(zor.cells.size());
  zor.farm_waters.resize(zor.farms.size());
}

void ZOR2RP(int KPERIOD, int GRIDNUM) {
  ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  const FarmSettings& settings = zor.settings;
  read_farm_wells(unit_of_farms(), zor);
  if (current<GRIDDATA>().active(MNW1)) link_wells(current<GRIDDATA>(), current<MNWDATA>(), zor);
  read_items(unit_of_farms(), read_each_period, KPERIOD, zor);
  reset_deliveries(zor);
  check_crops(zor, KPERIOD != settings.INONIRRSP);
  if (!settings.is_daily()) prepare_crops(KPERIOD, zor);
  zor.open.begin_anew(NewStart::other_needs);
  if (!current<GRIDDATA>().active(SFR)) return;
  const SFRDATA& sfr = current<SFRDATA>();
  find_farm_reaches(KPERIOD, sfr, zor);
  // Called for its effect as well: SEGQFARM must follow the new inflows even if the farms take
  // nothing from streams.
  const bool other_inflows = take_inflows(sfr, zor);
  const bool keeps_diversions = settings.keeps_pool() && !settings.has_rights();
  // Lowered diversions carry over only with a pool and without rights; then unchanged inflows
  // leave the start at other_needs.
  if (settings.takes_from_streams() && (other_inflows || !keeps_diversions))
    zor.open.begin_anew(NewStart::other_streams);
}

void ZOR2AD(int KPERIOD, int GRIDNUM) {
  ZORDATA& zor = select<ZORDATA>(GRIDNUM);
  const FarmSettings& settings = zor.settings;
  for (CellWater& water : zor.cell_waters) water.balance_head.begin_step();
  const bool resets_efficiency = settings.IEFFBEH % 2 == 1;
  if (!settings.is_daily() && !resets_efficiency) return;
  if (!zor.QMAXRESET) {
    const bool keeps_diversions = settings.keeps_pool() && !settings.has_rights();
    // restore_diversions runs only where diversions carry over; if none had been lowered,
    // other_needs is enough.
    const bool other_streams = !keeps_diversions || restore_diversions(current<SFRDATA>(), zor);
    zor.open.begin_anew(other_streams ? NewStart::other_streams : NewStart::other_needs);
  }
  // Models without daily series get here too when they reset efficiency, but ZOR2RP has already
  // formed their crop use.
  if (settings.is_daily()) prepare_crops(KPERIOD, zor);
}
