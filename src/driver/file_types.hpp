// The file types that a name file may list.
#pragma once

#include <string>
#include <string_view>

#include "utilities/griddata.hpp"

struct FileTypeEntry {
  FileType type;
  std::string_view keyword;
};

/// The entry of an upper-cased file type, or nothing.
const FileTypeEntry* find_file_type(std::string_view keyword);
/// All keywords, each after a blank.
std::string all_keywords();
std::string_view keyword_of(FileType type);
