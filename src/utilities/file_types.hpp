// The file types that a name file may list. Only sources that name one include this, so that a new
// type rebuilds few of them.
#pragma once

#include <string>
#include <string_view>

#include "utilities/griddata.hpp"

/// A value is the type's place in the unit table.
enum FileType : int {
  BCF6 = 1,
  WEL,
  DRN,
  RIV,
  EVT,
  GHB = 7,
  RCH,
  SIP,
  DE4,
  OC = 12,
  PCG,
  FHB = 16,
  RES,
  STR,
  IBS,
  CHD,
  HFB6,
  LAK,
  LPF,
  DIS,
  PVAL = 26,
  HOB = 28,
  ZONE = 31,
  MULT,
  DROB,
  RVOB,
  GBOB,
  ZAR2 = 37,
  CHOB,
  ETS,
  DRT,
  GMG = 42,
  HYD,
  SFR,
  GAGE = 46,
  LVDA,
  LMT6 = 49,
  MNW1,
  KDEP = 53,
  SUB,
  UZF,
  SWT = 57,
  ZOR = 62
};

struct FileTypeEntry {
  FileType type;
  std::string_view keyword;
};

/// The entry of an upper-cased file type, or nothing.
const FileTypeEntry* find_file_type(std::string_view keyword);
/// All keywords, each after a blank.
std::string all_keywords();
std::string_view keyword_of(FileType type);
