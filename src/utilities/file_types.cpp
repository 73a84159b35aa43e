/*
 * Translates between file type keywords and their enum values by searching one constant table in
 * order. A new type needs an entry there, or find_file_type() will not recognise it and
 * all_keywords() will not list it.
 */
#include "utilities/file_types.hpp"

namespace {

// clang-format off
constexpr FileTypeEntry FILETYPES[] = {
    {DIS, "DIS"}, {OC, "OC"}, {ZONE, "ZONE"}, {MULT, "MULT"}, {PVAL, "PVAL"}, {BCF6, "BCF6"},
    {LPF, "LPF"}, {HFB6, "HFB6"}, {ZAR2, "ZAR2"}, {LVDA, "LVDA"}, {KDEP, "KDEP"}, {SIP, "SIP"},
    {DE4, "DE4"}, {PCG, "PCG"}, {GMG, "GMG"}, {WEL, "WEL"}, {DRN, "DRN"}, {RIV, "RIV"},
    {GHB, "GHB"}, {CHD, "CHD"}, {DRT, "DRT"}, {FHB, "FHB"}, {RCH, "RCH"}, {EVT, "EVT"},
    {ETS, "ETS"}, {RES, "RES"}, {MNW1, "MNW1"}, {SFR, "SFR"}, {STR, "STR"}, {LAK, "LAK"},
    {GAGE, "GAGE"}, {UZF, "UZF"}, {ZOR, "ZOR"}, {IBS, "IBS"}, {SUB, "SUB"}, {SWT, "SWT"},
    {HOB, "HOB"}, {HYD, "HYD"}, {LMT6, "LMT6"}, {DROB, "DROB"}, {RVOB, "RVOB"}, {GBOB, "GBOB"},
    {CHOB, "CHOB"},
};
// clang-format on

}  // namespace

// The pointer leads into the constant table, so it stays valid for the whole run and is never to
// be freed.
const FileTypeEntry* find_file_type(std::string_view keyword) {
  for (const FileTypeEntry& entry : FILETYPES)
    if (entry.keyword == keyword) return &entry;
  return nullptr;
}

std::string all_keywords() {
  std::string keywords;
  for (const FileTypeEntry& entry : FILETYPES) keywords.append(" ").append(entry.keyword);
  return keywords;
}

std::string_view keyword_of(FileType type) {
  for (const FileTypeEntry& entry : FILETYPES)
    if (entry.type == type) return entry.keyword;
  // A value without an entry gives an empty view.
  return {};
}
