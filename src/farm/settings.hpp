// The header of the farm file: sizes, what is read when, how farms act, and what is written.
#pragma once

#include <string>
#include <string_view>
#include <vector>

/// When an item is given. A series has a record for each day: a time unit of the model.
enum Timing : int { read_once = 1, read_each_period, daily_series };

/// The values of ICUFL that are no Timing.
enum CropUse : int { use_by_coefficient = -1, use_and_reference_flux = 1 };

/// What a farm does when water is short: IDEFFL.
enum Shortage : int {
  fallow_some_crops = -2,
  irrigate_less,
  buy_from_outside,
  best_acreage,            ///< the land that pays, when water is short
  best_acreage_with_pool,  ///< the same, and what is not used stays in the stream
  always_best_acreage,
  always_best_acreage_with_pool
};

/// How the streams' water is shared among the farms: IALLOT.
enum Allotment : int { equal_height = 1, rights_with_calls, rights };

/// Where demand and supply are told: IFDSPR. Others above 0 are the unit of binary records.
enum SupplyReport : int {
  list_iterations = -3,
  list_every_step,
  list_saved_steps,
  no_supply_report,
  supply_file
};

struct FarmSettings {
  int NFWPARS = 0, MXPFW = 0;  ///< parameters, and the wells that they define
  int MXACTFW = 0;             ///< most wells of a stress period
  int NFARM = 0, NCROP = 0, NSOIL = 0;

  // A Timing each, 0 where nothing is read
  int IRTFL = 0;               ///< root depths
  int ICUFL = 0;               ///< crop use; or a CropUse
  int IPFL = 0;                ///< rain
  int IFTEFL = 0;              ///< what part of the crops' use transpires
  int IIESWFL = 0;             ///< what part of the losses runs off; 0: the land's slope
  int IEFFL = 0;               ///< efficiencies
  int IBEN = 1, ICOST = 1;     ///< benefits of the crops, prices of water
  int ISRDFL = 0, ISRRFL = 0;  ///< where farms take water from streams, and where it returns

  int IEFFBEH = 0;    ///< 0, 1 the efficiency stays, 2, 3 the delivery; even: for the whole period
  int INONIRRSP = 0;  ///< stress period without irrigation; -1: crops are read each period
  int IDEFFL = 0;     ///< a Shortage
  int ICROPCU = 0;    ///< 1, 3 air and wilting limit the roots; 3, 4 UZF gets the percolation
  int INONRDFL = 0;   ///< 1 with deliveries that no stream carries
  int MAXNRDTYP = 1;  ///< most of them for a farm
  int IRDFL = 0;      ///< 1 farms are supplied by canals that cross them, -1 by any stream
  int IRRFL = 0;      ///< 1 runoff returns to rivers that cross the farm, -1 to any stream
  int IALLOT = 0;     ///< an Allotment
  double PCLOSE = 0;  ///< flow that may be left over when rights are settled

  // What is written; the codes differ
  int IFWELLPR = 0, IFNRCHPR = 0, IFDSPR = 0, IFBUDPR = 0, IROUTPR = 0, IOPTPR = 0, IPRIORPR = 0;

  std::vector<std::string> FWAUXNAME;   ///< auxiliary values of the wells
  bool ICBCOPT = false;                 ///< "CBC"
  bool IPRNTFWL = true;                 ///< false with "NOPRINT"
  bool IWELLFLD = false;                ///< wells of one farm supply others
  bool IRECOMPQ = false;                ///< formulate once more after convergence
  bool IMNWCLOSE = false;               ///< multi-node wells must pump what the farms need:
  double QCLOSE = 0;                    ///< as exactly as this
  double HCLOSEPCT = 0, RCLOSEPCT = 0;  ///< parts by which the solver's limits are lowered

  bool is_daily() const {
    return IRTFL == daily_series || ICUFL == daily_series || IPFL == daily_series;
  }
  /// Whether streams supply farms.
  bool takes_from_streams() const { return IRDFL != 0 || ISRDFL > 0; }
  bool has_rights() const { return IALLOT > equal_height; }
  bool keeps_pool() const {
    return IDEFFL == best_acreage_with_pool || IDEFFL == always_best_acreage_with_pool;
  }
  bool chooses_acreage() const { return IDEFFL > buy_from_outside; }
  /// Whether land is given up when water is short.
  bool changes_land() const { return IDEFFL == fallow_some_crops || chooses_acreage(); }
  /// Whether the delivery stays when the need changes, and the efficiency follows.
  bool keeps_delivery() const { return IEFFBEH >= 2; }
  /// Whether the unsaturated zone, where there is one, takes what percolates.
  bool feeds_soil() const { return ICROPCU >= 3; }
  /// Whether air and wilting limit what roots take from the water table.
  bool roots_are_limited() const { return ICROPCU == 1 || ICROPCU == 3; }
};

/// Reads, checks and echoes the settings.
FarmSettings read_farm_settings(int unit);

/// Tells in words what a setting's code means; nothing when its words have no such code. They may
/// have a place for a number or a word.
void print_setting(int FarmSettings::*setting, int code, std::string_view insert = {});
