/*
 * Keeps one fixed table of file types and searches it from the front, by keyword or by type. The
 * listing of all keywords comes from the same table, so a new entry shows up in all three
 * functions.
 */
#include "driver/file_types.hpp"

#include <array>

namespace {

// clang-format off
constexpr std::array<FileTypeEntry, 43> FILETYPES{{
    {DIS, "DIS", true},     {OC, "OC", true},       {ZONE, "ZONE", true},   {MULT, "MULT", true},
    {PVAL, "PVAL", true},
    {BCF6, "BCF6", true},  {LPF, "LPF", true},    {HFB6, "HFB6", true},
    {ZAR2, "ZAR2", true},  {LVDA, "LVDA", true},  {KDEP, "KDEP", true},
    {SIP, "SIP", true},    {DE4, "DE4", true},    {PCG, "PCG", true},    {GMG, "GMG", true},
    {WEL, "WEL", true},    {DRN, "DRN", true},    {RIV, "RIV", true},    {GHB, "GHB", true},
    {CHD, "CHD", true},    {DRT, "DRT", true},    {FHB, "FHB", true},    {RCH, "RCH", true},
    {EVT, "EVT", true},    {ETS, "ETS", true},    {RES, "RES", true},    {MNW1, "MNW1", true},
    {SFR, "SFR", true},    {STR, "STR", true},    {LAK, "LAK", true},    {GAGE, "GAGE", true},
    {UZF, "UZF", true},    {ZOR, "ZOR", true},
    {IBS, "IBS", true},    {SUB, "SUB", true},    {SWT, "SWT", true},
    {HOB, "HOB", true},    {HYD, "HYD", true},    {LMT6, "LMT6", true},  {DROB, "DROB", true},
    {RVOB, "RVOB", true},  {GBOB, "GBOB", true},  {CHOB, "CHOB", true},
}};
// clang-format on

}  // namespace

// The comparison is exact, so "pcg" doesn't find PCG. The pointer leads into the constant table:
// it stays valid for the whole run, and nobody has to free it.
const FileTypeEntry* find_file_type(std::string_view keyword) {
  for (const FileTypeEntry& entry : FILETYPES)
    if (entry.keyword == keyword) return &entry;
  return nullptr;
}

// Follows the order of the table, so the text begins with " DIS OC ZONE".
std::string all_keywords() {
  std::string keywords;
  for (const FileTypeEntry& entry : FILETYPES) keywords.append(" ").append(entry.keyword);
  return keywords;
}

std::string_view keyword_of(FileType type) {
  for (const FileTypeEntry& entry : FILETYPES)
    if (entry.type == type) return entry.keyword;
  // A type without an entry gives an empty keyword, not a stop.
  return {};
}
