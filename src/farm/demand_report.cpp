/*
 * Lists what a farm asks for and gets, and which correction changed it. Nothing in the farm data
 * changes here, and the listing functions return without output unless is_wanted holds.
 * list_supply prints the numbers and list_correction a note that its caller chooses.
 * list_change_of_rights finds the note itself, by comparing a farm's supply before the shortage,
 * before the latest change and now.
 */
#include "farm/demand_report.hpp"

#include <cmath>

#include "utilities/listing.hpp"

namespace {

bool is_wanted(const ZORDATA& zor) { return zor.settings.IFDSPR == list_iterations; }

void list_note(std::initializer_list<const char*> lines) {
  list_line(" ");
  for (const char* const line : lines) list_line(line);
}

}  // namespace

void list_supply(const ZORDATA& zor, int farm, const Supply& supply) {
  if (!is_wanted(zor)) return;
  list_line();
  // Blanks and heading together fill the widths of the numbers below, 8, 11 and then 24 each, so a
  // width has to change in both lines.
  list_line(" FARM-ID", blanks(8), "OFE", blanks(20), "TFDR", blanks(18), "NR-SWD", blanks(19),
            "R-SWD", blanks(20), "QREQ");
  list_line(integer(farm, 8), fixed(zor.water(farm).efficiency, 11, 4), fixed(supply.demand, 24, 4),
            fixed(supply.non_routed, 24, 4), fixed(supply.routed, 24, 4),
            fixed(supply.pumping, 24, 4));
}

void list_correction(const ZORDATA& zor, Correction correction) {
  if (!is_wanted(zor)) return;
  switch (correction) {
    case Correction::enough_after_fallow:
      return list_note(
          {"  CORRECTION FOR TFDR, NR-SWD, R-SWD, QREQ IFTOTAL AVAILABLE SUPPLY > DEMAND OF "
           "NON-FALLOWABLE CROPS:"});
    case Correction::short_after_fallow:
      return list_note(
          {"CORRECTION FOR TFDR AND QREQ, IF SUPPLY <  DEMAND FOR NON-FALLOWABLE CROPS:"});
    case Correction::more_than_pays:
      return list_note(
          {"  CORRECTION FOR TFDR, NR-SWD, R-SWD, & QREQ IF TOTALAVAILABLE SUPPLY > DEMAND OF "
           "PROFITABLE ACREAGE:"});
    case Correction::all_used:
      return list_note(
          {"CORRECTION FOR TFDR,NR-SWD,R-SWD,QREQ IF DEMAND OF REDUCED ACREAGE WAS FORCED TO MATCH "
           "SUPPLY:"});
  }
}

void list_change_of_rights(const ZORDATA& zor, int farm, const Supply& before) {
  const FarmWater& water = zor.water(farm);
  // A farm without a stored supply from before a shortage has nothing to compare with.
  if (!is_wanted(zor) || !water.before_shortage) return;
  // Demand less pumping is what the other sources cover, and the wells can add QMAXF: a demand of
  // 100, pumping of 60 and QMAXF of 40 make 80.
  const auto available = [&](const Supply& s) { return s.demand - s.pumping + water.QMAXF; };
  const Supply &first = *water.before_shortage, &now = water.supply;
  const double at_first = available(first), at_last = available(before), in_all = available(now);
  // This amounts to a demand above in_all, as in_all less demand is QMAXF less pumping.
  const bool is_short = now.pumping > water.QMAXF;
  // The conditions overlap, so their order matters: the first that holds gives the note, and where
  // none holds nothing is listed.
  if (zor.settings.IDEFFL == fallow_some_crops) {
    if (at_first > now.demand)
      list_note(
          {"CORRECTION FOR TFDR, NR-SWD, R-SWD, QREQ IF  TOTAL AVAILABLE SUPPLY > DEMAND OF "
           "NON-FALLOWABLE CROPS:"});
    else if (at_first < now.demand && now.demand < first.demand && is_short)
      list_correction(zor, Correction::short_after_fallow);
    else if (in_all > at_first)
      list_note(
          {"CORRECTION FOR R-SWD AND QREQ, IF INCREASEDSUPPLY DUE TO FALLOWED UPSTREAM FARM > "
           "DEMAND OF ORIGINAL CROPS:"});
  } else if (at_first - now.demand > NOTHING) {
    list_note(
        {"CORRECTION FOR TFDR, NR-SWD, R-SWD, & QREQ IF  ORIG. AVAILABLE SUPPLY > DEMAND OF "
         "PROFITABLE ACREAGE:"});
  } else if (std::fabs(at_first - now.demand) < NOTHING) {
    // Differences below NOTHING count as equal here, since both values come from sums that round.
    list_note(
        {"CORRECTION FOR TFDR,NR-SWD,R-SWD,QREQ IF DEMANDOF REDUCED ACREAGE WAS FORCED TO MATCH "
         "SUPPLY:"});
  } else if (at_first < in_all && !is_short && std::fabs(at_last - at_first) < NOTHING) {
    // As at_last still equals at_first, the gain up to in_all came with the latest change, and it
    // covers the demand.
    list_note({"CORRECTION FOR R-SWD AND QREQ, IF INCREASED DOWNSTREAM SUPPLY",
               "(DUE TO NON-PROFITABLILTY OF SW-SUPPLY OF UPSTREAM FARM) > DEMAND OF ORIGINAL "
               "CROPS:"});
  } else if (in_all > at_first && is_short) {
    // The supply grew here too, but the wells would still have to pump more than QMAXF.
    list_note({"CORRECTION FOR R-SWD AND QREQ, IF DOWNSTREAM SUPPLY INCREASED",
               "DUE TO NON-PROFITABLILTY OF SW-SUPPLY OF UPSTREAM FARM, BUT QREQ IS STILL > "
               "QMAXF:"});
  } else if (at_last - now.demand > NOTHING) {
    // What was available before the latest change already exceeded the present demand, though the
    // first supply did not.
    list_note(
        {"CORRECTION FOR TFDR, NR-SWD, R-SWD & QREQ, IF INCREASED AVAILABLE SUPPLY > DEMAND OF "
         "PROFITABLE ACREAGE:"});
  }
}
