// The rates of the farm wells: a term of the volumetric budget, lists and cell-by-cell records.

#include "farm/farm_budget.hpp"
#include "farm/well_rates.hpp"
#include "utilities/flow_report.hpp"
#include "utilities/missing_water.hpp"

namespace {

constexpr const char* TERM = "      FARM WELLS";
constexpr int WELLS_FILE = 1;  // value of IFWELLPR; higher ones are the unit of binary records

/// Writes the wells that can pump to the listing or to a file.
class WellList {
 public:
  // Chooses the destination once: the text file, the listing if IFWELLPR is negative and ICBCFL is
  // set, or nothing. In the last case both file_ and heading_ stay empty and add returns at once.
  WellList(ZORDATA& zor, const FarmTime& time) : time_(time), count_(int(zor.wells.size())) {
    constexpr const char* HEADING = "FARM-WELL ID  FARM ID  LAYER    ROW    COL         RATE";
    const int IFWELLPR = zor.settings.IFWELLPR;
    if (IFWELLPR == WELLS_FILE) {
      file_ = farm_output(zor, "FWELLS.OUT");
      if (time.is_first()) put_line(file_, "  PER  STP", time.unit, "    ", HEADING);
    } else if (IFWELLPR < 0 && current<BASDATA>().ICBCFL != 0) {
      heading_ = HEADING;
    }
  }

  void add(const FarmWell& well) {
    if (file_ == 0 && heading_ == nullptr) return;
    const std::string place =
        std::string(integer(well.farm, 9)) + std::string(integer(well.cell.layer, 7)) +
        std::string(integer(well.cell.row, 7)) + std::string(integer(well.cell.column, 7)) +
        std::string(general(well.rate, 17, 8));
    if (file_ != 0) {
      put_line(file_, integer(time_.KPERIOD, 5), integer(time_.KSTEP, 5), time_.elapsed,
               integer(well.id, 16), place);
      return;
    }
    // The heading waits for the first well, so a step in which no well can pump leaves no empty
    // table in the listing.
    if (!has_heading_) {
      list_line(" ");
      list_line();
      list_line(" ", TERM, "   PERIOD", integer(time_.KPERIOD, 3), "   STEP",
                integer(time_.KSTEP, 4), "    ", integer(count_, 9),
                " FARMS WELLS       ELAPSED TIME", time_.elapsed, " ", time_.unit);
      list_line();
      list_line(" ", heading_);
      has_heading_ = true;
    }
    list_line("    ", integer(well.id, 9), place);
  }

 private:
  // Refers to the caller's time, which must outlive the list.
  const FarmTime& time_;
  int count_;
  int file_ = 0;
  const char* heading_ = nullptr;
  bool has_heading_ = false;
};

/// The records show a well that spans several layers at its highest node.
void note_top_nodes(const GRIDDATA& grid, const MNWDATA& mnw, const ZORDATA& zor, int KPERIOD) {
  // Wells are named one by one only in the first stress period. Later periods get the general note
  // below instead.
  const bool each = KPERIOD == 1 && zor.settings.IPRNTFWL;
  bool any = false;
  for (const FarmWell& well : zor.wells) {
    // Layer 0 marks a well that spans several layers; others have their own layer in the records
    // already.
    if (well.cell.layer != 0) continue;
    any = true;
    const int cell = pumped_cell(grid, &mnw, well);
    if (each && cell > 0)
      list_line(" CUMULATIVE PUMPING RATE OF MULTI-AQUIFER FARM WELL (ROW:",
                integer(well.cell.row, 8), "; COL.:", integer(well.cell.column, 8),
                ") IS LISTED IN BINARY FILE FOR TOP NODE IN LAYER ",
                integer(grid.cell_at(cell).layer, 3));
  }
  if (!any || each) return;
  list_line(
      " CUMULATIVE PUMPING RATES OF MULTI-AQUIFER FARM WELLS ARE LISTED IN BINARY FILE FOR "
      "RESPECTIVE TOP NODES");
  if (zor.settings.IPRNTFWL)
    list_line(
        " (ROW & COLUMN LOCATION AND LAYER OF TOP NODES ARE ONLY PRINTED TO LISTING FILE ONCE FOR "
        "STRESS PERIOD 1)");
}

/// Notes a well that can't pump. What it would have pumped, the farm tells.
void note_idle_well(const GRIDDATA& grid, const FarmWell& well) {
  // A well tied to a multi-node well needs a number other than 0 there. Without one, or with a
  // capacity of 0, it had nothing to pump and is not noted.
  const bool has_source = !well.in_multi_node_well || well.multi_node_well != 0;
  if (has_source && well.capacity != 0)
    missing_water(std::string("FARM WELLS") + IDLE).note(grid.cell_number(well.place()), 0);
}

}  // namespace

void report_farm_wells(const GRIDDATA& grid, const MNWDATA* mnw, ZORDATA& zor,
                       const FarmTime& time) {
  const int unit = zor.settings.IFWELLPR > WELLS_FILE ? zor.settings.IFWELLPR : 0;
  // Multi-node wells book their water themselves. Their own records may hold it, too.
  const auto has_record = [&](const FarmWell& well) {
    // The pointer is read only for wells in multi-node wells, so mnw may be null as long as there
    // are none of these.
    return !well.in_multi_node_well || mnw->IMNWCB == 0;
  };
  WellList list(zor, time);
  FlowReport report(TERM, unit, time.KSTEP, time.KPERIOD);
  const bool has_notes =
      unit != 0 && current<BASDATA>().ICBCFL != 0 && mnw != nullptr && mnw->IMNWCB == 0;
  // The note stands before the list if the records are a list, and after the saved array
  // otherwise; the same test at the end covers the second case.
  if (has_notes && !report.has_array()) note_top_nodes(grid, *mnw, zor, time.KPERIOD);
  int entries = 0;
  // The number of entries has to be known before the first is written. Idle wells count as well,
  // since the loop below adds an entry for them, too; both must use the same test.
  for (const FarmWell& well : zor.wells) entries += has_record(well) ? 1 : 0;
  report.begin_list(entries, zor.settings.FWAUXNAME);
  for (FarmWell& well : zor.wells) {
    const int cell = pumped_cell(grid, mnw, well);
    if (cell == 0) {
      // Clears the rate so that the record below shows 0 for a well that can't pump.
      well.rate = 0;
      note_idle_well(grid, well);
    } else {
      // Adding the rate of a multi-node well here would count its water twice in the volumetric
      // budget.
      if (!well.in_multi_node_well) report.add_to_budget(well.rate);
      if (has_record(well)) report.add_to_array(cell, well.rate);
      list.add(well);
    }
    if (!has_record(well)) continue;
    std::array<float, 5> auxiliary;
    for (std::size_t i = 0; i < auxiliary.size(); ++i) auxiliary[i] = float(well.auxiliary[i]);
    // An idle well has no pumped cell, so its entry is placed at the cell given for the well.
    report.add_entry(cell != 0 ? cell : grid.cell_number(well.place()), well.rate,
                     auxiliary.data());
  }
  if (!zor.wells.empty()) report.save_array();
  if (has_notes && report.has_array()) note_top_nodes(grid, *mnw, zor, time.KPERIOD);
  report.book();
}
